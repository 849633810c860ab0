/*
 * Offers to carry a change of the company's setting on selling without stock over to the articles
 * and families that differ from it. The caller notes the stored answer before saving and passes it
 * in afterwards; the new one is read here from the database.
 */
#include "ui/parametres/vente_negative.h"

#include "modules/societe_model.h"
#include "services/articles/familles_service.h"
#include "services/droits/rbac.h"
#include "ui/outils/messages.h"
#include "ui/outils/refus.h"
#include "utils/langues.h"

bool vente_negative_permise(DatabaseWorker& db) {
    return societe_model::parametres(db)["autoriser_vente_negative"].vrai();
}

void suivre_vente_negative(wxWindow* parent, DatabaseWorker& db, bool avant) try {
    const bool permise = vente_negative_permise(db);
    // No question when the setting is as before, or when the user may not change articles.
    if (permise == avant || !rbac().can("articles", "UPDATE")) return;
    const auto autres = familles_service::a_aligner_negatif(db, permise);
    if (autres.aucun()) return;
    const ChampsTr nombres = {{"a", autres.articles}, {"f", autres.familles}};
    // Names what there is: 3 articles and no family give "3 article(s)", both give the two joined
    // by "et".
    const std::string sujet = !autres.familles   ? tr("{a} article(s)", nombres)
                              : !autres.articles ? tr("{f} famille(s)", nombres)
                                                 : tr("{a} article(s) et {f} famille(s)", nombres);
    const std::string question =
        permise ? tr("{c} ne peuvent toujours pas se vendre sans stock.\n\nL'autoriser pour eux aussi ?", {{"c", sujet}})
                : tr("{c} peuvent encore se vendre sans stock.\n\nL'interdire pour eux aussi ?", {{"c", sujet}});
    if (ui::messageBox(question, "Vente en stock négatif", wxYES_NO | wxICON_QUESTION, parent) == wxYES)
        familles_service::repercuter_vente_negative(db, permise);
} catch (...) {
    refus::montrer(parent, refus::ENREGISTREMENT);  // of the articles: the settings are saved
}

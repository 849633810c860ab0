/*
 * Asks for the company's name in one field and stores it, but only for a user allowed to update
 * the company settings and only while the stored name is blank.
 */
#include "ui/outils/nom_societe.h"

#include "base/textes.h"
#include "modules/societe_model.h"
#include "services/droits/fiches.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/refus.h"
#include "utils/langues.h"

void demander_nom_societe(wxWindow* parent, DatabaseWorker& db, const char* question) {
    if (!rbac().can("parametres_societe", "UPDATE")) return;
    BaseModel societe = societe_model::parametres(db);
    if (!rogner(societe.texte("raison_sociale")).empty()) return;
    const std::string nom =
        demander_texte(parent, "Votre société", "Nom de la société", {.question = tr(question), .renoncer = "Plus tard"});
    if (nom.empty()) return;
    try {
        societe.mettre("raison_sociale", nom);
        // A new record is saved whole and an existing one in this single column; a false result
        // joins the path of an exception, so both end in the same refusal message.
        if (!(societe.est_nouveau() ? fiches::enregistrer(societe) : fiches::enregistrer_colonnes(societe, {"raison_sociale"})))
            throw societe.erreur();
    } catch (const std::exception&) {
        refus::montrer(parent, refus::ENREGISTREMENT);
    }
}

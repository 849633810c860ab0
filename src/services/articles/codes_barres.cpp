/*
 * Chooses articles and gives each a newly generated barcode. cibles reads the rows, and attribuer
 * works through them in that order, relying on their id, code and famille_code. A failure is noted
 * in the Bilan and the work goes on.
 */
#include "services/articles/codes_barres.h"

#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "services/droits/acte.h"
#include "services/societe/generateur_codes.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace codes_barres {

std::vector<Row> cibles(DatabaseWorker& db, Portee portee, std::string_view code) {
    auto articles = db.table("articles");
    articles.select("id, code, famille_code").order_by("code");
    switch (portee) {
        // Falls through on purpose: articles without a barcode are also narrowed to those outside
        // subscriptions. TOUS has that second condition alone, so it includes articles whose
        // present barcode will be replaced.
        case Portee::SANS_CODE: articles.where_raw("(code_barre IS NULL OR code_barre = '')"); [[fallthrough]];
        case Portee::TOUS: articles.where_raw(articles_model::hors_abonnement()); break;
        case Portee::ARTICLE: articles.where("code", "=", code); break;
        case Portee::FAMILLE: articles.where("famille_code", "=", code); break;
    }
    return articles.get();
}

Bilan attribuer(DatabaseWorker& db, const std::vector<Row>& cibles,
                const std::function<void(std::size_t, const std::string&)>& avancer) {
    const Acte acte("articles", "UPDATE", tr("Vous n'avez pas le droit de modifier les articles."));
    Bilan bilan;
    for (std::size_t i = 0; i < cibles.size(); ++i) {
        const std::string code = cibles[i].texte("code");
        if (avancer) avancer(i, code);
        // The try is inside the loop, so an exception costs one article its code and not the rest.
        // The count goes up only after the update has returned.
        try {
            const ActeLibre chacun;
            db.update("articles",
                      {{"code_barre", generateur_codes::generer_code_barre(db, cibles[i].texte("famille_code"))},
                       {"date_modification", db.maintenant_serveur()}},
                      "id = ?", {cibles[i]["id"]});
            ++bilan.attribues;
        } catch (const std::exception& e) {
            bilan.echecs.push_back(tr_valeur(code, e.what()));
        }
    }
    action("Codes-barres : %s attribué(s) sur %s", {bilan.attribues, cibles.size()});
    return bilan;
}

}  // namespace codes_barres

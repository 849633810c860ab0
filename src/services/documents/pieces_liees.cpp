#include "services/documents/pieces_liees.h"

#include "base/textes.h"
#include "modules/documents_model.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "modules/stock_model.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "utils/langues.h"

namespace pieces_liees {

namespace {

struct Requete {
    std::string depuis;  // FROM … WHERE …
    Params valeurs;
    std::string compte;
    std::string colonnes;
    std::string suite;  // GROUP BY … ORDER BY …
};

Requete du_tiers(DatabaseWorker& db, const Vue& vue, const Value& cible) {
    const auto type = vue.genre == CLIENT ? tiers_model::CLIENT : tiers_model::FOURNISSEUR;
    if (vue.portee == PAIEMENTS) {
        auto [condition, valeurs] = tiers_model::reglements(db, type, cible, vue.periode);
        return {.depuis = " FROM reglements r WHERE " + condition,
                .valeurs = std::move(valeurs),
                .compte = "COUNT(*)",
                .colonnes =
                    "r.numero, r.type_reglement, r.date_reglement, r.mode_paiement_code, r.reference_paiement, r.statut, " +
                    tiers_model::regle(type) + " AS montant",
                .suite = " ORDER BY r.date_reglement DESC, r.id DESC"};
    }
    const auto selection =
        vue.portee == FACTURES
            ? tiers_model::pieces(db, type, cible, vue.periode)
            : tiers_model::Selection{"d.tiers_type = ? AND d.tiers_id = ? AND d.deleted = 0", {tiers_model::nom(type), cible}};
    return {.depuis = " FROM entetes_documents d WHERE " + selection.condition,
            .valeurs = selection.valeurs,
            .compte = "COUNT(*)",
            .colonnes = "d.numero, d.type_document, d.date_document, d.statut, d.total_ttc, d.montant_restant",
            .suite = " ORDER BY d.date_document DESC, d.id DESC"};
}

/// One row a document, whatever the number of its lines that hold the article.
Requete de_l_article(const Vue& vue, const Value& cible) {
    Requete r{.depuis =
                  " FROM lignes_documents l JOIN entetes_documents d ON d.numero = l.document_numero"
                  " WHERE l.article_code = ? AND l.deleted = 0 AND d.deleted = 0",
              .valeurs = {cible},
              .compte = "COUNT(DISTINCT l.document_numero)",
              .colonnes =
                  "d.numero, d.type_document, d.date_document, d.statut, d.tiers_nom,"
                  " SUM(l.quantite_commandee) AS quantite, SUM(l.total_ligne_ht) AS total_ht",
              .suite =
                  " GROUP BY d.id, d.numero, d.type_document, d.date_document, d.statut, d.tiers_nom"
                  " ORDER BY d.date_document DESC, d.id DESC"};
    if (vue.portee != TOUTES) {
        r.depuis += " AND d.sens = ?";
        r.valeurs.emplace_back(nom_sens(vue.portee == ACHATS ? Sens::ACHAT : Sens::VENTE));
    }
    return r;
}

Requete mouvements(const Value& cible) {
    return {.depuis = " FROM mouvements_stock WHERE article_code = ?",
            .valeurs = {cible},
            .compte = "COUNT(*)",
            .colonnes =
                "numero, date_mouvement, type_mouvement, sens, quantite, stock_apres, document_numero, depot_source_code,"
                " depot_destination_code, lot_numero",
            .suite = " ORDER BY date_mouvement DESC, id DESC"};
}

Requete requete(DatabaseWorker& db, const Vue& vue, const Value& cible) {
    if (vue.portee == MOUVEMENTS) return mouvements(cible);
    return vue.genre == ARTICLE ? de_l_article(vue, cible) : du_tiers(db, vue, cible);
}

/// What people call the record that this column refers to.
std::string nom(const Row& ligne, std::string_view colonne) {
    const Value& nom = ligne[modeles::nom_de(colonne)];
    return nom.est_vide() ? ligne.texte(colonne) : nom.texte();
}

void situer(Row& mouvement) {
    const std::string type = mouvement.texte("type_mouvement"), sens = mouvement.texte("sens");
    const std::string source = nom(mouvement, "depot_source_code"), destination = nom(mouvement, "depot_destination_code");
    const bool transfert = majuscules(type).find("TRANSFERT") != std::string::npos, entree = sens == "ENTREE";
    const auto ou_tiret = [](const std::string& depot) { return depot.empty() ? "—" : depot; };
    mouvement.mettre("type_libelle", stock_model::libelle_mouvement(type));
    mouvement.mettre("sens_libelle", transfert ? tr("Transfert") : entree ? tr("Entrée") : sens == "SORTIE" ? tr("Sortie") : "");
    mouvement.mettre("depot", transfert ? ou_tiret(source) + " → " + ou_tiret(destination) : entree ? destination : source);
}

}  // namespace

bool lisible(DatabaseWorker& db, const Vue& vue) {
    if (vue.portee == MOUVEMENTS) return modules_optionnels::stock_ouvert(db) && rbac().can("mouvements_stock", "LIST");
    return modules_optionnels::facturation_ouverte(db) &&
           rbac().can(vue.portee == PAIEMENTS ? Ressource("reglements") : Ressource("entetes_documents"), "LIST");
}

std::int64_t compter(DatabaseWorker& db, const Vue& vue, const Value& cible) {
    const Requete r = requete(db, vue, cible);
    return db.fetch_scalar("SELECT " + r.compte + r.depuis, r.valeurs).entier();
}

std::vector<Row> lire(DatabaseWorker& db, const Vue& vue, const Value& cible, const Page& page) {
    const Requete r = requete(db, vue, cible);
    auto lignes = db.fetch_all("SELECT " + r.colonnes + r.depuis + r.suite, r.valeurs, page);
    if (vue.portee == MOUVEMENTS) {
        modeles::nommer(db, MOUVEMENTS_STOCK, {"depot_source_code", "depot_destination_code"}, lignes);
        for (Row& ligne : lignes) situer(ligne);
    } else if (vue.portee == PAIEMENTS) {
        modeles::nommer(db, REGLEMENTS, {"mode_paiement_code"}, lignes);
        for (Row& ligne : lignes) {
            ligne.mettre("type_libelle", tr(reglements_model::libelle_type(ligne.texte("type_reglement"))));
            ligne.mettre("mode_libelle", nom(ligne, "mode_paiement_code"));
            ligne.mettre("statut", tr(reglements_model::libelle_statut(ligne.texte("statut"))));
        }
    } else {
        std::map<std::string, Row> types;
        for (Row& type : db.fetch_all("SELECT code, libelle, accept_payment FROM types_documents"))
            types[type.texte("code")] = std::move(type);
        for (Row& ligne : lignes) {
            const std::string code = ligne.texte("type_document");
            const Row& type = types[code];
            ligne.mettre("type_libelle", type.est_vide("libelle") ? code : tr(type.texte("libelle")));
            if (!ligne.contient("montant_restant")) continue;
            // A quote or an order asks for no money.
            if (!type.vrai("accept_payment")) ligne.mettre("montant_restant", Value());
            // They add up to what the party's account says.
            if (reste_a_payer::rend_l_argent(code))
                for (const char* montant : {"total_ttc", "montant_restant"}) ligne.mettre(montant, -ligne.reel(montant));
        }
    }
    return lignes;
}

std::optional<Row> document(DatabaseWorker& db, const Vue& vue, const Row& ligne) {
    if (vue.portee == PAIEMENTS || !modules_optionnels::facturation_ouverte(db)) return {};
    return db.fetch_one("SELECT numero, type_document FROM entetes_documents WHERE numero = ? AND deleted = 0",
                        {ligne[vue.portee == MOUVEMENTS ? "document_numero" : "numero"]});
}

}  // namespace pieces_liees

/*
 * Reads the record of a client or a supplier, as the type of document decides, and draws from it
 * the address and tax number, or the due date and payment condition. The two differ when the
 * record is gone: `coordonnees` refuses, `termes` goes on with the company's own delay.
 */
#include "services/documents/termes_document.h"

#include "base/dates.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/reste_a_payer.h"
#include "modules/societe_model.h"
#include "modules/types_documents.h"
#include "services/documents/refus_document.h"
#include "utils/langues.h"

namespace termes_document {

namespace {

Row fiche(DatabaseWorker& db, std::string_view type_document, const Value& tiers_id) {
    return db.table(types_documents::est_vente(type_document) ? "clients" : "fournisseurs")
        .where("id", "=", tiers_id)
        .first()
        .value_or(Row());
}

}  // namespace

Row coordonnees(DatabaseWorker& db, std::string_view type_document, const Value& tiers_id) {
    const Row tiers = fiche(db, type_document, tiers_id);
    if (tiers.empty())
        throw RefusDocument(RefusDocument::INTROUVABLE,
                            types_documents::est_vente(type_document)
                                ? tr("Ce client n'existe plus : il a été supprimé entre-temps.")
                                : tr("Ce fournisseur n'existe plus : il a été supprimé entre-temps."),
                            {{"tiers_id", "inconnu"}});
    std::vector<std::string> adresse;
    // Parts that are missing or blank leave no stray comma behind.
    for (const char* partie : {"adresse_ligne1", "adresse_ligne2", "ville"})
        if (const std::string texte(rogner(tiers.texte(partie))); !texte.empty()) adresse.push_back(texte);
    return {{"tiers_adresse", premiers_caracteres(joindre(adresse, ", "), 255)},
            {"tiers_nif", tiers.texte("numero_contribuable")}};
}

Row termes(DatabaseWorker& db, std::string_view type_document, const Value& tiers_id, std::string_view jour) {
    // A day that cannot be read counts as today.
    const Date depart = Date::lire(jour).value_or(Date::aujourdhui());
    if (type_document == "DEVIS_PROFORMA") return {{"date_echeance", depart.plus_jours(JOURS_DE_VALIDITE).texte()}};
    if (!types_documents::accepte_reglement(db, type_document) || reste_a_payer::rend_l_argent(type_document)) return {};
    const Row tiers = fiche(db, type_document, tiers_id);
    // The company's delay serves only where there is no record: a party whose own delay is 0 pays
    // on the day itself. A negative delay counts as 0.
    const auto delai = std::max<std::int64_t>(
        tiers.empty() ? societe_model::options(db)["nb_jours_echeance_factures"].entier() : tiers.entier("delai_paiement"), 0);
    // The longest active condition within the delay. With conditions of 0, 30 and 60 days, a delay
    // of 45 takes that of 30, yet the due date stays 45 days away. If none fits, the code is
    // empty.
    const auto condition = db.table("conditions_reglement")
                               .where("est_actif", "=", 1)
                               .where("delai_jours", "<=", delai)
                               .order_by("delai_jours DESC, id")
                               .first();
    return {{"date_echeance", depart.plus_jours(static_cast<int>(delai)).texte()},
            {"condition_reglement_code", condition ? (*condition)["code"] : Value()}};
}

}  // namespace termes_document

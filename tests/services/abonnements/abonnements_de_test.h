/*
 * Gives the tests of subscriptions a base with the module switched on and short ways to act on it.
 * A test makes a contract with abonner and passes the id it gets to the other helpers, which bill
 * chosen periods or read back what is due, what was treated and the state of the contract. Dates
 * are written as text and go through le, which throws on a wrong one.
 */
#pragma once
// A company that sells subscriptions: Binta, her contract from 31 January 2024, and a tax on what she buys.

#include "modules/societe_model.h"
#include "services/abonnements/abonnements_facturation.h"
#include "services/abonnements/abonnements_service.h"
#include "services/documents/pieces_de_test.h"

class AbonnementsDeTest : public PiecesDeTest {
protected:
    AbonnementsDeTest() {
        option("module_abonnements_actif", 1);
        // BINTA and GROS must already be in the base; contracts name their third party by id, not
        // by code.
        binta = modeles::par_code(db, CLIENTS, "BINTA")->cle().entier();
        grossiste = modeles::par_code(db, FOURNISSEURS, "GROS")->cle().entier();
    }

    static Date le(const char* texte) { return Date::lire(texte).value(); }
    // A sale to Binta by default. The fields of autres win, so giving sens and tiers_id is enough
    // to turn it into a purchase from grossiste.
    Row contrat(const Row& autres = {}) const {
        return Row{{"libelle", "Internet"},      {"sens", "VENTE"},         {"tiers_id", binta},
                   {"date_debut", "2024-01-31"}, {"unite_periode", "MOIS"}, {"intervalle", 1}}
            .mettre(autres);
    }
    // The default line makes 2 × 500 = 1000 a period before tax.
    std::int64_t abonner(const Row& autres = {},
                         std::vector<Row> lignes = {{{"designation", "Accès"}, {"quantite", 2}, {"prix_unitaire_ht", 500}}}) {
        return abonnements_service::enregistrer(db, contrat(autres), lignes);
    }
    Row lire(std::int64_t id) { return db.table("abonnements").where("id", "=", id).first().value(); }
    std::string statut(std::int64_t id) { return lire(id).texte("statut"); }

    /// The first days that are due, and those that were billed or ignored with their state.
    std::vector<std::string> dues(std::int64_t id, const char* jusqu_au) {
        std::vector<std::string> jours;
        for (const auto& e : abonnements_facturation::echeances_a_facturer(db, {.jusqu_au = le(jusqu_au), .abonnement = id}))
            jours.push_back(e.debut.texte());
        return jours;
    }
    std::vector<std::string> traitees(std::int64_t id) {
        std::vector<std::string> textes;
        // Sorted by first day, so the result does not depend on the order of billing.
        for (const Row& p : db.table("echeances_abonnements").where("abonnement_id", "=", id).order_by("periode_debut").get())
            textes.push_back(p.texte("periode_debut") + " " + p.texte("statut"));
        return textes;
    }
    abonnements_facturation::Bilan facturer(std::int64_t id, const std::vector<const char*>& debuts, const char* jour) {
        std::vector<abonnements_facturation::Demande> demandes;
        // All the days go out in a single call, as several requests for the same contract.
        for (const char* debut : debuts) demandes.push_back({id, le(debut)});
        return abonnements_facturation::facturer(db, demandes, le(jour));
    }

    std::int64_t binta, grossiste;
};

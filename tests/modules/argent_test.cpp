// What parties owe, what payments are, and how one pays.

#include "aide/societe_de_test.h"
#include "base/dates.h"
#include "modules/dettes.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/societe_model.h"
#include "modules/tiers_model.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Checks amounts owed, refunds, deletion of a client in use, payment lists and the choice of
// payment mode against a database. The fixture writes documents and payments for one client,
// CLI-CASH; the tests then call the model functions and compare the results with sums worked out
// by hand. Rows pile up within a test, so an expected figure depends on the rows written before it
// and the steps can't be freely reordered. The rules on payment types take plain values and rows,
// so they are tested without the fixture.
class Argent : public SocieteDeTest {
protected:
    // Read while the fixture is being constructed, so the base class must already have opened db
    // and CLI-CASH must exist by then.
    const Value client = modeles::par_code(db, CLIENTS, "CLI-CASH")->cle();

    // By default a validated sale with nothing paid: total fills both total_ttc and
    // montant_restant. autres is laid over these values last, so it wins.
    void piece(const char* type, double total, const Row& autres = {}) {
        creer(ENTETES_DOCUMENTS, Row{{"numero", "N" + std::to_string(++numero_)},
                                     {"type_document", type},
                                     {"statut", "VALIDE"},
                                     {"sens", "VENTE"},
                                     {"tiers_type", "CLIENT"},
                                     {"tiers_id", client},
                                     {"tiers_nom", "Clients Divers"},
                                     {"total_ttc", total},
                                     {"montant_restant", total}}
                                     .mettre(autres));
    }
    // montant_disponible starts equal to montant, so the payment is wholly unused. A test that
    // wants a spent one must override that column too; changing statut leaves it as it is.
    void reglement(double montant, const Row& autres = {}) {
        creer(REGLEMENTS, Row{{"numero", "R" + std::to_string(++numero_)},
                              {"type_reglement", "ENCAISSEMENT_CLIENT"},
                              {"sens", "ENCAISSEMENT"},
                              {"tiers_type", "CLIENT"},
                              {"tiers_id", client},
                              {"tiers_nom", "Awa"},
                              {"mode_paiement_code", "ESP"},
                              {"montant", montant},
                              {"montant_disponible", montant}}
                              .mettre(autres));
    }
    void mode(const char* code, int actif) { db.update("modes_paiement", {{"est_actif", actif}}, "code = ?", {code}); }

private:
    // Shared by both helpers and raised before use, so piece then reglement gives N1 and R2.
    // GoogleTest builds a new fixture for each test, which restarts it at 0.
    int numero_ = 0;
};
SUR_CHAQUE_MOTEUR(Argent);

}  // namespace

TEST_P(Argent, un_avoir_efface_la_facture) {
    piece("FACTURE_VENTE", 100000);
    piece("AVOIR_FINANCIER", 60000);
    // 60000 + 40000 cancel the 100000 invoice exactly, so the 500 expected below comes from last
    // year's invoice alone.
    piece("RETOUR_VENTE", 40000);
    piece("FACTURE_VENTE", 500, {{"date_document", std::to_string(Date::aujourdhui().annee - 1) + "-12-31"}});
    // A draft, a quote and a deleted invoice: letting one in would turn 500 into 507.
    piece("FACTURE_VENTE", 7, {{"statut", "BROUILLON"}});
    piece("DEVIS_PROFORMA", 7);
    piece("FACTURE_VENTE", 7, {{"deleted", 1}});
    reglement(300);
    reglement(9, {{"statut", "REFUSE"}});
    // Money handed back is taken off what was received: 300 - 9 = 291. Were the refused 9 counted
    // as well, the result would be 300.
    reglement(9, {{"sens", "DECAISSEMENT"}, {"type_reglement", "REMBOURSEMENT_CLIENT"}});

    const auto compte = tiers_model::compte(db, tiers_model::CLIENT, client);
    EXPECT_EQ(compte.pieces.total, 500);
    EXPECT_EQ(compte.pieces.annee, 0);
    EXPECT_EQ(compte.reglements.mois, 291) << "less what was given back";
    EXPECT_EQ(compte.solde().total, 209) << "what was given back is due again";
    // The same id asked for as a supplier finds nothing: the kind of party must match as well as
    // the id.
    EXPECT_EQ(tiers_model::compte(db, tiers_model::FOURNISSEUR, client).solde().total, 0);
}

TEST_P(Argent, un_client_doit_ce_que_ses_credits_ne_couvrent_pas_depuis_la_plus_ancienne) {
    const auto facture = [&](const char* jour, double restant, const char* type = "FACTURE_VENTE", const Row& autres = {}) {
        piece(type, restant, Row{{"date_document", jour}, {"montant_restant", restant}}.mettre(autres));
    };
    const auto attendre = [&](double montant, const char* depuis, int factures, int echues) {
        const auto du = dettes::de(db, tiers_model::CLIENT, client);
        EXPECT_EQ(std::tuple(du.montant, du.depuis, du.factures, du.echues), std::tuple(montant, depuis, factures, echues));
    };
    attendre(0, "", 0, 0);
    facture("2026-02-01", 1000);
    facture("2026-01-05", 500);
    facture("2026-03-10", 200, "FACTURE_VENTE", {{"date_echeance", "2999-01-01"}});
    // This settled invoice, the quote and the cancelled invoice carry the oldest date, so counting
    // one would move depuis to 2025-01-01.
    facture("2025-01-01", 0);
    facture("2025-01-01", 900, "DEVIS_PROFORMA");
    facture("2025-01-01", 900, "FACTURE_VENTE", {{"statut", "ANNULE"}});
    // 1000 + 500 + 200 = 1700. The invoice due in 2999 is among the 3 open ones but not among the
    // 2 overdue.
    attendre(1700, "2026-01-05", 3, 2);
    facture("2026-03-11", 500, "AVOIR_FINANCIER");
    // Credit covers the oldest invoice first: the 500 wipes out January's, so the debt now dates
    // from February.
    attendre(1200, "2026-02-01", 2, 1);
    reglement(300, {{"montant_disponible", 300}, {"type_reglement", "AVANCE_CLIENT"}});
    reglement(800, {{"montant_disponible", 0}, {"statut", "AFFECTE"}});
    // Just the unused part of a payment is a credit, so the spent 800 changes nothing and 1200 -
    // 300 = 900. February's invoice is covered in part, down to 700, and still counts as one.
    attendre(900, "2026-02-01", 2, 1);
    reglement(5000, {{"montant_disponible", 5000}});
    // 900 - 5000 = -4100: a negative amount means the client is in credit, with no open invoice
    // and so no date.
    attendre(-4100, "", 0, 0);
    reglement(4100, {{"sens", "DECAISSEMENT"}, {"type_reglement", "REMBOURSEMENT_CLIENT"}, {"statut", "AFFECTE"}});
    attendre(0, "", 0, 0);
}

TEST_P(Argent, ce_qu_un_remboursement_rend_est_additionne_une_fois_et_suit_ses_parts) {
    const Row rembourse{{"sens", "DECAISSEMENT"}, {"type_reglement", "REMBOURSEMENT_CLIENT"}, {"statut", "AFFECTE"}};
    piece("AVOIR_FINANCIER", 500, {{"numero", "AV"}, {"montant_restant", 0}});
    // Neither refund is tied to a credit note yet, and the note has nothing left to offer, so the
    // client owes back 500 + 70 = 570.
    reglement(500, Row(rembourse).mettre("numero", "RENDU"));
    reglement(70, Row(rembourse).mettre("numero", "DE_TROP"));
    const auto attendre = [&](double du, const Value& rendu, const char* quand) {
        const std::int64_t lui = client.entier();
        EXPECT_EQ(dettes::de(db, tiers_model::CLIENT, client).montant, du) << quand;
        EXPECT_EQ(dettes::de_tous(db, tiers_model::CLIENT)[lui], du) << quand;
        EXPECT_EQ(dettes::sans_facture(db, tiers_model::CLIENT)[lui], -du) << quand;
        const Value lu = db.fetch_scalar("SELECT montant_rendu FROM reglements WHERE numero = 'RENDU'");
        // Null and 0 are different answers here: null is a refund not added up yet, 0 one added up
        // with nothing matched. The amount due must be the same in both states.
        EXPECT_TRUE(lu.est_null() ? rendu.est_null() : !rendu.est_null() && lu.reel() == rendu.reel()) << quand << lu.texte();
    };
    const auto additionner = [&] { dettes::additionner_rendus(db, [] { return true; }); };
    attendre(570, {}, "nobody was owed that");
    additionner();
    attendre(570, 0, "added up");
    const auto appliquer = [&](double montant) {
        db.execute("UPDATE reglements SET montant_applique = ? WHERE numero = 'RENDU'", {montant});
    };
    db.insert("affectations_reglements", {{"reglement_numero", "RENDU"}, {"document_numero", "AV"}, {"montant_affecte", 500}});
    appliquer(500);
    // RENDU is now matched in full, which leaves the 70 of DE_TROP. montant_rendu is back to null,
    // so an old sum doesn't outlive a change in its parts.
    attendre(70, {}, "it gives back the credit note");
    additionner();
    attendre(70, 500, "added up again");
    db.execute("UPDATE affectations_reglements SET montant_affecte = 300");
    appliquer(300);
    // 500 - 300 leaves 200 of RENDU unmatched, plus 70.
    attendre(270, {}, "less of it");
    additionner();
    db.execute("DELETE FROM affectations_reglements");
    appliquer(0);
    attendre(570, {}, "nothing any more");
}

TEST_P(Argent, un_client_facture_abonne_ou_qui_a_paye_ne_se_supprime_pas) {
    const auto supprimer = [&] { return modeles::par_cle(db, CLIENTS, client)->delete_(); };
    piece("FACTURE_VENTE", 100'000);
    EXPECT_THROW(supprimer(), ErreurBase);
    // Each obstacle is removed before the next is added, so each refusal has a single cause.
    db.execute("DELETE FROM entetes_documents");
    reglement(5'000);
    EXPECT_THROW(supprimer(), ErreurBase);
    db.execute("DELETE FROM reglements");
    db.insert("abonnements", {{"numero", "A"}, {"libelle", "Eau"}, {"tiers_id", client}, {"date_debut", "2026-01-01"}});
    EXPECT_THROW(supprimer(), ErreurBase);
    // The subscription still holds the same tiers_id, but as a purchase it no longer ties the
    // client down.
    db.execute("UPDATE abonnements SET sens = 'ACHAT'");
    EXPECT_TRUE(supprimer());
}

TEST_P(Argent, les_listes_de_paiements_se_filtrent) {
    reglement(50, {{"numero", "RGL-A"}, {"date_reglement", "2026-01-31"}});
    reglement(-5, {{"numero", "RGL-B"}, {"date_reglement", "2026-02-01"}, {"tiers_nom", "Moussa"}});
    reglement(80, {{"numero", "RGL-C"}, {"date_reglement", "2026-02-02"}, {"tiers_type", ""}, {"tiers_id", 0}});
    using F = reglements_model::Filtre;
    // Results run from the newest date to the oldest. date_fin includes its own day, and a
    // montant_min of 0 is a real bound that drops the -5. Unfiltered, 50 - 5 + 80 = 125.
    const std::tuple<F, std::vector<std::string>, double> cas[] = {
        {F{}, {"RGL-C", "RGL-B", "RGL-A"}, 125},
        {F{.texte = "mouss"}, {"RGL-B"}, -5},
        {F{.date_fin = "2026-01-31"}, {"RGL-A"}, 50},
        {F{.montant_min = 0}, {"RGL-C", "RGL-A"}, 130},
        {F{.sans_tiers = true}, {"RGL-C"}, 80},
        {F{.tiers_type = "CLIENT", .tiers_id = client.entier(), .montant_max = 10}, {"RGL-B"}, -5},
        {F{.statut = "ANNULE"}, {}, 0},
    };
    for (const auto& [filtre, numeros, total] : cas) {
        const auto recherche = reglements_model::recherche(filtre);
        EXPECT_EQ(trouver(REGLEMENTS, recherche, "numero"), numeros);
        EXPECT_EQ(reglements_model::total(db, recherche), total);
    }
    // Two payments by one client under different names give one party, shown under the name in the
    // client's record. RGL-C has no party and adds none.
    ASSERT_EQ(reglements_model::tiers_utilises(db, "ENCAISSEMENT").size(), 1u);
    EXPECT_EQ(reglements_model::tiers_utilises(db).front().texte("tiers_nom"), "Clients Divers");
    EXPECT_EQ(reglements_model::tiers_utilises(db, "DECAISSEMENT").size(), 0u);
    EXPECT_EQ(reglements_model::tiers(db, "client").front().libelle, "CLI-CASH — Clients Divers");
}

TEST(Reglements, un_type_dit_avec_qui_et_pourquoi) {
    using namespace reglements_model;
    EXPECT_EQ(famille_tiers("AUTRE", "DECAISSEMENT"), "");
    EXPECT_EQ(famille_tiers("", "decaissement"), "FOURNISSEUR");
    EXPECT_EQ(famille_tiers("REMBOURSEMENT_FOU"), "FOURNISSEUR");
    EXPECT_EQ(type_paiement("PAIEMENT_TAXE"), "DEPENSE");
    // In floating point 100 - 99.99 isn't exactly 0.01, so this exact comparison needs a rounded
    // balance. Applying 120, more than the payment, gives 0 and not -20.
    for (auto [applique, etat, solde] : {std::tuple{99.99, Affectation::PARTIELLE, 0.01},
                                         {0.0, Affectation::AUCUNE, 100.0},
                                         {50.0, Affectation::PARTIELLE, 50.0},
                                         {120.0, Affectation::TOTALE, 0.0}}) {
        const Row reglement{{"montant", 100}, {"montant_applique", applique}};
        EXPECT_EQ(etat_affectation(reglement), etat) << applique;
        EXPECT_EQ(solde_disponible(reglement), solde) << applique;
    }
}

TEST_P(Argent, le_mode_de_paiement_va_du_plus_precis_au_plus_general) {
    auto options = societe_model::options(db);
    EXPECT_EQ(options.texte("taxe_defaut_vente") + options.texte("bundle"), "TVA18normal");
    const auto choisi = [&](const societe_model::Paiement& p) { return societe_model::mode_paiement(db, p); };

    db.update("clients", {{"mode_paiement_code", "AUCUN"}}, "code = ?", {"CLI-CASH"});
    EXPECT_EQ(choisi({.type = "VENTE", .tiers_type = "CLIENT", .tiers_code = "CLI-CASH"}), "");
    EXPECT_EQ(choisi({.type = "VENTE", .repli_premier_actif = true}), "ESP");

    // Who buys on credit pays with money.
    db.update("clients", {{"mode_paiement_code", "CRED"}}, "code = ?", {"CLI-CASH"});
    // CRED is kept for a sale on credit; otherwise it is passed over and the fallback gives ESP.
    for (const auto& [a_credit, attendu] : {std::pair{true, "CRED"}, {false, "ESP"}})
        EXPECT_EQ(choisi({.type = "VENTE",
                          .tiers_type = "CLIENT",
                          .tiers_code = "CLI-CASH",
                          .repli_premier_actif = true,
                          .a_credit = a_credit}),
                  attendu);

    options.mettre(
        {{"mode_paiement_defaut_app", "VIR"}, {"mode_paiement_defaut_clients", "CB"}, {"mode_reglement_vente_defaut", "MOOV"}});
    ASSERT_TRUE(options.save()) << en_texte(options.errors());
    db.update("clients", {{"mode_paiement_code", "CHQ"}}, "code = ?", {"CLI-CASH"});
    const societe_model::Paiement vente{.type = "vente", .tiers_type = "client", .tiers_id = client.entier()};
    // The client's own mode comes first, then the one for sales, the one for clients and the one
    // for the application. Switching off the mode just returned is what exposes the next.
    for (const char* attendu : {"CHQ", "MOOV", "CB", "VIR"}) {
        EXPECT_EQ(choisi(vente), attendu);
        mode(attendu, 0);
    }
    EXPECT_EQ(choisi(vente), "");
    EXPECT_EQ(choisi({.type = "SALAIRE", .mode_tiers = "AIRTEL"}), "AIRTEL");
}

TEST_P(Argent, deux_postes_creent_une_seule_ligne_d_options) {
    const auto autre = base.ouvrir();
    societe_model::options(db);
    societe_model::options(*autre);
    // Both copies are read before either is saved, which sets up the conflict: the second save
    // must be refused, not overwrite the first.
    auto societe = societe_model::parametres(db), la_meme = societe_model::parametres(*autre);
    EXPECT_EQ(societe.texte("pays") + societe.texte("devise_code") + societe.texte("nb_decimales_quantite"), "GabonXAF3");
    EXPECT_TRUE(societe.mettre("raison_sociale", "Awa SARL").save());
    EXPECT_THROW(std::ignore = la_meme.mettre("raison_sociale", "Autre").save(), ErreurBase);
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM options_logiciel"), Value(1));
    EXPECT_EQ(societe_model::parametres(*autre).texte("raison_sociale"), "Awa SARL");
}

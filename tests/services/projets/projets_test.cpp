// Projects: what they earn, what joins them, and their lock.

#include "services/projets/projets_service.h"

#include "modules/modeles.h"
#include "services/documents/documents_service.h"
#include "services/documents/pieces_de_test.h"
#include "services/documents/regles_documents.h"
#include "services/projets/parts_bulletins.h"
#include "services/reglements/reglements_service.h"
#include "services/reglements/tresorerie_service.h"

#include <thread>

using namespace projets_service;
using pieces_projet::Recapitulatif;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Starts with the projects module on, two projects and one employee. The makers below insert rows
// directly and return their ids, skipping the services' checks, so a test can set any amount and
// status.
class Projets : public PiecesDeTest {
protected:
    Projets() {
        option("module_projets_actif", 1);
        for (const char* code : {"P1", "P2"}) creer(PROJETS, {{"code", code}, {"libelle", "Villa " + std::string(code)}});
        creer(EMPLOYES, {{"code", "E1"}, {"nom", "Nzé"}, {"prenom", "Marie"}});
    }

    // Numbers a document by its type and rank, such as FACTURE_VENTE1 for the first row made. A
    // type ending in ACHAT gives a purchase from a supplier, any other a sale to a customer.
    std::int64_t document(const char* type, double ht, double ttc, const char* statut = "VALIDE") {
        const bool achat = std::string_view(type).ends_with("ACHAT");
        return db
            .insert("entetes_documents", {{"numero", type + std::to_string(++rang_)},
                                          {"type_document", type},
                                          {"sens", achat ? "ACHAT" : "VENTE"},
                                          {"statut", statut},
                                          {"date_document", "2026-03-01"},
                                          {"tiers_type", achat ? "FOURNISSEUR" : "CLIENT"},
                                          {"tiers_nom", "Binta"},
                                          {"total_net_ht", ht},
                                          {"total_ttc", ttc}})
            .entier();
    }
    std::int64_t depense(double montant, const char* statut = "VALIDE") {
        return db
            .insert("depenses", {{"numero", "D" + std::to_string(++rang_)},
                                 {"date_depense", "2026-03-01"},
                                 {"libelle", "Carburant"},
                                 {"montant_ht", montant},
                                 {"montant_ttc", montant},
                                 {"statut", statut}})
            .entier();
    }
    // The period is always March 2024, which matters when a share is given in hours.
    std::int64_t bulletin(double brut, double charges, const char* statut = "VALIDE") {
        return db
            .insert("bulletins_paie", {{"numero", "B" + std::to_string(++rang_)},
                                       {"employe_code", "E1"},
                                       {"periode_debut", "2024-03-01"},
                                       {"periode_fin", "2024-03-31"},
                                       {"salaire_brut", brut},
                                       {"cotisations_patronales", charges},
                                       {"statut", statut}})
            .entier();
    }
    // Lists what could still be attached to P1.
    std::vector<std::string> candidates(Categorie categorie, const char* recherche = "") {
        std::vector<std::string> numeros;
        for (const Row& p : pieces_projet::candidates(db, categorie, "P1", recherche)) numeros.push_back(p.texte("numero"));
        return numeros;
    }
    // The share, in percent, of one pay slip on one project.
    double part(std::int64_t bulletin, const char* projet) {
        return db.table("projets_bulletins_paie")
            .where("bulletin_id", "=", bulletin)
            .where("projet_code", "=", projet)
            .sum("pourcentage");
    }

    // Shared by the three makers, so the rank in a number depends on all the rows made before it.
    int rang_ = 0;
};
SUR_CHAQUE_MOTEUR(Projets);

}  // namespace

TEST_P(Projets, ce_qu_un_projet_rapporte) {
    // The credit note lowers the income: 1,000,000 less 100,000 is 900,000 before tax, and
    // 1,180,000 less 118,000 is 1,062,000 with it. The draft is attached but adds nothing.
    rattacher(db, Categorie::FACTURES,
              {document("FACTURE_VENTE", 1'000'000, 1'180'000), document("AVOIR_FINANCIER", 100'000, 118'000),
               document("FACTURE_ACHAT", 400'000, 472'000), document("FACTURE_VENTE", 5, 5, "BROUILLON")},
              "P1");
    // The cancelled expense is attached too, and stays out of the costs.
    rattacher(db, Categorie::DEPENSES, {depense(50'000), depense(7, "ANNULE")}, "P1");
    const auto decaisser = [&](double montant) {
        const std::string numero = reglements_service::reserver(db, "DECAISSEMENT");
        db.bloc([&] {
            reglements_service::ecrire(
                db,
                {{"numero", numero}, {"type_reglement", "PAIEMENT_TAXE"}, {"mode_paiement_code", "ESP"}, {"montant", montant}});
        });
        return db.fetch_scalar("SELECT id FROM reglements WHERE numero = ?", {numero}).entier();
    };
    // Money that only changes wallet is no cost, even once attached.
    tresorerie_service::apport(db, "ESP", 90'000);
    tresorerie_service::transfert(db, "ESP", "AIRTEL", 60'000);
    // The transfer is found by its amount and direction, as the call's result is not used.
    const auto transfert = db.fetch_scalar("SELECT id FROM reglements WHERE montant = 60000 AND sens = 'DECAISSEMENT'").entier();
    EXPECT_THAT(candidates(Categorie::DECAISSEMENTS), IsEmpty());
    // Both are attached, although the transfer was not among the candidates. Only the 20,000 will
    // count as a cost.
    EXPECT_EQ(rattacher(db, Categorie::DECAISSEMENTS, {decaisser(20'000), transfert}, "P1"), 2);
    article("SABLE", 0, 100);
    EXPECT_THAT(sortir_du_stock(db, "P1", {.article_code = "SABLE", .depot_code = DEPOT, .quantite = 20, .prix_unitaire = 1500}),
                SizeIs(1));
    const auto paie = bulletin(300'000, 100'000);
    // A quarter of the gross pay and the employer's charges: 25 % of 400,000 makes 100,000.
    parts_bulletins::rattacher(db, "P1", {paie}, {.valeur = 25});

    const Recapitulatif r = pieces_projet::recapitulatif(db, "P1");
    const auto montants = [](const pieces_projet::Montants& m) { return std::pair(m.ht, m.ttc); };
    EXPECT_EQ(montants(r.produits()), std::pair(900'000., 1'062'000.));
    // Before tax: 400,000 of purchases, 50,000 of expenses, 20,000 paid out, 20 units at 1500 for
    // 30,000 and 100,000 of pay make 600,000. With tax, only the purchase differs, at 472,000,
    // which gives 672,000.
    EXPECT_EQ(montants(r.charges()), std::pair(600'000., 672'000.));
    EXPECT_EQ(montants(r.marge()), std::pair(300'000., 390'000.));
    // A margin of 300,000 on an income of 900,000.
    EXPECT_NEAR(r.taux_marge().value(), 33.33, 0.01);
    // Costs before tax against the budget: 600,000 out of 500,000 is 120 %. A budget of zero gives
    // no percentage at all.
    EXPECT_EQ(r.budget_consomme(500'000), 120);
    EXPECT_FALSE(r.budget_consomme(0));
    // P2 has nothing attached yet, so it is left out of the result.
    EXPECT_THAT(pieces_projet::recapitulatifs(db, {"P1", "P2"}), SizeIs(1));

    std::vector<std::int64_t> comptees;
    for (const Row& p : pieces_projet::rattachees(db, Categorie::FACTURES, "P1")) comptees.push_back(p.entier("compte"));
    // All four documents are listed, but the draft is marked as not counted.
    EXPECT_EQ(std::ranges::count(comptees, 1), 3);
    EXPECT_THAT(comptees, SizeIs(4));
    // Counts what is attached, whether or not it weighs on the result: 4 documents, 2 expenses, 2
    // payments, 1 stock issue and 1 pay slip.
    EXPECT_EQ(pieces_projet::nombre(db, "P1"), 10);

    article("CIMENT", 0, 0, {{"prix_achat_ht", 500}, {"vendre_en_negatif", 1}});  // used before its purchase is typed
    sortir_du_stock(db, "P2", {.article_code = "CIMENT", .depot_code = DEPOT, .quantite = 4});
    // No price was given and nothing is in stock, so the purchase price serves: 4 units at 500.
    EXPECT_EQ(pieces_projet::recapitulatif(db, "P2").charges().ht, 2000);
}

TEST_P(Projets, chaque_liste_propose_ses_documents) {
    document("FACTURE_VENTE", 1, 1);
    document("DEVIS_PROFORMA", 1, 1);
    document("BON_RECEPTION", 1, 1);
    EXPECT_THAT(candidates(Categorie::FACTURES), SizeIs(1));
    EXPECT_THAT(candidates(Categorie::AUTRES_DOCUMENTS), SizeIs(2));
}

TEST_P(Projets, une_piece_n_a_qu_un_projet) {
    const auto un = depense(1), deux = depense(2), trois = depense(3);
    // The label is "Carburant", so the search takes part of a word and ignores case.
    EXPECT_THAT(candidates(Categorie::DEPENSES, "CARBU"), SizeIs(3));
    EXPECT_EQ(rattacher(db, Categorie::DEPENSES, {deux}, "P2"), 1);
    // The second expense already belongs to P2 and is skipped, not moved, so the count is 2 and
    // not 3.
    EXPECT_EQ(rattacher(db, Categorie::DEPENSES, {un, deux, trois}, "P1"), 2);
    // Detaching names the project as well: the second expense belongs to P2 and stays there.
    EXPECT_EQ(detacher(db, Categorie::DEPENSES, {un, deux}, "P1"), 1);
    EXPECT_EQ(db.table("depenses").where("projet_code", "=", "P2").count(), 1);
    // One entry for attaching and one for detaching.
    EXPECT_EQ(
        db.table("audit_log").where("table_cible", "=", "depenses").where("enregistrement_id", "=", std::to_string(un)).count(),
        2);
}

TEST_P(Projets, clos_rien_n_y_change) {
    const auto piece = document("FACTURE_VENTE", 10, 10);
    const std::string numero = entete("FACTURE_VENTE1").texte("numero");
    rattacher(db, Categorie::FACTURES, {piece}, "P1");
    const auto frais = depense(10), paye = bulletin(100, 0);
    rattacher(db, Categorie::DEPENSES, {frais}, "P1");
    parts_bulletins::rattacher(db, "P1", {paye});
    // An invoice made through the real service and left unpaid, for the refused payment further
    // down.
    const std::string impayee = enregistrer("FACTURE_VENTE", {{{"designation", "Divers"}, {"prix_unitaire_ht", 100}}});
    rattacher_document(db, impayee, "P1");
    cloturer(db, "P1");
    const Row clos = modeles::par_code(db, PROJETS, "P1")->valeurs();
    EXPECT_EQ(clos.texte("cloture_par"), "awa");
    // Closing a closed project again raises nothing.
    cloturer(db, "P1");
    // Each of these would change what the closed project contains or earns, whether through the
    // project, one of its documents or a payment. All must fail with the same message, so a new
    // way to alter a document belongs in this list.
    const std::function<void()> refusees[] = {
        [&] { detacher(db, Categorie::FACTURES, {piece}, "P1"); },
        [&] { rattacher_document(db, numero, ""); },
        [&] { rattacher_document(db, numero, "P2"); },
        [&] { parts_bulletins::rattacher(db, "P1", {bulletin(1, 1)}); },
        [&] { sortir_du_stock(db, "P1", {}); },
        [&] { std::ignore = modeles::par_code(db, PROJETS, "P1")->delete_(); },
        [&] { documents_service::annuler(db, numero, "Erreur"); },
        [&] { documents_service::supprimer(db, numero); },
        [&] {  // paid, it would begin to count
            reglements_service::regler(db, reglements_service::ENCAISSEMENT,
                                       {.tiers_code = "BINTA", .montant = 100, .mode_code = "CHQ", .facture_numero = impayee});
        },
        [&] { regles_documents::exiger_non_figee(db, entete(numero)); },  // its lines
        [&] { std::ignore = modeles::par_cle(db, DEPENSES, frais)->delete_(); },
        [&] { std::ignore = modeles::par_cle(db, BULLETINS_PAIE, paye)->delete_(); },
    };
    for (const auto& acte : refusees) EXPECT_THAT(refus(acte), HasSubstr("Le projet P1 est clôturé"));
    rouvrir(db, "P1");
    // Once reopened, the project can be deleted. Its documents survive and simply lose their
    // project.
    EXPECT_TRUE(db.bloc([&] { return modeles::par_code(db, PROJETS, "P1")->delete_(); }));
    EXPECT_TRUE(entete(numero).est_vide("projet_code"));

    // The right to list projects gives neither the right to attach nor the right to close.
    role("VENDEUR", {{"projets", {"LIST"}}});
    connecter("issa", {"VENDEUR"});
    EXPECT_THAT(refus([&] { rattacher(db, Categorie::FACTURES, {piece}, "P2"); }), HasSubstr("pas le droit de rattacher"));
    EXPECT_THAT(refus([&] { cloturer(db, "P2"); }), HasSubstr("pas le droit de clôturer"));
}

TEST_P(Projets, un_bulletin_se_partage_sans_jamais_depasser) {
    using namespace parts_bulletins;
    const auto b = bulletin(100, 0), autre = bulletin(100, 0);
    parts_bulletins::rattacher(db, "P2", {b}, {.valeur = 70});
    // 84 hours make 50 %, so the month counts 168 hours, as its 21 weekdays of 8 hours would. The
    // first slip already has 70 % on P2, so its share is brought down to the remaining 30 %; the
    // second gets its full 50 %.
    const auto parts = parts_bulletins::rattacher(db, "P1", {b, autre}, {"HEURES", 84});  // half of March 2024
    ASSERT_THAT(parts, SizeIs(2));
    EXPECT_TRUE(parts[0].ramenee);
    EXPECT_EQ(part(b, "P1"), 30);
    EXPECT_EQ(part(autre, "P1"), 50);
    EXPECT_EQ(candidates(Categorie::BULLETINS).size(), 0u);
    // Unlike attaching, modifying does not bring the share down: it refuses and tells the highest
    // one possible.
    EXPECT_EQ(refus([&] { modifier(db, "P1", b, {.valeur = 50}); }),
              "Ce bulletin est déjà imputé à 70 % sur d'autres projets : la part de ce projet ne peut pas dépasser 30 %.");
    EXPECT_EQ(refus([&] { modifier(db, "P1", b, {.valeur = 0}); }), "La part doit être supérieure à zéro.");
    EXPECT_EQ(parts_bulletins::detacher(db, "P1", {b, autre}), 2);
    EXPECT_EQ(refus([&] { modifier(db, "P1", b, {.valeur = 10}); }), "Ce bulletin n'est plus rattaché à ce projet.");
}

// Both projects start at 10 % and ask for 60 % at once. The first to pass makes 60 + 10 = 70. The
// second would reach 120, so it must see the new share of the first, be refused and stay at 10.
TEST_P(Projets, deux_postes_ne_depassent_pas_un_bulletin) {
    const auto b = bulletin(100, 0);
    for (const char* projet : {"P1", "P2"}) parts_bulletins::rattacher(db, projet, {b}, {.valeur = 10});
    // Declared outside the block, so the connections outlive the threads that use them.
    std::vector<std::unique_ptr<DatabaseWorker>> postes;
    std::atomic<int> refusees = 0;
    {
        // These threads are joined at the end of the block, so the counter and the shares are
        // final when read below.
        std::vector<std::jthread> fils;
        for (const char* projet : {"P1", "P2"}) {
            // Each thread gets a connection of its own, as a separate station would.
            postes.push_back(base.ouvrir());
            fils.emplace_back([&, projet, poste = postes.back().get(), &session = rbac()] {
                // Opens the session again inside the thread, from a reference taken in the main
                // one.
                const SousSession pour(session);
                try {
                    parts_bulletins::modifier(*poste, projet, b, {.valeur = 60});
                } catch (const ErreurMetier&) {
                    ++refusees;
                }
            });
        }
    }
    EXPECT_EQ(refusees, 1);
    EXPECT_EQ(part(b, "P1") + part(b, "P2"), 70);
}

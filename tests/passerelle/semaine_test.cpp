// A week in a shop, with a paper ledger beside the program. Each evening the drawer, the wallets, the Z, the journal of the till
// and the figures of the manager say what the paper does.
//
// All of it happens on one day, unless libfaketime moves the clock: it then reads the day from the file that
// FAKETIME_TIMESTAMP_FILE names. VERNALIS_SEMAINE prints the evenings.

#include "base/dates.h"
#include "modules/dettes.h"
#include "passerelle/telephone_de_test.h"
#include "services/documents/avoirs.h"
#include "services/documents/commandes_livrees.h"
#include "services/paie/bulletins_service.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/reglements/depenses_service.h"
#include "services/reglements/reglements_service.h"

#include <fstream>

namespace {

// A test plays several days on one base: matin opens the till, the sales and payments follow, and
// soir closes it and compares the program's figures with two hand-kept totals, papier and banque.
// Nothing updates these totals from the program, so each operation that moves money must be
// matched by a line that changes them before soir is called. They carry over from one day to the
// next, and an error in one evening therefore shows in the following ones.
class Semaine : public TelephoneDeTest {
protected:
    Semaine() {
        article("RIZ", 1000, 1000, {{"non_soumis_taxes", 1}});
        facturer("RECAP");
    }

    // An empty fond leaves the opening amount to ouvrir. With the clock file set, the first call
    // writes 2026-11-02 08:00:00 and the second 2026-11-03. The temporary stream is closed at the
    // end of its statement, so the new day is in the file before the till opens.
    void matin(std::optional<double> fond = {}) {
        if (const char* horloge = std::getenv("FAKETIME_TIMESTAMP_FILE"))
            std::ofstream(horloge) << Date::lire("2026-11-02")->plus_jours(jour_++).texte() << " 08:00:00" << std::endl;
        ouvrir(fond);
    }
    /// Sales paid in cash.
    void vendre_en_especes(double n) {
        vendre({{"RIZ", n}});
        papier += 1000 * n;
    }
    void soir(const char* evenements, std::optional<double> compte = {}) {
        SCOPED_TRACE(evenements);
        // Closing comes first, since the figures below are expected to include any gap found by
        // the count. Without compte, the drawer is counted at exactly what the paper says.
        sessions_caisse::cloturer(db, session, {.especes = compte.value_or(papier)});
        const auto z = rapport_caisse::rapport(db, session);
        const std::string jour = aujourdhui();
        double tous = 0;
        for (const auto& p : tresorerie_service::portefeuilles(db)) tous += p.solde;
        // The period starts before the first day and grows each evening, because the ledger is
        // cumulative; the journal below is read for today alone.
        const indicateurs::Periode semaine{"2026-11-01", jour};
        const auto t = indicateurs::totaux_periode(db, semaine);
        const auto autre = indicateurs::autre_argent(db, semaine);
        const double journal = journal_caisse::lire(db, caisse, jour, jour).solde_cloture,
                     tenu = sessions_caisse::contenu(db, caisse), tableau = t.encaisse - t.decaisse + autre.total();
        if (std::getenv("VERNALIS_SEMAINE"))
            std::cout << jour << " | " << evenements << " | " << papier << " | " << tenu << " | " << especes() << " | "
                      << z.especes_comptees.value_or(-1) << " | " << journal << " | " << t.encaisse - t.decaisse << " + "
                      << autre.total() << " = " << tableau << " (banque " << banque << ")" << std::endl;
        // The first four concern cash only, the last two also the money outside the drawer. On the
        // first evening the total is 68,000 + 5,000 = 73,000: sales give 25,000, and the other
        // 48,000 is the float less the taxi. These are EXPECTs, so one wrong figure does not hide
        // the others.
        EXPECT_EQ(tenu, papier);
        EXPECT_EQ(especes(), papier);
        EXPECT_EQ(z.especes_comptees, papier);
        EXPECT_EQ(journal, papier);
        EXPECT_EQ(tous, papier + banque);
        EXPECT_EQ(tableau, papier + banque);
    }

    double papier = 0, banque = 0;  // as somebody writes it down

private:
    int jour_ = 0;
};
SUR_CHAQUE_MOTEUR(Semaine);

}  // namespace

TEST_P(Semaine, caisse_portefeuille_z_journal_et_tableau_disent_ce_que_dit_le_papier) {
    using namespace reglements_service;
    const auto sortir = [&](double montant, const char* quoi) {
        papier -= montant;
        return sessions_caisse::enregistrer(db, session, {.type = sessions_caisse::SORTIE, .montant = montant, .libelle = quoi});
    };

    // The assignment sets the ledger and the float together. The evening should find 50,000 +
    // 20,000 - 2,000 = 68,000 in cash, the card sale going to banque.
    matin(papier = 50000);
    vendre_en_especes(20);
    vendre({{"RIZ", 5}}, {{"CB", 5000}});
    banque += 5000;
    sortir(2000, "Taxi");
    soir("fond de 50 000, taxi à la main");

    // The till opens with 38,000 where 68,000 lay the evening before, so the program has to absorb
    // a shortage at opening.
    matin(papier -= 30000);
    vendre_en_especes(15);
    const auto erreur = sessions_caisse::enregistrer(db, session, {.montant = 100000, .libelle = "Monnaie"});
    // The second amount is what is taken back, not the right value: 100,000 - 90,000 leaves
    // 10,000, and the evening ends at 63,000.
    sessions_caisse::corriger(db, erreur, 90000);
    papier += 10000;
    soir("30 000 manquent le matin, une erreur corrigée");

    matin();
    vendre_en_especes(30);
    db.insert("employes",
              {{"code", "E1"}, {"raison_sociale", "Ama"}, {"nom", "Ama"}, {"prenom", "Afi"}, {"salaire_base", 60000}});
    // The payslip covers October but is paid during this week, and the ledger counts it on the day
    // the cash leaves.
    const auto bulletin = bulletins_service::enregistrer(
        db, {.employe_code = "E1",
             .periode = {"2026-10-01", "2026-10-31"},
             .statut = "VALIDE",
             .mode_code = "ESP",
             .lignes = {{.rubrique = "SB", .libelle = "Salaire", .montant = 60000, .type = "GAIN", .ordre = 10}}});
    bulletins_service::payer(db, bulletin.texte("numero"), 60000);
    papier -= 60000;
    soir("un salaire de 60 000");

    matin();
    vendre_en_especes(40);
    tresorerie_service::transfert(db, "ESP", "CB", 25000, "", 500);
    // The fee comes on top of the transfer: cash loses 25,500 while the bank gains 25,000.
    papier -= 25500, banque += 25000;
    soir("25 000 portés à la banque, 500 de frais");

    matin();
    vendre_en_especes(12);
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 10}}}, true);
    regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = 10000, .mode_code = "ESP", .facture_numero = facture});
    papier += 10000;
    // The credit note is validated before the refund, which quotes its number and not that of the
    // invoice.
    const std::string avoir = avoirs::creer(db, facture);
    documents_service::valider(db, avoir);
    regler(db, REMBOURSEMENT, {.tiers_code = "BINTA", .montant = 10000, .mode_code = "ESP", .facture_numero = avoir});
    papier -= 10000;
    // The ledger has no line for this ticket: its 3,000 come in and go out again.
    tickets_service::annuler(db, vendre({{"RIZ", 3}}).id(), "Rendu");
    soir("une facture remboursée, un ticket annulé");

    matin();
    vendre_en_especes(8);
    const auto commander = [&] { return commandes_livrees::enregistrer(db, {.client_code = "BINTA", .lignes = {{"RIZ", 9}}}); };
    const std::string rendue = commander(), gardee = commander();
    for (const auto& commande : {rendue, gardee}) commandes_livrees::recevoir_avance(db, commande, 4000, "ESP");
    papier += 8000;
    commandes_livrees::annuler(db, rendue, "Absent", {.choix = "REMBOURSER"}, "");
    papier -= 4000;
    // The kept advance stays in the drawer, so the paper does not move, but the shop now owes
    // BINTA 4,000.
    commandes_livrees::annuler(db, gardee, "Absent", {.choix = "GARDER"}, "");
    soir("deux commandes annulées, une avance rendue");

    matin();
    vendre_en_especes(6);
    const std::string loyer = depenses_service::enregistrer(db, {"LOYER", 15000, "ESP"});
    depenses_service::annuler(db, loyer, "Payé deux fois");
    depenses_service::enregistrer(db, {"LOYER", 12000, "ESP"});
    papier -= 12000;
    // The shortage is written on paper before the count, so 700 less is counted than the program
    // expects. Closing must bring its figures down to 64,800.
    papier -= 700;
    soir("le loyer, 700 manquent au comptage", papier);
    verifier_la_caisse();
    // Only the kept advance remains, negative because the shop is the debtor; the refunded invoice
    // and the returned advance leave no debt.
    EXPECT_THAT(dettes::de_tous(db, tiers_model::CLIENT), testing::ElementsAre(testing::Pair(testing::_, -4000)));
    EXPECT_THAT(PiecesDeTest::refus([&] { documents_service::supprimer(db, rendue); }), testing::HasSubstr("a rendu de l'argent"))
        << "he would owe it again";
}

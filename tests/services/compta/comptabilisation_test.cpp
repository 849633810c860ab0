/*
 * Checks the posting of business documents to the accounting journal: invoices, payments, expenses
 * and payslips go in, and balanced account lines come out. The tests share one pattern: the
 * fixture stores pieces dated in 2026, a posting run covers a date range, and the assertions read
 * both the run's tally and the stored lines of each piece. Many tests run the posting again after
 * changing a piece, an entry or the accounting year, because a later run must recognise what is
 * already posted, withdraw what was cancelled and leave frozen entries alone. The remaining cases
 * cover concurrent runs, interrupted runs, refusals and rounding.
 */
#include "services/compta/comptabilisation.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/compta_model.h"
#include "modules/types_documents.h"
#include "services/caisse/caisse_de_test.h"
#include "services/documents/documents_service.h"
#include "services/reglements/reglements_service.h"

#include <thread>

using comptabilisation::Bilan;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Tests read entries back through the year code EX26, so any piece they check has to be dated
// within 2026.
class Comptabilisation : public CaisseDeTest {
protected:
    Comptabilisation() {
        creer(EXERCICES_COMPTABLES,
              {{"code", "EX26"}, {"libelle", "2026"}, {"date_debut", "2026-01-01"}, {"date_fin", "2026-12-31"}});
    }

    Bilan generer() { return comptabilisation::generer(db, {.debut = "2026-01-01", .fin = "2026-12-31"}); }
    /// "account debit credit", in the order of the entry.
    std::vector<std::string> ecriture(const std::string& numero) {
        // Stays empty when the piece has no entry, which lets tests use it to prove that nothing
        // was posted or that an entry was withdrawn.
        std::vector<std::string> lignes;
        for (const Row& l : compta_model::lignes_de_la_piece(db, "EX26", numero))
            lignes.push_back(l.texte("compte_numero") + " " + nombre_en_texte(l.reel("debit")) + " " +
                             nombre_en_texte(l.reel("credit")));
        return lignes;
    }
    // Goes through the documents service, so the returned number is the one that service assigned.
    // With no lines given, it sells or buys one RIZ at the given price; tests that call it create
    // that article first. The fixed date falls inside both the full-year range and the May range
    // used below.
    std::string piece(const std::string& type, double prix, std::vector<Row> lignes = {}) {
        if (lignes.empty()) lignes = {{{"article_code", "RIZ"}, {"quantite", 1}, {"prix_unitaire_ht", prix}}};
        auto recu = PiecesDeTest::recu(type, std::move(lignes));
        recu.entete.mettre("date_document", "2026-05-03");
        recu.valider = true;
        return documents_recus::enregistrer(db, recu).document.entete.texte("numero");
    }
    // Writes the row straight into the table, without the payments service. The values passed in
    // are laid over the defaults, so a caller can replace the payment mode or set the third
    // party's name to null.
    std::string regler(const Row& valeurs) {
        // The counter is static and keeps rising from one test to the next in the same process, so
        // a test must use the returned number and not assume R1.
        static int n = 0;
        const std::string numero = "R" + std::to_string(++n);
        db.insert("reglements", Row{{"numero", numero},
                                    {"date_reglement", "2026-05-04"},
                                    {"mode_paiement_code", "ESP"},
                                    {"tiers_nom", "Binta"},
                                    {"statut", "VALIDE"}}
                                    .mettre(valeurs));
        return numero;
    }
};
SUR_CHAQUE_MOTEUR(Comptabilisation);

}  // namespace

TEST_P(Comptabilisation, chaque_piece_a_ses_comptes_et_un_second_passage_n_ecrit_rien) {
    article("RIZ", 100000, 10);
    const Value binta = db.fetch_scalar("SELECT id FROM clients WHERE code = 'BINTA'");
    const std::string facture = piece("FACTURE_VENTE", 100000), achat = piece("FACTURE_ACHAT", 50000);
    const std::string recu = regler({{"type_reglement", "ENCAISSEMENT_CLIENT"},
                                     {"sens", "ENCAISSEMENT"},
                                     {"montant", 118000},
                                     {"tiers_type", "CLIENT"},
                                     {"tiers_id", binta}});
    const std::string rendu = regler({{"type_reglement", "REMBOURSEMENT_CLIENT"},
                                      {"sens", "DECAISSEMENT"},
                                      {"montant", 5000},
                                      {"tiers_type", "CLIENT"},
                                      {"tiers_id", binta}});
    // A payment with no third party: its notes complete the label of the entry, and its
    // counterpart is expected on 471100 instead of a customer account.
    const std::string transfert = regler({{"type_reglement", "AUTRE"},
                                          {"sens", "DECAISSEMENT"},
                                          {"montant", 700},
                                          {"tiers_nom", nullptr},
                                          {"notes", "Transfert Espèces → Banque"}});
    // The payment mode is looked up by its type, so the test does not depend on the code given to
    // credit. This piece must be counted as having no object and get no lines.
    const std::string credit =
        regler({{"type_reglement", "ENCAISSEMENT_CLIENT"},
                {"sens", "ENCAISSEMENT"},
                {"montant", 10},
                {"mode_paiement_code", db.fetch_scalar("SELECT code FROM modes_paiement WHERE type_paiement = 'CREDIT'")},
                {"tiers_type", "CLIENT"},
                {"tiers_id", binta}});
    // The total including tax is left at 0 on purpose: the expected credit of 5900 comes from 5000
    // + 900, not from the stored total.
    db.insert("depenses", {{"numero", "D1"},
                           {"date_depense", "2026-05-05"},
                           {"libelle", "Loyer"},
                           {"montant_ht", 5000},
                           {"montant_taxe", 900},
                           {"montant_ttc", 0},
                           {"statut", "PAYE"},  // it is said to be: no payment took the money out
                           {"mode_paiement_code", "ESP"}});

    creer(EMPLOYES, {{"code", "E1"}, {"nom", "Traoré"}, {"prenom", "Awa"}, {"date_embauche", "2020-01-01"}});
    db.insert("bulletins_paie", {{"numero", "B1"},
                                 {"employe_code", "E1"},
                                 {"periode_debut", "2026-05-01"},
                                 {"periode_fin", "2026-05-31"},
                                 {"salaire_brut", 100},
                                 {"cotisations_salariales", 10},
                                 {"cotisations_patronales", 20},
                                 {"salaire_net", 85},
                                 {"statut", "VALIDE"}});

    // The dry run has to come before the real one: it must announce the same number of entries
    // while leaving the journal empty.
    const Bilan simulee = comptabilisation::analyser(db, {.debut = "2026-01-01", .fin = "2026-12-31"});
    EXPECT_THAT(db.fetch_all("SELECT id FROM ecritures_comptables"), IsEmpty());
    const Bilan bilan = generer();
    // Seven pieces get an entry: two invoices, three payments, the expense and the payslip. The
    // message reads the first refusal only when there is one, since front() on an empty vector is
    // undefined.
    EXPECT_EQ(bilan.creees, 7) << (bilan.refusees.empty() ? "" : bilan.refusees.front().texte);
    EXPECT_EQ(simulee.creees, bilan.creees);
    EXPECT_EQ(bilan.sans_objet, 1) << "credit moves no money";
    EXPECT_THAT(ecriture(facture), ElementsAre("411000 118000 0", "443100 0 18000", "701000 0 100000"));
    EXPECT_THAT(ecriture(achat), ElementsAre("445200 9000 0", "601000 50000 0", "401000 0 59000"));
    EXPECT_THAT(ecriture(recu), ElementsAre("571000 118000 0", "411000 0 118000"));
    EXPECT_THAT(ecriture(rendu), ElementsAre("411000 5000 0", "571000 0 5000"));
    EXPECT_THAT(ecriture(transfert), ElementsAre("471100 700 0", "571000 0 700"));
    EXPECT_EQ(compta_model::lignes_de_la_piece(db, "EX26", transfert).front().texte("libelle"),
              "Règlement " + transfert + " — Transfert Espèces → Banque");
    EXPECT_THAT(ecriture(credit), IsEmpty());
    EXPECT_THAT(ecriture("D1"), ElementsAre("445200 900 0", "638000 5000 0", "471200 0 5900"));

    // Social contributions add up both shares, 10 + 20 = 30. The last credit is what remains of
    // the gross pay, 100 - 10 - 85 = 5, so both sides total 120.
    EXPECT_THAT(ecriture("B1"), ElementsAre("661100 100 0", "664100 20 0", "422000 0 85", "431000 0 30", "447200 0 5"));
    EXPECT_EQ(compta_model::lignes_de_la_piece(db, "EX26", "B1").front().texte("libelle"), "Bulletin de paie B1 — E1 Traoré Awa");

    // Nothing changed since the first run, so the seven pieces are found up to date and no entry
    // is written.
    const Bilan seconde = generer();
    EXPECT_EQ(seconde.a_jour, 7);
    EXPECT_EQ(seconde.ecrites(), 0);
}

TEST_P(Comptabilisation, le_personnel_est_du_ce_qu_une_piece_peut_payer) {
    creer(EMPLOYES, {{"code", "E1"}, {"nom", "Traoré"}, {"prenom", "Awa"}});
    db.insert("bulletins_paie", {{"numero", "B1"},
                                 {"employe_code", "E1"},
                                 {"periode_debut", "2026-05-01"},
                                 {"periode_fin", "2026-05-31"},
                                 {"salaire_brut", 1000},
                                 {"salaire_net", 937},
                                 {"statut", "VALIDE"}});
    // The earning less the deduction gives 1000 - 62.74 = 937.26, while the payslip pays 937, so
    // 0.26 has to be absorbed somewhere.
    for (const auto& [type, montant] : {std::pair("GAIN", 1000.0), std::pair("RETENUE", 62.74)})
        db.insert("lignes_bulletin_paie", {{"bulletin_numero", "B1"},
                                           {"rubrique_code", type},
                                           {"libelle", type},
                                           {"montant", montant},
                                           {"type_rubrique", type}});
    generer();
    // The net pay and the deduction are kept exact and the expense gives way: 937 + 62.74 =
    // 999.74, not the gross of 1000. The amount owed to staff therefore matches what a payment can
    // settle.
    EXPECT_THAT(ecriture("B1"), ElementsAre("661100 999.74 0", "422000 0 937", "447200 0 62.74"));
}

TEST_P(Comptabilisation, l_ecriture_suit_sa_piece_tant_qu_elle_n_est_pas_figee) {
    article("RIZ", 1000, 10);
    const std::string facture = piece("FACTURE_VENTE", 1000), autre = piece("FACTURE_VENTE", 2000);
    piece("FACTURE_VENTE", 3000);
    generer();
    // Freezes one of the two entries before both invoices are cancelled, so the next run meets one
    // it may withdraw and one it must refuse to touch.
    db.update("ecritures_comptables", {{"est_validee", 1}}, "numero_piece = ?", {autre});
    for (const std::string& numero : {facture, autre}) documents_service::annuler(db, numero, "Erreur");
    const Bilan bilan = generer();
    EXPECT_EQ(bilan.retirees, 1);
    ASSERT_THAT(bilan.refusees, SizeIs(1));
    EXPECT_THAT(bilan.refusees.front().texte, HasSubstr("validée"));
    EXPECT_THAT(ecriture(facture), IsEmpty());
    EXPECT_THAT(ecriture(autre), SizeIs(3));

    db.execute("DELETE FROM lignes_documents");  // as older versions archived a type
    db.execute("UPDATE entetes_documents SET archive = 1");
    // Only the 3000 invoice is counted here: of the other two, one was cancelled and its entry
    // withdrawn, and the other is cancelled with a frozen entry.
    EXPECT_EQ(generer().a_jour, 1) << "an invoice without its lines is still owed";
    db.bloc([&] { compta_model::cloturer(db, "EX26", "CLOTURE"); });
    const Bilan apres = generer();
    EXPECT_EQ(apres.a_jour, 1) << "what was posted before the year closed is not missing";
    // The refusal left is the cancelled invoice whose validated entry could not be withdrawn.
    EXPECT_THAT(apres.refusees, SizeIs(1));
}

TEST_P(Comptabilisation, deux_postes_passent_le_meme_mois_une_seule_fois) {
    article("RIZ", 1000, 100);
    for (int i = 0; i < 12; ++i) piece("FACTURE_VENTE", 1000 + i);
    std::vector<std::unique_ptr<DatabaseWorker>> postes;
    // Each worker gets its own database connection, so the runs compete in the database and not
    // over a shared connection object.
    for (int i = 0; i < 3; ++i) postes.push_back(base.ouvrir());
    const auto ensemble = [&] {
        // Sized before the threads start: each one writes its own element, and no reallocation can
        // move the results under them.
        std::vector<Bilan> bilans(postes.size());
        std::vector<std::jthread> fils;
        // The capture of rbac() is evaluated here, in the launching thread, and the new thread
        // then adopts that session. The index is copied because the loop changes it while threads
        // are running.
        for (std::size_t i = 0; i < postes.size(); ++i)
            fils.emplace_back([&, i, &session = rbac()] {
                const SousSession pour(session);
                bilans[i] = comptabilisation::generer(*postes[i], {.debut = "2026-05-01", .fin = "2026-05-31"});
            });
        // Destroying a jthread joins it. Without this, the return value could be taken from the
        // vector while the threads are still filling it.
        fils.clear();
        return bilans;
    };
    std::int64_t creees = 0;
    for (const Bilan& bilan : ensemble()) {
        creees += bilan.creees;
        for (const auto& refusee : bilan.refusees) ADD_FAILURE() << refusee.numero << " : " << refusee.texte;
        // How the invoices are shared out is unpredictable, but each worker must account for all
        // 12, either posted by itself or found already posted by another.
        EXPECT_EQ(bilan.creees + bilan.a_jour, 12);
    }
    EXPECT_EQ(creees, 12);
    // Twelve invoices with three lines each give 36; a double posting would show up here even if
    // the tallies looked right.
    EXPECT_EQ(db.table("ecritures_comptables").count(), 36);
    EXPECT_EQ(db.table("ecritures_generees").count(), 12);

    for (const Row& facture : db.fetch_all("SELECT numero FROM entetes_documents"))
        documents_service::annuler(db, facture.texte("numero"), "Erreur");
    std::int64_t retirees = 0;
    // Withdrawals follow the same rule: each of the 12 entries is counted by one worker only, so
    // the sum is exact whatever the interleaving.
    for (const Bilan& bilan : ensemble()) retirees += bilan.retirees;
    EXPECT_EQ(retirees, 12);
    EXPECT_EQ(db.table("ecritures_comptables").count(), 0);
}

TEST_P(Comptabilisation, ce_qui_ne_peut_s_ecrire_est_nomme_et_n_arrete_rien) {
    article("RIZ", 1000, 10);
    const std::string a_la_main = piece("FACTURE_VENTE", 1000), bonne = piece("FACTURE_VENTE", 1000);
    const Row ligne = {{"journal_code", "OD"}, {"date_ecriture", "2026-05-03"}, {"libelle", "À la main"}};
    // Puts a hand-typed entry under the number of a validated invoice before any run, so the run
    // finds that number already taken by lines it did not write.
    db.bloc([&] {
        compta_model::remplacer_lignes(db, "EX26", a_la_main,
                                       {Row(ligne).mettre({{"compte_numero", "571000"}, {"debit", 5}}),
                                        Row(ligne).mettre({{"compte_numero", "101000"}, {"credit", 5}})});
    });
    const Bilan bilan = generer();
    EXPECT_EQ(bilan.creees, 1);
    ASSERT_THAT(bilan.refusees, SizeIs(1));
    EXPECT_EQ(bilan.refusees.front().numero, a_la_main);
    EXPECT_THAT(ecriture(a_la_main), SizeIs(2)) << "what was typed by hand stays";

    db.execute("UPDATE comptes_defaut SET compte_numero = NULL WHERE role = 'CLIENT'");
    const std::string sans_compte = piece("FACTURE_VENTE", 1000);
    // Reads the last refusal because the hand-typed piece may still be refused ahead of it. The
    // text must name the missing default account, so the user knows which one to fill in.
    EXPECT_THAT(generer().refusees.back().texte, HasSubstr("« Clients »"));
    comptes_defaut::enregistrer(db, {{"CLIENT", "411000"}});
    // The default account is restored first, so the invoice still without an entry can now only be
    // stopped by the closed year.
    db.bloc([&] { compta_model::cloturer(db, "EX26", "CLOTURE_PROVISOIRE"); });
    EXPECT_THAT(generer().refusees.back().texte, HasSubstr("clôturé"));
    // A range that ends before it starts is an error of the request itself, so it throws instead
    // of being listed among the refusals.
    EXPECT_THROW(comptabilisation::generer(db, {.debut = "2026-02-01", .fin = "2026-01-01"}), ErreurMetier);
}

TEST_P(Comptabilisation, ce_qui_manque_encore_au_journal_est_dit) {
    article("RIZ", 1000, 100);
    for (int i = 0; i < 26; ++i) piece("FACTURE_VENTE", 1000);
    ouvrir();
    vendre({{"RIZ", 1}});
    // The callback asks to stop every time it is called. The till sale is given no date here, and
    // the distant end leaves room for it.
    comptabilisation::Demande demande{.debut = "2026-05-01", .fin = "2099-12-31", .avancer = [](auto...) { return false; }};
    const Bilan arretee = comptabilisation::generer(db, demande);
    EXPECT_TRUE(arretee.interrompu);
    // One invoice of the 26 is left over: what was posted before the stop is kept, and the next
    // run picks up the rest.
    EXPECT_EQ(arretee.creees, 25);
    demande.avancer = {};
    // The helper creates a validated invoice, which is then set back to draft, so the next run
    // must count it as awaiting validation instead of posting it.
    db.execute("UPDATE entetes_documents SET statut = 'SAISI' WHERE numero = ?", {piece("FACTURE_VENTE", 1000)});
    const Bilan suite = comptabilisation::generer(db, demande);
    EXPECT_FALSE(suite.interrompu);
    EXPECT_EQ(suite.creees, 1);
    EXPECT_EQ(suite.a_valider, 1);
    EXPECT_EQ(suite.tickets, 1) << "sold at the till, on no invoice";
    // The two pieces left aside are the draft invoice and the till ticket.
    EXPECT_THAT(suite.laissees, SizeIs(2));
    // Closing the year asks about both, and about what came since; what has its entry is no concern.
    const auto manquent = [&] { return comptabilisation::sans_ecriture(db, "2026-05-01", "2099-12-31")["2026-12"]; };
    // Later checks compare with this starting count, so pieces already missing in December do not
    // disturb them.
    const auto avant = manquent();
    const std::string nouvelle = piece("FACTURE_VENTE", 1000);
    db.execute("UPDATE entetes_documents SET date_document = ? WHERE numero = ?", {"2026-12-30", nouvelle});
    EXPECT_EQ(manquent(), avant + 1);
    // A first posting is not a change: the new invoice gets its entry and drops out of the missing
    // count without being listed here.
    EXPECT_THAT(comptabilisation::generer(db, demande).changees, IsEmpty());
    EXPECT_EQ(manquent(), avant);
    // Alters the amount from 1000 to 600 behind an entry already posted, so the next run must
    // correct that entry and report the old and new figures.
    db.execute("UPDATE lignes_documents SET total_ligne_ht = 600 WHERE document_numero = ?", {nouvelle});
    const auto changees = comptabilisation::generer(db, demande).changees;
    ASSERT_THAT(changees, SizeIs(1));
    EXPECT_EQ(changees.front().numero, nouvelle);
    EXPECT_THAT(changees.front().texte, HasSubstr("au lieu de"));
}

TEST_P(Comptabilisation, un_centime_d_arrondi_n_arrete_pas_une_piece) {
    // Inserted directly so that the amounts keep four decimals. The total is exactly three times
    // 8.4746 + 1.5300, that is 30.0138, which rounds to 30.01.
    db.insert("entetes_documents", {{"numero", "RET"},
                                    {"type_document", "RETOUR_VENTE"},
                                    {"sens", "VENTE"},
                                    {"statut", "VALIDE"},
                                    {"date_document", "2026-05-03"},
                                    {"tiers_type", "CLIENT"},
                                    {"tiers_nom", "Binta"},
                                    {"total_ttc", 30.0138}});
    // Rounding each line to the cent first would give 3 × 8.47 + 3 × 1.53 = 30.00, one cent short
    // of the rounded total. That gap must not get the piece refused.
    for (int i = 0; i < 3; ++i) {
        const Value ligne = db.insert("lignes_documents", {{"document_numero", "RET"},
                                                           {"numero_ligne", i + 1},
                                                           {"designation", "Riz"},
                                                           {"total_ligne_ht", 8.4746},
                                                           {"total_taxes_ligne", 1.5300}});
        db.insert("taxes_lignes_documents", {{"ligne_document_id", ligne}, {"taxe_code", "TVA18"}, {"montant_taxe", 1.5300}});
    }
    EXPECT_EQ(generer().creees, 1);
    EXPECT_THAT(ecriture("RET"), SizeIs(3));
}

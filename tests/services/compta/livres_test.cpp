// Ledgers and journals say what records say, and pieces typed by hand destroy nothing.

#include "modules/compta_model.h"
#include "modules/dettes.h"
#include "services/compta/ecritures_service.h"
#include "services/rapports/activite_de_test.h"
#include "services/rapports/rapports.h"
#include "services/reglements/reglements_service.h"

using namespace rapports;
using testing::HasSubstr;
using testing::SizeIs;

namespace {

// Reads the same sums through several reports and demands that they agree, then follows hand-typed
// pieces up to the closing of their year. The constructor opens the year 2026, which those pieces
// need. The report tests insert payments directly, fetch a report by screen and id with rapport(),
// and compare its column totals through total(). The last test works on one year throughout, and
// each of its steps relies on the state the previous one left.
class Livres : public ActiviteDeTest {
protected:
    Livres() {
        creer(EXERCICES_COMPTABLES,
              {{"code", "EX26"}, {"libelle", "2026"}, {"date_debut", "2026-01-01"}, {"date_fin", "2026-12-31"}});
    }
    // Throws the id when the screen has no such report, so a wrong name shows up in the failure.
    // The reference is to the report itself, not to the list that was searched.
    const Rapport& rapport(const char* ecran, std::string_view id) {
        for (const Rapport* r : pages(db, ecran))
            if (r->id == id) return *r;
        throw std::runtime_error(std::string(id));
    }
    // Names and totals are matched by position. An unknown column gives NAN, which equals nothing
    // and is near nothing, so a renamed column fails the check instead of passing for 0.
    static double total(const Tableau& t, std::string_view colonne) {
        for (std::size_t i = 0; i < t.colonnes.size(); ++i)
            if (t.colonnes[i].nom == colonne) return t.totaux.at(i).reel();
        return NAN;
    }
    // Writes the row directly, with no service to allocate it: the whole amount stays available
    // and no invoice is marked as paid. Only sens tells money in from money out, as the type is
    // the same for both.
    void payer(const char* numero, const char* jour, const char* sens, double montant, const char* statut = "VALIDE") {
        db.insert("reglements", {{"numero", numero},
                                 {"date_reglement", jour},
                                 {"type_reglement", "ENCAISSEMENT_CLIENT"},
                                 {"sens", sens},
                                 {"montant", montant},
                                 {"montant_disponible", montant},
                                 {"statut", statut},
                                 {"tiers_type", "CLIENT"},
                                 {"tiers_nom", "Binta"},
                                 {"mode_paiement_code", "ESP"},
                                 {"tiers_id", binta()}});
    }
    Value binta() { return db.fetch_scalar("SELECT id FROM clients WHERE code = 'BINTA'"); }
    // A balanced piece, with the same amount in debit and credit. The empty number asks for a new
    // one. Only the first line has a tiers_type, and a later check looks for it after the piece
    // has been reopened.
    static ecritures_service::Piece a_la_main(double montant) {
        return {.exercice_code = "EX26",
                .numero = {},
                .journal = "OD",
                .date = "2026-05-03",
                .date_valeur = "2026-05-03",
                .lignes = {{{"compte_numero", "571000"}, {"libelle", "Apport"}, {"debit", montant}, {"tiers_type", "CLIENT"}},
                           {{"compte_numero", "101000"}, {"libelle", "Apport"}, {"credit", montant}}}};
    }
};
SUR_CHAQUE_MOTEUR(Livres);

}  // namespace

TEST_P(Livres, un_client_doit_la_meme_somme_au_livre_a_la_balance_et_sur_sa_fiche) {
    vendre_de_tout();
    payer("R1", "2026-02-07", "ENCAISSEMENT", 3000);
    payer("R2", "2026-02-08", "DECAISSEMENT", 500);
    // A refused payment, larger than the others: a report that counted it would be 9000 away. The
    // two valid ones bring in 3000 - 500 = 2500.
    payer("R3", "2026-02-09", "ENCAISSEMENT", 9000, "REFUSE");
    // No coin pays their fractions: 412, 414, and three times 100.
    for (const double prix : {412.5, 413.5, 100.4, 100.4, 100.4})
        piece("FACTURE_VENTE", "BINTA", "2026-02-10", {{{"designation", "Divers"}, {"prix_unitaire_ht", prix}}});
    // Rounded one by one, the five invoices make 412 + 414 + 300 = 1126, while their raw prices
    // add up to 1127.2. A report that rounds only its sum would miss this figure.
    const double du = dettes::de(db, tiers_model::CLIENT, binta()).montant;
    // Stops here if nothing is due, because the comparisons below would then prove little.
    ASSERT_GT(du, 0);
    const tiers_model::Compte compte = tiers_model::compte(db, tiers_model::CLIENT, binta());
    EXPECT_NEAR(compte.pieces.total - compte.reglements.total, du, 0.001) << "the three figures of his account";
    // Twelve readings, four starts by three views, must give the same balance. With a start of
    // 2026-03-01 the payments and invoices of February come before the period and still have to
    // count in what is due.
    for (const char* debut : {"", "2026-01-01", "2026-02-01", "2026-03-01"})
        for (const char* vue : {"", "SOLDES", "PAPIER"}) {
            // PAPIER is no view of the report: it stands for the default view with the paper flag
            // on. The string_view makes this a comparison of texts and not of pointers.
            const bool papier = vue == std::string_view("PAPIER");
            const Reponse livre = rapport("grands_livres", "grand_livre_clients")
                                      .lire(db, {.periode = {debut, "2026-12-31"},
                                                 .recherche = "BINTA",
                                                 .choix = {{"vue", papier ? "" : vue}},
                                                 .papier = papier});
            // The start and the view are printed with a failure, as they alone tell the readings
            // apart.
            EXPECT_NEAR(total(livre.tableau, "solde"), du, 0.001) << debut << vue;
            EXPECT_EQ(livre.tableau.figures.back().valeur.entier(), 1) << "one client, whatever names his invoices bear";
        }
    const Reponse boissons = rapport("grands_livres", "grand_livre_clients")
                                 .lire(db, {.periode = annee, .choix = {{"vue", "SOLDES"}, {"famille", "BOISSONS"}}});
    // Filtering by family empties the invoices column. The 0 is a real total, since a missing
    // column would give NAN.
    EXPECT_EQ(total(boissons.tableau, "factures"), 0) << "none was sold";
    EXPECT_NEAR(total(rapport("balances", "balance_clients").lire(db, {.recherche = "BINTA"}).tableau, "du"), du, 0.001);
}

TEST_P(Livres, les_journaux_deduisent_ce_qui_est_rendu) {
    vendre_de_tout();
    const Demande toute_l_annee{.periode = annee};
    const Reponse ventes = rapport("journaux", "journal_ventes").lire(db, toute_l_annee);
    // Two reports on different screens must find the same turnover before tax, which holds only if
    // both treat returns alike.
    EXPECT_NEAR(total(ventes.tableau, "ht"),
                total(rapport("rapports_ventes", "rapport_ca").lire(db, toute_l_annee).tableau, "ca_ht"), 0.001);
    EXPECT_NEAR(total(rapport("journaux", "journal_retours").lire(db, toute_l_annee).tableau, "ht"), 1400, 0.001);
    // Goes through all the reports of three screens, so one added there later is checked too. Each
    // must give as many figures as it declares puces. A row may have fewer values than there are
    // columns, but not more.
    for (const char* ecran : {"journaux", "grands_livres", "balances"})
        for (const Rapport* r : pages(db, ecran)) {
            const Reponse reponse = r->lire(db, toute_l_annee);
            EXPECT_EQ(reponse.tableau.figures.size(), r->puces.size()) << r->id;
            for (const auto& ligne : reponse.tableau.lignes)
                EXPECT_LE(ligne.valeurs.size(), reponse.tableau.colonnes.size()) << r->id;
        }
}

TEST_P(Livres, un_paiement_a_credit_n_est_de_l_argent_nulle_part) {
    payer("R1", "2026-02-07", "ENCAISSEMENT", 3000);
    payer("R2", "2026-02-07", "ENCAISSEMENT", 9000);
    // Turns R2 into a credit payment after the fact. The subquery stands for a single value, so
    // the payment modes should include just one of type CREDIT.
    db.execute(
        "UPDATE reglements SET mode_paiement_code = (SELECT code FROM modes_paiement WHERE type_paiement = 'CREDIT') WHERE"
        " numero = 'R2'");
    // Each of the three must show 3000. A total of 12000 would mean that the 9000 on credit were
    // taken for money received.
    for (const auto& [ecran, id, colonne] : {std::tuple{"journaux", "journal_caisse", "entree"},
                                             {"balances", "balance_generale", "encaisse"},
                                             {"rapports_finances", "rapport_recettes", "encaisse"}})
        EXPECT_EQ(total(rapport(ecran, id).lire(db, {.periode = annee}).tableau, colonne), 3000) << id;
}

TEST_P(Livres, une_piece_saisie_prend_un_numero_libre_et_garde_ce_que_la_fenetre_ne_montre_pas) {
    const std::string premiere = ecritures_service::enregistrer(db, a_la_main(100));
    // Puts the counter back to where the number of the first piece would come out again.
    db.execute("UPDATE parametres_numerotation SET derniere_valeur = 0 WHERE code_type = 'ECRITURE_COMPTABLE'");
    const std::string seconde = ecritures_service::enregistrer(db, a_la_main(200));
    EXPECT_NE(premiere, seconde);
    // Still two lines: four would mean that the second piece had been added to the first under the
    // same number.
    EXPECT_THAT(compta_model::lignes_de_la_piece(db, "EX26", premiere), SizeIs(2)) << "the counter went back, the piece stays";

    auto rouverte = a_la_main(100);
    rouverte.numero = premiere;
    rouverte.lignes = compta_model::lignes_de_la_piece(db, "EX26", premiere);
    // Keeps the ids of the lines as they were read. On saving, they show whether someone has
    // written the piece in the meantime.
    rouverte.lues = ecritures_service::ids(rouverte.lignes);
    ecritures_service::enregistrer(db, rouverte);
    EXPECT_EQ(compta_model::lignes_de_la_piece(db, "EX26", premiere).front().texte("tiers_type"), "CLIENT");
    // Saves the same object a second time. The first save replaced the lines, so the ids kept in
    // lues no longer match and the save is refused.
    EXPECT_THAT(refus([&] { ecritures_service::enregistrer(db, rouverte); }), HasSubstr("entre-temps"))
        << "its lines were written again since they were read";

    db.bloc([&] { compta_model::cloturer(db, "EX26", "CLOTURE_PROVISOIRE"); });
    // A provisional closing is enough to stop both a new piece and the deletion of an old one.
    EXPECT_THAT(refus([&] { ecritures_service::enregistrer(db, a_la_main(1)); }), HasSubstr("clôturé"));
    EXPECT_THAT(refus([&] { ecritures_service::supprimer(db, "EX26", premiere); }), HasSubstr("clôturé"));
    // Hides, for this test, the annee that the others pass as a period.
    BaseModel annee(db, EXERCICES_COMPTABLES, *db.fetch_one("SELECT * FROM exercices_comptables WHERE code = 'EX26'"));
    // The model refuses a change of period by returning false, whereas deleting the year below
    // throws.
    EXPECT_FALSE(annee.mettre({{"date_fin", "2027-01-31"}}).save()) << "a closed year keeps its period";
    EXPECT_THAT(refus([&] { (void)annee.delete_(); }), HasSubstr("des écritures existent"));
    // Only proposes a row, derived from the last year: EX26 ends on 2026-12-31, so the next one
    // runs from 2027-01-01 for twelve months. Nothing is stored until creer() is called with it.
    const Row suivante = compta_model::exercice_suivant(db);
    EXPECT_EQ(suivante.texte("code") + " " + suivante.texte("date_debut") + " " + suivante.texte("date_fin"),
              "EX2027 2027-01-01 2027-12-31");

    const auto courant = [&] { return modeles::par_defaut(db, EXERCICES_COMPTABLES)->texte("code"); };
    db.execute("UPDATE exercices_comptables SET est_courant = 1");
    // Closes for good the only year there is. It has to stay current, for there would be no
    // default year otherwise.
    ecritures_service::cloturer(db, "EX26", true);
    EXPECT_EQ(courant(), "EX26") << "there is no other";
    // The proposed row is now marked current, ready to take over. The one stored below was read
    // earlier, before EX26 was marked.
    EXPECT_TRUE(compta_model::exercice_suivant(db).vrai("est_courant"));
    creer(EXERCICES_COMPTABLES, suivante);
    // Closing again is accepted, and this time there is a year to hand over to.
    ecritures_service::cloturer(db, "EX26", true);
    EXPECT_EQ(courant(), "EX2027");
}

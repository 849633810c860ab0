// What not everybody may know: what people earn, and what goods cost.

#include "modules/reglements_model.h"
#include "services/caisse/caisse_de_test.h"
#include "services/compta/comptabilisation.h"
#include "services/donnees/transfert_tables.h"
#include "services/droits/couts.h"
#include "services/droits/fiches.h"
#include "services/droits/salaires.h"
#include "services/paie/bulletins_service.h"
#include "services/rapports/mise_en_tableau.h"
#include "services/reglements/reglements_service.h"

#include <gmock/gmock.h>

using testing::AllOf, testing::Contains, testing::HasSubstr, testing::Not;

namespace {

// Opens a till and pays three sums in cash from it: salaries of 100,000 and 150,000, and a
// customer refund of 7,000. The cases look for either the separate salaries or their sum, 250,000.
// COMPTOIR reads payments and reports but no payslips; PAIE adds LIST on bulletins_paie, which is
// what lets someone see a salary by name.
class Secrets : public CaisseDeTest {
protected:
    Secrets() {
        ouvrir(500'000);
        creer(EMPLOYES, {{"code", "ALI"}, {"nom", "Sow"}, {"prenom", "Ali"}, {"date_embauche", "2026-01-01"}});
        db.bloc([&] {
            for (const auto& [numero, nom, montant] :
                 {std::tuple{std::string("S1"), "Ali Sow", 100'000}, {"S2", "Rose Diop", 150'000}, {"C1", "Boutique", 7'000}}) {
                // The first letter of the number decides the kind of payment: S for a salary,
                // anything else for a refund.
                const bool salaire = numero[0] == 'S';
                // The name is repeated in the notes, so hiding the payee's column alone would
                // still let it out through the free text.
                reglements_service::ecrire(db, {{"numero", numero},
                                                {"type_reglement", salaire ? "PAIEMENT_SALAIRE" : "REMBOURSEMENT_CLIENT"},
                                                {"tiers_type", salaire ? "EMPLOYE" : "CLIENT"},
                                                {"tiers_nom", nom},
                                                {"notes", std::string("À ") + nom},
                                                {"mode_paiement_code", "ESP"},
                                                {"montant", montant}});
            }
        });
        option("module_paie_rh_actif", 1);
        role("COMPTOIR",
             {{"reglements", {"LIST"}}, {"sessions_caisse", {"LIST"}}, {"rapports_ventes", {"LIST"}}, {"articles", {"LIST"}}});
        role("PAIE", {{"bulletins_paie", {"LIST"}}});
    }
    /// All that a report says, on one line.
    std::string lire(const rapports::Rapport& rapport, const std::string& recherche = {}) {
        const Tableau t = rapport.lire(db, {.recherche = recherche}).tableau;
        std::string texte;
        // Column names are part of the text, so a test can tell that a column is gone and not
        // merely empty.
        for (const auto& c : t.colonnes) texte += c.nom + " ";
        for (const auto& ligne : t.lignes)
            for (const Value& v : ligne.valeurs) texte += v.texte() + " ";
        // The figures are added too, because a total can give away an amount that the lines no
        // longer show.
        for (const auto& f : t.figures) texte += f.valeur.texte() + " ";
        return texte;
    }
};
SUR_CHAQUE_MOTEUR(Secrets);

}  // namespace

TEST_P(Secrets, un_salaire_ne_se_lit_que_sur_les_bulletins) {
    const std::string jour = aujourdhui();
    // Reads the journal with the rights of whoever is connected at the time of the call, so the
    // same lambda serves before and after the change of person.
    const auto tiroir = [&] { return journal_caisse::lire(db, caisse, jour, jour); };
    // Kept from before anyone is connected below: hiding names must not change what is left in the
    // till.
    const double reste = tiroir().solde_cloture;
    connecter("rose", {"COMPTOIR", "PAIE"});
    EXPECT_THAT(lire(rapports::JOURNAL_CAISSE), HasSubstr("Ali Sow"));
    EXPECT_THAT(lire(rapports::JOURNAL_CAISSE, "ali"), HasSubstr("100000"));

    connecter("koffi", {"COMPTOIR"});
    const std::string journal = lire(rapports::JOURNAL_CAISSE);
    // The two salaries become one Salaires line of 250,000, while the refund, which is no secret,
    // keeps its name.
    EXPECT_THAT(journal, AllOf(Not(HasSubstr("Ali")), Not(HasSubstr("100000")), HasSubstr("Salaires"), HasSubstr("250000"),
                               HasSubstr("Boutique")));
    // If the search were applied before the salaries are put together, looking for ali would leave
    // one payment in the sum and show 100,000.
    for (const auto* rapport : {&rapports::JOURNAL_CAISSE, &rapports::BALANCE_GENERALE, &rapports::RECETTES})
        EXPECT_THAT(lire(*rapport, "ali"), Not(HasSubstr("100000"))) << rapport->id << ": nor by looking for a name";
    EXPECT_THAT(lire(rapports::BALANCE_GENERALE), HasSubstr("250000"));

    const auto lu = tiroir();
    EXPECT_EQ(lu.solde_cloture, reste);
    // 100,000 + 150,000 + 7,000: the salaries still count in full in what went out.
    EXPECT_EQ(lu.total_sorties, 257'000);
    EXPECT_THAT(lu.lignes, Not(Contains(testing::Field(&journal_caisse::Ligne::libelle, HasSubstr("Ali")))));
    // A plain list has no summed line, so both salaries are left out and C1 remains.
    EXPECT_EQ(modeles::search(db, REGLEMENTS, limiter_aux_permis("reglements")).size(), 1u);

    // Takes the first n payments in the order S2, S1, C1, and tells taire whether the list was cut
    // short. With n = 1, a sum would be Rose's pay alone, so nothing is returned. With n = 3, the
    // list is complete and gives one line for the salaries and one for C1.
    const auto premiers = [&](std::int64_t n) {
        return salaires::taire(db, db.fetch_all("SELECT * FROM reglements ORDER BY numero DESC", {}, {n, 0}), n < 3).size();
    };
    EXPECT_EQ(premiers(1), 0u) << "one by one, they would tell what each was paid";
    EXPECT_EQ(premiers(3), 2u);

    // VIEW and UPDATE on payments do not open a salary either, because this role has no right on
    // payslips.
    role("REGLEUR", {{"reglements", {"LIST", "VIEW", "UPDATE"}}});
    connecter("sira", {"REGLEUR"});
    // Goes straight to the record by its key, without passing through a filtered list, so the
    // refusal has to come from fiches::lire itself.
    const auto ouvrir = [&](const char* numero) {
        fiches::lire(db, REGLEMENTS, modeles::par_code(db, REGLEMENTS, numero)->cle());
    };
    EXPECT_THROW(ouvrir("S1"), DroitRefuse) << "nor by the line of a report that names it";
    EXPECT_NO_THROW(ouvrir("C1"));
}

TEST_P(Secrets, les_livres_ne_disent_pas_qui_gagne_quoi) {
    creer(EXERCICES_COMPTABLES,
          {{"code", "EX"}, {"libelle", "2026"}, {"date_debut", "2026-01-01"}, {"date_fin", "2026-12-31"}, {"statut", "OUVERT"}});
    // This payslip makes B1 a salary. S2 is one through the payment made in the fixture, and C1 is
    // the refund. The three entries below share journal and account, so neither of those can tell
    // them apart.
    db.insert("bulletins_paie",
              {{"numero", "B1"}, {"employe_code", "ALI"}, {"periode_debut", "2026-01-01"}, {"periode_fin", "2026-01-31"}});
    for (const auto& [numero, libelle, montant] : {std::tuple{"B1", "Bulletin de paie B1 — Ali Sow", 100'000},
                                                   {"S2", "Règlement S2 — Rose Diop", 150'000},
                                                   {"C1", "Boutique", 7'000}})
        db.insert("ecritures_comptables", {{"exercice_code", "EX"},
                                           {"numero_piece", numero},
                                           {"journal_code", "OD"},
                                           {"date_ecriture", "2026-01-31"},
                                           {"compte_numero", "422000"},
                                           {"libelle", libelle},
                                           {"debit", montant}});
    EXPECT_THAT(lire(rapports::JOURNAL_ECRITURES), HasSubstr("Ali Sow"));
    role("LIVRES", {{"ecritures_comptables", {"LIST"}}});
    connecter("fanta", {"LIVRES"});
    // The entries for B1 and S2 are shown as one sum of 250,000, and the total debit stays at
    // 257,000 with C1 included.
    EXPECT_THAT(lire(rapports::JOURNAL_ECRITURES), AllOf(Not(HasSubstr("Sow")), Not(HasSubstr("100000")), HasSubstr("Salaires"),
                                                         HasSubstr("250000"), HasSubstr("257000")));
    // A search by family name must not bring back the line that was merged.
    EXPECT_THAT(lire(rapports::JOURNAL_ECRITURES, "sow"), Not(HasSubstr("100000")));
    EXPECT_EQ(modeles::search(db, ECRITURES_COMPTABLES, limiter_aux_permis("ecritures_comptables")).size(), 1u);
}

TEST_P(Secrets, un_bulletin_supprime_ne_dit_pas_davantage_ce_qu_il_payait) {
    // The year runs to 2099 so that entries dated on the day the test is run still fall inside it.
    creer(EXERCICES_COMPTABLES, {{"code", "EX"}, {"libelle", "EX"}, {"date_debut", "2026-01-01"}, {"date_fin", "2099-12-31"}});
    const versements_service::Periode janvier{"2026-01-01", "2026-01-31"};
    // The amount is unlike any other in the fixture, so finding 123456 in a text means that this
    // salary has been shown.
    const Row bulletin =
        bulletins_service::enregistrer(
            db, {.employe_code = "ALI",
                 .periode = janvier,
                 .date_paiement = "2026-01-31",
                 .statut = "VALIDE",
                 .mode_code = "ESP",
                 .lignes = {{.rubrique = "SB", .libelle = "Salaire", .montant = 123'456, .type = "GAIN", .ordre = 10}}})
            .valeurs();
    const std::string numero = bulletin.texte("numero");
    bulletins_service::payer(db, numero, 123'456);
    const comptabilisation::Demande annee{.debut = "2026-01-01", .fin = "2099-12-31"};
    // The entries must be generated before the deletion. They then stay in the books after the
    // payslip and its payment are gone, and have to be recognised as salary without them.
    comptabilisation::generer(db, annee);
    bulletins_service::supprimer(db, bulletin, versements_service::reglements_du_bulletin(db, "ALI", numero));

    role("LIVRES", {{"ecritures_comptables", {"LIST", "CREATE"}}, {"mouvements_caisse", {"LIST"}}});
    connecter("fanta", {"LIVRES"});
    // Joins everything the connected person can read from a table through its filtered rows. The
    // entries report is added with a search by name, except for the till movements, which it does
    // not cover.
    const auto lisible = [&](const ModelDef& table) {
        std::string texte = table.table == std::string_view("mouvements_caisse") ? "" : lire(rapports::JOURNAL_ECRITURES, "sow");
        for (const Row& ligne : modeles::search(db, table, limiter_aux_permis(Ressource(table.table))))
            for (const auto& [colonne, valeur] : ligne) texte += valeur.texte() + " ";
        return texte;
    };
    EXPECT_THAT(lisible(ECRITURES_COMPTABLES), Not(HasSubstr("123456")));
    // The cash that left the till leaves its own trace, which has to be hidden just like the
    // entries.
    EXPECT_THAT(lisible(MOUVEMENTS_CAISSE), Not(HasSubstr("123456")));
    EXPECT_THAT(lire(rapports::JOURNAL_ECRITURES), Not(HasSubstr("Ali")));
    const std::string jour = aujourdhui();
    // The beneficiary is a separate field from the label, so it is checked on its own.
    EXPECT_THAT(journal_caisse::lire(db, caisse, "2026-01-01", jour).lignes,
                Not(Contains(testing::Field(&journal_caisse::Ligne::beneficiaire, HasSubstr("Ali")))));
    const auto bilan = comptabilisation::generer(db, annee);  // which takes both entries back
    // One entry for the payslip and one for its payment. Fanta may generate entries but not read
    // payslips, so a remark about them must withhold the amount.
    EXPECT_EQ(bilan.retirees, 2);
    for (const auto& remarque : bilan.changees) EXPECT_EQ(remarque.texte, "salaire, montant non montré") << remarque.numero;
}

TEST_P(Secrets, les_couts_sont_a_qui_tient_les_articles) {
    article("RIZ", 1000, 10);
    vendre({{"RIZ", 2}});
    EXPECT_THAT(lire(rapports::ARTICLES), HasSubstr("marge_ht"));
    // COMPTOIR holds LIST on articles, which shows the goods but not what they cost.
    connecter("koffi", {"COMPTOIR"});
    EXPECT_FALSE(peut_voir_couts());
    // The check is on column names as well as contents: the cost columns have to disappear from
    // these reports.
    for (const auto* rapport : {&rapports::ARTICLES, &rapports::MEILLEURES_VENTES, &rapports::FAMILLES, &rapports::STOCK,
                                &rapports::GRAND_LIVRE_STOCKS})
        EXPECT_THAT(lire(*rapport), AllOf(Not(HasSubstr("marge")), Not(HasSubstr("valeur")), Not(HasSubstr("prix_moyen"))))
            << rapport->id;
    role("EXPORT", {{"export_donnees", {"LIST"}}, {"articles", {"LIST"}}, {"mouvements_stock", {"LIST"}}});
    connecter("issa", {"EXPORT"});
    // Naming the column directly must fail even though the list of columns offered leaves it out,
    // since a caller can ask for it without going through that list.
    EXPECT_THROW(transfert_tables::exporter(db, "mouvements_stock", {"prix_unitaire_ht"}, base.dossier() / "x.txt"), DroitRefuse);
    // The total value is withheld together with the unit price: divided by the quantity, which
    // stays visible, it would give the price back.
    EXPECT_THAT(transfert_tables::colonnes(db, "mouvements_stock").first,
                AllOf(Contains("quantite"), Not(Contains("prix_unitaire_ht")), Not(Contains("valeur_totale_ht"))));
    EXPECT_THROW(transfert_tables::exporter(db, "articles", {"code", "prix_achat_ht"}, base.dossier() / "x.txt"), DroitRefuse);
    // The refusal concerns the cost column and not the table: the same export goes through with
    // code alone.
    EXPECT_GT(transfert_tables::exporter(db, "articles", {"code"}, base.dossier() / "x.txt"), 0);
}

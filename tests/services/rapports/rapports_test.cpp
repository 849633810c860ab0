// What reports show, and the pieces behind each of their rows.

#include "services/rapports/rapports.h"
#include "services/rapports/activite_de_test.h"
#include "services/reglements/reglements_service.h"

#include <algorithm>
#include <cmath>

using namespace rapports;
using testing::ElementsAre;

namespace {

class Rapports : public ActiviteDeTest {
protected:
    // Finds a column by its name, so that tests don't depend on the order of columns. An unknown
    // name fails the test and is shown in the message.
    static std::size_t place(const Tableau& t, std::string_view nom) {
        const auto colonne = std::ranges::find(t.colonnes, nom, &ColonneTableau::nom);
        EXPECT_NE(colonne, t.colonnes.end()) << nom;
        return static_cast<std::size_t>(colonne - t.colonnes.begin());
    }
    static std::vector<std::string> onglets(const std::vector<const Rapport*>& pages) {
        std::vector<std::string> titres;
        for (const auto* page : pages) titres.emplace_back(page->onglet);
        return titres;
    }
};
SUR_CHAQUE_MOTEUR(Rapports);

}  // namespace

// Each row of a report can be opened to show the pieces behind it, and their total must equal the
// figure in the row. The test makes at least one case of each kind, such as returns, tickets,
// advances, refunds and lost taxes, then goes through the reports of five screens.
TEST_P(Rapports, les_pieces_derriere_une_ligne_font_son_montant) {
    vendre_de_tout();
    // A second line without article, so that the pieces of one such row can be told from those of
    // the other.
    piece("FACTURE_VENTE", "MOUSSA", "2026-02-20", {{{"designation", "Transport"}, {"prix_unitaire_ht", 70}}});
    // An advance and a refund, tied to no invoice: they weigh on the balances and receipts, and
    // must be found among the pieces too.
    reglements_service::regler(db, reglements_service::AVANCE, {.tiers_code = "MOUSSA", .montant = 20'000, .mode_code = "ESP"});
    reglements_service::regler(db, reglements_service::REMBOURSEMENT,
                               {.tiers_code = "BINTA", .montant = 300, .mode_code = "ESP"});
    piece("FACTURE_ACHAT", "GROS", "2026-03-02", {{{"article_code", "RIZ"}, {"quantite", 2}, {"prix_unitaire_ht", 500}}});
    piece("RETOUR_ACHAT", "GROS", "2026-03-03", {{{"article_code", "RIZ"}, {"quantite", 1}, {"prix_unitaire_ht", 500}}});
    creer(DEPENSES,
          {{"numero", "D1"}, {"libelle", "Loyer"}, {"date_depense", "2026-03-04"}, {"montant_ttc", 90}, {"statut", "VALIDE"}});
    ouvrir(0);
    vendre({{"LAIT", 2}, {"COFFRET", 1}}, "MOUSSA");
    // A ticket without a named client, beside Moussa's above.
    vendre({{"RIZ", 3}});
    db.execute("UPDATE tickets_pos SET date_ticket = '2026-02-28 23:59:59', total_taxes = 18");
    // Of the purchase of two, whose taxes are 36, a half is lost.
    db.execute(
        "UPDATE entetes_documents SET statut = 'VALIDE', total_taxes = 36 WHERE type_document LIKE 'FACTURE%' AND statut <> "
        "'ANNULE'");
    db.execute("UPDATE depenses SET montant_taxe = 5");
    creer(TYPES_TAXES, {{"code", "PERDUE"}, {"libelle", "Taxe perdue"}, {"taux", 1}, {"est_recuperable", 0}});
    // Ties 18 of the 36 to a tax that can't be recovered. The line is found through its document
    // type, as its id isn't known here.
    db.insert(
        "taxes_lignes_documents",
        {{"ligne_document_id", db.fetch_scalar("SELECT MAX(l.id) FROM lignes_documents l JOIN entetes_documents e ON e.numero ="
                                               " l.document_numero WHERE e.type_document = 'FACTURE_ACHAT'")},
         {"taxe_code", "PERDUE"},
         {"montant_taxe", 18}});

    // A column of the report, and the one of its pieces that adds up to it.
    const std::map<std::string, std::pair<const char*, const char*>> COLONNES = {
        {"rapport_ca", {"ca_ttc", "ttc"}},
        {"rapport_achats", {"ca_ht", "ht"}},
        {"rapport_articles_ventes", {"ca_ht", "ht"}},
        {"rapport_articles_mois", {"qte", "qte"}},
        {"rapport_ventes_familles", {"ca_ht", "ht"}},
        {"top_articles_plus_vendus", {"qte", "qte"}},
        {"balance_clients", {"du", "du"}},
        {"balance_fournisseurs", {"du", "du"}},
        {"rapport_ca_clients_mois", {"total", "ht"}},
        {"rapport_achats_fournisseurs_mois", {"total", "ht"}},
        {"rapport_recettes", {"solde", "montant"}},
        {"rapport_tva", {"net", "montant"}},
        {"rapport_resultat", {"resultat", "montant"}},
    };
    // Reports for which at least one row with a figure other than zero was compared.
    std::set<std::string> verifies;
    for (const char* ecran :
         {"rapports_ventes", "rapports_achats", "rapports_finances", "rapports_clients", "rapports_fournisseurs"})
        for (const Rapport* rapport : pages(db, ecran)) {
            Demande demande{.periode = annee};
            // Takes the first entry of each choice, as some reports may need a value there.
            for (const Filtre& filtre : rapport->filtres)
                if (filtre.genre == Filtre::CHOIX) demande.choix[filtre.nom] = filtre.entrees.front().valeur;
            // Reports missing from COLONNES are still read here, though their figures aren't
            // compared.
            const Reponse lue = rapport->lire(db, demande);
            const auto colonnes = COLONNES.find(rapport->id);
            if (colonnes == COLONNES.end()) continue;
            // Targets and rows go in pairs by their index, so a difference in size would compare a
            // row with the pieces of another.
            ASSERT_EQ(lue.cibles.size(), lue.tableau.lignes.size()) << rapport->id;
            for (std::size_t i = 0; i < lue.cibles.size(); ++i) {
                const Tableau pieces = rapport->pieces(db, demande, lue.cibles[i].cle).tableau;
                const double attendu = lue.tableau.lignes[i].valeurs[place(lue.tableau, colonnes->second.first)].reel();
                // No total line means that there are no pieces, which is right only if the row
                // shows zero.
                const double fait = pieces.totaux.empty() ? 0 : pieces.totaux[place(pieces, colonnes->second.second)].reel();
                // Sums of reals taken in different orders may differ in their last digits, hence
                // the tolerance.
                EXPECT_NEAR(fait, attendu, 0.001) << rapport->id << ", " << lue.cibles[i].cle.texte();
                // Zero against zero proves little, so such a row doesn't make its report count as
                // checked.
                if (attendu != 0) verifies.insert(rapport->id);
            }
        }
    // Fails when a report of the table was on none of the screens, or had only zeros, which the
    // loop alone would let pass.
    EXPECT_EQ(verifies.size(), COLONNES.size());
}

// A report may be asked for its first rows only, to show them sooner. They must be the same as the
// beginning of the full report.
TEST_P(Rapports, les_premieres_lignes_sont_celles_du_rapport) {
    vendre_de_tout();
    std::set<std::string> lus;
    for (const char* ecran : {"rapports_ventes", "rapports_achats", "grand_livre_stocks"})
        for (const Rapport* rapport : pages(db, ecran)) {
            // Only reports that can give a first page are concerned.
            if (!rapport->premiere_page) continue;
            Demande demande{.periode = annee};
            for (const Filtre& filtre : rapport->filtres)
                if (filtre.genre == Filtre::CHOIX) demande.choix[filtre.nom] = filtre.entrees.front().valeur;
            const auto toutes = rapport->lire(db, demande).tableau.lignes;
            // Same request, limited to one row; some reports may still give more, so only the
            // order and the contents are checked.
            demande.premieres = 1;
            const auto premieres = rapport->lire(db, demande).tableau.lignes;
            ASSERT_LE(premieres.size(), toutes.size()) << rapport->id;
            for (std::size_t i = 0; i < premieres.size(); ++i)
                for (std::size_t c = 0; c < premieres[i].valeurs.size(); ++c)
                    if (const Value& valeur = premieres[i].valeurs[c]; !valeur.est_null())  // some follow
                        EXPECT_EQ(valeur.texte(), toutes[i].valeurs[c].texte()) << rapport->id;
            // Keeps the reports that really were cut short: one that returned everything would
            // pass the comparison without proving anything.
            if (!premieres.empty() && premieres.size() < toutes.size()) lus.insert(rapport->id);
        }
    EXPECT_THAT(lus, testing::IsSupersetOf(
                         {"rapport_articles_ventes", "rapport_ventes_familles", "rapport_stock", "grand_livre_stocks"}));
}

// LAIT was sold today on a ticket, and is not listed though no invoice mentions it. RIZ was last
// sold 90 days ago, and the kit and the delivery never.
TEST_P(Rapports, les_invendus_sont_ceux_qui_ne_se_vendent_pas) {
    ouvrir(0);
    vendre({{"LAIT", 1}});
    piece("FACTURE_VENTE", "BINTA", "2026-01-10", {{{"article_code", "RIZ"}}});
    // Dated from today, because the request below gives no day and the report must then go by the
    // current one.
    db.execute("UPDATE entetes_documents SET date_document = ?", {Date::aujourdhui().plus_jours(-90).texte()});
    std::vector<std::string> codes;
    for (const auto& ligne : pages(db, "rapports_ventes").back()->lire(db, {}).tableau.lignes)
        codes.push_back(ligne.valeurs[1].texte());
    EXPECT_THAT(codes, testing::UnorderedElementsAre("RIZ", "LIVRAISON", "COFFRET"));
}

// On screen a month holds quantity and amount in one cell, which a spreadsheet couldn't add up.
// For a spreadsheet they become two columns of numbers.
TEST_P(Rapports, un_tableur_recoit_un_nombre_par_cellule) {
    vendre_de_tout();
    const Rapport& mois = *pages(db, "rapports_ventes").at(4);
    Demande demande{.periode = {"2026-01-01", "2026-02-28"}, .recherche = "riz"};
    EXPECT_EQ(mois.lire(db, demande).tableau.lignes.at(0).valeurs.at(2), "5 / 5\u202f000");
    demande.tableur = true;
    const Tableau tableur = mois.lire(db, demande).tableau;
    EXPECT_EQ(tableur.colonnes.at(2).titre, "Jan 2026 Qté");
    // Code and name, then quantity and amount for January, for February and for the total: 5 - 1 =
    // 4 and 5000 - 1400 = 3600.
    EXPECT_THAT(tableur.lignes.at(0).valeurs, ElementsAre("RIZ", "RIZ", 5, 5000, -1, -1400, 4, 3600));
    // Without a start there are no months to make columns of: the table comes back empty.
    demande.periode.debut.clear();
    EXPECT_TRUE(mois.lire(db, demande).tableau.colonnes.empty());
}

// The same ledger in three layouts. Binta's invoice of December comes before the period, so it
// appears only as an opening balance of 100.
TEST_P(Rapports, chaque_client_a_son_solde_sur_le_papier) {
    piece("FACTURE_VENTE", "BINTA", "2025-12-30", {{{"designation", "Riz"}, {"prix_unitaire_ht", 100}}});
    piece("FACTURE_VENTE", "MOUSSA", "2026-01-02", {{{"designation", "Riz"}, {"prix_unitaire_ht", 1000}}});
    piece("FACTURE_VENTE", "BINTA", "2026-01-03", {{{"designation", "Riz"}, {"prix_unitaire_ht", 20}}});
    piece("RETOUR_VENTE", "MOUSSA", "2026-01-04", {{{"article_code", "RIZ"}, {"prix_unitaire_ht", 300}}});
    const Rapport& livre = *pages(db, "grand_livre_clients").at(0);
    const auto soldes = [&](const Demande& demande) {
        std::vector<std::string> lus;
        const Tableau t = livre.lire(db, demande).tableau;
        // A title row has no balance, so its name is taken instead; the other rows give their last
        // column.
        for (const auto& l : t.lignes)
            lus.push_back(l.rang == LigneTableau::TITRE ? l.valeurs[1].texte() : l.valeurs.back().texte());
        lus.push_back(t.totaux.back().texte());
        return lus;
    };
    // On screen there is one running balance for all clients, by date: 100, then + 1000, + 20 and
    // - 300.
    EXPECT_THAT(soldes({.periode = annee}), ElementsAre("100", "1100", "1120", "820", "820"));
    // On paper each client has a title, an opening balance, movements and a subtotal. Binta goes
    // from 100 to 120, Moussa from 0 to 1000 and then 700; the end is 120 + 700 = 820.
    EXPECT_THAT(soldes({.periode = annee, .papier = true}),
                ElementsAre("Binta", "100", "120", "120", "Moussa", "0", "1000", "700", "700", "820"));
    // A spreadsheet keeps the balance by client but drops titles and subtotals, which would get in
    // the way of sums.
    EXPECT_THAT(soldes({.periode = annee, .tableur = true}), ElementsAre("100", "120", "0", "1000", "700", "820"));
}

TEST_P(Rapports, le_journal_nomme_ce_dans_quoi_une_ligne_compte) {
    vendre_de_tout();
    const Value casier = creer(CONDITIONNEMENTS, {{"code", "CAS"}, {"libelle", "Casier"}, {"quantite_contenu", 24}}).cle();
    piece("FACTURE_VENTE", "MOUSSA", "2026-12-31", {{{"article_code", "RIZ"}, {"conditionnement_id", casier}}});
    const Tableau t = pages(db, "journal_ventes").at(0)->lire(db, {.periode = annee}).tableau;
    // Dated December 31, later than all the others, the invoice is on the first row. The journal
    // must show the label of the packaging, and not its code or the article's unit.
    EXPECT_EQ(t.lignes.front().valeurs[place(t, modeles::nom_de("unite_code"))], Value("Casier"));
}

TEST_P(Rapports, un_tableur_recoit_toutes_les_ecritures_et_leur_somme) {
    // The query that makes the rows joins texts with ||, and is run on SQLite alone.
    if (!db.est_sqlite()) GTEST_SKIP();
    db.insert("exercices_comptables",
              {{"code", "EX"}, {"libelle", "2026"}, {"date_debut", "2026-01-01"}, {"date_fin", "2026-12-31"}});
    const std::string compte = db.fetch_scalar("SELECT MIN(numero) FROM plan_comptable").texte();
    // Makes 60 000 entries in one statement, with debits from 1 to 60 000, so that their sum is
    // known by formula.
    db.execute(
        "WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 60000) INSERT INTO ecritures_comptables"
        " (exercice_code, numero_piece, journal_code, date_ecriture, compte_numero, libelle, debit, credit) SELECT 'EX', 'F' || "
        "i,"
        " 'VTE', '2026-03-01', ?, 'Facture F' || i || ' — Awa', i, 0 FROM n",
        {compte});
    const Rapport& journal = *pages(db, "journal_ecritures").at(0);
    const Tableau ecran = journal.lire(db, {.periode = annee}).tableau,
                  tableur = journal.lire(db, {.periode = annee, .tableur = true}).tableau;
    // The screen stops at 50 000 rows and says so in a remark; the spreadsheet gets everything and
    // has nothing to say.
    EXPECT_EQ(ecran.lignes.size(), 50'000u);
    EXPECT_FALSE(ecran.remarque.empty());
    ASSERT_EQ(tableur.lignes.size(), 60'000u);
    EXPECT_TRUE(tableur.remarque.empty());
    const std::size_t debit = place(tableur, "debit");
    double somme = 0;
    for (const auto& l : tableur.lignes) somme += l.valeurs[debit].reel();
    // 1 800 030 000, a whole number that a double holds exactly, so strict equality is right here.
    EXPECT_EQ(somme, 60'000.0 * 60'001 / 2);
    EXPECT_EQ(tableur.totaux[debit].reel(), somme);
    // The label was recorded as "Facture F1 — Awa": the number of the piece is taken out of it.
    EXPECT_EQ(tableur.lignes[0].valeurs[place(tableur, "libelle")], "Facture — Awa");
}

TEST_P(Rapports, un_bulletin_annule_est_au_livre_de_paie_et_n_est_du_a_personne) {
    creer(EMPLOYES, {{"code", "E1"}, {"nom", "Diallo"}, {"prenom", "Ali"}});
    // Three payslips of 100 each: a total of 100 means that exactly one was added.
    for (const char* statut : {"PAYE", "ANNULE", "BROUILLON"})
        db.insert("bulletins_paie", {{"numero", statut},
                                     {"employe_code", "E1"},
                                     {"periode_debut", "2026-03-01"},
                                     {"periode_fin", "2026-03-31"},
                                     {"salaire_brut", 100},
                                     {"statut", statut}});
    // Finds a page by its tab and gives the first of its key figures. A missing tab gives -1,
    // which no expected value matches.
    const auto bruts = [&](const char* ecran, const char* onglet, const char* statut) {
        for (const Rapport* r : pages(db, ecran))
            if (r->onglet == std::string_view(onglet))
                return r->lire(db, {.periode = annee, .choix = {{"statut", statut}}}).tableau.figures.front().valeur.reel();
        return -1.0;
    };
    EXPECT_EQ(bruts("rapports_finances", "Livre de paie", ""), 100);
    EXPECT_EQ(bruts("rapports_finances", "Livre de paie", "BROUILLON"), 100);
    EXPECT_EQ(bruts("grands_livres", "Grand Livre Employés", ""), 100);
    EXPECT_EQ(bruts("grands_livres", "Grand Livre Employés", "ANNULE"), 100);
}

// The tabs depend on active modules, on existing data and on the user's rights, and are read again
// after each change.
TEST_P(Rapports, chacun_voit_les_pages_de_ses_modules_et_de_ses_droits) {
    EXPECT_THAT(onglets(pages(db, "rapports_finances")),
                ElementsAre("Recettes", "Récap. TVA", "Dépenses", "Résultat", "Livre de paie"));
    option("module_facturation_actif", 0);
    option("module_paie_rh_actif", 1);
    EXPECT_THAT(onglets(pages(db, "rapports_finances")), ElementsAre("Livre de paie"));
    // Once an expense exists, its tab is shown although invoicing is still off.
    creer(DEPENSES, {{"numero", "D1"}, {"libelle", "Loyer"}, {"montant_ttc", 90}});
    role("COMPTABLE", {{"rapports_finances", {"LIST"}}});
    connecter("ali", {"COMPTABLE"});  // who earns what is not for him
    EXPECT_THAT(onglets(pages(db, "rapports_finances")), ElementsAre("Dépenses"));
}

// The expected starts fit the first 1st of a month on or after the day six months back: March 15
// goes back to September 15, hence October 1, while July 1 falls right on January 1. The end is
// the day itself.
TEST(Rapport, la_periode_par_defaut_commence_un_premier_du_mois) {
    for (const auto& [jour, debut] : std::vector<std::pair<const char*, const char*>>{{"2026-03-15", "2025-10-01"},
                                                                                      {"2026-05-31", "2025-12-01"},
                                                                                      {"2026-06-30", "2026-01-01"},
                                                                                      {"2026-07-01", "2026-01-01"}})
        EXPECT_EQ(periode_par_defaut(*Date::lire(jour)), (Periode{debut, jour}));
}

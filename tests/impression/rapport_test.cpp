/*
 * Prints tables to PDF and reads the pages back as text to check page breaks, repeated headings,
 * column widths and wording. The fixture keeps one table that a test reshapes before calling
 * imprimer, which writes the file and returns its pages through pdftotext. Row counts matter: many
 * checks depend on exactly how many rows fit before a new page starts. Since the table persists
 * between two prints of the same test, what one print sets must be cleared or replaced before the
 * next.
 */
#include "aide/dossier.h"
#include "base/erreurs.h"
#include "base/fichiers.h"
#include "base/processus.h"
#include "impression/rapport_pdf_generator.h"
#include "utils/langues.h"

#include <gmock/gmock.h>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

/// The text of each page, laid out as on paper.
std::vector<std::string> pages(const std::filesystem::path& pdf) {
    std::vector<std::string> pages;
    std::string page;
    // pdftotext ends each page with a form feed, the last one included, so a page is stored when
    // its form feed is met and nothing is pending after the loop.
    for (const char c : processus::executer({"pdftotext", "-q", "-layout", fichiers::en_texte(pdf), "-"}).sortie)
        if (c == '\f')
            pages.push_back(std::move(page)), page.clear();
        else
            page += c;
    return pages;
}

// GoogleTest builds a new fixture for each test, so changes to tableau do not leak from one test
// to another.
class Rapport : public testing::Test {
protected:
    // Writes over the same r.pdf at each call; only the pages returned last match the file on
    // disk.
    std::vector<std::string> imprimer(const Row& societe = {}) {
        RapportPDFGenerator(dossier / "r.pdf", tableau, societe).generate();
        return pages(dossier / "r.pdf");
    }
    // Starts from an empty list so that it can be called several times in a test. The dot after
    // the number keeps "L1." from matching "L10.".
    void remplir(int lignes) {
        tableau.lignes.clear();
        for (int i = 1; i <= lignes; ++i) tableau.lignes.push_back({"L" + std::to_string(i) + ".", "Boulangerie", "1 500"});
    }

    DossierDeTest dossier;
    Tableau tableau{.titre = "Villes d'été", .colonnes = {{"Code", 60}, {"Nom", 200}, {"Montant", 60, Alignement::DROITE}}};
};

}  // namespace

TEST_F(Rapport, les_titres_et_le_pied_se_repetent_sur_chaque_page) {
    // Two more rows than the first page holds: L1 to L38 stay there, L39 and L40 go to the second.
    remplir(40);
    // Only the second telephone is given, and it must still be printed. No NIF is given, so its
    // label must be absent.
    const auto texte = imprimer({{"raison_sociale", "Comptoir du Littoral"},
                                 {"telephone2", "01 74 12 30"},
                                 {"forme_juridique", "SARL"},
                                 {"capital_social", 1'000'000.0},
                                 {"numero_rccm", "GA-12"}});
    ASSERT_EQ(texte.size(), 2u);
    EXPECT_THAT(texte[0], AllOf(HasSubstr("Comptoir du Littoral"), HasSubstr("Tél : 01 74 12 30"), HasSubstr("VILLES D'ÉTÉ"),
                                HasSubstr("L38."), Not(HasSubstr("L39.")), HasSubstr("Page 1"), Not(HasSubstr("Total"))));
    // The title and column headings come back, the company block does not, and the count of rows
    // waits for the last page.
    EXPECT_THAT(texte[1], AllOf(HasSubstr("VILLES D'ÉTÉ (suite)"), HasSubstr("Montant"), HasSubstr("L39."), HasSubstr("L40."),
                                HasSubstr("Total : 40 ligne(s)"), HasSubstr("Page 2"), Not(HasSubstr("Comptoir"))));
    for (const auto& page : texte)
        EXPECT_THAT(page, AllOf(HasSubstr("SARL — capital 1 000 000 FCFA"), HasSubstr("RCCM : GA-12"), Not(HasSubstr("NIF"))));
}

// The capacity is the number of rows on the first page, and the next page takes 43. With 38, 81
// rows make two pages and 82 make three.
TEST_F(Rapport, chaque_bloc_prend_sa_place_aux_lignes) {
    const decltype(tableau.figures) cartes = {{"Clients", "12"}};
    // The blocks do not simply add up: with only a filter 38 rows fit, with only a subtitle 37,
    // with only the cards 33, and with the three together 30.
    for (const auto& [sous_titre, filtres, figures, capacite] : {std::tuple{"", "Tous", decltype(cartes){}, 38},
                                                                 {"Juin", "", {}, 37},
                                                                 {"", "", cartes, 33},
                                                                 {"Juin", "Oyem", cartes, 30}}) {
        tableau.sous_titre = sous_titre, tableau.filtres = filtres, tableau.figures = figures;
        remplir(capacite + 43);
        EXPECT_EQ(imprimer().size(), 2u) << capacite;
        remplir(capacite + 44);
        EXPECT_EQ(imprimer().size(), 3u) << capacite;
        // Alone on its page rather than over the footer.
        remplir(capacite);
        // The rows fill the first page exactly, so the totals row moves to the second, under
        // repeated column headings.
        tableau.totaux = {"TOTAL"};
        EXPECT_THAT(imprimer().at(1), AllOf(HasSubstr("Montant"), HasSubstr("TOTAL"), Not(HasSubstr("L1.")))) << capacite;
        // Unlike the other fields, totaux is not reassigned at the top of the loop, and a leftover
        // row would shift the next page counts.
        tableau.totaux.clear();
    }
}

TEST_F(Rapport, des_lignes_gardent_le_nom_de_leur_groupe_sur_chaque_page) {
    remplir(37);
    // As the 38th row, this title would end the first page with none of its lines under it. It has
    // to move to the second page, and its 50 lines run on to a third, where it is repeated.
    tableau.lignes.push_back({{"Akanda SARL"}, LigneTableau::TITRE});
    for (int i = 0; i < 50; ++i) tableau.lignes.push_back({"FAV", "Facture", "1 500"});
    const auto texte = imprimer();
    ASSERT_EQ(texte.size(), 3u);
    const auto suit = ElementsAre(Not(HasSubstr("Akanda")), HasSubstr("Akanda SARL"), HasSubstr("Akanda SARL"));
    EXPECT_THAT(texte, suit);
    // There was room for its first row, not for both lines of it.
    tableau.lignes.erase(tableau.lignes.begin());
    std::string longue;
    for (int i = 0; i < 20; ++i) longue += "Facture ";
    // With one row removed, indexes 0 to 35 are plain rows, 36 is the group title and 37 its first
    // line. That line now takes two lines of text, so the title must still leave with it.
    tableau.lignes[37].valeurs[1] = longue;
    EXPECT_THAT(imprimer(), suit);
}

TEST_F(Rapport, un_texte_long_finit_sur_une_deuxieme_ligne_et_un_total_deborde_a_gauche) {
    const std::string nom =
        "Société Générale de Distribution Alimentaire du Gabon, du Congo et du Cameroun réunis et associés, "
        "comptoirs, entrepôts et transports des deux rives de l'Ogooué";
    // The name alone fits on two lines, while the doubled one is cut with an ellipsis before FIN.
    // The fourth value of the last row has no column and is dropped.
    tableau.lignes = {{"A", nom, "125 000 000 000 000 000 000"}, {"B", nom + nom + " FIN"}, {"C", "x", "y", "en trop"}};
    tableau.totaux = {"TOTAL", "", "125 000 000 000 000 000 000"};
    const auto texte = imprimer().at(0);
    EXPECT_THAT(texte, AllOf(HasSubstr("Société Générale"), Not(HasSubstr(nom)), HasSubstr("rives de l'Ogooué\n"), HasSubstr("…"),
                             Not(HasSubstr("FIN")), Not(HasSubstr("en trop"))));
    // Different first and last positions mean the figure is printed at least twice, in row A and
    // in the totals.
    EXPECT_NE(texte.find("125 000 000 000 000 000 000"), texte.rfind("125 000 000 000 000 000 000"));  // whole in its column too
}

// The amounts are given only 40 of width next to a client column of 400. Room has to come from the
// client name, the one cell allowed to be cut.
TEST_F(Rapport, un_nombre_n_est_jamais_coupe) {
    tableau.colonnes = {{"N°", 40},
                        {"Date", 30},
                        {"Client", 400},
                        {"HT", 40, Alignement::DROITE},
                        {"TVA", 40, Alignement::DROITE},
                        {"TTC", 40, Alignement::DROITE},
                        {"Réglé", 40, Alignement::DROITE},
                        {"Solde", 40, Alignement::DROITE},
                        {"Échéance", 30}};
    const std::vector<std::string> ligne = {"FAV-2026-000001", "31/12/2026",    "Société Générale de Distribution",
                                            "5,257,490,000",   "946,348,200",   "6,203,838,200",
                                            "1,000,000,000",   "5,203,838,200", "31/01/2027"};
    tableau.lignes = {std::vector<Value>(ligne.begin(), ligne.end())};
    const auto texte = imprimer().at(0);
    // Only the start of the client name is required; the other cells must be whole.
    for (const auto& cellule : ligne) EXPECT_THAT(texte, HasSubstr(cellule == ligne[2] ? "Soci" : cellule));
}

TEST_F(Rapport, ses_propres_mots_sont_dans_la_langue_des_papiers) {
    remplir(40);
    tableau.filtres = "2026";
    langues::definir_impression("en");
    const auto texte = imprimer();
    // French is set again before the checks, because at() throws if a page is missing and would
    // leave English in place.
    langues::definir_impression("fr");
    EXPECT_THAT(texte.at(0), AllOf(HasSubstr("Printed on "), HasSubstr(" at "), HasSubstr("Filters: 2026")));
    EXPECT_THAT(texte.at(1), AllOf(HasSubstr("(continued)"), HasSubstr("Total: 40 line(s)")));
}

TEST_F(Rapport, sans_colonne_ni_societe_ni_dossier) {
    tableau.colonnes.clear();
    EXPECT_THAT(imprimer(), ElementsAre(AllOf(HasSubstr("Ma Société"), Not(HasSubstr("ligne(s)")))));
    // The parent of the path is an ordinary file, so the PDF cannot be created there.
    EXPECT_THROW(RapportPDFGenerator(dossier.poser("f", "") / "r.pdf", tableau).generate(), ErreurMetier);
}

TEST_F(Rapport, le_nom_des_lignes_reste_entier_parmi_les_chiffres) {
    const std::string nom = "Informatique et bureautique";
    tableau.figures = {{"1re famille", nom + " (22,8 %)"}, {"A", 1}, {"B", 2}, {"C", 3}, {"D", 4}, {"E", 5}};
    // With ten columns of 90 added below, the widths asked for come to 1100, and the name must
    // still not be cut to make room for the figures.
    tableau.colonnes = {{"Famille", 200}};
    tableau.lignes = {{Value(nom)}};
    for (int i = 0; i < 10; ++i) {
        tableau.colonnes.push_back({"Documents", 90, Alignement::DROITE});
        tableau.lignes[0].valeurs.push_back("1 303 688");
    }
    EXPECT_THAT(imprimer().at(0), AllOf(HasSubstr(nom + " "), HasSubstr("(22,8")));
}

TEST_F(Rapport, une_colonne_a_remplir_a_sa_place_avant_que_les_noms_s_etirent) {
    tableau.colonnes = {{"Nom", 200}, {"Compté", 120}, {"Unité", 60}};
    tableau.lignes = {{"Riz parfumé 25 kg", "", "Sac"}};
    const std::string texte = imprimer().at(0), titres = texte.substr(texte.find(" Nom"), texte.find('\n', texte.find(" Nom")));
    // The empty column has no text to claim a width with, so the 120 it asks for must count. The
    // distance from its heading to the next one has to exceed half of what the names take before
    // it.
    EXPECT_GT(titres.find("Unité") - titres.find("Compté"), titres.find("Compté") / 2) << texte;
}

TEST_F(Rapport, un_tableau_large_se_couche_pour_garder_ses_textes) {
    tableau.colonnes.clear();
    tableau.lignes = {std::vector<Value>()};
    for (int i = 0; i < 11; ++i) {
        tableau.colonnes.push_back({"Colonne", 100});
        // Indexes 0, 3, 6 and 9 get the long text and the others a document number; the last one,
        // FAV-2026-00010, shows that the eleventh column is printed too.
        tableau.lignes[0].valeurs.push_back(i % 3 ? "FAV-2026-000" + std::to_string(i) : "Ciment gris de Ntoum");
    }
    const auto texte = imprimer();
    EXPECT_THAT(texte[0], AllOf(HasSubstr("Ciment gris"), HasSubstr("FAV-2026-00010")));
    const std::string page = processus::executer({"pdfinfo", fichiers::en_texte(dossier / "r.pdf")}).sortie;
    // A4 in points, wider than high.
    EXPECT_THAT(page, HasSubstr("841.89 x 595.276"));
}

TEST_F(Rapport, ce_qui_est_un_peu_long_s_ecrit_plus_petit_et_reste_entier) {
    const std::string nom = "Owendo Import-Export 1 SAS";
    tableau.colonnes = {{"Code", 60}, {"Nom", 200}, {"Court", 90}, {"Ville", 90}, {"Téléphone", 90}, {"Dû", 90}, {"Mail", 90}};
    tableau.lignes = {{"CLI-0001", nom, "Owendo Import-Export", "Koulamoutou", "+241 04 65 79 12", "17 206 371", "a@ogooue.ga"}};
    // The two spaces after "Export" match the end of the Court cell, since in the longer name
    // "Export" is followed by "1 SAS". Both cells are thus checked as whole.
    EXPECT_THAT(imprimer().at(0), AllOf(HasSubstr(nom), HasSubstr("Export  "), Not(HasSubstr("…"))));
}

TEST_F(Rapport, un_long_texte_rare_laisse_leur_place_aux_noms) {
    const std::string nom = "ARTX-004942 — Bouteille de gaz 12,5 kg Confort",
                      motif = "Transfert Dépôt principal → Dépôt de Port-Gentil";
    tableau.colonnes = {{"Mouvement", 100}, {"Article", 200}, {"Type", 100}, {"Dépôt", 100}, {"Pièce", 100}, {"Motif", 200}};
    // The long motif stands only in the first of twenty rows, in three columns, while the long
    // article name is in all of them. Columns sized on their longest text alone would squeeze the
    // article.
    for (int i = 0; i < 20; ++i)
        tableau.lignes.push_back(
            {"FAVX-000017/L1311", nom, i ? "Vente" : motif, i ? "Dépôt principal" : motif, "FAVX-000017", i ? "" : motif});
    const auto texte = imprimer().at(0);
    EXPECT_THAT(texte, HasSubstr(nom));
}

#include "ui/outils/tb_list_ctrl.h"
#include "aide_ui/interface.h"
#include "base/textes.h"
#include "config/user_prefs.h"
#include "ui/outils/virtual_list_ctrl.h"

#include <numeric>
#include <ranges>

using testing::ElementsAre;

namespace {

using Textes = std::vector<std::string>;

class ListeDEtat : public TestInterface {
protected:
    ui::Frame* fenetre = new ui::Frame(nullptr, "Liste");
    TbListCtrl* liste = new TbListCtrl(fenetre);

    static Textes colonne(const TbListCtrl& liste, int affichee = 0) {
        Textes textes;
        for (int i = 0; i < liste.GetItemCount(); ++i) textes.emplace_back(rogner(en_utf8(liste.GetItemText(i, affichee))));
        return textes;
    }
    static Textes titres(const TbListCtrl& liste) {
        Textes textes;
        for (int i = 0; i < liste.GetColumnCount(); ++i)
            textes.push_back(liste.colonnes()[static_cast<std::size_t>(liste.display_to_logical_col(i))].titre);
        return textes;
    }
    void cliquer_entete(int affichee) {
        wxListEvent clic(wxEVT_LIST_COL_CLICK, liste->GetId());
        clic.m_col = affichee;
        liste->ProcessWindowEvent(clic);
    }
    void montrer(int largeur) {
        fenetre->SetClientSize(largeur, 300);
        fenetre->Show();
        laisser_faire();
    }
};

}  // namespace

TEST(CleDeTri, range_vides_puis_nombres_et_dates_puis_textes) {
    const char* const dans_l_ordre[] = {
        "",     "—",          "n/a",        "(1 500)",          "-3",         "0",        "12 %",
        "12,5", "1 500 FCFA", "31/01/2024", "25/12/2024 10:30", "01/01/2025", "25/12/24", "Abidjan",
        "été",  "zinc"};
    for (std::size_t i = 0; i < std::size(dans_l_ordre); ++i)
        for (std::size_t j = i + 1; j < std::size(dans_l_ordre); ++j)
            EXPECT_FALSE(CleDeTri(dans_l_ordre[j]) < CleDeTri(dans_l_ordre[i])) << dans_l_ordre[i] << " et " << dans_l_ordre[j];
    EXPECT_TRUE(CleDeTri("9") < CleDeTri("1\u202f500\u00a0FCFA"));
    EXPECT_FALSE(CleDeTri("25/12/2024") < CleDeTri("25/12/2024 10:30"));
}

TEST_F(ListeDEtat, se_trie_par_valeur_sous_ses_totaux_et_garde_la_ligne_choisie) {
    liste->populate({{"Client"}, {"Montant"}}, {{"B", 10}, {"A", 9}, {"C", "n/a"}, {"D", 9}, {"Total", 28}}, {.pin_last = 1});
    liste->selectionner(1);

    cliquer_entete(1);
    EXPECT_THAT(colonne(*liste), ElementsAre("C", "A", "D", "B", "Total"));
    cliquer_entete(1);
    EXPECT_THAT(colonne(*liste), ElementsAre("B", "A", "D", "C", "Total"));
    EXPECT_EQ(liste->get_selected_row(), 1);
    EXPECT_EQ(liste->get_selected_text(), "A");

    liste->repopulate_rows({{"E", 1}, {"F", 2}});
    EXPECT_THAT(colonne(*liste), ElementsAre("F", "E"));
    EXPECT_EQ(liste->get_selected_row(), -1);
}

TEST_F(ListeDEtat, chacun_y_choisit_ses_colonnes) {
    montrer(400);
    const std::vector<ListeColonnes::Colonne> colonnes = {{"Code"}, {"Nom"}, {"Ville"}, {"Marge %"}};
    const OptionsListe options = {.list_id = "essai", .masquees_defaut = {"Ville"}};
    liste->populate(colonnes, {{"1", "Awa", "Oyem", 5}}, options);
    EXPECT_THAT(titres(*liste), ElementsAre("Code", "Nom", "Marge %"));

    // Unticks the first column, and moves the last but one to the top of the list.
    dans_la_modale([](wxDialog& dialogue) {
        dynamic_cast<ui::CheckBox&>(*nommes(dialogue, "Code").at(0)).SetValue(false);
        const auto* monter = nommes(dialogue, "Monter").at(2);
        for (int i = 0; i < 2; ++i) presser(*monter->GetParent(), "Monter");
        presser(dialogue, "Appliquer");
    });
    int prevenu = 0;
    liste->add_columns_changed_listener([&] { ++prevenu; });
    liste->open_customizer();
    EXPECT_THAT(titres(*liste), ElementsAre("Marge %", "Nom"));
    EXPECT_THAT(colonne(*liste), ElementsAre("5"));
    EXPECT_EQ(prevenu, 1);

    // The next session finds them again, with a column that the program gained since.
    auto* autre = new TbListCtrl(fenetre);
    autre->populate({{"Code"}, {"Nom"}, {"Solde"}, {"Marge %"}}, {}, options);
    EXPECT_THAT(titres(*autre), ElementsAre("Marge %", "Nom", "Solde"));
    connecter("autre");
    autre->apply_column_prefs();
    EXPECT_THAT(titres(*autre), ElementsAre("Code", "Nom", "Solde", "Marge %"));

    save_column_prefs("autre", "essai", {{"Disparue"}, {"Disparue", "Code", "Nom", "Solde", "Marge %"}});
    autre->apply_column_prefs();
    EXPECT_EQ(autre->GetColumnCount(), 4);
}

TEST_F(ListeDEtat, les_colonnes_suivent_la_bande_de_saisie) {
    auto* bande = new wxPanel(fenetre);
    std::vector<wxWindow*> champs;
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    for (const int part : {2, 1, 1}) {
        champs.push_back(new wxPanel(bande, wxID_ANY, wxDefaultPosition, {10, 20}));
        rangee->Add(champs.back(), part, wxRIGHT, 10);
    }
    bande->SetSizer(rangee);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(bande, 0, wxEXPAND);
    pile->Add(liste, 1, wxEXPAND);
    fenetre->SetSizer(pile);
    liste->populate({{"Article"}, {"Quantité"}, {"Prix"}}, {});
    liste->aligner_colonnes_sur_bande(champs, champs.back());

    for (const int largeur : {430, 630}) {
        montrer(largeur);
        attendre([&] { return bande->GetSize().x == largeur && liste->GetColumnWidth(0) == champs[1]->GetPosition().x; });
        const int milieu = champs[1]->GetPosition().x, fin = champs[2]->GetPosition().x;
        EXPECT_GT(milieu, largeur / 3);
        EXPECT_EQ(liste->GetColumnWidth(0), milieu);
        EXPECT_EQ(liste->GetColumnWidth(1), fin - milieu);
        EXPECT_EQ(liste->GetColumnWidth(2), champs[2]->GetSize().x + 8);
    }
}

TEST_F(ListeDEtat, ce_que_dit_une_liste_vide_se_lit_apres_une_mise_en_page_etroite) {
    liste->populate({{"Client"}, {"Montant"}}, {});
    liste->set_texte_vide("Rien ne vous attend ici.");
    for (const int largeur : {500, 10, 500}) montrer(largeur);
    const auto* texte = premier<ui::StaticText>(*liste);
    EXPECT_EQ(en_utf8(texte->GetLabel()), "Rien ne vous attend ici.");
    EXPECT_LT(texte->GetSize().y, 2 * texte->GetCharHeight());
}

TEST_F(ListeDEtat, les_colonnes_remplissent_la_largeur) {
    liste->populate({{"A", 100}, {"B", 100}, {"C", 100}, {"D", 99}}, {{"1"}});
    liste->set_stretch_columns({0, 1, 2});
    montrer(400);
    const auto largeurs = [&] {
        std::vector<int> l;
        for (int i = 0; i < 4; ++i) l.push_back(liste->GetColumnWidth(i));
        return l;
    };
    EXPECT_THAT(largeurs(), ElementsAre(100, 100, 100, 100));
    montrer(200);
    const auto l = largeurs();
    EXPECT_THAT(l, testing::Each(testing::Ge(40)));
    EXPECT_EQ(std::accumulate(l.begin(), l.end(), 0), 200);
    liste->set_stretch_columns({});
    montrer(500);
    EXPECT_THAT(largeurs(), ElementsAre(125, 125, 125, 125));

    // What wide amounts leave empty shows names and words whole.
    liste->populate({{"Nom", 200}, {"Type", 150}, {"Montant", 190}, {"E", 30}},
                    {{"Akanda Import", "Remboursement client", "12"}});
    liste->set_stretch_columns({0});
    montrer(380);
    EXPECT_GT(largeurs()[0], liste->GetTextExtent(wxS("Akanda Import")).x);
    EXPECT_GT(largeurs()[1], liste->GetTextExtent(wxS("Remboursement client")).x);
    EXPECT_LT(largeurs()[2], 190);

    // What it has no use for shows the others whole, until one draws them otherwise.
    liste->populate({{"Code", 40}, {"Nom", 200}, {"Date", 40}}, {{"ARTX-000123", "Riz", "+103 775,2 %"}, {"B", "Lait", "—"}});
    liste->set_stretch_columns({1});
    montrer(600);
    const int code = liste->GetColumnWidth(0);
    EXPECT_GT(code, liste->GetTextExtent(wxS("ARTX-000123")).x);
    EXPECT_GT(liste->GetColumnWidth(2), liste->GetTextExtent(wxS("+103 775,2 %")).x);
    liste->SetColumnWidth(0, 50);
    montrer(600);
    EXPECT_EQ(liste->GetColumnWidth(0), 50);
    montrer(700);
    EXPECT_GE(liste->GetColumnWidth(0), code);

    // On a wide screen figures stay near the name that they belong to.
    montrer(1200);
    EXPECT_LT(liste->GetColumnWidth(1), 600);
    EXPECT_EQ(liste->GetColumnWidth(0) + liste->GetColumnWidth(1) + liste->GetColumnWidth(2), 1200);
}

TEST_F(ListeDEtat, ecrit_plus_petit_avant_de_couper_un_nom) {
    const std::string nom = "Owendo Import-Export 148 SAS", article = "Groupe électrogène 3 kVA";
    liste->populate({{"Client", 100}, {"Article", 100}}, {{nom, article}});
    const int juste = liste->GetTextExtent(en_wx(nom + article)).x;
    for (const auto& [largeur, coupes] :
         {std::pair(juste + 60, false), {juste, false}, {juste * 96 / 100, false}, {juste / 2, true}, {juste, false}}) {
        montrer(largeur);
        const bool coupe = !liste->cellule_coupee(0, 0).empty() || !liste->cellule_coupee(0, 1).empty();
        EXPECT_EQ(coupe, coupes) << largeur;
    }
    montrer(juste / 2);
    EXPECT_EQ(en_utf8(liste->cellule_coupee(0, 0)), nom);
    std::vector<wxString> bulles;
    std::vector<wxWindow*> fenetres(liste->GetChildren().begin(), liste->GetChildren().end());
    fenetres.push_back(liste);
    wxMouseEvent souris(wxEVT_MOTION);
    for (wxWindow* une : fenetres)
        for (const int y : {10, 45}) {  // its rows may be a widget of their own, or begin under its titles
            souris.SetPosition({20, y});
            souris.SetEventObject(une);
            une->ProcessWindowEvent(souris);
            bulles.push_back(une->GetToolTipText());
        }
    EXPECT_THAT(bulles, testing::Contains(en_wx(nom)));
}

TEST_F(ListeDEtat, un_titre_a_l_etroit_va_a_la_ligne) {
    liste->populate({{"Nom", 100}, {"Disponible dans ce dépôt", 60, Alignement::DROITE}}, {{"Ciment gris de Ntoum", "12"}});
    const auto titre = [&] {
        wxListItem item;
        item.SetMask(wxLIST_MASK_TEXT);
        liste->GetColumn(1, item);
        return en_utf8(item.GetText());
    };
    montrer(600);
    EXPECT_EQ(titre(), "Disponible dans ce dépôt");
    const int nom = liste->GetTextExtent(wxS("Ciment gris de Ntoum")).x;
    montrer(nom + liste->GetTextExtent(wxS("Disponible dans")).x);
    EXPECT_THAT(titre(), testing::AllOf(testing::HasSubstr("\n"), testing::Not(testing::HasSubstr("..."))));
}

TEST_F(ListeDEtat, la_plus_large_de_ses_cellules_est_entiere) {
    const std::string longue = "Essais et services", large = "MAGANGA Emma";
    liste->populate({{"Libellé", 100}, {"Catégorie", 100}}, {{longue, longue}, {large, large}});
    montrer(2 * liste->GetTextExtent(en_wx(large)).x + 60);
    for (const int colonne : {0, 1}) EXPECT_EQ(liste->cellule_coupee(1, colonne), wxString()) << colonne;
}

TEST_F(ListeDEtat, un_nombre_qui_vient_en_defilant_est_entier) {
    auto* fiches = new VirtualListCtrl(fenetre, {{{"Nom", "nom", 60}, {"Réservé en dépôt", "reserve", 60, cellule::entier}}});
    std::vector<Row> lignes(300, {{"nom", "Ciment gris de Ntoum, sac de 50 kg"}});
    lignes[280].mettre("reserve", 12'345'678'901);
    fiches->set_data(std::move(lignes));
    montrer(280);
    fiches->SetSize(280, 200);
    const int nombre = fiches->GetTextExtent(wxS("12 345 678 901")).x;
    attendre([&] { return fiches->GetColumnWidth(1) < nombre; });
    fiches->EnsureVisible(280);
    attendre([&] { return fiches->GetColumnWidth(1) > nombre; });
}

TEST_F(ListeDEtat, dessiner_n_attend_pas_les_lignes_qui_ne_sont_pas_lues) {
    DatabaseWorker db{Moteur::SQLITE, {{"database", ":memory:"}}};
    auto* fiches = new VirtualListCtrl(fenetre, {{{"Nom", "nom", 200}}});
    const auto lire = [](DatabaseWorker&, std::int64_t debut, std::int64_t limite) {
        std::vector<Row> lignes;
        for (auto i = debut; i < debut + limite; ++i) lignes.push_back({{"nom", "Client " + std::to_string(i)}});
        return lignes;
    };
    fiches->set_data(db, lire, 5000);
    const auto vue = [&](long place) { return en_utf8(fiches->GetItemText(place)); };
    EXPECT_THAT(vue(0), testing::HasSubstr("Client 0"));
    EXPECT_THAT(vue(4000), testing::Not(testing::HasSubstr("Client")));
    attendre([&] { return vue(4000).find("Client 4000") != std::string::npos; });
    fiches->choisir(4999);
    EXPECT_EQ(fiches->get_selected()->texte("nom"), "Client 4999");
    fiches->Destroy();  // before its base
}

TEST_F(ListeDEtat, une_liste_de_fiches_donne_aux_noms_ce_que_ses_tirets_laissent) {
    auto* fiches = new VirtualListCtrl(fenetre, {{{"Nom", "nom", 60}, {"Ville", "ville", 140}, {"Fax", "fax", 140}}});
    fiches->set_data({{{"nom", "Owendo Import-Export 1 SAS"}, {"ville", "Oyem"}}});
    montrer(340);
    fiches->SetSize(340, 200);
    const int nom = fiches->GetTextExtent(wxS("Owendo Import-Export 1 SAS")).x;
    attendre([&] {
        return fiches->GetColumnWidth(0) > nom &&
               fiches->GetColumnWidth(0) + fiches->GetColumnWidth(1) + fiches->GetColumnWidth(2) <= 340;
    });
}

#ifdef __WXGTK__
TEST_F(ListeDEtat, defile_de_cote_sans_couper_une_colonne) {
    std::vector<ListeColonnes::Colonne> colonnes;
    TbListCtrl::Ligne ligne;
    for (int i = 0; i < 11; ++i) {
        colonnes.emplace_back("Mois " + std::to_string(i), 100, Alignement::DROITE);
        ligne.emplace_back(i % 3 ? 1'234'567.0 : 12'345'678.0);
    }
    liste->populate(colonnes, {ligne});
    for (const int largeur : {400, 437, 512}) {
        montrer(largeur);
        std::vector<int> bords = {0};
        for (int i = 0; i < liste->GetColumnCount(); ++i) bords.push_back(bords.back() + liste->GetColumnWidth(i));
        EXPECT_THAT(bords, testing::Contains(largeur));
        auto& defilement = dynamic_cast<wxScrollHelper&>(*liste);
        defilement.Scroll(1000, -1);
        laisser_faire();
        const int debut = defilement.CalcUnscrolledPosition({0, 0}).x;
        EXPECT_THAT(bords, testing::Contains(debut));
        EXPECT_EQ(bords.back(), debut + largeur);
    }
}
#endif

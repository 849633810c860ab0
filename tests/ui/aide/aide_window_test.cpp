// The manual: every F1 has its topic, what it names exists, and a word is found without its accents.

#include "ui/aide/aide_window.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "config/catalogue_navigation.h"
#include "config/chemins.h"
#include "config/user_prefs.h"
#include "modules/societe_model.h"
#include "modules/types_documents.h"
#include "services/aide/aide_index.h"
#include "services/aide/page_aide.h"
#include "services/aide/recherche_aide.h"
#include "services/caisse/caisse_defaut.h"
#include "services/societe/montants.h"
#include "ui/accueil/main_frame.h"
#include "ui/caisse/ouverture_caisse_dialog.h"
#include "ui/documents/piece_dialog.h"
#include "ui/donnees/donnees_dialog.h"
#include "ui/outils/onglets.h"
#include "ui/outils/searchable_combo_box.h"
#include "ui/outils/widgets.h"
#include "ui/tiers/fiche_tiers.h"

#include <wx/html/htmlwin.h>
#include <nlohmann/json.hpp>
#include <regex>

using testing::HasSubstr;

using Aide = TestInterface;

TEST_F(Aide, chaque_touche_f1_et_chaque_lien_a_sa_rubrique) {
    // Finds the topics written as literals in the sources, such as help_id = "x" or aide_ = "x".
    // Those of the settings tabs and document types come from function calls, which the pattern
    // cannot see, so they are checked after it.
    const std::regex f1(R"re((?:help_id|aide_) = "([^"]+)")re");
    int vues = 0;
    for (const auto& fichier : std::filesystem::recursive_directory_iterator(resource_path("src/ui"))) {
        if (!fichier.is_regular_file()) continue;
        const std::string texte = fichiers::lire(fichier.path()).value();
        for (std::sregex_iterator i(texte.begin(), texte.end(), f1), fin; i != fin; ++i, ++vues)
            EXPECT_TRUE(aide_index::rubrique((*i)[1].str())) << fichier.path() << " : " << (*i)[1];
    }
    // Guards the loop itself: if the pattern stopped matching, no topic would be checked and the
    // test would still pass.
    EXPECT_GT(vues, 50);
    for (const auto& onglet : catalogue_navigation::onglets_parametres())
        EXPECT_TRUE(aide_index::rubrique(onglet.aide)) << onglet.titre;
    for (const std::string& type : types_documents::commerciaux())
        EXPECT_TRUE(aide_index::rubrique(types_documents::aide(type))) << type;

    for (const auto& chapitre : aide_index::sommaire().chapitres) {
        EXPECT_NE(aide_index::contenu(chapitre.page()), "");
        for (const auto& r : chapitre.rubriques)
            EXPECT_THAT(std::string(aide_index::contenu(r.id)),
                        HasSubstr("<h3>" + r.nom() + "</h3>\n<p class=\"resume\">" + r.resume + "</p>"));
    }
    const std::string manuel = fichiers::lire(aide_index::fichier("aide.html")).value();
    // Takes internal links and images. A name ending in .png must be an existing file of the
    // manual; any other has to be the id of one of its sections.
    const std::regex lien("(?:href=\"#|src=\")([^\"]+)\"");
    for (std::sregex_iterator i(manuel.begin(), manuel.end(), lien), fin; i != fin; ++i) {
        const std::string cible = (*i)[1];
        EXPECT_TRUE(cible.ends_with(".png") ? std::filesystem::exists(aide_index::fichier(cible))
                                            : manuel.find("<section id=\"" + cible + "\">") != std::string::npos)
            << cible;
    }
}

/// A text of the program as the manual writes it: without its keys, its number and its dots.
static std::string mot(std::string_view texte) {
    // "&Ouvrir..." followed by a tab and "Ctrl+O" becomes "Ouvrir". &amp; goes before the lone &,
    // or "amp;" would be left over. Menus, translations and manual all pass through here, so "RH &
    // Paie" and "RH &amp; Paie" come out alike.
    std::string mot = remplacer(remplacer(texte.substr(0, texte.find('\t')), "&amp;", ""), "&", "");
    // "É"[0] is the first byte of É in UTF-8, shared by the accented Latin letters from À to ÿ, so
    // a text may begin with one of them. The cast keeps bytes above 127 from reaching isalpha as
    // negative numbers, which is undefined.
    const auto lettre = [](char c) { return std::isalpha(static_cast<unsigned char>(c)) || c == '(' || c == "É"[0]; };
    mot.erase(mot.begin(), std::ranges::find_if(mot, lettre));
    for (const std::string_view fin : {"…", "."})
        while (mot.ends_with(fin)) mot.resize(mot.size() - fin.size());
    return std::string(rogner(mot));
}

TEST_F(Aide, ce_qui_est_en_gras_se_lit_a_l_ecran) {
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    societe_model::options(*base);
    // These modules are switched on so that their menus exist; otherwise the manual's paths
    // through them would be missing from chemins.
    for (const char* module : {"caisse", "pos", "projets", "abonnements"})
        base->execute("UPDATE options_logiciel SET module_" + std::string(module) + "_actif = 1");
    UserPrefs prefs;
    auto* fenetre = new MainFrame(BaseRejointe(base.ouvrir().release()), prefs);
    std::set<std::string> chemins, mots;
    // Records each entry under its full path, such as "Comptabilité ▸ Journaux ▸ Ventes", and goes
    // down into submenus. It is a std::function because the lambda calls itself.
    const std::function<void(const wxMenu&, const std::string&)> parcourir = [&](const wxMenu& menu, const std::string& chemin) {
        for (const wxMenuItem* entree : menu.GetMenuItems()) {
            const std::string ici = chemin + " ▸ " + mot(en_utf8(entree->GetItemLabelText()));
            chemins.insert(ici);
            if (entree->IsSubMenu()) parcourir(*entree->GetSubMenu(), ici);
        }
    };
    for (std::size_t i = 0; i < fenetre->GetMenuBar()->GetMenuCount(); ++i)
        parcourir(*fenetre->GetMenuBar()->GetMenu(i), mot(en_utf8(fenetre->GetMenuBar()->GetMenuLabelText(i))));
    const auto textes = nlohmann::json::parse(fichiers::lire(resource_path("locales/en.json")).value()).at("textes");
    for (const auto& [texte, anglais] : textes.items()) mots.insert(mot(texte));

    const std::string manuel = fichiers::lire(aide_index::fichier("aide.html")).value();
    const std::regex gras("<b>([^<]+)</b>"), touche("(Ctrl|Alt|Maj)\\+.*|F[0-9]+");
    int vus = 0;
    for (std::sregex_iterator i(manuel.begin(), manuel.end(), gras), fin; i != fin; ++i, ++vus) {
        const std::string dit = (*i)[1];
        if (std::regex_match(dit, touche)) continue;
        std::vector<std::string> pas = decouper(dit, " ▸ ");
        for (std::string& p : pas) p = mot(p);
        // A path has to match a whole menu path; a single term may be any text known to the
        // translations. Key names such as Ctrl+S or F1 were skipped above.
        EXPECT_TRUE(pas.size() > 1 ? chemins.contains(joindre(pas, " ▸ ")) : mots.contains(pas[0])) << dit;
    }
    EXPECT_GT(vus, 100);
}

TEST_F(Aide, f1_repond_la_ou_l_on_travaille) {
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    const auto aide = [] {
        for (wxWindow* fenetre : wxTopLevelWindows)
            if (auto* ouverte = dynamic_cast<AideWindow*>(fenetre); ouverte && ouverte->IsShown()) return ouverte->rubrique();
        return std::string();
    };
    const auto demander = [&](const char* rubrique) {
        // The script runs after demander() has returned, when its parameter no longer exists,
        // hence the copy of rubrique.
        dans_la_modale([&, rubrique](wxDialog& fenetre) {
            taper(WXK_F1);
            attendre([&] { return !aide().empty(); });
            EXPECT_EQ(aide(), rubrique);
            fenetre.EndModal(wxID_CANCEL);
        });
    };
    auto* fenetre = new ui::Frame(nullptr, "Magasin");
    montrer(*fenetre);
    demander("clients");
    FicheClient(fenetre, *base).montrer();
    demander("facture-vente");
    ouvrir_piece(fenetre, *base, "FACTURE_VENTE");
    demander("import-donnees");
    DonneesDialog(fenetre, *base, nullptr, "import_donnees").ShowModal();
    demander("journee-caisse");
    assurer_caisse_defaut(*base);
    OuvertureCaisseDialog(fenetre, *base, caissiers::caisses(*base), Montants(*base)).ShowModal();
}

TEST_F(Aide, un_mot_sans_accent_ouvre_sa_rubrique_et_y_ressort) {
    AideWindow* aide = AideWindow::afficher(nullptr, "facture-vente");
    EXPECT_EQ(AideWindow::afficher(nullptr, "avoir"), aide) << "one window";
    auto* recherche = premier<ui::SearchCtrl>(*aide);
    recherche->SetValue(en_wx("peremption"));
    // Setting the value just previews the best page; this event stands for Enter and makes it the
    // page one is on. That is why clearing the field later comes back to suivi-lots, the last page
    // confirmed, and not to envoi.
    wxCommandEvent entree(wxEVT_SEARCH, recherche->GetId());
    recherche->ProcessWindowEvent(entree);
    EXPECT_EQ(aide->rubrique(), "suivi-lots");
    EXPECT_THAT(page_aide::html("suivi-lots", "peremption"), HasSubstr("<font"));
    EXPECT_THAT(en_utf8(premier<wxHtmlWindow>(*aide)->ToText()), HasSubstr("péremption"));

    // The best one shows while one types; the list is one key away, and begins there.
    recherche->SetFocus();
    recherche->SetValue(en_wx("whatsapp"));
    EXPECT_EQ(aide->rubrique(), "envoi");
    recherche->SetValue(en_wx(""));
    EXPECT_EQ(aide->rubrique(), "suivi-lots") << "where one was";
    recherche->SetValue(en_wx("zzzz"));
    EXPECT_THAT(en_utf8(premier<wxHtmlWindow>(*aide)->ToText()), HasSubstr("Aucune page n'en parle"));
    AideWindow::afficher(nullptr, "suivi-lots");
    EXPECT_THAT(en_utf8(premier<wxHtmlWindow>(*aide)->ToText()), HasSubstr("péremption")) << "asked for from elsewhere";
    recherche->SetValue(en_wx("caisse"));
    const std::string meilleure = aide->rubrique();
    // Down and Tab both lead from the field to the list, where Return opens the best result,
    // listed first. The Down after the loop then moves to the second result, at(1).
    for (const int touche : {WXK_DOWN, WXK_TAB}) {
        recherche->SetFocus();
        taper(touche);
        EXPECT_TRUE(premier<ui::VerticalTabBar>(*aide)->HasFocus());
        taper(WXK_RETURN);
        EXPECT_EQ(aide->rubrique(), meilleure);
    }
    taper(WXK_DOWN);
    laisser_faire();
    EXPECT_EQ(aide->rubrique(), recherche_aide::chercher("caisse").at(1).passage->rubrique->id);
    aide->Close();
    laisser_faire();
    // The window was closed just above; asking again has to make a new one instead of returning
    // the old pointer.
    EXPECT_NE(AideWindow::afficher(nullptr), nullptr);
}

TEST_F(Aide, un_sous_titre_s_ouvre_sous_les_yeux) {
    // Looks the rank up by its subtitle, so the test does not depend on its position in the
    // manual.
    const int dernier =
        std::ranges::find(aide_index::passages(), "Corriger ou annuler un paiement", &aide_index::Passage::sous_titre)->rang;
    AideWindow* aide = AideWindow::afficher(nullptr, "encaissements", dernier);
    EXPECT_THAT(page_aide::html("encaissements", "", dernier), HasSubstr("bgcolor=\"#FFE08A\">Corriger</font>"));
    // Made low enough that the subtitle lies below the visible part, so showing it requires a
    // scroll.
    aide->SetSize(aide->FromDIP(wxSize(820, 420)));
    auto* page = premier<wxHtmlWindow>(*aide);
    attendre([&] { return page->GetViewStart().y > 0; });
    EXPECT_GT(page->GetViewStart().y, 0);
}

TEST_F(Aide, le_navigateur_montre_la_page_qu_on_lit) {
    const auto lire = [] { return fichiers::lire(page_du_navigateur("facture-vente")).value_or(""); };
    EXPECT_THAT(lire(), HasSubstr("<h3>2.5 Faire une facture</h3>"));
    langues::definir("es");
    const std::string manuel = lire();
    // The language is shared by the whole program and is put back before the checks.
    langues::definir("fr");
    EXPECT_THAT(manuel, HasSubstr("montrer(location.hash.slice(1) || 'facture-vente')"));
    EXPECT_THAT(manuel, HasSubstr("<h3>2.5 Hacer una factura</h3>"));
    EXPECT_THAT(manuel, HasSubstr("Faire la paie")) << "nobody has translated it";
    EXPECT_THAT(manuel, testing::Not(HasSubstr("src=\"images/"))) << "they stay where they are";
}

TEST_F(Aide, ce_qu_on_y_tape_n_atteint_pas_la_fenetre_dessous) {
    auto* caisse = new ui::Frame(nullptr, "Caisse");
    int touches = 0;
    // Skip() lets the key go on, so counting does not change where it ends up. The help window is
    // opened with this one as its parent, which is how a key typed in it could get here.
    caisse->Bind(wxEVT_CHAR_HOOK, [&](wxKeyEvent& e) { ++touches, e.Skip(); });
    montrer(*caisse);
    auto* aide = AideWindow::afficher(caisse);
    montrer(*aide);
    premier<ui::SearchCtrl>(*aide)->SetFocus();
    taper('+');
    EXPECT_EQ(touches, 0);
}

TEST_F(Aide, qui_en_revient_retrouve_son_champ) {
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    auto* fenetre = new ui::Frame(nullptr, "Magasin");
    montrer(*fenetre);
    dans_la_modale([&](wxDialog& piece) {
        auto* client = premier<SearchableComboBox>(piece);
        // One trip to the manual and back: F1, letters and a selection typed over there, then
        // Escape. Both waits are needed, as windows change activation through events, and keys
        // typed too early would go to the wrong one.
        const auto consulter = [&] {
            taper(WXK_F1);
            attendre([&] { return !piece.IsActive(); });
            for (const char lettre : {'T', 'V', 'A'}) taper(lettre);
            taper('A', wxMOD_CONTROL);  // a selection takes away those of other windows
            taper(WXK_ESCAPE);
            attendre([&] { return piece.IsActive() && client->champ()->HasFocus(); });
        };
        client->mettre("Clients Divers");
        client->champ()->SetFocus();
        client->champ()->SelectAll();
        consulter();
        EXPECT_EQ(en_utf8(client->champ()->GetStringSelection()), "Clients Divers");
        client->champ()->mettre("Cli");
        client->champ()->SetInsertionPointEnd();
        consulter();
        // Typed at the caret after "Cli", it gives "Clie"; a field that came back with its text
        // selected would lose "Cli".
        taper('E');
        EXPECT_EQ(client->valeur(), "Clie");
        piece.EndModal(wxID_CANCEL);
    });
    ouvrir_piece(fenetre, *base, "FACTURE_VENTE");
}

/*
 * Checks the preferences of a station against a real `config/user.ini`, then the recognition of
 * Windows program folders and the unpacking of resource archives. Several tests save an object and
 * build a new one, since only a second reading shows what was stored. The test folder is created
 * before the preferences, which are read and written without a path being given.
 */
#include "config/user_prefs.h"
#include "aide/dossier.h"
#include "base/ini.h"
#include "base/processus.h"
#include "config/chemins.h"
#include "config/ressources.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

TEST(UserPrefs, ce_que_l_on_cache_au_premier_demarrage_reste_cache) {
    const DossierDeTest dossier;
    {
        UserPrefs prefs;
        std::erase(prefs.sidebar_visible, "paie");
        prefs.save();
    }
    EXPECT_FALSE(UserPrefs().is_sidebar_item_visible("paie"));
    UserPrefs prefs;
    EXPECT_EQ(prefs.window_sidebar, std::nullopt) << "the screen decides until somebody does";
    prefs.window_sidebar = true;
    prefs.save();
    EXPECT_EQ(UserPrefs().window_sidebar, true);
    dossier.poser("config/user.ini", "[window]\nsidebar_visible = true\n");
    EXPECT_EQ(UserPrefs().window_sidebar, std::nullopt) << "a default that was stored is nobody's choice";
    dossier.poser("config/user.ini", "[window]\nsidebar_visible = false\n");
    EXPECT_EQ(UserPrefs().window_sidebar, false);
}

TEST(UserPrefs, ce_que_l_ordre_du_poste_ne_nomme_pas_se_montre) {
    const DossierDeTest dossier;
    dossier.poser("config/user.ini",
                  "[sidebar]\nvisible_items = dashboard,clients\norder = dashboard,clients,depenses\n"
                  "[courriel]\nObjet = 5%% de remise\n");
    {
        UserPrefs prefs;
        EXPECT_TRUE(prefs.is_sidebar_item_visible("paie"));
        EXPECT_FALSE(prefs.is_sidebar_item_visible("depenses"));  // listed but hidden: stays hidden
        // `encaissements` is not in the saved order either; it is inserted before `depenses`
        // rather than added at the end.
        EXPECT_LT(std::ranges::find(prefs.sidebar_order, "encaissements"), std::ranges::find(prefs.sidebar_order, "depenses"));
        // Saving has to record `caisse` as known but hidden, otherwise the next reading would take
        // it for a new item and show it.
        std::erase(prefs.sidebar_visible, "caisse");
        prefs.save();
    }
    EXPECT_FALSE(UserPrefs().is_sidebar_item_visible("caisse"));
    EXPECT_THAT(dossier.lire("config/user.ini"), HasSubstr("objet = 5%% de remise"));
}

TEST(UserPrefs, un_dossier_qui_refuse_l_ecriture_ne_prive_pas_du_programme) {
    const DossierDeTest dossier;
    // A file of that name keeps the folder from being created, and the constructor still has to
    // give its defaults.
    dossier.poser("config", "un fichier à la place du dossier");
    EXPECT_FALSE(UserPrefs().toolbar_order.empty());
}

TEST(UserPrefs, groupes_dans_l_ordre_de_l_utilisateur) {
    const DossierDeTest dossier;
    UserPrefs prefs;
    const auto noms = [&](std::string_view en_tete) {
        std::vector<std::string> ids;
        for (const auto& groupe : prefs.get_ordered_sidebar_groups(en_tete)) ids.push_back(groupe.id);
        return ids;
    };
    prefs.sidebar_group_order = {"PRINCIPAL", "RH", "POS", "ABONNEMENTS"};
    // `RH` is in the order but not visible, so it is left out. `COMMERCIAL` is in neither list: it
    // shows, after the ordered ones.
    prefs.sidebar_group_visible = {"PRINCIPAL", "POS", "ABONNEMENTS"};
    prefs.sidebar_order = {"paie", "pos", "abonnements", "dashboard", "clients", "inconnu"};
    EXPECT_THAT(noms(""), ElementsAre("", "POS", "ABONNEMENTS", "COMMERCIAL"));
    // The group passed as header moves ahead of `POS` but stays behind the one with the empty id,
    // which goes once `dashboard` is hidden.
    EXPECT_THAT(noms("ABONNEMENTS"), ElementsAre("", "ABONNEMENTS", "POS", "COMMERCIAL"));
    std::erase(prefs.sidebar_visible, "dashboard");
    EXPECT_THAT(noms("ABONNEMENTS"), ElementsAre("ABONNEMENTS", "POS", "COMMERCIAL"));

    std::erase(prefs.toolbar_group_visible, "NAVIGATION");
    prefs.toolbar_visible.push_back("doc_DEVIS");
    prefs.toolbar_order.insert(prefs.toolbar_order.begin(), "doc_DEVIS");
    const auto barre = prefs.get_ordered_toolbar_items({{"doc_DEVIS", "Devis", "Devis", "COMMERCIAL"}});
    EXPECT_EQ(barre.front().id, "nouvelle_facture");
    EXPECT_EQ(barre[4].id, "doc_DEVIS");
}

TEST(SectionsDePreferences, valeurs_hors_bornes_et_colonnes) {
    const DossierDeTest dossier;
    // Opacity 10 is raised to the minimum, the mode falls back to `ASSISTANT_ANCRE`, and text for
    // `x` or a port one above 65535 counts as absent.
    dossier.poser("config/user.ini", "[assistant]\nopacite = 10\nmode = FLOTTANT\nx = loin\n[passerelle]\nport = 65536\n");
    const auto assistant = load_assistant_prefs();
    EXPECT_EQ(assistant.opacite, ASSISTANT_OPACITE_MIN);
    EXPECT_EQ(assistant.mode, ASSISTANT_ANCRE);
    EXPECT_FALSE(assistant.x || load_passerelle_prefs().port);

    EXPECT_FALSE(load_column_prefs("awa", "clients"));
    // An empty list of visible columns is a choice and has to differ from no preferences at all,
    // the case checked before it.
    save_column_prefs("awa", "clients", {{}, {"Code", "Marge %"}});
    EXPECT_THAT(load_column_prefs("awa", "clients")->visibles, IsEmpty());
    EXPECT_THAT(load_column_prefs("awa", "clients")->ordre, ElementsAre("Code", "Marge %"));

    save_parametres_prefs({.groupes_ouverts = std::vector<std::string>{"Ventes"}});
    // This object leaves `groupes_ouverts` unset, and saving it must not erase the groups saved
    // just before.
    save_parametres_prefs({.dernier_onglet = "Options"});
    EXPECT_THAT(*load_parametres_prefs().groupes_ouverts, ElementsAre("Ventes"));
}

TEST(Chemins, dossiers_des_programmes_de_windows) {
    // Both kinds of slash and either case have to match. The empty entry must match nothing,
    // though it is a prefix of every path.
    const std::vector<std::string> programmes = {"C:\\Program Files", "C:/Program Files (x86)", ""};
    EXPECT_TRUE(chemins::sous_dossier_programmes("c:\\program files\\Vernalis", programmes));
    EXPECT_TRUE(chemins::sous_dossier_programmes("C:\\Program Files (x86)", programmes));
    EXPECT_FALSE(chemins::sous_dossier_programmes("C:\\Program Files 2\\Vernalis", programmes));
    EXPECT_FALSE(chemins::sous_dossier_programmes("D:\\Apps\\Vernalis", programmes));
}

TEST(Ressources, un_dossier_incomplet_se_complete_et_les_anciens_partent) {
    // Builds one tar entry: a 512-byte header with the name at 0, the mode at 100, the size at 124
    // and the type at 156, then the content. The checksum field stays zero, so the extraction has
    // to accept that.
    const auto archive = [](std::string nom, std::string contenu, char genre = '0') {
        std::string tar(512, '\0');
        tar.replace(0, nom.size(), nom);
        tar.replace(100, 7, nom == "outil" ? "0000755" : "0000644");
        char taille[13];
        // Eleven octal digits: the 5 bytes of "trois" give 00000000005. A link has size 0, since
        // its target stands in the header at 157.
        std::snprintf(taille, sizeof taille, "%011o", static_cast<unsigned>(genre == '2' ? 0 : contenu.size()));
        tar.replace(124, 11, taille, 11);
        tar[156] = genre;
        if (genre == '2') return tar.replace(157, contenu.size(), contenu);
        // Content fills whole blocks: 2 bytes take (2 + 511) / 512 * 512 = 512, and empty content
        // takes none.
        contenu.resize((contenu.size() + 511) / 512 * 512);
        return tar + contenu;
    };
    const DossierDeTest dossier;
    // Longer than the 100 bytes of the name field, so an entry of type 'L' carries it, and it
    // replaces the name `nnn` of the entry that follows.
    const std::string long_nom(150, 'n');
    const std::string tout = archive("data/a.sql", "un") + archive("b", "") + archive("outil", "trois") +
                             archive("data/lien", "a.sql", '2') + archive("@", long_nom, 'L') + archive("nnn", "quatre") +
                             std::string(1024, '\0');
    ressources::extraire_tar(tout, dossier / "r/2");
    std::filesystem::remove(dossier / "r/2/data/a.sql");
    dossier.poser("r/2/outil", "tr");
    ressources::extraire_tar(tout, dossier / "r/2");
    EXPECT_EQ(dossier.lire("r/2/data/lien"), "un");
    EXPECT_TRUE(std::filesystem::is_symlink(dossier / "r/2/data/lien"));
    EXPECT_EQ(dossier.lire("r/2/outil"), "trois");
    EXPECT_EQ(std::filesystem::status(dossier / "r/2/outil").permissions(), std::filesystem::perms(0755));
    EXPECT_EQ(dossier.lire("r/2/" + long_nom), "quatre");

    // Refused in turn: a path that climbs out of the folder, links to a relative and to an
    // absolute place outside it, and an entry that announces 4 bytes but has 2, as 514 is the
    // header plus 2.
    for (const auto& fuite : {archive("x/../../dehors", "!"), archive("lien", "../dehors", '2'), archive("lien", "/etc", '2'),
                              archive("coupe", "long").substr(0, 514)})
        EXPECT_ANY_THROW(ressources::extraire_tar(fuite, dossier / "r/2"));

#ifdef __linux__
    // The extraction first writes under the name followed by the process number. A link to
    // `/dev/full`, where writes fail for lack of space, therefore makes that step fail.
    const auto ecrit = dossier / ("r/2/plein." + std::to_string(processus::numero()));
    std::filesystem::create_symlink("/dev/full", ecrit);
    try {
        ressources::extraire_tar(archive("plein", "!"), dossier / "r/2");
        ADD_FAILURE() << "nothing has room there";
    } catch (const std::filesystem::filesystem_error& e) {
        EXPECT_EQ(e.code(), std::errc::no_space_on_device);
    }
    EXPECT_FALSE(std::filesystem::is_symlink(ecrit));
#endif

    dossier.poser("r/1/a", "");
    ressources::garder_seul(dossier / "r/2");
    EXPECT_FALSE(std::filesystem::exists(dossier / "r/1"));
    dossier.poser("r/3/a", "");
    ressources::garder_seul(dossier / "r/3");
    EXPECT_TRUE(std::filesystem::exists(dossier / "r/2/outil")) << "a program still runs from it";
}

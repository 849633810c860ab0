/*
 * Exercises a list screen over an in-memory SQLite table: paging, sorting, searching, rights,
 * opening, deleting, exporting, printing and remembered columns. The fixture fills 120 towns,
 * creates the panel and lets pending events run; ouvrir() rebuilds the panel when a test changes
 * the definition or the rights. Opening a record goes through the fiche callback, which logs the
 * key and position in the shared vector ouvertures and alters the row. Tests can thus check both
 * what was opened and that the list was read again.
 */
#include "ui/outils/base_crud_panel.h"
#include "aide_ui/interface.h"
#include "base/fichiers.h"
#include "base/processus.h"
#include "base/textes.h"
#include "db/acte_libre.h"
#include "utils/langues.h"

using namespace modele;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// code_acces is marked secret and is no column of the list, so the export test can check that it
// stays out of the file.
const ModelDef VILLES = {
    .table = "villes",
    .libelle = "nom",
    .cherche = {"code", "nom"},
    .colonnes{{"code", code(20), obligatoire},
              {"nom", texte(50), obligatoire},
              {"habitants", entier},
              {"fondee", date, nul},
              {"code_acces", texte(20), secret}},
};

struct Ouverture {
    Value cle;
    std::int64_t position;
};
// Global because the fiche callback captures nothing; the fixture empties it before each test.
std::vector<Ouverture> ouvertures;

const ListeDef LISTE_VILLES = {
    .modele = VILLES,
    .titre = "Villes",
    .fiche =
        [](wxWindow*, DatabaseWorker& db, const Value& cle, Parcours parcours) {
            ouvertures.push_back({cle, parcours.position});
            // The position must lead back to the same record within the search, otherwise stepping
            // from it to a neighbour would start from the wrong place.
            EXPECT_EQ((*parcours.fiches.trouver(parcours.position))["id"], cle);
            const ActeLibre acte;
            // Leaves a population of 1, which none of the inserted towns has, so a list that was
            // read again is recognisable.
            db.update("villes", {{"habitants", 1}}, "id = ?", {cle});
            return IssueFiche::MODIFIEE;
        },
    .colonnes = {{"Code", "code", 90},
                 {"Nom", "nom", 200},
                 {"Habitants", "habitants", 100, cellule::entier},
                 {"Fondée le", "fondee", 100, cellule::date}},
    .nouveau = "Nouvelle",
    .masquees_defaut = {"Fondée le"},
};

class EcranDeListe : public TestInterface {
protected:
    EcranDeListe() {
        const ActeLibre acte;
        // The view keeps towns above 100000 inhabitants, numbers 101 to 120, and clients holds the
        // foreign key that makes one town undeletable.
        db.executescript(
            "CREATE TABLE villes (id INTEGER PRIMARY KEY AUTOINCREMENT, code TEXT, nom TEXT, habitants INTEGER, fondee TEXT,"
            " code_acces TEXT);"
            "CREATE VIEW grandes_villes AS SELECT code, nom, id FROM villes WHERE habitants > 100000;"
            "CREATE TABLE clients (id INTEGER PRIMARY KEY, ville_id INTEGER REFERENCES villes(id));");
        // Town i gets id i, code V(1000 + i) and i × 1000 inhabitants; odd numbers are Oyem and
        // even ones Makokou, 60 of each. The values expected in the tests follow from this rule.
        for (int i = 1; i <= 120; ++i)
            db.insert("villes", {{"code", "V" + std::to_string(1000 + i)},
                                 {"nom", (i % 2 ? "Oyem " : "Makokou ") + std::to_string(i)},
                                 {"habitants", i * 1000}});
        db.insert("clients", {{"ville_id", 2}});
        ouvertures.clear();
        ouvrir();
    }

    void ouvrir(const ListeDef& def = LISTE_VILLES) {
        if (ecran) ecran->Destroy();
        ecran = new ListePanel(fenetre, db, def);
        ecran->SetSize(fenetre->GetClientSize());
        fenetre->Show();
        laisser_faire();
    }
    ListeColonnes& liste() { return *ecran->get_customizable_list(); }
    // affichee counts the displayed columns, so hiding one shifts the numbers of those after it.
    std::string cellule(int ligne, int affichee = 0) {
        return std::string(rogner(en_utf8(liste().GetItemText(ligne, affichee))));
    }
    void chercher(const char* texte) { premier<ui::SearchCtrl>(*ecran)->SetValue(en_wx(texte)); }
    // Sends the event of a click on a column header; a second click on the same column reverses
    // the order.
    void trier(int affichee) {
        wxListEvent clic(wxEVT_LIST_COL_CLICK, liste().GetId());
        clic.m_col = affichee;
        liste().ProcessWindowEvent(clic);
    }
    bool actif(const char* bouton) { return nommes(*ecran, bouton).at(0)->IsEnabled(); }

    DatabaseWorker db{Moteur::SQLITE, {{"database", ":memory:"}}};
    ui::Frame* fenetre = [] {
        auto* cadre = new ui::Frame(nullptr, "Villes");
        cadre->SetClientSize(900, 500);
        cadre->CreateStatusBar();
        return cadre;
    }();
    ListePanel* ecran = nullptr;
};

}  // namespace

TEST_F(EcranDeListe, se_parcourt_par_pages_se_trie_et_se_cherche_dans_la_base) {
    // 120 rows make pages of 50, 50 and 20. The default order is by name as text, so Makokou 10
    // comes before Makokou 2.
    EXPECT_EQ(liste().GetItemCount(), 50);
    EXPECT_EQ(cellule(0, 1), "Makokou 10");
    presser(*ecran, "Page suivante");
    presser(*ecran, "Page suivante");
    EXPECT_EQ(liste().GetItemCount(), 20);
    EXPECT_FALSE(actif("Page suivante"));

    trier(2);
    EXPECT_EQ(cellule(0, 2), "1\u202F000");
    trier(2);
    EXPECT_EQ(cellule(0, 2), "120\u202F000");
    EXPECT_TRUE(actif("Page suivante"));

    chercher("makokou v111");  // a word of its name, one of its code
    attendre([&] { return liste().GetItemCount() == 5; });
    // Of the codes V1110 to V1119, five belong to Makokou towns, 110 to 118. The descending sort
    // by inhabitants survives the search, so 118 comes first.
    EXPECT_EQ(cellule(0, 1), "Makokou 118");
    EXPECT_EQ(cellule(4, 1), "Makokou 110");
    ecran->SetFocus();
    taper(WXK_DOWN);
    attendre([&] { return liste().selection() == 0; });
}

TEST_F(EcranDeListe, montre_ses_lignes_avant_ce_qui_se_lit_a_cote) {
    // Static so that the completer, which captures nothing, can reach it. It lets the test look at
    // the list while the extra column is being read.
    static std::function<void()> en_lisant;
    en_lisant = nullptr;
    ListeDef def = LISTE_VILLES;
    // The table has no column "du": its values come from the completer, once the rows themselves
    // are read.
    def.colonnes.insert(def.colonnes.begin() + 2, {"Nous doit", "du", 100, cellule::montant});
    def.completer = [](DatabaseWorker&, std::vector<Row>& villes) {
        if (en_lisant) en_lisant();
        for (Row& ville : villes) ville.mettre("du", 700);
    };
    ouvrir(def);
    EXPECT_EQ(cellule(0, 2), "700");
    std::vector<std::string> vues;
    en_lisant = [&] { vues = {cellule(0, 1), cellule(0, 2)}; };
    presser(*ecran, "Page suivante");
    // The names of the new page were already displayed during the read, with a placeholder for the
    // value still to come.
    EXPECT_THAT(vues, ElementsAre(cellule(0, 1), "…"));
    EXPECT_EQ(cellule(0, 2), "700");
    ecran->recharger();
    EXPECT_EQ(vues.back(), "700");  // what it said before, until it is read again
    // The lambda refers to local variables, so it must go before they do.
    en_lisant = nullptr;
}

TEST_F(EcranDeListe, amene_a_ce_qui_vient_d_etre_cree) {
    ListeDef def = LISTE_VILLES;
    def.fiche = [](wxWindow*, DatabaseWorker& db, const Value&, const Parcours&) -> IssueFiche {
        const ActeLibre acte;
        // The outcome carries the new key and the name that the status bar repeats. Zanaga sorts
        // after the Oyem towns, so it lands on the third page, which then holds 21 rows.
        return {IssueFiche::CREEE, db.insert("villes", {{"code", "V1"}, {"nom", "Zanaga"}}), "Zanaga"};
    };
    ouvrir(def);
    presser(*ecran, def.nouveau);
    attendre([&] { return liste().selection() >= 0; });
    EXPECT_EQ(cellule(static_cast<int>(liste().selection()), 1), "Zanaga");  // on the last of its pages
    EXPECT_FALSE(actif("Page suivante"));
    EXPECT_THAT(en_utf8(fenetre->GetStatusBar()->GetStatusText()), HasSubstr("Zanaga créé"));
}

TEST_F(EcranDeListe, cherche_ce_qui_est_scanne_au_lieu_d_ouvrir_la_ligne_choisie) {
    liste().prendre_clavier();
    scanner("V1042");
    EXPECT_EQ(liste().GetItemCount(), 1);
    EXPECT_EQ(cellule(0), "V1042");
    EXPECT_TRUE(ouvertures.empty());
    // The scan left the focus where one Return opens the row it found; a scan that finds nothing
    // puts the focus on the create button instead.
    taper(WXK_RETURN);
    EXPECT_EQ(ouvertures.size(), 1u) << "it has the keyboard";
    scanner("6181100010026");
    EXPECT_EQ(liste().GetItemCount(), 0);
    EXPECT_EQ(en_utf8(dynamic_cast<wxButton&>(*wxWindow::FindFocus()).GetLabel()), "Nouvelle");
}

TEST_F(EcranDeListe, ouvre_la_fiche_a_sa_place_dans_toute_la_recherche) {
    trier(0);
    presser(*ecran, "Page suivante");
    liste().selectionner(3);
    liste().SetFocus();
    taper(WXK_RETURN);
    ASSERT_EQ(ouvertures.size(), 1u);
    // Row 3 of the second page, counted from zero, is position 50 + 3 = 53 in the order by code,
    // which is town 54.
    EXPECT_EQ(ouvertures[0].cle, Value(54));
    EXPECT_EQ(ouvertures[0].position, 53);
    EXPECT_EQ(cellule(3, 2), "1");  // read again
    EXPECT_THAT(en_utf8(fenetre->GetStatusBar()->GetStatusText()), HasSubstr("Mis à jour."));

    // Nothing opens for who may only look.
    connecter("binta", {{"villes", {"LIST"}}});
    ouvrir();
    liste().selectionner(3);
    laisser_faire();
    EXPECT_FALSE(actif("Modifier") || actif("Supprimer") || actif("Nouvelle"));
    liste().SetFocus();
    taper(WXK_RETURN);
    EXPECT_EQ(ouvertures.size(), 1u);
}

TEST_F(EcranDeListe, qui_peut_voir_ouvre_et_n_exporte_pas) {
    connecter("lecteur", {{"villes", {"LIST", "VIEW"}}});
    ouvrir();
    ecran->get_customizable_list()->selectionner(0);
    EXPECT_TRUE(actif("Voir"));
    EXPECT_FALSE(actif("Supprimer"));
    presser(*ecran, "Voir");
    EXPECT_EQ(ouvertures.size(), 1);
    EXPECT_TRUE(nommes(*ecran, "Export Excel").empty());
    std::string refus;
    dans_la_modale([&](wxDialog& boite) {
        refus = textes(boite);
        boite.EndModal(wxID_OK);
    });
    // Called directly because the button is gone: the action has to check the right itself.
    ecran->on_export();
    EXPECT_THAT(refus, HasSubstr("exporter des données"));
    connecter("personne", {});
    ouvrir();
    EXPECT_EQ(liste().GetItemCount(), 0);
}

TEST_F(EcranDeListe, d_une_vue_ouvre_les_fiches_de_sa_table) {
    static const ModelDef vue = {
        .table = "grandes_villes", .pk = "code", .libelle = "nom", .colonnes{{"code", code(20)}, {"nom", texte(50)}}};
    // The view is keyed by code, but fiches points to the table of towns, so the sheet receives an
    // id. Makokou 102 is first by name, hence 102.
    ouvrir(
        {.modele = vue, .titre = "Grandes villes", .fiche = LISTE_VILLES.fiche, .colonnes = {{"Nom", "nom"}}, .fiches = &VILLES});
    EXPECT_EQ(liste().GetItemCount(), 20);
    liste().selectionner(0);
    ecran->on_edit();
    ASSERT_EQ(ouvertures.size(), 1u);
    EXPECT_EQ(ouvertures[0].cle, Value(102));
}

TEST_F(EcranDeListe, une_suppression_refusee_se_dit_et_laisse_la_ligne) {
    trier(0);
    const auto supprimer = [&](int ligne, std::function<void(wxDialog&)> ensuite) {
        liste().selectionner(ligne);
        dans_la_modale([=](wxDialog& question) {
            // The follow-up is armed before Oui is pressed, since the refusal box opens as a
            // consequence of that press.
            if (ensuite) dans_la_modale(ensuite);
            presser(question, "Oui");
        });
        ecran->on_delete();
    };

    supprimer(0, {});
    EXPECT_EQ(cellule(0), "V1002");
    EXPECT_THAT(en_utf8(fenetre->GetStatusBar()->GetStatusText()), HasSubstr("Supprimé."));

    std::string refus;
    // After the first deletion row 0 is town 2, which a client refers to, so the foreign key
    // refuses this one.
    supprimer(0, [&](wxDialog& boite) {
        refus = ui::source(&boite);
        presser(boite, "OK");
    });
    EXPECT_EQ(refus, "Suppression impossible");
    EXPECT_EQ(cellule(0), "V1002");
    EXPECT_THAT(en_utf8(fenetre->GetStatusBar()->GetStatusText()), Not(HasSubstr("Supprimé.")));
}

TEST_F(EcranDeListe, exporte_et_imprime_toute_la_recherche) {
    chercher("oyem");
    attendre([&] { return nommes(*ecran, "Page suivante").at(0)->IsEnabled() && cellule(0, 1) == "Oyem 1"; });

    // The 60 Oyem towns span two pages, so this count proves that the export does not stop at the
    // 50 rows displayed.
    EXPECT_EQ(ecran->feuille().ecrire(db, dossier / "villes.xlsx"), 60);
    // An xlsx file is a zip archive; unzip -p writes the XML of the sheet to standard output.
    const auto feuille =
        processus::executer({"unzip", "-p", fichiers::en_texte(dossier / "villes.xlsx"), "xl/worksheets/sheet1.xml"}).sortie;
    EXPECT_THAT(feuille, HasSubstr(">Oyem 119</t>"));
    EXPECT_THAT(feuille, AllOf(Not(HasSubstr("Makokou")), Not(HasSubstr("code_acces")), Not(HasSubstr("Fondée le"))));

    traduire("en", {{"Fondée le", "Founded"}, {"Filtre : {resume}", "Only: {resume}"}});
    langues::definir("fr");
    // The interface stays French while prints are in English, so the heading and the filter line
    // must follow the print language.
    langues::definir_impression("en");
    std::string imprime;
    dans_la_modale([&](wxDialog& choix) {
        lire_apercu(imprime);
        // Unticks the first column, the code, which is why V1101 must be missing; the founding
        // date is printed although the list hides it.
        premier<ui::CheckListBox>(choix)->Check(0, false);
        presser(choix, "Imprimer");
    });
    ecran->on_print();
    langues::definir_impression("fr");
    EXPECT_THAT(imprime, AllOf(HasSubstr("VILLES"), HasSubstr("Only: oyem"), HasSubstr("Founded"), HasSubstr("60 line(s)")));
    EXPECT_THAT(imprime, AllOf(testing::ContainsRegex("\n *Oyem 101 +101 000 +—"), Not(HasSubstr("V1101"))));

    chercher("Libreville");
    attendre([&] { return liste().GetItemCount() == 0; });
    std::string dit;
    dans_la_modale([&](wxDialog& boite) {
        dit = textes(boite);
        presser(boite, "OK");
    });
    ecran->on_print();
    EXPECT_THAT(dit, HasSubstr("Aucune donnée à imprimer."));
}

TEST_F(EcranDeListe, les_colonnes_cachees_le_restent_a_la_session_suivante) {
    EXPECT_EQ(liste().GetColumnCount(), 3);
    trier(2);
    dans_la_modale([](wxDialog& dialogue) {
        dynamic_cast<ui::CheckBox&>(*nommes(dialogue, "Code").at(0)).SetValue(false);
        presser(dialogue, "Appliquer");
    });
    liste().open_customizer();
    // With Code hidden, the name is displayed column 0 and Habitants column 1; the sort is kept as
    // long as the panel lives.
    EXPECT_EQ(cellule(0), "Oyem 1");
    wxListItem entete;
    entete.SetMask(wxLIST_MASK_TEXT);
    liste().GetColumn(1, entete);
    EXPECT_EQ(en_utf8(entete.GetText()), "Habitants ▲");

    ouvrir();
    EXPECT_EQ(liste().GetColumnCount(), 2);
    // The hidden column is remembered but the sort is not: the order is by name again.
    EXPECT_EQ(cellule(0), "Makokou 10");
}

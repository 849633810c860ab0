/*
 * Runs record sheets as modal dialogs on a test database and compares what the fields, the result
 * and the table hold. ouvrir() takes an action that runs while the sheet is modal: it fills
 * fields, may change the database behind the sheet as another station would, then saves with
 * Ctrl+S or cancels. Boxes that a save brings up are answered by a handler armed beforehand. The
 * outcome comes back as an IssueFiche, and the saved record through get_result().
 */
#include "ui/outils/fiche_dialog.h"

#include "aide/societe_de_test.h"
#include "aide_ui/interface.h"
#include "modules/modeles.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/widgets.h"

#include <wx/simplebook.h>
#include <wx/textctrl.h>

using namespace fiche;

namespace {

// Each onglet starts a page, so the credit limit and the discount are on page 1, counting from
// zero. The list of payment modes has no VIR, the one the fixture's client uses.
const FicheDef CLIENT = {
    .modele = CLIENTS,
    .nouveau = "Nouveau client",
    .champs =
        {
            onglet("Identification"),
            {"Code", "code"},
            {"Nom", "raison_sociale"},
            {"Mode de paiement", "mode_paiement_code", parmi({{"ESP", "Espèces"}, {"CHQ", "Chèque"}})},
            {"Actif", "est_actif", initial(1)},
            onglet("Commercial"),
            {"Plafond", "plafond_credit", montant},
            {"Remise", "taux_remise_global"},
        },
};

// Opens field and record access to the tests and lets a test slip its own writes into the save.
class Fiche : public FicheDialog {
public:
    using FicheDialog::champ, FicheDialog::fiche, FicheDialog::FicheDialog;
    std::function<void()> avec = [] {};  // written with the record

    void taper(const char* colonne, const Value& valeur) { champ(colonne).mettre(valeur); }

protected:
    void ecrire_parts(BaseModel&) override { avec(); }
};

class Fiches : public TestInterface {
protected:
    Fiches() {
        appliquer_schema(db);
        db.insert("clients", {{"code", "GP"}, {"raison_sociale", "Garage du Port"}, {"mode_paiement_code", "VIR"}});
        cle = db.fetch_scalar("SELECT id FROM clients WHERE code = 'GP'");
    }
    Row client() { return *db.fetch_one("SELECT * FROM clients WHERE id = ?", {cle}); }
    // The action has to end in a closed sheet, by a successful save or by cancelling, since
    // montrer() returns only when the modal loop ends.
    IssueFiche ouvrir(Fiche& fiche, const std::function<void()>& action) {
        dans_la_modale([=](wxDialog&) { action(); });
        return fiche.montrer();
    }
    /// Once a box that stood over the sheet has given the keyboard back.
    static void touche_sur(wxDialog& fiche, int touche, int modificateurs = 0) {
        activer(fiche);
        taper(touche, modificateurs);
    }

    BaseDeTest base;
    BaseEcrite& db = *base;
    Value cle;
};

}  // namespace

TEST_F(Fiches, un_serveur_absent_n_interrompt_pas_la_frappe) {
    Fiche fiche(nullptr, db, CLIENT, cle);
    int lectures = 0;
    ouvrir(fiche, [&] {
        fiche.champ("raison_sociale").sur_changement([&] {
            // The first two reads fail as if the connection were lost. The two typed letters use
            // them up, so the third read can only come from the sheet trying again by itself.
            if (++lectures < 3) throw ErreurBase(ErreurBase::CONNEXION, "Le serveur ne répond pas.");
        });
        auto* nom = dynamic_cast<wxTextCtrl*>(fiche.champ("raison_sociale").controle());
        for (int i = 0; i < 2; ++i) nom->AppendText(en_wx("s"));
        EXPECT_EQ(lectures, 2);
        attendre([&] { return lectures == 3; });  // what belongs to the last text
        fiche.EndModal(wxID_CANCEL);
    });
}

TEST_F(Fiches, une_fiche_fermee_ne_reprend_pas_le_clavier) {
    Fiche fiche(nullptr, db, CLIENT, cle);
    ouvrir(fiche, [&] {
        fiche.champ("raison_sociale").controle()->SetFocus();
        fiche.EndModal(wxID_CANCEL);
        // An idle event can still reach a sheet that is already closing; sent by hand here, it
        // must not set the focus again.
        wxIdleEvent repos;
        fiche.ProcessWindowEvent(repos);
    });
    EXPECT_FALSE(fiche.IsDescendant(wxWindow::FindFocus())) << "it would be told of losing it when it is half destroyed";
}

TEST_F(Fiches, n_ecrivent_que_ce_que_l_on_a_change) {
    Fiche fiche(nullptr, db, CLIENT, cle);
    const auto issue = ouvrir(fiche, [&] {
        // Another station works on the same client.
        db.update("clients", {{"plafond_credit", 900}, {"est_actif", 0}}, "id = ?", {cle});
        fiche.taper("raison_sociale", "Garage du Lac");
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(issue, IssueFiche::MODIFIEE);
    ASSERT_NE(fiche.get_result(), nullptr);
    EXPECT_EQ(fiche.get_result()->texte("raison_sociale"), "Garage du Lac");
    EXPECT_EQ(client().texte("raison_sociale"), "Garage du Lac");
    EXPECT_EQ(client().entier("plafond_credit"), 900);
    EXPECT_FALSE(client().vrai("est_actif"));
    EXPECT_EQ(client().texte("mode_paiement_code"), "VIR");  // no entry of the list, and still there
}

TEST_F(Fiches, le_champ_qu_un_autre_a_change_ne_se_remplace_pas_sans_demander) {
    for (const auto& [reponse, nom] :
         {std::pair("Garder la sienne", "Garage du Marché"), {"Mettre ma saisie à la place", "Garage du Lac"}}) {
        // Each round starts from the same values, since the previous one changed them.
        db.update("clients", {{"raison_sociale", "Garage du Port"}, {"plafond_credit", 0}}, "id = ?", {cle});
        Fiche fiche(nullptr, db, CLIENT, cle);
        ouvrir(fiche, [&, reponse = reponse] {
            db.update("clients", {{"raison_sociale", "Garage du Marché"}}, "id = ?", {cle});
            fiche.taper("raison_sociale", "Garage du Lac");
            // Nobody else touched this field, so it must be saved whichever answer is given.
            fiche.taper("plafond_credit", 700);
            // Armed before Ctrl+S, because the question about the conflict opens during the save.
            dans_la_modale([&](wxDialog& boite) {
                EXPECT_THAT(textes(boite), testing::HasSubstr("Nom : Garage du Marché"));
                presser(boite, reponse);
            });
            taper('S', wxMOD_CONTROL);
            if (fiche.IsModal()) touche_sur(fiche, 'S', wxMOD_CONTROL);  // the rest, after a look
        });
        EXPECT_EQ(client().texte("raison_sociale"), nom);
        EXPECT_EQ(client().entier("plafond_credit"), 700);
    }
}

TEST_F(Fiches, celle_qu_un_autre_a_supprimee_se_recree_ou_se_ferme) {
    for (const auto& [reponse, issue, restent] :
         {std::tuple("La laisser supprimée", IssueFiche::SUPPRIMEE, 0), {"La créer de nouveau", IssueFiche::CREEE, 1}}) {
        db.execute("DELETE FROM clients");
        // ville is not a field of the sheet. Creating the client again must bring back such
        // columns too, from the record read when the sheet opened, as the row itself is gone.
        cle = db.insert("clients", {{"code", "GP"}, {"raison_sociale", "Garage du Port"}, {"ville", "Thiès"}}, "id");
        Fiche fiche(nullptr, db, CLIENT, cle);
        EXPECT_EQ(ouvrir(fiche,
                         [&, reponse = reponse] {
                             db.execute("DELETE FROM clients");
                             fiche.taper("raison_sociale", "Garage du Lac");
                             dans_la_modale([reponse](wxDialog& boite) { presser(boite, reponse); });
                             taper('S', wxMOD_CONTROL);
                         }),
                  issue);
        EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM clients WHERE code = 'GP' AND raison_sociale = 'Garage du Lac'"
                                  " AND ville = 'Thiès'"),
                  Value(restent));
    }
}

TEST_F(Fiches, une_erreur_amene_sa_page_et_rien_ne_se_perd) {
    Fiche fiche(nullptr, db, CLIENT, cle);
    const auto issue = ouvrir(fiche, [&] {
        fiche.taper("raison_sociale", "Garage du Lac");
        fiche.taper("taux_remise_global", 150);
        taper('S', wxMOD_CONTROL);
        // The refused discount is on the second page, so that page must come to the front although
        // the name was on the first.
        EXPECT_EQ(premier<wxSimplebook>(fiche)->GetSelection(), 1);
        EXPECT_THAT(textes_coupes(fiche), testing::IsEmpty());
        EXPECT_EQ(fiche.champ("raison_sociale").valeur(), Value("Garage du Lac"));
        // The field keeps the typed name while the record still holds what was read, because
        // nothing was saved.
        EXPECT_EQ(fiche.fiche().texte("raison_sociale"), "Garage du Port");
        dynamic_cast<wxDialog&>(fiche).EndModal(wxID_CANCEL);
    });
    EXPECT_EQ(issue, IssueFiche::ANNULEE);
    EXPECT_EQ(fiche.get_result(), nullptr);
    EXPECT_EQ(client().texte("raison_sociale"), "Garage du Port");
}

TEST_F(Fiches, une_erreur_part_quand_son_champ_n_est_plus_vide) {
    Fiche fiche(nullptr, db, CLIENT);
    const auto montre = [&](const char* erreur) { return textes(fiche).find(erreur) != std::string::npos; };
    ouvrir(fiche, [&] {
        // These fields are empty in a new sheet, so filling them is enough to lift their errors.
        // The name is filled before it gets its error, so changing it later does not show that the
        // cause is gone.
        for (const char* colonne : {"code", "mode_paiement_code"})
            fiche.champ(colonne).set_error("manque " + std::string(colonne));
        fiche.taper("raison_sociale", "Garage");
        fiche.champ("raison_sociale").set_error("nom déjà pris");
        laisser_faire();
        EXPECT_TRUE(montre("manque code"));
        fiche.taper("code", "G");
        fiche.taper("mode_paiement_code", "CHQ");
        fiche.taper("raison_sociale", "Garage du Lac");
        laisser_faire();
        EXPECT_FALSE(montre("manque"));
        EXPECT_TRUE(montre("nom déjà pris")) << "only the next save tells whether it still is";
        dynamic_cast<wxDialog&>(fiche).EndModal(wxID_CANCEL);
    });
}

TEST_F(Fiches, s_ouvrent_selon_les_droits) {
    connecter("binta", {{"clients", {"LIST"}}});
    std::string refus;
    // The right to list does not open a sheet: the box answered here is the refusal, and montrer()
    // then returns ANNULEE.
    dans_la_modale([&](wxDialog& boite) { refus = ui::source(&boite), boite.EndModal(wxID_OK); });
    EXPECT_EQ(Fiche(nullptr, db, CLIENT, cle).montrer(), IssueFiche::ANNULEE);
    EXPECT_EQ(refus, "Accès refusé");

    connecter("binta", {{"clients", {"LIST", "VIEW"}}});
    // With VIEW the sheet opens for reading: its text cannot be edited, and the save button is
    // present but disabled.
    Fiche fiche(nullptr, db, CLIENT, cle);
    ouvrir(fiche, [&] {
        EXPECT_EQ(dynamic_cast<wxDialog&>(fiche).GetTitle().utf8_string(), "GP  —  Garage du Port");
        EXPECT_THAT(textes(fiche), testing::HasSubstr("Consulter"));
        EXPECT_FALSE(nommes(fiche, "Fermer").empty());
        EXPECT_FALSE(nommes(fiche, "✓  Enregistrer").at(0)->IsEnabled());
        EXPECT_FALSE(dynamic_cast<wxTextCtrl&>(*fiche.champ("raison_sociale").controle()).IsEditable());
        dynamic_cast<wxDialog&>(fiche).EndModal(wxID_CANCEL);
    });
}

TEST_F(Fiches, un_refus_de_la_base_garde_ce_qui_est_tape) {
    Fiche fiche(nullptr, db, CLIENT);
    // Runs within the save and inserts a second client with the code GP, which the database
    // refuses.
    fiche.avec = [&] { db.insert("clients", {{"code", "GP"}, {"raison_sociale", "Double"}}); };
    const auto issue = ouvrir(fiche, [&] {
        fiche.taper("code", "NEUF");
        fiche.taper("raison_sociale", "Pressing");
        bool refusee = false;
        dans_la_modale([&](wxDialog& refus) { refusee = true, refus.EndModal(wxID_OK); });
        taper('S', wxMOD_CONTROL);
        attendre([&] { return refusee; });
        // The failed extra write must take the new client with it, or the second save would
        // collide with its own leftover.
        EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM clients WHERE code = 'NEUF'"), Value(0));

        // Without the extra write the same sheet can be saved, from the values still in its
        // fields.
        fiche.avec = [] {};
        touche_sur(fiche, 'S', wxMOD_CONTROL);
    });
    EXPECT_EQ(issue, IssueFiche::CREEE);
    EXPECT_EQ(db.fetch_scalar("SELECT raison_sociale FROM clients WHERE code = 'NEUF'"), Value("Pressing"));
}

TEST_F(Fiches, se_suivent_par_dessus_celles_qui_ont_disparu) {
    for (const char* code : {"Z1", "Z2", "Z3"}) db.insert("clients", {{"code", code}, {"raison_sociale", "Client"}});
    // Reads the records GP, Z1, Z2 and Z3 by offset for the sheet. The count of 4 passed below is
    // out of date as soon as Z1 is deleted, and stepping has to cope with that.
    const auto lire = [&](std::int64_t offset, std::int64_t limit) {
        return modeles::search(db, CLIENTS, {.condition = "id >= ?", .valeurs = {cle}}, {limit, offset});
    };
    Fiche fiche(nullptr, db, CLIENT, cle, {{lire, 4}, 0});
    const auto issue = ouvrir(fiche, [&] {
        const auto montree = [&] { return fiche.fiche().texte("code"); };
        db.delete_from("clients", "code = ?", {"Z1"});
        taper(WXK_RIGHT, wxMOD_ALT);
        EXPECT_EQ(montree(), "Z2");
        taper(WXK_RIGHT, wxMOD_ALT);
        // The previous step reached Z3; this one finds nothing beyond it, so the sheet stays where
        // it is.
        taper(WXK_RIGHT, wxMOD_ALT);
        EXPECT_EQ(montree(), "Z3");

        fiche.taper("raison_sociale", "Dernier");
        // Leaving an altered record asks first; Yes saves Z3 before Z2 is shown.
        dans_la_modale([](wxDialog& question) { question.EndModal(wxYES); });
        taper(WXK_LEFT, wxMOD_ALT);
        EXPECT_EQ(montree(), "Z2");
        touche_sur(fiche, WXK_ESCAPE);
    });
    // Escape closes the sheet on Z2, yet the outcome and the result tell of Z3, the record that
    // was saved.
    EXPECT_EQ(issue, IssueFiche::MODIFIEE);
    EXPECT_EQ(fiche.get_result()->texte("code"), "Z3");
    EXPECT_EQ(db.fetch_scalar("SELECT raison_sociale FROM clients WHERE code = 'Z3'"), Value("Dernier"));
}

TEST_F(Fiches, un_choix_parmi_beaucoup_se_tape) {
    const FicheDef projet = {.modele = PROJETS,
                             .nouveau = "Nouveau projet",
                             .champs = {{"Client", "client_id"}, {"Code", "code"}, {"Libellé", "libelle"}}};
    db.bloc([&] {
        for (int i = 100; i < 200; ++i)
            db.insert("clients", {{"code", "C" + std::to_string(i)}, {"raison_sociale", "Épicerie " + std::to_string(i)}});
    });
    const auto client = [&](const char* code) { return db.fetch_scalar("SELECT id FROM clients WHERE code = ?", {code}); };
    Fiche fiche(nullptr, db, projet);
    const auto issue = ouvrir(fiche, [&] {
        fiche.taper("code", "P1");
        fiche.taper("libelle", "Toiture");
        fiche.champ("client_id").controle()->SetFocus();
        const auto ecrire = [&](const char* texte) {
            for (; *texte; ++texte) taper(*texte);
        };
        ecrire("EPICERIE 15");
        // Case and accents do not matter, but the text fits C150 to C159 alike, so no client is
        // chosen yet and the field reports an error.
        EXPECT_FALSE(fiche.champ("client_id").lire().erreur.empty());
        // Down goes past C150, the first match, to C151, which Return takes.
        taper(WXK_DOWN);
        taper(WXK_RETURN);
        EXPECT_EQ(fiche.champ("client_id").valeur(), client("C151"));
        taper('A', wxMOD_CONTROL);
        // A piece from the middle of the name is enough, and a single match is taken without
        // Return.
        ecrire("ie 177");
        EXPECT_EQ(fiche.champ("client_id").valeur(), client("C177"));
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(issue, IssueFiche::CREEE);
    EXPECT_EQ(db.fetch_scalar("SELECT client_id FROM projets"), client("C177"));

    // The field shows "Nord" for both.
    for (const char* code : {"C178", "C179"})
        db.update("clients", {{"raison_sociale", code + std::string(" — Nord")}}, "code = ?", {code});
    for (const char* code : {"C178", "C179"}) {
        Fiche existant(nullptr, db, projet, db.fetch_scalar("SELECT id FROM projets"));
        ouvrir(existant, [&] {
            // The two clients look the same in the field, so the save must rely on the chosen key
            // and not look the text up again.
            existant.taper("client_id", client(code));
            taper('S', wxMOD_CONTROL);
        });
        EXPECT_EQ(db.fetch_scalar("SELECT client_id FROM projets"), client(code));
    }
}

TEST_F(Fiches, une_page_qui_tient_sans_barre_n_en_garde_pas) {
    auto* fenetre = new ui::Frame(nullptr, "Page");
    auto* page = ecran::page_defilante(fenetre);
    auto* grille = new GrilleFiche(page);
    page->SetSizer(grille);
    for (int i = 0; i < 8; ++i) grille->poser(new ui::Panel(page), {.taille = {0, 60}});
    // Wide enough for two columns but for the bar that one column needs.
    for (const int hauteur : {200, 400}) {
        // Eight panels of 60 need at least 480 in one column and 240 in two. At 200 a bar is
        // needed, and its width leaves room for one column; at 400 two columns fit without a bar.
        // The page must get out of the first state, where the bar and the single column keep each
        // other in place.
        page->SetSize(GrilleFiche::largeur_double(*page) + 4, hauteur);
        laisser_faire();
    }
    // Equal sizes mean that no scroll bar takes any room.
    EXPECT_EQ(page->GetClientSize(), page->GetSize());
}

/*
 * Drives the archive sheets and the article list through their controls, then reads the database
 * back to see what was kept. A test hands ouvrir a function that plays the user while the sheet is
 * up: it fills fields, sends Ctrl+S and answers boxes. A box is answered by a handler armed with
 * dans_la_modale before the act that raises it. Once a box has closed, the sheet is given activer
 * before the next keystroke.
 */
#include "ui/archives/archives.h"

#include "aide/societe_de_test.h"
#include "aide_ui/interface.h"
#include "modules/modeles.h"
#include "ui/archives/lignes_document.h"
#include "ui/outils/fiche_champs.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// A sheet whose fields a test can fill.
template <class Dialogue>
struct Ouverte : Dialogue {
    using Dialogue::champ, Dialogue::Dialogue, Dialogue::montrer_page;

    // Shares its name with the free taper that sends keys: fiche.taper({...}) sets values, a bare
    // taper('S', ...) presses Ctrl+S.
    void taper(const Row& valeurs) {
        for (const auto& [colonne, valeur] : valeurs) champ(colonne).mettre(valeur);
    }
};

class Archives : public TestInterface {
protected:
    Archives() {
        db.insert("articles", {{"code", "RIZ"}, {"designation", "Riz 25 kg"}, {"suivi_stock", 1}, {"vendre_en_negatif", 0}});
        db.insert("depots", {{"code", "D2"}, {"libelle", "Réserve"}});
    }

    // The action is armed first because montrer returns only once the sheet has closed. The action
    // must therefore end by closing it: a save that succeeds, a deletion or EndModal.
    template <class Dialogue>
    IssueFiche ouvrir(Dialogue& fiche, const std::function<void()>& action) {
        dans_la_modale([=](wxDialog&) { action(); });
        return fiche.montrer();
    }
    /// Saves, and gives the text of the box that refuses it.
    std::string refus_de(wxDialog& fiche) {
        std::string texte;
        bool montre = false;
        // The text is taken before EndModal, while the box is still up, and montre lets the wait
        // below end.
        dans_la_modale([&](wxDialog& boite) { montre = true, texte = textes(boite), boite.EndModal(wxID_OK); });
        activer(fiche);
        taper('S', wxMOD_CONTROL);
        attendre([&] { return montre; });
        EXPECT_TRUE(fiche.IsShown());
        return texte;
    }
    // Gives the first column of each row as text. When the rows differ, the query needs an ORDER
    // BY, or the order compared is left to the database.
    std::vector<std::string> lus(const std::string& sql) {
        std::vector<std::string> valeurs;
        for (const Row& row : db.fetch_all(sql)) valeurs.push_back(row.valeur(0).texte());
        return valeurs;
    }

    // Declared before db because members are initialised in that order: db refers into base, and
    // the constructor body already inserts through it.
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
};

}  // namespace

// A document and its lines are saved as one: with one bad line out of three, neither the header
// nor the two good lines may reach the tables.
TEST_F(Archives, un_document_s_ecrit_avec_ses_lignes_ou_pas_du_tout) {
    Ouverte<archives::EnteteDocumentDialog> fiche(nullptr, db);
    const auto issue = ouvrir(fiche, [&] {
        fiche.taper({{"numero", "A1"},
                     {"type_document", "FACTURE_VENTE"},
                     {"sens", "VENTE"},
                     {"tiers_type", "CLIENT"},
                     {"tiers_nom", "Garage du Port"}});
        fiche.montrer_page("LigneDocument");
        auto& lignes = *premier<archives::LigneDocumentInlineGrid>(fiche);
        // Reaches a field by its label: the first text control under the label's parent.
        const auto saisir = [&](const char* libelle, const char* texte) {
            premier<ui::TextCtrl>(*nommes(lignes, libelle).at(0)->GetParent())->SetValue(en_wx(texte));
        };
        for (const char* designation : {"Huile", "", "Filtre"}) {
            presser(lignes, "+  Ajouter");
            saisir("Désignation", designation);
            saisir("Quantité commandée", "2,5");
        }
        presser(lignes, "✓  Appliquer");
        EXPECT_THAT(refus_de(fiche), AllOf(HasSubstr("Ligne 2"), HasSubstr("obligatoire")));
        EXPECT_THAT(lus("SELECT numero FROM entetes_documents"), ElementsAre());
        EXPECT_THAT(lus("SELECT id FROM lignes_documents"), ElementsAre());

        saisir("Désignation", "Joint");  // of the line that was refused; saving takes what the fields hold
        // The refusal box took the activation; the sheet needs it back for Ctrl+S to reach it.
        activer(fiche);
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(issue, IssueFiche::CREEE);
    // The corrected line keeps its place: by id, Joint stands between Huile and Filtre. The filter
    // also shows that 2,5 was stored as the number 2.5.
    EXPECT_THAT(
        lus("SELECT designation FROM lignes_documents WHERE document_numero = 'A1' AND quantite_commandee = 2.5 ORDER BY id"),
        ElementsAre("Huile", "Joint", "Filtre"));
    const Row entete = *db.fetch_one("SELECT * FROM entetes_documents");
    for (const char* vide : {"tiers_id", "date_echeance", "depot_code"}) EXPECT_TRUE(entete.est_null(vide)) << vide;
}

// Renaming a document must carry its lines along and keep their stock movements tied to them, so
// that later changes still adjust the same stock.
TEST_F(Archives, les_lignes_et_le_stock_suivent_le_numero_du_document) {
    db.insert("entetes_documents", {{"numero", "A1"},
                                    {"type_document", "MVT_ENTREE"},
                                    {"sens", "ACHAT"},
                                    {"tiers_type", "FOURNISSEUR"},
                                    {"tiers_nom", "Sahel SARL"},
                                    {"impact_stock", 1}});
    for (const char* designation : {"Riz", "Riz cassé"})
        db.insert("lignes_documents", {{"document_numero", "A1"},
                                       {"designation", designation},
                                       {"article_code", "RIZ"},
                                       {"depot_code", "D2"},
                                       {"quantite_commandee", 10},
                                       {"quantite_livree", 10}});
    const auto stock = [&] { return db.fetch_scalar("SELECT SUM(quantite_reelle) FROM stocks WHERE article_code = 'RIZ'"); };
    ASSERT_EQ(stock(), Value(20.0));

    // The id stays the same when the number changes, so the second sheet below can use this key
    // after A1 has become B/22.
    const Value cle = db.fetch_scalar("SELECT id FROM entetes_documents");
    Ouverte<archives::EnteteDocumentDialog> fiche(nullptr, db, cle);
    EXPECT_EQ(ouvrir(fiche,
                     [&] {
                         fiche.taper({{"numero", "B/22"}});
                         taper('S', wxMOD_CONTROL);
                     }),
              IssueFiche::MODIFIEE);
    EXPECT_THAT(lus("SELECT document_numero FROM lignes_documents"), ElementsAre("B/22", "B/22"));

    // Their movements are still theirs: nothing is counted twice, and all goes with the document.
    db.update("lignes_documents", {{"quantite_commandee", 4}, {"quantite_livree", 4}}, "designation = ?", {"Riz"});
    // Only the line named exactly Riz drops from 10 to 4, so 4 + 10 = 14. Its old movement kept
    // beside the new one would give 24.
    EXPECT_EQ(stock(), Value(14.0));
    Ouverte<archives::EnteteDocumentDialog> derniere(nullptr, db, cle);
    EXPECT_EQ(ouvrir(derniere,
                     [&] {
                         dans_la_modale([](wxDialog& question) { question.EndModal(wxYES); });
                         presser(derniere, "Supprimer");
                     }),
              IssueFiche::SUPPRIMEE);
    EXPECT_THAT(lus("SELECT id FROM lignes_documents"), ElementsAre());
    EXPECT_EQ(stock(), Value(0.0));
}

// A payment allocated to the invoice holds it back, and the refused deletion must leave its lines
// in place too.
TEST_F(Archives, un_document_que_la_base_retient_garde_ses_lignes) {
    db.insert("entetes_documents", {{"numero", "A1"},
                                    {"type_document", "FACTURE_VENTE"},
                                    {"sens", "VENTE"},
                                    {"tiers_type", "CLIENT"},
                                    {"tiers_nom", "Garage du Port"}});
    db.insert("lignes_documents", {{"document_numero", "A1"}, {"designation", "Huile"}});
    db.insert(
        "reglements",
        {{"numero", "R1"}, {"type_reglement", "CLIENT"}, {"sens", "ENTREE"}, {"mode_paiement_code", "ESP"}, {"montant", 5}});
    db.insert("affectations_reglements", {{"reglement_numero", "R1"}, {"document_numero", "A1"}, {"montant_affecte", 5}});
    Ouverte<archives::EnteteDocumentDialog> fiche(nullptr, db, db.fetch_scalar("SELECT id FROM entetes_documents"));
    std::string refus;
    ouvrir(fiche, [&] {
        // Two boxes follow each other, the question and then the refusal. The handler for the
        // second is armed inside the first, before wxYES lets the deletion go on.
        dans_la_modale([&](wxDialog& question) {
            dans_la_modale([&](wxDialog& boite) { refus = textes(boite), boite.EndModal(wxID_OK); });
            question.EndModal(wxYES);
        });
        presser(fiche, "Supprimer");
        attendre([&] { return !refus.empty(); });
        // The refused deletion leaves the sheet open, so it is closed here for montrer to return.
        dynamic_cast<wxDialog&>(fiche).EndModal(wxID_CANCEL);
    });
    EXPECT_THAT(refus, HasSubstr("A1"));
    EXPECT_THAT(lus("SELECT designation FROM lignes_documents"), ElementsAre("Huile"));
}

TEST_F(Archives, un_poste_prend_ses_nombres_a_la_francaise) {
    db.insert("departements", {{"code", "ATL"}, {"libelle", "Atelier"}});
    Ouverte<archives::PosteDialog> fiche(nullptr, db);
    // Writes raw text into the control, so that the field has to parse it as typed.
    const auto saisir = [&](const char* colonne, const char* texte) {
        dynamic_cast<wxTextCtrl&>(*fiche.champ(colonne).controle()).SetValue(en_wx(texte));
    };
    const auto issue = ouvrir(fiche, [&] {
        saisir("code", "SOUD");
        saisir("libelle", "Soudeur");
        // A word in a number field is refused by a message in the sheet itself, so no box has to
        // be answered.
        saisir("salaire_min", "beaucoup");
        taper('S', wxMOD_CONTROL);
        EXPECT_THAT(textes(fiche), HasSubstr("La valeur doit être numérique."));
        // A space groups the thousands and a comma marks the decimals: this is stored as 150000.5.
        saisir("salaire_min", "150 000,5");
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(issue, IssueFiche::CREEE);
    const Row poste = *db.fetch_one("SELECT * FROM postes WHERE code = 'SOUD'");
    EXPECT_EQ(poste["salaire_min"], Value(150000.5));
    EXPECT_TRUE(poste["salaire_max"].est_nombre());
    EXPECT_TRUE(poste.est_null("departement_code"));
    EXPECT_TRUE(poste.vrai("est_actif"));
}

// RIZ has no stock and may not go below zero, so the exit of 2.5 is refused. The same sheet,
// turned into an entry to D2, is accepted, and the single row at the end shows that the refused
// try wrote nothing.
TEST_F(Archives, rien_ne_sort_qui_n_est_pas_en_stock) {
    Ouverte<archives::MouvementStockDialog> fiche(nullptr, db);
    ouvrir(fiche, [&] {
        fiche.taper(
            {{"numero", "M1"}, {"article_code", "RIZ"}, {"type_mouvement", "SORTIE"}, {"sens", "SORTIE"}, {"quantite", 2.5}});
        EXPECT_THAT(refus_de(fiche), HasSubstr("Stock insuffisant"));
        fiche.taper({{"sens", "ENTREE"}, {"depot_destination_code", "D2"}});
        activer(fiche);
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_THAT(lus("SELECT quantite FROM mouvements_stock"), ElementsAre("2.5"));
}

// RIZ has no default depot and THE has D2, so the filter takes the count from 2 to 1 and back to
// 2.
TEST_F(Archives, les_articles_se_cherchent_par_depot) {
    db.insert("articles", {{"code", "THE"}, {"designation", "Thé"}, {"depot_defaut_code", "D2"}});
    auto* cadre = new ui::Frame(nullptr, "Articles");
    auto* ecran = new archives::ArticlePanel(cadre, db);
    montrer(*cadre);
    const auto& liste = *ecran->get_customizable_list();
    EXPECT_EQ(liste.GetItemCount(), 2);
    EXPECT_FALSE(nommes(*ecran, "Interroger").at(0)->IsEnabled());
    const auto choisir = [&](const char* entree) {
        for (wxWindow* enfant : nommes(*ecran, "Dépôt :").at(0)->GetParent()->GetChildren())
            if (auto* choix = dynamic_cast<ui::Choice*>(enfant); choix && choix->mettre(entree)) {
                // Sent by hand, since wxWidgets emits no event for a selection made by code.
                wxCommandEvent change(wxEVT_CHOICE, choix->GetId());
                choix->ProcessWindowEvent(change);
            }
        laisser_faire();
        return liste.GetItemCount();
    };
    EXPECT_EQ(choisir("D2 — Réserve"), 1);
    EXPECT_EQ(choisir("(Tous les dépôts)"), 2);
}

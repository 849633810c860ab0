// Every list that is a description, with its record sheet, on a real company.

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "db/base_model.h"
#include "modules/modeles.h"
#include "services/donnees/jeu_demo.h"
#include "services/societe/numerotation.h"
#include "ui/archives/archives.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/formulaire.h"

#include <wx/modalhook.h>
#include <wx/simplebook.h>

using testing::IsEmpty;

namespace {

// Checks lists through their ListeDef, the data that names the table or view, the columns and the
// sheet, so one verifier serves them all. Sheets are opened as modal dialogs over fenetre and
// worked by keystrokes, as a user would.
class Listes : public TestInterface {
protected:
    // A fixed size makes the search for cut texts give the same answer from one run to the next.
    Listes() { fenetre->SetClientSize(1000, 560); }

    /// Opens the sheet of a record, or of a new one, and works in it.
    IssueFiche ouvrir(const ListeDef& liste, const Value& cle, const std::function<void(wxDialog&)>& agir) {
        // fiche returns once its dialog has closed, so agir is handed over first. It must end the
        // dialog, by a save that succeeds or by EndModal, or the test stays blocked here.
        dans_la_modale(agir);
        return liste.fiche(fenetre, db, cle, {});
    }
    /// Types a text into the field of this label.
    static void saisir(wxWindow& fiche, const char* libelle, const char* texte) {
        // The label and its input share a parent, and the first text control under that parent is
        // the one filled. A label that isn't found makes at(0) throw.
        premier<ui::TextCtrl>(*nommes(fiche, libelle).at(0)->GetParent())->SetValue(en_wx(texte));
    }

    /// The description of a tab of the parameters.
    const ListeDef& liste(std::string_view onglet) {
        // The panel stays a child of fenetre and is not destroyed here, so a description it holds
        // remains valid for the caller.
        return dynamic_cast<ListePanel&>(*ecrans::onglet(onglet)(fenetre, db)).def();
    }
    // Checks that each described column exists, then walks through a new sheet, then saves
    // existing records untouched and compares them. au_clavier = false skips the keyboard walk but
    // still turns the pages.
    void verifier(const ListeDef& def, bool au_clavier = true) {
        // One row at least, of nulls if need be, tells the columns.
        const std::string source = def.modele.vue.empty() ? def.modele.table : def.modele.vue;
        // The one-row side of the join guarantees a result: on an empty table, v.* still gives its
        // column names, with nulls.
        std::vector<Row> lignes = {*db.fetch_one("SELECT v.* FROM (SELECT 1 AS un) u LEFT JOIN " + source + " v ON 1 = 1")};
        // Some columns are computed after the query, so they have to be added before the names are
        // compared.
        if (def.completer) def.completer(db, lignes);
        const Row& colonnes = lignes.front();
        for (const auto& colonne : def.colonnes) EXPECT_TRUE(colonnes.contient(colonne.colonne)) << colonne.colonne;
        if (!def.fiche) return;
        ouvrir(def, {}, [au_clavier](wxDialog& fiche) {
            auto* livre = premier<wxSimplebook>(fiche);
            // A sheet without tabs counts as a single page. Otherwise Ctrl+Tab at the end of each
            // turn brings up the page that the next turn walks through.
            for (std::size_t i = 0; i < (livre ? livre->GetPageCount() : 1); ++i) {
                SCOPED_TRACE(i);
                if (au_clavier) parcourir_au_clavier(livre ? *livre->GetCurrentPage() : fiche);
                taper(WXK_TAB, wxMOD_CONTROL);
            }
            fiche.EndModal(wxID_CANCEL);
        });
        for (const auto& ligne : modeles::search(db, def.modele, {}, {1, 0})) {
            // Saving without typing must write back the same values. A field that rounds, trims or
            // turns a null into an empty text when it loads would show up as a difference.
            const Row avant = modeles::par_cle(db, def.modele, ligne["id"])->valeurs();
            ouvrir(def, ligne["id"], [](wxDialog& fiche) {
                EXPECT_THAT(textes_coupes(fiche), IsEmpty());
                taper('S', wxMOD_CONTROL);
            });
            EXPECT_EQ(modeles::par_cle(db, def.modele, ligne["id"])->valeurs(), avant);
        }
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    // Refers into base, so it must stay declared after it.
    BaseEcrite& db = *base;
    // A wxWidgets frame is released through Destroy, not delete, hence the plain pointer. It is
    // set before the constructor body, which already uses it.
    ui::Frame* fenetre = new ui::Frame(nullptr, "Listes");
};

}  // namespace

TEST_F(Listes, s_ouvrent_avec_leur_fiche_et_n_y_changent_rien_toutes_seules) {
    for (const auto& [nom, creer] : ecrans::toutes()) {
        SCOPED_TRACE(nom);
        auto* ecran = creer(fenetre, db);
        ecran->SetSize(fenetre->GetClientSize());
        fenetre->Show();
        laisser_faire();
        // Screens that are not lists are merely created and shown.
        if (const auto* liste = dynamic_cast<ListePanel*>(ecran)) {
            EXPECT_THAT(textes_coupes(*ecran), IsEmpty());
            verifier(liste->def());
        }
        ecran->Destroy();
    }
}

TEST_F(Listes, une_erreur_laisse_sa_fiche_en_repos) {
    /// What else opens over the sheet is given up at once.
    struct SansQuestions : wxModalDialogHook {
        // wxID_NONE lets a dialog open; any other value becomes the result of its ShowModal
        // without it being shown. The first dialog, the sheet, passes and sets the flag, and later
        // ones are cancelled.
        int Enter(wxDialog*) override { return ouverte ? wxID_CANCEL : (ouverte = true, wxID_NONE); }
        bool ouverte = false;
    } questions;
    questions.Register();
    // A lambda can't name itself, so it receives itself as soi. The declared void return type is
    // what allows the call to itself inside the body.
    const auto erreurs = [&](wxWindow& dans, const char* message, auto& soi) -> void {
        for (wxWindow* enfant : dans.GetChildren()) {
            if (enfant->IsTopLevel()) continue;
            // Events run after each error, so the layout settles field by field, as it would with
            // errors arriving one at a time.
            if (auto* champ = dynamic_cast<FieldBox*>(enfant)) champ->set_error(message), laisser_faire();
            soi(*enfant, message, soi);
        }
    };
    for (const auto& [nom, creer] : ecrans::toutes()) {
        auto* ecran = creer(fenetre, db);
        const auto* liste = dynamic_cast<ListePanel*>(ecran);
        // As sheets open on the three usual screens.
        for (const wxSize taille : {wxSize(950, 490), wxSize(1040, 660), wxSize(1100, 950)}) {
            if (!liste || !liste->def().fiche) break;
            const std::string ou = std::string(nom) + " " + std::to_string(taille.x);
            // Without this reset, the hook would take the next sheet for a question and cancel it.
            questions.ouverte = false;
            ouvrir(liste->def(), {}, [&](wxDialog& fiche) {
                fiche.SetSize(taille);
                laisser_faire();
                // Saving an empty new sheet raises its own errors first. They are measured before
                // the imposed messages replace them.
                taper('S', wxMOD_CONTROL);
                if (!fiche.IsModal()) return;  // it asks for nothing
                const auto rien_de_coupe = [&] {
                    laisser_faire();
                    EXPECT_THAT(textes_coupes(fiche), IsEmpty()) << ou;
                };
                rien_de_coupe();
                // One short message, then one of about a hundred characters, to make the fields
                // grow.
                for (const char* message : {"Ce code existe déjà.",
                                            "Le montant doit être supérieur à zéro, et la monnaie rendue "
                                            "ne peut pas dépasser ce que le client a donné."}) {
                    erreurs(fiche, message, erreurs);
                    rien_de_coupe();
                }
                fiche.EndModal(wxID_CANCEL);
            });
        }
        ecran->Destroy();
    }
}

template <class... Panneaux>
static std::vector<Fabrique> fabriques() {
    // Expands to one factory per type, in the order written, so covering another panel takes only
    // its name in the list.
    return {fabrique<Panneaux>...};
}

TEST_F(Listes, des_archives_montrent_ce_que_leurs_tables_tiennent) {
    using namespace archives;
    const ActeLibre acte;
    // Rows are needed for the second half of verifier: on an empty table it checks the columns and
    // the new sheet, but reopens no record.
    jeu_demo::inserer(db, jeu_demo::REDUIT);
    for (const Fabrique creer :
         fabriques<AffectationReglementPanel, ArticleComposePanel, DepartementPanel, EmplacementDepotPanel, EnteteDocumentPanel,
                   LigneBulletinPaiePanel, MouvementStockPanel, PostePanel, StockPanel, TarifPanel, TarifArticlePanel,
                   TarifClientPanel, TaxeArticlePanel, TaxeFamillePanel, TaxeLigneDocumentPanel>()) {
        auto* ecran = creer(fenetre, db);
        const ListeDef& def = dynamic_cast<ListePanel&>(*ecran).def();
        SCOPED_TRACE(def.modele.table);
        verifier(def, false);
        ecran->Destroy();
    }
}

TEST_F(Listes, un_mode_de_paiement_prend_ses_frais_a_la_francaise) {
    // Queries again at each call. A row that doesn't exist gives an empty Value, which is how the
    // refused save is recognised.
    const auto frais = [&] { return db.fetch_scalar("SELECT frais_pourcentage FROM modes_paiement WHERE code = 'OM'"); };
    const auto issue = ouvrir(liste("Modes paiement"), {}, [&](wxDialog& fiche) {
        saisir(fiche, "Code *", "OM");
        saisir(fiche, "Libellé *", "Orange Money");
        saisir(fiche, "Frais (%)", "2,5");
        taper('S', wxMOD_CONTROL);
        EXPECT_EQ(frais(), Value());  // no kind was chosen: the sheet stays, and says where
        premier<ui::Choice>(fiche)->mettre("Mobile money");
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(issue, IssueFiche::CREEE);
    EXPECT_EQ(frais(), Value(2.5));
}

// Another connection takes numbers while the sheet is open. The sheet loads 1, the other
// connection takes 2, then the sheet saves a new prefix with 1 still in its field. Writing that 1
// back would give number 2 out twice; the next one must be R-2026-000003.
TEST_F(Listes, une_numerotation_corrigee_ne_rend_aucun_numero) {
    const Value cle = db.fetch_scalar("SELECT id FROM parametres_numerotation WHERE code_type = 'RGL'");
    const auto autre_poste = base.ouvrir();
    const std::string instant = "2026-03-05 10:00:00";
    EXPECT_EQ(numerotation::suivant(*autre_poste, "RGL", instant), "RGL-2026-000001");
    ouvrir(liste("Numérotation"), cle, [&](wxDialog& fiche) {
        numerotation::suivant(*autre_poste, "RGL", instant);
        saisir(fiche, "Dernière valeur", "12,5");
        taper('S', wxMOD_CONTROL);
        EXPECT_TRUE(fiche.IsShown());           // never taken for 12, nor for 0
        saisir(fiche, "Dernière valeur", "1");  // as the sheet found it
        saisir(fiche, "Préfixe", "R-");
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(numerotation::suivant(*autre_poste, "RGL", instant), "R-2026-000003");
}

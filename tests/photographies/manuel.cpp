// The pictures of the manual, taken in a small shop. `outils/photographier --manuel` lays them into `help/images`.

#include "aide/base_de_test.h"
#include "aide_ui/capture.h"
#include "aide_ui/interface.h"
#include "db/acte_libre.h"
#include "db/base_model.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/caisse/caisse_defaut.h"
#include "services/caisse/poste_de_vente.h"
#include "services/documents/document_en_cours.h"
#include "services/societe/montants.h"
#include "services/tarification/tarifs_service.h"
#include "ui/articles/article_dialog.h"
#include "ui/caisse/cloture_caisse_dialog.h"
#include "ui/caisse/encaissement_dialog.h"
#include "ui/caisse/ouverture_caisse_dialog.h"
#include "ui/caisse/point_de_vente.h"
#include "ui/documents/piece_dialog.h"
#include "ui/reglements/envoi_dialog.h"
#include "ui/reglements/transfert_dialog.h"
#include "utils/langues.h"

#include <wx/imagpng.h>

namespace {

// The constructor stocks a shop in an SQLite base, and the tests then open the real windows on it,
// bring them to a telling state and save each as a PNG. prendre captures one window;
// prendre_la_modale wraps it for dialogs, which block their caller while they are open. Dialogs
// are cancelled once pictured, so whatever a later picture relies on is written through the
// services instead.
class Manuel : public TestInterface {
protected:
    // PHOTOGRAPHIES must be set, as a path cannot be built from a null pointer. The language is
    // chosen here, before a window is created.
    Manuel() : dossier_(std::getenv("PHOTOGRAPHIES")) {
        if (const char* langue = std::getenv("LANGUE_ECRAN")) langues::definir(langue);
        db.insert("parametres_societe", {{"raison_sociale", "Chez Awa"}, {"nb_decimales_montant", 0}});
        societe_model::options(db);
        db.execute("UPDATE options_logiciel SET module_pos_actif = 1, module_caisse_actif = 1, regime_taxes = 'EXONERE'");
        caisse_ = assurer_caisse_defaut(db)->cle().entier();
        creer(CLIENTS, {{"code", "CLI-001"}, {"raison_sociale", "Restaurant Le Baobab"}, {"telephone1", "+241 07 20 49 67"}});
        creer(FOURNISSEURS, {{"code", "FOU-001"}, {"raison_sociale", "Grossiste du port"}});
        // Code, name, cost and selling price. The price goes to the article's record, the cost
        // only to the purchase line.
        const std::tuple<const char*, const char*, double, double> ARTICLES_DU_MAGASIN[] = {
            {"RIZ25", "Riz parfumé 25 kg", 15500, 18500},
            {"HUILE", "Huile 1 L", 1200, 1500},
            {"SUCRE", "Sucre 1 kg", 700, 900},
            {"LAIT", "Lait en poudre 400 g", 2300, 2750},
            {"SAVON", "Savon de ménage", 350, 500},
            {"EAU", "Eau 1,5 L", 280, 400},
            {"SARDINE", "Sardines à l'huile", 480, 650},
            {"CAFE", "Café soluble", 1700, 2200},
            {"PATES", "Spaghetti 500 g", 320, 450},
            {"TOMATE", "Tomate concentrée", 200, 300},
            {"FARINE", "Farine 1 kg", 520, 700},
            {"BISCUIT", "Biscuits", 150, 250},
        };
        DocumentEnCours achat(db, "FACTURE_ACHAT");
        for (const auto& [code, nom, cout, prix] : ARTICLES_DU_MAGASIN)
            creer(ARTICLES, {{"code", code}, {"designation", nom}, {"prix_vente_ht", prix}, {"gere_stock", 1}});
        achat.mettre({{"tiers_id", modeles::par_code(db, FOURNISSEURS, "FOU-001")->cle()}, {"tiers_nom", "Grossiste du port"}});
        // A second pass, because the articles must exist before they can be put on a line. Sixty
        // of each are bought, enough for the sales in the tests, and the line's own unit price is
        // replaced by the cost.
        for (const auto& [code, nom, cout, prix] : ARTICLES_DU_MAGASIN) {
            auto ligne = achat.ligne(code, 60);
            ligne.pu_ht = cout;
            achat.poser(ligne);
        }
        achat.enregistrer();
    }
    void creer(const ModelDef& def, const Row& valeurs) {
        // ASSERT_TRUE returns from this function only: a record that is refused is reported with
        // its errors, and the constructor carries on.
        BaseModel fiche(db, def, valeurs);
        ASSERT_TRUE(fiche.save()) << en_texte(fiche.errors());
    }

    /// The whole window, as wide as the text beside which it stands.
    void prendre(const char* nom, wxWindow& fenetre) const {
        constexpr int LARGEUR = 590;
        wxImage image;
        // The blue of the middle pixel serves as the sign that something is drawn, so a window
        // whose centre has no blue at all would never count as ready.
        attendre([&] {  // until it is laid out: it is black before
            image = capturer(fenetre);
            return image.GetBlue(image.GetWidth() / 2, image.GetHeight() / 2) > 0;
        });
        // Narrower windows keep their size. The height is multiplied before it is divided, since
        // LARGEUR / width alone would be 0 in integers: 1180 by 800 becomes 590 by 400.
        if (image.GetWidth() > LARGEUR)
            image.Rescale(LARGEUR, image.GetHeight() * LARGEUR / image.GetWidth(), wxIMAGE_QUALITY_BICUBIC);
        // Fewer shades: half the file, and white stays white.
        for (int i = 0; i < 3 * image.GetWidth() * image.GetHeight(); ++i) image.GetData()[i] |= 0b111;
        image.SetOption(wxIMAGE_OPTION_PNG_COMPRESSION_LEVEL, 9);
        std::filesystem::create_directories(dossier_);
        // The extension is added here, so callers give the bare name.
        EXPECT_TRUE(image.SaveFile(en_wx((dossier_ / nom).string() + ".png"), wxBITMAP_TYPE_PNG));
    }
    /// One whose label comes from the base.
    static void toucher(wxWindow& fenetre, const char* libelle) {
        // Depth first, by exact label. The cast is unchecked, so the label must belong to a
        // tactile::Controle. The return stops the walk among these siblings only, the levels above
        // going on with theirs; a label that is not found does nothing.
        for (wxWindow* enfant : fenetre.GetChildren())
            if (en_utf8(enfant->GetLabel()) == libelle)
                return static_cast<tactile::Controle*>(enfant)->agir();
            else
                toucher(*enfant, libelle);
    }
    /// What is done in a dialog before its picture is taken; then it closes.
    void prendre_la_modale(
        const char* nom, const std::function<void()>& ouvrir, const std::function<void(wxDialog&)>& avant = [](wxDialog&) {}) {
        // The handler has to be in place before ouvrir is called, because ShowModal returns only
        // once EndModal has been called from inside it.
        dans_la_modale([&](wxDialog& fenetre) {
            avant(fenetre);
            prendre(nom, fenetre);
            fenetre.EndModal(wxID_CANCEL);
        });
        ouvrir();
    }

    const ActeLibre acte_;  // the shop is there, whoever looks at it
    BaseDeTest base_{Moteur::SQLITE, BaseDeTest::SOCIETE};
    // Members are built in the order they are declared, so this reference must stay below base_.
    // acte_ comes first and is therefore destroyed last, after the base.
    DatabaseWorker& db = *base_;
    const std::filesystem::path dossier_;
    std::int64_t caisse_ = 0;
};

}  // namespace

TEST_F(Manuel, une_journee_a_la_caisse) {
    const Montants montants(db);
    // Gives back an action to run later on a dialog: it types the amount on the first numeric pad
    // found there.
    const auto frapper = [](const char* montant) {
        return [montant](wxDialog& fenetre) { premier<PaveNumerique>(fenetre)->frapper(montant); };
    };
    prendre_la_modale(
        "caisse-ouvrir", [&] { OuvertureCaisseDialog(nullptr, db, caissiers::caisses(db), montants).ShowModal(); },
        frapper("20000"));

    // The dialog above was cancelled, so the session is opened here, with the same 20,000 that the
    // picture shows.
    const Row session = poste_de_vente::ouvrir(db, caisse_, {.fond = 20'000});
    auto* magasin = new PointDeVenteFrame(nullptr, db, {caissiers::caisses(db).front(), session, "admin"}, {});
    montrer(*magasin);
    magasin->SetClientSize(1024, 730);
    laisser_faire();
    // The basket comes to 18,500 + 2 × 1,500 + 900 + 500 = 22,900, the amount handed to the
    // payment dialog below. Change one and the other must follow.
    for (const char* code : {"RIZ25", "HUILE", "HUILE", "SUCRE", "SAVON"}) magasin->scanner(code);
    prendre("caisse-vendre", *magasin);
    prendre_la_modale(
        "caisse-deux-paiements", [&] { EncaissementDialog(magasin, db, 22'900, montants).ShowModal(); },
        [&](wxDialog& fenetre) {
            // The first 10,000 must be added before the second means is touched, so that the
            // picture shows a payment in two parts, with 12,900 left for the other.
            frapper("10000")(fenetre);
            presser(fenetre, "Ajouter ce montant");
            toucher(fenetre, "Airtel Money");
        });
    // The basket on screen was never paid, so a real ticket is recorded: 21,500 of goods for
    // 25,000 in cash. With the float, the drawer should hold 41,500; the 41,000 typed next shows a
    // count that is 500 short.
    tickets_service::encaisser(
        db, {.session_id = session.entier("id"), .lignes = {{"RIZ25", 1}, {"HUILE", 2}}, .paiements = {{"ESP", 25'000}}});
    prendre_la_modale(
        "caisse-compter", [&] { ClotureCaisseDialog(magasin, db, session.entier("id"), montants).ShowModal(); },
        frapper("41000"));
}

TEST_F(Manuel, au_bureau) {
    DocumentEnCours facture(db, "FACTURE_VENTE");
    const Value client = modeles::par_code(db, CLIENTS, "CLI-001")->cle();
    facture.mettre({{"tiers_id", client}, {"tiers_nom", "Restaurant Le Baobab"}, {"statut", "SAISI"}});
    for (const auto& [code, combien] : {std::pair{"RIZ25", 4}, {"HUILE", 12}, {"TOMATE", 24}})
        facture.poser(facture.ligne(code, combien));
    // The dialog opens the invoice by its number, so it is saved first.
    facture.enregistrer();
    const std::string numero = facture.numero();
    // The size is set before the capture, wide enough for the lines; prendre then shrinks the
    // image.
    prendre_la_modale(
        "facture", [&] { PieceDialog(nullptr, db, "FACTURE_VENTE", numero).ShowModal(); },
        [](wxDialog& fenetre) { fenetre.SetClientSize(940, 440); });
    prendre_la_modale("envoyer", [&] { envoyer_document(nullptr, db, numero, CanalEnvoi::WHATSAPP); });
    // The till is given money before the transfer dialog is opened and pictured.
    garnir_la_caisse(db, 350'000);
    prendre_la_modale("transferer", [&] { TransfertDialog(nullptr, db).ShowModal(); });

    // The price list must exist before a price is attached to it. HUILE then costs 1,350 wholesale
    // against 1,500 at the counter.
    creer(TYPES_TARIFS, {{"code", "GROS"}, {"libelle", "Prix de gros"}, {"actif", 1}});
    tarifs_service::definir_prix(db, "GROS", "HUILE", 1350, 1350);
    prendre_la_modale(
        "tarifs", [&] { ArticleDialog(nullptr, db, modeles::par_code(db, ARTICLES, "HUILE")->cle()).montrer(); },
        [](wxDialog&) {
            // Ctrl+Tab is pressed twice, which moves two pages on from the one the dialog opens
            // on.
            for (int page = 1; page < 3; ++page) taper(WXK_TAB, wxMOD_CONTROL);
        });
}

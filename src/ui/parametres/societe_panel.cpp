// The tab where a company says who she is: what every printed document bears.

#include "ui/navigation/ecrans.h"
#include "ui/outils/defilement.h"
#include "ui/outils/onglets.h"
#include "ui/parametres/choix_fichiers.h"
#include "ui/parametres/onglet_reglages.h"
#include "ui/parametres/vente_negative.h"

namespace {

// Two pages under one tab bar, with a single Saisies for both. The first is built at once;
// completer builds the second when the event loop is next free, or sooner if the user switches
// tabs or saves. The fields of the second page don't exist until then.
class SocietePanel : public OngletReglages {
public:
    SocietePanel(wxWindow* parent, DatabaseWorker& db) : OngletReglages(parent, db, "parametres_societe") {
        auto* corps = new ui::Panel(this);
        barre_ = new ui::TabBar(corps, {"Identité & coordonnées", "Devise & Documents"});
        livre_ = new ui::Simplebook(corps, wxID_ANY);
        barre_->on_change([this](int i) {
            // The page must exist before it is selected, and a quick click can come before the
            // deferred call.
            completer();
            livre_->ChangeSelection(i);
        });
        garnir([this](MiseEnPage& page) { identite(page); });
        // Runs once control is back in the event loop, so that opening the tab does not wait for
        // the second page.
        CallAfter([this] { completer(); });
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(barre_, 0, wxEXPAND);
        pile->Add(livre_, 1, wxEXPAND);
        corps->SetSizer(pile);
        finir(corps);
    }

private:
    // Makes a scrolling page, lets `remplir` put fields in it and adds it to the book. FitInside
    // comes last because it works out the scrolling area from the finished sizer. The MiseEnPage
    // is local: `remplir` must not keep it.
    template <typename Remplir>
    void garnir(Remplir remplir) {
        auto* zone = ecran::page_defilante(livre_);
        livre_->AddPage(zone, wxString());
        auto *marge = new wxBoxSizer(wxVERTICAL), *pile = new wxBoxSizer(wxVERTICAL);
        MiseEnPage page(zone, pile, saisies_);
        remplir(page);
        marge->Add(pile, 1, wxEXPAND | wxALL, FromDIP(12));
        zone->SetSizer(marge);
        zone->FitInside();
    }

    /// The page behind the first one, which does not wait for it.
    void completer() {
        // Makes repeated calls harmless, whichever of the callers comes first.
        if (livre_->GetPageCount() > 1) return;
        garnir([this](MiseEnPage& page) { devise(page); });
        defilement::replier_page(livre_->GetPage(1));
    }

    void identite(MiseEnPage& page) {
        auto colonnes = page.colonnes();
        MiseEnPage &gauche = colonnes[0], &droite = colonnes[1];
        gauche.section("Identité");
        gauche.rangee({"raison_sociale"});
        gauche.rangee({"nom_court", "forme_juridique", "capital_social"});
        gauche.rangee({"numero_rccm", "numero_contribuable", "numero_cnss"});
        gauche.section("Adresse");
        gauche.rangee({"adresse_ligne1", "adresse_ligne2"});
        gauche.rangee({"pays", "ville", "code_postal"});
        droite.section("Contact");
        droite.rangee({"telephone1", "telephone2"});
        droite.rangee({"fax", "email"});
        droite.rangee({"site_web"});
        droite.section("Logo");
        poser_logo(droite, saisies_);
    }

    void devise(MiseEnPage& page) {
        page.section("Devise et formats");
        page.rangee({"devise_code", "devise_libelle", "devise_symbole"});
        page.rangee({"nb_decimales_montant", "nb_decimales_quantite", "exercice_debut_mois"});
        page.section("Mentions imprimées sur les documents");
        page.rangee({"pied_facture_texte", "conditions_vente"});
        page.rangee({"autoriser_vente_negative"});
        page.section("Photos et documents des articles");
        poser_dossier_fichiers(page, saisies_);
    }

    bool confirmer() override {
        // The fields for the folder of files are on the second page, and the next steps need them.
        completer();
        // Noted while the old setting is still stored; enregistre compares it with what is stored
        // afterwards.
        negative_avant_ = vente_negative_permise(db_);
        return suivre_dossier_fichiers(this, db_, saisies_);
    }

    void enregistre() override { suivre_vente_negative(this, db_, negative_avant_); }

    void montrer(wxWindow* champ) override {
        // A refused field may be on the hidden page. ChangeSelection sends no event, so the bar is
        // told separately.
        for (std::size_t i = 0; i < livre_->GetPageCount(); ++i)
            if (livre_->GetPage(i)->IsDescendant(champ)) {
                livre_->ChangeSelection(i);
                barre_->set_active(static_cast<int>(i));
            }
    }

    bool negative_avant_ = false;
    ui::TabBar* barre_;
    ui::Simplebook* livre_;
};

}  // namespace

static const ecrans::Onglet ONGLET("Société", fabrique<SocietePanel>);

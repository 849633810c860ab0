#pragma once
// The record sheet of an article. Its family proposes codes, units, accounts and taxes; files are stored as soon as they are
// chosen, all the rest with the record.

#include "services/tarification/tarifs_service.h"
#include "services/tarification/taxes_service.h"
#include "ui/articles/composition_article.h"
#include "ui/outils/fiche_dialog.h"
#include "ui/outils/lecture.h"

class EmplacementImage;
class GrilleTarifs;
class GrilleTaxes;
class OngletDocumentsArticle;

class ArticleDialog : public FicheDialog {
public:
    /// `abonnement` proposes the families of subscriptions, and no others.
    ArticleDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {}, bool abonnement = false);

protected:
    std::string titre() const override;
    void initialiser(Row& valeurs) override;
    std::vector<modeles::Choix> choix(const ChampDef& def) const override;
    wxWindow* creer_widget(const ChampDef& def, wxWindow* parent) override;
    /// Of a stored article, the grids of prices and taxes are made when they are looked at.
    bool attend_sa_page(const ChampDef& def) const override;
    wxWindow* creer_page(std::string_view cle, wxWindow* parent) override;
    wxWindow* creer_bouton() override;
    void page_garnie(std::string_view titre) override;
    void fiche_changee() override;
    bool parts_modifiees() const override;
    bool confirmer_enregistrement(const Row& saisies) override;
    Row corrections() const override;
    void ecrire_parts(BaseModel& article) override;
    bool ecrire(BaseModel& article, const std::vector<std::string>& colonnes) override;

private:
    std::string code() const { return fiche().texte("code"); }
    // As the fields hold them.
    std::string famille();
    bool est_compose();

    wxWindow* creer_bande_composee(wxWindow* parent);
    wxWindow* creer_page_taxes(wxWindow* parent);
    void choisir_photo();
    void montrer_photo();

    /// Why a first stock can't come in with the article; empty when it can.
    std::string refus_stock_initial();
    bool achete_depuis_longtemps();
    /// True for what can't be sold without a stock, in a company that is still entering what stood on its shelves.
    bool attend_son_stock();
    bool attend_son_cout();
    void montrer_tarifs();
    void montrer_taxes();
    /// The price category in force takes the first price in its own terms, with taxes or without.
    void suivre_tarif();
    std::vector<taxes_service::Taxe> taxes_de_vente();
    double coefficient_ttc();
    /// The price of the record, which is kept without taxes.
    double prix_ht();
    /// Under each price before tax, what the client pays.
    void dire_les_prix();
    /// Which taxes the client pays, where none is ticked.
    void dire_les_taxes();
    void suivre_famille();
    void prendre_taxes(const std::string& famille);
    void proposer_codes(const std::string& famille);
    void generer_code_barre();
    /// An article of a subscription has no stock and no composition.
    void suivre_abonnement();
    void figer(std::string_view colonne, bool fige);
    void suivre_stock();
    void suivre_unites();
    /// With what the user has just changed, or with a record as it is stored.
    void suivre_lots(bool saisi = false);
    bool peut_quitter_les_lots();

    void changer_type();
    void basculer_compose();
    void montrer_composition();
    /// A page of a key is read again once it is on the screen.
    void suivre_page(wxWindow* page, std::function<void()> lire);

    const bool abonnement_;
    bool famille_abonnement_ = false;
    std::optional<tarifs_service::Tarif> tarif_;  // in force, for the fields as they are
    std::optional<double> prix_fiche_;            // to be saved, when it changed
    std::string explication_taxes_;
    std::string reference_proposee_, code_barre_propose_, autre_type_ = "BIEN";
    Composition composition_;
    ui::Lecture verrou_;  // of the composition

    EmplacementImage* photo_ = nullptr;
    GrilleTarifs* tarifs_ = nullptr;
    GrilleTaxes* taxes_ = nullptr;
    ui::StaticText *info_taxes_ = nullptr, *resume_ = nullptr;
    ui::ToggleButton* compose_ = nullptr;
    ui::Button* voir_composition_ = nullptr;
    PageComposition* page_composition_ = nullptr;
    OngletDocumentsArticle* documents_ = nullptr;
    bool page_stock_ = false;     // its fields are made
    Value unite_vente_;           // as it was before it changed
    bool sans_prix_dit_ = false;  // the user knows that it would sell for nothing
    bool sans_stock_dit_;
    bool sans_cout_dit_ = false;
    struct PageLue {
        wxWindow* page;
        std::function<void()> lire;
        bool a_jour = false;
    };
    std::vector<std::unique_ptr<PageLue>> pages_;
};

#pragma once
// The entry of a physical count: the articles of a depot, their stock as it is believed to be, and what was found. Lines stay in
// memory until the whole count is saved. Nobody else counts the depot meanwhile.

#include "ui/outils/rafale.h"
#include "ui/outils/verrou_piece.h"
#include "ui/outils/widgets.h"
#include "ui/stock/inventaire_lignes.h"

#include <unordered_map>

class SaisieInventaireDialog : public ui::Dialog {
public:
    SaisieInventaireDialog(wxWindow* parent, DatabaseWorker& db, const std::string& depot_code);

    /// wxID_OK once the count is saved; wxID_CANCEL too when another station counts the depot, which the user was told.
    int ShowModal() override;
    const std::string& numero() const { return numero_; }

private:
    wxSizer* construire_filtres(wxWindow* parent);
    wxWindow* construire_bande(wxWindow* parent);
    std::string libelle_depot() const;
    std::string reserver(const std::string& depot_code);

    std::vector<inventaire_service::Article> lire_depot();
    void charger_depot();
    void changer_depot();
    void montrer_lignes();
    void nommer();

    // The band
    void chercher_reference();
    void compter_colis(const inventaire_service::Article::Colis& colis);
    void parcourir(const std::string& texte);
    void compter_ses_lots(const std::string& article_code);
    void prendre(const inventaire_service::Article& article);
    void reprendre(const std::string& article_code);
    void remplir_bande(LigneInventaire ligne);
    void vider_bande();
    void totaliser();
    bool valider_ligne();
    void sur_touche(wxKeyEvent& e);
    bool suivre_scan(ui::TextCtrl* champ, const std::string& code);
    std::optional<double> lire_texte(const ui::TextCtrl* champ) const;
    std::optional<double> lire(ui::TextCtrl* champ, double charge, const std::string& texte_charge);

    bool tenir_le_depot();
    void garder_les_comptages_des_autres();
    void enregistrer();
    void fermer();
    std::size_t nb_modifiees() const;
    bool bande_entamee() const;
    bool quitter_ligne();

    DatabaseWorker& db_;
    std::string depot_code_, numero_;
    std::vector<modeles::Choix> depots_, familles_;
    std::vector<LigneInventaire> lignes_;
    std::unordered_map<std::string, std::size_t> places_;  // of each article in `lignes_`
    std::optional<LigneInventaire> en_cours_;              // in the band, as it was loaded
    std::string quantite_chargee_, cout_charge_;           // its fields as they were filled
    bool colis_compte_ = false;                            // the band holds what scanned cartons add up to
    bool remplit_ = false;
    bool lots_comptes_ = false;  // the stock has changed, whatever becomes of the lines
    bool repris_ = false;        // somebody else may have counted while the server was out of reach
    ScanEgare scan_;

    wxStaticText* titre_ = nullptr;
    ui::StaticText *apercu_numero_ = nullptr, *compte_ = nullptr, *etat_ = nullptr;
    ui::Choice *depot_ = nullptr, *famille_ = nullptr;
    ui::TextCtrl *reference_ = nullptr, *designation_ = nullptr, *stock_ = nullptr, *quantite_ = nullptr, *cout_ = nullptr,
                 *total_ = nullptr;
    InventaireLignes* liste_ = nullptr;
    VerrouPiece verrou_{this};
};

/// Asks which depot, then opens its count. True when one was saved.
bool saisir_inventaire(wxWindow* parent, DatabaseWorker& db);

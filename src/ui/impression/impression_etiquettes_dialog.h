#pragma once
// Barcode labels: of which articles, on which paper, with which texts.

#include "impression/etiquettes_articles.h"
#include "ui/outils/formulaire.h"

class ChampArticle;
class DatabaseWorker;
class SearchableComboBox;

class ImpressionEtiquettesDialog : public ui::Dialog {
public:
    /// `article` is proposed.
    ImpressionEtiquettesDialog(wxWindow* parent, DatabaseWorker& db, const std::string& article = {});

private:
    struct Ligne {
        std::array<ui::Choice*, 3> sources;
        std::array<ui::TextCtrl*, 3> valeurs;
        ui::Choice* police;
        ui::SpinCtrl* taille;
        ui::CheckBox *gras, *italique;
    };

    void creer_portee(wxSizer* pile);
    void creer_format(wxSizer* pile);
    wxWindow* creer_textes();
    Ligne creer_ligne(wxWindow* parent, wxSizer* pile, std::string_view titre, std::array<int, 3> sources);
    void detailler();
    void adapter();

    /// Nothing when the user still has to say which.
    std::optional<PorteeEtiquettes> portee();
    OptionsEtiquettes options(bool complete) const;
    /// Says what is missing, and gives the keyboard to it.
    void faire_choisir();
    bool generer_codes(const PorteeEtiquettes& choix);
    void imprimer(bool complete);

    DatabaseWorker& db_;
    ui::Panel* corps_;
    std::array<ui::RadioButton*, 3> portees_;
    ChampArticle* article_;
    wxWindow *choix_article_, *choix_famille_, *papier_, *textes_;
    SearchableComboBox* famille_;
    std::vector<std::string> familles_;  // their codes
    ui::SpinCtrl *exemplaires_, *par_feuille_;
    ui::Choice *imprimante_, *format_, *position_;
    ui::SpinCtrlDouble *largeur_, *hauteur_;
    ui::CheckBox* afficher_code_;
    std::array<Ligne, 3> lignes_;
    ui::Button* detailler_;
};

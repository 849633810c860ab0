#pragma once
// The pay items of a country, set at once: what a set says of itself, what it would change here, and which of it to take.

#include "services/paie/paie_pays_service.h"
#include "ui/outils/widgets.h"

class ParametragePaysDialog : public ui::Dialog {
public:
    ParametragePaysDialog(wxWindow* parent, DatabaseWorker& db);

    /// Whether pay items may have changed.
    bool applique() const { return applique_; }

private:
    bool ouvrir(const std::filesystem::path& chemin);
    void montrer();
    void choisir_fichier();
    void appliquer();
    void completer_listes(const std::vector<std::string>& codes);
    void exporter();

    DatabaseWorker& db_;
    const std::vector<paie_pays_service::JeuLivre> livres_;
    std::optional<paie_pays_service::Jeu> jeu_;
    std::vector<paie_pays_service::Ecart> ecarts_;
    bool applique_ = false;
    ui::Choice* choix_;
    ui::TextCtrl* notice_;
    ui::CheckListBox* liste_;
    ui::Button* appliquer_;
};

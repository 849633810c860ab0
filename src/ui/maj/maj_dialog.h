#pragma once
// Offers one update, and carries it through: download, installation, restart.

#include "services/maj/maj_programmes.h"
#include "ui/outils/widgets.h"

#include <thread>

class DatabaseWorker;
class wxGauge;

/// Its modal run gives wxID_OK once the new version is installed, or REDEMARRER when the user wants it at once; else
/// wxID_CANCEL. It stays open while it works.
class MajDialog : public ui::Dialog {
public:
    static constexpr int REDEMARRER = wxID_HIGHEST + 1;

    /// `db` may be null: its other stations are counted, since the new version will bring the base up to date for all.
    MajDialog(wxWindow* parent, MiseAJour maj, DatabaseWorker* db, std::optional<std::filesystem::path> exe = maj::executable());

private:
    void agir();
    void renoncer();
    void travailler(const std::stop_token& arret);
    void finir(const std::string& echec);
    void dire(const std::string& texte, const wxColour& couleur = ui::C::TEXT);

    const MiseAJour maj_;
    const std::optional<std::filesystem::path> exe_;
    bool installee_ = false, en_cours_ = false;
    ui::StaticText* statut_;
    wxGauge* jauge_;
    ui::Button *plus_tard_, *action_;
    std::jthread fil_;  // the last member: it ends before what it uses
};

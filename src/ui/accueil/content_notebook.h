#pragma once
// The tabs of the main window. A screen is made when it is first opened, and lives as long as its tab. Module and rights
// are checked at that moment; refusals are shown.

#include "db/database_worker.h"
#include "ui/outils/onglets_mobiles.h"

#include <functional>

class ContentNotebook : public ui::Panel {
public:
    explicit ContentNotebook(wxWindow* parent);

    /// Closes every tab at once, the dashboard too, and goes on with another base, or none.
    void changer_base(DatabaseWorker* db);
    /// What stands there while no base is open, made as its child once it is needed.
    void set_fond(std::function<wxWindow*()> creer);

    /// Opens a screen, or brings its tab forward.
    void open_panel(std::string_view panel_id);
    /// Brings the next tab forward, or with -1 the one before.
    void tourner(int pas);
    /// Reads the data of an open screen again; nothing when it is not open.
    void refresh_panel(std::string_view panel_id);
    void refresh_current();

    // The dashboard stays, wherever it was dragged.
    bool peut_fermer() const;
    void close_current();
    void close_all_except_dashboard();
    void fermer_panels(const std::function<bool(std::string_view panel_id)>& lesquels);

    /// Null and empty while no tab is open.
    wxWindow* get_current_panel() const { return courant_ < 0 ? nullptr : onglets_[courant_].ecran; }
    std::string get_current_id() const { return courant_ < 0 ? "" : onglets_[courant_].id; }
    std::string get_current_title() const { return courant_ < 0 ? "" : onglets_[courant_].titre; }
    /// Null when it is not open.
    wxWindow* get_panel(std::string_view panel_id) const;

    /// Called each time another screen is in front, or none.
    void on_change(ui::Action rappel) { rappels_.push_back(std::move(rappel)); }

private:
    struct Onglet {
        std::string id, titre;
        wxWindow* ecran;
    };
    int place(std::string_view panel_id) const;
    Onglet creer(std::string_view panel_id);
    void montrer(int i, bool neuf = false);
    void fermer(const std::function<bool(const Onglet&)>& lesquels);

    DatabaseWorker* db_ = nullptr;
    std::vector<Onglet> onglets_;  // as they stand on screen
    int courant_ = -1;
    ui::OngletsMobiles* bandeau_;
    wxSizer* pages_;
    std::function<wxWindow*()> creer_fond_;
    wxWindow* fond_ = nullptr;
    std::vector<ui::Action> rappels_;
};

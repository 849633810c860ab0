#pragma once
// Short notices that float in the bottom right corner of a window, the newest lowest, above the buttons of every window.
// They leave by themselves, wait while the mouse is over them, and never take the keyboard. While a dialog is open they wait
// too: they would lie over what is typed there.

#include "ui/outils/application.h"
#include "ui/outils/widgets.h"

#include <string>
#include <string_view>

namespace ui {

class Toast;

struct OptionsToast {
    vn_theme::Etat etat = vn_theme::Etat::INFO;
    int duree_ms = 9000;      // at least 1500
    std::string action = {};  // in French: a link that closes the notice and runs `sur_action`
    Action sur_action = {};
    bool urgent = false;     // shown over dialogs, and answers there
    std::string sujet = {};  // notices of one subject share a window, a line each
};

/// Without a parent it belongs to the main screen.
Toast* show_toast(wxWindow* parent, std::string_view message, OptionsToast options = {});

/// Closes every notice; the main window calls it when it closes.
void close_all();

class Toast : public Frame {
public:
    Toast(wxWindow* parent, std::string_view message, OptionsToast options);
    ~Toast() override;

    /// Another line of its subject.
    void ajouter(std::string_view message, const std::string& action, Action sur_action);

    /// Fades out where it stands, while those above it come down. A second call does nothing.
    void close();

private:
    friend Toast* show_toast(wxWindow* parent, std::string_view message, OptionsToast options);
    static void empiler();
    void compter();
    void fondre();
    void montrer_opacite();

    bool attend() const;

    /// A link under or beside a line: once followed it goes, and the notice with its last one.
    Button* lien(const std::string& action, Action sur_action);

    const bool urgent_;
    const std::string sujet_;
    Panel* corps_;
    wxSizer* lignes_;
    int liens_ = 0;
    int reste_ms_;
    int opacite_ = 0;
    bool ferme_ = false;
    TimerDAffichage compte_, fondu_;
};

}  // namespace ui

#pragma once
// A date field: typed as people write dates, or picked in a calendar. The same on every desktop and in every
// language, where the toolkit's own follows the system.

#include "base/dates.h"
#include "ui/outils/i18n_wx.h"

#include <wx/panel.h>
#include <wx/weakref.h>
#include <optional>
#include <string>

namespace ui {

class Button;
class PopupCalendrier;
class TextCtrl;

/// Up and Down change the day, Page Up and Page Down the month, F4 opens the calendar. Sends wxEVT_DATE_CHANGED when
/// the user has given another date.
class DatePicker : public Traduit<wxPanel> {
public:
    explicit DatePicker(wxWindow* parent, bool peut_etre_vide = false);

    /// `YYYY-MM-DD`, empty without a date.
    std::string valeur() const;
    void mettre(std::string_view date);
    void mark_error(bool erreur);
    /// It asks for the end of a shelf life: a month alone is its last day.
    void comprendre_un_mois() { mois_ = true; }

private:
    std::optional<Date> lue() const;
    /// As the user does: tells the handlers when the date is another one.
    void choisir(const std::string& date);
    void lire_saisie();
    void sur_touche(wxKeyEvent& e);
    void ouvrir();

    TextCtrl* champ_;
    Button* bouton_;
    wxWeakRef<PopupCalendrier> popup_;
    std::string date_;
    bool peut_etre_vide_, mois_ = false;
};

}  // namespace ui

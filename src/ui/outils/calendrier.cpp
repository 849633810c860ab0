/*
 * Lets a date be typed in a field or picked in a month drawn by hand in a popup. Typing, keys and
 * calendar all end in choisir, which stores the date through mettre and sends wxEVT_DATE_CHANGED
 * only when date_ has changed; mettre called directly stays silent. Opening first settles what was
 * typed, then builds a new popup, which hands its pick back through a callback. Inside the popup,
 * painting and clicking use the same rectangles, so what is drawn is what answers the mouse.
 */
#include "ui/outils/calendrier.h"

#include "base/textes.h"
#include "ui/outils/clavier.h"
#include "ui/outils/ecran.h"
#include "ui/outils/toast.h"
#include "ui/outils/widgets.h"
#include "utils/langues.h"
#include "utils/mois.h"
#include "utils/sens_lecture.h"

#include <wx/dateevt.h>
#include <wx/popupwin.h>

namespace ui {

/// The month under the field. The field keeps the keyboard: this one only takes the mouse.
class PopupCalendrier : public ui::AEchelle<wxPopupTransientWindow> {
public:
    PopupCalendrier(wxWindow* parent, const std::string& date, std::function<void(const std::string&)> choisir)
        : AEchelle(parent, wxBORDER_NONE),
          miroir_(parent->GetLayoutDirection() == wxLayout_RightToLeft),
          choisir_(std::move(choisir)) {
        // Runs before dessin_ exists, which is why montrer tests it before asking for a redraw.
        montrer(date);
        dessin_ = new wxPanel(this, wxID_ANY, wxDefaultPosition, FromDIP(wxSize(LARGEUR, HAUTEUR)));
        // What is drawn and what is pointed at are counted from the left; `zone` turns them around.
        dessin_->SetLayoutDirection(wxLayout_LeftToRight);
        vn_theme::a_peindre(dessin_, [this](vn_theme::Contexte& p) { peindre(*p.gc); }, vn_theme::SURFACE);
        dessin_->Bind(wxEVT_LEFT_UP, [this](wxMouseEvent& e) { cliquer(e.GetPosition()); });
        dessin_->Bind(wxEVT_MOTION, [this](wxMouseEvent& e) { survoler(e.GetPosition()); });
        dessin_->Bind(wxEVT_LEAVE_WINDOW, [this](wxMouseEvent&) { survoler({-1, -1}); });
        dessin_->Bind(wxEVT_MOUSEWHEEL, [this](wxMouseEvent& e) { tourner(e.GetWheelRotation() > 0 ? -1 : 1); });
        SetClientSize(dessin_->GetSize());
    }

    /// Follows the date that the field holds.
    void montrer(const std::string& date) {
        // An empty or unreadable date leaves no day chosen, and the calendar then opens on the
        // current month.
        choisie_ = Date::lire(date);
        const Date d = choisie_.value_or(Date::aujourdhui());
        mois_ = {d.annee, d.mois, 1};
        if (dessin_) dessin_->Refresh();
    }

private:
    static constexpr int COTE = 34, MARGE_H = 10, ENTETE = 44, JOURS = 22, LIGNE = 30, PIED = 38;
    // At 100 % this gives 7 * 34 + 20 = 258 wide and 44 + 22 + 180 + 38 = 284 high. Six rows are
    // kept for every month, so the popup has one size.
    static constexpr int LARGEUR = 7 * COTE + 2 * MARGE_H, HAUTEUR = ENTETE + JOURS + 6 * LIGNE + PIED;

    /// `debut` is counted from the side where one begins to read.
    wxRect2DDouble zone(double debut, double y, double largeur, double hauteur) const {
        // Read from the right, a column that begins at 10 and is 34 wide lands at 258 - 10 - 34 =
        // 214.
        return {miroir_ ? FromDIP(LARGEUR) - debut - largeur : debut, y, largeur, hauteur};
    }
    wxRect2DDouble case_du(const Date& jour) const {
        // Days since the first Monday shown: rank 9 is column 2 of row 1, so its square starts at
        // 10 + 68 + 2 = 80 across and 66 + 30 + 1 = 97 down. Callers pass ranks 0 to 41; a day
        // before premier() would give negative ones.
        const int rang = jour - premier();
        return zone(FromDIP(MARGE_H + rang % 7 * COTE) + 2.0, FromDIP(ENTETE + JOURS + rang / 7 * LIGNE) + 1.0,
                    FromDIP(COTE) - 4.0, FromDIP(LIGNE) - 2.0);
    }
    /// The Monday of the first row.
    Date premier() const { return mois_.plus_jours(1 - mois_.jour_semaine()); }

    void peindre(wxGraphicsContext& gc) {
        const double l = FromDIP(LARGEUR), h = FromDIP(HAUTEUR);
        gc.SetPen(wxPen(C::TEXT3));
        gc.SetBrush(*wxTRANSPARENT_BRUSH);
        gc.DrawRectangle(0, 0, l - 1, h - 1);

        vn_theme::centrer(gc, libelle_mois(mois_.annee, mois_.mois), {0, 0, l, double(FromDIP(ENTETE))}, bold(11), C::TEXT);
        for (const bool avant : {true, false}) {
            // This local hides the method of the same name; fleche has already turned it around
            // for right-to-left reading.
            const wxRect2DDouble zone = fleche(avant);
            const std::string signe = avant ? "‹" : "›";
            if (zone.Contains(souris_)) vn_theme::rounded(gc, zone.m_x, zone.m_y, zone.m_width, zone.m_height, 8, C::BG_STRONG);
            vn_theme::centrer(gc, miroir_ ? sens_lecture::retourner(signe) : signe, zone, bold(14), C::TEXT2);
        }
        const char* const JOURS_FR[] = {a_traduire("Lu"), a_traduire("Ma"), a_traduire("Me"), a_traduire("Je"),
                                        a_traduire("Ve"), a_traduire("Sa"), a_traduire("Di")};
        for (int i = 0; i < 7; ++i)
            vn_theme::centrer(gc, tr(JOURS_FR[i]),
                              zone(FromDIP(MARGE_H + i * COTE), FromDIP(ENTETE), FromDIP(COTE), FromDIP(JOURS)), bold(8),
                              C::TEXT2);

        const Date aujourdhui = Date::aujourdhui();
        // 42 squares hold any month: when the 1st is a Sunday six days come before it, and 6 + 31
        // = 37.
        for (int i = 0; i < 42; ++i) {
            const Date jour = premier().plus_jours(i);
            const wxRect2DDouble zone = case_du(jour);
            // An empty choisie_ equals no day, so nothing is highlighted while the field has no
            // date.
            const bool choisi = choisie_ == jour, dedans = jour.mois == mois_.mois;
            if (choisi || zone.Contains(souris_))
                vn_theme::rounded(gc, zone.m_x, zone.m_y, zone.m_width, zone.m_height, 8, choisi ? C::ACCENT : C::BG_STRONG);
            vn_theme::centrer(gc, std::to_string(jour.jour), zone,
                              font(10, choisi || jour == aujourdhui ? Poids::BLACK : Poids::SEMIBOLD),
                              choisi               ? C::WHITE
                              : jour == aujourdhui ? C::ACCENT
                              : dedans             ? C::TEXT
                                                   : C::ICON_MUTED);
        }
        const wxRect2DDouble pied = zone_aujourdhui();
        if (pied.Contains(souris_)) vn_theme::rounded(gc, pied.m_x, pied.m_y, pied.m_width, pied.m_height, 8, C::BG);
        vn_theme::centrer(gc, tr("Aujourd'hui"), pied, bold(9), C::ACCENT);
    }

    wxRect2DDouble fleche(bool avant) const {
        const double cote = FromDIP(28), marge = FromDIP(MARGE_H);
        return zone(avant ? marge : FromDIP(LARGEUR) - marge - cote, FromDIP(ENTETE - 28) / 2.0, cote, cote);
    }
    // Needs no mirroring: it spans the seven columns, with the same margin of 10 on both sides.
    wxRect2DDouble zone_aujourdhui() const {
        return {double(FromDIP(MARGE_H)), double(FromDIP(HAUTEUR - PIED + 3)), double(FromDIP(7 * COTE)), double(FromDIP(28))};
    }

    void survoler(wxPoint ou) {
        souris_ = ou;
        dessin_->Refresh();
    }
    void tourner(int sens) {
        // mois_ is always a first of the month, so a step never starts from a day that the next
        // month lacks.
        mois_ = mois_.plus_mois(sens);
        dessin_->Refresh();
    }
    // The arrows turn the month and leave the popup open; a day, or today in the footer, closes it
    // and is passed on. The thin gaps between the squares belong to no day, and a click there does
    // nothing.
    void cliquer(wxPoint ou) {
        if (fleche(true).Contains(ou)) return tourner(-1);
        if (fleche(false).Contains(ou)) return tourner(1);
        std::optional<Date> jour;
        if (zone_aujourdhui().Contains(ou)) jour = Date::aujourdhui();
        for (int i = 0; i < 42 && !jour; ++i)
            if (const Date d = premier().plus_jours(i); case_du(d).Contains(ou)) jour = d;
        if (!jour) return;
        // Closed before the callback, so that the handlers of the date change don't run with the
        // calendar still up.
        DismissAndNotify();
        choisir_(jour->texte());
    }

    const bool miroir_;
    std::function<void(const std::string&)> choisir_;
    wxPanel* dessin_ = nullptr;
    std::optional<Date> choisie_;
    Date mois_;
    // In the coordinates of dessin_; -1, -1 is outside every zone and means that the mouse is
    // elsewhere.
    wxPoint2DDouble souris_{-1, -1};
};

DatePicker::DatePicker(wxWindow* parent, bool peut_etre_vide) : Traduit(parent), peut_etre_vide_(peut_etre_vide) {
    champ_ = new TextCtrl(this, a_traduire("jj/mm/aaaa"));
    champ_->SetMaxLength(10);
    champ_->SetMinSize({champ_->GetTextExtent(L"00/00/0000").x + FromDIP(28), -1});
    bouton_ = new Button(this, "Calendrier", {.action = [this] { ouvrir(); }, .icone = "calendar"});
    // Tab passes over the button: from the keyboard, F4 or Alt+Down opens the calendar.
    bouton_->DisableFocusFromKeyboard();
    accoler(champ_, bouton_);
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(champ_, 1, wxEXPAND);
    sizer->Add(bouton_, 0, wxEXPAND);
    SetSizerAndFit(sizer);

    // The popup leaves the keyboard to the field, so it has to close when the field loses it.
    champ_->Bind(wxEVT_KILL_FOCUS, [this](wxFocusEvent& e) {
        if (popup_ && popup_->IsShown()) popup_->Dismiss();
        e.Skip();
    });
    en_quittant(champ_, [this] { lire_saisie(); });
    champ_->Bind(wxEVT_KEY_DOWN, &DatePicker::sur_touche, this);
    // This comes before the key reaches the field or the dialog around it. Enter settles the typed
    // text first, so a default button finds the new date; Escape on an open calendar closes that
    // alone, since the event goes no further.
    champ_->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        const bool ouvert = popup_ && popup_->IsShown();
        if (e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER) lire_saisie();
        if (ouvert && (e.GetKeyCode() == WXK_ESCAPE || e.GetKeyCode() == WXK_RETURN))
            popup_->Dismiss();
        else
            e.Skip();
    });
    // Through mettre, so no event is sent while the parent is still being built.
    if (!peut_etre_vide) mettre(aujourdhui());
}

std::optional<Date> DatePicker::lue() const {
    return mois_ ? lire_peremption_saisie(champ_->valeur()) : lire_date_saisie(champ_->valeur());
}

std::string DatePicker::valeur() const {
    // A handler may ask before the field has lost the focus.
    const auto tapee = lue();
    // Text that can't be read gives the last good date: "abc" typed over 2024-03-05 still answers
    // "2024-03-05". An empty field answers empty only where that is allowed.
    return tapee ? tapee->texte() : peut_etre_vide_ && champ_->IsEmpty() ? std::string() : date_;
}

void DatePicker::mettre(std::string_view date) {
    const auto lue = Date::lire(date);
    // A field that must hold a date ignores an unreadable one and keeps its own; the other kind is
    // emptied by it.
    if (!lue && !peut_etre_vide_) return;
    date_ = lue ? lue->texte() : std::string();
    champ_->mettre(fmt_date(date_));
    if (popup_) popup_->montrer(date_);
}

void DatePicker::mark_error(bool erreur) {
    champ_->mark_error(erreur);
}

void DatePicker::choisir(const std::string& date) {
    const std::string avant = date_;
    mettre(date);
    // Compared after mettre, which may have refused the date or rewritten it. The field's text has
    // been put back in order by then, even when no event follows.
    if (date_ == avant) return;
    wxDateTime quand;
    // wxDateTime counts months from 0, so March goes in as 2. When the date was cleared, quand
    // stays invalid and tells the handlers so.
    if (const auto d = Date::lire(date_))
        quand.Set(static_cast<wxDateTime::wxDateTime_t>(d->jour), static_cast<wxDateTime::Month>(d->mois - 1), d->annee);
    wxDateEvent evenement(this, quand, wxEVT_DATE_CHANGED);
    ProcessWindowEvent(evenement);
}

void DatePicker::lire_saisie() {
    const std::string tapee(rogner(champ_->valeur()));
    wxWindow* fenetre = wxGetTopLevelParent(this);
    if (!tapee.empty() && !lue() && fenetre->IsShown())  // the date before comes back
        show_toast(fenetre, tr("« {texte} » n'est pas une date.", {{"texte", tapee}}),
                   {.etat = vn_theme::Etat::WARNING, .duree_ms = 4000, .urgent = true});
    choisir(valeur());
}

void DatePicker::sur_touche(wxKeyEvent& e) {
    // Starts from what is typed, even if not yet settled; on an empty field Up gives tomorrow.
    const Date date = Date::lire(valeur()).value_or(Date::aujourdhui());
    switch (e.GetKeyCode()) {
        case WXK_UP: return choisir(date.plus_jours(1).texte());
        case WXK_DOWN: return e.AltDown() ? ouvrir() : choisir(date.plus_jours(-1).texte());
        case WXK_PAGEUP: return choisir(date.plus_mois(1).texte());
        case WXK_PAGEDOWN: return choisir(date.plus_mois(-1).texte());
        case WXK_F4: return ouvrir();
        default: e.Skip();
    }
}

void DatePicker::ouvrir() {
    // Settled first, so that the calendar opens on the date just typed. The focus comes next,
    // before the popup is shown, because the field losing it closes the popup.
    lire_saisie();
    champ_->SetFocus();
    // A dismissed popup is only hidden, so the former one is destroyed here; the weak reference
    // never outlives it.
    if (popup_) popup_->Destroy();
    popup_ = new PopupCalendrier(this, date_, [this](const std::string& date) { choisir(date); });
    garder_clavier(popup_, champ_);
    popup_->Move(ecran::sous_le_champ(this, popup_->GetSize()), wxSIZE_NO_ADJUSTMENTS);
    popup_->Popup();
}

}  // namespace ui

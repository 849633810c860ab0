// The charter's look on Windows, which has no style sheets: buttons, fields and choices are drawn here, with the colours and
// shapes that `assets/interface/gtk.css` gives them elsewhere.
#ifdef __WXMSW__

#include "ui/outils/apparence.h"

#include "ui/outils/modale.h"
#include "ui/outils/textes_wx.h"
#include "ui/outils/theme.h"
#include "utils/sens_lecture.h"

#include <wx/anybutton.h>
#include <wx/checklst.h>
#include <wx/combobox.h>
#include <wx/dcclient.h>
#include <wx/dcmemory.h>
#include <wx/graphics.h>
#include <wx/listctrl.h>
#include <wx/settings.h>
#include <wx/spinctrl.h>
#include <wx/srchctrl.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>
#include <wx/tglbtn.h>
#include <wx/toplevel.h>
// Windows' own, without the names that it takes.
#include <wx/msw/wrapwin.h>

#include <commctrl.h>
#include <uxtheme.h>
#include <unordered_map>

namespace ui {

static constexpr int HAUTEUR = 32, HAUTEUR_TITRES = 30, RAYON = 8;

void habiller(wxTopLevelWindow* fenetre) {
    fenetre->SetFont(font(10));
    // The corner that shows where to pull a dialog stands over its buttons, in grey.
    if (const HWND coin = FindWindowExW(fenetre->GetHWND(), nullptr, L"SCROLLBAR", nullptr))
        SetWindowRgn(coin, CreateRectRgn(0, 0, 0, 0), FALSE);
}

// Native widgets ---------------------------------------------------------------------------------------------

/// Hears what a native widget is told before it does. Windows' own way to do so keeps this in properties of the widget, and looks
/// them up at each message: under Wine that was a fifth of the time that a window takes to open.
struct Ecoute {
    HWND natif;
    WNDPROC suite;
    void* qui;  // whom the answers are for

    /// What the widget itself answers.
    LRESULT laisser(UINT message, WPARAM w, LPARAM l) const { return CallWindowProcW(suite, natif, message, w, l); }
};

/// From now on `repondre` answers for this widget.
template <LRESULT (*repondre)(const Ecoute&, UINT, WPARAM, LPARAM)>
static void ecouter(HWND natif, void* qui) {
    static auto& ecoutes = *new std::unordered_map<HWND, Ecoute>;  // for as long as the program runs
    const WNDPROC entendre = [](HWND ici, UINT message, WPARAM w, LPARAM l) -> LRESULT {
        const Ecoute ecoute = ecoutes.find(ici)->second;
        const LRESULT reponse = repondre(ecoute, message, w, l);
        if (message == WM_NCDESTROY) ecoutes.erase(ici);  // not before: the parts that it ends may still tell it something
        return reponse;
    };
    const auto [place, premiere] = ecoutes.try_emplace(natif, Ecoute{natif, nullptr, qui});
    place->second.qui = qui;
    if (!premiere) return;  // it would be followed by itself, for ever
    place->second.suite = reinterpret_cast<WNDPROC>(GetWindowLongPtrW(natif, GWLP_WNDPROC));
    SetWindowLongPtrW(natif, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(entendre));
}

// Keys -------------------------------------------------------------------------------------------------------

/// The last key that went to a window before its widgets. It is still waiting there while it is being answered.
class DerniereTouche : public wxEventFilter {
public:
    void oublier() {
        MSG attend;
        if (!en_attente(attend)) return;
        reprise_ = true;
        PeekMessageW(&attend, nullptr, WM_KEYFIRST, WM_KEYLAST, PM_REMOVE);
        reprise_ = false;
    }

private:
    /// The message of this key; false when it was taken already.
    bool en_attente(MSG& message) const {
        return PeekMessageW(&message, nullptr, WM_KEYFIRST, WM_KEYLAST, PM_NOREMOVE) && message.wParam == touche_ &&
               static_cast<wxUint32>(message.lParam) == details_;
    }
    int FilterEvent(wxEvent& e) override {
        if (e.GetEventType() != wxEVT_CHAR_HOOK) return Event_Skip;
        auto& touche = static_cast<wxKeyEvent&>(e);
        if (reprise_) {
            touche.DoAllowNextEvent();
            return Event_Processed;
        }
        touche_ = touche.GetRawKeyCode();
        details_ = touche.GetRawKeyFlags();
        // The toolkit dates it like the message before: the first sign of a barcode would stand apart from the others.
        if (MSG message; en_attente(message)) touche.SetTimestamp(static_cast<long>(message.time));
        return Event_Skip;
    }

    WPARAM touche_ = 0;
    wxUint32 details_ = 0;
    bool reprise_ = false;
};
static DerniereTouche* derniere_touche = nullptr;

void installer_apparence() {
    derniere_touche = new DerniereTouche;  // for as long as the program runs
    wxEvtHandler::AddFilter(derniere_touche);
}

void oublier_la_touche() {
    if (derniere_touche) derniere_touche->oublier();
}

static wxColour melanger(const wxColour& a, const wxColour& b, double part) {
    const auto un = [part](int x, int y) { return static_cast<unsigned char>(x + (y - x) * part); };
    return {un(a.Red(), b.Red()), un(a.Green(), b.Green()), un(a.Blue(), b.Blue())};
}

/// What stands around a widget.
static wxColour autour(const wxWindow* widget) {
    for (const wxWindow* w = widget->GetParent(); w; w = w->GetParent())
        if (w->UseBackgroundColour()) return w->GetBackgroundColour();
    return C::SURFACE;
}

struct Teintes {
    wxColour fond, texte, bord;
    int trait = 1;
};

static void tracer(wxGraphicsContext& gc, const wxRect2DDouble& place, double rayon, const Teintes& t) {
    const double trait = t.trait;
    vn_theme::rounded(gc, place.m_x, place.m_y, place.m_width, place.m_height, rayon, t.bord);
    vn_theme::rounded(gc, place.m_x + trait, place.m_y + trait, place.m_width - 2 * trait, place.m_height - 2 * trait,
                      rayon - trait, t.fond);
}

/// What a widget is drawn on before it shows. Texts are as large on it as in its window.
static wxBitmap feuille(const wxWindow* widget, const wxSize& taille) {
    wxBitmap image(std::max(1, taille.x), std::max(1, taille.y));
    image.SetScaleFactor(widget->GetDPIScaleFactor());
    return image;
}
static void poser(const wxMemoryDC& image, const wxSize& taille, HDC ecran) {
    const DWORD sens = SetLayout(ecran, 0);  // where one reads from right to left, it would come out as in a mirror
    BitBlt(ecran, 0, 0, taille.x, taille.y, image.GetHDC(), 0, 0, SRCCOPY);
    SetLayout(ecran, sens);
}

// Buttons ----------------------------------------------------------------------------------------------------

static constexpr const wchar_t* HABIT = L"vernalis.habit";

void habiller(wxAnyButton* bouton, Habit habit) {
    SetPropW(bouton->GetHWND(), HABIT, reinterpret_cast<HANDLE>(static_cast<std::intptr_t>(habit)));
    bouton->SetForegroundColour(C::TEXT);  // from then on it is drawn by `dessiner`
}

static Teintes teintes(Habit habit, bool allume, bool survole, bool enfonce, bool clavier, const wxColour& dehors) {
    const wxColour sur_accent = melanger(dehors, C::ACCENT, enfonce ? .20 : .10);
    const bool nu = habit == Habit::DISCRET || habit == Habit::BARRE;
    if (!allume) return {nu ? dehors : C::BORDER, C::ICON_MUTED, nu ? dehors : C::BORDER};
    Teintes t;
    switch (habit) {
        case Habit::PRIMAIRE:
            t.fond = enfonce ? melanger(C::ACCENT_HOVER, C::TEXT, .35) : survole ? C::ACCENT_HOVER : C::ACCENT;
            t.texte = C::WHITE, t.bord = t.fond;
            break;
        case Habit::DANGER:
            t.fond = melanger(C::DANGER_LIGHT, C::DANGER, enfonce ? .32 : survole ? .18 : 0);
            t.texte = C::DANGER_TEXT, t.bord = clavier ? C::DANGER_TEXT : melanger(C::DANGER_LIGHT, C::DANGER_TEXT, .25);
            break;
        case Habit::DISCRET:
        case Habit::BARRE:
            t.fond = enfonce || (survole && habit == Habit::DISCRET) ? sur_accent : survole ? C::BG : dehors;
            t.texte = habit == Habit::DISCRET ? C::ACCENT : C::TEXT, t.bord = clavier ? C::ACCENT : t.fond;
            break;
        case Habit::SECONDAIRE:
            t.fond = enfonce ? C::SELECTED : survole ? C::BG_STRONG : C::SURFACE;
            t.texte = enfonce ? C::ACCENT_HOVER : C::TEXT;
            t.bord = clavier ? C::ACCENT : melanger(C::SURFACE, C::TEXT, .14);
            break;
    }
    t.trait = clavier && !nu ? 2 : 1;
    return t;
}

bool dessiner(wxAnyButton* bouton, void* demande) {
    const auto& item = *static_cast<const DRAWITEMSTRUCT*>(demande);
    const auto habit = static_cast<Habit>(reinterpret_cast<std::intptr_t>(GetPropW(bouton->GetHWND(), HABIT)));
    const auto* bascule = dynamic_cast<const wxToggleButton*>(bouton);
    const bool enfonce = (SendMessageW(bouton->GetHWND(), BM_GETSTATE, 0, 0) & BST_PUSHED) || (bascule && bascule->GetValue());
    const bool survole = bouton->IsEnabled() && bouton->GetScreenRect().Contains(wxGetMousePosition());
    const bool clavier = bouton->HasFocus();
    const wxColour dehors = autour(bouton);
    const Teintes t = teintes(habit, parait_actif(bouton), survole, enfonce, clavier, dehors);

    const wxSize taille = bouton->GetSize();
    wxBitmap image = feuille(bouton, taille);
    wxMemoryDC dc(image);
    dc.SetBackground(wxBrush(dehors));
    dc.Clear();
    if (std::unique_ptr<wxGraphicsContext> gc{wxGraphicsContext::Create(dc)}) {
        tracer(*gc, {0, 0, 1.0 * taille.x, 1.0 * taille.y}, bouton->FromDIP(RAYON), t);
        if (clavier && habit == Habit::PRIMAIRE)  // the ring lies inside, where its blue shows
            tracer(*gc, {1, 1, taille.x - 2.0, taille.y - 2.0}, bouton->FromDIP(RAYON) - 1, {t.fond, t.texte, C::SURFACE, 2});
    }
    const wxBitmap grise = bouton->GetBitmapDisabled(), icone = bouton->GetBitmap();
    dc.SetFont(bold(bouton->GetFont().GetFractionalPointSize()));
    dc.SetTextForeground(t.texte);
    dc.DrawLabel(bouton->HasFlag(wxBU_NOTEXT) ? wxString() : bouton->GetLabelText(),
                 !parait_actif(bouton) && grise.IsOk() ? grise : icone, wxRect(taille), wxALIGN_CENTER);
    poser(dc, taille, item.hDC);
    return true;
}

wxSize mesurer(const wxAnyButton* bouton) {
    const int cote = bouton->FromDIP(HAUTEUR);
    if (bouton->HasFlag(wxBU_NOTEXT)) return {cote, cote};
    const auto habit = static_cast<Habit>(reinterpret_cast<std::intptr_t>(GetPropW(bouton->GetHWND(), HABIT)));
    const int marge = habit == Habit::DISCRET ? 9 : habit == Habit::BARRE ? 11 : 15;
    wxClientDC dc(const_cast<wxAnyButton*>(bouton));
    dc.SetFont(bold(bouton->GetFont().GetFractionalPointSize()));
    const wxSize texte = dc.GetMultiLineTextExtent(bouton->GetLabelText());
    const int large = texte.x + 2 * bouton->FromDIP(marge);
    return {bouton->HasFlag(wxBU_EXACTFIT) ? large : std::max(large, bouton->FromDIP(85)),
            std::max(cote, texte.y + bouton->FromDIP(14))};
}

// Fields -----------------------------------------------------------------------------------------------------

static bool a_le_clavier(const wxWindow* champ) {
    const wxWindow* tient = wxWindow::FindFocus();
    return tient && (tient == champ || tient->GetParent() == champ);
}

static Teintes teintes(const wxWindow* champ) {
    // Windows paints what is behind a text that is turned off.
    const wxColour fond = parait_actif(champ) ? champ->GetBackgroundColour() : wxSystemSettings::GetColour(wxSYS_COLOUR_BTNFACE);
    if (!parait_actif(champ)) return {fond, C::TEXT2, C::BORDER};
    const bool clavier = a_le_clavier(champ), faux = fond == C::DANGER_LIGHT;
    return {fond, C::TEXT, faux ? C::DANGER : clavier ? C::BORDER_FOCUS : C::TEXT3, clavier ? 2 : 1};
}

static void redessiner(HWND natif) {
    RedrawWindow(natif, nullptr, nullptr, RDW_FRAME | RDW_INVALIDATE | RDW_ALLCHILDREN);
}

/// The frame of a field lies outside of its text, where Windows draws borders and scroll bars.
static void peindre_le_cadre(HWND natif, const wxWindow* champ) {
    RECT dehors, dedans;
    GetWindowRect(natif, &dehors);
    GetClientRect(natif, &dedans);
    MapWindowPoints(natif, nullptr, reinterpret_cast<POINT*>(&dedans), 2);
    OffsetRect(&dedans, -dehors.left, -dehors.top);
    const LONG style = GetWindowLongW(natif, GWL_STYLE);
    if (style & WS_VSCROLL) dedans.right += GetSystemMetrics(SM_CXVSCROLL);
    if (style & WS_HSCROLL) dedans.bottom += GetSystemMetrics(SM_CYHSCROLL);

    const HDC dc = GetWindowDC(natif);
    ExcludeClipRect(dc, dedans.left, dedans.top, dedans.right, dedans.bottom);
    const wxSize taille(dehors.right - dehors.left, dehors.bottom - dehors.top);
    const RECT tout = {0, 0, taille.x, taille.y};
    const HBRUSH fond = CreateSolidBrush(autour(champ).GetPixel());
    FillRect(dc, &tout, fond);
    DeleteObject(fond);
    if (std::unique_ptr<wxGraphicsContext> gc{wxGraphicsContext::CreateFromNativeHDC(dc)})
        tracer(*gc, {0, 0, 1.0 * taille.x, 1.0 * taille.y}, champ->FromDIP(RAYON), teintes(champ));
    ReleaseDC(natif, dc);
}

/// In an Arabic window, amounts, dates and names in our letters keep their order: "1 250 000" would become "000 250 1".
static void lire_comme_son_texte(HWND champ) {
    static constexpr const wchar_t* SENS = L"vernalis.sens";
    static constexpr LONG_PTR DE_DROITE = WS_EX_LAYOUTRTL | WS_EX_RTLREADING;
    const LONG_PTR style = GetWindowLongPtrW(champ, GWL_EXSTYLE);
    if (style & DE_DROITE) SetPropW(champ, SENS, reinterpret_cast<HANDLE>(style & DE_DROITE));
    const auto d_origine = reinterpret_cast<LONG_PTR>(GetPropW(champ, SENS));
    if (!d_origine) return;
    wchar_t texte[256] = L"";
    GetWindowTextW(champ, texte, static_cast<int>(std::size(texte)));
    const bool de_gauche = *texte && sens_lecture::sens(en_utf8(wxString(texte))) != sens_lecture::DE_DROITE;
    const LONG_PTR voulu = (style & ~DE_DROITE) | (de_gauche ? 0 : d_origine);
    if (voulu == style) return;
    SetWindowLongPtrW(champ, GWL_EXSTYLE, voulu);
    InvalidateRect(champ, nullptr, TRUE);
}

/// A note shows its scroll bar only when it is longer than its field.
static void barre_si_besoin(HWND note) {
    RECT place;
    GetClientRect(note, &place);
    TEXTMETRICW lettres;
    const HDC dc = GetDC(note);
    const HGDIOBJ avant = SelectObject(dc, reinterpret_cast<HFONT>(SendMessageW(note, WM_GETFONT, 0, 0)));
    GetTextMetricsW(dc, &lettres);
    SelectObject(dc, avant);
    ReleaseDC(note, dc);
    const bool longue = SendMessageW(note, EM_GETLINECOUNT, 0, 0) * lettres.tmHeight > place.bottom;
    if (longue != static_cast<bool>(GetWindowLongW(note, GWL_STYLE) & WS_VSCROLL)) ShowScrollBar(note, SB_VERT, longue);
}

static LRESULT encadre(const Ecoute& ecoute, UINT message, WPARAM w, LPARAM l) {
    const HWND natif = ecoute.natif;
    auto* champ = static_cast<wxWindow*>(ecoute.qui);
    const LRESULT reponse = ecoute.laisser(message, w, l);
    switch (message) {
        case WM_NCCALCSIZE: {
            auto& place = *reinterpret_cast<RECT*>(l);  // which the other structure begins with
            const auto* texte = dynamic_cast<const wxTextCtrl*>(champ);
            const int libre = (place.bottom - place.top - champ->GetCharHeight()) / 2;
            const bool ligne = texte ? !texte->IsMultiLine() : dynamic_cast<const wxSpinCtrl*>(champ) != nullptr;
            const int marge = champ->FromDIP(texte ? 6 : 4);
            const bool cherche = dynamic_cast<const wxSearchCtrl*>(champ);  // its text has a margin of its own
            const int haut = ligne ? std::max(0, libre) : cherche ? std::max(marge, libre - marge) : marge;
            InflateRect(&place, -champ->FromDIP(texte ? 10 : 6), -haut);
            return w ? WVR_REDRAW : 0;  // else it keeps what its new place shows of the old one
        }
        case WM_NCPAINT: peindre_le_cadre(natif, champ); break;
        case WM_SETTEXT:
        case WM_CHAR:
        case WM_KEYUP:
        case WM_PASTE: lire_comme_son_texte(natif); [[fallthrough]];
        case WM_SIZE:
            if (const auto* note = dynamic_cast<const wxTextCtrl*>(champ);
                note && note->IsMultiLine() && !note->HasFlag(wxTE_RICH | wxTE_RICH2))  // those see to it themselves
                barre_si_besoin(natif);
            break;
        case WM_SETFOCUS:
        case WM_KILLFOCUS:
        case WM_ENABLE: redessiner(natif); break;
        case WM_NCHITTEST: return reponse == HTVSCROLL || reponse == HTHSCROLL ? reponse : HTCLIENT;
        default: break;
    }
    return reponse;
}

// Choices ----------------------------------------------------------------------------------------------------

static constexpr int MARGE_CHOIX = 9, FLECHE = 28;  // beside its text

static void peindre_le_choix(const wxWindow* choix, HDC ecran) {
    RECT place_native;
    GetClientRect(choix->GetHWND(), &place_native);  // what the toolkit tells may be the height that it wished
    const wxSize taille(place_native.right, place_native.bottom);
    const Teintes t = teintes(choix);
    wxBitmap image = feuille(choix, taille);
    wxMemoryDC dc(image);
    dc.SetBackground(wxBrush(autour(choix)));
    dc.Clear();
    const int fleche = choix->FromDIP(FLECHE);
    const bool de_droite = choix->GetLayoutDirection() == wxLayout_RightToLeft;
    if (std::unique_ptr<wxGraphicsContext> gc{wxGraphicsContext::Create(dc)}) {
        tracer(*gc, {0, 0, 1.0 * taille.x, 1.0 * taille.y}, choix->FromDIP(RAYON), t);
        const double x = de_droite ? fleche / 2.0 : taille.x - fleche / 2.0, y = taille.y / 2.0, d = choix->FromDIP(4);
        wxGraphicsPath chevron = gc->CreatePath();
        chevron.MoveToPoint(x - d, y - d / 2);
        chevron.AddLineToPoint(x, y + d / 2);
        chevron.AddLineToPoint(x + d, y - d / 2);
        gc->SetPen(wxPen(C::TEXT2, choix->FromDIP(2)));
        gc->StrokePath(chevron);
    }
    COMBOBOXINFO parts{};
    parts.cbSize = sizeof parts;
    GetComboBoxInfo(choix->GetHWND(), &parts);
    if (parts.hwndItem && parts.hwndItem != choix->GetHWND()) {  // what is typed has a window of its own
        ExcludeClipRect(ecran, parts.rcItem.left, parts.rcItem.top, parts.rcItem.right, parts.rcItem.bottom);
    } else {
        const int marge = choix->FromDIP(MARGE_CHOIX);
        const wxRect place(de_droite ? fleche : marge, 0, taille.x - fleche - marge, taille.y);
        dc.SetFont(choix->GetFont());
        dc.SetTextForeground(t.texte);
        wchar_t texte[512] = L"";
        GetWindowTextW(choix->GetHWND(), texte, static_cast<int>(std::size(texte)));
        dc.DrawLabel(wxControl::Ellipsize(texte, dc, wxELLIPSIZE_END, place.width), place,
                     (de_droite ? wxALIGN_RIGHT : wxALIGN_LEFT) | wxALIGN_CENTER_VERTICAL);
    }
    poser(dc, taille, ecran);
}

static LRESULT choisit(const Ecoute& ecoute, UINT message, WPARAM w, LPARAM l) {
    const HWND natif = ecoute.natif;
    auto* choix = static_cast<wxWindow*>(ecoute.qui);
    if (message == WM_PAINT) {
        PAINTSTRUCT peinture;
        peindre_le_choix(choix, BeginPaint(natif, &peinture));
        EndPaint(natif, &peinture);
        return 0;
    }
    // At each turn the toolkit asks for another height, which is taken back below: two layouts for nothing.
    if (message == CB_SETITEMHEIGHT && static_cast<int>(w) == -1) {
        l = choix->FromDIP(HAUTEUR) - 6;
        if (l == SendMessageW(natif, CB_GETITEMHEIGHT, w, 0)) return 0;
    }
    // The wheel scrolls the page: over a closed choice it would change what nobody looks at.
    if (message == WM_MOUSEWHEEL && !SendMessageW(natif, CB_GETDROPPEDSTATE, 0, 0))
        return SendMessageW(GetParent(natif), message, w, l);
    const LRESULT reponse = ecoute.laisser(message, w, l);
    switch (message) {
        case WM_WINDOWPOSCHANGED:  // which gives it the height of its text, until it is asked for another: see above
            SendMessageW(natif, CB_SETITEMHEIGHT, static_cast<WPARAM>(-1), 0);
            break;
        case WM_SETFOCUS:  // all that Windows would draw at once, beside what it is asked for
        case WM_KILLFOCUS:
        case WM_ENABLE:
        case WM_COMMAND:
        case WM_KEYDOWN:
        case WM_CHAR:
        case WM_LBUTTONDOWN:
        case WM_LBUTTONUP:
        case WM_CAPTURECHANGED:
        case CB_SETCURSEL:
        case CB_SHOWDROPDOWN: InvalidateRect(natif, nullptr, FALSE); break;
        default: break;
    }
    return reponse;
}

wxSize avec_cadre(const wxWindow* champ, wxSize taille) {
    if (const auto* choix = dynamic_cast<const wxChoice*>(champ)) {
        // The room that Windows finds around a text depends on how wide the widget is already.
        int texte = 0;
        for (unsigned i = 0; i < choix->GetCount(); ++i)
            texte = std::max(texte, choix->GetTextExtent(choix->wxChoice::GetString(i)).x);
        taille.x = std::max(taille.x, texte + champ->FromDIP(MARGE_CHOIX + FLECHE + 6));
    }
    return {taille.x, champ->FromDIP(HAUTEUR)};
}

void encadrer(wxWindow* champ) {
    if (dynamic_cast<wxChoice*>(champ)) {  // a field with entries is one too
        ecouter<choisit>(champ->GetHWND(), champ);
        return;
    }
    HWND natif = champ->GetHWND();
    if (dynamic_cast<wxSpinCtrl*>(champ)) {  // arrows, whose number is a widget beside them
        natif = reinterpret_cast<HWND>(SendMessageW(natif, UDM_GETBUDDY, 0, 0));
        SetWindowLongPtrW(natif, GWL_EXSTYLE, GetWindowLongPtrW(natif, GWL_EXSTYLE) & ~WS_EX_CLIENTEDGE);
        champ->SetMinSize({-1, champ->FromDIP(HAUTEUR)});
    } else {
        champ->SetWindowStyleFlag((champ->GetWindowStyleFlag() & ~wxBORDER_MASK) | wxBORDER_NONE);
    }
    ecouter<encadre>(natif, champ);
    for (wxWindow* enfant : champ->GetChildren())
        for (const auto& evenement : {wxEVT_SET_FOCUS, wxEVT_KILL_FOCUS})
            enfant->Bind(evenement, [champ](wxFocusEvent& e) {
                e.Skip();
                redessiner(champ->GetHWND());
            });
    SetWindowPos(natif, nullptr, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

void marquer_erreur(wxWindow* champ, bool erreur) {
    champ->SetBackgroundColour(erreur ? C::DANGER_LIGHT : C::SURFACE);
    redessiner(champ->GetHWND());
}

void marquer_fige(wxWindow* champ, bool fige) {
    champ->SetBackgroundColour(fige ? C::BG : C::SURFACE);
    redessiner(champ->GetHWND());
}

// What the native widgets do by themselves here --------------------------------------------------------------------

void accoler(wxWindow*, wxWindow* bouton) {
    // Tab goes on to the next field in the main window too, where Windows itself looks for it.
    SetWindowLongPtrW(bouton->GetHWND(), GWL_STYLE, GetWindowLongPtrW(bouton->GetHWND(), GWL_STYLE) & ~WS_TABSTOP);
}
void retrait(wxWindow*, int) {}
void un_seul_arret(wxComboBox*) {}
void centrer_les_lignes(wxAnyButton*) {}
void orienter(wxWindow*) {}
void garder_clavier(wxWindow*, wxWindow*) {}
void ecouter_deja(wxTopLevelWindow*) {}
void repondre_toujours(wxTopLevelWindow*) {}
void passer_devant(wxTopLevelWindow* fenetre) {
    SetWindowPos(fenetre->GetHWND(), HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}
void remesurer(wxTopLevelWindow*) {}
void tenir_dans_l_ecran(wxMenuBar*) {}  // it goes on in a second row
bool sait_ecrire(std::string_view) {
    return true;  // Windows brings the letters of all our languages
}
void peindre_deja(wxTopLevelWindow* fenetre) {
    RedrawWindow(fenetre->GetHWND(), nullptr, nullptr, RDW_UPDATENOW | RDW_ALLCHILDREN);
}
void assombrir(wxWindow* fenetre) {
    SetWindowTheme(fenetre->GetHWND(), L"DarkMode_Explorer", nullptr);
}
void aerer(wxStaticText* texte) {
    // The native widget was made without the font that the text had before.
    SendMessageW(texte->GetHWND(), WM_SETFONT, reinterpret_cast<WPARAM>(texte->GetFont().GetHFONT()), FALSE);
}
void aerer(wxCheckListBox*) {}

static constexpr const wchar_t* LIGNES_EN_PLUS = L"vernalis.titres";  // pixels of headings beyond their first line

/// The titles of a table: Windows leaves them as white as its rows.
static void peindre_les_titres(HWND natif) {
    PAINTSTRUCT peinture;
    const HDC dc = BeginPaint(natif, &peinture);
    const auto remplir = [dc](const RECT& place, const wxColour& couleur) {
        SetDCBrushColor(dc, couleur.GetPixel());
        FillRect(dc, &place, static_cast<HBRUSH>(GetStockObject(DC_BRUSH)));
    };
    RECT tout;
    GetClientRect(natif, &tout);
    const int titres = Header_GetItemCount(natif);
    remplir(tout, titres ? C::BG : C::SURFACE);
    const wxFont police = bold(9);
    const HGDIOBJ avant = SelectObject(dc, police.GetHFONT());
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, C::TEXT2.GetPixel());
    for (int i = 0; i < titres; ++i) {
        RECT place;
        Header_GetItemRect(natif, i, &place);
        remplir({place.right - 1, place.top, place.right, place.bottom}, C::BORDER);
        wchar_t texte[256] = L"";
        HDITEMW titre{};
        titre.mask = HDI_TEXT | HDI_FORMAT;
        titre.pszText = texte;
        titre.cchTextMax = static_cast<int>(std::size(texte));
        SendMessageW(natif, HDM_GETITEMW, i, reinterpret_cast<LPARAM>(&titre));
        const int cote = titre.fmt & HDF_JUSTIFYMASK;
        InflateRect(&place, -6, 0);
        RECT ecrit = place;
        DrawTextW(dc, texte, -1, &ecrit, DT_CALCRECT | DT_NOPREFIX);
        place.top += std::max(0L, (place.bottom - place.top - (ecrit.bottom - ecrit.top)) / 2);
        DrawTextW(dc, texte, -1, &place,
                  (cote == HDF_RIGHT    ? DT_RIGHT
                   : cote == HDF_CENTER ? DT_CENTER
                                        : DT_LEFT) |
                      DT_END_ELLIPSIS | DT_NOPREFIX);
    }
    if (titres) remplir({tout.left, tout.bottom - 1, tout.right, tout.bottom}, C::BORDER);
    SelectObject(dc, avant);
    EndPaint(natif, &peinture);
}

static LRESULT titre(const Ecoute& ecoute, UINT message, WPARAM w, LPARAM l) {
    if (message == WM_PAINT) {
        peindre_les_titres(ecoute.natif);
        return 0;
    }
    const LRESULT reponse = ecoute.laisser(message, w, l);
    if (message == HDM_LAYOUT) {
        const auto& place = *reinterpret_cast<HDLAYOUT*>(l);
        const auto plus = static_cast<int>(reinterpret_cast<std::intptr_t>(GetPropW(ecoute.natif, LIGNES_EN_PLUS)));
        place.prc->top = place.pwpos->cy = static_cast<int>(reinterpret_cast<std::intptr_t>(ecoute.qui)) + plus;
    }
    return reponse;
}

void titres_sur(wxListCtrl* table, int lignes) {
    const HWND natif = table->GetHWND(), titres = ListView_GetHeader(natif);
    const auto plus = reinterpret_cast<HANDLE>(static_cast<std::intptr_t>((lignes - 1) * table->GetCharHeight()));
    if (!titres || GetPropW(titres, LIGNES_EN_PLUS) == plus) return;
    SetPropW(titres, LIGNES_EN_PLUS, plus);
    // It asks its headings for their height when it changes its own.
    RECT place;
    GetWindowRect(natif, &place);
    WINDOWPOS pareille{
        natif, nullptr, 0, 0, place.right - place.left, place.bottom - place.top, SWP_NOACTIVATE | SWP_NOMOVE | SWP_NOZORDER};
    SendMessageW(natif, WM_WINDOWPOSCHANGED, 0, reinterpret_cast<LPARAM>(&pareille));
}

/// The tooltip of headings: they aren't widgets of the toolkit.
struct BulleDesTitres {
    std::function<wxString(int)> texte;
    HWND natif = nullptr;
    wxString dit = {};
    int place = -1;
};

static LRESULT titre_survole(const Ecoute& ecoute, UINT message, WPARAM w, LPARAM l) {
    const HWND titres = ecoute.natif;
    auto* bulle = static_cast<BulleDesTitres*>(ecoute.qui);
    if (message == WM_MOUSEMOVE) {
        HDHITTESTINFO sous{};
        sous.pt = {static_cast<short>(LOWORD(l)), static_cast<short>(HIWORD(l))};
        const auto place = static_cast<int>(SendMessageW(titres, HDM_HITTEST, 0, reinterpret_cast<LPARAM>(&sous)));
        const wxString texte = place < 0 ? wxString() : bulle->texte(place);
        if (place != bulle->place || texte != bulle->dit) {
            bulle->place = place, bulle->dit = texte;
            TTTOOLINFOW outil{};
            outil.cbSize = TTTOOLINFOW_V1_SIZE;
            outil.uFlags = TTF_SUBCLASS | TTF_IDISHWND;
            outil.hwnd = titres;
            outil.uId = reinterpret_cast<UINT_PTR>(titres);
            outil.lpszText = const_cast<wchar_t*>(bulle->dit.wc_str());
            SendMessageW(bulle->natif, TTM_DELTOOLW, 0,
                         reinterpret_cast<LPARAM>(&outil));  // so that it shows again over the next one
            if (!texte.empty()) SendMessageW(bulle->natif, TTM_ADDTOOLW, 0, reinterpret_cast<LPARAM>(&outil));
        }
    } else if (message == WM_NCDESTROY) {
        DestroyWindow(bulle->natif);
        delete bulle;
    }
    return ecoute.laisser(message, w, l);
}

void expliquer_les_titres(wxListCtrl* table, std::function<wxString(int place)> texte) {
    const HWND titres = ListView_GetHeader(static_cast<HWND>(table->GetHWND()));
    if (!titres) return;
    const HWND natif = CreateWindowExW(WS_EX_TOPMOST, TOOLTIPS_CLASSW, nullptr, WS_POPUP | TTS_NOPREFIX | TTS_ALWAYSTIP, 0, 0, 0,
                                       0, titres, nullptr, nullptr, nullptr);
    ecouter<titre_survole>(titres, new BulleDesTitres{std::move(texte), natif});
}

void aerer(wxListCtrl* table) {
    // It would draw over what stands in it.
    SetWindowLongPtrW(table->GetHWND(), GWL_STYLE, GetWindowLongPtrW(table->GetHWND(), GWL_STYLE) | WS_CLIPCHILDREN);
    if (const HWND titres = ListView_GetHeader(static_cast<HWND>(table->GetHWND())))
        ecouter<titre>(titres, reinterpret_cast<void*>(static_cast<std::intptr_t>(table->FromDIP(HAUTEUR_TITRES))));
}

}  // namespace ui

#endif

// Texts of `widgets.h`, and how their lines are broken.

#include "ui/outils/widgets.h"

#include "base/textes.h"
#include "ui/outils/sans_mesure.h"
#include "utils/langues.h"
#include "utils/sens_lecture.h"

#include <wx/textwrapper.h>

namespace ui {

StaticText::StaticText(wxWindow* parent, std::string_view texte, const wxFont& police, const wxColour& couleur, long style) {
    // Before the native widget exists: it is dressed once.
    wxWindow::SetFont(police);
    wxWindow::SetForegroundColour(couleur);
    Create(parent, wxID_ANY, wxString(), wxDefaultPosition, SANS_MESURE, style);
    SetMinSize(wxDefaultSize);
    aerer(this);
    SetLabel(texte);
}

/// Without what stands wider than `largeur`: the path of a file is a single word.
static wxString couper_les_longs(const wxWindow& texte, const wxString& lignes, int largeur) {
    wxString coupees;
    for (wxString ligne : wxSplit(lignes, '\n', '\0')) {
        while (ligne.length() > 1 && texte.GetTextExtent(ligne).x > largeur) {
            std::size_t n = ligne.length() - 1;
            while (n > 1 && texte.GetTextExtent(ligne.Left(n)).x > largeur) --n;
            const std::size_t signe = ligne.Left(n).find_last_of(L" /\\_-.");
            if (signe != wxString::npos && signe > n / 2) n = signe + 1;
            coupees += ligne.Left(n) + '\n';
            ligne = ligne.Mid(n).Trim(false);
        }
        coupees += ligne + '\n';
    }
    return coupees.RemoveLast();
}

wxString joindre_les_signes(const wxString& texte, wxUniChar blanc) {
    std::vector<std::string> mots = mots_de_ligne(en_utf8(texte));
    for (std::string& mot : mots) mot = remplacer(mot, " ", en_utf8(wxString(blanc)));
    return en_wx(joindre(mots, " "));
}

static wxString plier(const wxWindow& fenetre, const wxString& texte, int largeur) {
    struct Lignes : wxTextWrapper {
        wxString toutes;
        void OnOutputLine(const wxString& ligne) override { toutes += ligne; }
        void OnNewLine() override { toutes += '\n'; }
    } pliees;
    const wxUniChar insecable = L'\u2007';  // the toolkit breaks at the usual one
    wxString joint = joindre_les_signes(texte, insecable);
    joint.Replace(L"\u00A0", insecable);
    pliees.Wrap(const_cast<wxWindow*>(&fenetre), joint, largeur > 0 ? largeur : -1);
    pliees.toutes.Replace(insecable, L" ");
    // A line goes the way of its text, not of its own first word.
    if (pliees.toutes.Contains(L"\n") && std::ranges::any_of(en_points(en_utf8(texte)), [](char32_t c) {
            return sens_lecture::sens(c) == sens_lecture::DE_DROITE;
        }))
        pliees.toutes.Replace(L"\n", L"\n\u200F");
    return largeur > 0 ? couper_les_longs(fenetre, pliees.toutes, largeur) : pliees.toutes;
}

wxString en_lignes(const wxWindow& fenetre, const wxString& texte, int largeur) {
    if (largeur <= 0 || !texte.Contains(L"•")) return plier(fenetre, texte, largeur);
    // The lines of an entry stand under its first word.
    const int blanc = std::max(1, fenetre.GetTextExtent(L" ").x);
    wxArrayString lignes = wxSplit(texte, L'\n', L'\0');
    for (wxString& ligne : lignes) {
        const wxString puce = ligne.Left(std::min(ligne.find_first_not_of(L" •"), ligne.length()));
        const int retrait = puce.Contains(L"•") ? fenetre.GetTextExtent(puce).x : 0;
        wxString pliee = plier(fenetre, retrait ? ligne.Mid(puce.length()) : ligne, largeur - retrait);
        pliee.Replace(L"\n", L"\n" + wxString(L' ', static_cast<std::size_t>((retrait + blanc / 2) / blanc)));
        ligne = retrait ? puce + pliee : pliee;
    }
    return wxJoin(lignes, L'\n', L'\0');
}

void StaticText::Wrap(int largeur) {
    pli_ = largeur;
    retraduire();
    if (ui::source(this).empty()) ecrire(Cle::LABEL, entier_);
}

static void replacer(wxWindow* fenetre) {
    if (!fenetre->IsTopLevel()) replacer(fenetre->GetParent());
    fenetre->Layout();
}

void StaticText::suivre_sa_largeur() {
    SetWindowStyleFlag(GetWindowStyleFlag() | wxST_NO_AUTORESIZE);
    SetMinSize({1, -1});
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        e.Skip();
        if (e.GetSize().x == pli_ || e.GetSize().x <= 1) return;
        const int hauteur = GetBestSize().y;
        Wrap(e.GetSize().x);
        if (GetBestSize().y != hauteur) CallAfter([this] { replacer(GetParent()); });
    });
}

void StaticText::ecrire(Cle cle, const wxString& texte) {
    if (cle == Cle::LABEL) entier_ = wxString(texte);
    Traduit::ecrire(cle, cle == Cle::LABEL && pli_ ? en_lignes(*this, texte, pli_) : texte);
    if (pli_) InvalidateBestSize();  // wx keeps the height of the lines before
}

std::string qui_tiennent(const wxWindow& label, std::vector<std::string> parties, std::string_view separateur) {
    while (parties.size() > 1 && label.GetTextExtent(en_wx(joindre(parties, separateur))).x > label.GetSize().x)
        parties.pop_back();
    return joindre(parties, separateur);
}

FieldLabel::FieldLabel(wxWindow* parent, std::string_view libelle, bool obligatoire)
    : StaticText(parent, "", font(9), obligatoire ? C::DANGER_TEXT : C::TEXT2, wxST_NO_AUTORESIZE | wxST_ELLIPSIZE_END) {
    const auto nu = rogner(libelle);
    SetLabel(obligatoire && !nu.ends_with('*') ? std::string(nu) + " *" : std::string(libelle));
    // French ones have room in the usual size.
    if (langues::est_traduite() || texte_a_l_etroit()) Bind(wxEVT_SIZE, [this](wxSizeEvent& e) { tenir(), e.Skip(); });
}

/// Written smaller before it is cut.
void FieldLabel::tenir() {
    static constexpr int PETIT = 7;
    for (int corps = 9;; --corps) {
        const wxFont police = font(corps);
        int largeur = 0;
        GetTextExtent(GetLabelText(), &largeur, nullptr, nullptr, nullptr, &police);
        if (largeur > GetSize().x && corps > PETIT) continue;
        if (police == GetFont()) return;
        // What stands below stays in line with its neighbours. A window that is still being laid out may give no height at all.
        SetMinSize({GetMinSize().x, std::max({GetMinSize().y, GetSize().y, GetBestSize().y})});
        SetFont(police);
        return;
    }
}

}  // namespace ui

/*
 * Builds a modal box out of a style mask and runs it until a button closes it. The mask decides
 * the round sign, which buttons exist, which of them has the keyboard and how the agreeing one is
 * painted; the button's own wx constant travels through EndModal and ShowModal back to the caller.
 * Deletion questions are one fixed use of that box. Short results skip it and go to the status bar
 * of the enclosing frame.
 */
#include "ui/outils/messages.h"

#include "ui/outils/widgets.h"
#include "utils/langues.h"

#include <algorithm>

namespace ui {
namespace {

using vn_theme::Etat;

struct Signe {
    Etat etat;
    const char* glyphe;
};

// The gravest icon wins when several are set; a style without an icon falls through to the "i".
Signe signe(long style) {
    if (style & wxICON_ERROR) return {Etat::DANGER, "!"};
    if (style & wxICON_WARNING) return {Etat::WARNING, "!"};
    if (style & wxICON_QUESTION) return {Etat::INFO, "?"};
    return {Etat::INFO, "i"};
}

/// A caption that adds nothing to the sign and the text.
bool est_creux(std::string_view titre, std::string_view message) {
    // These are the French captions as callers write them, so the test must see the title before
    // translation. An empty title counts as hollow too, since every message starts with it.
    static constexpr std::string_view CREUX[] = {"OK", "Succès", "Erreur", "Avertissement", "Confirmer", "Confirmation"};
    return message.starts_with(titre) || std::ranges::find(CREUX, titre) != std::end(CREUX);
}

class Boite : public Dialog {
public:
    Boite(wxWindow* parent, std::string_view message, std::string_view titre, long style)
        : Dialog(parent, titre, wxDEFAULT_DIALOG_STYLE) {
        SetBackgroundColour(C::SURFACE);
        auto* corps = new Panel(this);
        auto* icone = new Panel(corps, wxID_ANY, wxDefaultPosition, FromDIP(wxSize(40, 40)));
        // The sign is captured by value: painting happens after the constructor has returned.
        vn_theme::a_peindre(icone, [s = signe(style)](vn_theme::Contexte& p) {
            const auto teinte = vn_theme::tag(s.etat);
            vn_theme::rounded(*p.gc, 0, 0, p.largeur, p.hauteur, p.hauteur / 2, vn_theme::colour(teinte.fond));
            vn_theme::centrer(*p.gc, s.glyphe, {0, 0, p.largeur, p.hauteur}, black(15), vn_theme::colour(teinte.texte));
        });

        auto* textes = new wxBoxSizer(wxVERTICAL);
        const auto ecrire = [&](const std::string& texte, const wxFont& police) {
            auto* ligne = new StaticText(corps, "", police);
            ligne->SetLabelText(texte);  // may hold names with an "&"
            ligne->Wrap(FromDIP(LARGEUR));
            textes->Add(ligne, 0, wxTOP, textes->IsEmpty() ? 0 : FromDIP(6));
        };
        std::string texte = tr_libelle(message);
        if (!est_creux(titre, message)) {
            // A caption that says something becomes the bold heading, and the message stays whole
            // below it.
            ecrire(tr_libelle(titre), bold(12));
        } else if (const auto fin = texte.find("\n\n"); fin != texte.npos) {
            // Otherwise the first paragraph serves as heading: "Supprimer « X »
            // ?\n\nIrréversible." under "Confirmer" gives a bold question, then "Irréversible." in
            // plain letters. Without a blank line there is no heading.
            ecrire(texte.substr(0, fin), bold(12));
            texte.erase(0, fin + 2);
        }
        ecrire(texte, font(10));
        auto* sizer = new wxBoxSizer(wxHORIZONTAL);
        sizer->Add(icone, 0, wxRIGHT, FromDIP(MARGE));
        sizer->Add(textes, 1, wxALIGN_CENTER_VERTICAL);
        sizer->SetMinSize({FromDIP(LARGEUR_MIN), -1});
        corps->SetSizer(sizer);

        // The careful answers stand first, and Escape gives the first of them.
        std::vector<wxWindow*> boutons;
        const bool prudent = style & (wxNO_DEFAULT | wxCANCEL_DEFAULT);
        const auto ajouter = [&](const char* libelle, int valeur, bool agit) {
            Button::Options options{.action = [this, valeur] { EndModal(valeur); }};
            if (agit && !prudent) options.habit = Habit::PRIMAIRE;
            // The agreeing button is red only when a careful default is set and the icon is no
            // question; with a question it keeps the usual look.
            if (agit && prudent && !(style & wxICON_QUESTION)) options.habit = Habit::DANGER;  // red is for losses
            auto* bouton = new Button(this, libelle, options);
            bouton->SetMinSize({FromDIP(88), -1});
            // Only the first button added takes Escape, so the order of the calls below matters:
            // Cancel before No before Yes. A box with OK alone gives wxOK on Escape.
            if (boutons.empty()) SetEscapeId(bouton->GetId());
            if (!agit && prudent) {
                bouton->SetDefault();
                bouton->SetFocus();
            }
            boutons.push_back(bouton);
        };
        if (style & wxCANCEL) ajouter("Annuler", wxCANCEL, false);
        if (style & wxNO) ajouter("Non", wxNO, false);
        // A style without wxYES still gets OK, so the list is never empty when back() is read.
        if (style & wxYES)
            ajouter("Oui", wxYES, true);
        else
            ajouter("OK", wxOK, true);
        if (!prudent) boutons.back()->SetFocus();
        composer(nullptr, corps, boutons);
    }

private:
    static constexpr int LARGEUR = 420, LARGEUR_MIN = 320;
};

}  // namespace

int messageBox(std::string_view message, std::string_view titre, long style, wxWindow* parent) {
    // The box lives only for this expression; ShowModal returns the value its button gave to
    // EndModal.
    return Boite(parent, message, titre, style).ShowModal();
}

bool confirm_delete(wxWindow* parent, std::string_view libelle) {
    // The warning icon with wxNO_DEFAULT makes Yes red and leaves the keyboard on No, which Escape
    // gives as well.
    return messageBox(tr("Supprimer « {libelle} » ?\n\nIrréversible.", {{"libelle", libelle}}), "Confirmer",
                      wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) == wxYES;
}

void flash_status(wxWindow* parent, std::string_view message, bool ok) {
    // Nothing is written when the top-level window is not a Frame, a dialog for instance.
    if (auto* fenetre = dynamic_cast<Frame*>(wxGetTopLevelParent(parent)))
        fenetre->annoncer(en_wx((ok ? "✓  " : "✗  ") + tr_libelle(message)));
}

}  // namespace ui

/*
 * Builds a dialog that stacks large cards under an optional error text, with small links and a
 * leaving button at the foot. Each card or link ends the modal loop with its own code, which
 * ShowModal then returns.
 */
#include "ui/accueil/choix_dialog.h"

#include "base/textes.h"
#include "ui/outils/cartes.h"

static constexpr int LARGEUR = 540;

ChoixDialog::ChoixDialog(wxWindow* parent, const Def& def) : FenetreAccueil(parent, def.fenetre, def.titre, def.phrase, LARGEUR) {
    aide_ = "premiers-pas";
    if (!def.echec.empty()) expliquer(def.echec);

    // Stays null until the first card exists, so that card alone is made principal and gets the
    // wider gap of 18. It takes the focus at the end, so `def.voies` must hold at least one way.
    ui::CarteAction* premiere = nullptr;
    for (const Voie& voie : def.voies) {
        auto* carte = new ui::CarteAction(corps(), voie.titre, voie.phrase, [this, code = voie.code] { EndModal(code); },
                                          {.icone = voie.icone, .principale = !premiere, .plate = true});
        carte->SetMinSize({-1, carte->hauteur(FromDIP(LARGEUR))});
        poser(carte, premiere ? ui::ECART : 18);
        if (!premiere) premiere = carte;
    }

    std::vector<wxWindow*> pied;
    for (const Lien& lien : def.liens) {
        auto* bouton = new ui::Button(this, lien.titre,
                                      {.action = [this, code = lien.code] { EndModal(code); }, .habit = ui::Habit::DISCRET});
        bouton->SetToolTip(std::string_view(lien.bulle));
        pied.push_back(bouton);
    }
    pied.push_back(new ui::Button(this, def.renoncer, {.id = wxID_CANCEL}));
    // The first link goes to the left. With links A and B, `pied` is A, B, leave: A is taken out
    // and the other two stay together. Without links the leaving button is alone and nothing goes
    // left.
    wxWindow* a_gauche = pied.size() > 1 ? pied.front() : nullptr;
    if (a_gauche) pied.erase(pied.begin());
    finir(pied, a_gauche);
    premiere->SetFocus();
}

void ChoixDialog::expliquer(const std::string& echec) {
    auto* detail = new ui::TextCtrl(corps(), {}, wxTE_MULTILINE | wxTE_READONLY | wxTE_BESTWRAP);
    detail->mark_error(true);
    detail->mettre(echec);
    // Estimates the wrapped lines: at 100 % scaling a paragraph 1200 pixels wide counts 1 + 1200 /
    // 500 = 3, which asks for a height of 17 * 3 + 16 = 67.
    int lignes = 0;
    for (const auto& paragraphe : decouper(echec, "\n"))
        lignes += 1 + detail->GetTextExtent(en_wx(paragraphe)).x / FromDIP(LARGEUR - 40);
    detail->SetMinSize({-1, FromDIP(17) * std::clamp(lignes, 1, 5) + FromDIP(16)});  // a long one scrolls
    poser(detail, 12);
}

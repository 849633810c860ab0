/*
 * Folds a block of header fields into a one-line summary and checks the shortcut, the focus, a
 * narrow window and the remembered state. Piece builds a small window where the bar stays visible,
 * while the block and the button handed to plier_aussi disappear together. The summary callback
 * reads the fields when it is called, so it gives their current text.
 */
#include "ui/outils/entete_repliable.h"
#include "aide_ui/interface.h"
#include "ui/outils/widgets.h"

namespace {

class Piece : public ui::Frame {
public:
    Piece() : Frame(nullptr, "Facture") {
        auto* bloc = new wxBoxSizer(wxHORIZONTAL);
        bloc->Add(client = new ui::TextCtrl(this));
        bloc->Add(echeance = new ui::TextCtrl(this));
        echeance->Hide();  // as on a quote
        entete.emplace(this, bloc, ui::EnteteRepliable::Options{.cle = "essai", .resume = [this] {
                                                                    return std::vector{client->valeur(), echeance->valeur()};
                                                                }});
        auto* sizer = new wxBoxSizer(wxVERTICAL);
        sizer->Add(entete->barre(), 0, wxEXPAND);
        sizer->Add(enregistrer = new ui::Button(this, "Enregistrer l'en-tête"));
        entete->plier_aussi(enregistrer);
        sizer->Add(bloc);
        SetSizer(sizer);
    }
    ui::TextCtrl *client, *echeance;
    ui::Button* enregistrer;
    std::optional<ui::EnteteRepliable> entete;
};

class EnTete : public TestInterface {};

}  // namespace

TEST_F(EnTete, se_replie_au_clavier_et_laisse_un_resume) {
    auto* piece = new Piece;
    // Treated as a new document, so it starts unfolded whatever was remembered.
    piece->entete->appliquer(true);
    montrer(*piece);
    piece->client->mettre("Kouassi");
    piece->client->SetFocus();

    taper('E', wxMOD_CONTROL);
    EXPECT_FALSE(piece->entete->replie());
    taper('E', wxMOD_CONTROL | wxMOD_SHIFT);
    EXPECT_TRUE(piece->entete->replie());
    EXPECT_FALSE(piece->client->IsShown() || piece->enregistrer->IsShown());
    const auto resume = [&] { return en_utf8(premier<ui::StaticText>(*piece->entete->barre())->GetLabelText()); };
    EXPECT_EQ(resume(), "Kouassi");
    // The field that had the focus is hidden now, so the focus must have moved to the bar.
    EXPECT_TRUE(piece->entete->barre()->IsDescendant(wxWindow::FindFocus()));

    // Whole parts alone: half a date says nothing.
    piece->echeance->mettre("01/02/2027");
    piece->entete->maj_resume();
    EXPECT_EQ(resume(), "Kouassi   ·   01/02/2027");
    const auto* texte = premier<ui::StaticText>(*piece->entete->barre());
    // Takes away the label's spare width plus 20 pixels, so the two parts no longer fit and the
    // last one is dropped whole.
    piece->SetSize(piece->GetSize() - wxSize(texte->GetSize().x - texte->GetTextExtent(texte->GetLabelText()).x + 20, 0));
    attendre([&] { return resume() == "Kouassi"; });

    piece->entete->deplier();
    EXPECT_TRUE(piece->client->IsShown() && piece->enregistrer->IsShown());
    // It was hidden before the folding, so unfolding must not bring it out.
    EXPECT_FALSE(piece->echeance->IsShown());
}

TEST_F(EnTete, se_souvient_sauf_pour_une_piece_nouvelle) {
    (new Piece)->entete->basculer();
    // The first window stored its folded state under the key; an existing document takes it up,
    // while a new one stays open.
    for (const bool nouvelle : {false, true}) {
        auto* piece = new Piece;
        piece->entete->appliquer(nouvelle);
        EXPECT_EQ(piece->entete->replie(), !nouvelle);
    }
}

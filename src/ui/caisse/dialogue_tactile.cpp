/*
 * Builds the modal windows of the till from a head, a body that derived classes fill from top to
 * bottom, and a row of buttons. finir adds that row, then sizes and centres the window, so it has
 * to come after all the content. Keys pass through sur_touche, which hands them to a button, to
 * valider, to the arrow list or to the pad. The functions in tactile open such windows as local
 * objects and read the answer from the code given to EndModal.
 */
#include "ui/caisse/dialogue_tactile.h"

#include "base/nombres.h"
#include "ui/caisse/liste_tactile.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using tactile::Bouton;
using tactile::Genre;
using ui::C;

// The panel fond lies this far inside the dialog, so the dialog's own background shows around it
// as a thin border.
static constexpr int CADRE = 2;

DialogueTactile::DialogueTactile(wxWindow* parent, std::string_view titre, std::string_view precision)
    : Dialog(parent, titre, wxBORDER_NONE),
      bas_(ecran::zone_pour(parent).height < FromDIP(700)) {
    SetBackgroundColour(C::SIDEBAR_BG);  // its edge
    auto* fond = new ui::Panel(this);
    fond->SetBackgroundColour(C::SURFACE);
    auto* entete = new ui::Panel(fond);
    ui::entete_charte(entete);
    auto* textes = new wxBoxSizer(wxHORIZONTAL);
    textes->Add(new ui::StaticText(entete, titre, ui::black(14)), 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(bas_ ? 10 : 14));
    // Created empty and filled by SetLabelText, which shows an ampersand as it is instead of
    // taking it for a mnemonic.
    auto* detail = new ui::StaticText(entete, "", ui::font(11), C::TEXT2);
    detail->SetLabelText(precision);
    textes->Add(detail, 1, wxALIGN_CENTER_VERTICAL | wxLEFT | wxRIGHT, FromDIP(14));
    entete->SetSizer(textes);
    entete->SetMinSize(FromDIP(wxSize(-1, bas_ ? 46 : 56)));

    corps_ = new ui::Panel(fond);
    pile_ = new wxBoxSizer(wxVERTICAL);
    corps_->SetSizer(pile_);
    racine_ = new wxBoxSizer(wxVERTICAL);
    racine_->Add(entete, 0, wxEXPAND);
    racine_->Add(corps_, 1, wxEXPAND | wxALL, FromDIP(bas_ ? 10 : 14));
    fond->SetSizer(racine_);
    auto* cadre = new wxBoxSizer(wxVERTICAL);
    cadre->Add(fond, 1, wxEXPAND | wxALL, FromDIP(CADRE));
    SetSizer(cadre);
    // wxEVT_CHAR_HOOK comes before the focused control handles the key, so a key that isn't
    // skipped here never gets to that control.
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) { sur_touche(e); });
}

// Without a pad, the window below answers if it can. With one, the wider side of the pad within
// the body wins: in a body from x 100 to 699, a pad from 400 to 699 leaves 0 on its right and 300
// on its left, so the strip runs from the parent's left edge up to the pad.
wxRect DialogueTactile::place_des_avis() const {
    const auto* dessous = dynamic_cast<const AvecPlaceDesAvis*>(GetParent());
    if (!pave_ && dessous) return dessous->place_des_avis();
    const wxRect corps = corps_->GetScreenRect(), tout = GetParent() ? GetParent()->GetScreenRect() : corps;
    if (!pave_) return tout;
    const wxRect pave = pave_->GetScreenRect();
    const int a_droite = corps.GetRight() - pave.GetRight();
    if (a_droite < pave.x - corps.x) return {tout.x, corps.y, pave.x - tout.x, corps.height};
    // What is due stands at the foot of a column beside it.
    const int hauteur = a_droite > pave.width / 2 ? corps.height * 5 / 8 : corps.height;
    // GetRight is the last pixel inside a rectangle, so the strip starts one further and ends on
    // the parent's last pixel.
    return {pave.GetRight() + 1, corps.y, tout.GetRight() - pave.GetRight(), hauteur};
}

int DialogueTactile::ShowModal() {
    tactile::ignorer_l_elan();
    const int reponse = Dialog::ShowModal();
    tactile::ignorer_l_elan();
    return reponse;
}

wxBoxSizer* DialogueTactile::ligne(int proportion) {
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    pile_->Add(rangee, proportion, wxEXPAND);
    return rangee;
}

ui::StaticText* DialogueTactile::texte(wxSizer* dans, std::string_view francais, double corps, const wxColour& couleur) {
    auto* texte = new ui::StaticText(corps_, francais, ui::font(corps), couleur);
    dans->Add(texte, 0, wxEXPAND | wxBOTTOM, FromDIP(6));
    return texte;
}

PaveNumerique* DialogueTactile::poser_pave(wxSizer* dans, PaveNumerique::Options options) {
    // On a low screen this replaces whatever key size the caller asked for.
    if (bas_) options.touche = {76, 50};
    pave_ = new PaveNumerique(corps_, std::move(options));
    dans->Add(pave_, 1, wxEXPAND);
    return pave_;
}

std::vector<Bouton*> DialogueTactile::finir(const std::vector<Pied>& boutons) {
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    std::vector<Bouton*> crees;
    for (const Pied& pied : boutons) {
        const bool dernier = crees.size() + 1 == boutons.size();
        // The buttons are children of fond, the parent of corps_, because their row goes into
        // racine_, the sizer of that panel.
        crees.push_back(new Bouton(corps_->GetParent(), pied.libelle, pied.action,
                                   {.genre = pied.genre,
                                    .taille = {pied.largeur, bas_ ? 52 : tactile::HAUTEUR},
                                    .police = ui::bold(dernier ? 14 : 12),
                                    .fond_blanc = true}));
        // As a proportion, dernier is 1 for the last button and 0 for the others, which keep their
        // own width.
        rangee->Add(crees.back(), dernier, wxLEFT, crees.size() == 1 ? 0 : FromDIP(10));
    }
    racine_->Add(rangee, 0, wxEXPAND | wxLEFT | wxRIGHT | wxBOTTOM, FromDIP(bas_ ? 10 : 14));
    GetSizer()->SetSizeHints(this);
    const wxRect zone = ecran::zone_pour(GetParent());
    // SetSizeHints sets a minimum that holds all the content; it is cut back to the screen, or
    // SetSize could not go below it.
    SetMinSize({std::min(GetMinSize().x, zone.width), std::min(GetMinSize().y, zone.height)});
    SetSize(GetMinSize());
    CentreOnParent();
    return crees;
}

void DialogueTactile::sur_touche(wxKeyEvent& e) {
    // Looks just one key back: Tab then Enter presses the focused button, but any other key in
    // between makes Enter validate the window again.
    const bool trouve = std::exchange(parcourt_, e.GetKeyCode() == WXK_TAB);
    wxWindow* clavier = FindFocus();
    switch (e.GetKeyCode()) {
        case WXK_ESCAPE: abandonner(); return;
        case WXK_RETURN:
        case WXK_NUMPAD_ENTER:
            if (auto* controle = trouve ? dynamic_cast<tactile::Controle*>(clavier) : nullptr)
                controle->agir();
            else
                valider();
            return;
        case WXK_UP:
        case WXK_DOWN:
            if (liste_)
                liste_->parcourir(e.GetKeyCode() == WXK_UP ? -1 : 1);
            else
                e.Skip();
            return;
        default:
            // A text field keeps its own characters even beside a pad. What the pad doesn't take
            // is skipped, or the key would be lost.
            if (dynamic_cast<wxTextCtrl*>(clavier) || !pave_ || !pave_->frapper_touche(e)) e.Skip();
    }
}

namespace tactile {

namespace {

class Boite : public DialogueTactile {
public:
    Boite(wxWindow* parent, std::string_view titre, std::string_view dit, const std::vector<Pied>& boutons, bool oui_propose)
        : DialogueTactile(parent, titre),
          oui_propose_(oui_propose) {
        auto* ligne = texte(pile(), "", 12);
        ligne->SetLabelText(tr_libelle(dit));
        ligne->Wrap(FromDIP(520));
        pile()->SetMinSize(FromDIP(wxSize(420, 60)));
        std::vector<Pied> pieds = boutons;
        if (pieds.empty()) pieds = {{"OK", [this] { EndModal(wxID_OK); }, Genre::PRINCIPAL}};
        // Buttons that come without an action, as those of demander do, end the window by their
        // label, compared by content with the French word.
        for (Pied& pied : pieds)
            if (!pied.action)
                pied.action = [this, oui = pied.libelle == std::string_view("Oui")] { EndModal(oui ? wxID_YES : wxID_NO); };
        finir(pieds).back()->SetFocus();  // the space bar presses it
    }

private:
    // Where yes isn't proposed this gives wxID_CANCEL, which demander counts as a no just like
    // wxID_NO.
    void valider() override { EndModal(oui_propose_ ? wxID_YES : wxID_CANCEL); }

    const bool oui_propose_;
};

class DemandeNombre : public DialogueTactile {
public:
    DemandeNombre(wxWindow* parent, std::string_view titre, const Nombre& nombre)
        : DialogueTactile(parent, titre),
          titre_(titre),
          plafond_(nombre.plafond) {
        if (!nombre.precision.empty()) {
            auto* precision = texte(pile(), "", 11, C::TEXT2);
            precision->SetLabelText(nombre.precision);
            precision->Wrap(FromDIP(350));
        }
        poser_pave(pile(), {.decimales = nombre.decimales})->proposer(nombre.initial);
        finir({{a_traduire("Annuler"), [this] { abandonner(); }},
               {a_traduire("Valider"), [this] { valider(); }, Genre::PRINCIPAL}});
    }

private:
    // An empty pad counts as giving up. When the cashier takes back a huge number, the window
    // stays open with nothing proposed, so wxID_OK always comes with a value.
    void valider() override {
        const auto valeur = pave()->valeur();
        if (valeur && !confirmer_si_enorme(this, titre_, *valeur, plafond_)) return pave()->proposer({});
        EndModal(valeur ? wxID_OK : wxID_CANCEL);
    }

    const std::string titre_;
    const double plafond_;
};

}  // namespace

void dire(wxWindow* parent, std::string_view titre, std::string_view texte) {
    Boite(parent, titre, texte, {}, false).ShowModal();
}

bool demander(wxWindow* parent, std::string_view titre, std::string_view question, bool oui_propose) {
    // What is proposed is coloured, and the larger one.
    std::vector<DialogueTactile::Pied> boutons{{a_traduire("Oui"), {}}, {a_traduire("Non"), {}}};
    // finir stretches the last button, so the proposed answer is moved there before it is
    // coloured.
    if (oui_propose) std::swap(boutons[0], boutons[1]);
    boutons[1].genre = Genre::PRINCIPAL;
    return Boite(parent, titre, question, boutons, oui_propose).ShowModal() == wxID_YES;
}

// A value equal to the ceiling still passes without a question.
bool confirmer_si_enorme(wxWindow* parent, std::string_view titre, double valeur, double plafond) {
    return valeur <= plafond ||
           demander(parent, titre,
                    tr("{valeur} : est-ce bien ce que vous voulez saisir ?", {{"valeur", affichage::quantite(valeur)}}));
}

// A count from half to twice the expected amount passes: 5,000 against 50,000 is 0.1 times and is
// questioned. With fond, 200,000 against 50,000 is 4 times and only has to stay under
// MONTANT_ENORME, while 500,000 is 10 times, falls back to the narrow range and is questioned.
// When nothing is expected no ratio exists, and the ceiling alone decides.
std::string doute_sur_comptage(double compte, double attendu, bool fond) {
    const double fois = attendu > 0 ? compte / attendu : 0;
    const bool plausible =
        attendu <= 0 || (fond && fois > 2 && (fois < 9 || fois > 11)) ? compte <= MONTANT_ENORME : fois >= 0.5 && fois <= 2;
    if (plausible) return {};
    const double ecart = compte - attendu;
    return tr(ecart < 0
                  ? a_traduire("Vous avez compté {compte}, et le tiroir devrait contenir {attendu} : il manque {ecart}.")
                  : a_traduire("Vous avez compté {compte}, et le tiroir devrait contenir {attendu} : il y a {ecart} de trop."),
              {{"compte", affichage::argent(compte)},
               {"attendu", affichage::argent(attendu)},
               {"ecart", affichage::argent(std::abs(ecart))}}) +
           "\n\n" + tr("Est-ce bien ce que vous avez compté ?");
}

std::optional<double> demander_nombre(wxWindow* parent, std::string_view titre, const Nombre& nombre) {
    DemandeNombre demande(parent, titre, nombre);
    return demande.ShowModal() == wxID_OK ? demande.pave()->valeur() : std::nullopt;
}

}  // namespace tactile

#pragma once
// The windows that open over the till: a head, a body and big buttons, without a frame of the desktop's. Enter validates,
// Escape gives up, digits go to the number pad. They fit a screen of 1024 × 600.

#include "ui/caisse/pave_numerique.h"
#include "ui/outils/ecran.h"

class ListeTactile;

class DialogueTactile : public ui::Dialog, public ecran::SansDefilementAuto, public RienDessus, public AvecPlaceDesAvis {
public:
    /// Both texts stand in the head; the second, smaller one is composed.
    DialogueTactile(wxWindow* parent, std::string_view titre, std::string_view precision = {});

    int ShowModal() override;
    /// Beside its pad, above the buttons: one goes on typing while the server is away.
    wxRect place_des_avis() const override;

    /// A scan would end up as digits in the pad: what it held before them comes back. Null without a pad.
    PaveNumerique* pave() const { return pave_; }
    /// Whether the next scan ends this window, as "next sale" would.
    virtual bool cede_au_scan() { return false; }

    struct Pied {
        const char* libelle;
        ui::Action action;
        tactile::Genre genre = tactile::Genre::SECONDAIRE;
        int largeur = 150;  // the one that stretches has its least width
    };

protected:
    // Each is added to the body from top to bottom, or from left to right into a row.
    wxWindow* corps() const { return corps_; }
    wxBoxSizer* pile() const { return pile_; }
    wxBoxSizer* ligne(int proportion = 0);
    ui::StaticText* texte(wxSizer* dans, std::string_view francais, double corps = 11, const wxColour& couleur = ui::C::TEXT);
    PaveNumerique* poser_pave(wxSizer* dans, PaveNumerique::Options options = {});

    /// The buttons, the last one taking the room that is left. Lays the window out; the last call of a constructor.
    std::vector<tactile::Bouton*> finir(const std::vector<Pied>& boutons);

    /// What Enter does.
    virtual void valider() {}
    /// The arrows move in a list of the window wherever the keyboard is.
    void suivre_fleches(ListeTactile* liste) { liste_ = liste; }
    void abandonner() { EndModal(wxID_CANCEL); }

    /// The screen is low: pads and margins are smaller.
    const bool bas_;

private:
    void sur_touche(wxKeyEvent& e);

    wxWindow* corps_;
    wxBoxSizer *racine_, *pile_;
    PaveNumerique* pave_ = nullptr;
    ListeTactile* liste_ = nullptr;
    bool parcourt_ = false;  // the Tab key has just chosen a button: Enter presses it
};

namespace tactile {

/// Says something until it is pressed away. The title names what it is about; texts are in French or went through `tr`.
void dire(wxWindow* parent, std::string_view titre, std::string_view texte);
/// "Oui" alone does it: Enter and Escape say no, unless `oui_propose`.
bool demander(wxWindow* parent, std::string_view titre, std::string_view question, bool oui_propose = false);

// Beyond these, a till is more likely to have read a barcode, or slipped under a finger.
inline constexpr double MONTANT_ENORME = 9'999'999, QUANTITE_ENORME = 9'999;
/// False when the cashier takes such a number back.
bool confirmer_si_enorme(wxWindow* parent, std::string_view titre, double valeur, double plafond = MONTANT_ENORME);

/// What to ask about a count that is far from what the drawer should hold: a digit may be missing, or one too many. Empty for one
/// that may be right. In the morning, somebody may bring change: a `fond` is far off when it is short, or ten times as much.
std::string doute_sur_comptage(double compte, double attendu, bool fond = false);

struct Nombre {
    std::optional<double> initial = {};
    std::string precision = {};
    bool decimales = true;
    double plafond = MONTANT_ENORME;  // beyond it he is asked
};
/// One number from the pad; nothing when the cashier gives up.
std::optional<double> demander_nombre(wxWindow* parent, std::string_view titre, const Nombre& nombre = {});

}  // namespace tactile

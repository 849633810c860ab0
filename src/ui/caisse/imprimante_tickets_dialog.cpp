/*
 * Edits the ticket printer settings of this station and lets them be tried before they are saved.
 * montrer() copies settings into the controls and saisis() builds settings back from them; the
 * trial buttons and the saving both start from saisis(), so they act on what is on screen.
 * activer() greys out what the chosen mode and connection do not use. The installed printers are
 * listed on a separate thread, because the dialog must open without waiting for them.
 */
#include "ui/caisse/imprimante_tickets_dialog.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "ui/caisse/ticket_thermique.h"
#include "ui/outils/ecran.h"
#include "ui/outils/patienter.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

using namespace imprimante_tickets;

namespace {

constexpr const char* TITRE = "Imprimante à tickets";
// Wrapping width of the two explanatory texts, before scaling by FromDIP.
constexpr int PLI = 520;

// Turns a number of columns into its row in the paper list. saisis() does the reverse by indexing
// COLONNES, so the labels of that list must keep the order of the table. A width that is not in
// the table gives the table's size.
int position(int colonnes) {
    return static_cast<int>(std::ranges::find(COLONNES, colonnes) - std::begin(COLONNES));
}

}  // namespace

ImprimanteTicketsDialog::ImprimanteTicketsDialog(wxWindow* parent) : Dialog(parent, TITRE) {
    aide_ = "imprimante-tickets";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    auto* introduction = new ui::StaticText(
        corps,
        "Réglage de ce poste. En impression directe, le ticket, le X, le Z et le journal sortent tout de suite sur l'imprimante "
        "thermique, sans aperçu, et le tiroir-caisse branché sur elle peut s'ouvrir à chaque encaissement en espèces.",
        ui::font(10), ui::C::TEXT2);
    introduction->Wrap(FromDIP(PLI));

    auto* grille = new wxFlexGridSizer(2, FromDIP(wxSize(12, ui::ECART)));
    grille->AddGrowableCol(1);
    // Adds a label and its control as one row, and returns the control with its own type so that
    // it can be assigned to its member.
    const auto rangee = [&](const char* libelle, auto* controle) {
        grille->Add(new ui::StaticText(corps, libelle, ui::font(10), ui::C::TEXT2), 0, wxALIGN_CENTER_VERTICAL);
        grille->Add(controle, 0, wxEXPAND);
        return controle;
    };
    // The order matters: montrer() uses the direct flag as the row number and saisis() compares
    // the row with 1.
    mode_ = rangee("Impression", new ui::Choice(corps, {"Aperçu PDF, puis l'imprimante du système",
                                                        "Impression directe sur imprimante thermique (ESC/POS)"}));
    // The rows must follow the values of Liaison, since the selection is cast to it and back.
    liaison_ = rangee("Liaison", new ui::Choice(corps, {"Imprimante installée sur ce poste", "Imprimante en réseau (adresse IP)",
                                                        "Port ou périphérique"}));
    imprimante_ = rangee("Imprimante", new ui::ComboBox(corps));
    hote_ = rangee("Adresse IP", new ui::TextCtrl(corps));
    port_ = rangee("Port réseau", new ui::TextCtrl(corps));
    peripherique_ = rangee("Port ou périphérique", new ui::TextCtrl(corps, "/dev/usb/lp0   COM3   LPT1"));
    largeur_ = rangee("Largeur du papier",
                      new ui::Choice(corps, {"80 mm — 48 caractères", "80 mm — 42 caractères", "58 mm — 32 caractères"}));
    ui::Entrees pages;
    for (const auto& page : escpos::PAGES_CODES) pages.emplace_back(page.nom);
    // Set and read by its value, not by its row, so the order of the code pages is free.
    page_codes_ = rangee("Page de codes", new ui::Choice(corps, pages));
    auto* note =
        new ui::StaticText(corps, "Si les lettres accentuées sortent mal sur la page d'essai, essayez une autre page de codes.",
                           ui::font(9), ui::C::TEXT2);
    note->Wrap(FromDIP(PLI));
    couper_ = new ui::CheckBox(corps, "Couper le papier après chaque ticket");
    tiroir_ = new ui::CheckBox(corps, "Ouvrir le tiroir-caisse à chaque encaissement en espèces");
    essai_ = new ui::Button(corps, "Imprimer un essai", [this] {
        // The controls are read here, before the sending starts. The closure may refer to r
        // because essayer() runs it before returning.
        const Reglages r = saisis();
        essayer(TITRE, [&, page = ticket_thermique::composer(page_essai(r), r.papier)] { envoyer(page, r, tr("Essai")); });
    });
    ouvrir_ =
        new ui::Button(corps, "Ouvrir le tiroir", [this] { essayer("Tiroir-caisse", [r = saisis()] { ouvrir_tiroir(r); }); });

    auto* essais = new wxBoxSizer(wxHORIZONTAL);
    essais->Add(essai_);
    essais->Add(ouvrir_, 0, wxLEFT, FromDIP(ui::ECART));
    auto* pile = new wxBoxSizer(wxVERTICAL);
    const int ecart = FromDIP(ui::ECART);
    pile->Add(introduction, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::MARGE));
    pile->Add(grille, 0, wxEXPAND | wxBOTTOM, ecart);
    pile->Add(note, 0, wxEXPAND | wxBOTTOM, ecart);
    pile->Add(couper_, 0, wxBOTTOM, ecart);
    pile->Add(tiroir_, 0, wxBOTTOM, FromDIP(ui::MARGE));
    pile->Add(essais);
    corps->SetSizer(pile);
    composer(new ui::Entete(this, TITRE), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, "Enregistrer", {.action = [this] { enregistrer(); }, .habit = ui::Habit::PRIMAIRE})});
    ecran::dimensionner(this, FromDIP(wxSize(580, 640)), {520, 420});

    // Only these two choices decide what is enabled, so only they are listened to.
    for (ui::Choice* choix : {mode_, liaison_}) choix->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { activer(); });
    // Comes before the search for printers, so that the saved name is already in the box when the
    // list arrives and can be put back.
    montrer(imprimante_tickets::lire());
    proposer_imprimantes();
    CentreOnParent();
}

void ImprimanteTicketsDialog::montrer(const Reglages& r) {
    mode_->SetSelection(r.direct);
    liaison_->SetSelection(r.liaison);
    imprimante_->mettre(r.imprimante);
    hote_->mettre(r.hote);
    port_->mettre(std::to_string(r.port));
    peripherique_->mettre(r.peripherique);
    largeur_->SetSelection(position(r.papier.colonnes));
    page_codes_->mettre(r.papier.page_codes);
    couper_->SetValue(r.papier.couper);
    tiroir_->SetValue(r.tiroir);
    // Setting a selection from code sends no wxEVT_CHOICE, so the enabling has to be refreshed by
    // hand.
    activer();
}

// Reads the controls whether or not they are enabled, so an address typed for the network is kept
// when the station goes back to PDF.
Reglages ImprimanteTicketsDialog::saisis() const {
    const auto texte = [](const auto* champ) { return std::string(rogner(champ->valeur())); };
    const std::string port = texte(port_);
    // An empty port gives the default of Reglages, and text that is not a number gives 0. The
    // clamp below keeps the value fit for an int: 70000 becomes 65536, one above the highest port,
    // and -5 becomes 0, so an entry out of range does not turn into some other usable port.
    const auto numero = port.empty() ? Reglages().port : lire_entier(port).value_or(0);
    return {.direct = mode_->GetSelection() == 1,
            .liaison = static_cast<Liaison>(liaison_->GetSelection()),
            .imprimante = texte(imprimante_),
            .hote = texte(hote_),
            .port = static_cast<int>(std::clamp<std::int64_t>(numero, 0, 65536)),
            .peripherique = texte(peripherique_),
            .papier = {.colonnes = COLONNES[largeur_->GetSelection()],
                       .page_codes = page_codes_->valeur(),
                       .couper = couper_->GetValue()},
            .tiroir = tiroir_->GetValue()};
}

// The shared controls need direct printing only; the fields of a connection also need that
// connection to be chosen. In PDF mode only the mode itself stays open.
void ImprimanteTicketsDialog::activer() {
    const bool direct = mode_->GetSelection() == 1;
    const int liaison = liaison_->GetSelection();
    for (wxWindow* w : std::initializer_list<wxWindow*>{liaison_, largeur_, page_codes_, couper_, tiroir_, essai_, ouvrir_})
        w->Enable(direct);
    imprimante_->Enable(direct && liaison == SYSTEME);
    hote_->Enable(direct && liaison == RESEAU);
    port_->Enable(direct && liaison == RESEAU);
    peripherique_->Enable(direct && liaison == PERIPHERIQUE);
}

void ImprimanteTicketsDialog::proposer_imprimantes() {
    // The system may take seconds to answer. The thread ends by itself.
    std::thread([this, repondre = retours_.reponse()] {
        // installees() is called while the closure is being built, so the slow part runs on the
        // detached thread. Only the body of the closure touches the controls.
        repondre([this, noms = installees()] {
            // Taken when the answer arrives, not when it was asked for: the user may have typed a
            // name meanwhile, and it must survive the refill.
            const std::string choisie = imprimante_->valeur();
            imprimante_->remplir(noms);
            imprimante_->mettre(choisie);
        });
    }).detach();
}

// Runs the sending behind a waiting box and shows an Echec as a warning, leaving the dialog open
// for another try. Other exceptions pass through.
void ImprimanteTicketsDialog::essayer(const char* titre, const std::function<void()>& envoi) {
    try {
        ui::patienter(this, titre, [&](const ui::Avancement&) { envoi(); });
    } catch (const Echec& e) {
        ui::messageBox(e.what(), titre, wxOK | wxICON_WARNING, this);
    }
}

void ImprimanteTicketsDialog::enregistrer() {
    const Reglages r = saisis();
    try {
        // The namespace is spelled out because the plain name would find this method first.
        imprimante_tickets::enregistrer(r);
    } catch (const std::exception& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
        // The dialog stays open with what was typed, and nothing is logged as changed.
        return;
    }
    action("Imprimante à tickets du poste : %s", {r.direct ? "impression directe" : "PDF"});
    EndModal(wxID_OK);
}

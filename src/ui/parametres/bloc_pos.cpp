/*
 * Builds the point-of-sale settings and keeps the counter client as a code in a hidden field, with
 * a label beside it that shows his name. Picking a client writes the code into that field first,
 * then montrer_client() draws the label from it again, so the label holds no value of its own.
 * activer() greys the controls and shows or hides the note.
 */
#include "ui/parametres/bloc_pos.h"

#include "modules/modeles.h"
#include "ui/caisse/dialogues_caisse.h"
#include "utils/langues.h"

using ui::C;

static constexpr const char* CLIENT = "pos_client_comptoir_code";

BlocPos::BlocPos(MiseEnPage& page, Saisies& saisies) : saisies_(saisies), page_(page.page()) {
    page.rangee({"pos_mode_facturation"});
    note_ = page.legende("Module Facturation fermé : les ventes restent des tickets. Ce choix s'appliquera à son ouverture.");
    note_->Hide();

    // His code is kept in a field that nobody sees: he is picked among all clients, whatever their number.
    saisies.creer(page_, CLIENT).fenetre()->Hide();
    client_ = new ui::StaticText(page_, "", ui::font(10), C::TEXT, wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
    client_->SetToolTip(
        "Client des factures établies pour les ventes sans client. Obligatoire quand toutes les ventes sont "
        "facturées.");
    choisir_ = new ui::Button(page_, "Choisir...", [this] { choisir_client(); });
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(client_, 1, wxALIGN_CENTER_VERTICAL);
    rangee->Add(choisir_, 0, wxLEFT, ui::a_l_echelle(page_, ui::ECART));
    page.pile()->Add(rangee, 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(page_, ui::ECART));
    page.rangee({"pos_mdp_caissier"});
    page.rangee({"pos_cumul_origine"});
    montrer_client();
}

void BlocPos::montrer_client() {
    const std::string code = saisies_.valeur(CLIENT).texte();
    std::string nom = tr("(aucun)");
    // A code that matches no client still shows in brackets after an empty name, so a lost link
    // stays visible; only an empty code gives "(aucun)".
    if (!code.empty()) {
        const auto client = modeles::par_code(saisies_.db(), CLIENTS, code);
        nom = (client ? client->texte("raison_sociale") : "") + " (" + code + ")";
    }
    client_->SetLabelText(tr("Client comptoir : {client}", {{"client", nom}}));
}

void BlocPos::choisir_client() {
    // A cancelled dialog gives no code, and the field and label keep what they had.
    if (const auto code = ChoixClientDialog(page_, saisies_.db(), "Client comptoir").demander()) {
        saisies_.champ(CLIENT).mettre(*code);
        montrer_client();
    }
}

void BlocPos::activer(bool module, bool facturation) {
    for (const char* colonne : {"pos_mode_facturation", "pos_mdp_caissier", "pos_cumul_origine"})
        saisies_.activer(colonne, module);
    client_->Enable(module);
    choisir_->Enable(module);
    // The note is wanted only with the module on and invoicing off. When it is already as wanted,
    // the page is not laid out again.
    if (note_->IsShown() == (module && !facturation)) return;
    note_->Show(module && !facturation);
    page_->Layout();
}

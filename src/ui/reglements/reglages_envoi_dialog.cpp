#include "ui/reglements/reglages_envoi_dialog.h"

#include "base/nombres.h"
#include "ui/outils/ecran.h"
#include "utils/langues.h"

#include <algorithm>

using namespace envoi_service;

static constexpr const char* TITRE = "Réglages d'envoi";

ReglagesEnvoiDialog::ReglagesEnvoiDialog(wxWindow* parent) : Dialog(parent, TITRE) {
    aide_ = "envoi";
    const Reglages r = lire_reglages();
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    auto* explication = new ui::StaticText(
        corps,
        "Les e-mails partent par le serveur d'envoi (SMTP) de votre fournisseur de messagerie, avec votre adresse. Chez la "
        "plupart d'entre eux (Gmail, Outlook…), il faut créer un « mot de passe d'application » : le mot de passe habituel du "
        "compte est refusé.",
        ui::font(9), ui::C::TEXT2);
    explication->Wrap(FromDIP(500));
    const auto champ = [&](const char* libelle, const std::string& valeur, const char* indice = "") {
        return new FormField(corps, libelle, {.indice = indice, .defaut = valeur});
    };
    hote_ = champ("Serveur d'envoi (SMTP)", r.hote, a_traduire("smtp.exemple.com"));
    ui::Entrees securites;
    for (const Securite& s : SECURITES) securites.emplace_back(s.libelle);
    const auto securite = choice_field(corps, "Sécurité", securites);
    securite_ = securite.choix;
    port_ = champ("Port", std::to_string(r.port));
    utilisateur_ = champ("Identifiant", r.utilisateur);
    mot_de_passe_ = new FormField(corps, "Mot de passe", {.mot_de_passe = true});
    expediteur_ = champ("Adresse de l'expéditeur", r.expediteur);
    nom_ = champ("Nom de l'expéditeur", r.nom);
    indicatif_ = champ("Indicatif du pays (WhatsApp)", r.indicatif, "Celui de la société");
    auto* note =
        new ui::StaticText(corps,
                           "L'indicatif complète les numéros saisis sans lui (074 12 34 56). Le mot de passe reste sur ce "
                           "poste ; laissé vide, celui déjà retenu est conservé.",
                           ui::font(9), ui::C::TEXT2);
    note->Wrap(FromDIP(500));

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(explication, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(hote_, 0, wxEXPAND);
    pile->Add(form_row({securite.panneau, port_}), 0, wxEXPAND);
    pile->Add(form_row({utilisateur_, mot_de_passe_}), 0, wxEXPAND);
    pile->Add(form_row({expediteur_, nom_}), 0, wxEXPAND);
    pile->Add(indicatif_, 0, wxEXPAND);
    pile->Add(note, 0, wxEXPAND);
    corps->SetSizer(pile);
    composer(new ui::Entete(this, "Réglages d'envoi de ce poste"), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, "Enregistrer", {.action = [this] { enregistrer(); }, .habit = ui::Habit::PRIMAIRE})},
             new ui::Button(this, "Envoyer un essai", [this] { essayer(); }));
    ecran::dimensionner(this, FromDIP(wxSize(560, 640)), {520, 420});

    const auto connue = std::ranges::find(SECURITES, r.securite, &Securite::code);
    securite_->SetSelection(static_cast<int>(connue - SECURITES.begin()));
    securite_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) {
        port_->mettre(std::to_string(SECURITES[static_cast<std::size_t>(securite_->GetSelection())].port));
    });
    hote_->ctrl()->SetFocus();
}

Reglages ReglagesEnvoiDialog::saisis() const {
    return {.hote = hote_->valeur(),
            .port = static_cast<int>(std::clamp<std::int64_t>(lire_entier(port_->valeur()).value_or(0), 0, 65536)),
            .securite = SECURITES[static_cast<std::size_t>(securite_->GetSelection())].code,
            .utilisateur = utilisateur_->valeur(),
            .expediteur = expediteur_->valeur(),
            .nom = nom_->valeur(),
            .indicatif = indicatif_->valeur()};
}

std::optional<std::string> ReglagesEnvoiDialog::mot_de_passe() const {
    const std::string tape = mot_de_passe_->valeur();
    return tape.empty() ? std::nullopt : std::optional(tape);
}

void ReglagesEnvoiDialog::essayer() {
    const Reglages r = saisis();
    try {
        const wxBusyCursor occupe;
        envoyer_courriel(r, mot_de_passe(), r.expediteur, tr("Essai d'envoi depuis Vernalis"),
                         tr("Si vous lisez ce message, l'envoi par e-mail est bien réglé."));
    } catch (const std::exception& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
        return;
    }
    ui::messageBox(tr("Essai envoyé à {adresse}.", {{"adresse", r.expediteur}}), TITRE, wxOK | wxICON_INFORMATION, this);
}

void ReglagesEnvoiDialog::enregistrer() {
    try {
        enregistrer_reglages(saisis(), mot_de_passe());
        EndModal(wxID_OK);
    } catch (const std::exception& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
    }
}

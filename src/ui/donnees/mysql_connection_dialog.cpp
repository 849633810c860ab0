/*
 * Asks for what is needed to reach a MariaDB or MySQL base, and hands it over as a Row. The flag
 * `creation` changes the wording alone; the fields and the check are the same both ways. The main
 * button runs valider, which closes with wxID_OK once the required fields are filled, and the
 * caller then reads get_values. No connection is tried here.
 */
#include "ui/donnees/mysql_connection_dialog.h"

#include "base/nombres.h"
#include "utils/langues.h"

static constexpr int LARGEUR = 520;

MysqlConnectionDialog::MysqlConnectionDialog(wxWindow* parent, bool creation)
    : Dialog(parent, creation ? "Nouvelle base MariaDB ou MySQL" : "Connexion MariaDB ou MySQL") {
    aide_ = "postes-connectes";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    auto* aide = new ui::StaticText(corps,
                                    creation ? "Le serveur créera la base, ou prendra celle de ce nom si elle est encore vide."
                                             : "Les postes d'un même magasin ouvrent la même base.",
                                    ui::font(10), ui::C::TEXT2);
    aide->Wrap(FromDIP(LARGEUR));
    pile->Add(aide, 0, wxEXPAND | wxBOTTOM, FromDIP(10));
    // The defaults fill host, port and base, so that on a usual local server the user and the
    // password are what remains to type.
    hote_ = new FormField(corps, "Serveur : nom ou adresse", {.obligatoire = true, .defaut = "localhost"});
    port_ = new FormField(corps, "Port", {.defaut = "3306"});
    auto* adresse = new wxBoxSizer(wxHORIZONTAL);
    adresse->Add(hote_, 3);
    adresse->Add(port_, 1, wxLEFT, FromDIP(10));
    pile->Add(adresse, 0, wxEXPAND);
    base_ = new FormField(corps, "Nom de la base", {.obligatoire = true, .defaut = "vernalis"});
    pile->Add(base_, 0, wxEXPAND);
    utilisateur_ = new FormField(corps, "Utilisateur", {.obligatoire = true});
    mot_de_passe_ = new FormField(corps, "Mot de passe", {.mot_de_passe = true});
    pile->Add(form_row({utilisateur_, mot_de_passe_}), 0, wxEXPAND);
    corps->SetSizer(pile);
    corps->SetMinSize(FromDIP(wxSize(LARGEUR, -1)));
    composer(new ui::Entete(this, creation ? "Création d'une base MariaDB ou MySQL" : "Connexion à une base MariaDB ou MySQL"),
             corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, creation ? "Créer la base" : "Se connecter",
                             {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE})});
    CentreOnParent();
}

/// Where the first word is missing; after a refusal, on what is most often wrong.
int MysqlConnectionDialog::ShowModal() {
    // An empty user comes before the password. Selecting the whole content lets the next key
    // replace a value that was refused.
    FormField* ou = utilisateur_->valeur().empty() ? utilisateur_ : mot_de_passe_;
    ou->ctrl()->SetFocus();
    ou->ctrl()->SelectAll();
    return Dialog::ShowModal();
}

Row MysqlConnectionDialog::get_values() const {
    // A port that lire_entier can't read goes out as an empty Value, not as 0, and valider doesn't
    // stop on it.
    const auto port = lire_entier(port_->valeur());
    return {{"host", hote_->valeur()},
            {"port", port ? Value(*port) : Value()},
            {"database", base_->valeur()},
            {"user", utilisateur_->valeur()},
            {"password", mot_de_passe_->valeur()}};
}

void MysqlConnectionDialog::valider() {
    FormField* premier = nullptr;
    // The loop goes on after a missing field, so that all three are marked in one go. Old errors
    // are cleared first, and the focus goes to the first field still empty.
    for (FormField* champ : {hote_, base_, utilisateur_}) {
        champ->clear_error();
        if (!champ->valeur().empty()) continue;
        champ->set_error(tr("Champ requis."));
        if (!premier) premier = champ;
    }
    premier ? premier->ctrl()->SetFocus() : EndModal(wxID_OK);
}

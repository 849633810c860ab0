/*
 * Collects the parameters of a Firebird connection in a form that follows two radio buttons: a
 * file on this station, or a server. adapter applies that choice to the fields, labels, help text
 * and window size, and runs once at the end of the constructor, then at each change. The test and
 * the confirmation both go through valider first. get_values turns the fields as they stand into a
 * Row, which is what the caller takes away after wxID_OK.
 */
#include "ui/donnees/firebird_connection_dialog.h"

#include "base/fichiers.h"
#include "base/nombres.h"
#include "config/chemins.h"
#include "db/firebird_client.h"
#include "services/donnees/diagnostic_firebird.h"
#include "services/donnees/firebird_dossier_bases.h"
#include "ui/outils/ecran.h"
#include "utils/langues.h"
#include "utils/reseau.h"

#include <wx/filedlg.h>

// In device-independent pixels: the least width of the form, and the width at which adapter wraps
// the help text.
static constexpr int LARGEUR = 560;

// Also serves adapter as a mark: a field that still holds exactly this path is taken as untouched
// by the user.
static std::string fichier_par_defaut() {
    return fichiers::en_texte(user_data_path("data/vernalis.vnl"));
}

FirebirdConnectionDialog::FirebirdConnectionDialog(wxWindow* parent, Mode mode, const Row& prerempli)
    : Dialog(parent, mode == CREER ? "Nouvelle base Firebird" : "Connexion Firebird"),
      creation_(mode == CREER) {
    // Qualified because this class has an aide_ of its own, the help text in the form, which hides
    // the help topic of the base class.
    Dialog::aide_ = "postes-connectes";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    // Puts fields side by side on one line, each with its share of the width: {hote_, 3} and
    // {port_, 1} give the host three quarters of what the gap leaves.
    const auto rangee = [&](std::initializer_list<std::pair<wxWindow*, int>> champs) {
        auto* r = new wxBoxSizer(wxHORIZONTAL);
        for (const auto& [champ, part] : champs) {
            if (!r->IsEmpty()) r->AddSpacer(FromDIP(10));
            r->Add(champ, part);
        }
        pile->Add(r, 0, wxEXPAND);
    };

    embarque_ = new ui::RadioButton(corps, "Embarqué — base sur ce poste, aucun serveur à installer", wxRB_GROUP);
    serveur_ = new ui::RadioButton(corps, "Serveur Firebird — base partagée entre plusieurs postes");
    pile->Add(embarque_);
    pile->Add(serveur_, 0, wxTOP, FromDIP(4));
    aide_ = new ui::StaticText(corps, "", ui::font(10), ui::C::TEXT2);
    pile->AddSpacer(FromDIP(10));
    pile->Add(aide_, 0, wxEXPAND | wxBOTTOM, FromDIP(10));

    hote_ = new FormField(corps, "Hôte (serveur Firebird)", {.obligatoire = true, .defaut = "localhost"});
    port_ = new FormField(corps, "Port", {.defaut = "3050"});
    rangee({{hote_, 3}, {port_, 1}});
    base_ = new FormField(corps, "Fichier (.vnl, .fdb)", {.obligatoire = true});
    parcourir_ = new ui::Button(corps, "Parcourir...", [this] { parcourir(); });
    auto* place = new wxBoxSizer(wxHORIZONTAL);
    place->Add(base_, 1);
    auto* sous_etiquette = new wxBoxSizer(wxVERTICAL);
    // The margin equals the height of a field's label, which brings the button level with the
    // input box instead of the label.
    sous_etiquette->Add(parcourir_, 0, wxTOP, FromDIP(FieldBox::HAUTEUR_ETIQUETTE));
    place->Add(sous_etiquette, 0, wxLEFT, FromDIP(ui::ECART));
    pile->Add(place, 0, wxEXPAND);
    utilisateur_ = new FormField(corps, "Utilisateur", {.obligatoire = true, .defaut = firebird_client::UTILISATEUR_EMBARQUE});
    mot_de_passe_ = new FormField(corps, "Mot de passe", {.obligatoire = true, .mot_de_passe = true});
    role_ = new FormField(corps, "Rôle (optionnel)");
    rangee({{utilisateur_, 1}, {mot_de_passe_, 1}, {role_, 1}});
    corps->SetSizer(pile);
    corps->SetMinSize(FromDIP(wxSize(LARGEUR, -1)));

    if (firebird_client::mode_connexion(prerempli) == firebird_client::MODE_SERVEUR) serveur_->SetValue(true);
    // A key that is absent or empty leaves the default of the field, such as "localhost" or
    // "3050".
    for (const auto& [champ, cle] : {std::pair{hote_, "host"}, {port_, "port"}, {base_, "database"}})
        if (!prerempli.est_vide(cle)) champ->mettre(prerempli.texte(cle));

    for (auto* choix : {embarque_, serveur_}) choix->Bind(wxEVT_RADIOBUTTON, [this](wxCommandEvent&) { adapter(); });
    // Typing another host can turn the server into this station or into a distant one, which
    // decides whether browsing makes sense.
    hote_->ctrl()->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { adapter_parcourir(); });
    tester_ = new ui::Button(this, "Tester", [this] { tester(); });
    tester_->SetToolTip(creation_ ? "Vérifie que la base pourra être créée, sans la créer"
                                  : "Essaie la connexion avec ces paramètres, sans rien enregistrer");
    composer(
        new ui::Entete(this, creation_ ? "Création d'une base Firebird" : "Connexion à une base Firebird"), corps,
        {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}), new ui::Button(this, creation_ ? "Créer la base" : "Se connecter",
                                                                              {.action =
                                                                                   [this] {
                                                                                       if (valider()) EndModal(wxID_OK);
                                                                                   },
                                                                               .habit = ui::Habit::PRIMAIRE})},
        tester_);
    // Comes last, because it touches the fields and the browse button, and sizes the window
    // through the sizer that must already be in place.
    adapter();
}

/// Where the first word is missing; after a refusal, on what is most often wrong.
int FirebirdConnectionDialog::ShowModal() {
    // The password is shown only for a server, where it takes the focus if a base is already
    // named. An empty base field comes first in both modes.
    FormField* ou = mot_de_passe_->IsShown() ? mot_de_passe_ : base_;
    if (base_->valeur().empty()) ou = base_;
    ou->ctrl()->SetFocus();
    ou->ctrl()->SelectAll();
    return Dialog::ShowModal();
}

// Host, port and password are present only for a server; an embedded connection has no such keys
// at all. An empty role or host becomes a null Value, and so does a port that can't be read as an
// integer.
Row FirebirdConnectionDialog::get_values() const {
    const auto ou_rien = [](const std::string& texte) { return texte.empty() ? Value() : Value(texte); };
    Row valeurs = {{"mode", sur_serveur() ? firebird_client::MODE_SERVEUR : firebird_client::MODE_EMBARQUE},
                   {"database", base_->valeur()},
                   {"user", utilisateur_->valeur()},
                   {"role", ou_rien(role_->valeur())}};
    if (sur_serveur()) {
        const auto port = lire_entier(port_->valeur());
        valeurs.mettre("host", ou_rien(hote_->valeur())).mettre("port", port ? Value(*port) : Value());
        valeurs.mettre("password", mot_de_passe_->valeur());
    }
    return valeurs;
}

// Can be run again at will: it derives the whole state of the form from the radio buttons, and
// keeps what was typed in the fields it hides.
void FirebirdConnectionDialog::adapter() {
    const bool serveur = sur_serveur();
    for (FormField* champ : {hote_, port_, mot_de_passe_}) {
        champ->clear_error();
        champ->Show(serveur);
    }
    if (serveur) {
        // A local default path means nothing to a server, so it is cleared, while a path the user
        // chose is kept. When a base is being created, going back to embedded mode fills the empty
        // field with the default again.
        if (base_->valeur() == fichier_par_defaut()) base_->mettre("");
        base_->set_label("Base : alias ou chemin sur le serveur",
                         "vernalis   ou   D:\\Bases\\vernalis.fdb   ou   /srv/firebird/vernalis.fdb");
    } else {
        if (creation_ && base_->valeur().empty()) base_->mettre(fichier_par_defaut());
        base_->set_label("Fichier (.vnl, .fdb)", "");
    }
    aide_->SetLabel(std::string_view(
        serveur && creation_
            ? "La base sera créée par le serveur, pas par ce poste. Indiquez un simple nom de fichier (ex. SOCIETE2027.fdb) : un "
              "serveur réglé sur un dossier de bases (DatabaseAccess = Restrict) l'y crée. Sinon, un alias déjà déclaré dans son "
              "databases.conf, ou un chemin complet du SERVEUR."
        : serveur
            ? "Aucun dossier n'a à être partagé : c'est le serveur qui ouvre la base. Indiquez son alias, déclaré dans le "
              "databases.conf du serveur (recommandé — demandez-le à l'administrateur), ou son chemin tel que le SERVEUR le "
              "voit."
        : creation_ ? "Le fichier sera créé sur ce poste, à l'emplacement indiqué."
                    : ""));
    aide_->Wrap(FromDIP(LARGEUR));
    aide_->Show(serveur || creation_);
    adapter_parcourir();
    // Before the first display, the sizer sets both the size and the minimum size of the window,
    // and there is nothing on screen to correct yet.
    if (!IsShown()) return GetSizer()->SetSizeHints(this);
    // Lifts the minimum set by SetSizeHints, which would otherwise keep the window from shrinking
    // when the server fields go away.
    SetMinSize(wxDefaultSize);
    GetSizer()->Fit(this);
    ecran::borner_dialog(this);  // it may have grown out of the screen
}

/// The files of a server can be walked through on the server alone.
void FirebirdConnectionDialog::adapter_parcourir() {
    parcourir_->Show(!sur_serveur() || reseau::est_ce_poste(hote_->valeur()));
    Layout();
}

void FirebirdConnectionDialog::parcourir() {
    const wxString filtres =
        en_wx(tr("Fichier Vernalis, base Firebird") + " (*.vnl;*.fdb)|*.vnl;*.fdb;*.FDB|" + tr("Tous les fichiers") + " (*.*)|*");
    // No question about a file of that name: it is never replaced.
    wxFileDialog choix(
        this, en_wx(creation_ ? tr("Emplacement de la nouvelle base Firebird") : tr("Sélectionner le fichier Firebird")),
        wxString(), creation_ ? wxS("vernalis.vnl") : wxS(""), filtres, creation_ ? wxFD_SAVE : wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    // Cancelling leaves the field as it was.
    if (choix.ShowModal() == wxID_OK) base_->mettre(en_utf8(choix.GetPath()));
}

// Hidden fields are not required: host and password count only for a server. The port may stay
// empty, and get_values then gives a null. The errors of earlier attempts are cleared first, and
// the focus goes to the first gap in the order of the list, base before host.
bool FirebirdConnectionDialog::valider() {
    std::vector<FormField*> exiges = {base_, utilisateur_};
    if (sur_serveur()) exiges.insert(exiges.end(), {hote_, mot_de_passe_});
    FormField* premier = nullptr;
    for (FormField* champ : exiges) {
        champ->clear_error();
        if (!champ->valeur().empty()) continue;
        champ->set_error(tr("Champ requis."));
        if (!premier) premier = champ;
    }
    if (premier) premier->ctrl()->SetFocus();
    return !premier;
}

void FirebirdConnectionDialog::tester() {
    // The test needs the same fields as the confirmation, so an incomplete form stops here with
    // its errors marked.
    if (!valider()) return;
    diagnostic_firebird::Essai essai;
    {
        // The inner block ends the busy cursor before the message box opens; essai is declared
        // outside it to survive.
        const wxBusyCursor occupe;
        essai = diagnostic_firebird::tester(get_values(), creation_);
    }
    ui::messageBox(essai.message, "Test de la connexion", wxOK | (essai.reussi ? wxICON_INFORMATION : wxICON_ERROR), this);
}

/*
 * Holds what the panels of the data window share: stacking widgets in one column, choosing a file,
 * keeping a status line, and checking that no other station works in the base. A derived panel
 * fills pile_ from its constructor through these helpers, and its actions then report through dire
 * or boite. ligne_etat has to come before the first dire, which writes to the label made there.
 * Two free functions, a report window and a time stamp for file names, serve other screens too.
 */
#include "ui/donnees/panneau_donnees.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "services/donnees/copie_base.h"
#include "services/postes/presence.h"
#include "ui/outils/presse_papiers.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/filedlg.h>

using ui::C;

// db_ is bound to the reference inside contexte_, which is declared before it and so is already
// built. Derived panels add to pile_, while the outer sizer gives the margin around it.
PanneauDonnees::PanneauDonnees(wxWindow* parent, Contexte contexte)
    : Panel(parent),
      contexte_(std::move(contexte)),
      db_(contexte_.db),
      pile_(new wxBoxSizer(wxVERTICAL)) {
    SetBackgroundColour(C::CARD);
    auto* marge = new wxBoxSizer(wxVERTICAL);
    marge->Add(pile_, 1, wxEXPAND | wxALL, FromDIP(MARGE));
    SetSizer(marge);
}

// `sous` is the gap below the widget, before scaling. wxBOTTOM is added to whatever flags are
// passed, so that the gap holds for left-aligned buttons too.
void PanneauDonnees::ajouter(wxWindow* champ, int sous, int drapeaux) {
    pile_->Add(champ, 0, drapeaux | wxBOTTOM, FromDIP(sous));
}

ui::StaticText* PanneauDonnees::paragraphe(std::string_view texte, const wxColour& couleur) {
    auto* ligne = new ui::StaticText(this, texte, ui::font(10), couleur);
    ligne->Wrap(FromDIP(PLI));
    ajouter(ligne);
    return ligne;
}

void PanneauDonnees::base_active() {
    const auto fichier = copie_base::fichier({db_.moteur(), db_.conn_params()});
    const std::string nom = db_.conn_params().texte("database"), hote = db_.conn_params().texte("host");
    ajouter(new ui::StaticText(this, "Base de données active :", ui::bold(10), C::TEXT2), 4);
    auto* ligne = new ui::StaticText(this, "");
    // A base with a file is named by its path. Otherwise the name is used, with the host when
    // there is one: base "magasin" on host "serveur1" shows "magasin — serveur1".
    ligne->SetLabelText(!fichier.empty() ? fichiers::en_texte(fichier)
                        : nom.empty()    ? tr("(inconnu)")
                        : hote.empty()   ? nom
                                         : nom + " — " + hote);
    ligne->Wrap(FromDIP(PLI));
    ajouter(ligne, MARGE);
}

ui::TextCtrl* PanneauDonnees::choix_fichier(std::string_view libelle, std::string_view titre, const std::string& filtre) {
    ajouter(new ui::StaticText(this, libelle), 4);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    auto* champ = new ui::TextCtrl(this);
    rangee->Add(champ, 1, wxALIGN_CENTRE_VERTICAL | wxRIGHT, FromDIP(ui::ECART));
    // The button's action outlives this call, so the title is copied from its string_view into a
    // string. It is translated at the click, and a cancelled dialog leaves the field as it was.
    rangee->Add(new ui::Button(this, "Parcourir...",
                               [this, champ, titre = std::string(titre), filtre] {
                                   wxFileDialog choix(this, en_wx(tr(titre)), wxString(), wxString(), en_wx(filtre),
                                                      wxFD_OPEN | wxFD_FILE_MUST_EXIST);
                                   if (choix.ShowModal() == wxID_OK) champ->mettre(en_utf8(choix.GetPath()));
                               }),
                0, wxALIGN_CENTRE_VERTICAL);
    pile_->Add(rangee, 0, wxEXPAND | wxBOTTOM, FromDIP(MARGE));
    return champ;
}

ui::Button* PanneauDonnees::bouton(std::string_view libelle, ui::Action action, ui::Habit habit) {
    auto* bouton = new ui::Button(this, libelle, {.action = std::move(action), .habit = habit});
    ajouter(bouton, 10, wxALIGN_LEFT);
    // The first primary button added becomes the one for Enter; later ones don't take its place.
    if (!principal_ && habit == ui::Habit::PRIMAIRE) principal_ = bouton;
    return bouton;
}

void PanneauDonnees::ligne_etat(int pli) {
    // The width is kept because dire must wrap each new text again.
    pli_etat_ = pli;
    etat_ = new ui::StaticText(this, "", ui::font(9), C::TEXT2);
    etat_->Wrap(FromDIP(pli));
    ajouter(etat_, MARGE);
}

void PanneauDonnees::dire(const std::string& etat) {
    etat_->SetLabelText(etat);
    etat_->Wrap(FromDIP(pli_etat_));
    // A longer text may change the height of the panel, so the layout is redone here, then in the
    // parent, and then the scrolled extent of the page is recomputed.
    Layout();
    GetParent()->Layout();
    if (wxWindow* page = GetGrandParent()) page->FitInside();  // it scrolls
}

bool PanneauDonnees::est_seul(std::string_view titre) {
    std::string autres;
    sans_echec("ui.donnees", [&] {
        // This station itself and the phones don't count; each other station adds one line with
        // its user and its name. An empty list therefore means that nobody else was found.
        for (const Row& poste : postes::postes_connectes(db_))
            if (!poste.vrai("moi") && !poste.texte("version_logiciel").starts_with("mobile"))  // phones are served by this one
                autres +=
                    "\n  •  " + poste.texte("utilisateur_nom", poste.texte("utilisateur_login")) + " — " + poste.texte("poste");
    });
    if (autres.empty()) return true;
    boite(tr("D'autres postes travaillent sur cette base : fermez-y le logiciel, puis recommencez.") + "\n" + autres, titre,
          wxOK | wxICON_WARNING);
    return false;
}

std::optional<std::filesystem::path> PanneauDonnees::fichier_choisi(const ui::TextCtrl* champ, std::string_view sinon) {
    const auto chemin = fichiers::depuis_maison(rogner(champ->valeur()));
    // The overload with an error_code reports failure as false instead of throwing. A folder, like
    // a missing path, ends in the message `sinon`.
    std::error_code absent;
    if (std::filesystem::is_regular_file(chemin, absent)) return chemin;
    boite(sinon, "Aucun fichier", wxOK | wxICON_INFORMATION);
    return {};
}

void montrer_rapport(wxWindow* parent, std::string_view titre, const std::string& texte) {
    ui::Dialog fenetre(parent, titre);
    fenetre.SetBackgroundColour(C::CARD);
    auto* corps = new ui::TextCtrl(&fenetre, "", wxTE_MULTILINE | wxTE_READONLY);
    corps->mettre(texte);
    corps->SetMinSize(ui::a_l_echelle(fenetre, wxSize(600, 340)));
    // The copy button holds `texte` by reference, which is sound because ShowModal returns before
    // the argument goes away.
    fenetre.composer(nullptr, corps,
                     {ui::bouton_copier(&fenetre, [&] { return texte; }),
                      new ui::Button(&fenetre, "Fermer", {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK})});
    fenetre.CentreOnParent();
    fenetre.ShowModal();
}

std::string tampon_de_fichier() {
    // Sixteen characters are the length of "2025-03-14 09:30": the stamp stops at the minute, and
    // two calls within one minute give the same name.
    return instant_compact(maintenant().substr(0, 16));
}

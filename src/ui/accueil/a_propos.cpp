/*
 * Builds and runs the modal box that shows the program's version and the base in use, and lets the
 * user copy these details for support. Two of its buttons, both conditional, lead to another
 * version of the program. They only end the box with a code of their own; the work starts after
 * ShowModal() has returned, with the main window as parent. If that work succeeds and the main
 * window agrees to close, a restart is requested.
 */
#include "ui/accueil/a_propos.h"

#include "base/fichiers.h"
#include "config/produit.h"
#include "config/programme.h"
#include "db/firebird_client.h"
#include "migrations/schema.h"
#include "services/droits/rbac.h"
#include "services/maj/retour.h"
#include "ui/accueil/demarrage.h"
#include "ui/accueil/recherche_maj.h"
#include "ui/outils/cartes.h"
#include "ui/outils/presse_papiers.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/statbmp.h>

// The null test must come first, as the others read the base. What is neither SQLite nor MySQL is
// taken for Firebird, embedded or on a server according to its connection parameters.
static std::string moteur(const DatabaseWorker* db) {
    if (!db) return tr("Aucune base ouverte");
    if (db->est_sqlite()) return tr("Locale (SQLite)");
    if (db->est_mysql()) return db->est_chiffree() ? tr("Réseau (MariaDB / MySQL, chiffré)") : tr("Réseau (MariaDB / MySQL)");
    return firebird_client::est_embarque(db->conn_params()) ? tr("Locale (Firebird embarqué)") : tr("Réseau (Firebird)");
}

void montrer_a_propos(wxWindow* parent, DatabaseWorker* db) {
    // Codes above wxID_HIGHEST cannot be mistaken for a standard one such as wxID_CANCEL when
    // ShowModal() returns.
    constexpr int REVENIR = wxID_HIGHEST + 1, METTRE_A_JOUR = REVENIR + 1;
    const auto version = db ? version_base(*db) : std::nullopt;
    // Without a recorded version, the text names the schema version that this program expects.
    const std::string texte =
        tr("Logiciel de gestion: commerciale, stock, caisse, point de vente, dépenses\n\nBase de données : "
           "{libelle_moteur}\nVersion de la base de données : {db_version}",
           {{"libelle_moteur", moteur(db)},
            {"db_version", version.value_or(tr("(non versionnée — attendu {v})", {{"v", SCHEMA_VERSION}}))}});
    const std::string& nom = produit::actuel().nom;

    ui::Dialog dialogue(parent, tr("À propos de {produit}", {{"produit", nom}}), wxDEFAULT_DIALOG_STYLE);
    dialogue.SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(&dialogue);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    if (auto* logo = ui::logo_produit(corps, 40)) pile->Add(logo, 0, wxBOTTOM, ui::a_l_echelle(corps, ui::MARGE));
    const auto ligne = [&](const std::string& contenu, const wxFont& police, const wxColour& couleur) {
        auto* widget = new ui::StaticText(corps, "", police, couleur);
        // SetLabelText() shows an ampersand as it is, where a plain label would take it for a
        // keyboard mnemonic. Wrapping comes after, as it works on the text already set.
        widget->SetLabelText(contenu);
        widget->Wrap(ui::a_l_echelle(corps, 380));
        pile->Add(widget, 0, wxBOTTOM, ui::a_l_echelle(corps, ui::ECART));
    };
    ligne(tr("Version {version}", {{"version", APP_VERSION}}), ui::black(14), ui::C::TEXT);
    ligne(texte, ui::font(10), ui::C::TEXT);
    ligne(APP_EDITEUR, ui::font(9), ui::C::TEXT2);
    corps->SetSizer(pile);

    // Copies the product, version and system, then the displayed text from after its first blank
    // line, so from the database line on, and last the path of the log. The captures by reference
    // hold because the box is modal within this function.
    auto* copier = ui::bouton_copier(&dialogue, [&] {
        return nom + " " + APP_VERSION + " (" + std::string(programme::SYSTEME) + ")\n" + texte.substr(texte.find("\n\n") + 2) +
               "\n" + tr("Journal : {chemin}", {{"chemin", fichiers::en_texte(journal::chemin())}});
    });
    ui::Button* retour = nullptr;
    // Going back is offered only if an earlier version is there, and then to an administrator or
    // while nobody is logged in.
    if (const std::string avant = retour::version(); !avant.empty() && (rbac().user().empty() || rbac().is_admin()))
        retour = new ui::Button(&dialogue, tr("Revenir à la version {version}", {{"version", avant}}),
                                {.action = [&] { dialogue.EndModal(REVENIR); }, .habit = ui::Habit::DISCRET});
    // With wxID_CANCEL, the Escape key closes the box as this button does, and the code returned
    // starts nothing below.
    auto* fermer = new ui::Button(&dialogue, "Fermer", {.habit = ui::Habit::PRIMAIRE, .id = wxID_CANCEL});
    std::vector<wxWindow*> boutons = {copier, fermer};
    if (produit::est_caldor())  // which has no menus
        boutons.insert(boutons.begin(), new ui::Button(&dialogue, "Mises à jour…", [&] { dialogue.EndModal(METTRE_A_JOUR); }));
    dialogue.composer(nullptr, corps, boutons, retour);
    fermer->SetFocus();
    const int voie = dialogue.ShowModal();
    try {
        // Each code leads to its own function, and a false result, for instance when nothing was
        // replaced, leaves the window open.
        const bool autre_version =
            (voie == REVENIR && revenir_en_arriere(parent, db)) || (voie == METTRE_A_JOUR && mettre_a_jour_ce_poste(parent, db));
        // A sale on its way may keep the window open: the other version then waits for the next start.
        if (autre_version && parent->Close()) demarrage::relancer_ensuite();
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), "Mises à jour", wxOK | wxICON_INFORMATION, parent);
    }
}

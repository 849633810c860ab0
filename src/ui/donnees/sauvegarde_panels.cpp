#include "ui/donnees/sauvegarde_panels.h"

#include "base/fichiers.h"
#include "services/donnees/copie_base.h"
#include "services/donnees/firebird_admin.h"
#include "ui/accueil/changement_base.h"
#include "ui/accueil/main_frame.h"
#include "ui/donnees/sauvegarde_auto_dialog.h"
#include "ui/outils/enregistrer_sous.h"
#include "utils/journal.h"
#include "utils/langues.h"

using ui::C;

static std::string filtre(const DatabaseWorker& db) {
    return db.est_firebird() ? tr("Sauvegarde Firebird") + " (*.fbk)|*.fbk" : tr("Base SQLite") + " (*.db)|*.db";
}

SauvegarderPanel::SauvegarderPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    paragraphe(db_.est_firebird()
                   ? "Crée une sauvegarde logique (.fbk) de la base Firebird active. Contrairement à une copie du fichier .fdb, "
                     "l'opération est sûre même si la base est en cours d'utilisation, et le fichier produit est portable entre "
                     "serveurs."
                   : "Créez une copie de sauvegarde de la base de données active. Le fichier généré pourra être utilisé pour "
                     "restaurer la base ultérieurement.");
    base_active();
    if (db_.est_firebird()) ajouter(structure_seule_ = new ui::CheckBox(this, "Métadonnées seules (structure sans les données)"));
    bouton("Choisir l'emplacement et sauvegarder…", [this] { sauvegarder(); });
    ligne_etat();
    ajouter(new BandeauSauvegardeAuto(this, db_, PLI), 0);
}

void SauvegarderPanel::sauvegarder() {
    if (const std::string motif = copie_base::motif_refus(&db_); !motif.empty()) {
        boite(db_.est_mysql() ? tr("Une base MySQL se sauvegarde sur son serveur.") : motif, "Sauvegarde", wxOK | wxICON_ERROR);
        return;
    }
    const std::string extension = db_.est_firebird() ? ".fbk" : ".db";
    const auto vers = enregistrer_sous(this, "Choisir l'emplacement de la sauvegarde",
                                       "backup_" + tampon_de_fichier() + extension, filtre(db_));
    if (!vers) return;
    const std::string dest = fichiers::en_texte(*vers);
    dire(tr("Sauvegarde en cours…"));
    Update();
    try {
        const wxBusyCursor occupe;
        if (structure_seule_ && structure_seule_->GetValue()) {
            if (const auto rapport = firebird_admin::backup(db_.conn_params(), *vers, true); !rapport.reussi)
                throw ErreurMetier(rapport.texte);
        } else {
            copie_base::copier({db_.moteur(), db_.conn_params()}, *vers);
        }
    } catch (const std::exception& e) {
        action("Sauvegarde de la base vers %s impossible : %s", {dest, e.what()}, {.echec = true});
        dire("");
        boite(tr("Erreur lors de la sauvegarde :\n{e}", {{"e", e.what()}}), "Erreur", wxOK | wxICON_ERROR);
        return;
    }
    action("Sauvegarde de la base %s vers %s", {db_.conn_params()["database"], dest});
    dire(tr("✓  Sauvegarde enregistrée → {dest}", {{"dest", dest}}));
    boite("Sauvegarde effectuée avec succès !", "Sauvegarde", wxOK | wxICON_INFORMATION);
}

RestaurerPanel::RestaurerPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    paragraphe(
        "La restauration remplace intégralement la base de données active par le contenu du fichier de sauvegarde choisi. "
        "Cette action est irréversible.",
        C::DANGER_TEXT);
    fichier_ = choix_fichier("Fichier de sauvegarde :", "Sélectionner la sauvegarde", filtre(db_));
    bouton(
        "Restaurer…", [this] { restaurer(); }, ui::Habit::DANGER);
    ligne_etat();
}

/// While no window holds the base.
static void remplacer(MainFrame& fenetre, const Connexion& base, const std::filesystem::path& copie) {
    const std::string source = fichiers::en_texte(copie), dest = base.params.texte("database");
    try {
        const auto restaurer = [&] {
            const wxBusyCursor occupe;
            copie_base::restaurer(base, copie);
        };
        if (!changement_base::remplacer(fenetre, restaurer)) return;
    } catch (const std::exception& e) {
        action("Restauration de %s sur %s impossible : %s", {source, dest, e.what()}, {.echec = true});
        ui::messageBox(tr("Erreur lors de la restauration :\n{e}", {{"e", e.what()}}), "Erreur", wxOK | wxICON_ERROR, &fenetre);
        return;
    }
    action("Restauration de la base %s depuis %s", {dest, source});
    if (fenetre.db())
        ui::messageBox("Restauration effectuée avec succès.\nLa base a été rechargée.", "Restauration", wxOK | wxICON_INFORMATION,
                       &fenetre);
}

void RestaurerPanel::restaurer() {
    const auto copie = fichier_choisi(fichier_, "Sélectionnez d'abord un fichier de sauvegarde valide.");
    if (!copie) return;
    const Connexion base{db_.moteur(), db_.conn_params()};
    if (!contexte_.quitter || db_.est_mysql()) {
        boite(db_.est_mysql() ? "Une base MySQL se restaure sur son serveur." : "Restauration indisponible dans ce contexte.",
              "Erreur", wxOK | wxICON_ERROR);
        return;
    }
    if (boite("La base de données active sera définitivement remplacée par ce fichier.\nContinuer ?", "Confirmer la restauration",
              wxYES_NO | wxNO_DEFAULT | wxICON_WARNING) != wxYES)
        return;
    try {
        const wxBusyCursor occupe;
        copie_base::exiger_restaurable(base, *copie);
    } catch (const std::exception& e) {
        boite(tr("Erreur lors de la restauration :\n{e}", {{"e", e.what()}}), "Erreur", wxOK | wxICON_ERROR);
        return;
    }
    contexte_.quitter([base, copie](MainFrame& fenetre) { remplacer(fenetre, base, *copie); });
}

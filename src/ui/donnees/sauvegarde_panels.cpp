/*
 * Saves the open base to a file chosen by the user, and restores a base from such a file. A
 * restore onto the open base asks first, copies the present state, then hands over to the main
 * window through contexte_.quitter, because the base has to be let go before it is replaced. A
 * restore onto another Firebird base is done from the panel while the open one stays in use. If
 * nobody logs in to the restored base, the earlier state can be put back from its copy.
 */
#include "ui/donnees/sauvegarde_panels.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/firebird_client.h"
#include "services/donnees/copie_base.h"
#include "services/donnees/firebird_admin.h"
#include "services/donnees/sauvegarde_service.h"
#include "ui/donnees/sauvegarde_auto_dialog.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/enregistrer_sous.h"
#include "ui/outils/patienter.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/filedlg.h>

using ui::C;

// A wx filter is a label and a pattern separated by a bar. The pattern has to agree with the
// extension that sauvegarder() suggests.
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
    // Created for Firebird alone; sauvegarder() tests the pointer before it reads the box.
    if (db_.est_firebird()) ajouter(structure_seule_ = new ui::CheckBox(this, "Métadonnées seules (structure sans les données)"));
    bouton("Choisir l'emplacement et sauvegarder…", [this] { sauvegarder(); });
    ligne_etat();
    ajouter(new BandeauSauvegardeAuto(this, db_, PLI), 0);
}

void SauvegarderPanel::sauvegarder() {
    // Checked before a file is asked for, so that nobody picks a place for a backup that can't be
    // made. MySQL has its own wording.
    if (const std::string motif = copie_base::motif_refus(&db_); !motif.empty()) {
        boite(db_.est_mysql() ? tr("Une base MySQL se sauvegarde sur son serveur.") : motif, "Sauvegarde", wxOK | wxICON_ERROR);
        return;
    }
    const std::string extension = db_.est_firebird() ? ".fbk" : ".db";
    // Can be true only for Firebird. If nom_de_copie gives "essai", the suggested name is then
    // "essai_structure.fbk", and "essai.fbk" for a full backup.
    const bool structure = structure_seule_ && structure_seule_->GetValue();
    // Those of several companies meet in one folder.
    const auto vers =
        enregistrer_sous(this, "Choisir l'emplacement de la sauvegarde",
                         sauvegarde_service::nom_de_copie(db_) + (structure ? "_structure" : "") + extension, filtre(db_));
    if (!vers) return;
    const std::string dest = fichiers::en_texte(*vers);
    try {
        ui::patienter(this, "Sauvegarde", [&](const auto& avancer) {
            avancer(-1, tr("Sauvegarde en cours…"));
            // A full backup goes through copie_base. The structure alone goes through
            // firebird_admin, which reports failure in its result: it is thrown here so that both
            // ways end in the catch below.
            if (!structure) return copie_base::copier({db_.moteur(), db_.conn_params()}, *vers);
            if (const auto rapport = firebird_admin::backup(db_.conn_params(), *vers, true); !rapport.reussi)
                throw ErreurMetier(rapport.texte);
        });
    } catch (const std::exception& e) {
        action("Sauvegarde de la base vers %s impossible : %s", {dest, e.what()}, {.echec = true});
        // Clears the status line, which may still announce an earlier backup as saved.
        dire("");
        boite(tr("Erreur lors de la sauvegarde :\n{e}", {{"e", e.what()}}), "Erreur", wxOK | wxICON_ERROR);
        return;
    }
    action("Sauvegarde de la base %s vers %s", {db_.conn_params()["database"], dest});
    dire(tr("✓  Sauvegarde enregistrée → {dest}", {{"dest", dest}}));
    boite("Sauvegarde effectuée avec succès !", "Sauvegarde", wxOK | wxICON_INFORMATION);
}

// Only Firebird gets a target field and a replace box. For the other engines the target is the
// open base, and restaurer() tells the cases apart by cible_.
RestaurerPanel::RestaurerPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    paragraphe(
        db_.est_firebird()
            ? "La restauration reconstruit intégralement la base cible à partir du fichier de sauvegarde choisi. Si la base "
              "cible existe déjà, son contenu actuel est d'abord copié."
            : "La restauration remplace intégralement la base de données active par le contenu du fichier de sauvegarde "
              "choisi. L'état actuel est d'abord copié.",
        C::DANGER_TEXT);
    fichier_ = choix_fichier(db_.est_firebird() ? "Fichier de sauvegarde (.fbk) :" : "Fichier de sauvegarde :",
                             "Sélectionner la sauvegarde", filtre(db_));
    if (db_.est_firebird()) {
        ajouter(new ui::StaticText(this, "Base cible (.fdb) :"), 4);
        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        rangee->Add(cible_ = new ui::TextCtrl(this), 1, wxALIGN_CENTRE_VERTICAL);
        // The target starts as the open base: left as it is, the restore replaces the base in use.
        cible_->mettre(db_.conn_params().texte("database"));
        // What a server keeps is named as it sees it.
        if (firebird_client::est_embarque(db_.conn_params()))
            rangee->Add(new ui::Button(this, "Parcourir...", [this] { choisir_cible(); }), 0, wxALIGN_CENTRE_VERTICAL | wxLEFT,
                        FromDIP(ui::ECART));
        pile_->Add(rangee, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        // Read only by restaurer_ailleurs(); it has no effect when the target is the open base.
        ajouter(remplacer_ = new ui::CheckBox(this, "Remplacer la base cible si elle existe déjà", true));
    }
    bouton("Restaurer…", [this] { restaurer(); }, ui::Habit::DANGER);
    ligne_etat();
}

/// Nobody knows a password of the company that has just come: the one of before can take its place again.
static void proposer_retour(FenetrePrincipale& fenetre, const Connexion& base, const std::filesystem::path& avant) {
    // An empty `avant` means that no copy was made, so there is nothing to offer.
    if (avant.empty() ||
        ui::messageBox("Personne ne s'est connecté à la base restaurée.\n\nRemettre la base dans l'état où elle était avant la "
                       "restauration ?",
                       "Restauration", wxYES_NO | wxICON_QUESTION, &fenetre) != wxYES)
        return;
    try {
        ui::patienter(&fenetre, "Restauration", [&](const ui::Avancement& avancer) {
            avancer(-1, tr("Restauration en cours…"));
            copie_base::remettre(base, avant);
        });
        action("Base %s remise dans son état d'avant, depuis %s", {base.params["database"], fichiers::en_texte(avant)});
        // Reopened only after the files are back in place; if either step throws, the message
        // below tells where the copy is.
        fenetre.rouvrir_base(base);
    } catch (const std::exception& e) {
        ui::messageBox(tr("Erreur lors de la restauration :\n{e}", {{"e", e.what()}}) + "\n\n" +
                           tr("L'état d'avant est dans :\n{copie}", {{"copie", fichiers::en_texte(avant)}}),
                       "Erreur", wxOK | wxICON_ERROR, &fenetre);
    }
}

/// While no window holds the base. `avant` is a copy of what it held; empty for none.
static void remplacer(FenetrePrincipale& fenetre, const Connexion& base, const std::filesystem::path& copie,
                      const std::filesystem::path& avant) {
    const std::string source = fichiers::en_texte(copie), dest = base.params.texte("database");
    try {
        // Handed to the window as a callback, since it has to run between the closing of the base
        // and its reopening.
        const auto restaurer = [&] {
            ui::patienter(&fenetre, "Restauration", [&](const ui::Avancement& avancer) {
                avancer(-1, tr("Restauration en cours…"));
                // Asked again right before the restore: another station may have connected since
                // the panel's own check.
                copie_base::exiger_seul(base);
                copie_base::restaurer(base, copie);
            });
        };
        // On false the function ends here, with no success logged or shown.
        if (!fenetre.remplacer_base(restaurer)) return;
    } catch (const std::exception& e) {
        action("Restauration de %s sur %s impossible : %s", {source, dest, e.what()}, {.echec = true});
        // db() is set again when the window has a base open after the failure; only then does the
        // message say that it was reopened.
        ui::messageBox(tr("Erreur lors de la restauration :\n{e}", {{"e", e.what()}}) +
                           (fenetre.db() ? "\n\n" + tr("La base a été rouverte telle qu'elle était.") : ""),
                       "Erreur", wxOK | wxICON_ERROR, &fenetre);
        return;
    }
    action("Restauration de la base %s depuis %s", {dest, source});
    // The restore worked but no base is open, which means that nobody logged in to it: the way
    // back is offered instead of the success message.
    if (!fenetre.db()) return proposer_retour(fenetre, base, avant);
    ui::messageBox(
        tr("Restauration effectuée avec succès.\nLa base a été rechargée.") +
            (avant.empty() ? "" : "\n\n" + tr("L'état d'avant est dans :\n{copie}", {{"copie", fichiers::en_texte(avant)}})),
        "Restauration", wxOK | wxICON_INFORMATION, &fenetre);
}

/// What goes, what comes, and where the present state will be.
static std::string question(DatabaseWorker& db, const identite_base::Identite& copie, const std::filesystem::path& fichier) {
    // A base too damaged to be read gives an empty identity instead of stopping the restore.
    // Against a copy that names a company, it then falls in the case of another company below.
    const auto ici = sans_echec("ui.donnees", identite_base::Identite(), [&] { return identite_base::lire(db); });
    const std::string jour = fmt_date(identite_base::date_sauvegarde(fichier), true);
    const auto nom = [](const identite_base::Identite& i) { return i.societe.empty() ? tr("(société sans nom)") : i.societe; };
    // Different companies get the stronger warning: the whole base is replaced, and the passwords
    // become those of the backup.
    if (plier(ici.societe) != plier(copie.societe))
        return tr(
            "Cette sauvegarde du {date} est celle d'une AUTRE société, « {autre} ».\n\nElle prendra la place de « {societe} » "
            "et de ses {n} pièces, et l'on se connectera avec un mot de passe de « {autre} ».",
            {{"date", jour}, {"autre", nom(copie)}, {"societe", nom(ici)}, {"n", ici.pieces}});
    // Counts what the open base has recorded after the last piece of the backup, which is what the
    // restore would lose.
    const auto depuis =
        sans_echec("ui.donnees", std::int64_t(0), [&] { return identite_base::pieces_depuis(db, copie.derniere); });
    return tr("« {societe} » va revenir à sa sauvegarde du {date}.", {{"societe", nom(copie)}, {"date", jour}}) + "\n\n" +
           (depuis ? tr("{n} pièce(s) enregistrée(s) depuis ne s'y trouvent pas.", {{"n", depuis}})
                   : tr("Aucune pièce n'a été enregistrée depuis."));
}

/// Keeps what the base holds now, and gives the file: empty when its user restores without. Nothing when he gives up.
std::optional<std::filesystem::path> RestaurerPanel::garder_l_etat_actuel(DatabaseWorker& db,
                                                                          const std::filesystem::path& choisie) {
    try {
        std::filesystem::path copie;
        ui::patienter(this, "Restauration", [&](const ui::Avancement& avancer) {
            avancer(-1, tr("Copie de l'état actuel…"));
            copie = sauvegarde_service::garder_avant_restauration({db.moteur(), db.conn_params()}, choisie,
                                                                  user_data_path("sauvegardes"));
        });
        return copie;
    } catch (const std::exception& e) {  // a damaged base is what restores are for
        // No is the default, since going on means that the present state is lost for good.
        const bool continuer =
            boite(tr("L'état actuel n'a pas pu être copié :\n{e}\n\nRestaurer quand même ? Il sera perdu.", {{"e", e.what()}}),
                  "Restauration", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING) == wxYES;
        // Callers test the optional, not the path: one that holds an empty path counts as true and
        // the restore goes on, while nullopt stops it.
        return continuer ? std::optional(std::filesystem::path()) : std::nullopt;
    }
}

void RestaurerPanel::choisir_cible() {
    // wxFD_SAVE accepts the name of a base that doesn't exist yet. The dialog doesn't ask about
    // overwriting: remplacer_ and the later confirmation deal with that.
    wxFileDialog choix(this, en_wx(tr("Base de destination")), wxString(), wxString(),
                       en_wx(tr("Base Firebird") + " (*.fdb)|*.fdb"), wxFD_SAVE);
    if (choix.ShowModal() == wxID_OK) cible_->mettre(en_utf8(choix.GetPath()));
}

// Rebuilds a Firebird base other than the open one. The order is: check the target, confirm, copy
// what it holds if it is to be replaced, restore, report.
void RestaurerPanel::restaurer_ailleurs(const std::filesystem::path& copie, const std::string& cible) {
    const std::string source = fichiers::en_texte(copie);
    try {
        copie_base::exiger_place_firebird({db_.moteur(), db_.conn_params()}, cible);
    } catch (const std::exception& e) {
        // The cast to void drops the answer of the box, so that the error can be shown and the
        // function left in one statement.
        return void(boite(e.what(), "Base de destination", wxOK | wxICON_ERROR));
    }
    // The connection settings of the open base with another database name. They are changed in a
    // copy, so those of db_ stay as they are.
    const Connexion base{db_.moteur(), Row(db_.conn_params()).mettre("database", cible)};
    // Empty when the target doesn't exist or can't be read; the question then leaves out the
    // sentence about its company.
    const std::string societe = sans_echec("ui.donnees", std::string(), [&] { return identite_base::lire_societe(base).nom; });
    if (boite(tr("La base « {dest} » va être reconstruite à partir de :\n{src}", {{"dest", cible}, {"src", source}}) + "\n\n" +
                  (societe.empty() ? "" : tr("Elle est celle de « {societe} ».", {{"societe", societe}}) + "\n\n") +
                  tr("Continuer ?"),
              "Confirmer la restauration", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING) != wxYES)
        return;
    // Another company may be there; a name that is free, or a base that no longer opens, has nothing to keep.
    if (remplacer_->GetValue()) {
        const auto presente = sans_echec("ui.donnees", std::unique_ptr<DatabaseWorker>(),
                                         [&] { return std::make_unique<DatabaseWorker>(base.moteur, base.params); });
        // Nullopt means that the user gave up. `presente` is destroyed at the end of this block,
        // so this connection to the target is gone before the restore begins.
        if (presente && !garder_l_etat_actuel(*presente, copie)) return;
    }
    firebird_admin::Rapport rapport;
    // The box is read as the lambda is created, not from within the task. `rapport` is filled by
    // reference and read once the wait is over.
    ui::patienter(this, "Restauration", [&, remplacer = remplacer_->GetValue()](const ui::Avancement& avancer) {
        avancer(-1, tr("Restauration en cours…"));
        copie_base::garder_les_numeros(base,
                                       [&] { rapport = firebird_admin::restore(db_.conn_params(), copie, cible, remplacer); });
    });
    // A failed restore is told by `reussi`, and the report opens in both cases so that the
    // server's output can be read.
    dire(tr(rapport.reussi ? a_traduire("✓  Restauration terminée.") : a_traduire("✗  Échec — voir le journal")));
    montrer_rapport(this, "Rapport de restauration",
                    joindre({tr("Sauvegarde : {fichier}", {{"fichier", source}}), tr("Base cible : {base}", {{"base", cible}}),
                             tr("Résultat : {issue}", {{"issue", rapport.reussi ? tr("succès") : tr("ÉCHEC")}}), "",
                             rapport.texte.empty() ? tr("(aucune sortie)") : rapport.texte},
                            "\n"));
}

// Sends the request one of two ways. A target other than the open base goes to
// restaurer_ailleurs(); the open base itself goes through the checks, the question and the copy
// below, then to the main window.
void RestaurerPanel::restaurer() {
    const auto copie = fichier_choisi(fichier_, "Sélectionnez d'abord un fichier de sauvegarde valide.");
    if (!copie) return;
    const Connexion base{db_.moteur(), db_.conn_params()};
    if (cible_) {
        const std::string cible(rogner(cible_->valeur()));
        if (cible.empty())
            return void(
                boite("Indiquez le chemin de la base de destination.", "Base cible manquante", wxOK | wxICON_INFORMATION));
        // est_la_base decides, not a comparison of the typed text with the current name.
        if (!copie_base::est_la_base(db_, cible)) return restaurer_ailleurs(*copie, cible);
    }
    // Replacing the open base needs the main window to let go of it, so without a `quitter`
    // callback it can't be done.
    if (!contexte_.quitter || db_.est_mysql()) {
        boite(db_.est_mysql() ? "Une base MySQL se restaure sur son serveur." : "Restauration indisponible dans ce contexte.",
              "Erreur", wxOK | wxICON_ERROR);
        return;
    }
    if (!est_seul("Restauration")) return;
    std::string avertissement;
    try {
        ui::patienter(this, "Restauration", [&](const ui::Avancement& avancer) {
            avancer(-1, tr("Lecture de la sauvegarde…"));
            // The backup is examined before anything is changed: a file that can't be read stops
            // the restore here, with the base intact.
            avertissement = question(db_, copie_base::examiner(base, *copie), *copie);
        });
    } catch (const std::exception& e) {
        boite(tr("Erreur lors de la restauration :\n{e}", {{"e", e.what()}}), "Erreur", wxOK | wxICON_ERROR);
        return;
    }
    // The second est_seul() is reached only after a Yes, as the first test ends the condition on
    // any other answer.
    if (boite(avertissement + "\n\n" + tr("L'état actuel est d'abord copié. Continuer ?"), "Confirmer la restauration",
              wxYES_NO | wxNO_DEFAULT | wxICON_WARNING) != wxYES ||
        !est_seul("Restauration"))  // somebody may have come meanwhile
        return;
    // Copied after the confirmation, so that it also holds what was recorded while the question
    // was on screen.
    const auto avant = garder_l_etat_actuel(db_, *copie);
    // The callback captures values and not `this`, so it doesn't depend on the panel still being
    // there when it runs. An empty path in `avant` passes this test and means a restore without a
    // way back.
    if (avant) contexte_.quitter([base, copie, avant](FenetrePrincipale& fenetre) { remplacer(fenetre, base, *copie, *avant); });
}

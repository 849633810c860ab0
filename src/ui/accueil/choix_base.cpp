/*
 * Leads the user through dialogs to a base that he creates, opens or restores, and hands it back
 * as an open DatabaseWorker, or null when he gives up. `creer` and `ouvrir` ask for the type
 * first, then go on to a file dialog or to the fields of a server, where `joindre` keeps one
 * dialog alive through failed attempts. A chosen file passes through `ouvrir_nomme`, which may
 * offer to restore it as a backup before `connecter` opens the result and asks for a missing
 * password. `resoudre_base_indisponible` wraps all this in a loop: `depart` builds the choices
 * from what is known of the station, and a failure becomes the message of the next turn.
 */
#include "ui/accueil/choix_base.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/processus.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "config/installation.h"
#include "config/produit.h"
#include "db/firebird_client.h"
#include "migrations/bases.h"
#include "services/donnees/acces_base.h"
#include "services/donnees/copie_base.h"
#include "services/donnees/diagnostic_firebird.h"
#include "services/donnees/donnees_demo.h"
#include "services/donnees/fichier_vnl.h"
#include "services/maj/retour.h"
#include "services/parametres/langues_service.h"
#include "services/societe/generateur_codes.h"
#include "ui/accueil/choix_dialog.h"
#include "ui/accueil/demarrage.h"
#include "ui/accueil/recherche_maj.h"
#include "ui/donnees/firebird_connection_dialog.h"
#include "ui/donnees/mysql_connection_dialog.h"
#include "ui/outils/patienter.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/filedlg.h>
#include <wx/intl.h>
#include <wx/stdpaths.h>

namespace fs = std::filesystem;

namespace choix_base {
namespace {

const Journal LOG("ui.accueil.choix_base");

std::string titre_fenetre(const char* objet) {
    return tr(objet) + " — " + produit::actuel().nom;
}

/// Where all users of a Windows computer may go, when they share the program; empty elsewhere.
fs::path documents_publics() {
#ifdef _WIN32
    // Without PUBLIC the path below is a bare relative "Documents", which could exist in the
    // working directory; the test for an empty `publics` is what rejects it.
    const std::string publics = processus::variable("PUBLIC");
    const fs::path dossier = fichiers::en_chemin(publics) / "Documents";
    if (chemins::donnees_dans_profil() && !publics.empty() && fichiers::modifiable(dossier)) return dossier;
#endif
    return {};
}

/// Where file dialogs begin.
wxString documents() {
    // An empty path means that there is no shared folder to use, so the dialogs begin in the
    // user's own documents.
    const fs::path publics = documents_publics();
    return publics.empty() ? wxStandardPaths::Get().GetDocumentsDir() : en_wx(fichiers::en_texte(publics));
}

// Opening ------------------------------------------------------------------------------------------------------

class MotDePasseServeur : public FenetreAccueil {
public:
    // The text above the field is the server's own complaint followed by the name of the base.
    // `champ` adds the field while the members are initialised, so it stands before the buttons
    // that `finir` receives.
    MotDePasseServeur(wxWindow* parent, const MotDePasseRequis& demande)
        : FenetreAccueil(parent, titre_fenetre("Mot de passe du serveur"), "Mot de passe du serveur",
                         demande.what() + ("\n\n" + tr("Base « {base} » — le mot de passe sera retenu sur ce poste.",
                                                       {{"base", demande.connexion.params["database"]}}))),
          mot_de_passe_(champ("Mot de passe", wxTE_PASSWORD)) {
        aide_ = "postes-connectes";
        finir({new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
               new ui::Button(this, "Ouvrir", {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK})});
        mot_de_passe_->SetFocus();
    }
    // Read this while the dialog object still exists: the text lives in its control.
    std::string mot_de_passe() const { return mot_de_passe_->valeur(); }

private:
    ui::TextCtrl* mot_de_passe_;
};

using Ouvrir = std::function<std::unique_ptr<DatabaseWorker>(const Connexion&)>;

/// Asks for the password for as long as the server wants another one.
std::unique_ptr<DatabaseWorker> connecter(wxWindow* parent, Connexion connexion, const Ouvrir& ouvrir) {
    // `connexion` is a copy, so a typed password goes into this attempt and the next ones and
    // never into the caller's object. The loop ends with an answer from `ouvrir`, with a cancelled
    // question, or with any other exception, which goes through to the caller.
    while (true) {
        try {
            // Belongs to the try block, so it is destroyed before the handler runs and the
            // password dialog appears with a normal cursor.
            const wxBusyCursor occupe;
            return ouvrir(connexion);
        } catch (const MotDePasseRequis& demande) {
            MotDePasseServeur question(parent, demande);
            if (question.ShowModal() != wxID_OK) return {};
            // Replaces a password that was refused; the next turn hands the completed copy to
            // `ouvrir`.
            connexion.params.mettre("password", question.mot_de_passe());
        }
    }
}

/// A large base takes seconds to be looked over before it is worked in.
std::unique_ptr<DatabaseWorker> ouvrir_societe(wxWindow* parent, const Connexion& connexion, bool choisie = false) {
    // The work uses `c`, not `connexion`: `c` is the copy that `connecter` has completed with the
    // password. A MotDePasseRequis has to leave this lambda for the question to be asked.
    return connecter(parent, connexion, [=](const Connexion& c) {
        std::unique_ptr<DatabaseWorker> db;
        ui::patienter(parent, "Ouvrir une base de données", [&](const ui::Avancement& avancer) {
            avancer(-1, tr("Vérification en cours…"));
            // The result goes out through a captured variable, since the work given to `patienter`
            // returns nothing; `db` is read once `patienter` has returned.
            db = acces_base::ouvrir_societe(c, choisie);
        });
        return db;
    });
}

/// Asks how to reach a server until it gives the base: one slip among six fields leaves the others as they are.
template <class Dialogue>
std::unique_ptr<DatabaseWorker> joindre(Dialogue&& dialogue, Moteur moteur, const char* titre, const Ouvrir& ouvrir) {
    // The same dialog object is shown each time, which is how the fields keep their contents.
    while (dialogue.ShowModal() == wxID_OK) {
        try {
            // A null here means that the password question was cancelled: the user comes back to
            // the fields without an error message. Each turn builds its Connexion afresh from the
            // fields, so a password typed in the separate question is not carried over.
            if (auto db = ouvrir({moteur, dialogue.get_values()})) return db;
        } catch (const std::exception& e) {
            // Has the dialog as its parent, because it is shown again right after the message.
            ui::messageBox(e.what(), titre, wxOK | wxICON_ERROR, &dialogue);
        }
    }
    return {};
}

constexpr const char* OUVERTURE = "Ouvrir une base de données";

// `prerempli` brings the installer's answers into the fields on a first start; by default it is
// empty.
std::unique_ptr<DatabaseWorker> ouvrir_firebird(wxWindow* parent, const Row& prerempli = {}) {
    FirebirdConnectionDialog dialogue(parent, FirebirdConnectionDialog::OUVRIR, prerempli);
    // The waiting window and the password question get the connection dialog as parent, not
    // `parent`. Capturing it by reference is sound because `joindre` has finished with the lambda
    // before the dialog goes out of scope.
    return joindre(dialogue, Moteur::FIREBIRD, OUVERTURE, [&](const Connexion& c) { return ouvrir_societe(&dialogue, c); });
}

std::unique_ptr<DatabaseWorker> ouvrir_mysql(wxWindow* parent) {
    MysqlConnectionDialog dialogue(parent, false);
    return joindre(dialogue, Moteur::MYSQL, OUVERTURE, [&](const Connexion& c) { return ouvrir_societe(&dialogue, c); });
}

/// The next free name of a company among the bases of this station.
Connexion place_libre(Moteur moteur, const std::string& societe) {
    // The folder is made here, as a new station may not have it yet and the callers go on to use
    // the path at once.
    const fs::path dossier = user_data_path("data");
    fs::create_directories(dossier);
    // A company without a name gets "vernalis"; any other name goes through `en_nom` to become a
    // file name.
    const std::string nom = societe.empty() ? "vernalis" : fichiers::en_nom(societe),
                      extension = moteur == Moteur::FIREBIRD ? ".fdb" : fichier_vnl::EXTENSION;
    fs::path place = dossier / fichiers::en_chemin(nom + extension);
    // Numbering starts at 2, the bare name counting as the first. With "vernalis.fdb" and
    // "vernalis-2.fdb" present, i = 2 finds its place taken and i = 3 stops at "vernalis-3.fdb".
    for (int i = 2; fs::exists(place); ++i) place = dossier / fichiers::en_chemin(nom + "-" + std::to_string(i) + extension);
    Connexion base{moteur, {{"database", fichiers::en_texte(place)}}};
    // The file lies on this station, so Firebird must open it embedded; an SQLite connection
    // carries no mode.
    if (moteur == Moteur::FIREBIRD) base.params.mettre("mode", "EMBARQUE");
    return base;
}

/// A backup is put back under the name of its company: who worked in it would lose it to the next purge, or with the key that it
/// is on. Nothing when the user gives up. `sinon` is for a file that only looks like one: he may work in it all the same.
std::optional<Connexion> remettre_en_place(wxWindow* parent, Moteur moteur, const fs::path& sauvegarde,
                                           const std::optional<Connexion>& sinon = {}) {
    // `quoi` arrives untranslated: callers mark it with `a_traduire`, and `tr` translates it when
    // it is shown.
    const auto patienter = [&](const char* quoi, const std::function<void()>& travail) {
        ui::patienter(parent, "Ouvrir une sauvegarde", [&](const ui::Avancement& avancer) {
            avancer(-1, tr(quoi));
            travail();
        });
    };
    identite_base::Identite identite;
    try {
        // The company is not known before the file has been read, so this first place has the
        // default name. The one that is finally used is worked out again below.
        patienter(a_traduire("Lecture de la sauvegarde…"),
                  [&] { identite = copie_base::examiner(place_libre(moteur, ""), sauvegarde); });
    } catch (const ErreurMetier&) {
        // With `sinon`, a file that can't be examined as a backup is opened as it is, without a
        // question. Without it there is nothing to fall back on, and the error goes on to the
        // caller. Exceptions of other types pass by in both cases.
        if (sinon) return sinon;
        throw;
    }
    std::string question =
        tr("Ce fichier est une sauvegarde de « {societe} », faite le {date}.\n\nLa remettre en place sur ce poste, "
           "pour y travailler ? La sauvegarde elle-même reste telle quelle.",
           {{"societe", identite.societe.empty() ? tr("(société sans nom)") : identite.societe},
            {"date", fmt_date(identite_base::date_sauvegarde(sauvegarde), true)}});
    // With `sinon`, "Non" means working in the file itself, so giving up needs a button of its
    // own: hence the sentence here and the wxCANCEL below.
    if (sinon) question += "\n\n" + tr("« Non » travaille dans ce fichier même.");
    const int reponse =
        ui::messageBox(question, "Ouvrir une sauvegarde", wxYES_NO | (sinon ? wxCANCEL : 0) | wxICON_QUESTION, parent);
    // "Non" returns `sinon`, which is empty for a true backup and so amounts to giving up;
    // "Annuler" or closing the box returns nothing even when `sinon` is there.
    if (reponse != wxYES) return reponse == wxNO ? sinon : std::nullopt;
    // Asked for again now that the name is known. An earlier restore of the same company keeps its
    // file, and this one gets the next number.
    const Connexion base = place_libre(moteur, identite.societe);
    patienter(a_traduire("Restauration en cours…"), [&] { copie_base::installer(sauvegarde, base); });
    // Logged after `installer` has returned, so a restore that threw leaves no such line.
    action("Sauvegarde %s remise en place : %s", {fichiers::en_texte(sauvegarde), base.params["database"]});
    return base;
}

// Sorts a file by what it is: a Firebird backup, a file to restore first, or a base or shortcut to
// open directly. `choisi` is true when the user picked it in the file dialog and false when it
// came from outside; it is passed on to `acces_base::ouvrir_societe`.
std::unique_ptr<DatabaseWorker> ouvrir_nomme(wxWindow* parent, const fs::path& chemin, bool choisi) {
    std::optional<Connexion> connexion;
    if (egal_sans_casse(fichiers::en_texte(chemin.extension()), ".fbk")) {
        // The configuration is loaded only if its file exists, as a new station has none. A
        // station that works on a server is refused even when it has the embedded engine, because
        // the restore below would put the company in a local file.
        const bool au_serveur = fs::exists(chemin_db_config()) && load_db_config().est_serveur();
        if (au_serveur || !firebird_client::moteur_embarque_disponible())
            throw ErreurMetier(
                tr("Ce fichier est la sauvegarde d'une base Firebird. Ouvrez une base sur le serveur, ou créez-en une, puis : "
                   "Fichier ▸ "
                   "Données ▸ Restaurer une sauvegarde."));
        // No `sinon` here: a .fbk can't be worked in as it stands, so the choice is to restore it
        // or to give up.
        connexion = remettre_en_place(parent, Moteur::FIREBIRD, chemin);
    } else {
        // Gives the connection that the file stands for, which may be to a server. The file to
        // examine is then the one named by that connection, not necessarily `chemin`.
        connexion = fichier_vnl::lire(chemin);
        // For another engine than SQLite the path stays empty; `fs::exists` is false for it, so
        // the backup test is skipped.
        const fs::path fichier = connexion->moteur == Moteur::SQLITE ? copie_base::fichier(*connexion) : fs::path();
        if (fs::exists(fichier) && !copie_base::est_au_travail(fichier))  // no company has worked in it since it was written
            connexion = remettre_en_place(parent, Moteur::SQLITE, fichier,
                                          identite_base::est_une_sauvegarde(fichier) ? std::nullopt : connexion);
    }
    // Empty when the user declined the restore; the null then tells the caller that he gave up.
    return connexion ? ouvrir_societe(parent, *connexion, choisi) : nullptr;
}

std::unique_ptr<DatabaseWorker> choisir_fichier(wxWindow* parent) {
    wxFileDialog choix(parent, en_wx(tr("Ouvrir une base de données")), documents(), wxString(),
                       en_wx(tr("Fichier Vernalis, base ou sauvegarde") + " (*.vnl;*.db;*.fbk)|*.vnl;*.db;*.fbk|" +
                             tr("Tous les fichiers") + " (*.*)|*"),
                       wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    if (choix.ShowModal() != wxID_OK) return {};
    // `true` marks a file picked by hand, unlike `ouvrir_fichier`, which passes `false`.
    return ouvrir_nomme(parent, fichiers::en_chemin(en_utf8(choix.GetPath())), true);
}

// Creating -----------------------------------------------------------------------------------------------------

/// A new company speaks the language of who creates it.
void parler_sa_langue(DatabaseWorker& db) {
    langues_service::proposer_impression(db);
    langues_service::nommer_le_depart(db);
}

// Makes the base, then fills in what a new company starts with: its codes first, then its
// language. It hands back the open connection, and any standard exception on the way becomes an
// ErreurMetier. `joindre` can therefore show its text as it is.
std::unique_ptr<DatabaseWorker> creer_societe(const Connexion& connexion) {
    try {
        const wxBusyCursor occupe;
        auto db = creer_base(connexion);
        generateur_codes::proposer_les_codes(*db);
        parler_sa_langue(*db);
        action("Base créée : %s", {connexion.params["database"]});
        return db;
    } catch (const std::exception& e) {
        // The original exception is logged before it is turned into a text for the user, which
        // keeps no more than the explanation.
        LOG.exception(Journal::ERREUR, "Création de la base impossible");
        // The two server engines have their own explanations, drawn from the connection as well as
        // the error; SQLite's message is shown unchanged.
        const std::string motif = connexion.moteur == Moteur::FIREBIRD ? diagnostic_firebird::expliquer(e, connexion.params)
                                  : connexion.moteur == Moteur::MYSQL  ? acces_base::expliquer_mysql(connexion, e)
                                                                       : e.what();
        throw ErreurMetier(tr("Création de la base impossible :\n\n{exc}", {{"exc", motif}}));
    }
}

/// Where a new file goes; nothing when the user gives up. It takes the place of no other: a company may lie there.
std::optional<fs::path> demander_emplacement(wxWindow* parent, const char* nom) {
    wxFileDialog choix(parent, en_wx(tr("Emplacement de la nouvelle base")), documents(), en_wx(nom),
                       en_wx(tr("Fichier Vernalis") + " (*.vnl)|*.vnl|" + tr("Base SQLite") + " (*.db)|*.db|" +
                             tr("Tous les fichiers") + " (*.*)|*"),
                       wxFD_SAVE);
    if (choix.ShowModal() != wxID_OK) return {};
    fs::path chemin = fichiers::en_chemin(en_utf8(choix.GetPath()));
    // Comes before the test for an existing file, because it changes the name that will be
    // written: "boutique" gets the extension, while "boutique.db" stays as typed.
    if (!chemin.has_extension()) chemin += fichier_vnl::EXTENSION;
    // The dialog is opened without wxFD_OVERWRITE_PROMPT, so it never offers to replace a file; an
    // existing one is refused here.
    if (fs::exists(chemin))
        throw ErreurMetier(
            tr("Le fichier « {fichier} » existe déjà : choisissez un autre nom.", {{"fichier", fichiers::en_texte(chemin)}}));
    return chemin;
}

std::unique_ptr<DatabaseWorker> creer_fichier(wxWindow* parent) {
    const auto chemin = demander_emplacement(parent, "vernalis.vnl");
    return chemin ? creer_societe({Moteur::SQLITE, {{"database", fichiers::en_texte(*chemin)}}}) : nullptr;
}

std::unique_ptr<DatabaseWorker> creer_fichier_test(wxWindow* parent) {
    const auto chemin = demander_emplacement(parent, "probar.vnl");
    if (!chemin) return {};
    const wxBusyCursor occupe;
    // The demonstration company has its own maker and does not pass through `creer_societe`, so
    // its language has to be set here.
    auto db = donnees_demo::creer_societe(*chemin);
    parler_sa_langue(*db);
    return db;
}

std::unique_ptr<DatabaseWorker> creer_firebird(wxWindow* parent, const Row& prerempli = {}) {
    // The dialog is a temporary: it lives until the end of this return statement, and so through
    // all the attempts that `joindre` makes. The errors of `creer_societe` are shown over it.
    return joindre(FirebirdConnectionDialog(parent, FirebirdConnectionDialog::CREER, prerempli), Moteur::FIREBIRD,
                   "Création de la base", creer_societe);
}

std::unique_ptr<DatabaseWorker> creer_mysql(wxWindow* parent) {
    return joindre(MysqlConnectionDialog(parent, true), Moteur::MYSQL, "Création de la base", creer_societe);
}

// Choosing -----------------------------------------------------------------------------------------------------

enum Voie {
    // Starts above the identifiers that wxWidgets reserves, so that no choice can be mistaken for
    // the wxID_CANCEL that `demander` may also return.
    REESSAYER = wxID_HIGHEST + 1,
    CREER,
    OUVRIR,
    FICHIER,
    FIREBIRD,
    MYSQL,
    PARTAGEE,
    TEST,
    SANS_BASE,
    CELLE_DE_L_AUTRE,
    METTRE_A_JOUR,
    REVENIR,
    LANGUE
};

/// FICHIER, FIREBIRD or MYSQL, what the station has now first; wxID_CANCEL for none.
int demander_type(wxWindow* parent, bool ouverture) {
    using Voie = ChoixDialog::Voie;
    // Inside this function `Voie` is the dialog's structure, which hides the enum of the same
    // name; the enumerators such as FICHIER remain visible.
    const Voie existant{FICHIER, "open", a_traduire("Fichier Vernalis (.vnl) ou base SQLite (.db)"),
                        a_traduire("Une base de ce poste, sa sauvegarde, ou un raccourci vers un serveur.")};
    // Has the same code as `existant` with other words: the caller knows whether it opens or
    // creates, so one code serves both.
    const Voie nouveau{FICHIER, "new", a_traduire("Base locale (SQLite)"), a_traduire("Un simple fichier .vnl sur ce poste.")};
    std::vector<Voie> voies = {
        ouverture ? existant : nouveau,
        {FIREBIRD, "server", a_traduire("Base Firebird"), a_traduire("Sur ce poste (embarqué) ou sur un serveur.")}};
    // Swaps by position, so it must run while the list holds just the file and Firebird. MariaDB
    // and the test file are added afterwards and keep their places.
    if (moteur_configure() == Moteur::FIREBIRD) std::swap(voies[0], voies[1]);
    voies.push_back({MYSQL, "server", a_traduire("Base MariaDB ou MySQL"), a_traduire("Sur un serveur.")});
    // The demonstration is something to create, which is why the switch in `ouvrir` has no case
    // for TEST.
    if (!ouverture)
        voies.push_back({TEST, "new", a_traduire("Fichier de test"),
                         a_traduire("Une société de démonstration avec ses données, pour essayer sans risque.")});
    return ChoixDialog(parent, {.fenetre = titre_fenetre("Type de base de données"),
                                .titre = ouverture ? a_traduire("Ouvrir une base") : a_traduire("Nouvelle base"),
                                .phrase = ouverture ? a_traduire("Quel type de base voulez-vous ouvrir ?")
                                                    : a_traduire("Quel type de base voulez-vous créer ?"),
                                .voies = voies,
                                .renoncer = a_traduire("Annuler")})
        .demander();
}

std::string accueil_installation(const Installation& i) {
    // The installer's answers may lack a value; a "?" keeps the sentence readable.
    const auto ou = [](const std::string& texte) { return texte.empty() ? "?" : texte; };
    // The order of the tests matters: a server is compared with its known outcomes first, and the
    // general text for a server takes whatever state is left. What gets past them all is a single
    // station, where `firebird` picks the engine named.
    if (i.type == Installation::CLIENT)
        return tr("Installation réseau — poste client.\nConnectez ce poste à la base du serveur Firebird « {hote} ».",
                  {{"hote", ou(i.hote)}});
    if (i.type == Installation::SERVEUR && i.serveur == Installation::INSTALLE)
        return tr(
            "Installation réseau — ce poste est le serveur.\nLe serveur Firebird 5 est installé et démarré (bases dans "
            "{dossier}).\nCréez la base partagée avec le mot de passe SYSDBA choisi à l'installation.",
            {{"dossier", ou(i.dossier_bases)}});
    if (i.type == Installation::SERVEUR && (i.serveur == Installation::ECHEC || i.serveur == Installation::ANNULE))
        return tr(
            "Installation réseau — ce poste est le serveur.\nLe serveur Firebird n'a pas été installé (voir "
            "logs/installation_firebird.log).\nInstallez Firebird 5 sur ce poste, puis créez la base partagée.");
    if (i.type == Installation::SERVEUR)
        return tr(
            "Installation réseau — ce poste est le serveur.\nCréez la base que les postes clients partageront. Le serveur "
            "Firebird 5 doit être installé et démarré sur ce poste.");
    return i.firebird
               ? tr("Installation monoposte — base Firebird embarquée.\nCréez votre base de données : aucun serveur n'est "
                    "nécessaire.")
               : tr("Installation monoposte — base SQLite.\nCréez votre base de données : un simple fichier sur ce poste.");
}

struct SocieteConnue {
    Connexion base;
    std::string produit;  // which works on it
};

/// The company that another user of this computer works on: the latest, where they are several.
std::optional<SocieteConnue> societe_des_autres() {
    // `derniere` has a meaning only once `connue` is set, so the test below looks at `connue`
    // first.
    std::optional<SocieteConnue> connue;
    fs::file_time_type derniere;
    std::error_code absent;
    // With the error code, a folder that is empty as a path or can't be opened gives no entries
    // instead of an exception; outside Windows that is the normal case.
    for (const fs::directory_entry& fichier : fs::directory_iterator(documents_publics(), absent))
        sans_echec("ui.accueil.choix_base", [&] {
            // Keeps the newest: with files of 10:00, 9:00 and 11:00 met in that order, the first
            // is taken, the second skipped, and the third replaces the first. Of two with the same
            // time, the later one met wins.
            if (fichier.path().extension() != fichier_vnl::EXTENSION || (connue && fichier.last_write_time() < derniere)) return;
            // `lire` comes before any change, so a file that can't be read leaves both `connue`
            // and `derniere` as they were.
            connue = SocieteConnue{fichier_vnl::lire(fichier.path()), produit::VERNALIS.nom};
            derniere = fichier.last_write_time();
        });
    return connue;
}

/// The company that this user has already, in the other product: a till sells on the one that the office works in. On Windows
/// also that of a Vernalis which was uninstalled, when this one was installed in the other way and keeps its settings elsewhere.
std::optional<SocieteConnue> societe_connue() {
    const Produit& autre = produit::est_caldor() ? produit::VERNALIS : produit::CALDOR;
    // The order is a priority: the loop below stops at the first folder that gives a company.
    std::vector<std::pair<fs::path, std::string>> dossiers = {{user_data_path(autre, ""), autre.nom}};
#ifdef _WIN32
    const std::string nous = produit::VERNALIS.nom;
    // These two carry the name of Vernalis whichever product is running, and are looked at after
    // the other product's folder.
    dossiers.emplace_back(chemins::profil() / nous, nous);
    dossiers.emplace_back(chemins::profil() / "programs" / nous, nous);
#endif
    for (const auto& [dossier, nom] : dossiers) {
        auto connue = sans_echec("ui.accueil.choix_base", std::optional<SocieteConnue>(), [&]() -> std::optional<SocieteConnue> {
            const fs::path config = dossier / "config/db.config";
            if (!fs::exists(config)) return {};
            Connexion base = load_db_config(config);
            // A local base must still have its file, or the start would offer a company that is
            // gone. A server is taken on its word here; whether it answers is found out when the
            // user chooses it.
            if (!base.est_serveur() && !fs::exists(copie_base::fichier(base))) return {};
            return SocieteConnue{std::move(base), nom};
        });
        if (connue) return connue;
    }
    // Reached when none of this user's own folders gave anything: his own company goes before that
    // of another user.
    return societe_des_autres();
}

/// "en_GB", as the computer itself names its language.
std::string langue_du_systeme() {
#ifdef _WIN32
    return en_utf8(wxLocale::GetLanguageCanonicalName(wxLocale::GetSystemLanguage()));
#else  // the toolkit knows it only where its locale is installed
    // The usual POSIX precedence: LC_ALL overrides LC_MESSAGES, which overrides LANG. A variable
    // that is set but empty counts as absent.
    for (const char* nom : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (const std::string valeur = processus::variable(nom); !valeur.empty()) return valeur;
    return {};
#endif
}

/// That language, when the program speaks it and starts in another; empty otherwise.
std::string langue_a_proposer() {
    const std::string systeme = langue_du_systeme();
    const std::string code = langues::normaliser(systeme);
    // `starts_with` checks that the code really comes from the computer's language: "en_GB" starts
    // with "en", but a code unrelated to the system's name is dropped, as is an empty system name.
    // French needs no catalogue, since the texts in the source are French.
    const bool parlee = systeme.starts_with(code) && (code == "fr" || !langues::charger_catalogue(code).empty());
    return parlee && code != langues::langue() ? code : "";
}

/// What the start says: to somebody who opens the program for the first time, or whose base does not answer.
ChoixDialog::Def depart(bool connue, bool avec_reessayer, const std::optional<Installation>& installation,
                        const std::optional<SocieteConnue>& autre) {
    using Voie = ChoixDialog::Voie;
    const Voie reessayer{REESSAYER, "refresh", a_traduire("Réessayer la connexion"),
                         a_traduire("À utiliser après avoir démarré le serveur : la configuration n'est pas modifiée.")};
    const Voie creer{CREER, "new", a_traduire("Créer une nouvelle base de données"),
                     a_traduire("Crée une base vide, prête à l'emploi.")};
    const Voie ouvrir{OUVRIR, "open", a_traduire("Se connecter à une base existante"),
                      a_traduire("Une base de ce poste ou d'un serveur, ou la sauvegarde d'une société.")};
    // This is the text for a newcomer on a single station; the branches below change what differs.
    // They count on "creer" being at index 0 and "ouvrir" at index 1.
    ChoixDialog::Def def{.fenetre = titre_fenetre("Base de données"),
                         .titre = a_traduire("Bienvenue"),
                         .phrase = a_traduire("Commencez par créer la base de votre société : un simple fichier sur ce poste, où "
                                              "tiendront vos articles, vos clients et vos ventes."),
                         .voies = {creer, ouvrir},
                         .renoncer = a_traduire("Quitter")};
    if (!produit::est_caldor())  // a till has nothing to do there
        def.liens.push_back({SANS_BASE, a_traduire("Ouvrir le logiciel sans base de données"),
                             a_traduire("Démarre en accès restreint : seuls les menus Fichier et Aide sont disponibles.")});
    // The first case that holds decides: a company already on this computer, then the installer's
    // answers, then a configured base that failed, then a plain first start.
    if (autre) {
        // The name shown is the file name without folder and extension: "/data/boutique.fdb" gives
        // "boutique".
        const ChampsTr champs = {{"nom", fichiers::en_texte(fichiers::en_chemin(autre->base.params.texte("database")).stem())},
                                 {"produit", autre->produit}};
        def.phrase = tr("{produit} travaille déjà sur ce poste : ouvrez la même société.", champs);
        def.voies.insert(def.voies.begin(),
                         {CELLE_DE_L_AUTRE, "open", tr("Ouvrir « {nom} »", champs),
                          tr("La société de {produit}, avec ses articles, ses clients et ses ventes.", champs)});
    } else if (installation) {
        def.titre = a_traduire("Première mise en service");
        def.phrase = accueil_installation(*installation);
        // A client station joins a base that the server holds, so connecting goes before creating.
        if (installation->type == Installation::CLIENT) std::swap(def.voies[0], def.voies[1]);
    } else if (connue) {
        def.titre = a_traduire("Base de données inaccessible");
        def.phrase = a_traduire("La base de données configurée n'a pas pu être ouverte.");
        // Needs a function to call: `resoudre_base_indisponible` runs `reessayer` without testing
        // it again.
        if (avec_reessayer) def.voies.insert(def.voies.begin(), reessayer);
    } else {
        def.liens.push_back({PARTAGEE, a_traduire("Créer une base partagée"),
                             a_traduire("Entre plusieurs postes : Firebird, MariaDB ou MySQL.")});
    }
    return def;
}

}  // namespace

std::unique_ptr<DatabaseWorker> creer(wxWindow* parent) {
    const int type = demander_type(parent, false);
    switch (type) {
        case FICHIER: return creer_fichier(parent);
        case FIREBIRD: return creer_firebird(parent);
        case MYSQL: return creer_mysql(parent);
        case TEST: return creer_fichier_test(parent);
        // wxID_CANCEL ends up here, and the null says that the user gave up.
        default: return {};
    }
}

std::unique_ptr<DatabaseWorker> ouvrir(wxWindow* parent) {
    const int type = demander_type(parent, true);
    switch (type) {
        case FICHIER: return choisir_fichier(parent);
        case FIREBIRD: return ouvrir_firebird(parent);
        case MYSQL: return ouvrir_mysql(parent);
        default: return {};
    }
}

std::unique_ptr<DatabaseWorker> ouvrir_fichier(wxWindow* parent, const fs::path& chemin) {
    return ouvrir_nomme(parent, chemin, false);
}

std::unique_ptr<DatabaseWorker> ouvrir_connexion(wxWindow* parent, const Connexion& connexion) {
    // Does without the waiting window of the local `ouvrir_societe`: `connecter` shows a busy
    // cursor and still asks for a missing password.
    return connecter(parent, connexion, [](const Connexion& c) { return acces_base::ouvrir_societe(c); });
}

void retenir(wxWindow* parent, const DatabaseWorker& db) {
    try {
        // What is recorded comes from the open base itself, not from what the user typed or chose.
        ecrire_db_config({db.moteur(), db.conn_params()});
    } catch (const std::exception& e) {
        LOG.exception(Journal::AVERTISSEMENT, "Configuration non enregistrée");
        ui::messageBox(tr("La base est ouverte, mais la configuration n'a pas pu être enregistrée :\n\n{exc}\n\nLe prochain "
                          "démarrage utilisera de nouveau l'ancienne configuration.",
                          {{"exc", e.what()}}),
                       "Avertissement", wxOK | wxICON_WARNING, parent);
    }
}

/// A base that this program is too old for: who creates another one here has lost his company.
static ChoixDialog::Def perimer(ChoixDialog::Def def) {
    def.titre = a_traduire("Mise à jour nécessaire");
    def.phrase = tr("Une version plus récente de {produit} travaille déjà sur cette base.", {{"produit", produit::actuel().nom}});
    // Goes by code, not by position, because `depart` may have put other choices in front. Opening
    // another base stays possible.
    std::erase_if(def.voies, [](const auto& voie) { return voie.code == CREER; });
    def.voies.insert(def.voies.begin(), {METTRE_A_JOUR, "refresh", a_traduire("Mettre à jour ce poste"),
                                         tr("Installe la version qui connaît cette base, puis rouvre {produit}.",
                                            {{"produit", produit::actuel().nom}})});
    return def;
}

Issue resoudre_base_indisponible(wxWindow* parent, std::string message,
                                 const std::function<std::unique_ptr<DatabaseWorker>()>& reessayer, bool perimee) {
    // The installer's answers hold until the station has a base.
    const auto installation = fs::exists(chemin_db_config()) ? std::nullopt : Installation::lire();
    // Settled before the loop, because `message` is overwritten by later failures: a newcomer
    // whose first attempt fails must still be treated as a newcomer.
    const bool connue = !message.empty();
    // Another company is looked for only on a station without a base of its own, and just once,
    // before the first dialog.
    const auto autre = connue ? std::nullopt : societe_connue();
    const std::string avant = connue ? retour::version() : "";
    while (true) {
        // Built anew at each turn, since the last failure and the language of the program may have
        // changed in between.
        ChoixDialog::Def def = depart(connue, reessayer != nullptr, installation, autre);
        if (perimee) def = perimer(std::move(def));
        def.echec = message;
        // Worked out at each turn: once the proposed language has been taken, it equals the
        // current one and the link disappears.
        const std::string langue = connue ? "" : langue_a_proposer();
        if (!langue.empty())
            def.liens.push_back({LANGUE, std::ranges::find(langues::toutes(), langue, &langues::Langue::code)->nom_natif, ""});
        if (!avant.empty()) def.liens.push_back({REVENIR, tr("Revenir à la version {version}", {{"version", avant}}), ""});
        const int voie = ChoixDialog(parent, def).demander();
        // An Issue with neither a base nor `sans_base` tells the caller to quit.
        if (voie == wxID_CANCEL) return {};
        if (voie == SANS_BASE) return {.sans_base = true};
        try {
            std::unique_ptr<DatabaseWorker> db;
            if (voie == LANGUE) {
                // The choice is applied and stored, then `continue` rebuilds the dialog, whose
                // texts now come out in the new language.
                langues::enregistrer(langues::definir(langue));
                continue;
            }
            if (voie == METTRE_A_JOUR || voie == REVENIR) {
                // On success the program must end for its other version to start: the relaunch is
                // requested and the empty Issue makes the caller quit. Otherwise `db` stays null
                // and the choices are offered again.
                if (voie == REVENIR ? revenir_en_arriere(parent, nullptr) : mettre_a_jour_ce_poste(parent)) {
                    demarrage::relancer_ensuite();
                    return {};
                }
            } else if (voie == CELLE_DE_L_AUTRE) {
                // `autre` is set whenever this choice exists, since `depart` adds it under that
                // very condition.
                db = ouvrir_connexion(parent, autre->base);
            } else if (voie == REESSAYER) {
                const wxBusyCursor occupe;
                db = reessayer();
            } else if (installation) {
                // The installer has already settled the engine, so creating asks for no type:
                // Firebird gets its fields filled in, and SQLite just a place for the file.
                // Opening goes straight to the Firebird fields on a network installation and asks
                // for the type on a single station.
                const Row prerempli = installation->params_firebird();
                if (voie == CREER)
                    db = installation->firebird ? creer_firebird(parent, prerempli) : creer_fichier(parent);
                else
                    db = installation->en_reseau() ? ouvrir_firebird(parent, prerempli) : ouvrir(parent);
            } else {
                // Somebody new is not asked for a type of base.
                db = voie == OUVRIR ? ouvrir(parent) : connue || voie == PARTAGEE ? creer(parent) : creer_fichier(parent);
            }
            // A null base means that the user backed out of a dialog, so the loop shows the start
            // again. A successful retry opened the base already configured and leaves nothing to
            // record; every other way does.
            if (db) return {.db = std::move(db), .a_retenir = voie != REESSAYER};
        } catch (const std::exception& e) {
            LOG.exception(Journal::AVERTISSEMENT, "La base ne s'ouvre pas");
            // Shown as `echec` in the next dialog, in place of the failure before it.
            message = e.what();
        }
    }
}

}  // namespace choix_base

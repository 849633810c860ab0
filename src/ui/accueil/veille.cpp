/*
 * Keeps a window in step with a shared base through a timer that beats every second. Each beat
 * follows the backups, notes the screen in view and takes at most one reading from `veilleur`,
 * whose parts are handled in a fixed order: a closed account ends the beat before orders and
 * messages are looked at. `Veille` holds this logic and asks its derived class for the base, the
 * screen's name and the way to show things; `VeilleAccueil` answers for the main window. What is
 * kept between beats prevents a message, a silence or an order from being announced again at each
 * one.
 */
#include "ui/accueil/veille.h"

#include "base/dates.h"
#include "base/textes.h"
#include "db/garde.h"
#include "passerelle/passerelle.h"
#include "services/donnees/planificateur.h"
#include "services/donnees/veilleur.h"
#include "services/droits/rbac.h"
#include "services/postes/poste.h"
#include "services/postes/presence.h"
#include "services/postes/signal_reseau.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/demarrage.h"
#include "ui/accueil/main_frame.h"
#include "ui/accueil/ouverture.h"
#include "ui/caisse/point_de_vente.h"
#include "ui/donnees/sauvegarde_auto_dialog.h"
#include "ui/outils/capacites.h"
#include "ui/outils/messages.h"
#include "ui/outils/modale.h"
#include "ui/outils/patienter.h"
#include "ui/postes/arret_distance.h"
#include "ui/postes/messagerie_panel.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

static constexpr const char* NOM = "ui.accueil.veille";
static const Journal LOG(NOM);

/// Every run of blanks and line ends as one space.
static std::string sur_une_ligne(std::string_view texte) {
    std::string ligne;
    for (texte = rogner(texte); !texte.empty();) {
        // `longueur_blanc` gives the bytes to skip, 0 where no blank begins. In "a", a line end,
        // two spaces, "b", the first blank adds a space and the others find it there, which gives
        // "a b".
        if (const std::size_t blanc = longueur_blanc(texte)) {
            if (!ligne.ends_with(' ')) ligne += ' ';
            texte.remove_prefix(blanc);
        } else {
            ligne += texte.front();
            texte.remove_prefix(1);
        }
    }
    return ligne;
}

/// The till has no screen for messages: they are read, and answered, in a window over it.
void ouvrir_messagerie(wxWindow* parent, DatabaseWorker& db, const std::string& login) {
    ui::Dialog fenetre(parent, "Messagerie");
    fenetre.SetBackgroundColour(ui::C::SURFACE);
    auto* messagerie = new MessageriePanel(&fenetre, db);
    messagerie->SetMinSize(ui::a_l_echelle(fenetre, wxSize(760, 420)));
    fenetre.composer(nullptr, messagerie, {new ui::Button(&fenetre, "Fermer", {.id = wxID_CANCEL})});
    fenetre.CentreOnParent();
    // Must come before ShowModal, which returns only when the window is closed.
    messagerie->ouvrir_conversation(login);
    fenetre.ShowModal();
}

// Asked again at each use and not kept, since a till may open or close between two beats.
ui::Frame* Veille::devant() const {
    if (ui::Frame* caisse = point_de_vente::fenetre()) return caisse;
    return &fenetre_;
}

Veille::Veille(ui::Frame& fenetre) : fenetre_(fenetre) {
    signal_reseau().ecouter();
    // `battre` is virtual, so the derived class's version runs. The first beat comes from the
    // event loop a second later, when the derived object is complete.
    timer_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { battre(); });
    timer_.Start(1000);
}

Veille::~Veille() {
    signal_reseau().arreter();
}

void Veille::battre() {
    // Comes before the test for a base, so that the outcome of a backup is told even if the base
    // has been closed meanwhile.
    suivre_sauvegardes();
    DatabaseWorker* db = base();
    if (!db) {
        pour_ = {};  // the next base may lie where the last one did
        // The next base starts as one that answers. Otherwise its first beat could announce the
        // return of a server that it never lost.
        muet_ = false;
        return;
    }
    if (ui::base_au_travail()) return;  // a long work shows how far it is
    // `congedier` sets `releve_` after a change of user. The new user's screens wait until no
    // modal dialog is open, and the flag is cleared first so that a beat during `accueillir` does
    // not start it again.
    if (releve_ && !ui::une_modale()) {
        releve_ = false;
        accueillir();
    }
    presence().noter_ecran(ecran());
    // Only a change is told: answering, silent, silent, answering gives two notices. `muet_` takes
    // its new value before the call, so a beat that comes during it does not repeat the notice.
    if (const bool muet = Garde::est_muet(*db); muet != muet_) dire_le_silence(muet_ = muet);

    // Another base or another user: all his messages are new.
    if (std::pair pour(static_cast<const DatabaseWorker*>(db), rbac().current_login()); pour != pour_) {
        // The pointer in the pair is compared and never followed, so it may outlast its base.
        pour_ = std::move(pour);
        annonces_.clear();
    }
    if (ordre_ && !arret_) obeir(*ordre_);  // the till over which it counted was closed
    auto lecture = veilleur().lecture();
    if (!lecture) return;
    // The timer goes on beating under this modal box, so other beats may run before this one
    // continues.
    if (!lecture->refus.empty()) ui::messageBox(lecture->refus, "Base de données", wxOK | wxICON_ERROR, devant());
    if (!lecture->dehors.empty()) return congedier(lecture->dehors);
    if (lecture->montants) lecture->montants->appliquer();
    if (lecture->ordre) obeir(*lecture->ordre);
    // Comes after the administrator's order: `obeir` ignores a second order while a countdown is
    // open, so his wins when both are in one reading.
    if (lecture->depasse) se_mettre_a_jour();
    a_lu();
    annoncer_messages(std::move(lecture->messages));
}

void Veille::suivre_sauvegardes() {
    if (base()) planificateur().verifier(base());
    const auto resultat = planificateur().resultat();
    if (!resultat || !resultat->annoncer) return;
    ui::show_toast(devant(), tr("La sauvegarde automatique a échoué.") + "\n" + resultat->message,
                   {.etat = vn_theme::Etat::DANGER, .duree_ms = 60'000, .action = a_traduire("Réglages"), .sur_action = [this] {
                        // The base is asked for again at the click: the notice stays for up to a
                        // minute, and the base may be closed by then.
                        if (DatabaseWorker* db = base()) SauvegardeAutoDialog(devant(), *db).ShowModal();
                    }});
}

/// The notice stays for as long as the silence.
void Veille::dire_le_silence(bool muet) {
    if (silence_) silence_->close();
    if (muet) {
        // Characters 11 to 15 of the timestamp are the hour and minutes, such as 14:07. The
        // duration is the longest that an int holds, nearly 25 days in milliseconds; the next
        // change closes the notice long before.
        silence_ = ui::show_toast(devant(),
                                  tr("Le serveur ne répond pas depuis {heure}.", {{"heure", maintenant().substr(11, 5)}}) + "\n" +
                                      tr("Ce que vous avez saisi reste à l'écran. Le travail reprendra de lui-même."),
                                  {.etat = vn_theme::Etat::WARNING, .duree_ms = std::numeric_limits<int>::max(), .urgent = true});
    } else {
        ui::show_toast(devant(), tr("Le serveur répond de nouveau."), {.etat = vn_theme::Etat::SUCCESS, .urgent = true});
        reprendre();
    }
}

void Veille::annoncer_messages(std::vector<Row> messages) {
    std::vector<std::vector<Row>> par_expediteur;
    for (Row& message : messages) {
        // `insert` gives false for an id that was already announced, so a message that comes back
        // in the next reading is not told twice.
        if (!annonces_.insert(message.entier("id")).second) continue;
        // Groups keep the order in which senders first appear: messages from A, B, A give two
        // notices, A with two messages, then B with one. A group is created together with its
        // first message, so `front` and `back` always find one.
        const auto groupe = std::find_if(par_expediteur.begin(), par_expediteur.end(), [&](const auto& g) {
            return g.front()["expediteur_login"] == message["expediteur_login"];
        });
        (groupe == par_expediteur.end() ? par_expediteur.emplace_back() : *groupe).push_back(std::move(message));
    }
    for (const auto& groupe : par_expediteur) annoncer(groupe);
}

/// One notice for all that one person wrote, with his last words.
void Veille::annoncer(const std::vector<Row>& messages) {
    constexpr std::size_t LONGUEUR = 140;
    const Row& dernier = messages.back();
    const std::string login = dernier.texte("expediteur_login");
    std::string nom = dernier.texte("expediteur_nom");
    if (nom.empty()) nom = login;
    // One message to all is enough to change the whole notice: it becomes a warning and stays for
    // an hour instead of 20 seconds.
    const bool a_tous = std::any_of(messages.begin(), messages.end(), [](const Row& m) { return m.vrai("collectif"); });
    const ChampsTr champs = {{"nom", nom}, {"n", messages.size()}};
    const std::string titre = a_tous                ? tr("{nom} — message à tous", champs)
                              : messages.size() > 1 ? tr("{nom} — {n} messages", champs)
                                                    : tr("{nom} vous écrit", champs);
    std::string texte = sur_une_ligne(dernier.texte("texte"));
    // Counted in characters, not bytes, so that no accented letter is cut in two. A text of 200
    // keeps 137 and gains the ellipsis; one of exactly 140 stays whole.
    if (nb_caracteres(texte) > LONGUEUR) texte = std::string(premiers_caracteres(texte, LONGUEUR - 3)) + "…";
    ui::show_toast(devant(), titre + "\n" + texte,
                   {.etat = a_tous ? vn_theme::Etat::WARNING : vn_theme::Etat::INFO,
                    .duree_ms = a_tous ? 3'600'000 : 20'000,
                    .action = a_traduire("Lire"),
                    .sur_action =
                        [this, login] {
                            // Decided at the click, since the till may have been closed after the
                            // notice appeared.
                            if (point_de_vente::fenetre())
                                ouvrir_messagerie(devant(), *base(), login);
                            else
                                ouvrir_messages(login);
                        },
                    .urgent = a_tous && !point_de_vente::fenetre()});  // whose pads fill the screen, and are soon closed
}

void Veille::obeir(const Row& ordre) {
    // One countdown at a time: while its dialog is open, further orders are dropped.
    if (arret_) return;
    // Kept after the dialog is gone, so that `battre` can open the countdown again over the window
    // then in front.
    ordre_ = ordre;
    const auto acte = commandes::lire_action(ordre);
    LOG.info("%s du logiciel demandé par %s (%s), délai %s s",
             {commandes::libelle(acte), ordre["emetteur_login"], ordre["emetteur_poste"], ordre["delai_s"]});
    // `relancer` is worked out now and captured by value, because the row belongs to the caller
    // and may be gone when the countdown ends.
    arret_ = new ArretDistanceDialog(devant(), ordre, [this, relancer = acte == commandes::REDEMARRER] {
        // A normal close would wait for open dialogs. Their user was warned, and had the time to save.
        LOG.info("Arrêt sur ordre d'un administrateur (redémarrage : %s)", {relancer});
        partir(relancer);
    });
    // Not modal: `obeir` returns at once, and the beats go on while the dialog counts.
    arret_->Show();
    arret_->Raise();
}

/// What this program writes follows rules that the base has no more. It starts again as the version that an update has left here,
/// or offers one.
void Veille::se_mettre_a_jour() {
    // An order made up here in the form of one from the base, so the same countdown serves, and
    // nothing happens if one is already open.
    obeir({{"action", "REDEMARRER"},
           {"emetteur_login", tr("La mise à jour")},
           {"delai_s", commandes::DELAI_DEFAUT.count()},
           {"message", tr("La base vient de changer de version : ce poste doit prendre la même.")}});
}

void Veille::congedier(const std::string& motif) {
    if (std::exchange(congedie_, true)) return;  // the message below is still open
    LOG.info("Session fermée : %s", {motif});
    ui::messageBox(motif, "Session fermée", wxOK | wxICON_WARNING, devant());
    // A till keeps its cart on the disk, and offers it to the next cashier.
    const bool sur_place = change_d_utilisateur() && !point_de_vente::fenetre();
    // Another user may log in here only if the window allows it and no till is open. Otherwise, or
    // if he gives up the login, `suivant` is empty and the program restarts.
    const auto suivant = sur_place ? ouverture::identifier(devant(), *base()) : std::nullopt;
    if (!suivant) return partir(true);
    ouverture::changer_utilisateur(*base(), *suivant);
    veilleur().commencer(*base());  // it may have read the former one's account a moment ago
    // Cleared only once the reading has begun anew: until then, a beat that still finds the former
    // account closed is stopped by the test at the top.
    congedie_ = false;
    releve_ = true;
}

void Veille::partir(bool relancer) {
    // What uses the base is stopped first, and the station leaves while it is still open; closing
    // it must come last.
    if (DatabaseWorker* ouverte = base()) {
        passerelle::arreter();
        veilleur().arreter();
        poste::quitter(*ouverte);
        ouverte->close();
    }
    demarrage::terminer(relancer);
}

// The main window ----------------------------------------------------------------------------------------------

VeilleAccueil::VeilleAccueil(MainFrame& fenetre) : Veille(fenetre), accueil_(fenetre) {}

DatabaseWorker* VeilleAccueil::base() const {
    return accueil_.db();
}

std::string VeilleAccueil::ecran() const {
    return accueil_.notebook().get_current_title();
}

void VeilleAccueil::ouvrir_messages(const std::string& login) {
    accueil_.navigate("messagerie");
    // The screen is opened first, so that its panel can be found. The cast gives null for no panel
    // as well as for one without conversations, and then nothing more is done.
    if (auto* ecran = dynamic_cast<AvecConversation*>(accueil_.notebook().get_panel("messagerie")))
        ecran->ouvrir_conversation(login);
}

void VeilleAccueil::a_lu() {
    // On the screen messages are read, and need no notice.
    accueil_.notebook().refresh_panel("messagerie");
    // Refreshed only while it is in view: this runs after each new reading, and a hidden screen
    // would be reloaded for nobody.
    if (const wxWindow* postes = accueil_.notebook().get_panel("postes_connectes"); postes && postes->IsShownOnScreen())
        accueil_.notebook().refresh_panel("postes_connectes");
    accueil_.suivre_offre();
}

void VeilleAccueil::accueillir() {
    accueil_.accueillir_utilisateur();
}

void VeilleAccueil::reprendre() {
    // The server may fall silent again while the screen reloads, and this is called from the
    // timer.
    sans_echec(NOM, [&] { accueil_.notebook().refresh_current(); });
}

void VeilleAccueil::battre() {
    // Set before the common work, which returns early in several cases, so the clock runs even
    // without a base. The text from character 11 on is the whole time, seconds included.
    accueil_.SetStatusText(en_wx("  " + maintenant().substr(11)), 3);
    Veille::battre();
}

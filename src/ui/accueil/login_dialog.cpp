/*
 * Identifies the user through two dialogs built on the same welcome window. Each checks what was
 * typed, calls `identification`, and keeps the row it gets in `user_` before ending with
 * `wxID_OK`. A refusal by the rules (`Refus`) is told apart from a base that fails: it is caught
 * first, and only the other kind goes through `expliquer` and the log.
 */
#include "ui/accueil/login_dialog.h"

#include "config/produit.h"
#include "config/session_retenue.h"
#include "db/configuration.h"
#include "services/droits/identification.h"
#include "utils/journal.h"
#include "utils/langues.h"

using identification::Refus;

static const Journal LOG("ui.accueil.login_dialog");

static std::string titre_fenetre() {
    return tr("Connexion") + " — " + produit::actuel().nom;
}

/// What the station's memories of a company go by.
static std::string cle_de(const DatabaseWorker& db) {
    // Built from the engine and the connection parameters, so that a login remembered for one
    // company isn't offered for another.
    return Connexion{db.moteur(), db.conn_params()}.cle();
}

/// A base that does not answer counts neither as a success nor as a failed attempt.
static std::string expliquer(const std::exception& e) {
    LOG.exception(Journal::ERREUR, "Connexion impossible");
    return tr("La base de données ne répond pas :\n{exc}", {{"exc", e.what()}});
}

// The fields are created in the initialiser list, and `champ` also places them: the order of the
// members in the class is the order on screen. The check box is only created there and is placed
// below them in the body.
LoginDialog::LoginDialog(wxWindow* parent, DatabaseWorker& db)
    : FenetreAccueil(parent, titre_fenetre(), "Connexion", "Veuillez vous identifier"),
      db_(db),
      login_(champ("Login")),
      mot_de_passe_(champ("Mot de passe", wxTE_PASSWORD)),
      memoire_(new ui::CheckBox(corps(), "Se souvenir de moi")) {
    aide_ = "mot-de-passe";
    poser(memoire_, 14);
    finir({new ui::Button(this, "Annuler", [this] { EndModal(wxID_CANCEL); }),
           new ui::Button(this, "Se connecter", {.action = [this] { connecter(); }, .habit = ui::Habit::PRIMAIRE})});
    SetEscapeId(wxID_NONE);  // at the start it would end the program

    const SessionRetenue retenue = lire_session_retenue(cle_de(db));
    // A remembered login comes first, otherwise the one `seul_login` finds. If that query fails
    // the field stays empty and the window opens all the same.
    login_->mettre(!retenue.login.empty() ? retenue.login : sans_echec("ui.accueil.login_dialog", std::string(), [&] {
        return identification::seul_login(db_);
    }));
    mot_de_passe_->mettre(retenue.mot_de_passe);
    // Ticked only for a remembered login, not for one that `seul_login` supplied.
    memoire_->SetValue(!retenue.login.empty());
    (login_->valeur().empty() ? login_ : mot_de_passe_)->SetFocus();
}

void LoginDialog::connecter() {
    const std::string mot_de_passe = mot_de_passe_->valeur();
    try {
        const wxBusyCursor occupe;
        auto entree = identification::identifier(db_, login_->valeur(), mot_de_passe);
        user_ = std::move(entree.utilisateur);
        // Failing to remember must not undo a successful login. Unticked, an empty session is
        // stored under the same key, in place of the earlier one. The login kept is that of the
        // row, not the text typed.
        sans_echec("ui.accueil.login_dialog", [&] {
            retenir_session(cle_de(db_),
                            memoire_->GetValue() ? SessionRetenue{user_->texte("login"), mot_de_passe} : SessionRetenue{});
        });
        if (entree.secours)
            ui::messageBox(
                "Votre compte est désactivé, mais vous avez été connecté en secours car aucun autre compte administrateur actif "
                "n'existe.\n\nPensez à réactiver votre compte (ou un autre admin) dans Paramètres → Utilisateurs.",
                "Connexion de secours", wxOK | wxICON_WARNING, this);
        if (!entree.horloge.empty()) ui::messageBox(entree.horloge, "Date de l'ordinateur", wxOK | wxICON_WARNING, this);
        // Comes after the notices, which use this window as their parent.
        EndModal(wxID_OK);
    } catch (const Refus& refus) {
        const std::string premier =
            sans_echec("ui.accueil.login_dialog", std::string(), [&] { return identification::premier_login(db_); });
        // The hint needs a known first login that differs from the one typed. If it is "admin", a
        // refused "paul" gets the hint; a refused "admin" doesn't, as it would tell nothing new.
        const bool oublie = (refus.a_retaper || login_->valeur().empty()) && !premier.empty() && login_->valeur() != premier;
        dire(refus.what() +
             (oublie ? " " + tr("Le premier compte s'appelle « {login} ».", {{"login", premier}}) : std::string()) +
             (refus.a_retaper ? " " + tr("Oublié ? F1 dit que faire.") : std::string()));
        // Other refusals leave the password in place, as typing it again wouldn't help.
        if (refus.a_retaper) mot_de_passe_->mettre("");
        (login_->valeur().empty() ? login_ : mot_de_passe_)->SetFocus();
    } catch (const std::exception& e) {
        dire(expliquer(e));
    }
}

// The base class is initialised before the members, so its sentence reads the login while
// `administrateur` is still whole; the move into `administrateur_` comes later.
PremierMotDePasseDialog::PremierMotDePasseDialog(wxWindow* parent, DatabaseWorker& db, Row administrateur)
    : FenetreAccueil(
          parent, titre_fenetre(), "Bienvenue",
          tr("Choisissez le mot de passe de l'administrateur. Vous vous connecterez ensuite sous le login « {login} ».",
             {{"login", administrateur["login"]}})),
      db_(db),
      administrateur_(std::move(administrateur)),
      mot_de_passe_(champ("Mot de passe", wxTE_PASSWORD)),
      confirmation_(champ("Confirmation du mot de passe", wxTE_PASSWORD)) {
    aide_ = "premiers-pas";
    finir({new ui::Button(this, "Annuler", [this] { EndModal(wxID_CANCEL); }),
           new ui::Button(this, "Commencer", {.action = [this] { choisir(); }, .habit = ui::Habit::PRIMAIRE})});
    SetEscapeId(wxID_NONE);
}

void PremierMotDePasseDialog::choisir() {
    const std::string mot_de_passe = mot_de_passe_->valeur();
    // Returns nothing, which lets each test below refuse and leave in one statement.
    const auto refuser = [this](std::string_view message, ui::TextCtrl* champ) {
        dire(message);
        champ->SetFocus();
    };
    if (mot_de_passe.empty()) return refuser(tr("Le mot de passe est obligatoire."), mot_de_passe_);
    // The empty message also wipes the one left by an earlier attempt.
    if (confirmation_->valeur().empty()) return refuser("", confirmation_);  // Enter goes on to it
    if (mot_de_passe != confirmation_->valeur()) {
        // After "abc" and "abd" only the confirmation is emptied; the first field keeps its text
        // and gets the focus.
        confirmation_->mettre("");  // nobody knows which of them slipped
        return refuser(tr("Les mots de passe ne correspondent pas."), mot_de_passe_);
    }
    try {
        const wxBusyCursor occupe;
        identification::choisir_premier_mot_de_passe(db_, administrateur_, mot_de_passe);
        // The new password goes through the ordinary identification, so `user_` is obtained in the
        // same way as in `LoginDialog`.
        user_ = identification::identifier(db_, administrateur_.texte("login"), mot_de_passe).utilisateur;
        EndModal(wxID_OK);
    } catch (const Refus& e) {
        ui::messageBox(e.what(), "Mot de passe", wxOK | wxICON_INFORMATION, this);
        // Ends without a user: `user_` is still empty, and the caller has to test for this code as
        // well as for `wxID_OK`.
        EndModal(DEJA_CHOISI);
    } catch (const std::exception& e) {
        // The window stays open with both fields filled, so the user can try again once the base
        // answers.
        refuser(expliquer(e), mot_de_passe_);
    }
}

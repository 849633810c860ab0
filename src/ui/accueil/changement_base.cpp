/*
 * Switches the main window from one base to another, or from one user to another on the same base.
 * The ways to choose a base all end in adopter(), which upgrades it, has the user log in, and only
 * then makes the window let go of its present base. remplacer() goes the other way: it frees the
 * base first, lets the caller work on it, then reopens the same connection. changer_session()
 * keeps the connection and changes only the user.
 */
#include "ui/accueil/changement_base.h"

#include "base/fichiers.h"
#include "config/produit.h"
#include "migrations/schema.h"
#include "modules/droits_model.h"
#include "services/donnees/fichier_vnl.h"
#include "services/donnees/planificateur.h"
#include "services/droits/rbac.h"
#include "ui/accueil/choix_base.h"
#include "ui/accueil/main_frame.h"
#include "ui/caisse/point_de_vente.h"
#include "ui/outils/enregistrer_sous.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace changement_base {

static const Journal LOG("ui.accueil.changement_base");

// Whether adopter() should also remember the base through choix_base::retenir().
enum Suite { LAISSER, RETENIR };

/// The connection closes when the user does not log in to it, or when the cashier keeps his ticket.
static void adopter(MainFrame& fenetre, std::unique_ptr<DatabaseWorker> db, Suite suite = LAISSER) {
    // Null when nothing was chosen or opened: the window keeps what it has.
    if (!db) return;
    try {
        // Runs before the login, which already reads this base.
        ouverture::mettre_a_niveau(*db);
    } catch (const BasePlusRecente& e) {
        if (ui::messageBox(e.what() + ("\n\n" + tr("Chercher la mise à jour maintenant ?")), "Mises à jour",
                           wxYES_NO | wxICON_QUESTION, &fenetre) == wxYES)
            fenetre.rechercher_maj();
        return;
    }
    const auto utilisateur = ouverture::identifier(&fenetre, *db);
    // The present base is released only after a successful login, so giving up at that point
    // changes nothing.
    if (!utilisateur || !fenetre.liberer_base()) return;
    // Must precede the move below, which empties db.
    if (suite == RETENIR) choix_base::retenir(&fenetre, *db);
    fenetre.adopter_base(ouverture::rejoindre(std::move(db), *utilisateur));
}

void nouvelle(MainFrame& fenetre) {
    adopter(fenetre, choix_base::creer(&fenetre), RETENIR);
}

void ouvrir(MainFrame& fenetre) {
    adopter(fenetre, choix_base::ouvrir(&fenetre), RETENIR);
}

// A configuration that cannot be read gives an empty name instead of an error. A database
// "data/magasin.db" gives "magasin".
std::string nom_derniere() {
    const Connexion derniere = sans_echec("ui.accueil.changement_base", Connexion(), [] { return load_db_config(); });
    return fichiers::en_texte(fichiers::en_chemin(derniere.params.texte("database")).stem());
}

void derniere(MainFrame& fenetre) {
    rouvrir(fenetre, load_db_config());
}

void rouvrir(MainFrame& fenetre, const Connexion& connexion) {
    adopter(fenetre, choix_base::ouvrir_connexion(&fenetre, connexion));
}

void ouvrir_fichier(MainFrame& fenetre, const std::filesystem::path& chemin) {
    // The right is asked only while a base is open; without one there is no session whose rights
    // could be checked.
    if (fenetre.db()) rbac().exiger("ouverture_base", "LIST", tr("Vous n'avez pas le droit d'ouvrir une autre base de données."));
    adopter(fenetre, choix_base::ouvrir_fichier(&fenetre, chemin));
}

void creer_raccourci(MainFrame& fenetre) {
    // Requires an open base, as fenetre.db() is read without a test.
    const Connexion connexion{fenetre.db()->moteur(), fenetre.db()->conn_params()};
    std::string nom = fichiers::en_texte(fichiers::en_chemin(connexion.params.texte("database")).stem());
    if (nom.empty()) nom = produit::actuel().nom;
    const auto choisi = enregistrer_sous(&fenetre, "Enregistrer le raccourci", nom + fichier_vnl::EXTENSION,
                                         tr("Fichier Vernalis") + " (*.vnl)|*.vnl");
    if (!choisi) return;
    const std::string chemin = fichiers::en_texte(fichier_vnl::ecrire_raccourci(*choisi, connexion));
    action("Raccourci créé : %s", {chemin});
    fenetre.flash(tr("Raccourci créé : {chemin}", {{"chemin", chemin}}));
}

void changer_session(MainFrame& fenetre) {
    // The till closes before the login, and if it stays open the session does not change.
    if (!point_de_vente::fermer()) return;
    const auto utilisateur = ouverture::identifier(&fenetre, *fenetre.db());
    if (!utilisateur) return;
    ouverture::changer_utilisateur(*fenetre.db(), *utilisateur);
    action("Changement de session");
    fenetre.accueillir_utilisateur();
    fenetre.flash(tr("Session : {nom}", {{"nom", droits_model::nom_complet(*utilisateur)}}));
}

// The parameter bears the name of the function and hides it: the call in the body runs the
// caller's work. Returns false if the window kept its base, true once the work is done, even if
// nobody logs in afterwards.
bool remplacer(MainFrame& fenetre, const std::function<void()>& remplacer) {
    // Copied now, because the window has no base to ask after liberer_base().
    const Connexion connexion{fenetre.db()->moteur(), fenetre.db()->conn_params()};
    const Row utilisateur = rbac().user();
    RbacSession session(rbac());  // he keeps his rights while nobody has the base
    if (!fenetre.liberer_base()) return false;
    planificateur().arreter();  // without a base, the window starts no other
    const auto ouvrir = [&] { return std::make_unique<DatabaseWorker>(connexion.moteur, connexion.params); };
    try {
        // Puts the kept session in force for the duration of the work only.
        const SousSession pour(session);
        remplacer();
    } catch (...) {
        // After a failure the former base comes back with the same user and no new login. Should
        // that fail too, it is only logged, and the throw below still passes on the first error.
        try {
            fenetre.adopter_base(ouverture::rejoindre(ouvrir(), utilisateur));
        } catch (const std::exception&) {
            LOG.exception(Journal::ERREUR, "La base d'avant ne s'ouvre plus");
        }
        throw;
    }
    // The content may have changed, so the base goes through upgrade and login like a newly chosen
    // one.
    adopter(fenetre, ouvrir());
    if (!fenetre.db()) fenetre.flash("Aucune base ouverte — Fichier ▸ Nouveau ou Ouvrir", false);
    return true;
}

}  // namespace changement_base

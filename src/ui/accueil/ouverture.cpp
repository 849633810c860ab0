/*
 * Takes a connection from just opened to ready for work, and undoes that when the base is left.
 * The calls build on one another: the schema and its catch-up steps come first, then the user is
 * identified, and only then does the station join the base under that user's rights. Joining moves
 * the connection into a pointer whose deleter stops the services and gives up the station's place
 * before it closes. Steps that the station can do without are wrapped so that their failure
 * doesn't stop the opening.
 */
#include "ui/accueil/ouverture.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "config/produit.h"
#include "db/lecteurs.h"
#include "migrations/schema.h"
#include "modules/droits_model.h"
#include "passerelle/passerelle.h"
#include "services/caisse/caisse_defaut.h"
#include "services/documents/fin_document.h"
#include "services/documents/restes.h"
#include "services/donnees/sauvegarde_service.h"
#include "services/donnees/veilleur.h"
#include "services/droits/identification.h"
#include "services/droits/rbac.h"
#include "services/droits/ressources.h"
#include "services/parametres/langues_service.h"
#include "services/postes/poste.h"
#include "services/postes/presence.h"
#include "services/societe/montants.h"
#include "services/stock/inventaire_service.h"
#include "ui/accueil/login_dialog.h"
#include "ui/outils/patienter.h"
#include "utils/journal.h"
#include "utils/langues.h"

static const Journal LOG("ui.accueil.ouverture");

// The gateway and the watcher were started on this connection, so they stop before it goes.
// Leaving the station still needs it open, which is why the delete comes last. A unique_ptr
// doesn't call its deleter on null, so db can be dereferenced.
void QuitterBase::operator()(DatabaseWorker* db) const {
    passerelle::arreter();
    veilleur().arreter();
    lecteurs::quitter();
    poste::quitter(*db);
    delete db;
}

namespace ouverture {

/// An update changes the base: what it was stays beside it, as a backup like others.
static void garder_copie(DatabaseWorker& db) {
    try {
        ui::patienter(nullptr, "Mise à jour de la base", [&](const ui::Avancement& avancer) {
            avancer(-1, tr("Copie de la base avant sa mise à niveau…"));
            const auto copie =
                sauvegarde_service::garder_avant_mise_a_niveau({db.moteur(), db.conn_params()}, user_data_path("sauvegardes"));
            if (copie) LOG.info("Base copiée avant sa mise à niveau : %s", {fichiers::en_texte(*copie)});
        });
    } catch (const std::exception& e) {
        // Without a copy the user decides, and No is the default button. A refusal throws out of
        // mettre_a_niveau, because garder_copie is called outside tenter, and the schema is then
        // left untouched.
        LOG.exception(Journal::ERREUR, "Copie avant la mise à niveau impossible");
        if (ui::messageBox(
                tr("Cette version va mettre la base à niveau, et n'a pas pu en garder de copie :\n\n{exc}\n\nLa mettre à "
                   "niveau quand même ?",
                   {{"exc", e.what()}}),
                "Mise à jour de la base", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING) != wxYES)
            throw ErreurMetier(tr("La base attend d'être mise à niveau."));
    }
}

void mettre_a_niveau(DatabaseWorker& db) {
    postes::exiger_seul_ordinateur(db);
    std::vector<std::string> echecs;
    // An ErreurMetier ends the whole upgrade and reaches the caller. Any other exception is logged
    // and kept for the message at the end, so the next steps still run.
    const auto tenter = [&](const char* etape, const auto& travail) {
        try {
            travail();
        } catch (const ErreurMetier&) {
            throw;
        } catch (const std::exception& e) {
            LOG.exception(Journal::ERREUR, etape);
            echecs.push_back(tr_valeur(tr(etape), e.what()));
        }
    };
    // Read before the schema is applied, because the copy and the catch-up steps below depend on
    // the version the base had on arrival. With no version, both are skipped.
    const auto version = version_base(db);
    const bool ancienne = version && version_avant(*version, SCHEMA_VERSION);
    if (ancienne) garder_copie(db);
    // An old disk takes its time over new indexes.
    const auto patienter = [&](const std::function<void()>& travail) {
        if (!ancienne) return travail();
        ui::patienter(nullptr, "Mise à jour de la base", [&](const ui::Avancement& avancer) {
            avancer(-1, tr("Mise à niveau de la base…"));
            travail();
        });
    };
    tenter(a_traduire("Application du schéma"), [&] { patienter([&] { appliquer_schema(db); }); });
    // Each catch-up has its own guard, so one that fails doesn't keep the next from running.
    // Reattaching is limited to bases older than restes::VERSION; the other three run on any
    // change of version.
    if (version && version != SCHEMA_VERSION)
        patienter([&] {
            if (version_avant(*version, restes::VERSION))
                sans_echec("ui.accueil.ouverture", [&] { restes::rattacher_anciennes(db); });
            sans_echec("ui.accueil.ouverture", [&] { restes::rattraper_bons(db); });
            sans_echec("ui.accueil.ouverture", [&] { fin_document::rattraper(db); });
            sans_echec("ui.accueil.ouverture", [&] { inventaire_service::rattraper(db); });
        });
    tenter(a_traduire("Compte de l'administrateur"), [&] { identification::reparer_administrateur(db); });
    tenter(a_traduire("Initialisation des droits d'accès"), [&] { ressources::synchroniser(db); });
    sans_echec("ui.accueil.ouverture", [&] { assurer_caisse_defaut(db); });
    if (!echecs.empty())
        ui::messageBox(tr("La base n'a pas pu être mise à jour entièrement. Le prochain démarrage réessaiera.") + "\n\n" +
                           joindre(echecs, "\n\n"),
                       "Mise à jour de la base", wxOK | wxICON_WARNING);
}

std::optional<Row> identifier(wxWindow* parent, DatabaseWorker& db) {
    // DEJA_CHOISI goes round again, so the question is put afresh to the base. Once no
    // administrator lacks a password, or the query fails, the loop ends and the ordinary login
    // follows.
    while (const auto nouvelle = sans_echec("ui.accueil.ouverture", std::optional<Row>(),
                                            [&] { return identification::administrateur_sans_mot_de_passe(db); })) {
        PremierMotDePasseDialog bienvenue(parent, db, *nouvelle);
        if (bienvenue.ShowModal() != PremierMotDePasseDialog::DEJA_CHOISI) return bienvenue.get_user();
    }
    LoginDialog connexion(parent, db);
    connexion.ShowModal();
    return connexion.get_user();
}

BaseRejointe rejoindre(std::unique_ptr<DatabaseWorker> db, const Row& utilisateur) {
    // From here QuitterBase owns the connection: if a later line throws, the station still leaves
    // properly. The login comes next because the languages below are looked up by the current
    // login.
    BaseRejointe base(db.release());
    rbac().login(*base, utilisateur);
    poste::rejoindre(*base);
    veilleur().commencer(*base);
    Montants::appliquer(*base);
    if (!produit::est_caldor()) passerelle::demarrer_si_prevu(*base);
    if (langues_service::appliquer_langues(base.get(), rbac().current_login())) ui::retraduire();
    return base;
}

void changer_utilisateur(DatabaseWorker& db, const Row& utilisateur) {
    // The rights session changes first, since the presence takes its login from it. If the
    // presence can't be updated, the new user stays logged in all the same.
    rbac().login(db, utilisateur);
    sans_echec("ui.accueil.ouverture",
               [&] { presence().changer_utilisateur(db, rbac().current_login(), droits_model::nom_complet(utilisateur)); });
}

}  // namespace ouverture

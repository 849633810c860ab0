#include "services/caisse/mouvement_especes.h"

#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/pos_model.h"
#include "modules/tiers_model.h"
#include "services/documents/numerotation.h"
#include "services/droits/rbac.h"
#include "utils/journal.h"

namespace caisse_service {

static const Journal LOG("services.caisse.mouvement_especes");

namespace {

BaseModel enregistrer(BaseModel fiche) {
    if (!fiche.save()) throw ErreurMetier(en_texte(fiche.errors()));
    return fiche;
}

/// What the drawer should hold: float, plus entries, less exits.
double solde(DatabaseWorker& db, const BaseModel& session) {
    return arrondi(session["solde_ouverture"].reel() +
                       db.fetch_scalar("SELECT SUM(CASE type_mouvement WHEN 'ENTREE' THEN montant ELSE -montant END)"
                                       " FROM mouvements_caisse WHERE session_caisse_id = ?",
                                       {session.cle()})
                           .reel(),
                   2);
}

BaseModel ouvrir(DatabaseWorker& db, const BaseModel& caisse, const std::string& numero) {
    const auto derniere = pos_model::derniere_cloturee(db, caisse.cle());
    return enregistrer({db,
                        SESSIONS_CAISSE,
                        {{"numero", numero},
                         {"caisse_id", caisse.cle()},
                         {"caissier_login", rbac().current_login()},
                         {"solde_ouverture", derniere ? arrondi(derniere->reel("solde_reporte"), 2) : 0},
                         {"ouverture_automatique", 1}}});
}

struct Ouverte {
    BaseModel session;
    bool a_refermer;  // nobody works in it
};
/// The session to write into; nothing while a cashier has paused it.
std::optional<Ouverte> session_ouverte(DatabaseWorker& db, const BaseModel& caisse, const std::string& numero) {
    // A write takes the row before it is read: no cashier pauses or closes the session meanwhile.
    if (!db.est_sqlite())
        db.execute("UPDATE sessions_caisse SET statut = statut WHERE caisse_id = ? AND statut <> 'CLOTUREE'", {caisse.cle()});
    const auto active = pos_model::session_active(db, caisse.cle());
    if (!active) return Ouverte{ouvrir(db, caisse, numero), true};
    BaseModel session(db, SESSIONS_CAISSE, *active);
    if (session.texte("statut") == "OUVERTE") return Ouverte{session, false};
    if (!session["ouverture_automatique"].vrai()) return {};
    session.mettre({{"statut", "OUVERTE"},
                    {"nb_reouvertures", session["nb_reouvertures"].entier() + 1},
                    {"date_derniere_reouverture", db.maintenant_serveur()},
                    {"reouvert_par_login", rbac().current_login()}});
    return Ouverte{enregistrer(session), true};
}

void mettre_en_pause(DatabaseWorker& db, BaseModel& session) {
    const double attendu = solde(db, session);
    enregistrer(session.mettre({{"statut", "FERMEE"},
                                {"date_fermeture", db.maintenant_serveur()},
                                {"solde_theorique_fermeture", attendu},
                                {"solde_reel_fermeture", nullptr},
                                {"solde_reporte", attendu}}));
}

bool ecrire(DatabaseWorker& db, const MouvementEspeces& mouvement) {
    const double montant = arrondi(mouvement.montant, 2);
    const auto caisse = modeles::par_defaut(db, CAISSES);
    if (!(montant > 0) || !caisse || !(*caisse)["est_actif"].vrai()) return false;
    const std::string numero = pos_model::session_active(db, caisse->cle()) ? "" : numerotation::suivant(db, "SESSION_CAISSE");
    return db.bloc([&] {
        auto ouverte = session_ouverte(db, *caisse, numero);
        if (!ouverte) return false;
        enregistrer({db,
                     MOUVEMENTS_CAISSE,
                     {{"session_caisse_id", ouverte->session.cle()},
                      {"type_mouvement", mouvement.entree ? "ENTREE" : "SORTIE"},
                      {"categorie", mouvement.categorie},
                      {"montant", montant},
                      {"libelle", mouvement.libelle},
                      {"beneficiaire", mouvement.beneficiaire},
                      {"mode_paiement", mouvement.mode_paiement},
                      {"reglement_numero", mouvement.reglement_numero},
                      {"depense_numero", mouvement.depense_numero},
                      {"utilisateur_login", rbac().current_login()}}});
        if (ouverte->a_refermer) mettre_en_pause(db, ouverte->session);
        return true;
    });
}

}  // namespace

bool mouvement_auto_especes(DatabaseWorker& db, const MouvementEspeces& mouvement) {
    try {
        if (!tiers_model::est_especes(db, mouvement.mode_paiement) || ecrire(db, mouvement)) return true;
        LOG.avertir("%s en espèces : aucun mouvement de caisse (caisse par défaut absente ou en pause).", {mouvement.libelle});
    } catch (const std::exception&) {
        LOG.exception(Journal::ERREUR, "%s en espèces : aucun mouvement de caisse.", {mouvement.libelle});
    }
    return false;
}

}  // namespace caisse_service

#include "services/caisse/mouvement_especes.h"

#include "base/nombres.h"
#include "modules/modeles.h"
#include "modules/tiers_model.h"
#include "services/caisse/sessions_caisse.h"
#include "utils/journal.h"

namespace caisse_service {

static const Journal LOG("services.caisse.mouvement_especes");

/// The session of the register, held; the register itself where it has none.
static std::optional<Row> tenir_session(DatabaseWorker& db, const Value& caisse_id) {
    if (auto session = sessions_caisse::tenir_active(db, caisse_id)) return session;
    sessions_caisse::tenir_caisse(db, caisse_id);
    return sessions_caisse::tenir_active(db, caisse_id);  // another station may just have opened one
}

/// False while a cashier has paused the register.
static bool ecrire(DatabaseWorker& db, const Value& caisse_id, const MouvementEspeces& m, int essai = 0) {
    auto session = tenir_session(db, caisse_id);
    const bool au_travail = session && session->texte("statut") == sessions_caisse::OUVERTE;
    if (!session) {
        db.envoyer();  // a refusal is that of the session alone
        try {
            session = sessions_caisse::inscrire(db, caisse_id, sessions_caisse::numero_automatique(db), {.automatique = true});
            db.envoyer();
        } catch (const ErreurBase& e) {  // a station that died as it opened one leaves traces for an instant
            if (e.genre != ErreurBase::DOUBLON || essai == 3) throw;
            return ecrire(db, caisse_id, m, essai + 1);
        }
    } else if (!au_travail) {
        if (!session->vrai("ouverture_automatique")) return false;
        sessions_caisse::reprendre(db, session->entier("id"));
    }
    const std::int64_t id = session->entier("id");
    sessions_caisse::noter(db, id,
                           {.type = m.entree ? sessions_caisse::ENTREE : sessions_caisse::SORTIE,
                            .montant = m.montant,
                            .libelle = m.libelle,
                            .categorie = m.categorie,
                            .beneficiaire = m.beneficiaire,
                            .mode_paiement = m.mode_paiement,
                            .reglement_numero = m.reglement_numero,
                            .depense_numero = m.depense_numero});
    if (!au_travail) sessions_caisse::suspendre(db, id);
    return true;
}

bool mouvement_auto_especes(DatabaseWorker& db, const MouvementEspeces& mouvement) {
    if (!(arrondi(mouvement.montant, 2) > 0) || !tiers_model::est_especes(db, mouvement.mode_paiement)) return true;
    const auto caisse = modeles::par_defaut(db, CAISSES);
    if (caisse && (*caisse)["est_actif"].vrai() && db.bloc([&] { return ecrire(db, caisse->cle(), mouvement); })) return true;
    LOG.avertir("%s en espèces : aucun mouvement de caisse (caisse par défaut absente ou en pause).", {mouvement.libelle});
    return false;
}

void tenir_tiroir(DatabaseWorker& db) {
    if (const auto caisse = modeles::par_defaut(db, CAISSES)) tenir_session(db, caisse->cle());
}

}  // namespace caisse_service

/*
 * Books cash that moves outside the till into the drawer of the default register.
 * `mouvement_auto_especes` filters what concerns no drawer, then `ecrire` finds or opens a
 * session, notes the movement and pauses a session it opened itself. `tenir_tiroir` takes the same
 * hold without writing, for callers that must have the drawer before other rows.
 */
#include "services/caisse/mouvement_especes.h"

#include "base/nombres.h"
#include "modules/modeles.h"
#include "modules/tiers_model.h"
#include "services/caisse/sessions_caisse.h"

namespace caisse_service {

/// The session of the register, held; the register itself where it has none.
static std::optional<Row> tenir_session(DatabaseWorker& db, const Value& caisse_id) {
    // Looks twice: once directly, and once more when the register is held.
    if (auto session = sessions_caisse::tenir_active(db, caisse_id)) return session;
    sessions_caisse::tenir_caisse(db, caisse_id);
    return sessions_caisse::tenir_active(db, caisse_id);  // another station may just have opened one
}

// Starts over when the new session meets a duplicate, up to three times after the first try; any
// other error goes straight to the caller.
static void ecrire(DatabaseWorker& db, const Value& caisse_id, const MouvementEspeces& m, int essai = 0) {
    auto session = tenir_session(db, caisse_id);
    const bool nouvelle = !session;
    if (nouvelle) {
        db.envoyer();  // a refusal is that of the session alone
        try {
            session = sessions_caisse::inscrire(db, caisse_id, sessions_caisse::numero_automatique(), {.automatique = true});
            db.envoyer();
        } catch (const ErreurBase& e) {  // a station that died as it opened one leaves traces for an instant
            if (e.genre != ErreurBase::DOUBLON || essai == 3) throw;
            return ecrire(db, caisse_id, m, essai + 1);
        }
    }
    const sessions_caisse::Mouvement mouvement{.type = m.entree ? sessions_caisse::ENTREE : sessions_caisse::SORTIE,
                                               .montant = m.montant,
                                               .libelle = m.libelle,
                                               .categorie = m.categorie,
                                               .beneficiaire = m.beneficiaire,
                                               .mode_paiement = m.mode_paiement,
                                               .reglement_numero = m.reglement_numero,
                                               .depense_numero = m.depense_numero};
    // A session already there may be paused and takes the movement without being reopened.
    if (session->texte("statut") == sessions_caisse::OUVERTE)
        sessions_caisse::noter(db, session->entier("id"), mouvement);
    else
        sessions_caisse::noter_en_pause(db, *session, mouvement);
    // Comes after the movement, so that this is noted before the session pauses.
    if (nouvelle) sessions_caisse::suspendre(db, session->entier("id"));
}

std::optional<BaseModel> tiroir(DatabaseWorker& db) {
    auto caisse = modeles::par_defaut(db, CAISSES);
    // An inactive default register counts as none; no other one takes its place.
    if (caisse && !(*caisse)["est_actif"].vrai()) caisse.reset();
    return caisse;
}

void mouvement_auto_especes(DatabaseWorker& db, const MouvementEspeces& mouvement) {
    // An amount that rounds to 0, such as 0.004, writes nothing and opens no session.
    if (!(arrondi(mouvement.montant, 2) > 0) || !tiers_model::est_especes(db, mouvement.mode_paiement)) return;
    if (const auto caisse = tiroir(db)) db.bloc([&] { ecrire(db, caisse->cle(), mouvement); });
}

void tenir_tiroir(DatabaseWorker& db) {
    // The returned session is dropped, as the hold is all that is wanted.
    if (const auto caisse = tiroir(db)) tenir_session(db, caisse->cle());
}

}  // namespace caisse_service

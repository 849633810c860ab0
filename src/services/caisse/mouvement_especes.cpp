#include "services/caisse/mouvement_especes.h"

#include "base/nombres.h"
#include "modules/modeles.h"
#include "modules/tiers_model.h"
#include "services/caisse/sessions_caisse.h"
#include "services/documents/numerotation.h"
#include "utils/journal.h"

namespace caisse_service {

static const Journal LOG("services.caisse.mouvement_especes");

/// False while a cashier has paused the register; nothing when a session has to be opened and has no number yet.
static std::optional<bool> ecrire(DatabaseWorker& db, const Value& caisse_id, const MouvementEspeces& m,
                                  const std::string& numero) {
    return db.bloc([&]() -> std::optional<bool> {
        std::optional<Row> session = sessions_caisse::tenir_active(db, caisse_id);
        const bool au_travail = session && session->texte("statut") == sessions_caisse::OUVERTE;
        if (!session) {
            if (numero.empty()) return {};
            session = sessions_caisse::inscrire(db, caisse_id, numero, {.automatique = true});
        } else if (!au_travail) {
            if (!session->vrai("ouverture_automatique")) return false;
            sessions_caisse::reprendre(db, session->entier("id"));
        }
        sessions_caisse::noter(db, session->entier("id"),
                               {.type = m.entree ? sessions_caisse::ENTREE : sessions_caisse::SORTIE,
                                .montant = m.montant,
                                .libelle = m.libelle,
                                .categorie = m.categorie,
                                .beneficiaire = m.beneficiaire,
                                .mode_paiement = m.mode_paiement,
                                .reglement_numero = m.reglement_numero,
                                .depense_numero = m.depense_numero});
        if (!au_travail) sessions_caisse::suspendre(db, session->entier("id"));
        return true;
    });
}

static bool ecrire(DatabaseWorker& db, const MouvementEspeces& mouvement) {
    const auto caisse = modeles::par_defaut(db, CAISSES);
    if (!(arrondi(mouvement.montant, 2) > 0) || !caisse || !(*caisse)["est_actif"].vrai()) return false;
    std::optional<bool> ecrit = ecrire(db, caisse->cle(), mouvement, {});
    while (!ecrit) ecrit = ecrire(db, caisse->cle(), mouvement, numerotation::suivant(db, "SESSION_CAISSE"));
    return *ecrit;
}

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

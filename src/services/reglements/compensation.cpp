/*
 * Writes two mirrored payments of one amount: a refund against the piece that gives back, then a
 * receipt or a disbursement against the invoice. The invoice is checked and both numbers are
 * reserved before the block; the amount is worked out inside it, once both documents are held.
 * Each payment then gets a treasury operation that names the other one, and its treasury impact is
 * set to zero.
 */
#include "services/reglements/compensation.h"

#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "services/documents/regles_documents.h"
#include "services/droits/acte.h"
#include "services/reglements/reglements_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace compensation {

using namespace reglements_service;

static constexpr const char* TYPE = "COMPENSATION";

/// What such a document can pay: nothing of what was given back to its party meanwhile.
static double a_deduire(DatabaseWorker& db, const Row& piece) {
    const auto type = piece.texte("tiers_type") == "CLIENT" ? tiers_model::CLIENT : tiers_model::FOURNISSEUR;
    // The smaller of the two wins: a return that still owes 100 to a party whose credit is down to
    // 60 can pay 60.
    return std::min(reste_a_payer::de(piece), dettes::credit(db, type, piece.entier("tiers_id")));
}

/// The payment mode that moves no money, which a new company has not.
static std::string mode_sans_argent(DatabaseWorker& db) {
    // An active mode sorts first, so an inactive one is switched on only when there is no other.
    // It has to be active, because reglements_service::mode refuses the rest.
    if (const auto mode = db.table("modes_paiement").where("type_paiement", "=", TYPE).order_by("est_actif DESC, id").first()) {
        if (!mode->vrai("est_actif")) db.update("modes_paiement", {{"est_actif", 1}}, "id = ?", {(*mode)["id"]});
        return mode->texte("code");
    }
    db.insert("modes_paiement", {{"code", TYPE}, {"libelle", tr("Compensation")}, {"type_paiement", TYPE}});
    return TYPE;
}

std::vector<affectation_service::Facture> factures(DatabaseWorker& db, const Row& piece) {
    if (!reste_a_payer::rend_l_argent(piece.texte("type_document")) || !reste_a_payer::compte(piece) || a_deduire(db, piece) <= 0)
        return {};
    return affectation_service::factures_non_soldees(db, piece.texte("tiers_type"), piece.entier("tiers_id"));
}

double deduire(DatabaseWorker& db, const std::string& piece, const std::string& facture) {
    const Acte acte = exiger_droit(RESSOURCE, "CREATE");
    const Row lue = regles_documents::lire_entete(db, piece);
    // Checked before the numbers are reserved, so that a refused invoice spends none.
    const auto possibles = factures(db, lue);
    if (std::ranges::find(possibles, facture, &affectation_service::Facture::numero) == possibles.end())
        throw ErreurMetier(tr("La facture {numero} ne doit plus rien.", {{"numero", facture}}));
    const bool client = lue.texte("tiers_type") == "CLIENT";
    const Flux &rend = client ? REMBOURSEMENT : REMBOURSEMENT_FOU, &solde = client ? ENCAISSEMENT : DECAISSEMENT;
    const std::string tiers =
        db.fetch_scalar(std::string("SELECT code FROM ") + (client ? "clients" : "fournisseurs") + " WHERE id = ?",
                        {lue["tiers_id"]})
            .texte();
    const std::string numeros[] = {reserver(db, reglements_model::sens_naturel(rend.type)),
                                   reserver(db, reglements_model::sens_naturel(solde.type))};
    const double montant = db.bloc_repris([&] {
        const Row due = regles_documents::tenir(db, facture), avoir = regles_documents::tenir(db, piece);
        // Both documents are held by now, so neither amount can change before it is used. An
        // invoice of 80 and a return of 50 give 50. If nothing is left, the part is 0 and
        // regler_dans_le_bloc refuses it, which ends the block.
        const double part = Devise(db).arrondir(std::min(reste_a_payer::de(due), a_deduire(db, avoir)));
        Demande demande = {.tiers_code = tiers,
                           .montant = part,
                           .mode_code = mode_sans_argent(db),
                           .facture_numero = piece,
                           .note = tr("{piece} déduite de {facture}", {{"piece", piece}, {"facture", facture}})};
        regler_dans_le_bloc(db, rend, numeros[0], demande);
        // Only the document changes between the two payments: they share the party, the amount,
        // the mode and the note.
        demande.facture_numero = facture;
        regler_dans_le_bloc(db, solde, numeros[1], demande);
        // Index 1 - i crosses the links: payment 0 names payment 1, and the reverse. The impact is
        // reset here because ecrire has just set it to 1 or -1.
        for (const int i : {0, 1}) {
            db.insert("operations_tresorerie", {{"reglement_numero", numeros[i]}, {"nature", TYPE}, {"lien", numeros[1 - i]}});
            // The books have nothing to add: the account of the party bears both documents already.
            db.update("reglements", {{"impact_tresorerie", 0}}, "numero = ?", {numeros[i]});
        }
        return part;
    });
    action("%s déduite de %s : %s", {piece, facture, nombre_en_texte(montant)});
    return montant;
}

}  // namespace compensation

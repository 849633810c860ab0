/*
 * Shares payments out over invoices and takes such shares back. Three things must move together:
 * the rows of affectations_reglements, the applied and available amounts with the status on the
 * payment, and what the document still owes, changed through fin_document::payer. A plan comes
 * from repartir_fifo or from the caller, and appliquer has repartir write it. retirer, liberer and
 * rendre undo shares, starting from the payment, from the document, or from a part of what an
 * invoice was paid. Rows are held before amounts are computed from them, and anything up to
 * DEMI_CENTIME counts as nothing.
 */
#include "services/reglements/affectation_service.h"
#include "db/marques.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/par_index.h"
#include "db/query_builder.h"
#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "services/documents/fin_document.h"
#include "services/documents/regles_documents.h"
#include "utils/langues.h"

#include <algorithm>

namespace affectation_service {

// date_close is worked out only for an invoice that is not final yet; one that is already final
// cannot be made final by a payment.
std::vector<Facture> factures_non_soldees(DatabaseWorker& db, std::string_view tiers_type, std::int64_t tiers_id, bool a_rendre,
                                          std::string_view numero) {
    const std::string famille = majuscules(tiers_type);
    // The family and the direction choose the types of documents. Any other family gives an empty
    // list, and so no invoice.
    const Params types = famille == "CLIENT" ? a_rendre ? Params{"AVOIR_FINANCIER", "RETOUR_VENTE"} : Params{"FACTURE_VENTE"}
                         : famille == "FOURNISSEUR" ? Params{a_rendre ? "RETOUR_ACHAT" : "FACTURE_ACHAT"}
                                                    : Params{};
    std::vector<Facture> factures;
    if (types.empty() || !tiers_id) return factures;
    // The values must follow the order of the marks in the query: family, party, types, then the
    // number if there is one.
    Params params = {famille, tiers_id};
    params.insert(params.end(), types.begin(), types.end());
    std::string lesquelles = reste_a_payer::condition();
    if (!numero.empty()) {  // a draft too, when it is named: the payment makes it final
        // Replaces the usual condition instead of adding to it. The limit is written with three
        // decimals, as two would lose half a centime.
        lesquelles =
            "statut <> 'ANNULE' AND deleted = 0 AND montant_restant > " + nombre_en_texte(DEMI_CENTIME, 3) + " AND numero = ?";
        // Goes last because its mark ends the condition.
        params.emplace_back(numero);
    }
    const Devise devise(db);
    // By the index of the party, not by that of all that is unpaid.
    for (const Row& row :
         db.fetch_all("SELECT id, numero, type_document, statut, date_document, total_ttc, montant_regle, montant_restant"
                      " FROM entetes_documents WHERE tiers_type = ? AND tiers_id = ? AND " +
                          sans_index("type_document") + " IN (" + marques(types.size()) + ") AND " + lesquelles +
                          " ORDER BY date_document, numero",
                      params))
        factures.push_back(
            {row.entier("id"), row.texte("numero"), row.texte("date_document"), row.reel("total_ttc"), row.reel("montant_regle"),
             devise.arrondir(row.reel("montant_restant")),
             !reste_a_payer::est_final(row.texte("statut")) && !regles_documents::motif_date_close(db, row).empty()});
    return factures;
}

// With 150 to share over invoices that owe 100 and 80, the plan is 100 and 50, and a third invoice
// is not reached. Nothing is written here.
Plan repartir_fifo(double montant, const std::vector<Facture>& factures) {
    Plan plan;
    double reste = arrondi(montant, 2);
    for (const Facture& facture : factures) {
        if (reste <= DEMI_CENTIME) break;
        const double part = std::min(reste, facture.montant_restant);
        // An invoice that cannot be paid is passed over and `reste` keeps its value, so the next
        // one gets the money.
        if (part <= DEMI_CENTIME || facture.date_close) continue;
        plan.push_back({facture, arrondi(part, 2)});
        // Rounded at each step, or the tiny errors of binary subtraction would add up from invoice
        // to invoice.
        reste = arrondi(reste - part, 2);
    }
    return plan;
}

double a_affecter(DatabaseWorker& db, const Row& reglement) {
    const double reste = reglements_model::solde_disponible(reglement);
    const std::string famille = reglement.texte("tiers_type");
    // Only clients and suppliers have an account to compare with; for others the balance of the
    // payment itself is the answer.
    if (reste <= DEMI_CENTIME || (famille != "CLIENT" && famille != "FOURNISSEUR")) return reste;
    const auto type = famille == "CLIENT" ? tiers_model::CLIENT : tiers_model::FOURNISSEUR;
    // With 100 available on the payment and 60 of credit on the account, 60 may still be shared
    // out.
    return std::min(reste, arrondi(dettes::credit(db, type, reglement.entier("tiers_id")), 2));
}

// For a payment of 100: 0 applied gives EN_ATTENTE, 40 PARTIELLEMENT_AFFECTE, 100 AFFECTE. Nothing
// applied is tested first, so a payment of zero is EN_ATTENTE and not AFFECTE.
const char* statut_pour(double montant, double applique) {
    if (applique <= DEMI_CENTIME) return "EN_ATTENTE";
    return applique + DEMI_CENTIME >= montant ? "AFFECTE" : "PARTIELLEMENT_AFFECTE";
}

Row tenir(DatabaseWorker& db, std::string_view reglement_numero) {
    // A write takes the row before it is read. On SQLite a block holds the whole file.
    db.tenir("reglements", "statut", "numero = ?", {reglement_numero});
    // Read only now: a row read before the hold could be out of date by the time its amounts are
    // used.
    if (auto reglement = db.table("reglements").where("numero", "=", reglement_numero).first()) return std::move(*reglement);
    throw ErreurMetier::introuvable(tr("Règlement introuvable : {numero}", {{"numero", reglement_numero}}));
}

namespace {

/// The invoices of a payment, held in the same order by everybody, so that two stations never wait for each other.
std::map<std::string, Row> tenir_factures(DatabaseWorker& db, std::vector<std::string> numeros) {
    std::ranges::sort(numeros);
    std::map<std::string, Row> factures;
    // An invoice named twice is held and read once.
    for (const std::string& numero : numeros)
        if (!factures.contains(numero)) factures[numero] = regles_documents::tenir(db, numero);
    return factures;
}

/// What a payment has settled, as its row holds it: what no coin can give back is settled too.
Row colonnes(DatabaseWorker& db, double montant, double applique) {
    const Devise devise(db);
    // Where there are no centimes and 0.40 counts as nothing, a payment of 100.40 with 100 applied
    // is written as wholly applied, with 0 available.
    if (devise.rien(montant - applique)) applique = montant;
    // The second test spares a payment that is itself next to nothing: the line above has just
    // marked it as wholly applied, and this one would undo that.
    if (devise.rien(applique) && !devise.rien(montant)) applique = 0;
    return {{"montant_applique", arrondi(applique, 2)},
            {"montant_disponible", arrondi(std::max(0.0, montant - applique), 2)},
            {"date_modification", db.maintenant_serveur()}};
}

/// Shares a payment that is held, and that has settled so much of some documents already.
double repartir(DatabaseWorker& db, const Row& reglement, const std::map<std::string, Row>& affectations, Plan plan,
                std::string_view jour) {
    // Written as "not greater" so that an amount that is not a number is dropped too, since every
    // comparison with it is false.
    std::erase_if(plan, [](const Part& part) { return !(part.montant > DEMI_CENTIME); });
    // With nothing to share the payment is left untouched, its status included.
    if (plan.empty()) return 0;
    // The block changes nothing that it captures: its totals and the held invoices are its own, so
    // a new run would start from the same figures.
    return db.bloc_repris([&] {
        const double montant = reglement.reel("montant"), applique = reglement.reel("montant_applique");
        double demande = 0;
        std::vector<std::string> numeros;
        for (const Part& part : plan) {
            demande += part.montant;
            numeros.push_back(part.facture.numero);
        }
        // The whole request is tested before the first write, and by what is asked, not by what
        // the invoices will take. On a payment of 100 with 30 applied, asking for 80 is refused
        // even if the invoices owe only 50.
        if (reglement.texte("statut") == "ANNULE" || reglement.texte("statut") == "REFUSE" ||
            Devise(db).depasse(demande, montant - applique))
            throw ErreurMetier(tr("Le montant à affecter dépasse le solde disponible."));

        // The first ten characters of the server's time are its date.
        const std::string date(jour.empty() ? db.maintenant_serveur().substr(0, 10) : jour);
        std::map<std::string, Row> factures = tenir_factures(db, numeros);
        const Devise devise(db);
        double total = 0;
        for (const Part& voulue : plan) {
            Row& facture = factures[voulue.facture.numero];
            // The row is empty once a share was paid on this invoice, and what it owes has changed
            // since. It is then read again.
            if (facture.empty()) facture = regles_documents::lire_entete(db, voulue.facture.numero);
            // Of the planned invoice only the number is used; what it owes is taken from the row
            // held now. appliquer_avances relies on this and fills in nothing else.
            const double part = std::min(voulue.montant, reste_a_payer::de(facture));
            if (part <= DEMI_CENTIME) continue;
            const auto connue = affectations.find(voulue.facture.numero);
            const double deja = connue == affectations.end() ? 0 : connue->second.reel("montant_affecte");
            // The payment counts rounded shares, so it grows by the difference between two rounded
            // totals. Without centimes, 0.4 added to 0.4 makes 0.8: the count goes from 0 to 1,
            // where rounding each part alone would give 0.
            total += devise.arrondir(deja + part) - devise.arrondir(deja);
            // A payment that already has a share in this document sees that row grow instead of
            // getting a second one.
            if (connue != affectations.end())
                db.update("affectations_reglements", {{"montant_affecte", arrondi(deja + part, 4)}, {"date_affectation", date}},
                          "id = ?", {connue->second["id"]});
            else
                db.insert("affectations_reglements", {{"reglement_numero", reglement["numero"]},
                                                      {"document_numero", voulue.facture.numero},
                                                      {"montant_affecte", part},
                                                      {"date_affectation", date}});
            // The document gets the exact part, not the rounded one that the payment counts.
            fin_document::payer(db, voulue.facture.numero, part);
            facture = {};
        }
        Row changes = colonnes(db, montant, applique + total);
        // The status follows the amount as colonnes has adjusted it, so a payment whose remainder
        // is too small to give back becomes AFFECTE.
        changes.mettre("statut", statut_pour(montant, changes.reel("montant_applique")));
        db.update("reglements", changes, "id = ?", {reglement["id"]});
        // May be less than was asked, when invoices owed less than the plan supposed.
        return arrondi(total, 2);
    });
}

}  // namespace

// The rows read on the way are dropped; only the hold matters here.
void tenir(DatabaseWorker& db, const Plan& plan) {
    std::vector<std::string> numeros;
    for (const Part& part : plan) numeros.push_back(part.facture.numero);
    tenir_factures(db, std::move(numeros));
}

double appliquer(DatabaseWorker& db, std::string_view reglement_numero, Plan plan, std::string_view jour) {
    return db.bloc_repris([&] {
        std::map<std::string, Row> affectations;
        // The payment is held before its shares are read, so that the shares and the applied
        // amount belong together.
        const Row reglement = tenir(db, reglement_numero);
        for (Row& a : db.table("affectations_reglements").where("reglement_numero", "=", reglement_numero).get())
            affectations[a.texte("document_numero")] = std::move(a);
        // `plan` is copied and not moved, so that it is still whole if the block is run again.
        return repartir(db, reglement, affectations, plan, jour);
    });
}

// Neither holds the payment nor looks for earlier shares: the row must be the one just written,
// with its id, number, status and amounts, and nothing shared out yet.
double appliquer(DatabaseWorker& db, const Row& nouveau, Plan plan, std::string_view jour) {
    return repartir(db, nouveau, {}, std::move(plan), jour);
}

// Changes the documents and the shares, but not the amounts or the status of the payment: these
// are left to the caller, who cancels or deletes it.
void retirer(DatabaseWorker& db, std::string_view reglement_numero) {
    const auto affectations = db.table("affectations_reglements").where("reglement_numero", "=", reglement_numero).get();
    std::vector<std::string> numeros;
    for (const Row& a : affectations) numeros.push_back(a.texte("document_numero"));
    tenir_factures(db, numeros);
    // A negative payment of the very amount stored makes the document owe it again. The shares are
    // deleted only afterwards.
    for (const Row& a : affectations) fin_document::payer(db, a["document_numero"].vue(), -a.reel("montant_affecte"));
    db.delete_from("affectations_reglements", "reglement_numero = ?", {reglement_numero});
}

/// A payment has settled so much less.
static void rendre_disponible(DatabaseWorker& db, std::string_view reglement_numero, double rendu) {
    const Row reglement = tenir(db, reglement_numero);
    const double montant = reglement.reel("montant");
    // A payment of 100 with 80 applied that gets 30 back has 50 applied and 50 available. The
    // applied amount never goes below zero.
    Row changes = colonnes(db, montant, std::max(0.0, reglement.reel("montant_applique") - rendu));
    // A cancelled or refused payment keeps its status, though its amounts change.
    if (reglement.texte("statut") != "ANNULE" && reglement.texte("statut") != "REFUSE")
        changes.mettre("statut", statut_pour(montant, changes.reel("montant_applique")));
    db.update("reglements", changes, "id = ?", {reglement["id"]});
}

// The mirror of retirer: here the payments get their money back, while the document's own amounts
// are left alone.
void liberer(DatabaseWorker& db, std::string_view document_numero) {
    const Devise devise(db);
    // Taken in the order of their numbers, so that two blocks which free the same payments hold
    // them in the same order. Each gets back the rounded amount, as it was counted.
    for (const Row& a :
         db.table("affectations_reglements").where("document_numero", "=", document_numero).order_by("reglement_numero").get())
        rendre_disponible(db, a["reglement_numero"].vue(), devise.arrondir(a.reel("montant_affecte")));
    db.delete_from("affectations_reglements", "document_numero = ?", {document_numero});
}

std::vector<Row> avances(DatabaseWorker& db, std::string_view commande) {
    // An advance is tied to its order by reference_paiement, which holds the number of the order.
    return db.fetch_all(
        "SELECT * FROM reglements WHERE tiers_type = 'CLIENT' AND type_reglement = 'AVANCE_CLIENT'"
        " AND reference_paiement = ? AND statut NOT IN ('ANNULE', 'REFUSE') ORDER BY date_reglement, numero",
        {commande});
}

double appliquer_avances(DatabaseWorker& db, const Row& facture) {
    const std::string commande = facture.texte("document_origine_numero");
    // Only a sales invoice that came from another document can have advances to take over.
    if (commande.empty() || facture.texte("type_document") != "FACTURE_VENTE") return 0;
    double total = 0;
    for (const Row& avance : avances(db, commande))
        if (avance["tiers_id"] == facture["tiers_id"])  // somebody else may take the goods, and pays them
            total += appliquer(db, avance["numero"].vue(), {{{.numero = facture.texte("numero")}, a_affecter(db, avance)}});
    return total;
}

// Money given back counts as applied but has no share in any document, so it is the difference:
// 100 applied with shares of 70 means 30 given back. The shares are rounded one by one in the sum,
// as the payment counted them.
double rembourse(DatabaseWorker& db, const Row& avance) {
    const double affecte = db.fetch_scalar("SELECT SUM(" + Devise(db).arrondir_sql("montant_affecte") +
                                               ") FROM affectations_reglements WHERE reglement_numero = ?",
                                           {avance["numero"]})
                               .reel();
    return arrondi(avance.reel("montant_applique") - affecte, 2);
}

void reprendre_avances(DatabaseWorker& db, std::string_view commande, double montant) {
    for (const Row& a : avances(db, commande)) {
        // To take back 50 from advances that had 30 and 40 given back, the first yields 30 and the
        // second 20; later ones come to zero and are skipped.
        const double part = std::min(montant, rembourse(db, a));
        if (part <= DEMI_CENTIME) continue;
        // No share is touched, as money given back never had one.
        rendre_disponible(db, a["numero"].vue(), part);
        montant -= part;
    }
}

// To give back 50 when the last payment put in 30 and the one before it 80, the first share is
// deleted, the second falls to 60, and the answer lists 30 and 20.
std::vector<Rendu> rendre(DatabaseWorker& db, std::string_view facture_numero, double montant) {
    const Devise devise(db);
    std::vector<Rendu> rendus;
    double reste = montant;
    for (const Row& a :
         db.fetch_all("SELECT a.id, a.reglement_numero, a.montant_affecte FROM affectations_reglements a JOIN reglements r"
                      " ON r.numero = a.reglement_numero WHERE a.document_numero = ? AND r.statut NOT IN ('ANNULE', 'REFUSE')"
                      " ORDER BY r.date_reglement DESC, r.numero DESC",
                      {facture_numero})) {
        const double affecte = a.reel("montant_affecte"), part = std::min(reste, affecte);
        if (part <= DEMI_CENTIME) continue;
        // A share with nothing left is removed rather than kept at zero.
        if (affecte - part <= DEMI_CENTIME)
            db.delete_from("affectations_reglements", "id = ?", {a["id"]});
        else
            db.update("affectations_reglements", {{"montant_affecte", arrondi(affecte - part, 4)}}, "id = ?", {a["id"]});
        // The difference between two rounded totals, as in repartir, so that the payment gets back
        // just what it had counted for this part.
        rendre_disponible(db, a["reglement_numero"].vue(), devise.arrondir(affecte) - devise.arrondir(affecte - part));
        rendus.push_back({a.texte("reglement_numero"), part});
        reste -= part;
    }
    // Minus what was really taken back, in one go for all payments. If 120 is asked and the shares
    // hold 110, `reste` ends at 10 and the invoice owes 110 more.
    fin_document::payer(db, facture_numero, reste - montant);
    return rendus;
}

}  // namespace affectation_service

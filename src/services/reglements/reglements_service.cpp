/*
 * Writes, allocates, corrects and cancels payments, and makes invoices, wallets and the cash
 * drawer follow. The operations open to users check a right, refuse what they can before a number
 * is spent, then work in a block where the rows are held and judged again. Inside it, ecrire,
 * corriger and retirer change the payment, and suivre_tiroir derives the cash movement from the
 * row before and the row after. Where cash may move, the drawer is held before documents and
 * payments; a new path should keep that order, or two stations could wait for each other.
 */
#include "services/reglements/reglements_service.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/ensemble.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "modules/compta_model.h"
#include "modules/devise.h"
#include "modules/documents_model.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "modules/societe_model.h"
#include "modules/tiers_model.h"
#include "services/caisse/mouvement_especes.h"
#include "services/documents/fin_document.h"
#include "services/documents/regles_documents.h"
#include "services/droits/acte.h"
#include "services/droits/salaires.h"
#include "services/paie/bulletins_service.h"
#include "services/reglements/depenses_service.h"
#include "services/reglements/tresorerie_service.h"
#include "services/societe/numerotation.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace reglements_service {

using affectation_service::Facture;
using affectation_service::Plan;

// Callers keep the result in a local until they return. As an unnamed temporary it would end with
// its statement.
Acte exiger_droit(Ressource ressource, Permission permission) {
    return Acte(ressource, permission, tr("Vous n'avez pas le droit de faire cela."));
}

// Payments of a client or a supplier -------------------------------------------------------------------------------

Row tiers(DatabaseWorker& db, std::string_view tiers_type, std::string_view code) {
    // Case is ignored, and anything but CLIENT is looked up among the suppliers.
    const bool client = egal_sans_casse(tiers_type, "CLIENT");
    if (auto row = db.fetch_one(
            std::string("SELECT id, code, raison_sociale FROM ") + (client ? "clients" : "fournisseurs") + " WHERE code = ?",
            {rogner(code)}))
        return std::move(*row);
    throw ErreurMetier::introuvable(client ? tr("Client introuvable.") : tr("Fournisseur introuvable."));
}

// An inactive wallet is refused just as an unknown one, so a payment can't be prepared on a mode
// that was switched off.
Row mode(DatabaseWorker& db, std::string_view code) {
    if (auto row = db.fetch_one("SELECT code, libelle, type_paiement FROM modes_paiement WHERE code = ? AND est_actif = 1",
                                {rogner(code)}))
        return std::move(*row);
    throw ErreurMetier::saisie(tr("Portefeuille introuvable."), "mode_code", "inconnu");
}

// A flow that keeps nothing available looks for the pieces that give money back instead of those
// that are owed; that is what the negated flag asks for.
std::vector<Facture> factures_dues(DatabaseWorker& db, const Flux& flux, std::int64_t tiers_id, std::string_view numero) {
    return affectation_service::factures_non_soldees(db, flux.tiers_type, tiers_id, !flux.garde_disponible, numero);
}

namespace {

/// What a request becomes once nothing in it is refused.
struct Reglement {
    // The number and the direction are missing: regler_dans_le_bloc adds the first and ecrire the
    // second.
    Row valeurs;
    // Which invoice gets how much; built from no invoice at all when the flow isn't allocated.
    Plan plan;
};

std::string texte_court(std::string_view texte, std::size_t longueur, const std::string& refus, const char* champ) {
    // Trimmed before it is measured, so blanks at the ends don't make a text too long.
    const std::string_view propre = rogner(texte);
    if (nb_caracteres(propre) > longueur) throw ErreurMetier::saisie(refus, champ, "long");
    return std::string(propre);
}

double montant_paye(const Devise& devise, double demande) {
    // NaN and infinity become 0 and are refused below, as is an amount that rounding brings down
    // to zero.
    const double montant = std::isfinite(demande) ? devise.arrondir(demande) : 0;
    if (montant <= 0) throw ErreurMetier::saisie(tr("Le montant doit être supérieur à zéro."), "montant", "positif");
    return montant;
}

// Turns a request into a row and a plan, and saves neither. regler runs it once for its refusals
// alone, before a number is spent; regler_dans_le_bloc runs it again for the values it writes.
Reglement preparer(DatabaseWorker& db, const Flux& flux, const Demande& demande) {
    const Row payeur = tiers(db, flux.tiers_type, demande.tiers_code), portefeuille = mode(db, demande.mode_code);
    std::vector<Facture> dues;
    // A flow that isn't allocated has no invoices here, so naming one ends in the refusal below.
    if (flux.affecte) dues = factures_dues(db, flux, payeur.entier("id"), demande.facture_numero);
    const auto nommee = std::ranges::find(dues, demande.facture_numero, &Facture::numero);
    // Points into dues, which must therefore neither change nor go away while it is used. The plan
    // takes a copy.
    const Facture* facture = nommee == dues.end() ? nullptr : &*nommee;

    const Devise devise(db);
    const double montant = montant_paye(devise, demande.montant);
    const std::string note = texte_court(demande.note, 2000, tr("La note est trop longue."), "note");
    const std::string reference = texte_court(demande.reference, 100, tr("La référence est trop longue."), "reference");
    const std::string aujourdhui = db.maintenant_serveur().substr(0, 10);
    // Both days are texts written year first, so comparing them as texts compares the dates.
    const std::string jour = demande.jour.empty() ? aujourdhui : demande.jour.substr(0, 10);
    if (jour > aujourdhui) throw ErreurMetier::saisie(tr("Un paiement ne se saisit pas à une date future."), "date", "future");

    Plan plan;
    // Without a named invoice, the amount is spread over those that are due. With one, the plan
    // has a single part: where 100 remain, 80 is accepted whole and 120 is refused.
    if (demande.facture_numero.empty()) {
        plan = affectation_service::repartir_fifo(montant, dues);
    } else {
        if (!facture) throw ErreurMetier(tr("La facture {numero} ne doit plus rien.", {{"numero", demande.facture_numero}}));
        if (devise.depasse(montant, facture->montant_restant))
            throw ErreurMetier::saisie(tr("Il ne reste que {restant} à payer sur cette vente.",
                                          {{"restant", affichage::montant(facture->montant_restant)}}),
                                       "montant", "trop");
        plan = {{*facture, montant}};
    }
    const bool entree = reglements_model::sens_naturel(flux.type) == reglements_model::SENS_ENTREE;
    const std::string nom = payeur.texte("raison_sociale");
    // No applied amount is given: ecrire counts it as 0 and leaves the whole payment available
    // until appliquer allocates it. A reference_paiement from the caller wins over the reference
    // typed by the user.
    return {.valeurs = {{"type_reglement", flux.type},
                        {"date_reglement", jour},
                        {"tiers_type", flux.tiers_type},
                        {"tiers_id", payeur["id"]},
                        {"tiers_nom", nom},
                        {"mode_paiement_code", portefeuille["code"]},
                        {"reference_paiement", demande.reference_paiement.empty() ? reference : demande.reference_paiement},
                        {"montant", montant},
                        {"notes", !note.empty() ? note
                                  : entree      ? tr("Paiement de {nom}", {{"nom", nom}})
                                                : tr("Paiement à {nom}", {{"nom", nom}})}},
            .plan = std::move(plan)};
}

}  // namespace

static const char* sequence(std::string_view sens) {
    // Each direction has its own numbering, so the number must be reserved for the direction the
    // payment will bear.
    return sens == reglements_model::SENS_ENTREE ? "RGL" : "RGF";
}

/// Before the documents of a cash payment.
static void tenir_tiroir(DatabaseWorker& db, std::string_view mode_code) {
    // Other wallets don't touch the drawer, so their payments needn't wait for it.
    if (tiers_model::est_especes(db, rogner(mode_code))) caisse_service::tenir_tiroir(db);
}

/// What a payment puts into the drawer, or takes out of it when negative.
static double especes(DatabaseWorker& db, const Row& reglement) {
    // An empty row gives 0, which lets a new payment be compared with nothing. Cash of 50 received
    // gives 50, the same sum paid out gives -50, and a payment that no longer counts gives 0.
    if (reglement.empty() || !reglements_model::compte(reglement)) return 0;
    if (!tiers_model::est_especes(db, reglement.texte("mode_paiement_code"))) return 0;
    const double montant = reglement.reel("montant");
    return reglement.texte("sens") == reglements_model::SENS_ENTREE ? montant : -montant;
}

// Asks only for what the change takes out in addition. Going from 100 to 130 out of one wallet
// asks for 30; moving those 130 to another wallet asks the new one for all 130. Cash received that
// drops from 80 to 50 asks the drawer for 30.
void exiger_fonds(DatabaseWorker& db, const Row& avant, const Row& apres, const Accord& accord) {
    const std::string mode = apres.texte("mode_paiement_code");
    const auto sorti = [&](const Row& r) {
        return r.texte("sens") == reglements_model::SENS_SORTIE && r.texte("mode_paiement_code") == mode &&
                       reglements_model::compte(r)
                   ? r.reel("montant")
                   : 0;
    };
    if (const double plus = sorti(apres) - sorti(avant); plus > DEMI_CENTIME)
        tresorerie_service::exiger_fonds(db, mode, plus, accord);
    // Cash that was received, and is not any more, leaves the drawer too.
    if (const double rendu = std::max(0.0, especes(db, avant)) - std::max(0.0, especes(db, apres)); rendu > DEMI_CENTIME)
        tresorerie_service::exiger_fonds(db, avant["mode_paiement_code"].vue(), rendu, accord);
}

/// Everybody at this computer may read the log: what an employee is paid isn't there.
static void noter(const std::string& numero, const std::string& type, double montant, const std::string& tiers) {
    // For a salary, the number and the type are all that is written: neither the amount nor the
    // name.
    if (type == "PAIEMENT_SALAIRE")
        action("Règlement %s : %s", {numero, type});
    else
        action("Règlement %s : %s %s (%s)", {numero, type, nombre_en_texte(montant), tiers});
}

// The drawer, the documents and the payment are held in that order inside the block. The log is
// written after it, so a refused payment leaves no line there.
std::string regler(DatabaseWorker& db, const Flux& flux, const Demande& demande) {
    const LecturesGroupees lectures(db);
    const Acte acte = exiger_droit(RESSOURCE, "CREATE");
    db.prevoir({numerotation::question(db, sequence(reglements_model::sens_naturel(flux.type)))});
    preparer(db, flux, demande);  // before a number is spent
    const std::string numero = reserver(db, reglements_model::sens_naturel(flux.type));
    db.bloc_repris([&] {
        tenir_tiroir(db, demande.mode_code);
        regler_dans_le_bloc(db, flux, numero, demande);
    });
    noter(numero, flux.type, demande.montant, demande.tiers_code);
    return numero;
}

/// What a payment makes final asks its user nothing more.
static void exiger_finissables(DatabaseWorker& db, const Plan& plan, const Accord& accord) {
    // Pieces that are final already are skipped, as this payment doesn't change that about them.
    for (const affectation_service::Part& part : plan)
        if (const Row piece = regles_documents::lire_entete(db, part.facture.numero);
            !reste_a_payer::est_final(piece.texte("statut")))
            fin_document::exiger(db, {.entete = piece, .final = true, .augmente = false}, accord);
}

// The caller chooses the plan here, whereas regler builds its own from the request.
std::string enregistrer(DatabaseWorker& db, Row reglement, const Plan& plan, const Accord& accord) {
    const LecturesGroupees lectures(db);
    const Acte acte = exiger_droit(RESSOURCE, "CREATE");
    const std::string type = reglement.texte("type_reglement"), sens = reglements_model::sens_naturel(type);
    // The type decides the direction when it has one, whatever the caller gave. Otherwise the
    // caller's own is kept, and the number is drawn from it.
    if (!sens.empty()) reglement.mettre("sens", sens);
    exiger_finissables(db, plan, accord);  // before a number is spent
    // Compared with an empty row, so the whole amount has to be there. ecrire asks again in the
    // block, with the same accord.
    exiger_fonds(db, {}, reglement, accord);
    const std::string numero = reserver(db, reglement.texte("sens"));
    double voulu = 0;
    for (const affectation_service::Part& part : plan) voulu += part.montant;
    db.bloc_repris([&] {
        tenir_tiroir(db, reglement.texte("mode_paiement_code"));
        affectation_service::tenir(db, plan);
        const Row ecrit = ecrire(db, reglement.mettre("numero", numero), {.accord = accord});
        const double regle = affectation_service::appliquer(db, ecrit, plan, reglement.texte("date_reglement"));
        // appliquer gives what it really settled. If the plan wants 60 and 40 but the 40 were paid
        // elsewhere meanwhile, 100 exceeds 60 and the exception gives up the payment with its
        // allocations.
        if (Devise(db).depasse(voulu, regle))
            throw ErreurMetier::conflit(
                tr("Ces pièces viennent d'être réglées sur un autre poste : il reste {reste} à payer. Rien n'a été enregistré.",
                   {{"reste", milliers(nombre_en_texte(regle))}}));
    });
    noter(numero, type, reglement.reel("montant"), reglement.texte("tiers_nom"));
    return numero;
}

// Allocates what is left of an existing payment, and gives the sum that was applied.
double affecter(DatabaseWorker& db, std::string_view numero, Plan plan, std::string_view jour) {
    const Acte acte = exiger_droit(RESSOURCE, "UPDATE");
    double voulu = 0;
    for (const affectation_service::Part& part : plan) voulu += part.montant;
    return db.bloc_repris([&] {
        // The payment is held before its balance is read, so two stations can't spend it twice.
        // With 30 left, a plan of 40 is refused as a whole and not cut down.
        if (Devise(db).depasse(voulu, affectation_service::a_affecter(db, affectation_service::tenir(db, numero))))
            throw ErreurMetier(tr("Le montant à affecter dépasse le solde disponible."));
        return affectation_service::appliquer(db, numero, plan, jour);
    });
}

/// The cash of a ticket came into the drawer with it, and not with the payment of its invoice. A cheque that bounces is another
/// matter.
static void exiger_hors_caisse(DatabaseWorker& db, const std::string& numero) {
    // Looks for an invoice settled by this payment that came from a ticket. MIN always gives one
    // row, which is null when there is no such invoice.
    const Value facture = db.fetch_scalar(
        "SELECT MIN(a.document_numero) FROM affectations_reglements a JOIN tickets_pos t ON t.facture_numero = a.document_numero"
        " WHERE a.reglement_numero = ?",
        {numero});
    // A drawer movement under the payment's own number shows that its cash came in by itself; it
    // can then go out the same way.
    if (!facture.est_null() && !db.table("mouvements_caisse").where("reglement_numero", "=", numero).exists())
        throw ErreurMetier(tr(
            "Le paiement {numero} a été reçu à la caisse : il se rend par un avoir sur la facture {facture}, ou par un « Retour "
            "client » si la marchandise revient.",
            {{"numero", numero}, {"facture", facture}}));
}

// A flow, when given, limits the search to its type: a payment of another type is then reported as
// not found. Without one, any type can be cancelled.
void annuler(DatabaseWorker& db, std::string_view numero, std::string_view motif, const Flux* flux, const Accord& accord) {
    const Acte acte = exiger_droit(RESSOURCE, "UPDATE");
    const std::string raison = texte_court(motif, 200, tr("Le motif est trop long."), "motif");
    if (raison.empty()) throw ErreurMetier::saisie(tr("Indiquez le motif de l'annulation."), "motif", "requis");
    const std::string cherche(rogner(numero));
    const auto connu = db.table("reglements").where("numero", "=", cherche).first();
    if (!connu || (flux && connu->texte("type_reglement") != flux->type))
        throw ErreurMetier::introuvable(tr("Paiement introuvable."));

    std::vector<std::string> numeros = {cherche};
    // A payment written as one of two halves can't go alone: the other one is cancelled in the
    // same block, and a refusal of either stops both.
    if (const std::string moitie = tresorerie_service::autre_moitie(db, cherche); !moitie.empty()) numeros.push_back(moitie);
    // Sorted so that two stations that start from opposite halves hold them in the same order.
    std::ranges::sort(numeros);
    db.bloc_repris([&] {
        if (numeros.size() > 1)
            caisse_service::tenir_tiroir(db);  // the other half may be cash
        else
            tenir_tiroir(db, connu->texte("mode_paiement_code"));
        // The employee is held before the payment, ahead of the payslip being brought up to date
        // at the end.
        if (connu->texte("tiers_type") == "EMPLOYE") db.tenir("employes", "code", "id = ?", {(*connu)["tiers_id"]});
        // The expense is held before its payment, the order that cancelling an expense follows
        // too.
        depenses_service::reouvrir(db, *connu);
        for (const std::string& un : numeros) {
            // Judged on the held row and not on the one read before the block, which another
            // station may have cancelled since.
            Row reglement = affectation_service::tenir(db, un);
            if (reglement.texte("statut") == "ANNULE")
                throw ErreurMetier::conflit(tr("Le paiement {numero} est déjà annulé.", {{"numero", un}}));
            // The tolerance lets a rounding remainder pass; a real refund has to be cancelled
            // first.
            if (reglement.texte("type_reglement") == AVANCE.type && affectation_service::rembourse(db, reglement) > DEMI_CENTIME)
                throw ErreurMetier::conflit(
                    tr("L'avance {numero} a été remboursée : annulez d'abord son remboursement.", {{"numero", un}}));
            // Only cash that came in is concerned; a refund paid out in cash is not.
            if (especes(db, reglement) > 0) exiger_hors_caisse(db, un);
            retirer(db, reglement, {.libelle = tr("Annulation du règlement {numero}", {{"numero", un}}), .accord = accord});
            // The fees may name either half, so both numbers are tried.
            if (numeros.size() > 1) depenses_service::annuler_frais(db, un, raison);
            // A refund that names advances had used them up: its amount is given back to them.
            if (reglement.texte("type_reglement") == REMBOURSEMENT.type && !reglement.est_vide("reference_paiement"))
                affectation_service::reprendre_avances(db, reglement["reference_paiement"].vue(), reglement.reel("montant"));
            // The reason is added below the notes, so the text that was there stays as the
            // beginning.
            const std::string notes(rogner(reglement.texte("notes"))),
                ligne = tr(
                    "Annulé le {instant} par {login} : {motif}",
                    {{"instant", fmt_date(db.maintenant_serveur(), true)}, {"login", rbac().current_login()}, {"motif", raison}});
            db.update("reglements", {{"notes", notes.empty() ? ligne : notes + "\n" + ligne}}, "id = ?", {reglement["id"]});
        }
        // Comes after the payments are cancelled, so that the payslip is worked out from their new
        // state.
        bulletins_service::suivre(db, *connu);
    });
    action("Règlement %s annulé : %s", {cherche, raison});
}

// As part of a larger operation ---------------------------------------------------------------------------------------

std::string reserver(DatabaseWorker& db, std::string_view sens) {
    // There a number is held until the end: who moves cash takes the drawer before it, as everybody does.
    if (Ensemble::de(db)) db.bloc([&] { caisse_service::tenir_tiroir(db); });
    // Kept apart from the block that writes the payment, so that the caller knows the number
    // beforehand. It must be reserved for the direction in which the payment is then written.
    return numerotation::suivant(db, sequence(sens));
}

/// It settles nothing later.
static void epuiser(DatabaseWorker& db, const Row& reglement) {
    // For a refund of 100 of which only 70 found a piece, the applied amount becomes 100 and
    // nothing stays available.
    db.update("reglements", {{"montant_applique", reglement["montant"]}, {"montant_disponible", 0}, {"statut", "AFFECTE"}},
              "numero = ?", {reglement["numero"]});
}

// Needs a block and a number reserved by the caller. It holds what it will settle, prepares the
// request anew, writes the payment, then allocates it.
void regler_dans_le_bloc(DatabaseWorker& db, const Flux& flux, const std::string& numero, const Demande& demande) {
    if (!demande.facture_numero.empty()) {  // before what it owes is read
        if (flux.garde_disponible) {
            db.tenir("entetes_documents", "statut", "numero = ?", {demande.facture_numero});
            db.prevoir(regles_documents::questions(db, demande.facture_numero));
        } else {
            regles_documents::tenir(db, demande.facture_numero);  // with the invoice that it lowers
        }
    }
    // Asked here as well, since regler isn't the only way in: a compensation calls this directly.
    const Acte acte = exiger_droit(RESSOURCE, "CREATE");
    Reglement reglement = preparer(db, flux, demande);
    // Without a named invoice, which ones are paid is known only from the plan, so they are held
    // at this point.
    affectation_service::tenir(db, reglement.plan);
    const Row ecrit = ecrire(db, reglement.valeurs.mettre("numero", numero));
    affectation_service::appliquer(db, ecrit, std::move(reglement.plan), reglement.valeurs.texte("date_reglement"));
    if (!flux.garde_disponible) epuiser(db, ecrit);
}

// Pays all that remains on the document, in the caller's block and without asking for a right. No
// date is given, so ecrire puts today's.
void solder_dans_le_bloc(DatabaseWorker& db, const Row& entete, const std::string& numero, const std::string& mode_code,
                         const Accord& accord) {
    const bool vente = entete.texte("sens") == nom_sens(Sens::VENTE);
    const Flux& flux = vente ? ENCAISSEMENT : DECAISSEMENT;
    const double montant = Devise(db).arrondir(entete.reel("montant_restant"));
    const Row ecrit = ecrire(db,
                             {{"numero", numero},
                              {"type_reglement", flux.type},
                              {"tiers_type", flux.tiers_type},
                              {"tiers_id", entete["tiers_id"]},
                              {"tiers_nom", entete["tiers_nom"]},
                              {"mode_paiement_code", mode_code},
                              {"montant", montant}},
                             {.accord = accord});
    // A plan of one part. Its invoice carries the number alone, and the other fields keep their
    // defaults.
    affectation_service::appliquer(db, ecrit, {{{.numero = entete.texte("numero")}, montant}});
}

namespace {

/// The drawer follows a payment that was so and is so now; either row may be empty.
void suivre_tiroir(DatabaseWorker& db, const Row& avant, const Row& apres, const Tiroir& tiroir) {
    // One movement for the difference: cash of 100 corrected to 80 takes 20 out, and cancelled
    // takes 100 out. Rounding to two decimals keeps a trace of floating point from making a
    // movement.
    const double avait = especes(db, avant), change = arrondi(especes(db, apres) - avait, 2);
    // Either the caller has seen to the drawer already, or the cash is unchanged, as for a payment
    // that was and stays by cheque.
    if (tiroir.deja || !change) return;
    if (change < 0 && tresorerie_service::sort_d_ailleurs(db, -change)) return;
    // The row that involved cash gives the names. From cash to cheque it is the former one, and
    // from cheque to cash the new one.
    const Row& en_especes = avait ? avant : apres;
    const std::string numero = en_especes.texte("numero");
    caisse_service::mouvement_auto_especes(
        db, {.entree = change > 0,
             .montant = std::abs(change),
             .libelle = !tiroir.libelle.empty() ? tiroir.libelle : tr("Règlement {numero}", {{"numero", numero}}),
             .mode_paiement = en_especes.texte("mode_paiement_code"),
             .categorie = en_especes.texte("tiers_type") == "EMPLOYE" ? salaires::CATEGORIE : tiroir.categorie,
             .beneficiaire = en_especes.texte("tiers_nom"),
             .reglement_numero = numero,
             .depense_numero = tiroir.depense_numero});
}

}  // namespace

// Fills in what the caller left out, writes the payment and moves the drawer, but allocates
// nothing: appliquer comes after. Needs the caller's block. The row it gives back is the saved
// one, which later steps should use.
Row ecrire(DatabaseWorker& db, Row reglement, const Tiroir& tiroir) {
    const std::string sens = reglements_model::sens_naturel(reglement.texte("type_reglement"));
    if (!sens.empty()) reglement.mettre("sens", sens);
    const double montant = reglement.reel("montant"), applique = reglement.reel("montant_applique");
    if (reglement.est_vide("date_reglement")) reglement.mettre("date_reglement", db.maintenant_serveur().substr(0, 10));
    if (reglement.est_vide("date_valeur")) reglement.mettre("date_valeur", reglement["date_reglement"]);
    // A caller that sets neither status nor balance gets both from the amounts: 100 with nothing
    // applied leaves 100 available, and 100 fully applied leaves 0. The floor at zero keeps the
    // balance from going negative.
    if (reglement.est_vide("statut")) reglement.mettre("statut", affectation_service::statut_pour(montant, applique));
    if (!reglement.contient("montant_disponible"))
        reglement.mettre("montant_disponible", arrondi(std::max(0.0, montant - applique), 4));
    reglement.mettre("impact_tresorerie", reglement.texte("sens") == reglements_model::SENS_ENTREE ? 1 : -1);
    // With constat, neither the accounting year nor the funds are checked; with deja, only the
    // funds are skipped.
    if (!tiroir.constat) compta_model::exiger_exercice_ouvert(db, "reglements", {}, reglement);
    if (!tiroir.constat && !tiroir.deja) exiger_fonds(db, {}, reglement, tiroir.accord);
    // The row is moved into the model, so from here on the values are read from there.
    BaseModel fiche(db, REGLEMENTS, std::move(reglement));
    if (!fiche.save()) throw fiche.erreur();
    suivre_tiroir(db, {}, fiche.valeurs(), tiroir);
    return fiche.valeurs();
}

// The row must be the held, current one: the funds and the drawer are both worked out from its
// difference with the corrected row.
void corriger(DatabaseWorker& db, const Row& reglement, Row changes, const Tiroir& tiroir) {
    // Changed on a copy, so that every check sees the result before anything is written.
    const Row corrige = Row(reglement).mettre(changes);
    compta_model::exiger_exercice_ouvert(db, "reglements", reglement, corrige);
    if (!tiroir.deja) exiger_fonds(db, reglement, corrige, tiroir.accord);
    changes.mettre("date_modification", db.maintenant_serveur());
    db.update("reglements", changes, "id = ?", {reglement["id"]});
    // Read back, so that the drawer follows what was really stored.
    suivre_tiroir(db, reglement, db.table("reglements").where("id", "=", reglement["id"]).first().value(), tiroir);
}

// The documents get back what was paid on them first, then the payment loses its effect. Its
// amount stays on the row; the status is what makes it stop counting, and so brings the cash
// movement in corriger.
void retirer(DatabaseWorker& db, const Row& reglement, const Tiroir& tiroir) {
    affectation_service::retirer(db, reglement.texte("numero"));
    corriger(db, reglement, {{"statut", "ANNULE"}, {"montant_applique", 0}, {"montant_disponible", 0}}, tiroir);
}

// For a payment already saved through its sheet, within the same block. An empty former row means
// that it is new.
void suivre_fiche(DatabaseWorker& db, const Value& id, const Row& avant) {
    const Row reglement = db.table("reglements").where("id", "=", id).first().value();  // held by the save
    // A payment with allocations can't be edited, as its amount would no longer match what it
    // settled. The exception gives up the save as well.
    if (reglements_model::etat_affectation(reglement) != reglements_model::Affectation::AUCUNE)
        throw ErreurMetier::conflit(
            tr("Ce paiement vient d'être affecté à une pièce sur un autre poste : il ne se modifie plus."));
    compta_model::exiger_exercice_ouvert(db, "reglements", avant, reglement);
    // What the sheet saved isn't taken for the balance: it is worked out anew, and is 0 for a
    // payment that doesn't count.
    const double disponible = reglements_model::compte(reglement) ? reglements_model::solde_disponible(reglement) : 0;
    db.update("reglements", {{"montant_disponible", disponible}}, "id = ?", {id});
    suivre_tiroir(db, avant, reglement,
                  {.libelle = avant.empty() ? "" : tr("Correction du règlement {numero}", {{"numero", reglement["numero"]}})});
    // Both rows are followed, as the correction may have moved the payment away from what it
    // concerned before.
    if (!avant.empty()) bulletins_service::suivre(db, avant);
    bulletins_service::suivre(db, reglement);
    // A refund gives back what credit notes and returns still owe, as one that names them does.
    const std::string type = reglement.texte("type_reglement");
    // A correction stops here, and so does any type other than the two refunds.
    if (!avant.empty() || (type != REMBOURSEMENT.type && type != REMBOURSEMENT_FOU.type)) return;
    const auto plan = affectation_service::repartir_fifo(
        disponible,
        affectation_service::factures_non_soldees(db, reglement.texte("tiers_type"), reglement.entier("tiers_id"), true));
    // If no piece could take any of it, the refund stays available. Once some of it is applied,
    // the rest is closed as well.
    if (affectation_service::appliquer(db, reglement, plan, reglement.texte("date_reglement")) > 0) epuiser(db, reglement);
}

}  // namespace reglements_service

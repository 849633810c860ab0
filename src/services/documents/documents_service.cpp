/*
 * Reads, lists, validates, copies, transforms, cancels and deletes commercial documents.
 * Operations that write mostly follow one path: read the header, check the right and the business
 * rules, reserve numbers or take a lock, then open a block where the document is held, the rules
 * are checked again on its fresh header and the changes are made. The second check matters because
 * another station may have acted since the first. Links between documents, such as an order with
 * its notes and invoices, go through `restes`, and the table of transformations decides what may
 * become what.
 */
#include "services/documents/documents_service.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "modules/societe_model.h"
#include "modules/tiers_model.h"
#include "modules/types_documents.h"
#include "services/caisse/mouvement_especes.h"
#include "services/documents/copie_document.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/fin_document.h"
#include "services/documents/refus_document.h"
#include "services/documents/regles_documents.h"
#include "services/documents/reprises.h"
#include "services/documents/restes.h"
#include "services/documents/sections_documents.h"
#include "services/documents/termes_document.h"
#include "services/droits/acte.h"
#include "services/reglements/reglements_service.h"
#include "services/societe/modules_optionnels.h"
#include "services/societe/numerotation.h"
#include "services/stock/effet_stock.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace documents_service {

using namespace regles_documents;

namespace {

/// What a reader is given of a header.
const std::vector<std::string> COLONNES_ENTETE = decouper(
    "id numero type_document statut sens date_document date_echeance tiers_type tiers_id tiers_nom depot_code mode_paiement_code"
    " reference_externe objet total_ht total_remise total_net_ht total_taxes total_ttc montant_regle montant_restant"
    " taux_remise_global notes_internes createur_login date_modification document_origine_numero",
    " ");
constexpr const char* COLONNES_LIGNE =
    "id, numero_ligne, type_ligne, niveau_section, fin_section, article_code, designation, quantite_commandee, quantite_livree,"
    " prix_unitaire_ht, taux_remise, promotion_code, tarif_code, prix_net_ht, total_ligne_ht, total_taxes_ligne, total_ligne_ttc,"
    " lot_numero, date_expiration, depot_code, ligne_parent_id, conditionnement_id, coefficient_stock";

// Columns outside the list are dropped, so a new header column reaches readers only once it is
// added to COLONNES_ENTETE.
Row presenter(const Row& entete) {
    Row lue;
    for (const std::string& colonne : COLONNES_ENTETE) lue.mettre(colonne, entete[colonne]);
    return lue;
}

bool est_annulee(const Row& entete) {
    return egal_sans_casse(entete.texte("statut"), "ANNULE");
}

}  // namespace

// Reading ------------------------------------------------------------------------------------------------------

std::vector<TypeOffert> types_offerts(DatabaseWorker& db) {
    // With the invoicing module closed the list is empty. Otherwise it keeps the order of
    // `commerciaux()`, skips codes without a row or not visible, and shows the code where the
    // label is empty.
    if (!modules_optionnels::facturation_ouverte(db)) return {};
    std::vector<TypeOffert> types;
    for (const std::string& code : types_documents::commerciaux())
        if (const auto type = db.table("types_documents").where("code", "=", code).first();
            type && types_documents::est_visible(db, code))
            types.push_back({.code = code,
                             .libelle = type->est_vide("libelle") ? code : type->texte("libelle"),
                             .vente = types_documents::est_vente(code),
                             .accepte_reglement = type->vrai("accept_payment")});
    return types;
}

// `lire` first announces this question through `prevoir` and then runs it, so both are built here
// and cannot drift apart. `editable` is 1 for a plain line, 0 for a component (it has a
// `ligne_parent_id`) and 0 for a line that opens or closes a section. The id settles the order of
// lines with the same number.
static Question question_lignes(std::string_view numero) {
    return {std::string("SELECT ") + COLONNES_LIGNE +
                ", quantite_commandee AS quantite,"
                " CASE WHEN ligne_parent_id IS NULL AND niveau_section = 0 AND fin_section = 0"
                " THEN 1 ELSE 0 END AS editable"
                " FROM lignes_documents WHERE document_numero = ? ORDER BY numero_ligne, id",
            {numero}};
}

// `controler` is false when the caller has already settled the right, as after a save in
// documents_recus. Otherwise the reader needs VIEW for this author's documents or, failing that,
// LIST, whose absence throws.
Document lire(DatabaseWorker& db, std::string_view numero, bool controler) {
    auto questions = regles_documents::questions(db, numero);
    questions.push_back(question_lignes(numero));
    db.prevoir(questions);
    const Row entete = lire_piece(db, numero);
    const std::string auteur = entete.texte("createur_login");
    if (controler && !rbac().can(RESSOURCE, "VIEW", auteur))
        std::ignore = exiger_droit("LIST", tr("Vous n'avez pas accès à cette pièce."), entete);

    // The party's table follows `tiers_type`: "CLIENT" reads clients, and another value reads
    // fournisseurs.
    Document document{
        .entete = presenter(entete),
        .tiers_code = db.fetch_scalar(std::string("SELECT code FROM ") +
                                          (entete.texte("tiers_type") == "CLIENT" ? "clients" : "fournisseurs") + " WHERE id = ?",
                                      {entete["tiers_id"]})
                          .texte(),
        .lignes = db.fetch_all(question_lignes(numero)),
        .motif = motif_fige(db, entete)};
    // The missing right is given as the reason only if the document could otherwise be modified,
    // so a frozen one keeps its own, more precise reason.
    if (document.modifiable() && !rbac().can(RESSOURCE, "UPDATE", auteur))
        document.motif = tr("Vous n'avez pas le droit de modifier cette pièce.");
    return document;
}

PageDocuments lister(DatabaseWorker& db, const Filtre& filtre) {
    // Without a type in the filter, the first commercial type stands in for the check.
    if (filtre.type_document.empty())
        exiger_type(db, types_documents::commerciaux().front());
    else
        exiger_type(db, filtre.type_document);
    // The variant limited to one's own documents is enough to get in; `limiter_aux_permis` is
    // applied to the search below.
    if (!rbac().can(RESSOURCE, "LIST") && !rbac().a_variante_own(RESSOURCE, "LIST"))
        throw RefusDocument(RefusDocument::DROIT_REFUSE, tr("Vous n'avez pas accès aux pièces."));

    modeles::Recherche recherche{.texte = filtre.texte, .tri = "id", .decroissant = true};
    // The codes joined into the condition come from the program's own list, while the type
    // received in the filter is bound as a parameter.
    if (filtre.type_document.empty())
        recherche.et("type_document IN ('" + joindre(types_documents::commerciaux(), "', '") + "')");
    else
        recherche.et("type_document = ?", {filtre.type_document});
    PageDocuments page{.page = std::max<std::int64_t>(filtre.page, 1)};
    // A size of 0 or less becomes 50 and one above 200 becomes 200. Page 3 at 50 asks for 51 rows
    // from offset 100; if 51 come back, `suivant` is true and the last one is not shown.
    const std::int64_t taille = filtre.taille > 0 ? std::min<std::int64_t>(filtre.taille, 200) : 50;
    // One more than the page holds tells whether another follows.
    const auto rows = modeles::search(db, ENTETES_DOCUMENTS, limiter_aux_permis(RESSOURCE, std::move(recherche)),
                                      {taille + 1, (page.page - 1) * taille});
    page.suivant = std::ssize(rows) > taille;
    for (const Row& row : rows)
        if (std::ssize(page.pieces) < taille) page.pieces.push_back(presenter(row));
    return page;
}

// Validation and payment ---------------------------------------------------------------------------------------

namespace {

/// Empty for what was sold on credit: nothing is paid yet.
std::string choisir_mode(DatabaseWorker& db, const Row& entete, const std::string& demande) {
    // The first mode that is set, and is not "AUCUN", decides alone. If it is not money the answer
    // is empty, and neither the next candidate nor the default is tried: a header on credit is not
    // paid by the company's usual mode.
    for (const std::string& mode : {demande, entete.texte("mode_paiement_code")})
        if (!mode.empty() && mode != "AUCUN")
            return db.table("modes_paiement").where("code", "=", mode).where_raw(tiers_model::EST_ARGENT).exists() ? mode : "";
    // Reached when neither the request nor the header names a mode.
    const std::string mode = societe_model::mode_paiement(db, {.type = entete.texte("sens"),
                                                               .tiers_type = entete.texte("tiers_type"),
                                                               .tiers_id = entete.entier("tiers_id"),
                                                               .repli_premier_actif = true});
    return mode.empty() ? "ESP" : mode;
}

}  // namespace

// The checks that can refuse run first, outside the block; then the payment number is reserved,
// and the block settles and finishes the document. The caller's `accord` stays untouched, since
// the extra consent goes into a copy.
Row valider(DatabaseWorker& db, const std::string& numero, const std::string& mode_paiement_code, const Accord& accord) {
    const LecturesGroupees lectures(db);
    const Row entete = lire_entete(db, numero);
    const Acte acte = exiger_ecriture(tr("Vous n'avez pas le droit de valider cette pièce."), entete);
    exiger_validable(db, entete);  // before a number is spent
    Accord accorde = accord;
    // Who was asked which document the goods have passed with, and said none, is not asked again; nor is anybody in the block.
    if (std::ranges::any_of(accord.provenances, [](const auto& provenance) { return !provenance.second; }))
        accorde.malgre.insert(RefusDocument::DEJA_PASSE);
    // Runs before DEJA_PASSE is added for good, so this is where the question about goods already
    // passed can still be raised. Adding it earlier would silence that question for somebody who
    // was never asked.
    fin_document::exiger(db, {.entete = entete, .final = true, .augmente = false}, accorde);
    accorde.malgre.insert(RefusDocument::DEJA_PASSE);
    const std::string numero_reglement = reserver_reglement(db, entete.texte("type_document"));
    return db.bloc_repris([&] {
        if (!numero_reglement.empty()) caisse_service::tenir_tiroir(db);
        valider_dans_le_bloc(db, numero, numero_reglement, mode_paiement_code, accorde);
        return lire_entete(db, numero);  // here: once it is saved, nothing may fail any more
    });
}

// An empty result means that no automatic payment is to be made: the type is not paid, or the
// company's option for sales or purchases is off. Callers reserve before opening their block and
// pass the number on.
std::string reserver_reglement(DatabaseWorker& db, std::string_view type_document) {
    if (!types_documents::se_paie(db, type_document)) return {};
    const bool vente = types_documents::est_vente(type_document);
    if (!societe_model::options(db)[vente ? "generation_auto_paiement_vente" : "generation_auto_paiement_achat"].vrai())
        return {};
    return reglements_service::reserver(db, vente ? reglements_model::SENS_ENTREE : reglements_model::SENS_SORTIE);
}

void valider_dans_le_bloc(DatabaseWorker& db, std::string_view numero, const std::string& numero_reglement,
                          const std::string& mode_paiement_code, const Accord& accord) {
    // Holds the document and checks it again, because its state may have changed since the caller
    // looked at it.
    Row entete = tenir(db, numero);
    exiger_validable(db, entete);
    // Advances go first so that the payment covers only what is left: on 1000 with an advance of
    // 300, 700 is settled. The header is read again because the amounts in `entete` predate the
    // advance.
    const bool avance = affectation_service::appliquer_avances(db, entete) > 0;
    if (avance) entete = lire_entete(db, numero);
    // No payment is made without a reserved number, with nothing left to pay, or with a mode that
    // is not money; the document is then finished with its balance still due.
    if (!numero_reglement.empty() && reste_a_payer::de(entete) > 0)
        if (const std::string mode = choisir_mode(db, entete, mode_paiement_code); !mode.empty())
            reglements_service::solder_dans_le_bloc(db, entete, numero_reglement, mode, accord);
    // A payment makes it final whatever its client owes; an advance is but a part of it.
    if (avance && reste_a_payer::de(entete = lire_entete(db, numero)) > 0)
        fin_document::exiger(db, {.entete = entete, .final = true}, accord);
    // Comes last, once the advances and the payment are in place.
    fin_document::finir(db, numero, accord);
}

// Copies -------------------------------------------------------------------------------------------------------

namespace {

// One source type and the types it may become.
struct Transformation {
    std::string_view source;
    std::vector<std::string> cibles;
};
// Besides offering targets, this table tells `exiger_sans_bon` which types can have successors, so
// a line added here also widens the checks made on cancellation and deletion.
const std::vector<Transformation> TRANSFORMATIONS = {
    {"DEVIS_PROFORMA", {"FACTURE_VENTE", "BON_LIVRAISON_CLI"}},
    {"BON_COMMANDE_CLI", {"FACTURE_VENTE"}},
    {"BON_COMMANDE_FOU", {"FACTURE_ACHAT"}},
    {"BON_LIVRAISON_CLI", {"FACTURE_VENTE"}},
    {"BON_RECEPTION", {"FACTURE_ACHAT"}},
};

// The pointer leads into the constant table and stays valid; it is null for a type that does not
// transform.
const Transformation* transformation(std::string_view type_document) {
    const auto trouvee = std::ranges::find(TRANSFORMATIONS, type_document, &Transformation::source);
    return trouvee == TRANSFORMATIONS.end() ? nullptr : &*trouvee;
}

}  // namespace

std::string dupliquer(DatabaseWorker& db, const std::string& numero, const std::string& type_cible, const Copie& copie) {
    const auto source = db.table("entetes_documents").where("numero", "=", numero).first();
    if (!source)
        throw RefusDocument(RefusDocument::INTROUVABLE, tr("Document {source_numero} introuvable.", {{"source_numero", numero}}));
    // Only commercial targets go through the type check; another target goes straight to the copy.
    if (types_documents::est_commercial(type_cible)) exiger_type(db, type_cible);
    return copie_document::copier(db, *source,
                                  {.type = type_cible, .statut = copie.statut, .liee = copie.liee, .accord = copie.accord});
}

std::vector<std::string> cibles_transformation(std::string_view type_document) {
    const Transformation* t = transformation(type_document);
    return t ? t->cibles : std::vector<std::string>();
}

// Narrows the table to the types that are visible, keeping its order.
std::vector<std::string> cibles_offertes(DatabaseWorker& db, std::string_view type_document) {
    std::vector<std::string> cibles = cibles_transformation(type_document);
    std::erase_if(cibles, [&](const std::string& cible) { return !types_documents::est_visible(db, cible); });
    return cibles;
}

// A status of TRANSFORME or LIVRE answers at once. Otherwise each target asked about must give
// ENCORE; with no target named, a DEVIS_PROFORMA needs it for both FACTURE_VENTE and
// BON_LIVRAISON_CLI. A type outside the table is never counted as transformed.
bool deja_transformee(DatabaseWorker& db, const Row& entete, std::string_view type_cible) {
    const Transformation* t = transformation(entete.texte("type_document"));
    if (!t) return false;
    const std::string statut = majuscules(entete.texte("statut"));
    if (statut == "TRANSFORME" || statut == "LIVRE") return true;
    const auto cibles = type_cible.empty() ? t->cibles : std::vector{std::string(type_cible)};
    return std::ranges::all_of(cibles, [&](const std::string& cible) {
        return restes::suite(db, entete["numero"], cible).quoi == restes::Suite::ENCORE;
    });
}

// Gives the number of the origin when a note comes from something other than an invoice, and an
// empty text otherwise. `exiger_transformable` relies on this to send the user to the order rather
// than to one of its notes.
std::string commande_livree(DatabaseWorker& db, const Row& bon) {
    if (!types_documents::est_bon(bon.texte("type_document")) || bon.est_vide("document_origine_numero")) return {};
    const std::string origine = bon.texte("document_origine_numero");
    return types_documents::est_facture(lire_entete(db, origine).texte("type_document")) ? "" : origine;
}

/// The document, which can become one of that type.
static Row exiger_transformable(DatabaseWorker& db, const std::string& numero, const std::string& type_cible) {
    Row source = lire_piece(db, numero);
    if (!std::ranges::count(cibles_transformation(source.texte("type_document")), type_cible))
        throw RefusDocument(RefusDocument::SAISIE, tr("Cette pièce ne se transforme pas en ce type de document."),
                            {{"cible", "impossible"}});
    if (est_annulee(source))
        throw RefusDocument(RefusDocument::PIECE_FIGEE,
                            tr("La pièce {numero} est annulée : elle ne se transforme pas.", {{"numero", numero}}));
    if (const std::string origine = commande_livree(db, source); !origine.empty())
        throw RefusDocument(RefusDocument::PIECE_FIGEE,
                            tr("{numero} livre {origine} : transformez {origine}.", {{"numero", numero}, {"origine", origine}}));
    // A note whose origin is not an invoice has been refused just above, so the origin named in
    // this message is an invoice.
    if (types_documents::est_bon(source.texte("type_document")) && !source.est_vide("document_origine_numero") &&
        source.vrai("deja_facture"))
        throw RefusDocument(RefusDocument::PIECE_FIGEE, tr("{numero} est déjà facturé par {facture}.",
                                                           {{"numero", numero}, {"facture", source["document_origine_numero"]}}));
    return source;
}

/// A quote that was followed is agreed on; an order is closed by what was invoiced of it.
static void conclure_devis(DatabaseWorker& db, const Row& source) {
    // Other types are left alone. What `finir` puts in `constat` is dropped here.
    if (source.texte("type_document") != "DEVIS_PROFORMA") return;
    std::vector<std::string> constat;  // its successor meets the rules
    fin_document::finir(db, source["numero"].vue(), {.constat = &constat});
}

// What remains to be taken is read before the copy starts, or comes from the caller who already
// has it, and is compared again in `avant`. Quantities chosen on an outdated view are thus refused
// instead of being taken twice.
std::string transformer(DatabaseWorker& db, const std::string& numero, const std::string& type_cible, const Suite& suite) {
    const Row source = exiger_transformable(db, numero, type_cible);
    const auto prise = suite.prise ? *suite.prise : restes::suite(db, numero, type_cible);
    return copie_document::copier(
        db, source,
        {.type = type_cible,
         .statut = suite.statut,
         .parts = prise.parts,
         .accord = suite.accord,
         .avant =
             [&] {
                 exiger_libre(db, numero, suite.session_id);
                 if (!restes::suite(db, numero, type_cible).tient(prise))
                     throw RefusDocument(RefusDocument::PIECE_FIGEE,
                                         tr("La pièce {numero} vient de changer sur un autre poste.", {{"numero", numero}}));
                 // Done after the comparison, so a refused transformation leaves the quote as it
                 // was. `garder_origine` leaves it open on purpose.
                 if (!suite.garder_origine) conclure_devis(db, source);
             },
         .ensuite = suite.ensuite});
}

// Cancellation and deletion --------------------------------------------------------------------------------------

namespace {

void exiger_sans_tickets(DatabaseWorker& db, const Row& entete) {
    if (const auto motif = motif_tickets(db, entete); !motif.empty()) throw RefusDocument(RefusDocument::REFUS_METIER, motif);
}

/// What they gave back would be owed for nothing, and the goods would come back twice.
void exiger_sans_avoir(DatabaseWorker& db, const std::string& numero) {
    if (const auto motif = motif_corrigee(db, numero); !motif.empty()) throw RefusDocument(RefusDocument::PIECE_FIGEE, motif);
}

/// An order that gave an advance back says why that money is not owed.
void exiger_sans_remboursement(DatabaseWorker& db, const Row& entete) {
    // Types that give money back by nature are exempt; for the others, one refund to a client
    // attached to the document is enough to refuse.
    if (!reste_a_payer::rend_l_argent(entete.texte("type_document")) &&
        db.fetch_one("SELECT r.numero FROM affectations_reglements a JOIN reglements r ON r.numero = a.reglement_numero"
                     " WHERE a.document_numero = ? AND r.type_reglement = 'REMBOURSEMENT_CLIENT'",
                     {entete["numero"]}))
        throw RefusDocument(
            RefusDocument::PIECE_FIGEE,
            tr("La pièce {numero} a rendu de l'argent à son client : elle ne se supprime pas.", {{"numero", entete["numero"]}}));
}

/// The year and the project that it counts in still change.
void exiger_comptes_ouverts(DatabaseWorker& db, const Row& entete) {
    // Both reasons are worked out before the loop starts; if both apply, the closed year is the
    // one reported.
    for (const auto& motif : {motif_exercice_clos(db, entete), motif_projet_clos(db, entete)})
        if (!motif.empty()) throw RefusDocument(RefusDocument::PIECE_FIGEE, motif);
}

/// An invoice bills without moving them the goods that have passed with this note.
void exiger_sans_facture(DatabaseWorker& db, const Row& entete) {
    // Looks at what was taken from each line of the note: a taker that is itself a note is
    // accepted, another kind refuses and is named in the message.
    if (!types_documents::est_bon(entete.texte("type_document"))) return;
    for (const restes::Ligne& l : restes::lire(db, entete["numero"]))
        for (const restes::Prise& p : l.prises)
            if (!types_documents::est_bon(p.type_document)) restes::refuser_facturee(l.ligne["designation"], p.numero);
}

// Called twice by `annuler`, before the lock to refuse early and in the block on the held header.
// A document already cancelled skips the advice about payments and is left to `exiger_non_figee`.
void exiger_annulable(DatabaseWorker& db, const Row& entete) {
    exiger_sans_avoir(db, entete.texte("numero"));
    exiger_sans_facture(db, entete);
    exiger_comptes_ouverts(db, entete);  // before he cancels its payments for nothing
    if (!est_annulee(entete) && a_un_reglement(db, entete))
        throw RefusDocument(RefusDocument::PIECE_FIGEE,
                            tr("Une partie de la pièce {numero} est déjà payée : annulez d'abord ses paiements.",
                               {{"numero", entete["numero"]}}));
    exiger_non_figee(db, entete);
}

/// Goods that left with a note would never be invoiced; and nobody would know any more that an invoice has billed them.
void exiger_sans_bon(DatabaseWorker& db, const Row& entete, bool facturees_aussi) {
    // Concerns invoices and the types that can be transformed, but not notes themselves. A note
    // that took goods refuses when the caller sets `facturees_aussi`, when the document is an
    // invoice, or when goods delivered are still to be invoiced. For an order with 4 delivered and
    // nothing left to invoice, `annuler` goes on, whereas `supprimer`, which passes true, is
    // refused.
    const std::string type = entete.texte("type_document");
    const bool facture = types_documents::est_facture(type);
    if ((!transformation(type) && !facture) || types_documents::est_bon(type)) return;
    for (const restes::Ligne& l : restes::lire(db, entete["numero"]))
        for (const restes::Prise& p : l.prises)
            if (types_documents::est_bon(p.type_document) && (facturees_aussi || facture || l.livree_a_facturer() > 0))
                restes::refuser_suivie(entete["numero"], p.numero);
}

}  // namespace

// Cuts an order down to what was delivered or invoiced of it and returns true. It returns false,
// changing nothing, for another type or when nothing was taken from its lines.
bool garder_ce_qui_est_passe(DatabaseWorker& db, const Row& commande, const std::string& session_id) {
    if (!types_documents::est_commande(commande.texte("type_document"))) return false;
    const auto lignes = restes::lire(db, commande["numero"]);
    if (std::ranges::all_of(lignes, [](const restes::Ligne& l) { return l.prises.empty(); })) return false;
    const bool a_facturer = std::ranges::any_of(lignes, [](const restes::Ligne& l) { return l.livree_a_facturer() > 0; });
    DocumentEnCours gardee(db, commande, session_id);
    gardee.convenir_des_prix();
    for (const restes::Ligne& l : lignes) {
        if (a_facturer && !l.ligne.vrai("marchandise")) continue;  // no note names a service
        // The larger of the two quantities counts, not their sum, since the same goods can be both
        // delivered and invoiced. For 10 ordered, 4 delivered and 6 invoiced, 6 are kept; a line
        // with neither is removed, and one that passed in full stays as it is.
        const double passe = std::max(l.livree(), l.facturee());
        const std::int64_t id = l.ligne.entier("id");
        if (passe <= 0) {
            gardee.retirer(id);
        } else if (passe < l.quantite()) {
            // Dereferenced without a test: the lines read by `restes::lire` and those loaded in
            // `gardee` must be the same, so nothing may remove this id beforehand.
            LigneDocument ligne = *std::ranges::find(gardee.lignes(), id, &LigneDocument::id);
            // `passe` counts in the unit of the line while `reduire` is given the quantity times
            // the coefficient: 6 packs with a coefficient of 12 make 72.
            ligne.reduire(passe * ligne.coefficient_stock);
            gardee.poser(std::move(ligne));
        }
    }
    std::vector<std::string> constat;  // it only says what has happened
    gardee.enregistrer({.constat = &constat});
    // Whoever takes back what was delivered makes nothing wait for it again.
    db.update("entetes_documents", {{"impact_stock_reserve_ou_commande", 0}}, "id = ?", {commande["id"]});
    return true;
}

Row annuler(DatabaseWorker& db, const std::string& numero, std::string_view motif, const std::string& session_id,
            const std::function<void()>& ensuite) {
    // Trimmed before it is tested, so a reason made of blanks is refused; a longer one is cut to
    // 200 characters.
    const std::string raison(premiers_caracteres(rogner(motif), 200));
    if (raison.empty())
        throw RefusDocument(RefusDocument::SAISIE, tr("Indiquez le motif de l'annulation."), {{"motif", "requis"}});
    const Row lue = lire_piece(db, numero);
    const Acte acte = exiger_droit("UPDATE", tr("Vous n'avez pas le droit d'annuler cette pièce."), lue);
    exiger_sans_tickets(db, lue);
    exiger_annulable(db, lue);

    // The lock is kept until the function returns, which covers the block and the journal entry.
    const auto verrou = verrouiller(db, lue, session_id);
    // The documents this one came from are found first, held at the start of the block, and
    // updated at its end by `restes::suivre`.
    const auto origines = restes::origines(db, numero);
    const Row annulee = db.bloc_repris([&] {
        // The drawer is held only when the caller has something to run in the same block.
        if (ensuite) caisse_service::tenir_tiroir(db);
        restes::tenir(db, origines);
        const Row entete = tenir(db, numero);
        exiger_annulable(db, entete);
        // A quote is refused as soon as a note has taken from it. An order is refused only for
        // goods still to be invoiced, because the next step can keep the part that has passed.
        exiger_sans_bon(db, entete, entete.texte("type_document") == "DEVIS_PROFORMA");  // an order keeps what has passed
        garder_ce_qui_est_passe(db, entete, session_id);
        // Built before the stock is released and concluded right after, so it spans the change;
        // keep the release between the two.
        const reprises::Apports apports(db, numero);
        ecriture_documents::liberer_stock(db, entete);
        apports.conclure();
        const std::string instant = db.maintenant_serveur(), notes(rogner(entete.texte("notes_internes")));
        const std::string ligne =
            tr("Annulée le {instant} par {login} : {motif}",
               {{"instant", fmt_date(instant, true)}, {"login", rbac().current_login()}, {"motif", raison}});
        // The reason goes on a new line under the existing notes, which are kept, or stands alone
        // when there were none.
        db.update("entetes_documents",
                  {{"statut", "ANNULE"},
                   {"date_modification", instant},
                   {"notes_internes", notes.empty() ? ligne : notes + "\n" + ligne}},
                  "id = ?", {entete["id"]});
        // The follow-ups come after the status has been written, so that they read a cancelled
        // document.
        fin_document::suivre(db, numero);
        restes::suivre(db, origines, numero);
        // Runs last but inside the block: if it throws, the cancellation is not kept either.
        if (ensuite) ensuite();
        return lire_entete(db, numero);
    });
    action("Pièce %s annulée : %s", {numero, raison});
    return annulee;
}

// Follows the order of `annuler`: early checks, lock, origins held before the document, then the
// rules on the held header. It is stricter about notes, and also refuses a document that gave
// money back.
void supprimer(DatabaseWorker& db, const std::string& numero) {
    const Row lue = lire_piece(db, numero);
    exiger_sans_tickets(db, lue);
    const Acte acte = exiger_droit("DELETE", tr("Vous n'avez pas les droits nécessaires pour supprimer ce document."), lue);
    const auto verrou = verrouiller(db, lue);
    const auto origines = restes::origines(db, numero);
    db.bloc_repris([&] {
        restes::tenir(db, origines);
        const Row entete = tenir(db, numero);
        exiger_sans_avoir(db, numero);
        exiger_sans_facture(db, entete);
        exiger_sans_bon(db, entete, true);
        exiger_sans_remboursement(db, entete);
        exiger_comptes_ouverts(db, entete);
        // Its payments are detached while the document still exists.
        affectation_service::liberer(db, numero);
        // A credit note that goes leaves its invoice due.
        db.update("entetes_documents", {{"statut", "ANNULE"}}, "id = ?", {entete["id"]});
        // Sees the document as cancelled, although the row is deleted a few steps further on; it
        // needs the row to be there still.
        fin_document::suivre(db, numero);
        ecriture_documents::retenir_stock(db, entete);
        const reprises::Apports apports(db, numero);
        // A false result means that the row had already gone. The throw leaves the block, so the
        // payments detached and the stock changes made above are not kept.
        if (!BaseModel(db, ENTETES_DOCUMENTS, entete).delete_())
            throw ErreurMetier::introuvable(tr("Cet enregistrement n'existe plus : il a été supprimé entre-temps."));
        apports.conclure();
        // Comes after the deletion, so the origins are brought up to date without this document.
        restes::suivre(db, origines, numero);
    });
    // Written after the block, so a deletion that failed leaves no such entry.
    action("Pièce %s supprimée", {numero});
}

}  // namespace documents_service

/*
 * Decides whether a document may be read, changed or made final. The `motif_` functions work out a
 * reason as text, where empty means no objection, and the `exiger_` functions throw a
 * `RefusDocument`, so a window can show a reason without catching anything. A writer goes through
 * `tenir` first, inside its own block, and judges the row that comes back, since a row read
 * earlier may have been paid or cancelled meanwhile.
 */
#include "services/documents/regles_documents.h"

#include "base/dates.h"
#include "base/textes.h"
#include "db/par_index.h"
#include "db/query_builder.h"
#include "modules/compta_model.h"
#include "modules/devise.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "services/documents/refus_document.h"
#include "services/droits/acte.h"
#include "services/societe/modules_optionnels.h"
#include "utils/langues.h"

#include <algorithm>

namespace regles_documents {

// Marked noreturn so that `lire_entete` may end on this call without returning a row.
[[noreturn]] static void refuser_introuvable(std::string_view numero) {
    throw RefusDocument(RefusDocument::INTROUVABLE, tr("Pièce {numero} introuvable.", {{"numero", numero}}));
}

void exiger_type(DatabaseWorker& db, std::string_view type_document) {
    if (!types_documents::est_commercial(type_document))
        throw RefusDocument(RefusDocument::SAISIE, tr("Type de pièce inconnu : {type_doc}.", {{"type_doc", type_document}}),
                            {{"type_document", "inconnu"}});
    if (const auto motif = modules_optionnels::motif_module_ferme(db, Module::FACTURATION); !motif.empty())
        throw RefusDocument(RefusDocument::MODULE_FERME, motif);
}

void exiger_visible(DatabaseWorker& db, std::string_view type_document) {
    if (!types_documents::est_visible(db, type_document))
        throw RefusDocument(RefusDocument::SAISIE, tr("Ce type de document est masqué dans les paramètres de la société."),
                            {{"type_document", "masqué"}});
}

Acte exiger_droit(Permission permission, const std::string& refus, const Row& entete) {
    if (!rbac().can(RESSOURCE, permission, entete.texte("createur_login")))
        throw RefusDocument(RefusDocument::DROIT_REFUSE, refus);
    return Acte(true);
}

bool est_a_lui(const Row& entete) {
    const std::string login = rbac().current_login();
    // An empty login owns nothing: otherwise a document with a blank creator would belong to
    // whoever has no login.
    return !login.empty() && entete.texte("createur_login") == login && rbac().can(RESSOURCE, "CREATE");
}

// Ownership is enough until the status is final; from then on even the creator needs UPDATE, as
// others do from the start.
Acte exiger_ecriture(const std::string& refus, const Row& entete) {
    if (est_a_lui(entete) && !reste_a_payer::est_final(entete.texte("statut"))) return Acte(true);
    return exiger_droit("UPDATE", refus, entete);
}

static Question question_entete(DatabaseWorker& db, std::string_view numero) {
    return db.table("entetes_documents").where("numero", "=", numero).limit(1).question();
}

static Question question_affectations(DatabaseWorker& db, std::string_view numero) {
    return db.table("affectations_reglements").select("1").where("document_numero", "=", numero).limit(1).question();
}

// The unary plus keeps SQLite from choosing an index on `type_document`, so the search goes by
// origin. Ordered by id, the first row is the earliest correction, the one that `motif_corrigee`
// names.
static Question question_corrections(DatabaseWorker& db, std::string_view numero) {
    return {"SELECT numero FROM " + par_index(db, "entetes_documents", "idx_entetes_origine") +
                " WHERE document_origine_numero = ? AND +type_document IN (" + reste_a_payer::types_qui_rendent() + ") AND " +
                reste_a_payer::comptes() + " ORDER BY id",
            {numero}};
}

Question question_suites(DatabaseWorker& db, const Value& numero) {
    return db.table("entetes_documents").select("1").where("document_origine_numero", "=", numero).limit(1).question();
}

// A row counts when `niveau_section` and `fin_section` are both 0, so a document made of section
// rows alone has no content.
Question question_contenu(DatabaseWorker& db, const Value& numero) {
    return db.table("lignes_documents")
        .select("1")
        .where("document_numero", "=", numero)
        .where("niveau_section", "=", 0)
        .where("fin_section", "=", 0)
        .limit(1)
        .question();
}

// The rules below ask through the same `question_` functions that fill this list, so a change to
// one of them reaches both what is announced to `prevoir` and what is asked later.
std::vector<Question> questions(DatabaseWorker& db, std::string_view numero) {
    return {question_entete(db, numero),      question_affectations(db, numero),
            question_corrections(db, numero), verrous::question(Piece::DOCUMENT, numero),
            question_suites(db, numero),      question_contenu(db, numero)};
}

bool a_un_reglement(DatabaseWorker& db, const Row& entete) {
    // Either sign is enough: an amount above `DEMI_CENTIME`, which lets rounding remnants pass, or
    // an allocation row, even where the amount is still 0. The query is spared when the amount
    // settles it.
    return entete.reel("montant_regle") > DEMI_CENTIME || db.fetch_one(question_affectations(db, entete["numero"].vue()));
}

std::string motif_corrigee(DatabaseWorker& db, std::string_view numero) {
    const auto avoir = db.fetch_one(question_corrections(db, numero));
    if (!avoir) return {};
    return tr("La pièce {numero} est corrigée par {avoir} : annulez d'abord celle-ci.",
              {{"numero", numero}, {"avoir", (*avoir)["numero"]}});
}

std::string motif_tickets(DatabaseWorker& db, const Row& entete) {
    if (!db.table("tickets_pos").where("facture_numero", "=", entete["numero"]).exists()) return {};
    return tr(
        "La facture {numero} porte des ventes au comptoir : elle se corrige par un avoir, ou par un « Retour client » si la "
        "marchandise revient.",
        {{"numero", entete["numero"]}});
}

static bool est_comptabilisee(const Row& entete) {
    return std::ranges::count(compta_model::TYPES_COMPTABILISES, entete.texte("type_document")) > 0;
}

/// What a day in this closed year, if any, is told.
static std::string motif_date(const Row& entete, const std::string& exercice) {
    if (exercice.empty()) return {};
    // Without a number there is no document to name yet, so the text speaks of the date alone.
    if (entete.est_vide("numero"))
        return tr("Le {date} est dans l'exercice clôturé {exercice} : choisissez une autre date.",
                  {{"date", fmt_date(entete["date_document"].vue())}, {"exercice", exercice}});
    return tr("La pièce {numero} est datée du {date}, dans l'exercice clôturé {exercice} : changez sa date.",
              {{"numero", entete["numero"]}, {"date", fmt_date(entete["date_document"].vue())}, {"exercice", exercice}});
}

std::string motif_date_close(DatabaseWorker& db, const Row& entete) {
    return est_comptabilisee(entete) ? motif_date(entete, compta_model::exercice_clos(db, entete["date_document"].vue())) : "";
}

std::string motif_stock_clos(DatabaseWorker& db, const Row& entete) {
    return entete.vrai("impact_stock") ? motif_date(entete, compta_model::stock_clos(db, entete["date_document"].vue())) : "";
}

// Two tests apply, by type. An accounted type is judged by `exercice_clos`, and once its status is
// final, so a draft dated in a closed year gives no reason here. Another type that touches stock
// is judged by `stock_clos`, and if it has movements: a note that moved nothing stays changeable.
// An accounted type doesn't reach the stock branch, even when it moves goods.
std::string motif_exercice_clos(DatabaseWorker& db, const Row& entete) {
    const std::string type = entete.texte("type_document"), jour = entete.texte("date_document");
    std::string exercice;
    if (est_comptabilisee(entete)) {
        if (reste_a_payer::est_final(entete.texte("statut"))) exercice = compta_model::exercice_clos(db, jour);
    } else if (entete.vrai("impact_stock")) {  // a note has no entry, but its goods have moved
        exercice = compta_model::stock_clos(db, jour);
        if (!exercice.empty() && !db.table("mouvements_stock").where("document_numero", "=", entete["numero"]).exists())
            return {};
    }
    if (exercice.empty()) return {};
    // The order of these cases matters: a type that gives money back is answered first, with a new
    // invoice, and what matches none of them falls to a credit note.
    return tr("La pièce {numero} est dans l'exercice clôturé {exercice} : corrigez-la par {correction}, à la date d'aujourd'hui.",
              {{"numero", entete["numero"]},
               {"exercice", exercice},
               {"correction", reste_a_payer::rend_l_argent(type) ? tr("une nouvelle facture")
                              : type == "FACTURE_ACHAT"          ? tr("un retour fournisseur")
                              : type == "BON_RECEPTION"          ? tr("une sortie de stock")
                              : type == "BON_LIVRAISON_CLI"      ? tr("une entrée de stock")
                                                                 : tr("un avoir")}});
}

/// Its life is over, whatever was paid.
static std::string motif_termine(const Row& entete) {
    // Older versions took its lines away: its totals would be worked out to nothing.
    if (entete.vrai("archive")) return tr("Pièce archivée : elle ne se modifie plus.");
    const std::string statut = majuscules(entete.texte("statut"));
    if (statut == "ANNULE") return tr("Pièce annulée : elle ne se modifie plus.");
    // An order is delivered once it was transformed.
    if (statut == "TRANSFORME" || statut == "LIVRE") return tr("Pièce transformée : elle ne se modifie plus.");
    return {};
}

std::string motif_projet_clos(DatabaseWorker& db, const Row& entete) {
    if (entete.est_vide("projet_code") ||
        !db.table("projets").where("code", "=", entete["projet_code"]).where("cloture", "=", 1).exists())
        return {};
    return tr("Le projet {projet} est clôturé : rouvrez-le pour changer la pièce {numero}.",
              {{"projet", entete["projet_code"]}, {"numero", entete["numero"]}});
}

// The first reason found is the one shown, so the order is one of precedence: a paid document of a
// closed project speaks of the project. `motif_termine` comes first and needs the row alone, while
// the others may query.
std::string motif_fige(DatabaseWorker& db, const Row& entete) {
    if (auto motif = motif_termine(entete); !motif.empty()) return motif;
    if (auto motif = motif_projet_clos(db, entete); !motif.empty()) return motif;
    if (a_un_reglement(db, entete)) return tr("Pièce réglée (même en partie) : elle ne se modifie plus.");
    if (auto motif = motif_corrigee(db, entete["numero"].vue()); !motif.empty()) return motif;
    // A draft is still being made of its tickets; few other documents move no goods.
    if (!entete.vrai("impact_stock") && entete.texte("statut") != "BROUILLON")
        if (auto motif = motif_tickets(db, entete); !motif.empty()) return motif;
    return motif_exercice_clos(db, entete);
}

void exiger_non_figee(DatabaseWorker& db, const Row& entete) {
    if (const auto motif = motif_fige(db, entete); !motif.empty()) throw RefusDocument(RefusDocument::PIECE_FIGEE, motif);
}

// Before a final status two obstacles count: the end of the document's life and a closed project.
// A draft with a deposit, which `motif_fige` would freeze, can thus still be made final.
std::string motif_non_validable(DatabaseWorker& db, const Row& entete) {
    if (reste_a_payer::est_final(entete.texte("statut"))) return motif_fige(db, entete);
    const std::string motif = motif_termine(entete);
    return motif.empty() ? motif_projet_clos(db, entete) : motif;
}

void exiger_validable(DatabaseWorker& db, const Row& entete) {
    if (const auto motif = motif_non_validable(db, entete); !motif.empty())
        throw RefusDocument(RefusDocument::PIECE_FIGEE, motif);
}

Row lire_entete(DatabaseWorker& db, std::string_view numero) {
    if (auto entete = db.fetch_one(question_entete(db, numero))) return std::move(*entete);
    refuser_introuvable(numero);
}

Row lire_piece(DatabaseWorker& db, std::string_view numero) {
    Row entete = lire_entete(db, numero);
    // A document of another kind is reported as not found, not as a wrong type. Past this test,
    // `exiger_type` can refuse for the closed module alone.
    if (!types_documents::est_commercial(entete.texte("type_document"))) refuser_introuvable(numero);
    exiger_type(db, entete.texte("type_document"));
    return entete;
}

// Must run inside the caller's block, whose end releases the row. The row returned is read after
// the hold: if two stations cancel the same document, the second waits, then reads the status
// ANNULE, and the rules refuse it. Where rows are held one by one, the invoice is taken before its
// credit note; with the opposite order, two writers could each hold one row and wait for the
// other.
Row tenir(DatabaseWorker& db, std::string_view numero) {
    db.prevoir(questions(db, numero));  // all is known already of one that the block holds
    // A write takes the row before it is read. On SQLite a block holds the whole file.
    if (!db.est_sqlite())  // a credit note after the invoice that it lowers, as payments of the invoice do
        if (const Row entete = lire_entete(db, numero);
            reste_a_payer::rend_l_argent(entete.texte("type_document")) && !entete.est_vide("document_origine_numero"))
            db.tenir("entetes_documents", "statut", "numero = ?", {entete["document_origine_numero"]});
    db.tenir("entetes_documents", "statut", "numero = ?", {numero});
    // Answers got before the row was held may be out of date: a payment or a correction could have
    // come in between. They are asked again before the rules use them.
    db.prevoir(questions(db, numero));
    return lire_entete(db, numero);
}

void exiger_libre(DatabaseWorker& db, std::string_view numero, const std::string& session_id) {
    if (verrous::detenteur(db, Piece::DOCUMENT, numero, session_id))
        throw RefusDocument(RefusDocument::PIECE_VERROUILLEE, tr("Cette pièce est en cours de modification sur un autre poste."));
}

// Holds the row first, so the tests judge what others can no longer change. A user without the
// right is told so before learning whether the document is frozen or locked.
Row tenir_pour_modifier(DatabaseWorker& db, std::string_view numero, const std::string& session_id) {
    Row entete = tenir(db, numero);
    std::ignore = exiger_ecriture(tr("Vous n'avez pas le droit de modifier cette pièce."), entete);
    exiger_non_figee(db, entete);
    exiger_libre(db, numero, session_id);
    return entete;
}

// A lock already taken comes out as `VerrouPris`; it is turned into a `RefusDocument` so that
// callers have one type of refusal to catch.
verrous::Verrou verrouiller(DatabaseWorker& db, const Row& entete, const std::string& session_id) {
    const std::string numero = entete.texte("numero");
    try {
        return {db, Piece::DOCUMENT, numero, entete.texte("type_document") + " " + numero, session_id};
    } catch (const VerrouPris& e) {
        throw RefusDocument(RefusDocument::PIECE_VERROUILLEE, tr("Pièce {message}.", {{"message", e.what()}}));
    }
}

}  // namespace regles_documents

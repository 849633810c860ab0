/*
 * Decides which types of documents are offered, and puts away the unfinished ones of a type that
 * gets hidden. `definir` compares the wishes with what is stored and has `archiver_en_attente`
 * clear a type before it is hidden, all in one block. The count shown beforehand and the archiving
 * share one condition, so they look at the same documents.
 */
#include "services/documents/types_visibles.h"

#include "db/lecture_entiere.h"
#include "db/query_builder.h"
#include "services/documents/documents_service.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/restes.h"
#include "services/droits/acte.h"
#include "services/societe/modules_optionnels.h"
#include "utils/journal.h"

namespace types_visibles {

/// Drafts and orders under way: they hold goods, and nothing was sold or bought by them.
static constexpr const char* EN_ATTENTE =
    "type_document = ? AND archive = 0 AND deleted = 0 AND ((impact_stock = 1 AND statut = 'BROUILLON')"
    " OR (impact_stock_reserve_ou_commande = 1 AND statut NOT IN ('ANNULE', 'TRANSFORME', 'LIVRE')))";

std::vector<types_documents::TypeDocument> offerts(DatabaseWorker& db) {
    if (!modules_optionnels::facturation_ouverte(db)) return {};
    auto types = types_documents::tous(db);
    std::erase_if(types, [](const auto& type) { return !type.est_visible; });
    return types;
}

std::int64_t documents_en_attente(DatabaseWorker& db, std::string_view code) {
    return db.table("entetes_documents").where_raw(EN_ATTENTE, {code}).count();
}

std::int64_t archiver_en_attente(DatabaseWorker& db, std::string_view code) {
    const lecture_entiere::Permise permise;  // those under way
    return db.bloc([&] {
        // Read in full before the loop, whose updates take documents out of this very condition.
        const auto pieces = db.table("entetes_documents").where_raw(EN_ATTENTE, {code}).order_by("id").get();
        std::int64_t archivees = 0;
        for (const Row& piece : pieces) {
            // Such a document is neither archived nor counted, so the result may be below
            // `documents_en_attente`.
            if (documents_service::garder_ce_qui_est_passe(db, piece)) continue;
            // Asked before anything changes; `suivre` needs them once the document is archived, to
            // reckon again what is left of them.
            const auto origines = restes::origines(db, piece["numero"]);
            ecriture_documents::liberer_stock(db, piece);
            db.update("entetes_documents", {{"archive", 1}}, "id = ?", {piece["id"]});
            restes::suivre(db, origines, piece["numero"].vue());
            ++archivees;
        }
        return archivees;
    });
}

void definir(DatabaseWorker& db, const std::map<std::string, bool>& types) {
    const Acte acte = Acte::d_administrateur();
    const auto archives = db.bloc([&] {
        std::int64_t n = 0;
        for (const auto& type : types_documents::tous(db)) {
            const auto voulu = types.find(type.code);
            // Types that are not named, or already are as wished, stay untouched.
            if (voulu == types.end() || voulu->second == type.est_visible) continue;
            // Only hiding archives; showing the type again brings nothing back.
            if (!voulu->second) n += archiver_en_attente(db, type.code);
            db.update("types_documents", {{"est_visible", voulu->second}}, "code = ?", {type.code});
        }
        return n;
    });
    // Stands behind the block, so a change that throws is not logged.
    action("Types de documents visibles changés, %s pièce(s) archivée(s)", {archives});
}

}  // namespace types_visibles

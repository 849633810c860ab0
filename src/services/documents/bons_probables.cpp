/*
 * Matches an order with the notes that one party received without naming any order, by comparing
 * goods article by article. `chercher` turns the order and each candidate note into quantities,
 * keeps the notes that fit, then looks for a set that uses the order up. If there is none, it
 * takes the notes one after another as long as they still fit, and `entiers` stays false.
 * `rattacher` is the writing half: it makes the chosen notes name the order.
 */
#include "services/documents/bons_probables.h"

#include "db/query_builder.h"
#include "services/documents/articles_composes_service.h"
#include "services/documents/documents_service.h"
#include "services/documents/regles_documents.h"
#include "utils/langues.h"

#include <algorithm>
#include <map>
#include <span>

namespace bons_probables {

namespace {

constexpr double INFIME = 1e-6;
constexpr std::size_t ESSAYES = 12;  // all their unions are tried

using Marchandises = std::map<std::string, double>;  // by article, in its own unit

struct Bon {
    std::string numero;
    Marchandises marchandises;
};

Marchandises marchandises(DatabaseWorker& db, const Value& numero) {
    const auto lignes = db.table("lignes_documents").where("document_numero", "=", numero).order_by("numero_ligne, id").get();
    Marchandises quantites;
    for (const auto& [article, quantite] : articles_composes_service::besoins_sortie(db, lignes)) quantites[article] = quantite;
    return quantites;
}

// An empty map counts as used up, so an order without goods is covered by no note at all;
// `chercher` has to look at the list of numbers before it calls that a match.
bool epuisees(const Marchandises& reste) {
    return std::ranges::all_of(reste, [](const auto& m) { return m.second <= INFIME; });
}

// A note fits whole or not at all: with 10 of A left, 6 of A fits, but 6 of A with 1 of B does
// not.
bool tient(const Bon& bon, const Marchandises& reste) {
    return !bon.marchandises.empty() && std::ranges::all_of(bon.marchandises, [&](const auto& m) {
        const auto voulue = reste.find(m.first);
        return voulue != reste.end() && m.second <= voulue->second + INFIME;
    });
}

Marchandises sans(Marchandises reste, const Bon& bon) {
    for (const auto& [article, quantite] : bon.marchandises) reste[article] -= quantite;
    return reste;
}

/// Whether some of the notes hold together all that is left: `pris` then has them too.
bool couvrir(const Marchandises& reste, std::span<const Bon> bons, std::vector<std::string>& pris) {
    if (epuisees(reste)) return true;
    if (bons.empty()) return false;
    const Bon& bon = bons.front();
    if (tient(bon, reste)) {
        pris.push_back(bon.numero);
        if (couvrir(sans(reste, bon), bons.subspan(1), pris)) return true;
        pris.pop_back();
    }
    // The note is tried both ways, because taking the first that fits can block the answer: with
    // 10 left and notes of 6, 5 and 5, the 6 leaves 4 that nothing fills, while leaving it out
    // finds 5 + 5.
    return couvrir(reste, bons.subspan(1), pris);
}

}  // namespace

Bons chercher(DatabaseWorker& db, const Row& commande) {
    if (!commande.vrai("impact_stock_reserve_ou_commande") ||
        !documents_service::bougees_par(db, commande["numero"].vue()).empty())
        return {};
    Marchandises reste = marchandises(db, commande["numero"]);
    std::vector<Bon> bons;
    for (const Row& row :
         db.fetch_all("SELECT numero FROM entetes_documents WHERE tiers_type = ? AND tiers_id = ? AND type_document"
                      " IN ('BON_LIVRAISON_CLI', 'BON_RECEPTION') AND date_document >= ? AND impact_stock = 1 AND"
                      " COALESCE(document_origine_numero, '') = '' AND statut NOT IN ('BROUILLON', 'ANNULE')"
                      " AND deleted = 0 ORDER BY id",
                      {commande["tiers_type"], commande["tiers_id"], commande["date_document"]})) {
        if (Bon bon{row.texte("numero"), marchandises(db, row["numero"])}; tient(bon, reste)) bons.push_back(std::move(bon));
        // Each note more can double the search in `couvrir`; 12 of them make at most 4096 unions.
        if (bons.size() == ESSAYES) break;
    }

    Bons probables;
    if (couvrir(reste, bons, probables.numeros)) return {probables.numeros, !probables.numeros.empty()};
    for (const Bon& bon : bons)
        if (tient(bon, reste)) {
            probables.numeros.push_back(bon.numero);
            reste = sans(std::move(reste), bon);
        }
    return probables;
}

void rattacher(DatabaseWorker& db, const std::vector<std::string>& bons, std::string_view commande) {
    const Acte acte = regles_documents::exiger_droit("CREATE", tr("Vous n'avez pas le droit de créer cette pièce."));
    db.bloc([&] {
        for (const std::string& bon : bons)
            db.update("entetes_documents",
                      {{"document_origine_numero", commande}, {"date_modification", db.maintenant_serveur()}},
                      "numero = ? AND COALESCE(document_origine_numero, '') = ''", {bon});
    });
}

}  // namespace bons_probables

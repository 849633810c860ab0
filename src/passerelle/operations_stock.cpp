// The stock as a phone sees and moves it by hand.

#include "passerelle/operations_stock.h"
#include "db/marques.h"

#include "base/textes.h"
#include "passerelle/arguments.h"
#include "passerelle/operations.h"
#include "passerelle/tranche.h"
#include "services/documents/documents_comptes.h"
#include "services/stock/mouvements_service.h"
#include "utils/langues.h"

namespace {

using arguments::refus_ligne;
using arguments::texte;
using documents_comptes::Condition;
using mouvements_service::Genre;

// A request once checked: one depot and one reason for all its lines. prix stays empty when none
// was given, which is not the same as a price of 0.
struct Demande {
    std::string depot;
    mouvements_service::Precisions precisions;
    struct Ligne {
        std::string article;
        double quantite = 0;
        std::optional<double> prix;
    };
    std::vector<Ligne> lignes;
};

/// What is refused of a line says which.
template <typename Fonction>
void de_la_ligne(std::size_t rang, const char* champ, Fonction&& tester) {
    // Only business errors are given the line and field; other exceptions pass through unchanged.
    try {
        tester();
    } catch (const ErreurMetier& e) {
        throw refus_ligne(rang, champ, e.what());
    }
}

// Works in two passes: each line is first read and checked by itself, then the whole is tested
// against the stock. The first refusal throws, and the callers create movements only after this
// returns.
Demande lire(DatabaseWorker& db, const Json& args, Genre genre) {
    Demande d{.depot = texte(args, "depot_code", {.requis = true}),
              .precisions = {.jour = arguments::jour(args, "jour"), .motif = texte(args, "motif", {.max = 200})}};
    if (!db.fetch_one("SELECT id FROM depots WHERE code = ?", {d.depot}))
        throw ErreurMetier::saisie(tr("Dépôt {code} introuvable.", {{"code", d.depot}}), "depot_code", "inconnu");
    if (genre == Genre::SORTIE && d.precisions.motif.empty())
        throw ErreurMetier::saisie(tr("Indiquez le motif de la sortie."), "motif", "requis");
    for (const Json& ligne : arguments::liste(args, "lignes", true)) {
        // The count of lines already kept is also this line's index, from 0, because each line is
        // either added or refused with a throw; skipping one would shift the ranks reported after
        // it.
        const std::size_t rang = d.lignes.size();
        if (!ligne.is_object()) throw refus_ligne(rang, "article", tr("Ligne illisible."));
        // A missing code gives an empty text, which is then looked up like any other.
        const std::string code = texte(ligne, "article_code");
        const auto article = db.fetch_one("SELECT designation, gere_lots FROM articles WHERE code = ?", {code});
        if (!article) throw refus_ligne(rang, "article", tr("Article introuvable."));
        if (article->vrai("gere_lots"))
            throw refus_ligne(rang, "article",
                              tr("« {designation} » est suivi par lot : son stock se gère dans Vernalis sur l'ordinateur.",
                                 {{"designation", article->texte("designation")}}));
        Demande::Ligne lue{.article = code};
        de_la_ligne(rang, "quantite", [&] { lue.quantite = arguments::quantite(ligne); });
        if (lue.quantite <= 0) throw refus_ligne(rang, "quantite", tr("La quantité doit être supérieure à zéro."));
        // A price is read for entries alone; one sent with an exit is ignored.
        if (genre == Genre::ENTREE) {
            de_la_ligne(rang, "prix", [&] { lue.prix = arguments::nombre(ligne, "prix_achat_ht"); });
            // A missing price passes, as does 0.
            if (lue.prix.value_or(0) < 0) throw refus_ligne(rang, "prix", tr("Un prix ne peut pas être négatif."));
        }
        d.lignes.push_back(std::move(lue));
    }
    // Adds up what the lines ask of each article, since two lines may each fit the stock but not
    // together. With 10 in the depot and lines of 6 and 5, the first is tested for 6 and the
    // second for 11, so the second is refused.
    Besoins besoins;
    for (std::size_t rang = 0; rang < d.lignes.size(); ++rang) {
        const auto& [article, quantite, prix] = d.lignes[rang];
        de_la_ligne(rang, "article", [&] { mouvements_service::exiger(db, genre, article, d.depot); });
        if (genre == Genre::ENTREE) continue;
        // Must come before the control, which tests the running total with this line included.
        besoins.ajouter(article, quantite);
        de_la_ligne(rang, "quantite",
                    [&] { mouvements_service::controle_dans_le_depot(db, article, d.depot, besoins[article]); });
    }
    return d;
}

Json sortir(DatabaseWorker& db, const Contexte&, const Json& args) {
    const Demande d = lire(db, args, Genre::SORTIE);
    std::vector<mouvements_service::Sortie> sorties;
    // The exits are gathered and created in one call, which gives back the numbers for the whole
    // request.
    for (const auto& l : d.lignes) sorties.push_back({.article_code = l.article, .depot_code = d.depot, .quantite = l.quantite});
    return {{"numeros", mouvements_service::creer_sorties(db, sorties, d.precisions)}};
}

/// One of these columns names a depot that he may see.
Condition dans_ses_depots(DatabaseWorker& db, std::initializer_list<const char*> colonnes) {
    Condition c;
    // No list means no restriction, and the empty condition is returned; an empty list means that
    // no depot may be seen. The two must not be confused.
    const auto siens = depots_autorises(db);
    if (!siens) return c;
    std::string ou;
    Params valeurs;
    // The values are repeated for each column, in step with the placeholders: two depots and two
    // columns give four values.
    for (const char* colonne : colonnes) {
        ou += (ou.empty() ? "" : " OR ") + std::string(colonne) + " IN (" + marques(siens->size()) + ")";
        valeurs.insert(valeurs.end(), siens->begin(), siens->end());
    }
    // An empty list becomes a condition that is never true, as IN () is not valid in every SQL
    // engine. The parentheses keep the OR together when another condition is added with AND.
    return siens->empty() ? c.et("1 = 0") : c.et("(" + ou + ")", valeurs);
}

Json etat(DatabaseWorker& db, const Contexte&, const Json& args) {
    Params articles;
    for (const Json& code : arguments::liste(args, "articles")) articles.push_back(arguments::valeur(code, "articles").texte());
    const Condition visibles = dans_ses_depots(db, {"depot_code"});
    Tranche tranche(db);
    // Without articles, the stock of all the visible depots is sent; the depot condition applies
    // in both branches.
    if (articles.empty())
        tranche.lignes("stocks", visibles.sql, visibles.valeurs);
    else
        tranche.dans("stocks", "article_code", articles, visibles.sql, visibles.valeurs);
    return tranche.json();
}

Json mouvements(DatabaseWorker& db, const Contexte&, const Json& args) {
    // Either end is enough, so a transfer shows to whoever may see its source or its destination.
    Condition voulus = dans_ses_depots(db, {"depot_source_code", "depot_destination_code"});
    if (const std::string article = texte(args, "article_code"); !article.empty()) voulus.et("article_code = ?", {article});
    Tranche tranche(db);
    // The id settles the order of movements with the same date, so that the cut at the asked depth
    // falls in the same place each time.
    tranche.lignes("mouvements_stock", voulus.sql, voulus.valeurs, "date_mouvement DESC, id DESC", arguments::profondeur(args));
    return tranche.json();
}

const Operation::AuChoix MOUVOIR = {{"mouvements_stock", "CREATE"}};

}  // namespace

Json operations::entrer_en_stock(DatabaseWorker& db, const Contexte&, const Json& args) {
    const Demande d = lire(db, args, Genre::ENTREE);
    std::vector<mouvements_service::Entree> entrees;
    // The price is handed on as an optional, so an entry without one stays distinct from an entry
    // at 0.
    for (const auto& l : d.lignes)
        entrees.push_back({.article_code = l.article, .depot_code = d.depot, .quantite = l.quantite, .prix_unitaire = l.prix});
    return {{"numeros", mouvements_service::creer_entrees(db, entrees, d.precisions, true)}};
}

// Moving stock asks for the STOCK module as well as the right; the two readings ask for rights
// alone.
const std::vector<Operation> operations::STOCKS = {
    {"stock.entrer", entrer_en_stock, Operation::ECRIT, {MOUVOIR}, {Module::STOCK}},
    {"stock.sortir", sortir, Operation::ECRIT, {MOUVOIR}, {Module::STOCK}},
    {"stock.etat", etat, Operation::LIT, {{{"articles", "LIST"}, {"mouvements_stock", "LIST"}}}},
    {"stock.mouvements", mouvements, Operation::LIT, {{{"mouvements_stock", "LIST"}}}},
};

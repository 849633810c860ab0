/*
 * Finds the stocked articles whose projected stock has come down to their minimum, works out how
 * much of each to buy and from whom, and turns requests into one purchase order a supplier. The
 * reading side stores nothing; the ordering side takes plain requests and reads article, supplier
 * and price again, so it doesn't depend on an earlier proposal. Both sides share the same article
 * columns, supplier search and price computation, which keeps a proposal and its order in step.
 * Quantities travel in base units and are converted to the purchase unit when a line or an amount
 * is made.
 */
#include "services/documents/reapprovisionnement.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "services/articles/articles_abonnement.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/prix_document.h"
#include "services/droits/acte.h"
#include "services/societe/modules_optionnels.h"
#include "services/societe/numerotation.h"
#include "services/stock/depots.h"
#include "services/stock/mouvements_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace reapprovisionnement {

namespace {

// Serves for the numbering, the default status and the type of the new documents; the purchase
// history query below spells the same code out in its SQL, so both change together.
constexpr const char* COMMANDE = "BON_COMMANDE_FOU";

// The module check comes before the permission, so a user without either reads about the closed
// module. Callers pass the refusal untranslated, marked by `a_traduire`, and it is translated
// here.
Acte exiger(DatabaseWorker& db, Ressource table, Permission permission, const char* refus) {
    if (auto motif = motif_ferme(db); !motif.empty()) throw ErreurMetier::module_ferme(motif);
    return Acte(table, permission, tr(refus));
}

// 30 pieces with a coefficient of 12 give 2.5. The divisor must not be zero, which `coefficient`
// below sees to for values read from an article.
double en_unite_achat(double quantite, double coefficient) {
    return arrondi(quantite / coefficient, 6);
}

/// Reads an article's columns, `a` in the query, with the content of its purchase packaging: its own terms come first, those
/// for purchases alone before those for both sides.
const std::string COLONNES = [] {
    // MAX makes the subquery yield one value even without a matching row, then NULL; NULLIF turns
    // a content of 0 into NULL as well, so that COALESCE goes on to the next source. `usage` is
    // pasted into the SQL, so it must stay a literal of this file.
    const auto propre = [](const char* usage) {
        return std::string(
                   "NULLIF((SELECT MAX(c.quantite_contenu) FROM conditionnements_articles c WHERE c.article_code = a.code AND"
                   " c.conditionnement_code = a.conditionnement_achat_defaut AND c.est_actif = 1 AND c.type_usage = '") +
               usage + "'), 0)";
    };
    // The content is 1 for an article without a default packaging. Otherwise the article's own
    // ACHAT terms are tried, then its TOUS terms, then the general packaging, then 1.
    return "a.code, a.designation, a.reference_fournisseur, a.stock_mini, a.stock_maxi, a.prix_achat_ht,"
           " a.fournisseur_principal_code, a.coefficient_conversion, CASE WHEN a.conditionnement_achat_defaut IS NULL THEN 1"
           " ELSE COALESCE(" +
           propre("ACHAT") + ", " + propre("TOUS") +
           ", (SELECT g.quantite_contenu FROM conditionnements g WHERE g.code = a.conditionnement_achat_defaut), 1) END AS "
           "contenu,"
           " a.unite_achat_code";
}();

// Zero or less counts as 1: the article is then bought in its base unit, and the divisions by this
// value stay defined.
double coefficient(const Row& article) {
    const double coefficient = article.reel("coefficient_conversion");
    return coefficient > 0 ? coefficient : 1;
}

/// Finds who sells an article: its main supplier, else the last one it was bought from.
class Fournisseurs {
public:
    // Inactive and blocked suppliers are loaded too, so that `trouver` can tell a supplier that
    // may not be used from a code that doesn't exist.
    explicit Fournisseurs(DatabaseWorker& db) : db_(db) {
        for (const Row& f : db.fetch_all("SELECT id, code, raison_sociale, est_actif, est_bloque FROM fournisseurs")) {
            const bool utilisable = f.vrai("est_actif") && !f.vrai("est_bloque");
            const auto id = f.entier("id");
            par_code_[f.texte("code")] = id;
            connus_[id] = {f.texte("raison_sociale"), utilisable};
        }
    }
    /// Those of these articles that have no usable main supplier are looked up together.
    void preparer(const std::vector<Row>& articles) {
        std::vector<std::string> codes;
        for (const Row& a : articles)
            if (!utilisable(principal(a))) codes.push_back(a.texte("code"));
        // Needed before the query: an empty list would leave `condition` empty, which below means
        // reading the purchases of all articles.
        if (codes.empty()) return;
        // The lines of a few articles are found by their index, and SQLite begins with the table that CROSS JOIN has before it;
        // for many, all purchases are read once.
        constexpr std::size_t QUELQUES = 200;
        std::string condition;
        Params valeurs;
        if (codes.size() <= QUELQUES)
            for (const auto& code : codes) {
                // The first code opens the parenthesis and the others add to it: two codes give
                // "IN (?, ?", closed when the query is put together. `valeurs` grows in the same
                // order as the marks.
                condition += condition.empty() ? " AND l.article_code IN (?" : ", ?";
                valeurs.emplace_back(code);
            }
        db_.parcourir(std::string("SELECT l.article_code, e.tiers_id FROM lignes_documents l") +
                          (condition.empty() ? "," : " CROSS JOIN") +
                          " entetes_documents e WHERE e.numero = l.document_numero AND e.type_document IN ('FACTURE_ACHAT', "
                          "'BON_RECEPTION',"
                          " 'BON_COMMANDE_FOU') AND e.tiers_type = 'FOURNISSEUR' AND e.statut <> 'ANNULE' AND e.deleted = 0 AND "
                          "l.deleted = 0"
                          " AND l.article_code IS NOT NULL" +
                          condition + (condition.empty() ? "" : ")") + " ORDER BY e.date_document, e.id",
                      valeurs, [this](const Row& achat) {
                          // Rows come from the oldest document to the newest, the id deciding
                          // within a day, so each one overwrites the former and the latest
                          // purchase remains. An earlier seller isn't kept, even if the latest
                          // turns out to be unusable.
                          derniers_[achat.texte("article_code")] = achat.entier("tiers_id");
                          return true;
                      });
    }
    // `preparer` must have seen the article first: without it an article lacking a usable main
    // supplier would be reported as never bought. A result with id 0 carries the reason instead of
    // a name.
    Fournisseur trouver(const Row& article) const {
        const auto fiche = principal(article);
        if (utilisable(fiche)) return nommer(fiche, Fournisseur::FICHE);
        const auto dernier = derniers_.find(article.texte("code"));
        const auto vendeur = dernier == derniers_.end() ? 0 : dernier->second;
        if (utilisable(vendeur)) return nommer(vendeur, Fournisseur::DERNIER_ACHAT);
        const std::string code(rogner(article.texte("fournisseur_principal_code")));
        // A supplier that is known but unusable is named as the reason first, be it the main one
        // or the last seller; then a code that matches nobody; then the lack of both. A blocked
        // last seller thus hides an unknown main code.
        return {.motif = fiche || vendeur ? tr("fournisseur inactif ou bloqué")
                         : !code.empty()  ? tr("fournisseur « {code} » introuvable", {{"code", code}})
                                          : tr("aucun fournisseur principal, jamais acheté")};
    }
    // Also false for 0, which stands for no supplier here.
    bool utilisable(std::int64_t id) const {
        const auto f = connus_.find(id);
        return f != connus_.end() && f->second.utilisable;
    }
    // `at` throws on an unknown id, so call this only after `utilisable` has accepted it.
    Fournisseur nommer(std::int64_t id, Fournisseur::Origine origine) const {
        return {.id = id, .nom = connus_.at(id).nom, .origine = origine};
    }

private:
    // Gives 0 both for an empty code and for one that no supplier has; `trouver` tells them apart
    // by the code itself.
    std::int64_t principal(const Row& article) const {
        const auto f = par_code_.find(std::string(rogner(article.texte("fournisseur_principal_code"))));
        return f == par_code_.end() ? 0 : f->second;
    }

    struct Connu {
        std::string nom;
        bool utilisable;
    };
    DatabaseWorker& db_;
    // By supplier code, and by article code; both lead to a supplier id.
    std::unordered_map<std::string, std::int64_t> par_code_, derniers_;
    std::unordered_map<std::int64_t, Connu> connus_;
};

/// Of the unit that it is bought in.
double prix_achat(DatabaseWorker& db, const Row& article) {
    // The price is found for one base unit and scaled up: 0.25 a piece with a coefficient of 12
    // makes 3 a carton.
    const double de_base = mouvements_service::prix_achat(db, article["code"].vue(), article.reel("prix_achat_ht"));
    return arrondi(de_base * coefficient(article), 6);
}

}  // namespace

double Proposition::quantite_achat() const {
    return en_unite_achat(quantite, coefficient);
}

double Proposition::montant_ht() const {
    // Only the product is rounded to two decimals; the unit price keeps its six. 24 pieces by 12
    // are 2 units, which at 3 make 6.
    return arrondi(quantite_achat() * prix_achat_ht, 2);
}

std::string motif_ferme(DatabaseWorker& db) {
    if (!modules_optionnels::stock_ouvert(db)) return tr("Le module Gestion de stock n'est pas ouvert.");
    if (!modules_optionnels::facturation_ouverte(db))
        return tr("Le module Facturation n'est pas ouvert : il porte les bons de commande.");
    return {};
}

double arrondi_conditionnement(double quantite, double contenu) {
    // Also keeps a content of zero away from the division. With a content of 1 or less, a
    // fractional quantity stays as it is.
    if (contenu <= 1 || quantite <= 0) return quantite;
    // 25 in packs of 12 is 2.083, hence 3 packs or 36. Rounding to nine decimals before `ceil`
    // keeps a floating-point residue, such as 2.00000000001, from adding a whole pack.
    return std::ceil(arrondi(quantite / contenu, 9)) * contenu;
}

std::vector<Proposition> propositions(DatabaseWorker& db) {
    std::ignore = exiger(db, "articles", "LIST", a_traduire("Vous n'avez pas le droit de consulter les articles."));
    // Unsellable lots are deducted only where lots are managed, and articles without a stock row
    // count as zero. With 10 in stock, 4 of them unsellable, 5 on order and 3 reserved, 8 remain,
    // which a minimum of 8 still lists. The last condition repeats the sum of
    // `Proposition::projete`: change both together.
    const auto articles = db.fetch_all(
        "SELECT " + COLONNES +
        // SQLite takes these sums as they come, article by article; joined to the articles, it would write them down first.
        ", s.reel - COALESCE(i.quantite, 0) AS reel, s.commande, s.reserve FROM (SELECT x.id,"
        " COALESCE(SUM(y.quantite_reelle), 0) AS reel, COALESCE(SUM(y.quantite_commandee), 0) AS commande,"
        " COALESCE(SUM(y.quantite_reservee), 0) AS reserve FROM articles x LEFT JOIN stocks y ON y.article_code = x.code"
        " GROUP BY x.id) s CROSS JOIN articles a"
        " LEFT JOIN (SELECT article_code, SUM(quantite) AS quantite FROM view_lots_invendables GROUP BY article_code) i"
        " ON i.article_code = a.code AND a.gere_lots = 1"
        " WHERE a.id = s.id AND a.stock_mini > 0 AND a.est_actif = 1 AND a.est_achete = 1 AND a.suivi_stock = 1"
        " AND a.type_article IN ('BIEN', 'MATIERE', 'CONSOMMABLE') AND " +
        articles_model::hors_abonnement("a") + " AND s.reel - COALESCE(i.quantite, 0) + s.commande - s.reserve <= a.stock_mini");
    Fournisseurs fournisseurs(db);
    // One call for the whole list, so the purchase history is read at most once rather than once
    // an article.
    fournisseurs.preparer(articles);
    std::unordered_map<std::string, std::string> unites;
    for (const Row& u : db.fetch_all("SELECT code, libelle FROM unites_mesure")) unites[u.texte("code")] = u.texte("libelle");
    std::vector<Proposition> propositions;
    propositions.reserve(articles.size());
    for (const Row& a : articles) {
        Proposition p = {.article_code = a.texte("code"),
                         .designation = a.texte("designation"),
                         .unite_achat = unites[a.texte("unite_achat_code")],
                         .coefficient = coefficient(a),
                         .stock_reel = a.reel("reel"),
                         .commande = a.reel("commande"),
                         .reserve = a.reel("reserve"),
                         .stock_mini = a.reel("stock_mini"),
                         .stock_maxi = a.reel("stock_maxi"),
                         .prix_achat_ht = prix_achat(db, a)};
        // The target is the maximum, or the minimum when no maximum lies above it. With 8
        // projected and a maximum of 30, 22 are needed; packs of 5 make that 25, and a purchase
        // unit of 12 then makes it 36.
        const double besoin = arrondi((p.sans_maximum() ? p.stock_mini : p.stock_maxi) - p.projete(), 6);
        // Happens to an article that stands exactly at its minimum and has no maximum above it:
        // the query lists it, but nothing is needed.
        if (besoin <= 0) continue;
        // Nobody sells half a carton: orders are in the purchase unit.
        p.quantite = arrondi_conditionnement(arrondi_conditionnement(besoin, a.reel("contenu")), coefficient(a));
        p.fournisseur = fournisseurs.trouver(a);
        propositions.push_back(std::move(p));
    }
    std::ranges::sort(propositions, [](const Proposition& a, const Proposition& b) {
        // Sorted by the share of the minimum that is left: 2 of 10 comes before 5 of 20. The query
        // keeps only minimums above zero, so the division is defined; the code settles ties and
        // makes the order repeatable.
        const double x = a.projete() / a.stock_mini, y = b.projete() / b.stock_mini;
        return x != y ? x < y : a.article_code < b.article_code;
    });
    return propositions;
}

std::vector<modeles::Choix> fournisseurs(DatabaseWorker& db) {
    // The same conditions as `Fournisseurs::utilisable`, so that a supplier offered here is
    // accepted in a request unless it changes meanwhile.
    return modeles::choix_parmi(db, FOURNISSEURS, "est_actif = 1 AND est_bloque = 0", "id");
}

namespace {

/// An article once, whatever the number of its requests, in the order of the first.
std::vector<Demande> sans_doublons(const std::vector<Demande>& demandes) {
    std::vector<Demande> uniques;
    for (const Demande& d : demandes) {
        // Written as a negation so that NaN, for which comparisons are false, is refused along
        // with zero, negative and infinite quantities.
        if (!(d.quantite > 0 && std::isfinite(d.quantite)))
            throw ErreurMetier::saisie(tr("La quantité de « {code} » doit être supérieure à zéro.", {{"code", d.article_code}}));
        const auto connue = std::ranges::find(uniques, d.article_code, &Demande::article_code);
        if (connue == uniques.end()) {
            uniques.push_back(d);
            continue;
        }
        connue->quantite += d.quantite;
        // The last supplier named wins, and a request without one leaves the former choice: 5
        // without supplier, then 7 from supplier 3, become 12 from supplier 3.
        if (d.fournisseur_id) connue->fournisseur_id = d.fournisseur_id;
    }
    return uniques;
}

/// An order in the making.
struct Groupe {
    Row fournisseur;
    // Empty until `creer_commandes` has seen all groups succeed.
    std::string numero;
    std::vector<LigneDocument> lignes;
};

/// One order a supplier: that of the request, else the one from whom the article is bought.
std::vector<Groupe> par_fournisseur(DatabaseWorker& db, const std::vector<Demande>& demandes, const std::string& depot_code) {
    std::vector<Groupe> groupes;
    Fournisseurs fournisseurs(db);
    PrixDocument prix(db, Sens::ACHAT, {}, aujourdhui());
    for (const Demande& d : sans_doublons(demandes)) {
        const auto article = db.fetch_one("SELECT " + COLONNES + " FROM articles a WHERE a.code = ?", {d.article_code});
        if (!article) throw ErreurMetier::introuvable(tr("Article {code} introuvable.", {{"code", d.article_code}}));
        // `propositions` leaves these articles out by its query, but a request may name any
        // article, so it is checked again.
        articles_abonnement::exiger_hors_abonnement(db, d.article_code);
        if (!d.fournisseur_id) fournisseurs.preparer({*article});
        // A supplier that was chosen but can't be used gives 0 and is refused below; it isn't
        // silently replaced by the usual one.
        const auto id = !d.fournisseur_id                           ? fournisseurs.trouver(*article).id
                        : fournisseurs.utilisable(d.fournisseur_id) ? d.fournisseur_id
                                                                    : 0;
        if (!id)
            throw ErreurMetier(
                tr("« {code} » n'a pas de fournisseur utilisable : choisissez-en un.", {{"code", d.article_code}}));
        // Looked up afresh for each request, since an insertion may move the groups and invalidate
        // earlier iterators.
        auto groupe = std::ranges::find(groupes, id, [](const Groupe& g) { return g.fournisseur.entier("id"); });
        if (groupe == groupes.end())
            groupe = groupes.insert(groupes.end(), Groupe{.fournisseur = modeles::par_cle(db, FOURNISSEURS, id)->valeurs()});
        LigneDocument ligne;
        // Numbering starts at 1 in each order.
        ligne.numero_ligne = static_cast<int>(groupe->lignes.size()) + 1;
        ligne.article_code = d.article_code;
        ligne.reference = article->texte("reference_fournisseur");
        ligne.designation = article->texte("designation");
        ligne.depot_code = depot_code;
        ligne.coefficient_stock = coefficient(*article);
        // Converted but not rounded up to whole units: that is done in `propositions`, and here
        // the requested quantity is kept. 36 with a coefficient of 12 is ordered as 3.
        ligne.quantite = en_unite_achat(d.quantite, ligne.coefficient_stock);
        ligne.pu_ht = prix_achat(db, *article);
        prix.taxer(ligne);
        groupe->lignes.push_back(std::move(ligne));
    }
    return groupes;
}

}  // namespace

std::vector<Commande> creer_commandes(DatabaseWorker& db, const std::vector<Demande>& demandes, const std::string& depot_code) {
    const Acte acte =
        exiger(db, "entetes_documents", "CREATE", a_traduire("Vous n'avez pas le droit de créer un bon de commande."));
    // The depot is compared with those offered for purchases, so an unknown code is refused before
    // anything is prepared.
    if (std::ranges::none_of(depots::proposes(db, "ACHAT"), [&](const auto& d) { return d.valeur.texte() == depot_code; }))
        throw ErreurMetier::saisie(tr("Choisissez le dépôt de réception."));
    if (demandes.empty()) throw ErreurMetier::saisie(tr("Cochez au moins un article à commander."));

    // Comes before the numbering: an unknown article or a missing supplier throws here, while no
    // number has been taken yet.
    std::vector<Groupe> groupes = par_fournisseur(db, demandes, depot_code);
    // Taken outside the block below, so that running it again uses the same numbers.
    for (Groupe& g : groupes) g.numero = numerotation::suivant(db, COMMANDE);

    const Value statut = db.fetch_scalar("SELECT statut_defaut FROM types_documents WHERE code = ?", {COMMANDE});
    std::vector<Commande> commandes;
    std::vector<std::string> numeros;
    db.bloc_repris([&] {
        // The block may run more than once; without this, results of an abandoned run would be
        // reported twice.
        commandes.clear(), numeros.clear();
        for (const Groupe& g : groupes) {
            DocumentEnCours commande(db, DocumentEnCours::Type(COMMANDE));
            commande.numeroter(g.numero);
            commande.mettre({{"statut", statut.est_vide() ? Value("SAISI") : statut},
                             {"date_document", aujourdhui()},
                             {"tiers_id", g.fournisseur["id"]},
                             {"tiers_nom", g.fournisseur["raison_sociale"]},
                             {"depot_code", depot_code},
                             {"objet", tr("Réapprovisionnement")}});
            for (const LigneDocument& ligne : g.lignes) commande.poser(ligne);
            commande.enregistrer();
            // Computed from the same lines that were put on the document, for the summary given to
            // the caller.
            const TotauxDocument t = totaux(g.lignes);
            commandes.push_back({g.numero, g.fournisseur.texte("raison_sociale"), g.lignes.size(), t.total_net_ht, t.total_ttc});
            numeros.push_back(g.numero);
        }
    });
    // Reached only once the block has gone through, so a failure that throws leaves no entry about
    // orders created.
    action("Réapprovisionnement : %s bon(s) de commande créé(s) (%s)", {commandes.size(), joindre(numeros, ", ")});
    return commandes;
}

}  // namespace reapprovisionnement

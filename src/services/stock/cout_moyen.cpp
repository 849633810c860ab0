#include "services/stock/cout_moyen.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/marques.h"
#include "services/stock/lots_service.h"
#include "services/stock/mouvements_service.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <map>
#include <thread>

namespace cout_moyen {

namespace {

constexpr double INFIME = 1e-6;

bool egaux(double a, double b) {
    return std::abs(a - b) <= INFIME;
}

/// What a depot has of the article, at one moment.
struct Etat {
    double quantite = 0, cout = 0;

    /// Goods come in at this cost: the same average as triggers compute.
    void entrer(double entree, double a) {
        const double present = std::max(quantite, 0.0), valeur = present * cout + entree * a;
        if (quantite + entree > 0 && valeur >= 0) cout = arrondi(valeur / (present + entree), 4);
        quantite = arrondi(quantite + entree, 6);
    }
};

struct Mouvement {
    std::int64_t id = 0;
    std::string source, destination, type;
    bool de_piece = false, fixe_quantite = false, fixe_cout = false;  // the last two of a count
    double base = 0;                                                  // in units of the stock
    double quantite = 0, prix = 0, cout_avant = 0, cout_apres = 0, stock_avant = 0, stock_apres = 0;

    bool est_comptage() const { return type == "INVENTAIRE"; }
    const std::string& depot() const { return source.empty() ? destination : source; }
    double effet(const std::string& depot_code) const {
        if (est_comptage()) return depot() == depot_code ? stock_apres - stock_avant : 0;
        return (destination == depot_code ? base : 0) - (source == depot_code ? base : 0);
    }
    /// Its price is the average cost of its moment. Purchases and invoices have one of their own.
    bool au_cout_moyen() const {
        static constexpr std::string_view PRIX_PROPRE[] = {"FACTURE_ACHAT", "BON_RECEPTION", "MVT_ENTREE", "ACHAT",
                                                           "AUTRE_ENTREE",  "FACTURE_VENTE", "VENTE",      "BON_LIVRAISON_CLI"};
        return !std::ranges::count(PRIX_PROPRE, type) &&
               (std::abs(prix * quantite - cout_avant * base) < 0.01 || (cout_avant == 0 && (de_piece || source.empty())));
    }
};

constexpr const char* COLONNES =
    "SELECT id, depot_source_code, depot_destination_code, type_mouvement, quantite, prix_unitaire_ht, prix_moyen_avant,"
    " prix_moyen_apres, stock_avant, stock_apres, document_numero, fixe FROM mouvements_stock WHERE article_code = ? AND id ";

Mouvement lire(const Row& m) {
    const auto fixe = m["fixe"].vue();
    const bool stock = !egaux(m.reel("stock_avant"), m.reel("stock_apres"));
    const bool cout = !egaux(m.reel("prix_moyen_avant"), m.reel("prix_moyen_apres"));
    return {.id = m.entier("id"),
            .source = m.texte("depot_source_code"),
            .destination = m.texte("depot_destination_code"),
            .type = m.texte("type_mouvement"),
            .de_piece = !m.est_vide("document_numero"),
            // An old count tells by what it changed.
            .fixe_quantite = fixe.empty() ? stock || !cout : fixe != "COUT",
            .fixe_cout = fixe.empty() ? cout : fixe != "QUANTITE",
            .base = mouvements_service::quantite_stock(m),
            .quantite = m.reel("quantite"),
            .prix = m.reel("prix_unitaire_ht"),
            .cout_avant = m.reel("prix_moyen_avant"),
            .cout_apres = m.reel("prix_moyen_apres"),
            .stock_avant = m.reel("stock_avant"),
            .stock_apres = m.reel("stock_apres")};
}

/// What a count says once the stock before it is known.
Row colonnes_comptage(const std::string& depot_code, const Etat& avant, const Etat& apres) {
    const double ecart = arrondi(apres.quantite - avant.quantite, 6);
    const Value depot = depot_code;
    return {{"sens", ecart >= 0 ? "ENTREE" : "SORTIE"},
            {"depot_destination_code", ecart >= 0 ? depot : Value()},
            {"depot_source_code", ecart >= 0 ? Value() : depot},
            {"quantite", std::abs(ecart)},
            {"prix_unitaire_ht", apres.cout},
            {"valeur_totale_ht", arrondi(std::abs(ecart) * apres.cout, 2)},
            {"prix_moyen_avant", avant.cout},
            {"prix_moyen_apres", apres.cout},
            {"stock_avant", avant.quantite},
            {"stock_apres", apres.quantite}};
}

/// One article, from its first corrected movement on: what is to be written is found first, then written.
class Revalorisation {
public:
    Revalorisation(DatabaseWorker& db, const std::string& article, const std::vector<Row>& marques)
        : db_(db),
          article_(article),
          marques_(marques) {
        for (const Row& m : marques) {
            derniere_marque_ = std::max(derniere_marque_, m.entier("id"));
            const std::int64_t mouvement = m.entier("mouvement_id");
            // Of a movement that was corrected twice, only the first mark has the cost of its time.
            const bool premiere = corriges_.insert(mouvement).second;
            Depart& depart = departs_[m.texte("depot_code")];
            if (depart.mouvement && depart.mouvement <= mouvement) continue;
            depart = {mouvement, premiere && !m.est_null("prix_moyen") ? std::optional(m.reel("prix_moyen")) : std::nullopt};
        }
    }

    /// Whether there is more to go through than a block may hold the others up for.
    bool est_longue(std::int64_t immediats) const {
        return !db_.fetch_all("SELECT id FROM mouvements_stock WHERE article_code = ? AND id >= ?",
                              {article_, *corriges_.begin()}, {1, immediats})
                    .empty();
    }

    /// In the block of the caller, who holds the article.
    void executer() {
        lire_stocks();
        lire_mouvements(">= ? ORDER BY id", {*corriges_.begin()});
        rejouer_tous();
        conclure();
    }

    /// A few movements a block. What the calculation rests on, counts and stocks, changes in the last one: whoever is interrupted
    /// leaves all that it takes to begin again. So does an article that is corrected meanwhile.
    void executer_par_tranches(const std::function<bool()>& continuer) {
        std::int64_t dernier = 0;
        db_.bloc([&] {
            lots_service::retenir(db_, {article_});
            lire_stocks();
            dernier = db_.fetch_scalar("SELECT MAX(id) FROM mouvements_stock").entier();
        });
        lire_mouvements("BETWEEN ? AND ? ORDER BY id", {*corriges_.begin(), dernier});
        rejouer_tous();
        for (auto& [cle, suite] : suites_) clore(suite);
        for (auto e = ecritures_.begin(); e != ecritures_.end();) {
            if (!continuer()) return;
            std::chrono::steady_clock::time_point debut;
            const bool seule = db_.bloc([&] {
                lots_service::retenir(db_, {article_});
                debut = std::chrono::steady_clock::now();
                for (std::size_t valeurs = 0; e != ecritures_.end() && valeurs < PAR_SUITE; ++e) {
                    if (!est_a_faire(*e)) return false;
                    db_.execute(e->sql, e->valeurs);
                    valeurs += e->valeurs.size();
                }
                return true;
            });
            if (!seule) return;
            // As much time is left to the others: who waits for a lock only looks now and then whether it is free.
            std::this_thread::sleep_for(std::chrono::steady_clock::now() - debut);
        }
        ecritures_.clear();
        db_.bloc([&] {
            lots_service::retenir(db_, {article_});
            if (db_.fetch_scalar("SELECT MAX(id) FROM stocks_a_revoir WHERE article_code = ?", {article_}).entier() !=
                derniere_marque_)
                return;
            // What was sold meanwhile.
            lire_stocks();
            mouvements_.clear();
            lire_mouvements("> ? ORDER BY id", {dernier});
            for (const Mouvement& m : mouvements_) rejouer(m);
            const bool juste = std::ranges::all_of(
                etats_, [this](const auto& e) { return egaux(e.second.quantite, presents_[e.first].quantite); });
            if (juste)
                conclure();
            else  // a movement was recorded out of turn
                Revalorisation(db_, article_, marques_).executer();
            db_.delete_from("stocks_a_revoir", "article_code = ?", {article_});
        });
    }

    /// A count still says what there is: quantities are right at once, when costs are left for later.
    void fixer_quantites() {
        std::map<std::string, std::int64_t> depots;
        for (const auto& [depot, depart] : departs_) depots[depot] = depart.mouvement;
        for (const std::int64_t id : corriges_)
            db_.parcourir(std::string(COLONNES) + "= ?", {article_, id}, [&](const Row& row) {
                const Mouvement m = lire(row);
                for (const auto* depot : {&m.source, &m.destination})
                    if (!depot->empty()) depots.try_emplace(*depot, id);
                return true;
            });
        for (const auto& [depot, corrige] : depots) {
            const auto stock = db_.fetch_one(
                "SELECT quantite_reelle, prix_moyen_pondere FROM stocks WHERE article_code = ? AND depot_code = ?"
                " AND emplacement_code = '' AND date_dernier_inventaire IS NOT NULL",
                {article_, depot});
            if (!stock) continue;
            std::optional<Mouvement> comptage;
            double depuis = 0;
            db_.parcourir(
                std::string(COLONNES) + "> ? AND (depot_source_code = ? OR depot_destination_code = ?) ORDER BY id DESC",
                {article_, corrige, depot, depot}, [&](const Row& row) {
                    const Mouvement m = lire(row);
                    if (m.est_comptage() && m.fixe_quantite)
                        comptage = m;
                    else
                        depuis += m.effet(depot);
                    return !comptage;
                });
            if (!comptage) continue;
            const double quantite = arrondi(comptage->stock_apres + depuis, 6), cout = stock->reel("prix_moyen_pondere");
            const double ecart = arrondi(stock->reel("quantite_reelle") - quantite, 6);
            if (egaux(ecart, 0)) continue;
            db_.update("mouvements_stock",
                       colonnes_comptage(depot, {arrondi(comptage->stock_avant + ecart, 6), comptage->cout_avant},
                                         {comptage->stock_apres, comptage->cout_apres}),
                       "id = ?", {comptage->id});
            ecrire_stock(depot, {quantite, cout});
        }
    }

private:
    struct Ecriture {
        std::string sql;
        Params valeurs;
        Params deplaces = {};  // movements whose stock is shifted
        double somme = 0;      // of their stocks before that
        double decalage = 0;
    };
    /// Another station may be at the same article: a shift is written once.
    bool est_a_faire(const Ecriture& e) const {
        if (e.deplaces.empty()) return true;
        const double somme =
            db_.fetch_scalar("SELECT SUM(stock_avant) FROM mouvements_stock WHERE id IN (" + marques(e.deplaces.size()) + ")",
                             e.deplaces)
                .reel();
        return std::abs(somme - e.somme) < std::abs(e.decalage) / 2;
    }

    void lire_stocks() {
        for (const Row& s : db_.fetch_all("SELECT depot_code, quantite_reelle, prix_moyen_pondere FROM stocks"
                                          " WHERE article_code = ? AND emplacement_code = ''",
                                          {article_}))
            presents_[s.texte("depot_code")] = {s.reel("quantite_reelle"), s.reel("prix_moyen_pondere")};
        prix_achat_ = db_.fetch_scalar("SELECT prix_achat_ht FROM articles WHERE code = ?", {article_}).reel();
    }
    void lire_mouvements(const char* lesquels, const Params& bornes) {
        Params valeurs = {article_};
        valeurs.insert(valeurs.end(), bornes.begin(), bornes.end());
        db_.parcourir(std::string(COLONNES) + lesquels, valeurs, [&](const Row& m) {
            mouvements_.push_back(lire(m));
            return true;
        });
    }

    void rejouer_tous() {
        for (const Mouvement& m : mouvements_) {
            for (const auto& [depot, depart] : departs_)
                if (depart.mouvement <= m.id) ouvrir(depot, depart.mouvement, depart.cout);
            if (corriges_.contains(m.id))  // it may have changed depots
                for (const auto* depot : {&m.source, &m.destination})
                    if (!depot->empty()) ouvrir(*depot, m.id, {});
            rejouer(m);
        }
        for (const auto& [depot, depart] : departs_) ouvrir(depot, depart.mouvement, depart.cout);
    }

    /// Writes what is left to write, and the stocks.
    void conclure() {
        for (auto& [cle, suite] : suites_) clore(suite);
        for (const Ecriture& e : ecritures_) db_.execute(e.sql, e.valeurs);
        for (const auto& [id, colonnes] : comptages_) db_.update("mouvements_stock", colonnes, "id = ?", {id});
        for (const auto& [depot, etat] : etats_) {
            const Etat& present = presents_[depot];
            if (!egaux(etat.quantite, present.quantite) || !egaux(etat.cout, present.cout)) ecrire_stock(depot, etat);
        }
    }
    void ecrire_stock(const std::string& depot, const Etat& etat) {
        db_.update(
            "stocks",
            {{"quantite_reelle", etat.quantite}, {"prix_moyen_pondere", etat.cout}, {"valeur_stock", etat.quantite * etat.cout}},
            "article_code = ? AND depot_code = ? AND emplacement_code = ''", {article_, depot});
    }

    struct Depart {
        std::int64_t mouvement = 0;
        std::optional<double> cout = {};  // that the movement had found
    };
    /// Exits of one kind that all change in the same way: one statement writes thousands.
    struct Suite {
        double decalage = 0, cout = 0;
        std::optional<double> prix = {};
        Params mouvements = {};
        double somme = 0;  // of their stocks before
    };
    static constexpr std::size_t PAR_SUITE = 500;

    /// What the depot held before this movement: the present stock, less all that was recorded since.
    double quantite_avant(const std::string& depot, std::int64_t mouvement) {
        double quantite = presents_[depot].quantite;
        for (const Mouvement& m : mouvements_)
            if (m.id >= mouvement) quantite -= m.effet(depot);
        return arrondi(quantite, 6);
    }

    void ouvrir(const std::string& depot, std::int64_t mouvement, std::optional<double> cout) {
        if (etats_.contains(depot)) return;
        const double quantite = quantite_avant(depot, mouvement);
        etats_[depot] = {quantite, cout ? *cout : cout_avant(depot, mouvement, quantite)};
    }

    /// The average cost of the depot before this movement. Each movement has that of its own depot; what a transfer brought is
    /// weighted anew.
    double cout_avant(const std::string& depot, std::int64_t mouvement, double quantite) {
        std::vector<Mouvement> recus;
        std::optional<double> cout;
        db_.parcourir(std::string(COLONNES) + "< ? AND (depot_source_code = ? OR depot_destination_code = ?) ORDER BY id DESC",
                      {article_, mouvement, depot, depot}, [&](const Row& row) {
                          const Mouvement m = lire(row);
                          if (m.source.empty() || m.source == depot) {
                              cout = m.cout_apres;
                              return false;
                          }
                          recus.push_back(m);
                          quantite = arrondi(quantite - m.base, 6);
                          return true;
                      });
        if (!cout && recus.empty() && !egaux(quantite, 0)) return presents_[depot].cout;  // goods that nobody recorded
        Etat etat{quantite, cout.value_or(0)};
        for (auto m = recus.rbegin(); m != recus.rend(); ++m) etat.entrer(m->base, m->cout_apres);
        return etat.cout;
    }

    Etat* etat(const std::string& depot) {
        const auto connu = etats_.find(depot);
        return connu == etats_.end() ? nullptr : &connu->second;
    }

    void rejouer(const Mouvement& m) {
        if (m.est_comptage()) return compter(m);
        Etat* source = m.source.empty() ? nullptr : etat(m.source);
        const double cout_source = source ? source->cout : m.cout_apres;
        // A transfer passes on what has changed in the depot it leaves.
        if (source && !m.destination.empty() && !etat(m.destination) && !egaux(cout_source, m.cout_apres)) {
            ouvrir(m.destination, m.id, {});
            source = etat(m.source);
        }
        Etat* destination = m.destination.empty() ? nullptr : etat(m.destination);
        if (!source && !destination) return;

        if (m.source.empty()) {
            const Etat avant = *destination;
            const auto cout = prix(m, avant);
            destination->entrer(m.base, cout ? *cout : m.base > 0 ? m.prix * m.quantite / m.base : 0);
            return ecrire(m, avant, *destination, cout);
        }
        if (destination) destination->entrer(m.base, cout_source);
        if (!source) return;
        const Etat avant = *source;
        source->quantite = arrondi(source->quantite - m.base, 6);
        if (!m.destination.empty()) return ecrire(m, avant, *source, prix(m, avant));
        suivre(m, avant);
    }

    /// Of a movement that is valued at the average cost; a document falls back on the purchase price, as its triggers do.
    std::optional<double> prix(const Mouvement& m, const Etat& avant) const {
        if (!m.au_cout_moyen()) return {};
        return avant.cout > 0 || !m.de_piece ? avant.cout : prix_achat_;
    }

    /// A count says what there is, whatever was believed before. One that only corrected a cost leaves the quantity.
    void compter(const Mouvement& m) {
        Etat* present = etat(m.depot());
        if (!present) return;
        const Etat avant = *present;
        if (m.fixe_quantite) present->quantite = m.stock_apres;
        // Goods without a cost take that of the count.
        if (m.fixe_cout || (m.cout_avant == 0 && present->cout == 0)) present->cout = m.cout_apres;
        if (egaux(avant.quantite, m.stock_avant) && egaux(avant.cout, m.cout_avant) && egaux(present->quantite, m.stock_apres) &&
            egaux(present->cout, m.cout_apres))
            return;
        comptages_.emplace_back(m.id, colonnes_comptage(m.depot(), avant, *present));
    }

    void ecrire(const Mouvement& m, const Etat& avant, const Etat& apres, std::optional<double> cout) {
        if (egaux(avant.quantite, m.stock_avant) && egaux(avant.cout, m.cout_avant) && egaux(apres.cout, m.cout_apres)) return;
        Ecriture e = {"UPDATE mouvements_stock SET prix_moyen_avant = ?, prix_moyen_apres = ?, stock_avant = ?, stock_apres = ?",
                      {avant.cout, apres.cout, avant.quantite, apres.quantite}};
        if (cout && m.quantite > 0) {
            e.sql += ", prix_unitaire_ht = ?, valeur_totale_ht = ?";
            e.valeurs.emplace_back(arrondi(*cout * m.base / m.quantite, 6));
            e.valeurs.emplace_back(arrondi(*cout * m.base, 2));
        }
        e.sql += " WHERE id = ?";
        e.valeurs.emplace_back(m.id);
        ecritures_.push_back(std::move(e));
    }

    void suivre(const Mouvement& m, const Etat& avant) {
        const double decalage = arrondi(avant.quantite - m.stock_avant, 6);
        if (egaux(decalage, 0) && egaux(avant.cout, m.cout_avant) && egaux(avant.cout, m.cout_apres)) return;
        const auto nouveau = prix(m, avant);
        Suite& suite = suites_[{m.source, m.type}];
        if (suite.mouvements.size() >= PAR_SUITE || !egaux(decalage, suite.decalage) || !egaux(avant.cout, suite.cout) ||
            nouveau != suite.prix)
            clore(suite);
        if (suite.mouvements.empty()) suite = {decalage, avant.cout, nouveau};
        suite.mouvements.emplace_back(m.id);
        suite.somme += m.stock_avant;
    }

    void clore(Suite& suite) {
        if (suite.mouvements.empty()) return;
        Ecriture e = {"UPDATE mouvements_stock SET ", {}};
        if (suite.prix) {
            e.sql +=
                "valeur_totale_ht = ROUND(ABS(stock_apres - stock_avant) * CAST(? AS DECIMAL(18,6)), 2),"
                " prix_unitaire_ht = CASE WHEN quantite = 0 THEN prix_unitaire_ht"
                " ELSE ABS(stock_apres - stock_avant) * CAST(? AS DECIMAL(18,6)) / quantite END, ";
            e.valeurs = {*suite.prix, *suite.prix};
        }
        e.sql +=
            "prix_moyen_avant = ?, prix_moyen_apres = ?, stock_avant = ROUND(stock_avant + CAST(? AS DECIMAL(18,6)), 6),"
            " stock_apres = ROUND(stock_apres + CAST(? AS DECIMAL(18,6)), 6) WHERE id IN (" +
            marques(suite.mouvements.size()) + ")";
        for (const double valeur : {suite.cout, suite.cout, suite.decalage, suite.decalage}) e.valeurs.emplace_back(valeur);
        e.valeurs.insert(e.valeurs.end(), suite.mouvements.begin(), suite.mouvements.end());
        if (suite.decalage != 0) {
            e.deplaces = suite.mouvements;
            e.somme = suite.somme;
            e.decalage = suite.decalage;
        }
        suite = {};
        ecritures_.push_back(std::move(e));
    }

    DatabaseWorker& db_;
    const std::string article_;
    const std::vector<Row> marques_;
    std::set<std::int64_t> corriges_;
    std::map<std::string, Depart> departs_;  // the first corrected movement of each depot
    std::vector<Mouvement> mouvements_;
    std::map<std::string, Etat> presents_, etats_;  // as the base has them; as they are walked through
    double prix_achat_ = 0;                         // of the article
    std::map<std::pair<std::string, std::string>, Suite> suites_;
    std::vector<Ecriture> ecritures_;
    std::vector<std::pair<std::int64_t, Row>> comptages_;
    std::int64_t derniere_marque_ = 0;
};

constexpr const char* MARQUES = "SELECT id, mouvement_id, article_code, depot_code, prix_moyen FROM stocks_a_revoir ORDER BY id";

std::map<std::string, std::vector<Row>> lire_marques(DatabaseWorker& db) {
    std::map<std::string, std::vector<Row>> marques;
    for (Row& m : db.fetch_all(MARQUES)) marques[m.texte("article_code")].push_back(std::move(m));
    return marques;
}

/// How often `poursuivre` still looks: at the start of a program for what another one may have left, later until the block that
/// leaves something has ended.
constexpr int REGARDS = 10;
std::atomic<int> regards = REGARDS;

}  // namespace

void remettre_a_jour(DatabaseWorker& db, std::int64_t immediats) {
    if (db.fetch_all(MARQUES, {}, {1, {}}).empty()) return;
    db.bloc([&] {
        std::set<std::string> articles;
        for (const auto& [article, siennes] : lire_marques(db)) articles.insert(article);
        lots_service::retenir(db, articles);
        // Another station may have done some of them meanwhile.
        std::vector<Params> faites;
        for (const auto& [article, siennes] : lire_marques(db)) {
            if (!articles.contains(article)) continue;
            Revalorisation revalorisation(db, article, siennes);
            if (revalorisation.est_longue(immediats)) {
                revalorisation.fixer_quantites();
                regards = REGARDS;
                continue;
            }
            revalorisation.executer();
            for (const Row& m : siennes) faites.push_back({m["id"]});
        }
        if (!faites.empty()) db.execute_many("DELETE FROM stocks_a_revoir WHERE id = ?", faites);
    });
}

void poursuivre(DatabaseWorker& db, const std::function<bool()>& continuer) {
    const ActeLibre acte;
    if (regards <= 0) return;
    const auto marques = lire_marques(db);
    if (marques.empty()) --regards;
    for (const auto& [article, siennes] : marques) Revalorisation(db, article, siennes).executer_par_tranches(continuer);
}

}  // namespace cout_moyen

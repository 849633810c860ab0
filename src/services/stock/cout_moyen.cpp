#include "services/stock/cout_moyen.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "services/stock/lots_service.h"
#include "services/stock/mouvements_service.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace cout_moyen {

namespace {

constexpr double INFIME = 1e-6;
constexpr std::size_t PAR_REQUETE = 500;  // movements that one statement changes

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
    bool de_piece = false;
    double base = 0;  // in units of the stock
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
    " prix_moyen_apres, stock_avant, stock_apres, document_numero FROM mouvements_stock WHERE article_code = ? AND id ";

Mouvement lire(const Row& m) {
    return {.id = m.entier("id"),
            .source = m.texte("depot_source_code"),
            .destination = m.texte("depot_destination_code"),
            .type = m.texte("type_mouvement"),
            .de_piece = !m.est_vide("document_numero"),
            .base = mouvements_service::quantite_stock(m),
            .quantite = m.reel("quantite"),
            .prix = m.reel("prix_unitaire_ht"),
            .cout_avant = m.reel("prix_moyen_avant"),
            .cout_apres = m.reel("prix_moyen_apres"),
            .stock_avant = m.reel("stock_avant"),
            .stock_apres = m.reel("stock_apres")};
}

/// One article, from its first corrected movement on.
class Revalorisation {
public:
    Revalorisation(DatabaseWorker& db, const std::string& article, const std::vector<Row>& marques) : db_(db), article_(article) {
        for (const Row& m : marques) {
            const std::int64_t mouvement = m.entier("mouvement_id");
            // Of a movement that was corrected twice, only the first mark has the cost of its time.
            const bool premiere = corriges_.insert(mouvement).second;
            Depart& depart = departs_[m.texte("depot_code")];
            if (depart.mouvement && depart.mouvement <= mouvement) continue;
            depart = {mouvement, premiere && !m.est_null("prix_moyen") ? std::optional(m.reel("prix_moyen")) : std::nullopt};
        }
    }

    void executer() {
        db_.parcourir(std::string(COLONNES) + ">= ? ORDER BY id", {article_, *corriges_.begin()}, [&](const Row& m) {
            mouvements_.push_back(lire(m));
            return true;
        });
        for (const Row& s : db_.fetch_all("SELECT depot_code, quantite_reelle, prix_moyen_pondere FROM stocks"
                                          " WHERE article_code = ? AND emplacement_code = ''",
                                          {article_}))
            presents_[s.texte("depot_code")] = {s.reel("quantite_reelle"), s.reel("prix_moyen_pondere")};
        prix_achat_ = db_.fetch_scalar("SELECT prix_achat_ht FROM articles WHERE code = ?", {article_}).reel();

        for (const Mouvement& m : mouvements_) {
            for (const auto& [depot, depart] : departs_)
                if (depart.mouvement <= m.id) ouvrir(depot, depart.mouvement, depart.cout);
            if (corriges_.contains(m.id))  // it may have changed depots
                for (const auto* depot : {&m.source, &m.destination})
                    if (!depot->empty()) ouvrir(*depot, m.id, {});
            rejouer(m);
        }
        for (const auto& [depot, depart] : departs_) ouvrir(depot, depart.mouvement, depart.cout);
        for (auto& [cle, suite] : suites_) ecrire(suite);
        for (const auto& [depot, etat] : etats_) {
            const Etat& present = presents_[depot];
            if (egaux(etat.quantite, present.quantite) && egaux(etat.cout, present.cout)) continue;
            db_.update("stocks",
                       {{"quantite_reelle", etat.quantite},
                        {"prix_moyen_pondere", etat.cout},
                        {"valeur_stock", etat.quantite * etat.cout}},
                       "article_code = ? AND depot_code = ? AND emplacement_code = ''", {article_, depot});
        }
    }

private:
    struct Depart {
        std::int64_t mouvement = 0;
        std::optional<double> cout = {};  // that the movement had found
    };
    /// Exits of a depot that follow one another and all change in the same way: one statement writes many.
    struct Suite {
        std::vector<std::int64_t> ids;
        double decalage = 0, cout = 0;
        std::optional<double> prix = {};
        bool operator==(const Suite& autre) const {
            return egaux(decalage, autre.decalage) && egaux(cout, autre.cout) && prix == autre.prix;
        }
    };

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
        const bool cout_change = !egaux(m.cout_avant, m.cout_apres);
        if (!egaux(m.stock_avant, m.stock_apres) || !cout_change) present->quantite = m.stock_apres;
        if (cout_change) present->cout = m.cout_apres;
        if (egaux(avant.quantite, m.stock_avant) && egaux(avant.cout, m.cout_avant) && egaux(present->quantite, m.stock_apres) &&
            egaux(present->cout, m.cout_apres))
            return;
        const double ecart = arrondi(present->quantite - avant.quantite, 6);
        const Value depot = m.depot();
        db_.update("mouvements_stock",
                   {{"sens", ecart >= 0 ? "ENTREE" : "SORTIE"},
                    {"depot_destination_code", ecart >= 0 ? depot : Value()},
                    {"depot_source_code", ecart >= 0 ? Value() : depot},
                    {"quantite", std::abs(ecart)},
                    {"prix_unitaire_ht", present->cout},
                    {"valeur_totale_ht", arrondi(std::abs(ecart) * present->cout, 2)},
                    {"prix_moyen_avant", avant.cout},
                    {"prix_moyen_apres", present->cout},
                    {"stock_avant", avant.quantite},
                    {"stock_apres", present->quantite}},
                   "id = ?", {m.id});
    }

    void ecrire(const Mouvement& m, const Etat& avant, const Etat& apres, std::optional<double> cout) {
        if (egaux(avant.quantite, m.stock_avant) && egaux(avant.cout, m.cout_avant) && egaux(apres.cout, m.cout_apres)) return;
        Row change = {{"prix_moyen_avant", avant.cout},
                      {"prix_moyen_apres", apres.cout},
                      {"stock_avant", avant.quantite},
                      {"stock_apres", apres.quantite}};
        if (cout && m.quantite > 0)
            change.mettre("prix_unitaire_ht", arrondi(*cout * m.base / m.quantite, 6))
                .mettre("valeur_totale_ht", arrondi(*cout * m.base, 2));
        db_.update("mouvements_stock", change, "id = ?", {m.id});
    }

    void suivre(const Mouvement& m, const Etat& avant) {
        const double decalage = arrondi(avant.quantite - m.stock_avant, 6);
        if (egaux(decalage, 0) && egaux(avant.cout, m.cout_avant) && egaux(avant.cout, m.cout_apres)) return;
        const Suite sienne = {{}, decalage, avant.cout, prix(m, avant)};
        // Sales and stock notes take turns: each kind has its own.
        Suite& suite = suites_[{m.source, m.type}];
        if (!(suite == sienne) || suite.ids.size() >= PAR_REQUETE) {
            ecrire(suite);
            suite = sienne;
        }
        suite.ids.push_back(m.id);
    }

    void ecrire(Suite& suite) {
        if (suite.ids.empty()) return;
        std::string prix;
        Params valeurs;
        if (suite.prix) {
            prix =
                "valeur_totale_ht = ROUND(ABS(stock_apres - stock_avant) * CAST(? AS DECIMAL(18,6)), 2),"
                " prix_unitaire_ht = CASE WHEN quantite = 0 THEN prix_unitaire_ht"
                " ELSE ABS(stock_apres - stock_avant) * CAST(? AS DECIMAL(18,6)) / quantite END, ";
            valeurs = {*suite.prix, *suite.prix};
        }
        for (const double v : {suite.cout, suite.cout, suite.decalage, suite.decalage}) valeurs.emplace_back(v);
        valeurs.insert(valeurs.end(), suite.ids.begin(), suite.ids.end());
        db_.execute(
            "UPDATE mouvements_stock SET " + prix +
                "prix_moyen_avant = ?, prix_moyen_apres = ?, stock_avant = ROUND(stock_avant + CAST(? AS DECIMAL(18,6)), 6),"
                " stock_apres = ROUND(stock_apres + CAST(? AS DECIMAL(18,6)), 6) WHERE id IN (" +
                joindre(std::vector<std::string>(suite.ids.size(), "?"), ", ") + ")",
            valeurs);
        suite.ids.clear();
    }

    DatabaseWorker& db_;
    const std::string article_;
    std::set<std::int64_t> corriges_;
    std::map<std::string, Depart> departs_;  // the first corrected movement of each depot
    std::vector<Mouvement> mouvements_;
    std::map<std::string, Etat> presents_, etats_;  // as the base has them; as they are walked through
    double prix_achat_ = 0;                         // of the article
    std::map<std::pair<std::string, std::string>, Suite> suites_;
};

}  // namespace

void remettre_a_jour(DatabaseWorker& db) {
    constexpr const char* MARQUES =
        "SELECT id, mouvement_id, article_code, depot_code, prix_moyen FROM stocks_a_revoir ORDER BY id";
    if (db.fetch_all(MARQUES, {}, {1, {}}).empty()) return;
    db.bloc([&] {
        std::set<std::string> articles;
        for (const Row& m : db.fetch_all(MARQUES)) articles.insert(m.texte("article_code"));
        lots_service::retenir(db, articles);
        // Another station may have done some of them meanwhile.
        std::map<std::string, std::vector<Row>> marques;
        std::vector<Params> faites;
        for (Row& m : db.fetch_all(MARQUES)) {
            if (!articles.contains(m.texte("article_code"))) continue;
            faites.push_back({m["id"]});
            marques[m.texte("article_code")].push_back(std::move(m));
        }
        for (const auto& [article, siennes] : marques) Revalorisation(db, article, siennes).executer();
        if (!faites.empty()) db.execute_many("DELETE FROM stocks_a_revoir WHERE id = ?", faites);
    });
}

}  // namespace cout_moyen

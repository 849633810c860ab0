#pragma once
// What may leave the stock: the rule of negative stock, and lots, those that expire first going first.
//
//     const Besoins besoins = …;  // every exit of one operation together
//     if (auto refus = lots_service::controle_vente_negative(db, besoins); !refus.empty()) throw …;
//     const auto [parts, reste] = lots_service::repartir_fefo(db, "LAIT", 10, "D1");
//
// Asked inside a block, `controle_vente_negative` and `repartir_fefo` hold the stock of their articles until it ends:
// no other station takes the same goods. What a depot has left of a lot is a row of `stocks_lots`, which triggers keep.

#include "modules/stock_model.h"

#include <set>

/// Quantities that leave the stock, in base units: an article once, in the order of its first line.
class Besoins {
public:
    struct Besoin {
        std::string article_code;
        double quantite = 0;
    };
    Besoins() = default;
    Besoins(std::initializer_list<Besoin> besoins);

    /// Adds to what the article needs; a negative quantity takes off what is out already.
    void ajouter(std::string_view article_code, double quantite);
    double operator[](std::string_view article_code) const;

    auto begin() const { return besoins_.begin(); }
    auto end() const { return besoins_.end(); }
    bool empty() const { return besoins_.empty(); }
    std::set<std::string> articles() const;

private:
    std::vector<Besoin> besoins_;
};

namespace lots_service {

// Negative stock ----------------------------------------------------------------------------------------------

/// SQL: has the article `alias` a stock of its own? Services, kits and articles that are not followed have none.
std::string a_un_stock(std::string_view alias = "a");
/// Do the lines of this type take goods out? Quotes and orders don't. `suivi` is as in `effet_stock::du_type`.
bool document_sort_du_stock(DatabaseWorker& db, std::string_view type_document, std::optional<bool> suivi = {});

/// Why these goods can't leave, ready to show, or an empty text: the first article that may not go below zero and whose
/// stock, all depots together, does not cover its need. `reservees` are reserved for who gets them: they are there too.
std::string controle_vente_negative(DatabaseWorker& db, const Besoins& besoins, const Besoins& reservees = {});
/// What it asks about each article, for `DatabaseWorker::prevoir`.
Question question_disponible(std::string_view article_code);
/// What the user has to confirm: the articles that will go below zero, as they may. Asked once nothing is refused.
std::string alerte_stock_insuffisant(DatabaseWorker& db, const Besoins& besoins, const Besoins& reservees = {});

/// Inside a block: no other station moves these articles until it ends. All at once, before the first one changes: stations
/// that took them one by one, each in its own order, would wait for one another.
void retenir(DatabaseWorker& db, const std::set<std::string>& articles);
/// A quantity that looks like a barcode scanned into the wrong field: the user is asked whether he means it.
constexpr bool quantite_etonnante(double quantite) {
    return quantite >= 1'000'000 || quantite <= -1'000'000;
}
/// The question, without its yes and no.
std::string question_quantite(double quantite);
/// "« Riz » (ART-000042)", as messages name an article.
std::string libelle_article(std::string_view code, std::string_view designation = {});

// Lots --------------------------------------------------------------------------------------------------------

struct SuiviArticle {
    std::string designation = {};
    bool gere_lots = false;
    bool gere_peremption = false;
    int duree_conservation_jours = 0;
    int delai_alerte_peremption_jours = 30;
};
/// An article that does not exist is not followed.
SuiviArticle infos_article(DatabaseWorker& db, std::string_view article_code);
bool gere_lots(DatabaseWorker& db, std::string_view article_code);
/// The number under which the article has this lot already, whatever the case it is typed in; else the number itself.
std::string numero_connu(DatabaseWorker& db, std::string_view article_code, std::string_view numero_lot);
/// When the record of a lot says that it expires; nothing without a record.
std::optional<std::string> peremption(DatabaseWorker& db, std::string_view article_code, std::string_view numero_lot);
/// Who keeps the lots corrects it; who receives goods only completes one that has no date.
bool peut_corriger_peremption(DatabaseWorker& db, std::string_view article_code, std::string_view numero_lot);
/// The date was wrong, or missing: it changes for all that there is of the lot.
void corriger_peremption(DatabaseWorker& db, std::string_view article_code, std::string_view numero_lot, const std::string& date);
/// Blocked or withdrawn: what comes in under its number is not sold either, until somebody who keeps the lots puts it back on
/// sale.
bool est_retenu(DatabaseWorker& db, std::string_view article_code, std::string_view numero_lot);
void remettre_en_vente(DatabaseWorker& db, std::string_view article_code, std::string_view numero_lot);
/// The day on which goods received that day expire; empty when the article does not tell.
std::string date_peremption_proposee(DatabaseWorker& db, std::string_view article_code, std::string_view reception = {});

/// What a depot holds of a lot.
struct Lot {
    std::string article_code, article_designation, unite_code;
    std::string depot_code, depot_libelle;
    std::string lot_numero, date_peremption;
    std::string statut = "ACTIF";
    double quantite = 0;
    std::optional<int> jours_restants = {};  // none without a date; 0 on the last day

    bool est_perime() const { return jours_restants && *jours_restants < 0; }
};
struct FiltreLots {
    std::string depot_code = {};   // empty: all
    bool inclure_perimes = false;  // expired
    bool inclure_bloques = false;  // blocked or withdrawn
};
/// The first to expire first, those without a date last.
std::vector<Lot> lots_disponibles(DatabaseWorker& db, std::string_view article_code, const FiltreLots& filtre = {});
/// Whatever the lot's state.
double quantite_disponible(DatabaseWorker& db, std::string_view article_code, std::string_view lot_numero,
                           std::string_view depot_code = {});

/// What came in without a lot number and is still there; below zero when more left than came. Of a depot, or of all.
double quantite_sans_lot(DatabaseWorker& db, std::string_view article_code, std::string_view depot_code = {});

/// Without a number: goods that have none.
struct PartDeLot {
    std::string lot_numero, date_peremption;
    double quantite = 0;
};
struct Repartition {
    std::vector<PartDeLot> parts = {};
    double reste = 0;  // what no lot covers
};
/// Splits an exit over the lots of a depot, or of all: `lot_prioritaire` first when it is available, then those that
/// expire first, then what came in without a lot.
Repartition repartir_fefo(DatabaseWorker& db, std::string_view article_code, double quantite, std::string_view depot_code = {},
                          std::string_view lot_prioritaire = {});
/// The lot that somebody names, and no other, whatever its state: a recalled lot leaves the stock, or goes back to who delivered
/// it.
Repartition prendre_lot(DatabaseWorker& db, std::string_view article_code, std::string_view lot_numero, double quantite,
                        std::string_view depot_code);
/// "  • L-2027 — 8 (péremption 31/12/2027)", a line a lot.
std::string liste(const std::vector<PartDeLot>& parts);
/// The same for a sale, of an article with or without lots: refuses what only expired or blocked lots could serve.
std::vector<PartDeLot> repartir_vente(DatabaseWorker& db, const std::string& article_code, double quantite,
                                      std::string_view depot_code);
/// The refusal of an exit that leaves a rest.
std::string message_lots_insuffisants(std::string_view article_code, double quantite, double reste);

// Expiry ------------------------------------------------------------------------------------------------------

/// Rows of `view_lots_peremption` as the user at work may read them: who sees some depots alone reads what lies there.
void ramener_aux_siens(DatabaseWorker& db, std::vector<Row>& lots);
/// Rows of `view_lots_peremption`: the expired lots that are still there, where he sees them, the oldest first.
std::vector<Row> lots_perimes(DatabaseWorker& db, std::int64_t limite = 200);
/// How many lots in stock are expired or about to, for the notice at start-up; never fails.
stock_model::FiguresLots resume_alertes(DatabaseWorker& db);

struct Destockage {
    std::string depot_code, numero;
    double quantite = 0;
};
/// Takes out all that is left of a lot, one movement a depot where the user may take goods out, and withdraws it once none is
/// left. Gives nothing when there was none; refuses when he may touch none of its depots.
std::vector<Destockage> destocker_lot(DatabaseWorker& db, const std::string& article_code, const std::string& lot_numero,
                                      const std::string& depot_code = {}, const std::string& motif = "PEREMPTION",
                                      const std::string& operateur_code = {});

}  // namespace lots_service

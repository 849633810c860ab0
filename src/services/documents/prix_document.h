#pragma once
// The prices of one document while it is entered or saved: who buys, on which day, under which footer discount. It
// keeps what it read, so that an article costs its queries once.
//
// The footer discount and the discounts of the lines never add up on a line, and a promotion may exclude both.

#include "services/articles/recherche_articles.h"
#include "services/documents/ligne_document.h"
#include "services/tarification/promotions_service.h"
#include "services/tarification/remises_service.h"
#include "services/tarification/tarifs_service.h"

class PrixDocument {
public:
    struct Client {
        std::string code = {};
        bool exonere = false;  // bears no tax
    };
    /// A purchase has no client: its prices know neither tariff, nor promotion, nor ceiling.
    PrixDocument(DatabaseWorker& db, Sens sens, const Client& client, const std::string& date);

    Sens sens() const { return sens_; }
    void changer_client(const Client& client);
    void changer_date(const std::string& date) { promotions_.changer_jour(date); }
    /// What changed in the settings counts from now on.
    void invalidate();

    // Prices ---------------------------------------------------------------------------------------------------

    struct Prix {
        double pu_ht = 0;                                 // of one unit of the line, with 6 decimals
        double hors_promotion = 0;                        // the same without the promotion
        std::optional<tarifs_service::Tarif> tarif = {};  // the price category it comes from, when there is one
        std::string promotion_code = {};
        bool cumulable = true;
    };
    /// What the catalogue asks for an article: the client's tariff or the article's record, less the promotion of the
    /// day. `coefficient` is the number of base units in the line's unit; 0 stands for the unit the article is sold or
    /// bought in.
    Prix prix_catalogue(const recherche_articles::Article& article, double coefficient = 0);
    /// Gives a line the price of its article in its packaging, which may have one of its own, and what set it.
    Prix tarifer(LigneDocument& ligne, const recherche_articles::Article& article);
    /// A new line of it: in the packaging that was scanned or that it usually goes in, at its price, with the client's discount.
    LigneDocument proposer(const recherche_articles::Article& article, double quantite = 1);
    /// What the price of an article asks, for `DatabaseWorker::prevoir`.
    static std::vector<Question> questions(DatabaseWorker& db, Sens sens, const std::string& client_code,
                                           const std::string& article_code);
    /// Does this promotion leave room for the client's discounts? No promotion does.
    bool est_cumulable(const std::string& promotion_code);
    /// Base units in the unit that the article is sold or bought in.
    double coefficient_stock(const std::string& article_code);
    /// The price without taxes that gives back this price with taxes.
    double sans_taxes(const std::string& article_code, double prix_ttc);

    // Taxes ----------------------------------------------------------------------------------------------------

    /// A price with taxes over the same without; 1 for an exempt client.
    double coefficient_ttc(const std::string& article_code);
    /// Computes the taxes of a line again. To be called after any change of its price, quantity or discounts. A stored line keeps
    /// the rates it was stored with, until `invalidate`: what is corrected on it is no reason to tax it otherwise.
    void taxer(LigneDocument& ligne);

    // Discounts, in percent ------------------------------------------------------------------------------------

    /// What a new line starts with, and the most it may get. 0 under a footer discount.
    double remise_proposee(const std::string& article_code);
    double plafond_remise(const std::string& article_code);
    double plafond_pied();
    /// Brings back what goes further than the user may grant, and says so, ready to show: the discount of a line, or a price
    /// below the one found, which counts as a discount, alone or together with the others. Nothing has to cost more than `deja`,
    /// the net price that a stored line has. `promis`: the client was told this price, and it is refused instead.
    std::vector<std::string> borner(LigneDocument& ligne, std::optional<double> deja = {}, bool promis = false);

    const Client& client() const { return client_; }
    double pied() const { return pied_; }
    /// The footer discount of the document, for the lines to come.
    void definir_pied(double taux) { pied_ = taux; }
    /// The same, and for these lines too: it takes the place of their own discounts, and 0 leaves them theirs.
    void appliquer_pied(std::vector<LigneDocument>& lignes, double taux);

    /// The stored lines of a document, as they were priced. Its footer discount must be known.
    std::vector<LigneDocument> charger_lignes(std::string_view numero);

private:
    const std::vector<taxes_service::Taxe>& taxes_de(const std::string& article_code);
    const std::vector<taxes_service::Taxe>& taxes_de(const LigneDocument& ligne);
    Prix prix_trouve(const LigneDocument& ligne, const recherche_articles::Article& article);
    double prix_minimal(const LigneDocument& ligne);

    DatabaseWorker& db_;
    const Sens sens_;
    Client client_;
    struct Stockee {
        std::string article_code;
        bool client_exonere;
        std::vector<taxes_service::Taxe> taxes;
    };
    std::unordered_map<std::int64_t, Stockee> stockees_;  // by line, as they were read
    double pied_ = 0;
    taxes_service::TaxeResolver taxes_;
    remises_service::RemiseResolver remises_;
    promotions_service::PromotionResolver promotions_;
};

/// The unit price without taxes of a line typed with taxes: the exact one as long as `affiche`, which a field shows
/// with 2 decimals, is still its rounding.
double prix_ht_saisi(double affiche, std::optional<double> exact);

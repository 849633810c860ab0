#pragma once
// Which taxes a line bears, and what they come to.
//
// The company's regime comes before every other setting: liable, exempt, or exempt but for one tax. A client may be
// exempt as well: whoever prices a sale to him asks for no tax. Nothing here hides a failed read: a line is never
// priced without the taxes it owes.

#include "db/database_worker.h"
#include "modules/documents_model.h"

#include <unordered_map>

namespace taxes_service {

// The regime -------------------------------------------------------------------------------------------------

inline constexpr const char *ASSUJETTI = "ASSUJETTI", *EXONERE = "EXONERE", *EXONERE_SAUF = "EXONERE_SAUF";
inline constexpr const char* LES_DEUX = "LES_DEUX";

struct Regime {
    std::string regime = ASSUJETTI;
    // Of EXONERE_SAUF: the one tax, and the side that bears it, "VENTE", "ACHAT" or "LES_DEUX".
    std::string taxe_code = {};
    std::string domaine = LES_DEUX;
    bool operator==(const Regime&) const = default;
};
Regime regime_taxes(DatabaseWorker& db);
/// What a screen that configures taxes shows while the regime ignores them; empty when it does not.
std::string motif_taxes_grisees(DatabaseWorker& db);
/// The columns of the software options that hold a regime, for whoever saves them all. Refuses an unknown regime or
/// side, and a tax that is not in use. The other regimes keep the tax of EXONERE_SAUF for the day it comes back.
Row colonnes_regime(DatabaseWorker& db, const Regime& regime);
void enregistrer_regime(DatabaseWorker& db, const Regime& regime);

// The taxes of an article ------------------------------------------------------------------------------------

struct Taxe {
    std::string code, libelle;
    double taux = 0;            // percent, or the amount of a fixed tax
    bool montant_fixe = false;  // an amount a line, whatever its quantity
    bool sur_ttc = false;       // on the net amount and the other taxes
    double assiette = 100;      // percent of the amount that is taxed
};

/// Answers for one document while it is entered, and remembers: what changes in the settings meanwhile counts after
/// `invalidate`.
class TaxeResolver {
public:
    TaxeResolver(DatabaseWorker& db, Sens sens) : db_(db), sens_(sens) {}

    /// Those of the article, else of its family, else the default of the side; none for no article.
    const std::vector<Taxe>& taxes_pour(const std::string& article_code);
    /// What it asks about each article, for `DatabaseWorker::prevoir`.
    static std::vector<Question> questions(Sens sens, const std::string& article_code);
    void invalidate();

private:
    std::vector<Taxe> resoudre(const std::string& article_code);
    std::vector<Taxe> seule(const std::string& code, const std::string& condition);

    DatabaseWorker& db_;
    const Sens sens_;
    std::optional<Regime> regime_;
    std::optional<std::vector<Taxe>> commune_;  // the tax of EXONERE_SAUF, or the default one
    std::unordered_map<std::string, std::vector<Taxe>> connues_;
};

/// The taxes that an article will bear with these links, rows of TAXES_ARTICLES or TAXES_FAMILLES, and in this family, before it
/// is stored.
std::vector<Taxe> taxes_liees(DatabaseWorker& db, Sens sens, const std::vector<Row>& liens, std::string_view famille_code);
/// "TVA 18 %, CSS 1 %".
std::string en_clair(const std::vector<Taxe>& taxes);

// The taxes of a line ----------------------------------------------------------------------------------------

struct TaxeCalculee {
    std::string taxe_code;
    double taux_applique = 0;
    double base_calcul = 0;  // the amount taxed
    double montant_taxe = 0;
    bool montant_fixe = false, sur_ttc = false;  // as the tax is: a line keeps its rate, whatever becomes of that of the settings
    double assiette = 100;

    Taxe regle() const { return {taxe_code, taxe_code, taux_applique, montant_fixe, sur_ttc, assiette}; }
};

/// On the net amount of a line: first the taxes on this amount, then those on the amount with these.
std::vector<TaxeCalculee> calculer_taxes_ligne(double net_ht, const std::vector<Taxe>& taxes);
double total_taxes(const std::vector<TaxeCalculee>& taxes);
/// Of a line whose price includes taxes: they bring its net amount to `ttc`, beside those of a fixed amount. What rounding left,
/// which is little, goes to the largest.
void amener(std::vector<TaxeCalculee>& taxes, double net_ht, double ttc);
/// A unit price with taxes over the same without; fixed amounts belong to the line and do not count.
double coefficient_ttc(const std::vector<Taxe>& taxes);

/// Replaces the stored taxes of a line. In the caller's block.
void persister_taxes_ligne(DatabaseWorker& db, const Value& ligne_document_id, const std::vector<TaxeCalculee>& taxes);
/// Those of lines that were just inserted, all at once: the keys of the lines, with their taxes.
void ajouter_taxes_lignes(DatabaseWorker& db, const std::vector<std::pair<Value, const std::vector<TaxeCalculee>*>>& lignes);
/// Those of the lines of a document, by line id.
std::unordered_map<std::int64_t, std::vector<TaxeCalculee>> charger_taxes_document(DatabaseWorker& db, std::string_view numero);

}  // namespace taxes_service

/*
 * Finds the taxes of an article for a sale or a purchase, works out their amounts on a line, and
 * stores and reloads them. The company's regime decides first; only under `ASSUJETTI` do the links
 * of the article count, then those of its family, then the default tax. `TaxeResolver` remembers
 * the regime, the common tax and the articles already asked about until `invalidate`. Amounts are
 * computed in two passes, the second on a total that includes the taxes of the first.
 */
#include "services/tarification/taxes_service.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/insertion.h"
#include "db/query_builder.h"
#include "modules/societe_model.h"
#include "services/droits/acte.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace taxes_service {

namespace {

/// The one of these words that a column holds, whatever its case; nothing for another.
std::optional<std::string> choisir(std::string_view texte, std::initializer_list<const char*> mots) {
    const std::string mot = majuscules(rogner(texte));
    return std::find(mots.begin(), mots.end(), mot) == mots.end() ? std::nullopt : std::optional(mot);
}
std::optional<std::string> choisir_regime(std::string_view texte) {
    return choisir(texte, {ASSUJETTI, EXONERE, EXONERE_SAUF});
}
std::optional<std::string> choisir_domaine(std::string_view texte) {
    return choisir(texte, {nom_sens(Sens::VENTE), nom_sens(Sens::ACHAT), LES_DEUX});
}

Regime lire_regime(const Row& options) {
    return {choisir_regime(options.texte("regime_taxes")).value_or(ASSUJETTI),
            std::string(rogner(options.texte("taxe_exception_code"))),
            choisir_domaine(options.texte("taxe_exception_domaine")).value_or(LES_DEUX)};
}

std::string s_applique(Sens sens) {
    return sens == Sens::VENTE ? "s_applique_vente = 1" : "s_applique_achat = 1";
}

/// From a row of `types_taxes`, with the rate of the article or of the family when they have one.
Taxe lire_taxe(const Row& type) {
    // For a fixed tax, `taux` holds an amount of money and not a percentage. A base share that is
    // zero or negative is read as 100, the whole amount.
    const double assiette = type.reel("base_assiette");
    return {.code = type.texte("code"),
            .libelle = type.est_vide("libelle") ? type.texte("code") : type.texte("libelle"),
            .taux = type.reel("taux_personnalise", type.reel("taux_defaut")),
            .montant_fixe = egal_sans_casse(type.texte("type_calcul"), "MONTANT_FIXE"),
            .sur_ttc = egal_sans_casse(type.texte("base_calcul"), "TTC"),
            .assiette = assiette > 0 ? assiette : 100};
}

// `base_calcul` is here the amount that was taxed; the column of the same name in `types_taxes`, a
// word such as TTC, arrives as `taxee_sur`.
TaxeCalculee lire_calculee(const Row& ligne) {
    const double assiette = ligne.reel("base_assiette");
    return {.taxe_code = ligne.texte("taxe_code"),
            .taux_applique = ligne.reel("taux_applique"),
            .base_calcul = ligne.reel("base_calcul"),
            .montant_taxe = ligne.reel("montant_taxe"),
            .montant_fixe = egal_sans_casse(ligne.texte("type_calcul"), "MONTANT_FIXE"),
            .sur_ttc = egal_sans_casse(ligne.texte("taxee_sur"), "TTC"),
            .assiette = assiette > 0 ? assiette : 100};
}

}  // namespace

// The regime -------------------------------------------------------------------------------------------------

Regime regime_taxes(DatabaseWorker& db) {
    return lire_regime(societe_model::options(db).valeurs());
}

std::string motif_taxes_grisees(DatabaseWorker& db) {
    const Regime r = regime_taxes(db);
    if (r.regime == EXONERE)
        return tr("Société totalement exonérée de taxes (Paramètres ▸ Taxes) : aucune taxe n'est appliquée.");
    if (r.regime == EXONERE_SAUF)
        return tr("Société exonérée sauf {taxe_code} (Paramètres ▸ Taxes) : cette configuration est ignorée.",
                  {{"taxe_code", r.taxe_code.empty() ? "—" : r.taxe_code}});
    return {};
}

Row colonnes_regime(DatabaseWorker& db, const Regime& regime) {
    const auto choisi = choisir_regime(regime.regime);
    if (!choisi) throw ErreurMetier(tr("Assujettissement aux taxes inconnu."));
    Row colonnes = {{"regime_taxes", *choisi}};
    // The exception's columns are left out, so an update keeps the tax and the domain stored
    // earlier.
    if (*choisi != EXONERE_SAUF) return colonnes;

    const auto domaine = choisir_domaine(regime.domaine);
    if (!domaine) throw ErreurMetier::saisie(tr("Choisissez le domaine d'application de la taxe."));
    if (!db.table("types_taxes").where("code", "=", regime.taxe_code).where("est_actif", "=", 1).exists())
        throw ErreurMetier::saisie(tr("Choisissez la taxe active à appliquer."));
    return colonnes.mettre({{"taxe_exception_code", regime.taxe_code}, {"taxe_exception_domaine", *domaine}});
}

void enregistrer_regime(DatabaseWorker& db, const Regime& regime) {
    const Acte acte("types_taxes", "UPDATE", tr("Vous n'avez pas le droit de modifier les taxes."));
    const Row colonnes = colonnes_regime(db, regime).mettre("date_modification", db.maintenant_serveur());
    db.update("options_logiciel", colonnes, "id = ?", {societe_model::options(db).cle()});
}

// The taxes of an article ------------------------------------------------------------------------------------

const std::vector<Taxe>& TaxeResolver::taxes_pour(const std::string& article_code) {
    // The reference stays valid while other articles are added, as `unordered_map` doesn't move
    // its elements, but not past `invalidate`. An empty code gets no taxes, not even the common
    // one.
    if (const auto connue = connues_.find(article_code); connue != connues_.end()) return connue->second;
    return connues_.emplace(article_code, article_code.empty() ? std::vector<Taxe>() : resoudre(article_code)).first->second;
}

// The three go together: `resoudre` computes `commune_` only when `regime_` is empty, and the
// remembered lists rest on both.
void TaxeResolver::invalidate() {
    regime_.reset();
    commune_.reset();
    connues_.clear();
}

std::vector<Taxe> TaxeResolver::seule(const std::string& code, const std::string& condition) {
    std::vector<Taxe> taxes;
    if (code.empty()) return taxes;
    if (const auto type = db_.table("types_taxes").where("code", "=", code).where_raw(condition).first())
        taxes.push_back(lire_taxe(*type));
    return taxes;
}

std::vector<Question> TaxeResolver::questions(Sens sens, const std::string& article_code) {
    // Those of the article come first, and exclude those of its family.
    const std::string suite =
        " t.est_actif = 1 AND t." + s_applique(sens) + " AND r.est_actif = 1 AND r." + s_applique(sens) + " ORDER BY t.code";
    // `resoudre` counts on this order: the exemption comes first, and from index 1 on the lists of
    // taxes by precedence. Each takes the article's code, the family being reached through the
    // join.
    std::vector<Question> questions = {{"SELECT non_soumis_taxes FROM articles WHERE code = ?", {article_code}}};
    for (const char* liees : {"taxes_articles r JOIN types_taxes t ON t.code = r.taxe_code WHERE r.article_code = ? AND",
                              "articles a JOIN taxes_familles r ON r.famille_code = a.famille_code"
                              " JOIN types_taxes t ON t.code = r.taxe_code WHERE a.code = ? AND"})
        questions.push_back({"SELECT t.*, r.taux_personnalise FROM " + std::string(liees) + suite, {article_code}});
    return questions;
}

std::vector<Taxe> TaxeResolver::resoudre(const std::string& article_code) {
    if (!regime_) {
        const Row options = societe_model::options(db_).valeurs();
        regime_ = lire_regime(options);
        // `commune_` is what applies without links: nothing, the exception tax if its domain
        // covers this direction, or the default tax. The exception only has to be active; the
        // default must also be meant for this direction.
        if (regime_->regime == EXONERE)
            commune_.emplace();
        else if (regime_->regime == EXONERE_SAUF)
            commune_ = seule(regime_->domaine == LES_DEUX || regime_->domaine == nom_sens(sens_) ? regime_->taxe_code : "",
                             "est_actif = 1");
        else
            commune_ = seule(options.texte(sens_ == Sens::VENTE ? "taxe_defaut_vente" : "taxe_defaut_achat"),
                             "est_actif = 1 AND " + s_applique(sens_));
    }
    if (regime_->regime != ASSUJETTI) return *commune_;
    const auto questions = TaxeResolver::questions(sens_, article_code);
    // An exempt article gets an empty list, not the default tax. An article that isn't found goes
    // on and ends with the common tax, which `taxes_liees` relies on.
    if (const auto article = db_.fetch_one(questions.front()); article && article->valeur(0).vrai()) return {};
    std::vector<Taxe> taxes;
    // Stops at the first list that holds something: with a tax at 7 on the article and one at 19
    // on its family, only the 7 applies.
    for (std::size_t i = 1; i < questions.size() && taxes.empty(); ++i)
        for (const Row& type : db_.fetch_all(questions[i])) taxes.push_back(lire_taxe(type));
    return taxes.empty() ? *commune_ : taxes;
}

std::vector<Taxe> taxes_liees(DatabaseWorker& db, Sens sens, const std::vector<Row>& liens, std::string_view famille_code) {
    // One that doesn't exist has the taxes that all have: those of the regime, or the default one.
    const std::vector<Taxe> communes = TaxeResolver(db, sens).taxes_pour("-");
    if (regime_taxes(db).regime != ASSUJETTI) return communes;
    // Both the link and the type must be meant for this direction. When no link is retained the
    // list counts as empty, so the family's taxes, then the common ones, take over.
    const auto retenues = [&](const std::vector<Row>& rows) {
        std::vector<Taxe> taxes;
        for (const Row& lien : rows)
            if (lien.vrai(sens == Sens::VENTE ? "s_applique_vente" : "s_applique_achat"))
                if (const auto type = db.table("types_taxes")
                                          .where("code", "=", lien["taxe_code"])
                                          .where_raw("est_actif = 1 AND " + s_applique(sens))
                                          .first())
                    taxes.push_back(lire_taxe(Row(*type).mettre("taux_personnalise", lien["taux_personnalise"])));
        return taxes;
    };
    auto taxes = retenues(liens);
    if (taxes.empty() && !famille_code.empty())
        taxes = retenues(db.table("taxes_familles").where("famille_code", "=", famille_code).where("est_actif", "=", 1).get());
    return taxes.empty() ? communes : taxes;
}

std::string en_clair(const std::vector<Taxe>& taxes) {
    std::vector<std::string> noms;
    for (const Taxe& taxe : taxes)
        noms.push_back(taxe.libelle + " " + (taxe.montant_fixe ? affichage::argent(taxe.taux) : affichage::taux(taxe.taux)));
    return joindre(noms, ", ");
}

// The taxes of a line ----------------------------------------------------------------------------------------

std::vector<TaxeCalculee> calculer_taxes_ligne(double net_ht, const std::vector<Taxe>& taxes) {
    std::vector<TaxeCalculee> calculees;
    // On a net of 100 with taxes of 10 and 5 percent on the net, then one of 20 percent with
    // `sur_ttc`, the amounts are 10, 5 and 20 percent of 115, that is 23. The results come in the
    // order of the passes, not of `taxes`.
    double cumul = net_ht;
    for (const bool sur_ttc : {false, true}) {
        const double montant = cumul;  // taxes of the same pass ignore one another
        for (const Taxe& taxe : taxes) {
            if (taxe.sur_ttc != sur_ttc) continue;
            // With `assiette` at 50, a net of 100 is taxed on 50. A fixed tax records this base
            // too, but its amount doesn't depend on it.
            const double base = arrondi(montant * taxe.assiette / 100, 4);
            calculees.push_back({taxe.code, taxe.taux, base, arrondi(taxe.montant_fixe ? taxe.taux : base * taxe.taux / 100, 2),
                                 taxe.montant_fixe, taxe.sur_ttc, taxe.assiette});
            cumul += calculees.back().montant_taxe;
        }
    }
    return calculees;
}

double total_taxes(const std::vector<TaxeCalculee>& taxes) {
    double total = 0;
    for (const TaxeCalculee& taxe : taxes) total += taxe.montant_taxe;
    return arrondi(total, 2);
}

// Makes the net and the proportional taxes add up to `ttc` by moving the difference to the largest
// of them. With a net of 8.39, a tax of 1.59 and 9.99 to reach, 0.01 is missing and the tax
// becomes 1.60.
void amener(std::vector<TaxeCalculee>& taxes, double net_ht, double ttc) {
    // A wider gap is left alone. The tiny margin in the test absorbs the error of binary fractions
    // at exactly 0.05.
    constexpr double PLUS_QU_UN_ARRONDI = 0.05;
    TaxeCalculee* plus_forte = nullptr;
    for (TaxeCalculee& taxe : taxes) {
        // `ttc` is therefore to be given without the fixed taxes; when there are no others,
        // nothing moves.
        if (taxe.montant_fixe) continue;
        ttc -= taxe.montant_taxe;
        if (!plus_forte || taxe.montant_taxe > plus_forte->montant_taxe) plus_forte = &taxe;
    }
    if (const double reste = arrondi(ttc - net_ht, 2); plus_forte && std::abs(reste) <= PLUS_QU_UN_ARRONDI + 1e-9)
        plus_forte->montant_taxe = arrondi(plus_forte->montant_taxe + reste, 2);
}

// Taxes of 10 and 5 percent on the net followed by 20 percent with `sur_ttc` give 1.38, and no
// taxes give 1. Fixed taxes are left out, as their share changes with the price.
double coefficient_ttc(const std::vector<Taxe>& taxes) {
    constexpr double BASE = 1'000'000;  // large enough for the rounding to cents not to show
    std::vector<Taxe> proportionnelles;
    std::ranges::copy_if(taxes, std::back_inserter(proportionnelles), [](const Taxe& taxe) { return !taxe.montant_fixe; });
    return 1 + total_taxes(calculer_taxes_ligne(BASE, proportionnelles)) / BASE;
}

void persister_taxes_ligne(DatabaseWorker& db, const Value& ligne_document_id, const std::vector<TaxeCalculee>& taxes) {
    // Removing the former rows first makes a second save replace the taxes instead of adding to
    // them, and an empty list clears them.
    db.delete_from("taxes_lignes_documents", "ligne_document_id = ?", {ligne_document_id});
    ajouter_taxes_lignes(db, {{ligne_document_id, &taxes}});
}

// Adds without deleting, so a line that already has stored taxes goes through
// `persister_taxes_ligne`. The lists are passed by pointer and must live until the call returns.
void ajouter_taxes_lignes(DatabaseWorker& db, const std::vector<std::pair<Value, const std::vector<TaxeCalculee>*>>& lignes) {
    std::vector<Row> rows;
    for (const auto& [id, taxes] : lignes)
        for (const TaxeCalculee& taxe : *taxes)
            rows.push_back({{"ligne_document_id", id},
                            {"taxe_code", taxe.taxe_code},
                            {"taux_applique", taxe.taux_applique},
                            {"base_calcul", taxe.base_calcul},
                            {"montant_taxe", taxe.montant_taxe}});
    inserer_lignes(db, "taxes_lignes_documents", rows);
}

std::unordered_map<std::int64_t, std::vector<TaxeCalculee>> charger_taxes_document(DatabaseWorker& db, std::string_view numero) {
    std::unordered_map<std::int64_t, std::vector<TaxeCalculee>> taxes;
    // The left join keeps a stored tax whose type is gone. Only the rate and the amounts are
    // stored, so the way of calculating is the type's present one.
    for (const Row& ligne : db.fetch_all("SELECT t.*, y.type_calcul, y.base_calcul AS taxee_sur, y.base_assiette"
                                         " FROM lignes_documents l JOIN taxes_lignes_documents t ON t.ligne_document_id = l.id"
                                         " LEFT JOIN types_taxes y ON y.code = t.taxe_code"
                                         " WHERE l.document_numero = ? ORDER BY t.taxe_code",
                                         {numero}))
        taxes[ligne.entier("ligne_document_id")].push_back(lire_calculee(ligne));
    return taxes;
}

}  // namespace taxes_service

/*
 * Turns each category of pieces into fragments of SQL, kept in a `Definition`, from which the
 * lists, the search for free pieces and the totals are put together. `source` adds the tables to
 * read and the column that holds the project. As one `compte` condition serves both the list of a
 * project and its totals, the two agree on what counts. Values are bound by position, so `params`
 * has to be filled in the order in which the marks stand in the text.
 */
#include "services/projets/pieces_projet.h"

#include "base/textes.h"
#include "db/marques.h"
#include "db/query_builder.h"
#include "modules/documents_model.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"

#include <algorithm>

namespace pieces_projet {

namespace {

// `recapitulatifs` also reads this list, to drop the other types that share the same table.
const std::vector<std::string> FACTURES = {"FACTURE_VENTE", "RETOUR_VENTE", "AVOIR_FINANCIER", "FACTURE_ACHAT", "RETOUR_ACHAT"};
const std::vector<std::string> AUTRES = {"DEVIS_PROFORMA", "BON_COMMANDE_CLI", "BON_LIVRAISON_CLI", "BON_COMMANDE_FOU",
                                         "BON_RECEPTION"};

/// One category in SQL; `p` is the piece everywhere.
struct Definition {
    const char* table;
    std::string colonnes;     // that its list shows
    // Glued right behind the alias `p`, hence the leading space of each. `recapitulatifs` does not
    // add them, so `compte`, `ht` and `ttc` may only use `p`, subqueries and, for payslips, `r`.
    std::string jointures;    // what they need
    std::string rattachable;  // which of these a project may take
    std::string compte;       // which of these count
    // Those of payslips need `r`, which exists only in the tables that `source` gives;
    // `candidates` has no such row and leaves them out.
    std::string ht, ttc;
    std::vector<std::string> cherche;
    std::string ordre;
};

// COALESCE keeps the engines from searching by a column that leaves most of the table: pieces of a project are found by its
// code, free ones by their date.
constexpr const char* LIBRE = "COALESCE(p.projet_code, '') = ''";

/// What people call the record that a column of the piece refers to.
std::string nom(const std::string& table, const std::string& colonne) {
    // Falls back on the code itself when no record bears it or when its name is null. A subquery
    // needs no join, so the fragment can stand in a list of columns by itself.
    return "COALESCE((SELECT n.libelle FROM " + table + " n WHERE n.code = p." + colonne + "), p." + colonne + ")";
}

// Invoices and other documents differ here by `compte` alone; `portee` tells their types apart.
// Both amounts go through `signe`, so that a credit note takes away from a plain sum.
Definition document(const std::string& compte) {
    return {.table = "entetes_documents",
            .colonnes = "p.id, p.numero, p.type_document, p.statut, p.date_document, p.tiers_nom, p.objet",
            .jointures = "",
            .rattachable = "p.deleted = 0 AND p.statut <> 'ANNULE'",
            .compte = compte,
            .ht = reste_a_payer::signe("p.total_net_ht", "p.type_document"),
            .ttc = reste_a_payer::signe("p.total_ttc", "p.type_document"),
            .cherche = {"p.numero", "p.tiers_nom", "p.objet", "p.reference_externe"},
            .ordre = "p.date_document DESC, p.numero DESC"};
}

// Built at the first call and kept until the program ends, so callers may hold the reference. In
// the value of an exit, NULLIF turns a 0 into a null, which lets COALESCE go on to the next
// source: with no value, no unit price, 3 articles and an earlier average of 12.5, the third one
// gives 37.5. The last resort is 0.
const Definition& definition(Categorie categorie) {
    // What an exit cost: its own value, else its price, else the average cost of the day, else that of today, else what its
    // article is bought at.
    static const std::string VALEUR =
        "COALESCE(NULLIF(p.valeur_totale_ht, 0), NULLIF(p.quantite * p.prix_unitaire_ht, 0), NULLIF(p.quantite * "
        "p.prix_moyen_avant, 0),"
        " p.quantite * NULLIF((SELECT MAX(s.prix_moyen_pondere) FROM stocks s WHERE s.article_code = p.article_code"
        " AND s.depot_code = p.depot_source_code), 0),"
        " p.quantite * (SELECT x.prix_achat_ht FROM articles x WHERE x.code = p.article_code), 0)";
    // Shown whole as `cout`, and weighted by the share for the amounts: 2000 gross and 800 of
    // contributions make 2800, of which a project that bears 25 % counts 700.
    static const std::string COUT = "(p.salaire_brut + p.cotisations_patronales)";
    // Neither what an expense paid, nor money that goes to another wallet or to its owner.
    static const std::string DEBOURSE =
        std::string("p.sens = '") + reglements_model::SENS_SORTIE +
        "' AND p.type_reglement IN ('PAIEMENT_TAXE', 'AUTRE') AND (p.notes IS NULL OR p.notes NOT LIKE"
        " 'Dépense : %') AND p.statut NOT IN ('ANNULE', 'REFUSE') AND NOT EXISTS (SELECT 1 FROM"
        " operations_tresorerie o WHERE o.reglement_numero = p.numero)";
    // Stands for `rattachable` and for `compte` alike, so an exit that is offered also counts once
    // it is attached.
    static const std::string CONSOMMATION = "p.sens = 'SORTIE' AND p.type_mouvement IN ('MVT_SORTIE', 'AUTRE_SORTIE', 'PERTE')";
    // Entries are filled by position, in the order of the fields of `Definition`. Two conditions
    // differ on purpose for payslips: one that is not cancelled can be attached, but it counts
    // only once it is VALIDE or PAYE. The `1 = 0` of the other documents lists them without ever
    // counting them.
    static const std::map<Categorie, Definition> definitions = {
        {Categorie::FACTURES, document(reste_a_payer::comptes("p"))},
        {Categorie::AUTRES_DOCUMENTS, document("1 = 0")},
        {Categorie::DEPENSES,
         {"depenses",
          "p.id, p.numero, p.date_depense, p.libelle, p.beneficiaire, p.statut, " + nom("categories_depenses", "categorie_code") +
              " AS categorie",
          "",
          "p.statut <> 'ANNULE'",
          "p.statut <> 'ANNULE'",
          "p.montant_ht",
          "p.montant_ttc",
          {"p.numero", "p.libelle", "p.beneficiaire"},
          "p.date_depense DESC, p.numero DESC"}},
        {Categorie::DECAISSEMENTS,
         {"reglements",
          "p.id, p.numero, p.type_reglement, p.sens, p.date_reglement, p.tiers_nom, p.statut, p.notes, " +
              nom("modes_paiement", "mode_paiement_code") + " AS mode_paiement",
          "",
          DEBOURSE,
          DEBOURSE,
          "p.montant",
          "p.montant",
          {"p.numero", "p.tiers_nom", "p.notes"},
          "p.date_reglement DESC, p.numero DESC"}},
        {Categorie::SORTIES_STOCK,
         {"mouvements_stock",
          "p.id, p.numero, p.type_mouvement, p.date_mouvement, p.article_code, a.designation, p.quantite, p.lot_numero,"
          " p.motif, " +
              nom("depots", "depot_source_code") + " AS depot",
          " LEFT JOIN articles a ON a.code = p.article_code",
          CONSOMMATION,
          CONSOMMATION,
          VALEUR,
          VALEUR,
          {"p.numero", "p.article_code", "a.designation", "p.motif", "p.document_numero"},
          "p.date_mouvement DESC, p.numero DESC"}},
        {Categorie::BULLETINS,
         {"bulletins_paie",
          "p.id, p.numero, p.employe_code, e.nom, e.prenom, p.periode_debut, p.periode_fin, p.statut, " + COUT +
              " AS cout,"
              " COALESCE((SELECT SUM(t.pourcentage) FROM projets_bulletins_paie t WHERE t.bulletin_id = p.id), 0) AS reparti",
          " LEFT JOIN employes e ON e.code = p.employe_code",
          "p.statut <> 'ANNULE'",
          "p.statut IN ('VALIDE', 'PAYE')",
          COUT + " * r.pourcentage / 100",
          COUT + " * r.pourcentage / 100",
          {"p.numero", "e.nom", "e.prenom", "p.employe_code"},
          "p.periode_debut DESC, p.numero DESC"}},
    };
    // A new category needs an entry above, or `at` throws.
    return definitions.at(categorie);
}

/// Where the pieces of projects are found: a payslip is shared between several.
struct Source {
    std::string tables, projet;
};
// For payslips `r` is the share and `p` the payslip, so `p.id` remains the id of the payslip and
// the amounts can read `r.pourcentage`. A payslip shared by two projects gives one row to each.
Source source(Categorie categorie) {
    if (categorie == Categorie::BULLETINS)
        return {"projets_bulletins_paie r JOIN bulletins_paie p ON p.id = r.bulletin_id", "r.projet_code"};
    return {std::string(definition(categorie).table) + " p", "p.projet_code"};
}

// The other documents are left out: they never count, and they live in the table that the invoices
// already read.
constexpr Categorie COMPTEES[] = {Categorie::FACTURES, Categorie::DEPENSES, Categorie::DECAISSEMENTS, Categorie::SORTIES_STOCK,
                                  Categorie::BULLETINS};

// Gives a reference, so that the caller adds to the line in place. What is none of the three named
// types falls on the credit notes of sales, which suits RETOUR_VENTE and AVOIR_FINANCIER; other
// types have to be dropped before the call.
Montants& ligne(Recapitulatif& r, Categorie categorie, std::string_view type_document) {
    switch (categorie) {
        case Categorie::DEPENSES: return r.depenses;
        case Categorie::DECAISSEMENTS: return r.decaissements;
        case Categorie::SORTIES_STOCK: return r.sorties_stock;
        case Categorie::BULLETINS: return r.salaires;
        default:
            return type_document == "FACTURE_VENTE"   ? r.ventes
                   : type_document == "FACTURE_ACHAT" ? r.achats
                   : type_document == "RETOUR_ACHAT"  ? r.avoirs_achats
                                                      : r.avoirs_ventes;
    }
}

}  // namespace

std::string_view table(Categorie categorie) {
    return definition(categorie).table;
}

const std::vector<std::string>& types_documents(Categorie categorie) {
    return categorie == Categorie::FACTURES ? FACTURES : AUTRES;
}

// Lists ------------------------------------------------------------------------------------------------------------------

/// Which rows of its table a category holds: the documents of its types, all of the others.
static std::string portee(Categorie categorie, Params& params) {
    // Always true, so that callers can join it with AND without a special case; nothing is bound
    // then.
    if (categorie != Categorie::FACTURES && categorie != Categorie::AUTRES_DOCUMENTS) return "1 = 1";
    const auto& types = types_documents(categorie);
    // Bound here, in step with the marks returned below. The caller must place the text after the
    // marks it has already bound and before those it binds next.
    params.insert(params.end(), types.begin(), types.end());
    return "COALESCE(p.type_document, '') IN (" + marques(types.size()) + ")";
}

std::vector<Row> rattachees(DatabaseWorker& db, Categorie categorie, std::string_view projet) {
    const Definition& d = definition(categorie);
    const Source s = source(categorie);
    const std::string part =
        categorie == Categorie::BULLETINS ? ", r.pourcentage, r.unite_temps, r.temps_passe, r.temps_total" : "";
    // The project comes first because its mark does; `portee` then appends the types. Invoices
    // thus bind six values for six marks.
    Params params{projet};
    const std::string condition = s.projet + " = ? AND " + portee(categorie, params);
    // A piece that doesn't count keeps its amounts and has `compte` at 0, so whoever adds up these
    // rows must look at `compte` first.
    return db.fetch_all("SELECT " + d.colonnes + part + ", " + d.ht + " AS ht, " + d.ttc + " AS ttc, CASE WHEN " + d.compte +
                            " THEN 1 ELSE 0 END AS compte FROM " + s.tables + d.jointures + " WHERE " + condition + " ORDER BY " +
                            d.ordre,
                        params);
}

std::vector<Row> candidates(DatabaseWorker& db, Categorie categorie, std::string_view projet, std::string_view recherche,
                            std::int64_t limite) {
    const Definition& d = definition(categorie);
    Params params;
    std::string condition = portee(categorie, params) + " AND " + d.rattachable,
                montants = ", " + d.ht + " AS ht, " + d.ttc + " AS ttc";
    if (categorie == Categorie::BULLETINS) {
        montants.clear();  // they depend on the share
        // A payslip borne at 60 % elsewhere is still offered, one whose shares reach 100 is not.
        // One that this project bears already is left out even if a part of it is free.
        condition +=
            " AND COALESCE((SELECT SUM(t.pourcentage) FROM projets_bulletins_paie t WHERE t.bulletin_id = p.id), 0) < 100"
            " AND NOT EXISTS (SELECT 1 FROM projets_bulletins_paie t WHERE t.bulletin_id = p.id AND t.projet_code = ?)";
        params.push_back(projet);
    } else {
        // Other pieces have a single project, so being free is enough and `projet` is not used.
        condition += std::string(" AND ") + LIBRE;
    }
    // Each word must be found in at least one column, but two words may be found in different
    // ones. An empty word adds no condition, and an empty search keeps all that can be attached.
    for (const std::string& mot : decouper(recherche, " ")) {
        if (mot.empty()) continue;
        std::vector<std::string> colonnes;
        for (const std::string& colonne : d.cherche) colonnes.push_back(db.mot_expr(colonne, mot, params));
        condition += " AND (" + joindre(colonnes, " OR ") + ")";
    }
    return db.fetch_all("SELECT " + d.colonnes + montants + " FROM " + std::string(d.table) + " p" + d.jointures + " WHERE " +
                            condition + " ORDER BY " + d.ordre,
                        params, {.limit = limite, .offset = {}});
}

// Counts every row that bears the code, whatever its type or status: drafts and cancelled pieces
// too, and a payslip once for the share of this project.
std::int64_t nombre(DatabaseWorker& db, std::string_view projet) {
    std::int64_t nombre = 0;
    for (const char* table : {"entetes_documents", "depenses", "reglements", "mouvements_stock", "projets_bulletins_paie"})
        nombre += db.table(table).where("projet_code", "=", projet).count();
    return nombre;
}

// What it earns ------------------------------------------------------------------------------------------------------------

std::optional<double> Recapitulatif::taux_marge() const {
    // Products of 1000 and charges of 750 give 25; a loss gives a negative rate when products are
    // positive. Only `ht` is used, and products of 0 are kept from dividing.
    return produits().ht == 0 ? std::nullopt : std::optional(marge().ht / produits().ht * 100);
}

// Goes past 100 once the budget is overspent: charges of 1200 on 1000 give 120. A negative budget
// is treated as none.
std::optional<double> Recapitulatif::budget_consomme(double budget) const {
    return budget <= 0 ? std::nullopt : std::optional(charges().ht / budget * 100);
}

Recapitulatif recapitulatif(DatabaseWorker& db, const std::string& projet) {
    // The `[]` of the map gives a summary full of zeros for a project that is not there.
    return recapitulatifs(db, {projet})[projet];
}

std::map<std::string, Recapitulatif> recapitulatifs(DatabaseWorker& db, const std::vector<std::string>& projets) {
    // Bounds the values bound to one query. 1000 projects make lots of 400, 400 and 200, each read
    // by one query per counted category, so 15 in all.
    constexpr std::size_t LOT = 400;
    std::map<std::string, Recapitulatif> tous;
    for (std::size_t debut = 0; debut < projets.size(); debut += LOT) {
        Params codes;
        for (std::size_t i = debut; i < std::min(debut + LOT, projets.size()); ++i) codes.push_back(projets[i]);
        for (const Categorie categorie : COMPTEES) {
            const Definition& d = definition(categorie);
            const Source s = source(categorie);
            // Only invoices are grouped by type as well, since each type has its own line in the
            // summary.
            const std::string type = categorie == Categorie::FACTURES ? ", p.type_document" : "";
            // What doesn't count adds 0 instead of being filtered out, so a project whose only
            // expense is cancelled still gets its entry, with zeros.
            const auto somme = [&](const std::string& montant) {
                return "SUM(CASE WHEN " + d.compte + " THEN " + montant + " ELSE 0 END)";
            };
            for (const Row& r :
                 db.table(s.tables)
                     .select(s.projet + " AS projet" + type + ", " + somme(d.ht) + " AS ht, " + somme(d.ttc) + " AS ttc")
                     .where_in(s.projet, codes)
                     .group_by(s.projet + type)
                     .get()) {
                // Quotes, orders and the like come from the same table. They are dropped before
                // `tous[...]`, which would create an entry for them.
                if (!type.empty() && std::ranges::find(FACTURES, r.texte("type_document")) == FACTURES.end()) continue;
                // Credit notes stand on a line of their own, which is taken away.
                const bool avoir = !type.empty() && !r.texte("type_document").starts_with("FACTURE");
                Montants& m = ligne(tous[r.texte("projet")], categorie, r.texte("type_document"));
                // The sums of credit notes are already negative through `signe`; taking them away
                // makes their line positive, as `produits` and `charges` expect. Sales of 1000 and
                // a credit note of 100, summed as -100, give lines of 1000 and 100, so products of
                // 900.
                m = avoir ? m - Montants{r.reel("ht"), r.reel("ttc")} : m + Montants{r.reel("ht"), r.reel("ttc")};
            }
        }
    }
    return tous;
}

}  // namespace pieces_projet

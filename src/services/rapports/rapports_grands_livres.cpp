// The ledgers: what each client and each supplier was invoiced, gave back and paid, with the balance that it leaves, and the same
// for what stands in the stock. Balances begin with what was owed before the period: the last one is what is owed.

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/articles_model.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "modules/stock_model.h"
#include "modules/tiers_model.h"
#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "services/rapports/mise_en_tableau.h"
#include "services/stock/grand_livre_stock.h"
#include "utils/affichage.h"

#include <algorithm>
#include <cmath>

namespace rapports {

namespace {

using namespace vn_theme;
using namespace documents_comptes;
using tiers_model::CLIENT;
using tiers_model::FOURNISSEUR;
using tiers_model::Type;

// The choice "" is the view that opens first, and it differs: it means the detail for clients and
// suppliers but the balances for the stock. So grand_livre tests for SOLDES, stocks for DETAIL,
// and whatever else comes falls to the default.
constexpr const char *SOLDES = "SOLDES", *DETAIL = "DETAIL";
Filtre vue(std::vector<Entree> vues) {
    return {.genre = Filtre::CHOIX, .libelle = a_traduire("Vue"), .nom = "vue", .entrees = std::move(vues), .largeur = 100};
}

// The reports at the end copy this filter and FAMILLE while they are being built. Objects of one
// source file are built from top to bottom, so both must stay above them.
const Filtre DETAIL_D_ABORD = vue({{a_traduire("Détail"), ""}, {a_traduire("Soldes"), SOLDES}});

std::vector<Entree> familles(DatabaseWorker& db) {
    std::vector<Entree> entrees;
    for (const auto& f : modeles::choix_parmi(db, FAMILLES_ARTICLES, articles_model::familles_hors_abonnement()))
        entrees.push_back({f.libelle, f.valeur.texte()});
    return entrees;
}
// The value "" stands for no family: documents() then adds no condition.
const Filtre FAMILLE{.genre = Filtre::CHOIX,
                     .libelle = a_traduire("Famille"),
                     .nom = "famille",
                     .entrees = {{a_traduire("Toutes familles"), ""}},
                     .lire = familles,
                     .largeur = 160};

// Clients and suppliers -----------------------------------------------------------------------------------------------------

/// Their documents on `e` and payments on `r`.
struct Compte {
    // Must stay the first member: the three below are worked out from it, and members are
    // initialised in the order of their declaration. Compte{TYPE} gives this one alone.
    const Type type;
    const bool client = type == CLIENT;
    const std::string table = client ? "clients" : "fournisseurs";
    // An SQL expression on the row `r`, summed by par_tiers and read row by row by lire_lignes. A
    // positive result lowers the balance, a negative one raises it.
    const std::string regle = tiers_model::regle(type);

    /// Those that hold an article of the family that was chosen; payments are of no family.
    std::string documents(DatabaseWorker& db, const Periode& periode, const Demande& d, Params& valeurs) const {
        // Returns what follows FROM, with its conditions, and adds the values of its question
        // marks to `valeurs`; the caller puts the columns before it and the grouping or order
        // after it.
        Condition c = documents_comptes::documents(client ? Sens::VENTE : Sens::ACHAT, periode);
        c.et("e.tiers_type = ?", {tiers_model::nom(type)});
        // A document counts with its whole total as soon as one line is of the family: 100 of one
        // family and 50 of another make 150 under either. EXISTS keeps it to one row; a join would
        // give a document with two such lines twice and double its sum.
        if (const auto famille = d.choisi("famille"); !famille.empty())
            c.et(
                "EXISTS (SELECT 1 FROM lignes_documents l JOIN articles a ON a.code = l.article_code WHERE l.document_numero ="
                " e.numero AND l.deleted = 0 AND a.famille_code = ?)",
                {famille});
        return "entetes_documents e WHERE " + parmi(db, c, "e.tiers_id", d.recherche, valeurs);
    }
    std::string reglements(DatabaseWorker& db, const Periode& periode, const Demande& d, Params& valeurs) const {
        // Cancelled and refused payments stay out of the sums and of the lines alike, since
        // par_tiers and lire_lignes both read through here.
        Condition c{"r.statut NOT IN ('ANNULE', 'REFUSE')"};
        c.et("r.tiers_type = ?", {tiers_model::nom(type)}).dans("r.date_reglement", periode);
        return "reglements r WHERE " + parmi(db, c, "r.tiers_id", d.recherche, valeurs);
    }
    /// As his record names him now, else as this row does.
    std::string nom(const std::string& alias) const {
        // The fallback serves where the record is gone or has no name. `alias` is `e` or `r`, as
        // both tables carry tiers_id and tiers_nom.
        return "COALESCE((SELECT t.raison_sociale FROM " + table + " t WHERE t.id = " + alias + ".tiers_id), " + alias +
               ".tiers_nom) AS nom";
    }

private:
    /// Those whom somebody looks for are found first: an index then gives their rows alone.
    std::string parmi(DatabaseWorker& db, Condition& c, const char* tiers, const std::string& qui, Params& valeurs) const {
        // A blank search adds no condition, so all parties are read. Otherwise the values of the
        // inner condition go into `c` along with its text, which keeps them in the order of the
        // question marks.
        if (!rogner(qui).empty()) {
            Condition cherches;
            cherches.cherche(db, qui, {"t.code", "t.raison_sociale"});
            c.et(std::string(tiers) + " IN (SELECT t.id FROM " + table + " t WHERE " + cherches.sql + ")", cherches.valeurs);
        }
        // Added at the end, not put in place of what is there: who uses one Params for two queries
        // must empty it between them.
        valeurs.insert(valeurs.end(), c.valeurs.begin(), c.valeurs.end());
        return c.sql;
    }
};

// What one party did in the period, and in `report` what was left from before it. The signs are
// the same for both kinds: a positive balance is owed by a client, or owed to a supplier.
struct Mouvements {
    double report = 0, factures = 0, retours = 0, regles = 0;

    // With 100 from before, 250 invoiced, 50 given back and 120 paid, the balance is 180. Rounding
    // comes last, on the result, so that the remainders of binary fractions do not show.
    double solde() const { return arrondi(report + factures - retours - regles, 2); }
};
/// The day before, or nothing where the period has no beginning.
std::optional<Periode> avant(const Periode& periode) {
    // A period that starts on the first of a month gives everything up to the last day of the
    // month before. Where the beginning cannot be read there is no earlier period, and callers
    // then write no opening balance.
    const auto debut = Date::lire(periode.debut);
    return debut ? std::optional(Periode{"", debut->plus_jours(-1).texte()}) : std::nullopt;
}

// The sums behind both views: soldes shows them by party, detail takes from them its opening
// balance and the totals of what it does not show.
std::map<std::int64_t, Mouvements> par_tiers(DatabaseWorker& db, const Compte& compte, const Demande& d) {
    std::map<std::int64_t, Mouvements> tiers;
    const Devise devise(db);  // what no coin pays is owed by nobody
    // Runs once for what came before and once for the period, on the same map. A party found by
    // one query alone still gets its entry, with zero for the rest. With `reporter` documents and
    // payments melt into the one figure `report`; without it each keeps its own.
    const auto sommer = [&](const Periode& periode, bool reporter) {
        Params valeurs;
        const std::string rend = "e.type_document IN (" + reste_a_payer::types_qui_rendent() + ")";
        const std::string documents = compte.documents(db, periode, d, valeurs);
        // Each document is rounded before the sum, not the sum afterwards, because lire_lignes
        // rounds line by line: the balance of the last line must meet the one found here.
        const std::string total = devise.arrondir_sql("e.total_ttc");
        for (const Row& r : db.fetch_all("SELECT e.tiers_id, SUM(CASE WHEN " + rend + " THEN 0 ELSE " + total +
                                             " END) AS factures, SUM(CASE WHEN " + rend + " THEN " + total +
                                             " ELSE 0 END) AS retours FROM " + documents + " GROUP BY e.tiers_id",
                                         valeurs)) {
            Mouvements& m = tiers[r.entier("tiers_id")];
            if (reporter)
                m.report += r.reel("factures") - r.reel("retours");
            else
                m.factures = r.reel("factures"), m.retours = r.reel("retours");
        }
        // Without this the values of the documents' conditions would stand before those of the
        // payments and be bound to the wrong question marks.
        valeurs.clear();
        const std::string reglements = compte.reglements(db, periode, d, valeurs);
        for (const Row& r : db.fetch_all(
                 "SELECT r.tiers_id, SUM(" + compte.regle + ") AS regles FROM " + reglements + " GROUP BY r.tiers_id", valeurs)) {
            Mouvements& m = tiers[r.entier("tiers_id")];
            reporter ? m.report -= r.reel("regles") : m.regles = r.reel("regles");
        }
    };
    // Without an earlier period `report` stays at zero and all that was ever done stands in the
    // columns of the period.
    if (const auto precedente = avant(d.periode)) sommer(*precedente, true);
    sommer(d.periode, false);
    // Only a party with nothing old and nothing new is dropped. One who was invoiced 100 and paid
    // 100 in the period stays, with a balance of zero. The old balance is a difference of sums and
    // may keep a tiny remainder, so it is rounded before it is tested.
    std::erase_if(tiers, [](const auto& t) {
        const Mouvements& m = t.second;
        return std::abs(arrondi(m.report, 2)) < DEMI_CENTIME && m.factures == 0 && m.retours == 0 && m.regles == 0;
    });
    return tiers;
}

/// "SOLDE DÉBITEUR" for a client who owes, "SOLDE CRÉDITEUR" for a supplier who is owed.
std::string libelle_solde(const Compte& compte, double solde) {
    // Minus 30 turns the side round: creditor for a client, debtor for a supplier. Zero goes with
    // the positive side. As the label tells the side, detail and separer write the amount beside
    // it without its sign.
    return (solde >= 0) == compte.client ? tr("SOLDE DÉBITEUR") : tr("SOLDE CRÉDITEUR");
}

// One row for each party that par_tiers kept, by name, with the totals below and four figures.
Reponse soldes(DatabaseWorker& db, const Compte& compte, const Demande& d) {
    const auto tiers = par_tiers(db, compte, d);
    std::map<std::int64_t, std::string> noms;
    // All names are read in one query rather than one for each party; an id that the table does
    // not hold gets an empty name.
    db.parcourir("SELECT id, raison_sociale FROM " + compte.table, {}, [&](const Row& t) {
        noms[t.entier("id")] = t.texte("raison_sociale");
        return true;
    });
    std::vector<Row> rows;
    double solde = 0;
    for (const auto& [id, m] : tiers) {
        rows.push_back({{"id", id},
                        {"nom", noms[id]},
                        {"report", arrondi(m.report, 2)},
                        {"factures", m.factures},
                        {"retours", m.retours},
                        {"regles", m.regles},
                        {"solde", m.solde()}});
        // Adds the rounded balances, as they are shown, so that the net figure is the sum of the
        // column.
        solde += m.solde();
    }
    // The map gave the rows by id and the sort is stable, so parties of the same name stay in the
    // order of their ids.
    std::ranges::stable_sort(rows, {}, [](const Row& r) { return r.texte("nom"); });
    Reponse r = mettre_en_tableau(
        "",
        {{"nom", compte.client ? a_traduire("Client") : a_traduire("Fournisseur"), Donnee::TEXTE, 240, "—"},
         {"report", a_traduire("Report"), Donnee::MONTANT, 120, "—"},
         {"factures", compte.client ? a_traduire("Total Facturé") : a_traduire("Total Achats"), Donnee::MONTANT, 120, "—"},
         {"retours", compte.client ? a_traduire("Retours/Avoirs") : a_traduire("Retours"), Donnee::MONTANT, 120, "—"},
         {"regles", compte.client ? a_traduire("Total Réglé") : a_traduire("Total Payé"), Donnee::MONTANT, 120, "—"},
         {"solde", a_traduire("Solde"), Donnee::MONTANT, 120}},
        rows);
    totaliser(r.tableau, {"report", "factures", "retours", "regles", "solde"});
    // The first column holds the names, so the first total is free for the label. The test is
    // needed because front() on an empty list is undefined.
    if (!r.tableau.totaux.empty()) r.tableau.totaux.front() = libelle_solde(compte, solde);
    ouvrir(r, rows, "", "id");
    // What lowers the balance is given back or paid, so both make up the credit of a client, or
    // what was paid to a supplier.
    const double factures = somme(rows, "factures"), rendus = somme(rows, "retours") + somme(rows, "regles");
    r.tableau.figures = {{compte.client ? tr("Total débit") : tr("Total dû"), factures, Donnee::MONTANT},
                         {compte.client ? tr("Total crédit") : tr("Total payé"), rendus, Donnee::MONTANT},
                         {tr("Solde net"), solde, Donnee::MONTANT},
                         {compte.client ? tr("Nb clients") : tr("Nb fournisseurs"), std::ssize(rows), Donnee::ENTIER}};
    return r;
}

// One document or one payment, in a form common to both, so that they can be sorted together and
// added up by the same loop.
struct Ligne {
    std::int64_t tiers;
    std::string jour, numero, type, nom;
    double plus = 0, moins = 0;  // what the party owes more, and less; for a supplier what he is owed
    // A document is opened by its type and number, a payment by its id.
    Cible cible;
};
/// Documents and payments day by day.
std::vector<Ligne> lire_lignes(DatabaseWorker& db, const Compte& compte, const Demande& d) {
    // The limit holds for each of the two queries, as neither knows how many rows the other gives.
    // The first 100 of both together are surely among the first 100 of each, so up to 200 lines
    // may come back, and detail cuts them after the sort.
    const Page page = montrees(d) ? Page{montrees(d), {}} : Page{};
    auto types = noms_des_types(db);
    std::vector<Ligne> lignes;
    Params valeurs;
    const Devise devise(db);
    const std::string documents = compte.documents(db, d.periode, d, valeurs);
    for (const Row& r : db.fetch_all("SELECT e.tiers_id, e.date_document, e.numero, e.type_document, e.total_ttc, " +
                                         compte.nom("e") + " FROM " + documents + " ORDER BY e.date_document, e.id",
                                     valeurs, page)) {
        const std::string type = r.texte("type_document");
        // What gives money back lowers the balance, so its amount goes to `moins` and leaves
        // `plus` at zero.
        const bool rend = reste_a_payer::rend_l_argent(type);
        const double montant = devise.arrondir(r.reel("total_ttc"));
        lignes.push_back({r.entier("tiers_id"),
                          r.texte("date_document").substr(0, 10),
                          r.texte("numero"),
                          types[type],
                          r.texte("nom"),
                          rend ? 0 : montant,
                          rend ? montant : 0,
                          {type, r["numero"]}});
    }
    valeurs.clear();
    const std::string reglements = compte.reglements(db, d.periode, d, valeurs);
    for (const Row& r :
         db.fetch_all("SELECT r.tiers_id, r.id, r.date_reglement, r.numero, r.type_reglement, r.notes, " + compte.nom("r") +
                          ", " + compte.regle + " AS regle FROM " + reglements + " ORDER BY r.date_reglement, r.id",
                      valeurs, page)) {
        // The sign picks the column: 80 gives 80 in `moins`, minus 80 gives 80 in `plus`. So
        // neither column takes a negative payment.
        const double regle = r.reel("regle");
        lignes.push_back({r.entier("tiers_id"),
                          r.texte("date_reglement").substr(0, 10),
                          r.texte("numero"),
                          tr(reglements_model::libelle(r)),
                          r.texte("nom"),
                          std::max(0.0, -regle),
                          std::max(0.0, regle),
                          {"encaissements", r["id"]}});
    }
    // What was sold before what was paid for it, on one day.
    std::ranges::stable_sort(lignes, {}, &Ligne::jour);
    return lignes;
}

/// The whole account of each party, one after the other, from what he owed before to what he owes after: under his name on paper,
/// in rows that can be sorted and added up in a spreadsheet.
void separer(DatabaseWorker& db, const Compte& compte, const Demande& d, const std::map<std::int64_t, Mouvements>& tiers,
             std::vector<Ligne> lignes, Tableau& tableau) {
    // The pointers lead into `lignes`, which must not grow or be sorted from here on. Within each
    // account the lines keep their order by day.
    std::map<std::int64_t, std::vector<const Ligne*>> les_siennes;
    for (const Ligne& l : lignes) les_siennes[l.tiers].push_back(&l);
    std::vector<std::pair<std::string, std::int64_t>> noms;
    db.parcourir("SELECT id, raison_sociale FROM " + compte.table, {}, [&](const Row& t) {
        // Keeps those that par_tiers kept, so `tiers.at(id)` below always finds its entry.
        if (tiers.contains(t.entier("id"))) noms.emplace_back(t.texte("raison_sociale"), t.entier("id"));
        return true;
    });
    // Equal names are told apart by id, since a sort needs a strict order and this one is not
    // stable.
    std::ranges::sort(noms, [](const auto& a, const auto& b) {
        const int ordre = comparer(a.first, b.first);
        return ordre != 0 ? ordre < 0 : a.second < b.second;
    });
    const auto ecrire = [&](std::vector<Value> valeurs, LigneTableau::Rang rang = LigneTableau::DETAIL) {
        tableau.lignes.emplace_back(std::move(valeurs), rang);
    };
    for (const auto& [nom, id] : noms) {
        const Mouvements& m = tiers.at(id);
        // Starts from the balance before rounding; only what is written is rounded, so that no
        // error grows from line to line.
        double solde = m.report, plus = 0, moins = 0;
        if (d.papier) ecrire({"", nom}, LigneTableau::TITRE);
        if (avant(d.periode)) ecrire({d.periode.debut, "", tr("Report"), nom, {}, {}, arrondi(solde, 2)});
        // A party with an old balance and no movement has no lines here: the index makes an empty
        // list, and the opening balance still stands in its account.
        for (const Ligne* l : les_siennes[id]) {
            solde += l->plus - l->moins;
            plus += l->plus, moins += l->moins;
            // On paper the name already stands above the account; in a spreadsheet it is repeated,
            // so that a row still tells whose it is after sorting. What raises the balance is a
            // debit for a client and a credit for a supplier.
            ecrire({l->jour, l->numero, l->type, d.papier ? "" : nom, compte.client ? l->plus : l->moins,
                    compte.client ? l->moins : l->plus, arrondi(solde, 2)});
        }
        // On paper alone: in a spreadsheet, a total among the rows would be counted again by
        // whoever adds up the column.
        if (d.papier)
            ecrire({"", "", libelle_solde(compte, solde), "", compte.client ? plus : moins, compte.client ? moins : plus,
                    std::abs(arrondi(solde, 2))},
                   LigneTableau::TOTAL);
    }
}

/// Each with the balance after it.
Reponse detail(DatabaseWorker& db, const Compte& compte, const Demande& d) {
    Mouvements tous;
    std::map<std::int64_t, Mouvements> tiers;
    // When only a first page is asked for, the sums are skipped. `tiers` then stays empty, so the
    // rows below get no balance and the answer leaves before the totals.
    if (!d.premieres) tiers = par_tiers(db, compte, d);
    for (const auto& [id, m] : tiers)
        tous.report += m.report, tous.factures += m.factures, tous.retours += m.retours, tous.regles += m.regles;
    // A limit of zero means that all lines are shown.
    const std::int64_t nombre = std::ssize(tiers), limite = montrees(d);
    std::vector<Ligne> lignes = lire_lignes(db, compte, d);
    // Strictly fewer, because each query stops at the limit: with a limit of 500, 500 lines or
    // more may hide others. Exactly 500 is therefore taken as cut, even where nothing follows.
    const bool toutes = !limite || std::ssize(lignes) < limite;
    if (!toutes) lignes.resize(static_cast<std::size_t>(limite));

    // A client owes on the debit side, a supplier is owed on the credit side.
    Reponse r{.tableau = {.titre = {},
                          .colonnes = {{"jour", a_traduire("Date"), Donnee::DATE, 90},
                                       {"numero", a_traduire("N° Pièce"), Donnee::TEXTE, 130},
                                       {"type", a_traduire("Type"), Donnee::TEXTE, 150},
                                       {"libelle", a_traduire("Libellé"), Donnee::TEXTE, 200, "—"},
                                       {"debit", a_traduire("Débit"), Donnee::MONTANT, 110, "—"},
                                       {"credit", a_traduire("Crédit"), Donnee::MONTANT, 110, "—"},
                                       {"solde", a_traduire("Solde"), Donnee::MONTANT, 120}}}};
    double solde = tous.report, plus = 0, moins = 0;
    if (d.papier || d.tableur) {
        separer(db, compte, d, tiers, std::move(lignes), r.tableau);
        // The lines are written by now; emptied, the list gives the loop below nothing to write a
        // second time, and the totals come from the sums instead.
        lignes.clear();
        solde = tous.solde(), plus = tous.factures, moins = tous.retours + tous.regles;
    } else if (avant(d.periode) && !d.premieres) {
        r.tableau.lignes.push_back({{d.periode.debut, "", "", tr("Report"), {}, {}, arrondi(solde, 2)}, LigneTableau::TOTAL});
        // `cibles` goes by the position of the row: the opening balance opens nothing but needs
        // its empty place, or each line below would open its neighbour.
        r.cibles.emplace_back();
    }
    // The balance runs through all the parties shown, mixed by day. From 100, an invoice of 50
    // gives 150 and a payment of 120 leaves 30. It is the account of one party only when the
    // search leaves just him.
    for (Ligne& l : lignes) {
        solde += l.plus - l.moins;
        plus += l.plus, moins += l.moins;
        r.tableau.lignes.push_back({l.jour, l.numero, l.type, l.nom, compte.client ? l.plus : l.moins,
                                    compte.client ? l.moins : l.plus, d.premieres ? Value() : Value(arrondi(solde, 2))});
        r.cibles.push_back(std::move(l.cible));
    }
    if (d.premieres) return r;
    if (!toutes) {
        dire_les_premieres(r.tableau);
        // The loop stopped at the last line shown; the totals must speak for the whole period, so
        // they are taken from the sums of par_tiers.
        solde = tous.solde(), plus = tous.factures, moins = tous.retours + tous.regles;
    }
    r.tableau.totaux = {"",
                        "",
                        "",
                        libelle_solde(compte, solde),
                        compte.client ? plus : moins,
                        compte.client ? moins : plus,
                        std::abs(arrondi(solde, 2))};
    // Here the net balance keeps its sign, as no label beside it tells the side.
    r.tableau.figures = {{compte.client ? tr("Total débit") : tr("Total dû"), plus, Donnee::MONTANT},
                         {compte.client ? tr("Total crédit") : tr("Total payé"), moins, Donnee::MONTANT},
                         {tr("Solde net"), arrondi(solde, 2), Donnee::MONTANT},
                         {compte.client ? tr("Nb clients") : tr("Nb fournisseurs"), nombre, Donnee::ENTIER}};
    if (d.papier) {  // each name stands above its account
        // The label of the balance stands in the column of names, which the next line leaves out;
        // it moves to the column of types first, or it would go with it.
        r.tableau.totaux[2] = r.tableau.totaux[3];
        r.tableau = r.tableau.garder({0, 1, 2, 4, 5, 6});
    }
    return r;
}

// One function for each kind of party, so that both can be given to `.lire` with the same
// parameters.
template <Type TYPE>
Reponse grand_livre(DatabaseWorker& db, const Demande& d) {
    const Compte compte{TYPE};
    if (d.premieres && d.choisi("vue") == SOLDES) return {};  // sums have no first page
    Reponse r = d.choisi("vue") == SOLDES ? soldes(db, compte, d) : detail(db, compte, d);
    r.tableau.titre = compte.client ? tr("GRAND LIVRE CLIENTS") : tr("GRAND LIVRE FOURNISSEURS");
    // The family narrows the documents but not the payments. With 150 invoiced for the family and
    // 400 paid in all, the balance shows minus 250, and the reader must be told why. A remark that
    // is already there is kept.
    if (!d.choisi("famille").empty() && r.tableau.remarque.empty())
        r.tableau.remarque = tr("Les règlements comptent en entier : ils ne sont d'aucune famille.");
    return r;
}
/// The account of one party, behind his balance.
template <Type TYPE>
Reponse compte_du_tiers(DatabaseWorker& db, const Demande& d, const Value& id) {
    // A copy, since the demand is constant: the period and the family stay, so that the account
    // follows the balance it was opened from, and only the search changes to the code of this
    // party. The view does not matter, as detail is called directly.
    Demande un = d;
    if (const auto tiers = db.fetch_one(
            std::string("SELECT code FROM ") + (TYPE == CLIENT ? "clients" : "fournisseurs") + " WHERE id = ?", {id}))
        un.recherche = tiers->texte("code");
    return detail(db, Compte{TYPE}, un);
}

// Stock
// ---------------------------------------------------------------------------------------------------------------------------

Reponse stocks(DatabaseWorker& db, const Demande& d) {
    // The same columns serve both views. With the detail each article has a heading, an opening
    // balance, its movements and a closing row; without it, a single row.
    const bool en_detail = d.choisi("vue") == DETAIL;
    Reponse r{
        .tableau = {.titre = tr("GRAND LIVRE DES STOCKS"),
                    .colonnes = {{"date", a_traduire("Date"), Donnee::DATE, 90},
                                 {"numero", en_detail ? a_traduire("N° mouvement") : a_traduire("Code"), Donnee::TEXTE, 150},
                                 {"libelle", a_traduire("Libellé"), Donnee::TEXTE, 240},
                                 {"entree", a_traduire("Entrée"), Donnee::QUANTITE, 80, " "},
                                 {"sortie", a_traduire("Sortie"), Donnee::QUANTITE, 80, " "},
                                 {"solde", a_traduire("Solde"), Donnee::QUANTITE, 85},
                                 {"valeur_entree", a_traduire("Valeur entrée"), Donnee::COUT, 110, " "},
                                 {"valeur_sortie", a_traduire("Valeur sortie"), Donnee::COUT, 110, " "},
                                 {"valeur_solde", a_traduire("Valeur solde"), Donnee::COUT, 115}}}};
    // The rows of balances have no date, so they hold eight cells against nine in the detail; the
    // column goes to keep cells and headings in line.
    if (!en_detail) r.tableau.colonnes.erase(r.tableau.colonnes.begin());
    if (depots_autorises(db)) {  // it follows the goods of all depots
        r.tableau = lisible(std::move(r.tableau));
        r.tableau.remarque = tr("Cette consultation du stock global n'est pas disponible avec des dépôts restreints.");
        return r;
    }
    const std::string cherche = majuscules(rogner(d.recherche));
    if (d.premieres && !cherche.empty()) return {};  // they are looked for among all
    grand_livre_stock::Flux totaux;
    double valeur = 0;
    std::int64_t nombre = 0;
    const auto ajouter = [&](std::vector<Value> valeurs, LigneTableau::Rang rang = LigneTableau::DETAIL) {
        r.tableau.lignes.emplace_back(std::move(valeurs), rang);
    };
    // The limit is applied while the accounts are read, before the search below: that is why a
    // first page with a search was refused above.
    for (const auto& c : grand_livre_stock::comptes(
             db, {.debut = d.periode.debut, .fin = d.periode.fin, .famille_code = d.choisi("famille"), .limite = d.premieres})) {
        // An empty search is found at the start of any text, so it keeps every article. Code and
        // designation are searched as one text, in capitals on both sides, so that case does not
        // matter.
        if (majuscules(c.article_code + " " + c.designation).find(cherche) == std::string::npos) continue;
        ++nombre;
        totaux += c.totaux;
        valeur += c.solde.valeur;
        const auto& t = c.totaux;
        if (!en_detail) {
            ajouter({c.article_code, c.designation, t.entree, t.sortie, c.solde.quantite, t.valeur_entree, t.valeur_sortie,
                     c.solde.valeur});
            continue;
        }
        ajouter({"", c.article_code, c.designation}, LigneTableau::TITRE);
        ajouter({"", "", tr("Report"), {}, {}, c.report.quantite, {}, {}, c.report.valeur});
        for (const auto& l : c.lignes) {
            std::string libelle = tr(stock_model::libelle_mouvement(l.type_mouvement));
            // The number of the document tells more than the reason, which serves only where there
            // is no document.
            const std::string& precision = l.document_numero.empty() ? l.motif : l.document_numero;
            // A label "Vente" with document F12 becomes "Vente — F12"; a reason that merely
            // repeats the label is left out.
            if (!precision.empty() && precision != libelle) libelle += " — " + precision;
            ajouter({l.date, l.numero, libelle, l.entree, l.sortie, l.solde.quantite, l.valeur_entree, l.valeur_sortie,
                     l.solde.valeur});
        }
        ajouter({"", "", tr("Solde"), t.entree, t.sortie, c.solde.quantite, t.valeur_entree, t.valeur_sortie, c.solde.valeur},
                LigneTableau::TOTAL);
    }
    if (nombre && !d.premieres) {
        // The three columns of quantities stay blank, since pieces of one article and metres of
        // another do not add up; values do. There are eight cells, as in the view of balances, and
        // the next line adds one in front for the date.
        r.tableau.totaux = {"", tr("TOTAL"), {}, {}, {}, totaux.valeur_entree, totaux.valeur_sortie, valeur};
        if (en_detail) r.tableau.totaux.insert(r.tableau.totaux.begin(), "");
    }
    // Comes after the rows and totals, so that it covers them all; the figures are set afterwards
    // and go through cout_lisible one by one.
    r.tableau = lisible(std::move(r.tableau));
    r.tableau.figures = {{tr("Valeur des entrées"), cout_lisible(totaux.valeur_entree), Donnee::MONTANT},
                         {tr("Valeur des sorties"), cout_lisible(totaux.valeur_sortie), Donnee::MONTANT},
                         {tr("Valeur du stock (solde)"), cout_lisible(valeur), Donnee::MONTANT},
                         {tr("Nb articles"), nombre, Donnee::ENTIER}};
    return r;
}

}  // namespace

// The other rows for paper and spreadsheet are those of separer, which detail calls when the
// demand says so. The four colours go with the four figures that soldes and detail give, in the
// same order.
const Rapport GRAND_LIVRE_CLIENTS = {
    .id = "grand_livre_clients",
    .onglet = a_traduire("Grand Livre Clients"),
    .filtres = {{.genre = Filtre::RECHERCHE, .libelle = a_traduire("Client…")}, PERIODE, FAMILLE, DETAIL_D_ABORD},
    .lire = grand_livre<CLIENT>,
    .puces = {DANGER, SUCCESS, BLUE, BLUE_LIGHT},
    .premiere_page = true,
    .autre_tableur = true,
    .autre_papier = true,
    .pieces = compte_du_tiers<CLIENT>,
    .droit_pieces = "clients"};

// The same code as for clients, with the other type: Compte then reads the other table, and the
// debit and credit columns change places.
const Rapport GRAND_LIVRE_FOURNISSEURS = {
    .id = "grand_livre_fournisseurs",
    .onglet = a_traduire("Grand Livre Fournisseurs"),
    .filtres = {{.genre = Filtre::RECHERCHE, .libelle = a_traduire("Fournisseur…")}, PERIODE, FAMILLE, DETAIL_D_ABORD},
    .lire = grand_livre<FOURNISSEUR>,
    .puces = {DANGER, SUCCESS, BLUE, BLUE_LIGHT},
    .premiere_page = true,
    .autre_tableur = true,
    .autre_papier = true,
    .pieces = compte_du_tiers<FOURNISSEUR>,
    .droit_pieces = "fournisseurs"};

// Opens on the balances, unlike the two above. It announces no other form for paper or
// spreadsheet, as stocks gives the same rows whatever they are for.
const Rapport GRAND_LIVRE_STOCKS = {.id = "grand_livre_stocks",
                                    .onglet = a_traduire("Grand Livre Stocks"),
                                    .filtres = {{.genre = Filtre::RECHERCHE, .libelle = a_traduire("Article…")},
                                                FAMILLE,
                                                PERIODE,
                                                vue({{a_traduire("Soldes"), ""}, {a_traduire("Détail"), DETAIL}})},
                                    .lire = stocks,
                                    .puces = {SUCCESS, DANGER, BLUE, BLUE_LIGHT},
                                    .premiere_page = true};

}  // namespace rapports

/*
 * Builds the journal and the ledger of the stock from the same walk through the movements.
 * `parcourir` selects and orders them, `flux` turns each into quantities and values in or out, and
 * `lignes_journal` keeps those that moved something. `journal` only adds these lines up. `comptes`
 * works backwards: it starts from the present stock, takes off what came after the period, then
 * the period itself, and finally goes forward again to give each line its balance.
 */
#include "services/stock/grand_livre_stock.h"

#include "base/nombres.h"
#include "db/marques.h"
#include "db/par_index.h"
#include "modules/articles_model.h"
#include "services/stock/mouvements_service.h"

#include <unordered_map>

namespace grand_livre_stock {

namespace {

/// The articles of the selection, `a` in the query.
std::string articles_choisis(const Selection& s, Params& valeurs) {
    // The article wins over the family when both are given. The value is added to `valeurs`
    // together with its mark, so both must stay in the same order.
    const std::string& code = s.article_code.empty() ? s.famille_code : s.article_code;
    if (code.empty()) return "1 = 1";
    valeurs.emplace_back(code);
    return s.article_code.empty() ? "a.famille_code = ?" : "a.code = ?";
}

/// Hands over the movements of the selection, or those after it, in their order; `articles`: of these alone.
template <typename Fonction>
void parcourir(DatabaseWorker& db, const Selection& s, const Params& articles, bool apres, Fonction&& fonction) {
    // Values are added in the order in which their marks appear in `conditions`: selection, list
    // of articles, then bounds. A new condition has to keep this order.
    Params valeurs;
    std::string conditions;
    if (s.article_code.empty()) {
        conditions = articles_choisis(s, valeurs);
    } else {  // its movements, even once its record is gone
        conditions = "m.article_code = ?";
        valeurs.emplace_back(s.article_code);
    }
    if (!articles.empty()) {  // those of a period lie together, those of an article all over the disk
        conditions += " AND " + sans_index("m.article_code") + " IN (" + marques(articles.size()) + ")";
        valeurs.insert(valeurs.end(), articles.begin(), articles.end());
    }
    // Only the day of a bound is used, and an empty bound adds no condition.
    const auto borner = [&](const char* condition, const std::string& jour, const char* fin = "") {
        if (jour.empty()) return;
        conditions += std::string(" AND m.date_mouvement ") + condition;
        valeurs.emplace_back(jour.substr(0, 10) + fin);
    };
    // An old movement may carry its hour: "~" sorts after any.
    if (!apres) borner(">= ?", s.debut);
    // For an end day D, the period takes all up to "D~" and the second walk all beyond it. A
    // movement of D at 14:05 thus falls in the period, and none is counted in both walks or in
    // neither.
    borner(apres ? "> ?" : "<= ?", s.fin, "~");
    db.parcourir(
        "SELECT m.id, m.numero, m.article_code, m.date_mouvement, m.type_mouvement, m.sens, m.quantite, m.prix_unitaire_ht,"
        " m.valeur_totale_ht, m.prix_moyen_avant, m.prix_moyen_apres, m.stock_avant, m.stock_apres, m.document_numero,"
        " m.depot_source_code, m.depot_destination_code, m.lot_numero, m.motif, a.designation, a.famille_code"
        " FROM mouvements_stock m LEFT JOIN articles a ON a.code = m.article_code"
        " WHERE UPPER(m.type_mouvement) NOT LIKE '%TRANSFERT%' AND " +
            conditions + " ORDER BY m.date_mouvement, m.id",
        valeurs, [&](const Row& mouvement) {
            fonction(mouvement);
            return true;
        });
}

// A movement whose sign is neither 1 nor -1 gives an empty flow, which changes no total and no
// balance.
Flux flux(const Row& mouvement) {
    switch (mouvements_service::signe(mouvement)) {
        case 1:
            return {.entree = mouvements_service::quantite_stock(mouvement),
                    .valeur_entree = mouvements_service::valeur(mouvement)};
        case -1:
            return {.sortie = mouvements_service::quantite_stock(mouvement),
                    .valeur_sortie = mouvements_service::valeur(mouvement)};
        default: return {};
    }
}

std::vector<LigneJournal> lignes_journal(DatabaseWorker& db, const Selection& selection, const Params& articles = {}) {
    std::vector<LigneJournal> lignes;
    parcourir(db, selection, articles, false, [&](const Row& m) {
        const Flux f = flux(m);
        // Movements without a quantity in or out do not become lines, even if they carry a value.
        if (f.entree == 0 && f.sortie == 0) return;
        const std::string article = m.texte("article_code");
        // The values follow the order of the fields in `LigneJournal`, after its base `Flux`.
        // Nearly all are text, so two swapped ones would still compile.
        lignes.push_back({f, m.texte("date_mouvement").substr(0, 10), m.texte("numero"), article,
                          m.est_vide("designation") ? article : m.texte("designation"), m.texte("famille_code"),
                          m.texte("type_mouvement"), m.texte(f.entree != 0 ? "depot_destination_code" : "depot_source_code"),
                          m.texte("document_numero"), m.texte("lot_numero"), m.texte("motif")});
    });
    return lignes;
}

/// The balance `sens` times further: 1 after the flow, -1 before it.
Solde deplacer(const Solde& solde, const Flux& f, int sens) {
    // Quantities are rounded to 6 decimals at each step: 0.1 + 0.2 - 0.3 would otherwise leave a
    // tiny remainder, and the test for zero at the end of `comptes` would fail. Values are not
    // rounded here.
    return {arrondi(solde.quantite + sens * (f.entree - f.sortie), 6), solde.valeur + sens * (f.valeur_entree - f.valeur_sortie)};
}

}  // namespace

Flux& Flux::operator+=(const Flux& autre) {
    entree += autre.entree;
    sortie += autre.sortie;
    valeur_entree += autre.valeur_entree;
    valeur_sortie += autre.valeur_sortie;
    return *this;
}

JournalStock journal(DatabaseWorker& db, const Selection& selection) {
    JournalStock journal{.lignes = lignes_journal(db, selection), .totaux = {}};
    for (const LigneJournal& ligne : journal.lignes) journal.totaux += ligne;
    return journal;
}

// For example, 10 in stock now and 4 received after the period make 6 at its end. With 5 in and 2
// out during the period, the opening balance is 3, and the lines then show 8 and 6.
std::vector<CompteStock> comptes(DatabaseWorker& db, const Selection& selection) {
    Params valeurs;
    std::string choisis = articles_choisis(selection, valeurs) + " AND " + articles_model::hors_abonnement("a");
    // Without a stock it has no account, most often: the first ones would be none.
    if (selection.limite) choisis += " AND EXISTS (SELECT 1 FROM stocks s WHERE s.article_code = a.code)";
    const auto somme = [](const char* quoi) {
        return std::string("(SELECT SUM(") + quoi + ") FROM stocks s WHERE s.article_code = a.code)";
    };
    std::vector<CompteStock> livre;
    std::unordered_map<std::string, std::size_t> places;
    // Finds the account of an article or opens one at the end of the list, named by its code.
    // Positions are kept instead of pointers, since the vector may move when it grows; for the
    // same reason a returned reference holds only until the next account is opened.
    const auto compte = [&](const std::string& code) -> CompteStock& {
        const auto [place, nouveau] = places.try_emplace(code, livre.size());
        if (nouveau) livre.push_back({.article_code = code, .designation = code});
        return livre[place->second];
    };
    Params premiers;
    for (const Row& a : db.fetch_all("SELECT a.code, a.designation, " + somme("s.quantite_reelle") + " AS quantite, " +
                                         somme("s.quantite_reelle * s.prix_moyen_pondere") + " AS valeur FROM articles a WHERE " +
                                         choisis + " ORDER BY " + db.ordre_expr("articles", "a.designation") + ", a.code",
                                     valeurs, selection.limite ? Page{selection.limite, {}} : Page{})) {
        CompteStock& c = compte(a.texte("code"));
        if (!a.est_vide("designation")) c.designation = a.texte("designation");
        // This is the present stock over all depots, each valued at its own average cost; it
        // becomes the closing balance only once later movements are taken off.
        c.solde = {arrondi(a.reel("quantite"), 6), a.reel("valeur")};
        if (selection.limite) premiers.push_back(a["code"]);
    }
    // An empty list of articles means no restriction to `parcourir`, so going on would bring in
    // the movements of every selected article.
    if (selection.limite && premiers.empty()) return {};
    for (LigneJournal& ligne : lignes_journal(db, selection, premiers)) {
        // An article whose record is gone, or that the query above left out, gets its account
        // here, with a present stock of 0.
        CompteStock& c = compte(ligne.article_code);
        c.totaux += ligne;
        // The line is moved away last, after its code and its amounts were used.
        c.lignes.push_back(std::move(ligne));
    }
    // The present stock, less what came after the period.
    if (!selection.fin.empty())
        parcourir(db, selection, premiers, true, [&](const Row& m) {
            const auto place = places.find(m.texte("article_code"));
            // An article with no account yet has no line in the period and was not chosen above,
            // so later movements do not open one.
            if (place == places.end()) return;
            CompteStock& c = livre[place->second];
            c.solde = deplacer(c.solde, flux(m), -1);
        });
    for (CompteStock& c : livre) {
        // The closing balance must be final before this step. Taking off the totals of the period
        // gives the opening balance, and adding the lines in their order leads back to the closing
        // one.
        Solde solde = c.report = deplacer(c.solde, c.totaux, -1);
        for (LigneJournal& ligne : c.lignes) ligne.solde = solde = deplacer(solde, ligne, 1);
    }
    // An account without a line stays as long as it opens or closes with a quantity; a value left
    // alone does not keep it.
    std::erase_if(livre,
                  [](const CompteStock& c) { return c.lignes.empty() && c.solde.quantite == 0 && c.report.quantite == 0; });
    return livre;
}

}  // namespace grand_livre_stock

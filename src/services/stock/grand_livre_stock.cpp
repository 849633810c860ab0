#include "services/stock/grand_livre_stock.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/articles_model.h"
#include "services/stock/mouvements_service.h"

#include <algorithm>
#include <unordered_map>

namespace grand_livre_stock {

namespace {

/// The articles of the selection, `a` in the query.
std::string articles_choisis(const Selection& s, Params& valeurs) {
    const std::string& code = s.article_code.empty() ? s.famille_code : s.article_code;
    if (code.empty()) return "1 = 1";
    valeurs.emplace_back(code);
    return s.article_code.empty() ? "a.famille_code = ?" : "a.code = ?";
}

/// Hands over the movements of the selection, or those after it, in their order.
template <typename Fonction>
void parcourir(DatabaseWorker& db, const Selection& s, bool apres, Fonction&& fonction) {
    Params valeurs;
    std::string conditions;
    if (s.article_code.empty()) {
        conditions = articles_choisis(s, valeurs);
    } else {  // its movements, even once its record is gone
        conditions = "m.article_code = ?";
        valeurs.emplace_back(s.article_code);
    }
    const auto borner = [&](const char* condition, const std::string& jour, const char* fin = "") {
        if (jour.empty()) return;
        conditions += std::string(" AND m.date_mouvement ") + condition;
        valeurs.emplace_back(jour.substr(0, 10) + fin);
    };
    // An old movement may carry its hour: "~" sorts after any.
    if (!apres) borner(">= ?", s.debut);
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

std::vector<LigneJournal> lignes_journal(DatabaseWorker& db, const Selection& selection) {
    std::vector<LigneJournal> lignes;
    parcourir(db, selection, false, [&](const Row& m) {
        const Flux f = flux(m);
        if (f.entree == 0 && f.sortie == 0) return;
        const std::string article = m.texte("article_code");
        lignes.push_back({f, m.texte("date_mouvement").substr(0, 10), m.texte("numero"), article,
                          m.est_vide("designation") ? article : m.texte("designation"), m.texte("famille_code"),
                          m.texte("type_mouvement"), m.texte(f.entree != 0 ? "depot_destination_code" : "depot_source_code"),
                          m.texte("document_numero"), m.texte("lot_numero"), m.texte("motif")});
    });
    return lignes;
}

/// The balance `sens` times further: 1 after the flow, -1 before it.
Solde deplacer(const Solde& solde, const Flux& f, int sens) {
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

std::vector<CompteStock> comptes(DatabaseWorker& db, const Selection& selection) {
    std::unordered_map<std::string, CompteStock> comptes;
    Params valeurs;
    const std::string choisis = articles_choisis(selection, valeurs);
    for (const Row& a :
         db.fetch_all("SELECT a.code, a.designation, SUM(s.quantite_reelle) AS quantite,"
                      " SUM(s.quantite_reelle * s.prix_moyen_pondere) AS valeur"
                      " FROM articles a LEFT JOIN stocks s ON s.article_code = a.code WHERE " +
                          choisis + " AND " + articles_model::hors_abonnement("a") + " GROUP BY a.code, a.designation",
                      valeurs))
        comptes[a.texte("code")] = {.article_code = a.texte("code"),
                                    .designation = a.texte("designation"),
                                    .solde = {arrondi(a.reel("quantite"), 6), a.reel("valeur")}};
    for (LigneJournal& ligne : lignes_journal(db, selection)) {
        CompteStock& compte = comptes[ligne.article_code];
        compte.totaux += ligne;
        compte.lignes.push_back(std::move(ligne));
    }
    // The present stock, less what came after the period.
    if (!selection.fin.empty())
        parcourir(db, selection, true, [&](const Row& m) {
            const auto compte = comptes.find(m.texte("article_code"));
            if (compte != comptes.end()) compte->second.solde = deplacer(compte->second.solde, flux(m), -1);
        });

    std::vector<std::pair<std::string, CompteStock>> tries;
    for (auto& [code, compte] : comptes) {
        compte.report = deplacer(compte.solde, compte.totaux, -1);
        if (compte.lignes.empty() && compte.solde.quantite == 0 && compte.report.quantite == 0) continue;
        compte.article_code = code;
        if (compte.designation.empty()) compte.designation = code;
        Solde solde = compte.report;
        for (LigneJournal& ligne : compte.lignes) ligne.solde = solde = deplacer(solde, ligne, 1);
        tries.emplace_back(majuscules(compte.designation) + '\0' + code, std::move(compte));
    }
    std::ranges::sort(tries, {}, &std::pair<std::string, CompteStock>::first);
    std::vector<CompteStock> livre;
    for (auto& [cle, compte] : tries) livre.push_back(std::move(compte));
    return livre;
}

}  // namespace grand_livre_stock

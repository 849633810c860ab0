/*
 * Finds stock rows whose average cost or value looks wrong, proposes a cost drawn from purchase
 * prices, and writes the corrections that are chosen. The reading side cuts the articles into
 * parts, judges and sorts the rows of each, then merges them into one list. The writing side
 * filters the requests first, draws an inventory number if a cost is to change, then reads the
 * stock again inside the transaction before it writes. Both sides check the same rights before
 * they read stock.
 */
#include "services/stock/regularisation_pmp.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "db/lecteurs.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/stock_model.h"
#include "services/droits/acte.h"
#include "services/droits/couts.h"
#include "services/postes/verrous.h"
#include "services/societe/modules_optionnels.h"
#include "services/societe/numerotation.h"
#include "services/stock/inventaire_service.h"
#include "services/stock/lots_service.h"
#include "services/stock/mouvements_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace regularisation_pmp {

namespace {

constexpr int ACHATS = 5;  // that make the usual price
constexpr double RIEN = 1e-6;

bool nul(double x) {
    return std::abs(x) <= RIEN;
}

struct Description {
    const char* libelle;
    int gravite;
};
const Description& decrire(Anomalie anomalie) {
    // Indexed by the value of the enum, so the entries must stand in the order of `Anomalie`; a
    // new anomaly needs its entry at the same place.
    static constexpr Description ANOMALIES[] = {{a_traduire("PMP négatif"), 3},
                                                {a_traduire("Stock valorisé à 0"), 3},
                                                {a_traduire("PMP anormalement bas"), 2},
                                                {a_traduire("PMP anormalement élevé"), 2},
                                                {a_traduire("Valeur du stock incohérente"), 1},
                                                {a_traduire("Stock négatif"), 2}};
    return ANOMALIES[static_cast<int>(anomalie)];
}

Acte exiger(DatabaseWorker& db) {
    if (auto motif = motif_ferme(db); !motif.empty()) throw ErreurMetier(motif);
    rbac().exiger("saisie_inventaire", "LIST", tr("Régulariser le PMP demande le droit de saisir un inventaire."));
    return Acte(peut_voir_couts(), tr("Régulariser le PMP demande le droit de voir les coûts."));
}

/// What the last purchases of each article say. An index has nothing but purchases, with all that this asks for, under the same
/// condition (`idx_mvt_achats`).
using PrixAchats = std::unordered_map<std::string, PrixAchat>;
// One pass over the purchases, by article and newest first: the first usable row of an article
// gives its last price, and the rows up to `ACHATS` give an average weighted by quantity. With 10
// units for 100 as the newest and 30 for 360 before it, `dernier` is 10 and `habituel` is 460 / 40
// = 11.5. An article without such purchases has no entry.
PrixAchats prix_achats(DatabaseWorker& db, const lecteurs::Tranche& articles) {
    Params valeurs;
    PrixAchats prix;
    // Stays good while the map grows: an `unordered_map` doesn't move its elements when it
    // rehashes.
    PrixAchat* p = nullptr;
    std::string article;
    double quantite = 0, valeur = 0;
    db.parcourir("SELECT article_code, " + std::string(stock_model::QUANTITE_DE_BASE) +
                     ", valeur_totale_ht, date_mouvement FROM mouvements_stock WHERE type_mouvement IN ('MVT_ENTREE',"
                     " 'FACTURE_ACHAT', 'ACHAT', 'BON_RECEPTION', 'AUTRE_ENTREE') AND sens = 'ENTREE' AND valeur_totale_ht > 0" +
                     articles.condition("article_code", valeurs) + " ORDER BY article_code DESC, date_mouvement DESC, id DESC",
                 valeurs, [&](const Row& m) {
                     if (p && p->achats == ACHATS && m.valeur(0).vue() == article) return true;
                     const double achetee = m.valeur(1).reel();
                     // Tested before the article is opened, so a row without quantity can neither
                     // become the last purchase nor divide by zero.
                     if (achetee <= RIEN) return true;
                     if (!p || m.valeur(0).vue() != article) {
                         article = m.valeur(0).texte();
                         p = &prix[article];
                         quantite = valeur = 0;
                         p->dernier = arrondi(m.valeur(2).reel() / achetee, 4);
                         p->date_dernier = m.valeur(3).vue().substr(0, 10);
                     }
                     quantite += achetee;
                     valeur += m.valeur(2).reel();
                     // Worked out again at each row, as nothing tells which one is the article's
                     // last when it has fewer than `ACHATS`.
                     p->habituel = arrondi(valeur / quantite, 4);
                     ++p->achats;
                     return true;
                 });
    return prix;
}

// At most one anomaly of cost is kept, the first that fits, while a wrong value and a negative
// stock may be added to it. With a reference of 10 and the default thresholds, a cost under 5 is
// low and one over 20 is high; 5 and 20 themselves pass. A cost of zero is an anomaly only when
// there is stock.
void juger(LigneStock& l, const Criteres& criteres) {
    const double reference = l.prix.reference();
    if (l.pmp < -RIEN)
        l.anomalies.push_back(Anomalie::PMP_NEGATIF);
    else if (l.quantite > RIEN && nul(l.pmp))
        l.anomalies.push_back(Anomalie::PMP_NUL);
    else if (reference > RIEN && l.pmp > RIEN && l.pmp < reference * criteres.seuil_bas - RIEN)
        l.anomalies.push_back(Anomalie::PMP_BAS);
    else if (reference > RIEN && l.pmp > reference * criteres.seuil_haut + RIEN)
        l.anomalies.push_back(Anomalie::PMP_ELEVE);
    // The gap allowed is 1 or a thousandth of the computed value, whichever is larger: 1 for a
    // value of 200, 5 for one of 5000.
    if (std::abs(l.valeur_stock - l.valeur_calculee()) > std::max(1.0, std::abs(l.valeur_calculee()) / 1000))
        l.anomalies.push_back(Anomalie::VALEUR);
    if (l.quantite < -RIEN) l.anomalies.push_back(Anomalie::STOCK_NEGATIF);
    // `proposer` reads the anomalies, so it comes after them; it leaves the present cost in place
    // when that cost isn't in question.
    l.pmp_propose = l.pmp;
    l.proposer(criteres.source);
}

/// The worst first.
bool avant(const LigneStock* a, const LigneStock* b) {
    const int x = a->gravite(), y = b->gravite();
    return x != y ? x > y : std::tie(a->designation, a->depot_code) < std::tie(b->designation, b->depot_code);
}

std::vector<LigneStock> analyser(DatabaseWorker& db, const Criteres& criteres, const lecteurs::Tranche& articles,
                                 const std::optional<std::set<std::string>>& permis) {
    const auto achats = prix_achats(db, articles);
    std::vector<LigneStock> lignes;
    Params valeurs;
    const std::string tranche = articles.condition("s.article_code", valeurs);
    if (!criteres.depot_code.empty()) valeurs.emplace_back(criteres.depot_code);
    db.parcourir(
        "SELECT s.id, s.article_code, s.depot_code, s.emplacement_code, s.quantite_reelle, s.prix_moyen_pondere,"
        " s.valeur_stock, a.designation, a.est_actif, a.prix_achat_ht, d.libelle FROM stocks s"
        " JOIN articles a ON a.code = s.article_code LEFT JOIN depots d ON d.code = s.depot_code"
        " WHERE a.type_article NOT IN ('SERVICE', 'COMPOSE') AND " +
            articles_model::hors_abonnement("a") + tranche + (criteres.depot_code.empty() ? "" : " AND s.depot_code = ?"),
        valeurs, [&](const Row& s) {
            LigneStock l;
            l.depot_code = s.texte("depot_code");
            // No set at all means no limit on depots; an empty set would let none through.
            if (permis && !permis->contains(l.depot_code)) return true;
            l.stock_id = s.entier("id");
            l.article_code = s.texte("article_code");
            l.designation = s.texte("designation");
            l.article_actif = s.vrai("est_actif");
            l.depot_libelle = s.texte(s.est_vide("libelle") ? "depot_code" : "libelle");
            l.emplacement_code = s.texte("emplacement_code");
            l.quantite = s.reel("quantite_reelle");
            l.pmp = s.reel("prix_moyen_pondere");
            l.valeur_stock = s.reel("valeur_stock");
            if (const auto a = achats.find(l.article_code); a != achats.end()) l.prix = a->second;
            // After the purchase prices: copying them replaces the whole `prix`, record price
            // included.
            l.prix.fiche = s.reel("prix_achat_ht");
            juger(l, criteres);
            if (criteres.saines || !l.anomalies.empty()) lignes.push_back(std::move(l));
            return true;
        });
    return lignes;
}

}  // namespace

const char* libelle(Anomalie anomalie) {
    return decrire(anomalie).libelle;
}

const char* libelle(Source source) {
    switch (source) {
        case Source::HABITUEL: return a_traduire("prix d'achat habituel");
        case Source::DERNIER: return a_traduire("dernier prix d'achat");
        default: return a_traduire("prix d'achat de la fiche");
    }
}

double PrixAchat::de(Source source) const {
    return source == Source::HABITUEL ? habituel : source == Source::DERNIER ? dernier : fiche;
}

double PrixAchat::reference() const {
    return !nul(habituel) ? habituel : !nul(dernier) ? dernier : fiche;
}

// The wanted source is tried first, then the fixed order; meeting it twice does no harm. Asked for
// `DERNIER` with only a record price of 8, it answers `FICHE`.
std::optional<Source> PrixAchat::source(Source voulue) const {
    for (const Source s : {voulue, Source::HABITUEL, Source::DERNIER, Source::FICHE})
        if (de(s) > RIEN) return s;
    return {};
}

// One row -----------------------------------------------------------------------------------------------------

double LigneStock::valeur_calculee() const {
    return arrondi(quantite * pmp, 2);
}

double LigneStock::valeur_proposee() const {
    return arrondi(quantite * pmp_propose, 2);
}

// A cost of 12 against a reference of 8 gives 50, one of 4 gives -50. Without a reference there is
// nothing to divide by, hence no answer rather than 0.
std::optional<double> LigneStock::ecart_pct() const {
    const double reference = prix.reference();
    if (nul(reference)) return {};
    return arrondi((pmp / reference - 1) * 100, 1);
}

int LigneStock::gravite() const {
    int pire = 0;
    for (const Anomalie anomalie : anomalies) pire = std::max(pire, decrire(anomalie).gravite);
    return pire;
}

bool LigneStock::a(Anomalie anomalie) const {
    return std::ranges::count(anomalies, anomalie);
}

bool LigneStock::cout_anormal() const {
    // Leans on the order of the enum: the anomalies of cost come first, up to `PMP_ELEVE`. One
    // added after it would not count as a cost to correct.
    return std::ranges::any_of(anomalies, [](Anomalie a) { return a <= Anomalie::PMP_ELEVE; });
}

std::string LigneStock::motif() const {
    if (!corrigible()) return tr("ligne d'emplacement : régularisez par une saisie d'inventaire");
    if (cout_anormal() && !saisi && !source) return tr("aucun prix d'achat connu : saisissez le PMP");
    return {};
}

bool LigneStock::proposee() const {
    // With an abnormal cost, a proposal above zero is needed; otherwise only a wrong value is
    // ticked. A negative stock alone isn't, since no cost would mend it.
    return corrigible() && (cout_anormal() ? pmp_propose > RIEN : a(Anomalie::VALEUR));
}

void LigneStock::proposer(Source voulue) {
    if (!cout_anormal() || saisi) return;
    source = prix.source(voulue);
    pmp_propose = source ? arrondi(prix.de(*source), 4) : 0;
}

// All of them --------------------------------------------------------------------------------------------------

std::string motif_ferme(DatabaseWorker& db) {
    return modules_optionnels::motif_module_ferme(db, Module::STOCK);
}

std::vector<LigneStock> analyser(DatabaseWorker& db, const Criteres& criteres) {
    const Acte acte = exiger(db);
    // Written as a negation so that NaN, which fails both comparisons, is refused too.
    if (!(criteres.seuil_bas >= 0 && criteres.seuil_bas < 1))
        throw ErreurMetier::saisie(tr("Le seuil bas doit être compris entre 0 et 100 %."));
    if (!(criteres.seuil_haut > 1)) throw ErreurMetier::saisie(tr("Le seuil haut doit dépasser 100 %."));
    const auto permis = depots_autorises(db);
    constexpr int PARTS = 12;  // more than the readers: few articles have most of the purchases
    const auto articles = lecteurs::trancher(db, "articles", "code", PARTS);
    // Sized before the parts start: each writes only to its own index, so they share no element
    // and the vectors never move.
    std::vector<std::vector<LigneStock>> lues(articles.size());
    std::vector<std::vector<LigneStock*>> ordres(articles.size());
    std::vector<std::function<void(DatabaseWorker&)>> parts;
    // `i` is copied as the loop goes on, while the rest is taken by reference: these locals must
    // outlive the work of `repartir`.
    for (std::size_t i = 0; i < articles.size(); ++i)
        parts.emplace_back([&, i](DatabaseWorker& autre) {
            lues[i] = analyser(autre, criteres, articles[i], permis);
            for (LigneStock& l : lues[i]) ordres[i].push_back(&l);
            std::ranges::sort(ordres[i], avant);
        });
    lecteurs::repartir(db, parts);
    const auto ordre = lecteurs::fusionner(ordres, avant);
    std::vector<LigneStock> lignes;
    lignes.reserve(ordre.size());
    for (LigneStock* l : ordre) lignes.push_back(std::move(*l));
    return lignes;
}

// Works in two passes. The first, outside the transaction, checks the costs and sets aside the
// rows that can't be corrected, with a reason; one bad cost throws before anything is written. The
// second writes, from the stock read again.
Bilan regulariser(DatabaseWorker& db, const std::vector<Correction>& corrections, const std::string& operateur_code) {
    const Acte acte = exiger(db);
    const auto lire = [&](std::int64_t id) { return db.fetch_one("SELECT * FROM stocks WHERE id = ?", {id}); };
    const auto change = [](const Row& stock, double pmp) { return std::abs(stock.reel("prix_moyen_pondere") - pmp) > RIEN; };

    Bilan bilan;
    std::vector<Correction> retenues;
    std::set<std::string> articles;
    bool numeroter = false;
    for (Correction c : corrections) {
        if (!std::isfinite(c.pmp)) throw ErreurMetier::saisie(tr("PMP invalide : {v}", {{"v", c.pmp}}));
        if (c.pmp < 0) throw ErreurMetier::saisie(tr("Un PMP ne peut pas être négatif."));
        // Rounded before it is compared: 12.34564 becomes 12.3456, and no change is seen if the
        // stock already has that cost.
        c.pmp = arrondi(c.pmp, 4);
        const auto stock = lire(c.stock_id);
        if (!stock) continue;
        const std::string article = stock->texte("article_code"), depot = stock->texte("depot_code");
        const auto ignorer = [&](std::string motif) { bilan.ignorees.emplace_back(article, std::move(motif)); };
        if (!inventaire_service::peut_compter(db, depot)) {
            ignorer(tr("dépôt {d} non autorisé", {{"d", depot}}));
        } else if (!stock->est_vide("emplacement_code")) {
            ignorer(tr("ligne d'emplacement"));
        } else if (verrous::detenteur(db, Piece::INVENTAIRE, depot)) {
            ignorer(tr("inventaire du dépôt {d} en cours sur un autre poste", {{"d", depot}}));
        } else {
            numeroter = numeroter || change(*stock, c.pmp);
            articles.insert(article);
            retenues.push_back(c);
        }
    }
    if (numeroter) bilan.numero = numerotation::suivant(db, "INVENTAIRE");
    const std::string jour = db.maintenant_serveur().substr(0, 10);

    db.bloc([&] {
        // Goods sold since the rows were read stay sold: the stock is read again, and held.
        lots_service::retenir(db, articles);
        for (const Correction& c : retenues) {
            const auto stock = lire(c.stock_id);
            if (!stock) continue;
            const double quantite = stock->reel("quantite_reelle"), pmp = stock->reel("prix_moyen_pondere");
            // Compared again with the fresh row, as the cost may have moved since the first pass.
            // Without a number no cost is written, even if it differs by now.
            if (!bilan.numero.empty() && change(*stock, c.pmp)) {
                // A movement of quantity 0, with the same stock before and after, carries the old
                // cost and the new one. The suffix counts the costs written under this number. The
                // update that follows puts back the columns of the last count from `stock`, which
                // was read before the insert.
                db.insert("mouvements_stock", {{"numero", bilan.numero + "-" + avec_zeros(std::to_string(++bilan.pmp), 3)},
                                               {"article_code", (*stock)["article_code"]},
                                               {"depot_destination_code", (*stock)["depot_code"]},
                                               {"type_mouvement", "INVENTAIRE"},
                                               {"sens", "ENTREE"},
                                               {"date_mouvement", jour},
                                               {"quantite", 0},
                                               {"prix_unitaire_ht", c.pmp},
                                               {"valeur_totale_ht", 0},
                                               {"prix_moyen_avant", pmp},
                                               {"prix_moyen_apres", c.pmp},
                                               {"stock_avant", quantite},
                                               {"stock_apres", quantite},
                                               {"document_type", "INVENTAIRE"},
                                               {"document_numero", bilan.numero},
                                               {"fixe", "COUT"},
                                               {"operateur_code", operateur_code.empty() ? Value() : Value(operateur_code)},
                                               {"motif", tr("Régularisation du PMP")}});
                // No count took place.
                db.update("stocks",
                          {{"date_dernier_inventaire", (*stock)["date_dernier_inventaire"]},
                           {"quantite_inventaire", (*stock)["quantite_inventaire"]}},
                          "id = ?", {c.stock_id});
            } else if (std::abs(stock->reel("valeur_stock") - quantite * pmp) > 0.005) {
                // The cost stays and the value is worked out from it, in the row itself. The gap
                // allowed is finer than in `juger`: 25.01 stored for 10 × 2.5 is put right, though
                // the list wouldn't flag it.
                db.execute("UPDATE stocks SET valeur_stock = quantite_reelle * prix_moyen_pondere WHERE id = ?", {c.stock_id});
                ++bilan.valeurs;
            }
        }
    });
    if (!bilan.pmp && !bilan.valeurs && bilan.ignorees.empty())
        throw ErreurMetier(tr("Rien à régulariser : les PMP choisis sont déjà ceux du stock."));
    // The number was drawn before the rows were read again, and by then none may have needed a new
    // cost.
    if (!bilan.pmp) bilan.numero.clear();
    action("Régularisation du PMP %s : %d coût(s), %d valeur(s)",
           {bilan.numero.empty() ? "-" : bilan.numero, bilan.pmp, bilan.valeurs});
    return bilan;
}

}  // namespace regularisation_pmp

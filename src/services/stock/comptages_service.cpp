/*
 * Turns the counts received from phones into corrections of the stock of one depot. analyser()
 * reads the counts and their lines, puts each line at its corrected time, and gathers the present
 * stock and the movements recorded since; the preview stops there. The validation analyses once to
 * find the depot and reserve a number, then again inside the block that writes. There it takes the
 * later movements out of the journal, writes the corrections from the stock read at that point,
 * and puts the movements back behind them. Finally it marks the counts as validated.
 */
#include "services/stock/comptages_service.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/marques.h"
#include "services/droits/acte.h"
#include "services/postes/verrous.h"
#include "services/societe/modules_optionnels.h"
#include "services/societe/numerotation.h"
#include "services/stock/cout_moyen.h"
#include "services/stock/inventaire_service.h"
#include "services/stock/lots_service.h"
#include "services/stock/mouvements_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace comptages_service {

namespace {

using inventaire_service::EPS;
using std::chrono::local_seconds;
using std::chrono::minutes;
using std::chrono::seconds;

// From this offset on the user is told. The correction of the times itself applies to smaller
// offsets too.
constexpr seconds DECALAGE_SIGNALE = minutes(5);
constexpr std::size_t PAR_REQUETE = 200;  // codes

/// What the depot has of an article, for the count that is to be written.
struct Stock {
    // `total` covers all the locations of the depot, while `sans_emplacement` and `cout` are those
    // of the row without a location, the one that corrections are written to.
    double total = 0, sans_emplacement = 0, cout = 0;
    double cout_ailleurs = 0;  // the first one that is known among its locations
    double prix_achat = 0;
    std::string designation;
};
// An article that is missing from `stocks` can't be counted; that absence is what sets its lines
// aside.
struct Analyse {
    Apercu apercu;
    std::map<std::string, Stock> stocks;  // of the articles that can be counted
};

/// Calls `fonction(marks, codes)` with some codes at a time.
template <typename Fonction>
void par_paquets(const std::set<std::string>& codes, Fonction&& fonction) {
    // The inner loop moves the same iterator on, so 450 codes give batches of 200, 200 and 50. An
    // empty set makes no call, so a query never gets an empty "()".
    for (auto debut = codes.begin(); debut != codes.end();) {
        Params paquet;
        for (; debut != codes.end() && paquet.size() < PAR_REQUETE; ++debut) paquet.emplace_back(*debut);
        fonction("(" + marques(paquet.size()) + ")", paquet);
    }
}

// Accepts the counts together or not at all. They must exist, still be waiting as RECU, and share
// one depot, because everything after reads stocks and movements for a single one.
std::vector<Row> lire_comptages(DatabaseWorker& db, const std::set<std::int64_t>& ids) {
    if (ids.empty()) throw ErreurMetier::saisie(tr("Aucun comptage choisi."));
    std::vector<Row> comptages;
    for (const std::int64_t id : ids) {
        auto comptage = db.fetch_one(
            "SELECT c.*, u.login FROM inventaires_comptages c"
            " LEFT JOIN utilisateurs u ON u.id = c.utilisateur_id WHERE c.id = ?",
            {id});
        if (!comptage) throw ErreurMetier::introuvable(tr("Comptage introuvable."));
        comptages.push_back(std::move(*comptage));
    }
    if (std::ranges::any_of(comptages, [](const Row& c) { return c.texte("statut") != "RECU"; }))
        throw ErreurMetier::conflit(tr("Ce comptage a déjà été validé ou rejeté."));
    const std::string depot = comptages.front().texte("depot_code");
    if (std::ranges::any_of(comptages, [&](const Row& c) { return c.texte("depot_code") != depot; }))
        throw ErreurMetier(tr("Les comptages validés ensemble doivent porter sur le même dépôt."));
    // Comes after the check for a single depot, so one question about rights covers all the
    // counts.
    if (!inventaire_service::peut_compter(db, depot))
        throw DroitRefuse(tr("Vous n'avez pas le droit de compter le dépôt {d}.", {{"d", depot}}));
    return comptages;
}

std::map<std::string, Stock> lire_stocks(DatabaseWorker& db, const std::string& depot, const std::set<std::string>& codes) {
    std::map<std::string, Stock> stocks;
    par_paquets(codes, [&](const std::string& marques, const Params& paquet) {
        // The articles come first and decide who is in the map. One without any row in `stocks`
        // stays there with quantities of zero, so a first count of it can be entered.
        for (const Row& a : db.fetch_all("SELECT a.code, a.designation, a.prix_achat_ht FROM articles a WHERE a.code IN " +
                                             marques + " AND " + inventaire_service::inventoriable(),
                                         paquet))
            stocks[a.texte("code")] = {.prix_achat = a.reel("prix_achat_ht"), .designation = a.texte("designation")};
        Params valeurs = paquet;
        valeurs.emplace_back(depot);
        for (const Row& s : db.fetch_all("SELECT article_code, emplacement_code, quantite_reelle, prix_moyen_pondere FROM stocks"
                                         " WHERE article_code IN " +
                                             marques + " AND depot_code = ? ORDER BY id",
                                         valeurs)) {
            const auto article = stocks.find(s.texte("article_code"));
            // The second query doesn't filter the articles, so the rows of those that can't be
            // counted are dropped here.
            if (article == stocks.end()) continue;
            Stock& stock = article->second;
            const double cout = s.reel("prix_moyen_pondere");
            stock.total += s.reel("quantite_reelle");
            // Keeps the first cost that isn't zero in the order of ids, whatever its location; it
            // is a fallback for a row without a location that has no cost.
            if (stock.cout_ailleurs == 0) stock.cout_ailleurs = cout;
            if (!s.est_vide("emplacement_code")) continue;
            stock.sans_emplacement = s.reel("quantite_reelle");
            stock.cout = cout;
        }
    });
    return stocks;
}

// `depuis` is the earliest time among all the lines, so an article may get movements that are
// older than its own count. The caller compares each of them with the time of the line.
std::map<std::string, std::vector<Row>> lire_mouvements(DatabaseWorker& db, const std::string& depot, const Analyse& analyse,
                                                        const std::string& depuis) {
    std::set<std::string> codes;
    for (const auto& [code, stock] : analyse.stocks) codes.insert(code);
    std::map<std::string, std::vector<Row>> mouvements;
    par_paquets(codes, [&](const std::string& marques, Params valeurs) {
        // Added in the order of the question marks after the codes. The depot comes twice because
        // a movement concerns it as source or as destination.
        for (const auto& valeur : {depuis, depot, depot}) valeurs.emplace_back(valeur);
        for (Row& m :
             db.fetch_all("SELECT article_code, type_mouvement, sens, quantite, stock_avant, stock_apres, document_numero,"
                          " depot_source_code, depot_destination_code, enregistre_le, fixe FROM mouvements_stock"
                          " WHERE article_code IN " +
                              marques + " AND enregistre_le > ? AND (depot_source_code = ? OR depot_destination_code = ?)",
                          valeurs))
            mouvements[m.texte("article_code")].push_back(std::move(m));
    });
    return mouvements;
}

// Signed change that a movement made to this depot. A transfer of 5 is +5 for the depot that
// receives it and -5 for the other one; other movements take their sign from mouvements_service.
double effet(const Row& mouvement, const std::string& depot) {
    const double quantite = mouvements_service::quantite_stock(mouvement);
    if (!mouvements_service::est_transfert(mouvement)) return mouvements_service::signe(mouvement) * quantite;
    return mouvement.texte("depot_destination_code") == depot ? quantite : -quantite;
}

Analyse analyser(DatabaseWorker& db, const std::set<std::int64_t>& ids) {
    const auto comptages = lire_comptages(db, ids);
    Analyse analyse;
    Apercu& apercu = analyse.apercu;
    apercu.depot_code = comptages.front().texte("depot_code");
    // The offset is in seconds, in either direction: 420 is told as 7 min, 240 is not told.
    for (const Row& c : comptages)
        if (const double decalage = c.reel("decalage_horloge"); std::abs(decalage) >= DECALAGE_SIGNALE.count())
            apercu.alertes.push_back(
                tr("Comptage n° {n} : l'horloge du téléphone était décalée de {m} min ; l'heure des lignes a été corrigée.",
                   {{"n", c["id"]}, {"m", static_cast<std::int64_t>(arrondi(decalage / 60))}}));

    // `comptage` points into the `comptages` vector, which must not change while these lines are
    // in use.
    struct Comptee {
        Row ligne;
        const Row* comptage;
        Heure heure;
    };
    std::vector<Comptee> comptees;
    std::set<std::string> codes;
    for (const Row& c : comptages)
        for (Row& ligne :
             db.fetch_all("SELECT * FROM inventaires_comptages_lignes WHERE comptage_id = ? ORDER BY id", {c["id"]})) {
            codes.insert(ligne.texte("article_code"));
            Heure heure = heure_comptage(ligne["compte_le"].vue(), c);
            if (!heure.alerte.empty()) apercu.alertes.push_back(tr_valeur(ligne.texte("article_code"), heure.alerte));
            comptees.push_back({std::move(ligne), &c, std::move(heure)});
        }
    analyse.stocks = lire_stocks(db, apercu.depot_code, codes);
    // Earliest known time of all the lines, to read the movements once for all of them. When no
    // line has a time, no movement is read and the present stock stands without any.
    std::optional<local_seconds> premiere;
    for (const Comptee& c : comptees)
        if (c.heure.instant && (!premiere || *c.heure.instant < *premiere)) premiere = c.heure.instant;
    const auto mouvements = premiere ? lire_mouvements(db, apercu.depot_code, analyse, horodatage(*premiere))
                                     : std::map<std::string, std::vector<Row>>();

    for (const Comptee& c : comptees) {
        const std::string code = c.ligne.texte("article_code");
        const auto stock = analyse.stocks.find(code);
        // One article that can't be counted doesn't stop the others: its line is reported among
        // those set aside.
        if (stock == analyse.stocks.end()) {
            apercu.ecartes.emplace_back(code, tr("article inactif, suivi par lot ou sans suivi de stock"));
            continue;
        }
        Ligne ligne{.ligne_id = c.ligne.entier("id"),
                    .comptage_id = c.ligne.entier("comptage_id"),
                    .article_code = code,
                    .designation = stock->second.designation,
                    .login = c.comptage->texte("login"),
                    .compte_le = c.heure.instant ? horodatage(*c.heure.instant) : "",
                    .quantite_comptee = c.ligne.reel("quantite_comptee"),
                    .stock_actuel = arrondi(stock->second.total, 6)};
        bool refixe = false;
        if (const auto siens = mouvements.find(code); siens != mouvements.end() && !ligne.compte_le.empty())
            for (const Row& m : siens->second) {
                // Each line is compared with its own time, cut to the second on both sides. A
                // movement of "10:00:00.4" therefore counts as before a count made at "10:00:00".
                if (m.texte("enregistre_le").substr(0, 19) <= ligne.compte_le) continue;
                // A count may have found what was expected.
                const bool compte = std::abs(m.reel("stock_apres") - m.reel("stock_avant")) > EPS || m["fixe"].vue() == "TOUT" ||
                                    m["fixe"].vue() == "QUANTITE";
                // A later inventory that really fixed the quantity makes this count out of date:
                // correcting from the older one would undo it. One that changed nothing and fixed
                // no quantity is passed over.
                refixe = refixe || (majuscules(m["type_mouvement"].vue()) == "INVENTAIRE" && compte);
                // For a count at 9:00, a sale of 3 at 11:00 and a receipt of 5 at noon add up to
                // +2.
                ligne.mouvements_depuis += effet(m, apercu.depot_code);
            }
        if (refixe)
            apercu.ecartes.emplace_back(code, tr("un inventaire plus récent a fixé ce stock"));
        else
            apercu.lignes.push_back(std::move(ligne));
    }
    // Built from the lines that were kept, so a line set aside above creates no duplicate.
    // Articles with a single line are then removed, and only after that can the lines be marked.
    for (const Ligne& ligne : apercu.lignes) apercu.doublons[ligne.article_code].push_back(ligne.ligne_id);
    std::erase_if(apercu.doublons, [](const auto& lignes) { return lignes.second.size() < 2; });
    for (Ligne& ligne : apercu.lignes) ligne.doublon = apercu.doublons.contains(ligne.article_code);
    return analyse;
}

std::vector<Ligne> retenues(const Apercu& apercu, const std::map<std::string, std::int64_t>& choix) {
    std::vector<Ligne> lignes;
    for (const Ligne& ligne : apercu.lignes) {
        if (ligne.doublon) {
            const auto choisie = choix.find(ligne.article_code);
            // The choice must be one of the lines that are duplicates now: between preview and
            // validation a line may have been set aside. Choices for articles without a duplicate
            // are ignored.
            if (choisie == choix.end() || !std::ranges::count(apercu.doublons.at(ligne.article_code), choisie->second))
                throw ErreurMetier(tr("L'article {a} a été compté plusieurs fois : choisissez le comptage à retenir.",
                                      {{"a", ligne.article_code}}));
            if (choisie->second != ligne.ligne_id) continue;
        }
        lignes.push_back(ligne);
    }
    return lignes;
}

/// Takes out of the journal what was recorded after this count, for the caller to put back behind it. The other depots go with
/// it: the order of an article's movements never changes.
std::vector<Row> retirer_la_suite(DatabaseWorker& db, const Ligne& comptee, const std::string& depot) {
    // The first later movement that touches this depot marks where the journal is opened. From
    // there on, the movements of the article are taken whatever their depot.
    const Value premier = db.fetch_scalar(
        "SELECT MIN(id) FROM mouvements_stock WHERE article_code = ? AND enregistre_le > ?"
        " AND (depot_source_code = ? OR depot_destination_code = ?)",
        {comptee.article_code, comptee.compte_le, depot, depot});
    // An empty time would compare as earlier than every movement, so what the query found for it
    // is not used. A null means that nothing followed the count.
    if (comptee.compte_le.empty() || premier.est_null()) return {};
    auto suite = db.fetch_all("SELECT * FROM mouvements_stock WHERE article_code = ? AND id >= ? ORDER BY id",
                              {comptee.article_code, premier});
    // Deleted from the newest back, so that none goes while a later one still stands on it.
    // Without its id, a row gets a new one when it is inserted again, higher than that of the
    // correction.
    for (auto m = suite.rbegin(); m != suite.rend(); ++m) {
        db.delete_from("mouvements_stock", "id = ?", {(*m)["id"]});
        m->retirer("id");
    }
    return suite;
}

Acte exiger_acces(DatabaseWorker& db) {
    if (!modules_optionnels::stock_ouvert(db)) throw ErreurMetier(tr("La gestion de stock n'est pas ouverte."));
    return Acte(inventaire_service::RESSOURCE, "LIST", tr("Vous n'avez pas le droit de valider un inventaire."));
}

}  // namespace

// Positive when more was counted than expected. The rounding clears what sums of floating numbers
// leave behind.
double Ligne::ecart() const {
    return arrondi(quantite_comptee - stock_theorique(), 6);
}

std::optional<local_seconds> lire_instant(std::string_view texte) {
    // Accepts the form with a "T" as well: "2026-06-15T10:00:00.123" becomes "2026-06-15
    // 10:00:00". What follows the seconds is dropped, and a shorter text, such as a day alone,
    // gives nothing.
    const std::string lu = remplacer(std::string(rogner(texte)), "T", " ").substr(0, 19);
    // The leading "::" is needed, or the function would call itself.
    return lu.size() == 19 ? ::lire_instant(lu) : std::nullopt;
}

Heure heure_comptage(std::string_view compte_le, const Row& comptage) {
    const auto reception = lire_instant(comptage["recu_le"].vue());
    auto heure = lire_instant(compte_le);
    // A line without a readable time takes that of the end of its count, or else that of its
    // start.
    for (const char* autre : {"fin", "debut"})
        if (!heure) heure = lire_instant(comptage[autre].vue());
    // With no time at all, the reception stands in; it may itself be unreadable, and the line then
    // has no time.
    if (!heure) return {reception, tr("heure de comptage absente : stock à la réception")};
    // The offset is what the phone's clock is ahead: at 600, a line marked 10:10:00 was counted at
    // 10:00:00.
    if (!comptage.est_null("decalage_horloge")) *heure -= seconds(comptage.entier("decalage_horloge"));
    // Nothing can be counted after it was received, so a later time is brought back to the
    // reception. Up to one minute of excess this is done without an alert.
    if (!reception || *heure <= *reception) return {heure, {}};
    return {reception,
            *heure - *reception > minutes(1) ? tr("heure de comptage postérieure à la réception : stock à la réception") : ""};
}

Apercu previsualiser_ecarts(DatabaseWorker& db, const std::set<std::int64_t>& comptages) {
    const Acte acte = exiger_acces(db);
    return analyser(db, comptages).apercu;
}

Validation valider_comptages(DatabaseWorker& db, const std::set<std::int64_t>& comptages,
                             const std::map<std::string, std::int64_t>& choix, const std::string& operateur_code) {
    const Acte acte = exiger_acces(db);
    // This first analysis runs outside the block, because it must tell whether a number is needed,
    // and numerotation::suivant() refuses to work inside a transaction.
    const Apercu apercu = analyser(db, comptages).apercu;
    if (verrous::detenteur(db, Piece::INVENTAIRE, apercu.depot_code))
        throw ErreurMetier::conflit(tr("L'inventaire du dépôt {d} est ouvert sur un autre poste.", {{"d", apercu.depot_code}}));
    // Called only for what it throws: a missing choice is told before a number is used up.
    retenues(apercu, choix);
    // No number is taken when no line can be validated. One that is reserved but finds no
    // correction to write is lost, as sequences allow.
    const std::string numero = apercu.lignes.empty() ? "" : numerotation::suivant(db, "INVENTAIRE");
    const std::string instant = db.maintenant_serveur();

    Validation validation;
    db.bloc_repris([&] {
        std::set<std::string> articles;
        for (const Ligne& ligne : apercu.lignes) articles.insert(ligne.article_code);
        lots_service::retenir(db, articles);
        // What was sold since the preview counts too.
        const Analyse analyse = analyser(db, comptages);
        // The result is replaced as a whole, so a block that starts again keeps nothing from an
        // earlier attempt.
        validation = {.lignes = retenues(analyse.apercu, choix)};
        std::vector<Row> suite;
        std::set<std::string> corriges;
        // A line without a difference needs no correction, but it stays in the result and its
        // count is validated all the same.
        for (const Ligne& ligne : validation.lignes)
            if (std::abs(ligne.ecart()) > EPS) {
                corriges.insert(ligne.article_code);
                // Since one line per article is left, no movement can be taken out twice.
                std::ranges::move(retirer_la_suite(db, ligne, apercu.depot_code), std::back_inserter(suite));
            }
        // Must stay between the removal of the later movements and their return.
        const auto stocks = lire_stocks(db, apercu.depot_code, corriges);  // as they were when they were counted
        std::vector<inventaire_service::Correction> corrections;
        for (const Ligne& ligne : validation.lignes) {
            if (!corriges.contains(ligne.article_code)) continue;
            const Stock& stock = stocks.at(ligne.article_code);
            // Tried when the row has no cost of its own: with 12.5 known at a location and a
            // purchase price of 11, the correction takes 12.5; with no cost at any location, it
            // takes 11.
            const double ailleurs = stock.cout_ailleurs != 0 ? stock.cout_ailleurs : stock.prix_achat;
            // The whole difference goes to the row without a location. With 4 there out of 10 in
            // the depot, a difference of -2 makes it 2; with only 1 there, it would make it -1,
            // and the total is 8 either way.
            corrections.push_back({.article_code = ligne.article_code,
                                   .depot_code = apercu.depot_code,
                                   .avant = stock.sans_emplacement,
                                   .apres = arrondi(stock.sans_emplacement + ligne.ecart(), 6),
                                   .cout_avant = stock.cout,
                                   .cout_apres = stock.cout != 0 ? stock.cout : ailleurs,
                                   .compte_le = ligne.compte_le});
        }
        if (!corrections.empty()) {
            // An article that can be counted again since then: the number was not reserved.
            if (numero.empty()) throw ErreurMetier::conflit(tr("Ces comptages viennent de changer : validez-les de nouveau."));
            // The order matters: the corrections are written first, then the later movements
            // behind them, and the average costs are brought up to date once the journal is whole
            // again.
            inventaire_service::ecrire(db, {numero, instant.substr(0, 10), operateur_code, tr("Comptage reçu du mobile")},
                                       corrections);
            mouvements_service::inserer(db, suite);
            cout_moyen::remettre_a_jour(db);
            // Set only when something was written. The reason stored with the counts and the
            // journal line below rely on an empty number to mean that nothing had to be corrected.
            validation.numero = numero;
            validation.mouvements = corrections.size();
        }
        for (const std::int64_t id : comptages)
            if (!db.update("inventaires_comptages",
                           {{"statut", "VALIDE"},
                            {"valide_par", rbac().current_login()},
                            {"valide_le", instant},
                            {"motif", validation.numero.empty() ? Value() : Value(validation.numero)}},
                           "id = ? AND statut = 'RECU'", {id}))
                throw ErreurMetier::conflit(tr("Ce comptage a déjà été validé ou rejeté."));
    });
    std::vector<std::string> numeros;
    for (const std::int64_t id : comptages) numeros.push_back(std::to_string(id));
    // Written after the block, so a validation that failed leaves no such line.
    action(
        "Comptages reçus validés (%s) : dépôt %s, %s mouvement(s), %s",
        {joindre(numeros, ", "), apercu.depot_code, validation.mouvements, validation.numero.empty() ? "-" : validation.numero});
    return validation;
}

}  // namespace comptages_service

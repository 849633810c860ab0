/*
 * Works out what happens to stock when the goods that a document moved are taken back or entered
 * differently. Before the change, `annonce`, `annonce_ligne` and `alerte` word what the user
 * should know, and write nothing. Around the change, an `Apports` remembers the document's
 * movements at its construction, and `conclure` compares them with those found afterwards: new
 * movements take the places of vanished ones, later exits follow a corrected lot, and a shortage
 * is refused. A later stock count cuts the link between an article and the document, so `alerte`
 * skips such articles and `annonce` tells of them.
 */
#include "services/documents/reprises.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/marques.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "services/documents/refus_document.h"
#include "services/stock/cout_moyen.h"
#include "services/stock/depots.h"
#include "services/stock/mouvements_service.h"
#include "utils/langues.h"

#include <algorithm>
#include <set>

namespace reprises {

namespace {

/// What a depot has left of a lot, or of the goods that came without one.
double reste(DatabaseWorker& db, const std::string& article, const std::string& depot, const std::string& lot) {
    // An empty lot number stands for the goods without a lot, not for the article's whole stock.
    return lot.empty() ? lots_service::quantite_sans_lot(db, article, depot)
                       : lots_service::quantite_disponible(db, article, lot, depot);
}

void changer_de_lot(DatabaseWorker& db, Row mouvement, const std::string& lot) {
    const Value peremption = db.fetch_scalar(
        "SELECT date_peremption FROM lots_articles WHERE article_code = ? AND numero_lot = ?", {mouvement["article_code"], lot});
    const std::string numero = mouvement.texte("numero");
    const Row changes = {{"lot_numero", lot.empty() ? Value() : Value(lot)}, {"date_expiration", peremption}};
    if (const auto fin = numero.rfind("/L"); fin != numero.npos && !mouvement.est_vide("document_numero"))
        if (db.update("lignes_documents", changes, "id = ? AND document_numero = ?",
                      {lire_entier(numero.substr(fin + 2)).value_or(0), mouvement["document_numero"]}))
            return;
    // A movement without a line: written anew in its own place, for triggers to count it in its new lot.
    db.delete_from("mouvements_stock", "id = ?", {mouvement["id"]});
    // The row keeps its id, and with it its rank: `suivre` and `comptes_depuis` order and compare
    // movements by id.
    db.insert("mouvements_stock", mouvement.mettre(changes));
}

/// Exits of `ancien` go to `nouveau`, the last ones first, until the old lot no longer owes any. What was sent to another depot
/// takes the exits of that depot with it.
void suivre(DatabaseWorker& db, const std::string& article, const std::string& depot, const std::string& ancien,
            const std::string& nouveau) {
    // A lot at -5 owes 5. If its last exits are of 3 and 4, the first leaves 2 to find and the
    // second brings it to -2, which ends the loop. Exits move whole, so the new lot may take over
    // more than was owed.
    double manque = -reste(db, article, depot, ancien);
    if (arrondi(manque, 6) <= 0) return;
    std::set<std::string> destinations;
    for (const Row& sortie : db.fetch_all("SELECT * FROM mouvements_stock WHERE article_code = ? AND COALESCE(lot_numero, '') = ?"
                                          " AND depot_source_code = ? AND type_mouvement <> 'INVENTAIRE' ORDER BY id DESC",
                                          {article, ancien, depot})) {
        if (arrondi(manque, 6) <= 0) break;
        manque -= mouvements_service::quantite_stock(sortie);
        if (!sortie.est_vide("depot_destination_code")) destinations.insert(sortie.texte("depot_destination_code"));
        changer_de_lot(db, sortie, nouveau);
    }
    // Runs after the loop, once per depot: there the old lot may have lost the goods sent on, and
    // its own exits move if that leaves it short.
    for (const auto& destination : destinations) suivre(db, article, destination, ancien, nouveau);
}

/// The articles that a document has moved; true for those that were counted since, wherever it moved them. A count says what
/// there is: their stock no longer depends on the document.
std::map<std::string, bool> comptes_depuis(DatabaseWorker& db, std::string_view numero, const Params& mouvements = {}) {
    // An article stays true if each of its movements was counted since; one uncounted depot makes
    // it false. A movement is counted when its depot, the source or else the destination, has a
    // later INVENTAIRE that settled the quantity: `fixe` says so, or, where `fixe` is null, the
    // stock changed with it.
    std::map<std::string, bool> articles;
    Params valeurs = {numero};
    valeurs.insert(valeurs.end(), mouvements.begin(), mouvements.end());
    const std::string parmi = mouvements.empty() ? "" : " AND m.numero IN (" + marques(mouvements.size()) + ")";
    for (const Row& m :
         db.fetch_all("SELECT m.article_code, CASE WHEN EXISTS (SELECT 1 FROM stocks s WHERE s.article_code = m.article_code"
                      " AND s.depot_code = COALESCE(m.depot_source_code, m.depot_destination_code) AND s.date_dernier_inventaire "
                      "IS NOT NULL)"
                      " AND EXISTS (SELECT 1 FROM mouvements_stock c WHERE c.article_code = m.article_code AND c.id > m.id"
                      " AND c.type_mouvement = 'INVENTAIRE' AND COALESCE(c.depot_source_code, c.depot_destination_code)"
                      " = COALESCE(m.depot_source_code, m.depot_destination_code) AND (c.fixe IN ('QUANTITE', 'TOUT')"
                      " OR (c.fixe IS NULL AND c.stock_avant <> c.stock_apres))) THEN 1 ELSE 0 END AS compte"
                      " FROM mouvements_stock m WHERE m.document_numero = ?" +
                          parmi,
                      valeurs)) {
        const auto [article, nouveau] = articles.try_emplace(m.texte("article_code"), true);
        article->second = article->second && m.vrai("compte");
    }
    return articles;
}

}  // namespace

std::string annonce(DatabaseWorker& db, std::string_view numero) {
    const auto articles = comptes_depuis(db, numero);
    if (articles.empty()) return {};
    std::vector<std::string> comptes;
    for (const auto& [code, compte] : articles)
        if (compte)
            comptes.push_back("  • " +
                              lots_service::libelle_article(
                                  code, db.fetch_scalar("SELECT designation FROM articles WHERE code = ?", {code}).vue()));
    if (comptes.empty()) return tr("Ses marchandises reviennent comme avant elle.");
    // A customer return is suggested for a sales invoice when some of its goods were counted
    // since, because cancelling it won't put those back in stock.
    const bool vente =
        db.fetch_scalar("SELECT type_document FROM entetes_documents WHERE numero = ?", {numero}).vue() == "FACTURE_VENTE";
    const std::string retour = vente ? "\n" + tr("Si le client les rapporte aujourd'hui, enregistrez un retour client.") : "";
    if (comptes.size() == articles.size())
        return tr("Ses marchandises ont été comptées depuis : le stock reste celui de l'inventaire.") + retour;
    constexpr std::size_t MONTRES = 5;
    // With 7 counted articles, 5 are listed and the last line speaks of 2 others; with 5 or fewer,
    // `autres` is 0 and nothing is cut.
    const std::size_t autres = comptes.size() > MONTRES ? comptes.size() - MONTRES : 0;
    comptes.resize(comptes.size() - autres);
    return tr("Ses marchandises reviennent comme avant elle, sauf celles qui ont été comptées depuis, dont le stock reste celui "
              "de "
              "l'inventaire :") +
           "\n" + joindre(comptes, "\n") + (autres ? "\n" + tr("… et {n} autre(s)", {{"n", autres}}) : "") + retour;
}

std::string annonce_ligne(DatabaseWorker& db, std::string_view numero, std::int64_t ligne_id) {
    Params mouvements;
    // Lines under this one are included. The numbers rebuilt here must keep the form that
    // `changer_de_lot` takes apart.
    for (const Row& l : db.fetch_all("SELECT id FROM lignes_documents WHERE id = ? OR ligne_parent_id = ?", {ligne_id, ligne_id}))
        mouvements.emplace_back(std::string(numero) + "/L" + l.texte("id"));
    if (mouvements.empty()) return {};
    const auto articles = comptes_depuis(db, numero, mouvements);
    if (std::ranges::none_of(articles, [](const auto& article) { return article.second; })) return {};
    return tr("Ces marchandises ont été comptées depuis : leur stock reste celui de l'inventaire.");
}

/// Articles that may go below zero, in a depot that sent its goods to another one.
static std::string manques_des_depots(DatabaseWorker& db, const ParDepot& reprises) {
    std::vector<std::string> manques;
    for (const auto& [ou, quantite] : reprises) {
        // Taking back 10 from a depot that holds 7 leaves 3 missing; if it holds 12, the result is
        // negative and the article isn't even looked up.
        const double manque = arrondi(quantite - mouvements_service::etat_stock(db, ou.first, ou.second).quantite, 6);
        const auto article = manque > 0 ? db.fetch_one(lots_service::question_disponible(ou.first)) : std::nullopt;
        if (article && article->vrai("autorise"))
            manques.push_back(tr("Le dépôt {depot} n'a pas assez de {article} : il en manque {manque}.",
                                 {{"depot", depots::apres_depot(db, ou.second)},
                                  {"article", lots_service::libelle_article(ou.first, (*article)["designation"].vue())},
                                  {"manque", nombre_en_texte(manque)}}));
    }
    return joindre(manques, "\n");
}

std::string alerte(DatabaseWorker& db, std::string_view numero, const ParDepot& repris) {
    const auto comptes = comptes_depuis(db, numero);
    ParDepot reprises;
    Besoins en_tout;
    for (const auto& [ou, quantite] : repris) {
        const auto compte = comptes.find(ou.first);
        if (compte != comptes.end() && compte->second) continue;
        // A quantity may be negative, for a depot that receives goods. Moving 10 from depot A to
        // depot B gives 10 and -10: the total need is 0, but A still enters `reprises` and is
        // checked by itself.
        en_tout.ajouter(ou.first, quantite);  // less what another depot gets instead
        if (quantite > 0) reprises[ou] = quantite;
    }
    if (!lots_service::controle_vente_negative(db, en_tout).empty()) return {};
    std::string detail = lots_service::alerte_stock_insuffisant(db, en_tout);
    if (detail.empty()) detail = manques_des_depots(db, reprises);
    return detail.empty() ? "" : tr("Ces marchandises sont déjà sorties, au moins en partie.") + "\n\n" + detail;
}

// Sums plain entries by article and depot. A movement that also has a source depot is a transfer,
// and taking it back removes nothing from the total stock.
std::string alerte(DatabaseWorker& db, std::string_view numero) {
    ParDepot reprises;
    for (const Row& m :
         db.fetch_all("SELECT * FROM mouvements_stock WHERE document_numero = ? AND depot_destination_code IS NOT NULL"
                      " AND depot_source_code IS NULL",
                      {numero}))
        reprises[{m.texte("article_code"), m.texte("depot_destination_code")}] += mouvements_service::quantite_stock(m);
    return alerte(db, numero, reprises);
}

// Must be built before the document's movements change. Members are initialised in the order in
// which the class declares them: `lire` needs `db_` and `numero_`, and `avant_` needs
// `mouvements_`, so the declarations must keep that order.
Apports::Apports(DatabaseWorker& db, std::string numero)
    : db_(db),
      numero_(std::move(numero)),
      mouvements_(lire()),
      avant_(entrees(mouvements_)) {}

std::vector<Row> Apports::lire() const {
    return db_.fetch_all("SELECT * FROM mouvements_stock WHERE document_numero = ? ORDER BY id", {numero_});
}

// Summed by article, depot and lot, so two lines of the same lot make one entry. A transfer counts
// too, as an entry in its destination.
std::map<Apports::Cle, double> Apports::entrees(const std::vector<Row>& mouvements) {
    std::map<Cle, double> apports;
    for (const Row& m : mouvements)
        if (!m.est_vide("depot_destination_code"))
            apports[{m.texte("article_code"), m.texte("depot_destination_code"), m.texte("lot_numero")}] +=
                mouvements_service::quantite_stock(m);
    return apports;
}

// The order matters: places are taken first, then exits follow their lot, and shortages are judged
// last, on the stock that the earlier steps leave. `mouvements` is read once; after the places are
// taken its ids are out of date, but `entrees` uses articles, depots, lots and quantities alone. A
// refusal comes after rows were written, so the caller's block must be undone. Places still vacant
// are returned, and a later call can be given them.
Places Apports::conclure(Places vacantes) const {
    const auto mouvements = mouvements_.empty() && vacantes.empty() ? std::vector<Row>() : lire();  // a new one replaces nothing
    vacantes = reprendre_les_places(mouvements, std::move(vacantes));
    const auto apres = avant_.empty() ? std::map<Cle, double>() : entrees(mouvements);
    faire_suivre(apres);
    cout_moyen::remettre_a_jour(db_);  // a count since then says what there is, whatever the document takes back
    refuser_manques(apres);
    return vacantes;
}

Places Apports::reprendre_les_places(const std::vector<Row>& apres, Places vacantes) const {
    const auto contient = [](const std::vector<Row>& mouvements, const Row& cherche) {
        return std::ranges::any_of(mouvements, [&](const Row& m) { return m["id"] == cherche["id"]; });
    };
    // Places handed in stay at the front and the document's own are added behind. `anciennes`
    // marks the border, and shrinks when a place before it is taken.
    std::ptrdiff_t anciennes = std::ssize(vacantes);
    for (const Row& m : mouvements_)
        if (!contient(apres, m))
            vacantes.push_back({m.texte("article_code"), m.texte("depot_source_code"), m.texte("depot_destination_code"),
                                m.entier("id"), m.texte("enregistre_le")});
    if (vacantes.empty()) return vacantes;
    for (const Row& m : apres) {
        if (contient(mouvements_, m)) continue;
        auto place = std::ranges::find_if(vacantes, [&](const Place& p) {
            return p.article_code == m.texte("article_code") && p.depot_source == m.texte("depot_source_code") &&
                   p.depot_destination == m.texte("depot_destination_code");
        });
        // What a kit takes is written anew in another depot: it left as early from there.
        if (place == vacantes.end())
            place =
                std::ranges::find(vacantes.begin() + anciennes, vacantes.end(), m.texte("article_code"), &Place::article_code);
        if (place == vacantes.end()) continue;
        // Deleted, then written under the vacant id and its recording time, so that it stands in
        // the history where the old one stood: if movement 40 vanished and 95 replaces it, 95
        // becomes 40.
        db_.delete_from("mouvements_stock", "id = ?", {m["id"]});
        db_.insert("mouvements_stock", Row(m).mettre({{"id", place->mouvement_id}, {"enregistre_le", place->enregistre_le}}));
        // Old and new depots alike are noted, since the goods may have left one for another; the
        // set drops repeats.
        for (const std::string& depot : std::set{place->depot_source, place->depot_destination, m.texte("depot_source_code"),
                                                 m.texte("depot_destination_code")})
            if (!depot.empty())
                db_.insert("stocks_a_revoir",
                           {{"mouvement_id", place->mouvement_id}, {"article_code", place->article_code}, {"depot_code", depot}});
        if (place - vacantes.begin() < anciennes) --anciennes;
        vacantes.erase(place);
    }
    return vacantes;
}

void Apports::faire_suivre(const std::map<Cle, double>& apres) const {
    for (const auto& [ancien, quantite] : avant_) {
        // A key still present keeps its lot, even with a smaller quantity; that case is left to
        // `refuser_manques`.
        if (apres.contains(ancien) || !lots_service::gere_lots(db_, ancien.article_code)) continue;
        // If lot A is corrected to lot B, A is gone and B is new in the same depot, so the exits
        // that A can't cover go to B. With several new lots, the first in key order takes them.
        const auto nouveau = std::ranges::find_if(apres, [&](const auto& apport) {
            const Cle& cle = apport.first;
            return cle.article_code == ancien.article_code && cle.depot_code == ancien.depot_code && !avant_.contains(cle);
        });
        if (nouveau != apres.end())
            suivre(db_, ancien.article_code, ancien.depot_code, ancien.lot_numero, nouveau->first.lot_numero);
    }
}

void Apports::refuser_manques(const std::map<Cle, double>& apres) const {
    const auto refuser = [&](const Cle& cle, double stock) {
        const Value designation = db_.fetch_scalar("SELECT designation FROM articles WHERE code = ?", {cle.article_code});
        const std::string article = lots_service::libelle_article(cle.article_code, designation.vue());
        const std::string depot = depots::apres_depot(db_, cle.depot_code);
        const double manque = arrondi(-stock, 6);
        // `REFUS_METIER` comes before `DATE_A_VENIR` in the enum, so `peut_insister` is false for
        // this refusal.
        throw RefusDocument(
            RefusDocument::REFUS_METIER,
            cle.lot_numero.empty()
                ? tr("Des marchandises de cette pièce sont déjà sorties : il manquerait {manque:g} de {article} dans le dépôt "
                     "{depot}.\n\nLe stock négatif n'est pas autorisé pour cet article.",
                     {{"manque", manque}, {"article", article}, {"depot", depot}})
                : tr("Des marchandises de cette pièce sont déjà sorties : il manquerait {manque:g} au lot {lot} de {article} "
                     "dans le "
                     "dépôt {depot}.",
                     {{"manque", manque}, {"lot", cle.lot_numero}, {"article", article}, {"depot", depot}}));
    };
    for (const auto& [cle, quantite] : avant_) {
        const auto reste_apporte = apres.find(cle);
        // An entry is checked if it shrank or vanished: 10 turned into 6 is, 10 turned into 12
        // isn't. The margin absorbs the rounding of summed doubles.
        if (reste_apporte != apres.end() && reste_apporte->second >= quantite - 1e-6) continue;
        // A lot below zero is refused even where the article may be sold below zero; that
        // permission counts for the depot's total, tested next.
        if (!cle.lot_numero.empty() || lots_service::gere_lots(db_, cle.article_code))
            if (const double lot = reste(db_, cle.article_code, cle.depot_code, cle.lot_numero); lot < 0) refuser(cle, lot);
        const bool interdit =
            db_.fetch_one("SELECT 1 AS oui FROM articles a WHERE a.code = ? AND " + lots_service::a_un_stock("a") + " AND " +
                              articles_model::expr_vente_negative("a") + " = 0",
                          {cle.article_code})
                .has_value();
        const double stock = mouvements_service::etat_stock(db_, cle.article_code, cle.depot_code).quantite;
        if (interdit && stock < 0) refuser({cle.article_code, cle.depot_code, ""}, stock);
    }
    // A lot that took over sales it can't serve, here or where its goods were sent.
    const auto change_de_lot = [&](const Cle& cle) {
        return !avant_.contains(cle) && std::ranges::any_of(avant_, [&](const auto& apport) {
            return apport.first.article_code == cle.article_code && !apres.contains(apport.first);
        });
    };
    // `suivre` may have carried the new lot into other depots, so it is checked in the depots
    // where the article has stock rows, not just in that of the entry.
    for (const auto& [cle, quantite] : apres)
        if (change_de_lot(cle) && lots_service::gere_lots(db_, cle.article_code))
            for (const Row& d : db_.fetch_all("SELECT depot_code FROM stocks WHERE article_code = ? AND emplacement_code = ''",
                                              {cle.article_code})) {
                const std::string depot = d.texte("depot_code");
                if (const double lot = reste(db_, cle.article_code, depot, cle.lot_numero); lot < 0)
                    refuser({cle.article_code, depot, cle.lot_numero}, lot);
            }
}

}  // namespace reprises

/*
 * Takes in stock counts sent by phones, lists those still waiting, and rejects them on demand.
 * `recevoir` checks the module, the right, the depot and the lines before it writes anything, then
 * stores a header and its lines in one block with the status RECU. That status drives the rest:
 * `en_attente` selects on it, and `rejeter` changes a count only while it still has it. Articles
 * unknown to the base do not block a count; their codes go back to the phone.
 */
#include "passerelle/comptages.h"

#include "base/dates.h"
#include "base/textes.h"
#include "db/insertion.h"
#include "passerelle/arguments.h"
#include "services/droits/acte.h"
#include "services/societe/modules_optionnels.h"
#include "services/stock/comptages_service.h"
#include "services/stock/inventaire_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace comptages {
namespace {

constexpr const char* RECU = "RECU";
constexpr std::size_t LIGNES_MAX = 100'000;  // more than any shop has articles; all others wait while they are written

// Either right is enough: to list inventories or to create stock movements. Callers keep the
// returned Acte in a local until they have finished writing.
Acte exiger_droit() {
    return Acte(rbac().can(inventaire_service::RESSOURCE, "LIST") || rbac().can("mouvements_stock", "CREATE"),
                tr("Vous n'avez pas le droit d'inventorier."));
}

/// A text that the phone gives, as long as its column; null when there is none.
Value court(const Json& objet, const char* nom, std::size_t n) {
    // A text that is too long is cut, not refused: a note of 600 characters keeps its first 500.
    const std::string texte = arguments::texte(objet, nom);
    return texte.empty() ? Value() : Value(premiers_caracteres(texte, n));
}

// Reads the counted quantity of one line. Zero is valid, since an empty shelf is a result, but a
// missing quantity is refused and not taken for zero. The error of `arguments::nombre` is
// swallowed so that the refusal can name the article, which somebody with hundreds of lines needs
// to find the fault.
double quantite(const Json& ligne, const std::string& article) {
    const auto refus = [&](const std::string& message) { return ErreurMetier::saisie(message, "lignes", "quantite"); };
    std::optional<double> lue;
    try {
        lue = arguments::nombre(ligne, "quantite");
    } catch (const ErreurMetier&) {
    }
    if (!lue) throw refus(tr("Quantité illisible pour {code}.", {{"code", article}}));
    if (*lue < 0) throw refus(tr("Quantité négative pour {code}.", {{"code", article}}));
    return *lue;
}

}  // namespace

Json recevoir(DatabaseWorker& db, const Contexte& contexte, const Json& corps) {
    if (!modules_optionnels::stock_ouvert(db)) throw ErreurMetier::module_ferme(tr("La gestion de stock n'est pas ouverte."));
    const Acte acte = exiger_droit();
    const std::string depot = arguments::texte(corps, "depot_code");
    if (!db.fetch_one("SELECT code FROM depots WHERE code = ?", {depot}))
        throw ErreurMetier(tr("Dépôt {code} introuvable.", {{"code", depot}}), "INTROUVABLE", 404, {{"depot_code", "inconnu"}});
    if (!peut_utiliser_depot(db, depot)) throw ErreurMetier::droit(tr("Dépôt {code} non autorisé.", {{"code", depot}}));
    // Absent lines come out as null, which is no array, so they get the same refusal as an empty
    // list.
    const Json recues = corps.value("lignes", Json());
    if (!recues.is_array() || recues.empty()) throw ErreurMetier::saisie(tr("Comptage vide."), "lignes", "requis");
    if (recues.size() > LIGNES_MAX)
        throw ErreurMetier::saisie(tr("Au plus {n} lignes à la fois.", {{"n", LIGNES_MAX}}), "lignes", "trop");

    // Codes are gathered first, once each, so that the articles are looked up together and not
    // line by line.
    std::set<std::string> cites, connus;
    for (const Json& ligne : recues)
        if (ligne.is_object()) cites.insert(arguments::texte(ligne, "article_code"));
    for (const Row& article : db.find_in("articles", "code", Params(cites.begin(), cites.end())))
        connus.insert(article.texte("code"));
    Json ecartes = Json::array();
    std::vector<Row> lignes;
    for (const Json& ligne : recues) {
        if (!ligne.is_object()) continue;
        const std::string article = arguments::texte(ligne, "article_code");
        // The quantity is read before the article is looked up, so an unreadable one refuses the
        // whole count even on a line that would be set aside.
        const double comptee = quantite(ligne, article);
        if (!connus.contains(article)) {
            // Of three lines with one unknown article, two are stored and one code is returned. A
            // code unknown on two lines is listed twice.
            ecartes.push_back(article);
            continue;
        }
        lignes.push_back({{"article_code", article},
                          {"quantite_comptee", comptee},
                          {"compte_le", court(ligne, "compte_le", 30)},
                          {"note", court(ligne, "note", 500)}});
    }

    const std::string maintenant = db.maintenant_serveur();
    // The gap between the clocks is the phone's instant minus the server's, positive when the
    // phone is ahead. It stays null when either instant cannot be read.
    const auto envoye = comptages_service::lire_instant(arguments::texte(corps, "envoye_le")), ici = lire_instant(maintenant);
    const std::int64_t id = db.bloc([&] {
        const Value comptage =
            db.insert("inventaires_comptages", {{"id_requete", arguments::texte(corps, "id_requete")},
                                                {"depot_code", depot},
                                                {"utilisateur_id", contexte.utilisateur["id"]},
                                                {"appareil_id", contexte.appareil["id"]},
                                                {"debut", court(corps, "debut", 30)},
                                                {"fin", court(corps, "fin", 30)},
                                                {"recu_le", maintenant},
                                                {"statut", RECU},
                                                {"decalage_horloge", envoye && ici ? Value((*envoye - *ici).count()) : Value()}});
        // The lines can get their link only now, because the id of the count is known once its
        // header is inserted.
        for (Row& ligne : lignes) ligne.mettre("comptage_id", comptage);
        inserer_lignes(db, "inventaires_comptages_lignes", lignes);
        return comptage.entier();
    });
    action("Passerelle : comptage d'inventaire reçu (%s, %s lignes)", {depot, lignes.size()});
    return {{"comptage_id", id}, {"statut", RECU}, {"lignes", lignes.size()}, {"articles_ecartes", ecartes}};
}

// The outer joins keep a count in the list when its user or its device no longer exists; `login`
// or `appareil` is then null.
std::vector<Row> en_attente(DatabaseWorker& db) {
    return db.fetch_all(
        "SELECT c.id, c.depot_code, c.statut, c.recu_le, c.debut, c.fin, u.login, a.nom AS appareil,"
        " (SELECT COUNT(*) FROM inventaires_comptages_lignes l WHERE l.comptage_id = c.id) AS nb_lignes"
        " FROM inventaires_comptages c LEFT JOIN utilisateurs u ON u.id = c.utilisateur_id"
        " LEFT JOIN api_appareils a ON a.id = c.appareil_id WHERE c.statut = ? ORDER BY c.id DESC",
        {RECU});
}

void rejeter(DatabaseWorker& db, std::int64_t id, std::string_view motif) {
    const Acte acte = exiger_droit();
    // The status is tested in the UPDATE itself, so no other station can slip in between a check
    // and the write. A count already rejected keeps its first reason, and the caller is not told
    // that nothing changed.
    db.update("inventaires_comptages",
              {{"statut", "REJETE"},
               {"valide_par", rbac().current_login()},
               {"valide_le", db.maintenant_serveur()},
               {"motif", premiers_caracteres(motif, 500)}},
              "id = ? AND statut = ?", {id, RECU});
}

}  // namespace comptages

/*
 * Keeps carts that are set aside in tickets_attente_pos, one row per cart, with its lines as JSON
 * beside the label, line count and total that a list shows. mettre prices the cart, then stores it
 * under an open session. lire gives the cart back and leaves the row; rappeler runs lire and
 * deletes the row in one block. What comes back is articles, quantities, discounts and optional
 * prices, without the stored total. purger and reprendre act on whole sessions and open no block
 * themselves.
 */
#include "services/caisse/tickets_attente.h"

#include "base/textes.h"
#include "db/query_builder.h"
#include "services/caisse/caissiers.h"
#include "services/caisse/poste_de_vente.h"
#include "services/droits/acte.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <nlohmann/json.hpp>

namespace tickets_attente {

using nlohmann::json;

// A discount or price that is not set is written as null, which relire reads back as not set, so
// that 0 and "none" stay distinct.
std::string ecrire(const Panier& panier) {
    const auto facultatif = [](const std::optional<double>& x) { return x ? json(*x) : json(); };
    auto lignes = nlohmann::ordered_json::array();
    for (const LignePanier& l : panier) {
        lignes.push_back({{"article_code", l.article_code},
                          {"quantite", l.quantite},
                          {"remise", facultatif(l.remise)},
                          {"prix_ttc", facultatif(l.prix_ttc)}});
        // Left out when 0; relire gives 0 again for the missing key.
        if (l.conditionnement_id) lignes.back()["conditionnement_id"] = l.conditionnement_id;
    }
    // Compact ASCII on one line. Bytes that are not valid UTF-8 are replaced, where the default
    // handler would throw and the cart could not be set aside.
    return lignes.dump(-1, ' ', true, json::error_handler_t::replace);
}

Panier relire(std::string_view contenu) {
    Panier panier;
    // With exceptions off, text that does not parse gives a discarded value. That is no array, so
    // the next test covers it too.
    const json lignes = json::parse(contenu, nullptr, false);
    if (!lignes.is_array()) return panier;
    // A key that is missing, null or of another type counts as not set: get<double> would throw on
    // a text.
    const auto facultatif = [](const json& ligne, const char* nom) -> std::optional<double> {
        const auto valeur = ligne.find(nom);
        return valeur != ligne.end() && valeur->is_number() ? std::optional(valeur->get<double>()) : std::nullopt;
    };
    // Damage inside the array costs as little as possible: an entry without a textual article_code
    // is skipped and the others stay. A quantity written as "2", in quotes, is no number and comes
    // back as 0.
    for (const json& ligne : lignes)
        if (ligne.is_object() && ligne.contains("article_code") && ligne["article_code"].is_string())
            panier.push_back(
                {.article_code = ligne["article_code"],
                 .quantite = facultatif(ligne, "quantite").value_or(0),
                 .remise = facultatif(ligne, "remise"),
                 .prix_ttc = facultatif(ligne, "prix_ttc"),
                 .conditionnement_id = static_cast<std::int64_t>(facultatif(ligne, "conditionnement_id").value_or(0))});
    return panier;
}

std::int64_t mettre(DatabaseWorker& db, const Depot& depot) {
    const Acte acte = poste_de_vente::exiger_vente(db);
    const std::int64_t caisse_id = poste_de_vente::session_ouverte(db, depot.session_id).entier("caisse_id");
    if (depot.panier.empty()) throw ErreurMetier::saisie(tr("Le ticket est vide."));
    // Prices are computed before the block, so a refusal raised there comes before anything is
    // written.
    PrixTicket prix(db, depot.client_code);
    const double total = totaux(prix.lignes(depot.panier)).total_ttc;
    const std::string caissier = caissiers::de_la_vente(db, caisse_id, depot.caissier_login);
    const std::string instant = db.maintenant_serveur();
    // The label is settled here and cut to 100 characters at the insert. The time is taken from
    // the server's instant: in "YYYY-MM-DD 14:05:09", five characters from position 11 give
    // "14:05".
    std::string libelle(rogner(depot.libelle));
    if (libelle.empty()) libelle = prix.client_nom();
    if (libelle.empty()) libelle = tr("Ticket de {heure}", {{"heure", instant.substr(11, 5)}});
    return db.bloc_repris([&] {
        sessions_caisse::tenir(db, depot.session_id);  // a cart that comes after the pause would never be seen again
        // Checked again now that the session is held: the check at the top came before the
        // pricing, and the session may have been paused since.
        poste_de_vente::session_ouverte(db, depot.session_id);
        return db
            .insert("tickets_attente_pos", {{"session_caisse_id", depot.session_id},
                                            {"libelle", premiers_caracteres(libelle, 100)},
                                            {"client_code", prix.client_code().empty() ? Value() : Value(prix.client_code())},
                                            {"contenu", ecrire(depot.panier)},
                                            {"nb_lignes", depot.panier.size()},
                                            {"total_ttc", total},
                                            {"caissier_login", caissier},
                                            {"date_creation", instant}})
            .entier();
    });
}

std::vector<Attente> lister(DatabaseWorker& db, std::int64_t session_id) {
    std::vector<Attente> attentes;
    for (const Row& a : db.fetch_all("SELECT id, libelle, client_code, nb_lignes, total_ttc, caissier_login, date_creation"
                                     " FROM tickets_attente_pos WHERE session_caisse_id = ? ORDER BY id",
                                     {session_id}))
        attentes.push_back({a.entier("id"), a.texte("libelle"), a.texte("client_code"), a.entier("nb_lignes"),
                            a.reel("total_ttc"), a.texte("caissier_login"), a.texte("date_creation")});
    return attentes;
}

// The count falls back to 0 through sans_echec, so 0 can also mean that it could not be read.
std::int64_t nombre(DatabaseWorker& db, std::int64_t session_id) {
    return sans_echec("services.caisse.tickets_attente", std::int64_t{0},
                      [&] { return db.table("tickets_attente_pos").where("session_caisse_id", "=", session_id).count(); });
}

Rappel lire(DatabaseWorker& db, std::int64_t attente_id, std::int64_t session_id) {
    // Just the check is wanted: this Acte ends with the statement, whereas mettre and rappeler
    // keep theirs until they return.
    std::ignore = poste_de_vente::exiger_vente(db);
    poste_de_vente::session_ouverte(db, session_id);
    const auto attente = db.table("tickets_attente_pos").where("id", "=", attente_id).first();
    if (!attente)
        throw ErreurMetier::introuvable(
            tr("Ce ticket en attente n'existe plus : il a été rappelé ou supprimé depuis un autre poste."));
    // An open session is not enough: the cart must be attached to the very session that asks.
    if (attente->entier("session_caisse_id") != session_id)
        throw ErreurMetier(tr("Ce ticket a été mis en attente dans une autre session."));
    return {relire((*attente)["contenu"].vue()), attente->texte("client_code"), attente->texte("libelle")};
}

Rappel rappeler(DatabaseWorker& db, std::int64_t attente_id, std::int64_t session_id) {
    const Acte acte = poste_de_vente::exiger_vente(db);
    return db.bloc_repris([&] {
        Rappel rappel = lire(db, attente_id, session_id);
        // The deletion decides who gets the cart. Two stations may both read it in lire, but the
        // one whose deletion finds no row is refused and receives nothing.
        if (!db.delete_from("tickets_attente_pos", "id = ?", {attente_id}))
            throw ErreurMetier::introuvable(
                tr("Ce ticket en attente n'existe plus : il a été rappelé ou supprimé depuis un autre poste."));
        return rappel;
    });
}

void supprimer(DatabaseWorker& db, std::int64_t attente_id) {
    // Dropping a waiting cart takes the right to sell, CREATE, where cancelling a ticket takes
    // DELETE.
    const Acte acte(poste_de_vente::RESSOURCE, "CREATE", tr("Vous n'avez pas le droit de vendre au point de vente."));
    db.delete_from("tickets_attente_pos", "id = ?", {attente_id});
}

// Checks no right and gives the number of carts deleted.
std::int64_t purger(DatabaseWorker& db, std::int64_t session_id) {
    return db.delete_from("tickets_attente_pos", "session_caisse_id = ?", {session_id});
}

// Moves the carts of each session of the register, whatever its status. Without the new
// session_id, lire would refuse them as belonging to another session.
void reprendre(DatabaseWorker& db, const Value& caisse_id, const Value& session_id) {
    db.update("tickets_attente_pos", {{"session_caisse_id", session_id}},
              "session_caisse_id IN (SELECT id FROM sessions_caisse WHERE caisse_id = ?)", {caisse_id});
}

}  // namespace tickets_attente

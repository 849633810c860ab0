/*
 * Keeps the cart being sold in a JSON file, and reads back once, at construction, what the last
 * run left there. `garder` turns the cart into text on the caller's side and leaves it in
 * `a_ecrire_`, where the thread of `ecrire` picks it up: that slot alone passes between the two,
 * under `verrou_`. `interrompue` and `vendue_avant_l_arret` read `ecrit_`, so they have to be
 * asked before `garder` puts another cart in it.
 */
#include "services/caisse/vente_en_cours.h"

#include "base/fichiers.h"
#include "config/chemins.h"
#include "services/caisse/tickets_service.h"
#include "utils/fils.h"
#include "utils/journal.h"

#include <algorithm>
#include <nlohmann/json.hpp>

using nlohmann::json;

static constexpr const char* NOM = "services.caisse.vente_en_cours";

static std::filesystem::path fichier() {
    return user_data_path("config/vente_en_cours.json");
}

static std::string nom(const Row& session) {
    return session.texte("numero") + " " + session.texte("date_ouverture");
}

// Cancelled tickets count too: the cart that such a ticket sold must not come back.
static std::int64_t dernier_ticket(DatabaseWorker& db, const Row& session) {
    return db.fetch_scalar("SELECT MAX(id) FROM tickets_pos WHERE session_caisse_id = ?", {session["id"]}).entier();
}

static std::optional<Row> vendue_sous(DatabaseWorker& db, const std::string& numero) {
    return db.fetch_one("SELECT id, numero, total_ttc FROM tickets_pos WHERE numero = ? AND statut <> ?",
                        {numero, tickets_service::ANNULE});
}

VenteEnCours::VenteEnCours(DatabaseWorker& db, const Row& session)
    : session_(nom(session)),
      dernier_(dernier_ticket(db, session)),
      ecrit_(sans_echec(NOM, std::string(), [] { return fichiers::lire(fichier()).value_or(""); })),
      fil_(lancer_fil("vente en cours", [this](std::stop_token fin) { ecrire(fin); })) {}

/// This one and the one before, as an index has them: by their key, all that the register ever had would be read.
static std::vector<Row> dernieres_sessions(DatabaseWorker& db, const Value& caisse_id) {
    return db.fetch_all(
        "SELECT id, numero, date_ouverture FROM sessions_caisse WHERE caisse_id = ? ORDER BY date_ouverture DESC, id DESC",
        {caisse_id}, {2, {}});
}

std::optional<tickets_attente::Rappel> VenteEnCours::interrompue(DatabaseWorker& db, const Value& caisse_id) const {
    // Parsed without exceptions: an empty or truncated text gives a discarded value, which is no
    // object, and so no cart.
    const json lu = json::parse(ecrit_, nullptr, false);
    if (!lu.is_object()) return {};
    const auto la_sienne = [&](const Row& session) {
        return lu.value("session", json()) == nom(session) && lu.value("dernier", json()) == dernier_ticket(db, session);
    };
    // A cart saved with 41 as last ticket is dropped once the session has ticket 42.
    if (std::ranges::none_of(dernieres_sessions(db, caisse_id), la_sienne)) return {};
    tickets_attente::Rappel rappel{.panier = tickets_attente::relire(lu.value("panier", "")),
                                   .client_code = lu.value("client", "")};
    return rappel.panier.empty() ? std::nullopt : std::optional(std::move(rappel));
}

std::optional<Row> VenteEnCours::vendue_avant_l_arret(DatabaseWorker& db, const Value& caisse_id) {
    const json lu = json::parse(ecrit_, nullptr, false);
    if (!lu.is_object() || !lu.contains("douteuse") || !lu["douteuse"].is_string()) return {};
    // `dernier` isn't compared here: if the doubtful sale stands, its own ticket has become the
    // session's last.
    for (const Row& session : dernieres_sessions(db, caisse_id))
        if (lu.value("session", "") == nom(session)) {
            auto vendue = vendue_sous(db, lu["douteuse"]);
            if (vendue) garder({}, {});
            return vendue;
        }
    return {};
}

void VenteEnCours::garder(const Panier& panier, const std::string& client_code, const std::string& douteuse) {
    std::string contenu;
    if (!panier.empty()) {
        json vente = {
            {"session", session_}, {"dernier", dernier_}, {"client", client_code}, {"panier", tickets_attente::ecrire(panier)}};
        if (!douteuse.empty()) vente["douteuse"] = douteuse;
        // Invalid UTF-8 is replaced, where the strict default would throw in the middle of a sale.
        contenu = vente.dump(-1, ' ', true, json::error_handler_t::replace);
    }
    if (contenu == ecrit_) return;
    ecrit_ = contenu;
    {
        // A cart still waiting here is overwritten, as only the newest matters.
        const std::scoped_lock tenu(verrou_);
        a_ecrire_ = std::move(contenu);
    }
    arrivee_.notify_one();
}

void VenteEnCours::vendue(std::int64_t ticket_id) {
    // The next carts are saved with this number; with the old one, `interrompue` would take them
    // for sold.
    dernier_ = ticket_id;
    garder({}, {});
}

std::optional<Row> VenteEnCours::retrouver(DatabaseWorker& db, const std::string& numero) {
    auto ticket = vendue_sous(db, numero);
    if (ticket) vendue(ticket->entier("id"));
    return ticket;
}

/// The last cart alone, and that one even when the till closes.
void VenteEnCours::ecrire(std::stop_token fin) {
    while (true) {
        std::string contenu;
        {
            std::unique_lock tenu(verrou_);
            // A stop ends the wait as well: a cart still pending is written first, and the next
            // round leaves.
            arrivee_.wait(tenu, fin, [this] { return a_ecrire_.has_value(); });
            if (!a_ecrire_) return;
            // Taken out under the lock but written after it is released, so `garder` never waits
            // for the disk.
            contenu = std::exchange(a_ecrire_, {}).value();
        }
        sans_echec(NOM,
                   [&] { contenu.empty() ? void(std::filesystem::remove(fichier())) : fichiers::ecrire(fichier(), contenu); });
    }
}

#include "services/postes/presence.h"

#include "base/dates.h"
#include "base/textes.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/reseau.h"

using namespace std::chrono_literals;

namespace {

const Journal LOG("postes.presence");

constexpr auto INTERVALLE_BATTEMENT = 30s, DELAI_ABSENCE = 90s, DELAI_PURGE = 3600s, PAUSE_MAX_ECHEC = 300s;

std::chrono::local_seconds heure_serveur(DatabaseWorker& db) {
    if (const auto heure = lire_instant(db.maintenant_serveur())) return *heure;
    throw std::runtime_error("Heure du serveur de base illisible.");
}

/// SQL: the last beat lies between the parameters.
constexpr const char* RECENTE = "derniere_presence BETWEEN ? AND ?";

/// Not older than `age`. A beat of the future was left by a clock that was wrong, and nobody is behind it.
Params depuis(std::chrono::local_seconds maintenant, std::chrono::seconds age) {
    return {horodatage(maintenant - age), horodatage(maintenant + DELAI_PURGE)};
}

}  // namespace

Presence::Presence(std::string session_id, Horloge horloge)
    : session_id_(session_id.empty() ? crypto::identifiant() : std::move(session_id)),
      horloge_(std::move(horloge)) {}

void Presence::connecter(DatabaseWorker& db, const Identite& identite) {
    const auto& [login, nom, version, poste, adresse] = identite;
    identite_ = {{"session_id", session_id_},
                 {"poste", premiers_caracteres(poste.empty() ? reseau::nom_machine() : poste, 100)},
                 {"adresse_ip", premiers_caracteres(adresse ? *adresse : reseau::adresse_locale(), 45)},
                 {"utilisateur_login", premiers_caracteres(login, 50)},
                 {"utilisateur_nom", premiers_caracteres(nom.empty() ? login : nom, 150)},
                 {"version_logiciel", premiers_caracteres(version, 20)}};
    changee_ = true;  // if the base refuses it now, the next beat registers
    echecs_ = 0;
    reprise_ = {};
    db.delete_from("postes_connectes", "derniere_presence IS NULL OR NOT (" + std::string(RECENTE) + ")",
                   depuis(heure_serveur(db), DELAI_PURGE));
    inscrire(db);
}

void Presence::inscrire(DatabaseWorker& db) {
    const std::string maintenant = db.maintenant_serveur();
    Row row = identite_;
    row.completer({{"ecran", ecran_}, {"fenetre", fenetre()}, {"date_connexion", maintenant}, {"derniere_presence", maintenant}});
    db.bloc([&] {
        db.delete_from("postes_connectes", "session_id = ?", {session_id_});
        db.insert("postes_connectes", row);
    });
    ecrite_ = horloge_();
    changee_ = false;
}

void Presence::changer_utilisateur(DatabaseWorker& db, const std::string& login, const std::string& nom) {
    if (!connecte()) return;
    const Row user = {{"utilisateur_login", premiers_caracteres(login, 50)},
                      {"utilisateur_nom", premiers_caracteres(nom.empty() ? login : nom, 150)}};
    identite_.completer(user);
    changee_ = true;
    db.update("postes_connectes", Row(user).mettre("date_connexion", db.maintenant_serveur()), "session_id = ?", {session_id_});
}

void Presence::quitter(DatabaseWorker& db) {
    if (!connecte()) return;
    identite_ = {};
    fenetres_.clear();
    ecran_.clear();
    db.delete_from("postes_connectes", "session_id = ?", {session_id_});
}

void Presence::noter_ecran(std::string_view titre) {
    titre = premiers_caracteres(rogner(titre), 100);
    if (titre == ecran_) return;
    ecran_ = titre;
    changee_ = true;
}

void Presence::ouvrir_fenetre(std::string_view titre) {
    fenetres_.emplace_back(premiers_caracteres(rogner(titre), 200));
    changee_ = true;
}

void Presence::fermer_fenetre() {
    if (fenetres_.empty()) return;
    fenetres_.pop_back();
    changee_ = true;
}

bool Presence::battre(DatabaseWorker& db) {
    // Inside a block the beat would be undone with it, and seen by nobody until its end.
    if (!connecte() || db.in_transaction()) return false;
    const Instant maintenant = horloge_();
    if (maintenant < reprise_ || (!changee_ && maintenant - ecrite_ < INTERVALLE_BATTEMENT)) return false;
    try {
        const bool ecrite = db.execute("UPDATE postes_connectes SET derniere_presence = " + db.now_expr() +
                                           ", ecran = ?, fenetre = ? WHERE session_id = ?",
                                       {ecran_, fenetre(), session_id_}) > 0;
        // MySQL counts no row when nothing changed in it.
        if (!ecrite && !db.fetch_one("SELECT id FROM postes_connectes WHERE session_id = ?", {session_id_})) inscrire(db);
    } catch (const std::exception& e) {
        reprise_ =
            maintenant + std::min<std::chrono::seconds>(INTERVALLE_BATTEMENT * (1 << std::min(echecs_, 4)), PAUSE_MAX_ECHEC);
        ++echecs_;
        LOG.exception(Journal::DEBOGAGE, "Battement de présence refusé");
        // The base can't be written any more: who is at work hears it now, not at the end of his sale.
        const auto* base = dynamic_cast<const ErreurBase*>(&e);
        if (base && base->genre == ErreurBase::REFUSEE && echecs_ == 1) throw;
        return false;
    }
    echecs_ = 0;
    reprise_ = {};
    ecrite_ = maintenant;
    changee_ = false;
    return true;
}

Presence& presence() {
    static Presence du_programme;
    return du_programme;
}

namespace postes {

std::set<std::string> sessions_vivantes(DatabaseWorker& db) {
    std::set<std::string> vivantes;
    for (const auto& row : db.fetch_all("SELECT session_id FROM postes_connectes WHERE " + std::string(RECENTE),
                                        depuis(heure_serveur(db), DELAI_ABSENCE)))
        vivantes.insert(row.texte("session_id"));
    return vivantes;
}

std::vector<Row> postes_connectes(DatabaseWorker& db, const std::string& session_id) {
    const auto maintenant = heure_serveur(db);
    const auto ecoule = [&](const Row& row, const char* colonne) {
        const auto instant = lire_instant(row.texte(colonne));
        return instant ? Value((maintenant - *instant).count()) : Value();
    };
    auto rows = db.fetch_all("SELECT * FROM postes_connectes WHERE " + std::string(RECENTE), depuis(maintenant, DELAI_ABSENCE));
    for (Row& row : rows)
        row.completer({{"age_s", ecoule(row, "derniere_presence")},
                       {"duree_s", ecoule(row, "date_connexion")},
                       {"moi", row.texte("session_id") == session_id}});
    const auto ordre = [](const Row& row) {
        return std::pair(minuscules(row.texte("poste")), minuscules(row.texte("utilisateur_login")));
    };
    std::sort(rows.begin(), rows.end(), [&](const Row& a, const Row& b) { return ordre(a) < ordre(b); });
    return rows;
}

std::int64_t purger(DatabaseWorker& db, std::string_view table) {
    // One statement: a station that registers meanwhile keeps what it takes.
    return db.delete_from(table, "session_id NOT IN (SELECT session_id FROM postes_connectes WHERE " + std::string(RECENTE) + ")",
                          depuis(heure_serveur(db), DELAI_ABSENCE));
}

}  // namespace postes

#include "services/postes/presence.h"

#include "base/dates.h"
#include "base/processus.h"
#include "base/textes.h"
#include "db/acte_libre.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/reseau.h"

#include <cstdio>
#include <utility>

using namespace std::chrono_literals;

namespace {

const Journal LOG("postes.presence");

constexpr auto INTERVALLE_BATTEMENT = 30s, DELAI_ABSENCE = 90s, DELAI_PURGE = 3600s, PAUSE_ECHEC = 5s;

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

// An identifier ends with the number of its program.
constexpr std::size_t FIN = 8;
constexpr char SIGNE = 'p';

std::string identifiant() {
    char numero[FIN + 1];
    std::snprintf(numero, sizeof numero, "%08lx", static_cast<unsigned long>(processus::numero()) & 0xffffffffUL);
    const std::string hasard = crypto::identifiant();
    return hasard.substr(0, hasard.size() - FIN - 1) + SIGNE + numero;
}

bool est_mort(const std::string& session_id) {
    if (session_id.size() <= FIN || session_id[session_id.size() - FIN - 1] != SIGNE) return false;
    const std::string numero = session_id.substr(session_id.size() - FIN);
    return numero.find_first_not_of("0123456789abcdef") == numero.npos && !processus::vit(std::stol(numero, nullptr, 16));
}

}  // namespace

Presence::Presence(std::string session_id, Horloge horloge)
    : session_id_(session_id.empty() ? identifiant() : std::move(session_id)),
      horloge_(std::move(horloge)) {}

bool Presence::connecte() const {
    const std::lock_guard verrou(verrou_);
    return !identite_.empty();
}

Row Presence::vue() const {
    return {{"ecran", ecran_}, {"fenetre", fenetres_.empty() ? "" : fenetres_.back()}};
}

void Presence::connecter(DatabaseWorker& db, const Identite& identite) {
    const ActeLibre acte;
    const auto& [login, nom, version, poste, adresse] = identite;
    Row ici;
    {
        const std::lock_guard verrou(verrou_);
        identite_ = {{"session_id", session_id_},
                     {"poste", premiers_caracteres(poste.empty() ? reseau::nom_machine() : poste, 100)},
                     {"adresse_ip", premiers_caracteres(adresse ? *adresse : reseau::adresse_locale(), 45)},
                     {"utilisateur_login", premiers_caracteres(login, 50)},
                     {"utilisateur_nom", premiers_caracteres(nom.empty() ? login : nom, 150)},
                     {"version_logiciel", premiers_caracteres(version, 20)}};
        ici = identite_;
        ++changements_;  // if the base refuses it now, the next beat registers
        reprise_ = {};
    }
    db.delete_from("postes_connectes", "derniere_presence IS NULL OR NOT (" + std::string(RECENTE) + ")",
                   depuis(heure_serveur(db), DELAI_PURGE));
    for (const Row& autre : db.fetch_all("SELECT session_id FROM postes_connectes WHERE poste = ? AND adresse_ip = ?",
                                         {ici["poste"], ici["adresse_ip"]}))
        if (const std::string session = autre.texte("session_id"); session != session_id_ && est_mort(session))
            db.delete_from("postes_connectes", "session_id = ?", {session});
    inscrire(db);
}

void Presence::inscrire(DatabaseWorker& db) {
    const std::string maintenant = db.maintenant_serveur();
    std::unique_lock verrou(verrou_);
    if (identite_.empty()) return;  // it has left meanwhile
    Row row = identite_;
    row.mettre(vue()).mettre({{"date_connexion", maintenant}, {"derniere_presence", maintenant}});
    const int changements = changements_;
    verrou.unlock();
    db.bloc([&] {
        db.delete_from("postes_connectes", "session_id = ?", {session_id_});
        db.insert("postes_connectes", row);
    });
    verrou.lock();
    ecrite_ = horloge_();
    ecrits_ = changements;
}

void Presence::changer_utilisateur(DatabaseWorker& db, const std::string& login, const std::string& nom) {
    const ActeLibre acte;
    const Row user = {{"utilisateur_login", premiers_caracteres(login, 50)},
                      {"utilisateur_nom", premiers_caracteres(nom.empty() ? login : nom, 150)}};
    {
        const std::lock_guard verrou(verrou_);
        if (identite_.empty()) return;
        identite_.mettre(user);
        ++changements_;
    }
    db.update("postes_connectes", Row(user).mettre("date_connexion", db.maintenant_serveur()), "session_id = ?", {session_id_});
}

void Presence::quitter(DatabaseWorker& db) {
    const ActeLibre acte;
    {
        const std::lock_guard verrou(verrou_);
        if (identite_.empty()) return;
        identite_ = {};
        fenetres_.clear();
        ecran_.clear();
    }
    db.delete_from("postes_connectes", "session_id = ?", {session_id_});
}

void Presence::noter_ecran(std::string_view titre) {
    titre = premiers_caracteres(rogner(titre), 100);
    const std::lock_guard verrou(verrou_);
    if (titre == ecran_) return;
    ecran_ = titre;
    ++changements_;
}

void Presence::ouvrir_fenetre(std::string_view titre) {
    const std::lock_guard verrou(verrou_);
    fenetres_.emplace_back(premiers_caracteres(rogner(titre), 200));
    ++changements_;
}

void Presence::fermer_fenetre() {
    const std::lock_guard verrou(verrou_);
    if (fenetres_.empty()) return;
    fenetres_.pop_back();
    ++changements_;
}

bool Presence::battre(DatabaseWorker& db) {
    const ActeLibre acte;
    // Inside a block the beat would be undone with it, and seen by nobody until its end.
    if (db.in_transaction()) return false;
    const Instant maintenant = horloge_();
    std::unique_lock verrou(verrou_);
    if (identite_.empty() || maintenant < reprise_ || (changements_ == ecrits_ && maintenant - ecrite_ < INTERVALLE_BATTEMENT))
        return false;
    const Row vue = this->vue();
    const int changements = changements_;
    verrou.unlock();
    try {
        const bool ecrite = db.execute("UPDATE postes_connectes SET derniere_presence = " + db.now_expr() +
                                           ", ecran = ?, fenetre = ? WHERE session_id = ?",
                                       {vue["ecran"], vue["fenetre"], session_id_}) > 0;
        // MySQL counts no row when nothing changed in it.
        if (!ecrite && !db.fetch_one("SELECT id FROM postes_connectes WHERE session_id = ?", {session_id_})) inscrire(db);
        verrou.lock();
    } catch (const std::exception& e) {
        LOG.exception(Journal::DEBOGAGE, "Battement de présence refusé");
        const auto* base = dynamic_cast<const ErreurBase*>(&e);
        verrou.lock();
        reprise_ = maintenant + PAUSE_ECHEC;
        if (base && base->genre == ErreurBase::REFUSEE && !std::exchange(refus_dit_, true)) throw;
        return false;
    }
    ecrite_ = maintenant;
    ecrits_ = changements;
    refus_dit_ = false;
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
        row.mettre({{"age_s", ecoule(row, "derniere_presence")},
                    {"duree_s", ecoule(row, "date_connexion")},
                    {"moi", row.texte("session_id") == session_id}});
    const auto ordre = [](const Row& row) {
        return std::pair(minuscules(row.texte("poste")), minuscules(row.texte("utilisateur_login")));
    };
    std::sort(rows.begin(), rows.end(), [&](const Row& a, const Row& b) { return ordre(a) < ordre(b); });
    return rows;
}

void exiger_seul_ordinateur(DatabaseWorker& db) {
    if (!db.est_sqlite() || !db.table_exists("postes_connectes")) return;
    Params valeurs = depuis(heure_serveur(db), DELAI_ABSENCE);
    valeurs.emplace_back(premiers_caracteres(reseau::nom_machine(), 100));
    const Value ailleurs = db.fetch_scalar("SELECT poste FROM postes_connectes WHERE " + std::string(RECENTE) +
                                               " AND poste <> ? AND version_logiciel NOT LIKE 'mobile%'",
                                           valeurs);
    if (!ailleurs.est_null())
        throw ErreurMetier(
            tr("Cette société est ouverte sur l'ordinateur « {poste} ». Un simple fichier s'abîme quand deux ordinateurs y "
               "travaillent.\n\nFermez-la là-bas, puis réessayez dans une minute et demie ; ou mettez la société dans une base "
               "Firebird ou MySQL, faite pour plusieurs postes.",
               {{"poste", ailleurs}}));
}

std::int64_t purger(DatabaseWorker& db, std::string_view table) {
    const ActeLibre acte;
    // One statement: a station that registers meanwhile keeps what it takes.
    return db.delete_from(table, "session_id NOT IN (SELECT session_id FROM postes_connectes WHERE " + std::string(RECENTE) + ")",
                          depuis(heure_serveur(db), DELAI_ABSENCE));
}

}  // namespace postes

/*
 * Speaks to a MySQL or MariaDB server through a client library that is loaded at run time, and
 * turns its error codes into the program's own exceptions. The pilot joins the server, sets the
 * session, then sends SQL by two roads: prepared statements with values, or plain text that may
 * hold several statements at once. Both roads share one connection record with the handle, the
 * transaction flag, the loss flag, the last key and the guard over long waits. A failure on either
 * road goes through the same function, which updates those flags before it throws. Statements keep
 * a reference to that record, so they must be gone before the pilot is.
 */
#include "base/bibliotheque.h"
#include "base/ini.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/garde.h"
#include "db/pilote.h"
#include "db/script_sql.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/reseau.h"

#include <errmsg.h>
#include <mysql.h>
#include <cstdlib>
#include <map>
#include <mutex>
#include <utility>

namespace {

// Compared with the longest value that a column may hold, not with what a row contains. A
// VARCHAR(512) in utf8mb4 takes at most 512 * 4 = 2048 bytes and stays within; one more character
// passes it.
constexpr unsigned long LONGUEUR_SUR_PLACE = 4 * 512;  // bytes; what may be longer leaves the tables that servers keep in memory
constexpr unsigned OCTETS = 63;                        // the character set of bytes
constexpr const char* SANS_HATE = "SET SESSION wait_timeout = 2147483";  // a station left open for a night keeps its connection
// Sent before START TRANSACTION, so that the server soon drops a station that falls silent in the
// middle of one, undoes its work and frees its locks. SANS_HATE puts the long time back after
// COMMIT or ROLLBACK.
const std::string ATTENTE_COURTE = "SET SESSION wait_timeout = " + std::to_string(SILENCE_MAX);
constexpr unsigned VERROU_MORTEL = 1213, HORS_PREPARATION = 1295, MOT_DE_PASSE_REFUSE = 1045;

// clang-format off
#define FONCTIONS(X) \
    X(mysql_init) X(mysql_options) X(mysql_real_connect) X(mysql_close) X(mysql_errno) X(mysql_error) X(mysql_real_query) \
    X(mysql_next_result) X(mysql_thread_id) X(mysql_stat) X(mysql_get_ssl_cipher) \
    X(mysql_store_result) X(mysql_fetch_row) X(mysql_fetch_lengths) X(mysql_free_result) X(mysql_affected_rows) X(mysql_insert_id) X(mysql_num_fields) X(mysql_fetch_fields) \
    X(mysql_stmt_init) X(mysql_stmt_close) X(mysql_stmt_errno) X(mysql_stmt_error) X(mysql_stmt_prepare) \
    X(mysql_stmt_param_count) X(mysql_stmt_field_count) X(mysql_stmt_result_metadata) X(mysql_stmt_bind_param) \
    X(mysql_stmt_bind_result) X(mysql_stmt_execute) X(mysql_stmt_store_result) X(mysql_stmt_fetch) \
    X(mysql_stmt_fetch_column) X(mysql_stmt_free_result) X(mysql_stmt_affected_rows) X(mysql_stmt_insert_id) \
    X(mysql_stmt_attr_set) X(mariadb_stmt_execute_direct) X(mariadb_cancel)
// clang-format on

/// The functions of the client library, loaded at the first connection.
struct Client {
// The type comes from the header's own prototype, so a call through client() is checked like a
// direct one. The member bears the name of the function, hence the "::" that reaches the real one.
#define DECLARER(nom) decltype(&::nom) nom = nullptr;
    FONCTIONS(DECLARER)
    explicit Client(const Bibliotheque& bibliotheque) {
#define TROUVER(nom) bibliotheque.trouver(nom, #nom);
        FONCTIONS(TROUVER)
    }
};

// The static is built once, even if several threads arrive together. When loading throws it stays
// unbuilt, and the next call tries again.
const Client& client() {
    static const Client unique = [] {
        const std::string fichier = Bibliotheque::fichier("mariadb", "3");
        try {
            return Client(Bibliotheque(chemins::bibliotheque(fichier.c_str())));
        } catch (const std::runtime_error& erreur) {
            throw ErreurMetier(tr("La bibliothèque cliente MySQL ({nom}) ne peut pas être chargée sur ce poste :\n{erreur}",
                                  {{"nom", fichier}, {"erreur", erreur.what()}}));
        }
    }();
    return unique;
}

// Sorts a server's code into the kinds that the program handles. 1062 gives DOUBLON and 2003, in
// the client library's own range, gives CONNEXION. 5013 would give AUTRE, but echouer() notes the
// loss first and doesn't ask here.
ErreurBase::Genre classer(unsigned code) {
    switch (code) {
        case 1216:
        case 1217:
        case 1451:
        case 1452: return ErreurBase::REFERENCE;
        case 1062:
        case 1586: return ErreurBase::DOUBLON;
        // A wait for a lock that ran out, or two transactions that waited for each other: the same
        // work may succeed if tried later.
        case 1205:
        case VERROU_MORTEL: return ErreurBase::OCCUPEE;
        case 1644:                              // SIGNAL
        case 3819:                              // CHECK, on MySQL
        case 4025: return ErreurBase::REFUSEE;  // and on MariaDB
        case 1044:
        case 1045:
        case 1049: return ErreurBase::CONNEXION;
        default: return code >= 2000 && code < 3000 ? ErreurBase::CONNEXION : ErreurBase::AUTRE;
    }
}

/// The connection is gone: killed, closed for its silence, or cut.
bool est_perte(unsigned code) {
    // The last two are MariaDB's own, for an answer and a question that went no further.
    return code == 1927 || code == 4031 || code == 2006 || code == 2013 || code == 2055 || code == 5013 || code == 5014;
}

/// Triggers run with the rights of the account that made them: "… definer ('awa'@'%') does not exist".
ErreurBase createur_disparu(std::string_view texte) {
    // A missing bracket counts as the end of the text. In the example above, what lies between the
    // brackets is 'awa'@'%'; with no opening bracket, or a closing one before it, debut is not
    // less than fin and the name stays empty.
    const auto debut = std::min(texte.find('('), texte.size()), fin = std::min(texte.find(')'), texte.size());
    return {
        ErreurBase::REFUSEE,
        tr("Le compte {compte}, qui a préparé la base, n'existe plus sur le serveur : rien ne peut être enregistré.\n\nDemandez "
           "à l'administrateur du serveur de le recréer, avec tous les droits sur la base.",
           {{"compte", debut < fin ? texte.substr(debut + 1, fin - debut - 1) : ""}}),
        {1449}};
}

// What the pilot and its statements share. The handle is opened and closed by the pilot, not here.
// `perdue` goes from false to true and doesn't come back: a lost connection is replaced by another
// pilot.
struct Connexion {
    MYSQL* base = nullptr;
    bool en_transaction = false, perdue = false;
    std::uint64_t cle = 0;  // of the last insert
    std::unique_ptr<Garde> garde = {};

    // The one way out for an error of the server or of the client library. The flags are settled
    // first, because the kind of the error depends on them and the caller may look at them after
    // the catch; then come the cases with a message of their own, then the general one.
    [[noreturn]] void echouer(unsigned code, const char* texte) {
        // The server has then undone the whole transaction.
        perdue = perdue || est_perte(code);
        // With the flag down, annuler() sends no ROLLBACK. A lock wait that ran out (1205) leaves
        // it up: by default the server undoes just the statement, and the transaction is still
        // open.
        if (code == VERROU_MORTEL || perdue) en_transaction = false;
        if (code == 1449) throw createur_disparu(texte);
        // Comes from the list given to MARIADB_OPT_RESTRICTED_AUTH in essayer(), when the server
        // asks for a proof that isn't in it.
        if (code == CR_PLUGIN_NOT_ALLOWED)
            throw ErreurBase(ErreurBase::CONNEXION,
                             tr("Ce serveur demande le mot de passe lui-même, sans prouver qu'il le connaît : il n'a pas été "
                                "envoyé.\n\nS'il est bien le vôtre, donnez à ce compte une identification habituelle "
                                "(mysql_native_password ou ed25519). S'il vient de changer de logiciel, supprimez le fichier "
                                "config/serveurs.ini de ce poste."),
                             {static_cast<long>(code)});
        if (code == 1021 || code == 1114 || disque_plein::est_dit(texte)) throw disque_plein::erreur();
        // 1290 is the answer for whatever option of the server forbids a statement, so the text
        // must also name read-only.
        if (code == 1836 || (code == 1290 && std::string_view(texte).find("read-only") != std::string_view::npos))
            throw lecture_seule();
        // A loss wins over the code's own kind. The message is the server's own text while there
        // is no guard, as during the opening; the guard's if it cut the wait itself; and otherwise
        // a plainer wording made from the kind and the text.
        const auto genre = perdue ? ErreurBase::CONNEXION : classer(code);
        throw ErreurBase(genre,
                         !garde             ? texte
                         : garde->a_coupe() ? Garde::message()
                                            : en_clair(genre, texte),
                         {static_cast<long>(code)});
    }

    /// Runs statements without values; gives the number of rows that the first one changed. `suivre` is told when each has run,
    /// and `recevoir` is given the rows of those that have some.
    std::int64_t lancer(std::string_view sql, const std::function<void(std::size_t)>& suivre = {},
                        const std::function<void(MYSQL_RES*)>& recevoir = {}) {
        // Lasts until every answer has been read, so the guard sees one wait for the whole text.
        // The pointer is null during the opening and when the parameters set a read_timeout.
        const Garde::Attente attente(garde.get());
        int etat = client().mysql_real_query(base, sql.data(), sql.size());
        if (etat) echouer(client().mysql_errno(base), client().mysql_error(base));
        // Read before the rows are stored. For a statement that gives rows the library then says
        // "all bits set", which is -1 here and becomes 0 at the end.
        const auto n = static_cast<std::int64_t>(client().mysql_affected_rows(base));
        // Each answer has to be taken, or the connection refuses the next command. If the third of
        // five statements fails, ranks 0 and 1 have been told to `suivre`, etat is above 0, the
        // last two don't run and the error is thrown after the loop.
        for (std::size_t rang = 0; etat == 0; etat = client().mysql_next_result(base), ++rang) {  // less than 0 after the last
            // Before the rows are stored, because `suivre` may ask the connection for the changed
            // rows or the key of this very statement.
            if (suivre) suivre(rang);
            // Null for a statement without rows; `recevoir` is then not called. The pointer frees
            // the rows even when `recevoir` throws.
            const std::unique_ptr<MYSQL_RES, decltype(&::mysql_free_result)> lignes(client().mysql_store_result(base),
                                                                                    client().mysql_free_result);
            if (lignes && recevoir) recevoir(lignes.get());
        }
        if (etat > 0) echouer(client().mysql_errno(base), client().mysql_error(base));
        return std::max<std::int64_t>(n, 0);
    }
};

bool est_octets(const MYSQL_FIELD& champ) {
    // The type alone doesn't separate TEXT from BLOB, and the character set alone doesn't separate
    // bytes from numbers and dates, which bear 63 too. Both are needed.
    return champ.charsetnr == OCTETS &&
           (champ.type == MYSQL_TYPE_BLOB || champ.type == MYSQL_TYPE_STRING || champ.type == MYSQL_TYPE_VAR_STRING);
}

// Tries the integer first, so that a SUM that arrives as "12" stays a whole number instead of
// becoming a double. "12.5" goes on to the real, and what can't be read at all gives 0.
Value decimal(std::string_view texte) {
    if (const auto entier = lire_entier(texte)) return *entier;
    return lire_reel(texte).value_or(0);
}

/// The rows of a statement that wasn't prepared: the server writes each value as text.
std::vector<Row> lire_textes(MYSQL_RES* reponse) {
    // Serves the reading that envoyer() appends to its writings. It has to give the same kinds of
    // values as InstructionMysql::valeur(), since a caller may get its rows by either road.
    const unsigned n = client().mysql_num_fields(reponse);
    const MYSQL_FIELD* champs = client().mysql_fetch_fields(reponse);
    std::vector<std::string> noms;
    for (unsigned i = 0; i < n; ++i) noms.push_back(minuscules(champs[i].name));
    // One list of names, shared by all the rows of this answer.
    const auto colonnes = std::make_shared<Colonnes>(std::move(noms));
    std::vector<Row> lignes;
    while (const MYSQL_ROW ligne = client().mysql_fetch_row(reponse)) {
        // Valid for the row just fetched, so asked for again each time. Bytes may hold zeros, and
        // the end of a value can't be found without its length.
        const unsigned long* longueurs = client().mysql_fetch_lengths(reponse);
        std::vector<Value> valeurs(n);
        for (unsigned i = 0; i < n; ++i) {
            // A null pointer is an SQL NULL: the Value stays as it was built. An empty text has a
            // pointer and a length of 0.
            if (!ligne[i]) continue;
            const std::string_view texte(ligne[i], longueurs[i]);
            // Bytes are tested first, then reals, then the other numbers. TIMESTAMP is kept out of
            // the numbers so that dates remain text, as they do in a prepared reading.
            if (est_octets(champs[i]))
                valeurs[i] = Octets(texte.begin(), texte.end());
            else if (champs[i].type == MYSQL_TYPE_FLOAT || champs[i].type == MYSQL_TYPE_DOUBLE)
                valeurs[i] = lire_reel(texte).value_or(0);
            else if (IS_NUM(champs[i].type) && champs[i].type != MYSQL_TYPE_TIMESTAMP)
                valeurs[i] = decimal(texte);
            else
                valeurs[i] = texte;
        }
        lignes.emplace_back(colonnes, std::move(valeurs));
    }
    return lignes;
}

/// What the server does not prepare.
class InstructionDirecte : public Instruction {
public:
    InstructionDirecte(Connexion& c, std::string sql) : c_(c), sql_(std::move(sql)) { colonnes_ = std::make_shared<Colonnes>(); }
    // The text goes as it stands and the parameters aren't looked at. lancer() has read every
    // answer when it returns, so nothing is left for lire() to give or for finir() to free.
    void executer(const Params&) override { modifiees_ = c_.lancer(sql_); }
    bool lire(std::vector<Value>&) override { return false; }
    std::int64_t modifiees() override { return modifiees_; }
    void finir() override {}

private:
    Connexion& c_;
    std::string sql_;
    std::int64_t modifiees_ = 0;
};

// A prepared statement, used again from one call to the next: executer(), then lire() until it
// gives false, then finir(). An empty rendues_ means that the statement gives no columns, and the
// methods take it for a writing.
class InstructionMysql : public Instruction {
public:
    // lecture_ stays empty for what may write, and this is what keeps such a statement from being
    // marked as long and prepared anew.
    InstructionMysql(Connexion& c, const std::string& sql)
        : c_(c),
          lecture_(script_sql::lit_seulement(sql) ? sql : ""),
          stmt_(client().mysql_stmt_init(c.base), client().mysql_stmt_close) {
        const Garde::Attente attente(c_.garde.get());
        // A refusal throws from here with the server's code, and the handle is closed by its
        // pointer. PiloteMysql::preparer() waits for one of these codes to choose the direct road.
        verifier(client().mysql_stmt_prepare(stmt_.get(), sql.data(), sql.size()));
        donnees_.resize(client().mysql_stmt_param_count(stmt_.get()));
        decrire();
    }

    void executer(const Params& params) override {
        if (params.size() != donnees_.size()) refuser_params(params.size(), donnees_.size());
        // The binds carry addresses, so these copies must live until the statement has run. The
        // vector has its full size from the start and none of its elements moves. Texts aren't
        // copied: their binds point into `params`.
        std::vector<Octets> octets(params.size());
        for (std::size_t i = 0; i < params.size(); ++i) donner(donnees_[i], params[i], octets[i]);
        const Garde::Attente attente(c_.garde.get());
        // Taken before the sending and compared after the rows are stored, so it measures the
        // journey and the whole answer.
        const auto debut = Garde::Horloge::now();
        // Has to come before the binding, as the new handle knows nothing of what was bound to the
        // old one.
        if (longue_) preparer_en_executant();
        if (!params.empty()) verifier(client().mysql_stmt_bind_param(stmt_.get(), liens(donnees_)));
        verifier(longue_ ? client().mariadb_stmt_execute_direct(stmt_.get(), lecture_.data(), lecture_.size())
                         : client().mysql_stmt_execute(stmt_.get()));
        // A table may have changed since: "*" then means other columns.
        if (client().mysql_stmt_field_count(stmt_.get()) != rendues_.size()) decrire();
        // A writing: its key is kept for derniere_cle(), and it is 0 if the statement made none. A
        // query leaves the key of the last writing in place.
        if (rendues_.empty()) {
            c_.cle = client().mysql_stmt_insert_id(stmt_.get());
            return;
        }
        // Done at each execution: the handle may be new, and decrire() may have replaced the
        // buffers.
        verifier(client().mysql_stmt_bind_result(stmt_.get(), liens(rendues_)));
        verifier(client().mysql_stmt_store_result(stmt_.get()));  // other statements may then run during the reading
        // Once set it stays. A query that took 5 ms, over the 2 of BREVE, runs as it was prepared
        // this time and is prepared anew from the next execution on; one that took 1 ms keeps its
        // preparation.
        longue_ = longue_ || (!lecture_.empty() && Garde::Horloge::now() - debut > BREVE);
    }

    // Adds the row's values to the end of `valeurs` without emptying it first: the caller brings
    // an empty one for each row.
    bool lire(std::vector<Value>& valeurs) override {
        if (rendues_.empty()) return false;
        const int etat = client().mysql_stmt_fetch(stmt_.get());
        if (etat == MYSQL_NO_DATA) return false;
        // A text longer than its buffer is expected, not a failure: valeur() fetches that column
        // again with enough room.
        if (etat != MYSQL_DATA_TRUNCATED) verifier(etat);
        for (unsigned i = 0; i < rendues_.size(); ++i) valeurs.push_back(valeur(i));
        // The statement keeps its own copy of the binds, and a buffer that grew has left its old
        // address. Without this the next fetch would write there. Once at the end of the row is
        // enough, however many columns grew.
        if (std::exchange(agrandie_, false)) verifier(client().mysql_stmt_bind_result(stmt_.get(), liens(rendues_)));
        return true;
    }

    std::int64_t modifiees() override {
        return rendues_.empty() ? static_cast<std::int64_t>(client().mysql_stmt_affected_rows(stmt_.get())) : 0;
    }

    // Gives back the stored rows but keeps the handle, ready for another executer().
    void finir() override { client().mysql_stmt_free_result(stmt_.get()); }

private:
    static constexpr std::chrono::milliseconds BREVE{2};

    /// A value on its way, where the client reads or writes it.
    struct Place {
        // Holds addresses of the members below, so a Place must not move once it is filled. That
        // is why both vectors are resized before donner() or preparer() touches their elements.
        MYSQL_BIND lien{};
        std::int64_t entier = 0;
        double reel = 0;
        std::string texte;
        unsigned long longueur = 0;
        my_bool est_null = 0;
        bool est_decimal = false, est_octets = false;
    };

    // The error is read from the statement's handle, which has its own, apart from the
    // connection's.
    void verifier(int code) {
        if (code) c_.echouer(client().mysql_stmt_errno(stmt_.get()), client().mysql_stmt_error(stmt_.get()));
    }

    /// MariaDB believes that a query which it executes again needs every column that others have read from its tables since, so
    /// that no index holds them all: one that took milliseconds then reads a million rows. Prepared anew, on the same journey, it
    /// doesn't. The shortest ones find their row by its key, and lose nothing.
    void preparer_en_executant() {
        // The new handle is made before the old one is closed. rendues_ still describes the former
        // preparation; executer() compares the number of columns after the run.
        stmt_.reset(client().mysql_stmt_init(c_.base));
        const auto combien = static_cast<unsigned>(donnees_.size());
        // A handle without a text can't know how many parameters to expect, and binding comes
        // before the text is sent. The count has to be given first.
        verifier(client().mysql_stmt_attr_set(stmt_.get(), STMT_ATTR_PREBIND_PARAMS, &combien));
    }

    // One vector serves for parameters and for columns. The result is good until the next call,
    // which is enough because the library copies the binds when it is given them.
    MYSQL_BIND* liens(const std::vector<Place>& places) {
        liens_.clear();
        for (const Place& place : places) liens_.push_back(place.lien);
        return liens_.data();
    }

    static void donner(Place& place, const Value& v, Octets& octets) {
        // Starts from an empty bind: the same parameter may be an integer in one execution and
        // NULL in the next.
        MYSQL_BIND& lien = place.lien = {};
        const auto placer = [&](enum_field_types type, const void* donnees, std::size_t taille) {
            lien.buffer_type = type;
            // The library only reads the buffers of parameters, though its structure wants them
            // writable.
            lien.buffer = const_cast<void*>(donnees);
            lien.buffer_length = place.longueur = static_cast<unsigned long>(taille);
            lien.length = &place.longueur;
        };
        if (v.est_entier()) {
            place.entier = v.entier();
            placer(MYSQL_TYPE_LONGLONG, &place.entier, sizeof place.entier);
        } else if (v.est_reel()) {
            place.reel = v.reel();
            placer(MYSQL_TYPE_DOUBLE, &place.reel, sizeof place.reel);
        } else if (v.est_texte()) {
            placer(MYSQL_TYPE_STRING, v.vue().data(), v.vue().size());
        } else if (v.est_octets()) {
            // Copied into the caller's vector, which outlives the execution; the bind points to
            // that copy.
            octets = v.octets();
            placer(MYSQL_TYPE_BLOB, octets.data(), octets.size());
        } else {
            placer(MYSQL_TYPE_NULL, nullptr, 0);
        }
    }

    // Run after the preparation, and again when an execution gives another number of columns. A
    // new Colonnes is made each time instead of changing the old one, which rows already read may
    // still hold.
    void decrire() {
        rendues_.clear();
        sortes_.clear();
        eparse_ = false;
        std::vector<std::string> noms;
        // Null when the statement has no columns; rendues_ then stays empty.
        if (MYSQL_RES* description = client().mysql_stmt_result_metadata(stmt_.get())) {
            const unsigned n = client().mysql_num_fields(description);
            const MYSQL_FIELD* champs = client().mysql_fetch_fields(description);
            rendues_.resize(n);
            for (unsigned i = 0; i < n; ++i) {
                noms.push_back(minuscules(champs[i].name));
                const unsigned ordre = champs[i].flags & (BINARY_FLAG | UNSIGNED_FLAG);  // texts of two collations don't mix
                // Packs what makes two columns of one sort into a single number: type in the low
                // byte, then character set, flags and decimals. Type 8 with character set 63, the
                // binary flag (128) and no decimals gives 0x00803F08.
                sortes_.push_back(
                    static_cast<int>(champs[i].type | champs[i].charsetnr << 8 | ordre << 16 | champs[i].decimals << 24));
                eparse_ = eparse_ || champs[i].length > LONGUEUR_SUR_PLACE;
                preparer(rendues_[i], champs[i]);
            }
            client().mysql_free_result(description);
        }
        colonnes_ = std::make_shared<Colonnes>(std::move(noms));
    }

    // Chooses three forms of reception and lets the library convert: integers of every width into
    // 64 bits, reals into a double, the rest into text.
    static void preparer(Place& place, const MYSQL_FIELD& champ) {
        MYSQL_BIND& lien = place.lien;
        lien.length = &place.longueur;
        lien.is_null = &place.est_null;
        switch (champ.type) {
            case MYSQL_TYPE_TINY:
            case MYSQL_TYPE_SHORT:
            case MYSQL_TYPE_INT24:
            case MYSQL_TYPE_LONG:
            case MYSQL_TYPE_LONGLONG:
            case MYSQL_TYPE_YEAR:
                lien.buffer_type = MYSQL_TYPE_LONGLONG;
                lien.buffer = &place.entier;
                break;
            case MYSQL_TYPE_FLOAT:
            case MYSQL_TYPE_DOUBLE:
                lien.buffer_type = MYSQL_TYPE_DOUBLE;
                lien.buffer = &place.reel;
                break;
            default:  // dates come as text too
                // Decimals are received as text, then read by decimal(), so that a whole one
                // doesn't pass through a double.
                place.est_decimal = champ.type == MYSQL_TYPE_NEWDECIMAL || champ.type == MYSQL_TYPE_DECIMAL;
                place.est_octets = est_octets(champ);
                lien.buffer_type = MYSQL_TYPE_STRING;
                agrandir(place, 256);
        }
    }

    // Changes the Place alone. The statement knows the new address after the next
    // mysql_stmt_bind_result, which preparer() leaves to executer() and valeur() asks of lire()
    // through agrandie_.
    static void agrandir(Place& place, std::size_t taille) {
        place.texte.resize(taille);
        place.lien.buffer = place.texte.data();
        place.lien.buffer_length = static_cast<unsigned long>(taille);
    }

    Value valeur(unsigned i) {
        Place& place = rendues_[i];
        // Tested before the buffers, which for a NULL may still hold the value of an earlier row.
        if (place.est_null) return {};
        if (place.lien.buffer_type == MYSQL_TYPE_LONGLONG) return place.entier;
        if (place.lien.buffer_type == MYSQL_TYPE_DOUBLE) return place.reel;
        // The library gives the full length even when it had to cut. For a text of 1000 bytes in
        // the first 256, the buffer grows to 1000 and the column is read again from its start;
        // later rows find that room ready.
        if (place.longueur > place.texte.size()) {
            agrandir(place, place.longueur);
            verifier(client().mysql_stmt_fetch_column(stmt_.get(), &place.lien, i, 0));
            agrandie_ = true;
        }
        // The buffer may be longer than the value and end with the remains of another: the length
        // decides.
        const std::string_view texte(place.texte.data(), place.longueur);
        if (place.est_octets) return Octets(texte.begin(), texte.end());
        return place.est_decimal ? decimal(texte) : Value(texte);
    }

    Connexion& c_;
    const std::string lecture_;  // the text of a query
    bool longue_ = false;        // it is prepared anew each time
    std::unique_ptr<MYSQL_STMT, decltype(&::mysql_stmt_close)> stmt_;
    std::vector<Place> donnees_, rendues_;  // parameters and columns
    std::vector<MYSQL_BIND> liens_;
    bool agrandie_ = false;  // a column's buffer, since the row began
};

/// How a station speaks with the server of another machine, the best way first.
struct Voie {
    bool chiffree, montre;  // whether the server may want the password itself
    const char* preuves;    // of it, as the client library names them
};
// An answer to a challenge proves the password without showing it. Some accounts have to show it: never where others can read it.
#define DEFIS "mysql_native_password,client_ed25519,parsec,auth_gssapi_client"
// Tried in this order: encrypted with a proof, encrypted with the password shown, then in clear
// with a proof. No entry joins "in clear" with "shown". The array lasts as long as the program, so
// joindre_serveur() can remember a way by its address.
constexpr Voie VOIES[] = {
    {true, false, DEFIS}, {true, true, DEFIS ",caching_sha2_password,sha256_password"}, {false, false, DEFIS}};
#undef DEFIS

class PiloteMysql : public Pilote {
public:
    explicit PiloteMysql(const Row& params, bool avec_base = true) {
        // The time taken to join the server and set the session is handed to the guard below.
        const auto debut = Garde::Horloge::now();
        try {
            joindre_serveur(params, avec_base);
            // The SQL of the other engines means the same here.
            c_.lancer(std::string(SANS_HATE) +
                      ", NAMES utf8mb4 COLLATE utf8mb4_bin,"
                      " SESSION sql_mode = "
                      "'STRICT_TRANS_TABLES,NO_ENGINE_SUBSTITUTION,PIPES_AS_CONCAT,ANSI_QUOTES,NO_BACKSLASH_ESCAPES',"
                      " SESSION innodb_lock_wait_timeout = 5, SESSION lock_wait_timeout = 10");
            // Each reading sees what others have committed by then, even within one transaction.
            // This form of SET can't be joined to the list above.
            c_.lancer("SET SESSION TRANSACTION ISOLATION LEVEL READ COMMITTED");
            session_ = client().mysql_thread_id(c_.base);
        } catch (...) {
            // A constructor that throws gets no call of its destructor, so the handle has to be
            // closed here.
            client().mysql_close(c_.base);
            throw;
        }
        // With a read_timeout the library itself limits the waits, and no guard is made. Without
        // one, the guard receives the means to cut the connection. It comes last, so errors of the
        // opening keep the server's own words.
        if (params.est_vide("read_timeout"))
            c_.garde =
                std::make_unique<Garde>(Moteur::MYSQL, params, client().mysql_thread_id(c_.base), Garde::Horloge::now() - debut,
                                        [base = c_.base] { client().mariadb_cancel(base); });
    }
    ~PiloteMysql() override {
        // The guard goes first, because its function holds the handle and must not run on a closed
        // one. oublier() then runs while the connection is still open.
        c_.garde.reset();
        oublier();
        client().mysql_close(c_.base);
    }

    /// Who may create none was given an empty one.
    void creer(std::string_view nom) {
        // Counts 1 if the database exists and has no table, 0 otherwise. An empty one is altered
        // to the right character set. One that has tables leads to CREATE, which the server
        // refuses, so its content isn't touched.
        const auto lecture = prendre(
            "SELECT COUNT(*) FROM information_schema.schemata WHERE schema_name = ? AND NOT EXISTS"
            " (SELECT 1 FROM information_schema.tables WHERE table_schema = schema_name)");
        lecture->executer({nom});
        std::vector<Value> n;
        const bool vide = lecture->lire(n) && n.front().vrai();
        c_.lancer((vide ? "ALTER" : "CREATE") + (" DATABASE " + citer(nom)) + " CHARACTER SET utf8mb4 COLLATE utf8mb4_bin");
    }
    void supprimer(std::string_view nom) { c_.lancer("DROP DATABASE " + citer(nom)); }

    void executer_script(std::string_view texte) override {
        // Sent one by one: a failure stops the script there, and the statements before it have
        // already run.
        for (const auto& sql : script_sql::decouper(texte)) c_.lancer(sql);
    }
    // The server numbers from 1, so 0 means that the last writing made no key, and the answer is
    // an empty Value.
    Value derniere_cle() override { return c_.cle ? Value(c_.cle) : Value(); }

    // Sends a whole group of writings in one journey, with the start and the end of the
    // transaction if asked and one reading after them. With all of these and one writing that has
    // a key, the texts are: short wait, START, the writing, SET @c0, the reading, COMMIT, long
    // wait.
    void envoyer(std::vector<EcritureDifferee>& ecritures, bool commence, bool valide, LectureDifferee* ensuite) override {
        std::vector<std::string> textes;
        std::vector<EcritureDifferee*> suivies;  // what each of them belongs to
        // Fills both lists together, so that the rank of an answer finds the writing it belongs
        // to, or null for a statement added around them.
        const auto ajouter = [&](std::string sql, EcritureDifferee* ecriture = nullptr) {
            textes.push_back(std::move(sql));
            suivies.push_back(ecriture);
        };
        // A variable of the session keeps the key of the writing of that rank, such as @c0 for the
        // first. The station doesn't know the key yet when it writes the statements that use it.
        const auto variable = [](std::size_t rang) { return "@c" + std::to_string(rang); };
        std::string question;
        if (ensuite) {
            // Joins the list just long enough for its text to be made, then leaves it, so the loop
            // below doesn't take it for a writing.
            ecritures.push_back({.sql = ensuite->sql, .params = ensuite->params});  // it may name their keys
            question = ecritures_groupees::en_texte(ecritures, ecritures.size() - 1, variable);
            ecritures.pop_back();
        }
        // With each transaction the time that the server waits for this station.
        if (commence) ajouter(ATTENTE_COURTE), ajouter("START TRANSACTION");
        for (std::size_t i = 0; i < ecritures.size(); ++i) {
            std::string sql = ecritures_groupees::en_texte(ecritures, i, variable);
            // Right after a verb of six letters: "INSERT INTO t" becomes "INSERT IGNORE INTO t".
            // An optional writing must therefore begin with its verb, without a space before it.
            if (ecritures[i].facultative) sql.insert(6, " IGNORE");
            ajouter(std::move(sql), &ecritures[i]);
            // Must follow its writing at once: another insert would replace LAST_INSERT_ID().
            if (!ecritures[i].cle.empty()) ajouter("SET " + variable(i) + " = LAST_INSERT_ID()");
        }
        // After the writings, whose effects it has to see, and before COMMIT.
        if (ensuite) ajouter(std::move(question));
        if (valide) ajouter("COMMIT"), ajouter(SANS_HATE);
        // Raised before the sending: if a statement in the middle fails, annuler() then knows that
        // there is something to undo.
        c_.en_transaction = c_.en_transaction || commence;
        std::size_t reponses = 0;
        const auto suivre = [&](std::size_t rang) {
            // More answers than texts means that one text held two statements. Leaving here keeps
            // the rank within `suivies`; the check after the sending then reports it.
            if (++reponses > textes.size()) return;
            const EcritureDifferee* e = suivies[rang];
            // Asked while this answer is the current one: the next replaces both numbers. A
            // writing with a key answers with the key, another with its count of rows.
            if (e && e->reponse)
                e->reponse->repondre(e->cle.empty() ? client().mysql_affected_rows(c_.base) : client().mysql_insert_id(c_.base));
            // With `valide`, the last but one is COMMIT: in the example of seven texts, rank 5.
            // Without it, it is the statement just before the reading, so `atteinte` tells that
            // what precedes went through even if the reading fails.
            if (ensuite && rang + 2 == textes.size()) ensuite->atteinte = true;
        };
        // Several statements in one text are accepted because essayer() asks for
        // CLIENT_MULTI_STATEMENTS.
        c_.lancer(joindre(textes, "; "), suivre, [&](MYSQL_RES* lignes) {
            if (ensuite) ensuite->lignes = lire_textes(lignes);
        });
        affirmer(reponses == textes.size(), "A writing held another statement");
        // Reached when every answer came without an error, COMMIT included. After a throw the flag
        // keeps what echouer() left.
        if (valide) c_.en_transaction = false;
    }
    void annuler() noexcept override {
        // The flag falls before the sending, so a second call does nothing, even if the ROLLBACK
        // failed.
        if (!std::exchange(c_.en_transaction, false)) return;
        try {
            c_.lancer(std::string("ROLLBACK; ") + SANS_HATE);
        } catch (const ErreurBase&) {
            // The connection is lost, and the server undoes by itself.
        }
    }
    bool lit_ensuite() const override { return true; }
    bool est_chiffree() const override { return client().mysql_get_ssl_cipher(c_.base) != nullptr; }
    bool en_transaction() const override { return c_.en_transaction; }
    // The guard may have cut the connection before a call has come back with the error that sets
    // `perdue`.
    bool est_perdu() const override { return c_.perdue || (c_.garde && c_.garde->a_coupe()); }
    void succeder_a(const Pilote& perdue) noexcept override {
        // Ends the session that the lost pilot left on the server, where it could still hold
        // locks. The argument must be a PiloteMysql, since the cast doesn't check it.
        const auto& ancienne = static_cast<const PiloteMysql&>(perdue);
        const std::chrono::duration<double> age = std::chrono::steady_clock::now() - ancienne.ouverte_;
        // A server that started since then gives the same numbers to others.
        const std::string_view etat = client().mysql_stat(c_.base), uptime = "Uptime: ";
        const std::size_t debut = etat.find(uptime);
        // If the old pilot is 3600 seconds old and the server says "Uptime: 120", it has restarted
        // in between and the number may be someone else's: nothing is killed. The same holds when
        // the text gives no uptime.
        if (debut == etat.npos || std::atof(etat.data() + debut + uptime.size()) < age.count()) return;
        try {
            c_.lancer("KILL " + std::to_string(ancienne.session_));
        } catch (const ErreurBase&) {
            // It is gone already.
        }
    }

    // Cast to text, so that the value has the same form as the dates that are read from columns.
    std::string today_expr() const override { return "CAST(CURDATE() AS CHAR)"; }
    std::string now_expr() const override { return "CAST(NOW() AS CHAR)"; }
    std::string days_diff_expr(std::string_view a, std::string_view b) const override {
        // Days from b to a, positive when a is the later: the 10th and the 7th of a month give 3.
        return "DATEDIFF(" + std::string(a) + ", " + std::string(b) + ")";
    }
    std::string like_expr(std::string_view colonne, Jokers jokers) const override {
        // The session compares byte by byte; this collation ignores case and accents for the
        // search. With NO_BACKSLASH_ESCAPES, LIKE has no escape character unless one is named,
        // hence "!": "!%" then finds a real percent sign.
        return std::string(colonne) + " COLLATE utf8mb4_unicode_ci LIKE ?" + (jokers == Jokers::ECHAPPES ? " ESCAPE '!'" : "");
    }
    const char* ordre_humain() const override { return " COLLATE utf8mb4_unicode_ci"; }

    std::string sql_insert(std::string_view table, const Row& data, std::string_view cle, bool remplacer) const override {
        std::string sql = Pilote::sql_insert(table, data, cle, remplacer);
        if (!remplacer) return sql;
        // A row with the same key is changed in place, and columns missing from `data` keep their
        // values. For columns a and b the end reads "a = VALUES(a), b = VALUES(b)".
        sql += " ON DUPLICATE KEY UPDATE ";
        for (std::size_t i = 0; i < data.size(); ++i)
            sql.append(i ? ", " : "").append(data.nom(i)).append(" = VALUES(").append(data.nom(i)).append(")");
        return sql;
    }

    const char* sql_existe(Objet objet) const override {
        switch (objet) {
            case Objet::TABLE:
                return "SELECT 1 FROM information_schema.tables WHERE table_schema = DATABASE() AND table_type = 'BASE TABLE' "
                       "AND table_name = ?";
            case Objet::INDEX:
                return "SELECT 1 FROM information_schema.statistics WHERE table_schema = DATABASE() AND index_name = ?";
            // Takes one parameter like the two others, so the caller binds a name in every case;
            // as a name isn't NULL, no row comes and the object counts as absent.
            default: return "SELECT 1 FROM DUAL WHERE ? IS NULL";
        }
    }
    std::string sql_colonnes() const override {
        // A column without a length in characters counts as numeric, dates included. The test of
        // IS NOT NULL makes `humaine` 0 instead of NULL for columns without a collation.
        return "SELECT column_name AS nom, is_nullable = 'NO' AS obligatoire, character_maximum_length IS NULL AS numerique,"
               " collation_name IS NOT NULL AND collation_name = 'utf8mb4_unicode_ci' AS humaine"
               " FROM information_schema.columns WHERE table_schema = DATABASE() AND table_name = ?";
    }

protected:
    std::unique_ptr<Instruction> preparer(const std::string& sql) override {
        try {
            return std::make_unique<InstructionMysql>(c_, sql);
        } catch (const ErreurBase& erreur) {
            // echouer() puts the server's code first in the list. Any other refusal, such as an
            // error of syntax, goes up to the caller.
            if (erreur.codes.front() != HORS_PREPARATION) throw;
            return std::make_unique<InstructionDirecte>(c_, sql);
        }
    }

private:
    /// One attempt; null for a server of this machine, which nobody listens to.
    bool essayer(const Row& params, const std::string& hote, bool avec_base, const Voie* voie) {
        // Each attempt has a new handle. After a failure it stays open on purpose: the caller
        // still reads from it the error and what the server said of its abilities.
        if (c_.base) client().mysql_close(c_.base);
        c_.base = client().mysql_init(nullptr);
        const auto voulu = params.entier("connect_timeout");
        const unsigned delai = voulu > 0 ? static_cast<unsigned>(voulu) : 20, non = 0;
        client().mysql_options(c_.base, MYSQL_OPT_CONNECT_TIMEOUT, &delai);
        // With 0, neither limit is set.
        if (const auto lecture = static_cast<unsigned>(params.entier("read_timeout"))) {
            client().mysql_options(c_.base, MYSQL_OPT_READ_TIMEOUT, &lecture);
            client().mysql_options(c_.base, MYSQL_OPT_WRITE_TIMEOUT, &lecture);
        }
        client().mysql_options(c_.base, MYSQL_SET_CHARSET_NAME, "utf8mb4");
        client().mysql_options(c_.base, MYSQL_OPT_LOCAL_INFILE, &non);  // no server asks for the files of a station
        // Servers make their certificates themselves: nobody vouches for them.
        const my_bool chiffree = voie && voie->chiffree, verifiee = false;
        client().mysql_options(c_.base, MYSQL_OPT_SSL_VERIFY_SERVER_CERT, &verifiee);
        // Makes the attempt fail when encryption can't be had, instead of going on in clear. The
        // next way is then joindre_serveur()'s choice.
        if (chiffree) client().mysql_options(c_.base, MYSQL_OPT_SSL_ENFORCE, &chiffree);
        if (voie) client().mysql_options(c_.base, MARIADB_OPT_RESTRICTED_AUTH, voie->preuves);
        const std::string utilisateur = params.texte("user"), mot_de_passe = params.texte("password"),
                          nom = params.texte("database");
        // An update that changes nothing still counts the row it found.
        return client().mysql_real_connect(c_.base, hote.c_str(), utilisateur.c_str(), mot_de_passe.c_str(),
                                           avec_base ? nom.c_str() : nullptr, static_cast<unsigned>(params.entier("port")),
                                           nullptr, CLIENT_FOUND_ROWS | CLIENT_MULTI_STATEMENTS);
    }

    /// Which servers took a challenge: who then asks for the password itself is another.
    static std::filesystem::path memoire() { return user_data_path("config/serveurs.ini"); }
    static constexpr const char* PAR_DEFI = "defi";

    /// What the server said of itself, be it that it refuses: without a certificate it is spoken to in clear all the same.
    bool sait_chiffrer() const { return c_.base->server_capabilities & CLIENT_SSL; }

    /// The way that a server took is the only one as long as the program runs: who puts himself in its place gets no worse one.
    void joindre_serveur(const Row& params, bool avec_base) {
        struct Prise {
            const Voie* voie = nullptr;
            bool chiffree = false;
        };
        // Shared by all pilots, which may be opened from several threads.
        static std::mutex verrou;
        static std::map<std::string, Prise> prises;
        // The account is part of the key, because the proof asked for depends on it and not on the
        // server alone.
        const std::string hote = params.est_vide("host") ? "localhost" : params.texte("host"),
                          serveur = hote + " " + params.texte("port") + " " + params.texte("user");
        const auto echouer = [this] { c_.echouer(client().mysql_errno(c_.base), client().mysql_error(c_.base)); };
        if (reseau::est_ce_poste(hote)) {
            if (!essayer(params, hote, avec_base, nullptr)) echouer();
            return;
        }
        // Copied under the lock, then used without it: an attempt can last 20 seconds or more, and
        // other threads shouldn't wait for it. An unknown server gets an empty entry, whose way is
        // null.
        const Prise prise = [&] {
            const std::lock_guard garde(verrou);
            return prises[serveur];
        }();
        const bool defie = !prise.voie && sans_echec("db.mysql", false, [&] {
            return FichierIni::lire(memoire()).drapeau(serveur, PAR_DEFI, false);
        });
        for (const Voie& voie : VOIES) {
            // A known way excludes all others. Otherwise the one that shows the password is
            // skipped if a challenge was once accepted or if the server doesn't encrypt.
            // sait_chiffrer() needs the handle of an earlier attempt, so the first way must not be
            // one that shows.
            if (prise.voie ? prise.voie != &voie : voie.montre && (defie || !sait_chiffrer())) continue;
            const bool jointe = essayer(params, hote, avec_base, &voie);
            const unsigned code = jointe ? 0 : client().mysql_errno(c_.base);
            // Concerns a server that was encrypted earlier in this run: a connection in clear and
            // a refusal to encrypt are treated alike.
            if (prise.chiffree && (jointe ? !est_chiffree() : code == CR_SSL_CONNECTION_ERROR))
                throw ErreurBase(ErreurBase::CONNEXION,
                                 tr("Ce serveur ne chiffre plus la connexion, comme il le faisait : un autre a "
                                    "peut-être pris sa place.\n\nSi c'est bien lui, relancez le logiciel."));
            if (jointe) {
                // Written the first time a challenge is accepted, not at each connection.
                if (!prise.voie && !defie && !voie.montre)
                    sans_echec("db.mysql", [&] {
                        FichierIni::modifier(memoire(), [&](FichierIni& ini) { ini.mettre(serveur, PAR_DEFI, "1"); });
                    });
                const std::lock_guard garde(verrou);
                prises[serveur] = {&voie, est_chiffree()};
                return;
            }
            // Both codes are given, so that the caller can tell this refusal from one by a server
            // that encrypts.
            if (code == MOT_DE_PASSE_REFUSE && !sait_chiffrer())
                throw ErreurBase(ErreurBase::CONNEXION, client().mysql_error(c_.base),
                                 {MOT_DE_PASSE_REFUSE, CR_SSL_CONNECTION_ERROR});
            // These two close the way just tried and let the next have its turn. A wrong password
            // or a silent machine would give the same answer again, so it is thrown at once. The
            // last way always throws on failure: the loop can't end without a connection or an
            // exception.
            const bool fermee = code == CR_SSL_CONNECTION_ERROR || code == CR_PLUGIN_NOT_ALLOWED;
            if (prise.voie || !fermee || &voie == std::end(VOIES) - 1) echouer();
        }
    }

    /// A name, or a text between other marks: NO_BACKSLASH_ESCAPES leaves nothing else to mind.
    static std::string citer(std::string_view nom, char marque = '"') {
        // Marks inside the name are doubled: a"b becomes "a""b". Double quotes surround names
        // because the constructor sets ANSI_QUOTES; without it the server would read a text.
        const std::string une(1, marque);
        return une + remplacer(nom, une, une + une) + une;
    }

    Connexion c_;
    unsigned long session_ = 0;  // its number on the server
    // Set before the constructor's body connects, so the age is slightly more than that of the
    // session and succeder_a() errs towards killing nothing.
    const std::chrono::steady_clock::time_point ouverte_ = std::chrono::steady_clock::now();
};

}  // namespace

std::unique_ptr<Pilote> ouvrir_mysql(const Row& params) {
    return std::make_unique<PiloteMysql>(params);
}

// An unreachable server throws from the constructor, so without a session to look for, arriving
// here is the answer. With one, tells whether it still exists and is busy: an idle one shows
// 'Sleep' and gives false.
bool sonder_mysql(const Row& params, std::int64_t session) {
    PiloteMysql pilote(params, false);
    if (!session) return true;
    const auto lecture =
        pilote.prendre("SELECT COUNT(*) FROM information_schema.processlist WHERE id = ? AND command <> 'Sleep'");
    lecture->executer({session});
    std::vector<Value> n;
    return lecture->lire(n) && n.front().vrai();
}

void creer_mysql(const Row& params) {
    // Joined without naming a database, since the one in the parameters doesn't exist yet or is
    // still to be prepared.
    PiloteMysql(params, false).creer(params.texte("database"));
}

void supprimer_mysql(const Row& params) {
    PiloteMysql(params, false).supprimer(params.texte("database"));
}

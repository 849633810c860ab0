#pragma once
// The open database of one process: one connection to an SQLite file, a Firebird base or a MySQL server.
//
//     db.fetch_all("SELECT code, libelle FROM depots WHERE est_actif = ?", {1});
//     db.bloc([&] { db.insert("depots", {{"code", "D1"}}); … });
//
// SQL is written once, with `?` for every value; a part of a text is `SUBSTR(text, from, count)`, and what else differs between
// the engines comes from the dialect functions below. Table and column names come from the program alone. Rows carry lower-case
// names. Any thread may call: a recursive lock is held for one operation, the reading of its rows included. A reading or a block
// that begins opens a lost connection again. One that is lost inside a block ends the block; lost at its COMMIT, the worker looks
// whether the server has the work, so that nobody does it a second time.

#include "base/erreurs.h"
#include "base/row.h"
#include "db/attente_serveur.h"
#include "db/ordre_des_prises.h"

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct EcritureDifferee;  // a writing that is held back, `db/ecritures_groupees.h`
struct LectureDifferee;
struct VoieDirecte;  // `db/lectures_groupees.h`
class Pilote;        // one engine's connection, `db/pilote.h`
class QueryBuilder;  // `db/query_builder.h`

enum class Moteur { SQLITE, FIREBIRD, MYSQL };

/// "SQLITE", "FIREBIRD", "MYSQL", in any case; throws ErreurMetier for another name.
Moteur lire_moteur(std::string_view nom);
const char* nom_moteur(Moteur moteur);

using Params = std::vector<Value>;

/// What an engine answered to a statement it refused.
class ErreurBase : public std::runtime_error {
public:
    enum Genre {
        AUTRE,
        REFERENCE,   // a row is still named elsewhere, or names one that is not there
        DOUBLON,     // a unique key is taken
        OCCUPEE,     // locked by another station for too long
        CONNEXION,   // no connection, or it was lost: nothing is written
        INCERTAINE,  // lost while it wrote, and the server can't be asked: the message says to look before doing it again
        REFUSEE,     // by a trigger, a check, a full disk, a file that is gone: the message is ready to show
    };
    ErreurBase(Genre genre, const std::string& texte, std::vector<long> codes = {})
        : std::runtime_error(texte),
          genre(genre),
          codes(std::move(codes)) {}
    /// Two stations waited for each other, and this one gave way: its work, undone, can be done again. `essai` counts from 1.
    bool se_recommence(int essai) const;

    const Genre genre;
    const std::vector<long> codes;  // the engine's own; Firebird gives several, from the general to the precise
};

/// "%" and "_" in what somebody searches: they stand for any letters, or for themselves. A pattern that is given with
/// ECHAPPES has a "!" before those that do.
enum class Jokers { ACTIFS, ECHAPPES };

/// A page of a result: `limit` rows after the first `offset`.
struct Page {
    std::optional<std::int64_t> limit;
    std::optional<std::int64_t> offset;
};

/// A question with its values, for who names it before it is asked.
struct Question {
    std::string sql;
    Params params = {};
};

/// How many rows a statement changed, which a server may only be asked when it is read.
class Modifiees {
public:
    Modifiees(std::int64_t n) : n_(n) {}
    explicit Modifiees(std::shared_ptr<ValeurAttendue> n) : n_(std::move(n)) {}
    operator std::int64_t() const { return n_.entier(); }

private:
    Value n_;
};

class DatabaseWorker {
public:
    /// Opens the connection at once. `params` are the values of `db.config`: database, host, port, user …
    DatabaseWorker(Moteur moteur, Row params);
    ~DatabaseWorker();
    /// Makes an empty base on a server, or a Firebird file; an SQLite file is made by opening it.
    static void creer_base(Moteur moteur, const Row& params);
    /// Deletes a base of a server, or a Firebird file, for good. Firebird refuses while it is open somewhere.
    static void supprimer_base(Moteur moteur, const Row& params);
    DatabaseWorker(const DatabaseWorker&) = delete;
    DatabaseWorker& operator=(const DatabaseWorker&) = delete;

    Moteur moteur() const { return moteur_; }
    bool est_sqlite() const { return moteur_ == Moteur::SQLITE; }
    bool est_firebird() const { return moteur_ == Moteur::FIREBIRD; }
    bool est_mysql() const { return moteur_ == Moteur::MYSQL; }
    /// Whether nobody on the way can read what this station and its MariaDB server tell each other.
    bool est_chiffree() const;
    /// Everything given to the constructor: enough to open a second connection.
    const Row& conn_params() const { return params_; }

    // Reading -------------------------------------------------------------------------------------------

    std::vector<Row> fetch_all(std::string_view sql, const Params& params = {}, const Page& page = {});
    std::optional<Row> fetch_one(std::string_view sql, const Params& params = {});
    /// The first column of the first row; null when there is no row.
    Value fetch_scalar(std::string_view sql, const Params& params = {});
    std::vector<Row> fetch_all(const Question& question) { return fetch_all(question.sql, question.params); }
    std::optional<Row> fetch_one(const Question& question) { return fetch_one(question.sql, question.params); }
    /// What is about to be asked, within a `LecturesGroupees`: the first of these questions takes the others with it. Nothing
    /// depends on it: what isn't named is asked by itself.
    void prevoir(const std::vector<Question>& questions);
    /// Hands over row after row without keeping them; `fonction` returns false to stop. For exports and long walks.
    void parcourir(std::string_view sql, const Params& params, const std::function<bool(const Row&)>& fonction);
    /// The rows of `table` whose `colonne` is one of `valeurs`; none when the list is empty.
    std::vector<Row> find_in(std::string_view table, std::string_view colonne, const Params& valeurs);
    QueryBuilder table(std::string_view nom);

    /// The moment by the database's clock, `YYYY-MM-DD HH:MM:SS`.
    std::string maintenant_serveur();

    // Writing: durable at once outside a block, with the block inside one -----------------------------------

    /// Runs one statement and gives the number of rows it changed.
    Modifiees execute(std::string_view sql, const Params& params = {});
    std::int64_t execute_many(std::string_view sql, const std::vector<Params>& lignes);
    /// Runs a script of several statements, in the engine's own syntax (`SET TERM` on Firebird, BEGIN … END bodies).
    void executescript(std::string_view texte);
    /// Inserts and gives the new key; for a table with a text key, the key that `data` holds.
    Value insert(std::string_view table, const Row& data, std::string_view pk = "id");
    Value insert_or_replace(std::string_view table, const Row& data, std::string_view pk = "id");
    Modifiees update(std::string_view table, const Row& data, std::string_view where, const Params& params = {});
    Modifiees delete_from(std::string_view table, std::string_view where, const Params& params = {});
    /// Inserts a row that may be missing: what refuses it fails nothing else.
    void noter(std::string_view table, const Row& data);
    /// Sends what is held back (`db/ecritures_groupees.h`), for who handles the refusal of one row himself and goes on.
    void envoyer();

    // Transactions ----------------------------------------------------------------------------------------

    /// The one way to write several rows: an error rolls back and goes on to the caller, a normal end commits.
    /// An inner block joins the outer one. Nothing modal, no network and no numbering inside.
    template <typename Fonction>
    auto bloc(Fonction&& fonction) -> decltype(fonction()) {
        Bloc portee(*this);
        if constexpr (std::is_void_v<decltype(fonction())>) {
            fonction();
            portee.reussir();
        } else {
            auto resultat = fonction();
            portee.reussir();
            return resultat;
        }
    }
    /// The same for work that keeps nothing of a first try: it is done again by itself when it gave way to another station.
    template <typename Fonction>
    auto bloc_repris(Fonction&& fonction) -> decltype(fonction()) {
        if (profondeur_ > 0) return bloc(fonction);  // the outer one is
        bool premier = true;
        return recommencer([&] {
            const std::lock_guard verrou(verrou_);
            surveille_ = std::exchange(premier, false);
            return bloc(fonction);
        });
    }
    template <typename Fonction>
    static auto recommencer(Fonction&& fonction) -> decltype(fonction()) {
        for (int essai = 1;; ++essai) try {
                return fonction();
            } catch (const ErreurBase& e) {
                if (!e.se_recommence(essai)) throw;
            }
    }
    /// In a block, before rows are read that depend on it: nobody else writes these until its end. `colonne` is any of theirs,
    /// and keeps its value. On SQLite a block holds the whole file.
    void tenir(std::string_view table, std::string_view colonne, std::string_view where, const Params& params);
    /// Throws when the server has given the open block up.
    void exiger_bloc();
    /// Whether the calling thread is inside a block.
    bool in_transaction() const;
    /// The same for any base.
    static bool dans_un_bloc();

    /// How long a writing waits for another program that holds an SQLite file, in milliseconds; gives how long it did. See
    /// `db/sans_attendre.h`.
    int patienter(int ms);
    /// Whether each writing outside a block is on the disk of an SQLite file when it returns; gives whether it was. See
    /// `db/avec_la_suite.h`.
    bool durer(bool aussitot);
    /// Opens a Firebird connection again after its service was restarted; other engines do nothing.
    void reconnecter();
    /// Closes for good. Never fails; the destructor calls it.
    void close();

    // What exists -----------------------------------------------------------------------------------------

    bool table_exists(std::string_view table);
    bool column_exists(std::string_view table, std::string_view colonne);
    bool index_exists(std::string_view index);
    bool sequence_exists(std::string_view nom);

    // Dialect: SQL text for this engine. Arguments are SQL fragments: a column, `?`, another expression -----

    std::string avec_page(std::string_view sql, const Page& page) const;
    std::string today_expr() const;
    /// The moment by the database's clock, the only one that all stations share.
    std::string now_expr() const;
    /// "%Y", "%Y-%m" or "%Y-%m-%d" of a text date column, and of today.
    std::string date_key_expr(std::string_view colonne, std::string_view format = "%Y-%m") const;
    std::string current_date_key_expr(std::string_view format = "%Y-%m") const;
    /// Days from b to a.
    std::string days_diff_expr(std::string_view a, std::string_view b) const;
    /// A column of texts for ORDER BY, in the order of a dictionary: "École" between "Abidjan" and "Garage".
    /// An alias may stand before it.
    std::string ordre_expr(std::string_view table, std::string_view colonne);
    /// `colonne` holds the parameter, case and accents aside; the parameter is "%word%". A word longer than
    /// the column finds nothing instead of failing.
    std::string like_expr(std::string_view colonne, Jokers jokers = Jokers::ACTIFS) const;
    /// The same for a word that stands anywhere in the column; its parameters are added.
    std::string mot_expr(std::string_view colonne, std::string_view mot, Params& params, Jokers jokers = Jokers::ACTIFS) const;
    /// A row of `table` holds each of these words in one of these columns; the values are added to `params`. Large tables have an
    /// index of their texts (`texte_…` in data/sqlite/5index.sql), which finds a part of a word among millions.
    /// `alias` names the table in the query.
    std::string contient_expr(std::string_view table, const std::vector<std::string>& colonnes, std::vector<std::string> mots,
                              Params& params, std::string_view alias = {}, Jokers jokers = Jokers::ACTIFS);
    /// How it asks the index of texts of a table for its rows: "SELECT rowid FROM … MATCH ?".
    static std::string cles_par_index(std::string_view table);
    /// Whether a query asks one.
    static bool passe_par_un_index(std::string_view sql);
    /// The table of a server that holds the searched texts of another's rows, `id` and `textes`; empty where there is none.
    std::string textes_reunis(std::string_view table);
    /// From so many rows on, a list meets enough of them in its own order, sooner than an index of texts gives them all.
    static constexpr std::int64_t BEAUCOUP = 3000;
    /// Whether so many rows hold these words that other conditions will hardly leave few.
    bool est_courant(std::string_view table, const std::vector<std::string>& colonnes, std::vector<std::string> mots,
                     Jokers jokers = Jokers::ACTIFS);

private:
    friend class ReponseAttendue;
    class Bloc {
    public:
        explicit Bloc(DatabaseWorker& db);
        ~Bloc();
        void reussir();

    private:
        DatabaseWorker& db_;
        std::unique_lock<attente_serveur::Verrou> verrou_;
        bool ouvert_ = true;
    };

    struct Colonne {
        bool numerique = false, obligatoire = false, humaine = false;
    };
    using Table = std::map<std::string, Colonne, std::less<>>;

    Pilote& pilote_ouvert() const;
    void rouvrir();
    Pilote& pilote();
    Pilote& pret(std::string_view sql);
    void commencer();
    void transmettre(bool valider, bool par_l_auteur = false, LectureDifferee* lecture = nullptr);
    void vider();
    void differer(EcritureDifferee ecriture);
    static void abandonner(const std::vector<EcritureDifferee>& ecritures);
    bool est_differee(std::string_view sql, const Params& params) const;
    bool peut_reprendre() const;
    void preparer_temoin();
    bool a_temoigne();
    void surveiller();
    void tenir_les_surveillees();
    void cesser_de_surveiller();
    void temoigner();
    void exiger_ecriture();
    void retrouver_l_ecriture();
    VoieDirecte voie_directe();
    template <typename Fonction>
    void lire(std::string_view sql, const Params& params, Fonction&& fonction);
    Value inserer(std::string_view table, const Row& data, std::string_view pk, bool remplacer);
    std::optional<Row> nettoyer(std::string_view table, const Row& data);
    const Table& decrire(std::string_view table);
    std::string cherche_par_index(std::string_view table, const std::vector<std::string>& colonnes, Jokers jokers,
                                  std::vector<std::string>& mots);
    void oublier_si_schema(std::string_view sql);
    void noter_ecriture(std::string_view sql);

    const Moteur moteur_;
    const Row params_;
    std::unique_ptr<Pilote> pilote_;
    mutable attente_serveur::Verrou verrou_;
    int profondeur_ = 0;     // of nested blocks
    bool entame_ = false;    // the server knows of the open block
    OrdreDesPrises prises_;  // of that block
    /// Rows that the open block will hold once it writes: until then it knows by their versions whether somebody changed them.
    struct Surveillance {
        std::string ecriture;  // what holds them
        Question versions;
        Params params;
        std::optional<std::vector<Row>> lues = {};
    };
    std::vector<Surveillance> surveillees_;
    bool surveille_ = false;                    // the open block may do so: it is done again when somebody did
    bool lit_les_versions_ = false;             // with the question that is being asked
    std::vector<EcritureDifferee> en_attente_;  // what it has not been sent of it
    std::size_t octets_en_attente_ = 0;
    std::chrono::steady_clock::time_point prochain_essai_;  // to open a lost connection again
    std::map<std::string, Table, std::less<>> tables_;

    // The witness of what was committed: a row of this connection, whose number each block that writes raises.
    const std::string temoin_;  // empty where no answer can be lost
    std::int64_t ecriture_ = 0;
    bool a_ecrit_ = false;  // the open block
};

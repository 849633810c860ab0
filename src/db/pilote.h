#pragma once
// What DatabaseWorker asks of an engine: statements, transactions, and the SQL that differs. One file implements
// it for each engine. The worker's lock is held during every call.

#include "db/database_worker.h"
#include "db/ecritures_groupees.h"
#include "db/lectures_groupees.h"

#include <unordered_map>

/// A prepared statement: run, read, ended, and run again with other values.
class Instruction {
public:
    virtual ~Instruction() = default;
    /// Gives the values to the statement and runs it.
    virtual void executer(const Params& params) = 0;
    /// Adds the next row's values to `valeurs`; false after the last one.
    virtual bool lire(std::vector<Value>& valeurs) = 0;
    /// The rows that the run changed.
    virtual std::int64_t modifiees() = 0;
    /// Closes the run; a write outside a transaction is then durable.
    virtual void finir() = 0;

    /// The columns of the rows, known once the statement runs.
    const std::shared_ptr<Colonnes>& colonnes() const { return colonnes_; }
    /// The kind of each, as a number: values of one kind can stand in one column of a UNION and stay what they are.
    const std::vector<int>& sortes() const { return sortes_; }
    /// A temporary table of such rows gives them in the order of its free places: MariaDB does so with long texts.
    bool est_eparse() const { return eparse_; }

protected:
    [[noreturn]] static void refuser_params(std::size_t donnes, std::size_t attendus);

    std::shared_ptr<Colonnes> colonnes_;
    std::vector<int> sortes_;
    bool eparse_ = false;
};

/// What an engine says in its own words when nothing more can be written, and what the user reads.
namespace disque_plein {
bool est_dit(std::string_view texte);
ErreurBase erreur();
}  // namespace disque_plein
/// What the user reads when the base may only be read.
ErreurBase lecture_seule();
/// What he reads when another station holds what he writes, or his server is gone; the engine's own words for all else.
std::string en_clair(ErreurBase::Genre genre, std::string_view texte);

/// A station that falls silent inside a transaction holds up all others: the server ends it after so many seconds.
inline constexpr int SILENCE_MAX = 30;

class Pilote {
public:
    virtual ~Pilote() = default;

    /// The statement of a text, from those already prepared when it is among them. It belongs to the caller until
    /// given back, so that a text may run again while its rows are being read.
    std::unique_ptr<Instruction> prendre(std::string_view sql);
    void rendre(std::string_view sql, std::unique_ptr<Instruction> instruction);
    /// Forgets the prepared statements: what they know of the tables may be out of date.
    void oublier() { pretes_.clear(); }

    /// Runs a text of several statements.
    virtual void executer_script(std::string_view texte) = 0;
    /// The key that the last insert was given.
    virtual Value derniere_cle() = 0;

    /// Writes these in the transaction, which it may begin first and commit last, and gives their answers; in as few journeys as
    /// the engine can. Only a server is given any. `ensuite`: a question that comes with them, where `lit_ensuite`.
    virtual void envoyer(std::vector<EcritureDifferee>& ecritures, bool commence, bool valide, LectureDifferee* ensuite) = 0;
    virtual bool lit_ensuite() const { return false; }
    /// The column that changes whenever a row is written; none where rows are held as soon as a block looks at them.
    virtual const char* version_de_ligne() const { return nullptr; }
    /// A writing that stands alone takes one journey when it is sent as a block.
    virtual bool ecrit_en_bloc() const { return false; }
    virtual void annuler() noexcept = 0;
    /// False once the engine has itself undone the transaction, as some errors make it do.
    virtual bool en_transaction() const = 0;
    /// The server went away, or closed the connection: nothing will run on it any more.
    virtual bool est_perdu() const { return false; }
    /// Whether nobody on the way can read what this station and its server tell each other.
    virtual bool est_chiffree() const { return false; }
    /// Ends on the server the connection that this one replaces: it may still believe it alive, with all that it locked.
    virtual void succeder_a(const Pilote&) noexcept {}

    /// How long it waits for who writes to the same file, in milliseconds; gives what it was. A server has its own patience.
    virtual int patienter(int) { return 0; }
    /// Whether what it writes is on the disk at once; gives whether it was. A server sees to that itself.
    virtual bool durer(bool) { return true; }
    /// Ends what is being read, from another thread and without waiting; nothing where the engine can't.
    virtual void interrompre() noexcept {}

    bool a_distance = false;  // on a server, which may be late
    int en_cours = 0;         // statements being run or read
    bool a_manque = false;    // one of several writings was refused: who knows what else of the block is missing
    std::vector<long> cede;   // it gave way to another station then, in the engine's codes
    const std::shared_ptr<ReglagesConnus> reglages = std::make_shared<ReglagesConnus>();

    // Dialect: see the functions of the same names in DatabaseWorker.
    virtual std::string avec_page(std::string_view sql, const Page& page) const;
    virtual std::string today_expr() const = 0;
    virtual std::string now_expr() const = 0;
    virtual std::string days_diff_expr(std::string_view a, std::string_view b) const = 0;
    virtual std::string like_expr(std::string_view colonne, Jokers jokers) const = 0;
    virtual std::string mot_expr(std::string_view colonne, std::string_view mot, Params& params, Jokers jokers) const;
    /// The words that sort a text as people do, after its column in ORDER BY.
    virtual const char* ordre_humain() const = 0;
    /// INSERT of a row with `?` for its values.
    static std::string insertion(std::string_view table, const Row& data);
    /// The same that gives the key `cle` too; `remplacer` changes the row that has the same key instead.
    virtual std::string sql_insert(std::string_view table, const Row& data, std::string_view cle, bool remplacer) const;

    enum class Objet { TABLE, INDEX, SEQUENCE };
    /// A query that gives a row when the object named by its parameter exists.
    virtual const char* sql_existe(Objet objet) const = 0;
    /// A query of the columns of the table named by its parameter: `nom`, and the flags `numerique`, `obligatoire`
    /// and `humaine`: it sorts by itself as `ordre_humain` would.
    virtual std::string sql_colonnes() const = 0;
    /// A name as the catalogue writes it.
    virtual std::string nom_catalogue(std::string_view nom) const { return std::string(nom); }

protected:
    virtual std::unique_ptr<Instruction> preparer(const std::string& sql) = 0;

private:
    struct Hachage {
        using is_transparent = void;
        std::size_t operator()(std::string_view texte) const { return std::hash<std::string_view>{}(texte); }
    };
    struct Prete {
        std::unique_ptr<Instruction> instruction;
        std::uint64_t usage = 0;
    };
    std::unordered_map<std::string, Prete, Hachage, std::equal_to<>> pretes_;
    std::uint64_t usages_ = 0;
};

std::unique_ptr<Pilote> ouvrir_sqlite(const Row& params);
std::unique_ptr<Pilote> ouvrir_firebird(const Row& params);
std::unique_ptr<Pilote> ouvrir_mysql(const Row& params);

/// On a new connection, whether the server still works on what this session asked it. Throws as opening does.
bool sonder_firebird(const Row& params, std::int64_t session);
bool sonder_mysql(const Row& params, std::int64_t session);

/// Makes an empty base where none is; opening an SQLite file does it.
void creer_firebird(const Row& params);
void creer_mysql(const Row& params);
void supprimer_firebird(const Row& params);
void supprimer_mysql(const Row& params);

/*
 * Turns the worker's calls into statements for one `Pilote`, the open connection, and mends that
 * connection when it is lost. Readings meet in `lire`, which takes rows from the grouped readings,
 * sends the question along with writings that are held back, or runs it by itself. Writings go
 * through `noter_ecriture`, so that what is remembered is forgotten first, and then either wait in
 * `en_attente_` for their block or run at once. A statement that runs by itself gets its
 * connection from `pret`, which sends what was held back before it, and then from `pilote`, which
 * reopens or refuses. `verrou_` guards this shared state and is recursive, because these
 * operations call each other while they hold it.
 */
#include "db/database_worker.h"

#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/configuration.h"
#include "db/execution.h"
#include "db/garde.h"
#include "db/lecture_entiere.h"
#include "db/lectures_groupees.h"
#include "db/pilote.h"
#include "db/query_builder.h"
#include "db/script_sql.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <random>
#include <span>
#include <utility>

namespace {

/// Windows ask the base again and again, and each attempt to reach a machine that is off holds them up.
constexpr std::chrono::seconds PAUSE_RECONNEXION{15};
// Replaces `connect_timeout` when a lost connection is opened again: `rouvrir` runs under the
// lock, and other threads wait as long as it does.
constexpr int DELAI_RECONNEXION = 5;
constexpr std::size_t EN_UNE_FOIS = 8;  // rows: Firebird takes 64 KB of parameters

// The flag stays on the connection because later waits, such as the one in `voie_directe`, need it
// too. An embedded Firebird counts as local here, for `est_serveur` decides and not the engine
// alone.
std::unique_ptr<Pilote> ouvrir(Moteur moteur, const Row& params) {
    const bool a_distance = Connexion{moteur, params}.est_serveur();
    auto pilote = attente_serveur::pendant(a_distance, [&] {
        switch (moteur) {
            case Moteur::FIREBIRD: return ouvrir_firebird(params);
            case Moteur::MYSQL: return ouvrir_mysql(params);
            default: return ouvrir_sqlite(params);
        }
    });
    pilote->a_distance = a_distance;
    return pilote;
}

// Two random numbers with a dash, such as "81-4022", keep the connections of several stations
// apart. Elsewhere in the class an empty `temoin_` also serves as the test for a base that is not
// on a server.
std::string nommer_temoin(const Connexion& connexion) {
    if (!connexion.est_serveur()) return {};
    std::random_device hasard;
    return std::to_string(hasard()) + "-" + std::to_string(hasard());
}

// The innermost `Interruption` of this thread; the outer ones hang behind it through `avant_`.
thread_local const Interruption* interruption_du_fil = nullptr;

}  // namespace

// Puts itself on top and remembers who was there. Such objects must therefore end in the reverse
// order of their creation, on the thread that made them.
Interruption::Interruption(std::stop_token arret) : arret_(std::move(arret)), avant_(std::exchange(interruption_du_fil, this)) {}

Interruption::~Interruption() {
    interruption_du_fil = avant_;
}

// Without an `Interruption` the thread gets a token that has no source, so a stop is never
// requested on it. The reference to a real one holds as long as its `Interruption` lives.
const std::stop_token& Interruption::du_fil() {
    static const std::stop_token jamais;
    return interruption_du_fil ? interruption_du_fil->arret_ : jamais;
}

// Blanks around the name and its case don't count: " mysql " gives MYSQL.
Moteur lire_moteur(std::string_view nom) {
    for (const Moteur moteur : {Moteur::SQLITE, Moteur::FIREBIRD, Moteur::MYSQL})
        if (egal_sans_casse(rogner(nom), nom_moteur(moteur))) return moteur;
    throw ErreurMetier(tr("Engine non supporté : '{engine}'.\nValeurs acceptées : SQLITE, MYSQL, FIREBIRD.",
                          {{"engine", majuscules(rogner(nom))}}));
}

const char* nom_moteur(Moteur moteur) {
    switch (moteur) {
        case Moteur::FIREBIRD: return "FIREBIRD";
        case Moteur::MYSQL: return "MYSQL";
        default: return "SQLITE";
    }
}

// The members are initialised in the order of their declaration, so `params_` is filled before the
// connection is opened from it; the argument itself is already moved from. When opening throws,
// there is no worker at all.
DatabaseWorker::DatabaseWorker(Moteur moteur, Row params)
    : moteur_(moteur),
      params_(std::move(params)),
      pilote_(ouvrir(moteur_, params_)),
      temoin_(nommer_temoin({moteur_, params_})) {}

// SQLite falls through both tests, and nothing happens.
void DatabaseWorker::creer_base(Moteur moteur, const Row& params) {
    if (moteur == Moteur::FIREBIRD) creer_firebird(params);
    if (moteur == Moteur::MYSQL) creer_mysql(params);
}

void DatabaseWorker::supprimer_base(Moteur moteur, const Row& params) {
    if (moteur == Moteur::FIREBIRD) supprimer_firebird(params);
    if (moteur == Moteur::MYSQL) supprimer_mysql(params);
}

DatabaseWorker::~DatabaseWorker() {
    close();
}

// A null `pilote_` is what closed means. `peut_reprendre` then says no, so the next operation
// throws instead of opening the base again. A second call finds nothing to do.
void DatabaseWorker::close() {
    const std::lock_guard verrou(verrou_);
    pilote_.reset();
}

void DatabaseWorker::reconnecter() {
    if (!est_firebird()) return;
    const std::lock_guard verrou(verrou_);
    // The old connection goes before the new one is asked for. When opening throws, the worker
    // stays closed until this is called again, whereas `rouvrir` keeps the old one until its
    // successor is ready.
    pilote_.reset();
    pilote_ = ouvrir(moteur_, params_);
}

bool DatabaseWorker::est_chiffree() const {
    const std::lock_guard verrou(verrou_);
    return pilote_ && pilote_->est_chiffree();
}

int DatabaseWorker::patienter(int ms) {
    const std::lock_guard verrou(verrou_);
    return pilote_ ? pilote_->patienter(ms) : 0;
}

bool DatabaseWorker::durer(bool aussitot) {
    const std::lock_guard verrou(verrou_);
    // A closed worker answers true, as `patienter` answers 0: neither of them throws.
    return !pilote_ || pilote_->durer(aussitot);
}

// Checks that the worker was not closed, and nothing more: a connection that is lost still passes.
// `pilote` is the one that deals with loss.
Pilote& DatabaseWorker::pilote_ouvert() const {
    if (!pilote_) throw ErreurBase(ErreurBase::CONNEXION, tr("La base de données est fermée."));
    return *pilote_;
}

/// A server that restarted, or a network that came back, is found again by the next operation.
void DatabaseWorker::rouvrir() {
    using Horloge = std::chrono::steady_clock;
    // Both tests come before any attempt, so that callers are refused at once instead of each
    // waiting for the network.
    if (Garde::est_muet(moteur_, params_)) throw ErreurBase(ErreurBase::CONNEXION, Garde::message());
    if (Horloge::now() < prochain_essai_)
        throw ErreurBase(ErreurBase::CONNEXION, tr("La connexion à la base de données est perdue."));
    try {
        // Everything is done on the new connection before it takes the place of the old one. A
        // failure on the way leaves `pilote_` lost but present, and a later operation can try
        // again.
        auto nouveau = ouvrir(moteur_, Row(params_).mettre("connect_timeout", DELAI_RECONNEXION));
        attente_serveur::pendant(true, [&] { nouveau->succeder_a(*pilote_); });
        nouveau->reglages->en_ecriture = pilote_->reglages->en_ecriture;
        pilote_ = std::move(nouveau);
        // The tables may have changed while nobody here was connected.
        tables_.clear();
    } catch (const std::exception& e) {
        // `Garde` is asked again right after it is told, since this very failure may be the one
        // that makes it refuse further attempts.
        Garde::signaler(moteur_, params_, e);
        if (Garde::est_muet(moteur_, params_)) throw ErreurBase(ErreurBase::CONNEXION, Garde::message());
        // The pause runs from the end of the attempt: one that starts at second 0 and fails at
        // second 5 bars the next until second 20.
        prochain_essai_ = Horloge::now() + PAUSE_RECONNEXION;
        const auto* base = dynamic_cast<const ErreurBase*>(&e);
        if (!base || base->genre != ErreurBase::CONNEXION) throw;
        // The server's own words are for who sets a connection up.
        throw ErreurBase(ErreurBase::CONNEXION, en_clair(ErreurBase::CONNEXION, e.what()), base->codes);
    }
}

/// The connection was lost, and nothing of what ran on it has to go on.
bool DatabaseWorker::peut_reprendre() const {
    // A block that the server knows of can't be taken up on another connection, since its first
    // writings went with the old one. A statement still in progress would lose its connection
    // under it.
    return pilote_ && !entame_ && pilote_->en_cours == 0 && pilote_->est_perdu();
}

/// The open connection, ready for a statement.
Pilote& DatabaseWorker::pilote() {
    // Called for its exception: past this line `pilote_` is not null.
    pilote_ouvert();
    if (peut_reprendre()) rouvrir();
    // Going on would write the rest of the block alone.
    if (entame_ && (!pilote_->en_transaction() || pilote_->a_manque || pilote_->est_perdu()))
        throw ErreurBase(!pilote_->cede.empty() ? ErreurBase::OCCUPEE
                         : pilote_->est_perdu() ? ErreurBase::CONNEXION
                                                : ErreurBase::AUTRE,
                         tr("La base de données a annulé l'opération en cours : rien n'est enregistré."), pilote_->cede);
    return *pilote_;
}

/// Leaves nothing in the transaction, be it a lock or a word for triggers.
static bool lit_sans_trace(std::string_view sql) {
    // A SELECT can still set a context variable or lock its rows, so form alone is not enough.
    // Both searches heed case: such SQL has to be written in capitals to be noticed.
    return script_sql::lit_seulement(sql) && sql.find("RDB$SET_CONTEXT") == sql.npos && sql.find(" FOR UPDATE") == sql.npos;
}

/// The same for this statement, which comes after what is held back. A server learns of a block with its first writing: readings
/// before it see what others write, as all of them do.
Pilote& DatabaseWorker::pret(std::string_view sql) {
    // With an open block that has not begun, a plain SELECT goes straight on, while an UPDATE
    // first passes through `transmettre`. False means that nothing is committed yet.
    if (!en_attente_.empty() || (profondeur_ > 0 && !entame_ && !lit_sans_trace(sql))) transmettre(false);
    return pilote();
}

// Reading ------------------------------------------------------------------------------------------------------

VoieDirecte DatabaseWorker::voie_directe() {
    // Prepares a text only to learn its columns, then hands the statement back to the connection
    // for later use. After a loss it tries again on a new connection; the loop ends because
    // `rouvrir` throws when it can't get one.
    const auto former = [this](const std::string& texte) {
        for (;;) try {
                Pilote& pilote = this->pilote();
                auto instruction = attente_serveur::pendant(pilote.a_distance, [&] { return pilote.prendre(texte); });
                lectures_jointes::Forme forme{instruction->colonnes(), instruction->sortes(), instruction->est_eparse()};
                pilote.rendre(texte, std::move(instruction));
                return forme;
            } catch (const ErreurBase& e) {
                if (e.genre != ErreurBase::CONNEXION || !peut_reprendre()) throw;
                rouvrir();
            }
    };
    const auto lire = [this](const std::string& texte, const Params& valeurs, bool preludes) {
        // Puts the flag back however the reading ends, by an exception too. A reading inside
        // another one leaves it raised if the outer one had raised it.
        const struct Fin {
            bool &lit, avant;
            ~Fin() { lit = avant; }
        } fin{lit_les_versions_, std::exchange(lit_les_versions_, lit_les_versions_ || preludes)};
        return fetch_all(texte, valeurs);
    };
    // Each prelude fills `lues` through a reference into `surveillees_`, so that list must not
    // change before they have run. With writings still held back none is offered.
    const auto preludes = [this] {
        std::vector<VoieDirecte::Prelude> versions;
        for (Surveillance& s : surveillees_)
            if (!s.lues && en_attente_.empty())
                versions.push_back({s.versions, [&s](const std::vector<Row>& lignes) { s.lues = lignes; }});
        return versions;
    };
    return {lire, former, [this] { return pilote_ && pilote_->a_manque; }, preludes};
}

// Hands rows to `fonction` until it returns false. The lock is held meanwhile, so a slow
// `fonction` keeps other threads waiting.
template <typename Fonction>
void DatabaseWorker::lire(std::string_view sql, const Params& params, Fonction&& fonction) {
    const std::lock_guard verrou(verrou_);
    if (auto* memoire = LecturesGroupees::de(*this)) {
        const auto reglages = temoin_.empty() ? nullptr : pilote().reglages;
        if (const auto* connues = LecturesGroupees::lire(*memoire, reglages, sql, params, in_transaction(), voie_directe())) {
            for (Row& ligne : std::vector(*connues))  // who gets a row may write, and these are forgotten
                if (!fonction(std::move(ligne))) break;
            return;
        }
    }
    surveiller();
    // Writings that wait must reach the base before a question that could depend on them. Where
    // the engine allows it, the question travels with them, and its rows are all there before the
    // first is handed over.
    if (!en_attente_.empty() && pilote().lit_ensuite() && ecritures_groupees::s_ecrivent(sql, params)) {
        LectureDifferee lecture{.sql = std::string(sql), .params = params};
        transmettre(false, false, &lecture);
        for (Row& ligne : lecture.lignes)
            if (!fonction(std::move(ligne))) break;
        return;
    }
    // A reading is done again only while no row was handed over, or the caller would get the first
    // ones twice. Lost before row 1, it starts over on a new connection; lost after row 3, the
    // error goes to the caller.
    for (bool rendue = false;;) try {
            Execution execution(pret(sql), sql);
            execution.executer(params);
            const auto colonnes = execution->colonnes();
            std::vector<Value> valeurs;
            do {
                // The row before took the vector's storage with it, so each turn starts with a
                // fresh one.
                valeurs = {};
                valeurs.reserve(colonnes->size());
            } while (execution.lire(valeurs) && (rendue = true) && fonction(Row(colonnes, std::move(valeurs))));
            return execution.finir();
        } catch (const ErreurBase& e) {
            if (e.genre != ErreurBase::CONNEXION || rendue || !peut_reprendre() || !script_sql::lit_seulement(sql)) throw;
            rouvrir();
        }
}

void DatabaseWorker::prevoir(const std::vector<Question>& questions) {
    const std::lock_guard verrou(verrou_);
    // Questions are dropped without a word when no `LecturesGroupees` is active or the base is
    // local; they will be asked one by one.
    if (auto* memoire = LecturesGroupees::de(*this); memoire && !temoin_.empty()) LecturesGroupees::prevoir(*memoire, questions);
}

std::vector<Row> DatabaseWorker::fetch_all(std::string_view sql, const Params& params, const Page& page) {
    std::vector<Row> lignes;
    const auto garder = [&](Row&& ligne) {
        lignes.push_back(std::move(ligne));
        return true;
    };
    // What counts is whether a value was given, not its size: a limit of 0 is a page too. A
    // reading without a page has to pass `lecture_entiere::refuser` first.
    if (page.limit || page.offset) {
        lire(avec_page(sql, page), params, garder);
    } else {
        lecture_entiere::refuser(sql);
        lire(sql, params, garder);
    }
    return lignes;
}

// Stops the reading after one row, so the SQL needs no limit of its own; without an ORDER BY,
// which row comes first is up to the engine.
std::optional<Row> DatabaseWorker::fetch_one(std::string_view sql, const Params& params) {
    std::optional<Row> premiere;
    lire(sql, params, [&](Row&& ligne) {
        premiere = std::move(ligne);
        return false;
    });
    return premiere;
}

// No row and a NULL in the first column look the same to the caller.
Value DatabaseWorker::fetch_scalar(std::string_view sql, const Params& params) {
    const auto ligne = fetch_one(sql, params);
    return ligne && !ligne->empty() ? ligne->valeur(0) : Value();
}

void DatabaseWorker::parcourir(std::string_view sql, const Params& params, const std::function<bool(const Row&)>& fonction) {
    lire(sql, params, fonction);
}

std::vector<Row> DatabaseWorker::find_in(std::string_view table, std::string_view colonne, const Params& valeurs) {
    if (valeurs.empty()) return {};
    return this->table(table).where_in(colonne, valeurs).get();
}

QueryBuilder DatabaseWorker::table(std::string_view nom) {
    return {*this, nom};
}

// Firebird wants a FROM in every SELECT, and RDB$DATABASE is its table with exactly one row.
std::string DatabaseWorker::maintenant_serveur() {
    return fetch_scalar("SELECT " + now_expr() + (est_firebird() ? " FROM RDB$DATABASE" : "")).texte();
}

// Writing ------------------------------------------------------------------------------------------------------

/// What inserts so many rows at once as "INSERT INTO t (a, b) VALUES (?, ?)" does one by one; empty for any other statement.
static std::string inserer_plusieurs(std::string_view sql, std::size_t nombre, bool par_bloc) {
    // For "INSERT INTO t (a, b) VALUES (?, ?)" these are 13 and 19, and `valeurs + 9` is the
    // parenthesis before the first "?". After it only placeholders may follow: a function, a
    // literal or a RETURNING makes the result empty.
    const auto colonnes = sql.find(" ("), valeurs = sql.rfind(") VALUES (");
    if (!sql.starts_with("INSERT INTO ") || colonnes > valeurs || valeurs == sql.npos ||
        sql.find_first_not_of("(?, )", valeurs + 9) != sql.npos)
        return {};
    std::string texte;
    if (!par_bloc) {
        texte = sql;
        // The text holds one group already, hence the start at 1: three rows add ", (?, ?)" twice.
        for (std::size_t i = 1; i < nombre; ++i) texte.append(", ").append(sql.substr(valeurs + 9));
        return texte;
    }
    // Firebird has it in a block, whose parameters have the types of their columns.
    const std::string_view table = sql.substr(12, colonnes - 12);
    // The names must be separated by exactly a comma and one blank, as each piece becomes part of
    // a column reference.
    const auto noms = decouper(sql.substr(colonnes + 2, valeurs - colonnes - 2), ", ");
    std::string parametres, insertions;
    // Row 1 of that example declares "p1_0 TYPE OF COLUMN t.a = ?" and "p1_1 TYPE OF COLUMN t.b =
    // ?", and inserts ":p1_0, :p1_1". The parameters run row by row, the order in which
    // `execute_many` lines up the values.
    for (std::size_t i = 0; i < nombre; ++i) {
        insertions.append(sql.substr(0, valeurs + 10));
        for (std::size_t c = 0; c < noms.size(); ++c) {
            const std::string nom = "p" + std::to_string(i) + "_" + std::to_string(c);
            parametres.append(parametres.empty() ? "" : ", ").append(nom).append(" TYPE OF COLUMN ");
            parametres.append(table).append(".").append(noms[c]).append(" = ?");
            insertions.append(c ? ", :" : ":").append(nom);
        }
        insertions.append("); ");
    }
    return "EXECUTE BLOCK (" + parametres + ") AS BEGIN " + insertions + "END";
}

/// Prepared statements hold tables in place, and may know columns that are no more.
void DatabaseWorker::oublier_si_schema(std::string_view sql) {
    // Runs before the statement itself, so that no prepared one stands in the way of the change.
    if (!script_sql::change_le_schema(sql)) return;
    pilote().oublier();
    tables_.clear();
}

/// Whoever remembers what this statement changes forgets it; the end of its block tells the other stations.
void DatabaseWorker::noter_ecriture(std::string_view sql) {
    // Comes first because it may throw: a block that the server gave up is refused before anything
    // remembered is touched.
    Pilote& pilote = this->pilote();
    ActeLibre::exiger(sql);
    if (profondeur_ > 0) prises_.ecrire(sql);
    if (auto* memoire = LecturesGroupees::de(*this)) LecturesGroupees::oublier(*memoire, sql);
    if (LecturesGroupees::change_les_reglages(sql)) *pilote.reglages = {.en_ecriture = true};
}

/// Whether a writing waits for others: `db/ecritures_groupees.h`.
bool DatabaseWorker::est_differee(std::string_view sql, const Params& params) const {
    // Only a block on a server holds writings back, and only while the grouped readings are
    // active; elsewhere each goes out at once.
    return in_transaction() && !temoin_.empty() && LecturesGroupees::de(*this) && ecritures_groupees::conviennent(sql, params);
}

Modifiees DatabaseWorker::execute(std::string_view sql, const Params& params) {
    const std::lock_guard verrou(verrou_);
    oublier_si_schema(sql);
    // The call inside the block finds `profondeur_` above 0 and passes this test, so the detour is
    // taken once. Changes of the schema stay outside.
    if (!temoin_.empty() && profondeur_ == 0 && LecturesGroupees::change_les_reglages(sql) && !script_sql::change_le_schema(sql))
        return bloc([&] { return execute(sql, params); });
    noter_ecriture(sql);
    // The caller gets a promise of the number, which is settled when it is read. `a_ecrit_` is set
    // already, since the block now has something to write.
    if (est_differee(sql, params)) {
        const auto reponse = std::make_shared<ReponseAttendue>(*this);
        differer({.sql = std::string(sql), .params = params, .reponse = reponse});
        a_ecrit_ = true;
        return Modifiees(reponse);
    }
    // Outside a block nothing may wait: a list of one is sent immediately, and its answer is read
    // before the return.
    if (profondeur_ == 0 && !temoin_.empty() && pilote().ecrit_en_bloc() && ecritures_groupees::conviennent(sql, params)) {
        const auto reponse = std::make_shared<ReponseAttendue>(*this);
        std::vector<EcritureDifferee> seule = {{.sql = std::string(sql), .params = params, .reponse = reponse}};
        pilote().envoyer(seule, true, true, nullptr);
        return reponse->donner().entier();
    }
    Execution execution(pret(sql), sql);
    execution.executer(params);
    // The count is taken before `finir` ends the statement.
    const auto n = execution.modifiees();
    execution.finir();
    a_ecrit_ = true;
    return n;
}

// The block makes it all or nothing: a refused row undoes those before it, and an outer block
// shares that fate. Each entry of `lignes` must hold one value for every "?".
std::int64_t DatabaseWorker::execute_many(std::string_view sql, const std::vector<Params>& lignes) {
    return bloc([&] {
        noter_ecriture(sql);
        std::int64_t n = 0;
        auto reste = std::span(lignes);
        while (!est_sqlite() && reste.size() > 1) {  // servers take several rows in one statement
            // 20 rows go to Firebird as 8, 8 and 4, and 70 rows to MySQL as 32, 32 and 6. With 17
            // on Firebird the last one is left alone and takes the simple way below.
            const std::size_t nombre = std::min(reste.size(), est_firebird() ? EN_UNE_FOIS : 4 * EN_UNE_FOIS);
            const std::string plusieurs = inserer_plusieurs(sql, nombre, est_firebird());
            if (plusieurs.empty()) break;
            Params toutes;
            for (const Params& une : reste.first(nombre)) toutes.insert(toutes.end(), une.begin(), une.end());
            Execution execution(pret(plusieurs), plusieurs);
            execution.executer(toutes);
            execution.finir();
            // Counted by the rows sent, since each group of values inserts one row.
            n += static_cast<std::int64_t>(nombre);
            reste = reste.subspan(nombre);
        }
        a_ecrit_ = true;
        if (reste.empty()) return n;
        // One prepared statement serves all remaining rows; `fermer` frees it for the next values.
        // SQLite comes here with every row, as does SQL that can't be multiplied.
        Execution execution(pret(sql), sql);
        for (const auto& params : reste) {
            execution.executer(params);
            n += execution.modifiees();
            execution.fermer();
        }
        execution.finir();
        a_ecrit_ = true;
        return n;
    });
}

// A script may change anything, so prepared statements, known columns and settings are all given
// up before it runs.
void DatabaseWorker::executescript(std::string_view texte) {
    const std::lock_guard verrou(verrou_);
    pilote().oublier();
    tables_.clear();
    a_ecrit_ = true;
    *pilote().reglages = {.en_ecriture = true};
    pret(texte).executer_script(texte);
}

// Asks the catalogue once per table and keeps the answer, even an empty one for a table it doesn't
// know. The reference holds until `tables_` is cleared or loses that entry.
const DatabaseWorker::Table& DatabaseWorker::decrire(std::string_view table) {
    if (const auto connue = tables_.find(table); connue != tables_.end()) return connue->second;
    Table colonnes;
    for (const auto& c : fetch_all(pilote().sql_colonnes(), {pilote().nom_catalogue(table)}))
        colonnes.emplace(minuscules(c.texte("nom")), Colonne{c.vrai("numerique"), c.vrai("obligatoire"), c.vrai("humaine")});
    return tables_.emplace(table, std::move(colonnes)).first->second;
}

/// Forms leave an empty text where no number was typed. Servers refuse it as a number, and SQLite would keep a text
/// that is greater than any number. Gives the row to write instead, if any.
std::optional<Row> DatabaseWorker::nettoyer(std::string_view table, const Row& data) {
    // The copy is made at the first value that needs replacing, so most calls copy nothing. An
    // empty text in a numeric column becomes 0 where the column is mandatory and NULL elsewhere.
    std::optional<Row> propre;
    for (std::size_t i = 0; i < data.size(); ++i) {
        // A value still awaited from the server is passed over before its text is looked at. The
        // catalogue is consulted only once an empty text turns up.
        if (data.valeur(i).attendue() || !data.valeur(i).est_texte() || !data.valeur(i).vue().empty()) continue;
        const Table& colonnes = decrire(table);
        const auto colonne = colonnes.find(data.nom(i));
        if (colonne == colonnes.end() || !colonne->second.numerique) continue;
        if (!propre) propre = data;
        propre->valeur(i) = colonne->second.obligatoire ? Value(0) : Value();
    }
    return propre;
}

Value DatabaseWorker::inserer(std::string_view table, const Row& data, std::string_view pk, bool remplacer) {
    const std::lock_guard verrou(verrou_);
    // An awaited key counts as given, without being asked for. A key that is present but null is
    // taken out of the row, so that the base makes one.
    const bool cle_donnee = data[pk].attendue() || !data.est_null(pk);
    if (!cle_donnee && data.contient(pk)) {
        Row sans_cle = data;
        sans_cle.retirer(pk);
        return inserer(table, sans_cle, pk, remplacer);
    }
    // Alone, it could be written and reported as failed: as a block it has its witness.
    if (!temoin_.empty() && profondeur_ == 0) return bloc([&] { return inserer(table, data, pk, remplacer); });
    // A table without a column `pk` has no key to give back, and the result is then null.
    const bool cle_generee = !cle_donnee && decrire(table).contains(pk);
    const auto propre = nettoyer(table, data);

    // Cleaning changes values but neither columns nor their order, so the SQL made from `data`
    // fits them.
    const Params& valeurs = (propre ? *propre : data).valeurs();
    const std::string sql = pilote().sql_insert(table, data, cle_generee || remplacer ? pk : "", remplacer);
    noter_ecriture(sql);
    Value cle = cle_donnee ? data[pk] : Value();
    if (!remplacer && est_differee(sql, valeurs)) {
        const auto reponse = std::make_shared<ReponseAttendue>(*this);
        // The waiting form is the plain insertion, with the wanted key named beside it. The caller
        // receives a key that is filled in later and can already be used as a value in the next
        // writings.
        differer({.sql = Pilote::insertion(table, data),
                  .params = valeurs,
                  .cle = cle_generee ? std::string(pk) : "",
                  .reponse = reponse});
        if (cle_generee) cle = Value(reponse);
    } else {
        Execution execution(pret(sql), sql);
        execution.executer(valeurs);
        // Some statements give the key back as a row; otherwise the connection is asked for its
        // last one. Either has to happen before `finir`.
        if (std::vector<Value> rendues; cle_generee) cle = execution.lire(rendues) ? rendues.front() : pilote().derniere_cle();
        execution.finir();
    }
    a_ecrit_ = true;
    if (auto* memoire = LecturesGroupees::de(*this); memoire && !remplacer && data.contient("numero"))
        LecturesGroupees::ajouter(*memoire, table, data["numero"]);
    return cle;
}

Value DatabaseWorker::insert(std::string_view table, const Row& data, std::string_view pk) {
    return inserer(table, data, pk, false);
}

Value DatabaseWorker::insert_or_replace(std::string_view table, const Row& data, std::string_view pk) {
    return inserer(table, data, pk, true);
}

void DatabaseWorker::noter(std::string_view table, const Row& data) {
    const std::lock_guard verrou(verrou_);
    const std::string sql = Pilote::insertion(table, data);
    // What can't wait is inserted now, and its failure is swallowed. Held back, the row is marked
    // as optional instead, and goes out with the rest of the block.
    if (!est_differee(sql, data.valeurs())) {
        vider();  // no other refusal is passed over
        return sans_echec("db.noter", [&] { insert(table, data); });
    }
    noter_ecriture(sql);
    differer({.sql = sql, .params = data.valeurs(), .facultative = true});
    a_ecrit_ = true;
}

Modifiees DatabaseWorker::update(std::string_view table, const Row& data, std::string_view where, const Params& params) {
    if (data.empty()) return 0;
    const std::lock_guard verrou(verrou_);
    const auto propre = nettoyer(table, data);
    // The values of SET come first and those of WHERE after them, like their placeholders: {a: 1}
    // with "id = ?" and {7} gives "UPDATE t SET a = ? WHERE id = ?" and the values 1, 7.
    Params valeurs = (propre ? *propre : data).valeurs();
    valeurs.insert(valeurs.end(), params.begin(), params.end());
    std::string sql = "UPDATE " + std::string(table) + " SET ";
    for (std::size_t i = 0; i < data.size(); ++i) sql.append(i ? ", " : "").append(data.nom(i)).append(" = ?");
    return execute(sql.append(" WHERE ").append(where), valeurs);
}

Modifiees DatabaseWorker::delete_from(std::string_view table, std::string_view where, const Params& params) {
    return execute("DELETE FROM " + std::string(table) + " WHERE " + std::string(where), params);
}

// What exists --------------------------------------------------------------------------------------------------

bool DatabaseWorker::table_exists(std::string_view table) {
    // The catalogue is asked each time, without regard to `tables_`. No row comes back as null,
    // which means that the table isn't there.
    const std::lock_guard verrou(verrou_);
    return !fetch_scalar(pilote().sql_existe(Pilote::Objet::TABLE), {pilote().nom_catalogue(table)}).est_null();
}

bool DatabaseWorker::index_exists(std::string_view index) {
    const std::lock_guard verrou(verrou_);
    return !fetch_scalar(pilote().sql_existe(Pilote::Objet::INDEX), {pilote().nom_catalogue(index)}).est_null();
}

bool DatabaseWorker::sequence_exists(std::string_view nom) {
    const std::lock_guard verrou(verrou_);
    return !fetch_scalar(pilote().sql_existe(Pilote::Objet::SEQUENCE), {pilote().nom_catalogue(nom)}).est_null();
}

bool DatabaseWorker::column_exists(std::string_view table, std::string_view colonne) {
    const std::lock_guard verrou(verrou_);
    // Another station may have changed the table: what is remembered of it does not count here.
    if (const auto connue = tables_.find(table); connue != tables_.end()) tables_.erase(connue);
    // A table that doesn't exist has an empty description, so the answer is false and not an
    // error.
    return decrire(table).contains(minuscules(colonne));
}

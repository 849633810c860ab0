#include "db/database_worker.h"

#include "base/dates.h"
#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/configuration.h"
#include "db/ensemble.h"
#include "db/garde.h"
#include "db/interruption.h"
#include "db/lecture_entiere.h"
#include "db/lectures_groupees.h"
#include "db/pilote.h"
#include "db/query_builder.h"
#include "db/script_sql.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <random>
#include <span>
#include <thread>
#include <utility>

namespace {

/// Windows ask the base again and again, and each attempt to reach a machine that is off holds them up.
constexpr std::chrono::seconds PAUSE_RECONNEXION{15};
constexpr int DELAI_RECONNEXION = 5;
/// How long a lost answer to COMMIT is asked for again.
constexpr std::chrono::seconds DELAI_REPONSE{6};
constexpr std::size_t EN_UNE_FOIS = 8;         // rows: Firebird takes 64 KB of parameters
constexpr std::int64_t SURVEILLEES_MAX = 200;  // rows that a block holds by their versions
constexpr const char* TEMOINS = "temoins_ecriture";
constexpr const char* REGLAGES = "reglages";                               // the row that counts their changes
constexpr long VERROU_FIREBIRD = 335544336, CONFLIT_FIREBIRD = 335544451;  // isc_deadlock, isc_update_conflict

/// One run of a statement. Left by an error, the statement is dropped with whatever it had open.
class Execution {
public:
    Execution(Pilote& pilote, std::string_view sql)
        : pilote_(pilote),
          sql_(sql),
          instruction_(pilote.prendre(sql)),
          interruption_(Interruption::du_fil(), [&pilote] { pilote.interrompre(); }) {
        if (Interruption::du_fil().stop_requested()) throw ErreurBase(ErreurBase::AUTRE, "Lecture interrompue");
        ++pilote_.en_cours;
    }
    ~Execution() { --pilote_.en_cours; }
    Execution(const Execution&) = delete;
    Execution& operator=(const Execution&) = delete;
    Instruction* operator->() { return instruction_.get(); }
    void finir() {
        instruction_->finir();
        pilote_.rendre(sql_, std::move(instruction_));
    }

private:
    Pilote& pilote_;
    std::string_view sql_;
    std::unique_ptr<Instruction> instruction_;
    const std::stop_callback<std::function<void()>> interruption_;
};

std::unique_ptr<Pilote> ouvrir(Moteur moteur, const Row& params) {
    switch (moteur) {
        case Moteur::FIREBIRD: return ouvrir_firebird(params);
        case Moteur::MYSQL: return ouvrir_mysql(params);
        default: return ouvrir_sqlite(params);
    }
}

std::string nommer_temoin(const Connexion& connexion) {
    if (!connexion.est_serveur()) return {};
    std::random_device hasard;
    return std::to_string(hasard()) + "-" + std::to_string(hasard());
}

thread_local const Interruption* interruption_du_fil = nullptr;

}  // namespace

Interruption::Interruption(std::stop_token arret) : arret_(std::move(arret)), avant_(std::exchange(interruption_du_fil, this)) {}

Interruption::~Interruption() {
    interruption_du_fil = avant_;
}

const std::stop_token& Interruption::du_fil() {
    static const std::stop_token jamais;
    return interruption_du_fil ? interruption_du_fil->arret_ : jamais;
}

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

DatabaseWorker::DatabaseWorker(Moteur moteur, Row params)
    : moteur_(moteur),
      params_(std::move(params)),
      pilote_(ouvrir(moteur_, params_)),
      temoin_(nommer_temoin({moteur_, params_})) {}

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

void DatabaseWorker::close() {
    const std::lock_guard verrou(verrou_);
    pilote_.reset();
}

void DatabaseWorker::reconnecter() {
    if (!est_firebird()) return;
    const std::lock_guard verrou(verrou_);
    pilote_.reset();
    pilote_ = ouvrir(moteur_, params_);
}

int DatabaseWorker::patienter(int ms) {
    const std::lock_guard verrou(verrou_);
    return pilote_ ? pilote_->patienter(ms) : 0;
}

bool DatabaseWorker::durer(bool aussitot) {
    const std::lock_guard verrou(verrou_);
    return !pilote_ || pilote_->durer(aussitot);
}

Pilote& DatabaseWorker::pilote_ouvert() const {
    if (!pilote_) throw ErreurBase(ErreurBase::CONNEXION, tr("La base de données est fermée."));
    return *pilote_;
}

/// A server that restarted, or a network that came back, is found again by the next operation.
void DatabaseWorker::rouvrir() {
    using Horloge = std::chrono::steady_clock;
    if (Garde::est_muet(moteur_, params_)) throw ErreurBase(ErreurBase::CONNEXION, Garde::message());
    if (Horloge::now() < prochain_essai_)
        throw ErreurBase(ErreurBase::CONNEXION, tr("La connexion à la base de données est perdue."));
    try {
        auto nouveau = ouvrir(moteur_, Row(params_).mettre("connect_timeout", DELAI_RECONNEXION));
        nouveau->succeder_a(*pilote_);
        nouveau->reglages->en_ecriture = pilote_->reglages->en_ecriture;
        pilote_ = std::move(nouveau);
        tables_.clear();
    } catch (const std::exception& e) {
        Garde::signaler(moteur_, params_, e);
        if (Garde::est_muet(moteur_, params_)) throw ErreurBase(ErreurBase::CONNEXION, Garde::message());
        prochain_essai_ = Horloge::now() + PAUSE_RECONNEXION;
        throw;
    }
}

/// The connection was lost, and nothing of what ran on it has to go on.
bool DatabaseWorker::peut_reprendre() const {
    return pilote_ && !entame_ && pilote_->en_cours == 0 && pilote_->est_perdu();
}

/// The open connection, ready for a statement.
Pilote& DatabaseWorker::pilote() {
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
    return script_sql::lit_seulement(sql) && sql.find("RDB$SET_CONTEXT") == sql.npos && sql.find(" FOR UPDATE") == sql.npos;
}

/// The same for this statement, which comes after what is held back. A server learns of a block with its first writing: readings
/// before it see what others write, as all of them do.
Pilote& DatabaseWorker::pret(std::string_view sql) {
    if (!en_attente_.empty() || (profondeur_ > 0 && !entame_ && !lit_sans_trace(sql))) transmettre(false);
    return pilote();
}

// Reading ------------------------------------------------------------------------------------------------------

VoieDirecte DatabaseWorker::voie_directe() {
    const auto former = [this](const std::string& texte) {
        for (;;) try {
                auto instruction = pilote().prendre(texte);
                lectures_jointes::Forme forme{instruction->colonnes(), instruction->sortes(), instruction->est_eparse()};
                pilote().rendre(texte, std::move(instruction));
                return forme;
            } catch (const ErreurBase& e) {
                if (e.genre != ErreurBase::CONNEXION || !peut_reprendre()) throw;
                rouvrir();
            }
    };
    const auto lire = [this](const std::string& texte, const Params& valeurs, bool preludes) {
        const struct Fin {
            bool &lit, avant;
            ~Fin() { lit = avant; }
        } fin{lit_les_versions_, std::exchange(lit_les_versions_, lit_les_versions_ || preludes)};
        return fetch_all(texte, valeurs);
    };
    const auto preludes = [this] {
        std::vector<VoieDirecte::Prelude> versions;
        for (Surveillance& s : surveillees_)
            if (!s.lues && en_attente_.empty())
                versions.push_back({s.versions, [&s](const std::vector<Row>& lignes) { s.lues = lignes; }});
        return versions;
    };
    return {lire, former, [this] { return pilote_ && pilote_->a_manque; }, preludes};
}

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
    if (!en_attente_.empty() && pilote().lit_ensuite() && ecritures_groupees::s_ecrivent(sql, params)) {
        LectureDifferee lecture{.sql = std::string(sql), .params = params};
        transmettre(false, false, &lecture);
        for (Row& ligne : lecture.lignes)
            if (!fonction(std::move(ligne))) break;
        return;
    }
    for (bool rendue = false;;) try {
            Execution execution(pret(sql), sql);
            execution->executer(params);
            const auto colonnes = execution->colonnes();
            std::vector<Value> valeurs;
            do {
                valeurs = {};
                valeurs.reserve(colonnes->size());
            } while (execution->lire(valeurs) && (rendue = true) && fonction(Row(colonnes, std::move(valeurs))));
            return execution.finir();
        } catch (const ErreurBase& e) {
            if (e.genre != ErreurBase::CONNEXION || rendue || !peut_reprendre() || !script_sql::lit_seulement(sql)) throw;
            rouvrir();
        }
}

void DatabaseWorker::prevoir(const std::vector<Question>& questions) {
    const std::lock_guard verrou(verrou_);
    if (auto* memoire = LecturesGroupees::de(*this); memoire && !temoin_.empty()) LecturesGroupees::prevoir(*memoire, questions);
}

std::vector<Row> DatabaseWorker::fetch_all(std::string_view sql, const Params& params, const Page& page) {
    std::vector<Row> lignes;
    const auto garder = [&](Row&& ligne) {
        lignes.push_back(std::move(ligne));
        return true;
    };
    if (page.limit || page.offset) {
        lire(avec_page(sql, page), params, garder);
    } else {
        lecture_entiere::refuser(sql);
        lire(sql, params, garder);
    }
    return lignes;
}

std::optional<Row> DatabaseWorker::fetch_one(std::string_view sql, const Params& params) {
    std::optional<Row> premiere;
    lire(sql, params, [&](Row&& ligne) {
        premiere = std::move(ligne);
        return false;
    });
    return premiere;
}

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

std::string DatabaseWorker::maintenant_serveur() {
    return fetch_scalar("SELECT " + now_expr() + (est_firebird() ? " FROM RDB$DATABASE" : "")).texte();
}

// Writing ------------------------------------------------------------------------------------------------------

/// What inserts so many rows at once as "INSERT INTO t (a, b) VALUES (?, ?)" does one by one; empty for any other statement.
static std::string inserer_plusieurs(std::string_view sql, std::size_t nombre, bool par_bloc) {
    const auto colonnes = sql.find(" ("), valeurs = sql.rfind(") VALUES (");
    if (!sql.starts_with("INSERT INTO ") || colonnes > valeurs || valeurs == sql.npos ||
        sql.find_first_not_of("(?, )", valeurs + 9) != sql.npos)
        return {};
    std::string texte;
    if (!par_bloc) {
        texte = sql;
        for (std::size_t i = 1; i < nombre; ++i) texte.append(", ").append(sql.substr(valeurs + 9));
        return texte;
    }
    // Firebird has it in a block, whose parameters have the types of their columns.
    const std::string_view table = sql.substr(12, colonnes - 12);
    const auto noms = decouper(sql.substr(colonnes + 2, valeurs - colonnes - 2), ", ");
    std::string parametres, insertions;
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
    if (!script_sql::change_le_schema(sql)) return;
    pilote().oublier();
    tables_.clear();
}

/// Whoever remembers what this statement changes forgets it; the end of its block tells the other stations.
static void noter_ecriture(const DatabaseWorker& db, Pilote& pilote, std::string_view sql) {
    ActeLibre::exiger(sql);
    if (auto* memoire = LecturesGroupees::de(db)) LecturesGroupees::oublier(*memoire, sql);
    if (LecturesGroupees::change_les_reglages(sql)) *pilote.reglages = {.en_ecriture = true};
}

/// Whether a writing waits for others: `db/ecritures_groupees.h`.
bool DatabaseWorker::est_differee(std::string_view sql, const Params& params) const {
    return in_transaction() && !temoin_.empty() && LecturesGroupees::de(*this) && ecritures_groupees::conviennent(sql, params);
}

Modifiees DatabaseWorker::execute(std::string_view sql, const Params& params) {
    const std::lock_guard verrou(verrou_);
    oublier_si_schema(sql);
    if (!temoin_.empty() && profondeur_ == 0 && LecturesGroupees::change_les_reglages(sql) && !script_sql::change_le_schema(sql))
        return bloc([&] { return execute(sql, params); });
    noter_ecriture(*this, pilote(), sql);
    if (est_differee(sql, params)) {
        const auto reponse = std::make_shared<ReponseAttendue>(*this);
        differer({.sql = std::string(sql), .params = params, .reponse = reponse});
        a_ecrit_ = true;
        return Modifiees(reponse);
    }
    if (profondeur_ == 0 && !temoin_.empty() && pilote().ecrit_en_bloc() && ecritures_groupees::conviennent(sql, params)) {
        const auto reponse = std::make_shared<ReponseAttendue>(*this);
        std::vector<EcritureDifferee> seule = {{.sql = std::string(sql), .params = params, .reponse = reponse}};
        pilote().envoyer(seule, true, true, nullptr);
        return reponse->donner().entier();
    }
    Execution execution(pret(sql), sql);
    execution->executer(params);
    const auto n = execution->modifiees();
    execution.finir();
    a_ecrit_ = true;
    return n;
}

std::int64_t DatabaseWorker::execute_many(std::string_view sql, const std::vector<Params>& lignes) {
    return bloc([&] {
        noter_ecriture(*this, pilote(), sql);
        std::int64_t n = 0;
        auto reste = std::span(lignes);
        while (!est_sqlite() && reste.size() > 1) {  // servers take several rows in one statement
            const std::size_t nombre = std::min(reste.size(), est_firebird() ? EN_UNE_FOIS : 4 * EN_UNE_FOIS);
            const std::string plusieurs = inserer_plusieurs(sql, nombre, est_firebird());
            if (plusieurs.empty()) break;
            Params toutes;
            for (const Params& une : reste.first(nombre)) toutes.insert(toutes.end(), une.begin(), une.end());
            Execution execution(pret(plusieurs), plusieurs);
            execution->executer(toutes);
            execution.finir();
            n += static_cast<std::int64_t>(nombre);
            reste = reste.subspan(nombre);
        }
        a_ecrit_ = true;
        if (reste.empty()) return n;
        Execution execution(pret(sql), sql);
        for (const auto& params : reste) {
            execution->executer(params);
            n += execution->modifiees();
            execution->finir();
        }
        execution.finir();
        a_ecrit_ = true;
        return n;
    });
}

void DatabaseWorker::executescript(std::string_view texte) {
    const std::lock_guard verrou(verrou_);
    pilote().oublier();
    tables_.clear();
    a_ecrit_ = true;
    *pilote().reglages = {.en_ecriture = true};
    pret(texte).executer_script(texte);
}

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
    std::optional<Row> propre;
    for (std::size_t i = 0; i < data.size(); ++i) {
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
    const bool cle_donnee = data[pk].attendue() || !data.est_null(pk);
    if (!cle_donnee && data.contient(pk)) {
        Row sans_cle = data;
        sans_cle.retirer(pk);
        return inserer(table, sans_cle, pk, remplacer);
    }
    // Alone, it could be written and reported as failed: as a block it has its witness.
    if (!temoin_.empty() && profondeur_ == 0) return bloc([&] { return inserer(table, data, pk, remplacer); });
    const bool cle_generee = !cle_donnee && decrire(table).contains(pk);
    const auto propre = nettoyer(table, data);

    const Params& valeurs = (propre ? *propre : data).valeurs();
    const std::string sql = pilote().sql_insert(table, data, cle_generee || remplacer ? pk : "", remplacer);
    noter_ecriture(*this, pilote(), sql);
    Value cle = cle_donnee ? data[pk] : Value();
    if (!remplacer && est_differee(sql, valeurs)) {
        const auto reponse = std::make_shared<ReponseAttendue>(*this);
        differer({.sql = Pilote::insertion(table, data),
                  .params = valeurs,
                  .cle = cle_generee ? std::string(pk) : "",
                  .reponse = reponse});
        if (cle_generee) cle = Value(reponse);
    } else {
        Execution execution(pret(sql), sql);
        execution->executer(valeurs);
        if (std::vector<Value> rendues; cle_generee) cle = execution->lire(rendues) ? rendues.front() : pilote().derniere_cle();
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
    if (!est_differee(sql, data.valeurs())) {
        vider();  // no other refusal is passed over
        return sans_echec("db.noter", [&] { insert(table, data); });
    }
    noter_ecriture(*this, pilote(), sql);
    differer({.sql = sql, .params = data.valeurs(), .facultative = true});
    a_ecrit_ = true;
}

Modifiees DatabaseWorker::update(std::string_view table, const Row& data, std::string_view where, const Params& params) {
    if (data.empty()) return 0;
    const std::lock_guard verrou(verrou_);
    const auto propre = nettoyer(table, data);
    Params valeurs = (propre ? *propre : data).valeurs();
    valeurs.insert(valeurs.end(), params.begin(), params.end());
    std::string sql = "UPDATE " + std::string(table) + " SET ";
    for (std::size_t i = 0; i < data.size(); ++i) sql.append(i ? ", " : "").append(data.nom(i)).append(" = ?");
    return execute(sql.append(" WHERE ").append(where), valeurs);
}

Modifiees DatabaseWorker::delete_from(std::string_view table, std::string_view where, const Params& params) {
    return execute("DELETE FROM " + std::string(table) + " WHERE " + std::string(where), params);
}

// Transactions -------------------------------------------------------------------------------------------------

bool ErreurBase::se_recommence(int essai) const {
    constexpr int ESSAIS = 8;
    constexpr long MYSQL = 1213, ATTENTE_FIREBIRD = 335544510;  // isc_lock_timeout, which comes before it looks for a deadlock
    const auto dit = [&](long code) { return std::ranges::count(codes, code) > 0; };
    if (genre != OCCUPEE) return false;
    return dit(ATTENTE_FIREBIRD) ? essai == 1 : essai < ESSAIS && (dit(MYSQL) || dit(VERROU_FIREBIRD) || dit(CONFLIT_FIREBIRD));
}

static thread_local int blocs_du_fil = 0;
static thread_local Ensemble* ensemble_du_fil = nullptr;

Ensemble::Ensemble(DatabaseWorker& db, std::vector<std::function<void()>>& suites)
    : db_(db),
      suites_(suites),
      avant_(std::exchange(ensemble_du_fil, this)) {}

Ensemble::~Ensemble() {
    ensemble_du_fil = avant_;
}

bool Ensemble::de(const DatabaseWorker& db) {
    return ensemble_du_fil && &ensemble_du_fil->db_ == &db;
}

void Ensemble::ensuite(DatabaseWorker& db, std::function<void()> acte) {
    if (de(db))
        ensemble_du_fil->suites_.push_back(std::move(acte));
    else
        acte();
}

DatabaseWorker::Bloc::Bloc(DatabaseWorker& db) : db_(db), verrou_(db.verrou_) {
    if (db.profondeur_ == 0) {
        const bool surveille = std::exchange(db.surveille_, false);  // one that never begins leaves the next as it was
        db.commencer();
        db.surveille_ = surveille;
    } else if (!db.in_transaction()) {  // a part of a whole; the next one's mark takes the place of its own
        if (auto* memoire = LecturesGroupees::de(db)) LecturesGroupees::oublier(*memoire, {});
        db.execute("SAVEPOINT partie");
    } else {
        db.pilote();
    }
    ++db.profondeur_;
    ++blocs_du_fil;
}

DatabaseWorker::Bloc::~Bloc() {
    if (--blocs_du_fil == 0) ActeLibre::finir_bloc(!ouvert_);
    if (!ouvert_) return;
    if (--db_.profondeur_ == 0) {
        db_.cesser_de_surveiller();
        if (db_.pilote_) db_.pilote_->reglages->en_ecriture = false;
    }
    if (auto* memoire = LecturesGroupees::de(db_)) LecturesGroupees::oublier(*memoire, "ROLLBACK");
    if (db_.in_transaction()) return;
    abandonner(std::exchange(db_.en_attente_, {}));
    db_.octets_en_attente_ = 0;
    if (!db_.pilote_) return;
    db_.pilote_->a_manque = false;
    db_.pilote_->cede.clear();
    if (db_.profondeur_ > 0) try {
            db_.execute("ROLLBACK TO SAVEPOINT partie");
            return;
        } catch (const std::exception&) {
            // Then nothing of the whole may stay.
        }
    db_.pilote_->annuler();
    if (db_.profondeur_ == 0) db_.entame_ = false;
}

void DatabaseWorker::Bloc::reussir() {
    bool perdue = false;
    if (db_.profondeur_ == 2 && Ensemble::de(db_)) db_.envoyer();  // what is refused undoes this part
    if (db_.profondeur_ == 1) {
        const ActeLibre acte;
        if (db_.pilote().reglages->en_ecriture && db_.ecriture_ > 0)
            db_.execute(std::string("UPDATE ") + TEMOINS + " SET ecriture = ecriture + 1 WHERE connexion = ?", {REGLAGES});
        try {
            db_.temoigner();
        } catch (const ErreurBase&) {
            perdue = db_.a_ecrit_ && db_.pilote_->est_perdu();
            if (!perdue) throw;
        }
        db_.pilote_->reglages->en_ecriture = db_.entame_ = false;
        db_.cesser_de_surveiller();
    }
    --db_.profondeur_;
    ouvert_ = false;
    if (perdue) db_.exiger_ecriture();
}

void DatabaseWorker::commencer() {
    if (auto* memoire = LecturesGroupees::de(*this)) LecturesGroupees::oublier(*memoire, {});
    preparer_temoin();
    a_ecrit_ = false;
    if (est_sqlite()) try {  // a block holds the whole file
            transmettre(false);
        } catch (const ErreurBase&) {
            entame_ = false;  // it never began
            throw;
        }
}

void DatabaseWorker::envoyer() {
    const std::lock_guard verrou(verrou_);
    if (!en_attente_.empty()) transmettre(false, true);
}

void DatabaseWorker::vider() {
    const std::lock_guard verrou(verrou_);
    if (!en_attente_.empty()) transmettre(false);
}

/// Holds a writing back, until they are many: servers refuse messages of a few megabytes.
void DatabaseWorker::differer(EcritureDifferee ecriture) {
    constexpr std::size_t ECRITURES_MAX = 1000, OCTETS_MAX = 500'000;
    octets_en_attente_ += ecriture.sql.size();
    for (const Value& v : ecriture.params)
        if (!v.attendue()) octets_en_attente_ += v.vue().size();
    en_attente_.push_back(std::move(ecriture));
    if (en_attente_.size() >= ECRITURES_MAX || octets_en_attente_ >= OCTETS_MAX) transmettre(false);
}

/// Nobody waits for them any more: their keys outlive the block, and maybe this connection.
void DatabaseWorker::abandonner(const std::vector<EcritureDifferee>& ecritures) {
    for (const EcritureDifferee& e : ecritures)
        if (e.reponse && !e.reponse->est_connue()) e.reponse->repondre({});
}

/// What is held back goes to the server, which learns of the block if it hasn't yet, and ends it when `valider` says so. A
/// refusal ends the block, whoever meets it: only the author of a single row can do without it.
void DatabaseWorker::transmettre(bool valider, bool par_l_auteur, LectureDifferee* lecture) {
    tenir_les_surveillees();
    auto ecritures = std::exchange(en_attente_, {});
    octets_en_attente_ = 0;
    const auto envoyer = [&] {
        Pilote& pilote = this->pilote();
        try {
            pilote.envoyer(ecritures, !entame_, valider, lecture);
        } catch (const ErreurBase& e) {
            if (e.se_recommence(1)) pilote.cede = e.codes;  // whoever meets the refusal, the block can be done again
            pilote.a_manque = !(lecture && lecture->atteinte) &&
                              std::ranges::count(ecritures, false, &EcritureDifferee::facultative) > (par_l_auteur ? 1 : 0);
            entame_ = entame_ || !pilote.est_perdu();
            throw;
        }
    };
    try {
        try {
            envoyer();
        } catch (const ErreurBase&) {
            if (!peut_reprendre()) throw;
            rouvrir();  // nothing of the block was there, unless all of it was
            if (!valider || !a_temoigne()) envoyer();
        }
    } catch (...) {
        abandonner(ecritures);
        throw;
    }
    entame_ = true;
}

// On some servers a block that begins by holding rows needs no transaction to do so: it reads their versions with the rest, and
// its writings, in one journey, begin by making sure that nobody changed them. Somebody did: it is done again, and holds them as
// others do.

/// What is about to be read must be as it stands when the block writes: the versions come first.
void DatabaseWorker::surveiller() {
    if (surveillees_.empty() || !en_attente_.empty() || lit_les_versions_) return;
    lit_les_versions_ = true;
    for (Surveillance& s : surveillees_)
        if (!s.lues) s.lues = fetch_all(s.versions);
    lit_les_versions_ = false;
}

void DatabaseWorker::tenir_les_surveillees() {
    std::vector<EcritureDifferee> tenues;
    for (Surveillance& s : std::exchange(surveillees_, {})) {
        EcritureDifferee& e = tenues.emplace_back(EcritureDifferee{.sql = std::move(s.ecriture), .params = std::move(s.params)});
        if (!s.lues) continue;
        if (s.lues->size() > SURVEILLEES_MAX) {  // once more, and held
            pilote().cede = {CONFLIT_FIREBIRD};
            pilote().a_manque = entame_ = true;
            pilote();
        }
        if (s.lues->empty()) {
            tenues.pop_back();
            continue;
        }
        e.sql += " AND CASE id";
        for (const Row& ligne : *s.lues) {
            e.sql += " WHEN ? THEN ?";
            e.params.push_back(ligne.valeur(0));
            e.params.push_back(ligne.valeur(1));
        }
        e.sql.append(" END = ").append(pilote().version_de_ligne());
        e.trouvees = static_cast<int>(s.lues->size());
    }
    en_attente_.insert(en_attente_.begin(), std::make_move_iterator(tenues.begin()), std::make_move_iterator(tenues.end()));
}

void DatabaseWorker::cesser_de_surveiller() {
    surveillees_.clear();
    surveille_ = lit_les_versions_ = false;
}

// The answer to a COMMIT can be lost with its connection although the work is done. The witness, which the same transaction
// wrote, tells.

/// It is there before the block, so that who asks for it waits until the server has done with the block.
void DatabaseWorker::preparer_temoin() {
    if (temoin_.empty() || ecriture_ > 0 || decrire(TEMOINS).empty()) return;
    const ActeLibre acte;
    execute(std::string("DELETE FROM ") + TEMOINS + " WHERE ecrit_le < ?", {Date::aujourdhui().plus_jours(-30).texte()});
    execute(std::string("INSERT INTO ") + TEMOINS + " (connexion, ecriture, ecrit_le) VALUES (?, 0, " + now_expr() + ")",
            {temoin_});
    ecriture_ = 1;
}

/// Whether the server has the block that wrote this witness; it first has done with it.
bool DatabaseWorker::a_temoigne() {
    std::vector<Value> ecriture;
    for (const std::string& sql : {std::string("UPDATE ") + TEMOINS + " SET ecriture = ecriture WHERE connexion = ?",
                                   std::string("SELECT ecriture FROM ") + TEMOINS + " WHERE connexion = ?"}) {
        Execution execution(*pilote_, sql);
        execution->executer({temoin_});
        ecriture.clear();
        execution->lire(ecriture);
        execution.finir();
    }
    return !ecriture.empty() && ecriture.front() == Value(ecriture_);
}

/// Commits, with the witness of what the block wrote.
void DatabaseWorker::temoigner() {
    if (!entame_ && !a_ecrit_) return en_attente_.clear();  // it only read, whatever it meant to hold
    const bool temoin = a_ecrit_ && ecriture_ > 0;
    if (temoin) ++ecriture_;
    // The answer to a commit can be lost: the keys that somebody waits for come before it.
    if (!en_attente_.empty() && ((!entame_ && !temoin) || std::ranges::count(ecritures_groupees::regardees(en_attente_), true)))
        transmettre(false);
    if (!temoin) return transmettre(true);
    const auto ecrits = std::make_shared<ReponseAttendue>(*this);
    tenir_les_surveillees();
    // Who asks for it waits until the server has done with the block: it is held from the start, and written last, once nothing
    // can give way any more.
    if (!entame_)
        en_attente_.insert(
            en_attente_.begin(),
            {.sql = std::string("UPDATE ") + TEMOINS + " SET ecriture = ecriture WHERE connexion = ?", .params = {temoin_}});
    en_attente_.push_back(
        {.sql = std::string("UPDATE ") + TEMOINS + " SET ecriture = ?, ecrit_le = " + now_expr() + " WHERE connexion = ?",
         .params = {ecriture_, temoin_},
         .reponse = ecrits});
    transmettre(true);
    if (ecrits->donner() == Value(0)) ecriture_ = 0;  // somebody emptied the table: the next block begins anew
}

/// Returns when the server has the block whose answer was lost.
void DatabaseWorker::exiger_ecriture() {
    using Horloge = std::chrono::steady_clock;
    for (const auto fin = Horloge::now() + DELAI_REPONSE; ecriture_ > 0 && Horloge::now() < fin;) {
        bool ecrite = false;
        try {
            const ActeLibre acte;
            prochain_essai_ = {};
            rouvrir();
            ecrite = a_temoigne();
        } catch (const std::exception&) {
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            continue;
        }
        if (ecrite) return;
        throw ErreurBase(ErreurBase::CONNEXION, tr("La connexion à la base de données est perdue : rien n'est enregistré."));
    }
    throw ErreurBase(ErreurBase::INCERTAINE,
                     tr("La connexion au serveur s'est perdue pendant l'enregistrement, et il ne répond plus : le travail est "
                        "peut-être enregistré.\n\nQuand le serveur répondra de nouveau, regardez d'abord s'il est là, pour ne "
                        "pas le faire deux fois."));
}

void DatabaseWorker::tenir(std::string_view table, std::string_view colonne, std::string_view where, const Params& params) {
    affirmer(in_transaction(), "Rows are held inside a block alone");
    if (est_sqlite()) return;
    auto* memoire = LecturesGroupees::de(*this);
    if (memoire && LecturesGroupees::tient(*memoire, table, where, params)) return;
    std::string sql = "UPDATE ";
    sql.append(table).append(" SET ").append(colonne).append(" = ").append(colonne).append(" WHERE ");
    const char* version = surveille_ && memoire && !entame_ && en_attente_.empty() ? pilote().version_de_ligne() : nullptr;
    if (version && ecritures_groupees::s_ecrivent(where, params)) {
        const std::string lignes = " FROM " + std::string(table) + " WHERE " + std::string(where);
        surveillees_.push_back(
            {.ecriture = sql.append("(").append(where).append(")"),
             .versions = {avec_page(std::string("SELECT id, ") + version + lignes, {SURVEILLEES_MAX + 1, {}}), params},
             .params = params});
    } else if (est_differee(sql.append(where), params)) {
        differer({.sql = sql, .params = params});
    } else {
        Execution execution(pret(sql), sql);
        execution->executer(params);
        execution.finir();
    }
    if (memoire) LecturesGroupees::tenir(*memoire, table, where, params);
}

bool DatabaseWorker::in_transaction() const {
    const std::lock_guard verrou(verrou_);
    return profondeur_ > (Ensemble::de(*this) ? 1 : 0);
}

void DatabaseWorker::exiger_bloc() {
    const std::lock_guard verrou(verrou_);
    if (entame_) pilote();
}

bool DatabaseWorker::dans_un_bloc() {
    return blocs_du_fil > 0;
}

// What exists --------------------------------------------------------------------------------------------------

bool DatabaseWorker::table_exists(std::string_view table) {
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
    return decrire(table).contains(minuscules(colonne));
}

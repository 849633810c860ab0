// The blocks of a `DatabaseWorker`: what is written together, whether a server has it when its answer was lost, and the rows that
// are held meanwhile.

#include "base/dates.h"
#include "db/acte_libre.h"
#include "db/database_worker.h"
#include "db/ecritures_groupees.h"
#include "db/ensemble.h"
#include "db/execution.h"
#include "db/lectures_groupees.h"
#include "db/pilote.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <thread>
#include <utility>

namespace {

/// How long a lost answer to COMMIT is asked for again.
constexpr std::chrono::seconds DELAI_REPONSE{6};
constexpr std::int64_t SURVEILLEES_MAX = 200;  // rows that a block holds by their versions
constexpr const char* TEMOINS = "temoins_ecriture";
constexpr const char* REGLAGES = "reglages";                               // the row that counts their changes
constexpr long VERROU_FIREBIRD = 335544336, CONFLIT_FIREBIRD = 335544451;  // isc_deadlock, isc_update_conflict

}  // namespace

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

/// On SQLite marks of one name pile up, and each writing takes longer by all that was written since the first.
static void oublier_la_marque(DatabaseWorker& db) {
    if (db.est_sqlite()) db.execute("RELEASE SAVEPOINT partie");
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
            oublier_la_marque(db_);
            return;
        } catch (const std::exception&) {
            // Then nothing of the whole may stay.
        }
    db_.pilote_->annuler();
    if (db_.profondeur_ == 0) db_.entame_ = false;
}

void DatabaseWorker::Bloc::reussir() {
    bool perdue = false;
    if (db_.profondeur_ == 2 && Ensemble::de(db_)) {
        db_.envoyer();  // what is refused undoes this part
        oublier_la_marque(db_);
    }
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
    prises_ = {};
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
            attente_serveur::pendant(pilote.a_distance, [&] { pilote.envoyer(ecritures, !entame_, valider, lecture); });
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
        execution.executer({temoin_});
        ecriture.clear();
        execution.lire(ecriture);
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
    attente_serveur::pendant(true, [this] { retrouver_l_ecriture(); });
}

void DatabaseWorker::retrouver_l_ecriture() {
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
    prises_.prendre(table);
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
        execution.executer(params);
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

#include "db/lecteurs.h"

#include "db/interruption.h"
#include "db/query_builder.h"
#include "utils/fils.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdlib>
#include <deque>
#include <set>
#ifdef __GLIBC__
#include <malloc.h>
#endif

namespace {

/// One that counts millions of rows holds up no other; a server has many stations.
constexpr std::size_t LECTEURS = 3;
/// What is asked within such a time belongs to one window. A disk that has just begun to turn keeps all readers busy with the
/// first one for half a minute: the next has readers of its own.
constexpr std::chrono::milliseconds ENSEMBLE{200};
constexpr std::chrono::seconds PAUSE{2}, OISIVETE{60}, OISIVETE_FICHIER{5};  // a file opens again in a few milliseconds

/// What the program has freed goes back to the system.
void rendre_memoire() {
#ifdef __GLIBC__
    malloc_trim(0);
#endif
}

struct Question {
    Moteur moteur;
    Row params;
    std::stop_token arret;
    std::function<void(DatabaseWorker&)> lire;
    std::function<void(std::exception_ptr)> finir;
    std::uint64_t fenetre = 0;  // the later it asked, the higher
};

/// Whose questions the calling reader answers; 0 on other threads.
thread_local std::uint64_t fenetre_du_fil = 0;
/// When it began with that question.
thread_local std::chrono::steady_clock::time_point debut_du_fil;
/// The latest one that is being answered.
std::atomic<std::uint64_t> fenetre_servie = 0;
/// Until when long readings wait for a sweep: from a network drive it may take minutes.
std::atomic<std::chrono::steady_clock::time_point> fin_du_balayage{};
constexpr std::chrono::milliseconds COURTE{200}, BALAYAGE{8000};
/// Until when the sweep waits in its turn, for the latest window: its rows are what one looks at.
std::atomic<std::chrono::steady_clock::time_point> fin_de_la_priorite{};
constexpr std::chrono::milliseconds PRIORITE{1500};

class Equipe {
public:
    ~Equipe() { quitter(); }

    void demander(Question question) {
        const std::lock_guard tenu(verrou_);
        std::erase_if(questions_, [](const Question& q) { return q.arret.stop_requested(); });
        question.fenetre = fenetre_du_fil;
        if (!question.fenetre) {
            const auto quand = std::chrono::steady_clock::now();
            fenetres_ += std::exchange(derniere_, quand) + ENSEMBLE < quand;
            question.fenetre = fenetres_;
        }
        questions_.push_back(std::move(question));
        const bool de_plus = fils_.size() >= LECTEURS && fils_.size() < 2 * LECTEURS && est_presse();
        if (de_plus || (libres_ < questions_.size() && fils_.size() < LECTEURS))
            fils_.push_back(lancer_fil("lecteur-" + std::to_string(fils_.size()),
                                       [this, de_plus](const std::stop_token& fin) { travailler(fin, de_plus); }));
        arrivee_.notify_all();
    }

    void ouvrir_fenetre() {
        const std::lock_guard tenu(verrou_);
        derniere_ = {};
        ouverte_ = fenetres_ + 1;
    }

    void quitter() {
        std::vector<std::jthread> partants;
        {
            const std::lock_guard tenu(verrou_);
            questions_.clear();
            partants.swap(fils_);
        }
        for (auto& fil : partants) fil.request_stop();
    }

private:
    /// What was asked last comes first.
    std::deque<Question>::iterator prochaine() { return std::ranges::max_element(questions_, {}, &Question::fenetre); }
    /// Whether it waits for readers that are all at work, for a window that asked before.
    bool est_presse() { return !questions_.empty() && servies_.size() == LECTEURS && prochaine()->fenetre > *servies_.begin(); }

    /// `de_plus`: for what is pressing alone.
    void travailler(const std::stop_token& fin, bool de_plus) {
        std::unique_ptr<DatabaseWorker> db;
        bool allege = true;
        while (!fin.stop_requested()) {
            std::unique_lock tenu(verrou_);
            libres_ += !de_plus;
            const auto demande = [&] { return de_plus ? est_presse() : !questions_.empty(); };
            const auto patience = !allege ? PAUSE : db && db->est_sqlite() ? OISIVETE_FICHIER : OISIVETE;
            const bool venue = db ? arrivee_.wait_for(tenu, fin, patience, demande) : arrivee_.wait(tenu, fin, demande);
            libres_ -= !de_plus;
            if (!venue || fin.stop_requested()) {
                tenu.unlock();
                if (allege || fin.stop_requested())
                    db.reset();
                else
                    lecteurs::alleger(*db);
                if (allege && !fin.stop_requested()) rendre_memoire();
                allege = true;
                continue;
            }
            allege = false;
            const auto choisie = prochaine();
            const Question question = std::move(*choisie);
            questions_.erase(choisie);
            fenetre_du_fil = question.fenetre;
            debut_du_fil = std::chrono::steady_clock::now();
            if (question.fenetre == ouverte_ && prioritaire_ != ouverte_) {
                prioritaire_ = question.fenetre;
                fin_de_la_priorite = debut_du_fil + PRIORITE;
            }
            if (!de_plus) servies_.insert(question.fenetre);
            en_cours_.insert(question.fenetre);
            fenetre_servie = *en_cours_.rbegin();
            if (est_presse()) arrivee_.notify_all();
            tenu.unlock();
            if (!question.arret.stop_requested()) repondre(db, question, fin);
            tenu.lock();
            if (!de_plus) servies_.erase(servies_.find(question.fenetre));
            en_cours_.erase(en_cours_.find(question.fenetre));
            if (!en_cours_.contains(prioritaire_) &&
                std::ranges::find(questions_, prioritaire_, &Question::fenetre) == questions_.end())
                fin_de_la_priorite = std::chrono::steady_clock::time_point();
            fenetre_servie = en_cours_.empty() ? 0 : *en_cours_.rbegin();
        }
    }

    static void repondre(std::unique_ptr<DatabaseWorker>& db, const Question& question, const std::stop_token& fin) {
        std::exception_ptr echec;
        try {
            if (!db || db->moteur() != question.moteur || db->conn_params() != question.params) {
                db.reset();
                db = std::make_unique<DatabaseWorker>(question.moteur, question.params);
            }
            std::stop_source arret;
            const auto arreter = [&] { arret.request_stop(); };
            const std::stop_callback abandon(question.arret, arreter), depart(fin, arreter);
            const Interruption interruption(arret.get_token());
            question.lire(*db);
        } catch (...) {
            echec = std::current_exception();
        }
        question.finir(echec);
    }

    std::mutex verrou_;
    std::condition_variable_any arrivee_;
    std::deque<Question> questions_;
    std::multiset<std::uint64_t> servies_, en_cours_;  // by the usual readers, by all
    std::uint64_t fenetres_ = 1, ouverte_ = 0;         // the latest, and the latest that a user has opened
    std::uint64_t prioritaire_ = 0;                    // the latest of these that was answered
    std::chrono::steady_clock::time_point derniere_;
    std::size_t libres_ = 0;
    std::vector<std::jthread> fils_;
};

Equipe& equipe() {
    static Equipe unique;
    return unique;
}

}  // namespace

namespace lecteurs {

/// What the client of an engine keeps for the whole program was made by the connection that is asked about, maybe long after the
/// first readers. It goes in reverse order when the program ends: readers that still hold a connection have to leave before it.
static void partir_avant(Moteur moteur) {
    static std::once_flag notes[3];
    std::call_once(notes[static_cast<std::size_t>(moteur)], [] { std::atexit(quitter); });
}

void demander(const DatabaseWorker& db, std::stop_token arret, std::function<void(DatabaseWorker&)> lire,
              std::function<void(std::exception_ptr)> finir) {
    partir_avant(db.moteur());
    // Short: whoever leaves the base waits for the end of an attempt.
    equipe().demander(
        {db.moteur(), Row(db.conn_params()).mettre("connect_timeout", 5), std::move(arret), std::move(lire), std::move(finir)});
}

void ouvrir_fenetre() {
    equipe().ouvrir_fenetre();
}

void laisser_passer() {
    if (!fenetre_du_fil) return;
    const auto d_autres_d_abord = [] {
        if (fenetre_du_fil < fenetre_servie) return true;
        const auto fin = fin_du_balayage.load();
        if (fin == std::chrono::steady_clock::time_point()) return false;
        const auto maintenant = std::chrono::steady_clock::now();
        return maintenant < fin && maintenant - debut_du_fil > COURTE && maintenant > fin_de_la_priorite.load();
    };
    while (d_autres_d_abord() && !Interruption::du_fil().stop_requested())
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
}

Balayage::Balayage() {
    fin_du_balayage = std::chrono::steady_clock::now() + BALAYAGE;
}
Balayage::~Balayage() {
    fin_du_balayage = std::chrono::steady_clock::time_point();
}
void Balayage::laisser_passer(const std::stop_token& arret) const {
    while (!arret.stop_requested() && std::chrono::steady_clock::now() < fin_de_la_priorite.load())
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
}

void repartir(DatabaseWorker& db, const std::vector<std::function<void(DatabaseWorker&)>>& parts) {
    struct Partage {
        std::mutex verrou;
        std::condition_variable finie;
        std::size_t restantes, en_cours = 0;
        std::exception_ptr echec;
    };
    // A reader may come when all is over, and finds nothing left.
    const auto partage = std::make_shared<Partage>();
    partage->restantes = parts.size();
    const auto lire = [partage, &parts](DatabaseWorker& autre) {
        std::unique_lock tenu(partage->verrou);
        while (partage->restantes) {
            const auto& part = parts[--partage->restantes];
            ++partage->en_cours;
            tenu.unlock();
            std::exception_ptr echec;
            try {
                part(autre);
            } catch (...) {
                echec = std::current_exception();
            }
            tenu.lock();
            --partage->en_cours;
            if (echec && !partage->echec) partage->echec = echec;
            if (echec) partage->restantes = 0;
            partage->finie.notify_all();
        }
    };
    std::stop_source arret;
    const std::stop_callback abandon(Interruption::du_fil(), [&] { arret.request_stop(); });
    if (peuvent_lire(db) && !db.in_transaction()) try {
            for (std::size_t i = 1; i < parts.size(); ++i)
                demander(db, arret.get_token(), lire, [](const std::exception_ptr&) {});
        } catch (const std::system_error&) {
            // No thread can be had.
        }
    lire(db);
    std::unique_lock tenu(partage->verrou);
    if (partage->echec) arret.request_stop();
    partage->finie.wait(tenu, [&] { return !partage->en_cours; });
    if (partage->echec) std::rethrow_exception(partage->echec);
}

std::string Tranche::condition(std::string_view colonne, Params& valeurs) const {
    std::string sql;
    for (const auto& [borne, signe] : {std::pair(&de, " >= ?"), {&avant, " < ?"}}) {
        if (borne->est_null()) continue;
        sql.append(" AND ").append(colonne).append(signe);
        valeurs.push_back(*borne);
    }
    return sql;
}

std::vector<Tranche> trancher(DatabaseWorker& db, std::string_view table, std::string_view colonne, int parts) {
    constexpr int PETITE = 1000;
    std::vector<Tranche> tranches(1);
    if (!db.est_sqlite()) return tranches;
    const std::int64_t nombre = db.table(table).count();
    for (int i = 1; i < parts && nombre > PETITE; ++i) {
        const std::string nom(colonne);
        const auto borne =
            db.fetch_all("SELECT " + nom + " FROM " + std::string(table) + " ORDER BY " + nom, {}, {1, nombre * i / parts});
        if (borne.empty()) break;
        tranches.back().avant = borne.front().valeur(0);
        tranches.push_back({.de = borne.front().valeur(0)});
    }
    return tranches;
}

void alleger(DatabaseWorker& db) {
    if (db.est_sqlite()) db.fetch_all("PRAGMA shrink_memory");
    rendre_memoire();
}

bool peuvent_lire(const DatabaseWorker& db) {
    return !db.est_sqlite() || db.conn_params().texte("database", ":memory:") != ":memory:";
}

void quitter() {
    equipe().quitter();
}

}  // namespace lecteurs

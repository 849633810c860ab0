#pragma once
// Bases for tests, on every engine that this machine offers: SQLite always, the servers when `outils/serveurs`
// started them.
//
//     class Depots : public SurChaqueMoteur {};
//     SUR_CHAQUE_MOTEUR(Depots);
//     TEST_P(Depots, …) { db.insert("depots", …); }

#include "aide/dossier.h"
#include "base/fichiers.h"
#include "base/ini.h"
#include "db/acte_libre.h"
#include "db/database_worker.h"
#include "db/lecture_entiere.h"
#include "migrations/schema.h"

#include <gtest/gtest.h>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <random>

/// A base in the hands of a test: what it does there itself is no act of a user.
class BaseEcrite : public DatabaseWorker {
public:
    using DatabaseWorker::DatabaseWorker;

    /// A test reads whole tables, which no screen does.
    std::vector<Row> fetch_all(std::string_view sql, const Params& params = {}, const Page& page = {}) {
        const lecture_entiere::Permise permise;
        return DatabaseWorker::fetch_all(sql, params, page);
    }
    Modifiees execute(std::string_view sql, const Params& params = {}) {
        const ActeLibre acte;
        return DatabaseWorker::execute(sql, params);
    }
    Value insert(std::string_view table, const Row& data, std::string_view pk = "id") {
        const ActeLibre acte;
        return DatabaseWorker::insert(table, data, pk);
    }
    Modifiees update(std::string_view table, const Row& data, std::string_view where, const Params& params = {}) {
        const ActeLibre acte;
        return DatabaseWorker::update(table, data, where, params);
    }
    Modifiees delete_from(std::string_view table, std::string_view where, const Params& params = {}) {
        return execute("DELETE FROM " + std::string(table) + " WHERE " + std::string(where), params);
    }
    /// What services do in the block of somebody else.
    template <typename Fonction>
    auto bloc(Fonction&& fonction) -> decltype(fonction()) {
        const ActeLibre acte;
        return DatabaseWorker::bloc(fonction);
    }
};

/// A new base, gone with the object: empty, or a company with its first rows.
class BaseDeTest {
public:
    enum Contenu { VIDE, SOCIETE };

    explicit BaseDeTest(Moteur moteur = Moteur::SQLITE, Contenu contenu = VIDE) : moteur_(moteur), params_(nouvelle()) {
        if (contenu == SOCIETE)
            moteur == Moteur::MYSQL ? reprendre_societe() : copier_societe();
        else
            DatabaseWorker::creer_base(moteur_, params_);
        if (!db_) db_ = ouvrir();
        if (db_->est_sqlite()) db_->execute("PRAGMA synchronous = OFF");  // no test outlives a power cut
    }
    ~BaseDeTest() {
        db_.reset();
        if (moteur_ == Moteur::MYSQL && !partagee_) {
            try {
                DatabaseWorker::supprimer_base(moteur_, params_);
            } catch (const std::exception& e) {
                // A server too busy to drop it takes it away with its own folder.
                std::cerr << params_.texte("database") << " reste au serveur : " << e.what() << std::endl;
            }
        }
        if (moteur_ == Moteur::FIREBIRD) std::filesystem::remove(fichier());
    }

    BaseEcrite& operator*() const { return *db_; }
    BaseEcrite* operator->() const { return db_.get(); }
    /// A second connection, as another station would have.
    std::unique_ptr<BaseEcrite> ouvrir() const { return std::make_unique<BaseEcrite>(moteur_, params_); }
    const Row& params() const { return params_; }
    const DossierDeTest& dossier() const { return dossier_; }

    /// How to reach a server: `host`, `port`, `user` …; empty when it does not run.
    static Row serveur(Moteur moteur) {
        Row params;
#ifdef _WIN32
        if (moteur == Moteur::FIREBIRD) return params;  // its client comes with a kit that is not kept here
#endif
        const char* fichier = std::getenv("VERNALIS_SERVEURS");
        const FichierIni ini = fichier ? FichierIni::lire(fichier) : FichierIni();
        for (const char* cle : {"host", "port", "user", "password", "dossier", "racine"})
            if (const auto valeur = ini.valeur(nom_moteur(moteur), cle)) params.mettre(cle, *valeur);
        return params;
    }

private:
    Row nouvelle() const {
        if (moteur_ == Moteur::SQLITE) return {{"database", (dossier_ / "base.db").string()}};
        Row params = serveur(moteur_);
        const std::string nom = "t" + std::to_string(std::random_device{}());
        return params.mettre("database", moteur_ == Moteur::MYSQL ? nom : params.texte("dossier") + "/" + nom + ".fdb");
    }
    std::filesystem::path fichier() const { return params_.texte("racine") + params_.texte("database"); }

    /// The schema takes seconds on a server: the first company of a program is the model of the others.
    void copier_societe() {
        static std::map<Moteur, std::string> modeles;
        std::string& modele = modeles[moteur_];
        if (modele.empty()) {
            DatabaseWorker::creer_base(moteur_, params_);
            appliquer_schema(*ouvrir());
            modele = fichiers::lire(fichier()).value();
        } else {
            std::ofstream(fichier(), std::ios::binary) << modele;
        }
    }

    /// MySQL has no file to copy: one company serves the whole program, its tables put back as they were.
    void reprendre_societe() {
        static Row societe;
        static std::map<std::string, std::pair<std::string, std::vector<Row>>> depart;  // state and rows of each table
        partagee_ = true;
        if (societe.empty()) {
            DatabaseWorker::creer_base(moteur_, societe = params_);
            appliquer_schema(*ouvrir());
        }
        params_ = societe;
        db_ = ouvrir();
        std::string tables;
        std::map<std::string, std::string> etats;
        for (const auto& t : db_->fetch_all("SELECT table_name AS nom, auto_increment AS suivant FROM information_schema.tables"
                                            " WHERE table_schema = DATABASE() AND table_type = 'BASE TABLE'")) {
            tables += (tables.empty() ? "" : ", ") + t.texte("nom");
            etats[t.texte("nom")] = t.texte("suivant");
        }
        for (const auto& t : db_->fetch_all("CHECKSUM TABLE " + tables))
            etats[t.texte("table").substr(params_.texte("database").size() + 1)] += " " + t.texte("checksum");
        db_->execute("SET foreign_key_checks = 0");
        for (const auto& [table, etat] : etats) {
            const auto connue = depart.find(table);
            if (connue == depart.end()) {
                depart[table] = {etat, db_->fetch_all("SELECT * FROM " + table)};
            } else if (connue->second.first != etat) {
                db_->execute("TRUNCATE TABLE " + table);
                for (const Row& ligne : connue->second.second) db_->insert(table, ligne);
            }
        }
        db_->execute("SET foreign_key_checks = 1");
    }

    DossierDeTest dossier_;
    Moteur moteur_;
    Row params_;
    std::unique_ptr<BaseEcrite> db_;
    bool partagee_ = false;
};

inline std::vector<Moteur> moteurs_presents() {
    std::vector<Moteur> presents = {Moteur::SQLITE};
    for (const Moteur moteur : {Moteur::FIREBIRD, Moteur::MYSQL})
        if (!BaseDeTest::serveur(moteur).empty()) presents.push_back(moteur);
    return presents;
}

class SurChaqueMoteur : public testing::TestWithParam<Moteur> {
protected:
    explicit SurChaqueMoteur(BaseDeTest::Contenu contenu = BaseDeTest::VIDE) : base(GetParam(), contenu) {}

    BaseDeTest base;
    BaseEcrite& db = *base;
};

#define SUR_CHAQUE_MOTEUR(Classe)                                                    \
    INSTANTIATE_TEST_SUITE_P(Moteurs, Classe, testing::ValuesIn(moteurs_presents()), \
                             [](const auto& cas) { return std::string(nom_moteur(cas.param)); })
/// For rules whose SQL has nothing particular.
#define SUR_SQLITE(Classe)                                                     \
    INSTANTIATE_TEST_SUITE_P(Moteurs, Classe, testing::Values(Moteur::SQLITE), \
                             [](const auto& cas) { return std::string(nom_moteur(cas.param)); })

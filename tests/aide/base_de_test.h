#pragma once
// Bases for tests, on every engine that this machine offers: SQLite always, the servers when `outils/serveurs`
// started them.
//
//     class Depots : public SurChaqueMoteur {};
//     SUR_CHAQUE_MOTEUR(Depots);
//     TEST_P(Depots, …) { db.insert("depots", …); }

#include "aide/dossier.h"
#include "base/ini.h"
#include "db/database_worker.h"

#include <gtest/gtest.h>
#include <cstdlib>
#include <random>

/// A new, empty base, gone with the object.
class BaseDeTest {
public:
    explicit BaseDeTest(Moteur moteur = Moteur::SQLITE) : moteur_(moteur), params_(nouvelle()) {
        DatabaseWorker::creer_base(moteur_, params_);
        db_ = ouvrir();
    }
    ~BaseDeTest() {
        if (moteur_ == Moteur::MYSQL) ouvrir()->execute("DROP DATABASE " + params_.texte("database"));
        db_.reset();
        if (moteur_ == Moteur::FIREBIRD) std::filesystem::remove(params_.texte("racine") + params_.texte("database"));
    }

    DatabaseWorker& operator*() const { return *db_; }
    DatabaseWorker* operator->() const { return db_.get(); }
    /// A second connection, as another station would have.
    std::unique_ptr<DatabaseWorker> ouvrir() const { return std::make_unique<DatabaseWorker>(moteur_, params_); }
    const Row& params() const { return params_; }
    const DossierDeTest& dossier() const { return dossier_; }

    /// How to reach a server: `host`, `port`, `user` …; empty when it does not run.
    static Row serveur(Moteur moteur) {
        Row params;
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

    DossierDeTest dossier_;
    Moteur moteur_;
    Row params_;
    std::unique_ptr<DatabaseWorker> db_;
};

inline std::vector<Moteur> moteurs_presents() {
    std::vector<Moteur> presents = {Moteur::SQLITE};
    for (const Moteur moteur : {Moteur::FIREBIRD, Moteur::MYSQL})
        if (!BaseDeTest::serveur(moteur).empty()) presents.push_back(moteur);
    return presents;
}

class SurChaqueMoteur : public testing::TestWithParam<Moteur> {
protected:
    BaseDeTest base{GetParam()};
    DatabaseWorker& db = *base;
};

#define SUR_CHAQUE_MOTEUR(Classe)                                                    \
    INSTANTIATE_TEST_SUITE_P(Moteurs, Classe, testing::ValuesIn(moteurs_presents()), \
                             [](const auto& cas) { return std::string(nom_moteur(cas.param)); })
/// For rules whose SQL has nothing particular: the schema of a company takes seconds on a server.
#define SUR_SQLITE(Classe)                                                     \
    INSTANTIATE_TEST_SUITE_P(Moteurs, Classe, testing::Values(Moteur::SQLITE), \
                             [](const auto& cas) { return std::string(nom_moteur(cas.param)); })

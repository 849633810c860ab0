#pragma once
// Bases for tests, on every engine that this machine offers.
//
//     class Depots : public SurChaqueMoteur {};
//     SUR_CHAQUE_MOTEUR(Depots);
//     TEST_P(Depots, …) { db.insert("depots", …); }

#include "aide/dossier.h"
#include "db/database_worker.h"

#include <gtest/gtest.h>

/// A new, empty base, gone with the object.
class BaseDeTest {
public:
    explicit BaseDeTest(Moteur moteur = Moteur::SQLITE)
        : moteur_(moteur),
          params_{{"database", (dossier_ / "base.db").string()}},
          db_(ouvrir()) {}

    DatabaseWorker& operator*() const { return *db_; }
    DatabaseWorker* operator->() const { return db_.get(); }
    /// A second connection, as another station would have.
    std::unique_ptr<DatabaseWorker> ouvrir() const { return std::make_unique<DatabaseWorker>(moteur_, params_); }
    const Row& params() const { return params_; }
    const DossierDeTest& dossier() const { return dossier_; }

private:
    DossierDeTest dossier_;
    Moteur moteur_;
    Row params_;
    std::unique_ptr<DatabaseWorker> db_;
};

inline std::vector<Moteur> moteurs_presents() {
    return {Moteur::SQLITE};
}

class SurChaqueMoteur : public testing::TestWithParam<Moteur> {
protected:
    BaseDeTest base{GetParam()};
    DatabaseWorker& db = *base;
};

#define SUR_CHAQUE_MOTEUR(Classe)                                                    \
    INSTANTIATE_TEST_SUITE_P(Moteurs, Classe, testing::ValuesIn(moteurs_presents()), \
                             [](const auto& cas) { return std::string(nom_moteur(cas.param)); })

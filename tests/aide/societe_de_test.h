#pragma once
// A new company on every engine: the whole schema with its first rows.

#include "aide/base_de_test.h"
#include "db/base_model.h"

class SocieteDeTest : public SurChaqueMoteur {
protected:
    SocieteDeTest() : SurChaqueMoteur(BaseDeTest::SOCIETE) {}

    /// Saves a record that must be accepted.
    BaseModel creer(const ModelDef& def, const Row& valeurs) {
        const ActeLibre acte;
        BaseModel fiche(db, def, valeurs);
        EXPECT_TRUE(fiche.save()) << def.table << " : " << en_texte(fiche.errors());
        return fiche;
    }
    /// Why a record is refused, "column : message"; empty when it is accepted.
    std::string refus(const ModelDef& def, const Row& valeurs) {
        BaseModel fiche(db, def, valeurs);
        return fiche.validate() ? "" : en_texte(fiche.errors());
    }
    /// One column of the rows that a search finds.
    std::vector<std::string> trouver(const ModelDef& def, const modeles::Recherche& recherche,
                                     std::string_view colonne = "code") {
        std::vector<std::string> valeurs;
        for (const auto& row : modeles::search(db, def, recherche)) valeurs.push_back(row.texte(colonne));
        return valeurs;
    }
};

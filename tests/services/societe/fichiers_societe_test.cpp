// What a company keeps beside its base.

#include "services/societe/fichiers_societe.h"
#include "aide/base_de_test.h"
#include "aide/dossier.h"
#include "base/fichiers.h"
#include "modules/societe_model.h"
#include "services/parametres/reglages_service.h"

TEST(FichiersSociete, le_logo_choisi_sur_un_poste_s_imprime_sur_tous) {
    const DossierDeTest dossier;
    BaseDeTest db{Moteur::SQLITE, BaseDeTest::SOCIETE};
    const auto choisi = dossier / "bureau" / "mon logo.png";
    fichiers::ecrire(choisi, "image");
    auto societe = societe_model::parametres(*db);
    std::vector<reglages_service::Ecriture> ecritures = {
        {&societe, {{"raison_sociale", "Chez Awa"}, {"logo_chemin", fichiers::en_texte(choisi)}}}};
    ASSERT_TRUE(reglages_service::ecrire(*db, ecritures));
    // While the chosen file is still on disk, its own path comes back unchanged.
    EXPECT_EQ(fichiers_societe::logo(*db, fichiers::en_texte(choisi)), choisi);

    std::filesystem::remove(choisi);  // as on another station
    // Neither path can be read here: the first file was just removed and the second is a Windows
    // path this test never creates. Both must still give the bytes "image", so the content has to
    // be kept when the settings are written, not fetched again from the path.
    for (const std::string& chemin : {fichiers::en_texte(choisi), std::string(R"(C:\Users\Awa\mon logo.png)")})
        EXPECT_EQ(fichiers::lire(fichiers_societe::logo(*db, chemin)), "image") << chemin;
}

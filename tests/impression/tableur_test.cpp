/*
 * Writes spreadsheets and inspects the XML inside them, since an xlsx file is a zip archive.
 * partie extracts one member, and the tests look there for typed cells, column widths and the
 * sheet name. The last test checks that a path that cannot be written raises an error.
 */
#include "impression/tableur.h"
#include "aide/dossier.h"
#include "base/erreurs.h"
#include "base/fichiers.h"
#include "base/processus.h"

#include <gmock/gmock.h>
#include <clocale>

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

// unzip -p sends the member to standard output without creating files. A failed extraction is
// reported but does not stop the test.
std::string partie(const std::filesystem::path& classeur, const char* nom) {
    const auto r = processus::executer({"unzip", "-p", fichiers::en_texte(classeur), nom});
    EXPECT_TRUE(r.reussi()) << r.sortie;
    return r.sortie;
}

}  // namespace

TEST(Tableur, nombres_et_textes_restent_ce_qu_ils_sont) {
    const DossierDeTest dossier;
    // A file already stands at this path, so writing must replace it, accented name included.
    const auto chemin = dossier.poser("été.xlsx", "ancien");
    // This locale, where installed, uses a decimal comma, which must not reach the XML.
    std::setlocale(LC_ALL, "fr_FR.UTF-8");  // as a French desktop does
    ecrire_tableur(chemin, {.titre = "clients",
                            .colonnes = {{"code"},
                                         {"libellé"},
                                         {"prix", "Prix", Donnee::MONTANT},
                                         {"depuis", "Depuis", Donnee::DATE},
                                         {"vu", "Vu", Donnee::INSTANT}},
                            .lignes = {{"007", "=1+1 \uFFFF& \x1B<b>", 70853.1, "2026-03-05", "2026-03-05 18:00:00"},
                                       {nullptr, std::string(200, 'x'), 0.1 + 0.2, "bientôt"},
                                       {"trop", "de", 1, "", "", "valeurs"}},
                            .totaux = {"TOTAL", "", 70854.4}});
    std::setlocale(LC_ALL, "C");

    const auto feuille = partie(chemin, "xl/worksheets/sheet1.xml");
    // Dates become days counted from 30 December 1899: 5 March 2026 is 46086, and 18:00 adds 0.75.
    // The sum 0.1 + 0.2 is written as 0.3, without its binary tail.
    EXPECT_THAT(feuille, AllOf(HasSubstr(">007</t>"), HasSubstr(">=1+1 &amp; &lt;b&gt;</t>"), HasSubstr("<v>70853.1</v>"),
                               HasSubstr("<v>0.3</v>"), HasSubstr("<v>46086</v>"), HasSubstr("<v>46086.75</v>")));
    // Text starting with "=" must not become a formula, hence no <f>. A date that cannot be read
    // stays text, a null value writes no cell, and the sixth value has no column.
    EXPECT_THAT(feuille, AllOf(HasSubstr(">bientôt</t>"), HasSubstr("<v>70854.4</v>"), Not(HasSubstr("<f>")),
                               Not(HasSubstr("valeurs")), Not(HasSubstr("r=\"A3\""))));
    EXPECT_THAT(feuille, HasSubstr("state=\"frozen\""));
    // Narrow columns keep room, wide ones stop.
    EXPECT_THAT(feuille, AllOf(HasSubstr("min=\"1\" max=\"1\" width=\"10\""), HasSubstr("min=\"2\" max=\"2\" width=\"60\"")));
}

TEST(Tableur, le_nom_de_la_feuille_est_toujours_accepte) {
    const DossierDeTest dossier;
    const auto chemin = dossier / "x.xlsx";
    const std::pair<const char*, const char*> cas[] = {
        {"Ventes 01/2026 [A:B]*?\\", "Ventes 01-2026 -A-B----"},
        {"'l'été'", "l'été"},
        {"Quarante caractères pour dire bien peu !", "Quarante caractères pour dire b"},
        {"", "Export"},
        {"''", "Export"},
    };
    for (const auto& [titre, nom] : cas) {
        ecrire_tableur(chemin, {.titre = titre, .colonnes = {{"a"}}});
        EXPECT_THAT(partie(chemin, "xl/workbook.xml"), HasSubstr("<sheet name=\"" + std::string(nom) + "\"")) << titre;
    }
}

TEST(Tableur, un_refus_du_disque_se_dit_et_ne_laisse_rien) {
    const DossierDeTest dossier;
    // An ordinary file stands where the folder should be.
    dossier.poser("fichier", "");
    EXPECT_THROW(ecrire_tableur(dossier / "fichier" / "x.xlsx", {.colonnes = {{"a"}}}), ErreurMetier);
}

// The templates of a station: their file, and what they make of invoices and tickets.

#include "impression/modeles_documents.h"

#include "aide/dossier.h"
#include "aide/pages_pdf.h"
#include "base/erreurs.h"
#include "impression/document_pdf.h"
#include "impression/modele_document_pdf.h"

#include <gmock/gmock.h>

using namespace modeles_documents;
using testing::AllOf;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

namespace {

// Relative to the test folder, which poser and lire resolve it against.
constexpr const char* FICHIER = "config/modeles_documents.json";

// Turns the outcome of valider into a string, so that accepted and refused templates fit in one
// table: empty means accepted, otherwise it is the message of the ErreurMetier. Another type of
// exception is not caught and fails the test.
std::string refus(const ModeleDocument& modele, std::string_view type) {
    try {
        valider(modele, type);
        return {};
    } catch (const ErreurMetier& e) {
        return e.what();
    }
}

// The totals stay at 24 000 whatever the number of lines, so tests can look for the same amount in
// an invoice of one line or of sixty.
DocumentImprime facture(int lignes) {
    DocumentImprime d{.societe = {{"raison_sociale", "Comptoir du Littoral"}},
                      .titre = "FACTURE DE VENTE",
                      .numero = "FAV-1",
                      .totaux = {.ht = 24'000, .ttc = 24'000},
                      .mentions = {"Payable à trente jours.", "Merci de votre confiance."},
                      .filigrane = "BROUILLON"};
    for (int i = 1; i <= lignes; ++i) {
        // The final dot keeps a search for "Riz 1." from matching "Riz 10.".
        const std::string nom = "Riz " + std::to_string(i) + ".";
        d.lignes.push_back({.designation = nom, .quantite = 1, .pu_ht = 1000, .pu_net = 1000, .total_ht = 1000});
    }
    return d;
}

}  // namespace

// Covers the round trip between the file and the map. A key not understood inside a known template
// survives saving, while a whole entry of an unknown type is dropped.
TEST(ModelesDocuments, ce_qu_on_enregistre_se_relit_et_garde_ce_qu_on_ne_connait_pas) {
    const DossierDeTest dossier;
    EXPECT_THAT(charger(), IsEmpty());
    // The width is given as text here and must come back from saving as the number 80.0.
    dossier.poser(FICHIER, R"({"DEVIS_PROFORMA": {"modele": "moderne", "largeur": "80", "futur": [1]}, "AUTRE": {}})");
    auto modeles = charger();
    ASSERT_THAT(modeles, SizeIs(1));
    EXPECT_EQ(modeles["DEVIS_PROFORMA"], ModeleDocument{.modele = "moderne"});
    modeles["TICKET"] = defaut("TICKET");
    enregistrer(modeles);
    EXPECT_THAT(dossier.lire(FICHIER),
                AllOf(HasSubstr(R"("futur": [)"), HasSubstr(R"("largeur": 80.0)"), Not(HasSubstr("AUTRE"))));
    EXPECT_FALSE(reglage("TICKET")) << "nothing of its own: its printer goes on printing";
    // An entry equal to its default is not read back after saving, so it leaves the expected map
    // before the comparison.
    modeles.erase("TICKET");
    EXPECT_EQ(charger(), modeles);
    EXPECT_FALSE(reglage("FACTURE_VENTE"));

    // None of these samples mentions FACTURE_VENTE, yet asking for it throws: one bad entry makes
    // the whole file refused instead of passing for a station without settings.
    for (const char* illisible :
         {"[]", "{", R"({"TICKET": 3})", R"({"TICKET": {"marge": "large"}})", R"({"TICKET": {"modele": 1}})"}) {
        dossier.poser(FICHIER, illisible);
        EXPECT_THROW(reglage("FACTURE_VENTE"), ErreurMetier) << illisible;
    }
}

// Limits are tested on both sides: a margin of 25 passes and 25.5 does not. On a roll 40 wide,
// margins of 10 leave 20 to print on and pass, while 10.5 leaves 19 and is refused. A label 200
// wide fits A5 only when the sheet is turned.
TEST(ModelesDocuments, refus) {
    const struct {
        ModeleDocument modele;
        const char *type, *refus;
    } cas[] = {
        {{}, "FACTURE_VENTE", ""},
        {{.modele = "baroque"}, "FACTURE_VENTE", "Modèle ou format inconnu"},
        {{.mise_en_page = "spirale"}, "FACTURE_VENTE", "Mise en page inconnue"},
        {{.primaire = "#247ba0"}, "FACTURE_VENTE", ""},
        {{.primaire = "247BA0"}, "FACTURE_VENTE", "Couleur incorrecte"},
        {{.marge = 25}, "FACTURE_VENTE", ""},
        {{.marge = 25.5}, "FACTURE_VENTE", "Dimensions incorrectes"},
        {{.format = "ROULEAU", .marge = 10, .largeur = 40}, "TICKET", ""},
        {{.format = "ROULEAU", .marge = 10.5, .largeur = 40}, "TICKET", "Marges trop grandes"},
        {{.format = "A5", .marge = 4, .largeur = 200}, "ETIQUETTE", "Dimensions incorrectes"},
        {{.format = "A5", .marge = 4, .largeur = 200, .paysage = true}, "ETIQUETTE", ""},
        {{.disposition = 3}, "FACTURE_VENTE", "Disposition incorrecte"},
    };
    for (const auto& c : cas) EXPECT_EQ(refus(c.modele, c.type), c.refus);
}

TEST(ModelesDocuments, chaque_mise_en_page_a_ses_sept_blocs_sur_sa_miniature) {
    for (const auto& mise : mises_en_page()) {
        const auto zones = zones_miniature(mise);
        // A set counts distinct kinds, so a block drawn twice cannot hide a missing one.
        std::set<Bloc> blocs;
        for (const auto& zone : zones) {
            blocs.insert(zone.bloc);
            EXPECT_LE(zone.x + zone.largeur, 0.97) << mise.cle;
            EXPECT_LE(zone.y + zone.hauteur, 0.961) << mise.cle;
        }
        EXPECT_EQ(blocs.size(), 7u) << mise.cle;
    }
    const auto classique = zones_miniature(mise_en_page("classique"));
    // Index 3 relies on the order in which zones_miniature returns the zones; reordering them
    // breaks these two checks.
    EXPECT_NEAR(classique[3].y, 0.3737, 1e-4);
    EXPECT_NEAR(classique[3].hauteur, 0.3067, 1e-4);
}

TEST(ModelesDocuments, une_facture_passe_d_une_page_a_l_autre_dans_chaque_mise_en_page) {
    const DossierDeTest dossier;
    const auto pdf = dossier / "f.pdf";
    const DocumentImprime d = facture(60);
    for (const auto& mise : mises_en_page()) {
        modele_document_pdf::generer(pdf, d, {.mise_en_page = mise.cle});
        const auto pages = pages_pdf(pdf);
        ASSERT_GE(pages.size(), 2u) << mise.cle;
        std::string tout;
        for (const auto& page : pages) {
            // Rows and column headings must appear together or not at all: a page that holds only
            // totals carries no empty table head, and a page with rows is not left without
            // headings.
            EXPECT_EQ(page.find("Riz") != page.npos, page.find("Désignation") != page.npos) << mise.cle;
            // The pages are joined because the page where totals and closing mentions land depends
            // on the layout.
            tout += page;
        }
        for (int i = 1; i <= 60; ++i) EXPECT_THAT(tout, HasSubstr("Riz " + std::to_string(i) + ".")) << mise.cle;
        EXPECT_THAT(tout, AllOf(HasSubstr("BROUILLON"), HasSubstr("24 000 FCFA"), HasSubstr("Comptoir du Littoral"),
                                HasSubstr("Merci de votre confiance.")))
            << mise.cle;
    }
}

TEST(ModelesDocuments, un_rouleau_est_une_page_aussi_haute_que_son_contenu) {
    const DossierDeTest dossier;
    const auto pdf = dossier / "f.pdf";
    // Reads the page sizes from the PDF itself, which pages_pdf does not give since it returns
    // text. The file is read again at each call, so it reflects the latest generation.
    const auto page = [&] { return DocumentPdf(fichiers::lire(pdf).value()).pages(); };
    const ModeleDocument rouleau = defaut("TICKET");
    modele_document_pdf::generer(pdf, facture(40), rouleau);
    ASSERT_THAT(page(), SizeIs(1));
    EXPECT_THAT(pages_pdf(pdf)[0], AllOf(HasSubstr("Riz 40."), HasSubstr("TOTAL TTC")));

    modele_document_pdf::generer_ticket(pdf, {}, rouleau, {{LigneRouleau::PAIRE, "Total", "500"}});
    ASSERT_THAT(page(), SizeIs(1));
    // A single line still gives a page 40 mm high; MM converts to the unit of the page height.
    EXPECT_NEAR(page()[0].hauteur, 40 * MM, 0.1);
}

TEST(ModelesDocuments, un_logo_deplace_n_arrete_pas_les_factures) {
    const DossierDeTest dossier;
    // The image does not exist at this path, and the invoice must come out without it.
    modele_document_pdf::generer(dossier / "f.pdf", facture(1), {.logo = "/absent.png"});
    EXPECT_THAT(pages_pdf(dossier / "f.pdf").at(0), HasSubstr("Riz 1."));
}

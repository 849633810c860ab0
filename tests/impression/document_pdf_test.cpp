// Quotes, orders and invoices on paper, from the base to the page.

#include "aide/pages_pdf.h"
#include "aide/societe_de_test.h"
#include "impression/document_imprime.h"
#include "impression/document_pdf_generator.h"
#include "impression/pieces_pdf.h"
#include "modules/modeles.h"

#include <gmock/gmock.h>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

namespace {

class Documents : public SocieteDeTest {
protected:
    // `donnees` overrides the defaults or adds to them: passing a statut replaces VALIDE, passing
    // total_ttc adds a column. Totals are stored as given and not worked out from the lines.
    void entete(const Row& donnees = {}) {
        Row row = {{"numero", "FAV/1"},
                   {"type_document", "FACTURE_VENTE"},
                   {"statut", "VALIDE"},
                   {"sens", "VENTE"},
                   {"tiers_type", "CLIENT"},
                   {"tiers_nom", "Binta"},
                   {"date_document", "2026-03-05 14:22:10"}};
        db.insert("entetes_documents", row.mettre(donnees));
    }
    // `rang` rises with each call, section titles included, and gives both the line number and the
    // default name. It runs through the whole test, so lignes(23) then lignes(1) ends at "Riz 24".
    // The returned id ties taxes to the line.
    std::int64_t ligne(const Row& donnees) {
        Row row = {{"document_numero", "FAV/1"}, {"numero_ligne", ++rang}, {"designation", "Riz " + std::to_string(rang)}};
        return db.insert("lignes_documents", row.mettre(donnees)).entier();
    }
    /// `n` lines of one piece at 1,000 each.
    void lignes(int n) {
        for (int i = 0; i < n; ++i) ligne({{"quantite_facturee", 1}, {"prix_unitaire_ht", 1000}, {"total_ligne_ht", 1000}});
    }
    // Reads the base again at each call and returns the text page by page, so a test can change a
    // row and print once more.
    std::vector<std::string> imprimer() {
        pieces_pdf::ecrire(db, PiecePdf::DOCUMENT, "FAV/1", base.dossier() / "f.pdf");
        return pages_pdf(base.dossier() / "f.pdf");
    }

    int rang = 0;
};
SUR_CHAQUE_MOTEUR(Documents);

// The same fixture under another name, so that the layout tests run on SQLite alone while those of
// Documents run on each engine.
class MiseEnPageFixe : public Documents {};
SUR_SQLITE(MiseEnPageFixe);

}  // namespace

TEST_P(Documents, ce_que_dit_la_base) {
    db.insert("types_taxes", {{"code", "T1"}, {"libelle", "Taxe une"}});
    entete({{"statut", "BROUILLON"}, {"total_ttc", 2200}, {"montant_remise_global", 100}, {"total_remise", 100}});
    // 5 at 100 less 10 % makes 450, the amount expected in print, whereas the stored line total is
    // 400.
    const auto a = ligne({{"quantite_commandee", 5}, {"prix_unitaire_ht", 100}, {"taux_remise", 10}, {"total_ligne_ht", 400}});
    // Ordered 2 but invoiced 1: the draft is expected to show 2.
    const auto b = ligne({{"quantite_commandee", 2}, {"quantite_facturee", 1}, {"prix_unitaire_ht", 300}});
    // A deleted line must vanish along with its tax. The base of the tax is thus 400 + 600 = 1,000
    // and its amount 40 + 60 = 100; counting this line would give 1,900 and 190.
    const auto otee = ligne({{"quantite_facturee", 9}, {"deleted", 1}});
    const std::tuple<std::int64_t, double, double> taxes[] = {{a, 10, 400}, {b, 10, 600}, {otee, 10, 900}};
    for (const auto& [id, taux, assiette] : taxes)
        db.insert("taxes_lignes_documents", {{"ligne_document_id", id},
                                             {"taxe_code", "T1"},
                                             {"taux_applique", taux},
                                             {"base_calcul", assiette},
                                             {"montant_taxe", assiette / 10}});
    const DocumentImprime d = charger_document(db, "FAV/1");
    EXPECT_EQ(d.titre, "FACTURE DE VENTE");
    // The time stored with the date is dropped.
    EXPECT_EQ(d.date, "05/03/2026");
    EXPECT_EQ(d.filigrane, "BROUILLON");
    EXPECT_EQ(d.lettres, "DEUX MILLE DEUX CENT FRANCS CFA");
    ASSERT_THAT(d.lignes, SizeIs(2));
    EXPECT_EQ(d.lignes[0].quantite, 5);
    EXPECT_EQ(d.lignes[0].total_ht, 450);  // the footer discount shows in the totals
    EXPECT_EQ(d.lignes[1].quantite, 2);
    ASSERT_THAT(d.taxes, SizeIs(1));
    EXPECT_EQ(d.taxes[0].libelle, "Taxe une 10 %");
    EXPECT_EQ(d.taxes[0].base_ht, 1000);
    EXPECT_EQ(d.taxes[0].montant, 100);
    EXPECT_EQ(titre_imprime("MVT_SORTIE"), "MVT SORTIE");
}

TEST_P(Documents, les_totaux_imprimes_s_additionnent) {
    // Rounded one by one, the discount would be 100 and the taxes 180. The expected figures fit a
    // net amount of 1,003.4 rounded to 1,003: 1,104 - 1,003 = 101 of discount, 1,184 - 1,003 = 181
    // of taxes. On paper, 1,104 - 101 + 181 is 1,184.
    entete({{"total_ht", 1103.7}, {"total_remise", 100.3}, {"total_taxes", 180.3}, {"total_ttc", 1183.7}});
    const auto t = charger_document(db, "FAV/1").totaux;
    EXPECT_EQ(t.ht, 1104);
    EXPECT_EQ(t.remise, 101);
    EXPECT_EQ(t.taxes, 181);
    EXPECT_EQ(t.ttc, 1184);
}

TEST_P(Documents, un_casier_n_est_pas_une_bouteille) {
    const Value casier = creer(CONDITIONNEMENTS, {{"code", "CAS"}, {"libelle", "Casier de 24"}}).cle();
    creer(UNITES_MESURE, {{"code", "CART"}, {"libelle", "Carton"}});
    creer(ARTICLES, {{"code", "LAIT"}, {"designation", "Lait"}, {"unite_achat_code", "CART"}});
    entete();
    // Four cases in turn: the packaging's label is added to the name; it is not added twice when
    // the name already ends with it; without packaging, the article's purchase unit and the
    // coefficient make "Carton de 12"; without a coefficient nothing is added.
    ligne({{"quantite_facturee", 10}, {"conditionnement_id", casier}, {"coefficient_stock", 24}});
    ligne({{"designation", "Bière — Casier de 24"}, {"conditionnement_id", casier}, {"coefficient_stock", 24}});
    ligne({{"quantite_facturee", 10}, {"article_code", "LAIT"}, {"coefficient_stock", 12}});
    ligne({{"quantite_facturee", 10}, {"article_code", "LAIT"}});
    std::vector<std::string> designations;
    for (const auto& l : charger_document(db, "FAV/1").lignes) designations.push_back(l.designation);
    EXPECT_THAT(designations, ElementsAre("Riz 1 — Casier de 24", "Bière — Casier de 24", "Riz 3 — Carton de 12", "Riz 4"));
}

TEST_P(MiseEnPageFixe, les_lignes_passent_a_la_page_suivante_avec_leurs_titres_et_sous_totaux) {
    // A line with niveau_section is a heading: level 1 holds level 2.
    const auto titre = [&](int niveau, const char* texte) { ligne({{"niveau_section", niveau}, {"designation", texte}}); };
    entete({{"reference_externe", "BC 7"}, {"total_ht", 24'000}, {"total_ttc", 24'000}});
    // 23 lines and the totals just fill one page. The 24th pushes the totals over and goes with
    // them, so the second page does not hold totals alone. It repeats the title and number of the
    // piece.
    lignes(23);
    EXPECT_THAT(imprimer(), SizeIs(1));
    lignes(1);
    auto pages = imprimer();
    ASSERT_THAT(pages, SizeIs(2));
    EXPECT_THAT(pages[0], AllOf(HasSubstr("Réf : BC 7"), HasSubstr("Riz 23"), Not(HasSubstr("TOTAL TTC"))));
    EXPECT_THAT(pages[1], AllOf(HasSubstr("FACTURE DE VENTE — FAV/1"), HasSubstr("Riz 24"), HasSubstr("24 000 FCFA"),
                                HasSubstr("Arrêté la présente facture à la somme de : VINGT-QUATRE MILLE FRANCS CFA")));

    // With more lines to follow, the first page has room up to "Riz 30", since the totals are no
    // longer on it. The heading "Bureau" moves on to stand with its lines.
    lignes(6);
    titre(1, "Bureau");
    titre(2, "Papier");
    lignes(2);
    pages = imprimer();
    ASSERT_THAT(pages, SizeIs(2));
    EXPECT_THAT(pages[0], AllOf(HasSubstr("Riz 30"), Not(HasSubstr("Bureau")))) << "no room is kept for totals that stand below";
    // The inner section closes before the outer one. Both come to 2,000, as the two lines of
    // "Papier" are also the whole of "Bureau".
    EXPECT_THAT(pages[1], testing::ContainsRegex("Bureau(.|\n)*Papier(.|\n)*Sous-total HT : Papier +2 000"
                                                 "(.|\n)*Sous-total HT : Bureau +2 000"));
}

TEST_P(MiseEnPageFixe, les_conditions_et_le_pied_de_la_societe_sont_au_bas_des_factures) {
    // The row already there is removed so that the one inserted next is the company that gets
    // printed.
    db.execute("DELETE FROM parametres_societe");
    db.insert("parametres_societe", {{"raison_sociale", "Chez Awa"},
                                     {"conditions_vente", "Payable à trente jours."},
                                     {"pied_facture_texte", "Merci de votre confiance."}});
    entete();
    lignes(3);
    EXPECT_THAT(imprimer().at(0), testing::ContainsRegex("Payable à trente jours.\n+ *Merci de votre confiance."));
    // The condition matches each header, and the test has just one. As a delivery note, the same
    // piece no longer carries the terms of sale.
    db.update("entetes_documents", {{"type_document", "BON_LIVRAISON_CLI"}}, "1 = 1");
    EXPECT_THAT(imprimer().at(0), Not(HasSubstr("Payable")));
}

TEST_P(MiseEnPageFixe, une_facture_dit_ce_qui_en_est_paye) {
    entete({{"total_ttc", 3000}, {"montant_regle", 1000}, {"montant_restant", 2000}});
    lignes(3);
    // 3,000 less 1,000 paid leaves 2,000, so there is nothing else to explain.
    EXPECT_THAT(imprimer().at(0), HasSubstr("Déjà payé : 1 000 FCFA. Reste à payer : 2 000 FCFA."));
    db.update("entetes_documents", {{"montant_restant", 1500}}, "1 = 1");  // a return has lowered it
    // What is neither paid nor due is put down to returns: 3,000 - 1,000 - 1,500 = 500.
    EXPECT_THAT(imprimer().at(0), HasSubstr("payé : 1 000 FCFA. Retours et avoirs : 500 FCFA. Reste à payer : 1 500 FCFA."));
    // With nothing paid and the full amount due, the sentence is left out.
    db.update("entetes_documents", {{"montant_regle", 0}, {"montant_restant", 3000}}, "1 = 1");
    EXPECT_THAT(imprimer().at(0), Not(HasSubstr("Déjà payé")));
}

TEST_P(MiseEnPageFixe, un_document_illisible_ne_s_imprime_pas) {
    // No header yet, so the number leads to no piece.
    EXPECT_THROW(imprimer(), PieceIntrouvable);
    entete();
    // The header exists but its taxes can no longer be read. The print must fail as a whole,
    // without leaving a PDF that lacks them.
    db.execute("ALTER TABLE taxes_lignes_documents RENAME TO ailleurs");
    EXPECT_THROW(imprimer(), ErreurBase);
    EXPECT_FALSE(std::filesystem::exists(base.dossier() / "f.pdf"));
}

TEST(MiseEnPage, un_document_vide_donne_une_page) {
    const DossierDeTest dossier;
    // Default values throughout: the generator has to supply a company name, a title and a number
    // by itself, and write no amount in words.
    const DocumentImprime vide;
    DocumentPDFGenerator(dossier / "v.pdf", vide).generate();
    const auto pages = pages_pdf(dossier / "v.pdf");
    ASSERT_THAT(pages, SizeIs(1));
    EXPECT_THAT(pages[0], AllOf(HasSubstr("Ma Société"), HasSubstr("DOCUMENT"), HasSubstr("(brouillon)"), HasSubstr("0 FCFA"),
                                Not(HasSubstr("Arrêté"))));
}

TEST(NomsDeFichiers, aucun_numero_ne_change_le_dossier) {
    // A slash in a number would otherwise be taken for a folder. Slash, backslash and colon each
    // become a dash, while the accent stays.
    EXPECT_EQ(pieces_pdf::nom_fichier(PiecePdf::DOCUMENT, "FAV/2026\\1:é"), "FAV-2026-1-é.pdf");
    EXPECT_EQ(pieces_pdf::nom_fichier(PiecePdf::RECU, "RGL-1"), "recu_RGL-1.pdf");
}

// Records that people type: found by a part of their name, refused with a word they understand.

#include "aide/societe_de_test.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class Fiches : public SocieteDeTest {};
SUR_CHAQUE_MOTEUR(Fiches);

}  // namespace

TEST_P(Fiches, se_trouvent_par_un_morceau_de_leur_nom) {
    // Each case gives a model, the record to create and the text to type. The phone number is
    // stored with spaces and typed without them, and the project is found by its client's name,
    // which it holds only through client_id.
    const std::tuple<const ModelDef&, Row, const char*> cas[] = {
        {CLIENTS, {{"code", "CLI-9"}, {"raison_sociale", "Garage Moderne"}}, "MODER"},
        {CLIENTS, {{"code", "CLI-8"}, {"raison_sociale", "Binta"}, {"telephone1", "074 12 34 56"}}, "07412345"},
        {FOURNISSEURS, {{"code", "FOU-9"}, {"raison_sociale", "Brasserie du Port"}}, "port"},
        {ARTICLES, {{"code", "LAMPE"}, {"designation", "Lampe torche"}}, "torche"},
        {DEPOTS, {{"code", "D9"}, {"libelle", "Entrepôt nord"}}, "NORD"},
        {TYPES_TARIFS, {{"code", "GROS"}, {"libelle", "Prix de gros"}}, "de gros"},
        {PROMOTIONS, {{"code", "NOEL"}, {"libelle", "Fêtes"}, {"date_debut", "2026-12-01"}, {"date_fin", "2026-12-31"}}, "tes"},
        {EMPLOYES, {{"code", "E003"}, {"nom", "NZE"}, {"prenom", "Marie"}}, "marie"},
        {PROJETS, {{"code", "PRJ-1"}, {"libelle", "Toiture"}, {"client_id", 1}}, "clients divers"},
    };
    for (const auto& [def, valeurs, texte] : cas) {
        creer(def, valeurs);
        // ElementsAre compares the whole result, so a second record matching the same text fails
        // the case as surely as a missing one.
        EXPECT_THAT(trouver(def, {.texte = texte}), ElementsAre(valeurs.texte("code"))) << def.table;
    }
}

TEST_P(Fiches, que_les_options_nomment_ne_se_suppriment_pas) {
    creer(TYPES_TAXES, {{"code", "TVA19"}, {"libelle", "TVA"}});
    // One options object serves all rounds, so each setting must be cleared before the next round
    // starts from a neutral state.
    BaseModel options = societe_model::options(db);
    for (const auto& [def, code, colonne] : {std::tuple{&CLIENTS, "CLI-CASH", "pos_client_comptoir_code"},
                                             {&TYPES_TAXES, "TVA19", "taxe_defaut_achat"},
                                             {&TYPES_TAXES, "TVA19", "taxe_exception_code"}}) {
        EXPECT_TRUE(options.mettre(colonne, code).save());
        // While a setting holds the code, deletion throws instead of returning false. ErreurBase
        // is expected here, not the ErreurMetier seen when the default depot is deleted.
        EXPECT_THROW(std::ignore = modeles::par_code(db, *def, code)->delete_(), ErreurBase) << colonne;
        EXPECT_TRUE(options.mettre(colonne, nullptr).save());
    }
    // With both tax settings back to null the same deletion succeeds, which shows that the
    // settings alone were holding the record.
    EXPECT_TRUE(modeles::par_code(db, TYPES_TAXES, "TVA19")->delete_());
}

TEST_P(Fiches, se_trouvent_sous_leur_nom_du_jour) {
    auto article = creer(ARTICLES, {{"code", "EQ-1"}, {"designation", "Équerre d'acier"}});
    const auto trouves = [&](const char* texte) { return trouver(ARTICLES, {.texte = texte}); };
    // These cover capitals with an accent, an apostrophe, a piece from the middle of the code, a
    // single letter, and a percent sign that stands for the characters between "éq" and "acier".
    for (const char* texte : {"ÉQUERRE", "d'ac", "q-1", "r", "éq%acier"})
        EXPECT_THAT(trouves(texte), ElementsAre("EQ-1")) << texte;
    // Quotation marks are searched as typed; the name has none around the word, so nothing is
    // found.
    EXPECT_THAT(trouves("\"acier\""), ElementsAre());
    // The explicit length of 6 keeps the zero byte inside the string. Built from the bare literal,
    // the text would stop at "ac", which does match the article.
    EXPECT_THAT(trouver(ARTICLES, {.texte = std::string("ac\0ier", 6)}), ElementsAre());

    EXPECT_TRUE(article.mettre("designation", "Équerre de laiton").save());
    // The former name must stop matching as soon as the record is saved; otherwise the search
    // would be reading stale text.
    EXPECT_THAT(trouves("acier"), ElementsAre());
    EXPECT_THAT(trouves("LAITON"), ElementsAre("EQ-1"));
    EXPECT_TRUE(article.delete_());
    EXPECT_THAT(trouves("laiton"), ElementsAre());
}

TEST_P(Fiches, un_numero_entier_trouve_sa_piece_ou_celles_qui_le_citent) {
    // Writes the header straight to the table, so that only the type, the number and the external
    // reference differ between the two documents.
    const auto piece = [&](const char* numero, const char* type, const char* reference) {
        db.insert("entetes_documents", {{"numero", numero},
                                        {"type_document", type},
                                        {"sens", "VENTE"},
                                        {"tiers_type", "CLIENT"},
                                        {"tiers_id", 1},
                                        {"tiers_nom", "Awa"},
                                        {"reference_externe", reference}});
    };
    piece("FAV-2026-000012", "FACTURE_VENTE", "");
    piece("AVF-2026-000001", "AVOIR_FINANCIER", "FAV-2026-000012");
    for (const auto& [type, trouvee] : {std::pair{"FACTURE_VENTE", "FAV-2026-000012"}, {"AVOIR_FINANCIER", "AVF-2026-000001"}}) {
        // The number is typed in lower case and the type criterion separates the two hits: the
        // invoice matches by its own number, the credit note by the reference it holds to that
        // invoice.
        const modeles::Recherche recherche{.texte = "fav-2026-000012", .criteres = {{"type_document", type}}};
        const auto pieces = modeles::search(db, ENTETES_DOCUMENTS, recherche);
        ASSERT_EQ(pieces.size(), 1u) << type;
        EXPECT_EQ(pieces.front().texte("numero"), trouvee);
        // The count runs on the same search object as the list, so the two must apply the same
        // text and criteria.
        EXPECT_EQ(modeles::count_search(db, ENTETES_DOCUMENTS, recherche), 1);
    }
}

TEST(FichesNombreuses, un_mot_que_toutes_portent_donne_la_premiere_page) {
    // This test builds its own SQLite database, since it does not use the fixture that supplies db
    // to the TEST_P cases.
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    std::vector<Params> articles;
    // Codes run from V10000 to V13999, all five digits, so sorting them as text follows their
    // numbers. The remainder is zero for i = 0, 1000, 2000 and 3000, which gives four gilded
    // screws among the 4000.
    for (int i = 0; i < 4000; ++i) articles.push_back({"V" + std::to_string(10'000 + i), i % 1000 ? "Vis" : "Vis dorée"});
    base->execute_many("INSERT INTO articles (code, designation) VALUES (?, ?)", articles);
    for (const auto& [texte, nombre] : {std::pair{"vis", 4000}, {"dorée", 4}}) {
        // Descending order puts the last match first: V13999 when every article matches, V13000
        // when only the four gilded ones do. Two rows come back, while the count below still
        // covers all matches.
        const auto page = modeles::search(*base, ARTICLES, {.texte = texte, .tri = "code", .decroissant = true}, {2, 0});
        ASSERT_EQ(page.size(), 2u) << texte;
        EXPECT_EQ(page.front().texte("code"), nombre == 4 ? "V13000" : "V13999");
        EXPECT_EQ(modeles::count_search(*base, ARTICLES, {.texte = texte}), nombre);
    }
}

TEST(FichesNombreuses, se_comptent_par_tranches_sans_en_perdre) {
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    // The rows below cite a year 'EX' that this test never creates, so the foreign key checks are
    // switched off before inserting.
    base->execute("PRAGMA foreign_keys = OFF");
    // The recursion starts at 0 and still produces 50000, hence 50,001 rows. Dates spread over 900
    // successive days from 2020-02-28, and odd rows carry a time: i = 1 gives 2020-02-29 23:59:59.
    // A count cut into date ranges must therefore keep leap days and the last second of a day,
    // without counting a boundary twice.
    base->execute(
        "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 50000)"
        " INSERT INTO ecritures_comptables (exercice_code, numero_piece, date_ecriture, journal_code, compte_numero, libelle)"
        " SELECT 'EX', 'P' || i, date('2020-02-28', '+' || (i % 900) || ' days') || CASE i % 2 WHEN 0 THEN '' ELSE ' 23:59:59' "
        "END, 'VTE',"
        " '411', 'Vente' FROM n");
    EXPECT_EQ(modeles::count_search(*base, ECRITURES_COMPTABLES, {}), 50'001);
}

TEST_P(Fiches, refusent_en_francais) {
    // Base rows shared by several cases. Each case overlays its own change on a copy, so the
    // expected message can be traced to that change.
    const Row article{{"code", "A"}, {"designation", "Riz"}}, tiers{{"code", "A"}, {"raison_sociale", "Awa"}};
    // Starts and ends on the same day, which a promotion accepts; a fiscal year with equal dates
    // is refused further down.
    const Row promotion{{"code", "P"}, {"libelle", "Soldes"}, {"date_debut", "2026-02-01"}, {"date_fin", "2026-02-01"}};
    // The 100 ceiling holds for percentages only: 100.5 is refused, but 250 passes once the
    // calculation is MONTANT_FIXE. Promotions follow the same rule, with 5000 accepted as MONTANT.
    const Row taxe{{"code", "T"}, {"libelle", "Taxe"}};
    // A null particular rate is accepted, while a rate that is given must lie within the bounds,
    // so 180 and -18 are both refused.
    const Row taxe_propre{{"article_code", "A"}, {"taxe_code", "TVA"}};
    // Left without a formula on purpose: FORMULE mode requires one. Saving checks the syntax but
    // not the names, so PRIME_A_VENIR passes although nothing here defines it, while an unclosed
    // bracket is refused.
    const Row formule{{"code", "R"}, {"libelle", "Prime"}, {"type_rubrique", "GAIN"}, {"mode_calcul", "FORMULE"}};
    // Has no end date, which is allowed until tacit renewal is asked for. An end equal to the
    // start passes; the day before, 2025-12-31, does not.
    const Row contrat{{"numero", "C1"}, {"libelle", "Eau"}, {"tiers_id", 1}, {"date_debut", "2026-01-01"}};
    // Each case holds the model, a base row, the changes and the full message; an empty message
    // means the record must be accepted. Limits are tested on both sides where it matters: a
    // maximum discount of 100 passes and 100.5 fails.
    const std::tuple<const ModelDef&, Row, Row, const char*> cas[] = {
        {CLIENTS, tiers, {{"raison_sociale", ""}}, "Raison sociale : Ce champ est obligatoire."},
        {CLIENTS, tiers, {{"code", "CLI-CASH"}}, "Code : Cette valeur existe déjà (CLI-CASH)."},
        {CLIENTS, tiers, {{"taux_remise_global", 150}}, "Remise globale (%) : La remise doit être comprise entre 0 et 100 %."},
        {CLIENTS, tiers, {{"taux_remise_global", "dix"}}, "Remise globale (%) : La valeur doit être numérique."},
        {CLIENTS, tiers, {{"taux_remise_global", ""}}, ""},
        {ARTICLES,
         article,
         {{"taux_remise_max", 100.5}},
         "Remise maximale accordée (%) : La remise doit être comprise entre 0 et 100 %."},
        {ARTICLES, article, {{"taux_remise_max", 100}}, ""},
        {DEPOTS, {{"libelle", "Nord"}}, {}, "Code : Ce champ est obligatoire."},
        {MODES_PAIEMENT, {{"code", "A"}, {"libelle", "Or"}}, {}, "Type de paiement : Ce champ est obligatoire."},
        {TYPES_TARIFS, {{"code", "TARIF-DE-PLUS-DE-VINGT"}, {"libelle", "x"}}, {}, "Code : Maximum 20 caractères autorisés."},
        {PROMOTIONS, promotion, {{"valeur", 101}}, "Valeur : Un pourcentage ne peut pas dépasser 100."},
        {PROMOTIONS, promotion, {{"valeur", 5000}, {"type_remise", "MONTANT"}}, ""},
        {PROMOTIONS,
         promotion,
         {{"date_fin", "2026-01-31"}},
         "Date de fin : La date de fin doit être postérieure à la date de début."},
        {PROMOTIONS, promotion, {{"date_fin", ""}}, "Date de fin : Ce champ est obligatoire."},
        {TYPES_TAXES, taxe, {{"taux_defaut", 100.5}}, "Taux par défaut : Un pourcentage ne peut pas dépasser 100."},
        {TYPES_TAXES, taxe, {{"taux_defaut", 250}, {"type_calcul", "MONTANT_FIXE"}}, ""},
        {TYPES_TAXES, taxe, {{"taux_defaut", -1}}, "Taux par défaut : Le taux ne peut pas être négatif."},
        {TAXES_ARTICLES,
         taxe_propre,
         {{"taux_personnalise", 180}},
         "Taux particulier : Un pourcentage ne peut pas dépasser 100."},
        {TAXES_ARTICLES, taxe_propre, {{"taux_personnalise", -18}}, "Taux particulier : Le taux ne peut pas être négatif."},
        {TAXES_ARTICLES, taxe_propre, {{"taux_personnalise", nullptr}}, ""},
        {EMPLOYES, {{"code", "E1"}, {"nom", "NZE"}}, {}, "Prénom : Ce champ est obligatoire."},
        {RUBRIQUES_PAIE, formule, {}, "Formule : Une formule est obligatoire en mode Formule."},
        {RUBRIQUES_PAIE,
         formule,
         {{"formule", "SALAIRE_BASE * (1 +"}},
         "Formule : Syntaxe incorrecte : « fin de la formule » inattendu"},
        {RUBRIQUES_PAIE, formule, {{"formule", "PRIME_A_VENIR * 0.1"}}, ""},
        {EXERCICES_COMPTABLES,
         {{"code", "X"}, {"libelle", "X"}, {"date_debut", "2024-01-01"}, {"date_fin", "2024-01-01"}},
         {},
         "Date de fin : La date de fin doit être postérieure à la date de début."},
        {ABONNEMENTS,
         contrat,
         {{"reconduction_tacite", 1}},
         "Fin du contrat : Une reconduction tacite demande une date de fin de contrat."},
        {ABONNEMENTS, contrat, {{"date_fin", "2026-01-01"}}, ""},
        {ABONNEMENTS, contrat, {{"date_fin", "2025-12-31"}}, "Fin du contrat : Antérieure à la date de début."},
        {ABONNEMENTS, contrat, {{"intervalle", 1000}}, "Intervalle : La valeur maximale est 999."},
        {MOUVEMENTS_CAISSE,
         {{"session_caisse_id", 1}, {"type_mouvement", "SORTIE"}, {"libelle", "Taxi"}, {"utilisateur_login", "awa"}},
         {{"montant", 0}},
         "Montant : La valeur doit être positive (> 0)."},
    };
    // The whole message is compared, field label included, so rewording a label or a rule breaks
    // its case here.
    for (const auto& [def, valeurs, changees, attendu] : cas)
        EXPECT_EQ(refus(def, Row(valeurs).mettre(changees)), attendu) << def.table;
}

TEST_P(Fiches, un_code_ne_differe_pas_d_un_autre_par_ses_seules_capitales) {
    creer(ARTICLES, {{"code", "Cafe-1"}, {"designation", "Café"}});
    // Capitals are ignored but accents count: CAFE-1 and cafe-1 clash with the stored Cafe-1,
    // while CAFÉ-1 is free. CAFE-10 shows that the whole code is compared, not just its beginning.
    for (const auto& [code, libre] : {std::pair{"CAFE-1", false}, {"cafe-1", false}, {"CAFÉ-1", true}, {"CAFE-10", true}})
        EXPECT_EQ(BaseModel(db, ARTICLES, {{"code", code}, {"designation", "Autre"}}).save(), libre) << code;
}

TEST_P(Fiches, un_seul_depot_est_celui_par_defaut) {
    const auto nord = creer(DEPOTS, {{"code", "NORD"}, {"libelle", "Nord"}, {"est_par_defaut", 1}});
    EXPECT_EQ(modeles::par_defaut(db, DEPOTS)->texte("code"), "NORD");
    // Creating a new default must take the flag from any depot that had it, so exactly one
    // remains.
    EXPECT_EQ(modeles::count_search(db, DEPOTS, {.criteres = {{"est_par_defaut", 1}}}), 1);
    creer(DEPOTS, {{"code", "SUD"}, {"libelle", "Sud"}});
    EXPECT_EQ(modeles::par_defaut(db, DEPOTS)->texte("code"), "NORD");
    // Neither clearing the flag nor deleting the depot is allowed, as each would leave no default.
    // The first is refused by save returning false, the second by an exception.
    EXPECT_FALSE(modeles::par_code(db, DEPOTS, "NORD")->mettre("est_par_defaut", 0).save());
    EXPECT_THROW(std::ignore = modeles::par_code(db, DEPOTS, "NORD")->delete_(), ErreurMetier);
    // An ordinary depot can go, so the refusal above comes from the flag and not from a general
    // ban on deleting depots.
    EXPECT_TRUE(modeles::par_code(db, DEPOTS, "SUD")->delete_());
}

TEST_P(Fiches, un_article_suivi_par_lots_le_reste_tant_qu_il_a_du_stock) {
    auto lait = creer(ARTICLES, {{"code", "LAIT"}, {"designation", "Lait"}, {"gere_lots", 1}});
    // The article was created without this value: tracking by lots sets it to 0, so such an
    // article cannot be sold below zero.
    EXPECT_EQ(lait["vendre_en_negatif"], Value(0));
    db.insert("stocks", {{"article_code", "LAIT"}, {"depot_code", "DEPOT-PRINCIPAL"}, {"quantite_reelle", 2.5}});

    // The refusal leaves gere_lots at 0 in the object. Once the stock row is down to zero, saving
    // that same object again is enough to apply the change.
    EXPECT_FALSE(lait.mettre("gere_lots", 0).save());
    EXPECT_THAT(en_texte(lait.errors()), HasSubstr("il reste 2,5 en stock"));
    db.update("stocks", {{"quantite_reelle", 0}}, "article_code = ?", {"LAIT"});
    EXPECT_TRUE(lait.save());
}

TEST_P(Fiches, une_famille_d_abonnement_n_a_pas_de_stock) {
    creer(FAMILLES_ARTICLES, {{"code", "ABO"}, {"libelle", "Forfaits"}, {"est_abonnement", 1}});
    const auto forfait = creer(ARTICLES, {{"code", "F1"}, {"designation", "Forfait"}, {"famille_code", "ABO"}, {"gere_lots", 1}});
    // The request for lot tracking is overridden, not refused: the subscription family forces both
    // values to 0.
    EXPECT_TRUE(forfait["suivi_stock"] == Value(0) && forfait["gere_lots"] == Value(0));
    EXPECT_THAT(refus(ARTICLES, {{"code", "F2"}, {"designation", "Kit"}, {"famille_code", "ABO"}, {"type_article", "COMPOSE"}}),
                HasSubstr("ne peut pas être un article composé"));

    auto riz = creer(ARTICLES, {{"code", "RIZ"}, {"designation", "Riz"}});
    // A single unit in stock is enough to keep the article out of a subscription family. As that
    // save fails, RIZ keeps its old family and still counts as an ordinary article in the lists
    // below.
    db.insert("stocks", {{"article_code", "RIZ"}, {"depot_code", "DEPOT-PRINCIPAL"}, {"quantite_reelle", 1}});
    EXPECT_FALSE(riz.mettre("famille_code", "ABO").save());
    EXPECT_THAT(en_texte(riz.errors()), HasSubstr("Famille d'articles : Cet article a du stock"));

    // The optional has three states: false lists ordinary articles, true lists subscriptions, and
    // empty lists both. F2 never appears because its creation was refused.
    const auto listes = [&](std::optional<bool> abonnement) {
        return trouver(ARTICLES, {.condition = articles_model::filtre(abonnement)});
    };
    EXPECT_THAT(listes(false), ElementsAre("RIZ"));
    EXPECT_THAT(listes(true), ElementsAre("F1"));
    EXPECT_THAT(listes({}), ElementsAre("F1", "RIZ"));
    // This option widens the ordinary list only: with it set, asking for false also returns the
    // subscription F1.
    db.insert("options_logiciel", {{"abo_articles_visibles", 1}});
    EXPECT_THAT(listes(false), ElementsAre("F1", "RIZ"));
}

TEST_P(Fiches, un_lot_a_son_numero_dans_son_article) {
    for (const char* code : {"LAIT", "BEURRE"}) creer(ARTICLES, {{"code", code}, {"designation", code}});
    // The spaces around the number and the empty depot are deliberate: saving trims the first and
    // turns the second into null.
    auto lot = creer(LOTS_ARTICLES, {{"numero_lot", " L-1 "}, {"article_code", "LAIT"}, {"depot_code", ""}});
    EXPECT_EQ(lot.texte("numero_lot"), "L-1");
    EXPECT_TRUE(lot["depot_code"].est_null());
    EXPECT_EQ(lot.display_label(), "L-1 — LAIT");
    // Saving again without changes must pass, so the uniqueness check has to leave out the lot's
    // own row.
    EXPECT_TRUE(lot.save());
    EXPECT_THAT(refus(LOTS_ARTICLES, {{"numero_lot", "L-1"}, {"article_code", "LAIT"}}),
                HasSubstr("existe déjà pour cet article"));
    EXPECT_EQ(refus(LOTS_ARTICLES, {{"numero_lot", "L-1"}, {"article_code", "BEURRE"}}), "");

    // Renaming works while no movement cites the lot. The movement inserted next holds the number
    // as text, so a later rename would leave it pointing at nothing; the notes remain free to
    // change.
    EXPECT_TRUE(lot.mettre("numero_lot", "L-2").save());
    db.insert("mouvements_stock", {{"numero", "E1"},
                                   {"article_code", "LAIT"},
                                   {"type_mouvement", "MVT_ENTREE"},
                                   {"sens", "ENTREE"},
                                   {"quantite", 1},
                                   {"lot_numero", "L-2"}});
    EXPECT_TRUE(lot.mettre("notes", "Reçu froid").save());
    EXPECT_FALSE(lot.mettre("numero_lot", "L-3").save());
    EXPECT_THAT(en_texte(lot.errors()), HasSubstr("citent ce lot"));
}

TEST_P(Fiches, une_piece_part_avec_ses_lignes_ou_reste_entiere) {
    creer(ARTICLES, {{"code", "RIZ"}, {"designation", "Riz"}});
    // impact_stock set to 1 makes the lines of this document move stock as soon as they are
    // created.
    auto facture = creer(ENTETES_DOCUMENTS, {{"numero", "FAV-1"},
                                             {"type_document", "FACTURE_VENTE"},
                                             {"sens", "VENTE"},
                                             {"tiers_type", "CLIENT"},
                                             {"tiers_nom", "Awa"},
                                             {"impact_stock", 1}});
    EXPECT_EQ(facture.texte("statut"), "BROUILLON");
    creer(LIGNES_DOCUMENTS, {{"document_numero", "FAV-1"},
                             {"article_code", "RIZ"},
                             {"designation", "Riz"},
                             {"depot_code", "DEPOT-PRINCIPAL"},
                             {"quantite_livree", 3}});
    // Reads the table afresh at each call, so it shows what the database holds after each step and
    // not a value kept in memory.
    const auto stock = [&] { return db.fetch_scalar("SELECT quantite_reelle FROM stocks WHERE article_code = 'RIZ'").reel(); };
    // No stock was entered beforehand, so delivering 3 brings the quantity from nothing to -3.
    ASSERT_EQ(stock(), -3);
    for (const char* texte : {"fav-1", "riz"}) {  // the line and its movement, by the document and by the article
        EXPECT_THAT(trouver(LIGNES_DOCUMENTS, {.texte = texte}, "article_code"), ElementsAre("RIZ"));
        EXPECT_THAT(trouver(MOUVEMENTS_STOCK, {.texte = texte}, "article_code"), ElementsAre("RIZ"));
    }

    creer(REGLEMENTS, {{"numero", "RGL-1"},
                       {"type_reglement", "ENCAISSEMENT_CLIENT"},
                       {"sens", "ENCAISSEMENT"},
                       {"mode_paiement_code", "ESP"}});
    // This link between payment and invoice is what blocks the deletion below, so it has to be
    // removed first.
    auto part = creer(AFFECTATIONS_REGLEMENTS, {{"reglement_numero", "RGL-1"}, {"document_numero", "FAV-1"}});
    EXPECT_THROW(std::ignore = facture.delete_(), ErreurBase);
    // An unchanged -3 shows that the failed deletion undid nothing halfway: had the lines gone
    // before the error, their 3 units would have come back.
    EXPECT_EQ(stock(), -3);

    EXPECT_TRUE(part.delete_());
    EXPECT_TRUE(facture.delete_());
    // Deleting the invoice takes its line with it and returns the 3 units, from -3 to 0.
    EXPECT_EQ(stock(), 0);
    EXPECT_EQ(modeles::count_search(db, LIGNES_DOCUMENTS), 0);
}

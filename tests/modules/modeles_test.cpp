/*
 * Holds the ModelDef descriptions against the schema they describe, and runs the searches built
 * from them. The ModelesEtSchema tests read the SQLite catalogue or the schema files of the three
 * engines as text, while the Modeles tests work on a live base of the engine under test. Both
 * decrire functions turn a column into one line of words, one from its ColonneDef and one from
 * what the catalogue says, so that a difference shows as two unequal strings. Tests that count
 * what they have looked at fail when their pattern or query stops finding anything.
 */
#include "modules/modeles.h"

#include "aide/societe_de_test.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "db/lectures_groupees.h"

#include <gmock/gmock.h>
#include <regex>
#include <set>

using testing::ElementsAre;

namespace {

class Modeles : public SocieteDeTest {};
SUR_CHAQUE_MOTEUR(Modeles);

/// "texte(50) obligatoire unique → clients", as the table or as its description says it.
std::string decrire(std::string sorte, bool nullable, const std::string& defaut, bool unique, const std::string& vers) {
    // The parts come in a fixed order, as in "VARCHAR(50) jamais null unique → clients", because
    // the two descriptions are compared as plain strings.
    if (!nullable) sorte += " jamais null";
    if (!defaut.empty()) sorte += " = " + defaut;
    if (unique) sorte += " unique";
    return vers.empty() ? sorte : sorte + " → " + vers;
}

// Says a ColonneDef in the words of the SQLite table. A UNIQUE rule that names a second column is
// not counted, just as the test leaves out indexes of several columns.
std::string decrire(const ColonneDef& c) {
    const bool texte = c.sorte == Sorte::TEXTE || c.sorte == Sorte::CODE;
    const bool date = c.sorte == Sorte::DATE || c.sorte == Sorte::INSTANT;
    const bool unique = std::any_of(c.regles.begin(), c.regles.end(),
                                    [](const Regle& r) { return r.genre == Regle::UNIQUE && r.colonne.empty(); });
    // A text of width 0 is TEXT and one of width 50 is VARCHAR(50). A reference is given without
    // its width, which the test also takes off the table's type before comparing.
    const std::string sorte = c.sorte == Sorte::NOMBRE                            ? "REAL"
                              : c.sorte == Sorte::DRAPEAU                         ? "SMALLINT"
                              : c.sorte == Sorte::ENTIER || c.sorte == Sorte::CLE ? "INTEGER"
                              : date                                              ? "VARCHAR(30)"
                              : texte && !c.largeur                               ? "TEXT"
                              : c.sorte == Sorte::REFERENCE                       ? "VARCHAR"
                                                                                  : "VARCHAR(" + std::to_string(c.largeur) + ")";
    // The default of a date is left out here, and the test clears a default that contains "now".
    // Any other default on a date column of the table would therefore show up as a difference.
    return decrire(sorte, c.nullable, date ? "" : c.defaut.texte(), unique, c.vers ? c.vers->table : "");
}

}  // namespace

// The description of a table and the table itself are written in two places.
TEST(ModelesEtSchema, se_disent_la_meme_chose) {
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    // Starts with the tables of the base and loses those that have a ModelDef. What is left must
    // be exactly the list at the end, which is in alphabetical order because a std::set is. A new
    // table needs either a ModelDef or a place in that list.
    std::set<std::string> sans_modele;
    for (const auto& table : base->fetch_all(
             "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite%' AND name NOT LIKE 'texte_%'"))
        sans_modele.insert(table.texte("name"));

    for (const auto* def : modeles::toutes()) {
        SCOPED_TRACE(def->table);
        sans_modele.erase(def->table);
        std::set<std::string> uniques;
        // Finds the columns that are unique by themselves. HAVING COUNT(*) = 1 keeps the indexes
        // of a single column, so MIN(x.name) is simply that column's name, and the index of the
        // primary key is left out.
        for (const auto& index :
             base->fetch_all("SELECT MIN(x.name) AS nom FROM pragma_index_list(?) l, pragma_index_info(l.name) x"
                             " WHERE l.\"unique\" = 1 AND l.origin <> 'pk' GROUP BY l.name HAVING COUNT(*) = 1",
                             {def->table}))
            uniques.insert(index.texte("nom"));
        std::map<std::string, std::string> references;
        for (const auto& cle :
             base->fetch_all("SELECT \"from\" AS colonne, \"table\" AS vers FROM pragma_foreign_key_list(?)", {def->table}))
            references[cle.texte("colonne")] = cle.texte("vers");

        // Loses each name that the table has too, so what remains after the loop is declared
        // without being stored.
        std::set<std::string> declarees;
        for (const auto& colonne : def->colonnes) declarees.insert(colonne.nom);
        for (const auto& c : base->fetch_all(
                 "SELECT name, type, \"notnull\" AS obligatoire, dflt_value FROM pragma_table_info(?)", {def->table})) {
            const auto nom = c.texte("name");
            if (nom == "id") continue;
            const auto* colonne = def->colonne(nom);
            // Has to be an ASSERT, as the pointer is used below. It ends the whole test, so the
            // tables that follow are not compared until this one is right.
            ASSERT_TRUE(colonne) << nom << " stands in its table (data/sqlite/1tables.sql), and not in its ModelDef";
            declarees.erase(nom);
            // SQLite gives a text default with its quotes, 'ABC', where the ModelDef has ABC.
            auto defaut = remplacer(c.texte("dflt_value"), "'", "");
            const auto vers = references.contains(nom) ? references[nom] : "";
            const auto type = remplacer(c.texte("type"), "DOUBLE PRECISION", "REAL");
            // A reference by code loses its width and becomes VARCHAR, as decrire writes a
            // REFERENCE. A reference by id keeps INTEGER, which is what a CLE gives.
            const auto sorte = !vers.empty() && type.starts_with("VARCHAR") ? "VARCHAR" : type;
            if (defaut.find("now") != defaut.npos) defaut.clear();
            EXPECT_EQ(decrire(*colonne), decrire(sorte, !c.vrai("obligatoire"), defaut, uniques.contains(nom), vers)) << nom;
        }
        EXPECT_THAT(declarees, testing::IsEmpty())
            << "these stand in its ModelDef, and not in its table (data/sqlite/1tables.sql)";
    }
    // What only the services that keep them read and write.
    EXPECT_THAT(sans_modele,
                ElementsAre("api_appareils", "api_echecs", "api_requetes", "api_sessions", "assistant_historique", "audit_log",
                            "commandes_postes", "cumuls_mouvements", "ecritures_generees", "imports_mobiles",
                            "inventaires_comptages", "inventaires_comptages_lignes", "livraisons", "messages_postes",
                            "postes_connectes", "retraits_canaux", "schema_version", "sessions_utilisateurs", "stocks_a_revoir",
                            "stocks_lots", "temoins_ecriture", "tickets_attente_pos", "verrous_documents", "z_caisse_pos"));
}

// What SQLite takes, a server may lack: a column, or room for a text.
TEST_P(Modeles, chaque_moteur_a_les_memes_colonnes) {
    // SQLite is already compared in full by the test above.
    if (db.est_sqlite()) return;
    // Both queries name their results nom, largeur and defaut, so one loop reads either. Firebird
    // pads the names in its catalogue and keeps them in capitals, hence TRIM and UPPER. On MySQL
    // the generated columns are left out, or they would be reported as undeclared.
    const char* sql =
        db.est_firebird()
            ? "SELECT TRIM(r.rdb$field_name) AS nom, f.rdb$character_length AS largeur, r.rdb$default_source AS defaut"
              " FROM rdb$relation_fields r JOIN rdb$fields f ON f.rdb$field_name = r.rdb$field_source"
              " WHERE r.rdb$relation_name = UPPER(?)"
            : "SELECT column_name AS nom, character_maximum_length AS largeur, column_default AS defaut"
              " FROM information_schema.columns WHERE table_schema = DATABASE() AND table_name = ? AND "
              "COALESCE(generation_expression, '') = ''";
    for (const auto* def : modeles::toutes()) {
        SCOPED_TRACE(def->table);
        std::map<std::string, Row> colonnes;
        // The names are put in lower case, since Firebird answers in capitals and the ModelDef is
        // looked up as written.
        for (const Row& colonne : db.fetch_all(sql, {def->table})) colonnes[minuscules(colonne.texte("nom"))] = colonne;
        colonnes.erase("id");
        for (const auto& colonne : def->colonnes) {
            // extract takes the column out of the map, so whatever is still there after the loop
            // has no declaration.
            const auto trouvee = colonnes.extract(colonne.nom);
            ASSERT_FALSE(trouvee.empty()) << colonne.nom;
            const Row& stockee = trouvee.mapped();
            const auto largeur = stockee.entier("largeur");  // 0: no limit
            // The server may have more room than declared but not less: 60 stored for 50 declared
            // passes, 40 does not.
            EXPECT_TRUE(!largeur || largeur >= static_cast<std::int64_t>(colonne.largeur)) << colonne.nom;
            const bool date = colonne.sorte == Sorte::DATE || colonne.sorte == Sorte::INSTANT;
            // The server writes a default in its own way, such as DEFAULT 0 on Firebird, so it is
            // enough that the declared text is in it. A date, or a column declared without
            // default, passes with anything.
            EXPECT_THAT(stockee.texte("defaut"), testing::HasSubstr(date ? "" : colonne.defaut.texte())) << colonne.nom;
        }
        for (const auto& [nom, colonne] : colonnes) ADD_FAILURE() << "undeclared: " << nom;
    }
}

// Each condition must be put in parentheses before they are joined. A is in Douala, B and C are in
// Kribi: (A or B) and (Kribi or Limbe) leaves B. Without parentheses AND would bind first and let
// A through as well. Since the condition says clients.code, neither search nor parcourir may give
// the table another name.
TEST_P(Modeles, une_condition_se_joint_entiere_et_nomme_sa_table_partout) {
    for (const char* code : {"A", "B", "C"})
        creer(CLIENTS, {{"code", code}, {"raison_sociale", "Client"}, {"ville", *code == 'A' ? "Douala" : "Kribi"}});
    modeles::Recherche recherche{.condition = "clients.code = 'A' OR clients.code = 'B'"};
    recherche.et("ville = ? OR ville = 'Limbe'", {"Kribi"});
    const auto codes = [&](const Row& row) { return row.texte("code"); };
    std::vector<std::string> liste, export_;
    for (const Row& row : modeles::search(db, CLIENTS, recherche)) liste.push_back(codes(row));
    // push_back returns nothing, so the comma is what lets the lambda answer true for each row.
    modeles::parcourir(db, CLIENTS, recherche, [&](const Row& row) { return export_.push_back(codes(row)), true; });
    EXPECT_THAT(liste, ElementsAre("B"));
    EXPECT_EQ(export_, liste);
}

// A server fills a page with the latest rows, or asks a table of texts for the others: the list stays the same.
TEST_P(Modeles, une_page_de_recherche_est_le_debut_de_la_liste_entiere) {
    // Makes 300 invoices, from FV-2022-1000 to FV-2022-1059 and then FV-2026-1060 to FV-2026-1299.
    // The day changes every seven rows, so many share a date and a page has to break ties as the
    // whole list does. Amounts run from 500 to 799, and a few rows carry a text found nowhere
    // else.
    std::vector<Params> pieces;
    for (int i = 0; i < 300; ++i) {
        const std::string rang = std::to_string(1000 + i), jour = i < 60 ? "2022-05-0" : "2026-05-0";
        pieces.push_back({"FV-" + jour.substr(0, 4) + "-" + rang, "FACTURE_VENTE", "VENTE", jour + std::to_string(1 + i / 7 % 9),
                          "CLIENT",
                          i % 10 == 3 ? "École du Port"
                          : i == 7    ? "Garage Nöel"
                                      : "Client " + rang,
                          i == 20 ? Value("BC 77123") : Value(), i == 30 ? Value("Livraison à Kribi") : Value(), 500 + i});
    }
    db.execute_many(
        "INSERT INTO entetes_documents (numero, type_document, sens, date_document, tiers_type, tiers_nom, reference_externe,"
        " objet, total_ttc) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)",
        pieces);
    // A rename and a deletion after the insertion: the texts that are searched must follow both.
    // Hence "client 1040" finds nothing, "menuiserie" finds one row and "fv-2022" finds 59 of 60.
    db.update("entetes_documents", {{"tiers_nom", "Menuiserie"}}, "numero = ?", {"FV-2022-1040"});
    db.delete_from("entetes_documents", "numero = ?", {"FV-2022-1003"});

    Params mots;
    // The search must go through an index on SQLite and must not on the servers; a change either
    // way fails here.
    EXPECT_EQ(db.passe_par_un_index(db.contient_expr("entetes_documents", {"tiers_nom"}, {"ecole"}, mots)), db.est_sqlite())
        << "else its pages are right, and slow";
    const auto numeros = [&](const modeles::Recherche& recherche, const Page& page) {
        std::vector<std::string> lus;
        for (const Row& r : modeles::search(db, ENTETES_DOCUMENTS, recherche, page)) lus.push_back(r.texte("numero"));
        return lus;
    };
    // How many rows each text must find. Every tenth name is École du Port, which makes 30, less
    // the deleted 1003: 29. "ecole 2022" needs both words and finds 5. "515" is in no number, so
    // it finds the row by its amount, 500 + 15.
    const std::pair<const char*, std::size_t> cas[] = {
        {"ecole", 29}, {"ecole 2022", 5}, {"menuiserie", 1}, {"client 1040", 0}, {"GARAGE NOEL", 1}, {"77123", 1},
        {"kribi", 1},  {"fv-2022", 59},   {"port kribi", 0}, {"515", 1},         {"ecole 513", 1},   {"zzqx", 0}};
    for (const auto& [texte, combien] : cas)
        for (const char* tri : {"", "tiers_nom", "total_ttc"}) {
            SCOPED_TRACE(std::string(texte) + " / " + tri);
            const modeles::Recherche recherche{.texte = texte, .criteres = {{"type_document", "FACTURE_VENTE"}}, .tri = tri};
            // A page of 1000 holds all the rows there are, so it serves as the whole list against
            // which the small pages are checked.
            const auto toutes = numeros(recherche, {1000, {}});
            EXPECT_EQ(toutes.size(), combien);
            EXPECT_EQ(modeles::count_search(db, ENTETES_DOCUMENTS, recherche), std::ssize(toutes));
            // With one row to a page, page i must be row i of the whole list, or empty when the
            // list is shorter, as for "zzqx". An order that changes between two queries would fail
            // here.
            for (std::size_t i = 0; i < 2; ++i)
                EXPECT_EQ(numeros(recherche, {1, i}), i < toutes.size() ? std::vector{toutes[i]} : std::vector<std::string>());
        }
}

// The results of the searches are not looked at: a column missing on an engine would make the
// query throw, and that fails the test. The accented text takes each table through its text
// search.
TEST_P(Modeles, chaque_table_se_cherche_se_compte_et_se_choisit) {
    for (const auto* def : modeles::toutes()) {
        SCOPED_TRACE(def->table);
        modeles::search(db, *def, {.texte = "été"});
        modeles::count_search(db, *def, {.texte = "été"});
        for (const auto& colonne : def->colonnes)
            if (colonne.vers) modeles::choix(db, *def, colonne.nom);
        // Compares addresses: par_table must give the same ModelDef object, not an equal one.
        EXPECT_EQ(modeles::par_table(def->table), def);
    }
}

TEST(ModelesEtSchema, chaque_moteur_cherche_les_memes_textes) {
    for (const auto* def : {&ENTETES_DOCUMENTS, &REGLEMENTS, &TICKETS_POS}) {
        std::vector<std::string> cherchees;
        // Numbers are left out of what the text index must hold. A searched name that is no column
        // of the ModelDef is kept, so the index must have it too.
        for (const auto& nom : def->cherche)
            if (!def->colonne(nom) || def->colonne(nom)->sorte != Sorte::NOMBRE) cherchees.push_back(nom);
        // Captures the list of columns in the three ways the index files write it. From "USING
        // fts5 (a, b, content=" it takes "a, b", because the group can't contain an equals sign;
        // elsewhere it stops at the closing parenthesis.
        const std::regex indexees("VIRTUAL TABLE texte_" + def->table + "(?: USING fts5)? \\(([^=)]*)(?:, content=|\\))");
        for (const Moteur moteur : {Moteur::SQLITE, Moteur::FIREBIRD, Moteur::MYSQL}) {
            const std::string index = fichiers::lire(chemins_schema(moteur).index).value();
            std::smatch trouvees;
            ASSERT_TRUE(std::regex_search(index, trouvees, indexees)) << nom_moteur(moteur) << " : " << def->table;
            // The index may hold more columns than are searched, but not fewer.
            EXPECT_THAT(decouper(trouvees[1].str(), ", "), testing::IsSupersetOf(cherchees))
                << nom_moteur(moteur) << " : " << def->table;
        }
    }
}

TEST(ModelesEtSchema, aucun_trigger_n_ecrit_ce_dont_un_poste_se_souvient) {
    // ecrit finds the table a trigger writes to, and for a plain "SET x = y WHERE" also the two
    // names. suit finds the table whose insertion sets a trigger off, in group 1 for "AFTER INSERT
    // ON t" and in group 2 for "FOR t ACTIVE AFTER INSERT".
    const std::regex ecrit("(?:INTO|UPDATE|DELETE FROM) (\\w+)(?: SET (\\w+) = (\\w+) WHERE)?", std::regex::icase),
        suit("AFTER INSERT ON (\\w+)|FOR (\\w+) ACTIVE AFTER INSERT", std::regex::icase);
    int vus = 0;
    for (const Moteur moteur : {Moteur::SQLITE, Moteur::FIREBIRD, Moteur::MYSQL}) {
        const std::string triggers = fichiers::lire(chemins_schema(moteur).triggers).value();
        for (std::sregex_iterator m(triggers.begin(), triggers.end(), ecrit), fin; m != fin; ++m) {
            const ModelDef* def = modeles::par_table((*m)[1].str());
            const bool tient = (*m)[2].length() && (*m)[2] == (*m)[3];            // written as it was, so that others wait
            // Works because the match ends at WHERE when one column is set to a plain word; what
            // follows is then the row's own id.
            const bool sa_ligne = m->suffix().str().starts_with(" id = NEW.id");  // the one that was written just now
            // A word after INTO can also be a variable or a table without ModelDef, and par_table
            // then gives null.
            if (!def || tient || sa_ligne) continue;
            EXPECT_FALSE(def->reglage || def->sans_suite)
                << nom_moteur(moteur) << " : " << m->str() << ", which stations remember (`reglage`, `sans_suite`: db/README.md)";
            ++vus;
        }
        for (std::sregex_iterator m(triggers.begin(), triggers.end(), suit), fin; m != fin; ++m) {
            const ModelDef* def = modeles::par_table((*m)[1].length() ? (*m)[1].str() : (*m)[2].str());
            // A table with a trigger after insertion must have a ModelDef; without one there would
            // be nothing to ask for sans_suite.
            ASSERT_TRUE(def) << m->str();
            EXPECT_FALSE(def->sans_suite) << nom_moteur(moteur) << " : " << m->str() << ", which is `sans_suite` (db/README.md)";
            ++vus;
        }
    }
    // Keeps the test from passing on nothing, for instance if the files were written in a way the
    // patterns no longer match.
    EXPECT_GT(vus, 20);
}

TEST(ModelesEtSchema, ce_que_nomme_un_reglage_en_est_un) {
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    const auto est_reglage = [](const std::string& table) {
        // The statement is built to be asked about and is not run: change_les_reglages judges from
        // its text whether the table is a setting.
        return LecturesGroupees::change_les_reglages("UPDATE " + table + " SET");
    };
    int vues = 0;
    // For each table that counts as a setting, the tables its foreign keys point to must count as
    // settings too. A new reference from a setting to an ordinary table fails here.
    for (const Row& t : base->fetch_all("SELECT name FROM sqlite_master WHERE type = 'table'"))
        if (est_reglage(t.texte("name")))
            for (const Row& nommee : base->fetch_all("SELECT \"table\" AS nom FROM pragma_foreign_key_list(?)", {t["name"]})) {
                EXPECT_TRUE(est_reglage(nommee.texte("nom"))) << t["name"].texte() << " -> " << nommee.texte("nom");
                ++vues;
            }
    EXPECT_GT(vues, 20);
}

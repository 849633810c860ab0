/*
 * Brings a base to the schema that this program knows, from five SQL scripts: tables, views,
 * triggers, first rows and indexes. `executer` compares a fingerprint of the scripts and the base
 * with the stored one; when they agree, it only sows the first rows and signs again. Otherwise it
 * adds what is missing, tables first, since views, triggers and indexes rest on them, and signs
 * last, so that a run cut short is taken up at the next start. `tenter` logs a refused instruction
 * and lets the rest go on, while `sans_faute_` and `refus_` remember it for the decisions that
 * follow.
 */
#include "migrations/application_schema.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "db/script_sql.h"
#include "migrations/rattrapage_stock.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <thread>

static const Journal LOG("migrations.schema");

/// The version that brought the triggers of today, by their names.
static constexpr const char* PREMIERS_TRIGGERS = "0.40";
/// The one whose triggers keep the quantity of each lot.
static constexpr const char* PREMIERS_LOTS = "0.42";

// FNV-1a on 64 bits, where overflow simply wraps. Passing the result of one call as `h` of the
// next chains several texts into one hash. Bytes are read unsigned, so accented letters give the
// same value on every platform.
std::uint64_t hacher(std::string_view texte, std::uint64_t h) {
    for (const unsigned char c : texte) h = (h ^ c) * 1099511628211u;
    return h;
}

// A missing script reads as empty.
static std::string lire(const std::filesystem::path& fichier) {
    return fichiers::lire(fichier).value_or("");
}

Catalogue::Catalogue(DatabaseWorker& db, const char* sql) {
    db.parcourir(sql, {}, [&](const Row& ligne) {
        const std::string objet = minuscules(ligne.texte("objet"));
        // Hashes are added up, so the order in which the engine lists its objects doesn't matter.
        // Each text is hashed from the hash of its object's name: the same text under another name
        // changes the sum.
        etat += hacher(ligne.texte("texte"), hacher(objet));
        // Kept in lower case, since engines differ in how they return names. What is looked up
        // here must be in lower case too.
        objets.insert(objet);
        return true;
    });
}

// Looks up keys made of a kind and a name, such as "table t" or "colonne t.c". Kinds not listed
// count as absent.
bool Catalogue::contient(const Creation& creation) const {
    switch (creation.genre) {
        case Creation::TABLE: return objets.contains("table " + creation.nom);
        case Creation::INDEX: return objets.contains("index " + creation.nom);
        case Creation::REFERENCE: return objets.contains("reference " + creation.nom);
        case Creation::ORDRE: return objets.contains("ordre " + creation.nom);
        case Creation::COLONNE: return objets.contains("colonne " + creation.nom);
        // Firebird lists views among the tables.
        case Creation::VUE: return objets.contains("view " + creation.nom) || objets.contains("table " + creation.nom);
        case Creation::TRIGGER: return objets.contains("trigger " + creation.nom);
        case Creation::PROCEDURE: return objets.contains("procedure " + creation.nom);
        default: return false;
    }
}

ApplicationSchema::ApplicationSchema(DatabaseWorker& db, const FichiersSchema& f)
    : db_(db),
      tables_(lire(f.tables)),
      vues_(lire(f.vues)),
      triggers_(lire(f.triggers)),
      seed_(lire(f.seed)),
      index_(lire(f.index)) {}

void ApplicationSchema::executer() {
    // The base as it was before any change. Later steps go back to it to know what was lacking,
    // when the objects themselves are already there.
    const Catalogue avant = catalogue();
    // A new base has no such table, and the query would fail. The empty row that stands in for it
    // means "never signed" in all that follows.
    const Row signature = avant.objets.contains("table schema_version")
                              ? db_.fetch_one("SELECT version, applique_le FROM schema_version WHERE id = 1").value_or(Row())
                              : Row();
    const std::string version = signature.texte("version");
    // Refused before the first write, so the base stays as the newer program left it.
    if (schema_plus_recent(version))
        throw BasePlusRecente(
            tr("Une version plus récente du logiciel a mis cette base à niveau (schéma {base}, ce poste connaît "
               "{poste}).\n\nMettez à jour le logiciel de ce poste, puis ouvrez de nouveau la base.",
               {{"base", version}, {"poste", SCHEMA_VERSION}}));
    // Even on a base that is up to date, signing moves `applique_le` to now. That date is what a
    // later stock catch-up is given.
    if (const std::string voulue = empreinte(avant); est_a_jour(avant, voulue)) {
        db_.bloc_repris([&] {
            semer();
            signer(voulue);
        });
        return;
    }
    creer_tables(avant);
    // `ajout_` says only that a column was tried, so the base is read again to see whether all are
    // there. While one is missing, nothing is signed and the next start tries again.
    const bool complet = !ajout_ || !manque_une_colonne(catalogue());
    preparer_vues_et_triggers(complet);
    // For a signed base, of version 0.40 or later, that lacked a stock trigger when this run
    // began. The trigger is back by now, as the step above throws otherwise; what remains is the
    // stock since the last signature.
    if (!signature.empty() && !version_avant(version, PREMIERS_TRIGGERS) && stock_arrete(avant))
        rattraper_stock(db_, signature.texte("applique_le"));
    // A base signed before 0.42 has its lots counted, and so has a later one that had lost the
    // table. A new base has no signature and skips both catch-ups.
    if (!signature.empty() && (version_avant(version, PREMIERS_LOTS) || !avant.objets.contains("table stocks_lots")))
        compter_lots(db_);
    db_.bloc_repris([&] { semer(); });
    creer_index();
    // The catalogue is read anew because the steps above changed it. After a refusal the
    // fingerprint is left empty: it equals none, so the next start goes through everything again.
    if (complet) signer(sans_faute_ ? Value(empreinte(catalogue())) : Value());
}

/// Of the files and of what the base holds: equal to the stored one, nothing changed on either side.
std::string ApplicationSchema::empreinte(const Catalogue& catalogue) const {
    // Starts from the version, so a new number alone changes the fingerprint, even with the same
    // scripts.
    std::uint64_t h = hacher(SCHEMA_VERSION);
    for (const auto* texte : {&tables_, &vues_, &triggers_, &seed_, &index_}) h = hacher(*texte, h);
    return std::to_string(static_cast<std::int64_t>(h ^ catalogue.etat));
}

bool ApplicationSchema::est_a_jour(const Catalogue& catalogue, const std::string& voulue) {
    // Bases signed before this column existed would fail on the query, so it is looked for first.
    return catalogue.objets.contains("colonne schema_version.empreinte") &&
           db_.fetch_scalar("SELECT empreinte FROM schema_version WHERE id = 1").texte() == voulue;
}

void ApplicationSchema::signer(const Value& empreinte) {
    try {
        // The table holds one signature, in row 1, replaced each time.
        db_.insert_or_replace("schema_version",
                              {{"id", 1}, {"version", SCHEMA_VERSION}, {"applique_le", maintenant()}, {"empreinte", empreinte}});
    } catch (const ErreurBase& e) {
        if (e.genre != ErreurBase::DOUBLON) throw;  // another station signed meanwhile
    }
}

// Runs one instruction. A refusal is logged and gives false, so that one failure doesn't stop the
// others; errors that make going on pointless are thrown again.
bool ApplicationSchema::tenter(const std::string& instruction) {
    try {
        db_.execute(instruction);
        return true;
    } catch (const ErreurBase& e) {
        // On MySQL a deadlock undoes the whole transaction, not just the instruction. Going on
        // would keep the later rows and lose the earlier ones, so the error goes up to the block
        // that holds them all.
        const bool bloc_defait = db_.est_mysql() && db_.in_transaction() && e.se_recommence(1);
        if (e.genre == ErreurBase::CONNEXION || bloc_defait) throw;
        LOG.avertir("%s : %s", {instruction.substr(0, instruction.find('\n')), e.what()});
        // An object in use by another station may be free at the next try, so it isn't kept as a
        // reason to give up. It still clears `sans_faute_`, and the base won't be signed as
        // complete.
        if (e.genre != ErreurBase::OCCUPEE) refus_.emplace(e);
        return sans_faute_ = false;
    }
}

// Tables -------------------------------------------------------------------------------------------------------

/// Tables, columns, references and indexes that are missing.
void ApplicationSchema::creer_tables(Catalogue present) {
    // References and indexes wait until all tables and columns are there, so a table may refer to
    // one that stands further down in the script.
    std::vector<std::string> a_la_fin;
    for (const auto& instruction : script_sql::decouper(tables_)) {
        const Creation creation = lire_creation(instruction);
        if (creation.genre != Creation::TABLE) continue;
        for (auto& reference : references(instruction)) a_la_fin.push_back(std::move(reference));
        // A table that is missing is created whole, and its columns need no look.
        if (!present.contient(creation)) {
            creer_table(creation.nom, traduire(instruction));
            continue;
        }
        for (const Colonne& colonne : lire_colonnes(instruction))
            if (!est_entiere(present, creation.nom, colonne)) {
                // Set before the outcome is known; `executer` checks afterwards.
                ajout_ = true;
                ajouter_colonne(present, creation.nom, colonne);
            }
    }
    for (const auto& index : index_des_tables()) a_la_fin.push_back(traduire(index));
    // `present` is the state before this run, which is enough: nothing in the list has been
    // created yet.
    for (const auto& instruction : a_la_fin)
        if (!present.contient(lire_creation(instruction))) tenter(instruction);
}

void ApplicationSchema::creer_table(const std::string& nom, const std::string& instruction) {
    // A refusal is forgiven when the table is there after all, as when another station has just
    // created it. Without the table the steps that follow have nothing to stand on, so the run
    // ends.
    if (!tenter(instruction) && !db_.table_exists(nom))
        throw ErreurBase(ErreurBase::AUTRE, tr("La table « {table} » n'a pas pu être créée.", {{"table", nom}}));
}

// Goes by the name alone: a column of another type counts as present.
bool ApplicationSchema::est_entiere(const Catalogue& present, const std::string& table, const Colonne& colonne) const {
    return present.objets.contains("colonne " + table + "." + colonne.nom);
}

bool ApplicationSchema::manque_une_colonne(const Catalogue& present) const {
    return std::ranges::any_of(script_sql::decouper(tables_), [&](const auto& instruction) {
        const Creation creation = lire_creation(instruction);
        return creation.genre == Creation::TABLE && std::ranges::any_of(lire_colonnes(instruction), [&](const Colonne& c) {
                   return !est_entiere(present, creation.nom, c);
               });
    });
}

// Rows may exist already and need a value for the new column. A reference becomes optional and
// loses its default, since a made-up number would point to no row. Another mandatory column
// without a default gets one: '' for VARCHAR and TEXT, 0 for the rest. `c` is a copy, so the
// description read from the script stays as it was.
void ApplicationSchema::ajouter_colonne(const Catalogue&, const std::string& table, Colonne c) {
    if (!c.reference.empty())
        c.obligatoire = false, c.defaut.clear();
    else if (c.obligatoire && c.defaut.empty())
        c.defaut = c.type.starts_with("VARCHAR") || c.type == "TEXT" ? "''" : "0";
    tenter(traduire("ALTER TABLE " + table + " ADD COLUMN " + c.nom + " " + c.definition()));
}

// Columns as the script describes them, not as the base has them. Empty for a table that the
// script doesn't create.
std::vector<Colonne> ApplicationSchema::colonnes_de(const std::string& table) const {
    for (const auto& instruction : script_sql::decouper(tables_))
        if (const Creation creation = lire_creation(instruction); creation.genre == Creation::TABLE && creation.nom == table)
            return lire_colonnes(instruction);
    return {};
}

// Views and triggers -------------------------------------------------------------------------------------------

/// Nobody works on a base without them: the stock stands still and the till is not guarded.
void ApplicationSchema::preparer_vues_et_triggers(bool complet) {
    // Three tries at most, 300 milliseconds apart. A refusal for which `remede` has an answer ends
    // them at once, since waiting wouldn't change it. The message gives that answer first, else
    // the refusal, else the name of what is missing.
    for (int essai = 1;; ++essai) {
        remplacer_vues_et_triggers(complet);
        const std::string manque = vue_ou_trigger_absent(), solution = refus_ ? remede(*refus_) : "";
        if (manque.empty() && solution.empty()) return;
        if (essai == 3 || !solution.empty())
            throw ErreurMetier(tr("La base n'est pas prête : le stock n'y suivrait pas les ventes.") + "\n\n" +
                               (!solution.empty() ? solution
                                : refus_          ? refus_->what()
                                                  : manque));
        std::this_thread::sleep_for(std::chrono::milliseconds(300));  // another station replaces it at this moment
    }
}

// Reads the base again at each call and gives the first name missing, or an empty text when all
// are there. Instructions that create nothing are passed over, as they would never be found.
std::string ApplicationSchema::vue_ou_trigger_absent() const {
    const Catalogue present = catalogue();
    for (const auto* texte : {&vues_, &triggers_})
        for (const auto& instruction : script_sql::decouper(*texte))
            if (const Creation creation = lire_creation(instruction);
                creation.genre != Creation::AUCUNE && !present.contient(creation))
                return creation.nom;
    return {};
}

/// The base lacked a trigger that follows documents.
bool ApplicationSchema::stock_arrete(const Catalogue& avant) const {
    // Must be given the catalogue from before the run, as the triggers have been put back since.
    return std::ranges::any_of(script_sql::decouper(triggers_), [&](const auto& instruction) {
        const Creation creation = lire_creation(instruction);
        return creation.genre == Creation::TRIGGER && creation.nom.find("_stock_") != creation.nom.npos &&
               !avant.contient(creation);
    });
}

// Drops each trigger that `presents` returns and the script doesn't create. The query alone sets
// the limit: it must give the names in a column `nom`, and list no trigger that has to stay.
void ApplicationSchema::retirer_anciens_triggers(const char* presents) {
    std::set<std::string> voulus;
    for (const auto& instruction : script_sql::decouper(triggers_)) voulus.insert(lire_creation(instruction).nom);
    // Names are compared in lower case, but dropped as the engine spells them.
    for (const auto& trigger : db_.fetch_all(presents))
        if (const std::string nom = trigger.texte("nom"); !voulus.contains(minuscules(nom))) tenter("DROP TRIGGER " + nom);
}

// First rows and indexes ---------------------------------------------------------------------------------------

/// Those that the company deleted stay deleted, those that the program needs come back.
void ApplicationSchema::semer() {
    // Runs at each start, even on a base that is up to date, so each instruction must bear being
    // repeated on rows already there.
    for (const auto& instruction : script_sql::decouper(seed_)) tenter(traduire(instruction));
}

/// "a,b" of CREATE INDEX x ON t (a, b).
std::string ApplicationSchema::decrire_index(const std::string& instruction) const {
    // From the first opening parenthesis to the last closing one, so that an expression stays
    // whole: "(lower(a), b)" gives "lower(a),b".
    const auto debut = instruction.find('(') + 1;
    return remplacer(minuscules(instruction.substr(debut, instruction.rfind(')') - debut)), " ", "");
}

/// Those that stand beside the tables, but for what this engine has in a way of its own: in its `5index.sql`, or by itself for
/// each reference that it adds after the tables.
std::vector<std::string> ApplicationSchema::index_des_tables() const {
    // `faits` fills up as the script is read, so an index is recognised as a reference's own only
    // when its table stands before it. A reference of `t` on `a` is named "t.a", and leaves out a
    // plain index on t (a).
    std::set<std::string> propres, faits;
    for (const auto& instruction : script_sql::decouper(index_)) propres.insert(lire_creation(instruction).nom);
    std::vector<std::string> index;
    for (const auto& instruction : script_sql::decouper(tables_)) {
        const Creation creation = lire_creation(instruction);
        if (creation.genre == Creation::TABLE) {
            for (const auto& reference : references(instruction)) faits.insert(lire_creation(reference).nom);
        } else if (creation.genre == Creation::INDEX && !propres.contains(creation.nom) &&
                   !faits.contains(creation.table + "." + ApplicationSchema::decrire_index(instruction))) {
            index.push_back(instruction);
        }
    }
    return index;
}

void ApplicationSchema::creer_index() {
    const Catalogue present = catalogue();
    // The columns of the indexes now in the base, by name. One that kept its name but has other
    // columns than the script is made again; one without a description is left alone.
    const auto decrits = index_presents();
    std::vector<std::string> instructions = index_des_tables();
    // Only the shared indexes are translated; those of the engine's own script are run as written.
    for (auto& instruction : instructions) instruction = traduire(instruction);
    for (auto& instruction : script_sql::decouper(index_)) instructions.push_back(std::move(instruction));
    for (const auto& instruction : instructions) {
        const Creation creation = lire_creation(instruction);
        if (creation.genre == Creation::TEXTE)
            creer_textes(present, creation, instruction);
        else if (!present.contient(creation))
            tenter(instruction);
        else if (const auto decrit = decrits.find(creation.nom);
                 creation.genre == Creation::INDEX && decrit != decrits.end() && decrit->second != decrire_index(instruction))
            refaire_index(creation, instruction);
    }
}

// Keeps a table beside `textes.table` for searching: for each row its `id` and its searched
// columns joined into one text. Three triggers follow inserts, changes and deletions.
void ApplicationServeur::creer_textes(const Catalogue& present, const Creation& textes, const std::string& instruction) {
    const auto debut = instruction.find('(') + 1;
    // The script must separate the columns with a comma and one blank, exactly as they are split
    // here.
    const auto colonnes = decouper(instruction.substr(debut, instruction.rfind(')') - debut), ", ");
    // The joined text must fit at its longest: VARCHAR(100) and VARCHAR(50) make 100 + 50 + 1 =
    // 151.
    std::size_t largeur = colonnes.size() - 1;  // blanks between them
    for (const Colonne& c : colonnes_de(textes.table)) {
        if (!std::ranges::count(colonnes, c.nom)) continue;
        constexpr std::string_view TEXTE = "VARCHAR(";
        affirmer(c.type.starts_with(TEXTE), "Only texts of a known width are searched on servers");
        largeur += static_cast<std::size_t>(Value(c.type.substr(TEXTE.size(), c.type.find(')') - TEXTE.size())).entier());
    }
    const auto reunis = [&](const std::string& ligne) {
        std::vector<std::string> lus;
        // One null column would make the whole joined text null, which the table refuses.
        for (const auto& colonne : colonnes) lus.push_back("COALESCE(" + ligne + "." + colonne + ", '')");
        return joindre(lus, " || ' ' || ");
    };
    std::vector<std::string> changees;
    // The update trigger writes only when a searched column has changed, so other changes to a row
    // cost nothing here.
    for (const auto& colonne : colonnes) changees.push_back(a_change(colonne));
    const Trigger triggers[] = {
        {textes.nom + "_ins", "INSERT", textes.table,
         "BEGIN INSERT INTO " + textes.nom + " (id, textes) VALUES (NEW.id, " + reunis("NEW") + "); END"},
        {textes.nom + "_upd", "UPDATE", textes.table,
         "BEGIN IF (" + joindre(changees, " OR ") + ") THEN UPDATE " + textes.nom + " SET textes = " + reunis("NEW") +
             " WHERE id = NEW.id; " + fin_de_si() + "END"},
        {textes.nom + "_del", "DELETE", textes.table, "BEGIN DELETE FROM " + textes.nom + " WHERE id = OLD.id; END"}};

    bool autres_colonnes = false;
    // The table comes first, wide enough for the new texts. If it can't be made or widened, no
    // trigger is put: one that fails would block every write to the table it follows.
    if (!present.objets.contains("table " + textes.nom)) {
        if (!tenter("CREATE TABLE " + textes.nom + " (id BIGINT NOT NULL PRIMARY KEY, textes VARCHAR(" + std::to_string(largeur) +
                    ") NOT NULL)"))
            return;
    } else if (!elargir(textes.nom, largeur)) {
        return;
    }
    // Triggers go in before the rows are filled, so that what others write meanwhile is followed.
    // The filling then adds only rows whose `id` is missing.
    for (const Trigger& trigger : triggers) {
        const std::string corps = corps_present(trigger.nom);
        if (corps == trigger.corps) continue;
        // An empty body means that the trigger was missing, and rows already joined stay good.
        // Another body means that they may have been joined from other columns.
        autres_colonnes = autres_colonnes || !corps.empty();
        if (!poser(trigger)) return;
        // What the rows were searched by is written anew below. A cut before the next trigger begins all this again.
        if (autres_colonnes && trigger.evenement == "INSERT" && !tenter("DELETE FROM " + textes.nom)) return;
    }
    // Rows from before, and what a station wrote that did not know these triggers yet.
    tenter("INSERT INTO " + textes.nom + " (id, textes) SELECT t.id, " + reunis("t") + " FROM " + textes.table + " t LEFT JOIN " +
           textes.nom + " x ON x.id = t.id WHERE x.id IS NULL");
}

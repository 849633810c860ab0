#pragma once
// One record of a table: a `ModelDef` and a row. It validates with messages ready to show, saves only declared
// columns, and leaves an audit trail where its table asks for one.
//
//     BaseModel unite(db, UNITES_MESURE, {{"code", "KG"}, {"libelle", "Kilogramme"}});
//     if (!unite.save()) montrer(unite.errors());
//
// A record is a plain value: a record sheet works on a copy and puts it back once it is saved.

#include "db/database_worker.h"
#include "db/model_def.h"

#include <map>

/// What is wrong with a record: column, message.
struct Erreurs : std::map<std::string, std::string> {
    const ModelDef* table = nullptr;  // which names its columns
};
/// On one line, each message after the name of its column.
std::string en_texte(const Erreurs& erreurs);

/// Another station has written the same columns since they were read: whoever saves says whose stand.
class FicheChangee : public ErreurMetier {
public:
    FicheChangee(const std::string& message, Row siennes) : ErreurMetier(conflit(message)), siennes(std::move(siennes)) {}
    const Row siennes;  // what the base holds in these columns
};

class BaseModel {
public:
    /// A record without key is a new one: columns that `valeurs` lacks take their default, null and empty values
    /// stay as given.
    BaseModel(DatabaseWorker& db, const ModelDef& def, Row valeurs = {});

    const ModelDef& def() const { return *def_; }
    DatabaseWorker& db() const { return *db_; }

    /// All values, joined columns included; only the declared ones are written.
    const Row& valeurs() const { return valeurs_; }
    const Value& operator[](std::string_view colonne) const { return valeurs_[colonne]; }
    std::string texte(std::string_view colonne) const { return valeurs_.texte(colonne); }
    BaseModel& mettre(std::string_view colonne, Value valeur);
    BaseModel& mettre(const Row& valeurs);

    const Value& cle() const { return valeurs_[def_->pk]; }
    /// No key yet: `save` inserts.
    bool est_nouveau() const;
    /// What names the record, or "(sans libellé)".
    std::string display_label() const;

    bool validate();
    const Erreurs& errors() const { return erreurs_; }
    /// What they say, to throw.
    ErreurMetier erreur() const { return ErreurMetier::saisie(en_texte(erreurs_), erreurs_); }
    // For the rules of a table: the row as the database holds it, empty for a new record; and a message ready to show.
    const Row& stocke() const { return stocke_; }
    void refuser(std::string_view colonne, std::string message);

    /// False when validation fails, or when the record was deleted meanwhile: `errors` says why. What the
    /// database itself refuses is thrown as ErreurBase.
    [[nodiscard]] bool save();
    /// Checks and writes these columns alone, whatever else the record holds: for corrections that must not undo
    /// the work of another station. Throws on a name that the table does not declare.
    [[nodiscard]] bool save_columns(const std::vector<std::string>& colonnes);
    /// The next writing finds these values in the base, or throws FicheChangee. The columns of a change that would undo that of
    /// another station unseen.
    void attendre(Row lues) { attendues_ = std::move(lues); }
    /// False without a key, or when no such row exists any more.
    [[nodiscard]] bool delete_();
    /// Reads the row again; false when it is gone.
    bool refresh();

private:
    using Colonnes = std::vector<const ColonneDef*>;
    Colonnes colonnes_tenues() const;
    void lire_stocke();
    void comparer_aux_attendues() const;
    bool valider(Colonnes& colonnes);
    bool ecrire(Colonnes colonnes);
    void inserer(Row& row);
    bool modifier(Row& row);
    void auditer(const char* acte, const char* verbe, const Row& avant, const Row& apres);

    DatabaseWorker* db_;
    const ModelDef* def_;
    Row valeurs_, stocke_, attendues_;
    Erreurs erreurs_;
};

/// The operations on a whole table, for any ModelDef.
namespace modeles {

/// Nothing when there is no such row. `par_code` looks in the column by which other tables name it.
std::optional<BaseModel> par_cle(DatabaseWorker& db, const ModelDef& def, const Value& cle);
std::optional<BaseModel> par_code(DatabaseWorker& db, const ModelDef& def, const Value& code);

/// What a list shows: the rows whose searched columns hold `texte` and whose declared columns equal `criteres`,
/// ordered by the declared column `tri`, or as the table says.
struct Recherche {
    std::string texte = {};              // as it was typed: "%" and "_" stand for any letters
    std::vector<std::string> mots = {};  // instead of it, words that a row holds all, to the letter
    Row criteres = {};
    std::string tri = {};
    bool decroissant = false;
    /// One more, in SQL, with its values. It names columns of the table, under the table's own name where a subquery has
    /// others of that name; what only `ModelDef::vue` has, it does not know.
    std::string condition = {};
    Params valeurs = {};
    bool sans_calculees = false;  // `calculer_colonnes` reads them later

    /// Adds one that must hold as well.
    Recherche& et(std::string_view autre, const Params& ses_valeurs = {});
};
/// A page of these rows, and how many there are. Among equals the key decides, so that pages never overlap.
std::vector<Row> search(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche = {}, const Page& page = {200, 0});
/// Gives rows the columns that a search left out, as they are now; what is gone has none.
void calculer_colonnes(DatabaseWorker& db, const ModelDef& def, std::vector<Row>& lignes);
std::int64_t count_search(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche = {});
/// How many rows of a search stand before the one that has this in a column; nothing when it isn't among them.
std::optional<std::int64_t> place(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, const std::string& colonne,
                                  const Value& valeur);
/// Hands over all these rows without keeping them, for exports and printing; `fonction` returns false to stop.
void parcourir(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche,
               const std::function<bool(const Row&)>& fonction);
/// Figures over all these rows: "SUM(montant) AS total", one row for each value of `groupe`.
std::vector<Row> calculer(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, std::string_view champs,
                          std::string_view groupe = {});

/// The row that carries the table's `seul` flag: the default depot, the current fiscal year.
std::optional<BaseModel> par_defaut(DatabaseWorker& db, const ModelDef& def);

/// The rows whose declared column `colonne` equals `valeur`, in the order of their creation; another name is refused.
std::vector<Row> for_parent(DatabaseWorker& db, const ModelDef& def, std::string_view colonne, const Value& valeur);
/// Rewrites them as a whole: the rows that equal `parent` go, and `lignes` come, each with the values of `parent`.
/// Throws ErreurMetier, with everything left as it was, when one of them is refused.
void reecrire(DatabaseWorker& db, const ModelDef& def, const Row& parent, const std::vector<Row>& lignes);

struct Choix {
    Value valeur;
    std::string libelle;
};
/// What the reference column `colonne` may hold.
std::vector<Choix> choix(DatabaseWorker& db, const ModelDef& def, std::string_view colonne);
/// The rows of a table to choose from, by label; one that several rows share is followed by their code.
/// `condition` is SQL, with its values; `colonne` is what the chooser stores: the code, unless it says "id".
std::vector<Choix> choix_parmi(DatabaseWorker& db, const ModelDef& def, std::string_view condition = {},
                               std::string_view colonne = {}, const Params& valeurs = {});

/// Under this name a row then holds what people call the record that its reference column names.
std::string nom_de(std::string_view colonne);
/// Reads these names for all rows at once. Columns that refer to no table are passed over.
void nommer(DatabaseWorker& db, const ModelDef& def, const std::vector<std::string>& colonnes, std::vector<Row>& lignes);

/// Adds a line to the audit trail, for what no save of a record leaves there; never fails. `acte` is "INSERT",
/// "UPDATE", "DELETE" or "SELECT", the rows before and after are JSON.
void tracer(DatabaseWorker& db, const char* acte, std::string_view table, const Value& cle, std::string_view avant = {},
            std::string_view apres = {});

/// Who is at work on the calling thread, for the audit trail: a key of `utilisateurs` or null. Set once by the
/// rights session.
void nommer_utilisateur(std::function<Value()> id);
Value utilisateur_au_travail();

}  // namespace modeles

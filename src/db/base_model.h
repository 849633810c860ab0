#pragma once
// One record of a table: a `ModelDef` and a row. It validates with messages ready to show, saves only declared
// columns, and leaves an audit trail where its table asks for one.
//
//     BaseModel unite(db, UNITES_MESURE, {{"code", "KG"}, {"libelle", "Kilogramme"}});
//     if (!unite.save()) montrer(unite.errors());
//
// A table with rules or operations of its own has a subclass, made by `ModelDef::creer`; `modeles::creer`
// always gives the right class.

#include "db/database_worker.h"
#include "db/model_def.h"

#include <map>

using Erreurs = std::map<std::string, std::string>;  // column, message

class BaseModel {
public:
    /// Columns that `valeurs` lacks take their default; null and empty values stay as given.
    BaseModel(DatabaseWorker& db, const ModelDef& def, Row valeurs = {});
    virtual ~BaseModel() = default;

    const ModelDef& def() const { return def_; }
    DatabaseWorker& db() const { return db_; }

    /// All values, joined columns included; only the declared ones are written.
    const Row& valeurs() const { return valeurs_; }
    const Value& operator[](std::string_view colonne) const { return valeurs_[colonne]; }
    std::string texte(std::string_view colonne) const { return valeurs_.texte(colonne); }
    BaseModel& mettre(std::string_view colonne, Value valeur);
    BaseModel& mettre(const Row& valeurs);

    const Value& cle() const { return valeurs_[def_.pk]; }
    /// No key yet: `save` inserts.
    bool est_nouveau() const;
    /// The text of the label column, or "(sans libellé)".
    virtual std::string display_label() const;

    bool validate();
    const Erreurs& errors() const { return erreurs_; }

    /// False when validation fails, or when the record was deleted meanwhile: `errors` says why. What the
    /// database itself refuses is thrown as ErreurBase.
    bool save();
    /// Writes these columns alone, whatever else the record holds: for corrections that must not undo the work
    /// of another station.
    bool save_columns(const std::vector<std::string>& colonnes);
    /// False without a key, or when no such row exists any more.
    bool delete_();
    /// Reads the row again; false when it is gone.
    bool refresh();

protected:
    /// Rules of the table's own: adds messages to `erreurs_`.
    virtual void validate_custom() {}
    /// Hooks run in the same block as the write; they refuse by throwing an ErreurMetier.
    virtual void before_save() {}
    virtual void after_save() {}
    virtual void before_insert();  // sets the dates of creation and change
    virtual void before_update();  // sets the date of change
    virtual void before_delete() {}
    virtual void after_delete() {}

    Erreurs erreurs_;

private:
    Row a_ecrire() const;
    void auditer(std::string_view acte, const Row& avant, const Row& apres);

    DatabaseWorker& db_;
    const ModelDef& def_;
    Row valeurs_;
};

/// The operations on a whole table, for any ModelDef.
namespace modeles {

std::unique_ptr<BaseModel> creer(DatabaseWorker& db, const ModelDef& def, Row valeurs = {});
/// Null when there is no such row.
std::unique_ptr<BaseModel> par_cle(DatabaseWorker& db, const ModelDef& def, const Value& cle);
std::vector<Row> find(DatabaseWorker& db, const ModelDef& def, const Row& criteres = {});
std::optional<Row> first(DatabaseWorker& db, const ModelDef& def, const Row& criteres);
std::int64_t count(DatabaseWorker& db, const ModelDef& def, const Row& criteres = {});

/// What a list shows: the rows whose searched columns hold `texte` and whose declared columns equal `criteres`,
/// ordered by the declared column `tri`, or as the table says.
struct Recherche {
    std::string texte = {};
    Row criteres = {};
    std::string tri = {};
    bool decroissant = false;
};
/// A page of these rows, and how many there are. Among equals the key decides, so that pages never overlap.
std::vector<Row> search(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche = {}, const Page& page = {200, 0});
std::int64_t count_search(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche = {});
/// Hands over all these rows without keeping them, for exports and printing; `fonction` returns false to stop.
void parcourir(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche,
               const std::function<bool(const Row&)>& fonction);
/// The rows whose declared column `colonne` equals `valeur`; another name is refused.
std::vector<Row> for_parent(DatabaseWorker& db, const ModelDef& def, std::string_view colonne, const Value& valeur);

struct Choix {
    Value valeur;
    std::string libelle;
};
/// One of the choice lists that the table declares.
std::vector<Choix> choix(DatabaseWorker& db, const ModelDef& def, std::string_view nom);

}  // namespace modeles

#pragma once
// One application of the schema files to one base: what all engines do alike. What each does in a way of its own stands in
// `schema_sqlite.cpp`, `schema_firebird.cpp` and `schema_mysql.cpp`.

#include "migrations/instruction_ddl.h"
#include "migrations/schema.h"

#include <map>
#include <set>

/// What a base holds, asked in one query: a server may be far away.
struct Catalogue {
    std::set<std::string> objets;  // "table clients", "colonne clients.nom", in lower case
    std::uint64_t etat = 0;        // changes with every object and with the text of views and triggers

    /// `sql` gives its objects, `objet` and `texte`.
    Catalogue(DatabaseWorker& db, const char* sql);
    bool contient(const Creation& creation) const;
};

/// FNV-1a: stations of every kind must find the same number.
std::uint64_t hacher(std::string_view texte, std::uint64_t h = 14695981039346656037u);

class ApplicationSchema {
public:
    ApplicationSchema(DatabaseWorker& db, const FichiersSchema& fichiers);
    virtual ~ApplicationSchema() = default;
    ApplicationSchema(const ApplicationSchema&) = delete;
    ApplicationSchema& operator=(const ApplicationSchema&) = delete;

    void executer();

protected:
    // What an engine has in a way of its own ------------------------------------------------------------------

    virtual const char* sql_catalogue() const = 0;
    /// A statement of `data/sqlite` in its words; empty when it has no use there.
    virtual std::string traduire(const std::string& instruction) const = 0;
    /// What the administrator of the server has to change, when it refuses the right to make views or triggers.
    virtual std::string remede(const ErreurBase&) const { return {}; }
    /// The references of a CREATE TABLE that come after all tables.
    virtual std::vector<std::string> references(const std::string&) const { return {}; }
    virtual void creer_tables(Catalogue present);
    virtual void creer_table(const std::string& nom, const std::string& instruction);
    virtual bool est_entiere(const Catalogue& present, const std::string& table, const Colonne& colonne) const;
    /// As a new base has it, as far as rows that exist allow.
    virtual void ajouter_colonne(const Catalogue& present, const std::string& table, Colonne colonne);
    /// `complet`: no column is missing that they may name.
    virtual void remplacer_vues_et_triggers(bool complet) = 0;
    virtual void semer();
    /// The indexes that it has, and how `decrire_index` tells them; without those that it can't tell.
    virtual std::map<std::string, std::string> index_presents() = 0;
    virtual std::string decrire_index(const std::string& instruction) const;
    virtual void refaire_index(const Creation& index, const std::string& instruction) = 0;
    /// The searched texts of a table, by the line of its `texte_…` in `5index.sql`.
    virtual void creer_textes(const Catalogue& present, const Creation& textes, const std::string& instruction) = 0;

    // For them ------------------------------------------------------------------------------------------------

    /// Runs a statement that may fail without harm: another station was quicker, or holds the table.
    bool tenter(const std::string& instruction);
    /// Any other AFTER trigger on the tables that move the stock was left by an older schema, and would move it a second time.
    /// `presents` gives them by their `nom`.
    void retirer_anciens_triggers(const char* presents);
    /// Those of CREATE TABLE `table`.
    std::vector<Colonne> colonnes_de(const std::string& table) const;

    DatabaseWorker& db_;
    const std::string tables_, vues_, triggers_, seed_, index_;

private:
    Catalogue catalogue() const { return {db_, sql_catalogue()}; }
    std::string empreinte(const Catalogue& catalogue) const;
    bool est_a_jour(const Catalogue& catalogue, const std::string& voulue);
    bool manque_une_colonne(const Catalogue& present) const;
    std::vector<std::string> index_des_tables() const;
    void preparer_vues_et_triggers(bool complet);
    std::string vue_ou_trigger_absent() const;
    bool stock_arrete(const Catalogue& avant) const;
    void creer_index();
    void signer(const Value& empreinte);

    bool sans_faute_ = true, ajout_ = false;
    std::optional<ErreurBase> refus_;  // the last one that no other station explains
};

/// The two servers: they have no index of texts, but a table with the texts of each row in one, so narrow that all are soon read.
/// Triggers keep it.
class ApplicationServeur : public ApplicationSchema {
public:
    using ApplicationSchema::ApplicationSchema;

protected:
    void creer_textes(const Catalogue& present, const Creation& textes, const std::string& instruction) override;

    struct Trigger {
        std::string nom, evenement, table, corps;  // "BEGIN … END"
    };
    virtual std::string corps_present(const std::string& trigger) = 0;
    virtual bool poser(const Trigger& trigger) = 0;
    /// Makes room for so many characters in `textes`.
    virtual bool elargir(const std::string& table, std::size_t largeur) = 0;
    /// "OLD.nom IS DISTINCT FROM NEW.nom"
    virtual std::string a_change(const std::string& colonne) const = 0;
    virtual const char* fin_de_si() const = 0;
};

std::unique_ptr<ApplicationSchema> application_sqlite(DatabaseWorker& db, const FichiersSchema& fichiers);
std::unique_ptr<ApplicationSchema> application_firebird(DatabaseWorker& db, const FichiersSchema& fichiers);
std::unique_ptr<ApplicationSchema> application_mysql(DatabaseWorker& db, const FichiersSchema& fichiers);

#pragma once
// A row: named values in column order. Read from the database, all rows of one result share one list of
// columns; built by hand, a row is what `insert` and `update` take: {{"code", "A1"}, {"prix", 3.5}}.
// "Absent" (no such column), "null" and "empty" are three things.

#include "base/value.h"

#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// The column names of a result, lower case, in order, found by name at the cost of one hash.
class Colonnes {
public:
    static constexpr std::size_t ABSENTE = static_cast<std::size_t>(-1);

    Colonnes() = default;
    explicit Colonnes(std::vector<std::string> noms);

    std::size_t size() const { return noms_.size(); }
    const std::string& nom(std::size_t i) const { return noms_[i]; }
    /// The position of a column; the first one where a query gives a name twice.
    std::size_t position(std::string_view nom) const;
    void ajouter(std::string nom);
    void retirer(std::size_t i);

private:
    void indexer();

    std::vector<std::string> noms_;
    std::vector<std::uint32_t> cases_;  // open addressing: position + 1, 0 when free
};

class Row {
public:
    struct Champ {
        std::string_view nom;
        Value valeur;
    };

    Row() = default;
    Row(std::initializer_list<Champ> champs);
    Row(std::shared_ptr<Colonnes> colonnes, std::vector<Value> valeurs)
        : colonnes_(std::move(colonnes)),
          valeurs_(std::move(valeurs)) {}

    bool contient(std::string_view nom) const { return position(nom) != Colonnes::ABSENTE; }
    /// The value of a column; null when the column is absent.
    const Value& operator[](std::string_view nom) const;

    std::string texte(std::string_view nom, std::string_view defaut = {}) const { return (*this)[nom].texte(defaut); }
    std::int64_t entier(std::string_view nom, std::int64_t defaut = 0) const { return (*this)[nom].entier(defaut); }
    double reel(std::string_view nom, double defaut = 0) const { return (*this)[nom].reel(defaut); }
    bool vrai(std::string_view nom) const { return (*this)[nom].vrai(); }
    bool est_null(std::string_view nom) const { return (*this)[nom].est_null(); }
    bool est_vide(std::string_view nom) const { return (*this)[nom].est_vide(); }

    /// Sets a column, added at the end when absent.
    Row& mettre(std::string_view nom, Value valeur);
    /// Sets every column of `autre`.
    Row& mettre(const Row& autre);
    void retirer(std::string_view nom);

    std::size_t size() const { return valeurs_.size(); }
    bool empty() const { return valeurs_.empty(); }
    const std::string& nom(std::size_t i) const { return colonnes_->nom(i); }
    const Value& valeur(std::size_t i) const { return valeurs_[i]; }
    Value& valeur(std::size_t i) { return valeurs_[i]; }
    const std::vector<Value>& valeurs() const { return valeurs_; }

    /// for (auto [nom, valeur] : row)
    class Iterateur {
    public:
        Iterateur(const Row* row, std::size_t i) : row_(row), i_(i) {}
        std::pair<const std::string&, const Value&> operator*() const { return {row_->nom(i_), row_->valeur(i_)}; }
        Iterateur& operator++() { return ++i_, *this; }
        bool operator!=(const Iterateur& autre) const { return i_ != autre.i_; }

    private:
        const Row* row_;
        std::size_t i_;
    };
    Iterateur begin() const { return {this, 0}; }
    Iterateur end() const { return {this, size()}; }

    /// Same columns in the same order with the same values.
    friend bool operator==(const Row& a, const Row& b);

private:
    std::size_t position(std::string_view nom) const { return colonnes_ ? colonnes_->position(nom) : Colonnes::ABSENTE; }
    Colonnes& colonnes_a_soi();

    std::shared_ptr<Colonnes> colonnes_;  // shared lists are never changed: a row takes its own copy first
    std::vector<Value> valeurs_;
};

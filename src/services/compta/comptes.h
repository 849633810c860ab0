#pragma once
// The account that each line of a generated entry takes: the closest one that the company named (of the client, the article or
// its family, the tax, the payment mode …), else the default of its role.
//
//     const Comptes comptes(db);                       // one a run: it reads all of them once
//     comptes.produit("RIZ", Sens::VENTE);             "701000"
//     comptes.exercice("2026-05-03");                  "EX2026"

#include "db/database_worker.h"
#include "modules/documents_model.h"

#include <set>

/// Why one piece can't be posted: a few words that go after its number.
class RefusPiece : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

class Comptes {
public:
    enum Role {
        CLIENT,
        FOURNISSEUR,
        VENTE,
        ACHAT,
        TAXE_COLLECTEE,
        TAXE_DEDUCTIBLE,
        CAISSE,
        BANQUE,
        CHARGE,
        DEPENSES_A_PAYER,
        SALAIRES,
        CHARGES_SOCIALES,
        PERSONNEL,
        ORGANISMES,
        RETENUES,
        ATTENTE,
    };
    struct RoleDef {
        const char *code, *libelle;
    };
    static const std::vector<RoleDef> ROLES;  // in the order of `Role`

    explicit Comptes(DatabaseWorker& db);

    // Each throws a RefusPiece when no account can be used.

    /// The first of these that takes entries, else the default of the role.
    std::string compte(Role role, const std::vector<std::string>& candidats = {}) const;
    std::string tiers(std::string_view tiers_type, const Value& tiers_id) const;
    std::string produit(const std::string& article_code, Sens sens) const;
    /// Nothing for a tax that the company doesn't get back: it belongs to what was bought.
    std::optional<std::string> taxe(const std::string& taxe_code, Sens sens) const;
    std::string categorie_depense(const std::string& code) const;

    struct Tresorerie {
        std::string compte;
        const char* journal;  // "CA" or "BQ"
    };
    Tresorerie tresorerie(const std::string& mode_code) const;
    /// Credit was granted: no money moves.
    bool est_a_credit(const std::string& mode_code) const;
    /// `part_patronale`, `compte_charge` and `compte_dette` of a pay item; empty for none.
    const Row& rubrique(const std::string& code) const;

    /// The open year that holds a day.
    std::string exercice(std::string_view jour) const;

private:
    using ParCle = std::map<std::string, Row, std::less<>>;
    static const Row& lire(const ParCle& table, std::string_view cle);

    std::set<std::string> saisissables_;
    std::vector<std::string> defauts_;  // by role
    ParCle clients_, fournisseurs_, articles_, familles_, taxes_, modes_, categories_, rubriques_;
    std::vector<Row> exercices_;
};

namespace comptes_defaut {

/// The accounts that take generated entries, by number, each with its label.
std::vector<std::pair<std::string, std::string>> saisissables(DatabaseWorker& db);
/// By code of the role; empty where none was chosen.
std::map<std::string, std::string> lire(DatabaseWorker& db);
/// Those that are left out stay. Refuses an account that takes no entries, with nothing written.
void enregistrer(DatabaseWorker& db, const std::map<std::string, std::string>& comptes);

}  // namespace comptes_defaut

#pragma once
// How a payslip comes from the pay items: which of them an employee has, what each makes, and the totals. Nothing here writes
// but `remplacer_lignes`, and nothing opens a window.
//
//     const Bulletin b = generer_lignes(db, "EMP-001");
//     const Totaux t = calculer_totaux(db, b.lignes, salaire_base_employe(db, "EMP-001"));
//
// Amounts are positive: the type of a line says which way it goes. Gains come first, then contributions, then what is held
// back, so that a pay item can only count on those computed before it.

#include "db/database_worker.h"
#include "modules/formule_paie.h"

namespace paie_service {

// Pay items that the program knows by their code.
inline constexpr const char *SALAIRE_DE_BASE = "SB", *AVANCE = "AVANCE", *IMPOT = "IRPP";

struct Rubrique {
    std::string code, libelle;
    std::string type;  // GAIN, COTISATION, RETENUE or INFO
    std::string mode;  // FIXE, TAUX_SALAIRE, TAUX_BASE or FORMULE
    double valeur = 0;
    std::string formule = {};
    bool cotisable = false, patronale = false;
    int ordre = 0;
};
Rubrique rubrique(const Row& row);
/// All of them by their display order, or those in use.
std::vector<Rubrique> rubriques(DatabaseWorker& db, bool actives = false);
/// Those of an employee's payslip, in the order of calculation: his own, or all that are in use while he has none.
std::vector<Rubrique> rubriques_pour_bulletin(DatabaseWorker& db, std::string_view employe_code);

struct Ligne {
    std::string rubrique, libelle;
    double base = 0, taux = 0, montant = 0;
    std::string type;
    int ordre = 0;
    std::optional<bool> patronale = {};  // a stored line does not say: its pay item does

    bool est_retenue() const { return type == "RETENUE" || type == "COTISATION"; }
};
std::vector<Ligne> lignes_du_bulletin(DatabaseWorker& db, std::string_view numero);
/// In the caller's block. Throws an ErreurMetier that names the line at fault.
void remplacer_lignes(DatabaseWorker& db, std::string_view numero, const std::vector<Ligne>& lignes);
/// In the order of calculation.
void ranger(std::vector<Ligne>& lignes);

// Calculation ------------------------------------------------------------------------------------------------------------

double salaire_base_employe(DatabaseWorker& db, std::string_view employe_code);
/// Whole months between two days, `YYYY-MM-DD`; 0 when one is none.
int anciennete_mois(std::string_view embauche, std::string_view jour);

/// What a pay item can count on: the employee, and the lines before it.
class Contexte {
public:
    Contexte(DatabaseWorker& db, std::string_view employe_code, const std::vector<Ligne>& lignes = {});
    void ajouter(std::string_view rubrique, std::string_view type, bool cotisable, double montant);

    double salaire_base() const { return salaire_base_; }
    double assiette() const { return assiette_; }
    const formule_paie::Variables& variables() const { return variables_; }

private:
    void publier();

    double salaire_base_ = 0, assiette_ = 0, gains_ = 0;
    formule_paie::Variables variables_;
};

struct Montant {
    double base = 0, taux = 0, montant = 0;
};
/// Throws FormuleInvalide.
Montant calculer_ligne(const Rubrique& rubrique, const Contexte& contexte);

struct Bulletin {
    std::vector<Ligne> lignes;
    std::vector<std::string> avertissements;  // what could not be computed, ready to show
};
Bulletin generer_lignes(DatabaseWorker& db, std::string_view employe_code);

/// `lignes` were changed by hand, `avant` is what they were: those that follow from the others, and that nobody corrected, are
/// worked out again. What came to nothing before and no longer does joins them; what somebody removed stays away.
void recalculer(DatabaseWorker& db, std::string_view employe_code, const std::vector<Ligne>& avant, std::vector<Ligne>& lignes);

/// For small companies: a salary, and an advance when there is one.
bool paie_simplifiee(DatabaseWorker& db);
std::vector<Ligne> generer_lignes_simplifiees(DatabaseWorker& db, double salaire, double avance = 0);

struct Totaux {
    double salaire_base = 0, gains = 0;
    double cotisations = 0, retenues = 0;  // `retenues` includes the employee's contributions
    double patronales = 0, impot = 0, net = 0;

    /// As the columns of `bulletins_paie`.
    Row colonnes() const;
};
Totaux calculer_totaux(DatabaseWorker& db, const std::vector<Ligne>& lignes, double salaire_base = 0);

/// How the amount of a line comes about, in a sentence for who has to believe it: "2,5 % de 200 000". `autres` are the lines
/// of its payslip.
std::string expliquer(DatabaseWorker& db, std::string_view employe_code, const Ligne& ligne, const std::vector<Ligne>& autres);

/// Contributions are set up, and not one has a rate: what is paid would be the gross salary.
bool taux_manquants(DatabaseWorker& db);
/// BROUILLON or VALIDE, as the options say.
std::string statut_bulletin_defaut(DatabaseWorker& db);

/// "1 234 568": payroll shows whole francs.
std::string francs(double montant);

}  // namespace paie_service

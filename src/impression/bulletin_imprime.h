#pragma once
// What a payslip says.

#include "base/row.h"

#include <string>
#include <vector>

class DatabaseWorker;
struct Date;

struct BulletinImprime {
    Row societe = {};
    std::string numero = {}, periode = {}, date_paiement = {};

    struct Employe {
        std::string code = {}, nom = {}, poste = {}, departement = {}, contrat = {}, embauche = {}, anciennete = {};
        std::string situation_familiale = {}, numero_cnss = {}, numero_contribuable = {};
    } employe = {};

    struct Ligne {
        std::string libelle;
        double base = 0, taux = 0, montant = 0;
        enum Sens { GAIN, RETENUE, EMPLOYEUR, SANS_MONTANT } sens = SANS_MONTANT;
    };
    std::vector<Ligne> lignes = {};

    double brut = 0, cotisations = 0, retenues = 0, net = 0;  // `retenues` includes the employee's contributions
    double patronales = 0;
    double avances = 0, deja_deduites = 0, net_a_verser = 0;  // `deja_deduites`: of the advances, by a line
    std::string devise = "FCFA", lettres = {};
    bool simplifiee = false;  // contributions are not shown
};

/// As the base holds it, in the print language. Throws PieceIntrouvable for an unknown number.
BulletinImprime charger_bulletin(DatabaseWorker& db, const std::string& numero);

/// "2 ans 3 mois" from one day to another; empty when the second comes first.
std::string anciennete(const Date& embauche, const Date& fin);

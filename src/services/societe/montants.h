#pragma once
// Amounts as this company writes them: its decimals, a blank between thousands, its currency.
//
//     const Montants montants(db);
//     montants(1234567.5);             "1 234 568"
//     montants.avec_devise(1500);      "1 500 FCFA"

#include "db/database_worker.h"

class Montants {
public:
    /// Never fails. Until somebody saves the company's row, amounts have no decimals, as on its sheet.
    explicit Montants(DatabaseWorker& db);
    /// From its row of `parametres_societe`.
    explicit Montants(const Row& societe);

    /// Nothing until somebody has saved the company's row. Throws when the base can't be read.
    static std::optional<Montants> lire(DatabaseWorker& db);

    /// What `affichage` writes from now on: called when a base opens, and when its settings are saved, here or elsewhere.
    void appliquer() const;
    static void appliquer(DatabaseWorker& db) { Montants(db).appliquer(); }

    std::string operator()(double montant) const;
    std::string avec_devise(double montant) const;
    /// Whether an amount is nothing once it is written: roundings leave some hundredths.
    bool est_nul(double montant) const { return (*this)(montant) == (*this)(0); }

private:
    int decimales_;
    std::string devise_;
};

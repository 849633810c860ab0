#pragma once
// Money as the company counts it, to its smallest coin: without decimals, 952 pays 952.26 and leaves nothing.
//
//     const Devise devise(db);
//     if (devise.depasse(montant, reste)) …

#include "db/database_worker.h"

/// Amounts are kept to the centime: no more than this is nothing, left by a division.
inline constexpr double DEMI_CENTIME = 0.005;

class Devise {
public:
    /// Never fails: without the company's row, two decimals.
    explicit Devise(DatabaseWorker& db);
    explicit Devise(int decimales) : decimales_(decimales) {}

    /// What can be paid of an amount.
    double arrondir(double montant) const;
    /// The same in SQL, for what is added up there.
    std::string arrondir_sql(std::string_view montant) const;
    /// What stands between two amounts as they are shown: taxes are what the total has above the net.
    double ecart(double grand, double petit) const { return arrondir(grand) - arrondir(petit); }
    /// No coin can pay it.
    bool rien(double montant) const;
    bool egal(double a, double b) const { return rien(a - b); }
    /// `a` is more than `b`, by a coin at least.
    bool depasse(double a, double b) const { return a > b && !rien(a - b); }

private:
    int decimales_;
};

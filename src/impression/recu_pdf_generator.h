#pragma once
// The one A4 page of a payment receipt.
//
//     RecuPaiementPDFGenerator(chemin, charger_recu(db, numero)).generate();

#include "impression/recu_imprime.h"
#include "impression/toile_pdf.h"

class RecuPaiementPDFGenerator {
public:
    /// `recu` has to outlive the generator.
    RecuPaiementPDFGenerator(std::filesystem::path output_path, const RecuImprime& recu);

    /// Writes the whole file. Throws ErreurMetier when it can't be written.
    void generate();

private:
    // Each draws from the height `y` downwards and says where the next one begins.
    double dessiner_dates(double y);
    double dessiner_tiers(double y);
    double dessiner_montant(double y);
    double dessiner_details(double y);
    double dessiner_affectations(double y);
    double dessiner_notes(double y);

    std::filesystem::path output_path_;
    const RecuImprime& r_;
    ToilePdf toile_;
};

#pragma once
// The A4 pages of a payslip. Its totals and what follows them stand on the last one.
//
//     BulletinPaiePDFGenerator(chemin, charger_bulletin(db, numero)).generate();

#include "impression/bulletin_imprime.h"
#include "impression/toile_pdf.h"

class BulletinPaiePDFGenerator {
public:
    /// `bulletin` has to outlive the generator.
    BulletinPaiePDFGenerator(std::filesystem::path output_path, const BulletinImprime& bulletin);

    /// Writes the whole file. Throws ErreurMetier when it can't be written.
    void generate();

private:
    // Each draws from the height `y` downwards and says where the next one begins.
    double dessiner_employe(double y);
    double dessiner_titres(double y);
    double dessiner_lignes(double y);
    double dessiner_totaux(double y);

    std::filesystem::path output_path_;
    const BulletinImprime& b_;
    ToilePdf toile_;
};

#pragma once
// The A4 pages of a quote, an order or an invoice, for stations without a template of their own.
//
//     DocumentPDFGenerator(chemin, charger_document(db, numero)).generate();

#include "impression/document_imprime.h"
#include "impression/toile_pdf.h"

#include <filesystem>

class DocumentPDFGenerator {
public:
    enum Conditions { SANS_CONDITIONS, AVEC_CONDITIONS };  // the general conditions of sale, on a page of their own

    /// `document` has to outlive the generator.
    DocumentPDFGenerator(std::filesystem::path output_path, const DocumentImprime& document,
                         Conditions conditions = SANS_CONDITIONS);

    /// Writes the whole file. Throws ErreurMetier when it can't be written.
    void generate();

private:
    /// A row, its designation wrapped to its place.
    struct Rangee {
        const LigneImprimee& ligne;
        std::vector<std::string> textes;
        double hauteur;
    };
    struct PageTable {
        std::size_t debut, fin;  // of its rows
        double haut, bas;
    };

    // Each draws from the height `y` downwards; those that return a height say where the next block begins.
    void dessiner_entete();
    void dessiner_destinataire();
    double dessiner_references(double y);
    std::vector<PageTable> paginer(double haut) const;
    ToilePdf::Ecriture ecriture_du_nom(const LigneImprimee& ligne) const;
    void dessiner_table(const PageTable& page);
    void dessiner_rangee(const Rangee& rangee, double y);
    void dessiner_taxes(double y);
    void dessiner_sommes(double y);
    void dessiner_pied();
    void dessiner_conditions();

    std::filesystem::path output_path_;
    const DocumentImprime& d_;
    Conditions conditions_;
    ToilePdf toile_;
    std::vector<Rangee> rangees_;
    double corps_codes_ = 10, corps_noms_ = 10;
    std::vector<std::pair<std::string, std::string>> sommes_;  // the totals before the last one
    std::vector<std::string> lettres_, notes_, mentions_;      // in lines
    double hauteur_totaux_, plancher_;                         // what stands under the table, and the lowest place of a row
};

#pragma once
// The A4 printout of every list and report: the company, figures in cards, the criteria, and a table that runs over as
// many pages as it needs under repeated headings.
//
//     RapportPDFGenerator(chemin, {.titre = "Clients", .colonnes = …, .lignes = …}, societe).generate();

#include "base/largeurs.h"
#include "base/row.h"
#include "impression/toile_pdf.h"

#include <filesystem>

class RapportPDFGenerator {
public:
    /// `societe` is the row of `parametres_societe`, or an empty one. `tableau` has to outlive the generator.
    RapportPDFGenerator(std::filesystem::path output_path, const Tableau& tableau, Row societe = {});

    /// Writes the whole file. Throws ErreurMetier when it can't be written.
    void generate();

private:
    struct Colonne {
        double gauche, largeur;
        Alignement alignement;
        bool a_remplir;
    };
    struct Ligne {
        std::vector<std::string> cellules;
        LigneTableau::Rang rang;
        std::vector<std::string> suites = {};  // what goes on below, by column; empty where all fits
    };

    // Each draws from the height `y` downwards; those that return a height say where the next block begins.
    double dessiner_entete(double y);
    double dessiner_figures(double y);
    double dessiner_filtres(double y);
    void dessiner_table(double y);
    double dessiner_suite();
    double dessiner_titres(double y);
    /// Here `y` is where a row of one line ends.
    void dessiner_ligne(double y, const Ligne& ligne);
    /// Leaves the texts of a row what their columns have room for; the rest goes on below.
    void replier(Ligne& ligne);
    double hauteur(const Ligne& ligne) const;
    void dessiner_pied(int page);
    std::vector<Ligne> ecrire_lignes() const;
    /// What the columns need, written in the usual size.
    std::vector<largeurs::Colonne> mesurer();
    /// Whether a column that shows no data is left blank, for who writes on the paper.
    bool a_remplir(std::size_t colonne) const;
    /// What they need, in another size and with the margins of cells.
    std::vector<largeurs::Colonne> besoins(double corps) const;
    /// Upright, or on its side where a table has more to say than fits.
    FormatPage choisir_page();
    void partager_largeur();
    /// Writes a cell or heading into its column.
    void ecrire(const Colonne& colonne, double y, std::string_view texte, const ToilePdf::Ecriture& ecriture);

    std::filesystem::path output_path_;
    const Tableau& tableau_;
    Row societe_;
    std::vector<Ligne> lignes_;  // as they are read
    std::string titre_;
    ToilePdf toile_;
    const double lettre_;  // the width of one, in the usual size
    std::vector<largeurs::Colonne> mesures_;
    const FormatPage page_;
    const double droite_, haut_, largeur_;  // of its body
    std::vector<Colonne> colonnes_;
    double corps_ = 8;  // of the cells: smaller where even short texts leave numbers no room
};

#pragma once
// Barcode labels of articles: on sheets, or one a page for a label printer.

#include "impression/modeles_documents.h"

#include <array>

/// An article, each text as it is to be printed.
struct ArticleEtiquette {
    std::string code = {}, designation = {}, code_barre = {}, famille = {};
    std::string prix_ht = {}, prix_ttc = {}, prix_gros = {}, prix_demi_gros = {}, symbole = {};
    int copies = 1;
};

struct OptionsEtiquettes {
    enum Source { AUCUN, REFERENCE, LIBELLE, FAMILLE, PRIX_TTC, PRIX_HT, SYMBOLE, PRIX_DEMI_GROS, PRIX_GROS, SAISIE };
    struct Zone {
        Source source = AUCUN;
        std::string valeur = {};  // of SAISIE
    };
    struct Ligne {
        std::array<Zone, 3> zones = {};     // left, centre, right
        std::string famille = "Helvetica";  // or "Times-Roman", "Courier"
        double corps = 8;
        bool gras = false, italique = false;
    };
    enum Position { AVANT_ENTETE, APRES_ENTETE, APRES_PIED };  // of the barcode

    std::string type_code_barres = "CODE128";  // "EAN13", "EAN8"
    bool afficher_code = true;                 // under the bars

    bool etiqueteuse = false;  // one label a page
    std::string format = "A4";
    double largeur = 40, hauteur = 20;  // in millimetres
    int par_feuille = 0;                // as many as fit

    bool complete = false;  // with the lines below
    Ligne entete = {}, corps = {.corps = 7}, pied = {.corps = 6};
    Position position = AVANT_ENTETE;
};

/// The face of every PDF reader for these choices; "Helvetica" for another family.
std::string_view resolve_font(std::string_view famille, bool gras, bool italique);

/// Gives the number of labels. `modele` decides on sizes, paper and look, else the station's own template where it has one.
/// Throws ErreurMetier when a label does not fit its page, or when the file can't be written.
int generer_pdf_etiquettes(const std::filesystem::path& chemin, const std::vector<ArticleEtiquette>& articles,
                           const OptionsEtiquettes& options, std::optional<ModeleDocument> modele = {});

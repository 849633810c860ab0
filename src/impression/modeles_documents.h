#pragma once
// The print templates of this station: style, colours, paper and layout of invoices, quotes, delivery notes, tickets and
// labels. They lie in `config/modeles_documents.json`. What has none prints as ever.
//
// Reading and writing throw ErreurMetier for a template that is not sound.

#include "impression/toile_pdf.h"
#include "utils/langues.h"

#include <map>

/// One template, as its file names things.
struct ModeleDocument {
    std::string mise_en_page = "classique", modele = "classique";  // layout, graphic style
    std::string primaire = "#17324D", secondaire = "#247BA0";      // texts; rules, frames and bars
    std::string logo = {};                                         // path of a PNG or JPEG file
    std::string format = "A4";                                     // A4, A5, ETIQUETTE, ROULEAU
    int disposition = 0;                                           // of the logo: left, centre, right
    double marge = 12, largeur = 80, hauteur = 40;                 // in millimetres; the sizes are those of labels and rolls
    bool paysage = false;

    friend bool operator==(const ModeleDocument&, const ModeleDocument&) = default;

    /// Whole sheets, as opposed to a label a page and to rolls.
    bool est_feuille() const { return format == "A4" || format == "A5"; }
    FormatPage page() const;
    vn_theme::Couleur couleur() const { return std::string_view(primaire); }
    vn_theme::Couleur accent() const { return std::string_view(secondaire); }
};

namespace modeles_documents {

struct Choix {
    const char *code, *libelle;
};
/// What may have a template, in the order in which it is offered.
inline constexpr Choix TYPES[] = {{"FACTURE_VENTE", a_traduire("Facture")},
                                  {"DEVIS_PROFORMA", a_traduire("Devis")},
                                  {"BON_LIVRAISON_CLI", a_traduire("Bon de livraison")},
                                  {"TICKET", a_traduire("Ticket")},
                                  {"ETIQUETTE", a_traduire("Étiquette")}};
inline constexpr Choix FORMATS[] = {
    {"A4", "A4"}, {"A5", "A5"}, {"ETIQUETTE", a_traduire("Étiquette")}, {"ROULEAU", a_traduire("Papier rouleau")}};
inline constexpr const char* DISPOSITIONS[] = {a_traduire("Logo à gauche"), a_traduire("En-tête centré"),
                                               a_traduire("Logo à droite")};

struct Style {
    const char *cle, *libelle;
    const char *primaire, *secondaire;  // the colours it proposes
};
inline constexpr Style STYLES[] = {{"classique", a_traduire("Classique"), "#17324D", "#247BA0"},
                                   {"moderne", a_traduire("Moderne"), "#123C45", "#138A82"},
                                   {"elegant", a_traduire("Élégant"), "#44354A", "#A57837"},
                                   {"minimal", a_traduire("Minimaliste"), "#303030", "#777777"},
                                   {"compact", a_traduire("Compact"), "#253858", "#526D82"}};

enum class Bloc { SOCIETE, DOCUMENT, CLIENT, ARTICLES, NOTES, TOTAUX, LEGAL };

struct MiseEnPage {
    enum Cadrage { ORDINAIRE, CENTREE, TOTAL_LARGE, TOTAL_A_GAUCHE };

    const char *cle, *nom;
    std::vector<std::vector<Bloc>> rangs;  // from top to bottom, each from left to right
    Cadrage cadrage = ORDINAIRE;

    /// How many blocks stand beside this one, itself included.
    double voisins(Bloc bloc) const;
};
/// The ten layouts, in the order of their numbers. Lines stand alone in their row.
const std::vector<MiseEnPage>& mises_en_page();
const MiseEnPage& mise_en_page(std::string_view cle);
/// Where each block stands on a small picture of the page, in parts of its width and height.
struct Zone {
    Bloc bloc;
    double x, y, largeur, hauteur;
};
std::vector<Zone> zones_miniature(const MiseEnPage& mise);
/// Only invoices and quotes choose theirs.
bool choisit_mise_en_page(std::string_view type);

std::filesystem::path chemin();
ModeleDocument defaut(std::string_view type);
void valider(const ModeleDocument& modele, std::string_view type);

using Modeles = std::map<std::string, ModeleDocument, std::less<>>;  // by type
Modeles charger();
/// Replaces the templates of the station. One that changes nothing isn't kept: its documents print as ever, and tickets on their
/// printer. What another version wrote about a type that stays is kept.
void enregistrer(const Modeles& modeles);
/// The template of a type, read anew; nothing when the station has none.
std::optional<ModeleDocument> reglage(std::string_view type);

}  // namespace modeles_documents

#pragma once
// The canvas on which every printout is drawn. Places and sizes are in points, from the lower left corner of the page
// upwards; `15 * MM` is 15 millimetres. Texts stand on their baseline.
//
//     ToilePdf toile("Facture FAV-2026-000001");
//     toile.nouvelle_page();
//     toile.texte(15 * MM, 257 * MM, "FACTURE", {FN, 16});
//     toile.texte(198 * MM, 257 * MM, "1 250 000 FCFA", {FB, 10}, Alignement::DROITE);
//     toile.sur_chaque_page([&](int page, int total) { … });
//     toile.enregistrer(chemin);

#include "base/tableau.h"
#include "impression/charte_impression.h"

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

inline constexpr double MM = 72 / 25.4;

struct FormatPage {
    double largeur, hauteur;
};
inline constexpr FormatPage A4{210 * MM, 297 * MM};

class ToilePdf {
public:
    using Couleur = vn_theme::Couleur;

    /// How a text is written. The face is one of the charter, embedded in the file, or one that every reader has:
    /// "Helvetica-Bold", "Times-Italic", "Courier" …
    struct Ecriture {
        std::string_view police = charte_impression::F;
        double corps = 10;
        Couleur couleur = charte_impression::NAVY;
    };
    struct Trait {
        double epaisseur = 0.5;
        Couleur couleur = charte_impression::TRAIT;
        int plein = 0, vide = 0;  // the lengths of its dashes and gaps
    };
    struct Boite {
        std::optional<Couleur> fond = {};
        std::optional<Trait> contour = {};
        double rayon = 0;
    };
    struct Image {
        double largeur, hauteur;  // in pixels
        void* donnees;
    };

    /// The title is for PDF readers and archives.
    explicit ToilePdf(std::string_view titre = {});
    ~ToilePdf();

    // Pages --------------------------------------------------------------------------------------------------

    /// What follows is drawn on a new page.
    void nouvelle_page(FormatPage format = A4);
    int nb_pages() const;
    /// Draws on every page once their number is known: "page n / m", repeated headers and footers.
    void sur_chaque_page(const std::function<void(int page, int total)>& dessiner);

    // Texts --------------------------------------------------------------------------------------------------

    /// Writes one line that begins, ends or is centred at `x`, turned counter-clockwise by `angle` degrees around
    /// that point.
    void texte(double x, double y, std::string_view texte, const Ecriture& ecriture, Alignement alignement = Alignement::GAUCHE,
               double angle = 0);
    double largeur(std::string_view texte, const Ecriture& ecriture);
    /// The writing in the size, at most its own, that fits the text into a width; never under half of it.
    Ecriture ajuster(std::string_view texte, Ecriture ecriture, double largeur);
    /// The text cut to a width, ending with "…".
    std::string raccourcir(std::string_view texte, const Ecriture& ecriture, double largeur);
    /// The lines of a text wrapped to a width. A word that is too long is broken.
    std::vector<std::string> replier(std::string_view texte, const Ecriture& ecriture, double largeur);

    // Shapes and images --------------------------------------------------------------------------------------

    void ligne(double x1, double y1, double x2, double y2, const Trait& trait);
    void boite(double x, double y, double largeur, double hauteur, const Boite& boite);

    /// A JPEG or PNG file. Nothing when it is missing or damaged.
    std::optional<Image> charger_image(const std::filesystem::path& chemin);
    /// Transparent parts stay so.
    void image(const Image& image, double x, double y, double largeur, double hauteur);

    /// Replaces any file at `chemin`. Throws ErreurMetier when it can't be written.
    void enregistrer(const std::filesystem::path& chemin);

private:
    struct Document;
    std::unique_ptr<Document> pdf_;
};

#pragma once
// A PDF file turned into pictures, for the screen and for printers. PDFium does it: it is looked for beside the
// executable, then among the system's libraries. It works on one thread, that of the interface.

#include <memory>
#include <string>
#include <vector>

class DocumentPdf {
public:
    /// False on a station without PDFium.
    static bool disponible();

    /// From the content of a file. Throws ErreurMetier when it is no PDF that can be read.
    explicit DocumentPdf(std::string contenu);

    struct Taille {
        double largeur, hauteur;  // in points
    };
    /// One an index, from 0.
    const std::vector<Taille>& pages() const { return pages_; }
    int nb_pages() const { return static_cast<int>(pages_.size()); }

    struct Image {
        int largeur, hauteur;
        std::vector<unsigned char> pixels;  // red, green, blue
    };
    /// A page on white, at `echelle` pixels a point. Throws ErreurMetier when it can't be read.
    Image rendre(int page, double echelle) const;

private:
    std::string contenu_;  // PDFium reads from it
    std::shared_ptr<void> document_;
    std::vector<Taille> pages_;
};

/*
 * Opens a PDF held in memory and draws its pages into RGB buffers through PDFium, which is loaded
 * at run time. pdfium() looks for the library once and hands its functions to the rest; disponible
 * tells whether that worked and is to be asked before a DocumentPdf is built. The constructor
 * opens the document and notes the page sizes, from which rendre works out the size of each
 * picture.
 */
#include "impression/document_pdf.h"

#include "base/bibliotheque.h"
#include "base/erreurs.h"
#include "config/chemins.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <cmath>
#include <optional>

namespace {

const Journal LOG("impression.document_pdf");

#if defined(_WIN32)
constexpr const char* NOMS[] = {"pdfium.dll"};
#elif defined(__APPLE__)
constexpr const char* NOMS[] = {"libpdfium.dylib"};
#else
constexpr const char* NOMS[] = {"libpdfium.so", "/usr/lib/libreoffice/program/libpdfiumlo.so"};
#endif

/// What is used of PDFium's interface.
struct Pdfium {
    void (*init)();
    void* (*ouvrir)(const void* contenu, int taille, const char* mot_de_passe);
    void (*fermer)(void* document);
    int (*nb_pages)(void* document);
    int (*taille_page)(void* document, int page, double* largeur, double* hauteur);
    void* (*ouvrir_page)(void* document, int page);
    void (*fermer_page)(void* page);
    void* (*creer_image)(int largeur, int hauteur, int format, void* pixels, int octets_par_ligne);
    void (*detruire_image)(void* image);
    void (*remplir)(void* image, int x, int y, int largeur, int hauteur, unsigned long couleur);
    void (*rendre)(void* image, void* page, int x, int y, int largeur, int hauteur, int rotation, int options);

    explicit Pdfium(const Bibliotheque& b) {
        b.trouver(init, "FPDF_InitLibrary");
        b.trouver(ouvrir, "FPDF_LoadMemDocument");
        b.trouver(fermer, "FPDF_CloseDocument");
        b.trouver(nb_pages, "FPDF_GetPageCount");
        b.trouver(taille_page, "FPDF_GetPageSizeByIndex");
        b.trouver(ouvrir_page, "FPDF_LoadPage");
        b.trouver(fermer_page, "FPDF_ClosePage");
        b.trouver(creer_image, "FPDFBitmap_CreateEx");
        b.trouver(detruire_image, "FPDFBitmap_Destroy");
        b.trouver(remplir, "FPDFBitmap_FillRect");
        b.trouver(rendre, "FPDF_RenderPageBitmap");
        // Comes after the lookups and before any other call, as PDFium has to be initialised
        // first.
        init();
    }
};
constexpr int FORMAT_24_BITS = 2;
// PDFium writes blue first unless told otherwise; the second flag gives the order that Image
// promises.
constexpr int AVEC_ANNOTATIONS = 0x01, ROUGE_D_ABORD = 0x10;

const std::optional<Pdfium>& pdfium() {
    // Runs once: the first name that loads wins. A failure is kept too, so PDFium is not looked
    // for again until the program restarts.
    static const std::optional<Pdfium> chargee = []() -> std::optional<Pdfium> {
        std::string raisons;
        for (const char* nom : NOMS) {
            try {
                return Pdfium(Bibliotheque(chemins::bibliotheque(nom)));
            } catch (const std::exception& e) {
                raisons.append("\n").append(e.what());
            }
        }
        LOG.avertir("PDFium absent :%s", {raisons});
        return {};
    }();
    return chargee;
}

using Tenu = std::unique_ptr<void, void (*)(void*)>;

}  // namespace

bool DocumentPdf::disponible() {
    return pdfium().has_value();
}

DocumentPdf::DocumentPdf(std::string contenu) : contenu_(std::move(contenu)) {
    const auto& api = pdfium().value();
    // PDFium reads the bytes in place: contenu_ is filled before this call and, being declared
    // ahead of document_, is destroyed after it. No password is given, so a file that needs one is
    // refused here.
    void* ouvert = api.ouvrir(contenu_.data(), static_cast<int>(contenu_.size()), nullptr);
    if (!ouvert) throw ErreurMetier(tr("Ce fichier n'est pas un PDF lisible."));
    document_ = std::shared_ptr<void>(ouvert, api.fermer);
    pages_.resize(static_cast<std::size_t>(std::max(api.nb_pages(ouvert), 0)));
    for (int i = 0; i < nb_pages(); ++i) {
        Taille& taille = pages_[static_cast<std::size_t>(i)];
        api.taille_page(ouvert, i, &taille.largeur, &taille.hauteur);
    }
}

DocumentPdf::Image DocumentPdf::rendre(int page, double echelle) const {
    const auto& api = pdfium().value();
    const auto [l, h] = pages_.at(static_cast<std::size_t>(page));
    // A page of 595 by 842 points at 2 pixels a point gives 1190 by 1684, that is 6,011,880 bytes.
    // However small the scale, one pixel is left each way.
    const int largeur = std::max(1, static_cast<int>(std::lround(l * echelle)));
    const int hauteur = std::max(1, static_cast<int>(std::lround(h * echelle)));
    Image image{largeur, hauteur, {}};
    image.pixels.resize(static_cast<std::size_t>(largeur) * static_cast<std::size_t>(hauteur) * 3);

    // Both handles are released on every way out, the bitmap before the page. The bitmap owns no
    // pixels: it writes straight into image.pixels, whose rows have no padding, hence largeur * 3.
    const Tenu ouverte(api.ouvrir_page(document_.get(), page), api.fermer_page);
    const Tenu toile(api.creer_image(largeur, hauteur, FORMAT_24_BITS, image.pixels.data(), largeur * 3), api.detruire_image);
    if (!ouverte || !toile) throw ErreurMetier(tr("La page {page} ne peut pas être affichée.", {{"page", page + 1}}));
    // Rendering doesn't paint the paper, and the zeroed buffer would show as black.
    api.remplir(toile.get(), 0, 0, largeur, hauteur, 0xFFFFFFFF);
    api.rendre(toile.get(), ouverte.get(), 0, 0, largeur, hauteur, 0, AVEC_ANNOTATIONS | ROUGE_D_ABORD);
    return image;
}

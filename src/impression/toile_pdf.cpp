/*
 * Draws printouts with libhpdf and hands the finished PDF over as one string of bytes. Drawing
 * calls act on the current page, so `nouvelle_page` comes before them. A text goes one way whether
 * it is measured or written: its face is found or loaded once for the document, characters that
 * the face can't write are replaced, letters are joined, and each character takes the font that
 * has it. No error handler is given to libhpdf, so a failed call only leaves an error code in the
 * document, which `charger_image` clears for a bad picture and `enregistrer` checks at the end.
 */
#include "impression/toile_pdf.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "impression/autres_fontes.h"
#include "impression/lettres_jointes.h"
#include "impression/sortie.h"
#include "utils/journal.h"

#include <hpdf.h>
#include <png.h>
#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace fs = std::filesystem;

namespace {

const Journal LOG("impression.toile_pdf");

/// The faces of the charter, and what replaces them all when one is missing.
struct PoliceCharte {
    // The name that callers give in `Ecriture::police`, and that of the font file too.
    std::string_view nom;
    const char* repli;
};
constexpr PoliceCharte CHARTE[] = {{charte_impression::F, "Helvetica"},
                                   {charte_impression::FB, "Helvetica-Bold"},
                                   {charte_impression::FS, "Helvetica-Bold"},
                                   {charte_impression::FN, "Helvetica-Bold"}};

// Returns the name under which the document knows the font, to be passed to `HPDF_GetFont`, or
// null when the file can't be loaded. HPDF_TRUE embeds the face in the PDF.
const char* charger_police(HPDF_Doc pdf, std::string_view nom) {
    const auto fichier = resource_path("assets/polices/" + std::string(nom) + ".ttf");
    return HPDF_LoadTTFontFromFile(pdf, fichiers::en_texte(fichier).c_str(), HPDF_TRUE);
}

bool charte_lisible() {
    // Tried once for the whole run, in a document of its own, so that a missing file leaves no
    // error in a real printout. One unreadable face is enough to give up all four: a page never
    // mixes the charter with its replacement.
    static const bool lisible = [] {
        HPDF_Doc essai = HPDF_New(nullptr, nullptr);
        const bool toutes = std::ranges::all_of(CHARTE, [&](const auto& p) { return charger_police(essai, p.nom) != nullptr; });
        HPDF_Free(essai);
        if (!toutes) LOG.avertir("Polices de la charte illisibles : les documents s'impriment en Helvetica");
        return toutes;
    }();
    return lisible;
}

constexpr char32_t INCONNU = '?';

/// A face as one document uses it.
struct Police {
    // Belongs to the `Document`, which stays at one address behind its `unique_ptr`, so the
    // pointer holds as long as the face does.
    AutresFontes* autres;
    HPDF_Font fonte = nullptr;
    std::map<char32_t, char> octets;  // of a face that every reader has: one byte a character, by code point
    // One place for each code point up to 0xFFFF; -1 marks a width not asked for yet.
    std::vector<short> largeurs = std::vector<short>(0x10000, -1);  // in thousandths of the size, once measured

    // Only the fallback to a standard face fills `octets`, so an empty table means a font file
    // written in UTF-8.
    bool embarquee() const { return octets.empty(); }
    // A font from `autres` goes before the face itself. Measuring and writing both choose through
    // here, which keeps widths true to what is printed.
    HPDF_Font fonte_de(char32_t c) const {
        HPDF_Font autre = autres->pour(c);
        return autre ? autre : fonte;
    }
    // The reference is into the cache: the first call for a character measures it, the next ones
    // read it back.
    int largeur(char32_t c) {
        short& l = largeurs[c];
        if (l < 0) l = static_cast<short>(HPDF_Font_GetUnicodeWidth(fonte_de(c), static_cast<HPDF_UNICODE>(c)));
        return l;
    }
    // Letters are joined before they are added up, since a joined form can have another width. A
    // total of 5,000 thousandths at size 10 makes 50 points.
    double largeur(std::u32string_view texte, double corps) {
        int total = 0;
        for (const char32_t c : lettres_jointes(texte)) total += largeur(c);
        return total * corps / 1000;
    }
    /// What the face can write of a text: one line, without the characters that it has no code for.
    std::u32string lisible(std::string_view texte) const {
        std::u32string points = en_points(texte);
        for (char32_t& c : points) {
            // Line breaks and tabs become blanks too. Each character is replaced by exactly one,
            // so the length of the text stays the same.
            if (c < ' ') c = ' ';
            if (c == U'↳' || c == U'▸') c = U'›';  // no face has them
            if (autres->pour(c)) continue;
            // An embedded face is limited to 0xFFFF, a standard one to the codes in its table.
            // Narrow and thin spaces turn into a plain blank, so a number grouped with them keeps
            // its gaps instead of showing "?".
            if (embarquee() ? c > 0xFFFF : !octets.contains(c)) c = c == U'\u202F' || c == U'\u2009' ? ' ' : INCONNU;
        }
        return points;
    }
    // Takes a run that is not empty and is written in a single font, as `points[0]` decides for
    // all of it. `octets.at` throws on a character without a code, so the text must have gone
    // through `lisible` first.
    std::string coder(std::u32string_view points) const {
        if (embarquee() || autres->pour(points[0])) return en_utf8(points);
        std::string codes;
        for (const char32_t c : points) codes += octets.at(c);
        return codes;
    }
};

// PDF wants colours from 0 to 1: 255 gives 1, 51 gives 0.2.
float canal(std::uint8_t valeur) {
    return static_cast<float>(valeur) / 255;
}
float reel(double valeur) {
    return static_cast<float>(valeur);
}

/// Decoded here: the writer's own reader ends the program on a damaged file.
HPDF_Image charger_png(HPDF_Doc pdf, const std::string& contenu) {
    // libpng wants this structure zeroed and its version set before the first call.
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&png, contenu.data(), contenu.size())) return nullptr;
    png.format = PNG_FORMAT_RGBA;
    // The size depends on the format chosen just above: four bytes a pixel, so 10 by 10 pixels
    // take 400.
    std::vector<HPDF_BYTE> pixels(PNG_IMAGE_SIZE(png)), couleurs, opacites;
    if (!png_image_finish_read(&png, nullptr, pixels.data(), 0, nullptr)) return nullptr;
    // PDF keeps transparency in an image of its own, so each pixel is split: three bytes to the
    // colours, the fourth to the opacities.
    for (std::size_t i = 0; i < pixels.size(); i += 4) {
        couleurs.insert(couleurs.end(), &pixels[i], &pixels[i] + 3);
        opacites.push_back(pixels[i + 3]);
    }
    HPDF_Image image = HPDF_LoadRawImageFromMem(pdf, couleurs.data(), png.width, png.height, HPDF_CS_DEVICE_RGB, 8);
    // A picture that is opaque throughout gets no mask, which would only make the file bigger.
    if (std::ranges::any_of(opacites, [](HPDF_BYTE a) { return a < 255; }))
        HPDF_Image_AddSMask(image, HPDF_LoadRawImageFromMem(pdf, opacites.data(), png.width, png.height, HPDF_CS_DEVICE_GRAY, 8));
    return image;
}

}  // namespace

// Everything that lives as long as one PDF. Pages, fonts and images are handles owned by `pdf`,
// and none may be used after it is freed. `autres` is built from `pdf` and must stay declared
// after it.
struct ToilePdf::Document {
    HPDF_Doc pdf = HPDF_New(nullptr, nullptr);
    HPDF_Page page = nullptr;  // the one being drawn
    std::vector<HPDF_Page> pages;
    AutresFontes autres{pdf};
    // `std::less<>` lets a `string_view` be looked up without making a string of it.
    std::map<std::string, Police, std::less<>> polices;

    ~Document() { HPDF_Free(pdf); }

    // Finds a face or prepares it on first use. A charter name falls back to its `repli` when the
    // charter can't be read; any other name goes to libhpdf as it is.
    Police& police(std::string_view nom) {
        if (const auto it = polices.find(nom); it != polices.end()) return it->second;
        const auto charte = std::ranges::find(CHARTE, nom, &PoliceCharte::nom);
        Police police{&autres};
        if (charte != std::end(CHARTE) && charte_lisible()) {
            police.fonte = HPDF_GetFont(pdf, charger_police(pdf, nom), "UTF-8");
        } else {
            const std::string standard{charte == std::end(CHARTE) ? nom : charte->repli};
            police.fonte = HPDF_GetFont(pdf, standard.c_str(), "WinAnsiEncoding");
            HPDF_Encoder codage = HPDF_GetEncoder(pdf, "WinAnsiEncoding");
            // Runs downwards so that, where two codes stand for the same character, the lower one
            // is written last and stays.
            for (int code = 0xFF; code >= ' '; --code)
                police.octets[HPDF_Encoder_GetUnicode(codage, static_cast<HPDF_UINT16>(code))] = static_cast<char>(code);
        }
        // A map doesn't move its elements, so references handed out earlier stay good when faces
        // are added.
        return polices.emplace(nom, std::move(police)).first->second;
    }

    // Colours are written only when they change.
    void remplir_en(Couleur c) {
        // The exact comparison of floats works because equal bytes give equal results in `canal`.
        const HPDF_RGBColor voulue{canal(c.r), canal(c.v), canal(c.b)}, presente = HPDF_Page_GetRGBFill(page);
        if (voulue.r != presente.r || voulue.g != presente.g || voulue.b != presente.b)
            HPDF_Page_SetRGBFill(page, voulue.r, voulue.g, voulue.b);
    }
    void tracer_en(const Trait& trait) {
        HPDF_Page_SetRGBStroke(page, canal(trait.couleur.r), canal(trait.couleur.v), canal(trait.couleur.b));
        HPDF_Page_SetLineWidth(page, reel(trait.epaisseur));
        const HPDF_UINT16 tirets[] = {static_cast<HPDF_UINT16>(trait.plein), static_cast<HPDF_UINT16>(trait.vide)};
        // Dashes are part of the page's state and would carry over to the next line, so a solid
        // line takes them away, but only when some are set.
        if (trait.plein > 0)
            HPDF_Page_SetDash(page, tirets, 2, 0);
        else if (HPDF_Page_GetDash(page).num_ptn > 0)
            HPDF_Page_SetDash(page, nullptr, 0, 0);
    }
    // Only lays the path, counter-clockwise from the lower edge; the caller fills or strokes it.
    void rectangle_arrondi(double x, double y, double l, double h, double rayon) {
        // The radius stops at half the shorter side, or the corners would overlap: a box of 10 by
        // 4 with a radius of 5 gets 2. `t` is counted from the corner, so a radius of 10 puts the
        // handles 4.477 from it.
        const double r = std::min({rayon, l / 2, h / 2}), t = r * 0.4477;  // where the handles of a quarter circle lie
        const auto vers = [&](double a, double b) { HPDF_Page_LineTo(page, reel(a), reel(b)); };
        const auto courbe = [&](double a, double b, double c, double d, double e, double f) {
            HPDF_Page_CurveTo(page, reel(a), reel(b), reel(c), reel(d), reel(e), reel(f));
        };
        HPDF_Page_MoveTo(page, reel(x + r), reel(y));
        vers(x + l - r, y);
        courbe(x + l - t, y, x + l, y + t, x + l, y + r);
        vers(x + l, y + h - r);
        courbe(x + l, y + h - t, x + l - t, y + h, x + l - r, y + h);
        vers(x + r, y + h);
        courbe(x + t, y + h, x, y + h - t, x, y + h - r);
        vers(x, y + r);
        courbe(x, y + t, x + t, y, x + r, y);
        HPDF_Page_ClosePath(page);
    }
};

ToilePdf::ToilePdf(std::string_view titre) : pdf_(std::make_unique<Document>()) {
    HPDF_SetCompressionMode(pdf_->pdf, HPDF_COMP_ALL);
    // Must come before anything asks for "UTF-8", which libhpdf doesn't know until then. The
    // current encoder set next is the one by which the title is read.
    HPDF_UseUTFEncodings(pdf_->pdf);
    HPDF_SetCurrentEncoder(pdf_->pdf, "UTF-8");
    if (!titre.empty()) HPDF_SetInfoAttr(pdf_->pdf, HPDF_INFO_TITLE, std::string(titre).c_str());
}

// Stands here because `unique_ptr` needs the whole `Document` to delete it.
ToilePdf::~ToilePdf() = default;

// Pages ------------------------------------------------------------------------------------------------------

void ToilePdf::nouvelle_page(FormatPage format) {
    pdf_->page = pdf_->pages.emplace_back(HPDF_AddPage(pdf_->pdf));
    HPDF_Page_SetWidth(pdf_->page, reel(format.largeur));
    HPDF_Page_SetHeight(pdf_->page, reel(format.hauteur));
}

int ToilePdf::nb_pages() const {
    return static_cast<int>(pdf_->pages.size());
}

// Goes back over pages already drawn and leaves the last one current. Numbers given to `dessiner`
// start at 1.
void ToilePdf::sur_chaque_page(const std::function<void(int, int)>& dessiner) {
    for (int i = 0; i < nb_pages(); ++i) {
        pdf_->page = pdf_->pages[static_cast<std::size_t>(i)];
        dessiner(i + 1, nb_pages());
    }
}

// Texts ------------------------------------------------------------------------------------------------------

void ToilePdf::texte(double x, double y, std::string_view texte, const Ecriture& ecriture, Alignement alignement, double angle) {
    Police& police = pdf_->police(ecriture.police);
    // The format takes 32,767 bytes at most; no page shows that many.
    const std::u32string ligne = police.lisible(premiers_caracteres(texte, 5000));
    if (ligne.empty()) return;
    // A text on the left needs no measuring. For one 80 points wide, `recul` is 40 when centred
    // and 80 when it ends at `x`.
    const double largeur = alignement == Alignement::GAUCHE ? 0 : police.largeur(ligne, ecriture.corps);
    const double recul = alignement == Alignement::CENTRE ? largeur / 2 : largeur;
    const double radians = angle * std::numbers::pi / 180, c = std::cos(radians), s = std::sin(radians);

    HPDF_Page page = pdf_->page;
    pdf_->remplir_en(ecriture.couleur);
    HPDF_Page_BeginText(page);
    // When turned, the text steps back along its own baseline: at 90 degrees the start moves down
    // by `recul` and `x` stays.
    if (angle == 0)
        HPDF_Page_MoveTextPos(page, reel(x - recul), reel(y));
    else
        HPDF_Page_SetTextMatrix(page, reel(c), reel(s), reel(-s), reel(c), reel(x - recul * c), reel(y - recul * s));
    const std::u32string formes = lettres_jointes(ligne);
    // Cuts the line into runs of one font. Showing a run moves the text position to its end, so
    // the next one follows without being placed.
    for (auto debut = formes.begin(); debut != formes.end();) {
        HPDF_Font fonte = police.fonte_de(*debut);
        const auto fin = std::find_if(debut, formes.end(), [&](char32_t c) { return police.fonte_de(c) != fonte; });
        // A font from `autres` is given the letters of the run before they are shown.
        if (fonte != police.fonte) AutresFontes::embarquer(fonte, {debut, fin});
        HPDF_Page_SetFontAndSize(page, fonte, reel(ecriture.corps));
        HPDF_Page_ShowText(page, police.coder({debut, fin}).c_str());
        debut = fin;
    }
    HPDF_Page_EndText(page);
}

double ToilePdf::largeur(std::string_view texte, const Ecriture& ecriture) {
    Police& police = pdf_->police(ecriture.police);
    return police.largeur(police.lisible(texte), ecriture.corps);
}

ToilePdf::Ecriture ToilePdf::ajuster(std::string_view texte, Ecriture ecriture, double largeur) {
    const double prise = this->largeur(texte, ecriture);
    // Width grows in step with size: 200 points at size 12 become size 9 for a width of 150. For a
    // width of 80 the size stops at 6, and the text still takes 100.
    if (prise > largeur) ecriture.corps *= std::max(largeur / prise, 0.5);
    return ecriture;
}

std::string ToilePdf::raccourcir(std::string_view texte, const Ecriture& ecriture, double largeur) {
    Police& police = pdf_->police(ecriture.police);
    std::u32string ligne = police.lisible(texte);
    double prise = police.largeur(ligne, ecriture.corps);
    // Two characters at least are needed below, where two are taken away before any check.
    if (prise <= largeur || ligne.size() < 2) return std::string(texte);
    // The sign takes the place of two characters at least, and may stay alone.
    const auto oter = [&] {
        prise -= police.largeur(ligne.back()) * ecriture.corps / 1000;
        ligne.pop_back();
    };
    // Works on a running width, without measuring the whole text at each step. With five letters
    // of 10, a sign of 10 and a width of 35: 60, then 40 after two letters, 30 after three, which
    // leaves two letters and "…".
    prise += police.largeur(U'…') * ecriture.corps / 1000;
    oter();
    do oter();
    while (prise > largeur && !ligne.empty());
    // Joined letters are not as wide as they were apart.
    while (!ligne.empty() && police.largeur(ligne + U'…', ecriture.corps) > largeur) ligne.pop_back();
    return en_utf8(ligne + U'…');
}

// Each paragraph ends with `finir`, so an empty one still gives an empty line.
std::vector<std::string> ToilePdf::replier(std::string_view texte, const Ecriture& ecriture, double largeur) {
    Police& police = pdf_->police(ecriture.police);
    const auto tient = [&](const std::u32string& ligne) { return police.largeur(ligne, ecriture.corps) <= largeur; };
    std::vector<std::string> lignes;
    for (const auto& paragraphe : decouper(texte, "\n")) {
        std::u32string ligne;
        const auto finir = [&] {
            lignes.push_back(en_utf8(ligne));
            ligne.clear();
        };
        for (const auto& morceau : mots_de_ligne(paragraphe)) {
            const std::u32string mot = police.lisible(morceau);
            if (mot.empty()) continue;
            if (!ligne.empty() && !tient(ligne + U' ' + mot)) finir();
            if (!ligne.empty()) ligne += U' ';
            // A word that didn't fit has already moved to a fresh line, so it breaks here only
            // when wider than a whole line. With letters of 10 and a width of 50, eight letters
            // give five, then three. A line takes one character at least, however narrow the
            // width.
            for (const char32_t c : mot) {
                if (!ligne.empty() && !tient(ligne + c)) finir();
                ligne += c;
            }
        }
        finir();
    }
    return lignes;
}

// Shapes and images ------------------------------------------------------------------------------------------

void ToilePdf::ligne(double x1, double y1, double x2, double y2, const Trait& trait) {
    // Colour, width and dashes come before the path: PDF allows no change of state between its
    // first point and its painting.
    pdf_->tracer_en(trait);
    HPDF_Page_MoveTo(pdf_->page, reel(x1), reel(y1));
    HPDF_Page_LineTo(pdf_->page, reel(x2), reel(y2));
    HPDF_Page_Stroke(pdf_->page);
}

void ToilePdf::boite(double x, double y, double largeur, double hauteur, const Boite& boite) {
    // Leaves before any path is begun, since one must be painted once it is laid.
    if (!boite.fond && !boite.contour) return;
    if (boite.fond) pdf_->remplir_en(*boite.fond);
    if (boite.contour) pdf_->tracer_en(*boite.contour);
    if (boite.rayon > 0)
        pdf_->rectangle_arrondi(x, y, largeur, hauteur, boite.rayon);
    else
        HPDF_Page_Rectangle(pdf_->page, reel(x), reel(y), reel(largeur), reel(hauteur));
    if (boite.fond && boite.contour)
        HPDF_Page_FillStroke(pdf_->page);
    else
        boite.fond ? HPDF_Page_Fill(pdf_->page) : HPDF_Page_Stroke(pdf_->page);
}

std::optional<ToilePdf::Image> ToilePdf::charger_image(const fs::path& chemin) {
    HPDF_Image image = nullptr;
    sans_echec("impression.toile_pdf", [&] {
        // A missing file reads as an empty text, which matches neither signature below. The kind
        // is told by the first bytes, not by the extension.
        const auto contenu = fichiers::lire(chemin).value_or("");
        if (contenu.starts_with("\x89PNG"))
            image = charger_png(pdf_->pdf, contenu);
        else if (contenu.starts_with("\xFF\xD8"))
            image = HPDF_LoadJpegImageFromMem(pdf_->pdf, reinterpret_cast<const HPDF_BYTE*>(contenu.data()),
                                              static_cast<HPDF_UINT>(contenu.size()));
    });
    if (image && HPDF_GetError(pdf_->pdf) == HPDF_OK)
        return Image{static_cast<double>(HPDF_Image_GetWidth(image)), static_cast<double>(HPDF_Image_GetHeight(image)), image};
    // Without this, one damaged picture would leave its error in the document and `enregistrer`
    // would refuse the whole printout.
    HPDF_ResetError(pdf_->pdf);
    return {};
}

void ToilePdf::image(const Image& image, double x, double y, double largeur, double hauteur) {
    HPDF_Page_DrawImage(pdf_->page, static_cast<HPDF_Image>(image.donnees), reel(x), reel(y), reel(largeur), reel(hauteur));
}

void ToilePdf::enregistrer(const fs::path& chemin) {
    HPDF_SaveToStream(pdf_->pdf);
    std::string contenu(HPDF_GetStreamSize(pdf_->pdf), '\0');
    // Holds the room available on the way in, the number of bytes read on the way out.
    auto taille = static_cast<HPDF_UINT32>(contenu.size());
    HPDF_ReadFromStream(pdf_->pdf, reinterpret_cast<HPDF_BYTE*>(contenu.data()), &taille);
    // Drawing calls don't look at their results, so what went wrong in them comes to light here,
    // before the output is written.
    if (const auto erreur = HPDF_GetError(pdf_->pdf); erreur != HPDF_OK) refuser_sortie("libhpdf " + std::to_string(erreur));
    ecrire_sortie(chemin, contenu);
}

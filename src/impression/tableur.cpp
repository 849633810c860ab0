/*
 * Writes an .xlsx workbook of one sheet by hand: XML parts, deflated with zlib, in a ZIP archive.
 * The constructor of Tableur writes the headings, then `ligne` turns each row into XML and feeds
 * it to a compressor, so a long list isn't held as text; meanwhile the widest content of each
 * column is noted. `enregistrer` can then write the head of the sheet, which needs those widths,
 * and put its compressed piece before that of the rows. It ends the rows' stream, so it comes last
 * and once. `ecrire_tableur` runs this sequence for a ready Tableau.
 */
#include "impression/tableur.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "impression/sortie.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <zlib.h>
#include <array>
#include <charconv>
#include <cmath>
#include <optional>
#include <stdexcept>

namespace {

// Spreadsheets refuse a sheet name over 31 characters and a cell text over 32767. The two widths
// are in characters.
constexpr std::size_t TITRE_MAX = 31, TEXTE_MAX = 32767, LARGEUR_MIN = 10, LARGEUR_MAX = 60;

/// What the format accepts as the name of a sheet: without []:*?/\ and with no apostrophe at its ends.
std::string nom_de_feuille(std::string_view titre) {
    std::string nom{titre};
    // "Ventes 01/02" becomes "Ventes 01-02".
    for (char& c : nom)
        if (std::string_view("[]:*?/\\").find(c) != std::string_view::npos) c = '-';
    // Cut before the apostrophes are looked for: the cut may itself leave one at the end.
    nom = premiers_caracteres(rogner(nom), TITRE_MAX);
    const auto debut = nom.find_first_not_of('\'');
    // Nothing left but apostrophes, or nothing at all: a sheet still needs a name.
    if (debut == std::string::npos) return "Export";
    return nom.substr(debut, nom.find_last_not_of('\'') - debut + 1);
}

/// What XML may hold: a workbook with anything else doesn't open.
constexpr bool est_permis(char32_t c) {
    // Leaves out control characters, carriage return among them, the surrogates, and U+FFFE and
    // U+FFFF.
    return c == '\n' || c == '\t' || (c >= 0x20 && c < 0xD800) || (c >= 0xE000 && c < 0xFFFE) || (c >= 0x10000 && c < 0x110000);
}

std::string en_xml(std::string_view texte) {
    std::string xml;
    // Works on code points, since `est_permis` judges characters and not bytes. A character that
    // isn't allowed is dropped without a trace; the others go back to UTF-8, ASCII by the short
    // way.
    for (const char32_t c : en_points(texte)) switch (c) {
            case '&': xml += "&amp;"; break;
            case '<': xml += "&lt;"; break;
            case '>': xml += "&gt;"; break;
            case '"': xml += "&quot;"; break;
            default:
                if (est_permis(c)) xml += c < 0x80 ? std::string(1, static_cast<char>(c)) : en_utf8({&c, 1});
        }
    return xml;
}

/// Fifteen digits, which are all that spreadsheets know: a sum of 70853.1 doesn't end with …00001.
std::string en_chiffres(double x) {
    // Forty characters hold fifteen digits with sign, point and exponent, so the result needs no
    // check. to_chars ignores the locale: the file needs a point even where the screen shows a
    // comma.
    std::array<char, 40> tampon;
    const auto r = std::to_chars(tampon.data(), tampon.data() + tampon.size(), x, std::chars_format::general, 15);
    return {tampon.data(), r.ptr};
}

/// Days since the first one that spreadsheets count, with the time as their fraction.
std::optional<double> en_jours(std::string_view texte) {
    const auto jour = Date::lire(texte);
    // Spreadsheets count a 29 February 1900 that never was, so this count agrees with theirs only
    // after it. Earlier years return nothing, and the cell is written as text.
    if (!jour || jour->annee < 1901) return {};
    // 2 January 2027 is day 46389; at 18:00 it is 46389.75.
    double jours = *jour - Date{1899, 12, 30};
    // Ten characters are a date alone. A longer text whose time can't be read still gives its day.
    if (const auto instant = texte.size() > 10 ? lire_instant(texte) : std::nullopt)
        jours += static_cast<double>((*instant - std::chrono::floor<std::chrono::days>(*instant)).count()) / 86400;
    return jours;
}

// The file -----------------------------------------------------------------------------------------------------------------

/// Compressed texts that can be put one after the other.
class Compresse {
public:
    Compresse() {
        // Without the header of the library: the archive has its own.
        if (deflateInit2(&flux_, Z_DEFAULT_COMPRESSION, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY) != Z_OK)
            throw std::bad_alloc();
    }
    ~Compresse() { deflateEnd(&flux_); }
    // zlib's inner state points back to its z_stream, so an object of this class has to stay where
    // it was built.
    Compresse(const Compresse&) = delete;
    Compresse& operator=(const Compresse&) = delete;

    void ajouter(std::string_view texte) {
        attente_ += texte;
        // Rows are gathered to some 64 KB before zlib is called.
        if (attente_.size() > 1 << 16) vider(Z_NO_FLUSH);
    }
    /// Ends the last text of a file; the others only come to the end of a byte.
    void finir(bool dernier) { vider(dernier ? Z_FINISH : Z_FULL_FLUSH); }

    // The compressed bytes. `controle` and `taille` describe the text before compression, as the
    // archive wants them. The three are complete only after `finir`.
    std::string octets;
    uLong controle = crc32(0, nullptr, 0);
    std::size_t taille = 0;

private:
    // Z_FULL_FLUSH ends on a whole byte without marking the end of the stream, so another piece
    // can follow; Z_FINISH marks it, and nothing may be added afterwards.
    void vider(int fin) {
        std::array<Bytef, 1 << 15> sortie;
        controle = crc32(controle, reinterpret_cast<const Bytef*>(attente_.data()), static_cast<uInt>(attente_.size()));
        taille += attente_.size();
        // zlib reads straight from `attente_`, which must stay untouched until the loop is over.
        flux_.next_in = reinterpret_cast<Bytef*>(attente_.data());
        flux_.avail_in = static_cast<uInt>(attente_.size());
        // A full output buffer may mean that more is waiting, so deflate is called again with the
        // same flush until it leaves room.
        do {
            flux_.next_out = sortie.data();
            flux_.avail_out = sortie.size();
            deflate(&flux_, fin);
            octets.append(reinterpret_cast<const char*>(sortie.data()), sortie.size() - flux_.avail_out);
        } while (flux_.avail_out == 0);
        attente_.clear();
    }

    // Zeroed before deflateInit2 looks at it: null allocators there make zlib use its own.
    z_stream flux_{};
    std::string attente_;
};

// A ZIP archive built in memory. Each part goes to `fichier_` with its header and is listed in
// `table_` at the same time; `finir` puts the table behind the parts.
class Archive {
public:
    void ajouter(std::string_view nom, std::string_view contenu) {
        Compresse c;
        c.ajouter(contenu);
        c.finir(true);
        ajouter(nom, c.octets, c.controle, c.taille);
    }
    // For a part that is already compressed: `controle` and `taille` are those of its plain text,
    // and `octets` must be a complete raw deflate stream.
    void ajouter(std::string_view nom, std::string_view octets, uLong controle, std::size_t taille) {
        // Taken before anything is appended: the table has to point to the start of the part's
        // header.
        const auto decalage = fichier_.size();
        // The fields that the part's header and its entry in the table have in common, in the same
        // order. Writing them from one place keeps the two in agreement.
        const auto commun = [&](std::string& s) {
            // Version, names in UTF-8, deflated, midnight of 1 January 1980.
            nombres(s, {{2, 20},
                        {2, 0x800},
                        {2, 8},
                        {2, 0},
                        {2, 0x21},
                        {4, controle},
                        {4, octets.size()},
                        {4, taille},
                        {2, nom.size()},
                        {2, 0}});
        };
        fichier_ += "PK\3\4";
        commun(fichier_);
        fichier_.append(nom).append(octets);
        table_ += "PK\1\2";
        nombres(table_, {{2, 20}});
        commun(table_);
        nombres(table_, {{2, 0}, {2, 0}, {2, 0}, {4, 0}, {4, decalage}});
        table_ += nom;
        ++parties_;
    }
    // Readers start from this closing record, which gives the number of parts, the size of the
    // table and where it begins. The archive is moved out and can't be used further.
    std::string finir() {
        const auto debut = fichier_.size();
        fichier_ += table_ + "PK\5\6";
        nombres(fichier_, {{2, 0}, {2, 0}, {2, parties_}, {2, parties_}, {4, table_.size()}, {4, debut}, {2, 0}});
        return std::move(fichier_);
    }

private:
    struct Nombre {
        int octets;
        std::size_t valeur;
    };
    // Lowest byte first, as ZIP requires: {2, 0x800} gives the bytes 00 08. Anything beyond the
    // stated width is dropped, so sizes and offsets must fit in 32 bits and the number of parts in
    // 16.
    static void nombres(std::string& s, std::initializer_list<Nombre> liste) {
        for (auto [octets, valeur] : liste)
            for (; octets > 0; --octets, valeur >>= 8) s += static_cast<char>(valeur & 0xFF);
    }

    std::string fichier_, table_;
    std::size_t parties_ = 0;
};

constexpr const char* ENTETE_XML = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)";

// The styles: for each format, one of plain rows and a bold one; the heading is the last ---------------------------------------

enum Format { GENERAL, ENTIER, MONTANT, JOUR, INSTANT, FORMATS };
constexpr int STYLE_ENTETE = 2 * FORMATS;

int style(Format format, LigneTableau::Rang rang) {
    // MONTANT is 2, so its plain rows take style 4 and its bold ones style 5. Any rank other than
    // DETAIL is bold.
    return 2 * format + (rang != LigneTableau::DETAIL);
}

std::string styles() {
    const std::string montant =
        affichage::decimales() ? "#,##0." + std::string(static_cast<std::size_t>(affichage::decimales()), '0') : "#,##0";
    std::string xml = ENTETE_XML;
    xml += R"(<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><numFmts count="4">)";
    // Numbers below 164 belong to the built-in formats. The four codes take 164 to 167 in the
    // order of the enum from ENTIER on, hence 163 + format below: JOUR, which is 3, gets 166.
    int numero = 164;
    for (const std::string& code : {std::string("#,##0"), montant, std::string("dd/mm/yyyy"), std::string("dd/mm/yyyy hh:mm")})
        xml += "<numFmt numFmtId=\"" + std::to_string(numero++) + "\" formatCode=\"" + code + "\"/>";
    // The first two fills are reserved by spreadsheets, so the heading's blue has to be the third.
    xml += R"(</numFmts><fonts count="3"><font><sz val="11"/><name val="Calibri"/></font>)"
           R"(<font><b/><sz val="11"/><name val="Calibri"/></font>)"
           R"(<font><b/><sz val="11"/><color rgb="FFFFFFFF"/><name val="Calibri"/></font></fonts>)"
           R"(<fills count="3"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill>)"
           R"(<fill><patternFill patternType="solid"><fgColor rgb="FF4472C4"/></patternFill></fill></fills>)"
           R"(<borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs><cellXfs count=")";
    xml += std::to_string(STYLE_ENTETE + 1) + "\">";
    // Nested in this order, the entries land exactly on the indexes that `style` computes. GENERAL
    // keeps the built-in format 0.
    for (int format = 0; format < FORMATS; ++format)
        for (const char* police : {"0", "1"})
            xml += "<xf numFmtId=\"" + std::to_string(format ? 163 + format : 0) + "\" fontId=\"" + police +
                   "\" fillId=\"0\" borderId=\"0\" xfId=\"0\" applyNumberFormat=\"1\" applyFont=\"1\"/>";
    return xml + R"(<xf numFmtId="0" fontId="2" fillId="2" borderId="0" xfId="0" applyFont="1" applyFill="1" applyAlignment="1">)"
                 R"(<alignment horizontal="center" vertical="center"/></xf></cellXfs></styleSheet>)";
}

std::string nom_de_colonne(std::size_t i) {
    std::string nom;
    // Base 26 without a zero, hence the shift by one: 0 is A, 25 is Z. For 27, i starts at 28 and
    // gives B, then becomes 1 and gives A: "AB".
    for (++i; i > 0; i = (i - 1) / 26) nom.insert(nom.begin(), static_cast<char>('A' + (i - 1) % 26));
    return nom;
}

}  // namespace

struct Tableur::Feuille {
    // The constructor of Tableur fills the first two members by position: keep them first and in
    // this order.
    std::vector<ColonneTableau> colonnes;
    std::string titre;
    std::vector<std::size_t> largeurs;
    std::size_t lignes = 0;  // with the headings
    Compresse rangees;
    std::string rangee = {};

    // The number goes up before the cells are written, because `ici` puts it in their references.
    void ouvrir() { rangee = "<row r=\"" + std::to_string(++lignes) + "\">"; }
    void fermer() { rangees.ajouter(rangee + "</row>"); }
    // Stops inside the style attribute: the caller adds the number and closes the quote.
    std::string ici(std::size_t colonne) const {
        return "<c r=\"" + nom_de_colonne(colonne) + std::to_string(lignes) + "\" s=\"";
    }
    // The text stands in the cell itself, so the workbook needs no table of shared strings.
    // xml:space keeps blanks at either end.
    void texte(std::size_t colonne, std::string_view contenu, int style) {
        elargir(colonne, nb_caracteres(contenu));
        rangee += ici(colonne) + std::to_string(style) + "\" t=\"inlineStr\"><is><t xml:space=\"preserve\">" +
                  en_xml(premiers_caracteres(contenu, TEXTE_MAX)) + "</t></is></c>";
    }
    // `longueur` is the width as displayed, which the digits in the file don't tell: a day is
    // written as 46389 but shown in ten characters.
    void nombre(std::size_t colonne, double x, int style, std::size_t longueur) {
        elargir(colonne, longueur);
        rangee += ici(colonne) + std::to_string(style) + "\"><v>" + en_chiffres(x) + "</v></c>";
    }
    void elargir(std::size_t colonne, std::size_t longueur) { largeurs[colonne] = std::max(largeurs[colonne], longueur); }

    void cellule(std::size_t i, const Value& v, LigneTableau::Rang rang) {
        const Donnee donnee = colonnes[i].donnee;
        const bool date = donnee == Donnee::DATE || donnee == Donnee::INSTANT;
        // Dates become numbers so that they sort and can be calculated with. A text that isn't a
        // readable date falls through and is kept as text.
        if (const auto jours = date && v.est_texte() ? en_jours(v.vue()) : std::nullopt)
            return nombre(i, *jours, style(donnee == Donnee::DATE ? JOUR : INSTANT, rang), donnee == Donnee::DATE ? 10 : 16);
        // A text stays text in whatever column it is, and a yes or no is written in words even
        // when stored as a number.
        if (v.est_texte() || (donnee == Donnee::OUI_NON && !v.est_null()))
            return texte(i, donnee == Donnee::MOIS ? v.texte() : affichage::valeur(v, donnee),
                         style(GENERAL, rang));  // months sort
        // Null, infinite and undefined values leave the cell out: XML has no number for them.
        if (!v.est_nombre() || !std::isfinite(v.reel())) return;
        const bool montant = donnee == Donnee::MONTANT || donnee == Donnee::COUT || donnee == Donnee::ECART;
        const Format format = montant ? MONTANT : donnee == Donnee::ENTIER ? ENTIER : GENERAL;
        nombre(i, v.reel(), style(format, rang), nb_caracteres(affichage::valeur(v, donnee)));
    }

    /// What stands before the rows, once their widths are known.
    std::string tete() const {
        std::string xml = ENTETE_XML;
        xml += R"(<worksheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><sheetViews><sheetView )"
               R"(tabSelected="1" workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" )"
               R"(state="frozen"/></sheetView></sheetViews>)";
        // An empty <cols> is not valid, so it is left out when there are no columns.
        if (!colonnes.empty()) xml += "<cols>";
        for (std::size_t i = 0; i < colonnes.size(); ++i) {
            const std::string n = std::to_string(i + 1);
            // Two characters of margin, then the limits: 5 gives 10, 20 gives 22 and 100 gives 60.
            xml += "<col min=\"" + n + "\" max=\"" + n + "\" width=\"" +
                   std::to_string(std::clamp(largeurs[i] + 2, LARGEUR_MIN, LARGEUR_MAX)) + "\" customWidth=\"1\"/>";
        }
        if (!colonnes.empty()) xml += "</cols>";
        return xml + "<sheetData>";
    }
};

Tableur::Tableur(std::vector<ColonneTableau> colonnes, std::string_view titre)
    : feuille_(std::make_unique<Feuille>(std::move(colonnes), nom_de_feuille(titre))) {
    auto& f = *feuille_;
    // The widths must exist before the first cell: `elargir` indexes them without a check.
    f.largeurs.resize(f.colonnes.size());
    f.ouvrir();
    for (std::size_t i = 0; i < f.colonnes.size(); ++i) f.texte(i, tr(f.colonnes[i].titre), STYLE_ENTETE);
    f.fermer();
}

Tableur::~Tableur() = default;

void Tableur::ligne(const std::vector<Value>& valeurs, LigneTableau::Rang rang) {
    auto& f = *feuille_;
    f.ouvrir();
    // Values beyond the last column are ignored; a short row just ends early.
    for (std::size_t i = 0; i < std::min(valeurs.size(), f.colonnes.size()); ++i) f.cellule(i, valeurs[i], rang);
    f.fermer();
}

std::size_t Tableur::nb_lignes() const {
    return feuille_->lignes - 1;
}

void Tableur::enregistrer(const std::filesystem::path& chemin) {
    auto& f = *feuille_;
    Archive archive;
    const std::string entete = ENTETE_XML;
    archive.ajouter("[Content_Types].xml",
                    entete +
                        R"(<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">)"
                        R"(<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>)"
                        R"(<Default Extension="xml" ContentType="application/xml"/><Override PartName="/xl/workbook.xml" )"
                        R"(ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/>)"
                        R"(<Override PartName="/xl/worksheets/sheet1.xml" )"
                        R"(ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml"/>)"
                        R"(<Override PartName="/xl/styles.xml" )"
                        R"(ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.styles+xml"/></Types>)");
    const std::string liens = entete + R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">)";
    const auto lien = [](const char* id, const char* genre, const char* cible) {
        return std::string("<Relationship Id=\"") + id +
               "\" Type=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships/" + genre + "\" Target=\"" + cible +
               "\"/>";
    };
    archive.ajouter("_rels/.rels", liens + lien("rId1", "officeDocument", "xl/workbook.xml") + "</Relationships>");
    archive.ajouter("xl/workbook.xml",
                    entete +
                        R"(<workbook xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" )"
                        R"(xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"><sheets><sheet name=")" +
                        en_xml(f.titre) + R"(" sheetId="1" r:id="rId1"/></sheets></workbook>)");
    // The workbook names its sheet by rId1, so this link must keep that id.
    archive.ajouter("xl/_rels/workbook.xml.rels", liens + lien("rId1", "worksheet", "worksheets/sheet1.xml") +
                                                      lien("rId2", "styles", "styles.xml") + "</Relationships>");
    archive.ajouter("xl/styles.xml", styles());
    // The head is compressed apart and left unfinished, so that a reader passes from it into the
    // rows as if they were one stream.
    Compresse tete;
    tete.ajouter(f.tete());
    tete.finir(false);
    // The closing tags go in as the last text of the rows, before their stream is ended.
    f.rangees.ajouter("</sheetData></worksheet>");
    f.rangees.finir(true);
    // The checksum of the joined text is worked out from those of the two pieces; for that
    // crc32_combine needs the plain length of the second.
    archive.ajouter("xl/worksheets/sheet1.xml", tete.octets + f.rangees.octets,
                    crc32_combine(tete.controle, f.rangees.controle, static_cast<z_off_t>(f.rangees.taille)),
                    tete.taille + f.rangees.taille);
    ecrire_sortie(chemin, archive.finir());
}

void ecrire_tableur(const std::filesystem::path& chemin, const Tableau& tableau) {
    Tableur tableur(tableau.colonnes, tableau.titre);
    for (const auto& ligne : tableau.lignes) tableur.ligne(ligne.valeurs, ligne.rang);
    // The totals are an ordinary row after the others, bold by its rank.
    if (!tableau.totaux.empty()) tableur.ligne(tableau.totaux, LigneTableau::TOTAL);
    tableur.enregistrer(chemin);
}

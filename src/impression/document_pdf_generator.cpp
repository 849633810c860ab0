/*
 * Lays out a commercial document on A4 pages and writes it as a PDF. The constructor only
 * measures: it settles the shared text sizes, wraps the designations, prepares the lines under the
 * table and works out their height. generate then draws from these results, starting with the head
 * and the references, which say where the table begins, then the pages cut by paginer, then the
 * totals and closing texts on the last one. Heights count upwards from the foot of the page, so
 * drawing downwards lowers y. Measuring and drawing share constants and must change together.
 */
#include "impression/document_pdf_generator.h"

#include "base/textes.h"
#include "impression/conditions_vente.h"
#include "impression/nombres_imprimes.h"
#include "impression/societe_imprimee.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using namespace charte_impression;
using namespace marges;
using affichage::montant;
using nombres_imprimes::quantite;

namespace {

constexpr double PLANCHER = 75 * MM, BAS = 24 * MM;  // of rows, and of all that stands above the footer
constexpr double HAUTEUR_TITRES = 7 * MM, INTERLIGNE = 4.3 * MM, MARGE_RANGEE = 1.7 * MM;
constexpr double RETRAIT = 2 * MM;  // between a text and the side of its column
constexpr double MOITIE = CORPS * 0.45, DROITE_TOTAUX = DROITE - MOITIE;
constexpr double SOUS_TABLE = 1 * MM;  // between the table and the totals
constexpr double RANG_TOTAL = 6 * MM, HAUTEUR_TTC = 8 * MM, RANG_TAXE = 4 * MM, TITRES_TAXES = 14 * MM;

constexpr double INTERLIGNE_MENTIONS = 3.6 * MM;
const ToilePdf::Ecriture MENTION{F, 8, ATTENUE};

// Index of the column flagged longue, whose text is wrapped. Without such a column it would be the
// size of the array, one past the last, so COLONNES_DOCUMENT needs one.
const std::size_t DESIGNATION =
    static_cast<std::size_t>(std::ranges::find_if(COLONNES_DOCUMENT, &ColonneImprimee::longue) - COLONNES_DOCUMENT.begin());
// The last column: the label of a subtotal may run up to its left side.
constexpr std::size_t TOTAL = COLONNES_DOCUMENT.size() - 1;

// Left side of a column: GAUCHE plus the shares of CORPS taken by the columns before it. With
// parts of 0.1 and 0.4 in front, column 2 begins at GAUCHE + CORPS * 0.5.
double gauche(std::size_t colonne) {
    double x = GAUCHE;
    for (std::size_t i = 0; i < colonne; ++i) x += CORPS * COLONNES_DOCUMENT[i].part;
    return x;
}

// An empty value gives an empty text, label included, by which the callers know that the line is
// to be left out.
std::string intitule(const std::string& libelle, const std::string& valeur) {
    return valeur.empty() ? "" : libelle + " " + valeur;
}

}  // namespace

DocumentPDFGenerator::DocumentPDFGenerator(std::filesystem::path output_path, const DocumentImprime& document,
                                           Conditions conditions)
    : output_path_(std::move(output_path)),
      d_(document),
      conditions_(conditions),
      toile_(document.titre + " " + document.numero) {
    // Names are written a little smaller, all alike, where that spares some of them a second line.
    for (const LigneImprimee& ligne : d_.lignes) {
        if (ligne.genre != LigneImprimee::ARTICLE) continue;
        const double place = CORPS * COLONNES_DOCUMENT[DESIGNATION].part - 2 * RETRAIT - 0.5;  // what just fits is not cut
        // Each name starts from the size reached so far, so one pass finds a size for all. A name
        // that would need less than 9 is passed over and wraps instead: results of 9.6, 8.2 and
        // 9.3 leave the names at 9.3.
        const double corps = toile_.ajuster(ligne.designation, {F, corps_noms_}, place).corps;
        if (corps >= 9) corps_noms_ = corps;
    }
    // A second pass, because wrapping needs the final corps_noms_: names wrapped at one size and
    // drawn at another would no longer match their column.
    for (const LigneImprimee& ligne : d_.lignes) {
        // The width depends on what the row leaves free: a subtotal runs up to the last column, a
        // title over the whole table, and an article keeps to its own column.
        const double place = ligne.genre == LigneImprimee::SOUS_TOTAL ? gauche(TOTAL) - GAUCHE
                             : ligne.genre == LigneImprimee::TITRE    ? CORPS
                                                                      : CORPS * COLONNES_DOCUMENT[DESIGNATION].part;
        // The indent, 5 mm at level 2 and RETRAIT otherwise, is the one that dessiner_rangee puts
        // before the text. The second RETRAIT is the gap on the right.
        auto textes =
            toile_.replier(ligne.designation, ecriture_du_nom(ligne), place - (ligne.niveau == 2 ? 5 * MM : RETRAIT) - RETRAIT);
        // An empty designation still counts as one line, since the other columns write on it. One
        // line makes a row of 4.3 + 1.7 = 6 mm, three make 14.6 mm.
        const double hauteur = std::max<double>(1, static_cast<double>(textes.size())) * INTERLIGNE + MARGE_RANGEE;
        rangees_.push_back({ligne, std::move(textes), hauteur});
        // Codes stand under one another in one size, unless one is very long.
        const ColonneImprimee& codes = COLONNES_DOCUMENT.front();
        // This size is read only while drawing, when all rows have been seen, so it can settle in
        // the same loop. A code that would need less than 7 leaves the others alone and is shrunk
        // by itself in dessiner_rangee.
        const double corps = toile_.ajuster(codes.texte(ligne), {F, corps_codes_}, CORPS * codes.part - 2 * RETRAIT).corps;
        if (corps >= 7) corps_codes_ = corps;
    }

    const auto& t = d_.totaux;
    sommes_ = {{tr_impression("TOTAL HT"), montant(t.ht)}};
    if (t.remise != 0) {
        // The discount is split in two: the part at the foot, never more than the whole, and the
        // rest. With remise 150 and remise_pied 50 the rows are 100, 50, and a net of ht - 150. A
        // rest under 0.005 is a leftover of floating-point subtraction and gets no row.
        const double pied = std::min(t.remise, t.remise_pied);
        if (t.remise - pied >= 0.005) sommes_.emplace_back(tr_impression("REMISE"), "- " + montant(t.remise - pied));
        if (pied != 0)
            sommes_.emplace_back(tr_impression("REMISE DE PIED {taux} %", {{"taux", quantite(t.taux_pied)}}),
                                 "- " + montant(pied));
        sommes_.emplace_back(tr_impression("NET HT"), montant(t.ht - t.remise));
    }
    if (t.taxes != 0) sommes_.emplace_back(tr_impression("TOTAL TAXES"), montant(t.taxes));

    if (!d_.lettres.empty()) {
        const ToilePdf::Ecriture ecriture{FS, 10};
        lettres_ = {d_.arrete + " " + d_.lettres};
        // Introduction and amount share one line when they fit. Otherwise the introduction stands
        // alone on the first line and only the amount is wrapped below it.
        if (toile_.largeur(lettres_[0], ecriture) > CORPS) {
            lettres_ = toile_.replier(d_.lettres, ecriture, CORPS);
            lettres_.insert(lettres_.begin(), d_.arrete);
        }
    }
    // Trimming comes first, so that notes made of blanks take no line and blanks don't use up the
    // 120 characters.
    if (!rogner(d_.notes).empty()) notes_ = toile_.replier(premiers_caracteres(rogner(d_.notes), 120), {F, 9}, CORPS);

    for (const auto& mention : d_.mentions)
        for (auto& ligne : toile_.replier(mention, MENTION, CORPS)) mentions_.push_back(std::move(ligne));

    // The taxes and the sums stand side by side, so the taller one counts. Three taxes take 4 + 14
    // + 3 * 4 = 30 mm, two sums and the final total 2 * 6 + 8 = 20 mm: the height is 30 mm.
    // sommes_ must be complete by now.
    const double taxes = d_.taxes.empty() ? 0 : 4 * MM + TITRES_TAXES + static_cast<double>(d_.taxes.size()) * RANG_TAXE;
    hauteur_totaux_ = std::max(taxes, static_cast<double>(sommes_.size()) * RANG_TOTAL + HAUTEUR_TTC);
    // The steps of 5 mm and INTERLIGNE_MENTIONS are those by which generate moves down from line
    // to line; a change in one place only would let these texts run into the footer or leave a
    // hole.
    const double textes = static_cast<double>(lettres_.size() + notes_.size()) * 5 * MM +
                          static_cast<double>(mentions_.size()) * INTERLIGNE_MENTIONS + SOUS_TABLE + 2 * MM;
    // The last row may not go below this. With 30 mm of totals and 43.8 mm of texts it is 24 + 30
    // + 43.8 = 97.8 mm; short documents keep to PLANCHER.
    plancher_ = std::max(PLANCHER, BAS + hauteur_totaux_ + textes);
}

void DocumentPDFGenerator::generate() {
    toile_.nouvelle_page();
    dessiner_entete();
    dessiner_destinataire();
    // The table can be cut into pages only once its top is known, and that depends on whether the
    // references take a band. HAUT - 51 mm is 2 mm under the box of the recipient.
    const auto pages = paginer(dessiner_references(HAUT - 51 * MM));
    for (std::size_t i = 0; i < pages.size(); ++i) {
        // The first page already exists and has its full head; the following ones get only a line
        // with title, number and page number, 3 mm above the table.
        if (i > 0) {
            toile_.nouvelle_page();
            const std::string suite = d_.titre + " — " + d_.numero;
            toile_.texte(GAUCHE, 278 * MM, suite, toile_.ajuster(suite, {FB, 11}, CORPS - 15 * MM));
            toile_.texte(DROITE, 278 * MM, std::to_string(i + 1), {F, 9}, Alignement::DROITE);
        }
        dessiner_table(pages[i]);
        // The last table page gets its footer further down, after the totals.
        if (i + 1 < pages.size()) dessiner_pied();
    }
    // paginer returns one page at least, even for a document without rows, so back() is valid.
    double y = pages.back().bas;
    // The title band of the taxes rises 4 mm above the height it is given, hence the extra 4 mm.
    if (!d_.taxes.empty()) dessiner_taxes(y - SOUS_TABLE - 4 * MM);
    dessiner_sommes(y - SOUS_TABLE);
    // From here y is a baseline, so the first line goes 6 mm under the taller of the two blocks.
    y -= hauteur_totaux_ + SOUS_TABLE + 6 * MM;
    for (const auto& ligne : lettres_) toile_.texte(GAUCHE, y, ligne, {FS, 10}), y -= 5 * MM;
    for (const auto& ligne : notes_) toile_.texte(GAUCHE, y, ligne, {F, 9, ATTENUE}), y -= 5 * MM;
    for (const auto& ligne : mentions_) toile_.texte(GAUCHE, y, ligne, MENTION), y -= INTERLIGNE_MENTIONS;
    // The footer has to come before the conditions: they open a new page, and what is drawn
    // afterwards lands there. The call below then serves the last page, whichever it is.
    if (conditions_ == AVEC_CONDITIONS) {
        dessiner_pied();
        dessiner_conditions();
    }
    dessiner_pied();
    toile_.enregistrer(output_path_);
}

// The head of the first page ----------------------------------------------------------------------------------

void DocumentPDFGenerator::dessiner_entete() {
    dessiner_societe(toile_, d_.societe, 1.5);
    // Title and number shrink to stay 4 mm clear of the recipient's box, which begins at
    // DROITE_TOTAUX.
    const double place = DROITE_TOTAUX - GAUCHE - 4 * MM;
    const std::string titre = d_.titre.empty() ? "DOCUMENT" : majuscules(d_.titre);
    toile_.texte(GAUCHE, HAUT - 30 * MM, titre, toile_.ajuster(titre, {FN, 16}, place));
    const std::string numero = d_.numero.empty() ? tr_impression("(brouillon)") : d_.numero;
    toile_.texte(GAUCHE, HAUT - 36 * MM, numero, toile_.ajuster(numero, {FB, 12}, place));
    double y = HAUT - 42 * MM;
    // y moves only for a line that is written, so a due date without a date takes the first place.
    for (const auto& ligne : {intitule(tr_impression("Date :"), d_.date), intitule(tr_impression("Échéance :"), d_.echeance)})
        if (!ligne.empty()) toile_.texte(GAUCHE, y, ligne, {F, 10}), y -= 5 * MM;
}

void DocumentPDFGenerator::dessiner_destinataire() {
    // The 25 mm are shared out closely. Under a name on one line, two address lines and the NIF
    // end 21.9 mm below the top; under a name on two lines, one address line and the NIF end at
    // 22.1 mm. More lines would leave the box.
    constexpr double BAS_BOITE = HAUT - 49 * MM, HAUTEUR = 25 * MM, TEXTE = DROITE_TOTAUX + 3 * MM, PLACE = MOITIE - 6 * MM;
    toile_.boite(DROITE_TOTAUX, BAS_BOITE, MOITIE, HAUTEUR, {.fond = FOND, .contour = {{0.5, NAVY}}, .rayon = 2 * MM});
    double y = BAS_BOITE + HAUTEUR - 5 * MM;
    toile_.texte(TEXTE, y, d_.titre_tiers(), {FB, 9});
    y -= 5.3 * MM;
    const ToilePdf::Ecriture petite{F, 9, ATTENUE};
    auto lignes = toile_.replier(d_.tiers_adresse, petite, PLACE);
    // The second line takes in the third and is shortened to fit; what follows the third is
    // dropped.
    if (lignes.size() > 2) lignes = {lignes[0], toile_.raccourcir(lignes[1] + " " + lignes[2], petite, PLACE)};
    auto nom = toile_.ajuster(d_.tiers_nom, {FB, 11}, PLACE);
    // From 8 upwards the name stays on one line at the size found. Below that it is set at 9 and
    // wrapped, and whatever exceeds the first line is joined again and cut to fit the second.
    if (nom.corps >= 8) {
        toile_.texte(TEXTE, y, d_.tiers_nom, nom);
    } else {  // over two lines, and the address on one
        nom.corps = 9;
        const auto noms = toile_.replier(d_.tiers_nom, nom, PLACE);
        toile_.texte(TEXTE, y, noms[0], nom);
        std::string suite = noms.size() > 1 ? noms[1] : "";
        for (std::size_t i = 2; i < noms.size(); ++i) suite += " " + noms[i];
        toile_.texte(TEXTE, y -= 3.8 * MM, toile_.raccourcir(suite, nom, PLACE), nom);
        if (lignes.size() > 1) lignes = {toile_.raccourcir(lignes[0] + " " + lignes[1], petite, PLACE)};
    }
    if (!d_.tiers_nif.empty()) lignes.push_back(toile_.raccourcir("NIF : " + d_.tiers_nif, petite, PLACE));
    // An empty text would still take its 3.6 mm and leave a gap above the NIF.
    std::erase(lignes, "");
    y -= 0.8 * MM;
    for (const auto& ligne : lignes) toile_.texte(TEXTE, y -= 3.6 * MM, ligne, petite);
}

// Without reference and subject nothing is drawn and y comes back unchanged, so the table moves
// up. Otherwise the band takes 7 mm and the gap under it 3 mm.
double DocumentPDFGenerator::dessiner_references(double y) {
    std::vector<std::string> textes{intitule(tr_impression("Réf :"), d_.reference), intitule(tr_impression("Objet :"), d_.objet)};
    std::erase(textes, "");
    if (textes.empty()) return y;
    const std::string texte = joindre(textes, "   |   ");
    const auto ecriture = toile_.ajuster(texte, {F, 9}, CORPS - 6 * MM);
    toile_.boite(GAUCHE, y - 7 * MM, CORPS, 7 * MM, {.fond = FOND});
    toile_.texte(GAUCHE + 3 * MM, y - 4.7 * MM, toile_.raccourcir(texte, ecriture, CORPS - 6 * MM), ecriture);
    return y - 10 * MM;
}

// The lines ---------------------------------------------------------------------------------------------------

ToilePdf::Ecriture DocumentPDFGenerator::ecriture_du_nom(const LigneImprimee& ligne) const {
    return ligne.niveau ? ToilePdf::Ecriture{FB, 10} : ToilePdf::Ecriture{F, corps_noms_};
}

std::vector<DocumentPDFGenerator::PageTable> DocumentPDFGenerator::paginer(double haut) const {
    // The first page exists before any row is placed, and each page reserves the height of the
    // column titles.
    std::vector<PageTable> pages{{0, 0, haut, 0}};
    double y = haut - HAUTEUR_TITRES;
    for (std::size_t i = 0; i < rangees_.size(); ++i) {
        // Titles stay with the row that follows them, and subtotals with the one before.
        double besoin = 0;
        // From row i, j runs over the block that may not be parted, and besoin is its height. A
        // title, an article and a subtotal of 6 mm each need 18 mm: at y = 40 mm they would end at
        // 22, under BAS, so the title already goes to the next page although it would fit alone.
        std::size_t j = i;
        const auto est = [&](LigneImprimee::Genre genre) { return j < rangees_.size() && rangees_[j].ligne.genre == genre; };
        while (est(LigneImprimee::TITRE)) besoin += rangees_[j++].hauteur;
        if (j < rangees_.size()) besoin += rangees_[j++].hauteur;
        while (est(LigneImprimee::SOUS_TOTAL)) besoin += rangees_[j++].hauteur;
        // Only the last rows stand above the totals.
        if (y - besoin < (j == rangees_.size() ? plancher_ : BAS) && i > pages.back().debut) {
            pages.back().bas = y;
            pages.push_back({i, i, 275 * MM, 0});
            y = pages.back().haut - HAUTEUR_TITRES;
        }
        // Only row i is placed; the next turn measures the rest of the block again. The test on
        // debut above gives each page at least one row, so a block taller than a page is split
        // instead of opening pages without end.
        y -= rangees_[i].hauteur;
        pages.back().fin = i + 1;
    }
    // When the rows end higher, the frame of the last page is drawn down to plancher_, and the
    // totals stand at the same height.
    pages.back().bas = std::min(y, plancher_);
    return pages;
}

void DocumentPDFGenerator::dessiner_table(const PageTable& page) {
    const double sous_titres = page.haut - HAUTEUR_TITRES;
    toile_.boite(GAUCHE, sous_titres, CORPS, HAUTEUR_TITRES, {.fond = FOND});
    double y = sous_titres;
    // The backgrounds are painted in a pass of their own, before the watermark and the texts,
    // because a later fill would cover them.
    for (std::size_t i = page.debut; i < page.fin; ++i) {
        y -= rangees_[i].hauteur;
        if (rangees_[i].ligne.niveau == 1) toile_.boite(GAUCHE, y, CORPS, rangees_[i].hauteur, {.fond = FOND});
    }
    if (!d_.filigrane.empty())
        toile_.texte(CENTRE, (sous_titres + page.bas) / 2, d_.filigrane, {FN, 52, FILIGRANE}, Alignement::CENTRE, 35);

    for (std::size_t i = 0; i < COLONNES_DOCUMENT.size(); ++i) {
        const std::string titre = tr_impression(COLONNES_DOCUMENT[i].titre);
        const double largeur = CORPS * COLONNES_DOCUMENT[i].part;
        toile_.texte(gauche(i) + largeur / 2, sous_titres + 2.2 * MM, titre, toile_.ajuster(titre, {FB, 10}, largeur - RETRAIT),
                     Alignement::CENTRE);
        if (i > 0) toile_.ligne(gauche(i), sous_titres, gauche(i), page.haut, {0.3});
    }
    y = sous_titres;
    for (std::size_t i = page.debut; i < page.fin; ++i) {
        dessiner_rangee(rangees_[i], y);
        y -= rangees_[i].hauteur;
    }
    // Under the last row the separators go on down to the frame, so the empty part keeps its
    // columns.
    if (y > page.bas)
        for (std::size_t i = 1; i < COLONNES_DOCUMENT.size(); ++i) toile_.ligne(gauche(i), page.bas, gauche(i), y, {0.3});
    toile_.boite(GAUCHE, page.bas, CORPS, page.haut - page.bas, {.contour = {{0.6, NAVY}}});
}

// y is the top of the row. The first line of the designation and the texts of the other columns
// share the baseline y - INTERLIGNE; further lines go below it.
void DocumentPDFGenerator::dessiner_rangee(const Rangee& r, double y) {
    const LigneImprimee& ligne = r.ligne;
    const ToilePdf::Ecriture ecriture{ligne.niveau ? FB : F, 10}, nom = ecriture_du_nom(ligne);
    const double bas = y - r.hauteur;
    const double x = ligne.niveau ? GAUCHE + (ligne.niveau == 2 ? 5 * MM : RETRAIT) : gauche(DESIGNATION) + RETRAIT;
    for (std::size_t i = 0; i < r.textes.size(); ++i)
        toile_.texte(x, y - static_cast<double>(i + 1) * INTERLIGNE, r.textes[i], nom);
    for (std::size_t i = 0; i < COLONNES_DOCUMENT.size(); ++i) {
        const ColonneImprimee& colonne = COLONNES_DOCUMENT[i];
        // The long column is already written above, from the wrapped lines.
        const std::string texte = colonne.longue ? "" : colonne.texte(ligne);
        const double place = CORPS * colonne.part - 2 * RETRAIT;
        const bool a_gauche = colonne.alignement == Alignement::GAUCHE;
        // Only the first column uses the common size of the codes; the others start from 10 and
        // shrink one by one.
        const ToilePdf::Ecriture voulue{ecriture.police, i ? ecriture.corps : corps_codes_};
        if (!texte.empty())
            toile_.texte(gauche(i) + RETRAIT + (a_gauche ? 0 : place), y - INTERLIGNE, texte,
                         toile_.ajuster(texte, voulue, place), colonne.alignement);
        // Titles and subtotals run over the columns that they leave empty.
        if (i > 0 && (ligne.genre == LigneImprimee::ARTICLE || (ligne.genre == LigneImprimee::SOUS_TOTAL && i == TOTAL)))
            toile_.ligne(gauche(i), bas, gauche(i), y, {0.3});
    }
    toile_.ligne(GAUCHE, bas, DROITE, bas, {0.3});
}

// Under the table ---------------------------------------------------------------------------------------------

void DocumentPDFGenerator::dessiner_taxes(double y) {
    constexpr double BASE = GAUCHE + MOITIE * 0.7 - 1 * MM, MONTANT = GAUCHE + MOITIE - 1 * MM;
    toile_.boite(GAUCHE, y - 2 * MM, MOITIE, 6 * MM, {.fond = FOND});
    toile_.texte(GAUCHE + 3 * MM, y - 0.5 * MM, tr_impression("DÉTAIL DES TAXES"), {FB, 11});
    toile_.boite(GAUCHE, y - 9 * MM, MOITIE, 5 * MM, {.fond = FOND});
    // Gives headings and rows the same three columns: the label from the left, cut at 45 % of the
    // block, and both amounts ending at fixed right sides.
    const auto ligne = [&](double bas, const std::string& libelle, const std::string& base, const std::string& valeur,
                           const ToilePdf::Ecriture& e) {
        toile_.texte(GAUCHE + 1 * MM, bas, toile_.raccourcir(libelle, e, MOITIE * 0.45), e);
        toile_.texte(BASE, bas, base, e, Alignement::DROITE);
        toile_.texte(MONTANT, bas, valeur, e, Alignement::DROITE);
    };
    ligne(y - 7.5 * MM, tr_impression("Taxe"), tr_impression("Base HT"), tr_impression("Montant"), {FB, 8});
    y -= TITRES_TAXES - 1 * MM;
    for (const auto& taxe : d_.taxes) {
        ligne(y, taxe.libelle, montant(taxe.base_ht), montant(taxe.montant), {F, 8});
        y -= RANG_TAXE;
    }
}

void DocumentPDFGenerator::dessiner_sommes(double y) {
    constexpr double LIBELLE = DROITE_TOTAUX + RETRAIT, VALEUR = DROITE - RETRAIT;
    // Lowers y to the bottom of the row before writing, so after a call y is where the next row
    // begins and where the rule is drawn. The amount shrinks to what the label leaves, less 3 mm,
    // and so doesn't run into it.
    const auto rang = [&](double hauteur, const std::string& libelle, const std::string& valeur, const ToilePdf::Ecriture& e) {
        y -= hauteur;
        toile_.texte(LIBELLE, y + 2 * MM, libelle, e);
        const double reste = VALEUR - LIBELLE - toile_.largeur(libelle, e) - 3 * MM;
        toile_.texte(VALEUR, y + 2 * MM, valeur, toile_.ajuster(valeur, e, reste), Alignement::DROITE);
    };
    for (const auto& [libelle, valeur] : sommes_) {
        rang(RANG_TOTAL, libelle, valeur, {F, 10});
        toile_.ligne(DROITE_TOTAUX, y, DROITE, y, {0.6, TRAIT, 1, 2});
    }
    // The background comes before rang, which writes on it; y is still the top of this row, hence
    // the subtraction.
    toile_.boite(DROITE_TOTAUX, y - HAUTEUR_TTC, MOITIE, HAUTEUR_TTC, {.fond = FOND_TOTAL});
    toile_.ligne(DROITE_TOTAUX, y, DROITE, y, {1.2, BLEU});
    rang(HAUTEUR_TTC, tr_impression("TOTAL TTC"), montant(d_.totaux.ttc) + " " + d_.devise(), {FN, 12});
}

void DocumentPDFGenerator::dessiner_pied() {
    dessiner_pied_legal(toile_, d_.societe, {.corps = 8});
    if (conditions_ == AVEC_CONDITIONS)
        toile_.texte(A4.largeur / 2, 8 * MM, tr_impression("Voir conditions de vente et de garanties au dos de cette facture."),
                     {FS, 7.5, ATTENUE}, Alignement::CENTRE);
}

void DocumentPDFGenerator::dessiner_conditions() {
    constexpr double BAS_TEXTE = 25 * MM;
    toile_.nouvelle_page();
    dessiner_societe(toile_, d_.societe, 0.4);
    double y = HAUT - 30 * MM;
    toile_.texte(CENTRE, y, tr_impression("CONDITIONS GÉNÉRALES DE VENTE ET DE GARANTIE"), {FB, 12}, Alignement::CENTRE);
    toile_.ligne(GAUCHE, y - 4 * MM, DROITE, y - 4 * MM, {0.3, BLEU});
    y -= 11 * MM;
    for (const auto& article : CONDITIONS_VENTE) {
        const auto lignes = toile_.replier(article.texte, {F, 8.5}, CORPS);
        // A heading needs 12 mm above BAS_TEXTE, which keeps two lines with it: from y = 37 mm
        // they stand at 32.5 and 28 mm. On a new page y starts 5.5 mm under HAUT, the height of
        // the band that rises from it.
        if (y - 12 * MM < BAS_TEXTE) toile_.nouvelle_page(), y = HAUT - 5.5 * MM;
        toile_.boite(GAUCHE, y, CORPS, 5.5 * MM, {.fond = FOND});
        toile_.texte(GAUCHE + 2 * MM, y + 1.5 * MM, article.titre, {FB, 9});
        y -= 4.5 * MM;
        for (const auto& ligne : lignes) {
            // A long article goes on over the page, without its heading.
            if (y < BAS_TEXTE) toile_.nouvelle_page(), y = HAUT - 5.5 * MM;
            toile_.texte(GAUCHE, y, ligne, {F, 8.5});
            y -= 4.5 * MM;
        }
        y -= 4 * MM;
    }
}

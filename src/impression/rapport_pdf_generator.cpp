/*
 * Draws a table of data as a paged PDF report with heading, key figures, filters, rows and footer.
 * The constructor does the planning: it turns values into text, measures them, chooses portrait or
 * landscape, then settles the size of the writing and the column widths. `generate` draws from top
 * to bottom, each part taking the height `y` where it starts and returning where the next one
 * goes. Heights count from the bottom of the page, so `y` falls as the page fills. Texts too long
 * for their column are folded onto a second line before the first row is drawn, because page
 * breaks depend on row heights.
 */
#include "impression/rapport_pdf_generator.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "impression/societe_imprimee.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using namespace charte_impression;
using marges::GAUCHE;

namespace {

// Below the last row come the count and a remark, 4 and 8 mm under its edge. As `y` after a row
// stays at 29 mm or more, that edge is at 34.5 mm or higher and the remark at 26.5 mm or higher,
// above the footer rule at 20 mm.
constexpr double PLANCHER = 29 * MM;  // the lowest place of a row
constexpr double HAUTEUR_TITRES = 7 * MM, HAUTEUR_LIGNE = 5.5 * MM;
constexpr double RETRAIT = 2 * MM;                                // between a text and the side of its column
// RETRAIT takes 2 mm of this on the side where the text starts; the last millimetre keeps it off
// the neighbouring column.
constexpr double MARGES = 3 * MM;                                 // what a cell leaves empty of its column
constexpr double AISE = 0.5;                                      // what just fits is not cut
constexpr double TITRE = 8, TITRE_MIN = 6.5;                      // of a column
constexpr double CORPS = 8, CORPS_LISIBLE = 6.75, CORPS_MIN = 5;  // smaller before texts are cut or the page turns
constexpr double CORPS_ENTIER = 6.5;                              // smaller before some names take two lines
constexpr double INTERLIGNE = 1.2;                                // from one line of a cell to the next, in sizes of its writing

// Cells that must be read whole. They are never folded or shortened; where they don't fit, their
// writing gets smaller.
bool est_entiere(std::string_view cellule, Alignement alignement) {
    return largeurs::nature(cellule, alignement) == largeurs::Cellule::VALEUR;
}

}  // namespace

// Each step uses what the ones before it stored: measuring needs the written rows and the canvas,
// the choice of page needs the measures, the width needs the page. C++ initialises members in the
// order of their declaration, so the class has to declare them in this order.
RapportPDFGenerator::RapportPDFGenerator(std::filesystem::path output_path, const Tableau& tableau, Row societe)
    : output_path_(std::move(output_path)),
      tableau_(tableau),
      societe_(std::move(societe)),
      lignes_(ecrire_lignes()),
      titre_(majuscules(tableau.titre)),
      toile_(tableau.titre),
      lettre_(toile_.largeur("n", {F, CORPS})),
      mesures_(mesurer()),
      page_(choisir_page()),
      droite_(page_.largeur - marges::BORD_PAGE),
      haut_(page_.hauteur - marges::BORD_PAGE),
      largeur_(droite_ - GAUCHE) {
    partager_largeur();
}

// A row may end up with fewer cells than there are columns, which is why later loops test the
// size; values beyond the last column are dropped. A null in a title or total row becomes an empty
// cell instead of the column's own mark, so that the text beside it can spread over it.
std::vector<RapportPDFGenerator::Ligne> RapportPDFGenerator::ecrire_lignes() const {
    const langues::PourImpression en_langue_d_impression;
    std::vector<Ligne> lignes;
    const auto ajouter = [&](const std::vector<Value>& valeurs, LigneTableau::Rang rang) {
        auto& cellules = lignes.emplace_back(Ligne{{}, rang}).cellules;
        for (std::size_t i = 0; i < std::min(valeurs.size(), tableau_.colonnes.size()); ++i)
            cellules.push_back(rang != LigneTableau::DETAIL && valeurs[i].est_null()
                                   ? ""
                                   : affichage::valeur(valeurs[i], tableau_.colonnes[i].donnee, tableau_.colonnes[i].vide));
    };
    for (const auto& ligne : tableau_.lignes) ajouter(ligne.valeurs, ligne.rang);
    // The grand total becomes an ordinary last row here. The count under the table reads
    // `tableau_.lignes` and so doesn't include it.
    if (!tableau_.totaux.empty()) ajouter(tableau_.totaux, LigneTableau::TOTAL);
    return lignes;
}

// Measures at size CORPS, without margins; `besoins` scales the result later. `valeur` and `texte`
// are the widest whole value and the widest text, `courant` the width that suffices for about nine
// rows in ten. `voulue` holds the widest whole value of the total rows for now.
std::vector<largeurs::Colonne> RapportPDFGenerator::mesurer() {
    const auto& colonnes = tableau_.colonnes;
    std::vector<largeurs::Colonne> mesures;
    for (std::size_t i = 0; i < colonnes.size(); ++i) {
        auto& mesure = mesures.emplace_back();
        mesure.titre = toile_.largeur(tr_libelle_impression(colonnes[i].titre), {FB, TITRE});
        std::size_t valeurs = 0, textes = 0;  // only the longest are measured
        std::vector<std::size_t> longueurs;
        for (const auto& [cellules, rang, _] : lignes_) {
            if (rang == LigneTableau::TITRE || i >= cellules.size()) continue;
            const bool entiere = est_entiere(cellules[i], colonnes[i].alignement);
            const ToilePdf::Ecriture ecriture{rang == LigneTableau::TOTAL ? FB : F, CORPS};
            if (entiere && rang == LigneTableau::TOTAL) {  // spreads to the left where it has no room
                mesure.voulue = std::max(mesure.voulue, toile_.largeur(cellules[i], ecriture) + AISE);
                continue;
            }
            // Whole values count as length 0, so a few texts in a column of numbers don't make it
            // look like a column of names.
            longueurs.push_back(entiere ? 0 : cellules[i].size());
            std::size_t& longueur = entiere ? valeurs : textes;
            // Lengths are in bytes, a rough guide to width, hence the margin of 2: once a cell of
            // 20 has been seen, one of 17 is skipped and one of 18 still measured.
            if (cellules[i].size() + 2 < longueur) continue;
            longueur = std::max(longueur, cellules[i].size());
            double& largeur = entiere ? mesure.valeur : mesure.texte;
            largeur = std::max(largeur, toile_.largeur(cellules[i], ecriture) + AISE);
        }
        // Without texts there is no usual width to work out, and the division below would be by
        // zero.
        if (textes == 0) continue;
        // With 20 rows this is index 18, so one row at most is longer. If that length is 30 bytes
        // and the longest text has 40 and is 160 wide, `courant` becomes 120.
        const auto neuf_sur_dix = longueurs.begin() + std::ssize(longueurs) * 9 / 10;
        std::ranges::nth_element(longueurs, neuf_sur_dix);
        mesure.courant = mesure.texte * static_cast<double>(*neuf_sur_dix) / static_cast<double>(textes);
    }
    largeurs::Colonne* nom = nullptr;  // the texts that most rows write longest; no code, however long
    for (std::size_t i = 0; i < colonnes.size(); ++i)
        if (colonnes[i].nom != "code" && mesures[i].courant > (nom ? nom->courant : 0)) nom = &mesures[i];
    if (nom) nom->nom = true;
    return mesures;
}

// A column without a data name whose cells are empty in every row. It keeps the width the table
// asks for and gets a rule on its left side.
bool RapportPDFGenerator::a_remplir(std::size_t colonne) const {
    const auto vierge = [colonne](const Ligne& l) { return colonne >= l.cellules.size() || l.cellules[colonne].empty(); };
    return tableau_.colonnes[colonne].nom.empty() && std::ranges::all_of(lignes_, vierge);
}

// Widths each column needs at a given size, margins included. Body widths grow and shrink with the
// size, while the full title keeps its own.
std::vector<largeurs::Colonne> RapportPDFGenerator::besoins(double corps) const {
    const double echelle = corps / CORPS;
    std::vector<largeurs::Colonne> besoins = mesures_;
    for (std::size_t i = 0; i < besoins.size(); ++i) {
        auto& b = besoins[i];
        // The order matters, because fields are reused: the reduced title needs the bare title
        // width, and the full title needs `voulue` while it still holds the width of the totals.
        // Only then does `voulue` become the width asked for a blank column.
        b.titre_reduit = MARGES + b.titre * std::min(TITRE_MIN, corps) / TITRE;
        b.titre = MARGES + std::max(b.titre, b.voulue * echelle);
        b.voulue = a_remplir(i) ? tableau_.colonnes[i].largeur : 0;
        // What a column doesn't contain stays at 0, so that it claims no margin for it.
        if (b.valeur > 0) b.valeur = MARGES + b.valeur * echelle;
        if (b.texte > 0) b.texte = MARGES + b.texte * echelle, b.courant = MARGES + b.courant * echelle;
    }
    return besoins;
}

// Turns the page to landscape when the columns, at the smallest comfortable size, want more than
// the portrait body. It runs while the members are being initialised, before `largeur_` has a
// value, hence the constant.
FormatPage RapportPDFGenerator::choisir_page() {
    const double voulu = largeurs::a_l_aise(besoins(CORPS_LISIBLE), lettre_ * CORPS_LISIBLE / CORPS);
    return voulu > marges::CORPS ? FormatPage{A4.hauteur, A4.largeur} : A4;
}

// Lowers the size in steps of 0.25 until the columns fit, giving up a little more at each stage:
// first down to 6.75 with usual text widths, then to 6.5 if that spares long names a second line,
// and at last to 5 with the minimum widths. It appends to `colonnes_`, so it must run once.
void RapportPDFGenerator::partager_largeur() {
    const auto prend = [this](const auto& mesure) { return mesure(besoins(corps_), lettre_ * corps_ / CORPS); };
    while (corps_ > CORPS_LISIBLE && prend(largeurs::a_l_aise) > largeur_) corps_ -= 0.25;
    // Rather a little smaller than rare long names on two lines, where all others have their room.
    const auto usuelles = mesures_;
    // For this trial the longest text counts as the usual one, which asks for room for each text
    // on a single line.
    for (auto& mesure : mesures_) mesure.courant = mesure.texte;
    const double corps = corps_;
    while (corps_ > CORPS_ENTIER && prend(largeurs::a_l_aise) > largeur_) corps_ -= 0.25;
    // The trial failed even at its smallest size, so both the size and the measures go back to
    // what they were. Restoring one without the other would share the width on mismatched figures.
    if (prend(largeurs::a_l_aise) > largeur_) corps_ = corps, mesures_ = usuelles;
    while (corps_ > CORPS_MIN && prend(largeurs::au_moins) > largeur_) corps_ -= 0.25;
    // Stays at 1 when the minimum widths fit. If they need 600 and the page has 500, each column
    // is narrowed to 5/6 of its share.
    const double serre = std::min(1.0, largeur_ / prend(largeurs::au_moins));  // below the smallest writing
    double x = GAUCHE;
    for (std::size_t i = 0; const double largeur : largeurs::partager(besoins(corps_), largeur_, lettre_ * corps_ / CORPS)) {
        colonnes_.push_back({x, largeur * serre, tableau_.colonnes[i].alignement, a_remplir(i)});
        ++i;
        x += largeur * serre;
    }
}

// The footers come after the content, when the pages they go on exist, and before the file is
// saved. Figures must not be empty when they are drawn, as their number is a divisor.
void RapportPDFGenerator::generate() {
    toile_.nouvelle_page(page_);
    double y = dessiner_entete(haut_);
    if (!tableau_.figures.empty()) y = dessiner_figures(y);
    if (!tableau_.filtres.empty() && tableau_.filtres != "Tous") y = dessiner_filtres(y);
    if (!colonnes_.empty()) dessiner_table(y);
    toile_.sur_chaque_page([this](int page, int) { dessiner_pied(page); });
    toile_.enregistrer(output_path_);
}

double RapportPDFGenerator::dessiner_entete(double y) {
    dessiner_societe(toile_, societe_, 0.4, page_);
    // The last line before the rule leaves room for the date.
    const std::string sous_titre = tr_libelle_impression(tableau_.sous_titre);
    // Holds 45 mm free on the right for the edition date, which stands on the last line above the
    // rule: beside the subtitle if there is one, otherwise beside the title.
    const double reste = largeur_ - 45 * MM;
    toile_.texte(GAUCHE, y - 29 * MM, titre_, toile_.ajuster(titre_, {FN, 15}, sous_titre.empty() ? reste : largeur_));
    y -= 34 * MM;
    if (!sous_titre.empty()) {
        toile_.texte(GAUCHE, y, sous_titre, toile_.ajuster(sous_titre, {F, 10, ATTENUE}, reste));
        y -= 5 * MM;
    }
    // `y` has already moved past the last line, so adding 5 mm brings the date back to the
    // baseline of the subtitle, or of the title when there is none.
    toile_.texte(droite_, y + 5 * MM, mention_edition(), {FS, 8, ATTENUE}, Alignement::DROITE);
    toile_.ligne(GAUCHE, y - 1 * MM, droite_, y - 1 * MM, {0.3});
    return y - 5 * MM;
}

double RapportPDFGenerator::dessiner_figures(double y) {
    constexpr double ECART = 4 * MM, HAUTEUR = 16 * MM, BORD = 3 * MM;
    const auto nombre = static_cast<double>(tableau_.figures.size());
    // The boxes share what the gaps leave: four on 180 mm lose 12 mm to three gaps and are 42 mm
    // wide each.
    const double largeur = (largeur_ - (nombre - 1) * ECART) / nombre;
    double x = GAUCHE;
    for (const auto& figure : tableau_.figures) {
        toile_.boite(x, y - HAUTEUR, largeur, HAUTEUR, {.fond = FOND, .rayon = 2 * MM});
        const double place = largeur - 2 * BORD;
        const std::string titre{premiers_caracteres(majuscules(tr_libelle_impression(figure.libelle)), 40)};
        auto petite = toile_.ajuster(titre, {FB, 7}, place);
        std::vector<std::string> lignes{titre};
        // Below size 6 the label is folded at 6 instead. Each extra line raises the start by 0.75
        // mm, so the block grows upwards as well as down.
        if (petite.corps < 6) petite.corps = 6, lignes = toile_.replier(titre, petite, place);
        double bas = y - 5 * MM + static_cast<double>(lignes.size() - 1) * 0.75 * MM;
        for (const auto& ligne : lignes) toile_.texte(x + BORD, bas, ligne, petite), bas -= 2.5 * MM;
        const std::string valeur = affichage::figure(figure);
        auto ecriture = toile_.ajuster(valeur, {FB, 9}, place);
        lignes = {valeur};
        // A value folds at its spaces rather than going below 6.5. Without a space it can't be
        // folded and keeps the smaller size.
        if (ecriture.corps < 6.5 && valeur.find(' ') != valeur.npos)
            ecriture.corps = 6.5, lignes = toile_.replier(valeur, ecriture, place);
        bas = y - 12 * MM + (lignes.size() > 1 ? 1.25 * MM : 0);
        for (std::size_t i = 0; i < std::min<std::size_t>(lignes.size(), 2); ++i, bas -= 2.75 * MM)
            toile_.texte(x + BORD, bas, lignes[i], ecriture);
        x += largeur + ECART;
    }
    return y - 27 * MM;
}

double RapportPDFGenerator::dessiner_filtres(double y) {
    const std::string complet = tr_impression("Filtres : {filtres}", {{"filtres", tableau_.filtres}});
    const auto texte = premiers_caracteres(complet, 130);
    toile_.texte(GAUCHE, y, texte, toile_.ajuster(texte, {FS, 8, ATTENUE}, largeur_));
    return y - 12 * MM;
}

// `y` is the lower edge of the first line of the row to come, not its top. The loop turns the page
// before a row that would pass PLANCHER.
void RapportPDFGenerator::dessiner_table(double y) {
    y = dessiner_titres(y);
    const Ligne* groupe = nullptr;  // the name of the rows that follow it, until their total
    // Done for the whole table before the first page break is decided, since a folded row is
    // higher and a title looks ahead at the row after it.
    for (Ligne& ligne : lignes_) replier(ligne);
    for (auto ligne = lignes_.begin(); ligne != lignes_.end(); ++ligne) {
        const bool nomme = ligne->rang == LigneTableau::TITRE;
        double place = hauteur(*ligne);
        // A group title needs room for the next row too, otherwise it could be left alone at the
        // foot of a page.
        if (nomme && ligne + 1 != lignes_.end()) place += hauteur(ligne[1]);
        if (y - place < PLANCHER) {
            y = dessiner_suite();
            // Repeats the name of the group that continues on the new page; a row that is itself a
            // title needs no reminder.
            if (groupe && !nomme) dessiner_ligne(y, *groupe), y -= hauteur(*groupe);
        }
        dessiner_ligne(y, *ligne);
        y -= hauteur(*ligne);
        // A title opens a group, a total closes it and details leave it as it is. The pointer
        // stays valid because `lignes_` no longer grows.
        if (ligne->rang != LigneTableau::DETAIL) groupe = nomme ? &*ligne : nullptr;
    }
    // `y` already stands one row further down, so this goes back to the lower edge of the last
    // row, where the closing rule belongs.
    y += HAUTEUR_LIGNE;
    toile_.ligne(GAUCHE, y, droite_, y, {0.5, BLEU});
    // Titles and subtotals aren't counted. With 500 details out of a total of 1200, the note says
    // that the list is incomplete.
    const auto details = std::ranges::count(tableau_.lignes, LigneTableau::DETAIL, &LigneTableau::rang);
    toile_.texte(GAUCHE, y - 4 * MM,
                 tableau_.total > details ? tr_impression("Liste incomplète : {n} lignes imprimées sur {total}",
                                                          {{"n", details}, {"total", tableau_.total}})
                                          : tr_impression("Total : {n} ligne(s)", {{"n", details}}),
                 {FS, 8, ATTENUE});
    if (!tableau_.remarque.empty())
        toile_.texte(GAUCHE, y - 8 * MM, tableau_.remarque, toile_.ajuster(tableau_.remarque, {FB, 8.5}, largeur_));
}

// Starts a new page with the report title marked as continued and the column titles again, and
// returns where its first row goes.
double RapportPDFGenerator::dessiner_suite() {
    toile_.nouvelle_page(page_);
    const std::string titre = tr_impression("{titre} (suite)", {{"titre", titre_}});
    toile_.texte(GAUCHE, haut_ + 2 * MM, titre, toile_.ajuster(titre, {FB, 12}, largeur_));
    return dessiner_titres(haut_ - 8 * MM);
}

double RapportPDFGenerator::dessiner_titres(double y) {
    toile_.boite(GAUCHE, y, largeur_, HAUTEUR_TITRES, {.fond = FOND});
    // Passed from column to column, it ends at the size that suits the tightest title. Drawing
    // therefore waits for a second loop.
    ToilePdf::Ecriture ecriture{FB, TITRE};  // one for all
    std::vector<std::string> titres;
    for (std::size_t i = 0; i < colonnes_.size(); ++i) {
        titres.push_back(tr_libelle_impression(tableau_.colonnes[i].titre));
        ecriture = toile_.ajuster(titres[i], ecriture, colonnes_[i].largeur - MARGES);
    }
    for (std::size_t i = 0; i < colonnes_.size(); ++i) ecrire(colonnes_[i], y + 2 * MM, titres[i], ecriture);
    return y - HAUTEUR_TITRES;
}

// Splits the long texts of a detail row over two lines: the first replaces the cell, the second
// goes to `suites`. Titles and totals keep one line, which the background of a total row relies
// on. It needs the final size and column widths.
void RapportPDFGenerator::replier(Ligne& ligne) {
    if (ligne.rang != LigneTableau::DETAIL) return;
    const ToilePdf::Ecriture ecriture{F, corps_};
    for (std::size_t i = 0; i < std::min(colonnes_.size(), ligne.cellules.size()); ++i) {
        std::string& cellule = ligne.cellules[i];
        const double place = colonnes_[i].largeur - MARGES;
        if (est_entiere(cellule, colonnes_[i].alignement) || toile_.largeur(cellule, ecriture) <= place) continue;
        const auto lignes = toile_.replier(cellule, ecriture, place);
        // The text couldn't be broken; `dessiner_ligne` will shorten it.
        if (lignes.size() < 2) continue;
        // Sized for all columns at the first fold, so `suites` is either empty or can be indexed
        // by column. `hauteur` takes it being non-empty as the sign of a second line.
        ligne.suites.resize(colonnes_.size());
        // From three lines on, the second and third are joined and shortened to the width, so that
        // the cut shows on the second line.
        ligne.suites[i] = lignes.size() == 2 ? lignes[1] : toile_.raccourcir(lignes[1] + " " + lignes[2], ecriture, place);
        cellule = lignes[0];
    }
}

// One folded cell is enough to raise the whole row: at size 8 it gains 1.2 × 8 = 9.6 points.
double RapportPDFGenerator::hauteur(const Ligne& ligne) const {
    return HAUTEUR_LIGNE + (ligne.suites.empty() ? 0 : INTERLIGNE * corps_);
}

void RapportPDFGenerator::dessiner_ligne(double y, const Ligne& ligne) {
    const auto& [cellules, rang, suites] = ligne;
    // `fin` is the lower edge of the row, which lies below `y` when it has a second line. `haut`
    // and `bas` are the baselines of the two lines.
    const double fin = y + HAUTEUR_LIGNE - hauteur(ligne), haut = y + 1.5 * MM, bas = fin + 1.5 * MM;
    const bool total = rang == LigneTableau::TOTAL;
    const ToilePdf::Ecriture ecriture{rang == LigneTableau::DETAIL ? F : FB, corps_};
    if (total) toile_.boite(GAUCHE, fin, largeur_, HAUTEUR_LIGNE, {.fond = FOND_TOTAL});
    toile_.ligne(GAUCHE, fin, droite_, fin, {0.3});
    for (const Colonne& colonne : colonnes_)
        if (colonne.a_remplir) toile_.ligne(colonne.gauche, fin, colonne.gauche, y + HAUTEUR_LIGNE, {0.3});
    double libre = 0;  // the empty cells on the left, over which a total may spread
    for (std::size_t i = 0; i < std::min(colonnes_.size(), cellules.size()); ++i) {
        const Colonne& colonne = colonnes_[i];
        if (cellules[i].empty()) {
            libre += colonne.largeur;
            continue;
        }
        double place = colonne.largeur - MARGES;
        // Right-aligned text grows leftwards, so a total may use the empty cells just before it.
        // `libre` goes back to 0 after each filled cell, so two amounts can't claim the same
        // space.
        if (total && colonne.alignement == Alignement::DROITE) place += libre;
        if (rang == LigneTableau::TITRE)  // over the empty cells on its right
            for (std::size_t j = i + 1; j < colonnes_.size() && (j >= cellules.size() || cellules[j].empty()); ++j)
                place += colonnes_[j].largeur;
        if (est_entiere(cellules[i], colonne.alignement)) {
            auto entiere = ecriture;
            // Shrinks a whole value instead of cutting it, since a shortened amount would read as
            // another one. With 30 of room for a width of 40, size 8 becomes 6.
            entiere.corps *= std::min(1.0, place / toile_.largeur(cellules[i], ecriture));
            ecrire(colonne, haut, cellules[i], entiere);
        } else {
            ecrire(colonne, haut, toile_.raccourcir(cellules[i], ecriture, place), ecriture);
        }
        if (!suites.empty() && !suites[i].empty()) ecrire(colonne, bas, suites[i], ecriture);
        libre = 0;
    }
}

// Drawn on each page at fixed heights. The line with the legal form and the capital is left out
// unless both are known.
void RapportPDFGenerator::dessiner_pied(int page) {
    const ToilePdf::Ecriture ecriture{F, 7.5, ATTENUE};
    toile_.ligne(GAUCHE, 20 * MM, droite_, 20 * MM, {0.5, BLEU});
    const std::string forme = societe_.texte("forme_juridique");
    if (const double capital = societe_.reel("capital_social"); !forme.empty() && capital != 0)
        toile_.texte(page_.largeur / 2, 16 * MM,
                     affichage::en_devise(forme + " — capital " + affichage::montant(capital, 0) + " FCFA"), ecriture,
                     Alignement::CENTRE);
    toile_.texte(page_.largeur / 2, 12 * MM, identifiants_legaux(societe_), ecriture, Alignement::CENTRE);
    toile_.texte(droite_, 16 * MM, tr_impression("Page {page}", {{"page", page}}), ecriture, Alignement::DROITE);
}

// Turns the column's alignment into the point from which the text is placed: 2 mm inside the left
// or right edge, or the middle.
void RapportPDFGenerator::ecrire(const Colonne& colonne, double y, std::string_view texte, const ToilePdf::Ecriture& ecriture) {
    const double x = colonne.alignement == Alignement::GAUCHE   ? colonne.gauche + RETRAIT
                     : colonne.alignement == Alignement::CENTRE ? colonne.gauche + colonne.largeur / 2
                                                                : colonne.gauche + colonne.largeur - RETRAIT;
    if (texte == "✓") {  // no face of the charter has it
        // The mark is drawn from its left end and is 2 mm wide, so 1 mm to the left centres it on
        // the point where centred or right-aligned text would be placed.
        const double gauche = x - (colonne.alignement == Alignement::GAUCHE ? 0 : 1 * MM);
        toile_.ligne(gauche, y + 0.8 * MM, gauche + 0.7 * MM, y, {0.8, NAVY});
        toile_.ligne(gauche + 0.7 * MM, y, gauche + 2 * MM, y + 1.9 * MM, {0.8, NAVY});
        return;
    }
    toile_.texte(x, y, texte, ecriture, colonne.alignement);
}

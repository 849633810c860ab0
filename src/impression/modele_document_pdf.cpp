/*
 * Turns a document or a till ticket into a PDF in the look that a ModeleDocument describes. The
 * two functions at the end each build one Composition, let it lay out its content and then save.
 * The constructor derives widths and styles from the model, the bloc_ methods turn data into
 * content, assembler sets the blocks in the rows of the layout, and composer makes them flow over
 * pages that decorer adorns. One canvas serves throughout: it measures words while blocks are
 * built and is drawn on afterwards, so saving comes last.
 */
#include "impression/modele_document_pdf.h"

#include "base/erreurs.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "impression/conditions_vente.h"
#include "impression/flux_pdf.h"
#include "impression/nombres_imprimes.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <array>

using namespace charte_impression;
using namespace flux;
using affichage::montant;
using modeles_documents::Bloc;
using modeles_documents::MiseEnPage;
using nombres_imprimes::quantite;

namespace {

const Journal LOG("impression.modele_document_pdf");

constexpr double BORD = 6;           // between the margin and the content
constexpr double ETROIT = 100 * MM;  // narrower texts are small, and go without columns
constexpr ToilePdf::Couleur FOND_TTC = "#F5F7FA", FOND_PAIR = "#F2F7F7";

// Leaves out empty pieces together with their separator: an address without a telephone number
// ends without a dangling dot.
std::string joindre_presents(std::vector<std::string> morceaux) {
    std::erase(morceaux, "");
    return joindre(morceaux, " · ");
}

/// "Date : 05/03/2026"; nothing without a value.
std::string intitule(const char* libelle, const std::string& valeur) {
    return valeur.empty() ? "" : tr_impression(libelle) + " " + valeur;
}

// Keeps references to the model and the company's row, so both must outlive it. The members are
// initialised in the order of their declaration, and format_, marge_, largeur_, etroit_ and corps_
// each build on earlier ones: moving a declaration would make one read a value not yet set.
class Composition {
public:
    Composition(const ModeleDocument& modele, const Row& societe, std::string_view titre)
        : modele_(modele),
          mise_(modeles_documents::mise_en_page(modele.mise_en_page)),
          societe_(societe),
          toile_(titre),
          format_(modele.page()),
          marge_(modele.marge * MM),
          largeur_(format_.largeur - 2 * (marge_ + BORD)),
          etroit_(largeur_ < ETROIT),
          corps_((etroit_ ? 7 : 9) - (modele.modele == "compact" ? 1 : 0)) {
        // Text is 9 high, or 7 on narrow paper, and "compact" takes off 1 more. The distance
        // between lines follows: 1.4 × 9 = 12.6. The other styles are derived from this one.
        texte_ = {{F, corps_, modele.couleur()}, 1.4 * corps_, 4};
        gras_ = texte_;
        gras_.ecriture.police = FB;
        cellule_ = texte_, cellule_grasse_ = gras_;
        // Cells have no space after their paragraphs, because the tables set the room above and
        // below each row themselves.
        cellule_.apres = cellule_grasse_.apres = 0;
        // The title is centred if either the model's disposition or its page layout asks for it;
        // the company's name then follows the title.
        const bool centre = modele.disposition == 1 || mise_.cadrage == MiseEnPage::CENTREE;
        titre_ = {{FB, corps_ + 5, modele.couleur()}, corps_ + 8, 4, centre ? Alignement::CENTRE : Alignement::GAUCHE};
        nom_ = {{FB, corps_ + 8, modele.couleur()}, corps_ + 12, 8, titre_.alignement};
    }

    void document(const DocumentImprime& d, bool avec_conditions);
    void ticket(const Rouleau& lignes);
    void enregistrer(const std::filesystem::path& chemin) { toile_.enregistrer(chemin); }

private:
    // Blank texts give no paragraph, so the callers can pass optional fields without testing them.
    static Contenu paragraphes(const std::vector<std::string>& textes, const Style& style) {
        Contenu contenu;
        for (const auto& texte : textes)
            if (!rogner(texte).empty()) contenu.push_back(Paragraphe{texte, style});
        return contenu;
    }
    /// The style in the size that leaves each word whole.
    Style tenir(const std::string& texte, Style style, double largeur) {
        // Each word starts from the size that the one before it left, so the result suits them
        // all. The 0.1 keeps a fitted word a little narrower than its place.
        for (const auto& mot : decouper(texte, " ")) style.ecriture = toile_.ajuster(mot, style.ecriture, largeur - 0.1);
        return style;
    }
    /// A figure on one line.
    Contenu chiffre(const std::string& texte, Style style, double largeur) {
        style.alignement = Alignement::DROITE;
        // Non-breaking spaces make the whole figure one word, both for tenir, which splits at
        // plain spaces, and for the line breaking. An amount such as "1 250 000" thus gets smaller
        // instead of being torn apart.
        const std::string ensemble = remplacer(texte, " ", "\u00A0");
        return {Paragraphe{ensemble, tenir(ensemble, style, largeur)}};
    }
    // The width that a block really has in its row. The 10 taken off are the 5 on each side of a
    // cell in assembler, so the two must change together. On narrow paper the blocks are stacked
    // and have the full width.
    double largeur_bloc(Bloc bloc) const { return etroit_ ? largeur_ : largeur_ / mise_.voisins(bloc) - 10; }
    static void ajouter(Contenu& contenu, Contenu suite) { std::ranges::move(suite, std::back_inserter(contenu)); }

    std::optional<Image> logo(double largeur_bloc);
    Contenu bloc_societe();
    Contenu bloc_document(const DocumentImprime& d);
    Contenu bloc_articles(const DocumentImprime& d);
    Contenu lignes_etroites(const DocumentImprime& d) const;
    Contenu bloc_totaux(const DocumentImprime& d);
    Contenu bloc_notes(const DocumentImprime& d) const;
    Contenu bloc_legal() const;
    Contenu assembler(std::array<Contenu, 7> blocs) const;
    void composer(Contenu contenu);
    void decorer();

    const ModeleDocument& modele_;
    const MiseEnPage& mise_;
    const Row& societe_;
    ToilePdf toile_;
    FormatPage format_;
    double marge_, largeur_;
    bool etroit_;
    double corps_;
    Style texte_, gras_, titre_, nom_;
    Style cellule_, cellule_grasse_;
};

// The blocks ---------------------------------------------------------------------------------------------------

std::optional<Image> Composition::logo(double largeur_bloc) {
    if (modele_.logo.empty()) return {};
    const auto image = toile_.charger_image(fichiers::en_chemin(modele_.logo));
    if (!image) {  // it was moved: the document is worth more than its logo
        LOG.avertir("Logo illisible : %s", {modele_.logo});
        return {};
    }
    // The smaller of two scales keeps the proportions within both limits: a height of 22 mm, or 14
    // on narrow paper, and 22% of the block's width. In a block 500 wide, the logo is at most 110
    // wide.
    const double echelle = std::min((etroit_ ? 14 : 22) * MM / image->hauteur, 0.22 * largeur_bloc / image->largeur);
    // The disposition's number is taken as the alignment, so its values must keep to the order of
    // that enum.
    return Image{*image, image->largeur * echelle, image->hauteur * echelle, static_cast<Alignement>(modele_.disposition)};
}

Contenu Composition::bloc_societe() {
    const double largeur = largeur_bloc(Bloc::SOCIETE);
    const auto image = logo(largeur);
    const std::string raison = societe_.texte("raison_sociale");
    // Beside a logo, the name has what is left after the logo and a gap of 14. With disposition 1
    // the logo stands above and the name keeps the full width.
    const double place = image && modele_.disposition != 1 ? largeur - image->largeur - 14 : largeur;
    Contenu contenu = paragraphes({raison}, tenir(raison, nom_, place));
    if (image) {
        if (modele_.disposition == 1) {
            contenu.insert(contenu.begin(), {*image, Espace{6}});
        } else {
            const double part = largeur - place;
            const bool a_gauche = modele_.disposition == 0;
            // A row of two cells, the logo's column on the side that the disposition names. Its
            // width already holds the gap of 14, hence no padding at the sides.
            Quadrillage entete{
                .colonnes = {a_gauche ? part : largeur - part, a_gauche ? largeur - part : part}, .cote = 0, .au_milieu = true};
            Contenu seul{*image};
            entete.rangees = {{a_gauche ? std::vector{seul, contenu} : std::vector{contenu, seul}}};
            contenu = {std::move(entete), Espace{4}};
        }
    }
    // The address is added after the logo's table, so it runs below both logo and name, aligned
    // like the name.
    Style adresse = texte_;
    adresse.alignement = nom_.alignement;
    ajouter(contenu, paragraphes({joindre_presents({societe_.texte("adresse_ligne1"), societe_.texte("telephone1")})}, adresse));
    return contenu;
}

Contenu Composition::bloc_document(const DocumentImprime& d) {
    Style detail = texte_;
    detail.alignement = titre_.alignement;
    // Title and number are fitted as one text, so that both come out in the same size.
    Contenu contenu = paragraphes({d.titre, d.numero}, tenir(d.titre + " " + d.numero, titre_, largeur_bloc(Bloc::DOCUMENT)));
    ajouter(contenu, paragraphes({intitule("Date :", d.date), intitule("Échéance :", d.echeance), intitule("Réf :", d.reference),
                                  intitule("Objet :", d.objet)},
                                 detail));
    // This text is a line of the block in the title's style; it is not laid across the page.
    ajouter(contenu, paragraphes({d.filigrane}, titre_));
    return contenu;
}

Contenu Composition::lignes_etroites(const DocumentImprime& d) const {
    Contenu contenu;
    for (const LigneImprimee& l : d.lignes) {
        // A subtotal takes one bold line with its amount, and nothing more.
        if (l.genre == LigneImprimee::SOUS_TOTAL) {
            contenu.push_back(Paragraphe{l.designation + " : " + montant(l.total_ht), gras_});
            continue;
        }
        // A line with a level is a heading: it has the title's style and no figures. Others get a
        // second line with quantity × unit price · total, and the discount if there is one.
        contenu.push_back(Paragraphe{l.designation, l.niveau ? titre_ : gras_});
        if (l.niveau) continue;
        std::string detail = quantite(l.quantite) + " × " + montant(l.pu_ht) + " · " + montant(l.total_ht);
        if (l.remise_pct != 0) detail += " · " + tr_impression("Remise") + " " + quantite(l.remise_pct) + "%";
        contenu.push_back(Paragraphe{detail, texte_});
    }
    return contenu;
}

Contenu Composition::bloc_articles(const DocumentImprime& d) {
    if (etroit_) return lignes_etroites(d);
    const std::string& style = modele_.modele;
    const ToilePdf::Couleur accent = modele_.accent();
    Quadrillage table{.titres = true, .haut = 3, .bas = style == "compact" ? 2.0 : 4.0};
    std::vector<const ColonneImprimee*> colonnes;
    // Both lists grow together, so that an index means the same column in each. Columns without a
    // share of the width are left out. The pointers go to the elements of COLONNES_DOCUMENT
    // itself, not to copies.
    for (const auto& colonne : COLONNES_DOCUMENT)
        if (colonne.part_modele > 0) colonnes.push_back(&colonne), table.colonnes.push_back(colonne.part_modele * largeur_);
    const auto cellules = [&](const auto& texte_de, const Style& s) {
        std::vector<Contenu> rangee;
        for (const ColonneImprimee* colonne : colonnes) {
            const std::string texte = texte_de(*colonne);
            // The number of cells made so far is the index of the current column. That is why an
            // empty text must still add an empty cell: without it, the following cells would move
            // one column to the left and be fitted to the wrong width.
            const double place = table.colonnes[rangee.size()] - 2 * table.cote;
            // Figures stay on one line, long texts wrap in their normal size, and the rest shrinks
            // until its longest word fits.
            rangee.push_back(texte.empty()                               ? Contenu{}
                             : colonne->alignement == Alignement::DROITE ? chiffre(texte, s, place)
                             : colonne->longue                           ? Contenu{Paragraphe{texte, s}}
                                                                         : Contenu{Paragraphe{texte, tenir(texte, s, place)}});
        }
        return rangee;
    };

    // The headings must be the first row: the "elegant" line above goes to rangees[0], and the
    // count for the stripes includes them.
    table.rangees.push_back(
        {.cellules = cellules([](const ColonneImprimee& c) { return tr_impression(c.titre); }, cellule_grasse_),
         .dessous = {{1, accent}}});
    if (style == "elegant") table.rangees[0].dessus = {2, accent}, table.cadre = {0.5, accent};
    if (style == "classique") table.quadrillage = {0.3, accent};
    for (const LigneImprimee& ligne : d.lignes) {
        // The reference holds only until another row is added; `cellules` reads the columns of the
        // table but adds no row.
        Rangee& rangee = table.rangees.emplace_back();
        // The size counts the headings and the row just added: the first line makes 2 and stays
        // white, the second makes 3 and is tinted.
        if (style == "moderne" && table.rangees.size() % 2 == 1) rangee.fond = FOND_PAIR;
        rangee.cellules =
            cellules([&](const ColonneImprimee& c) { return c.texte(ligne); }, ligne.niveau ? cellule_grasse_ : cellule_);
    }
    return {std::move(table)};
}

Contenu Composition::bloc_totaux(const DocumentImprime& d) {
    const double voisins = mise_.voisins(Bloc::TOTAUX);
    // The full width on narrow paper or when the layout wants a wide total, an equal share beside
    // other blocks, and otherwise about half the page.
    const double largeur = etroit_ || mise_.cadrage == MiseEnPage::TOTAL_LARGE ? largeur_
                           : voisins > 1                                       ? largeur_ / voisins - 10
                                                                               : 0.52 * largeur_ - 12;
    Quadrillage table{.colonnes = {0.45 * largeur, 0.55 * largeur}, .haut = 5, .bas = 5, .alignement = Alignement::DROITE};
    // The layout may move the table only when it stands alone in its row; beside others it keeps
    // to the right of its cell.
    if (voisins == 1 && mise_.cadrage == MiseEnPage::CENTREE) table.alignement = Alignement::CENTRE;
    if (voisins == 1 && mise_.cadrage == MiseEnPage::TOTAL_A_GAUCHE) table.alignement = Alignement::GAUCHE;
    const auto rang = [&](const char* libelle, double valeur, const Style& style) {
        // The amount with its currency is fitted to the second column, 55% of the table less the
        // padding on both sides.
        const double place = table.colonnes[1] - 2 * table.cote;
        table.rangees.push_back(
            {{{Paragraphe{tr_impression(libelle), style}}, chiffre(montant(valeur) + " " + d.devise(), style, place)}});
    };
    rang(a_traduire("TOTAL HT"), d.totaux.ht, cellule_);
    // A discount or tax of zero has no row, while the totals before and after tax are always
    // shown.
    if (d.totaux.remise != 0) rang(a_traduire("REMISE"), d.totaux.remise, cellule_);
    if (d.totaux.taxes != 0) rang(a_traduire("TOTAL TAXES"), d.totaux.taxes, cellule_);
    rang(a_traduire("TOTAL TTC"), d.totaux.ttc, cellule_grasse_);
    // Must follow the last call of `rang`: back() is then the row of the final total, which gets
    // the line and the tint.
    table.rangees.back().dessus = {1, modele_.accent()};
    table.rangees.back().fond = FOND_TTC;
    return {Espace{etroit_ ? 6.0 : 12.0}, std::move(table), Espace{etroit_ ? 6.0 : 10.0}};
}

Contenu Composition::bloc_notes(const DocumentImprime& d) const {
    std::vector<std::string> textes;
    // Each tax has one line with its label, base and amount. The amount in words, the notes and
    // the mentions follow, and paragraphes drops those that are empty.
    for (const auto& taxe : d.taxes)
        textes.push_back(
            joindre_presents({taxe.libelle, tr_impression("Base HT") + " " + montant(taxe.base_ht), montant(taxe.montant)}));
    textes.insert(textes.end(), {d.lettres, d.notes});
    textes.insert(textes.end(), d.mentions.begin(), d.mentions.end());
    return paragraphes(textes, texte_);
}

Contenu Composition::bloc_legal() const {
    // A number that is missing takes its label and separator with it; a company without any of
    // these details gets no line at all.
    return paragraphes({joindre_presents({societe_.texte("forme_juridique"), intitule("RCCM :", societe_.texte("numero_rccm")),
                                          intitule("NIF :", societe_.texte("numero_contribuable")),
                                          intitule("CNSS :", societe_.texte("numero_cnss"))})},
                       texte_);
}

// The page -----------------------------------------------------------------------------------------------------

Contenu Composition::assembler(std::array<Contenu, 7> blocs) const {
    Contenu contenu;
    for (const auto& rang : mise_.rangs) {
        // The value of Bloc is the index, so the array must be filled in the order of that enum.
        const auto bloc = [&](Bloc b) -> Contenu& { return blocs[static_cast<std::size_t>(b)]; };
        // These go straight into the flow at full width instead of into a cell: all blocks on
        // narrow paper, the table of articles, and totals that are alone in their row. The test
        // looks only at the first block, so a layout must put the articles first in their row.
        if (etroit_ || rang[0] == Bloc::ARTICLES || (rang.size() == 1 && rang[0] == Bloc::TOTAUX)) {
            for (const Bloc b : rang) ajouter(contenu, std::move(bloc(b)));
        } else {
            const auto n = static_cast<double>(rang.size());
            const double marge = n > 1 ? 6 : 0;
            // Equal columns for the blocks of a row. Room above and below, and the line
            // underneath, come only with two blocks or more.
            Quadrillage table{.colonnes = std::vector(rang.size(), largeur_ / n), .cote = 5, .haut = marge, .bas = marge};
            Rangee& rangee = table.rangees.emplace_back();
            // The block is moved out, so a layout can name each one only once: a second mention
            // would find it emptied.
            for (const Bloc b : rang) rangee.cellules.push_back(std::move(bloc(b)));
            if (n > 1) rangee.dessous = {0.35, modele_.accent()};
            contenu.push_back(std::move(table));
        }
        contenu.push_back(Espace{etroit_ ? 4.0 : 10.0});
    }
    return contenu;
}

// Passed to flux::composer as the decoration of a page. It draws in the margin, outside the
// content: "moderne" has a bar at a third of the margin, "elegant" a frame at half of it, and the
// other models a line.
void Composition::decorer() {
    const double l = format_.largeur, h = format_.hauteur, m = marge_;
    const std::string& style = modele_.modele;
    const ToilePdf::Couleur accent = modele_.accent();
    if (style == "moderne")
        toile_.boite(m / 3, m, 2, h - 2 * m, {.fond = accent});
    else if (style == "elegant")
        toile_.boite(m / 2, m / 2, l - m, h - m, {.contour = {{2, accent}}});
    else
        toile_.ligne(m, h - m / 2, l - m, h - m / 2, {0.5, accent, style == "compact" ? 2 : 0, 2});
    const double bas = m / 2 + (style == "elegant" ? 3 : 0);  // above its frame
    // The number is the count of pages at this moment, so it is right only while a page is
    // decorated before the next one is begun. The terms of sale use the same canvas and carry the
    // count on.
    toile_.texte(l - m, bas, std::to_string(toile_.nb_pages()), {F, 6, modele_.couleur()}, Alignement::DROITE);
}

void Composition::composer(Contenu contenu) {
    // A roll is cut where its content ends.
    if (modele_.format == "ROULEAU") format_.hauteur = std::max(40 * MM, hauteur(toile_, contenu, largeur_) + 2 * marge_ + 20);
    // A roll's height has to be measured before this line, which moves the content away. The
    // margin passed here includes BORD, as largeur_ does, so measuring and drawing break lines at
    // the same width. BORD takes 12 of the 20 added to the height of a roll, which leaves 8 to
    // spare.
    flux::composer(toile_, std::move(contenu), {.format = format_, .marge = marge_ + BORD, .decor = [this] { decorer(); }});
}

void Composition::document(const DocumentImprime& d, bool avec_conditions) {
    Contenu client = paragraphes({d.titre_tiers()}, texte_);
    ajouter(client, paragraphes({d.tiers_nom}, gras_));
    ajouter(client, paragraphes({d.tiers_adresse, d.tiers_nif}, texte_));
    // The order is that of Bloc, by which assembler looks the blocks up. Two blocks exchanged here
    // would still compile and land in each other's place.
    Contenu contenu = assembler(
        {bloc_societe(), bloc_document(d), std::move(client), bloc_articles(d), bloc_notes(d), bloc_totaux(d), bloc_legal()});
    composer(std::move(contenu));
    if (!avec_conditions) return;
    // The content was moved from, so it is cleared before it is used again. The terms are composed
    // by a call of their own: they don't mix with the blocks, and on a roll their height is
    // measured separately.
    contenu.clear();
    for (const auto& article : CONDITIONS_VENTE) {
        contenu.push_back(Paragraphe{article.titre, titre_});
        contenu.push_back(Paragraphe{article.texte, texte_});
    }
    composer(std::move(contenu));
}

void Composition::ticket(const Rouleau& lignes) {
    Contenu contenu;
    if (const auto image = logo(largeur_)) contenu = {*image, Espace{6}};
    for (const auto& ligne : lignes) {
        // Both kinds become the same small gap here: the PDF draws no line for a TRAIT.
        if (ligne.genre == LigneRouleau::TRAIT || ligne.genre == LigneRouleau::ESPACE) {
            contenu.push_back(Espace{3});
        } else if (ligne.genre == LigneRouleau::PAIRE) {
            Style valeur = texte_;
            valeur.alignement = Alignement::DROITE;
            // Label and value share the line at 58 to 42 without padding, so that they reach both
            // edges of the text.
            contenu.push_back(Quadrillage{.colonnes = {0.58 * largeur_, 0.42 * largeur_},
                                          .rangees = {{{{Paragraphe{ligne.texte, texte_}}, {Paragraphe{ligne.droite, valeur}}}}},
                                          .cote = 0,
                                          .haut = 0,
                                          .bas = 0});
        } else {
            Style style = texte_;
            style.ecriture.police = ligne.police;
            // Sizes meant for the printer's roll are capped: with a body of 7, a heading of 13
            // comes down to 10, while a text of 9 stays as it is.
            style.ecriture.corps = std::min(ligne.corps, corps_ + 3);
            // Depends on the cap, not on the size of the line, so lines of text keep an even
            // distance: 1.3 × 10 = 13 with a body of 7.
            style.interligne = 1.3 * (corps_ + 3);
            if (ligne.genre == LigneRouleau::CENTRE) style.alignement = Alignement::CENTRE;
            contenu.push_back(Paragraphe{ligne.texte, style});
        }
    }
    composer(std::move(contenu));
}

}  // namespace

namespace modele_document_pdf {

void generer(const std::filesystem::path& chemin, const DocumentImprime& document, const ModeleDocument& modele,
             bool avec_conditions) {
    // The Composition refers to `modele` and to the company inside `document`; both belong to the
    // caller and last until the file is written.
    Composition page(modele, document.societe, document.titre + " " + document.numero);
    page.document(document, avec_conditions);
    page.enregistrer(chemin);
}

void generer_ticket(const std::filesystem::path& chemin, const Row& societe, const ModeleDocument& modele,
                    const Rouleau& ticket) {
    // The model's layout of blocks has no effect here beyond the centring: a ticket follows the
    // order of its own lines, with the logo on top.
    Composition page(modele, societe, "Ticket");
    page.ticket(ticket);
    page.enregistrer(chemin);
}

}  // namespace modele_document_pdf

/*
 * Holds rows of values and shows them through ordre_, which gives the row standing at each place
 * on screen. New content goes through poser, which finds the longest cells, orders the rows and
 * has the columns measured; a click on a heading changes only the order. Rows keep the number they
 * were given, so selection, text and bold type are translated between places and rows. Sorting
 * compares keys read from the cells, and widths come from a few retained cells rather than from
 * measuring them all.
 */
#include "ui/outils/tb_list_ctrl.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "ui/outils/theme.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <numeric>
#include <tuple>
#include <utility>

namespace {

constexpr int AISE = 6;  // codes of one length, of wider letters

bool est_marque_de_vide(std::string_view texte) {
    const std::string bas = minuscules(texte);
    return bas.empty() || bas == "-" || bas == "—" || bas == "na" || bas == "n/a";
}

/// dd/mm/yyyy, with or without a time, as the number yyyymmdd.
std::optional<double> lire_date(std::string_view texte) {
    // In the model a 0 stands for any digit and other characters for themselves. Only the
    // beginning is compared, so callers check what follows.
    const auto suit = [&texte](std::string_view modele) {
        if (texte.size() < modele.size()) return false;
        for (std::size_t i = 0; i < modele.size(); ++i)
            if (modele[i] == '0' ? texte[i] < '0' || texte[i] > '9' : texte[i] != modele[i]) return false;
        return true;
    };
    if (!suit("00/00/0000")) return {};
    const std::string jour{texte.substr(6, 4)};
    // Year, month and day are put in that order so that dates compare as numbers: "05/03/2024
    // 14:30" gives 20240305. The time is checked but dropped, so two times of one day are equal.
    const double date = parse_num(jour + std::string(texte.substr(3, 2)) + std::string(texte.substr(0, 2)));
    texte.remove_prefix(10);
    if (texte.empty()) return date;
    // Anything stuck to the date without a blank makes the whole text no date.
    if (longueur_blanc(texte) == 0) return {};
    texte = rogner(texte);
    return texte.size() == 5 && suit("00:00") ? std::optional(date) : std::nullopt;
}

/// An amount as it is shown: blanks, the currency and % are dropped, parentheses make it negative.
std::optional<double> lire_montant(std::string_view texte) {
    // "(1 250,50)" loses its blank, then its parentheses, has its comma turned into a point and
    // gives -1250.5.
    std::string net;
    while (!texte.empty()) {
        const auto blanc = longueur_blanc(texte);
        if (blanc == 0) net += texte.front();
        // A blank may take several bytes and is removed whole; anything else advances by one byte.
        texte.remove_prefix(std::max<std::size_t>(blanc, 1));
    }
    net = remplacer(remplacer(net, "FCFA", ""), "%", "");
    const bool negatif = net.size() > 1 && net.front() == '(' && net.back() == ')';
    if (negatif) net = net.substr(1, net.size() - 2);
    const auto nombre = lire_reel(remplacer(net, ",", "."));
    return nombre && negatif ? std::optional(-*nombre) : nombre;
}

// Rows that come from no table have no ranks, and none of them is bold.
bool en_gras(const TbListCtrl::Contenu& contenu, int ligne) {
    return ligne < std::ssize(contenu.rangs) && contenu.rangs[static_cast<std::size_t>(ligne)] != LigneTableau::DETAIL;
}

std::string texte(const TbListCtrl::Contenu& contenu, const std::vector<ColonneTableau>& colonnes, int ligne, int colonne) {
    const auto& cellules = contenu.lignes.at(static_cast<std::size_t>(ligne));
    const auto& c = colonnes.at(static_cast<std::size_t>(colonne));
    // A row may be shorter than the columns; its missing cells are blank.
    if (colonne >= std::ssize(cellules)) return "";
    const Value& v = cellules[static_cast<std::size_t>(colonne)];
    return v.est_null() && en_gras(contenu, ligne) ? "" : affichage::valeur(v, c.donnee, c.vide);  // a total lacks nothing
}

/// How wide each letter is, beside the others.
constexpr auto AMPLEURS = [] {
    std::array<std::uint8_t, 256> ampleurs{};
    ampleurs.fill(7);
    const auto mettre = [&](std::string_view lettres, std::uint8_t ampleur) {
        for (const char c : lettres) ampleurs[static_cast<unsigned char>(c)] = ampleur;
    };
    mettre(" ijlI.,:;'|!", 3);
    mettre("frtJ-()", 5);
    mettre("csz", 6);
    mettre("bdopq0123456789", 8);
    mettre("ABCEFKPRSTVXYZ", 9);
    mettre("DGHNOQU", 10);
    mettre("mwMW", 12);
    // In UTF-8 these bytes continue a character. Counting them as nothing leaves an accented
    // letter the 7 of its first byte, not twice that.
    for (std::size_t suite = 0x80; suite < 0xC0; ++suite) ampleurs[suite] = 0;  // of an accented letter
    return ampleurs;
}();

/// Which of two texts is wider, without the time that measuring takes.
std::size_t ampleur(std::string_view texte) {
    // Adds up the letters' weights, so "mm" with 24 beats "illi" with 12 although it is shorter.
    std::size_t ampleur = 0;
    for (const char c : texte) ampleur += AMPLEURS[static_cast<unsigned char>(c)];
    return ampleur;
}

// Keeps the cell if it is longer than the one retained so far, and whether it is bold, since it
// will be measured in that type. Texts compare by estimated width, values by length. On equal
// length the later value wins, so a bold total below replaces a detail as long as itself.
void retenir(TbListCtrl::PlusLongues& longues, const TbListCtrl::Contenu& contenu, const std::vector<ColonneTableau>& colonnes,
             int ligne, int colonne) {
    const std::string cellule = texte(contenu, colonnes, ligne, colonne);
    const bool gras = en_gras(contenu, ligne);
    const auto nature = largeurs::nature(cellule, colonnes[static_cast<std::size_t>(colonne)].alignement);
    if (nature == largeurs::Cellule::TEXTE && ampleur(cellule) > ampleur(longues.texte))
        longues.texte = cellule, longues.texte_gras = gras;
    // A total is as long as its largest part, and wider.
    if (nature == largeurs::Cellule::VALEUR && cellule.size() >= longues.valeur.size())
        longues.valeur = cellule, longues.valeur_grasse = gras;
}

// Goes through all the cells once, without touching a widget, so that later two texts at most per
// column need measuring with a font.
std::vector<TbListCtrl::PlusLongues> chercher_longues(const TbListCtrl::Contenu& contenu,
                                                      const std::vector<ColonneTableau>& colonnes) {
    std::vector<TbListCtrl::PlusLongues> longues(colonnes.size());
    for (int colonne = 0; colonne < std::ssize(colonnes); ++colonne)
        for (int ligne = 0; ligne < std::ssize(contenu.lignes); ++ligne)
            retenir(longues[static_cast<std::size_t>(colonne)], contenu, colonnes, ligne, colonne);
    return longues;
}

}  // namespace

// "n/a" gives group 0, "1 250" group 1 with 1250, and a text that is neither amount nor date group
// 2 with its folded form. A value that is a number has its key before its text is looked at, so
// the early return does not put it among the empty ones.
CleDeTri::CleDeTri(const Value& valeur) {
    if (valeur.est_nombre()) groupe = 1, nombre = valeur.reel();
    const std::string_view cellule = rogner(valeur.vue());
    if (est_marque_de_vide(cellule)) return;
    auto lue = lire_montant(cellule);
    if (!lue) lue = lire_date(cellule);
    groupe = lue ? 1 : 2;
    if (lue)
        nombre = *lue;
    else
        texte = plier(cellule);
}

// The group decides first, then the number, then the text: "-" comes before "9", "9" before "10",
// and "10" before "Achat".
bool operator<(const CleDeTri& a, const CleDeTri& b) {
    return std::tie(a.groupe, a.nombre, a.texte) < std::tie(b.groupe, b.nombre, b.texte);
}

TbListCtrl::TbListCtrl(wxWindow* parent, long style) : ListeColonnes(parent, style) {}

TbListCtrl::Contenu::Contenu(const Tableau& tableau, std::vector<LigneTableau> du_tableau) {
    // Rows and ranks grow together, so one index serves both.
    for (auto& ligne : du_tableau) lignes.push_back(std::move(ligne.valeurs)), rangs.push_back(ligne.rang);
    // Decided before the totals are added: a total pinned at the bottom does not prevent sorting,
    // whereas a title or subtotal among the rows does.
    rangee = std::ranges::any_of(rangs, [](auto rang) { return rang != LigneTableau::DETAIL; });
    if (!tableau.totaux.empty()) {
        lignes.push_back(tableau.totaux), rangs.push_back(LigneTableau::TOTAL);
        pin_last = 1;
    }
    // Comes last, because the total row and its rank take part in the search.
    longues = chercher_longues(*this, tableau.colonnes);
}

void TbListCtrl::montrer(const std::vector<Colonne>& colonnes, Contenu contenu, OptionsListe options) {
    // The option can pin more rows, but cannot release the total of the table.
    contenu.pin_last = std::max(contenu.pin_last, options.pin_last);
    // With the same columns and list, the sort and the colouring stay. Rows held in their order
    // always reinstall the columns, which clears a sort that would scatter their titles and
    // subtotals.
    const auto memes = [](const Colonne& a, const Colonne& b) { return a.nom == b.nom && a.titre == b.titre; };
    // The user's sort stays with the columns.
    if (!std::ranges::equal(colonnes, this->colonnes(), memes) || options.list_id != get_list_id() || contenu.rangee)
        installer(colonnes, std::move(options));
    poser(std::move(contenu));
    Refresh();
}

void TbListCtrl::populate(std::vector<Colonne> colonnes, std::vector<Ligne> lignes, OptionsListe options) {
    // Read now, because options is moved away on the next line.
    const int pin_last = options.pin_last;
    installer(std::move(colonnes), std::move(options));
    repopulate_rows(std::move(lignes), pin_last);
}

void TbListCtrl::repopulate_rows(std::vector<Ligne> lignes, int pin_last) {
    Contenu contenu;
    contenu.lignes = std::move(lignes);
    contenu.pin_last = pin_last;
    poser(std::move(contenu));
}

void TbListCtrl::installer(std::vector<Colonne> colonnes, OptionsListe options) {
    // The sort and the colouring refer to columns by position, which would point at other columns
    // after the change.
    marquer_tri(-1, false);
    couleur_ = nullptr;
    installer_colonnes(std::move(colonnes),
                       {std::move(options.list_id), std::move(options.titre), std::move(options.masquees_defaut)});
}

void TbListCtrl::poser(Contenu contenu) {
    contenu_ = std::move(contenu);
    // Content made from a table brings its longest cells along; for plain rows they are looked for
    // here.
    if (contenu_.longues.empty()) contenu_.longues = chercher_longues(contenu_, colonnes());
    // Must come before ranger, which carries the selection over: old places would otherwise select
    // unrelated new rows.
    deselectionner();
    ranger();
    remesurer();
}

largeurs::Colonne TbListCtrl::besoin(int colonne, const wxFont& police) const {
    if (colonne >= std::ssize(contenu_.longues)) return {};
    // The names bind by position, so they have to follow the order of the fields in PlusLongues.
    const auto& [texte, valeur, texte_gras, valeur_grasse] = contenu_.longues[static_cast<std::size_t>(colonne)];
    const int affichee = logical_to_display_col(colonne);
    largeurs::Colonne besoin;
    if (!texte.empty()) besoin.texte = largeur_entiere(affichee, texte, texte_gras ? police.Bold() : police);
    besoin.code = largeur_du_code(texte, police);
    // A value that begins with a letter is a code and gets a little more room: "FA12" does, "1
    // 250" does not.
    const bool code = !valeur.empty() && valeur.front() >= 'A';
    if (!valeur.empty())
        besoin.valeur = largeur_entiere(affichee, valeur, valeur_grasse ? police.Bold() : police) + (code ? FromDIP(AISE) : 0);
    // Without a choice of columns this falls to whichever stands first on screen, so it changes
    // when the columns are moved.
    besoin.nom = extensibles_.empty() ? affichee == 0 : std::ranges::find(extensibles_, colonne) != extensibles_.end();
    return besoin;
}

/// Places the rows, and keeps the selection on the row it was on.
void TbListCtrl::ranger() {
    // Read through the old order before it is rebuilt. These are row numbers, so they can be found
    // again in the new one.
    const auto choisies = get_selected_rows();
    deselectionner();
    ordre_.resize(contenu_.lignes.size());
    std::iota(ordre_.begin(), ordre_.end(), 0);
    if (tri() >= 0) {
        // Pinned rows stay outside the sorted range: with 10 rows and one pinned, the first 9
        // move. The minimum covers a list shorter than its pinned rows.
        const auto fin = ordre_.end() - std::min<std::ptrdiff_t>(contenu_.pin_last, std::ssize(ordre_));
        std::vector<CleDeTri> cles;
        // Keys are made once per row, not at each comparison, and are indexed by row number rather
        // than by place. A row without this cell sorts as empty.
        for (const auto& ligne : contenu_.lignes) cles.emplace_back(tri() < std::ssize(ligne) ? ligne[tri()] : Value());
        // Descending order swaps the operands instead of negating the result, which would make
        // equal keys precede each other. Equal rows thus keep their given order both ways.
        std::stable_sort(ordre_.begin(), fin,
                         [&](int a, int b) { return decroissant() ? cles[b] < cles[a] : cles[a] < cles[b]; });
    }
    afficher(static_cast<long>(ordre_.size()));
    for (const int choisie : choisies) set_selected_row(choisie);
}

// The row keeps its place even if the sorted cell changed, until the rows are ordered again. The
// retained cells only grow, so a column does not narrow when its longest cell is replaced.
void TbListCtrl::remplacer_ligne(int ligne, Ligne cellules) {
    contenu_.lignes.at(static_cast<std::size_t>(ligne)) = std::move(cellules);
    for (int colonne = 0; colonne < std::ssize(contenu_.longues); ++colonne)
        retenir(contenu_.longues[static_cast<std::size_t>(colonne)], contenu_, colonnes(), ligne, colonne);
    remesurer();
}

std::string TbListCtrl::col_text(long ligne, int colonne) const {
    return texte(contenu_, colonnes(), ligne_a(ligne), colonne);
}

bool TbListCtrl::ligne_en_gras(long ligne) const {
    return en_gras(contenu_, ligne_a(ligne));
}

void TbListCtrl::on_col_click(int colonne) {
    if (contenu_.rangee) return;
    // A first click sorts upwards, a second on the same heading downwards, a third upwards again;
    // another heading starts upwards.
    marquer_tri(colonne, tri() == colonne && !decroissant());
    ranger();
    if (apres_tri_) apres_tri_();
}

void TbListCtrl::on_columns_rebuilt() {
    marquer_tri(-1, false);
    ranger();
}

void TbListCtrl::color_column_by_status(int colonne) {
    color_column(colonne, ui::status_color);
}

void TbListCtrl::color_column(int colonne, std::function<wxColour(const std::string&)> couleur) {
    colonne_couleur_ = colonne;
    couleur_ = std::move(couleur);
    Refresh();
}

wxColour TbListCtrl::couleur_ligne(long ligne) const {
    // An invalid colour means no colour of its own; this is also the case while the deciding
    // column is not on screen.
    if (!couleur_ || logical_to_display_col(colonne_couleur_) < 0) return {};
    return couleur_(col_text(ligne, colonne_couleur_));
}

std::vector<int> TbListCtrl::get_selected_rows() const {
    std::vector<int> choisies;
    // Walks the places on screen, so the rows come in the order shown and not by their numbers.
    for (long ligne = selection(); ligne >= 0 && ligne < std::ssize(ordre_); ligne = selection(ligne))
        choisies.push_back(ordre_[ligne]);
    return choisies;
}

int TbListCtrl::get_selected_row() const {
    const auto choisies = get_selected_rows();
    return choisies.empty() ? -1 : choisies.front();
}

void TbListCtrl::set_selected_row(int ligne) {
    const auto place = std::find(ordre_.begin(), ordre_.end(), ligne);
    if (place != ordre_.end()) selectionner(place - ordre_.begin());
}

std::optional<std::string> TbListCtrl::get_selected_text(int affichee) const {
    const long ligne = selection();
    // Takes a place on screen, unlike col_text, which expects the column as it was given.
    const int colonne = display_to_logical_col(affichee);
    if (ligne < 0 || colonne < 0) return {};
    return col_text(ligne, colonne);
}

void TbListCtrl::set_stretch_columns(std::vector<int> colonnes) {
    extensibles_ = std::move(colonnes);
    remesurer();
}

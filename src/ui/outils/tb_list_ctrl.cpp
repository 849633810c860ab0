#include "ui/outils/tb_list_ctrl.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "ui/outils/theme.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <numeric>
#include <tuple>
#include <utility>

namespace {

constexpr int HAUTEUR_MIN = 32, LARGEUR_MIN = 60, LARGEUR_PHRASE = 100, LARGEUR_ETAT = 130, LARGEUR_LISIBLE = 160, LETTRES = 6;

bool est_marque_de_vide(std::string_view texte) {
    const std::string bas = minuscules(texte);
    return bas.empty() || bas == "-" || bas == "—" || bas == "na" || bas == "n/a";
}

/// dd/mm/yyyy, with or without a time, as the number yyyymmdd.
std::optional<double> lire_date(std::string_view texte) {
    const auto suit = [&texte](std::string_view modele) {
        if (texte.size() < modele.size()) return false;
        for (std::size_t i = 0; i < modele.size(); ++i)
            if (modele[i] == '0' ? texte[i] < '0' || texte[i] > '9' : texte[i] != modele[i]) return false;
        return true;
    };
    if (!suit("00/00/0000")) return {};
    const std::string jour{texte.substr(6, 4)};
    const double date = parse_num(jour + std::string(texte.substr(3, 2)) + std::string(texte.substr(0, 2)));
    texte.remove_prefix(10);
    if (texte.empty()) return date;
    if (longueur_blanc(texte) == 0) return {};
    texte = rogner(texte);
    return texte.size() == 5 && suit("00:00") ? std::optional(date) : std::nullopt;
}

/// "01/03/2026 → 31/03/2026".
bool est_periode(std::string_view texte) {
    constexpr std::string_view FLECHE = " → ";
    constexpr std::size_t JOUR = 10;
    return texte.size() == 2 * JOUR + FLECHE.size() && texte.substr(JOUR, FLECHE.size()) == FLECHE &&
           lire_date(texte.substr(0, JOUR)) && lire_date(texte.substr(JOUR + FLECHE.size()));
}

/// An amount as it is shown: blanks, the currency and % are dropped, parentheses make it negative.
std::optional<double> lire_montant(std::string_view texte) {
    std::string net;
    while (!texte.empty()) {
        const auto blanc = longueur_blanc(texte);
        if (blanc == 0) net += texte.front();
        texte.remove_prefix(std::max<std::size_t>(blanc, 1));
    }
    net = remplacer(remplacer(net, "FCFA", ""), "%", "");
    const bool negatif = net.size() > 1 && net.front() == '(' && net.back() == ')';
    if (negatif) net = net.substr(1, net.size() - 2);
    const auto nombre = lire_reel(remplacer(net, ",", "."));
    return nombre && negatif ? std::optional(-*nombre) : nombre;
}

bool en_gras(const TbListCtrl::Contenu& contenu, int ligne) {
    return ligne < std::ssize(contenu.rangs) && contenu.rangs[static_cast<std::size_t>(ligne)] != LigneTableau::DETAIL;
}

std::string texte(const TbListCtrl::Contenu& contenu, const std::vector<ColonneTableau>& colonnes, int ligne, int colonne) {
    const auto& cellules = contenu.lignes.at(static_cast<std::size_t>(ligne));
    const auto& c = colonnes.at(static_cast<std::size_t>(colonne));
    if (colonne >= std::ssize(cellules)) return "";
    const Value& v = cellules[static_cast<std::size_t>(colonne)];
    return v.est_null() && en_gras(contenu, ligne) ? "" : affichage::valeur(v, c.donnee, c.vide);  // a total lacks nothing
}

std::vector<TbListCtrl::PlusLongues> chercher_longues(const TbListCtrl::Contenu& contenu,
                                                      const std::vector<ColonneTableau>& colonnes) {
    std::vector<TbListCtrl::PlusLongues> longues(colonnes.size());
    for (int colonne = 0; colonne < std::ssize(colonnes); ++colonne) {
        auto& l = longues[static_cast<std::size_t>(colonne)];
        const bool nombres = colonnes[static_cast<std::size_t>(colonne)].alignement == Alignement::DROITE;
        for (int ligne = 0; ligne < std::ssize(contenu.lignes); ++ligne) {
            const std::string ici = texte(contenu, colonnes, ligne, colonne);
            if (ici.size() > l.texte.size()) l.texte = ici, l.texte_gras = en_gras(contenu, ligne);
            // A total is as long as its largest part, and wider.
            if (ici.size() >= l.valeur.size() && (nombres || ici.find_first_of("0123456789(+-") == 0))
                l.valeur = ici, l.valeur_grasse = en_gras(contenu, ligne);
        }
    }
    return longues;
}

}  // namespace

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

bool operator<(const CleDeTri& a, const CleDeTri& b) {
    return std::tie(a.groupe, a.nombre, a.texte) < std::tie(b.groupe, b.nombre, b.texte);
}

TbListCtrl::TbListCtrl(wxWindow* parent, long style) : ListeColonnes(parent, style) {}

TbListCtrl::Contenu::Contenu(const Tableau& tableau, std::vector<LigneTableau> du_tableau) {
    for (auto& ligne : du_tableau) lignes.push_back(std::move(ligne.valeurs)), rangs.push_back(ligne.rang);
    rangee = std::ranges::any_of(rangs, [](auto rang) { return rang != LigneTableau::DETAIL; });
    if (!tableau.totaux.empty()) {
        lignes.push_back(tableau.totaux), rangs.push_back(LigneTableau::TOTAL);
        pin_last = 1;
    }
    longues = chercher_longues(*this, tableau.colonnes);
}

void TbListCtrl::montrer(const std::vector<Colonne>& colonnes, Contenu contenu, OptionsListe options) {
    contenu.pin_last = std::max(contenu.pin_last, options.pin_last);
    const auto memes = [](const Colonne& a, const Colonne& b) { return a.nom == b.nom && a.titre == b.titre; };
    // The user's sort stays with the columns.
    if (!std::ranges::equal(colonnes, this->colonnes(), memes) || options.list_id != get_list_id() || contenu.rangee)
        installer(colonnes, std::move(options));
    poser(std::move(contenu));
    Refresh();
}

void TbListCtrl::populate(std::vector<Colonne> colonnes, std::vector<Ligne> lignes, OptionsListe options) {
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
    marquer_tri(-1, false);
    couleur_ = nullptr;
    installer_colonnes(std::move(colonnes),
                       {std::move(options.list_id), std::move(options.titre), std::move(options.masquees_defaut)});
    surplus_.clear();
}

void TbListCtrl::poser(Contenu contenu) {
    contenu_ = std::move(contenu);
    deselectionner();
    elargir_aux_valeurs();
    ranger();
}

/// No amount, no date, no period and no code is ever cut.
void TbListCtrl::elargir_aux_valeurs() {
    besoins_.clear();
    largeur_partagee_ = 0;
    if (contenu_.longues.empty()) contenu_.longues = chercher_longues(contenu_, colonnes());
    for (int i = 0; i < GetColumnCount(); ++i) {
        const int colonne = display_to_logical_col(i);
        const auto& definition = colonnes().at(static_cast<std::size_t>(colonne));
        const bool nombres = definition.alignement == Alignement::DROITE;
        const auto& [texte, valeur, texte_gras, valeur_grasse] = contenu_.longues.at(static_cast<std::size_t>(colonne));
        const bool valeurs = nombres || CleDeTri(valeur).groupe == 1 || est_periode(valeur);
        const int besoin_valeur = valeurs ? largeur_entiere(i, valeur, valeur_grasse) : 0;
        const bool code = !valeurs && texte.find(' ') == std::string::npos;
        const int autres = code ? FromDIP(LETTRES) : 0;  // codes of one length, of wider letters
        const int titre = largeur_entiere(i, tr(definition.titre));
        const int entier = autres + std::max({titre, largeur_entiere(i, texte, texte_gras), besoin_valeur});
        // Words may be shortened, but not their heading.
        besoins_.push_back({valeurs || code ? entier : std::max(titre, std::min(entier, FromDIP(LARGEUR_PHRASE))), entier});
        SetColumnWidth(i, std::max(GetColumnWidth(i), code ? std::min(entier, FromDIP(LARGEUR_LISIBLE)) : valeurs ? entier : 0));
    }
}

/// Places the rows, and keeps the selection on the row it was on.
void TbListCtrl::ranger() {
    const auto choisies = get_selected_rows();
    deselectionner();
    ordre_.resize(contenu_.lignes.size());
    std::iota(ordre_.begin(), ordre_.end(), 0);
    if (tri() >= 0) {
        const auto fin = ordre_.end() - std::min<std::ptrdiff_t>(contenu_.pin_last, std::ssize(ordre_));
        std::vector<CleDeTri> cles;
        for (const auto& ligne : contenu_.lignes) cles.emplace_back(tri() < std::ssize(ligne) ? ligne[tri()] : Value());
        std::stable_sort(ordre_.begin(), fin,
                         [&](int a, int b) { return decroissant() ? cles[b] < cles[a] : cles[a] < cles[b]; });
    }
    afficher(static_cast<long>(ordre_.size()));
    for (const int choisie : choisies) set_selected_row(choisie);
}

long TbListCtrl::InsertItem(long, std::string_view texte) {
    contenu_.lignes.push_back({Value(texte)});
    contenu_.longues.clear();
    ordre_.push_back(static_cast<int>(contenu_.lignes.size()) - 1);
    afficher(static_cast<long>(ordre_.size()));
    return static_cast<long>(ordre_.size()) - 1;
}

void TbListCtrl::SetItem(long ligne, int colonne, std::string_view texte) {
    auto& cellules = contenu_.lignes.at(ordre_.at(ligne));
    if (colonne >= std::ssize(cellules)) cellules.resize(colonne + 1);
    cellules[colonne] = texte;
    contenu_.longues.clear();
    RefreshItem(ligne);
}

void TbListCtrl::remplacer_ligne(int ligne, Ligne cellules) {
    contenu_.lignes.at(static_cast<std::size_t>(ligne)) = std::move(cellules);
    contenu_.longues.clear();
}

std::string TbListCtrl::col_text(long ligne, int colonne) const {
    return texte(contenu_, colonnes(), ligne_a(ligne), colonne);
}

bool TbListCtrl::ligne_en_gras(long ligne) const {
    return en_gras(contenu_, ligne_a(ligne));
}

void TbListCtrl::on_col_click(int colonne) {
    if (contenu_.rangee) return;
    marquer_tri(colonne, tri() == colonne && !decroissant());
    ranger();
    if (apres_tri_) apres_tri_();
}

void TbListCtrl::on_columns_rebuilt() {
    marquer_tri(-1, false);
    surplus_.clear();
    elargir_aux_valeurs();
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
    if (!couleur_ || logical_to_display_col(colonne_couleur_) < 0) return {};
    return couleur_(col_text(ligne, colonne_couleur_));
}

std::vector<int> TbListCtrl::get_selected_rows() const {
    std::vector<int> choisies;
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
    const int colonne = display_to_logical_col(affichee);
    if (ligne < 0 || colonne < 0) return {};
    return col_text(ligne, colonne);
}

void TbListCtrl::set_stretch_columns(std::vector<int> colonnes) {
    extensibles_ = std::move(colonnes);
    repartir_bientot();
}

int TbListCtrl::au_moins(int affichee) const {
    if (std::ssize(besoins_) != GetColumnCount()) return 0;
    const auto& [moins, entier] = besoins_[static_cast<std::size_t>(affichee)];
    // Without columns that stretch, the first names the row: it is as wide as the caller asked, or as its names are.
    const bool nom = affichee == 0 && extensibles_.empty();
    return nom ? std::clamp(FromDIP(colonnes()[display_to_logical_col(0)].largeur), moins, entier) : moins;
}

void TbListCtrl::ajuster_largeurs() {
    if (GetSize().y < FromDIP(HAUTEUR_MIN) || GetColumnCount() == 0) return;
    std::vector<int> extensibles;  // places on screen
    for (const int colonne : extensibles_)
        if (const int affichee = logical_to_display_col(colonne); affichee >= 0) extensibles.push_back(affichee);

    const bool une_seule = extensibles.size() == 1;  // what names the row
    int min = FromDIP(une_seule ? LARGEUR_PHRASE : LARGEUR_MIN);
    if (extensibles.empty()) {
        extensibles = {0};
        // Never narrower than that: the list then scrolls sideways.
        min = au_moins(0) ? au_moins(0) : FromDIP(colonnes()[display_to_logical_col(0)].largeur);
    }
    int libre = largeur_utile();
    for (int i = 0; i < GetColumnCount(); ++i)
        if (std::find(extensibles.begin(), extensibles.end(), i) == extensibles.end()) libre -= GetColumnWidth(i);
    if (une_seule && std::ssize(besoins_) == GetColumnCount()) {
        const int nom = extensibles.front(), assez = besoins_[static_cast<std::size_t>(nom)].entier;
        const auto chaque_autre = [&](const auto& voulue) {
            for (int i = 0; i < GetColumnCount(); ++i) {
                if (i == nom) continue;
                const int largeur = GetColumnWidth(i), change = voulue(besoins_[static_cast<std::size_t>(i)], largeur) - largeur;
                if (change) SetColumnWidth(i, largeur + change), libre -= change;
            }
        };
        // Anew for each width, so that what the user draws stays. Where something is cut, the others first give what they leave
        // empty; then texts that may be cut share what there is, each by its length.
        if (std::exchange(largeur_partagee_, largeur_utile()) != largeur_utile()) {
            surplus_.resize(besoins_.size());
            const auto donner = [&](const auto& part) {
                for (int i = 0; i < GetColumnCount(); ++i)
                    if (const int change = i == nom ? 0 : part(surplus_[static_cast<std::size_t>(i)]))
                        SetColumnWidth(i, GetColumnWidth(i) + change), libre -= change;
            };
            donner([](int& surplus) { return -std::exchange(surplus, 0); });
            int manque = assez - libre;
            chaque_autre([&](Besoin b, int largeur) { return manque += std::max(0, b.entier - largeur), largeur; });
            chaque_autre([&](Besoin b, int largeur) {
                const int vide = std::clamp(largeur - b.entier, 0, std::max(0, manque));
                return manque -= vide, largeur - vide;
            });
            const int etat = FromDIP(LARGEUR_ETAT);  // "Facture de vente" stays whole
            std::int64_t place = libre, textes = assez;
            chaque_autre([&](Besoin b, int largeur) {
                if (b.moins < b.entier) place += largeur, textes += b.entier;
                return largeur;
            });
            chaque_autre([&](Besoin b, int largeur) {
                const bool partage = manque > 0 && b.moins < b.entier;
                return partage ? std::clamp(static_cast<int>(b.entier * place / textes),
                                            std::max(b.moins, std::min(b.entier, etat)), b.entier)
                               : std::max(largeur, b.entier);
            });
            // On a wide screen figures would stand far from the name that they belong to: all columns share what it can do
            // without.
            if (const int reste = libre - std::max(2 * assez, FromDIP(LARGEUR_LISIBLE)); reste > 0)
                donner([part = reste / GetColumnCount()](int& surplus) { return surplus = part; });
        }
        // On a narrow screen the others give it what they can do without.
        const int lisible = std::min(FromDIP(LARGEUR_LISIBLE), assez);
        chaque_autre([&](Besoin b, int largeur) {
            return libre < lisible ? std::max(std::min(largeur, b.moins), largeur - (lisible - libre)) : largeur;
        });
        if (libre < min) {  // it scrolls sideways: names may as well be read
            min = lisible;
            chaque_autre([&](Besoin b, int largeur) { return std::max(largeur, std::min(b.entier, FromDIP(LARGEUR_LISIBLE))); });
        }
    }
    libre = std::max(libre, 0);
    const int nombre = static_cast<int>(extensibles.size()), part = libre / nombre;
    std::vector<int> besoins(extensibles.size(), min);
    if (nombre > 1 && std::ssize(besoins_) == GetColumnCount())
        for (std::size_t i = 0; i < besoins.size(); ++i)
            besoins[i] = std::max(min, besoins_[static_cast<std::size_t>(extensibles[i])].moins);
    // Equal parts, unless one would cut a value.
    const bool egales = std::ranges::all_of(besoins, [part](int besoin) { return besoin <= part; });
    const int reste = std::max(0, libre - std::accumulate(besoins.begin(), besoins.end(), 0));
    for (int i = 0; i < nombre; ++i) {
        const int commune = egales ? part : besoins[static_cast<std::size_t>(i)] + reste / nombre;
        const bool derniere = i + 1 == nombre;
        SetColumnWidth(extensibles[i], commune + (derniere ? (egales ? libre : reste) % nombre : 0));
    }
}

#include "ui/outils/liste_colonnes.h"

#include "base/textes.h"
#include "config/user_prefs.h"
#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "ui/outils/column_custom_dialog.h"
#include "ui/outils/textes_wx.h"
#include "ui/outils/theme.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/renderer.h>
#include <wx/wupdlock.h>
#include <algorithm>

using ui::C;

namespace {

const char* const JOURNAL = "ui.outils.liste_colonnes";

constexpr int LARGEUR_MIN_BANDE = 24;
constexpr int HAUTEUR_MIN = 32;                    // of a list that was laid out
constexpr int TITRE_LONG = 110;                    // of a line, beyond which a heading over shorter cells is cut
constexpr int MARGE_OUTILS = 9;                    // pixels of a cell where the toolkit writes nothing
constexpr int MARGE_TITRE = 5;                     // the same of a heading
constexpr float PETIT = 0.9F, PLUS_PETIT = 0.85F;  // letters of cells that would be cut
#ifdef __WXMSW__
constexpr int PAS = 1;  // by which the toolkit scrolls sideways
#else
constexpr int PAS = 15;
#endif
const wxString MARGE_CELLULE = wxS(" ");  // the toolkit sets cells closer to their edges than headings

template <typename T>
bool contient(const std::vector<T>& liste, const T& valeur) {
    return std::find(liste.begin(), liste.end(), valeur) != liste.end();
}

/// Column choices of stations where nobody signs in are kept under "_".
std::string login_courant() {
    const auto login = rbac().current_login();
    return login.empty() ? "_" : login;
}

/// "articles_stock" reads "Articles stock".
std::string titre_lisible(const std::string& list_id) {
    std::string titre = minuscules(rogner(remplacer(list_id, "_", " ")));
    if (titre.empty()) return tr("Liste");
    const std::string initiale{premiers_caracteres(titre, 1)};
    return majuscules(initiale) + titre.substr(initiale.size());
}

/// The name under which the user's choice keeps a column: a label may be mended, and two columns may read the same value.
std::string cle(const std::vector<ColonneTableau>& colonnes, int i) {
    const auto& colonne = colonnes[static_cast<std::size_t>(i)];
    const bool seule = std::ranges::count(colonnes, colonne.nom, &ColonneTableau::nom) == 1;
    return colonne.nom.empty() || !seule ? colonne.titre : colonne.nom;
}

/// The column that a choice names: by its label, where an older version wrote it. -1 when there is none.
int nommee(const std::vector<ColonneTableau>& colonnes, const std::string& nom) {
    int par_titre = -1;
    for (int i = 0; i < std::ssize(colonnes); ++i) {
        if (cle(colonnes, i) == nom) return i;
        if (colonnes[static_cast<std::size_t>(i)].titre == nom) par_titre = i;
    }
    return par_titre;
}

/// The two lines of a heading, as short as they can be; the second one is empty for a single word.
std::pair<wxString, wxString> plier_titre(const wxString& titre, const std::function<int(const wxString&)>& largeur) {
    std::pair<wxString, wxString> lignes(titre, wxString());
    int moindre = largeur(titre);
    for (std::size_t i = titre.find(' '); i != wxString::npos; i = titre.find(' ', i + 1)) {
        const wxString haut = titre.Left(i), bas = titre.Mid(i + 1);
        if (bas.length() < 2) continue;  // "%", or the mark of the sort
        if (const int ici = std::max(largeur(haut), largeur(bas)); ici < moindre) moindre = ici, lignes = {haut, bas};
    }
    return lignes;
}

std::vector<int> par_defaut(const std::vector<ColonneTableau>& colonnes, const ChoixColonnes& choix) {
    std::vector<int> montrees, toutes;
    for (int i = 0; i < std::ssize(colonnes); ++i) {
        const auto& colonne = colonnes[static_cast<std::size_t>(i)];
        if (est_cachee(colonne)) continue;
        toutes.push_back(i);
        if (!contient(choix.masquees_defaut, colonne.titre)) montrees.push_back(i);
    }
    return montrees.empty() ? toutes : montrees;
}

}  // namespace

std::vector<int> colonnes_visibles(const std::vector<ColonneTableau>& colonnes, const ChoixColonnes& choix) {
    if (choix.list_id.empty()) return par_defaut(colonnes, {});
    const auto defaut = par_defaut(colonnes, choix);
    const auto prefs = load_column_prefs(login_courant(), choix.list_id);
    if (!prefs) return defaut;

    std::vector<int> ordre, choisies;
    for (const auto& nom : prefs->ordre)
        if (const int i = nommee(colonnes, nom); i >= 0 && !contient(ordre, i)) ordre.push_back(i);
    for (const auto& nom : prefs->visibles) choisies.push_back(nommee(colonnes, nom));
    const auto connues = ordre.size();  // the program may have gained columns since
    for (int i = 0; i < std::ssize(colonnes); ++i)
        if (!contient(ordre, i)) ordre.push_back(i);

    std::vector<int> visibles;
    for (std::size_t place = 0; place < ordre.size(); ++place) {
        const int i = ordre[place];
        if (contient(choisies, i) ? !est_cachee(colonnes[static_cast<std::size_t>(i)]) : place >= connues && contient(defaut, i))
            visibles.push_back(i);
    }
    return visibles.empty() ? defaut : visibles;
}

ListeColonnes::ListeColonnes(wxWindow* parent, long style) : ui::ListCtrl(parent, style | wxLC_REPORT | wxLC_VIRTUAL) {
    SetBackgroundColour(C::SURFACE);
    SetForegroundColour(C::TEXT);

    Bind(wxEVT_LIST_COL_CLICK, [this](wxListEvent& e) {
        if (const int colonne = display_to_logical_col(e.GetColumn()); colonne >= 0) on_col_click(colonne);
    });
    Bind(wxEVT_LIST_COL_RIGHT_CLICK, [this](wxListEvent& e) {
        if (choix_.list_id.empty()) return e.Skip();
        popup_column_menu(this, e.GetPoint(), [this] { open_customizer(); }, [this] { retablir(); });
    });
    const auto ajuster_apres = [this](auto& e) {
        repartir_bientot();
        e.Skip();
    };
    Bind(wxEVT_SIZE, [=](wxSizeEvent& e) { ajuster_apres(e); });
    // A scroll bar that comes or goes changes the room of the rows alone.
    if (zone_des_lignes() != this)
        zone_des_lignes()->Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
            e.Skip();
            repartir_largeurs();
            // Resized while the toolkit lays out the window, it would leave what stands above the list undrawn.
            if (vide_ && vide_->IsShown()) CallAfter([this] { placer_texte_vide(); });
            OnInternalIdle();  // the rows find their place before they are painted, or they would be painted twice
        });
    Bind(wxEVT_LIST_COL_END_DRAG, [=, this](wxListEvent& e) {
        CallAfter([this, affichee = e.GetColumn()] {
            if (const int colonne = display_to_logical_col(affichee); colonne >= 0)
                tirees_[colonnes_[static_cast<std::size_t>(colonne)].titre] = GetColumnWidth(affichee);
        });
        ajuster_apres(e);
    });
    expliquer_les_titres([this](int affichee) { return titre_coupe(affichee); });
    zone_des_lignes()->Bind(wxEVT_MOTION, [this](wxMouseEvent& e) {
        e.Skip();
        expliquer_la_cellule(e.GetPosition());
    });
}

void ListeColonnes::installer_colonnes(std::vector<Colonne> colonnes, ChoixColonnes choix) {
    colonnes_ = std::move(colonnes);
    choix_ = std::move(choix);
    // Widths are those that French headings need.
    if (langues::est_traduite() || ui::texte_a_l_etroit())
        for (Colonne& c : colonnes_)
            c.largeur = std::max(c.largeur, ToDIP(GetTextExtent(en_wx(tr_libelle(c.titre))).x) + MARGE_OUTILS + 3);
    reconstruire();
}

void ListeColonnes::reconstruire() {
    visibles_ = colonnes_visibles(colonnes_, choix_);
    const wxWindowUpdateLocker fige(this);
    DeleteAllColumns();
    // Units stand under one another in every language, where a mirrored list would line up the first digits.
    const auto a_droite = GetLayoutDirection() == wxLayout_RightToLeft ? wxLIST_FORMAT_LEFT : wxLIST_FORMAT_RIGHT;
    for (const int i : visibles_) {
        const auto& colonne = colonnes_[i];
        const auto format = colonne.alignement == Alignement::DROITE   ? a_droite
                            : colonne.alignement == Alignement::CENTRE ? wxLIST_FORMAT_CENTRE
                                                                       : wxLIST_FORMAT_LEFT;
        AppendColumn(colonne.titre, FromDIP(colonne.largeur), format);
    }
    besoins_.clear();
    largeur_pliee_ = -1;
    ecrire_entetes();
    repartir_bientot();
}

void ListeColonnes::apply_column_prefs() {
    reconstruire();
    on_columns_rebuilt();
    Refresh();
}

void ListeColonnes::afficher(long n) {
    SetItemCount(n);
    if (vide_) vide_->Show(n == 0);
    if (commencer_) commencer_->Show(n == 0 && action_vide_);
    placer_texte_vide();
    Refresh();
}

int ListeColonnes::display_to_logical_col(int affichee) const {
    return affichee >= 0 && affichee < std::ssize(visibles_) ? visibles_[affichee] : -1;
}

int ListeColonnes::logical_to_display_col(int colonne) const {
    const auto trouvee = std::find(visibles_.begin(), visibles_.end(), colonne);
    return trouvee == visibles_.end() ? -1 : static_cast<int>(trouvee - visibles_.begin());
}

std::vector<std::string> ListeColonnes::titres() const {
    std::vector<std::string> titres;
    for (const auto& colonne : colonnes_)
        if (!est_cachee(colonne)) titres.push_back(colonne.titre);
    return titres;
}

void ListeColonnes::open_customizer() {
    if (choix_.list_id.empty()) return;
    std::vector<std::string> visibles, ordre;
    for (const int i : visibles_) visibles.push_back(colonnes_[i].titre);
    ordre = visibles;
    for (const auto& titre : titres())
        if (!contient(visibles, titre)) ordre.push_back(titre);
    open_column_customizer(this, choix_.titre.empty() ? titre_lisible(choix_.list_id) : choix_.titre, titres(), visibles, ordre,
                           [this](const auto& choisies, const auto& rangees) { enregistrer(choisies, rangees); });
}

void ListeColonnes::retablir() {
    tirees_.clear();
    std::vector<std::string> visibles;
    for (const int i : par_defaut(colonnes_, choix_)) visibles.push_back(colonnes_[i].titre);
    enregistrer(visibles, titres());
}

void ListeColonnes::enregistrer(const std::vector<std::string>& visibles, const std::vector<std::string>& ordre) {
    const auto cles = [this](std::vector<std::string> noms) {
        for (std::string& nom : noms)
            if (const int i = nommee(colonnes_, nom); i >= 0) nom = cle(colonnes_, i);
        return noms;
    };
    save_column_prefs(login_courant(), choix_.list_id, {cles(visibles), cles(ordre)});
    apply_column_prefs();
    for (const auto& rappel : rappels_) rappel();
}

void ListeColonnes::selectionner(long ligne) {
    constexpr long ETAT = wxLIST_STATE_SELECTED | wxLIST_STATE_FOCUSED;
    SetItemState(ligne, ETAT, ETAT);
    EnsureVisible(ligne);
}

void ListeColonnes::prendre_clavier() {
    if (GetItemCount() == 0) return;
    SetFocus();
    if (selection() < 0) selectionner(0);
}

void ListeColonnes::deselectionner() {
    for (long ligne = selection(); ligne >= 0; ligne = selection(ligne)) SetItemState(ligne, 0, wxLIST_STATE_SELECTED);
}

void ListeColonnes::marquer_tri(int colonne, bool decroissant) {
    tri_ = colonne;
    decroissant_ = decroissant;
    remesurer();
    ecrire_entetes();
}

wxString ListeColonnes::entete(int affichee) const {
    const int colonne = visibles_[static_cast<std::size_t>(affichee)];
    const char* marque = colonne != tri_ ? "" : decroissant_ ? " ▼" : " ▲";
    return marge(affichee) + en_wx(tr_libelle(colonnes_[static_cast<std::size_t>(colonne)].titre) + marque);
}

/// What a heading reads in this width: it goes on below rather than be cut, which the toolkit would do in the middle of a letter.
wxString ListeColonnes::entete_dans(int affichee, int largeur) const {
    const wxFont police = ui::bold(9);
    const auto large = [&](const wxString& ligne) {
        int l = 0;
        GetTextExtent(ligne, &l, nullptr, nullptr, nullptr, &police);
        return l;
    };
    largeur -= MARGE_TITRE;
    const int aere = largeur - MARGE_TITRE;  // away from the next one too
    wxString titre = entete(affichee);
    if (large(titre) <= aere) return titre;
    titre.erase(0, marge(affichee).length());  // its distance from a number
    if (large(titre) <= aere) return titre;
    auto [haut, bas] = plier_titre(titre, large);
    for (wxString* ligne : {&haut, &bas}) {
        if (large(*ligne) <= largeur) continue;
        wxClientDC dc(const_cast<ListeColonnes*>(this));
        dc.SetFont(police);
        *ligne = wxControl::Ellipsize(*ligne, dc, wxELLIPSIZE_END, largeur);
    }
    if (bas.empty()) return haut;
    // The toolkit begins both lines at the same place: over numbers they end there.
    if (colonnes_[static_cast<std::size_t>(visibles_[static_cast<std::size_t>(affichee)])].alignement == Alignement::DROITE) {
        wxString& courte = large(haut) < large(bas) ? haut : bas;
        const int autre = std::max(large(haut), large(bas));
        while (large(wxS(" ") + courte) <= autre) courte.insert(0, 1, ' ');
    }
    return haut + wxS("\n") + bas;
}

void ListeColonnes::ecrire_entetes() {
    bool plies = false;
    for (int i = 0; i < std::ssize(visibles_); ++i) {
        const wxString titre = bande_.empty() && besoins_.empty() ? entete(i) : entete_dans(i, GetColumnWidth(i));
        plies = plies || titre.Contains(wxS("\n"));
        wxListItem montre;
        montre.SetMask(wxLIST_MASK_TEXT | wxLIST_MASK_FORMAT);
        GetColumn(i, montre);
        if (montre.GetText() == titre) continue;
        montre.SetText(titre);
        SetColumn(i, montre);
    }
    // Rows that leave a line to their headings may need a scroll bar, and then give the headings room again, for ever: what is
    // folded once in a width stays as high.
    if (plies) largeur_pliee_ = GetSize().x;
    titres_sur(largeur_pliee_ == GetSize().x ? 2 : 1);
}

/// What a heading has no room for.
wxString ListeColonnes::titre_coupe(int affichee) const {
    if (affichee < 0 || affichee >= std::ssize(visibles_)) return {};
    wxListItem montre;
    montre.SetMask(wxLIST_MASK_TEXT);
    return GetColumn(affichee, montre) && montre.GetText().Contains(wxS("...")) ? entete(affichee).Mid(marge(affichee).length())
                                                                                : wxString();
}

wxString ListeColonnes::cellule_coupee(long ligne, int affichee) const {
    const wxString texte = OnGetItemText(ligne, affichee).Trim();
    const wxFont police = ligne_en_gras(ligne) ? police_des_cellules().Bold() : police_des_cellules();
    return largeur_ecrite(affichee, texte, police) > GetColumnWidth(affichee) + 1 ? wxString(texte).Trim(false) : wxString();
}

void ListeColonnes::expliquer_la_cellule(const wxPoint& souris) {
    wxWindow* lignes = zone_des_lignes();
    int signes = 0;
    const long ligne = HitTest(souris, signes);
    const int affichee = colonne_sous(souris.x);
    const wxString bulle = ligne >= 0 && affichee >= 0 ? cellule_coupee(ligne, affichee) : wxString();
    if (lignes->GetToolTipText() == bulle) return;
    bulle.empty() ? lignes->UnsetToolTip() : lignes->SetToolTip(bulle);
}

void ListeColonnes::retraduire() {
    ui::ListCtrl::retraduire();
    ecrire_entetes();
}

void ListeColonnes::aligner_colonnes_sur_bande(const std::vector<wxWindow*>& ancres, wxWindow* fin, int marge) {
    if (bande_.empty()) fin->GetParent()->Bind(wxEVT_SIZE, &ListeColonnes::sur_taille_bande, this);
    bande_.assign(ancres.begin(), ancres.end());
    bande_.push_back(fin);
    marge_bande_ = FromDIP(marge);
    suivre_bande();
}

void ListeColonnes::sur_taille_bande(wxSizeEvent& e) {
    if (!std::exchange(bande_a_suivre_, true))
        CallAfter([this] {
            bande_a_suivre_ = false;
            suivre_bande();
        });
    e.Skip();
}

/// How far it stands from the side of its window where reading begins. The screen's server would have to be waited for.
static int distance(const wxWindow* fenetre) {
    int x = 0;
    for (; !fenetre->IsTopLevel(); fenetre = fenetre->GetParent()) x += fenetre->GetPosition().x;
    return x;
}

/// Does nothing while the band is not laid out yet.
void ListeColonnes::suivre_bande() {
    if (!IsShownOnScreen()) return;
    const int debut = distance(zone_des_lignes());
    std::vector<int> bords;
    for (const auto& ancre : bande_) {
        if (!ancre) return;
        bords.push_back(distance(ancre) - debut);
    }
    bords.back() += bande_.back()->GetSize().x + marge_bande_;
    const bool disposee = std::adjacent_find(bords.begin(), bords.end(), std::greater_equal<>()) == bords.end();
    if (!disposee || std::ssize(bords) != GetColumnCount() + 1) return;
    bords.front() = 0;
    for (int i = 0; i < GetColumnCount(); ++i) {
        const int largeur = std::max(FromDIP(LARGEUR_MIN_BANDE), bords[i + 1] - bords[i]);
        SetColumnWidth(i, largeur);
    }
    const wxFont avant = std::exchange(petite_, wxNullFont);
    const long fin = std::min<long>(GetItemCount(), GetTopItem() + GetCountPerPage());
    for (long ligne = GetTopItem(); ligne < fin && !petite_.IsOk(); ++ligne)
        for (int i = 0; i < GetColumnCount() && !petite_.IsOk(); ++i)
            if (!cellule_coupee(ligne, i).empty()) petite_ = GetFont().Scaled(PETIT);
    if (avant.IsOk() != petite_.IsOk()) Refresh();
    ecrire_entetes();
}

void ListeColonnes::mesurer() {
    petits_.clear();
    for (int i = 0; i < std::ssize(visibles_); ++i) {
        const int colonne = visibles_[static_cast<std::size_t>(i)];
        auto& b = besoins_.emplace_back(besoin(colonne, GetFont()));
        const auto large = [&](const wxString& ligne) { return largeur_entiere(i, en_utf8(ligne), GetFont()); };
        b.titre = large(entete(i));
        const auto [haut, bas] = plier_titre(entete(i), large);
        b.titre_reduit = std::min(std::max(large(haut), large(bas)), FromDIP(TITRE_LONG));
        b.voulue = FromDIP(colonnes_[static_cast<std::size_t>(colonne)].largeur);
    }
}

/// What the columns need in smaller letters.
std::vector<largeurs::Colonne> ListeColonnes::besoins_en_petit(float taille) {
    auto& petits = petits_[taille];
    if (petits.empty())
        for (const int colonne : visibles_) petits.push_back(besoin(colonne, GetFont().Scaled(taille)));
    std::vector<largeurs::Colonne> besoins = besoins_;
    for (std::size_t i = 0; i < besoins.size(); ++i) {
        besoins[i].valeur = petits[i].valeur;
        besoins[i].texte = petits[i].texte;
        besoins[i].code = petits[i].code;
    }
    return besoins;
}

void ListeColonnes::remesurer() {
    besoins_.clear();
    repartir_bientot();
}

void ListeColonnes::partager_largeur() {
    if (GetSize().y < FromDIP(HAUTEUR_MIN)) return;
    if (besoins_.empty()) mesurer();
    for (std::size_t i = 0; i < besoins_.size(); ++i) {
        const auto tiree = tirees_.find(colonnes_[static_cast<std::size_t>(visibles_[i])].titre);
        besoins_[i].fixe = tiree == tirees_.end() ? 0 : tiree->second;
    }
    const int place = largeur_utile();
    auto besoins = besoins_;
    double lettre = GetCharWidth();
    wxFont petite;
    const auto ecrire_en = [&](float taille) {
        petite = GetFont().Scaled(taille);
        besoins = besoins_en_petit(taille);
        lettre = taille * GetCharWidth();
    };
    for (const float taille : {PETIT, PLUS_PETIT})
        if (largeurs::a_l_aise(besoins, lettre) > place) ecrire_en(taille);
    if (petite.IsOk() && !largeurs::tient(besoins, place, lettre)) ecrire_en(PETIT);  // it scrolls all the same
    // Fonts of 9 and of 8.5 points are equal to the toolkit.
    const auto points = [](const wxFont& police) { return police.IsOk() ? police.GetFractionalPointSize() : 0; };
    if (points(petite) != points(petite_)) petite_ = petite, Refresh();
    double bord = 0;
    int avant = 0;
    for (int i = 0; const double largeur : largeurs::par_ecrans(besoins, place, lettre, PAS)) {
        constexpr double PRES = 1e-6;
        bord += largeur;
        const int ici = static_cast<int>(bord + PRES);
        SetColumnWidth(i++, ici - std::exchange(avant, ici));
    }
    ecrire_entetes();
}

void ListeColonnes::repartir_largeurs() {
    if (bande_.empty())
        partager_largeur();
    else
        suivre_bande();
}

void ListeColonnes::repartir_bientot() {
    if (std::exchange(a_repartir_, true)) return;
    CallAfter([this] {
        a_repartir_ = false;
        repartir_largeurs();
        placer_texte_vide();
    });
}

/// A text that begins where a number ends keeps away from it.
wxString ListeColonnes::marge(int affichee) const {
    const auto alignement = [this](int i) { return colonnes_[visibles_[i]].alignement; };
    const bool contre_un_nombre =
        affichee > 0 && alignement(affichee) == Alignement::GAUCHE && alignement(affichee - 1) == Alignement::DROITE;
    return contre_un_nombre ? wxString(wxS("\u2003")) : wxString();
}

/// A number ends where its heading does.
wxString ListeColonnes::marge_de_fin(int affichee) const {
    const bool nombre = colonnes_[visibles_[affichee]].alignement == Alignement::DROITE;
    return nombre && GetLayoutDirection() != wxLayout_RightToLeft ? wxString() : MARGE_CELLULE;
}

wxString ListeColonnes::OnGetItemText(long ligne, long affichee) const {
    return sans_echec(JOURNAL, wxString(), [&] {
        const int place = static_cast<int>(affichee), colonne = display_to_logical_col(place);
        if (colonne < 0) return wxString();
        return marge(place) + MARGE_CELLULE + ui::a_lire(col_text(ligne, colonne)) + marge_de_fin(place);
    });
}

wxItemAttr* ListeColonnes::OnGetItemAttr(long ligne) const {
    const wxColour couleur = sans_echec(JOURNAL, wxColour(), [&] { return couleur_ligne(ligne); });
    const wxColour fond = fond_ligne(ligne);
    const bool gras = ligne_en_gras(ligne);
    if (!couleur.IsOk() && !fond.IsOk() && !gras && !petite_.IsOk()) return nullptr;
    attribut_ = wxItemAttr(couleur, fond, gras ? police_des_cellules().Bold() : petite_);
    return &attribut_;
}

int ListeColonnes::largeur_utile() const {
    return zone_des_lignes()->GetClientSize().x;
}

int ListeColonnes::largeur_entiere(int affichee, const std::string& texte, const wxFont& police) const {
    return largeur_ecrite(affichee, marge(affichee) + MARGE_CELLULE + en_wx(texte) + marge_de_fin(affichee), police);
}

int ListeColonnes::largeur_du_code(const std::string& texte, const wxFont& police) const {
    int largeur = 0;
    GetTextExtent(en_wx(largeurs::code_en_tete(texte)), &largeur, nullptr, nullptr, nullptr, &police);
    return largeur;
}

/// The same for a text that has its margins.
int ListeColonnes::largeur_ecrite(int affichee, const wxString& texte, const wxFont& police) const {
    int largeur = 0;
    GetTextExtent(texte, &largeur, nullptr, nullptr, nullptr, &police);
    if (affichee == 0 && HasCheckBoxes())
        largeur += wxRendererNative::Get().GetCheckBoxSize(const_cast<ListeColonnes*>(this)).x + MARGE_OUTILS;
    return largeur + MARGE_OUTILS;
}

void ListeColonnes::set_texte_vide(const std::string& texte, std::string_view bouton, ui::Action action) {
    if (!vide_) {
        vide_ = new ui::StaticText(this, "", ui::font(11), C::TEXT2, wxALIGN_CENTRE_HORIZONTAL | wxST_NO_AUTORESIZE);
        vide_->Show(GetItemCount() == 0);
    }
    texte_vide_ = texte;
    action_vide_ = std::move(action);
    if (!bouton.empty() && !commencer_)
        commencer_ = new ui::Button(this, bouton, {.action = [this] { action_vide_(); }, .habit = ui::Habit::PRIMAIRE});
    if (commencer_) commencer_->Show(GetItemCount() == 0 && action_vide_);
    placer_texte_vide();
}

bool ListeColonnes::proposer() {
    if (!commencer_ || !commencer_->IsShown()) return false;
    commencer_->SetFocus();
    return true;
}

/// A third of the way down: the eye looks there first.
void ListeColonnes::placer_texte_vide() {
    if (!vide_ || !vide_->IsShown()) return;
    const wxWindow* lignes = zone_des_lignes();
    const wxRect zone = lignes == this ? GetClientRect() : lignes->GetRect();
    const int marge = FromDIP(ui::MARGE), largeur = zone.width - 2 * marge;
    if (largeur <= 0) return;  // still being laid out: a letter a line would make the list as tall as its text
    vide_->SetLabelText(texte_vide_);
    vide_->Wrap(largeur);
    vide_->SetSize(zone.x + marge, zone.y + zone.height / 3, largeur, vide_->GetBestSize().y);
    if (!commencer_) return;
    const wxSize bouton = commencer_->GetBestSize();
    commencer_->SetSize(zone.x + (zone.width - bouton.x) / 2, vide_->GetRect().GetBottom() + marge, bouton.x, bouton.y);
}

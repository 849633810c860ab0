/*
 * Shows one report: a bar of criteria made from its filters, then cards, chart, list and remark
 * filled from what was read. A change of criteria goes to charger(), which gathers a Demande, and
 * to lire(), which may fetch the first rows before the whole. montrer() then sets `reponse_` and
 * `lue_` together: the answer, and the criteria it answers. Printing and exporting reuse that
 * answer while it still fits and is complete, and read again otherwise. Opening a row leads to a
 * record or to the list of pieces behind its figures, after which the report is read anew.
 */
#include "ui/rapports/rapport_panel.h"

#include "base/dates.h"
#include "base/textes.h"
#include "modules/types_documents.h"
#include "services/abonnements/abonnements_reglages.h"
#include "services/droits/rbac.h"
#include "ui/documents/piece_dialog.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/apercu_tableau.h"
#include "ui/outils/cartes.h"
#include "ui/outils/export_tableur.h"
#include "ui/outils/graphique.h"
#include "ui/outils/patienter.h"
#include "ui/outils/print_columns_dialog.h"
#include "ui/outils/tb_list_ctrl.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/mois.h"

#include <wx/dateevt.h>
#include <algorithm>
#include <numeric>

using namespace rapports;

namespace {

constexpr const char* NOM = "ui.rapports.rapport_panel";
constexpr int HAUTEUR_CARTE = 94, HAUTEUR_LIGNE = 42, HAUTEUR_AVEC_CARTES = 430;
constexpr std::int64_t PREMIERE_PAGE = 100;
// Rows times columns: 50,000 rows of 10 columns are still kept twice, one row more is not.
constexpr std::size_t GRAND = 500'000;  // cells
constexpr int PATIENCE = 250;           // ms before a report says that it is being read

void avertir(wxWindow* parent, const char* message, const char* titre) {
    ui::messageBox(message, titre, wxOK | wxICON_INFORMATION, parent);
}

/// Sorting a list leaves each row its place among those that were read.
const Cible* cible_choisie(const TbListCtrl& liste, const Reponse& reponse) {
    const int i = liste.get_selected_row();
    // Null when no row is selected, and also for a row beyond the last target. The pointer leads
    // into `reponse` and is void as soon as that is replaced.
    return i >= 0 && i < std::ssize(reponse.cibles) ? &reponse.cibles[static_cast<std::size_t>(i)] : nullptr;
}

/// What is as it should be keeps the colour of texts.
wxColour couleur_d_etat(const std::string& etat) {
    // Cells hold the state in the language of the reading, so they are compared with translated
    // words; the bare French ones would match nothing in another language.
    if (etat == tr("Rupture")) return ui::C::DANGER_TEXT;
    if (etat == tr("Critique")) return ui::C::WARNING_TEXT;
    if (etat == tr("Surstocké")) return ui::C::INFO_TEXT;
    if (etat == tr("Brouillon") || etat == tr("Annulé")) return ui::C::TEXT2;
    return {};
}

}  // namespace

/// What was read, and its rows as the list takes them.
struct RapportLu {
    // Built inside the reading function, so that turning the rows into what the list takes is done
    // there, before the window gets the result.
    explicit RapportLu(Reponse lue) : reponse(std::move(lue)) {
        Tableau& t = reponse.tableau;
        std::vector<LigneTableau> lignes;
        if (t.lignes.size() * t.colonnes.size() > GRAND) {
            // The full rows move to `lignes` and leave the table empty, to be filled again with
            // short copies. Their number stays the same, so tests for an empty table and the index
            // of a row remain right.
            lignes = std::exchange(t.lignes, {});
            for (const auto& ligne : lignes)  // what names them
                t.lignes.emplace_back(std::vector(
                    ligne.valeurs.begin(), ligne.valeurs.begin() + std::min<std::ptrdiff_t>(2, std::ssize(ligne.valeurs))));
            abrege = true;
        } else {
            lignes = t.lignes;
        }
        contenu = TbListCtrl::Contenu(t, std::move(lignes));
    }

    Reponse reponse;
    bool abrege = false;  // the list alone has all of a table that would fill the memory twice
    TbListCtrl::Contenu contenu;
};

// Chooses the columns that take up the spare width of the list: the widest text column, or all of
// them when no text column is wide enough.
std::vector<int> colonnes_larges(const Tableau& t) {
    int nom = -1;
    for (int i = 0; i < std::ssize(t.colonnes); ++i) {
        const auto& c = t.colonnes[static_cast<std::size_t>(i)];
        // The first of equals wins, as only a strictly greater width replaces it: text columns of
        // 140, 200 and 200 give the second. One of exactly 130 doesn't count.
        if (c.donnee == Donnee::TEXTE && c.largeur > 130 &&
            (nom < 0 || c.largeur > t.colonnes[static_cast<std::size_t>(nom)].largeur))
            nom = i;
    }
    if (nom >= 0) return {nom};
    std::vector<int> toutes(t.colonnes.size());
    std::iota(toutes.begin(), toutes.end(), 0);
    return toutes;
}

// Draws a ranking when `premiers` is set, with the labels as they are, and otherwise a course of
// months, with short month names.
ui::Graphe tracer(const Tableau& t, const rapports::Graphique& g, const std::string& sous_titre) {
    // A column that isn't in the table gives the number of columns, which the loop over the series
    // takes as absent.
    const auto place = [&](std::string_view nom) {
        return static_cast<std::size_t>(std::ranges::find(t.colonnes, nom, &ColonneTableau::nom) - t.colonnes.begin());
    };
    std::vector<std::size_t> lignes(t.lignes.size());
    std::iota(lignes.begin(), lignes.end(), 0);
    if (g.premiers) {
        const auto premiere = place(g.series.front());
        const auto valeur = [&](std::size_t i) { return t.lignes[i].valeurs[premiere].reel(); };
        // The first series alone ranks the rows, and the stable sort keeps equals in the order of
        // the report. With `premiers` at 3, the values 5, 0, 9, 7, 2 leave 9, 7, 5.
        std::ranges::stable_sort(lignes, std::greater(), valeur);
        std::erase_if(lignes, [&](std::size_t i) { return valeur(i) <= 0; });
        if (std::ssize(lignes) > g.premiers) lignes.resize(static_cast<std::size_t>(g.premiers));
    } else {
        // Months are drawn from the last row of the table to its first.
        std::ranges::reverse(lignes);
    }
    ui::Graphe graphe{.titre = tr(g.titre), .sous_titre = sous_titre};
    for (const auto i : lignes) {
        const std::string libelle = t.lignes[i].valeurs[place(g.libelles)].texte();
        graphe.groupes.push_back(g.premiers ? libelle : libelle_mois_court(libelle));
    }
    for (const char* nom : g.series) {
        const auto colonne = place(nom);
        if (colonne == t.colonnes.size()) continue;  // he may not see it
        ui::Graphe::Serie serie{.nom = tr(t.colonnes[colonne].titre), .valeurs = {}};
        for (const auto i : lignes) serie.valeurs.push_back(t.lignes[i].valeurs[colonne].reel());
        graphe.series.push_back(std::move(serie));
    }
    return graphe;
}

RapportPanel::RapportPanel(wxWindow* parent, DatabaseWorker& db, const Rapport& rapport)
    : Panel(parent),
      db_(db),
      rapport_(rapport) {
    SetBackgroundColour(ui::C::BG);
    auto* barre = new PageToolBar(this);
    // The bar comes before the list: should a control call charger() while it is being filled,
    // `liste_` is still null and nothing is read.
    garnir_barre(*barre);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(barre, 0, wxEXPAND);
    pile->Add(new ui::Divider(this), 0, wxEXPAND);
    pile->Add(creer_bandeau(), 0, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, FromDIP(ui::ECART / 2));
    pile->Add(liste_ = new TbListCtrl(this), 1, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, FromDIP(ui::ECART));
    pile->Add(jauge_ = new wxGauge(this, wxID_ANY, 100, wxDefaultPosition, FromDIP(wxSize(190, 8))), 0,
              wxALIGN_CENTRE_HORIZONTAL | wxTOP, FromDIP(ui::ECART));
    jauge_->Hide();
    pile->Add(remarque_ = new ui::StaticText(this, "", ui::font(9), ui::C::TEXT2), 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
    remarque_->suivre_sa_largeur();
    SetSizer(pile);
    attente_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { patienter(); });
    liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { ouvrir(); });
    // The two readings don't wait for each other: the report is first read with the entries that
    // are always there.
    lire_entrees();
    charger();
}

// What is asked -----------------------------------------------------------------------------------------------------------

void RapportPanel::garnir_barre(PageToolBar& barre) {
    const auto relire = [this] { charger(); };
    for (const Filtre& filtre : rapport_.filtres) {
        Champ champ{.filtre = &filtre, .entrees = filtre.entrees};
        switch (filtre.genre) {
            // `continue` goes to the next filter, past the push_back below: period and scope live
            // in members of their own, not in `champs_`.
            case Filtre::PERIODE: ajouter_periode(barre, *filtre.nom); continue;
            case Filtre::PERIMETRE: {
                ui::Entrees libelles;
                // A failed reading counts as an empty list. The filter is then left out,
                // `perimetre_` stays null, and demande() leaves the scope at its default.
                for (auto& choix : sans_echec(NOM, std::vector<abonnements_reglages::Perimetre>(),
                                              [&] { return abonnements_reglages::perimetres(db_); })) {
                    libelles.push_back(choix.libelle);
                    // Kept in the order of the labels, since demande() finds the scope by the
                    // index of the selection.
                    perimetres_.emplace_back(choix.perimetre, choix.libelle);
                }
                if (perimetres_.empty()) continue;
                perimetre_ = barre.add_choice(libelles, relire, 190);
                perimetre_->SetToolTip(
                    "Abonnements : les factures nées d'un abonnement. Les autres ventes se voient à part, ou toutes ensemble.");
                continue;
            }
            case Filtre::RECHERCHE: champ.texte = barre.add_search(relire, filtre.libelle, filtre.largeur); break;
            case Filtre::CASE: champ.coche = barre.add_checkbox(filtre.libelle, false, relire); break;
            case Filtre::CHOIX:
                // "Toutes familles" says by itself what it is about.
                if (!filtre.entrees.front().valeur.empty()) barre.add_label(filtre.libelle);
                // Created empty, then filled by montrer_entrees(), which needs `champ.choix` to be
                // set. The filter must have at least one entry of its own, as the first is looked
                // at just above.
                champ.choix = barre.add_choice({}, relire, filtre.largeur);
                montrer_entrees(champ, {});
                break;
        }
        champs_.push_back(std::move(champ));
    }
    barre.add_stretch();
    barre.add_button("Aperçu PDF", [this] { imprimer(); }, ui::Habit::PRIMAIRE);
    if (peut_exporter()) barre.add_button("Exporter Excel", [this] { on_export(); });
    barre.done();
}

void RapportPanel::ajouter_periode(PageToolBar& barre, bool avec_choix) {
    const auto relire = [this] { charger(); };
    if (avec_choix)
        // The dates of a month or a year are whole, and come back to the user with "Période personnalisée".
        barre.add_choice(
                 {"Ce mois-ci", "Cette année", "Période personnalisée"}, [] {}, 170, 2)
            ->Bind(wxEVT_CHOICE, [this](wxCommandEvent& e) {
                const bool mois = e.GetSelection() == 0, a_soi = e.GetSelection() == 2;
                // In mid-May the month runs from 1 May to 31 May, the year from 1 January to 31
                // December.
                const Date jour = Date::aujourdhui(), debut{jour.annee, mois ? jour.mois : 1};
                if (!a_soi) {
                    du_->mettre(debut.texte());
                    au_->mettre((mois ? debut : Date{jour.annee, 12}).fin_de_mois().texte());
                }
                // The dates can be typed only with the third entry, which is the one selected at
                // the start. The choice was given an empty action, so the reading is asked for at
                // the end of this handler.
                for (ui::DatePicker* date : {du_, au_}) date->Enable(a_soi);
                charger();
            });
    const Periode periode = periode_par_defaut();
    barre.add_label("Du");
    du_ = barre.add_date_picker(relire);
    du_->mettre(periode.debut);
    barre.add_label("Au");
    au_ = barre.add_date_picker(relire);
    au_->mettre(periode.fin);
}

/// What the base holds comes beside the window, after the entries that are always there.
void RapportPanel::lire_entrees() {
    using Entrees = std::vector<std::vector<Entree>>;
    // One place for each field, null where the base has nothing to add. The functions are copied
    // so that the reading touches neither the fields nor their controls.
    std::vector<decltype(Filtre::lire)> lire;
    for (const Champ& champ : champs_) lire.push_back(champ.choix ? champ.filtre->lire : nullptr);
    lecture_entrees_.demander(
        db_,
        [lire = std::move(lire)](DatabaseWorker& db) {
            Entrees lues;
            for (const auto& entrees : lire)
                lues.push_back(entrees ? sans_echec(NOM, std::vector<Entree>(), [&] { return entrees(db); })
                                       : std::vector<Entree>());
            return lues;
        },
        [this](Entrees lues) {
            // Results find their field by index, which holds because `champs_` doesn't change once
            // the bar is filled. A list that could not be read comes back empty and leaves the
            // fixed entries alone.
            for (std::size_t i = 0; i < lues.size(); ++i)
                if (champs_[i].choix && champs_[i].filtre->lire) montrer_entrees(champs_[i], std::move(lues[i]));
        });
}

/// The base may have other families or depots by now; the choice stays where it still exists.
void RapportPanel::montrer_entrees(Champ& champ, std::vector<Entree> lues) {
    // The old value must be taken before `entrees` is replaced, because the index means nothing in
    // the new list. With B chosen among "all, A, B", a new list "all, B, C" selects index 1; if B
    // is gone, the selection falls back to 0.
    const int i = champ.choix->GetSelection();
    const std::string choisie = i > 0 ? champ.entrees[static_cast<std::size_t>(i)].valeur : "";
    champ.entrees = champ.filtre->entrees;
    std::ranges::move(lues, std::back_inserter(champ.entrees));
    ui::Entrees libelles;
    for (const Entree& entree : champ.entrees) libelles.push_back(entree.libelle);
    champ.choix->remplir(libelles);
    const auto ici = std::ranges::find(champ.entrees, choisie, &Entree::valeur);
    champ.choix->SetSelection(i > 0 && ici != champ.entrees.end() ? static_cast<int>(ici - champ.entrees.begin()) : 0);
}

Demande RapportPanel::demande() const {
    Demande d;
    // A report without a period filter has no date controls and leaves the period empty. An empty
    // end is not swapped below: it would change places with the start and turn "from" into
    // "until".
    if (du_) d.periode = {du_->valeur(), au_->valeur()};
    // Typed in either order.
    if (!d.periode.fin.empty() && d.periode.fin < d.periode.debut) std::swap(d.periode.debut, d.periode.fin);
    if (perimetre_)
        if (const int i = perimetre_->GetSelection(); i >= 0) d.perimetre = perimetres_[static_cast<std::size_t>(i)].first;
    for (const Champ& champ : champs_) {
        if (champ.texte) d.recherche = rogner(champ.texte->valeur());
        // A box that isn't ticked leaves no key at all, rather than a "0".
        if (champ.coche && champ.coche->GetValue()) d.choix[champ.filtre->nom] = "1";
        if (champ.choix && champ.choix->GetSelection() >= 0)
            d.choix[champ.filtre->nom] = champ.entrees[static_cast<std::size_t>(champ.choix->GetSelection())].valeur;
    }
    return d;
}

std::string RapportPanel::periode_en_clair() const {
    const auto periode = demande().periode;
    const std::string debut = fmt_date(periode.debut), fin = fmt_date(periode.fin);
    return !debut.empty() && !fin.empty() ? tr("Du {debut} au {fin}", {{"debut", debut}, {"fin", fin}})
           : !debut.empty()               ? tr("Du {debut}", {{"debut", debut}})
           : !fin.empty()                 ? tr("Au {fin}", {{"fin", fin}})
                                          : "";
}

// Puts the criteria into words for paper and spreadsheets, in the language in force at the time of
// the call; imprimer() relies on that when it calls this a second time.
std::string RapportPanel::filtres() const {
    std::vector<std::string> parties;
    if (auto periode = periode_en_clair(); !periode.empty()) parties.push_back(std::move(periode));
    for (const Champ& champ : champs_) {
        if (champ.choix && champ.choix->GetSelection() >= 0)
            if (const Entree& choisie = champ.entrees[static_cast<std::size_t>(champ.choix->GetSelection())];
                !choisie.valeur.empty())
                parties.push_back(tr_valeur(tr(champ.filtre->libelle), tr(choisie.libelle)));
        if (champ.texte)
            if (const std::string texte(rogner(champ.texte->valeur())); !texte.empty())
                parties.push_back(tr("Recherche : {texte}", {{"texte", texte}}));
    }
    if (perimetre_ && demande().perimetre != PerimetreVentes::TOUT) parties.push_back(tr(perimetre_->valeur()));
    return joindre(parties, " | ");
}

// What comes ----------------------------------------------------------------------------------------------------------------

wxWindow* RapportPanel::creer_bandeau() {
    auto* bandeau = new ui::Panel(this);
    bandeau->SetBackgroundColour(ui::C::BG);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    grille_ = new wxGridSizer(1, 0, 0);
    // One card for each colour of `puces`. The figures are matched to them by index later, and a
    // dash stands until then.
    for (const auto& puce : rapport_.puces)
        grille_->Add(cartes_.emplace_back(new ui::KpiCard(bandeau, {.valeur = "—", .puce = vn_theme::colour(puce)})), 1,
                     wxEXPAND);
    rangee->Add(grille_, 1, wxEXPAND);
    if (rapport_.graphique) rangee->Add(graphique_ = new ui::Graphique(bandeau), 1, wxEXPAND);
    bandeau->SetSizer(rangee);
    // No height is known yet, so the roomy layout is taken; the first size event corrects it.
    disposer_bandeau(true, true);
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        // Without Skip the sizer of the panel would not follow the window.
        e.Skip();
        const int hauteur = e.GetSize().y;
        // Before scaling, cards appear from a height of 430 and the chart from 430 + 94 = 524. The
        // layout waits until this size event is over, since the minimum sizes have just changed.
        if (disposer_bandeau(hauteur >= FromDIP(HAUTEUR_AVEC_CARTES), hauteur >= FromDIP(HAUTEUR_AVEC_CARTES + HAUTEUR_CARTE)))
            CallAfter([this] { Layout(); });
    });
    return bandeau;
}

/// A low screen belongs to the rows: the chart leaves it first, then figures are a line of text. True when that changed.
bool RapportPanel::disposer_bandeau(bool avec_cartes, bool avec_graphique) {
    avec_graphique = avec_graphique && graphique_;
    // Beside the chart the cards stand in two rows, the odd one in the first: 5 cards give (5 + 1)
    // / 2 = 3 columns. Without it they share a single row.
    const int n = static_cast<int>(cartes_.size()), colonnes = avec_graphique ? (n + 1) / 2 : n;
    const wxSize carte = FromDIP(avec_cartes ? wxSize(avec_graphique ? 190 : 120, HAUTEUR_CARTE) : wxSize(60, HAUTEUR_LIGNE));
    // The three layouts have different card sizes (190 × 94, 120 × 94, 60 × 42), so the first card
    // tells which one is in place. Most size events end here, with no new layout.
    if (cartes_.empty() || cartes_.front()->GetMinSize() == carte) return false;
    for (ui::KpiCard* c : cartes_) c->SetMinSize(carte);
    grille_->SetCols(colonnes);
    if (!graphique_) return true;
    graphique_->Show(avec_graphique);
    // With proportion 0 the cards keep their minimum width and the chart takes the rest; without
    // the chart they spread over the whole row.
    graphique_->GetContainingSizer()->GetItem(grille_)->SetProportion(avec_graphique ? 0 : 1);
    return true;
}

void RapportPanel::recharger() {
    lire_entrees();
    charger();
}

void RapportPanel::charger() {
    if (!liste_) return;  // still being built
    const Demande d = demande();
    if (!lue_) liste_->set_texte_vide(tr("Chargement du rapport…"));
    // The first rows are fetched alone only when the criteria differ from those on screen. Reading
    // the same ones again goes straight for the whole, so that a full list isn't cut to its first
    // rows meanwhile.
    lire(d, rapport_.premiere_page && lue_ != d);
    // A refresh under the same criteria starts no timer: the old rows still answer the question
    // and stay until the new ones replace them.
    if (lecture_.en_cours() && lue_ != d && !attente_.IsRunning()) attente_.StartOnce(PATIENCE);
}

/// Figures of other criteria don't stand under those of now for longer than one notices.
void RapportPanel::patienter() {
    // The first tick comes once, after 250 ms: it clears what is out of date and shows the gauge.
    // From then on the timer repeats every 80 ms and merely moves the gauge, until
    // cesser_d_attendre() stops it.
    if (!jauge_->IsShown()) {
        if (lue_) vider(tr("Chargement du rapport…"));
        jauge_->Show();
        Layout();
        attente_.Start(80);
    }
    jauge_->Pulse();
}

// Runs on success and on failure, whether or not the timer was started. Both callers end in
// remarquer(), directly or through vider(), and that lays out the space the gauge gives back.
void RapportPanel::cesser_d_attendre() {
    attente_.Stop();
    jauge_->Hide();
}

/// What may be long opens on the rows that one sees first; all of it follows, with its totals.
void RapportPanel::lire(const Demande& d, bool premiere_page) {
    Demande premiere = d;
    if (premiere_page) premiere.premieres = PREMIERE_PAGE;
    // The reading function holds a copy of the request and a reference to the report, nothing of
    // the panel; the report must therefore outlive the reading.
    lecture_.demander(
        db_, [&rapport = rapport_, premiere](DatabaseWorker& db) { return RapportLu(rapport.lire(db, premiere)); },
        [this, d, premiere_page](RapportLu lu) {
            if (!premiere_page) return montrer(std::move(lu), d);
            // It is not whole: `reponse_`, which is printed and exported, waits.
            if (const auto& colonnes = lu.reponse.tableau.colonnes; !colonnes.empty()) {
                // Emptying `lue_` also protects the first rows: if patienter() ticks for the first
                // time after this, it shows the gauge without wiping them.
                if (lue_) vider("");
                // These rows have no targets yet, as `reponse_` is empty, so activating one does
                // nothing until the whole has come.
                liste_->montrer(colonnes, std::move(lu.contenu), {.list_id = rapport_.id, .titre = rapport_.onglet});
            }
            // Same criteria without the limit; this second answer ends in montrer().
            lire(d, false);
        },
        [this, d](const std::string& message) {
            cesser_d_attendre();
            // Rows that answer the same criteria survive a failed refresh, with the error below
            // them. The message must come after vider(), which clears the remark.
            if (lue_ != d) vider("");
            remarquer(message, ui::C::DANGER_TEXT);
        });
}

void RapportPanel::montrer(RapportLu lu, const Demande& d) {
    cesser_d_attendre();
    // An answer without columns is no empty table: the report needs dates before it can say
    // anything.
    if (lu.reponse.tableau.colonnes.empty()) return vider(tr("Indiquez les dates de la période."));
    reponse_ = std::move(lu.reponse);
    abrege_ = lu.abrege;
    // Set together with `reponse_`: table() trusts the answer only while `lue_` equals the
    // criteria of the moment.
    lue_ = d;
    const Tableau& t = reponse_.tableau;
    // Cards, figures and colours go by the same index; the loop stops at the shorter of the first
    // two, so a missing figure leaves its card as it was.
    for (std::size_t i = 0; i < cartes_.size() && i < t.figures.size(); ++i)
        cartes_[i]->mettre({.libelle = t.figures[i].libelle,
                            .valeur = affichage::figure(t.figures[i]),
                            .puce = vn_theme::colour(rapport_.puces[i])});
    liste_->montrer(t.colonnes, std::move(lu.contenu), {.list_id = rapport_.id, .titre = rapport_.onglet});
    liste_->set_stretch_columns(colonnes_larges(t));
    liste_->set_texte_vide(tr("Rien à montrer avec ces critères."));
    // The column is looked up by name and may be absent from this answer, in which case nothing is
    // coloured.
    const auto etat = std::ranges::find(t.colonnes, rapport_.etat, &ColonneTableau::nom);
    if (*rapport_.etat && etat != t.colonnes.end())
        liste_->color_column(static_cast<int>(etat - t.colonnes.begin()), couleur_d_etat);
    if (graphique_) graphique_->mettre(tracer(t, *rapport_.graphique, periode_en_clair()));
    remarquer(t.remarque, ui::C::TEXT2);
}

/// Nothing answers the criteria of now: neither figure nor row stays, and the list says why.
void RapportPanel::vider(const std::string& texte) {
    // The labels come from the old answer, so this loop has to run before `reponse_` is reset.
    for (std::size_t i = 0; i < cartes_.size() && i < reponse_.tableau.figures.size(); ++i)
        cartes_[i]->mettre(
            {.libelle = reponse_.tableau.figures[i].libelle, .valeur = "—", .puce = vn_theme::colour(rapport_.puces[i])});
    reponse_ = {};
    // From here on no criteria equal those read, and printing or exporting reads for itself.
    lue_.reset();
    liste_->DeleteAllItems();
    liste_->set_texte_vide(texte);
    if (graphique_) graphique_->mettre({});
    remarquer("", ui::C::TEXT2);
}

void RapportPanel::remarquer(const std::string& texte, const wxColour& couleur) {
    remarque_->SetForegroundColour(couleur);
    remarque_->SetLabelText(texte);
    // An empty remark is hidden so that it takes no room under the list, hence the layout each
    // time.
    remarque_->Show(!texte.empty());
    Layout();
}

// What is done with it ---------------------------------------------------------------------------------------------------------

ListeColonnes* RapportPanel::get_customizable_list() {
    return liste_;
}

// Gives a copy with the chosen columns and the criteria in words, or nothing when the user cancels
// or keeps no column. The table passed in is not changed.
std::optional<Tableau> RapportPanel::choisir_colonnes(const Tableau& tableau, const char* titre, const char* bouton) {
    PrintColumnsDialog choix(this, tableau.colonnes, titre, bouton);
    if (choix.ShowModal() != wxID_OK) return {};
    const auto colonnes = choix.get_selected_indices();
    if (colonnes.empty()) {
        avertir(this, "Aucune colonne sélectionnée.", "Export");
        return {};
    }
    Tableau garde = tableau.garder(colonnes);
    garde.filtres = filtres();
    return garde;
}

/// Titles, states and remarks are written as the report is read.
static bool autre_langue_du_papier() {
    return langues::langue() != langues::langue_impression();
}
static Tableau lire_pour_le_papier(const std::function<Reponse()>& lire) {
    // The language of paper holds as long as this object lives, so the reading has to be finished
    // before the function returns.
    const langues::PourImpression langue;
    return lire().tableau;
}

/// The whole table that answers what is asked now: that of the screen, unless it answers something else or paper and spreadsheets
/// want `une_autre`. Nothing when there is none, or when the user gave up.
std::optional<Tableau> RapportPanel::table(const Demande& d, bool une_autre, const char* titre) {
    Tableau tableau = reponse_.tableau;
    // Compares with demande() and not with `d`, whose mark for paper or spreadsheet would make it
    // differ from `lue_` every time. A table known to be empty under the same criteria is not read
    // again, even if another version is wanted. A list that was abridged is, because `reponse_`
    // then holds just the first two values of each row.
    if ((lue_ != demande() || ((une_autre || abrege_) && !tableau.lignes.empty())) &&
        !ui::patienter(this, titre, db_, [&](DatabaseWorker& autre, const ui::Avancement&) {
            tableau = d.papier ? lire_pour_le_papier([&] { return rapport_.lire(autre, d); }) : rapport_.lire(autre, d).tableau;
        }))
        return {};
    if (!tableau.lignes.empty()) return tableau;
    d.papier ? avertir(this, "Aucune donnée à imprimer.", "Rapport vide") : avertir(this, "Aucune donnée à exporter.", "Export");
    return {};
}

void RapportPanel::imprimer() {
    Demande papier = demande();
    papier.papier = true;
    // The screen may show the first rows alone; what is signed has them all.
    const auto lu = table(papier, rapport_.autre_papier || rapport_.premiere_page || autre_langue_du_papier(), "Impression");
    if (!lu) return;
    if (auto tableau = choisir_colonnes(*lu, "Impression — Colonnes à imprimer", "Générer le PDF")) {
        {
            const langues::PourImpression langue;
            // choisir_colonnes() wrote the criteria in the language of the screen; they are
            // written again here while that of paper is in force.
            tableau->filtres = filtres();
        }
        try {
            apercu_tableau(this, db_, *tableau);
        } catch (const std::exception& e) {
            ui::messageBox(e.what(), "Erreur PDF", wxOK | wxICON_ERROR, this);
        }
    }
}

void RapportPanel::on_export() {
    Demande d = demande();
    // Lets the report answer differently for a spreadsheet; the reading happens only if table()
    // finds that the screen won't do.
    d.tableur = true;
    const auto lu = table(d, rapport_.autre_tableur || rapport_.premiere_page, "Export Excel");
    if (!lu) return;
    if (const auto tableau = choisir_colonnes(*lu, "Export Excel — Colonnes à exporter", "Générer Excel"))
        exporter_tableur(this, rapport_.id, *tableau);
}

void RapportPanel::ouvrir() {
    const Cible* cible = cible_choisie(*liste_, reponse_);
    if (!cible) return;
    // A target with a screen opens that record. One without a screen stands for a figure, whose
    // pieces are listed if the report can give them and the user may list them.
    if (!cible->ecran.empty()) {
        // Reads again only if something was opened, as the record may have been changed there.
        if (ouvrir_cible(this, db_, *cible)) charger();
        return;
    }
    if (!rapport_.pieces || !rbac().can(rapport_.droit_pieces, "LIST")) return;
    const int i = liste_->get_selected_row();
    const auto& valeurs = reponse_.tableau.lignes[static_cast<std::size_t>(i)].valeurs;
    // What names the row: its code and its name, or its month.
    std::string nom = affichage::valeur(valeurs.front(), reponse_.tableau.colonnes.front().donnee);
    // A row with code "A12" and name "Vis" gives "A12 — Vis"; a row of a month whose second column
    // is a number gives the month alone. These two values are the ones an abridged table keeps.
    if (valeurs.size() > 1 && reponse_.tableau.colonnes[1].donnee == Donnee::TEXTE) nom += " — " + valeurs[1].texte();
    // Criteria and key are copied: the dialog calls this function again whenever it reloads or
    // prints in another language, and must not depend on `reponse_` or `lue_`.
    PiecesDialog(this, db_, nom, [&rapport = rapport_, d = *lue_, cle = cible->cle](DatabaseWorker& db) {
        return rapport.pieces(db, d, cle);
    }).ShowModal();
    charger();
}

// Commercial documents open by the text of their key, other records through the function
// registered for their screen. False means that no such function exists and nothing was opened.
bool ouvrir_cible(wxWindow* parent, DatabaseWorker& db, const Cible& cible) {
    if (types_documents::est_commercial(cible.ecran))
        ouvrir_piece(parent, db, cible.ecran, cible.cle.texte());
    else if (const OuvrirFiche* fiche = ecrans::fiche(cible.ecran))
        (*fiche)(parent, db, cible.cle, {});
    else
        return false;
    return true;
}

// The pieces behind a figure --------------------------------------------------------------------------------------------------

PiecesDialog::PiecesDialog(wxWindow* parent, DatabaseWorker& db, const std::string& titre,
                           std::function<Reponse(DatabaseWorker&)> lire)
    : ui::Dialog(parent, titre),
      db_(db),
      lire_(std::move(lire)) {
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(liste_ = new TbListCtrl(this), 1, wxEXPAND | wxALL, FromDIP(ui::MARGE));
    remarque_ = new ui::StaticText(this, "", ui::font(9), ui::C::TEXT2);
    remarque_->suivre_sa_largeur();
    pile->Add(remarque_, 0, wxEXPAND | wxLEFT | wxRIGHT | wxBOTTOM, FromDIP(ui::MARGE));
    auto* boutons = new wxBoxSizer(wxHORIZONTAL);
    boutons->Add(new ui::Button(this, "Imprimer", [this] { imprimer(); }), 0, wxRIGHT, FromDIP(ui::ECART));
    if (peut_exporter())
        boutons->Add(new ui::Button(this, "Exporter Excel", [this] {
            // An empty list exports nothing, and says nothing either.
            if (!reponse_.tableau.lignes.empty()) exporter_tableur(this, "pieces", reponse_.tableau);
        }));
    boutons->AddStretchSpacer();
    boutons->Add(new ui::Button(this, "Fermer", {.id = wxID_CANCEL}));
    pile->Add(boutons, 0, wxEXPAND | wxLEFT | wxRIGHT | wxBOTTOM, FromDIP(ui::MARGE));
    SetSizer(pile);
    SetSize(FromDIP(wxSize(900, 520)));
    // A piece may have been changed or deleted in its own window, so the list is read again after
    // it was opened.
    liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) {
        if (const Cible* cible = cible_choisie(*liste_, reponse_))
            if (ouvrir_cible(this, db_, *cible)) recharger();
    });
    recharger();
}

void PiecesDialog::imprimer() {
    if (reponse_.tableau.lignes.empty()) return;
    // When paper speaks the language of the screen, the table already read is printed as it is.
    if (!autre_langue_du_papier()) return apercu_tableau(this, db_, reponse_.tableau);
    apercu_tableau(this, db_, [this](DatabaseWorker& autre, Tableau& tableau) {
        tableau = lire_pour_le_papier([&] { return lire_(autre); });
        // The subtitle is not part of what is read: recharger() took it from the title of the
        // window, and a fresh table would be printed without it.
        tableau.sous_titre = reponse_.tableau.sous_titre;
        return true;
    });
}

void PiecesDialog::recharger() {
    liste_->set_texte_vide(tr("Lecture…"));
    // The function is copied into the reading, which then needs nothing of the dialog.
    lecture_.demander(
        db_, [lire = lire_](DatabaseWorker& db) { return RapportLu(lire(db)); },
        [this](RapportLu lu) {
            reponse_ = std::move(lu.reponse);
            reponse_.tableau.sous_titre = en_utf8(GetTitle());  // on paper
            // Replaces "Lecture…" only once an answer has come, so that an empty list is not taken
            // for the result while the reading goes on.
            liste_->set_texte_vide(tr("Aucune pièce."));
            liste_->montrer(reponse_.tableau.colonnes, std::move(lu.contenu), {.list_id = "pieces_rapport", .titre = "Pièces"});
            remarque_->SetLabelText(reponse_.tableau.remarque);
            Layout();
        },
        [this](const std::string& message) { remarque_->SetLabelText(message); });
}

// The stock journal: what came in and what went out over a period, with what it was worth.

#include "base/dates.h"
#include "base/nombres.h"
#include "base/tableau.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "modules/stock_model.h"
#include "services/droits/couts.h"
#include "services/rapports/rapports.h"
#include "services/stock/flux_stock.h"
#include "services/stock/mouvements_service.h"
#include "ui/articles/champ_article.h"
#include "ui/documents/montants_affiches.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/cartes.h"
#include "ui/outils/graphique.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/mois.h"

#include <wx/dateevt.h>

using namespace mouvements_service;
using grand_livre_stock::Flux;

namespace {

constexpr const char* NOM = "ui.stock.journal_stock_panel";

/// An entry leaves the cells of exits empty, and the other way round.
template <int SIGNE>
constexpr Cellule QUANTITE = {
    [](const Row& m, std::string_view) -> std::string { return signe(m) == SIGNE ? affichage::quantite(quantite_stock(m)) : ""; },
    Alignement::DROITE};
template <int SIGNE>
constexpr Cellule VALEUR = {
    [](const Row& m, std::string_view) -> std::string { return signe(m) == SIGNE ? affichage::montant(valeur(m)) : ""; },
    Alignement::DROITE};
const Cellule ARTICLE = {[](const Row& m, std::string_view colonne) -> std::string {
    const std::string code = m.texte("article_code"), nom = m.texte(colonne);
    return nom.empty() || nom == code ? code : code + " — " + nom;
}};
const Cellule TYPE = {[](const Row& m, std::string_view colonne) { return stock_model::libelle_mouvement(m.texte(colonne)); }};
const Cellule DEPOT = {[](const Row& m, std::string_view) {
    return cellule::texte.texte(m, signe(m) > 0 ? "depot_destination_libelle" : "depot_source_libelle");
}};

/// A column of the view, not of the table: what stands in its place is made of several, and no order goes by it.
constexpr std::string_view CALCULEE = "depot_source_libelle";

const ListeDef LISTE = {
    .modele = MOUVEMENTS_STOCK,
    .titre = "Journal de stock",
    .colonnes = {{"Date", "date_mouvement", 100, cellule::date},
                 {"N° mouvement", "numero", 150},
                 {"Article", "article_designation", 220, ARTICLE},
                 {"Type", "type_mouvement", 115, TYPE},
                 {"Dépôt", "depot_source_code", 110, DEPOT},
                 {"Entrée", CALCULEE, 80, QUANTITE<1>},
                 {"Sortie", CALCULEE, 80, QUANTITE<-1>},
                 {"Valeur entrée", "valeur_totale_ht", 110, VALEUR<1>},
                 {"Valeur sortie", "valeur_totale_ht", 110, VALEUR<-1>},
                 {"Pièce¦document", "document_numero", 130},
                 {"Motif", "motif", 200}},
    .indice = "N°, article, document, lot, motif…",
    .help_id = "journal-stock",
    .titre_impression = a_traduire("JOURNAL DE STOCK"),
    .fichier = "journal_stock",
    .list_id = "journal_stock",
    .perimetre = flux_stock::journal(),
};

class JournalStockPanel : public BaseCrudPanel {
public:
    JournalStockPanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE) { construire(); }

private:
    void garnir_filtres(PageToolBar& barre) override {
        const auto chercher = [this] { rechercher(); };
        article_ = new ChampArticle(&barre, db_, "Tous les articles", chercher);
        barre.add_field(article_, 180, [this] { article_->mettre(""); });
        familles_ = sans_echec(NOM, familles_, [&] {
            return modeles::choix_parmi(db_, FAMILLES_ARTICLES, articles_model::familles_hors_abonnement());
        });
        ui::Entrees familles = {"Toutes familles"};
        for (const auto& f : familles_) familles.push_back(f.libelle);
        famille_ = barre.add_choice(familles, chercher, 150);
        du_ = ajouter_date(barre, "Du", rapports::periode_par_defaut().debut);
        au_ = ajouter_date(barre, "Au", aujourdhui());
    }
    ui::DatePicker* ajouter_date(PageToolBar& barre, const char* libelle, const std::string& initiale) {
        barre.add_label(libelle);
        auto* date = new ui::DatePicker(&barre, true);
        const auto revenir = [date, initiale] { date->mettre(initiale); };
        revenir();
        barre.add_field(date, -1, revenir);
        date->Bind(wxEVT_DATE_CHANGED, [this](wxDateEvent&) { rechercher(); });
        return date;
    }

    void filtrer(modeles::Recherche& recherche) override {
        const auto filtre =
            stock_model::recherche(stock_model::FiltreMouvements{.article_code = article_->code(),
                                                                 .date_debut = du_->valeur(),
                                                                 .date_fin = au_->valeur(),
                                                                 .depots_permis = flux_stock::depots_permis(db_)});
        recherche.criteres.mettre(filtre.criteres);
        if (!filtre.condition.empty()) recherche.et(filtre.condition, filtre.valeurs);
        // The article alone counts when both are given.
        if (const int i = famille_->GetSelection(); i > 0 && article_->code().empty())
            recherche.et("article_code IN (SELECT code FROM articles WHERE famille_code = ?)",
                         {familles_[static_cast<std::size_t>(i - 1)].valeur});
        if (recherche.tri.empty()) recherche.tri = "date_mouvement";
    }
    std::string filters_summary() const override {
        std::vector<std::string> parties;
        if (auto texte = BaseCrudPanel::filters_summary(); !texte.empty()) parties.push_back(std::move(texte));
        parties.push_back(!article_->code().empty()      ? tr("Article : {nom}", {{"nom", article_->texte()}})
                          : famille_->GetSelection() > 0 ? tr("Famille : {nom}", {{"nom", famille_->valeur()}})
                                                         : tr("Tous les articles"));
        if (auto p = periode(); !p.empty()) parties.push_back(std::move(p));
        return joindre(parties, " | ");
    }
    std::string periode() const {
        const std::string debut = fmt_date(du_->valeur()), fin = fmt_date(au_->valeur());
        return !debut.empty() && !fin.empty() ? tr("du {debut} au {fin}", {{"debut", debut}, {"fin", fin}})
               : !debut.empty()               ? tr("à partir du {debut}", {{"debut", debut}})
               : !fin.empty()                 ? tr("jusqu'au {fin}", {{"fin", fin}})
                                              : "";
    }
    std::string libelle_total(std::int64_t total) override {
        return tr(total > 1 ? "{n} mouvements" : "{n} mouvement", {{"n", affichage::entier(total)}});
    }

    // What it comes to -----------------------------------------------------------------------------------------------------

    wxWindow* creer_bandeau() override {
        auto* bandeau = new ui::Panel(this);
        auto* cartes = new wxGridSizer(2, 0, 0);
        for (auto*& carte : cartes_) {
            carte = new ui::KpiCard(bandeau, {});
            carte->SetMinSize(FromDIP(wxSize(205, 92)));
            cartes->Add(carte, 0, wxEXPAND);
        }
        graphique_ = new ui::Graphique(bandeau);
        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        rangee->Add(cartes, 2);
        rangee->Add(graphique_, 3, wxEXPAND);
        bandeau->SetSizer(rangee);
        reserver_aux_grands_ecrans(bandeau);
        return bandeau;
    }
    wxWindow* creer_pied() override {
        auto* pied = new ui::Panel(this);
        pied->SetBackgroundColour(ui::C::SURFACE);
        totaux_ = new ui::StaticText(pied, "", ui::bold(10));
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(totaux_, 0, wxEXPAND | wxLEFT | wxTOP, FromDIP(ui::MARGE / 2));
        pied->SetSizer(pile);
        return pied;
    }
    static std::string valeur_lisible(double valeur) { return peut_voir_couts() ? affichage::montant(valeur) : "—"; }
    static std::vector<FigureTableau> figures(const Flux& f) {
        return {{tr("Quantités entrées"), f.entree, Donnee::QUANTITE},
                {tr("Quantités sorties"), f.sortie, Donnee::QUANTITE},
                {tr("Valeur entrée"), cout_lisible(f.valeur_entree), Donnee::MONTANT},
                {tr("Valeur sortie"), cout_lisible(f.valeur_sortie), Donnee::MONTANT}};
    }
    void montrer_figures() override {
        figures_.demander(
            db_, [recherche = recherche()](DatabaseWorker& db) { return flux_stock::par_mois(db, recherche); },
            [this](const auto& mois) { montrer_mois(mois); });
    }
    void montrer_mois(const std::vector<flux_stock::Mois>& mois) {
        Flux total;
        ui::Graphe barres = {.titre = tr("Entrées et sorties par mois"),
                             .sous_titre = periode(),
                             .groupes = {},
                             .series = {{tr("Entrées"), {}, ui::C::SUCCESS}, {tr("Sorties"), {}, ui::C::DANGER}}};
        for (const auto& m : mois) {
            total += m.flux;
            barres.groupes.push_back(libelle_mois_court(m.mois));
            barres.series[0].valeurs.push_back(m.flux.entree);
            barres.series[1].valeurs.push_back(m.flux.sortie);
        }
        graphique_->mettre(std::move(barres));
        const wxColour puces[] = {ui::C::SUCCESS, ui::C::DANGER, ui::C::ACCENT, ui::C::WARNING};
        const auto valeurs = figures(total);
        for (std::size_t i = 0; i < std::size(cartes_); ++i)
            cartes_[i]->mettre({.libelle = valeurs[i].libelle, .valeur = affichage::figure(valeurs[i]), .puce = puces[i]});
        totaux_->SetLabelText(tr("Entrées : {entree}  /  {valeur_entree}      Sorties : {sortie}  /  {valeur_sortie}",
                                 {{"entree", affichage::quantite(total.entree)},
                                  {"valeur_entree", valeur_lisible(total.valeur_entree)},
                                  {"sortie", affichage::quantite(total.sortie)},
                                  {"valeur_sortie", valeur_lisible(total.valeur_sortie)}}));
    }
    void completer_impression(Tableau& tableau, const std::vector<Row>& lignes, const std::vector<int>& colonnes) override {
        Flux total;
        for (const Row& m : lignes)
            if (signe(m) > 0)
                total += {.entree = quantite_stock(m), .valeur_entree = valeur(m)};
            else
                total += {.sortie = quantite_stock(m), .valeur_sortie = valeur(m)};
        tableau.figures = figures(total);
        const std::map<std::string_view, std::string> sommes = {{"Article", tr("── TOTAUX ──")},
                                                                {"Entrée", affichage::quantite(total.entree)},
                                                                {"Sortie", affichage::quantite(total.sortie)},
                                                                {"Valeur entrée", affichage::montant(total.valeur_entree)},
                                                                {"Valeur sortie", affichage::montant(total.valeur_sortie)}};
        for (const int i : colonnes) {
            const auto somme = sommes.find(LISTE.colonnes[static_cast<std::size_t>(i)].titre);
            tableau.totaux.push_back(somme == sommes.end() ? "" : somme->second);
        }
    }

    std::vector<modeles::Choix> familles_;
    ChampArticle* article_ = nullptr;
    ui::Choice* famille_ = nullptr;
    ui::DatePicker *du_ = nullptr, *au_ = nullptr;
    ui::KpiCard* cartes_[4] = {};
    ui::Graphique* graphique_ = nullptr;
    ui::StaticText* totaux_ = nullptr;
};

}  // namespace

static const ecrans::Ecran ECRAN("journal_stock", fabrique<JournalStockPanel>);

// Lots and their expiry, what is to be sold or taken away first at the top.

#include "base/nombres.h"
#include "base/tableau.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "modules/stock_model.h"
#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "services/stock/lots_service.h"
#include "ui/documents/montants_affiches.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/cartes.h"
#include "ui/stock/fiche_lot.h"
#include "ui/stock/lots_affiches.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace {

constexpr const char* NOM = "ui.stock.lots_panel";
constexpr std::int64_t DESTOCKES_MAX = 500;  // at once

/// In the order in which the filter offers them.
constexpr std::pair<const char*, const char*> ETATS[] = {
    {"", a_traduire("Tous les statuts")}, {"PERIME", a_traduire("Périmés")},           {"ALERTE", a_traduire("Bientôt périmés")},
    {"OK", a_traduire("Valides")},        {"BLOQUE", a_traduire("Bloqués / retirés")}, {"SANS_DATE", a_traduire("Sans date")}};

bool a_destocker(const Row& lot) {
    return lot.reel("quantite_en_stock") > 0 && lot["statut_peremption"].vue() == "PERIME";
}

const ListeDef LISTE = {
    .modele = LOTS_ARTICLES,
    .titre = "Lots & péremption",
    .fiche = ouvrir_fiche<FicheLot>(),
    .colonnes = {{"N° lot", "numero_lot", 150},
                 {"Article", "article_designation", 230},
                 {"Fabrication", "date_fabrication", 100, cellule::date},
                 {"Péremption", "date_peremption", 100, cellule::date},
                 {"Échéance¦lot", "jours_restants", 150, cellule::echeance_lot},
                 {"En stock", "quantite_en_stock", 80, cellule::quantite},
                 {"Valeur", "valeur_stock", 90, cellule::cout},
                 {"statut", 90, cellule::statut_lot},
                 {"État", "statut_peremption", 120, cellule::etat_lot}},
    .indice = "N° de lot, article…",
    .premier = "Nouveau lot",
    .help_id = "suivi-lots",
    .titre_impression = a_traduire("LOTS & DATES DE PÉREMPTION"),
    .fichier = "lots_articles",
    .couleur = couleur_lot,
};

class LotPanel : public BaseCrudPanel, public AvecFiltre {
public:
    LotPanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE) { construire(); }

    void set_filtre_initial(std::string_view etat) override {
        const auto entree = std::ranges::find(ETATS, etat, [](const auto& e) { return std::string_view(e.first); });
        if (entree != std::end(ETATS)) etat_->SetSelection(static_cast<int>(entree - ETATS));
        rechercher();
    }
    void on_delete() override {
        const Row* lot = choisie();
        if (lot && !refuser_suppression_lot(this, lot->reel("quantite_en_stock"))) BaseCrudPanel::on_delete();
    }

private:
    void garnir_barre(PageToolBar& barre) override {
        destocker_ = barre.add_button("Déstocker", [this] {
            if (const Row* lot = choisie()) destocker({*lot});
        });
        destocker_->SetToolTip("Sortir du stock le reliquat d'un lot périmé");
    }
    void garnir_filtres(PageToolBar& barre) override {
        ui::Entrees etats;
        for (const auto& [code, libelle] : ETATS) etats.emplace_back(libelle);
        etat_ = barre.add_choice(etats, [this] { rechercher(); }, 170);
        en_stock_ = barre.add_checkbox("En stock uniquement", true, [this] { rechercher(); });
    }
    void filtrer(modeles::Recherche& recherche) override {
        const auto filtre = stock_model::recherche(
            stock_model::FiltreLots{.statut_peremption = ETATS[etat_->GetSelection()].first, .en_stock = en_stock_->GetValue()});
        if (!filtre.condition.empty()) recherche.et(filtre.condition, filtre.valeurs);
    }
    void corriger_lignes(std::vector<Row>& lots) override { lots_service::ramener_aux_siens(db_, lots); }
    std::string filters_summary() const override {
        std::vector<std::string> parties;
        if (auto texte = BaseCrudPanel::filters_summary(); !texte.empty()) parties.push_back(std::move(texte));
        if (etat_->GetSelection() > 0) parties.push_back(tr(etat_->valeur()));
        if (en_stock_->GetValue()) parties.push_back(tr("en stock uniquement"));
        return joindre(parties, " — ");
    }
    std::string libelle_total(std::int64_t total) override { return tr("{n} lot(s)", {{"n", affichage::entier(total)}}); }
    void set_sel(const Row* lot) override {
        BaseCrudPanel::set_sel(lot);
        destocker_->Enable(lot && a_destocker(*lot));
    }

    // Figures and the banner of expired lots -------------------------------------------------------------------------------

    wxWindow* creer_bandeau() override {
        auto* haut = new ui::Panel(this);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        alerte_ = new ui::Panel(haut);
        alerte_->SetBackgroundColour(ui::C::DANGER_LIGHT);
        message_ = new ui::StaticText(alerte_, "", ui::bold(10), ui::C::DANGER_TEXT);
        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        rangee->Add(message_, 1, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::MARGE));
        rangee->Add(
            new ui::Button(alerte_, "Tout déstocker", {.action = [this] { destocker(perimes_); }, .habit = ui::Habit::DANGER}), 0,
            wxALL, FromDIP(ui::ECART));
        alerte_->SetSizer(rangee);
        alerte_->Hide();
        pile->Add(alerte_, 0, wxEXPAND);
        auto* bande = new ui::Panel(haut);  // the banner alone says what is urgent
        auto* cartes = new wxBoxSizer(wxHORIZONTAL);
        for (auto*& carte : cartes_) {
            carte = new ui::KpiCard(bande, {});
            carte->SetMinSize(FromDIP(wxSize(150, 112)));
            cartes->Add(carte, 1);
        }
        bande->SetSizer(cartes);
        pile->Add(bande, 0, wxEXPAND | wxTOP, FromDIP(ui::ECART));
        haut->SetSizer(pile);
        reserver_aux_grands_ecrans(bande);
        return haut;
    }
    static std::vector<FigureTableau> figures(const stock_model::FiguresLots& f) {
        return {{tr("Lots en stock"), f.en_stock, Donnee::ENTIER},
                {tr("Bientôt périmés"), f.alertes, Donnee::ENTIER},
                {tr("Périmés"), f.perimes, Donnee::ENTIER},
                {tr("Valeur périmée"), cout_lisible(f.valeur_perimee), Donnee::COUT}};
    }
    void montrer_figures() override {
        figures_.demander(
            db_,
            [](DatabaseWorker& db) {
                return std::pair(
                    sans_echec(NOM, std::vector<Row>(), [&] { return lots_service::lots_perimes(db, DESTOCKES_MAX); }),
                    sans_echec(NOM, stock_model::FiguresLots(), [&] { return stock_model::figures_lots(db); }));
            },
            [this](const auto& lus) {
                montrer_perimes(lus.first);
                montrer_cartes(lus.second);
            });
    }
    void montrer_cartes(const stock_model::FiguresLots& f) {
        const std::string details[] = {tr("{n} au total", {{"n", affichage::entier(f.total)}}), tr("à écouler en priorité"),
                                       tr("à sortir ou détruire"), tr("stock périmé")};
        const std::optional<ui::Etat> etats[] = {{},
                                                 f.alertes ? std::optional(ui::Etat::WARNING) : std::nullopt,
                                                 f.perimes ? std::optional(ui::Etat::DANGER) : std::nullopt,
                                                 f.perimes ? std::optional(ui::Etat::DANGER) : std::nullopt};
        const auto valeurs = figures(f);
        for (std::size_t i = 0; i < std::size(cartes_); ++i)
            cartes_[i]->mettre(
                {.libelle = valeurs[i].libelle, .valeur = affichage::figure(valeurs[i]), .detail = details[i], .etat = etats[i]});
    }
    void montrer_perimes(const std::vector<Row>& perimes) {
        perimes_ = perimes;
        double valeur = 0;
        for (const Row& lot : perimes_) valeur += lot.reel("valeur_stock");
        message_->SetLabelText(tr("⚠  {n} lot(s) périmé(s) encore en stock ({valeur}) — déstockage obligatoire.",
                                  {{"n", perimes_.size()}, {"valeur", peut_voir_couts() ? affichage::montant(valeur) : "—"}}));
        alerte_->Show(!perimes_.empty());
        Layout();
    }
    void completer_impression(Tableau& tableau, const std::vector<Row>&, const std::vector<int>&) override {
        tableau.figures = figures(stock_model::figures_lots(db_));
    }

    /// Each lot by itself: what fails leaves the others taken out.
    void destocker(std::vector<Row> lots) {
        std::erase_if(lots, [](const Row& lot) { return lot.reel("quantite_en_stock") <= 0; });
        const auto dire = [this](std::string_view message, std::string_view titre, long icone) {
            ui::messageBox(message, titre, wxOK | icone, this);
        };
        if (lots.empty()) return dire("Aucun lot périmé à déstocker.", "Déstockage", wxICON_INFORMATION);
        if (!rbac().can(MOUVEMENTS_STOCK.table, "CREATE"))
            return dire("Vous n'avez pas les droits nécessaires pour créer un mouvement de stock.", "Accès refusé",
                        wxICON_WARNING);
        const auto nommer = [](const Row& lot) {
            const std::string article =
                lot.est_vide("article_designation") ? lot.texte("article_code") : lot.texte("article_designation");
            return article + ", " + tr("lot {numero}", {{"numero", lot.texte("numero_lot")}});
        };
        constexpr std::size_t NOMMES = 15;
        std::string liste;
        for (std::size_t i = 0; i < std::min(lots.size(), NOMMES); ++i)
            liste += "\n  • " + nommer(lots[i]) + "\u00A0—\u00A0" + affichage::quantite(lots[i].reel("quantite_en_stock"));
        if (lots.size() > NOMMES) liste += "\n" + tr("  … et {n} autre(s)", {{"n", lots.size() - NOMMES}});
        if (ui::messageBox(tr("Déstocker {n} lot(s) périmé(s) ?", {{"n", lots.size()}}) + "\n" + liste + "\n\n" +
                               tr("Un mouvement de sortie (motif PEREMPTION) sera créé pour chaque dépôt concerné, et les lots "
                                  "passeront au statut « Retiré »."),
                           "Confirmer le déstockage", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
            return;
        std::size_t sortis = 0;
        std::string echecs;
        {
            const wxBusyCursor sablier;
            for (const Row& lot : lots) try {
                    sortis += !lots_service::destocker_lot(db_, lot.texte("article_code"), lot.texte("numero_lot")).empty();
                } catch (const std::exception& e) {
                    echecs += "\n" + tr_valeur(nommer(lot), e.what());
                }
        }
        recharger();
        const std::string bilan = tr("{n} lot(s) déstocké(s).", {{"n", sortis}});
        if (echecs.empty()) return flash(bilan);
        dire(bilan + "\n\n" + tr("Échecs :") + echecs, "Déstockage partiel", wxICON_WARNING);
    }

    ui::Button* destocker_ = nullptr;
    ui::Choice* etat_ = nullptr;
    ui::CheckBox* en_stock_ = nullptr;
    ui::Panel* alerte_ = nullptr;
    ui::StaticText* message_ = nullptr;
    ui::KpiCard* cartes_[4] = {};
    std::vector<Row> perimes_;
};

}  // namespace

static const ecrans::Ecran ECRAN("lots", fabrique<LotPanel>, LISTE.fiche);

/*
 * Fills two pages about an article: its stock, as totals and by depot, and its sales, purchases
 * and margin over three periods. Each constructor lays out its cards once in a fixed order, and
 * montrer later refills them by index, so the order in the constructor and in the loops must stay
 * the same. Stock is read directly in montrer; the sums are asked for through lecture_, whose
 * callback fills the cards.
 */
#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "services/droits/couts.h"
#include "services/droits/navigation.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "services/stock/lots_service.h"
#include "ui/articles/pages_article.h"
#include "ui/stock/suivi_lots_dialog.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/mois.h"

static const Journal LOG("ui.articles.stock_article");

namespace {

std::string quantite(const Value& valeur) {
    return affichage::quantite(valeur.reel(), 2);
}

std::string fcfa(double montant) {
    return affichage::argent(montant);
}

/// Cards side by side.
wxSizer* rangee_de_cartes(ui::Panel* page, std::vector<ui::KpiCard*>& cartes, std::initializer_list<ui::Indicateur> indicateurs) {
    // The cards are appended to those already in the vector, so three calls with three cards give
    // indexes 0 to 8. Each card is at least as high as 56 scaled units plus one line of each of
    // its three fonts: at scale 1, lines of 15, 27 and 13 give 111, which wins over the usual 104.
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    for (const ui::Indicateur& indicateur : indicateurs) {
        auto* carte = cartes.emplace_back(new ui::KpiCard(page, indicateur));
        int haut = ui::a_l_echelle(page, 56);  // large letters on a small screen need more
        for (const wxFont& police : {ui::font(9), ui::black(16), ui::font(8)}) {
            int l = 0, h = 0;
            carte->GetTextExtent(en_wx("0"), &l, &h, nullptr, nullptr, &police);
            haut += h;
        }
        const wxSize taille = ui::a_l_echelle(page, wxSize(170, 104));
        carte->SetMinSize({taille.x, std::max(taille.y, haut)});
        rangee->Add(carte, 1, rangee->IsEmpty() ? 0 : wxLEFT, ui::a_l_echelle(page, ui::ECART));
    }
    return rangee;
}

}  // namespace

// Stock --------------------------------------------------------------------------------------------------------

StockArticle::StockArticle(wxWindow* parent, DatabaseWorker& db) : ui::Panel(parent), db_(db) {
    SetBackgroundColour(ui::C::BG);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    const auto poser = [&](auto* quoi, int part = 0) {
        pile->Add(quoi, part, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, FromDIP(ui::MARGE));
    };
    // The title is chosen once, here, while montrer asks for the permitted depots again at each
    // call.
    poser(new ui::StaticText(this, depots_autorises(db) ? "Résumé — vos dépôts" : "Résumé — tous dépôts confondus", ui::bold(9),
                             ui::C::TEXT2));
    poser(rangee_de_cartes(this, cartes_,
                           {{.libelle = "Stock réel", .puce = ui::C::TEXT},
                            {.libelle = "Disponible", .puce = ui::C::SUCCESS},
                            {.libelle = "Réservé", .puce = ui::C::WARNING},
                            {.libelle = "À terme", .puce = ui::C::ACCENT}}));
    auto* titre = new wxBoxSizer(wxHORIZONTAL);
    titre->Add(new ui::StaticText(this, "Détail par dépôt", ui::bold(9), ui::C::TEXT2), 1, wxALIGN_BOTTOM);
    titre->Add(lots_ = new ui::Button(this, "Suivi lots", [this] { suivre_lots(this, db_, article_); }));
    poser(titre);
    depots_ = new TbListCtrl(this);
    // Eight columns in all; montrer adds the cells of each row in this same order, the depot
    // first.
    std::vector<ColonneTableau> colonnes = {{"Dépôt", 200}};
    for (const char* titre : {"Réel", "Réservé", "Commandé", "Disponible", "À terme"})
        colonnes.push_back({titre, 90, Alignement::DROITE});
    for (const auto& [nom, titre] : {std::pair{"pmp", "PMP"}, {"valeur_stock", "Valeur stock"}})
        colonnes.push_back({nom, titre, Donnee::COUT, 90});
    depots_->populate(colonnes, {});
    depots_->set_texte_vide(tr("Aucun dépôt / stock non initialisé"));
    depots_->SetMinSize(FromDIP(wxSize(-1, 160)));
    poser(depots_, 1);
    pile->AddSpacer(FromDIP(ui::MARGE));
    SetSizer(pile);
}

void StockArticle::montrer(const std::string& article) {
    article_ = article;
    // The button needs both the right to go to the lots and an article that is followed by lot.
    // Showing or hiding it changes the title row, hence the Layout that follows.
    lots_->Show(peut_naviguer("lots") && lots_service::gere_lots(db_, article));
    Layout();
    // Without a value there is no restriction. With one, the article's overall totals would count
    // depots the user may not see, so the cards take sums of the permitted rows instead: with 10
    // in a permitted depot and 5 in another, the card says 10, not 15.
    const auto permis = depots_autorises(db_);
    const Row total = db_.fetch_one("SELECT * FROM view_stock_articles WHERE code_article = ?", {article}).value_or(Row());
    std::array<double, 4> siens = {};
    std::vector<TbListCtrl::Ligne> lignes;
    for (const Row& d : db_.table("view_stock_par_depot").where("code_article", "=", article).order_by("depot_libelle").get()) {
        if (permis && !permis->contains(d.texte("code_depot"))) continue;
        // A depot without a label is shown by its code.
        auto& ligne = lignes.emplace_back(TbListCtrl::Ligne{d[d.est_vide("depot_libelle") ? "code_depot" : "depot_libelle"]});
        for (const char* colonne : {"stock_reel", "quantite_reservee", "quantite_commandee", "stock_disponible", "stock_a_terme",
                                    "pmp", "valeur_stock"})
            ligne.emplace_back(quantite(d[colonne]));
        // This is the order of the cards, which differs from that of the columns: available stock
        // comes before reserved. The sums are built for every user but used only under a
        // restriction.
        for (std::size_t i = 0; const char* colonne : {"stock_reel", "stock_disponible", "quantite_reservee", "stock_a_terme"})
            siens[i++] += d.reel(colonne);
    }
    // The unit comes from the article's overall row even when the quantities are those of the
    // permitted depots. It carries its own leading space, so that an article without a unit shows
    // the bare number.
    const std::string unite = total.est_vide("unite_libelle") ? "" : " " + total.texte("unite_libelle");
    std::size_t i = 0;
    // Same order as siens, but two names end in _total in this view, unlike in the view by depot.
    for (const char* colonne : {"stock_reel_total", "stock_disponible", "quantite_reservee_total", "stock_a_terme"}) {
        // Starting from the card's present indicator keeps its label and colour; only the value is
        // replaced.
        ui::Indicateur indicateur = cartes_[i]->indicateur();
        indicateur.valeur = quantite(permis ? Value(siens[i]) : total[colonne]) + unite;
        cartes_[i++]->mettre(indicateur);
    }
    depots_->repopulate_rows(std::move(lignes));
}

// Sales, purchases and margin ------------------------------------------------------------------------------------

CompteArticle::CompteArticle(wxWindow* parent, DatabaseWorker& db)
    : ui::Panel(parent),
      db_(db),
      jour_(db.maintenant_serveur().substr(0, 10)) {
    SetBackgroundColour(ui::C::BG);
    // If the server's day can't be read, today's date serves for the titles below; the query still
    // gets jour_ as it is.
    const Date jour = Date::lire(jour_).value_or(Date::aujourdhui());
    auto* pile = new wxBoxSizer(wxVERTICAL);
    // The periods must follow the order of the three Cumuls that the other montrer walks through:
    // to date, year, month. Months count from 1 and the table from 0, so March, 3, is read at
    // index 2.
    for (const std::string& titre :
         {tr("À CE JOUR"), tr("ANNÉE {annee}", {{"annee", jour.annee}}),
          tr("MOIS DE {mois} {annee}",
             {{"mois", majuscules(tr(MOIS_FR[static_cast<std::size_t>(jour.mois - 1)]))}, {"annee", jour.annee}})}) {
        auto* texte = new ui::StaticText(this, "", ui::bold(9), ui::C::TEXT2);
        texte->SetLabelText(titre);
        pile->Add(texte, 0, wxLEFT | wxTOP, FromDIP(ui::MARGE));
        pile->Add(rangee_de_cartes(this, cartes_,
                                   {{.libelle = "Cumul ventes HT", .valeur = "—", .puce = ui::C::ACCENT},
                                    {.libelle = "Cumul achats HT", .valeur = "—", .puce = ui::C::WARNING},
                                    {.libelle = "Cumul marge HT", .valeur = "—", .puce = ui::C::SUCCESS}}),
                  0, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, FromDIP(ui::ECART));
    }
    auto* note = new ui::StaticText(this,
                                    "Factures validées uniquement (hors devis, commandes, livraisons et ventes au comptoir sans "
                                    "facture). Marge = ventes HT − quantité vendue × coût moyen (PMP, sinon prix d'achat).",
                                    ui::font(9), ui::C::TEXT2);
    note->Wrap(FromDIP(760));
    pile->Add(note, 0, wxALL, FromDIP(ui::MARGE));
    SetSizer(pile);
}

void CompteArticle::montrer(const std::string& article) {
    // Without the invoicing module or the right to list documents nothing is asked for, and the
    // cards keep what they show, a dash at first.
    if (!modules_optionnels::facturation_ouverte(db_) || !rbac().can("entetes_documents", "LIST")) return;
    // The article and the day are copied into the request, so it doesn't depend on what the page
    // holds when it runs. A failure is only logged.
    lecture_.demander(
        db_, [article, jour = jour_](DatabaseWorker& db) { return documents_article::cumuls(db, article, jour); },
        [this](const std::array<documents_article::Cumuls, 3>& cumuls) { montrer(cumuls); },
        [](const std::string& echec) { LOG.avertir("%s", {echec}); });
    // If the request is already over when demander returns, the waiting sign must not be written
    // over its figures.
    if (!lecture_.en_cours()) return;
    // Those who may not see costs get the waiting sign only on cards 0, 3 and 6, the sales; the
    // others are never filled for them and keep their dash.
    for (std::size_t i = 0; i < cartes_.size(); i += peut_voir_couts() ? 1 : 3) {
        ui::Indicateur indicateur = cartes_[i]->indicateur();
        indicateur.valeur = "…";
        indicateur.detail.clear();
        indicateur.etat.reset();
        cartes_[i]->mettre(indicateur);
    }
}

// Walks the cards with one running index, three to a period; the helper below moves it on after
// each card it fills.
void CompteArticle::montrer(const std::array<documents_article::Cumuls, 3>& cumuls) {
    std::size_t i = 0;
    const auto carte = [&](double montant, const std::string& detail, std::optional<ui::Etat> etat = {}) {
        ui::Indicateur indicateur = cartes_[i]->indicateur();
        indicateur.valeur = fcfa(montant);
        indicateur.detail = detail;
        // Assigned even when empty, so that the danger state of an article sold at a loss doesn't
        // stay on the card for the next one.
        indicateur.etat = etat;
        cartes_[i++]->mettre(indicateur);
    };
    const auto quantites = [](double n) { return tr("Quantité : {q}", {{"q", affichage::quantite(n, 2)}}); };
    const bool couts = peut_voir_couts();
    for (const auto& c : cumuls) {
        carte(c.ventes_ht, quantites(c.qte_vendue));
        if (!couts) {
            // Steps over the purchases and margin cards, so that the next period starts on its own
            // sales card.
            i += 2;
            continue;
        }
        carte(c.achats_ht, quantites(c.qte_achetee));
        // The rate is the margin over the sales: 50 000 on 200 000 gives 25 %. Without sales it is
        // left out, as the division would have no meaning.
        carte(c.marge_ht,
              c.ventes_ht == 0 ? "" : tr("Taux : {t} %", {{"t", affichage::quantite(c.marge_ht / c.ventes_ht * 100, 1)}}),
              c.marge_ht < 0 ? std::optional(ui::Etat::DANGER) : std::nullopt);
    }
}

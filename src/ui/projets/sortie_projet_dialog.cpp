/*
 * Takes goods of one article out of a depot for one project. Choosing an article fills `article_`,
 * which together with the selected depot decides what the stock line says; a change of either one
 * refreshes that line. sortir() checks the fields from first to last, hands them to the projects
 * service, and then tells which lots went out. The dialog ends with wxID_OK only after the service
 * has returned without throwing, so a caller can take that code as the sign that something was
 * written.
 */
#include "ui/projets/sortie_projet_dialog.h"

#include "base/nombres.h"
#include "services/projets/projets_service.h"
#include "services/stock/depots.h"
#include "services/stock/mouvements_service.h"
#include "ui/articles/choix_article.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/refus.h"
#include "utils/affichage.h"
#include "utils/langues.h"

SortieProjetDialog::SortieProjetDialog(wxWindow* parent, DatabaseWorker& db, const std::string& projet)
    : Dialog(parent, tr("Sortie de stock — projet {code}", {{"code", projet}})),
      db_(db),
      projet_(projet),
      depots_(depots::proposes(db, "VENTE")) {
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    nom_ = new FormField(corps, "Article", {.obligatoire = true});
    // The name is filled by choisir() alone, so the text on screen and `article_` always speak of
    // the same article.
    nom_->seteditable(false);
    auto* choisir = new ui::Button(corps, "Choisir...", [this] { this->choisir(); });
    auto* boite = new FieldBox(corps, "Dépôt");
    ui::Entrees depots;
    // The entries follow `depots_` one for one: depot() uses the index of the selection to look up
    // the code, so sorting or filtering one of the two alone would take goods from the wrong
    // depot.
    for (const auto& d : depots_) depots.push_back(d.libelle);
    boite->poser(depot_ = new ui::Choice(boite, depots));
    if (!depots.empty()) depot_->SetSelection(0);
    depot_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { montrer_stock(); });
    quantite_ = new FormField(corps, "Quantité", {.obligatoire = true, .a_droite = true});
    prix_ = new FormField(corps, "Prix unitaire HT", {.indice = "vide : coût moyen", .a_droite = true});
    stock_ = new ui::StaticText(corps, depots.empty() ? "Aucun dépôt ne vous autorise à sortir de la marchandise." : "",
                                ui::font(10), ui::C::TEXT2);
    motif_ = new FormField(corps, "Motif", {.indice = tr("Sortie pour le projet {code}", {{"code", projet}})});

    auto* article = new wxBoxSizer(wxHORIZONTAL);
    article->Add(nom_, 1, wxEXPAND | wxRIGHT, FromDIP(6));
    article->Add(choisir, 0, wxTOP, FromDIP(FieldBox::HAUTEUR_ETIQUETTE));
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(article, 0, wxEXPAND);
    pile->Add(form_row({boite, quantite_, prix_}), 0, wxEXPAND);
    pile->Add(stock_, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(motif_, 0, wxEXPAND);
    pile->SetMinSize(FromDIP(wxSize(600, -1)));
    corps->SetSizer(pile);
    composer(new ui::Entete(this, "Sortie de stock", projet), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, "✓  Sortir du stock", {.action = [this] { sortir(); }, .habit = ui::Habit::PRIMAIRE})});
    choisir->SetFocus();
}

// Gives an empty code when nothing is selected or no depot is offered, and montrer_stock() then
// leaves its line as it is.
std::string SortieProjetDialog::depot() const {
    const int i = depot_->GetSelection();
    return i < 0 || depots_.empty() ? "" : depots_[static_cast<std::size_t>(i)].valeur.texte();
}

void SortieProjetDialog::choisir() {
    const auto article = choisir_article(this, db_);
    // Giving up the choice keeps the article chosen before, with its stock line.
    if (!article) return;
    article_ = article;
    nom_->clear_error();
    nom_->mettre(article->code + " — " + article->designation);
    montrer_stock();
    quantite_->ctrl()->SetFocus();
}

void SortieProjetDialog::montrer_stock() {
    // Runs after a change of article as well as of depot, and the depot may well be chosen first;
    // without an article there is nothing to count yet.
    if (!article_ || depot().empty()) return;
    const auto etat = mouvements_service::etat_stock(db_, article_->code, depot());
    std::string texte = tr("En stock dans ce dépôt : {quantite}", {{"quantite", affichage::quantite(etat.quantite)}});
    // The average cost is shown only to those who may see margins; an article that has none gets a
    // dash instead of a zero amount.
    if (peut_voir_rentabilite())
        texte += "   ·   " + tr("Coût moyen : {prix}", {{"prix", etat.prix_moyen ? affichage::montant(etat.prix_moyen) : "—"}});
    stock_->SetLabelText(texte);
}

void SortieProjetDialog::sortir() {
    // Old messages go first, since each check below returns at once: a field put right would
    // otherwise keep its error while another one is refused.
    for (FormField* champ : {nom_, quantite_, prix_}) champ->clear_error();
    const auto quantite = lire_saisie(quantite_->valeur()), prix = affichage::lire_montant(prix_->valeur());
    if (!article_) return nom_->set_error(tr("Choisissez un article."));
    if (!quantite || *quantite <= 0) return quantite_->set_error(tr("Quantité invalide."));
    // An empty price passes, and so does 0, but both reach the service as no price at all: "12" is
    // sent as 12, "0" and "" as nothing, "-1" is refused here.
    if (!prix_->valeur().empty() && (!prix || *prix < 0)) return prix_->set_error(tr("Prix invalide."));
    try {
        const auto numeros = projets_service::sortir_du_stock(db_, projet_,
                                                              {.article_code = article_->code,
                                                               .depot_code = depot(),
                                                               .quantite = *quantite,
                                                               .prix_unitaire = prix && *prix > 0 ? prix : std::nullopt,
                                                               .motif = motif_->valeur()});
        // The goods have already left when the lots are listed: the message informs and offers no
        // way back.
        if (const auto lots = mouvements_service::lots_sortis(db_, numeros); !lots.empty())
            ui::messageBox(tr("Lots sortis du dépôt :") + "\n\n" + lots_service::liste(lots), "Sortie de stock",
                           wxOK | wxICON_INFORMATION, this);
        EndModal(wxID_OK);
    } catch (...) {
        // After a failure the dialog stays open with its fields as typed, ready for another try.
        refus::montrer(this, refus::ENREGISTREMENT);
    }
}

/*
 * Shows and edits the lines that a contract bills each period, with their total before tax.
 * Articles, free lines and changes all pass through saisir(), which opens the line dialog on a
 * copy and stores the result only once it is confirmed. montrer() then recomputes the amounts,
 * refills the list and updates the buttons. Rows keep the order of lignes_, so the selected row
 * number is also the index of the line to change or remove.
 */
#include "ui/abonnements/lignes_abonnement.h"

#include "base/nombres.h"
#include "services/abonnements/abonnements_service.h"
#include "ui/abonnements/affichage_abonnements.h"
#include "ui/articles/choix_article.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/page_toolbar.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using namespace affichage_abonnements;

namespace {

// Edits a copy of the line, which the caller takes back from `ligne` after wxID_OK. The copy isn't
// touched until every field has passed its check.
class LigneAbonnementDialog : public ui::Dialog {
public:
    LigneAbonnementDialog(wxWindow* parent, const Row& ligne) : Dialog(parent, "Ligne d'abonnement"), ligne(ligne) {
        auto* corps = new ui::Panel(this);
        designation_ = new FormField(corps, "Désignation", {.obligatoire = true, .defaut = ligne.texte("designation")});
        const auto champ = [&](const char* libelle, const char* colonne) {
            return new FormField(corps, libelle, {.defaut = nombre(ligne.reel(colonne)), .a_droite = true});
        };
        quantite_ = champ("Quantité", "quantite");
        prix_ = champ("Prix unitaire HT", "prix_unitaire_ht");
        remise_ = champ("Remise %", "taux_remise");
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(designation_, 0, wxEXPAND);
        pile->Add(form_row({quantite_, prix_, remise_}), 0, wxEXPAND);
        pile->SetMinSize(FromDIP(wxSize(460, -1)));
        corps->SetSizer(pile);
        composer(new ui::Entete(this, "Ligne d'abonnement",
                                ligne.texte("article_code", tr("Sans article : cette ligne ne porte aucune taxe."))),
                 corps,
                 {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
                  new ui::Button(this, "Valider", {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE})});
        // A line without a designation starts there. One that has it, such as a line made from an
        // article, starts at the quantity, with the text selected so that typing replaces it.
        FormField* premier = ligne.est_vide("designation") ? designation_ : quantite_;
        premier->ctrl()->SetFocus();
        premier->ctrl()->SelectAll();
    }

    Row ligne;

private:
    void valider() {
        // All errors are wiped first, because the checks below stop at the first bad field: a
        // field corrected since the last try would otherwise keep its message.
        for (FormField* champ : {designation_, quantite_, prix_, remise_}) champ->clear_error();
        // An empty discount means 0, while the quantity and the price are passed to their readers
        // even when empty. The three share one `auto`, so the readers must return the same type.
        const auto quantite = lire_saisie(quantite_->valeur()), prix = affichage::lire_montant(prix_->valeur()),
                   remise = remise_->valeur().empty() ? 0 : lire_saisie(remise_->valeur());
        const auto refuser = [](FormField* champ, const std::string& motif) {
            champ->set_error(motif);
            champ->ctrl()->SetFocus();
        };
        if (designation_->valeur().empty()) return refuser(designation_, tr("Indiquez la désignation."));
        // Zero is refused for a quantity but accepted for a price, so a line can be billed at 0.
        if (!quantite || *quantite <= 0) return refuser(quantite_, tr("La quantité doit être supérieure à zéro."));
        if (!prix || *prix < 0) return refuser(prix_, tr("Indiquez le prix unitaire hors taxes."));
        if (!remise || *remise < 0 || *remise > 100) return refuser(remise_, tr("La remise va de 0 à 100 %."));
        // Only these four columns are written. Whatever else the row carries, such as its article
        // code, comes through the edit unchanged.
        ligne.mettre({{"designation", designation_->valeur()},
                      {"quantite", *quantite},
                      {"prix_unitaire_ht", *prix},
                      {"taux_remise", *remise}});
        EndModal(wxID_OK);
    }

    FormField *designation_, *quantite_, *prix_, *remise_;
};

}  // namespace

LignesAbonnement::LignesAbonnement(wxWindow* parent, DatabaseWorker& db, std::vector<Row>& lignes,
                                   std::function<Contrat()> contrat, ui::Action article_ajoute)
    : Panel(parent),
      db_(db),
      lignes_(lignes),
      contrat_(std::move(contrat)),
      article_ajoute_(std::move(article_ajoute)),
      reserves_(abonnements_reglages::reglages(db).vrai("articles_reserves")) {
    auto* note = new ui::StaticText(
        this,
        tr("Ce qui est facturé à chaque période, au prix du contrat. Un changement de prix vaut pour les factures à venir.") +
            (reserves_ ? " " + tr("Les lignes sont réservées aux articles des familles d'abonnement (Abonnements ▸ Options).")
                       : ""),
        ui::font(9), ui::C::TEXT2);
    note->Wrap(FromDIP(780));
    auto* barre = new PageToolBar(this);
    const auto bouton = [&](const char* libelle, ui::Action action) {
        return barre->add_button(libelle, std::move(action), ui::Habit::SECONDAIRE, "");
    };
    article_ = bouton("Ajouter un article...", [this] { ajouter_article(); });
    // Without an article code, and with an empty designation that the dialog requires to be filled
    // in.
    libre_ = bouton("Ligne libre...", [this] { saisir({{"designation", ""}, {"quantite", 1}}); });
    modifier_ = bouton("Modifier...", [this] { editer(liste_->selection()); });
    retirer_ = bouton("Retirer", [this] {
        // The selection is negative when there is none; then neither the removal nor the redraw
        // runs.
        if (const long place = liste_->selection(); place >= 0) lignes_.erase(lignes_.begin() + place), montrer(modifiable_);
    });
    barre->done();
    liste_ = new VirtualListCtrl(this, {{{"Article", "article_code", 110, CODE},
                                         {"Désignation", "designation", 300},
                                         {"Qté", "quantite", 60, NOMBRE},
                                         {"P.U. HT", "prix_unitaire_ht", 100, NOMBRE},
                                         {"Remise %", "taux_remise", 75, NOMBRE},
                                         {"Montant HT", "montant_ht", 110, MONTANT}}});
    liste_->set_texte_vide(tr("Ajoutez ce que chaque période facture."));
    liste_->on_activate([this] { editer(liste_->selection()); });
    for (const auto& type : {wxEVT_LIST_ITEM_SELECTED, wxEVT_LIST_ITEM_DESELECTED})
        liste_->Bind(type, [this](wxListEvent& e) { suivre(), e.Skip(); });
    total_ = new ui::StaticText(this, "", ui::bold(11));

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(note, 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
    pile->Add(barre, 0, wxEXPAND);
    pile->Add(liste_, 1, wxEXPAND);
    pile->Add(total_, 0, wxALIGN_RIGHT | wxALL, FromDIP(ui::ECART));
    remplir_page(this, pile);
    liste_->SetMinSize(FromDIP(wxSize(-1, 160)));
}

// Must be called after any change to lignes_, since the list holds its own rows. The flag is
// remembered so that later redraws can pass it again.
void LignesAbonnement::montrer(bool modifiable) {
    modifiable_ = modifiable;
    double total = 0;
    // The computed amount is added to a copy, which keeps this display column out of the
    // contract's own lines.
    std::vector<Row> affichees = lignes_;
    for (Row& l : affichees) {
        // This local hides the formatting function of the same name until the end of the loop
        // body; the label below uses the function again.
        const double montant = abonnements_service::montant_ligne(l);
        total += montant;
        l.mettre("montant_ht", montant);
    }
    liste_->set_data(std::move(affichees));
    total_->SetLabelText(tr("Par période : {total} HT", {{"total", montant(total)}}));
    suivre();
    Layout();
}

void LignesAbonnement::suivre() {
    article_->Enable(modifiable_);
    // Reserved lines rule out adding a free one, but existing lines can still be changed or
    // removed.
    libre_->Enable(modifiable_ && !reserves_);
    for (ui::Button* bouton : {modifier_, retirer_}) bouton->Enable(modifiable_ && liste_->selection() >= 0);
}

void LignesAbonnement::ajouter_article() {
    // The filter is set only when lines are reserved; an empty optional asks for no restriction.
    const auto article = choisir_article(this, db_, {}, reserves_ ? std::optional(true) : std::nullopt);
    if (!article) return;
    // Asked for after the article is chosen and not kept, so the price follows the direction,
    // third party and period that the contract has at this moment.
    const Contrat contrat = contrat_();
    const double prix = abonnements_service::prix_article(db_, contrat.sens, article->code, contrat.tiers_id, contrat.periode);
    // The price found is only a proposal that the user may change in the dialog. An article
    // without a designation shows its code instead, and the callback runs only if the line was
    // confirmed.
    if (saisir({{"article_code", article->code},
                {"designation", article->designation.empty() ? article->code : article->designation},
                {"quantite", 1},
                {"prix_unitaire_ht", prix}}))
        article_ajoute_();
}

void LignesAbonnement::editer(long place) {
    // Activating a row arrives here directly, so the read-only state is checked again and not left
    // to the buttons.
    if (modifiable_ && place >= 0) saisir(lignes_[static_cast<std::size_t>(place)], place);
}

// A negative `place` appends the line, any other replaces the one at that index. Returns false on
// cancel, with lignes_ unchanged.
bool LignesAbonnement::saisir(Row ligne, long place) {
    LigneAbonnementDialog dialogue(this, ligne);
    if (dialogue.ShowModal() != wxID_OK) return false;
    if (place < 0)
        lignes_.push_back(dialogue.ligne);
    else
        lignes_[static_cast<std::size_t>(place)] = dialogue.ligne;
    montrer(modifiable_);
    return true;
}

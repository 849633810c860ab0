/*
 * Edits one lot on top of FicheDialog: FICHE_LOT describes the fields, and creer_widget builds the
 * three marked propre. fiche_changee fills these from the record, and compter_les_jours keeps the
 * countdown beside the expiry date. The article sits in a widget of its own, so parts_modifiees
 * and corrections hand its code back for saving. Stock is read from lots_service and not typed
 * here; what remains of it decides whether the lot may be deleted.
 */
#include "ui/stock/fiche_lot.h"

#include "base/dates.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/stock_model.h"
#include "services/stock/lots_service.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/fiche_champs.h"
#include "utils/langues.h"

using namespace fiche;

static const FicheDef FICHE_LOT = {
    .modele = LOTS_ARTICLES,
    .nouveau = "Nouveau lot",
    .existant = "Modifier le lot",
    .help_id = "suivi-lots",
    .champs =
        {
            onglet("① Général"),
            {"article_code", propre, sur(12)},
            {"numero_lot", indice("ex : L2607-A")},
            {"statut", initial("ACTIF"),
             aide("Un lot « Bloqué » ou « Retiré » n'est plus proposé lors des sorties de stock, mais ses quantités restent "
                  "comptées.")},
            section("Dates"),
            {"date_fabrication", sur(6)},
            {"date_peremption", sur(6)},
            {"", "echeance", propre, sur(12)},
            onglet("② Origine"),
            {"depot_code", aucun("(aucun)")},
            {"fournisseur_code", aucun("(aucun)")},
            {"document_origine", sur(12), indice("n° de la facture ou du bon de réception")},
            {"quantite_initiale", sans_zero, sur(6), indice("quantité à l'entrée du lot")},
            {"prix_achat_ht", montant, sans_zero, sur(6), indice("sert à valoriser le stock du lot")},
            section("Stock actuel du lot"),
            {"", "stock", propre, sur(12)},
            {"notes"},
        },
    .largeur = 640,
    .hauteur = 640,
};

FicheLot::FicheLot(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
    : FicheDialog(parent, db, FICHE_LOT, cle, std::move(parcours)) {}

// Whatever is neither article_code nor stock lands in echeance_, so another propre field needs its
// own branch before the last line.
wxWindow* FicheLot::creer_widget(const ChampDef& def, wxWindow* parent) {
    const std::string_view quoi = def.colonne;
    if (quoi == "article_code") {
        boite_article_ = new FieldBox(parent, def.libelle, true);
        article_ = new ChampArticle(boite_article_, db(), "Code, code-barres ou désignation", [this] {
            boite_article_->clear_error();
            proposer_peremption();
            if (!article_->code().empty()) champ("numero_lot").controle()->SetFocus();
        });
        boite_article_->poser(article_);
        return boite_article_;
    }
    return (quoi == "stock" ? stock_ : echeance_) = new ui::StaticText(parent, "", ui::font(10), ui::C::TEXT2);
}

void FicheLot::page_garnie(std::string_view titre) {
    // Compared with the tab title in FICHE_LOT: renamed there alone, the countdown would no longer
    // follow the date.
    if (titre != "① Général") return;
    champ("date_peremption").sur_changement([this] { compter_les_jours(); });
    dynamic_cast<ui::DatePicker&>(*champ("date_peremption").controle()).comprendre_un_mois();
}

// Locks article and lot number once movements carry the pair, because movements find their lot by
// these two values. A new record skips that query.
void FicheLot::fiche_changee() {
    const std::string code = fiche().texte("article_code"), lot = fiche().texte("numero_lot");
    article_->mettre(code, code.empty() ? "" : lots_service::infos_article(db(), code).designation);
    // The table refuses another name then.
    const bool mouvemente =
        !fiche().est_nouveau() &&
        db().table("mouvements_stock").where("article_code", "=", code).where("lot_numero", "=", lot).exists();
    article_->Enable(!mouvemente && !lecture_seule());
    if (fiche().est_nouveau()) CallAfter([this] { article_->champ()->SetFocus(); });  // where one begins
    champ("numero_lot").lecture_seule(mouvemente || lecture_seule());
    stock_->SetLabelText(fiche().est_nouveau() ? "—"
                                               : tr("{n} en stock (calculé depuis les mouvements de stock)",
                                                    {{"n", affichage::quantite(en_stock())}}));
    compter_les_jours();
}

// Asks with the article and number held in the record, not with what the widgets show at the
// moment.
double FicheLot::en_stock() const {
    return lots_service::quantite_disponible(db(), fiche().texte("article_code"), fiche().texte("numero_lot"));
}

/// Never over a date that is there.
void FicheLot::proposer_peremption() {
    ChampFiche& peremption = champ("date_peremption");
    if (!fiche().est_nouveau() || !peremption.valeur().est_vide()) return;
    peremption.mettre(lots_service::date_peremption_proposee(db(), article_->code()));
    compter_les_jours();
}

// Counts from today: a date three days ahead gives 3, yesterday gives -1 and reads as expired for
// 1 day. Day 0 already takes the danger colour. Without a readable date the label is emptied; the
// 0 in jours means nothing then, which is why date is tested first.
void FicheLot::compter_les_jours() {
    const auto date = Date::lire(champ("date_peremption").valeur().texte());
    const int jours = date ? *date - Date::aujourdhui() : 0;
    echeance_->SetForegroundColour(date && jours <= 0 ? ui::C::DANGER_TEXT : ui::C::TEXT2);
    echeance_->SetLabelText(!date        ? ""
                            : jours < 0  ? tr("⚠ Lot périmé depuis {n} jour(s).", {{"n", -jours}})
                            : jours == 0 ? tr("⚠ Ce lot périme aujourd'hui.")
                                         : tr("Péremption dans {n} jour(s).", {{"n", jours}}));
}

bool FicheLot::parts_modifiees() const {
    return article_->code() != fiche().texte("article_code");
}

bool FicheLot::confirmer_enregistrement(const Row&) {
    if (!article_->code().empty()) return true;
    // The page comes first, since the user may be saving from the other tab, where neither message
    // nor focus would be seen.
    montrer_page("① Général");
    boite_article_->set_error(tr("Sélectionnez l'article auquel ce lot appartient."));
    article_->champ()->SetFocus();
    return false;
}

// An empty Row when the article is unchanged, so that nothing is written over for it.
Row FicheLot::corrections() const {
    return parts_modifiees() ? Row{{"article_code", article_->code()}} : Row();
}

// The refusal goes first: the usual question of the base class is asked only when no stock stands
// in the way.
bool FicheLot::confirmer_suppression() {
    return !refuser_suppression_lot(this, en_stock()) && FicheDialog::confirmer_suppression();
}

// Zero or negative stock does not hold the lot back: 0 and -2 give false in silence, 0.5 warns and
// gives true.
bool refuser_suppression_lot(wxWindow* parent, double en_stock) {
    if (en_stock <= 0) return false;
    ui::messageBox(stock_model::refus_lot_en_stock(), "Suppression impossible", wxOK | wxICON_WARNING, parent);
    return true;
}

/*
 * Edits the lines of one document in memory, with a list above and the fields of the chosen line
 * below. `load` brings the lines in, `retenir` moves typed values from the fields into the chosen
 * line, and `save_all` writes the lines that are new or changed. `choisie_` links list, fields and
 * `lignes_`, whose positions are the same. Redrawing goes through `montrer`, which holds
 * `remplit_` up so that the list's own events aren't taken for a choice of the user.
 */
#include "ui/archives/lignes_document.h"

#include "modules/modeles.h"
#include "services/droits/acte.h"
#include "services/stock/cout_moyen.h"
#include "ui/outils/refus.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "utils/langues.h"

#include <tuple>

namespace archives {

// The headings of the list, and the labels of the fields under it.
static const ChampDef CHAMPS[] = {
    {"N° de ligne", "numero_ligne"},
    {"Type ligne", "type_ligne"},
    {"Article", "article_code"},
    {"Référence de l'article", "reference_article"},
    {"Désignation", "designation"},
    {"Description", "description"},
    {"Conditionnement", "conditionnement_id"},
    {"Dépôt", "depot_code"},
    {"Emplacement", "emplacement_code"},
    {"Quantité commandée", "quantite_commandee"},
    {"Quantité livrée", "quantite_livree"},
    {"Quantité facturée", "quantite_facturee"},
    {"Quantité restante", "quantite_restante"},
    {"Unité", "unite_code"},
    {"Prix unitaire HT", "prix_unitaire_ht"},
    {"Taux remise", "taux_remise"},
    {"Montant remise", "montant_remise"},
    {"Prix net HT", "prix_net_ht"},
    {"Total HT de la ligne", "total_ligne_ht"},
    {"Total taxes ligne", "total_taxes_ligne"},
    {"Total TTC de la ligne", "total_ligne_ttc"},
    {"N° de lot", "lot_numero"},
    {"N° de série", "numero_serie"},
    {"Date d'expiration", "date_expiration"},
    {"Notes", "notes"},
};

// The list and the form must both exist before the closing `montrer(-1)`, which fills the list and
// enables or disables the buttons, `appliquer_` among them.
LigneDocumentInlineGrid::LigneDocumentInlineGrid(wxWindow* parent, DatabaseWorker& db, std::string lien)
    : ui::Panel(parent),
      db_(db),
      lien_(std::move(lien)) {
    ajouter_ = new ui::Button(this, "+  Ajouter", [this] { ajouter(); });
    retirer_ = new ui::Button(this, "−  Retirer", {.action = [this] { retirer(); }, .habit = ui::Habit::DANGER});
    auto* barre = new wxBoxSizer(wxHORIZONTAL);
    barre->Add(ajouter_);
    barre->Add(retirer_, 0, wxLEFT, FromDIP(6));

    std::vector<ColonneListe> colonnes;
    for (const ChampDef& champ : CHAMPS) colonnes.emplace_back(champ.libelle, champ.colonne, 140, cellule::code);
    liste_ = new VirtualListCtrl(this, {std::move(colonnes)});
    liste_->SetMinSize(FromDIP(wxSize(-1, 180)));
    // Bound to selecting and deselecting alike, since moving from one line to another can raise
    // both; `changer` ignores a call that changes nothing.
    const auto selection = [this](wxListEvent& e) {
        if (!remplit_) changer(static_cast<int>(liste_->selection()));
        e.Skip();
    };
    liste_->Bind(wxEVT_LIST_ITEM_SELECTED, selection);
    liste_->Bind(wxEVT_LIST_ITEM_DESELECTED, selection);

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(barre, 0, wxBOTTOM, FromDIP(6));
    pile->Add(liste_, 0, wxEXPAND | wxBOTTOM, FromDIP(8));
    pile->Add(new ui::Divider(this), 0, wxEXPAND | wxBOTTOM, FromDIP(6));
    pile->Add(creer_formulaire(), 0, wxEXPAND);
    auto* cadre = new wxBoxSizer(wxVERTICAL);
    cadre->Add(pile, 1, wxEXPAND | wxALL, FromDIP(8));
    SetSizer(cadre);
    montrer(-1);
}

// Builds one field for each entry of `CHAMPS`, in that order: 25 fields over three columns give
// nine rows, the last with a single field. The choices are read from the base once, here, and not
// again for each line.
wxWindow* LigneDocumentInlineGrid::creer_formulaire() {
    auto* formulaire = new ui::Panel(this);
    formulaire->SetBackgroundColour(ui::C::SURFACE_ALT);
    auto* grille = new wxFlexGridSizer(3, wxSize(FromDIP(10), FromDIP(2)));
    for (int colonne = 0; colonne < 3; ++colonne) grille->AddGrowableCol(static_cast<std::size_t>(colonne), 1);
    for (const ChampDef& def : CHAMPS) {
        ChampDef champ = fiche::completer(def, LIGNES_DOCUMENTS);
        const bool choix = champ.genre == ChampDef::CHOIX;
        // Unlike on the archive sheets, a required reference can be left at "(aucun)" too.
        if (choix) champ.aucun = "(aucun)";
        champs_.push_back(ChampFiche::creer(
            formulaire, champ, choix ? modeles::choix(db_, LIGNES_DOCUMENTS, champ.colonne) : std::vector<modeles::Choix>()));
        grille->Add(champs_.back()->fenetre(), 1, wxEXPAND);
    }
    appliquer_ = new ui::Button(formulaire, "✓  Appliquer", [this] { appliquer(); });
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(new ui::StaticText(formulaire, "Saisie / édition de la ligne", ui::bold(9), ui::C::TEXT2), 0, wxBOTTOM, FromDIP(6));
    pile->Add(grille, 0, wxEXPAND);
    pile->Add(appliquer_, 0, wxTOP, FromDIP(6));
    auto* cadre = new wxBoxSizer(wxVERTICAL);
    cadre->Add(pile, 1, wxEXPAND | wxALL, FromDIP(8));
    formulaire->SetSizer(cadre);
    return formulaire;
}

// Drops every line held here, with any change not yet written. Stored lines start with empty
// `saisies`, so none of them counts as one to write.
void LigneDocumentInlineGrid::load(const Value& parent) {
    lignes_.clear();
    if (!parent.est_vide())
        for (Row& ligne : modeles::for_parent(db_, LIGNES_DOCUMENTS, lien_, parent)) lignes_.push_back({std::move(ligne), {}});
    montrer(-1);
}

// Refills the fields through `suivre`, so text typed but not yet applied gives way to the values
// of the line.
void LigneDocumentInlineGrid::lecture_seule(bool oui) {
    lecture_seule_ = oui;
    suivre(choisie_);
}

void LigneDocumentInlineGrid::montrer(int choisie) {
    std::vector<Row> lignes;
    for (const Ligne& ligne : lignes_) lignes.push_back(ligne.valeurs);
    // Filling and choosing may raise selection events; with the flag up they are passed over, and
    // `suivre` is called once by hand instead.
    remplit_ = true;
    liste_->set_data(std::move(lignes));
    liste_->choisir(choisie);
    remplit_ = false;
    suivre(choisie);
}

/// The user chose another line: what he typed of the one before is kept, as far as it can be read.
void LigneDocumentInlineGrid::changer(int choisie) {
    if (choisie == choisie_) return;
    // `retenir` must run while `choisie_` still names the line being left. The list is redrawn
    // after the event, not within it, and `choisie_` is read only then, so the redraw shows the
    // newest choice.
    if (retenir()) CallAfter([this] { montrer(choisie_); });
    suivre(choisie);
}

/// Fills the fields from the chosen line; without one they are empty.
void LigneDocumentInlineGrid::suivre(int choisie) {
    choisie_ = choisie;
    // Without a chosen line the fields are read-only, which is what lets `retenir` use `choisie_`
    // as an index once something was typed.
    const bool modifiable = choisie >= 0 && !lecture_seule_;
    ajouter_->Enable(!lecture_seule_);
    retirer_->Enable(modifiable);
    appliquer_->Enable(modifiable);
    for (const auto& champ : champs_) {
        champ->clear_error();
        champ->remplir(choisie < 0 ? Value() : lignes_[static_cast<std::size_t>(choisie)].valeurs[champ->def().colonne]);
        champ->lecture_seule(!modifiable);
    }
}

void LigneDocumentInlineGrid::ajouter() {
    // An unreadable field stops the addition, so its text and its error stay in view.
    if (!appliquer()) return;
    // The new line takes the starting values of the model and has no id, so it counts as one to
    // write even if nothing is typed. With two lines held, it becomes index 2.
    lignes_.push_back({BaseModel(db_, LIGNES_DOCUMENTS).valeurs(), {}});
    montrer(static_cast<int>(lignes_.size()) - 1);
    champs_.front()->controle()->SetFocus();
}

bool LigneDocumentInlineGrid::appliquer() {
    // Redrawing also refills the fields from the line, so they no longer count as modified; those
    // that still do are what makes the result false.
    if (retenir()) montrer(choisie_);
    return std::ranges::none_of(champs_, &ChampFiche::modifie);
}

// All or nothing: if one of three typed fields can't be read, the other two aren't given to the
// line either, though every unreadable one is marked.
bool LigneDocumentInlineGrid::retenir() {
    Row saisies;
    bool lisible = true;
    for (const auto& champ : champs_) {
        champ->clear_error();
        if (!champ->modifie()) continue;
        auto [valeur, erreur] = champ->lire();
        // The `&& false` only lets one statement both mark the field and clear `lisible`.
        if (!erreur.empty()) lisible = champ->set_error(erreur) && false;
        saisies.mettre(champ->def().colonne, std::move(valeur));
    }
    if (!lisible || saisies.empty()) return false;
    Ligne& ligne = lignes_[static_cast<std::size_t>(choisie_)];
    ligne.valeurs.mettre(saisies);
    // Kept apart from the full values, so that a stored line is later saved by its changed columns
    // alone. Successive edits add up here.
    ligne.saisies.mettre(saisies);
    return true;
}

// Needs a chosen line, which the button ensures by being enabled only then. The model is built
// before the `try`, because the refusal message needs its label.
void LigneDocumentInlineGrid::retirer() {
    const auto place = lignes_.begin() + choisie_;
    BaseModel ligne(db_, LIGNES_DOCUMENTS, place->valeurs);
    try {
        // Taking a line out is declared as an update of the document header, not as a deletion.
        const Acte acte("entetes_documents", "UPDATE");
        if (!ligne.est_nouveau())
            db_.bloc([&] {
                // The deletion and the refreshed average cost share one block. A line without a
                // key skips both, having nothing in the base.
                std::ignore = ligne.delete_();  // another station may have been quicker
                cout_moyen::remettre_a_jour(db_);
            });
    } catch (...) {
        // Leaves before the erase, so a refused line stays in the list.
        return refus::montrer(this, refus::SUPPRESSION, ligne.display_label());
    }
    lignes_.erase(place);
    // Later lines have moved up by one, so the old index would now name another line.
    montrer(-1);
}

bool LigneDocumentInlineGrid::modifiees() const {
    // Text still in the fields counts as well, even before it is applied.
    return std::ranges::any_of(lignes_, &Ligne::a_ecrire) || std::ranges::any_of(champs_, &ChampFiche::modifie);
}

// Goes through all lines instead of stopping at the first refusal, so the caller learns of each
// and must undo the block if there is any. Nothing is marked as written here: without a `load`
// after success, new lines would be inserted again by the next call.
std::vector<LigneDocumentInlineGrid::Refus> LigneDocumentInlineGrid::save_all(const Value& parent) {
    if (!appliquer()) return {{choisie_, tr("La valeur doit être numérique.")}};
    std::vector<Refus> refus;
    for (std::size_t i = 0; i < lignes_.size(); ++i) {
        const auto& [valeurs, saisies] = lignes_[i];
        if (!lignes_[i].a_ecrire()) continue;
        // The link is written even if only another column changed: editing the notes of a stored
        // line saves the link and `notes`.
        std::vector<std::string> colonnes = {lien_};
        for (const auto& [colonne, valeur] : saisies) colonnes.push_back(colonne);
        BaseModel ligne(db_, LIGNES_DOCUMENTS, valeurs);
        ligne.mettre(lien_, parent);
        // Checked here for new and stored lines alike, before anything of the line is written; an
        // untouched new line is refused here if its starting designation is empty.
        if (valeurs.est_vide("designation"))
            ligne.refuser("designation", tr("Ce champ est obligatoire."));
        else
            std::ignore = ligne.est_nouveau() ? ligne.save() : ligne.save_columns(colonnes);
        if (!ligne.errors().empty()) refus.push_back({static_cast<int>(i), en_texte(ligne.errors())});
    }
    return refus;
}

}  // namespace archives

/*
 * Ties columns of stored records to fields on the screen, and back again. A page asks for a field
 * through creer; poser builds it, choix supplies the entries of its list and remplir shows the
 * stored value. On saving, lire gathers one set of values per record, and montrer_refus marks the
 * fields whose values came back with errors. MiseEnPage does the layout: it has its Saisies create
 * the fields and places them in a sizer. Fields hold plain pointers to their records, so a record
 * has to outlive its fields.
 */
#include "ui/parametres/saisies.h"

#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/parametres/langues_service.h"
#include "ui/outils/formulaire.h"
#include "utils/langues.h"

#include <algorithm>
#include <utility>

// Records --------------------------------------------------------------------------------------------------------

BaseModel& Saisies::ajouter(BaseModel fiche) {
    // The records sit in a list, not a vector, so that the addresses kept by the fields stay valid
    // as more are added.
    return fiches_.emplace_back(std::move(fiche));
}

void Saisies::ensemble(const std::function<void()>& garnir) {
    // Fields and records are added at the end, so these two sizes mark where this run began and
    // how far to go back.
    const auto champs = champs_.size(), fiches = fiches_.size();
    try {
        garnir();
    } catch (...) {
        // Fields go first, since they point to the records removed next.
        champs_.erase(champs_.begin() + static_cast<std::ptrdiff_t>(champs), champs_.end());
        // A settings record read during the failed run goes too. Its pointer is reset before the
        // removal, so that fiche reads the record anew; one known before the run stays.
        for (; fiches_.size() > fiches; fiches_.pop_back())
            for (BaseModel** connue : {&societe_, &options_})
                if (*connue == &fiches_.back()) *connue = nullptr;
        listes_.clear();  // one may be empty for not having been read
        throw;
    }
}

BaseModel& Saisies::fiche(Reglage::Fiche laquelle) {
    // A reference to the pointer itself: the first request reads the record and stores its
    // address, later ones get the same record.
    BaseModel*& connue = laquelle == Reglage::SOCIETE ? societe_ : options_;
    if (!connue) connue = &ajouter(laquelle == Reglage::SOCIETE ? societe_model::parametres(db_) : societe_model::options(db_));
    return *connue;
}

// Records are assigned in place, so the pointers held by the fields stay good. An added record
// that is still new has no row to read again and keeps its values.
void Saisies::recharger() {
    for (BaseModel& fiche : fiches_) {
        if (&fiche == societe_)
            fiche = societe_model::parametres(db_);
        else if (&fiche == options_)
            fiche = societe_model::options(db_);
        else if (!fiche.est_nouveau())
            fiche.refresh();
    }
    for (const Champ& champ : champs_) remplir(champ);
}

// Fields ---------------------------------------------------------------------------------------------------------

ChampFiche& Saisies::creer(wxWindow* parent, std::string_view colonne, const char* libelle) {
    const Reglage& reglage = reglages::reglage(colonne);
    // A copy, so that another label holds for this field alone and the shared table keeps its own.
    ChampDef def = reglage.champ;
    if (libelle) def.libelle = libelle;
    return poser(parent, fiche(reglage.fiche), def, &reglage);
}

// The record should be one that ajouter returned: lire and recharger go through fiches_, so the
// fields of any other would be shown but not saved.
ChampFiche& Saisies::creer(wxWindow* parent, BaseModel& fiche, const ChampDef& champ) {
    return poser(parent, fiche, champ, nullptr);
}

ChampFiche& Saisies::poser(wxWindow* parent, BaseModel& fiche, const ChampDef& def, const Reglage* reglage) {
    ChampDef complet = fiche::completer(def, fiche.def());
    // A setting with its own reader takes any text, so the field becomes a text box whatever its
    // kind; lire casts to one without checking.
    if (reglage && reglage->lire) complet.genre = ChampDef::TEXTE;
    // This reference holds until the next emplace_back. The ChampFiche is allocated apart and does
    // not move when the vector grows, so callers may keep it.
    Champ& champ = champs_.emplace_back(&fiche, nullptr, reglage, choix(fiche, complet));
    champ.saisie = ChampFiche::creer(parent, complet, champ.choix);
    remplir(champ);
    return *champ.saisie;
}

// Entries written in the definition win over the table that the column refers to; with neither,
// the list is empty. The column must exist in the model of the record.
std::vector<modeles::Choix> Saisies::choix(const BaseModel& fiche, const ChampDef& def) {
    if (def.genre != ChampDef::CHOIX) return {};
    if (std::string_view(def.colonne) == "langue_impression") return langues_service::choix_impression();
    std::vector<modeles::Choix> entrees;
    for (const auto& [valeur, libelle] : def.entrees) entrees.push_back({valeur, libelle});
    const ModelDef* vers = fiche.def().colonne(def.colonne)->vers;
    if (!entrees.empty() || !vers) return entrees;
    // The table is queried when its key is new. Each field then gets a copy of the list.
    const auto [liste, nouvelle] = listes_.try_emplace(vers->table);
    if (nouvelle) {
        // A stored value whose row is no longer active is thus not offered, and remplir replaces
        // it on the screen.
        liste->second = modeles::choix_parmi(db_, *vers, "est_actif = 1");
        // A tax labelled TVA with a default rate of 18.0 reads "TVA (18 %)", since g drops the
        // trailing zeros.
        if (vers == &TYPES_TAXES)
            for (auto& taxe : liste->second)
                taxe.libelle =
                    tr("{libelle} ({taux:g} %)",
                       {{"libelle", taxe.libelle},
                        {"taux", db_.fetch_scalar("SELECT taux_defaut FROM types_taxes WHERE code = ?", {taxe.valeur})}});
    }
    return liste->second;
}

/// A stored value that its list does not offer shows as none, as the default, or as the first entry.
void Saisies::remplir(const Champ& champ) {
    const ChampDef& def = champ.saisie->def();
    const auto offerte = [&](const Value& valeur) {
        return std::ranges::any_of(champ.choix, [&](const auto& c) { return c.valeur.texte() == valeur.texte(); });
    };
    Value valeur = (*champ.fiche)[def.colonne];
    // Adjusted before the list is consulted, so that the replacement has to be among the entries
    // too.
    if (champ.reglage && champ.reglage->ajuster) valeur = champ.reglage->ajuster(valeur);
    if (def.genre == ChampDef::CHOIX && !offerte(valeur)) {
        // With entries A and B and a column default of C, a stored X shows as none if the field
        // allows it; otherwise C is tried, is not offered either, and A is shown.
        valeur = def.aucun ? Value() : champ.fiche->def().colonne(def.colonne)->depart();
        if (!def.aucun && !offerte(valeur) && !champ.choix.empty()) valeur = champ.choix.front().valeur;
    }
    champ.saisie->clear_error();
    champ.saisie->remplir(valeur);
}

ChampFiche& Saisies::champ(std::string_view colonne) const {
    // Fields of added records have no Reglage and are passed over: their columns can repeat, as
    // statut_defaut does for each document type.
    const auto it =
        std::ranges::find_if(champs_, [&](const Champ& c) { return c.reglage && c.reglage->champ.colonne == colonne; });
    if (it == champs_.end()) throw std::invalid_argument("no field for " + std::string(colonne));
    return *it->saisie;
}

Value Saisies::valeur(std::string_view colonne) const {
    const auto it =
        std::ranges::find_if(champs_, [&](const Champ& c) { return c.reglage && c.reglage->champ.colonne == colonne; });
    // Where champ throws, a setting without a field gives an empty value here, and an error in
    // reading is dropped.
    return it == champs_.end() ? Value() : lire(*it).valeur;
}

std::string Saisies::entree(std::string_view colonne) const {
    const auto* choix = dynamic_cast<const ui::Choice*>(champ(colonne).controle());
    return choix ? choix->valeur() : "";
}

void Saisies::activer(std::string_view colonne, bool actif) const {
    champ(colonne).lecture_seule(!actif);
}

// Saving ---------------------------------------------------------------------------------------------------------

fiche::Lecture Saisies::lire(const Champ& champ) {
    if (champ.reglage && champ.reglage->lire)
        return {champ.reglage->lire(dynamic_cast<const ui::TextCtrl*>(champ.saisie->controle())->valeur()), {}};
    return champ.saisie->lire();
}

bool Saisies::modifiees() const {
    return std::ranges::any_of(champs_, [](const Champ& c) { return c.saisie->modifie(); });
}

std::optional<std::vector<reglages_service::Ecriture>> Saisies::lire() {
    std::vector<reglages_service::Ecriture> ecritures;
    refuse_ = nullptr;
    // Going record by record gives one Ecriture for each that has something to write, with all its
    // values together.
    for (BaseModel& fiche : fiches_) {
        Row valeurs;
        for (const Champ& champ : champs_) {
            if (champ.fiche != &fiche) continue;
            champ.saisie->clear_error();
            // A new record has no row yet, so its fields are all taken, even those left as they
            // were shown.
            if (!champ.saisie->modifie() && !fiche.est_nouveau()) continue;
            const auto [valeur, erreur] = lire(champ);
            if (!erreur.empty()) {
                champ.saisie->set_error(erreur);
                // The first refused field is kept, but the loop goes on so that all of them are
                // marked at once.
                if (!refuse_) refuse_ = champ.saisie.get();
            }
            valeurs.mettre(champ.saisie->def().colonne, valeur);
        }
        if (!valeurs.empty()) ecritures.push_back({&fiche, std::move(valeurs)});
    }
    // One unreadable field holds back everything. Nothing changed is another case: the result is
    // then an empty vector, not an empty optional.
    if (refuse_) return {};
    return ecritures;
}

void Saisies::montrer_refus(const std::vector<reglages_service::Ecriture>& ecritures) {
    refuse_ = nullptr;
    // Marks are added here and not cleared; lire clears them on its next pass.
    for (const Champ& champ : champs_)
        for (const auto& [fiche, valeurs, erreurs] : ecritures) {
            const auto erreur = erreurs.find(champ.saisie->def().colonne);
            // The record is compared as well as the column, since several records can have a field
            // for the same column.
            if (fiche != champ.fiche || erreur == erreurs.end()) continue;
            champ.saisie->set_error(erreur->second);
            if (!refuse_) refuse_ = champ.saisie.get();
        }
}

// Layout ---------------------------------------------------------------------------------------------------------

void MiseEnPage::section(std::string_view titre) {
    // The gap of a section already sets its first row apart from a box above.
    sous_une_case_ = false;
    if (!pile_->IsEmpty()) pile_->AddSpacer(ui::a_l_echelle(page_, SETTINGS_GAP_SECTION));
    settings_section(page_, pile_, titre);
}

ui::StaticText* MiseEnPage::legende(std::string_view texte, std::string_view bulle, int pli) {
    return settings_caption(page_, pile_, texte, pli, bulle);
}

void MiseEnPage::rangee(const std::vector<Cellule>& cellules) {
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    // Stays true while the fields of the row are check boxes. A row with labels right after a row
    // of boxes gets twice the usual gap on top.
    bool cases = true;
    for (const Cellule& cellule : cellules) {
        if (!rangee->IsEmpty()) rangee->AddSpacer(ui::a_l_echelle(page_, 10));
        wxWindow* widget = cellule.widget;
        int haut = 0;
        if (cellule.colonne) {
            ChampFiche& champ = saisies_.creer(page_, cellule.colonne, cellule.libelle);
            widget = champ.fenetre();
            cases = cases && champ.def().genre == ChampDef::COCHE;
            if (champ.def().genre == ChampDef::COCHE) {
                // Alone, a box has no neighbour to line up with and just gets a minimum height;
                // beside others, it is lowered by the height of their labels.
                if (cellules.size() == 1)
                    widget->SetMinSize(ui::a_l_echelle(page_, wxSize(-1, 24)));
                else
                    haut = FieldBox::HAUTEUR_ETIQUETTE;  // level with the fields beside it
            }
        }
        widget->SetMinSize({1, widget->GetMinSize().y});  // equal parts, whatever they hold
        rangee->Add(widget, cellule.parts, haut ? int(wxTOP) : int(wxEXPAND), ui::a_l_echelle(page_, haut));
    }
    // Or the label of a field would belong to the box above it.
    if (std::exchange(sous_une_case_, cases) && !cases) pile_->AddSpacer(ui::a_l_echelle(page_, 2 * SETTINGS_GAP_FIELD));
    pile_->Add(rangee, 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(page_, SETTINGS_GAP_FIELD));
}

void MiseEnPage::statuts(const std::vector<std::pair<const char*, const char*>>& types, std::size_t par_rangee,
                         const EntreesDef& entrees) {
    std::vector<Cellule> cellules;
    for (const auto& [code, libelle] : types) {
        // Each type is a record of its own; a code that the database lacks is skipped and leaves
        // no hole in the row.
        auto type = modeles::par_cle(saisies_.db(), TYPES_DOCUMENTS, code);
        if (!type) continue;
        const ChampDef champ(libelle, "statut_defaut", fiche::parmi(entrees));
        // Saisies takes the record over, so its status is saved along with the settings.
        cellules.emplace_back(saisies_.creer(page_, saisies_.ajouter(std::move(*type)), champ).fenetre());
        if (cellules.size() == par_rangee) rangee(std::exchange(cellules, {}));
    }
    // Five types in rows of three give a full row, then two fields and one empty text.
    if (cellules.empty()) return;
    while (cellules.size() < par_rangee) cellules.emplace_back(new ui::StaticText(page_, ""));  // each under one of the row above
    rangee(cellules);
}

void MiseEnPage::poser(wxWindow* widget, int retrait) {
    pile_->Add(widget, 0, wxLEFT, ui::a_l_echelle(page_, retrait));
    pile_->AddSpacer(ui::a_l_echelle(page_, SETTINGS_GAP_FIELD));
    // A lone check box counts like a row of boxes for the spacing of the next row.
    sous_une_case_ = dynamic_cast<wxCheckBox*>(widget);
}

std::vector<MiseEnPage> MiseEnPage::colonnes(int nombre) {
    std::vector<MiseEnPage> pages;
    // Each column tracks its own spacing, but the fields of all go to the same Saisies.
    for (auto* pile : settings_columns(pile_, nombre)) pages.emplace_back(page_, pile, saisies_);
    return pages;
}

/*
 * Edits the pay items an employee has of his own, each with an optional value replacing that of
 * the item. montrer loads them into lues_ and siennes_, ajouter and retirer change siennes_ alone,
 * and ecrire saves only if the two differ. The base salary is kept out of both maps: rafraichir
 * shows it as a locked first row and ecrire adds it on saving. An empty map means that he has no
 * list of his own and follows the common one.
 */
#include "ui/paie/rubriques_employe.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "ui/outils/formulaire.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using paie_service::Rubrique;
using ui::C, ui::ECART;

RubriquesEmploye::RubriquesEmploye(wxWindow* parent, DatabaseWorker& db) : ui::Panel(parent), db_(db) {
    SetBackgroundColour(C::SURFACE);
    rubriques_ = proposees_ = paie_service::rubriques(db, true);
    // rubriques_ stays complete, to look up labels and the base salary; proposees_ backs the
    // choice, position for position, and must not offer the base salary.
    std::erase_if(proposees_, [](const Rubrique& r) { return r.code == paie_service::SALAIRE_DE_BASE; });
    auto* aide = new ui::StaticText(
        this,
        "Rubriques appliquées à cet employé lors de la génération d'un bulletin. Laisser la valeur vide reprend le montant/taux "
        "de "
        "la rubrique ; aucune ligne ici = toutes les rubriques actives s'appliquent. La première que vous ajoutez amène les "
        "autres : "
        "retirez celles qui ne concernent pas cet employé. Le Salaire de base (SB) vient de l'onglet « Poste & Contrat ».",
        ui::font(9), C::TEXT2);
    aide->Wrap(FromDIP(620));

    choix_ = new ui::Choice(this);
    ui::Entrees entrees;
    for (const Rubrique& r : proposees_) entrees.push_back(r.code + " — " + r.libelle);
    // The placeholder can be selected at position 0, but proposees_ is empty then, so the bounds
    // test in ajouter rejects it.
    choix_->remplir(entrees.empty() ? ui::Entrees{"(aucune rubrique)"} : entrees);
    choix_->SetMinSize(FromDIP(wxSize(280, -1)));
    valeur_ = new ui::TextCtrl(this, "", wxTE_RIGHT | wxTE_PROCESS_ENTER);
    valeur_->SetMinSize(FromDIP(wxSize(90, -1)));
    valeur_->Bind(wxEVT_TEXT_ENTER, [this](wxCommandEvent&) { ajouter(); });
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* element, int part = 0) {
        rangee->Add(element, part, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ECART));
    };
    poser(choix_, 1);
    poser(valeur_);
    poser(new ui::StaticText(this, a_traduire("valeur (optionnel)"), ui::font(9), C::TEXT2));
    poser(new ui::Button(this, "+  Ajouter", [this] { ajouter(); }));
    poser(new ui::Button(this, "Retirer la ligne sélectionnée",
                         {.action = [this] { retirer(); }, .habit = ui::Habit::DANGER, .icone = "delete"}));

    liste_ =
        new VirtualListCtrl(this, {.colonnes = {{"Rubrique", "rubrique", 260},
                                                {"Type", "type_rubrique", 110},
                                                {"Valeur appliquée", "valeur", 200, {cellule::texte.texte, Alignement::DROITE}}},
                                   .couleur = [](const Row& ligne) { return ligne.vrai("fige") ? C::TEXT2 : wxColour(); },
                                   .modele = &RUBRIQUES_PAIE});
    liste_->SetMinSize(FromDIP(wxSize(-1, 140)));
    // Delete removes the selected line. Other keys are skipped so that the list still handles
    // arrows and the like.
    liste_->Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& e) {
        if (e.GetKeyCode() == WXK_DELETE)
            retirer();
        else
            e.Skip();
    });

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(sep_label(this, "Rubriques de paie propres à cet employé"), 0, wxEXPAND | wxBOTTOM, FromDIP(6));
    pile->Add(aide, 0, wxEXPAND | wxBOTTOM, FromDIP(ECART));
    pile->Add(rangee, 0, wxEXPAND | wxBOTTOM, FromDIP(6));
    pile->Add(liste_, 1, wxEXPAND);
    SetSizer(pile);
}

// The pointer goes into rubriques_, which is filled once in the constructor, so it holds as long
// as that vector is left alone. It is null for a code missing from it, which an employee's stored
// list may contain; callers must test it.
const Rubrique* RubriquesEmploye::trouver(const std::string& code) const {
    const auto r = std::ranges::find(rubriques_, code, &Rubrique::code);
    return r == rubriques_.end() ? nullptr : &*r;
}

// An empty stored value becomes nullopt, meaning the item's own value, whereas a stored 0 is a
// real override of zero. Both maps start equal, so modifiees is false until the user changes
// something.
void RubriquesEmploye::montrer(const std::string& employe) {
    lues_.clear();
    for (const Row& r : modeles::for_parent(db_, EMPLOYES_RUBRIQUES_PAIE, "employe_code", employe))
        if (r.texte("rubrique_code") != paie_service::SALAIRE_DE_BASE)
            lues_[r.texte("rubrique_code")] = r.est_vide("valeur") ? std::nullopt : std::optional(r.reel("valeur"));
    siennes_ = lues_;
    rafraichir();
}

// Changes only what the locked row displays; the amount is not part of modifiees and is not
// written here.
void RubriquesEmploye::montrer_salaire(double salaire) {
    salaire_ = salaire;
    rafraichir();
}

void RubriquesEmploye::ecrire(const std::string& employe) const {
    if (!modifiees()) return;
    std::vector<Row> lignes;
    for (const auto& [code, valeur] : siennes_)
        lignes.push_back({{"rubrique_code", code}, {"valeur", valeur ? Value(*valeur) : Value()}});
    // As his list replaces the common one, it must name the base salary too, without a value since
    // that comes from the contract. One item of his own thus gives two rows. An emptied list gives
    // none, not even this one, which returns him to the common list.
    if (!lignes.empty()) lignes.push_back({{"rubrique_code", paie_service::SALAIRE_DE_BASE}, {"valeur", nullptr}});
    modeles::reecrire(db_, EMPLOYES_RUBRIQUES_PAIE, {{"employe_code", employe}}, lignes);
}

void RubriquesEmploye::ajouter() {
    const int i = choix_->GetSelection();
    if (i < 0 || i >= std::ssize(proposees_)) return choix_->SetFocus();
    const std::string saisie(rogner(valeur_->valeur()));
    const auto valeur = lire_saisie(saisie);
    // An empty entry is accepted and means no override; only text that can't be read as a number
    // is refused.
    if (!saisie.empty() && !valeur) {
        ui::messageBox("Valeur de dérogation invalide.", "Erreur", wxOK | wxICON_WARNING, this);
        valeur_->SetFocus();
        return valeur_->SelectAll();
    }
    if (siennes_.empty())  // his list replaces the common one: his contributions would go
        for (const Rubrique& r : proposees_) siennes_[r.code];
    // Adds the item, or changes its value if it is already there. With four items on offer and an
    // empty list, adding the second with 5000 leaves four entries: three without a value and the
    // second at 5000.
    siennes_[proposees_[static_cast<std::size_t>(i)].code] = valeur;
    valeur_->mettre("");
    rafraichir();
}

void RubriquesEmploye::retirer() {
    const Row* choisie = liste_->get_selected();
    if (!choisie) return;
    if (choisie->vrai("fige")) {
        ui::messageBox(
            "Le Salaire de base est en lecture seule : il reflète automatiquement le champ de l'onglet « Poste & Contrat ».",
            "Salaire de base", wxOK | wxICON_INFORMATION, this);
        return;
    }
    // Removing the last entry leaves the map empty, so the common list applies again and the next
    // addition brings back all the items on offer.
    siennes_.erase(choisie->texte("code"));
    rafraichir();
}

void RubriquesEmploye::rafraichir() {
    // May be null if the base salary is not among the items read; the row is still shown, with a
    // default label and the type GAIN.
    const Rubrique* base = trouver(paie_service::SALAIRE_DE_BASE);
    std::vector<Row> lignes = {
        {{"code", paie_service::SALAIRE_DE_BASE},
         {"rubrique",
          paie_service::SALAIRE_DE_BASE + (" — " + (base && !base->libelle.empty() ? base->libelle : tr("Salaire de base")))},
         {"type_rubrique", base ? base->type : "GAIN"},
         {"valeur", affichage::montant(salaire_) + " " + tr("(lecture seule)")},
         {"fige", 1}}};
    // The rows follow in code order, that of the map. Without an override the item's own value is
    // shown and marked as such; an unknown code gets an empty label and 0, and can still be
    // removed.
    for (const auto& [code, valeur] : siennes_) {
        const Rubrique* r = trouver(code);
        lignes.push_back({{"code", code},
                          {"rubrique", code + " — " + (r ? r->libelle : "")},
                          {"type_rubrique", r ? r->type : ""},
                          {"valeur", valeur ? affichage::quantite(*valeur, 6)
                                            : affichage::quantite(r ? r->valeur : 0, 6) + " " + tr("(valeur de la rubrique)")},
                          {"fige", 0}});
    }
    liste_->set_data(std::move(lignes));
}

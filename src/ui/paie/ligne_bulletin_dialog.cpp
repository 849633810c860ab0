/*
 * Enters or corrects one line of a payslip. Choosing a pay item sets the label and computes base,
 * rate and amount in the context of the employee and the other lines; changing the base or the
 * rate afterwards sets the amount to their product when neither is zero. All this happens in the
 * fields alone: ligne_ receives them in valider(), once the checks have passed, just before the
 * dialog ends with wxID_OK.
 */
#include "ui/paie/ligne_bulletin_dialog.h"

#include "base/nombres.h"
#include "ui/outils/formulaire.h"
#include "utils/langues.h"

using namespace fiche;
using namespace paie_service;

// Without a `ligne` the dialog starts a new one. An existing line is copied into ligne_, so what
// has no field here, such as its type and order, is kept unless valider() replaces it.
LigneBulletinDialog::LigneBulletinDialog(wxWindow* parent, DatabaseWorker& db, std::string_view employe_code,
                                         const std::optional<Ligne>& ligne, const std::vector<Ligne>& autres)
    : Dialog(parent, ligne ? "Modifier la ligne" : "Ajouter une ligne"),
      contexte_(db, employe_code, autres),
      rubriques_(rubriques(db)),
      ligne_(ligne.value_or(Ligne())) {
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    const auto obligatoire = [](ChampDef& c) { c.obligatoire = true; };
    std::vector<modeles::Choix> entrees;
    for (const Rubrique& r : rubriques_) entrees.push_back({r.code, r.code + " — " + r.libelle});
    choix_ = ChampFiche::creer(corps, {"Rubrique", "", parmi({}), obligatoire, aucun("(aucune rubrique définie)")}, entrees);
    libelle_ = ChampFiche::creer(corps, {"Libellé", "", obligatoire}, {});
    base_ = ChampFiche::creer(corps, {"Base", "", fiche::montant, si_vide(0)}, {});
    taux_ = ChampFiche::creer(corps, {"Taux %", "", [](ChampDef& c) { c.genre = ChampDef::NOMBRE; }, si_vide(0)}, {});
    montant_ = ChampFiche::creer(corps, {"Montant", "", fiche::montant, si_vide(0), obligatoire}, {});
    auto* recalculer = new ui::Button(corps, "∑ Recalculer", [this] { this->recalculer(); });
    auto* aide =
        new ui::StaticText(corps,
                           "Le montant reste saisissable : « Recalculer » applique le mode\nde calcul de la rubrique, il ne "
                           "s'impose pas.",
                           ui::font(9), ui::C::TEXT2);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(choix_->fenetre(), 0, wxEXPAND);
    pile->Add(libelle_->fenetre(), 0, wxEXPAND);
    pile->Add(form_row({base_->fenetre(), taux_->fenetre()}), 0, wxEXPAND);
    pile->Add(recalculer, 0, wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(montant_->fenetre(), 0, wxEXPAND);
    pile->Add(aide, 0, wxEXPAND);
    corps->SetSizer(pile);
    corps->SetMinSize(FromDIP(wxSize(440, -1)));
    composer(new ui::Entete(this, ligne ? "Modifier la ligne" : "Ajouter une ligne"), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, "✓  Valider", {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE})});

    choix_->sur_changement([this] { choisir(); });
    if (ligne) {
        choix_->remplir(ligne->rubrique);
        libelle_->remplir(ligne->libelle);
        base_->remplir(ligne->base);
        taux_->remplir(ligne->taux);
        montant_->remplir(ligne->montant);
        montant_->controle()->SetFocus();
    } else if (!rubriques_.empty()) {
        // Proposes the first pay item that none of the other lines uses: with items A, B, C and
        // lines A and C, it is B. When all are used it falls back on the first, so an item may
        // occur twice.
        const auto absente = std::ranges::find_if(
            rubriques_, [&](const Rubrique& r) { return std::ranges::find(autres, r.code, &Ligne::rubrique) == autres.end(); });
        choix_->remplir((absente == rubriques_.end() ? rubriques_.begin() : absente)->code);
        choisir();
        choix_->controle()->SetFocus();
    }
    // Half a month is half the rate: the amount follows, and may still be typed.
    for (ChampFiche* champ : {base_.get(), taux_.get()})
        champ->sur_changement([this] {
            // These handlers are attached after the fields are filled, so opening a line whose
            // amount was corrected by hand does not compute it anew.
            const double base = base_->valeur().reel(), taux = taux_->valeur().reel();
            // A zero base or rate leaves the amount alone, since the product would wipe out one
            // that was typed directly. A base of 350000 at 50 % gives 175000.
            if (base != 0 && taux != 0) montant_->mettre(arrondi(base * taux / 100, 2));
        });
}

const Rubrique* LigneBulletinDialog::rubrique() const {
    // Null when the choice matches no known pay item, as with a line whose item is gone. The
    // pointer leads into rubriques_ and holds as long as that vector is unchanged.
    const auto r = std::ranges::find(rubriques_, choix_->valeur().texte(), &Rubrique::code);
    return r == rubriques_.end() ? nullptr : &*r;
}

void LigneBulletinDialog::choisir() {
    if (!rubrique()) return;
    libelle_->mettre(rubrique()->libelle);
    recalculer();
}

/// What can't be computed leaves the amount, and says why.
void LigneBulletinDialog::recalculer() {
    if (!rubrique()) return;
    montant_->clear_error();
    try {
        // The computation comes before the first field is written, so when it throws, base and
        // rate keep their values as well.
        const Montant m = calculer_ligne(*rubrique(), contexte_);
        base_->mettre(m.base);
        taux_->mettre(m.taux);
        // The amount is written last, so that it prevails over the product that the handlers of
        // base and rate may have put there.
        montant_->mettre(m.montant);
    } catch (const FormuleInvalide& e) {
        montant_->set_error(e.what());
    }
}

void LigneBulletinDialog::valider() {
    for (auto* champ : {&choix_, &libelle_, &base_, &taux_, &montant_}) (*champ)->clear_error();
    if (rubriques_.empty()) {
        ui::messageBox("Aucune rubrique de paie n'est définie.\n\nCréez-en dans RH & Paie ▸ Rubriques de paie.",
                       "Rubrique manquante", wxOK | wxICON_WARNING, this);
        return;
    }
    const auto refuser = [](ChampFiche& champ, const std::string& message) {
        champ.set_error(message);
        champ.controle()->SetFocus();
    };
    // Only a new line has to have a pay item. One that came with a code passes even if that item
    // is no longer found, and then keeps its code, type, order and patronale.
    if (!rubrique() && ligne_.rubrique.empty()) return refuser(*choix_, tr("Choisissez une rubrique dans la liste."));
    const std::string libelle = libelle_->valeur().texte();
    if (libelle.empty()) return refuser(*libelle_, tr("Le libellé est obligatoire."));
    // Every number is checked before ligne_ is touched, so a refusal leaves the line as it was;
    // the first bad field gets the message and the focus.
    for (auto* champ : {&base_, &taux_, &montant_})
        if (const auto lu = (*champ)->lire(); !lu.erreur.empty()) return refuser(**champ, lu.erreur);
    ligne_.libelle = libelle;
    ligne_.base = base_->valeur().reel();
    ligne_.taux = taux_->valeur().reel();
    ligne_.montant = montant_->valeur().reel();
    if (const Rubrique* r = rubrique()) {  // a line may be older than its pay item
        // These are taken again from the pay item even if the choice did not change, so an old
        // line picks up its present type and order.
        ligne_.rubrique = r->code;
        ligne_.type = r->type;
        ligne_.ordre = r->ordre;
        ligne_.patronale = r->patronale;
    }
    EndModal(wxID_OK);
}

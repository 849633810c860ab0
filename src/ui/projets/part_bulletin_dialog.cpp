/*
 * Asks how much of one or several payslips goes to a project, as a percentage or as time out of a
 * total. A new unit goes through changer_unite(), which resets the fields, then suivre(), which
 * adapts them and refreshes the preview; typing refreshes it too. The preview and valider() both
 * take the entry from lire(), and valider() keeps it in saisie before closing. The default total,
 * the preview and the cost need a single payslip, so they are absent when there are several.
 */
#include "ui/projets/part_bulletin_dialog.h"

#include "base/nombres.h"
#include "services/droits/rbac.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/formulaire.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>

using namespace parts_bulletins;

namespace {

class PartBulletinDialog : public ui::Dialog {
public:
    PartBulletinDialog(wxWindow* parent, DatabaseWorker& db, const std::vector<std::int64_t>& bulletins, const Row& actuelle)
        : Dialog(parent, bulletins.size() > 1 ? tr("Temps passé sur le projet — {n} bulletins", {{"n", bulletins.size()}})
                                              : tr("Temps passé sur le projet")),
          db_(db),
          seul_(bulletins.size() == 1 ? bulletins.front() : 0),
          cout_(seul_ && peut_voir_rentabilite() ? std::optional(lire_cout(db, seul_)) : std::nullopt) {
        SetBackgroundColour(ui::C::SURFACE);
        auto* corps = new ui::Panel(this);
        auto* boite = new FieldBox(corps, "Saisir la part en");
        ui::Entrees unites;
        for (const Unite& u : UNITES) unites.emplace_back(u.libelle);
        boite->poser(unite_ = new ui::Choice(boite, unites));
        valeur_ = new FormField(corps, "Temps passé", {.obligatoire = true, .a_droite = true});
        total_ = new FormField(corps, "Sur un total de", {.indice = seul_ ? "" : "jours ouvrés", .a_droite = true});
        apercu_ = new ui::StaticText(corps, "", ui::bold(10));
        auto* note = new ui::StaticText(
            corps,
            "La part de tous les projets réunis ne peut pas dépasser 100 % du bulletin ; le reste correspond au temps "
            "passé hors projets.",
            ui::font(9), ui::C::TEXT2);
        note->Wrap(FromDIP(480));
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(form_row({boite, valeur_, total_}), 0, wxEXPAND);
        pile->Add(apercu_, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        pile->Add(note, 0, wxEXPAND);
        pile->SetMinSize(FromDIP(wxSize(500, -1)));
        corps->SetSizer(pile);
        composer(new ui::Entete(this, "Temps passé sur le projet"), corps,
                 {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
                  new ui::Button(this, "✓  Valider", {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE})});

        // A part without a unit is taken as a percentage; a code that is not in UNITES falls back
        // on the first unit.
        const auto choisie = std::ranges::find(UNITES, actuelle.texte("unite_temps", "POURCENT"), &Unite::code);
        unite_->SetSelection(choisie == UNITES.end() ? 0 : static_cast<int>(choisie - UNITES.begin()));
        // Puts back the values entered before, in their own unit. A percentage that was never
        // entered starts at 100, the whole payslip.
        if (unite().par_jour) {
            ecrire(valeur_, actuelle.reel("temps_passe"));
            ecrire(total_, actuelle.reel("temps_total"));
        } else {
            ecrire(valeur_, actuelle.reel("pourcentage", 100));
        }
        unite_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { changer_unite(); });
        // Bound after the first values are written, so filling the fields does not compute the
        // preview; suivre() does it once just below.
        for (FormField* champ : {valeur_, total_}) champ->ctrl()->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { montrer_apercu(); });
        suivre();
        valeur_->ctrl()->SetFocus();
        valeur_->ctrl()->SelectAll();
    }

    // Filled by valider(), even when it then refuses the entry, so it is to be read only after
    // ShowModal() gave wxID_OK.
    Saisie saisie;

private:
    static double lire_cout(DatabaseWorker& db, std::int64_t bulletin) {
        return db.fetch_scalar("SELECT salaire_brut + cotisations_patronales FROM bulletins_paie WHERE id = ?", {bulletin})
            .reel();
    }
    // Without a selection the index is -1, which is brought up to the first unit.
    const Unite& unite() const { return UNITES[static_cast<std::size_t>(std::max(unite_->GetSelection(), 0))]; }
    // Zero is written as an empty field, which lire() reads back as 0.
    static void ecrire(FormField* champ, double valeur) { champ->mettre(valeur ? affichage::quantite(valeur, 4) : ""); }
    // An empty or unreadable field counts as 0: valider() refuses it as a value, and as a total it
    // means that none was given.
    static double lire(const FormField* champ) { return lire_saisie(champ->valeur()).value_or(0); }
    Saisie lire() const {
        const double total = lire(total_);
        return {unite().code, lire(valeur_), unite().par_jour && total ? std::optional(total) : std::nullopt};
    }

    void changer_unite() {
        // A number typed in the former unit means nothing in the new one: time starts empty, a
        // percentage at 100.
        ecrire(valeur_, unite().par_jour ? 0 : 100);
        // Several payslips have no common default, so their total is left empty.
        ecrire(total_, seul_ && unite().par_jour ? total_defaut(db_, seul_, unite().code) : 0);
        suivre();
        valeur_->ctrl()->SetFocus();
    }
    void suivre() {
        valeur_->set_label(unite().par_jour ? "Temps passé" : "Part en %");
        // par_jour is a number, and 0 marks a unit that is not time: the total is then hidden, and
        // lire() ignores it.
        total_->Show(unite().par_jour > 0);
        total_->GetParent()->Layout();
        montrer_apercu();
    }

    // With a cost of 400,000 and a part of 25 %, the preview adds an imputed cost of 400,000 × 25
    // / 100 = 100,000. While the entry is incomplete, calculer() may throw an ErreurMetier: the
    // text then stays empty, without a message in the middle of typing.
    void montrer_apercu() {
        std::string texte;
        if (seul_) try {
                const double part = calculer(db_, seul_, lire()).pourcentage;
                texte = tr("= {pct} % du bulletin", {{"pct", affichage::quantite(part, 1)}});
                if (cout_)
                    texte += "  →  " + tr("coût imputé : {montant}", {{"montant", affichage::montant(*cout_ * part / 100)}});
            } catch (const ErreurMetier&) {  // not yet an entry
            }
        apercu_->SetLabelText(texte);
    }

    // Checks from the simplest to the most particular, stopping at the first fault with the dialog
    // still open. An empty value is refused as not positive, 120 as a percentage is too much, and
    // 6 out of a total of 5 is too long. Without a total the last test is skipped.
    void valider() {
        valeur_->clear_error();
        saisie = lire();
        if (saisie.valeur <= 0) return valeur_->set_error(tr("Saisissez une valeur positive."));
        if (!unite().par_jour && saisie.valeur > 100) return valeur_->set_error(tr("100 % au maximum."));
        if (saisie.total && saisie.valeur > *saisie.total) return valeur_->set_error(tr("Supérieur au total de la période."));
        EndModal(wxID_OK);
    }

    DatabaseWorker& db_;
    // 0 stands for several payslips. It is declared before cout_, whose initial value depends on
    // it, and members are built in the order of their declaration.
    const std::int64_t seul_;           // the payslip, when there is only one
    // Empty as well when there are several payslips; the preview then shows no amount.
    const std::optional<double> cout_;  // to the employer, for who may see it
    ui::Choice* unite_;
    FormField *valeur_, *total_;
    ui::StaticText* apercu_;
};

}  // namespace

// No value when the user gives up, which the caller can thus tell from an entry.
std::optional<Saisie> demander_part(wxWindow* parent, DatabaseWorker& db, const std::vector<std::int64_t>& bulletins,
                                    const Row& actuelle) {
    PartBulletinDialog dialogue(parent, db, bulletins, actuelle);
    return dialogue.ShowModal() == wxID_OK ? std::optional(dialogue.saisie) : std::nullopt;
}

/*
 * Asks when a contract ends and why, and leaves the answers in `effet` and `motif`, to be read
 * once the dialog has closed with wxID_OK. Nothing is saved here.
 */
#include "ui/abonnements/resiliation_dialog.h"

#include "utils/langues.h"

ResiliationDialog::ResiliationDialog(wxWindow* parent, const std::optional<Date>& fin_engagement)
    : Dialog(parent, "Résilier l'abonnement") {
    aide_ = "abonnements";
    auto* corps = new ui::Panel(this);
    std::string explication =
        tr("Les périodes commencées avant la date d'effet restent dues ; les suivantes ne seront plus facturées.");
    if (fin_engagement)
        explication +=
            "\n\n" + tr("Ce contrat est engagé jusqu'au {date} : sa résiliation ne peut pas prendre effet avant le lendemain.",
                        {{"date", fmt_date(fin_engagement->texte())}});
    auto* note = new ui::StaticText(corps, explication);
    note->Wrap(FromDIP(440));
    auto* boite = new FieldBox(corps, "Date d'effet", true);
    auto* date = new ui::DatePicker(boite);
    boite->poser(date);
    const Date aujourdhui = Date::aujourdhui();
    // Proposes the first day after the engagement: engaged until 31 March, a dialog opened on 10
    // or 31 March starts at 1 April. With no engagement, or one already over, it starts at today.
    date->mettre((fin_engagement && *fin_engagement >= aujourdhui ? fin_engagement->plus_jours(1) : aujourdhui).texte());
    auto* champ = new FormField(corps, "Motif");
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(note, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::MARGE));
    pile->Add(boite, 0, wxEXPAND);
    pile->Add(champ, 0, wxEXPAND);
    corps->SetSizer(pile);
    // Captures the control pointers by value, because it runs after the constructor has returned
    // and its locals are gone.
    const auto resilier = [=, this] {
        effet = Date::lire(date->valeur());
        // Without a date the dialog stays open, with the error on its field.
        if (!effet) {
            boite->set_error(tr("Indiquez la date d'effet de la résiliation."));
            return date->SetFocus();
        }
        motif = champ->valeur();
        EndModal(wxID_OK);
    };
    composer(new ui::Entete(this, "Résilier l'abonnement"), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, "Résilier", {.action = resilier, .habit = ui::Habit::DANGER})});
    date->SetFocus();
}

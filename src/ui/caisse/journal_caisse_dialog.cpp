#include "ui/caisse/journal_caisse_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/database_worker.h"
#include "impression/tableau_imprime.h"
#include "services/caisse/journal_caisse.h"
#include "services/caisse/sessions_caisse.h"
#include "ui/outils/apercu_tableau.h"
#include "ui/outils/formulaire.h"
#include "utils/langues.h"

using journal_caisse::Journal;

namespace {

std::string montant(double valeur) {
    return milliers(nombre_en_texte(valeur, 2));
}

std::string type(const std::string& code) {
    if (code == sessions_caisse::ENTREE) return tr("Entrée");
    if (code == sessions_caisse::SORTIE) return tr("Sortie");
    return code == "ECART" ? tr("Écart") : tr("Fonds");
}

TableauImprime tableau(const Journal& journal, const std::string& caisse, const std::string& debut, const std::string& fin) {
    const langues::PourImpression en_langue_d_impression;
    TableauImprime t{.titre = tr("JOURNAL DE CAISSE — {caisse}", {{"caisse", majuscules(caisse)}}),
                     .sous_titre = tr("Période du {debut} au {fin}", {{"debut", fmt_date(debut)}, {"fin", fmt_date(fin)}}),
                     .colonnes = {{tr("Date"), 85},
                                  {tr("Type"), 45, Alignement::CENTRE},
                                  {tr("Libellé"), 205},
                                  {tr("Bénéficiaire"), 90},
                                  {tr("Mode"), 50},
                                  {tr("Montant"), 80, Alignement::DROITE},
                                  {tr("Solde après"), 85, Alignement::DROITE}},
                     .figures = {{tr("Solde d'ouverture"), montant(journal.solde_ouverture)},
                                 {tr("Total entrées"), montant(journal.total_entrees)},
                                 {tr("Total sorties"), montant(journal.total_sorties)},
                                 {tr("Écarts / fonds"), montant(journal.total_ecarts + journal.total_fonds)},
                                 {tr("Solde de clôture"), montant(journal.solde_cloture)}}};
    for (const auto& l : journal.lignes)
        t.lignes.push_back({fmt_date(l.date, true), type(l.type), l.libelle, l.beneficiaire, l.mode_paiement, montant(l.montant),
                            montant(l.solde_apres)});
    return t;
}

}  // namespace

JournalCaisseDialog::JournalCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t caisse_id, const std::string& debut,
                                         const std::string& fin)
    : Dialog(parent, "Journal de caisse"),
      db_(db),
      caisse_id_(caisse_id),
      caisse_(db.fetch_scalar("SELECT libelle FROM caisses WHERE id = ?", {caisse_id}).texte()) {
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    const auto jour = [&](const char* libelle, ui::DatePicker*& champ, const std::string& date) {
        auto* boite = new FieldBox(corps, libelle);
        boite->poser(champ = new ui::DatePicker(boite));
        champ->mettre(date);
        return boite;
    };
    const std::string aujourd_hui = aujourdhui();
    auto* du = jour("Du", du_, debut.empty() ? aujourd_hui.substr(0, 8) + "01" : debut);
    auto* au = jour("Au", au_, fin.empty() ? aujourd_hui : fin);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(
        new ui::StaticText(corps, "Journal de caisse (tiroir) — indépendant de la comptabilité.", ui::font(10), ui::C::TEXT2), 0,
        wxBOTTOM, FromDIP(ui::MARGE));
    pile->Add(form_row({du, au}), 0, wxEXPAND);
    corps->SetSizer(pile);
    composer(new ui::Entete(this, tr("Journal de caisse — {caisse}", {{"caisse", caisse_}})), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, "Générer le PDF", {.action = [this] { imprimer(); }, .habit = ui::Habit::PRIMAIRE})});
    CentreOnParent();
}

void JournalCaisseDialog::imprimer() {
    const std::string debut = du_->valeur(), fin = au_->valeur();
    if (debut.empty() || fin.empty() || debut > fin) {
        ui::messageBox("Période invalide : la date de fin doit être postérieure ou égale à la date de début.",
                       "Journal de caisse", wxOK | wxICON_WARNING, this);
        return;
    }
    try {
        apercu_tableau(this, db_, tableau(journal_caisse::lire(db_, caisse_id_, debut, fin), caisse_, debut, fin));
    } catch (const std::exception& e) {
        ui::messageBox(tr("Erreur lors du calcul du journal :\n{e}", {{"e", e.what()}}), "Journal de caisse", wxOK | wxICON_ERROR,
                       this);
    }
}

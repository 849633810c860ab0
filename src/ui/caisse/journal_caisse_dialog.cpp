/*
 * Asks for a period and shows the cash journal of one till as a PDF table. The constructor looks
 * up the name of the till and fills in both dates; imprimer() checks them, reads the journal, has
 * tableau() lay it out, and opens the preview. The dialog does not close afterwards, so another
 * period can be tried.
 */
#include "ui/caisse/journal_caisse_dialog.h"

#include "base/dates.h"
#include "base/tableau.h"
#include "base/textes.h"
#include "db/database_worker.h"
#include "services/caisse/journal_caisse.h"
#include "services/caisse/sessions_caisse.h"
#include "ui/outils/apercu_tableau.h"
#include "ui/outils/formulaire.h"
#include "utils/langues.h"

using journal_caisse::Journal;

namespace {

// Any code other than the three tested here is shown as a float, "Fonds".
std::string type(const std::string& code) {
    if (code == sessions_caisse::ENTREE) return tr("Entrée");
    if (code == sessions_caisse::SORTIE) return tr("Sortie");
    return code == "ECART" ? tr("Écart") : tr("Fonds");
}

Tableau tableau(const Journal& journal, const std::string& caisse, const std::string& debut, const std::string& fin) {
    // Must be alive while the texts below are translated: it puts tr() in the language of printed
    // papers until the function returns.
    const langues::PourImpression en_langue_d_impression;
    // Builds one summary figure under the table's heading. Differences and floats share a single
    // figure: -500 and 20,000 would show as 19,500.
    const auto figure = [](const char* libelle, double montant) { return FigureTableau{tr(libelle), montant, Donnee::MONTANT}; };
    Tableau t{.titre = tr("JOURNAL DE CAISSE — {caisse}", {{"caisse", majuscules(caisse)}}),
              .sous_titre = tr("Période du {debut} au {fin}", {{"debut", fmt_date(debut)}, {"fin", fmt_date(fin)}}),
              .colonnes = {{"date", a_traduire("Date"), Donnee::INSTANT, 85},
                           {a_traduire("Type"), 45, Alignement::CENTRE},
                           {a_traduire("Libellé"), 205},
                           {a_traduire("Bénéficiaire"), 90},
                           {a_traduire("Mode"), 50},
                           {"montant", a_traduire("Montant"), Donnee::MONTANT, 80},
                           {"solde_apres", a_traduire("Solde après"), Donnee::MONTANT, 85}},
              .figures = {figure(a_traduire("Solde d'ouverture"), journal.solde_ouverture),
                          figure(a_traduire("Total entrées"), journal.total_entrees),
                          figure(a_traduire("Total sorties"), journal.total_sorties),
                          figure(a_traduire("Écarts / fonds"), journal.total_ecarts + journal.total_fonds),
                          figure(a_traduire("Solde de clôture"), journal.solde_cloture)}};
    for (const auto& l : journal.lignes)
        t.lignes.push_back({l.date, type(l.type), l.libelle, l.beneficiaire, l.mode_paiement, l.montant, l.solde_apres});
    return t;
}

}  // namespace

JournalCaisseDialog::JournalCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t caisse_id, const std::string& debut,
                                         const std::string& fin)
    : Dialog(parent, "Journal de caisse"),
      db_(db),
      caisse_id_(caisse_id),
      caisse_(db.fetch_scalar("SELECT libelle FROM caisses WHERE id = ?", {caisse_id}).texte()) {
    aide_ = "caisse-session";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    // Makes a labelled date field and stores the picker through the reference, so the member is
    // set before the box is returned.
    const auto jour = [&](const char* libelle, ui::DatePicker*& champ, const std::string& date) {
        auto* boite = new FieldBox(corps, libelle);
        boite->poser(champ = new ui::DatePicker(boite));
        champ->mettre(date);
        return boite;
    };
    const std::string aujourd_hui = aujourdhui();
    // Each bound has its own default. The first eight characters of today's date are the year and
    // month with their dashes, so adding "01" gives the first of the current month; the end
    // defaults to today.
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
    // Comparing the texts compares the dates, because they run from year to day with fixed widths.
    // Equal dates pass and give the journal of a single day.
    if (debut.empty() || fin.empty() || debut > fin) {
        ui::messageBox("Période invalide : la date de fin doit être postérieure ou égale à la date de début.",
                       "Journal de caisse", wxOK | wxICON_WARNING, this);
        return;
    }
    try {
        // Reading, layout and preview are all inside the try, so a failure in any of them ends in
        // the message below and the chosen dates remain.
        apercu_tableau(this, db_, tableau(journal_caisse::lire(db_, caisse_id_, debut, fin), caisse_, debut, fin));
    } catch (const std::exception& e) {
        ui::messageBox(tr("Erreur lors du calcul du journal :\n{e}", {{"e", e.what()}}), "Journal de caisse", wxOK | wxICON_ERROR,
                       this);
    }
}

/*
 * Pays the salary of a payslip, or deletes the payslip, asking the user before either. Both ways
 * to pay lead to `payer`, which reads what is due and then settles by advances, finds nothing left
 * to pay, or asks for confirmation and records the payment. It returns what the service gives for
 * the payment, and an empty string in all other cases, errors included: they are shown here and do
 * not reach the caller. Deleting checks the right first, then the payments attached, and hands the
 * service the very list the user has seen. The writing itself is left to the services.
 */
#include "ui/paie/actions_bulletin.h"

#include "base/dates.h"
#include "modules/devise.h"
#include "services/paie/bulletins_service.h"
#include "services/reglements/tresorerie_service.h"
#include "ui/documents/demander_accord.h"
#include "ui/outils/refus.h"
#include "ui/outils/widgets.h"
#include "utils/langues.h"

using bulletins_service::Du;
using paie_service::francs;

static constexpr const char* PAIEMENT = "Paiement automatique";

namespace {

/// How the amount comes about, line by line, and whether to pay it now.
bool confirmer(wxWindow* parent, DatabaseWorker& db, const std::string& numero, const Du& du, bool automatique) {
    // Nothing is written from this dialog: it only reads the name of the payment mode, and its
    // answer decides whether `payer` goes on.
    const char* titre = automatique ? "Paiement automatique du salaire" : "Payer un salaire";
    ui::Dialog dialogue(parent, titre);
    dialogue.SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(&dialogue);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    if (automatique) {
        auto* phrase =
            new ui::StaticText(corps, "La génération automatique du paiement du salaire est activée pour ce bulletin.");
        // Broken by hand to a width that fits in the 408 given to the panel below; both follow the
        // scale of the screen.
        phrase->Wrap(ui::a_l_echelle(corps, 392));
        pile->Add(phrase, 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(corps, ui::MARGE));
    }
    // Above 10 points, the label and the value both take their heavier fonts. Only the amount to
    // pay asks for it, with 16.
    const auto ligne = [&](const char* libelle, const std::string& valeur, double points = 10) {
        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        rangee->Add(new ui::StaticText(corps, libelle, points > 10 ? ui::bold(12) : ui::font(10), ui::C::TEXT2), 1,
                    wxALIGN_CENTER_VERTICAL | wxRIGHT, ui::a_l_echelle(corps, ui::MARGE));
        auto* texte = new ui::StaticText(corps, "", points > 10 ? ui::black(points) : ui::bold(10));
        // SetLabelText shows the text as it is: in SetLabel, an ampersand in a name would be read
        // as the mark of a keyboard shortcut.
        texte->SetLabelText(valeur);
        rangee->Add(texte, 0, wxALIGN_CENTER_VERTICAL);
        pile->Add(rangee, 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(corps, ui::ECART));
    };
    ligne("Salarié", du.employe);
    ligne("Bulletin", numero);
    ligne("Salaire net du bulletin", francs(du.net));
    ligne("Avances perçues sur la période", francs(du.avances.percues));
    // Amounts are floating-point, and a remainder under the threshold counts as zero: 0.0000001
    // left by a subtraction adds no line.
    if (du.avances.deja_deduite > DEMI_CENTIME) ligne("  dont déjà déduites du net", francs(du.avances.deja_deduite));
    if (du.autres_versements() > DEMI_CENTIME) ligne("Autres versements sur ce bulletin", francs(du.autres_versements()));
    pile->Add(new ui::Divider(corps), 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(corps, ui::ECART));
    ligne("Montant à payer", francs(du.a_payer()), 16);
    // A mode that is no longer in the table, or has no label, is shown by its code.
    const Value mode = db.fetch_scalar("SELECT libelle FROM modes_paiement WHERE code = ?", {du.mode});
    ligne("Payé depuis", mode.est_vide() ? du.mode : mode.texte());
    ligne("Date de paiement", fmt_date(du.jour));
    pile->Add(new ui::StaticText(corps, "Enregistrer ce règlement maintenant ?"), 0, wxTOP, ui::a_l_echelle(corps, ui::ECART));
    corps->SetSizer(pile);
    corps->SetMinSize(ui::a_l_echelle(corps, wxSize(408, -1)));
    auto* payer = new ui::Button(&dialogue, "✓  Enregistrer le paiement", {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK});
    dialogue.composer(new ui::Entete(&dialogue, titre), corps,
                      {new ui::Button(&dialogue, "Pas maintenant", {.id = wxID_CANCEL}), payer});
    dialogue.CentreOnParent();
    // Once everything is in place, so that the keyboard starts on the button that pays.
    payer->SetFocus();
    // Anything but the payment button, closing the window included, counts as a no.
    return dialogue.ShowModal() == wxID_OK;
}

void solder_par_avances(wxWindow* parent, DatabaseWorker& db, const std::string& numero, const Du& du) {
    // Written before the message, which only reports it: the user has nothing to confirm here. The
    // count returned is that of the last sentence.
    const int imputees = bulletins_service::solder(db, numero);
    std::string detail = tr("Salaire net {net} — avances perçues sur la période {percues}.",
                            {{"net", francs(du.net)}, {"percues", francs(du.avances.percues)}});
    // The amount to pay goes below zero when advances exceed the net: at -20 000, `exces` is 20
    // 000 and the sentence is added; at 0 it is not.
    if (const double exces = -du.a_payer(); exces > DEMI_CENTIME)
        detail += "\n" + tr("Les avances dépassent le net de {excedent} : ce trop-perçu reste à régulariser sur une période "
                            "suivante.",
                            {{"excedent", francs(exces)}});
    ui::messageBox(
        tr("Aucun paiement à générer pour {numero} : les avances déjà perçues couvrent le salaire net.", {{"numero", numero}}) +
            "\n\n" + detail + "\n\n" + tr("{n} avance(s) imputée(s) sur ce bulletin.", {{"n", imputees}}),
        "Avances imputées", wxOK | wxICON_INFORMATION, parent);
}

}  // namespace

/// `automatique`: the payslip was just saved.
static std::string payer(wxWindow* parent, DatabaseWorker& db, const Row& bulletin, bool automatique, bool dit_paye = false) {
    const std::string numero = bulletin.texte("numero");
    try {
        // After a save, the service decides whether a payment is to be offered at all; if not, the
        // user sees nothing.
        if (automatique && !bulletins_service::paiement_automatique(db, bulletin, dit_paye)) return {};
        Du du = bulletins_service::lire_du(db, bulletin);
        if (!automatique) du.jour = aujourdhui();  // whatever day was planned
        // Tested before the amount: covered by advances, a payslip may also have nothing left to
        // pay, and the branch below would settle it without telling of the advances or of their
        // excess.
        if (du.avances.couvrent(du.net)) {
            solder_par_avances(parent, db, numero, du);
            return {};
        }
        if (du.a_payer() <= DEMI_CENTIME) {
            // With something already paid, the payslip is settled by it. With nothing paid, the
            // net itself leaves nothing to pay: there is nothing to attach, and the message gives
            // the net alone.
            if (du.deja_verse > DEMI_CENTIME) bulletins_service::solder(db, numero);
            ui::messageBox(
                tr("Aucun paiement à générer pour {numero}.", {{"numero", numero}}) + "\n\n" +
                    (du.deja_verse > DEMI_CENTIME ? tr("Salaire net {net} — déjà versé sur la période {verse}.",
                                                       {{"net", francs(du.net)}, {"verse", francs(du.deja_verse)}})
                                                  : tr("Le salaire net de ce bulletin est de {net}.", {{"net", francs(du.net)}})),
                PAIEMENT, wxOK | wxICON_INFORMATION, parent);
            return {};
        }
        if (!confirmer(parent, db, numero, du, automatique)) {
            // Who asked to pay and then declines knows it. After a save, the message makes clear
            // that the payslip itself was kept.
            if (!automatique) return {};
            ui::messageBox(
                "Le bulletin a été enregistré sans paiement.\n\nVous pourrez enregistrer ce règlement plus tard depuis le module "
                "Règlements (Paiement salaire).",
                "Paiement non enregistré", wxOK | wxICON_INFORMATION, parent);
            return {};
        }
        Accord accord;
        std::string paiement;
        // The same `accord` goes to the check of funds and to the payment, so both work from the
        // same answer. If no payment is made, `paiement` stays empty, which is how the callers
        // know it.
        demander_accord(parent, accord, [&] {
            tresorerie_service::exiger_fonds(db, du.mode, du.a_payer(), accord);  // before a number is spent
            paiement = bulletins_service::payer(db, numero, du.a_payer(), accord, du.jour);
        });
        return paiement;
    } catch (const std::exception& e) {
        // Reading what is due can fail as well as paying. For an automatic payment the text says
        // first that the payslip was saved, or the user might enter it again.
        ui::messageBox((automatique ? tr("Le bulletin a été enregistré, mais le règlement du salaire n'a pas pu l'être :")
                                    : tr("Le salaire n'a pas pu être payé :")) +
                           "\n" + e.what(),
                       automatique ? PAIEMENT : "Payer un salaire", wxOK | wxICON_WARNING, parent);
        return {};
    }
}

// To be called once the payslip is saved, as the messages say so. `dit_paye` is for
// `paiement_automatique` alone, and has no effect on a payment asked for by hand.
std::string proposer_paiement(wxWindow* parent, DatabaseWorker& db, const Row& bulletin, bool dit_paye) {
    return payer(parent, db, bulletin, true, dit_paye);
}

// Skips the question of automatic payment, and dates the payment today.
std::string payer_bulletin(wxWindow* parent, DatabaseWorker& db, const Row& bulletin) {
    return payer(parent, db, bulletin, false);
}

bool supprimer_bulletin(wxWindow* parent, DatabaseWorker& db, const Row& bulletin) {
    // Before anything is read or asked, so that no one confirms a deletion they may not make.
    if (!refus::exiger_droit(parent, bulletins_service::RESSOURCE, "DELETE")) return false;
    const std::string numero = bulletin.texte("numero");
    try {
        const auto payes = versements_service::reglements_du_bulletin(db, bulletin.texte("employe_code"), numero);
        if (!payes.empty()) {
            std::string liste;
            for (const auto& paye : payes)
                liste += "\n" + tr("• {numero} — {montant} du {jour}", {{"numero", paye.numero},
                                                                        {"montant", francs(paye.montant)},
                                                                        {"jour", paye.jour.empty() ? "?" : fmt_date(paye.jour)}});
            // No is the default button: Enter pressed by reflex deletes nothing. The same holds
            // for the question below, which is asked even after a yes here.
            if (ui::messageBox(
                    tr("Le bulletin {numero} est réglé par {n} règlement(s) :", {{"numero", numero}, {"n", payes.size()}}) +
                        "\n" + liste + "\n\n" + tr("Supprimer le bulletin supprimera aussi ce ou ces règlements. Continuer ?"),
                    "Règlement rattaché", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) != wxYES)
                return false;
        }
        if (ui::messageBox(tr("Supprimer le bulletin {numero} et toutes ses lignes ?\n\nIrréversible.", {{"numero", numero}}),
                           "Confirmer", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) != wxYES)
            return false;
        // `payes` is the list read above and shown to the user, not a new reading.
        bulletins_service::supprimer(db, bulletin, payes);
        return true;
    } catch (...) {
        // Nothing is thrown to the caller: false stands for a missing right, a no or a failure
        // alike, and true only for a deletion that went through.
        refus::montrer(parent, refus::SUPPRESSION, numero);
        return false;
    }
}

// The part of `FichePaiement` that pays salaries: which payslip is settled, or which month an advance is on, and what becomes of
// an amount beyond what is due.

#include "base/dates.h"
#include "base/textes.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/refus.h"
#include "ui/outils/searchable_combo_box.h"
#include "ui/paie/bulletin_saisie_dialog.h"
#include "ui/reglements/fiche_paiement.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using controle_versement::Controle;
using controle_versement::nom_du_mois;
using versements_service::Bulletin;
using versements_service::Periode;

// Party rows carry the id of the employee, while the payslip and control services are called with
// the code, so it is looked up here on each call.
std::string FichePaiement::employe() {
    return db().fetch_scalar("SELECT code FROM employes WHERE id = ?", {tiers()["tiers_id"]}).texte();
}

// Fills the salary row again from the current party and mode. In advance mode entry i is
// `mois_[i]`. In payslip mode entry 0 stands for no payslip, so entry i is `bulletins_[i - 1]`,
// and the other methods count on that shift. Called again when the mode changes or a payslip has
// just been drawn up.
void FichePaiement::montrer_salaire() {
    // A new layout is needed only when the row appears or disappears, so it is skipped while the
    // visibility stays the same.
    if (ligne_salaire_->IsShown() != est_salaire()) {
        ligne_salaire_->Show(est_salaire());
        Layout();
    }
    ligne_salaire_->set_note("");
    if (!est_salaire()) return;
    ligne_salaire_->set_label(avance_ ? tr("Période (mois)") : tr("Bulletin à régler"));
    ui::Entrees entrees;
    int choisie = 0;
    if (avance_) {
        for (const Periode& mois : mois_) entrees.push_back(nom_du_mois(mois));
        const auto courant = std::ranges::find(mois_, controle_versement::mois_de(aujourdhui()));
        choisie = static_cast<int>(courant - mois_.begin());
    } else {
        // This replaces the vector that `bulletin()` points into, so a pointer obtained before
        // this call must not be used after it.
        bulletins_ = versements_service::bulletins_non_soldes(db(), employe(), fiche().texte("numero"));
        entrees.push_back(bulletins_.empty() ? "(aucun bulletin non soldé)" : "(aucun)");
        for (const Bulletin& b : bulletins_)
            entrees.push_back(tr("{numero} — {debut} → {fin} — solde {solde}", {{"numero", b.numero},
                                                                                {"debut", fmt_date(b.periode.debut)},
                                                                                {"fin", fmt_date(b.periode.fin)},
                                                                                {"solde", affichage::argent(b.solde())}}));
        // Looks for the payslip that the notes in `fiche()` say this payment settles, so that an
        // existing payment opens on its own payslip.
        const auto regle = std::ranges::find_if(
            bulletins_, [&](const Bulletin& b) { return versements_service::regle_bulletin(fiche().texte("notes"), b.numero); });
        // When a payslip must be settled, the bool becomes the index: 1, the first payslip, if
        // there is one, else 0. Otherwise a changed party or an unlisted payslip gives 0, and a
        // payslip found at position 2 gives entry 3, because of the placeholder at the top.
        choisie = doit_regler_bulletin()                       ? !bulletins_.empty()
                  : tiers_change_ || regle == bulletins_.end() ? 0
                                                               : static_cast<int>(regle - bulletins_.begin()) + 1;
    }
    salaire_->remplir(entrees);
    salaire_->SetSelection(choisie);
    salaire_->Enable(!lecture_seule());
    // An existing payment whose party has not changed is left out, so that opening it does not
    // overwrite its saved amount and notes with a proposal.
    if (!avance_ && (fiche().est_nouveau() || tiers_change_)) proposer_bulletin();
}

/// A payment that is new, or that settled the payslip of the employee who was named by mistake.
bool FichePaiement::doit_regler_bulletin() {
    // An advance never has to settle a payslip. For a changed party the notes tested are those of
    // `fiche()`, not those of the field, from which `proposer_bulletin` removes the payslip marks.
    return !avance_ && (fiche().est_nouveau() ||
                        (tiers_change_ && !versements_service::bulletin_du_reglement(fiche().texte("notes")).empty()));
}

// Gives the payslip chosen in the list, or null for the placeholder, for no selection (-1) and for
// advances, where the index counts months instead. The pointer goes into `bulletins_` and lasts
// until `montrer_salaire` fills it again.
const Bulletin* FichePaiement::bulletin() const {
    const int choisi = avance_ ? 0 : salaire_->GetSelection();
    return choisi > 0 ? &bulletins_[static_cast<std::size_t>(choisi - 1)] : nullptr;
}

/// Of another employee: an amount that the user has typed stays.
void FichePaiement::proposer_bulletin() {
    // Read before `choisir_bulletin`, which overwrites the field as soon as a payslip is chosen.
    const double saisi = montant();
    // Zero or the last proposed figure means that the user has typed nothing of his own. With 1500
    // proposed and 1500 still there, a new balance of 1800 replaces it. If he typed 1200, 1800 is
    // written first, then 1200 is put back, while `montant_propose_` stays at 1800.
    const bool propose = saisi == 0 || saisi == montant_propose_;
    // The marks of earlier payslips go first. If nothing else was written, the notes are then
    // empty and `choisir_bulletin` can put in the mark of the new payslip.
    champ("notes").mettre(versements_service::sans_bulletins(champ("notes").valeur().texte()));
    choisir_bulletin();
    if (!propose) champ("montant").mettre(saisi);
}

/// The amount and the notes follow the payslip, or the month of an advance.
void FichePaiement::choisir_bulletin() {
    ChampFiche& notes = champ("notes");
    const std::string ecrites = notes.valeur().texte();
    if (avance_) {
        const int mois = salaire_->GetSelection();
        // The month goes into the notes, which is where `controler_avance` later reads the period
        // from.
        if (mois >= 0) notes.mettre(versements_service::inscrire_periode(ecrites, mois_[static_cast<std::size_t>(mois)]));
        return;
    }
    const Bulletin* b = bulletin();
    // What was already paid is mentioned only above half a centime, so that a rounding residue
    // does not show up as an earlier payment.
    ligne_salaire_->set_note(!b ? ""
                             : b->deja_verse > DEMI_CENTIME
                                 ? tr("Salaire net {net} — déjà versé sur la période {verse} — solde dû {solde}",
                                      {{"net", affichage::argent(b->net)},
                                       {"verse", affichage::argent(b->deja_verse)},
                                       {"solde", affichage::argent(b->solde())}})
                                 : tr("Solde dû sur ce bulletin : {solde}", {{"solde", affichage::argent(b->solde())}}));
    // A chosen payslip always imposes its balance. Without one the amount is emptied only if it is
    // still the proposed figure, so a typed amount survives a return to the placeholder.
    if (b || montant() == montant_propose_) {
        champ("montant").mettre(b ? Value(b->solde()) : Value());
        // Read back from the field rather than taken from `solde()`, so that the exact comparisons
        // with `montant()` hold whatever the field does to the number.
        montant_propose_ = montant();
    }
    // Notes that already hold text are left alone here; `controler_salaire` adds the mark in front
    // of them when the payment is saved.
    if (b && ecrites.empty()) notes.mettre(versements_service::marqueur_bulletin(b->numero));
}

/// What is written says which payslip or month is paid. False when the user goes back.
bool FichePaiement::controler_salaire() {
    if (tiers().est_vide("tiers_nom")) {
        ui::messageBox("Sélectionnez le salarié concerné par ce paiement.", "Salarié requis", wxOK | wxICON_WARNING, this);
        tiers_choisi_->champ()->SetFocus();
        return false;
    }
    // With unsettled payslips in the list the user must pick one. With none, the save goes on only
    // if he turns it into an advance; `avance_` is then true, `bulletin()` gives null and the
    // checks for advances below apply.
    if (doit_regler_bulletin() && !bulletin()) {
        if (!bulletins_.empty()) {
            ui::messageBox(
                "Choisissez le bulletin non soldé que ce paiement vient régler.\n\nPour un versement anticipé, avant "
                "tout bulletin, passez par « Nouveau paiement › Avance sur salaire ».",
                "Bulletin à régler requis", wxOK | wxICON_WARNING, this);
            salaire_->SetFocus();
            return false;
        }
        if (!passer_en_avance()) return false;
    }
    ChampFiche& notes = champ("notes");
    if (const Bulletin* b = bulletin()) {
        // Notes that already name this payslip are kept as they are. Otherwise marks of other
        // payslips are removed and the new one goes on the first line, so "Prime incluse" becomes
        // the mark, a line break, then "Prime incluse".
        if (!versements_service::regle_bulletin(notes.valeur().texte(), b->numero)) {
            const std::string autres = versements_service::sans_bulletins(notes.valeur().texte());
            notes.mettre(versements_service::marqueur_bulletin(b->numero) + (autres.empty() ? "" : "\n" + autres));
        }
        return controler_bulletin(*b);
    }
    // Writes the selected month into the notes again, in case they were edited since, because the
    // check that follows reads the period from there.
    if (avance_) choisir_bulletin();
    // Reached without a chosen payslip. Notes that still name one, as when an older payment
    // settled a payslip that is no longer listed, are accepted as they stand; the rest is checked
    // as an advance.
    return !versements_service::bulletin_du_reglement(notes.valeur().texte()).empty() || controler_avance();
}

/// The employee has no payslip to be paid: he gets one first, or this is an advance on a month. False when this save stops.
bool FichePaiement::passer_en_avance() {
    // Answer 0 draws up a payslip, and answer i from 1 on is the month `mois_[i - 1]`.
    std::vector<std::string> reponses = {tr("Établir d'abord le bulletin de la période, puis reprendre ce paiement")};
    for (const Periode& mois : mois_)
        reponses.push_back(tr("Enregistrer comme avance sur salaire au titre de {mois}", {{"mois", nom_du_mois(mois)}}));
    const int reponse = demander_choix(this, "Aucun bulletin à régler",
                                       tr("{employe} n'a aucun bulletin de paie non soldé. Un paiement de salaire règle toujours "
                                          "un bulletin : sans lui, rien ne "
                                          "dit ce que ce versement couvre.",
                                          {{"employe", tiers()["tiers_nom"]}}),
                                       reponses);
    // Even when the payslip is created this save stops, since the amount has just been proposed
    // anew and the user has to see it first.
    if (reponse == 0) etablir_bulletin();
    if (reponse <= 0) return false;
    avance_ = true;
    // A payslip mark left in the notes would make `controler_salaire` accept the payment without
    // calling `controler_avance`.
    champ("notes").mettre(versements_service::sans_bulletins(champ("notes").valeur().texte()));
    // `avance_` is set before this call, so the list is filled with months. It selects the current
    // month, which the next line replaces with the one the user answered.
    montrer_salaire();
    salaire_->SetSelection(reponse - 1);
    return true;
}

/// The user then looks at the amount, and saves again.
void FichePaiement::etablir_bulletin() {
    if (!refus::exiger_droit(this, BULLETINS_PAIE.table, "CREATE")) return;
    BulletinSaisieDialog saisie(this, db(), {}, employe());
    if (saisie.montrer() != IssueFiche::CREEE) return;
    // Validating the payslip may already have created its payment. The form then closes, since
    // saving it as well would pay the same salary twice.
    if (!saisie.paiement_auto_genere().empty()) {
        ui::messageBox(tr("Le bulletin a été enregistré et son paiement a été généré automatiquement à sa validation (règlement "
                          "{numero}).\n\nIl n'y a plus de paiement à saisir : cette fiche se ferme.",
                          {{"numero", saisie.paiement_auto_genere()}}),
                       "Salaire déjà payé", wxOK | wxICON_INFORMATION, this);
        return terminer(IssueFiche::MODIFIEE);
    }
    // Reads the payslips again. A payslip has to be settled on this path, so the first one found
    // is selected and its balance proposed; an empty list means that the new payslip leaves
    // nothing due.
    montrer_salaire();
    if (bulletins_.empty())
        ui::messageBox(
            "Le bulletin a été enregistré, mais il ne reste rien à régler dessus : son salaire net est nul, ou la période est "
            "déjà "
            "couverte par des avances.",
            "Rien à régler", wxOK | wxICON_INFORMATION, this);
    else
        ui::messageBox(
            "Bulletin enregistré et sélectionné dans « Bulletin à régler ».\n\nVérifiez le montant, puis enregistrez le "
            "paiement.",
            "Bulletin établi", wxOK | wxICON_INFORMATION, this);
    salaire_->SetFocus();
}

// Lets the payment through if it fits the balance. Otherwise the user may split it: with 1000 due
// and 1300 entered, this payment becomes 1000 and `reporter` plans an advance of 300 on the first
// target month. Any answer but yes stops the save with the amount unchanged.
bool FichePaiement::controler_bulletin(const Bulletin& b) {
    const Controle c = controle_versement::bulletin(db(), employe(), b, montant(), fiche().texte("numero"));
    if (c.genre == Controle::PASSE) return true;
    const Periode& cible = c.cibles.front().periode;
    if (ui::messageBox(tr("Le montant saisi ({montant}) dépasse le solde dû sur le bulletin {numero} ({solde}).\n\nRamener ce "
                          "paiement à {solde} et créer une avance de {exces} sur {mois} ({debut} → {fin}) ?",
                          {{"montant", affichage::argent(montant())},
                           {"numero", b.numero},
                           {"solde", affichage::argent(c.du)},
                           {"exces", affichage::argent(c.exces)},
                           {"mois", nom_du_mois(cible)},
                           {"debut", fmt_date(cible.debut)},
                           {"fin", fmt_date(cible.fin)}}),
                       "Solde du bulletin dépassé", wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
        return false;
    champ("montant").mettre(c.du);
    reporter(c.exces, cible, tr("report du solde du bulletin {numero}", {{"numero", b.numero}}));
    return true;
}

bool FichePaiement::controler_avance() {
    ChampFiche& notes = champ("notes");
    Periode periode = versements_service::periode_du_reglement(notes.valeur().texte());
    // Notes that name no period count for the month of the payment date.
    if (periode.vide()) periode = controle_versement::mois_de(champ("date_reglement").valeur().texte());
    const Controle c = controle_versement::avance(db(), employe(), periode, montant(), fiche().texte("numero"));
    if (c.genre == Controle::PASSE) return true;
    const std::string nom = tiers().texte("tiers_nom"), mois = nom_du_mois(periode);
    const bool soldee = c.genre == Controle::PERIODE_SOLDEE;
    // With the period settled and no other month to move the money to, no answer could be offered,
    // so the save is refused outright.
    if (soldee && c.cibles.empty()) {
        ui::messageBox(tr("{employe} a déjà perçu la totalité de son salaire net pour {mois} ({net}, déjà versé {verse}).\n\n"
                          "Aucun versement supplémentaire ne peut être imputé sur cette période, et aucune autre période non "
                          "soldée n'a été trouvée pour ce salarié.",
                          {{"employe", nom},
                           {"mois", mois},
                           {"net", affichage::argent(c.situation.net)},
                           {"verse", affichage::argent(c.situation.deja_verse)}}),
                       "Période déjà soldée", wxOK | wxICON_WARNING, this);
        return false;
    }
    std::vector<std::string> reponses;
    if (!soldee) {
        reponses.push_back(tr("Ramener l'avance à {reste}, le solde dû de cette période", {{"reste", affichage::argent(c.du)}}));
        reponses.push_back(tr("Enregistrer quand même"));
    }
    // Separates the two kinds of answers: 2 when the period still has something due, 0 when it is
    // settled. Answers below it concern this period, and answer `avant + i` is the target
    // `c.cibles[i]`.
    const auto avant = reponses.size();
    for (const auto& cible : c.cibles)
        reponses.push_back(tr(soldee ? "Reporter cette avance sur {mois} — reste {reste}"
                                     : "Reporter l'excédent en avance sur {mois} — reste {reste}",
                              {{"mois", nom_du_mois(cible.periode)}, {"reste", affichage::argent(cible.reste())}}));
    // The answer proposed is the first target that starts after this period, else the first
    // target. For an advance on April with March and June as targets and something still due in
    // April, it is 2 + 1 = 3, June.
    const auto suivante = std::ranges::find_if(c.cibles, [&](const auto& s) { return s.periode.debut > periode.debut; });
    const auto proposee =
        c.cibles.empty() ? 0 : avant + (suivante == c.cibles.end() ? 0 : static_cast<std::size_t>(suivante - c.cibles.begin()));
    const int reponse = demander_choix(
        this, soldee ? "Période déjà soldée" : "Avance supérieure au solde de la période",
        tr("Salaire net {mois} : {net}\nDéjà versé sur la période : {verse}\nReste à verser : {reste}\nAvance saisie : {montant}",
           {{"mois", mois},
            {"net", affichage::argent(c.situation.net)},
            {"verse", affichage::argent(c.situation.deja_verse)},
            {"reste", affichage::argent(c.du)},
            {"montant", affichage::argent(montant())}}),
        reponses, proposee);
    if (reponse < 0) return false;
    const auto choisie = static_cast<std::size_t>(reponse);
    if (choisie < avant) {
        // Answer 0 brings the amount down to what is due; answer 1 keeps the excess on this
        // period, so nothing changes.
        if (choisie == 0) champ("montant").mettre(c.du);
        return true;
    }
    const Periode& cible = c.cibles[choisie - avant].periode;
    // On a settled period the whole advance moves: the month in the notes changes and the amount
    // stays. Otherwise it is split: with 400 due and 600 entered, this payment keeps 400 and 200
    // is planned on the target month.
    if (soldee) {
        notes.mettre(versements_service::inscrire_periode(notes.valeur().texte(), cible));
    } else {
        champ("montant").mettre(c.du);
        reporter(c.exces, cible, tr("report d'avance"));
    }
    return true;
}

/// Plans a second payment, which is written with this one.
void FichePaiement::reporter(double exces, const Periode& periode, const std::string& origine) {
    // Only prepares the row and the message to show; nothing is written to the database here. A
    // later call replaces both, so one save carries at most one such payment.
    report_ = {{"type_reglement", "PAIEMENT_SALAIRE"},
               {"montant", exces},
               {"notes",
                versements_service::inscrire_periode("", periode, tr("Avance sur salaire ({origine})", {{"origine", origine}}))}};
    message_ = tr("Avance de {exces} créée sur {mois} ({debut} → {fin}).", {{"exces", affichage::argent(exces)},
                                                                            {"mois", nom_du_mois(periode)},
                                                                            {"debut", fmt_date(periode.debut)},
                                                                            {"fin", fmt_date(periode.fin)}});
}

/*
 * Saves payslips, counts what is still due on them, pays, settles and deletes them. The employee
 * is held before a payslip is judged, and the payslip is read again under that hold, so decisions
 * rest on the base and not on the user's screen. lire_du gathers the amounts, Du turns them into a
 * sum to pay, and accorder moves the payslip between VALIDE and PAYE accordingly. payer writes a
 * payment itself; one written elsewhere reaches the payslip through suivre. A remainder within
 * DEMI_CENTIME counts as nothing.
 */
#include "services/paie/bulletins_service.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/compta_model.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/societe_model.h"
#include "services/droits/acte.h"
#include "services/reglements/reglements_service.h"
#include "services/societe/numerotation.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <chrono>
#include <cmath>

namespace bulletins_service {

using versements_service::Periode;
using versements_service::tenir_employe;
using versements_service::Versement;

namespace {

// payer tries numbers 0 to 4 and lets the fifth duplicate through to its caller.
constexpr int ESSAIS = 5;  // to number a payment

// Ten characters are kept, so that "2026-08-01 00:00:00" and "2026-08-01" give the same bound.
Periode periode(const Row& bulletin) {
    return {bulletin.texte("periode_debut").substr(0, 10), bulletin.texte("periode_fin").substr(0, 10)};
}

/// The payslip as it is now, its employee held.
BaseModel tenir(DatabaseWorker& db, const std::string& numero) {
    // Employee first, payslip second: the row returned was read once the hold was in place. Only
    // the code is fetched before, to know whom to hold.
    tenir_employe(db, db.fetch_scalar("SELECT employe_code FROM bulletins_paie WHERE numero = ?", {numero}).texte());
    if (auto bulletin = modeles::par_code(db, BULLETINS_PAIE, numero)) return std::move(*bulletin);
    throw ErreurMetier::introuvable(tr("Ce bulletin n'existe plus : il a été supprimé entre-temps."));
}

/// Who enters payslips pays those that he has validated.
Acte exiger_paiement() {
    // Either right is enough: who lacks CREATE is asked for UPDATE.
    return Acte(RESSOURCE, rbac().can(RESSOURCE, "CREATE") ? Permission("CREATE") : Permission("UPDATE"));
}

Erreurs ecarts(BaseModel& bulletin) {
    return bulletin.validate() ? Erreurs() : bulletin.errors();
}

[[noreturn]] void refuser(const Erreurs& erreurs) {
    std::string texte = tr("Bulletin invalide :") + "\n";
    for (const auto& [colonne, message] : erreurs) texte += "\n• " + tr_valeur(BULLETINS_PAIE.titre(colonne), message);
    throw ErreurMetier(texte);
}

// The payslip's own number goes along, so that one which keeps its month is not stopped by itself.
void exiger_periode_libre(DatabaseWorker& db, const Saisie& saisie) {
    const std::string autre = versements_service::bulletin_couvrant(db, saisie.employe_code, saisie.periode, saisie.numero);
    if (!autre.empty()) throw PeriodeCouverte(autre);
}

/// Another payslip of the month would be paid in full, beside what was paid for this one.
void exiger_sans_paiement(DatabaseWorker& db, const Row& bulletin) {
    const auto payes = versements_service::reglements_du_bulletin(db, bulletin.texte("employe_code"), bulletin.texte("numero"));
    // Only the first payment is named, even when there are several.
    if (!payes.empty())
        throw ErreurMetier(
            tr("Le bulletin {numero} est réglé par le paiement {paiement} : annulez d'abord ce paiement, ou supprimez le "
               "bulletin avec lui.",
               {{"numero", bulletin["numero"]}, {"paiement", payes.front().numero}}));
}

/// `jour`: when it was, which may not be the day that was planned.
void marquer_paye(BaseModel& bulletin, const std::string& jour) {
    // `statut` and `est_paye` say the same thing twice and have to change together. Only the
    // columns listed below are written, whatever else the model holds.
    bulletin.mettre({{"statut", "PAYE"}, {"est_paye", 1}, {"date_paiement", jour}});
    if (!bulletin.save_columns({"statut", "est_paye", "date_paiement"})) refuser(bulletin.errors());
}

/// A payslip is paid once its payments leave nothing due, on the `jour` of the last one; until then it waits for its money.
void accorder(BaseModel& bulletin, const std::string& jour) {
    DatabaseWorker& db = bulletin.db();
    // Counted afresh from the base: payments and payslip lines must be written before accorder
    // runs.
    const Du du = lire_du(db, bulletin.valeurs());
    const bool reste = du.a_payer() > DEMI_CENTIME, paye = bulletin.texte("statut") == "PAYE";
    // With a net of 100 000 and no advance, payments of 60 000 leave 40 000 due: a PAYE payslip
    // goes back to VALIDE.
    if (reste && paye) {
        bulletin.mettre({{"statut", "VALIDE"}, {"est_paye", 0}});
        if (!bulletin.save_columns({"statut", "est_paye"})) refuser(bulletin.errors());
    } else if (!reste && !paye && du.autres_versements() > DEMI_CENTIME) {
        // Reached only when money was paid for the payslip itself. One that advances alone have
        // covered keeps its status here; solder is what closes it.
        versements_service::imputer_avances(db, bulletin.texte("employe_code"), periode(bulletin.valeurs()),
                                            bulletin.texte("numero"));
        marquer_paye(bulletin, jour);
    }
}

std::string numero_paiement(DatabaseWorker& db, int essai) {
    try {
        return reglements_service::reserver(db, reglements_model::SENS_SORTIE);
    } catch (const NumerotationError&) {
        // When the numbering fails, the payment still gets a number, such as "RGF-1700000000-2".
        // The attempt at the end keeps two tries within one second apart.
        const auto secondes =
            std::chrono::duration_cast<std::chrono::seconds>(std::chrono::system_clock::now().time_since_epoch());
        return "RGF-" + std::to_string(secondes.count()) + "-" + std::to_string(essai);
    }
}

// The payslip's own mode comes first, unless it is empty or "AUCUN"; then the company's mode for
// this employee's salary; then "ESP". The result is thus not empty.
std::string mode_de(DatabaseWorker& db, const Row& bulletin) {
    const std::string choisi = bulletin.texte("mode_paiement_code");
    if (!choisi.empty() && choisi != "AUCUN") return choisi;
    const std::string mode = societe_model::mode_paiement(
        db,
        {.type = "SALAIRE", .tiers_type = "EMPLOYE", .tiers_code = bulletin.texte("employe_code"), .repli_premier_actif = true});
    return mode.empty() ? "ESP" : mode;
}

}  // namespace

PeriodeCouverte::PeriodeCouverte(const std::string& numero)
    : ErreurMetier(tr("Le bulletin {numero} couvre déjà tout ou partie de cette période pour ce salarié.\n\nUn salarié ne peut "
                      "avoir deux bulletins sur une même période : choisissez une autre période, ou modifiez le bulletin "
                      "{numero}.",
                      {{"numero", numero}})) {}

// Saving -----------------------------------------------------------------------------------------------------------------

bool est_verrouille(DatabaseWorker& db, const Row& bulletin) {
    // The payments are looked up only when the status has not settled the answer. They are what
    // locks a draft that was partly paid.
    const std::string statut = majuscules(bulletin.texte("statut"));
    return statut == "VALIDE" || statut == "PAYE" || statut == "ANNULE" ||
           !versements_service::reglements_du_bulletin(db, bulletin.texte("employe_code"), bulletin.texte("numero")).empty();
}

// The stored payslip decides the way: a locked one gets the columns of `suivi` and nothing else,
// while a draft or a new one is filled in full, with its lines. Both ways end in `ecrit`.
BaseModel enregistrer(DatabaseWorker& db, const Saisie& saisie) {
    const bool nouveau = saisie.numero.empty();
    const Acte acte(RESSOURCE, nouveau ? Permission("CREATE") : Permission("UPDATE"));
    // Dates written year first compare as text in calendar order. An empty date passes.
    if (saisie.statut == "PAYE" && saisie.date_paiement.substr(0, 10) > aujourdhui())
        throw ErreurMetier::saisie(tr("Un bulletin payé ne l'est pas dans le futur : corrigez la date de paiement."));
    // What may still change on a locked payslip; the full save uses the same row through
    // `remplir`. An empty mode is stored as null.
    const Row suivi = {{"date_paiement", saisie.date_paiement},
                       {"statut", saisie.statut},
                       {"mode_paiement_code", saisie.mode_code.empty() ? Value() : Value(saisie.mode_code)},
                       {"est_paye", saisie.statut == "PAYE"},
                       {"notes", std::string(rogner(saisie.notes))}};
    // Serves the trial model and the real one, so both are judged on the same values. Totals are
    // computed from the lines and the base salary, not taken from the caller.
    const auto remplir = [&](BaseModel& bulletin) {
        bulletin.mettre({{"employe_code", saisie.employe_code},
                         {"periode_debut", saisie.periode.debut},
                         {"periode_fin", saisie.periode.fin}});
        bulletin.mettre(suivi);
        bulletin.mettre(
            paie_service::calculer_totaux(db, saisie.lignes, paie_service::salaire_base_employe(db, saisie.employe_code))
                .colonnes());
    };

    std::string numero = saisie.numero;
    if (nouveau) {  // what can be refused is, before a number is spent
        exiger_periode_libre(db, saisie);
        // This model is not saved; "-" fills the place of the number that is not drawn yet.
        BaseModel essai(db, BULLETINS_PAIE, {{"numero", "-"}});
        remplir(essai);
        if (const Erreurs erreurs = ecarts(essai); !erreurs.empty()) refuser(erreurs);
        numero = numerotation::suivant(db, "BULLETIN_PAIE");
    }
    return db.bloc_repris([&] {
        BaseModel bulletin = nouveau ? BaseModel(db, BULLETINS_PAIE, {{"numero", numero}}) : tenir(db, numero);
        const auto& vu = saisie.vu;
        // The lock is compared beside the status because a partial payment can lock a draft that
        // stays BROUILLON. Without this, the way for locked payslips would be taken and the user's
        // new lines left out without a word.
        if (vu && (vu->statut != bulletin.texte("statut") || vu->verrouille != est_verrouille(db, bulletin.valeurs())))
            throw ErreurMetier::conflit(
                tr("Le bulletin {numero} vient d'être validé, payé ou rouvert sur un autre poste. Rien n'a été enregistré : "
                   "fermez-le, puis rouvrez-le.",
                   {{"numero", numero}}));
        // An empty `modifie_le` skips this test, for the user who has chosen to overwrite the
        // other station's values.
        if (vu && !vu->modifie_le.empty() && vu->modifie_le != bulletin.texte("date_modification")) {
            Row siennes;
            for (const char* colonne : {"salaire_brut", "total_retenues", "salaire_net", "date_paiement", "notes"})
                if (!bulletin.valeurs().est_vide(colonne)) siennes.mettre(colonne, bulletin.valeurs()[colonne]);
            throw FicheChangee(tr("Un autre poste vient de modifier cette fiche."), siennes);
        }
        // A draft counts no more than one that was cancelled.
        if (!nouveau && saisie.statut != bulletin.texte("statut") && (saisie.statut == "ANNULE" || saisie.statut == "BROUILLON"))
            exiger_sans_paiement(db, bulletin.valeurs());
        // Must run after the row and its lines are written, since accorder reads the lines back
        // from the base.
        const auto ecrit = [&] {
            // A payslip saved as PAYE with something still due comes out as VALIDE: callers should
            // read the status of the model returned, not the one they sent.
            if (saisie.statut == "PAYE" || saisie.statut == "VALIDE") accorder(bulletin, saisie.date_paiement);
            return bulletin;
        };
        // Taken before `suivi` overwrites the stored status. While the payslip was cancelled,
        // another may have been written for its month; reopening it is then refused with
        // PeriodeCouverte.
        const bool reprend = !nouveau && bulletin.texte("statut") == "ANNULE" && saisie.statut != "ANNULE";
        if (!nouveau && est_verrouille(db, bulletin.valeurs())) {
            if (reprend) exiger_periode_libre(db, saisie);
            bulletin.mettre(suivi);
            std::vector<std::string> colonnes;
            for (const auto& [colonne, valeur] : suivi) colonnes.push_back(colonne);
            if (!bulletin.save_columns(colonnes)) refuser(bulletin.errors());
            return ecrit();
        }
        // `tenir` held the employee stored on the payslip, but the user may have chosen another,
        // who must be held too. For a new payslip this is the first hold.
        tenir_employe(db, saisie.employe_code);
        // A new payslip is checked a second time: the first check ran before the hold, and two
        // stations could both have passed it.
        exiger_periode_libre(db, saisie);
        remplir(bulletin);
        if (!bulletin.save()) refuser(bulletin.errors());
        paie_service::remplacer_lignes(db, numero, saisie.lignes);
        return ecrit();
    });
}

// Payment ----------------------------------------------------------------------------------------------------------------

double Du::autres_versements() const {
    // Advances received are part of `deja_verse`: of 80 000 paid in all, with 30 000 as advances,
    // 50 000 went to the payslip itself.
    return arrondi(deja_verse - avances.percues, 2);
}

// Advances come off once, through a_deduire: a net of 200 000, less 30 000 to deduct and 50 000
// paid for the payslip, leaves 120 000. The result is negative when too much was paid.
double Du::a_payer() const {
    return arrondi(net - avances.a_deduire() - autres_versements(), 2);
}

Du lire_du(DatabaseWorker& db, const Row& bulletin) {
    const std::string employe = bulletin.texte("employe_code"), numero = bulletin.texte("numero");
    const auto nom = db.fetch_one("SELECT nom, prenom FROM employes WHERE code = ?", {employe});
    if (!nom)
        throw ErreurMetier::introuvable(
            tr("Salarié {code} introuvable : le paiement automatique n'a pas pu être généré.", {{"code", employe}}));
    // `deja_verse` and `avances` are read for the same period and payslip, because Du subtracts
    // one from the other.
    Du du{.employe = std::string(rogner(nom->texte("nom") + " " + nom->texte("prenom"))),
          .mode = mode_de(db, bulletin),
          .jour = compta_model::jour_de_paiement(db, bulletin["date_paiement"].vue()),
          .net = Devise(db).arrondir(bulletin.reel("salaire_net")),
          .deja_verse = versements_service::montant_deja_verse(db, employe, periode(bulletin), numero),
          .avances = versements_service::avances_du_bulletin(db, employe, periode(bulletin),
                                                             paie_service::lignes_du_bulletin(db, numero))};
    if (du.employe.empty()) du.employe = employe;
    return du;
}

// With the option on, the answer is yes even when nothing is due, so a_payer still has to be
// looked at.
bool paiement_automatique(DatabaseWorker& db, const Row& bulletin, bool dit_paye) {
    const std::string statut = bulletin.texte("statut");
    if (statut != "VALIDE" && statut != "PAYE") return false;
    // Said to be paid, without a payment: its money would stay in the till.
    return societe_model::options(db)["generation_auto_paiement_salaire"].vrai() ||
           (dit_paye && lire_du(db, bulletin).a_payer() > DEMI_CENTIME);
}

std::string payer(DatabaseWorker& db, const std::string& numero, double montant, const Accord& accord, std::string_view jour) {
    const Acte acte = exiger_paiement();
    for (int essai = 0;; ++essai) {
        // Reserved before the block, once for each turn: after a duplicate, the whole block runs
        // again under another number.
        const std::string paiement = numero_paiement(db, essai);
        try {
            db.bloc_repris([&] {
                BaseModel bulletin = tenir(db, numero);
                const std::string employe = bulletin.texte("employe_code");
                Du du = lire_du(db, bulletin.valeurs());
                if (!jour.empty()) du.jour = jour;
                // If the user agreed to 120 000 and another station has paid 50 000 since, 70 000
                // is due and the payment is refused, not reduced. Of the statuses, only ANNULE is
                // refused.
                if (bulletin.texte("statut") == "ANNULE" || std::abs(du.a_payer() - montant) > DEMI_CENTIME)
                    throw ErreurMetier::conflit(
                        tr("Le bulletin {numero} vient de changer sur un autre poste : il reste {reste} à payer. Rien n'a "
                           "été payé, rouvrez-le.",
                           {{"numero", numero}, {"reste", paie_service::francs(std::max(0.0, du.a_payer()))}}));
                // The marker in `notes` ties the payment to the payslip: suivre looks for it
                // there.
                reglements_service::ecrire(db,
                                           {{"numero", paiement},
                                            {"type_reglement", "PAIEMENT_SALAIRE"},
                                            {"date_reglement", du.jour},
                                            {"tiers_type", "EMPLOYE"},
                                            {"tiers_id", db.fetch_scalar("SELECT id FROM employes WHERE code = ?", {employe})},
                                            {"tiers_nom", du.employe},
                                            {"mode_paiement_code", du.mode},
                                            {"montant", montant},
                                            {"montant_applique", montant},
                                            {"notes", versements_service::marqueur_bulletin(numero)}},
                                           {.accord = accord});
                versements_service::imputer_avances(db, employe, periode(bulletin.valeurs()), numero);
                // No new count is needed, as the payment was checked against what was due. Payment
                // and payslip bear the same day.
                marquer_paye(bulletin, du.jour);
            });
        } catch (const ErreurBase& e) {  // another writer took the number
            // Only a duplicate is worth another turn; other database errors go straight to the
            // caller.
            if (e.genre != ErreurBase::DOUBLON || essai + 1 == ESSAIS) throw;
            continue;
        }
        action("Salaire payé : bulletin %s, règlement %s", {numero, paiement});
        return paiement;
    }
}

// Writes no payment. That nothing is due is for the caller to have established, with lire_du for
// instance.
int solder(DatabaseWorker& db, const std::string& numero) {
    const Acte acte = exiger_paiement();
    return db.bloc_repris([&] {
        BaseModel bulletin = tenir(db, numero);
        const std::string employe = bulletin.texte("employe_code");
        const Periode mois = periode(bulletin.valeurs());
        versements_service::imputer_avances(db, employe, mois, numero);
        // A payslip that is already PAYE keeps its payment date.
        if (bulletin.texte("statut") != "PAYE") marquer_paye(bulletin, lire_du(db, bulletin.valeurs()).jour);
        return static_cast<int>(versements_service::avances(db, employe, mois).size());
    });
}

void suivre(DatabaseWorker& db, const Row& reglement) {
    if (reglement.texte("type_reglement") != "PAIEMENT_SALAIRE") return;
    const std::string notes = reglement.texte("notes"), avance = versements_service::bulletin_imputation(notes);
    // Payments know the employee by id and payslips by code, hence the join. One payment may
    // concern several payslips, so those not cancelled are all looked at.
    for (const Row& row : db.fetch_all("SELECT b.* FROM bulletins_paie b JOIN employes e ON e.code = b.employe_code"
                                       " WHERE e.id = ? AND b.statut <> 'ANNULE'",
                                       {reglement["tiers_id"]})) {
        const std::string numero = row.texte("numero");
        // Any one of three ties is enough: the notes charge the advance to this payslip, they name
        // it as the one paid, or the payment is an advance on its month.
        if (avance != numero && !versements_service::regle_bulletin(notes, numero) &&
            !versements_service::avance_sur(reglement, periode(row)))
            continue;
        BaseModel bulletin(db, BULLETINS_PAIE, row);
        // The payment only tells which payslips to look at, and the day. The amounts are counted
        // again, so one path serves a payment written, corrected or cancelled.
        accorder(bulletin, reglement.texte("date_reglement").substr(0, 10));
    }
}

// Deletion ---------------------------------------------------------------------------------------------------------------

void supprimer(DatabaseWorker& db, const Row& bulletin, const std::vector<Versement>& connus) {
    const Acte acte(RESSOURCE, "DELETE");
    const std::string numero = bulletin.texte("numero");
    db.bloc_repris([&] {
        BaseModel present = tenir(db, numero);
        const auto payes = versements_service::reglements_du_bulletin(db, present.texte("employe_code"), numero);
        // Compared by number and in order: a payment added or removed since the user was told
        // stops the deletion before anything is removed.
        if (!std::ranges::equal(payes, connus, {}, &Versement::numero, &Versement::numero))
            throw ErreurMetier::conflit(
                tr("Les paiements du bulletin {numero} viennent de changer sur un autre poste.", {{"numero", numero}}));
        db.delete_from("lignes_bulletin_paie", "bulletin_numero = ?", {numero});
        for (const Versement& paye : payes) {
            // Asked before the payment is withdrawn, while its cash movements are still as they
            // were.
            const bool sorti_de_caisse = db.table("mouvements_caisse")
                                             .where("reglement_numero", "=", paye.numero)
                                             .where("type_mouvement", "<>", "ENTREE")
                                             .exists();
            reglements_service::retirer(
                db, affectation_service::tenir(db, paye.numero),
                {.libelle = tr("Suppression du règlement {numero}", {{"numero", paye.numero}}), .deja = !sorti_de_caisse});
            // The row is read afresh once retirer is done with it; value() throws if it is gone.
            std::ignore = modeles::par_code(db, REGLEMENTS, paye.numero).value().delete_();
        }
        std::ignore = present.delete_();
    });
    action("Bulletin de paie %s supprimé, avec %d paiement(s)", {numero, connus.size()});
}

}  // namespace bulletins_service

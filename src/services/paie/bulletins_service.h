#pragma once
// Payslips saved, paid and deleted. Nobody is paid twice: what is still due is counted again, employee by employee, in the very
// block that writes the payment.
//
//     const BaseModel bulletin = enregistrer(db, saisie);
//     const Du du = lire_du(db, bulletin.valeurs());
//     if (du.a_payer() > 0) payer(db, bulletin.texte("numero"), du.a_payer());
//
// Refusals are ErreurMetier, and write nothing.

#include "config/permissions.h"
#include "db/base_model.h"
#include "services/documents/refus_document.h"
#include "services/paie/versements_service.h"

namespace bulletins_service {

inline constexpr Ressource RESSOURCE = "bulletins_paie";

/// How its user found a payslip.
struct Vu {
    std::string statut;
    bool verrouille = false;
    std::string modifie_le = {};  // empty for who wants his own to stand
};
struct Saisie {
    std::string numero = {};  // a new payslip has none
    std::string employe_code;
    versements_service::Periode periode;
    std::string date_paiement = {}, statut = {}, mode_code = {}, notes = {};
    std::vector<paie_service::Ligne> lignes = {};
    /// Refused when another station has validated, paid or reopened it since; a FicheChangee when it has written something else.
    std::optional<Vu> vu = {};
};

/// Its lines, employee and month no longer change: it left the state of a draft, or was paid. An advance on its month locks
/// nothing.
bool est_verrouille(DatabaseWorker& db, const Row& bulletin);
/// Of a locked payslip, only its status, payment date, mode and notes are written. One that is said to be paid while some of it
/// is due is validated: its payment makes it paid.
BaseModel enregistrer(DatabaseWorker& db, const Saisie& saisie);

/// Which payslip stands in the way of a new one.
class PeriodeCouverte : public ErreurMetier {
public:
    explicit PeriodeCouverte(const std::string& numero);
};

/// What remains to be paid on a payslip, and why.
struct Du {
    std::string employe;     // his name
    std::string mode, jour;  // the wallet that pays, by its code, and when
    double net = 0, deja_verse = 0;
    versements_service::Avances avances;

    double autres_versements() const;  // for the payslip itself
    double a_payer() const;
};
Du lire_du(DatabaseWorker& db, const Row& bulletin);
/// Whether its payment is asked for once it is saved: the options want it for those that are validated, and who says that one is
/// paid while some of it is due.
bool paiement_automatique(DatabaseWorker& db, const Row& bulletin, bool dit_paye = false);

/// Pays what the user has agreed to, notes the payslip on the advances of its month, and marks it as paid: all or nothing.
/// Refuses when another amount is due meanwhile. `jour` is when: the day that the payslip says unless told. Gives the number of
/// the payment.
std::string payer(DatabaseWorker& db, const std::string& numero, double montant, const Accord& accord = {},
                  std::string_view jour = {});
/// Nothing is due on it any more: notes it on the advances of its month, marks it as paid, and says how many they are.
int solder(DatabaseWorker& db, const std::string& numero);

/// In the block that wrote, corrected or cancelled a payment, its employee held: the payslip that it names, or on whose month it
/// is an advance, is paid once nothing is due on it, and due again otherwise.
void suivre(DatabaseWorker& db, const Row& reglement);

/// With its lines and the payments made for it; cash goes back to the drawer that gave it. Advances stay. `connus` are the
/// payments that the user was told of: refuses when there are others.
void supprimer(DatabaseWorker& db, const Row& bulletin, const std::vector<versements_service::Versement>& connus);

}  // namespace bulletins_service

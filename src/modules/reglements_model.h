#pragma once
// The vocabulary of payments, and what their lists select.

#include "db/base_model.h"

namespace reglements_model {

inline constexpr const char* SENS_ENTREE = "ENCAISSEMENT";
inline constexpr const char* SENS_SORTIE = "DECAISSEMENT";

struct Type {
    const char* code;
    const char* tiers;     // "CLIENT", "FOURNISSEUR", "EMPLOYE" or none
    const char* paiement;  // "VENTE", "ACHAT", "DEPENSE", "SALAIRE" or none: decides the default payment mode
};
extern const std::vector<Type> TYPES;
/// Those that the payment window offers for each direction, in its order.
extern const std::vector<const char*> TYPES_ENTREE, TYPES_SORTIE;

/// What people call them, in French: "Paiement client", "Encaissé". Another code comes back in words.
std::string libelle_type(std::string_view type_reglement);
std::string libelle_statut(std::string_view statut);  // those of documents too
std::string libelle_statut(const Row& reglement);     // what was paid out was not cashed
/// Empty for `AUTRE` and for a text that is no type.
std::string type_paiement(std::string_view type_reglement);
/// Which way its money goes; empty for `AUTRE`, which goes either way, and for a text that is no type.
std::string sens_naturel(std::string_view type_reglement);
/// The direction decides when the text is no type.
std::string famille_tiers(std::string_view type_reglement, std::string_view sens = {});

/// What a payment is, in French: "Paiement client". One that an expense made says so.
std::string libelle(const Row& reglement);
/// Neither refused nor cancelled.
bool compte(const Row& reglement);
/// In SQL, payments `r` that moved money: they count, are no invoice paid by a return, and are not those "on credit"
/// that older versions let one write.
extern const std::string ARGENT;

/// How much of a payment is shared out over documents, and what is left of it.
enum class Affectation { AUCUNE, PARTIELLE, TOTALE };
Affectation etat_affectation(const Row& reglement);
double solde_disponible(const Row& reglement);

/// What is empty selects nothing; both dates are included.
struct Filtre {
    std::string texte = {}, tiers_type = {}, sens = {}, type_reglement = {}, mode_paiement_code = {}, statut = {};
    std::int64_t tiers_id = 0;
    bool sans_tiers = false;
    std::string date_debut = {}, date_fin = {};
    std::optional<double> montant_min = {}, montant_max = {};
};
modeles::Recherche recherche(const Filtre& filtre);
/// What they brought or cost, as reports count it: neither transfers between accounts, nor the owner's money, nor an invoice
/// paid by a return.
double total(DatabaseWorker& db, modeles::Recherche reglements);
/// And what only changed its place or came from the owner.
double total_deplace(DatabaseWorker& db, modeles::Recherche reglements);

/// The parties of a family to pay or to be paid by, by `id`: active clients or suppliers, or all employees.
std::vector<modeles::Choix> tiers(DatabaseWorker& db, std::string_view famille);
/// The parties that have payments, by name: `tiers_type`, `tiers_id`, `tiers_nom`.
std::vector<Row> tiers_utilises(DatabaseWorker& db, std::string_view sens = {});

}  // namespace reglements_model

#pragma once
// Expenses paid on the spot: rent, fuel, bank fees. Each has a payment of its own, which takes the money out of a wallet
// and is known by its note alone, "Dépense : <numero>".
//
// Refusals are ErreurMetier, and write nothing.

#include "config/permissions.h"
#include "db/database_worker.h"
#include "services/documents/refus_document.h"

#include <filesystem>
#include <functional>

namespace depenses_service {

inline constexpr Ressource RESSOURCE = "depenses";
inline constexpr const char* CATEGORIE_FRAIS = "FRAIS_BANC";  // of transfers between wallets

struct Depense {
    std::string categorie_code;
    double montant = 0;
    std::string mode_code;     // the wallet
    std::string libelle = {};  // that of the category when empty
    std::string jour = {};     // today when empty
    std::string note = {};
    std::string justificatif = {};  // a JPEG photo, in Base64
};
/// Gives its number.
std::string enregistrer(DatabaseWorker& db, const Depense& depense);
/// Pays today one that no money has left for: a draft, one that was validated, or one that somebody paid from his own pocket.
void payer(DatabaseWorker& db, std::string_view numero, const Accord& accord = {});
/// Whether it can be.
bool est_a_payer(DatabaseWorker& db, const Row& depense);
/// The money comes back to where it was taken from.
void annuler(DatabaseWorker& db, std::string_view numero, std::string_view motif);

struct Categorie {
    std::string code, libelle;
};
std::optional<Categorie> categorie(DatabaseWorker& db, std::string_view code);
/// One that has this label already is given as it is.
Categorie creer_categorie(DatabaseWorker& db, std::string_view libelle);

/// What a payment notes to say which expense it pays; and the numbers of those that say so, cancelled ones included.
std::string note_reglement(std::string_view depense_numero);
std::vector<std::string> reglements(DatabaseWorker& db, std::string_view depense_numero);

// As part of a larger operation: numbers first, then the block. No right is asked ---------------------------------------

/// What can be refused before a number is spent. The block refuses it again.
void verifier(DatabaseWorker& db, const Depense& depense);
struct Numeros {
    std::string depense, reglement;
};
Numeros reserver(DatabaseWorker& db);
void enregistrer_dans_le_bloc(DatabaseWorker& db, const Numeros& numeros, const Depense& depense);
/// What the fees of a transfer note to say which one; and in the block that cancels it, they go with it.
std::string note_frais(std::string_view reglement_numero);
void annuler_frais(DatabaseWorker& db, const std::string& reglement_numero, const std::string& motif);
/// In the block that cancels a payment, which is then the first thing it holds: the expense that it paid is due again.
void reouvrir(DatabaseWorker& db, const Row& reglement);

// For the sheet of an expense, which pays what becomes `VALIDE` or `PAYE` where the options ask for it --------------------

/// The number of that payment; empty when none is due. `avant` is the status that the expense had. Where the options ask for no
/// payment, `demander` says whether the money of one that becomes `PAYE` goes out. Refused as any payment, but for the `accord`;
/// so is a correction that pays more.
std::string reserver_paiement(DatabaseWorker& db, std::string_view avant, const Row& depense,
                              const std::function<bool()>& demander = {}, const Accord& accord = {});
/// In the block that saves it: its payment follows. It is written under that number, if there is one; an expense that was
/// corrected corrects it, and one that is no longer due takes it back. `jour` is when it is paid: that of the expense unless
/// told. `jour_avant` is the day that the expense had: its payment of that day moves with it.
void suivre_fiche(DatabaseWorker& db, const Row& depense, const std::string& numero_reglement, const Accord& accord = {},
                  std::string_view jour = {}, std::string_view jour_avant = {});
/// Copies a receipt among the company's files, under the number of the expense, and gives its path there.
std::string ranger_justificatif(DatabaseWorker& db, const std::string& numero, const std::filesystem::path& fichier);

}  // namespace depenses_service

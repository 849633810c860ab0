#pragma once
// What the receipt of a payment says.

#include "base/row.h"

#include <string>
#include <vector>

class DatabaseWorker;

struct RecuImprime {
    Row societe = {};
    std::string titre = {};  // "REÇU DE PAIEMENT", "PIÈCE DE PAIEMENT"
    std::string numero = {}, date = {}, date_valeur = {};
    std::string nature = {}, statut = {}, mode = {}, reference = {}, banque = {};
    std::string tiers_titre = {}, tiers_nom = {};  // "Reçu de", "Binta"
    std::vector<std::string> tiers_details = {};   // address, telephone, tax number
    double montant = 0, applique = 0;
    std::string devise = "FCFA", lettres = {};

    struct Affectation {
        std::string document, type, date;
        double montant = 0;
    };
    std::vector<Affectation> affectations = {};  // the documents that it settled
    std::string notes = {}, filigrane = {};
    std::string signataire_gauche = {}, signataire_droit = {};
};

/// As the base holds it, in the print language. Throws PieceIntrouvable for an unknown number.
RecuImprime charger_recu(DatabaseWorker& db, const std::string& numero);

#pragma once
// What a printed quote, order or invoice says. Every layout draws this.

#include "services/documents/ligne_document.h"

#include <string>
#include <vector>

struct DocumentImprime {
    Row societe = {};  // of `parametres_societe`; empty when there is none
    std::string type_document = "FACTURE_VENTE";
    std::string titre = {};   // "FACTURE DE VENTE"
    std::string arrete = {};  // what comes before the amount in words
    std::string numero = {}, date = {}, echeance = {};
    std::string tiers_nom = {}, tiers_adresse = {}, tiers_nif = {};
    std::string reference = {}, objet = {}, notes = {};
    std::vector<LigneDocument> lignes = {};

    struct Taxe {
        std::string libelle;
        double base_ht = 0, montant = 0;
    };
    std::vector<Taxe> taxes = {};  // one a code and rate

    struct Totaux {
        double ht = 0;      // before any discount
        double remise = 0;  // all discounts
        double taux_pied = 0, remise_pied = 0;
        double taxes = 0, ttc = 0;
    } totaux = {};
    std::string lettres = {};    // the total in words; empty for 0
    std::string filigrane = {};  // "BROUILLON", "ANNULÉ"

    std::string devise() const { return societe.est_vide("devise_symbole") ? "FCFA" : societe.texte("devise_symbole"); }
};

/// The title that a document of this type has on paper, in the print language.
std::string titre_imprime(std::string_view type_document);

/// As the base holds it, in the print language. Throws PieceIntrouvable for an unknown number.
DocumentImprime charger_document(DatabaseWorker& db, const std::string& numero);

#pragma once
// What a printed quote, order or invoice says. Every layout draws this.

#include "base/row.h"
#include "base/tableau.h"

#include <array>

class DatabaseWorker;

/// A row of the table, as papers show it: it holds what was read for them and nothing else.
struct LigneImprimee {
    enum Genre { ARTICLE, TITRE, SOUS_TOTAL } genre = ARTICLE;
    int niveau = 0;  // of a title or a subtotal: 1 or 2
    std::string reference = {}, designation = {};
    double quantite = 0, pu_ht = 0, remise_pct = 0, pu_net = 0, total_ht = 0;
};

/// The columns of the table in every layout; titles and subtotals leave most of them empty.
struct ColonneImprimee {
    const char* titre;
    std::string (*texte)(const LigneImprimee& ligne);
    double part;         // of the width of the page
    double part_modele;  // the same in templates; 0 where they go without it
    Alignement alignement = Alignement::DROITE;
    bool longue = false;  // runs over several lines
};
extern const std::array<ColonneImprimee, 7> COLONNES_DOCUMENT;

struct DocumentImprime {
    Row societe = {};  // of `parametres_societe`; empty when there is none
    std::string type_document = "FACTURE_VENTE";
    std::string titre = {};   // "FACTURE DE VENTE"
    std::string arrete = {};  // what comes before the amount in words
    std::string numero = {}, date = {}, echeance = {};
    std::string tiers_nom = {}, tiers_adresse = {}, tiers_nif = {};
    std::string reference = {}, objet = {}, notes = {};
    std::vector<LigneImprimee> lignes = {};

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
    std::string lettres = {};                // the total in words; empty for 0
    std::vector<std::string> mentions = {};  // at the foot of quotes and invoices: the company's terms, and its own words
    std::string filigrane = {};              // "BROUILLON", "ANNULÉ"

    /// What the other party is to this paper, in the print language: who sent us an invoice doesn't receive it.
    std::string titre_tiers() const;
    std::string devise() const { return societe.est_vide("devise_symbole") ? "FCFA" : societe.texte("devise_symbole"); }
};

/// The title that a document of this type has on paper, in the print language.
std::string titre_imprime(std::string_view type_document);

/// As the base holds it, in the print language. Throws PieceIntrouvable for an unknown number.
DocumentImprime charger_document(DatabaseWorker& db, const std::string& numero);

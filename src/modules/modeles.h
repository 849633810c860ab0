#pragma once
// Every table of the company's data, each described once in the file of its domain. A header of the same name says
// what a domain can do beyond searching, saving and deleting.

#include "db/base_model.h"

// articles_model.cpp
extern const ModelDef ARTICLES, FAMILLES_ARTICLES, UNITES_MESURE, CONDITIONNEMENTS, ARTICLES_COMPOSES, CONDITIONNEMENTS_ARTICLES,
    REPRISES_PRIX_ACHAT;
// stock_model.cpp
extern const ModelDef DEPOTS, EMPLACEMENTS_DEPOT, STOCKS, MOUVEMENTS_STOCK, LOTS_ARTICLES;
extern const ModelDef STOCK_ARTICLES;  // a view, only read: an article over all depots
// tarification_model.cpp
extern const ModelDef TYPES_TARIFS, TARIFS_ARTICLES, TARIFS_CLIENTS, TARIFS, TYPES_TAXES, TAXES_ARTICLES, TAXES_FAMILLES,
    PROMOTIONS, PROMOTIONS_ARTICLES, PROMOTIONS_FAMILLES, REMISES_CLIENTS_ARTICLES, REMISES_CLIENTS_FAMILLES;
// tiers_model.cpp
extern const ModelDef CLIENTS, FOURNISSEURS, CATEGORIES_TIERS, MODES_PAIEMENT, CONDITIONS_REGLEMENT, CATEGORIES_COMPTABLES;
// documents_model.cpp
extern const ModelDef ENTETES_DOCUMENTS, LIGNES_DOCUMENTS, TAXES_LIGNES_DOCUMENTS, TYPES_DOCUMENTS, STATUTS_DOCUMENTS,
    PARAMETRES_NUMEROTATION;
// reglements_model.cpp
extern const ModelDef REGLEMENTS, AFFECTATIONS_REGLEMENTS, OPERATIONS_TRESORERIE, DEPENSES, CATEGORIES_DEPENSES;
// pos_model.cpp
extern const ModelDef CAISSES, UTILISATEURS_CAISSES, SESSIONS_CAISSE, MOUVEMENTS_CAISSE, ECARTS_CAISSE, TICKETS_POS,
    LIGNES_TICKETS_POS, TAXES_LIGNES_TICKETS_POS, PAIEMENTS_TICKETS_POS;
// compta_model.cpp
extern const ModelDef PLAN_COMPTABLE, COMPTES_DEFAUT, EXERCICES_COMPTABLES, ECRITURES_COMPTABLES;
// paie_model.cpp
extern const ModelDef EMPLOYES, PROFILS, EMPLOYES_PROFILS, DEPARTEMENTS, POSTES, RUBRIQUES_PAIE, EMPLOYES_RUBRIQUES_PAIE,
    BULLETINS_PAIE, LIGNES_BULLETIN_PAIE;
// abonnements_model.cpp
extern const ModelDef ABONNEMENTS, LIGNES_ABONNEMENTS, ECHEANCES_ABONNEMENTS, RAPPELS_ABONNEMENTS, PRIX_DUREES_ABONNEMENTS,
    BAREME_DUREES_ABONNEMENTS;
// projets_model.cpp
extern const ModelDef PROJETS, PROJETS_BULLETINS_PAIE;
// droits_model.cpp
extern const ModelDef UTILISATEURS, ROLES, UTILISATEURS_ROLES, RESSOURCES, PERMISSIONS, DROITS_DEPOTS_UTILISATEURS;
// societe_model.cpp
extern const ModelDef PARAMETRES_SOCIETE, OPTIONS_LOGICIEL;

namespace modeles {

/// All of them, and the one of a table's name or null: for exports and the catalogue of rights.
const std::vector<const ModelDef*>& toutes();
const ModelDef* par_table(std::string_view table);

}  // namespace modeles

/*
 * Describes three screens as data: clients, suppliers and the categories that sort them, each as a
 * ListeDef that ties a model to its columns, its form and its title. Clients and suppliers share
 * colonnes and lire_dus, which gives every row the amount that the "du" column shows and that
 * .sommes names. ECRANS then puts each list under its key.
 */
#include "modules/dettes.h"
#include "modules/modeles.h"
#include "ui/navigation/ecrans.h"
#include "ui/tiers/fiche_tiers.h"

using namespace fiche;

/// Who is it, how is he reached, what is owed; then the rest.
static std::vector<ColonneListe> colonnes(const char* du) {
    return {{"code", 110},
            {"raison_sociale", 220},
            {"Téléphone", "telephone1", 130},
            {"ville", 110},
            {du, "du", 120, cellule::montant},
            {"nom_court", 130},
            {"Personne morale", "est_personne_morale", 120, cellule::oui_non},
            {"civilite", 80},
            {"prenom", 110}};
}

// Asks for the amounts of all the rows in one call, then hands them out by id. A row that the
// answer leaves out gets 0: with ids 3 and 8 and an answer that holds only 8 at 1500, row 3 shows
// 0 and row 8 shows 1500.
template <tiers_model::Type TYPE>
static void lire_dus(DatabaseWorker& db, std::vector<Row>& tiers) {
    std::vector<std::int64_t> cles;
    for (const Row& t : tiers) cles.push_back(t.entier("id"));
    const auto dus = dettes::de_tous(db, TYPE, cles);
    for (Row& t : tiers) {
        const auto du = dus.find(t.entier("id"));
        t.mettre("du", du == dus.end() ? 0 : du->second);
    }
}

static const ListeDef LISTE_CLIENTS = {
    .modele = CLIENTS,
    .titre = "Clients",
    .fiche = ouvrir_fiche<FicheClient>(),
    .colonnes = colonnes("Nous doit"),
    .premier = "Nouveau client",
    .help_id = "clients",
    .titre_impression = "LISTE DES CLIENTS",
    .completer = lire_dus<tiers_model::CLIENT>,
    .sommes = {"du"},
};

static const ListeDef LISTE_FOURNISSEURS = {
    .modele = FOURNISSEURS,
    .titre = "Fournisseurs",
    .fiche = ouvrir_fiche<FicheFournisseur>(),
    .colonnes = colonnes("À lui payer"),
    .premier = "Nouveau fournisseur",
    .help_id = "fournisseurs",
    .titre_impression = "LISTE DES FOURNISSEURS",
    .completer = lire_dus<tiers_model::FOURNISSEUR>,
    .sommes = {"du"},
};

static const FicheDef FICHE_CATEGORIE_TIERS = {
    .modele = CATEGORIES_TIERS,
    .nouveau = "Nouvelle Catégorie tiers",
    .help_id = "clients",
    .champs = {{"code", sur(12)}, {"libelle", sur(12)}, {"type_tiers", sur(12)}, {"est_actif"}},
};

static const ListeDef LISTE_CATEGORIES_TIERS = {
    .modele = CATEGORIES_TIERS,
    .titre = "Catégories de tiers",
    .fiche = ouvrir_fiche(FICHE_CATEGORIE_TIERS),
    .colonnes = {{"code", 120}, {"libelle", 240}, {"type_tiers", 180}, {"est_actif", 80, cellule::oui_non}},
    .help_id = "clients",
};

// Stays below the lists: it copies their .fiche, and the objects of one source file are
// initialised in the order of their definitions.
static const ecrans::Ecran ECRANS[] = {
    {"clients", fabrique<LISTE_CLIENTS>, LISTE_CLIENTS.fiche},
    {"fournisseurs", fabrique<LISTE_FOURNISSEURS>, LISTE_FOURNISSEURS.fiche},
    {"categories_tiers", fabrique<LISTE_CATEGORIES_TIERS>},
};

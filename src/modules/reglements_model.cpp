/*
 * Defines payments, their allocation to documents, treasury operations and expenses, then gives
 * the rules that tell what a payment is worth. The tables of types and statuses drive both the
 * labels and the direction, party and kind derived from a type. Two hooks guard deletions: a
 * payment has to be unallocated and no longer count, and an expense has to have no payment still
 * standing. `recherche` turns a filter into a search, which `total` and `total_deplace` then sum,
 * the first without treasury operations and the second over those that move money.
 */
#include "modules/reglements_model.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/compta_model.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "modules/projets_model.h"
#include "utils/langues.h"

using namespace modele;

/// What it settled would be due to nobody, and its money would be nowhere.
static void garder_s_il_compte(BaseModel& reglement) {
    // Allocations are looked at first, since a cancelled payment that still settles a document
    // must not go either. What passes both tests is a payment with nothing applied and the status
    // ANNULE or REFUSE.
    if (reglements_model::etat_affectation(reglement.stocke()) != reglements_model::Affectation::AUCUNE)
        throw ErreurMetier(
            tr("Ce paiement est déjà affecté à une ou plusieurs pièces.\n\nSupprimez d'abord ses affectations pour "
               "pouvoir le supprimer."));
    // EN_ATTENTE counts as well: a payment that is merely waiting has to be cancelled before it
    // can be deleted.
    if (reglements_model::compte(reglement.stocke()))
        throw ErreurMetier(tr("Ce paiement compte : annulez-le, avec son motif. L'argent revient alors d'où il venait."));
}

/// Its payment would stand without it, and a closed project would have cost less.
static void garder_si_payee(BaseModel& depense) {
    compta_model::garder_exercice(depense);
    // An expense without a project skips this. Otherwise the project is held until the end of the
    // transaction, so it cannot be closed between this test and the deletion.
    if (const std::string projet = depense.stocke().texte("projet_code"); !projet.empty())
        projets_model::tenir_ouvert(depense.db(), projet);
    // No column links an expense to its payment: the link is the text of `notes`. Expense D-12 is
    // looked for as "Dépense : D-12", compared whole, so the prefix must stay identical wherever
    // such a payment is written. Payments that were cancelled or refused no longer hold the
    // expense back.
    if (depense.db().fetch_one(
            "SELECT numero FROM reglements WHERE type_reglement = 'AUTRE' AND notes = ? AND statut NOT IN ('ANNULE', 'REFUSE')",
            {"Dépense : " + depense.stocke().texte("numero")}))
        throw ErreurMetier(
            tr("Cette dépense est payée : mettez-la d'abord à « Annulée », l'argent revient alors d'où il venait."));
}

// The entries of `type_reglement` and `statut` are more than form choices: the label functions
// below read them by column name. Renaming one of these columns, or dropping its entries, breaks
// them.
const ModelDef REGLEMENTS = {
    .table = "reglements",
    .code = "numero",
    .libelle = "numero",
    .cherche{"numero", "type_reglement", "sens", "date_reglement", "date_valeur", "tiers_nom", "reference_paiement"},
    .tri = "date_reglement DESC, numero DESC",
    .audit = true,
    .grande = true,
    .sans_suite = true,
    .colonnes{
        {"numero", "Numéro", code(50), obligatoire, unique},
        {"type_reglement", "Type règlement", texte(30), obligatoire,
         suggere({{"ENCAISSEMENT_CLIENT", a_traduire("Paiement client")},
                  {"PAIEMENT_FOURNISSEUR", a_traduire("Paiement fournisseur")},
                  {"PAIEMENT_SALAIRE", a_traduire("Paiement salaire")},
                  {"PAIEMENT_TAXE", a_traduire("Paiement taxe / impôt")},
                  {"REMBOURSEMENT_CLIENT", a_traduire("Remboursement client")},
                  {"REMBOURSEMENT_FOU", a_traduire("Remboursement fournisseur")},
                  {"AVANCE_CLIENT", a_traduire("Avance client")},
                  {"AVANCE_FOURNISSEUR", a_traduire("Avance fournisseur")},
                  {"AUTRE", a_traduire("Autre")}})},
        {"sens", "Sens", texte(20), obligatoire,
         suggere({{"ENCAISSEMENT", a_traduire("Encaissement")}, {"DECAISSEMENT", a_traduire("Décaissement")}})},
        {"date_reglement", "Date règlement", date, obligatoire, du_jour},
        {"date_valeur", "Date valeur", date},
        {"tiers_type", "Type de tiers", texte(20),
         suggere(
             {{"CLIENT", a_traduire("Client")}, {"FOURNISSEUR", a_traduire("Fournisseur")}, {"EMPLOYE", a_traduire("Salarié")}})},
        {"tiers_id", "Tiers", entier, nul, personnel},
        {"tiers_nom", "Nom du tiers", texte(255), personnel},
        {"mode_paiement_code", "Mode paiement", reference(MODES_PAIEMENT), obligatoire},
        {"reference_paiement", "Référence paiement", code(255), personnel},
        {"banque_nom", "Banque", texte(255), personnel},
        {"montant", "Montant", nombre, obligatoire, defaut(0)},
        {"montant_applique", "Montant appliqué", nombre},
        {"montant_disponible", "Montant disponible", nombre},
        {"statut", "Statut", texte(30), defaut("EN_ATTENTE"),
         suggere({{"EN_ATTENTE", a_traduire("En attente")},
                  {"ENCAISSE", a_traduire("Encaissé")},
                  {"REFUSE", a_traduire("Refusé")},
                  {"ANNULE", a_traduire("Annulé")},
                  {"PARTIELLEMENT_AFFECTE", a_traduire("Partiellement affecté")},
                  {"AFFECTE", a_traduire("Affecté")}})},
        {"taxe_code", "Type de taxe", reference(TYPES_TAXES)},
        {"periode_taxe", "Période de taxe", texte(255)},
        {"notes", "Notes", texte_long, personnel},
        {"createur_code", "Créé par", reference(EMPLOYES), personnel},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
        {"impact_tresorerie", "Effet sur la trésorerie", entier, defaut(1), a_part},
        {"projet_code", "Projet", reference(PROJETS), a_part, personnel},
        {"montant_rendu", "Montant rendu", nombre, nul, a_part},
    },
    .avant_suppression = garder_s_il_compte,
};

// The part of a payment that settles one document.
const ModelDef AFFECTATIONS_REGLEMENTS = {
    .table = "affectations_reglements",
    .libelle = "reglement_numero",
    .cherche{"reglement_numero", "document_numero"},
    .grande = true,
    .sans_suite = true,
    .colonnes{
        {"reglement_numero", "N° règlement", reference(REGLEMENTS), obligatoire},
        {"document_numero", "N° document", reference(ENTETES_DOCUMENTS), obligatoire},
        {"montant_affecte", "Montant affecté", nombre},
        {"date_affectation", "Date d'affectation", date, obligatoire, du_jour},
        {"notes", "Notes", texte_long},
    },
};

// What an `AUTRE` payment is when money moves outside sales, purchases and expenses.
const ModelDef OPERATIONS_TRESORERIE = {
    .table = "operations_tresorerie",
    .libelle = "nature",
    .colonnes{
        {"reglement_numero", "N° règlement", reference(REGLEMENTS), obligatoire, unique},
        {"nature", "Nature", texte(20), obligatoire},
        {"lien", "Lien", reference(REGLEMENTS)},
        {"date_creation", "Créé le", instant},
    },
};

const ModelDef CATEGORIES_DEPENSES = {
    .table = "categories_depenses",
    .libelle = "libelle",
    .cherche{"code", "libelle", "description", "compte_comptable"},
    .indispensables{"FRAIS_BANC"},
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"description", "Description", texte_long},
        {"compte_comptable", "Compte comptable", texte(20)},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

// Saving an expense is checked against the accounting year, and deleting it goes through
// `garder_si_payee`. The view adds the label of the category by a LEFT JOIN, so an expense without
// a category is still listed.
const ModelDef DEPENSES = {
    .table = "depenses",
    .code = "numero",
    .libelle = "numero",
    .cherche{"numero", "date_depense", "libelle", "description", "beneficiaire"},
    .vue =
        "(SELECT d.*, c.libelle AS categorie_libelle FROM depenses d LEFT JOIN categories_depenses c ON c.code = "
        "d.categorie_code)",
    .audit = true,
    .grande = true,
    .colonnes{
        {"numero", "Numéro", code(50), obligatoire, unique},
        {"categorie_code", "Catégorie", reference(CATEGORIES_DEPENSES)},
        {"date_depense", "Date dépense", date, obligatoire, du_jour},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"description", "Description", texte_long},
        {"beneficiaire", "Bénéficiaire", texte(255)},
        {"tiers_id", "Fournisseur", entier, nul},
        {"montant_ht", "Montant HT", nombre},
        {"taux_taxe", "Taux de taxe", nombre},
        {"montant_taxe", "Montant de la taxe", nombre},
        {"montant_ttc", "Montant TTC", nombre},
        {"mode_paiement_code", "Mode de paiement", reference(MODES_PAIEMENT)},
        {"reference_paiement", "Référence paiement", code(255)},
        {"employe_code", "Employé", reference(EMPLOYES)},
        {"est_rembourse", "Remboursé", drapeau},
        {"justificatif_chemin", "Justificatif", texte(500)},
        {"statut", "Statut", texte(20), defaut("BROUILLON"),
         suggere({{"BROUILLON", a_traduire("Brouillon")},
                  {"VALIDE", a_traduire("Validée")},
                  {"PAYE", a_traduire("Payée")},
                  {"ANNULE", a_traduire("Annulée")}})},
        {"notes", "Notes", texte_long},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
        {"projet_code", "Projet", reference(PROJETS)},
    },
    .verifier = compta_model::verifier_exercice,
    .avant_suppression = garder_si_payee,
};

namespace reglements_model {

// Each row gives a type, the family of its party and the kind of payment it makes. An empty text
// is an answer too: the type is known, but implies no party or no kind. `trouver` hands out
// pointers into this vector, which stay valid because it is const.
const std::vector<Type> TYPES = {
    {"ENCAISSEMENT_CLIENT", "CLIENT", "VENTE"},
    {"PAIEMENT_FOURNISSEUR", "FOURNISSEUR", "ACHAT"},
    {"PAIEMENT_SALAIRE", "EMPLOYE", "SALAIRE"},
    {"PAIEMENT_TAXE", "", "DEPENSE"},
    {"REMBOURSEMENT_CLIENT", "CLIENT", "VENTE"},
    {"REMBOURSEMENT_FOU", "FOURNISSEUR", "ACHAT"},
    {"AVANCE_CLIENT", "CLIENT", "VENTE"},
    {"AVANCE_FOURNISSEUR", "FOURNISSEUR", "ACHAT"},
    {"AUTRE", "", ""},
};
// AUTRE is in this list and in the next one, as it can go either way; `sens_naturel` therefore has
// to set it apart before searching them. A new type needs a row in TYPES and a place in one of
// these lists.
const std::vector<const char*> TYPES_ENTREE = {"ENCAISSEMENT_CLIENT", "AVANCE_CLIENT", "REMBOURSEMENT_FOU", "AUTRE"};
const std::vector<const char*> TYPES_SORTIE = {"PAIEMENT_FOURNISSEUR", "PAIEMENT_SALAIRE",     "PAIEMENT_TAXE",
                                               "AVANCE_FOURNISSEUR",   "REMBOURSEMENT_CLIENT", "AUTRE"};

namespace {

// Statuses that documents have and payments lack. `libelle_statut` searches them after those of
// payments, so one function can label both.
const EntreesDef STATUTS_DOCUMENTS = {
    {"EMIS", a_traduire("Émis")},   {"VALIDE", a_traduire("Validé")}, {"PARTIEL", a_traduire("Réglé en partie")},
    {"REGLE", a_traduire("Réglé")}, {"PAYE", a_traduire("Payé")},     {"TRANSFORME", a_traduire("Transformé")},
    {"LIVRE", a_traduire("Livré")}};

// Lists are searched in the order given and the first match wins, so a code present in two of them
// takes its label from the earlier one.
std::string libelle(std::initializer_list<const EntreesDef*> entrees, std::string_view code) {
    for (const EntreesDef* liste : entrees)
        for (const EntreeDef& entree : *liste)
            if (entree.valeur.vue() == code) return entree.libelle;
    // An unknown code is made readable instead of being refused: "EN_COURS" keeps its "E", the
    // rest "N_COURS" becomes "n cours", and the result is "En cours". `std::min` keeps the start
    // within the text, since `substr` throws when it begins past the end; an empty code gives an
    // empty label.
    return std::string(code.substr(0, 1)) + minuscules(remplacer(code.substr(std::min<std::size_t>(1, code.size())), "_", " "));
}

// Compares with case, and gives a null pointer for a type that is not in TYPES, which callers have
// to test.
const Type* trouver(std::string_view type_reglement) {
    for (const auto& type : TYPES)
        if (type_reglement == type.code) return &type;
    return nullptr;
}

}  // namespace

std::string libelle_type(std::string_view type_reglement) {
    return libelle({REGLEMENTS.colonne("type_reglement")->entrees()}, type_reglement);
}

std::string libelle_statut(std::string_view statut) {
    return libelle({REGLEMENTS.colonne("statut")->entrees(), &STATUTS_DOCUMENTS}, statut);
}

// The table has one status for money that has moved, ENCAISSE, whichever way it went. The
// direction is needed to name it properly on an outgoing payment, which is why this overload takes
// the row and not just the status.
std::string libelle_statut(const Row& reglement) {
    const std::string statut = reglement.texte("statut");
    return statut == "ENCAISSE" && reglement.texte("sens") == SENS_SORTIE ? a_traduire("Décaissé") : libelle_statut(statut);
}

// Empty both for an unknown type and for AUTRE, so an empty answer does not prove that the type is
// unknown.
std::string type_paiement(std::string_view type_reglement) {
    const auto* type = trouver(type_reglement);
    return type ? type->paiement : "";
}

// Empty means that the type does not settle the direction, either because it is AUTRE or because
// it is unknown; the caller then has to get it from elsewhere. The early return matters: AUTRE is
// in TYPES_ENTREE and would otherwise come out as incoming.
std::string sens_naturel(std::string_view type_reglement) {
    if (type_reglement == "AUTRE") return "";
    if (std::ranges::count(TYPES_ENTREE, type_reglement)) return SENS_ENTREE;
    return std::ranges::count(TYPES_SORTIE, type_reglement) ? SENS_SORTIE : "";
}

// A known type decides alone, even when its family is empty: PAIEMENT_TAXE gives no family
// whatever the direction. The direction serves only for types missing from TYPES, where money
// going out suggests a supplier and money coming in a client.
std::string famille_tiers(std::string_view type_reglement, std::string_view sens) {
    if (const auto* type = trouver(type_reglement)) return type->tiers;
    if (egal_sans_casse(sens, SENS_SORTIE)) return "FOURNISSEUR";
    return egal_sans_casse(sens, SENS_ENTREE) ? "CLIENT" : "";
}

// The payment of an expense is stored as AUTRE and recognised by the start of its notes, the same
// text that `garder_si_payee` searches for, so this test goes before the ordinary label. An
// unknown type is shown as it is stored, unlike in `libelle_type`, which rewrites it, and a
// missing one as a dash.
std::string libelle(const Row& reglement) {
    const std::string type = reglement.texte("type_reglement");
    if (type == "AUTRE" && reglement.texte("notes").starts_with("Dépense")) return a_traduire("Paiement dépense");
    const auto& entrees = *REGLEMENTS.colonne("type_reglement")->entrees();
    const auto connue = std::ranges::find(entrees, Value(type), &EntreeDef::valeur);
    return connue != entrees.end() ? connue->libelle : type.empty() ? "—" : type;
}

// Only two statuses take a payment out of the accounts. The same pair is written in SQL in
// `ARGENT` and in `garder_si_payee`; a change here has to be made there too.
bool compte(const Row& reglement) {
    const std::string statut = reglement.texte("statut");
    return statut != "ANNULE" && statut != "REFUSE";
}

// A condition to place in a query where `reglements` has the alias `r`. It leaves out the modes of
// type CREDIT and COMPENSATION, by which a debt can be settled without money changing hands.
const std::string ARGENT =
    "r.statut NOT IN ('ANNULE', 'REFUSE') AND r.mode_paiement_code NOT IN (SELECT code FROM modes_paiement WHERE type_paiement"
    " IN ('CREDIT', 'COMPENSATION'))";

// Amounts are floating-point, so both limits allow a gap of DEMI_CENTIME instead of testing
// equality. For a payment of 100, nothing applied gives AUCUNE, 40 PARTIELLE and 100 TOTALE. The
// test for nothing comes first, so a payment of 0 without allocations is AUCUNE and not TOTALE.
Affectation etat_affectation(const Row& reglement) {
    const double applique = reglement.reel("montant_applique");
    if (applique <= DEMI_CENTIME) return Affectation::AUCUNE;
    return applique + DEMI_CENTIME >= reglement.reel("montant") ? Affectation::TOTALE : Affectation::PARTIELLE;
}

// Computed from the amount and what was applied, not read from `montant_disponible`. It does not
// go below zero: 120 applied on a payment of 100 leaves 0, not -20.
double solde_disponible(const Row& reglement) {
    return arrondi(std::max(0.0, reglement.reel("montant") - reglement.reel("montant_applique")), 2);
}

modeles::Recherche recherche(const Filtre& filtre) {
    modeles::Recherche r{.texte = filtre.texte};
    // The pairs hold pointers to the fields of `filtre`, which outlives the loop, so no text is
    // copied. The first name of each pair is the column, and an empty field adds no criterion.
    for (const auto& [colonne, valeur] : {std::pair{"tiers_type", &filtre.tiers_type},
                                          {"sens", &filtre.sens},
                                          {"type_reglement", &filtre.type_reglement},
                                          {"mode_paiement_code", &filtre.mode_paiement_code},
                                          {"statut", &filtre.statut}})
        if (!valeur->empty()) r.criteres.mettre(colonne, *valeur);
    if (filtre.tiers_id) r.criteres.mettre("tiers_id", filtre.tiers_id);
    // COALESCE takes in both ways of having no party, NULL and an empty text. Combined with a
    // `tiers_type`, this condition can match nothing.
    if (filtre.sans_tiers) r.et("COALESCE(tiers_type, '') = ''");
    if (!filtre.date_debut.empty()) r.et("date_reglement >= ?", {filtre.date_debut});
    // `date_reglement` is a day without a time, so the bound includes the last day as it stands,
    // with no hour to add.
    if (!filtre.date_fin.empty()) r.et("date_reglement <= ?", {filtre.date_fin});
    // The bounds are optional values and not numbers with a special zero, so a minimum or maximum
    // of 0 is applied like any other.
    if (filtre.montant_min) r.et("montant >= ?", {*filtre.montant_min});
    if (filtre.montant_max) r.et("montant <= ?", {*filtre.montant_max});
    return r;
}

// The search is taken by value: the condition added here stays in the copy, and the caller can go
// on using its own for the list or for `total_deplace`.
double total(DatabaseWorker& db, modeles::Recherche reglements) {
    // NOT IN would select nothing if the subquery returned a single NULL; it relies on
    // `reglement_numero` being mandatory in OPERATIONS_TRESORERIE.
    reglements.et("numero NOT IN (SELECT o.reglement_numero FROM operations_tresorerie o)");
    return modeles::calculer(db, REGLEMENTS, reglements, "SUM(montant) AS total").front().reel("total");
}

// Complements `total`, which leaves out all treasury operations. Those of nature COMPENSATION are
// in neither sum, so the two added together can be less than the sum of the listed payments.
double total_deplace(DatabaseWorker& db, modeles::Recherche reglements) {
    reglements.et("numero IN (SELECT o.reglement_numero FROM operations_tresorerie o WHERE o.nature <> 'COMPENSATION')");
    return modeles::calculer(db, REGLEMENTS, reglements, "SUM(montant) AS total").front().reel("total");
}

// The family is matched to a table by adding an "s" and ignoring case: "CLIENT" gives "CLIENTs",
// which equals "clients". The name put in the SQL comes from the fixed list, not from the
// argument. A family that matches nothing leaves `sql` empty and gives an empty list. Clients and
// suppliers have to be active, whereas employees are listed without that condition.
std::vector<modeles::Choix> tiers(DatabaseWorker& db, std::string_view famille) {
    std::string sql;
    if (egal_sans_casse(famille, "EMPLOYE"))
        sql = "SELECT id, code, nom, prenom FROM employes ORDER BY " + db.ordre_expr("employes", "nom") + ", " +
              db.ordre_expr("employes", "prenom");
    for (const char* table : {"clients", "fournisseurs"})
        if (egal_sans_casse(std::string(famille) + "s", table))
            sql = std::string("SELECT id, code, raison_sociale AS nom FROM ") + table + " WHERE est_actif = 1 ORDER BY " +
                  db.ordre_expr(table, "raison_sociale");
    std::vector<modeles::Choix> choix;
    if (sql.empty()) return choix;
    for (const auto& row : db.fetch_all(sql)) {
        // The queries on clients and suppliers select no `prenom`, which leaves a space at the end
        // for `rogner` to remove. Code E003 with NZE and Marie gives "E003 — NZE Marie"; without
        // any name, the code stands alone, with no dash.
        const auto nom = row.texte("nom") + " " + row.texte("prenom");
        const auto identite = rogner(nom);
        choix.push_back({row["id"], row.texte("code") + (identite.empty() ? "" : " — " + std::string(identite))});
    }
    return choix;
}

// Names come from the records of the parties, not from the `tiers_nom` kept on payments, so a
// renamed party appears once, under its present name, and one whose record is gone does not
// appear. Somebody who is both client and supplier has one row for each. An empty `sens` means
// both directions.
std::vector<Row> tiers_utilises(DatabaseWorker& db, std::string_view sens) {
    const auto par_nom = [](const Row& a, const Row& b) { return comparer(a["tiers_nom"].vue(), b["tiers_nom"].vue()) < 0; };
    std::vector<Row> utilises;
    for (const auto& [type, table, nom] : {std::tuple{"CLIENT", "clients", "raison_sociale"},
                                           {"FOURNISSEUR", "fournisseurs", "raison_sociale"},
                                           {"EMPLOYE", "view_employes", "nom_complet"}}) {
        // The boundary between the rows merged so far and the new ones is kept as a count, because
        // `push_back` can reallocate the vector and invalidate an iterator.
        const auto connus = std::ssize(utilises);
        // The type fills the first question mark and the direction the second, which is in the SQL
        // under the same condition as here.
        Params params{type};
        if (!sens.empty()) params.push_back(sens);
        // COALESCE keeps engines from looking among all payments of one direction, instead of those of the party.
        for (const auto& row :
             db.fetch_all("SELECT t.id, t." + std::string(nom) + " AS nom FROM " + table +
                              " t WHERE EXISTS (SELECT 1 FROM reglements r WHERE r.tiers_type = ? AND r.tiers_id = t.id" +
                              (sens.empty() ? "" : " AND COALESCE(r.sens, '') = ?") + ") ORDER BY " +
                              db.ordre_expr(table, "t." + std::string(nom)),
                          params))
            utilises.push_back({{"tiers_type", type}, {"tiers_id", row["id"]}, {"tiers_nom", row["nom"]}});
        // Both halves have to be in the order of `par_nom` already, so the ORDER BY of the query
        // must agree with `comparer`; otherwise the merged list would be out of order. The merge
        // is stable: for equal names, clients come before suppliers, and suppliers before
        // employees.
        std::inplace_merge(utilises.begin(), utilises.begin() + connus, utilises.end(), par_nom);
    }
    return utilises;
}

}  // namespace reglements_model

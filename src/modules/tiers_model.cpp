/*
 * Defines the tables of clients, suppliers and the small lists they draw on, and works out in SQL
 * what the company has done with one client or supplier. The definitions share the column list
 * that `colonnes` builds, and their deletion passes through `garder_si_cite`. For the figures,
 * `pieces` and `reglements` each build a condition with its bound values, and `compte` appends it
 * to the SELECT that `sommes` writes. The fragments name their columns through the aliases `d` and
 * `r`, so the FROM clause of a query that uses them has to declare the same aliases.
 */
#include "modules/tiers_model.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/documents_model.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "modules/societe_model.h"
#include "utils/langues.h"

using namespace modele;

namespace {

// Both bounds of `taux_remise_global` carry this sentence, so -5 and 120 are refused in the same
// words.
constexpr const char* REMISE = a_traduire("La remise doit être comprise entre 0 et 100 %.");

/// What clients and suppliers have in common, then the columns of their own.
std::vector<ColonneDef> colonnes(const char* type, const std::vector<ColonneDef>& propres = {}) {
    // `type` ends up only in the default of `type_tiers`; the rest is the same for both tables.
    // This runs while CLIENTS and FOURNISSEURS are being initialised, before CATEGORIES_TIERS and
    // MODES_PAIEMENT further down, so the contents of those two can't be relied on here.
    std::vector<ColonneDef> toutes{
        {"code", "Code", code(50), obligatoire, unique},
        {"type_tiers", "Type de tiers", texte(20), defaut(type)},
        {"raison_sociale", "Raison sociale", texte(255), obligatoire},
        {"nom_court", "Nom court", texte(255)},
        {"est_personne_morale", "Personne morale (société)", drapeau, defaut(1)},
        {"civilite", "Civilité", texte(255)},
        {"prenom", "Prénom", texte(255)},
        {"forme_juridique", "Forme juridique", texte(255)},
        {"categorie_code", "Catégorie", reference(CATEGORIES_TIERS)},
        {"numero_contribuable", "N° Contribuable / NIF", texte(255)},
        {"numero_rccm", "N° RCCM", texte(255)},
        {"numero_cnss", "N° CNSS", texte(255)},
        {"adresse_ligne1", "Adresse ligne 1", texte(255)},
        {"adresse_ligne2", "Adresse ligne 2", texte(255)},
        {"quartier", "Quartier", texte(255)},
        {"ville", "Ville", texte(255)},
        {"code_postal", "Code postal", texte(255)},
        {"pays", "Pays", texte(255)},
        {"boite_postale", "Boîte postale", texte(255)},
        {"telephone1", "Téléphone principal", texte(255)},
        {"telephone2", "Téléphone secondaire", texte(255)},
        {"mobile", "Mobile", texte(255)},
        {"fax", "Fax", texte(255)},
        {"email", "Email principal", texte(255)},
        {"email_comptabilite", "Email comptabilité", texte(255)},
        {"site_web", "Site web", texte(255)},
        {"contact_nom", "Nom du contact", texte(255)},
        {"contact_prenom", "Prénom du contact", texte(255)},
        {"contact_poste", "Poste / Fonction", texte(255)},
        {"contact_telephone", "Téléphone direct", texte(255)},
        {"contact_email", "Email du contact", texte(255)},
        {"mode_paiement_code", "Mode de paiement habituel", reference(MODES_PAIEMENT)},
        {"delai_paiement", "Délai paiement (jours)", entier, min_valeur(0), defaut(30)},
        {"plafond_credit", "Plafond de crédit (FCFA)", nombre},
        {"encours_actuel", "Encours actuel (FCFA)", nombre},
        {"compte_tiers", "Compte comptable tiers", texte(20)},
        {"banque_nom", "Banque", texte(255)},
        {"banque_agence", "Agence", texte(255)},
        {"rib", "RIB", texte(255)},
        {"iban", "IBAN", texte(255)},
        {"logo_chemin", "Logo", texte(255)},
        {"est_actif", "Compte actif", drapeau, defaut(1)},
        {"est_bloque", "Compte bloqué", drapeau},
        {"motif_blocage", "Motif de blocage", texte(255)},
        {"date_debut_relation", "Date début relation", date},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
        {"notes", "Notes internes", texte_long},
    };
    // The columns of one table go last: those of a client follow `notes`.
    toutes.insert(toutes.end(), propres.begin(), propres.end());
    return toutes;
}

}  // namespace

// Works out the kind of the record, then looks for its key in one table after another and throws
// at the first hit. The error names the record's own table and the one that holds it, as in
// "clients : reglements".
void tiers_model::garder_si_cite(BaseModel& tiers) {
    // The kind is told by the address of the definition, not by its table name. Whatever is
    // neither CLIENTS nor FOURNISSEURS is looked up as an employee, so a copy of a definition, or
    // a new kind that uses this hook, would be searched under "EMPLOYE".
    const bool est_client = &tiers.def() == &CLIENTS, est_fournisseur = &tiers.def() == &FOURNISSEURS;
    const auto refuser_si = [&](const char* table, const char* colonne, const char* valeur) {
        // The kind has to be tested along with the key: clients and suppliers live in separate
        // tables, so the same key can exist in both, and the key alone would block one for the
        // documents of the other.
        if (tiers.db().table(table).where(colonne, "=", valeur).where("tiers_id", "=", tiers.cle()).exists())
            throw ErreurBase(ErreurBase::REFERENCE, tiers.def().table + " : " + table);
    };
    // The order decides which table the error names: a client with both documents and payments is
    // reported for `entetes_documents`.
    for (const char* table : {"entetes_documents", "reglements", "ecritures_comptables"})
        refuser_si(table, "tiers_type", est_client ? "CLIENT" : est_fournisseur ? "FOURNISSEUR" : "EMPLOYE");
    // Subscriptions hold no kind but a direction, VENTE for a client and ACHAT for a supplier. An
    // employee has no direction, so the table isn't searched for one.
    if (est_client || est_fournisseur) refuser_si("abonnements", "sens", est_client ? "VENTE" : "ACHAT");
}

// Joins two checks in the single hook that a definition takes. The search for citations goes
// first: when it throws, `societe_model` isn't asked.
static void garder_client(BaseModel& client) {
    tiers_model::garder_si_cite(client);
    societe_model::garder_si_choisi(client);
}

// Differs from FOURNISSEURS by `grande`, by four columns of its own and by a hook that also asks
// `societe_model` before a deletion. `garder_si_cite` recognises clients by the address of this
// very object.
const ModelDef CLIENTS = {
    .table = "clients",
    .libelle = "raison_sociale",
    .etiquette{"code"},
    .cherche{"code", "raison_sociale", "nom_court", "telephone1", "telephone2", "mobile"},
    .tri = "code",
    .grande = true,
    .reglage = true,
    .colonnes = colonnes("CLIENT",
                         {
                             {"tarif_code", "Grille tarifaire", reference(TARIFS)},
                             {"code_type_tarif", "Tarif par défaut", texte(20)},
                             {"taux_remise_global", "Remise globale (%)", nombre, min_valeur(0, REMISE), max_valeur(100, REMISE)},
                             {"est_exonere", "Client exonéré de taxes (facturation toujours hors taxes)", drapeau},
                         }),
    .avant_suppression = garder_client,
};

// Without columns of its own, it relies on the empty default of `propres`, and takes
// `garder_si_cite` as its hook directly.
const ModelDef FOURNISSEURS = {
    .table = "fournisseurs",
    .libelle = "raison_sociale",
    .etiquette{"code"},
    .cherche{"code", "raison_sociale", "nom_court", "telephone1", "telephone2", "mobile"},
    .tri = "code",
    .reglage = true,
    .colonnes = colonnes("FOURNISSEUR"),
    .avant_suppression = tiers_model::garder_si_cite,
};

// One table serves clients and suppliers alike, since `categorie_code` refers to it from both;
// `type_tiers` tells which of them a category is meant for.
const ModelDef CATEGORIES_TIERS = {
    .table = "categories_tiers",
    .libelle = "libelle",
    .cherche{"code", "libelle", "type_tiers"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"type_tiers", "Type tiers", texte(20), obligatoire,
         suggere({{"CLIENT", a_traduire("Clients")},
                  {"FOURNISSEUR", a_traduire("Fournisseurs")},
                  {"LES_DEUX", a_traduire("Clients et fournisseurs")}})},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

// A way to pay, and a treasury wallet.
const ModelDef MODES_PAIEMENT = {
    .table = "modes_paiement",
    .libelle = "libelle",
    .cherche{"code", "libelle", "type_paiement", "compte_banque", "banque_nom"},
    // Money first, and cash before the rest of it: the first one is what a new record gets.
    .choix{.tri =
               "CASE WHEN code = 'AUCUN' THEN 4 WHEN type_paiement = 'ESPECES' THEN 0 WHEN type_paiement = 'MOBILE_MONEY' THEN 1"
               " WHEN type_paiement IN ('CREDIT', 'COMPENSATION', 'EFFET_COMMERCE') THEN 3 ELSE 2 END, libelle"},
    .indispensables{"ESP", "AUCUN"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"type_paiement", "Type de paiement", texte(20), obligatoire,
         parmi({{"ESPECES", a_traduire("Espèces")},
                {"CHEQUE", a_traduire("Chèque")},
                {"VIREMENT", a_traduire("Virement")},
                {"CARTE_BANCAIRE", a_traduire("Carte bancaire")},
                {"MOBILE_MONEY", a_traduire("Mobile money")},
                {"EFFET_COMMERCE", a_traduire("Effet de commerce")},
                {"COMPENSATION", a_traduire("Compensation")},
                {"CREDIT", a_traduire("Crédit¦paiement")},
                {"AUTRE", a_traduire("Autre")}})},
        {"delai_encaissement", "Délai encaissement (jours)", entier},
        {"compte_banque", "Compte banque", texte(255)},
        {"banque_nom", "Nom banque", texte(255)},
        {"frais_pourcentage", "Frais (%)", nombre},
        {"frais_fixe", "Frais fixe", nombre},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

// Choices go from the shortest delay to the longest, then by label: a condition at 0 days comes
// before one at 30, and two at 30 days follow the alphabet.
const ModelDef CONDITIONS_REGLEMENT = {
    .table = "conditions_reglement",
    .libelle = "libelle",
    .cherche{"code", "libelle"},
    .choix{.tri = "delai_jours, libelle"},
    .indispensables{"AUCUNE"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"delai_jours", "Délai (jours)", entier},
        {"taux_escompte", "Taux escompte (%)", nombre},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

const ModelDef CATEGORIES_COMPTABLES = {
    .table = "categories_comptables",
    .libelle = "libelle",
    .cherche{"code", "libelle", "type_operation", "compte_comptable", "description"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"type_operation", "Type opération", texte(20), obligatoire,
         suggere(
             {{"VENTE", a_traduire("Ventes")}, {"ACHAT", a_traduire("Achats")}, {"LES_DEUX", a_traduire("Ventes et achats")}})},
        {"taxe_applicable", "Taxe applicable", drapeau, defaut(1)},
        {"compte_comptable", "Compte comptable", texte(20)},
        {"description", "Description", texte_long},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

namespace tiers_model {

namespace {

/// `expression` summed over all time, the current year and the current month of the database's clock.
std::string sommes(DatabaseWorker& db, const std::string& expression, const std::string& date) {
    // Adds one more column to the same SELECT: rows outside the period count as 0 instead of being
    // filtered out, so a single pass over the table gives all three sums.
    const auto depuis = [&](const char* periode, const char* nom) {
        return ", SUM(CASE WHEN " + db.date_key_expr(date, periode) + " = " + db.current_date_key_expr(periode) + " THEN " +
               expression + " ELSE 0 END) AS " + nom;
    };
    // Stops before FROM, which the caller appends. The aliases are the names that `lire` reads.
    // The month key includes the year, so last year's March stays out of this March: with 100 from
    // last year, 40 from January and 10 from this month, March, the sums are 150, 50 and 10.
    return "SELECT SUM(" + expression + ") AS total" + depuis("%Y", "annee") + depuis("%Y-%m", "mois");
}

// The row is read without a test because a SELECT of sums without GROUP BY returns one row even
// when no record matches; its sums are then NULL.
Periodes lire(const std::optional<Row>& row) {
    return {row->reel("total"), row->reel("annee"), row->reel("mois")};
}

/// Keeps the rows whose day lies in the period, by the same clock as the sums.
void limiter(DatabaseWorker& db, Selection& selection, const std::string& date, Periode periode) {
    // Over all time the condition stays as it came, so rows without a date are kept too.
    if (periode == Periode::TOUJOURS) return;
    const char* cle = periode == Periode::ANNEE ? "%Y" : "%Y-%m";
    // Starts with AND, so the selection must already hold a condition. Nothing is bound here,
    // which leaves `valeurs` in step with the question marks.
    selection.condition += " AND " + db.date_key_expr(date, cle) + " = " + db.current_date_key_expr(cle);
}

}  // namespace

// The text must stay equal to the one `garder_si_cite` looks for, since both are compared with the
// same `tiers_type` columns.
const char* nom(Type type) {
    return type == CLIENT ? "CLIENT" : "FOURNISSEUR";
}

// The values follow the order of the question marks: kind, key, direction. A client's documents
// count on the sales side and a supplier's on the purchase side, and only for types whose
// `accept_payment` is 1.
Selection pieces(DatabaseWorker& db, Type type, const Value& id, Periode periode) {
    Selection s{"d.tiers_type = ? AND d.tiers_id = ? AND d.sens = ? AND " + reste_a_payer::comptes("d") +
                    " AND d.type_document IN (SELECT code FROM types_documents WHERE accept_payment = 1)",
                {nom(type), id, nom_sens(type == CLIENT ? Sens::VENTE : Sens::ACHAT)}};
    limiter(db, s, "d.date_document", periode);
    return s;
}

// The direction of the payment isn't filtered: refunds stay among the rows, and `regle` gives them
// their minus sign when they are summed.
Selection reglements(DatabaseWorker& db, Type type, const Value& id, Periode periode) {
    Selection s{"r.tiers_type = ? AND r.tiers_id = ? AND " + reglements_model::ARGENT, {nom(type), id}};
    limiter(db, s, "r.date_reglement", periode);
    return s;
}

// Money that comes in counts as plus for a client and minus for a supplier. A client who pays 100
// and gets 30 back makes 100 - 30 = 70; a supplier who is paid 100 and returns 30 makes 100 - 30 =
// 70 as well.
std::string regle(Type type) {
    static const std::string recu = std::string("CASE WHEN r.sens = '") + reglements_model::SENS_ENTREE + "' THEN ";
    return recu + (type == CLIENT ? "r.montant ELSE -r.montant END" : "-r.montant ELSE r.montant END");
}

Compte compte(DatabaseWorker& db, Type type, const Value& id) {
    // No period is passed, so both conditions cover all time; `sommes` splits off the year and the
    // month. A filter here would cut the totals too.
    const Selection p = pieces(db, type, id), r = reglements(db, type, id);
    // Each document is rounded before the sum, not the sum after it: rounded to the unit, two
    // invoices of 100.4 make 200, where rounding their sum would give 201.
    const std::string total = Devise(db).arrondir_sql("d.total_ttc");  // as its invoice asks for it
    // `du` is asked of `dettes` rather than taken as the difference of the two totals, and `solde`
    // uses it as it is for the overall balance.
    return {.pieces = lire(db.fetch_one(sommes(db, reste_a_payer::signe(total, "d.type_document"), "d.date_document") +
                                            " FROM entetes_documents d WHERE " + p.condition,
                                        p.valeurs)),
            .reglements = lire(
                db.fetch_one(sommes(db, regle(type), "r.date_reglement") + " FROM reglements r WHERE " + r.condition, r.valeurs)),
            .du = dettes::de(db, type, id).montant};
}

// An empty code answers false without a query. The type is compared, not the code, so a second
// cash mode that the company adds counts like the first.
bool est_especes(DatabaseWorker& db, std::string_view mode_paiement) {
    return !mode_paiement.empty() &&
           db.fetch_scalar("SELECT type_paiement FROM modes_paiement WHERE code = ?", {mode_paiement}).vue() == "ESPECES";
}

}  // namespace tiers_model

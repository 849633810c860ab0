/*
 * Describes price categories, price grids, taxes, promotions and client discounts to the model
 * layer, and reads the lists that go with them. Limits on one column are declared with it; those
 * that depend on another column, on the company's options or on another table are in the hooks of
 * the unnamed namespace. Some hooks refuse a value, while those of price categories correct the
 * record or the clients that point to it. The queries at the end only read, and apart from the
 * count of promotions they return plain rows, some with a name joined from another table.
 */
#include "modules/tarification_model.h"

#include "base/dates.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "utils/langues.h"

using namespace modele;

namespace {

// Shared by the tax itself and by the two tables that give an article or a family its own rate.
constexpr const char* NEGATIF = a_traduire("Le taux ne peut pas être négatif.");

// Anything other than a fixed amount is treated as a percentage, an empty type included, and the
// type is compared without regard to case. So 100 passes, 150 is refused as a percentage and
// accepted as a fixed amount. Negative rates are left to the `min_valeur` of the column.
void verifier_taux(BaseModel& fiche, const char* colonne, const std::string& type_calcul) {
    if (!egal_sans_casse(type_calcul, "MONTANT_FIXE") && fiche[colonne].reel() > 100)
        fiche.refuser(colonne, tr("Un pourcentage ne peut pas dépasser 100."));
}

/// The tax that everything bears for want of another: without it, all would sell untaxed.
void garder_taxe_commune(BaseModel& taxe) {
    // The company's options say which taxes are the defaults, so they are read anew at each check.
    const Row options = societe_model::options(taxe.db()).valeurs();
    // The options name a tax by its saved code. Taking the stored one keeps the guard working even
    // when the same save changes the code.
    const std::string code = taxe.stocke().texte("code");
    // True only when a flag goes from set to cleared. A tax that was already inactive can still be
    // edited without being refused for it.
    const auto quitte = [&](const char* colonne) { return taxe.stocke()[colonne].vrai() && !taxe[colonne].vrai(); };
    // Does nothing unless the given option names this tax. Then neither the active flag nor the
    // flag for that side, sale or purchase, may be cleared, and the refusal goes to the flag
    // concerned.
    const auto garder = [&](const char* option, const char* cote, const char* message) {
        if (options.texte(option) != code) return;
        for (const char* colonne : {"est_actif", cote})
            if (quitte(colonne)) taxe.refuser(colonne, tr(message));
    };
    // The sides are guarded apart: the default tax for sales may stop applying to purchases,
    // unless it is the default there too.
    garder("taxe_defaut_vente", "s_applique_vente",
           a_traduire("C'est la taxe par défaut des ventes : choisissez-en d'abord une autre (Paramètres ▸ Commercial)."));
    garder("taxe_defaut_achat", "s_applique_achat",
           a_traduire("C'est la taxe par défaut des achats : choisissez-en d'abord une autre (Paramètres ▸ Commercial)."));
    // The exception tax matters only under this regime. It has no side of its own to protect, so
    // the active flag is passed in place of one.
    if (options.texte("regime_taxes") == "EXONERE_SAUF")
        garder("taxe_exception_code", "est_actif",
               a_traduire("C'est la seule taxe de la société : choisissez-en d'abord une autre (Paramètres ▸ Taxes)."));
}

// The cap is checked for new and existing taxes alike. The second check compares with a stored
// row, which a new tax doesn't have.
void verifier_taxe(BaseModel& taxe) {
    verifier_taux(taxe, "taux_defaut", taxe.texte("type_calcul"));
    if (!taxe.est_nouveau()) garder_taxe_commune(taxe);
}

/// The rate that an article or a family has of its own.
void verifier_taux_propre(BaseModel& lien) {
    // The type of calculation belongs to the tax, not to this link, so it takes a query. Up to 100
    // the answer would be the same for both types, and the query is spared.
    if (lien["taux_personnalise"].reel() > 100)
        verifier_taux(lien, "taux_personnalise",
                      lien.db().fetch_scalar("SELECT type_calcul FROM types_taxes WHERE code = ?", {lien["taxe_code"]}).texte());
}

// Only a percentage has an upper limit. An amount or a fixed price may well exceed 100, so the
// column can't declare a maximum by itself.
void verifier_promotion(BaseModel& promotion) {
    if (promotion.texte("type_remise") == "POURCENTAGE" && promotion["valeur"].reel() > 100)
        promotion.refuser("valeur", tr("Un pourcentage ne peut pas dépasser 100."));
}

/// One that is out of use prices nothing: it can't be the default one.
void retirer_defaut(BaseModel& tarif) {
    // Clears the default flag instead of refusing the save, unlike the default depot, which can't
    // be deactivated. Deactivating the default category can therefore leave none.
    if (!tarif["actif"].vrai()) tarif.mettre("est_defaut", 0);
}

/// Clients whose own category it was have none any more.
void rendre_clients(BaseModel& tarif) {
    // Runs before the category is deleted; otherwise these clients would go on naming a code that
    // no longer exists. Their modification date is set from the server's clock, so the change
    // shows on their records as well.
    DatabaseWorker& db = tarif.db();
    db.update("clients", {{"code_type_tarif", nullptr}, {"date_modification", db.maintenant_serveur()}}, "code_type_tarif = ?",
              {tarif["code"]});
}

}  // namespace

// A price category: it prices articles.
const ModelDef TYPES_TARIFS = {
    .table = "types_tarifs",
    .libelle = "libelle",
    .cherche{"code", "libelle"},
    .choix{.filtre = "actif = 1", .tri = "est_defaut DESC, libelle"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(100), obligatoire},
        {"est_ttc", "TTC", drapeau},
        {"actif", "Tarif actif", drapeau, defaut(1)},
        {"est_defaut", "Par défaut", drapeau, seul},
    },
    .preparer = retirer_defaut,
    .avant_suppression = rendre_clients,
};

// The price of an article in a price category.
const ModelDef TARIFS_ARTICLES = {
    .table = "tarifs_articles",
    .libelle = "code_article",
    .etiquette{"code_tarif", "code_article"},
    .reglage = true,
    .colonnes{
        {"code_tarif", "Tarif", reference(TYPES_TARIFS), obligatoire},
        {"code_article", "Code", reference(ARTICLES), obligatoire},
        {"prix_ht", "Prix HT", nombre},
        {"prix_ttc", "Prix TTC", nombre},
    },
};

// A client listed under the price category that is his own, which `clients.code_type_tarif` says.
const ModelDef TARIFS_CLIENTS = {
    .table = "tarifs_clients",
    .libelle = "code_client",
    .etiquette{"code_tarif", "code_client"},
    .reglage = true,
    .colonnes{
        {"code_tarif", "Tarif", reference(TYPES_TARIFS), obligatoire},
        {"code_client", "Client", reference(CLIENTS), obligatoire},
    },
};

// A price grid that clients and documents name; it holds no prices.
const ModelDef TARIFS = {
    .table = "tarifs",
    .libelle = "libelle",
    .cherche{"code", "libelle", "description", "type_prix", "devise_code"},
    .choix{.tri = "est_defaut DESC, libelle"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"description", "Description", texte(255)},
        {"type_prix", "Type de prix", texte(20), propose("HT")},
        {"devise_code", "Code devise", texte(20), propose("XAF")},
        {"taux_remise_global", "Remise globale (%)", nombre},
        {"date_debut", "Date de début", date},
        {"date_fin", "Date de fin", date},
        {"est_defaut", "Par défaut", drapeau},
        {"est_actif", "Actif", drapeau, defaut(1)},
        {"date_creation", "Créé le", instant},
        {"notes", "Notes", texte_long},
    },
};

// The lower limit of the rate is declared on its column, while the upper one depends on
// `type_calcul` and so belongs to `verifier_taxe`. Deletion goes through a hook of the company's
// model, which knows the options that may name a tax.
const ModelDef TYPES_TAXES = {
    .table = "types_taxes",
    .libelle = "libelle",
    .cherche{"code", "libelle", "description", "type_calcul", "base_calcul"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"description", "Description", texte(255)},
        {"taux_defaut", "Taux par défaut", nombre, min_valeur(0, NEGATIF)},
        {"type_calcul", "Type de calcul", texte(20), propose("POURCENTAGE"),
         suggere({{"POURCENTAGE", a_traduire("Pourcentage")}, {"MONTANT_FIXE", a_traduire("Montant fixe")}})},
        {"base_calcul", "Base de calcul", texte(20), propose("HT"), suggere({"HT", "TTC", {"AUTRE", a_traduire("Autre")}})},
        {"base_assiette", "Assiette", nombre, defaut(100), a_part},
        {"est_recuperable", "Récupérable (déductible)", drapeau, defaut(1)},
        {"s_applique_vente", "S'applique à la vente", drapeau, defaut(1)},
        {"s_applique_achat", "S'applique à l'achat", drapeau, defaut(1)},
        {"compte_collecte", "Compte collecte (vente)", texte(20)},
        {"compte_deductible", "Compte déductible (achat)", texte(20)},
        {"est_actif", "Actif", drapeau, defaut(1)},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
    },
    .verifier = verifier_taxe,
    .avant_suppression = societe_model::garder_si_choisi,
};

// `taux_personnalise` may be null, so an article can bear a tax without having a rate of its own.
// Its upper limit follows the calculation type of the tax named in `taxe_code`, which the hook
// looks up.
const ModelDef TAXES_ARTICLES = {
    .table = "taxes_articles",
    .libelle = "article_code",
    .reglage = true,
    .colonnes{
        {"article_code", "Article", reference(ARTICLES), obligatoire},
        {"taxe_code", "Type de taxe", texte(20), obligatoire},
        {"taux_personnalise", "Taux particulier", nombre, nul, min_valeur(0, NEGATIF)},
        {"s_applique_vente", "S'applique à la vente", drapeau, defaut(1)},
        {"s_applique_achat", "S'applique à l'achat", drapeau, defaut(1)},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
    .verifier = verifier_taux_propre,
};

// It reaches the family's own articles, not those of its sub-families.
const ModelDef TAXES_FAMILLES = {
    .table = "taxes_familles",
    .libelle = "famille_code",
    .reglage = true,
    .colonnes{
        {"famille_code", "Famille d'articles", reference(FAMILLES_ARTICLES), obligatoire},
        {"taxe_code", "Type de taxe", texte(20), obligatoire},
        {"taux_personnalise", "Taux particulier", nombre, nul, min_valeur(0, NEGATIF)},
        {"s_applique_vente", "S'applique à la vente", drapeau, defaut(1)},
        {"s_applique_achat", "S'applique à l'achat", drapeau, defaut(1)},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
    .verifier = verifier_taux_propre,
};

// How `valeur` is to be read depends on `type_remise`: 20 is a percentage, an amount or a price.
// That is why its maximum is checked in the hook and not on the column. The end date may not come
// before the start.
const ModelDef PROMOTIONS = {
    .table = "promotions",
    .libelle = "libelle",
    .etiquette{"code", "libelle"},
    .cherche{"code", "libelle", "description"},
    .tri = "date_debut DESC, libelle",
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(150), obligatoire},
        {"description", "Description", texte_long},
        {"type_operation", "Type d'opération", texte(20), defaut("PROMOTION"), parmi({"PROMOTION", "SOLDE", "LIQUIDATION"})},
        {"type_remise", "Type de remise", texte(20), defaut("POURCENTAGE"), parmi({"POURCENTAGE", "MONTANT", "PRIX_FIXE"})},
        {"valeur", "Valeur", nombre, obligatoire, defaut(0), min_valeur(0)},
        {"portee", "Portée de la promotion", texte(20), defaut("GLOBALE"), parmi({"ARTICLES", "FAMILLES", "GLOBALE"})},
        {"date_debut", "Date de début", date, obligatoire},
        {"date_fin", "Date de fin", date, obligatoire,
         pas_avant("date_debut", a_traduire("La date de fin doit être postérieure à la date de début."))},
        {"priorite", "Priorité", entier},
        {"cumulable_remises_client", "Cumulable avec les remises négociées du client", drapeau},
        {"est_actif", "Active", drapeau, defaut(1)},
        {"date_creation", "Créé le", date},
        {"date_modification", "Modifié le", instant},
        {"notes", "Notes", texte_long},
    },
    .verifier = verifier_promotion,
};

// Links a promotion to an article. Both ends are obligatory, so a row can't stand for a whole
// promotion or for all articles.
const ModelDef PROMOTIONS_ARTICLES = {
    .table = "promotions_articles",
    .libelle = "article_code",
    .reglage = true,
    .colonnes{
        {"promotion_code", "Promotion", reference(PROMOTIONS), obligatoire},
        {"article_code", "Article", reference(ARTICLES), obligatoire},
    },
};

// The same link for a family, kept in a table of its own so that each can refer to its own model.
const ModelDef PROMOTIONS_FAMILLES = {
    .table = "promotions_familles",
    .libelle = "famille_code",
    .reglage = true,
    .colonnes{
        {"promotion_code", "Promotion", reference(PROMOTIONS), obligatoire},
        {"famille_code", "Famille d'articles", reference(FAMILLES_ARTICLES), obligatoire},
    },
};

// A discount agreed with a client.
const ModelDef REMISES_CLIENTS_ARTICLES = {
    .table = "remises_clients_articles",
    .libelle = "article_code",
    .reglage = true,
    .colonnes{
        {"client_code", "Client", reference(CLIENTS), obligatoire},
        {"article_code", "Article", reference(ARTICLES), obligatoire},
        {"taux_remise", "Taux de remise", nombre, obligatoire, defaut(0), min_valeur(0), max_valeur(100)},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

// Same shape as the discount on an article, with a family instead. The rate is a percentage in
// every case, so fixed limits on the column are enough and no hook is needed.
const ModelDef REMISES_CLIENTS_FAMILLES = {
    .table = "remises_clients_familles",
    .libelle = "famille_code",
    .reglage = true,
    .colonnes{
        {"client_code", "Client", reference(CLIENTS), obligatoire},
        {"famille_code", "Famille d'articles", reference(FAMILLES_ARTICLES), obligatoire},
        {"taux_remise", "Taux de remise", nombre, obligatoire, defaut(0), min_valeur(0), max_valeur(100)},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

namespace tarification_model {

// Same filter and order as the `.choix` of TYPES_TARIFS, with the default category first. Keep
// them alike, or the two lists will differ.
std::vector<Row> types_actifs(DatabaseWorker& db) {
    return db.table("types_tarifs").where("actif", "=", 1).order_by("est_defaut DESC, libelle").get();
}

// Lists the prices of a category whether or not it is active.
std::vector<Row> articles_du_tarif(DatabaseWorker& db, std::string_view tarif) {
    // The LEFT JOIN keeps a price whose article can't be found; its designation is then null. The
    // article's code settles the order between equal designations.
    return db.fetch_all(
        "SELECT t.*, a.designation FROM tarifs_articles t LEFT JOIN articles a ON a.code = t.code_article"
        " WHERE t.code_tarif = ? ORDER BY " +
            db.ordre_expr("articles", "a.designation") + ", t.code_article",
        {tarif});
}

// Unlike the list by category, this one leaves out the prices of inactive categories. The inner
// join can be used because a price without its category would fail the test on `actif` anyway.
std::vector<Row> tarifs_de_l_article(DatabaseWorker& db, std::string_view article) {
    return db.fetch_all(
        "SELECT t.*, y.libelle AS libelle_tarif, y.est_defaut FROM tarifs_articles t JOIN types_tarifs y ON y.code = t.code_tarif"
        " WHERE t.code_article = ? AND y.actif = 1 ORDER BY y.est_defaut DESC, y.libelle",
        {article});
}

// Lists the clients from the rows of `tarifs_clients`, without looking at the category written on
// the client's own record.
std::vector<Row> clients_du_tarif(DatabaseWorker& db, std::string_view tarif) {
    // A row whose client is missing is kept, with a null name, so that it can still be seen in the
    // list.
    return db.fetch_all(
        "SELECT t.*, c.raison_sociale FROM tarifs_clients t LEFT JOIN clients c ON c.code = t.code_client"
        " WHERE t.code_tarif = ? ORDER BY " +
            db.ordre_expr("clients", "c.raison_sociale") + ", t.code_client",
        {tarif});
}

// Counts active promotions whose period contains today, both ends included. One that runs from 1
// to 15 June still counts on the 15th and no longer on the 16th.
std::int64_t promotions_en_cours(DatabaseWorker& db) {
    // The day is read once, so both limits are compared with the same date even if midnight passes
    // in between.
    const auto jour = aujourdhui();
    return db.table("promotions")
        .where("est_actif", "=", 1)
        .where("date_debut", "<=", jour)
        .where("date_fin", ">=", jour)
        .count();
}

}  // namespace tarification_model

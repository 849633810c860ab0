/*
 * Describes depots, their locations, stock, movements, lots and stock per article to the model
 * layer, and turns list filters into searches. Rules that span several columns or need a query are
 * attached to the models as hooks: `.verifier` refuses a field, `.avant_suppression` throws. Each
 * `recherche` overload starts from plain equalities and adds SQL conditions with `et`; a search on
 * movements can then go to `totaux`, which has SQL group the rows and hands the groups to the
 * overload that adds them up. The functions work on the DatabaseWorker they are given and write
 * nothing to the database.
 */
#include "modules/stock_model.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/marques.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "utils/langues.h"

#include <cmath>

using namespace modele;

// Shared by the check on saving and the one on deletion, so that both give the same reason.
static std::string refus_sans_depot_par_defaut() {
    return tr("Le dépôt par défaut reste actif : désignez d'abord un autre dépôt par défaut.");
}
/// Without one, the till and who has no depot of his own can't sell.
static void garder_un_depot_par_defaut(BaseModel& depot) {
    // This reads the values about to be saved: a depot that is the default, or is becoming it,
    // must be active. With est_par_defaut = 1 and est_actif = 0 the refusal lands on est_actif,
    // even when the default flag is what has just changed.
    if (depot["est_par_defaut"].vrai() && !depot["est_actif"].vrai()) depot.refuser("est_actif", refus_sans_depot_par_defaut());
    // Here the stored row is compared with the new values. Clearing the flag on the present
    // default is refused because nothing in that save names a successor; the default moves by
    // setting the flag on another depot. A depot that was not the default passes.
    if (depot.stocke().vrai("est_par_defaut") && !depot["est_par_defaut"].vrai())
        depot.refuser("est_par_defaut", tr("Désignez plutôt un autre dépôt par défaut : celui-ci cessera de l'être."));
}
// A deletion has no field to attach a refusal to, so this hook throws. It looks at the stored
// flag: clearing it in the record without saving doesn't open the way to deletion.
static void garder_depot_par_defaut(BaseModel& depot) {
    if (depot.stocke().vrai("est_par_defaut")) throw ErreurMetier(refus_sans_depot_par_defaut());
}

// The two hooks work as a pair: one guards the default depot when it is saved, the other when it
// is deleted. Dropping either leaves a way to end up without a default. The designated
// initializers, here and in the other models, must follow the order in which ModelDef declares its
// members.
const ModelDef DEPOTS = {
    .table = "depots",
    .libelle = "libelle",
    .cherche{"code", "libelle", "description", "adresse_ligne1", "adresse_ligne2"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"description", "Description", texte(255)},
        {"adresse_ligne1", "Adresse ligne 1", texte(255)},
        {"adresse_ligne2", "Adresse ligne 2", texte(255)},
        {"ville", "Ville", texte(255)},
        {"pays", "Pays", texte(255)},
        {"telephone", "Téléphone", texte(255)},
        {"responsable_code", "Responsable", reference(EMPLOYES)},
        {"type_depot", "Type de dépôt", texte(20), defaut("PRINCIPAL"),
         suggere({{"PRINCIPAL", a_traduire("Principal")},
                  {"SECONDAIRE", a_traduire("Secondaire")},
                  {"TRANSIT", a_traduire("Transit")},
                  {"CONSIGNATION", a_traduire("Consignation")},
                  {"VIRTUEL", a_traduire("Virtuel")},
                  {"MAGASIN-VENTE", a_traduire("Magasin de vente")}})},
        {"est_actif", "Dépôt actif", drapeau, defaut(1)},
        {"est_par_defaut", "Dépôt par défaut", drapeau, seul},
        {"date_creation", "Date de création", instant},
        {"notes", "Notes internes", texte_long},
    },
    .verifier = garder_un_depot_par_defaut,
    .avant_suppression = garder_depot_par_defaut,
};

// A location can't exist without its depot. Its code is declared unique by itself, not together
// with the depot, so two depots can't both have a location "A1".
const ModelDef EMPLACEMENTS_DEPOT = {
    .table = "emplacements_depot",
    .libelle = "libelle",
    .cherche{"code", "libelle", "description", "type_emplacement"},
    .reglage = true,
    .colonnes{
        {"depot_code", "Dépôt", reference(DEPOTS), obligatoire},
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"description", "Description", texte(255)},
        {"type_emplacement", "Type d'emplacement", texte(255)},
        {"capacite_max", "Capacité maximale", nombre},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

// What a depot holds of an article; triggers keep it.
const ModelDef STOCKS = {
    .table = "stocks",
    .libelle = "article_code",
    .cherche{"article_code"},
    .grande = true,
    .colonnes{
        {"article_code", "Article", reference(ARTICLES), obligatoire},
        {"depot_code", "Dépôt", reference(DEPOTS), obligatoire},
        {"emplacement_code", "Emplacement", texte(20), defaut("")},
        {"quantite_reelle", "Quantité réelle", nombre},
        {"quantite_reservee", "Quantité réservée", nombre},
        {"quantite_commandee", "Quantité commandée", nombre},
        {"prix_moyen_pondere", "Coût moyen pondéré", nombre, cout},
        {"valeur_stock", "Valeur", nombre, cout},
        {"date_dernier_mouvement", "Dernier mouvement", date},
        {"date_dernier_inventaire", "Dernier inventaire", date},
        {"quantite_inventaire", "Quantité comptée", nombre},
    },
};

// Neither depot is obligatory, since goods may come from outside or leave for good. The `id` in
// the sort settles the order of movements that share a date, so pages don't shuffle them. Quantity
// and stock columns are not in the same unit when a document is named: see `quantite_de_base`.
const ModelDef MOUVEMENTS_STOCK = {
    .table = "mouvements_stock",
    .code = "numero",
    .libelle = "numero",
    .cherche{"numero", "lot_numero", "motif", "article_code.code",
             "article_code.designation"},  // `numero` begins with the document's
    .tri = "date_mouvement DESC, id DESC",
    .vue = "view_mouvements_stock",
    .grande = true,
    .colonnes{
        {"numero", "Numéro", code(80), obligatoire, unique},
        {"article_code", "Article", reference(ARTICLES), obligatoire},
        {"depot_source_code", "Dépôt source", reference(DEPOTS)},
        {"emplacement_source_code", "Emplacement source", reference(EMPLACEMENTS_DEPOT)},
        {"depot_destination_code", "Dépôt de destination", reference(DEPOTS)},
        {"emplacement_destination_code", "Emplacement de destination", reference(EMPLACEMENTS_DEPOT)},
        {"type_mouvement", "Type", texte(20), obligatoire},
        {"sens", "Sens", texte(20), obligatoire},
        {"date_mouvement", "Date", date, obligatoire, du_jour},
        {"quantite", "Quantité", nombre},
        {"unite_code", "Unité de base", reference(UNITES_MESURE)},
        {"prix_unitaire_ht", "Prix unitaire HT", nombre, cout},
        {"valeur_totale_ht", "Valeur HT", nombre, cout},
        {"prix_moyen_avant", "Coût avant", nombre, cout},
        {"prix_moyen_apres", "Coût après", nombre, cout},
        {"stock_avant", "Stock avant", nombre},
        {"stock_apres", "Stock après", nombre},
        {"document_type", "Type de document", texte(20)},
        {"document_numero", "N° document", texte(50)},
        {"lot_numero", "Lot", texte(50)},
        {"numero_serie", "N° série", texte(255)},
        {"date_expiration", "Date d'expiration", date},
        {"operateur_code", "Opérateur", reference(EMPLOYES)},
        {"motif", "Motif", texte(255)},
        {"notes", "Notes", texte_long},
        {"date_creation", "Créé le", instant},
        {"projet_code", "Projet", reference(PROJETS), a_part},
        {"enregistre_le", "Enregistré le", instant, a_part},
        {"fixe", "Fixe", texte(20), a_part},
    },
};

// Hook that runs before a lot is deleted. It uses the stored article and number, as those are what
// the stock rows were written under, whatever has been typed in the record since.
static void garder_si_en_stock(BaseModel& lot) {
    // Both columns are needed because two articles may use the same lot number. The sum covers all
    // rows of the lot. SUM gives NULL, not 0, when there is no row, and the test below counts on
    // `reel()` not reading that as positive.
    const auto reste = lot.db().fetch_scalar("SELECT SUM(quantite) FROM stocks_lots WHERE article_code = ? AND lot_numero = ?",
                                             {lot.stocke()["article_code"], lot.stocke()["numero_lot"]});
    // A lot whose sum is zero or below can be deleted; only a positive remainder blocks it.
    if (reste.reel() > 0) throw ErreurMetier(stock_model::refus_lot_en_stock());
}

/// Movements name the article and the lot: the record would lose them.
static void garder_nom_du_lot(BaseModel& lot) {
    // A new lot has an empty stored row and skips the check. For an existing one the comparison
    // comes before the query, so a save that leaves both names alone costs no read of the
    // movements. The query looks for the old names: if L1 has movements and becomes L2,
    // `numero_lot` is refused, while an unchanged article raises nothing.
    const Row& stocke = lot.stocke();
    for (const char* colonne : {"numero_lot", "article_code"})
        if (!stocke.empty() && lot.texte(colonne) != stocke.texte(colonne) &&
            lot.db()
                .table("mouvements_stock")
                .where("article_code", "=", stocke["article_code"])
                .where("lot_numero", "=", stocke["numero_lot"])
                .exists())
            lot.refuser(colonne, tr("Des mouvements de stock citent ce lot : son numéro et son article ne changent plus."));
}

// The sort puts lots without an expiry date last, because databases differ on where NULL goes:
// May, September, then undated. A lot number is unique within its article only, so code that looks
// up a lot needs both. The hooks keep that pair fixed once movements cite it, and keep the record
// while goods remain.
const ModelDef LOTS_ARTICLES = {
    .table = "lots_articles",
    .code = "numero_lot",
    .libelle = "numero_lot",
    .etiquette{"numero_lot", "article_code"},
    .cherche{"numero_lot", "article_code", "article_code.designation"},
    .tri = "CASE WHEN date_peremption IS NULL THEN 1 ELSE 0 END, date_peremption, numero_lot",
    .vue = "view_lots_peremption",
    .grande = true,
    .colonnes{
        {"numero_lot", "Numéro de lot", code(50), obligatoire,
         unique_avec("article_code", a_traduire("Ce numéro de lot existe déjà pour cet article."))},
        {"article_code", "Article", reference(ARTICLES), obligatoire},
        {"date_fabrication", "Date de fabrication", date},
        {"date_peremption", "Date de péremption", date,
         pas_avant("date_fabrication", a_traduire("La date de péremption doit être postérieure à la fabrication."))},
        {"quantite_initiale", "Quantité reçue", nombre, min_valeur(0)},
        {"prix_achat_ht", "Prix d'achat HT", nombre, min_valeur(0), cout},
        {"depot_code", "Dépôt de réception", reference(DEPOTS)},
        {"fournisseur_code", "Fournisseur", reference(FOURNISSEURS)},
        {"document_origine", "Document d'origine", texte(80)},
        {"statut", "Statut", texte(20), defaut("ACTIF"),
         parmi({{"ACTIF", a_traduire("Actif")}, {"BLOQUE", a_traduire("Bloqué")}, {"RETIRE", a_traduire("Retiré")}})},
        {"est_actif", "Actif", drapeau, defaut(1)},
        {"date_creation", "Créé le", date},
        {"date_modification", "Modifié le", instant},
        {"notes", "Notes", texte_long},
    },
    .verifier = garder_nom_du_lot,
    .avant_suppression = garder_si_en_stock,
};

// `.table` names a view here, and the article's code serves as primary key in place of an id. The
// columns marked `calculee` are totals and states worked out by the view rather than typed in.
const ModelDef STOCK_ARTICLES = {
    .table = "view_stock_articles",
    .pk = "code_article",
    .code = "code_article",
    .libelle = "designation",
    .cherche{"code_article.code", "code_article.code_barre", "code_article.designation", "code_article.famille_code"},
    .colonnes{
        {"code_article", "Code", reference(ARTICLES)},
        {"designation", "Désignation", texte(255)},
        {"designation_courte", "Désignation courte", texte(255)},
        {"type_article", "Type", texte(20), suggere(articles_model::TYPES)},
        {"suivi_stock", "Suivi du stock activé", drapeau},
        {"famille_code", "Famille d'articles", reference(FAMILLES_ARTICLES)},
        {"famille_libelle", "Famille", texte(255)},
        {"unite_code", "Unité de base", reference(UNITES_MESURE)},
        {"unite_libelle", "Unité", texte(255)},
        {"stock_mini", "Stock minimum", nombre},
        {"stock_maxi", "Stock maximum", nombre},
        {"prix_achat_ht", "Prix d'achat HT", nombre, cout},
        {"prix_vente_ht", "Prix de vente HT", nombre},
        {"stock_reel_total", "Stock réel", nombre, calculee},
        {"quantite_reservee_total", "Réservé", nombre, calculee},
        {"quantite_commandee_total", "Quantité en commande", nombre, calculee},
        {"quantite_commandee_fournisseur", "Commandée", nombre, calculee},
        {"stock_disponible", "Disponible (tous dépôts)", nombre, calculee},
        {"stock_a_terme", "Stock à terme", nombre, calculee},
        {"valeur_stock_total", "Valeur du stock", nombre, cout, calculee},
        {"prix_moyen_pondere", "Coût moyen pondéré", nombre, cout, calculee},
        {"alerte_stock_mini", "Stock minimal", drapeau, calculee},
        {"alerte_stock_maxi", "Stock maximal", drapeau, calculee},
        {"statut_stock", "État du stock", texte(20), calculee},
        {"est_actif", "Actif", drapeau},
    },
};

namespace stock_model {

namespace {

/// Equality with each value that is given.
Row egalites(std::initializer_list<std::pair<const char*, std::string>> valeurs) {
    // An empty value means "no filter". Passing it on would instead look for rows whose column is
    // empty: with article_code "A1" and an empty sens, only the first becomes a criterion.
    Row criteres;
    for (const auto& [colonne, valeur] : valeurs)
        if (!valeur.empty()) criteres.mettre(colonne, valeur);
    return criteres;
}

}  // namespace

// Builds the search for STOCK_ARTICLES. Text and family go in as they are; supplier and
// availability need more than one equality on a column of the model.
modeles::Recherche recherche(const FiltreArticles& filtre) {
    modeles::Recherche r{.texte = filtre.texte, .criteres = egalites({{"famille_code", filtre.famille_code}})};
    // The model has no supplier column, so the supplier is looked up in `articles`. Only the main
    // supplier of an article counts.
    if (!filtre.fournisseur_code.empty())
        r.et("code_article IN (SELECT code FROM articles WHERE fournisseur_principal_code = ?)", {filtre.fournisseur_code});
    // "EN_STOCK" is tested on the available quantity and not on `statut_stock`, so it also takes
    // articles whose status says something else, as long as some quantity is available. Other
    // values are compared with the status itself.
    if (filtre.disponibilite == "EN_STOCK")
        r.et("stock_disponible > 0");
    else if (!filtre.disponibilite.empty())
        r.criteres.mettre("statut_stock", filtre.disponibilite);
    return r;
}

std::string refus_lot_en_stock() {
    return tr(
        "Ce lot a encore du stock : supprimer sa fiche ferait perdre sa date de péremption sans faire disparaître les "
        "quantités.\n\nPassez plutôt son statut à « Retiré ».");
}

// Adds the real quantity over the article's stock rows. Reserved goods are still in the depot, so
// they are not deducted.
double a_du_stock(DatabaseWorker& db, std::string_view article_code) {
    return db.fetch_scalar("SELECT SUM(quantite_reelle) FROM stocks WHERE article_code = ?", {article_code}).reel();
}

// Builds the search for MOUVEMENTS_STOCK. The conditions add up: a chosen depot and the permitted
// depots must both be met, so choosing a depot can't widen what the user may see.
modeles::Recherche recherche(const FiltreMouvements& filtre, bool ordre_des_dates) {
    modeles::Recherche r{.texte = filtre.texte,
                         .criteres = egalites({{"article_code", filtre.article_code},
                                               {"type_mouvement", filtre.type_mouvement},
                                               {"sens", filtre.sens},
                                               {"projet_code", filtre.projet_code}})};
    // Keeps movements whose source or destination is among the codes. A transfer from A to B is
    // therefore found under A as well as under B.
    const auto des_depots = [&](const std::vector<std::string>& codes) {
        // An empty list of permitted depots means none at all, so nothing may be selected; `IN ()`
        // would not even be valid in many databases. An absent list is another case and never gets
        // here.
        if (codes.empty()) return void(r.et("1 = 0"));
        const std::string liste = " IN (" + marques(codes.size()) + ")";
        // Wrapping the column in COALESCE keeps the database from using an index on the depot,
        // which leaves it free to read in date order. The selection stays the same as long as no
        // code in the list is empty.
        const auto colonne = [&](const char* nom) {  // an expression has no index
            return (ordre_des_dates ? "COALESCE(" + std::string(nom) + ", '')" : nom) + liste;
        };
        // The list appears twice in the condition, once per column, so the values are given twice:
        // for codes A and B, the parameters are A, B, A, B.
        Params valeurs(codes.begin(), codes.end());
        valeurs.insert(valeurs.end(), codes.begin(), codes.end());
        r.et("(" + colonne("depot_source_code") + " OR " + colonne("depot_destination_code") + ")", valeurs);
    };
    // These two calls are separate on purpose. Merging the codes into one list would join them
    // with OR and show depots outside the permitted ones.
    if (!filtre.depot_code.empty()) des_depots({filtre.depot_code});
    if (filtre.depots_permis) des_depots(*filtre.depots_permis);
    // Only the day is kept from the bounds, the first ten characters. From "2024-03-01 08:00"
    // comes "2024-03-01", which keeps movements of that day stored without an hour. The end bound
    // becomes "2024-03-31~", which still takes in "2024-03-31 17:45".
    if (!filtre.date_debut.empty()) r.et("date_mouvement >= ?", {filtre.date_debut.substr(0, 10)});
    // An old movement may carry its hour: "~" sorts after any.
    if (!filtre.date_fin.empty()) r.et("date_mouvement <= ?", {filtre.date_fin.substr(0, 10) + "~"});
    return r;
}

// Row version of QUANTITE_DE_BASE; a change to one must be made in the other, or totals from SQL
// and totals from rows will differ.
double quantite_de_base(const Row& mouvement) {
    // A movement typed by hand, without a document, already has its quantity in base units. For a
    // stock count, or when a document is named, the change in stock is used instead: 3 boxes of 12
    // sold take the stock from 100 to 64, which gives 36.
    const bool en_base = mouvement.texte("type_mouvement") != "INVENTAIRE" && mouvement.est_vide("document_numero");
    // Rounding to six decimals removes the noise of floating-point subtraction: 0.3 - 0.1 would
    // otherwise not give exactly 0.2.
    return std::abs(en_base ? mouvement.reel("quantite")
                            : arrondi(mouvement.reel("stock_apres") - mouvement.reel("stock_avant"), 6));
}

// Lets the database add up the selection, so only one row per direction and type comes back, and
// leaves the rest to the overload below.
TotauxMouvements totaux(DatabaseWorker& db, const modeles::Recherche& mouvements) {
    // The type has to stay in the grouping, because the overload recognises transfers by it. The
    // aliases `nombre`, `quantite` and `valeur` are the names it reads.
    return totaux(modeles::calculer(db, MOUVEMENTS_STOCK, mouvements,
                                    std::string("sens, type_mouvement, COUNT(*) AS nombre, SUM(") + QUANTITE_DE_BASE +
                                        ") AS quantite, SUM(valeur_totale_ht) AS valeur",
                                    "sens, type_mouvement"));
}

// Accepts two kinds of rows, single movements and groups already summed in SQL, and tells them
// apart by the columns they contain.
TotauxMouvements totaux(const std::vector<Row>& mouvements) {
    TotauxMouvements tous;
    for (const auto& m : mouvements) {
        // Matches both "TRANSFERT" and "MVT_TRANSFERT". Such rows go under "TRANSFERT" whatever
        // their direction, so that moving goods between depots counts neither as an entry nor as
        // an exit.
        const bool transfert = m.texte("type_mouvement").find("TRANSFERT") != std::string::npos;
        // Each row is added twice, to the overall total and to its direction. The cast gives both
        // pointers the same type, which the braced list needs.
        for (Totaux* t : {static_cast<Totaux*>(&tous), &tous.sens[transfert ? "TRANSFERT" : m.texte("sens")]}) {
            // A single movement has no `nombre` column and counts for one.
            t->nombre += m.entier("nombre", 1);
            // The presence of `stock_avant` marks a single movement, whose quantity must still be
            // converted. A group's quantity is already in base units.
            t->quantite += m.contient("stock_avant") ? quantite_de_base(m) : m.reel("quantite");
            t->valeur += m.contient("valeur") ? m.reel("valeur") : m.reel("valeur_totale_ht");
        }
    }
    // With one direction, the total is simply its sum. With several, it becomes entries less
    // exits, and transfers drop out: 10 in, 4 out and 5 transferred give 6. Without the entries,
    // the same figures give -4. `nombre` is left alone and still counts the transfers.
    if (tous.sens.size() > 1) {
        tous.quantite = tous.sens["ENTREE"].quantite - tous.sens["SORTIE"].quantite;
        tous.valeur = tous.sens["ENTREE"].valeur - tous.sens["SORTIE"].valeur;
        // Reading `sens["ENTREE"]` or `sens["SORTIE"]` above creates the entry if it was missing;
        // those empty ones are removed so that callers see only directions that have movements.
        std::erase_if(tous.sens, [](const auto& sens) { return !sens.second.nombre; });
    }
    return tous;
}

// Reads the types from the movements themselves and not from TYPES_MOUVEMENT, so a type without a
// label can be chosen too.
std::vector<std::string> types_presents(DatabaseWorker& db) {
    std::vector<std::string> types;
    for (const auto& row : db.fetch_all("SELECT DISTINCT type_mouvement FROM mouvements_stock ORDER BY type_mouvement"))
        types.push_back(row.texte("type_mouvement"));
    return types;
}

std::vector<modeles::Choix> projets_presents(DatabaseWorker& db, std::string_view createur) {
    // EXISTS lists a project once however many movements it has; a join would repeat it for each
    // of them.
    auto projets = db.table("projets").where_raw("EXISTS (SELECT 1 FROM mouvements_stock m WHERE m.projet_code = projets.code)");
    if (!createur.empty()) projets.where("createur_login", "=", createur);
    std::vector<modeles::Choix> choix;
    for (const auto& p : projets.order_by("code", "DESC").get())
        choix.push_back({p["code"], p.texte("code") + " — " + p.texte("libelle")});
    return choix;
}

// Builds the search for LOTS_ARTICLES. Stock and expiry status are not columns of that model, so
// they are tested in the view and brought back as a list of ids.
modeles::Recherche recherche(const FiltreLots& filtre) {
    modeles::Recherche r{.texte = filtre.texte, .criteres = egalites({{"article_code", filtre.article_code}})};
    // Every fragment begins with " AND"; the "1 = 1" of the subquery gives the first one something
    // to follow. When no fragment was added, the subquery is left out altogether.
    std::string etat = filtre.en_stock ? " AND quantite_en_stock > 0" : "";
    Params params;
    if (!filtre.statut_peremption.empty()) {
        etat += " AND statut_peremption = ?";
        params.push_back(filtre.statut_peremption);
    }
    return etat.empty() ? r : r.et("id IN (SELECT id FROM view_lots_peremption WHERE 1 = 1" + etat + ")", params);
}

// `total` counts all lots, with or without stock. The other figures cover only lots that still
// have goods, so they don't add up to it.
FiguresLots figures_lots(DatabaseWorker& db) {
    FiguresLots f;
    f.total = modeles::count_search(db, LOTS_ARTICLES);
    for (const auto& row :
         db.fetch_all("SELECT statut_peremption, COUNT(*) AS nombre, SUM(valeur_stock) AS valeur FROM view_lots_peremption"
                      " WHERE quantite_en_stock > 0 GROUP BY statut_peremption")) {
        const auto statut = row.texte("statut_peremption");
        const auto nombre = row.entier("nombre");
        // Every status counts here, including those without a figure of their own: 5 OK, 2 ALERTE
        // and 1 PERIME make 8 in stock. A status with no lot returns no row, and its figure stays
        // 0.
        f.en_stock += nombre;
        if (statut == "ALERTE") f.alertes = nombre;
        if (statut == "BLOQUE") f.bloques = nombre;
        if (statut == "PERIME") {
            f.perimes = nombre;
            f.valeur_perimee = row.reel("valeur");
        }
    }
    return f;
}

const EntreesDef STATUTS_PEREMPTION = {{"OK", a_traduire("OK")},
                                       {"ALERTE", a_traduire("Bientôt périmé")},
                                       {"PERIME", a_traduire("Périmé")},
                                       {"BLOQUE", a_traduire("Bloqué")},
                                       {"SANS_DATE", a_traduire("Sans date")}};
// Built once, during the start-up of the program, so initializers of globals in other source files
// must not rely on it.
const std::string PERTES = [] {
    // In LIKE, "_" stands for one character, so "%p_rim%" finds the word with or without its
    // accent. "vol" is accepted only at the start of the reason or after a space, which leaves out
    // "survol".
    std::string motifs;
    for (const char* dit :
         {"%cass%", "%bris%", "%perd%", "%perte%", "vol%", "% vol%", "%p_rim%", "%p_remption%", "%ab_m%", "%jet%"})
        motifs += (motifs.empty() ? "" : " OR ") + std::string("LOWER(motif) LIKE '") + dit + "'";
    // The inner parentheses hold the ORs together under the AND; without them a matching reason
    // would count whatever the type. The outer ones let the condition be combined with others.
    return "(type_mouvement IN ('PERTE', 'AUTRE_SORTIE') OR (type_mouvement = 'MVT_SORTIE' AND (" + motifs + ")))";
}();

// Several codes share a label, such as MVT_TRANSFERT and TRANSFERT, so a label can't be turned
// back into its code.
const Libelles TYPES_MOUVEMENT = {{"MVT_ENTREE", a_traduire("Entrée manuelle")},
                                  {"MVT_SORTIE", a_traduire("Sortie manuelle")},
                                  {"VENTE_POS", a_traduire("Vente au comptoir")},
                                  {"RETOUR_POS", a_traduire("Vente au comptoir annulée")},
                                  {"MVT_TRANSFERT", a_traduire("Transfert")},
                                  {"TRANSFERT", a_traduire("Transfert")},
                                  {"FACTURE_VENTE", a_traduire("Vente")},
                                  {"VENTE", a_traduire("Vente")},
                                  {"FACTURE_ACHAT", a_traduire("Achat")},
                                  {"ACHAT", a_traduire("Achat")},
                                  {"RETOUR_VENTE", a_traduire("Retour client")},
                                  {"RETOUR_ACHAT", a_traduire("Retour fournisseur")},
                                  {"BON_LIVRAISON_CLI", a_traduire("Livraison client")},
                                  {"BON_RECEPTION", a_traduire("Réception fournisseur")},
                                  {"INVENTAIRE", a_traduire("Inventaire")},
                                  {"PERTE", a_traduire("Perte")},
                                  {"AUTRE_SORTIE", a_traduire("Autre sortie")},
                                  {"AUTRE_ENTREE", a_traduire("Autre entrée")}};

// Labels are stored in French and translated here, at the moment of use.
std::string libelle_mouvement(std::string_view type_mouvement) {
    for (const auto& [code, libelle] : TYPES_MOUVEMENT)
        if (type_mouvement == code) return tr(libelle);
    return std::string(type_mouvement);
}

}  // namespace stock_model

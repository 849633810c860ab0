/*
 * Lists the price categories with two counted columns, nb_articles and nb_clients, which compter
 * puts into the rows as the definition's .completer. Editing goes through TypeTarifDialog, and the
 * list is reloaded after it so that the counts follow what was assigned there.
 */
#include "ui/tarification/types_tarifs_panel.h"

#include "db/query_builder.h"
#include "modules/modeles.h"
#include "ui/navigation/ecrans.h"
#include "ui/tarification/type_tarif_dialog.h"
#include "utils/langues.h"

// Runs one grouped query per link table instead of one per category, then joins the results by
// code in memory. With categories A and B and three rows for A in tarifs_articles, A gets
// nb_articles 3 and B gets 0.
static void compter(DatabaseWorker& db, std::vector<Row>& tarifs) {
    Params codes;
    for (const Row& tarif : tarifs) codes.push_back(tarif["code"]);
    for (const auto& [colonne, table] : {std::pair{"nb_articles", "tarifs_articles"}, {"nb_clients", "tarifs_clients"}}) {
        std::map<std::string, Value> nombres;
        for (const Row& n :
             db.table(table).select("code_tarif, COUNT(*) AS nombre").where_in("code_tarif", codes).group_by("code_tarif").get())
            nombres[n.texte("code_tarif")] = n["nombre"];
        for (Row& tarif : tarifs) {
            // GROUP BY returns no row for a category without links, so a missing code means zero
            // and must be written as such.
            const auto nombre = nombres.find(tarif.texte("code"));
            tarif.mettre(colonne, nombre == nombres.end() ? Value(0) : nombre->second);
        }
    }
}

static const ListeDef LISTE_TYPES_TARIFS = {
    .modele = TYPES_TARIFS,
    .titre = "Tarifs",
    .fiche = ouvrir_fiche<TypeTarifDialog>(),
    .colonnes =
        {{"code", 140},
         {"libelle", 280},
         {"est_ttc", 70, cellule::oui_non},
         {"Actif", "actif", 70, cellule::oui_non},
         {"est_defaut",
          100,
          {[](const Row& tarif, std::string_view colonne) { return std::string(tarif.vrai(colonne) ? "★" : ""); },
           Alignement::CENTRE}},
         {"Articles", "nb_articles", 80, {[](const Row& t, std::string_view c) { return t.texte(c); }, Alignement::DROITE}},
         {"Clients", "nb_clients", 80, {[](const Row& t, std::string_view c) { return t.texte(c); }, Alignement::DROITE}}},
    .indice = "Rechercher un tarif…",
    .premier = "Nouveau tarif",
    .completer = compter,
};

TypesTarifsPanel::TypesTarifsPanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE_TYPES_TARIFS) {
    construire();
}

/// Articles and clients are written at once, even when the sheet is then given up.
void TypesTarifsPanel::on_edit() {
    BaseCrudPanel::on_edit();
    recharger();
}

std::string TypesTarifsPanel::libelle_total(std::int64_t total) {
    return tr("{n} tarif(s)", {{"n", total}});
}

static const ecrans::Onglet ONGLET("Tarifs", fabrique<TypesTarifsPanel>);

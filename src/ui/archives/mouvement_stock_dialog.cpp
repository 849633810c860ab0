/*
 * Describes the sheet of a stock movement and checks the stock before one that takes goods out is
 * saved. The check reads the fields as they stand on screen, asks the lots service whether the
 * quantity can leave, and blocks the save with a warning if it answers with a text.
 */
#include "ui/archives/mouvement_stock_dialog.h"

#include "base/textes.h"
#include "modules/modeles.h"
#include "services/stock/lots_service.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/messages.h"
#include "utils/journal.h"

using namespace fiche;

namespace archives {

// `document_numero` appears twice: the `propre` field shows the key of the document, disabled, and
// the next one holds the number itself. The two values of `sens` are fixed here, and the check
// below compares with "SORTIE" exactly.
const FicheDef FICHE_MOUVEMENT_STOCK = {
    .modele = MOUVEMENTS_STOCK,
    .nouveau = "Nouveau MouvementStock",
    .champs =
        {
            {"Numéro", "numero"},
            {"Article", "article_code"},
            {"Dépôt source", "depot_source_code"},
            {"Emplacement source", "emplacement_source_code"},
            {"Dépôt destination", "depot_destination_code"},
            {"Emplacement de destination", "emplacement_destination_code"},
            {"Type mouvement", "type_mouvement"},
            {"Sens", "sens", parmi({"ENTREE", "SORTIE"})},
            {"Date mouvement", "date_mouvement"},
            {"Quantité", "quantite"},
            {"Unité", "unite_code"},
            {"Prix unitaire HT", "prix_unitaire_ht"},
            {"Valeur totale HT", "valeur_totale_ht"},
            {"Prix moyen avant", "prix_moyen_avant"},
            {"Prix moyen après", "prix_moyen_apres"},
            {"Stock avant", "stock_avant"},
            {"Stock après", "stock_apres"},
            {"Document type", "document_type"},
            {"Document", "document_numero", propre},
            {"N° du document", "document_numero"},
            {"N° de lot", "lot_numero"},
            {"N° de série", "numero_serie"},
            {"Date d'expiration", "date_expiration"},
            {"Opérateur", "operateur_code"},
            {"Motif", "motif"},
            {"Notes", "notes"},
            {"Date de création", "date_creation"},
        },
};

bool MouvementStockDialog::confirmer_enregistrement(const Row&) {
    const auto saisi = [this](const char* colonne) { return champ(colonne).valeur(); };
    // Upper case first, so "Transfert interne" is found as well.
    const bool transfert = majuscules(saisi("type_mouvement").texte()).find("TRANSFERT") != std::string::npos;
    // A transfer is checked even with "ENTREE", since it takes goods from a depot; any other entry
    // passes without a query.
    if (saisi("sens") != Value("SORTIE") && !transfert) return true;
    const std::string manque = sans_echec("ui.archives.mouvement_stock_dialog", std::string(), [&] {
        return lots_service::controle_vente_negative(db(), {{saisi("article_code").texte(), saisi("quantite").reel()}});
    });
    if (!manque.empty()) ui::messageBox(manque, "Stock insuffisant", wxOK | wxICON_WARNING, this);
    // An empty text lets the save go on; otherwise the message offers only OK, with no way to save
    // regardless.
    return manque.empty();
}

}  // namespace archives

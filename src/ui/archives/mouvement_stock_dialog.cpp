#include "ui/archives/mouvement_stock_dialog.h"

#include "base/textes.h"
#include "modules/modeles.h"
#include "services/stock/lots_service.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/messages.h"
#include "utils/journal.h"

using namespace fiche;

namespace archives {

const FicheDef FICHE_MOUVEMENT_STOCK = {
    .modele = MOUVEMENTS_STOCK,
    .nouveau = "Nouveau MouvementStock",
    .champs =
        {
            {"Numero", "numero"},
            {"Article id (articles)", "article_code"},
            {"Depot source id (depots)", "depot_source_code"},
            {"Emplacement source id (emplacements_depot)", "emplacement_source_code"},
            {"Depot destination id (depots)", "depot_destination_code"},
            {"Emplacement destination id (emplacements_depot)", "emplacement_destination_code"},
            {"Type mouvement", "type_mouvement"},
            {"Sens", "sens", parmi({"ENTREE", "SORTIE"})},
            {"Date mouvement", "date_mouvement"},
            {"Quantite", "quantite"},
            {"Unite id (unites_mesure)", "unite_code"},
            {"Prix unitaire ht", "prix_unitaire_ht"},
            {"Valeur totale ht", "valeur_totale_ht"},
            {"Prix moyen avant", "prix_moyen_avant"},
            {"Prix moyen apres", "prix_moyen_apres"},
            {"Stock avant", "stock_avant"},
            {"Stock apres", "stock_apres"},
            {"Document type", "document_type"},
            {"Document id", "document_numero", propre},
            {"Document numero", "document_numero"},
            {"Lot numero", "lot_numero"},
            {"Numero serie", "numero_serie"},
            {"Date expiration", "date_expiration"},
            {"Operateur id", "operateur_code"},
            {"Motif", "motif"},
            {"Notes", "notes"},
            {"Date creation", "date_creation"},
        },
};

bool MouvementStockDialog::confirmer_enregistrement(const Row&) {
    const auto saisi = [this](const char* colonne) { return champ(colonne).valeur(); };
    const bool transfert = majuscules(saisi("type_mouvement").texte()).find("TRANSFERT") != std::string::npos;
    if (saisi("sens") != Value("SORTIE") && !transfert) return true;
    const std::string manque = sans_echec("ui.archives.mouvement_stock_dialog", std::string(), [&] {
        return lots_service::controle_vente_negative(db(), {{saisi("article_code").texte(), saisi("quantite").reel()}});
    });
    if (!manque.empty()) ui::messageBox(manque, "Stock insuffisant", wxOK | wxICON_WARNING, this);
    return manque.empty();
}

}  // namespace archives

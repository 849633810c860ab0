#pragma once
// Which lot a line takes, or comes in with. Goods that were there before their article was followed by lot, or that came without
// one, go "Sans lot".

#include "services/stock/lots_service.h"

class wxWindow;

struct LotChoisi {
    std::string numero = {}, peremption = {};  // no number: without a lot
};
struct DemandeLot {
    std::string article_code, depot_code = {};
    double quantite = 0;                                // in base units
    LotChoisi actuel = {};                              // of the line, chosen at first
    std::vector<lots_service::PartDeLot> rendues = {};  // what the line had taken, and gives back
    double rendue_sans_lot = 0;
    bool vente = true;  // else blocked and expired lots leave too: they go back to the supplier
};

/// The lot that was typed as the article knows it, whatever its case; when its record has another expiry date, the user says
/// which one holds for all of it.
LotChoisi accorder_lot(wxWindow* parent, DatabaseWorker& db, const std::string& article_code, LotChoisi saisi);

/// Among the lots in stock, the first to expire first. Nothing when the user gives up.
std::optional<LotChoisi> choisir_lot_sorti(wxWindow* parent, DatabaseWorker& db, const DemandeLot& demande);
/// The lot of goods that come in, new or known.
std::optional<LotChoisi> saisir_lot_recu(wxWindow* parent, DatabaseWorker& db, const DemandeLot& demande);

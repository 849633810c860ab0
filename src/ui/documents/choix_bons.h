#pragma once
// Which notes an invoice bills, or which orders a document delivers, ticked in a list: one, several, or all of a month.

#include "services/documents/provenance.h"

#include <optional>

class wxWindow;

struct BonsChoisis {
    std::set<std::string> numeros;  // none: it comes in addition
    bool en_entier = false;         // their lines come with them
};
/// `proposes` of the first ones are ticked. What is typed already may be all that is wanted of them: he says so. Nothing when he
/// gives up.
struct DemandeBons {
    std::vector<provenance::Source> sources;
    std::size_t proposes = 0;
    bool tapes = true;  // lines were typed; on an empty document, those of the notes are all that comes
    bool en_entier = false;
};
std::optional<BonsChoisis> choisir_bons(wxWindow* parent, const DemandeBons& demande);

#pragma once
// When a contract ends, and why.

#include "base/dates.h"
#include "ui/outils/formulaire.h"

class ResiliationDialog : public ui::Dialog {
public:
    ResiliationDialog(wxWindow* parent, const std::optional<Date>& fin_engagement);

    std::optional<Date> effet;
    std::string motif;
};

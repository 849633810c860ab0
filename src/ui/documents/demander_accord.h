#pragma once
// The rules of a document that its user may pass over: he is asked before anything is written.

#include "services/documents/provenance.h"

#include <functional>

class wxWindow;

/// Which of these a document delivers, or gives back: its number, an empty one for none of them; nothing when the user gives up.
std::optional<std::string> demander_provenance(wxWindow* parent, const std::vector<provenance::Source>& sources, bool retour);

/// The same, answered for these and noted in `accord`; false when he gives up. Those that he was asked about are left out.
bool demander_provenance(wxWindow* parent, std::vector<provenance::Source> sources, bool retour, Accord& accord);

/// Calls `ecrire`, which writes with `accord`, and asks about each rule that stands against it and may be passed over; what the
/// user accepts joins `accord`, and is not asked again. False once he gives way: nothing was written. What he can't pass over
/// goes on to the caller.
bool demander_accord(wxWindow* parent, Accord& accord, const std::function<void()>& ecrire);

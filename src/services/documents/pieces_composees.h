#pragma once
// Documents as part of a larger operation: written with what goes with them, or not at all.

#include <functional>
#include <string>

class DatabaseWorker;

namespace documents_service {

/// The same as `transformer`; `ensuite` gets the number of the new document, a draft, in the same block.
std::string transformer_et(DatabaseWorker& db, const std::string& numero, const std::string& type_cible,
                           const std::string& session_id, const std::function<void(const std::string& nouveau)>& ensuite);

/// The same as `annuler`, with `ensuite` in its block.
void annuler_et(DatabaseWorker& db, const std::string& numero, std::string_view motif, const std::string& session_id,
                const std::function<void()>& ensuite);

}  // namespace documents_service

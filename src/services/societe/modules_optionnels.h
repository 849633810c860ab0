#pragma once
// Parts of the software that a company switches on or off. Clients, suppliers, articles and their lists are always
// there; everything else belongs to a module. This is the one place that tells, for every screen and service of both
// products, whether a module is open on a base, and why a screen is closed.
//
// Each question reads the options again, so that a change made at another station is seen; code that asks many of
// them opens a `LectureGroupee` first.

#include "config/modules.h"
#include "db/database_worker.h"

#include <set>

namespace modules_optionnels {

/// The options of the base. Throws when they can't be read, as the answers below do: a sale would go on without its stock.
Row options_base(DatabaseWorker& db);

/// While one lives, this thread reads the options of the base once. They nest.
class LectureGroupee {
public:
    explicit LectureGroupee(DatabaseWorker& db);
    ~LectureGroupee();
    LectureGroupee(const LectureGroupee&) = delete;
    LectureGroupee& operator=(const LectureGroupee&) = delete;

private:
    friend Row options_base(DatabaseWorker& db);
    static LectureGroupee* de(const DatabaseWorker& db);

    const DatabaseWorker* const db_;
    std::optional<Row> lue_;
    LectureGroupee* const avant_;
};

/// "STOCK", "PAIE_RH": as phones and settings call it.
const char* code(Module module);

/// Switched on, as are the modules it needs; the running product opens some by itself.
bool module_ouvert(DatabaseWorker& db, Module module);
std::set<Module> modules_ouverts(DatabaseWorker& db);
bool stock_ouvert(DatabaseWorker& db);
bool facturation_ouverte(DatabaseWorker& db);
/// Expenses serve several modules: one of them is enough.
bool depenses_ouvertes(DatabaseWorker& db);
/// May documents of this type be entered and listed?
bool type_document_ouvert(DatabaseWorker& db, std::string_view type_document);

/// The screens and commands that are closed on this base, by their identifiers in the navigation.
std::set<std::string> panels_fermes(DatabaseWorker& db);
/// Why a screen or a module is closed, ready to show; empty when it is open. A base that doesn't answer is another reason.
std::string motif_panel_ferme(DatabaseWorker& db, std::string_view panel_id);
std::string motif_module_ferme(DatabaseWorker& db, Module module);

/// What to tell who has just switched a module; often nothing.
std::string avertissement_bascule(Module module, bool ouvert_avant, bool ouvert_apres);

}  // namespace modules_optionnels

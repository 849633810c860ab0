/*
 * Finds operations by name and decides whether the user at work may call them. The tables of the
 * domains are merged on first use into one list sorted by name, on which the lookups work.
 * disponibles leaves out silently what trouver refuses with an error, and both go through
 * est_autorisee for the rights.
 */
#include "passerelle/operations.h"

#include "services/societe/modules_optionnels.h"
#include "utils/langues.h"

#include <algorithm>
#include <stdexcept>

namespace operations {

static ErreurMetier refus() {
    return ErreurMetier::droit(tr("Vous n'avez pas le droit de faire cela."));
}

static bool est_autorisee(const Operation& operation) {
    if (operation.admin && !rbac().is_admin()) return false;
    // Every group must be met, and one right is enough within a group. An operation with no groups
    // is open to any user, unless it is marked admin.
    return std::ranges::all_of(operation.droits, [](const auto& au_choix) { return std::ranges::any_of(au_choix, a_le_droit); });
}

const std::vector<const Operation*>& toutes() {
    // Built on the first call, since the tables are globals of other source files and the order in
    // which those are initialised isn't fixed. Calling this from the initialiser of another global
    // could find them still empty.
    static const std::vector<const Operation*> TOUTES = [] {
        std::vector<const Operation*> liste;
        for (const auto* domaine : {&FICHES, &IMPORTS, &ARGENT, &PIECES, &COMMANDES, &STOCKS, &VENTES, &REGLAGES, &SAUVEGARDES})
            for (const Operation& o : *domaine) liste.push_back(&o);
        const auto nom = [](const Operation* o) { return std::string_view(o->nom); };
        // The sort also puts equal names side by side, which adjacent_find needs to see a
        // duplicate.
        std::ranges::sort(liste, {}, nom);
        if (const auto deux = std::ranges::adjacent_find(liste, {}, nom); deux != liste.end())
            throw std::logic_error("Opération inscrite deux fois : " + std::string((*deux)->nom));
        return liste;
    }();
    return TOUTES;
}

std::vector<std::string> disponibles(DatabaseWorker& db) {
    const auto ouverts = modules_optionnels::modules_ouverts(db);
    std::vector<std::string> noms;
    for (const Operation* o : toutes())
        if (std::ranges::all_of(o->modules, [&](Module m) { return ouverts.contains(m); }) && est_autorisee(*o))
            noms.push_back(o->nom);
    return noms;
}

static const Operation* chercher(std::string_view nom) {
    const auto trouvee = std::ranges::find(toutes(), nom, [](const Operation* o) { return std::string_view(o->nom); });
    return trouvee == toutes().end() ? nullptr : *trouvee;
}

bool ecrit(std::string_view nom) {
    const Operation* operation = chercher(nom);
    // An unknown name counts as not writing; trouver is where it becomes an error.
    return operation && operation->genre == Operation::ECRIT;
}

const Operation& trouver(DatabaseWorker& db, std::string_view nom) {
    const Operation* trouvee = chercher(nom);
    if (!trouvee) throw ErreurMetier(tr("Opération inconnue : {nom}.", {{"nom", nom}}), "OPERATION_INCONNUE", 404);
    const Operation& operation = *trouvee;
    const modules_optionnels::LectureGroupee lecture(db);
    if (!operation.modules.empty())
        modules_optionnels::options_base(db);  // out of reach, they are not closed: the phone tries again
    for (const Module module : operation.modules)
        if (const auto motif = modules_optionnels::motif_module_ferme(db, module); !motif.empty())
            throw ErreurMetier::module_ferme(motif);
    // Checked after the modules, so that a closed module is named even to a user who lacks the
    // right as well.
    if (!est_autorisee(operation)) throw refus();
    return operation;
}

bool a_le_droit(const Operation::Droit& droit) {
    return rbac().can(droit.ressource, droit.permission) || rbac().a_variante_own(droit.ressource, droit.permission);
}

void exiger(const Operation::Droit& droit) {
    if (!a_le_droit(droit)) throw refus();
}

}  // namespace operations

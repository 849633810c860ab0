/*
 * Works out what the user may open, from the open modules, the visible types of documents and his
 * rights. The constructor reads these once, then passes all candidates through `contient` to fill
 * `contenu_`; without a base it reads nothing and `contenu_` stays empty.
 */
#include "ui/navigation/offre.h"

#include "config/catalogue_navigation.h"
#include "services/documents/types_visibles.h"
#include "services/droits/navigation.h"
#include "utils/journal.h"

#include <algorithm>

Offre::Offre(DatabaseWorker* db) : db_(db) {
    if (!db) return;
    const modules_optionnels::LectureGroupee lecture(*db);
    sans_echec("ui.accueil.offre", [&] {
        modules_ = modules_optionnels::modules_ouverts(*db);
        fermes_ = modules_optionnels::panels_fermes(*db);
        const Row options = modules_optionnels::options_base(*db);
        if (options.vrai("paie_simplifiee")) fermes_.insert("rubriques");
        abonnements_d_abord_ = module(Module::ABONNEMENTS) && options.vrai("abo_activite_principale");
        types_ = types_visibles::offerts(*db);
        // Set last, so that a failure in any read above leaves it false, though what was read
        // before it is kept.
        lue_ = true;
    });
    // `listes_` has to be complete before the filter below, since `contient` consults it.
    for (const auto& type : types_) listes_.insert(type.panel_id);
    contenu_ = listes_;
    for (const auto& entree : catalogue_navigation::entrees()) contenu_.emplace(entree.id);
    std::erase_if(contenu_, [this](const std::string& id) { return !contient(id); });
}

bool Offre::contient(std::string_view id) const {
    const auto* entree = catalogue_navigation::trouver(id);
    if (!db_ && entree && entree->nature == catalogue_navigation::Nature::SANS_BASE) return true;
    if (id == "gestionnaire_firebird" && db_ && !db_->est_firebird()) return false;
    // A type of document that the company hides takes its shortcuts along.
    const std::string liste(id == "nouvelle_facture"           ? "factures_vente"
                            : id == "nouveau_devis"            ? "devis"
                            : entree && !entree->ouvre.empty() ? entree->ouvre
                                                               : id);
    // With "devis" hidden, "nouveau_devis" is refused here too, as `liste` is "devis" for both.
    if (types_documents::est_liste(liste) && !listes_.contains(liste)) return false;
    return !fermes_.contains(std::string(id)) && peut_naviguer(id, listes_);
}

bool Offre::contient_groupe(std::string_view cle) const {
    const auto& groupes = catalogue_navigation::GROUPES_LATERAUX;
    const auto groupe = std::ranges::find(groupes, cle, &catalogue_navigation::Groupe::cle);
    // A group that is unknown or names no module is always shown; for the others one open module
    // is enough.
    return groupe == groupes.end() || groupe->modules.empty() ||
           std::ranges::any_of(groupe->modules, [this](Module m) { return module(m); });
}

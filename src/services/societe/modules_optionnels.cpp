/*
 * Decides which modules are open on a base from its options row, and from there which screens are
 * closed and why. Each question turns that row into a set of open modules, then tests the screen's
 * lists of modules against the set: every list that isn't empty needs one open member. The reasons
 * to show come from the same set, with a message of their own when the base can't be read. The
 * readings go through a chain of LectureGroupee objects kept per thread, so that nested questions
 * on one base can share a single row.
 */
#include "services/societe/modules_optionnels.h"

#include "base/textes.h"
#include "config/catalogue_navigation.h"
#include "config/produit.h"
#include "modules/societe_model.h"
#include "modules/types_documents.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <utility>

namespace modules_optionnels {

namespace {

// `option` names the column of the options row that switches the module on. `requis` has a
// default, so a row of the table that leaves it out needs no other module.
struct Description {
    Module module;
    const char* code;
    const char* libelle;
    const char* option;
    std::optional<Module> requis = {};
};

// The rows must stand in the order of the enumerators of Module: decrire() uses the enumerator's
// value as an index, with no check of bounds or of the `module` field.
const std::vector<Description> MODULES = {
    {Module::STOCK, "STOCK", a_traduire("Gestion de stock"), "module_stock_actif"},
    {Module::FACTURATION, "FACTURATION", a_traduire("Facturation"), "module_facturation_actif"},
    {Module::COMPTABILITE, "COMPTABILITE", a_traduire("Comptabilité"), "module_comptable_actif"},
    {Module::PAIE_RH, "PAIE_RH", a_traduire("Paie / RH"), "module_paie_rh_actif"},
    {Module::CAISSE, "CAISSE", a_traduire("Caisse"), "module_caisse_actif", Module::FACTURATION},
    {Module::PROJETS, "PROJETS", a_traduire("Gestion de projets"), "module_projets_actif"},
    {Module::POS, "POS", a_traduire("Point de vente"), "module_pos_actif"},
    {Module::ABONNEMENTS, "ABONNEMENTS", a_traduire("Abonnements"), "module_abonnements_actif", Module::FACTURATION},
};

const Description& decrire(Module module) {
    return MODULES[static_cast<std::size_t>(module)];
}

// The required module is asked first, so it wins over everything else: with billing closed, CAISSE
// stays closed even when its own option is on or the product imposes it. The recursion ends
// because no chain of `requis` in the table comes back to its start; a new entry must keep it so.
bool est_ouvert(const Row& options, Module module) {
    const Description& m = decrire(module);
    if (m.requis && !est_ouvert(options, *m.requis)) return false;
    return produit::actuel().modules_imposes.contains(m.code) || options.vrai(m.option);
}

/// The modules of which a screen or a command wants one, once for its group and once for itself.
std::vector<std::vector<Module>> modules_du_panel(std::string_view panel_id) {
    const auto* entree = catalogue_navigation::trouver(panel_id);
    if (!entree) {
        // Document screens that the navigation doesn't know still belong to billing. Another
        // unknown identifier gives no list at all, hence no demand, and counts as open.
        if (panel_id.starts_with("doc_") || types_documents::est_liste(panel_id)) return {{Module::FACTURATION}};
        return {};
    }
    const auto* groupe = catalogue_navigation::groupe_de(*entree);
    // The two lists are demands that add up, while inside one list a single open module is enough.
    // Merging them would let a screen open while its group is closed.
    return {groupe ? groupe->modules : std::vector<Module>(), entree->modules};
}

bool l_un_est_ouvert(const std::set<Module>& ouverts, const std::vector<Module>& modules) {
    // An empty list demands nothing. Without this test any_of would answer false for it and close
    // the screens that belong to no module.
    return modules.empty() || std::ranges::any_of(modules, [&](Module m) { return ouverts.contains(m); });
}

std::string motif(const std::set<Module>& ouverts, Module module) {
    const Description& m = decrire(module);
    // The missing requirement is told before the module's own state, since switching on the module
    // alone would not open it.
    if (m.requis && !ouverts.contains(*m.requis))
        return tr("Le module « {libelle} » demande le module « {v1} », qui n'est pas ouvert.",
                  {{"libelle", tr(m.libelle)}, {"v1", tr(decrire(*m.requis).libelle)}});
    return tr("Le module « {libelle} » est désactivé (Paramètres ▸ Options).", {{"libelle", tr(m.libelle)}});
}

// The innermost living reading of this thread, head of a chain linked through `avant_`; null when
// there is none.
thread_local LectureGroupee* lecture_du_fil = nullptr;

}  // namespace

const char* code(Module module) {
    return decrire(module).code;
}

// Puts itself at the head of the chain and keeps the former head for the destructor to put back.
// The objects must therefore die in the reverse order of their creation, on the thread that made
// them, as local variables do. Nothing is read yet: the first question does it.
LectureGroupee::LectureGroupee(DatabaseWorker& db) : db_(&db), avant_(std::exchange(lecture_du_fil, this)) {}

LectureGroupee::~LectureGroupee() {
    lecture_du_fil = avant_;
}

LectureGroupee* LectureGroupee::de(const DatabaseWorker& db) {
    LectureGroupee* la_plus_ancienne = nullptr;  // what it read serves those inside it
    // Goes through the whole chain, as readings of other bases may stand in between, and keeps the
    // last match, which is the outermost one. Bases are told apart by the address of their worker.
    for (LectureGroupee* l = lecture_du_fil; l; l = l->avant_)
        if (l->db_ == &db) la_plus_ancienne = l;
    return la_plus_ancienne;
}

Row options_base(DatabaseWorker& db) {
    const auto lire = [&] { return societe_model::options(db).valeurs(); };
    LectureGroupee* groupee = LectureGroupee::de(db);
    if (!groupee) return lire();
    // The row stays as first read until the outermost reading ends, so a change of options in the
    // meantime is not seen. If the reading throws, `lue_` stays empty and the next question tries
    // again.
    if (!groupee->lue_) groupee->lue_ = lire();
    return *groupee->lue_;
}

/// Nothing when the base doesn't say.
static std::optional<std::set<Module>> lire_ouverts(DatabaseWorker& db) {
    return sans_echec("modules_optionnels", std::optional<std::set<Module>>(),
                      [&] { return std::optional(modules_ouverts(db)); });
}

static std::string motif_illisible() {
    return tr("La base de données ne répond pas. Réessayez dans un instant.");
}

std::set<Module> modules_ouverts(DatabaseWorker& db) {
    // One row serves for all the modules, so the set can't mix the options from before and after a
    // change.
    const Row options = options_base(db);
    std::set<Module> ouverts;
    for (const auto& m : MODULES)
        if (est_ouvert(options, m.module)) ouverts.insert(m.module);
    return ouverts;
}

bool module_ouvert(DatabaseWorker& db, Module module) {
    return modules_ouverts(db).contains(module);
}

bool stock_ouvert(DatabaseWorker& db) {
    return module_ouvert(db, Module::STOCK);
}

bool facturation_ouverte(DatabaseWorker& db) {
    return module_ouvert(db, Module::FACTURATION);
}

bool depenses_ouvertes(DatabaseWorker& db) {
    return motif_panel_ferme(db, "depenses").empty();
}

bool type_document_ouvert(DatabaseWorker& db, std::string_view type_document) {
    // A type outside billing is answered without reading the options.
    return types_documents::est_hors_facturation(type_document) || facturation_ouverte(db);
}

std::set<std::string> panels_fermes(DatabaseWorker& db) {
    const auto ouverts = modules_ouverts(db);
    std::set<std::string> fermes;
    const auto examiner = [&](std::string_view panel_id) {
        // A screen may fail on both of its lists; the set keeps it once.
        for (const auto& modules : modules_du_panel(panel_id))
            if (!l_un_est_ouvert(ouverts, modules)) fermes.emplace(panel_id);
    };
    for (const auto& entree : catalogue_navigation::entrees()) examiner(entree.id);
    for (const auto& liste : types_documents::listes()) examiner(liste);
    return fermes;
}

std::string motif_panel_ferme(DatabaseWorker& db, std::string_view panel_id) {
    const auto demandes = modules_du_panel(panel_id);
    // all_of is true of an empty list as well, so an identifier that makes no demand leaves here
    // too, before the base is asked.
    if (std::ranges::all_of(demandes, &std::vector<Module>::empty)) return {};  // who leaves the program needs no server for it
    const auto lus = lire_ouverts(db);
    if (!lus) return motif_illisible();
    const std::set<Module>& ouverts = *lus;
    for (const auto& modules : demandes) {
        // The first unsatisfied list gives the reason. The group's comes first, so a closed group
        // is told before the screen's own demand.
        if (l_un_est_ouvert(ouverts, modules)) continue;
        if (modules.size() == 1) return motif(ouverts, modules.front());
        std::vector<std::string> noms;
        for (const Module m : modules) noms.push_back("« " + tr(decrire(m).libelle) + " »");
        // At least two names are here, since an empty list was passed over and a single module has
        // returned. The last is set aside to follow "ou": three modules A, B and C read "« A », «
        // B » ou « C »".
        const std::string dernier = noms.back();
        noms.pop_back();
        return tr("Cet écran demande l'un des modules {modules} ou {dernier} : aucun n'est ouvert (Paramètres ▸ Options).",
                  {{"modules", joindre(noms, ", ")}, {"dernier", dernier}});
    }
    return {};
}

std::string motif_module_ferme(DatabaseWorker& db, Module module) {
    const auto ouverts = lire_ouverts(db);
    if (!ouverts) return motif_illisible();
    return ouverts->contains(module) ? "" : motif(*ouverts, module);
}

std::string avertissement_bascule(Module module, bool ouvert_avant, bool ouvert_apres) {
    if (ouvert_avant == ouvert_apres) return {};
    if (module == Module::STOCK && !ouvert_apres)
        return tr(
            "Gestion de stock désactivée : les pièces saisies à partir de maintenant (factures, livraisons, réceptions…) ne "
            "feront"
            " plus bouger le stock, et les écrans Mouvements, Inventaire et Lots sont masqués. Les quantités déjà enregistrées "
            "sont"
            " conservées telles quelles.");
    // Only a reopening gets this far for the stock, since an unchanged state and a closing have
    // returned above.
    if (module == Module::STOCK)
        return tr(
            "Gestion de stock réactivée : les pièces saisies pendant qu'elle était désactivée n'ont pas mouvementé le stock et "
            "ne le"
            " feront pas. Faites un inventaire (Stock ▸ Saisie d'inventaire) pour recaler les quantités.");
    if (module == Module::FACTURATION && !ouvert_apres)
        return tr(
            "Facturation désactivée : les pièces commerciales, les paiements, les promotions et la caisse sont masqués. Rien "
            "n'est"
            " supprimé : tout réapparaît en réactivant le module.");
    return {};
}

}  // namespace modules_optionnels

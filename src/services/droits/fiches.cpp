/*
 * Puts the rights of the user at work in front of reading, saving and deleting records of any
 * table. Reads go through permise, which refuses or narrows the search, or through exiger, which
 * judges one row. Writes go through ecrire, which opens an Acte first and then saves the record
 * and its parts in one block. The owner of a stored record is taken from the base, not from the
 * object in hand.
 */
#include "services/droits/fiches.h"

#include "services/droits/acte.h"
#include "services/droits/salaires.h"

namespace fiches {
namespace {

/// Who made it, as the base has it: that is not for the caller to say.
std::string auteur(const BaseModel& fiche) {
    // Read again by key, because the caller may have changed createur_login in memory. Tables
    // without an owner are spared the query.
    const auto lue = a_un_proprietaire(fiche.def().table) ? modeles::par_cle(fiche.db(), fiche.def(), fiche.cle()) : std::nullopt;
    return lue ? owner_login_of(fiche.def().table, lue->valeurs()) : "";
}

template <typename Ecrire>
bool ecrire(BaseModel& fiche, Ecrire&& ecrire, const Parts& parts) {
    const bool nouvelle = fiche.est_nouveau();
    // A new record has no owner yet, so CREATE is asked without one. The act is a local of the
    // whole function and outlasts the block below.
    const Acte acte(fiche.def().table, nouvelle ? Permission("CREATE") : Permission("UPDATE"), {}, nouvelle ? "" : auteur(fiche));
    if (nouvelle && fiche.def().colonne("createur_login")) fiche.mettre("createur_login", rbac().suivre(fiche.db()));
    return fiche.db().bloc([&] {
        // A refused save returns false before the parts are written, so they are never stored for
        // a record that was not.
        if (nouvelle ? !fiche.save() : !ecrire()) return false;
        if (parts) parts(fiche);
        return true;
    });
}

modeles::Recherche permise(const ModelDef& def, const modeles::Recherche& recherche) {
    // Refused aloud here: limiter_aux_permis alone would answer with an empty list, as if there
    // were no records.
    if (!peut_lister(def.table)) exiger(def.table, "LIST");
    return limiter_aux_permis(def.table, recherche);
}

}  // namespace

void exiger(Ressource table, Permission permission, const Row& fiche) {
    const auto peut = [&](Permission p) { return rbac().can(table, p, owner_login_of(table, fiche)); };
    // UPDATE stands in for VIEW, but no permission passes over the salary test, which must hold as
    // well.
    if ((peut(permission) || (permission == "VIEW" && peut("UPDATE"))) && salaires::est_lisible(table, fiche)) return;
    throw DroitRefuse(permission);
}

bool peut_lister(Ressource table) {
    return rbac().can(table, "LIST") || (a_un_proprietaire(table) && rbac().a_variante_own(table, "LIST"));
}

std::vector<Row> lister(DatabaseWorker& db, const ModelDef& def, const modeles::Recherche& recherche, const Page& page) {
    return modeles::search(db, def, permise(def, recherche), page);
}

std::int64_t compter(DatabaseWorker& db, const ModelDef& def, const modeles::Recherche& recherche) {
    return modeles::count_search(db, def, permise(def, recherche));
}

std::optional<BaseModel> lire(DatabaseWorker& db, const ModelDef& def, const Value& cle) {
    auto fiche = modeles::par_cle(db, def, cle);
    // A missing record is judged as an empty row, which has no owner: whoever may only see his own
    // is refused, and does not learn that it is absent.
    exiger(def.table, "VIEW", fiche ? fiche->valeurs() : Row());
    return fiche;
}

bool enregistrer(BaseModel& fiche, const Parts& parts) {
    return ecrire(fiche, [&] { return fiche.save(); }, parts);
}

bool enregistrer_colonnes(BaseModel& fiche, const std::vector<std::string>& colonnes, const Parts& parts) {
    // An empty list of columns writes nothing and still counts as success, so that the parts alone
    // can be saved.
    return ecrire(fiche, [&] { return colonnes.empty() || fiche.save_columns(colonnes); }, parts);
}

Acte exiger_parts(Ressource table, bool premieres) {
    return Acte(table, premieres && rbac().can(table, "CREATE") ? Permission("CREATE") : Permission("UPDATE"));
}

bool supprimer(BaseModel& fiche) {
    const Acte acte(fiche.def().table, "DELETE", {}, auteur(fiche));
    return fiche.delete_();
}

}  // namespace fiches

#include "services/droits/fiches.h"

namespace fiches {
namespace {

/// The row as the base holds it: who made it is not for the caller to say.
Row stockee(const BaseModel& fiche) {
    const auto lue = a_un_proprietaire(fiche.def().table) ? modeles::par_cle(fiche.db(), fiche.def(), fiche.cle()) : std::nullopt;
    return lue ? lue->valeurs() : Row();
}

template <typename Ecrire>
bool ecrire(BaseModel& fiche, Ecrire&& ecrire, const Parts& parts) {
    const bool nouvelle = fiche.est_nouveau();
    exiger(fiche.def().table, nouvelle ? Permission("CREATE") : Permission("UPDATE"), nouvelle ? Row() : stockee(fiche));
    if (nouvelle && fiche.def().colonne("createur_login")) fiche.mettre("createur_login", rbac().suivre(fiche.db()));
    return fiche.db().bloc([&] {
        if (nouvelle ? !fiche.save() : !ecrire()) return false;
        if (parts) parts(fiche);
        return true;
    });
}

modeles::Recherche permise(const ModelDef& def, const modeles::Recherche& recherche) {
    if (!peut_lister(def.table)) exiger(def.table, "LIST");
    return limiter_aux_permis(def.table, recherche);
}

}  // namespace

void exiger(Ressource table, Permission permission, const Row& fiche) {
    if (rbac().can(table, permission, owner_login_of(table, fiche))) return;
    throw DroitRefuse(permission == "CREATE"   ? tr("Vous n'avez pas les droits nécessaires pour créer cet enregistrement.")
                      : permission == "VIEW"   ? tr("Vous n'avez pas les droits nécessaires pour voir cet enregistrement.")
                      : permission == "DELETE" ? tr("Vous n'avez pas les droits nécessaires pour supprimer cet enregistrement.")
                      : permission == "LIST"   ? tr("Vous n'avez pas le droit de consulter cette liste.")
                                               : tr("Vous n'avez pas les droits nécessaires pour modifier cet enregistrement."));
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
    // Who may change a record sees it.
    if (const auto auteur = fiche ? owner_login_of(def.table, fiche->valeurs()) : ""; !rbac().can(def.table, "UPDATE", auteur))
        exiger(def.table, "VIEW", fiche ? fiche->valeurs() : Row());
    return fiche;
}

bool enregistrer(BaseModel& fiche, const Parts& parts) {
    return ecrire(
        fiche, [&] { return fiche.save(); }, parts);
}

bool enregistrer_colonnes(BaseModel& fiche, const std::vector<std::string>& colonnes, const Parts& parts) {
    return ecrire(
        fiche, [&] { return colonnes.empty() || fiche.save_columns(colonnes); }, parts);
}

void exiger_parts(Ressource table, bool premieres) {
    if (!premieres || !rbac().can(table, "CREATE")) exiger(table, "UPDATE");
}

bool supprimer(BaseModel& fiche) {
    exiger(fiche.def().table, "DELETE", stockee(fiche));
    return fiche.delete_();
}

}  // namespace fiches

#pragma once
// The records of any table, read, saved and deleted as the user at work may: for windows, phones and imports alike.
//
//     BaseModel client(db, CLIENTS, {{"code", "C12"}, {"raison_sociale", "Sahel SARL"}});
//     if (!fiches::enregistrer(client)) throw client.erreur();
//
// Who lacks the right is refused by a DroitRefuse, before anything is read or written. A table whose domain has a service
// (documents, payments, stock, tickets …) is written there; what a service writes in the course of an act that it has
// allowed goes through `BaseModel` itself.

#include "services/droits/acte.h"

namespace fiches {

/// Throws DroitRefuse, in words that suit the permission. Who may change a record sees it. `fiche` is the row as the base holds
/// it.
void exiger(Ressource table, Permission permission, const Row& fiche = {});

// Those that he may list: all of them, or his own -----------------------------------------------------------------

bool peut_lister(Ressource table);
std::vector<Row> lister(DatabaseWorker& db, const ModelDef& def, const modeles::Recherche& recherche = {},
                        const Page& page = {200, 0});
std::int64_t compter(DatabaseWorker& db, const ModelDef& def, const modeles::Recherche& recherche = {});
/// Nothing when there is no such record.
std::optional<BaseModel> lire(DatabaseWorker& db, const ModelDef& def, const Value& cle);

// Writing ---------------------------------------------------------------------------------------------------------

/// What goes with a record, written in the same block: an exception undoes both.
using Parts = std::function<void(BaseModel&)>;
/// False when `errors` says why not.
[[nodiscard]] bool enregistrer(BaseModel& fiche, const Parts& parts = {});
/// Of a stored record, these columns alone: another station may have changed the rest.
[[nodiscard]] bool enregistrer_colonnes(BaseModel& fiche, const std::vector<std::string>& colonnes, const Parts& parts = {});
/// False when it was gone already.
bool supprimer(BaseModel& fiche);

/// For a service that writes what goes with a record, its prices or its components: who may create the record gives it its
/// first ones, who may change it changes them.
Acte exiger_parts(Ressource table, bool premieres);

}  // namespace fiches

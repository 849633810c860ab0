#pragma once
// What the main window offers on its base to the user at work. Menus, toolbar, sidebar and first page all ask here, so
// that each leaves out what his rights or a closed module forbid.

#include "modules/types_documents.h"
#include "services/societe/modules_optionnels.h"

class Offre {
public:
    /// Reads the modules and the types of documents, once; without a base, only a few commands remain.
    explicit Offre(DatabaseWorker* db);
    /// False when the base didn't answer: much is missing then that is not closed.
    bool lue() const { return lue_; }

    /// A screen, a command or a shortcut, by its identifier.
    bool contient(std::string_view id) const;
    bool module(Module module) const { return modules_.contains(module); }
    /// Groups of the sidebar, and the documents in them, go with the modules that they belong to.
    bool contient_groupe(std::string_view groupe) const;
    const std::vector<types_documents::TypeDocument>& types() const { return types_; }
    /// All that it contained when it was read: other rights, modules or types of documents make another offer.
    const std::set<std::string>& contenu() const { return contenu_; }
    /// The screens whose module is closed.
    const std::set<std::string>& fermes() const { return fermes_; }
    /// The group that comes first, for a company that lives on subscriptions; else empty.
    std::string_view groupe_en_tete() const { return abonnements_d_abord_ ? "ABONNEMENTS" : ""; }

private:
    DatabaseWorker* db_;
    std::set<Module> modules_;
    std::vector<types_documents::TypeDocument> types_;
    std::set<std::string> fermes_, listes_, contenu_;  // `listes_`: the screens of the types of documents
    bool lue_ = false, abonnements_d_abord_ = false;
};

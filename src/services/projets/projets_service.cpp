#include "services/projets/projets_service.h"

#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/projets_model.h"
#include "services/documents/regles_documents.h"
#include "services/droits/rbac.h"
#include "services/parametres/modules_optionnels.h"
#include "utils/langues.h"

namespace projets_service {

std::vector<modeles::Choix> choix_projets(DatabaseWorker& db, std::string_view inclure) {
    if (!modules_optionnels::motif_module_ferme(db, Module::PROJETS).empty()) return {};
    if (peut_lister_projets())
        return projets_model::choix_actifs(db, inclure, projets_limites_au_createur() ? rbac().current_login() : "");
    const auto actuel = inclure.empty() ? std::nullopt : modeles::par_code(db, PROJETS, inclure);
    if (!actuel) return {};
    return {{inclure, actuel->display_label()}};
}

void rattacher_document(DatabaseWorker& db, const std::string& numero, const std::string& projet_code) {
    db.bloc([&] {
        const Row entete = regles_documents::tenir(db, numero);
        const std::string avant = entete.texte("projet_code");
        if (avant == projet_code) return;
        for (const std::string& code : {avant, projet_code}) {
            if (code.empty()) continue;
            const auto projet = db.table("projets").where("code", "=", code).first();
            if (projet && projet->vrai("cloture"))
                throw ErreurMetier(tr("Le projet {code} est clôturé : ce qui s'y rattache ne change plus.", {{"code", code}}));
            if (!peut_rattacher_projet(projet.value_or(Row())))
                throw ErreurMetier(tr("Vous n'avez pas le droit de rattacher une pièce à ce projet."));
        }
        BaseModel fiche(db, ENTETES_DOCUMENTS,
                        {{"id", entete["id"]}, {"projet_code", projet_code.empty() ? Value() : Value(projet_code)}});
        if (!fiche.save_columns({"projet_code"})) throw ErreurMetier(en_texte(fiche.errors()));
    });
}

}  // namespace projets_service

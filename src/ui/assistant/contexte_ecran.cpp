#include "ui/assistant/contexte_ecran.h"

#include "services/aide/aide_index.h"
#include "ui/outils/capacites.h"

#include <wx/dialog.h>

using assistant::Ecran;

namespace contexte_ecran {

static std::string rubrique(wxWindow* fenetre) {
    const auto* aide = dynamic_cast<AvecAide*>(fenetre);
    return aide && aide_index::rubrique(aide->help_id()) ? aide->help_id() : "";
}

Ecran lire(std::vector<wxWindow*> fenetres) {
    for (wxWindow* fenetre : wxTopLevelWindows)
        if (const auto* dialogue = dynamic_cast<wxDialog*>(fenetre); dialogue && dialogue->IsModal())
            fenetres.insert(fenetres.begin(), fenetre);
    static const std::map<std::string_view, Ecran::Fiche> FICHES = {
        {"clients", Ecran::CLIENT}, {"fournisseurs", Ecran::FOURNISSEUR}, {"entetes_documents", Ecran::DOCUMENT}};
    Ecran ecran;
    bool trouvee = false;
    for (wxWindow* fenetre : fenetres) {
        // The record is that of the first window that says something; its topic may be that of the screen under it.
        const std::string aide = rubrique(fenetre);
        if (const auto* avec = dynamic_cast<AvecFiche*>(fenetre); avec && !trouvee) {
            const auto vue = avec->fiche_en_vue();
            const auto connue = FICHES.find(vue.table);
            trouvee = connue != FICHES.end();
            if (trouvee && !vue.code.empty()) ecran = {.fiche = connue->second, .cle = vue.code};
        }
        trouvee = trouvee || (!aide.empty() && !dynamic_cast<wxDialog*>(fenetre));  // a payment is about the client under it
        if (aide.empty()) continue;
        ecran.rubrique = aide;
        break;
    }
    return ecran;
}

}  // namespace contexte_ecran

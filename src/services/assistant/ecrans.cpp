/*
 * Finds the screen that a question speaks of and makes the button that opens it. ou_le_voir looks
 * in the question for the expressions that the lexicon ties to a screen and hands that screen to
 * ouvrir, which checks rights, closed modules and the report asked for. A screen outside the
 * navigation catalogue goes on to liste, which looks among the document types on offer. An empty
 * result means that there is no button to show.
 */
#include "services/assistant/ecrans.h"

#include "base/textes.h"
#include "config/catalogue_navigation.h"
#include "services/assistant/lexique.h"
#include "services/assistant/periodes.h"
#include "services/assistant/question.h"
#include "services/documents/types_visibles.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "utils/langues.h"

namespace assistant::ecrans {

/// Of documents: the types that the company works with make those.
static std::optional<Action> liste(DatabaseWorker& db, std::string_view ecran) {
    if (!rbac().can("entetes_documents", "LIST")) return {};
    for (const auto& type : types_visibles::offerts(db))
        if (type.panel_id == ecran) return Action{tr(type.liste), Action::OUVRIR_ECRAN, type.panel_id};
    return {};
}

std::optional<Action> ouvrir(DatabaseWorker& db, std::string_view ecran, std::string_view rapport) {
    const auto* entree = catalogue_navigation::trouver(ecran);
    if (!entree) return liste(db, ecran);
    // An entry that names no right is open to administrators only, so a new one stays closed to
    // the others until it is given a right.
    const bool permis = entree->droit ? rbac().can(entree->droit->ressource, entree->droit->permission) : rbac().is_admin();
    if (!permis || modules_optionnels::panels_fermes(db).contains(std::string(ecran))) return {};
    if (rapport.empty()) return Action{tr(entree->titre), Action::OUVRIR_ECRAN, std::string(ecran)};
    // A report must be among the pages given for this base: an unknown one yields nothing, not the
    // bare screen.
    for (const rapports::Rapport* r : rapports::pages(db, ecran))
        if (r->id == rapport)
            return Action{tr(entree->titre) + " ▸ " + tr(r->onglet), Action::OUVRIR_ECRAN, std::string(ecran) + "#" + r->id};
    return {};
}

/// Nothing stands beside the name of a screen but small words and a period.
static bool ne_dit_rien(const std::string& reste, const Date& jour) {
    try {
        return std::ranges::all_of(periodes::lire(decouper(rogner(reste), " "), jour).reste, [](const std::string& mot) {
            return mot.empty() || mot == periodes::COUPURE || francais::est_vide(mot) ||
                   Lexique::actuel().lire({mot})[0].concept_ == Lexique::NEUTRE;
        });
    } catch (const ErreurMetier&) {  // two periods
        return false;
    }
}

std::optional<Reponse> ou_le_voir(DatabaseWorker& db, std::string_view question, bool nomme) {
    // Spaces around both the question and the expression make find match whole words: « tva »
    // isn't found in « tvas ».
    const std::string dite = " " + joindre(en_clair(question), " ") + " ";
    for (const auto& ecran : Lexique::actuel().section("ecrans"))
        for (const auto& expression : ecran.at("dit")) {
            const std::string nom = " " + expression.get<std::string>() + " ";
            if (dite.find(nom) == std::string::npos) continue;
            if (nomme && !ne_dit_rien(remplacer(dite, nom, " "), Date::aujourdhui())) continue;
            const auto action = ouvrir(db, ecran.at("ecran").get<std::string>(), ecran.value("rapport", std::string()));
            // The first expression that fits settles it: where its screen is closed, the later
            // ones aren't tried.
            if (!action) return {};
            return Reponse{.texte = tr("Je n'ai pas la réponse, mais elle se lit ici : {ecran}.", {{"ecran", action->libelle}}),
                           .statut = Statut::INDISPONIBLE,
                           .actions = {*action}};
        }
    return {};
}

}  // namespace assistant::ecrans

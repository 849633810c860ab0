/*
 * Sets the databases folder of this station's Firebird server once the user has agreed to it. The
 * question is built from the trimmed input and from the folder already set, if there is one. The
 * change and the reconnection then run in one helper, which turns a standard exception into an
 * ordinary result, so the log, the message box and the returned value all rest on the same
 * outcome.
 */
#include "ui/donnees/reglage_dossier_bases.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "ui/outils/messages.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/utils.h>

using firebird_dossier_bases::Issue;

// `db` may be null, so base_sur_serveur_local has to be asked before it is dereferenced.
static Issue appliquer(const std::string& dossier, const std::filesystem::path& conf, DatabaseWorker* db) {
    const wxBusyCursor occupe;
    try {
        Issue issue = firebird_dossier_bases::appliquer_dossier_bases(dossier, conf);
        if (!firebird_dossier_bases::base_sur_serveur_local(db)) return issue;
        try {
            db->reconnecter();
        } catch (const std::exception& e) {
            // A failed reconnection leaves `reussie` as it was: the folder's own outcome stands,
            // and the advice to restart is added to its message.
            issue.message += "\n\n" + tr("La connexion du logiciel à sa base n'a pas pu être rétablie : fermez puis relancez le "
                                         "logiciel.\n{exc}",
                                         {{"exc", e.what()}});
        }
        return issue;
    } catch (const std::exception& e) {
        return {false, e.what()};
    }
}

bool regler_dossier_bases(wxWindow* parent, const std::string& saisi, const firebird_dossier_bases::EtatServeur& etat,
                          DatabaseWorker* db) {
    const std::string dossier(rogner(saisi));
    // The warning about bases that have to be moved is for a server without a folder so far.
    const std::string avertissement =
        etat.dossier().empty()
            ? tr("Les bases créées jusqu'ici sous un simple nom, sans alias, ne seront plus trouvées : déplacez-les ensuite dans "
                 "ce "
                 "dossier (service arrêté). Celles désignées par un alias ou un chemin complet ne sont pas concernées.")
            : tr("Les dossiers déjà autorisés le restent : leurs bases sont toujours accessibles.");
    const std::string question =
        joindre({tr("Faire de ce dossier le dossier des bases du serveur Firebird de ce poste ?"), dossier,
                 tr("Le fichier {conf} sera modifié (l'original est conservé à côté) et le service Firebird redémarré : TOUTES "
                    "les connexions "
                    "en cours à ce serveur seront coupées — les autres postes devront relancer le logiciel.",
                    {{"conf", fichiers::en_texte(etat.conf)}}),
                 avertissement, tr("Des droits d'administrateur seront demandés.")},
                "\n\n");
    constexpr const char* TITRE = "Dossier des bases du serveur";
    // No is the default button, and any answer but Yes leaves the server untouched.
    if (ui::messageBox(question, TITRE, wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) != wxYES) return false;

    const Issue issue = appliquer(dossier, etat.conf, db);
    action("Dossier des bases du serveur Firebird : %s", {dossier}, {.echec = !issue.reussie});
    ui::messageBox(issue.message, TITRE, wxOK | (issue.reussie ? wxICON_INFORMATION : wxICON_ERROR), parent);
    return issue.reussie;
}

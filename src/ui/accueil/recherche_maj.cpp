#include "ui/accueil/recherche_maj.h"

#include "services/maj/maj_client.h"
#include "ui/accueil/demarrage.h"
#include "ui/accueil/main_frame.h"
#include "ui/maj/maj_dialog.h"
#include "ui/outils/toast.h"
#include "utils/fils.h"
#include "utils/langues.h"

void RechercheMaj::lancer(bool silencieuse) {
    // Who asks while a silent search runs gets its answer.
    silencieuse_ = silencieuse && (!en_cours_ || silencieuse_);
    if (!silencieuse_) fenetre_.flash(tr("Recherche de mises à jour…"));
    if (std::exchange(en_cours_, true)) return;
    fil_ = lancer_fil("recherche-maj", [this](const std::stop_token& arret) {
        const auto rendre = [this](std::function<void()> reponse) {
            fenetre_.CallAfter([this, reponse = std::move(reponse)] {
                en_cours_ = false;
                if (!fenetre_.IsBeingDeleted()) reponse();
            });
        };
        try {
            rendre([this, maj = maj::chercher({.arret = arret})] { annoncer(maj); });
        } catch (const std::exception& e) {
            rendre([this, raison = std::string(e.what())] { echouer(raison); });
        }
    });
}

void RechercheMaj::annoncer(const std::optional<MiseAJour>& maj) {
    if (maj && silencieuse_) {
        ui::show_toast(&fenetre_, tr("Vernalis {version} est disponible.", {{"version", maj->version}}),
                       {.duree_ms = 30'000, .action = a_traduire("Voir"), .sur_action = [this, maj] { ouvrir(*maj); }});
    } else if (maj) {
        ouvrir(*maj);
    } else if (!silencieuse_) {
        fenetre_.flash(tr("Vernalis est à jour"));
        ui::messageBox(tr("Vernalis est à jour (version {version}).", {{"version", APP_VERSION}}), "Mises à jour",
                       wxOK | wxICON_INFORMATION, &fenetre_);
    }
}

void RechercheMaj::echouer(const std::string& raison) {
    if (silencieuse_) return;
    fenetre_.flash(tr("Recherche de mises à jour impossible"), false);
    ui::messageBox(raison, "Mises à jour", wxOK | wxICON_WARNING, &fenetre_);
}

void RechercheMaj::ouvrir(const MiseAJour& maj) {
    // The window closes as ever, and may refuse to: the new version then waits for the next start.
    if (MajDialog(&fenetre_, maj, fenetre_.db()).ShowModal() == MajDialog::REDEMARRER && fenetre_.Close())
        demarrage::relancer_ensuite();
}

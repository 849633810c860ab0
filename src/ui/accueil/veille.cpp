#include "ui/accueil/veille.h"

#include "base/dates.h"
#include "base/textes.h"
#include "services/droits/rbac.h"
#include "services/postes/messages.h"
#include "services/postes/poste.h"
#include "services/postes/presence.h"
#include "services/postes/signal_reseau.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/demarrage.h"
#include "ui/accueil/main_frame.h"
#include "ui/outils/capacites.h"
#include "ui/outils/toast.h"
#include "ui/postes/arret_distance.h"
#include "utils/journal.h"
#include "utils/langues.h"

using Horloge = std::chrono::steady_clock;

static constexpr const char* NOM = "ui.accueil.veille";
static const Journal LOG(NOM);

/// Every run of blanks and line ends as one space.
static std::string sur_une_ligne(std::string_view texte) {
    std::string ligne;
    for (texte = rogner(texte); !texte.empty();) {
        if (const std::size_t blanc = longueur_blanc(texte)) {
            if (!ligne.ends_with(' ')) ligne += ' ';
            texte.remove_prefix(blanc);
        } else {
            ligne += texte.front();
            texte.remove_prefix(1);
        }
    }
    return ligne;
}

Veille::Veille(MainFrame& fenetre) : fenetre_(fenetre) {
    signal_reseau().ecouter();
    timer_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { battre(); });
    timer_.Start(1000);
}

Veille::~Veille() {
    signal_reseau().arreter();
}

void Veille::battre() {
    fenetre_.SetStatusText(en_wx("  " + maintenant().substr(11)), 3);
    DatabaseWorker* db = fenetre_.db();
    if (!db) {
        pour_ = {};  // the next base may lie where the last one did
        return;
    }
    presence().noter_ecran(fenetre_.notebook().get_current_title());
    presence().battre(*db);

    // Another base or another user: all his messages are new.
    if (std::pair pour(static_cast<const DatabaseWorker*>(db), rbac().current_login()); pour != pour_) {
        pour_ = std::move(pour);
        annonces_.clear();
        relecture_ = {};
    }
    // The signal stays up while a piece of work is being written.
    if (pour_.second.empty() || db->in_transaction()) return;
    if (!signal_reseau().a_recu() && Horloge::now() < relecture_) return;
    relecture_ = Horloge::now() + RELECTURE;
    sans_echec(NOM, [&] { rbac().suivre(*db); });
    sans_echec(NOM, [&] { obeir(*db); });
    sans_echec(NOM, [&] { annoncer_messages(*db); });
}

void Veille::annoncer_messages(DatabaseWorker& db) {
    // On the screen they are read, and need no notice.
    fenetre_.notebook().refresh_panel("messagerie");
    std::vector<std::vector<Row>> par_expediteur;
    for (Row& message : messages::non_lus(db)) {
        if (!annonces_.insert(message.entier("id")).second) continue;
        const auto groupe = std::find_if(par_expediteur.begin(), par_expediteur.end(), [&](const auto& g) {
            return g.front()["expediteur_login"] == message["expediteur_login"];
        });
        (groupe == par_expediteur.end() ? par_expediteur.emplace_back() : *groupe).push_back(std::move(message));
    }
    for (const auto& groupe : par_expediteur) annoncer(groupe);
}

/// One notice for all that one person wrote, with his last words.
void Veille::annoncer(const std::vector<Row>& messages) {
    constexpr std::size_t LONGUEUR = 140;
    const Row& dernier = messages.back();
    const std::string login = dernier.texte("expediteur_login");
    std::string nom = dernier.texte("expediteur_nom");
    if (nom.empty()) nom = login;
    const bool a_tous = std::any_of(messages.begin(), messages.end(), [](const Row& m) { return m.vrai("collectif"); });
    const ChampsTr champs = {{"nom", nom}, {"n", messages.size()}};
    const std::string titre = a_tous                ? tr("{nom} — message à tous", champs)
                              : messages.size() > 1 ? tr("{nom} — {n} messages", champs)
                                                    : tr("{nom} vous écrit", champs);
    std::string texte = sur_une_ligne(dernier.texte("texte"));
    if (nb_caracteres(texte) > LONGUEUR) texte = std::string(premiers_caracteres(texte, LONGUEUR - 3)) + "…";
    ui::show_toast(&fenetre_, titre + "\n" + texte,
                   {.etat = a_tous ? vn_theme::Etat::WARNING : vn_theme::Etat::INFO,
                    .duree_ms = a_tous ? 3'600'000 : 20'000,
                    .action = a_traduire("Lire"),
                    .sur_action = [&fenetre = fenetre_, login] {
                        fenetre.navigate("messagerie");
                        if (auto* ecran = dynamic_cast<AvecConversation*>(fenetre.notebook().get_panel("messagerie")))
                            ecran->ouvrir_conversation(login);
                    }});
}

void Veille::obeir(DatabaseWorker& db) {
    if (arret_) return;
    const auto commande = commandes::en_attente(db);
    if (!commande) return;
    commandes::prendre(db, *commande);
    const auto acte = commandes::lire_action(*commande);
    LOG.info("%s du logiciel demandé par %s (%s), délai %s s",
             {commandes::libelle(acte), (*commande)["emetteur_login"], (*commande)["emetteur_poste"], (*commande)["delai_s"]});
    arret_ = new ArretDistanceDialog(&fenetre_, *commande, [this, relancer = acte == commandes::REDEMARRER] {
        // A normal close would wait for open dialogs. Their user was warned, and had the time to save.
        LOG.info("Arrêt sur ordre d'un administrateur (redémarrage : %s)", {relancer});
        sans_echec(NOM, [&] { fenetre_.prefs().save(); });
        if (DatabaseWorker* ouverte = fenetre_.db()) {
            poste::quitter(*ouverte);
            ouverte->close();
        }
        demarrage::terminer(relancer);
    });
    arret_->Show();
    arret_->Raise();
}

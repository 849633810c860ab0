#pragma once
// The messages between the users of a base: the people on one side, the conversation with one of them on the other. An
// administrator also writes to everybody. The main window tells when something new came (`ui/accueil/veille.h`).

#include "db/database_worker.h"
#include "ui/outils/capacites.h"
#include "ui/outils/widgets.h"

class MessageriePanel : public ui::Panel, public Rechargeable, public AvecConversation, public AvecAide {
public:
    MessageriePanel(wxWindow* parent, DatabaseWorker& db);

    void recharger() override;
    void ouvrir_conversation(std::string_view login) override;
    const char* help_id() const override { return "messagerie"; }
    void SetFocus() override { saisie_->SetFocus(); }

private:
    class Liste;
    struct Bloc {
        std::string entete, texte;
        friend bool operator==(const Bloc&, const Bloc&) = default;
    };
    /// Someone to write to, by login; all users at once have none.
    struct Entree {
        std::string login, nom;
        bool connecte = false;
        std::int64_t non_lus = 0;
        friend bool operator==(const Entree&, const Entree&) = default;
    };

    std::vector<Entree> lire_entrees();
    std::vector<Bloc> lire_fil();
    void montrer_fil();
    void derouler(const std::vector<Bloc>& blocs);
    void envoyer();
    const Entree* courante() const;

    DatabaseWorker& db_;
    Liste* liste_;
    ui::StaticText* titre_;
    ui::TextCtrl *fil_, *saisie_;
    ui::Button* envoyer_;
    std::vector<Entree> entrees_;
    std::string choisie_;  // login of the entry that is shown
    std::pair<std::string, std::vector<Bloc>> montre_;
};

/// Asks for a message to all users and sends it. True when it left.
bool envoyer_a_tous_dialogue(wxWindow* parent, DatabaseWorker& db);

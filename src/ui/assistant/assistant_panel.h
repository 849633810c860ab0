#pragma once
// Where one talks to the assistant: the conversation, what its last answer offers, and the next question. It knows nothing of
// where it stands: the main window docks it, or lets it float (`hote_assistant.h`).
//
// Questions are answered beside the window, on a connection of their own. A newer question takes the place of one that is still
// being answered.

#include "services/assistant/assistant.h"
#include "services/assistant/historique.h"
#include "ui/assistant/conversation.h"
#include "ui/outils/capacites.h"
#include "ui/outils/ecran.h"
#include "ui/outils/lecture.h"
#include "ui/outils/widgets.h"

class TableauReponse;

class AssistantPanel : public ui::Panel, public AvecAide {
public:
    static constexpr int LARGEUR = 340;

    struct Hote {
        ui::Action masquer, changer_de_place;
        std::function<void(int pourcent, bool retenir)> opacite;
        std::function<assistant::Ecran()> ecran;  // what the user has before him
        /// Opens what `Action::OUVRIR_ECRAN` names; false while another window keeps the main one.
        std::function<bool(const std::string& cible)> ouvrir;
    };
    AssistantPanel(wxWindow* parent, Hote hote);
    ~AssistantPanel() override;

    /// Who asks, and of which base: another one, or other rights, begin a new conversation. Null while no base is open.
    void servir(DatabaseWorker* db);
    void montrer_place(bool flottant, int opacite);
    void prendre_le_clavier();
    const char* help_id() const override { return "assistant"; }

    /// As if it were typed.
    void demander(const std::string& question, bool chiffres = false);
    const Conversation& conversation() const { return *conversation_; }

private:
    /// The window under its own, if it has one: what it opens stays when it moves.
    wxWindow* fenetre() const;
    wxSizer* creer_entete();
    wxSizer* creer_saisie();
    void accueillir();
    void envoyer();
    void sur_touche(wxKeyEvent& e);
    void recevoir(const std::string& question, const assistant::Reponse& reponse);
    void proposer(const std::string& question, const assistant::Reponse& reponse);
    void agir(const assistant::Action& action);
    void ouvrir_tableau(const std::string& question, const assistant::Reponse& reponse);
    void noter(assistant::historique::Avis avis);
    void vider_choix();
    void dire(std::string_view etat);

    const Hote hote_;
    DatabaseWorker* db_ = nullptr;
    std::string qui_ = "?";  // who is served, and whether he may ask; no one yet
    assistant::Contexte contexte_;
    std::string precedente_;  // the question before, for the Up key
    std::optional<std::int64_t> a_noter_;
    ui::Lecture prechauffage_, reponse_, avis_;

    Conversation* conversation_;
    ecran::ZoneDefilante* choix_;  // the buttons under an answer
    wxSizer* opacite_;
    wxSlider* curseur_;
    ui::StaticText *pourcent_, *etat_;
    ui::TextCtrl* saisie_;
    ui::Button *place_, *envoyer_, *utile_, *a_ameliorer_;
    wxWeakRef<TableauReponse> tableau_;
};

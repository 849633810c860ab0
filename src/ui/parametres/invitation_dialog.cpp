/*
 * Asks, in a modal window, whether to start the setup wizard, and acts on the answer once the
 * window has closed. inviter_a_configurer() decides whether to ask at all, prepares the sentence
 * about the last attempt, then records a refusal and opens the wizard as two separate matters.
 */
#include "ui/parametres/invitation_dialog.h"

#include "base/dates.h"
#include "base/textes.h"
#include "services/droits/navigation.h"
#include "services/parametres/assistant_config.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/fenetre_accueil.h"
#include "utils/langues.h"

using ui::C;

namespace {

class InvitationDialog : public FenetreAccueil {
public:
    InvitationDialog(wxWindow* parent, const std::string& complement)
        : FenetreAccueil(parent, "Vernalis — Assistant de configuration", "Configuration initiale",
                         "Préparez Vernalis pour votre activité.", LARGEUR) {
        aide_ = "premiers-pas";
        ecrire(tr("La configuration du logiciel n'a jamais été menée à son terme."), ui::bold(10));
        ecrire(
            tr("L'assistant de configuration vous guide dans le paramétrage de la société, de la devise, des modules, de la "
               "numérotation des documents, du dépôt et de l'exercice comptable."));
        if (!complement.empty()) ecrire(complement, ui::font(10), C::TEXT2);
        ecrire(tr("Vous pourrez aussi l'ouvrir depuis Fichier > Assistant Config..."), ui::font(10), C::TEXT2);
        poser(jamais_ = new ui::CheckBox(corps(), "Ne plus afficher cette invitation"), 18);
        auto* lancer =
            new ui::Button(this, "Lancer l'assistant", {.action = [this] { EndModal(wxID_YES); }, .habit = ui::Habit::PRIMAIRE});
        // "Plus tard" answers wxID_NO although its id is wxID_CANCEL. The caller thus takes it as
        // a real answer and honours the checkbox, which it ignores after wxID_CANCEL.
        finir({new ui::Button(this, "Plus tard", {.action = [this] { EndModal(wxID_NO); }, .id = wxID_CANCEL}), lancer});
        lancer->SetFocus();
        CentreOnScreen();
    }
    bool jamais() const { return jamais_->GetValue(); }

private:
    static constexpr int LARGEUR = 440;

    void ecrire(const std::string& texte, const wxFont& police = ui::font(10), const wxColour& couleur = C::TEXT) {
        auto* ligne = new ui::StaticText(corps(), "", police, couleur);
        ligne->SetLabelText(texte);
        // Wrap() breaks the text the label holds at that moment, so it comes after SetLabelText
        // and before the line is placed.
        ligne->Wrap(FromDIP(LARGEUR));
        poser(ligne, 14);
    }

    ui::CheckBox* jamais_;
};

}  // namespace

void inviter_a_configurer(FenetrePrincipale& fenetre) {
    // The order matters: without an open database the later tests are not reached, and
    // doit_proposer() needs one. Whoever may not open the wizard is not invited to it.
    if (!fenetre.db() || !peut_naviguer("assistant_config") || !assistant_config::doit_proposer(*fenetre.db())) return;
    const auto dernier = assistant_config::etat(*fenetre.db());
    // An empty status means no attempt to tell about, and the dialog then leaves that line out. An
    // attempt without a date shows a dash.
    InvitationDialog invitation(
        &fenetre, dernier.statut.empty() ? ""
                                         : tr("La dernière tentative du {date} s'est terminée par : {statut}.",
                                              {{"date", dernier.date.empty() ? "—" : fmt_date(dernier.date, true)},
                                               {"statut", minuscules(tr(assistant_config::libelle_statut(dernier.statut)))}}));
    const int reponse = invitation.ShowModal();
    // The choice is written only when the box is ticked and the window was not cancelled, so the
    // warning means that writing failed. Ticking the box and launching the wizard do not exclude
    // each other: a failed write does not stop the navigation below.
    if (reponse != wxID_CANCEL && invitation.jamais() && !assistant_config::ne_plus_proposer(*fenetre.db()))
        ui::messageBox("Votre choix n'a pas pu être enregistré. L'invitation pourra réapparaître au prochain démarrage.",
                       "Assistant de configuration", wxOK | wxICON_WARNING, &fenetre);
    if (reponse == wxID_YES) fenetre.navigate("assistant_config");
}

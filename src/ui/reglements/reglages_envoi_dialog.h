#pragma once
// How this station sends e-mails, and completes phone numbers.

#include "services/tiers/envoi_service.h"
#include "ui/outils/formulaire.h"

class ReglagesEnvoiDialog : public ui::Dialog {
public:
    explicit ReglagesEnvoiDialog(wxWindow* parent);

private:
    envoi_service::Reglages saisis() const;
    /// Nothing while the field is empty: the password remembered stays.
    std::optional<std::string> mot_de_passe() const;
    void essayer();
    void enregistrer();

    FormField *hote_, *port_, *utilisateur_, *mot_de_passe_, *expediteur_, *nom_, *indicatif_;
    ui::Choice* securite_;
};

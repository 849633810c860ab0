#pragma once
// The right side of the till: the client, what he buys, what can be done to a line, what he owes.

#include "services/societe/montants.h"
#include "ui/caisse/liste_tactile.h"
#include "ui/caisse/ticket_en_cours.h"

class VoletTicket : public ui::Panel {
public:
    struct Actions {
        ui::Action client, attente;
        ui::Action moins, plus, quantite, remise, prix, retirer;  // on the chosen line
        ui::Action vider, encaisser;
    };
    /// `bas` for a screen with little height.
    VoletTicket(wxWindow* parent, const Montants& montants, const Actions& actions, bool bas);

    /// With this line chosen; -1 for none.
    void montrer(const TicketEnCours& ticket, int choisie);
    int choisie() const { return liste_->choisie(); }
    void parcourir(int pas) { liste_->parcourir(pas); }

private:
    wxSizer* creer_client(const Actions& actions);
    wxSizer* creer_actions(const Actions& actions);
    wxSizer* creer_pied(const Actions& actions);
    void peindre_totaux(vn_theme::Contexte& p) const;
    double peindre_details(vn_theme::Contexte& p, double marge) const;
    void activer();

    const Montants& montants_;
    const bool bas_;
    tactile::Bouton *client_, *attente_, *vider_, *encaisser_;
    ListeTactile* liste_;
    std::vector<tactile::Bouton*> sur_ligne_;
    wxWindow* totaux_;
    TotauxTicket dus_;
};

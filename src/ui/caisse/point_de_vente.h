#pragma once
// The till: full screen, worked by touch, by a scanner that types a code and Enter, or by a keyboard. It computes no figure: the
// cart is priced, sold and parked by `services/caisse`.
//
//     point_de_vente::ouvrir(this, db, [this] { rafraichir(); });

#include "services/caisse/caissiers.h"
#include "services/caisse/vente_en_cours.h"
#include "services/societe/montants.h"
#include "ui/caisse/douchette.h"
#include "ui/caisse/ticket_en_cours.h"
#include "ui/outils/capacites.h"
#include "ui/outils/lecture.h"
#include "ui/outils/toast.h"

#include <wx/timer.h>
#include <set>

class CatalogueTactile;
class VoletTicket;

class PointDeVenteFrame : public ui::Frame, public AvecPlaceDesAvis, public AvecAide {
public:
    struct Poste {
        caissiers::Caisse caisse;
        Row session;           // open
        std::string caissier;  // his login
    };
    /// `a_la_fermeture` runs once it goes. The session stays open.
    PointDeVenteFrame(wxWindow* parent, DatabaseWorker& db, Poste poste, ui::Action a_la_fermeture);

    const TicketEnCours& ticket() const { return ticket_; }
    /// What a scanner typed, or somebody for it: sells the one article that it means.
    void scanner(const std::string& texte);
    /// The ticket printer doesn't answer: a button tries again. It goes with an empty action.
    void montrer_panne(ui::Action reessayer);
    /// Over the catalogue: what is due stays in view.
    wxRect place_des_avis() const override;
    const char* help_id() const override { return "pos-vente"; }

private:
    wxWindow* creer_bandeau();
    void peindre_poste(vn_theme::Contexte& p) const;
    void sur_touche(wxKeyEvent& e);
    void au_repos();
    void basculer_plein_ecran();

    /// Sells it; throws what the base says.
    void vendre_scan(const std::string& texte);
    /// Runs what may be refused: the reason is shown, and the ticket stays as it was.
    void essayer(const std::function<void()>& acte);
    void dire_refus(const ErreurMetier& refus);
    void avertir(const std::string& texte);
    void dire_inconnu(const std::string& code);
    void commencer_la_journee();
    void verifier_le_stock(const std::string& article_code);
    void ajouter(const std::string& article_code, std::int64_t conditionnement_id = 0);
    void montrer(int choisie);
    /// Changes the chosen line.
    void modifier(const std::function<void(LignePanier&, const LigneCalculee&)>& changement);
    void incrementer(int pas);
    void demander_quantite();
    void demander_remise();
    void demander_prix();
    void retirer();

    void choisir_client();
    void reprendre_interrompue(const tickets_attente::Rappel& vente);
    void nouveau_ticket();
    void vider();
    /// False when the cart could not be put aside.
    bool mettre_en_attente();
    void rappeler();
    void compter_attentes();
    void montrer_attentes(std::int64_t n);
    bool reprendre_session();
    double total() const;
    void actualiser();
    bool deja_encaissee();
    void dire_enregistree(const Row& vendue, const std::string& suite = {});
    void encaisser();
    void montrer_les_tickets();
    void montrer_journal();
    void cloturer();
    void quitter();
    void fermer(wxCloseEvent& e);

    DatabaseWorker& db_;
    Poste poste_;
    std::int64_t session_id_;
    const ui::Action a_la_fermeture_;
    const Montants montants_;
    TicketEnCours ticket_;
    VenteEnCours vente_;
    const std::string depot_;  // where the goods leave
    std::string jour_;         // of the prices in the catalogue
    CatalogueTactile* catalogue_;
    VoletTicket* volet_;
    wxWindow* info_ = nullptr;
    tactile::Bouton *attentes_ = nullptr, *imprimante_ = nullptr;
    ui::Action reessayer_;
    Douchette douchette_;
    wxWeakRef<ui::Toast> avis_;
    std::set<std::string> a_verifier_;  // articles whose stock is being read
    ui::Lecture stock_, veille_, comptage_;
    bool en_attente_du_serveur_ = false;
    struct {
        std::string numero;  // of the ticket; empty without a doubt
        double total = 0;
        bool ecartee = false;    // its cart has left the screen
    } douteuse_;                 // a sale that may stand: its answer was lost
    wxTimer horloge_, reprise_;  // the second one runs while scans wait for the server
};

namespace point_de_vente {

/// Asks for register, cashier and float, and opens the till; brings the one that is open forward. Null when the cashier gives up.
/// Throws an ErreurMetier when he may hold no register.
PointDeVenteFrame* ouvrir(wxWindow* parent, DatabaseWorker& db, ui::Action a_la_fermeture = {});
/// The screens that show what a till did.
inline constexpr const char* ECRANS[] = {"tickets_pos", "caisse", "mouvements", "stock", "dashboard"};
/// The till that is open, over every other window; null for none.
PointDeVenteFrame* fenetre();
/// Before the base or its user changes. False when the cashier keeps his ticket.
bool fermer();

}  // namespace point_de_vente

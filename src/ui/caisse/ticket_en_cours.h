#pragma once
// The cart in front of the cashier. Each change is priced before it counts: a refusal is an ErreurMetier, and leaves the cart as
// it was. Line i is what entry i comes to.

#include "services/caisse/prix_ticket.h"
#include "services/caisse/tickets_attente.h"

class TicketEnCours {
public:
    explicit TicketEnCours(DatabaseWorker& db) : db_(db) {}

    bool vide() const { return panier_.empty(); }
    const Panier& panier() const { return panier_; }
    const std::vector<LigneCalculee>& lignes() const { return lignes_; }
    /// Those of its client, for the catalogue too.
    PrixTicket& prix();
    /// Both empty for a sale without client.
    std::string client_code() const { return prix_ ? prix_->client_code() : ""; }
    std::string client_nom() const { return prix_ ? prix_->client_nom() : ""; }

    /// At the prices of this moment: the office may have changed some since they were read.
    void actualiser();

    /// Asked for an article without a price anywhere; nothing, or 0, adds nothing.
    using DemanderPrix = std::function<std::optional<double>(const PrixArticle&)>;
    /// One more, or one more carton: its line grows, or is a new one. The first one of a ticket reads the prices again. Gives its
    /// place; nothing when no price was typed.
    std::optional<std::size_t> ajouter(const std::string& article_code, const DemanderPrix& demander,
                                       std::int64_t conditionnement_id = 0);
    void modifier(std::size_t i, const LignePanier& ligne);
    void retirer(std::size_t i);

    /// What was agreed with him replaces the discounts and prices that were typed.
    void changer_client(const std::string& code);
    /// Empty, and without a client. Never fails: what was sold can't be sold again.
    void recommencer();
    /// Why lines of a cart changed, one reason a line, ready to show.
    struct Reprise {
        std::string ecartees = {};  // no longer for sale
        std::string ramenees = {};  // at another price, or with less of a discount: who set them aside may grant more

        std::string raisons() const { return ecartees + (ecartees.empty() || ramenees.empty() ? "" : "\n") + ramenees; }
    };
    /// Takes a cart that was set aside.
    Reprise reprendre(const tickets_attente::Rappel& rappel);
    /// Takes the place of this one, priced already. Never fails.
    void remplacer(TicketEnCours&& par);

private:
    void adopter(std::unique_ptr<PrixTicket> prix, Panier panier);

    DatabaseWorker& db_;
    std::unique_ptr<PrixTicket> prix_;  // made when the first one is asked
    Panier panier_;
    std::vector<LigneCalculee> lignes_;
};

#pragma once
// What the company sends to its parties: a document, or the reminder of what a client has not paid. One message, ready to be
// reviewed, leaves by e-mail through the station's own mail server, or by a WhatsApp link that opens the conversation.
//
//     Message message = message_relance(db, client);
//     envoyer_courriel(lire_reglages(), {}, message.courriel, message.sujet, message.corps);
//
// Refusals are EnvoiError. Nothing is written to the base; the log keeps a line of each sending.

#include "modules/perimetre_ventes.h"
#include "utils/smtp.h"

#include "db/database_worker.h"

namespace envoi_service {

class EnvoiError : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

// The settings of this station, in `config/user.ini` -------------------------------------------------------------------

struct Securite {
    const char *code, *libelle;
    int port;
    smtp::Securite protocole;
};
extern const std::vector<Securite> SECURITES;

struct Reglages {
    std::string hote = {};
    int port = 587;
    std::string securite = "STARTTLS";  // a code of SECURITES
    std::string utilisateur = {}, expediteur = {}, nom = {};
    std::string indicatif = {};  // for phone numbers typed without one; else that of the company's country

    bool courriel_regle() const { return !hote.empty() && !expediteur.empty(); }
};
/// Never fails: what can't be read is as nobody had set it.
Reglages lire_reglages();
/// The password goes to the station's credential store; the one remembered stays when none is given.
void enregistrer_reglages(const Reglages& reglages, const std::optional<std::string>& mot_de_passe = {});

// Messages, in the print language of the base ----------------------------------------------------------------------------

struct Message {
    std::string sujet, corps;
    std::string courriel = {}, telephone = {};  // proposed
    std::string tiers_nom = {};
    std::string document = {};       // its number; empty for a reminder
    std::vector<Row> factures = {};  // that a reminder is about
};
Message message_document(DatabaseWorker& db, std::string_view numero);

/// Unpaid after their day: `aujourdhui` is the station's when empty.
struct Echues {
    std::string aujourdhui = {};
    PerimetreVentes perimetre = PerimetreVentes::TOUT;
};
Message message_relance(DatabaseWorker& db, std::int64_t client_id, const Echues& echues = {});
/// As in schedules (`services/rapports/indicateurs_echeances.h`), with the same columns: what a client paid in advance, and his
/// credit notes, have paid the oldest already. Invoices the longest due first, and clients who owe most.
std::vector<Row> factures_echues(DatabaseWorker& db, std::int64_t client_id, const Echues& echues = {});
std::vector<Row> clients_a_relancer(DatabaseWorker& db, const Echues& echues = {}, std::int64_t limite = 0);

// For messages of other domains: their parts, and what all have in common.

/// The name of the company; a subject that ends with it loses its dash when there is none.
std::string societe(DatabaseWorker& db);
/// An amount as messages write it, in the company's currency.
std::string montant(DatabaseWorker& db, double montant);
/// These unpaid invoices, the first ten each on its line, and what they come to.
/// Less the credit that pays a part of them.
std::vector<std::string> detailler(DatabaseWorker& db, const std::vector<Row>& factures, double credit = 0);
/// A message to the party whose `tiers_type`, `tiers_id` and `tiers_nom` this row holds.
Message composer(DatabaseWorker& db, const Row& tiers, const std::string& sujet, std::vector<std::string> lignes);

// Sending ----------------------------------------------------------------------------------------------------------------

/// The recipients of a field, between commas or semicolons.
std::vector<std::string> adresses(std::string_view texte);
/// Gives the addresses that the server refused; the others have it. `objet` is what the log calls it, the subject when empty;
/// without a password it is the one remembered.
std::vector<std::string> envoyer_courriel(const Reglages& reglages, const std::optional<std::string>& mot_de_passe,
                                          std::string_view destinataires, std::string_view sujet, const std::string& corps,
                                          const std::vector<smtp::Piece>& pieces = {}, const std::string& objet = {});

/// That of this station's settings, else of the country where the company is; empty where neither is known.
std::string indicatif(DatabaseWorker& db);
/// In international digits; refuses what is no whole number, and one without its country when `indicatif` is empty.
std::string numero_whatsapp(std::string_view numero, std::string_view indicatif);
/// The address that opens the conversation, the message already written.
std::string lien_whatsapp(std::string_view numero, std::string_view texte, std::string_view indicatif);
/// For a channel that the caller opens himself.
void tracer_envoi(const std::string& canal, const std::string& destinataire, const std::string& objet);

}  // namespace envoi_service

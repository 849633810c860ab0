#pragma once
// Short messages between the users of a base, by login. The user at work writes them and reads his own. The table alone
// carries them: a station finds them when it next reads, and `signal_reseau` only makes it read sooner.

#include "db/database_worker.h"

namespace messages {

constexpr std::size_t LONGUEUR_MAX = 2000;

/// Why a message can't be sent, ready to show.
class MessageRefuse : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

/// The active users but oneself, by name: `login` and `nom`.
std::vector<Row> correspondants(DatabaseWorker& db);

/// The recipient needs no account yet: the message waits for him.
void envoyer(DatabaseWorker& db, std::string_view destinataire_login, std::string_view texte);
/// To all correspondents, each with a copy of his own. For administrators only. Gives the number of copies.
std::size_t envoyer_a_tous(DatabaseWorker& db, std::string_view texte);

/// What he has not read yet, oldest first; and how many from each sender.
std::vector<Row> non_lus(DatabaseWorker& db);
std::map<std::string, std::int64_t> compte_non_lus(DatabaseWorker& db);
/// The last messages with another user, oldest first, each with `de_moi`. His own messages to all are not among them.
std::vector<Row> conversation(DatabaseWorker& db, std::string_view autre, std::int64_t limite = 200);
/// Those of one sender, or all of them. Gives the number of messages marked.
std::int64_t marquer_lus(DatabaseWorker& db, std::string_view expediteur = {});

/// His last messages to all, oldest first: `lot_envoi`, `texte`, `date_envoi`, and the number of `destinataires` and of
/// those who have read it, `lus`.
std::vector<Row> envois_collectifs(DatabaseWorker& db, std::int64_t limite = 50);
/// Who received one of them: `login`, and `date_lecture` once he has read it.
std::vector<Row> lecteurs(DatabaseWorker& db, std::string_view lot_envoi);

}  // namespace messages

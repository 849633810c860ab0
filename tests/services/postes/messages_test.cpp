/*
 * Follows messages between three users, from sending through reading to the sender's view of who
 * has read. Each user has a session of their own, and en makes it the current one while a call
 * runs, because the service takes the sender or reader from the current session. The helpers
 * ecrire, fil and refus go through en, so a single test body can speak for several people in turn.
 */
#include "services/postes/messages.h"

#include "services/droits/droits_de_test.h"

using testing::ElementsAre;

namespace {

class Messages : public DroitsDeTest {
protected:
    Messages() {
        // The index creates the session in the map before it logs in. Only chef gets the ADMIN
        // role, needed to write to all.
        for (const char* login : {"awa", "binta", "chef"})
            sessions[login].login(db, utilisateur(login, roles(login)), Canal::POSTE);
    }
    static std::vector<std::string> roles(std::string_view login) {
        return login == "chef" ? std::vector<std::string>{"ADMIN"} : std::vector<std::string>();
    }
    /// Runs something as this user.
    template <typename Fonction>
    auto en(const char* login, Fonction&& fonction) {
        // The session stays current until the function has returned, then portee gives way to the
        // previous one.
        const SousSession portee(sessions[login]);
        return fonction();
    }
    void ecrire(const char* de, const char* a, const std::string& texte) {
        en(de, [&] { messages::envoyer(db, a, texte); });
    }
    std::vector<std::string> fil(const char* login, const char* autre, std::int64_t limite = 200) {
        std::vector<std::string> textes;
        // Marks each text from the reader's side: "> " for what they sent, "< " for what they
        // received.
        for (const auto& m : en(login, [&] { return messages::conversation(db, autre, limite); }))
            textes.push_back((m.vrai("de_moi") ? "> " : "< ") + m.texte("texte"));
        return textes;
    }
    // Returns the refusal's text, or an empty string if the message went out. The name "tous"
    // takes the collective path.
    std::string refus(const char* login, const std::string& a, const std::string& texte) {
        try {
            en(login, [&] { a == "tous" ? void(messages::envoyer_a_tous(db, texte)) : messages::envoyer(db, a, texte); });
            return "";
        } catch (const ErreurMetier& e) {
            return e.what();
        }
    }

    std::map<std::string, RbacSession> sessions;
};
SUR_CHAQUE_MOTEUR(Messages);

}  // namespace

TEST_P(Messages, chacun_lit_les_siens_et_l_expediteur_sait_qui_a_lu) {
    ecrire("awa", "binta", "Un");
    ecrire("binta", "awa", "Deux");
    ecrire("awa", "binta", "Trois");
    // The recipients are admin, awa and binta; the sender is left out.
    EXPECT_EQ(en("chef", [&] { return messages::envoyer_a_tous(db, "Réunion"); }), 3);  // admin too

    EXPECT_THAT(fil("awa", "binta"), ElementsAre("> Un", "< Deux", "> Trois"));
    // The limit keeps the latest messages, still shown oldest first.
    EXPECT_THAT(fil("awa", "binta", 2), ElementsAre("< Deux", "> Trois"));
    EXPECT_THAT(fil("awa", "chef"), ElementsAre("< Réunion"));
    // A collective message does not show in the sender's own conversation.
    EXPECT_THAT(fil("chef", "awa"), testing::IsEmpty());

    en("binta", [&] {
        EXPECT_EQ(messages::compte_non_lus(db), (std::map<std::string, std::int64_t>{{"awa", 2}, {"chef", 1}}));
        EXPECT_EQ(messages::marquer_lus(db, "chef"), 1);
        // The two left are "Un" and "Trois" from awa. The count covers newly read messages, hence
        // zero on the next call.
        EXPECT_EQ(messages::marquer_lus(db), 2);
        EXPECT_EQ(messages::marquer_lus(db), 0);
        EXPECT_THAT(messages::non_lus(db), testing::IsEmpty());
    });
    const auto envois = en("chef", [&] { return messages::envois_collectifs(db); });
    ASSERT_EQ(envois.size(), 1);
    EXPECT_EQ(envois.front().texte("texte"), "Réunion");
    EXPECT_EQ(envois.front().entier("destinataires"), 3);
    EXPECT_EQ(envois.front().entier("lus"), 1);
    const auto lecteurs = messages::lecteurs(db, envois.front().texte("lot_envoi"));
    ASSERT_EQ(lecteurs.size(), 3);
    // Binta is the one reader so far, so the last row has to be hers.
    EXPECT_FALSE(lecteurs.back().est_null("date_lecture"));

    EXPECT_EQ(refus("awa", "binta", " \n"), "Le message est vide.");
    // 2001 characters as typed, but the blank is trimmed before counting, which leaves exactly the
    // limit of 2000.
    EXPECT_EQ(refus("awa", "binta", " " + std::string(2000, 'x')), "");
    EXPECT_EQ(refus("awa", "binta", std::string(2001, 'x')), "Le message dépasse 2000 caractères (2001).");
    EXPECT_EQ(refus("awa", " ", "Bonjour"), "Choisissez un destinataire.");
    EXPECT_EQ(refus("awa", "tous", "Bonjour"), "Seul un administrateur peut envoyer un message à tous.");
    // An unknown login makes the map create an empty session, which names no sender.
    EXPECT_EQ(refus("personne", "awa", "Bonjour"), "Expéditeur inconnu.");
    db.update("utilisateurs", {{"est_actif", 0}}, "login <> 'chef'");
    EXPECT_EQ(refus("chef", "tous", "Bonjour"), "Il n'y a aucun autre utilisateur à qui écrire.");
}

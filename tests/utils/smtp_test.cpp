/*
 * Sends mail through envoyer to a local test server and compares what that server recorded, or the
 * failure thrown, with what is expected. One fixture message feeds both tests, and refus turns a
 * failure into text so that its kind and wording are checked together. The first test covers
 * content and refused recipients, the second the certificate and encryption checks.
 */
#include "utils/smtp.h"

#include "aide/courriel_de_test.h"

using namespace smtp;

namespace {

// The values are awkward on purpose: quotes and accents in the name, a subject too long for one
// header line, and a body line holding a lone dot, which in SMTP would end the message.
Courriel courriel() {
    return {.expediteur = "awa@exemple.ga",
            .nom = "Chez Awa, dépôt \"1\"",
            .destinataires = {"binta@exemple.ga", "refus@exemple.ga", "issa@exemple.ga"},
            .sujet = "Facture n° 12 — " + std::string(60, 'e') + "é",
            .corps = "Bonjour,\n.\nà bientôt",
            .pieces = {{"FAV-1.PDF", std::string("%PDF\0\xFF", 6)}}};
}

// Gives "genre message" for an Echec and "" on success; any other exception escapes and fails the
// test.
std::string refus(const Serveur& serveur, const Courriel& message) {
    try {
        envoyer(serveur, message);
    } catch (const Echec& e) {
        return std::to_string(e.genre) + " " + e.what();
    }
    return "";
}

}  // namespace

TEST(Smtp, le_message_arrive_entier_et_l_adresse_refusee_est_nommee) {
    CourrielDeTest serveur("starttls");
    const Serveur acces{.hote = "localhost", .port = serveur.port, .mot_de_passe = "bon", .autorite = serveur.autorite()};
    EXPECT_THAT(envoyer(acces, courriel()), testing::ElementsAre("refus@exemple.ga"));
    const auto recu = serveur.recu();
    EXPECT_EQ(recu["a"], (std::vector<std::string>{"binta@exemple.ga", "issa@exemple.ga"}));
    EXPECT_EQ(recu["identite"], "awa@exemple.ga");
    EXPECT_EQ(recu["Subject"], courriel().sujet);
    EXPECT_EQ(recu["corps"], "Bonjour,\r\n.\r\nà bientôt");
    EXPECT_THAT(recu["From"].get<std::string>(), testing::HasSubstr("dépôt"));
    EXPECT_EQ(recu["pieces"][0][0], "FAV-1.PDF");
    EXPECT_EQ(recu["pieces"][0][1], "application/pdf");
    // The server reports byte 0xFF as the character ÿ, two bytes in UTF-8, so the 6 bytes sent
    // compare as 7.
    EXPECT_EQ(recu["pieces"][0][2], std::string("%PDF\0ÿ", 7));

    Serveur faux = acces;
    faux.mot_de_passe = "faux";
    EXPECT_THAT(refus(faux, courriel()), testing::StartsWith("0 "));
    Courriel personne = courriel();
    personne.destinataires = {"refus@exemple.ga"};
    // With no recipient left, the refusal is thrown instead of returned in the list.
    EXPECT_EQ(refus(acces, personne), "1 550 adresse inconnue");
}

TEST(Smtp, rien_ne_part_vers_un_serveur_que_personne_ne_garantit) {
    for (const auto& [mode, securite] : {std::pair("starttls", Securite::STARTTLS), {"tls", Securite::TLS}}) {
        CourrielDeTest serveur(mode);
        Serveur acces{.hote = "localhost", .port = serveur.port, .securite = securite, .mot_de_passe = "bon"};
        EXPECT_EQ(refus(acces, courriel()), "2 le certificat du serveur n'est pas valable") << mode;
        acces.autorite = serveur.autorite();
        acces.hote = "127.0.0.1";  // another name than the certificate's
        EXPECT_EQ(refus(acces, courriel()), "2 le certificat du serveur n'est pas valable") << mode;
        acces.hote = "localhost";
        // Succeeding here shows that the authority and host name alone caused the two refusals
        // above.
        EXPECT_EQ(refus(acces, courriel()), "") << mode;
    }
    CourrielDeTest nu("aucune");  // offers no STARTTLS, or somebody on the way took it out
    EXPECT_EQ(refus({.hote = "localhost", .port = nu.port}, courriel()), "2 le serveur n'offre pas de connexion sécurisée");
}

// What a station says to a server of another machine. "0.0.0.0" is this one, and no name of it.

#include "aide/base_de_test.h"
#include "aide/relais_de_test.h"

#include <gmock/gmock.h>

using testing::HasSubstr, testing::Not;

TEST(ConnexionMysql, personne_ne_lit_en_chemin) {
    const Row serveur = BaseDeTest::serveur(Moteur::MYSQL);
    if (serveur.empty()) GTEST_SKIP() << "no MariaDB server";
    RelaisDeTest relais(serveur);
    for (const auto& [hote, chiffree] : {std::pair{"0.0.0.0", true}, {"127.0.0.1", false}}) {
        DatabaseWorker db(Moteur::MYSQL, Row(relais.params).mettre("host", hote).mettre("database", "mysql"));
        relais.guetter("salaire de Rose");
        EXPECT_EQ(db.fetch_scalar("SELECT ?", {"salaire de Rose"}).texte(), "salaire de Rose");
        EXPECT_EQ(relais.entendu, !chiffree) << hote;
        EXPECT_EQ(db.est_chiffree(), chiffree) << hote;
    }
}

namespace {

/// Says that it is a server without a certificate, wants the password itself or refuses it, and keeps what it is told.
class FauxServeur {
public:
    explicit FauxServeur(bool refuse) : refuse_(refuse), ecoute_(socket(AF_INET, SOCK_STREAM, 0)) {
        sockaddr_in ici{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        socklen_t taille = sizeof ici;
        if (bind(ecoute_, reinterpret_cast<sockaddr*>(&ici), taille) || listen(ecoute_, 8)) throw std::runtime_error("serveur");
        getsockname(ecoute_, reinterpret_cast<sockaddr*>(&ici), &taille);
        port = ntohs(ici.sin_port);
        fil_ = std::thread([this] {
            for (int client; (client = accept(ecoute_, nullptr, nullptr)) >= 0; close(client)) parler(client);
        });
    }
    ~FauxServeur() {
        shutdown(ecoute_, SHUT_RDWR);
        fil_.join();
        close(ecoute_);
    }
    int port = 0;
    std::string entendu;  // once it is gone

private:
    void parler(int client) {
        const std::string methode("mysql_clear_password\0", 21);
        const auto dire = [&](char rang, const std::string& message) {
            const std::string paquet = std::string{static_cast<char>(message.size()), 0, 0, rang} + message;
            return send(client, paquet.data(), paquet.size(), MSG_NOSIGNAL) > 0;
        };
        const auto ecouter = [&] {
            std::string octets(4096, 0);
            const ssize_t n = recv(client, octets.data(), octets.size(), 0);
            if (n > 0) entendu.append(octets, 0, static_cast<std::size_t>(n));
            return n > 0;
        };
        // Version, session, half of the challenge, what it knows to do (no encryption), the other half, how it wants the
        // password.
        const std::string salut = "\x0a" + std::string("10.11.0-MariaDB\0\1\0\0\0abcdefgh\0\x09\xa2\x21\2\0\x09\0\x15", 39) +
                                  std::string(10, 0) + std::string("ijklmnopqrst\0", 13) + methode;
        if (dire(0, salut) && ecouter() && dire(2, refuse_ ? "\xff\x15\x04#28000Access denied" : "\xfe" + methode)) ecouter();
    }
    const bool refuse_;
    const int ecoute_;
    std::thread fil_;
};

/// What a station is told that joins it.
ErreurBase joindre(const FauxServeur& serveur) {
    try {
        DatabaseWorker(Moteur::MYSQL,
                       {{"host", "0.0.0.0"}, {"port", serveur.port}, {"user", "awa"}, {"password", "sesame"}, {"database", "v"}});
    } catch (const ErreurBase& e) {
        return e;
    }
    return {ErreurBase::AUTRE, "joined"};
}

}  // namespace

TEST(ConnexionMysql, un_faux_serveur_n_obtient_pas_le_mot_de_passe) {
    std::string entendu;
    {
        FauxServeur serveur(false);
        EXPECT_THAT(joindre(serveur).what(), HasSubstr("il n'a pas été envoyé"));
        entendu = std::move(serveur.entendu);
    }
    EXPECT_THAT(entendu, AllOf(HasSubstr("awa"), Not(HasSubstr("sesame"))));
}

TEST(ConnexionMysql, qui_refuse_en_clair_le_dit) {
    const FauxServeur serveur(true);
    EXPECT_THAT(joindre(serveur).codes, testing::ElementsAre(1045, 2026));
}

/*
 * Opens the gateway on a real local port and talks to it through a Python process that plays the
 * phone: one text command, one text answer. The phone is told the port and the certificate's
 * fingerprint. A test pairs first where it needs a known device, then looks at what one badly
 * behaved phone does to the others. The last two tests need no gateway; they check the certificate
 * files on disk and the bytes of the network announcement.
 */
#include "passerelle/passerelle.h"

#include "aide/processus_de_test.h"
#include "base/fichiers.h"
#include "config/chemins.h"
#include "passerelle/certificat.h"
#include "passerelle/telephone_de_test.h"

using testing::HasSubstr;
using testing::StartsWith;

namespace {

/// The gateway on the network of this machine, and a phone of another make.
class EnReseau : public TelephoneDeTest {
protected:
    // Port 0 lets the system choose a free one, so the real port has to be read back from
    // adresse(). The certificate's directory is the same at each call, which is why a gateway
    // opened again shows the same fingerprint.
    std::unique_ptr<Passerelle> ouvrir_passerelle() {
        return std::make_unique<Passerelle>(
            db.moteur(), db.conn_params(),
            Passerelle::Options{.hote = "127.0.0.1", .port = 0, .dossier = base.dossier() / "certificat"});
    }
    static ProcessusDeTest telephone(const Passerelle& p) {
        const std::string adresse = p.adresse();
        return ProcessusDeTest({"/usr/bin/python3", resource_path("tests/passerelle/telephone.py").string(), "127.0.0.1",
                                adresse.substr(adresse.rfind(':') + 1), p.empreinte()});
    }
};
SUR_SQLITE(EnReseau);

}  // namespace

TEST_P(EnReseau, un_telephone_s_appaire_et_reconnait_la_passerelle) {
    auto passerelle = ouvrir_passerelle();
    const std::string empreinte = passerelle->empreinte();
    const Json qr = Json::parse(passerelle->contenu_qr(appareils::preparer(db)));
    EXPECT_EQ(qr["adresse"], passerelle->adresse());
    {
        ProcessusDeTest tel = telephone(*passerelle);
        EXPECT_THAT(tel.demander("GET /api/v1/sante"), HasSubstr("Chez Awa"));
        EXPECT_THAT(tel.demander("POST /api/v1/appairage {\"code\": \"" + qr["code"].get<std::string>() + "\"}"),
                    StartsWith("201"));
        EXPECT_THAT(tel.demander("GET /api/v1/capacites"), StartsWith("401"));
        EXPECT_THAT(tel.demander("POST /api/v1/session {mal écrit"), HasSubstr("JSON_INVALIDE"));
        EXPECT_EQ(tel.demander("OPTIONS /api/v1/ventes"), "204 ");
        EXPECT_THAT(tel.demander("PATCH /api/v1/ventes"), StartsWith("501"));
    }
    // Gives the message of a gateway that cannot open, or an empty string when it opens, so that
    // an unexpected success fails the match on the text.
    const auto refus = [&](int port, const char* dossier) -> std::string {
        try {
            Passerelle(db.moteur(), db.conn_params(),
                       {.hote = "127.0.0.1", .port = static_cast<std::uint16_t>(port), .dossier = base.dossier() / dossier});
        } catch (const ErreurMetier& e) {
            return e.what();
        }
        return {};
    };
    // 18 skips the scheme (8 characters), the host (9) and a colon (1); the rest is the port. The
    // first gateway must still be open here, since it is what holds that port.
    const std::string port = passerelle->adresse().substr(18), pris = refus(std::stoi(port), "certificat");
    EXPECT_THAT(pris, StartsWith("Le port " + port + " n'est pas disponible : un autre programme"));
    passerelle.reset();
    EXPECT_EQ(ouvrir_passerelle()->empreinte(), empreinte) << "phones would have to be paired again";

    // A certificate that was bought, with the key of another.
    const auto a = certificat::assurer(base.dossier() / "a", {}), b = certificat::assurer(base.dossier() / "b", {});
    // Certificate a now lies beside the key of b. Port 0 is asked for below, so that a port
    // already taken cannot be the cause of the refusal.
    std::filesystem::copy_file(b.cle, a.cle, std::filesystem::copy_options::overwrite_existing);
    EXPECT_THAT(refus(0, "a"), HasSubstr("certificat"));
}

TEST_P(EnReseau, qui_parle_mal_ou_ne_dit_rien_ne_gene_personne) {
    const auto passerelle = ouvrir_passerelle();
    ProcessusDeTest tel = telephone(*passerelle);
    // 16777217 is 16 MiB plus one byte. Only headers are sent, so the answer rests on the
    // announced length alone. In a raw string \r\n stays as letters, which keeps the command on
    // one line.
    EXPECT_THAT(tel.demander(R"(BRUT POST /api/v1/ventes HTTP/1.1\r\nContent-Length: 16777217\r\n\r\n)"), HasSubstr("413"));
    EXPECT_THAT(tel.demander(R"(BRUT POST /api/v1/ventes HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n)"), HasSubstr("411"));
    EXPECT_EQ(tel.demander(R"(BRUT POST /api/v1/ventes HTTP/1.1\r\nContent-Length: -5\r\n\r\n)"), "(fermée)");
    EXPECT_EQ(tel.demander(R"(BRUT \x16\x03\x01 rien de connu\r\n\r\n)"), "(fermée)");
    EXPECT_EQ(tel.demander("MUETTES 100"), "200 {}");
    EXPECT_THAT(tel.demander("GET /api/v1/sante"), StartsWith("200"));
    ProcessusDeTest nouveau = telephone(*passerelle);
    EXPECT_THAT(nouveau.demander("GET /api/v1/sante"), StartsWith("200")) << "it takes the place of one that says nothing";
}

TEST_P(EnReseau, qui_n_a_pas_de_telephone_appaire_envoie_peu_et_cede_sa_place) {
    const auto passerelle = ouvrir_passerelle();
    ProcessusDeTest tel = telephone(*passerelle), intrus = telephone(*passerelle);
    const auto appairer = [&](ProcessusDeTest& p) {
        return p.demander("POST /api/v1/appairage {\"code\": \"" + appareils::preparer(db).code + "\"}");
    };
    EXPECT_THAT(appairer(tel), StartsWith("201"));

    // n arrays inside the request's object make n + 1 levels. PROFONDEUR_MAX - 1 arrays are
    // therefore just within the limit and reach the login check, while PROFONDEUR_MAX arrays are
    // one level too deep.
    const auto profond = [](std::size_t n) {
        return "POST /api/v1/session {\"login\": " + std::string(n, '[') + std::string(n, ']') + "}";
    };
    EXPECT_THAT(tel.demander(profond(60'000)), HasSubstr("JSON_INVALIDE"));
    EXPECT_THAT(tel.demander(profond(json::PROFONDEUR_MAX)), HasSubstr("JSON_INVALIDE"));
    EXPECT_THAT(tel.demander(profond(json::PROFONDEUR_MAX - 1)), HasSubstr("IDENTIFIANTS"));
    // 9000 bytes are announced and none is sent; a gateway that read the body first would wait
    // here.
    EXPECT_THAT(intrus.demander(R"(BRUT POST /api/v1/appairage HTTP/1.1\r\nContent-Length: 9000\r\n\r\n)"), HasSubstr("401"))
        << "not a byte of it is waited for";

    EXPECT_EQ(intrus.demander("CURIEUSES 150"), "200 {}");
    EXPECT_THAT(tel.demander("POST /api/v1/session {}"), HasSubstr("IDENTIFIANTS"));
    ProcessusDeTest nouveau = telephone(*passerelle);
    EXPECT_THAT(appairer(nouveau), StartsWith("201"));
}

TEST_P(EnReseau, un_telephone_qui_ne_finit_rien_ne_gene_que_lui_et_un_revoque_l_apprend) {
    const auto passerelle = ouvrir_passerelle();
    ProcessusDeTest tel = telephone(*passerelle), lent = telephone(*passerelle);
    for (ProcessusDeTest* p : {&tel, &lent})
        EXPECT_THAT(p->demander("POST /api/v1/appairage {\"code\": \"" + appareils::preparer(db).code + "\"}"),
                    StartsWith("201"));
    EXPECT_EQ(lent.demander("LENTES 100"), "200 {}");
    EXPECT_THAT(tel.demander("GET /api/v1/capacites"), HasSubstr("SESSION_INCONNUE"));
    EXPECT_THAT(telephone(*passerelle).demander("GET /api/v1/sante"), StartsWith("200"));

    for (const Row& appareil : appareils::tous(db)) appareils::revoquer(db, appareil.entier("id"));
    // Five million characters stay under the 16 MiB limit, so the refusal has to name the
    // revocation and not the size.
    EXPECT_THAT(tel.demander("POST /api/v1/op/articles.photo {\"args\": \"" + std::string(5'000'000, 'A') + "\"}"),
                HasSubstr("APPAREIL_REVOQUE"));
}

TEST(Certificat, ce_que_quelqu_un_a_pose_reste) {
    const DossierDeTest dossier;
    const auto fichiers = certificat::assurer(dossier.chemin(), {"192.168.1.20", "pas une adresse"});
    EXPECT_EQ(std::filesystem::status(fichiers.cle).permissions() & std::filesystem::perms::all, std::filesystem::perms(0600));
    const std::string empreinte = certificat::empreinte(fichiers.certificat);
    // 32 bytes as pairs of digits with a separator between them: 64 + 31 = 95.
    EXPECT_EQ(empreinte.size(), 95u);
    // A certificate without its key cannot serve, so the next call has to make a new pair.
    std::filesystem::remove(fichiers.cle);
    certificat::assurer(dossier.chemin());
    EXPECT_NE(certificat::empreinte(fichiers.certificat), empreinte);
    std::size_t fichiers_gardes = 0;
    for ([[maybe_unused]] const auto& f : std::filesystem::directory_iterator(dossier.chemin())) ++fichiers_gardes;
    EXPECT_EQ(fichiers_gardes, 3u) << "the old certificate is kept beside the new pair";
}

TEST(Annonce, repond_a_qui_la_cherche) {
    const std::string longue(30, 'e');
    // Dots would split the name into several labels, so they become spaces: "S.A. " turns into "S
    // A" and two spaces. The sixty 'e' push the label past the 63 bytes that DNS allows, and it
    // has to be cut.
    const Annonce annonce("S.A. Épices " + longue + longue, "192.168.1.20", 47443, {{"api", "1"}});
    EXPECT_THAT(annonce.instance(), StartsWith("Vernalis — S A  Épices"));
    EXPECT_LE(decouper(annonce.instance(), ".").front().size(), 63u);

    const auto question = [](const std::string& nom, char type, const char* classe = "\x00\x01") {
        // A 12-byte DNS header with number 0x1234 and one question. The length is given by hand
        // because a zero byte would end a C string.
        std::string q("\x12\x34\0\0\0\1\0\0\0\0\0\0", 12);
        // Each label follows its own length, and a zero byte closes the name. The second zero is
        // the high byte of the type.
        for (const std::string& e : decouper(nom, ".")) q += static_cast<char>(e.size()) + e;
        return q + '\0' + '\0' + type + std::string(classe, 2);
    };
    const std::string ptr = question("_VERNALIS._tcp.local", 12);
    EXPECT_TRUE(annonce.concerne(ptr).repondre);
    EXPECT_FALSE(annonce.concerne(ptr).directe);
    // The top bit of the class asks for an answer sent straight to whoever asks.
    EXPECT_TRUE(annonce.concerne(question("_vernalis._tcp.local", 12, "\x80\x01")).directe);
    EXPECT_FALSE(annonce.concerne(question("_ipp._tcp.local", 12)).repondre);
    EXPECT_FALSE(annonce.concerne(question("_vernalis._tcp.local", 28)).repondre);
    // Cut after 20 bytes: the header, a label length of 9 and only 7 characters of that label.
    EXPECT_FALSE(annonce.concerne(ptr.substr(0, 20)).repondre);
    // 0xC00C points to offset 12, the very place where it stands; following it blindly would never
    // end.
    EXPECT_FALSE(annonce.concerne(std::string("\0\0\0\0\0\1\0\0\0\0\0\0\xc0\x0c\0\1\0\1", 18)).repondre)
        << "a name that points at itself";
    EXPECT_THAT(annonce.reponse(120, ptr), StartsWith("\x12\x34")) << "a simple resolver drops what has another number";
    EXPECT_THAT(annonce.reponse(120, ptr), HasSubstr(ptr.substr(12)));
}

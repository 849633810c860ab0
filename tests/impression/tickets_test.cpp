// What reaches the ticket printer of a station, byte for byte, and what its settings keep.

#include "aide/dossier.h"
#include "aide/pages_pdf.h"
#include "base/textes.h"
#include "impression/imprimante_tickets.h"
#include "impression/rouleau_pdf.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <unistd.h>
#include <thread>

using namespace imprimante_tickets;
using charte_impression::F;
using charte_impression::FN;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using enum LigneRouleau::Genre;

namespace {

/// What stands on the paper: the commands taken out.
std::vector<std::string> sur_papier(const Rouleau& rouleau, int colonnes) {
    std::string papier;
    const std::string octets = escpos::rendre(rouleau, {.colonnes = colonnes});
    for (std::size_t i = 0; i < octets.size(); ++i) {
        if (octets[i] == '\x1B')
            i += octets[i + 1] == '@' ? 1 : 2;
        else if (octets[i] == '\x1D')
            i += octets[i + 1] == 'V' ? 3 : 2;
        else
            papier += octets[i];
    }
    auto lignes = decouper(papier, "\n");
    lignes.pop_back();
    return lignes;
}

/// A printer on the loopback, which takes one job.
class ImprimanteReseau {
public:
    ImprimanteReseau() {
        sockaddr_in ici{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        socklen_t taille = sizeof ici;
        if (bind(prise_, reinterpret_cast<sockaddr*>(&ici), taille) || listen(prise_, 1)) throw std::runtime_error("bind");
        getsockname(prise_, reinterpret_cast<sockaddr*>(&ici), &taille);
        port = ntohs(ici.sin_port);
    }
    ~ImprimanteReseau() { close(prise_); }
    std::string recu() {
        const int client = accept(prise_, nullptr, nullptr);
        std::string octets;
        char tampon[4096];
        for (ssize_t n; (n = read(client, tampon, sizeof tampon)) > 0;) octets.append(tampon, static_cast<std::size_t>(n));
        close(client);
        return octets;
    }
    int port = 0;

private:
    int prise_ = socket(AF_INET, SOCK_STREAM, 0);
};

std::string refus(const Reglages& reglages) {
    try {
        envoyer("x", reglages, "Ticket");
        return {};
    } catch (const Echec& e) {
        return e.what();
    }
}

}  // namespace

TEST(ImprimanteTickets, les_textes_entrent_dans_la_page_de_codes) {
    const struct {
        const char *page, *texte, *octets;
    } cas[] = {{"CP850", "Été à Œ — €", "\x90t\x82 \x85 OE - ?"},
               {"CP858", "5 €", "5 \xD5"},
               {"CP1252", "é €", "\xE9 \x80"},
               {"CP437", "Õ", "O"},
               {"CP850", "ő ł", "o ?"},
               {"CP850", "e\u0301", "\x82"},
               {"AUTRE", "é", "\x82"},
               {"CP850", "12\u202F500…", "12 500..."}};
    for (const auto& c : cas) EXPECT_EQ(escpos::encoder(c.texte, c.page), c.octets) << c.texte;
}

TEST(ImprimanteTickets, les_montants_restent_dans_leur_colonne) {
    const std::string long_mot(70, 'a');
    EXPECT_THAT(
        sur_papier({{PAIRE, "Total HT", "12 500"},
                    {PAIRE, "  Un libelle qui ne tient pas sur la ligne", "1 250 000"},
                    {PAIRE, "Client :", "Etablissements du Littoral"},
                    {TRAIT},
                    {GAUCHE, long_mot + " bb"},
                    {ESPACE, "", "", F, 23},
                    {CENTRE, "Z DE CAISSE", "", FN, 13}},
                   32),
        ElementsAre("Total HT                  12 500", "  Un libelle qui ne", "  tient pas sur la",
                    "  ligne                1 250 000", "Client :", "      Etablissements du Littoral", std::string(32, '-'),
                    std::string(32, 'a'), std::string(32, 'a'), "aaaaaa bb", "", "", "Z DE CAISSE"));
    const std::string octets = escpos::rendre({{CENTRE, "Z DE CAISSE", "", FN, 13}}, {.colonnes = 32, .couper = false});
    EXPECT_THAT(octets, testing::StartsWith(std::string("\x1B@\x1Bt\x02\x1B"
                                                        "a\x01\x1B"
                                                        "E\x01\x1D!\x11Z DE",
                                                        18)));
    EXPECT_THAT(octets, testing::EndsWith("\n\n\n\n"));
}

TEST(ImprimanteTickets, le_pdf_dit_la_meme_chose_sur_une_page_a_sa_taille) {
    const DossierDeTest dossier;
    rouleau_pdf::ecrire(dossier / "t.pdf",
                        {{CENTRE, "Comptoir", "", FN, 11},
                         {PAIRE, "Un libellé bien trop long pour tenir à côté de son montant sur la ligne", "1 250 000"}},
                        "Ticket");
    const auto pages = pages_pdf(dossier / "t.pdf");
    ASSERT_EQ(pages.size(), 1u);
    EXPECT_THAT(pages[0], testing::ContainsRegex("sur la ligne +1 250 000"));
}

TEST(ImprimanteTickets, reglages) {
    const DossierDeTest dossier;
    EXPECT_FALSE(lire().direct);
    EXPECT_EQ(lire().port, 9100);
    dossier.poser("config/user.ini",
                  "[ticket]\nmode = direct\ncolonnes = 40\nport = abc\npage_codes = cp437\ncouper = oui\n[autre]\na = 1\n");
    Reglages r = lire();
    EXPECT_TRUE(r.direct && r.tiroir && !r.papier.couper);
    EXPECT_EQ(r.papier.colonnes, 48);
    EXPECT_EQ(r.papier.page_codes, "CP437");
    EXPECT_EQ(r.port, 9100);
    r.imprimante = "Caisse 50%";
    enregistrer(r);
    EXPECT_EQ(lire().imprimante, "Caisse 50%");
    const std::string avant = dossier.lire("config/user.ini");
    EXPECT_THAT(avant, HasSubstr("[autre]"));
    r.liaison = RESEAU;
    EXPECT_THROW(enregistrer(r), Echec);
    EXPECT_EQ(dossier.lire("config/user.ini"), avant);
}

TEST(ImprimanteTickets, envoie_tout_ou_dit_pourquoi) {
    const DossierDeTest dossier;
    ImprimanteReseau imprimante;
    Reglages r{.direct = true, .liaison = RESEAU, .hote = "127.0.0.1", .port = imprimante.port};
    std::string recu;
    {
        const std::jthread autre([&] { recu = imprimante.recu(); });
        const Rouleau long_ticket(20'000, {PAIRE, "Riz", "500"});
        imprimer(long_ticket, r, "Ticket");
    }
    EXPECT_EQ(recu.size(), escpos::rendre(Rouleau(20'000, {PAIRE, "Riz", "500"}), r.papier).size());

    r.port = 1;
    EXPECT_THAT(refus(r), HasSubstr("« 127.0.0.1:1 » ne répond pas"));
    r.port = 0;
    EXPECT_EQ(refus(r), "Le port va de 1 à 65535.");
    r.liaison = PERIPHERIQUE;
    r.peripherique = (dossier / "lp0").string();
    EXPECT_THAT(refus(r), HasSubstr("ne répond pas"));
    EXPECT_FALSE(std::filesystem::exists(dossier / "lp0"));
    dossier.poser("lp0", "");
    ouvrir_tiroir(r);
    EXPECT_EQ(dossier.lire("lp0"), std::string("\x1B@\x1Bp\x00\x19\xFA", 7));
    EXPECT_THAT(refus({}), HasSubstr("n'est pas activée sur ce poste"));
}

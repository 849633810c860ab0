// What reaches the ticket printer of a station, byte for byte, and what its settings keep.

#include "aide/dossier.h"
#include "aide/pages_pdf.h"
#include "base/textes.h"
#include "impression/imprimante_tickets.h"
#include "impression/rouleau_pdf.h"
#include "impression/rouleaux_caisse.h"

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
        // ESC @ is two bytes long, and the other ESC commands met here are three. The loop adds
        // the last step itself, hence 1 and 2.
        if (octets[i] == '\x1B')
            i += octets[i + 1] == '@' ? 1 : 2;
        else if (octets[i] == '\x1D')
            i += octets[i + 1] == 'V' ? 3 : 2;
        else
            papier += octets[i];
    }
    auto lignes = decouper(papier, "\n");
    // The text ends with a line feed, after which decouper yields one empty piece that is no
    // printed line.
    lignes.pop_back();
    return lignes;
}

/// A printer on the loopback, which takes one job.
class ImprimanteReseau {
public:
    // Port 0 lets the system pick a free port, and getsockname then tells which one. The socket
    // already listens when the constructor returns, so a client may connect before recu accepts
    // it.
    ImprimanteReseau() {
        sockaddr_in ici{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        socklen_t taille = sizeof ici;
        if (bind(prise_, reinterpret_cast<sockaddr*>(&ici), taille) || listen(prise_, 1)) throw std::runtime_error("bind");
        getsockname(prise_, reinterpret_cast<sockaddr*>(&ici), &taille);
        port = ntohs(ici.sin_port);
    }
    ~ImprimanteReseau() { close(prise_); }
    // Blocks until a client connects, then reads until that client closes its end. It has to run
    // beside the sender, not before it.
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
    // Default initialisers run before the constructor body, so the socket is open when bind needs
    // it.
    int prise_ = socket(AF_INET, SOCK_STREAM, 0);
};

// Returns the message of the failure, or an empty string when the byte was sent.
std::string refus(const Reglages& reglages) {
    try {
        envoyer("x", reglages, "Ticket");
        return {};
    } catch (const Echec& e) {
        return e.what();
    }
}

}  // namespace

// A character missing from the page falls back to a near one: Œ becomes OE, Õ becomes O, and what
// has no equivalent becomes a question mark. The euro is thus lost in CP850 but is \xD5 in CP858.
// An unknown page gives the same byte for é as CP850, and a letter followed by its combining
// accent counts as one.
TEST(ImprimanteTickets, les_textes_entrent_dans_la_page_de_codes) {
    const struct {
        const char *page, *texte, *octets;
    } cas[] = {{"CP850", "Été à Œ — €", "\x90t\x82 \x85 OE - ?"},
               {"CP858", "5 €", "5 \xD5"},
               {"CP1252", "é €", "\xE9 \x80"},
               {"CP437", "Õ", "O"},
               {"CP850", "ő ł, Ƙarɓa ŋɔ", "o ?, Karba no"},
               {"CP850", "e\u0301", "\x82"},
               {"AUTRE", "é", "\x82"},
               {"CP850", "12\u202F500…", "12 500..."},
               {"CP850", "Awa\x1Bp\x01\nSow\x7F", "Awap Sow"}};  // a name opens no drawer
    for (const auto& c : cas) EXPECT_EQ(escpos::encoder(c.texte, c.page), c.octets) << c.texte;
}

// Traced on 32 columns. "Client :" takes 8 and its value 26, too much for one line, so the value
// goes alone to the next, pushed right by 6 spaces. The word of 70 letters is cut into 32, 32 and
// 6. In the indented line, "1 250" would still fit after the colon, but the figure moves down
// whole and keeps the indent.
TEST(ImprimanteTickets, les_montants_restent_dans_leur_colonne) {
    const std::string long_mot(70, 'a');
    EXPECT_THAT(sur_papier({{PAIRE, "Total HT", "12 500"},
                            {PAIRE, "  Un libelle qui ne tient pas sur la ligne", "1 250 000"},
                            {PAIRE, "Client :", "Etablissements du Littoral"},
                            {TRAIT},
                            {GAUCHE, long_mot + " bb"},
                            {ESPACE, "", "", F, 23},
                            {GAUCHE, "   awa - Fond de caisse : 1 250 000"},
                            {CENTRE, "Z DE CAISSE", "", FN, 13}},
                           32),
                ElementsAre("Total HT                  12 500", "  Un libelle qui ne", "  tient pas sur la",
                            "  ligne                1 250 000", "Client :", "      Etablissements du Littoral",
                            std::string(32, '-'), std::string(32, 'a'), std::string(32, 'a'), "aaaaaa bb", "", "",
                            "   awa - Fond de caisse :", "   1 250 000", "Z DE CAISSE"));
    // Without a cut, the ticket ends with four line feeds. The start sets up the printer, selects
    // the code page, centres, turns bold on and doubles the letters. The literal is split after
    // \x1B because a following "a" or "E" would be read as part of the hexadecimal number.
    const std::string octets = escpos::rendre({{CENTRE, "Z DE CAISSE", "", FN, 13}}, {.colonnes = 32, .couper = false});
    EXPECT_THAT(octets, testing::StartsWith(std::string("\x1B@\x1Bt\x02\x1B"
                                                        "a\x01\x1B"
                                                        "E\x01\x1D!\x11Z DE",
                                                        18)));
    EXPECT_THAT(octets, testing::EndsWith("\n\n\n\n"));
}

TEST(ImprimanteTickets, seules_les_lignes_que_la_page_ne_sait_pas_ecrire_sont_dessinees) {
    std::vector<std::string> dessins;
    // Stands in for the real drawing: it notes what it was asked to draw and returns as many bytes
    // as an image of that size needs, because the size is also written in the command before them.
    const auto dessiner = [&](const escpos::Dessin& d) {
        dessins.push_back(joindre({std::to_string(d.retrait), d.gauche, d.droite, std::to_string(d.largeur)}, "|"));
        return std::string(d.octets * d.hauteur, 'x');
    };
    // At 32 columns the paper is 384 dots wide, so 12 a column. The Chinese line is indented by 2
    // columns, or 24 dots, and the 30 left hold 15 letters; the sixteenth goes to a second
    // drawing. The euro is missing from the page, so its whole line is drawn, label included.
    const std::string octets = escpos::rendre({{CENTRE, "متجر", "", FN, 13},
                                               {GAUCHE, "Ƙarɓa “Ô”"},
                                               {GAUCHE, "  茉莉花茶茉莉花茶茉莉花茶茉莉花茶"},
                                               {PAIRE, "Total", "5 €"}},
                                              {.colonnes = 32}, dessiner);
    // A Chinese letter takes two columns.
    EXPECT_THAT(dessins, ElementsAre("0|متجر||192", "24|茉莉花茶茉莉花茶茉莉花茶茉莉花||384", "24|茶||384", "0|Total|5 €|384"));
    EXPECT_THAT(octets, HasSubstr("Karba \"\xE2\"\n"));
    // As large as its letters would be: twice as wide and high.
    EXPECT_THAT(octets, HasSubstr(std::string("\x1Dv0\x03\x18\0\x1E\0xx", 10)));
}

TEST(ImprimanteTickets, le_pdf_dit_la_meme_chose_sur_une_page_a_sa_taille) {
    const DossierDeTest dossier;
    rouleau_pdf::ecrire(dossier / "t.pdf",
                        {{CENTRE, "Comptoir", "", FN, 11},
                         {PAIRE, "Un libellé bien trop long pour tenir à côté de son montant sur la ligne", "1 250 000"}},
                        "Ticket");
    const auto pages = pages_pdf(dossier / "t.pdf");
    ASSERT_EQ(pages.size(), 1u);
    // The label wraps, and the amount stands beside its last line, as on the printer.
    EXPECT_THAT(pages[0], testing::ContainsRegex("sur la ligne +1 250 000"));
}

TEST(ImprimanteTickets, reglages) {
    const DossierDeTest dossier;
    EXPECT_FALSE(lire().direct);
    EXPECT_EQ(lire().port, 9100);
    // Values that cannot be used fall back: 40 columns is read as 48 and the port "abc" as 9100.
    // The page name is put in capitals, "oui" does not turn cutting on, and the drawer, which is
    // not mentioned, is on.
    dossier.poser("config/user.ini",
                  "[ticket]\nmode = direct\ncolonnes = 40\nport = abc\npage_codes = cp437\ncouper = oui\n[autre]\na = 1\n");
    Reglages r = lire();
    EXPECT_TRUE(r.direct && r.tiroir && !r.papier.couper);
    EXPECT_EQ(r.papier.colonnes, 48);
    EXPECT_EQ(r.papier.page_codes, "CP437");
    EXPECT_EQ(r.port, 9100);
    // The percent sign has to survive being written and read again.
    r.imprimante = "Caisse 50%";
    enregistrer(r);
    EXPECT_EQ(lire().imprimante, "Caisse 50%");
    const std::string avant = dossier.lire("config/user.ini");
    EXPECT_THAT(avant, HasSubstr("[autre]"));
    // A network link with no host given is refused, and the refusal must come before the file is
    // touched: it stays identical, including the section that belongs to others.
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
        // The thread is joined at the end of this block, so recu is complete when its size is
        // compared below. Without the block, the test would read it while the thread may still be
        // writing.
        const std::jthread autre([&] { recu = imprimante.recu(); });
        // Twenty thousand lines make a job far larger than one read of 4096 bytes, so a send that
        // stopped partway would show in the size.
        const Rouleau long_ticket(20'000, {PAIRE, "Riz", "500"});
        envoyer(escpos::rendre(long_ticket, r.papier), r, "Ticket");
    }
    EXPECT_EQ(recu.size(), escpos::rendre(Rouleau(20'000, {PAIRE, "Riz", "500"}), r.papier).size());

    r.port = 1;
    EXPECT_THAT(refus(r), HasSubstr("« 127.0.0.1:1 » ne répond pas"));
    // Refused for its value, with a message of its own instead of the one about a printer that
    // does not answer.
    r.port = 0;
    EXPECT_EQ(refus(r), "Le port va de 1 à 65535.");
    r.liaison = PERIPHERIQUE;
    r.peripherique = (dossier / "lp0").string();
    EXPECT_THAT(refus(r), HasSubstr("ne répond pas"));
    // Opening a missing device must not create an ordinary file in its place, which would swallow
    // tickets without a word.
    EXPECT_FALSE(std::filesystem::exists(dossier / "lp0"));
    dossier.poser("lp0", "");
    ouvrir_tiroir(r);
    // Only the reset and the drawer pulse are sent, with no text. The length is explicit because
    // the third byte from the end is zero.
    EXPECT_EQ(dossier.lire("lp0"), std::string("\x1B@\x1Bp\x00\x19\xFA", 7));
    // Default settings leave direct printing off, which is reported before any connection.
    EXPECT_THAT(refus({}), HasSubstr("n'est pas activée sur ce poste"));
}

// The figures agree with one another: 2.5 x 1000 less 10 % gives 2250, and with 1 250 000 the
// total is 1 252 250. The printed total before tax is net of the discount, 1 061 441 - 212 = 1 061
// 229, and adding the tax of 343 + 190 678 = 191 021 gives the total again.
TEST(RouleauxCaisse, le_ticket_dit_ce_qui_fut_vendu_paye_et_rendu) {
    LigneTicket riz{.article_code = "RIZ", .designation = "Riz", .quantite = 2.5, .prix_unitaire_ttc = 1000, .taux_remise = 10};
    riz.total_ligne_ttc = 2250;
    riz.taxes = {{.taxe_code = "TVA", .taux_applique = 18, .montant_taxe = 343}};
    // No quantity is set, and the ticket prints 1.
    LigneTicket sel{.article_code = "SEL", .designation = "Sel", .prix_unitaire_ttc = 1'250'000};
    sel.total_ligne_ttc = 1'250'000;
    sel.taxes = {{.taxe_code = "TVA", .taux_applique = 18, .montant_taxe = 190'678}};
    Ticket ticket{.entete = {{"numero", "TIC-1"},
                             {"date_ticket", "2026-03-05 14:07:33"},
                             {"statut", "ANNULE"},
                             {"total_ht", 1'061'441},
                             {"total_remise", 212},
                             {"total_ttc", 1'252'250},
                             {"montant_recu", 1'255'000},
                             {"montant_rendu", 2750}},
                  .lignes = {riz, sel},
                  .paiements = {{.mode_code = "ESP", .montant = 1'252'250, .libelle = "Espèces"}}};
    const Row societe{{"raison_sociale", "Chez Awa"},
                      {"ville", "Libreville"},
                      {"nb_decimales_montant", 0},
                      {"devise_symbole", "FCFA"},
                      {"pied_facture_texte", "Ni repris\nni échangé"}};
    // The expected text holds bytes of the code page, such as \x82 for é. Literals are split after
    // them where the next letter, like the "c" of "ces", would be read as a hexadecimal digit.
    EXPECT_THAT(sur_papier(rouleaux_caisse::composer(ticket, societe), 42),
                ElementsAre("Chez Awa", "Libreville", std::string(42, '-'), "TICKET TIC-1", "05/03/2026 14:07",
                            "Caissier :", "*** TICKET ANNUL\x90 ***", std::string(42, '-'), "Riz",
                            "  2,5 x 1 000  (-10 %)               2 250", "Sel", "  1 x 1 250 000                  1 250 000",
                            std::string(42, '-'), "Remises                               -212",
                            "Total HT                         1 061 229", "TVA 18 %                           191 021",
                            "TOTAL TTC                   1 252 250 FCFA", std::string(42, '-'),
                            "Esp\x8A"
                            "ces                          1 252 250",
                            "Re\x87u                             1 255 000", "Rendu                                2 750", "",
                            "Ni repris",
                            "ni \x82"
                            "chang\x82"));
}

TEST(RouleauxCaisse, un_x_se_lit_un_z_se_signe) {
    rapport_caisse::Rapport r;
    // An open session gives an X: tickets on hold and running totals are shown, but no cash count
    // and no place to sign.
    r.statut = "OUVERTE", r.numero = "SES-1", r.en_attente = 2, r.especes_attendues = 500;
    const auto papier = [&] {
        return joindre(sur_papier(rouleaux_caisse::composer(r, {{"nb_decimales_montant", 0}}), 48), "\n");
    };
    EXPECT_THAT(papier(), testing::AllOf(HasSubstr("X DE CAISSE"), HasSubstr("Tickets en attente"), HasSubstr("CUMUL DEPUIS"),
                                         Not(HasSubstr("Esp\x8A"
                                                       "ces compt")),
                                         Not(HasSubstr("Visa"))));
    // Closing the session turns the same report into a numbered Z. Two tickets are still on hold
    // in the data but are no longer printed, and cash that was not counted is stated as such.
    r.statut = "CLOTUREE", r.numero_z = 7, r.afficher_cumul = false;
    EXPECT_THAT(papier(), testing::AllOf(HasSubstr("Z N\xF8 7"), HasSubstr("non compt\x82"), HasSubstr("Visa"),
                                         Not(HasSubstr("CUMUL")), Not(HasSubstr("en attente"))));
    // Counted 1000 against 500 expected: the surplus is printed with its sign.
    r.especes_comptees = 1000, r.ecart = 500;
    EXPECT_THAT(papier(), HasSubstr("+500"));
    // The title is ordinary Unicode text, whereas on the roll the degree sign is the byte \xF8.
    EXPECT_EQ(rouleaux_caisse::titre(r), "Z de caisse n\u00B0 7 \u2014 session SES-1");
}

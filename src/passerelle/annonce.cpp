/*
 * Answers multicast DNS questions about one service, so that the gateway is found under its
 * instance name, host name and address. demarrer() joins the group, sends the records unasked and
 * leaves the listening to a thread of its own; arreter() takes leave from that same thread, then
 * joins it. A packet that arrives goes to concerne(), which reads its questions and decides
 * whether to reply and to whom, then if needed to reponse(), which builds the whole answer as
 * bytes. Names, port and entries are set in the constructor, and the thread just reads them.
 */
#include "passerelle/annonce.h"

#include "base/textes.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/reseau.h"

#include <algorithm>
#include <array>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/multicast.hpp>
#include <boost/asio/ip/udp.hpp>
#include <boost/asio/post.hpp>
#include <stdexcept>

namespace asio = boost::asio;
using asio::ip::udp;

namespace {

const Journal LOG("passerelle.annonce");

constexpr std::uint16_t PORT = 5353;
constexpr const char* GROUPE = "224.0.0.251";
constexpr std::uint16_t A = 1, PTR = 12, TXT = 16, SRV = 33, TOUS = 255;
constexpr std::uint16_t INTERNET = 1, FORT = 0x8000;  // in the class of a record: mine alone; of a question: answer me directly
constexpr std::size_t ETIQUETTE = 63, ENTETE = 12;    // bytes

// High byte first, as DNS wants its numbers: 5353 is 0x14E9 and gives the bytes 14 E9.
std::string en16(std::uint32_t n) {
    return {static_cast<char>(n >> 8 & 0xff), static_cast<char>(n & 0xff)};
}
std::string en32(std::uint32_t n) {
    return en16(n >> 16) + en16(n & 0xffff);
}
std::uint16_t lire16(std::string_view paquet, std::size_t i) {
    if (i + 2 > paquet.size()) throw std::runtime_error("paquet tronqué");
    // By way of unsigned char, since a plain char may be signed: a low byte of 0x80 or more would
    // then overwrite the high one.
    return static_cast<std::uint16_t>(static_cast<unsigned char>(paquet[i]) << 8 | static_cast<unsigned char>(paquet[i + 1]));
}

/// The whole characters that fit.
std::string premiers_octets(std::string_view texte, std::size_t n) {
    while (texte.size() > n) texte = premiers_caracteres(texte, nb_caracteres(texte) - 1);
    return std::string(texte);
}

// Writes each label after its length, and a zero byte at the end: "_tcp.local" gives 4, _tcp, 5,
// local, 0. A label must not exceed ETIQUETTE, because a length with its two top bits set is read
// as a reference.
std::string nom_dns(std::string_view nom) {
    std::string octets;
    for (const std::string& etiquette : decouper(nom, ".")) octets += static_cast<char>(etiquette.size()) + etiquette;
    return octets + '\0';
}

// Leaves `position` after the name as it stands in the packet. With the bytes C0 0C, reading jumps
// to byte 12 but `position` moves by two; later references don't touch it.
std::string lire_nom(std::string_view paquet, std::size_t& position) {
    std::string nom;
    std::size_t ou = position;
    int renvois = 0;
    for (;;) {
        if (ou >= paquet.size()) throw std::runtime_error("nom tronqué");
        const auto longueur = static_cast<unsigned char>(paquet[ou]);
        if ((longueur & 0xc0) == 0xc0) {
            const std::size_t vers = lire16(paquet, ou) & 0x3fff;
            if (!renvois) position = ou + 2;
            // A reference may lead back to itself: the twenty-first jump gives up.
            if (++renvois > 20) throw std::runtime_error("boucle de compression");
            ou = vers;
            continue;
        }
        if (!longueur) break;
        if (ou + 1 + longueur > paquet.size()) throw std::runtime_error("nom tronqué");
        nom += (nom.empty() ? "" : ".") + std::string(paquet.substr(ou + 1, longueur));
        ou += 1 + longueur;
    }
    if (!renvois) position = ou + 1;
    return minuscules(nom);
}

/// Where the questions of a packet end.
std::size_t lire_questions(std::string_view paquet, std::vector<Annonce::Question>& questions) {
    std::size_t i = ENTETE;
    for (int n = lire16(paquet, 4); n > 0; --n) {
        Annonce::Question q;
        q.nom = lire_nom(paquet, i);
        q.type = lire16(paquet, i);
        q.directe = lire16(paquet, i + 2) & FORT;
        i += 4;
        questions.push_back(std::move(q));
    }
    return i;
}

}  // namespace

// Members are destroyed from last to first, so `fil` is joined before the buffer, socket and
// context that it uses go away.
struct Annonce::Ecoute {
    asio::io_context contexte;
    udp::socket prise{contexte};
    const udp::endpoint groupe{asio::ip::make_address_v4(GROUPE), PORT};
    // One receive is pending at a time. The handler must be done with `recu` and `de` before it
    // listens again, as the next packet overwrites them.
    std::array<char, 9000> recu;
    udp::endpoint de;
    std::jthread fil;

    void envoyer(const std::string& paquet, const udp::endpoint& a) {
        boost::system::error_code erreur;
        prise.send_to(asio::buffer(paquet), a, 0, erreur);
        if (erreur) LOG.debogue("mDNS : envoi impossible (%s)", {erreur.message()});
    }
    void ecouter(const Annonce& annonce) {
        prise.async_receive_from(asio::buffer(recu), de, [this, &annonce](boost::system::error_code erreur, std::size_t n) {
            // Windows reports so that somebody it answered is gone, or that a packet was too long: neither ends the listening.
            const bool passager = erreur == asio::error::connection_reset || erreur == asio::error::connection_refused ||
                                  erreur == asio::error::message_size;
            // Nothing is pending after this, so run() returns and the thread ends.
            if (erreur && !passager) return;
            // After a passing error the packet counts as empty: it holds no question, and the
            // handler just listens again.
            const std::string_view paquet(recu.data(), erreur ? 0 : n);
            const bool simple = de.port() != PORT;  // a resolver that asks once and knows nothing of groups
            if (const Decision d = annonce.concerne(paquet); d.repondre)
                envoyer(annonce.reponse(DUREE, simple ? paquet : ""), d.directe || simple ? de : groupe);
            ecouter(annonce);
        });
    }
};

// The cut at 60 characters doesn't bound the bytes, as an accent or the dash takes several in
// UTF-8; hence the second cut. Dots become blanks because nom_dns() would split the name there.
Annonce::Annonce(std::string_view societe, std::string adresse, std::uint16_t port, Entrees entrees)
    : adresse_(std::move(adresse)),
      port_(port),
      entrees_(std::move(entrees)),
      instance_(remplacer(premiers_octets(premiers_caracteres("Vernalis — " + std::string(societe), 60), ETIQUETTE), ".", " ") +
                "." + SERVICE),
      hote_(premiers_octets(decouper(reseau::nom_machine(), ".").front(), ETIQUETTE) + ".local") {}

Annonce::~Annonce() {
    arreter();
}

std::vector<Annonce::Question> Annonce::questions(std::string_view paquet) {
    std::vector<Question> questions;
    if (paquet.size() >= ENTETE && !(lire16(paquet, 2) & 0x8000)) lire_questions(paquet, questions);
    return questions;
}

// The answer goes to the asker alone when each question that concerns us wants it so: an SRV
// question with the bit and an A question without it send it to the group.
Annonce::Decision Annonce::concerne(std::string_view paquet) const {
    Decision decision{false, true};
    try {
        for (const Question& q : questions(paquet)) {
            const bool de_lui = q.nom == SERVICE || q.nom == minuscules(instance_) || q.nom == minuscules(hote_);
            if (!de_lui || (q.type != A && q.type != PTR && q.type != TXT && q.type != SRV && q.type != TOUS)) continue;
            decision.repondre = true;
            decision.directe = decision.directe && q.directe;
        }
    } catch (const std::runtime_error&) {
        decision.repondre = false;
    }
    return decision;
}

std::string Annonce::reponse(std::uint32_t duree, std::string_view demande) const {
    // `unique` makes others replace what they remember of that name and type. The PTR record goes
    // without it, since several gateways may share the service name.
    const auto donnee = [&](const std::string& nom, std::uint16_t type, bool unique, const std::string& contenu) {
        return nom_dns(nom) + en16(type) + en16(INTERNET | (unique ? FORT : 0)) + en32(duree) +
               en16(static_cast<std::uint32_t>(contenu.size())) + contenu;
    };
    std::string textes;
    for (const auto& [cle, valeur] : entrees_) {
        // The length has one byte, so an entry ends at 255.
        const std::string entree = (cle + "=" + valeur).substr(0, 255);
        textes += static_cast<char>(entree.size()) + entree;
    }
    // A TXT record can't be without content: a single empty string stands for no entries.
    if (textes.empty()) textes = std::string(1, '\0');
    std::string ip;
    for (const std::string& octet : decouper(adresse_, ".")) ip += static_cast<char>(std::atoi(octet.c_str()));

    std::string numero = en16(0), repetees;
    std::uint16_t combien = 0;
    if (!demande.empty()) {
        std::vector<Question> posees;
        // Copied as they are: questions start at ENTETE in both packets, so the references inside
        // them still point to the right place.
        repetees = demande.substr(ENTETE, lire_questions(demande, posees) - ENTETE);
        numero = demande.substr(0, 2);
        combien = static_cast<std::uint16_t>(posees.size());
    }
    // The 4 counts the records that follow, and must change with them.
    return numero + en16(0x8400) + en16(combien) + en16(4) + en16(0) + en16(0) + repetees +
           donnee(SERVICE, PTR, false, nom_dns(instance_)) +
           donnee(instance_, SRV, true, en16(0) + en16(0) + en16(port_) + nom_dns(hote_)) + donnee(instance_, TXT, true, textes) +
           donnee(hote_, A, true, ip);
}

void Annonce::demarrer() {
    // Stays local until the socket is ready: if a step before that throws, `ecoute_` is still null
    // and arreter() has nothing to do.
    auto ecoute = std::make_unique<Ecoute>();
    udp::socket& prise = ecoute->prise;
    const auto ici = asio::ip::make_address_v4(adresse_);
    prise.open(udp::v4());
    // Must come before bind(), as another mDNS program of this machine may hold the same port.
    prise.set_option(udp::socket::reuse_address(true));
#ifdef SO_REUSEPORT
    boost::system::error_code refuse;
    prise.set_option(asio::detail::socket_option::boolean<SOL_SOCKET, SO_REUSEPORT>(true), refuse);
#endif
    prise.bind({asio::ip::address_v4::any(), PORT});
    prise.set_option(asio::ip::multicast::join_group(asio::ip::make_address_v4(GROUPE), ici));
    prise.set_option(asio::ip::multicast::outbound_interface(ici));
    prise.set_option(asio::ip::multicast::hops(255));
    for (int i = 0; i < 2; ++i) ecoute->envoyer(reponse(), ecoute->groupe);
    // Before the thread starts: without a pending receive, run() would return at once.
    ecoute->ecouter(*this);
    ecoute_ = std::move(ecoute);
    ecoute_->fil = lancer_fil("passerelle-mdns", [e = ecoute_.get()](std::stop_token) { e->contexte.run(); });
}

void Annonce::arreter() {
    if (!ecoute_) return;
    // Posted, so that the socket is used by its own thread alone. The handler reads `ecoute_`,
    // which is why the join comes before the reset.
    asio::post(ecoute_->contexte, [this] {
        // A duration of 0 tells others to forget the records.
        ecoute_->envoyer(reponse(0), ecoute_->groupe);
        ecoute_->contexte.stop();
    });
    ecoute_->fil.join();
    ecoute_.reset();
}

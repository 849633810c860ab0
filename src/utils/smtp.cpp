/*
 * Writes an e-mail as MIME text and has libcurl deliver it over SMTP. A send goes through a single
 * `Envoi`: its constructor composes the message and sets the options, then `mener` runs the
 * transfer. Meanwhile curl calls back into the same object, `lire` for the bytes to send and
 * `ecouter` for the dialogue with the server. What `ecouter` notes about refusals is what `mener`
 * returns or throws once curl is done.
 */
#include "utils/smtp.h"

#include "base/dates.h"
#include "base/textes.h"
#include "utils/crypto.h"
#include "utils/curl.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace smtp {

namespace {

/// A header that is not plain ASCII travels as encoded words, none longer than 75 characters.
std::string en_tete(std::string_view texte) {
    // Line breaks and other control characters fail this test too, so they get encoded and can't
    // begin a header of their own. Plain text holding "=?" is encoded as well, or a reader could
    // take it for an encoded word.
    if (std::ranges::all_of(texte, [](char c) { return c >= ' ' && c <= '~'; }) && texte.find("=?") == texte.npos)
        return std::string(texte);
    std::vector<std::string> mots = {""};
    for (const char32_t point : en_points(texte)) {
        const std::string lettre = en_utf8(std::u32string_view(&point, 1));
        // 42 bytes make 56 characters of base64, 68 with the 12 around them. Whole code points are
        // added, so no letter is cut between two words.
        if (mots.back().size() + lettre.size() > 42) mots.emplace_back();
        mots.back() += lettre;
    }
    for (std::string& mot : mots) mot = "=?UTF-8?B?" + crypto::en_base64(mot) + "?=";
    return joindre(mots, "\r\n ");
}

/// Before an address, a name that is no plain word needs quotes.
std::string en_nom(const std::string& nom) {
    const std::string code = en_tete(nom);
    // An encoded word stays outside quotes, where it would be shown undecoded. Backslashes are
    // doubled first; the other way round, those put before quotes would be doubled too.
    return code != nom ? code : "\"" + remplacer(remplacer(nom, "\\", "\\\\"), "\"", "\\\"") + "\"";
}

std::string en_lignes(std::string_view octets) {
    const std::string code = crypto::en_base64(octets);
    std::string lignes;
    // 76 characters is the longest line MIME allows for base64. The last one ends with a line
    // break as well, which lets `composer` put a boundary right after.
    for (std::size_t i = 0; i < code.size(); i += 76) lignes += code.substr(i, 76) + "\r\n";
    return lignes;
}

std::string partie(const std::string& type, const std::string& octets) {
    return "Content-Type: " + type + "\r\nContent-Transfer-Encoding: base64\r\n\r\n" + en_lignes(octets);
}

/// "Thu, 31 Dec 2026 19:05:44 +0000"
std::string date_courriel() {
    // Day 0 of the system clock, 1 January 1970, was a Thursday, hence the first name. 31 December
    // 2026 is day 20818, a multiple of 7: "Thu".
    static constexpr const char *JOURS[] = {"Thu", "Fri", "Sat", "Sun", "Mon", "Tue", "Wed"},
                                *MOIS[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    using namespace std::chrono;
    const auto instant = floor<seconds>(system_clock::now());
    const auto jour = floor<days>(instant);
    const year_month_day date(jour);
    const hh_mm_ss heure(instant - jour);
    char texte[40];
    std::snprintf(texte, sizeof texte, "%s, %02u %s %d %02d:%02d:%02d +0000", JOURS[jour.time_since_epoch().count() % 7],
                  unsigned(date.day()), MOIS[unsigned(date.month()) - 1], int(date.year()), int(heure.hours().count()),
                  int(heure.minutes().count()), int(heure.seconds().count()));
    return texte;
}

// One transfer, for one call of `mener`. Curl keeps a pointer to this object, so it is neither
// copied nor moved.
class Envoi {
public:
    Envoi(const Serveur& serveur, const Courriel& courriel) : message_(composer(courriel)) {
        // Curl copies the strings it is given, so temporaries will do here and below.
        regler(CURLOPT_URL,
               ((serveur.securite == Securite::TLS ? "smtps://" : "smtp://") + serveur.hote + ":" + std::to_string(serveur.port))
                   .c_str());
        regler(CURLOPT_PROTOCOLS_STR, "smtp,smtps");
        // CURLUSESSL_ALL makes the transfer fail when the server offers no STARTTLS, instead of
        // going on in clear.
        regler(CURLOPT_USE_SSL, static_cast<long>(serveur.securite == Securite::AUCUNE ? CURLUSESSL_NONE : CURLUSESSL_ALL));
        if (serveur.autorite.empty())
            regler(CURLOPT_SSL_OPTIONS, static_cast<long>(CURLSSLOPT_NATIVE_CA));
        else
            regler(CURLOPT_CAINFO, serveur.autorite.c_str());
        // A password without a login goes with the sender's address as login.
        if (!serveur.utilisateur.empty() || !serveur.mot_de_passe.empty()) {
            regler(CURLOPT_USERNAME, (serveur.utilisateur.empty() ? courriel.expediteur : serveur.utilisateur).c_str());
            regler(CURLOPT_PASSWORD, serveur.mot_de_passe.c_str());
        }
        regler(CURLOPT_MAIL_FROM, ("<" + courriel.expediteur + ">").c_str());
        for (const std::string& adresse : courriel.destinataires)
            destinataires_ = c_.curl_slist_append(destinataires_, ("<" + adresse + ">").c_str());
        regler(CURLOPT_MAIL_RCPT, destinataires_);
        // Without this, one refused address would end the sending for the others.
        regler(CURLOPT_MAIL_RCPT_ALLLOWFAILS, 1L);
        const auto delai = static_cast<long>(serveur.delai.count());
        regler(CURLOPT_CONNECTTIMEOUT, delai);
        regler(CURLOPT_SERVER_RESPONSE_TIMEOUT, delai);
        // Gives up when less than a byte per second passes during the whole delay. The total time
        // has no limit, so a large attachment may take long as long as it moves.
        regler(CURLOPT_LOW_SPEED_LIMIT, 1L);
        regler(CURLOPT_LOW_SPEED_TIME, delai);
        regler(CURLOPT_NOSIGNAL, 1L);
        regler(CURLOPT_UPLOAD, 1L);
        regler(CURLOPT_READFUNCTION, &Envoi::lire);
        regler(CURLOPT_READDATA, this);
        // The answers tell which addresses are refused; nothing of it is kept.
        regler(CURLOPT_VERBOSE, 1L);
        regler(CURLOPT_DEBUGFUNCTION, &Envoi::ecouter);
        regler(CURLOPT_DEBUGDATA, this);
    }
    // The recipient list is not copied by curl: it has to outlive the handle that points to it.
    ~Envoi() {
        c_.curl_easy_cleanup(requete_);
        c_.curl_slist_free_all(destinataires_);
    }
    Envoi(const Envoi&) = delete;
    Envoi& operator=(const Envoi&) = delete;

    // A success may still come with refused addresses, which are returned. With three recipients,
    // three refusals throw DESTINATAIRES, but two followed by a lost connection throw AUTRE.
    std::vector<std::string> mener(std::size_t destinataires) {
        const CURLcode code = c_.curl_easy_perform(requete_);
        if (code == CURLE_OK) return refuses_;
        if (code == CURLE_LOGIN_DENIED) throw Echec(Echec::IDENTIFICATION, refus_);
        if (refuses_.size() == destinataires) throw Echec(Echec::DESTINATAIRES, refus_);
        throw Echec(Echec::AUTRE, refus_.empty() ? c_.raison(code) : refus_);
    }

private:
    // Curl reads the value as a variable argument, without conversion: numbers must be passed as
    // `long`, hence the casts and the 1L.
    template <typename Valeur>
    void regler(CURLoption option, Valeur valeur) {
        c_.curl_easy_setopt(requete_, option, valeur);
    }

    // Called again until it returns 0, which ends the message. 100000 bytes asked for by 65536 go
    // as 65536, 34464, then 0.
    static std::size_t lire(char* octets, std::size_t taille, std::size_t n, void* envoi) {
        auto& e = *static_cast<Envoi*>(envoi);
        const std::size_t part = std::min(taille * n, e.message_.size() - e.lus_);
        std::memcpy(octets, e.message_.data() + e.lus_, part);
        e.lus_ += part;
        return part;
    }

    static int ecouter(CURL*, curl_infotype genre, char* octets, std::size_t taille, void* envoi) {
        auto& e = *static_cast<Envoi*>(envoi);
        const std::string_view texte = rogner({octets, taille});
        if (genre == CURLINFO_HEADER_OUT) {
            const auto debut = texte.find('<');
            // Any other command clears the address, so that a later refusal, of the content for
            // instance, is not blamed on the last recipient.
            e.adresse_ = texte.starts_with("RCPT TO:") ? texte.substr(debut + 1, texte.find('>') - debut - 1) : "";
        } else if (genre == CURLINFO_HEADER_IN) {
            if (!texte.starts_with('4') && !texte.starts_with('5')) return 0;
            e.refus_ = texte;
            // Emptying the address counts it once, even when the refusal takes several lines.
            if (!e.adresse_.empty()) e.refuses_.push_back(std::exchange(e.adresse_, ""));
        }
        return 0;
    }

    // Members are initialised in this order: the message is composed before there is a handle to
    // free, and the library is loaded before it makes one.
    const std::string message_;
    const Curl& c_ = Curl::charger();
    CURL* const requete_ = c_.curl_easy_init();
    curl_slist* destinataires_ = nullptr;
    std::size_t lus_ = 0;
    std::string adresse_, refus_;  // the address being given, the last thing refused
    std::vector<std::string> refuses_;
};

}  // namespace

std::string composer(const Courriel& courriel) {
    // The Message-ID ends with the sender's domain, from the "@" on, or with nothing when there is
    // none.
    std::string texte =
        "Date: " + date_courriel() +
        "\r\nFrom: " + (courriel.nom.empty() ? courriel.expediteur : en_nom(courriel.nom) + " <" + courriel.expediteur + ">") +
        "\r\nTo: " + joindre(courriel.destinataires, ",\r\n ") + "\r\nSubject: " + en_tete(courriel.sujet) + "\r\nMessage-ID: <" +
        crypto::identifiant() + courriel.expediteur.substr(std::min(courriel.expediteur.find('@'), courriel.expediteur.size())) +
        ">\r\nMIME-Version: 1.0\r\n";
    // Existing CR LF pairs are reduced first, or they would get a second CR.
    const std::string corps =
        partie("text/plain; charset=utf-8", remplacer(remplacer(courriel.corps, "\r\n", "\n"), "\n", "\r\n"));
    if (courriel.pieces.empty()) return texte + corps;

    // The parts are in base64, which has no hyphen, so no line of theirs can look like this
    // boundary.
    const std::string limite = crypto::identifiant();
    texte += "Content-Type: multipart/mixed; boundary=\"" + limite + "\"\r\n\r\n--" + limite + "\r\n" + corps;
    for (const Piece& piece : courriel.pieces) {
        const std::string type = minuscules(piece.nom).ends_with(".pdf") ? "application/pdf" : "application/octet-stream";
        // The folding of a long encoded name is undone to keep it on one line, and a double quote
        // would end the name early.
        texte += "--" + limite + "\r\nContent-Disposition: attachment; filename=\"" +
                 remplacer(remplacer(en_tete(piece.nom), "\r\n", ""), "\"", "'") + "\"\r\n" + partie(type, piece.contenu);
    }
    return texte + "--" + limite + "--\r\n";
}

std::vector<std::string> envoyer(const Serveur& serveur, const Courriel& courriel) {
    return Envoi(serveur, courriel).mener(courriel.destinataires.size());
}

}  // namespace smtp

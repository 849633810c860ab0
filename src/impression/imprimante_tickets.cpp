/*
 * Keeps the settings of the station's ticket printer and carries ready-made bytes to it by one of
 * three ways: the system's print queue, a network connection or a device opened directly. Settings
 * come from lire, and verifier stands before both enregistrer and envoyer, so what is refused is
 * neither saved nor sent. Each platform branch defines the same ecrire_peripherique,
 * envoyer_au_systeme and lister, and the code after them needs no platform test. The device and
 * network ways report trouble as std::system_error, which envoyer turns into an Echec with words
 * for the user.
 */
#include "impression/imprimante_tickets.h"

#include "base/erreurs_systeme.h"
#include "base/fichiers.h"
#include "base/ini.h"
#include "base/nombres.h"
#include "base/processus.h"
#include "base/textes.h"
#include "config/user_prefs.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/reseau.h"

#include <set>
#include <system_error>

#ifdef _WIN32
#include <windows.h>
#include <winspool.h>
#else
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>
#include <cerrno>
#endif

static const Journal LOG("impression.imprimante_tickets");

namespace imprimante_tickets {

namespace {

using namespace std::chrono_literals;
// DELAI bounds a write to a device, a network send and a query for printer names; the longer
// DELAI_SYSTEME is for handing a job to lp.
constexpr auto DELAI = 5s, DELAI_SYSTEME = 20s;
constexpr const char* SECTION = "ticket";
// Indexed by Liaison, so the order must follow that enum. The same words are stored in the ini
// file: after a change of spelling, lire would no longer recognise a saved connection and would
// fall back to SYSTEME.
constexpr const char* LIAISONS[] = {"SYSTEME", "RESEAU", "PERIPHERIQUE"};

// The comparison is exact, which is why lire puts the stored name in capitals before it asks.
bool page_connue(std::string_view nom) {
    return std::ranges::any_of(escpos::PAGES_CODES, [&](const auto& page) { return page.nom == nom; });
}
bool largeur_connue(int colonnes) {
    return std::ranges::find(COLONNES, colonnes) != std::end(COLONNES);
}

#ifdef _WIN32

[[noreturn]] void echouer() {
    throw std::system_error(static_cast<int>(GetLastError()), std::system_category());
}

void ecrire_peripherique(const std::string& chemin, std::string_view octets) {
    const std::wstring nom = fichiers::en_chemin("\\\\.\\" + chemin).wstring();
    const HANDLE port = CreateFileW(nom.c_str(), GENERIC_WRITE, 0, nullptr, OPEN_EXISTING, 0, nullptr);
    if (port == INVALID_HANDLE_VALUE) echouer();
    COMMTIMEOUTS delais{};
    delais.WriteTotalTimeoutConstant = static_cast<DWORD>(std::chrono::milliseconds(DELAI).count());
    SetCommTimeouts(port, &delais);  // a parallel port has none
    DWORD ecrits = 0;
    // With a timeout set, a serial WriteFile may succeed after sending only a part, so the count
    // is compared as well.
    const bool tout =
        WriteFile(port, octets.data(), static_cast<DWORD>(octets.size()), &ecrits, nullptr) && ecrits == octets.size();
    // Read before CloseHandle, which may replace the last error. A short write that left no error
    // code is reported as a timeout.
    const DWORD erreur = tout ? 0 : GetLastError();
    CloseHandle(port);
    if (!tout) throw std::system_error(static_cast<int>(erreur ? erreur : ERROR_TIMEOUT), std::system_category());
}

void envoyer_au_systeme(std::string_view octets, const std::string& imprimante, const std::string& titre) {
    // Throws an Echec that already names the step that failed, where the other ways leave the
    // wording to envoyer.
    const auto verifier = [](bool reussi, const std::string& acte) {
        if (!reussi) throw Echec(acte + " : " + en_mots({static_cast<int>(GetLastError()), std::system_category()}));
    };
    // These are named, writable strings because the spooler's functions take non-const pointers.
    // "RAW" asks the spooler to pass the bytes on without rendering them, as printer commands
    // need.
    std::wstring nom = fichiers::en_chemin(imprimante).wstring(), document = fichiers::en_chemin(titre).wstring(), brut = L"RAW";
    HANDLE poignee = nullptr;
    verifier(OpenPrinterW(nom.data(), &poignee, nullptr), tr("Imprimante « {nom} » introuvable", {{"nom", imprimante}}));
    const std::unique_ptr<void, void (*)(void*)> fermer(poignee, [](void* p) { ClosePrinter(p); });
    DOC_INFO_1W travail{document.data(), nullptr, brut.data()};
    verifier(StartDocPrinterW(poignee, 1, reinterpret_cast<BYTE*>(&travail)) != 0, "StartDocPrinter");
    // Declared after `fermer`, hence destroyed before it: the job is ended while the handle is
    // still open, also when a check below throws.
    const std::unique_ptr<void, void (*)(void*)> finir(poignee, [](void* p) { EndDocPrinter(p); });
    DWORD ecrits = 0;
    std::string copie(octets);
    verifier(StartPagePrinter(poignee) && WritePrinter(poignee, copie.data(), static_cast<DWORD>(copie.size()), &ecrits) &&
                 ecrits == copie.size(),
             "WritePrinter");
    EndPagePrinter(poignee);
}

std::vector<std::string> lister() {
    DWORD octets = 0, nombre = 0;
    constexpr DWORD TOUTES = PRINTER_ENUM_LOCAL | PRINTER_ENUM_CONNECTIONS;
    // The first call has no buffer and only tells how many bytes are needed; the second fills the
    // buffer. The names point into that buffer, so they are copied into the set, which also sorts
    // them and drops duplicates.
    EnumPrintersW(TOUTES, nullptr, 4, nullptr, 0, &octets, &nombre);
    std::vector<BYTE> tampon(octets);
    if (!octets || !EnumPrintersW(TOUTES, nullptr, 4, tampon.data(), octets, &octets, &nombre)) return {};
    std::set<std::string> noms;
    const auto* infos = reinterpret_cast<const PRINTER_INFO_4W*>(tampon.data());
    for (DWORD i = 0; i < nombre; ++i)
        if (infos[i].pPrinterName && *infos[i].pPrinterName) noms.insert(fichiers::en_texte(infos[i].pPrinterName));
    return {noms.begin(), noms.end()};
}

#else

// The default argument is evaluated at each call, so a bare echouer() takes the errno of the call
// that has just failed. It must come before anything else that could change errno.
[[noreturn]] void echouer(int erreur = errno) {
    throw std::system_error(erreur, std::generic_category());
}

/// Never creates a file, and waits no longer than the time allowed for a printer that takes nothing.
void ecrire_peripherique(const std::string& chemin, std::string_view octets) {
    // Closes the port on each way out, exceptions included. O_NONBLOCK makes a full printer answer
    // EAGAIN instead of blocking the write, O_NOCTTY keeps a serial line from becoming the
    // controlling terminal, and O_CLOEXEC keeps the descriptor out of child processes.
    struct Descripteur {
        int d;
        ~Descripteur() {
            if (d >= 0) ::close(d);
        }
    } const port{::open(chemin.c_str(), O_WRONLY | O_APPEND | O_NONBLOCK | O_NOCTTY | O_CLOEXEC)};
    if (port.d < 0) echouer();
    // One deadline for the whole job, looked at only when a write takes nothing: while bytes are
    // accepted, the loop goes straight on.
    const auto fin = std::chrono::steady_clock::now() + DELAI;
    while (!octets.empty()) {
        const auto ecrits = ::write(port.d, octets.data(), octets.size());
        if (ecrits > 0) {
            octets.remove_prefix(static_cast<std::size_t>(ecrits));
            continue;
        }
        // EAGAIN (no room yet) and EINTR (a signal) are no failures: both go on to the wait below,
        // and the same bytes are tried again.
        if (ecrits < 0 && errno != EAGAIN && errno != EINTR) echouer();
        const auto reste = std::chrono::duration_cast<std::chrono::milliseconds>(fin - std::chrono::steady_clock::now()).count();
        pollfd attendu{port.d, POLLOUT, 0};
        // Zero from poll means that the time ran out. If poll itself fails, the loop goes round
        // and the next write shows what is wrong.
        if (reste <= 0 || ::poll(&attendu, 1, static_cast<int>(reste)) == 0) echouer(ETIMEDOUT);
    }
}

void envoyer_au_systeme(std::string_view octets, const std::string& imprimante, const std::string& titre) {
    // The ticket goes in through standard input, so no temporary file is needed, and the option
    // "raw" keeps CUPS from converting the printer commands.
    const auto r = processus::executer({"lp", "-d", imprimante, "-o", "raw", "-t", titre},
                                       {.delai = DELAI_SYSTEME, .entree = std::string(octets), .environnement = {}});
    if (r.reussi()) return;
    if (r.expire) throw Echec(tr("Le système d'impression ne répond pas."));
    // Code 127 is what a shell gives for an unknown command. The advice to install CUPS is given
    // only if lp can't be found either; otherwise the output of the command is the better
    // explanation.
    if (r.code == 127 && processus::trouver("lp").empty())
        throw Echec(
            tr("La commande « lp » est introuvable : installez CUPS, ou reliez l'imprimante par le réseau ou par son port."));
    const std::string raison(rogner(r.sortie));
    throw Echec(raison.empty() ? tr("Le système d'impression a refusé le ticket.") : raison);
}

std::vector<std::string> lister() {
    // "-e" gives bare names; "-a" is tried when that fails or names nothing. Its lines begin with
    // the name, so the first word serves for both. A timeout or a missing command ends the search
    // at once, since the second option would fare no better.
    for (const char* option : {"-e", "-a"}) {
        const auto r = processus::executer({"lpstat", option}, {.delai = DELAI, .entree = {}, .environnement = {}});
        if (r.expire || r.code == 127) return {};
        std::set<std::string> noms;
        if (r.reussi())
            for (const auto& ligne : decouper(r.sortie, "\n"))
                if (const auto nom = decouper(rogner(ligne), " ").front(); !nom.empty()) noms.insert(nom);
        if (!noms.empty()) return {noms.begin(), noms.end()};
    }
    return {};
}

#endif

// Relies on verifier having run: the port is then within 1 to 65535 and the cast to 16 bits loses
// nothing.
void envoyer_au_reseau(std::string_view octets, const Reglages& reglages) {
    if (const auto erreur =
            reseau::envoyer(reseau::resoudre(reglages.hote), static_cast<std::uint16_t>(reglages.port), octets, DELAI))
        throw std::system_error(erreur);
}

}  // namespace

std::string cible(const Reglages& r) {
    if (r.liaison == RESEAU) return r.hote + ":" + std::to_string(r.port);
    return r.liaison == SYSTEME ? r.imprimante : r.peripherique;
}

// Starts from the defaults and replaces only what it recognises: 40 columns, for instance, is none
// of the known widths and leaves the paper's default. When the file can't be read at all, the
// result has `direct` false, so the station shows PDFs.
Reglages lire() {
    try {
        const FichierIni ini = FichierIni::lire(fichier_preferences());
        const auto majuscule = [&](const char* cle) { return majuscules(ini.texte(SECTION, cle)); };
        Reglages r;
        r.direct = majuscule("mode") == "DIRECT";
        for (const Liaison liaison : {SYSTEME, RESEAU, PERIPHERIQUE})
            if (majuscule("connexion") == LIAISONS[liaison]) r.liaison = liaison;
        r.imprimante = ini.texte(SECTION, "imprimante");
        r.hote = ini.texte(SECTION, "hote");
        r.port = ini.entier(SECTION, "port").value_or(r.port);
        r.peripherique = ini.texte(SECTION, "peripherique");
        if (const int colonnes = ini.entier(SECTION, "colonnes").value_or(0); largeur_connue(colonnes))
            r.papier.colonnes = colonnes;
        if (const auto page = majuscule("page_codes"); page_connue(page)) r.papier.page_codes = page;
        // Cutting and the drawer are on when their key is absent; a value other than "1" turns
        // them off.
        r.papier.couper = ini.texte(SECTION, "couper", "1") == "1";
        r.tiroir = ini.texte(SECTION, "tiroir", "1") == "1";
        return r;
    } catch (const std::exception& e) {
        LOG.avertir("Réglages de l'imprimante à tickets illisibles : %s", {e.what()});
        return {};
    }
}

// The paper is checked even when direct printing is off, the connection only when it is on, and
// then only the fields of the one in use. A station that shows PDFs can thus be saved with an
// empty printer name.
void verifier(const Reglages& r) {
    if (!largeur_connue(r.papier.colonnes) || !page_connue(r.papier.page_codes))
        throw Echec(tr("Largeur ou page de codes inconnue."));
    if (!r.direct) return;
    if (r.liaison == SYSTEME && r.imprimante.empty()) throw Echec(tr("Choisissez l'imprimante à tickets."));
    if (r.liaison == RESEAU && r.hote.empty()) throw Echec(tr("Indiquez l'adresse de l'imprimante."));
    if (r.liaison == RESEAU && (r.port < 1 || r.port > 65535)) throw Echec(tr("Le port va de 1 à 65535."));
    if (r.liaison == PERIPHERIQUE && r.peripherique.empty())
        throw Echec(tr("Indiquez le port ou le périphérique de l'imprimante."));
}

// Checks first, so refused settings leave the file untouched. The fields of all three connections
// are written, whichever is in use, so switching back finds them again.
void enregistrer(const Reglages& r) {
    verifier(r);
    FichierIni::modifier(fichier_preferences(), [&](FichierIni& ini) {
        ini.mettre(SECTION, "mode", r.direct ? "DIRECT" : "PDF");
        ini.mettre(SECTION, "connexion", LIAISONS[r.liaison]);
        ini.mettre(SECTION, "imprimante", r.imprimante);
        ini.mettre(SECTION, "hote", r.hote);
        ini.mettre(SECTION, "port", std::to_string(r.port));
        ini.mettre(SECTION, "peripherique", r.peripherique);
        ini.mettre(SECTION, "colonnes", std::to_string(r.papier.colonnes));
        ini.mettre(SECTION, "page_codes", r.papier.page_codes);
        ini.mettre(SECTION, "couper", r.papier.couper ? "1" : "0");
        ini.mettre(SECTION, "tiroir", r.tiroir ? "1" : "0");
    });
}

std::vector<std::string> installees() {
    return sans_echec("impression.imprimante_tickets", std::vector<std::string>(), lister);
}

void envoyer(std::string_view octets, const Reglages& r, const std::string& titre) {
    verifier(r);
    if (!r.direct) throw Echec(tr("L'impression directe des tickets n'est pas activée sur ce poste."));
    // There is no second attempt after a failure: part of the ticket may already be on paper.
    try {
        if (r.liaison == RESEAU)
            envoyer_au_reseau(octets, r);
        else if (r.liaison == SYSTEME)
            envoyer_au_systeme(octets, r.imprimante, titre);
        else
            ecrire_peripherique(r.peripherique, octets);
    } catch (const std::system_error& e) {
        throw Echec(tr("L'imprimante à tickets « {cible} » ne répond pas : {exc}\nVérifiez qu'elle est allumée et branchée.",
                       {{"cible", cible(r)}, {"exc", en_mots(e.code())}}));
    }
}

// The drawer hangs on the printer, so its pulse travels as a job of its own, with the same checks
// and errors as a ticket.
void ouvrir_tiroir(const Reglages& reglages) {
    envoyer(escpos::impulsion_tiroir(), reglages, tr("Tiroir"));
}

Rouleau page_essai(const Reglages& r) {
    using enum LigneRouleau::Genre;
    using namespace charte_impression;
    // A ruler exactly as long as the chosen width, numbered 1 to 9, then 0, and again: at 32
    // columns it ends in 2. If it runs over onto a second line, the setting is too wide for the
    // paper.
    std::string regle;
    for (int i = 1; i <= r.papier.colonnes; ++i) regle += static_cast<char>('0' + i % 10);
    return {{CENTRE, "Vernalis", "", FN, 13},
            {CENTRE, tr("Essai de l'imprimante à tickets"), "", FB, 9},
            {TRAIT},
            {GAUCHE, regle},
            {PAIRE, tr("{n} caractères par ligne", {{"n", r.papier.colonnes}}), r.papier.page_codes},
            {GAUCHE, "é è ê à ç ù ô î ï É È À Ç °"},
            {PAIRE, tr("Texte en gras"), "12 500", FB, 9},
            {PAIRE, tr("TOTAL TTC"), "1 250 000", FN, 12},
            {TRAIT},
            {CENTRE, tr("Si cette page est lisible et coupée proprement, l'imprimante est bien réglée.")}};
}

}  // namespace imprimante_tickets

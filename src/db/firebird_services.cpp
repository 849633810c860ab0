/*
 * Saves, restores and validates whole bases through Firebird's services manager. Each public
 * function fills in a request and hands it to `executer`, which loads the client, attaches to the
 * manager, starts the action, gathers its output and detaches, turning failures into text in the
 * report. A restore adds a step on each side: it leaves the terminal first, and afterwards checks
 * that the new base is open.
 */
#include "db/firebird_services.h"

#include "base/textes.h"
#include "db/database_worker.h"
#include "db/firebird_api.h"
#include "db/firebird_client.h"
#include "utils/langues.h"

#include <vector>
#ifndef _WIN32
#include <fcntl.h>
#include <sys/ioctl.h>
#include <unistd.h>
#endif

namespace firebird_services {
namespace {

using firebird_api::maitre, firebird_api::Statut;

/// A list of tags and values, as the services manager reads it.
class Demande {
public:
    Demande(Statut& statut, unsigned sorte)
        : statut_(statut),
          liste_(maitre()->getUtilInterface()->getXpbBuilder(&statut, sorte, nullptr, 0)) {}
    ~Demande() { liste_->dispose(); }
    // A copy would dispose of the same builder twice.
    Demande(const Demande&) = delete;
    Demande& operator=(const Demande&) = delete;

    // Returning the request lets calls be chained. Tags are written in the order of the calls, and
    // the action's tag has to come first.
    Demande& mettre(unsigned char etiquette) { return liste_->insertTag(&statut_, etiquette), *this; }
    Demande& mettre(unsigned char etiquette, int valeur) { return liste_->insertInt(&statut_, etiquette, valeur), *this; }
    Demande& mettre(unsigned char etiquette, const std::string& valeur) {
        return liste_->insertString(&statut_, etiquette, valeur.c_str()), *this;
    }
    unsigned taille() const { return liste_->getBufferLength(&statut_); }
    // The bytes belong to the builder, so the request must outlive the call that reads them.
    const unsigned char* octets() const { return liste_->getBuffer(&statut_); }

private:
    Statut& statut_;
    fb::IXpbBuilder* liste_;
};

/// Adds what the engine writes until the action ends.
void suivre(Statut& statut, fb::IService* gestionnaire, std::string& texte) {
    const unsigned char question[] = {isc_info_svc_to_eof};
    std::vector<unsigned char> reponse(32768);
    do {
        gestionnaire->query(&statut, 0, nullptr, sizeof question, question, static_cast<unsigned>(reponse.size()),
                            reponse.data());
        // After the tag come two bytes of length, low byte first, then the text: 44 and 1 give 44
        // + 256 = 300, so the text fills bytes 3 to 302 and the next tag is byte 303.
        const std::size_t longueur = reponse[1] + reponse[2] * 256u;
        texte.append(reinterpret_cast<const char*>(reponse.data() + 3), longueur);
        // Kept in the first byte because `longueur` is out of scope in the loop's condition. A
        // truncated mark means that more text is waiting, so the query is repeated.
        reponse[0] = reponse[3 + longueur];
    } while (reponse[0] == isc_info_truncated);
}

template <typename Remplir>
Rapport executer(const Row& params, Remplir&& remplir) {
    Rapport rapport;
    // Optional because its constructor already calls the client, which has to be loaded first.
    std::optional<Statut> statut;
    fb::IService* gestionnaire = nullptr;
    try {
        firebird_client::preparer_connexion(params);
        statut.emplace();
        Demande acces(*statut, fb::IXpbBuilder::SPB_ATTACH);
        acces.mettre(isc_spb_utf8_filename).mettre(isc_spb_user_name, firebird_client::identifiants(params).texte("user"));
        gestionnaire = maitre()->getDispatcher()->attachServiceManager(&*statut, "service_mgr", acces.taille(), acces.octets());
    } catch (const std::exception& e) {
        // Nothing is attached yet, so there is nothing to detach.
        return {false, tr("Gestionnaire de services Firebird indisponible : {exc}", {{"exc", e.what()}})};
    }
    try {
        Demande action(*statut, fb::IXpbBuilder::SPB_START);
        remplir(action);
        gestionnaire->start(&*statut, action.taille(), action.octets());
        suivre(*statut, gestionnaire, rapport.texte);
        rapport.reussi = true;
    } catch (const std::exception& e) {
        // What the engine wrote before failing is kept, with the error on a line of its own. The
        // manager is still detached below.
        rapport.texte += (rapport.texte.empty() ? "" : "\n") + tr("ERREUR : {exc}", {{"exc", e.what()}});
    }
    try {
        gestionnaire->detach(&*statut);
    } catch (const std::exception&) {
        // A successful detach gives up the reference itself; after a failed one it is still held
        // and has to be released here.
        gestionnaire->release();
    }
    rapport.texte = rogner(remplacer(rapport.texte, "\r", ""));
    return rapport;
}

}  // namespace

Rapport sauvegarder(const Row& params, const std::string& vers, bool structure_seule) {
    return executer(params, [&](Demande& action) {
        action.mettre(isc_action_svc_backup).mettre(isc_spb_dbname, firebird_client::dsn(params)).mettre(isc_spb_bkp_file, vers);
        if (structure_seule) action.mettre(isc_spb_options, isc_spb_bkp_metadata_only);
        action.mettre(isc_spb_verbose);
    });
}

/// The engine would ask there for the rest of a backup that is cut short, and wait for ever. It tries the terminal of the
/// program, then its input.
static void quitter_le_terminal() {
#ifndef _WIN32
    const int terminal = ::open("/dev/tty", O_RDWR | O_CLOEXEC), rien = ::open("/dev/null", O_RDWR | O_CLOEXEC);
    if (terminal >= 0 && ::getsid(0) != ::getpid()) ::ioctl(terminal, TIOCNOTTY);  // the leader would take its session along
    // Only a terminal is replaced; a pipe or a file stays as input. The duplicate remains open
    // after `rien` is closed.
    if (rien >= 0 && ::isatty(STDIN_FILENO)) ::dup2(rien, STDIN_FILENO);
    for (const int fd : {terminal, rien})
        if (fd >= 0) ::close(fd);
#endif
}

Rapport restaurer(const std::string& depuis, const Row& params) {
    quitter_le_terminal();
    Rapport rapport = executer(params, [&](Demande& action) {
        action.mettre(isc_action_svc_restore).mettre(isc_spb_bkp_file, depuis);
        action.mettre(isc_spb_dbname, firebird_client::dsn(params)).mettre(isc_spb_options, isc_spb_res_create);
        action.mettre(isc_spb_verbose);
    });
    // The engine says nothing of a backup that is cut short: it only leaves the new base closed to others.
    try {
        // The check is skipped after a failed restore, so a base that already had this name isn't
        // deleted. Mode 0 means open to everybody. The worker is a temporary that ends with this
        // condition, before the base is removed below.
        if (rapport.reussi &&
            DatabaseWorker(Moteur::FIREBIRD, params).fetch_scalar("SELECT MON$SHUTDOWN_MODE FROM MON$DATABASE").entier() != 0) {
            rapport = {false, rapport.texte + "\n" + tr("ERREUR : {exc}", {{"exc", tr("la sauvegarde est incomplète")}})};
            DatabaseWorker::supprimer_base(Moteur::FIREBIRD, params);
        }
    } catch (const std::exception& e) {
        // A restored base that can't be checked is reported as a failure too.
        rapport = {false, rapport.texte + "\n" + tr("ERREUR : {exc}", {{"exc", e.what()}})};
    }
    return rapport;
}

Rapport valider(const Row& params) {
    return executer(params, [&](Demande& action) {
        action.mettre(isc_action_svc_validate).mettre(isc_spb_dbname, firebird_client::dsn(params));
    });
}

}  // namespace firebird_services

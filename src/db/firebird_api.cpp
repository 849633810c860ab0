#include "db/firebird_api.h"

#include "base/bibliotheque.h"
#include "db/database_worker.h"
#include "db/firebird_client.h"
#include "db/pilote.h"

#include <csignal>

namespace firebird_api {

/// At its first connection the client takes the signals that end a program, which would then live on without its base.
/// One to nowhere makes it take them now, and they are given back for good. It concerns the network alone: the engine that runs
/// inside a program shares its locks with all others of the machine, and has no place in one that needs a server.
static void garder_les_signaux([[maybe_unused]] fb::IMaster* maitre) {
#ifndef _WIN32
    struct sigaction fin{}, interruption{};
    ::sigaction(SIGTERM, nullptr, &fin);
    ::sigaction(SIGINT, nullptr, &interruption);
    fb::CheckStatusWrapper statut(maitre->getStatus());
    const std::string dpb =
        std::string{isc_dpb_version1, isc_dpb_config, static_cast<char>(PAR_LE_RESEAU.size())}.append(PAR_LE_RESEAU);
    maitre->getDispatcher()->attachDatabase(&statut, "inet://127.0.0.1:1/", static_cast<unsigned>(dpb.size()),
                                            reinterpret_cast<const unsigned char*>(dpb.data()));
    statut.dispose();
    ::sigaction(SIGTERM, &fin, nullptr);
    ::sigaction(SIGINT, &interruption, nullptr);
#endif
}

fb::IMaster* maitre() {
    static fb::IMaster* const unique = [] {
        fb::IMaster* ISC_EXPORT (*obtenir)() = nullptr;
        firebird_client::bibliotheque().trouver(obtenir, "fb_get_master_interface");
        fb::IMaster* const m = obtenir();
        garder_les_signaux(m);
        return m;
    }();
    return unique;
}

static ErreurBase::Genre classer(ISC_STATUS code) {
    switch (code) {
        case isc_foreign_key:
        case isc_foreign_key_target_doesnt_exist:
        case isc_foreign_key_references_present: return ErreurBase::REFERENCE;
        case isc_unique_key_violation:
        case isc_no_dup: return ErreurBase::DOUBLON;
        case isc_lock_conflict:
        case isc_lock_timeout:
        case isc_deadlock:
        case isc_update_conflict: return ErreurBase::OCCUPEE;
        case isc_except:
        case isc_except2:
        case isc_check_constraint: return ErreurBase::REFUSEE;
        case isc_io_error:
        case isc_login:
        case isc_unavailable:
        case isc_shutdown:
        case isc_att_shutdown:
        case isc_connect_reject:
        case isc_conn_lost:
        case isc_lost_db_connection:
        case isc_bad_db_format:
        case isc_network_error:
        case isc_net_connect_err:
        case isc_net_read_err:
        case isc_net_write_err:
        case isc_req_sync: return ErreurBase::CONNEXION;  // half an answer: the server died as it gave it
        default: return ErreurBase::AUTRE;
    }
}

void Statut::echouer() {
    std::vector<long> codes;
    std::vector<std::string> textes;  // the arguments
    for (const ISC_STATUS* s = status->getErrors(); *s != isc_arg_end;) {
        const ISC_STATUS sorte = *s++;
        if (sorte == isc_arg_gds) codes.push_back(static_cast<long>(*s));
        if (sorte == isc_arg_string || sorte == isc_arg_interpreted) textes.emplace_back(reinterpret_cast<const char*>(*s));
        if (sorte == isc_arg_cstring) ++s;
        ++s;
    }
    // The schema's own words follow the name of the exception.
    if (codes.front() == isc_except && textes.size() > 1) throw ErreurBase(ErreurBase::REFUSEE, textes[1], codes);
    char texte[4096];
    maitre()->getUtilInterface()->formatStatus(texte, sizeof texte, status);
    if (disque_plein::est_dit(texte)) throw disque_plein::erreur();
    if (codes.front() == isc_read_only_database) throw lecture_seule();
    const ErreurBase::Genre genre = classer(codes.front());
    perdue_ = perdue_ || genre == ErreurBase::CONNEXION;
    // Where it happened in a block that was put together here tells nobody anything.
    std::string_view dit = texte;
    dit = dit.substr(0, dit.find("At block line"));
    dit = dit.substr(0, dit.find_last_not_of("\n-") + 1);
    throw ErreurBase(genre, !garde ? std::string(dit) : garde->a_coupe() ? Garde::message() : en_clair(genre, dit), codes);
}

}  // namespace firebird_api

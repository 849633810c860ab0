/*
 * Sends one fixed datagram to other stations and listens for the same one. `ecouter` opens the
 * receiving socket, then starts a thread that raises `recu_` when exactly that mark arrives;
 * `a_recu` reads the flag and lowers it, so several signals between two calls count as one.
 * `emettre` opens a socket of its own and needs no listening. The running thread is what tells
 * that the object listens.
 */
#include "services/postes/signal_reseau.h"

#include "services/droits/canaux.h"
#include "utils/fils.h"
#include "utils/journal.h"

static const Journal LOG("postes.signal");
static constexpr std::string_view MARQUE = "VERNALIS-SIGNAL-1";

static bool de_la_machine(const std::string& adresse) {
    return adresse.starts_with("127.");
}

SignalReseau::SignalReseau(std::uint16_t port, std::vector<std::string> destinations)
    : port_(port),
      destinations_(std::move(destinations)) {}

bool SignalReseau::ecouter() {
    if (a_l_ecoute()) return true;
    try {
        // An empty list means the whole network, yet `all_of` is true of it: hence the first test.
        const bool entre_nous = !destinations_.empty() && std::all_of(destinations_.begin(), destinations_.end(), de_la_machine);
        if (const auto ici = reseau::adresse_locale(); !entre_nous && !ici.empty() && canaux::est_distant(ici))
            throw std::runtime_error("adresse publique " + ici);
        prise_.emplace(entre_nous ? "127.0.0.1" : "0.0.0.0", port_);
    } catch (const std::exception& e) {
        LOG.avertir("Signal réseau : écoute impossible sur le port %s (%s)", {port_, e.what()});
        return false;
    }
    fil_ = lancer_fil("signal-reseau", [this](std::stop_token arret) {
        while (!arret.stop_requested())
            if (prise_->recevoir(std::chrono::seconds(1)) == MARQUE) recu_ = true;
    });
    return true;
}

void SignalReseau::arreter() {
    if (!a_l_ecoute()) return;
    // The stop is asked before the wait is interrupted, so that the thread finds it set on waking.
    // The socket goes last, since the thread uses it until joined.
    fil_.request_stop();
    prise_->interrompre();
    fil_.join();
    prise_.reset();
}

bool SignalReseau::emettre() const {
    auto destinations = destinations_;
    if (destinations.empty()) {
        destinations = {"255.255.255.255"};
        // Some systems send that one out of a single interface, which need not be the office's.
        if (const auto ici = reseau::adresse_locale(); !ici.empty() && !de_la_machine(ici))
            destinations.push_back(ici.substr(0, ici.rfind('.')) + ".255");
    }
    try {
        const reseau::Udp prise;
        // `count_if` tries each address, where `any_of` would stop at the first success.
        const auto partis = std::count_if(destinations.begin(), destinations.end(),
                                          [&](const auto& adresse) { return prise.envoyer(adresse, port_, MARQUE); });
        return partis > 0;
    } catch (const std::exception&) {
        ignoree("postes.signal");
        return false;
    }
}

SignalReseau& signal_reseau() {
    static SignalReseau du_programme;
    return du_programme;
}

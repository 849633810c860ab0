#pragma once
// Wakes the other stations of the local network, so that they read the base at once instead of a little later. The
// signal says nothing and names no base: losing one, or receiving one of a stranger, costs a delay or a reading.

#include "utils/reseau.h"

#include <atomic>
#include <thread>

class SignalReseau {
public:
    static constexpr std::uint16_t PORT = 47873;

    /// Speaks to every station of the network, unless told other addresses; with those of this machine alone it
    /// listens to nobody else either.
    explicit SignalReseau(std::uint16_t port = PORT, std::vector<std::string> destinations = {});
    ~SignalReseau() { arreter(); }

    /// False, with a warning in the log, when the port is refused or this machine has a public address.
    bool ecouter();
    bool a_l_ecoute() const { return fil_.joinable(); }
    void arreter();

    /// Whether signals came since the last call.
    bool a_recu() { return recu_.exchange(false); }
    /// False when nothing left.
    bool emettre() const;

private:
    const std::uint16_t port_;
    const std::vector<std::string> destinations_;
    std::atomic<bool> recu_ = false;
    std::optional<reseau::Udp> prise_;
    std::jthread fil_;
};

/// Of this program.
SignalReseau& signal_reseau();

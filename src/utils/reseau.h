#pragma once
// The network as a station sees it: its name, addresses, and short messages between neighbours.

#include <array>
#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

namespace reseau {

/// An IPv6 address, in network order; an IPv4 one lies in its last four bytes, after ::ffff.
using Adresse = std::array<unsigned char, 16>;
/// Reads "192.168.1.20" or "fe80::1%eth0"; nothing when the text is no address.
std::optional<Adresse> lire_adresse(std::string_view texte);

/// Every address of a host; none when its name can't be resolved. May wait for the system's resolver.
std::vector<Adresse> resoudre(const std::string& hote);

/// Tries a TCP port and closes it again. The error is that of the last address; `timed_out` when none came in time.
std::error_code joindre(const std::vector<Adresse>& adresses, std::uint16_t port, std::chrono::milliseconds delai);

/// Sends all of it to a TCP port that answers nothing, such as a printer's: as long again after the connection.
std::error_code envoyer(const std::vector<Adresse>& adresses, std::uint16_t port, std::string_view octets,
                        std::chrono::milliseconds delai);

/// Whether the other end of a TCP connection, given as the system knows it, still has it open.
bool est_reliee(std::uintptr_t prise);

/// Whether a host is this machine, by its name or address alone: what is said to it leaves no cable.
bool est_ce_poste(std::string_view hote);
/// The name of this machine, "poste" when it has none.
std::string nom_machine();
/// The IPv4 address of this machine on its local network; empty without one.
std::string adresse_locale();

/// A UDP socket over IPv4, allowed to broadcast. What can't be sent is lost, as on any network.
class Udp {
public:
    /// Only sends; or listens to a port that other programs may share, on one address of this machine or, with
    /// "0.0.0.0", on all. Both throw std::system_error.
    Udp();
    Udp(const std::string& adresse, std::uint16_t port);
    ~Udp();

    bool envoyer(const std::string& adresse, std::uint16_t port, std::string_view octets) const;
    /// The next message; nothing when none comes in time.
    std::optional<std::string> recevoir(std::chrono::milliseconds delai) const;
    /// Ends the wait of another thread.
    void interrompre() const;

private:
    std::unique_ptr<class Prise> prise_;
};

}  // namespace reseau

#pragma once
// Whoever waits for a server on the thread of the windows stands still, and they with him: nobody could tell a late answer from a
// program that hangs. A program with windows says here how they live on meanwhile (`ui/outils/patienter.h`). What they ask the
// base while they do is refused: the connection is in the middle of an answer.

#include <functional>
#include <mutex>
#include <optional>
#include <type_traits>

namespace attente_serveur {

/// Runs a call that waits for a server, on whatever thread it likes, and returns when it has ended. Null without windows.
inline void (*des_fenetres)(const std::function<void()>& appel) = nullptr;
/// Whether the calling thread draws its windows meanwhile.
inline thread_local bool en_cours = false;

template <typename Appel>
auto pendant(bool a_distance, Appel&& appel) -> std::invoke_result_t<Appel&> {
    if (!a_distance || !des_fenetres) return appel();
    if constexpr (std::is_void_v<std::invoke_result_t<Appel&>>) {
        des_fenetres(appel);
    } else {
        std::optional<std::invoke_result_t<Appel&>> rendu;
        des_fenetres([&] { rendu.emplace(appel()); });
        return std::move(*rendu);
    }
}

/// Of a connection, for one operation at a time.
class Verrou : public std::recursive_mutex {
public:
    void lock();
};

}  // namespace attente_serveur

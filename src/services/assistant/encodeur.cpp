/*
 * Holds the process's one encoder behind a mutex; callers get a shared_ptr, so an encoder in use
 * outlives its replacement.
 */
#include "services/assistant/encodeur.h"

#include <mutex>

namespace assistant {
namespace {

std::mutex verrou;
std::shared_ptr<const Encodeur> installe;

}  // namespace

std::shared_ptr<const Encodeur> Encodeur::actuel() {
    const std::lock_guard tenu(verrou);
    return installe;
}

void Encodeur::installer(std::shared_ptr<const Encodeur> encodeur) {
    const std::lock_guard tenu(verrou);
    installe = std::move(encodeur);
}

}  // namespace assistant

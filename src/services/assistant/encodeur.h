#pragma once
// Sentences as directions: two that mean the same point nearly the same way. Where a station has one, the assistant proposes
// subjects by what a question means, and not by its words alone. It never answers by it: no figure comes from a resemblance.

#include <memory>
#include <string>
#include <vector>

namespace assistant {

class Encodeur {
public:
    virtual ~Encodeur() = default;
    /// One for each text, of length 1. Several threads may ask at once.
    virtual std::vector<std::vector<float>> vecteurs(const std::vector<std::string>& textes) const = 0;

    /// That of this station; null without one, as the program is delivered.
    static std::shared_ptr<const Encodeur> actuel();
    static void installer(std::shared_ptr<const Encodeur> encodeur);
};

}  // namespace assistant

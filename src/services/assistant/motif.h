#pragma once
// A pattern over a text, with named groups. Its work is limited: no question, however odd, holds up the program.

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class Motif {
public:
    enum Casse { EXACTE, INDIFFERENTE };

    /// Throws std::invalid_argument for a pattern that can't be read.
    explicit Motif(const std::string& texte, Casse casse = EXACTE);
    ~Motif();
    Motif(Motif&&) noexcept;
    Motif& operator=(Motif&&) noexcept;

    struct Trouve {
        std::size_t debut = 0, fin = 0;
        std::map<std::string, std::string, std::less<>> groupes = {};  // those that took part

        /// Empty for one that did not.
        std::string operator[](std::string_view groupe) const;
    };
    std::optional<Trouve> chercher(std::string_view texte, std::size_t depuis = 0) const;
    std::vector<Trouve> tous(std::string_view texte) const;
    /// The whole text is such.
    std::optional<Trouve> entier(std::string_view texte) const;
    /// Each place where it stands, replaced; "{nom}" is what the group of that name holds, nothing where it took no part.
    std::string remplacer(std::string_view texte, std::string_view par) const;

private:
    struct Compile;
    std::unique_ptr<Compile> compile_;
};

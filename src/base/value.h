#pragma once
// One value as a database column, a form field or a message field holds it:
// nothing, a whole number, a real number, text (UTF-8) or bytes.

#include <concepts>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

using Octets = std::vector<unsigned char>;

/// What is known later, as the key of a row on its way to a server: who looks at such a value waits for it, who hands it on
/// does not.
class ValeurAttendue {
public:
    virtual ~ValeurAttendue() = default;
    virtual const class Value& donner() = 0;
};

class Value {
public:
    Value() = default;
    Value(std::nullptr_t) {}
    template <std::integral T>
    Value(T n) : v_(static_cast<std::int64_t>(n)) {}
    template <std::floating_point T>
    Value(T x) : v_(static_cast<double>(x)) {}
    Value(std::string texte) : v_(std::move(texte)) {}
    Value(std::string_view texte) : v_(std::string(texte)) {}
    Value(const char* texte) : v_(std::string(texte)) {}
    Value(Octets octets) : v_(std::move(octets)) {}
    Value(std::shared_ptr<ValeurAttendue> attendue) : v_(std::move(attendue)) {}

    bool est_null() const { return genre() == 0; }
    bool est_entier() const { return genre() == 1; }
    bool est_reel() const { return genre() == 2; }
    bool est_nombre() const { return est_entier() || est_reel(); }
    bool est_texte() const { return genre() == 3; }
    bool est_octets() const { return genre() == 4; }
    /// Null, or a text of nothing but blanks.
    bool est_vide() const;

    /// The value as text: numbers in plain notation, `defaut` for null.
    std::string texte(std::string_view defaut = {}) const;
    /// The value as a number: a text counts when all of it reads as one (decimal point, no thousands);
    /// anything else gives `defaut`. `entier` truncates toward zero.
    std::int64_t entier(std::int64_t defaut = 0) const;
    double reel(double defaut = 0) const;
    /// A flag: any number but 0.
    bool vrai() const { return reel() != 0; }

    /// The text itself without a copy, empty when the value is no text.
    std::string_view vue() const;
    /// The bytes themselves, or those of a text.
    Octets octets() const;

    /// Same kind and same content; a whole number equals the real number of the same size.
    friend bool operator==(const Value& a, const Value& b);

    /// Where the value comes from when it is one that is waited for; null for any other.
    const ValeurAttendue* attendue() const { return v_.index() == 5 ? std::get<5>(v_).get() : nullptr; }

private:
    using Contenu = std::variant<std::monostate, std::int64_t, double, std::string, Octets, std::shared_ptr<ValeurAttendue>>;
    const Contenu& v() const { return v_.index() == 5 ? std::get<5>(v_)->donner().v_ : v_; }
    std::size_t genre() const { return v().index(); }

    Contenu v_;
};

#pragma once
// A scanner types like a keyboard, only faster than any hand, and ends with Enter. A slow one is still quicker over a whole code.

#include <wx/string.h>
#include <optional>
#include <string>
#include <string_view>

class wxKeyEvent;
class wxTextEntry;

/// Keys that follow each other too fast for fingers.
class Rafale {
public:
    struct Rythme {
        long entre_touches, avant_entree;  // at most, in milliseconds
        std::size_t minimum;               // signs of the shortest text
    };
    static constexpr std::size_t CODE_BARRES = 8;  // signs of the shortest one
    /// That of a scanner, or of another hand.
    Rafale() = default;
    explicit Rafale(Rythme rythme) : rythme_(rythme) {}

    /// Milliseconds, by the clock of the keyboard. True when this key begins another text.
    bool frapper(wxChar caractere, long instant);
    /// What was scanned, once Enter follows as fast; empty for what somebody typed.
    std::string finir(long instant);
    /// Each key of a window where no field has the keyboard: at Enter, what was scanned. A button or a row would take this Enter.
    std::string suivre(const wxKeyEvent& touche);

private:
    long pas() const;

    std::optional<Rythme> rythme_;
    wxString texte_;
    long premier_ = 0, dernier_ = 0, pause_ = 0;  // the longest one between two keys
};

/// Whether a text is a barcode, of an article that is known or not.
bool est_code_barres(std::string_view texte);

/// What is scanned while a field waits for something else, a quantity say.
///
///     scan_.frapper(champ, touche);                                            // each key, before the field has it
///     if (est_article(scan_.lu(champ, entree))) scan_.effacer(champ);          // at Enter
class ScanEgare {
public:
    /// True when this key begins another text.
    bool frapper(const wxTextEntry& champ, const wxKeyEvent& touche);
    /// What was scanned into the field just before this Enter; empty for what somebody typed.
    std::string lu(const wxTextEntry& champ, const wxKeyEvent& entree);
    /// Whether the field held something before.
    bool par_dessus() const { return !avant_.empty(); }
    /// The field says again what it said before.
    void effacer(wxTextEntry& champ) const;

private:
    Rafale rafale_;
    wxString avant_;
    long debut_ = 0;
};

#pragma once
// A scanner types like a keyboard, only faster than any hand, and ends with Enter.

#include <wx/string.h>
#include <string>

/// Keys that follow each other too fast for fingers.
class Rafale {
public:
    struct Rythme {
        long entre_touches, avant_entree;  // at most, in milliseconds
        std::size_t minimum;               // signs of the shortest text
    };
    explicit Rafale(Rythme rythme) : rythme_(rythme) {}
    Rafale();

    /// Milliseconds, by the clock of the keyboard. True when this key begins another text.
    bool frapper(wxChar caractere, long instant);
    /// What was scanned, once Enter follows as fast; empty for what somebody typed.
    std::string finir(long instant);

private:
    Rythme rythme_;
    wxString texte_;
    long dernier_ = 0;
};

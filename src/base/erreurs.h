#pragma once
// Errors that a person may read. Every refusal of a domain derives from `ErreurMetier`: its message is
// translated and ready to show, so a screen catches one type and shows `what()`.

#include <stdexcept>
#include <string>

class ErreurMetier : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

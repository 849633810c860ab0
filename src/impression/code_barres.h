#pragma once
// Barcodes: which bars write a code. EAN-13 and EAN-8 are numbers with their check digit; Code 128 takes any ASCII text.

#include <optional>
#include <string>
#include <string_view>

/// Widths in modules, from left to right: bar, gap, bar, gap …
struct CodeBarres {
    std::string largeurs;  // a digit each

    int modules() const;

    /// `type` is "EAN13", "EAN8" or "CODE128". What an EAN can't write comes as Code 128; nothing when that can't either.
    static std::optional<CodeBarres> coder(std::string_view code, std::string_view type);
};

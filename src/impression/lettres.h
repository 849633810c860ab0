#pragma once
// Amounts in words, as invoices, receipts and payslips end with them.

#include <cstdint>
#include <string>
#include <string_view>

namespace lettres {

/// A whole number in capitals: "UN MILLION DEUX CENT CINQUANTE MILLE", "MOINS DOUZE".
std::string en_francais(std::int64_t n);
std::string en_anglais(std::int64_t n);

/// The nearest whole amount in the print language, and its currency: "MILLE CINQ CENT FRANCS CFA". `symbole` is the
/// company's, empty for the CFA franc.
std::string montant(double montant, std::string_view symbole);

}  // namespace lettres

#pragma once
// A trading company after five busy years, for measures on a base of real size: 1,000,000 documents, 3,000,000
// lines with their taxes and stock movements, payments, 50,000 articles, 20,000 clients. Numbers, totals, stock and
// average costs agree with one another as if the program had written them.

#include <filesystem>

namespace grande_base {

/// The base, made in a few minutes when it is not there yet and kept in the user's cache (or in the folder that
/// VERNALIS_MESURES names). Measures may write to it; what they leave stays for the next run. VERNALIS_STATISTIQUES says what the
/// engine believes of it at first: "aucunes", "anciennes" (those of a hundred documents) or "fraiches".
std::filesystem::path chemin(int documents = 1'000'000);

}  // namespace grande_base

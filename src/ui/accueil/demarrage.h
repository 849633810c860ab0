#pragma once
// The life of a program with windows, from `main` to its end.

#include <string_view>

struct Produit;

namespace demarrage {

/// All of `main`: runs one product of the suite and gives the exit code. The first argument that is no option names a
/// data file to open. With `--essai` it opens a company of its own in VERNALIS_DONNEES and its window, unseen, and ends: 0 when
/// that went well.
int executer(const Produit& produit, int argc, char** argv);

/// Notes how long a step of the start took: never a name or a path of the user.
void etape(std::string_view nom);
/// The same once the window that is being shown has been drawn, and waits for its user.
void etape_affichee(std::string_view nom);

/// Once the program has ended, which it is about to do, it starts again with the same arguments.
void relancer_ensuite();
/// Ends the program now, without asking open windows anything: what has to be left behind was left. `relancer` starts it
/// again with the same arguments.
[[noreturn]] void terminer(bool relancer);

}  // namespace demarrage

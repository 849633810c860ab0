// What the whole program does at every turn: translate a label, read a column, note a line nobody asked for.

#include "base/nombres.h"
#include "base/row.h"
#include "mesure.h"
#include "utils/journal.h"
#include "utils/langues.h"

int main() {
    const Row client = {
        {"id", 7}, {"code", "CL0007"}, {"raison_sociale", "Garage du Port"}, {"ville", "Libreville"}, {"encours", 12500.5}};
    static const Journal LOG("mesure");

    nanosecondes("tr_francais", [] { garder(tr("Enregistrer")); });
    nanosecondes("colonne", [&] { garder(client.reel("encours")); });
    nanosecondes("arrondi", [] { garder(arrondi(1234.565, 2)); });
    nanosecondes("ligne_sous_le_seuil", [] { LOG.debogue("%s", {42}); });
}

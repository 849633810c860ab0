#include "aide/dossier.h"
#include "config/chemins.h"

#include <gmock/gmock.h>
#include <cstdlib>

int main(int argc, char** argv) {
    chemins::initialiser();
    // Nor touches the passwords of the user: they see a credential store only beside one of their own.
    if (!std::getenv("VERNALIS_TROUSSEAU")) setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
    // No test writes into the source tree, not even one without a folder of its own.
    const DossierDeTest commun;
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}

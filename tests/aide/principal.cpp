#include "aide/dossier.h"
#include "config/chemins.h"
#include "utils/affichage.h"

#include <gmock/gmock.h>
#include <cstdlib>

/// Each test writes amounts as a company in francs does, whatever the one before it opened.
class Francs : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override { affichage::regler(0, "FCFA"); }
};

int main(int argc, char** argv) {
    chemins::initialiser();
    // Nor touches the passwords of the user: they see a credential store only beside one of their own.
    if (!std::getenv("VERNALIS_TROUSSEAU")) setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
    // No test writes into the source tree, not even one without a folder of its own.
    const DossierDeTest commun;
    testing::InitGoogleMock(&argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new Francs);
    return RUN_ALL_TESTS();
}

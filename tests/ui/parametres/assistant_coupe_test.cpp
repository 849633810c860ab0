/*
 * Puts a relay between the setup assistant and a MySQL server, silences it halfway, and checks
 * that the assistant refuses to go on instead of closing, then reaches its end with the typed name
 * intact once the link answers again.
 */
#include "aide/base_de_test.h"
#include "aide/relais_de_test.h"
#include "aide_ui/interface.h"
#include "db/garde.h"
#include "ui/outils/formulaire.h"
#include "ui/parametres/assistant_dialog.h"

TEST_F(TestInterface, une_coupure_ne_ferme_pas_l_assistant_et_ne_perd_rien) {
    if (BaseDeTest::serveur(Moteur::MYSQL).empty()) GTEST_SKIP();
    BaseDeTest base(Moteur::MYSQL, BaseDeTest::SOCIETE);
    RelaisDeTest relais(base.params());
    DatabaseWorker db(Moteur::MYSQL, relais.params);
    AssistantDialog assistant(nullptr, db);
    const auto nom = [&] { return dynamic_cast<FormField*>(nommes(assistant, "Raison sociale *").at(0)->GetParent()); };
    presser(assistant, "Suivant  ▶");
    nom()->mettre("Quincaillerie du Port");
    relais.muet = true;
    dans_la_modale([&](wxDialog&) {
        const auto finie = [&] { return nommes(assistant, "✓  Terminer").at(0)->IsShown(); };
        bool refuse = false;
        // Armed before the presses, because the refusal opens from inside one of them and holds it
        // until EndModal.
        dans_la_modale([&](wxDialog& refus) { refuse = true, refus.EndModal(wxID_OK); });
        while (!refuse && !finie()) presser(assistant, "Suivant  ▶");
        EXPECT_TRUE(refuse);
        relais.muet = false;
        // Until the guard stops counting the server as mute, further presses could be refused
        // again.
        attendre([&] { return !Garde::est_muet(Moteur::MYSQL, relais.params); });
        for (int i = 0; i < 12 && !finie(); ++i) presser(assistant, "Suivant  ▶");
        EXPECT_TRUE(finie());
        EXPECT_EQ(nom()->valeur(), "Quincaillerie du Port");
        assistant.EndModal(wxID_CANCEL);
    });
    assistant.ShowModal();
}

/*
 * Follows a phone through the mobile devices dialog, from pairing to revocation, with a real
 * gateway running. The fixture gives the gateway a port in user.ini before a test starts it and
 * stops it afterwards. The phone itself is played by appairer, which takes the code shown on
 * screen and writes to the base through a second connection, so the dialog has to find the new
 * device there.
 */
#include "ui/passerelle/appareils_mobiles_dialog.h"

#include "aide/base_de_test.h"
#include "aide_ui/capture.h"
#include "aide_ui/interface.h"
#include "base/ini.h"
#include "config/chemins.h"
#include "passerelle/appareils.h"
#include "passerelle/passerelle.h"
#include "ui/passerelle/fenetres_mobiles.h"

#include <random>
#include <regex>

using testing::HasSubstr;

namespace {

class AppareilsMobiles : public TestInterface {
protected:
    AppareilsMobiles() {
        connecter("admin");
        // One of its own: a gateway may be at work on this machine. From 32768 on the system gives them to connections.
        const int port = 20000 + std::random_device()() % 12000;
        // The remainder keeps the port between 20000 and 31999.
        FichierIni::modifier(user_data_path("config/user.ini"),
                             [&](FichierIni& ini) { ini.mettre("passerelle", "port", std::to_string(port)); });
    }
    // The body of a destructor runs before the members are destroyed, so the gateway stops while
    // the base still exists.
    ~AppareilsMobiles() override { passerelle::arreter(); }

    /// A phone that took a code, as the gateway's own connection writes it.
    void appairer(const std::string& code, const char* nom) {
        appareils::appairer(*base.ouvrir(), code, nom, "android", "192.168.1.7");
    }
    bool actif(wxWindow& fenetre, const char* bouton) { return nommes(fenetre, bouton).front()->IsEnabled(); }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
};

}  // namespace

TEST_F(AppareilsMobiles, un_telephone_s_ajoute_se_choisit_et_se_revoque) {
    passerelle::demarrer(db);
    AppareilsMobilesDialog dialogue(nullptr, db);
    montrer(dialogue);
    laisser_faire();
    EXPECT_THAT(textes(dialogue), HasSubstr("Passerelle en marche : https://"));

    dans_la_modale([&](wxDialog& ajout) {
        std::smatch code;
        const std::string affiche = textes(ajout);
        ASSERT_TRUE(std::regex_search(affiche, code, std::regex("[A-Z2-9]{4}-[A-Z2-9]{4}")));
        appairer(code.str(), "Tecno de Koffi");
        // Nothing here closes the window that shows the code: it must notice the pairing by
        // itself, then this answers the notice that follows.
        dans_la_modale([](wxDialog& fait) { fait.EndModal(wxID_OK); });
    });
    presser(dialogue, "Ajouter un téléphone...");
    laisser_faire();
    if (const char* dossier = std::getenv("CAPTURES")) capturer(dialogue, std::string(dossier) + "/appareils.png");

    auto* liste = premier<TbListCtrl>(dialogue);
    ASSERT_EQ(liste->GetItemCount(), 1);
    EXPECT_FALSE(actif(dialogue, "Révoquer"));
    liste->selectionner(0);
    laisser_faire();
    EXPECT_TRUE(actif(dialogue, "Révoquer"));
    // A phone still allowed in can be revoked but not deleted.
    EXPECT_FALSE(actif(dialogue, "Supprimer"));
    dans_la_modale([](wxDialog& question) { question.EndModal(wxYES); });
    presser(dialogue, "Révoquer");
    EXPECT_EQ(appareils::tous(db).front().texte("statut"), appareils::REVOQUE);
}

/*
 * Runs the search for updates against a test mirror and checks what the user sees: a box or window
 * when he asked, a toast or nothing when the search is silent. The answer comes after the call
 * that starts the search has returned, so the tests start it and then wait on the text, the
 * mirror's count of requests or the window's end.
 */
#include "aide/miroir_de_test.h"
#include "aide_ui/interface.h"
#include "config/user_prefs.h"
#include "ui/accueil/main_frame.h"
#include "ui/outils/toast.h"
#include "utils/http.h"

using testing::HasSubstr;

namespace {

class RechercheDeMaj : public TestInterface {
protected:
    RechercheDeMaj() { montrer(fenetre); }

    /// The texts of the box or window that the next search opens.
    std::string reponse() {
        std::string vu;
        dans_la_modale([&](wxDialog& d) {
            vu = textes(d);
            d.EndModal(wxID_CANCEL);
        });
        fenetre.navigate("mises_a_jour");
        attendre([&] { return !vu.empty(); });
        return vu;
    }
    static std::string textes(wxWindow& dans) {
        std::string tous;
        for (wxWindow* enfant : dans.GetChildren())
            tous += (dynamic_cast<wxStaticText*>(enfant) ? en_utf8(enfant->GetLabel()) + " " : "") + textes(*enfant);
        return tous;
    }
    static ui::Toast* annonce() {
        for (wxWindow* fenetre : wxTopLevelWindows)
            if (auto* toast = dynamic_cast<ui::Toast*>(fenetre)) return toast;
        return nullptr;
    }
    std::string etat() const { return en_utf8(fenetre.GetStatusBar()->GetStatusText(0)); }

    MiroirDeTest miroir;
    UserPrefs prefs;
    // Declared after the preferences because members are built in that order and the window takes
    // them. It is held by reference: wxWidgets destroys it once it is closed.
    MainFrame& fenetre = *new MainFrame(nullptr, prefs);
};

}  // namespace

TEST_F(RechercheDeMaj, repond_toujours_a_qui_la_demande) {
    EXPECT_THAT(reponse(), HasSubstr("Aucun serveur de mise à jour n'a pu être joint."));
    EXPECT_THAT(etat(), HasSubstr("Recherche de mises à jour impossible"));
    miroir.publier("0.9", "paquet");
    EXPECT_THAT(reponse(), HasSubstr("Vernalis est à jour (version "));
    miroir.publier("99.1", "paquet");
    EXPECT_THAT(reponse(), HasSubstr("Vernalis 99.1 est disponible"));
}

TEST_F(RechercheDeMaj, silencieuse_n_annonce_qu_une_mise_a_jour) {
    const std::string avant = etat();
    const auto chercher = [&](std::size_t demandes) {
        fenetre.rechercher_maj(true);
        fenetre.rechercher_maj(true);  // one at a time
        attendre([&] { return miroir.demandes().size() == demandes; });
        // Some 100 ms more of event handling, 20 times 5 ms, in which a request beyond the
        // expected count or a toast would show.
        for (int i = 0; i < 20; ++i, std::this_thread::sleep_for(std::chrono::milliseconds(5))) laisser_faire();
        EXPECT_EQ(miroir.demandes().size(), demandes);
    };
    chercher(1);
    EXPECT_EQ(annonce(), nullptr);
    EXPECT_EQ(etat(), avant);

    miroir.publier("99.1", "paquet");
    // The count runs from the start: one request before the publication, two more after it,
    // although the search is launched twice each time.
    chercher(3);
    ASSERT_NE(annonce(), nullptr);
    EXPECT_THAT(textes(*annonce()), HasSubstr("Vernalis 99.1 est disponible."));
}

TEST_F(RechercheDeMaj, ne_retient_pas_la_fenetre_qui_se_ferme) {
    // The mirror takes the request and stays mute, so the search is still waiting when the window
    // closes; the window must be gone before the HTTP delay runs out.
    miroir.poser(maj::NOM_MANIFESTE, {.contenu = "{}", .envoyes = 0, .muet = true});
    fenetre.rechercher_maj();
    attendre([&] { return !miroir.demandes().empty(); });
    const auto debut = std::chrono::steady_clock::now();
    const wxWeakRef<wxWindow> ouverte = &fenetre;
    fenetre.Close();
    attendre([&] { return !ouverte; });
    EXPECT_LT(std::chrono::steady_clock::now() - debut, http::Options().delai);
}

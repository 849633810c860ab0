// The manual: every F1 has its topic, every link leads somewhere, and a word is found without its accents.

#include "ui/aide/aide_window.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/fichiers.h"
#include "services/aide/aide_index.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/capacites.h"
#include "ui/outils/widgets.h"

#include <wx/html/htmlwin.h>
#include <regex>

using testing::HasSubstr;

using Aide = TestInterface;

TEST_F(Aide, chaque_ecran_et_chaque_lien_a_sa_rubrique) {
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    auto* fenetre = new ui::Frame(nullptr, "Aide");
    for (const auto& [nom, creer] : ecrans::toutes()) {
        const auto* ecran = dynamic_cast<AvecAide*>(creer(fenetre, *base));
        if (ecran && *ecran->help_id()) EXPECT_TRUE(aide_index::rubrique(ecran->help_id())) << nom << " : " << ecran->help_id();
    }
    fenetre->Destroy();  // before its base, which late answers would ask
    laisser_faire();
    const std::string manuel = fichiers::lire(aide_index::fichier("aide.html")).value();
    const std::regex lien("href=\"#([^\"]+)\"");
    for (std::sregex_iterator i(manuel.begin(), manuel.end(), lien), fin; i != fin; ++i)
        EXPECT_THAT(manuel, HasSubstr("<section id=\"" + (*i)[1].str() + "\">"));
}

TEST_F(Aide, un_mot_sans_accent_ouvre_sa_rubrique_et_y_ressort) {
    AideWindow* aide = AideWindow::afficher(nullptr, "facture-vente");
    EXPECT_EQ(AideWindow::afficher(nullptr, "avoir"), aide) << "one window";
    auto* recherche = premier<ui::SearchCtrl>(*aide);
    recherche->SetValue(en_wx("peremption"));
    wxCommandEvent entree(wxEVT_SEARCH, recherche->GetId());
    recherche->ProcessWindowEvent(entree);
    EXPECT_EQ(aide->rubrique(), "suivi-lots");
    EXPECT_THAT(aide_index::page_html("suivi-lots", "peremption"), HasSubstr("<font"));
    EXPECT_THAT(en_utf8(premier<wxHtmlWindow>(*aide)->ToText()), HasSubstr("péremption"));
    aide->Close();
    laisser_faire();
    EXPECT_NE(AideWindow::afficher(nullptr), nullptr);
}

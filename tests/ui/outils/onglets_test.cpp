#include "ui/outils/onglets.h"
#include "aide_ui/interface.h"

using testing::ElementsAre;

namespace {

class Onglets : public TestInterface {
protected:
    /// A shown window that holds one bar, of this size; what the user picks goes to `choix`.
    template <class Barre, class... Args>
    Barre* barre_de(wxSize taille, Args&&... args) {
        auto* fenetre = new ui::Frame(nullptr, "Onglets");
        auto* page = new ui::Panel(fenetre);
        auto* barre = new Barre(page, std::forward<Args>(args)...);
        barre->SetSize(taille);
        barre->on_change([this](int i) { choix.push_back(i); });
        fenetre->SetClientSize(taille);
        montrer(*fenetre);
        return barre;
    }
    std::vector<int> choix;
};

}  // namespace

TEST_F(Onglets, se_choisissent_a_la_souris_et_au_clavier) {
    auto* barre = barre_de<ui::TabBar>({301, 36}, std::vector<std::string>{"Fiche", "Images", "Documents"});
    barre->set_grise(2);
    cliquer(*barre, {300, 10});  // the pixels left over belong to the last one
    cliquer(*barre, {150, 10});
    cliquer(*barre, {150, 10});  // its owner is told again
    taper(WXK_LEFT);
    taper(WXK_LEFT);  // none before the first
    EXPECT_THAT(choix, ElementsAre(2, 1, 1, 0));

    barre->set_active(12);
    EXPECT_EQ(barre->GetSelection(), 2);
    barre->set_active(-1);
    EXPECT_EQ(barre->GetSelection(), 0);
    EXPECT_EQ(choix.size(), 4u);
}

TEST_F(Onglets, un_long_titre_prend_la_place_des_courts) {
    auto* barre = barre_de<ui::TabBar>({300, 36}, std::vector<std::string>{"Un", "Deux", "Devis, commandes et livraisons"});
    cliquer(*barre, {130, 10});  // the second one, were they equal
    cliquer(*barre, {5, 10});
    EXPECT_THAT(choix, ElementsAre(2, 0));
}

TEST_F(Onglets, une_section_se_replie_sans_changer_de_page) {
    using Barre = ui::VerticalTabBar;
    auto* barre = barre_de<Barre>({210, 300}, std::vector<Barre::Onglet>{{"A"}, {"B", "S1"}, {"C", "S1"}, {"D", "S2"}});
    Barre::Sections repliees;
    barre->on_repli([&](const auto& sections) { repliees = sections; });
    const int titre = barre->FromDIP(30 + 13), b = barre->FromDIP(30 + 26 + 15), sous_s1 = barre->FromDIP(30 + 26 + 26 + 15);

    cliquer(*barre, {100, b});
    cliquer(*barre, {100, titre});
    EXPECT_THAT(repliees, ElementsAre("S1"));
    EXPECT_EQ(barre->GetSelection(), 1);

    // The neighbours of a hidden tab are those of its place.
    taper(WXK_DOWN);
    taper(WXK_DOWN);
    taper(WXK_UP);
    cliquer(*barre, {100, sous_s1});
    EXPECT_THAT(choix, ElementsAre(1, 3, 0, 3));

    repliees.clear();
    barre->set_active(-1);
    EXPECT_EQ(barre->GetSelection(), -1) << "what is shown has no tab";
    barre->set_active(2);
    EXPECT_TRUE(barre->sections_repliees().empty());
    barre->set_sections_repliees({"S2", "Absente"});
    EXPECT_THAT(barre->sections_repliees(), ElementsAre("S2"));
    barre->set_items({{"A"}, {"B", "S1"}});
    EXPECT_TRUE(barre->sections_repliees().empty());
    EXPECT_TRUE(repliees.empty());
}

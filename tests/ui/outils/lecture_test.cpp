#include "ui/outils/lecture.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"

#include <future>

namespace {
class Lecture : public TestInterface {
protected:
    Lecture() { ui::Lecture::patience = std::chrono::milliseconds(0); }

    BaseDeTest base;
    std::vector<std::string> montres;
    std::promise<void> porte;  // no answer comes before it opens, however quick the machine
    const std::shared_future<void> ouverte = porte.get_future().share();

    void demander(ui::Lecture& lecture, const std::string& texte) {
        lecture.demander(
            *base,
            [texte, ouverte = ouverte](DatabaseWorker& db) {
                ouverte.wait();
                if (texte == "panne") throw ErreurMetier("illisible");
                return db.fetch_scalar("SELECT ?", {texte}).texte();
            },
            [this](const std::string& lu) { montres.push_back(lu); },
            [this](const std::string& echec) { montres.push_back("! " + echec); });
    }
};
}  // namespace

TEST_F(Lecture, seule_la_derniere_question_d_une_fenetre_ouverte_est_montree) {
    ui::Lecture liste, autre;
    auto fermee = std::make_unique<ui::Lecture>();
    demander(*fermee, "fermée");
    demander(liste, "a");
    demander(liste, "an");
    fermee.reset();
    EXPECT_TRUE(liste.en_cours());
    porte.set_value();
    attendre([&] { return !liste.en_cours(); });
    demander(autre, "panne");
    attendre([&] { return !autre.en_cours(); });
    EXPECT_EQ(montres, (std::vector<std::string>{"an", "! illisible"}));
}

TEST_F(Lecture, ce_qui_vient_aussitot_est_montre_avant_le_retour) {
    ui::Lecture::patience = std::chrono::seconds(5);
    porte.set_value();
    ui::Lecture lecture;
    demander(lecture, "tout de suite");
    EXPECT_EQ(montres, std::vector<std::string>{"tout de suite"});
    laisser_faire();
    EXPECT_EQ(montres.size(), 1u) << "une seule fois";
}

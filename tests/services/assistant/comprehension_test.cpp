#include "services/assistant/comprehension.h"

#include "base/textes.h"
#include "config/chemins.h"
#include "services/assistant/boutique_de_test.h"

using assistant::Comprise;
using assistant::Contexte;
using assistant::Demande;

namespace {

class Comprehension : public BoutiqueDeTest {
protected:
    const Date mercredi{2024, 5, 15};

    /// As the questions are answered in `questions.txt`.
    static std::string dire(const Demande& d) {
        std::string dit = d.intention + (d.champ.empty() ? "" : ":" + d.champ);
        const auto ajouter = [&](bool si, const std::string& texte) { dit += si ? " " + texte : ""; };
        if (d.periode) ajouter(true, d.periode->debut + "/" + d.periode->fin);
        for (const auto& nom : d.noms) ajouter(true, "@" + nom.code);
        ajouter(!d.numero.empty(), "#" + d.numero);
        ajouter(d.n.has_value(), "n=" + std::to_string(d.n.value_or(0)));
        ajouter(d.depuis_jours.has_value(), std::to_string(d.depuis_jours.value_or(0)) + "j");
        ajouter(d.horizon_jours.has_value(), std::to_string(d.horizon_jours.value_or(0)) + "h");
        ajouter(d.mesure == indicateurs::Tri::MARGE, "MARGE");
        ajouter(d.mesure == indicateurs::Tri::QTE, "QTE");
        ajouter(d.en_stock, "en_stock");
        ajouter(d.cumul, "cumul");
        for (const auto& colonne : d.colonnes) ajouter(true, "+" + colonne);
        return dit;
    }
    std::string comprendre(std::string_view question, const Contexte& contexte = {}) {
        const Comprise c = assistant::comprendre(db, question, contexte, mercredi);
        switch (c.genre) {
            case Comprise::CHIFFRES: return dire(c.demande);
            case Comprise::AIDE: return "aide";
            case Comprise::ORDRE: return "ordre";
            default: return "?";
        }
    }
};
SUR_SQLITE(Comprehension);

}  // namespace

TEST_P(Comprehension, ce_que_les_gens_tapent) {
    for (const auto& ligne : decouper(fichiers::lire(resource_path("tests/services/assistant/questions.txt")).value(), "\n")) {
        const auto egal = ligne.find(" = ");
        if (ligne.starts_with('#') || egal == std::string::npos) continue;
        EXPECT_EQ(comprendre(ligne.substr(0, egal)), ligne.substr(egal + 3)) << ligne.substr(0, egal);
    }
}

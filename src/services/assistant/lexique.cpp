#include "services/assistant/lexique.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"

#include <stdexcept>

using francais::Mots;

static Mots au_singulier(Mots mots) {
    std::ranges::transform(mots, mots.begin(), francais::singulier);
    return mots;
}

Lexique::Lexique(nlohmann::json fichier) : fichier_(std::move(fichier)) {
    if (fichier_.value("version", 0) != 1 || fichier_.value("langue", "") != "fr")
        throw std::runtime_error("Version ou langue du lexique non prise en charge");
    const auto& concepts = section("concepts");
    if (!concepts.is_object() || concepts.empty()) throw std::runtime_error("Concepts du lexique absents");
    auto toutes = concepts;
    toutes.update(section("tournures"));
    for (const auto& [nom, liste] : toutes.items())
        for (const auto& expression : liste) {
            const Mots mots = francais::mots(expression.get<std::string>());
            if (mots.empty()) throw std::runtime_error("Expression vide ou invalide");
            const auto [place, nouvelle] = expressions_.emplace(au_singulier(mots), nom);
            if (!nouvelle && place->second != nom)
                throw std::runtime_error("Expression affectée à plusieurs concepts : " + joindre(mots, " "));
            variantes_[nom].push_back(joindre(mots, " "));
            vocabulaire_.insert(mots.begin(), mots.end());
            plus_longue_ = std::max(plus_longue_, mots.size());
        }
}

const Lexique& Lexique::actuel() {
    static const Lexique lexique(nlohmann::json::parse(fichiers::lire(resource_path("assistant/lexique_fr.json")).value_or("")));
    return lexique;
}

const Lexique& Lexique::des_listes() {
    static const Lexique lexique(
        nlohmann::json::parse(fichiers::lire(resource_path("assistant/mots_des_listes.json")).value_or("")));
    return lexique;
}

const nlohmann::json& Lexique::section(const char* nom) const {
    static const nlohmann::json ABSENTE;
    const auto trouvee = fichier_.find(nom);
    return trouvee == fichier_.end() ? ABSENTE : *trouvee;
}

const std::vector<std::string>& Lexique::variantes(const std::string& concept_) const {
    static const std::vector<std::string> AUCUNE;
    const auto trouve = variantes_.find(concept_);
    return trouve == variantes_.end() ? AUCUNE : trouve->second;
}

bool Lexique::joue(std::string_view mot, const char* role) const {
    const auto& mots = section("roles").at(role);
    return std::ranges::any_of(mots, [&](const auto& un) { return un.template get_ref<const std::string&>() == mot; });
}

std::vector<Lexique::Terme> Lexique::lire(const Mots& mots) const {
    const Mots simples = au_singulier(mots);
    std::vector<bool> pris(mots.size());
    std::vector<Terme> termes;
    for (std::size_t n = std::min(plus_longue_, mots.size()); n > 0; --n)
        for (std::size_t i = 0; i + n <= mots.size(); ++i) {
            const auto debut = static_cast<std::ptrdiff_t>(i), fin = static_cast<std::ptrdiff_t>(i + n);
            if (std::any_of(pris.begin() + debut, pris.begin() + fin, std::identity())) continue;
            const auto expression = expressions_.find(Mots(simples.begin() + debut, simples.begin() + fin));
            if (expression == expressions_.end() && n > 1) continue;
            termes.push_back(
                {expression == expressions_.end() ? "" : expression->second, Mots(mots.begin() + debut, mots.begin() + fin), i});
            std::fill(pris.begin() + debut, pris.begin() + fin, true);
        }
    std::ranges::sort(termes, {}, &Terme::position);
    return termes;
}

std::vector<std::string> Lexique::concepts(std::string_view texte) const {
    std::vector<std::string> concepts;
    for (const Terme& terme : lire(francais::mots(texte)))
        if (section("concepts").contains(terme.concept_) && std::ranges::find(concepts, terme.concept_) == concepts.end())
            concepts.push_back(terme.concept_);
    return concepts;
}

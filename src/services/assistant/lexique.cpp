/*
 * Turns a JSON file of expressions into lookup tables, then cuts a text into terms and says which
 * concept each of them names. The constructor fills the tables once: expressions in the singular,
 * then a looser copy without agreement; the reading methods change nothing afterwards. Reading
 * puts the words in the singular, tries long expressions before short ones, and asks for the exact
 * form before the looser one. Stored expressions and texts go through the same foldings, so a
 * change to one of these decides what both sides find.
 */
#include "services/assistant/lexique.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"

#include <array>
#include <stdexcept>

using francais::Mots;

static Mots au_singulier(Mots mots) {
    std::ranges::transform(mots, mots.begin(), francais::singulier);
    return mots;
}

/// « Reçue » is « reçu », « patronale » « patronal », and « arrivent » « arrive ».
static std::string sans_accord(std::string mot) {
    // Shorter words stay as they are. "recue" has just 5 letters and becomes "recu"; "arrivent"
    // loses "nt" first, and "arrive" then has none of the endings below. The result is a key to
    // compare by, not always a French word: "argent" gives "arge".
    constexpr std::size_t COURT = 5;
    const auto finit = [&](const char* fin) { return mot.ends_with(fin); };
    if (mot.size() < COURT) return mot;
    if (mot.size() > COURT && finit("ent")) mot.resize(mot.size() - 2);
    if (std::ranges::any_of(std::array{"ee", "nie", "tie", "vie", "ue", "ale"}, finit)) mot.pop_back();
    return mot;
}
/// « Clients qui achètent » isn't « qui achète ».
static Mots sans_accord(Mots mots) {
    // A lone word loses its plural "ent"; beside others it is kept whole, so the plural of a verb
    // stays apart from its singular.
    const bool seul = mots.size() == 1;
    for (std::string& mot : mots)
        if (seul || !mot.ends_with("ent")) mot = sans_accord(std::move(mot));
    return mots;
}

Lexique::Lexique(nlohmann::json fichier, const Lexique* commun) : fichier_(std::move(fichier)) {
    if (fichier_.value("version", 0) != 1 || fichier_.value("langue", "") != "fr")
        throw std::runtime_error("Version ou langue du lexique non prise en charge");
    const auto& concepts = section("concepts");
    if (!concepts.is_object() || concepts.empty()) throw std::runtime_error("Concepts du lexique absents");
    // A copy, because turns of phrase are merged into it; `concepts` asks the untouched section of
    // `fichier_` to tell the two apart.
    auto toutes = concepts;
    toutes.update(section("tournures"));
    // Has to run before the nuances join the same array: otherwise they would count as plain too,
    // and `lire` would no longer mark them.
    for (const auto& expression : toutes[NEUTRE]) sans_nuance_.insert(francais::mots(expression.get<std::string>()));
    for (const auto& expression : section("nuances")) {
        nuances_.insert(au_singulier(francais::mots(expression.get<std::string>())));
        toutes[NEUTRE].push_back(expression);
    }
    // Words are kept as written here, plurals included. `plus_longue_` limits the windows that
    // `lire` tries.
    const auto ajouter = [&](const std::string& nom, const Mots& mots) {
        variantes_[nom].push_back(joindre(mots, " "));
        vocabulaire_.insert(mots.begin(), mots.end());
        plus_longue_ = std::max(plus_longue_, mots.size());
    };
    for (const auto& [nom, liste] : toutes.items())
        for (const auto& expression : liste) {
            const Mots mots = francais::mots(expression.get<std::string>());
            if (mots.empty()) throw std::runtime_error("Expression vide ou invalide");
            // Singular and plural of one expression share a key: accepted under one concept,
            // refused under two.
            const auto [place, nouvelle] = expressions_.emplace(au_singulier(mots), nom);
            if (!nouvelle && place->second != nom)
                throw std::runtime_error("Expression affectée à plusieurs concepts : " + joindre(mots, " "));
            ajouter(nom, mots);
        }
    if (commun)  // what it says itself comes first
        for (const std::string& expression : commun->variantes(NEUTRE)) {
            const Mots mots = decouper(expression, " "), simples = au_singulier(mots);
            const auto [place, nouvelle] = expressions_.emplace(simples, NEUTRE);
            // An expression that this file gives to another concept keeps that meaning.
            if (place->second != NEUTRE) continue;
            if (commun->sans_nuance_.contains(mots))
                sans_nuance_.insert(mots);
            else if (nouvelle)
                nuances_.insert(simples);
            ajouter(NEUTRE, mots);
        }
    // Where two concepts meet without agreement, the name is emptied and reads as unknown. A third
    // one clears it again, so none wins by its order.
    for (const auto& [mots, nom] : expressions_)
        if (const auto [place, nouvelle] = sans_accord_.emplace(sans_accord(mots), nom); !nouvelle && place->second != nom)
            place->second.clear();
    for (const std::string& mot : vocabulaire_) mots_sans_accord_.insert(sans_accord(mot));
}

const Lexique& Lexique::actuel() {
    // Built at the first call. If that throws, nothing is kept and the next call reads the file
    // again.
    static const Lexique lexique(nlohmann::json::parse(fichiers::lire(resource_path("assistant/lexique_fr.json")).value_or("")));
    return lexique;
}

const Lexique& Lexique::des_listes() {
    // `actuel()` is built before this one, whose constructor copies its neutral expressions and
    // keeps no pointer to it.
    static const Lexique lexique(
        nlohmann::json::parse(fichiers::lire(resource_path("assistant/mots_des_listes.json")).value_or("")), &actuel());
    return lexique;
}

bool Lexique::connait(const std::string& mot) const {
    return vocabulaire_.contains(mot) || mots_sans_accord_.contains(sans_accord(francais::singulier(mot)));
}

const nlohmann::json& Lexique::section(const char* nom) const {
    // One shared null, so that a reference can be returned: a loop over it does nothing and
    // `contains` is false, but `at` throws.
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
    // A role that the file doesn't list throws, instead of answering no.
    const auto& mots = section("roles").at(role);
    return std::ranges::any_of(mots, [&](const auto& un) { return un.template get_ref<const std::string&>() == mot; });
}

const std::string& Lexique::de(const Mots& simples) const {
    static const std::string AUCUN;
    // The exact form goes first, so expressions that are ambiguous without agreement are still
    // found as they are written.
    if (const auto dite = expressions_.find(simples); dite != expressions_.end()) return dite->second;
    const auto autre_genre = sans_accord_.find(sans_accord(simples));
    return autre_genre == sans_accord_.end() ? AUCUN : autre_genre->second;
}

std::vector<Lexique::Terme> Lexique::lire(const Mots& mots) const {
    const Mots simples = au_singulier(mots);
    std::vector<bool> pris(mots.size());
    std::vector<Terme> termes;
    // With 4 words and a longest expression of 3, the windows start at 0 and 1, then come those of
    // 2 words, then single ones. Between two of one length that overlap, the left one wins.
    for (std::size_t n = std::min(plus_longue_, mots.size()); n > 0; --n)
        for (std::size_t i = 0; i + n <= mots.size(); ++i) {
            const auto debut = static_cast<std::ptrdiff_t>(i), fin = static_cast<std::ptrdiff_t>(i + n);
            if (std::any_of(pris.begin() + debut, pris.begin() + fin, std::identity())) continue;
            const Mots simple(simples.begin() + debut, simples.begin() + fin);
            const std::string& concept_ = de(simple);
            // A longer window without a concept is dropped, and its words are tried again in
            // shorter ones. A single word is kept even when unknown, so no word of the text gets
            // lost.
            if (concept_.empty() && n > 1) continue;
            Terme terme{concept_, Mots(mots.begin() + debut, mots.begin() + fin), i};
            // The nuance is looked up in the singular, but the exact spelling can cancel it.
            terme.nuance = concept_ == NEUTRE && nuances_.contains(simple) && !sans_nuance_.contains(terme.mots);
            termes.push_back(std::move(terme));
            std::fill(pris.begin() + debut, pris.begin() + fin, true);
        }
    // Terms were found by length, not by place.
    std::ranges::sort(termes, {}, &Terme::position);
    return termes;
}

std::vector<std::string> Lexique::concepts(std::string_view texte) const {
    std::vector<std::string> concepts;
    // Unknown words and turns of phrase drop out here, as the section doesn't hold them. A, B, A
    // gives A, B.
    for (const Terme& terme : lire(francais::mots(texte)))
        if (section("concepts").contains(terme.concept_) && std::ranges::find(concepts, terme.concept_) == concepts.end())
            concepts.push_back(terme.concept_);
    return concepts;
}

#include "services/aide/recherche_aide.h"

#include "base/textes.h"
#include "services/aide/vocabulaire_aide.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <unordered_map>
#include <utility>

namespace recherche_aide {
namespace {

using aide_index::Passage;
using francais::Mots;

/// Words with which any story is told: they say little of what it is about.
bool est_leger(std::string_view racine) {
    static const std::set<std::string, std::less<>> RACINES = [] {
        std::set<std::string, std::less<>> racines;
        for (const char* mot :
             {"tout",    "toute",     "tous",    "monde",    "seul",  "mis",      "mettre", "apres",  "avant",      "savoir",
              "sais",    "vraiment",  "dit",     "dire",     "dis",   "personne", "rien",   "plus",   "jour",       "gens",
              "moment",  "mal",       "bon",     "trop",     "moins", "autre",    "grand",  "petit",  "premier",    "fin",
              "debut",   "juste",     "vite",    "beaucoup", "peur",  "envie",    "besoin", "part",   "cote",       "haut",
              "bas",     "fois",      "lieu",    "cause",    "vrai",  "facile",   "simple", "normal", "impossible", "probleme",
              "grave",   "urgent",    "nouveau", "nouvelle", "vieux", "ici",      "dehors", "dedans", "tard",       "tot",
              "matin",   "soir",      "nuit",    "semaine",  "an",    "annee",    "mois",   "heure",  "minute",     "comprendre",
              "compris", "expliquer", "marre"})
            racines.insert(francais::racine(mot));
        return racines;
    }();
    return RACINES.contains(racine);
}

/// A word by its root, two roots that stand near one another, for « trop rendu » is more than both, or two words as they are
/// said: « c'est quoi » asks for what « je l'ai » doesn't.
using Cle = std::uint32_t;  // what its text comes to: nobody needs it back
struct Terme {
    Cle cle;
    float portee;  // how much it can say

    bool operator==(const Terme& autre) const { return cle == autre.cle; }
};
constexpr float LEGER = 0.8F, PAIRE = 0.5F;

/// « Qui a supprimé la facture » asks for somebody, and « un client qui a payé » for nobody.
bool demande_qui(const Mots& mots, std::size_t i) {
    return mots[i] == "qui" && i + 1 < mots.size() && (mots[i + 1] == "a" || mots[i + 1] == "l") &&
           (i == 0 || mots[i - 1] == "savoir" || vocabulaire_aide::est_vide(mots[i - 1]));
}

Terme paire(Cle a, Cle b, float portee) {
    return {Cle((std::uint64_t(a) << 32 | b) * 0x9E3779B97F4A7C15 >> 32), portee};
}

std::vector<Terme> racines(const Mots& mots) {
    constexpr std::size_t PRES = 3;
    std::vector<Terme> termes;
    for (std::size_t i = 0; i < mots.size(); ++i) {
        const std::string& mot = mots[i];
        if (vocabulaire_aide::est_vide(mot) && !demande_qui(mots, i)) continue;
        const std::string racine = francais::racine(mot);
        termes.push_back({Cle(std::hash<std::string>()(racine)), est_leger(racine) ? LEGER : 1});
    }
    for (std::size_t i = 0, n = termes.size(); i < n; ++i)
        for (std::size_t j = i + 1; j < n && j <= i + PRES; ++j) {
            const Terme a = termes[i], b = termes[j];
            if (!(a == b))
                termes.push_back(paire(std::min(a.cle, b.cle), std::max(a.cle, b.cle), PAIRE * std::min(a.portee, b.portee)));
        }
    return termes;
}
std::vector<Terme> termes(const Mots& mots) {
    std::vector<Terme> termes = racines(mots);
    const std::hash<std::string> cle;
    for (std::size_t i = 1; i < mots.size(); ++i) termes.push_back(paire(Cle(cle(mots[i - 1])), Cle(cle(mots[i])), PAIRE));
    return termes;
}

/// How much each part of a paragraph says of what it is about.
enum Partie { SOUS_TITRE, TITRE, MOTS_CLES, QUESTIONS, TEXTE, PARTIES };
constexpr std::array<double, PARTIES> FORCE = {0.8, 1, 1.5, 1, 0.6};
constexpr double SYNONYME = 0.45;  // of the word itself

/// Where terms stand, by term.
struct Place {
    Cle terme;
    std::uint32_t ou;  // in which paragraph, or in which question
    float force;       // how much this is about the term
};
void ranger(std::vector<Place>& places) {
    std::ranges::sort(places, {}, [](const Place& p) { return std::pair(p.terme, p.ou); });
    std::size_t n = 0;
    for (const Place& p : places)
        if (n > 0 && places[n - 1].terme == p.terme && places[n - 1].ou == p.ou)
            places[n - 1].force += p.force;
        else
            places[n++] = p;
    places.resize(n);
    places.shrink_to_fit();
}
std::span<const Place> places(const std::vector<Place>& toutes, Cle terme) {
    const auto siennes = std::ranges::equal_range(toutes, terme, {}, &Place::terme);
    return {siennes.begin(), siennes.end()};
}

/// The manual, read once.
class Index {
public:
    struct Question {
        std::uint32_t passage;
        double longueur = 0;  // of its terms as a vector
    };
    std::vector<const Passage*> passages;
    std::vector<Question> questions;  // that they answer, their titles among them
    std::vector<Place> dans_les_passages, dans_les_questions;
    vocabulaire_aide::Vocabulaire vocabulaire;

    Index() {
        lire_les_synonymes();
        std::vector<Textes> textes;
        for (const Passage& p : aide_index::passages())
            if (p.texte != p.rubrique->resume) textes.push_back(lire(p));  // else what follows has sub-titles of its own
        vocabulaire.ecouter();
        for (std::size_t partie = 0; partie < PARTIES; ++partie) compter(partie, textes);
        ranger(dans_les_passages);
        ranger(dans_les_questions);
        peser();
    }

    bool dit(const Terme& terme) const { return partages_.contains(terme.cle); }
    /// What few paragraphs say tells more.
    double poids(const Terme& terme) const {
        const auto ou = partages_.find(terme.cle);
        const double n = ou == partages_.end() ? 0 : ou->second, tous = double(passages.size());
        return std::log(1 + (tous - n + 0.5) / (n + 0.5)) * terme.portee;
    }
    const std::vector<Cle>& synonymes(const Terme& terme) const {
        static const std::vector<Cle> AUCUN;
        const auto siens = synonymes_.find(terme.cle);
        return siens == synonymes_.end() ? AUCUN : siens->second;
    }

private:
    using Textes = std::array<std::vector<Terme>, PARTIES>;  // of one paragraph

    Textes lire(const Passage& p) {
        Textes textes;
        const auto lire = [&](Partie partie, const std::string& texte) {
            const auto siens = termes(vocabulaire.retenir(texte));
            textes[partie].insert(textes[partie].end(), siens.begin(), siens.end());
            return siens;
        };
        const auto repondre = [&](std::vector<Terme> question) {
            if (question.empty()) return;
            std::ranges::sort(question, {}, &Terme::cle);
            const auto doubles = std::ranges::unique(question);
            question.erase(doubles.begin(), doubles.end());
            for (const Terme& t : question) dans_les_questions.push_back({t.cle, std::uint32_t(questions.size()), t.portee});
            questions.push_back({std::uint32_t(passages.size())});
        };
        const std::string titre = p.rubrique->titre + " " + aide_index::titre(p.rubrique->id, false);
        repondre(lire(SOUS_TITRE, p.sous_titre.empty() ? titre : p.sous_titre));
        const auto sujet = lire(TITRE, titre);
        if (passages.empty() || passages.back()->rubrique != p.rubrique) repondre(sujet);
        lire(MOTS_CLES, joindre(p.rubrique->mots_cles, " "));
        for (const std::string& question : p.questions) repondre(lire(QUESTIONS, question));
        lire(TEXTE, p.texte + " " + aide_index::texte_traduit(p.rubrique->id));
        passages.push_back(&p);
        return textes;
    }
    /// How often each paragraph says each term there. A long text says less with each of its words.
    void compter(std::size_t partie, const std::vector<Textes>& textes) {
        constexpr double LONGUEUR = 0.4;
        double longueur = 0;
        for (const Textes& siens : textes) longueur += double(siens[partie].size()) / double(textes.size());
        for (std::uint32_t i = 0; i < textes.size(); ++i) {
            const auto& siens = textes[i][partie];
            const double force = FORCE[partie] / (1 - LONGUEUR + LONGUEUR * double(siens.size()) / std::max(1.0, longueur));
            for (const Terme& t : siens) dans_les_passages.push_back({t.cle, i, float(force)});
        }
    }
    /// A term that nearly always speaks of one paragraph tells more than one that a few share evenly.
    void peser() {
        for (auto place = dans_les_passages.begin(); place != dans_les_passages.end();) {
            const Cle terme = place->terme;
            double somme = 0, desordre = 0;
            for (; place != dans_les_passages.end() && place->terme == terme; ++place) {
                somme += place->force;
                desordre += place->force * std::log(place->force);
            }
            partages_[terme] = somme * std::exp(-desordre / somme);
        }
        for (const Place& p : dans_les_questions) questions[p.ou].longueur += std::pow(poids({p.terme, p.force}), 2);
        for (Question& question : questions) question.longueur = std::sqrt(question.longueur);
    }
    void lire_les_synonymes() {
        for (const auto& groupe : aide_index::sommaire().synonymes) {
            std::set<Cle> siens;
            for (const std::string& expression : groupe) {
                const auto dits = racines(vocabulaire.retenir(expression));
                if (dits.size() == 1 || dits.size() == 3) siens.insert(dits.back().cle);  // a word, or two
            }
            for (const Cle terme : siens)
                for (const Cle autre : siens)
                    if (terme != autre) synonymes_[terme].push_back(autre);
        }
    }

    std::unordered_map<Cle, double> partages_;  // among how many paragraphs a term is shared out
    std::unordered_map<Cle, std::vector<Cle>> synonymes_;
};
const Index& index() {
    static const Index INDEX;
    return INDEX;
}

/// What the words of a question say of a paragraph, and what part of them it says.
struct Dite {
    double note = 0, part = 0;
};
std::vector<Dite> par_les_mots(const std::vector<Terme>& demandes) {
    constexpr double ASSEZ = 1.5;  // said often, it isn't said much more
    double tout = 0;
    constexpr double NOM = 0.25;  // what no page says is a name, mostly
    const auto seul = [](const Terme& d) { return d.portee > PAIRE ? index().poids(d) * (index().dit(d) ? 1 : NOM) : 0; };
    for (const Terme& d : demandes) tout += seul(d);
    std::vector<Dite> dites(index().passages.size());
    for (const Terme& d : demandes) {
        std::vector<double> forces(dites.size());
        const auto dire = [&](Cle terme, double valeur) {
            for (const Place& p : places(index().dans_les_passages, terme))
                forces[p.ou] = std::max(forces[p.ou], valeur * p.force);
        };
        dire(d.cle, 1);
        for (const Cle autre : index().synonymes(d)) dire(autre, SYNONYME);
        for (std::size_t i = 0; i < dites.size(); ++i)
            if (forces[i] > 0) {
                dites[i].note += index().poids(d) * forces[i] / (ASSEZ + forces[i]);
                dites[i].part += seul(d) / std::max(1.0, tout);
            }
    }
    return dites;
}

/// How alike it is to the questions that each paragraph answers, from 0 to 1, the closest first.
std::vector<std::vector<double>> par_les_questions(const std::vector<Terme>& demandes) {
    const auto& questions = index().questions;
    std::vector<double> communs(questions.size());
    std::vector<const Terme*> comptees(questions.size());  // a word and its synonym count once
    double longueur = 0;
    for (const Terme& d : demandes) {
        const double carre = std::pow(index().poids(d), 2);
        longueur += carre;
        const auto compter = [&](Cle terme, double valeur) {
            for (const Place& p : places(index().dans_les_questions, terme))
                if (std::exchange(comptees[p.ou], &d) != &d) communs[p.ou] += valeur;
        };
        compter(d.cle, carre);
        for (const Cle autre : index().synonymes(d)) compter(autre, SYNONYME * carre);
    }
    std::vector<std::vector<double>> proches(index().passages.size());
    for (std::size_t i = 0; i < questions.size(); ++i)
        if (communs[i] > 0) proches[questions[i].passage].push_back(communs[i] / (std::sqrt(longueur) * questions[i].longueur));
    for (auto& siennes : proches) std::ranges::sort(siennes, std::greater());
    return proches;
}

}  // namespace

void preparer() {
    index();
}

std::vector<std::string> debuts(std::string_view texte) {
    if (rogner(texte).empty()) return {};  // a page that shows nothing found doesn't wait for the index
    Mots mots = index().vocabulaire.lire(texte, true);
    std::erase_if(mots, [](const std::string& mot) { return vocabulaire_aide::est_vide(mot) || mot == "pas" || mot.size() < 2; });
    std::ranges::transform(mots, mots.begin(), [](const std::string& mot) { return francais::racine(mot); });
    return mots;
}

std::vector<Trouvee> paragraphes(std::string_view texte, bool en_cours) {
    constexpr double QUESTIONS = 1.8;  // what the closest one weighs beside the words
    constexpr double SUIVANTE = 0.3;   // and the next one beside it
    constexpr double MOYENNE = 4.2;    // of what is half sure
    std::vector<Terme> demandes;
    for (const Terme& terme : termes(index().vocabulaire.lire(texte, en_cours)))
        if ((terme.portee > PAIRE || index().dit(terme)) && std::ranges::find(demandes, terme) == demandes.end())
            demandes.push_back(terme);
    const auto dites = par_les_mots(demandes);
    const auto proches = par_les_questions(demandes);
    std::vector<Trouvee> trouves;
    for (std::size_t i = 0; i < dites.size(); ++i) {
        double note = dites[i].note, reste = QUESTIONS;
        for (std::size_t q = 0; q < proches[i].size() && q < 4; ++q, reste *= SUIVANTE) note += reste * proches[i][q];
        const double proche = proches[i].empty() ? 0 : proches[i].front(),
                     sur = note * dites[i].part * std::cbrt(proche) / MOYENNE;
        if (note > 0) trouves.push_back({index().passages[i], note, sur * sur / (1 + sur * sur)});
    }
    std::ranges::stable_sort(trouves, std::greater(), &Trouvee::note);
    return trouves;
}

std::vector<Trouvee> chercher(std::string_view texte) {
    constexpr double ASSEZ = 0.4;  // of the best one, to be shown beside it
    std::vector<Trouvee> trouvees = paragraphes(texte, true);
    std::set<const aide_index::Rubrique*> vues;
    const double assez = trouvees.empty() ? 0 : ASSEZ * trouvees.front().note;
    std::erase_if(trouvees, [&](const Trouvee& t) { return t.note < assez || !vues.insert(t.passage->rubrique).second; });
    return trouvees;
}

}  // namespace recherche_aide

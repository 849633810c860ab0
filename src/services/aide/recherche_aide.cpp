#include "services/aide/recherche_aide.h"

#include "base/textes.h"
#include "services/aide/francais.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <unordered_map>

namespace recherche_aide {
namespace {

using aide_index::Passage;
using aide_index::Rubrique;
using francais::Mots;

/// Words that any question may hold: « comment faire pour ».
bool est_vide(const std::string& mot) {
    static const std::set<std::string> MOTS = {
        "comment",  "pourquoi", "quoi",    "quel",  "quelle",  "quels",    "quelles", "quand",      "combien",    "que",
        "qui",      "a",        "ai",      "as",    "avons",   "ont",      "suis",    "es",         "etait",      "etre",
        "ete",      "sera",     "serait",  "soit",  "ait",     "y",        "dont",    "ne",         "son",        "sa",
        "ses",      "leur",     "leurs",   "lui",   "si",      "dans",     "sur",     "donc",       "puis",       "alors",
        "ca",       "cela",     "meme",    "tres",  "bien",    "comme",    "mais",    "car",        "or",         "ni",
        "svp",      "merci",    "bonjour", "stp",   "faut",    "chose",    "choses",  "truc",       "peu",        "faire",
        "fait",     "fais",     "font",    "fera",  "pouvoir", "peut",     "peux",    "pouvez",     "veux",       "veut",
        "vouloir",  "voudrais", "dois",    "ok",    "voila",   "possible", "quelque", "quelqu",     "logiciel",   "jamais",
        "toujours", "aussi",    "encore",  "deja",  "aujourd", "hui",      "hier",    "maintenant", "exactement", "temps",
        "vais",     "vas",      "va",      "aller", "voir",    "vois",     "voit",    "voie",       "e"};
    return MOTS.contains(mot) || francais::est_vide(mot);
}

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

/// What a text says: its words, each by its root, then each two that stand together: « trop rendu » is more than both.
using Termes = std::vector<std::string>;
std::string paire(const std::string& a, const std::string& b) {
    return a < b ? a + " " + b : b + " " + a;
}
bool est_une_paire(const std::string& terme) {
    return terme.find(' ') != std::string::npos;
}
Termes termes(Mots mots) {
    std::erase_if(mots, est_vide);
    std::ranges::transform(mots, mots.begin(), [](const std::string& mot) { return francais::racine(mot); });
    Termes termes = mots;
    for (std::size_t i = 1; i < mots.size(); ++i)
        if (mots[i] != mots[i - 1]) termes.push_back(paire(mots[i - 1], mots[i]));
    return termes;
}

/// A question that a paragraph answers.
struct Question {
    std::set<std::string> termes;
    double longueur = 0;  // of its terms as a vector
};
/// One paragraph, as it is searched.
struct Page {
    const Passage* passage;
    std::unordered_map<std::string, double> forces = {};  // how much it is about each term
    std::vector<Question> questions = {};                 // its title among them
};

/// How much each part of a paragraph says of what it is about.
enum Partie { SOUS_TITRE, TITRE, MOTS_CLES, QUESTIONS, TEXTE, PARTIES };
constexpr std::array<double, PARTIES> FORCE = {0.8, 1, 1.5, 1, 0.6};
constexpr double SYNONYME = 0.45;  // of the word itself

/// The manual, read once.
class Index {
public:
    std::vector<Page> pages;

    Index() {
        constexpr double LONGUEUR = 0.2;  // a long text says less with each of its words
        lire_les_synonymes();
        std::vector<std::array<std::map<std::string, int>, PARTIES>> comptes;
        std::array<double, PARTIES> longueurs = {};
        for (const Passage& p : aide_index::passages()) {
            if (p.texte == p.rubrique->resume) continue;  // what follows has sub-titles of its own
            const std::string titre = p.rubrique->titre + " " + aide_index::titre(p.rubrique->id, false);
            const std::string& sous_titre = p.sous_titre.empty() ? titre : p.sous_titre;
            Page page{&p};
            auto& compte = comptes.emplace_back();
            const auto compter = [&](Partie partie, const std::string& texte) {
                const Termes siens = termes(retenir(texte));
                for (const std::string& terme : siens) ++compte[partie][terme];
                longueurs[partie] += double(siens.size());
                return std::set(siens.begin(), siens.end());
            };
            page.questions.push_back({compter(SOUS_TITRE, sous_titre)});
            const auto sujet = compter(TITRE, titre);
            if (pages.empty() || pages.back().passage->rubrique != p.rubrique) page.questions.push_back({sujet});
            compter(MOTS_CLES, joindre(p.rubrique->mots_cles, " "));
            for (const std::string& question : p.questions) page.questions.push_back({compter(QUESTIONS, question)});
            compter(TEXTE, p.texte);
            if (const std::string traduit = aide_index::texte_traduit(p.rubrique->id); !traduit.empty()) compter(TEXTE, traduit);
            std::erase_if(page.questions, [](const Question& question) { return question.termes.empty(); });
            pages.push_back(std::move(page));
        }
        ecouter();
        for (std::size_t i = 0; i < pages.size(); ++i)
            for (std::size_t partie = 0; partie < PARTIES; ++partie) {
                double longueur = 0;
                for (const auto& [terme, n] : comptes[i][partie]) longueur += n;
                const double poids =
                    FORCE[partie] /
                    (1 - LONGUEUR + LONGUEUR * longueur * double(pages.size()) / std::max(1.0, longueurs[partie]));
                for (const auto& [terme, n] : comptes[i][partie]) pages[i].forces[terme] += poids * n;
            }
        for (const Page& page : pages)
            for (const auto& [terme, force] : page.forces) ++pages_qui_disent_[terme];
        for (Page& page : pages)
            for (Question& question : page.questions) {
                for (const std::string& terme : question.termes) question.longueur += poids(terme) * poids(terme);
                question.longueur = std::sqrt(question.longueur);
            }
    }

    bool dit(const std::string& terme) const { return pages_qui_disent_.contains(terme); }
    /// What few paragraphs say tells more.
    double poids(const std::string& terme) const {
        const auto ou = pages_qui_disent_.find(terme);
        const double n = ou == pages_qui_disent_.end() ? 0 : ou->second, toutes = double(pages.size());
        const std::size_t entre = terme.find(' ');
        const bool leger = est_leger(terme.substr(0, entre)) || (est_une_paire(terme) && est_leger(terme.substr(entre + 1)));
        return std::log(1 + (toutes - n + 0.5) / (n + 0.5)) * (est_une_paire(terme) ? 0.5 : 1) * (leger ? 0.6 : 1);
    }
    const std::set<std::string>& synonymes(const std::string& terme) const {
        static const std::set<std::string> AUCUN;
        const auto siens = synonymes_.find(terme);
        return siens == synonymes_.end() ? AUCUN : siens->second;
    }

    /// The words of a question, slips put right. `en_cours`: the last one may not be finished.
    Mots lire(std::string_view texte, bool en_cours) const {
        Mots lus;
        const Mots tapes = en_toutes_lettres(texte);
        for (const std::string& mot : tapes) {
            if (connait(mot)) {
                lus.push_back(mot);
                continue;
            }
            if (std::ranges::any_of(mot, [](unsigned char c) { return std::isdigit(c); })) continue;  // an amount, a number
            if (en_cours && &mot == &tapes.back() && mot.size() > 2) {
                if (const auto suite = mots_.lower_bound(mot); suite != mots_.end() && suite->first.starts_with(mot)) {
                    lus.push_back(suite->first);
                    continue;
                }
            }
            if (const std::string entendu = comme_entendu(mot); !entendu.empty()) {
                lus.push_back(entendu);
            } else if (const std::string reste = sans_elision(mot); !reste.empty()) {
                lus.push_back(reste);
            } else {
                constexpr double PROCHE = 0.8;
                const std::string corrige = francais::corriger(mot, vocabulaire_, PROCHE);
                lus.push_back(est_vide(corrige) ? mot : corrige);  // « pleuvoir » is no « pouvoir »
            }
        }
        return lus;
    }

private:
    static Mots en_toutes_lettres(std::string_view texte) {
        Mots mots;
        for (const std::string& mot : francais::mots(texte)) {
            const auto entier = aide_index::sommaire().abreviations.find(mot);
            if (entier == aide_index::sommaire().abreviations.end())
                mots.push_back(mot);
            else
                std::ranges::move(francais::mots(entier->second), std::back_inserter(mots));
        }
        return mots;
    }
    Mots retenir(const std::string& texte) {
        Mots mots = francais::mots(texte);
        for (const std::string& mot : mots) ++mots_[mot];
        return mots;
    }
    /// Of the words that sound alike, the one that is said most.
    void ecouter() {
        for (const auto& [mot, n] : mots_) {
            vocabulaire_.insert(vocabulaire_.end(), mot);
            std::string& entendu = sons_[francais::son(mot)];
            if (entendu.empty() || mots_[entendu] < n) entendu = mot;
        }
    }
    void lire_les_synonymes() {
        for (const auto& groupe : aide_index::sommaire().synonymes) {
            std::set<std::string> siens;
            for (const std::string& expression : groupe) {
                const Termes dits = termes(retenir(expression));
                if (dits.size() == 1 || dits.size() == 3) siens.insert(dits.back());  // a word, or two
            }
            for (const std::string& terme : siens) synonymes_[terme].insert(siens.begin(), siens.end());
        }
        for (auto& [terme, siens] : synonymes_) siens.erase(terme);
    }

    bool connait(const std::string& mot) const { return mots_.contains(mot) || est_vide(mot); }
    /// « koi », « tiket », « envoyé » for « envoyer »; nothing for what sounds like no word.
    std::string comme_entendu(const std::string& mot) const {
        if (francais::son(mot).size() < std::min<std::size_t>(2, mot.size() - 1)) return {};  // « zzz »
        for (const std::string& ecrit : {mot, mot + "e"})
            if (const auto ici = sons_.find(francais::son(ecrit)); ici != sons_.end()) return ici->second;
        return {};
    }
    /// « largent », « souvre », « jveu »
    std::string sans_elision(const std::string& mot) const {
        if (mot.size() < 4 || std::string_view("ldjmnsct").find(mot[0]) == std::string_view::npos) return {};
        const std::string reste = mot.substr(1);
        return connait(reste) ? reste : comme_entendu(reste);
    }

    std::map<std::string, int> mots_;          // of the whole manual, and how often
    std::set<std::string> vocabulaire_;        // the same, for slips
    std::map<std::string, std::string> sons_;  // the word that sounds so
    std::unordered_map<std::string, int> pages_qui_disent_;
    std::unordered_map<std::string, std::set<std::string>> synonymes_;
};
const Index& index() {
    static const Index INDEX;
    return INDEX;
}

/// A term that is asked.
struct Demande {
    std::string terme;
    double poids;
    const std::set<std::string>* synonymes;
};

/// What its words say of the paragraph.
double par_les_mots(const Page& page, const std::vector<Demande>& demandes) {
    constexpr double ASSEZ = 0.8;  // said often, it isn't said much more
    double note = 0;
    const auto force = [&](const std::string& terme) {
        const auto ici = page.forces.find(terme);
        return ici == page.forces.end() ? 0 : ici->second;
    };
    for (const Demande& d : demandes) {
        double dite = force(d.terme);
        for (const std::string& autre : *d.synonymes) dite = std::max(dite, SYNONYME * force(autre));
        note += d.poids * dite / (ASSEZ + dite);
    }
    return note;
}

/// How alike it is to the questions that the paragraph answers, from 0 to 1, the closest first.
std::vector<double> par_les_questions(const Page& page, const std::vector<Demande>& demandes) {
    const auto carre = [](double x) { return x * x; };
    double longueur = 0;
    for (const Demande& d : demandes) longueur += carre(d.poids);
    std::vector<double> proches;
    for (const Question& question : page.questions) {
        double commun = 0;
        for (const Demande& d : demandes)
            if (question.termes.contains(d.terme))
                commun += carre(d.poids);
            else if (std::ranges::any_of(*d.synonymes, [&](const std::string& autre) { return question.termes.contains(autre); }))
                commun += SYNONYME * carre(d.poids);
        if (commun > 0) proches.push_back(commun / (std::sqrt(longueur) * question.longueur));
    }
    std::ranges::sort(proches, std::greater());
    return proches;
}

}  // namespace

std::vector<std::string> debuts(std::string_view texte) {
    Mots mots = index().lire(texte, true);
    std::erase_if(mots, [](const std::string& mot) { return est_vide(mot) || mot == "pas" || mot.size() < 2; });
    std::ranges::transform(mots, mots.begin(), [](const std::string& mot) { return francais::racine(mot); });
    return mots;
}

std::vector<Trouvee> paragraphes(std::string_view texte, bool en_cours) {
    constexpr double QUESTIONS = 1.8;  // what the closest one weighs beside the words
    constexpr double SUIVANTE = 0.3;   // and the next one beside it
    constexpr double MOYENNE = 2.6;    // of what is half sure
    std::vector<Demande> demandes;
    for (const std::string& terme : termes(index().lire(texte, en_cours)))
        if ((!est_une_paire(terme) || index().dit(terme)) &&
            std::ranges::find(demandes, terme, &Demande::terme) == demandes.end())
            demandes.push_back({terme, index().poids(terme), &index().synonymes(terme)});
    std::vector<Trouvee> trouves;
    for (const Page& page : index().pages) {
        double note = par_les_mots(page, demandes), reste = QUESTIONS;
        const auto questions = par_les_questions(page, demandes);
        for (std::size_t i = 0; i < questions.size() && i < 4; ++i, reste *= SUIVANTE) note += reste * questions[i];
        const double proche = questions.empty() ? 0 : questions.front(), sur = note * proche;
        if (note > 0) trouves.push_back({page.passage, note, proche, sur / (sur + MOYENNE)});
    }
    std::ranges::stable_sort(trouves, std::greater(), &Trouvee::note);
    return trouves;
}

std::vector<Trouvee> chercher(std::string_view texte) {
    constexpr double ASSEZ = 0.4;  // of the best one, to be shown beside it
    std::vector<Trouvee> trouvees = paragraphes(texte, true);
    std::set<const Rubrique*> vues;
    const double assez = trouvees.empty() ? 0 : ASSEZ * trouvees.front().note;
    std::erase_if(trouvees, [&](const Trouvee& t) { return t.note < assez || !vues.insert(t.passage->rubrique).second; });
    return trouvees;
}

}  // namespace recherche_aide

#include "services/aide/recherche_aide.h"

#include "base/textes.h"
#include "services/aide/francais.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace recherche_aide {
namespace {

using aide_index::Passage;
using aide_index::Rubrique;
using francais::Mots;

/// Words that every question to a manual holds: « comment faire pour ».
bool est_vide(const std::string& mot) {
    static const std::set<std::string> MOTS = {
        "comment",    "pourquoi", "quoi",   "quel",   "quelle",  "quels",    "quelles",  "quand",  "combien", "etre",   "faire",
        "fait",       "fais",     "peut",   "peux",   "peuvent", "dois",     "sais",     "savoir", "aide",    "arrive", "ne",
        "dans",       "sur",      "vers",   "qui",    "que",     "ai",       "a",        "suis",   "veux",    "veut",   "dire",
        "deja",       "encore",   "e",      "y",      "si",      "depuis",   "son",      "sa",     "ses",     "leur",   "leurs",
        "cela",       "ca",       "lui",    "faut",   "va",      "vais",     "utiliser", "voir",   "trouver", "bouton", "menu",
        "logiciel",   "prendre",  "donner", "mettre", "passer",  "donc",     "mets",     "met",    "aujourd", "hui",    "hier",
        "maintenant", "aussi",    "puisse", "quelqu", "dernier", "derniere", "derniers"};
    return MOTS.contains(mot) || francais::est_vide(mot) || (mot[0] >= '0' && mot[0] <= '9');
}
/// « Pas payé » is not « payé ».
const std::string PAS = "pas";

Mots mots_pleins(std::string_view texte) {
    Mots mots = francais::mots(texte);
    std::erase_if(mots, est_vide);
    return mots;
}

/// By what a word is looked for: "imprimante" and "impriment" begin alike.
std::string debut_de_mot(const std::string& mot) {
    constexpr std::size_t DEBUT = 6;
    return mot.size() <= DEBUT ? francais::singulier(mot) : francais::racine(mot).substr(0, DEBUT);
}
/// As it stands in a text. A short word stands whole, so that a "clé" is no "client".
std::string debut(const Mots& mots) {
    std::string debut;
    for (const std::string& mot : mots) debut += " " + debut_de_mot(mot);
    return mots.back().size() < 4 ? debut + " " : debut;
}

/// One thing that is asked, and every other way to say it.
struct Notion {
    std::string mot, debut;
    std::set<std::size_t> groupes = {};  // of synonyms that it belongs to
    std::vector<std::string> synonymes = {};
    bool geste = false;
    double rarete = 1;  // few topics hold a rare word, and it says more

    /// « Modifier » says less of a topic than what is modified.
    double poids() const { return rarete * (geste ? 0.5 : 1); }

    static constexpr double FAMILLE = 0.9, SYNONYME = 0.7;
    /// The points of the best way to say it: of the word itself, of another of its family, of a synonym.
    template <class Points>
    double valoir(const Points& points) const {
        double valeur = std::max<double>(points(mot), FAMILLE * points(debut));
        for (const std::string& autre : synonymes) valeur = std::max(valeur, SYNONYME * points(autre));
        return valeur;
    }
    double veut_dire(const Notion& autre) const {
        if (debut == autre.debut) return mot == autre.mot ? 1 : FAMILLE;
        return std::ranges::any_of(groupes, [&](std::size_t g) { return autre.groupes.contains(g); }) ? SYNONYME : 0;
    }
};

bool dit(const std::string& texte, const std::string& debut) {
    return texte.find(debut) != std::string::npos;
}

/// A topic as it is searched: words that say something, each after a blank.
struct Page {
    const Rubrique* rubrique;
    std::string titre, mots_cles, resume, texte;
    struct Paragraphe {
        const Passage* passage;
        std::string titre, texte;
    };
    std::vector<Paragraphe> paragraphes;
    /// A title or a keyword says more when all of it is asked; null for what is said of the whole topic.
    std::vector<std::pair<std::vector<Notion>, const Passage*>> expressions = {};

    /// Most in the title and the keywords.
    double place(const std::string& mot) const {
        if (dit(titre, mot) || dit(mots_cles, mot)) return 6;
        if (std::ranges::any_of(paragraphes, [&](const Paragraphe& p) { return dit(p.titre, mot); })) return 4;
        return dit(resume, mot) ? 3 : dit(texte, mot) ? 1 : 0;
    }
};

/// The manual, read once.
struct Index {
    std::vector<Page> pages;
    std::set<std::string> mots;  // of the whole manual: what a slip may have meant
    std::set<std::string> verbes;
    std::vector<std::vector<std::string>> synonymes;  // groups of beginnings
    std::map<Mots, std::set<std::size_t>> groupes;    // of each expression
    std::size_t plus_longue = 1;

    Index() {
        for (const std::string& verbe : aide_index::sommaire().verbes) verbes.insert(francais::normaliser(verbe));
        for (const auto& groupe : aide_index::sommaire().synonymes) {
            std::vector<std::string> debuts;
            for (const std::string& expression : groupe) {
                Mots lus = mots_pleins(expression);
                if (lus.empty()) continue;
                mots.insert(lus.begin(), lus.end());
                plus_longue = std::max(plus_longue, lus.size());
                groupes[au_singulier(lus)].insert(synonymes.size());
                lus.back() = francais::singulier(lus.back());  // what follows it may be a plural
                debuts.push_back(" " + joindre(lus, " ") + (lus.back().size() < 4 ? " " : ""));
            }
            synonymes.push_back(std::move(debuts));
        }
        for (const Passage& p : aide_index::passages()) {
            if (p.texte == p.rubrique->resume) continue;  // what follows has sub-titles of its own
            if (pages.empty() || pages.back().rubrique != p.rubrique) {
                pages.push_back(lire(*p.rubrique));
                const auto titre = notions(mots_pleins(p.rubrique->titre));
                pages.back().expressions.emplace_back(titre, nullptr);
                if (p.sous_titre.empty()) pages.back().expressions.emplace_back(titre, &p);
            }
            Page& page = pages.back();
            page.paragraphes.push_back({&p, plat(p.sous_titre), plat(p.texte)});
            page.texte += page.paragraphes.back().texte;
            if (!p.sous_titre.empty()) page.expressions.emplace_back(notions(mots_pleins(p.sous_titre)), &p);
        }
        for (Page& page : pages) std::erase_if(page.expressions, [](const auto& e) { return e.first.empty(); });
    }

    /// The longest expressions first; « pas » alone says nothing.
    std::vector<Notion> notions(const Mots& mots) const {
        std::vector<Notion> notions;
        std::set<std::string> dites;
        std::set<std::size_t> groupes_dits;  // a thing that is said twice is asked once
        for (std::size_t i = 0, n = 0; i < mots.size(); i += n) {
            Mots dite;
            for (n = std::min(plus_longue, mots.size() - i); n > 0; --n) {
                dite.assign(mots.begin() + std::ptrdiff_t(i), mots.begin() + std::ptrdiff_t(i + n));
                if (n == 1 || groupes.contains(au_singulier(dite))) break;
            }
            Notion notion{" " + joindre(dite, " ") + " ", debut(dite)};
            if (const auto siens = groupes.find(au_singulier(dite)); siens != groupes.end()) notion.groupes = siens->second;
            if (notion.mot == " " + PAS + " " || !dites.insert(notion.debut).second ||
                std::ranges::any_of(notion.groupes, [&](std::size_t g) { return groupes_dits.contains(g); }))
                continue;
            groupes_dits.insert(notion.groupes.begin(), notion.groupes.end());
            for (const std::size_t groupe : notion.groupes)
                notion.synonymes.insert(notion.synonymes.end(), synonymes[groupe].begin(), synonymes[groupe].end());
            notion.geste = n == 1 && verbes.contains(dite[0]);
            notions.push_back(std::move(notion));
        }
        if (std::ranges::all_of(notions, &Notion::geste))  // « comment sauvegarder »
            for (Notion& notion : notions) notion.geste = false;
        return notions;
    }

private:
    static Mots au_singulier(Mots mots) {
        std::ranges::transform(mots, mots.begin(), francais::singulier);
        return mots;
    }
    std::string plat(std::string_view texte) {
        const Mots lus = mots_pleins(texte);
        mots.insert(lus.begin(), lus.end());
        return " " + joindre(lus, " ") + " ";
    }
    Page lire(const Rubrique& r) {
        Page page{&r,
                  plat(r.titre + " " + aide_index::titre(r.id, false)),
                  plat(joindre(r.mots_cles, " ")),
                  plat(r.resume),
                  plat(aide_index::texte_traduit(r.id)),
                  {}};
        for (const std::string& mot_cle : r.mots_cles)
            if (auto lues = notions(mots_pleins(mot_cle)); lues.size() > 1)
                page.expressions.emplace_back(std::move(lues), nullptr);
        return page;
    }
};
const Index& index() {
    static const Index INDEX;
    return INDEX;
}

/// Slips put right, with care: « ciment » is no « client ».
Mots lire(std::string_view texte) {
    constexpr double PROCHE = 0.84;
    Mots mots = mots_pleins(texte);
    for (std::string& mot : mots) {
        const auto suivant = index().mots.lower_bound(mot);  // the last one may not be finished
        if (suivant == index().mots.end() || !suivant->starts_with(mot)) mot = francais::corriger(mot, index().mots, PROCHE);
    }
    return mots;
}

bool dit_le_geste(const std::vector<Notion>& expression, const std::vector<Notion>& demandees) {
    return std::ranges::any_of(expression, [&](const Notion& sienne) {
        return sienne.geste && std::ranges::any_of(demandees, [&](const Notion& notion) { return notion.veut_dire(sienne) > 0; });
    });
}
/// « Supprimer un client », to who asks how to add one.
bool autre_geste(const std::vector<Notion>& expression, const std::vector<Notion>& demandees) {
    return std::ranges::any_of(expression, &Notion::geste) && std::ranges::any_of(demandees, &Notion::geste) &&
           !dit_le_geste(expression, demandees);
}

/// A title or a keyword of which only a part is asked says little.
double ensemble(const std::vector<Notion>& expression, const std::vector<Notion>& demandees) {
    if (autre_geste(expression, demandees)) return 0;
    double poids = 0, dite = 0, entiere = 0;
    for (const Notion& sienne : expression) {
        double note = 0;
        for (const Notion& notion : demandees) note = std::max(note, notion.poids() * notion.veut_dire(sienne));
        poids += note;
        dite += note > 0 ? sienne.poids() : 0;
        entiere += sienne.poids();
    }
    return poids * std::pow(dite / entiere, 3);
}

/// The first paragraph tells what the title of its topic says; the others have their own.
void choisir_le_paragraphe(const Page& page, const std::vector<Notion>& demandees, Trouvee& t) {
    std::map<const Passage*, double> entieres;
    std::set<const Passage*> a_part;  // « Corriger un bulletin », to who asks how to make one
    for (const auto& [expression, passage] : page.expressions) {
        if (passage && std::ranges::any_of(expression, &Notion::geste) && !dit_le_geste(expression, demandees))
            a_part.insert(passage);
        const double entiere = expression.size() > 1 ? 4 : passage ? 1 : 2;  // one word chooses a topic, less a paragraph
        entieres[passage] = std::max(entieres[passage], entiere * ensemble(expression, demandees));
    }
    double meilleur = -1, choisi = -1;
    for (const auto& p : page.paragraphes) {
        const std::string& titre = p.passage->sous_titre.empty() ? page.titre : p.titre;
        double note = entieres[p.passage], du_titre = 0;
        for (const Notion& notion : demandees) {
            const double ici = notion.rarete * notion.valoir([&](const std::string& m) {
                return dit(titre, m) ? 3 : dit(p.texte, m) ? 1 : 0;
            });
            note += ici;
            du_titre += ici > notion.rarete ? ici - notion.rarete : 0;
        }
        meilleur = std::max(meilleur, note);
        if (a_part.contains(p.passage)) note -= du_titre;
        if (note > choisi) {
            choisi = note;
            t.passage = p.passage;
        }
    }
    t.note += entieres[nullptr] + meilleur;
}

}  // namespace

std::vector<std::string> debuts(std::string_view texte) {
    Mots mots = lire(texte);
    std::ranges::transform(mots, mots.begin(), debut_de_mot);
    std::erase_if(mots, [](const std::string& mot) { return mot.size() < 2 || mot == PAS; });
    return mots;
}

std::vector<Trouvee> chercher(std::string_view texte) {
    constexpr double ASSEZ = 0.4;  // of the best one, to be shown beside it
    constexpr double SUJET = 3;    // the place of what a topic is about: not said in passing, as « de temps en temps »
    constexpr double INCONNU = 3;  // the weight of a word that the manual doesn't know
    const auto& pages = index().pages;
    if (pages.empty()) return {};
    auto demandees = index().notions(lire(texte));
    std::vector<Trouvee> trouvees(pages.size());
    std::vector<bool> annoncees(pages.size()), gestes(pages.size());
    double tout = 0;
    bool sujet = false;  // « se connecter » has none but what it does
    for (Notion& notion : demandees) {
        std::vector<double> places;
        for (const Page& page : pages) places.push_back(notion.valoir([&](const std::string& m) { return page.place(m); }));
        const auto ou = std::ranges::count_if(places, [](double place) { return place > 0; });
        notion.rarete = ou ? std::log(1 + double(pages.size()) / double(ou)) : INCONNU;
        tout += notion.poids();
        sujet = sujet || (!notion.geste && std::ranges::max(places) > SUJET / 2);
        for (std::size_t i = 0; i < pages.size(); ++i) {
            trouvees[i].note += notion.poids() * places[i];
            trouvees[i].part += notion.poids() * std::min(1.0, places[i] / SUJET);
            (notion.geste ? gestes : annoncees)[i] = (notion.geste ? gestes : annoncees)[i] || places[i] > SUJET / 2;
        }
    }
    for (std::size_t i = 0; i < pages.size(); ++i) {
        trouvees[i].part = (sujet ? annoncees : gestes)[i] ? trouvees[i].part / tout : 0;
        choisir_le_paragraphe(pages[i], demandees, trouvees[i]);
    }
    std::ranges::stable_sort(trouvees, std::greater(), &Trouvee::note);
    const double assez = ASSEZ * trouvees.front().note;
    std::erase_if(trouvees, [&](const Trouvee& t) { return t.note <= 0 || t.note < assez; });
    return trouvees;
}

}  // namespace recherche_aide

#include "services/assistant/aide_reponses.h"

#include "base/textes.h"
#include "services/aide/aide_index.h"
#include "services/assistant/lexique.h"

#include <cmath>
#include <unordered_map>

namespace assistant::aide_reponses {

namespace {

using aide_index::Passage;
using Termes = std::vector<std::string>;

// How passages are weighed. K1 and B are the usual ones of such rankings; the others were tried on the questions of the tests.
constexpr double K1 = 1.5, B = 0.75, VERBE = 0.5, EQUIVALENT = 0.8, VARIANTE = 0.4, TITRE = 1.5, MOT_CLE = 0.5;
constexpr double SEUIL = 4.0, BONUS_ECRAN = 1.3;
constexpr double A_COTE = 0.3;  // less for what stands under a sub-title that nobody asked for: its topic begins elsewhere
constexpr double VOISIN = 0.6;  // of the best one: what is worth a word beside it
constexpr std::size_t VARIANTES = 8, RETENUS = 3, LONGUEUR = 900;

/// "transferer" and "transfert" are "transf".
std::string cle(std::string_view mot) {
    std::string racine = francais::racine(mot);
    if (racine.size() > 6 && racine.starts_with("re")) racine.erase(0, 2);
    return racine.substr(0, 6);
}
Termes termes(std::string_view texte) {
    Termes liste;
    for (const std::string& mot : francais::mots(texte))
        if (!aide_index::est_vide(mot)) liste.push_back(cle(mot));
    return liste;
}

/// What the manual says of searching it.
struct Reglages {
    std::set<std::string> verbes;                                   // that say little: "faire", "modifier"
    std::map<std::string, std::set<std::string>> equivalents = {};  // "client" and "acheteur"

    Reglages() {
        const auto lire = [](const std::vector<std::string>& expressions) {
            std::set<std::string> cles;
            for (const std::string& expression : expressions)
                for (const std::string& mot : francais::mots(expression)) cles.insert(cle(mot));
            return cles;
        };
        verbes = lire(aide_index::sommaire().verbes);
        for (const auto& groupe : aide_index::sommaire().synonymes) {
            const auto cles = lire(groupe);
            for (const std::string& c : cles) equivalents[c].insert(cles.begin(), cles.end());
        }
    }
};

struct Document {
    std::unordered_map<std::string, int> frequences = {};
    double longueur = 0;
    std::set<std::pair<std::string, std::string>> voisins = {};
    std::set<std::string> titre = {}, sous_titre = {}, mots_cles = {};
    std::vector<Termes> phrases = {};  // the title, and keywords of several words

    void compter(const Termes& t, int fois = 1) {
        for (const std::string& terme : t) frequences[terme] += fois;
        longueur += static_cast<double>(t.size()) * fois;
    }
    void noter_voisins(const Termes& t) {
        for (std::size_t i = 1; i < t.size(); ++i) voisins.emplace(t[i - 1], t[i]);
    }
};

struct Index {
    Reglages reglages;
    std::vector<Document> documents;  // one a passage
    std::unordered_map<std::string, int> presences;
    double longueur_moyenne = 0;

    Index() {
        for (const Passage& p : aide_index::passages()) {
            Document d;
            const Termes texte = termes(p.texte), titre = termes(p.rubrique->titre), sous_titre = termes(p.sous_titre);
            d.compter(texte);
            d.compter(titre);
            d.compter(sous_titre, 2);
            d.noter_voisins(texte);
            d.noter_voisins(sous_titre);
            d.titre.insert(titre.begin(), titre.end());
            d.sous_titre.insert(sous_titre.begin(), sous_titre.end());
            d.phrases.push_back(titre);
            for (const std::string& mot_cle : p.rubrique->mots_cles) {
                const Termes t = termes(mot_cle);
                d.compter(t, 2);
                d.mots_cles.insert(t.begin(), t.end());
                if (std::set(t.begin(), t.end()).size() > 1) d.phrases.push_back(t);
            }
            for (const auto& [terme, _] : d.frequences) ++presences[terme];
            longueur_moyenne += d.longueur;
            documents.push_back(std::move(d));
        }
        longueur_moyenne /= std::max<double>(1, static_cast<double>(documents.size()));
    }
    /// A rare word says more; the most common one still says what is asked.
    double rarete(const std::string& terme) const {
        const auto presence = presences.find(terme);
        const double n = presence == presences.end() ? 0 : presence->second;
        return std::max(1.0, std::log(1 + (static_cast<double>(documents.size()) - n + 0.5) / (n + 0.5)));
    }
};
const Index& index() {
    static const Index INDEX;
    return INDEX;
}

/// One thing that is asked, by all the words that mean it, with their weights.
struct Groupe : std::map<std::string, double> {
    using map::map;
    bool sujet = false;  // the question is about it
    bool geste = false;  // « comment supprimer »
};

/// The words that only ask: « pourquoi », « ne marche pas ». Those of an order say what is to be done, unless something is said
/// besides: « comment sauvegarder ».
std::set<std::string> qui_demandent(std::string_view question) {
    std::set<std::string> mots, ordres;
    bool autre = false;
    for (const auto& terme : Lexique::actuel().lire(francais::mots(question))) {
        const bool demande = terme.concept_ == "AIDE" || terme.concept_ == "DEFINITION" || terme.concept_ == Lexique::NEUTRE;
        if (demande || terme.concept_ == "ORDRE")
            (demande ? mots : ordres).insert(terme.mots.begin(), terme.mots.end());
        else
            autre = autre || !std::ranges::all_of(terme.mots, aide_index::est_vide);
    }
    if (autre) mots.merge(ordres);
    return mots;
}

std::vector<Groupe> lire_question(std::string_view question) {
    const Reglages& reglages = index().reglages;
    std::vector<Groupe> groupes;
    std::set<std::string> connues;
    const auto accessoires = qui_demandent(question);
    std::string avant;
    int gestes = 0;
    for (const std::string& mot : francais::mots(question)) {
        const bool geste = std::exchange(avant, mot) == "comment";  // « comment brancher un téléphone » is about the telephone
        const std::string c = cle(mot);
        if (aide_index::est_vide(mot) || !connues.insert(c).second) continue;
        const bool infinitif = mot.ends_with("er") || mot.ends_with("ez") || mot.ends_with("ir") || mot.ends_with("re");
        const double poids = infinitif && reglages.verbes.contains(c) ? VERBE : 1;
        Groupe& groupe = groupes.emplace_back(Groupe{{c, poids}});
        groupe.geste = geste && infinitif;
        gestes += groupe.geste;
        // All of the manual is about the program: « connecter le téléphone au logiciel » is about the telephone.
        groupe.sujet = poids == 1 && mot != "logiciel" && !accessoires.contains(mot) && !(geste && infinitif);
        if (const auto e = reglages.equivalents.find(c); e != reglages.equivalents.end())
            for (const std::string& equivalent : e->second) groupe.try_emplace(equivalent, poids * EQUIVALENT);
    }
    if (std::ranges::none_of(groupes, &Groupe::sujet) && !groupes.empty()) groupes.front().sujet = gestes > 0;
    for (const std::string& concept_ : Lexique::actuel().concepts(question)) {
        if (concept_ == "AIDE" || concept_ == "DEFINITION" || concept_ == Lexique::NEUTRE) continue;
        Groupe groupe;
        const auto& variantes = Lexique::actuel().variantes(concept_);
        for (std::size_t i = 0; i < std::min(variantes.size(), VARIANTES); ++i)
            for (const std::string& terme : termes(variantes[i]))
                if (!connues.contains(terme)) groupe.try_emplace(terme, VARIANTE);
        if (!groupe.empty()) groupes.push_back(std::move(groupe));
    }
    return groupes;
}

/// The words of a keyword follow one another in the question.
bool se_lit(const Termes& phrase, const std::vector<std::set<std::string>>& suite) {
    for (std::size_t debut = 0; debut + phrase.size() <= suite.size(); ++debut) {
        std::size_t i = 0;
        while (i < phrase.size() && suite[debut + i].contains(phrase[i])) ++i;
        if (i == phrase.size()) return true;
    }
    return false;
}

struct Note {
    const Passage* passage;
    double score;
    bool entiere = true;  // it holds every word that the question is about
    bool geste = true;    // and what is to be done with it
};

/// The best first. A single word in passing answers nothing: « quel temps fait-il » is no question about "de temps en temps".
std::vector<Note> classer(std::string_view question) {
    const auto groupes = lire_question(question);
    std::vector<std::set<std::string>> suite;
    Termes sujets;
    for (const Groupe& groupe : groupes) {
        std::set<std::string> forts;
        for (const auto& [terme, poids] : groupe) {
            if (poids > VARIANTE) forts.insert(terme);
            if (poids == 1) sujets.push_back(terme);
        }
        if (!forts.empty()) suite.push_back(std::move(forts));
    }
    const bool a_un_sujet = std::ranges::any_of(groupes, &Groupe::sujet);  // « ça ne marche pas » has none
    const Index& index = aide_reponses::index();
    std::vector<Note> notes;
    for (std::size_t i = 0; i < index.documents.size(); ++i) {
        const Document& d = index.documents[i];
        const double norme = K1 * (1 - B + B * d.longueur / index.longueur_moyenne);
        double score = 0;
        int trouves = 0;
        bool annonce = false, entiere = a_un_sujet, geste = true;
        std::set<std::string> precises;  // of its sub-title
        for (const Groupe& groupe : groupes) {
            double meilleur = 0;
            bool trouve = false;
            for (const auto& [terme, poids] : groupe) {
                const auto f = d.frequences.find(terme);
                if (f == d.frequences.end()) continue;
                double valeur = f->second * (K1 + 1) / (f->second + norme);
                if (poids > VARIANTE) {
                    const bool au_sous_titre = d.sous_titre.contains(terme), au_titre = au_sous_titre || d.titre.contains(terme),
                               mot_cle = d.mots_cles.contains(terme);
                    if (au_sous_titre) precises.insert(terme);
                    valeur += (au_titre ? TITRE : 0) + (mot_cle ? MOT_CLE : 0);
                    annonce = annonce || au_titre || mot_cle;
                    trouve = true;
                }
                meilleur = std::max(meilleur, poids * index.rarete(terme) * valeur);
            }
            score += meilleur;
            trouves += trouve;
            entiere = entiere && (trouve || !groupe.sujet);
            geste = geste && (trouve || !groupe.geste);
        }
        if (!annonce && trouves < 2) continue;
        for (std::size_t s = 1; s < sujets.size(); ++s)
            if (d.voisins.contains({sujets[s - 1], sujets[s]}))
                score += (index.rarete(sujets[s - 1]) + index.rarete(sujets[s])) / 2;
        for (const Termes& phrase : d.phrases)
            if (se_lit(phrase, suite))
                for (const std::string& terme : phrase) score += index.rarete(terme);
        const double part = d.sous_titre.empty() ? 0 : 1 - double(precises.size()) / double(d.sous_titre.size());
        notes.push_back({&aide_index::passages()[i], score * (1 - A_COTE * part), entiere, geste});
    }
    std::ranges::stable_sort(notes, std::greater(), &Note::score);
    return notes;
}

/// Its whole lines within so many characters; a single one is cut after a sentence, else after a word.
std::string raccourcir(const std::string& texte, std::size_t longueur) {
    if (nb_caracteres(texte) <= longueur) return texte;
    const std::string debut(premiers_caracteres(texte, longueur));
    for (const std::string_view fin : {"\n", ". ", " ; ", "! ", "? "})
        if (const auto ici = debut.rfind(fin); ici != debut.npos && ici >= debut.size() / 2)
            return std::string(rogner(debut.substr(0, ici + fin.size())));
    return debut.substr(0, debut.rfind(' ')) + "…";
}

Reponse de_la_rubrique(const aide_index::Rubrique& rubrique, std::string texte) {
    Reponse r{.texte = std::move(texte), .source = tr("Aide — {titre}", {{"titre", rubrique.nom()}})};
    r.actions = {{tr("Ouvrir la rubrique"), Action::OUVRIR_RUBRIQUE, rubrique.id}};
    return r;
}

}  // namespace

std::optional<Reponse> repondre(std::string_view question, std::string_view rubrique) {
    std::vector<Note> notes = classer(question);
    if (notes.empty() || notes.front().score < SEUIL) return {};
    // Among what answers, the screen in front comes first.
    const auto avec_bonus = [&](const Note& n) {
        return n.score * (n.passage->rubrique->id == rubrique && n.score >= SEUIL ? BONUS_ECRAN : 1);
    };
    std::ranges::stable_sort(notes, std::greater(), avec_bonus);
    const auto entiere = std::ranges::find_if(notes, [](const Note& n) { return n.entiere && n.score >= SEUIL; });
    if (entiere == notes.end()) {
        Reponse r = de_la_rubrique(*notes.front().passage->rubrique, tr("Je ne sais pas. Cette rubrique en parle peut-être."));
        r.statut = Statut::CLARIFICATION;
        return r;
    }
    // Its topic is the right one; the paragraph that says most of it may have other words for the rest.
    auto paragraphe = std::ranges::find(notes, entiere->passage->rubrique, [](const Note& n) { return n.passage->rubrique; });
    // « Comment supprimer un client » is told under what happens to those who don't pay.
    const auto precis = std::find_if(
        paragraphe, notes.end(), [&](const Note& n) { return n.passage->rubrique == paragraphe->passage->rubrique && n.geste; });
    if (precis != notes.end()) paragraphe = precis;
    std::rotate(notes.begin(), paragraphe, paragraphe + 1);

    const Passage& principal = *notes.front().passage;
    std::string texte = (principal.sous_titre.empty() ? principal.rubrique->titre : principal.sous_titre) + " :\n" +
                        raccourcir(principal.texte, LONGUEUR);
    std::vector<const aide_index::Rubrique*> voisines{principal.rubrique};
    for (const Note& n : notes | std::views::drop(1)) {
        const aide_index::Rubrique* autre = n.passage->rubrique;
        if (voisines.size() == RETENUS || n.score < notes.front().score * VOISIN) break;
        if (std::ranges::find(voisines, autre) != voisines.end()) continue;
        voisines.push_back(autre);
        texte += "\n" + tr("Voir aussi {titre}.", {{"titre", autre->nom()}});
    }
    Reponse r = de_la_rubrique(*principal.rubrique, std::move(texte));
    r.score = notes.front().score;
    return r;
}

std::optional<Reponse> presenter_rubrique(std::string_view rubrique) {
    std::vector<const Passage*> siens;
    for (const Passage& p : aide_index::passages())
        if (p.rubrique->id == rubrique) siens.push_back(&p);
    if (siens.empty()) return {};
    std::string texte = tr("Cet écran est décrit dans la rubrique {titre}.", {{"titre", siens[0]->rubrique->nom()}}) + "\n" +
                        raccourcir(siens[0]->texte, LONGUEUR);
    return de_la_rubrique(*siens[0]->rubrique, std::move(texte));
}

}  // namespace assistant::aide_reponses

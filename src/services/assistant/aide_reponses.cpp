#include "services/assistant/aide_reponses.h"

#include "base/textes.h"
#include "services/aide/aide_index.h"
#include "services/aide/recherche_aide.h"

#include <map>

namespace assistant::aide_reponses {

namespace {

using aide_index::Passage;
using recherche_aide::Trouvee;

// How sure the manual is of a paragraph: it answers, or comes near.
constexpr double SUR = 0.5, PROCHE = 0.27;
// « Modifier la facture » means those of the screen in front; who says more than such a few words means what he says.
constexpr double BONUS_ECRAN = 1.5, BONUS_PRECIS = 1.15;
constexpr std::size_t PEU_DE_MOTS = 2;
constexpr double VOISIN = 0.65;  // of the best one: below it, none was ever the one that was meant
constexpr std::size_t RETENUS = 3, LONGUEUR = 1400, EXTRAIT = 320;

/// Its whole lines within so many characters; a single one is cut after a sentence, else after a word. No question stands last:
/// its answer is what follows.
std::string raccourcir(const std::string& texte, std::size_t longueur) {
    if (nb_caracteres(texte) <= longueur) return texte;
    std::string debut(premiers_caracteres(texte, longueur));
    for (const std::string_view fin : {"\n", ". ", " ; ", "! "})
        if (const auto ici = debut.rfind(fin); ici != debut.npos && ici >= debut.size() / 2) {
            debut = rogner(debut.substr(0, ici + fin.size()));
            const auto derniere = debut.rfind('\n');
            return debut.ends_with('?') && derniere != debut.npos ? debut.substr(0, derniere) : debut;
        }
    return debut.substr(0, debut.rfind(' ')) + "…";
}

/// « Et si c'était hier » is about what was asked before, as far as it says nothing else.
void continuer(std::vector<Trouvee>& trouvees, const std::vector<Trouvee>& avant) {
    constexpr double RESTE = 0.3, SUJET = 0.5;  // of what it is about, and of how sure that is
    for (const Trouvee& a : avant) {
        auto t = std::ranges::find(trouvees, a.passage, &Trouvee::passage);
        if (t == trouvees.end()) t = trouvees.insert(t, {a.passage});
        t->note += RESTE * a.note;
        t->part = 1 - (1 - t->part) * (1 - SUJET * a.part);
    }
    std::ranges::stable_sort(trouvees, std::greater(), &Trouvee::note);
}

const std::string& titre(const Passage& passage) {
    return passage.sous_titre.empty() ? passage.rubrique->titre : passage.sous_titre;
}

Action ouvrir(const std::string& libelle, const Passage& passage) {
    return {libelle, Action::OUVRIR_RUBRIQUE, passage.rubrique->id, passage.rang};
}
Reponse du_passage(const Passage& passage, std::string texte) {
    Reponse r{.texte = std::move(texte), .source = tr("Aide — {titre}", {{"titre", passage.rubrique->nom()}})};
    r.actions = {ouvrir(tr("Ouvrir la rubrique"), passage)};
    return r;
}

}  // namespace

std::optional<Reponse> repondre(std::string_view question, std::string_view rubrique, std::string_view avant) {
    std::vector<Trouvee> trouvees = recherche_aide::paragraphes(question);
    if (const auto d_avant = avant.empty() ? std::vector<Trouvee>() : recherche_aide::paragraphes(avant); !d_avant.empty()) {
        continuer(trouvees, d_avant);
        rubrique = d_avant.front().passage->rubrique->id;
    }
    std::erase_if(trouvees, [](const Trouvee& t) { return t.part < PROCHE; });
    if (trouvees.empty()) return {};
    // Among what answers, the screen in front comes first, or what was shown before.
    const auto d_ici = [&](const Trouvee& t) { return t.passage->rubrique->id == rubrique; };
    if (std::ranges::any_of(trouvees, d_ici)) {
        const double bonus = recherche_aide::debuts(question).size() <= PEU_DE_MOTS ? BONUS_ECRAN : BONUS_PRECIS;
        std::ranges::stable_sort(trouvees, std::greater(), [&](const Trouvee& t) { return t.note * (d_ici(t) ? bonus : 1); });
    }

    const Trouvee& principale = trouvees.front();
    const Passage& passage = *principale.passage;
    std::string texte = titre(passage) + " :\n" + raccourcir(passage.texte, LONGUEUR);
    std::vector<Action> renvois;
    // It may as well be one of the next that was meant; no topic is heard three times.
    std::map<const aide_index::Rubrique*, int> dites = {{passage.rubrique, 1}};
    for (std::size_t i = 1, retenus = 1; i < trouvees.size() && retenus < RETENUS; ++i) {
        const Passage& autre = *trouvees[i].passage;
        if (trouvees[i].note < principale.note * VOISIN) break;
        if (++dites[autre.rubrique] > 2) continue;
        texte += "\n" + tr("Ou bien, « {titre} » :", {{"titre", titre(autre)}}) + "\n" + raccourcir(autre.texte, EXTRAIT);
        renvois.push_back(ouvrir(titre(autre), autre));
        ++retenus;
    }
    const bool seule = renvois.empty();  // nothing else comes near
    Reponse r = du_passage(passage, std::move(texte));
    r.renvois = std::move(renvois);
    r.score = principale.part;
    if (principale.part < SUR && !seule) {
        r.texte = tr("Je ne suis pas sûr d'avoir compris. Est-ce cela ?") + "\n" + r.texte;
        r.statut = Statut::CLARIFICATION;
    }
    return r;
}

std::optional<Reponse> presenter_rubrique(std::string_view rubrique) {
    std::vector<const Passage*> siens;
    for (const Passage& p : aide_index::passages())
        if (p.rubrique->id == rubrique) siens.push_back(&p);
    if (siens.empty()) return {};
    std::string texte = tr("Cet écran est décrit dans la rubrique {titre}.", {{"titre", siens[0]->rubrique->nom()}}) + "\n" +
                        raccourcir(siens[0]->texte, LONGUEUR);
    if (siens.size() > 1 && siens[0]->texte == siens[0]->rubrique->resume)  // all of it stands under sub-titles
        texte += "\n" + siens[1]->sous_titre + " :\n" + raccourcir(siens[1]->texte, LONGUEUR);
    return du_passage(*siens[0], std::move(texte));
}

}  // namespace assistant::aide_reponses

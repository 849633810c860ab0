/*
 * Learns the words of a set of texts, then turns the words of a question into words it has learnt.
 * retenir counts the words text by text, and ecouter then builds the spelling list and the table
 * of sounds from these counts. It has to run after the last retenir: a word retained later is
 * recognised as it stands, but not through a slip. lire only reads these tables, and tries the
 * surest reading of a word first and the loosest last.
 */
#include "services/aide/vocabulaire_aide.h"

#include "services/aide/aide_index.h"

#include <algorithm>

namespace vocabulaire_aide {

using francais::Mots;

// Words are compared as they come: the list is in lower case without accents, so « déjà » would
// not match « deja » here.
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
    return MOTS.contains(mot) || aide_index::sommaire().gens.contains(mot) || francais::est_vide(mot);
}

/// « La paye », « ma fiche de paye »: no payment, but wages.
static bool est_un_salaire(const std::string& mot, const Mots& avant) {
    // These can stand before a noun as well as before a verb (« je la paye »), which is why the
    // word before them is looked at too.
    static const std::set<std::string> DETERMINANTS = {"la",  "ma",    "sa", "ta",  "leur", "leurs",
                                                       "les", "notre", "de", "des", "une"};
    static const std::set<std::string> SUJETS = {"je", "tu", "il", "elle", "on", "nous", "vous", "ils", "elles", "qui", "ne"};
    // With « la paye » there is one word before, and it is wages. With « je la paye » the word
    // before « la » is a subject, so it stays a payment. The size is tested first, as the index
    // would otherwise run off the front.
    return (mot == "paye" || mot == "payes") && !avant.empty() && DETERMINANTS.contains(avant.back()) &&
           (avant.size() == 1 || !SUJETS.contains(avant[avant.size() - 2]));
}

/// « Où est passé mon article »: it has disappeared.
static bool a_disparu(const std::string& mot, const Mots& avant) {
    // The prefix also takes « passee » and « passes ». Both preceding words are needed: « est
    // passe » without « ou » keeps its meaning.
    return mot.starts_with("passe") && avant.size() > 1 && avant[avant.size() - 2] == "ou" &&
           (avant.back() == "est" || avant.back() == "sont");
}

/// « mdp » for « mot de passe »
static Mots en_toutes_lettres(std::string_view texte) {
    Mots mots;
    // The list built so far serves as context for the next word, so the two tests above see
    // abbreviations already written out. The words of an expansion are added as they are and not
    // looked up again.
    for (const std::string& mot : francais::mots(texte)) {
        const auto entier = aide_index::sommaire().abreviations.find(mot);
        if (entier != aide_index::sommaire().abreviations.end())
            std::ranges::move(francais::mots(entier->second), std::back_inserter(mots));
        else
            mots.push_back(est_un_salaire(mot, mots) ? "paie" : a_disparu(mot, mots) ? "disparu" : mot);
    }
    return mots;
}
Mots Vocabulaire::retenir(const std::string& texte) {
    Mots mots = francais::mots(texte);
    for (const std::string& mot : mots) ++mots_[mot];
    return mots;
}
/// Of the words that sound alike, the one that is said most.
void Vocabulaire::ecouter() {
    // The map is walked in alphabetical order, so each insertion at the end of the set is cheap.
    // It also settles ties: with equal counts the word met first keeps the sound, as only a
    // greater count replaces it.
    for (const auto& [mot, n] : mots_) {
        vocabulaire_.insert(vocabulaire_.end(), mot);
        std::string& entendu = sons_[francais::son(mot)];
        if (entendu.empty() || mots_[entendu] < n) entendu = mot;
    }
}
bool Vocabulaire::connait(const std::string& mot) const {
    return mots_.contains(mot) || est_vide(mot);
}
/// « koi », « tiket », « envoyé » for « envoyer »; nothing for what sounds like no word.
std::string Vocabulaire::comme_entendu(const std::string& mot) const {
    // The sound must have two signs, or one for a word of two letters; less would match too much.
    if (francais::son(mot).size() < std::min<std::size_t>(2, mot.size() - 1)) return {};  // « zzz »
    // The second try adds a final « e », for somebody who left it off.
    for (const std::string& ecrit : {mot, mot + "e"})
        if (const auto ici = sons_.find(francais::son(ecrit)); ici != sons_.end()) return ici->second;
    return {};
}
/// « largent », « souvre », « jveu »
std::string Vocabulaire::sans_elision(const std::string& mot) const {
    // The letters are those that French elides before an apostrophe. From four letters on, at
    // least three remain once the first is taken off: « largent » leaves « argent ».
    if (mot.size() < 4 || std::string_view("ldjmnsct").find(mot[0]) == std::string_view::npos) return {};
    const std::string reste = mot.substr(1);
    return connait(reste) ? reste : comme_entendu(reste);
}

Mots Vocabulaire::lire(std::string_view texte, bool en_cours) const {
    Mots lus;
    const Mots tapes = en_toutes_lettres(texte);
    for (const std::string& mot : tapes) {
        // Comes before the test for digits, so a word with a digit that the manual itself uses is
        // kept.
        if (connait(mot)) {
            lus.push_back(mot);
            continue;
        }
        if (std::ranges::any_of(mot, [](unsigned char c) { return std::isdigit(c); })) continue;  // an amount, a number
        // Addresses are compared, not texts: the same letters typed earlier in the question are a
        // finished word and do not count as the last one.
        if (en_cours && &mot == &tapes.back() && mot.size() > 2) {
            // In a sorted map, the first word not before the typed letters is also the first that
            // begins with them, if there is one.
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
            // A correction that lands on an empty word would lose what was asked, so the typed
            // word is kept instead.
            lus.push_back(est_vide(corrige) ? mot : corrige);  // « pleuvoir » is no « pouvoir »
        }
    }
    return lus;
}

}  // namespace vocabulaire_aide

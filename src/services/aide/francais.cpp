/*
 * Turns hurried French into folded words, reads numbers from them, and compares words by root, by
 * sound and by spelling. Text enters through mots, which folds it with normaliser and then cuts
 * it; phrase and nombre_en_lettres start from that list. est_unite, est_vide and singulier fold
 * nothing themselves and expect folded words, while racine and son fold their own argument.
 * corriger brings the comparisons together: consonants, likeness and roots decide whether one
 * known word was meant.
 */
#include "services/aide/francais.h"

#include "base/textes.h"

#include <algorithm>
#include <map>

namespace francais {
namespace {

/// The bytes of the letter or digit that stands there, in any script; 0 for anything else.
std::size_t lettre(std::string_view texte, std::size_t i) {
    // Past the end counts as a blank, so callers need no check of their own. Capitals give 0: the
    // text must be folded first.
    const auto c = static_cast<unsigned char>(i < texte.size() ? texte[i] : ' ');
    if (c < 0x80) return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') ? 1 : 0;
    // The first byte tells the length in UTF-8. A byte that continues a character gives 0, so mots
    // steps over a long sign byte by byte.
    return c > 0xC2 && c < 0xE0 ? 2 : c >= 0xE0 && c <= 0xED && c != 0xE2 ? 3 : 0;  // these two hold signs
}

const std::map<std::string, int, std::less<>> NOMBRES = {
    {"zero", 0},    {"un", 1},        {"deux", 2},       {"trois", 3},    {"quatre", 4}, {"cinq", 5},
    {"six", 6},     {"sept", 7},      {"huit", 8},       {"neuf", 9},     {"dix", 10},   {"onze", 11},
    {"douze", 12},  {"treize", 13},   {"quatorze", 14},  {"quinze", 15},  {"seize", 16}, {"vingt", 20},
    {"trente", 30}, {"quarante", 40}, {"cinquante", 50}, {"soixante", 60}};
const std::map<std::string, int, std::less<>> ENVIRON = {{"dizaine", 10},   {"douzaine", 12},  {"quinzaine", 15},
                                                         {"vingtaine", 20}, {"trentaine", 30}, {"centaine", 100}};

// Nothing, and not 0, for a missing word, since « zero » is a number too.
std::optional<int> lire(const std::map<std::string, int, std::less<>>& table, const std::string& mot) {
    const auto trouve = table.find(mot);
    return trouve == table.end() ? std::nullopt : std::optional(trouve->second);
}

/// What follows a ten: a unit, or from ten to nineteen.
std::optional<int> unite(const Mots& reste) {
    if (reste.size() == 1) return lire(NOMBRES, reste[0]);
    if (reste.size() != 2 || reste[0] != "dix") return {};
    const auto n = lire(NOMBRES, reste[1]);
    // « dix sept » is 17, but 11 to 16 have words of their own and never follow « dix ».
    return n && *n >= 7 && *n <= 9 ? std::optional(10 + *n) : std::nullopt;
}

/// The longest block of two texts; among equals the first.
struct Bloc {
    std::size_t a = 0, b = 0, n = 0;
};
Bloc plus_long(std::string_view a, std::string_view b) {
    Bloc meilleur;
    // Two rows are enough: cell j + 1 is the length of the common run that ends at a[i] and b[j],
    // one more than cell j of the row before. Cell 0 stays 0, for runs that start with b.
    std::vector<std::size_t> avant(b.size() + 1), ici(b.size() + 1);
    for (std::size_t i = 0; i < a.size(); ++i, std::swap(avant, ici))
        for (std::size_t j = 0; j < b.size(); ++j) {
            ici[j + 1] = a[i] == b[j] ? avant[j] + 1 : 0;
            if (ici[j + 1] > meilleur.n) meilleur = {i + 1 - ici[j + 1], j + 1 - ici[j + 1], ici[j + 1]};
        }
    return meilleur;
}
// Takes the longest block, then does the same on its left and on its right, so blocks never cross.
// « combein » and « combien » share « comb », « e » and « n »: 6 letters.
std::size_t communs(std::string_view a, std::string_view b) {
    const Bloc bloc = plus_long(a, b);
    if (!bloc.n) return 0;
    return bloc.n + communs(a.substr(0, bloc.a), b.substr(0, bloc.b)) +
           communs(a.substr(bloc.a + bloc.n), b.substr(bloc.b + bloc.n));
}

/// The sounds between the vowels, a doubled one once: "combein" and "combien" have the same, and "telefone" that of "telephone".
std::string consonnes(std::string_view mot) {
    // A consonant is compared with the last one kept, so two equal ones around a vowel also become
    // one: « banane » gives « bn ».
    std::string s;
    for (char c : remplacer(mot, "ph", "f")) {
        if (std::string_view("aeiouyh").find(c) != std::string_view::npos) continue;
        if (std::string_view("kqsxz").find(c) != std::string_view::npos) c = 'c';
        if (c == 'm') c = 'n';
        if (s.empty() || s.back() != c) s += c;
    }
    return s;
}

char son(char c) {
    return c == 'k' || c == 'q' ? 'c' : c;
}

/// One letter more or less, or two that changed places.
bool presque(std::string_view a, std::string_view b) {
    if (a.size() > b.size()) std::swap(a, b);
    // Skips the common start. As a is the shorter one, rb holds at least one letter when the
    // lengths differ, and substr(1) can't throw.
    const auto [x, y] = std::ranges::mismatch(a, b);
    const std::string_view ra(x, a.end()), rb(y, b.end());
    if (b.size() == a.size() + 1) return rb.substr(1) == ra;
    // At equal lengths one changed letter fails: « mangue » has the consonants « ng », « manque »
    // has « nc », and neither passes for the other.
    return a.size() == b.size() &&
           (ra.empty() || (ra.size() > 1 && ra[0] == rb[1] && ra[1] == rb[0] && ra.substr(2) == rb.substr(2)));
}

/// One letter more, less, changed, or two that changed places.
bool une_faute(std::string_view a, std::string_view b) {
    if (a.size() > b.size()) std::swap(a, b);
    if (b.size() - a.size() > 1) return false;
    const auto [x, y] = std::ranges::mismatch(a, b);
    const std::string_view ra(x, a.end()), rb(y, b.end());
    if (ra.size() != rb.size()) return rb.substr(1) == ra;
    return ra.empty() || ra.substr(1) == rb.substr(1) ||
           (ra.size() > 1 && ra[0] == rb[1] && ra[1] == rb[0] && ra.substr(2) == rb.substr(2));
}

}  // namespace

// NOMBRES and ENVIRON must stay above, since globals of one source file are set in the order they
// are written. The groups capture nothing, so a pattern built around this one keeps its group
// numbers. It takes more than nombre_en_lettres reads, « cent vingt » for one, so a match can
// still give nothing there.
const std::string MOTIF_NOMBRE = [] {
    std::vector<std::string> mots = {"cent", "vingts"}, a_peu_pres;
    for (const auto& [mot, valeur] : NOMBRES) mots.push_back(mot);
    for (const auto& [mot, valeur] : ENVIRON) a_peu_pres.push_back(mot);
    const std::string un = "(?:" + joindre(mots, "|") + ")";
    return R"(\d{1,6}|une? (?:)" + joindre(a_peu_pres, "|") + ")|" + un + "(?: (?:et )?" + un + ")*|une";
}();

std::string normaliser(std::string_view texte) {
    return plier(texte);
}

// « a » is not among them, as it is also a verb; mots tests it apart, right behind a number.
bool est_unite(const std::string& mot) {
    static const std::set<std::string> UNITES = {"kg", "g", "mg", "l", "ml",  "cl", "m",  "cm",
                                                 "mm", "w", "kw", "v", "kva", "cv", "ah", "go"};
    return UNITES.contains(mot);
}

/// « 2,5 » and « 2.5 »: the place of the mark, and no date or thousand.
static bool est_une_virgule(std::string_view texte, std::size_t debut, std::size_t i) {
    const auto chiffre = [&](std::size_t j) { return j < texte.size() && texte[j] >= '0' && texte[j] <= '9'; };
    if (i >= texte.size() || (texte[i] != ',' && texte[i] != '.') || !chiffre(i + 1)) return false;
    const std::size_t apres = chiffre(i + 2) && texte[i] == ',' ? i + 3 : i + 2;  // « 15.12 » is a day
    // One more digit means a thousand (« 1,000 »), the same mark again a date (« 1.2.24 »), and
    // anything but digits since debut means that no plain number stands before the mark.
    return !chiffre(apres) && (apres >= texte.size() || texte[apres] != texte[i]) &&
           texte.substr(debut, i - debut).find_first_not_of("0123456789") == std::string_view::npos;
}

Mots mots(std::string_view texte) {
    std::string propre = normaliser(texte);
    Mots liste;
    for (std::size_t i = 0; i < propre.size();) {
        std::size_t fin = i;
        while (const std::size_t n = lettre(propre, fin)) {
            fin += n;
            if (fin + 1 < propre.size() && propre[fin] == '/' && propre[fin + 1] >= '0' && propre[fin + 1] <= '9') ++fin;
            // Written as a comma in the folded copy, « 2.5 » and « 2,5 » come out as the same
            // word. A digit follows, so the loop goes on.
            if (est_une_virgule(propre, i, fin)) propre[fin++] = ',';
        }
        if (fin > i) {
            std::string mot = propre.substr(i, fin - i);
            // « 2,5kg » is cut at 3 into « 2,5 » and « kg ». « 20/03 » stays whole, because « /03
            // » is no unit.
            const std::size_t unite = mot.find_first_not_of("0123456789,");
            if (unite > 0 && unite != std::string::npos &&
                (est_unite(mot.substr(unite)) || mot.substr(unite) == "a")) {  // "25kg", "16A"
                liste.push_back(mot.substr(0, unite));
                mot.erase(0, unite);
            }
            liste.push_back(std::move(mot));
        }
        i = fin + 1;
    }
    return liste;
}

std::string singulier(std::string mot) {
    // Words of up to four letters keep their s, or « mois » would become « moi ». « bureaux » and
    // « tuyaux » lose the x, « travaux » doesn't.
    if (mot.size() > 4 && (mot.ends_with('s') || mot.ends_with("eaux") || mot.ends_with("yaux"))) mot.pop_back();
    if (mot == "jeux") mot.pop_back();
    return mot;
}

std::string phrase(std::string_view texte) {
    return joindre(mots(texte), " ");
}

bool est_vide(const std::string& mot) {
    static const std::set<std::string> VIDES = {
        "le",    "la",   "les",  "un",    "une", "des",   "du",  "de",    "d",   "l",   "au",   "aux", "ce",   "ces",
        "cette", "cet",  "mon",  "ma",    "mes", "notre", "nos", "votre", "vos", "je",  "tu",   "il",  "elle", "on",
        "nous",  "vous", "ils",  "elles", "me",  "te",    "se",  "moi",   "toi", "est", "sont", "et",  "ou",   "en",
        "pour",  "par",  "avec", "plait", "c",   "j",     "m",   "n",     "qu",  "s",   "t"};  // elided
    return VIDES.contains(mot);
}

std::optional<int> nombre_en_lettres(std::string_view texte) {
    Mots m = mots(texte);
    if (m.size() == 2 && (m[0] == "un" || m[0] == "une")) return lire(ENVIRON, m[1]);
    std::erase(m, "et");
    if (m.empty()) return {};
    if (m.size() == 1) {
        // Nine digits always fit an int; a longer number could make std::stoi throw.
        if (std::ranges::all_of(m[0], [](char c) { return c >= '0' && c <= '9'; }))
            return m[0].size() <= 9 ? std::optional(std::stoi(m[0])) : std::nullopt;
        return m[0] == "une" ? std::optional(1) : m[0] == "cent" ? std::optional(100) : lire(NOMBRES, m[0]);
    }
    int base = 0;
    std::size_t debut = 0;
    // At least two words are left here, so m[1] exists. « quatre vingt dix sept » sets 80 and
    // leaves « dix sept », which unite reads as 17: 97.
    if (m[0] == "quatre" && (m[1] == "vingt" || m[1] == "vingts")) {
        base = 80;
        debut = 2;
    } else if (const auto dizaine = lire(NOMBRES, m[0]); dizaine && *dizaine >= 20) {
        base = *dizaine;
        debut = 1;
    }
    const Mots reste(m.begin() + static_cast<std::ptrdiff_t>(debut), m.end());
    if (reste.empty()) return base == 80 ? std::optional(80) : std::nullopt;
    const auto u = unite(reste);
    if (!u) return {};
    if (base == 0) return m.size() == 2 && m[0] == "dix" ? u : std::nullopt;
    // 60 and 80 count on to 19, other tens to 9: « soixante et onze » is 71, « vingt onze » is
    // nothing.
    return *u >= 1 && *u <= (base == 60 || base == 80 ? 19 : 9) ? std::optional(base + *u) : std::nullopt;
}

std::string racine(std::string_view mot) {
    constexpr std::size_t LONGUE = 7;
    // The first ending that fits wins, so a long one must stand before the short ones that it ends
    // with. One that would leave too little is passed over, and shorter ones still get their turn.
    static constexpr std::string_view FINS[] = {
        "issements", "issement", "ateurs", "ateur", "atrices", "atrice", "ations", "ation", "ements", "ement", "eraient", "erait",
        "erais",     "aient",    "erons",  "eront", "antes",   "ants",   "ante",   "ant",   "ions",   "ion",   "ees",     "ee",
        "ais",       "ait",      "era",    "ent",   "ons",     "iez",    "er",     "ez",    "es",     "us",    "ue",      "is",
        "it",        "ir",       "re",     "e",     "s",       "u",      "i",      "a",     "x"};
    std::string r = normaliser(mot);
    for (const std::string_view fin : FINS) {
        // The least that must remain before the ending. « client » would need 3 + 5 letters to
        // lose « ent », and has 6.
        const std::size_t reste = fin == "s" || fin == "x" ? 4 : fin.size() <= 2 ? 3 : 5;  // "client" isn't "cli"
        if (!r.ends_with(fin) || r.size() < fin.size() + reste) continue;
        r.resize(r.size() - fin.size());
        break;
    }
    // « colle » and « coller » are both « coll » by now, and become « col ».
    if (r.size() > 1 && r[r.size() - 1] == r[r.size() - 2]) r.pop_back();
    return r.substr(0, LONGUE);
}

std::string son(std::string_view mot) {
    // Applied one after another, so the order counts: « eau » before « au », y before the pairs
    // with i, and « ph » and « ch » before h is dropped below. The capital C keeps « ch » out of
    // the rule for c.
    static constexpr std::pair<const char*, const char*> SONS[] = {{"ph", "f"},  {"qu", "k"}, {"q", "k"},   {"ch", "C"},
                                                                   {"gn", "N"},  {"y", "i"},  {"eau", "o"}, {"au", "o"},
                                                                   {"oi", "wa"}, {"ou", "U"}, {"ai", "e"},  {"ei", "e"}};
    std::string ecrit = normaliser(mot), s;
    if (ecrit.ends_with("ing")) ecrit.pop_back();  // « parpaing »
    // Before the table, which would make an e of this « ai ».
    if (ecrit.ends_with("ain") || ecrit.ends_with("ein")) ecrit.replace(ecrit.size() - 3, 3, "in");
    for (const auto& [lettres, entendu] : SONS) ecrit = remplacer(ecrit, lettres, entendu);
    for (std::size_t i = 0; i < ecrit.size(); ++i) {
        const char suivante = i + 1 < ecrit.size() ? ecrit[i + 1] : ' ';
        const bool douce = suivante == 'e' || suivante == 'i';
        const char c = ecrit[i] == 'c' ? (douce ? 's' : 'k') : ecrit[i] == 'g' && douce ? 'j' : ecrit[i];
        if (c != 'h' && (s.empty() || s.back() != c)) s += c;
    }
    // Before the silent endings, or « siment » would lose its « ent » and become « sime ».
    if (s.size() > 4 && s.ends_with("ment")) s.replace(s.size() - 3, 3, "an");  // « siman » is « ciment »
    // Endings that sound alike become e: « paye » and « payer » both come to « pe ».
    for (const std::string_view fin : {"er", "ez", "es", "et", "ent", "ed"})
        if (s.ends_with(fin) && s.size() > (fin == "ent" || fin == "ed" ? 3 : 1)) {
            s.replace(s.size() - fin.size(), fin.size(), "e");
            break;
        }
    while (s.size() > 1 && std::string_view("stdpxz").find(s.back()) != std::string_view::npos) s.pop_back();
    // After the silent consonants are gone, so that « vente » keeps the t that its e makes heard.
    if (s.size() > 3 && s.ends_with('e')) s.pop_back();
    // « temps » is « tem » by now, and meets « tant » at « tan ».
    for (const auto& [lettres, entendu] : {std::pair{"am", "an"}, {"em", "an"}, {"en", "an"}, {"im", "in"}, {"z", "s"}})
        s = remplacer(s, lettres, entendu);
    return s;
}

double similarite(std::string_view a, std::string_view b) {
    // Without this line two empty texts would divide 0 by 0. Otherwise 6 common letters of 7 and 7
    // give 12 / 14, about 0.857.
    if (a.empty() && b.empty()) return 1;
    return 2.0 * static_cast<double>(communs(a, b)) / static_cast<double>(a.size() + b.size());
}

std::string corriger(const std::string& mot, const std::set<std::string>& vocabulaire, double seuil) {
    constexpr double ECART = 0.05;  // between what was meant and the next word
    if (mot.size() < 3 || vocabulaire.contains(mot) || std::ranges::any_of(mot, [](char c) { return c >= '0' && c <= '9'; }))
        return mot;
    const std::string sons = consonnes(mot);
    const std::string* meilleur = nullptr;
    double note = 0, suivante = 0;
    for (const std::string& connu : vocabulaire) {
        const std::size_t a = singulier(connu).size(), b = singulier(mot).size();
        // One changed letter in four already brings the likeness down to 0.75, so below five
        // letters une_faute decides instead of seuil, and known words under four letters are left
        // out.
        if (son(connu[0]) != son(mot[0]) || std::max(a, b) - std::min(a, b) > 1 ||
            (mot.size() < 5 && (connu.size() < 4 || !une_faute(connu, mot))))
            continue;
        const double proche = similarite(connu, mot);
        if ((mot.size() >= 5 && proche < seuil) || !presque(consonnes(connu), sons)) continue;
        // Other forms of the best word share its root and are no rivals to it.
        const bool autre = !meilleur || racine(*meilleur) != racine(connu);
        if (proche > note) {
            // The old best becomes the runner-up. No maximum is needed, as suivante is never above
            // note.
            if (autre) suivante = note;
            note = proche;
            meilleur = &connu;
        } else if (autre) {
            suivante = std::max(suivante, proche);
        }
    }
    // With 0.857 for the best and 0.82 for a word of another root, the gap is 0.037 and the word
    // stays as typed. A tie leaves it alone too.
    return meilleur && note - suivante >= ECART ? *meilleur : mot;
}

}  // namespace francais

/*
 * Turns the text of a formula into a number, or into a FormuleInvalide. lire_mots cuts the text
 * into words, Lecteur turns the words into a flat list of operations where operands come before
 * what uses them, and Calcul works back from the last one. Reading accepts more than calculation
 * does, so that a comparison or an index gets a message about what is allowed instead of a syntax
 * error. evaluer, valider and noms_cites share this path: the second calculates with trial values,
 * the third stops after reading.
 */
#include "modules/formule_paie.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace formule_paie {

namespace {

// Inclusive, and compared with the absolute value: 64 and -64 pass, 65 does not.
constexpr double EXPOSANT_MAX = 64;
// Reading and calculation both recurse, so this bounds the stack that they use.
constexpr int PROFONDEUR_MAX = 1000;  // of parentheses, and of operations inside one another

[[noreturn]] void refuser(const std::string& message) {
    throw FormuleInvalide(message);
}
[[noreturn]] void syntaxe(const std::string& description) {
    refuser(tr("Syntaxe incorrecte : {description}", {{"description", description}}));
}
[[noreturn]] void impossible(const std::string& description) {
    refuser(tr("Calcul impossible : {description}", {{"description", description}}));
}
[[noreturn]] void division_par_zero() {
    refuser(tr("Division par zéro."));
}
std::string liste_fonctions() {
    return joindre({FONCTIONS.begin(), FONCTIONS.end()}, ", ");
}

// Words ----------------------------------------------------------------------------------------------------------------

struct Mot {
    enum Genre { NOMBRE, NOM, TEXTE, SIGNE, FIN } genre;
    std::string texte;
    double valeur = 0;
};

bool est_chiffre(char c) {
    return c >= '0' && c <= '9';
}
/// Letters with accents are several bytes, all above ASCII.
bool est_lettre(char c) {
    return std::isalpha(static_cast<unsigned char>(c)) || c == '_' || static_cast<unsigned char>(c) >= 0x80;
}

/// As many characters as a number takes: "12", ".5", "2.5E-2".
std::size_t longueur_nombre(std::string_view t) {
    std::size_t i = 0;
    while (i < t.size() && est_chiffre(t[i])) ++i;
    // Digits are optional on either side here, so "12." is taken whole; the caller keeps a lone
    // "." out.
    if (i < t.size() && t[i] == '.') ++i;
    while (i < t.size() && est_chiffre(t[i])) ++i;
    if (i < t.size() && (t[i] == 'e' || t[i] == 'E')) {
        // The exponent counts only if a digit follows: "2E-3" is taken whole, but "2E" gives a
        // length of 1 and leaves the E to be read as a name.
        std::size_t j = i + 1;
        if (j < t.size() && (t[j] == '+' || t[j] == '-')) ++j;
        if (j < t.size() && est_chiffre(t[j]))
            for (i = j; i < t.size() && est_chiffre(t[i]);) ++i;
    }
    return i;
}

// Each turn measures in n what stands at the head of the text, then drops that many bytes. A
// branch that left n at 0 would loop for ever.
std::vector<Mot> lire_mots(std::string_view t) {
    std::vector<Mot> mots;
    if (longueur_blanc(t)) syntaxe(tr("la formule commence par une espace"));
    while (!t.empty()) {
        std::size_t n = longueur_blanc(t);
        if (n) {
        } else if (est_chiffre(t[0]) || (t[0] == '.' && t.size() > 1 && est_chiffre(t[1]))) {
            n = longueur_nombre(t);
            const auto valeur = lire_reel(t.substr(0, n));
            if (!valeur) impossible(tr("le nombre {nombre} est trop grand", {{"nombre", t.substr(0, n)}}));
            mots.push_back({Mot::NOMBRE, std::string(t.substr(0, n)), *valeur});
        } else if (est_lettre(t[0])) {
            while (n < t.size() && (est_lettre(t[n]) || est_chiffre(t[n])) && !longueur_blanc(t.substr(n))) ++n;
            // The loop above looks for a blank at each byte, because a blank of several bytes
            // begins with one that est_lettre accepts.
            mots.push_back({Mot::NOM, std::string(t.substr(0, n))});
        } else if (t[0] == '\'' || t[0] == '"') {
            const auto fin = t.find(t[0], 1);
            if (fin == t.npos) syntaxe(tr("un guillemet n'est pas refermé"));
            mots.push_back({Mot::TEXTE, std::string(t.substr(1, fin - 1))});
            n = fin + 1;
        } else {
            static constexpr std::string_view DOUBLES[] = {"**", "//", "<<", ">>", "<=", ">=", "==", "!="};
            // Two characters are tried before one, or "**" would be read as two products.
            n = std::ranges::any_of(DOUBLES, [&](auto signe) { return t.starts_with(signe); }) ? 2 : 1;
            // Signs that no formula may use, such as "[" or "&", pass here and are refused later
            // for what they mean.
            if (n == 1 && std::string_view("+-*/%(),[]{}.=<>&|^~@").find(t[0]) == std::string_view::npos)
                syntaxe(tr("caractère inattendu « {c} »", {{"c", t.substr(0, 1)}}));
            mots.push_back({Mot::SIGNE, std::string(t.substr(0, n))});
        }
        t.remove_prefix(n);
    }
    // Closes the list, so that looking one word past another kind of word stays within bounds. Its
    // text serves in messages about a formula that stops too early, such as "(1".
    mots.push_back({Mot::FIN, tr("fin de la formule")});
    return mots;
}

// The expression -------------------------------------------------------------------------------------------------------

/// One operation. Its operands stand before it in the expression, which ends with the whole.
struct Noeud {
    // REFUSE stands for what was read correctly but has no value here: a comparison, a list, an
    // index, an attribute.
    enum Genre { NOMBRE, TEXTE, NOM, BINAIRE, UNAIRE, APPEL, REFUSE } genre;
    std::string texte = {};  // a name, an operator
    double valeur = 0;
    // Positions in the Expression, each lower than that of this node.
    std::vector<int> parties = {};  // of a call: what is called, then its arguments
    bool arguments_nommes = false;
    // 1 without operands, otherwise one more than the deepest of them; ajouter works it out.
    int profondeur = 1;
};
using Expression = std::vector<Noeud>;

/// What binds tighter stands higher. Operators that no formula may use are read all the same, for a refusal that says so.
enum Niveau { VIRGULE, SI, OU, ET, NON, COMPARAISON, BIT_OU, BIT_OUX, BIT_ET, DECALAGE, SOMME, PRODUIT, SIGNE, PUISSANCE };
struct Operateur {
    std::string_view texte;
    Niveau niveau;
};
// Words and signs share this table, which is why no variable can be called "in" or "or". "not" is
// absent because operande reads it as a prefix.
constexpr Operateur OPERATEURS[] = {
    {"if", SI},          {"else", SI},        {"or", OU},         {"and", ET},         {"in", COMPARAISON},
    {"is", COMPARAISON}, {"<", COMPARAISON},  {">", COMPARAISON}, {"<=", COMPARAISON}, {">=", COMPARAISON},
    {"==", COMPARAISON}, {"!=", COMPARAISON}, {"|", BIT_OU},      {"^", BIT_OUX},      {"&", BIT_ET},
    {"<<", DECALAGE},    {">>", DECALAGE},    {"+", SOMME},       {"-", SOMME},        {"*", PRODUIT},
    {"/", PRODUIT},      {"//", PRODUIT},     {"%", PRODUIT},     {"@", PRODUIT},      {"**", PUISSANCE}};

// Reads by precedence climbing: expression takes the binary operators, operande the prefixes and
// suffixes, terme the rest. Each leaves i_ on the first word that it did not use. lire moves the
// nodes out, so a Lecteur serves once.
class Lecteur {
public:
    explicit Lecteur(std::string_view formule) : mots_(lire_mots(formule)) {}

    Expression lire() {
        liste();
        // Without this test "1 2" would be read as 1 and the rest ignored.
        if (mot().genre != Mot::FIN) inattendu();
        return std::move(noeuds_);
    }

private:
    const Mot& mot() const { return mots_[i_]; }
    bool est(std::string_view signe) const { return mot().genre == Mot::SIGNE && mot().texte == signe; }
    bool prendre(std::string_view signe) {
        if (!est(signe)) return false;
        ++i_;
        return true;
    }
    void exiger(std::string_view signe) {
        if (!prendre(signe)) syntaxe(tr("« {signe} » attendu avant « {mot} »", {{"signe", signe}, {"mot", mot().texte}}));
    }
    [[noreturn]] void inattendu() const { syntaxe(tr("« {mot} » inattendu", {{"mot", mot().texte}})); }

    // The last node added is the root, on which Calcul relies. In "1+2+3" the sums have depths 2
    // and 3: a long chain reaches the limit although reading it does not recurse deeper.
    int ajouter(Noeud noeud) {
        for (const int partie : noeud.parties)
            noeud.profondeur = std::max(noeud.profondeur, noeuds_[static_cast<std::size_t>(partie)].profondeur + 1);
        if (noeud.profondeur > PROFONDEUR_MAX) trop_profonde();
        noeuds_.push_back(std::move(noeud));
        return static_cast<int>(noeuds_.size()) - 1;
    }
    [[noreturn]] static void trop_profonde() { impossible(tr("la formule est trop longue")); }

    const Operateur* operateur() const {
        // A quoted "+" is TEXTE and must not pass for an operator; names are let through for
        // "and", "or" and the like.
        if (mot().genre != Mot::SIGNE && mot().genre != Mot::NOM) return nullptr;
        const auto* trouve = std::ranges::find(OPERATEURS, mot().texte, &Operateur::texte);
        return trouve == std::end(OPERATEURS) ? nullptr : trouve;
    }

    /// One expression, or several with commas between them, which no formula may hold.
    int liste() {
        const int premiere = expression(SI);
        if (!est(",")) return premiere;
        // Catches a decimal comma: "1500,5" is answered with 1500.5. The commas between arguments
        // are taken by appel, so MIN(1, 5) is not concerned.
        if (mots_[i_ - 1].genre == Mot::NOMBRE && mots_[i_ + 1].genre == Mot::NOMBRE)
            syntaxe(tr("les décimales s'écrivent avec un point, {nombre}",
                       {{"nombre", mots_[i_ - 1].texte + "." + mots_[i_ + 1].texte}}));
        std::vector<int> parties = {premiere};
        while (prendre(","))
            if (mot().genre != Mot::FIN && !est(")") && !est("]") && !est("}")) parties.push_back(expression(SI));
        return ajouter({.genre = Noeud::REFUSE, .parties = std::move(parties)});
    }

    int expression(int niveau) {
        // Counts the calls in progress, because nested parentheses add no depth to the nodes:
        // "((1))" is a single one.
        if (++ouvertes_ > PROFONDEUR_MAX) trop_profonde();
        int gauche = operande();
        for (const Operateur* op = operateur(); op && op->niveau >= niveau; op = operateur()) {
            ++i_;
            // One level more on the right groups equals from the left: 10 - 4 - 3 is (10 - 4) - 3
            // = 3. Powers ask for their own level and group from the right: 2 ** 3 ** 2 is 2 ** 9
            // = 512.
            const int droite = expression(op->niveau == PUISSANCE ? PUISSANCE : op->niveau + 1);
            // From BIT_OU up, the operator is left for Calcul to judge; the looser ones,
            // comparisons and logic, are refused as a kind of expression.
            const bool arithmetique = op->niveau >= BIT_OU;
            gauche = ajouter({.genre = arithmetique ? Noeud::BINAIRE : Noeud::REFUSE,
                              .texte = std::string(op->texte),
                              .parties = {gauche, droite}});
        }
        --ouvertes_;
        return gauche;
    }

    int operande() {
        const Mot& signe = mot();
        if (est("-") || est("+") || est("~") || (signe.genre == Mot::NOM && signe.texte == "not")) {
            ++i_;
            // A sign binds less tightly than a power, so -2 ** 2 is -(2 ** 2) = -4.
            const int valeur = expression(signe.texte == "not" ? NON : SIGNE);
            return ajouter({.genre = Noeud::UNAIRE, .texte = signe.texte, .parties = {valeur}});
        }
        int valeur = terme();
        while (true) {
            if (est("(")) {
                valeur = appel(valeur);
            } else if (prendre("[")) {
                valeur = ajouter({.genre = Noeud::REFUSE, .parties = {valeur, liste()}});
                exiger("]");
            } else if (prendre(".")) {
                if (mot().genre != Mot::NOM) inattendu();
                ++i_;
                valeur = ajouter({.genre = Noeud::REFUSE, .parties = {valeur}});
            } else {
                return valeur;
            }
        }
    }

    int terme() {
        const Mot& m = mot();
        switch (m.genre) {
            case Mot::NOMBRE: ++i_; return ajouter({.genre = Noeud::NOMBRE, .valeur = m.valeur});
            case Mot::TEXTE: ++i_; return ajouter({.genre = Noeud::TEXTE, .texte = m.texte});
            case Mot::NOM:
                // A word operator cannot stand for a value: "1 + or" stops here instead of citing
                // a variable.
                if (operateur()) inattendu();
                ++i_;
                return ajouter({.genre = Noeud::NOM, .texte = m.texte});
            default: break;
        }
        for (const auto& [ouvrante, fermante] : {std::pair("(", ")"), {"[", "]"}, {"{", "}"}}) {
            if (!prendre(ouvrante)) continue;
            if (prendre(fermante)) return ajouter({.genre = Noeud::REFUSE});
            const int dedans = liste();
            exiger(fermante);
            return *ouvrante == '(' ? dedans : ajouter({.genre = Noeud::REFUSE, .parties = {dedans}});
        }
        inattendu();
    }

    int appel(int appele) {
        Noeud noeud{.genre = Noeud::APPEL, .parties = {appele}};
        exiger("(");
        while (!est(")")) {
            // The name of a named argument is dropped but the flag remembers it, for a refusal
            // that says what is wrong.
            if (mot().genre == Mot::NOM && mots_[i_ + 1].genre == Mot::SIGNE && mots_[i_ + 1].texte == "=") {
                noeud.arguments_nommes = true;
                i_ += 2;
            }
            noeud.parties.push_back(expression(SI));
            if (!prendre(",")) break;
        }
        exiger(")");
        return ajouter(std::move(noeud));
    }

    const std::vector<Mot> mots_;
    std::size_t i_ = 0;
    int ouvertes_ = 0;
    Expression noeuds_;
};

// Its value ------------------------------------------------------------------------------------------------------------

double reste(double a, double b) {  // with the sign of b
    // std::fmod takes the sign of a: for -7 and 3 it gives -1, and adding b makes 2.
    const double r = std::fmod(a, b);
    return r != 0 && (r < 0) != (b < 0) ? r + b : r;
}

// A negative base with a fractional exponent gives NaN, which Calcul::valeur then refuses.
double puissance(double a, double b) {
    if (std::abs(b) > EXPOSANT_MAX) refuser(tr("Exposant trop grand (maximum {n}).", {{"n", EXPOSANT_MAX}}));
    if (a == 0 && b < 0) division_par_zero();
    return std::pow(a, b);
}

// Holds references, so the expression and the variables must outlive it.
class Calcul {
public:
    Calcul(const Expression& expression, const Variables& variables) : noeuds_(expression), variables_(variables) {}

    double valeur() const { return valeur(static_cast<int>(noeuds_.size()) - 1); }

private:
    double valeur(int i) const {
        const Noeud& n = noeuds_[static_cast<std::size_t>(i)];
        double x = 0;
        switch (n.genre) {
            case Noeud::NOMBRE: return n.valeur;
            case Noeud::TEXTE: refuser(tr("Valeur non numérique : {valeur}", {{"valeur", "'" + n.texte + "'"}}));
            case Noeud::NOM: {
                const auto variable = variables_.find(n.texte);
                if (variable == variables_.end()) refuser(tr("Variable inconnue : {nom}", {{"nom", n.texte}}));
                return variable->second;
            }
            case Noeud::BINAIRE: x = binaire(n); break;
            case Noeud::UNAIRE:
                if (n.texte != "-" && n.texte != "+") refuser(tr("Opérateur unaire non autorisé."));
                return n.texte == "-" ? -valeur(n.parties[0]) : valeur(n.parties[0]);
            case Noeud::APPEL: x = appel(n); break;
            case Noeud::REFUSE:
                refuser(tr(
                    "Expression non autorisée : seuls les nombres, les variables, les opérateurs arithmétiques et les fonctions "
                    "{fonctions} sont admis.",
                    {{"fonctions", liste_fonctions()}}));
        }
        // Tested after each operation and not only at the end, or MIN(1E308 * 10, 5) would quietly
        // give 5.
        if (std::isnan(x)) impossible(tr("le résultat n'est pas un nombre"));
        if (std::isinf(x)) impossible(tr("le résultat est trop grand"));
        return x;
    }

    double binaire(const Noeud& n) const {
        static constexpr std::string_view ADMIS[] = {"+", "-", "*", "/", "//", "%", "**"};
        const auto admis = std::ranges::find(ADMIS, n.texte);
        if (admis == std::end(ADMIS)) refuser(tr("Opérateur non autorisé."));
        const double a = valeur(n.parties[0]), b = valeur(n.parties[1]);
        // The position in ADMIS selects the case below, and 3 to 5 are the operators that divide:
        // the array, this test and the switch must change together.
        const auto op = admis - ADMIS;
        if (op >= 3 && op <= 5 && b == 0) division_par_zero();
        switch (op) {
            case 0: return a + b;
            case 1: return a - b;
            case 2: return a * b;
            case 3: return a / b;
            // Rounds down: for -7 // 3 the remainder is 2, and (-7 - 2) / 3 = -3. std::round only
            // removes the floating-point error of a quotient that is whole in theory.
            case 4: return std::round((a - reste(a, b)) / b);
            case 5: return reste(a, b);
            default: return puissance(a, b);
        }
    }

    double appel(const Noeud& n) const {
        const Noeud& appele = noeuds_[static_cast<std::size_t>(n.parties[0])];
        const auto* fonction = std::ranges::find(FONCTIONS, appele.texte, [](const char* nom) { return std::string_view(nom); });
        // The kind is tested too, since a quoted 'MIN' has the same texte as the function.
        if (appele.genre != Noeud::NOM || fonction == FONCTIONS.end())
            refuser(tr("Seules les fonctions {fonctions} sont autorisées.", {{"fonctions", liste_fonctions()}}));
        if (n.arguments_nommes) refuser(tr("Arguments nommés non autorisés."));
        std::vector<double> valeurs;
        for (std::size_t i = 1; i < n.parties.size(); ++i) valeurs.push_back(valeur(n.parties[i]));
        if (valeurs.empty()) refuser(tr("{nom} attend au moins un argument.", {{"nom", appele.texte}}));

        // The order of FONCTIONS decides what is computed. A name added there needs its own case,
        // or it would be treated as ARRONDI.
        const auto quelle = fonction - FONCTIONS.begin();
        const char* attendu = quelle <= 1 && valeurs.size() < 2   ? a_traduire("il faut au moins deux valeurs")
                              : quelle == 2 && valeurs.size() > 1 ? a_traduire("il faut une seule valeur")
                              : quelle == 3 && valeurs.size() > 2 ? a_traduire("il faut une valeur et un nombre de décimales")
                                                                  : nullptr;
        if (attendu)
            refuser(tr("Appel incorrect de {nom} : {description}", {{"nom", appele.texte}, {"description", tr(attendu)}}));
        switch (quelle) {
            case 0: return std::ranges::min(valeurs);
            case 1: return std::ranges::max(valeurs);
            case 2: return std::abs(valeurs[0]);
            // Two decimals by default. The clamp comes before the cast, because converting a
            // double that no int can hold is undefined; the cast then turns 1.9 into 1.
            default: return arrondi(valeurs[0], valeurs.size() < 2 ? 2 : static_cast<int>(std::clamp(valeurs[1], -300.0, 31.0)));
        }
    }

    const Expression& noeuds_;
    const Variables& variables_;
};

// A function's name is left out even where it is not called, so "MIN + 1" gets no trial value for
// MIN and valider refuses it as an unknown variable.
Noms noms(const Expression& expression) {
    Noms cites;
    for (const Noeud& n : expression)
        if (n.genre == Noeud::NOM && std::ranges::find(FONCTIONS, n.texte) == FONCTIONS.end()) cites.insert(n.texte);
    return cites;
}

}  // namespace

double evaluer(std::string_view formule, const Variables& variables) {
    if (rogner(formule).empty()) refuser(tr("Formule vide."));
    const Expression expression = Lecteur(formule).lire();
    return Calcul(expression, variables).valeur();
}

void valider(std::string_view formule, const std::optional<Noms>& admis) {
    const Expression expression = Lecteur(formule).lire();
    Variables essai;
    std::vector<std::string> inconnus;
    for (const std::string& nom : noms(expression)) {
        essai[nom] = 1;
        // An empty set in `admis` still allows the fixed names, whereas no set at all turns this
        // test off.
        if (admis && !admis->contains(nom) && std::ranges::find(VARIABLES, nom) == VARIABLES.end()) inconnus.push_back(nom);
    }
    if (!inconnus.empty()) refuser(tr("Variable(s) inconnue(s) : {noms}", {{"noms", joindre(inconnus, ", ")}}));
    // Only the refusals matter here, such as a wrong number of arguments or a forbidden operator.
    // A divisor that the trial brings to 0 counts as well: 100 / (ANCIENNETE_MOIS - 1) is refused.
    std::ignore = Calcul(expression, essai).valeur();
}

// "A < B" still gives A and B although evaluer would refuse it, because that refusal comes only
// with calculation.
Noms noms_cites(std::string_view formule) {
    try {
        return noms(Lecteur(formule).lire());
    } catch (const FormuleInvalide&) {
        return {};
    }
}

}  // namespace formule_paie

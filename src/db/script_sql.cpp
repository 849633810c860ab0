/*
 * Statements are read here by a single pass over their characters, without a grammar. Quoted texts
 * and comments are measured by fin_protegee, which the other scanners call so that nothing inside
 * them counts as a word, a parenthesis or a terminator. Splitting a script also feeds each bare
 * word to a small state machine that tells whether a semicolon belongs to a body. The questions
 * about what a statement does look at its first word alone.
 */
#include "db/script_sql.h"

#include "base/textes.h"

#include <utility>

namespace script_sql {

namespace {

bool est_lettre(char c) {
    // Bytes above 127 count as letters, so a name with UTF-8 accents stays one word.
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '$' || (c & 0x80);
}

std::string_view mot(std::string_view sql, std::size_t i) {
    std::size_t fin = i;
    while (fin < sql.size() && est_lettre(sql[fin])) ++fin;
    return sql.substr(i, fin - i);
}

/// The first position from `i` on that is neither blank nor comment.
std::size_t passer_blancs(std::string_view sql, std::size_t i) {
    while (i < sql.size()) {
        if (static_cast<unsigned char>(sql[i]) <= ' ') {
            ++i;
        } else if (sql[i] == '-' || sql[i] == '/') {
            const std::size_t fin = fin_protegee(sql, i);
            // A minus or a slash that opens no comment is part of the statement, so the blanks end
            // there.
            if (fin == i) break;
            i = fin;
        } else {
            break;
        }
    }
    return i;
}

bool parmi(std::string_view m, std::initializer_list<std::string_view> mots) {
    return std::any_of(mots.begin(), mots.end(), [&](std::string_view autre) { return egal_sans_casse(m, autre); });
}

bool est_chiffre(char c) {
    return c >= '0' && c <= '9';
}

/// Follows the words of one statement to know whether its BEGIN … END is still open.
class Corps {
public:
    void lire(std::string_view m) {
        // The first word settles whether this can be a body at all; after CREATE, the first kind
        // of object named decides, so that a table with a column called "event" stays simple.
        if (genre_ == DEBUT) genre_ = parmi(m, {"CREATE", "ALTER", "RECREATE"}) ? CREATION : SIMPLE;
        if (genre_ == CREATION && parmi(m, {"TRIGGER", "PROCEDURE", "FUNCTION", "EVENT"})) genre_ = CORPS;
        if (genre_ == CREATION && parmi(m, {"TABLE", "VIEW", "INDEX"})) genre_ = SIMPLE;
        if (genre_ != CORPS) return;

        // The flag lasts for one word. In BEGIN, IF, END IF, END the depth goes 1, 1, 0 then back
        // to 1, and 0: the opening IF is not counted, so the one after END gives back what END
        // took. A CASE after END opens nothing.
        const bool apres_end = std::exchange(apres_end_, false);
        if (parmi(m, {"END"})) {
            --profondeur_;
            apres_end_ = true;
        } else if (parmi(m, {"BEGIN"}) || (!apres_end && parmi(m, {"CASE"}))) {
            ++profondeur_;
        } else if (apres_end && parmi(m, {"IF", "WHILE", "LOOP", "REPEAT", "FOR"})) {
            ++profondeur_;  // END IF ends what was never counted
        }
    }
    bool ouvert() const { return profondeur_ > 0; }

private:
    enum { DEBUT, SIMPLE, CREATION, CORPS } genre_ = DEBUT;
    int profondeur_ = 0;
    bool apres_end_ = false;
};

}  // namespace

bool Mot::est(std::string_view autre) const {
    return egal_sans_casse(texte, autre);
}

bool Mot::est_nom() const {
    // Needs a text that is not empty, which mots() ensures by taking at least one character each
    // time.
    return est_lettre(texte.front()) && !est_chiffre(texte.front());
}

std::vector<Mot> mots(std::string_view sql, std::size_t combien) {
    std::vector<Mot> lus;
    int profondeur = 0;
    for (std::size_t i = passer_blancs(sql, 0), fin; i < sql.size() && lus.size() < combien; i = passer_blancs(sql, fin)) {
        // Outside quotes fin_protegee returns `i` itself; the minimum of one character keeps the
        // loop moving.
        fin = std::max(fin_protegee(sql, i), i + 1);
        if (est_lettre(sql[i]))
            while (fin < sql.size() && (est_lettre(sql[fin]) || sql[fin] == '.')) ++fin;  // "t.code" is one name
        // The mark is counted before it is stored: in "a(b)c" the depths are 0, 1, 1, 0, 0. A
        // quoted word begins with its quote, so parentheses inside it change nothing.
        profondeur += (sql[i] == '(') - (sql[i] == ')');
        lus.push_back({sql.substr(i, fin - i), i, profondeur});
    }
    return lus;
}

std::size_t fin_protegee(std::string_view sql, std::size_t i) {
    const char c = sql[i];
    const char suivant = i + 1 < sql.size() ? sql[i + 1] : '\0';
    std::size_t fin = i;
    if (c == '\'' || c == '"' || c == '`')
        fin = sql.find(c, i + 1);  // a doubled quote reads as two texts side by side
    else if (c == '-' && suivant == '-')
        fin = sql.find('\n', i);
    else if (c == '/' && suivant == '*') {
        fin = sql.find("*/", i + 2);
        if (fin != std::string_view::npos) ++fin;
    } else
        return i;
    // What is never closed runs to the end of the text.
    return fin == std::string_view::npos ? sql.size() : fin + 1;
}

std::vector<std::string> decouper(std::string_view script) {
    std::vector<std::string> instructions;
    std::string fin = ";";
    std::size_t debut = passer_blancs(script, 0), i = debut;
    Corps corps;
    // Ends the statement at `arret` and starts the next at `suite`, past blanks and comments.
    // Empty ones are dropped, and the body state starts afresh.
    const auto couper = [&](std::size_t arret, std::size_t suite) {
        const std::string_view instruction = rogner(script.substr(debut, arret - debut));
        if (!instruction.empty()) instructions.emplace_back(instruction);
        debut = i = passer_blancs(script, suite);
        corps = {};
    };
    while (i < script.size()) {
        // An open body holds back only the semicolon; a terminator set by SET TERM cuts wherever
        // it stands outside quotes and comments.
        if (script.compare(i, fin.size(), fin) == 0 && !(fin == ";" && corps.ouvert())) {
            couper(i, i + fin.size());
        } else if (const std::size_t apres = fin_protegee(script, i); apres != i) {
            i = apres;
        } else if (const std::string_view m = mot(script, i); !m.empty()) {
            // Only at the start of a statement, so the SET of an UPDATE is left alone.
            if (i == debut && egal_sans_casse(m, "SET")) {
                const std::size_t j = passer_blancs(script, i + m.size());
                if (egal_sans_casse(mot(script, j), "TERM")) {
                    // SET TERM new old
                    const std::size_t ligne = std::min(script.find('\n', j), script.size());
                    std::string_view nouveau = rogner(script.substr(j + 4, ligne - j - 4));
                    // With ";" in force, "SET TERM ^ ;" leaves "^ ;", from which the old
                    // terminator is removed to give "^". The line itself is never returned as a
                    // statement.
                    if (nouveau.size() > fin.size() && nouveau.ends_with(fin))
                        nouveau = rogner(nouveau.substr(0, nouveau.size() - fin.size()));
                    fin = nouveau;
                    debut = i = passer_blancs(script, ligne);
                    continue;
                }
            }
            corps.lire(m);
            i += m.size();
        } else {
            ++i;
        }
    }
    // The last statement may lack its terminator.
    couper(script.size(), script.size());
    return instructions;
}

std::string normaliser_marques(std::string_view sql) {
    std::string resultat;
    resultat.reserve(sql.size());
    for (std::size_t i = 0; i < sql.size();) {
        const std::size_t fin = fin_protegee(sql, i);
        // Quoted texts and comments are copied as they are, so a "%s" within them stays. Outside,
        // the "s" must be a whole word: "%size" is not a mark.
        if (fin != i) {
            resultat.append(sql.substr(i, fin - i));
            i = fin;
        } else if (sql[i] == '%' && i + 1 < sql.size() && sql[i + 1] == 's' && mot(sql, i + 1) == "s") {
            resultat += '?';
            i += 2;
        } else {
            resultat += sql[i++];
        }
    }
    return resultat;
}

bool lit_seulement(std::string_view sql) {
    return parmi(mot(sql, passer_blancs(sql, 0)), {"SELECT", "WITH"});
}

bool change_des_lignes(std::string_view sql) {
    return parmi(mot(sql, passer_blancs(sql, 0)), {"INSERT", "UPDATE", "DELETE", "REPLACE", "MERGE", "TRUNCATE"});
}

bool change_le_schema(std::string_view sql) {
    return parmi(mot(sql, passer_blancs(sql, 0)), {"CREATE", "ALTER", "DROP", "RECREATE"});
}

}  // namespace script_sql

/*
 * Finds which records of the database the words of a question name. qui_ont fetches the names that
 * contain some letters, from the tables the user may list; autour starts at one word and widens to
 * its neighbours as long as some name has them too, while proche looks for names that are merely
 * like the words, and corriger uses it to mend one word before asking autour again. Names and
 * words go through the same form, singular words between blanks, so a plain find compares whole
 * words. tenir_ensemble then joins articles of one kind into a single candidate.
 */
#include "services/assistant/noms.h"

#include "base/textes.h"
#include "db/marques.h"
#include "modules/articles_model.h"
#include "services/assistant/lexique.h"
#include "services/assistant/question.h"
#include "services/droits/rbac.h"

using francais::Mots;

namespace assistant {
namespace {

// One table where names are looked up. The table name is also the resource checked for the LIST
// right. Where there is no second name, nom stands in both columns; the same record then comes
// back twice, and ajouter keeps it once.
struct Source {
    Entite::Type type;
    const char *table, *nom, *autre;  // the column that people read, and another one
};
constexpr Source SOURCES[] = {
    {Entite::CLIENT, "clients", "raison_sociale", "nom_court"},
    {Entite::FOURNISSEUR, "fournisseurs", "raison_sociale", "nom_court"},
    {Entite::ARTICLE, "articles", "designation", "designation"},
    {Entite::FAMILLE, "familles_articles", "libelle", "libelle"},
    {Entite::DEPOT, "depots", "libelle", "libelle"},
    {Entite::CATEGORIE, "categories_depenses", "libelle", "libelle"},
    {Entite::MODE, "modes_paiement", "libelle", "libelle"},
    {Entite::EMPLOYE, "employes", "raison_sociale", "nom_court"},
};

// Gives the same five columns for each table, so that the selections can be joined by UNION ALL,
// and writes the type as a number that lire casts back. More conditions are added with AND, so a
// condition that holds an OR must come in parentheses.
std::string selection(const Source& source, std::string condition) {
    if (source.type == Entite::ARTICLE) condition += " AND " + articles_model::hors_abonnement();
    if (source.type == Entite::FAMILLE) condition += " AND " + articles_model::familles_hors_abonnement();
    if (source.type == Entite::MODE) condition += " AND type_paiement <> 'CREDIT' AND est_actif = 1";
    return "SELECT " + std::to_string(source.type) + " AS genre, id, code, " + source.nom + " AS nom, " + source.autre +
           " AS autre FROM " + source.table + " WHERE " + condition;
}

Entite lire(const Row& r) {
    // The label falls back from the main name to the other one, then to the code, so a record
    // without names can still be shown.
    const std::string code = r.texte("code"), nom = r.texte("nom"), autre = r.texte("autre");
    return {static_cast<Entite::Type>(r.entier("genre")), r.entier("id"), code,
            !nom.empty()     ? nom
            : !autre.empty() ? autre
                             : code};
}

/// " boutique soleil ": a word stands in it between blanks. « 10 000 mAh » has one number, as in a question.
std::string en_mots(std::string_view nom) {
    // Three digits right behind a number are glued to it by taking back the blank: « 10 000 »
    // becomes 10000, and « 1 000 000 » becomes 1000000, since the joined part counts as a number
    // again. A lone 0 opens no such number.
    const auto nombre = [](const std::string& mot) { return mot.find_first_not_of("0123456789") == mot.npos; };
    std::string texte = " ";
    bool apres_un_nombre = false;
    for (std::string& mot : francais::mots(nom)) {
        if (apres_un_nombre && mot.size() == 3 && nombre(mot)) texte.pop_back();
        apres_un_nombre = nombre(mot) && mot != "0";
        texte.append(francais::singulier(std::move(mot))).append(" ");
    }
    return texte;
}
std::string entoure(const std::string& mot) {
    // Must shape a word just as en_mots does, singular and between blanks. The blanks keep « fer »
    // from being found in « fermeture ».
    return " " + francais::singulier(mot) + " ";
}

void ajouter(std::vector<Entite>& fiches, const Entite& fiche) {
    // Keeps the order of arrival, so the first candidate remains the first one found.
    if (std::ranges::find(fiches, fiche) == fiches.end()) fiches.push_back(fiche);
}

/// Whoever mistypes a letter or two leaves one of its pieces whole.
std::vector<std::string> en_morceaux(const std::string& mot) {
    // The last piece takes what is left, so none is shorter than three: « ciment » gives « cim »
    // and « ent », « ciments » gives « cim » and « ents ». A word of fewer than three bytes gives
    // no piece at all.
    constexpr std::size_t TAILLE = 3;
    std::vector<std::string> morceaux;
    for (std::size_t i = 0; i + TAILLE <= mot.size(); i += TAILLE)
        morceaux.push_back(mot.substr(i, i + 2 * TAILLE > mot.size() ? std::string::npos : TAILLE));
    return morceaux;
}

/// Other ways to write what is heard: « simant » is « ciment ».
std::vector<std::string> entendus(const std::string& mot) {
    static constexpr std::pair<const char*, const char*> PAREILS[] = {{"si", "ci"}, {"se", "ce"}, {"an", "en"}, {"en", "an"},
                                                                      {"k", "c"},   {"f", "ph"},  {"z", "s"},   {"i", "y"},
                                                                      {"o", "au"},  {"ss", "c"}};
    std::vector<std::string> autres = {mot};
    // Each pair also works on the spellings made by the pairs before it: « simant » gives « cimant
    // », then « an » to « en » gives « siment » and « ciment ». n is fixed before the pair starts,
    // so it isn't applied to its own results, and the list stops at twelve.
    for (const auto& [ecrit, aussi] : PAREILS)
        for (std::size_t i = 0, n = autres.size(); i < n && autres.size() < 12; ++i)
            if (autres[i].find(ecrit) != std::string::npos) autres.push_back(remplacer(autres[i], ecrit, aussi));
    // The first entry is the word itself, which the caller already has.
    autres.erase(autres.begin());
    return autres;
}

/// « Smarfone » is heard nearly as a smartphone.
bool sonne_comme(const std::string& mot, const std::string& nom) {
    constexpr std::size_t LONG = 7;
    constexpr double PRESQUE = 0.9;
    // Both are made singular first, so a plural ending doesn't count as a difference. Short sounds
    // must be equal, because one letter changes too much of them.
    const std::string dit = francais::son(francais::singulier(mot)), sien = francais::son(francais::singulier(nom));
    return dit == sien || (dit.size() >= LONG && francais::similarite(dit, sien) >= PRESQUE);
}

/// Of the fingers, or of the ear. What has digits is as it is.
bool est_une_faute(const std::string& mot, const std::string& nom) {
    // The order of the tests matters. Small words and equal words pass first, then long words with
    // the very same sound, even when they are real words. After that, words with digits, short
    // words and real words are refused, so that the looser tests below see only what may be a
    // slip.
    constexpr std::size_t COURT = 4, LONG = 7;
    constexpr double PRESQUE = 0.9;
    if (francais::est_vide(mot) || francais::singulier(mot) == francais::singulier(nom)) return true;
    if (mot.size() >= LONG && francais::son(mot) == francais::son(nom)) return true;  // « climatiseure »
    if (mot.find_first_of("0123456789") != mot.npos || mot.size() < COURT || est_un_vrai_mot(mot)) return false;
    constexpr std::size_t COUPE = 5;  // « physio »
    return (mot.size() >= COUPE && nom.starts_with(mot)) || sonne_comme(mot, nom) ||
           (mot.size() >= LONG && francais::similarite(mot, nom) >= PRESQUE);
}

/// One of its words is heard as this one.
bool se_dit_dans(const std::string& nom, const std::string& mot) {
    constexpr std::size_t COURT = 5;
    if (mot.size() < COURT) return false;
    // nom comes in the form of en_mots, so cutting at blanks gives its words. Both words need five
    // letters, which keeps short ones from sounding like everything.
    return std::ranges::any_of(decouper(nom, " "), [&](const std::string& sien) {
        return sien.size() >= COURT && (sonne_comme(mot, sien) || sien.starts_with(mot));
    });
}

/// « Places » names no « Drap 2 places », nor « boîte » a « Stylo bleu, boîte de 50 »: they say how much one of them is.
bool dit_la_mesure(const std::string& nom, const std::string& mot) {
    // Both arguments come with their blanks, and mot must stand in nom, as the result of find
    // isn't checked. In « drap 2 place » the word before « place » is made of digits only, so it
    // is a measure; in « stylo bleu boite de 50 » the text after « boite » is « de » and a digit.
    const std::size_t debut = nom.find(mot), fin = debut + mot.size();
    const auto chiffre = [&](std::size_t i) { return i < nom.size() && std::isdigit(static_cast<unsigned char>(nom[i])); };
    const std::size_t avant = debut ? nom.rfind(' ', debut - 1) : std::string::npos;
    const bool apres_un_nombre =
        avant != std::string::npos && nom.find_first_not_of("0123456789", avant + 1) == debut && chiffre(avant + 1);
    return apres_un_nombre || (nom.compare(fin, 3, "de ") == 0 && chiffre(fin + 3));
}

bool est_un_contenant(const std::string& mot) {
    return Lexique::actuel().joue(francais::singulier(mot), "contenant");
}

/// « Fer à béton 10 mm », of all that begin so.
std::string debut_commun(const std::vector<Entite>& articles) {
    // The list must not be empty, since its first label is the starting point. Each further label
    // cuts it at the first word that differs: « Fer à béton 10 mm » and « Fer à béton 12 mm »
    // leave « Fer à béton ».
    Mots debut = decouper(articles[0].libelle, " ");
    for (const Entite& e : articles) {
        const Mots siens = decouper(e.libelle, " ");
        debut.erase(std::ranges::mismatch(debut, siens).in1, debut.end());
    }
    return joindre(debut, " ");
}

/// « Fer » begins the names of bars and of irons: those of one family are of one kind, and so are others that go on in the same
/// words.
std::vector<std::vector<Entite>> par_genre(DatabaseWorker& db, const std::vector<Entite>& articles) {
    // Called with two articles or more; an empty list would make an empty IN ().
    Params codes;
    for (const Entite& e : articles) codes.push_back(e.code);
    std::map<std::string, std::string> familles;
    for (const Row& r :
         db.fetch_all("SELECT code, famille_code FROM articles WHERE code IN (" + marques(codes.size()) + ")", codes))
        familles[r.texte("code")] = r.texte("famille_code");
    std::map<std::string, std::vector<Entite>> par_famille;
    // An article whose family wasn't read falls under the empty family, with the others in that
    // case.
    for (const Entite& e : articles) par_famille[familles[e.code]].push_back(e);
    std::vector<std::vector<Entite>> genres;
    // Families are merged when the common start of one begins the other's: « Fer à béton » takes
    // in « Fer à béton 12 », but not « Fer à repasser ». The start of a group is worked out again
    // each time, as it may shorten when a family joins.
    for (auto& [famille, eux] : par_famille) {
        const std::string debut = debut_commun(eux);
        const auto pareil = std::ranges::find_if(genres, [&](const auto& autres) {
            const std::string le_leur = debut_commun(autres);
            return debut.starts_with(le_leur) || le_leur.starts_with(debut);
        });
        if (pareil == genres.end())
            genres.push_back(std::move(eux));
        else
            std::ranges::move(eux, std::back_inserter(*pareil));
    }
    return genres;
}

/// The articles among these become one where all begin with these words: « savon (50 articles) », and one of each kind where
/// they are of several. « Wax » is a kind of pagne; « mini » is said of anything, and names none.
void tenir_ensemble(DatabaseWorker& db, std::vector<Entite>& fiches, const std::string& mots) {
    // Works on a copy, so fiches stays as it was when the function gives up early.
    std::vector<Entite> articles;
    std::ranges::copy_if(fiches, std::back_inserter(articles), [](const Entite& e) { return e.type == Entite::ARTICLE; });
    // Leading small words and containers are dropped, but one word is kept, since dits[0] is read
    // below. mots must therefore hold at least one word.
    Mots dits = francais::mots(mots);  // « casiers de bière » are beer
    while (dits.size() > 1 && (francais::est_vide(dits[0]) || est_un_contenant(dits[0]))) dits.erase(dits.begin());
    const auto en_est = [&](const Entite& e) { return commence_par(e.libelle, dits[0]); };
    const auto premier = [](const Entite& e) { return francais::mots(e.libelle).front(); };
    const bool commencent = std::ranges::any_of(articles, en_est);
    // Once one article begins with the word, those that merely mention it further on are let go.
    if (commencent) std::erase_if(articles, std::not_fn(en_est));
    // When none begins with it, the articles are joined only if they share their first word: «
    // Pagne wax bleu » and « Pagne wax rouge » do. With different first words the candidates stay
    // separate.
    if (articles.empty() ||
        (!commencent && std::ranges::any_of(articles, [&](const Entite& e) { return premier(e) != premier(articles[0]); })))
        return;
    // From here the articles are put back one by one, as themselves or as groups; other types are
    // not touched.
    std::erase_if(fiches, [](const Entite& e) { return e.type == Entite::ARTICLE; });
    if (articles.size() == 1) {
        fiches.push_back(articles[0]);
        return;
    }
    const auto genres = par_genre(db, articles);
    for (const auto& siens : genres) {
        if (siens.size() == 1) {
            fiches.push_back(siens[0]);
            continue;
        }
        // The group has no id of its own but the codes of its members. For « wax » it is called «
        // pagne wax ». With several kinds the words said would name them all alike, so each takes
        // the common start of its own labels.
        Entite tous = {.type = Entite::ARTICLE, .libelle = commencent ? mots : premier(articles[0]) + " " + mots};
        if (genres.size() > 1) tous.libelle = debut_commun(siens);
        for (const Entite& e : siens) tous.codes.push_back(e.code);
        const auto s_appelle = [&](const Entite& e) { return en_mots(e.libelle) == en_mots(mots); };
        // When exactly one member bears just this name, the group also carries its code, so that
        // one can still be told from the rest.
        if (std::ranges::count_if(siens, s_appelle) == 1) tous.code = std::ranges::find_if(siens, s_appelle)->code;
        fiches.push_back(std::move(tous));
    }
}

}  // namespace

// The net is wide: a piece of a code or name is enough, even inside a word, and the callers must
// sort the result. morceaux must not be empty, or the parentheses would hold no condition. The
// values are gathered while the conditions are written, so the selections have to be joined in
// that same order.
std::vector<Noms::Nom> Noms::qui_ont(const std::vector<std::string>& morceaux) const {
    std::vector<std::string> selections;
    Params valeurs;
    for (const Source& source : SOURCES) {
        // A table the user may not list is left out of the query, so its names can't come up as
        // candidates.
        if (!rbac().can(std::string_view(source.table), "LIST")) continue;
        std::vector<std::string> conditions;
        for (const std::string& morceau : morceaux)
            conditions.push_back(db_.contient_expr(source.table, {"code", source.nom, source.autre}, {morceau}, valeurs));
        selections.push_back(selection(source, "(" + joindre(conditions, " OR ") + ")"));
    }
    std::vector<Nom> noms;
    if (selections.empty()) return noms;
    // By type, then by code, which gives the candidates a fixed order; later steps look at the
    // first one.
    for (const Row& r : db_.fetch_all(joindre(selections, " UNION ALL ") + " ORDER BY 1, 3", valeurs)) {
        const Entite fiche = lire(r);
        if (fiche.type == Entite::DEPOT && !peut_utiliser_depot(db_, fiche.code)) continue;
        // One record gives a name for its code and one for each column that is filled. The flag
        // marks the code, which later has to be matched in full.
        noms.push_back({fiche, en_mots(fiche.code), true});
        for (const char* colonne : {"nom", "autre"})
            if (!r.est_vide(colonne)) noms.push_back({fiche, en_mots(r.texte(colonne)), false});
    }
    return noms;
}

std::optional<Noms::Mention> Noms::autour(const Mots& mots, std::size_t i) const {
    // The database finds the letters anywhere; the next step keeps the names that have them as a
    // whole word.
    std::vector<Nom> possibles = qui_ont({francais::singulier(mots[i])});
    std::erase_if(possibles,
                  [premier = entoure(mots[i])](const Nom& nom) { return nom.mots.find(premier) == std::string::npos; });

    // The mention runs from debut up to but not including fin, and starts as this one word with
    // the weakest agreement; widening and better matches improve it.
    Mention mention{i, i + 1, Mention::PARTIE};
    // A neighbour belongs to the name when a name has both, whatever small words stand between. « Prince Janvier en janvier »
    // says one of them again: that isn't his name any more.
    std::set<std::string> dits{entoure(mots[i])};
    // Tries to add the word at j. On success possibles shrinks to the names that have it too; on
    // failure possibles stays as it was and the caller stops there.
    const auto etendre = [&](std::size_t j) {
        std::vector<Nom> restants;
        std::string mot = entoure(mots[j]);
        // « L'huile on a vendu » asks for no « filtre à huile »: that small word has its place.
        // « 10 chaises » is no « Chaise Confort 10 ».
        if (j < mention.debut && std::ranges::all_of(mots[j], [](unsigned char c) { return std::isdigit(c); }))
            mot = " " + mots[j] + entoure(mots[mention.debut]);
        const bool nombre = std::ranges::all_of(mots[j], [](unsigned char c) { return std::isdigit(c) || c == ','; });
        if (nombre && j > mention.debut && (mots[j - 1] == "pour" || Lexique::actuel().joue(mots[j - 1], "article")))
            return false;  // « pour 10 sacs », « le 25 », « les 3 dépôts »
        bool mesuree = false;
        // A number and its unit are looked up together, as « 5 l » with its blanks. If a name has
        // the pair, the number is settled as a measure and skips the stricter test further down.
        if (nombre && j > mention.debut && j + 1 < mots.size() && francais::est_unite(mots[j + 1])) {  // « 5 l » is no « XL 5 »
            const std::string entiere = " " + mots[j] + entoure(mots[j + 1]);
            mesuree = std::ranges::any_of(possibles, [&](const Nom& nom) { return nom.mots.find(entiere) != std::string::npos; });
            if (mesuree || mots[j + 1] != "m") mot = entiere;  // « Nkembo 8 m'a pris »
        }
        // This word only counts between its neighbours: « fer a béton » is searched as one piece.
        // As the last word it has nothing to lead to, so it is refused.
        if (mots[j] == "a") {  // « fer à béton », and « Nzamba a gagné », who is no « Nzamba A. »
            if (j > mention.debut && j + 1 == mots.size()) return false;
            mot = j > mention.debut ? entoure(mots[j - 1]) + "a" + entoure(francais::singulier(mots[j + 1]))
                                    : " a" + entoure(mots[j + 1]);
        }
        if (!dits.insert(mot).second) return false;
        const auto retenir = [&] {
            std::ranges::copy_if(possibles, std::back_inserter(restants),
                                 [&](const Nom& nom) { return nom.mots.find(mot) != std::string::npos; });
        };
        retenir();
        if (restants.empty() && nombre) {  // « pneu 195 » is a « Pneu 195/65 R15 »
            mot.back() = '/';
            retenir();
        }
        if (restants.empty()) return false;
        // The word together with the one before it, as « standard 1 »: a name that has them side
        // by side is proof enough for a number.
        const std::string colle = j > 0 ? entoure(mots[j - 1]) + mot.substr(1) : "";  // « Standard 1 » is a name
        const bool telle_quelle =
            std::ranges::any_of(restants, [&](const Nom& nom) { return nom.mots.find(colle) != nom.mots.npos; });
        // « Fer de 10 » is 10 mm thick, and « Nkembo 8 » the eighth of them; but « lessive 3 dépôts » is no « Lessive Plus 3 ».
        if (nombre && !telle_quelle && !mesuree && j > mention.debut) {
            // For an article, a number that stands apart must be followed by a unit or come after
            // « de ». « fer a beton 10 mm » keeps its 10 because of « mm »; « lessive plus 3 » has
            // nothing behind its 3 and goes. Other types, such as clients, keep theirs.
            std::erase_if(restants, [&](const Nom& nom) {
                const std::size_t apres = nom.mots.find(mot) + mot.size(), fin = nom.mots.find(' ', apres);
                const bool mesure = fin != std::string::npos && francais::est_unite(nom.mots.substr(apres, fin - apres)),
                           contenu = nom.mots.find(" de" + mot) != std::string::npos;  // « gants 100 », in boxes of 100
                return !mesure && !contenu && nom.fiche.type == Entite::ARTICLE;
            });
            if (restants.empty()) return false;
        }
        possibles = std::move(restants);
        return true;
    };
    // « Le plus de ciment », « le ciment plus cher » and « on gagne plus avec le ciment » are no « Ciment Plus »: that word
    // stands right behind what it names, and belongs to no turn of phrase.
    const auto compare = [&](std::size_t j) {
        // True means that the word belongs to the sentence and the name must stop before it.
        static const std::set<std::string> AVANT = {"en", "le", "la", "les"}, APRES = {"de", "d", "que", "qu"};
        if (mots[j] == "mini" || mots[j] == "pro")
            return j != mention.fin && j + 1 != mention.debut;  // « seuil mini pour le fer »
        if (mots[j] != "plus" && mots[j] != "moins") return false;
        // Testing the place first also protects mots[j - 1]: to the left of the name j can be 0,
        // with no word before it.
        if (j != mention.fin || AVANT.contains(mots[j - 1])) return true;
        if (j + 1 == mots.size()) return false;
        const Mots deux = {mots[j], mots[j + 1]};
        // If a lexicon reads the two words as one term, they are a turn of phrase and not the end
        // of a name.
        return APRES.contains(mots[j + 1]) || Lexique::actuel().lire(deux).size() == 1 ||
               Lexique::des_listes().lire(deux).size() == 1;
    };
    if (!possibles.empty()) {
        const auto est_l_unite = [&](std::size_t j) {  // « planche 4 m »
            // Such a unit may also pass for a small word. Right behind a number it must be tried
            // as part of the name and not skipped.
            return mention.fin == j && francais::est_unite(mots[j]) &&
                   mots[j - 1].find_first_not_of("0123456789,") == mots[j - 1].npos;
        };
        // « Chaises et bureaux » are two goods, « hygiène et entretien » one family.
        const auto separe = [&](std::size_t j) {
            return (mots[j] == "et" || mots[j] == "ou") && std::ranges::none_of(possibles, [&](const Nom& nom) {
                       return nom.mots.find(" " + mots[j] + " ") != std::string::npos;
                   });
        };
        const auto contient = [&](std::size_t j) {  // « câble en rouleau de 100 m »
            return j + 1 < mots.size() && mots[j + 1] == "de" &&
                   Lexique::actuel().joue(francais::singulier(mots[j]), "contenant");
        };
        // Small words are skipped without moving fin. They end up inside the mention if a later
        // word belongs to the name, and outside it if none does.
        for (std::size_t j = mention.fin; j < mots.size() && !separe(j); ++j) {
            if ((francais::est_vide(mots[j]) || contient(j)) && !est_l_unite(j)) continue;
            if (compare(j) || !etendre(j)) break;
            mention.fin = j + 1;
        }
        // Goes left once the right side is settled, with the names already narrowed by it. The
        // check in the loop head lowers j before use, so index 0 is tried and nothing below it.
        for (std::size_t j = mention.debut; j-- > 0 && !separe(j);) {
            if (francais::est_vide(mots[j])) continue;
            if (compare(j) || !etendre(j)) break;
            mention.debut = j;
        }
    }

    // Nor is a « filtre à huile » oil, where there is some.
    const auto sert_a = [premier = entoure(mots[mention.debut])](const Nom& nom) {
        return std::ranges::any_of(std::array{" a", " au", " aux", " pour"},
                                   [&](const char* lien) { return nom.mots.find(lien + premier) != std::string::npos; });
    };
    if (std::ranges::any_of(possibles, [&](const Nom& nom) { return nom.fiche.type == Entite::ARTICLE && !sert_a(nom); }))
        std::erase_if(possibles, [&](const Nom& nom) { return nom.fiche.type == Entite::ARTICLE && sert_a(nom); });

    // Only for a word said alone: with a second word the name is already clear enough. An article
    // called by just that word stays.
    if (mention.fin == mention.debut + 1)
        std::erase_if(possibles, [mot = entoure(mots[mention.debut])](const Nom& nom) {
            return nom.fiche.type == Entite::ARTICLE && nom.mots != mot && dit_la_mesure(nom.mots, mot);
        });

    // The words said, put in the form of en_mots, so that equality means the full name was given.
    std::string entier = " ";
    for (std::size_t j = mention.debut; j < mention.fin; ++j) entier += francais::singulier(mots[j]) + " ";
    std::map<Entite::Type, Mention::Accord> meilleurs;
    const auto accord = [&](const Nom& nom) {
        return nom.mots != entier ? Mention::PARTIE : nom.code ? Mention::CODE : Mention::ENTIER;
    };
    // A code counts only in full; one word out of a longer code is no sign that it was meant.
    std::erase_if(possibles, [&](const Nom& nom) { return nom.code && nom.mots != entier; });
    // Notes the best agreement for each type and for the whole mention. std::min serves as «
    // better », so the values of Accord must go from the strongest to the weakest.
    for (const Nom& nom : possibles) {
        const auto [place, nouveau] = meilleurs.emplace(nom.fiche.type, accord(nom));
        if (!nouveau) place->second = std::min(place->second, accord(nom));
        mention.accord = std::min(mention.accord, accord(nom));
    }
    // Who types « cahier 200 pages » means all that begin so, though one is called that and no more; a code is one article.
    const auto en_est = [&](const Nom& nom) {
        // For types other than articles only the best agreement stays: if « soleil » is the full
        // name of one client, « boutique soleil » is no candidate. Articles that match in part
        // stay too, unless a code was given.
        const Mention::Accord le_leur = meilleurs.at(nom.fiche.type);
        return accord(nom) == le_leur || (nom.fiche.type == Entite::ARTICLE && le_leur != Mention::CODE);
    };
    for (const Nom& nom : possibles)
        if (en_est(nom)) ajouter(mention.candidats, nom.fiche);
    tenir_ensemble(db_, mention.candidats,
                   joindre(Mots(mots.begin() + static_cast<std::ptrdiff_t>(mention.debut),
                                mots.begin() + static_cast<std::ptrdiff_t>(mention.fin)),
                           " "));
    // Records the types that matched only in part while another type matched better.
    for (const auto& [type, le_leur] : meilleurs)
        if (le_leur == Mention::PARTIE && mention.accord != Mention::PARTIE) mention.en_partie.insert(type);
    // Comes last because it chooses among the final candidates, and it may move the end of the
    // mention past the town.
    preciser_par_la_ville(mots, mention);
    return mention.candidats.empty() ? std::nullopt : std::optional(std::move(mention));
}

/// « Ivindo Solutions (de) Ndendé » is the one who lives there.
void Noms::preciser_par_la_ville(const Mots& mots, Mention& mention) const {
    static const std::set<std::string> DE = {"de", "d", "a", "du", "celui", "celle"};
    // Link words are passed over, and the town must begin right after them. The first candidate
    // decides whether the search is worth making.
    std::size_t ville = mention.fin;
    while (ville < mots.size() && DE.contains(mots[ville])) ++ville;
    if (mention.candidats.empty() || ville == mots.size() || !mention.candidats[0].est_tiers()) return;
    std::vector<Entite> la_bas;
    std::size_t fin = ville;
    for (const Entite& e : mention.candidats) {
        if (!e.est_tiers()) continue;
        const Mots sienne =
            francais::mots(db_.fetch_scalar(std::string("SELECT ville FROM ") +
                                                (e.type == Entite::CLIENT ? "clients" : "fournisseurs") + " WHERE id = ?",
                                            {e.id})
                               .texte());
        // The length is checked before the comparison, which would otherwise read past the last
        // word. A town of two words must be there with both.
        if (sienne.empty() || ville + sienne.size() > mots.size() ||
            !std::equal(sienne.begin(), sienne.end(), mots.begin() + static_cast<std::ptrdiff_t>(ville)))
            continue;
        la_bas.push_back(e);
        fin = ville + sienne.size();
    }
    // If none lives there the mention is left whole. Otherwise the others are dropped, and the
    // words of the town now belong to the name, so they aren't read again as something else.
    if (la_bas.empty()) return;
    mention.candidats = std::move(la_bas);
    mention.fin = fin;
}

// Needs the word « caisse » and a name behind it, small words aside. Only the first real word
// after it is looked up among the active ones, and two that fit give nothing, like none at all: no
// choice is made between them.
std::optional<Noms::Mention> Noms::caisse(const Mots& mots, std::size_t i) const {
    if (francais::singulier(mots[i]) != "caisse" || !rbac().can("caisses", "LIST")) return {};
    std::size_t nom = i + 1;
    while (nom < mots.size() && francais::est_vide(mots[nom])) ++nom;
    if (nom == mots.size()) return {};
    Mention mention{i, nom + 1, Mention::ENTIER};
    for (const Row& r : db_.fetch_all("SELECT id, code, libelle FROM caisses WHERE est_actif = 1 ORDER BY id"))
        if (en_mots(r.texte("libelle")).find(entoure(mots[nom])) != std::string::npos)
            mention.candidats.push_back({Entite::CAISSE, r.entier("id"), r.texte("code"), r.texte("libelle")});
    return mention.candidats.size() == 1 ? std::optional(std::move(mention)) : std::nullopt;
}

std::optional<Noms::Mention> Noms::proche(const Mots& mots, std::size_t i, std::size_t mots_min) const {
    if (mots_min == 1 && est_un_contenant(mots[i])) return {};  // « combien de rouleaux »
    constexpr std::size_t MOTS_MAX = 4, LETTRES_MIN = 5, TROP_COURT = 2;
    constexpr double SEUIL = 0.82;
    // Lengths too far apart are refused before the costly comparison: 6 and 10 give 12 against
    // 0.82 × 16 = 13.12, while 8 and 10 give 16 against 14.76 and go on.
    const auto ressemble = [](std::string_view nom, std::string_view cherche) {
        const auto petit = static_cast<double>(std::min(nom.size(), cherche.size())),
                   somme = static_cast<double>(nom.size() + cherche.size());
        return 2 * petit >= SEUIL * somme && francais::similarite(cherche, nom) >= SEUIL;
    };
    if (mots[i].size() <= TROP_COURT) return {};
    if (mots[i].size() < LETTRES_MIN) mots_min = std::max<std::size_t>(mots_min, 2);  // alone, it is like too many
    // One query serves every length tried below. It goes by the first word alone: a name must
    // share a piece with it, or with one of its other spellings, to be compared at all.
    std::vector<std::string> morceaux = en_morceaux(mots[i]);
    for (const std::string& autre : entendus(mots[i])) std::ranges::move(en_morceaux(autre), std::back_inserter(morceaux));
    const std::vector<Nom> noms = qui_ont(morceaux);
    // A whole name of several words, or any word of one.
    for (std::size_t fin = std::min(mots.size(), i + MOTS_MAX); fin >= i + mots_min; --fin) {
        // A last word that means nothing to the lexicon's reader adds nothing to a name, so this
        // length is skipped and the shorter one is tried.
        if (fin > i + 1 && Lexique::actuel().lire({mots[fin - 1]})[0].concept_ == Lexique::NEUTRE) continue;  // « svp »
        const std::string cherche = en_mots(
            joindre(Mots(mots.begin() + static_cast<std::ptrdiff_t>(i), mots.begin() + static_cast<std::ptrdiff_t>(fin)), " "));
        Mention mention{i, fin, Mention::PROCHE};
        for (const Nom& nom : noms) {
            // Codes are never matched by likeness. For several words the full name must be alike;
            // for one word, a single word of the name is enough, by its sound or by its letters.
            bool trouve = !nom.code && (ressemble(nom.mots, cherche) || (fin == i + 1 && se_dit_dans(nom.mots, mots[i])));
            for (std::size_t debut = 0; fin == i + 1 && !nom.code && !trouve && debut + 1 < nom.mots.size();) {
                // Each word is cut out with both its blanks, as cherche has them: « fer beton » is
                // tried as « fer », then as « beton ». The blank that ends one word begins the
                // next.
                const std::size_t apres = nom.mots.find(' ', debut + 1);
                trouve = ressemble(std::string_view(nom.mots).substr(debut, apres + 1 - debut), cherche);
                debut = apres;
            }
            if (trouve) ajouter(mention.candidats, nom.fiche);
        }
        // The longest run of words with a candidate wins; shorter ones are tried only when it has
        // none.
        if (mention.candidats.empty()) continue;
        // « Smartfone » is heard as it should be, and « smarphone » lacks a letter: nobody is asked back for that.
        const auto presque = [&](const std::string& mot) {
            return std::ranges::any_of(mention.candidats, [&](const Entite& e) {
                return std::ranges::any_of(francais::mots(e.libelle),
                                           [&](const std::string& sien) { return est_une_faute(mot, sien); });
            });
        };
        // Who owes is confirmed, unless half of his name is right: « Gabon Logistik ».
        const bool biens =
            std::ranges::none_of(mention.candidats, [](const Entite& e) { return e.est_tiers() || e.type == Entite::EMPLOYE; });
        // True when each word said is in the name, allowing for slips, whatever their order.
        const auto se_nomme = [&](const Entite& e) {
            const Mots siens = francais::mots(e.libelle);
            return std::ranges::all_of(
                Mots(mots.begin() + static_cast<std::ptrdiff_t>(i), mots.begin() + static_cast<std::ptrdiff_t>(fin)),
                [&](const std::string& mot) {
                    return std::ranges::any_of(siens, [&](const std::string& sien) { return est_une_faute(mot, sien); });
                });
        };
        const bool a_moitie = fin > i + 1 && std::ranges::any_of(mention.candidats, se_nomme);
        // Those who have just one of the words are dropped once someone has them all.
        if (a_moitie) std::erase_if(mention.candidats, std::not_fn(se_nomme));
        // The match is raised from PROCHE to PARTIE in two cases: a name that has all of several
        // words, or goods for which each word is a mere slip. Partners and employees matched on
        // one word stay PROCHE.
        if (a_moitie || (biens && std::ranges::all_of(Mots(mots.begin() + static_cast<std::ptrdiff_t>(i),
                                                           mots.begin() + static_cast<std::ptrdiff_t>(fin)),
                                                      presque))) {
            mention.accord = Mention::PARTIE;
            // Only the first word said is mended, with the first word of the first candidate that
            // it may stand for. It takes its place in the text given to tenir_ensemble, which
            // would otherwise look for articles beginning with the misspelt word.
            for (const std::string& sien : francais::mots(mention.candidats[0].libelle))
                if (mention.corrige.empty() && est_une_faute(mots[i], sien)) mention.corrige = sien;
            Mots dits(mots.begin() + static_cast<std::ptrdiff_t>(i), mots.begin() + static_cast<std::ptrdiff_t>(fin));
            if (!mention.corrige.empty()) dits[0] = mention.corrige;
            tenir_ensemble(db_, mention.candidats, joindre(dits, " "));
        }
        return mention;
    }
    return {};
}

std::optional<Noms::Mention> Noms::corriger(Mots mots, std::size_t i) const {
    // The words are cut off after i, so proche can consider this one word only. One of three or
    // four letters needs a second word there, and so is never corrected.
    const auto lui = proche(Mots(mots.begin(), mots.begin() + static_cast<std::ptrdiff_t>(i) + 1), i);
    // Gives up when nothing was mended or when the word was right already, and when some candidate
    // isn't goods: a person's name isn't changed silently.
    if (!lui || lui->corrige.empty() || lui->corrige == mots[i] || !std::ranges::all_of(lui->candidats, &Entite::est_marchandise))
        return {};
    // mots is a copy, so the caller keeps what was typed. autour then starts afresh with the right
    // spelling and can take in the neighbours, which proche didn't see.
    mots[i] = lui->corrige;
    auto mention = autour(mots, i);
    if (mention) mention->corrige = lui->corrige;
    return mention;
}

bool font_un_nom_inconnu(const Noms::Mention& debut, const Noms::Mention& fin) {
    // Each mention must be just part of a name, with none but partners as candidates. If no
    // candidate is in both, the two pieces together name nobody known.
    const auto morceau = [](const Noms::Mention& m) {
        return m.accord == Noms::Mention::PARTIE && std::ranges::all_of(m.candidats, &Entite::est_tiers);
    };
    return morceau(debut) && morceau(fin) &&
           std::ranges::none_of(debut.candidats, [&](const Entite& e) { return std::ranges::count(fin.candidats, e) > 0; });
}

void garder_son_genre(Noms::Mention& mention, const Mots& mots) {
    // The bound also covers a mention at the very start: debut - 1 then wraps to the largest
    // index, which is past the end and gives false.
    const auto dit = [&](std::size_t i, std::string_view genre) {
        return i < mots.size() && francais::singulier(mots[i]) == genre;
    };
    const auto genre = [&](std::string_view le) { return dit(mention.debut - 1, le) || dit(mention.fin, le); };
    const bool client = genre("client"), fournisseur = genre("fournisseur");
    // Neither word, or both, says nothing about which is meant, so the candidates stay as they
    // are.
    if (client == fournisseur) return;
    const Entite::Type autre = client ? Entite::FOURNISSEUR : Entite::CLIENT;
    const auto est_autre = [&](const Entite& e) { return e.type == autre; };
    // The other type is removed only if something is left after it; the mention is never emptied
    // here.
    if (!std::ranges::all_of(mention.candidats, est_autre)) std::erase_if(mention.candidats, est_autre);
}

bool commence_par(const std::string& nom, const std::string& mots) {
    // mots must hold at least one word, as front() is read without a check.
    const std::string premier = francais::singulier(francais::mots(mots).front());
    for (const std::string& mot : francais::mots(nom)) {
        if (francais::singulier(mot) == premier) return true;
        // Small words, containers and words with digits may come before the word looked for, so «
        // Casier 12 bière » begins with « bière ». The first other word ends the search.
        if (!francais::est_vide(mot) && !Lexique::actuel().joue(mot, "contenant") && mot.find_first_of("0123456789") == mot.npos)
            return false;
    }
    return false;
}

bool de_deux_genres(const std::vector<Entite>& noms) {
    std::set<std::string> premiers;
    // True as soon as two articles share their first word. After tenir_ensemble those of one kind
    // are already a single entry, so « Fer à béton » and « Fer à repasser » side by side are two
    // kinds.
    return std::ranges::any_of(noms, [&](const Entite& e) {
        return e.type == Entite::ARTICLE && !premiers.insert(francais::singulier(francais::mots(e.libelle).front())).second;
    });
}

std::optional<Entite> mode_de_paiement(DatabaseWorker& db, const Mots& mots) {
    if (!rbac().can("modes_paiement", "LIST")) return {};
    // The first word of the name is enough, and the first row that fits is taken. « 1 = 1 » gives
    // selection something to add its own conditions to, which leave out credit and inactive modes.
    for (const Row& r : db.fetch_all(selection(*std::ranges::find(SOURCES, Entite::MODE, &Source::type), "1 = 1")))
        if (const Mots nom = francais::mots(r.texte("nom"));
            !nom.empty() && std::ranges::any_of(mots, [&](const auto& m) { return entoure(m) == entoure(nom[0]); }))
            return lire(r);
    return {};
}

std::vector<std::string> modes_de_paiement(DatabaseWorker& db, std::string_view type) {
    std::vector<std::string> codes;
    // Reads the table directly and not through selection, so inactive modes and those of credit
    // are included.
    for (const Row& m : db.fetch_all("SELECT code FROM modes_paiement WHERE type_paiement = ?", {type}))
        codes.push_back(m.texte("code"));
    return codes;
}

std::optional<Entite> entite(DatabaseWorker& db, Entite::Type type, std::string_view code) {
    // type must be one of those in SOURCES: the result of the search is used without a check, and
    // CAISSE, for one, isn't there.
    const Source& source = *std::ranges::find(SOURCES, type, &Source::type);
    if (!rbac().can(std::string_view(source.table), "LIST")) return {};
    // The conditions of selection hold here too, so a code that exists but is left out by them,
    // such as an inactive payment mode, gives nothing.
    const auto r = db.fetch_one(selection(source, "code = ?"), {code});
    return r ? std::optional(lire(*r)) : std::nullopt;
}

}  // namespace assistant

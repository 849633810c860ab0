/*
 * Turns a French question into a list of words, then answers what is asked in it. The constructor
 * fills mots_: a document's number becomes the DOCUMENT mark and the rest goes through en_clair().
 * nommer() then looks for names in the base and puts a mark of one or more « @ » where each stood;
 * the length of the mark gives its place in mentions_, so both must change together. lire() turns
 * the result into concepts, marks and unknown words, given one chosen entity for each mention. The
 * other questions put to the object read mots_ again through the lexicon, so what they answer
 * depends on whether nommer() has run.
 */
#include "services/assistant/question.h"

#include "base/textes.h"
#include "db/query_builder.h"
#include "services/aide/aide_index.h"
#include "services/assistant/lexique.h"
#include "services/assistant/listes.h"
#include "services/assistant/motif.h"

using francais::Mots;

namespace assistant {

using Terme = Lexique::Terme;

// lire() picks an element by the value of an entity's type, so the order here must be that of
// Entite::Type. The first field goes into the terms in place of the name, and the second is the
// concept that becomes superfluous before such a name.
const std::array<Type, 9> TYPES = {{{"@CLIENT", "CLIENT", a_traduire("client")},
                                    {"@FOURNISSEUR", "FOURNISSEUR", a_traduire("fournisseur")},
                                    {"@ARTICLE", "ARTICLE", a_traduire("article")},
                                    {"@FAMILLE", "FAMILLE", a_traduire("famille")},
                                    {"@DEPOT", "DEPOT", a_traduire("dépôt")},
                                    {"@CATEGORIE", "CATEGORIE", a_traduire("dépenses")},
                                    {"@MODE", "PORTEFEUILLE", a_traduire("mode de paiement")},
                                    {"@EMPLOYE", "EMPLOYE", a_traduire("employé")},
                                    {"@CAISSE", "CAISSE", a_traduire("caisse")}}};

namespace {

// The parameter is unsigned because std::isdigit is undefined for negative values, which the bytes
// of an accented letter can be in a plain char.
bool est_chiffre(unsigned char c) {
    return std::isdigit(c);
}
// « un » and « une » are numbers too, but they mostly stand as articles: « un client » must not
// become a count of one.
bool est_nombre(const std::string& mot) {
    return francais::nombre_en_lettres(mot) && mot != "un" && mot != "une";
}

// True for a word with a concept of its own, the neutral one included, and also for one that the
// lexicon has merely inside a longer expression. est_un_morceau() tells these two apart.
bool est_connu(const std::string& mot) {
    return !Lexique::actuel().lire({mot})[0].concept_.empty() || Lexique::actuel().vocabulaire().contains(mot);
}
bool joue(std::string_view mot, const char* role) {
    return Lexique::actuel().joue(mot, role);
}
// The role is asked of the concept of the word, not of the word itself, so all spellings of one
// concept answer alike.
bool peut_etre_un_article(const std::string& mot) {
    return joue(Lexique::actuel().lire({mot})[0].concept_, "peut_etre_en_vente");
}

/// Turns of speech, said the way the lexicon knows them: « je lui dois » is « je dois à lui ».
/// Each works on what those before it left; the file has them by what they are about: days, comparisons, wages, money, what is
/// due, stock, purchases, sales, small words.
const std::vector<std::pair<Motif, std::string>>& reecritures() {
    // Built at the first call and kept, so the patterns are compiled once. A vector keeps the
    // order of the section, which matters because each rule sees the text left by the ones before.
    static const auto TOUTES = [] {
        std::vector<std::pair<Motif, std::string>> toutes;
        for (const auto& regle : Lexique::actuel().section("reecritures"))
            toutes.emplace_back(Motif(regle[0].get<std::string>()), regle[1].get<std::string>());
        return toutes;
    }();
    return TOUTES;
}

/// How a word sounds, whatever it is spelt like: « benefise », « quaisse », « vante ». Ends that aren't heard don't count.
std::string entendu(std::string mot) {
    // The order counts. « ch » becomes a capital C before the lone « c » turns into « k » and « h
    // » is dropped; capitals stand for sounds already settled, which the later lower-case patterns
    // leave alone. « quaisse » goes kaisse, kesse, kese, kes, and « caisse » ends as « kes » too.
    static const std::pair<Motif, std::string> SONS[] = {
        {Motif("ph"), "f"},
        {Motif("tion"), "sion"},
        {Motif("qu?|ck"), "k"},
        {Motif("ch"), "C"},
        {Motif("s?c(?=[eiy])"), "s"},
        {Motif("c"), "k"},
        {Motif("ge(?=[ao])|g(?=[eiy])"), "j"},
        {Motif("gu(?=[eiy])"), "g"},
        {Motif("h"), ""},
        {Motif("z"), "s"},
        {Motif("e?au"), "o"},
        {Motif("ou"), "U"},
        {Motif("ai(?=[dstx]?$)"), "E"},  // « frais », « fraix »
        {Motif("(?:ai|ei)(?!n)"), "e"},
        {Motif("(?:[ae]i|[iy])[nm](?![aeiouynm])"), "I"},
        {Motif("[ae][nm](?![aeiouynm])"), "A"},
        {Motif("o[nm](?![aeiouynm])"), "O"},
        {Motif("y"), "i"},
        {Motif("(?<l>[a-zA-Z])(?=\\k<l>)"), ""},
        {Motif("(?:e?[rzst]|e|[dxp])$"), ""},
    };
    for (const auto& [lettres, son] : SONS) mot = lettres.remplacer(mot, son);
    return mot;
}
/// A letter stands for another one, and none is missing or misplaced.
bool une_autre_lettre(std::string a, std::string b) {
    // The letters are sorted, so two letters that changed places compare equal and give false, as
    // does a missing letter by its size. « vante » against « vente » gives true: five letters
    // each, but one « a » for one « e ».
    a = francais::singulier(a);
    b = francais::singulier(b);
    std::ranges::sort(a);
    std::ranges::sort(b);
    return a.size() == b.size() && a != b;
}

}  // namespace

// Gives the known word that sounds like this one, or nothing when the sound is too short, when no
// word has it, or when the words that share it don't mean the same.
std::string du_meme_son(const std::string& mot, const Lexique& lexique) {
    constexpr std::size_t COURT = 3;
    using Sons = std::multimap<std::string, std::string>;
    const auto ecouter = [](const Lexique& l) {
        Sons mots;
        for (const std::string& connu : l.vocabulaire()) mots.emplace(entendu(connu), connu);
        return mots;
    };
    // The sounds of both vocabularies are worked out once, at the first call, since doing it for
    // each question would run all the patterns over every known word.
    static const Sons DU_LEXIQUE = ecouter(Lexique::actuel()), DES_LISTES = ecouter(Lexique::des_listes());
    const std::string son = entendu(mot);
    std::string trouve;
    if (son.size() < COURT) return trouve;
    // The lexicon is recognised by its address, so a copy of the lists' lexicon would be looked up
    // in the sounds of the other one.
    for (auto [i, fin] = (&lexique == &Lexique::des_listes() ? DES_LISTES : DU_LEXIQUE).equal_range(son); i != fin; ++i) {
        const std::string dit = lexique.lire({i->second})[0].concept_;
        // One word of this sound without a concept of its own, or with another concept than the
        // one kept so far, is enough to give up: the sound alone can't decide.
        if (dit.empty() || (!trouve.empty() && lexique.lire({trouve})[0].concept_ != dit)) return {};
        // Among words of the same concept the shortest is kept, which doesn't depend on the order
        // in which the vocabulary lists them, save between equals.
        if (trouve.empty() || i->second.size() < trouve.size()) trouve = i->second;
    }
    return trouve;
}

/// « + de 90 jours », « le + vendu »; but « ciment + fer » are two goods.
static std::string sans_signe_plus(std::string texte) {
    constexpr std::string_view PLUS = "+ ";
    // The search can start again at the same place, because neither replacement holds a plus sign.
    for (auto i = texte.find(PLUS); i != texte.npos; i = texte.find(PLUS, i)) {
        const francais::Mots suite = francais::mots(std::string_view(texte).substr(i));
        // The sign joins two goods only before a word that says nothing else: not an empty word,
        // not a number, and unknown to both lexicons. At the end of the text nothing follows, and
        // it is read as « plus ».
        const bool un_nom = !suite.empty() && !francais::est_vide(suite[0]) && !francais::nombre_en_lettres(suite[0]) &&
                            !Lexique::actuel().connait(suite[0]) && !Lexique::des_listes().connait(suite[0]);
        texte.replace(i, PLUS.size(), un_nom ? " et " : " plus ");
    }
    return texte;
}

// Signs become words first, while they are still in the text, then phrase() makes it plain and
// abbreviations are spelt out. The result has no blanks at its ends.
std::string sans_raccourcis(std::string_view texte) {
    std::string propre = remplacer(remplacer(remplacer(texte, "ça", "cela"), "Ça", "cela"), "ÇA", "cela");
    propre = sans_signe_plus(remplacer(propre, "%", " pourcentage "));
    propre = remplacer(remplacer(propre, ">", " plus de "), "<", " moins de ");  // « factures > 1 000 000 »
    // The blanks at both ends let the first and last words match an abbreviation, which is looked
    // for as a whole word between two blanks.
    std::string phrase = " " + francais::phrase(propre) + " ";
    // Each replacement works on the result of the one before, so an abbreviation inside a
    // spelt-out form is itself replaced if its turn comes later.
    for (const auto& [court, entier] : Lexique::actuel().section("abreviations").items())
        phrase = remplacer(phrase, " " + court + " ", " " + entier.get<std::string>() + " ");
    return std::string(rogner(phrase));
}

// Gives the words of a text in the form that the lexicon and the names expect: turns of speech
// rewritten, units shortened after a number, and each number in one piece.
Mots en_clair(std::string_view texte) {
    // sans_raccourcis() has trimmed the text, so the blanks are put back for the rules that need
    // one around the first or last word.
    std::string phrase = " " + sans_raccourcis(texte) + " ";
    for (const auto& [motif, par] : reecritures()) phrase = motif.remplacer(phrase, par);
    Mots mots = decouper(phrase, " ");
    // The blanks at the ends leave empty words. They must go before the numbers are joined,
    // because all_of is true of an empty word and it would pass for digits.
    std::erase(mots, "");
    const auto chiffres = [](const std::string& mot) { return std::ranges::all_of(mot, est_chiffre); };
    // Names hold « 50 kg ».
    static const std::map<std::string, const char*, std::less<>> UNITES = {{"kilo", "kg"},  {"kilos", "kg"}, {"litre", "l"},
                                                                           {"litres", "l"}, {"gramme", "g"}, {"grammes", "g"}};
    // A unit is shortened after digits alone: « 50 kilos » becomes « 50 kg », while « prix du kilo
    // » keeps its word.
    for (std::size_t i = 1; i < mots.size(); ++i)
        if (const auto unite = UNITES.find(mots[i]); unite != UNITES.end() && chiffres(mots[i - 1])) mots[i] = unite->second;
    // "150 000" and "20 millions" are one number.
    for (std::size_t i = 1; i < mots.size(); ++i)
        if (mots[i - 1] == "un" && mots[i] == "million") mots[i - 1] = "1";
    // The index stays where it is after a join, so that a number can take several pieces: « 1 500
    // 000 » becomes « 1500 », then « 1500000 ». « 20 millions » gets six zeros and becomes «
    // 20000000 ».
    for (std::size_t i = 1; i < mots.size();) {
        const std::string suite = mots[i].size() == 3 && chiffres(mots[i])        ? mots[i]
                                  : mots[i] == "mille"                            ? "000"
                                  : mots[i] == "million" || mots[i] == "millions" ? "000000"
                                                                                  : "";
        // A lone « 0 » takes nothing after it, or « 0 500 » would become « 0500 ». « mille »
        // without digits before it stays a word.
        if (suite.empty() || !chiffres(mots[i - 1]) || mots[i - 1] == "0") {
            ++i;
            continue;
        }
        mots[i - 1] += suite;
        mots.erase(mots.begin() + static_cast<std::ptrdiff_t>(i));
    }
    return mots;
}

// Lists the spellings one slip away: two neighbours swapped, a letter doubled, or a doubled letter
// made single. Swaps come first, and corriger_une_faute() takes the first that fits, so the order
// is a preference. None is checked here.
std::vector<std::string> d_une_faute(const std::string& mot) {
    std::vector<std::string> autres;
    constexpr std::size_t COURT = 3;
    // Words with digits are left alone, as a changed digit would be another reference, and words
    // under three letters would resemble too many others.
    if (mot.size() < COURT || std::ranges::any_of(mot, [](unsigned char c) { return std::isdigit(c); })) return autres;
    // Swaps need four letters or more; a word of three gets the doublings alone. In « decmebre »
    // the letters at 3 and 4, counted from 0, change places and give « decembre ».
    for (std::size_t i = 0; mot.size() > COURT && i + 1 < mot.size(); ++i)
        if (mot[i] != mot[i + 1]) {
            autres.push_back(mot);
            std::swap(autres.back()[i], autres.back()[i + 1]);
        }
    // Different from its neighbour, a letter is doubled: « balon » gives « ballon ». Equal to it,
    // one of the two goes: « carrton » gives « carton ». The first letter isn't doubled.
    for (std::size_t i = 1; i < mot.size(); ++i)
        autres.push_back(mot[i] != mot[i - 1] ? mot.substr(0, i) + mot[i] + mot.substr(i) : mot.substr(0, i) + mot.substr(i + 1));
    return autres;
}

// A spelling that loses a letter is accepted if all the candidates are goods. The names of people
// often differ by a doubled letter, so dropping it could point to somebody else.
bool se_corrige_en(const Noms::Mention& lui, const std::string& mot, const std::string& autre) {
    return autre.size() >= mot.size() || std::ranges::all_of(lui.candidats, &Entite::est_marchandise);
}

// Such a word is taken as meant: corriger() and corriger_une_faute() leave it as it is, and
// couper_l_elision() won't cut it on the strength of a name in the base.
bool est_un_vrai_mot(const std::string& mot) {
    return aide_index::est_dit(mot) || joue(mot, "vrai_mot") || joue(francais::singulier(mot), "vrai_mot");
}

// « Le riz, pas le ciment » has become « le @ pas le @@ » and is cut down to « le @ ». Both names
// must be of the same nature, goods or not, and there must be just two of them.
void oublier_le_nom_nie(Mots& mots, std::vector<Noms::Mention>& mentions) {
    if (mentions.size() != 2 || mentions[0].candidats[0].est_marchandise() != mentions[1].candidats[0].est_marchandise()) return;
    const auto nom = std::ranges::find(mots, "@@"), autre = std::ranges::find(mots, "@");
    // This covers a missing first mark too, since find then gives the end. From here the first
    // mark stands before the second, so stepping back from the second can't leave the list.
    if (nom == mots.end() || autre >= nom) return;
    static const std::set<std::string> ENTRE = {"le", "la", "les", "l", "celui", "celle", "ceux", "celles"};
    auto pas = nom;
    while (pas != autre && ENTRE.contains(pas[-1])) --pas;
    if (pas[-1] != "pas") return;
    // The denied name is the last mention, so dropping it leaves the other mark right. Dropping
    // the first would leave « @@ » pointing past the end of mentions_.
    mots.erase(pas - 1, nom + 1);
    mentions.pop_back();
}

// The address of the connection is kept, so it must outlive the question. Just the document is
// looked for here; names wait for nommer().
Question::Question(DatabaseWorker& db, std::string_view texte) : db_(&db) {
    lire_documents(texte);
}

/// « Facture 12 »: the end of its number, in the series of the last one.
std::string Question::par_la_fin(const std::string& genre, std::string_view numero, bool achat) const {
    // The keys are written as phrase() gives the words. « fact » and « fac » are sales whatever
    // the rest says; « facture » can turn into a purchase below.
    static const std::map<std::string, const char*, std::less<>> TYPES_DITS = {
        {"facture", "FACTURE_VENTE"},       {"fact", "FACTURE_VENTE"},       {"fac", "FACTURE_VENTE"},
        {"livraison", "BON_LIVRAISON_CLI"}, {"retour", "RETOUR_VENTE"},      {"devis", "DEVIS_PROFORMA"},
        {"avoir", "AVOIR_FINANCIER"},       {"commande", "BON_COMMANDE_CLI"}};
    if (numero.empty() || !std::ranges::all_of(numero, est_chiffre)) return {};
    const auto type = TYPES_DITS.find(genre);
    // An unknown word of three to five letters before a number is tried as the letters that begin
    // a series. Known words are excluded, or any short word before a number would start a search.
    const bool serie = type == TYPES_DITS.end() && genre.size() >= 3 && genre.size() <= 5 && !est_connu(genre);  // « fac 129 »
    if (type == TYPES_DITS.end() && !serie) return {};
    const std::string dit = serie ? "" : achat && genre == "facture" ? "FACTURE_ACHAT" : type->second;
    // The latest document by id, of this type or of this series, lends the form of its number:
    // prefix, year and width.
    const auto dernier =
        db_->table("entetes_documents")
            .select("numero")
            .where(serie ? "numero" : "type_document", serie ? "LIKE" : "=", serie ? majuscules(genre) + "-%" : dit)
            .order_by("id", "DESC")
            .first();
    std::string modele = dernier ? dernier->texte("numero") : "";
    // With no document the model is empty: find_last_not_of gives npos, adding 1 makes 0, and the
    // next test returns because no digits can hold the number asked for.
    const auto debut = modele.find_last_not_of("0123456789") + 1;
    if (modele.size() - debut < numero.size()) return {};
    // With « FAC-2024-0345 » as the model and « 12 » as the number, the last two digits are
    // replaced, giving « FAC-2024-0312 », then those between the dash and them are zeroed: «
    // FAC-2024-0012 ».
    modele.replace(modele.size() - numero.size(), numero.size(), numero);
    std::fill(modele.begin() + static_cast<std::ptrdiff_t>(debut), modele.end() - static_cast<std::ptrdiff_t>(numero.size()),
              '0');
    // The number built so far is a guess; it counts if the base has it.
    const std::string numero_entier =
        db_->fetch_scalar("SELECT numero FROM entetes_documents WHERE numero = ?", {modele}).texte();
    if (!numero_entier.empty()) return numero_entier;
    if (!serie) {  // of an older series, where only one ends so
        // « 12 » becomes « -000012 ». The dash makes the whole last group match, so that « 1000012
        // » isn't taken for it. Numbers of six digits or more get no zeros.
        const std::string entier = "-" + std::string(numero.size() < 6 ? 6 - numero.size() : 0, '0') + std::string(numero);
        const auto siennes = db_->table("entetes_documents")
                                 .select("numero")
                                 .where("type_document", "=", dit)
                                 .where("numero", "LIKE", "%" + entier)
                                 .get();
        // Several documents with the same end can't be told apart, so none is chosen.
        return siennes.size() == 1 ? siennes[0].texte("numero") : "";
    }
    // « BCF 22 », in January, is of the year before.
    const auto un = db_->table("entetes_documents")
                        .select("numero")
                        .where("numero", "LIKE", majuscules(genre) + "-%" + modele.substr(debut))
                        .order_by("id", "DESC")
                        .first();
    return un ? un->texte("numero") : "";
}

/// « 4 384 652 », or what francs follow, numbers no invoice.
static bool est_un_montant(const Mots& morceaux, std::size_t i) {
    static const std::set<std::string> ARGENT = {"f",   "fr",  "francs", "franc",   "fcfa",
                                                 "cfa", "xaf", "mille",  "million", "millions"};
    // At the end of the text this is empty and matches none of the tests on the next word; what
    // comes before can still make it an amount.
    const std::string suivant = i + 1 < morceaux.size() ? francais::phrase(morceaux[i + 1]) : "";
    // In « 4 384 652 » the first two pieces are followed by three digits, and the last has three
    // digits after a number. None of the three is tried as a document.
    const bool milliers = suivant.size() == 3 && std::ranges::all_of(suivant, est_chiffre);
    return milliers || ARGENT.contains(suivant) || joue(francais::singulier(suivant), "contenant") ||  // « 3 cartons »
           (i > 0 && !morceaux[i - 1].empty() && morceaux[i].size() == 3 && std::ranges::all_of(morceaux[i - 1], est_chiffre));
}

/// « FAC-2024-12 » lacks its zeros.
static std::string avec_ses_zeros(const std::string& numero) {
    constexpr std::size_t CHIFFRES = 6;
    // Without a dash rfind gives npos, and adding 1 makes 0, which the test below takes as «
    // nothing to fill in ».
    const auto debut = numero.rfind('-') + 1;
    const std::string rang = numero.substr(debut);
    if (!debut || rang.empty() || rang.size() >= CHIFFRES || !std::ranges::all_of(rang, est_chiffre)) return numero;
    // « FAC-2024-12 » is cut after its last dash, and « 12 » gets the four zeros it lacks: «
    // FAC-2024-000012 ».
    return numero.substr(0, debut) + std::string(CHIFFRES - rang.size(), '0') + rang;
}

/// The document of this number, as it is written.
std::string Question::du_numero(const std::string& numero) const {
    // Each text holds a column, its table and the column to compare. They are constants pasted
    // into the query, while the number goes in as a parameter. The tables are tried in this order
    // and the first that has the number wins.
    for (const char* table : {"numero FROM entetes_documents WHERE numero", "numero FROM reglements WHERE numero",
                              "numero FROM tickets_pos WHERE numero", "numero FROM bulletins_paie WHERE numero",
                              "numero FROM depenses WHERE numero", "numero_lot FROM lots_articles WHERE numero_lot"})
        if (const std::string lui = db_->fetch_scalar("SELECT " + std::string(table) + " = ?", {numero}).texte(); !lui.empty())
            return lui;
    return {};
}

/// Their numbers stand as they are written: "FAC-2024-0012".
void Question::lire_documents(std::string_view texte) {
    // The words that aren't the number gather here, and go through en_clair() together, since its
    // rules need whole turns of speech. The number itself stays out, as joining digits and
    // rewriting would spoil it.
    std::string reste;
    const auto ajouter_reste = [&] {
        std::ranges::move(en_clair(reste), std::back_inserter(mots_));
        reste.clear();
    };
    std::string avant;
    // The whole question is searched, so « facture 12 du fournisseur » is a purchase although the
    // word comes after the number.
    const std::string entier = francais::phrase(texte);
    const bool achat = entier.find("fournisseur") != entier.npos || entier.find("achat") != entier.npos;
    const auto morceaux = decouper(remplacer(texte, "\n", " "), " ");
    for (std::size_t i = 0; i < morceaux.size(); ++i) {
        const std::string& morceau = morceaux[i];
        // Punctuation at the end isn't part of the number. A piece made of nothing else gives
        // npos, then 0, and so an empty number.
        const std::string_view numero = std::string_view(morceau).substr(0, morceau.find_last_not_of("?!.,;:()\"") + 1);
        // The first document found is the one kept: once numero_ is set, the following pieces are
        // no longer tried.
        const bool possible = numero_.empty() && numero.size() >= 4 && std::ranges::any_of(numero, est_chiffre) &&
                              std::ranges::any_of(numero, [](unsigned char c) { return std::isalpha(c); });
        if (possible) {
            const std::string ecrit = majuscules(numero), entier = avec_ses_zeros(ecrit);
            // The number as typed has priority; the one filled with zeros is looked for if that
            // fails.
            numero_ = du_numero(ecrit);
            if (numero_.empty() && entier != ecrit) numero_ = du_numero(entier);
            static const Motif UN_NUMERO(R"((?<serie>[A-Z]+-)(?:\d+-)?\d+)");
            // The number has the form of one, and its series exists in the base, but not the
            // document. It is kept so that this can be told from a word that merely resembles a
            // number.
            if (const auto lu = UN_NUMERO.entier(ecrit); lu && numero_.empty())
                if (db_->table("entetes_documents").where("numero", "LIKE", (*lu)["serie"] + "%").first()) absent_ = ecrit;
        }
        const std::string mot = francais::phrase(morceau);
        // « numéro » and « n » leave the word before them in place. In « facture numéro 12 », «
        // avant » is still « facture » when « 12 » comes, and that is the kind given to
        // par_la_fin().
        const std::string genre = mot == "numero" || mot == "n" ? avant : std::exchange(avant, mot);
        if (!possible && numero_.empty() && !est_un_montant(morceaux, i)) {
            numero_ = par_la_fin(genre, numero, achat);
            // The rest ends with a blank, so the search starts before it to find where the last
            // word begins. If it is the sole word, npos plus 1 is 0 and all of it goes.
            if (!numero_.empty() && !est_connu(genre))
                reste.erase(reste.rfind(' ', reste.size() - 2) + 1);  // « FACX », of its series
        }
        // True at the piece that gave the number: it is dropped, the words so far are added, and
        // the mark takes its place. Afterwards the mark is there and the following pieces are
        // words again.
        if (!numero_.empty() && std::ranges::none_of(mots_, [](const auto& mot) { return mot == DOCUMENT; })) {
            ajouter_reste();
            mots_.push_back(DOCUMENT);
        } else {
            reste += morceau + " ";
        }
    }
    ajouter_reste();
}

/// The day of « riz au 30 novembre » isn't the « riz n° 30 », nor are those of « riz du 21 au 30 novembre ».
static Mots sans_les_jours(Mots mots) {
    // Works on a copy and replaces words one for one, so that the positions found by the names in
    // this list are still right in mots_.
    static const std::set<std::string> AVANT = {"du", "le", "les", "entre"}, LIENS = {"au", "et", "ou", "le", "a", "jusqu"};
    const auto& mois = Lexique::actuel().section("periodes").at("mois");
    // From right to left, because the first day depends on the second. In « du 21 au 30 novembre
    // », 30 is cut thanks to the month; then 21, after « du », finds that cut beyond « au » and is
    // cut as well.
    for (std::size_t i = mots.size(); i-- > 0;) {
        if (!est_nombre(mots[i]) && mots[i] != "1er") continue;
        std::size_t suivant = i + 1;
        while (suivant < mots.size() && LIENS.contains(mots[suivant])) ++suivant;
        if (suivant == mots.size()) continue;
        const bool un_jour = suivant == i + 1 && std::find(mois.begin(), mois.end(), mots[suivant]) != mois.end();
        const bool le_premier = suivant > i + 1 && mots[suivant] == periodes::COUPURE && i > 0 && AVANT.contains(mots[i - 1]);
        if (un_jour || le_premier) mots[i] = periodes::COUPURE;
    }
    return mots;
}

// Goes through the words and tries the surest reading first: a name as written, a slip, a missing
// apostrophe, a word of the lexicon misspelt, and then names that are less and less close. What
// nothing explains goes into inconnus_. Marks set earlier are skipped, so a name isn't looked for
// twice.
void Question::nommer(bool aussi_connus) {
    inconnus_.clear();
    // Tills and ways to pay are marked before the rest, so that the loop doesn't look for other
    // names in the words that make them up.
    nommer_la_caisse();
    nommer_le_mode();
    for (std::size_t i = 0; i < mots_.size(); ++i) {
        // A copy, because the steps below change, insert and erase words in mots_, and the
        // original word is still needed after them.
        const std::string mot = mots_[i];
        const bool morceau = est_un_morceau(i);
        const bool connu = (est_connu(mot) && !morceau && !est_un_prenom(i)) || (!numero_.empty() && joue(mot, "de_la_piece"));
        if (mot.starts_with('@') || est_nombre(mot) || francais::est_vide(mot)) continue;
        // « Vendre à crédit » says how, not what.
        const bool article =
            aussi_connus && peut_etre_un_article(mot) && !(i > 0 && (mots_[i - 1] == "a" || joue(mots_[i - 1], "a_quelqu_un")));
        // A word of the lexicon is left to it, unless it may be an article and the caller asks for
        // those, or it stands where a name must.
        if (connu && !article && !un_nom_est_attendu(i)) continue;
        auto mention = Noms(*db_).autour(sans_les_jours(mots_), i);
        const bool partie = mention && mention->accord == Noms::Mention::PARTIE;
        // « Prix d'achat » names no client « Bon Prix ».
        if (partie && connu && !un_nom_est_attendu(i))
            std::erase_if(mention->candidats,
                          [](const Entite& e) { return e.type == Entite::CLIENT || e.type == Entite::FOURNISSEUR; });
        // « Mama Rose » is not Mama Afi, but Maman Rose misspelt.
        if (partie && mention->fin < mots_.size() && !est_connu(mots_[mention->fin]) && !est_nombre(mots_[mention->fin])) {
            const std::size_t suivant = mention->fin;  // « papier hygienik 12 rouleaux »
            // The correction of the next word is kept if the name it gives begins no later than
            // this word; otherwise it would leave out what was already recognised. Failing that, a
            // close name is looked for over one word more.
            if (auto entier = Noms(*db_).corriger(sans_les_jours(mots_), suivant); entier && entier->debut <= i) {
                mots_[suivant] = entier->corrige;
                mention = std::move(entier);
            } else if (entier = Noms(*db_).proche(mots_, mention->debut, mention->fin + 1 - mention->debut); entier) {
                mention = std::move(entier);
            }
        }
        if (mention && !mention->candidats.empty()) {
            // The index becomes the place of the mark, and the loop goes on with the word after
            // it.
            i = remplacer_par(std::move(*mention));
            continue;
        }
        // Stepping back makes the loop read the corrected word from the start. At 0 the unsigned
        // index wraps round, and the increment brings it back to 0.
        if (corriger_une_faute(i)) {
            --i;
            continue;
        }
        // With digits, it is left to the periods: "1er", "20/03", "t1".
        if (couper_l_elision(i)) {
            --i;
            continue;
        }
        // The cut comes before the test on digits, or « top10 » would stop there. After it, the
        // second half is read at the next turn. From here on the word has letters alone and the
        // lexicon can't explain it.
        if (connu || morceau || couper_le_nombre(i) || std::ranges::any_of(mot, est_chiffre) || corriger(i)) continue;
        const auto& autres = Lexique::actuel().section("autres_noms");
        if (const auto autre = autres.find(francais::singulier(mot)); autre != autres.end()) {  // « frigo »
            Mots essai = sans_les_jours(mots_);
            essai[i] = *autre;
            // The everyday name is tried in a copy and adopted if the base has goods, or something
            // else that isn't a third party, under it. A client must not be found through a
            // synonym.
            if (auto lui = Noms(*db_).autour(essai, i); lui && !lui->candidats[0].est_tiers()) {
                mots_[i] = *autre;
                i = remplacer_par(std::move(*lui));
                continue;
            }
        }
        if (auto lui = Noms(*db_).corriger(sans_les_jours(mots_), i)) {
            mots_[i] = lui->corrige;
            i = remplacer_par(std::move(*lui));
            continue;
        }
        auto voisin = Noms(*db_).proche(mots_, i);
        if (voisin && !voisin->corrige.empty() && voisin->corrige != mot) {  // « marto eco » is one of the « marteaux »
            // With its spelling put right, the word may belong to a longer name than the one found
            // from it alone, so the words around it are read again.
            Mots essai = sans_les_jours(mots_);
            essai[i] = voisin->corrige;
            if (auto entier = Noms(*db_).autour(essai, i)) {
                i = remplacer_par(std::move(*entier));
                continue;
            }
        }
        if (voisin && suit_le_meme_nom(*voisin)) {  // « sérum phisiologique »
            // The word adds nothing to the name before it and is erased. The index goes back by
            // one because the following word has moved into this place.
            mots_.erase(mots_.begin() + static_cast<std::ptrdiff_t>(i--));
        } else if (voisin)
            i = remplacer_par(std::move(*voisin));
        else
            inconnus_.push_back(mot);
    }
    // The word for a way to pay has just been put right, after the first search for it. It is
    // looked for again, and the concept leaves the corrected ones whether or not the base has it.
    if (corriges_.erase("PORTEFEUILLE")) nommer_le_mode();  // « virment »
    oublier_le_nom_nie(mots_, mentions_);
    // Two marks side by side may be the two halves of a name that the base lacks. Their lengths
    // less one give the mentions, whose own words are put together for the unknown ones.
    for (std::size_t i = 1; i < mots_.size(); ++i)
        if (marque_un_nom(mots_[i - 1]) && marque_un_nom(mots_[i])) {
            const auto &debut = mentions_[mots_[i - 1].size() - 1], &fin = mentions_[mots_[i].size() - 1];
            if (font_un_nom_inconnu(debut, fin)) inconnus_.push_back(debut.mots + " " + fin.mots);
        }
}

// « Le deuxième » stands for the second of the entities given, in their order. « premier » has
// rank 0, and a rank past the end of the list is ignored. The first one found is replaced and the
// search ends.
void Question::designer(const std::vector<Entite>& cites) {
    static constexpr std::string_view RANGS[] = {"premier", "deuxieme", "troisieme", "quatrieme", "cinquieme"};
    for (std::size_t i = 1; i < mots_.size(); ++i) {
        const auto trouve = std::ranges::find(RANGS, mots_[i]);
        if (trouve == std::end(RANGS)) continue;
        const auto rang = static_cast<std::size_t>(trouve - std::begin(RANGS));
        // The rank must stand alone: followed by nothing, by an empty or unknown word, or by a
        // verb. In « la deuxième facture » it would say which invoice.
        const bool seul = i + 1 == mots_.size() || francais::est_vide(mots_[i + 1]) || !est_connu(mots_[i + 1]) ||
                          joue(mots_[i + 1], "auxiliaire") || joue(mots_[i + 1], "agit");
        if (rang < cites.size() && seul && joue(mots_[i - 1], "article")) {
            remplacer_par({i, i + 1, Noms::Mention::CODE, {cites[rang]}});
            return;
        }
    }
}

/// The word before it names the same ones already.
bool Question::suit_le_meme_nom(const Noms::Mention& voisin) const {
    // A mark with as many « @ » as there are mentions is that of the last one, so the test makes
    // sure that the word follows directly the name found last.
    if (mentions_.empty() || voisin.debut == 0 || mots_[voisin.debut - 1] != std::string(mentions_.size(), '@')) return false;
    const auto& dits = mentions_.back().candidats;
    // One word that fits all the candidates of that name doesn't narrow them down.
    return voisin.fin == voisin.debut + 1 &&
           std::ranges::all_of(dits, [&](const Entite& e) { return std::ranges::count(voisin.candidats, e) > 0; });
}

/// The lexicon knows « solde orange money »; without the rest, « Orange » is somebody.
bool Question::est_un_morceau(std::size_t i) const {
    // A word with a concept of its own is no fragment, nor is one that the lexicon doesn't have at
    // all. What is left are words that mean something inside an expression.
    if (!Lexique::actuel().lire({mots_[i]})[0].concept_.empty() || !Lexique::actuel().vocabulaire().contains(mots_[i]))
        return false;
    // The whole question is read: if the word still falls in a term without a concept, its
    // expression isn't there.
    return std::ranges::any_of(Lexique::actuel().lire(mots_), [&](const Terme& t) {
        return t.concept_.empty() && i >= t.position && i < t.position + t.mots.size();
    });
}

/// « Ventes de Juste »: some first names say nothing elsewhere.
bool Question::est_un_prenom(std::size_t i) const {
    return i > 0 && joue(mots_[i], "prenom") && joue(mots_[i - 1], "avant_un_prenom");
}

/// Where a name stands although the lexicon knows its word.
bool Question::un_nom_est_attendu(std::size_t i) const {
    const std::string& mot = mots_[i];
    // Words of one or two letters are too often tools of the language to be names here.
    if (mot.size() <= 2) return false;
    const auto concept_ = [&](std::size_t j) { return Lexique::actuel().lire({mots_[j]})[0].concept_; };
    // « Dimanche me doit combien »: who owes is somebody.
    const std::size_t verbe = i + 1 < mots_.size() && (mots_[i + 1] == "me" || mots_[i + 1] == "nous") ? i + 2 : i + 1;
    // In « Dimanche me doit » the verb is two words further because of « me »; in « Total doit »
    // it is the next one.
    if (verbe < mots_.size() && mots_[verbe] == "doit" && (concept_(i) == "TEMPS" || concept_(i) == "TOTAL")) return true;
    if (i == 0) return false;
    const std::string& avant = mots_[i - 1];
    // « Chez Total », « client Noël »; « client sans achat » names nobody.
    if (joue(avant, "annonce_un_nom") && concept_(i) != Lexique::NEUTRE && concept_(i) != "RESTRICTION") return true;
    // « Vendu à Janvier » and « je dois combien à Avril » are no months.
    if (avant == "a" && i > 1 && (concept_(i) == "TEMPS" || concept_(i) == "TOTAL") && mot != "noel" &&
        (concept_(i - 2) == "VENTE" || dit("JE_DOIS") || dit("J_AI_PAYE")))
        return true;
    // « La marge de La Marge »
    const auto dite = static_cast<std::size_t>(std::ranges::find(mots_, mot) - mots_.begin());
    // The word has been said already, and comes after « de » with at most one word between. In «
    // la marge de la marge » the first stays a concept, being its own first occurrence, and the
    // second is a name.
    return dite < i && (avant == "de" || (i > 1 && mots_[i - 2] == "de"));
}

/// « La caisse boutique » is one of them, though « boutique » says nothing elsewhere.
void Question::nommer_la_caisse() {
    for (std::size_t i = 0; i < mots_.size(); ++i)
        if (auto elle = Noms(*db_).caisse(mots_, i)) i = remplacer_par(std::move(*elle));
}

/// The lexicon knows the ways to pay; the base, which of them is one of its own.
void Question::nommer_le_mode() {
    if (dit("CAISSE") || !numero_.empty()) return;  // all is cash there, and a document says how it was paid
    for (const Terme& t : Lexique::actuel().lire(mots_)) {
        // Terms of other concepts aren't ways to pay; of these two, the ones for which the base
        // has no mode are passed over and stay with the lexicon.
        if (t.concept_ != "ESPECE" && t.concept_ != "PORTEFEUILLE") continue;
        const auto mode = mode_de_paiement(*db_, t.mots);
        if (!mode) continue;
        // Adds one to the start when the expression begins with « solde », so that this word stays
        // beside the mark and is still read: « solde orange money » becomes « solde @ ».
        const std::size_t solde = t.mots.front() == "solde";  // it isn't what came in
        remplacer_par({t.position + solde, t.position + t.mots.size(), Noms::Mention::ENTIER, {*mode}});
        // The loop has to stop here: the positions of the following terms are those of mots_
        // before words were replaced.
        return;
    }
}

/// Gives the place of the mark that stands for the name.
std::size_t Question::remplacer_par(Noms::Mention mention) {
    garder_son_genre(mention, mots_);
    // This stands after the end of the name, so the positions of the mention stay true. It is done
    // before the iterators below are taken, since erasing would invalidate them.
    if (mention.fin < mots_.size() && mots_[mention.fin] == "pourcent")  // « alcool 70 % »
        mots_.erase(mots_.begin() + static_cast<std::ptrdiff_t>(mention.fin));
    const auto debut = mots_.begin() + static_cast<std::ptrdiff_t>(mention.debut),
               fin = mots_.begin() + static_cast<std::ptrdiff_t>(mention.fin);
    // The words as the user has them are kept before they are erased; nommer() and nuances() quote
    // them later.
    mention.mots = joindre(Mots(debut, fin), " ");
    // With no mention yet the mark is « @ », then « @@ » for the second: its length less one is
    // the index in mentions_. The mention must therefore be added right after, and at the end.
    mots_.insert(mots_.erase(debut, fin), std::string(mentions_.size() + 1, '@'));
    mentions_.push_back(std::move(mention));
    return mentions_.back().debut;
}

/// "top10" and "10clients" lack a blank.
bool Question::couper_le_nombre(std::size_t i) {
    const std::string mot = mots_[i];
    // Where the digits stop or begin, depending on the first character: 3 in « top10 », 2 in «
    // 10clients ».
    const std::size_t coupure =
        est_chiffre(static_cast<unsigned char>(mot[0])) ? mot.find_first_not_of("0123456789") : mot.find_first_of("0123456789");
    if (coupure == std::string::npos) return false;
    const std::string avant = mot.substr(0, coupure), apres = mot.substr(coupure);
    const std::string& lettres = est_nombre(avant) ? apres : avant;
    // One side has to be a number and the other a known word of three letters or more. « 1er » and
    // « t1 » fail on the length of their letters.
    if (est_nombre(avant) == est_nombre(apres) || lettres.size() < 3 || !est_connu(lettres)) return false;
    mots_[i] = avant;
    mots_.insert(mots_.begin() + static_cast<std::ptrdiff_t>(i) + 1, apres);
    return true;
}

/// « Larticle » and « jachete » lack an apostrophe.
bool Question::couper_l_elision(std::size_t i) {
    constexpr std::size_t COURT = 3, ENTIER = 5;
    const std::string mot = mots_[i];
    // The length is tested first, which makes the second letter certain to exist. An elision needs
    // one of these consonants before a vowel or « h ».
    if (est_connu(mot) || mot.size() <= COURT || std::string_view("ldjmns").find(mot[0]) == std::string_view::npos ||
        std::string_view("aeiouh").find(mot[1]) == std::string_view::npos)
        return false;
    // A long word whose rest has a concept is cut at once: « larticle » gives « l » and « article
    // ». Otherwise the rest must be a name in the base, and the whole no real word.
    if (mot.size() <= ENTIER || Lexique::actuel().lire({mot.substr(1)})[0].concept_.empty()) {  // « lelectricite » is a name
        Mots essai = mots_;
        essai[i] = mot.substr(1);
        if (est_un_vrai_mot(mot) || !Noms(*db_).autour(essai, i)) return false;
    }
    mots_[i] = mot.substr(0, 1);
    mots_.insert(mots_.begin() + static_cast<std::ptrdiff_t>(i) + 1, mot.substr(1));
    return true;
}

/// « Decmebre » and « distributoin » are what they are with their letters in order.
bool Question::corriger_une_faute(std::size_t i) {
    const std::string mot = mots_[i];
    if (est_connu(mot) || est_un_vrai_mot(mot)) return false;
    for (const std::string& autre : d_une_faute(mot)) {
        Mots essai = mots_;
        essai[i] = autre;
        // The base isn't asked for words of four letters or less, as one slip away from them there
        // is nearly always some name. A word of the lexicon needs no such search.
        const auto lui = est_connu(autre) || mot.size() <= 4 ? std::nullopt : Noms(*db_).autour(essai, i);
        if (!est_connu(autre) && !(lui && se_corrige_en(*lui, mot, autre))) continue;
        // The first spelling that fits is taken, and nommer() reads the word again to mark the
        // name it may now give.
        mots_ = std::move(essai);
        return true;
    }
    return false;
}

/// Never of a word that people use (« portes » are no « pertes »), nor of what could be a name: « cisse » is no slip for « caisse
/// » in « solde de cisse », nor « cuisses » anywhere.
bool Question::corriger(std::size_t i) {
    const std::string mot = mots_[i];
    constexpr std::size_t COURT = 3;
    if (mot.size() <= COURT || est_un_vrai_mot(mot)) return false;  // « gan d'examen » is no gain
    const std::string suivant = i + 1 < mots_.size() ? mots_[i + 1] : "";
    // An unknown word after this one suggests that both make up a name. The sound is then not
    // used, and the spelling alone can correct the word.
    const bool dans_un_nom =
        !suivant.empty() && !est_connu(suivant) && !est_nombre(suivant) && !francais::est_vide(suivant);  // « boutik soleil »
    const std::string entendu = dans_un_nom ? "" : du_meme_son(mot, Lexique::actuel()),
                      corrige = entendu.empty() ? francais::corriger(mot, Lexique::actuel().vocabulaire()) : entendu;
    if (corrige == mot) return false;
    // The correction is judged in its sentence, in a copy, since the same word can take another
    // concept with its neighbours.
    Mots essai = mots_;
    essai[i] = corrige;
    const auto termes = Lexique::actuel().lire(essai);
    // Terms come in order, so the first that ends after this word is the one that holds it.
    const auto ici = std::ranges::find_if(termes, [&](const Terme& t) { return i < t.position + t.mots.size(); });
    const std::string avant = i ? mots_[i - 1] : "";
    // Nothing else in the question has a meaning, so a wrong correction would decide alone what is
    // asked. The tests below are stricter then.
    const bool seul = std::ranges::all_of(termes, [&](const Terme& t) {  // « pain de décembre » is no slip for « paie »
        return &t == &*ici || t.concept_ == Lexique::NEUTRE || t.concept_ == "COMBIEN" || t.concept_ == "TEMPS";
    });
    const bool temps = ici->concept_ == "TEMPS";  // « la semmaine dernière » says two such words
    // A correction that gives a neutral word brings nothing. One that repeats a concept already
    // said is more likely somebody's name.
    if (ici->concept_ == Lexique::NEUTRE || (!temps && std::ranges::count(termes, ici->concept_, &Terme::concept_) > 1))
        return false;
    // The same sound is a strong sign: it is enough, unless the word before announces a name.
    // Likeness in spelling must also pass the tests that follow.
    if (!entendu.empty() && !joue(avant, "avant_un_nom")) {
        mots_ = std::move(essai);
        // The concepts owed to a correction are remembered and handed on by lire(). Time is left
        // out of them.
        if (!temps) corriges_.insert(ici->concept_);
        return true;
    }
    // A word for time needs five letters. Another one is refused where a name is due, and when it
    // stands alone with five letters or less.
    if (temps ? mot.size() < 5 : joue(avant, "avant_un_nom") || (seul && francais::singulier(mot).size() <= 5)) return false;
    // One letter for another often makes a different word, not a slip, so it is refused where the
    // context can't confirm it.
    if ((seul || joue(avant, "article")) && une_autre_lettre(mot, corrige)) return false;
    mots_ = std::move(essai);
    if (!temps) corriges_.insert(ici->concept_);
    return true;
}

/// "Client 12" is one of them, "top clients 12" is twelve, and "facture de 12000" an amount.
static bool numerote(const std::vector<std::string>& termes, std::string_view avant) {
    return !termes.empty() && avant != "de" && joue(termes.back(), "a_un_numero") && !std::ranges::count(termes, "MEILLEUR");
}

// Each mark is looked up in the chosen entities by its length less one, so the list must have one
// for each mention, in the same order. The question itself isn't changed and can be read again
// with other choices.
Lu Question::lire(const std::vector<Entite>& choisis, const periodes::Repere& jour, bool sans_aide) const {
    // The words for periods are taken out first. The positions of the terms below are therefore
    // those in this rest, not in mots_.
    const auto [passe, age, reste] = periodes::lire(mots_, jour);
    Lu lu{.passe = passe,
          .echeances = periodes::lire(mots_, jour, periodes::ECHEANCES).jours,
          .age = age,
          .noms = choisis,
          .numero = numero_,
          .corriges = corriges_,
          .qui = demande_qui()};
    std::string introduit;           // the concept before a name: "client Kombelo" says no more than his name
    std::string sujet;               // what the question is about so far
    std::set<std::string> enumeres;  // subjects that stand beside each other
    bool et = false;                 // and something else
    for (const Terme& terme : Lexique::actuel().lire(reste)) {
        const std::string& mot = terme.mots[0];
        if (terme.concept_ == Lexique::NEUTRE && !std::ranges::all_of(terme.mots, francais::est_vide)) lu.sans_verbe = false;
        if (terme.concept_ == Lexique::NEUTRE) et |= joue(mot, "joint");
        if (mot.starts_with('@')) et = false;  // « de riz et de ciment »
        if (!terme.concept_.empty() && terme.concept_ != Lexique::NEUTRE && !joue(terme.concept_, "a_cote_du_sujet")) {
            if (terme.position && reste[terme.position - 1] == "par") lu.corriges.insert(terme.concept_);
            // « Ventes, achats et dépenses » are three.
            if (!joue(terme.concept_, "se_demande_seul")) enumeres.clear();
            // For three subjects that can each be asked alone, « ventes, achats et dépenses », the
            // last comes after « et »: it is joined with « achats », the subject before, and the
            // list brings in « ventes » as well.
            if (et && !sujet.empty()) {
                lu.joints.insert({sujet, terme.concept_});
                lu.joints.insert(enumeres.begin(), enumeres.end());
            }
            if (joue(terme.concept_, "se_demande_seul")) enumeres.insert(terme.concept_);
            // The subject is kept for the next « et », whose effect ends with the first concept
            // after it.
            sujet = terme.concept_;
            et = false;
        }
        if (!numero_.empty() && joue(mot, "de_la_piece")) continue;  // all that is known of it is told
        if (terme.concept_ == Lexique::NEUTRE || terme.concept_ == "DEFINITION" || mot == periodes::COUPURE ||
            (sans_aide && terme.concept_ == "AIDE"))
            continue;
        // Who buys or delivers no longer matters in the terms. The difference is used by
        // peut_etre(), which reads the words again.
        if (terme.concept_ == "NOUS_ACHETE" || terme.concept_ == "NOUS_LIVRE") {
            lu.termes.push_back(introduit = terme.concept_ == "NOUS_ACHETE" ? "ACHAT" : "LIVRE");
        } else if (!terme.concept_.empty()) {
            lu.termes.push_back(introduit = terme.concept_);
        } else if (mot == DOCUMENT) {
            if (joue(introduit, "genre_de_piece")) lu.termes.pop_back();  // « la commande BC-12 »
            introduit.clear();
            lu.termes.push_back(mot);
        } else if (mot.starts_with('@')) {
            const Type& type = TYPES[choisis[mot.size() - 1].type];
            // « Client Kombelo » gives the mark of a client alone: the concept just added is taken
            // back, because the name says it already.
            if (introduit == type.concept_ || introduit == "LUI") lu.termes.pop_back();
            lu.termes.push_back(type.marque);
            introduit.clear();
        } else if (est_nombre(mot) && !lu.n && !numerote(lu.termes, terme.position ? reste[terme.position - 1] : "")) {
            // The first number that doesn't identify something is the count asked for. Later ones,
            // and the « 12 » of « client 12 », go on as unknown words.
            lu.n = francais::nombre_en_lettres(mot);
        } else {
            // The question mark tells a word that nothing explains from a concept of the same
            // spelling.
            lu.termes.push_back("?" + mot);
        }
    }
    return lu;
}

// The words are read whole at each call, so an expression counts as one concept, and the answer
// follows the marks that nommer() has set. a_un(), below, asks each word by itself.
bool Question::dit(const char* concept_) const {
    const auto termes = Lexique::actuel().lire(mots_);
    return std::ranges::find(termes, concept_, &Terme::concept_) != termes.end();
}

bool Question::a_un(const char* role) const {
    return std::ranges::any_of(mots_, [&](const std::string& mot) { return joue(mot, role); });
}

bool Question::reprend() const {
    // Words that merely link to what was said before are skipped. A question made of these alone
    // takes up nothing.
    const auto premier = std::ranges::find_if(mots_, [](const std::string& mot) { return !joue(mot, "suite"); });
    return premier != mots_.end() && joue(*premier, "suite_du_meme");
}

/// Who does this, or has done it, stands before it: « Kombelo a acheté », « il nous a livré ».
bool Question::fait_par(const char* role, const std::function<bool(const std::string&)>& quelqu_un) const {
    for (std::size_t i = 0; i < mots_.size(); ++i) {
        if (!joue(mots_[i], role)) continue;
        // In « @ a acheté » the verb is at 2; « a », an auxiliary, is stepped over, and the word
        // before it is the one who acts. With nobody before the verb, this occurrence doesn't
        // count.
        std::size_t qui = i;
        while (qui > 0 && joue(mots_[qui - 1], "auxiliaire")) --qui;
        if (qui > 0 && quelqu_un(mots_[qui - 1])) return true;
    }
    return false;
}

bool Question::dit_de_quelqu_un() const {
    return std::ranges::count(mots_, "lui") > 0 || fait_par("agit", [](const std::string& mot) { return joue(mot, "pronom"); });
}

// Rules out the kinds of entity that the sentence contradicts, for a name that could be several.
// Any kind that nothing excludes is possible.
bool Question::peut_etre(Entite::Type type) const {
    const auto il = [](const std::string& mot) { return mot.starts_with('@') || joue(mot, "pronom"); };
    const bool a_lui = a_un("a_lui");
    if ((type == Entite::CLIENT || type == Entite::FOURNISSEUR) && std::ranges::count(mots_, "dessus")) return false;
    // Somebody who buys from us, or to whom we sell, isn't a supplier.
    if (type == Entite::FOURNISSEUR) return !dit("NOUS_ACHETE") && !fait_par("achete", il) && !(a_lui && dit("VENTE"));
    const auto a_qui = std::ranges::adjacent_find(
        mots_, [](const std::string& avant, const std::string& mot) { return avant == "a" && mot.starts_with('@'); });
    if (type == Entite::EMPLOYE) return !dit("VENTE") || a_qui == mots_.end();  // « vendu à Serge »: he isn't the seller
    const auto chez_qui = std::ranges::adjacent_find(
        mots_, [](const std::string& avant, const std::string& mot) { return avant == "chez" && mot.starts_with('@'); });
    // The reverse of the supplier: one who delivers to us isn't a client, nor is the one of «
    // acheté chez @ ».
    if (type == Entite::CLIENT)
        return !dit("NOUS_LIVRE") && !(a_lui && dit("J_ACHETE")) && !(dit("ACHAT") && chez_qui != mots_.end());
    return true;
}

bool Question::demande_qui() const {
    bool debut = true;
    for (std::size_t i = 0; i < mots_.size(); ++i) {
        // At 0 the first test is true, so the word before is never read there. « qui » asks for
        // somebody at the start, after nothing but polite words, at the end, or after a word that
        // calls for it; elsewhere it links two clauses.
        if (mots_[i] == "qui" && (debut || i + 1 == mots_.size() || joue(mots_[i - 1], "avant_qui"))) return true;
        debut = debut && joue(mots_[i], "politesse");
    }
    return false;
}

// True when the question holds a turn that the terms alone would lose, so that an answer built on
// them would be about something else. An ErreurMetier from the periods goes through to the caller,
// while a_son_sujet() and nuances() catch it.
bool Question::passe_outre(const Date& jour) const {
    const Mots reste = periodes::lire(mots_, jour).reste;
    const auto des_listes = Lexique::des_listes().lire(reste);
    // Two terms share a word when each begins before the other ends. This links what one lexicon
    // reads with what the other makes of the same words.
    const auto lu = [&](const Terme& t, const auto& ainsi) {
        return std::ranges::any_of(des_listes, [&](const Terme& l) {
            return l.position < t.position + t.mots.size() && t.position < l.position + l.mots.size() && ainsi(l);
        });
    };
    const auto vide = [](const Terme& l) { return l.concept_ == Lexique::NEUTRE; };
    const bool de_qui = std::ranges::any_of(des_listes, [](const Terme& l) {
        return l.concept_ == "COMMANDE" || l.concept_ == "CLIENT" || l.concept_ == "FOURNISSEUR";
    });
    for (const Terme& t : Lexique::actuel().lire(reste)) {
        // « Livrées » is something that they know; « au détail » is no detail, and « 10 % des clients » no rate.
        // « La farine livrée » came from a supplier, or went to clients.
        const std::size_t apres = t.position + t.mots.size();
        // Without an order, a client or a supplier in the question, and without « par » after it,
        // « livrée » doesn't say who delivered. The lists must then know a longer expression than
        // this term.
        const bool livre = t.mots[0].starts_with("livre") && !de_qui && !(apres < reste.size() && reste[apres] == "par");
        const auto connu = [&](const Terme& l) {
            return !l.concept_.empty() && !vide(l) && l.concept_ != "DETAIL" && l.concept_ != "TAUX_MARGE" &&
                   (!livre || l.mots.size() > t.mots.size());
        };
        // A word that must not be passed over does no harm if the lists know what to do with it.
        if (joue(joindre(t.mots, " "), "jamais_passe") && !lu(t, connu)) return true;
        // A restriction that the lists read as neutral would be dropped without a trace, and the
        // list would show too much.
        if (t.concept_ == "RESTRICTION" && lu(t, vide)) return true;
    }
    // « Non échues » aren't those that are.
    const auto nie = [&](const Terme& l) { return l.position > 0 && l.mots == Mots{"non"} && vide(l); };
    if (std::ranges::any_of(des_listes, nie)) return true;
    // « Qui n'achète plus » doesn't ask for those who buy most.
    static const Motif PLUS_RIEN(R"(\b(?:ne?) (?:\w+ ){1,3}plus\b)");
    // « Dois-je divorcer » is about no debt.
    static const Motif DEVOIR(
        R"(\b(?:dois|doit|doivent|devons) (?:je |on |nous |ils? |elles? )?(?:encore )?(?!encore|preparer|payer|regler|verser|donner|rendre|encaisser|recevoir|livrer|arriver|rester)\w+(?:er|ir|re)\b)");
    // « Il vient tous les combien », « à la même date l'an dernier »: when, and nothing else.
    static const Motif QUAND(
        R"(\btous les combien\b|\bfrequence\b|\b(?:cette|meme|pareille) (?:date|epoque|periode)\b|\bmeme (?:mois|jour|semaine)\b|\bjour meme\b)");
    // What a client earns isn't what is earned on him.
    static const Motif IL_GAGNE(
        R"((?<!\bje )(?<!\bon )(?<!\bnous )(?<!\by )(?<!\bai )(?<!\ba )(?<!\bavons )\bgagne(?:nt)?\b(?! (?:t on|je|nous)\b))");
    // The patterns work on what the periods leave, joined by single blanks and without
    // apostrophes: « n achete plus » has the one to three words that the pattern wants before «
    // plus ».
    const std::string texte = joindre(reste, " ");
    // « Clients venus une seule fois » aren't those who came most.
    static const Motif UNE_FOIS(R"(\b(?:une|1) (?:seule |unique )?fois\b)");
    // « Le plus d'articles différents » is no quantity.
    static const Motif DIFFERENTS(R"(\b(?:plus|moins) (?:de |d )\w+ (?:differente?s?|distincte?s?)\b)");
    // « Combien de savons dans un carton » asks for no stock.
    static const Motif CONTENANCE(R"(\b(?:dans|par) (?:un|une|chaque)? ?(?:carton|paquet|sac|boite|casier|palette|pack|lot)s?$)");
    // « J'ai vendu plus de 10 millions » is about all of it, and no invoice; « en plus » compares with something.
    static const Motif EN_TOUT(
        R"(^(?!.*\b(?:qui|quels?|quelles?|clients?|articles?|produits?|fournisseurs?|factures?|par jour|par mois)\b).*\b(?:vendu|gagne|encaisse|depense|achete|reste) (?:pour |encore )?(?:plus|moins|au moins|au dela) (?:de |d )?\d|\ben (?:plus|moins)\b)");
    // « 1 000 francs pièce » is the price of one; kinds of clients are no families.
    static const Motif CHACUN(
        R"(\bfrancs (?:la |l |par )?(?:piece|unite|kilo|kg|litre|sac)\b|\b(?:categorie|type|genre)s? (?:de |d )?(?:client|fournisseur)s?\b|\brapporte .*\b(?:un|une|chaque) (?:sac|casier|carton|bouteille|paquet|piece|bidon|boite)\b)");
    // One match is enough. Each pattern is compiled at the first call that reaches it and then
    // kept.
    return EN_TOUT.chercher(texte) || CHACUN.chercher(texte) || CONTENANCE.chercher(texte) || IL_GAGNE.chercher(texte) ||
           UNE_FOIS.chercher(texte) || DIFFERENTS.chercher(texte) || PLUS_RIEN.chercher(texte) || DEVOIR.chercher(texte) ||
           QUAND.chercher(texte);
}

bool Question::nomme_seulement() const {
    // Other words than names and neutral ones are refused, the unknown included, so « et Kombelo ?
    // » can pass while « ventes de Kombelo » can't.
    return !mentions_.empty() && inconnus_.empty() && std::ranges::all_of(Lexique::actuel().lire(mots_), [](const Terme& t) {
        return t.concept_ == Lexique::NEUTRE || (t.concept_.empty() && t.mots[0].starts_with('@'));
    });
}

bool Question::a_son_sujet(const Date& jour) const {
    try {
        return std::ranges::any_of(Lexique::actuel().lire(periodes::lire(mots_, jour).reste), [](const Terme& t) {
            // A name or an unknown word is a subject; what is left of a period, or a bare number,
            // isn't.
            if (t.concept_.empty()) return t.mots[0] != periodes::COUPURE && !est_nombre(t.mots[0]);
            return t.concept_ != Lexique::NEUTRE && t.concept_ != "TEMPS" && !joue(t.concept_, "presentation");
        });
    } catch (const ErreurMetier&) {
        // Periods that can't be read as one still say something, so the question is held to stand
        // by itself.
        return true;
    }
}

bool Question::precise() const {
    if (dit("MEILLEUR") && (dit("CLIENT") || dit("ARTICLE") || dit("FOURNISSEUR"))) return false;  // that says all
    // One word of the role « a_quelqu_un » is enough. Otherwise each term must be of a kind that
    // completes an earlier question: a name, a time, a way to show it, or a count.
    return a_un("a_quelqu_un") || std::ranges::all_of(Lexique::actuel().lire(mots_), [&](const Terme& t) {
               const std::string& c = t.concept_;
               const bool nombre = c.starts_with("NB_") && !a_un("sujet");  // « combien d'articles », and not « que j'ai »
               return c.empty() || nombre || c == Lexique::NEUTRE || c == "TEMPS" || joue(c, "presentation") ||
                      joue(c, "precise");
           });
}

bool Question::commence_par(const char* concept_) const {
    const auto termes = Lexique::actuel().lire(mots_);
    // A name has an empty concept, which isn't the neutral one: it counts as the beginning, and
    // the answer is then no.
    const auto premier = std::ranges::find_if(termes, [](const Terme& t) { return t.concept_ != Lexique::NEUTRE; });
    return premier != termes.end() && premier->concept_ == concept_;
}

bool Question::ordonne() const {
    bool a_nilo = false, sujet = false;
    for (const Terme& t : Lexique::actuel().lire(mots_)) {
        const std::string& mot = t.mots.front();
        if (t.concept_ == "ORDRE") {
            const auto finit = [&](const char* fin) { return mot.ends_with(fin); };
            // The first order decides. In the infinitive it needs a word of the role « a_nilo »
            // before it; in another form, no subject may stand before it.
            return std::ranges::any_of(std::array{"er", "ir", "tre", "ire"}, finit) ? a_nilo : !sujet;
        }
        // Any other concept, name or unknown word before the order means that the sentence is
        // about something else.
        if (t.concept_ != Lexique::NEUTRE) return false;
        a_nilo |= joue(mot, "a_nilo");
        sujet |= joue(mot, "sujet");
    }
    return false;
}

// Gathers, in the user's own words, the shades of meaning and the quantities of goods, separated
// by commas; empty when there are none.
std::string Question::nuances(const Date& jour) const {
    std::vector<std::string> mots;
    try {
        for (const Terme& t : Lexique::actuel().lire(periodes::lire(mots_, jour).reste))
            if (t.nuance && (numero_.empty() || !joue(t.mots[0], "de_la_piece"))) mots.push_back(joindre(t.mots, " "));
    } catch (const ErreurMetier&) {  // two periods, compared
    }
    // « Qui m'a pris 5 cadenas » is answered by all that they took; « les 5 savons » are so many kinds of them.
    static const std::set<std::string> LES = {"les", "des", "mes", "nos", "ces", "top"};
    // The bounds leave a word before the number and one after it, both of which are read.
    for (std::size_t i = 1; i + 1 < mots_.size(); ++i) {
        if (!est_nombre(mots_[i]) || LES.contains(mots_[i - 1])) continue;
        // Containers and « de » are stepped over to reach the goods. In « 20 sacs de @ » this
        // stops at the mark, and the words up to there are put before those of the mention: « 20
        // sacs de ciment ».
        std::size_t quoi = i + 1;  // « 20 sacs de ciment »
        while (quoi + 1 < mots_.size() && (mots_[quoi] == "de" || joue(francais::singulier(mots_[quoi]), "contenant"))) ++quoi;
        if (marque_un_nom(mots_[quoi]) && mentions_[mots_[quoi].size() - 1].candidats[0].est_marchandise())
            mots.push_back(joindre(Mots(mots_.begin() + std::ptrdiff_t(i), mots_.begin() + std::ptrdiff_t(quoi)), " ") + " " +
                           mentions_[mots_[quoi].size() - 1].mots);
    }
    return joindre(mots, ", ");
}

// Gives back the words that made the lexicon see this concept, in their order and without those of
// the periods; empty if it isn't there.
std::string Question::mots_de(const char* concept_, const Date& jour) const {
    std::vector<std::string> mots;
    for (const Terme& t : Lexique::actuel().lire(periodes::lire(mots_, jour).reste))
        if (t.concept_ == concept_) mots.push_back(joindre(t.mots, " "));
    return joindre(mots, " ");
}

}  // namespace assistant

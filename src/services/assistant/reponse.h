#pragma once
// What passes between the assistant, its tools and its panel: a question once understood, and the answer to it.

#include "services/assistant/periodes.h"
#include "services/rapports/indicateurs_ventes.h"
#include "services/rapports/rapports.h"

#include <chrono>

namespace assistant {

/// Whom or what a question names, as the base knows it.
struct Entite {
    enum Type { CLIENT, FOURNISSEUR, ARTICLE, FAMILLE, DEPOT, CATEGORIE, MODE, EMPLOYE, CAISSE } type = CLIENT;
    std::int64_t id = 0;
    std::string code, libelle;
    /// Of all articles whose names begin with `libelle`, when there are several; `code` is then that of the one named exactly so.
    std::vector<std::string> codes = {};

    bool est_tiers() const { return type == CLIENT || type == FOURNISSEUR; }
    bool est_marchandise() const { return type == ARTICLE || type == FAMILLE; }
    bool est_plusieurs() const { return !codes.empty(); }
    bool est_lieu() const { return type == DEPOT || type == MODE || type == CAISSE; }  // where goods lie, and money
    friend bool operator==(const Entite&, const Entite&) = default;
};

/// A question once understood whole: which tool answers it, and what it named. What is left out was not said.
struct Demande {
    std::string intention = {};  // a tool of `outils.h`, or "aide"
    std::string champ = {};      // what is asked of it, for the tools that know several things
    std::optional<indicateurs::Periode> periode = {};
    std::optional<int> n = {}, depuis_jours = {}, horizon_jours = {};
    indicateurs::Tri mesure = indicateurs::Tri::CA;
    bool cumul = false;     // the total alone
    bool en_stock = false;  // of articles: those in stock
    std::vector<std::string> colonnes = {};
    std::vector<Entite> noms = {};  // one a type
    std::string numero = {};        // of a document
    // What a follow-up goes on with: the subject of the catalogue that understood it, and by which concepts, names aside.
    std::string sujet = {};
    std::set<std::string> dits = {};
    std::vector<std::string> ignores = {};            // verbs that nothing explains, and that it was answered without
    std::vector<std::string> nuances = {};            // and what else it says that no figure tells: « beaucoup »
    std::vector<std::string> mots = {}, textes = {};  // of a list, `champ`: concepts in their order, and words of its columns
    /// « Hors loyer »: what is left out, as each of the kinds that this name may be of.
    std::vector<std::vector<Entite>> exclus = {};
    enum Unite { NON_DITE, ARGENT, PIECES } unite = NON_DITE;  // of `n`: « 100 000 francs », « 50 sacs »
    std::size_t passes = 0;                                    // « les 5 suivants »: the first ones were told before
    bool periode_supposee = false;                             // nobody said it: it is the last one that held something

    const Entite* nom(Entite::Type type) const {
        const auto trouve = std::ranges::find(noms, type, &Entite::type);
        return trouve == noms.end() ? nullptr : &*trouve;
    }
    friend bool operator==(const Demande&, const Demande&) = default;
};

/// What the user has before him when he asks.
struct Ecran {
    std::string rubrique = {};  // the help topic of the screen
    enum Fiche { AUCUNE, CLIENT, FOURNISSEUR, DOCUMENT } fiche = AUCUNE;
    std::string cle = {};  // the code of that party, or the number of that document
};

/// What a conversation remembers from one answer to the next question.
struct Contexte {
    Ecran ecran = {};                                 // set by the panel before each question
    bool chiffres = false;                            // he wants figures, not the manual: set by an action
    std::vector<Demande> choix = {};                  // what the numbers stand for
    std::optional<Demande> derniere = {};             // the last figures shown
    std::optional<Demande> avant_derniere = {};       // and those before
    std::vector<Entite> cites = {};                   // who stood in them, the first one first: « il », « le deuxième », « ils »
    std::optional<periodes::Jours> jours_cites = {};  // the first period in them: « ce jour-là »
    bool chacun = false;                              // each of `choix` was told: what follows is about them all
    /// Whom a question named that was asked back: who comes after it is spoken of as him. Empty for a name that nobody bears.
    std::optional<std::vector<Entite>> nommes = {};
    std::string sans_reponse = {};  // the last question about figures, where it had none: « et en mars » goes on with that one
    std::optional<periodes::Jours> jours_dits = {};  // of that question: what follows is about the same days
    std::string usage = {};                          // what the manual answered last: « et si c'était hier » goes on with it
    std::string qui = {};                            // who asks, and in which base
    std::chrono::steady_clock::time_point instant = {};

    /// Of when the last figures were.
    std::optional<periodes::Jours> jours_montres() const {
        if (!derniere || !derniere->periode) return derniere ? jours_cites : std::nullopt;
        return periodes::Jours{*Date::lire(derniere->periode->debut), *Date::lire(derniere->periode->fin)};
    }
};

/// A button under an answer.
struct Action {
    enum Type {
        OUVRIR_RUBRIQUE,    // of the manual: `cible` is its identifier
        DEMANDER,           // asks `cible`
        DEMANDER_CHIFFRES,  // the same, with `Contexte::chiffres`
        OUVRIR_ECRAN,       // of the navigation, by its identifier; "#" and that of a report may follow
    };
    std::string libelle;
    Type type;
    std::string cible;
    int sous_titre = 0;  // of that topic, from 1: the manual opens there
};

enum class Statut {
    OK,
    CLARIFICATION,  // it asks back
    REFUS,          // a right is missing, or a module is closed
    ERREUR,
    ABSENT,        // nothing bears that name
    INDISPONIBLE,  // understood, and it can't be answered here
};

struct Reponse {
    std::string texte;
    Statut statut = Statut::OK;
    std::optional<Tableau> tableau = {};
    std::optional<rapports::Graphique> graphique = {};      // of the table
    std::string source = {}, periode = {}, perimetre = {};  // where its figures come from, of when, and of what
    std::vector<std::string> choix = {};                    // he answers with their number, from 1
    std::vector<Action> actions = {};
    std::vector<Action> renvois = {};    // links: `libelle` is what they stand on in the text
    double score = 0;                    // how well the manual answers
    bool rien = false;                   // nothing happened in the period that it tells of
    std::optional<double> montant = {};  // its figure, where two periods may be compared
    std::string piece = {};              // the document that it tells of
    std::string dont = {};               // of several articles, what it says of the one that bears their name and no more

    // The assistant adds these to what its tools answer.
    Contexte contexte = {};  // for the next question
    std::string intention = {};
    std::optional<double> confiance = {};
    bool semantique = false;  // the encoder confirmed it
    std::optional<std::int64_t> historique_id = {};
};

}  // namespace assistant

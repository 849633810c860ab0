#pragma once
// What the assistant can answer, from `assistant/intentions.json`: each subject with questions that ask for it. A question is
// answered when it says all that one of these examples says, and nothing that its subject doesn't know: « ventes de savon » is no
// example of « ventes », because that one knows no article.

#include "services/assistant/encodeur.h"
#include "services/assistant/periodes.h"
#include "services/assistant/reponse.h"

#include <nlohmann/json.hpp>

namespace assistant {

/// What was read in a question: concepts in their order, "@CLIENT" for the name of a client; and what is no word.
struct Lu {
    std::vector<std::string> termes = {};
    std::optional<periodes::Jours> passe = {}, echeances = {};  // the same period, looking back or ahead
    periodes::Lue::Age age = periodes::Lue::NON;
    std::optional<int> n = {};
    std::vector<Entite> noms = {};
    std::string numero = {};              // of a document
    std::set<std::string> corriges = {};  // concepts that were misspelt, or follow « par »: an answer needs them all
    std::set<std::string> joints = {};    // « ventes et achats »: no answer leaves out one of them
    bool qui = false;                     // it asks for people: no amount answers it
    bool sans_verbe = true;               // no word stands besides that may change its sense: « donné », « entré »

    std::set<std::string> sujet() const { return {termes.begin(), termes.end()}; }
};

/// By what a ranking goes; nothing when it wasn't said.
std::optional<indicateurs::Tri> mesure_dite(const Lu& lu);

struct Intention {
    std::string id, outil, champ;
    std::vector<std::string> questions;  // that ask for it, by no name
    std::vector<std::set<std::string>> exemples;
    std::set<std::string> facultatifs;             // what a question may say besides
    std::set<std::string> exclus;                  // a way of asking that it doesn't answer
    std::set<std::string> apres;                   // said right after it, alone, these are about it: « à payer », after the VAT
    std::set<std::string> sujet;                   // what a follow-up takes over from it, where it isn't what was said
    std::vector<std::set<std::string>> autrement;  // or this
    nlohmann::json parametres;
    std::vector<std::pair<std::string, std::string>> colonnes;  // of its table, and the concept that asks for it
    bool complete = false;                                      // it looks ahead
    bool cumul = false;
    bool sans_jour = false;                      // « combien de clients aujourd'hui » are those who came
    bool sans_verbe = false;                     // « riz hier » alone asks for it
    enum Qui { NON, OUI, SEULEMENT } qui = NON;  // whether it tells who

    bool prend(const char* parametre) const { return parametres.contains(parametre); }
    /// It tells how things stood on a day that is over.
    bool alors() const { return prend("debut") && parametres["debut"].value("revolu", false); }
};

struct Candidat {
    const Intention* intention;
    Demande demande;
    std::size_t accord = 0;  // concepts that the question shares with an example
    double confiance = 0;    // 1 when it says just what the example says
};

class Catalogue {
public:
    explicit Catalogue(const nlohmann::json& fichier);
    /// The one of the program, read once.
    static const Catalogue& actuel();

    /// What answers all of it, the closest first; several when it can be read in several ways.
    std::vector<Candidat> repondent(const Lu& lu, const Date& jour) const;
    /// What is near it, to ask whether it was meant: by the concepts that it shares, or by its sense where the station has an
    /// encoder.
    std::vector<Candidat> proches(const Lu& lu, const Date& jour, const std::string& question) const;
    const Intention* intention(std::string_view id) const;
    /// Whether some subject tells what it says of such ones, or of each of them: margins of clients, but no wages.
    bool se_dit_de(const Lu& lu, Entite::Type type) const;
    /// « Et en mars », « les 10 premiers », « total », « et Soleil »: the same, but for what it says. Nothing when it says more.
    std::optional<Candidat> changer(const Demande& avant, const Lu& lu, const Date& jour) const;
    /// « Non payées », after the sales of May; « à Kombelo »: what it says more, of the same subject.
    std::vector<Candidat> ajouter(const Demande& avant, const Lu& lu, const Date& jour) const;

private:
    /// From -1 to 1, one for each subject.
    std::vector<double> par_le_sens(const std::shared_ptr<const Encodeur>& encodeur, const std::string& question) const;

    std::vector<Intention> intentions_;
    double seuil_ = 0, marge_semantique_ = 0;
};

}  // namespace assistant

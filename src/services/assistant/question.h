#pragma once
// The words of a question, each explained: by the lexicon, as the name of somebody or something, as a slip that can mean one
// thing only.

#include "services/assistant/catalogue.h"
#include "services/assistant/noms.h"

#include <functional>

class Lexique;

namespace assistant {

/// How names are marked among concepts, which concept introduces them ("client Kombelo"), and what people call them.
struct Type {
    const char *marque, *concept_, *libelle;
};
extern const std::array<Type, 9> TYPES;  // by `Entite::Type`
inline constexpr const char* DOCUMENT = "@DOCUMENT";
/// The mark of a mention: as many "@" as its rank, from 1.
inline bool marque_un_nom(std::string_view mot) {
    return mot.starts_with('@') && mot != DOCUMENT;
}
/// « L'huile moteur, pas la végétale »: what is named last, and denied, was left out by the other name already.
void oublier_le_nom_nie(francais::Mots& mots, std::vector<Noms::Mention>& mentions);

/// A text in lower case, without accents nor signs; what people write in short is written out, and « ça » is no turnover.
std::string sans_raccourcis(std::string_view texte);
/// Its words, its turns of phrase said in another way.
francais::Mots en_clair(std::string_view texte);

/// Who types fast swaps two letters, « trimetsre », or forgets that one is double, « brouete »: what the word may have been.
std::vector<std::string> d_une_faute(const std::string& mot);

/// The word of a lexicon that sounds like that one, if all that do say the same. Empty without one.
std::string du_meme_son(const std::string& mot, const Lexique& lexique);
/// « Bierre » is some beer, whoever types it; that « Kombello » is Kombelo has to be confirmed.
bool se_corrige_en(const Noms::Mention& lui, const std::string& mot, const std::string& autre);

/// People use it, in the manual or elsewhere: it is no slip for another one.
bool est_un_vrai_mot(const std::string& mot);

class Question {
public:
    Question(DatabaseWorker& db, std::string_view texte);

    /// Looks up each word that the lexicon doesn't know. With `aussi_connus`, also those that may be goods: a shop sells
    /// telephones, scales and cases too.
    void nommer(bool aussi_connus = false);
    /// « Le deuxième » is one of those who were just told of.
    void designer(const std::vector<Entite>& cites);
    const std::vector<Noms::Mention>& mentions() const { return mentions_; }
    /// What nothing explains.
    const francais::Mots& inconnus() const { return inconnus_; }

    /// It holds a word that changes what is asked, and that lists pass over: « non vendus », « ventes du patron », « hier matin
    /// ».
    bool passe_outre(const Date& jour) const;

    /// What it says once these are whom it names, one for each mention. Throws an ErreurMetier, ready to show, for a period that
    /// makes no sense. `sans_aide`: it asks for figures, whatever words of the manual it holds.
    Lu lire(const std::vector<Entite>& choisis, const periodes::Repere& jour, bool sans_aide = false) const;

    /// « Qui est à la caisse », « j'ai vendu le ciment à qui », and not « l'article qui se vend ».
    bool demande_qui() const;

    const francais::Mots& mots() const { return mots_; }
    bool dit(const char* concept_) const;
    /// One of its words plays this part: « mon » is a "possessif".
    bool a_un(const char* role) const;
    /// « Ceux de décembre », « et celles en retard »: some of those before.
    bool reprend() const;
    /// « Je lui ai vendu », « il a acheté »: somebody, and no rice.
    bool dit_de_quelqu_un() const;
    /// « Sotral m'a acheté combien »: as a client, though he is a supplier too.
    bool peut_etre(Entite::Type type) const;
    bool dit_un_document() const { return !numero_.empty(); }
    const std::string& document() const { return numero_; }
    /// A number of one of their series that no document bears.
    const std::string& document_absent() const { return absent_; }
    /// « À Kodjo »: whom, and nothing else.
    bool nomme_seulement() const;
    /// « Les pertes de mars », understood or not; « et en mars » and « la deuxième » go on with what was said.
    bool a_son_sujet(const Date& jour) const;
    /// « Non payées », « de quelle ville » and « leur stock » say something of what came before.
    bool precise() const;
    /// It begins with it, but for words that say nothing.
    bool commence_par(const char* concept_) const;
    /// « Supprime ce client », but neither « supprimer un client » nor « j'ai supprimé un client »: those ask the manual.
    bool ordonne() const;
    /// What it says that an answer leaves out: « beaucoup », « moi-même ».
    std::string nuances(const Date& jour) const;
    /// The words that say this, its period aside.
    std::string mots_de(const char* concept_, const Date& jour) const;

private:
    void lire_documents(std::string_view texte);
    std::string du_numero(const std::string& numero) const;
    std::string par_la_fin(const std::string& genre, std::string_view numero, bool achat) const;
    bool fait_par(const char* role, const std::function<bool(const std::string&)>& quelqu_un) const;
    bool suit_le_meme_nom(const Noms::Mention& voisin) const;
    bool est_un_morceau(std::size_t i) const;
    bool est_un_prenom(std::size_t i) const;
    bool un_nom_est_attendu(std::size_t i) const;
    std::size_t remplacer_par(Noms::Mention mention);
    void nommer_le_mode();
    void nommer_la_caisse();
    bool couper_le_nombre(std::size_t i);
    bool couper_l_elision(std::size_t i);
    bool corriger_une_faute(std::size_t i);
    bool corriger(std::size_t i);

    DatabaseWorker* db_;
    francais::Mots mots_;             // "@" stands for the first name, "@@" for the second
    std::string numero_, absent_;     // of a document
    std::set<std::string> corriges_;  // concepts that a mended word says
    std::vector<Noms::Mention> mentions_;
    francais::Mots inconnus_;
};

}  // namespace assistant

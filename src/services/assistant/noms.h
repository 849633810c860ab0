#pragma once
// The names that a question may hold: clients, suppliers, articles, families, depots, ways to pay and employees that the user may
// list, as the base has them now.

#include "services/aide/francais.h"
#include "services/assistant/reponse.h"

namespace assistant {

class Noms {
public:
    explicit Noms(DatabaseWorker& db) : db_(db) {}

    /// Words of a question, and whom they may mean: the best of each kind, and more than one where several are as good. Articles
    /// whose names all begin so are one `Entite`, which knows the code of each.
    struct Mention {
        std::size_t debut = 0, fin = 0;  // words, the last one excluded
        enum Accord { CODE, ENTIER, PARTIE, PROCHE } accord = CODE;
        std::vector<Entite> candidats = {};
        std::set<Entite::Type> en_partie = {};  // kinds of which it is a part of the name, when it is the whole name of another
        std::string mots = {};                  // as they were typed
        std::string corrige = {};               // the word that was meant, where it was heard or nearly typed
    };
    /// The longest name around this word: it takes in neighbours that belong to it, "boutique" of "Boutique Soleil". Nothing when
    /// no name holds the word as it is written.
    std::optional<Mention> autour(const francais::Mots& mots, std::size_t i) const;
    /// The till that the word here names with those behind it: « caisse boutique ».
    std::optional<Mention> caisse(const francais::Mots& mots, std::size_t i) const;
    /// Names that look like it, to be confirmed.
    std::optional<Mention> proche(const francais::Mots& mots, std::size_t i, std::size_t mots_min = 1) const;
    /// The goods around this word once it is written as it should be, which `corrige` tells: « refrigirateur 200 litres ».
    std::optional<Mention> corriger(francais::Mots mots, std::size_t i) const;

private:
    struct Nom {
        Entite fiche;
        std::string mots;  // " boutique soleil "
        bool code;         // counts whole, or not at all
    };
    void preciser_par_la_ville(const francais::Mots& mots, Mention& mention) const;
    /// Codes and names that hold one of these pieces.
    std::vector<Nom> qui_ont(const std::vector<std::string>& morceaux) const;

    DatabaseWorker& db_;
};

/// « Estuaire Solutions », where there is an « Estuaire Négoce » and « Komo Solutions »: two pieces of a name that nobody bears.
bool font_un_nom_inconnu(const Noms::Mention& debut, const Noms::Mention& fin);
/// « Le fournisseur Komo Distribution » and « Komo Distribution fournisseur » are no client of that name.
void garder_son_genre(Noms::Mention& mention, const francais::Mots& mots);
/// « Chaise de bureau » is no desk, though « sac de riz » is rice.
bool commence_par(const std::string& nom, const std::string& mots);
/// « Fer » names bars and irons: two of these articles begin with one word.
bool de_deux_genres(const std::vector<Entite>& noms);
/// « Solde airtel money » names one, by the first word of its label; « mobile money » none.
std::optional<Entite> mode_de_paiement(DatabaseWorker& db, const francais::Mots& mots);
/// The codes of all ways to pay of a kind: "MOBILE_MONEY", "ESPECES".
std::vector<std::string> modes_de_paiement(DatabaseWorker& db, std::string_view type);
/// The record of a screen; nothing when it is gone, or not for this user.
std::optional<Entite> entite(DatabaseWorker& db, Entite::Type type, std::string_view code);

}  // namespace assistant

#pragma once
// What Nilo counts himself: lists of the base, each with the words that people say of it. A word names the list, chooses among
// its rows, says what is counted, by what it is told, or which column is read; a question is answered by the list that knows all
// that it says. So « les factures annulées de plus de 100 000 par mois » needs no line of its own. To teach him a column, write
// it here, and what people call it in `assistant/mots_des_listes.json`.
//
// `lecture.h` finds the list of a question, the tool "liste" answers it.

#include "base/tableau.h"
#include "config/modules.h"
#include "config/permissions.h"
#include "services/assistant/reponse.h"

#include <functional>

namespace assistant::listes {

using Mots = std::vector<std::string_view>;  // concepts of `assistant/mots_des_listes.json`

struct Colonne {
    Mots mots;
    std::string sql;
    const char* titre;  // French
    Donnee donnee = Donnee::TEXTE;
    std::string dont = {};                 // the rows that it is about: of a day, where it is a period; else where it is counted
    std::optional<Entite::Type> qui = {};  // whom it names: two of one name stay two
    bool a_venir = false;                  // a day that is still to come: « à échéance en mars » is the next one
    const char* vide = "";                 // French: said of a row that has nothing there, instead of « non renseigné »
    const char* ttc = "";                  // French: its title once it is told with taxes, of a price that is kept without

    /// So much of something else: a price, a rate. Of that, neither sum nor mean makes sense.
    bool est_un_taux() const { return sql.find(" / NULLIF") != std::string::npos; }
};
/// Some of the rows. One that chooses by their state reads those that don't count too: drafts, cancelled ones.
struct Filtre {
    Mots mots;
    std::string sql;
    const char* titre;  // French, as it stands behind the title: "en retard"
    enum { PARMI, ETAT } genre = PARMI;
    const char* aucun = "";  // French: said instead of noughts, where no row has what it compares
    std::string connu = {};  // which rows have that; without it, those that it chooses
};

struct Liste {
    const char* id;
    const char* titre;              // French
    const char* outil = "";         // "fiche_article:prix": that tool tells it, by this field
    std::vector<Ressource> droits;  // to list all of these
    std::optional<Module> module = {};
    /// What follows FROM, with the conditions that always hold; `couts`: with what goods cost.
    std::function<documents_comptes::Table(DatabaseWorker& db, const indicateurs::Periode& periode, bool couts)> lire;
    std::string compte = {};         // the rows that count
    std::string jour = {};           // the day of a row; without it, the list is that of today
    bool en_periode = false;         // it is asked of a period, though its rows have no day: who bought nothing then
    std::string du_le = {};          // the day since when it is late
    std::string ligne = {};          // what names a row; without it, they aren't told one by one
    std::string une = {};            // which rows are told so: a return lowers the sales, and is none
    std::string cle = {};            // the number that a question may name it by
    bool de_comptes = false;         // that is an account, said by its beginning
    std::string borne = {};          // the field that « moins de 1 000 » is said of, where no other is named
    std::string rang = {};           // by what its first and last rows are found, where it has no day
    const char* aussi = "";          // the axis that is told beside it
    std::string homonymes = {};      // tells two of one name apart where the axis has no code for them
    const char* vide = "";           // French: said where there is nothing at all, instead of noughts
    bool nombre = true;              // people count its rows
    std::string unite = "COUNT(*)";  // what a mean is of
    const char* en_moyenne = a_traduire("en moyenne");  // French: the same, as it stands behind the title
    std::string depot = {};                             // for who doesn't see all depots
    std::string absents = {};                           // those of which nothing lies in the depots that come after it
    std::string ou_bien = {};                           // another column that may hold the depot that a question names
    bool mensuelle = false;                             // « le brut de Rose » is that of her last row, and not of all
    /// What changes in a row afterwards, in SQL, and how it stood on the evening of `{jour}`: « impayées au 31 décembre ».
    std::vector<std::pair<std::string, std::string>> alors = {};

    Mots nomme;       // each of these words names the list
    Mots admis = {};  // and these add nothing to it
    Mots exige = {};  // one of these must be said, or somebody named who is in `exige_noms`
    std::set<Entite::Type> exige_noms = {}, nomme_par = {};  // « le loyer » alone is an expense
    bool d_articles = false;                                 // it is asked only where goods are
    bool nomme_par_texte = false;                            // words of its columns name it: « prime de rendement »
    /// A word that names it only beside others: a client who buys makes a sale.
    struct {
        Mots mots = {}, avec = {};
        std::set<Entite::Type> avec_noms = {};
    } nomme_si = {};
    std::map<Entite::Type, std::string> noms = {};  // the column that holds the code of whom a question names
    bool du_montant = false;                        // a sale of so much is one of its rows
    std::optional<Entite::Type> vers = {};          // whom it takes only where « vers » him is said
    std::string depuis = {};                        // and the column of whom it takes « depuis » him
    std::vector<std::string> textes = {};           // columns that hold other words that it may say: a town, a reason

    std::size_t dites = 2;              // so many of the first measures are told unasked
    std::vector<Colonne> mesures = {};  // what is added up
    std::vector<Colonne> axes = {};     // by what it is told, and what is counted once: « combien de clients »
    std::vector<Colonne> champs = {};   // of each row
    std::vector<Filtre> filtres = {};
};

const std::vector<Liste>& toutes();
const Liste* trouver(std::string_view id);

/// Stands between two words that choose rows of one list, each by itself: « bloqués ou périmés », where `ou` is said, and those
/// that no row is together, « périmés et encore bons ».
inline constexpr const char* OU_BIEN = "OU_BIEN";
bool se_disent_a_part(std::string_view un, std::string_view autre, bool ou);

/// In SQL, the rows that say these words, in any order, in one of its `textes`; the values are added.
std::string dit(DatabaseWorker& db, const Liste& liste, std::string_view texte, Params& valeurs);

/// The column that holds the code of this one of the names: two depots may be where goods come from and where they go.
const std::string& colonne(const Liste& liste, const Demande& demande, const Entite& nom);

/// The same list, as its rows stood on that evening: its columns say `SOIR` for it, which is to be a parameter.
inline constexpr const char* SOIR = "{soir}";
Liste telle_qu_alors(Liste liste, const std::string& jour);

/// « Entre le dépôt Nord et le Sud », and no direction said: either way.
bool entre_les_deux(const Liste& liste, const Demande& demande);

/// What a question asks of a list.
struct Plan {
    std::vector<const Filtre*> filtres = {};
    std::vector<const Colonne*> mesures = {}, champs = {};
    std::vector<const Colonne*> sans = {};               // of which a row has nothing: « sans téléphone »
    const Colonne *axe = nullptr, *distincts = nullptr;  // by what it is told; of what it counts each once
    enum Ordre { AUCUN, PLUS, MOINS, DERNIER, PREMIER } ordre = AUCUN;
    enum Borne { SANS, EGAL, PLUS_DE, MOINS_DE } borne = SANS;
    const Colonne* bornee = nullptr;  // what is so much
    bool somme_bornee = false;        // « les clients qui ont acheté pour plus d'un million »: what each adds up to
    bool moyenne = false;
    bool par_piece = false;         // that of an invoice, whatever it is told by: « le panier moyen par client »
    bool part = false;              // how much of all that is
    bool lignes = false;            // rows are asked for, one by one
    bool une = false;               // the largest one
    bool nombre = false;            // « combien de factures »
    const Colonne* jour = nullptr;  // the period is that of this column: « à échéance en mars »
    int accord = 0;                 // words that name the list
};
/// Nothing when the list doesn't know all that is said of it.
std::optional<Plan> planifier(const Liste& liste, const Demande& demande);

}  // namespace assistant::listes

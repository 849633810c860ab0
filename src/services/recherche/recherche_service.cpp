/*
 * Turns a typed text into one list of hits over documents and the record kinds of FICHES. Each
 * kind is a Fiche that says which columns are searched, how rows are sorted and which columns make
 * up the Resultat. rechercher cuts the text into words, drops the kinds that are not wanted or not
 * open to the user, reads the rest through chercher and turns rows into results. Documents take a
 * path of their own, because they are split by type into categories with the prefix DOCUMENT.
 * premiers starts from rechercher and adds the documents of the parties it found.
 */
#include "services/recherche/recherche_service.h"

#include "base/textes.h"
#include "db/lecteurs.h"
#include "db/marques.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/types_documents.h"
#include "services/documents/types_visibles.h"
#include "services/droits/fiches.h"
#include "services/droits/navigation.h"
#include "services/societe/modules_optionnels.h"
#include "utils/langues.h"

#include <algorithm>

namespace recherche_service {

namespace {

// Put before a type code to make a category, "DOC:" + "FACTURE_VENTE", and cut off again by its
// length in parmi. In GROUPES it stands alone for all types of documents.
const std::string DOCUMENT = "DOC:";
constexpr std::string_view NUMERO = "numero";  // what names documents, and the records that are numbered like them

/// Columns that make a text together; of those in one pair of braces, the first that holds something.
using Colonnes = std::vector<std::vector<const char*>>;

// How one kind of record is searched and shown. The entries below are filled by position, so a
// field added or moved here shifts them all.
struct Fiche {
    const char *code, *ecran;  // the screen that lists such records: whoever may open it finds them
    const char *libelle, *type;
    const ModelDef* table;
    // Takes the place of the searched columns of the model, for this search alone.
    std::vector<std::string> cherche;
    const char* tri;
    // Column shown as the reference. Its name also sorts the kinds: those with "numero" take part
    // in the search by number, the others are what premiers looks for.
    const char* reference;
    Colonnes libelles, details;
    // An empty name means that the kind has no such column.
    const char *date = "", *montant = "";
};

// TIERS, NOM and CONTACT are copied into FICHES when the program starts, in the order of
// definition, so they must stay above it.
const std::vector<std::string> TIERS = {"code",   "raison_sociale", "nom_court",          "telephone1",
                                        "mobile", "email",          "numero_contribuable"};
// CONTACT gives one telephone at most: with telephone1 empty and mobile filled, the mobile is
// shown, then the town.
const Colonnes NOM = {{"raison_sociale", "nom_court"}}, CONTACT = {{"telephone1", "mobile"}, {"ville"}};

// clang-format off
const std::vector<Fiche> FICHES = {
    {"CLIENT", "clients", a_traduire("Clients"), a_traduire("Client"), &CLIENTS, TIERS, "raison_sociale", "code", NOM, CONTACT},
    {"FOURNISSEUR", "fournisseurs", a_traduire("Fournisseurs"), a_traduire("Fournisseur"), &FOURNISSEURS, TIERS, "raison_sociale", "code", NOM, CONTACT},
    {"ARTICLE", "stock", a_traduire("Articles"), a_traduire("Article"), &ARTICLES,
        {"code", "code_barre", "designation", "reference_fournisseur"}, "designation",
        "code", {{"designation"}}, {{"code_barre"}, {"famille_code"}}, "", "prix_vente_ht"},
    {"EMPLOYE", "employes", a_traduire("Employés"), a_traduire("Employé"), &EMPLOYES,
        {"code", "nom", "prenom", "telephone1", "mobile", "email"}, "nom",
        "code", {{"nom"}, {"prenom"}}, CONTACT},
    {"REGLEMENT", "encaissements", a_traduire("Règlements"), a_traduire("Règlement"), &REGLEMENTS,
        {"numero", "tiers_nom", "reference_paiement"}, "date_reglement DESC, numero DESC",
        "numero", {{"tiers_nom"}}, {{"statut"}, {"reference_paiement"}}, "date_reglement", "montant"},
    {"DEPENSE", "depenses", a_traduire("Dépenses"), a_traduire("Dépense"), &DEPENSES,
        {"numero", "libelle", "beneficiaire", "reference_paiement"}, "date_depense DESC",
        "numero", {{"libelle"}}, {{"statut"}, {"beneficiaire"}}, "date_depense", "montant_ttc"},
    {"PROJET", "projets", a_traduire("Projets"), a_traduire("Projet"), &PROJETS, {"code", "libelle"}, "libelle",
        "code", {{"libelle"}}, {{"statut"}}, "date_debut"},
    {"BULLETIN", "paie", a_traduire("Bulletins de paie"), a_traduire("Bulletin de paie"), &BULLETINS_PAIE,
        {"numero", "employe_code", "employe_code.nom", "employe_code.prenom"}, "periode_fin DESC",
        "numero", {{"employe_libelle", "employe_code"}}, {{"statut"}}, "periode_fin", "salaire_net"},
    {"TICKET", "tickets_pos", a_traduire("Tickets de caisse"), a_traduire("Ticket de caisse"), &TICKETS_POS,
        {"numero", "client_nom", "facture_numero"}, "date_ticket DESC",
        "numero", {{"client_nom"}}, {{"statut"}}, "date_ticket", "total_ttc"},
    {"ABONNEMENT", "abonnements", a_traduire("Abonnements"), a_traduire("Abonnement"), &ABONNEMENTS,
        {"numero", "libelle", "tiers_nom", "reference_externe"}, "numero DESC",
        "numero", {{"libelle"}}, {{"statut"}, {"tiers_nom"}}, "date_debut"},
};
// Kept out of FICHES, so that fiche() never finds it and ecran() answers empty for documents.
// Screen and labels are blank, since document() takes the label from the type. The code tells it
// from the others by its address.
const Fiche DOCUMENTS = {"DOC:", "", "", "", &ENTETES_DOCUMENTS,
    {"numero", "tiers_nom", "reference_externe", "objet"}, "date_document DESC",
    "numero", {{"tiers_nom"}}, {{"statut"}, {"objet"}}, "date_document", "total_ttc"};

// Groups in the order they are shown. Each code but DOCUMENT must exist in FICHES: groupes uses
// what fiche() finds without testing it.
const struct { const char *code, *libelle; std::vector<std::string_view> fiches; } GROUPES[] = {
    {"CLIENTS", a_traduire("Clients"), {"CLIENT"}},
    {"FOURNISSEURS", a_traduire("Fournisseurs"), {"FOURNISSEUR"}},
    {"EMPLOYES", a_traduire("Employés"), {"EMPLOYE"}},
    {"DOCUMENTS", a_traduire("Documents"), {DOCUMENT}},
    {"DEPENSES", a_traduire("Dépenses"), {"DEPENSE"}},
    {"REGLEMENTS", a_traduire("Règlements"), {"REGLEMENT"}},
    {"PROJETS", a_traduire("Projets"), {"PROJET"}},
    {"AUTRES", a_traduire("Autres"), {"ARTICLE", "BULLETIN", "TICKET", "ABONNEMENT"}},
};
// clang-format on

const Fiche* fiche(std::string_view code) {
    // The pointer leads into the constant FICHES and stays valid. An unknown code, or one that
    // begins with "DOC:", gives null.
    const auto trouvee = std::find_if(FICHES.begin(), FICHES.end(), [&](const Fiche& f) { return f.code == code; });
    return trouvee == FICHES.end() ? nullptr : &*trouvee;
}

// Two separate conditions: the user may go to the screen, and no reason is given for its panel to
// be closed.
bool est_ouverte(DatabaseWorker& db, const Fiche& fiche) {
    return peut_naviguer(fiche.ecran) && modules_optionnels::motif_panel_ferme(db, fiche.ecran).empty();
}

/// Payments have their own kind.
std::vector<Categorie> types_ouverts(DatabaseWorker& db) {
    std::vector<Categorie> types;
    // Without the right to list the table of documents no type is offered, whatever types_visibles
    // would say.
    if (!fiches::peut_lister(ENTETES_DOCUMENTS.table)) return types;
    for (const auto& type : types_visibles::offerts(db))
        if (type.panel_id != "paiements" && type.panel_id != "encaissements")
            types.push_back({DOCUMENT + type.code, type.libelle});
    return types;
}

// One piece for each group of columns that has something filled. A group without any adds no
// piece, so no separator is left hanging: with a status and no second detail, the status stands
// alone.
std::string texte(const Row& row, const Colonnes& colonnes, std::string_view separateur) {
    std::vector<std::string> morceaux;
    for (const auto& possibles : colonnes)
        for (const char* colonne : possibles)
            if (!row.est_vide(colonne)) {
                // A row may also carry the readable name of a code under the column that nom_de
                // gives. It is preferred when present and filled, otherwise the code itself is
                // shown.
                const std::string nom = modeles::nom_de(colonne);
                morceaux.push_back(std::string_view(colonne) == "statut"
                                       ? tr(reglements_model::libelle_statut(row.texte(colonne)))
                                       : row.texte(row.contient(nom) && !row.est_vide(nom) ? nom : colonne));
                // Leaves only the inner loop: the other columns of this group were mere
                // substitutes.
                break;
            }
    return joindre(morceaux, separateur);
}

std::vector<Row> chercher(DatabaseWorker& db, const Fiche& fiche, modeles::Recherche recherche, std::int64_t limite) {
    // A copy, since the model is shared by the whole program and several of these reads may run at
    // the same time.
    ModelDef def = *fiche.table;
    def.cherche = fiche.cherche;
    def.tri = fiche.tri;
    auto lignes = modeles::search(db, def, recherche, {limite, {}});
    // Of the kinds in FICHES only articles show famille_code, which is given its name here for
    // texte to pick up.
    if (fiche.table == &ARTICLES) modeles::nommer(db, def, {"famille_code"}, lignes);
    return lignes;
}

// The amount stays without value when the kind has none, which a reader can tell from an amount of
// zero.
Resultat resultat(const Fiche& fiche, const Row& row) {
    return {.categorie = fiche.code,
            .type = tr(fiche.type),
            .cle = row["id"],
            .reference = row.texte(fiche.reference),
            .libelle = texte(row, fiche.libelles, " "),
            .detail = texte(row, fiche.details, " · "),
            .date = *fiche.date ? row.texte(fiche.date) : "",
            .montant = *fiche.montant ? std::optional(row.reel(fiche.montant)) : std::nullopt};
}

/// Documents of these types.
modeles::Recherche parmi(const std::vector<Categorie>& types, const modeles::Recherche& cherches) {
    // The list must not be empty, which both callers test first. The marks and the values come
    // from the same list, so their numbers agree.
    Params codes;
    for (const auto& type : types) codes.emplace_back(type.code.substr(DOCUMENT.size()));
    // "+": the latest are read in the order of their date, not type by type.
    return limiter_aux_permis(ENTETES_DOCUMENTS.table, cherches)
        .et("+deleted = 0")
        .et("+type_document IN (" + marques(codes.size()) + ")", codes);
}

// `types` must be the list given to parmi for this read: the type of the row is then surely in it,
// and the find below is used without a test.
Resultat document(const std::vector<Categorie>& types, const Row& row) {
    Resultat r = resultat(DOCUMENTS, row);
    r.cle = row["numero"];
    r.type_document = row.texte("type_document");
    r.categorie = DOCUMENT + r.type_document;
    r.type = std::find_if(types.begin(), types.end(), [&](const auto& t) { return t.code == r.categorie; })->libelle;
    return r;
}

}  // namespace

// Asks the same questions as rechercher, so what is offered here is what can be searched there.
std::vector<Groupe> groupes(DatabaseWorker& db) {
    const modules_optionnels::LectureGroupee lecture(db);
    std::vector<Groupe> ouverts;
    for (const auto& [code, libelle, codes] : GROUPES) {
        Groupe groupe{code, tr(libelle), {}};
        for (const auto categorie : codes) {
            // The one entry for documents opens into a category for each type; any other code
            // gives one category or none.
            if (categorie == DOCUMENT)
                groupe.categories = types_ouverts(db);
            else if (const Fiche* f = fiche(categorie); est_ouverte(db, *f))
                groupe.categories.push_back({f->code, tr(f->libelle)});
        }
        // A group with nothing open in it is not shown at all.
        if (!groupe.categories.empty()) ouverts.push_back(std::move(groupe));
    }
    return ouverts;
}

std::vector<std::string> mots(std::string_view texte) {
    // The length is that of the trimmed text, not of each word: " a " counts one and gives
    // nothing, "a b" counts three and goes on to be cut.
    return nb_caracteres(rogner(texte)) < LONGUEUR_MINI ? std::vector<std::string>() : mots_cherches(texte);
}

std::vector<Resultat> rechercher(DatabaseWorker& db, std::string_view texte, const std::set<std::string>& categories,
                                 std::int64_t limite) {
    std::vector<Resultat> resultats;
    const auto cherches = mots(texte);
    // Too short a text ends here, before any read.
    if (cherches.empty()) return resultats;
    // An empty set means everything, so a caller whose own selection came out empty must not pass
    // it on.
    const auto voulue = [&](const std::string& code) { return categories.empty() || categories.contains(code); };
    const modules_optionnels::LectureGroupee lecture(db);

    auto types = types_ouverts(db);
    std::erase_if(types, [&](const Categorie& type) { return !voulue(type.code); });
    // Runs one condition over all that is wanted and open, and appends what it finds to
    // `resultats`. With `numerotees`, only documents and the kinds whose reference is "numero" are
    // read.
    const auto partout = [&](const modeles::Recherche& quoi, bool numerotees) {
        std::vector<std::pair<const Fiche*, modeles::Recherche>> lectures;
        if (!types.empty()) lectures.emplace_back(&DOCUMENTS, parmi(types, quoi));
        for (const Fiche& f : FICHES) {
            // est_ouverte comes last because it needs the database; the two tests before it only
            // compare texts.
            if ((numerotees && f.reference != NUMERO) || !voulue(f.code) || !est_ouverte(db, f)) continue;
            lectures.emplace_back(&f, limiter_aux_permis(f.table->table, quoi));
            if (f.table == &ARTICLES) lectures.back().second.et(articles_model::hors_abonnement());
        }
        // Each read has its own place, made beforehand, so reads running together never write to
        // the same one. The order of results follows `lectures`, not which read ends first.
        std::vector<std::vector<Row>> lues(lectures.size());
        std::vector<std::function<void(DatabaseWorker&)>> parts;
        // `i` is captured by value, the rest by reference: all parts must be done before the loop
        // below goes through `lues`.
        for (std::size_t i = 0; i < lectures.size(); ++i)
            parts.emplace_back(
                [&, i](DatabaseWorker& autre) { lues[i] = chercher(autre, *lectures[i].first, lectures[i].second, limite); });
        // A number is found at once. For words a server reads whole tables, which then wait for none other; but Firebird is no
        // quicker with several at a time.
        if (numerotees || db.est_firebird())
            for (const auto& lire : parts) lire(db);
        else
            lecteurs::repartir(db, parts);
        // Documents come first, as they were put first in `lectures`.
        for (std::size_t i = 0; i < lectures.size(); ++i)
            for (const Row& row : lues[i])
                resultats.push_back(lectures[i].first == &DOCUMENTS ? document(types, row) : resultat(*lectures[i].first, row));
    };
    // A whole number says what is meant. A server would read every document to find who else has it somewhere.
    if (cherches.size() == 1)
        partout({.condition = "numero IN (?, ?)", .valeurs = {cherches.front(), majuscules(cherches.front())}}, true);
    // Words are tried only when the number gave nothing. "garage 2026" has two words and comes
    // straight here; a single word that is the number of a document stops before.
    if (resultats.empty()) partout({.mots = cherches}, false);
    return resultats;
}

// Unlike rechercher, an empty `categories` finds nothing here.
std::vector<Resultat> premiers(DatabaseWorker& db, std::string_view texte, const std::set<std::string>& categories) {
    std::set<std::string> rares;
    for (const Fiche& f : FICHES)
        if (f.reference != NUMERO && categories.contains(f.code)) rares.insert(f.code);
    // Needed, since rechercher would take the empty set for all kinds.
    if (rares.empty()) return {};
    // `rares` holds no type of document and no numbered kind, so the pass by number reads nothing
    // and the words decide.
    auto trouves = rechercher(db, texte, rares);

    auto types = types_ouverts(db);
    std::erase_if(types, [&](const Categorie& type) { return !categories.contains(type.code); });
    std::vector<Resultat> pieces;
    for (const char* tiers : {"CLIENT", "FOURNISSEUR"}) {
        // The family comes first, for the first mark of the condition, then the ids. With two
        // clients found there are three values and two marks in the IN; a size of 1 means that no
        // such party was found.
        Params valeurs = {tiers};
        for (const Resultat& r : trouves)
            if (r.categorie == tiers) valeurs.push_back(r.cle);
        if (types.empty() || valeurs.size() == 1) continue;
        const std::string cles = marques(valeurs.size() - 1);
        // The family goes with the ids, because a client and a supplier may have the same id.
        const modeles::Recherche siennes{.condition = "tiers_type = ? AND tiers_id IN (" + cles + ")", .valeurs = valeurs};
        // The limit holds for each family, so clients and suppliers together may bring twice as
        // many.
        for (const Row& row : chercher(db, DOCUMENTS, parmi(types, siennes), LIMITE_DEFAUT))
            pieces.push_back(document(types, row));
    }
    // Documents before records, as rechercher gives them.
    trouves.insert(trouves.begin(), pieces.begin(), pieces.end());
    return trouves;
}

std::string_view ecran(std::string_view categorie) {
    const Fiche* trouvee = fiche(categorie);
    return trouvee ? trouvee->ecran : "";
}

}  // namespace recherche_service

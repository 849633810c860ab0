/*
 * Moves sets of pay items between JSON files and the base. lire and lire_texte turn a file into a
 * Jeu, comparer shows how it differs from the base, and appliquer writes the codes that were
 * chosen; exporter and ecrire go the other way. A set passes through verifier when it is read,
 * written, applied or exported, so one that contradicts its own examples goes no further. After
 * appliquer, employes_sans finds the employees whose own lists lack the new items, and
 * completer_listes adds them.
 */
#include "services/paie/paie_pays_service.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/insertion.h"
#include "db/marques.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "services/droits/acte.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <charconv>
#include <cmath>
#include <map>
#include <nlohmann/json.hpp>
#include <set>

using json = nlohmann::ordered_json;

static const Journal LOG("services.paie.paie_pays_service");

namespace paie_pays_service {

namespace {

// ecrire puts this number in the file and lire_texte refuses any other.
constexpr int FORMAT = 1;
constexpr Ressource RESSOURCE = "rubriques_paie";

/// What a set says of a pay item, with the value of a key that it lacks.
struct Champ {
    // The kind of `defaut` decides how the field is read, compared and written: text, whole number
    // or real.
    const char* nom;
    Value defaut;
    bool est_nombre() const { return defaut.est_nombre(); }
};
// Reading, writing, comparing, applying and exporting all loop over this table, and its order is
// that of the keys in a written file. 0.0 and 0 are not the same here: the first makes `valeur` a
// real that keeps its decimals, the second makes a field whole. `code` is absent because it is the
// key and is handled apart.
const Champ CHAMPS[] = {{"libelle", ""},           {"type_rubrique", ""}, {"mode_calcul", "FIXE"},
                        {"valeur", 0.0},           {"formule", ""},       {"est_imposable", 1},
                        {"est_cotisable_cnss", 0}, {"part_patronale", 0}, {"ordre_affichage", 0}};

/// Six figures at most: 5.5, 150000, 1.5e+06.
std::string general(double x) {
    // Six figures with sign, point and exponent take 13 characters at most, so the buffer cannot
    // run short.
    char texte[32];
    const auto fin = std::to_chars(texte, std::end(texte), x, std::chars_format::general, 6).ptr;
    return {texte, fin};
}

// Reading ------------------------------------------------------------------------------------------------------------------

bool est_vide(const json& v) {
    // 0.0 equals json(0) and is empty too, but false does not equal 0 and needs its own test. The
    // text "0", an empty list and an empty object are not empty.
    return v.is_null() || v == json(false) || v == json(0) || v == json("");
}

// A value that is not text is given as JSON writes it: 5 becomes "5". What est_vide accepts, such
// as 0 or false, becomes "".
std::string texte(const json& v) {
    return est_vide(v) ? "" : v.is_string() ? v.get<std::string>() : v.dump();
}
std::string texte(const json& objet, const char* cle) {
    const auto it = objet.find(cle);
    return it == objet.end() ? "" : texte(*it);
}
std::string net(const json& objet, const char* cle) {
    return std::string(rogner(texte(objet, cle)));
}
std::vector<std::string> textes(const json& objet, const char* cle) {
    std::vector<std::string> liste;
    if (const auto it = objet.find(cle); it != objet.end() && it->is_array())
        for (const json& element : *it) liste.push_back(texte(element));
    return liste;
}

// Null, false and "" read as 0. A list or an object gives nothing, like a text that is no number.
std::optional<double> nombre(const json& v) {
    if (est_vide(v)) return 0;
    if (v.is_number()) return v.get<double>();
    // Only true gets here: false was taken by est_vide.
    if (v.is_boolean()) return 1;
    return v.is_string() ? lire_reel(v.get<std::string>()) : std::nullopt;
}

Value lire_champ(const json& objet, const Champ& champ, const std::string& code) {
    const auto it = objet.find(champ.nom);
    // A missing key and an empty one differ: without `mode_calcul` an item is FIXE, but with null
    // there it gets an empty mode, which verifier refuses.
    if (it == objet.end()) return champ.defaut;
    if (!champ.est_nombre()) return std::string(rogner(texte(*it)));
    const auto x = nombre(*it);
    // For a whole-number field the text "1.5" is refused, while the JSON number 1.5 is cut to 1 by
    // the cast below.
    const bool fractionnaire = it->is_string() && !champ.defaut.est_reel() && x && *x != std::trunc(*x);
    // The limit of 1e15 also keeps the cast to 64 bits within range.
    if (!x || fractionnaire || std::abs(*x) > 1e15)
        throw JeuInvalide(tr("Rubrique {code} : « {champ} » doit être un nombre.",
                             {{"code", code.empty() ? "?" : code}, {"champ", champ.nom}}));
    return champ.defaut.est_reel() ? Value(*x) : Value(static_cast<std::int64_t>(*x));
}

/// Their values stand in the rules of the table too, but a set is refused with a word on what it is.
bool est_connu(const Row& rubrique) {
    static const std::set<std::string> TYPES = {"GAIN", "RETENUE", "COTISATION", "INFO"},
                                       MODES = {"FIXE", "TAUX_SALAIRE", "TAUX_BASE", "FORMULE"};
    return TYPES.contains(rubrique.texte("type_rubrique")) && MODES.contains(rubrique.texte("mode_calcul"));
}

// Throws at the first fault. The items are checked before the examples, which evaluate their
// formulas.
void verifier(const Jeu& jeu) {
    if (jeu.pays.empty() || jeu.libelle.empty()) throw JeuInvalide(tr("Le paramétrage ne dit pas quel pays il règle."));
    if (jeu.rubriques.empty()) throw JeuInvalide(tr("Le paramétrage ne contient aucune rubrique."));
    std::set<std::string> codes;
    for (const Row& r : jeu.rubriques) {
        const std::string code = r.texte("code");
        // The length is counted in characters, not bytes, and insert reports a code that was
        // already seen. The comparison is exact; lire_texte has put the codes in capitals before.
        if (code.empty() || nb_caracteres(code) > 20 || !codes.insert(code).second)
            throw JeuInvalide(
                tr("Code de rubrique vide, trop long ou en double : {code}", {{"code", code.empty() ? "?" : code}}));
        if (r.est_vide("libelle")) throw JeuInvalide(tr("Rubrique {code} : le libellé manque.", {{"code", code}}));
        if (!est_connu(r)) throw JeuInvalide(tr("Rubrique {code} : type ou mode de calcul inconnu.", {{"code", code}}));
        if (r.texte("mode_calcul") != "FORMULE") continue;
        try {
            formule_paie::valider(r.texte("formule"));
        } catch (const FormuleInvalide& e) {
            throw JeuInvalide(tr("Rubrique {code} : formule refusée — {exc}", {{"code", code}, {"exc", e.what()}}));
        }
    }
    for (const Exemple& exemple : jeu.exemples)
        for (const auto& [code, attendu] : exemple.attendu) {
            // An example can only expect amounts from formula items, since evaluating the formula
            // with the example's variables is the whole test.
            const auto r = std::ranges::find(jeu.rubriques, code, [](const Row& row) { return row.texte("code"); });
            if (r == jeu.rubriques.end() || r->texte("mode_calcul") != "FORMULE")
                throw JeuInvalide(tr("Exemple « {titre} » : {code} n'est pas une rubrique à formule de ce paramétrage.",
                                     {{"titre", exemple.titre}, {"code", code}}));
            double obtenu = 0;
            try {
                obtenu = formule_paie::evaluer(r->texte("formule"), exemple.variables);
            } catch (const FormuleInvalide& e) {
                throw JeuInvalide(
                    tr("Exemple « {titre} », {code} : {exc}", {{"titre", exemple.titre}, {"code", code}, {"exc", e.what()}}));
            }
            // One expected amount that is off by more than DEMI_CENTIME refuses the whole set, not
            // just its item.
            if (std::abs(obtenu - attendu) > DEMI_CENTIME)
                throw JeuInvalide(
                    tr("Exemple « {titre} » : {code} donne {obtenu} au lieu de {attendu}. Le paramétrage se "
                       "contredit : il n'est pas appliqué.",
                       {{"titre", exemple.titre}, {"code", code}, {"obtenu", general(obtenu)}, {"attendu", general(attendu)}}));
        }
}

Exemple lire_exemple(const json& objet) {
    const auto refuser = [] { throw JeuInvalide(tr("Les exemples de ce paramétrage sont illisibles : il n'est pas appliqué.")); };
    if (!objet.is_object()) refuser();
    Exemple exemple{.titre = texte(objet, "titre")};
    // A missing key is accepted and leaves that part of the example empty; a key that holds
    // anything but an object is refused.
    const auto lire = [&](const char* cle, const auto& ajouter) {
        const auto valeurs = objet.find(cle);
        if (valeurs == objet.end()) return;
        if (!valeurs->is_object()) refuser();
        for (const auto& [nom, valeur] : valeurs->items()) {
            // Null is refused here, though `nombre` alone would read it as 0: an example must
            // state its numbers.
            const auto x = valeur.is_null() ? std::nullopt : nombre(valeur);
            if (!x) refuser();
            ajouter(nom, *x);
        }
    };
    lire("variables", [&](const std::string& nom, double x) { exemple.variables[nom] = x; });
    lire("attendu", [&](const std::string& nom, double x) { exemple.attendu.emplace_back(nom, x); });
    return exemple;
}

/// The pay items of the base by their code in capitals.
std::map<std::string, Row> stockees(DatabaseWorker& db) {
    // Two codes that differ only in case share one key, and the row read last is kept.
    std::map<std::string, Row> connues;
    for (Row& row : db.table("rubriques_paie").get()) connues[majuscules(row.texte("code"))] = std::move(row);
    return connues;
}

bool est_egal(const Champ& champ, const Row& a, const Row& b) {
    // A tiny tolerance, so that the rounding of reals does not show an item as changed.
    if (champ.est_nombre()) return std::abs(a.reel(champ.nom) - b.reel(champ.nom)) < 1e-9;
    return rogner(a.texte(champ.nom)) == rogner(b.texte(champ.nom));
}

}  // namespace

Jeu lire_texte(std::string_view contenu) {
    json lu;
    try {
        // The JSON parser would skip this mark without a word, so it is refused by hand. The
        // exception is caught just below and wrapped like a parsing error.
        if (contenu.starts_with("\xEF\xBB\xBF")) throw ErreurMetier(tr("il commence par une marque d'ordre des octets"));
        lu = json::parse(contenu);
    } catch (const std::exception& e) {
        throw JeuInvalide(tr("Fichier de paramétrage illisible : {exc}", {{"exc", e.what()}}));
    }
    // The order of the tests matters: `contains` comes before the square brackets, which would add
    // a missing key to the object.
    if (!lu.is_object() || !lu.contains("format") || lu["format"] != json(FORMAT))
        throw JeuInvalide(tr("Ce fichier n'est pas un paramétrage de paie Vernalis."));
    Jeu jeu{.pays = majuscules(net(lu, "pays")),
            .libelle = net(lu, "libelle"),
            .mis_a_jour = texte(lu, "mis_a_jour"),
            .avertissement = net(lu, "avertissement"),
            .sources = textes(lu, "sources"),
            .non_fournis = textes(lu, "non_fournis")};
    // A missing or misshapen list is not refused here: the set stays without items and verifier
    // says so.
    if (const auto rubriques = lu.find("rubriques"); rubriques != lu.end() && rubriques->is_array())
        for (const json& r : *rubriques) {
            if (!r.is_object()) throw JeuInvalide(tr("Le paramétrage ne contient aucune rubrique."));
            // The code is read before the other fields so that their errors can name the item.
            const std::string code = majuscules(net(r, "code"));
            Row rubrique = {{"code", code}};
            for (const Champ& champ : CHAMPS) rubrique.mettre(champ.nom, lire_champ(r, champ, code));
            jeu.rubriques.push_back(std::move(rubrique));
        }
    if (const auto exemples = lu.find("exemples"); exemples != lu.end() && !est_vide(*exemples)) {
        // The empty braces make a null, which lire_exemple refuses: this line serves to throw its
        // message, and the loop is not reached.
        if (!exemples->is_array()) lire_exemple({});
        for (const json& exemple : *exemples) jeu.exemples.push_back(lire_exemple(exemple));
    }
    verifier(jeu);
    return jeu;
}

Jeu lire(const std::filesystem::path& chemin) {
    std::optional<std::string> contenu;
    // The reason given when the read returns nothing without throwing; an exception replaces it
    // with its own text.
    std::string faute = tr("le fichier n'existe pas");
    try {
        contenu = fichiers::lire(chemin);
    } catch (const std::exception& e) {
        faute = e.what();
    }
    if (!contenu) throw JeuInvalide(tr("Fichier de paramétrage illisible : {exc}", {{"exc", faute}}));
    return lire_texte(*contenu);
}

std::vector<JeuLivre> jeux_livres() {
    std::vector<JeuLivre> jeux;
    std::error_code absent;
    // With the error code, a missing folder gives an empty list instead of an exception.
    for (const auto& fichier : std::filesystem::directory_iterator(resource_path("data/paie"), absent)) {
        if (fichier.path().extension() != ".json") continue;
        // A set that is refused is logged and left out; the others are still offered.
        try {
            const Jeu jeu = lire(fichier.path());
            jeux.push_back({jeu.pays, jeu.libelle, jeu.mis_a_jour, fichier.path()});
        } catch (const JeuInvalide& e) {
            LOG.avertir("Jeu de paie %s écarté : %s", {fichiers::en_texte(fichier.path().filename()), e.what()});
        }
    }
    std::ranges::sort(jeux, {}, [](const JeuLivre& j) { return std::pair(j.libelle, j.chemin); });
    return jeux;
}

void ecrire(const Jeu& jeu, const std::filesystem::path& chemin) {
    // Checked before the file is touched.
    verifier(jeu);
    json rubriques = json::array(), exemples = json::array();
    for (const Row& r : jeu.rubriques) {
        json& objet = rubriques.emplace_back(json{{"code", r.texte("code")}});
        // Whole numbers and reals are written as such, so that lire_champ finds the kinds that it
        // expects.
        for (const Champ& champ : CHAMPS)
            objet[champ.nom] = !champ.est_nombre()       ? json(r.texte(champ.nom))
                               : champ.defaut.est_reel() ? json(r.reel(champ.nom))
                                                         : json(r.entier(champ.nom));
    }
    for (const Exemple& e : jeu.exemples) {
        json attendu = json::object();
        for (const auto& [code, montant] : e.attendu) attendu[code] = montant;
        exemples.push_back({{"titre", e.titre}, {"variables", e.variables}, {"attendu", attendu}});
    }
    const json tout = {{"format", FORMAT},
                       {"pays", jeu.pays},
                       {"libelle", jeu.libelle},
                       {"mis_a_jour", jeu.mis_a_jour},
                       {"avertissement", jeu.avertissement},
                       {"sources", jeu.sources},
                       {"non_fournis", jeu.non_fournis},
                       {"rubriques", rubriques},
                       {"exemples", exemples}};
    // Indents by one space and leaves accents as they are. Invalid UTF-8 is replaced by a
    // substitute character, where the default would be to throw.
    fichiers::ecrire(chemin, tout.dump(1, ' ', false, json::error_handler_t::replace) + "\n");
}

// The base -----------------------------------------------------------------------------------------------------------------

std::string decrire(const Row& r) {
    const std::string mode = r.texte("mode_calcul"), valeur = general(r.reel("valeur"));
    if (mode == "FORMULE") {
        const std::string formule(rogner(r.texte("formule")));
        return formule.empty() ? tr("(formule vide)") : formule;
    }
    if (mode == "TAUX_SALAIRE") return tr("{taux} % du salaire de base", {{"taux", valeur}});
    if (mode == "TAUX_BASE") return tr("{taux} % de l'assiette cotisable", {{"taux", valeur}});
    // Any mode not named above is shown as a fixed amount.
    return tr("montant fixe de {montant}", {{"montant", valeur}});
}

// Gives one entry for each item of the set, in the same order, and appliquer counts on that. Items
// that only the base has are not mentioned.
std::vector<Ecart> comparer(DatabaseWorker& db, const Jeu& jeu) {
    const auto connues = stockees(db);
    std::vector<Ecart> ecarts;
    for (const Row& r : jeu.rubriques) {
        Ecart ecart{.etat = Ecart::NOUVELLE, .code = r.texte("code"), .libelle = r.texte("libelle"), .apres = decrire(r)};
        if (const auto connue = connues.find(ecart.code); connue != connues.end()) {
            // All the fields count, while decrire shows only the calculation: after a mere change
            // of label, the item is MODIFIEE with the same text before and after.
            const bool egale = std::ranges::all_of(CHAMPS, [&](const Champ& c) { return est_egal(c, r, connue->second); });
            ecart.etat = egale ? Ecart::IDENTIQUE : Ecart::MODIFIEE;
            ecart.avant = decrire(connue->second);
        }
        ecarts.push_back(std::move(ecart));
    }
    return ecarts;
}

Bilan appliquer(DatabaseWorker& db, const Jeu& jeu, const std::vector<std::string>& codes) {
    // Both rights are needed, as one set may change some items and create others.
    const Acte acte(rbac().can(RESSOURCE, "UPDATE") && rbac().can(RESSOURCE, "CREATE"),
                    tr("Vous n'avez pas le droit de modifier les rubriques de paie."));
    verifier(jeu);
    const Bilan bilan = db.bloc([&] {
        Bilan b;
        // Compared again inside the block: what is created or updated follows the base as it is
        // now, not the list that the user was shown.
        const auto ecarts = comparer(db, jeu);
        for (std::size_t i = 0; i < ecarts.size(); ++i) {
            const Ecart& ecart = ecarts[i];
            if (std::ranges::none_of(codes, [&](const auto& code) { return majuscules(code) == ecart.code; })) continue;
            Row valeurs;
            // Index `i` is the same item in both lists, by the order that comparer keeps.
            for (const Champ& champ : CHAMPS) valeurs.mettre(champ.nom, jeu.rubriques[i][champ.nom]);
            // An empty formula is stored as null.
            if (valeurs.est_vide("formule")) valeurs.mettre("formule", nullptr);
            if (ecart.etat == Ecart::IDENTIQUE) {
                ++b.inchangees;
            } else if (ecart.etat == Ecart::MODIFIEE) {
                // The code is matched in capitals, like the keys of stockees. `valeurs` holds
                // neither code nor `est_actif`, so the row keeps its own spelling, and an item
                // that was switched off stays off.
                db.update("rubriques_paie", valeurs, "UPPER(code) = ?", {ecart.code});
                ++b.modifiees;
            } else {
                db.insert("rubriques_paie", valeurs.mettre({{"code", ecart.code}, {"est_actif", 1}}));
                ++b.creees;
            }
        }
        return b;
    });
    action("Paramétrage de paie « %s » (%s) appliqué : %d rubriques créées, %d modifiées",
           {jeu.libelle, jeu.mis_a_jour.empty() ? "sans date" : jeu.mis_a_jour, bilan.creees, bilan.modifiees});
    return bilan;
}

/// Who has contributions on his own list, and whether one is of this set.
static std::map<std::string, bool> cotisants(DatabaseWorker& db, const Jeu& jeu) {
    std::set<std::string> du_jeu;
    for (const Row& rubrique : jeu.rubriques) du_jeu.insert(majuscules(rubrique.texte("code")));
    // Three cases come out of this: an employee who is absent has no active contribution, false
    // means that none of his is in the set, and true that at least one is.
    std::map<std::string, bool> cotisants;
    for (const Row& r :
         db.fetch_all("SELECT s.employe_code, r.code FROM employes_rubriques_paie s JOIN rubriques_paie r ON r.code ="
                      " s.rubrique_code WHERE s.est_actif = 1 AND r.est_actif = 1 AND r.type_rubrique = 'COTISATION'"))
        cotisants[r.texte("employe_code")] |= du_jeu.contains(majuscules(r.texte("code")));
    return cotisants;
}

std::vector<SansCotisation> employes_sans(DatabaseWorker& db, const Jeu& jeu, const std::vector<std::string>& codes) {
    Params voulus;
    for (const auto& code : codes) voulus.emplace_back(majuscules(code));
    std::vector<SansCotisation> employes;
    // Standard SQL has no empty IN ().
    if (voulus.empty()) return employes;
    const auto cotisent = cotisants(db, jeu);
    // Pairs each active employee with each chosen item and keeps the pairs that his list lacks.
    // Employees without an active list of their own are left out. The last test ignores
    // `est_actif`: an item switched off on a list counts as present, and is not proposed again.
    for (const Row& r : db.fetch_all(
             "SELECT e.code, e.nom, e.prenom, r.code AS rubrique FROM employes e, rubriques_paie r WHERE e.est_actif = 1"
             " AND r.est_actif = 1 AND r.type_rubrique IN ('COTISATION', 'RETENUE') AND UPPER(r.code) IN (" +
                 marques(voulus.size()) +
                 ") AND EXISTS (SELECT 1 FROM employes_rubriques_paie s WHERE s.employe_code = e.code AND s.est_actif = 1)"
                 " AND NOT EXISTS (SELECT 1 FROM employes_rubriques_paie s WHERE s.employe_code = e.code"
                 " AND s.rubrique_code = r.code) ORDER BY e.nom, e.code, r.code",
             voulus)) {
        // The rows of one employee follow each other thanks to the ORDER BY, so comparing with the
        // last entry is enough to group them: two missing items give two rows but one entry with
        // two codes.
        if (employes.empty() || employes.back().employe_code != r.texte("code")) {
            // `cotise_ailleurs` is set only for someone who has active contributions, none of them
            // in this set.
            const auto trouve = cotisent.find(r.texte("code"));
            employes.push_back({.employe_code = r.texte("code"),
                                .nom = std::string(rogner(r.texte("prenom") + " " + r.texte("nom"))),
                                .codes = {},
                                .cotise_ailleurs = trouve != cotisent.end() && !trouve->second});
        }
        employes.back().codes.push_back(r.texte("rubrique"));
    }
    return employes;
}

void completer_listes(DatabaseWorker& db, const std::vector<SansCotisation>& employes) {
    // The lists belong to the employees, so the right asked for is theirs and not that of the pay
    // items.
    const Acte acte("employes", "UPDATE");
    std::vector<Row> lignes;
    for (const auto& employe : employes)
        for (const auto& code : employe.codes)
            lignes.push_back({{"employe_code", employe.employe_code}, {"rubrique_code", code}, {"est_actif", 1}});
    // One block for all the lines. They are inserted without a look at what is there:
    // employes_sans has left out the items already on a list.
    db.bloc([&] { inserer_lignes(db, "employes_rubriques_paie", lignes); });
}

Jeu exporter(DatabaseWorker& db, const std::string& pays, const std::string& libelle) {
    rbac().exiger(RESSOURCE, "LIST", tr("Vous n'avez pas le droit de consulter les rubriques de paie."));
    Jeu jeu{.pays = pays, .libelle = libelle, .mis_a_jour = aujourdhui()};
    // An item whose `est_actif` is null counts as active. Inactive ones are not exported, and the
    // set gets no examples.
    for (const Row& row :
         db.table("rubriques_paie").where_raw("(est_actif = 1 OR est_actif IS NULL)").order_by("ordre_affichage, code").get()) {
        Row rubrique = {{"code", row["code"]}};
        // Null columns take the default of CHAMPS, as a missing key does when a file is read: a
        // null `mode_calcul` becomes FIXE.
        for (const Champ& champ : CHAMPS) rubrique.mettre(champ.nom, row.est_null(champ.nom) ? champ.defaut : row[champ.nom]);
        jeu.rubriques.push_back(std::move(rubrique));
    }
    // One faulty item in the base, such as a formula that is refused, stops the whole export.
    verifier(jeu);
    return jeu;
}

}  // namespace paie_pays_service

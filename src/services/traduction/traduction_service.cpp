/*
 * Keeps the station's own translations of each language in a JSON file and combines them with the
 * shipped catalogue to tell how each text stands. For reading, a file becomes a map of entries,
 * and Sources lays that map over the shipped and reviewed texts to build Entree values. For
 * writing, the right and the rules are checked first, then the map is changed and the file is
 * written whole from it. An upload takes the pairs from a_envoyer and hands the accepted ones to
 * marquer_envoyees, which looks at the file again before it marks them.
 */
#include "services/traduction/traduction_service.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "services/droits/acte.h"
#include "utils/crypto.h"
#include "utils/journal.h"

#include <map>
#include <nlohmann/json.hpp>
#include <set>

namespace traduction_service {

using Json = nlohmann::ordered_json;
using Textes = langues::Textes;
using Chemin = std::filesystem::path;

static const Journal LOG("services.traduction.traduction_service");
// Both are used in the place of a language code when a path is built: the first for the file with
// the station's identifier, the second for the catalogue whose keys are the French texts.
static constexpr const char *POSTE = "_poste", *MODELE = "modele";

// The order follows Etat. A state added to the enum needs its label at the same rank, and the size
// 4 raised here, in the header and in Comptes::par_etat.
const char* const LIBELLES_ETAT[4] = {a_traduire("Non traduit"), a_traduire("Approximative"), a_traduire("Validée"),
                                      a_traduire("Ma traduction")};

// Files ------------------------------------------------------------------------------------------------------

namespace {

struct Fichier {
    Json json = Json::object();
    bool illisible = false;  // there is one, and it is no JSON object
};

// An absent file is no error and gives an empty object. One that cannot be read or parsed, or that
// holds an array for example, gives an empty object too, with illisible set. Only ecrire looks at
// that flag; the readers go on as if nothing were stored.
Fichier lire(const Chemin& chemin) {
    try {
        const auto contenu = fichiers::lire(chemin);
        if (!contenu) return {};
        Json json = Json::parse(*contenu);
        if (json.is_object()) return {std::move(json)};
    } catch (const std::exception&) {
        LOG.exception(Journal::AVERTISSEMENT, "Fichier de traduction illisible : %s", {fichiers::en_texte(chemin)});
    }
    return {.illisible = true};
}

/// A damaged file is set aside first: what people typed into it can still be found there.
void ecrire(const Chemin& chemin, const Json& json) {
    // The rename must come before the write, which would replace the damaged content. Joining the
    // native strings appends to the name, so wo.json becomes wo.json.illisible, where the operator
    // / would have made a path below it.
    if (lire(chemin).illisible) std::filesystem::rename(chemin, chemin.native() + Chemin(".illisible").native());
    fichiers::ecrire(chemin, json.dump(1) + "\n");
}

/// A member of the object, or an empty one of the same kind.
Json membre(const Json& objet, const char* nom, Json::value_t genre) {
    // A member of another type counts as absent. Callers can thus call get or items on the result
    // without a type error, even when someone edited the file by hand.
    const auto it = objet.find(nom);
    return it != objet.end() && it->type() == genre ? *it : Json(genre);
}

/// The station's own translations of one language, by French text, as their file holds them.
using Fiches = std::map<std::string, Json>;

std::string traduction_de(const Json& fiche) {
    return membre(fiche, "traduction", Json::value_t::string).get<std::string>();
}
// Only the boolean true counts: a missing key, 1 or "true" means not sent. value() throws on JSON
// that is no object, which lire_fiches keeps out of the map.
bool est_envoyee(const Json& fiche) {
    return fiche.value("envoyee", Json()) == Json(true);
}

// Entries that are no object, or whose translation is blank, are dropped here, so the other
// functions can rely on both. The next ecrire_fiches then removes them from the file as well.
Fiches lire_fiches(std::string_view code) {
    Fiches fiches;
    const Json textes = membre(lire(langues::chemin_perso(code)).json, "textes", Json::value_t::object);
    for (const auto& [source, fiche] : textes.items())
        if (fiche.is_object() && !rogner(traduction_de(fiche)).empty()) fiches.emplace(source, fiche);
    return fiches;
}

void ecrire_fiches(std::string_view code, const Fiches& fiches) {
    Json textes = Json::object();
    for (const auto& [source, fiche] : fiches) textes[source] = fiche;
    ecrire(langues::chemin_perso(code), {{"langue", code}, {"textes", std::move(textes)}});
    // The reload has to follow the write, or it would take up the old file. It is done only for
    // the two languages in use.
    if (code == langues::langue() || code == langues::langue_impression()) langues::recharger();
}

}  // namespace

// The texts of a language ------------------------------------------------------------------------------------

namespace {

// The call finds the function langues() of this namespace, not the namespace langues. That list
// leaves French out, so "fr" is refused here like an unknown code.
void exiger_langue(std::string_view code) {
    const auto connues = langues();
    if (std::ranges::find(connues, code) == connues.end())
        throw TraductionError(tr("Langue inconnue : {code}", {{"code", code}}));
}

/// What is known of a language, to tell the state of its texts.
class Sources {
public:
    explicit Sources(std::string_view code) : fiches_(lire_fiches(code)) {
        for (auto& [source, traduction] : langues::charger_livre(code)) livrees_.emplace(source, std::move(traduction));
        // membre returns a copy, and the loop keeps that copy alive. A reference into the result
        // of lire would dangle, as that temporary is gone before the first turn.
        for (const Json& source : membre(lire(langues::chemin_catalogue(code)).json, "revues", Json::value_t::array))
            if (source.is_string()) revues_.insert(source.get<std::string>());
    }

    // A text that has a translation is listed even when the model no longer holds it. The set
    // removes duplicates and sorts by bytes, an order that entrees builds on.
    std::set<std::string> toutes() const {
        std::set<std::string> sources;
        for (const auto& [source, _] : livrees_) sources.insert(source);
        for (const auto& [source, _] : fiches_) sources.insert(source);
        return sources;
    }
    Entree entree(const std::string& source) const {
        const auto livree = livrees_.find(source);
        Entree entree{.source = source, .traduction = {}, .livree = livree == livrees_.end() ? "" : livree->second};
        // The station's entry wins, while livree still carries the shipped text beside it. With
        // neither, the state stays NON_TRADUIT and the translation empty; an empty shipped
        // translation counts as none.
        if (const auto fiche = fiches_.find(source); fiche != fiches_.end()) {
            entree.etat = PERSONNELLE;
            entree.traduction = traduction_de(fiche->second);
            entree.envoyee = est_envoyee(fiche->second);
        } else if (!entree.livree.empty()) {
            entree.etat = revues_.contains(source) ? REVUE : APPROXIMATIVE;
            entree.traduction = entree.livree;
        }
        return entree;
    }

private:
    const Fiches fiches_;
    std::map<std::string, std::string> livrees_;
    std::set<std::string> revues_;
};

}  // namespace

bool peut_traduire() {
    return rbac().can("param_traduction", "LIST");
}

// The right and the level are those of peut_traduire. Change both together, or one would say yes
// where the other refuses.
Acte exiger_droit() {
    return Acte("param_traduction", "LIST", tr("Vous n'avez pas le droit de modifier les traductions."));
}

std::vector<std::string> langues() {
    std::vector<std::string> codes;
    for (const auto& langue : langues::toutes())
        if (langue.code != "fr") codes.push_back(langue.code);
    return codes;
}

// Only the keys are used. Without a readable model the list is empty, and lister then gives just
// the texts that have a translation.
std::vector<std::string> textes_source() {
    std::vector<std::string> textes;
    const Json modele = membre(lire(langues::chemin_catalogue(MODELE)).json, "textes", Json::value_t::object);
    for (const auto& [source, _] : modele.items()) textes.push_back(source);
    return textes;
}

/// By French text, as it stands.
static std::vector<Entree> lister(std::string_view code, const std::vector<std::string>& modele) {
    const Sources connues(code);
    std::set<std::string> sources = connues.toutes();
    sources.insert(modele.begin(), modele.end());
    std::vector<Entree> entrees;
    for (const std::string& source : sources) entrees.push_back(connues.entree(source));
    return entrees;
}

std::vector<Entree> entrees(std::string_view code) {
    exiger_langue(code);
    std::vector<std::pair<std::string, Entree>> ordre;  // without case, then as they stand
    // The lower-case key is computed once for each text instead of at each comparison. std::move
    // is a mere cast here: the pair is built after both arguments are evaluated, so minuscules
    // still reads a whole source.
    for (Entree& entree : lister(code, textes_source())) ordre.emplace_back(minuscules(entree.source), std::move(entree));
    // lister gives byte order and a stable sort keeps it among equal keys: "Valider" stays before
    // "valider", since V comes before v.
    std::ranges::stable_sort(ordre, {}, &decltype(ordre)::value_type::first);
    std::vector<Entree> entrees;
    for (auto& [_, entree] : ordre) entrees.push_back(std::move(entree));
    return entrees;
}

// A source found nowhere is no error: it comes back as NON_TRADUIT.
Entree entree(std::string_view code, std::string_view source) {
    exiger_langue(code);
    return Sources(code).entree(std::string(source));
}

Comptes compter(const std::vector<Entree>& entrees) {
    Comptes comptes;
    for (const Entree& entree : entrees) {
        // The state is the index, so the four numbers add up to total. What is to be sent is
        // already counted under PERSONNELLE and must not be added to them.
        ++comptes.par_etat[entree.etat];
        comptes.a_envoyer += entree.a_envoyer();
        ++comptes.total;
    }
    return comptes;
}

std::vector<std::pair<std::string, Comptes>> compter_langues() {
    // The model is the same for all languages, so it is read once and passed on.
    const std::vector<std::string> modele = textes_source();
    std::vector<std::pair<std::string, Comptes>> comptes;
    for (const std::string& code : langues()) comptes.emplace_back(code, compter(lister(code, modele)));
    return comptes;
}

// Reviewing --------------------------------------------------------------------------------------------------

/// The names between braces that `tr` fills; nothing when a brace stands alone.
static std::optional<std::set<std::string>> champs_de(std::string_view texte) {
    std::set<std::string> champs;
    for (std::size_t i = 0; i < texte.size(); ++i) {
        const char c = texte[i];
        if (c != '{' && c != '}') continue;
        // A doubled brace stands for the sign itself and is skipped as a pair: "{{x}}" gives no
        // name, "{n} sur {total:02}" gives n and total.
        if (texte.substr(i + 1).starts_with(c)) {
            ++i;
            continue;
        }
        const std::size_t fin = texte.find_first_of("{}", i + 1);
        // Refuses a closing brace that nothing opened, an opening one that is never closed, and
        // one opened inside another. The {} returned is an empty optional, not an empty set:
        // exiger_champs treats the two differently.
        if (c == '}' || fin == texte.npos || texte[fin] == '{') return {};
        const auto champ = texte.substr(i + 1, fin - i - 1);
        champs.emplace(champ.substr(0, champ.find_first_of("!:")));
        i = fin;
    }
    return champs;
}

static void exiger_champs(std::string_view source, std::string_view traduction) {
    const auto attendus = champs_de(source), donnes = champs_de(traduction);
    // The translation may leave fields out but not bring in others: for "{n} sur {total}", "{n}"
    // passes and "{nombre}" does not. A source without fields, or with a lone brace, sets no rule.
    // std::ranges::includes needs sorted ranges, which the sets are.
    if (!attendus || attendus->empty() || (donnes && std::ranges::includes(*attendus, *donnes))) return;
    std::vector<std::string> liste;
    for (const std::string& champ : *attendus) liste.push_back("{" + champ + "}");
    throw TraductionError(tr("Les champs entre accolades doivent être repris tels quels, sans les traduire : {champs}",
                             {{"champs", joindre(liste, ", ")}}));
}

/// A label may go through the catalogue twice on its way to the screen: it must come out the same.
static void exiger_stable(std::string_view code, std::string_view source, std::string_view traduction) {
    if (traduction == source) return;
    const Textes catalogue = langues::charger_catalogue(code);
    // Looks one step ahead: if A is to become B while B is itself a source that gives C, a second
    // pass would show C.
    for (const auto& [autre_source, autre] : catalogue)
        if (autre_source == traduction && autre != traduction)
            throw TraductionError(
                tr("« {traduction} » est aussi un texte français du logiciel, traduit par « {autre} » : il "
                   "serait traduit deux fois.",
                   {{"traduction", traduction}, {"autre", autre}}));
    // Looks one step back: if X already gives A, then translating A as B would turn X into B at
    // the second pass.
    for (const auto& [origine, autre] : catalogue)
        if (autre == source && origine != source)
            throw TraductionError(
                tr("« {source} » est déjà la traduction de « {origine} » : il ne peut pas être traduit "
                   "autrement.",
                   {{"source", source}, {"origine", origine}}));
}

// Writes nothing and asks for no right; enregistrer does both around it. Blanks are trimmed first,
// so a translation made of blanks is refused as empty, and the length is counted in characters,
// not bytes.
std::string verifier(std::string_view code, std::string_view source, std::string_view traduction) {
    exiger_langue(code);
    traduction = rogner(traduction);
    if (source.empty()) throw TraductionError(tr("Aucun texte à traduire n'est sélectionné."));
    if (traduction.empty()) throw TraductionError(tr("Saisissez la traduction."));
    if (nb_caracteres(traduction) > LONGUEUR_MAX)
        throw TraductionError(tr("Traduction trop longue ({n} caractères au plus).", {{"n", LONGUEUR_MAX}}));
    exiger_champs(source, traduction);
    // Only the number of signs is compared, not their places: "a|b" accepts "c|d" but not "c d".
    // The message shows the count of the French text.
    const auto exiger_autant = [&](char signe, const char* message) {
        if (const auto n = std::ranges::count(source, signe); std::ranges::count(traduction, signe) != n)
            throw TraductionError(tr(message, {{"n", n}}));
    };
    exiger_autant('\n', a_traduire("La traduction doit garder les mêmes retours à la ligne que le texte français ({n})."));
    exiger_autant('|', a_traduire("La traduction doit garder les mêmes barres « | » que le texte français ({n})."));
    exiger_stable(code, source, traduction);
    return std::string(traduction);
}

Entree enregistrer(std::string_view code, std::string_view source, std::string_view traduction) {
    const Acte acte = exiger_droit();
    const std::string nette = verifier(code, source, traduction);
    Fiches fiches = lire_fiches(code);
    // For a new text this creates a null entry, whose translation reads as empty. As verifier
    // never returns an empty text, the comparison below then differs and the entry is filled
    // before anything is written.
    Json& fiche = fiches[std::string(source)];
    // Saving the same text again writes nothing, so a translation already sent keeps its mark. A
    // different one starts again as not sent.
    if (traduction_de(fiche) != nette) {
        fiche = {{"traduction", nette}, {"date", remplacer(maintenant(), " ", "T")}, {"envoyee", false}};
        ecrire_fiches(code, fiches);
    }
    return entree(code, source);
}

Entree retirer(std::string_view code, std::string_view source) {
    const Acte acte = exiger_droit();
    // An unknown code is stopped before it becomes part of a path.
    exiger_langue(code);
    Fiches fiches = lire_fiches(code);
    if (fiches.erase(std::string(source))) ecrire_fiches(code, fiches);
    return entree(code, source);
}

// The upload -------------------------------------------------------------------------------------------------

Textes a_envoyer(std::string_view code) {
    exiger_langue(code);
    Textes textes;
    for (const auto& [source, fiche] : lire_fiches(code))
        if (!est_envoyee(fiche)) textes.emplace_back(source, traduction_de(fiche));
    return textes;
}

int marquer_envoyees(std::string_view code, const Textes& envoyees) {
    Fiches fiches = lire_fiches(code);
    int marquees = 0;
    for (const auto& [source, traduction] : envoyees) {
        const auto fiche = fiches.find(source);
        // The file may have changed during the upload. If "Denc" was sent and the entry now holds
        // another text, or is gone, it is skipped. Entries already marked are skipped too, so the
        // count covers real changes only.
        if (fiche == fiches.end() || est_envoyee(fiche->second) || traduction_de(fiche->second) != traduction) continue;
        fiche->second["envoyee"] = true;
        ++marquees;
    }
    if (marquees) ecrire_fiches(code, fiches);
    return marquees;
}

std::string identifiant_poste() {
    const Chemin chemin = langues::chemin_perso(POSTE);
    const std::string connu = membre(lire(chemin).json, "poste", Json::value_t::string).get<std::string>();
    // 16 random bytes make 32 digits. A missing, damaged or malformed value fails this test and is
    // replaced; the new one is stored before it is returned, so later calls find it.
    if (connu.size() == 32 && crypto::lire_hexa(connu)) return connu;
    const std::string nouveau = crypto::en_hexa(crypto::octets_aleatoires(16));
    ecrire(chemin, {{"poste", nouveau}});
    return nouveau;
}

}  // namespace traduction_service

/*
 * Keeps a station's print templates in one JSON file: reads them, checks them, writes them back,
 * and describes the page layouts they can name. Reading starts from the defaults of a document
 * type, lets the file override field by field, then validates the finished template. Saving
 * validates before it writes, so a refused template leaves the file as it was. Both directions go
 * through one list of fields, which keeps the names in the file the same for reading and writing.
 * Nothing is cached between calls except the fixed table of layouts.
 */
#include "impression/modeles_documents.h"

#include "base/erreurs.h"
#include "base/fichiers.h"
#include "base/nombres.h"
#include "config/chemins.h"
#include "utils/langues.h"

#include <cmath>
#include <nlohmann/json.hpp>

using Json = nlohmann::ordered_json;

// Labels and rolls use their own width and height, and `paysage` has no effect on them. For sheets
// it swaps the sides: A5 in landscape is 210 × 148 mm.
FormatPage ModeleDocument::page() const {
    if (!est_feuille()) return {largeur * MM, hauteur * MM};
    const FormatPage feuille = format == "A4" ? A4 : FormatPage{148 * MM, 210 * MM};
    return paysage ? FormatPage{feuille.hauteur, feuille.largeur} : feuille;
}

namespace modeles_documents {

using enum Bloc;

namespace {

// `champ` is a pointer to the member that holds the key. Comparing it with a string_view compares
// the characters, not the addresses of the literals.
template <class Table, class Champ>
bool connu(const Table& table, Champ champ, std::string_view cle) {
    return std::ranges::find(table, cle, champ) != std::end(table);
}
bool est_type(std::string_view code) {
    return connu(TYPES, &Choix::code, code);
}

// Wants "#" and six hex digits, as in "#17324D"; short forms such as "#FFF" fail on the length.
// The length is tested first, so `texte[0]` exists when it is read.
bool est_couleur(std::string_view texte) {
    return texte.size() == 7 && texte[0] == '#' && texte.find_first_not_of("0123456789abcdefABCDEF", 1) == texte.npos;
}

// Takes the untranslated text and translates it when the condition fails, so callers pass strings
// marked with `a_traduire`.
void exiger(bool condition, const char* refus) {
    if (!condition) throw ErreurMetier(tr(refus));
}

constexpr const char* ILLISIBLE = a_traduire("Configuration des modèles illisible");
constexpr const char* DIMENSIONS = a_traduire("Dimensions incorrectes");

/// Each field of a template under its name in the file, in the order in which it is written.
template <class Modele, class Fonction>
void chaque_champ(Modele& m, Fonction&& champ) {
    // Reading and saving both walk this list. A field of ModeleDocument left out here would be
    // neither read nor saved, and renaming a key would make files already written fall back to the
    // default for it.
    champ("mise_en_page", m.mise_en_page);
    champ("modele", m.modele);
    champ("primaire", m.primaire);
    champ("secondaire", m.secondaire);
    champ("logo", m.logo);
    champ("format", m.format);
    champ("disposition", m.disposition);
    champ("marge", m.marge);
    champ("largeur", m.largeur);
    champ("hauteur", m.hauteur);
    champ("paysage", m.paysage);
}

/// Reads one field; what is missing keeps its default.
struct Lecture {
    const Json& json;

    void operator()(const char* cle, std::string& texte) const {
        if (const auto it = json.find(cle); it != json.end()) {
            exiger(it->is_string(), ILLISIBLE);
            texte = it->template get<std::string>();
        }
    }
    // Accepts a number or a text that `lire_reel` can read; another JSON kind, null included, is
    // refused. A key that is absent leaves the default in place.
    void operator()(const char* cle, double& nombre) const {
        if (const auto it = json.find(cle); it != json.end()) {
            const auto lu = it->is_string()   ? lire_reel(it->template get<std::string>())
                            : it->is_number() ? std::optional(it->template get<double>())
                                              : std::nullopt;
            exiger(lu.has_value(), DIMENSIONS);
            nombre = *lu;
        }
    }
    // Reads through the overload for double, so 1, 1.0 and a text holding 1 are all taken as 1.
    // Something like 1.5 or 7 becomes -1, which `valider` then refuses; testing before the cast
    // also avoids converting a double that no int can hold.
    void operator()(const char* cle, int& nombre) const {
        double lu = nombre;
        (*this)(cle, lu);
        nombre = lu == 0 || lu == 1 || lu == 2 ? static_cast<int>(lu) : -1;
    }
    // Besides true and false, numbers are understood: 0 is false, another number is true.
    void operator()(const char* cle, bool& vrai) const {
        if (const auto it = json.find(cle); it != json.end()) vrai = it->is_boolean() ? it->template get<bool>() : *it != 0;
    }
};

// When there is no text to read, the station simply has no templates. Text that isn't JSON, or
// whose root isn't an object, is refused instead of being taken for an empty file.
Json lire_fichier() {
    const auto texte = fichiers::lire(chemin());
    if (!texte) return Json::object();
    // With exceptions turned off, a syntax error gives a discarded value. It isn't an object, so
    // the next line turns it into an ErreurMetier.
    const Json json = Json::parse(*texte, nullptr, false);
    exiger(json.is_object(), ILLISIBLE);
    return json;
}

}  // namespace

// The block must be in one of the rows, as the result of the search is used without a test. The
// layouts of the table each hold all seven blocks, and a new one has to do the same. In
// "triptyque", CLIENT gives 3; in "classique" it gives 2.
double MiseEnPage::voisins(Bloc bloc) const {
    const auto rang = std::ranges::find_if(rangs, [&](const auto& r) { return std::ranges::find(r, bloc) != r.end(); });
    return static_cast<double>(rang->size());
}

// Built on the first call and kept until the program ends, so the references that `mise_en_page`
// hands out stay valid.
const std::vector<MiseEnPage>& mises_en_page() {
    static const std::vector<MiseEnPage> TABLE = {
        {"classique", a_traduire("Équilibre"), {{SOCIETE}, {DOCUMENT, CLIENT}, {ARTICLES}, {NOTES, TOTAUX}, {LEGAL}}},
        {"inverse", a_traduire("En-tête partagé"), {{SOCIETE, DOCUMENT}, {CLIENT}, {ARTICLES}, {TOTAUX, NOTES}, {LEGAL}}},
        {"centree",
         a_traduire("Composition centrée"),
         {{DOCUMENT}, {SOCIETE}, {CLIENT}, {ARTICLES}, {TOTAUX}, {NOTES}, {LEGAL}},
         MiseEnPage::CENTREE},
        {"bandeau",
         a_traduire("Bandeau commercial"),
         {{SOCIETE, CLIENT}, {DOCUMENT}, {ARTICLES}, {NOTES}, {TOTAUX}, {LEGAL}},
         MiseEnPage::TOTAL_LARGE},
        {"triptyque", a_traduire("Trois colonnes"), {{CLIENT, DOCUMENT, SOCIETE}, {ARTICLES}, {NOTES, TOTAUX}, {LEGAL}}},
        {"courrier", a_traduire("Présentation courrier"), {{CLIENT, SOCIETE}, {DOCUMENT}, {ARTICLES}, {TOTAUX, NOTES}, {LEGAL}}},
        {"synthese", a_traduire("Synthèse en tête"), {{DOCUMENT, TOTAUX}, {SOCIETE, CLIENT}, {ARTICLES}, {NOTES}, {LEGAL}}},
        {"verticale", a_traduire("Blocs successifs"), {{SOCIETE}, {CLIENT}, {DOCUMENT}, {ARTICLES}, {TOTAUX, NOTES}, {LEGAL}}},
        {"editoriale",
         a_traduire("Titre en premier"),
         {{DOCUMENT}, {CLIENT, SOCIETE}, {ARTICLES}, {NOTES}, {TOTAUX}, {LEGAL}},
         MiseEnPage::TOTAL_A_GAUCHE},
        {"dashboard", a_traduire("Double synthèse"), {{SOCIETE, DOCUMENT}, {CLIENT, TOTAUX}, {ARTICLES}, {NOTES}, {LEGAL}}},
    };
    return TABLE;
}

const MiseEnPage& mise_en_page(std::string_view cle) {
    const auto trouvee = std::ranges::find(mises_en_page(), cle, &MiseEnPage::cle);
    exiger(trouvee != mises_en_page().end(), a_traduire("Mise en page inconnue"));
    return *trouvee;
}

// Each row is as high as its highest block, and the sum of rows and gaps is scaled to the 92 % of
// the page between the margins. In "classique" the rows count 16, 15, 34, 17 and 5, with five gaps
// of 3: 102 in all. The first row thus takes 16 / 102 × 0.92, about 0.144 of the page.
std::vector<Zone> zones_miniature(const MiseEnPage& mise) {
    // Indexed by the value of Bloc, so the order must follow the enum, and a new block needs its
    // height here.
    constexpr double HAUTEURS[] = {16, 15, 14, 34, 12, 17, 5};  // by block
    constexpr double BORD = 0.04, PLACE = 1 - 2 * BORD, ENTRE = 3;
    const auto hauteur = [&](const auto& rang) {
        double h = 0;
        for (const Bloc bloc : rang) h = std::max(h, HAUTEURS[static_cast<std::size_t>(bloc)]);
        return h;
    };
    double total = 0;
    for (const auto& rang : mise.rangs) total += hauteur(rang) + ENTRE;

    std::vector<Zone> zones;
    double y = BORD;
    for (const auto& rang : mise.rangs) {
        // Blocks of one row share the width equally. Two of them get 0.46 each, less 0.015 that
        // keeps them apart, and start at 0.04 and 0.50.
        const double h = hauteur(rang) / total * PLACE, colonne = PLACE / static_cast<double>(rang.size());
        for (std::size_t i = 0; i < rang.size(); ++i)
            zones.push_back({rang[i], BORD + static_cast<double>(i) * colonne, y, colonne - 0.015, h});
        // Totals alone in their row don't fill it unless the layout asks for that. At a width of
        // 0.46 they start at 0.04 on the left, at 0.27 in the centre, or at 0.5, where they end on
        // the right margin at 0.96.
        if (rang.size() == 1 && rang[0] == TOTAUX && mise.cadrage != MiseEnPage::TOTAL_LARGE) {
            zones.back().largeur = 0.46;
            zones.back().x = mise.cadrage == MiseEnPage::TOTAL_A_GAUCHE ? BORD : mise.cadrage == MiseEnPage::CENTREE ? 0.27 : 0.5;
        }
        y += h + ENTRE / total * PLACE;
    }
    return zones;
}

bool choisit_mise_en_page(std::string_view type) {
    return type == "FACTURE_VENTE" || type == "DEVIS_PROFORMA";
}

std::filesystem::path chemin() {
    return user_data_path("config/modeles_documents.json");
}

// Starting point for reading, and the yardstick by which `enregistrer` decides what to leave out.
// Changing a value here also changes templates in the file that lack that field.
ModeleDocument defaut(std::string_view type) {
    if (type == "TICKET") return {.format = "ROULEAU", .marge = 4};
    if (type == "ETIQUETTE") return {.format = "ETIQUETTE", .marge = 4, .largeur = 60};
    return {};
}

void valider(const ModeleDocument& m, std::string_view type) {
    exiger(connu(STYLES, &Style::cle, m.modele) && connu(FORMATS, &Choix::code, m.format),
           a_traduire("Modèle ou format inconnu"));
    // Called for its exception alone: an unknown key throws.
    mise_en_page(m.mise_en_page);
    exiger(est_couleur(m.primaire) && est_couleur(m.secondaire), a_traduire("Couleur incorrecte"));
    const auto entre = [](double x, double min, double max) { return x >= min && x <= max; };
    // Written as "inside the range" so that a NaN, for which both comparisons are false, is
    // refused too.
    exiger(entre(m.marge, 2, 25) && entre(m.largeur, 40, 210) && entre(m.hauteur, 25, 297), DIMENSIONS);
    if (!m.est_feuille()) {
        // The shorter side must keep 20 mm between the margins: a label of 60 × 40 with margins of
        // 4 keeps 32, while margins of 11 would leave 18 and be refused.
        exiger(std::min(m.largeur, m.hauteur) - 2 * m.marge >= 20, a_traduire("Marges trop grandes"));
    } else if (type == "ETIQUETTE") {
        // Labels printed on a sheet: one label and the margins around it must fit the page, in the
        // orientation chosen. The tolerance lets an exact fit pass despite rounding, such as 124
        // mm plus twice 12 on the 148 mm of A5.
        const auto [largeur, hauteur] = m.page();
        constexpr double JEU = 0.01;
        exiger((m.largeur + 2 * m.marge) * MM <= largeur + JEU && (m.hauteur + 2 * m.marge) * MM <= hauteur + JEU, DIMENSIONS);
    }
    exiger(m.disposition >= 0 && m.disposition <= 2, a_traduire("Disposition incorrecte"));
}

// One bad template makes the whole call throw, so no partial set is returned. Entries whose type
// isn't in TYPES are skipped without being checked.
Modeles charger() {
    Modeles modeles;
    const Json fichier = lire_fichier();
    for (const auto& [type, json] : fichier.items()) {
        if (!est_type(type)) continue;
        exiger(json.is_object(), ILLISIBLE);
        ModeleDocument modele = defaut(type);
        chaque_champ(modele, Lecture{json});
        // Checked after the last field is read, since the rules on margins and on labels compare
        // several fields with each other.
        valider(modele, type);
        modeles.emplace(type, modele);
    }
    return modeles;
}

void enregistrer(const Modeles& modeles) {
    // The old file is read first for its extra keys. One that can't be understood stops the save
    // here, before it could be overwritten.
    const Json avant = lire_fichier();
    Json json = Json::object();
    for (const auto& type : TYPES) {
        const auto modele = modeles.find(type.code);
        // A template equal to the default is left out, so `reglage` finds nothing for that type
        // afterwards.
        if (modele == modeles.end() || modele->second == defaut(type.code)) continue;
        valider(modele->second, type.code);
        Json& ecrit = json[type.code] = Json::object();
        chaque_champ(modele->second, [&](const char* cle, const auto& valeur) { ecrit[cle] = valeur; });
        // Copies back the keys that `chaque_champ` doesn't know. Those just written are left
        // alone, otherwise the old values would undo the change.
        if (const auto ancien = avant.find(type.code); ancien != avant.end())
            for (const auto& [cle, valeur] : ancien->items())
                if (!ecrit.contains(cle)) ecrit[cle] = valeur;
    }
    fichiers::ecrire(chemin(), json.dump(2));
}

// Goes through `charger`, so an unsound template of another type makes this throw as well.
std::optional<ModeleDocument> reglage(std::string_view type) {
    Modeles modeles = charger();
    const auto modele = modeles.find(type);
    return modele == modeles.end() ? std::nullopt : std::optional(std::move(modele->second));
}

}  // namespace modeles_documents

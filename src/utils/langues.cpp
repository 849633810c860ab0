/*
 * Translates French texts into the language of the interface, of the printed documents, or of a
 * Portee that binds one thread. Each catalogue joins the translations shipped with the program and
 * the user's own, and is published through an atomic shared pointer, so a reader keeps a whole one
 * while another thread changes the language. A look-up tries the exact text, then its core without
 * the signs around it, then the text without its translator's note. French has an empty catalogue,
 * so its texts come back as they are, less that note. One mutex guards the subscribers, the
 * catalogues of other languages and the collected texts.
 */
#include "utils/langues.h"

#include "base/fichiers.h"
#include "base/ini.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "config/installation.h"
#include "config/user_prefs.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/sens_lecture.h"

#include <utf8proc.h>
#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <map>
#include <memory>
#include <mutex>
#include <nlohmann/json.hpp>
#include <optional>
#include <set>
#include <unordered_map>

namespace langues {

// Declared ahead for chercher, which needs the reading direction of a catalogue's language.
static const Langue& fiche(std::string_view code);

// With is_transparent and equal_to<>, the index is searched by string_view without building a
// string for each look-up.
struct Hachage {
    using is_transparent = void;
    std::size_t operator()(std::string_view texte) const { return std::hash<std::string_view>{}(texte); }
};
using Index = std::unordered_map<std::string, std::string, Hachage, std::equal_to<>>;

/// Built whole, then published and never changed: a reader works on one consistent catalogue.
struct Catalogue {
    // The list keeps the order of the entries, which source() relies on, and the index serves the
    // look-ups. If a source comes twice, the later translation wins in the index.
    Catalogue(std::string_view code_, Textes textes_) : code(code_), textes(std::move(textes_)) {
        index.reserve(textes.size());
        for (const auto& [source, traduction] : textes) index.insert_or_assign(source, traduction);
    }
    bool vide() const { return index.empty(); }
    // The pointer leads into the index and is good as long as the catalogue lives.
    const std::string* trouver(std::string_view texte) const {
        const auto it = index.find(texte);
        return it == index.end() ? nullptr : &it->second;
    }
    /// The French text of a translation, the first where two share it.
    std::string source(std::string_view traduction) const {
        // Built at the first call, as few texts need it; other threads wait meanwhile. The
        // translation is taken from the index, so that a source listed twice is filed under the
        // one in force. A text that no entry gives comes back unchanged.
        std::call_once(inverse_construit, [this] {
            for (const auto& [source, traduite] : textes) inverse.emplace(*trouver(source), source);
        });
        const auto it = inverse.find(traduction);
        return it == inverse.end() ? std::string(traduction) : it->second;
    }

    std::string code;
    Textes textes;
    Index index;
    mutable std::once_flag inverse_construit;
    mutable Index inverse;
};
}  // namespace langues

namespace {

using langues::Catalogue;
using langues::Textes;
using Json = nlohmann::ordered_json;

const Journal LOG("utils.langues");

using CataloguePartage = std::shared_ptr<const Catalogue>;

struct Etat {
    std::atomic<CataloguePartage> interface = std::make_shared<const Catalogue>("fr", Textes{});
    // Must stay after interface, whose value it reads: members are initialised in the order of
    // their declaration. Both start on the same empty French catalogue.
    std::atomic<CataloguePartage> impression = interface.load();
    // French pays neither a lock nor a look-up.
    std::atomic<bool> interface_vide{true};
    std::atomic<bool> impression_vide{true};

    std::mutex mutex;                                // guards what follows
    std::map<std::string, CataloguePartage> autres;  // languages that some thread has spoken
    std::vector<std::pair<int, std::function<void(const std::string&)>>> abonnes;
    int prochain_abonne = 1;
    std::set<std::string> collecte;
};

Etat& etat() {
    static Etat& e = *new Etat;
    return e;
}

bool collecte_active() {
    // The environment is read once, at the first translation. The exit handler can still use the
    // state because that is never destroyed, and sans_echec is needed there: an exception that
    // leaves such a handler terminates the program.
    static const bool active = [] {
        const char* valeur = std::getenv("VERNALIS_I18N_COLLECTE");
        if (!valeur || !*valeur) return false;
        etat();
        std::atexit([] {
            if (!langues::textes_collectes().empty()) sans_echec("utils.langues", [] { langues::ecrire_collecte(); });
        });
        return true;
    }();
    return active;
}

void collecter(std::string_view texte) {
    const std::lock_guard verrou(etat().mutex);
    etat().collecte.emplace(texte);
}

/// "Pièce¦document *" is "Pièce *": the word after the bar is for translators.
std::string sans_le_sens(std::string_view texte) {
    // The note runs from the bar to the next space, or to the end. In "Pièce¦document *" the bar
    // is at byte 6, and the text from the space on, " *", is joined to "Pièce". Without a bar both
    // positions are the size, and the text stays whole.
    const std::size_t barre = std::min(texte.find("¦"), texte.size()), suite = std::min(texte.find(' ', barre), texte.size());
    return std::string(texte.substr(0, barre)).append(texte.substr(suite));
}

// With "Clients" known as "Customers", "→ Clients *" is split into "→ ", "Clients" and " *", and
// gives "→ Customers *".
std::string chercher(const Catalogue& catalogue, std::string_view texte) {
    if (const std::string* traduction = catalogue.trouver(texte)) return *traduction;
    const auto [avant, noyau, apres] = langues::coeur(texte);
    // Labels double the ampersand to show one, while the catalogue holds a single one. The last
    // line doubles it again when the text had it so.
    const std::string* traduction = noyau.empty() ? nullptr : catalogue.trouver(remplacer(noyau, "&&", "&"));
    // Each retry has one bar less, so this ends. The exact text came first: two meanings of one
    // word can have their own translations.
    if (!traduction && noyau.find("¦") != noyau.npos) return chercher(catalogue, sans_le_sens(texte));
    // Signs before a text are nobody's to translate; those after it are the translator's.
    const bool de_droite = langues::fiche(catalogue.code).rtl;
    const std::string signes = de_droite ? sens_lecture::retourner(avant) : std::string(avant);
    // A lone sign with no translation, such as an arrow, is turned as a whole for a language read
    // from right to left.
    if (!traduction && de_droite && nb_caracteres(texte) == 1) return sens_lecture::retourner(texte);
    if (!traduction) return signes + std::string(texte.substr(avant.size()));
    const bool esperluette = texte.find("&&") != texte.npos;
    return signes + (esperluette ? remplacer(*traduction, "&", "&&") : *traduction) + std::string(apres);
}

// Knows three forms: none, "g", and a point with 0 to 19 decimals before an f. ".2f" gives 2;
// ".20f" gives nothing, and remplir then gives up the whole text.
std::optional<std::string> ecrire_champ(const Value& valeur, std::string_view format) {
    if (format.empty()) return valeur.texte();
    if (format == "g") return affichage::quantite(valeur.reel(), 6);
    if (format.starts_with('.') && format.ends_with('f'))
        if (const auto decimales = lire_entier(format.substr(1, format.size() - 2));
            decimales && *decimales >= 0 && *decimales < 20)
            return affichage::montant(valeur.reel(), static_cast<int>(*decimales));
    return {};
}

/// Nothing when a field is unknown or a brace stands alone.
std::optional<std::string> remplir(std::string_view texte, ChampsTr champs) {
    std::string resultat;
    for (std::size_t i = 0; i < texte.size(); ++i) {
        const char c = texte[i];
        if (c != '{' && c != '}') {
            resultat += c;
            continue;
        }
        // Tested before fields: a doubled brace stands for one. With nom = Ana, "{{{nom}}}" gives
        // "{Ana}".
        if (i + 1 < texte.size() && texte[i + 1] == c) {
            resultat += c;
            ++i;
            continue;
        }
        const std::size_t fin = texte.find('}', i);
        if (c == '}' || fin == texte.npos) return {};
        const auto champ = texte.substr(i + 1, fin - i - 1);
        // In "{montant:.2f}" the name is "montant" and the format ".2f"; without a colon the name
        // is the whole field and the format is empty.
        const auto nom = champ.substr(0, champ.find(':'));
        const auto it = std::find_if(champs.begin(), champs.end(), [&](const auto& f) { return f.nom == nom; });
        if (it == champs.end()) return {};
        const auto ecrit = ecrire_champ(it->valeur, nom.size() == champ.size() ? "" : champ.substr(nom.size() + 1));
        if (!ecrit) return {};
        resultat += *ecrit;
        // Goes on after the closing brace. The value just written is not read again, so braces
        // inside it stay as they are.
        i = fin;
    }
    return resultat;
}

/// Null where there is nothing to translate.
CataloguePartage lire(const std::atomic<CataloguePartage>& catalogue, const std::atomic<bool>& vide) {
    // The flag and the pointer are not read as one. During a change of language, a reader may get
    // no catalogue or an empty one, and traduire takes both as nothing to translate.
    return vide.load(std::memory_order_relaxed) ? nullptr : catalogue.load();
}
CataloguePartage de_l_interface() {
    return lire(etat().interface, etat().interface_vide);
}
CataloguePartage de_l_impression() {
    return lire(etat().impression, etat().impression_vide);
}

std::string traduire(const Catalogue* catalogue, std::string_view texte) {
    // Collects the text as the code gives it, note included, since that is the key a catalogue
    // needs.
    if (collecte_active() && !texte.empty()) collecter(texte);
    return texte.empty() || !catalogue || catalogue->vide() ? sans_le_sens(texte) : chercher(*catalogue, texte);
}

// When the translation names a field that the caller doesn't give, say {name} for {nom}, the
// French text is filled instead. If that fails too, it is returned with its braces.
std::string traduire(const Catalogue* catalogue, std::string_view texte, ChampsTr champs) {
    const std::string traduit = traduire(catalogue, texte);
    if (auto rempli = remplir(traduit, champs)) return *rempli;
    if (traduit != texte) LOG.avertir("Traduction [%s] aux champs incorrects : %r", {catalogue->code, texte});
    return remplir(texte, champs).value_or(std::string(texte));
}

void publier(CataloguePartage interface, CataloguePartage impression) {
    Etat& e = etat();
    {
        const std::lock_guard verrou(e.mutex);
        // The next Portee in another language reads its files afresh. Those alive keep the
        // catalogue they hold.
        e.autres.clear();
    }
    // Both flags are taken before the moves below, which leave the parameters null.
    e.interface_vide = interface->vide();
    e.impression_vide = impression->vide();
    e.interface = std::move(interface);
    e.impression = std::move(impression);
}

/// Both catalogues, one object when the languages are equal.
void charger(const std::string& interface, const std::string& impression) {
    const auto lire = [](const std::string& code) {
        return std::make_shared<const Catalogue>(code, langues::charger_catalogue(code));
    };
    const auto premier = lire(interface);
    // One shared object spares a second reading, and tr_libelle_impression compares the two
    // pointers to know that the languages are the same.
    publier(premier, impression == interface ? premier : lire(impression));
}

// A missing file is normal and gives nothing without a word. Broken JSON, or JSON that is no
// object, is logged and then counts as missing; the throw below only leads to that same log line.
std::optional<Json> lire_json(const std::filesystem::path& chemin, std::string_view avertissement) {
    try {
        const auto contenu = fichiers::lire(chemin);
        if (!contenu) return {};
        Json json = Json::parse(*contenu);
        if (json.is_object()) return json;
        throw std::runtime_error("not an object");
    } catch (const std::exception&) {
        LOG.exception(Journal::AVERTISSEMENT, avertissement, {fichiers::en_texte(chemin)});
        return {};
    }
}

/// Keeps the entries whose translation, found by `valeur`, is a text with something in it.
template <typename Lecture>
Textes textes_de(const std::optional<Json>& json, Lecture valeur) {
    Textes textes;
    if (!json || !json->contains("textes") || !(*json)["textes"].is_object()) return textes;
    for (const auto& [source, entree] : (*json)["textes"].items())
        if (const Json* traduction = valeur(entree); traduction && traduction->is_string())
            if (auto texte = traduction->template get<std::string>(); !rogner(texte).empty())
                textes.emplace_back(source, std::move(texte));
    return textes;
}

bool ouvre_le_coeur(char32_t c) {
    // Must come first: Unicode counts these circled numbers among the numbers, which the last test
    // accepts.
    if (c >= U'①' && c <= U'⑳') return false;  // the pages of a sheet
    // Opening quotes and brackets belong to the text that they open, so they go to the translator
    // with it.
    if (std::u32string_view(U"_&(«\"'[{").find(c) != std::u32string_view::npos) return true;
    const auto categorie = utf8proc_category(static_cast<utf8proc_int32_t>(c));
    return (categorie >= UTF8PROC_CATEGORY_LU && categorie <= UTF8PROC_CATEGORY_LO) ||
           (categorie >= UTF8PROC_CATEGORY_ND && categorie <= UTF8PROC_CATEGORY_NO);
}

}  // namespace

/// The innermost of the calling thread.
static thread_local const langues::Portee* portee = nullptr;

std::string tr(std::string_view texte) {
    // The Portee of the thread comes before the interface. In the other branch the temporary
    // shared pointer lives until the end of the expression, and so keeps the catalogue alive
    // during the whole look-up.
    return portee ? traduire(&portee->catalogue(), texte) : traduire(de_l_interface().get(), texte);
}

std::string tr(std::string_view texte, ChampsTr champs) {
    return portee ? traduire(&portee->catalogue(), texte, champs) : traduire(de_l_interface().get(), texte, champs);
}

std::string tr_valeur(std::string_view nom, std::string_view valeur) {
    // The colon is part of the translated template, so a catalogue can change its spacing or the
    // order of the two.
    return tr("{nom} : {valeur}", {{"nom", nom}, {"valeur", valeur}});
}

std::string tr_impression(std::string_view texte) {
    return traduire(de_l_impression().get(), texte);
}

std::string tr_impression(std::string_view texte, ChampsTr champs) {
    return traduire(de_l_impression().get(), texte, champs);
}

// Speaks the interface's language even inside a Portee, unlike tr.
std::string tr_libelle(std::string_view texte) {
    return traduire(de_l_interface().get(), texte);
}

std::string tr_menu(std::string_view texte) {
    // Only the part before the tab is translated: in "Ouvrir\tCtrl+O" the tab and the keys are put
    // back as they were. Without a tab the whole text is the label.
    const auto libelle = texte.substr(0, texte.find('\t'));
    return tr_libelle(libelle).append(texte.substr(libelle.size()));
}

// The label may already be in the interface's language. Unless the print catalogue knows it as it
// stands, its French source is found first: with an English interface and Spanish print,
// "Customer" goes back to "Client" and comes out as "Cliente".
std::string tr_libelle_impression(std::string_view texte) {
    const auto interface = etat().interface.load(), impression = etat().impression.load();
    if (interface != impression && !interface->vide() && !impression->trouver(texte))
        return tr_impression(interface->source(texte));
    return tr_impression(texte);
}

namespace langues {

const std::vector<Langue>& toutes() {
    // French must stay first: fiche gives the first entry for a code that it doesn't know.
    static const std::vector<Langue> LANGUES = {
        {"fr", "Français", "Français"},
        {"en", a_traduire("Anglais"), "English"},
        {"bm", a_traduire("Bambara"), "Bamanankan"},
        {"wo", "Wolof", "Wolof"},
        {"ha", a_traduire("Haoussa"), "Hausa"},
        {"yo", a_traduire("Yoruba"), "Yorùbá"},
        {"ig", "Igbo", "Igbo"},
        {"ln", a_traduire("Lingala"), "Lingála"},
        {"sw", a_traduire("Swahili"), "Kiswahili"},
        {"zh", a_traduire("Chinois"), "中文", false, false},
        {"ar", a_traduire("Arabe"), "العربية", true},
        {"es", a_traduire("Espagnol"), "Español"},
        {"pt", a_traduire("Portugais"), "Português"},
    };
    return LANGUES;
}

static const Langue& fiche(std::string_view code) {
    const auto it = std::find_if(toutes().begin(), toutes().end(), [&](const Langue& l) { return l.code == code; });
    return it == toutes().end() ? toutes().front() : *it;
}

std::string langue() {
    return portee ? portee->catalogue().code : etat().interface.load()->code;
}

const Langue& langue_courante() {
    return fiche(langue());
}

std::string libelle(std::string_view code) {
    const Langue& l = fiche(code);
    const std::string nom = tr(l.nom);
    // In a French interface English reads "English (Anglais)". The brackets are dropped where they
    // would repeat the name, as for Wolof, or for English in an English interface.
    return nom == l.nom_natif || l.nom == l.nom_natif ? l.nom_natif : l.nom_natif + " (" + nom + ")";
}

bool est_traduite() {
    return !etat().interface_vide;
}

bool est_rtl() {
    // A language read from right to left whose catalogue is empty shows French texts, and so keeps
    // the French direction.
    return est_traduite() && langue_courante().rtl;
}

// Keeps the part before the region: "pt_BR" becomes "pt-br", then "pt". The code "cn" is taken for
// "zh", and an unknown or empty one gives "fr".
std::string normaliser(std::string_view code) {
    std::string court = remplacer(minuscules(rogner(code)), "_", "-");
    court.resize(std::min(court.find('-'), court.size()));
    return fiche(court == "cn" ? "zh" : court).code;
}

// The new catalogue is published before the subscribers are called, so they already read the new
// language. The print language stays as it was.
std::string definir(std::string_view code) {
    const std::string retenu = normaliser(code);
    charger(retenu, langue_impression());
    decltype(Etat::abonnes) abonnes;
    {
        const std::lock_guard verrou(etat().mutex);
        // Called from a copy, without the mutex, so that a subscriber may subscribe or unsubscribe
        // in its turn. One that is removed during the round may still be called.
        abonnes = etat().abonnes;
    }
    for (const auto& [numero, rappel] : abonnes) {
        // A subscriber that throws is logged, and those after it are still told.
        try {
            rappel(retenu);
        } catch (...) {
            LOG.exception(Journal::ERREUR, "Abonné au changement de langue en échec");
        }
    }
    return retenu;
}

// Reads the files again for the same two languages, without telling the subscribers.
void recharger() {
    charger(etat().interface.load()->code, langue_impression());
}

int abonner(std::function<void(const std::string&)> rappel) {
    const std::lock_guard verrou(etat().mutex);
    etat().abonnes.emplace_back(etat().prochain_abonne, std::move(rappel));
    // The number just stored is returned, for desabonner; the increment comes under the same lock,
    // so no two subscribers share one.
    return etat().prochain_abonne++;
}

void desabonner(int numero) {
    const std::lock_guard verrou(etat().mutex);
    std::erase_if(etat().abonnes, [&](const auto& abonne) { return abonne.first == numero; });
}

std::string langue_enregistree() {
    // The user's own choice comes before the language of the installation. Whatever fails on the
    // way leads to French, so the program can start.
    try {
        if (const auto code = FichierIni::lire(fichier_preferences()).valeur("langue", "code")) return normaliser(*code);
        return normaliser(Installation::lire().value_or(Installation{}).langue);
    } catch (...) {
        ignoree("utils.langues");
        return "fr";
    }
}

// Only saves the choice for the next start; definir changes the running language.
void enregistrer(std::string_view code) {
    FichierIni::modifier(fichier_preferences(), [&](FichierIni& ini) { ini.mettre("langue", "code", normaliser(code)); });
}

std::string initialiser() {
    return definir(langue_enregistree());
}

bool imprimable(std::string_view code) {
    const Langue& l = fiche(code);
    return l.imprime && !l.rtl;
}

std::vector<std::string> langues_impression() {
    std::vector<std::string> codes;
    for (const auto& l : toutes())
        if (imprimable(l.code)) codes.push_back(l.code);
    return codes;
}

std::string langue_impression() {
    return etat().impression.load()->code;
}

std::string normaliser_impression(std::string_view code) {
    const std::string retenu = normaliser(code);
    // A language that can't be printed falls back to French: "zh" gives "fr".
    return imprimable(retenu) ? retenu : "fr";
}

std::string definir_impression(std::string_view code) {
    const std::string retenu = normaliser_impression(code);
    const auto interface = etat().interface.load();
    // Uses the interface's own catalogue when the languages are equal, as charger does, because
    // tr_libelle_impression compares the pointers. Subscribers are not told of a print language.
    publier(interface,
            retenu == interface->code ? interface : std::make_shared<const Catalogue>(retenu, charger_catalogue(retenu)));
    return retenu;
}

/// Read once for all threads, until the catalogues are read again.
static CataloguePartage catalogue_de(const std::string& code) {
    Etat& e = etat();
    // The two published catalogues are tried first, without the lock.
    for (const auto* catalogue : {&e.interface, &e.impression})
        if (auto lu = catalogue->load(); lu->code == code) return lu;
    const std::lock_guard verrou(e.mutex);
    auto& connu = e.autres[code];
    // The files are read with the mutex held, so that a second thread asking for the same language
    // waits instead of reading them too. Nothing on that path may call tr, which takes this mutex
    // while texts are being collected. If the reading throws, the slot stays null and the next
    // call tries again.
    if (!connu) connu = std::make_shared<const Catalogue>(code, charger_catalogue(code));
    return connu;
}

// Puts itself in front for this thread and remembers the one before, which the destructor
// restores. Portees must therefore end on the thread that made them, in the reverse order of their
// creation.
Portee::Portee(std::string_view code) : catalogue_(catalogue_de(normaliser(code))), avant_(std::exchange(portee, this)) {}

Portee::~Portee() {
    portee = avant_;
}

std::filesystem::path chemin_catalogue(std::string_view code) {
    return resource_path("locales/" + std::string(code) + ".json");
}

std::filesystem::path chemin_perso(std::string_view code) {
    return user_data_path("config/traductions/" + std::string(code) + ".json");
}

// Here the translation is the entry itself, while charger_perso looks for it in the "traduction"
// field of an object.
Textes charger_livre(std::string_view code) {
    return textes_de(lire_json(chemin_catalogue(code), "Catalogue de langue illisible : %s"),
                     [](const Json& entree) { return &entree; });
}

Textes charger_perso(std::string_view code) {
    return textes_de(lire_json(chemin_perso(code), "Traductions du poste illisibles : %s"), [](const Json& entree) {
        return entree.is_object() && entree.contains("traduction") ? &entree["traduction"] : nullptr;
    });
}

// The user's entries win. A source that is already there gets its new translation in the same
// place, and others go to the end: if "Client" is "Customer" in the shipped texts and "Account" in
// the user's, only "Account" remains.
Textes charger_catalogue(std::string_view code) {
    if (code == "fr") return {};
    Textes textes = charger_livre(code);
    std::unordered_map<std::string, std::size_t> places;
    for (std::size_t i = 0; i < textes.size(); ++i) places.emplace(textes[i].first, i);
    for (auto& [source, traduction] : charger_perso(code)) {
        const auto it = places.find(source);
        if (it != places.end())
            textes[it->second].second = std::move(traduction);
        else
            textes.emplace_back(source, std::move(traduction));
    }
    return textes;
}

// Cuts a text into what comes before the core, the core, and the rest: "① Nom *" gives "① ", "Nom"
// and " *". The parts are views, so the text must outlive them. Without a letter, a digit or an
// opening sign, all of it goes into the first part and the core is empty.
Coeur coeur(std::string_view texte) {
    std::size_t debut = 0;
    while (debut < texte.size()) {
        // Moves on by whole characters, as one may take several bytes in UTF-8.
        const auto caractere = premiers_caracteres(texte.substr(debut), 1);
        if (ouvre_le_coeur(en_points(caractere)[0])) break;
        debut += caractere.size();
    }
    std::string_view noyau = rogner(texte.substr(debut));
    for (const std::string_view marque : {std::string_view("*"), std::string_view("ⓘ")})
        if (noyau.ends_with(marque)) {
            noyau.remove_suffix(marque.size());
            // One mark at most is taken off: "Nom **" keeps its first star in the core.
            break;
        }
    noyau = rogner(noyau);
    // The core begins at `debut` with a sign that is no space, so trimming only shortened its end,
    // and its size tells where the rest starts.
    return {texte.substr(0, debut), noyau, texte.substr(debut + noyau.size())};
}

std::vector<std::string> textes_collectes() {
    const std::lock_guard verrou(etat().mutex);
    return {etat().collecte.begin(), etat().collecte.end()};
}

void ecrire_collecte(const std::filesystem::path& chemin) {
    const auto cible = chemin.empty() ? user_data_path("locales/_collecte.json") : chemin;
    std::set<std::string> textes;
    // Texts from earlier runs are kept, so that several runs add up. A missing file counts as an
    // empty list; a broken one leaves a trace, and the collection goes on with what could be read.
    sans_echec("utils.langues", [&] {
        for (const auto& texte : Json::parse(fichiers::lire(cible).value_or("[]"))) textes.insert(texte.get<std::string>());
    });
    for (auto& texte : textes_collectes()) textes.insert(std::move(texte));
    // The set gives each text once and in sorted order, which keeps the output stable from one run
    // to the next.
    fichiers::ecrire(cible, Json(textes).dump(1));
}

}  // namespace langues

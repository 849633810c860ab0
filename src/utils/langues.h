#pragma once
// The languages of the interface and of printed documents. Texts are written in French in the code; a
// catalogue `locales/<code>.json` maps each to its translation, and what has none shows in French.
//
//     tr("Il reste {n} pièces.", {{"n", n}})        fields: {x}, {x:g}, {x:.2f}; {{ and }} are plain braces
//
// Constant tables hold plain French marked with `a_traduire` and are translated where they are read.

#include "base/row.h"

#include <filesystem>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

using ChampsTr = std::initializer_list<Row::Champ>;

/// A word that other languages have two for says which it is, "Pièce¦document": nobody sees what follows the bar.

/// The text in the language of the calling thread: that of the interface, or of a `langues::Portee`.
std::string tr(std::string_view texte);
std::string tr(std::string_view texte, ChampsTr champs);
/// "Stock : 12", as that language sets its colons.
std::string tr_valeur(std::string_view nom, std::string_view valeur);
/// One label of a widget, and one entry of a menu, whose accelerator follows a tab: always the interface language.
std::string tr_libelle(std::string_view texte);
std::string tr_menu(std::string_view texte);
/// Always the print language.
std::string tr_impression(std::string_view texte);
std::string tr_impression(std::string_view texte, ChampsTr champs);
/// A printed label that may already have been translated for the screen.
std::string tr_libelle_impression(std::string_view texte);

/// Marks a text of a constant table for the catalogues.
constexpr const char* a_traduire(const char* texte) {
    return texte;
}

namespace langues {

struct Langue {
    std::string code;
    std::string nom;        // in French
    std::string nom_natif;  // in itself
    bool rtl = false;
    bool imprime = true;
};

/// In the order in which menus show them.
const std::vector<Langue>& toutes();

/// Of the calling thread.
std::string langue();
const Langue& langue_courante();
/// "English (Anglais)" for who reads French: its own name, and that in the language of the calling thread.
std::string libelle(std::string_view code);
/// Right to left, and translated: a window is then laid out so.
bool est_rtl();
bool est_traduite();
/// The code of a language of the table for "EN_us", "pt-BR", "cn"; French for anything else.
std::string normaliser(std::string_view code);

/// Switches the interface language and returns the code kept. Does not save it.
std::string definir(std::string_view code);
/// Reads the catalogues of both languages again.
void recharger();

/// Called with the new code after each `definir`, until the returned number is given to `desabonner`.
int abonner(std::function<void(const std::string&)> rappel);
void desabonner(int numero);

/// The language of this station in `config/user.ini`, else the installer's, else French.
std::string langue_enregistree();
void enregistrer(std::string_view code);
/// Applies the station's language. Called once, before the first window.
std::string initialiser();

// Print language -----------------------------------------------------------------------------------------

bool imprimable(std::string_view code);
std::vector<std::string> langues_impression();
std::string langue_impression();
std::string normaliser_impression(std::string_view code);
std::string definir_impression(std::string_view code);

// The language of a thread ---------------------------------------------------------------------------------

struct Catalogue;

/// While one lives, `tr` answers in this language on this thread. They nest.
class Portee {
public:
    explicit Portee(std::string_view code);
    ~Portee();
    Portee(const Portee&) = delete;
    Portee& operator=(const Portee&) = delete;

    const Catalogue& catalogue() const { return *catalogue_; }

private:
    std::shared_ptr<const Catalogue> catalogue_;
    const Portee* avant_;
};
/// In the print language.
class PourImpression : public Portee {
public:
    PourImpression() : Portee(langue_impression()) {}
};

// Catalogues ---------------------------------------------------------------------------------------------

using Textes = std::vector<std::pair<std::string, std::string>>;  // French text, translation, in file order

std::filesystem::path chemin_catalogue(std::string_view code);
std::filesystem::path chemin_perso(std::string_view code);
/// The shipped catalogue, the station's own translations, and both merged.
Textes charger_livre(std::string_view code);
Textes charger_perso(std::string_view code);
Textes charger_catalogue(std::string_view code);

struct Coeur {
    std::string_view avant, coeur, apres;  // "✓ Code *": "✓ ", "Code", " *"
};
/// Cuts the decoration off a text; catalogues hold the core.
Coeur coeur(std::string_view texte);

// With VERNALIS_I18N_COLLECTE set, the texts met are collected and written at exit.
std::vector<std::string> textes_collectes();
void ecrire_collecte(const std::filesystem::path& chemin = {});

}  // namespace langues

/*
 * Holds an INI file in memory as sections in order, each a list of keys and raw values. analyser
 * fills it line by line and texte writes it back; modifier joins the two around a change. Values
 * stay raw, with "%" doubled: mettre doubles it and valeur undoes it, and texte, drapeau, entier
 * and liste read through valeur. Section names are compared exactly, keys without regard to case.
 */
#include "base/ini.h"

#include "base/encodage.h"
#include "base/fichiers.h"
#include "base/nombres.h"
#include "base/textes.h"

#include <algorithm>

FichierIni FichierIni::analyser(std::string_view texte) {
    FichierIni ini;
    // Points to the section being filled and is taken anew at each header, the one place here
    // where the list of sections grows.
    Section* section = nullptr;
    int numero = 0;
    for (const auto& ligne_brute : decouper(texte, "\n")) {
        ++numero;
        const std::string_view ligne = rogner(ligne_brute);
        const auto refuser = [&] { throw IniIllisible(numero, ligne); };
        if (ligne.empty() || ligne[0] == '#' || ligne[0] == ';') continue;
        if (ligne[0] == '[') {
            // Three characters at least, so that "[]" with its empty name is refused.
            if (ligne.back() != ']' || ligne.size() < 3) refuser();
            const auto nom = ligne.substr(1, ligne.size() - 2);
            // obtenir would return the existing section and mix the two, so a repeated name is
            // refused first.
            if (ini.trouver(nom)) refuser();
            section = &ini.obtenir(nom);
            continue;
        }
        // The first of the two signs separates: "dossier = C:\data" is cut at "=", and the colon
        // stays in the value. A key before any section, or an empty key, is refused.
        const std::size_t egal = ligne.find_first_of("=:");
        if (!section || egal == ligne.npos || egal == 0) refuser();
        std::string cle = minuscules(rogner(ligne.substr(0, egal)));
        // Keys are in lower case by now, so "Port" and "port" in one section count as a repeat.
        if (std::any_of(section->cles.begin(), section->cles.end(), [&](const auto& c) { return c.first == cle; })) refuser();
        section->cles.emplace_back(std::move(cle), rogner(ligne.substr(egal + 1)));
    }
    return ini;
}

FichierIni FichierIni::lire(const std::filesystem::path& chemin) {
    // A missing file reads as an empty one, so modifier can create it.
    return analyser(encodage::en_utf8(fichiers::lire(chemin).value_or("")));
}

void FichierIni::modifier(const std::filesystem::path& chemin, const std::function<void(FichierIni&)>& changement) {
    FichierIni ini;
    try {
        ini = lire(chemin);
    } catch (const IniIllisible&) {
        // An unreadable file is moved aside and not overwritten, and the change then starts from
        // nothing. If the move fails it throws, and nothing is written.
        auto ecarte = chemin;
        ecarte += ".illisible";
        std::filesystem::rename(chemin, ecarte);
    }
    changement(ini);
    fichiers::ecrire(chemin, ini.texte());
}

const FichierIni::Section* FichierIni::trouver(std::string_view nom) const {
    const auto it = std::find_if(sections_.begin(), sections_.end(), [&](const Section& s) { return s.nom == nom; });
    return it == sections_.end() ? nullptr : &*it;
}

FichierIni::Section& FichierIni::obtenir(std::string_view nom) {
    // trouver is const and so is its result; this method is not, so taking the const away is
    // allowed.
    if (const Section* section = trouver(nom)) return const_cast<Section&>(*section);
    return sections_.emplace_back(Section{std::string(nom), {}});
}

const std::string* FichierIni::chercher(std::string_view section, std::string_view cle) const {
    if (const Section* s = trouver(section))
        for (const auto& [nom, brute] : s->cles)
            if (egal_sans_casse(nom, cle)) return &brute;
    return nullptr;
}

std::vector<std::string> FichierIni::sections() const {
    std::vector<std::string> noms;
    for (const auto& section : sections_) noms.push_back(section.nom);
    return noms;
}

std::vector<std::string> FichierIni::cles(std::string_view section) const {
    std::vector<std::string> noms;
    if (const Section* s = trouver(section))
        for (const auto& [nom, brute] : s->cles) noms.push_back(nom);
    return noms;
}

std::optional<std::string> FichierIni::valeur(std::string_view section, std::string_view cle) const {
    const std::string* brute = chercher(section, cle);
    // "50%%" in the file reads as "50%".
    return brute ? std::optional(remplacer(*brute, "%%", "%")) : std::nullopt;
}

std::string FichierIni::brut(std::string_view section, std::string_view cle) const {
    const std::string* brute = chercher(section, cle);
    // The value as the file has it, "%%" included; a missing key and an empty value look the same
    // here.
    return brute ? *brute : "";
}

std::string FichierIni::texte(std::string_view section, std::string_view cle, std::string_view defaut) const {
    return valeur(section, cle).value_or(std::string(defaut));
}

bool FichierIni::drapeau(std::string_view section, std::string_view cle, bool defaut) const {
    // Case does not matter. A word in neither list, like an empty value, gives the default.
    const std::string mot = minuscules(texte(section, cle));
    for (const char* vrai : {"1", "yes", "true", "on"})
        if (mot == vrai) return true;
    for (const char* faux : {"0", "no", "false", "off"})
        if (mot == faux) return false;
    return defaut;
}

std::optional<int> FichierIni::entier(std::string_view section, std::string_view cle) const {
    const auto n = lire_entier(texte(section, cle));
    // A number too large for an int changes in the cast and gives nothing: 3000000000 would become
    // -1294967296.
    return n && *n == static_cast<int>(*n) ? std::optional(static_cast<int>(*n)) : std::nullopt;
}

std::vector<std::string> FichierIni::liste(std::string_view section, std::string_view cle) const {
    std::vector<std::string> elements;
    // Empty pieces are dropped, so "a, ,b," gives a and b.
    for (const auto& morceau : decouper(texte(section, cle), ","))
        if (const auto element = rogner(morceau); !element.empty()) elements.emplace_back(element);
    return elements;
}

void FichierIni::mettre(std::string_view section, std::string_view cle, std::string_view valeur) {
    // A line end inside a value would become lines of their own, and so other keys.
    const std::string brute = remplacer(remplacer(remplacer(rogner(valeur), "\r", " "), "\n", " "), "%", "%%");
    Section& s = obtenir(section);
    // A known key keeps its place and spelling and changes only its value; a new one goes to the
    // end of its section, in lower case.
    for (auto& [nom, ancienne] : s.cles)
        if (egal_sans_casse(nom, cle)) {
            ancienne = brute;
            return;
        }
    s.cles.emplace_back(minuscules(cle), brute);
}

void FichierIni::retirer(std::string_view section, std::string_view cle) {
    // Tested first because obtenir would create the missing section.
    if (trouver(section)) std::erase_if(obtenir(section).cles, [&](const auto& c) { return egal_sans_casse(c.first, cle); });
}

void FichierIni::vider(std::string_view section) {
    // The section itself stays, and is created when it was missing.
    obtenir(section).cles.clear();
}

std::string FichierIni::texte() const {
    std::string sortie;
    for (const auto& section : sections_) {
        sortie += "[" + section.nom + "]\n";
        // An empty value leaves no blank after "=", and analyser reads it back as empty. Comments
        // are dropped at reading, so a file that goes through modifier comes out without them.
        for (const auto& [cle, brute] : section.cles) sortie += brute.empty() ? cle + " =\n" : cle + " = " + brute + "\n";
        sortie += "\n";
    }
    return sortie;
}

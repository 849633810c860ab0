#include "ui/outils/fiche_saisie.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <cmath>

namespace fiche {

bool est_nombre(const ChampDef& champ) {
    return champ.genre == ChampDef::ENTIER || champ.genre == ChampDef::NOMBRE || champ.genre == ChampDef::MONTANT;
}

ChampDef completer(const ChampDef& champ, const ModelDef& modele) {
    ChampDef complet = champ;
    const ColonneDef* colonne = modele.colonne(champ.colonne);
    if (!colonne) {
        if (!complet.parts) complet.parts = 12;
        return complet;
    }
    if (!*complet.libelle) complet.libelle = colonne->titre.c_str();
    complet.obligatoire = colonne->est_obligatoire();
    if (champ.genre == ChampDef::SELON_MODELE) {
        switch (colonne->sorte) {
            case Sorte::NOMBRE: complet.genre = ChampDef::NOMBRE; break;
            case Sorte::ENTIER: complet.genre = ChampDef::ENTIER; break;
            case Sorte::DRAPEAU: complet.genre = ChampDef::COCHE; break;
            case Sorte::DATE: complet.genre = ChampDef::DATE; break;
            case Sorte::INSTANT: complet.genre = ChampDef::INSTANT; break;
            case Sorte::REFERENCE:
            case Sorte::CLE: complet.genre = ChampDef::CHOIX; break;
            default: complet.genre = colonne->largeur ? ChampDef::TEXTE : ChampDef::NOTE;
        }
        if (const auto* entrees = colonne->entrees()) {
            complet.genre = ChampDef::CHOIX;
            complet.entrees = *entrees;
        }
    }
    if (complet.genre == ChampDef::INSTANT) complet.affiche = true;  // written by the program, never typed
    if (est_nombre(complet) && complet.si_vide.est_null() && !colonne->nullable) complet.si_vide = 0;
    if (!complet.parts) {
        // A code is short; a name is long, and takes what its row leaves.
        const bool long_texte = complet.genre == ChampDef::TEXTE && (!colonne->largeur || colonne->largeur > 60);
        complet.extensible = long_texte;
        complet.parts = complet.genre == ChampDef::NOTE                             ? 12
                        : long_texte || complet.genre == ChampDef::CHOIX            ? 6
                        : complet.genre == ChampDef::TEXTE && colonne->largeur > 20 ? 6
                                                                                    : 4;
    }
    return complet;
}

std::string afficher(const ChampDef& champ, const Value& valeur) {
    const std::string texte = valeur.texte();
    if (champ.genre == ChampDef::INSTANT) return fmt_date(texte, true);
    if (!est_nombre(champ)) return texte;
    const auto x = lire_reel(texte);
    if (!x) return texte;
    if (*x == 0 && champ.sans_zero) return {};
    const std::string nombre = affichage::quantite(*x, 6);  // as many decimals as the base keeps
    return champ.genre == ChampDef::MONTANT ? nombre : remplacer(nombre, affichage::FINE, "");
}

Lecture lire(const ChampDef& champ, std::string_view texte) {
    texte = rogner(texte);
    if (texte.empty()) return {champ.si_vide, {}};
    if (!est_nombre(champ)) return {texte, {}};
    const auto x = champ.genre == ChampDef::MONTANT ? affichage::lire_montant(texte) : lire_saisie(texte);
    if (!x || std::abs(*x) >= 1e15) return {{}, tr("La valeur doit être numérique.")};
    if (champ.genre != ChampDef::ENTIER) return {*x, {}};
    if (champ.exact && *x != std::trunc(*x)) return {{}, tr("La valeur doit être un nombre entier.")};
    return {static_cast<std::int64_t>(*x), {}};
}

Value intacte(const ChampDef& champ, const Value& valeur) {
    if (champ.genre == ChampDef::CHOIX || champ.genre == ChampDef::INSTANT) return valeur;
    if (champ.genre == ChampDef::COCHE) return valeur.vrai() ? 1 : 0;
    return lire(champ, afficher(champ, valeur)).valeur;
}

}  // namespace fiche

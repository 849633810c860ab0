/*
 * Settles the case where another station stored changes to a record while the user was editing it.
 * `enregistrer` writes under the guard of `LignesLues`; when that throws `LignesChangees`,
 * `remplacer` lists the other station's lines and asks whose are to stand. The other `remplacer`
 * asks the same about the columns of a single row. Both call `modeles::nommer` before `en_clair`,
 * which reads the names it adds.
 */
#include "ui/outils/fiche_changee.h"

#include "base/textes.h"
#include "ui/outils/cellules.h"
#include "ui/outils/question_choix.h"
#include "utils/langues.h"

namespace fiche_changee {
namespace {

/// "Famille : Boissons", of a row whose references `modeles::nommer` has named.
std::string en_clair(const ModelDef& modele, const Row& ligne, const std::string& colonne, const std::string& titre) {
    const ColonneDef& def = modele.declaree(colonne);
    const Value& nom = ligne[modeles::nom_de(colonne)];
    const auto* entrees = def.entrees();
    // Without entries this is only a placeholder, and the test of `entrees` below keeps it from
    // being compared.
    const auto entree = entrees ? std::ranges::find(*entrees, ligne[colonne], &EntreeDef::valeur) : EntreesDef::const_iterator();
    const Cellule& cellule = def.sorte == Sorte::DRAPEAU ? cellule::oui_non
                             : def.sorte == Sorte::DATE  ? cellule::date
                             : def.est_nombre()          ? cellule::nombre
                                                         : cellule::texte;
    // The name of a referenced row comes first, then the label of a declared entry, then the value
    // formatted by its kind.
    const std::string valeur = !nom.est_vide()                       ? nom.texte()
                               : entrees && entree != entrees->end() ? tr(entree->libelle)
                                                                     : cellule.texte(ligne, colonne);
    return tr_valeur(titre, valeur);
}

bool demander(wxWindow* parent, const std::string& siennes) {
    return demander_entre(parent, "Fiche modifiée ailleurs",
                          tr("Pendant que vous modifiiez cette fiche, un autre poste y a enregistré :") + "\n" + siennes,
                          {.faire = "Mettre ma saisie à la place", .laisser = "Garder la sienne"});
}

}  // namespace

bool remplacer(wxWindow* parent, DatabaseWorker& db, const ModelDef& modele, const Row& siennes,
               const std::function<std::string(const std::string& colonne)>& titre) {
    // A copy, as `nommer` adds names to the rows it is given.
    std::vector<Row> ligne = {siennes};
    std::vector<std::string> colonnes;
    for (const auto& [colonne, valeur] : siennes) colonnes.push_back(colonne);
    modeles::nommer(db, modele, colonnes, ligne);
    std::string liste;
    for (const std::string& colonne : colonnes) liste += "\n  •  " + en_clair(modele, ligne.front(), colonne, titre(colonne));
    return demander(parent, liste);
}

bool remplacer(wxWindow* parent, DatabaseWorker& db, const LignesChangees& changees) {
    constexpr std::size_t MONTREES = 8;
    const ModelDef& modele = changees.liste.modele;
    const auto colonnes = changees.liste.colonnes();
    std::vector<std::string> dites;
    const auto dire = [&](std::vector<Row> lignes, bool retirees) {
        // Cut before naming, so that no names are sought for rows that will not be shown.
        lignes.resize(std::min(lignes.size(), MONTREES));
        modeles::nommer(db, modele, colonnes, lignes);
        for (const Row& ligne : lignes) {
            std::vector<std::string> valeurs;
            for (const std::string& colonne : colonnes)
                if (!ligne.est_vide(colonne) && ligne[colonne] != modele.declaree(colonne).defaut)
                    valeurs.push_back(en_clair(modele, ligne, colonne, modele.titre(colonne)));
            const std::string dite = joindre(valeurs, ", ");
            dites.push_back(retirees ? tr("Retiré : {ligne}", {{"ligne", dite}}) : dite);
        }
    };
    dire(changees.siennes, false);
    dire(changees.retirees, true);
    // The sizes of both lists count too, as `dire` has already cut them: 10 changed lines give
    // only 8 texts, yet need the "…". With 5 changed and 5 removed, the 5 changed and 3 removed
    // are shown.
    if (dites.size() > MONTREES || changees.siennes.size() > MONTREES || changees.retirees.size() > MONTREES) {
        dites.resize(std::min(dites.size(), MONTREES));
        dites.emplace_back("…");
    }
    return demander(parent, "\n" + tr(changees.liste.titre) + "\n  •  " + joindre(dites, "\n  •  "));
}

bool enregistrer(wxWindow* parent, LignesLues& lues, BaseModel& fiche, const std::function<void()>& ecrire) {
    while (true) try {
            // `ecrire` may run again on a later turn, so it must bear being repeated.
            return lues.proteger(fiche, [&] {
                ecrire();
                return true;
            });
        } catch (const LignesChangees& changees) {
            // `garder` is asked only when the user declines to replace. Either one returning true
            // leads to another try; false from both gives up the save.
            if (!remplacer(parent, fiche.db(), changees) && !lues.garder(changees)) return false;
        }
}

}  // namespace fiche_changee

#include "db/lignes_lues.h"

#include "db/lectures_groupees.h"
#include "utils/langues.h"

namespace {

const Value& cle_parente(const ListeDeLignes& liste, const BaseModel& fiche) {
    return liste.modele.declaree(liste.parent).sorte == Sorte::CLE ? fiche.cle() : fiche[fiche.def().code];
}

Question question(const ListeDeLignes& liste, const BaseModel& fiche) {
    return {"SELECT * FROM " + liste.modele.table + " WHERE " + liste.parent + " = ? ORDER BY " + liste.modele.pk,
            {cle_parente(liste, fiche)}};
}

/// By what people wrote in them: a list that is written again has other keys.
std::map<std::string, const Row*> par_contenu(const ListeDeLignes& liste, const std::vector<Row>& lignes) {
    std::map<std::string, const Row*> contenus;
    const auto colonnes = liste.colonnes();
    for (const Row& ligne : lignes) {
        std::string contenu;
        for (const std::string& colonne : colonnes) contenu += ligne.texte(colonne) + '\n';
        contenus.emplace(std::move(contenu), &ligne);
    }
    return contenus;
}

}  // namespace

std::vector<std::string> ListeDeLignes::colonnes() const {
    std::vector<std::string> colonnes;
    for (const ColonneDef& c : modele.colonnes)
        if (c.nom != parent && c.nom != "ordre" && c.nom != "numero_ligne" && c.sorte != Sorte::INSTANT) colonnes.push_back(c.nom);
    return colonnes;
}

LignesChangees::LignesChangees(const ListeDeLignes& liste_, std::vector<Row> siennes_, std::vector<Row> retirees_)
    : FicheChangee(tr("Un autre poste vient de modifier cette fiche."), {}),
      liste(liste_),
      siennes(std::move(siennes_)),
      retirees(std::move(retirees_)) {}

void LignesLues::lire(const std::vector<ListeDeLignes>& listes, const BaseModel& fiche) {
    lues_.clear();
    if (fiche.est_nouveau() || listes.empty()) return;
    const LecturesGroupees ensemble(fiche.db());
    std::vector<Question> questions;
    for (const ListeDeLignes& liste : listes) questions.push_back(question(liste, fiche));
    fiche.db().prevoir(questions);
    for (std::size_t i = 0; i < listes.size(); ++i) lues_.push_back({&listes[i], fiche.db().fetch_all(questions[i])});
}

bool LignesLues::proteger(BaseModel& fiche, const std::function<bool()>& ecrire) {
    if (lues_.empty() || fiche.est_nouveau()) return ecrire();
    DatabaseWorker& db = fiche.db();
    const ModelDef& def = fiche.def();
    return db.bloc([&] {
        // Two who change nothing but lines wait for one another as well.
        db.tenir(def.table, def.code, def.pk + " = ?", {fiche.cle()});
        std::vector<std::vector<Row>> avant;
        for (const Lue& lue : lues_) avant.push_back(db.fetch_all(question(*lue.liste, fiche)));
        if (!ecrire()) return false;
        for (std::size_t i = 0; i < lues_.size(); ++i) {
            Lue& lue = lues_[i];
            if (avant[i] == lue.lignes) continue;
            const auto ecrites = db.fetch_all(question(*lue.liste, fiche));
            const auto lues = par_contenu(*lue.liste, lue.lignes), la = par_contenu(*lue.liste, avant[i]),
                       apres = par_contenu(*lue.liste, ecrites);
            std::vector<Row> siennes, retirees;
            for (const auto& [contenu, ligne] : la)
                if (!lues.contains(contenu) && !apres.contains(contenu)) siennes.push_back(*ligne);
            for (const auto& [contenu, ligne] : lues)
                if (!la.contains(contenu) && apres.contains(contenu)) retirees.push_back(*ligne);
            if (siennes.empty() && retirees.empty()) continue;
            lue.lignes = std::move(avant[i]);  // the user knows of them from now on
            throw LignesChangees(*lue.liste, std::move(siennes), std::move(retirees));
        }
        return true;
    });
}

void LignesLues::rendre(const BaseModel& fiche) const {
    for (const auto& [liste, lignes] : lues_)
        for (Row ligne : lignes) {
            ligne.retirer(liste->modele.pk);
            // What a line names may be gone as well.
            fiche.db().noter(liste->modele.table, ligne.mettre(liste->parent, cle_parente(*liste, fiche)));
        }
}

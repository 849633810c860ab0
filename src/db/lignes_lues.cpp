/*
 * Finds out whether two stations have written the same lines under a record, by comparing three
 * states: the lines as `lire` read them, as they stand just before this station writes, and as it
 * leaves them. `proteger` takes the second and third around the caller's `ecrire`, in one block,
 * and `comparer` puts back what only the other station changed or throws `LignesChangees`. Before
 * it throws, it updates what counts as read, so that the same save passes next time. `garder`
 * changes the outcome of that next save, and `rendre` writes the lines under a record that is made
 * again.
 */
#include "db/lignes_lues.h"

#include "db/acte_libre.h"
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

// The line break after each value keeps "ab", "c" apart from "a", "bc".
std::string en_texte(const Row& ligne, const std::vector<std::string>& colonnes) {
    std::string texte;
    for (const std::string& colonne : colonnes) texte += ligne.texte(colonne) + '\n';
    return texte;
}

using Lignes = std::map<std::string, const Row*>;

/// By their keys; without any, by all that people wrote in them: a list that is written again has other numbers.
Lignes ranger(const ListeDeLignes& liste, const std::vector<Row>& lignes) {
    auto cles = liste.cles();
    if (cles.empty()) cles = liste.colonnes();
    Lignes rangees;
    // The map points into `lignes`, which must outlive it. Of two rows with the same text, the
    // first stays.
    for (const Row& ligne : lignes) rangees.emplace(en_texte(ligne, cles), &ligne);
    return rangees;
}

}  // namespace

std::vector<std::string> ListeDeLignes::colonnes() const {
    std::vector<std::string> colonnes;
    for (const ColonneDef& c : modele.colonnes)
        if (c.nom != parent && c.nom != "ordre" && c.nom != "numero_ligne" && c.sorte != Sorte::INSTANT)
            colonnes.push_back(c.nom);
    return colonnes;
}

std::vector<std::string> ListeDeLignes::cles() const {
    if (modele.colonne("numero_ligne")) return {};
    auto cles = colonnes();
    // A key is made of required columns that aren't of the kind NOMBRE: a changed quantity is then
    // a change of the same line, not another line.
    std::erase_if(cles, [this](const std::string& nom) {
        const ColonneDef& c = modele.declaree(nom);
        return !c.est_obligatoire() || c.sorte == Sorte::NOMBRE;
    });
    return cles;
}

LignesChangees::LignesChangees(const ListeDeLignes& liste_, std::vector<Row> siennes_, std::vector<Row> retirees_)
    : FicheChangee(tr("Un autre poste vient de modifier cette fiche."), {}),
      liste(liste_),
      siennes(std::move(siennes_)),
      retirees(std::move(retirees_)) {}

void LignesLues::lire(const std::vector<ListeDeLignes>& listes, const BaseModel& fiche) {
    lues_.clear();
    // With `lues_` left empty, `proteger` runs `ecrire` without comparing anything.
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
    return db.bloc([&] {
        // Two who change nothing but lines wait for one another as well.
        db.tenir(fiche.def().table, fiche.def().code, fiche.def().pk + " = ?", {fiche.cle()});
        // Read once the record is held and before `ecrire` runs: afterwards the other station's
        // lines could no longer be told from ours.
        std::vector<std::vector<Row>> avant;
        for (const Lue& lue : lues_) avant.push_back(db.fetch_all(question(*lue.liste, fiche)));
        if (!ecrire()) return false;
        for (std::size_t i = 0; i < lues_.size(); ++i)
            if (avant[i] != lues_[i].lignes || !lues_[i].gardees.empty()) comparer(fiche, lues_[i], std::move(avant[i]));
        return true;
    });
}

/// `avant`: as they were when this station began to write.
void LignesLues::comparer(BaseModel& fiche, Lue& lue, std::vector<Row> avant) const {
    DatabaseWorker& db = fiche.db();
    const ListeDeLignes& liste = *lue.liste;
    const auto ecrites = db.fetch_all(question(liste, fiche));
    const Lignes lues = ranger(liste, lue.lignes), siennes = ranger(liste, avant), notres = ranger(liste, ecrites);
    const auto colonnes = liste.colonnes();
    const auto dans = [](const Lignes& lignes, const std::string& cle) {
        const auto it = lignes.find(cle);
        return it == lignes.end() ? nullptr : it->second;
    };
    const auto pareilles = [&](const Row* a, const Row* b) {
        return a && b ? en_texte(*a, colonnes) == en_texte(*b, colonnes) : a == b;
    };
    // A line that this station alone has added is in neither of the two, so it stays as written.
    std::set<std::string> cles;
    for (const Lignes* lignes : {&lues, &siennes})
        for (const auto& [cle, ligne] : *lignes) cles.insert(cle);
    const bool distinctes = !liste.cles().empty();
    std::vector<Row> changees, retirees;
    for (const std::string& cle : cles) {
        const Row *lu = dans(lues, cle), *sienne = dans(siennes, cle), *notre = dans(notres, cle);
        const bool gardee = lue.gardees.contains(cle);
        // Say a line was read as 5 and the other station made it 7. If we wrote 7 too, there is
        // nothing to do; if we left 5, the 7 is put back below; if we wrote 6, it goes into
        // `changees`. A line in `gardees` is looked at even when `sienne` equals `lu`, since the
        // throw has made them equal.
        if (pareilles(sienne, notre) || (!gardee && pareilles(sienne, lu))) continue;
        if (distinctes && (gardee || pareilles(notre, lu))) {  // this station has nothing to say there
            const ActeLibre acte;
            if (notre) db.delete_from(liste.modele.table, liste.modele.pk + " = ?", {(*notre)[liste.modele.pk]});
            if (!sienne) continue;
            Row rendue = *sienne;
            // The row is inserted anew, so it goes without its old key.
            rendue.retirer(liste.modele.pk);
            db.insert(liste.modele.table, rendue.mettre(liste.parent, cle_parente(liste, fiche)));
        } else if (sienne) {
            changees.push_back(*sienne);
        } else {
            // `lu` can't be null here: the key comes from `lues` or `siennes`, and `sienne` is
            // null.
            retirees.push_back(*lu);
        }
    }
    if (changees.empty() && retirees.empty()) return;
    // The user knows of these from now on.
    if (distinctes) {
        // Only lines that both stations changed are now known in the other's state. One that the
        // other alone changed keeps its old `lu`, so the next save puts it back again. The rows
        // are copied first, because `lues` points into `lue.lignes`.
        std::vector<Row> connues;
        for (const std::string& cle : cles) {
            const Row *lu = dans(lues, cle), *sienne = dans(siennes, cle);
            const bool dite = !pareilles(sienne, lu) && !pareilles(dans(notres, cle), lu);
            if (const Row* connue = dite ? sienne : lu) connues.push_back(*connue);
        }
        lue.lignes = std::move(connues);
    } else {
        lue.lignes = std::move(avant);
    }
    throw LignesChangees(liste, std::move(changees), std::move(retirees));
}

bool LignesLues::garder(const LignesChangees& changees) {
    // The keys are built as `ranger` builds them, or `comparer` wouldn't find them in `gardees`.
    // The list is recognised by its address.
    const auto cles = changees.liste.cles();
    for (Lue& lue : lues_)
        if (lue.liste == &changees.liste)
            for (const auto* lignes : {&changees.siennes, &changees.retirees})
                for (const Row& ligne : *lignes) lue.gardees.insert(en_texte(ligne, cles));
    return !cles.empty();
}

void LignesLues::rendre(const BaseModel& fiche) const {
    for (const Lue& lue : lues_)
        for (Row ligne : lue.lignes) {
            // `ligne` is a copy, so what was read stays whole. It loses its own key and takes that
            // of the new parent.
            ligne.retirer(lue.liste->modele.pk);
            // What a line names may be gone as well.
            fiche.db().noter(lue.liste->modele.table, ligne.mettre(lue.liste->parent, cle_parente(*lue.liste, fiche)));
        }
}

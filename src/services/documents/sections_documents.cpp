/*
 * Adds, renames, removes and moves the titles of a stored document, and works out the subtotals of
 * their groups. Each change opens a block and builds a `Plan`, which makes its checks and reads
 * the lines. The change then rearranges them in memory, and `ranger` checks the nesting and stores
 * the new order; a renaming, which moves nothing, does without it. Subtotals are apart from this:
 * they are reckoned from the lines that are handed over and touch no database.
 */
#include "services/documents/sections_documents.h"

#include "base/textes.h"
#include "db/query_builder.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/regles_documents.h"
#include "services/droits/acte.h"
#include "services/postes/verrous.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace sections_documents {

bool acceptees(std::string_view type_document) {
    return type_document == "FACTURE_VENTE" || type_document == "DEVIS_PROFORMA";
}

namespace {

using Lignes = std::vector<Row>;
using Position = Lignes::difference_type;

int niveau(const Row& ligne) {
    return static_cast<int>(ligne.entier("niveau_section"));
}
int fin(const Row& ligne) {
    return static_cast<int>(ligne.entier("fin_section"));
}
bool est_composant(const Row& ligne) {
    return !ligne.est_vide("ligne_parent_id");
}

[[noreturn]] void refuser(const std::string& message) {
    throw ErreurMetier(message);
}

/// Refuses titles that are not nested as they should.
void verifier_structure(const Lignes& lignes) {
    // A line that closes level 1 closes an open level 2 with it. After a title 1, a title 2 and a
    // closing 1, `ouvert` is 0 again, so that a title 2 coming next is refused: 2 > 0 + 1.
    int ouvert = 0;  // the deepest open level
    for (const Row& ligne : lignes) {
        if (fin(ligne)) {
            if (fin(ligne) > ouvert) refuser(tr("Cette clôture ne correspond à aucun groupe ouvert."));
            ouvert = fin(ligne) - 1;
        } else if (niveau(ligne)) {
            if (niveau(ligne) > ouvert + 1) refuser(tr("Ajoutez une section avant une sous-section."));
            ouvert = niveau(ligne);
        }
    }
}

std::string lire_titre(const std::string& titre) {
    const std::string texte(rogner(titre));
    // The blanks at both ends are gone by now, so a title made of blanks alone counts as empty.
    if (texte.empty() || nb_caracteres(texte) > 200 || texte.find_first_of("\r\n") != texte.npos)
        refuser(tr("Le titre doit contenir de 1 à 200 caractères sur une ligne."));
    return texte;
}

/// The lines of one document while its titles change.
class Plan {
public:
    Plan(DatabaseWorker& db, const std::string& numero)
        : db_(db),
          entete_(regles_documents::tenir(db, numero)),
          acte_(regles_documents::exiger_ecriture(tr("Vous n'avez pas le droit de modifier cette pièce."), entete_)) {
        if (!acceptees(entete_.texte("type_document")))
            refuser(tr("Les sections sont disponibles sur les factures de vente et devis."));
        if (!regles_documents::motif_fige(db, entete_).empty())
            refuser(tr("Ce document est verrouillé : ses lignes ne peuvent plus être modifiées."));
        if (const auto verrou = verrous::detenteur(db, Piece::DOCUMENT, numero)) throw VerrouPris(*verrou);
        // Lines that share a number are told apart by their id, so each reading gives the same
        // order.
        lignes = db.table("lignes_documents").where("document_numero", "=", numero).order_by("numero_ligne, id").get();
    }

    // Gives the size of `lignes` for an id that is not there: callers must compare before they use
    // it as an index.
    Position position(std::int64_t id) const {
        return std::ranges::find(lignes, id, [](const Row& l) { return l.entier("id"); }) - lignes.begin();
    }
    /// Refuses what is no title.
    Position titre(std::int64_t id, const std::string& refus) const {
        const Position i = position(id);
        if (i == std::ssize(lignes) || !niveau(lignes[i])) refuser(refus);
        return i;
    }
    /// The first line behind the group of a title; it may be the one that closes it.
    Position borne(Position titre) const {
        // A deeper title does not end the group. With a title 1, a title 2, an article and another
        // title 1, the group of the first ends at index 3, that of the title 2 as well.
        Position i = titre + 1;
        while (i < std::ssize(lignes) && !ferme(lignes[i], niveau(lignes[titre]))) ++i;
        return i;
    }
    /// The first line behind a title, its group and the line that closes it; or behind an article and its components.
    Position suite(Position debut) const {
        if (niveau(lignes[debut])) {
            const Position i = borne(debut);
            // Only a closing line of the same level belongs to the group. One of level 1 that ends
            // a sub-section belongs to the section around it and stays outside.
            return i < std::ssize(lignes) && fin(lignes[i]) == niveau(lignes[debut]) ? i + 1 : i;
        }
        // Counts on components standing directly behind their article: the first line with another
        // parent ends the run.
        Position i = debut + 1;
        while (i < std::ssize(lignes) && lignes[i]["ligne_parent_id"] == lignes[debut]["id"]) ++i;
        return i;
    }

    // The line is written at once, but its place is known only to `lignes` until `ranger` stores
    // it. The row kept in memory has just the fields that the nesting and the numbering go by, not
    // the title or the amounts.
    std::int64_t inserer(Position i, const LigneDocument& ligne) {
        const std::int64_t id = ecriture_documents::ecrire_ligne(db_, entete_, ligne);
        lignes.insert(
            lignes.begin() + i,
            {{"id", id}, {"numero_ligne", 0}, {"niveau_section", ligne.niveau_section}, {"fin_section", ligne.fin_section}});
        return id;
    }
    void ranger() {
        // Comes before the numbering, so that an order with badly nested titles is never stored.
        verifier_structure(lignes);
        ecriture_documents::numeroter(db_, lignes);
    }

    Lignes lignes;

private:
    static bool ferme(const Row& ligne, int n) {
        // Zero means no mark. Without the tests for it, an ordinary line, whose level 0 is below
        // every `n`, would end each group.
        return (niveau(ligne) && niveau(ligne) <= n) || (fin(ligne) && fin(ligne) <= n);
    }

    DatabaseWorker& db_;
    // Must stay above `acte_`, which is built from it: members are initialised in the order of
    // their declaration.
    const Row entete_;
    const Acte acte_;
};

// Also makes the line that closes a group: level 0, the closed level in `fin_section`, and no
// title.
LigneDocument titre_de_section(const std::string& titre, int niveau_section, int fin_section = 0) {
    LigneDocument ligne;
    ligne.type_ligne = "COMMENTAIRE";
    ligne.designation = titre;
    ligne.niveau_section = niveau_section;
    ligne.fin_section = fin_section;
    ligne.quantite = 0;
    return ligne;
}

std::string pas_un_titre() {
    return tr("Sélectionnez une section ou une sous-section.");
}

}  // namespace

// Changes ------------------------------------------------------------------------------------------------------

std::int64_t ajouter(DatabaseWorker& db, const std::string& numero, const std::string& titre, int niveau_section,
                     std::int64_t avant) {
    // Checked before the block opens, so a bad title costs no reading of the document.
    const std::string texte = lire_titre(titre);
    if (niveau_section != 1 && niveau_section != 2) refuser(tr("Niveau de section invalide."));
    return db.bloc([&] {
        Plan plan(db, numero);
        // The end of the lines stands both for “append” and for an id that was not found; `avant`
        // tells the two apart below.
        const Position place = avant ? plan.position(avant) : std::ssize(plan.lignes);
        if (avant && place == std::ssize(plan.lignes)) refuser(tr("La ligne sélectionnée a changé. Rouvrez le document."));
        if (avant && est_composant(plan.lignes[place]))
            refuser(tr("Une section ne peut pas séparer un article composé de ses composants."));
        // A title 2 with no section above it is found out only by `ranger`, when its line is
        // already written. Both must therefore stay in the same block.
        const std::int64_t id = plan.inserer(place, titre_de_section(texte, niveau_section));
        plan.ranger();
        return id;
    });
}

void renommer(DatabaseWorker& db, const std::string& numero, std::int64_t id, const std::string& titre) {
    const std::string texte = lire_titre(titre);
    db.bloc([&] {
        // Built for its checks alone; the order of the lines does not change.
        const Plan plan(db, numero);
        plan.titre(id, pas_un_titre());
        db.update("lignes_documents", {{"designation", texte}}, "id = ?", {id});
    });
}

void supprimer(DatabaseWorker& db, const std::string& numero, std::int64_t id) {
    db.bloc([&] {
        Plan plan(db, numero);
        // Both are indices into the lines as they were read, and are used so until `plan.lignes`
        // is replaced.
        const Position titre = plan.titre(id, pas_un_titre()), borne = plan.borne(titre);
        // The line that closes the group goes too when nothing else is left for it to close.
        Lignes partent = {plan.lignes[titre]};
        const bool close = borne < std::ssize(plan.lignes) && fin(plan.lignes[borne]) == niveau(plan.lignes[titre]);
        Lignes restent = plan.lignes;
        restent.erase(restent.begin() + titre);
        // Tries the rest without the title first, since its closing line may still serve. With
        // titles A and B of level 1 and one closing line behind B, taking B away leaves that line
        // to close A. Had B stood alone, nothing would be open for it, and it would have to go
        // too.
        try {
            verifier_structure(restent);
        } catch (const ErreurMetier&) {
            // The group had no closing line of its own, so something else is wrong, such as a
            // sub-section left without its section.
            if (!close) throw;
            partent.push_back(plan.lignes[borne]);
            // One less than `borne`, because the title before it has been erased from this copy.
            restent.erase(restent.begin() + borne - 1);
        }
        plan.lignes = std::move(restent);
        for (const Row& ligne : partent) db.delete_from("lignes_documents", "id = ?", {ligne["id"]});
        // Dropping the closing line does not cure everything: a title 1, a title 2 and a closing 1
        // that lose their first title still begin with a sub-section, and are refused here.
        plan.ranger();
    });
}

bool deplacer(DatabaseWorker& db, const std::string& numero, std::int64_t id, Vers vers) {
    return db.bloc([&] {
        Plan plan(db, numero);
        auto& lignes = plan.lignes;
        const Position debut = plan.position(id), taille = std::ssize(lignes);
        if (debut == taille || est_composant(lignes[debut]) || fin(lignes[debut]))
            refuser(tr("Sélectionnez un titre ou la ligne principale d'un article."));
        // What moves is the range from `debut` up to but not including `suite`.
        const Position suite = plan.suite(debut);
        const int n = niveau(lignes[debut]);

        Position cible;
        if (n) {  // past the nearest title of its level, inside the same section
            const Position pas = vers == Vers::HAUT ? -1 : 1;
            cible = vers == Vers::HAUT ? debut - 1 : suite;
            while (cible >= 0 && cible < taille && niveau(lignes[cible]) != n) {
                // A section is left through a higher title or, for a sub-section, through the line
                // that closes level 1. A title of level 1 has nothing to leave and may pass any
                // line on its way.
                const bool sort = (niveau(lignes[cible]) && niveau(lignes[cible]) < n) || (n == 2 && fin(lignes[cible]) == 1);
                if (sort) return false;
                cible += pas;
            }
            if (cible < 0 || cible == taille) return false;
            // Downwards, the neighbour's whole group must be passed, not its title only.
            if (vers == Vers::BAS) cible = plan.suite(cible);
        } else if (vers == Vers::HAUT) {
            // Steps back over components to their article, so that a kit is passed as a whole. If
            // the line above is a title, the article goes before it and so changes group.
            cible = debut - 1;
            while (cible >= 0 && est_composant(lignes[cible])) --cible;
            if (cible < 0) return false;
        } else {
            if (suite == taille) return false;
            // Behind a title the article stops at once, as the first of that group. Otherwise it
            // passes one article with its components, or a single closing line.
            cible = niveau(lignes[suite]) ? suite + 1 : plan.suite(suite);
        }
        // Lines A, a, B, b with titles A and B: moving A down has `debut` 0, `suite` 2 and `cible`
        // 4, and gives B, b, A, a. Moving B up has `cible` 0, `debut` 2 and `suite` 4, with the
        // same result.
        if (cible < debut)
            std::rotate(lignes.begin() + cible, lignes.begin() + debut, lignes.begin() + suite);
        else
            std::rotate(lignes.begin() + debut, lignes.begin() + suite, lignes.begin() + cible);
        plan.ranger();
        return true;
    });
}

std::int64_t placer_apres_groupe(DatabaseWorker& db, const std::string& numero, const std::vector<std::int64_t>& nouvelles,
                                 std::int64_t titre, std::int64_t apres) {
    // Hands the insertion point back unchanged, so a caller can chain calls even when one has no
    // lines.
    if (nouvelles.empty()) return apres;
    return db.bloc([&] {
        Plan plan(db, numero);
        // Takes the new lines out before any position is looked up. Left at the end of the
        // document, they would count as part of a last group that nothing closes. They keep the
        // order they have there, not that of `nouvelles`.
        Lignes bloc;
        std::erase_if(plan.lignes, [&](const Row& ligne) {
            if (!std::ranges::count(nouvelles, ligne.entier("id"))) return false;
            bloc.push_back(ligne);
            return true;
        });
        // The sizes differ when an id is not in the document, and also when one is given twice.
        if (bloc.size() != nouvelles.size() || std::ranges::any_of(bloc, [](const Row& l) { return niveau(l) || fin(l); }))
            refuser(tr("Les nouvelles lignes n'ont pas pu être enregistrées."));
        const std::string separe = tr("Un article composé ne peut pas être séparé de ses composants.");
        for (const Row& ligne : bloc)
            if (est_composant(ligne) && !std::ranges::count(nouvelles, ligne.entier("ligne_parent_id"))) refuser(separe);

        const Position groupe = plan.titre(titre, tr("Ce groupe n'existe plus. Rouvrez le document."));
        Position place = plan.suite(groupe);
        if (apres) {
            // For a line that is gone, `position` gives the size, and one more exceeds it. Behind
            // the last line, `place` equals the size, which is a valid end.
            place = plan.position(apres) + 1;
            if (place > std::ssize(plan.lignes))
                refuser(tr("Le point d'insertion a changé. Sélectionnez de nouveau le sous-total."));
        } else if (place == plan.borne(groupe)) {  // nothing closes it yet
            // Without a closing line the new lines would fall into the group and swell its
            // subtotal. It takes the place at the end of the group, and `place` moves on to just
            // behind it.
            plan.inserer(place++, titre_de_section("", 0, niveau(plan.lignes[groupe])));
        }
        // Happens when `apres` names a kit itself and not the last of its components.
        if (place < std::ssize(plan.lignes) && est_composant(plan.lignes[place])) refuser(separe);
        plan.lignes.insert(plan.lignes.begin() + place, bloc.begin(), bloc.end());
        plan.ranger();
        // To be given as `apres` the next time, so that later lines follow these.
        return bloc.back().entier("id");
    });
}

// Subtotals ----------------------------------------------------------------------------------------------------

std::vector<Entree> avec_sous_totaux(const std::vector<LigneDocument>& lignes,
                                     const std::function<double(const LigneDocument&)>& montant) {
    struct Groupe {
        int index, niveau;
        std::int64_t dix_milliemes = 0;  // sums of cents must be exact
    };
    std::vector<Groupe> ouverts;
    std::vector<Entree> entrees;
    // Closes from the innermost group outwards, down to the given level, so a sub-section's
    // subtotal comes before that of its section. The group is popped before its parent's title is
    // read: what is then on top is the parent.
    const auto fermer = [&](int niveau_ferme, int index_fin) {
        while (!ouverts.empty() && ouverts.back().niveau >= niveau_ferme) {
            const Groupe groupe = ouverts.back();
            ouverts.pop_back();
            // Rounded to cents, halves away from zero: 12.345 is 123450, plus 50 and divided by
            // 100 gives 1235, so 12.35. The sign of the 50 follows the sum, since integer division
            // cuts towards zero; -12.345 gives -12.35.
            const std::int64_t somme = groupe.dix_milliemes;
            entrees.push_back({.niveau_sous_total = groupe.niveau,
                               .titre = lignes[groupe.index].designation,
                               .titre_parent = ouverts.empty() ? "" : lignes[ouverts.back().index].designation,
                               .index_titre = groupe.index,
                               .index_fin = index_fin,
                               .montant = static_cast<double>((somme + (somme < 0 ? -50 : 50)) / 100) / 100});
        }
    };
    for (int i = 0; i < std::ssize(lignes); ++i) {
        const LigneDocument& ligne = lignes[i];
        // Groups end before a new one opens, so a title never counts among those it closes.
        if (ligne.est_titre()) fermer(ligne.fin_section ? ligne.fin_section : ligne.niveau_section, i);
        // A closing line has no entry of its own; the subtotal stands in its place.
        if (ligne.fin_section) continue;
        if (ligne.niveau_section)
            ouverts.push_back({i, ligne.niveau_section});
        else
            for (Groupe& groupe : ouverts) groupe.dix_milliemes += std::llround(montant(ligne) * 10'000);
        entrees.push_back({.index = i});
    }
    // Closes what is still open at the end; `index_fin` is then one past the last line.
    fermer(1, static_cast<int>(lignes.size()));
    return entrees;
}

}  // namespace sections_documents

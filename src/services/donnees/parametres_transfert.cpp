/*
 * Carries the parameter tables between a base and a JSON file; an import takes two steps, one that
 * reads and one that writes. `analyser` checks the form of the file, sorts the rows of the chosen
 * tables into new ones and conflicts, and warns of codes that nothing defines. The caller sets
 * `ecraser` on the conflicts to replace and hands the same `Analyse` to `appliquer`, which writes
 * row by row through the models. `GROUPES` ties tabs, tables and rights together, `ORDRE` gives
 * the order of writing, and both steps ask for the rights.
 */
#include "services/donnees/parametres_transfert.h"

#include "base/dates.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "services/donnees/tables_base.h"
#include "services/droits/acte.h"
#include "services/societe/numerotation.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

using nlohmann::json;

namespace parametres_transfert {
namespace {

// Two groups share options_logiciel: choosing either one moves the whole table, and needs the
// rights of both. A table added here needs its place in `ORDRE` too, or `appliquer` passes over it
// without a word.
constexpr Groupe GROUPES[] = {
    {"societe", a_traduire("Société"), "parametres_societe", "parametres_societe"},
    {"numerotation", a_traduire("Numérotation"), "parametres_numerotation", "parametres_numerotation"},
    {"modes_paiement", a_traduire("Modes paiement"), "modes_paiement", "modes_paiement"},
    {"conditions_reglement", a_traduire("Cond. règlement"), "conditions_reglement", "conditions_reglement"},
    {"types_taxes", a_traduire("Types de taxes"), "types_taxes", "types_taxes"},
    {"types_tarifs", a_traduire("Tarifs"), "types_tarifs", "types_tarifs"},
    {"categories_depenses", a_traduire("Catég. dépenses"), "categories_depenses", "categories_depenses"},
    {"categories_comptables", a_traduire("Catég. comptables"), "categories_comptables", "categories_comptables"},
    {"unites_mesure", a_traduire("Unités de mesure"), "unites_mesure", "unites_mesure"},
    {"conditionnements", a_traduire("Conditionnements"), "conditionnements", "conditionnements"},
    {"commercial", a_traduire("Commercial"), "options_logiciel", "param_commercial"},
    {"options", a_traduire("Options"), "options_logiciel", "param_options"},
    {"types_documents", a_traduire("Types de documents"), "types_documents", "types_documents", true},
};

/// Referenced tables before those that refer to them.
constexpr const char* ORDRE[] = {"types_documents",  "unites_mesure",           "parametres_societe",
                                 "modes_paiement",   "conditions_reglement",    "types_taxes",
                                 "types_tarifs",     "categories_depenses",     "categories_comptables",
                                 "conditionnements", "parametres_numerotation", "options_logiciel"};

// A column whose values must exist as keys elsewhere: `table.colonne` points to `vers.cle`.
struct Reference {
    std::string_view table, colonne, vers, cle;
};
constexpr Reference REFERENCES[] = {{"parametres_numerotation", "code_type", "types_documents", "code"},
                                    {"conditionnements", "unite_code", "unites_mesure", "code"}};

constexpr std::string_view COMPTEUR = "derniere_valeur";

/// The column that tells the rows of a table apart; empty where there is only one.
std::string cle_de(std::string_view table) {
    // With an empty key, the analysis takes the first row of the base as the counterpart of the
    // first row of the file.
    if (table == "parametres_societe" || table == "options_logiciel") return "";
    return table == "parametres_numerotation" ? "code_type" : "code";
}

/// By which a row of the base is written.
std::string identifiant(std::string_view table) {
    // Both callers use it in an ORDER BY, so that rows come out in a steady order.
    return table == "types_documents" ? "code" : "id";
}

/// What a base keeps for itself.
bool est_propre(std::string_view colonne) {
    // An export still holds these columns. It is the analysis that passes over them: they are
    // neither compared nor written.
    return colonne == "id" || colonne == "date_creation" || colonne == "date_modification" || colonne == "repertoire_fichiers" ||
           colonne == "dossier_fichiers" || colonne == "base_test" || colonne.starts_with("assistant_config_");
}

// What is neither a whole number, a real nor null goes out as its text.
json en_json(const Value& valeur) {
    if (valeur.est_entier()) return valeur.entier();
    if (valeur.est_reel()) return valeur.reel();
    return valeur.est_null() ? json() : json(valeur.texte());
}

// Integers are asked for before numbers in general, since `is_number` holds for both and would
// turn 7 into 7.0. A boolean, which `en_json` doesn't write but a file made by hand may hold,
// becomes 1 or 0. A list or an object as the value of a column is refused.
Value depuis_json(const json& valeur) {
    if (valeur.is_boolean()) return valeur.get<bool>() ? 1 : 0;
    if (valeur.is_number_integer()) return valeur.get<std::int64_t>();
    if (valeur.is_number()) return valeur.get<double>();
    if (valeur.is_null()) return {};
    if (valeur.is_string()) return valeur.get<std::string>();
    throw ErreurMetier(tr("Le fichier n'a pas la forme d'un export de paramètres."));
}

/// The tables of an export; each is a list of rows.
const json& tables_de(const json& fichier) {
    // Static, because the function returns a reference that must outlive the call.
    static const json AUCUNE = json::object();
    if (!fichier.is_object()) throw ErreurMetier(tr("Le fichier n'a pas la forme d'un export de paramètres."));
    const auto tables = fichier.find("tables");
    // An object without "tables" counts as an export with nothing in it, not as a wrong file.
    if (tables == fichier.end()) return AUCUNE;
    const auto est_ligne = [](const json& ligne) { return ligne.is_object(); };
    // The whole form is checked before a row is read, so what follows may take each table as a
    // list and each row as an object.
    if (!tables->is_object() || !std::ranges::all_of(*tables, [&](const json& lignes) {
            return lignes.is_array() && std::ranges::all_of(lignes, est_ligne);
        }))
        throw ErreurMetier(tr("Le fichier n'a pas la forme d'un export de paramètres."));
    return *tables;
}

/// By the right of each tab that edits the table.
bool peut_mouvoir(std::string_view table, Permission permission) {
    // Goes through all groups and lets those of other tables pass, so a table with two tabs needs
    // both rights. For an admin group the right of the role isn't looked at, only whether the user
    // is an administrator.
    return std::ranges::all_of(GROUPES, [&](const Groupe& g) {
        return table != g.table || (g.admin ? rbac().is_admin() : rbac().can(g.droit, permission));
    });
}

// Starts from the groups that the user may move, not from the keys asked for: a key that is
// unknown or beyond his rights drops out in silence. Being a set, it names options_logiciel once
// even when both its groups are chosen.
std::set<std::string> tables_choisies(const Cles& cles, Permission permission) {
    std::set<std::string> tables;
    for (const Groupe& groupe : groupes(permission))
        if (cles.contains(groupe.cle)) tables.insert(groupe.table);
    return tables;
}

// Compares just the columns that the file brought. The row is moved into the conflict first, so
// the loop must read `conflit.nouvelle`: `nouvelle` is spent by then.
Conflit comparer(Row nouvelle, const Row& actuelle, std::vector<Value> cle) {
    Conflit conflit{std::move(cle), std::move(nouvelle), actuelle, {}};
    for (const auto& [nom, valeur] : conflit.nouvelle)
        if (!(valeur == actuelle[nom])) conflit.differe.push_back(nom);
    return conflit;
}

// Sorts the columns first, then the rows. `nom` goes straight into the SQL, so it must be a name
// out of `GROUPES`; `analyser` sees to that through `tables_choisies`.
Table analyser_table(DatabaseWorker& db, const std::string& nom, const json& lignes) {
    Table t{nom};
    std::set<std::string> fournies, connues;
    // Over all rows, as a file made by hand may leave a column out of some: one row that has it is
    // enough for it to be read.
    for (const json& ligne : lignes)
        for (const auto& [colonne, valeur] : ligne.items()) fournies.insert(colonne);
    for (const auto& colonne : tables_base::colonnes(db, nom)) {
        connues.insert(colonne.nom);
        // Noted as known just above, so a column of this kind isn't reported as unknown when the
        // file has it.
        if (est_propre(colonne.nom)) continue;
        (fournies.contains(colonne.nom) ? t.colonnes : t.absentes).push_back(colonne.nom);
    }
    // Needs both ranges sorted, which a std::set is.
    std::ranges::set_difference(fournies, connues, std::back_inserter(t.inconnues));

    const std::string cle = cle_de(nom);
    const auto actuelles = db.fetch_all("SELECT * FROM " + nom + " ORDER BY " + identifiant(nom));
    for (const json& ligne : lignes) {
        Row nouvelle;
        // A column that this row lacks stays out of `nouvelle`: it won't show as different, and an
        // update leaves the value of the base.
        for (const auto& colonne : t.colonnes)
            if (ligne.contains(colonne)) nouvelle.mettre(colonne, depuis_json(ligne[colonne]));
        // With the code "KG" in the file and in the base, the row is a conflict even when all the
        // rest is equal; `differe` is then empty and `ecraser` writes nothing.
        const auto meme =
            std::ranges::find_if(actuelles, [&](const Row& actuelle) { return cle.empty() || actuelle[cle] == nouvelle[cle]; });
        if (meme != actuelles.end())
            t.conflits.push_back(
                comparer(std::move(nouvelle), *meme, cle.empty() ? std::vector<Value>{} : std::vector{(*meme)[cle]}));
        else
            t.nouvelles.push_back(std::move(nouvelle));
        // A table of one row takes the first row of the file and leaves the others.
        if (cle.empty()) break;
    }
    return t;
}

// Warns without refusing. A row of conditionnements with unite_code "KG" passes if unites_mesure
// has "KG" in the base or among the rows of the import; otherwise a warning names the table, the
// column and the value.
void verifier_references(DatabaseWorker& db, Analyse& analyse) {
    const auto trouver = [&](std::string_view nom) {
        const auto table = std::ranges::find(analyse.tables, nom, &Table::nom);
        return table == analyse.tables.end() ? nullptr : &*table;
    };
    // Conflicts count as well as new rows: their own keys are in the base already, but what they
    // refer to may change with the import.
    const auto valeurs = [](const Table& table, std::string_view colonne) {
        std::vector<std::string> textes;
        for (const Row& ligne : table.nouvelles) textes.push_back(ligne.texte(colonne));
        for (const Conflit& conflit : table.conflits) textes.push_back(conflit.nouvelle.texte(colonne));
        return textes;
    };
    for (const auto& [nom, colonne, vers, cle] : REFERENCES) {
        const Table* table = trouver(nom);
        if (!table) continue;
        std::set<std::string> connues;
        for (const Row& ligne : db.fetch_all("SELECT " + std::string(cle) + " AS v FROM " + std::string(vers)))
            connues.insert(ligne.texte("v"));
        if (const Table* autre = trouver(vers))
            for (auto& valeur : valeurs(*autre, cle)) connues.insert(std::move(valeur));
        // An empty value refers to nothing and needs no target.
        for (const auto& valeur : valeurs(*table, colonne))
            if (!valeur.empty() && !connues.contains(valeur))
                analyse.avertissements.push_back(
                    tr("{table} : {colonne}='{valeur}' introuvable dans {vers}.{cle} (ni en base, ni "
                       "dans l'import).",
                       {{"table", nom}, {"colonne", colonne}, {"valeur", valeur}, {"vers", vers}, {"cle", cle}}));
    }
}

std::string decrire(const Row& ligne) {
    std::vector<std::string> champs;
    for (const auto& [nom, valeur] : ligne)
        if (!valeur.est_null()) champs.push_back(nom + "=" + valeur.texte());
    return joindre(champs, ", ");
}

/// By the rules of its table: somebody may have written the file by hand.
void ecrire(BaseModel& fiche, const std::vector<std::string>& colonnes) {
    // Looked at only when the prefix is among the columns to change, and before the save, so that
    // the error gives the reason found by numerotation.
    if (std::ranges::count(colonnes, "prefixe"))
        if (const auto motif = numerotation::prefixe_pris(fiche.db(), fiche.cle(), fiche.texte("prefixe")); !motif.empty())
            throw ErreurMetier(motif);
    // An existing record gets just the columns that differ, so what somebody changed in the others
    // since the analysis stays.
    if (!(fiche.est_nouveau() ? fiche.save() : fiche.save_columns(colonnes))) throw fiche.erreur();
}

void ecraser(DatabaseWorker& db, const std::string& table, const Conflit& conflit) {
    if (conflit.differe.empty()) return;
    const ModelDef& def = *modeles::par_table(table);
    // Read again by its key, as time may have passed while the user answered: the record may be
    // gone, or its counter further on.
    auto fiche = modeles::par_cle(db, def, conflit.actuelle[def.pk]);
    if (!fiche) throw ErreurMetier::introuvable(tr("Cet enregistrement n'existe plus : il a été supprimé entre-temps."));
    // Taken before the values of the file cover it. With 57 in the base and 40 in the file, 57
    // stays; with 60 in the file, 60 is written.
    const std::int64_t compteur = (*fiche)[COMPTEUR].entier();
    fiche->mettre(conflit.nouvelle);
    // A number that was given is never given again.
    if (conflit.nouvelle.contient(COMPTEUR)) fiche->mettre(COMPTEUR, std::max((*fiche)[COMPTEUR].entier(), compteur));
    ecrire(*fiche, conflit.differe);
}

}  // namespace

std::vector<Groupe> groupes(Permission permission) {
    std::vector<Groupe> permis;
    std::ranges::copy_if(GROUPES, std::back_inserter(permis), [&](const Groupe& g) { return peut_mouvoir(g.table, permission); });
    return permis;
}

// Throws as `tables_de` does when the file has not the form of an export.
std::vector<Groupe> groupes(const json& fichier) {
    auto presents = groupes(Permission("UPDATE"));
    std::erase_if(presents, [&tables = tables_de(fichier)](const Groupe& g) { return !tables.contains(g.table); });
    return presents;
}

std::string libelle(std::string_view table) {
    std::vector<std::string> libelles;
    for (const Groupe& groupe : GROUPES)
        if (groupe.table == table) libelles.push_back(tr(groupe.libelle));
    return joindre(libelles, " / ");
}

json exporter(DatabaseWorker& db, const Cles& cles) {
    json tables = json::object(), choisis = json::array();
    for (const Groupe& groupe : groupes())
        if (cles.contains(groupe.cle)) choisis.push_back(groupe.cle);
    for (const auto& nom : tables_choisies(cles, "LIST")) {
        // Set before the first row is read, so an empty table goes out as an empty list rather
        // than not at all.
        json& lignes = tables[nom] = json::array();
        for (const Row& row : db.fetch_all("SELECT * FROM " + nom + " ORDER BY " + identifiant(nom))) {
            json ligne = json::object();
            for (const auto& [colonne, valeur] : row) ligne[colonne] = en_json(valeur);
            lignes.push_back(std::move(ligne));
        }
    }
    // Character 10 is the gap between day and time: "2031-04-05 10:20:30" becomes
    // "2031-04-05T10:20:30".
    std::string date = maintenant();
    date[10] = 'T';
    return {{"app", "Vernalis"},   {"export_type", "parametres"}, {"version", 1},
            {"date_export", date}, {"groups", choisis},           {"tables", tables}};
}

Analyse analyser(DatabaseWorker& db, const json& fichier, const Cles& cles) {
    Analyse analyse;
    const auto voulues = tables_choisies(cles, "UPDATE");
    for (const auto& [nom, lignes] : tables_de(fichier).items()) {
        // A name from the file reaches the SQL only once it is found among the chosen tables.
        // `laissees` takes the others, whether nobody chose them or the user may not change them.
        if (voulues.contains(nom))
            analyse.tables.push_back(analyser_table(db, nom, lignes));
        else
            analyse.laissees.push_back(nom);
    }
    // After the loop, since a reference may lead to a table that comes later in the file.
    verifier_references(db, analyse);
    return analyse;
}

std::vector<Bilan> appliquer(DatabaseWorker& db, const Analyse& analyse) {
    const Acte acte("param_sauvegarde", "UPDATE", tr("Vous n'avez pas le droit d'importer des paramètres."));
    const ActeLibre lignes;  // each is a whole
    std::vector<Bilan> bilans;
    // Not in the order of the analysis, which is that of the file: there, a row of
    // conditionnements could come before its unit.
    for (const char* nom : ORDRE) {
        const auto table = std::ranges::find(analyse.tables, std::string_view(nom), &Table::nom);
        if (table == analyse.tables.end()) continue;
        // Asked again at the time of writing. This refusal ends the import, while a missing right
        // to create, below, is an error of each new row and lets the updates go through.
        if (!peut_mouvoir(nom, "UPDATE")) throw DroitRefuse(tr("Vous n'avez pas le droit de modifier ces paramètres."));
        Bilan& bilan = bilans.emplace_back(nom);
        for (const Row& ligne : table->nouvelles) {
            try {
                if (!peut_mouvoir(nom, "CREATE")) throw DroitRefuse(Permission("CREATE"));
                BaseModel fiche(db, *modeles::par_table(nom), ligne);
                // Counted after the block, so a row that fails isn't. Its exception becomes a line
                // of `erreurs` and the loop goes on.
                db.bloc([&] { ecrire(fiche, {}); });
                ++bilan.inserees;
            } catch (const std::exception& e) {
                bilan.erreurs.push_back(tr("insertion : {ligne} — {e}", {{"ligne", decrire(ligne)}, {"e", e.what()}}));
            }
        }
        for (const Conflit& conflit : table->conflits) {
            if (!conflit.ecraser) {
                ++bilan.laissees;
                continue;
            }
            try {
                db.bloc([&] { ecraser(db, nom, conflit); });
                ++bilan.modifiees;
            } catch (const std::exception& e) {
                // A table of one row has no key to name.
                const std::string cle = conflit.cle.empty() ? "" : conflit.cle.front().texte();
                bilan.erreurs.push_back(tr("mise à jour {cle} — {e}", {{"cle", cle}, {"e", e.what()}}));
            }
        }
        action("Import de paramètres dans %s : %s insérée(s), %s mise(s) à jour, %s erreur(s)",
               {nom, bilan.inserees, bilan.modifiees, bilan.erreurs.size()});
    }
    return bilans;
}

}  // namespace parametres_transfert

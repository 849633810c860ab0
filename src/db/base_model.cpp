/*
 * Checks a record against its ModelDef and writes it. save and save_columns choose the columns and
 * hand them to ecrire, which validates, stamps the dates, inserts or updates, and leaves a trace,
 * all in one block. valider first reads the stored row into stocke_; the comparison with
 * attendues_, the choice between inserting and updating, and the trail all rest on that reading.
 * The functions in modeles find records, rewrite the rows of a parent, and build lists and names
 * to show.
 */
#include "db/base_model.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/lecture_entiere.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <cmath>
#include <nlohmann/json.hpp>
#include <set>
#include <unordered_map>

namespace {

constexpr const char* DISPARU = a_traduire("Cet enregistrement n'existe plus : il a été supprimé entre-temps.");

/// "2024-2-5" as 2024-02-05; nothing when it is no real day.
std::optional<std::string> jour(std::string_view texte) {
    const auto parties = decouper(texte, "-");
    // The year needs its four digits, while month and day may have one or two: 2024-2-5 goes on,
    // 24-2-5 gives nothing.
    if (parties.size() != 3 || parties[0].size() != 4) return {};
    std::string normal = parties[0];
    for (std::size_t i = 1; i < 3; ++i) {
        if (parties[i].empty() || parties[i].size() > 2) return {};
        normal += (parties[i].size() == 1 ? "-0" : "-") + parties[i];
    }
    if (!Date::lire(normal)) return {};
    return normal;
}

/// The value as its kind writes it; what does not fit stays, for the rules to refuse.
Value normaliser(const ColonneDef& colonne, const Value& valeur) {
    if (!valeur.est_texte() || valeur.est_vide()) return valeur;
    const auto texte = valeur.vue();
    if (colonne.sorte == Sorte::CODE) return rogner(texte);
    if (colonne.sorte == Sorte::DATE) {
        if (auto normal = jour(texte)) return *normal;
    } else if (colonne.est_nombre() || colonne.sorte == Sorte::CLE) {
        // A whole number is tried first, so that a text that reads as one does not become a real.
        // A text that is neither falls through unchanged, and refus_sorte then finds that it is no
        // number.
        if (auto n = lire_entier(texte)) return *n;
        if (auto x = lire_reel(texte)) return *x;
    }
    return valeur;
}

/// What the database receives: an empty field is null, or the default where null is refused.
Value a_stocker(const ColonneDef& colonne, const Value& valeur) {
    // A reference of 0 points to no row and is stored like an empty one; in any other column 0 is
    // a value and stays.
    if (valeur.est_vide() || (colonne.sorte == Sorte::CLE && valeur == Value(0)))
        return colonne.nullable ? Value() : colonne.defaut;
    return valeur;
}

/// Why the value does not fit its kind; empty when it does.
std::string refus_sorte(const ColonneDef& colonne, const Value& valeur) {
    // Emptiness fits every kind; whether it is allowed is for the rules to say.
    if (valeur.est_vide()) return {};
    if ((colonne.est_nombre() || colonne.sorte == Sorte::CLE) && !valeur.est_nombre())
        return tr("La valeur doit être numérique.");
    if (colonne.sorte == Sorte::DATE && !jour(valeur.texte())) return tr("Format de date invalide (attendu : AAAA-MM-JJ).");
    // A width of 0 sets no limit.
    if (colonne.largeur && nb_caracteres(valeur.texte()) > colonne.largeur)
        return tr("Maximum {n} caractères autorisés.", {{"n", colonne.largeur}});
    return {};
}

// Why the value breaks this one rule; empty when it keeps it. UNIQUE asks the database, the others
// look only at the record.
std::string refus(const BaseModel& fiche, const ColonneDef& colonne, const Regle& regle) {
    const Value& valeur = fiche[colonne.nom];
    const bool vide = valeur.est_vide();
    // What is no number becomes NaN, and every ordered comparison with NaN is false. So MIN_VALEUR
    // and MAX_VALEUR let an empty field pass, while POSITIF has to test for NaN by itself.
    const auto nombre = [&] { return valeur.est_nombre() ? valeur.reel() : std::nan(""); };
    const auto message = [&](const char* du_genre, ChampsTr champs = {}) {
        return tr(regle.message.empty() ? du_genre : regle.message, champs);
    };
    switch (regle.genre) {
        case Regle::OBLIGATOIRE:
            if (vide) return message(a_traduire("Ce champ est obligatoire."));
            break;
        case Regle::POSITIF:
            if (std::isnan(nombre())) return message(a_traduire("La valeur doit être un nombre positif."));
            if (nombre() <= 0) return message(a_traduire("La valeur doit être positive (> 0)."));
            break;
        case Regle::COURRIEL:
            if (!vide && valeur.texte().find('@') == std::string::npos) return message(a_traduire("Format d'email invalide."));
            break;
        case Regle::MIN:
            // Null passes, but an empty text counts as 0 characters and is refused from n = 1.
            if (!valeur.est_null() && nb_caracteres(valeur.texte()) < static_cast<std::size_t>(regle.n))
                return message(a_traduire("Minimum {n} caractères requis."), {{"n", regle.n}});
            break;
        case Regle::MIN_VALEUR:
            if (nombre() < static_cast<double>(regle.n))
                return message(a_traduire("La valeur minimale est {n}."), {{"n", regle.n}});
            break;
        case Regle::MAX_VALEUR:
            if (nombre() > static_cast<double>(regle.n))
                return message(a_traduire("La valeur maximale est {n}."), {{"n", regle.n}});
            break;
        case Regle::PARMI:
            // An empty value passes where the column takes null or is mandatory; elsewhere it has
            // to stand in the list like any other.
            if (vide && (colonne.nullable || colonne.est_obligatoire())) break;
            if (std::ranges::find(regle.valeurs, valeur, &EntreeDef::valeur) == regle.valeurs.end()) {
                std::vector<std::string> acceptees;
                for (const auto& entree : regle.valeurs) acceptees.push_back(entree.valeur.texte());
                return message(a_traduire("Valeur non autorisée. Valeurs acceptées : {values}."),
                               {{"values", joindre(acceptees, ", ")}});
            }
            break;
        // Its values are only proposed: nothing is refused.
        case Regle::SUGGERE: break;
        case Regle::UNIQUE: {
            if (vide || regle.n) break;
            const auto& def = fiche.def();
            std::string sql = "SELECT COUNT(*) FROM " + def.table + " WHERE " + colonne.nom + " = ?";
            Params params{valeur};
            // With a second column the value has to be unique only among the rows that share it:
            // the same number may come back under another parent.
            if (!regle.colonne.empty()) {
                sql += " AND " + regle.colonne + " = ?";
                params.push_back(fiche[regle.colonne]);
            }
            // A stored record would otherwise find itself and be refused at every update.
            if (!fiche.est_nouveau()) {
                sql += " AND " + def.pk + " <> ?";
                params.push_back(fiche.cle());
            }
            if (fiche.db().fetch_scalar(sql, params).entier() > 0)
                return message(a_traduire("Cette valeur existe déjà ({value})."), {{"value", valeur}});
            break;
        }
        case Regle::PAS_AVANT:
        case Regle::APRES: {
            // Compared as texts, which follows the calendar only for padded dates: "2024-2-5"
            // would come after "2024-12-01", "2024-02-05" comes before it. valider therefore
            // normalises all columns before it applies a rule. If either side is empty, there is
            // nothing to compare. The message comes from the rule, as these two kinds have none of
            // their own.
            const std::string ici = valeur.texte(), autre = fiche.texte(regle.colonne);
            if (!vide && !autre.empty() && (regle.genre == Regle::APRES ? ici <= autre : ici < autre)) return message("");
            break;
        }
    }
    return {};
}

// One for the whole program, built at first use, so it does not depend on the order in which
// static objects start.
std::function<Value()>& utilisateur() {
    static std::function<Value()> id;
    return id;
}

/// One JSON object of the columns that the trail may keep; empty for an empty row.
std::string en_json(const ModelDef& def, const Row& row) {
    std::string json;
    // Bytes that are not valid UTF-8 are replaced. By default dump throws on them, and as the
    // trail is written inside the block of the save, the exception would cut that short.
    const auto ecrit = [](const nlohmann::json& v) { return v.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace); };
    for (const auto& colonne : def.colonnes) {
        if (row.empty() || colonne.secret) continue;
        const Value& v = row[colonne.nom];
        json += (json.empty() ? "{" : ", ") + ecrit(colonne.nom) + ": " +
                (v.est_null()     ? "null"
                 : v.est_entier() ? std::to_string(v.entier())
                 : v.est_reel()   ? ecrit(v.reel())
                                  : ecrit(v.texte()));
    }
    return json.empty() ? json : json + "}";
}

}  // namespace

// Without a table to give titles, the bare name of the column stands in.
std::string en_texte(const Erreurs& erreurs) {
    std::vector<std::string> lignes;
    for (const auto& [colonne, message] : erreurs)
        lignes.push_back((erreurs.table ? erreurs.table->titre(colonne) : colonne) + " : " + message);
    return joindre(lignes, " | ");
}

BaseModel::BaseModel(DatabaseWorker& db, const ModelDef& def, Row valeurs) : db_(&db), def_(&def), valeurs_(std::move(valeurs)) {
    erreurs_.table = &def;
    // A record read from the base gets no starting values: a column that the caller did not load
    // has to stay absent, as colonnes_tenues goes by that.
    if (!est_nouveau()) return;
    for (const auto& colonne : def.colonnes) {
        if (valeurs_.contient(colonne.nom)) continue;
        if (Value depart = colonne.depart(); !depart.est_null()) valeurs_.mettre(colonne.nom, std::move(depart));
    }
}

BaseModel& BaseModel::mettre(std::string_view colonne, Value valeur) {
    valeurs_.mettre(colonne, std::move(valeur));
    return *this;
}

BaseModel& BaseModel::mettre(const Row& valeurs) {
    valeurs_.mettre(valeurs);
    return *this;
}

bool BaseModel::est_nouveau() const {
    return cle().est_vide() || cle() == Value(0);
}

std::string BaseModel::display_label() const {
    std::vector<std::string> noms;
    // Empty columns drop out along with their dash: with a code "A1" and no name, the label is
    // "A1" alone.
    for (const auto& colonne : def_->etiquette.empty() ? std::vector{def_->libelle} : def_->etiquette)
        if (!valeurs_.est_vide(colonne)) noms.push_back(texte(colonne));
    return noms.empty() ? tr("(sans libellé)") : joindre(noms, " — ");
}

void BaseModel::refuser(std::string_view colonne, std::string message) {
    erreurs_[std::string(colonne)] = std::move(message);
}

// A new record writes all its columns, a stored one those it was loaded with. A column marked
// a_part is left out of an update unless save_columns names it or the rules of the table change
// it.
BaseModel::Colonnes BaseModel::colonnes_tenues() const {
    Colonnes tenues;
    for (const auto& colonne : def_->colonnes)
        if (est_nouveau() || (valeurs_.contient(colonne.nom) && !colonne.a_part)) tenues.push_back(&colonne);
    return tenues;
}

// Writes nothing, but leaves its mark on the record: values are normalised, columns not held are
// read again, and FicheChangee may be thrown just as in a save.
bool BaseModel::validate() {
    Colonnes colonnes = colonnes_tenues();
    return valider(colonnes);
}

bool BaseModel::valider(Colonnes& colonnes) {
    erreurs_.clear();
    lire_stocke();
    // With an id, a missing row means that somebody deleted it. With another key, the record may
    // bear its key before it was ever written; it goes on, and ecrire inserts it because stocke_
    // is empty.
    if (stocke_.empty() && !est_nouveau() && def_->pk == "id") {
        refuser(def_->pk, tr(DISPARU));
        return false;
    }
    // Has to come before the stored values are copied into valeurs_ below. After that, the columns
    // not being written would equal the base, and a change made elsewhere would go unseen.
    comparer_aux_attendues();
    // Rules that join several columns see the record as it will stand: what is not written now is what the base holds,
    // whatever the caller read before.
    for (const auto& [nom, valeur] : stocke_)
        if (nom != def_->pk && std::ranges::find(colonnes, nom, &ColonneDef::nom) == colonnes.end()) valeurs_.mettre(nom, valeur);
    // Taken after the stored values came in and before the rules run, so that the comparison at
    // the end finds what the rules changed, not what was read again.
    const Row donnees = valeurs_;

    for (const auto* colonne : colonnes)
        if (valeurs_.contient(colonne->nom)) valeurs_.mettre(colonne->nom, normaliser(*colonne, valeurs_[colonne->nom]));
    // Runs on normalised values and before the checks, so what it fills in is checked like what
    // the user typed.
    if (def_->preparer) def_->preparer(*this);
    // A column keeps one message. refuser replaces the one before, so of several broken rules the
    // last is shown, and verifier, which comes after, may replace that in turn.
    for (const auto* colonne : colonnes) {
        if (auto motif = refus_sorte(*colonne, valeurs_[colonne->nom]); !motif.empty()) refuser(colonne->nom, motif);
        for (const auto& regle : colonne->regles)
            if (auto motif = refus(*this, *colonne, regle); !motif.empty()) refuser(colonne->nom, motif);
    }
    if (def_->verifier) def_->verifier(*this);

    for (const auto& colonne : def_->colonnes)  // what the rules of the table put right is written too
        if (!(valeurs_[colonne.nom] == donnees[colonne.nom]) &&
            std::find(colonnes.begin(), colonnes.end(), &colonne) == colonnes.end())
            colonnes.push_back(&colonne);
    return erreurs_.empty();
}

void BaseModel::comparer_aux_attendues() const {
    // An engine rounds a number to the decimals of its column.
    const auto pareilles = [](const Value& a, const Value& b) {
        // Null and an empty text are alike, and so are numbers less than 0.0001 apart: 10.00004
        // read back as 10 is no change, 10.01 is one.
        return a == b || (a.est_vide() && b.est_vide()) ||
               (a.est_nombre() && b.est_nombre() && std::abs(a.reel() - b.reel()) < 1e-4);
    };
    Row siennes;
    // A conflict takes two differences: the base no longer holds what was read, nor does it hold
    // what this record has now. If 5 was read and the base holds 7, a record with 6 is in
    // conflict, but one with 7 is not. Without attendues_ nothing is compared.
    for (const auto& [nom, lue] : attendues_)
        if (const Value& la = stocke_[nom]; !pareilles(la, lue) && !pareilles(la, valeurs_[nom])) siennes.mettre(nom, la);
    if (!siennes.empty()) throw FicheChangee(tr("Un autre poste vient de modifier cette fiche."), siennes);
}

// A row that is not found becomes an empty Row, as for a new record; the callers take an empty
// stocke_ to mean that nothing is stored.
void BaseModel::lire_stocke() {
    stocke_ = est_nouveau()
                  ? Row()
                  : db_->fetch_one("SELECT * FROM " + def_->table + " WHERE " + def_->pk + " = ?", {cle()}).value_or(Row());
}

bool BaseModel::save() {
    return ecrire(colonnes_tenues());
}

// Other fields changed in memory are not kept: for a stored record, valider puts the value of the
// base back over them, unless the rules of the table change them again.
bool BaseModel::save_columns(const std::vector<std::string>& colonnes) {
    Colonnes choisies;
    for (const auto& nom : colonnes) choisies.push_back(&def_->declaree(nom));
    return ecrire(std::move(choisies));
}

bool BaseModel::ecrire(Colonnes colonnes) {
    // The reading, the checks, the writing and its trace share one block, so that none is kept
    // without the others.
    return db_->bloc([&] {
        if (!valider(colonnes)) return false;
        Row row;
        for (const auto* colonne : colonnes)
            if (valeurs_.contient(colonne->nom)) row.mettre(colonne->nom, a_stocker(*colonne, valeurs_[colonne->nom]));
        const std::string instant = db_->maintenant_serveur();  // whatever the clock of this station says
        const auto dater = [&](const char* nom) {
            // An update leaves a date column marked a_part alone; an insertion fills it. A column
            // of kind DATE takes only the first 10 characters, the day.
            if (const auto* colonne = def_->colonne(nom); colonne && (stocke_.empty() || !colonne->a_part))
                row.mettre(nom, colonne->sorte == Sorte::DATE ? instant.substr(0, 10) : instant);
        };
        dater("date_modification");
        if (stocke_.empty()) {
            // A creation date that the caller gave is kept, unlike the modification date, which is
            // always replaced when the column takes it.
            if (row.est_vide("date_creation")) dater("date_creation");
            inserer(row);
        } else if (!modifier(row)) {
            // The row was there when valider read it, but no row was updated.
            refuser(def_->pk, tr(DISPARU));
            return false;
        }
        // Of a column marked seul, only one row may hold 1: when this record takes it, the others
        // lose it. This comes after the writing because a new record has its key only then, and
        // without it the condition would not spare the record itself.
        for (const auto& colonne : def_->colonnes)
            if (colonne.seul && row.vrai(colonne.nom))
                db_->update(def_->table, {{colonne.nom, 0}}, colonne.nom + " = 1 AND " + def_->pk + " <> ?", {cle()});
        // The fields now show what was stored: an empty one as null or the default, and the dates
        // of the server.
        valeurs_.mettre(row);
        return true;
    });
}

void BaseModel::inserer(Row& row) {
    if (def_->une_ligne) row.mettre(def_->pk, 1);  // of two stations that insert it, one is refused
    // The key has to be in place before auditer, which files the trace under it.
    mettre(def_->pk, db_->insert(def_->table, row, def_->pk));
    auditer("INSERT", "Création", {}, row);
}

bool BaseModel::modifier(Row& row) {
    // The key says which row to update and is not itself rewritten.
    row.retirer(def_->pk);
    // MySQL does not follow a changed code inside one table: its rows let go of it meanwhile.
    std::vector<std::pair<std::string, std::vector<Value>>> suspendues;
    const Value ancien = stocke_[def_->code];
    if (db_->est_mysql() && row.contient(def_->code) && !(row[def_->code] == ancien))
        for (const auto& colonne : def_->colonnes)
            if (colonne.vers == def_ && colonne.sorte == Sorte::REFERENCE) {
                // The keys are noted before the column is emptied; afterwards nothing would tell
                // which rows had pointed here. When code A becomes B, the rows that referred to A
                // hold null, this row takes B, and then those rows are given B.
                std::vector<Value> cles;
                for (const auto& r : db_->find_in(def_->table, colonne.nom, {ancien})) cles.push_back(r[def_->pk]);
                db_->update(def_->table, {{colonne.nom, nullptr}}, colonne.nom + " = ?", {ancien});
                suspendues.emplace_back(colonne.nom, std::move(cles));
            }
    const auto n = db_->update(def_->table, row, def_->pk + " = ?", {cle()});
    for (const auto& [colonne, cles] : suspendues)
        for (const auto& cle : cles) db_->update(def_->table, {{colonne, row[def_->code]}}, def_->pk + " = ?", {cle});
    if (!n) return false;
    // Both sides of the trace are whole rows: the stored one, and the same with the written
    // columns laid over it.
    auditer("UPDATE", "Modification", stocke_, Row(stocke_).mettre(row));
    return true;
}

bool BaseModel::delete_() {
    if (cle().est_vide()) return false;
    return db_->bloc([&] {
        // Read again so that the test below and the trace go by what is stored, not by fields
        // changed in memory.
        lire_stocke();
        if (stocke_.empty()) return false;
        if (std::ranges::find(def_->indispensables, stocke_.texte(def_->code)) != def_->indispensables.end())
            throw ErreurMetier(tr("« {libelle} » sert au programme lui-même : il ne peut pas être supprimé.",
                                  {{"libelle", BaseModel(*db_, *def_, stocke_).display_label()}}));
        // Runs while the row still exists and in the same block as its deletion.
        if (def_->avant_suppression) def_->avant_suppression(*this);
        if (!db_->delete_from(def_->table, def_->pk + " = ?", {cle()})) return false;
        auditer("DELETE", "Suppression", stocke_, {});
        return true;
    });
}

// Stored values replace the fields, unsaved changes included. If the row is gone, or the record is
// new, the fields stay as they are and the answer is false.
bool BaseModel::refresh() {
    lire_stocke();
    valeurs_.mettre(stocke_);
    return !stocke_.empty();
}

void BaseModel::auditer(const char* acte, const char* verbe, const Row& avant, const Row& apres) {
    if (!def_->audit) return;
    // A deletion has no row afterwards, so the name comes from the one before.
    const Row& row = apres.empty() ? avant : apres;
    std::string nom;
    // The last filled column wins: a row with both a code and a numero is named by its numero, and
    // one with none of the three by its key, as "#12".
    for (const char* colonne : {"code", "login", "numero"})
        if (!row.est_vide(colonne)) nom = row.texte(colonne);
    action("%s %s %s", {verbe, def_->table, nom.empty() ? "#" + cle().texte() : nom});
    modeles::tracer(*db_, acte, def_->table, cle(), en_json(*def_, avant), en_json(*def_, apres));
}

namespace modeles {

namespace {

// The column's name goes into the text of the query, so it has to come from the definition, as it
// does in the callers below; the value is bound.
std::optional<BaseModel> par_colonne(DatabaseWorker& db, const ModelDef& def, const std::string& colonne, const Value& valeur) {
    auto row = db.fetch_one("SELECT * FROM " + def.table + " WHERE " + colonne + " = ?", {valeur});
    if (!row) return {};
    return BaseModel(db, def, std::move(*row));
}

}  // namespace

std::optional<BaseModel> par_cle(DatabaseWorker& db, const ModelDef& def, const Value& cle) {
    return par_colonne(db, def, def.pk, cle);
}

std::optional<BaseModel> par_code(DatabaseWorker& db, const ModelDef& def, const Value& code) {
    return par_colonne(db, def, def.cle_metier(), code);
}

// The first column marked seul decides. Nothing comes back when no row holds 1 there, whereas a
// table without such a column is a mistake of the caller and throws.
std::optional<BaseModel> par_defaut(DatabaseWorker& db, const ModelDef& def) {
    for (const auto& colonne : def.colonnes)
        if (colonne.seul) return par_colonne(db, def, colonne.nom, 1);
    throw std::invalid_argument(def.table + " has no default row");
}

std::vector<Row> for_parent(DatabaseWorker& db, const ModelDef& def, std::string_view colonne, const Value& valeur) {
    return db.fetch_all("SELECT * FROM " + def.table + " WHERE " + def.declaree(colonne).nom + " = ? ORDER BY " + def.pk,
                        {valeur});
}

void reecrire(DatabaseWorker& db, const ModelDef& def, const Row& parent, const std::vector<Row>& lignes) {
    db.bloc([&] {
        std::vector<std::string> conditions;
        Params params;
        for (auto [nom, valeur] : parent) {
            conditions.push_back(def.declaree(nom).nom + " = ?");
            params.push_back(valeur);
        }
        db.delete_from(def.table, joindre(conditions, " AND "), params);
        for (const auto& ligne : lignes) {
            // The columns of the parent win over those of the line, so a line cannot land under
            // another parent. Lines come without the id of a row just deleted: valider would look
            // for it and refuse the record as gone.
            BaseModel fiche(db, def, Row(ligne).mettre(parent));
            // The old rows are already deleted here, so a refused line ends the whole rewriting
            // instead of being skipped.
            if (!fiche.save()) throw fiche.erreur();
        }
    });
}

std::vector<Choix> choix(DatabaseWorker& db, const ModelDef& def, std::string_view colonne) {
    const auto& reference = def.declaree(colonne);
    if (!reference.vers) throw std::invalid_argument(def.table + "." + reference.nom + " names no table");
    // The values offered are those the column stores: ids for a CLE, the business key for another
    // reference, which the empty name stands for.
    return choix_parmi(db, *reference.vers, {}, reference.sorte == Sorte::CLE ? "id" : "");
}

std::vector<Choix> choix_parmi(DatabaseWorker& db, const ModelDef& def, std::string_view condition, std::string_view colonne,
                               const Params& valeurs) {
    const auto ou = [](const std::string& texte, const std::string& sinon) { return texte.empty() ? sinon : texte; };
    const std::string libelle = ou(def.choix.libelle, def.libelle);
    std::vector<std::string> conditions;
    // The brackets keep an OR inside its own condition: "a = 1 OR b = 1" joined bare to another by
    // AND would let rows with a = 1 escape the second.
    for (auto c : {std::string_view(def.choix.filtre), condition})
        if (!c.empty()) conditions.push_back("(" + std::string(c) + ")");
    const lecture_entiere::Permise permise;  // a choice list holds all that may be chosen
    auto rows = db.fetch_all("SELECT " + std::string(colonne.empty() ? def.cle_metier() : colonne) + " AS valeur, " + libelle +
                                 " AS libelle, " + def.cle_metier() + " AS code FROM " + ou(def.choix.vue, def.table) +
                                 (conditions.empty() ? "" : " WHERE " + joindre(conditions, " AND ")) + " ORDER BY " +
                                 ou(def.choix.tri, libelle),
                             valeurs);
    // Without an order of its own the list is sorted again by comparer, so that it does not depend
    // on how the engine sorts texts.
    if (def.choix.tri.empty())
        std::ranges::stable_sort(rows,
                                 [](const Row& a, const Row& b) { return comparer(a.texte("libelle"), b.texte("libelle")) < 0; });
    // Labels are counted first, so that only those borne twice or more get their code: two rows
    // "Martin" become "Martin (C1)" and "Martin (C2)", a single one stays "Martin".
    std::unordered_map<std::string, int> porteurs;
    for (const auto& row : rows) ++porteurs[row.texte("libelle")];
    std::vector<Choix> liste;
    for (const auto& row : rows) {
        std::string nom = row.texte("libelle");
        if (porteurs[nom] > 1) nom += " (" + row.texte("code") + ")";
        liste.push_back({row["valeur"], std::move(nom)});
    }
    return liste;
}

// The field where nommer puts the name: "client" gives "client.nom", beside the reference itself.
std::string nom_de(std::string_view colonne) {
    return std::string(colonne) + ".nom";
}

void nommer(DatabaseWorker& db, const ModelDef& def, const std::vector<std::string>& colonnes, std::vector<Row>& lignes) {
    for (const auto& nom : colonnes) {
        const ColonneDef* reference = def.colonne(nom);
        if (!reference || !reference->vers) continue;
        // Each key is asked for once: 300 lines that share 5 clients look up 5 keys.
        std::set<std::string> cles;
        for (const Row& ligne : lignes)
            if (!ligne.est_vide(nom)) cles.insert(ligne.texte(nom));
        if (cles.empty()) continue;
        const ModelDef& vers = *reference->vers;
        const std::string cle = reference->sorte == Sorte::CLE ? vers.pk : vers.cle_metier();
        // Keyed by text, so that a number on one side and the same number as text on the other
        // still meet.
        std::unordered_map<std::string, std::string> noms;
        for (const Row& row : db.find_in(vers.table, cle, {cles.begin(), cles.end()}))
            noms.emplace(row.texte(cle), row.texte(vers.libelle));
        // A line whose reference is empty or not found gets no name field.
        for (Row& ligne : lignes)
            if (const auto it = noms.find(ligne.texte(nom)); it != noms.end()) ligne.mettre(nom_de(nom), it->second);
    }
}

void tracer(DatabaseWorker& db, const char* acte, std::string_view table, const Value& cle, std::string_view avant,
            std::string_view apres) {
    // Makes a free act the innermost one, so that the trace does not count as a second writing of
    // the act that caused it.
    const ActeLibre libre;
    db.noter("audit_log", {{"utilisateur_id", utilisateur_au_travail()},
                           {"action", acte},
                           {"table_cible", table},
                           {"enregistrement_id", cle.attendue() ? cle : Value(cle.texte())},
                           {"donnees_avant", avant},
                           {"donnees_apres", apres},
                           {"date_action", maintenant()}});
}

// Takes a function rather than an id: it is called at each question, so the answer follows whoever
// is at work then.
void nommer_utilisateur(std::function<Value()> id) {
    utilisateur() = std::move(id);
}

// Null until a function has been given; ActeLibre::exiger reads null as nobody at work and lets
// writings outside of an act pass.
Value utilisateur_au_travail() {
    const auto& id = utilisateur();
    return id ? id() : Value();
}

}  // namespace modeles

#include "db/base_model.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/lecteurs.h"
#include "db/lecture_entiere.h"
#include "db/query_builder.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <cmath>
#include <nlohmann/json.hpp>
#include <numeric>
#include <set>
#include <unordered_map>

namespace {

constexpr const char* DISPARU = a_traduire("Cet enregistrement n'existe plus : il a été supprimé entre-temps.");

/// "2024-2-5" as 2024-02-05; nothing when it is no real day.
std::optional<std::string> jour(std::string_view texte) {
    const auto parties = decouper(texte, "-");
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
        if (auto n = lire_entier(texte)) return *n;
        if (auto x = lire_reel(texte)) return *x;
    }
    return valeur;
}

/// What the database receives: an empty field is null, or the default where null is refused.
Value a_stocker(const ColonneDef& colonne, const Value& valeur) {
    if (valeur.est_vide() || (colonne.sorte == Sorte::CLE && valeur == Value(0)))
        return colonne.nullable ? Value() : colonne.defaut;
    return valeur;
}

/// Why the value does not fit its kind; empty when it does.
std::string refus_sorte(const ColonneDef& colonne, const Value& valeur) {
    if (valeur.est_vide()) return {};
    if ((colonne.est_nombre() || colonne.sorte == Sorte::CLE) && !valeur.est_nombre())
        return tr("La valeur doit être numérique.");
    if (colonne.sorte == Sorte::DATE && !jour(valeur.texte())) return tr("Format de date invalide (attendu : AAAA-MM-JJ).");
    if (colonne.largeur && nb_caracteres(valeur.texte()) > colonne.largeur)
        return tr("Maximum {n} caractères autorisés.", {{"n", colonne.largeur}});
    return {};
}

std::string refus(const BaseModel& fiche, const ColonneDef& colonne, const Regle& regle) {
    const Value& valeur = fiche[colonne.nom];
    const bool vide = valeur.est_vide();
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
            if (vide && (colonne.nullable || colonne.est_obligatoire())) break;
            if (std::ranges::find(regle.valeurs, valeur, &EntreeDef::valeur) == regle.valeurs.end()) {
                std::vector<std::string> acceptees;
                for (const auto& entree : regle.valeurs) acceptees.push_back(entree.valeur.texte());
                return message(a_traduire("Valeur non autorisée. Valeurs acceptées : {values}."),
                               {{"values", joindre(acceptees, ", ")}});
            }
            break;
        case Regle::SUGGERE: break;
        case Regle::UNIQUE: {
            if (vide) break;
            const auto& def = fiche.def();
            std::string sql = "SELECT COUNT(*) FROM " + def.table + " WHERE " + colonne.nom + " = ?";
            Params params{valeur};
            if (!regle.colonne.empty()) {
                sql += " AND " + regle.colonne + " = ?";
                params.push_back(fiche[regle.colonne]);
            }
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
            const std::string ici = valeur.texte(), autre = fiche.texte(regle.colonne);
            if (!vide && !autre.empty() && (regle.genre == Regle::APRES ? ici <= autre : ici < autre)) return message("");
            break;
        }
    }
    return {};
}

/// Only names that the table declares reach SQL, as text; a misspelled one must not pass for an empty column.
const ColonneDef& declaree(const ModelDef& def, std::string_view nom) {
    if (const auto* colonne = def.colonne(nom)) return *colonne;
    throw std::invalid_argument("no column " + std::string(nom) + " in " + def.table);
}

std::function<Value()>& utilisateur() {
    static std::function<Value()> id;
    return id;
}

/// One JSON object of the columns that the trail may keep; empty for an empty row.
std::string en_json(const ModelDef& def, const Row& row) {
    std::string json;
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

std::string en_texte(const Erreurs& erreurs) {
    std::vector<std::string> lignes;
    for (const auto& [colonne, message] : erreurs)
        lignes.push_back((erreurs.table ? erreurs.table->titre(colonne) : colonne) + " : " + message);
    return joindre(lignes, " | ");
}

BaseModel::BaseModel(DatabaseWorker& db, const ModelDef& def, Row valeurs) : db_(&db), def_(&def), valeurs_(std::move(valeurs)) {
    erreurs_.table = &def;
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
    for (const auto& colonne : def_->etiquette.empty() ? std::vector{def_->libelle} : def_->etiquette)
        if (!valeurs_.est_vide(colonne)) noms.push_back(texte(colonne));
    return noms.empty() ? tr("(sans libellé)") : joindre(noms, " — ");
}

void BaseModel::refuser(std::string_view colonne, std::string message) {
    erreurs_[std::string(colonne)] = std::move(message);
}

BaseModel::Colonnes BaseModel::colonnes_tenues() const {
    Colonnes tenues;
    for (const auto& colonne : def_->colonnes)
        if (est_nouveau() || (valeurs_.contient(colonne.nom) && !colonne.a_part)) tenues.push_back(&colonne);
    return tenues;
}

bool BaseModel::validate() {
    Colonnes colonnes = colonnes_tenues();
    return valider(colonnes);
}

bool BaseModel::valider(Colonnes& colonnes) {
    erreurs_.clear();
    lire_stocke();
    if (stocke_.empty() && !est_nouveau() && def_->pk == "id") {
        refuser(def_->pk, tr(DISPARU));
        return false;
    }
    // Rules that join several columns see the record as it will stand: what is not written now is what the base holds,
    // whatever the caller read before.
    for (const auto& [nom, valeur] : stocke_)
        if (nom != def_->pk && std::ranges::find(colonnes, nom, &ColonneDef::nom) == colonnes.end()) valeurs_.mettre(nom, valeur);
    const Row donnees = valeurs_;

    for (const auto* colonne : colonnes)
        if (valeurs_.contient(colonne->nom)) valeurs_.mettre(colonne->nom, normaliser(*colonne, valeurs_[colonne->nom]));
    if (def_->preparer) def_->preparer(*this);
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

void BaseModel::lire_stocke() {
    stocke_ = est_nouveau()
                  ? Row()
                  : db_->fetch_one("SELECT * FROM " + def_->table + " WHERE " + def_->pk + " = ?", {cle()}).value_or(Row());
}

bool BaseModel::save() {
    return ecrire(colonnes_tenues());
}

bool BaseModel::save_columns(const std::vector<std::string>& colonnes) {
    Colonnes choisies;
    for (const auto& nom : colonnes) choisies.push_back(&declaree(*def_, nom));
    return ecrire(std::move(choisies));
}

bool BaseModel::ecrire(Colonnes colonnes) {
    return db_->bloc([&] {
        if (!valider(colonnes)) return false;
        Row row;
        for (const auto* colonne : colonnes)
            if (valeurs_.contient(colonne->nom)) row.mettre(colonne->nom, a_stocker(*colonne, valeurs_[colonne->nom]));
        const std::string instant = db_->maintenant_serveur();  // whatever the clock of this station says
        const auto dater = [&](const char* nom) {
            if (const auto* colonne = def_->colonne(nom); colonne && (stocke_.empty() || !colonne->a_part))
                row.mettre(nom, colonne->sorte == Sorte::DATE ? instant.substr(0, 10) : instant);
        };
        dater("date_modification");
        if (stocke_.empty()) {
            if (row.est_vide("date_creation")) dater("date_creation");
            inserer(row);
        } else if (!modifier(row)) {
            refuser(def_->pk, tr(DISPARU));
            return false;
        }
        for (const auto& colonne : def_->colonnes)
            if (colonne.seul && row.vrai(colonne.nom))
                db_->update(def_->table, {{colonne.nom, 0}}, colonne.nom + " = 1 AND " + def_->pk + " <> ?", {cle()});
        valeurs_.mettre(row);
        return true;
    });
}

void BaseModel::inserer(Row& row) {
    if (def_->une_ligne) row.mettre(def_->pk, 1);  // of two stations that insert it, one is refused
    mettre(def_->pk, db_->insert(def_->table, row, def_->pk));
    auditer("INSERT", "Création", {}, row);
}

bool BaseModel::modifier(Row& row) {
    row.retirer(def_->pk);
    // MySQL does not follow a changed code inside one table: its rows let go of it meanwhile.
    std::vector<std::pair<std::string, std::vector<Value>>> suspendues;
    const Value ancien = stocke_[def_->code];
    if (db_->est_mysql() && row.contient(def_->code) && !(row[def_->code] == ancien))
        for (const auto& colonne : def_->colonnes)
            if (colonne.vers == def_ && colonne.sorte == Sorte::REFERENCE) {
                std::vector<Value> cles;
                for (const auto& r : db_->find_in(def_->table, colonne.nom, {ancien})) cles.push_back(r[def_->pk]);
                db_->update(def_->table, {{colonne.nom, nullptr}}, colonne.nom + " = ?", {ancien});
                suspendues.emplace_back(colonne.nom, std::move(cles));
            }
    const auto n = db_->update(def_->table, row, def_->pk + " = ?", {cle()});
    for (const auto& [colonne, cles] : suspendues)
        for (const auto& cle : cles) db_->update(def_->table, {{colonne, row[def_->code]}}, def_->pk + " = ?", {cle});
    if (!n) return false;
    auditer("UPDATE", "Modification", stocke_, Row(stocke_).mettre(row));
    return true;
}

bool BaseModel::delete_() {
    if (cle().est_vide()) return false;
    return db_->bloc([&] {
        lire_stocke();
        if (stocke_.empty()) return false;
        if (std::ranges::find(def_->indispensables, stocke_.texte(def_->code)) != def_->indispensables.end())
            throw ErreurMetier(tr("« {libelle} » sert au programme lui-même : il ne peut pas être supprimé.",
                                  {{"libelle", BaseModel(*db_, *def_, stocke_).display_label()}}));
        if (def_->avant_suppression) def_->avant_suppression(*this);
        if (!db_->delete_from(def_->table, def_->pk + " = ?", {cle()})) return false;
        auditer("DELETE", "Suppression", stocke_, {});
        return true;
    });
}

bool BaseModel::refresh() {
    lire_stocke();
    valeurs_.mettre(stocke_);
    return !stocke_.empty();
}

void BaseModel::auditer(const char* acte, const char* verbe, const Row& avant, const Row& apres) {
    if (!def_->audit) return;
    const Row& row = apres.empty() ? avant : apres;
    std::string nom;
    for (const char* colonne : {"code", "login", "numero"})
        if (!row.est_vide(colonne)) nom = row.texte(colonne);
    action("%s %s %s", {verbe, def_->table, nom.empty() ? "#" + cle().texte() : nom});
    modeles::tracer(*db_, acte, def_->table, cle(), en_json(*def_, avant), en_json(*def_, apres));
}

namespace modeles {

namespace {

struct Requete {
    std::string sql;
    Params params;
};

bool est_montant(const ModelDef& def, const std::string& nom) {
    const auto* colonne = def.colonne(nom);
    return colonne && colonne->sorte == Sorte::NOMBRE;
}

/// The searched columns of texts, those of the table itself first, then by the column that names another table.
std::vector<std::pair<const ColonneDef*, std::vector<std::string>>> cherchees(const ModelDef& def) {
    std::vector<std::pair<const ColonneDef*, std::vector<std::string>>> groupes;
    for (const std::string& cherche : def.cherche) {
        if (est_montant(def, cherche)) continue;
        const auto point = cherche.find('.');
        const ColonneDef* reference = point == cherche.npos ? nullptr : &declaree(def, cherche.substr(0, point));
        auto groupe = std::find_if(groupes.begin(), groupes.end(), [&](const auto& g) { return g.first == reference; });
        if (groupe == groupes.end()) groupe = groupes.insert(reference ? groupes.end() : groupes.begin(), {reference, {}});
        groupe->second.push_back(reference ? cherche.substr(point + 1) : cherche);
    }
    return groupes;
}

/// "12 500" is one: an amount as people write it.
std::vector<std::string> en_mots(std::string_view texte) {
    const auto chiffre = [&](std::size_t i) { return i < texte.size() && texte[i] >= '0' && texte[i] <= '9'; };
    const auto milliers_apres = [&](std::size_t i) {
        return i > 0 && chiffre(i - 1) && chiffre(i + 1) && chiffre(i + 2) && chiffre(i + 3) && !chiffre(i + 4);
    };
    std::vector<std::string> mots;
    for (texte = rogner(texte); !texte.empty(); texte = rogner(texte)) {
        std::size_t fin = 0;
        while (fin < texte.size() && (!longueur_blanc(texte.substr(fin)) || milliers_apres(fin))) ++fin;
        mots.emplace_back(texte.substr(0, fin));
        texte.remove_prefix(fin);
    }
    return mots;
}

/// What is searched: the words of a text as it was typed, or some that are given.
struct Termes {
    std::vector<std::string> mots;
    Jokers jokers;

    explicit Termes(const Recherche& r)
        : mots(r.texte.empty() ? r.mots : en_mots(r.texte)),
          jokers(r.texte.empty() ? Jokers::ECHAPPES : Jokers::ACTIFS) {}
};

/// The values that people read under a name that holds the word, in the searched columns of the table itself.
std::vector<std::pair<std::string, Value>> nommees(const ModelDef& def, const std::string& mot) {
    std::vector<std::pair<std::string, Value>> nommees;
    for (const auto& nom : def.cherche)
        if (const auto* colonne = def.colonne(nom); colonne && colonne->entrees())
            for (const auto& [valeur, libelle] : *colonne->entrees())
                if (plier(tr_libelle(libelle)).find(plier(mot)) != std::string::npos) nommees.emplace_back(nom, valeur);
    return nommees;
}

/// The amounts that the word writes: "12 500" finds those that are shown so, whatever their cents. Numbers of documents
/// begin with zeros.
std::vector<std::string> montants(const ModelDef& def, const std::string& mot, Params& params) {
    std::vector<std::string> ou;
    const auto cherche = mot.starts_with('0') ? std::nullopt : lire_saisie(mot);
    if (!cherche || *cherche <= 0) return ou;
    const bool entier = *cherche == std::floor(*cherche);
    for (const auto& nom : def.cherche) {
        if (!est_montant(def, nom)) continue;
        ou.push_back("(" + nom + " >= ? AND " + nom + " < ?)");
        params.emplace_back(*cherche - (entier ? 0.5 : 0.005));
        params.emplace_back(*cherche + (entier ? 1 : 0.005));
    }
    return ou;
}

/// The column of another table that a reference holds.
std::string cle_de(const ColonneDef& reference) {
    return reference.sorte == Sorte::CLE ? "id" : reference.vers->cle_metier();
}

/// The rows whose searched columns hold the word.
std::string contient(DatabaseWorker& db, const ModelDef& def, const std::string& mot, Jokers jokers, Params& params,
                     bool par_index) {
    std::vector<std::string> ou;
    for (const auto& [reference, colonnes] : cherchees(def)) {
        if (reference) {
            // "+": no index of the column.
            ou.push_back((par_index ? "" : "+") + reference->nom + " IN (SELECT " + cle_de(*reference) + " FROM " +
                         reference->vers->table + " WHERE " +
                         db.contient_expr(reference->vers->table, colonnes, {mot}, params, {}, jokers) + ")");
        } else if (par_index) {
            ou.push_back(db.contient_expr(def.table, colonnes, {mot}, params, {}, jokers));
        } else {
            for (const auto& colonne : colonnes) ou.push_back(db.mot_expr(colonne, mot, params, jokers));
        }
    }
    for (auto& [nom, valeur] : nommees(def, mot)) {
        ou.push_back(nom + " = ?");
        params.push_back(std::move(valeur));
    }
    if (const auto egaux = montants(def, mot, params); !egaux.empty()) {
        const std::string egal = joindre(egaux, " OR ");
        // In the list of keys that the index of texts gives: beside it, every row would be read.
        if (par_index && ou.size() == 1 && ou.front().ends_with(" MATCH ?)"))
            ou.front().replace(ou.front().size() - 1, 1, " UNION ALL SELECT id FROM " + def.table + " WHERE " + egal + ")");
        else
            ou.push_back(egal);
    }
    return "(" + joindre(ou, " OR ") + ")";
}

/// The rows that hold them all. Without `par_index`, each row is read in the order of the list.
std::string contient(DatabaseWorker& db, const ModelDef& def, const Termes& termes, Params& params, bool par_index) {
    const auto groupes = cherchees(def);
    const bool simples = std::ranges::all_of(termes.mots, [&](const auto& mot) {
        Params perdus;
        return nommees(def, mot).empty() && montants(def, mot, perdus).empty();
    });
    if (par_index && simples && groupes.size() == 1 && !groupes.front().first)
        return db.contient_expr(def.table, groupes.front().second, termes.mots, params, {}, termes.jokers);
    // Several words that one article holds together mean that article, not the lines of a document whose number has one of them.
    if (termes.mots.size() > 1)
        for (const auto& [reference, colonnes] : groupes) {
            if (!reference || colonnes.size() < 2) continue;
            Params siens;
            const std::string nommes = " FROM " + reference->vers->table + " WHERE " +
                                       db.contient_expr(reference->vers->table, colonnes, termes.mots, siens, {}, termes.jokers);
            if (!db.fetch_one("SELECT 1" + nommes, siens)) continue;
            params.insert(params.end(), siens.begin(), siens.end());
            return (par_index ? "" : "+") + reference->nom + " IN (SELECT " + cle_de(*reference) + nommes + ")";
        }
    std::vector<std::string> et;
    for (const auto& mot : termes.mots) et.push_back(contient(db, def, mot, termes.jokers, params, par_index));
    return joindre(et, " AND ");
}

Requete selection(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, bool par_index = true);

/// The document whose whole number is looked for, if the search has it, or what is numbered likewise. A server would read every
/// other to find who else bears that number somewhere.
std::optional<Requete> par_numero(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, const Termes& termes) {
    constexpr std::size_t ENTIER = 6;  // shorter ones begin others
    if (db.est_sqlite() || def.code != "numero" || termes.mots.size() != 1 || termes.mots.front().size() < ENTIER ||
        !std::ranges::count(def.cherche, def.code))
        return {};
    Recherche numero = recherche;
    numero.texte.clear();
    numero.mots.clear();
    numero.et("numero IN (?, ?)", {termes.mots.front(), majuscules(termes.mots.front())});
    auto choisies = selection(db, def, numero);
    if (!db.fetch_one("SELECT 1 FROM " + def.table + choisies.sql, choisies.params)) return {};
    return choisies;
}

/// " WHERE …", empty when every row is chosen.
Requete selection(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, bool par_index) {
    std::vector<std::string> conditions;
    Params params;
    const Termes termes(recherche);
    if (auto choisie = par_numero(db, def, recherche, termes)) return *choisie;
    if (!termes.mots.empty() && !def.cherche.empty()) conditions.push_back(contient(db, def, termes, params, par_index));
    for (auto [nom, valeur] : recherche.criteres) {
        const auto& colonne = nom == def.pk ? def.pk : declaree(def, nom).nom;
        conditions.push_back(colonne + (valeur.est_null() ? " IS NULL" : " = ?"));
        if (!valeur.est_null()) params.push_back(valeur);
    }
    if (!recherche.condition.empty()) {
        conditions.push_back("(" + recherche.condition + ")");
        params.insert(params.end(), recherche.valeurs.begin(), recherche.valeurs.end());
    }
    return {conditions.empty() ? "" : " WHERE " + joindre(conditions, " AND "), std::move(params)};
}

/// Names are sorted as people do; codes, states and dates, which are short, as they are stored.
std::string a_trier(DatabaseWorker& db, const ModelDef& def, const std::string& nom) {
    const auto* colonne = def.colonne(nom);
    const bool est_nom = colonne && colonne->sorte == Sorte::TEXTE && !colonne->entrees() &&
                         (nom == def.libelle || !colonne->largeur || colonne->largeur > 60);
    return est_nom ? db.ordre_expr(def.table, nom) : nom;
}

/// Whether an index gives the rows of a search in its order: nothing stands in it before that column but what all of them share.
/// For SQLite.
bool se_lit_dans_l_ordre(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche) {
    Params valeurs = {def.table, recherche.tri, a_trier(db, def, recherche.tri) == recherche.tri ? "BINARY" : "humain"};
    std::string communes = "''";
    for (const auto& [nom, _] : recherche.criteres) {
        communes += ", ?";
        valeurs.emplace_back(nom);
    }
    return !db.fetch_scalar(
                  "SELECT 1 FROM pragma_index_list(?) i JOIN pragma_index_xinfo(i.name) c"
                  " WHERE i.partial = 0 AND c.name = ? AND c.coll = ? AND NOT EXISTS"
                  " (SELECT 1 FROM pragma_index_xinfo(i.name) a WHERE a.seqno < c.seqno AND a.name NOT IN (" +
                      communes + "))",
                  valeurs)
                .est_null();
}

struct Cles {
    std::int64_t nombre = 0;
    std::string liste;  // "[3,17]", for `json_each`
};
/// The first keys that a SELECT of `cle` gives. The engine writes them down: a row each would cost as much as finding them.
Cles lire_cles(DatabaseWorker& db, const std::string& cle, const std::string& depuis, const Params& params, std::int64_t limite) {
    const auto lues = db.fetch_one("SELECT COUNT(*) AS nombre, json_group_array(cle) AS liste FROM (SELECT " + cle +
                                       " AS cle FROM " + depuis + " LIMIT " + std::to_string(limite) + ")",
                                   params);
    return {lues->entier("nombre"), lues->texte("liste")};
}

/// The same for one page. Few rows are sorted once an index of texts has found them; many are met soon in the order of
/// the list, whose index, if there is one, then serves instead.
Requete selection_de_page(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche) {
    auto choisies = selection(db, def, recherche);
    if (def.pk != "id" || choisies.sql.find(" MATCH ") == choisies.sql.npos) return choisies;
    const std::string index = "texte_" + def.table, trouvees_par = index + " WHERE " + index + " MATCH ?",
                      des_cles = "SELECT rowid FROM " + trouvees_par, debut = " WHERE id IN (";
    bool courant = false;
    // Where that index alone decides, it is asked once.
    const bool seul = choisies.sql.starts_with(debut + des_cles + ")");
    if (seul) {
        auto trouvees = lire_cles(db, "rowid", trouvees_par, {choisies.params.front()}, 5 * db.BEAUCOUP);
        courant = trouvees.nombre == 5 * db.BEAUCOUP;
        if (!courant) {
            choisies.sql.replace(debut.size(), des_cles.size(), "SELECT value FROM json_each(?)");
            choisies.params.front() = std::move(trouvees.liste);
        }
    } else if (const auto propres = cherchees(def).front(); !propres.first) {
        const Termes termes(recherche);
        courant = db.est_courant(def.table, propres.second, termes.mots, termes.jokers);
    }
    if (!courant) {
        auto trouvees = lire_cles(db, "id", def.table + choisies.sql, choisies.params, db.BEAUCOUP);
        if (trouvees.nombre < db.BEAUCOUP) return {debut + "SELECT value FROM json_each(?))", {std::move(trouvees.liste)}};
    }
    if (!recherche.tri.empty() && !se_lit_dans_l_ordre(db, def, recherche)) return choisies;
    if (courant || !seul) return selection(db, def, recherche, false);
    // "+": read in the order of the list, each row is looked for among those found.
    choisies.sql.insert(debut.find("id"), "+");
    return choisies;
}

/// No two rows are equal in the order of this column: nothing need decide after it. Firebird reads an index for no more.
bool est_unique(DatabaseWorker& db, const ModelDef& def, const std::string& nom) {
    const auto* colonne = def.colonne(nom);
    return nom == def.pk ||
           (colonne && a_trier(db, def, nom) == nom && std::ranges::any_of(colonne->regles, [](const Regle& regle) {
                return regle.genre == Regle::UNIQUE && regle.colonne.empty();
            }));
}

std::string ordre(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche) {
    if (recherche.tri.empty() && !def.tri.empty()) {
        auto colonnes = decouper(def.tri, ", ");
        const bool decide = est_unique(db, def, decouper(colonnes.back(), " ").front());
        for (auto& colonne : colonnes) colonne = a_trier(db, def, colonne);
        return " ORDER BY " + joindre(colonnes, ", ") +
               (decide ? "" : ", " + def.pk + (def.tri.ends_with(" DESC") ? " DESC" : ""));
    }
    const auto& nom = recherche.tri.empty() ? def.libelle : recherche.tri;
    const std::string sens = recherche.decroissant ? " DESC" : "";
    if (nom.empty() || nom == def.pk) return " ORDER BY " + def.pk + sens;
    return " ORDER BY " + a_trier(db, def, declaree(def, nom).nom) + sens +
           (est_unique(db, def, nom) ? "" : ", " + def.pk + sens);
}

/// What lists read: the table, dressed with its labels where it has a view.
const std::string& source(const ModelDef& def) {
    return def.vue.empty() ? def.table : def.vue;
}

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

Recherche& Recherche::et(std::string_view autre, const Params& ses_valeurs) {
    condition = (condition.empty() ? "(" : "(" + condition + ") AND (") + std::string(autre) + ")";
    valeurs.insert(valeurs.end(), ses_valeurs.begin(), ses_valeurs.end());
    return *this;
}

std::vector<Row> search(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, const Page& page) {
    const auto choisies = selection_de_page(db, def, recherche);
    const auto tri = ordre(db, def, recherche);
    // The keys of the page first: sorting and skipping a million rows then carries none of them.
    const auto cles = db.avec_page("SELECT " + def.pk + " AS cle_page FROM " + def.table + choisies.sql + tri, page);
    // Firebird would else compute the whole view, and look for the keys in it; SQLite does so with LEFT.
    return db.fetch_all("SELECT t.* FROM (" + cles + ") p " + (db.est_firebird() ? "LEFT " : "") + "JOIN " + source(def) +
                            " t ON t." + def.pk + " = p.cle_page" + tri,
                        choisies.params);
}

std::optional<std::int64_t> place(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, const std::string& colonne,
                                  const Value& valeur) {
    auto choisies = selection_de_page(db, def, recherche);
    choisies.params.push_back(valeur);
    const Value rang =
        db.fetch_scalar("SELECT rang FROM (SELECT " + colonne + " AS cle_rang, ROW_NUMBER() OVER (" + ordre(db, def, recherche) +
                            ") AS rang FROM " + def.table + choisies.sql + ") r WHERE cle_rang = ?",
                        choisies.params);
    return rang.est_null() ? std::nullopt : std::optional(rang.entier() - 1);
}

/// All rows of a large list, each of which has its day, cut by these: where an index has them behind what the rows share.
static std::vector<Recherche> en_tranches(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche) {
    constexpr int PARTS = 6;
    constexpr std::int64_t LONGUE = 50'000;
    std::vector<Recherche> tranches = {recherche};
    Recherche par_jour = recherche;
    par_jour.tri = decouper(def.tri, " ").front();
    const std::string& jour = par_jour.tri;
    if (!db.est_sqlite() || !def.grande || !jour.starts_with("date_") || !recherche.condition.empty() ||
        !Termes(recherche).mots.empty() || db.table(def.table).count() < LONGUE || !se_lit_dans_l_ordre(db, def, par_jour))
        return tranches;
    const auto borne = [&](const std::string& laquelle) {
        return Date::lire(calculer(db, def, recherche, laquelle + "(" + jour + ") AS jour").front().texte("jour"));
    };
    const auto debut = borne("MIN"), fin = borne("MAX");
    if (!debut || !fin) return tranches;
    for (int i = 1; i < PARTS; ++i) {
        const std::string limite = debut->plus_jours((*fin - *debut) * i / PARTS).texte();
        tranches.back().et(jour + " < ?", {limite});
        tranches.push_back(recherche);
        tranches.back().et(jour + " >= ?", {limite});
    }
    return tranches;
}

std::int64_t count_search(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche) {
    const auto tranches = en_tranches(db, def, recherche);
    std::vector<std::int64_t> nombres(tranches.size());
    std::vector<std::function<void(DatabaseWorker&)>> parts;
    for (std::size_t i = 0; i < tranches.size(); ++i)
        parts.emplace_back([&, i](DatabaseWorker& autre) {
            nombres[i] = calculer(autre, def, tranches[i], "COUNT(*) AS nombre").front().entier("nombre");
        });
    lecteurs::repartir(db, parts);
    return std::accumulate(nombres.begin(), nombres.end(), std::int64_t{0});
}

void parcourir(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche,
               const std::function<bool(const Row&)>& fonction) {
    const auto choisies = selection(db, def, recherche);
    // Under the name of the table, by which conditions may call its columns.
    db.parcourir("SELECT * FROM " + source(def) + " " + def.table + choisies.sql + ordre(db, def, recherche), choisies.params,
                 fonction);
}

std::vector<Row> calculer(DatabaseWorker& db, const ModelDef& def, const Recherche& recherche, std::string_view champs,
                          std::string_view groupe) {
    const auto choisies = selection(db, def, recherche);
    return db.fetch_all("SELECT " + std::string(champs) + " FROM " + def.table + choisies.sql +
                            (groupe.empty() ? "" : " GROUP BY " + std::string(groupe)),
                        choisies.params);
}

std::optional<BaseModel> par_defaut(DatabaseWorker& db, const ModelDef& def) {
    for (const auto& colonne : def.colonnes)
        if (colonne.seul) return par_colonne(db, def, colonne.nom, 1);
    throw std::invalid_argument(def.table + " has no default row");
}

std::vector<Row> for_parent(DatabaseWorker& db, const ModelDef& def, std::string_view colonne, const Value& valeur) {
    return db.fetch_all("SELECT * FROM " + def.table + " WHERE " + declaree(def, colonne).nom + " = ? ORDER BY " + def.pk,
                        {valeur});
}

void reecrire(DatabaseWorker& db, const ModelDef& def, const Row& parent, const std::vector<Row>& lignes) {
    db.bloc([&] {
        std::vector<std::string> conditions;
        Params params;
        for (auto [nom, valeur] : parent) {
            conditions.push_back(declaree(def, nom).nom + " = ?");
            params.push_back(valeur);
        }
        db.delete_from(def.table, joindre(conditions, " AND "), params);
        for (const auto& ligne : lignes) {
            BaseModel fiche(db, def, Row(ligne).mettre(parent));
            if (!fiche.save()) throw fiche.erreur();
        }
    });
}

std::vector<Choix> choix(DatabaseWorker& db, const ModelDef& def, std::string_view colonne) {
    const auto& reference = declaree(def, colonne);
    if (!reference.vers) throw std::invalid_argument(def.table + "." + reference.nom + " names no table");
    return choix_parmi(db, *reference.vers, {}, reference.sorte == Sorte::CLE ? "id" : "");
}

std::vector<Choix> choix_parmi(DatabaseWorker& db, const ModelDef& def, std::string_view condition, std::string_view colonne) {
    const auto ou = [](const std::string& texte, const std::string& sinon) { return texte.empty() ? sinon : texte; };
    const std::string libelle = ou(def.choix.libelle, def.libelle);
    std::vector<std::string> conditions;
    for (auto c : {std::string_view(def.choix.filtre), condition})
        if (!c.empty()) conditions.push_back("(" + std::string(c) + ")");
    const lecture_entiere::Permise permise;  // a choice list holds all that may be chosen
    auto rows = db.fetch_all("SELECT " + std::string(colonne.empty() ? def.cle_metier() : colonne) + " AS valeur, " + libelle +
                             " AS libelle, " + def.cle_metier() + " AS code FROM " + ou(def.choix.vue, def.table) +
                             (conditions.empty() ? "" : " WHERE " + joindre(conditions, " AND ")) + " ORDER BY " +
                             ou(def.choix.tri, libelle));
    if (def.choix.tri.empty())
        std::ranges::stable_sort(rows,
                                 [](const Row& a, const Row& b) { return comparer(a.texte("libelle"), b.texte("libelle")) < 0; });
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

std::string nom_de(std::string_view colonne) {
    return std::string(colonne) + ".nom";
}

void nommer(DatabaseWorker& db, const ModelDef& def, const std::vector<std::string>& colonnes, std::vector<Row>& lignes) {
    for (const auto& nom : colonnes) {
        const ColonneDef* reference = def.colonne(nom);
        if (!reference || !reference->vers) continue;
        std::set<std::string> cles;
        for (const Row& ligne : lignes)
            if (!ligne.est_vide(nom)) cles.insert(ligne.texte(nom));
        if (cles.empty()) continue;
        const ModelDef& vers = *reference->vers;
        const std::string cle = reference->sorte == Sorte::CLE ? vers.pk : vers.cle_metier();
        std::unordered_map<std::string, std::string> noms;
        for (const Row& row : db.find_in(vers.table, cle, {cles.begin(), cles.end()}))
            noms.emplace(row.texte(cle), row.texte(vers.libelle));
        for (Row& ligne : lignes)
            if (const auto it = noms.find(ligne.texte(nom)); it != noms.end()) ligne.mettre(nom_de(nom), it->second);
    }
}

void tracer(DatabaseWorker& db, const char* acte, std::string_view table, const Value& cle, std::string_view avant,
            std::string_view apres) {
    const ActeLibre libre;
    db.noter("audit_log", {{"utilisateur_id", utilisateur_au_travail()},
                           {"action", acte},
                           {"table_cible", table},
                           {"enregistrement_id", cle.attendue() ? cle : Value(cle.texte())},
                           {"donnees_avant", avant},
                           {"donnees_apres", apres},
                           {"date_action", maintenant()}});
}

void nommer_utilisateur(std::function<Value()> id) {
    utilisateur() = std::move(id);
}

Value utilisateur_au_travail() {
    const auto& id = utilisateur();
    return id ? id() : Value();
}

}  // namespace modeles

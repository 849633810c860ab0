/*
 * Finds the account, the journal and the fiscal year for generated entries, from settings read
 * when a `Comptes` is built; its lookups query nothing afterwards, so a whole run sees one state
 * of them. The account lookups hand their candidates to `compte`, the most precise first, which
 * falls back on the default account of the role and refuses the piece if that can't be used
 * either. The functions of `comptes_defaut` supply those defaults, and check them before saving.
 */
#include "services/compta/comptes.h"

#include "base/dates.h"
#include "base/textes.h"
#include "services/droits/acte.h"
#include "utils/journal.h"
#include "utils/langues.h"

// `defauts_` is filled in this order, and both lists are indexed by `Role`: the order has to be
// that of the enumeration, or a role would get the account of another. The codes are the keys
// stored in `comptes_defaut`.
const std::vector<Comptes::RoleDef> Comptes::ROLES = {
    {"CLIENT", a_traduire("Clients")},
    {"FOURNISSEUR", a_traduire("Fournisseurs")},
    {"VENTE", a_traduire("Ventes")},
    {"ACHAT", a_traduire("Achats")},
    {"TAXE_COLLECTEE", a_traduire("Taxes collectées (ventes)")},
    {"TAXE_DEDUCTIBLE", a_traduire("Taxes déductibles (achats)")},
    {"CAISSE", a_traduire("Caisse (espèces)")},
    {"BANQUE", a_traduire("Banque (autres modes de paiement)")},
    {"CHARGE", a_traduire("Dépenses (charges)")},
    {"DEPENSES_A_PAYER", a_traduire("Dépenses à payer")},
    {"SALAIRES", a_traduire("Salaires (charge)")},
    {"CHARGES_SOCIALES", a_traduire("Charges sociales patronales")},
    {"PERSONNEL", a_traduire("Personnel — salaires à payer")},
    {"ORGANISMES", a_traduire("Organismes sociaux")},
    {"RETENUES", a_traduire("Retenues sur salaire (impôt…)")},
    {"ATTENTE", a_traduire("Compte d'attente")},
};

Comptes::Comptes(DatabaseWorker& db) {
    for (const auto& [numero, libelle] : comptes_defaut::saisissables(db)) saisissables_.insert(numero);
    const auto defauts = comptes_defaut::lire(db);
    // `at` finds each role, because `comptes_defaut::lire` gives them all a key, with an empty
    // text when nothing is set.
    for (const RoleDef& role : ROLES) defauts_.push_back(defauts.at(role.code));

    // `table` may carry its own WHERE, as it ends the query. Of two rows with the same key, the
    // first one read stays.
    const auto charger = [&](const char* cle, const char* colonnes, const char* table) {
        ParCle lignes;
        db.parcourir("SELECT " + std::string(cle) + " AS cle, " + colonnes + " FROM " + table, {}, [&](const Row& ligne) {
            lignes.emplace(ligne.texte("cle"), ligne);
            return true;
        });
        return lignes;
    };
    clients_ = charger("id", "compte_tiers", "clients WHERE compte_tiers IS NOT NULL");
    fournisseurs_ = charger("id", "compte_tiers", "fournisseurs WHERE compte_tiers IS NOT NULL");
    articles_ = charger("code", "famille_code, compte_vente, compte_achat", "articles");
    familles_ = charger("code", "compte_vente, compte_achat", "familles_articles");
    taxes_ = charger("code", "est_recuperable, compte_collecte, compte_deductible", "types_taxes");
    modes_ = charger("code", "type_paiement, compte_banque", "modes_paiement");
    categories_ = charger("code", "compte_comptable", "categories_depenses");
    rubriques_ = charger("code", "part_patronale, compte_charge, compte_dette", "rubriques_paie");
    exercices_ = db.fetch_all("SELECT code, date_debut, date_fin, statut FROM exercices_comptables ORDER BY date_debut");
}

const Row& Comptes::lire(const ParCle& table, std::string_view cle) {
    // Static, because a reference to it is returned. An unknown key so reads as a row of empty
    // fields, and the lookup falls through to the next candidate instead of failing.
    static const Row AUCUNE;
    const auto trouvee = table.find(cle);
    return trouvee == table.end() ? AUCUNE : trouvee->second;
}

// Takes the first candidate that the chart of accounts lets one post to. An empty, unknown or
// inactive account is passed over without a word: with 707100 inactive on the article and 707000
// usable on its family, the line goes to 707000.
std::string Comptes::compte(Role role, const std::vector<std::string>& candidats) const {
    for (const std::string& candidat : candidats)
        if (std::string numero(rogner(candidat)); saisissables_.contains(numero)) return numero;
    if (saisissables_.contains(defauts_[role])) return defauts_[role];
    throw RefusPiece(tr("aucun compte « {role} » utilisable (Comptes par défaut)", {{"role", tr(ROLES[role].libelle)}}));
}

std::string Comptes::tiers(std::string_view tiers_type, const Value& tiers_id) const {
    // Whatever is not "CLIENT" is looked up among the suppliers.
    const bool client = tiers_type == "CLIENT";
    return compte(client ? CLIENT : FOURNISSEUR,
                  {lire(client ? clients_ : fournisseurs_, tiers_id.texte()).texte("compte_tiers")});
}

std::string Comptes::produit(const std::string& article_code, Sens sens) const {
    const char* colonne = sens == Sens::VENTE ? "compte_vente" : "compte_achat";
    const Row& article = lire(articles_, article_code);
    // The article's own account comes first, then that of its family, then the default for sales
    // or purchases.
    return compte(sens == Sens::VENTE ? VENTE : ACHAT,
                  {article.texte(colonne), lire(familles_, article.texte("famille_code")).texte(colonne)});
}

std::optional<std::string> Comptes::taxe(const std::string& taxe_code, Sens sens) const {
    const Row& taxe = lire(taxes_, taxe_code);
    if (sens == Sens::VENTE) return compte(TAXE_COLLECTEE, {taxe.texte("compte_collecte")});
    // Nothing is returned only for a known tax on a purchase that can't be recovered, and the
    // caller has to deal with it. An unknown code still gets the default account for deductible
    // taxes.
    if (!taxe.empty() && !taxe.vrai("est_recuperable")) return {};
    return compte(TAXE_DEDUCTIBLE, {taxe.texte("compte_deductible")});
}

std::string Comptes::categorie_depense(const std::string& code) const {
    return compte(CHARGE, {lire(categories_, code).texte("compte_comptable")});
}

Comptes::Tresorerie Comptes::tresorerie(const std::string& mode_code) const {
    const Row& mode = lire(modes_, mode_code);
    // An unknown mode is not cash, so it goes to the bank and its journal. So does a mode on
    // credit, which `est_a_credit` tells apart.
    const bool especes = mode.texte("type_paiement") == "ESPECES";
    return {compte(especes ? CAISSE : BANQUE, {mode.texte("compte_banque")}), especes ? "CA" : "BQ"};
}

bool Comptes::est_a_credit(const std::string& mode_code) const {
    return lire(modes_, mode_code).texte("type_paiement") == "CREDIT";
}

const Row& Comptes::rubrique(const std::string& code) const {
    return lire(rubriques_, code);
}

std::string Comptes::exercice(std::string_view jour) const {
    // A closed year is only remembered, for the message: an open one that covers the same day,
    // further down the list, still wins.
    const Row* clos = nullptr;
    for (const Row& e : exercices_) {
        // Both ends belong to the year. Without the cut, "2026-01-01" would sort before
        // "2026-01-01 00:00:00" and the first day would be lost. `jour` has to be a bare day, too:
        // with a time, the last day would fall outside.
        if (jour < e.texte("date_debut").substr(0, 10) || jour > e.texte("date_fin").substr(0, 10)) continue;
        if (e.texte("statut") == "OUVERT") return e.texte("code");
        if (!clos) clos = &e;
    }
    if (clos) throw RefusPiece(tr("l'exercice {code} est clôturé", {{"code", (*clos)["code"]}}));
    throw RefusPiece(tr("aucun exercice comptable ne couvre le {date}", {{"date", fmt_date(jour)}}));
}

namespace comptes_defaut {

std::vector<std::pair<std::string, std::string>> saisissables(DatabaseWorker& db) {
    std::vector<std::pair<std::string, std::string>> comptes;
    // A null in either column counts as yes.
    for (const Row& c : db.fetch_all("SELECT numero, libelle FROM plan_comptable WHERE COALESCE(est_saisissable, 1) = 1 AND"
                                     " COALESCE(est_actif, 1) = 1 ORDER BY numero"))
        comptes.emplace_back(c.texte("numero"), c.texte("libelle"));
    return comptes;
}

std::map<std::string, std::string> lire(DatabaseWorker& db) {
    std::map<std::string, std::string> comptes;
    // Naming the key creates it with an empty text, which the constructor of `Comptes` relies on.
    for (const auto& role : Comptes::ROLES) comptes[role.code];
    for (const Row& c : db.fetch_all("SELECT role, compte_numero FROM comptes_defaut"))
        if (const auto connu = comptes.find(c.texte("role")); connu != comptes.end())
            connu->second = rogner(c.texte("compte_numero"));
    return comptes;
}

void enregistrer(DatabaseWorker& db, const std::map<std::string, std::string>& comptes) {
    const Acte acte("ecritures_comptables", "UPDATE",
                    tr("Vous n'avez pas le droit de régler les comptes des écritures générées."));
    // Every pair is checked before the block opens, so one wrong account saves nothing. An empty
    // account is allowed and clears the default; roles that are not in the map keep theirs.
    const auto possibles = saisissables(db);
    for (const auto& [code, compte] : comptes) {
        const auto role = std::ranges::find(Comptes::ROLES, code, &Comptes::RoleDef::code);
        if (role == Comptes::ROLES.end()) throw ErreurMetier::saisie(tr("Rôle de compte inconnu : {role}", {{"role", code}}));
        if (!compte.empty() &&
            std::ranges::find(possibles, compte, &std::pair<std::string, std::string>::first) == possibles.end())
            throw ErreurMetier::saisie(tr("Le compte {compte} ({role}) n'est pas un compte saisissable du plan comptable.",
                                          {{"compte", compte}, {"role", tr(role->libelle)}}));
    }
    db.bloc([&] {
        for (const auto& [code, compte] : comptes) {
            const Row ligne = {{"role", code}, {"compte_numero", compte.empty() ? Value() : Value(compte)}};
            // Zero updated rows may also mean that the row already held this account, as some
            // servers count only real changes. The second query tells this from a missing row,
            // which alone calls for an insert.
            if (!db.update("comptes_defaut", ligne, "role = ?", {code}) &&
                !db.fetch_one("SELECT id FROM comptes_defaut WHERE role = ?", {code}))
                db.insert("comptes_defaut", ligne);
        }
    });
    action("Comptes par défaut des écritures générées modifiés");
}

}  // namespace comptes_defaut

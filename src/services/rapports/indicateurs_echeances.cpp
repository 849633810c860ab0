#include "services/rapports/indicateurs_echeances.h"

#include "base/textes.h"
#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/reste_a_payer.h"

#include <algorithm>
#include <set>
#include <tuple>
#include <unordered_map>
#include <unordered_set>

namespace indicateurs {

using documents_comptes::Condition;

namespace {

const std::string ECHEANCE = "COALESCE(e.date_echeance, e.date_document)";

const char* table(tiers_model::Type type) {
    return type == CLIENT ? "clients" : "fournisseurs";
}

/// The invoices of one side on `e` that no payment settled whole.
Condition ouvertes(tiers_model::Type type, PerimetreVentes perimetre = PerimetreVentes::TOUT) {
    Condition c{std::string("e.type_document = '") + (type == CLIENT ? "FACTURE_VENTE" : "FACTURE_ACHAT") + "' AND " +
                reste_a_payer::condition("e")};
    if (type == CLIENT && perimetre != PerimetreVentes::TOUT) c.et(perimetre_ventes::clause_perimetre(perimetre, "e"));
    return c;
}

struct Ouverte {
    std::int64_t id, tiers_id;
    std::string document, echeance;  // days
    double du;
};
/// The open invoices of these parties, once their credits have paid what is due first.
std::vector<Ouverte> apres_credits(DatabaseWorker& db, tiers_model::Type type, const std::map<std::int64_t, double>& credits,
                                   const std::set<std::int64_t>& tiers) {
    constexpr std::size_t NOMMES = 500;  // more of them are picked here
    std::vector<Ouverte> lues;
    if (tiers.empty()) return lues;
    Condition c = ouvertes(type);
    if (tiers.size() <= NOMMES)
        c.et("e.tiers_id IN (" + joindre(std::vector<std::string>(tiers.size(), "?"), ", ") + ")", {tiers.begin(), tiers.end()});
    db.parcourir("SELECT e.id, e.tiers_id, e.date_document, " + ECHEANCE +
                     " AS echeance, e.montant_restant FROM entetes_documents e WHERE " + c.sql,
                 c.valeurs, [&](const Row& r) {
                     const auto jour = [&](std::size_t i) { return std::string(r.valeur(i).vue().substr(0, 10)); };
                     if (const std::int64_t id = r.valeur(1).entier(); tiers.contains(id))
                         lues.push_back({r.valeur(0).entier(), id, jour(2), jour(3), r.valeur(4).reel()});
                     return true;
                 });
    std::ranges::sort(lues, {}, [](const Ouverte& o) { return std::tie(o.tiers_id, o.echeance, o.document, o.id); });
    std::int64_t courant = 0;
    double credit = 0;
    for (Ouverte& o : lues) {
        if (o.tiers_id != courant) credit = credits.at(courant = o.tiers_id);
        const double pris = std::min(credit, o.du);
        o.du -= pris;
        credit -= pris;
    }
    return lues;
}

/// What one party still owes, of the invoices that fall due between two days.
struct Dues {
    std::int64_t tiers_id, factures;
    double du;
    std::string echeance;  // the oldest
};
/// All that is still due. `bornes` are the days, in order, that tell due dates apart: a server adds up what lies between two.
void parcourir(DatabaseWorker& db, tiers_model::Type type, PerimetreVentes perimetre, const std::vector<std::string>& bornes,
               const std::function<void(const Dues&)>& fonction) {
    const auto credits = dettes::credits(db, type);
    const Condition c = ouvertes(type, perimetre);
    std::string dues = "SELECT e.tiers_id, 1 AS factures, e.montant_restant AS du, " + ECHEANCE + " AS echeance";
    Params valeurs;
    if (!db.est_sqlite()) {  // nothing travels from a file, and adding up here is quicker
        dues += ", CASE";
        for (std::size_t i = 0; i < bornes.size(); ++i) dues += " WHEN " + ECHEANCE + " < ? THEN " + std::to_string(i);
        dues += " ELSE " + std::to_string(bornes.size()) + " END AS rang";
        valeurs.assign(bornes.begin(), bornes.end());
    }
    dues += " FROM entetes_documents e WHERE " + c.sql;
    valeurs.insert(valeurs.end(), c.valeurs.begin(), c.valeurs.end());
    std::set<std::int64_t> credites;
    db.parcourir(db.est_sqlite() ? dues
                                 : "SELECT x.tiers_id, SUM(x.factures) AS factures, SUM(x.du) AS du, MIN(x.echeance) AS echeance"
                                   " FROM (" +
                                       dues + ") x GROUP BY x.tiers_id, x.rang",
                 valeurs, [&](const Row& r) {
                     const std::int64_t tiers = r.valeur(0).entier();
                     if (credits.contains(tiers))
                         credites.insert(tiers);
                     else
                         fonction({tiers, r.valeur(1).entier(), r.valeur(2).reel(), std::string(r.valeur(3).vue().substr(0, 10))});
                     return true;
                 });
    if (credites.empty()) return;
    // A credit pays what is due first, wherever that was sold.
    std::unordered_set<std::int64_t> gardees;
    const bool toutes = type == FOURNISSEUR || perimetre == PerimetreVentes::TOUT;
    if (!toutes)
        db.parcourir("SELECT e.id FROM entetes_documents e WHERE " + c.sql, c.valeurs,
                     [&](const Row& r) { return gardees.insert(r.valeur(0).entier()), true; });
    for (const Ouverte& o : apres_credits(db, type, credits, credites))
        if (o.du > DEMI_CENTIME && (toutes || gardees.contains(o.id))) fonction({o.tiers_id, 1, o.du, o.echeance});
}

/// Whether a due date is asked for.
bool choisie(std::string_view echeance, const FiltreEcheances& filtre, const std::string& jour, const std::string& horizon) {
    switch (filtre.etat) {
        case FiltreEcheances::ECHU: return echeance < jour;
        case FiltreEcheances::A_VENIR: return echeance >= jour && (horizon.empty() || echeance <= horizon);
        default: return true;
    }
}

struct DuTiers {
    std::int64_t factures = 0;
    double du = 0, echu = 0;
    std::string echeance;  // the oldest
};

/// Sets the bounds once for many due dates.
struct Bornes {
    Bornes(DatabaseWorker& db, const FiltreEcheances& filtre)
        : date(date_reference(db, filtre.jour)),
          jour(date.texte()),
          horizon(filtre.horizon_jours ? date.plus_jours(*filtre.horizon_jours).texte() : "") {}
    const Date date;
    const std::string jour, horizon;
};

}  // namespace

ResumeEcheances resume_echeances(DatabaseWorker& db, tiers_model::Type type, const FiltreEcheances& filtre) {
    const Bornes bornes(db, filtre);
    const std::string en_7 = bornes.date.plus_jours(7).texte(), en_30 = bornes.date.plus_jours(30).texte();
    std::array<std::string, 4> limites;
    for (std::size_t i = 0; i < limites.size(); ++i) limites[i] = bornes.date.plus_jours(-30 * static_cast<int>(i)).texte();
    std::vector<std::string> jours(limites.rbegin(), limites.rend());
    for (const int passe : {8, 31}) jours.push_back(bornes.date.plus_jours(passe).texte());
    ResumeEcheances r;
    std::unordered_set<std::int64_t> tiers, en_retard;
    parcourir(db, type, filtre.perimetre, jours, [&](const Dues& o) {
        if (filtre.tiers_id && o.tiers_id != filtre.tiers_id) return;
        const auto t = std::ranges::find_if(limites, [&](const auto& limite) { return o.echeance >= limite; }) - limites.begin();
        r.tranches[static_cast<std::size_t>(t)] += o.du;
        r.total += o.du;
        r.nb_factures += o.factures;
        tiers.insert(o.tiers_id);
        if (t != NON_ECHU) {
            r.echu += o.du;
            en_retard.insert(o.tiers_id);
        } else {
            if (o.echeance <= en_7) r.a_venir_7 += o.du;
            if (o.echeance <= en_30) r.a_venir_30 += o.du;
        }
    });
    r.nb_tiers = std::ssize(tiers);
    r.nb_tiers_en_retard = std::ssize(en_retard);
    return r;
}

std::vector<Row> echeances_par_tiers(DatabaseWorker& db, tiers_model::Type type, const FiltreEcheances& filtre) {
    const Bornes bornes(db, filtre);
    std::map<std::int64_t, DuTiers> dus;
    std::vector<std::string> jours = {bornes.jour};
    if (filtre.horizon_jours) jours.push_back(bornes.date.plus_jours(*filtre.horizon_jours + 1).texte());
    parcourir(db, type, filtre.perimetre, jours, [&](const Dues& o) {
        if (!choisie(o.echeance, filtre, bornes.jour, bornes.horizon) || (filtre.tiers_id && o.tiers_id != filtre.tiers_id))
            return;
        DuTiers& d = dus[o.tiers_id];
        d.factures += o.factures;
        d.du += o.du;
        if (d.echeance.empty() || o.echeance < d.echeance) d.echeance = o.echeance;
    });
    std::vector<std::pair<std::int64_t, DuTiers>> ordre(dus.begin(), dus.end());
    std::ranges::stable_sort(ordre, [](const auto& a, const auto& b) { return a.second.du > b.second.du; });
    if (filtre.limite > 0 && std::ssize(ordre) > filtre.limite) ordre.resize(static_cast<std::size_t>(filtre.limite));
    Params cles;
    for (const auto& [id, _] : ordre) cles.emplace_back(id);
    std::map<std::int64_t, std::string> noms;
    for (const Row& t : db.find_in(table(type), "id", cles)) noms[t.entier("id")] = t.texte("raison_sociale");
    std::vector<Row> rows;
    for (const auto& [id, d] : ordre)
        rows.push_back({{"tiers_id", id}, {"nom", noms[id]}, {"nb", d.factures}, {"du", d.du}, {"echeance", d.echeance}});
    return rows;
}

std::vector<Row> factures_ouvertes(DatabaseWorker& db, tiers_model::Type type, const FiltreEcheances& filtre) {
    const Bornes bornes(db, filtre);
    const auto credits = dettes::credits(db, type);
    std::set<std::int64_t> credites;
    for (const auto& [tiers, credit] : credits)
        if (!filtre.tiers_id || tiers == filtre.tiers_id) credites.insert(tiers);
    std::unordered_map<std::int64_t, double> dus;
    for (const Ouverte& o : apres_credits(db, type, credits, credites)) dus[o.id] = o.du;
    Condition c = ouvertes(type, filtre.perimetre);
    if (filtre.tiers_id) c.et("e.tiers_id = ?", {filtre.tiers_id});
    if (filtre.etat == FiltreEcheances::ECHU) c.et(ECHEANCE + " < ?", {bornes.jour});
    if (filtre.etat == FiltreEcheances::A_VENIR) c.dans(ECHEANCE, {bornes.jour, bornes.horizon});
    std::vector<Row> rows;
    db.parcourir(
        "SELECT e.id, e.numero, e.date_document, " + ECHEANCE +
            " AS echeance, e.tiers_id, e.tiers_nom, e.total_ttc, e.montant_regle, e.montant_restant, e.montant_restant AS du,"
            " 0 AS jours_retard, '' AS tranche FROM entetes_documents e WHERE " +
            c.sql + " ORDER BY " + ECHEANCE + ", e.numero",
        c.valeurs, [&](const Row& lue) {
            Row r = lue;
            const auto creditee = dus.find(r.entier("id"));
            const double du = creditee == dus.end() ? r.reel("montant_restant") : creditee->second;
            if (du <= DEMI_CENTIME) return true;
            const std::string echeance = r.texte("echeance");
            const auto jour = Date::lire(echeance);
            r.mettre("du", du)
                .mettre("jours_retard", jour ? bornes.date - *jour : 0)
                .mettre("tranche", TRANCHES[tranche(echeance, bornes.date)]);
            rows.push_back(std::move(r));
            return filtre.limite <= 0 || std::ssize(rows) < filtre.limite;
        });
    return rows;
}

std::vector<Row> balance(DatabaseWorker& db, tiers_model::Type type, const FiltreBalance& filtre) {
    const Date date = date_reference(db, filtre.jour);
    const std::string jour = date.texte(), bientot = date.plus_jours(31).texte();
    const bool tout = type == FOURNISSEUR || filtre.perimetre == PerimetreVentes::TOUT;
    std::map<std::int64_t, DuTiers> dus;
    parcourir(db, type, filtre.perimetre, {jour}, [&](const Dues& o) {
        DuTiers& d = dus[o.tiers_id];
        d.du += o.du;
        if (o.echeance < jour) d.echu += o.du;
        if (d.echeance.empty() || o.echeance < d.echeance) d.echeance = o.echeance;
    });
    // Whoever gave too much is owed something.
    if (tout)
        for (const auto& [id, du] : dettes::de_tous(db, type)) dus[id].du = du;

    Condition c = documents_comptes::documents(type == CLIENT ? Sens::VENTE : Sens::ACHAT, filtre.periode,
                                               type == CLIENT ? filtre.perimetre : PerimetreVentes::TOUT);
    Condition gardes{.valeurs = c.valeurs};
    gardes.cherche(db, filtre.recherche, {"t.code", "t.raison_sociale"});
    auto rows = db.fetch_all(
        "SELECT t.id AS tiers_id, t.code, t.raison_sociale, t.telephone1, t.mobile, t.email,"
        " COALESCE(v.nb_fac, 0) AS nb_fac, COALESCE(v.total, 0) AS total, COALESCE(v.regle, 0) AS regle,"
        " v.derniere, 0 AS du, 0 AS du_echu, '' AS plus_ancienne_echeance FROM " +
            std::string(table(type)) + " t LEFT JOIN (SELECT e.tiers_id, SUM(" + documents_comptes::FACTURE +
            ") AS nb_fac, SUM(" + documents_comptes::montant("e.total_ttc") + ") AS total, SUM(" +
            documents_comptes::montant("e.montant_regle") +
            ") AS regle, MAX(e.date_document) AS derniere FROM entetes_documents e WHERE " + c.sql +
            " GROUP BY e.tiers_id) v ON v.tiers_id = t.id WHERE " + gardes.sql + " ORDER BY t.code",
        gardes.valeurs);
    std::erase_if(rows, [&](Row& r) {
        const auto trouve = dus.find(r.entier("tiers_id"));
        const DuTiers d = trouve == dus.end() ? DuTiers() : trouve->second;
        r.mettre("du", d.du)
            .mettre("du_echu", d.echu)
            .mettre("plus_ancienne_echeance", d.echeance.empty() ? Value() : Value(d.echeance));
        switch (filtre.parmi) {
            case FiltreBalance::DOIVENT: return d.du <= DEMI_CENTIME;
            case FiltreBalance::EN_RETARD: return d.echu <= DEMI_CENTIME;
            case FiltreBalance::SOUS_31_JOURS: return d.echeance.empty() || d.echeance > bientot;
            default: return false;
        }
    });
    std::ranges::stable_sort(rows, [](const Row& a, const Row& b) { return a.reel("du") > b.reel("du"); });
    return rows;
}

std::optional<Row> situation_document(DatabaseWorker& db, std::string_view numero) {
    return db.fetch_one("SELECT e.numero, e.type_document, e.statut, e.tiers_type, e.tiers_id, e.tiers_nom, e.date_document, " +
                            ECHEANCE +
                            " AS echeance, e.total_ttc, e.montant_regle, e.montant_restant FROM entetes_documents e"
                            " WHERE e.numero = ? AND e.deleted = 0",
                        {numero});
}

}  // namespace indicateurs

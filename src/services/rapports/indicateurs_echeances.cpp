#include "services/rapports/indicateurs_echeances.h"

#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/reste_a_payer.h"

#include <algorithm>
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

/// The invoices of one side, or of one party, on `e` that no payment settled whole.
Condition ouvertes(tiers_model::Type type, std::int64_t tiers_id, PerimetreVentes perimetre = PerimetreVentes::TOUT) {
    // COALESCE: those of one party are found by their own index, not by that of all that is unpaid.
    Condition c{std::string(tiers_id ? "COALESCE(e.type_document, '')" : "e.type_document") + " = '" +
                (type == CLIENT ? "FACTURE_VENTE" : "FACTURE_ACHAT") + "' AND " + reste_a_payer::condition("e")};
    if (tiers_id) c.et("e.tiers_type = ? AND e.tiers_id = ?", {tiers_model::nom(type), tiers_id});
    if (type == CLIENT && perimetre != PerimetreVentes::TOUT) c.et(perimetre_ventes::clause_perimetre(perimetre, "e"));
    return c;
}

struct Ouverte {
    std::int64_t id, tiers_id;
    std::string document, echeance;  // days
    double du;
};
/// The credit of a party pays what is due first. The index of open invoices has all that this asks for; a server takes longer to
/// add them up under this rule than to send them.
std::vector<Ouverte> lire_ouvertes(DatabaseWorker& db, tiers_model::Type type, std::int64_t tiers_id = 0) {
    std::vector<Ouverte> lues;
    const Condition c = ouvertes(type, tiers_id);
    db.parcourir("SELECT e.id, e.tiers_id, e.date_document, " + ECHEANCE +
                     " AS echeance, e.montant_restant FROM entetes_documents e WHERE " + c.sql,
                 c.valeurs, [&](const Row& r) {
                     const auto jour = [&](std::size_t i) { return std::string(r.valeur(i).vue().substr(0, 10)); };
                     lues.push_back({r.valeur(0).entier(), r.valeur(1).entier(), jour(2), jour(3), r.valeur(4).reel()});
                     return true;
                 });
    const auto credits = dettes::credits(db, type, tiers_id);
    std::vector<Ouverte*> payees;
    if (!credits.empty())
        for (Ouverte& o : lues)
            if (credits.contains(o.tiers_id)) payees.push_back(&o);
    std::ranges::sort(payees, [](const Ouverte* a, const Ouverte* b) {
        return std::tie(a->tiers_id, a->echeance, a->document, a->id) < std::tie(b->tiers_id, b->echeance, b->document, b->id);
    });
    std::int64_t tiers = 0;
    double credit = 0;
    for (Ouverte* o : payees) {
        if (o->tiers_id != tiers) credit = credits.at(tiers = o->tiers_id);
        const double pris = std::min(credit, o->du);
        o->du -= pris;
        credit -= pris;
    }
    return lues;
}

/// All that is still due.
void parcourir(DatabaseWorker& db, tiers_model::Type type, PerimetreVentes perimetre,
               const std::function<void(const Ouverte&)>& fonction) {
    std::unordered_set<std::int64_t> gardees;
    const bool toutes = type == FOURNISSEUR || perimetre == PerimetreVentes::TOUT;
    if (!toutes) {
        const Condition c = ouvertes(type, 0, perimetre);
        db.parcourir("SELECT e.id FROM entetes_documents e WHERE " + c.sql, c.valeurs,
                     [&](const Row& r) { return gardees.insert(r.valeur(0).entier()), true; });
    }
    for (const Ouverte& o : lire_ouvertes(db, type))
        if (o.du > DEMI_CENTIME && (toutes || gardees.contains(o.id))) fonction(o);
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
    ResumeEcheances r;
    std::unordered_set<std::int64_t> tiers, en_retard;
    parcourir(db, type, filtre.perimetre, [&](const Ouverte& o) {
        if (filtre.tiers_id && o.tiers_id != filtre.tiers_id) return;
        const auto t = std::ranges::find_if(limites, [&](const auto& limite) { return o.echeance >= limite; }) - limites.begin();
        r.tranches[static_cast<std::size_t>(t)] += o.du;
        r.total += o.du;
        ++r.nb_factures;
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
    parcourir(db, type, filtre.perimetre, [&](const Ouverte& o) {
        if (!choisie(o.echeance, filtre, bornes.jour, bornes.horizon) || (filtre.tiers_id && o.tiers_id != filtre.tiers_id))
            return;
        DuTiers& d = dus[o.tiers_id];
        ++d.factures;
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
    std::unordered_map<std::int64_t, double> dus;
    for (const Ouverte& o : lire_ouvertes(db, type, filtre.tiers_id))
        if (o.du > DEMI_CENTIME) dus[o.id] = o.du;
    Condition c = ouvertes(type, filtre.tiers_id, filtre.perimetre);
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
            const auto due = dus.find(r.entier("id"));
            if (due == dus.end()) return true;
            const std::string echeance = r.texte("echeance");
            const auto jour = Date::lire(echeance);
            r.mettre("du", due->second)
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
    parcourir(db, type, filtre.perimetre, [&](const Ouverte& o) {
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
            documents_comptes::montant("e.montant_regle") + ") AS regle, MAX(" + documents_comptes::JOUR_FACTURE +
            ") AS derniere FROM entetes_documents e WHERE " + c.sql + " GROUP BY e.tiers_id) v ON v.tiers_id = t.id WHERE " +
            gardes.sql + " ORDER BY t.code",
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

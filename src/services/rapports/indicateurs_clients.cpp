// What `indicateurs_ventes.h` says of clients.

#include "base/textes.h"
#include "services/rapports/indicateurs_ventes.h"

#include <algorithm>
#include <unordered_map>

namespace indicateurs {

using namespace documents_comptes;

namespace {

/// A column of `v`, added up or as it is.
std::string somme(const char* colonne, const char* nom) {
    return std::string("SUM(v.") + colonne + ") AS " + nom;
}
/// What clients bought in all, beside its amounts.
const std::string HISTORIQUE =
    std::string(", COUNT(v.piece) AS nb_documents, SUM(v.regle) AS montant_regle, SUM(v.restant) AS montant_restant, MIN(") +
    JOUR_VENTE + ") AS premiere_vente, MAX(" + JOUR_VENTE + ") AS derniere_vente";

/// All that clients ever bought, as `v`.
Table historique(DatabaseWorker& db, PerimetreVentes perimetre) {
    // No period is passed, so the first and last sale span everything sold within `perimetre`.
    Table pieces = pieces_vendues(db, {.perimetre = perimetre}, {"client", "jour", "piece", "ttc", "regle", "restant"});
    // The grouped query replaces `sql` but leaves `valeurs` alone: its placeholders are still
    // those of the inner query, in the same order. It takes the name `v` again, so callers join on
    // `v.client`.
    pieces.sql = "(SELECT v.client, " + somme("ttc", "ca_ttc") + HISTORIQUE + " FROM " + pieces.sql + " GROUP BY v.client) v";
    return pieces;
}

// Zero or a negative limit gives the default page.
Page premiers(std::int64_t limite) {
    return limite > 0 ? Page{limite, {}} : Page{};
}

}  // namespace

// Groups the sales by client in `v`, joins the margins as `m` when they are needed, then names,
// searches, sorts and cuts in a single query.
std::vector<Row> ventes_par_client(DatabaseWorker& db, const FiltreVentes& filtre, bool avec_marge) {
    // Sorting by quantity or margin reads columns of `m`, which is joined only with the margin.
    // Without this the ORDER BY would name a table that is not there.
    avec_marge = avec_marge || filtre.tri == Tri::QTE || filtre.tri == Tri::MARGE;
    // The amounts of a document cover all its articles, so a filter on articles has to add up
    // lines instead. Lines are read here without piece, payment or day, hence no history columns
    // in that case.
    const bool d_un_article = !filtre.articles.empty(), montants_seuls = filtre.montants_seuls || d_un_article;
    Table pieces = d_un_article ? lignes_vendues(db, filtre.vendu(), {"client", "ht", "ttc"})
                   : montants_seuls && !filtre.client_id
                       ? montants_des_clients(db, filtre.vendu())
                       : pieces_vendues(db, filtre.vendu(), {"client", "ht", "ttc", "jour", "piece", "regle", "restant"});
    // Placeholders are filled by position: first the values of `v`, then those of `m`, then those
    // of the search, as they come in the SQL. Anything added to the query must keep to that order.
    Condition gardes{.valeurs = std::move(pieces.valeurs)};
    std::string tables = "(SELECT v.client, " + somme("ht", "ca_ht") + ", " + somme("ttc", "ca_ttc") +
                         (montants_seuls ? "" : HISTORIQUE) + " FROM " + pieces.sql +
                         " GROUP BY v.client) v JOIN clients c ON c.id = v.client",
                marge;
    if (avec_marge) {
        const Table lignes = lignes_vendues(db, filtre.vendu(), {"article_code", "qte", "ht", "client"});
        // A left join, so that a client whose documents have no matching lines keeps its row; the
        // COALESCE below turns its missing figures into 0.
        tables += " LEFT JOIN (SELECT v.client, " + somme("qte", "qte") + ", " + somme("ht", "lignes_ht") +
                  ", SUM(v.ht) - SUM(v.qte * " + COUT + ") AS marge_ht FROM " + lignes.sql +
                  " LEFT JOIN articles a ON a.code = v.article_code" + COUTS + " GROUP BY v.client) m ON m.client = v.client";
        // `taux_marge` is selected as 0 to reserve the column; it is filled once the rows are
        // read.
        marge =
            ", COALESCE(m.qte, 0) AS qte, COALESCE(m.marge_ht, 0) AS marge_ht, COALESCE(m.lignes_ht, 0) AS lignes_ht,"
            " 0 AS taux_marge";
        gardes.valeurs.insert(gardes.valeurs.end(), lignes.valeurs.begin(), lignes.valeurs.end());
    }
    gardes.cherche(db, filtre.recherche, {"c.code", "c.raison_sociale"});
    // The same COALESCE as in the selected columns, so that a client without lines sorts as 0 and
    // not where the database puts NULL.
    const auto tri = [&]() -> std::string {
        switch (filtre.tri) {
            case Tri::QTE: return "COALESCE(m.qte, 0)";
            case Tri::MARGE: return "COALESCE(m.marge_ht, 0)";
            case Tri::TTC: return "v.ca_ttc";
            case Tri::NB: return "v.nb_documents";
            default: return "v.ca_ht";
        }
    };
    // The code settles ties, so that a limit cuts equal amounts at the same place each time.
    auto rows = db.fetch_all(
        std::string("SELECT v.client AS tiers_id, c.code, c.raison_sociale AS nom, v.ca_ht, v.ca_ttc") +
            (montants_seuls ? "" : ", v.nb_documents, v.montant_regle, v.montant_restant, v.premiere_vente, v.derniere_vente") +
            marge + " FROM " + tables + " WHERE " + gardes.sql + " ORDER BY " + tri() + (filtre.croissant ? " ASC" : " DESC") +
            ", c.code",
        gardes.valeurs, premiers(filtre.limite));
    // The rate is taken on `lignes_ht` and not on `ca_ht`, because the margin was added up from
    // those same lines.
    if (avec_marge)
        for (Row& r : rows) r.mettre("taux_marge", taux(r.reel("marge_ht"), r.reel("lignes_ht")));
    return rows;
}

std::vector<Mensuel> ca_clients_par_mois(DatabaseWorker& db, const FiltreVentes& filtre) {
    FiltreVentes f = filtre;
    // A period given backwards is put in order, on the copy, before any condition is made of it.
    if (f.periode.fin < f.periode.debut) std::swap(f.periode.debut, f.periode.fin);
    Table pieces = pieces_vendues(db, f.vendu(), {"client", "jour", "piece", "ht"});
    const std::string mois = db.date_key_expr("v.jour");
    Condition gardes{.valeurs = std::move(pieces.valeurs)};
    gardes.cherche(db, f.recherche, {"c.code", "c.raison_sociale"});
    std::unordered_map<std::int64_t, Mensuel> clients;  // of half a million rows, none of which is kept
    // The database groups by client and month first and joins the names afterwards, so each row
    // read is one month of one client.
    db.parcourir("SELECT v.client, v.mois, v.nombre, v.montant, c.code, c.raison_sociale FROM (SELECT v.client, " + mois +
                     " AS mois, COUNT(v.piece) AS nombre, " + somme("ht", "montant") + " FROM " + pieces.sql +
                     " GROUP BY v.client, " + mois + ") v JOIN clients c ON c.id = v.client WHERE " + gardes.sql,
                 gardes.valeurs, [&](const Row& r) {
                     // The first row of a client creates its entry and names it; later ones add to
                     // it. Rows of 2 documents for 100 and 1 for 50 give two cells and a total of
                     // 3 for 150.
                     const auto [client, nouveau] = clients.try_emplace(r.valeur(0).entier());
                     Mensuel& m = client->second;
                     if (nouveau) m.id = client->first, m.code = r.texte("code"), m.libelle = r.texte("raison_sociale");
                     const Mensuel::Cellule achats{r.valeur(2).reel(), r.valeur(3).reel()};
                     // `emplace` would keep an older cell, but the GROUP BY yields each client and
                     // month once, so the cells and the total agree.
                     m.mois.emplace(r.valeur(1).texte(), achats);
                     m.total.nombre += achats.nombre;
                     m.total.montant += achats.montant;
                     return true;
                 });
    std::vector<Mensuel> liste;
    for (auto& [_, client] : clients) liste.push_back(std::move(client));
    // The hash map has no useful order; the code decides between clients of the same name.
    std::ranges::sort(liste, [](const Mensuel& a, const Mensuel& b) {
        const int ordre = comparer(a.libelle, b.libelle);
        return ordre != 0 ? ordre < 0 : a.code < b.code;
    });
    return liste;
}

std::vector<Row> clients_inactifs(DatabaseWorker& db, const FiltreInactifs& filtre) {
    const Date jour = date_reference(db, filtre.jour);
    Table achats = historique(db, filtre.perimetre);
    // This value goes last, since its placeholder comes after the subquery. The comparison is
    // strict: on 31 March with 30 days the bound is 1 March, so a client who last bought on 1
    // March is left out.
    achats.valeurs.emplace_back(jour.plus_jours(-filtre.depuis_jours).texte());
    // Clients who never bought have NULL as last sale, which no comparison accepts; that is why
    // `inclure_jamais` adds its own test. They are sorted after the others.
    auto rows = db.fetch_all(
        "SELECT c.id AS tiers_id, c.code, c.raison_sociale AS nom, c.telephone1, c.mobile, c.email,"
        " COALESCE(v.nb_documents, 0) AS nb_documents, v.ca_ttc, v.derniere_vente, 0 AS jours_sans_achat"
        " FROM clients c LEFT JOIN " +
            achats.sql + " ON v.client = c.id WHERE c.est_actif = 1 AND (v.derniere_vente < ?" +
            (filtre.inclure_jamais ? " OR v.derniere_vente IS NULL)" : ")") +
            " ORDER BY CASE WHEN v.derniere_vente IS NULL THEN 1 ELSE 0 END, v.ca_ttc DESC, c.code",
        achats.valeurs, premiers(filtre.limite));
    for (Row& r : rows) {
        const auto derniere = Date::lire(r.texte("derniere_vente"));
        // Without a last sale the number of days is an empty value, not 0, which would mean a
        // purchase that very day.
        r.mettre("jours_sans_achat", derniere ? Value(jour - *derniere) : Value());
    }
    return rows;
}

std::vector<Row> nouveaux_clients(DatabaseWorker& db, const Periode& periode, PerimetreVentes perimetre) {
    // The first sale is sought in the whole history and compared with the period afterwards. Were
    // the period applied before the MIN, an old client who bought again would look new.
    Table tous = historique(db, perimetre);
    Condition gardes{.valeurs = std::move(tous.valeurs)};
    gardes.dans("v.premiere_vente", periode);
    std::map<std::int64_t, Row> achats;
    // What they bought within the period comes from the usual report, kept by client to be matched
    // below.
    for (Row& r : ventes_par_client(db, {.periode = periode, .perimetre = perimetre}))
        achats[r.entier("tiers_id")] = std::move(r);
    auto rows = db.fetch_all(
        "SELECT c.id AS tiers_id, c.code, c.raison_sociale AS nom, v.premiere_vente, 0 AS nb_documents,"
        " 0 AS ca_ttc FROM clients c JOIN " +
            tous.sql + " ON v.client = c.id WHERE " + gardes.sql + " ORDER BY c.code",
        gardes.valeurs);
    for (Row& r : rows) {
        const Row& achat = achats[r.entier("tiers_id")];
        r.mettre("nb_documents", achat.entier("nb_documents")).mettre("ca_ttc", achat.reel("ca_ttc"));
    }
    // Sorted here because the amounts were not in the query; a stable sort leaves equal amounts in
    // order of code.
    std::ranges::stable_sort(rows, [](const Row& a, const Row& b) { return a.reel("ca_ttc") > b.reel("ca_ttc"); });
    return rows;
}

}  // namespace indicateurs

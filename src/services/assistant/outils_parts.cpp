// Who sells, what weighs how much in the sales, and how long clients take to pay.

#include "services/assistant/outils_communs.h"

#include "base/textes.h"
#include "modules/reste_a_payer.h"
#include "services/droits/rbac.h"
#include "utils/affichage.h"

namespace assistant::outils {

using affichage::argent;

/// By the seller that invoices name, and the cashier of each ticket; the largest first.
Reponse vendeurs(const Appel& a) {
    // Maps a code to the name shown. A code that is missing here, or whose name is empty, is shown
    // as the code itself further down.
    std::map<std::string, std::string> noms;
    for (const Row& u : a.db.fetch_all("SELECT login AS code, prenom, nom FROM utilisateurs"))
        noms[u.texte("code")] = rogner(u.texte("prenom") + " " + u.texte("nom"));
    // Read after the users, so where a login and an employee code are equal the employee's name
    // replaces the user's.
    for (const Row& e : a.db.fetch_all("SELECT code, raison_sociale AS nom FROM employes"))
        noms[e.texte("code")] = e.texte("nom");
    // The SQL fragment has to bring the alias v itself, since the query below adds none, and its
    // bound values must be passed along with it.
    const auto vendu = documents_comptes::pieces_vendues(a.db, {.periode = a.periode}, {"vendeur", "piece", "ttc"});
    // Keyed by name and not by code: 2 invoices for 500 under an employee code and 3 tickets for
    // 200 under a login of the same name end as one row of 5 documents and 700.
    std::map<std::string, Row> par_nom;  // who sells on invoices and at the till is one
    const Entite* lui = a.demande.nom(Entite::EMPLOYE);
    for (const Row& v :
         a.db.fetch_all("SELECT v.vendeur, COUNT(v.piece) AS n, SUM(v.ttc) AS ventes FROM " + vendu.sql + " GROUP BY v.vendeur",
                        vendu.valeurs)) {
        const std::string code = v.texte("vendeur"), nom = noms[code].empty() ? code : noms[code];
        // Either match is enough, so sales booked under another code that carries the same name
        // still count for the person asked about.
        if (lui && code != lui->code && nom != lui->libelle) continue;
        Row& row = par_nom[nom];
        row.mettre("tiers_nom", nom.empty() ? tr("Sans vendeur") : nom)
            .mettre("nb_documents", row.entier("nb_documents") + v.entier("n"))
            .mettre("ventes", row.reel("ventes") + v.reel("ventes"));
    }
    std::vector<Row> rows;
    for (auto& [_, row] : par_nom) rows.push_back(std::move(row));
    // The pair puts true before false, so the row without a seller comes last whatever its amount:
    // 900 unassigned stands below 10 with a name. Equal amounts keep the alphabetical order of the
    // map.
    std::ranges::stable_sort(rows, std::greater(), [](const Row& row) {
        return std::pair(row["tiers_nom"].vue() != tr("Sans vendeur"), row.reel("ventes"));
    });
    Reponse r = en_tableau(a, a_traduire("Ventes par vendeur"), {"tiers_nom", "ventes", "nb_documents"}, rows);
    r.source = tr("Factures de vente") + " — " + tr("Vendeur");
    r.rien = rows.empty();
    const ChampsTr champs = {{"periode", a.de_periode()}, {"nom", lui ? lui->libelle : ""}};
    // For one person the sentence gives the whole answer, so the table built above is dropped.
    if (lui) {
        r.perimetre = lui->libelle;
        r.texte = rows.empty() ? tr("{nom} — son nom n'est sur aucune vente {periode}.", champs)
                               : tr("{nom} — ventes {periode} :", champs) + " " + argent(rows[0].reel("ventes")) + " TTC";
        r.tableau.reset();
        return r;
    }
    r.texte = rows.empty() ? tr("Aucune vente sur cette période.") : tr("Ventes {periode}, par vendeur :", champs);
    dire_les_premiers(r, rows, "tiers_nom", [](const Row& row) { return argent(row.reel("ventes")) + " TTC"; });
    return r;
}

/// Of one client, article or family, or of the largest ones, in all that was sold.
Reponse parts(const Appel& a) {
    const Entite *client = a.demande.nom(Entite::CLIENT), *article = a.demande.nom(Entite::ARTICLE),
                 *famille = a.demande.nom(Entite::FAMILLE);
    // A named client decides the mode even if the request's field says otherwise. It also picks
    // the right to check, the report to run and the wording.
    const bool clients = client || a.demande.champ == "clients";
    if (const std::string motif = refus(a.db, clients ? "top_clients" : "top_articles"); !motif.empty()) return refuser(motif);
    // The limit is 0 as soon as something is named, because an article can stand for several codes
    // and the rows of all of them are added up below. With nothing named, it is the number asked
    // for, or 1.
    const indicateurs::FiltreVentes filtre{.periode = a.periode,
                                           .famille = famille ? famille->libelle : "",
                                           .client_id = client ? client->id : 0,
                                           .articles = article ? codes_de(*article) : std::vector<std::string>(),
                                           .limite = client || article || famille ? 0 : a.demande.n.value_or(1),
                                           .montants_seuls = true};
    const auto rows = clients ? indicateurs::ventes_par_client(a.db, filtre) : indicateurs::ventes_par_article(a.db, filtre);
    double part = 0;
    for (const Row& row : rows) part += row.reel("ca_ht");
    // The denominator comes from all documents sold in the period and not from the rows above,
    // which are filtered or limited. Rows adding up to 250 out of 1000 give a rate of 25.
    const auto vendu = documents_comptes::pieces_vendues(a.db, {.periode = a.periode}, {"ht"});
    const double tout = a.db.fetch_scalar("SELECT SUM(v.ht) FROM " + vendu.sql, vendu.valeurs).reel();
    const Entite* lui = client ? client : article ? article : famille;
    // The n told is the number of rows found, not the number asked for: 10 asked with 4 clients
    // found says 4. A total of zero or less gives a rate of 0 instead of a division.
    const ChampsTr champs = {{"n", std::ssize(rows)},     {"nom", lui ? nommer(*lui) : ""},
                             {"periode", a.de_periode()}, {"taux", affichage::taux(tout > 0 ? 100 * part / tout : 0, 1)},
                             {"part", argent(part)},      {"tout", argent(tout)}};
    // Cases in order: something named, no row, a single row told by its own name, then several
    // clients or articles. The amounts follow in each case.
    Reponse r = repondre((lui                    ? tr("{nom} — {taux} des ventes {periode} :", champs)
                          : std::ssize(rows) < 2 ? rows.empty() ? tr("Aucune vente sur cette période.")
                                                                : rows[0].texte(clients ? "nom" : "designation") + " — " +
                                                                      tr("{taux} des ventes {periode} :", champs)
                          : clients ? tr("Vos {n} premiers clients font {taux} des ventes {periode} :", champs)
                                                 : tr("Vos {n} premiers articles font {taux} des ventes {periode} :", champs)) +
                         " " + tr("{part} HT sur {tout}.", champs));
    r.source = tr("Rapports — Ventes");
    r.periode = a.bornes();
    if (lui) r.perimetre = lui->libelle;
    r.rien = part == 0;
    return r;
}

/// From the invoice to the payment that settled it.
Reponse delais(const Appel& a) {
    if (!rbac().can("reglements", "LIST")) return refuser();
    const Entite* fournisseur = a.demande.nom(Entite::FOURNISSEUR);
    // Naming a supplier is enough to switch to purchases. The switch then selects the table, the
    // document type and the extra right needed below.
    const bool achats = fournisseur || a.demande.champ == "fournisseurs";  // how long they wait for us
    const Entite* lui = achats ? fournisseur : a.demande.nom(Entite::CLIENT);
    // One of two fixed table names. It is joined into the SQL text because a table name cannot be
    // a bound value.
    const std::string fiches = achats ? "fournisseurs" : "clients";
    if (achats && !rbac().can("fournisseurs", "LIST")) return refuser();
    // The aliases e and r must match those of the query below. Only invoices with nothing left to
    // pay are kept, and cancelled or refused payments do not count. The period applies to the
    // invoice date, so an invoice of March paid in May belongs to March.
    documents_comptes::Condition factures{"e.type_document = ?", {achats ? "FACTURE_ACHAT" : "FACTURE_VENTE"}};
    factures.et(reste_a_payer::comptes("e") + " AND NOT (" + reste_a_payer::condition("e") +
                ") AND r.statut NOT IN ('ANNULE', 'REFUSE')");
    factures.dans("e.date_document", a.periode);
    if (lui) factures.et("e.tiers_id = ?", {lui->id});
    // Holds plain sums; the averages are taken only when a sentence or a row is made. The lateness
    // is summed over late invoices alone.
    struct Delai {
        double jours = 0, retard = 0;
        std::int64_t factures = 0, en_retard = 0, tiers = 0;
    };
    std::map<std::string, Delai> par_tiers;
    Delai tout;
    // Grouping by invoice with MAX makes one paid in three parts count once, on the day of its
    // last payment.
    for (const Row& f : a.db.fetch_all(
             "SELECT c.id, c.raison_sociale AS nom, e.date_document, e.date_echeance, MAX(r.date_reglement) AS paye FROM"
             " entetes_documents e JOIN " +
                 fiches +
                 " c ON c.id = e.tiers_id JOIN affectations_reglements f ON f.document_numero ="
                 " e.numero JOIN reglements r ON r.numero = f.reglement_numero WHERE " +
                 factures.sql + " GROUP BY e.numero, c.id, c.raison_sociale, e.date_document, e.date_echeance",
             factures.valeurs)) {
        const auto date = Date::lire(f.texte("date_document").substr(0, 10)), paye = Date::lire(f.texte("paye").substr(0, 10)),
                   echeance = Date::lire(f.texte("date_echeance").substr(0, 10));
        // Without both dates there is no delay to measure. Skipping before the map is touched also
        // means that each entry has at least one invoice, which the divisions below need.
        if (!date || !paye) continue;
        par_tiers[f.texte("nom")].tiers = f.entier("id");
        // Each invoice goes into the grand total and into its own party's. Dated 1 March, due 31
        // March and paid 10 April, it adds 40 days of delay and 10 of lateness to both.
        for (Delai* d : {&tout, &par_tiers[f.texte("nom")]}) {
            // A payment dated before the invoice counts as 0 days, so advances do not pull the
            // average below what was waited.
            d->jours += std::max(0, *paye - *date);
            ++d->factures;
            // Without a due date an invoice still counts in the average delay, but cannot be late.
            // Paying on the due day itself is on time.
            if (!echeance || *paye <= *echeance) continue;
            d->retard += *paye - *echeance;
            ++d->en_retard;
        }
    }
    // Must not be called with zero invoices, as it divides by their number. With 4 invoices, 120
    // days in all and one of them 8 days late, it says 30 days on average, 1 of 4 late, by 8 days.
    const auto dire = [](const Delai& d) {
        const ChampsTr champs = {{"jours", affichage::entier(d.jours / double(d.factures))},
                                 {"retards", affichage::entier(double(d.en_retard))},
                                 {"n", affichage::entier(double(d.factures))},
                                 {"retard", d.en_retard ? affichage::entier(d.retard / double(d.en_retard)) : ""}};
        return d.en_retard ? tr("{jours} jours en moyenne, {retards} factures sur {n} payées en retard, de {retard} jours en "
                                "moyenne",
                                champs)
                           : tr("{jours} jours en moyenne, aucune facture sur {n} payée en retard", champs);
    };
    std::vector<Row> rows;
    for (const auto& [nom, d] : par_tiers)
        rows.push_back({{"tiers_id", d.tiers},
                        {"nom", nom},
                        {"dit", dire(d)},
                        {"retards", d.en_retard},
                        {"jours", d.jours / double(d.factures)}});
    // The most late invoices come first, then the longest average.
    std::ranges::stable_sort(rows, std::greater(),
                             [](const Row& row) { return std::pair(row.entier("retards"), row.reel("jours")); });
    // Turns the order round for the quickest payers. Being stable, it leaves equal averages in the
    // order of the sort above.
    if (a.demande.champ == "courts") std::ranges::stable_sort(rows, {}, [](const Row& row) { return row.reel("jours"); });
    const ChampsTr champs = {{"periode", a.de_periode()},
                             {"nom", lui      ? lui->libelle
                                     : achats ? tr("Vos fournisseurs")
                                              : tr("Vos clients")}};
    Reponse r = repondre(tout.factures ? tr("{nom} — délai de paiement des factures {periode} :", champs) + " " + dire(tout) + "."
                                       : tr("{nom} — aucune facture entièrement payée {periode}.", champs));
    r.source = tr("Règlements");
    r.periode = a.bornes();
    r.rien = tout.factures == 0;
    if (lui) {
        r.perimetre = lui->libelle;
        // Not bound to the period asked: it adds up what is still owed today on invoices whose due
        // date has passed.
        const double en_retard =
            a.db.fetch_scalar(
                    "SELECT SUM(e.montant_restant) FROM entetes_documents e WHERE e.type_document = ? AND e.tiers_id = ? AND"
                    " e.date_echeance < ? AND " +
                        reste_a_payer::condition("e"),
                    {achats ? "FACTURE_ACHAT" : "FACTURE_VENTE", lui->id, a.jour.texte()})
                .reel();
        if (en_retard > 0)
            r.texte += "\n" + tr("Encore impayé, et déjà en retard : {montant}.", {{"montant", affichage::argent(en_retard)}});
        // A delay of 0 on the record is told as no delay at all.
        const auto accorde = a.db.fetch_scalar("SELECT delai_paiement FROM " + fiches + " WHERE id = ?", {lui->id}).entier();
        r.texte += "\n" + (accorde  ? tr("Délai accordé, sur sa fiche : {jours} jours.", {{"jours", accorde}})
                           : achats ? tr("Sa fiche ne dit aucun délai.")
                                    : tr("Sa fiche ne lui accorde aucun délai."));
    } else {
        dire_les_premiers(r, rows, "nom", [](const Row& row) { return row.texte("dit"); });
        citer(a, r, achats ? Entite::FOURNISSEUR : Entite::CLIENT, rows);
    }
    return r;
}

}  // namespace assistant::outils

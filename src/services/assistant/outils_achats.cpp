// What was bought, from whom, and who was paid.

#include "services/assistant/outils_communs.h"

#include "base/textes.h"
#include "db/marques.h"
#include "modules/dettes.h"
#include "modules/reglements_model.h"
#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "services/rapports/indicateurs_periodes.h"
#include "utils/affichage.h"

namespace assistant::outils {

using affichage::argent;

/// The lines that suppliers invoiced: of one of them, of a family, of these articles.
static documents_comptes::Condition lignes_achetees(const Appel& a, documents_comptes::Condition lignes) {
    // Every condition added here is joined by AND, and a name that the demand lacks adds none. So
    // an article with a supplier keeps only that article's lines on that supplier's documents.
    lignes.et(documents_comptes::LIGNE_COMPTE);
    if (const Entite* fournisseur = a.demande.nom(Entite::FOURNISSEUR)) lignes.et("e.tiers_id = ?", {fournisseur->id});
    // The family is read from the article as it is filed today, since the line is matched by its
    // code alone.
    if (const Entite* famille = a.demande.nom(Entite::FAMILLE))
        lignes.et("l.article_code IN (SELECT code FROM articles WHERE famille_code = ?)", {famille->code});
    // One name may stand for several article codes. The marks are counted from the same list that
    // gives the values, so the two can't drift apart: three codes, three marks, three values.
    if (const Entite* article = a.demande.nom(Entite::ARTICLE)) {
        const auto codes = codes_de(*article);
        lignes.et("l.article_code IN (" + marques(codes.size()) + ")", Params(codes.begin(), codes.end()));
    }
    return lignes;
}

// What draft purchase invoices have brought into stock, as a sentence to append: it starts with
// its own line break and is empty when there is nothing to tell. It takes the same supplier,
// family and article filters as the figures that it follows.
std::string entre_en_brouillon(const Appel& a) {
    documents_comptes::Condition brouillons{
        "e.type_document = 'FACTURE_ACHAT' AND e.statut = 'BROUILLON' AND e.deleted = 0 AND l.deleted = 0"};
    const auto lignes = lignes_achetees(a, brouillons.dans("e.date_document", a.periode));
    // The join repeats an invoice once per line, hence DISTINCT: two drafts of three lines each
    // count as 2, not 6. An aggregate without GROUP BY gives one row even when no line matches, so
    // `value()` always has a row to unwrap.
    const Row entre = a.db.fetch_one("SELECT COUNT(DISTINCT e.id) AS n, SUM(l.quantite_livree) AS qte FROM " +
                                         documents_comptes::LIGNES + " WHERE " + lignes.sql,
                                     lignes.valeurs)
                          .value();
    return entre.reel("qte") <= 0 ? ""
                                  : "\n" + tr("Et {qte} entrés en stock par des factures d'achat encore en brouillon ({n}).",
                                              {{"qte", affichage::quantite(entre.reel("qte"))}, {"n", entre.entier("n")}});
}

/// "34, pour 314 704 FCFA HT"
static std::string quantite_et_montant(const Row& achat, const std::string& unite = {}) {
    // `unite` is glued right after the figure, so any space between them must come with it.
    return tr("{quantite}, pour {ht} HT",
              {{"quantite", affichage::quantite(achat.reel("qte")) + unite}, {"ht", argent(achat.reel("total_ht"))}});
}
// The lists below call their formatter with a row alone. A default argument is not part of a
// function's type, so `quantite_et_montant` itself couldn't be handed to them as a plain function.
static std::string dire_achat(const Row& achat) {
    return quantite_et_montant(achat);
}

// Articles bought in the period, the costliest first. Both rights are needed, to see costs and to
// list suppliers, because the answer shows purchase amounts and can be narrowed to one supplier.
Reponse articles_achetes(const Appel& a) {
    if (!peut_voir_couts() || !rbac().can("fournisseurs", "LIST")) return refuser();
    const auto lignes = lignes_achetees(a, documents_comptes::documents(Sens::ACHAT, a.periode));
    // Lines are summed by code first, then joined to `articles` for the current designation; a
    // line whose code isn't there drops out of the rows, and so of the total below. The code as
    // second sort key keeps equal amounts in a steady order.
    const auto rows = a.db.fetch_all(
        "SELECT x.code, x.designation, v.qte, v.total_ht FROM (SELECT l.article_code, SUM(" + documents_comptes::QUANTITE +
            ") AS qte, SUM(" + documents_comptes::montant("l.total_ligne_ht") + ") AS total_ht FROM " +
            documents_comptes::LIGNES + " WHERE " + lignes.sql +
            " GROUP BY l.article_code) v JOIN articles x ON x.code = v.article_code ORDER BY v.total_ht DESC, x.code",
        lignes.valeurs);
    Reponse r = en_tableau(a, a_traduire("Articles achetés"), {"code", "designation", "qte", "total_ht"}, rows);
    r.source = tr("Rapports — Achats");
    r.rien = rows.empty();
    // The total is added up from the rows, not asked from the base again, so the sentence and the
    // table agree: 10 for 5 000 and 4 for 2 000 give 14 for 7 000. Starting from 0.0 makes an
    // empty result read as zero.
    Row tout{{"qte", 0.0}, {"total_ht", 0.0}};
    for (const Row& row : rows)
        for (const char* colonne : {"qte", "total_ht"}) tout.mettre(colonne, tout.reel(colonne) + row.reel(colonne));
    std::vector<std::string> quoi;
    for (const auto type : {Entite::ARTICLE, Entite::FAMILLE, Entite::FOURNISSEUR})
        if (const Entite* nom = a.demande.nom(type)) quoi.push_back(nommer(*nom));
    r.perimetre = joindre(quoi, " — ");
    // The unit is told only when an article is named: quantities of different articles share none.
    const Entite* article = a.demande.nom(Entite::ARTICLE);
    const ChampsTr champs = {{"quoi", r.perimetre},
                             {"periode", a.de_periode()},
                             {"achat", quantite_et_montant(tout, article ? unite(a.db, *article) : "")}};
    r.texte = quoi.empty() ? tr("Achats {periode} : {achat}.", champs) : tr("{quoi} — achats {periode} : {achat}.", champs);
    // With a single row, the table would only repeat the sentence.
    if (rows.size() < 2) r.tableau.reset();
    if (rows.size() > 1) dire_les_premiers(r, rows, "designation", dire_achat);
    // Added last, and also when no row was found, so that goods already received on drafts are
    // still mentioned.
    r.texte += entre_en_brouillon(a);
    return r;
}

/// Who supplied it, the one who sold most of it first.
Reponse fournisseurs_article(const Appel& a) {
    // The demand must name an article: it is read below without a test. The supplier is optional
    // and only narrows the lines.
    if (!peut_voir_couts() || !rbac().can("fournisseurs", "LIST")) return refuser();
    const auto lignes = lignes_achetees(a, documents_comptes::documents(Sens::ACHAT, a.periode));
    // Sorted by quantity, where `articles_achetes` sorts by amount. The latest date of each
    // supplier takes the name `date_document`, under which the table and the last purchase below
    // read it.
    const auto rows = a.db.fetch_all(
        "SELECT v.tiers_id, f.raison_sociale AS tiers_nom, v.qte, v.total_ht, v.derniere AS date_document FROM (SELECT "
        "e.tiers_id, SUM(" +
            documents_comptes::QUANTITE + ") AS qte, SUM(" + documents_comptes::montant("l.total_ligne_ht") +
            ") AS total_ht, MAX(e.date_document) AS derniere FROM " + documents_comptes::LIGNES + " WHERE " + lignes.sql +
            " GROUP BY e.tiers_id) v JOIN fournisseurs f ON f.id = v.tiers_id ORDER BY v.qte DESC, f.raison_sociale",
        lignes.valeurs);
    Reponse r = en_tableau(a, a_traduire("Fournisseurs"), {"tiers_nom", "qte", "total_ht", "date_document"}, rows);
    r.source = tr("Rapports — Achats");
    r.rien = rows.empty();
    r.perimetre = a.demande.nom(Entite::ARTICLE)->libelle;
    const Entite* chez = a.demande.nom(Entite::FOURNISSEUR);
    const std::string nom = nommer(*a.demande.nom(Entite::ARTICLE)) + (chez ? ", " + chez->libelle : "");
    r.texte = rows.empty() ? tr("{article} — aucun achat.", {{"article", nom}})
                           : tr("{article} — vos fournisseurs {periode} :", {{"article", nom}, {"periode", a.de_periode()}});
    // The unit price is the supplier's own average: 314 704 for 34 gives 9 256. It is left out
    // when the quantity is zero or negative, where a division would fail or mean nothing.
    dire_les_premiers(r, rows, "tiers_nom", [](const Row& row) {
        const double qte = row.reel("qte");
        return dire_achat(row) +
               (qte > 0 ? ", " + tr("soit {prix} l'unité", {{"prix", argent(row.reel("total_ht") / qte)}}) : "");
    });
    citer(a, r, Entite::FOURNISSEUR, rows, "tiers_nom");
    if (!rows.empty()) {
        // Dates are compared as text, which follows the calendar only because they are written
        // year first. Of several suppliers on the same latest date, the first row wins, so the one
        // who sold most. `rows` must not be empty here, or there would be no element to refer to.
        const Row& dernier = *std::ranges::max_element(rows, {}, [](const Row& row) { return row.texte("date_document"); });
        r.texte +=
            "\n" + tr("Dernier achat le {date}, chez {fournisseur}.",
                      {{"date", fmt_date(dernier.texte("date_document").substr(0, 10))}, {"fournisseur", dernier["tiers_nom"]}});
        // Weighted by quantity, not a mean of the prices: 10 for 1 000 and 30 for 6 000 give 7 000
        // / 40 = 175, where the mean of 100 and 200 would be 150. With one supplier it would
        // repeat his own price.
        double qte = 0, ht = 0;
        for (const Row& row : rows) qte += row.reel("qte"), ht += row.reel("total_ht");
        if (rows.size() > 1 && qte > 0) r.texte += " " + tr("En moyenne : {prix} l'unité.", {{"prix", argent(ht / qte)}});
    }
    return r;
}

/// What clients paid beyond all that they owe: an advance of who owes more isn't to be given back.
static std::map<std::int64_t, double> trop_percus(DatabaseWorker& db, const Entite* client) {
    // A positive balance is what the client owes, a negative one what he paid beyond it. Zero and
    // positive ones go first, then the sign is turned, so the map holds only amounts above zero:
    // -5 000 becomes 5 000.
    auto soldes = dettes::de_tous(db, tiers_model::CLIENT, client ? std::vector{client->id} : std::vector<std::int64_t>());
    std::erase_if(soldes, [](const auto& solde) { return solde.second >= 0; });
    for (auto& [_, solde] : soldes) solde = -solde;
    return soldes;
}

/// What parties have on account and no invoice has taken yet.
Reponse avances(const Appel& a) {
    // `a_rendre` implies clients; whatever is neither "trop_percus" nor "clients" is answered for
    // suppliers.
    const bool a_rendre = a.demande.champ == "trop_percus", clients = a_rendre || a.demande.champ == "clients";
    const Entite* lui = a.demande.nom(clients ? Entite::CLIENT : Entite::FOURNISSEUR);
    const std::string table = clients ? "clients" : "fournisseurs";
    if (!rbac().can(Ressource(table), "LIST")) return refuser();
    // Both sources give amounts by party id, so all that follows treats them alike. When a party
    // is named the map is already narrowed to it, and `total` is its own figure.
    const auto credits = a_rendre
                             ? trop_percus(a.db, lui)
                             : dettes::credits(a.db, clients ? tiers_model::CLIENT : tiers_model::FOURNISSEUR, lui ? lui->id : 0);
    double total = 0;
    for (const auto& [_, credit] : credits) total += credit;
    const ChampsTr champs = {{"montant", argent(total)}, {"nom", lui ? lui->libelle : ""}};
    Reponse r;
    r.source = tr("Règlements");
    r.periode = a.situation();
    // One party gets a sentence and no table. Nothing paid in excess is said as an amount of zero,
    // whereas an absence of advances has its own wording.
    if (lui) {
        r.perimetre = lui->libelle;
        r.texte = a_rendre          ? tr("{nom} — payé au-delà de ce qu'il doit : {montant}.", champs)
                  : credits.empty() ? tr("{nom} — aucune avance ni avoir.", champs)
                                    : tr("{nom} — avances et avoirs, encore sur aucune facture : {montant}.", champs);
        return r;
    }
    std::vector<Row> rows;
    // The credits carry ids only; the names come from here, and parties without a credit are
    // skipped.
    for (const Row& tiers : a.db.fetch_all("SELECT id, raison_sociale FROM " + table + " ORDER BY raison_sociale"))
        if (const auto credit = credits.find(tiers.entier("id")); credit != credits.end())
            rows.push_back({{"tiers_nom", tiers["raison_sociale"]}, {"credit", credit->second}});
    // The sort must be stable: rows arrive by name, and equal credits keep that order.
    std::ranges::stable_sort(rows, std::greater(), [](const Row& row) { return row.reel("credit"); });
    // Only the table is taken, so the source and period set above stay as they are.
    r.tableau = en_tableau(a, a_traduire("Avances et avoirs"), {"tiers_nom", "credit"}, rows).tableau;
    r.texte = a_rendre       ? tr("Ce que des clients ont payé au-delà de ce qu'ils doivent : {montant}.", champs)
              : rows.empty() ? tr("Aucune avance ni avoir qui attende une facture.")
              : clients      ? tr("Avances et avoirs des clients, encore sur aucune facture : {montant}.", champs)
                             : tr("Avances et avoirs chez vos fournisseurs, encore sur aucune facture : {montant}.", champs);
    dire_les_premiers(r, rows, "tiers_nom", [](const Row& row) { return argent(row.reel("credit")); });
    return r;
}

/// Who was paid, suppliers or all; what employees were paid is one line.
Reponse paiements_emis(const Appel& a) {
    const std::string& champ = a.demande.champ;
    const Entite* mode = a.demande.nom(Entite::MODE);
    // The sense is always filtered, so money received never enters; supplier and mode narrow it
    // further when asked.
    auto paiements = indicateurs::reglements(a.db, a.periode).et("r.sens = ?", {reglements_model::SENS_SORTIE});
    if (champ == "fournisseurs") paiements.et("r.tiers_type = ?", {"FOURNISSEUR"});
    if (mode) paiements.et("r.mode_paiement_code = ?", {mode->code});
    // Employees are folded into one group, with a blank name and 0 for id: payments of 100 000 and
    // 150 000 to two of them come out as one row of 250 000, and no name leaves the query. Other
    // parties are grouped by id as well as name, so namesakes stay apart. `ORDER BY 3` is the
    // summed amount.
    auto rows = a.db.fetch_all(
        "SELECT v.tiers_nom, v.salaire, SUM(v.montant) AS decaisse FROM (SELECT CASE r.tiers_type WHEN 'EMPLOYE' THEN '' ELSE "
        "r.tiers_nom END"
        " AS tiers_nom, CASE r.tiers_type WHEN 'EMPLOYE' THEN 1 ELSE 0 END AS salaire, CASE r.tiers_type WHEN 'EMPLOYE' THEN 0"
        " ELSE r.tiers_id END AS lui, r.montant FROM reglements r WHERE " +
            paiements.sql + ") v GROUP BY v.salaire, v.tiers_nom, v.lui ORDER BY 3 DESC, 1",
        paiements.valeurs);
    double total = 0;
    // Labels are set before the table is built from these rows. The salary flag is tested first,
    // since that row has a blank name too and would otherwise be called an expense.
    for (Row& row : rows) {
        total += row.reel("decaisse");
        if (row.vrai("salaire") || row.est_vide("tiers_nom"))
            row.mettre("tiers_nom", row.vrai("salaire") ? tr("Salaires") : tr("Dépenses"));
    }
    Reponse r = en_tableau(a, a_traduire("Paiements émis"), {"tiers_nom", "decaisse"}, rows);
    r.source = tr("Paiements émis");
    r.rien = rows.empty();
    r.montant = total;
    if (mode) r.perimetre = mode->libelle;
    const ChampsTr champs = {{"periode", a.de_periode()}, {"montant", argent(total)}};
    r.texte = (mode ? tr(mode->libelle) + " — " : "") + (champ == "fournisseurs"
                                                             ? tr("Paiements aux fournisseurs {periode} : {montant}.", champs)
                                                             : tr("Paiements émis {periode} : {montant}.", champs));
    if (rows.size() > 1) dire_les_premiers(r, rows, "tiers_nom", [](const Row& row) { return argent(row.reel("decaisse")); });
    if (rows.size() > 1 && champ == "fournisseurs")
        r.texte += "\n" + tr("Fournisseurs payés : {n}.", {{"n", affichage::entier(double(rows.size()))}});
    // A single row says no more than the total in the sentence, so its table is dropped.
    if (rows.size() < 2) r.tableau.reset();
    return r;
}

}  // namespace assistant::outils

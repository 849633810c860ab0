/*
 * Computes the figures of subscription contracts and carries out what happens to them: saving,
 * suspending, resuming, terminating, reactivating. The reading half loads lines, treated periods
 * and linked invoices, then asks a `Calendrier` built from the contract row which periods are due
 * or come next. Saving goes through `verifier_lignes`, then `preparer`, which checks the whole
 * contract before its row and its lines are written in one block. A change of status takes its
 * right first, then reads the row with `tenir`, tests its status and writes inside `db.bloc`, and
 * logs once the block has succeeded. The rows of `echeances_abonnements` tie it together: as soon
 * as a contract has one, its calendar is frozen.
 */
#include "services/abonnements/abonnements_service.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "modules/reste_a_payer.h"
#include "services/abonnements/abonnements_durees.h"
#include "services/abonnements/abonnements_periodes.h"
#include "services/documents/documents_comptes.h"
#include "services/documents/montants_ligne.h"
#include "services/droits/acte.h"
#include "services/societe/numerotation.h"
#include "services/tarification/tarifs_service.h"
#include "services/tarification/taxes_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace abonnements_service {

using abonnements_calendrier::Calendrier;
using abonnements_model::Duree;
using namespace abonnements_reglages;
using abonnements_periodes::lire, abonnements_periodes::modifier, abonnements_periodes::tenir;

namespace {

std::string jour(const Date& date) {
    return fmt_date(date.texte());
}

// `preparer` reads `id` and `raison_sociale` from whichever table is named here, so both must have
// these columns.
const char* table_tiers(Sens sens) {
    return sens == Sens::VENTE ? "clients" : "fournisseurs";
}

}  // namespace

// Whatever is not exactly "ACHAT" counts as a sale, an empty text included. `preparer` therefore
// tests the raw text before it relies on this answer.
Sens sens(const Row& abonnement) {
    return abonnement.texte("sens") == "ACHAT" ? Sens::ACHAT : Sens::VENTE;
}

// Tacit renewal sets the end date aside, and a date that cannot be read counts as no end. The last
// day is still in service: a contract that ends on the 31st is active on the 31st and no longer on
// the 1st.
bool est_actif(const Row& abonnement, const Date& jour) {
    const auto terme = abonnement.vrai("reconduction_tacite") ? std::nullopt : Date::lire(abonnement.texte("date_fin"));
    return abonnement.texte("statut") == "ACTIF" && !(terme && *terme < jour);
}

// Reading ------------------------------------------------------------------------------------------------------------

std::vector<Row> lignes(DatabaseWorker& db, std::int64_t abonnement) {
    return db.table("lignes_abonnements").where("abonnement_id", "=", abonnement).order_by("numero_ligne, id").get();
}

// Callers add these amounts up per contract and round the result afterwards.
double montant_ligne(const Row& ligne) {
    return MontantsLigne{
        .quantite = ligne.reel("quantite"), .pu_ht = ligne.reel("prix_unitaire_ht"), .remise_pct = ligne.reel("taux_remise")}
        .montant_ht();
}

// Changes the rows in place. Everything is fetched for the whole list at once and matched in
// memory by contract key, so the number of queries here does not grow with the list.
void chiffrer(DatabaseWorker& db, std::vector<Row>& abonnements, const Date& aujourdhui) {
    Params ids;
    for (const Row& a : abonnements) ids.push_back(a["id"]);
    // From 501 contracts on, the tables are read whole instead of through a list of keys. Sums are
    // then also made for contracts that were not asked for. They do no harm, since the last loop
    // looks up the given rows alone.
    const bool presque_tous = ids.size() > 500;

    std::unordered_map<std::int64_t, double> montants;
    for (const Row& l :
         presque_tous ? db.table("lignes_abonnements").get() : db.find_in("lignes_abonnements", "abonnement_id", ids))
        montants[l.entier("abonnement_id")] += montant_ligne(l);
    // Not const, because `traitees[id]` below inserts an empty entry for a contract that has no
    // treated period yet.
    auto traitees = presque_tous ? abonnements_periodes::traitees(db) : abonnements_periodes::traitees(db, ids);
    std::unordered_map<std::int64_t, Row> dus;
    // The day comes first because its mark stands in the SELECT, ahead of those of the keys in the
    // WHERE. The values must keep the order of the marks.
    Params valeurs{aujourdhui.texte()};
    std::string de_ceux_ci;
    if (!presque_tous) {
        // The comma operator keeps both actions in the loop body, so there are as many marks as
        // values: three keys give "?, ?, ?" and three more values.
        for (const Value& id : ids) de_ceux_ci += de_ceux_ci.empty() ? "?" : ", ?", valeurs.push_back(id);
        // With no contract the list becomes `IN (NULL)`, which matches no row, where empty
        // parentheses would not be standard SQL.
        de_ceux_ci = " AND p.abonnement_id IN (" + (ids.empty() ? "NULL" : de_ceux_ci) + ")";
    }
    // An invoice without a due date is judged by its document date. The comparison is strict: one
    // that falls due today is owed but not late. What is late is also part of `restant`.
    for (Row& r :
         db.fetch_all("SELECT p.abonnement_id, SUM(e.montant_restant) AS restant, SUM(CASE WHEN COALESCE(e.date_echeance,"
                      " e.date_document) < ? THEN e.montant_restant ELSE 0 END) AS retard FROM entetes_documents e"
                      " JOIN echeances_abonnements p ON p.document_numero = e.numero AND p.statut = 'FACTUREE'"
                      " WHERE " +
                          reste_a_payer::condition("e") + de_ceux_ci + " GROUP BY p.abonnement_id",
                      valeurs)) {
        const auto id = r.entier("abonnement_id");
        dus[id] = std::move(r);
    }

    // These periods are counted apart from those that `dues` gives, and added to them in
    // `a_facturer`: 2 due and 1 found here show 3.
    std::unordered_map<std::int64_t, std::size_t> a_liberer;
    for (const Row& p :
         db.fetch_all(abonnements_periodes::question_sans_facture(aujourdhui, presque_tous ? std::nullopt : std::optional(ids))))
        ++a_liberer[p.entier("abonnement_id")];

    for (Row& a : abonnements) {
        const auto id = a.entier("id");
        const Calendrier calendrier(a);
        const auto& deja = traitees[id];
        const auto prochaine = calendrier.prochaine(deja);
        // Rounded before it is spread over months, so both figures shown agree: 100 for a period
        // of 3 months gives 33.33. `indicateurs` divides the unrounded amount and rounds its total
        // alone, so the monthly figures of a list may add up to a few cents more or less than its
        // own.
        const double montant = arrondi(montants[id], 2);
        // `prochaine` is the day on which the period is to be billed, which `facturation` derives
        // from it, and not the period itself. It stays null when the calendar has no further
        // period, as does `fin_engagement` without a commitment.
        a.mettre({{"montant_ht", montant},
                  {"mensuel_ht", arrondi(montant / calendrier.mois_par_periode(), 2)},
                  {"prochaine", prochaine ? Value(calendrier.facturation(*prochaine).texte()) : Value()},
                  {"a_facturer", calendrier.dues(deja, aujourdhui).size() + a_liberer[id]},
                  {"fin_engagement", calendrier.fin_engagement() ? Value(calendrier.fin_engagement()->texte()) : Value()},
                  {"restant_ttc", arrondi(dus[id].reel("restant"), 2)},
                  {"retard_ttc", arrondi(dus[id].reel("retard"), 2)}});
    }
}

// The left join keeps the periods that have no invoice, with null in the invoice columns. The
// flags added below tell such cases apart, and `synthese` depends on them.
std::vector<Row> echeances(DatabaseWorker& db, std::int64_t abonnement, const Date& aujourdhui) {
    exiger_consultation(db);
    auto periodes = db.fetch_all(
        "SELECT p.id, p.periode_debut, p.periode_fin, p.statut, p.motif, p.document_numero, e.id AS document_id,"
        " COALESCE(e.date_echeance, e.date_document) AS echeance, e.statut AS statut_document, e.total_ttc, e.montant_regle,"
        " e.montant_restant, e.deleted FROM echeances_abonnements p LEFT JOIN entetes_documents e ON e.numero = p.document_numero"
        " WHERE p.abonnement_id = ? ORDER BY p.periode_debut DESC",
        {abonnement});
    for (Row& p : periodes) {
        const std::string statut = p.texte("statut_document");
        // An invoice that is marked deleted or cancelled still has its row, so finding it is not
        // enough.
        const bool presente = !p.est_null("document_id") && !p.vrai("deleted") && statut != "ANNULE";
        // A draft counts as present but not yet as owed, whatever amount it carries.
        const bool due = presente && statut != "BROUILLON" && reste_a_payer::de(p) > 0;
        // An invoice can only be missing for a period marked as billed; the others never claimed
        // to have one. Days are compared as texts, which holds because they are written year
        // first, and one that falls due today is not late.
        p.mettre({{"facture_absente", p.texte("statut") == "FACTUREE" && !presente},
                  {"est_due", due},
                  {"en_retard", due && p.texte("echeance") < aujourdhui.texte()}});
    }
    return periodes;
}

// Expects the rows that `echeances` returned, since it reads the flags `facture_absente`,
// `est_due` and `en_retard` that are set there. If the contract is not found, the sums stand but
// there is nothing to bill and no next day.
Synthese synthese(DatabaseWorker& db, std::int64_t abonnement, const std::vector<Row>& echeances, const Date& aujourdhui) {
    Synthese s;
    for (const Row& p : echeances) {
        if (p.texte("statut") != "FACTUREE" || p.vrai("facture_absente")) continue;
        // A draft is counted and its total added, though it adds nothing to what is owed because
        // `est_due` is false for it.
        ++s.nb_factures;
        s.facture_ttc += p.reel("total_ttc");
        s.regle_ttc += p.reel("montant_regle");
        // What is late is contained in what remains: 100 not yet late and 50 late give 150 in
        // `restant_ttc` and 50 in `retard_ttc`. The two are not to be added.
        if (p.vrai("est_due")) s.restant_ttc += p.reel("montant_restant");
        if (p.vrai("en_retard")) s.retard_ttc += p.reel("montant_restant");
    }
    // Rounding once after the sums removes what binary fractions leave behind, as in 0.1 + 0.2.
    for (double* somme : {&s.facture_ttc, &s.regle_ttc, &s.restant_ttc, &s.retard_ttc}) *somme = arrondi(*somme, 2);
    if (const auto row = db.table("abonnements").where("id", "=", abonnement).first()) {
        const Calendrier calendrier(*row);
        const auto traitees = abonnements_periodes::traitees(db, abonnement);
        s.a_facturer = std::ssize(calendrier.dues(traitees, aujourdhui)) +
                       std::ssize(db.fetch_all(abonnements_periodes::question_sans_facture(aujourdhui, Params{abonnement})));
        if (const auto prochaine = calendrier.prochaine(traitees)) s.prochaine = calendrier.facturation(*prochaine);
    }
    return s;
}

// For a sale, the article's grid wins as soon as it has a price for this period, before the
// article itself is read. Failing that, an unknown article gives 0, a purchase takes the purchase
// price, and a sale takes the price found for this client.
double prix_article(DatabaseWorker& db, Sens sens, const std::string& article_code, std::int64_t tiers_id, const Duree& periode) {
    if (sens == Sens::VENTE)
        if (const auto ligne = abonnements_durees::prix_duree(db, article_code, periode)) return ligne->valeur;
    const auto article = modeles::par_code(db, ARTICLES, article_code);
    if (!article) return 0;
    if (sens == Sens::ACHAT) return (*article)["prix_achat_ht"].reel();
    // An unknown client gives an empty row, so the price is sought without a client code and as
    // for one who pays taxes.
    const Row client = db.fetch_one("SELECT code, est_exonere FROM clients WHERE id = ?", {tiers_id}).value_or(Row());
    taxes_service::TaxeResolver taxes(db, sens);
    // An exempt client gets a coefficient of 1, which makes the prices with and without taxes
    // equal. The same coefficient goes into `prix_vente` and into `ht`; two different ones would
    // take off a tax that was not counted.
    const double coefficient = client.vrai("est_exonere") ? 1 : taxes_service::coefficient_ttc(taxes.taxes_pour(article_code));
    // Six decimals, because a price agreed with taxes seldom falls on a whole cent without them:
    // 9.99 at a coefficient of 1.2 is 8.325.
    return arrondi(
        tarifs_service::prix_vente(db, article_code, {(*article)["prix_vente_ht"].reel(), coefficient}, client.texte("code"))
            .ht(coefficient),
        6);
}

// Two points in time meet here. Monthly amounts and active contracts are judged on `aujourdhui`,
// even when the range lies in the past, while new contracts, terminations and turnover are those
// of the range.
Indicateurs indicateurs(DatabaseWorker& db, const Date& debut, const Date& fin, const Date& aujourdhui) {
    exiger_consultation(db);
    Indicateurs i;
    std::unordered_map<std::int64_t, double> montants;
    for (const Row& l : db.table("lignes_abonnements").get()) montants[l.entier("abonnement_id")] += montant_ligne(l);
    // Both bounds belong to the range, and a date that is missing or cannot be read is outside it.
    const auto dans = [&](const std::string& date) {
        const auto lue = Date::lire(date);
        return lue && *lue >= debut && *lue <= fin;
    };
    for (const Row& a : db.table("abonnements").get()) {
        const bool actif = est_actif(a, aujourdhui);
        // A contract out of service weighs nothing. One billed 1200 a year counts for 100 a month,
        // so contracts of different periods can be added up.
        const double mensuel = actif ? montants[a.entier("id")] / Calendrier(a).mois_par_periode() : 0;
        // Purchases stop here: they have their monthly charge, but enter neither the counts nor
        // `mrr_ht`.
        if (sens(a) == Sens::ACHAT) {
            i.charges_mensuelles_ht += mensuel;
            continue;
        }
        i.mrr_ht += mensuel;
        i.actifs += actif;
        // Counted whatever its status now, so a contract both started and terminated within the
        // range is among the new ones and among the terminated ones.
        i.nouveaux += dans(a.texte("date_debut"));
        i.resilies += a.texte("statut") == "RESILIE" && dans(a.texte("date_resiliation"));
    }
    // Both turnovers go through the same query and differ by the perimeter alone, which is what
    // makes their share meaningful. `ventes.valeurs` must accompany `ventes.sql`, whose marks it
    // fills.
    const auto chiffre = [&](PerimetreVentes perimetre, double& ttc, double& ht) {
        const auto ventes = documents_comptes::documents(Sens::VENTE, {debut.texte(), fin.texte()}, perimetre);
        const Row sommes = db.fetch_one("SELECT SUM(" + documents_comptes::montant("e.total_ttc") + ") AS ttc, SUM(" +
                                            documents_comptes::montant("e.total_net_ht") +
                                            ") AS ht FROM entetes_documents e WHERE " + ventes.sql,
                                        ventes.valeurs)
                               .value_or(Row());
        ttc = arrondi(sommes.reel("ttc"), 2), ht = arrondi(sommes.reel("ht"), 2);
    };
    chiffre(PerimetreVentes::ABONNEMENTS, i.ca_abonnements_ttc, i.ca_abonnements_ht);
    chiffre(PerimetreVentes::CLASSIQUES, i.ca_classiques_ttc, i.ca_classiques_ht);
    // Without turnover there is no share, rather than a share of 0, and no division by zero. With
    // 300 from subscriptions and 900 from the rest it is 0.25.
    if (const double tout = i.ca_abonnements_ttc + i.ca_classiques_ttc; tout != 0)
        i.part_abonnements = i.ca_abonnements_ttc / tout;

    // Sales invoices alone are summed here, whereas `chiffrer` also gives purchase contracts what
    // remains to be paid on theirs.
    const Row dus = db.fetch_one(
                          "SELECT SUM(e.montant_restant) AS restant, SUM(CASE WHEN COALESCE(e.date_echeance, e.date_document)"
                          " < ? THEN e.montant_restant ELSE 0 END) AS retard FROM"
                          // The few that subscriptions made, each once, instead of all that is unpaid.
                          " (SELECT DISTINCT document_numero FROM echeances_abonnements WHERE statut = 'FACTUREE') p"
                          " CROSS JOIN entetes_documents e"
                          " WHERE e.numero = p.document_numero AND e.type_document = 'FACTURE_VENTE' AND " +
                              reste_a_payer::condition("e"),
                          {aujourdhui.texte()})
                        .value_or(Row());
    i.restant_ttc = dus.reel("restant"), i.retard_ttc = dus.reel("retard");
    for (double* somme : {&i.mrr_ht, &i.charges_mensuelles_ht, &i.restant_ttc, &i.retard_ttc}) *somme = arrondi(*somme, 2);
    return i;
}

// Saving ---------------------------------------------------------------------------------------------------------------

namespace {

// Serves twice: as the list of keys that `preparer` accepts from the caller, and as the columns
// that a change writes. Anything else in the entry, such as a status or a number, is ignored. Each
// continued literal starts with a space, without which two names would merge into one.
const std::vector<std::string> CHAMPS = decouper(
    "libelle sens tiers_id date_debut date_fin unite_periode intervalle terme delai_paiement_jours reconduction_tacite"
    " duree_reconduction_mois preavis_jours rappel_jours validation_auto engagement_nombre engagement_unite mode_paiement_code"
    " reference_externe notes",
    " ");
/// They no longer change once a period was treated: the calendar would shift under it.
constexpr const char* CALENDRIER[] = {"sens", "tiers_id", "date_debut", "unite_periode", "intervalle"};

// Builds new rows instead of passing on those entered, so no unexpected key reaches the table. The
// first line that breaks a rule stops everything.
std::vector<Row> verifier_lignes(DatabaseWorker& db, const std::vector<Row>& saisies) {
    const bool reserves = reglages(db).vrai("articles_reserves");
    std::vector<Row> lignes;
    for (const Row& saisie : saisies) {
        const std::string code(rogner(saisie.texte("article_code")));
        std::string designation(rogner(saisie.texte("designation")));
        // The code is optional: a line without one is described by its own designation. One that
        // is given must exist.
        if (!code.empty()) {
            const auto article = modeles::par_code(db, ARTICLES, code);
            if (!article) throw AbonnementError(tr("Article {v1} introuvable.", {{"v1", code}}));
            if (designation.empty()) designation = article->texte("designation");
        }
        // The message names the line by its designation, else by its code, else by a dash, because
        // this test runs before the one that demands a designation.
        if (reserves && !articles_model::est_article_abonnement(db, code))
            throw AbonnementError(
                tr("« {designation} » n'est pas un article d'abonnement : les lignes d'un abonnement sont réservées "
                   "aux articles des familles d'abonnement (Abonnements ▸ Options).",
                   {{"designation", !designation.empty() ? designation
                                    : !code.empty()      ? code
                                                         : "—"}}));
        if (designation.empty()) throw AbonnementError(tr("Chaque ligne demande une désignation."));
        const double quantite = saisie.reel("quantite"), prix = saisie.reel("prix_unitaire_ht"),
                     remise = saisie.reel("taux_remise");
        if (quantite <= 0)
            throw AbonnementError(
                tr("La quantité de « {designation} » doit être supérieure à zéro.", {{"designation", designation}}));
        // The limits themselves pass: a price of 0 is accepted, and so is a discount of 100.
        if (prix < 0 || remise < 0 || remise > 100)
            throw AbonnementError(tr("Prix ou remise incorrects sur « {designation} ».", {{"designation", designation}}));
        // Lines are renumbered from 1 in the order received, since the size is read before the
        // line is added. Numbers sent by the caller are not used.
        lignes.push_back({{"numero_ligne", lignes.size() + 1},
                          {"article_code", code.empty() ? Value() : Value(code)},
                          {"designation", premiers_caracteres(designation, 200)},
                          {"quantite", quantite},
                          {"prix_unitaire_ht", prix},
                          {"taux_remise", remise}});
    }
    if (lignes.empty()) throw AbonnementError(tr("Un abonnement demande au moins une ligne à facturer."));
    return lignes;
}

/// What the grids of its articles ask of a contract.
void verifier_durees(DatabaseWorker& db, const Row& abonnement, const std::vector<Row>& lignes, bool fige) {
    // Grids bind sales alone, so a purchase passes both the test of the period and that of the
    // commitment.
    if (sens(abonnement) == Sens::ACHAT) return;
    const Duree periode{abonnement.texte("unite_periode"), abonnement.entier("intervalle")};
    std::vector<std::string> articles, deja;
    // The qualified name is needed because the parameter `lignes` hides the function. A new
    // contract has no stored line, so each of its articles is checked.
    for (const Row& l : abonnements_service::lignes(db, abonnement.entier("id"))) deja.push_back(l.texte("article_code"));
    for (const Row& l : lignes) {
        const std::string code = l.texte("article_code");
        articles.push_back(code);
        // An article that the contract bills already stays, whatever its grid has become.
        if (std::ranges::count(deja, code)) continue;
        const auto grille = abonnements_durees::grille(db, code);
        const Duree voulue = abonnements_model::normaliser_duree(periode);
        // An article without a grid is sold at any period. With one, the period must equal one of
        // its durations: falling between two is not enough.
        if (grille.empty() || std::ranges::count(grille, voulue, &abonnements_durees::Ligne::duree)) continue;
        std::vector<std::string> durees;
        for (const auto& d : grille) durees.push_back(abonnements_model::libelle_duree(d.duree));
        throw AbonnementError(tr("« {designation} » ne se vend pas à cette périodicité. Durées proposées : {durees}.",
                                 {{"designation", l["designation"]}, {"durees", joindre(durees, ", ")}}));
    }
    // Once periods were treated, `verifier_figee` watches over the commitment instead. Who may
    // break a commitment is not held to the minimum either.
    if (fige || peut_rompre()) return;
    const auto minimum = abonnements_durees::engagement_minimum(db, articles, periode);
    const Duree engagement{abonnement.texte("engagement_unite"), abonnement.entier("engagement_nombre")};
    // Both sides are turned into days, since the units may differ and the numbers alone would not
    // compare.
    if (minimum && abonnements_durees::jours(engagement) < abonnements_durees::jours(minimum->duree))
        throw AbonnementError(
            tr("« {designation} » demande un engagement d'au moins {engagement} à cette périodicité.",
               {{"designation", minimum->designation}, {"engagement", abonnements_model::libelle_engagement(minimum->duree)}}));
}

// The entry is laid over the stored row before comparing, so a field that the caller leaves out
// counts as unchanged.
void verifier_figee(const Row& stocke, const Row& donnees) {
    // No commitment has a single form here: 0 or less, in whatever unit, becomes 0 "MOIS".
    // Otherwise changing the unit of an absent commitment would be refused as a change.
    const auto engagement = [](const Row& row) {
        const std::int64_t n = row.entier("engagement_nombre");
        return n > 0 ? Duree{row.texte("engagement_unite", "MOIS"), n} : Duree{"MOIS", 0};
    };
    const Row voulu = Row(stocke).mettre(donnees);
    if (engagement(voulu) != engagement(stocke) && !peut_rompre())
        throw AbonnementError(tr("Des périodes de cet abonnement sont déjà facturées : son engagement ne peut plus changer."));
    // Ten characters hold the day of a date, so a time of day stored after it is no change.
    // `date_fin` is not in the list: the end may still move.
    for (const char* colonne : CALENDRIER)
        if (voulu.texte(colonne).substr(0, 10) != stocke.texte(colonne).substr(0, 10))
            throw AbonnementError(
                tr("Des périodes de cet abonnement sont déjà facturées : son sens, son tiers, sa date de début et sa "
                   "périodicité ne peuvent plus changer."));
}

/// The contract as it is to be saved, all its rules checked.
BaseModel preparer(DatabaseWorker& db, const Row& stocke, const Row& donnees, const std::vector<Row>& lignes) {
    // A single row in `echeances_abonnements` is enough to freeze the contract, whatever the
    // status of that period.
    const bool nouveau = stocke.empty(),
               fige = !nouveau && db.table("echeances_abonnements").where("abonnement_id", "=", stocke["id"]).exists();
    if (fige) verifier_figee(stocke, donnees);

    BaseModel abonnement(db, ABONNEMENTS, stocke);
    // A key that is absent keeps the stored value, while one that is present replaces it, even
    // with nothing.
    for (const std::string& champ : CHAMPS)
        if (donnees.contient(champ)) abonnement.mettre(champ, donnees[champ]);
    // Dates are brought down to their day, and an empty text becomes null, so that no empty text
    // is stored as a date.
    for (const char* date : {"date_debut", "date_fin"}) {
        const std::string jour = abonnement.texte(date).substr(0, 10);
        abonnement.mettre(date, jour.empty() ? Value() : Value(jour));
    }
    // Read as text on purpose: `sens` would quietly take a missing or unknown side for a sale.
    const std::string cote = abonnement.texte("sens");
    if (cote != "VENTE" && cote != "ACHAT") throw AbonnementError(tr("Indiquez s'il s'agit d'une vente ou d'un achat."));
    const Sens s = sens(abonnement.valeurs());
    // The key is looked up on the side just checked, so it must exist among the clients for a sale
    // and among the suppliers for a purchase.
    const auto tiers = db.table(table_tiers(s)).where("id", "=", abonnement["tiers_id"].entier()).first();
    if (!tiers) throw AbonnementError(s == Sens::VENTE ? tr("Choisissez le client.") : tr("Choisissez le fournisseur."));
    // The name is copied at each save, never taken from the entry, and follows the party chosen.
    abonnement.mettre("tiers_nom", (*tiers)["raison_sociale"]);

    // Put in order before the calendar and the grids read it: a negative number becomes 0, and a
    // missing unit becomes months.
    if (abonnement["engagement_nombre"].entier() <= 0) abonnement.mettre("engagement_nombre", 0);
    if (abonnement.texte("engagement_unite").empty()) abonnement.mettre("engagement_unite", "MOIS");
    verifier_durees(db, abonnement.valeurs(), lignes, fige);

    const auto engagement = Calendrier(abonnement.valeurs()).fin_engagement(), fin = Date::lire(abonnement.texte("date_fin"));
    // Ending on the very last day of the commitment is accepted. Tacit renewal lifts the rule,
    // since the date then does not end the contract.
    if (engagement && fin && *fin < *engagement && !abonnement["reconduction_tacite"].vrai())
        throw AbonnementError(
            tr("Le contrat finit le {fin}, avant la fin de son engagement ({engagement}) : repoussez la fin du contrat "
               "ou réduisez l'engagement.",
               {{"fin", jour(*fin)}, {"engagement", jour(*engagement)}}));
    return abonnement;
}

}  // namespace

// A creation runs `preparer` twice: on a trial first, so that a faulty entry is refused before a
// number is drawn, then in the block on what is really saved. A change runs it once, on the row
// that `tenir` gives.
std::int64_t enregistrer(DatabaseWorker& db, const Row& donnees, const std::vector<Row>& saisies, std::int64_t id) {
    const Acte acte = id ? exiger_modification(db) : exiger(db, "CREATE", tr("Vous n'avez pas le droit de créer un abonnement."));
    const auto lignes = verifier_lignes(db, saisies);
    Row nouveau;
    if (!id) {  // before a number is spent
        BaseModel essai = preparer(db, {}, donnees, lignes);
        // The trial bears "0" because no number exists yet, which lets `validate` judge all the
        // rest. It is then dropped, never saved.
        if (!essai.mettre("numero", "0").validate()) throw AbonnementError(en_texte(essai.errors()));
        const std::string login = rbac().suivre(db);
        nouveau = {{"numero", numerotation::suivant(db, "ABONNEMENT")},
                   {"createur_login", login.empty() ? Value() : Value(login)}};
    }
    return db.bloc([&] {
        BaseModel abonnement = preparer(db, id ? tenir(db, id) : Row(), donnees, lignes);
        // A change writes these columns alone, so status, number and creator stay as stored.
        // `tiers_nom` is added because `preparer` works it out and `CHAMPS` does not hold it.
        std::vector<std::string> colonnes = CHAMPS;
        colonnes.push_back("tiers_nom");
        if (!(id ? abonnement.save_columns(colonnes) : abonnement.mettre(nouveau).save()))
            throw AbonnementError(en_texte(abonnement.errors()));
        // Must follow the save, as a new contract has no key before it. The lines are written
        // again as a whole, not compared one by one.
        modeles::reecrire(db, LIGNES_ABONNEMENTS, {{"abonnement_id", abonnement.cle()}}, lignes);
        // Comes last: it is given only the key, so the new dates must already be in the database.
        abonnements_periodes::revoir_terme(db, abonnement.cle().entier());
        return abonnement.cle().entier();
    });
}

// The life of a contract -----------------------------------------------------------------------------------------------

void suspendre(DatabaseWorker& db, std::int64_t id, const Date& aujourdhui) {
    const Acte acte = exiger_modification(db);
    // The block returns the row as it was before the change, which is enough for the number in the
    // log.
    const Row abonnement = db.bloc([&] {
        const Row a = tenir(db, id);
        if (a.texte("statut") != "ACTIF") throw AbonnementError(tr("Seul un abonnement actif se suspend."));
        // No period is touched here. Those that begin meanwhile are dealt with by `reprendre`, or
        // by `resilier` if the contract never resumes.
        modifier(db, a, {{"statut", "SUSPENDU"}, {"date_suspension", aujourdhui.texte()}});
        return a;
    });
    // Logged after the block, so a refusal or a failure leaves no entry.
    action("Abonnement %s suspendu", {abonnement["numero"]});
}

// The order matters: the periods of the suspension are marked while the row still holds its date,
// then that date is cleared, then the end of the contract is considered.
int reprendre(DatabaseWorker& db, std::int64_t id, const Date& aujourdhui) {
    const Acte acte = exiger_modification(db);
    int marquees = 0;
    const Row abonnement = db.bloc([&] {
        const Row a = tenir(db, id);
        if (a.texte("statut") != "SUSPENDU") throw AbonnementError(tr("Cet abonnement n'est pas suspendu."));
        marquees = abonnements_periodes::ignorer_suspension(db, a, aujourdhui);
        modifier(db, a, {{"statut", "ACTIF"}, {"date_suspension", nullptr}});
        // The end may have gone by during the suspension, in which case the contract can finish as
        // soon as it resumes.
        abonnements_periodes::suivre_terme(db, id);
        return a;
    });
    action("Abonnement %s repris (%s période(s) non facturée(s))", {abonnement["numero"], marquees});
    return marquees;
}

// `engagement` stays filled only when the termination breaks it, and drives the rest: the refusal
// without `rompre`, the right to be asked for, and the second log entry.
void resilier(DatabaseWorker& db, std::int64_t id, const std::optional<Date>& effet, std::string_view motif, bool rompre) {
    const Acte acte = exiger_modification(db);
    std::optional<Date> engagement;
    const Row abonnement = db.bloc([&] {
        const Row a = tenir(db, id);
        if (!effet) throw AbonnementError(tr("Indiquez la date d'effet de la résiliation."));
        if (a.texte("statut") == "RESILIE") throw AbonnementError(tr("Cet abonnement est déjà résilié."));
        // Termination on the first day itself is allowed.
        if (const auto debut = Date::lire(a.texte("date_debut")); debut && *effet < *debut)
            throw AbonnementError(tr("La résiliation ne peut pas précéder le début du contrat."));
        engagement = Calendrier(a).fin_engagement();
        // A commitment that has run out by then is not broken. If its last day is the 31st, an
        // effect on the 31st still breaks it and one on the 1st does not, hence the following day
        // in the message.
        if (engagement && *effet > *engagement) engagement.reset();
        // Even a user who may break a commitment has to ask for it with `rompre`; the right alone
        // is not taken for consent.
        if (engagement && !rompre)
            throw AbonnementError(
                tr("Cet abonnement est engagé jusqu'au {fin} : sa résiliation ne peut pas prendre effet avant le {premier}.",
                   {{"fin", jour(*engagement)}, {"premier", jour(engagement->plus_jours(1))}}));
        if (engagement && !peut_rompre())
            throw DroitRefuse(tr("Vous n'avez pas le droit de résilier un abonnement avant la fin de son engagement."));
        // Its user was told that nothing would be billed until it was resumed.
        if (a.texte("statut") == "SUSPENDU") abonnements_periodes::ignorer_suspension(db, a, *effet);
        // Trimmed before it is cut, so leading spaces do not use up the 200 characters. A blank
        // reason is stored as null.
        const std::string_view raison = premiers_caracteres(rogner(motif), 200);
        modifier(db, a,
                 {{"statut", "RESILIE"},
                  {"date_suspension", nullptr},
                  {"date_resiliation", effet->texte()},
                  {"motif_resiliation", raison.empty() ? Value() : Value(raison)}});
        return a;
    });
    action("Abonnement %s résilié au %s", {abonnement["numero"], effet->texte()});
    if (engagement)
        action("Abonnement %s : engagement rompu (il courait jusqu'au %s)", {abonnement["numero"], engagement->texte()});
}

// Accepts a contract that was terminated or has ended; a suspended one is refused like an active
// one, and goes through `reprendre`.
int reactiver(DatabaseWorker& db, std::int64_t id, const Date& aujourdhui) {
    const Acte acte = exiger_modification(db);
    int marquees = 0;
    const Row abonnement = db.bloc([&] {
        const Row a = tenir(db, id);
        if (a.texte("statut") != "RESILIE" && a.texte("statut") != "TERMINE")
            throw AbonnementError(tr("Cet abonnement est déjà en service."));
        // A contract that simply ended has no termination whose periods would be skipped, so 0 is
        // returned for it.
        if (a.texte("statut") == "RESILIE") marquees = abonnements_periodes::ignorer_resiliation(db, a, aujourdhui);
        modifier(db, a, {{"statut", "ACTIF"}, {"date_resiliation", nullptr}, {"motif_resiliation", nullptr}});
        abonnements_periodes::suivre_terme(db, id);
        // Read again because `suivre_terme` works on the database and `a` still holds the old
        // status. If the end is past, the contract finishes again at once. The refusal comes after
        // the writes and counts on the block to undo them.
        if (lire(db, id).texte("statut") == "TERMINE")
            throw AbonnementError(tr("Cet abonnement a pris fin le {fin} : repoussez d'abord la fin du contrat.",
                                     {{"fin", fmt_date(a.texte("date_fin").substr(0, 10))}}));
        return a;
    });
    action("Abonnement %s réactivé (%s période(s) non facturée(s))", {abonnement["numero"], marquees});
    return marquees;
}

}  // namespace abonnements_service

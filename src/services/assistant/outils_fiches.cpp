// One client, one supplier, one article.

#include "services/assistant/outils_communs.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/marques.h"
#include "db/query_builder.h"
#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "services/articles/recherche_articles.h"
#include "services/documents/documents_article.h"
#include "services/documents/pieces_liees.h"
#include "services/documents/prix_document.h"
#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "services/rapports/indicateurs_echeances.h"
#include "services/rapports/indicateurs_gestion.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/rapports/mise_en_tableau.h"
#include "services/societe/modules_optionnels.h"
#include "services/stock/flux_stock.h"
#include "services/stock/mouvements_service.h"
#include "services/tarification/taxes_service.h"
#include "utils/affichage.h"

#include <cmath>

namespace assistant::outils {

using affichage::argent;

// A client or a supplier ---------------------------------------------------------------------------------------------------

namespace {

// Kept untranslated here and passed through tr() in fiche_tiers, where one refusal serves the
// balance, ledger, credit, payment and last-document questions alike.
constexpr const char* SOLDE_REFUSE = a_traduire("Le solde nécessite la Facturation et le droit de consulter les documents.");

/// The filled ones of these columns, a line each, under the name that the record's sheet gives them. Without any, how else he is
/// reached.
std::string coordonnees(const BaseModel& fiche, const std::string& champ) {
    // The order of each list is the order of the lines in the answer, and its first column speaks
    // for the group when nothing is filled in. "contact" is also the fallback group, so it must
    // stay in the map: at("contact") would throw without it.
    static const std::map<std::string, std::vector<const char*>> GROUPES = {
        {"telephone", {"telephone1", "telephone2", "mobile"}},
        {"email", {"email"}},
        {"adresse", {"adresse_ligne1", "adresse_ligne2", "ville"}},
        {"contact", {"telephone1", "mobile", "email", "adresse_ligne1", "ville"}}};
    const auto groupe = GROUPES.find(champ);
    std::vector<std::string> lignes;
    // A field that names no group, the empty one included, is read as "contact". Hidden columns
    // are skipped as if they were empty, so a filled but hidden number does not show.
    for (const char* colonne : (groupe == GROUPES.end() ? GROUPES.at("contact") : groupe->second))
        if (!fiche[colonne].est_vide() && !est_cachee(fiche.def(), colonne))
            lignes.push_back(tr_valeur(fiche.def().titre(colonne), fiche.texte(colonne)));
    // Asked for an e-mail that is missing, the answer says so and then gives the other ways to
    // reach him. The recursion stops after one level, because "contact" itself fails this test.
    // When the group's first column is hidden, nothing is said of it, and the empty result makes
    // fiche_tiers answer that no contact details are filled in.
    if (lignes.empty() && groupe != GROUPES.end() && champ != "contact" && !est_cachee(fiche.def(), groupe->second[0])) {
        lignes.push_back(tr_valeur(fiche.def().titre(groupe->second[0]), tr("non renseigné")));
        if (const std::string autres = coordonnees(fiche, "contact"); !autres.empty()) lignes.push_back(autres);
    }
    return joindre(lignes, "\n");
}

/// "Doit 12 000 FCFA depuis le 03/05/2026 (2 factures)."
std::string reste_du(const Appel& a, const Entite& tiers) {
    const auto type = tiers.type == Entite::CLIENT ? tiers_model::CLIENT : tiers_model::FOURNISSEUR;
    const auto [phrase, detail] = dettes::en_clair(type, dettes::de(a.db, type, tiers.id));
    // The phrase comes without its full stop, so the detail can go in brackets before it: "Doit 12
    // 000 FCFA" and "2 factures" give "Doit 12 000 FCFA (2 factures).".
    return phrase + (detail.empty() ? "." : " (" + detail + ").");
}

// Sales for a client, purchases otherwise, over the period asked for. The user needs the right to
// list the matching report, and invoicing must be open. fiche_tiers makes no such check on this
// path, so it has to stay here.
Reponse activite(const Appel& a, const Entite& tiers) {
    const bool client = tiers.type == Entite::CLIENT;
    if (!rbac().can(client ? Ressource("rapports_clients") : Ressource("rapports_fournisseurs"), "LIST") ||
        !modules_optionnels::facturation_ouverte(a.db))
        return refuser();
    // The report is narrowed to one id, so its first row is taken as this party's. No row means no
    // invoice in the period: an empty Row then stands in for the figures, and r.rien below records
    // that nothing was found.
    const auto rows = client ? indicateurs::ventes_par_client(a.db, {.periode = a.periode, .client_id = tiers.id})
                             : indicateurs::achats_par_fournisseur(a.db, {.periode = a.periode, .fournisseur_id = tiers.id});
    const Row une = rows.empty() ? Row() : rows.front();
    const auto n = une.entier("nb_documents");
    // One set of values serves both sentences. Only the report's column names differ by side:
    // ca_ttc and ca_ht for sales, achats_ttc and achats_ht for purchases.
    const ChampsTr champs = {{"nom", tiers.libelle},
                             {"periode", a.de_periode()},
                             {"ttc", argent(une.reel(client ? "ca_ttc" : "achats_ttc"))},
                             {"ht", argent(une.reel(client ? "ca_ht" : "achats_ht"))},
                             {"factures", n == 0   ? tr("aucune facture")
                                          : n == 1 ? tr("1 facture")
                                                   : tr("{n} factures", {{"n", affichage::entier(double(n))}})}};
    Reponse r = repondre(client ? tr("{nom} — ventes {periode} : {ttc} TTC ({ht} HT), {factures}.", champs)
                                : tr("{nom} — achats {periode} : {ttc} TTC ({ht} HT), {factures}.", champs));
    // The unpaid part is mentioned only when it is above zero; a fully paid period gets no second
    // line.
    if (const double reste = une.reel("montant_restant"); reste > 0)
        r.texte += "\n" + tr("Dont {montant} restant à payer.", {{"montant", argent(reste)}});
    r.source = tr("Rapports — factures du tiers");
    r.periode = a.bornes();
    r.rien = rows.empty();
    return r;
}

/// What he paid, and what is left.
Reponse paiements(const Appel& a, const Entite& tiers) {
    // A right of its own, on top of the check on documents that fiche_tiers has already made:
    // seeing invoices is not enough to see payments.
    if (!rbac().can("reglements", "LIST")) return refuser();
    const bool client = tiers.type == Entite::CLIENT;
    // The sum paid is bounded by the period, while reste_du takes no period at all. The second
    // line of the answer therefore tells what is owed overall, not what was left at the end of
    // that period.
    const double paye = indicateurs::paye(a.db, client ? Sens::VENTE : Sens::ACHAT, tiers.id, a.periode);
    const ChampsTr champs = {{"nom", tiers.libelle}, {"periode", a.de_periode()}, {"montant", argent(paye)}};
    Reponse r = repondre((client ? tr("{nom} — paiements {periode} : {montant}.", champs)
                                 : tr("{nom} — vos paiements {periode} : {montant}.", champs)) +
                         "\n" + reste_du(a, tiers));
    r.source = tr("Règlements");
    r.periode = a.bornes();
    // Judged by the payments alone: a party who paid nothing in the period counts as nothing
    // found, even if the second line says that he owes money.
    r.rien = paye == 0;
    return r;
}

// The party only decides which tool answers; the tool gets the whole request and finds the name
// there itself. refus() gives the reason for a refusal, and an empty string lets the call through.
Reponse articles_achetes(const Appel& a, const Entite& tiers) {
    if (tiers.type == Entite::FOURNISSEUR) {
        const std::string motif = refus(a.db, "articles_achetes");
        // The qualified name reaches the one-argument function of the enclosing namespace. The
        // two-argument function being defined here hides it from ordinary lookup.
        return motif.empty() ? outils::articles_achetes(a) : refuser(motif);
    }
    if (const std::string motif = refus(a.db, "top_articles"); !motif.empty()) return refuser(motif);
    return top_articles(a);
}

// Finds the latest document of any kind, then the latest invoice that counts, and says both when
// they differ. The invoice comes first, with what is left to pay on it; the other document goes on
// the line below.
Reponse derniere_piece(const Appel& a, const Entite& tiers) {
    const auto dernieres = pieces_liees::lire(
        a.db, {.genre = tiers.type == Entite::CLIENT ? pieces_liees::CLIENT : pieces_liees::FOURNISSEUR}, tiers.id, {1, 0});
    if (dernieres.empty()) return repondre(tr("Aucun document pour cette fiche."), Statut::ABSENT);
    // Serves both queries. The invoice row holds just a number, a date and a total, so its phrase
    // must not use {type}. Dates are cut to their first ten characters, which turns "2026-05-03
    // 14:20" into "2026-05-03". Amounts lose their sign: a document of -12 000 is told as 12 000.
    const auto dire = [](const char* phrase, const Row& d) {
        const bool brouillon = d.texte("statut") == "BROUILLON";
        return tr(phrase, {{"numero", d["numero"]},
                           {"type", d.texte("type_libelle") + (brouillon ? ", " + tr("en brouillon") : "")},
                           {"date", fmt_date(d.texte("date_document").substr(0, 10))},
                           {"montant", argent(std::abs(d.reel("total_ttc")))}});
    };
    const std::string document =
        dire(a_traduire("Dernier document : {numero} ({type}) du {date}, {montant} TTC."), dernieres.front());
    // Who asks for the last invoice means neither a quote nor a draft.
    const char* type = tiers.type == Entite::CLIENT ? "FACTURE_VENTE" : "FACTURE_ACHAT";
    // comptes() is pasted in as a bare SQL condition after the AND. The two values bound here
    // match the two question marks written here, so that condition must bring no placeholder of
    // its own. Within one day, the highest id is taken as the latest.
    const auto factures = a.db.fetch_all(
        "SELECT numero, date_document, total_ttc FROM entetes_documents WHERE tiers_id = ? AND "
        "type_document = ? AND " +
            reste_a_payer::comptes() + " ORDER BY date_document DESC, id DESC",
        {tiers.id, type}, {1, 0});
    // Compared by number. If the latest document is that very invoice, its sentence is already in
    // the answer and only the balance is added to it; otherwise the invoice sentence replaces it
    // and the document is put back at the end.
    const bool autre = factures.empty() || factures[0].texte("numero") != dernieres.front().texte("numero");
    Reponse r = repondre(document);
    r.source = tr("Documents du tiers");
    if (factures.empty()) return r;
    // Set only when an invoice was found, and then to the invoice's number, even if a later
    // document is mentioned too.
    r.piece = factures[0].texte("numero");
    if (autre) r.texte = dire(a_traduire("Dernière facture : {numero} du {date}, {montant} TTC."), factures[0]);
    // Must come before the other document is appended, so that the balance directly follows the
    // invoice it speaks of. Without a situation for that number, the balance is left out and the
    // rest of the answer stands.
    if (const auto facture = indicateurs::situation_document(a.db, r.piece)) {
        const double reste = reste_a_payer::de(*facture);
        r.texte += " " + (reste > 0 ? tr("Reste à payer : {montant}.", {{"montant", argent(reste)}}) : tr("Elle est payée."));
    }
    if (autre) r.texte += "\n" + document;
    return r;
}

/// At the till too.
Reponse dernier_achat(const Appel& a, const Entite& client) {
    // The period of the request is not passed on: the question is about the last purchase,
    // whenever it was.
    const auto rows = indicateurs::ventes_par_client(a.db, {.client_id = client.id});
    Reponse r =
        rows.empty()
            ? repondre(tr("{nom} — aucun achat.", {{"nom", client.libelle}}))
            : repondre(tr("{nom} — dernier achat le {date}.",
                          {{"nom", client.libelle}, {"date", fmt_date(rows.front().texte("derniere_vente").substr(0, 10))}}));
    r.source = tr("Rapports — factures du tiers");
    return r;
}

// Like paiements, this needs the right to list payments. It passes no period, so the last payment
// is looked for whatever period the request names.
Reponse dernier_paiement(const Appel& a, const Entite& tiers) {
    if (!rbac().can("reglements", "LIST")) return refuser();
    const auto dernier = indicateurs::dernier_paiement(a.db, tiers.type == Entite::CLIENT ? Sens::VENTE : Sens::ACHAT, tiers.id);
    // Having no payment is an ordinary answer here, not an absence: the party exists and the
    // sentence names him.
    Reponse r = repondre(
        dernier ? tr("{nom} — dernier paiement le {date} : {montant}.", {{"nom", tiers.libelle},
                                                                         {"date", fmt_date(dernier->texte("jour").substr(0, 10))},
                                                                         {"montant", argent(dernier->reel("montant"))}})
                : tr("{nom} — aucun paiement.", {{"nom", tiers.libelle}}));
    r.source = tr("Règlements");
    return r;
}

// Without a period, what is owed now, as reste_du words it. With one, the question is about due
// dates and goes to echeances.
Reponse solde(const Appel& a, const Entite& tiers) {
    if (a.demande.periode) {
        const bool client = tiers.type == Entite::CLIENT;
        // A fresh request that carries just the intention, the period and this party. The other
        // parts of the original request, such as its field, are deliberately not copied, so
        // echeances sees a plain question on what is owed to us or by us.
        const Demande alors{.intention = client ? "creances" : "dettes", .periode = a.demande.periode, .noms = {tiers}};
        return echeances({a.db, alors, a.jour, a.periode});
    }
    Reponse r = repondre(tiers.libelle + " — " + reste_du(a, tiers));
    r.source = tiers.type == Entite::CLIENT ? tr("Fiche client") : tr("Fiche fournisseur");
    r.periode = a.situation();
    return r;
}

/// How much more he may buy before he pays.
Reponse credit_possible(const Appel& a, const Entite& client) {
    // value() needs a row to be there; fiche_tiers has read this client's record by its key just
    // before coming here.
    const Row fiche = a.db.fetch_one("SELECT plafond_credit, est_bloque FROM clients WHERE id = ?", {client.id}).value();
    // The debt can be below zero when he has paid too much. It is then shown as 0 and does not
    // raise the limit: with a ceiling of 100 000 and a debt of -20 000, the credit left is 100
    // 000, not 120 000.
    const double plafond = fiche.reel("plafond_credit"), du = dettes::de(a.db, tiers_model::CLIENT, client.id).montant;
    const ChampsTr champs = {{"nom", client.libelle},
                             {"plafond", argent(plafond)},
                             {"du", argent(std::max(0.0, du))},
                             {"reste", argent(plafond - std::max(0.0, du))}};
    // The order of the cases matters. A blocked account comes before any figure. A missing ceiling
    // must be caught before the comparison, or a ceiling of 0 and a debt of 0 would read as a
    // credit used up. A debt equal to the ceiling leaves none: 100 000 owed on 100 000 falls in
    // the third case.
    Reponse r = repondre(
        fiche.vrai("est_bloque") ? tr("{nom} — compte bloqué : plus rien ne peut lui être facturé.", champs)
        : plafond <= 0           ? tr("{nom} — aucun plafond de crédit sur sa fiche.", champs) + " " + reste_du(a, client)
        : du >= plafond          ? tr("{nom} — plus aucun crédit : il doit {du}, pour un plafond de {plafond}.", champs)
                        : tr("{nom} — encore {reste} de crédit possible : il doit {du}, pour un plafond de {plafond}.", champs));
    r.source = tr("Fiche client");
    r.periode = a.situation();
    return r;
}

/// What he was invoiced and what he paid, line by line, as his ledger has it.
Reponse compte(const Appel& a, const Entite& tiers) {
    constexpr std::size_t MONTREES = 100;
    const auto& livre = tiers.type == Entite::CLIENT ? rapports::GRAND_LIVRE_CLIENTS : rapports::GRAND_LIVRE_FOURNISSEURS;
    // Without a period in the request, the ledger is read with an empty one, not with a.periode,
    // and the answer is then labelled as the present situation.
    const rapports::Periode periode = a.demande.periode.value_or(rapports::Periode{});
    Tableau t = livre.pieces(a.db, {.periode = periode}, tiers.id).tableau;
    std::vector<std::string> sommes;
    // Figures that are not amounts stay out of the sentence. The sums are read from the figures
    // the ledger delivered, so cutting the lines below does not change them.
    for (const auto& figure : t.figures)
        if (figure.donnee == Donnee::MONTANT) sommes.push_back(tr_valeur(figure.libelle, argent(figure.valeur.reel())));
    Reponse r = repondre(tiers.libelle + " — " + joindre(sommes, ", "));
    // Keeps the last hundred lines and drops those at the start: of 130 lines, the first 30 go.
    // The size test is needed, since with fewer lines end() - MONTREES would point before the
    // beginning.
    if (t.lignes.size() > MONTREES) t.lignes.erase(t.lignes.begin(), t.lignes.end() - MONTREES);
    t.titre = tiers.libelle;
    r.tableau = std::move(t);
    r.source = tr("Grand livre");
    r.periode = a.demande.periode ? a.bornes() : a.situation();
    return r;
}

}  // namespace

// Answers a question about one party. It picks the name, checks the right on that party's own
// table, reads the record again, and only then looks at the field to choose the function that
// answers.
Reponse fiche_tiers(const Appel& a) {
    // A client wins over a supplier, and a supplier over an employee, when the request names
    // several. The pointer client stays null for the other two, and the code below uses it to tell
    // them apart.
    const Entite* client = a.demande.nom(Entite::CLIENT);
    const Entite* tiers = client ? client : a.demande.nom(Entite::FOURNISSEUR);
    if (!tiers) tiers = a.demande.nom(Entite::EMPLOYE);
    if (!tiers)
        return repondre(tr("Je ne trouve aucune fiche accessible avec ce nom. Précisez le code ou le nom."), Statut::ABSENT);
    const ModelDef& def = client ? CLIENTS : tiers->type == Entite::EMPLOYE ? EMPLOYES : FOURNISSEURS;
    if (!rbac().can(Ressource(def.table), "LIST")) return refuser();
    // The name was matched earlier than this reading, so the record may be gone by now; that is
    // answered as absent. The record itself is used only by the contact branch at the end.
    const auto fiche = modeles::par_cle(a.db, def, tiers->id);
    if (!fiche) return repondre(tr("Cette fiche n'est plus disponible."), Statut::ABSENT);

    const std::string& champ = a.demande.champ;
    Reponse r;
    // "credit" is for clients and "compte" for clients and suppliers. Asked of anyone else, these
    // two fall through to the last branch, where coordonnees treats an unknown field as "contact".
    if (champ == "solde" || champ == "paiements" || champ == "derniere_piece" || champ == "dernier_achat" ||
        champ == "dernier_paiement" || (champ == "credit" && client) || (champ == "compte" && tiers->type != Entite::EMPLOYE)) {
        // One check before all the functions below. paiements and dernier_paiement add the right
        // on payments, but the others rely on this line, so a new branch that shows invoices or
        // debts belongs after it.
        if (!pieces_liees::lisible(a.db, {.genre = pieces_liees::CLIENT})) return refuser(tr(SOLDE_REFUSE));
        // The last case takes "derniere_piece" and also "dernier_achat" of a party who is not a
        // client: the latest purchase from a supplier is told by his last invoice.
        r = champ == "solde"                     ? solde(a, *tiers)
            : champ == "compte"                  ? compte(a, *tiers)
            : champ == "credit"                  ? credit_possible(a, *tiers)
            : champ == "paiements"               ? paiements(a, *tiers)
            : champ == "dernier_paiement"        ? dernier_paiement(a, *tiers)
            : champ == "dernier_achat" && client ? dernier_achat(a, *tiers)
                                                 : derniere_piece(a, *tiers);
    } else if (champ == "activite") {
        // This branch and the next are not covered by the check above; activite and
        // articles_achetes each test their own rights.
        r = activite(a, *tiers);
    } else if (champ == "articles") {
        r = articles_achetes(a, *tiers);
    } else {
        // The text is built from the inside out: contact lines first, then the kind of party above
        // them when "contact" was asked for, and the name on top of it all.
        r.texte = coordonnees(*fiche, champ);
        if (r.texte.empty()) r.texte = tr("Aucune coordonnée renseignée.");
        if (champ == "contact")  // « est-ce un client ou un fournisseur »
            r.texte = (client                           ? tr("Client")
                       : tiers->type == Entite::EMPLOYE ? tr("Employé")
                                                        : tr("Fournisseur")) +
                      "\n" + r.texte;
        r.texte = tiers->libelle + "\n" + r.texte;
        r.source = tr("Fiche tiers");
    }
    // Set on whatever the chosen function returned, a refusal of its own included. The early
    // returns above leave it unset.
    r.perimetre = tiers->libelle;
    return r;
}

// An article ---------------------------------------------------------------------------------------------------------------

namespace {

// Stock of an article, now or at the end of a past period. The present is read depot by depot, so
// it can respect the user's depots; the past comes from the stock ledger, as one figure for all
// depots.
Reponse stock(const Appel& a, const Entite& article) {
    if (!modules_optionnels::stock_ouvert(a.db)) return refuser(modules_optionnels::motif_module_ferme(a.db, Module::STOCK));
    const Entite* depot = a.demande.nom(Entite::DEPOT);
    // Without a value, the user is not limited to certain depots. With one, only the depots in it
    // may be shown: a forbidden depot asked for by name is refused, and the others are left out of
    // the sums below.
    const auto permis = depots_autorises(a.db);
    if (depot && permis && !permis->contains(depot->code)) return refuser();
    if (a.demande.periode) {  // of a day that is over, as the ledger has it
        // The ledger is asked with a day and an article but no depot. For a user limited to some
        // depots, its figure would include the ones he may not see, hence the refusal even when he
        // names none.
        if (depot || permis) return refuser(tr("Le stock d'un jour passé n'est connu que pour tous les dépôts ensemble."));
        // Start and end are the same day, the last of the period, and the closing balance is what
        // gets added up. One article is already narrowed by its code; an entity standing for
        // several keeps just the accounts whose code is in its list.
        double quantite = 0;
        for (const auto& compte :
             grand_livre_stock::comptes(a.db, {.debut = a.periode.fin, .fin = a.periode.fin, .article_code = article.code}))
            if (article.codes.empty() || std::ranges::count(article.codes, compte.article_code))
                quantite += compte.solde.quantite;
        Reponse r = repondre(tr("{article} — {quantite} en stock le {date} au soir.",
                                {{"article", nommer(article)},
                                 {"quantite", affichage::quantite(quantite) + unite(a.db, article)},
                                 {"date", fmt_date(a.periode.fin)}}));
        r.source = tr("Grand livre des stocks");
        r.periode = tr("Situation au {date}", {{"date", fmt_date(a.periode.fin)}});
        return r;
    }
    const auto fiche = modeles::par_code(a.db, ARTICLES, article.code);
    if (!fiche) return repondre(tr("Cette fiche n'est plus disponible."), Statut::ABSENT);
    const std::string type = fiche->texte("type_article");
    // A service, a composed article or one without stock tracking gets a sentence of its own; a
    // figure of zero would read as being out of stock.
    if (!(*fiche)["suivi_stock"].vrai() || type == "SERVICE" || type == "COMPOSE")
        return repondre(tr("{article} — son stock n'est pas suivi.", {{"article", article.libelle}}));
    auto rows = a.db.table("view_stock_par_depot").where("code_article", "=", article.code).order_by("depot_libelle").get();
    // Both limits apply together: the depot that was named, if any, and the depots the user may
    // see. This must happen before the sums, which take every row that is left.
    std::erase_if(rows, [&](const Row& d) {
        const std::string code = d.texte("code_depot");
        return (depot && code != depot->code) || (permis && !permis->contains(code));
    });
    double reel = 0, disponible = 0;
    for (Row& d : rows) {
        // Gives the table and the list below a single column to show: the depot's label, or its
        // code when the label is empty.
        d.mettre("depot", d[d.est_vide("depot_libelle") ? "code_depot" : "depot_libelle"]);
        reel += d.reel("stock_reel");
        disponible += d.reel("stock_disponible");
    }
    Reponse r = en_tableau(a, a_traduire("Stock par dépôt"), {"depot", "stock_reel", "stock_disponible"}, rows);
    // With one depot or none, the table would only repeat the sentence, so it is dropped.
    if (rows.size() < 2) r.tableau.reset();
    const std::string en = unite(a.db, article);
    const ChampsTr champs = {{"article", article.libelle},
                             {"quantite", affichage::quantite(reel) + en},
                             {"minimum", affichage::quantite((*fiche)["stock_mini"].reel()) + en},
                             {"depot", depot ? depot->libelle : ""},
                             {"disponible", affichage::quantite(disponible)}};
    // The quantity covers just the rows kept above. That is why the sentence says "dans vos
    // dépôts" to a user with limited depots: without it he would take the figure for the stock of
    // the whole company.
    r.texte = a.demande.champ == "minimum" ? tr("{article} — stock minimum : {minimum}, pour {quantite} en stock.", champs)
              : depot                      ? tr("{article} — {quantite} en stock ({depot}).", champs)
              : permis                     ? tr("{article} — {quantite} en stock dans vos dépôts.", champs)
                                           : tr("{article} — {quantite} en stock.", champs);
    if (disponible != reel)
        r.texte += "\n" + tr("Dont {disponible} disponibles, le reste étant réservé, périmé ou bloqué.", champs);
    if (a.demande.champ == "depots" && !depot)
        for (const Row& d : rows) r.texte += "\n• " + d.texte("depot") + " — " + affichage::quantite(d.reel("stock_reel")) + en;
    // A reminder of the minimum, left out when that was the question, when one depot was named or
    // when no minimum is set. It is also left out for a bare name, where fiche_article adds the
    // price below and the answer should stay short.
    if (!a.demande.champ.empty() && a.demande.champ != "minimum" && !depot && (*fiche)["stock_mini"].reel() > 0)
        r.texte += "\n" + tr("Stock minimum : {minimum}.", champs);
    r.source = tr("Fiche article — Stock");
    r.periode = a.situation();
    return r;
}

/// « 12 marteaux coûtent combien »: all of them. Empty where one is asked for, be it a packet of 12.
std::string pour_tant(const Appel& a, const std::string& article, double ttc) {
    const int n = a.demande.n.value_or(1);
    // The spaces on both sides keep 12 from matching inside 120. With n = 12, "Papier hygiénique,
    // 12 rouleaux" holds " 12 ", so the number is taken as part of the name and nothing is
    // multiplied.
    const bool paquet = article.find(" " + std::to_string(n) + " ") != article.npos;  // « Papier hygiénique, 12 rouleaux »
    // Multiplies first and rounds last, so callers must pass the unrounded unit price. In a
    // currency without decimals, 12 at 99.6 make 1 195; starting from the rounded 100 would give 1
    // 200.
    return n == 1 || paquet || ttc <= 0
               ? ""
               : " " + tr("Pour {n} : {ttc} TTC.", {{"n", n}, {"ttc", argent(Devise(a.db).arrondir(ttc * n))}});
}

/// As an invoice of today would ask it, of one unit of stock.
Reponse prix(const Appel& a, const Entite& article) {
    const Entite* client = a.demande.nom(Entite::CLIENT);
    if (client && !rbac().can("clients", "LIST")) return refuser();
    const auto fiche = recherche_articles::lire(a.db, article.code);
    if (!fiche) return repondre(tr("Cette fiche n'est plus disponible."), Statut::ABSENT);
    // Read for its exemption flag, which goes to PrixDocument with the client's code. Without a
    // client, the code is empty and the flag false, which gives the general price.
    const auto acheteur = client ? modeles::par_cle(a.db, CLIENTS, client->id) : std::nullopt;
    PrixDocument prix(a.db, Sens::VENTE, {client ? client->code : "", acheteur && (*acheteur)["est_exonere"].vrai()},
                      a.jour.texte());
    // The catalogue price for a quantity of one, before tax. The price with tax is this one times
    // the article's coefficient: 1 000 at a coefficient of 1.18 gives 1 180.
    const double ht = prix.prix_catalogue(*fiche, 1).pu_ht;
    const ChampsTr champs = {{"client", client ? client->libelle : ""},
                             {"ttc", argent(Devise(a.db).arrondir(ht * prix.coefficient_ttc(article.code)))},
                             {"ht", argent(ht)}};
    Reponse r = repondre(ht <= 0  ? tr("Aucun prix de vente.")
                         : client ? tr("Prix pour {client} : {ttc} TTC ({ht} HT).", champs)
                                  : tr("Prix de vente : {ttc} TTC ({ht} HT).", champs));
    r.texte += pour_tant(a, article.libelle, ht * prix.coefficient_ttc(article.code));
    // « Le prix de gros » is that of a category, or is written on the record for its labels.
    if (a.demande.champ == "tarifs") {
        r.texte = tr("Ses prix :") + "\n• " + r.texte;  // a list, so that its first line isn't taken for what was asked
        // Only active tariffs with a price above zero are listed. The join also drops a price
        // whose tariff type no longer exists.
        const auto tarifs = a.db.fetch_all(
            "SELECT t.libelle, p.prix_ht, p.prix_ttc FROM tarifs_articles p JOIN types_tarifs t ON t.code = p.code_tarif WHERE"
            " p.code_article = ? AND t.actif = 1 AND p.prix_ht > 0 ORDER BY t.libelle",
            {article.code});
        for (const Row& t : tarifs)
            r.texte += "\n• " + t.texte("libelle") + " — " +
                       tr("{ttc} TTC ({ht} HT)", {{"ttc", argent(t.reel("prix_ttc"))}, {"ht", argent(t.reel("prix_ht"))}});
        const Row etiquettes =
            a.db.fetch_one("SELECT prix_vente_ht_gros, prix_vente_ht_demi_gros FROM articles WHERE code = ?", {article.code})
                .value_or(Row());
        const double gros = etiquettes.reel("prix_vente_ht_gros"), demi_gros = etiquettes.reel("prix_vente_ht_demi_gros");
        if (gros > 0) r.texte += "\n• " + tr("Prix de gros des étiquettes : {ht} HT", {{"ht", argent(gros)}});
        if (demi_gros > 0) r.texte += "\n• " + tr("Prix de demi-gros des étiquettes : {ht} HT", {{"ht", argent(demi_gros)}});
        // Said only when all three sources are empty: the tariffs and both label prices. Otherwise
        // the list already shows another price.
        if (tarifs.empty() && gros <= 0 && demi_gros <= 0) r.texte += "\n" + tr("Il n'a pas d'autre prix.");
    }
    r.source = tr("Fiche article — Prix");
    r.periode = a.situation();
    return r;
}

// What the article costs, from up to three sources: the last purchase price or, failing that, the
// one on its record; the last purchase invoice; and the average cost in stock. All of it is closed
// to users who may not see costs.
Reponse prix_achat(const Appel& a, const Entite& article) {
    if (!peut_voir_couts()) return refuser();
    const auto fiche = modeles::par_code(a.db, ARTICLES, article.code);
    if (!fiche) return repondre(tr("Cette fiche n'est plus disponible."), Statut::ABSENT);
    // A sheet may hold what it cost long ago.
    const double dernier_prix = mouvements_service::prix_achat(a.db, article.code, 0), prevu = (*fiche)["prix_achat_ht"].reel();
    Reponse r = repondre(dernier_prix > 0 ? tr("Dernier prix d'achat : {ht} HT.", {{"ht", argent(dernier_prix)}})
                         : prevu > 0      ? tr("Prix d'achat de sa fiche : {ht} HT.", {{"ht", argent(prevu)}})
                                          : tr("Aucun prix d'achat."));
    // The sentence names both an invoice date and a supplier, so it takes both rights. Without
    // them the list is empty, which must not pass for "no invoice": the else branch below repeats
    // the test and stays silent.
    const auto achats = rbac().can("entetes_documents", "LIST") && rbac().can("fournisseurs", "LIST")
                            ? documents_article::lignes(a.db, {article.code, {"FACTURE_ACHAT"}}, {20, 0})
                            : std::vector<Row>();
    // Of at most twenty purchase invoice lines, the first that compte accepts is used, so an
    // invoice that does not count is passed over rather than told as the last purchase.
    if (const auto dernier = std::ranges::find_if(achats, reste_a_payer::compte); dernier != achats.end()) {
        r.texte += " " + tr("Dernier achat le {date}, chez {fournisseur}.",
                            {{"date", fmt_date(dernier->texte("date_document").substr(0, 10))},
                             {"fournisseur", (*dernier)["tiers_nom"]}});
        citer(a, r, Entite::FOURNISSEUR, {*dernier}, "tiers_nom");
    } else if (rbac().can("entetes_documents", "LIST") && rbac().can("fournisseurs", "LIST")) {
        r.texte += " " + tr("Aucune facture d'achat ne le porte.");
    }
    if (const double moyen =
            a.db.fetch_scalar("SELECT prix_moyen_pondere FROM view_stock_articles WHERE code_article = ?", {article.code}).reel();
        moyen > 0)
        r.texte += " " + tr("Coût moyen en stock : {ht} HT.", {{"ht", argent(moyen)}});
    r.source = tr("Fiche article — Prix");
    r.periode = a.situation();
    return r;
}

// The subject of the sales sentences: the article's name alone, or "{article}, à {client}" when
// the sales are narrowed to one client. client may be null.
std::string nommer_avec(const Entite& article, const Entite* client) {
    const std::string nom = nommer(article);
    return client ? tr("{article}, à {client}", {{"article", nom}, {"client", client->libelle}}) : nom;
}

// The day an article, or any of several that share a name, was last sold, to one client if one is
// named. Naming a client also takes the right to list clients.
Reponse derniere_vente(const Appel& a, const Entite& article) {
    if (const std::string motif = refus(a.db, "top_articles"); !motif.empty()) return refuser(motif);
    const Entite* client = a.demande.nom(Entite::CLIENT);
    if (client && !rbac().can("clients", "LIST")) return refuser();
    std::string date;
    // The code is passed as a search, so each row is compared again by its exact code; another
    // article found by the same search must not lend its date. A client id of 0 stands for no
    // client.
    for (const Row& row :
         indicateurs::ventes_par_article(a.db, {.recherche = article.code, .client_id = client ? client->id : 0}, true))
        if (row.texte("code") == article.code || std::ranges::count(article.codes, row.texte("code")))
            date = std::max(date, row.texte("derniere_vente").substr(0, 10));
    const std::string nom = nommer_avec(article, client);
    Reponse r =
        repondre(date.empty() ? tr("{article} — aucune vente.", {{"article", nom}})
                              : tr("{article} — dernière vente le {date}.", {{"article", nom}, {"date", fmt_date(date)}}));
    r.source = tr("Rapports — Top articles");
    return r;
}

/// What the last one was sold for, in a sentence; nothing when none was.
std::string dernier_prix(const Appel& a, const Entite& article, const Entite* client) {
    // The period of the request applies, so the last sale is the last one within it. The columns
    // asked for here are the ones the query below reads through v, and the values returned with
    // the SQL text must be bound with it.
    const auto lignes = documents_comptes::lignes_vendues(
        a.db, {.periode = a.periode, .client = client ? client->id : 0, .articles = codes_de(article)},
        {"article_code", "jour", "piece", "qte", "ht"});
    // Lines with no quantity or a negative one are left out, which also keeps the division below
    // from dividing by zero.
    const auto derniere = a.db.fetch_all("SELECT x.designation, v.jour, v.qte, v.ht FROM " + lignes.sql +
                                             " JOIN articles x ON x.code = v.article_code WHERE v.piece IS NOT NULL AND v.qte > 0"
                                             " ORDER BY v.jour DESC, v.piece DESC",
                                         lignes.valeurs, {1, 0});
    if (derniere.empty()) return {};
    const Row& elle = derniere.front();
    // ht is the amount of the whole line, so the unit price is a quotient: 36 000 for 3 gives 12
    // 000. The text starts with a line break, so callers can append it as it is, empty result
    // included.
    return "\n" + tr("La dernière fois le {date} : {prix} HT l'unité ({article}).",
                     {{"date", fmt_date(elle.texte("jour").substr(0, 10))},
                      {"prix", argent(elle.reel("ht") / elle.reel("qte"))},
                      {"article", elle["designation"]}});
}

/// From the cheapest to the dearest.
Reponse prix_de_tous(const Appel& a, const Entite& articles) {
    // Built once for the whole list, with no client and at today's date: these are general prices,
    // not those of the client a request may name.
    PrixDocument prix(a.db, Sens::VENTE, {"", false}, a.jour.texte());
    std::vector<Row> rows;
    for (const std::string& code : articles.codes)
        if (const auto fiche = recherche_articles::lire(a.db, code))
            if (const double ht = prix.prix_catalogue(*fiche, 1).pu_ht, ttc = ht * prix.coefficient_ttc(code); ht > 0)
                rows.push_back({{"code", code},
                                {"designation", fiche->designation},
                                {"ttc", ttc},
                                {"prix_ttc", Devise(a.db).arrondir(ttc)},
                                {"prix_ht", ht}});
    // Sorted by the price before tax, so the first row is the cheapest and the last the dearest,
    // whatever their taxes. Equal prices keep the order of the codes.
    std::ranges::stable_sort(rows, {}, [](const Row& row) { return row.reel("prix_ht"); });
    Reponse r = en_tableau(a, a_traduire("Prix de vente"), {"code", "designation", "prix_ttc", "prix_ht"}, rows);
    r.source = tr("Fiche article — Prix");
    r.periode = a.situation();
    // Has to return here: front() and back() below need at least one row.
    if (rows.empty()) {
        r.texte = nommer(articles) + " — " + tr("Aucun prix de vente.");
        return r;
    }
    const auto dire = [&](const char* phrase, const Row& row) {
        return "\n" + tr(phrase, {{"article", row["designation"]}, {"ttc", argent(row.reel("prix_ttc"))}}) +
               pour_tant(a, row.texte("designation"), row.reel("ttc"));
    };
    // The heading comes first and each price starts on a new line. fiche_article relies on this
    // when it cuts the text at the first line break to drop the heading.
    r.texte = annoncer(nommer(articles)) + dire(a_traduire("Le moins cher : {article}, {ttc} TTC."), rows.front()) +
              dire(a_traduire("Le plus cher : {article}, {ttc} TTC."), rows.back());
    return r;
}

/// The figure by which two periods, or two articles, are compared.
std::optional<double> montant_vendu(const Appel& a, const Row& vendu) {
    // No figure for "prix_vendu", where the question is about a unit price and a turnover would
    // compare the wrong thing. Otherwise it is the margin if that was the measure asked for, and
    // the turnover before tax if not.
    if (a.demande.champ == "prix_vendu") return {};
    return vendu.reel(a.demande.mesure == indicateurs::Tri::MARGE ? "marge_ht" : "ca_ht");
}

/// Of all articles that bear one name.
Reponse ventes_de_tous(const Appel& a, const Entite& articles, const Entite* client) {
    // No search is passed: the report is read for the whole period and then reduced to the codes
    // of the entity, since the articles share a name but not a code.
    auto rows = indicateurs::ventes_par_article(a.db, {.periode = a.periode, .client_id = client ? client->id : 0}, true);
    std::erase_if(rows, [&](const Row& row) { return std::ranges::count(articles.codes, row.texte("code")) == 0; });
    // The sums go into a Row under the report's own column names, so dire_ventes and montant_vendu
    // read it just as they read the row of a single article.
    Row total;
    for (const char* colonne : {"qte", "ca_ht", "marge_ht"}) {
        double somme = 0;
        for (const Row& row : rows) somme += row.reel(colonne);
        total.mettre(colonne, somme);
    }
    Reponse r = en_tableau(a, a_traduire("Articles"), {"code", "designation", "qte", "ca_ht", "marge_ht"}, rows);
    r.texte = dire_ventes(a, nommer_avec(articles, client), total);
    // The average is weighted by quantity: 10 sold at 500 and 30 at 700 make 26 000 for 40, so 650
    // and not 600. The test on the quantity guards the division.
    if (const double qte = total.reel("qte"); a.demande.champ == "prix_vendu" && qte > 0)
        r.texte += "\n" + tr("En moyenne {prix} HT l'unité.", {{"prix", argent(total.reel("ca_ht") / qte)}}) +
                   dernier_prix(a, articles, client);
    r.montant = montant_vendu(a, total);
    r.rien = rows.empty();
    return r;
}

/// How fast it sells, by the last three months, and how long its stock lasts.
Reponse rythme(const Appel& a, const Entite& article) {
    if (const std::string motif = refus(a.db, "top_articles"); !motif.empty()) return refuser(motif);
    constexpr int JOURS = 91, SEMAINE = 7;
    // Both ends count, so the window starts 90 days before today and covers 91 days, which is
    // exactly 13 weeks.
    const indicateurs::Periode trois_mois{a.jour.plus_jours(1 - JOURS).texte(), a.jour.texte()};
    const auto codes = codes_de(article);
    double vendu = 0;
    for (const Row& row : indicateurs::ventes_par_article(a.db, {.periode = trois_mois, .recherche = article.code}))
        if (std::ranges::count(codes, row.texte("code"))) vendu += row.reel("qte");
    // One placeholder per code, bound in the same order. The sum covers each of the articles, as
    // the quantity sold above does, so the two can be divided by each other.
    const double stock = a.db.fetch_scalar("SELECT SUM(stock_reel_total) FROM view_stock_articles WHERE code_article IN (" +
                                               marques(codes.size()) + ")",
                                           Params(codes.begin(), codes.end()))
                             .reel();
    const std::string en = unite(a.db, article);
    // 26 sold in 91 days make 2 a week.
    Reponse r = repondre(tr("{article} — vendu depuis trois mois : {vendu}, soit {semaine} par semaine.",
                            {{"article", nommer(article)},
                             {"vendu", affichage::quantite(vendu) + en},
                             {"semaine", affichage::quantite(arrondi(vendu / JOURS * SEMAINE, 1)) + en}}));
    // Needs sales above zero, since they are the divisor. With 26 sold and 40 in stock, 40 / 26 ×
    // 91 gives 140 days, rounded down so as not to promise a day that the stock does not cover.
    if (vendu > 0 && modules_optionnels::stock_ouvert(a.db))
        r.texte += "\n" + tr("En stock : {stock}, de quoi vendre {jours} jours à ce rythme.",
                             {{"stock", affichage::quantite(stock) + en},
                              {"jours", affichage::entier(std::floor(stock / vendu * JOURS))}});
    r.source = tr("Rapports — Top articles");
    // The window really used, not the period of the request, which this answer ignores.
    r.periode = tr("Du {debut} au {fin}", {{"debut", fmt_date(trois_mois.debut)}, {"fin", fmt_date(trois_mois.fin)}});
    return r;
}

/// Those that its sale bears; of several articles, once each.
std::string taxes(const Appel& a, const Entite& article) {
    // One resolver for the loop over the codes. The set keeps each wording once, so fifty soaps
    // with the same tax give a single entry, while an article without tax adds "aucune taxe"
    // beside the others.
    taxes_service::TaxeResolver resolveur(a.db, Sens::VENTE);
    std::set<std::string> dites;
    for (const std::string& code : codes_de(article)) {
        const std::string siennes = taxes_service::en_clair(resolveur.taxes_pour(code));
        dites.insert(siennes.empty() ? tr("aucune taxe") : siennes);
    }
    return tr_valeur(tr("Taxes à la vente"), joindre({dites.begin(), dites.end()}, " ; "));
}

// The article's code and its barcode; a missing barcode is said in words rather than left blank.
std::string codes(const Appel& a, const Entite& article) {
    const std::string barres = a.db.fetch_scalar("SELECT code_barre FROM articles WHERE code = ?", {article.code}).texte();
    return tr("Code : {code}.", {{"code", article.code}}) + " " +
           (barres.empty() ? tr("Aucun code-barres.") : tr("Code-barres : {code}.", {{"code", barres}}));
}

/// What came in and went out, as the stock journal has it.
Reponse mouvements(const Appel& a, const Entite& article) {
    // Two separate conditions: the stock module must be open for the company, and the user must
    // have the right to list movements. The first gives its reason, the second a plain refusal.
    if (!modules_optionnels::stock_ouvert(a.db)) return refuser(modules_optionnels::motif_module_ferme(a.db, Module::STOCK));
    if (!rbac().can("mouvements_stock", "LIST")) return refuser();
    // Starts from the journal's own search and adds the filter to it, criteria and condition
    // alike. The condition carries the limit to the user's depots, so dropping it would count
    // movements he may not see.
    modeles::Recherche recherche = flux_stock::journal();
    const auto siens = stock_model::recherche(stock_model::FiltreMouvements{.article_code = article.code,  // none of several
                                                                            .date_debut = a.periode.debut,
                                                                            .date_fin = a.periode.fin,
                                                                            .depots_permis = flux_stock::depots_permis(a.db)});
    recherche.criteres.mettre(siens.criteres);
    if (!siens.condition.empty()) recherche.et(siens.condition, siens.valeurs);
    // For several articles, the filter above got no single code, and this list is what narrows the
    // search to them.
    if (!article.codes.empty())
        recherche.et("article_code IN (" + marques(article.codes.size()) + ")",
                     Params(article.codes.begin(), article.codes.end()));
    // The totals are the sum of the monthly flows. r.rien is set only if both are zero; goods that
    // came in without any going out are still an answer.
    grand_livre_stock::Flux total;
    for (const auto& mois : flux_stock::par_mois(a.db, recherche)) total += mois.flux;
    const std::string en = unite(a.db, article);
    Reponse r = repondre(tr("{article} — mouvements {periode} : {entree} entrés, {sortie} sortis.",
                            {{"article", nommer(article)},
                             {"periode", a.de_periode()},
                             {"entree", affichage::quantite(total.entree) + en},
                             {"sortie", affichage::quantite(total.sortie) + en}}) +
                         dire_les_transferts(a, codes_de(article)) + de_ses_depots(a.db));
    r.source = tr("Journal de stock");
    r.periode = a.bornes();
    r.rien = total.entree == 0 && total.sortie == 0;
    return r;
}

// Quantity and amounts sold over the period, to one client if one is named. Several articles under
// one name go to ventes_de_tous; the rest of the function deals with a single code.
Reponse ventes(const Appel& a, const Entite& article) {
    if (const std::string motif = refus(a.db, "top_articles"); !motif.empty()) return refuser(motif);
    const Entite* client = a.demande.nom(Entite::CLIENT);
    if (client && !rbac().can("clients", "LIST")) return refuser();
    if (!article.codes.empty()) return ventes_de_tous(a, article, client);
    const auto rows = indicateurs::ventes_par_article(
        a.db, {.periode = a.periode, .recherche = article.code, .client_id = client ? client->id : 0});
    // The search may bring other articles, so the row is picked by its exact code. Without one, an
    // empty Row is passed on and r.rien tells that nothing was sold.
    const auto lui = std::ranges::find(rows, article.code, [](const Row& r) { return r.texte("code"); });
    const Row vendu = lui == rows.end() ? Row() : *lui;
    Reponse r = repondre(dire_ventes(a, nommer_avec(article, client), vendu));
    // Uses the average the report gives for this article, where ventes_de_tous has to work it out
    // from its totals. The last price paid follows it.
    if (a.demande.champ == "prix_vendu" && vendu.reel("qte") > 0)
        r.texte += "\n" + tr("En moyenne {prix} HT l'unité.", {{"prix", argent(vendu.reel("prix_vente_moy"))}}) +
                   dernier_prix(a, article, client);
    r.source = tr("Rapports — Top articles");
    r.periode = a.bornes();
    r.montant = montant_vendu(a, vendu);
    r.rien = vendu.empty();
    return r;
}

}  // namespace

// Answers a question about an article or about several that share a name. The cases that need
// another tool return early; the others go through one choice by field, after which the article's
// name is put in front if it is not there yet.
Reponse fiche_article(const Appel& a) {
    // The taxes of a whole family are handled as those of one entity holding the codes of its
    // active articles; taxes() then says each distinct wording once. For any other field, a family
    // is ignored here and an article is needed.
    if (const Entite* famille = a.demande.nom(Entite::FAMILLE); famille && a.demande.champ == "taxes") {
        Entite siens{.type = Entite::ARTICLE, .libelle = famille->libelle};
        for (const Row& r : a.db.fetch_all("SELECT code FROM articles WHERE famille_code = ? AND est_actif = 1", {famille->code}))
            siens.codes.push_back(r.texte("code"));
        Reponse r = repondre(famille->libelle + " — " + taxes(a, siens));
        r.perimetre = famille->libelle;
        return r;
    }
    const Entite* article = a.demande.nom(Entite::ARTICLE);
    if (!article)
        return repondre(tr("Je ne trouve aucun article de ce nom. Précisez son code ou sa désignation."), Statut::ABSENT);
    const std::string& champ = a.demande.champ;
    // A filled list of codes means that the name fits several articles. The entity's own code must
    // then not be relied on, so the branches below choose functions that work from the list.
    const bool plusieurs = !article->codes.empty();
    if (champ == "achats") return articles_achetes(a);
    // The stock of a past day is the exception: stock() can add up the ledger accounts of several
    // codes, so that question goes on to the choice below.
    if (plusieurs && (champ.empty() || champ == "depots" || (champ == "stock" && !a.demande.periode))) {
        Reponse r = articles_en_stock(a);
        // A copy of the request, asking for prices, serves only to test whether that question is
        // one to answer for several articles. The original stays as it is.
        Demande leurs_prix = a.demande;
        leurs_prix.champ = "prix";
        if (champ.empty() && r.statut == Statut::OK && se_dit_de_plusieurs(leurs_prix)) {  // either may be meant
            // Takes the price lines without their heading, since the stock answer already names
            // the articles. When none has a price, the text has no line break and nothing is
            // added.
            const std::string prix = prix_de_tous(a, *article).texte;
            if (const auto suite = prix.find('\n'); suite != prix.npos) r.texte += prix.substr(suite);
        }
        return r;
    }
    if (plusieurs && champ == "prix" && a.demande.nom(Entite::CLIENT)) {  // what he paid: he has no one price for fifty soaps
        // Asks the sales for the price paid, on a copy of the request with its field changed. The
        // period of the request is kept.
        Demande vendu = a.demande;
        vendu.champ = "prix_vendu";
        return ventes({a.db, vendu, a.jour, a.periode}, *article);
    }
    // Several articles, or a named supplier, call for a comparison of suppliers rather than one
    // purchase price. The last argument is an empty period, so the comparison is not held to the
    // one asked for.
    if ((champ == "achat" || champ == "les_deux_prix") && (plusieurs || a.demande.nom(Entite::FOURNISSEUR))) {
        Reponse r = fournisseurs_article({a.db, a.demande, a.jour, {}});
        if (plusieurs && champ == "les_deux_prix" && r.statut == Statut::OK)
            r.texte += "\n" + tr("Prix de vente") + " — " + prix_de_tous(a, *article).texte;
        return r;
    }
    // Who says no more than its name, or « combien », may mean either.
    const bool les_deux = champ.empty() && modules_optionnels::stock_ouvert(a.db);
    // The order matters at the end: les_deux sends an empty field to stock(), and whatever no case
    // has claimed, "prix" and "tarifs" included, ends as a sale price, of all the articles or of
    // the one.
    Reponse r = champ == "ventes" || champ == "prix_vendu"     ? ventes(a, *article)
                : champ == "rythme"                            ? rythme(a, *article)
                : champ == "code"                              ? repondre(codes(a, *article))
                : champ == "taxes"                             ? repondre(taxes(a, *article))
                : champ == "achat" || champ == "les_deux_prix" ? prix_achat(a, *article)
                : champ == "mouvements"                        ? mouvements(a, *article)
                : champ == "derniere_vente"                    ? derniere_vente(a, *article)
                : champ == "stock" || champ == "epuise" || champ == "depots" || champ == "minimum" || les_deux
                    ? stock(a, *article)
                : plusieurs ? prix_de_tous(a, *article)
                            : prix(a, *article);
    // For a bare name the sale price is added whatever stock() said, so a service whose stock is
    // not tracked still gets its price. After a purchase price, it is added only if that was not
    // refused. Just the text is taken; source and period remain those of the first answer.
    if (les_deux || (champ == "les_deux_prix" && r.statut == Statut::OK)) r.texte += "\n" + prix(a, *article).texte;
    // Several functions already begin with the name; this test avoids "Marteau — Marteau — 12 en
    // stock". Refusals and absences are left without a name in front.
    if (!r.texte.starts_with(article->libelle) && r.statut == Statut::OK) r.texte = article->libelle + " — " + r.texte;
    r.perimetre = article->libelle;
    return r;
}

}  // namespace assistant::outils

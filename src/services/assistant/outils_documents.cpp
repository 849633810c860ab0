// One document, or those of a period.

#include "services/assistant/outils_communs.h"

#include "base/textes.h"
#include "db/marques.h"
#include "db/query_builder.h"
#include "modules/dettes.h"
#include "modules/modeles.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "services/caisse/tickets_service.h"
#include "services/documents/filtres_documents.h"
#include "services/documents/livrable.h"
#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "services/droits/salaires.h"
#include "services/rapports/indicateurs_echeances.h"
#include "services/stock/lots_service.h"
#include "utils/affichage.h"

namespace assistant::outils {

using affichage::argent;

/// A payment, as its list shows it.
static std::optional<Reponse> paiement(const Appel& a) {
    // The LEFT JOIN keeps a payment whose mode code has no match in modes_paiement; with a plain
    // JOIN it would look as if the number didn't exist.
    const auto p = a.db.fetch_one(
        "SELECT r.*, m.libelle AS mode FROM reglements r LEFT JOIN modes_paiement m ON m.code = r.mode_paiement_code WHERE"
        " r.numero = ?",
        {a.demande.numero});
    // An empty result means "not a payment", and lets piece() try the next kind. A refusal is an
    // answer like another, and ends that search.
    if (!p) return {};
    // Rights come after the row is read, because est_lisible judges the row itself. A number that
    // is no payment thus goes on to the other kinds instead of being refused here.
    if (!rbac().can("reglements", "LIST") || !salaires::est_lisible("reglements", *p)) return refuser();
    // What is left comes from the payment's own row; it isn't worked out from the allocations
    // listed below.
    const double reste = p->reel("montant_disponible");
    Reponse r = repondre(tr("Paiement {numero} du {date} : {tiers}, {montant}, {mode}.",
                            {{"numero", a.demande.numero},
                             {"date", fmt_date(p->texte("date_reglement").substr(0, 10))},
                             {"tiers", (*p)["tiers_nom"]},
                             {"montant", argent(p->reel("montant"))},
                             {"mode", tr(p->texte("mode"))}}));
    // One payment may be spread over several documents: each is told with its share, not with its
    // own total, in the order in which the shares were recorded.
    std::vector<std::string> reglees;
    for (const Row& f : a.db.fetch_all("SELECT document_numero, montant_affecte FROM affectations_reglements WHERE"
                                       " reglement_numero = ? ORDER BY id",
                                       {a.demande.numero}))
        reglees.push_back(f.texte("document_numero") + " (" + argent(f.reel("montant_affecte")) + ")");
    if (!reglees.empty()) r.texte += "\n" + tr_valeur(tr("Il règle"), joindre(reglees, ", "));
    if (reste > 0) r.texte += "\n" + tr("Encore sur aucune facture : {montant}.", {{"montant", argent(reste)}});
    r.source = tr("Règlements");
    r.perimetre = p->texte("tiers_nom");
    return r;
}

// Takes the number as that of a lot, and follows it from its entry to the clients who took some.
// Like the other finders it returns nothing for a number it doesn't know, so that piece() can go
// on.
static std::optional<Reponse> lot(const Appel& a) {
    // The article code read here goes into each query below along with the lot number: two
    // articles may bear the same lot number, and their quantities must not mix.
    const auto l = a.db.fetch_one(
        "SELECT x.designation, l.date_peremption, l.article_code, f.raison_sociale AS fournisseur FROM lots_articles l JOIN "
        "articles x"
        " ON x.code = l.article_code LEFT JOIN fournisseurs f ON f.code = l.fournisseur_code WHERE l.numero_lot = ?",
        {a.demande.numero});
    if (!l) return {};
    // The sums below run over all depots without a filter, so whoever is held to some depots is
    // refused altogether rather than shown a figure that includes the others.
    if (!rbac().can("lots_articles", "LIST") || depots_autorises(a.db)) return refuser();
    const double quantite = a.db.fetch_scalar("SELECT SUM(quantite) FROM stocks_lots WHERE lot_numero = ? AND article_code = ?",
                                              {a.demande.numero, (*l)["article_code"]})
                                .reel();
    Reponse r = repondre(
        tr("Lot {numero} : {article}, {quantite} en stock.",
           {{"numero", a.demande.numero}, {"article", (*l)["designation"]}, {"quantite", affichage::quantite(quantite)}}));
    // Splits the quantity above by depot. Only zeros are skipped: with 5, 0 and -2 in three
    // depots, the sentence says 3 and the lines show 5 and -2, which still add up to it.
    for (const Row& d :
         a.db.fetch_all("SELECT p.libelle, s.quantite FROM stocks_lots s JOIN depots p ON p.code = s.depot_code WHERE"
                        " s.lot_numero = ? AND s.article_code = ? AND s.quantite <> 0 ORDER BY p.libelle",
                        {a.demande.numero, (*l)["article_code"]}))
        r.texte += "\n• " + d.texte("libelle") + " — " + affichage::quantite(d.reel("quantite"));
    const Params lui = {a.demande.numero, (*l)["article_code"]};
    // A lot may come in several times, so the earliest entry is kept. Without an ENTREE movement
    // there is no date, and the line is left out.
    const std::string entree = a.db.fetch_scalar(
                                       "SELECT MIN(date_mouvement) FROM mouvements_stock WHERE lot_numero = ? AND"
                                       " article_code = ? AND sens = 'ENTREE'",
                                       lui)
                                   .texte();
    if (!entree.empty()) r.texte += "\n" + tr("Entré le {date}", {{"date", fmt_date(entree.substr(0, 10))}});
    if (!l->est_vide("date_peremption"))
        r.texte += "\n" + tr("Péremption : {date}", {{"date", fmt_date(l->texte("date_peremption").substr(0, 10))}});
    if (!l->est_vide("fournisseur") && rbac().can("fournisseurs", "LIST"))
        r.texte += "\n" + tr_valeur(tr("Fournisseur"), l->texte("fournisseur"));
    // Without this right the whole line is missing. It must not fall back to "aucun", which would
    // state that nobody took any.
    if (rbac().can("clients", "LIST")) {
        std::vector<std::string> clients;
        // Clients are reached through the documents behind the exits, leaving out cancelled ones.
        // DISTINCT names a client once however many times he took from the lot, and the page stops
        // at the first twenty names.
        for (const Row& c :
             a.db.fetch_all("SELECT DISTINCT e.tiers_nom FROM mouvements_stock m JOIN entetes_documents e ON e.numero ="
                            " m.document_numero WHERE m.lot_numero = ? AND m.article_code = ? AND m.sens = 'SORTIE' AND"
                            " e.tiers_type = 'CLIENT' AND e.statut <> 'ANNULE' ORDER BY e.tiers_nom",
                            lui, {20, 0}))
            clients.push_back(c.texte("tiers_nom"));
        r.texte += "\n" + tr_valeur(tr("Clients qui en ont pris"), clients.empty() ? tr("aucun") : joindre(clients, ", "));
    }
    r.source = tr("Suivi des lots — péremption");
    // Stock is told as it stands on the day of the question, whatever period was asked.
    r.periode = a.situation();
    r.perimetre = l->texte("designation");
    return r;
}

/// A ticket of the till, with how it was paid.
static std::optional<Reponse> ticket(const Appel& a) {
    // The till is found through the session that the ticket belongs to, as the ticket itself holds
    // only the session's id.
    const auto t = a.db.fetch_one(
        "SELECT t.id, t.date_ticket, t.total_ttc, t.statut, t.caissier_login, k.libelle AS caisse FROM tickets_pos t JOIN"
        " sessions_caisse s ON s.id = t.session_caisse_id JOIN caisses k ON k.id = s.caisse_id WHERE t.numero = ?",
        {a.demande.numero});
    if (!t) return {};
    if (!rbac().can("tickets_pos", "LIST")) return refuser();
    // A ticket can be paid by several modes, each told with its amount. The article lines carry
    // their own line break, which is why they are joined below with an empty separator.
    std::vector<std::string> modes, articles;
    for (const Row& p :
         a.db.fetch_all("SELECT m.libelle, p.montant FROM paiements_tickets_pos p JOIN modes_paiement m ON m.code ="
                        " p.mode_paiement_code WHERE p.ticket_id = ? ORDER BY p.id",
                        {(*t)["id"]}))
        modes.push_back(tr(p.texte("libelle")) + " (" + argent(p.reel("montant")) + ")");
    for (const Row& l : a.db.fetch_all(
             "SELECT designation, quantite FROM lignes_tickets_pos WHERE ticket_id = ? ORDER BY numero_ligne", {(*t)["id"]}))
        articles.push_back("\n• " + l.texte("designation") + " — " + affichage::quantite(l.reel("quantite")));
    const bool annule = t->texte("statut") == tickets_service::ANNULE;
    // Both sentences are marked by a_traduire so that tr can look up whichever is chosen. The time
    // is cut from the same text as the date: "2026-05-12 14:35:00" gives "14:35" from position 11,
    // so the text must be at least that long.
    Reponse r =
        repondre(tr(annule ? a_traduire("Ticket {numero} du {date} : annulé, {montant} TTC.")
                           : a_traduire("Ticket {numero} du {date} : {montant} TTC."),
                    {{"numero", a.demande.numero},
                     {"date", fmt_date(t->texte("date_ticket").substr(0, 10)) + " " + t->texte("date_ticket").substr(11, 5)},
                     {"montant", argent(t->reel("total_ttc"))}}) +
                 "\n" + tr_valeur(tr("Payé par"), joindre(modes, ", ")) + "\n" +
                 tr_valeur(tr("Caisse"), t->texte("caisse") + ", " + t->texte("caissier_login")) + joindre(articles, ""));
    r.source = tr("Tickets de caisse");
    return r;
}

/// A payslip or an expense, as their lists tell it.
static std::optional<Reponse> d_une_liste(const Appel& a) {
    // `table` is where the number is looked up, `liste` the field given to the "liste" tool, and
    // `mot` the word that goes with the request.
    struct Cas {
        const char *table, *liste, *mot;
    };
    // The first query only settles whether the number is there; the answer comes from a new
    // request run through executer, with the same number and day. The table name is joined into
    // the SQL, which is possible because it comes from this fixed list; the number stays a bound
    // parameter.
    for (const auto& [table, liste, mot] : {Cas{"bulletins_paie", "salaires", "NET"}, {"depenses", "depenses", "TTC"}})
        if (a.db.fetch_one("SELECT 1 AS x FROM " + std::string(table) + " WHERE numero = ?", {a.demande.numero}))
            return executer(a.db, {.intention = "liste", .champ = liste, .numero = a.demande.numero, .mots = {mot}}, a.jour);
    return {};
}

/// The invoices of what a note has moved: their lines come from its own, or from those of the same order.
static std::string facturation(const Appel& a) {
    std::vector<std::string> factures;
    for (const Row& f : a.db.fetch_all(
             "SELECT DISTINCT e.numero FROM lignes_documents b JOIN lignes_documents f ON f.ligne_origine_id = b.id OR"
             " f.ligne_origine_id = b.ligne_origine_id JOIN entetes_documents e ON e.numero = f.document_numero WHERE"
             " b.document_numero = ? AND f.deleted = 0 AND e.deleted = 0 AND e.statut <> 'ANNULE' AND e.type_document IN"
             " ('FACTURE_VENTE', 'FACTURE_ACHAT') ORDER BY e.numero",
             {a.demande.numero}))
        factures.push_back(f.texte("numero"));
    // There is a line in both cases, with its line break in front, so that the caller can append
    // it as it is.
    return "\n" + (factures.empty() ? tr("Pas encore facturé.") : tr_valeur(tr("Facturé par"), joindre(factures, ", ")));
}

/// The invoices that a return or a credit note is about.
static std::string provenance(const Appel& a) {
    // The other way round from facturation(): it goes from this document's lines up to those they
    // come from. If none has an origin the text is empty, without even a line break.
    std::vector<std::string> factures;
    for (const Row& f :
         a.db.fetch_all("SELECT DISTINCT f.document_numero AS numero FROM lignes_documents l JOIN lignes_documents f"
                        " ON f.id = l.ligne_origine_id WHERE l.document_numero = ? AND l.deleted = 0 ORDER BY"
                        " f.document_numero",
                        {a.demande.numero}))
        factures.push_back(f.texte("numero"));
    return factures.empty() ? "" : "\n" + tr_valeur(tr("Facture d'origine"), joindre(factures, ", "));
}

/// What an order still awaits, or that it was delivered whole.
static std::string livraison(const Appel& a, const Row& d) {
    // What is missing is counted line by line, so that too much of one article doesn't hide too
    // little of another. With 12 delivered of 10 and 3 of 5, the rest is 2 of 15, where a
    // difference of sums would give 0. A sum without GROUP BY always yields one row, hence value()
    // without a test.
    const Row l = a.db.fetch_one(
                          "SELECT SUM(quantite_commandee) AS commande, SUM(CASE WHEN quantite_commandee > quantite_livree THEN"
                          " quantite_commandee - quantite_livree ELSE 0 END) AS reste FROM lignes_documents WHERE"
                          " document_numero = ? AND deleted = 0 AND article_code IS NOT NULL",
                          {a.demande.numero})
                      .value();
    const ChampsTr champs = {{"reste", affichage::quantite(l.reel("reste"))},
                             {"commande", affichage::quantite(l.reel("commande"))}};
    if (l.reel("reste") <= 0) return "\n" + tr("Livré en entier : {commande} sur {commande}.", champs);
    std::string texte = "\n" + tr("Reste à livrer : {reste} sur {commande}.", champs);
    constexpr const char* BON = "BON_LIVRAISON_CLI";
    // Whether stock suffices is told only for a client's order, only if delivery notes are what
    // takes goods out of stock, and only to someone who sees all depots. Otherwise the answer ends
    // with the count above.
    if (d.texte("type_document") != "BON_COMMANDE_CLI" || depots_autorises(a.db) ||
        !lots_service::document_sort_du_stock(a.db, BON))
        return texte;
    // The delivery note that would follow this order is drawn up, then held against the stock.
    // What comes back is the shortages, each with the quantity there and the one wanted; an empty
    // list means that all can be delivered.
    restes::Suite prise = restes::suite(a.db, d["numero"], BON);
    const auto manques = livrable::limiter(a.db, d, BON, prise, livrable::JAMAIS);
    texte += "\n" + (manques.empty() ? tr("Le stock suffit pour tout livrer.") : tr("Il manque des marchandises :"));
    for (const auto& m : manques)
        texte += "\n• " + tr("{designation} : {la} sur {voulue}", {{"designation", m.designation},
                                                                   {"la", affichage::quantite(m.la)},
                                                                   {"voulue", affichage::quantite(m.voulue)}});
    return texte;
}

/// What is on it, line by line.
static Reponse lignes(const Appel& a, const std::string& type) {
    // The quantity is the one of the furthest stage reached: invoiced, else delivered, else
    // ordered. NULLIF turns a 0 into NULL so that COALESCE passes on: 0 invoiced, 4 delivered and
    // 10 ordered gives 4. Lines that hang from a parent line are left out, and so are those that
    // are neither article nor service.
    const auto rows = a.db.fetch_all(
        "SELECT article_code AS code, designation, COALESCE(NULLIF(quantite_facturee, 0), NULLIF(quantite_livree, 0),"
        " quantite_commandee) AS qte, total_ligne_ht AS total_ht FROM lignes_documents WHERE document_numero = ? AND deleted = 0"
        " AND type_ligne IN ('ARTICLE', 'SERVICE') AND ligne_parent_id IS NULL ORDER BY numero_ligne, id",
        {a.demande.numero});
    Reponse r = en_tableau(a, a_traduire("Articles"), {"code", "designation", "qte", "total_ht"}, rows);
    // These lines belong to a document and not to a span of days, so the period asked must not
    // stand under them.
    r.periode.clear();
    // Replaces the text of en_tableau, and has to come before dire_les_premiers, which completes
    // the answer. The number counts lines, not pieces.
    r.texte =
        tr(selon(std::ssize(rows), a_traduire("{type} {numero} : 1 article."), a_traduire("{type} {numero} : {n} articles.")),
           {{"type", type}, {"numero", a.demande.numero}, {"n", affichage::entier(double(rows.size()))}});
    dire_les_premiers(r, rows, "designation", [](const Row& row) { return affichage::quantite(row.reel("qte")); });
    return r;
}

/// How it stands, in a line, and until when it is to be paid.
static std::string situation(const Appel& a, const Row& d, const ChampsTr& champs) {
    // The order of the tests matters: a cancelled document or a draft may still show an amount
    // left, so both are settled before anything is said of payment. Then come the types that are
    // not paid at all, those paid in full, those where money goes back, and last what is still
    // due.
    const std::string statut = d.texte("statut"), type = d.texte("type_document");
    const double reste = reste_a_payer::de(d);
    if (statut == "ANNULE") return tr("{type} {numero} : document annulé.", champs);
    const auto echeance = Date::lire(d.texte("echeance").substr(0, 10));
    // Empty when the document has no due date that can be read, so the sentences below can append
    // it without a test.
    const std::string a_payer_le = echeance ? "\n" + tr("Échéance : {date}", {{"date", fmt_date(echeance->texte())}}) : "";
    if (statut == "BROUILLON") return tr("{type} {numero} : encore en brouillon, total {total} TTC.", champs) + a_payer_le;
    if (!types_documents::accepte_reglement(a.db, type))
        return tr("{type} {numero} : total {total} TTC. Ce type de document ne se règle pas.", champs);
    if (reste <= 0) return tr("{type} {numero} : entièrement réglé ({total} TTC).", champs) + a_payer_le;
    // Here the money goes back to the other party: neither a due date nor a delay is told.
    if (reste_a_payer::rend_l_argent(type)) return tr("{type} {numero} : reste à rendre {reste} sur {total} TTC.", champs);
    std::string texte =
        tr("{type} {numero} : reste à payer {reste} sur {total} TTC (déjà réglé : {regle}).", champs) + a_payer_le;
    // Days from the due date to the day of the question: due on 03/05 and asked on 12/05 gives 9;
    // due the same day gives 0 and adds nothing. A delay implies a due date, so the comma always
    // continues the due date line.
    if (const int retard = echeance ? a.jour - *echeance : 0; retard > 0)
        texte += ", " + tr(selon(retard, a_traduire("en retard d'un jour"), a_traduire("en retard de {n} jours")),
                           {{"n", affichage::entier(retard)}});
    return texte;
}

// Answers for a single number. `champ` sets how much is told: "lignes" what is on it, "tiers"
// whose it is, and empty everything, with remarks added one below another. Each helper brings its
// own leading line break, so a new part must do the same.
Reponse piece(const Appel& a) {
    const auto d = indicateurs::situation_document(a.db, a.demande.numero);
    if (!d) {
        // The number may belong to something kept in other tables. Each finder is tried in turn,
        // and the first with an answer wins, even if that answer is a refusal; ABSENT is said only
        // when none knows the number.
        for (const auto autre : {paiement, lot, ticket, d_une_liste})
            if (auto r = autre(a)) return *r;
        return repondre(tr("Ce document n'est plus disponible."), Statut::ABSENT);
    }
    const std::string tiers = d->texte("tiers_type"), type = d->texte("type_document"), &champ = a.demande.champ;
    // The right needed depends on whom the document is made out to, so it can be checked only once
    // the row is read.
    if ((tiers == "CLIENT" && !rbac().can("clients", "LIST")) || (tiers == "FOURNISSEUR" && !rbac().can("fournisseurs", "LIST")))
        return refuser();
    // A question that names a client and someone else's document is set right instead of answered.
    // The type is compared along with the id, since clients and suppliers are kept in separate
    // tables and may share an id.
    if (const Entite* client = a.demande.nom(Entite::CLIENT);
        client && (tiers != "CLIENT" || (*d)["tiers_id"].entier() != client->id))
        return repondre(tr("{numero} n'est pas à {client}, mais à {autre}.",
                           {{"numero", a.demande.numero}, {"client", client->libelle}, {"autre", (*d)["tiers_nom"]}}));
    // A type without a label is called by its code.
    const std::string nom_du_type = d->est_vide("type") ? type : tr(d->texte("type"));
    // "numero" already holds the date, so each sentence made with these fields dates the document
    // without asking for it.
    const ChampsTr champs = {{"type", nom_du_type},
                             {"numero", tr("{numero} du {date}", {{"numero", a.demande.numero},
                                                                  {"date", fmt_date(d->texte("date_document").substr(0, 10))}})},
                             {"total", argent(d->reel("total_ttc"))},
                             {"reste", argent(reste_a_payer::de(*d))},
                             {"regle", argent(d->reel("montant_regle"))},
                             {"client", (*d)["tiers_nom"]}};
    // Any other field, as well as none, is answered by how the document stands.
    Reponse r = champ == "lignes"  ? lignes(a, nom_du_type)
                : champ == "tiers" ? repondre(tr("{type} {numero} : {client}, {total} TTC.", champs))
                                   : repondre(situation(a, *d, champs));
    if (champ.empty()) {
        if (d->reel("total_taxes") != 0)
            r.texte += "\n" + tr("Soit {ht} HT et {taxes} de taxes.",
                                 {{"ht", argent(d->reel("total_net_ht"))}, {"taxes", argent(d->reel("total_taxes"))}});
        const double remise = d->reel("total_remise");
        r.texte += "\n" + (remise != 0 ? tr_valeur(tr("Remise"), argent(remise)) : tr("Sans remise."));
    }
    // Covers the orders of clients and of suppliers alike, by the start they share.
    const bool commande = type.starts_with("BON_COMMANDE");
    if (champ != "tiers") {
        if (!d->est_vide("depot")) r.texte += "\n" + tr_valeur(tr("Dépôt"), d->texte("depot"));
        const std::string prevue = d->texte("date_livraison_prevue").substr(0, 10);
        // For an order the line is there even without a date, as "non renseigné" is an answer in
        // itself; other documents get it only when a date was entered.
        if (!prevue.empty() || commande)
            r.texte += "\n" + tr_valeur(tr("Livraison prévue"), prevue.empty() ? tr("non renseigné") : fmt_date(prevue));
    }
    // From here to the credit notes the remarks don't depend on `champ`: they follow "lignes" and
    // "tiers" too. A cancelled document awaits nothing, so its deliveries are passed over.
    if ((commande || type == "FACTURE_ACHAT") && d->texte("statut") != "ANNULE") r.texte += livraison(a, *d);
    if (commande || type == "BON_LIVRAISON_CLI" || type == "BON_RECEPTION" || type == "DEVIS_PROFORMA") r.texte += facturation(a);
    if (reste_a_payer::rend_l_argent(type)) r.texte += provenance(a);
    if (champ.empty()) r.texte += "\n" + tr_valeur(tiers == "CLIENT" ? tr("Client") : tr("Fournisseur"), d->texte("tiers_nom"));
    if (champ.empty() && !d->est_vide("createur_login"))
        r.texte +=
            "\n" + tr_valeur(tr("Saisi par"), d->texte("createur_login") + ", " + fmt_date(d->texte("date_creation"), true));
    // The latest payment that still holds: cancelled and refused ones are left out, and of two on
    // the same date the one with the higher id is taken.
    const auto paye = a.db.fetch_one(
        "SELECT r.date_reglement AS jour, m.libelle AS mode FROM affectations_reglements f JOIN reglements r ON r.numero ="
        " f.reglement_numero LEFT JOIN modes_paiement m ON m.code = r.mode_paiement_code WHERE f.document_numero = ? AND"
        " r.statut NOT IN ('ANNULE', 'REFUSE') ORDER BY r.date_reglement DESC, r.id DESC",
        {a.demande.numero});
    if (champ.empty() && paye)
        r.texte += "\n" + tr("Dernier paiement : {date}", {{"date", fmt_date(paye->texte("jour").substr(0, 10))}}) +
                   (paye->est_vide("mode") ? "" : ", " + tr(paye->texte("mode")));
    r.source = tr("Document affiché");
    r.perimetre = d->texte("tiers_nom");
    return r;
}

// The client or supplier that a document is made out to, as an entity like those a question names.
// Empty if the number is no document, if its party is of neither kind, or if that party's record
// is gone or has no code.
std::optional<Entite> tiers_du_document(DatabaseWorker& db, std::string_view numero) {
    const auto d = indicateurs::situation_document(db, numero);
    if (!d) return {};
    const std::string type = d->texte("tiers_type");
    if (type != "CLIENT" && type != "FOURNISSEUR") return {};
    // The same id column serves both kinds, so the type must choose the table to look in.
    const auto fiche = modeles::par_cle(db, type == "CLIENT" ? CLIENTS : FOURNISSEURS, (*d)["tiers_id"]);
    if (!fiche || fiche->texte("code").empty()) return {};
    return Entite{.type = type == "CLIENT" ? Entite::CLIENT : Entite::FOURNISSEUR,
                  .id = fiche->cle().entier(),
                  .code = fiche->texte("code"),
                  .libelle = fiche->texte("raison_sociale")};
}

/// What a list of documents is told of, where it isn't the invoices of clients.
struct Genre {
    // The value of `champ` in the question that selects this entry; empty for the sales invoices,
    // which stand for all the rest.
    std::string_view champ;
    const char *type, *titre;
    bool ouverts = false;  // those that wait for what comes next

    // Chooses between "aucun." and "aucune.". It reads the French title before translation, so the
    // user's language doesn't matter; another masculine title would have to be added here.
    bool masculin() const { return std::string_view(titre).starts_with("Devis"); }
};
static const Genre& genre(std::string_view champ) {
    // Both are static because the function returns a reference to them.
    static constexpr Genre VENTES{"", "FACTURE_VENTE", a_traduire("Factures de vente")};
    static constexpr Genre AUTRES[] = {{"achats", "FACTURE_ACHAT", a_traduire("Factures d'achat")},
                                       {"dernier_achat", "FACTURE_ACHAT", a_traduire("Factures d'achat")},
                                       {"devis", "DEVIS_PROFORMA", a_traduire("Devis")},
                                       {"dernier_devis", "DEVIS_PROFORMA", a_traduire("Devis")},
                                       {"devis_ouverts", "DEVIS_PROFORMA", a_traduire("Devis pas encore transformés"), true}};
    // A field that isn't in the table, "payees" or "dues" for instance, is about sales invoices.
    // factures() tells that case by the empty `champ` of VENTES.
    const auto trouve = std::ranges::find(AUTRES, champ, &Genre::champ);
    return trouve == std::end(AUTRES) ? VENTES : *trouve;
}

/// « Payées en décembre » may be said of those of December, or of what was settled then, whenever it was sold.
static std::string soldees(const Appel& a, const Entite* client, const char* type) {
    // An invoice is settled on the date of its last valid payment, provided nothing is left to
    // pay: with half paid on 20/11 and half on 05/12, it belongs to December. Without a payment
    // MAX is NULL and the invoice is left out. The client's condition and his parameter hang on
    // the same test and must stay together, as parameters are bound by position.
    const Row r = a.db.fetch_one(
                          "SELECT COUNT(*) AS n, SUM(e.total_ttc) AS total FROM entetes_documents e WHERE e.type_document = ? AND"
                          " e.deleted = 0 AND " +
                              reste_a_payer::comptes("e") + " AND NOT (" + reste_a_payer::condition("e") +
                              ") AND (SELECT MAX(r.date_reglement) FROM affectations_reglements p JOIN reglements r ON r.numero ="
                              " p.reglement_numero WHERE p.document_numero = e.numero AND r.statut NOT IN ('ANNULE', 'REFUSE'))"
                              " BETWEEN ? AND ?" +
                              (client ? " AND e.tiers_id = ?" : ""),
                          client ? Params{type, a.periode.debut, a.periode.fin + " 23:59:59", client->id}
                                 : Params{type, a.periode.debut, a.periode.fin + " 23:59:59"})
                      .value();
    return "\n" + tr("Payées entre ces dates, de quelque mois qu'elles soient : {n}, pour {montant}.",
                     {{"n", affichage::entier(r.reel("n"))}, {"montant", argent(r.reel("total"))}});
}

/// The list of invoices, by what people look for in it. Without a period: of the month, the largest or last one of all.
Reponse factures(const Appel& a) {
    const std::string& champ = a.demande.champ;
    const Genre& liste = genre(champ);
    const Entite *article = a.demande.nom(Entite::ARTICLE), *client = a.demande.nom(Entite::CLIENT);
    // The flags overlap on purpose. "PARTIEL" is a status to filter by and also something still
    // owed, so its sums are of what is left; "grosse_due" is owed, large and a single one at once.
    // For `etat`, the field is itself the value looked for in `statut`.
    const bool etat = champ == "BROUILLON" || champ == "ANNULE" || champ == "PARTIEL",
               reste = champ.starts_with("dues") || champ.ends_with("_due") || champ == "PARTIEL",
               grosse = champ.starts_with("grosse"),
               une = champ.starts_with("derni") || champ.starts_with("premiere") || grosse || champ == "petite";
    // Whether the dates limit the search. A period that was asked always does. Without one,
    // "achats" keeps to the month so far, while "dernier_achat", "devis_ouverts", "dues" or
    // "BROUILLON" look through all dates.
    const bool bornees = a.demande.periode || champ.empty() || champ == "moyenne" || champ == "payees" ||
                         (!liste.champ.empty() && !liste.ouverts && !une);
    const bool achats = std::string_view(liste.type).ends_with("ACHAT") || std::string_view(liste.type).ends_with("FOU");
    // Unlike in piece(), the field alone tells the kind of document, so the right is checked
    // before anything is read.
    if (!rbac().can(achats ? Ressource("fournisseurs") : Ressource("clients"), "LIST")) return refuser();
    modeles::Recherche recherche = filtres_documents::perimetre(liste.type);
    if (client) filtres_documents::filtrer(recherche, {.tiers_id = client->id});
    // For "dues_echeance" the period is about when invoices fall due, not when they were made.
    const std::string jour = champ == "dues_echeance" ? "date_echeance" : "date_document";
    // The end is carried to the last second, else a document of the last day stored with its time
    // would fall outside.
    if (bornees) recherche.et(jour + " >= ? AND " + jour + " <= ?", {a.periode.debut, a.periode.fin + " 23:59:59"});
    if (article) {
        // One name may stand for several articles, any of which will do. EXISTS keeps an invoice
        // once even if two of its lines match, where a join would repeat it and inflate the total.
        const auto codes = codes_de(*article);
        recherche.et(
            "EXISTS (SELECT 1 FROM lignes_documents l WHERE l.document_numero = entetes_documents.numero AND"
            " l.article_code IN (" +
                marques(codes.size()) + "))",
            Params(codes.begin(), codes.end()));
    }
    // The number in the question has two meanings: an amount here, but how many to show when `une`
    // is set. "plus_de" with 500 keeps totals above 500, not 500 itself; "grosse" with 3 asks for
    // the three largest, and is dealt with by the page below.
    if (a.demande.n && !une) {
        const bool plus = champ.ends_with("plus_de") || champ.ends_with("_plus");
        recherche.et(std::string("total_ttc ") + (plus ? ">" : "<") + " ?", {*a.demande.n});
    }
    // They are of these days too, and don't count yet.
    auto brouillons = recherche;
    // The copy is made before the conditions on status that follow, so it covers the same dates,
    // party and articles as the list, but counts drafts alone.
    brouillons.et("statut = ?", {"BROUILLON"});
    // One of three filters applies. `etat` comes first, so that "PARTIEL" is found by its status
    // although it is also something owed.
    if (etat)
        recherche.et("statut = ?", {champ});
    else if (reste)
        recherche.et(reste_a_payer::condition());
    else
        recherche.et(reste_a_payer::comptes());
    // Comes on top of comptes() above: invoices that count and have nothing left to pay.
    if (champ == "payees") recherche.et("NOT (" + reste_a_payer::condition() + ")");
    if (liste.ouverts) recherche.et("statut NOT IN ('TRANSFORME', 'LIVRE')");
    // The page keeps the first rows, so this order decides which one is "the" largest, smallest,
    // first or last.
    recherche.tri = champ == "grosse_due" ? "montant_restant" : grosse || champ == "petite" ? "total_ttc" : "date_document";
    recherche.decroissant = champ != "petite" && !champ.starts_with("premiere");
    // For a single one, the number asked is how many to fetch, or 1 without it.
    auto rows = modeles::search(a.db, ENTETES_DOCUMENTS, recherche, une ? Page{a.demande.n.value_or(1), 0} : Page{});
    double total = 0;
    // What is left for invoices still owed, the whole amount for the others; the sentences below
    // choose their words by the same flag.
    for (const Row& row : rows) total += row.reel(reste ? "montant_restant" : "total_ttc");

    const std::string toutes = tr(liste.titre);
    Reponse r = en_tableau(a, liste.titre, {"numero", "date_document", "tiers_nom", "total_ttc"}, rows);
    r.source = toutes;
    // Without dates the list tells how things stand today, so the period from en_tableau is
    // replaced.
    if (!bornees) r.periode = a.situation();
    if (article) r.perimetre = article->libelle;
    // Comes after the article, so the client prevails when both are named.
    if (client) r.perimetre = client->libelle;
    const ChampsTr champs = {{"montant", argent(a.demande.n.value_or(0))}, {"article", article ? nommer(*article) : ""}};
    // The first match wins, so the order counts: a field with its own wording goes before the
    // article, and the plain title is what remains.
    const std::string quoi = champ == "BROUILLON"                ? tr("Factures en brouillon")
                             : champ == "ANNULE"                 ? tr("Factures annulées")
                             : champ == "PARTIEL"                ? tr("Factures réglées en partie")
                             : champ == "dues_plus"              ? tr("Factures non réglées de plus de {montant}", champs)
                             : champ == "dues_moins"             ? tr("Factures non réglées de moins de {montant}", champs)
                             : champ == "dues" || (une && reste) ? tr("Factures non réglées")
                             : champ == "dues_echeance"          ? tr("Factures non réglées à l'échéance")
                             : champ == "payees"                 ? tr("Factures entièrement réglées")
                             : champ == "plus_de"                ? tr("Factures de plus de {montant}", champs)
                             : champ == "moins_de"               ? tr("Factures de moins de {montant}", champs)
                             : article                           ? tr("Factures avec {article}", champs)
                                                                 : toutes;
    // One invoice is told in a sentence, without a table, and its number is set as the answer's
    // document. If three were asked and found, or none was, the list below takes over. With a
    // single row, `total` is that invoice's own amount left.
    if (une && rows.size() == 1) {
        const Row& elle = rows.front();
        r.texte =
            tr("{numero}, du {date} : {client}, {montant} TTC.", {{"numero", elle["numero"]},
                                                                  {"date", fmt_date(elle.texte("date_document").substr(0, 10))},
                                                                  {"client", elle["tiers_nom"]},
                                                                  {"montant", argent(elle.reel("total_ttc"))}});
        if (reste) r.texte += "\n" + tr("Reste à payer : {montant}.", {{"montant", argent(total)}});
        r.piece = elle.texte("numero");
        r.tableau.reset();
        return r;
    }
    // An empty list is marked only where dates limited the search.
    r.rien = bornees && rows.empty();
    // Three invoices for 600 in all give 200. The test on the rows avoids dividing by zero;
    // without any, the general sentence below says that there are none.
    if (champ == "moyenne" && !rows.empty()) {
        r.texte = (client ? client->libelle + " — " : "") + tr("Montant moyen d'une facture {periode} : {montant} TTC, sur {n}.",
                                                               {{"periode", a.de_periode()},
                                                                {"montant", argent(total / double(rows.size()))},
                                                                {"n", affichage::entier(double(rows.size()))}});
        r.tableau.reset();
        return r;
    }
    const char* combien = a_traduire("{n}, pour {montant} TTC.");
    if (reste) combien = a_traduire("{n}, dont il reste {montant} à payer.");
    r.texte = tr_valeur((client ? client->libelle + " — " : "") + quoi + (bornees ? " " + a.de_periode() : ""),
                        rows.empty() ? (liste.masculin() ? tr("aucun.") : tr("aucune."))
                                     : tr(combien, {{"n", affichage::entier(double(rows.size()))}, {"montant", argent(total)}}));
    // Drafts are mentioned only under the plain lists, whose total they would change; beside
    // "payees" or an amount limit they would mean nothing.
    if (bornees && !rows.empty() && (champ.empty() || champ == liste.champ))
        r.texte += dire_les_brouillons(modeles::count_search(a.db, ENTETES_DOCUMENTS, brouillons));
    // The amounts left don't take these credits into account, so the reader is told. An id of 0
    // stands for no client in particular.
    if (reste && !rows.empty() && !dettes::credits(a.db, tiers_model::CLIENT, client ? client->id : 0).empty())
        r.texte += "\n" + tr("Avances et avoirs pas encore déduits.");
    // The list above goes by the date of the invoices; this adds those settled in the period, so
    // that both readings of the question are answered.
    if (champ == "payees") r.texte += soldees(a, client, liste.type);
    if (champ == "dues" && !rows.empty()) {
        double en_retard = 0;
        // Sums while it counts, so `en_retard` is complete only after this call. Dates are
        // compared as text, which needs both to be written year first. An invoice due today isn't
        // late yet, nor is one without a due date.
        const auto n = std::ranges::count_if(rows, [&](const Row& row) {
            const bool echue = !row.est_vide("date_echeance") && row.texte("date_echeance").substr(0, 10) < a.jour.texte();
            if (echue) en_retard += row.reel("montant_restant");
            return echue;
        });
        if (n)
            r.texte += "\n" + tr("Déjà en retard : {n}, pour {montant}.",
                                 {{"n", affichage::entier(double(n))}, {"montant", argent(en_retard)}});
    }
    // Whoever asked how many or how much gets the figure alone, without the first invoices being
    // named.
    if (!a.demande.cumul && !a.demande.dits.contains("COMBIEN") && !a.demande.dits.contains("TOTAL"))
        dire_les_premiers(r, rows, "numero", [&](const Row& row) {
            return fmt_date(row.texte("date_document").substr(0, 10)) + ", " + row.texte("tiers_nom") + ", " +
                   (reste ? tr_valeur(tr("Reste à payer"), argent(row.reel("montant_restant")))
                          : argent(row.reel("total_ttc")) + " TTC");
        });
    return r;
}

}  // namespace assistant::outils

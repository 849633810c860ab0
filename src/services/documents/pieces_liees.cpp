/*
 * Lists the documents, payments, till tickets or stock movements tied to a party or an article.
 * requete picks the query for a Vue, and compter and lire build their SQL from that same Requete,
 * so the count agrees with the rows. lire then adds the labels and signs that the screen shows,
 * and piece turns one of those rows into the record to open. Rights to the list are checked by
 * lisible, which callers must ask first, because compter and lire do not refuse anything
 * themselves.
 */
#include "services/documents/pieces_liees.h"

#include "base/textes.h"
#include "modules/documents_model.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "modules/stock_model.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "services/stock/liste_mouvements.h"
#include "utils/langues.h"

namespace pieces_liees {

namespace {

// Till tickets have no type of document, so this word stands in their type_document column. It is
// written into the SQL of de_l_article, and lire and piece recognise tickets by it.
constexpr const char *TICKET = "TICKET", *TICKETS = "tickets_pos";

// A query in pieces, so that it can be counted or listed. Every placeholder must be in `depuis`:
// compter uses only `compte` and `depuis` but passes all of `valeurs`. As it also leaves out
// `groupe`, a grouped query has to count its groups by itself, with a DISTINCT.
struct Requete {
    std::string depuis;  // FROM … WHERE …
    Params valeurs;
    std::string compte;
    std::string colonnes;
    std::string groupe = {}, ordre = {};
};

Requete du_tiers(DatabaseWorker& db, const Vue& vue, const Value& cible) {
    const auto type = vue.genre == CLIENT ? tiers_model::CLIENT : tiers_model::FOURNISSEUR;
    if (vue.portee == PAIEMENTS) {
        auto [condition, valeurs] = tiers_model::reglements(db, type, cible, vue.periode);
        return {
            .depuis = " FROM reglements r WHERE " + condition,
            .valeurs = std::move(valeurs),
            .compte = "COUNT(*)",
            .colonnes = "r.numero, r.type_reglement, r.date_reglement, r.mode_paiement_code, r.reference_paiement, r.statut, " +
                        tiers_model::regle(type) + " AS montant",
            .ordre = " ORDER BY r.date_reglement DESC, r.id DESC"};
    }
    // The period narrows invoices and payments only; any other scope shows all documents of the
    // party that are not deleted.
    const auto selection =
        vue.portee == FACTURES
            ? tiers_model::pieces(db, type, cible, vue.periode)
            : tiers_model::Selection{"d.tiers_type = ? AND d.tiers_id = ? AND d.deleted = 0", {tiers_model::nom(type), cible}};
    return {.depuis = " FROM entetes_documents d WHERE " + selection.condition,
            .valeurs = selection.valeurs,
            .compte = "COUNT(*)",
            .colonnes = "d.numero, d.type_document, d.date_document, d.statut, d.total_ttc, d.montant_restant",
            .ordre = " ORDER BY d.date_document DESC, d.id DESC"};
}

bool tickets_lisibles(DatabaseWorker& db) {
    return modules_optionnels::module_ouvert(db, Module::POS) && rbac().can(TICKETS, "LIST");
}
bool documents_lisibles(DatabaseWorker& db) {
    return modules_optionnels::facturation_ouverte(db) && rbac().can("entetes_documents", "LIST");
}

/// One row a document, whatever the number of its lines that hold the article.
Requete documents_de_l_article(const Vue& vue, const Value& cible) {
    // The quantity is in base units of stock, a coefficient that is null or 0 counting as 1: 2
    // boxes of 12 and 5 single pieces on one document give 29.
    Requete r{.depuis =
                  " FROM lignes_documents l JOIN entetes_documents d ON d.numero = l.document_numero"
                  " WHERE l.article_code = ? AND l.deleted = 0 AND d.deleted = 0",
              .valeurs = {cible},
              .compte = "COUNT(DISTINCT l.document_numero)",
              .colonnes =
                  "d.numero, d.type_document, d.date_document, d.statut, d.tiers_nom,"
                  " SUM(l.quantite_commandee * COALESCE(NULLIF(l.coefficient_stock, 0), 1)) AS quantite, SUM(l.total_ligne_ht) "
                  "AS total_ht",
              .groupe = " GROUP BY d.id, d.numero, d.type_document, d.date_document, d.statut, d.tiers_nom",
              .ordre = " ORDER BY d.date_document DESC, d.id DESC"};
    if (vue.portee != TOUTES) {
        r.depuis += " AND d.sens = ?";
        r.valeurs.emplace_back(nom_sens(vue.portee == ACHATS ? Sens::ACHAT : Sens::VENTE));
    }
    return r;
}

/// With the tickets of the till among its sales, each until an invoice carries it.
Requete de_l_article(DatabaseWorker& db, const Vue& vue, const Value& cible) {
    // Falls back on documents alone without looking at the right to read them; lisible has settled
    // that.
    if (vue.portee != VENTES || !tickets_lisibles(db)) return documents_de_l_article(vue, cible);
    // "+": by the article, not through all tickets without invoice.
    std::string sql =
        "SELECT t.id, t.numero, '" + std::string(TICKET) +
        "' AS type_document, t.date_ticket AS date_document, t.statut, t.client_nom AS tiers_nom,"
        " SUM(k.quantite * k.coefficient_stock) AS quantite, SUM(k.total_ligne_ht) AS total_ht FROM lignes_tickets_pos k JOIN "
        "tickets_pos t ON"
        " t.id = k.ticket_id WHERE k.article_code = ? AND +t.facture_numero IS NULL GROUP BY t.id, t.numero, t.date_ticket,"
        " t.statut, t.client_nom";
    Params valeurs = {cible};
    if (documents_lisibles(db)) {
        const Requete r = documents_de_l_article(vue, cible);
        // UNION ALL matches columns by position, so `colonnes` of documents_de_l_article and the
        // select of the tickets must keep the same order, with the id first. Neither the order
        // clause nor a limit goes inside.
        sql = "SELECT d.id, " + r.colonnes + r.depuis + r.groupe + " UNION ALL " + sql;
        // The documents come first in the SQL, so their values go before the article of the
        // tickets: article, direction, article.
        valeurs.insert(valeurs.begin(), r.valeurs.begin(), r.valeurs.end());
    }
    // Both halves are already grouped, so a plain COUNT(*) over the subquery gives one for each
    // document or ticket.
    return {.depuis = " FROM (" + sql + ") v",
            .valeurs = std::move(valeurs),
            .compte = "COUNT(*)",
            .colonnes = "id, numero, type_document, date_document, statut, tiers_nom, quantite, total_ht",
            .ordre = " ORDER BY date_document DESC, id DESC"};
}

Requete mouvements(const Value& cible) {
    return {.depuis = " FROM mouvements_stock WHERE article_code = ?",
            .valeurs = {cible},
            .compte = "COUNT(*)",
            .colonnes =
                "id, article_code, numero, date_mouvement, type_mouvement, sens, quantite, stock_avant, stock_apres,"
                " document_numero, depot_source_code,"
                " depot_destination_code, lot_numero",
            .ordre = " ORDER BY date_mouvement DESC, id DESC"};
}

Requete requete(DatabaseWorker& db, const Vue& vue, const Value& cible) {
    // The scope is looked at before the genre: movements are always read by article code.
    if (vue.portee == MOUVEMENTS) return mouvements(cible);
    return vue.genre == ARTICLE ? de_l_article(db, vue, cible) : du_tiers(db, vue, cible);
}

/// What people call the record that this column refers to.
std::string nom(const Row& ligne, std::string_view colonne) {
    // Falls back on the code itself when the record has no name.
    const Value& nom = ligne[modeles::nom_de(colonne)];
    return nom.est_vide() ? ligne.texte(colonne) : nom.texte();
}

// Sums up a movement for display. The names of the depots must have been filled in by
// modeles::nommer, or their codes are shown.
void situer(Row& mouvement) {
    const std::string type = mouvement.texte("type_mouvement"), sens = mouvement.texte("sens");
    const std::string source = nom(mouvement, "depot_source_code"), destination = nom(mouvement, "depot_destination_code");
    // A transfer is known by its type, which wins over the direction stored with it.
    const bool transfert = majuscules(type).find("TRANSFERT") != std::string::npos, entree = sens == "ENTREE";
    const auto ou_tiret = [](const std::string& depot) { return depot.empty() ? "—" : depot; };
    mouvement.mettre("type_libelle", stock_model::libelle_mouvement(type));
    mouvement.mettre("sens_libelle", transfert ? tr("Transfert") : entree ? tr("Entrée") : sens == "SORTIE" ? tr("Sortie") : "");
    // A transfer shows both ends, with a dash for one that is missing, as in "Central → —". An
    // entry shows where the goods arrive, anything else where they leave from.
    mouvement.mettre("depot", transfert ? ou_tiret(source) + " → " + ou_tiret(destination) : entree ? destination : source);
}

}  // namespace

bool lisible(DatabaseWorker& db, const Vue& vue) {
    if (vue.portee == MOUVEMENTS) return modules_optionnels::stock_ouvert(db) && rbac().can("mouvements_stock", "LIST");
    if (vue.portee == PAIEMENTS) return modules_optionnels::facturation_ouverte(db) && rbac().can("reglements", "LIST");
    // The sales of an article open with either right; de_l_article then leaves out the half that
    // the user may not list.
    return documents_lisibles(db) || (vue.genre == ARTICLE && vue.portee == VENTES && tickets_lisibles(db));
}

std::int64_t compter(DatabaseWorker& db, const Vue& vue, const Value& cible) {
    const Requete r = requete(db, vue, cible);
    return db.fetch_scalar("SELECT " + r.compte + r.depuis, r.valeurs).entier();
}

std::vector<Row> lire(DatabaseWorker& db, const Vue& vue, const Value& cible, const Page& page) {
    const Requete r = requete(db, vue, cible);
    auto lignes = db.fetch_all("SELECT " + r.colonnes + r.depuis + r.groupe + r.ordre, r.valeurs, page);
    if (vue.portee == MOUVEMENTS) {
        liste_mouvements::suivre_les_dates(db, lignes);
        modeles::nommer(db, MOUVEMENTS_STOCK, {"depot_source_code", "depot_destination_code"}, lignes);
        // Comes after nommer, whose names situer reads.
        for (Row& ligne : lignes) situer(ligne);
    } else if (vue.portee == PAIEMENTS) {
        modeles::nommer(db, REGLEMENTS, {"mode_paiement_code"}, lignes);
        for (Row& ligne : lignes) {
            ligne.mettre("type_libelle", tr(reglements_model::libelle_type(ligne.texte("type_reglement"))));
            ligne.mettre("mode_libelle", nom(ligne, "mode_paiement_code"));
            // The label replaces the code, so the status of a payment from this list can no longer
            // be compared with stored codes.
            ligne.mettre("statut", tr(reglements_model::libelle_statut(ligne.texte("statut"))));
        }
    } else {
        std::map<std::string, Row> types;
        for (Row& type : db.fetch_all("SELECT code, libelle, accept_payment FROM types_documents"))
            types[type.texte("code")] = std::move(type);
        for (Row& ligne : lignes) {
            const std::string code = ligne.texte("type_document");
            // A code missing from types_documents gets an empty row here, and the code then serves
            // as its label.
            const Row& type = types[code];
            ligne.mettre("type_libelle", code == TICKET             ? tr("Ticket de caisse")
                                         : type.est_vide("libelle") ? code
                                                                    : tr(type.texte("libelle")));
            // Only the lists of a party have this column. Rows of an article stop here and keep
            // their totals unsigned, while for a party a document that gives back 120 shows -120.
            if (!ligne.contient("montant_restant")) continue;
            // A quote or an order asks for no money.
            if (!type.vrai("accept_payment")) ligne.mettre("montant_restant", Value());
            // They add up to what the party's account says.
            if (reste_a_payer::rend_l_argent(code))
                for (const char* montant : {"total_ttc", "montant_restant"}) ligne.mettre(montant, -ligne.reel(montant));
        }
    }
    return lignes;
}

// Tells which record a row of lire opens, or nothing when there is none or the user may not view
// it. Tickets are found by id, documents by number.
std::optional<Piece> piece(DatabaseWorker& db, const Vue& vue, const Row& ligne) {
    if (vue.portee == PAIEMENTS) return {};
    // Works because lire leaves type_document as a code and puts the label in type_libelle.
    if (ligne.texte("type_document") == TICKET) return Piece{TICKETS, ligne["id"]};
    if (!modules_optionnels::facturation_ouverte(db) || !rbac().can("entetes_documents", "VIEW")) return {};
    // The document is read again: a movement row knows only its number, not its type, and the
    // document may have been deleted since.
    const auto d = db.fetch_one("SELECT numero, type_document FROM entetes_documents WHERE numero = ? AND deleted = 0",
                                {ligne[vue.portee == MOUVEMENTS ? "document_numero" : "numero"]});
    return d ? std::optional(Piece{d->texte("type_document"), (*d)["numero"]}) : std::nullopt;
}

}  // namespace pieces_liees

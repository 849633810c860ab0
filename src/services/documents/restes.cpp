/*
 * Works out what is left of a document's lines by reading back the lines of other documents that
 * name them as their origin. lire() gathers each ordinary line with its takings, converted to that
 * line's unit, and the small methods of Ligne derive from them what can still be delivered,
 * invoiced, returned or credited. suite() turns those remainders into the parts of a next
 * document. After a document has changed, suivre() checks the same takings against the limits and
 * then writes progress, purchase costs and billed flags back. Documents without such links get
 * them from rattacher_anciennes(), which matches lines by article, designation and price.
 */
#include "services/documents/restes.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/lecture_entiere.h"
#include "db/lectures_groupees.h"
#include "db/marques.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "modules/documents_model.h"
#include "modules/types_documents.h"
#include "services/documents/ligne_document.h"
#include "services/documents/refus_document.h"
#include "services/stock/cout_moyen.h"
#include "services/stock/lots_service.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace restes {

namespace {

using types_documents::est_bon, types_documents::est_facture;

// Also the tolerance of the comparisons below: conversions between units leave fractions such as
// 1/12 that do not add up exactly.
constexpr double INFIME = 1e-5;  // of a crate that was taken bottle by bottle

bool est_retour(std::string_view type) {
    return type.starts_with("RETOUR_");
}

constexpr const char* SANS_TITRES = "l.niveau_section = 0 AND l.fin_section = 0";
// Components of a kit are left out as well as titles. The unary plus does not change the value; in
// SQLite it keeps that condition from being answered through an index on the column.
const std::string ORDINAIRE = std::string("+l.ligne_parent_id IS NULL AND ") + SANS_TITRES;
/// On `e`, documents that took something.
constexpr const char* COMPTE = "e.statut <> 'ANNULE' AND e.deleted = 0 AND e.archive = 0";

// The caller picks the field to add up, ordered or moved, and the types that count; a line that
// nobody took gives 0.
double somme(const std::vector<Prise>& prises, double Prise::* quantite, bool (*type)(std::string_view)) {
    double total = 0;
    for (const Prise& p : prises)
        if (type(p.type_document)) total += p.*quantite;
    return total;
}

/// What is nothing, or a trace that was left by counting in another unit.
double reste(double quantite) {
    // A negative remainder ends as 0 too: 10 ordered and 12 delivered leave nothing to deliver,
    // not -2.
    return quantite <= INFIME ? 0 : arrondi(quantite, 9);
}

}  // namespace

// Tells whether a line of `type` may be the origin of a line of `suite`. An invoice can be
// followed by a note as well as by what gives back, a note by an invoice alone, and a return or a
// credit by nothing.
bool donne(std::string_view type, std::string_view suite) {
    if (est_facture(type)) return est_retour(suite) || suite == "AVOIR_FINANCIER" || est_bon(suite);
    if (est_bon(type)) return est_facture(suite);
    return (type == "DEVIS_PROFORMA" || types_documents::est_commande(type)) && (est_bon(suite) || est_facture(suite));
}

// Adds what was really moved, so an invoice counts here just for the goods that it took out or
// brought in itself; one that bills a note's goods adds 0.
double Ligne::livree() const {
    return somme(prises, &Prise::livree, [](std::string_view t) { return est_bon(t) || est_facture(t); });
}
// Takes the invoiced quantity whether the invoice moved the goods or not, unlike livree().
double Ligne::facturee() const {
    return somme(prises, &Prise::quantite, est_facture);
}
// On an invoice that still counts, the start is what the line itself holds as delivered, and notes
// and returns are not added together. With 10 held, 6 on notes and 2 returned, 10 - max(6, 2)
// leaves 4. A cancelled invoice has an empty `passee_par` and falls under the plain rule, ordered
// less delivered.
double Ligne::a_livrer() const {
    if (!est_facture(ligne.texte("passee_par"))) return reste(quantite() - livree());
    // What came back had been on a note first.
    return reste(ligne.reel("quantite_livree") -
                 std::max(somme(prises, &Prise::quantite, est_bon), somme(prises, &Prise::quantite, est_retour)));
}
// Goods delivered beyond the order are to be invoiced as well: 10 ordered, 12 delivered and 5
// invoiced leave 7.
double Ligne::a_facturer() const {
    return reste(std::max(quantite(), livree()) - facturee());
}
// An invoice that moves its own goods adds the same quantity to both sums and cancels out, so what
// stays is what notes delivered ahead of their invoice.
double Ligne::livree_a_facturer() const {
    return reste(livree() - facturee());
}
// Financial credits do not lower this, since they bring no goods back; a_crediter() takes them off
// as well. Of 10 sold, with 3 returned and 2 credited, 7 can still be returned but 5 credited.
double Ligne::a_rendre() const {
    return reste(quantite() - somme(prises, &Prise::quantite, est_retour));
}
double Ligne::a_crediter() const {
    return reste(a_rendre() - somme(prises, &Prise::quantite, [](std::string_view t) { return t == "AVOIR_FINANCIER"; }));
}

// Does not return. `possible` may come in negative when other returns already exceed the line; it
// is shown as 0.
void refuser_rendu(const Row& ligne, double possible, double rendu) {
    throw RefusDocument(RefusDocument::REFUS_METIER,
                        tr("Il ne reste que {reste} de « {designation} » à rendre sur {numero} : cette pièce en rend {rendu}.",
                           {{"designation", ligne["designation"]},
                            {"numero", ligne["document_numero"]},
                            {"reste", affichage::quantite(reste(possible))},
                            {"rendu", affichage::quantite(rendu)}}),
                        {{"provenance", "rendu"}});
}

// Does not return; exiger() picks the invoice that the user is told to cancel.
void refuser_facturee(const Value& designation, const std::string& facture) {
    throw RefusDocument(RefusDocument::PIECE_FIGEE,
                        tr("« {designation} » est déjà sur la facture {facture} : annulez-la d'abord, ou corrigez-la.",
                           {{"designation", designation}, {"facture", facture}}));
}

void refuser_suivie(const Value& numero, const std::string& bon) {
    throw RefusDocument(RefusDocument::PIECE_FIGEE, tr("{bon} a déjà livré des marchandises de {numero} : annulez d'abord {bon}.",
                                                       {{"numero", numero}, {"bon", bon}}));
}

// The first question reads the lines of the document, components included, and the second the
// lines taken from them by documents that count. lire() relies on these two positions, and the
// order by id of the second is what makes the earliest takings come first.
std::vector<Question> questions(const Value& numero) {
    return {
        {std::string("SELECT l.*, CASE WHEN a.suivi_stock = 1 AND a.type_article <> 'SERVICE' THEN 1 ELSE 0 END AS marchandise,"
                     " CASE WHEN ") +
             COMPTE +
             " THEN e.type_document END AS passee_par, e.taux_remise_global AS pied FROM lignes_documents l JOIN "
             "entetes_documents e ON e.numero ="
             " l.document_numero LEFT JOIN articles a ON a.code = l.article_code WHERE l.document_numero = ? AND " +
             SANS_TITRES + " ORDER BY l.numero_ligne, l.id",
         {numero}},
        {std::string("SELECT l.id, l.ligne_origine_id, l.document_numero, e.type_document, l.quantite_commandee,"
                     " l.quantite_livree, l.coefficient_stock, l.prix_net_ht, l.prix_facture_ht FROM lignes_documents o JOIN "
                     "lignes_documents l ON"
                     " l.ligne_origine_id = o.id JOIN entetes_documents e ON e.numero = l.document_numero"
                     " WHERE o.document_numero = ? AND ") +
             COMPTE + " ORDER BY l.id",
         {numero}}};
}

std::vector<Ligne> lire(DatabaseWorker& db, const Value& numero) {
    const auto posees = questions(numero);
    // Both questions are announced together before the first is read; suivre() does the same for
    // several documents.
    db.prevoir(posees);
    std::vector<Ligne> lignes;
    // Looks among the lines read so far, so a kit has to come before its components. A component
    // whose kit is not found is dropped.
    const auto de = [&](const Value& id) {
        return std::ranges::find(lignes, id, [](const Ligne& l) -> const Value& { return l.ligne["id"]; });
    };
    // Everything is expressed in the unit of the origin line. For a line in crates of 12, a taking
    // of 6 bottles at 2 has `unites` 1/12, so it becomes 0.5 crate at 24; quantities are
    // multiplied and the price divided, which keeps the amount the same.
    const auto prendre = [](Ligne& ligne, const Row& prise, const std::string& type) {
        // What was ordered by the crate may be counted in bottles.
        const double unites = coefficient_stocke(prise) / coefficient_stocke(ligne.ligne);
        ligne.prises.push_back({.numero = prise.texte("document_numero"),
                                .type_document = type,
                                .ligne_id = prise.entier("id"),
                                .quantite = prise.reel("quantite_commandee") * unites,
                                .livree = prise.reel("quantite_livree") * unites,
                                .prix = prise.reel("prix_net_ht") / unites,
                                .unites = unites,
                                .facturee = prise["prix_facture_ht"]});
    };
    for (const Row& l : db.fetch_all(posees[0]))
        if (l.est_vide("ligne_parent_id")) {
            Ligne& ligne = lignes.emplace_back(l);
            // A note's line that comes from nowhere delivers its own goods, so it is entered as
            // its own first taking. Without it livree() would be 0 and any invoice made from the
            // note would be refused by exiger(). Code that lists followers has to skip it by its
            // id.
            if (est_bon(l.texte("passee_par")) && l.est_vide("ligne_origine_id")) prendre(ligne, l, l.texte("passee_par"));
        } else if (const auto kit = de(l["ligne_parent_id"]); kit != lignes.end()) {
            kit->composants.push_back(l);
        }
    // Takings that point to a component find no line here and are passed over: components follow
    // their kit.
    for (const Row& prise : db.fetch_all(posees[1]))
        if (const auto ligne = de(prise["ligne_origine_id"]); ligne != lignes.end())
            prendre(*ligne, prise, prise.texte("type_document"));
    return lignes;
}

// What a quote or an order turns into --------------------------------------------------------------------------

Suite suite(DatabaseWorker& db, const Value& numero, std::string_view type_cible, bool ensemble) {
    const auto lignes = lire(db, numero);
    const bool facture = est_facture(type_cible);
    // Delivered goods that wait for an invoice matter just when an invoice is being made; for any
    // other target this is 0.
    const auto livree = [&](const Ligne& l) { return facture ? l.livree_a_facturer() : 0; };
    // By default an invoice bills delivered goods first and leaves the others for later;
    // `ensemble` asks for both at once.
    const bool livrees = !ensemble && std::ranges::any_of(lignes, [&](const Ligne& l) { return livree(l) > 0; });
    // When the document holds no goods at all, its services may go on a note; otherwise they stay
    // off a note made from an invoice.
    const bool services = std::ranges::none_of(lignes, [](const Ligne& l) { return l.ligne.vrai("marchandise"); });
    Suite suite;
    for (const Ligne& l : lignes) {
        const std::int64_t id = l.ligne.entier("id");
        if (est_facture(l.ligne.texte("passee_par"))) {
            if ((services || l.ligne.vrai("marchandise")) && l.a_livrer() > 0) suite.parts.push_back({id, l.a_livrer(), true});
            continue;
        }
        if (!l.ligne.est_vide("ligne_origine_id")) continue;  // of a note: what it comes from is invoiced
        for (const Prise& p : l.prises) {
            if (p.ligne_id == id) continue;  // its own
            if (!std::ranges::count(suite.par, p.numero)) suite.par.push_back(p.numero);
            suite.pris += p.quantite;
        }
        // Delivered and undelivered quantities become separate parts, told apart by the flag. With
        // 10 ordered, 6 delivered and none invoiced, an invoice with `ensemble` gets 6 marked
        // true, then 10 - 6 = 4 marked false.
        if (livree(l) > 0) suite.parts.push_back({id, livree(l), true});
        if (livrees && l.ligne.vrai("marchandise")) continue;  // no note has to name a service
        if (const double autre = reste((facture ? l.a_facturer() : l.a_livrer()) - livree(l)); autre > 0)
            suite.parts.push_back({id, autre, false});
    }
    // The order of the tests matters: without an earlier follower the whole is on offer, then
    // delivered goods take precedence, and an empty list of parts means that all was taken
    // already. In that last case the full quantities are offered a second time.
    suite.quoi = suite.par.empty() ? Suite::TOUT : livrees ? Suite::LIVREE : suite.parts.empty() ? Suite::ENCORE : Suite::RESTE;
    if (suite.quoi == Suite::ENCORE)
        for (const Ligne& l : lignes) suite.parts.push_back({l.ligne.entier("id"), l.quantite(), false});
    return suite;
}

// Writing what comes from other documents ----------------------------------------------------------------------

std::set<std::string> origines(DatabaseWorker& db, const Value& numero) {
    // Documents that the lines of this one come from, which are those to hand to suivre() once it
    // has changed. Lines without an origin drop out through the join.
    std::set<std::string> documents;
    for (const Row& o : db.fetch_all("SELECT DISTINCT o.document_numero FROM lignes_documents l JOIN lignes_documents o ON"
                                     " o.id = l.ligne_origine_id WHERE l.document_numero = ?",
                                     {numero}))
        documents.insert(o.texte("document_numero"));
    return documents;
}

void tenir(DatabaseWorker& db, const std::set<std::string>& documents) {
    // The set is sorted, so the documents are gone through in the same order whoever calls.
    for (const std::string& numero : documents) db.tenir("entetes_documents", "statut", "numero = ?", {numero});
}

std::map<std::int64_t, Livree> livrees(DatabaseWorker& db, const std::set<std::int64_t>& lignes) {
    std::map<std::int64_t, Livree> quantites;
    // An empty list would give an empty IN ().
    if (lignes.empty()) return quantites;
    // The outer joins keep a line that nothing was taken from, with 0. Takings are summed in base
    // units, a coefficient of 0 or null counting as 1, then divided by the coefficient of the
    // origin: 24 bottles taken from a line in crates of 12 give 2.
    for (const Row& l :
         db.fetch_all(std::string("SELECT o.id, o.coefficient_stock, CASE WHEN d.statut = 'ANNULE' OR (d.archive = 1 AND"
                                  " d.type_document NOT LIKE 'FACTURE_%') THEN 1 ELSE 0 END AS arretee, SUM(CASE WHEN ") +
                          COMPTE +
                          " THEN l.quantite_livree * COALESCE(NULLIF(l.coefficient_stock, 0), 1) ELSE 0 END) AS livree"
                          " FROM lignes_documents o JOIN entetes_documents d ON d.numero = o.document_numero"
                          " LEFT JOIN lignes_documents l ON l.ligne_origine_id = o.id"
                          " LEFT JOIN entetes_documents e ON e.numero = l.document_numero WHERE o.id IN (" +
                          marques(lignes.size()) + ") GROUP BY o.id, o.coefficient_stock, d.statut, d.archive, d.type_document",
                      Params(lignes.begin(), lignes.end())))
        quantites.emplace(l.entier("id"), Livree{l.reel("livree") / coefficient_stocke(l), l.vrai("arretee")});
    return quantites;
}

namespace {

// Throws when what was taken from this line no longer fits. `par` is the document being written:
// refusals name another one where possible, and returns are checked just when it gives something
// back itself.
void exiger(const Ligne& l, std::string_view par) {
    double livree = 0, facturee = 0, rendue = 0, par_lui = 0;  // by notes; without moving them
    double suivie = 0;                                         // by notes written after the invoice that has moved them
    std::string facture, bon;                                  // who took them before `par`, if anybody did
    // A document other than `par` replaces the name found so far, while `par` is kept only for
    // want of another; the user is thus pointed to what stands in the way.
    const auto nommer = [&](std::string& autre, const Prise& p) {
        if (p.numero != par || autre.empty()) autre = p.numero;
    };
    for (const Prise& p : l.prises) {
        if (est_bon(p.type_document)) livree += p.livree;
        if (est_bon(p.type_document) && p.quantite > p.livree) suivie += p.quantite - p.livree, nommer(bon, p);
        if (est_facture(p.type_document) && p.quantite > p.livree) facturee += p.quantite - p.livree, nommer(facture, p);
        if (est_retour(p.type_document)) rendue += p.quantite, par_lui += p.numero == par ? p.quantite : 0;
    }
    // An invoice that moved nothing needs notes behind it. If a note of 10 is cancelled while its
    // invoice of 10 stands, 10 > 0 and the change is refused.
    if (facturee > livree + INFIME) refuser_facturee(l.ligne["designation"], facture);
    // The reverse case: the invoice moved the goods, and its line can't fall below what later
    // notes have listed.
    if (suivie > l.ligne.reel("quantite_livree") + INFIME) refuser_suivie(l.ligne["document_numero"], bon);
    // What is announced as possible is what was left before `par`. Of 10 sold, with 7 returned
    // earlier and 5 now, that is 10 - 12 + 5 = 3.
    if (par_lui > 0 && rendue > l.quantite() + INFIME) refuser_rendu(l.ligne, l.quantite() - rendue + par_lui, par_lui);
}

/// Nothing is awaited of this order any more.
bool est_close(const Row& entete) {
    const std::string statut = entete.texte("statut");
    return statut == "TRANSFORME" || statut == "LIVRE" || statut == "ANNULE";
}

/// The order says on its lines what was delivered and invoiced.
void ecrire_commande(DatabaseWorker& db, const Row& entete, const std::vector<Ligne>& lignes) {
    std::vector<std::pair<Row, Value>> changes;
    std::set<std::string> articles;
    // Lines that already say so are left alone, which avoids needless writes. Changes are gathered
    // first because all articles concerned go to lots_service::retenir() before the first line is
    // updated.
    const auto dire = [&](const Row& ligne, double livree, double facturee) {
        if (std::abs(ligne.reel("quantite_livree") - livree) <= INFIME &&
            std::abs(ligne.reel("quantite_facturee") - facturee) <= INFIME)
            return;
        changes.push_back({{{"quantite_livree", arrondi(livree, 6)}, {"quantite_facturee", arrondi(facturee, 6)}}, ligne["id"]});
        if (!ligne.est_vide("depot_code")) articles.insert(ligne.texte("article_code"));
    };
    for (const Ligne& l : lignes) {
        dire(l.ligne, l.livree(), l.facturee());
        for (const Row& c : l.composants) {
            // Components advance in proportion to their kit: 6 ordered for 2 kits make 3 per kit,
            // so 1 kit delivered gives 3. A kit of quantity 0 gives 0 instead of dividing by it.
            const double par_kit = l.quantite() > 0 ? c.reel("quantite_commandee") / l.quantite() : 0;
            dire(c, l.livree() * par_kit, l.facturee() * par_kit);
        }
    }
    lots_service::retenir(db, articles);
    for (const auto& [change, id] : changes) db.update("lignes_documents", change, "id = ?", {id});

    // Something must have been invoiced too; otherwise an order without lines, or with quantities
    // of 0, would count as finished.
    const bool finie = std::ranges::none_of(lignes, [](const Ligne& l) { return l.a_facturer() > 0; }) &&
                       std::ranges::any_of(lignes, [](const Ligne& l) { return l.facturee() > 0; });
    // The status is written just when the order passes from open to closed or back. One that is
    // LIVRE and fully invoiced keeps its status, while a closed one with something left to invoice
    // returns to SAISI, even after it was cancelled.
    if (est_close(entete) != finie)
        db.update("entetes_documents",
                  {{"statut", finie ? "TRANSFORME" : "SAISI"},
                   {"montant_restant",
                    Devise(db).arrondir(entete.reel("total_ttc")) - entete.reel("montant_regle")},  // none when it was cancelled
                   {"date_modification", db.maintenant_serveur()}},
                  "id = ?", {entete["id"]});
}

/// Goods cost what their invoice says, though they came before it with a note. The first that came are invoiced first.
bool ecrire_couts(DatabaseWorker& db, const std::vector<Prise>& prises) {
    // Says whether any price changed, so that suivre() refreshes the average cost a single time at
    // the end.
    bool change = false;
    std::vector<std::pair<double, double>> factures;  // invoiced without having moved, and at what price
    for (const Prise& p : prises)
        if (est_facture(p.type_document) && p.quantite > p.livree + INFIME) factures.emplace_back(p.quantite - p.livree, p.prix);
    // The iterator is shared by all notes: what one note leaves of an invoice goes to the next, in
    // the order of the takings.
    auto facture = factures.begin();
    for (const Prise& bon : prises) {
        if (!est_bon(bon.type_document) || bon.livree <= INFIME) continue;
        double reste = bon.livree, valeur = 0;
        while (reste > INFIME && facture != factures.end()) {
            const double part = std::min(reste, facture->first);
            valeur += part * facture->second;
            reste -= part;
            if ((facture->first -= part) <= INFIME) ++facture;
        }
        // What no invoice covers yet keeps the price of the note. For 10 received at 5, of which 6
        // are invoiced at 4, this is (24 + 4 * 5) / 10 = 4.4.
        const double prix = (valeur + reste * bon.prix) / bon.livree;
        // Null means that the note's own price holds, which also clears an earlier correction once
        // its invoice is gone. Multiplying by `unites` goes back from the unit of the origin to
        // that of the note's line.
        const Value voulu = std::abs(prix - bon.prix) < 1e-4 ? Value() : Value(arrondi(prix * bon.unites, 4));
        if (voulu == bon.facturee ||
            (!voulu.est_null() && !bon.facturee.est_null() && std::abs(voulu.reel() - bon.facturee.reel()) < 1e-4))
            continue;
        db.update("lignes_documents", {{"prix_facture_ht", voulu}}, "id = ?", {bon.ligne_id});
        change = true;
    }
    return change;
}

/// On a line `l` of a note: something that it has moved is not billed. Of what notes have delivered of an order, the first that
/// left is billed first.
const std::string A_FACTURER =
    "l.article_code IS NOT NULL AND +l.ligne_parent_id IS NULL AND l.quantite_livree > 0 AND"
    " CASE WHEN l.ligne_origine_id IS NULL THEN l.quantite_livree * l.coefficient_stock ELSE 0 END +"
    " COALESCE((SELECT SUM((s.quantite_livree - CASE WHEN d.type_document LIKE 'FACTURE_%' THEN s.quantite_commandee ELSE 0 END)"
    " * s.coefficient_stock) FROM lignes_documents s JOIN entetes_documents d ON d.numero = s.document_numero"
    " WHERE s.ligne_origine_id = COALESCE(l.ligne_origine_id, l.id) AND d.statut <> 'ANNULE' AND d.deleted = 0"
    " AND (s.id <= l.id OR d.type_document LIKE 'FACTURE_%')), 0) > 0.00001";

/// Notes say whether they are billed.
void marquer(DatabaseWorker& db, const Params& bons) {
    if (bons.empty()) return;
    // Ids are sorted by the flag they need, so at most two updates are sent. As an example of
    // A_FACTURER, take notes of 6 then 4 on one order and an invoice of 6 that moved nothing: the
    // first note comes to 6 - 6 = 0 and is billed, the second to 6 + 4 - 6 = 4 and is not.
    Params changes[2];
    for (const Row& b :
         db.fetch_all("SELECT e.id, e.deja_facture, CASE WHEN EXISTS (SELECT 1 FROM lignes_documents l WHERE l.document_numero ="
                      " e.numero AND " +
                          A_FACTURER + ") THEN 0 ELSE 1 END AS facture FROM entetes_documents e WHERE e.numero IN (" +
                          marques(bons.size()) + ")",
                      bons))
        if (b.vrai("facture") != b.vrai("deja_facture")) changes[b.vrai("facture")].push_back(b["id"]);
    for (const int facture : {0, 1})
        if (const Params& ids = changes[facture]; !ids.empty())
            db.update("entetes_documents", {{"deja_facture", facture}}, "id IN (" + marques(ids.size()) + ")", ids);
}

}  // namespace

void rattraper_bons(DatabaseWorker& db) {
    constexpr std::size_t ENSEMBLE = 500;
    const ActeLibre acte;
    const lecture_entiere::Permise permise;
    Params bons;
    // The numbers are read to the end before the first update, so nothing is written while the
    // table is being gone through.
    db.parcourir(
        "SELECT numero FROM entetes_documents WHERE type_document IN ('BON_LIVRAISON_CLI', 'BON_RECEPTION')"
        " AND statut <> 'ANNULE' AND archive = 0",
        {}, [&](const Row& b) {
            bons.push_back(b.valeur(0));
            return true;
        });
    // Each slice has its own bloc and its own list of parameters, which keeps both bounded; the
    // last slice may be shorter.
    for (std::size_t debut = 0; debut < bons.size(); debut += ENSEMBLE)
        db.bloc([&] {
            marquer(db, {bons.begin() + std::ptrdiff_t(debut),
                         bons.begin() + std::ptrdiff_t(std::min(bons.size(), debut + ENSEMBLE))});
        });
}

// Brings the origin documents in line after `par` has changed. exiger() may throw when earlier
// documents of the set are already written, so the caller has to run this in a transaction that
// can be undone as a whole.
void suivre(DatabaseWorker& db, const std::set<std::string>& documents, std::string_view par) {
    std::vector<Question> toutes;
    const auto entete_de = [&](const std::string& numero) {
        return db.table("entetes_documents").where("numero", "=", numero).limit(1).question();
    };
    for (const std::string& numero : documents) {
        toutes.push_back(entete_de(numero));
        std::ranges::move(questions(numero), std::back_inserter(toutes));
    }
    // The loop below puts the same questions again through the same two functions; changing one
    // side alone would make the announced questions differ from those asked.
    db.prevoir(toutes);
    bool couts = false;
    std::set<std::string> bons;
    for (const std::string& numero : documents) {
        const auto entete = db.fetch_one(entete_de(numero));
        if (!entete) continue;
        const auto lignes = lire(db, numero);
        for (const Ligne& l : lignes) {
            exiger(l, par);
            for (const Prise& p : l.prises)
                if (est_bon(p.type_document)) bons.insert(p.numero);
            // ecrire_couts() stands on the left of the || on purpose: the other way round, it
            // would be skipped for all lines after the first change.
            if (entete->texte("sens") == nom_sens(Sens::ACHAT)) couts = ecrire_couts(db, l.prises) || couts;
        }
        // Of one that was cancelled, what a note has delivered waits for another invoice.
        if (types_documents::est_commande(entete->texte("type_document")) && !entete->vrai("archive") &&
            (entete->texte("statut") != "ANNULE" ||
             std::ranges::any_of(lignes, [](const Ligne& l) { return l.livree_a_facturer() > 0; })))
            ecrire_commande(db, *entete, lignes);
    }
    // Done once all documents are through, because one note may deliver for several of them.
    marquer(db, {bons.begin(), bons.end()});
    if (couts) cout_moyen::remettre_a_jour(db);
}

Reservees reservees(DatabaseWorker& db, const std::set<std::int64_t>& lignes) {
    Reservees tenues;
    if (lignes.empty()) return tenues;
    const std::string parmi = " IN (" + marques(lignes.size()) + ")";
    // The ids are bound twice, once for the lines themselves and once for the components of kits
    // among them.
    Params ids(lignes.begin(), lignes.end());
    ids.insert(ids.end(), lignes.begin(), lignes.end());
    for (const Row& l : db.fetch_all("SELECT l.article_code, l.depot_code, l.quantite_commandee - l.quantite_livree AS reste,"
                                     " l.coefficient_stock FROM lignes_documents l JOIN entetes_documents e ON e.numero ="
                                     " l.document_numero WHERE (l.id" +
                                         parmi + " OR l.ligne_parent_id" + parmi +
                                         ") AND e.sens = 'VENTE' AND e.impact_stock_reserve_ou_commande = 1"
                                         " AND l.quantite_commandee > l.quantite_livree AND l.depot_code IS NOT NULL",
                                     ids))
        tenues[{l.texte("article_code"), l.texte("depot_code")}] += l.reel("reste") * coefficient_stocke(l);
    return tenues;
}

// Old documents ------------------------------------------------------------------------------------------------

namespace {

struct Ancienne {
    Row ligne;
    double prise = 0, livree = 0;  // by invoices and what gives back, and by notes; in base units
    double a_facturer = 0;         // by notes, without an invoice yet

    // Notes and invoices use up a line separately, as the same goods are first delivered and then
    // invoiced. The result can be negative.
    double reste(bool bon) const { return ligne.reel("quantite_commandee") * coefficient_stocke(ligne) - (bon ? livree : prise); }
    double prix() const { return ligne.reel("prix_net_ht") / coefficient_stocke(ligne); }
};

/// The line that this one came from, among those of the document that its own one names; null when there is a doubt.
Ancienne* trouver(std::vector<Ancienne>& origines, const Row& ligne, const std::string& type) {
    // The pointers lead into `origines`, which must not grow while one is in use.
    std::vector<Ancienne*> possibles;
    for (Ancienne& o : origines)
        if (o.ligne["article_code"] == ligne["article_code"] &&
            (!ligne.est_vide("article_code") || o.ligne["designation"] == ligne["designation"]))
            possibles.push_back(&o);
    if (possibles.size() > 1) {
        // Prices are compared per base unit, so a crate of 12 at 24 matches a bottle at 2. A sole
        // candidate is taken at any price. Among several with no price in common, a note or an
        // invoice keeps them all, while a return or a credit gets none.
        auto meme_prix = possibles;
        std::erase_if(meme_prix,
                      [prix = Ancienne{ligne}.prix()](const Ancienne* o) { return std::abs(o->prix() - prix) > 0.01; });
        // Goods are the same at any price; money that was given back is not.
        if (!meme_prix.empty() || !(est_bon(type) || est_facture(type))) possibles = std::move(meme_prix);
    }
    if (possibles.empty()) return nullptr;
    // The first line with something left wins, even if it is less than needed; when all are used
    // up, the first is taken so that the link is not lost.
    const auto libre = std::ranges::find_if(possibles, [&](const Ancienne* o) { return o->reste(est_bon(type)) > INFIME; });
    return libre == possibles.end() ? possibles.front() : *libre;
}

/// Gives those of these documents that something was found to come from.
std::set<std::string> rattacher(DatabaseWorker& db, const Params& documents) {
    std::set<std::string> trouves;
    std::map<std::string, std::vector<Ancienne>> origines;
    const std::string parmi = marques(documents.size());
    for (Row& l : db.fetch_all("SELECT l.id, l.document_numero, l.article_code, l.designation, l.quantite_commandee,"
                               " l.coefficient_stock, l.prix_net_ht, e.type_document FROM lignes_documents l JOIN"
                               " entetes_documents e ON e.numero = l.document_numero WHERE l.document_numero IN (" +
                                   parmi + ") AND " + ORDINAIRE + " ORDER BY l.numero_ligne, l.id",
                               documents))
        origines[l.texte("document_numero")].push_back({std::move(l)});
    // Notes first: invoices bill what they have delivered.
    for (const Row& l : db.fetch_all("SELECT l.id, l.article_code, l.designation, l.quantite_commandee, l.coefficient_stock,"
                                     " l.prix_net_ht, e.type_document, e.impact_stock, e.document_origine_numero FROM"
                                     " entetes_documents e JOIN lignes_documents l ON l.document_numero = e.numero"
                                     " WHERE e.document_origine_numero IN (" +
                                         parmi + ") AND +l.ligne_origine_id IS NULL AND " + ORDINAIRE + " AND " + COMPTE +
                                         " ORDER BY CASE WHEN e.type_document LIKE 'BON_%' THEN 0 ELSE 1 END, l.id",
                                     documents)) {
        const std::string type = l.texte("type_document");
        // A document whose lines were not read gets an empty list here and is skipped. All lines
        // in a list belong to one document, so the first gives the type for all.
        auto& lignes = origines[l.texte("document_origine_numero")];
        if (lignes.empty() || !donne(lignes.front().ligne.texte("type_document"), type)) continue;
        Ancienne* origine = trouver(lignes, l, type);
        if (!origine) continue;
        Row change = {{"ligne_origine_id", origine->ligne["id"]}};
        const double quantite = l.reel("quantite_commandee") * coefficient_stocke(l);
        if (est_bon(type)) {
            origine->livree += quantite;
            origine->a_facturer += quantite;
        } else {
            origine->prise += quantite;
            // The invoice bills goods that notes already delivered, so it must not count as
            // delivering them: with a note and an invoice of 10 each, livree() would otherwise
            // reach 20. When notes do not cover the quantity, the line is left as it was.
            if (est_facture(type) && !l.vrai("impact_stock") && origine->a_facturer > quantite - INFIME) {
                origine->a_facturer -= quantite;
                change.mettre("quantite_livree", 0);
            }
        }
        db.update("lignes_documents", change, "id = ?", {l["id"]});
        trouves.insert(l.texte("document_origine_numero"));
    }
    return trouves;
}

}  // namespace

void rattacher_anciennes(DatabaseWorker& db) {
    constexpr std::size_t ENSEMBLE = 200;
    const ActeLibre acte;
    const lecture_entiere::Permise permise;
    Params documents;
    db.parcourir("SELECT DISTINCT document_origine_numero FROM entetes_documents WHERE document_origine_numero <> ''", {},
                 [&](const Row& l) {
                     documents.push_back(l.valeur(0));
                     return true;
                 });
    // Origins are distinct, so all that follows one document is handled in a single slice; the
    // running quantities in rattacher() depend on this.
    for (auto debut = documents.begin(); debut != documents.end();) {
        const auto fin = debut + std::min<std::ptrdiff_t>(ENSEMBLE, documents.end() - debut);
        const LecturesGroupees ensemble(db);
        db.bloc([&] {
            // Links are written first, since lire() finds the takings of an order through them.
            const auto trouves = rattacher(db, {debut, fin});
            // An order that is closed reserves nothing any more, whatever was left of it.
            for (const Row& commande : db.find_in("entetes_documents", "numero", Params(trouves.begin(), trouves.end())))
                if (commande.vrai("impact_stock_reserve_ou_commande") && !commande.vrai("archive") && !est_close(commande))
                    ecrire_commande(db, commande, lire(db, commande["numero"]));
        });
        debut = fin;
    }
}

}  // namespace restes

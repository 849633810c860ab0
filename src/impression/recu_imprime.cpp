/*
 * Reads one payment by its number and turns it into the finished texts of a receipt, so that the
 * drawing code needs no database. The row of the payment gives the direction of the money, which
 * picks the wording from SENS, and the type and id of the other party, which lead details_tiers to
 * the right table. Fields that depend on others are filled once the structure exists: notes,
 * nature, currency, then the amount in words. The settled documents come last, from a query of
 * their own.
 */
#include "impression/recu_imprime.h"

#include "base/dates.h"
#include "base/textes.h"
#include "db/database_worker.h"
#include "impression/document_imprime.h"
#include "impression/lettres.h"
#include "impression/pieces_pdf.h"
#include "impression/societe_imprimee.h"
#include "modules/reglements_model.h"
#include "services/donnees/jeu_demo.h"
#include "utils/langues.h"

namespace {

// The wording for one direction of the money. The texts are only marked for translation here;
// charger_recu translates them when it loads a receipt.
struct Libelles {
    std::string_view code;
    const char *titre, *tiers, *gauche, *droite;
};
// The last entry, with its empty code, serves any direction that isn't listed, so it has to stay
// last.
constexpr Libelles SENS[] = {
    {"ENCAISSEMENT", a_traduire("REÇU DE PAIEMENT"), a_traduire("Reçu de"), a_traduire("Le payeur"),
     a_traduire("Pour la société (caisse)")},
    {"DECAISSEMENT", a_traduire("PIÈCE DE PAIEMENT"), a_traduire("Payé à"), a_traduire("Pour la société (caisse)"),
     a_traduire("Le bénéficiaire")},
    {"", a_traduire("REÇU DE PAIEMENT"), a_traduire("Tiers"), a_traduire("Le payeur"), a_traduire("Pour la société")},
};

// The keys are in capitals because details_tiers raises tiers_type to capitals before it searches.
constexpr std::pair<std::string_view, const char*> TABLES[] = {
    {"CLIENT", "clients"}, {"FOURNISSEUR", "fournisseurs"}, {"EMPLOYE", "employes"}};

std::string premier_present(const Row& row, std::initializer_list<const char*> colonnes) {
    for (const char* colonne : colonnes)
        if (!row.est_vide(colonne)) return row.texte(colonne);
    return {};
}

// Expects the status in capitals. Any other status gives an empty text, for which the generator
// draws no watermark.
std::string filigrane(std::string_view statut) {
    return statut == "ANNULE" ? "ANNULÉ" : statut == "REFUSE" ? "REFUSÉ" : "";
}

std::vector<std::string> details_tiers(DatabaseWorker& db, const Row& reglement) {
    const auto* table =
        std::ranges::find(TABLES, majuscules(reglement.texte("tiers_type")), &std::pair<std::string_view, const char*>::first);
    if (table == std::end(TABLES) || reglement.est_vide("tiers_id")) return {};
    // A table name can't be a bound parameter, so it is joined into the query; it comes from
    // TABLES, never from the row, and the id is bound.
    const auto tiers = db.fetch_one("SELECT * FROM " + std::string(table->second) + " WHERE id = ?", {reglement["tiers_id"]});
    if (!tiers) return {};
    std::vector<std::string> adresse;
    for (const char* colonne : {"adresse_ligne1", "quartier", "ville", "pays"})
        if (!tiers->est_vide(colonne)) adresse.push_back(tiers->texte(colonne));
    std::vector<std::string> details;
    if (!adresse.empty()) details.push_back(joindre(adresse, " — "));
    if (const auto tel = premier_present(*tiers, {"telephone1", "mobile", "telephone2"}); !tel.empty())
        details.push_back(tr_impression("Tél : {tel}", {{"tel", tel}}));
    if (!tiers->est_vide("numero_contribuable")) details.push_back("NIF : " + tiers->texte("numero_contribuable"));
    return details;
}

}  // namespace

RecuImprime charger_recu(DatabaseWorker& db, const std::string& numero) {
    // The LEFT JOIN keeps a payment whose mode has no entry in modes_paiement; its code is then
    // printed instead of a label.
    const auto r = db.fetch_one(
        "SELECT r.*, m.libelle AS mode_libelle FROM reglements r"
        " LEFT JOIN modes_paiement m ON m.code = r.mode_paiement_code WHERE r.numero = ?",
        {numero});
    if (!r) throw PieceIntrouvable(tr("Paiement introuvable."));

    // A payment without a direction counts as money received. One with an unknown code, say
    // "AUTRE", finds nothing in SENS and gets the neutral heading "Tiers".
    const std::string code_sens = r->est_vide("sens") ? "ENCAISSEMENT" : majuscules(r->texte("sens"));
    const Libelles* sens = std::ranges::find(SENS, code_sens, &Libelles::code);
    if (sens == std::end(SENS)) sens = std::end(SENS) - 1;
    const std::string statut = majuscules(r->texte("statut"));
    const std::string libelle = reglements_model::libelle_statut(Row{{"sens", code_sens}, {"statut", statut}});

    RecuImprime recu{.societe = lire_societe(db),
                     .titre = tr_impression(sens->titre),
                     .numero = numero,
                     .date = fmt_date(r->texte("date_reglement")),
                     .date_valeur = fmt_date(r->texte("date_valeur")),
                     .nature = tr_impression(reglements_model::libelle_type(r->texte("type_reglement"))),
                     // Who gave his money waits for nothing: it only settles nothing yet.
                     .statut = statut == "EN_ATTENTE" ? "" : tr_impression(libelle),
                     .mode = tr_libelle_impression(premier_present(*r, {"mode_libelle", "mode_paiement_code"})),
                     .reference = r->texte("reference_paiement"),
                     .banque = r->texte("banque_nom"),
                     .tiers_titre = tr_impression(sens->tiers),
                     .tiers_nom = r->est_vide("tiers_nom") ? "—" : r->texte("tiers_nom"),
                     .tiers_details = details_tiers(db, *r),
                     .montant = r->reel("montant"),
                     .applique = r->reel("montant_applique"),
                     .notes = std::string(rogner(r->texte("notes"))),
                     .filigrane = filigrane(statut),
                     .signataire_gauche = tr_impression(sens->gauche),
                     .signataire_droit = tr_impression(sens->droite)};
    // Has to come before the test on "Dépense", which reads the notes as they will be printed.
    if (jeu_demo::est_marque(recu.notes)) recu.notes.clear();
    if (r->texte("type_reglement") == "AUTRE" && recu.notes.starts_with("Dépense"))
        recu.nature = tr_impression("Paiement dépense");
    // Without a symbol of the company the default "FCFA" stays. The currency must be settled
    // before the next step, which writes it into the amount in words.
    if (!recu.societe.est_vide("devise_symbole")) recu.devise = recu.societe.texte("devise_symbole");
    recu.lettres = lettres::montant(recu.montant, recu.devise);

    // An allocation whose document has no header is kept by the LEFT JOIN, and shows the date of
    // the allocation instead of the document's.
    for (const Row& a :
         db.fetch_all("SELECT a.document_numero, a.montant_affecte, a.date_affectation, d.type_document, d.date_document"
                      " FROM affectations_reglements a LEFT JOIN entetes_documents d ON d.numero = a.document_numero"
                      " WHERE a.reglement_numero = ? ORDER BY a.date_affectation, a.document_numero",
                      {numero}))
        recu.affectations.push_back({.document = a.texte("document_numero"),
                                     .type = titre_imprime(a.texte("type_document")),
                                     .date = fmt_date(premier_present(a, {"date_document", "date_affectation"})),
                                     .montant = a.reel("montant_affecte")});
    return recu;
}

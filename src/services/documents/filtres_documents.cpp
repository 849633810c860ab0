/*
 * Builds the conditions that narrow a list of documents: tabs by type, payment states, and
 * periods. A tab carries its SQL text with bare `?` marks, each standing for today's date, which
 * `filtrer()` supplies when the tab is applied. The search starts from `perimetre()`, whose type
 * criterion `filtrer()` reads back to tell clients from suppliers, so the two go together.
 */
#include "services/documents/filtres_documents.h"

#include "base/dates.h"
#include "base/textes.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "services/documents/documents_service.h"
#include "services/droits/rbac.h"
#include "utils/langues.h"

namespace filtres_documents {

std::vector<Onglet> onglets(DatabaseWorker& db, std::string_view type_document) {
    // The first tab has an empty condition and filters nothing; a type that no branch below
    // recognises gets this tab alone.
    std::vector<Onglet> onglets = {{a_traduire("Toutes"), {}}};
    // The tabs rest on whether a document that is not cancelled came from the quote. Such a quote
    // counts as transformed even when its date has passed, and a cancelled one is listed with the
    // expired. On its last day a quote still waits, because only a date before today has run out.
    if (type_document == "DEVIS_PROFORMA") {
        // A quote that was agreed waits until something comes from it.
        const std::string suivi =
            "EXISTS (SELECT 1 FROM entetes_documents o WHERE o.document_origine_numero = "
            "entetes_documents.numero AND o.statut <> 'ANNULE' AND o.type_document IN ('" +
            joindre(documents_service::cibles_transformation(type_document), "', '") + "'))";
        const std::string perime = "date_validite < ?";
        onglets.front().libelle = a_traduire("Tous");
        onglets.push_back({a_traduire("En attente"), "(statut IN ('BROUILLON', 'SAISI', 'EMIS', 'VALIDE') AND NOT " + suivi +
                                                         " AND (date_validite IS NULL OR NOT " + perime + "))"});
        onglets.push_back({a_traduire("Transformés"), "(statut <> 'ANNULE' AND " + suivi + ")"});
        onglets.push_back({a_traduire("Expirés"), "(statut = 'ANNULE' OR (" + perime + " AND NOT " + suivi + "))"});
    } else if (types_documents::est_commande(type_document)) {
        onglets.push_back({a_traduire("À traiter"), "statut IN ('SAISI', 'VALIDE')"});
        onglets.push_back({a_traduire("Transformées"), "(statut = 'TRANSFORME' OR statut = 'LIVRE')"});
        onglets.push_back({a_traduire("Annulées"), "statut = 'ANNULE'"});
    } else if (types_documents::est_bon(type_document)) {
        onglets.front().libelle = a_traduire("Tous");
        onglets.push_back({a_traduire("À facturer"), "deja_facture = 0 AND statut NOT IN ('BROUILLON', 'ANNULE')"});
        onglets.push_back({a_traduire("Facturés"), "deja_facture = 1 AND statut <> 'ANNULE'"});
    } else if (types_documents::accepte_reglement(db, type_document)) {
        // The parenthesis opened here is closed by each tab that uses the text, so that "En
        // retard" can add its own condition inside.
        const std::string due = "(" + reste_a_payer::condition();
        const bool avoir = reste_a_payer::rend_l_argent(type_document);
        if (avoir) onglets.front().libelle = a_traduire("Tous");
        onglets.push_back({avoir ? a_traduire("Non réglés") : a_traduire("Non réglées"), due + ")"});
        // Without a due date, the date of the document counts. Credit notes do not get this tab.
        if (!avoir) onglets.push_back({a_traduire("En retard"), due + " AND COALESCE(date_echeance, date_document) < ?)"});
    }
    return onglets;
}

const std::vector<Onglet>& etats_reglement() {
    static const std::string payable = " AND type_document IN (SELECT code FROM types_documents WHERE accept_payment = 1)",
                             du = reste_a_payer::condition() + payable;
    // Of a total of 100, a remainder of 60 is partial, while 99.6 still counts as unpaid because
    // 99.6 + 0.5 reaches the total.
    static const std::vector<Onglet> etats = {
        {a_traduire("Tous"), {}},
        {a_traduire("Réglé"), reste_a_payer::comptes() + payable + " AND NOT (" + reste_a_payer::condition() + ")"},
        // Half a coin is what the total was rounded by.
        {a_traduire("Partiel"), du + " AND montant_restant + 0.5 < total_ttc"},
        {a_traduire("Impayé"), du + " AND montant_restant + 0.5 >= total_ttc"}};
    return etats;
}

const std::vector<std::string>& periodes() {
    static const std::vector<std::string> noms = {a_traduire("Toutes périodes"), a_traduire("Ce mois"),
                                                  a_traduire("Mois précédent"), a_traduire("Ce trimestre"),
                                                  a_traduire("Cette année")};
    return noms;
}

modeles::Recherche perimetre(std::string_view type_document) {
    return limiter_aux_permis("entetes_documents", {.criteres = {{"type_document", type_document}, {"archive", 0}}});
}

void filtrer(modeles::Recherche& recherche, const Filtre& filtre) {
    // One date is bound for each question mark in the text, so a tab must not contain that
    // character for any other purpose.
    if (!filtre.onglet.empty())
        recherche.et(filtre.onglet, Params(static_cast<std::size_t>(std::ranges::count(filtre.onglet, '?')), aujourdhui()));
    if (filtre.tiers_id)  // with the kind of the party, as their index has it
        recherche.criteres
            .mettre("tiers_type",
                    types_documents::est_vente(recherche.criteres.texte("type_document")) ? "CLIENT" : "FOURNISSEUR")
            .mettre("tiers_id", filtre.tiers_id);
    if (!filtre.commercial_code.empty()) recherche.criteres.mettre("commercial_code", filtre.commercial_code);
    if (filtre.periode == TOUTES) return;
    Date debut = Date::aujourdhui();
    // Set before any month is added or removed, so that a 31st cannot fall in a month that is too
    // short.
    debut.jour = 1;
    // Length of the window in months. Its end is the first day after it and is excluded.
    int mois = 1;
    if (filtre.periode == MOIS_PRECEDENT) debut = debut.plus_mois(-1);
    // Integer division finds the first month of the quarter: August gives (8 - 1) / 3 * 3 + 1 = 7,
    // so the window runs from 1 July up to 1 October.
    if (filtre.periode == CE_TRIMESTRE) debut.mois = (debut.mois - 1) / 3 * 3 + 1, mois = 3;
    if (filtre.periode == CETTE_ANNEE) debut.mois = 1, mois = 12;
    // A day may be stored with its time.
    recherche.et("date_document >= ? AND date_document < ?", {debut.texte(), debut.plus_mois(mois).texte()});
}

}  // namespace filtres_documents

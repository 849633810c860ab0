#include "impression/document_imprime.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/database_worker.h"
#include "impression/lettres.h"
#include "impression/pieces_pdf.h"
#include "impression/societe_imprimee.h"

namespace {

struct Intitule {
    std::string_view type;
    const char *titre, *arrete;
};
constexpr const char* FACTURE = a_traduire("Arrêté la présente facture à la somme de :");
constexpr const char* DEVIS = a_traduire("Arrêté le présent devis à la somme de :");
constexpr const char* LIVRAISON = a_traduire("Arrêté le présent bon de livraison à la somme de :");
constexpr const char* RECEPTION = a_traduire("Arrêté le présent bon de réception à la somme de :");
constexpr const char* COMMANDE = a_traduire("Arrêté le présent bon de commande à la somme de :");
constexpr const char* RETOUR = a_traduire("Arrêté le présent retour à la somme de :");
constexpr const char* AVOIR = a_traduire("Arrêté le présent avoir à la somme de :");
constexpr const char* DOCUMENT = a_traduire("Arrêté le présent document à la somme de :");

constexpr Intitule INTITULES[] = {
    {"FACTURE_VENTE", a_traduire("FACTURE DE VENTE"), FACTURE},
    {"FACTURE_ACHAT", a_traduire("FACTURE D'ACHAT"), FACTURE},
    {"DEVIS_PROFORMA", a_traduire("DEVIS / PROFORMA"), DEVIS},
    {"BON_LIVRAISON_CLI", a_traduire("BON DE LIVRAISON"), LIVRAISON},
    {"BON_RECEPTION", a_traduire("BON DE RÉCEPTION"), RECEPTION},
    {"BON_COMMANDE_CLI", a_traduire("BON DE COMMANDE CLIENT"), COMMANDE},
    {"BON_COMMANDE_FOU", a_traduire("BON DE COMMANDE FOURNISSEUR"), COMMANDE},
    {"RETOUR_VENTE", a_traduire("RETOUR CLIENT"), RETOUR},
    {"RETOUR_ACHAT", a_traduire("RETOUR FOURNISSEUR"), RETOUR},
    {"AVOIR_FINANCIER", a_traduire("AVOIR FINANCIER"), AVOIR},
};

const Intitule* intitule(std::string_view type) {
    const auto* trouve = std::ranges::find(INTITULES, type, &Intitule::type);
    return trouve == std::end(INTITULES) ? nullptr : trouve;
}

LigneDocument lire_ligne(const Row& row, bool remise_de_pied) {
    LigneDocument ligne;
    ligne.niveau_section = static_cast<int>(row.entier("niveau_section"));
    ligne.fin_section = static_cast<int>(row.entier("fin_section"));
    ligne.article_code = row.texte("article_code");
    ligne.designation = row.texte("designation");
    ligne.quantite = row.reel("quantite_facturee");
    if (ligne.quantite == 0) ligne.quantite = row.reel("quantite_commandee");
    ligne.pu_ht = row.reel("prix_unitaire_ht");
    ligne.remise_pct = row.reel("taux_remise");
    // The stored amount counts, unless a footer discount was taken off it: the totals show that one apart.
    if (!remise_de_pied) ligne.ecart = arrondi(row.reel("total_ligne_ht") - ligne.montant_avant_pied(), 2);
    return ligne;
}

}  // namespace

std::string titre_imprime(std::string_view type_document) {
    const Intitule* connu = intitule(type_document);
    return tr_impression(connu ? connu->titre : remplacer(type_document, "_", " "));
}

DocumentImprime charger_document(DatabaseWorker& db, const std::string& numero) {
    const auto entete = db.fetch_one("SELECT * FROM entetes_documents WHERE numero = ?", {numero});
    if (!entete) throw PieceIntrouvable(tr("Document « {numero} » introuvable.", {{"numero", numero}}));

    DocumentImprime d{.societe = lire_societe(db),
                      .type_document = entete->texte("type_document", "FACTURE_VENTE"),
                      .numero = numero,
                      .date = fmt_date(entete->texte("date_document")),
                      .echeance = fmt_date(entete->texte("date_echeance")),
                      .tiers_nom = entete->texte("tiers_nom"),
                      .tiers_adresse = entete->texte("tiers_adresse"),
                      .tiers_nif = entete->texte("tiers_nif"),
                      .reference = entete->texte("reference_externe"),
                      .objet = entete->texte("objet"),
                      .notes = entete->texte("notes_impression"),
                      .totaux = {.ht = entete->reel("total_ht"),
                                 .remise = entete->reel("total_remise"),
                                 .taux_pied = entete->reel("taux_remise_global"),
                                 .remise_pied = entete->reel("montant_remise_global"),
                                 .taxes = entete->reel("total_taxes"),
                                 .ttc = entete->reel("total_ttc")}};
    const Intitule* connu = intitule(d.type_document);
    d.titre = titre_imprime(d.type_document);
    d.arrete = tr_impression(connu ? connu->arrete : DOCUMENT);
    if (d.totaux.ttc != 0) d.lettres = lettres::montant(d.totaux.ttc, d.devise());
    const std::string statut = entete->texte("statut");
    d.filigrane = statut == "BROUILLON" ? "BROUILLON" : statut == "ANNULE" ? "ANNULÉ" : "";

    for (const Row& ligne : db.fetch_all("SELECT * FROM lignes_documents WHERE document_numero = ?"
                                         " AND COALESCE(deleted, 0) = 0 ORDER BY numero_ligne, id",
                                         {numero}))
        d.lignes.push_back(lire_ligne(ligne, d.totaux.remise_pied != 0));
    for (const Row& taxe : db.fetch_all(
             "SELECT t.taxe_code, y.libelle, t.taux_applique, SUM(t.base_calcul) AS base_ht, SUM(t.montant_taxe) AS montant"
             " FROM taxes_lignes_documents t JOIN lignes_documents l ON l.id = t.ligne_document_id"
             " LEFT JOIN types_taxes y ON y.code = t.taxe_code"
             " WHERE l.document_numero = ? AND COALESCE(l.deleted, 0) = 0"
             " GROUP BY t.taxe_code, y.libelle, t.taux_applique ORDER BY t.taxe_code, t.taux_applique",
             {numero}))
        d.taxes.push_back({taxe.est_vide("libelle") ? taxe.texte("taxe_code") : taxe.texte("libelle"), taxe.reel("base_ht"),
                           taxe.reel("montant")});
    return d;
}

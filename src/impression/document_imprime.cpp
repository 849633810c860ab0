/*
 * Gathers what a commercial document prints into one DocumentImprime. charger_document reads the
 * header, rounds the totals so that they add up, derives title, words, watermark and mentions, and
 * at last reads lines and taxes. Lines pass through lire_ligne, then imprimer, which adds the
 * section subtotals; taxes are named by nommer_taxe and fitted to the total already rounded.
 * COLONNES_DOCUMENT gives layouts the text of each cell.
 */
#include "impression/document_imprime.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/database_worker.h"
#include "impression/lettres.h"
#include "impression/nombres_imprimes.h"
#include "impression/pieces_pdf.h"
#include "impression/societe_imprimee.h"
#include "modules/devise.h"
#include "modules/reste_a_payer.h"
#include "services/articles/conditionnements_service.h"
#include "services/documents/sections_documents.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace {

// Ties a document type, as the base spells it, to its title and to the sentence before the amount
// in words. Both stay in French here and go through tr_impression where they are used.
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

// Null for a type that isn't in the table: callers then draw a title from the type itself and use
// DOCUMENT as the sentence.
const Intitule* intitule(std::string_view type) {
    const auto* trouve = std::ranges::find(INTITULES, type, &Intitule::type);
    return trouve == std::end(INTITULES) ? nullptr : trouve;
}

/// "TVA 18 %"; the rate of a fixed tax is an amount.
std::string nommer_taxe(const Row& taxe) {
    const std::string nom = taxe.texte(taxe.est_vide("libelle") ? "taxe_code" : "libelle");
    const std::string taux = nombres_imprimes::quantite(taxe.reel("taux_applique"));
    // The rate is left out when it is zero, when the tax is a fixed amount, or when the name
    // already holds it: "TVA 18%" at 18 doesn't become "TVA 18% 18 %".
    return taux == "0" || egal_sans_casse(taxe.texte("type_calcul"), "MONTANT_FIXE") || nom.find(taux) != nom.npos
               ? nom
               : nom + " " + taux + " %";
}

// `remise_de_pied` tells that the document has a footer discount. Without one, ecart takes what
// the stored total has beyond the computed one: 1000 stored against 999.99 gives 0.01. Two
// decimals keep floating-point noise out of it.
LigneDocument lire_ligne(const Row& row, bool remise_de_pied) {
    LigneDocument ligne;
    ligne.niveau_section = static_cast<int>(row.entier("niveau_section"));
    ligne.fin_section = static_cast<int>(row.entier("fin_section"));
    ligne.article_code = row.texte("article_code");
    ligne.designation = row.texte("designation");
    // Ten crates are no ten bottles. What the till sold says so already.
    if (const std::string colis = conditionnements_service::libelle_de_ligne(row);
        !colis.empty() && !ligne.designation.ends_with(" — " + colis))
        ligne.designation += " — " + colis;
    ligne.quantite = row.reel("quantite_commandee");
    ligne.pu_ht = row.reel("prix_unitaire_ht");
    ligne.remise_pct = row.reel("taux_remise");
    // The stored amount counts, unless a footer discount was taken off it: the totals show that one apart.
    if (!remise_de_pied) ligne.ecart = arrondi(row.reel("total_ligne_ht") - ligne.montant_avant_pied(), 2);
    return ligne;
}

/// With the subtotals of their sections.
std::vector<LigneImprimee> imprimer(const std::vector<LigneDocument>& lignes) {
    std::vector<LigneImprimee> imprimees;
    for (const auto& entree : sections_documents::avec_sous_totaux(lignes)) {
        // A negative index marks a subtotal, which has no line in `lignes`, so it has to be told
        // apart before the index is used below. Its quantity and prices stay 0, and their columns
        // leave them blank.
        if (entree.index < 0) {
            imprimees.push_back({.genre = LigneImprimee::SOUS_TOTAL,
                                 .niveau = entree.niveau_sous_total,
                                 .designation = tr_impression("Sous-total HT : {titre}", {{"titre", entree.titre}}),
                                 .total_ht = entree.montant});
            continue;
        }
        const LigneDocument& l = lignes[static_cast<std::size_t>(entree.index)];
        imprimees.push_back({.genre = l.niveau_section ? LigneImprimee::TITRE : LigneImprimee::ARTICLE,
                             .niveau = l.niveau_section,
                             .reference = l.article_code,
                             .designation = l.designation,
                             .quantite = l.quantite,
                             .pu_ht = l.pu_ht,
                             .remise_pct = l.remise_pct,
                             .pu_net = l.pu_net(),
                             .total_ht = l.montant_avant_pied()});
    }
    return imprimees;
}

/// A figure that goods alone have.
template <auto ECRIRE>
std::string d_un_article(const LigneImprimee& ligne) {
    return ligne.genre == LigneImprimee::ARTICLE ? ECRIRE(ligne) : "";
}

}  // namespace

// Each set of shares adds up to 1: 0.12 + 0.35 + 0.08 + 0.12 + 0.09 + 0.12 + 0.12 on pages, 0.13 +
// 0.35 + 0.08 + 0.16 + 0.10 + 0 + 0.18 in templates. A column that grows has to take its share
// from another.
constinit const std::array<ColonneImprimee, 7> COLONNES_DOCUMENT = {{
    {a_traduire("Réf."), [](const LigneImprimee& l) { return l.reference; }, 0.12, 0.13, Alignement::GAUCHE},
    {a_traduire("Désignation"), [](const LigneImprimee& l) { return l.designation; }, 0.35, 0.35, Alignement::GAUCHE, true},
    {a_traduire("Qté"), d_un_article<[](const LigneImprimee& l) { return nombres_imprimes::quantite(l.quantite); }>, 0.08, 0.08},
    {a_traduire("P.U. HT"), d_un_article<[](const LigneImprimee& l) { return affichage::montant(l.pu_ht); }>, 0.12, 0.16},
    {a_traduire("Remise"), d_un_article<[](const LigneImprimee& l) -> std::string {
         return l.remise_pct == 0 ? "-" : nombres_imprimes::quantite(l.remise_pct) + "%";
     }>,
     0.09, 0.10},
    {a_traduire("P.U. net"), d_un_article<[](const LigneImprimee& l) { return affichage::montant(l.pu_net); }>, 0.12, 0},
    {a_traduire("Total HT"),
     [](const LigneImprimee& l) { return l.genre == LigneImprimee::TITRE ? "" : affichage::montant(l.total_ht); }, 0.12, 0.18},
}};

// An unlisted type still gets a title: BON_SORTIE would come out as "BON SORTIE".
std::string titre_imprime(std::string_view type_document) {
    const Intitule* connu = intitule(type_document);
    return tr_impression(connu ? connu->titre : remplacer(type_document, "_", " "));
}

// Orders and returns to a supplier still say DESTINATAIRE, since the supplier receives those
// papers.
std::string DocumentImprime::titre_tiers() const {
    const bool de_lui = type_document == "FACTURE_ACHAT" || type_document == "BON_RECEPTION";
    return tr_impression(de_lui ? "FOURNISSEUR" : "DESTINATAIRE");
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
    // Its figures add up as they are printed.
    const Devise devise(db);
    auto& t = d.totaux;
    // Has to be taken before the loop below rounds t.ht. Taxes and discount become gaps between
    // totals instead of being rounded alone: in whole units, 100.4 + 20.4 = 120.8 would print as
    // 100 + 20 and 121, while the gap gives 21. A zero is left alone, so that rounding can't bring
    // up a tax or a discount.
    const double net = t.ht - t.remise;
    if (t.taxes != 0) t.taxes = devise.ecart(t.ttc, net);
    if (t.remise != 0) t.remise = devise.ecart(t.ht, net);
    for (double* montant : {&t.ht, &t.remise_pied, &t.ttc}) *montant = devise.arrondir(*montant);
    const Intitule* connu = intitule(d.type_document);
    d.titre = titre_imprime(d.type_document);
    d.arrete = tr_impression(connu ? connu->arrete : DOCUMENT);
    // Comes after the rounding, so that the words spell the total printed in figures.
    if (d.totaux.ttc != 0) d.lettres = lettres::montant(d.totaux.ttc, d.devise());
    const std::string statut = entete->texte("statut");
    d.filigrane = statut == "BROUILLON" ? "BROUILLON" : statut == "ANNULE" ? "ANNULÉ" : "";

    if (d.type_document == "FACTURE_VENTE" && reste_a_payer::compte(*entete)) {
        const auto argent = [&](double montant) { return affichage::montant(montant) + " " + d.devise(); };
        // `rendu` is what payment and balance leave unexplained: of 118000, with 50000 paid and
        // 40000 left, 28000 went in returns and credits. An overpaid invoice has a balance held at
        // 0 and a negative `rendu`, so it gets the shorter mention; with nothing paid or returned
        // there is none.
        const double paye = entete->reel("montant_regle"), reste = std::max(0.0, reste_a_payer::de(*entete)),
                     rendu = t.ttc - paye - reste;
        const ChampsTr montants = {{"paye", argent(paye)}, {"rendu", argent(rendu)}, {"reste", argent(reste)}};
        if (devise.depasse(rendu, 0))
            d.mentions.push_back(
                tr_impression("Déjà payé : {paye}. Retours et avoirs : {rendu}. Reste à payer : {reste}.", montants));
        else if (paye > 0)
            d.mentions.push_back(tr_impression("Déjà payé : {paye}. Reste à payer : {reste}.", montants));
    }
    if (d.type_document == "FACTURE_VENTE" || d.type_document == "DEVIS_PROFORMA")
        for (const char* mention : {"conditions_vente", "pied_facture_texte"})
            if (!d.societe.est_vide(mention)) d.mentions.emplace_back(rogner(d.societe.texte(mention)));

    // Not used by name: it acts through its lifetime, from here to the return, so it has to be
    // declared before the lines are read and imprimer is called.
    const langues::PourImpression langue;
    std::vector<LigneDocument> lignes;
    // Sections and their subtotals depend on the sequence of the lines. The id settles equal line
    // numbers, so that two prints agree.
    for (const Row& ligne : db.fetch_all(std::string("SELECT l.*, ") + conditionnements_service::COLONNES_LIBELLE +
                                             " FROM lignes_documents l WHERE l.document_numero = ?"
                                             " AND COALESCE(l.deleted, 0) = 0 ORDER BY l.numero_ligne, l.id",
                                         {numero}))
        lignes.push_back(lire_ligne(ligne, d.totaux.remise_pied != 0));
    d.lignes = imprimer(lignes);
    // One code at two rates gives two rows. Deleted lines are left out, as above, and the outer
    // join keeps a tax whose code is not in types_taxes: nommer_taxe then shows the code.
    for (const Row& taxe :
         db.fetch_all("SELECT t.taxe_code, y.libelle, y.type_calcul, t.taux_applique, SUM(t.base_calcul) AS base_ht, "
                      "SUM(t.montant_taxe) AS montant"
                      " FROM taxes_lignes_documents t JOIN lignes_documents l ON l.id = t.ligne_document_id"
                      " LEFT JOIN types_taxes y ON y.code = t.taxe_code"
                      " WHERE l.document_numero = ? AND COALESCE(l.deleted, 0) = 0"
                      " GROUP BY t.taxe_code, y.libelle, y.type_calcul, t.taux_applique ORDER BY t.taxe_code, t.taux_applique",
                      {numero}))
        d.taxes.push_back({nommer_taxe(taxe), taxe.reel("base_ht"), devise.arrondir(taxe.reel("montant"))});
    // Amounts rounded one by one may miss the total. With taxes of 21 and rows of 18 and 2, the
    // missing 1 goes to the largest, which becomes 19. A gap of more than one unit a row is no
    // matter of rounding and stays. max_element needs at least one row, since its result is
    // dereferenced.
    if (!d.taxes.empty()) {
        double reste = t.taxes;
        for (const auto& taxe : d.taxes) reste -= taxe.montant;
        if (std::abs(reste) <= static_cast<double>(d.taxes.size()))
            std::ranges::max_element(d.taxes, {}, &DocumentImprime::Taxe::montant)->montant += reste;
    }
    return d;
}

#include "services/documents/restes.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/lecture_entiere.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "services/documents/ligne_document.h"

#include <algorithm>
#include <cmath>

namespace restes {

namespace {

constexpr double INFIME = 1e-5;  // of a crate that was taken bottle by bottle

bool est_bon(std::string_view type) {
    return type == "BON_LIVRAISON_CLI" || type == "BON_RECEPTION";
}
bool est_facture(std::string_view type) {
    return type.starts_with("FACTURE_");
}
bool est_retour(std::string_view type) {
    return type.starts_with("RETOUR_");
}

/// Lines in which one thing stands: neither titles nor components.
const std::string ORDINAIRE = "l.ligne_parent_id IS NULL AND l.niveau_section = 0 AND l.fin_section = 0";
/// On `e`, documents that took something.
constexpr const char* COMPTE = "e.statut <> 'ANNULE' AND e.deleted = 0 AND e.archive = 0";

double somme(const std::vector<Prise>& prises, double Prise::*quantite, bool (*type)(std::string_view)) {
    double total = 0;
    for (const Prise& p : prises)
        if (type(p.type_document)) total += p.*quantite;
    return total;
}

/// What is nothing, or a trace that was left by counting in another unit.
double reste(double quantite) {
    return quantite <= INFIME ? 0 : arrondi(quantite, 6);
}

}  // namespace

double Ligne::livree() const {
    return somme(prises, &Prise::livree, [](std::string_view t) { return est_bon(t) || est_facture(t); });
}
double Ligne::facturee() const {
    return somme(prises, &Prise::quantite, est_facture);
}
double Ligne::a_livrer() const {
    return reste(quantite() - livree());
}
double Ligne::a_facturer() const {
    return reste(std::max(quantite(), livree()) - facturee());
}
double Ligne::livree_a_facturer() const {
    return reste(livree() - facturee());
}
double Ligne::a_rendre() const {
    return reste(quantite() - somme(prises, &Prise::quantite, est_retour));
}
double Ligne::a_crediter() const {
    return reste(a_rendre() - somme(prises, &Prise::quantite, [](std::string_view t) { return t == "AVOIR_FINANCIER"; }));
}

std::vector<Question> questions(const Value& numero) {
    return {{"SELECT l.* FROM lignes_documents l WHERE l.document_numero = ? AND " + ORDINAIRE + " ORDER BY l.numero_ligne, l.id",
             {numero}},
            {std::string("SELECT l.id, l.ligne_origine_id, l.document_numero, e.type_document, l.quantite_commandee,"
                         " l.quantite_livree, l.coefficient_stock FROM lignes_documents o JOIN lignes_documents l ON"
                         " l.ligne_origine_id = o.id JOIN entetes_documents e ON e.numero = l.document_numero"
                         " WHERE o.document_numero = ? AND ") +
                 COMPTE + " ORDER BY l.id",
             {numero}}};
}

std::vector<Ligne> lire(DatabaseWorker& db, const Value& numero) {
    const auto posees = questions(numero);
    db.prevoir(posees);
    std::vector<Ligne> lignes;
    for (Row& l : db.fetch_all(posees[0])) lignes.push_back({std::move(l)});
    for (const Row& prise : db.fetch_all(posees[1])) {
        const auto ligne = std::ranges::find(lignes, prise["ligne_origine_id"], [](const Ligne& l) { return l.ligne["id"]; });
        if (ligne == lignes.end()) continue;
        // What was ordered by the crate may be counted in bottles.
        const double unites = coefficient_stocke(prise) / coefficient_stocke(ligne->ligne);
        ligne->prises.push_back({.numero = prise.texte("document_numero"),
                                 .type_document = prise.texte("type_document"),
                                 .ligne_id = prise.entier("id"),
                                 .quantite = prise.reel("quantite_commandee") * unites,
                                 .livree = prise.reel("quantite_livree") * unites});
    }
    return lignes;
}

// Old documents ------------------------------------------------------------------------------------------------

namespace {

bool donne(std::string_view type, std::string_view suite) {
    return est_facture(type) ? est_retour(suite) || suite == "AVOIR_FINANCIER"
                             : (type == "DEVIS_PROFORMA" || type.starts_with("BON_COMMANDE_")) && (est_bon(suite) || est_facture(suite));
}

struct Ancienne {
    Row ligne;
    double prise = 0;   // in base units
    double livree = 0;  // by notes, and not invoiced yet

    double reste() const { return ligne.reel("quantite_commandee") * coefficient_stocke(ligne) - prise; }
    double prix() const { return ligne.reel("prix_net_ht") / coefficient_stocke(ligne); }
};

/// The line that this one came from, among those of the document that its own one names; null when there is a doubt.
Ancienne* trouver(std::vector<Ancienne>& origines, const Row& ligne) {
    std::vector<Ancienne*> possibles;
    for (Ancienne& o : origines)
        if (o.ligne["article_code"] == ligne["article_code"] &&
            (!ligne.est_vide("article_code") || o.ligne["designation"] == ligne["designation"]))
            possibles.push_back(&o);
    const double prix = Ancienne{ligne}.prix();
    if (possibles.size() > 1) std::erase_if(possibles, [&](const Ancienne* o) { return std::abs(o->prix() - prix) > 0.01; });
    if (possibles.empty()) return nullptr;
    const auto libre = std::ranges::find_if(possibles, [](const Ancienne* o) { return o->reste() > INFIME; });
    return libre == possibles.end() ? possibles.front() : *libre;
}

void rattacher(DatabaseWorker& db, const Params& documents) {
    std::map<std::string, std::vector<Ancienne>> origines;
    const std::string parmi = joindre(std::vector<std::string>(documents.size(), "?"), ", ");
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
                                         parmi + ") AND l.ligne_origine_id IS NULL AND " + ORDINAIRE + " AND " + COMPTE +
                                         " ORDER BY CASE WHEN e.type_document LIKE 'BON_%' THEN 0 ELSE 1 END, l.id",
                                     documents)) {
        const std::string type = l.texte("type_document");
        auto& lignes = origines[l.texte("document_origine_numero")];
        if (lignes.empty() || !donne(lignes.front().ligne.texte("type_document"), type)) continue;
        Ancienne* origine = trouver(lignes, l);
        if (!origine) continue;
        Row change = {{"ligne_origine_id", origine->ligne["id"]}};
        const double quantite = l.reel("quantite_commandee") * coefficient_stocke(l);
        if (est_bon(type)) {
            origine->livree += quantite;
        } else {
            origine->prise += quantite;
            if (est_facture(type) && !l.vrai("impact_stock") && origine->livree > quantite - INFIME) {
                origine->livree -= quantite;
                change.mettre("quantite_livree", 0);
            }
        }
        db.update("lignes_documents", change, "id = ?", {l["id"]});
    }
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
    for (auto debut = documents.begin(); debut != documents.end();) {
        const auto fin = debut + std::min<std::ptrdiff_t>(ENSEMBLE, documents.end() - debut);
        const LecturesGroupees ensemble(db);
        db.bloc([&] { rattacher(db, {debut, fin}); });
        debut = fin;
    }
}

}  // namespace restes

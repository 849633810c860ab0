#include "services/documents/ecriture_documents.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "db/sanitize.h"
#include "modules/modeles.h"
#include "services/documents/numerotation.h"
#include "services/documents/refus_document.h"
#include "services/documents/regles_documents.h"
#include "services/documents/types_documents.h"
#include "services/droits/rbac.h"
#include "services/stock/conditionnements_service.h"
#include "services/stock/effet_stock.h"
#include "services/stock/lots_service.h"
#include "utils/langues.h"

#include <cmath>

namespace ecriture_documents {

namespace {

bool est_commande(const Row& entete) {
    return entete.vrai("impact_stock_reserve_ou_commande");
}

/// A type that takes no payment names neither a mode nor a condition.
void accorder_paiement(Row& donnees, bool accepte_reglement) {
    if (accepte_reglement) return;
    donnees.mettre("mode_paiement_code", "AUCUN").mettre("condition_reglement_code", "AUCUNE");
}

void supprimer(DatabaseWorker& db, const Row& entete, const char* condition, std::int64_t id) {
    if (est_commande(entete) && db.table("lignes_documents").where_raw(condition, {id}).where("quantite_livree", ">", 0).exists())
        throw RefusDocument(RefusDocument::LIGNE_LIVREE,
                            tr("Cette ligne est déjà livrée en partie : elle ne se remplace ni ne se supprime plus."));
    db.delete_from("lignes_documents", condition, {id});
}

bool accepte_reglement(DatabaseWorker& db, std::string_view type_document) {
    return db.fetch_scalar("SELECT accept_payment FROM types_documents WHERE code = ?", {type_document}).vrai();
}

}  // namespace

// Header -------------------------------------------------------------------------------------------------------

Row creer_entete(DatabaseWorker& db, const std::string& type_document, const Row& donnees, const std::string& numero) {
    regles_documents::exiger_droit("CREATE", tr("Vous n'avez pas le droit de créer cette pièce."));
    if (sanitize_entete_document({{"tiers_id", donnees["tiers_id"]}}).est_null("tiers_id"))
        throw RefusDocument(RefusDocument::SAISIE, tr("Sélectionnez un tiers."), {{"tiers_id", "requis"}});

    // Stock movements typed by hand have no side of their own.
    const bool vente = types_documents::est_vente(type_document) ||
                       (!types_documents::est_commercial(type_document) && egal_sans_casse(donnees.texte("sens"), "VENTE"));
    const EffetStock effet = effet_stock::du_type(db, type_document);
    const std::string login = rbac().current_login();
    Row entete = {{"type_document", type_document},
                  {"sens", nom_sens(vente ? Sens::VENTE : Sens::ACHAT)},
                  {"tiers_type", vente ? "CLIENT" : "FOURNISSEUR"},
                  {"impact_stock", effet.impact_stock},
                  {"impact_stock_reserve_ou_commande", effet.impact_stock_reserve_ou_commande},
                  {"createur_login", login.empty() ? Value() : Value(login)}};
    const bool paye = accepte_reglement(db, type_document);
    if (vente || paye)
        entete.mettre("tarif_code",
                      db.table("tarifs").select("code").order_by("est_defaut DESC, id").first().value_or(Row())["code"]);
    entete.completer(donnees);
    entete.retirer("id");
    accorder_paiement(entete, paye);
    entete.mettre("numero", numero.empty() ? numerotation::suivant(db, type_document) : numero);

    BaseModel fiche(db, ENTETES_DOCUMENTS, sanitize_entete_document(entete));
    if (!fiche.save()) throw RefusDocument(RefusDocument::SAISIE, en_texte(fiche.errors()), fiche.errors());
    return fiche.valeurs();
}

void modifier_entete(DatabaseWorker& db, std::int64_t id, const Row& donnees) {
    db.bloc([&] {
        const Value numero = db.fetch_scalar("SELECT numero FROM entetes_documents WHERE id = ?", {id});
        if (numero.est_null()) throw RefusDocument(RefusDocument::INTROUVABLE, tr("Pièce introuvable."));
        const Row entete = regles_documents::tenir(db, numero.vue());
        regles_documents::exiger_droit("UPDATE", tr("Vous n'avez pas le droit de modifier cette pièce."), entete);
        regles_documents::exiger_non_figee(db, entete);

        Row changes = sanitize_entete_document(donnees);
        for (const char* fixe : {"id", "numero", "type_document", "sens"}) changes.retirer(fixe);
        if (changes.contient("mode_paiement_code") || changes.contient("condition_reglement_code"))
            accorder_paiement(changes, accepte_reglement(db, entete.texte("type_document")));
        if (changes.texte("statut") == "ANNULE") {
            liberer_stock(db, entete);
            changes.mettre("montant_restant", 0);
        }
        std::vector<std::string> colonnes;
        for (const auto& [nom, valeur] : changes) colonnes.push_back(nom);
        BaseModel fiche(db, ENTETES_DOCUMENTS, changes.mettre("id", id));
        if (!fiche.save_columns(colonnes)) throw RefusDocument(RefusDocument::SAISIE, en_texte(fiche.errors()), fiche.errors());
    });
}

// Lines --------------------------------------------------------------------------------------------------------

std::int64_t ecrire_ligne(DatabaseWorker& db, const Row& entete, Row donnees,
                          const std::vector<taxes_service::TaxeCalculee>& taxes, std::int64_t id) {
    const bool commande = est_commande(entete);
    const Row stockee = id ? db.fetch_one(
                                   "SELECT article_code, conditionnement_id, coefficient_stock, quantite_livree"
                                   " FROM lignes_documents WHERE id = ?",
                                   {id})
                                 .value_or(Row())
                           : Row();
    const bool meme_article = !stockee.empty() && donnees.texte("article_code") == stockee.texte("article_code");

    donnees.retirer("id");
    donnees.mettre("document_numero", entete["numero"]);
    if (meme_article && !donnees.contient("conditionnement_id")) {
        donnees.mettre("coefficient_stock", coefficient_stocke(stockee));
    } else {
        const Sens sens = types_documents::est_achat(entete.texte("type_document")) ? Sens::ACHAT : Sens::VENTE;
        const Value conditionnement = donnees["conditionnement_id"];
        donnees.mettre("coefficient_stock",
                       conditionnements_service::coefficient_pour_ligne(db, donnees.texte("article_code"), conditionnement, sens,
                                                                        donnees.reel("coefficient_stock")));
        const bool base = conditionnement.est_vide() || conditionnement.entier() == conditionnements_service::UNITE_DE_BASE;
        donnees.mettre("conditionnement_id", base ? Value() : conditionnement);
    }

    if (id) {
        if (commande) {
            if (stockee.reel("quantite_livree") > 0 &&
                (!meme_article || std::abs(coefficient_stocke(stockee) - coefficient_stocke(donnees)) > 1e-9))
                throw RefusDocument(RefusDocument::LIGNE_LIVREE,
                                    meme_article
                                        ? tr("Cette ligne est déjà livrée en partie : son conditionnement ne change plus.")
                                        : tr("Cette ligne est déjà livrée en partie : son article ne change plus."));
            donnees.retirer("quantite_livree");
            donnees.retirer("quantite_facturee");
        }
        db.update("lignes_documents", donnees, "id = ?", {id});
    } else {
        if (commande) donnees.mettre("quantite_livree", 0).mettre("quantite_facturee", 0);
        id = db.insert("lignes_documents", donnees).entier();
    }
    taxes_service::persister_taxes_ligne(db, id, taxes);
    return id;
}

void ecrire_montants(DatabaseWorker& db, const LigneDocument& ligne) {
    db.update("lignes_documents", ligne.colonnes_montants(), "id = ?", {ligne.id});
    taxes_service::persister_taxes_ligne(db, ligne.id, ligne.taxes);
}

void supprimer_ligne(DatabaseWorker& db, const Row& entete, std::int64_t id) {
    supprimer_composants(db, entete, id);
    supprimer(db, entete, "id = ?", id);
}

void supprimer_composants(DatabaseWorker& db, const Row& entete, std::int64_t id) {
    supprimer(db, entete, "ligne_parent_id = ?", id);
}

void numeroter(DatabaseWorker& db, const std::vector<Row>& lignes) {
    std::int64_t numero = 0;
    for (const Row& ligne : lignes)
        if (ligne.entier("numero_ligne") != ++numero)
            db.update("lignes_documents", {{"numero_ligne", numero}}, "id = ?", {ligne["id"]});
}

void retenir_stock(DatabaseWorker& db, const Row& entete) {
    std::set<std::string> articles;
    for (const Row& ligne : db.fetch_all("SELECT DISTINCT article_code FROM lignes_documents WHERE document_numero = ?"
                                         " AND depot_code IS NOT NULL",
                                         {entete["numero"]}))
        articles.insert(ligne.texte("article_code"));
    lots_service::retenir(db, articles);
}

void liberer_stock(DatabaseWorker& db, const Row& entete) {
    retenir_stock(db, entete);
    db.execute("UPDATE lignes_documents SET quantite_livree = " + std::string(est_commande(entete) ? "quantite_commandee" : "0") +
                   " WHERE document_numero = ?",
               {entete["numero"]});
}

// Totals -------------------------------------------------------------------------------------------------------

void recalculer_totaux(DatabaseWorker& db, const Row& entete, std::optional<double> pied) {
    if (!pied && entete.texte("sens") == nom_sens(Sens::VENTE)) pied = entete.reel("taux_remise_global");
    double brut = 0, net = 0, taxes = 0, au_pied = 0;
    for (const Row& l : db.fetch_all("SELECT quantite_commandee, prix_unitaire_ht, prix_net_ht, total_ligne_ht, total_taxes_ligne"
                                     " FROM lignes_documents WHERE document_numero = ?",
                                     {entete["numero"]})) {
        const double quantite = l.reel("quantite_commandee");
        brut += arrondi(l.reel("prix_unitaire_ht") * quantite, 2);
        net += l.reel("total_ligne_ht");
        taxes += l.reel("total_taxes_ligne");
        au_pied += arrondi(l.reel("prix_net_ht") * quantite, 2) - l.reel("total_ligne_ht");
    }
    brut = arrondi(brut, 2), net = arrondi(net, 2), taxes = arrondi(taxes, 2);
    const double ttc = arrondi(net + taxes, 2);
    Row totaux = {{"total_ht", brut},    {"total_remise", arrondi(brut - net, 2)},
                  {"total_net_ht", net}, {"total_taxes", taxes},
                  {"total_ttc", ttc},    {"montant_restant", std::max(0.0, arrondi(ttc - entete.reel("montant_regle"), 4))}};
    if (pied) totaux.completer({{"taux_remise_global", *pied}, {"montant_remise_global", *pied > 0 ? arrondi(au_pied, 2) : 0}});
    db.update("entetes_documents", totaux, "id = ?", {entete["id"]});
}

}  // namespace ecriture_documents

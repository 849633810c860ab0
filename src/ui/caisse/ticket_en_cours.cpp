/*
 * Keeps a cart and its computed lines in step, with the price source they were computed from.
 * Changes are made on a copy, priced, and only then moved into the members, so an exception from
 * pricing leaves the ticket untouched. Removing and clearing need no pricing and act directly.
 * adopter() is the common way in when the price source itself changes: fresh prices, another
 * client, or a cart taken back.
 */
#include "ui/caisse/ticket_en_cours.h"

#include "base/erreurs.h"
#include "db/lectures_groupees.h"

#include <algorithm>

PrixTicket& TicketEnCours::prix() {
    if (!prix_) prix_ = std::make_unique<PrixTicket>(db_);
    return *prix_;
}

void TicketEnCours::actualiser() {
    Params articles;
    for (const LignePanier& ligne : panier_) articles.emplace_back(ligne.article_code);
    const LecturesGroupees lectures(db_, articles);
    // client_code() still reads the old prix_, which keeps the client across the refresh.
    adopter(std::make_unique<PrixTicket>(db_, client_code()), panier_);
}

std::optional<std::size_t> TicketEnCours::ajouter(const std::string& article_code, const DemanderPrix& demander,
                                                  std::int64_t conditionnement_id) {
    if (vide()) actualiser();
    const PrixArticle& article = prix().prix(article_code, conditionnement_id);
    // Only a line without a typed price grows; one with its own prix_ttc is left alone, and the
    // article gets a new line.
    const auto connue = std::ranges::find_if(panier_, [&](const LignePanier& l) {
        return l.article_code == article.code && l.conditionnement_id == conditionnement_id && !l.prix_ttc;
    });
    if (connue != panier_.end()) {
        LignePanier ligne = *connue;
        ++ligne.quantite;
        const auto i = static_cast<std::size_t>(connue - panier_.begin());
        modifier(i, ligne);
        return i;
    }
    LignePanier ligne{.article_code = article.code, .conditionnement_id = conditionnement_id};
    if (article.prix_libre) {
        ligne.prix_ttc = demander(article);
        // No answer, 0 and a negative price all end here, before the cart is touched.
        if (ligne.prix_ttc.value_or(0) <= 0) return {};
    }
    Panier panier = panier_;
    panier.push_back(ligne);
    lignes_ = prix().lignes(panier);
    panier_ = std::move(panier);
    return panier_.size() - 1;
}

void TicketEnCours::modifier(std::size_t i, const LignePanier& ligne) {
    Panier panier = panier_;
    panier[i] = ligne;
    lignes_ = prix().lignes(panier);
    panier_ = std::move(panier);
}

void TicketEnCours::retirer(std::size_t i) {
    panier_.erase(panier_.begin() + static_cast<std::ptrdiff_t>(i));
    lignes_.erase(lignes_.begin() + static_cast<std::ptrdiff_t>(i));
}

void TicketEnCours::changer_client(const std::string& code) {
    Panier panier = panier_;
    for (auto& ligne : panier) {
        ligne.remise.reset();
        // A typed price survives only on an article that has no price of its own; without it that
        // line could not be priced.
        if (ligne.prix_ttc && !prix().prix(ligne.article_code, ligne.conditionnement_id).prix_libre) ligne.prix_ttc.reset();
    }
    adopter(std::make_unique<PrixTicket>(db_, code), std::move(panier));
}

void TicketEnCours::recommencer() {
    panier_.clear();
    lignes_.clear();
    prix_.reset();
}

TicketEnCours::Reprise TicketEnCours::reprendre(const tickets_attente::Rappel& rappel) {
    auto prix = std::make_unique<PrixTicket>(db_, rappel.client_code);
    Panier panier;
    Reprise reprise;
    const auto dire = [](std::string& raisons, const ErreurMetier& e) {
        raisons += (raisons.empty() ? "" : "\n") + std::string(e.what());
    };
    // Lines are tried one by one, so that one refusal does not lose the others. A refused line
    // gets a second try within what is allowed: a discount of 15 where remise_max is 10 becomes
    // 10. In both outcomes the reason kept is the first refusal.
    for (const LignePanier& ligne : rappel.panier) try {
            prix->ligne(ligne);
            panier.push_back(ligne);
        } catch (const ErreurMetier& refus) {
            try {
                const PrixArticle& article = prix->prix(ligne.article_code, ligne.conditionnement_id);
                LignePanier permise = ligne;
                if (permise.remise) permise.remise = std::min(*permise.remise, article.remise_max);
                if (!article.prix_libre) permise.prix_ttc.reset();
                prix->ligne(permise);
                panier.push_back(permise);
                dire(reprise.ramenees, refus);
            } catch (const ErreurMetier&) {
                dire(reprise.ecartees, refus);
            }
        }
    adopter(std::move(prix), std::move(panier));
    return reprise;
}

void TicketEnCours::remplacer(TicketEnCours&& par) {
    // Swaps only, so the other ticket leaves with the old cart. db_ is a reference and stays.
    panier_.swap(par.panier_);
    lignes_.swap(par.lignes_);
    prix_.swap(par.prix_);
}

void TicketEnCours::adopter(std::unique_ptr<PrixTicket> prix, Panier panier) {
    // The one step that may throw on a refusal, hence before any member changes.
    lignes_ = prix->lignes(panier);
    panier_ = std::move(panier);
    prix_ = std::move(prix);
}

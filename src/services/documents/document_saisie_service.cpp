#include "services/documents/document_saisie_service.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/paie_model.h"
#include "modules/societe_model.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/refus_document.h"
#include "services/documents/regles_documents.h"
#include "services/droits/rbac.h"
#include "services/stock/articles_composes_service.h"
#include "services/stock/conditionnements_service.h"
#include "services/stock/depots.h"
#include "services/stock/effet_stock.h"
#include "services/stock/reprises.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

static const Journal LOG("documents.saisie");

namespace document_saisie_service {

using ecriture_documents::LigneComplete;

// The header ---------------------------------------------------------------------------------------------------

namespace {

/// Those to whom one sells, or from whom one buys, without asking for a name.
const std::vector<std::string> ANONYMES[2] = {
    {"Clients Divers", "Clients comptoir", "Clients Cash", "Clients Comptant", "Clients locaux"},
    {"Fournisseurs divers", "Fournisseurs Cash", "Fournisseurs Comptant", "Fournisseurs locaux"},
};

std::vector<Tiers> lire_parmi(DatabaseWorker& db, Sens sens, const std::string& suite, const Params& valeurs,
                              std::size_t au_plus = std::string::npos) {
    const std::string depuis = sens == Sens::VENTE ? "est_exonere, taux_remise_global FROM clients"
                                                   : "0 AS est_exonere, 0 AS taux_remise_global FROM fournisseurs";
    std::vector<Tiers> tiers;
    db.parcourir("SELECT id, code, raison_sociale, mode_paiement_code, " + depuis + " WHERE " + suite, valeurs,
                 [&](const Row& row) {
                     tiers.push_back({.id = row.entier("id"),
                                      .code = row.texte("code"),
                                      .nom = row.texte("raison_sociale"),
                                      .mode_paiement_code = row.texte("mode_paiement_code"),
                                      .exonere = row.vrai("est_exonere"),
                                      .remise_globale = row.reel("taux_remise_global")});
                     return tiers.size() < au_plus;
                 });
    return tiers;
}

std::string par_nom(DatabaseWorker& db, Sens sens) {
    return db.ordre_expr(sens == Sens::VENTE ? "clients" : "fournisseurs", "raison_sociale");
}

}  // namespace

Tiers lire_tiers(DatabaseWorker& db, Sens sens, std::int64_t id) {
    const auto tiers = lire_parmi(db, sens, "id = ?", {id});
    return tiers.empty() ? Tiers{.id = id, .code = {}, .nom = {}, .mode_paiement_code = {}} : tiers.front();
}

std::optional<Tiers> tiers_habituel(DatabaseWorker& db, Sens sens) {
    const auto& noms = ANONYMES[sens == Sens::ACHAT];
    std::string marques = "?";
    for (std::size_t i = 1; i < noms.size(); ++i) marques += ", ?";
    const auto connus = lire_parmi(db, sens, "est_actif = 1 AND " + par_nom(db, sens) + " IN (" + marques + ") ORDER BY id",
                                   Params(noms.begin(), noms.end()));
    for (const auto& nom : noms)
        if (const auto t = std::ranges::find(connus, nom, &Tiers::nom); t != connus.end()) return *t;
    const auto premier = lire_parmi(db, sens, "est_actif = 1 ORDER BY " + par_nom(db, sens) + ", id", {}, 1);
    return premier.empty() ? std::nullopt : std::optional(premier.front());
}

std::vector<Tiers> lister_tiers(DatabaseWorker& db, Sens sens) {
    return lire_parmi(db, sens, "est_actif = 1 ORDER BY " + par_nom(db, sens) + ", id", {});
}

Choix charger_choix(DatabaseWorker& db, std::string_view type_document, Sens sens) {
    const bool vente = sens == Sens::VENTE;
    Choix choix;
    choix.statuts = {{"BROUILLON", tr("Brouillon")}, {"SAISI", tr("Saisi")}};
    const auto charger = [](const char* quoi, const auto& lecture) {
        try {
            lecture();
        } catch (const std::exception& e) {
            LOG.avertir("Chargement %s : %s", {quoi, e.what()});
        }
    };
    const auto actifs = [&](const ModelDef& def, const std::string& condition = "est_actif = 1") {
        return modeles::choix_parmi(db, def, condition);
    };
    charger("type", [&] {
        const Row type = db.table("types_documents").where("code", "=", type_document).first().value_or(Row());
        if (!type.est_vide("statut_defaut")) choix.statut_defaut = type.texte("statut_defaut");
        choix.accepte_reglement = type.vrai("accept_payment");
    });
    charger("statuts", [&] {
        auto statuts = actifs(STATUTS_DOCUMENTS, "code IN ('BROUILLON', 'SAISI')");
        if (!statuts.empty()) choix.statuts = std::move(statuts);
    });
    charger("modes_paiement", [&] {
        choix.modes_paiement = actifs(MODES_PAIEMENT);
        choix.mode_paiement_defaut =
            societe_model::mode_paiement(db, {.type = nom_sens(sens), .tiers_type = vente ? "CLIENT" : "FOURNISSEUR"});
    });
    charger("conditions_reglement", [&] { choix.conditions_reglement = actifs(CONDITIONS_REGLEMENT); });
    charger("categories_comptables", [&] {
        choix.categories_comptables = actifs(
            CATEGORIES_COMPTABLES, std::string("est_actif = 1 AND type_operation IN ('LES_DEUX', '") + nom_sens(sens) + "')");
    });
    charger("depots", [&] {
        choix.depots = actifs(DEPOTS);
        choix.depots_de_vente = filtrer_depots(db, choix.depots, "VENTE");
        choix.depot_defaut = depots::habituel(db);
    });
    if (vente)
        charger("employes", [&] {
            choix.commerciaux = paie_model::choix_employes(db, {.actifs = true, .profil = paie_model::PROFIL_COMMERCIAL});
            choix.commerciaux.insert(choix.commerciaux.begin(), {"", a_traduire("(aucun)")});
            choix.commercial_defaut =
                db.fetch_scalar(
                      "SELECT e.code FROM employes e JOIN employes_profils p ON p.employe_code = e.code WHERE"
                      " e.utilisateur_login = ? AND e.est_actif = 1 AND p.profil_code = ?",
                      {rbac().current_login(), paie_model::PROFIL_COMMERCIAL})
                    .texte();
        });
    charger("conditionnements", [&] { choix.conditionnements = actifs(CONDITIONNEMENTS); });
    return choix;
}

// A line before it is written ----------------------------------------------------------------------------------

void preparer(PrixDocument& prix, LigneDocument& ligne, const LigneDocument& ancienne) {
    ligne.id = ancienne.id;
    ligne.document_numero = ancienne.document_numero;
    ligne.numero_ligne = ancienne.numero_ligne;
    if (ligne.depot_code.empty()) ligne.depot_code = ancienne.depot_code;
    const bool meme_article = ancienne.id && ligne.article_code == ancienne.article_code;
    if (ligne.conditionnement_id.entier() == conditionnements_service::UNITE_D_ACHAT) {
        ligne.conditionnement_id = nullptr;
        ligne.coefficient_stock = prix.coefficient_stock(ligne.article_code);
    } else if (ligne.conditionnement_id.est_null() && meme_article) {
        ligne.conditionnement_id = ancienne.conditionnement_id;
        ligne.conditionnement = ancienne.conditionnement;
        ligne.coefficient_stock = ancienne.coefficient_stock;
    } else if (ligne.conditionnement_id.est_null()) {
        ligne.coefficient_stock = prix.coefficient_stock(ligne.article_code);
    }
    if (ligne.lot_numero.empty() && meme_article) {
        ligne.lot_numero = ancienne.lot_numero;
        ligne.date_expiration = ancienne.date_expiration;
    }
    ligne.cumulable = prix.est_cumulable(ligne.promotion_code);
    ligne.poser_pied(prix.pied());
    prix.taxer(ligne);
}

double stock_disponible(DatabaseWorker& db, std::string_view article_code, std::string_view depot_code) {
    if (depot_code.empty())
        return db.fetch_scalar("SELECT stock_disponible FROM view_stock_articles WHERE code_article = ?", {article_code}).reel();
    return db
        .fetch_scalar("SELECT stock_disponible FROM view_stock_par_depot WHERE code_article = ? AND code_depot = ?",
                      {article_code, depot_code})
        .reel();
}

std::optional<ManqueStock> controler_stock_saisie(DatabaseWorker& db, const LigneDocument& ligne,
                                                  const std::vector<LigneDocument>& lignes) {
    const auto article =
        db.fetch_one("SELECT " + lots_service::expr_vente_negative("a") +
                         " AS vendre_en_negatif FROM articles a WHERE a.code = ? AND " + lots_service::a_un_stock("a"),
                     {ligne.article_code});
    if (!article) return {};
    ManqueStock manque{.disponible = stock_disponible(db, ligne.article_code, ligne.depot_code),
                       .refuse = !article->vrai("vendre_en_negatif"),
                       .etat = {}};
    for (const LigneDocument& autre : lignes) {
        if (autre.article_code != ligne.article_code || autre.depot_code != ligne.depot_code) continue;
        if (autre.id && !autre.depot_code.empty()) manque.disponible += autre.quantite_base();
        if (!autre.id || autre.id != ligne.id) manque.autres += autre.quantite_base();
    }
    manque.apres = arrondi(manque.disponible - manque.autres - ligne.quantite_base(), 6);
    if (manque.apres >= 0) return {};
    manque.etat = manque.disponible < 0    ? tr("est négatif")
                  : manque.disponible == 0 ? tr("est nul")
                                           : tr("ne couvre pas la quantité demandée");
    return manque;
}

std::vector<LigneDocument> composants(DatabaseWorker& db, const LigneDocument& compose) {
    std::vector<LigneDocument> lignes;
    for (const auto& besoin : articles_composes_service::lignes_composants(db, compose.article_code, compose.quantite_base())) {
        LigneDocument& ligne = lignes.emplace_back();
        ligne.document_numero = compose.document_numero;
        ligne.numero_ligne = compose.numero_ligne;
        ligne.article_code = ligne.reference = besoin.code;
        ligne.designation = articles_composes_service::PREFIXE_COMPOSANT + besoin.designation;
        ligne.depot_code = compose.depot_code;
        ligne.quantite = besoin.quantite;
    }
    return lignes;
}

ControleComposants controler_composants(DatabaseWorker& db, const std::vector<LigneDocument>& composants,
                                        const std::vector<LigneDocument>& anciens) {
    Besoins besoins;
    for (const LigneDocument& c : composants) besoins.ajouter(c.article_code, c.quantite_base());
    for (const LigneDocument& c : anciens) besoins.ajouter(c.article_code, -c.quantite_base());
    if (auto refus = lots_service::controle_vente_negative(db, besoins); !refus.empty()) return {std::move(refus), {}};
    return {{}, lots_service::alerte_stock_insuffisant(db, besoins)};
}

std::vector<LigneDocument> lignes_sur_lots(PrixDocument& prix, const LigneDocument& ligne,
                                           const std::vector<lots_service::PartDeLot>& lots) {
    LigneDocument modele = ligne;
    if (lots.size() > 1 && modele.coefficient_stock != 1) {  // a lot may end in the middle of a carton
        modele.pu_ht = arrondi(modele.pu_ht / modele.coefficient_stock, 6);
        modele.coefficient_stock = 1;
        modele.conditionnement_id = nullptr;
        modele.conditionnement = LigneDocument().conditionnement;
    }
    std::vector<LigneDocument> parts;
    for (const auto& lot : lots) {
        LigneDocument& part = parts.emplace_back(modele);
        if (parts.size() > 1) part.id = 0;
        part.lot_numero = lot.lot_numero;
        part.date_expiration = lot.date_peremption;
        if (lots.size() > 1) part.quantite = lot.quantite;
        prix.taxer(part);
    }
    if (parts.empty()) parts.push_back(std::move(modele));
    return parts;
}

// Writing ------------------------------------------------------------------------------------------------------

namespace {

/// What engines would refuse in their own words, or keep against the sense of the document.
void exiger_saisie(const LigneDocument& ligne) {
    if (ligne.quantite <= 0)
        throw RefusDocument(RefusDocument::SAISIE,
                            tr("Quantité de « {designation} » : elle doit être positive.", {{"designation", ligne.designation}}),
                            {{"quantite", "positive"}});
    if (nb_caracteres(ligne.designation) > LONGUEUR_DESIGNATION)
        throw RefusDocument(RefusDocument::SAISIE,
                            tr("La désignation est trop longue : {n} caractères au plus.", {{"n", LONGUEUR_DESIGNATION}}),
                            {{"designation", "trop longue"}});
}

void exiger_ligne(DatabaseWorker& db, const std::string& numero, std::int64_t id) {
    if (!db.table("lignes_documents").where("id", "=", id).where("document_numero", "=", numero).exists())
        throw RefusDocument(RefusDocument::INTROUVABLE, tr("Cette ligne n'appartient pas à la pièce."));
}

/// The lines that go with the line `id`: itself and its components.
std::vector<LigneDocument> retirer(std::vector<LigneDocument>& lignes, std::int64_t id) {
    std::vector<LigneDocument> retirees;
    std::erase_if(lignes, [&](const LigneDocument& l) {
        if (!id || (l.id != id && l.ligne_parent_id != id)) return false;
        retirees.push_back(l);
        return true;
    });
    return retirees;
}

/// What `nouvelle` takes out beyond what the lines that it replaces had taken.
Besoins besoins(const LigneComplete& nouvelle, const std::vector<LigneDocument>& retirees) {
    Besoins sorties;
    for (const auto* lignes : {&nouvelle.parts, &nouvelle.composants})
        for (const LigneDocument& l : *lignes)
            if (!l.depot_code.empty()) sorties.ajouter(l.article_code, l.quantite_base());
    for (const LigneDocument& l : retirees)
        if (!l.depot_code.empty()) sorties.ajouter(l.article_code, -l.quantite_base());
    return sorties;
}

/// Between the choice of a lot and its writing, another station may have emptied it. What leaves without a lot is no more than
/// what came without one: the rest is in lots, some of them expired.
void exiger_lots(DatabaseWorker& db, const std::vector<LigneDocument>& ecrites, const std::vector<LigneDocument>& retirees) {
    const auto sans_lot = [](const std::vector<LigneDocument>& lignes, const LigneDocument& ligne) {
        double quantite = 0;
        for (const LigneDocument& l : lignes)
            if (l.lot_numero.empty() && l.article_code == ligne.article_code && l.depot_code == ligne.depot_code)
                quantite += l.quantite_base();
        return quantite;
    };
    for (const LigneDocument& l : ecrites) {
        if (l.depot_code.empty() || !lots_service::gere_lots(db, l.article_code)) continue;
        if (l.lot_numero.empty()) {
            const double reste = lots_service::quantite_sans_lot(db, l.article_code, l.depot_code);
            if (reste >= 0 || arrondi(sans_lot(ecrites, l) - sans_lot(retirees, l), 6) <= 0) continue;
            throw RefusDocument(RefusDocument::REFUS_METIER,
                                tr("{article} : le dépôt n'en a que {n} sans lot. Choisissez le lot qui sort.",
                                   {{"article", lots_service::libelle_article(l.article_code, l.designation)},
                                    {"n", nombre_en_texte(std::max(0.0, arrondi(reste + l.quantite_base(), 3)))}}));
        }
        const double reste = lots_service::quantite_disponible(db, l.article_code, l.lot_numero, l.depot_code);
        if (reste < 0)
            throw RefusDocument(
                RefusDocument::REFUS_METIER,
                lots_service::message_lots_insuffisants(l.article_code, l.quantite_base(), std::min(-reste, l.quantite_base())));
    }
}

/// Numbers the lines as they stand, and brings the totals of their document up to date.
std::vector<LigneDocument> ranger(DatabaseWorker& db, const Row& entete, std::vector<LigneDocument> lignes) {
    std::vector<Row> rows;
    for (LigneDocument& ligne : lignes) {
        rows.push_back({{"id", ligne.id}, {"numero_ligne", ligne.numero_ligne}});
        ligne.numero_ligne = static_cast<int>(rows.size());
    }
    ecriture_documents::numeroter(db, rows);
    ecriture_documents::recalculer_totaux(db, entete);
    return lignes;
}

}  // namespace

std::vector<LigneDocument> enregistrer_ligne(DatabaseWorker& db, const std::string& numero, std::vector<LigneDocument> lignes,
                                             const LigneComplete& nouvelle, reprises::Places* vacantes) {
    for (const LigneDocument& part : nouvelle.parts) exiger_saisie(part);
    const LecturesGroupees lectures(db);
    reprises::Places places;
    auto ecrites = db.bloc([&] {
        const Row entete = regles_documents::tenir_pour_modifier(db, numero);
        const std::int64_t id = nouvelle.parts.front().id;
        if (id) exiger_ligne(db, numero, id);
        const auto place = std::ranges::find(lignes, id, &LigneDocument::id) - lignes.begin();
        const auto retirees = retirer(lignes, id);
        const Besoins sorties = besoins(nouvelle, retirees);
        lots_service::retenir(db, sorties.articles());
        const bool sort =
            lots_service::document_sort_du_stock(db, entete.texte("type_document"), effet_stock::piece_suit_le_stock(db, numero));
        if (sort)
            if (const auto refus = lots_service::controle_vente_negative(db, sorties); !refus.empty())
                throw RefusDocument(RefusDocument::REFUS_METIER, refus);
        const reprises::Apports apports(db, numero);
        if (id) ecriture_documents::supprimer_composants(db, entete, id);
        const auto ecrites = ecriture_documents::ecrire_complete(db, entete, nouvelle, static_cast<int>(place) + 1);
        if (sort) {
            exiger_lots(db, ecrites, retirees);
            ecriture_documents::exiger_depots(db, entete, sorties);
        }
        places = apports.conclure(vacantes ? *vacantes : reprises::Places());
        lignes.insert(lignes.begin() + place, ecrites.begin(), ecrites.end());
        return ranger(db, entete, std::move(lignes));
    });
    if (vacantes) *vacantes = std::move(places);
    return ecrites;
}

std::vector<LigneDocument> supprimer_ligne(DatabaseWorker& db, const std::string& numero, std::vector<LigneDocument> lignes,
                                           std::int64_t id, reprises::Places* vacantes) {
    reprises::Places places;
    auto restantes = db.bloc([&] {
        const Row entete = regles_documents::tenir_pour_modifier(db, numero);
        exiger_ligne(db, numero, id);
        lots_service::retenir(db, besoins({}, retirer(lignes, id)).articles());
        const reprises::Apports apports(db, numero);
        ecriture_documents::supprimer_ligne(db, entete, id);
        places = apports.conclure(vacantes ? *vacantes : reprises::Places());
        return ranger(db, entete, std::move(lignes));
    });
    if (vacantes) *vacantes = std::move(places);
    return restantes;
}

void enregistrer_montants(DatabaseWorker& db, const std::string& numero, const std::vector<LigneDocument>& lignes,
                          std::optional<double> pied) {
    db.bloc([&] {
        const Row entete = regles_documents::tenir_pour_modifier(db, numero);
        for (const LigneDocument& ligne : lignes) {
            if (!ligne.id) continue;
            exiger_ligne(db, numero, ligne.id);
            ecriture_documents::ecrire_montants(db, ligne);
        }
        ecriture_documents::recalculer_totaux(db, entete, pied);
    });
}

}  // namespace document_saisie_service

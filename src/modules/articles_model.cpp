#include "modules/articles_model.h"

#include "base/textes.h"
#include "modules/modeles.h"
#include "utils/langues.h"

using namespace modele;

namespace {

constexpr const char* REMISE = a_traduire("La remise doit être comprise entre 0 et 100 %.");

void verifier_article(BaseModel& article) {
    if (const auto famille = article.texte("famille_code"); articles_model::est_famille_abonnement(article.db(), famille)) {
        if (majuscules(article.texte("type_article")) == "COMPOSE")
            article.refuser("type_article", tr("Un article d'abonnement ne peut pas être un article composé."));
        else if (auto motif = articles_model::motif_article_refuse(article.db(), article.texte("code"), famille); !motif.empty())
            article.refuser("famille_code", std::move(motif));
        else
            article.mettre({{"suivi_stock", 0}, {"gere_lots", 0}, {"gere_peremption", 0}});
    }
    if (article.valeurs().vrai("gere_lots")) {
        article.mettre("vendre_en_negatif", 0);  // a lot has what it has
    } else if (article.stocke().vrai("gere_lots")) {
        const double stock =
            article.db()
                .fetch_scalar("SELECT SUM(quantite_reelle) FROM stocks WHERE article_code = ?", {article.stocke()["code"]})
                .reel();
        if (stock > 0)
            article.refuser("gere_lots", tr("Impossible de désactiver le suivi par lots : il reste {stock:g} en stock. "
                                            "Écoulez ou déstockez l'article d'abord.",
                                            {{"stock", stock}}));
    }
}

}  // namespace

// A family of articles; most columns are what a new article of the family starts with.
const ModelDef FAMILLES_ARTICLES = {
    .table = "familles_articles",
    .libelle = "libelle",
    .cherche{"code", "libelle", "description", "methode_valorisation", "compte_vente"},
    .colonnes{
        {"code", code(20), obligatoire, unique},
        {"libelle", texte(255), obligatoire},
        {"description", texte(255)},
        {"famille_parente_code", reference(FAMILLES_ARTICLES)},
        {"suivi_stock", drapeau, defaut(1)},
        {"methode_valorisation", texte(20), defaut("CMUP")},
        {"taux_marge_defaut", nombre},
        {"unite_vente_defaut_code", reference(UNITES_MESURE)},
        {"unite_achat_defaut_code", reference(UNITES_MESURE)},
        {"vendre_en_negatif", drapeau, defaut(1)},
        {"disponible_pos", drapeau, defaut(1)},
        {"code_type_tarif_defaut", reference(TYPES_TARIFS)},
        {"categorie_comptable_vente_code", reference(CATEGORIES_COMPTABLES)},
        {"categorie_comptable_achat_code", reference(CATEGORIES_COMPTABLES)},
        {"compte_vente", texte(20)},
        {"compte_achat", texte(20)},
        {"compte_stock", texte(20)},
        {"racine_reference", texte(20)},
        {"racine_code_barres", texte(20)},
        {"est_abonnement", drapeau},
        {"est_actif", drapeau, defaut(1)},
        {"date_creation", instant},
        {"date_modification", instant},
        {"notes", texte_long},
    },
};

const ModelDef UNITES_MESURE = {
    .table = "unites_mesure",
    .libelle = "libelle",
    .cherche{"code", "libelle", "libelle_court", "type_mesure"},
    .colonnes{
        {"code", code(20), obligatoire, unique},
        {"libelle", texte(255), obligatoire},
        {"libelle_court", texte(255)},
        {"type_mesure", texte(255)},
        {"est_actif", drapeau, defaut(1)},
    },
};

// So many base units sold or bought as one: a carton of 12, a sack of 50 kg.
const ModelDef CONDITIONNEMENTS = {
    .table = "conditionnements",
    .libelle = "libelle",
    .cherche{"code", "libelle", "code_barre"},
    .choix{.filtre = "est_actif = 1"},
    .colonnes{
        {"code", code(50), obligatoire, unique},
        {"libelle", texte(100), obligatoire},
        {"code_barre", texte(50)},
        {"quantite_contenu", nombre, defaut(1)},
        {"contenu_variable", drapeau, a_part},
        {"unite_code", reference(UNITES_MESURE)},
        {"poids_brut", nombre},
        {"poids_net", nombre},
        {"longueur", nombre},
        {"largeur", nombre},
        {"hauteur", nombre},
        {"est_defaut", drapeau},
        {"est_actif", drapeau, defaut(1)},
    },
};

const ModelDef ARTICLES = {
    .table = "articles",
    .libelle = "designation",
    .cherche{"code", "code_barre", "designation", "designation_courte", "description"},
    .tri = "designation, code",
    .vue =
        "(SELECT a.*, (SELECT f.libelle FROM familles_articles f WHERE f.code = a.famille_code) AS famille_libelle,"
        " (SELECT COALESCE(SUM(s.quantite_reelle), 0) FROM stocks s WHERE s.article_code = a.code) AS stock_total"
        " FROM articles a)",
    .choix{.filtre = articles_model::hors_abonnement()},
    .colonnes{
        {"code", code(50), obligatoire, unique},
        {"code_barre", texte(255)},
        {"designation", texte(255), obligatoire},
        {"designation_courte", texte(255)},
        {"description", texte(255)},
        {"famille_code", reference(FAMILLES_ARTICLES)},
        {"type_article", texte(20), defaut("BIEN")},
        {"est_vendu", drapeau, defaut(1)},
        {"est_achete", drapeau, defaut(1)},
        {"est_actif", drapeau, defaut(1)},
        {"disponible_pos", drapeau, defaut(1)},
        {"afficher_composants", drapeau, nul},
        {"unite_vente_code", reference(UNITES_MESURE)},
        {"unite_achat_code", reference(UNITES_MESURE)},
        {"coefficient_conversion", nombre, defaut(1)},
        {"conditionnement_vente_defaut", reference(CONDITIONNEMENTS)},
        {"conditionnement_achat_defaut", reference(CONDITIONNEMENTS)},
        {"suivi_stock", drapeau, defaut(1)},
        {"vendre_en_negatif", drapeau, defaut(1)},
        {"methode_valorisation", texte(20), defaut("CMUP")},
        {"stock_mini", nombre},
        {"stock_maxi", nombre},
        {"stock_initial", nombre},
        {"delai_reappro", entier},
        {"depot_defaut_code", reference(DEPOTS)},
        {"emplacement_defaut_code", reference(EMPLACEMENTS_DEPOT)},
        {"gere_lots", drapeau},
        {"gere_peremption", drapeau},
        {"duree_conservation_jours", entier},
        {"delai_alerte_peremption_jours", entier, defaut(30)},
        {"fournisseur_principal_code", texte(50)},
        {"reference_fournisseur", texte(255)},
        {"prix_achat_ht", nombre},
        {"prix_revient", nombre},
        {"prix_vente_ht", nombre},
        {"prix_vente_ht_gros", nombre},
        {"prix_vente_ht_demi_gros", nombre},
        {"taux_marge", nombre},
        {"taux_remise_max", nombre, min_valeur(0, REMISE), max_valeur(100, REMISE)},
        {"code_type_tarif_defaut", reference(TYPES_TARIFS)},
        {"non_soumis_taxes", drapeau},
        {"categorie_comptable_vente_code", reference(CATEGORIES_COMPTABLES)},
        {"categorie_comptable_achat_code", reference(CATEGORIES_COMPTABLES)},
        {"compte_vente", texte(20)},
        {"compte_achat", texte(20)},
        {"compte_stock", texte(20)},
        {"image_chemin", texte(255)},
        {"image_principale", texte(300)},
        {"image1", texte(300)},
        {"image2", texte(300)},
        {"image3", texte(300)},
        {"image4", texte(300)},
        {"image5", texte(300)},
        {"document_principal", texte(300)},
        {"document1", texte(300)},
        {"document2", texte(300)},
        {"document3", texte(300)},
        {"document4", texte(300)},
        {"document5", texte(300)},
        {"date_creation", instant},
        {"date_modification", instant},
        {"notes", texte_long},
    },
    .verifier = verifier_article,
};

// A component of a composed article.
const ModelDef ARTICLES_COMPOSES = {
    .table = "articles_composes",
    .libelle = "article_compose_code",
    .cherche{"notes"},
    .colonnes{
        {"article_compose_code", reference(ARTICLES), obligatoire},
        {"composant_code", reference(ARTICLES), obligatoire},
        {"quantite", nombre, defaut(1)},
        {"unite_code", reference(UNITES_MESURE)},
        {"est_optionnel", drapeau},
        {"ordre", entier},
        {"notes", texte_long},
    },
};

// The terms of one article for one packaging; they come before those of the packaging itself.
const ModelDef CONDITIONNEMENTS_ARTICLES = {
    .table = "conditionnements_articles",
    .libelle = "article_code",
    .cherche{"article_code", "conditionnement_code", "code_barre"},
    .colonnes{
        {"article_code", reference(ARTICLES), obligatoire},
        {"conditionnement_code", reference(CONDITIONNEMENTS), obligatoire},
        {"type_usage", texte(20), defaut("TOUS")},
        {"quantite_contenu", nombre},
        {"prix_vente_ht", nombre},
        {"prix_achat_ht", nombre},
        {"code_barre", texte(50)},
        {"est_actif", drapeau, defaut(1)},
    },
};

// A purchase price taken over from an earlier system.
const ModelDef REPRISES_PRIX_ACHAT = {
    .table = "reprises_prix_achat",
    .libelle = "article_code",
    .cherche{"article_code"},
    .colonnes{
        {"article_code", reference(ARTICLES), obligatoire},
        {"prix_achat_ht", nombre},
        {"date_reprise", date, du_jour},
    },
};

namespace articles_model {

std::string hors_abonnement(std::string_view alias) {
    return "(NOT " + filtre(true, alias) + " OR EXISTS (SELECT 1 FROM options_logiciel o WHERE o.abo_articles_visibles = 1))";
}

std::string filtre(std::optional<bool> abonnement, std::string_view alias) {
    if (!abonnement) return {};
    if (!*abonnement) return hors_abonnement(alias);
    return "EXISTS (SELECT 1 FROM familles_articles f WHERE f.code = " + std::string(alias) + (alias.empty() ? "" : ".") +
           "famille_code AND f.est_abonnement = 1)";
}

bool est_famille_abonnement(DatabaseWorker& db, std::string_view famille) {
    return !famille.empty() && db.fetch_scalar("SELECT est_abonnement FROM familles_articles WHERE code = ?", {famille}).vrai();
}

std::string motif_article_refuse(DatabaseWorker& db, std::string_view article, std::string_view famille) {
    const bool refuse = est_famille_abonnement(db, famille) &&
                        db.fetch_scalar(
                              "SELECT COUNT(*) FROM articles a WHERE a.code = ? AND (a.type_article = 'COMPOSE'"
                              " OR EXISTS (SELECT 1 FROM stocks s WHERE s.article_code = a.code"
                              " AND (s.quantite_reelle <> 0 OR s.quantite_reservee <> 0 OR s.quantite_commandee <> 0))"
                              " OR EXISTS (SELECT 1 FROM mouvements_stock m WHERE m.article_code = a.code)"
                              " OR EXISTS (SELECT 1 FROM articles_composes c WHERE c.article_compose_code = a.code)"
                              " OR EXISTS (SELECT 1 FROM articles_composes c WHERE c.composant_code = a.code))",
                              {article})
                                .entier() > 0;
    return refuse ? tr("Cet article a du stock, des mouvements de stock ou une composition : il ne peut pas entrer dans une "
                       "famille d'abonnement.")
                  : "";
}

}  // namespace articles_model

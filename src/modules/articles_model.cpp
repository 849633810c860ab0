/*
 * Defines the tables of articles, families, units, packagings and kits, with the rules for
 * changing or deleting their rows, and builds the SQL conditions that decide which articles a list
 * shows. What makes an article a subscription is the est_abonnement flag of its family, which the
 * checks and the conditions both read. The motif_ functions return a text that says why a change
 * is refused, or an empty one, and the verifier_ functions attach that text to the column
 * concerned. The proteger_ functions throw instead, since a deletion has no column to blame.
 * Stock, movements and composition are the facts that block a change of nature.
 */
#include "modules/articles_model.h"

#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/stock_model.h"
#include "utils/langues.h"

using namespace modele;

namespace {

// One message for both bounds of taux_remise_max in ARTICLES, so that 0 and 100 are explained in
// the same words.
constexpr const char* REMISE = a_traduire("La remise doit être comprise entre 0 et 100 %.");

// Compared in capitals, so a type written "compose" counts as a kit too. It takes any row, which
// lets verifier_article ask the same question of the new values and of the stored ones.
bool compose(const Row& article) {
    return majuscules(article.texte("type_article")) == articles_model::TYPE_COMPOSE;
}

// Compares the new values with the stored row, so that the costlier questions are asked only when
// the column they depend on has changed. The order counts: the family rule may clear gere_lots,
// and the lot rule at the end must see the result.
void verifier_article(BaseModel& article) {
    if (const std::string code = article.texte("code"); code != article.stocke().texte("code")) {
        // An import asks this for each of its articles: every engine has an index for it.
        std::string meme = article.db().est_sqlite() ? "code = ? COLLATE NOCASE" : "UPPER(code) = UPPER(?)";
        // The values follow the order of the placeholders: the code, then the article's own id,
        // which keeps it from clashing with itself. On MySQL one more condition is put in front,
        // so the code is inserted again at the beginning, giving code, code, id.
        Params valeurs = {code, article.cle().entier()};
        // That of MySQL is on a column of its own, which an old base may still lack, and takes accents for nothing.
        if (article.db().est_mysql() && article.db().ordre_expr("articles", "code_humain") == "code_humain")
            meme = "code_humain = ? AND " + meme, valeurs.insert(valeurs.begin(), code);
        // Reads the code as the other article spells it. Someone who types "abc" while "ABC"
        // exists is shown "ABC", the one to look for.
        const Value autre = article.db().fetch_scalar("SELECT code FROM articles WHERE " + meme + " AND id <> ?", valeurs);
        if (!autre.est_null())
            article.refuser("code", tr("Le code « {code} » est déjà pris par un autre article.", {{"code", autre}}));
    }
    const std::string code_barre = article.texte("code_barre");
    // An empty barcode is never a duplicate, so many articles may go without one. The designation
    // is fetched because the message names the other article by it.
    if (!code_barre.empty() && code_barre != article.stocke().texte("code_barre"))
        if (const auto autre = article.db().fetch_one("SELECT designation FROM articles WHERE code_barre = ? AND code <> ?",
                                                      {code_barre, article["code"]}))
            article.refuser("code_barre",
                            tr("Ce code-barres est déjà celui de « {article} ».", {{"article", (*autre)["designation"]}}));
    // Checked on each save, even when the family has not changed, so that an article of a
    // subscription family cannot have its stock tracking switched on again later.
    if (const auto famille = article.texte("famille_code"); articles_model::est_famille_abonnement(article.db(), famille)) {
        // A kit is refused before the database is asked about stock. When nothing stands in the
        // way, the three tracking flags are forced to 0 whatever was entered, since a subscription
        // has no stock to follow.
        if (compose(article.valeurs()))
            article.refuser("type_article", tr("Un article d'abonnement ne peut pas être un article composé."));
        else if (auto motif = articles_model::motif_article_refuse(article.db(), article.texte("code"), famille); !motif.empty())
            article.refuser("famille_code", std::move(motif));
        else
            article.mettre({{"suivi_stock", 0}, {"gere_lots", 0}, {"gere_peremption", 0}});
    }
    // Only crossing the line between kit and plain article matters: BIEN to SERVICE passes, BIEN
    // to COMPOSE is examined. The stored code is used because document lines and movements still
    // name the article by it.
    if (!article.est_nouveau() && compose(article.valeurs()) != compose(article.stocke()))
        if (auto motif = articles_model::motif_nature_figee(article.db(), article.stocke().texte("code")); !motif.empty())
            article.refuser("type_article", std::move(motif));
    if (article.valeurs().vrai("gere_lots")) {
        article.mettre("vendre_en_negatif", 0);  // a lot has what it has
    } else if (article.stocke().vrai("gere_lots")) {
        // Reached only when lot tracking is being switched off, by the user or by the family rule
        // above. The stock is looked up under the stored code, the one its rows carry.
        const double stock = stock_model::a_du_stock(article.db(), article.stocke()["code"].vue());
        if (stock > 0)
            article.refuser("gere_lots", tr("Impossible de désactiver le suivi par lots : il reste {stock:g} en stock. "
                                            "Écoulez ou déstockez l'article d'abord.",
                                            {{"stock", stock}}));
    }
}

/// An article that something names stays: its label and its prices are read there.
void proteger_article(BaseModel& article) {
    // The stored code, not a value edited but never saved, is what other tables refer to.
    const Value& code = article.stocke()["code"];
    const auto kits = article.db().fetch_all(
        "SELECT c.article_compose_code AS code, a.designation FROM articles_composes c"
        " JOIN articles a ON a.code = c.article_compose_code WHERE c.composant_code = ? ORDER BY c.article_compose_code",
        {code});
    // Asked before the other tables because here the kits can be listed, which tells the user what
    // to undo. With 20 kits, {n} says 20 and the list shows the first 15 in order of code.
    if (!kits.empty()) {
        std::vector<std::string> liste;
        for (std::size_t i = 0; i < std::min<std::size_t>(15, kits.size()); ++i)
            liste.push_back("  • " + kits[i].texte("code") + " — " + kits[i].texte("designation"));
        throw ErreurMetier(
            tr("« {label} » est un composant de {n} article(s) composé(s) :\n\n{liste}\n\nRetirez-le de leur "
               "composition avant de le supprimer.",
               {{"label", article.display_label()}, {"n", kits.size()}, {"liste", joindre(liste, "\n")}}));
    }
    // Each of these tables names articles by code. The first one with a matching row stops the
    // deletion, and the remaining ones are not queried.
    for (const char* table : {"lignes_documents", "mouvements_stock", "lignes_tickets_pos", "lignes_abonnements"})
        if (article.db().table(table).where("article_code", "=", code).exists())
            throw ErreurMetier(
                tr("Impossible de supprimer « {label} » : cet article est utilisé dans des mouvements de stock, des "
                   "lignes de documents ou comme composant. Désactivez-le plutôt en décochant « Actif ».",
                   {{"label", article.display_label()}}));
}

/// A family that others or articles name stays.
void proteger_famille(BaseModel& famille) {
    // Counts the rows of a table whose column holds the stored code of this family. Only direct
    // links count, so a family two levels down is seen through its own parent.
    const auto nombre = [&](const char* table, const char* colonne) {
        return famille.db().table(table).where(colonne, "=", famille.stocke()["code"]).count();
    };
    const auto articles = nombre("articles", "famille_code"), familles = nombre("familles_articles", "famille_parente_code");
    if (articles || familles)
        throw ErreurMetier(tr("« {label} » a encore {a} article(s) et {f} sous-famille(s) : changez-les d'abord de famille.",
                              {{"label", famille.display_label()}, {"a", articles}, {"f", familles}}));
}

/// Under a subscription family it becomes one, with all its articles. No family stands above itself.
void verifier_famille(BaseModel& famille) {
    // The branch is computed only when a parent is given and differs from the stored one, since
    // branche reads the whole table of families.
    const std::string parente = famille.texte("famille_parente_code");
    if (!parente.empty() && parente != famille.stocke().texte("famille_parente_code")) {
        // The branch begins with the family itself, so naming itself as parent is refused along
        // with naming a descendant. If B is under A and C under B, the branch of A is A, B, C, and
        // C cannot become the parent of A.
        const auto branche = articles_model::branche(famille.db(), famille.texte("code"));
        if (std::ranges::find(branche, parente) != branche.end())
            famille.refuser("famille_parente_code", tr("Cette famille est elle-même, ou dépend déjà de celle-ci."));
    }
    // Nothing to inherit when the stored family already is a subscription family, or when the
    // parent is not one. An empty parent counts as not one.
    if (famille.stocke().vrai("est_abonnement") ||
        !articles_model::est_famille_abonnement(famille.db(), famille.texte("famille_parente_code")))
        return;
    // The family would turn its articles into subscriptions, with those of the families below it,
    // so one of them that has stock or a composition is enough to refuse the new parent.
    if (auto motif = articles_model::motif_refus(famille.db(), famille.texte("code"), true); !motif.empty())
        return famille.refuser("famille_parente_code", std::move(motif));
    // The flag is copied onto the family itself because est_famille_abonnement and filtre read
    // only the article's own family and do not climb to its parents.
    famille.mettre({{"est_abonnement", 1}, {"suivi_stock", 0}});
}

}  // namespace

// A family of articles; most columns are what a new article of the family starts with.
const ModelDef FAMILLES_ARTICLES = {
    .table = "familles_articles",
    .libelle = "libelle",
    .cherche{"code", "libelle", "description", "methode_valorisation", "compte_vente"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"description", "Description", texte(255)},
        {"famille_parente_code", "Famille parente (hiérarchie)", reference(FAMILLES_ARTICLES)},
        {"suivi_stock", "Suivi stock", drapeau, defaut(1)},
        {"methode_valorisation", "Méthode de valorisation", texte(20), defaut("CMUP")},
        {"taux_marge_defaut", "Taux de marge (%)", nombre, cout},
        {"unite_vente_defaut_code", "Unité de vente", reference(UNITES_MESURE)},
        {"unite_achat_defaut_code", "Unité d'achat", reference(UNITES_MESURE)},
        {"vendre_en_negatif", "Autoriser la vente en stock négatif", drapeau, defaut(1)},
        {"disponible_pos", "Disponible au point de vente", drapeau, defaut(1)},
        {"code_type_tarif_defaut", "Tarif par défaut", reference(TYPES_TARIFS)},
        {"categorie_comptable_vente_code", "Catégorie comptable — Vente", reference(CATEGORIES_COMPTABLES)},
        {"categorie_comptable_achat_code", "Catégorie comptable — Achat", reference(CATEGORIES_COMPTABLES)},
        {"compte_vente", "Compte de vente", texte(20)},
        {"compte_achat", "Compte d'achat", texte(20)},
        {"compte_stock", "Compte de stock", texte(20)},
        {"racine_reference", "Racine référence article", texte(20)},
        {"racine_code_barres", "Racine code-barres", texte(20)},
        {"est_abonnement", "Article d'abonnement", drapeau},
        {"est_actif", "Famille active", drapeau, defaut(1)},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
        {"notes", "Notes internes", texte_long},
    },
    .verifier = verifier_famille,
    .avant_suppression = proteger_famille,
};

// Families, articles, packagings and kit components all refer to these units.
const ModelDef UNITES_MESURE = {
    .table = "unites_mesure",
    .libelle = "libelle",
    .cherche{"code", "libelle", "libelle_court", "type_mesure"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"libelle_court", "Abréviation", texte(255)},
        {"type_mesure", "Type de mesure", texte(255)},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

// So many base units sold or bought as one: a carton of 12, a sack of 50 kg.
const ModelDef CONDITIONNEMENTS = {
    .table = "conditionnements",
    .libelle = "libelle",
    .cherche{"code", "libelle", "code_barre"},
    .choix{.filtre = "est_actif = 1"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(50), obligatoire, unique},
        {"libelle", "Libellé", texte(100), obligatoire},
        {"code_barre", "Code barre", texte(50)},
        {"quantite_contenu", "Quantité contenue", nombre, defaut(1)},
        {"contenu_variable", "Contenu variable", drapeau, a_part},
        {"unite_code", "Unité de base", reference(UNITES_MESURE)},
        {"poids_brut", "Poids brut (kg)", nombre},
        {"poids_net", "Poids net (kg)", nombre},
        {"longueur", "Longueur (cm)", nombre},
        {"largeur", "Largeur (cm)", nombre},
        {"hauteur", "Hauteur (cm)", nombre},
        {"est_defaut", "Conditionnement par défaut", drapeau},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

// The view adds the label of the family and the real quantity summed over the rows of stocks, 0
// when there are none. The filter of the choice list is built once, when this definition is, but
// its text reads the option inside the SQL, so a change of the option shows from the next query
// on.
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
    .grande = true,
    .reglage = true,
    .colonnes{
        {"code", "Code", code(50), obligatoire, unique},
        {"code_barre", "Code barre", code(255)},
        {"designation", "Désignation", texte(255), obligatoire},
        {"designation_courte", "Désignation courte", texte(255)},
        {"description", "Description", texte(255)},
        {"famille_code", "Famille d'articles", reference(FAMILLES_ARTICLES)},
        {"type_article", "Type", texte(20), defaut("BIEN"), suggere(articles_model::TYPES)},
        {"est_vendu", "Article vendu", drapeau, defaut(1)},
        {"est_achete", "Article acheté", drapeau, defaut(1)},
        {"est_actif", "Article actif", drapeau, defaut(1)},
        {"disponible_pos", "Disponible au point de vente", drapeau, defaut(1)},
        {"afficher_composants", "Composants affichés", drapeau, nul},
        {"unite_vente_code", "Unité de vente", reference(UNITES_MESURE)},
        {"unite_achat_code", "Unité d'achat", reference(UNITES_MESURE)},
        {"coefficient_conversion", "Coefficient conversion", nombre, defaut(1)},
        {"conditionnement_vente_defaut", "Conditionnement vente", reference(CONDITIONNEMENTS)},
        {"conditionnement_achat_defaut", "Conditionnement achat", reference(CONDITIONNEMENTS)},
        {"suivi_stock", "Suivi du stock activé", drapeau, defaut(1)},
        {"vendre_en_negatif", "Autoriser la vente en stock négatif", drapeau, defaut(1)},
        {"methode_valorisation", "Méthode de valorisation", texte(20), defaut("CMUP")},
        {"stock_mini", "Stock minimum", nombre},
        {"stock_maxi", "Stock maximum", nombre},
        {"stock_initial", "Stock initial", nombre},
        {"delai_reappro", "Délai réappro (j)", entier},
        {"depot_defaut_code", "Dépôt", reference(DEPOTS)},
        {"emplacement_defaut_code", "Emplacement", reference(EMPLACEMENTS_DEPOT)},
        {"gere_lots", "Suivi par lots (saisie du n° de lot sur les documents)", drapeau},
        {"gere_peremption", "Suivi des dates de péremption", drapeau},
        {"duree_conservation_jours", "Durée de conservation (j)", entier},
        {"delai_alerte_peremption_jours", "Alerte avant péremption (j)", entier, defaut(30)},
        {"fournisseur_principal_code", "Fournisseur principal", texte(50)},
        {"reference_fournisseur", "Référence fournisseur", texte(255)},
        {"prix_achat_ht", "Prix d'achat HT", nombre, cout},
        {"prix_revient", "Prix de revient", nombre, cout},
        {"prix_vente_ht", "Prix vente (détail)", nombre},
        {"prix_vente_ht_gros", "Prix vente (gros)", nombre},
        {"prix_vente_ht_demi_gros", "Prix vente (demi-gros)", nombre},
        {"taux_marge", "Taux de marge (%)", nombre, cout},
        {"taux_remise_max", "Remise maximale accordée (%)", nombre, min_valeur(0, REMISE), max_valeur(100, REMISE)},
        {"code_type_tarif_defaut", "Tarif par défaut de l'article", reference(TYPES_TARIFS)},
        {"non_soumis_taxes", "Article non soumis aux taxes", drapeau},
        {"categorie_comptable_vente_code", "Catégorie comptable — Vente", reference(CATEGORIES_COMPTABLES)},
        {"categorie_comptable_achat_code", "Catégorie comptable — Achat", reference(CATEGORIES_COMPTABLES)},
        {"compte_vente", "Compte de vente", texte(20)},
        {"compte_achat", "Compte d'achat", texte(20)},
        {"compte_stock", "Compte de stock", texte(20)},
        {"image_chemin", "Image", texte(255)},
        {"image_principale", "Image principale", texte(300)},
        {"image1", "Image 1", texte(300)},
        {"image2", "Image 2", texte(300)},
        {"image3", "Image 3", texte(300)},
        {"image4", "Image 4", texte(300)},
        {"image5", "Image 5", texte(300)},
        {"document_principal", "Document principal", texte(300)},
        {"document1", "Document 1", texte(300)},
        {"document2", "Document 2", texte(300)},
        {"document3", "Document 3", texte(300)},
        {"document4", "Document 4", texte(300)},
        {"document5", "Document 5", texte(300)},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
        {"notes", "Notes internes", texte_long},
    },
    .verifier = verifier_article,
    .avant_suppression = proteger_article,
};

// A component of a composed article.
const ModelDef ARTICLES_COMPOSES = {
    .table = "articles_composes",
    .libelle = "article_compose_code",
    .cherche{"notes"},
    .reglage = true,
    .colonnes{
        {"article_compose_code", "Article composé", reference(ARTICLES), obligatoire},
        {"composant_code", "Composant", reference(ARTICLES), obligatoire},
        {"quantite", "Quantité", nombre, defaut(1)},
        {"unite_code", "Unité de base", reference(UNITES_MESURE)},
        {"est_optionnel", "Facultatif", drapeau},
        {"ordre", "Ordre", entier},
        {"notes", "Notes", texte_long},
    },
};

// The terms of one article for one packaging; they come before those of the packaging itself.
const ModelDef CONDITIONNEMENTS_ARTICLES = {
    .table = "conditionnements_articles",
    .libelle = "article_code",
    .cherche{"article_code", "conditionnement_code", "code_barre"},
    .reglage = true,
    .colonnes{
        {"article_code", "Article", reference(ARTICLES), obligatoire},
        {"conditionnement_code", "Conditionnement", reference(CONDITIONNEMENTS), obligatoire},
        {"type_usage", "Usage", texte(20), defaut("TOUS")},
        {"quantite_contenu", "Quantité contenue", nombre},
        {"prix_vente_ht", "Prix de vente HT", nombre},
        {"prix_achat_ht", "Prix d'achat HT", nombre, cout},
        {"code_barre", "Code barre", texte(50)},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

// A purchase price taken over from an earlier system.
const ModelDef REPRISES_PRIX_ACHAT = {
    .table = "reprises_prix_achat",
    .libelle = "article_code",
    .cherche{"article_code"},
    .colonnes{
        {"article_code", "Article", reference(ARTICLES), obligatoire},
        {"prix_achat_ht", "Prix d'achat HT", nombre, cout},
        {"date_reprise", "Date de reprise", date, du_jour},
    },
};

namespace articles_model {

namespace {

// Aliases that no caller has, or its own table would be hidden from the condition.
constexpr const char* TOUS_VISIBLES = "EXISTS (SELECT 1 FROM options_logiciel oab_abo WHERE oab_abo.abo_articles_visibles = 1)";

/// The stock, past or present, of an article `a` that a subscription would hide.
constexpr const char* A_UN_STOCK =
    "(a.type_article = 'COMPOSE'"
    " OR EXISTS (SELECT 1 FROM stocks s WHERE s.article_code = a.code"
    " AND (s.quantite_reelle <> 0 OR s.quantite_reservee <> 0 OR s.quantite_commandee <> 0))"
    " OR EXISTS (SELECT 1 FROM mouvements_stock m WHERE m.article_code = a.code)"
    " OR EXISTS (SELECT 1 FROM articles_composes c WHERE c.article_compose_code = a.code)"
    " OR EXISTS (SELECT 1 FROM articles_composes c WHERE c.composant_code = a.code))";

// With alias "a" and "famille_code" this gives "a.famille_code"; with an empty alias, the bare
// column name. The bare name still reaches the outer query from inside filtre, because
// FAMILLES_ARTICLES has no column called famille_code. Adding one there would silently change what
// the condition compares.
std::string colonne(std::string_view alias, const char* nom) {
    return std::string(alias) + (alias.empty() ? "" : ".") + nom;
}

}  // namespace

// Each first member is the name of a column of ARTICLES, so an added picture needs its column
// there and its entry here.
const std::vector<Piece> IMAGES = {
    {"image_principale", a_traduire("Image principale")},
    {"image1", a_traduire("Image 1")},
    {"image2", a_traduire("Image 2")},
    {"image3", a_traduire("Image 3")},
    {"image4", a_traduire("Image 4")},
    {"image5", a_traduire("Image 5")},
};
// Paired with the document columns of ARTICLES in the same way as IMAGES is with the pictures.
const std::vector<Piece> DOCUMENTS = {
    {"document_principal", a_traduire("Document principal")},
    {"document1", a_traduire("Document 1")},
    {"document2", a_traduire("Document 2")},
    {"document3", a_traduire("Document 3")},
    {"document4", a_traduire("Document 4")},
    {"document5", a_traduire("Document 5")},
};

// The lot flag wins over the permission, so a row with gere_lots = 1 and vendre_en_negatif = 1
// gives 0. An unset permission counts as 1, like the default of the column. The alias must not be
// empty, since the dot is written in any case.
std::string expr_vente_negative(std::string_view alias) {
    const std::string a(alias);
    return "CASE WHEN " + a + ".gere_lots = 1 THEN 0 ELSE COALESCE(" + a + ".vendre_en_negatif, 1) END";
}

// Negates the condition of filtre(true) rather than looking for an ordinary family, so an article
// without a family, or whose family is not found, stays listed. The outer brackets let callers
// join it with AND without the OR spilling over.
std::string hors_abonnement(std::string_view alias) {
    return "(NOT " + filtre(true, alias) + " OR " + TOUS_VISIBLES + ")";
}

// Only the true case writes SQL of its own. The false case goes to hors_abonnement, which comes
// back here with true, so the two call each other once and stop. With false, subscriptions may
// still appear, if the option shows them.
std::string filtre(std::optional<bool> abonnement, std::string_view alias) {
    if (!abonnement) return {};
    if (!*abonnement) return hors_abonnement(alias);
    return "EXISTS (SELECT 1 FROM familles_articles fab_abo WHERE fab_abo.code = " + colonne(alias, "famille_code") +
           " AND fab_abo.est_abonnement = 1)";
}

// A family whose flag was never set counts as an ordinary one through the COALESCE. The option is
// the same as for articles, so both lists open up together.
std::string familles_hors_abonnement(std::string_view alias) {
    return "(COALESCE(" + colonne(alias, "est_abonnement") + ", 0) = 0 OR " + TOUS_VISIBLES + ")";
}

// An empty code is answered without a query. Only the flag of this very family is read, which is
// why verifier_famille copies it down from the parent.
bool est_famille_abonnement(DatabaseWorker& db, std::string_view famille) {
    return !famille.empty() && db.fetch_scalar("SELECT est_abonnement FROM familles_articles WHERE code = ?", {famille}).vrai();
}

// The condition is taken without an alias because the query reads articles under its own name. The
// option that shows subscriptions among the others plays no part: this tells what the article is,
// not whether it is listed.
bool est_article_abonnement(DatabaseWorker& db, std::string_view article) {
    return !article.empty() && db.table("articles").where("code", "=", article).where_raw(filtre(true)).exists();
}

// Reads the table once, then walks down level by level in memory. The given code comes first, even
// if no row carries it yet, as for a family being created.
std::vector<std::string> branche(DatabaseWorker& db, const std::string& famille) {
    const auto familles = db.fetch_all("SELECT code, famille_parente_code FROM familles_articles");
    std::vector<std::string> codes = {famille};
    // The list grows while it is walked, which is why it goes by index: an iterator would be
    // invalidated by push_back. From {A}, with B under A and C under B, it becomes {A, B}, then
    // {A, B, C}. A code already in the list is not added again, so the walk ends even if the
    // stored parents form a loop.
    for (std::size_t i = 0; i < codes.size(); ++i)
        for (const Row& f : familles)
            if (f["famille_parente_code"].vue() == codes[i] && std::ranges::find(codes, f["code"].vue()) == codes.end())
                codes.push_back(f.texte("code"));
    return codes;
}

// Prepares the query without running it, so a caller can choose when to send it. A row comes back
// for a kit and none for anything else; the value selected has no meaning.
Question question_compose(DatabaseWorker& db, std::string_view article) {
    return db.table("articles")
        .select("1")
        .where("code", "=", article)
        .where("type_article", "=", TYPE_COMPOSE)
        .limit(1)
        .question();
}

// Runs question_compose, so the test for a kit is written in a single place for those who ask at
// once and those who ask later.
bool est_compose(DatabaseWorker& db, std::string_view article) {
    return db.fetch_one(question_compose(db, article)).has_value();
}

// Two things fix the nature of an article: lines of documents that act on stock, then movements of
// its own. The first is tested before the second because its message also covers the composition.
std::string motif_nature_figee(DatabaseWorker& db, std::string_view article) {
    // An article may have been sold a hundred thousand times.
    constexpr std::int64_t COMPTEES = 100;
    // Reads at most 101 ids instead of counting them all. Cancelled documents are left out, as are
    // those that touch neither the real stock nor the reserved or ordered quantities, so a
    // quotation without such effects blocks nothing. 100 rows are shown as "100", and 101 as "plus
    // de 100".
    const auto lignes =
        std::ssize(db.fetch_all("SELECT l.id FROM lignes_documents l JOIN entetes_documents e ON e.numero = l.document_numero"
                                " WHERE l.article_code = ? AND e.statut <> 'ANNULE'"
                                " AND (e.impact_stock = 1 OR e.impact_stock_reserve_ou_commande = 1)",
                                {article}, {COMPTEES + 1, {}}));
    if (lignes)
        return tr(
            "L'article figure sur {n} ligne(s) de pièces qui agissent sur le stock : il ne peut plus changer de nature "
            "(article simple ↔ composé), et sa composition éventuelle est figée.",
            {{"n", lignes > COMPTEES ? tr("plus de {n}", {{"n", COMPTEES}}) : std::to_string(lignes)}});
    // A kit that somebody counted, when one still could, has no stock of its own for all that.
    const bool kit =
        est_compose(db, article) || db.table("articles_composes").where("article_compose_code", "=", article).exists();
    // A stock count recorded on a kit is ignored, but other types of movement on it still count.
    // An article is taken for a kit by its type or by having composition rows, whichever is found.
    const auto mouvements = db.table("mouvements_stock")
                                .where("article_code", "=", article)
                                .where("type_mouvement", "<>", kit ? "INVENTAIRE" : "")
                                .count();
    if (mouvements)
        return tr("L'article a {m} mouvement(s) de stock : il a un stock propre et ne peut plus devenir un article composé.",
                  {{"m", mouvements}});
    return {};
}

// The stock is queried only once the family is known to be a subscription family. An article not
// yet stored has no row to match, so it may enter such a family freely. The table must be called
// "a" here, because A_UN_STOCK is written for that alias.
std::string motif_article_refuse(DatabaseWorker& db, std::string_view article, std::string_view famille) {
    if (!est_famille_abonnement(db, famille) ||
        !db.table("articles a").where("a.code", "=", article).where_raw(A_UN_STOCK).exists())
        return {};
    return tr(
        "Cet article a du stock, des mouvements de stock ou une composition : il ne peut pas entrer dans une famille "
        "d'abonnement.");
}

// The two directions ask different questions. Ceasing to be a subscription depends on the parent
// alone; becoming one depends on the articles of the whole branch. A family without a code has
// neither, so nothing is refused.
std::string motif_refus(DatabaseWorker& db, const std::string& famille, bool abonnement) {
    if (famille.empty()) return {};
    if (!abonnement) {
        // The join finds a row only if the direct parent exists and is a subscription family.
        // Without this refusal a family could leave the subscriptions while still standing under
        // one, against what verifier_famille enforces.
        const auto parente = db.fetch_one(
            "SELECT p.libelle FROM familles_articles f JOIN familles_articles p ON p.code = f.famille_parente_code"
            " WHERE f.code = ? AND p.est_abonnement = 1",
            {famille});
        return parente
                   ? tr("Cette famille dépend de « {parente} », qui est une famille d'abonnement : c'est sur elle que le réglage "
                        "se change.",
                        {{"parente", (*parente)["libelle"]}})
                   : "";
    }
    // The branch covers this family and those below it. Its codes always include at least the
    // family itself, so the list given to where_in is never empty.
    const auto codes = branche(db, famille);
    const auto articles = db.table("articles a")
                              .select("a.code")
                              .where_in("a.famille_code", Params(codes.begin(), codes.end()))
                              .where_raw(A_UN_STOCK)
                              .order_by("a.code")
                              .get();
    if (articles.empty()) return {};
    std::vector<std::string> exemples;
    // Up to five codes are shown as examples, in order of code. With 7 blocking articles the
    // message says 7, gives five codes and ends with "…"; with 5 or fewer there is no ellipsis.
    for (std::size_t i = 0; i < std::min<std::size_t>(5, articles.size()); ++i) exemples.push_back(articles[i].texte("code"));
    return tr(
        "{n} article(s) de cette famille ont du stock, des mouvements de stock ou une composition ({exemples}) : ils ne "
        "peuvent pas devenir des articles d'abonnement. Soldez leur stock, ou changez-les de famille.",
        {{"n", articles.size()}, {"exemples", joindre(exemples, ", ") + (articles.size() > exemples.size() ? "…" : "")}});
}

}  // namespace articles_model

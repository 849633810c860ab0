// Articles, clients, suppliers and families, written by a phone. Each answer carries the rows that its copy takes, so that it
// need not read all again.

#include "base/fichiers.h"
#include "base/textes.h"
#include "db/ensemble.h"
#include "modules/modeles.h"
#include "passerelle/arguments.h"
#include "passerelle/copie.h"
#include "passerelle/familles_mobiles.h"
#include "passerelle/fiches_mobiles.h"
#include "passerelle/operations.h"
#include "services/articles/fichiers_articles.h"
#include "services/caisse/reglages_pos.h"
#include "services/societe/modules_optionnels.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <map>

namespace {

using arguments::texte;

constexpr const char* FAMILLES = "familles_articles";
// Column of `articles` that holds the name of the picture. The same word tells `fichiers_articles`
// which picture is meant.
constexpr const char* PHOTO = "image_principale";
// Counted on distinct names, after blanks and repeats are gone.
constexpr std::size_t MINIATURES_PAR_APPEL = 20;

ErreurMetier fiche_inconnue() {
    return ErreurMetier::saisie(tr("Fiche inconnue."), "table", "inconnue");
}

/// What the copy calls the table of a record.
std::string dans_la_copie(const std::string& table) {
    // Families alone have another name there. Both the rows sent and the codes reported as deleted
    // must go through this name.
    return table == FAMILLES ? "familles" : table;
}

// For a client the shape is {"code": ..., "copie": {"clients": [row]}}. Callers add further tables
// under `copie`, such as the taxes.
Json reponse(const std::string& table, const Row& fiche) {
    return {{"code", fiche.texte("code")},
            {"copie", {{dans_la_copie(table), Json::array({copie::ligne(dans_la_copie(table), fiche)})}}}};
}

// Sale taxes of an article or a family -------------------------------------------------------------------------------------

using Taxes = std::map<std::string, Value>;  // the rate that is theirs, or null

/// Nothing when the phone says nothing of them.
std::optional<Taxes> lire_taxes(DatabaseWorker& db, const Json& args) {
    // Missing and empty are not the same: no list leaves the taxes as they are, while an empty
    // list gives an empty map, and `remplacer_taxes` then takes away every sale tax.
    if (!args.contains("taxes") || args["taxes"].is_null()) return {};
    Taxes taxes;
    for (const Json& taxe : arguments::liste(args, "taxes")) {
        // An entry that is not an object is looked up under an empty code, so it meets the same
        // check as an unknown tax before its rate is read.
        const std::string code = taxe.is_object() ? texte(taxe, "code") : "";
        if (!db.fetch_one("SELECT code FROM types_taxes WHERE code = ?", {code}))
            throw ErreurMetier::saisie(tr("Taxe {code} inconnue.", {{"code", code}}), "taxes", "inconnue");
        const auto taux = arguments::nombre(taxe, "taux_personnalise");
        // A code given twice keeps its last rate. Without a rate the value is null, which is
        // written as such and clears an earlier one.
        taxes[code] = taux ? Value(*taux) : Value();
    }
    return taxes;
}

/// These alone apply to its sales from here on; those of its purchases stay. Gives all its rows.
Json remplacer_taxes(DatabaseWorker& db, const ModelDef& liens, const char* colonne, const std::string& code, Taxes taxes) {
    // All the writes share one block, and a refused save leaves it by exception, so the rows at
    // the end are not read after a partial replacement. `taxes` is taken by value because the loop
    // uses it up.
    return db.bloc([&] {
        // Lays the change over a copy of the link and saves it through the model. For a new link,
        // the row holds just the column of its parent.
        const auto ecrire = [&](const Row& lien, const Row& change) {
            BaseModel fiche(db, liens, Row(lien).mettre(change));
            if (!fiche.save()) throw fiche.erreur();
        };
        // Say the links are T1 for sales, T2 for purchases and sales, T3 for sales, and the phone
        // sends T1 and T4. T1 is updated and struck from the map, T2 loses its sales flag, T3 is
        // deleted, and T4, still in the map, is created below.
        for (const Row& lien : modeles::for_parent(db, liens, colonne, code)) {
            if (const auto voulue = taxes.find(lien.texte("taxe_code")); voulue != taxes.end()) {
                ecrire(lien, {{"s_applique_vente", 1}, {"est_actif", 1}, {"taux_personnalise", voulue->second}});
                taxes.erase(voulue);
            } else if (lien.vrai("s_applique_achat")) {
                // The link also serves purchases, so deleting it would change them too.
                ecrire(lien, {{"s_applique_vente", 0}});
            } else {
                db.delete_from(liens.table, "id = ?", {lien["id"]});
            }
        }
        // What is left in the map had no link yet. Purchases are switched off explicitly, because
        // these taxes were asked for sales.
        for (const auto& [taxe, taux] : taxes)
            ecrire({{colonne, code}}, {{"taxe_code", taxe}, {"taux_personnalise", taux}, {"s_applique_achat", 0}});
        Json lignes = Json::array();
        // Read again after the writes, so that new links come with the values the database gave
        // them and links for purchases are included.
        for (const Row& lien : modeles::for_parent(db, liens, colonne, code)) lignes.push_back(json::ligne(lien));
        return lignes;
    });
}

// Records --------------------------------------------------------------------------------------------------------------------

Json enregistrer(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string table = texte(args, "table", {.requis = true});
    if (!fiches_mobiles::genre(table)) throw fiche_inconnue();
    const Json champs = args.value("champs", Json());
    if (!champs.is_null() && !champs.is_object()) throw ErreurMetier::saisie(tr("champs : objet attendu."), "champs", "objet");
    // Read before the record is written, so that an unknown tax is refused first. Taxes sent with
    // another table are ignored.
    const auto taxes = table == "articles" ? lire_taxes(db, args) : std::nullopt;
    const Row fiche = fiches_mobiles::enregistrer(db, table, champs, texte(args, "code"));
    Json sortie = reponse(table, fiche);
    // The code comes from the saved row, since the phone may have sent none.
    if (taxes)
        sortie["copie"]["taxes_articles"] = remplacer_taxes(db, TAXES_ARTICLES, "article_code", fiche.texte("code"), *taxes);
    return sortie;
}

Json activer(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string table = texte(args, "table", {.requis = true}), code = texte(args, "code", {.requis = true});
    const bool actif = arguments::booleen(args, "actif", true);
    if (table == FAMILLES) {
        // The list of operations lets in whoever may update any one of the four tables. The right
        // on families themselves is therefore demanded here.
        operations::exiger({FAMILLES, "UPDATE"});
        return reponse(table, familles_mobiles::modifier(db, code, {{"est_actif", actif}}));
    }
    if (!fiches_mobiles::genre(table)) throw fiche_inconnue();
    // The walk-in client of the till cannot be switched off while the POS module is open;
    // switching it on is not stopped. The settings are read last, when all the cheaper tests hold.
    if (table == "clients" && !actif && modules_optionnels::module_ouvert(db, Module::POS) &&
        reglages_pos::lire(db).client_comptoir == code)
        throw ErreurMetier(tr("Le client de passage ne se modifie pas."));
    return reponse(table, fiches_mobiles::enregistrer(db, table, {{"est_actif", actif}}, code));
}

/// Where a record that has served is named: it stays.
struct Usage {
    // Without `tiers_type`, `colonne` is compared with the code of the record; with it, with its
    // `id`. The type is then needed because a client and a supplier can have the same `id`.
    const char* table;
    const char* colonne;
    const char* tiers_type = nullptr;  // then `colonne` is a key, and the row says whose
};
// The keys also decide which tables `supprimer` accepts, and each must have a model, since
// `supprimer` uses that of `modeles::par_table` without a test. A compound article counts as used
// on both sides: as the compound and as a component.
const std::map<std::string, std::vector<Usage>> USAGES = {
    {"articles",
     {{"mouvements_stock", "article_code"},
      {"lignes_documents", "article_code"},
      {"lignes_tickets_pos", "article_code"},
      {"articles_composes", "article_compose_code"},
      {"articles_composes", "composant_code"},
      {"lignes_abonnements", "article_code"},
      {"lots_articles", "article_code"}}},
    {"clients",
     {{"tickets_pos", "client_code"}, {"entetes_documents", "tiers_id", "CLIENT"}, {"reglements", "tiers_id", "CLIENT"}}},
    {"fournisseurs", {{"entetes_documents", "tiers_id", "FOURNISSEUR"}, {"reglements", "tiers_id", "FOURNISSEUR"}}},
    {FAMILLES, {{"articles", "famille_code"}}},
};

// `table` must be a key of `USAGES`, or `at` throws. Table and column names come from that
// constant, and the values are bound. For a client with `id` 7, the query on `reglements` looks
// for `tiers_id` 7 with `tiers_type` CLIENT. The search stops at the first use found.
bool a_servi(DatabaseWorker& db, const std::string& table, const Row& fiche) {
    return std::ranges::any_of(USAGES.at(table), [&](const Usage& u) {
        const std::string cherche = "SELECT id FROM " + std::string(u.table) + " WHERE " + u.colonne + " = ?";
        return (u.tiers_type ? db.fetch_one(cherche + " AND tiers_type = ?", {fiche["id"], u.tiers_type})
                             : db.fetch_one(cherche, {fiche["code"]}))
            .has_value();
    });
}

Json supprimer(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string table = texte(args, "table", {.requis = true}), code = texte(args, "code", {.requis = true});
    if (!USAGES.contains(table)) throw fiche_inconnue();
    // As in `activer`, the right is checked for this very table. The name is taken from the key of
    // the map, which outlives the call, unlike the local `table`.
    operations::exiger({USAGES.find(table)->first, "DELETE"});
    auto fiche = modeles::par_code(db, *modeles::par_table(table), code);
    if (!fiche) throw ErreurMetier::introuvable(tr("Fiche introuvable."));
    const std::string nom = fiche->display_label();
    if (a_servi(db, table, fiche->valeurs()))
        throw ErreurMetier(tr("« {nom} » a déjà servi : il ne se supprime pas, désactivez-le.", {{"nom", nom}}));
    // The rows in `stocks` are not counted as a use, so they are removed with the article, and
    // before it. A reference that `USAGES` does not list is caught by the database and becomes a
    // refusal in plain words; other errors pass unchanged.
    try {
        db.bloc([&] {
            if (table == "articles") db.delete_from("stocks", "article_code = ?", {code});
            static_cast<void>(fiche->delete_());
        });
    } catch (const ErreurBase& e) {
        if (e.genre != ErreurBase::REFERENCE) throw;
        throw ErreurMetier(tr("« {nom} » est cité ailleurs : il ne se supprime pas, désactivez-le.", {{"nom", nom}}));
    }
    // `fiche` still holds its values in memory after the deletion, so the path can be worked out
    // here. The lambda keeps its own copy of it, because the local one is gone once this block
    // ends.
    if (table == "articles")
        if (const auto photo = fichiers_articles::chemin(db, PHOTO, fiche->texte(PHOTO)))
            Ensemble::ensuite(db, [photo = *photo] {
                // With an error code, `remove` reports a missing or locked file without throwing,
                // and the thumbnail is still forgotten.
                std::error_code ignoree;
                std::filesystem::remove(photo, ignoree);
                fichiers_articles::oublier_miniature(photo);
            });
    action("Fiche %s %s supprimée", {table, code});
    // Codes go under `supprimes` rather than `copie`, since there is no row left to send.
    return {{"code", code}, {"supprimes", {{dans_la_copie(table), Json::array({code})}}}};
}

// Photos -----------------------------------------------------------------------------------------------------------------------

Json photo(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string code = texte(args, "code", {.requis = true});
    if (!modeles::par_code(db, ARTICLES, code)) throw ErreurMetier::introuvable(tr("Article introuvable."));
    // No picture in the call means that the present one is taken away.
    if (const auto jpeg = familles_mobiles::lire_photo(args)) {
        // `joindre` takes a path, so the bytes go through a file first. The folder lives until the
        // end of this branch and must not be destroyed before `joindre` returns.
        const fichiers::DossierTemporaire dossier("photo-recue");
        fichiers::ecrire(dossier / "photo.jpg", *jpeg);
        fichiers_articles::joindre(db, code, PHOTO, dossier / "photo.jpg");
    } else {
        fichiers_articles::retirer(db, code, PHOTO);
    }
    // Read again because the column of the picture may have changed. The article was found above,
    // hence no second test.
    return reponse("articles", modeles::par_code(db, ARTICLES, code)->valeurs());
}

Json miniatures(DatabaseWorker& db, const Contexte&, const Json& args) {
    Params noms;
    for (const Json& nom : arguments::liste(args, "noms")) {
        // What is not text becomes empty and is dropped. Repeats are dropped as well, so 25 names
        // of which 6 are repeats leave 19 and pass the limit of 20.
        const std::string net(nom.is_string() ? rogner(nom.get<std::string>()) : "");
        if (!net.empty() && std::ranges::find(noms, Value(net)) == noms.end()) noms.push_back(net);
    }
    if (noms.size() > MINIATURES_PAR_APPEL)
        throw ErreurMetier::saisie(tr("Au plus {n} photos par appel.", {{"n", MINIATURES_PAR_APPEL}}), "noms", "trop");
    Json images = Json::object();
    // Every name asked for starts as null, so the phone gets an answer for each one, even if no
    // article carries it or no thumbnail can be had.
    for (const Value& nom : noms) images[nom.texte()] = nullptr;
    // Names are matched against the articles first: one that no article carries does not reach
    // `fichiers_articles`.
    for (const Row& article : db.find_in("articles", PHOTO, noms))
        if (const auto jpeg = fichiers_articles::miniature(db, article.texte(PHOTO)))
            images[article.texte(PHOTO)] = crypto::en_base64(*jpeg);
    return {{"miniatures", images}};
}

// Families -------------------------------------------------------------------------------------------------------------------

Json avec_taxes(DatabaseWorker& db, const Row& famille, const std::optional<Taxes>& taxes) {
    Json sortie = reponse(FAMILLES, famille);
    if (taxes)
        sortie["copie"]["taxes_familles"] = remplacer_taxes(db, TAXES_FAMILLES, "famille_code", famille.texte("code"), *taxes);
    return sortie;
}

Json creer_famille(DatabaseWorker& db, const Contexte&, const Json& args) {
    // The name and the taxes are both checked before `creer` writes the family.
    const std::string libelle = familles_mobiles::verifier_nom(db, texte(args, "libelle"));
    const auto taxes = lire_taxes(db, args);
    return avec_taxes(db, familles_mobiles::creer(db, libelle), taxes);
}

Json modifier_famille(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string code = texte(args, "code", {.requis = true});
    if (!modeles::par_code(db, FAMILLES_ARTICLES, code)) throw ErreurMetier::introuvable(tr("Famille introuvable."));
    Row change;
    // A null or missing name leaves the present one. `change` can then stay empty, and `modifier`
    // is still called because its row makes the answer.
    if (args.contains("libelle") && !args["libelle"].is_null())
        change.mettre("libelle", familles_mobiles::verifier_nom(db, texte(args, "libelle"), code));
    const auto taxes = lire_taxes(db, args);
    if (taxes && !rbac().can(FAMILLES, "UPDATE")) operations::exiger({"types_taxes", "UPDATE"});
    return avec_taxes(db, familles_mobiles::modifier(db, code, change), taxes);
}

// Pairs each table with each permission: two permissions without families give 6 choices, one
// permission with families gives 4. One of them is enough to enter, so the functions must check
// the table they are really given.
Operation::AuChoix une_des_fiches(std::initializer_list<Permission> permissions, bool familles) {
    Operation::AuChoix droits;
    for (const Ressource table : {Ressource("articles"), Ressource("clients"), Ressource("fournisseurs"), Ressource(FAMILLES)})
        for (const Permission permission : permissions)
            if (familles || table != Ressource(FAMILLES)) droits.push_back({table, permission});
    return droits;
}

}  // namespace

// No module is asked for here. Thumbnails are also open to whoever may create till tickets,
// without the right to list articles.
const std::vector<Operation> operations::FICHES = {
    {"fiches.enregistrer", enregistrer, Operation::ECRIT, {une_des_fiches({"CREATE", "UPDATE"}, false)}},
    {"fiches.activer", activer, Operation::ECRIT, {une_des_fiches({"UPDATE"}, true)}},
    {"fiches.supprimer", supprimer, Operation::ECRIT, {une_des_fiches({"DELETE"}, true)}},
    {"articles.photo", photo, Operation::ECRIT, {{{"articles", "UPDATE"}}}},
    {"articles.miniatures", miniatures, Operation::LIT, {{{"articles", "LIST"}, {"tickets_pos", "CREATE"}}}},
    {"familles.creer", creer_famille, Operation::ECRIT, {{{FAMILLES, "CREATE"}}}},
    {"familles.modifier", modifier_famille, Operation::ECRIT, {{{FAMILLES, "UPDATE"}}}},
};

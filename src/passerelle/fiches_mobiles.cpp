/*
 * Writes one article, client or supplier from the JSON of a phone. enregistrer leads: it finds the
 * kind and the stored record, has lire turn the body into columns, checks them, then saves and
 * reads the row back. A change and a creation take the same path and differ in the row they start
 * from: the stored one, or one that nouvelle completes. GENRES decides which fields pass, here and
 * in the import of lots. Refusals are thrown before anything is saved, except those of the save
 * itself.
 */
#include "passerelle/fiches_mobiles.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "passerelle/arguments.h"
#include "services/articles/nouvelles_fiches.h"
#include "services/droits/acte.h"
#include "services/tarification/tarifs_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace fiches_mobiles {

// A field must be a column of the table's model, since lire uses the column that it looks up
// without testing it. What is not listed is dropped silently: a supplier sent with
// "plafond_credit" is saved without it.
const std::vector<Genre> GENRES = {
    {"articles",
     {"code", "designation", "famille_code", "code_barre", "type_article", "unite_vente_code", "prix_vente_ht", "prix_achat_ht",
      "est_actif", "suivi_stock", "stock_mini", "vendre_en_negatif", "non_soumis_taxes"}},
    {"clients",
     {"code", "raison_sociale", "telephone1", "mobile", "email", "adresse_ligne1", "ville", "numero_contribuable", "est_actif",
      "notes", "plafond_credit", "est_exonere"}},
    {"fournisseurs",
     {"code", "raison_sociale", "telephone1", "mobile", "email", "adresse_ligne1", "ville", "numero_contribuable", "est_actif",
      "notes"}},
};

namespace {

constexpr const char *BIEN = "BIEN", *SERVICE = "SERVICE", *COMPOSE = "COMPOSE";

struct Mots {
    std::string creer, modifier;  // refused
};
// Whole sentences for each table, as the French article changes with the noun. Any table but the
// first two gets the words of the suppliers, so a new kind in GENRES needs its own branch here.
Mots mots(std::string_view table) {
    if (table == "articles")
        return {tr("Vous n'avez pas le droit de créer l'article."), tr("Vous n'avez pas le droit de modifier l'article.")};
    if (table == "clients")
        return {tr("Vous n'avez pas le droit de créer le client."), tr("Vous n'avez pas le droit de modifier le client.")};
    return {tr("Vous n'avez pas le droit de créer le fournisseur."), tr("Vous n'avez pas le droit de modifier le fournisseur.")};
}

// The field must be in the body, as lire makes sure. Null and empty text count as 0, and a text
// may have a decimal comma: "12,5" gives 12.5. A boolean, a list or an object is refused like a
// text that is no number, and so is a number above the maximum.
Value lire_nombre(const Json& corps, const char* champ) {
    const Json& recu = corps.at(champ);
    if (recu.is_null() || recu == "") return 0;
    const auto lu = recu.is_number()   ? std::optional(recu.get<double>())
                    : recu.is_string() ? lire_reel(remplacer(recu.get<std::string>(), ",", "."))
                                       : std::nullopt;
    const std::string nom(champ);
    if (!lu || *lu > arguments::MAXIMUM)
        throw ErreurMetier::saisie(tr_valeur(nom, tr("nombre attendu.")), champ, "nombre attendu");
    if (*lu < 0) throw ErreurMetier::saisie(tr_valeur(nom, tr("la valeur ne peut pas être négative.")), champ, "positif");
    return *lu;
}

/// The fields that the phone sent, as their columns keep them.
Row lire(const Genre& genre, const Json& corps) {
    const ModelDef& def = *modeles::par_table(genre.table);
    Row recus;
    for (const char* champ : genre.champs) {
        if (!corps.contains(champ)) continue;
        const ColonneDef& colonne = *def.colonne(champ);
        if (colonne.sorte == Sorte::DRAPEAU) {
            const Json& v = corps[champ];
            // Whatever is not one of these forms of yes, null included, is stored as no.
            recus.mettre(champ, v == true || v == 1 || v == "1" || v == "true" || v == "True");
        } else if (colonne.est_nombre()) {
            recus.mettre(champ, lire_nombre(corps, champ));
        } else {
            const std::string texte = arguments::texte(corps, champ);
            // A text sent empty clears its column, while a field that was not sent is not in the
            // row at all and keeps its stored value.
            recus.mettre(champ, texte.empty() ? Value() : Value(texte));
        }
    }
    return recus;
}

// An empty reference passes: naming no family or no unit is allowed, naming an unknown one is not.
void exiger_existant(DatabaseWorker& db, const Row& recus, const char* champ, const char* table) {
    const std::string code = recus.texte(champ);
    if (!code.empty() && !db.table(table).where("code", "=", code).exists())
        throw ErreurMetier::saisie(tr_valeur(champ, tr("{code} inconnu.", {{"code", code}})), champ, "inconnu");
}

/// What the record names, and what phones leave to the desk.
void verifier_article(DatabaseWorker& db, Row& recus, const Row& stocke) {
    exiger_existant(db, recus, "famille_code", "familles_articles");
    exiger_existant(db, recus, "unite_vente_code", "unites_mesure");
    if (recus.contient("type_article")) {
        const std::string voulu = recus.est_vide("type_article") ? BIEN : majuscules(recus.texte("type_article"));
        const std::string actuel = majuscules(stocke.texte("type_article"));
        // A type that does not change always passes, so a phone may send a composed article back
        // with its other fields changed. Otherwise only BIEN and SERVICE can be reached, and the
        // next test keeps a composed article from becoming either. A type sent empty means BIEN.
        if (voulu != actuel && voulu != BIEN && voulu != SERVICE)
            throw ErreurMetier::saisie(tr("Un article composé se crée au bureau (composition)."), "type_article",
                                       "BIEN ou SERVICE");
        if (voulu != actuel && actuel == COMPOSE)
            throw ErreurMetier::saisie(tr("Le type d'un article composé se change au bureau."), "type_article", "non modifiable");
        recus.mettre("type_article", voulu);
    }
    if (recus.est_vide("code_barre")) return;
    const std::string autre = db.fetch_scalar("SELECT code FROM articles WHERE code_barre = ?", {recus["code_barre"]}).texte();
    // The article itself may carry the code already; sending its own barcode again is no
    // duplicate.
    if (!autre.empty() && autre != stocke.texte("code"))
        throw ErreurMetier::saisie(tr("Code-barre déjà porté par l'article {autre}.", {{"autre", autre}}), "code_barre",
                                   "déjà pris");
}

BaseModel nouvelle(DatabaseWorker& db, const ModelDef& def, const Row& recus) {
    // Completed before the test, because the code may come from the options and not from the
    // phone.
    const Row valeurs = nouvelles_fiches::completer(db, def.table, recus);
    if (modeles::par_code(db, def, valeurs["code"]))
        throw ErreurMetier::saisie(tr("Le code {code} existe déjà.", {{"code", valeurs["code"]}}), "code", "déjà pris");
    return BaseModel(db, def, valeurs);
}

/// An empty text names no row of another table.
void vider_references(BaseModel& fiche) {
    // The columns are known by their names alone. "code_barre" starts with "code_" too, so an
    // empty barcode is also stored as null.
    for (const ColonneDef& colonne : fiche.def().colonnes)
        if ((colonne.nom.ends_with("_code") || colonne.nom.starts_with("code_")) && fiche[colonne.nom].est_vide())
            fiche.mettre(colonne.nom, Value());
}

}  // namespace

const Genre* genre(std::string_view table) {
    const auto g = std::ranges::find(GENRES, table, [](const Genre& g) { return std::string_view(g.table); });
    return g == GENRES.end() ? nullptr : &*g;
}

Row enregistrer(DatabaseWorker& db, std::string_view table, const Json& corps, const std::string& code) {
    const Genre* genre = fiches_mobiles::genre(table);
    if (!genre) throw ErreurMetier::introuvable(tr("Fiche inconnue : {table}.", {{"table", table}}));
    const ModelDef& def = *modeles::par_table(table);
    std::optional<BaseModel> fiche;
    if (!code.empty() && !(fiche = modeles::par_code(db, def, code)))
        throw ErreurMetier::introuvable(tr("Fiche {code} introuvable.", {{"code", code}}));
    // A copy taken before the new values go in: the checks and the comparison of prices below need
    // the old ones.
    const Row stocke = fiche ? fiche->valeurs() : Row();
    const Acte acte(table, fiche ? Permission("UPDATE") : Permission("CREATE"), fiche ? mots(table).modifier : mots(table).creer);

    Row recus = lire(*genre, corps.is_object() ? corps : Json::object());
    // The right to change articles is asked even for a creation, and the field counts as soon as
    // it is in the body, whatever its value.
    if (recus.contient("prix_achat_ht") && !rbac().can("articles", "UPDATE"))
        throw ErreurMetier(tr("Vous n'avez pas le droit de saisir le prix d'achat."), "DROIT_REFUSE", 403,
                           {{"prix_achat_ht", "non autorisé"}});
    if (fiche) {
        // The same code sent again is accepted, then taken out, so that the column is never
        // written by a change.
        if (!recus.est_vide("code") && recus.texte("code") != stocke.texte("code"))
            throw ErreurMetier::saisie(tr("Le code d'une fiche ne se change pas."), "code", "non modifiable");
        recus.retirer("code");
    }
    if (table == "articles") verifier_article(db, recus, stocke);
    if (fiche)
        fiche->mettre(recus);
    else
        fiche = nouvelle(db, def, recus);
    vider_references(*fiche);
    const std::string ecrit = db.bloc([&] {
        if (!fiche->save()) throw fiche->erreur();
        // The tariffs follow only when the sale price differs from the stored one, and only after
        // the save, as suivre_fiche is given nothing but the code.
        if (table == "articles" && (*fiche)["prix_vente_ht"].reel() != stocke.reel("prix_vente_ht"))
            tarifs_service::suivre_fiche(db, fiche->texte("code"));
        return fiche->texte("code");
    });
    action("Fiche %s %s %s", {table, ecrit, stocke.empty() ? "créée" : "modifiée"});
    return db.fetch_one("SELECT * FROM " + def.table + " WHERE code = ?", {ecrit}).value_or(Row());
}

// "  Savon   de  MARSEILLE " gives "savon de marseille". The import uses this key to find a name
// again, so changing it changes what counts as a duplicate.
std::string cle_nom(std::string_view nom) {
    std::string cle;
    for (const std::string& mot : decouper(nom, " "))
        if (!rogner(mot).empty()) cle += (cle.empty() ? "" : " ") + minuscules(rogner(mot));
    return cle;
}

}  // namespace fiches_mobiles

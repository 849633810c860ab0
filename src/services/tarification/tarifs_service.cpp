/*
 * Works out which price category prices an article, and keeps the stored prices in step. The
 * default categories are listed from the most precise level to the least, the unusable ones are
 * dropped, the article's prices are attached, and the first positive price wins. Nothing is kept
 * between calls: the state is in the database, where the price in force lives both in
 * `tarifs_articles` and on the article's record. Some functions therefore write one side from the
 * other, and `tarifs_clients` is rebuilt from the client's record.
 */
#include "services/tarification/tarifs_service.h"

#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "services/droits/acte.h"
#include "services/droits/fiches.h"
#include "services/tarification/taxes_service.h"
#include "utils/langues.h"

#include <algorithm>
#include <set>

namespace tarifs_service {

namespace {

// Caps the climb, which costs one query a family: the defaults of parents beyond the twentieth
// family are not looked at.
constexpr std::size_t PROFONDEUR_MAX = 20;  // families above one another

struct Niveau {
    std::string tarif_code;
    Origine origine;
    std::string origine_code;
};

/// The default categories as they are set, level by level.
std::vector<Niveau> niveaux(DatabaseWorker& db, const Row& article, std::string_view client_code) {
    std::vector<Niveau> liste;
    const auto ajouter = [&](const Value& tarif, Origine origine, std::string_view de) {
        if (!tarif.est_vide()) liste.push_back({tarif.texte(), origine, std::string(de)});
    };
    if (!client_code.empty())
        ajouter(db.fetch_scalar("SELECT code_type_tarif FROM clients WHERE code = ?", {client_code}), Origine::CLIENT,
                client_code);

    ajouter(article["code_type_tarif_defaut"], Origine::ARTICLE, article.texte("code"));
    std::set<std::string> vues;
    // `vues` serves both as the guard against loops and as the depth count. With A under B and B
    // under A, both defaults are added, then the second A fails to insert and the climb ends.
    for (std::string code = article.texte("famille_code"); !code.empty() && vues.size() < PROFONDEUR_MAX;) {
        if (!vues.insert(code).second) break;  // families that are each other's parents
        const auto famille =
            db.fetch_one("SELECT famille_parente_code, code_type_tarif_defaut FROM familles_articles WHERE code = ?", {code});
        if (!famille) break;
        ajouter((*famille)["code_type_tarif_defaut"], Origine::FAMILLE, code);
        code = famille->texte("famille_parente_code");
    }
    ajouter(db.fetch_scalar("SELECT code FROM types_tarifs WHERE est_defaut = 1 AND actif = 1 ORDER BY id"), Origine::APPLI, "");
    return liste;
}

Tarif lire(const Row& type) {
    return {.code = type.texte("code"), .libelle = type.texte("libelle"), .est_ttc = type.vrai("est_ttc")};
}

}  // namespace

std::string libelle(Origine origine) {
    switch (origine) {
        case Origine::CLIENT: return tr("client");
        case Origine::ARTICLE: return tr("article");
        case Origine::FAMILLE: return tr("famille");
        default: return tr("application");
    }
}

std::vector<Tarif> tarifs_candidats(DatabaseWorker& db, std::string_view article_code, std::string_view client_code) {
    const auto article =
        db.fetch_one("SELECT code, famille_code, code_type_tarif_defaut FROM articles WHERE code = ?", {article_code});
    return tarifs_candidats(db, article.value_or(Row()), client_code);
}

// Categories without a price stay in the list with `prix` at 0, because `prix_vente` still needs
// to know whether one of them includes taxes.
std::vector<Tarif> tarifs_candidats(DatabaseWorker& db, const Row& article, std::string_view client_code) {
    std::vector<Tarif> candidats;
    const auto par_defaut = niveaux(db, article, client_code);
    if (par_defaut.empty()) return candidats;
    // Few categories, and few prices an article: each is read in one journey, and those of all its articles together.
    const auto types = db.fetch_all("SELECT code, libelle, est_ttc FROM types_tarifs WHERE actif = 1");
    const auto prix =
        db.fetch_all("SELECT code_tarif, prix_ht, prix_ttc FROM tarifs_articles WHERE code_article = ?", {article["code"]});
    std::set<std::string> vus;
    for (const Niveau& niveau : par_defaut) {
        const auto type = std::ranges::find(types, niveau.tarif_code, [](const Row& r) { return r.texte("code"); });
        // An inactive category is passed over before it reaches `vus`. With PRO for the client and
        // for the article and PUB for the application, the list is PRO, from the client, then PUB.
        if (type == types.end() || !vus.insert(niveau.tarif_code).second) continue;
        Tarif& tarif = candidats.emplace_back(lire(*type));
        tarif.origine = niveau.origine;
        tarif.origine_code = niveau.origine_code;
        const auto le_sien = std::ranges::find(prix, tarif.code, [](const Row& r) { return r.texte("code_tarif"); });
        // The category decides which of the two stored prices counts. A negative one becomes 0,
        // which means no price to the code that chooses.
        if (le_sien != prix.end()) tarif.prix = std::max(0.0, le_sien->reel(tarif.est_ttc ? "prix_ttc" : "prix_ht"));
    }
    return candidats;
}

// A price of 120 with a coefficient of 1.2 gives 100. The test on the coefficient avoids a
// division by zero, and the price then comes back unchanged.
double PrixVente::ht(double coefficient_ttc) const {
    return tarif && tarif->est_ttc && coefficient_ttc > 0 ? prix / coefficient_ttc : prix;
}

double PrixVente::ttc(double coefficient_ttc) const {
    return tarif && tarif->est_ttc ? prix : prix * coefficient_ttc;
}

// A category with a price wins over a more precise one without. Failing that, the first category
// with taxes is used, even behind one without taxes: a record at 10 with a coefficient of 1.2 then
// sells at 12.
PrixVente prix_vente(const std::vector<Tarif>& candidats, const PrixFiche& fiche, const Devise& devise) {
    for (const Tarif& tarif : candidats)
        if (tarif.prix > 0) return {tarif.prix, tarif};
    if (const auto ttc = std::ranges::find_if(candidats, &Tarif::est_ttc); ttc != candidats.end())
        return {devise.arrondir(fiche.ht * fiche.coefficient_ttc), *ttc};
    return {fiche.ht};
}

PrixVente prix_vente(DatabaseWorker& db, std::string_view article_code, const PrixFiche& fiche, std::string_view client_code) {
    const auto candidats = tarifs_candidats(db, article_code, client_code);
    return candidats.empty() ? PrixVente{fiche.ht} : prix_vente(candidats, fiche, Devise(db));
}

double prix_demande_ht(DatabaseWorker& db, const Row& article) {
    const auto candidats = tarifs_candidats(db, article);
    const double fiche = article.reel("prix_vente_ht");
    if (std::ranges::none_of(candidats, [](const Tarif& tarif) { return tarif.prix > 0; })) return fiche;
    // The temporary resolver lives until the end of this statement, which keeps the list that it
    // returns by reference valid for `coefficient_ttc`.
    const double coefficient =
        taxes_service::coefficient_ttc(taxes_service::TaxeResolver(db, Sens::VENTE).taxes_pour(article.texte("code")));
    // Six decimals let the price with taxes be found again: 19.99 at 1.2 gives 16.658333, and that
    // times 1.2 rounds to 19.99.
    return arrondi(prix_vente(candidats, {fiche, coefficient}, Devise(db)).ht(coefficient), 6);
}

std::optional<Tarif> tarif_par_code(DatabaseWorker& db, std::string_view code) {
    const auto type = db.table("types_tarifs").where("code", "=", code).first();
    return type ? std::optional(lire(*type)) : std::nullopt;
}

std::vector<modeles::Choix> choix_tarifs(DatabaseWorker& db) {
    std::vector<modeles::Choix> choix;
    for (const Row& type : db.table("types_tarifs").order_by(db.ordre_expr("types_tarifs", "libelle")).get())
        choix.push_back({type["code"],
                         type.vrai("actif") ? type.texte("libelle") : tr("{libelle} (inactif)", {{"libelle", type["libelle"]}})});
    return choix;
}

static Acte exiger_droit() {
    return Acte("types_tarifs", "UPDATE", tr("Vous n'avez pas le droit de modifier les tarifs."));
}

void affecter_article(DatabaseWorker& db, std::string_view tarif, std::string_view article) {
    const Acte acte = exiger_droit();
    BaseModel lien(db, TARIFS_ARTICLES, {{"code_tarif", tarif}, {"code_article", article}});
    if (!lien.save()) throw lien.erreur();
}

void retirer_article(DatabaseWorker& db, std::string_view tarif, std::string_view article) {
    const Acte acte = exiger_droit();
    db.delete_from("tarifs_articles", "code_tarif = ? AND code_article = ?", {tarif, article});
}

void definir_prix(DatabaseWorker& db, std::string_view tarif, std::string_view article, double prix_ht, double prix_ttc) {
    const Row lien = {{"code_tarif", tarif}, {"code_article", article}};
    // Searched before the right is asked for, because the right depends on whether the link
    // already exists.
    const auto connus = modeles::search(db, TARIFS_ARTICLES, {.criteres = lien});
    const Acte acte = fiches::exiger_parts("articles", connus.empty());
    BaseModel prix(db, TARIFS_ARTICLES, connus.empty() ? lien : connus.front());
    if (prix_ht == 0 && prix_ttc == 0)
        std::ignore = prix.delete_();  // gone already is as good
    else if (!prix.mettre({{"prix_ht", prix_ht}, {"prix_ttc", prix_ttc}}).save())
        throw prix.erreur();
}

void suivre_fiche(DatabaseWorker& db, std::string_view article) {
    // Asked without a client, so the first priced candidate is the category in force. The price
    // before taxes is copied as it is, and only the one with taxes is rounded to the currency.
    const auto candidats = tarifs_candidats(db, article);
    const auto en_force = std::ranges::find_if(candidats, [](const Tarif& tarif) { return tarif.prix > 0; });
    if (en_force == candidats.end()) return;
    const double ht = db.fetch_scalar("SELECT prix_vente_ht FROM articles WHERE code = ?", {article}).reel();
    taxes_service::TaxeResolver taxes(db, Sens::VENTE);
    const double ttc = ht * taxes_service::coefficient_ttc(taxes.taxes_pour(std::string(article)));
    definir_prix(db, en_force->code, article, ht, Devise(db).arrondir(ttc));
}

void suivre_prix(DatabaseWorker& db, std::string_view tarif, std::string_view article) {
    const auto type = tarif_par_code(db, tarif);
    const Params lien = {tarif, article};
    const auto prix =
        db.fetch_one("SELECT prix_ht, prix_ttc FROM tarifs_articles WHERE code_tarif = ? AND code_article = ?", lien);
    if (!type || !prix) return;
    const double coefficient =
        taxes_service::coefficient_ttc(taxes_service::TaxeResolver(db, Sens::VENTE).taxes_pour(std::string(article)));
    double ht = prix->reel("prix_ht"), ttc = prix->reel("prix_ttc");
    // The price in the category's own terms leads, unless it is not positive, in which case the
    // other does. With a coefficient of 1.2, a category with taxes at 24 gets 20 without; a
    // category without taxes takes that path only when its own price is missing.
    if (type->est_ttc ? ttc > 0 : ht <= 0)
        ht = arrondi(ttc / coefficient, 6);
    else
        ttc = Devise(db).arrondir(ht * coefficient);
    // Written before the candidates are read again, since this very price may be what puts the
    // category in force.
    db.update("tarifs_articles", {{"prix_ht", ht}, {"prix_ttc", ttc}}, "code_tarif = ? AND code_article = ?", lien);
    const auto candidats = tarifs_candidats(db, article);
    const auto en_force = std::ranges::find_if(candidats, [](const Tarif& t) { return t.prix > 0; });
    if (en_force != candidats.end() && en_force->code == type->code)
        db.update("articles", {{"prix_vente_ht", ht}, {"date_modification", db.maintenant_serveur()}}, "code = ?", {article});
}

void affecter_client(DatabaseWorker& db, std::string_view tarif, std::string_view client) {
    const Acte acte = exiger_droit();
    db.bloc([&] {
        db.update("clients", {{"code_type_tarif", tarif}, {"date_modification", db.maintenant_serveur()}}, "code = ?", {client});
        // Reads the category back from the client's row, so it has to come after the update.
        ranger_client(db, client);
    });
}

void retirer_client(DatabaseWorker& db, std::string_view tarif, std::string_view client) {
    const Acte acte = exiger_droit();
    db.bloc([&] {
        // The condition on the category spares a client who has moved to another one;
        // `ranger_client` then lists him under that one.
        db.update("clients", {{"code_type_tarif", nullptr}, {"date_modification", db.maintenant_serveur()}},
                  "code = ? AND code_type_tarif = ?", {client, tarif});
        ranger_client(db, client);
    });
}

void ranger_client(DatabaseWorker& db, std::string_view client) {
    db.bloc([&] {
        // Deleting first removes a former category. The join then inserts nothing for a client
        // without a category, or with one that `types_tarifs` doesn't hold.
        db.delete_from("tarifs_clients", "code_client = ?", {client});
        db.execute(
            "INSERT INTO tarifs_clients (code_tarif, code_client) SELECT t.code, c.code FROM clients c"
            " JOIN types_tarifs t ON t.code = c.code_type_tarif WHERE c.code = ?",
            {client});
    });
}

// A code that matches no row sets the flag to 0 everywhere, and `niveaux` then finds no
// application level.
void definir_defaut_appli(DatabaseWorker& db, std::string_view code) {
    const Acte acte = exiger_droit();
    // In one statement there are never two defaults, nor none between them.
    db.execute("UPDATE types_tarifs SET est_defaut = CASE WHEN code = ? THEN 1 ELSE 0 END", {code});
}

}  // namespace tarifs_service

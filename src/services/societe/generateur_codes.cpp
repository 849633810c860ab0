/*
 * Each code is a root followed by the number after the greatest one in use, read from the table
 * itself: no counter is kept. Roots and lengths come from the article's family or the company's
 * options, with built-in defaults behind them. EAN barcodes have their own path, with a fixed
 * length and a check digit, and list codes are made from a label instead. Nothing is reserved, so
 * a code must be saved before the next is asked for, or the same one comes back.
 */
#include "services/societe/generateur_codes.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/query_builder.h"
#include "modules/societe_model.h"
#include "utils/langues.h"

#include <algorithm>

namespace generateur_codes {

namespace {

constexpr std::size_t LONGUEUR_MAX = 20;
constexpr const char* EAN_DES_MAGASINS = "200";  // no maker has these numbers

/// What the columns of an entity are called, and what an empty option stands for.
struct Reglages {
    // `nom` is also the end of option columns: "client" leads to racine_code_client,
    // longueur_code_client and generation_auto_code_client.
    const char *table, *nom, *racine;
    std::int64_t longueur;
};
const Reglages& reglages(Entite entite) {
    // The entity's value is the index, so these rows must stay in the order of the enum.
    static constexpr Reglages TOUS[] = {
        {"clients", "client", "CLI-", 6}, {"fournisseurs", "fournisseur", "FOU-", 6}, {"employes", "employe", "EMP-", 3}};
    return TOUS[static_cast<std::size_t>(entite)];
}

std::string chiffres(std::string_view texte) {
    std::string seuls;
    std::ranges::copy_if(texte, std::back_inserter(seuls), [](char c) { return c >= '0' && c <= '9'; });
    return seuls;
}

/// Numbers as digits, since old codes may hold more than an integer does.
bool plus_petit(std::string_view a, std::string_view b) {
    // Without leading zeros, the longer number is the greater, and equal lengths compare as text:
    // "0099" is less than "100". Empty text counts as zero.
    a.remove_prefix(std::min(a.find_first_not_of('0'), a.size()));
    b.remove_prefix(std::min(b.find_first_not_of('0'), b.size()));
    return a.size() != b.size() ? a.size() < b.size() : a < b;
}
std::string plus_un(std::string nombre) {
    // The carry runs from the right: "199" gives "200". When every digit was a 9 a new one goes in
    // front, "999" giving "1000", and empty text gives "1".
    for (auto c = nombre.rbegin(); c != nombre.rend(); ++c) {
        if (*c != '9') {
            ++*c;
            return nombre;
        }
        *c = '0';
    }
    return "1" + nombre;
}
std::string sans_zeros(const std::string& nombre) {
    return nombre.substr(std::min(nombre.find_first_not_of('0'), nombre.size()));
}

/// The number after the greatest one that follows this root.
std::string suite(DatabaseWorker& db, const std::string& table, const std::string& colonne, std::string_view racine) {
    // Stays empty when no code has this root, and the first number is then 1.
    std::string dernier;
    db.parcourir("SELECT " + colonne + " AS code FROM " + table + " WHERE " + db.like_expr(colonne), {std::string(racine) + "%"},
                 [&](const Row& row) {
                     const std::string code = row.texte("code");
                     // "_" and "%" of a root are no patterns here.
                     if (minuscules(code.substr(0, racine.size())) != minuscules(racine)) return true;
                     // All digits after the root are joined, whatever stands between them: after
                     // "CLI-", "0012-3" counts as 123. With "CLI-0007" and "CLI-000041" in the
                     // table, the next number is 42.
                     if (auto nombre = chiffres(std::string_view(code).substr(racine.size())); plus_petit(dernier, nombre))
                         dernier = std::move(nombre);
                     return true;
                 });
    return plus_un(sans_zeros(dernier));
}

std::string composer(DatabaseWorker& db, const std::string& table, const std::string& colonne, std::string_view racine,
                     std::size_t longueur) {
    // Root "CLI-", next number 42 and length 6 give "CLI-000042".
    const std::string code = std::string(racine).append(avec_zeros(suite(db, table, colonne, racine), longueur));
    return std::string(premiers_caracteres(code, LONGUEUR_MAX));
}

char cle_ean(std::string_view donnees) {
    // The weights alternate 3 and 1 from the right, so the same loop serves both EAN lengths. For
    // "200000000001" the sum is 1*3 + 2*1 = 5, and the key is 5. The outer remainder turns a 10
    // into 0 when the sum is a multiple of ten.
    int somme = 0, poids = 3;
    for (auto c = donnees.rbegin(); c != donnees.rend(); ++c, poids = 4 - poids) somme += (*c - '0') * poids;
    return static_cast<char>('0' + (10 - somme % 10) % 10);
}

/// `longueur` digits and their check digit.
std::string composer_ean(DatabaseWorker& db, std::string_view racine, std::size_t longueur) {
    // The root is cut so that at least one digit is left to count with.
    const std::string debut = chiffres(racine).substr(0, longueur - 1);
    // Among texts of one length the last in order is the greatest number, which the index finds at once.
    std::string dernier = debut + std::string(longueur - debut.size(), '0');
    db.parcourir("SELECT code_barre FROM articles WHERE code_barre >= ? AND code_barre <= ? ORDER BY code_barre DESC",
                 {debut, debut + std::string(longueur + 1 - debut.size(), '9')}, [&](const Row& row) {
                     const std::string code = row.texte("code_barre");
                     // Text order also lets shorter codes and codes with letters into this range,
                     // and they are passed over until a full-length one made of digits turns up.
                     if (code.size() != longueur + 1 || chiffres(code) != code) return true;
                     // The check digit is dropped before counting: adding one to it would not give
                     // the next number.
                     dernier = code.substr(0, longueur);
                     return false;
                 });
    const std::string donnees = plus_un(dernier);
    // After root "200" and nine 9s comes "201000000000", which belongs to another root. A number
    // made of 9s alone grows by a digit instead. Both mean that the root is used up.
    if (donnees.size() > longueur || !donnees.starts_with(debut))
        throw ErreurMetier(
            tr("Capacité de numérotation EAN épuisée pour cette racine de code-barres (racine trop longue ou trop "
               "d'articles)."));
    return donnees + cle_ean(donnees);
}

std::string de_la_famille(DatabaseWorker& db, std::string_view famille_code, const char* colonne) {
    const auto famille = db.table("familles_articles").where("code", "=", famille_code).first();
    // An unknown family gives the same empty text as one without a root, so callers fall back to
    // their default in both cases.
    return famille ? famille->texte(colonne) : "";
}

std::string ou(const std::string& texte, std::string_view defaut) {
    return texte.empty() ? std::string(defaut) : texte;
}

}  // namespace

std::string generer_reference_article(DatabaseWorker& db, std::string_view famille_code) {
    const std::string racine = ou(de_la_famille(db, famille_code, "racine_reference"), "ART-");
    // One character is kept free of the root, so that a number can follow even the longest one.
    return composer(db, "articles", "code", premiers_caracteres(racine, LONGUEUR_MAX - 1), 6);
}

std::string generer_code_barre(DatabaseWorker& db, std::string_view famille_code, std::string_view type_code) {
    const Row options = societe_model::options(db).valeurs();
    // The type asked for comes before the company's, just as the family's root comes before hers
    // on the next line.
    const std::string type = majuscules(ou(std::string(type_code), options.texte("type_code_barres")));
    const std::string racine = ou(de_la_famille(db, famille_code, "racine_code_barres"), options.texte("racine_code_barre"));
    // Without a root, the next number after those of the goods it sells would be that of other goods.
    if (type == "EAN13" || type == "EAN8")
        return composer_ean(db, chiffres(racine).empty() ? EAN_DES_MAGASINS : racine, type == "EAN13" ? 12 : 7);
    // Other types fill all 20 characters. The root gets 16 at most, which leaves at least 4
    // digits, and a root of 2 characters is followed by 18.
    const auto debut = premiers_caracteres(racine, LONGUEUR_MAX - 4);
    return composer(db, "articles", "code_barre", debut, LONGUEUR_MAX - nb_caracteres(debut));
}

void proposer_les_codes(DatabaseWorker& db) {
    const ActeLibre acte;
    BaseModel options = societe_model::options(db);
    options.mettre({{"generation_auto_ref_article", 1},
                    {"generation_auto_code_client", 1},
                    {"generation_auto_code_fournisseur", 1},
                    {"generation_auto_code_employe", 1}});
    // A refused save is thrown, so that the caller can't go on as if the options were set.
    if (!options.save()) throw options.erreur();
}

bool generation_auto_active(DatabaseWorker& db, Entite entite) {
    return societe_model::options(db).valeurs().vrai(std::string("generation_auto_code_") + reglages(entite).nom);
}

std::string generer_code_tiers(DatabaseWorker& db, Entite entite) {
    const Reglages& r = reglages(entite);
    const Row options = societe_model::options(db).valeurs();
    const std::string racine = ou(options.texte(std::string("racine_code_") + r.nom), r.racine);
    // This cut leaves `place` at 1 or more, which the clamp below needs, its lower bound being 1.
    const auto debut = premiers_caracteres(racine, LONGUEUR_MAX - 1);
    const auto place = static_cast<std::int64_t>(LONGUEUR_MAX - nb_caracteres(debut));
    const std::int64_t longueur = options.entier(std::string("longueur_code_") + r.nom);
    // A length of 0 means that none was set, and the entity's own is taken. With "CLI-" there is
    // room for 16 digits, so an option of 25 gives 16.
    return composer(db, r.table, "code", debut,
                    static_cast<std::size_t>(std::clamp<std::int64_t>(longueur ? longueur : r.longueur, 1, place)));
}

std::string generer_code_liste(DatabaseWorker& db, std::string_view table, std::string_view libelle, std::size_t longueur,
                               std::size_t minimum) {
    std::string racine;
    std::ranges::copy_if(majuscules(libelle), std::back_inserter(racine),
                         [](char c) { return (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9'); });
    // A label with too few plain letters or digits is filled up: an empty one with a minimum of 3
    // gives "XXX".
    if (racine.size() < minimum) racine.resize(minimum, 'X');
    std::string code = racine.substr(0, longueur);
    // `minimum` is also the room given up for the number: with a length of 6 and a minimum of 2,
    // "Mobile Money" gives "MOBILE", then "MOBI2" if that is taken, then "MOBI3". It must not
    // exceed `longueur`, as the subtraction is unsigned.
    for (int n = 2; db.table(table).where("code", "=", code).exists(); ++n)
        code = racine.substr(0, longueur - minimum) + std::to_string(n);
    return code;
}

}  // namespace generateur_codes

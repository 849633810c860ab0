/*
 * Checks, creates and changes families of articles, and proposes codes for them and for other
 * tables. Names and codes are prepared by functions that write nothing; creer and modifier both
 * end in ecrire, which saves and then reads the row again. Neither of them calls verifier_nom, so
 * a caller who wants the name checked does that first. lire_photo stands apart and turns base64
 * text into the bytes of an image.
 */
#include "passerelle/familles_mobiles.h"

#include "base/textes.h"
#include "modules/modeles.h"
#include "passerelle/arguments.h"
#include "services/articles/nouvelles_fiches.h"
#include "services/societe/generateur_codes.h"
#include "utils/crypto.h"
#include "utils/langues.h"

namespace familles_mobiles {

constexpr std::size_t NOM_MAX = 100, CODE_MAX = 20, POIDS_MAX = 8 << 20;

/// Gives the row as the copy has it, with what the base added.
static Row ecrire(BaseModel famille) {
    if (!famille.save()) throw famille.erreur();
    famille.refresh();
    return famille.valeurs();
}

// `sauf` is the code of the family being renamed, whose own name must not count as taken. Both
// names are put in lower case first: with "Boissons" in the table, "boissons" is refused.
std::string verifier_nom(DatabaseWorker& db, std::string_view libelle, std::string_view sauf) {
    const std::string nom(rogner(libelle));
    if (nom.empty()) throw ErreurMetier::saisie(tr("Donnez un nom à la famille."), "libelle", "requis");
    if (nb_caracteres(nom) > NOM_MAX) throw ErreurMetier::saisie(tr("Le nom de la famille est trop long."), "libelle", "long");
    for (const Row& autre : db.fetch_all("SELECT code, libelle FROM familles_articles"))
        if (autre.texte("code") != sauf && minuscules(autre.texte("libelle")) == minuscules(nom))
            throw ErreurMetier::saisie(tr("La famille « {nom} » existe déjà.", {{"nom", nom}}), "libelle", "existe");
    return nom;
}

// A name over 100 characters is cut here, where verifier_nom refuses it. A given code goes on as
// it stands; the import has code_libre find it before the call.
Row creer(DatabaseWorker& db, const std::string& libelle, const std::string& code) {
    const std::string& table = FAMILLES_ARTICLES.table;
    return ecrire(BaseModel(db, FAMILLES_ARTICLES,
                            nouvelles_fiches::completer(
                                db, table,
                                {{"code", code.empty() ? generateur_codes::generer_code_liste(db, table, libelle, 12, 3) : code},
                                 {"libelle", premiers_caracteres(libelle, NOM_MAX)}})));
}

Row modifier(DatabaseWorker& db, const std::string& code, const Row& change) {
    auto famille = modeles::par_code(db, FAMILLES_ARTICLES, code);
    if (!famille) throw ErreurMetier::introuvable(tr("Famille introuvable."));
    return change.empty() ? famille->valeurs() : ecrire(famille->mettre(change));
}

std::string code_depuis_nom(std::string_view libelle, std::size_t longueur) {
    std::string code = majuscules(plier(libelle));
    // What is left takes one byte a character, so substr cannot cut one in two.
    std::erase_if(code, [](char c) { return !((c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9')); });
    return code.empty() ? "FAM" : code.substr(0, longueur);
}

std::string code_libre(DatabaseWorker& db, std::string_view table, const std::string& voulu) {
    std::string code(premiers_caracteres(voulu, CODE_MAX));
    // The number goes behind `voulu`, not behind the last try: ABC, ABC2, ABC3. It replaces the
    // last characters when there is no room, so a code of 20 becomes its first 19 and "2".
    for (int n = 2; db.fetch_one("SELECT code FROM " + std::string(table) + " WHERE code = ?", {code}); ++n) {
        const std::string suite = std::to_string(n);
        code = std::string(premiers_caracteres(voulu, CODE_MAX - suite.size())) + suite;
    }
    return code;
}

std::optional<std::string> lire_photo(const Json& args) {
    const Json jpeg = args.value("jpeg", Json());
    if (jpeg.is_null() || jpeg == "") return {};
    const auto octets = jpeg.is_string() ? crypto::lire_base64(jpeg.get_ref<const std::string&>()) : std::nullopt;
    if (!octets) throw ErreurMetier::saisie(tr("Photo illisible."), "jpeg", "base64");
    // The weight is that of the decoded bytes, 8,388,608 at most; the base64 text is a third
    // longer.
    if (!octets->starts_with("\xff\xd8") || octets->size() > POIDS_MAX)
        throw ErreurMetier::saisie(tr("La photo doit être une image JPEG de moins de 8 Mo."), "jpeg", "jpeg");
    return octets;
}

}  // namespace familles_mobiles

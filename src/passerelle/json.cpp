/*
 * Reads the text of a request into a JSON tree and writes database rows back as JSON text.
 * Incoming text is walked twice: Mesure first counts depth, values and members without building
 * anything, and the tree is built when the counts stay within the limits. On the way out, a row is
 * turned column by column into an object, which is then dumped as text.
 */
#include "passerelle/json.h"

#include <algorithm>
#include <cmath>

namespace json {

namespace {

/// Whether a text is JSON of a size that a phone sends, told without keeping any of it.
class Mesure : public nlohmann::json_sax<Json> {
public:
    bool null() override { return compter(); }
    bool boolean(bool) override { return compter(); }
    bool number_integer(number_integer_t) override { return compter(); }
    bool number_unsigned(number_unsigned_t) override { return compter(); }
    bool number_float(number_float_t, const string_t&) override { return compter(); }
    bool string(string_t&) override { return compter(); }
    bool binary(binary_t&) override { return compter(); }
    bool start_object(std::size_t) override { return ouvrir(); }
    bool start_array(std::size_t) override { return ouvrir(); }
    bool end_object() override { return fermer(); }
    bool end_array() override { return fermer(); }
    // Each open object or array has its own counter, so back() belongs to the innermost one. The
    // 1000th key passes; the 1001st returns false, which stops the parser.
    bool key(string_t&) override { return ++membres_.back() <= MEMBRES_MAX; }
    bool parse_error(std::size_t, const std::string&, const nlohmann::detail::exception&) override { return false; }

private:
    bool compter() { return ++valeurs_ <= VALEURS_MAX; }
    bool ouvrir() {
        membres_.push_back(0);
        // The 32nd nested level passes and the 33rd stops the parse. An object or array also
        // counts as one value itself.
        return membres_.size() <= PROFONDEUR_MAX && compter();
    }
    bool fermer() {
        membres_.pop_back();
        return true;
    }

    int valeurs_ = 0;
    std::vector<int> membres_;  // of each object that is open
};

}  // namespace

std::optional<Json> lire(std::string_view texte) {
    Mesure mesure;
    if (!Json::sax_parse(texte, &mesure)) return {};
    // The same text has just passed the parser, so a syntax error can't throw here.
    return Json::parse(texte);
}

Json valeur(const Value& valeur) {
    if (valeur.est_entier()) return valeur.entier();
    // JSON has no NaN or infinity, so they become null.
    if (valeur.est_reel()) return std::isfinite(valeur.reel()) ? Json(valeur.reel()) : Json();
    if (valeur.est_texte()) return valeur.texte();
    return nullptr;
}

Json ligne(const Row& ligne, const std::vector<std::string_view>& sans) {
    Json objet = Json::object();
    for (const auto& [nom, valeur] : ligne)
        if (std::ranges::find(sans, nom) == sans.end()) ajouter(objet, nom, json::valeur(valeur));
    return objet;
}

void ajouter(Json& objet, std::string_view nom, Json valeur) {
    // Throws if objet isn't an object, and a name that is already there would be written twice.
    objet.get_ref<Json::object_t&>().emplace_back(std::string(nom), std::move(valeur));
}

std::string texte(const Json& json) {
    return json.dump(-1, ' ', false, Json::error_handler_t::replace);
}

}  // namespace json

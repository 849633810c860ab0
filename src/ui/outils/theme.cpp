#include "ui/outils/theme.h"

#include "base/textes.h"

#include <cmath>
#include <unordered_map>

namespace ui {

wxFont font(double points, Poids poids, bool italique) {
    return vn_theme::font_pt(std::nearbyint(points), poids, italique);
}

const wxColour& status_color(std::string_view mot) {
    static const std::unordered_map<std::string, const wxColour*> COULEURS = {
        {"réglée", &C::SUCCESS_TEXT},   {"partiel", &C::WARNING_TEXT}, {"impayée", &C::DANGER_TEXT},
        {"en attente", &C::INFO_TEXT},  {"litige", &C::WARNING_TEXT},  {"normal", &C::SUCCESS_TEXT},
        {"critique", &C::WARNING_TEXT}, {"rupture", &C::DANGER_TEXT},  {"surstocké", &C::INFO_TEXT},
        {"actif", &C::SUCCESS_TEXT},    {"bloqué", &C::DANGER_TEXT},
    };
    const auto it = COULEURS.find(minuscules(mot));
    return it == COULEURS.end() ? C::TEXT2 : *it->second;
}

}  // namespace ui

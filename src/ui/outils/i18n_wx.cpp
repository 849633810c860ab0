/*
 * Shows French source texts in the interface language and keeps what is needed to show them again
 * in another. Traduisible does so for the texts of one widget, Registre for the entries of a list,
 * and the free retraduire walks the open windows after a change of language.
 */
#include "ui/outils/i18n_wx.h"

#include "base/textes.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/window.h>

namespace ui {

static const Journal LOG("ui.outils.i18n_wx");

std::string source(const wxWindow* fenetre, Cle cle) {
    const auto* traduisible = dynamic_cast<const Traduisible*>(fenetre);
    return traduisible ? traduisible->source(cle) : std::string();
}

static void retraduire(wxWindow* fenetre) {
    if (auto* traduisible = dynamic_cast<Traduisible*>(fenetre)) traduisible->retraduire();
    // Top-level children are left out here because the loop over wxTopLevelWindows reaches them
    // itself.
    for (wxWindow* enfant : fenetre->GetChildren())
        if (!enfant->IsTopLevel()) retraduire(enfant);
}

void retraduire() {
    for (wxWindow* fenetre : wxTopLevelWindows) {
        // Caught window by window, so that one failure does not leave the others in the former
        // language.
        try {
            retraduire(fenetre);
            fenetre->Layout();
            fenetre->Refresh();
        } catch (...) {
            LOG.exception(Journal::ERREUR, "Fenêtre non retraduite : %s", {en_utf8(fenetre->GetLabel())});
        }
    }
}

void appliquer_direction(wxWindow* fenetre) {
    if (langues::est_rtl()) fenetre->SetLayoutDirection(wxLayout_RightToLeft);
}

std::string avec_esperluettes(std::string texte) {
    for (std::size_t i = texte.find('&'); i != texte.npos; i = texte.find('&', i)) {
        const bool doublee = texte.compare(i, 2, "&&") == 0;
        // An "&" at the end or before a blank marks no shortcut, so it is doubled: "A & B" becomes
        // "A && B", while "&Ouvrir" stays.
        const bool seule = i + 1 == texte.size() || longueur_blanc(std::string_view(texte).substr(i + 1));
        if (seule) texte.insert(i, "&");
        i += doublee || seule ? 2 : 1;
    }
    return texte;
}

const std::string& Traduisible::source(Cle cle) const {
    static const std::string AUCUNE;
    for (const Texte& t : textes_)
        if (t.cle == cle) return t.source;
    return AUCUNE;
}

void Traduisible::oublier(Cle cle) {
    std::erase_if(textes_, [cle](const Texte& t) { return t.cle == cle; });
}

void Traduisible::montrer(Cle cle, std::string_view francais) {
    std::string texte = tr_libelle(francais);
    if (cle == Cle::LABEL && lit_les_raccourcis()) texte = avec_esperluettes(std::move(texte));
    std::string retenue(francais);  // `francais` may be our own copy
    oublier(cle);
    ecrire(cle, a_lire(texte));
    // Read back from the widget rather than kept from texte, so that retraduire compares like with
    // like and spots a text changed since.
    if (!retenue.empty()) textes_.push_back({cle, std::move(retenue), lire(cle)});
}

void Traduisible::retraduire() {
    // A copy, because montrer removes and adds entries in textes_ during the loop.
    const auto textes = textes_;
    for (const auto& [cle, source, montre] : textes)
        if (lire(cle) == montre) montrer(cle, source);
}

wxString Registre::montrer(const wxString& source) {
    if (!langues::est_traduite() && !source.Contains(wxS("¦"))) return source;
    const wxString traduction = en_wx(tr_libelle(en_utf8(source)));
    // If another source already holds this translation, emplace keeps it and the newcomer stays in
    // French, unrecorded; source() then returns it unchanged.
    return sources_.emplace(traduction, source).first->second == source ? traduction : source;
}

wxString Registre::affiche(const wxString& source) const {
    for (const auto& [affiche, origine] : sources_)
        if (origine == source) return affiche;
    return source;
}

wxString Registre::source(const wxString& affiche) const {
    const auto it = sources_.find(affiche);
    return it == sources_.end() ? affiche : it->second;
}

void Registre::retraduire(int n, const std::function<wxString(int)>& lire,
                          const std::function<void(int, const wxString&)>& ecrire) {
    // All sources are read before vider(), which erases the only way back from shown text to
    // French.
    std::vector<wxString> origines;
    for (int i = 0; i < n; ++i) origines.push_back(source(lire(i)));
    vider();
    for (int i = 0; i < n; ++i)
        if (const wxString texte = montrer(origines[static_cast<std::size_t>(i)]); texte != lire(i)) ecrire(i, texte);
}

}  // namespace ui

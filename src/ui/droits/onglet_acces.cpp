/*
 * Gives the tabs of the rights window their common ground: writes whose failure becomes a logged
 * message box, questions to the user, and texts that wrap with the window.
 */
#include "ui/droits/onglet_acces.h"

#include "utils/journal.h"
#include "utils/langues.h"

static const Journal LOG("ui.droits");

OngletAcces::OngletAcces(wxWindow* parent, AccesEnCours& en_cours) : Panel(parent), en_cours_(en_cours), db_(en_cours.db) {
    SetBackgroundColour(ui::C::SURFACE);
}

// A standard exception goes no further: the caller learns of the failure by the false returned,
// and must keep its changes pending.
bool OngletAcces::tenter(const char* echec, const std::function<void()>& ecriture) {
    try {
        ecriture();
        return true;
    } catch (const std::exception& e) {
        LOG.exception(Journal::AVERTISSEMENT, "Droits non enregistrés");
        ui::messageBox(tr(echec, {{"erreur", e.what()}}), "Erreur", wxOK | wxICON_ERROR, this);
        return false;
    }
}

ui::StaticText* OngletAcces::paragraphe(std::string_view texte) {
    auto* paragraphe = new ui::StaticText(this, texte, ui::font(9), ui::C::TEXT2);
    Bind(wxEVT_SIZE, [=, this](wxSizeEvent& e) {
        paragraphe->Wrap(GetClientSize().x - FromDIP(2 * ui::MARGE));
        // Skip() lets the panel lay out its children as well.
        e.Skip();
    });
    return paragraphe;
}

void OngletAcces::dire(std::string_view message, std::string_view titre) {
    ui::messageBox(message, titre, wxOK | wxICON_INFORMATION, this);
}

bool OngletAcces::proposer_d_enregistrer(std::string_view question) {
    return ui::messageBox(question, "Modifications non enregistrées", wxYES_NO | wxICON_QUESTION, this) == wxYES;
}

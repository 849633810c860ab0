#include "ui/documents/demander_accord.h"

#include "ui/outils/messages.h"
#include "utils/langues.h"

bool demander_accord(wxWindow* parent, Accord& accord, const std::function<void()>& ecrire) {
    for (;;) try {
            ecrire();
            return true;
        } catch (const RefusDocument& e) {
            if (!e.peut_insister() || accord.malgre.contains(e.genre)) throw;
            const char* titre = e.genre == RefusDocument::DATE_A_VENIR        ? "Date à venir"
                                : e.genre == RefusDocument::ALERTE_STOCK      ? "Avertissement de stock"
                                : e.genre == RefusDocument::RENDU_DE_TROP     ? "Plus que la facture"
                                : e.genre == RefusDocument::SOLDE_INSUFFISANT ? "Solde insuffisant"
                                                                              : "Crédit du client";
            if (ui::messageBox(e.what() + ("\n\n" + tr("Continuer quand même ?")), titre,
                               wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) != wxYES)
                return false;
            accord.malgre.insert(e.genre);
        }
}

/*
 * Shows the totals of a document in a row, from the amount before tax to the total with tax. The
 * constructor fits the row to the screen, then `montrer` fills it as often as the totals change.
 * Discount and taxes are derived from the totals beside them, and their tooltips give the detail.
 */
#include "ui/documents/piece_totaux.h"

#include "base/nombres.h"
#include "modules/devise.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/ecran.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using namespace ui;

PieceTotaux::PieceTotaux(wxWindow* parent) : Panel(parent) {
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    const int largeur = ecran::zone_pour(this).width;
    const bool large = largeur >= FromDIP(1200);
    std::vector<wxSizerItem*> colonnes;
    const auto total = [&](const char* libelle) {
        auto* colonne = new wxBoxSizer(wxVERTICAL);
        colonne->Add(new StaticText(this, libelle, font(9), C::TEXT2), 0, wxALIGN_RIGHT);
        auto* montant = new StaticText(this, "", bold(10), C::TEXT, wxALIGN_RIGHT | wxST_NO_AUTORESIZE);
        // The fixed minimum width, together with no automatic resizing, keeps the row still when
        // amounts change length.
        montant->SetMinSize(FromDIP(wxSize(large ? 112 : 80, -1)));
        colonne->Add(montant, 0, wxALIGN_RIGHT | wxTOP, FromDIP(2));
        colonnes.push_back(sizer->Add(colonne, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ECART)));
        return montant;
    };
    ht_ = total("Total HT");
    remise_ = total("Remise");
    net_ = total("Net HT");
    taxes_ = total("Taxes");
    ttc_ = new BlocTotal(this, "Total TTC");
    ttc_->SetMinSize(FromDIP(wxSize(large ? 240 : 180, 44)));
    sizer->Add(ttc_, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(MARGE));
    // The buttons beside them take the rest. Large letters on a small screen leave no room for what follows from the others.
    const int place = largeur * 11 / 20;
    // The row may take 55 % of the screen's width: 1100 pixels out of 2000. The net goes first,
    // then the discount, and the width is measured again each time because hidden items no longer
    // count.
    for (const std::size_t net_puis_remise : {2, 1})
        if (sizer->CalcMin().x > place) colonnes[net_puis_remise]->Show(false);
    SetSizer(sizer);
    montrer({}, 0);
}

void PieceTotaux::montrer(const TotauxDocument& t, double pied) {
    const Devise devise(affichage::decimales());
    ecrire_montant(ht_, t.total_ht);
    ecrire_montant(remise_, devise.ecart(t.total_ht, t.total_net_ht));
    ecrire_montant(net_, t.total_net_ht);
    ecrire_montant(taxes_, devise.ecart(t.total_ttc, t.total_net_ht));
    ttc_->definir(affichage::montant(t.total_ttc));

    std::string remises, taxes;
    // `total_remise` includes the footer discount, which is taken off to leave that of the lines:
    // 150 in all with 50 at the foot gives 100.
    if (t.montant_remise_global != 0)
        remises = tr("Remises de ligne : {lignes}\nRemise de pied ({taux} %) : {pied}",
                     {{"lignes", affichage::montant(arrondi(t.total_remise - t.montant_remise_global, 2))},
                      {"taux", affichage::quantite(pied)},
                      {"pied", affichage::montant(t.montant_remise_global)}});
    for (const auto& [taxe, montant] : t.taxes)
        taxes += (taxes.empty() ? "" : "\n") + (taxe.first.empty() ? "?" : taxe.first) + " (" + affichage::quantite(taxe.second) +
                 " %) : " + affichage::montant(montant);
    // Set even when `remises` is empty, so that the tooltip of earlier totals does not stay.
    remise_->wxWindow::SetToolTip(en_wx(remises));
    taxes_->wxWindow::SetToolTip(en_wx(taxes.empty() ? tr("Aucune taxe applicable") : taxes));
}

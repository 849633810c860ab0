/*
 * Shows invoices with check boxes and gives back the ticked ones. `mettre` replaces the stored
 * invoices and the rows together, in the same order, which lets `cochees` go from a row number to
 * its invoice. Ticks are reported to the owner through `change`, except while the list is being
 * filled. A separate helper lays out indicator cards in a row.
 */
#include "ui/reglements/liste_factures.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "utils/affichage.h"

ListeFactures::ListeFactures(wxWindow* parent, ui::Action change)
    : ListCtrl(parent, wxLC_REPORT | wxLC_SINGLE_SEL | wxLC_HRULES | wxBORDER_NONE) {
    EnableCheckBoxes();
    AppendColumn("Numéro", 0);
    AppendColumn("Date", 0);
    for (const char* titre : {"Total TTC", "Déjà réglé", "Solde"}) AppendColumn(titre, 0, wxLIST_FORMAT_RIGHT);
    const auto suivre = [this, change](wxListEvent&) {
        if (!remplit_) change();
    };
    Bind(wxEVT_LIST_ITEM_CHECKED, suivre);
    Bind(wxEVT_LIST_ITEM_UNCHECKED, suivre);
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {  // the keyboard ticks where the toolkit only lets the mouse
        const long ligne = GetNextItem(-1, wxLIST_NEXT_ALL, wxLIST_STATE_FOCUSED);
        // Other keys, and Space without a focused row, are passed on with `Skip`, so that arrows
        // and Tab keep working.
        if (e.GetKeyCode() == WXK_SPACE && ligne >= 0)
            CheckItem(ligne, !IsItemChecked(ligne));
        else
            e.Skip();
    });
}

void ListeFactures::mettre(std::vector<affectation_service::Facture> factures) {
    factures_ = std::move(factures);
    // Silences `change` until the rows are complete, since filling the list may raise check events
    // too.
    remplit_ = true;
    DeleteAllItems();
    for (long i = 0; i < std::ssize(factures_); ++i) {
        const auto& f = factures_[static_cast<std::size_t>(i)];
        InsertItem(i, en_wx(f.numero));
        SetItem(i, 1, en_wx(fmt_date(f.date_document)));
        int place = 2;
        for (const double montant : {f.total_ttc, f.montant_regle, f.montant_restant})
            SetItem(i, place++, en_wx(affichage::montant(montant)));
    }
    int colonne = 0;
    for (const int largeur : {185, 105, 125, 125, 125}) SetColumnWidth(colonne++, FromDIP(largeur));
    remplit_ = false;
}

std::vector<affectation_service::Facture> ListeFactures::cochees() const {
    std::vector<affectation_service::Facture> choisies;
    for (long i = 0; i < std::ssize(factures_); ++i)
        if (IsItemChecked(i)) choisies.push_back(factures_[static_cast<std::size_t>(i)]);
    return choisies;
}

double ListeFactures::du(const std::vector<affectation_service::Facture>& factures) {
    double total = 0;
    for (const auto& f : factures) total += f.montant_restant;
    // Adding doubles leaves residues: 0.1 + 0.2 gives 0.30000000000000004, which becomes 0.3 here.
    return arrondi(total, 2);
}

wxWindow* bande_de_cartes(wxWindow* parent, const std::vector<ui::Indicateur>& indicateurs, std::vector<ui::KpiCard*>* cartes,
                          int hauteur) {
    auto* bande = new ui::Panel(parent);
    bande->SetBackgroundColour(ui::C::BG);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    for (const ui::Indicateur& indicateur : indicateurs) {
        auto* carte = new ui::KpiCard(bande, indicateur);
        carte->SetMinSize(ui::a_l_echelle(parent, wxSize(140, hauteur)));
        rangee->Add(carte, 1, wxEXPAND | wxALL, ui::a_l_echelle(parent, ui::ECART / 2));
        // The band owns the cards as their parent window. The caller gets plain pointers for
        // updating them and must not delete them.
        if (cartes) cartes->push_back(carte);
    }
    bande->SetSizer(rangee);
    return bande;
}

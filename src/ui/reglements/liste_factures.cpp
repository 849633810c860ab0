#include "ui/reglements/liste_factures.h"

#include "base/dates.h"
#include "base/nombres.h"

std::string argent(double montant) {
    return milliers(nombre_en_texte(montant, arrondi(montant) == montant ? 0 : 2)) + " FCFA";
}

ListeFactures::ListeFactures(wxWindow* parent, ui::Action change)
    : ListeACocher(parent, [change = std::move(change)](int) { change(); }) {
    populate({{"Numéro", 185},
              {"Date", 105},
              {"Total TTC", 125, Alignement::DROITE},
              {"Déjà réglé", 125, Alignement::DROITE},
              {"Solde", 125, Alignement::DROITE}},
             {});
}

void ListeFactures::mettre(std::vector<affectation_service::Facture> factures) {
    factures_ = std::move(factures);
    std::vector<Ligne> lignes;
    for (const auto& f : factures_) {
        Ligne& ligne = lignes.emplace_back(Ligne{f.numero, fmt_date(f.date_document)});
        for (const double montant : {f.total_ttc, f.montant_regle, f.montant_restant})
            ligne.push_back(milliers(nombre_en_texte(montant, arrondi(montant) == montant ? 0 : 2)));
    }
    remplir(std::move(lignes), std::vector<bool>(factures_.size()));
}

std::vector<affectation_service::Facture> ListeFactures::cochees() const {
    std::vector<affectation_service::Facture> choisies;
    for (int i = 0; i < std::ssize(factures_); ++i)
        if (est_cochee(i)) choisies.push_back(factures_[static_cast<std::size_t>(i)]);
    return choisies;
}

double ListeFactures::du(const std::vector<affectation_service::Facture>& factures) {
    double total = 0;
    for (const auto& f : factures) total += f.montant_restant;
    return arrondi(total, 2);
}

wxWindow* bande_de_cartes(wxWindow* parent, const std::vector<ui::Indicateur>& indicateurs, std::vector<ui::KpiCard*>* cartes) {
    auto* bande = new ui::Panel(parent);
    bande->SetBackgroundColour(ui::C::BG);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    for (const ui::Indicateur& indicateur : indicateurs) {
        auto* carte = new ui::KpiCard(bande, indicateur);
        carte->SetMinSize(parent->FromDIP(wxSize(140, 92)));
        rangee->Add(carte, 1, wxEXPAND | wxALL, parent->FromDIP(ui::ECART / 2));
        if (cartes) cartes->push_back(carte);
    }
    bande->SetSizer(rangee);
    return bande;
}

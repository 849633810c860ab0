#pragma once
// What was done with a client or a supplier in figures, each with the documents behind it; and, above all pages of his sheet,
// what is still to be paid and since when.

#include "modules/dettes.h"
#include "ui/outils/cartes.h"
#include "ui/outils/lecture.h"

class CompteTiers : public ui::Panel {
public:
    /// `retour` is called when documents may have been changed from here.
    CompteTiers(wxWindow* parent, DatabaseWorker& db, tiers_model::Type type, ui::Action retour);

    /// The figures are read once they are on the screen.
    void set_tiers(const Value& tiers, const std::string& nom);
    /// Reads them now, if they are to be read.
    void afficher();

    void OnInternalIdle() override;

private:
    struct Chiffre {
        ui::KpiCard* carte;
        ui::Button* documents;  // null for a balance
    };
    void ajouter_bloc(wxSizer* pile, const std::string& titre, int periode);
    void montrer(const tiers_model::Compte& compte);
    void ouvrir(int periode, bool paiements);

    DatabaseWorker& db_;
    const tiers_model::Type type_;
    const ui::Action retour_;
    std::vector<Chiffre> chiffres_;
    std::vector<std::string> periodes_;  // as titles name them
    Value tiers_;
    std::string nom_;
    bool a_lire_ = false;
    ui::Lecture compte_;
};

/// "Doit 1 250 000 FCFA depuis le 12/03/2026".
class BandeauDu : public ui::Panel {
public:
    explicit BandeauDu(wxWindow* parent);
    void montrer(tiers_model::Type type, const dettes::Du& du);
    /// Keeps its place, for who is chosen next: what stands below must not move under the mouse. `invite` asks for him.
    void vider(const std::string& invite = {});

private:
    ui::StaticText *phrase_, *detail_;
};

#pragma once
// The prices of an article in each price category in use: one is typed, with or without taxes as its category says, and the
// other follows.

#include "db/database_worker.h"
#include "ui/outils/widgets.h"

class GrilleTarifs : public ui::Panel {
public:
    GrilleTarifs(wxWindow* parent, DatabaseWorker& db);

    /// Shows the prices of this article; an empty code stands for a new one.
    void montrer(const std::string& article_code);
    /// A price with taxes over the same without, when the taxes have changed on the sheet.
    void taxer(double coefficient);
    /// The price of this category, or of none, is typed elsewhere on the sheet: it doesn't show here, where it is laid down to be
    /// saved.
    void suivre(const std::string& tarif);
    void poser(std::optional<double> prix);  // nothing: as it was
    /// Whether one has a price.
    bool a_un_prix() const;
    bool modifiee() const;
    /// Marks the prices that are no numbers; false when there is one.
    bool valider();
    /// Writes the rows that changed, in the caller's block. A price that was emptied goes.
    void enregistrer(const std::string& article_code);

private:
    struct Rangee {
        std::string tarif;
        bool est_ttc;
        wxWindow* nom;
        ui::TextCtrl *saisi, *calcule;
        std::string depart = {};
    };
    void calculer(const Rangee& rangee);
    void mettre(const Rangee& rangee, const std::string& prix);
    /// A price with taxes over the same without, as documents compute it.
    double coefficient();

    DatabaseWorker& db_;
    std::string article_, suivi_;
    std::optional<double> coefficient_;
    std::vector<wxWindow*> entetes_;
    std::vector<Rangee> rangees_;
    ui::StaticText* applique_;
};

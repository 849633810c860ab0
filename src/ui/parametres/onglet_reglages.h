#pragma once
// What the tabs of the parameters that hold settings have in common: fields that scroll. The window's button saves those that
// were changed.

#include "ui/outils/capacites.h"
#include "ui/outils/ecran.h"
#include "ui/parametres/saisies.h"

class OngletReglages : public ui::Panel, public Rechargeable, public AvecSaisie {
public:
    void recharger() override;

    bool modifiable() const { return modifiable_; }
    bool modifie() const override { return modifiable_ && saisies_.modifiees(); }
    bool enregistrer() override;

    /// The tab is brought forward again: others, an import among them, may have changed what it shows.
    void a_l_affichage() { modifie() ? rempli() : recharger(); }

protected:
    /// Who has the right to change `ressource` can save.
    OngletReglages(wxWindow* parent, DatabaseWorker& db, Ressource ressource);

    /// Where the fields go; `finir` is called once they all stand.
    ecran::ZoneDefilante* zone();
    MiseEnPage page() { return {zone(), contenu_, saisies_}; }
    void finir();
    /// Instead of one page of fields.
    void finir(wxWindow* pages);

    /// The fields show what the base holds.
    virtual void rempli() {}
    /// Last word before what the user changed is written: false stops, after a message.
    virtual bool confirmer() { return true; }
    /// What the user changed stands in the base.
    virtual void enregistre() {}
    /// Shows the page of this field.
    virtual void montrer(wxWindow* /*champ*/) {}

    DatabaseWorker& db_;
    const bool modifiable_;
    Saisies saisies_;

private:
    const Ressource ressource_;
    ecran::ZoneDefilante* zone_ = nullptr;  // null where the tab has pages of its own
    wxSizer* contenu_ = nullptr;
};

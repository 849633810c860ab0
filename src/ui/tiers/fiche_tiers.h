#pragma once
// The record of a client or of a supplier.

#include "ui/outils/fiche_dialog.h"

extern const FicheDef FICHE_CLIENT, FICHE_FOURNISSEUR;

class FicheClient : public FicheDialog {
public:
    FicheClient(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {});

protected:
    std::vector<modeles::Choix> choix(const ChampDef& def) const override;
    void initialiser(Row& valeurs) override;
    void fiche_changee() override;
    void ecrire_parts(BaseModel& client) override;
};

class FicheFournisseur : public FicheDialog {
public:
    FicheFournisseur(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {});

protected:
    void initialiser(Row& valeurs) override;
    void fiche_changee() override;
};

/*
 * Declares a common sheet and its two kinds. FicheTiers holds what depends only on the type of
 * party, and the dialog drives it through the overrides; FicheClient extends some of these and
 * calls the base version for the rest.
 */
#pragma once
// The record of a client or of a supplier: what is still to be paid, his figures, and his documents.

#include "modules/tiers_model.h"
#include "ui/outils/fiche_dialog.h"
#include "ui/outils/lecture.h"

class BandeauDu;
class CompteTiers;
class OngletDocuments;
class RemisesClient;

extern const FicheDef FICHE_CLIENT, FICHE_FOURNISSEUR;

class FicheTiers : public FicheDialog {
protected:
    // Protected, so that a sheet is opened through a derived class, which pairs the right
    // definition with the right type.
    FicheTiers(wxWindow* parent, DatabaseWorker& db, const FicheDef& def, tiers_model::Type type, const Value& cle,
               Parcours parcours);

    void initialiser(Row& valeurs) override;
    wxWindow* creer_bandeau() override;
    wxWindow* creer_bouton() override;
    wxWindow* creer_page(std::string_view cle, wxWindow* parent) override;
    void page_garnie(std::string_view titre) override;
    void fiche_changee() override;

private:
    void lire_compte();
    void lire_dette();

    const tiers_model::Type type_;
    ui::Lecture dette_;
    bool commercial_ = false;  // the fields of this page exist
    // These stay null until the dialog has asked for the part, so test them before use. Their wx
    // parent destroys them, not this class.
    BandeauDu* bandeau_ = nullptr;
    CompteTiers* compte_ = nullptr;
    OngletDocuments* documents_ = nullptr;
};

class FicheClient : public FicheTiers {
public:
    FicheClient(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {});

protected:
    std::vector<modeles::Choix> choix(const ChampDef& def) const override;
    wxWindow* creer_page(std::string_view cle, wxWindow* parent) override;
    void fiche_changee() override;
    bool parts_modifiees() const override;
    void ecrire_parts(BaseModel& client) override;

private:
    // Null until the discounts page is opened.
    RemisesClient* remises_ = nullptr;
};

class FicheFournisseur : public FicheTiers {
public:
    FicheFournisseur(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {});
};

#pragma once
// The record sheets of the archive: the columns of a table one under the other, six a page, under the names that they have in
// the base.
//
//     const FicheDef FICHE_POSTE = {.modele = POSTES, .nouveau = "Nouveau Poste", .champs = {{"Code", "code"}, …}};
//     using PosteDialog = Fiche<FICHE_POSTE>;
//
// A reference that the table requires starts on the first record, any other on "(aucun)"; flags start as the table says. A
// field declared `propre` names a column that holds the number of a document: it shows the key of that document.

#include "ui/outils/fiche_dialog.h"

class FormField;

namespace archives {

/// The same sheet with its fields dealt out onto pages. One that has a page of its own ends with it.
FicheDef par_six(FicheDef fiche);

class FicheArchive : public FicheDialog {
public:
    using FicheDialog::FicheDialog;

protected:
    std::vector<modeles::Choix> choix(const ChampDef& def) const override;
    wxWindow* creer_widget(const ChampDef& def, wxWindow* parent) override;
    void fiche_changee() override;

private:
    struct CleDocument {
        std::string colonne;
        FormField* champ;
    };
    std::vector<CleDocument> cles_;
};

template <const FicheDef& FICHE>
class Fiche : public FicheArchive {
public:
    explicit Fiche(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {})
        : FicheArchive(parent, db, pages(), cle, std::move(parcours)) {}

private:
    static const FicheDef& pages() {
        static const FicheDef PAGES = par_six(FICHE);
        return PAGES;
    }
};

}  // namespace archives

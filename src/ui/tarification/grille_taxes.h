#pragma once
// The taxes that an article or a family bears, as a page of its sheet: a row a tax, ticked for sales and purchases, with a
// rate of its own where the usual one does not serve.

#include "db/model_def.h"
#include "ui/outils/widgets.h"

class DatabaseWorker;

class GrilleTaxes : public ui::Panel {
public:
    /// `liens` holds the rows, TAXES_FAMILLES or TAXES_ARTICLES; `colonne` names there whose they are.
    GrilleTaxes(wxWindow* parent, DatabaseWorker& db, const ModelDef& liens, const char* colonne, std::string_view titre,
                int marge = ui::MARGE);

    /// Shows the taxes of this record; an empty code has none yet.
    void montrer(const std::string& code);
    /// Puts others in their place, as what the record starts with: the save writes them, and nothing asks about them before.
    /// `liens` are rows of TAXES_FAMILLES or TAXES_ARTICLES.
    void proposer(const std::vector<Row>& liens);
    /// Which taxes apply while none is ticked for sales: `famille` is that of an article. Empty when one is, or none does.
    std::string en_attendant(std::string_view famille = {}) const;
    /// As they are ticked, stored or not.
    std::vector<Row> liens() const;
    /// How many taxes are ticked.
    int nombre() const;
    bool modifiee() const;
    /// Marks the rates that are no numbers; false when there is one.
    bool valider();
    /// Writes the rows that changed, in the caller's block.
    void enregistrer(const std::string& code);

private:
    struct Saisie {
        bool vente = false, achat = false;
        std::string taux = {};
        bool operator==(const Saisie&) const = default;
    };
    struct Rangee {
        std::string taxe;
        ui::CheckBox *vente, *achat;
        ui::TextCtrl* taux;
        Saisie depart = {}, propose = {};  // as stored, and as the sheet began
        Saisie saisie() const { return {vente->GetValue(), achat->GetValue(), taux->valeur()}; }
    };

    static void remplir(const Rangee& rangee, const Row& lien);

    DatabaseWorker& db_;
    const ModelDef& liens_;
    const char* const colonne_;
    std::vector<Rangee> rangees_;
};

#pragma once
// The lines of a count under its entry band: those that were changed stand out.

#include "services/stock/inventaire_service.h"
#include "ui/outils/liste_colonnes.h"

/// An article of the count, with what was typed.
struct LigneInventaire {
    inventaire_service::Article article;
    double quantite = 0, cout = 0;
    bool en_colis = false;  // cartons were counted: the next one comes on top, even where they make up the stock of now
    std::optional<double> stock_attendu = {};  // when it was typed: what is sold later stays sold
    std::string compte_le = {};                // that moment, by the clock of the base

    inventaire_service::Comptage comptage() const {
        return {article.article_code, article.stock, article.cout, quantite, cout, stock_attendu};
    }
    bool est_modifiee() const { return comptage().est_modifie(); }
};

class InventaireLignes : public ListeColonnes {
public:
    explicit InventaireLignes(wxWindow* parent);

    /// In the present order; they have to outlive the list.
    void montrer(std::vector<const LigneInventaire*> lignes);
    /// Null without one.
    const LigneInventaire* choisie() const;
    void choisir(const std::string& article_code);
    /// Brings it into sight without taking it up again.
    void faire_voir(const std::string& article_code);

protected:
    std::string col_text(long place, int colonne) const override;
    wxColour fond_ligne(long place) const override;
    void on_col_click(int colonne) override;

private:
    long place(const std::string& article_code) const;
    void trier();

    std::vector<const LigneInventaire*> lignes_;
};

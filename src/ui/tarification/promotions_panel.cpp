// The list of promotions, and how many are on today.

#include "base/dates.h"
#include "base/nombres.h"
#include "modules/modeles.h"
#include "modules/tarification_model.h"
#include "ui/navigation/ecrans.h"
#include "ui/tarification/promotion_dialog.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace {

// A code outside the list gives the empty cell, not the raw code. The first pair is spelled out so
// that the compiler can tell the type of the whole list.
const Cellule OPERATION = {[](const Row& p, std::string_view) -> std::string {
    for (const auto& [code, nom] :
         {std::pair{"PROMOTION", "Promotion"}, {"SOLDE", "Solde¦promotion"}, {"LIQUIDATION", "Liquidation"}})
        if (p.texte("type_operation") == code) return tr(nom);
    return cellule::VIDE;
}};
const Cellule PORTEE = {[](const Row& p, std::string_view) -> std::string {
    for (const auto& [code, nom] :
         {std::pair{"ARTICLES", "Articles"}, {"FAMILLES", "Familles"}, {"GLOBALE", "Tout le catalogue"}})
        if (p.texte("portee") == code) return tr(nom);
    return cellule::VIDE;
}};
const Cellule VALEUR = {[](const Row& p, std::string_view) -> std::string {
                            const double valeur = p.reel("valeur");
                            const std::string type = p.texte("type_remise");
                            if (type == "POURCENTAGE") return "-" + affichage::taux(valeur);
                            // A fixed price bears no minus sign, as it is the price itself and not
                            // a reduction: 15 gets the sign for MONTANT and none for PRIX_FIXE.
                            return (type == "MONTANT" ? "-" : "") + affichage::montant(valeur);
                        },
                        Alignement::DROITE};
const Cellule EN_COURS = {[](const Row& p, std::string_view) -> std::string {
                              const std::string jour = aujourdhui();
                              // The days are compared as text, which follows the calendar only
                              // while they are written year first. Both ends count, so a promotion
                              // that starts and ends today is on.
                              return p.vrai("est_actif") && p.texte("date_debut") <= jour && jour <= p.texte("date_fin") ? "✓"
                                                                                                                         : "";
                          },
                          Alignement::CENTRE};

// The last column sits on est_actif but shows EN_COURS, so an active promotion whose dates are
// over has no tick.
const ListeDef LISTE_PROMOTIONS = {
    .modele = PROMOTIONS,
    .titre = "Promotions",
    .fiche = ouvrir_fiche<PromotionDialog>(),
    .colonnes = {{"code", 90},
                 {"libelle", 220},
                 {"Type", "type_operation", 100, OPERATION},
                 {"Portée", "portee", 120, PORTEE},
                 {"valeur", 90, VALEUR},
                 {"Début", "date_debut", 90, cellule::date},
                 {"Fin", "date_fin", 90, cellule::date},
                 {"est_actif", 70, EN_COURS}},
    .indice = "Rechercher (code, libellé)…",
    .nouveau = "Nouvelle",
    .premier = "Nouvelle promotion",
    .help_id = "promotions",
};

class PromotionPanel : public BaseCrudPanel {
public:
    // construire runs here and not in the base constructor, where a virtual call would not reach
    // garnir_barre and where `en_cours_` would afterwards be reset to null.
    PromotionPanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE_PROMOTIONS) { construire(); }

    void recharger() override {
        BaseCrudPanel::recharger();
        // A failed count leaves the label empty and the list usable. The layout that follows gives
        // the new text its width.
        en_cours_->SetLabelText(sans_echec("ui.tarification.promotions_panel", std::string(), [&] {
            return tr("{n} active(s) aujourd'hui", {{"n", tarification_model::promotions_en_cours(db_)}});
        }));
        en_cours_->GetParent()->Layout();
    }

protected:
    void garnir_barre(PageToolBar& barre) override {
        barre.add_separator();
        en_cours_ = barre.add_label("");
    }

private:
    ui::StaticText* en_cours_ = nullptr;
};

}  // namespace

static const ecrans::Ecran ECRAN("promotions", fabrique<PromotionPanel>);

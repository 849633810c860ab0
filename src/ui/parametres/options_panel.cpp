// The tabs of the software's own options: modules and payments, and the codes that new records get.

#include "services/caisse/reglages_pos.h"
#include "services/societe/modules_optionnels.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/messages.h"
#include "ui/parametres/onglet_reglages.h"
#include "utils/langues.h"

namespace {

// Lays out two columns of fields, each bound by its column name to a value in `saisies_`, from
// which the base class loads and saves. Only the rules between modules stand here: `rempli()` ties
// the cash register box to the invoicing one, and `confirmer()` has the last word before a save.
class OptionsPanel : public OngletReglages {
public:
    OptionsPanel(wxWindow* parent, DatabaseWorker& db) : OngletReglages(parent, db, "param_options") {
        auto colonnes = page().colonnes();
        MiseEnPage &gauche = colonnes[0], &droite = colonnes[1];
        gauche.section("Modules actifs");
        for (const char* module :
             {"module_stock_actif", "module_facturation_actif", "module_paie_rh_actif", "module_comptable_actif",
              "module_caisse_actif", "module_projets_actif", "module_pos_actif", "module_abonnements_actif"})
            gauche.rangee({module});
        gauche.section("Paie");
        gauche.statuts({{"BULLETIN_PAIE", "Statut par défaut des nouveaux bulletins"}}, 1,
                       {{"BROUILLON", "Brouillon"}, {"VALIDE", "Validé"}});
        gauche.rangee({"paie_simplifiee"});
        gauche.legende(
            "Pour les très petites entreprises ou artisans : masque les rubriques de paie, ne fixe que le salaire de base par "
            "employé et simplifie la saisie des bulletins (salaire + avance).");

        droite.section("Génération automatique des paiements");
        droite.rangee({"generation_auto_paiement_depense"});
        droite.rangee({"generation_auto_paiement_salaire"});
        droite.rangee({"mode_reglement_depense_defaut", "mode_reglement_salaire_defaut"});
        droite.section("Statuts par défaut des documents (mouvements de stock)");
        droite.statuts({{"MVT_ENTREE", "Entrée stock"}, {"MVT_SORTIE", "Sortie stock"}, {"MVT_TRANSFERT", "Transfert stock"}}, 3);
        droite.section("Impression");
        droite.rangee({"langue_impression"});
        droite.legende(
            "La même pour tous les postes : factures, reçus, bulletins, tickets et états sortent dans cette langue. "
            "Chaque utilisateur choisit celle de son écran dans Affichage ▸ Langue.");
        // The cash register box must follow the invoicing box at once, without waiting for a save,
        // so the method that runs after a load also runs at each change of this box.
        saisies_.champ("module_facturation_actif").sur_changement([this] { rempli(); });
        finir();
    }

private:
    // What the box shows now, saved or not.
    bool coche(const char* module) const { return saisies_.valeur(module).vrai(); }

    /// The cash register cashes invoices.
    void rempli() override { saisies_.activer("module_caisse_actif", coche("module_facturation_actif")); }

    bool confirmer() override {
        if (coche("module_pos_actif") && coche("module_facturation_actif")) {
            // The mode and the counter customer have no field on this tab, so they are read from
            // the base. What is typed but not yet saved in the Point de vente tab does not count
            // here.
            const auto pos = reglages_pos::lire(db_);
            // An empty reason means that nothing stands against the sales point; any other text is
            // shown and stops the save.
            if (const std::string motif = reglages_pos::motif(db_, pos.mode, pos.client_comptoir); !motif.empty()) {
                ui::messageBox(motif + "\n\n" + tr("(Onglet Point de vente.)"), "Point de vente", wxOK | wxICON_WARNING, this);
                return false;
            }
        }
        // The warnings of both modules are gathered first, so the user answers one question, not
        // two. Each is worked out from the value held in `options()` and the box: unticking an
        // active stock module passes true, then false.
        std::string avertissements;
        for (const auto& [module, colonne] :
             {std::pair{Module::STOCK, "module_stock_actif"}, std::pair{Module::FACTURATION, "module_facturation_actif"}}) {
            const std::string texte =
                modules_optionnels::avertissement_bascule(module, saisies_.options()[colonne].vrai(), coche(colonne));
            if (!texte.empty()) avertissements += texte + "\n\n";
        }
        // Without a warning the `||` stops there and no question is asked. With one, any answer
        // but Yes stops the save.
        return avertissements.empty() ||
               ui::messageBox(avertissements + tr("Enregistrer ?"), "Modules", wxYES_NO | wxICON_WARNING, this) == wxYES;
    }
};

// Has no rule of its own: it keeps the base's `confirmer()`, which accepts, and its empty
// `rempli()`. Nothing here ties the prefix and length fields to the box above them, so they are
// not switched off when that box is unticked.
class CodificationPanel : public OngletReglages {
public:
    CodificationPanel(wxWindow* parent, DatabaseWorker& db) : OngletReglages(parent, db, "param_options") {
        auto colonnes = page().colonnes();
        MiseEnPage &gauche = colonnes[0], &droite = colonnes[1];
        gauche.section("Génération automatique — références & codes-barres articles");
        gauche.rangee({"generation_auto_ref_article"});
        gauche.rangee({"generation_auto_code_barres"});
        gauche.rangee({{"racine_code_barre", nullptr, 3}, {"type_code_barres", nullptr, 2}});
        droite.section("Génération automatique — codes clients, fournisseurs & employés");
        droite.rangee({"generation_auto_code_client"});
        droite.rangee({"racine_code_client", "longueur_code_client"});
        droite.rangee({"generation_auto_code_fournisseur"});
        droite.rangee({"racine_code_fournisseur", "longueur_code_fournisseur"});
        droite.rangee({"generation_auto_code_employe"});
        droite.rangee({"racine_code_employe", "longueur_code_employe"});
        droite.legende(
            "Le code est proposé à la création d'une fiche, jamais sur une fiche existante, et reste modifiable à la "
            "main.");
        finir();
    }
};

// `ParamsDialog` looks up the maker of a tab by its title and leaves out a tab for which it finds
// none. A title changed here must therefore change in the catalogue too.
const ecrans::Onglet ONGLETS[] = {
    {"Options", fabrique<OptionsPanel>},
    {"Codification", fabrique<CodificationPanel>},
};

}  // namespace

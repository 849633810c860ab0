// The tab of the rules of selling and buying: payment modes, discounts, default taxes, and the status of new documents.

#include "services/tarification/taxes_service.h"
#include "ui/navigation/ecrans.h"
#include "ui/parametres/onglet_reglages.h"

namespace {

// Declares its fields in the constructor and leaves loading, saving and rights to OngletReglages.
// The one rule of its own is in rempli(), which greys the default taxes.
class CommercialPanel : public OngletReglages {
public:
    CommercialPanel(wxWindow* parent, DatabaseWorker& db) : OngletReglages(parent, db, "param_commercial") {
        MiseEnPage tout = page();
        auto colonnes = tout.colonnes();
        // Both names refer to elements of the local colonnes, which must therefore stay a named
        // variable for as long as they are used.
        MiseEnPage &gauche = colonnes[0], &droite = colonnes[1];
        gauche.section("Modes de paiement par défaut");
        gauche.legende("Priorité : mode du tiers, puis type de paiement, puis Clients/Fournisseurs, puis application.",
                       "Priorité du plus spécifique au plus général, sur tout nouveau paiement (y compris ceux générés "
                       "automatiquement) : le mode de paiement propre au client/fournisseur/salarié (fiche tiers) est toujours "
                       "utilisé s'il est renseigné ; à défaut, le mode de règlement du type de paiement concerné (Vente, Achat, "
                       "Dépense, Salaire) s'applique ; à défaut, le mode commun clients/fournisseurs ci-dessous ; à défaut, le "
                       "mode par défaut de l'application, qui vaut alors pour tous les paiements.");
        // The rows run from the widest fallback to the narrower ones, the reverse of the priority
        // in the legend. A customer's payment takes this mode only when his own record, the
        // payment type and the customers' mode below all leave it open.
        gauche.rangee({"mode_paiement_defaut_app"});
        gauche.rangee({"mode_paiement_defaut_clients"});
        gauche.rangee({"mode_paiement_defaut_fournisseurs"});

        droite.section("Génération automatique des paiements");
        droite.rangee({"generation_auto_paiement_vente"});
        droite.rangee({"generation_auto_paiement_achat"});
        droite.rangee({"mode_reglement_vente_defaut", "mode_reglement_achat_defaut"});
        droite.section("Taxes par défaut");
        droite.legende("Utilisée seulement si l'article et sa famille n'ont aucune taxe propre.",
                       "Les taxes d'une ligne de document proviennent d'abord de l'article (onglet Taxes de la fiche article), à "
                       "défaut de sa famille. La taxe ci-dessous n'est utilisée que pour les articles n'ayant ni l'une ni "
                       "l'autre ; « (aucune) » les rend hors taxe.");
        // rempli() looks up these two columns by name, so a column renamed or removed here must
        // change there too.
        droite.rangee({"taxe_defaut_vente", "taxe_defaut_achat"});
        droite.section("Application des remises client");
        // By the help text, discounts of 10 % and 5 % on one line give 10 % under « Priorité ».
        // Under « Cascade » they follow one another: 100 becomes 90, then 85.5, a discount of 14.5
        // %.
        droite.legende("Quand plusieurs remises visent une même ligne.",
                       "Un client peut avoir une remise générale (fiche client) et des remises négociées par article ou par "
                       "famille (onglet Remises de la fiche client). Ce réglage détermine ce qui s'applique quand plusieurs de "
                       "ces remises concernent une même ligne : « Priorité » retient la plus favorable au client, « Cascade » "
                       "les cumule successivement. Le taux obtenu pré-remplit la ligne et plafonne la saisie manuelle.");
        droite.rangee({"mode_application_remises"});
        droite.rangee({"remise_libre_max"});

        // From here on the sections go to the whole page again, after the two columns.
        tout.section("Ventes");
        tout.rangee({"vente_credit_interdite", "facturer_si_stock_negatif"});
        tout.rangee({"afficher_composants_saisie"});
        tout.rangee({"nb_jours_echeance_factures"});

        tout.section("Statuts par défaut des documents commerciaux");
        // In each pair the first text is the code of the document type and the second its label on
        // screen. A label can be reworded freely, a code cannot.
        tout.statuts({{"DEVIS_PROFORMA", "Devis / Proforma"},
                      {"BON_COMMANDE_CLI", "Bon de commande client"},
                      {"BON_LIVRAISON_CLI", "Bon de livraison client"},
                      {"FACTURE_VENTE", "Facture de vente"},
                      {"RETOUR_VENTE", "Retour vente"},
                      {"AVOIR_FINANCIER", "Avoir financier"},
                      {"BON_COMMANDE_FOU", "Bon de commande fourn."},
                      {"BON_RECEPTION", "Bon de réception"},
                      {"FACTURE_ACHAT", "Facture d'achat"},
                      {"RETOUR_ACHAT", "Retour achat"}},
                     4);
        // Must stay last: it calls rempli(), which needs the tax fields to exist. The call reaches
        // the version below because the object is already a CommercialPanel here; from the base
        // constructor it would not.
        finir();
    }

private:
    /// A company that owes no taxes has none by default.
    void rempli() override {
        // One text serves as switch and explanation: empty, the taxes can be chosen; otherwise
        // they are greyed and the text becomes their tooltip. It is asked again after each reload,
        // so a change in the company's tax position shows without reopening the tab. The values in
        // the fields are left alone.
        const std::string motif = taxes_service::motif_taxes_grisees(db_);
        for (const char* colonne : {"taxe_defaut_vente", "taxe_defaut_achat"}) {
            saisies_.activer(colonne, motif.empty());
            saisies_.champ(colonne).controle()->SetToolTip(en_wx(motif));
        }
    }
};

}  // namespace

// Built during static initialisation, before there is a window to hold a panel, so it is given a
// function that makes the panel later.
static const ecrans::Onglet ONGLET("Commercial", fabrique<CommercialPanel>);

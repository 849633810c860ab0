#include "ui/parametres/reglages.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "utils/langues.h"

#include <algorithm>
#include <stdexcept>

using namespace fiche;

const ModelDef& Reglage::modele() const {
    return fiche == SOCIETE ? PARAMETRES_SOCIETE : OPTIONS_LOGICIEL;
}

namespace reglages {

namespace {

template <int DEFAUT>
Value longueur(const std::string& texte) {
    return std::clamp<std::int64_t>(lire_entier(texte).value_or(DEFAUT), 1, 12);
}

Value taux(const std::string& texte) {
    return taux_borne(texte);
}
Value taux_stocke(const Value& stocke) {
    return taux_borne(stocke.texte());
}

Value mois(const Value& stocke) {
    return std::clamp<std::int64_t>(stocke.entier(1), 1, 12);
}

Value en_capitales(const Value& stockee) {
    return majuscules(stockee.texte());
}

Value langue(const Value& stockee) {
    return langues::normaliser_impression(stockee.texte());
}

const auto decimales = parmi({0, 1, 2, 3, 4});
const auto sans = aucun("(aucun)"), sans_taxe = aucun("(aucune)");

const std::vector<Reglage>& tous() {
    using enum Reglage::Fiche;
    static const std::vector<Reglage> REGLAGES = {
        // The company
        {SOCIETE, {"Raison sociale", "raison_sociale"}},
        {SOCIETE, {"Nom court", "nom_court"}},
        {SOCIETE, {"Forme juridique", "forme_juridique", indice("SARL, SA, EI…")}},
        {SOCIETE, {"Capital social", "capital_social", montant}},
        {SOCIETE, {"N° RCCM", "numero_rccm"}},
        {SOCIETE, {"N° contribuable", "numero_contribuable"}},
        {SOCIETE, {"N° CNSS", "numero_cnss"}},
        {SOCIETE, {"Adresse (ligne 1)", "adresse_ligne1"}},
        {SOCIETE, {"Adresse (ligne 2)", "adresse_ligne2"}},
        {SOCIETE, {"Pays", "pays"}},
        {SOCIETE, {"Ville", "ville"}},
        {SOCIETE, {"Code postal", "code_postal"}},
        {SOCIETE, {"Téléphone 1", "telephone1"}},
        {SOCIETE, {"Téléphone 2", "telephone2"}},
        {SOCIETE, {"Fax", "fax"}},
        {SOCIETE, {"Email", "email"}},
        {SOCIETE, {"Site web", "site_web"}},
        {SOCIETE, {"Chemin du logo", "logo_chemin"}},
        {SOCIETE, {"Répertoire des fichiers", "repertoire_fichiers",
                   indice("ex : data/fichiers  (relatif) ou  D:\\Vernalis\\fichiers  (absolu)")}},
        {SOCIETE, {"Code devise", "devise_code", indice("XAF")}},
        {SOCIETE, {"Libellé devise", "devise_libelle", indice("Franc CFA")}},
        {SOCIETE, {"Symbole devise", "devise_symbole", indice("FCFA")}},
        {SOCIETE, {"Décimales montant", "nb_decimales_montant", decimales}},
        {SOCIETE, {"Décimales quantité", "nb_decimales_quantite", decimales}},
        {SOCIETE,
         {"Mois début exercice", "exercice_debut_mois",
          parmi({{1, "Janvier"},
                 {2, "Février"},
                 {3, "Mars"},
                 {4, "Avril"},
                 {5, "Mai"},
                 {6, "Juin"},
                 {7, "Juillet"},
                 {8, "Août"},
                 {9, "Septembre"},
                 {10, "Octobre"},
                 {11, "Novembre"},
                 {12, "Décembre"}})},
         nullptr,
         mois},
        {SOCIETE, {"Pied de facture", "pied_facture_texte", note}},
        {SOCIETE, {"Conditions de vente", "conditions_vente", note}},
        {SOCIETE, {"Autoriser la vente en stock négatif", "autoriser_vente_negative",
                   aide("Réglage général de la société. La fiche article a le dernier mot : un article dont l'option "
                                   "est décochée reste bloqué.")}},

        // Modules
        {OPTIONS, {"Bundle (formule)", "bundle",
                   parmi({{"light", "Light"},
                          {"normal", "Normal"},
                          {"advanced", "Avancé"},
                          {"full", "Complet"},
                          {"custom", "Personnalisé"}})}},
        {OPTIONS, {"Module Gestion de stock actif", "module_stock_actif"}},
        {OPTIONS, {"Module Facturation actif", "module_facturation_actif"}},
        {OPTIONS, {"Module Paie / RH actif", "module_paie_rh_actif"}},
        {OPTIONS, {"Module Comptable actif", "module_comptable_actif"}},
        {OPTIONS, {"Module Caisse actif", "module_caisse_actif"}},
        {OPTIONS, {"Module Gestion de projets actif", "module_projets_actif"}},
        {OPTIONS, {"Module Point de vente actif", "module_pos_actif",
                   aide("Les réglages du point de vente se font dans l'onglet Point de vente.")}},
        {OPTIONS, {"Module Abonnements actif", "module_abonnements_actif",
                   aide("Contrats de vente et d'achat facturés à échéance fixe. Demande le module Facturation.")}},
        {OPTIONS, {"Société spécialisée en abonnements", "abo_activite_principale",
                   aide("La vente d'abonnements est l'activité principale : son menu passe en tête, le tableau de bord s'ouvre "
                        "sur le revenu récurrent, et les ventes classiques deviennent des ventes accessoires.")}},
        {OPTIONS, {"Ventes accessoires", "abo_ventes_classiques",
                   parmi({{"ENSEMBLE", "Avec les abonnements"}, {"SEPAREES", "Gérées à part"}}),
                   aide("Avec les abonnements : listes et états de ventes ouvrent sur toutes les ventes. Gérées à part : ils "
                        "ouvrent sur les abonnements.")}},
        {OPTIONS, {"Paie simplifiée", "paie_simplifiee"}},
        {OPTIONS, {"Langue des documents imprimés", "langue_impression", parmi({})}, nullptr, langue},

        // Sales and payments
        {OPTIONS, {"Vente à crédit interdite", "vente_credit_interdite"}},
        {OPTIONS, {"Facturer même si stock négatif", "facturer_si_stock_negatif",
                   aide("Autorisation générale. Un article dont l'option « Autoriser la vente en stock négatif » est "
                                   "décochée reste bloqué même si cette case est cochée : le réglage de l'article prime "
                                   "toujours.")}},
        {OPTIONS, {"Afficher les composants des articles composés à la saisie", "afficher_composants_saisie",
                   aide("Réglage par défaut. Décoché, les lignes de composant sont masquées dans la liste des lignes "
                                   "de la pièce (elles restent créées et déstockées). Chaque article composé peut imposer son "
                                   "propre choix.")}},
        {OPTIONS, {"Délai d'échéance factures (jours)", "nb_jours_echeance_factures"}},
        {OPTIONS, {"Génération auto paiement vente", "generation_auto_paiement_vente"}},
        {OPTIONS, {"Génération auto paiement achat", "generation_auto_paiement_achat"}},
        {OPTIONS, {"Génération auto paiement dépense", "generation_auto_paiement_depense"}},
        {OPTIONS, {"Génération auto paiement salaire", "generation_auto_paiement_salaire"}},
        {OPTIONS, {"Mode par défaut de l'application", "mode_paiement_defaut_app", sans}},
        {OPTIONS, {"Mode par défaut — Clients", "mode_paiement_defaut_clients", sans}},
        {OPTIONS, {"Mode par défaut — Fournisseurs", "mode_paiement_defaut_fournisseurs", sans}},
        {OPTIONS, {"Mode de règlement — Vente", "mode_reglement_vente_defaut", sans}},
        {OPTIONS, {"Mode de règlement — Achat", "mode_reglement_achat_defaut", sans}},
        {OPTIONS, {"Mode de règlement — Dépense", "mode_reglement_depense_defaut", sans,
                   aide("Mode appliqué aux paiements de dépenses quand la dépense n'en précise aucun. Laissé sur "
                                   "« (aucun) », c'est le mode par défaut de l'application (Paramètres > Commercial) qui "
                                   "s'applique.")}},
        {OPTIONS, {"Mode de règlement — Salaire", "mode_reglement_salaire_defaut", sans,
                   aide("Mode appliqué aux paiements de salaires quand ni le salarié ni le bulletin n'en précisent. "
                                   "Laissé sur « (aucun) », c'est le mode par défaut de l'application (Paramètres > Commercial) "
                                   "qui s'applique.")}},

        // Point of sale
        {OPTIONS, {"Ventes du point de vente, quand la facturation est ouverte", "pos_mode_facturation",
                   aide("Sans le module Facturation, une vente du point de vente reste toujours un ticket. Une facture née d'un "
                        "ticket ne touche ni au stock ni à la caisse : le ticket l'a déjà fait.")}},
        {OPTIONS, {"Client comptoir", "pos_client_comptoir_code", [](ChampDef& c) { c.genre = ChampDef::TEXTE; }}},
        {OPTIONS, {"Mot de passe du caissier à l'ouverture", "pos_mdp_caissier",
                   aide("À l'ouverture de la caisse, un caissier autre que l'utilisateur connecté saisit son propre mot de "
                        "passe. Décoché, il est désigné sans mot de passe.")}},
        {OPTIONS, {"Cumul depuis l'origine sur le X et le Z", "pos_cumul_origine",
                   aide("Imprime sur le X et le Z de caisse le total des ventes depuis la première clôture de la caisse. "
                        "Décoché, il n'est plus imprimé — le compteur continue d'avancer.")}},

        // Taxes and discounts
        {OPTIONS, {"Ventes", "taxe_defaut_vente", sans_taxe}},
        {OPTIONS, {"Achats", "taxe_defaut_achat", sans_taxe}},
        {OPTIONS, {"Taxe appliquée", "taxe_exception_code", aucun("(choisir une taxe)")}},
        {OPTIONS, {"Domaine", "taxe_exception_domaine",
                   parmi({{"VENTE", "Ventes"},
                          {"ACHAT", "Achats"},
                          {"LES_DEUX", "Ventes et achats"}})}},
        {OPTIONS, {"Mode d'application", "mode_application_remises",
                   parmi({{"PRIORITE", "Priorité — la plus favorable au client"},
                          {"CASCADE", "Cascade — remises cumulées"}})}},
        {OPTIONS,
         {"Remise libre maximale (%)", "remise_libre_max", indice("0 = aucune"),
          aide("Remise qu'un opérateur peut accorder à n'importe quel client, même sans remise négociée — sur une "
                          "ligne ou en pied de document. Un utilisateur détenant le droit « Remise libre » n'est pas limité ; "
                          "la remise maximale d'un article reste dans tous les cas un plafond.")},
         taux,
         taux_stocke},

        // Codes
        {OPTIONS, {"Génération auto de la référence article", "generation_auto_ref_article"}},
        {OPTIONS, {"Génération auto du code-barres", "generation_auto_code_barres"}},
        {OPTIONS, {"Racine du code-barres (globale)", "racine_code_barre",
                   indice("Préfixe utilisé pour toutes les familles sans racine propre"),
                   aide("Préfixe utilisé pour toutes les familles sans racine propre")}},
        {OPTIONS, {"Type de code-barres", "type_code_barres"}, nullptr, en_capitales},
        {OPTIONS, {"Génération auto du code client", "generation_auto_code_client"}},
        {OPTIONS, {"Racine", "racine_code_client", indice("ex : CLI-"), si_vide("CLI-")}},
        {OPTIONS, {"Longueur de séquence", "longueur_code_client", indice("chiffres")}, longueur<6>},
        {OPTIONS, {"Génération auto du code fournisseur", "generation_auto_code_fournisseur"}},
        {OPTIONS, {"Racine", "racine_code_fournisseur", indice("ex : FOU-"), si_vide("FOU-")}},
        {OPTIONS, {"Longueur de séquence", "longueur_code_fournisseur", indice("chiffres")}, longueur<6>},
        {OPTIONS, {"Génération auto du code employé", "generation_auto_code_employe"}},
        {OPTIONS, {"Racine", "racine_code_employe", indice("ex : EMP-"), si_vide("EMP-")}},
        {OPTIONS, {"Longueur de séquence", "longueur_code_employe", indice("chiffres")}, longueur<3>},
    };
    return REGLAGES;
}

}  // namespace

const Reglage& reglage(std::string_view colonne) {
    const auto it = std::ranges::find(tous(), colonne, [](const Reglage& r) { return std::string_view(r.champ.colonne); });
    if (it == tous().end()) throw std::invalid_argument("no setting " + std::string(colonne));
    return *it;
}

double taux_borne(std::string_view texte) {
    return std::clamp(lire_saisie(texte).value_or(0), 0.0, 100.0);
}

}  // namespace reglages

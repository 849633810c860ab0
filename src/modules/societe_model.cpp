#include "modules/societe_model.h"

#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

using namespace modele;

const ModelDef PARAMETRES_SOCIETE = {
    .table = "parametres_societe",
    .libelle = "raison_sociale",
    .cherche{"raison_sociale", "nom_court", "forme_juridique", "numero_rccm", "numero_contribuable"},
    .une_ligne = true,
    .colonnes{
        {"raison_sociale", texte(255), obligatoire},
        {"nom_court", texte(255)},
        {"forme_juridique", texte(255)},
        {"capital_social", nombre},
        {"numero_rccm", texte(255)},
        {"numero_contribuable", texte(255)},
        {"numero_cnss", texte(255)},
        {"adresse_ligne1", texte(255)},
        {"adresse_ligne2", texte(255)},
        {"ville", texte(255)},
        {"code_postal", texte(255)},
        {"pays", texte(255), propose("Gabon")},
        {"telephone1", texte(255)},
        {"telephone2", texte(255)},
        {"fax", texte(255)},
        {"email", texte(255)},
        {"site_web", texte(255)},
        {"logo_chemin", texte(255)},
        {"repertoire_fichiers", texte(500), propose("data/fichiers")},
        {"dossier_fichiers", texte(60), a_part},
        {"devise_code", texte(20), propose("XAF")},
        {"devise_libelle", texte(255), propose("Franc CFA")},
        {"devise_symbole", texte(20), propose("FCFA")},
        {"nb_decimales_montant", entier},
        {"nb_decimales_quantite", entier, defaut(3)},
        {"exercice_debut_mois", entier, defaut(1)},
        {"pied_facture_texte", texte(255)},
        {"conditions_vente", texte(255)},
        {"autoriser_vente_negative", drapeau},
        {"date_creation", instant},
        {"date_modification", instant},
    },
};

const ModelDef OPTIONS_LOGICIEL = {
    .table = "options_logiciel",
    .une_ligne = true,
    .colonnes{
        {"bundle", texte(20), propose("normal"), parmi({"light", "normal", "advanced", "full", "custom"})},
        {"module_stock_actif", drapeau, defaut(1)},
        {"module_facturation_actif", drapeau, defaut(1)},
        {"module_comptable_actif", drapeau, defaut(1)},
        {"module_paie_rh_actif", drapeau, defaut(1)},
        {"module_caisse_actif", drapeau, defaut(1)},
        {"module_projets_actif", drapeau},
        {"module_pos_actif", drapeau},
        {"module_abonnements_actif", drapeau},
        {"generation_auto_paiement_vente", drapeau},
        {"generation_auto_paiement_achat", drapeau},
        {"generation_auto_paiement_depense", drapeau},
        {"generation_auto_paiement_salaire", drapeau},
        {"vente_credit_interdite", drapeau},
        {"facturer_si_stock_negatif", drapeau},
        {"afficher_composants_saisie", drapeau, defaut(1)},
        {"nb_jours_echeance_factures", entier, defaut(30), parmi({0, 15, 30, 45, 60, 75})},
        {"mode_reglement_vente_defaut", reference(MODES_PAIEMENT)},
        {"mode_reglement_achat_defaut", reference(MODES_PAIEMENT)},
        {"mode_reglement_depense_defaut", reference(MODES_PAIEMENT)},
        {"mode_reglement_salaire_defaut", reference(MODES_PAIEMENT)},
        {"mode_paiement_defaut_clients", reference(MODES_PAIEMENT)},
        {"mode_paiement_defaut_fournisseurs", reference(MODES_PAIEMENT)},
        {"mode_paiement_defaut_app", reference(MODES_PAIEMENT)},
        {"langue_impression", texte(10), propose("fr")},
        {"regime_taxes", texte(20), propose("ASSUJETTI"), parmi({"ASSUJETTI", "EXONERE", "EXONERE_SAUF"})},
        {"taxe_exception_code", reference(TYPES_TAXES)},
        {"taxe_exception_domaine", texte(20), propose("LES_DEUX"), parmi({"VENTE", "ACHAT", "LES_DEUX"})},
        {"taxe_defaut_vente", reference(TYPES_TAXES)},
        {"taxe_defaut_achat", reference(TYPES_TAXES)},
        {"mode_application_remises", texte(20), propose("PRIORITE"), parmi({"PRIORITE", "CASCADE"})},
        {"remise_libre_max", nombre},
        {"generation_auto_ref_article", drapeau},
        {"generation_auto_code_barres", drapeau},
        {"racine_code_barre", texte(20)},
        {"type_code_barres", texte(20), propose("EAN13"), parmi({"EAN13", "EAN8", "CODE128"})},
        {"generation_auto_code_client", drapeau},
        {"racine_code_client", texte(20), propose("CLI-")},
        {"longueur_code_client", entier, defaut(6), min_valeur(1), max_valeur(12)},
        {"generation_auto_code_fournisseur", drapeau},
        {"racine_code_fournisseur", texte(20), propose("FOU-")},
        {"longueur_code_fournisseur", entier, defaut(6), min_valeur(1), max_valeur(12)},
        {"generation_auto_code_employe", drapeau},
        {"racine_code_employe", texte(20), propose("EMP-")},
        {"longueur_code_employe", entier, defaut(3), min_valeur(1), max_valeur(12)},
        {"pos_mode_facturation", texte(20), propose("TICKET"),
         parmi({{"TICKET", a_traduire("Ticket seul, facturable à la demande")},
                {"FACTURE", a_traduire("Une facture de vente par ticket")},
                {"RECAP", a_traduire("Facture récapitulative en fin de journée (clôture de la caisse)")}})},
        {"pos_client_comptoir_code", reference(CLIENTS)},
        {"pos_mdp_caissier", drapeau, defaut(1)},
        {"pos_cumul_origine", drapeau, defaut(1)},
        {"paie_simplifiee", drapeau},
        {"abo_unite_periode", texte(20), propose("MOIS")},
        {"abo_intervalle", entier, defaut(1)},
        {"abo_terme", texte(20), propose("A_ECHOIR")},
        {"abo_delai_paiement_jours", entier},
        {"abo_validation_auto", drapeau, defaut(1)},
        {"abo_reconduction_tacite", drapeau},
        {"abo_duree_reconduction_mois", entier, defaut(12)},
        {"abo_preavis_jours", entier, defaut(30)},
        {"abo_rappel_jours", entier, defaut(5)},
        {"abo_alerte_fin_jours", entier, defaut(30)},
        {"abo_relance_intervalle_jours", entier, defaut(7)},
        {"abo_alertes_demarrage", drapeau, defaut(1)},
        {"abo_articles_reserves", drapeau},
        {"abo_articles_visibles", drapeau},
        {"abo_activite_principale", drapeau},
        {"abo_ventes_classiques", texte(20), propose("ENSEMBLE")},
        {"abo_prix_unite", texte(20), propose("MOIS")},
        {"abo_prix_intervalle", entier, defaut(1)},
        {"assistant_config_execute", drapeau},
        {"assistant_config_statut", texte(20)},
        {"assistant_config_date", instant},
        {"assistant_config_masque", drapeau, a_part},
        {"base_test", drapeau},
        {"date_modification", instant},
    },
};

namespace societe_model {

BaseModel options(DatabaseWorker& db) {
    const auto lire = [&] { return db.table("options_logiciel").order_by("id").first(); };
    auto row = lire();
    if (!row) {
        BaseModel neuves(db, OPTIONS_LOGICIEL);
        if (db.table("types_taxes").where("code", "=", "TVA18").exists())
            neuves.mettre({{"taxe_defaut_vente", "TVA18"}, {"taxe_defaut_achat", "TVA18"}});
        try {
            if (!neuves.save()) throw neuves.erreur();
        } catch (const ErreurBase& e) {
            if (e.genre != ErreurBase::DOUBLON) throw;  // another station was quicker
        }
        row = lire();
    }
    for (const auto& colonne : OPTIONS_LOGICIEL.colonnes)
        if (row->est_vide(colonne.nom)) row->mettre(colonne.nom, colonne.depart());
    return BaseModel(db, OPTIONS_LOGICIEL, std::move(*row));
}

BaseModel parametres(DatabaseWorker& db) {
    return BaseModel(db, PARAMETRES_SOCIETE, db.table("parametres_societe").order_by("id").first().value_or(Row()));
}

int decimales_montant(DatabaseWorker& db) {
    return sans_echec("modules.societe", 2, [&] {
        const Value stockees = db.fetch_scalar("SELECT nb_decimales_montant FROM parametres_societe ORDER BY id");
        return static_cast<int>(std::clamp<std::int64_t>(stockees.entier(2), 0, 2));
    });
}

std::string mode_paiement(DatabaseWorker& db, const Paiement& paiement) {
    const Row reglages = options(db).valeurs();
    const auto choisir = [](std::string_view cle, std::initializer_list<std::pair<std::string_view, const char*>> cas) {
        for (const auto& [nom, colonne] : cas)
            if (egal_sans_casse(cle, nom)) return colonne;
        return "";
    };
    std::string du_tiers = paiement.mode_tiers;
    const std::string table =
        choisir(paiement.tiers_type, {{"CLIENT", "clients"}, {"FOURNISSEUR", "fournisseurs"}, {"EMPLOYE", "employes"}});
    if (du_tiers.empty() && !table.empty() && (paiement.tiers_id || !paiement.tiers_code.empty()))
        du_tiers =
            db.fetch_scalar("SELECT mode_paiement_code FROM " + table + (paiement.tiers_id ? " WHERE id = ?" : " WHERE code = ?"),
                            {paiement.tiers_id ? Value(paiement.tiers_id) : Value(paiement.tiers_code)})
                .texte();

    const auto actifs = db.fetch_all("SELECT code FROM modes_paiement WHERE est_actif = 1 AND code <> 'AUCUN' ORDER BY id");
    const auto est_actif = [&](const std::string& code) {
        return actifs.empty() || std::any_of(actifs.begin(), actifs.end(), [&](const Row& m) { return m.texte("code") == code; });
    };
    for (const std::string& code :
         {du_tiers,
          reglages.texte(choisir(paiement.type, {{"VENTE", "mode_reglement_vente_defaut"},
                                                 {"ACHAT", "mode_reglement_achat_defaut"},
                                                 {"DEPENSE", "mode_reglement_depense_defaut"},
                                                 {"SALAIRE", "mode_reglement_salaire_defaut"}})),
          reglages.texte(choisir(paiement.tiers_type, {{"CLIENT", "mode_paiement_defaut_clients"},
                                                       {"FOURNISSEUR", "mode_paiement_defaut_fournisseurs"}})),
          reglages.texte("mode_paiement_defaut_app")})
        if (!code.empty() && code != "AUCUN" && est_actif(code)) return code;
    return paiement.repli_premier_actif && !actifs.empty() ? actifs.front().texte("code") : "";
}

}  // namespace societe_model

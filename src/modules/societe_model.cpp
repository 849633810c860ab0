/*
 * Describes two tables of settings column by column, reads their single row, and works out from
 * them the payment mode to propose. The descriptions are more than form labels: `options` takes
 * its defaults from them, and `garder_si_choisi` finds through them which options point to a
 * record. `mode_paiement` starts from `options`, so it sees defaults already filled in. Readers
 * take the row with the lowest id, which keeps them all on the same one.
 */
#include "modules/societe_model.h"

#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/tiers_model.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

using namespace modele;

// `decimales_montant` names this table and its column `nb_decimales_montant` in its own SQL, so
// renaming either here must be followed there.
const ModelDef PARAMETRES_SOCIETE = {
    .table = "parametres_societe",
    .libelle = "raison_sociale",
    .cherche{"raison_sociale", "nom_court", "forme_juridique", "numero_rccm", "numero_contribuable"},
    .une_ligne = true,
    .reglage = true,
    .colonnes{
        {"raison_sociale", "Raison sociale", texte(255), obligatoire},
        {"nom_court", "Nom court", texte(255)},
        {"forme_juridique", "Forme juridique", texte(255)},
        {"capital_social", "Capital social", nombre},
        {"numero_rccm", "N° RCCM", texte(255)},
        {"numero_contribuable", "N° contribuable", texte(255)},
        {"numero_cnss", "N° CNSS", texte(255)},
        {"adresse_ligne1", "Adresse (ligne 1)", texte(255)},
        {"adresse_ligne2", "Adresse (ligne 2)", texte(255)},
        {"ville", "Ville", texte(255)},
        {"code_postal", "Code postal", texte(255)},
        {"pays", "Pays", texte(255), propose("Gabon")},
        {"telephone1", "Téléphone 1", texte(255)},
        {"telephone2", "Téléphone 2", texte(255)},
        {"fax", "Fax", texte(255)},
        {"email", "Email", texte(255)},
        {"site_web", "Site web", texte(255)},
        {"logo_chemin", "Chemin du logo", texte(255)},
        {"repertoire_fichiers", "Répertoire des fichiers", texte(500), propose("data/fichiers")},
        {"dossier_fichiers", "Dossier des fichiers", texte(60), a_part},
        {"devise_code", "Code devise", texte(20), propose("XAF")},
        {"devise_libelle", "Libellé devise", texte(255), propose("Franc CFA")},
        {"devise_symbole", "Symbole devise", texte(20), propose("FCFA")},
        {"nb_decimales_montant", "Décimales montant", entier},
        {"nb_decimales_quantite", "Décimales quantité", entier, defaut(3)},
        {"exercice_debut_mois", "Mois début exercice", entier, defaut(1)},
        {"pied_facture_texte", "Pied de facture", texte(255)},
        {"conditions_vente", "Conditions de vente", texte(255)},
        {"autoriser_vente_negative", "Autoriser la vente en stock négatif", drapeau},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
    },
};

// A default given here also reaches bases that already have their row, since `options` fills empty
// columns at each reading. A column declared with `reference` is checked by `garder_si_choisi`
// without further code. The columns of payment modes and default taxes are also named as plain
// text further down, where the compiler will not notice a renaming.
const ModelDef OPTIONS_LOGICIEL = {
    .table = "options_logiciel",
    .une_ligne = true,
    .reglage = true,
    .colonnes{
        {"bundle", "Bundle (formule)", texte(20), propose("normal"), parmi({"light", "normal", "advanced", "full", "custom"})},
        {"module_stock_actif", "Module Gestion de stock actif", drapeau, defaut(1)},
        {"module_facturation_actif", "Module Facturation actif", drapeau, defaut(1)},
        {"module_comptable_actif", "Module Comptable actif", drapeau, defaut(1)},
        {"module_paie_rh_actif", "Module Paie / RH actif", drapeau, defaut(1)},
        {"module_caisse_actif", "Module Caisse actif", drapeau, defaut(1)},
        {"module_projets_actif", "Module Gestion de projets actif", drapeau},
        {"module_pos_actif", "Module Point de vente actif", drapeau},
        {"module_abonnements_actif", "Module Abonnements actif", drapeau},
        {"generation_auto_paiement_vente", "Génération auto paiement vente", drapeau},
        {"generation_auto_paiement_achat", "Génération auto paiement achat", drapeau},
        {"generation_auto_paiement_depense", "Génération auto paiement dépense", drapeau},
        {"generation_auto_paiement_salaire", "Génération auto paiement salaire", drapeau},
        {"vente_credit_interdite", "Vente à crédit interdite", drapeau},
        {"facturer_si_stock_negatif", "Facturer même si stock négatif", drapeau},
        {"afficher_composants_saisie", "Afficher les composants des articles composés à la saisie", drapeau, defaut(1)},
        {"nb_jours_echeance_factures", "Délai d'échéance factures (jours)", entier, defaut(30), parmi({0, 15, 30, 45, 60, 75})},
        {"mode_reglement_vente_defaut", "Mode de règlement — Vente", reference(MODES_PAIEMENT)},
        {"mode_reglement_achat_defaut", "Mode de règlement — Achat", reference(MODES_PAIEMENT)},
        {"mode_reglement_depense_defaut", "Mode de règlement — Dépense", reference(MODES_PAIEMENT)},
        {"mode_reglement_salaire_defaut", "Mode de règlement — Salaire", reference(MODES_PAIEMENT)},
        {"mode_paiement_defaut_clients", "Mode par défaut — Clients", reference(MODES_PAIEMENT)},
        {"mode_paiement_defaut_fournisseurs", "Mode par défaut — Fournisseurs", reference(MODES_PAIEMENT)},
        {"mode_paiement_defaut_app", "Mode par défaut de l'application", reference(MODES_PAIEMENT)},
        {"langue_impression", "Langue des documents imprimés", texte(10), propose("fr")},
        {"regime_taxes", "Régime de taxes", texte(20), propose("ASSUJETTI"), parmi({"ASSUJETTI", "EXONERE", "EXONERE_SAUF"})},
        {"taxe_exception_code", "Taxe appliquée", reference(TYPES_TAXES)},
        {"taxe_exception_domaine", "Domaine", texte(20), propose("LES_DEUX"), parmi({"VENTE", "ACHAT", "LES_DEUX"})},
        {"taxe_defaut_vente", "Ventes", reference(TYPES_TAXES)},
        {"taxe_defaut_achat", "Achats", reference(TYPES_TAXES)},
        {"mode_application_remises", "Mode d'application", texte(20), propose("PRIORITE"), parmi({"PRIORITE", "CASCADE"})},
        {"remise_libre_max", "Remise libre maximale (%)", nombre},
        {"generation_auto_ref_article", "Génération auto de la référence article", drapeau},
        {"generation_auto_code_barres", "Génération auto du code-barres", drapeau},
        {"racine_code_barre", "Racine du code-barres (globale)", texte(20)},
        {"type_code_barres", "Type de code-barres", texte(20), propose("EAN13"), parmi({"EAN13", "EAN8", "CODE128"})},
        {"generation_auto_code_client", "Génération auto du code client", drapeau},
        {"racine_code_client", "Racine", texte(20), propose("CLI-")},
        {"longueur_code_client", "Longueur de séquence", entier, defaut(6), min_valeur(1), max_valeur(12)},
        {"generation_auto_code_fournisseur", "Génération auto du code fournisseur", drapeau},
        {"racine_code_fournisseur", "Racine", texte(20), propose("FOU-")},
        {"longueur_code_fournisseur", "Longueur de séquence", entier, defaut(6), min_valeur(1), max_valeur(12)},
        {"generation_auto_code_employe", "Génération auto du code employé", drapeau},
        {"racine_code_employe", "Racine", texte(20), propose("EMP-")},
        {"longueur_code_employe", "Longueur de séquence", entier, defaut(3), min_valeur(1), max_valeur(12)},
        {"pos_mode_facturation", "Ventes du point de vente, quand la facturation est ouverte", texte(20), propose("TICKET"),
         parmi({{"TICKET", a_traduire("Ticket seul, facturable à la demande")},
                {"FACTURE", a_traduire("Une facture de vente par ticket")},
                {"RECAP", a_traduire("Facture récapitulative en fin de journée (clôture de la caisse)")}})},
        {"pos_client_comptoir_code", "Client comptoir", reference(CLIENTS)},
        {"pos_mdp_caissier", "Mot de passe du caissier à l'ouverture", drapeau, defaut(1)},
        {"pos_cumul_origine", "Cumul depuis l'origine sur le X et le Z", drapeau, defaut(1)},
        {"paie_simplifiee", "Paie simplifiée", drapeau},
        {"abo_unite_periode", "Unité de période", texte(20), propose("MOIS")},
        {"abo_intervalle", "Intervalle", entier, defaut(1)},
        {"abo_terme", "Terme", texte(20), propose("A_ECHOIR")},
        {"abo_delai_paiement_jours", "Délai de paiement (jours)", entier},
        {"abo_validation_auto", "Validation automatique", drapeau, defaut(1)},
        {"abo_reconduction_tacite", "Reconduction tacite", drapeau},
        {"abo_duree_reconduction_mois", "Durée de reconduction (mois)", entier, defaut(12)},
        {"abo_preavis_jours", "Préavis (jours)", entier, defaut(30)},
        {"abo_rappel_jours", "Rappel (jours)", entier, defaut(5)},
        {"abo_alerte_fin_jours", "Alerte avant la fin (jours)", entier, defaut(30)},
        {"abo_relance_intervalle_jours", "Relance tous les (jours)", entier, defaut(7)},
        {"abo_alertes_demarrage", "Alertes au démarrage", drapeau, defaut(1)},
        {"abo_articles_reserves", "Articles réservés aux abonnements", drapeau},
        {"abo_articles_visibles", "Articles d'abonnement visibles", drapeau},
        {"abo_activite_principale", "Société spécialisée en abonnements", drapeau},
        {"abo_ventes_classiques", "Ventes accessoires", texte(20), propose("ENSEMBLE")},
        {"abo_prix_unite", "Unité du prix", texte(20), propose("MOIS")},
        {"abo_prix_intervalle", "Intervalle du prix", entier, defaut(1)},
        {"assistant_config_execute", "Configuration terminée", drapeau},
        {"assistant_config_statut", "État de la configuration", texte(20)},
        {"assistant_config_date", "Date de la configuration", instant},
        {"assistant_config_masque", "Invitation masquée", drapeau, a_part},
        {"base_test", "Base d'essai", drapeau},
        {"date_modification", "Modifié le", instant},
    },
};

namespace societe_model {

// Reads the row, creates it if there is none, then fills its gaps in memory. A mere reading can
// therefore write to the base the first time.
BaseModel options(DatabaseWorker& db) {
    // Used twice: before the creation and again after it, whoever made the row.
    const auto lire = [&] { return db.table("options_logiciel").order_by("id").first(); };
    auto row = lire();
    if (!row) {
        BaseModel neuves(db, OPTIONS_LOGICIEL);
        // Both columns refer to `types_taxes`, so the code is set only where that tax exists.
        // Elsewhere the two options start without it.
        if (db.table("types_taxes").where("code", "=", "TVA18").exists())
            neuves.mettre({{"taxe_defaut_vente", "TVA18"}, {"taxe_defaut_achat", "TVA18"}});
        try {
            // Lives until the end of the try block, so it covers the save but not the second
            // reading.
            const ActeLibre acte;
            // A save that returns false is turned into an exception, so that a duplicate reported
            // either way ends in the same catch.
            if (!neuves.save()) throw neuves.erreur();
        } catch (const ErreurBase& e) {
            // A duplicate means that the row now exists, which is all that is wanted here. Any
            // other error goes on to the caller, since there would be no row to read.
            if (e.genre != ErreurBase::DOUBLON) throw;  // another station was quicker
        }
        // Read again rather than taken from `neuves`: if another station won, its row holds the
        // values that count.
        row = lire();
    }
    // Nothing is saved here. An empty `longueur_code_client`, for example, is handed out as 6
    // while the base keeps it empty, so code that queries the table directly does not see these
    // defaults.
    for (const auto& colonne : OPTIONS_LOGICIEL.colonnes)
        if (row->est_vide(colonne.nom)) row->mettre(colonne.nom, colonne.depart());
    return BaseModel(db, OPTIONS_LOGICIEL, std::move(*row));
}

// Unlike `options`, this inserts nothing: on an empty table the record is built on an empty row,
// and one is stored only if the caller saves it.
BaseModel parametres(DatabaseWorker& db) {
    return BaseModel(db, PARAMETRES_SOCIETE, db.table("parametres_societe").order_by("id").first().value_or(Row()));
}

// There are three outcomes: 2 when the reading fails, 0 when no company is saved, otherwise the
// stored number brought into 0 to 2. A stored 3 gives 2, and -1 gives 0.
int decimales_montant(DatabaseWorker& db) {
    return sans_echec("modules.societe", 2, [&] {
        const auto societe = db.fetch_one("SELECT nb_decimales_montant FROM parametres_societe ORDER BY id");
        // The bounds are applied to the 64-bit value before the cast, so an oversized number
        // cannot wrap into a wrong `int`.
        return societe ? static_cast<int>(std::clamp<std::int64_t>(societe->entier("nb_decimales_montant", 2), 0, 2)) : 0;
    });
}

// Call it before the deletion: once a foreign key has emptied the option, nothing would match any
// more. It throws at the first option found. Deleting the tax TVA18 while `taxe_defaut_vente`
// holds it gives a REFERENCE error that names the table and that column.
void garder_si_choisi(BaseModel& fiche) {
    // Definitions are compared by address, so the record must be built on the very object that the
    // column refers to, not on a copy. The code compared is the stored one, because an edit not
    // yet saved is unknown to the options.
    for (const ColonneDef& colonne : OPTIONS_LOGICIEL.colonnes)
        if (colonne.vers == &fiche.def() &&
            fiche.db().table(OPTIONS_LOGICIEL.table).where(colonne.nom, "=", fiche.stocke()["code"]).exists())
            throw ErreurBase(ErreurBase::REFERENCE, fiche.def().table + " : " + colonne.nom);
}

// Gathers up to four candidates, from the party to the whole application, and returns the first
// that is filled in, is not AUCUN and is still in use. The modes in use are read once, then serve
// both to filter the candidates and as the last resort.
std::string mode_paiement(DatabaseWorker& db, const Paiement& paiement) {
    // Going through `options` means that a first call on a new base also creates the options row.
    const Row reglages = options(db).valeurs();
    // Turns a type into a table or column name, ignoring case. What comes out is one of the
    // literals listed at the call or an empty text, never the caller's own words, which is why the
    // table name can be joined into the SQL below.
    const auto choisir = [](std::string_view cle, std::initializer_list<std::pair<std::string_view, const char*>> cas) {
        for (const auto& [nom, colonne] : cas)
            if (egal_sans_casse(cle, nom)) return colonne;
        return "";
    };
    std::string du_tiers = paiement.mode_tiers;
    // A type outside these three leaves the name empty, and the query on the party is then
    // skipped.
    const std::string table =
        choisir(paiement.tiers_type, {{"CLIENT", "clients"}, {"FOURNISSEUR", "fournisseurs"}, {"EMPLOYE", "employes"}});
    // The base is asked only when the caller did not give the party's mode. The id wins over the
    // code when both are set; the same test on `tiers_id` picks the condition and the bound value,
    // so the two must change together.
    if (du_tiers.empty() && !table.empty() && (paiement.tiers_id || !paiement.tiers_code.empty()))
        du_tiers =
            db.fetch_scalar("SELECT mode_paiement_code FROM " + table + (paiement.tiers_id ? " WHERE id = ?" : " WHERE code = ?"),
                            {paiement.tiers_id ? Value(paiement.tiers_id) : Value(paiement.tiers_code)})
                .texte();

    // A payment itself is made with money; a document may wait for it.
    const auto actifs =
        db.fetch_all("SELECT code FROM modes_paiement WHERE est_actif = 1 AND " +
                     std::string(paiement.a_credit ? "code <> 'AUCUN'" : tiers_model::EST_ARGENT) + " ORDER BY id");
    // When the query finds no mode at all, the filter is lifted instead of rejecting everything:
    // the first candidate that is filled in and is not AUCUN is then returned.
    const auto est_actif = [&](const std::string& code) {
        return actifs.empty() || std::any_of(actifs.begin(), actifs.end(), [&](const Row& m) { return m.texte("code") == code; });
    };
    // The order of this list is the priority. For a VENTE to a CLIENT whose own mode is no longer
    // in use, the option for sales is tried, then the one for clients, then the application's. An
    // EMPLOYE has no option by party, so after the one for the payment's type comes the
    // application's. AUCUN is passed over like an empty text, so a party set to it falls through
    // to the options.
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
    // The last resort is the mode in use with the lowest id, already limited to money when
    // `a_credit` is false. Callers that did not ask for it must expect an empty text.
    return paiement.repli_premier_actif && !actifs.empty() ? actifs.front().texte("code") : "";
}

}  // namespace societe_model

#include "ui/tiers/fiche_tiers.h"

#include "modules/modeles.h"
#include "modules/tiers_model.h"
#include "services/articles/generateur_codes.h"
#include "services/tarification/tarifs_service.h"
#include "services/tarification/taxes_service.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/textes_wx.h"

using namespace fiche;
using generateur_codes::Entite;
using Champs = std::vector<ChampDef>;

namespace {

/// What the two sheets say differently.
struct Textes {
    const char *code, *ex_code, *ex_logo, *ex_poste, *ex_compte, *notes;
};

Champs joindre(std::initializer_list<Champs> parties) {
    Champs tous;
    for (const auto& partie : parties) tous.insert(tous.end(), partie.begin(), partie.end());
    return tous;
}

/// The fields of a party, with those that one kind alone has: under its status, and its terms.
Champs champs(const Textes& t, const Champs& statut, const Champs& conditions) {
    return joindre({
        {
            onglet("① Identification"),
            section("Identification"),
            {t.code, "code", sur(4), indice(t.ex_code)},
            {"Raison sociale / Nom", "raison_sociale", sur(8), indice("Nom complet de la société ou du particulier")},
            {"Nom court / Alias", "nom_court", sur(6), indice("Abréviation affichée dans les listes")},
            {"Forme juridique", "forme_juridique", sur(6), indice("SARL, SA, GIE…")},
            {"Civilité", "civilite", sur(4), indice("M., Mme, Dr.")},
            {"Prénom", "prenom", sur(8), indice("Pour les personnes physiques")},
            {"Chemin du logo", "logo_chemin", sur(12), indice(t.ex_logo)},
            section("Identification légale"),
            {"N° Contribuable / NIF", "numero_contribuable", sur(6), indice("Numéro fiscal")},
            {"N° RCCM", "numero_rccm", sur(6), indice("Registre du commerce")},
            {"N° CNSS", "numero_cnss", sur(6), indice("Sécurité sociale")},
            {"Date début relation", "date_debut_relation", sur(6)},
            section("Statut du compte"),
            {"Personne morale (société)", "est_personne_morale", sur(6), initial(1)},
            {"Compte actif", "est_actif", sur(6), initial(1)},
            {"Compte bloqué", "est_bloque", sur(4)},
            {"Motif de blocage", "motif_blocage", sur(8), indice("Laisser vide si non bloqué")},
        },
        statut,
        {
            onglet("② Contact"),
            section("Adresse postale"),
            {"Adresse ligne 1", "adresse_ligne1", sur(6), indice("Rue, avenue, boulevard…")},
            {"Adresse ligne 2", "adresse_ligne2", sur(6), indice("Complément d'adresse")},
            {"Quartier", "quartier", sur(6), indice("ex : Akanda")},
            {"Ville", "ville", sur(6), indice("ex : Libreville")},
            {"Code postal", "code_postal", sur(4), indice("0000")},
            {"Pays", "pays", sur(4), indice("ex : Gabon")},
            {"Boîte postale", "boite_postale", sur(4), indice("B.P. …")},
            section("Téléphones & Email"),
            {"Téléphone principal", "telephone1", sur(6), indice("+241 …")},
            {"Téléphone secondaire", "telephone2", sur(6), indice("+241 …")},
            {"Mobile", "mobile", sur(6), indice("+241 …")},
            {"Fax", "fax", sur(6), indice("+241 …")},
            {"Email principal", "email", sur(6), indice("contact@exemple.com")},
            {"Email comptabilité", "email_comptabilite", sur(6), indice("compta@exemple.com")},
            {"Site web", "site_web", sur(12), indice("www.exemple.com")},
            section("Contact principal / Interlocuteur"),
            {"Nom du contact", "contact_nom", sur(6), indice("Nom de famille")},
            {"Prénom du contact", "contact_prenom", sur(6), indice("Prénom")},
            {"Poste / Fonction", "contact_poste", sur(4), indice(t.ex_poste)},
            {"Téléphone direct", "contact_telephone", sur(4), indice("+241 …")},
            {"Email du contact", "contact_email", sur(4), indice("prenom.nom@exemple.com")},
            onglet("③ Commercial"),
        },
        conditions,
        {
            section("Modalités de paiement"),
            {"Mode de paiement habituel", "mode_paiement_code", premiere},
            {"Délai paiement (jours)", "delai_paiement", sur(3), sans_zero, indice("ex : 30")},
            {"Encours actuel (FCFA)", "encours_actuel", sur(3), montant, affiche, indice("Calculé auto")},
            section("Comptabilité & Coordonnées bancaires"),
            {"Compte comptable tiers", "compte_tiers", sur(4), indice(t.ex_compte)},
            {"Banque", "banque_nom", sur(4), indice("ex : BGFI Bank")},
            {"Agence", "banque_agence", sur(4), indice("ex : Libreville Centre")},
            {"RIB", "rib", sur(6), indice("Code banque – Code guichet – N° compte – Clé")},
            {"IBAN", "iban", sur(6), indice("GA XX XXXX…")},
            section("Divers"),
            {"Notes internes", "notes", indice(t.notes)},
        },
    });
}

void proposer_code(DatabaseWorker& db, Entite entite, Row& valeurs) {
    if (generateur_codes::generation_auto_active(db, entite))
        valeurs.mettre("code", generateur_codes::generer_code_tiers(db, entite));
}

/// Shown, never typed: what the documents and payments of the day come to.
void montrer_encours(const BaseModel& fiche, tiers_model::Type type, ChampFiche& encours) {
    if (!fiche.est_nouveau()) encours.remplir(tiers_model::compte(fiche.db(), type, fiche.cle()).solde().total);
}

}  // namespace

const FicheDef FICHE_CLIENT = {
    .modele = CLIENTS,
    .nouveau = "Nouveau client",
    .existant = "Modifier le client",
    .champs = champs({.code = "Code client",
                      .ex_code = "ex : CLI-001",
                      .ex_logo = "ex : assets/logos/client.png",
                      .ex_poste = "ex : Directeur Financier",
                      .ex_compte = "ex : 411000",
                      .notes = "Informations complémentaires, observations…"},
                     {{"Client exonéré de taxes (facturation toujours hors taxes)", "est_exonere", sur(12)}},
                     {section("Conditions commerciales"),
                      {"Grille tarifaire", "tarif_code", premiere},
                      {"Tarif par défaut", "code_type_tarif", parmi({}), aucun("(Aucun / utiliser tarif par défaut)")},
                      {"Remise globale (%)", "taux_remise_global", sur(6), sans_zero, indice("ex : 5")},
                      {"Plafond de crédit (FCFA)", "plafond_credit", sur(6), montant, sans_zero, indice("ex : 5 000 000")}}),
    .largeur = 930,
    .onglets_a_gauche = true,
};

const FicheDef FICHE_FOURNISSEUR = {
    .modele = FOURNISSEURS,
    .nouveau = "Nouveau fournisseur",
    .existant = "Modifier le fournisseur",
    .champs =
        champs({.code = "Code fournisseur",
                .ex_code = "ex : FOU-001",
                .ex_logo = "ex : assets/logos/fournisseur.png",
                .ex_poste = "ex : Directeur Commercial",
                .ex_compte = "ex : 401000",
                .notes = "Informations complémentaires, conditions négociées…"},
               {},
               {section("Conditions d'achat"),
                {"Plafond de crédit accordé (FCFA)", "plafond_credit", sur(12), montant, sans_zero, indice("ex : 10 000 000")}}),
    .largeur = 930,
    .onglets_a_gauche = true,
};

FicheClient::FicheClient(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
    : FicheDialog(parent, db, FICHE_CLIENT, cle, std::move(parcours)) {}

std::vector<modeles::Choix> FicheClient::choix(const ChampDef& def) const {
    return std::string_view(def.colonne) == "code_type_tarif" ? modeles::choix_parmi(db(), TYPES_TARIFS)
                                                              : FicheDialog::choix(def);
}

void FicheClient::initialiser(Row& valeurs) {
    proposer_code(db(), Entite::CLIENT, valeurs);
}

void FicheClient::fiche_changee() {
    montrer_encours(fiche(), tiers_model::CLIENT, champ("encours_actuel"));
    if (taxes_service::regime_taxes(db()).regime != taxes_service::EXONERE) return;
    champ("est_exonere").lecture_seule(true);
    champ("est_exonere").fenetre()->SetToolTip(en_wx(taxes_service::motif_taxes_grisees(db())));
}

void FicheClient::ecrire_parts(BaseModel& client) {
    tarifs_service::ranger_client(db(), client.texte("code"));
}

FicheFournisseur::FicheFournisseur(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
    : FicheDialog(parent, db, FICHE_FOURNISSEUR, cle, std::move(parcours)) {}

void FicheFournisseur::initialiser(Row& valeurs) {
    proposer_code(db(), Entite::FOURNISSEUR, valeurs);
}

void FicheFournisseur::fiche_changee() {
    montrer_encours(fiche(), tiers_model::FOURNISSEUR, champ("encours_actuel"));
}

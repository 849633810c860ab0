/*
 * Describes the payroll tables to the model layer and holds the rules attached to them. A ModelDef
 * gives a table and its columns, and where needed its search fields, its sort order and hooks; the
 * functions near the top are those hooks, which fill in fields, check a record or hold back a
 * deletion. Several rules rest on one fact: payslip lines, employees' lists and formulas know a
 * pay item by its code, kept as plain text. choix_employes stands apart and builds a list of
 * employees from EMPLOYES and EMPLOYES_PROFILS.
 */
#include "modules/paie_model.h"

#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/compta_model.h"
#include "modules/formule_paie.h"
#include "modules/modeles.h"
#include "modules/projets_model.h"
#include "modules/tiers_model.h"
#include "utils/langues.h"

#include <set>

using namespace modele;

namespace {

/// The name under which searches and documents find an employee.
void nommer(BaseModel& employe) {
    // rogner removes the space left at one end when either part is empty. The result replaces
    // whatever raison_sociale held, so a value set there by other means does not stay.
    const std::string nom = employe.texte("nom") + " " + employe.texte("prenom");
    employe.mettre("raison_sociale", rogner(nom));
}

/// Sales documents look for their salesmen by it.
void garder_profil_systeme(BaseModel& profil) {
    // The flag decides, not the code. This guard is attached to deletion only and does not prevent
    // clearing est_actif.
    if (profil["est_systeme"].vrai())
        throw ErreurMetier(
            tr("« {libelle} » est un profil système : il est utilisé par les écrans de saisie et ne peut pas être "
               "supprimé.\n\nPour le retirer de la circulation, décochez « Profil actif ».",
               {{"libelle", profil.display_label()}}));
}

/// Formulas name it by its code, and only a contribution has an employer's share.
void ranger_rubrique(BaseModel& rubrique) {
    // Formulas look names up with case taken into account: a code kept as "prime" would not answer
    // to PRIME.
    rubrique.mettre("code", majuscules(rubrique.texte("code")));
    // An item changed from COTISATION to GAIN thus loses the flag instead of carrying it along.
    if (rubrique.texte("type_rubrique") != "COTISATION") rubrique.mettre("part_patronale", 0);
}

// Looks at the formula only in FORMULE mode, so a text left over after a change of mode is not
// examined.
void verifier_formule(BaseModel& rubrique) {
    if (rubrique.texte("mode_calcul") != "FORMULE") return;
    const std::string formule(rogner(rubrique.texte("formule")));
    if (formule.empty()) return rubrique.refuser("formule", tr("Une formule est obligatoire en mode Formule."));
    try {
        // Without `admis`, syntax and calculation are tested but unknown names are accepted. A
        // code that has no value is refused later, by evaluer.
        formule_paie::valider(formule);
    } catch (const FormuleInvalide& e) {
        // Turns the exception into a refusal on the field. Only FormuleInvalide is caught; another
        // kind of failure goes through.
        rubrique.refuser("formule", e.what());
    }
}

/// Payslips, employees and formulas know it by its code.
void garder_code_utilise(BaseModel& rubrique) {
    // The saved code is compared with the current one. Where none was saved, or where it has not
    // changed, there is nothing to protect.
    const std::string avant = rubrique.stocke().texte("code");
    if (avant.empty() || avant == rubrique.texte("code")) return;
    // Table and condition are literals from the calls below; the code searched for goes in through
    // the ? placeholder.
    const auto cite = [&](const char* table, const char* condition, const std::string& valeur) {
        return rubrique.db().table(table).where_raw(condition, {valeur}).exists();
    };
    // These codes cannot be changed even when nothing cites them yet.
    const auto& fixes = RUBRIQUES_PAIE.indispensables;
    // The old code is searched for, since that is what the other rows hold. The fixed codes need
    // no query and come first, and the first hit ends the search. LIKE finds the code anywhere in
    // the text: AB is also found in a formula that cites ABC, and the change is then refused too.
    if (std::ranges::find(fixes, avant) != fixes.end() || cite("lignes_bulletin_paie", "rubrique_code = ?", avant) ||
        cite("employes_rubriques_paie", "rubrique_code = ?", avant) ||
        cite("rubriques_paie", "formule LIKE ?", "%" + avant + "%"))
        rubrique.refuser("code", tr("Ce code sert déjà sur des bulletins, des employés ou des formules : il ne change plus."));
}

// Payslip lines hold the code as text and not as a reference, so without this count a deletion
// could leave lines whose code leads to no item.
void garder_rubrique_utilisee(BaseModel& rubrique) {
    const auto n = rubrique.db().table("lignes_bulletin_paie").where("rubrique_code", "=", rubrique["code"]).count();
    if (n > 0)
        throw ErreurMetier(
            tr("Cette rubrique figure sur {n} ligne(s) de bulletin et ne peut pas être supprimée.\n\nDécochez "
               "« Rubrique active » pour qu'elle cesse d'alimenter les nouveaux bulletins.",
               {{"n", n}}));
}

// Shared by the pay item and the payslip line, so that both offer the same types. The first text
// of each pair is the value that code compares, as ranger_rubrique does with COTISATION; the
// second is the label to translate.
const EntreesDef TYPES_RUBRIQUES = {{"GAIN", a_traduire("Gain")},
                                    {"RETENUE", a_traduire("Retenue")},
                                    {"COTISATION", a_traduire("Cotisation")},
                                    {"INFO", a_traduire("Information")}};

}  // namespace

// A department names its head and an employee names a department, so the two tables refer to each
// other. Neither column is mandatory, which lets the first row of one exist before the other has
// any. EMPLOYES is defined further down: here it can be pointed to, but its fields must not be
// read yet.
const ModelDef DEPARTEMENTS = {
    .table = "departements",
    .libelle = "libelle",
    .cherche{"code", "libelle", "description"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"description", "Description", texte(255)},
        {"responsable_code", "Responsable", reference(EMPLOYES)},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

// The salary range is for information: no hook in this definition compares it with an employee's
// salaire_base.
const ModelDef POSTES = {
    .table = "postes",
    .libelle = "libelle",
    .cherche{"code", "libelle"},
    .reglage = true,
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"departement_code", "Département", reference(DEPARTEMENTS)},
        {"salaire_min", "Salaire minimal", nombre},
        {"salaire_max", "Salaire maximal", nombre},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

// raison_sociale is mandatory but filled by nommer, and the search covers it rather than nom and
// prenom. Choice lists read view_employes because nom_complet is not a column of this table. The
// superior is another row of the same table and may be left empty, as it must be for whoever has
// none.
const ModelDef EMPLOYES = {
    .table = "employes",
    .libelle = "nom",
    .cherche{"code", "raison_sociale", "nom_court"},
    .choix{.vue = "view_employes", .libelle = "nom_complet", .tri = "nom, prenom"},
    .reglage = true,
    .colonnes{
        {"code", "Matricule", code(20), obligatoire, unique},
        {"type_tiers", "Type de tiers", texte(20), propose("EMPLOYE")},
        {"raison_sociale", "Raison sociale", texte(255), obligatoire},
        {"nom_court", "Nom court", texte(255)},
        {"est_personne_morale", "Personne morale (société)", drapeau},
        {"civilite", "Civilité", texte(20)},
        {"prenom", "Prénom", texte(255), obligatoire},
        {"nom", "Nom¦personne", texte(255), obligatoire},
        {"nom_jeune_fille", "Nom de jeune fille", texte(255), personnel},
        {"date_naissance", "Date de naissance", date, personnel},
        {"lieu_naissance", "Lieu de naissance", texte(255), personnel},
        {"nationalite", "Nationalité", texte(255), personnel},
        {"situation_familiale", "Situation familiale", texte(50), personnel},
        {"nombre_enfants", "Nombre d'enfants à charge", entier, personnel},
        {"numero_cin", "N° CIN", texte(255), personnel},
        {"numero_passeport", "N° Passeport", texte(255), personnel},
        {"numero_cnss", "N° CNSS", texte(255), personnel},
        {"numero_contribuable", "N° Contribuable / NIF", texte(255), personnel},
        {"adresse_ligne1", "Adresse ligne 1", texte(255), personnel},
        {"adresse_ligne2", "Adresse ligne 2", texte(255), personnel},
        {"quartier", "Quartier", texte(255)},
        {"ville", "Ville", texte(255), personnel},
        {"code_postal", "Code postal", texte(255), personnel},
        {"pays", "Pays", texte(255), personnel},
        {"telephone1", "Téléphone fixe", texte(255)},
        {"telephone2", "Téléphone bureau", texte(255)},
        {"mobile", "Mobile", texte(255)},
        {"email", "Email professionnel", texte(255)},
        {"email_personnel", "Email personnel", texte(255), personnel},
        {"departement_code", "Département", reference(DEPARTEMENTS)},
        {"poste_code", "Poste / Fonction", reference(POSTES)},
        {"type_contrat", "Type de contrat", texte(20), propose("CDI")},
        {"date_embauche", "Date d'embauche", date},
        {"date_fin_contrat", "Date fin de contrat", date},
        {"salaire_base", "Salaire de base (FCFA)", nombre, personnel},
        {"mode_paiement_code", "Mode de paiement du salaire", reference(MODES_PAIEMENT), personnel},
        {"banque_nom", "Banque", texte(255), personnel},
        {"banque_agence", "Agence", texte(255), personnel},
        {"rib", "RIB", texte(255), personnel},
        {"photo_chemin", "Photo", texte(255)},
        {"responsable_hierarchique_code", "Responsable hiérarchique", reference(EMPLOYES)},
        {"utilisateur_login", "ID utilisateur système", reference(UTILISATEURS)},
        {"est_actif", "Employé actif (en poste)", drapeau, defaut(1)},
        {"date_depart", "Date de départ", date},
        {"motif_depart", "Motif de départ", texte(255), personnel},
        {"date_creation", "Date de création", instant},
        {"date_modification", "Dernière modification", instant},
        {"notes", "Notes", texte_long, personnel},
    },
    .preparer = nommer,
    .avant_suppression = tiers_model::garder_si_cite,
};

// What an employee does in the business. It narrows choice lists and gives no right.
const ModelDef PROFILS = {
    .table = "profils",
    .libelle = "libelle",
    .cherche{"code", "libelle", "description"},
    .tri = "ordre_affichage, libelle",
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(100), obligatoire},
        {"description", "Description", texte_long},
        {"est_systeme", "Fourni par le logiciel", drapeau},
        {"ordre_affichage", "Ordre d'affichage", entier},
        {"est_actif", "Profil actif", drapeau, defaut(1)},
    },
    .preparer = [](BaseModel& profil) { profil.mettre("code", majuscules(profil.texte("code"))); },
    .avant_suppression = garder_profil_systeme,
};

// One row per pair, so an employee can hold several profiles. choix_employes gathers the codes in
// a set, where a repeated pair has no effect.
const ModelDef EMPLOYES_PROFILS = {
    .table = "employes_profils",
    .libelle = "profil_code",
    .colonnes{
        {"employe_code", "Employé", reference(EMPLOYES), obligatoire},
        {"profil_code", "Profil", reference(PROFILS), obligatoire},
    },
};

// How one line of a payslip is computed.
const ModelDef RUBRIQUES_PAIE = {
    .table = "rubriques_paie",
    .libelle = "libelle",
    .cherche{"code", "libelle", "type_rubrique", "mode_calcul", "formule"},
    .tri = "ordre_affichage, code",
    .indispensables{"SB", "IRPP", "AVANCE"},
    .colonnes{
        {"code", "Code", code(20), obligatoire, unique},
        {"libelle", "Libellé", texte(100), obligatoire},
        {"type_rubrique", "Type de rubrique", texte(20), obligatoire, parmi(TYPES_RUBRIQUES)},
        {"mode_calcul", "Mode de calcul", texte(20), defaut("FIXE"),
         parmi({{"FIXE", a_traduire("Montant fixe")},
                {"TAUX_SALAIRE", a_traduire("% du salaire de base")},
                {"TAUX_BASE", a_traduire("% de l'assiette cotisable")},
                {"FORMULE", a_traduire("Formule¦calcul")}})},
        {"valeur", "Valeur", nombre},
        {"formule", "Formule¦calcul", texte_long},
        {"est_imposable", "Soumis à l'impôt", drapeau, defaut(1)},
        {"est_cotisable_cnss", "Assiette", drapeau},
        {"part_patronale", "Charge¦patronale", drapeau},
        {"taxe_code", "Type de taxe", reference(TYPES_TAXES)},
        {"compte_charge", "Compte de charge", texte(20)},
        {"compte_dette", "Compte de dette", texte(20)},
        {"ordre_affichage", "Ordre d'affichage", entier},
        {"est_actif", "Rubrique active", drapeau, defaut(1)},
    },
    .preparer = ranger_rubrique,
    .verifier =
        [](BaseModel& rubrique) {
            // One function has to serve as the hook, so it chains the two checks, on the formula
            // and then on the code.
            verifier_formule(rubrique);
            garder_code_utilise(rubrique);
        },
    .avant_suppression = garder_rubrique_utilisee,
};

// A pay item on an employee's own list. An employee without rows gets every active item.
const ModelDef EMPLOYES_RUBRIQUES_PAIE = {
    .table = "employes_rubriques_paie",
    .libelle = "rubrique_code",
    .colonnes{
        {"employe_code", "Employé", reference(EMPLOYES), obligatoire},
        {"rubrique_code", "Rubrique", texte(20), obligatoire},
        {"valeur", "Valeur", nombre, nul},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

/// Its cost would leave the projects that share it, closed ones too.
static void garder_bulletin(BaseModel& bulletin) {
    // The check on the accounting side comes first and applies with or without projects. The loop
    // then makes one call per share: a payslip split over three projects leads to three, one
    // without shares to none. Shares are found by the payslip's key, whereas its lines refer to
    // its number.
    compta_model::garder_exercice(bulletin);
    for (const Row& part : modeles::for_parent(bulletin.db(), PROJETS_BULLETINS_PAIE, "bulletin_id", bulletin.cle()))
        projets_model::tenir_ouvert(bulletin.db(), part.texte("projet_code"));
}

// numero serves as the code, since the table has no column of that name. The view adds the
// employee's full name, and its LEFT JOIN keeps a payslip listed, without a name, when no employee
// matches. The base salary and the totals are columns of the payslip itself, apart from the
// employee's own salaire_base. statut and est_paye are separate columns too, and nothing in this
// definition derives one from the other.
const ModelDef BULLETINS_PAIE = {
    .table = "bulletins_paie",
    .code = "numero",
    .libelle = "numero",
    .cherche{"numero", "periode_debut", "periode_fin", "date_paiement", "statut"},
    .tri = "periode_debut DESC, numero DESC",
    .vue =
        "(SELECT b.*, e.nom_complet AS employe_libelle FROM bulletins_paie b"
        " LEFT JOIN view_employes e ON e.code = b.employe_code)",
    .audit = true,
    .grande = true,
    .colonnes{
        {"numero", "Numéro", code(50), obligatoire, unique},
        {"employe_code", "Employé", reference(EMPLOYES), obligatoire},
        {"periode_debut", "Début de période", date, obligatoire},
        {"periode_fin", "Fin de période", date, obligatoire},
        {"date_paiement", "Payé le", date},
        {"salaire_base", "Salaire de base (FCFA)", nombre},
        {"total_gains", "Total des gains", nombre},
        {"salaire_brut", "Brut", nombre},
        {"cotisations_salariales", "Cotisations salariales", nombre},
        {"cotisations_patronales", "Cotisations patronales", nombre},
        {"impot_revenu", "Impôt sur le revenu", nombre},
        {"total_retenues", "Retenues", nombre},
        {"salaire_net", "Net à payer", nombre},
        {"statut", "Statut", texte(20), defaut("BROUILLON"),
         parmi({{"BROUILLON", a_traduire("Brouillon")},
                {"VALIDE", a_traduire("Validé")},
                {"PAYE", a_traduire("Payé")},
                {"ANNULE", a_traduire("Annulé")}})},
        {"est_paye", "Payé", drapeau},
        {"mode_paiement_code", "Mode de paiement", reference(MODES_PAIEMENT)},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
        {"notes", "Notes", texte_long},
    },
    .verifier = compta_model::verifier_exercice,
    .avant_suppression = garder_bulletin,
};

// A line has its own label and type beside the code of its item, so it can be shown without
// reading rubriques_paie. garder_code_utilise and garder_rubrique_utilisee search this
// rubrique_code.
const ModelDef LIGNES_BULLETIN_PAIE = {
    .table = "lignes_bulletin_paie",
    .libelle = "libelle",
    .cherche{"libelle", "type_rubrique"},
    .colonnes{
        {"bulletin_numero", "N° bulletin", reference(BULLETINS_PAIE), obligatoire},
        {"rubrique_code", "Rubrique", texte(20), obligatoire},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"base", "Base", nombre},
        {"taux", "Taux", nombre},
        {"montant", "Montant", nombre},
        {"type_rubrique", "Type de rubrique", texte(20), suggere(TYPES_RUBRIQUES)},
        {"ordre", "Ordre", entier},
    },
};

namespace paie_model {

// Takes the choices of EMPLOYES, narrows them by profile, then rewrites the labels. The order
// received from choix_parmi is kept, even once the labels begin with the code.
std::vector<modeles::Choix> choix_employes(DatabaseWorker& db, const FiltreEmployes& filtre) {
    auto choix = modeles::choix_parmi(db, EMPLOYES, filtre.actifs ? "est_actif = 1" : "");
    if (!filtre.profil.empty()) {
        std::set<std::string> porteurs;
        for (const auto& row : modeles::for_parent(db, EMPLOYES_PROFILS, "profil_code", filtre.profil))
            porteurs.insert(row.texte("employe_code"));
        // The filter works on a copy, because the full list is still needed if nobody matches.
        auto retenus = choix;
        std::erase_if(retenus, [&](const auto& c) { return !porteurs.contains(c.valeur.texte()); });
        // A profile that nobody on the list holds does not empty it: with five active employees
        // and a profile held only by one who has left, the five are still offered.
        if (!retenus.empty()) choix = std::move(retenus);
    }
    if (filtre.avec_code)
        for (auto& [code, libelle] : choix) {
            // With the code E012, "Nom Prénom (E012)" becomes "E012 — Nom Prénom". A label with
            // nothing besides the code gives "E012" alone, not "E012 — E012". Only the label
            // changes, not the value of the choice.
            const auto nom = remplacer(libelle, " (" + code.texte() + ")", "");
            libelle = nom.empty() || nom == code.texte() ? code.texte() : code.texte() + " — " + nom;
        }
    return choix;
}

}  // namespace paie_model

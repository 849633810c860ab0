/*
 * Describes the tables of contracts billed by period, with the checks run on a contract when it is
 * verified and before it is deleted, then gives the arithmetic and wording of their durations. A
 * duration is a unit and a number, and four units are stored: day, week, month and year. Quarters
 * and half-years exist for entry alone, and `composer_duree` and `decomposer_duree` translate
 * between the two. Most of these functions first pass through `saine`, which guarantees a known
 * unit and a number of at least 0, so that the wording can be looked up without further tests.
 */
#include "modules/abonnements_model.h"

#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "utils/langues.h"

using namespace modele;

namespace {

// The refusal is attached to `date_fin`, the field to fill in. A contract without tacit renewal
// may leave it empty.
void verifier_abonnement(BaseModel& abonnement) {
    if (abonnement.valeurs().vrai("reconduction_tacite") && abonnement.valeurs().est_vide("date_fin"))
        abonnement.refuser("date_fin", tr("Une reconduction tacite demande une date de fin de contrat."));
}

// One period with the status FACTUREE is enough to stop the deletion; periods of another status do
// not prevent it. The question is asked after the contract is held, since an answer read earlier
// could be outdated by the time of the deletion.
void garder_factures(BaseModel& abonnement) {
    DatabaseWorker& db = abonnement.db();
    // Held first: another station may be billing it.
    db.tenir("abonnements", "statut", "id = ?", {abonnement.cle()});
    if (db.table("echeances_abonnements").where("abonnement_id", "=", abonnement.cle()).where("statut", "=", "FACTUREE").exists())
        throw ErreurMetier(tr("Cet abonnement a des factures : résiliez-le plutôt que de le supprimer."));
}

}  // namespace

// A contract billed once a period. What it treated and noted goes with it.
const ModelDef ABONNEMENTS = {
    .table = "abonnements",
    .code = "numero",
    .libelle = "libelle",
    .etiquette{"numero", "libelle"},
    .cherche{"numero", "libelle", "tiers_nom", "reference_externe"},
    .tri = "numero DESC",
    .audit = true,
    .colonnes{
        {"numero", "Numéro", code(50), obligatoire, unique},
        {"libelle", "Libellé", texte(200), obligatoire},
        {"sens", "Nature", texte(20), defaut("VENTE"), parmi({{"VENTE", a_traduire("Vente")}, {"ACHAT", a_traduire("Achat")}})},
        {"tiers_id", "Tiers", entier, obligatoire},
        {"tiers_nom", "Nom du tiers", texte(255)},
        {"statut", "Statut", texte(20), defaut("ACTIF"),
         parmi({{"ACTIF", a_traduire("Actif")},
                {"SUSPENDU", a_traduire("Suspendu")},
                {"RESILIE", a_traduire("Résilié")},
                {"TERMINE", a_traduire("Terminé")}})},
        {"date_debut", "Début du contrat", date, obligatoire},
        {"date_fin", "Fin du contrat", date, pas_avant("date_debut", a_traduire("Antérieure à la date de début."))},
        {"unite_periode", "Périodicité", texte(20), defaut("MOIS"), parmi({"JOUR", "SEMAINE", "MOIS", "ANNEE"})},
        {"intervalle", "Intervalle", entier, defaut(1), obligatoire, min_valeur(1), max_valeur(999)},
        {"terme", "Facturation", texte(20), defaut("A_ECHOIR"),
         parmi({{"A_ECHOIR", a_traduire("Au début de la période (à échoir)")},
                {"ECHU", a_traduire("À la fin de la période (échu)")}})},
        {"delai_paiement_jours", "Délai de paiement (jours)", entier, min_valeur(0), max_valeur(365)},
        {"reconduction_tacite", "Reconduction tacite à l'échéance", drapeau},
        {"duree_reconduction_mois", "Reconduit pour (mois)", entier, defaut(12), min_valeur(1), max_valeur(240)},
        {"nb_reconductions", "Reconductions", entier},
        {"preavis_jours", "Préavis de résiliation (jours)", entier, defaut(30), min_valeur(0), max_valeur(365)},
        {"rappel_jours", "Rappel avant échéance (jours)", entier, defaut(5), min_valeur(0), max_valeur(90)},
        {"validation_auto", "Facture validée dès sa création", drapeau, defaut(1)},
        {"engagement_nombre", "Durée d'engagement", entier, min_valeur(0), max_valeur(999)},
        {"engagement_unite", "Unité d'engagement", texte(20), defaut("MOIS"), parmi({"JOUR", "SEMAINE", "MOIS", "ANNEE"})},
        {"mode_paiement_code", "Mode de paiement", reference(MODES_PAIEMENT)},
        {"reference_externe", "Référence du contrat", texte(100)},
        {"date_suspension", "Date de suspension", date},
        {"date_resiliation", "Date de résiliation", date},
        {"motif_resiliation", "Motif de résiliation", texte(200)},
        {"notes", "Notes", texte_long},
        {"createur_login", "Créé par", reference(UTILISATEURS)},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
    },
    .verifier = verifier_abonnement,
    .avant_suppression = garder_factures,
};

// The article is optional but the designation is not, so a line can bill something that is in no
// catalogue.
const ModelDef LIGNES_ABONNEMENTS = {
    .table = "lignes_abonnements",
    .libelle = "designation",
    .colonnes{
        {"abonnement_id", "Abonnement", cle(ABONNEMENTS), obligatoire},
        {"numero_ligne", "N° ligne", entier, obligatoire},
        {"article_code", "Article", reference(ARTICLES)},
        {"designation", "Désignation", texte(200), obligatoire},
        {"quantite", "Quantité", nombre, defaut(1)},
        {"prix_unitaire_ht", "Prix unitaire HT", nombre},
        {"taux_remise", "Taux de remise", nombre},
    },
};

// A period already treated: billed, or marked not to be.
const ModelDef ECHEANCES_ABONNEMENTS = {
    .table = "echeances_abonnements",
    .libelle = "periode_debut",
    .colonnes{
        {"abonnement_id", "Abonnement", cle(ABONNEMENTS), obligatoire},
        {"periode_debut", "Début de période", date, obligatoire},
        {"periode_fin", "Fin de période", date, obligatoire},
        {"statut", "Statut", texte(20), obligatoire},
        {"document_numero", "N° document", texte(50)},
        {"montant_ttc", "Montant", nombre},
        {"motif", "Motif", texte(200)},
        {"createur_login", "Créé par", texte(50)},
        {"date_creation", "Créé le", instant},
    },
};

// The document number may stay empty: a reminder can concern the contract itself rather than an
// invoice.
const ModelDef RAPPELS_ABONNEMENTS = {
    .table = "rappels_abonnements",
    .libelle = "nature",
    .colonnes{
        {"abonnement_id", "Abonnement", cle(ABONNEMENTS), obligatoire},
        {"document_numero", "N° document", texte(50)},
        {"nature", "Nature", texte(20), obligatoire},
        {"canal", "Canal", texte(20)},
        {"destinataire", "Destinataire", texte(200)},
        {"date_rappel", "Date du rappel", instant, obligatoire, du_jour},
        {"auteur_login", "Auteur", texte(50)},
    },
};

// The price of an article for one length of period.
const ModelDef PRIX_DUREES_ABONNEMENTS = {
    .table = "prix_durees_abonnements",
    .libelle = "article_code",
    .colonnes{
        {"article_code", "Article", reference(ARTICLES), obligatoire},
        {"unite_periode", "Périodicité", texte(20), obligatoire},
        {"intervalle", "Intervalle", entier, obligatoire},
        {"prix_ht", "Prix HT", nombre},
        {"engagement_nombre", "Durée d'engagement", entier},
        {"engagement_unite", "Unité d'engagement", texte(20), defaut("MOIS")},
    },
};

// The company's scale, from which prices of such a grid are proposed.
const ModelDef BAREME_DUREES_ABONNEMENTS = {
    .table = "bareme_durees_abonnements",
    .libelle = "unite_periode",
    .colonnes{
        {"unite_periode", "Périodicité", texte(20), obligatoire},
        {"intervalle", "Intervalle", entier, obligatoire},
        {"engagement_nombre", "Durée d'engagement", entier},
        {"engagement_unite", "Unité d'engagement", texte(20), defaut("MOIS")},
        {"taux_reduction", "Taux de réduction", nombre},
    },
};

namespace abonnements_model {

// Names are given to exact pairs of unit and number. {MOIS, 12} is not {ANNEE, 1} here, and finds
// no name.
const std::vector<Periodicite> PERIODICITES = {
    {a_traduire("Quotidienne"), {"JOUR", 1}},   {a_traduire("Hebdomadaire"), {"SEMAINE", 1}},
    {a_traduire("Mensuelle"), {"MOIS", 1}},     {a_traduire("Bimestrielle"), {"MOIS", 2}},
    {a_traduire("Trimestrielle"), {"MOIS", 3}}, {a_traduire("Semestrielle"), {"MOIS", 6}},
    {a_traduire("Annuelle"), {"ANNEE", 1}},
};
// The last member is what one entered unit is worth in a stored one, and `composer_duree`
// multiplies by it: a TRIMESTRE is 3 MOIS. The first is the code under which the choice is known
// on entry.
const std::vector<UniteSaisie> UNITES_SAISIE = {
    {"JOUR", a_traduire("jour(s)"), {"JOUR", 1}},
    {"SEMAINE", a_traduire("semaine(s)"), {"SEMAINE", 1}},
    {"MOIS", a_traduire("mois"), {"MOIS", 1}},
    {"TRIMESTRE", a_traduire("trimestre(s)"), {"MOIS", 3}},
    {"SEMESTRE", a_traduire("semestre(s)"), {"MOIS", 6}},
    {"ANNEE", a_traduire("année(s)"), {"ANNEE", 1}},
};

namespace {

// `tous_les` words a rhythm, the other two a length. The singular has its own text, without `{n}`.
struct Unite {
    const char* code;
    const char *tous_les, *un, *plusieurs;
};
// These are the four codes that `unite_periode` and `engagement_unite` accept in ABONNEMENTS. A
// unit accepted there but absent here would be read as months by `saine`.
constexpr Unite UNITES[] = {
    {"JOUR", a_traduire("Tous les {n} jours"), a_traduire("1 jour"), a_traduire("{n} jours")},
    {"SEMAINE", a_traduire("Toutes les {n} semaines"), a_traduire("1 semaine"), a_traduire("{n} semaines")},
    {"MOIS", a_traduire("Tous les {n} mois"), a_traduire("1 mois"), a_traduire("{n} mois")},
    {"ANNEE", a_traduire("Tous les {n} ans"), a_traduire("1 an"), a_traduire("{n} ans")},
};
// Searched after `normaliser_duree`, so twelve months arrive as one year and find their name. Each
// of the four stored units must keep its entry for the number 1, on which `libelle_duree` relies.
const std::vector<Periodicite> DUREES_NOMMEES = {
    {a_traduire("Jour"), {"JOUR", 1}},      {a_traduire("Semaine"), {"SEMAINE", 1}}, {a_traduire("Mois"), {"MOIS", 1}},
    {a_traduire("Trimestre"), {"MOIS", 3}}, {a_traduire("Semestre"), {"MOIS", 6}},   {a_traduire("Année"), {"ANNEE", 1}},
};

// The comparison is exact, capitals included. The pointer leads into a constant array and stays
// valid; it is null for an unknown code.
const Unite* unite(std::string_view code) {
    for (const auto& u : UNITES)
        if (code == u.code) return &u;
    return nullptr;
}

// Gives the label untranslated, or null where the pair has no name; callers pass it through `tr`
// at the time of display.
const char* nommee(const std::vector<Periodicite>& noms, const Duree& duree) {
    for (const auto& p : noms)
        if (p.duree == duree) return p.libelle;
    return nullptr;
}

/// An unknown unit reads as months, a negative number as none.
Duree saine(const Duree& duree) {
    // The number is kept when the unit is replaced, so entry units must not come here directly:
    // {TRIMESTRE, 2} would become two months instead of six.
    return {unite(duree.unite) ? duree.unite : "MOIS", std::max<std::int64_t>(duree.nombre, 0)};
}

}  // namespace

// The period is worded as it stands, without normalising: {MOIS, 12} gives "Tous les 12 mois", not
// "Annuelle". An unknown unit is returned as its bare code.
std::string libelle_periodicite(const Duree& periode) {
    if (const auto* nom = nommee(PERIODICITES, periode)) return tr(nom);
    const auto* u = unite(periode.unite);
    return u ? tr(u->tous_les, {{"n", periode.nombre}}) : periode.unite;
}

// Changes to a larger unit only where the length stays exact: 24 months are 2 years and 14 days 2
// weeks, but 18 months stay months, and weeks never become months.
Duree normaliser_duree(const Duree& duree) {
    // Capitals come first, or "jour" would be unknown to `saine` and turn into months.
    const Duree d = saine({majuscules(duree.unite), duree.nombre});
    // Zero is divisible by 12 too; without the middle test, no months would become no years.
    if (d.unite == "MOIS" && d.nombre && d.nombre % 12 == 0) return {"ANNEE", d.nombre / 12};
    if (d.unite == "JOUR" && d.nombre && d.nombre % 7 == 0) return {"SEMAINE", d.nombre / 7};
    return d;
}

// Two TRIMESTRE give {MOIS, 6}. An unknown entry unit counts as months, and a negative number ends
// as 0.
Duree composer_duree(std::int64_t nombre, std::string_view unite_saisie) {
    for (const auto& u : UNITES_SAISIE)
        if (unite_saisie == u.code) return saine({u.duree.unite, nombre * u.duree.nombre});
    return saine({"MOIS", nombre});
}

// For showing a stored duration in the entry units. Only exactly 3 or 6 months change; 9 months
// stay 9 MOIS. So 2 TRIMESTRE, stored as 6 months, come back as 1 SEMESTRE: the length is kept,
// not the wording. The result has to go through `composer_duree` before it is stored or computed
// with.
Duree decomposer_duree(const Duree& duree) {
    const Duree d = saine(duree);
    if (d == Duree{"MOIS", 3}) return {"TRIMESTRE", 1};
    if (d == Duree{"MOIS", 6}) return {"SEMESTRE", 1};
    return d;
}

// No duration gives an empty text. Otherwise {MOIS, 3} reads "Trimestre", and {MOIS, 24} becomes 2
// years and reads "2 ans".
std::string libelle_duree(const Duree& duree) {
    const Duree d = normaliser_duree(duree);
    if (!d.nombre) return {};
    if (const auto* nom = nommee(DUREES_NOMMEES, d)) return tr(nom);
    // The number is at least 2 here, as a single unit found its name above, so the plural fits.
    // The pointer needs no test because `normaliser_duree` returns known units.
    return tr(unite(d.unite)->plusieurs, {{"n", d.nombre}});
}

// Unlike `libelle_duree`, this keeps the unit in which the commitment was agreed: 12 months stay
// "12 mois" rather than a year, and zero is said in words instead of left blank.
std::string libelle_engagement(const Duree& duree) {
    const Duree d = saine(duree);
    if (!d.nombre) return tr("aucun");
    const auto* u = unite(d.unite);
    return d.nombre == 1 ? tr(u->un) : tr(u->plusieurs, {{"n", d.nombre}});
}

}  // namespace abonnements_model

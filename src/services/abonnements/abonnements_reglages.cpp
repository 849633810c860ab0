/*
 * Guards the entry to the subscriptions module and reads and writes its settings, all described by
 * the table `REGLAGES`. Reading is lenient: `lue` brings a bad stored value back to something
 * usable. Writing is strict: `acceptee` refuses what doesn't fit, before anything is saved. Most
 * decisions taken here, such as the order of the sales scopes, rest on these corrected values and
 * on the module being open.
 */
#include "services/abonnements/abonnements_reglages.h"

#include "base/textes.h"
#include "modules/societe_model.h"
#include "services/droits/acte.h"
#include "services/societe/modules_optionnels.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace abonnements_reglages {

namespace {

// A setting with a list in `valeurs` is a text, and its bounds are not used; any other is a whole
// number from `bas` to `haut`. The default bounds, 0 and 1, make it a yes or no.
struct Reglage {
    const char* cle;
    Value origine;
    std::int64_t bas = 0, haut = 1;
    std::vector<std::string> valeurs = {};  // of a text
    const char* refus = "";                 // for any other
};

const std::vector<std::string> UNITES = {"JOUR", "SEMAINE", "MOIS", "ANNEE"};
constexpr const char* UNITE_INCONNUE = a_traduire("Périodicité inconnue.");

// Refusals are kept untranslated, since the table is built once, and go through `tr` when they are
// thrown.
const std::vector<Reglage> REGLAGES = {
    // Of a new contract
    {"unite_periode", "MOIS", 0, 0, UNITES, UNITE_INCONNUE},
    {"intervalle", 1, 1, 999},
    {"terme", "A_ECHOIR", 0, 0, {"A_ECHOIR", "ECHU"}, a_traduire("Moment de facturation inconnu.")},
    {"delai_paiement_jours", 0, 0, 365},
    {"validation_auto", 1},
    {"reconduction_tacite", 0},
    {"duree_reconduction_mois", 12, 1, 240},
    {"preavis_jours", 30, 0, 365},
    {"rappel_jours", 5, 0, 90},
    // Of the module
    {"alerte_fin_jours", 30, 0, 365},
    {"relance_intervalle_jours", 7, 0, 365},
    {"alertes_demarrage", 1},
    {"articles_reserves", 0},
    {"articles_visibles", 0},
    {"activite_principale", 0},
    {"ventes_classiques", "ENSEMBLE", 0, 0, {"ENSEMBLE", "SEPAREES"}, a_traduire("Place des ventes classiques inconnue.")},
    {"prix_unite", "MOIS", 0, 0, UNITES, UNITE_INCONNUE},
    {"prix_intervalle", 1, 1, 999},
};
// The number of leading rows, from `unite_periode` to `rappel_jours`, that a new contract copies.
// A setting added among them must raise it, or the last one drops out.
constexpr std::size_t DU_CONTRAT = 9;

std::string colonne(std::string_view cle) {
    return "abo_" + std::string(cle);
}

/// What a setting reads as, whatever is stored.
Value lue(const Reglage& r, const Value& stockee) {
    // A text outside the list reads as the default.
    if (!r.valeurs.empty()) return std::ranges::count(r.valeurs, stockee.texte()) ? stockee : r.origine;
    // An empty value takes the default, while a number out of bounds takes the nearest one: a
    // stored renewal of 500 months reads as 240, and 0 as 1.
    return stockee.est_vide() ? r.origine : Value(std::clamp(stockee.entier(r.origine.entier()), r.bas, r.haut));
}

Value acceptee(const Reglage& r, const Value& valeur) {
    if (!r.valeurs.empty()) {
        if (!std::ranges::count(r.valeurs, valeur.texte())) throw AbonnementError(tr(r.refus));
        return valeur;
    }
    // The fallback lies just under the lower bound, so that a value without a number fails the
    // test below.
    const std::int64_t n = valeur.entier(r.bas - 1);
    // The comparison with the real value refuses fractions: whatever whole number is read from
    // 2.5, it differs from it.
    if (n < r.bas || n > r.haut || valeur.reel() != static_cast<double>(n))
        throw AbonnementError(
            tr("« {cle} » doit être un nombre entier de {bas} à {haut}.", {{"cle", r.cle}, {"bas", r.bas}, {"haut", r.haut}}));
    return n;
}

}  // namespace

std::string motif_ferme(DatabaseWorker& db) {
    return modules_optionnels::motif_module_ferme(db, Module::ABONNEMENTS);
}

Acte exiger(DatabaseWorker& db, Permission permission, const std::string& refus, Ressource ressource) {
    if (const std::string motif = motif_ferme(db); !motif.empty()) throw AbonnementError(motif);
    return Acte(ressource, permission, refus);
}

void exiger_consultation(DatabaseWorker& db) {
    // Nothing is written under this act, so it is dropped at once: the check alone matters.
    std::ignore = exiger(db, "LIST", tr("Vous n'avez pas le droit de consulter les abonnements."));
}

Acte exiger_modification(DatabaseWorker& db) {
    return exiger(db, "UPDATE", tr("Vous n'avez pas le droit de modifier un abonnement."));
}

bool peut_regler() {
    return rbac().can("abonnements_options", "LIST");
}

bool peut_rompre() {
    return rbac().can("abonnements_rupture", "LIST");
}

Row reglages(DatabaseWorker& db) {
    return sans_echec("services.abonnements", valeurs_origine(), [&] {
        const Row options = modules_optionnels::options_base(db);
        Row valeurs;
        for (const Reglage& r : REGLAGES) valeurs.mettre(r.cle, lue(r, options[colonne(r.cle)]));
        return valeurs;
    });
}

Row valeurs_origine() {
    Row valeurs;
    for (const Reglage& r : REGLAGES) valeurs.mettre(r.cle, r.origine);
    return valeurs;
}

Row valeurs_nouvel_abonnement(DatabaseWorker& db) {
    const Row tous = reglages(db);
    Row valeurs;
    // The keys are also column names of the contract, so the row can serve as its first values.
    for (std::size_t i = 0; i < DU_CONTRAT; ++i) valeurs.mettre(REGLAGES[i].cle, tous[REGLAGES[i].cle]);
    return valeurs;
}

// Each value is checked and put in the model before the single save, so one unknown name or bad
// value throws while nothing is written yet. The right asked for is the one `peut_regler` tests.
Row enregistrer(DatabaseWorker& db, const Row& valeurs) {
    const Acte acte =
        exiger(db, "LIST", tr("Vous n'avez pas le droit de modifier les options des abonnements."), "abonnements_options");
    BaseModel options = societe_model::options(db);
    std::vector<std::string> colonnes;
    for (const auto& [cle, valeur] : valeurs) {
        const auto r = std::ranges::find(REGLAGES, cle, &Reglage::cle);
        if (r == REGLAGES.end()) throw AbonnementError(tr("Réglage inconnu : {cle}", {{"cle", cle}}));
        options.mettre(colonne(cle), acceptee(*r, valeur));
        colonnes.push_back(colonne(cle));
    }
    // With no value given, nothing is saved or logged, and the current settings are returned.
    if (!colonnes.empty()) {
        if (!options.save_columns(colonnes)) throw AbonnementError(en_texte(options.errors()));
        // Sorted for the log alone, once the save is done.
        std::ranges::sort(colonnes);
        action("Options des abonnements modifiées (%s)", {joindre(colonnes, ", ")});
    }
    return reglages(db);
}

bool activite_principale(DatabaseWorker& db) {
    // A closed module answers no, whatever the setting says.
    return motif_ferme(db).empty() && reglages(db).vrai("activite_principale");
}

std::vector<Perimetre> perimetres(DatabaseWorker& db) {
    if (!motif_ferme(db).empty()) return {};
    const bool principale = activite_principale(db);
    std::vector<Perimetre> choix = {
        {PerimetreVentes::ABONNEMENTS, tr("Abonnements")},
        {PerimetreVentes::CLASSIQUES, principale ? tr("Ventes accessoires") : tr("Ventes hors abonnements")},
        {PerimetreVentes::TOUT, tr("Toutes les ventes")}};
    // Separate sales count only when subscriptions are the main activity; otherwise the setting
    // has no effect.
    const bool separees = principale && reglages(db).texte("ventes_classiques") == "SEPAREES";
    // Brings the last choice to the front: subscriptions, other sales, all becomes all,
    // subscriptions, other sales. The screen then opens on all sales.
    if (!separees) std::ranges::rotate(choix, choix.end() - 1);
    return choix;
}

}  // namespace abonnements_reglages

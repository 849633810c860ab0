/*
 * Remembers how the setup wizard ended, decides whether to offer it, and checks and saves what it
 * collected. The record of its runs is in `options_logiciel`: `etat` reads it, `marquer` and
 * `ne_plus_proposer` write it through `noter`, and `doit_proposer` weighs it against what the
 * company already has. At the end `enregistrer` has `verifier` check the entries, writes them, and
 * only then marks the run as finished and puts the new settings into use. Faults in the entries
 * are not thrown but left in the `erreurs` of each entry, next to the column concerned.
 */
#include "services/parametres/assistant_config.h"

#include "base/dates.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/caisse/reglages_pos.h"
#include "services/droits/acte.h"
#include "services/parametres/langues_service.h"
#include "services/societe/montants.h"
#include "services/societe/numerotation.h"
#include "services/tarification/taxes_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <set>

using reglages_service::Ecriture;

namespace assistant_config {

static const Journal LOG("services.parametres.assistant_config");

// Its runs -------------------------------------------------------------------------------------------------------

const char* libelle_statut(std::string_view statut) {
    // Returns the French source text, for the caller to translate. An empty or unknown status
    // reads as never run.
    return statut == TERMINE      ? a_traduire("Terminé")
           : statut == ANNULE     ? a_traduire("Annulé")
           : statut == INTERROMPU ? a_traduire("Interrompu")
                                  : a_traduire("Jamais exécuté");
}

Etat etat(DatabaseWorker& db) {
    return sans_echec("assistant_config", Etat(), [&] {
        // Before the first options row exists, an empty row stands in for it.
        const Row options = db.table("options_logiciel").order_by("id").first().value_or(Row());
        return Etat{options.vrai("assistant_config_execute"), options.texte("assistant_config_date"),
                    options.texte("assistant_config_statut")};
    });
}

// Keeping track must not stop the wizard: a failed write is logged with `echec` and returned as
// false, as is an update that touched no row.
static bool noter(DatabaseWorker& db, const Row& valeurs, const char* echec) {
    const ActeLibre acte;
    try {
        return db.update("options_logiciel", valeurs, "id = ?", {societe_model::options(db).cle()}) > 0;
    } catch (const std::exception&) {
        // Passed as an argument and not as the format, so that a percent sign in the message is
        // not interpreted.
        LOG.exception(Journal::AVERTISSEMENT, "%s", {echec});
        return false;
    }
}

void marquer(DatabaseWorker& db, const char* statut) {
    Row valeurs = {{"assistant_config_date", maintenant()}, {"assistant_config_statut", statut}};
    // Set by a finished run and not taken back by a later one: if the wizard is opened again and
    // cancelled, the status becomes ANNULE but the company still counts as configured.
    if (std::string_view(statut) == TERMINE) valeurs.mettre("assistant_config_execute", 1);
    noter(db, valeurs, "Suivi de l'assistant de configuration non enregistré : il pourra être reproposé au démarrage.");
}

bool ne_plus_proposer(DatabaseWorker& db) {
    return noter(db, {{"assistant_config_masque", 1}},
                 "Choix « Ne plus afficher » de l'assistant de configuration non enregistré : il sera reproposé au démarrage.");
}

/// The name, the currency, a depot and a fiscal year: a company that has them works, wizard or not.
static bool essentiel_present(DatabaseWorker& db) {
    const Row societe = db.table("parametres_societe").order_by("id").first().value_or(Row());
    // Trimmed first, so a name or a currency made of blanks counts as missing.
    return !rogner(societe.texte("raison_sociale")).empty() && !rogner(societe.texte("devise_code")).empty() &&
           db.table("depots").where("est_actif", "=", 1).exists() &&
           db.table("exercices_comptables").where("statut", "=", "OUVERT").exists();
}

// Either the wizard finished once, or the essentials were entered some other way. The tables are
// only looked at when the recorded run doesn't settle it.
bool est_configuree(DatabaseWorker& db) {
    const Etat dernier = etat(db);
    return dernier.execute || dernier.statut == TERMINE ||
           sans_echec("assistant_config", false, [&] { return essentiel_present(db); });
}

// Each test can only rule the wizard out, and the last one decides who sees it. Choosing not to
// see it again hides the offer, without making the company configured.
bool doit_proposer(DatabaseWorker& db) {
    return sans_echec("assistant_config", false, [&] {
        if (est_configuree(db)) return false;
        if (db.fetch_scalar("SELECT assistant_config_masque FROM options_logiciel ORDER BY id").vrai()) return false;
        // Who works already has settled what he needs.
        if (!db.fetch_all("SELECT id FROM entetes_documents", {}, {.limit = 1}).empty()) return false;
        // An administrator gets the offer. Anybody else gets it only while there is at most one
        // active user, when there is no colleague to leave it to.
        return rbac().is_admin() || db.fetch_scalar("SELECT COUNT(*) FROM utilisateurs WHERE est_actif = 1").entier() <= 1;
    });
}

// The end of the wizard --------------------------------------------------------------------------------------------

namespace {

// The value as it will stand after saving: the one entered, or else the one the record holds.
// Checking only what was entered would miss a clash between a new point of sale mode and a client
// that was not touched. The reference points into the entry or its record and must not outlive
// them.
const Value& final_(const Ecriture& e, std::string_view colonne) {
    return e.valeurs.contient(colonne) ? e.valeurs[colonne] : (*e.fiche)[colonne];
}

/// What goes together in the options: the point of sale with its client, the regime with its tax.
void verifier_options(DatabaseWorker& db, Ecriture& options) {
    const auto texte = [&](const char* colonne) { return final_(options, colonne).texte(); };
    // The mode and its counter client only matter when the point of sale and invoicing are both
    // active; otherwise they may stay incomplete.
    if (final_(options, "module_pos_actif").vrai() && final_(options, "module_facturation_actif").vrai()) {
        const std::string motif = reglages_pos::motif(db, texte("pos_mode_facturation"), texte("pos_client_comptoir_code"));
        if (!motif.empty()) options.erreurs.emplace("pos_mode_facturation", motif);
    }
    // Called for its refusals alone: the columns it returns are dropped, and an ErreurMetier
    // becomes the message of the field.
    try {
        taxes_service::colonnes_regime(db,
                                       {texte("regime_taxes"), texte("taxe_exception_code"), texte("taxe_exception_domaine")});
    } catch (const ErreurMetier& e) {
        options.erreurs.emplace("taxe_exception_code", e.what());
    }
}

}  // namespace

// Swaps the two CFA francs when the currency belongs to the other zone: XAF with "Sénégal" gives
// XOF, XOF with "Gabon" gives XAF. Any other currency, or a country in neither list, leaves the
// code as it was.
std::string devise_du_pays(const std::string& devise_code, std::string_view pays) {
    static const std::set<std::string> OUEST = {"benin",         "burkina faso", "cote d'ivoire", "cote d\u2019ivoire",
                                                "guinee-bissau", "ivory coast",  "mali",          "niger",
                                                "senegal",       "togo"},
                                       CENTRE = {"cameroun", "centrafrique", "republique centrafricaine",
                                                 "congo",    "gabon",        "guinee equatoriale",
                                                 "tchad"};
    // The names in both sets are in lower case and without accents, to match the folded text; a
    // new one has to be written the same way.
    const std::string ou = plier(rogner(pays));
    if (devise_code == "XAF" && OUEST.contains(ou)) return "XOF";
    return devise_code == "XOF" && CENTRE.contains(ou) ? "XAF" : devise_code;
}

int decimales_de(std::string_view devise_code) {
    return devise_code.ends_with('F') || devise_code.ends_with('f') ? 0 : 2;
}

// Goes through all the entries and doesn't stop at the first fault, so that the wizard can show
// every message at once. It writes nothing to the database and can be called again after a
// correction.
bool verifier(DatabaseWorker& db, std::vector<Ecriture>& ecritures) {
    struct Exige {
        const char *table, *colonne, *message;
    };
    static constexpr Exige EXIGES[] = {
        {"parametres_societe", "raison_sociale", a_traduire("La raison sociale est obligatoire.")},
        {"depots", "code", a_traduire("Code obligatoire.")},
        {"depots", "libelle", a_traduire("Libellé obligatoire.")},
        {"exercices_comptables", "code", a_traduire("Code obligatoire.")},
        {"exercices_comptables", "libelle", a_traduire("Libellé obligatoire.")},
        {"exercices_comptables", "date_debut", a_traduire("Date attendue au format AAAA-MM-JJ.")},
        {"exercices_comptables", "date_fin", a_traduire("Date attendue au format AAAA-MM-JJ.")},
    };
    const auto refuser = [&](Ecriture& e, const char* colonne, const std::string& message) {
        e.erreurs.emplace(colonne, message);
    };
    for (Ecriture& e : ecritures) {
        const std::string& table = e.fiche->def().table;
        // Messages of an earlier attempt would otherwise keep a corrected entry from being
        // accepted.
        e.erreurs.clear();
        if (table == "options_logiciel") verifier_options(db, e);
        for (const auto& [sa_table, colonne, message] : EXIGES)
            if (table == sa_table && rogner(final_(e, colonne).texte()).empty()) refuser(e, colonne, tr(message));
        // Days as YYYY-MM-DD compare as text. Equal days are refused as well: a year from
        // 2026-01-01 to 2026-01-01 doesn't pass.
        if (table == "exercices_comptables" && final_(e, "date_debut").texte() >= final_(e, "date_fin").texte())
            refuser(e, "date_fin", tr("La fin doit suivre le début."));
        // Only asked of a new record: an existing one would find its own code in the table and be
        // refused.
        const auto pris = [&] {
            return e.fiche->est_nouveau() && db.table(table).where("code", "=", final_(e, "code")).exists();
        };
        if (table == "depots" && pris()) refuser(e, "code", tr("Ce code de dépôt existe déjà."));
        if (table == "exercices_comptables" && pris())
            refuser(e, "code", tr("Ce code d'exercice existe déjà (exercice clôturé ?)."));
    }
    return std::ranges::all_of(ecritures, [](const Ecriture& e) { return e.erreurs.empty(); });
}

bool enregistrer(DatabaseWorker& db, std::vector<Ecriture>& ecritures) {
    const Acte acte("parametres_societe", "UPDATE",
                    tr("Vous n'avez pas les droits nécessaires pour lancer l'assistant de configuration."));
    if (!verifier(db, ecritures)) return false;
    // The last check is handed to `ecrire`, and its false means that the entries are not accepted.
    // The reasons are then in `erreurs`, as after `verifier`.
    const bool ecrites = reglages_service::ecrire(db, ecritures, [&] {  // as all of them stand together
        bool possibles = true;
        for (Ecriture& e : ecritures) {
            // Only numbering entries that bring a prefix are concerned. They are recognised by the
            // address of their table definition, not by its name.
            if (&e.fiche->def() != &PARAMETRES_NUMEROTATION || !e.valeurs.contient("prefixe")) continue;
            const std::string motif = numerotation::prefixe_pris(db, e.fiche->cle(), e.valeurs.texte("prefixe"));
            if (!motif.empty()) e.erreurs.emplace("prefixe", motif);
            // The loop goes on after a refusal, so that each prefix already taken gets its own
            // message.
            possibles = possibles && motif.empty();
        }
        return possibles;
    });
    if (!ecrites) return false;
    // Comes after the write: marked earlier, a refused save would leave the wizard recorded as
    // finished and no longer offered.
    marquer(db, TERMINE);
    // The printing language and the amounts are set again from the database, so they have to
    // follow the write to pick up what was just saved.
    langues_service::appliquer_impression(&db);
    Montants::appliquer(db);
    action("Assistant de configuration terminé");
    return true;
}

}  // namespace assistant_config

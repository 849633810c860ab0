// The drawer of the phone's register, the figures of its first screen, and the settings that it may change. A setting comes back
// as the copy keeps it.

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "modules/pos_model.h"
#include "modules/reglements_model.h"
#include "modules/societe_model.h"
#include "passerelle/arguments.h"
#include "passerelle/copie.h"
#include "passerelle/operations.h"
#include "passerelle/tranche.h"
#include "passerelle/ventes.h"
#include "services/caisse/sessions_caisse.h"
#include "services/rapports/indicateurs_echeances.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/tarification/taxes_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace {

using arguments::texte;

// The drawer -----------------------------------------------------------------------------------------------------------------

constexpr std::int64_t RECENTS = 100;  // tickets, payments and movements of a session; the others are added up

/// What moved since the session opened.
void ajouter_session(DatabaseWorker& db, Tranche& tranche, const Row& session) {
    // The opening time is needed beside the id: movements are picked by session alone, tickets by
    // session or date, and payments by date alone.
    const Value &id = session["id"], &ouverture = session["date_ouverture"];
    // The hundred latest movements go out one by one; the older ones become carried-over rows, one
    // for each session, type and a_la_main value, dated by their earliest movement.
    tranche.reporter({.table = "mouvements_caisse",
                      .condition = "session_caisse_id = ?",
                      .valeurs = {id},
                      .par = {"session_caisse_id", "type_mouvement", "a_la_main"},
                      .sommes = "MIN(date_mouvement) AS date_mouvement, SUM(montant) AS montant",
                      .et = {{"libelle", "Report"}, {"utilisateur_login", session["caissier_login"]}}},
                     tranche.lignes("mouvements_caisse", "session_caisse_id = ?", {id}, "id DESC", RECENTS));

    // A ticket counts if it belongs to the session or is dated from its opening on, whatever
    // session it names. The placeholders take the id, then the opening, so each use must pass them
    // in that order.
    const std::string vendus = "session_caisse_id = ? OR date_ticket >= ?";
    // The descending order is relied on below: back() is the listed ticket with the smallest id,
    // and the payment sums cover smaller ids alone. If 250 down to 151 are listed, they cover ids
    // under 151, so no listed ticket is added in again. With no ticket there is no such bound, and
    // the query is skipped.
    const auto tickets = tranche.tickets(vendus, {id, ouverture}, "id DESC", RECENTS);
    // Grouping by statut keeps the amounts of valid tickets apart from the others. Grouping by
    // session is needed too, since the date half of the condition can bring in tickets of another
    // session.
    tranche.reporter({.table = "tickets_pos",
                      .condition = vendus,
                      .valeurs = {id, ouverture},
                      .par = {"session_caisse_id", "statut"},
                      .sommes = "MIN(date_ticket) AS date_ticket, SUM(total_ht) AS total_ht, SUM(total_remise) AS total_remise,"
                                " SUM(total_taxes) AS total_taxes, SUM(total_ttc) AS total_ttc"},
                     tickets);
    // Their money, by wallet; that of a ticket with an invoice is a payment.
    if (!tickets.empty())
        for (Row& recu : db.fetch_all("SELECT p.mode_paiement_code, SUM(p.montant) AS montant FROM tickets_pos t"
                                      " JOIN paiements_tickets_pos p ON p.ticket_id = t.id WHERE (t.session_caisse_id = ? OR"
                                      " t.date_ticket >= ?) AND t.statut = 'VALIDE' AND t.facture_numero IS NULL AND t.id < ?"
                                      " GROUP BY p.mode_paiement_code",
                                      {id, ouverture, tickets.back()["id"]}))
            tranche.report("reglements", recu.mettre({{"numero", "REPORT-TICKETS-" + recu.texte("mode_paiement_code")},
                                                      {"type_reglement", "AUTRE"},
                                                      {"sens", reglements_model::SENS_ENTREE},
                                                      {"date_reglement", ouverture.texte().substr(0, 10)},
                                                      {"date_creation", ouverture},
                                                      {"statut", "ENCAISSE"}}));

    // A payment without date_creation is judged by its date_reglement; comparing NULL with the
    // opening would drop it.
    const std::string payes = "COALESCE(date_creation, date_reglement) >= ?";
    // The carried-over sums leave out cancelled and refused payments, while the hundred latest are
    // listed whatever their statut. Grouping by sens keeps money in and money out from being added
    // into one amount.
    tranche.reporter(
        {.table = "reglements",
         .condition = payes + " AND statut NOT IN ('ANNULE', 'REFUSE')",
         .valeurs = {ouverture},
         .par = {"sens", "mode_paiement_code"},
         .sommes = "MIN(date_reglement) AS date_reglement, MIN(date_creation) AS date_creation, SUM(montant) AS montant",
         .et = {{"type_reglement", "AUTRE"}, {"statut", "ENCAISSE"}}},
        tranche.reglements(payes, {ouverture}, "id DESC", RECENTS));
}

// Reading and closing the drawer both answer through here; et holds the caller's extra fields,
// none for a reading, the closing figures after a closing.
Json tranche_caisse(DatabaseWorker& db, std::int64_t caisse, std::int64_t n, Json et = Json::object()) {
    Tranche tranche(db);
    // OUVERTE and FERMEE sessions are read without a limit, because the gaps, the parked tickets
    // and the sales sent below all hang on their ids.
    const auto actives = tranche.lignes("sessions_caisse", "caisse_id = ? AND statut IN ('OUVERTE', 'FERMEE')", {caisse}, "id");
    // CLOTUREE sessions come as rows alone, without their sales: latest closing first, then
    // highest id among equal dates. With n = 50, at most 51 are read.
    tranche.lignes("sessions_caisse", "caisse_id = ? AND statut = 'CLOTUREE'", {caisse}, "date_cloture DESC, id DESC", n + 1);
    for (const char* table : {"ecarts_caisse", "tickets_attente_pos"})
        tranche.dans(table, "session_caisse_id", Tranche::colonne(actives, "id"));
    for (const Row& session : actives) ajouter_session(db, tranche, session);
    et["caisse_id"] = caisse;
    return tranche.json(et);
}

Json lire_caisse(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    return tranche_caisse(db, ventes::caisse(db, contexte, arguments::entier(args, "caisse_id")),
                          arguments::profondeur(args, 50));
}

Json cloturer(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    // The last argument makes the number mandatory, which is what allows the direct dereference;
    // without it a missing compte would dereference an empty optional.
    const double compte = *arguments::nombre(args, "compte", true);
    // Zero passes, since an empty drawer is a valid count. This check and that of the note come
    // before a session is opened or closed, so their refusal leaves the drawer as it was.
    if (compte < 0) throw ErreurMetier::saisie(tr("Le compte ne peut pas être négatif."), "compte", "positif");
    const std::string note = texte(args, "note", {.max = 2000});
    const std::int64_t caisse = ventes::caisse(db, contexte, arguments::entier(args, "caisse_id"));
    const auto active = pos_model::session_active(db, caisse);
    // With no active session, one is opened and closed at once, so that the count has a session to
    // be recorded on.
    const std::int64_t session = (active ? *active : sessions_caisse::ouvrir(db, caisse)).entier("id");
    // Nobody stands at the till to say what becomes of the parked tickets: they go on.
    const Row close = sessions_caisse::cloturer(
        db, session,
        {.especes = compte, .notes = note, .attendu = arguments::nombre(args, "theorique"), .garder_les_attentes = true});
    // Taken from the closed session, not from the theorique that the phone may have sent, so the
    // answer shows the figure that was kept.
    const double theorique = close.reel("solde_theorique_fermeture");
    // What is closed stays so: at worst, the next sale opens the drawer.
    sans_echec("passerelle.caisse", [&] { sessions_caisse::preparer_suivante(db, caisse); });
    // Built after the next session was prepared, so that one can already appear among the active
    // ones. The gap is counted minus expected: 148.5 against 150 gives -1.5, a shortage. Rounding
    // to four decimals removes the residue of the floating-point subtraction.
    return tranche_caisse(db, caisse, 50,
                          {{"numero", close.texte("numero")},
                           {"theorique", theorique},
                           {"compte", close.reel("solde_reel_fermeture")},
                           {"ecart", arrondi(close.reel("solde_reel_fermeture") - theorique, 4)}});
}

// Figures --------------------------------------------------------------------------------------------------------------------

Json indicateurs_periode(DatabaseWorker& db, const Contexte&, const Json& args) {
    // The phone gives the first day outside the period, while the totals take the last day inside
    // it: the first of June becomes the 31st of May. Without an end, an empty text is passed.
    const auto fin = Date::lire(arguments::jour(args, "fin_exclue"));
    const auto t =
        indicateurs::totaux_periode(db, {arguments::jour(args, "debut"), fin ? fin->plus_jours(-1).texte() : std::string()});
    // The first four figures follow the period asked for; the two amounts due are not given it, so
    // they do not change with the dates.
    return {{"ventes_ttc", t.ventes},
            {"depenses", t.depenses},
            {"encaissements", t.encaisse},
            {"decaissements", t.decaisse},
            {"on_me_doit", indicateurs::resume_echeances(db, indicateurs::CLIENT).total},
            {"je_dois", indicateurs::resume_echeances(db, indicateurs::FOURNISSEUR).total}};
}

// Settings -------------------------------------------------------------------------------------------------------------------

Json en_copie(const char* table, const Row& ligne) {
    // The row goes in a list of one, under its table's name, under "copie". That name is the
    // copy's and can differ from the database's: types_taxes goes out as taxes.
    return {{"copie", {{table, Json::array({copie::ligne(table, ligne)})}}}};
}

Json regler_taxes(DatabaseWorker& db, const Contexte&, const Json& args) {
    // An absent key and an empty text both give an empty defaut here; the write below tells them
    // apart.
    const std::string defaut = texte(args, "defaut_vente");
    if (!defaut.empty() && !db.fetch_one("SELECT id FROM types_taxes WHERE code = ? AND est_actif = 1", {defaut}))
        throw ErreurMetier::saisie(tr("Choisissez une taxe active."), "defaut_vente", "inconnue");
    const taxes_service::Regime regime{.regime = texte(args, "regime", {.requis = true}),
                                       .taxe_code = texte(args, "exception_code"),
                                       .domaine = texte(args, "domaine")};
    const Value options = societe_model::options(db).cle();
    db.bloc([&] {
        taxes_service::enregistrer_regime(db, regime);
        // Without the key the default tax stays as it is, with an empty text it becomes NULL, and
        // with a code it takes that code.
        if (args.contains("defaut_vente"))
            db.update("options_logiciel", {{"taxe_defaut_vente", defaut.empty() ? Value() : Value(defaut)}}, "id = ?", {options});
    });
    // The options are read anew, because the first reading came before the writes.
    return en_copie("options", societe_model::options(db).valeurs());
}

/// What the phone sends of a tax, checked.
Row valeurs_taxe(const Json& args) {
    const auto refuser = [](const std::string& message, const char* champ, const char* raison) {
        throw ErreurMetier::saisie(message, champ, raison);
    };
    // Only fields that were sent enter this row, so that an edit can write just those columns and
    // leave the others alone.
    Row valeurs;
    const auto envoye = [&](const char* champ) { return args.contains(champ); };
    if (envoye("taux_defaut")) {
        // A rate sent without a number counts as 0. No ceiling is set, and with MONTANT_FIXE the
        // figure need not be a percentage.
        const double taux = arguments::nombre(args, "taux_defaut").value_or(0);
        if (taux < 0) refuser(tr("Le taux ne peut pas être négatif."), "taux_defaut", "positif");
        valeurs.mettre("taux_defaut", taux);
    }
    if (envoye("base_assiette")) {
        const std::int64_t assiette = arguments::entier(args, "base_assiette", 100);
        if (assiette < 1 || assiette > 100) refuser(tr("L'assiette va de 1 à 100 %."), "base_assiette", "1-100");
        valeurs.mettre("base_assiette", assiette);
    }
    for (const char* champ : {"est_recuperable", "s_applique_vente", "s_applique_achat", "est_actif"})
        if (envoye(champ)) valeurs.mettre(champ, arguments::booleen(args, champ) ? 1 : 0);
    for (const char* champ : {"libelle", "description", "type_calcul", "base_calcul"})
        if (envoye(champ)) valeurs.mettre(champ, texte(args, champ, {.max = 255}));
    // A field that was not sent passes before valeurs is read for it; one sent empty is refused,
    // as neither list holds an empty text. The texts must already be in valeurs when this runs.
    const auto parmi = [&](const char* champ, std::initializer_list<std::string_view> admis) {
        return !envoye(champ) || std::ranges::find(admis, valeurs[champ].vue()) != admis.end();
    };
    if (!parmi("type_calcul", {"POURCENTAGE", "MONTANT_FIXE"})) refuser(tr("Type de calcul inconnu."), "type_calcul", "inconnu");
    if (!parmi("base_calcul", {"HT", "TTC", "AUTRE"})) refuser(tr("Base de calcul inconnue."), "base_calcul", "inconnue");
    return valeurs;
}

Json enregistrer_taxe(DatabaseWorker& db, const Contexte&, const Json& args) {
    // Uppercased before the lookup, so that tva and TVA are the same code and do not make two
    // taxes here.
    const std::string code = majuscules(texte(args, "code", {.requis = true, .max = 20}));
    const bool existant = arguments::booleen(args, "existant");
    auto connue = modeles::par_code(db, TYPES_TAXES, code);
    // Both mismatches are refused: an edit does not create a missing tax, and a creation does not
    // overwrite a known one.
    if (existant && !connue) throw ErreurMetier::saisie(tr("Cette taxe n'existe pas."), "code", "inconnu");
    if (!existant && connue) throw ErreurMetier::saisie(tr("Le code {code} existe déjà.", {{"code", code}}), "code", "déjà pris");
    // The table at the end lists both rights for this operation; which one is needed depends on
    // existant, so it is settled here.
    if (!(existant ? rbac().can("types_taxes", "UPDATE") : rbac().can("types_taxes", "CREATE")))
        throw ErreurMetier::droit(tr("Vous n'avez pas le droit de faire cela."));
    const Row valeurs = valeurs_taxe(args);
    // A new tax must have a name; an edit may leave libelle out but may not blank it.
    if (existant ? valeurs.contient("libelle") && valeurs.est_vide("libelle") : valeurs.est_vide("libelle"))
        throw ErreurMetier::saisie(tr("Donnez un nom à la taxe."), "libelle", "requis");
    // connue is moved from here and must not be read afterwards.
    BaseModel taxe = connue ? std::move(*connue) : BaseModel(db, TYPES_TAXES, {{"code", code}});
    std::vector<std::string> colonnes;
    // These names limit save_columns to what the phone sent, so an edit does not rewrite the other
    // columns.
    for (const auto& [colonne, valeur] : valeurs) colonnes.emplace_back(colonne);
    taxe.mettre(valeurs);
    // A failed save is told by a false result, and the reason is then taken from the model.
    if (!(existant ? taxe.save_columns(colonnes) : taxe.save())) throw taxe.erreur();
    // Read back so that the answer carries what was stored; the dereference rests on the save
    // having just succeeded.
    Json sortie = en_copie("taxes", *db.fetch_one("SELECT * FROM types_taxes WHERE code = ?", {code}));
    sortie["code"] = code;
    return sortie;
}

Json vendre_sans_stock(DatabaseWorker& db, const Contexte&, const Json& args) {
    // Called twice, before the update for the id and after it for the answer, so a row stored once
    // would send back the old setting.
    const auto societe = [&] { return db.fetch_one("SELECT * FROM parametres_societe ORDER BY id").value_or(Row()); };
    db.update(
        "parametres_societe",
        {{"autoriser_vente_negative", arguments::booleen(args, "actif") ? 1 : 0}, {"date_modification", db.maintenant_serveur()}},
        "id = ?", {societe()["id"]});
    return en_copie("societe", societe());
}

}  // namespace

// caisse.cloturer asks for UPDATE although it may also open a session.
const std::vector<Operation> operations::REGLAGES = {
    {"caisse.lire", lire_caisse, Operation::LIT, {{{"sessions_caisse", "LIST"}}}},
    {"caisse.cloturer", cloturer, Operation::ECRIT, {{{"sessions_caisse", "UPDATE"}}}},
    {"indicateurs.periode", indicateurs_periode, Operation::LIT, {{{"dashboard_kpis", "LIST"}, {"rapports_ventes", "LIST"}}}},
    {"taxes.reglage", regler_taxes, Operation::ECRIT, {{{"param_options", "LIST"}, {"types_taxes", "UPDATE"}}}},
    {"taxes.type", enregistrer_taxe, Operation::ECRIT, {{{"types_taxes", "CREATE"}, {"types_taxes", "UPDATE"}}}},
    {"commerce.vendre_sans_stock",
     vendre_sans_stock,
     Operation::ECRIT,
     {{{"parametres_societe", "UPDATE"}, {"param_options", "UPDATE"}}}},
};

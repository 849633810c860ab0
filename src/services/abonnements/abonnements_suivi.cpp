/*
 * Finds the subscription invoices and contracts that call for action, counts them for the alerts,
 * notes what was done and composes the messages to clients. The invoice lists start from
 * `factures`, which `dues` narrows to what is unpaid, and each then filters by days and by earlier
 * notes. `noter` fills `rappels_abonnements`, which the lists read back: an invoice once reminded
 * leaves `a_rappeler`, while one that was chased stays in `a_relancer` with a higher count, which
 * hardens the next message. Messages are returned without being noted, so the caller has to call
 * `noter`.
 */
#include "services/abonnements/abonnements_suivi.h"

#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/lecture_entiere.h"
#include "db/query_builder.h"
#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/reste_a_payer.h"
#include "services/abonnements/abonnements_facturation.h"
#include "services/abonnements/abonnements_periodes.h"
#include "services/droits/rbac.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace abonnements_suivi {

using namespace abonnements_reglages;
using envoi_service::composer, envoi_service::Message, envoi_service::montant, envoi_service::societe;

namespace {

// Two rights, because the lists show amounts of invoices as well as contracts. `fins_proches`
// reads contracts alone and asks for the first one only.
void exiger_suivi(DatabaseWorker& db) {
    exiger_consultation(db);
    rbac().exiger("entetes_documents", "LIST", tr("Vous n'avez pas le droit de consulter les pièces."));
}

/// The invoices of subscriptions, with their contract.
std::vector<Row> factures(DatabaseWorker& db, const std::string& condition, const Params& params) {
    // `condition` goes into the SQL as it stands, so values must come as marks filled by `params`,
    // in order. Each billed period gives a row. The order, earliest due date first, is a promise:
    // `a_relancer` stops at the first invoice that is not late.
    return db.fetch_all(
        "SELECT p.abonnement_id, p.periode_debut, p.periode_fin, e.id AS document_id, e.numero, e.date_document,"
        " COALESCE(e.date_echeance, e.date_document) AS echeance, e.total_ttc, e.montant_regle, e.montant_restant, e.tiers_type,"
        " e.tiers_id, e.tiers_nom, a.numero AS abonnement_numero, a.libelle, a.sens, a.rappel_jours FROM entetes_documents e"
        " JOIN echeances_abonnements p ON p.document_numero = e.numero AND p.statut = 'FACTUREE'"
        " JOIN abonnements a ON a.id = p.abonnement_id WHERE e.deleted = 0 AND " +
            condition + " ORDER BY COALESCE(e.date_echeance, e.date_document), e.numero",
        params);
}

/// Those that remain unpaid, and fall due before the end of the longest reminder.
std::vector<Row> dues(DatabaseWorker& db, Sens sens, const Date& aujourdhui) {
    const lecture_entiere::Permise peu;  // most are paid
    // Caps the reminder of a contract: a `rappel_jours` of 120 works as 90. There is no lower
    // bound, so overdue invoices come too and each caller keeps what it needs.
    constexpr int RAPPEL_MAXIMUM = 90;
    return factures(db, reste_a_payer::condition("e") + " AND a.sens = ? AND COALESCE(e.date_echeance, e.date_document) <= ?",
                    {nom_sens(sens), aujourdhui.plus_jours(RAPPEL_MAXIMUM).texte()});
}

// Negative once the day is past: due three days ago gives -3. A date that cannot be read counts as
// today.
int jours_avant(const Row& facture, const Date& aujourdhui) {
    return Date::lire(facture.texte("echeance")).value_or(aujourdhui) - aujourdhui;
}

/// What was noted of each invoice: `nombre`, and `dernier`, the latest.
std::unordered_map<std::string, Row> notes(DatabaseWorker& db, const char* nature) {
    std::unordered_map<std::string, Row> notes;
    for (Row& r : db.fetch_all("SELECT document_numero, COUNT(*) AS nombre, MAX(date_rappel) AS dernier FROM rappels_abonnements"
                               " WHERE nature = ? AND document_numero IS NOT NULL GROUP BY document_numero",
                               {nature})) {
        // The number is copied before the row is moved, since the key could no longer be read from
        // it afterwards.
        const std::string numero = r.texte("document_numero");
        notes[numero] = std::move(r);
    }
    return notes;
}

std::string jour(const Row& row, const char* colonne) {
    return fmt_date(row.texte(colonne).substr(0, 10));
}

// A negative notice would put the last day to terminate after the end of the contract, so it
// counts as none.
std::int64_t preavis(const Row& abonnement) {
    return std::max<std::int64_t>(abonnement.entier("preavis_jours"), 0);
}

}  // namespace

// With a `rappel_jours` of 7, an invoice due in 7 days or today is listed, one due in 8 days is
// not yet, and an overdue one is left to `a_relancer`. A single note is enough to remove it for
// good: a reminder is not repeated.
std::vector<Row> a_rappeler(DatabaseWorker& db, const Date& aujourdhui) {
    exiger_suivi(db);
    const auto rappelees = notes(db, RAPPEL);
    std::vector<Row> lignes;
    for (Row& f : dues(db, Sens::VENTE, aujourdhui)) {
        const int jours = jours_avant(f, aujourdhui);
        if (jours < 0 || jours > f.entier("rappel_jours") || rappelees.contains(f.texte("numero"))) continue;
        lignes.push_back(std::move(f.mettre("jours", jours)));
    }
    return lignes;
}

std::vector<Row> a_relancer(DatabaseWorker& db, const Date& aujourdhui) {
    exiger_suivi(db);
    const auto relancees = notes(db, RELANCE);
    // Sets how long a chased invoice rests before it is to be chased again. It does not shorten
    // the list, but decides `a_refaire`.
    const std::int64_t intervalle = reglages(db).entier("relance_intervalle_jours");
    std::vector<Row> lignes;
    for (Row& f : dues(db, Sens::VENTE, aujourdhui)) {
        // The sign is turned round: here a positive number is the days of delay. An invoice due
        // today gives 0 and is not late.
        const int jours = -jours_avant(f, aujourdhui);
        if (jours <= 0) break;  // the oldest come first
        const auto note = relancees.find(f.texte("numero"));
        const auto derniere = note == relancees.end() ? std::nullopt : Date::lire(note->second.texte("dernier"));
        // An invoice never chased is to be chased at once. With an interval of 15, one chased 10
        // days ago stays listed with `a_refaire` false, and turns true on the 15th day.
        f.mettre({{"jours", jours},
                  {"nb_relances", note == relancees.end() ? 0 : note->second.entier("nombre")},
                  {"a_refaire", !derniere || aujourdhui - *derniere >= intervalle}});
        lignes.push_back(std::move(f));
    }
    return lignes;
}

// Unlike the reminders to clients, this keeps overdue invoices, with negative `jours`, and looks
// at no note: an invoice stays until it is paid.
std::vector<Row> a_payer(DatabaseWorker& db, const Date& aujourdhui) {
    exiger_suivi(db);
    std::vector<Row> lignes;
    for (Row& f : dues(db, Sens::ACHAT, aujourdhui))
        if (const int jours = jours_avant(f, aujourdhui); jours <= f.entier("rappel_jours"))
            lignes.push_back(std::move(f.mettre("jours", jours)));
    return lignes;
}

std::vector<Row> fins_proches(DatabaseWorker& db, const Date& aujourdhui) {
    exiger_consultation(db);
    // The latest note of each contract, cut to its day so that it compares with other days as
    // text.
    std::unordered_map<std::int64_t, std::string> suivies;
    for (const Row& r : db.fetch_all("SELECT abonnement_id, MAX(date_rappel) AS dernier FROM rappels_abonnements WHERE nature = ?"
                                     " GROUP BY abonnement_id",
                                     {FIN_CONTRAT}))
        suivies[r.entier("abonnement_id")] = r.texte("dernier").substr(0, 10);
    const int alerte = static_cast<int>(reglages(db).entier("alerte_fin_jours"));
    std::vector<Row> lignes;
    // One that was paid for the year has no period left to bill, and its client is to be kept all the same.
    for (Row& a : db.table("abonnements")
                      .where_in("statut", {"ACTIF", "SUSPENDU", "TERMINE"})
                      .where("date_fin", ">=", aujourdhui.texte())
                      .order_by("date_fin, numero")
                      .get()) {
        const auto fin = Date::lire(a.texte("date_fin"));
        if (!fin) continue;
        // Counts back from the end: if it falls on day 100, with a notice of 30 days and an alert
        // of 15, the last day to terminate is day 70 and the contract is listed from day 55 on.
        const Date limite = fin->plus_jours(-static_cast<int>(preavis(a))), annonce = limite.plus_jours(-alerte);
        if (aujourdhui < annonce) continue;
        const auto suivie = suivies.find(a.entier("id"));
        // On the last day to terminate the notice is not yet overrun. A note counts only if made
        // since this alert began: when the end has moved by a year, last year's note falls before
        // the new alert and the contract is to be handled again.
        a.mettre({{"fin", fin->texte()},
                  {"limite_resiliation", limite.texte()},
                  {"jours", *fin - aujourdhui},
                  {"preavis_depasse", aujourdhui > limite},
                  {"deja_note", suivie != suivies.end() && suivie->second >= annonce.texte()}});
        lignes.push_back(std::move(a));
    }
    return lignes;
}

Alertes resume_alertes(DatabaseWorker& db, const Date& aujourdhui) {
    Alertes alertes;
    // When a reason for being closed is given, the alerts come back as they were created, and no
    // list is read.
    if (!motif_ferme(db).empty()) return alertes;
    // Each count runs on its own under `sans_echec`, so that one that fails, for instance on a
    // missing right, does not take the others with it.
    const auto compter = [](std::int64_t& nombre, auto&& lire) { sans_echec("services.abonnements", [&] { nombre = lire(); }); };
    compter(alertes.a_facturer, [&] { return abonnements_facturation::nombre_a_facturer(db, aujourdhui); });
    compter(alertes.a_rappeler, [&] { return std::ssize(a_rappeler(db, aujourdhui)); });
    // Counts the invoices whose turn has come, not the whole list: those chased lately wait for
    // their interval.
    compter(alertes.a_relancer,
            [&] { return std::ranges::count_if(a_relancer(db, aujourdhui), [](const Row& f) { return f.vrai("a_refaire"); }); });
    compter(alertes.a_payer, [&] { return std::ssize(a_payer(db, aujourdhui)); });
    // Contracts already noted for this end stay in the list but no longer raise the alert.
    compter(alertes.fins, [&] {
        return std::ranges::count_if(fins_proches(db, aujourdhui), [](const Row& a) { return !a.vrai("deja_note"); });
    });
    return alertes;
}

// What was done ---------------------------------------------------------------------------------------------------------

void noter(DatabaseWorker& db, const Note& note) {
    const ActeLibre acte;  // what he did about contracts that he may read
    exiger_consultation(db);
    // Texts are cut to the given width, and an empty one becomes null. This matters for the
    // document: `notes` leaves out rows where it is null, so a note about a contract alone is not
    // taken for an invoice.
    const auto texte = [](std::string_view valeur, std::size_t largeur) {
        return valeur.empty() ? Value() : Value(premiers_caracteres(valeur, largeur));
    };
    // The time comes from the database server, so notes made on machines whose clocks differ keep
    // their order.
    db.insert("rappels_abonnements", {{"abonnement_id", note.abonnement},
                                      {"nature", note.nature},
                                      {"document_numero", texte(note.document, 50)},
                                      {"canal", texte(note.canal, 20)},
                                      {"destinataire", texte(note.destinataire, 200)},
                                      {"date_rappel", db.maintenant_serveur()},
                                      {"auteur_login", texte(rbac().current_login(), 50)}});
}

// The second argument applies to the last column, hence the DESC written inside the first. The key
// settles notes of the same moment.
std::vector<Row> historique(DatabaseWorker& db, std::int64_t abonnement) {
    return db.table("rappels_abonnements").where("abonnement_id", "=", abonnement).order_by("date_rappel DESC, id", "DESC").get();
}

// Messages ----------------------------------------------------------------------------------------------------------------

Message message_rappel(DatabaseWorker& db, const std::string& numero) {
    // Has to live until the message is composed, so that each `tr` below runs under it.
    const langues::PourImpression langue;
    exiger_suivi(db);
    // Searched among all the invoices of subscriptions, not among `dues`: neither the balance nor
    // the day is tested, and the choice of the invoice belongs to the caller.
    auto trouvees = factures(db, "e.numero = ?", {numero});
    if (trouvees.empty()) throw AbonnementError(tr("Cette facture n'est pas celle d'un abonnement."));
    const Row& f = trouvees.front();
    Message message =
        composer(db, f, tr("Échéance de votre abonnement — {societe}", {{"societe", societe(db)}}),
                 {tr("Nous vous rappelons que la facture n° {numero} du {date}, relative à votre abonnement « {libelle} » "
                     "(période du {debut} au "
                     "{fin}), arrive à échéance le {echeance}.",
                     {{"numero", numero},
                      {"date", jour(f, "date_document")},
                      {"libelle", f["libelle"]},
                      {"debut", jour(f, "periode_debut")},
                      {"fin", jour(f, "periode_fin")},
                      {"echeance", jour(f, "echeance")}}),
                  tr("Reste à payer : {montant}.", {{"montant", montant(db, f.reel("montant_restant"))}}), "",
                  tr("Si votre règlement a été effectué entre-temps, merci de ne pas tenir compte de ce message.")});
    message.document = numero;
    // Handed over last, because `f` refers to a row inside it.
    message.factures = std::move(trouvees);
    return message;
}

// One message covers all the overdue invoices of the contract, including those chased too recently
// for `a_refaire`. The rights are checked by `a_relancer`.
Message message_relance(DatabaseWorker& db, std::int64_t abonnement, const Date& aujourdhui) {
    const langues::PourImpression langue;
    std::vector<Row> echues;
    std::int64_t faites = 0;
    for (Row& f : a_relancer(db, aujourdhui)) {
        if (f.entier("abonnement_id") != abonnement) continue;
        // The invoice chased most often sets the tone: with one chased twice and a new one, the
        // message is a last reminder.
        faites = std::max(faites, f.entier("nb_relances"));
        echues.push_back(std::move(f));
    }
    // What the client has in credit is taken off, so 120 overdue against a credit of 50 leaves 70
    // to claim. It is looked up only if an invoice was found, since the client is known from the
    // first one.
    const double credit = echues.empty() ? 0 : dettes::de(db, tiers_model::CLIENT, echues.front()["tiers_id"]).credit;
    double du = -credit;
    for (const Row& f : echues) du += f.reel("montant_restant");
    // Also guards the `front()` below: with no invoice, the amount is 0 and the function stops
    // here. A credit that covers everything stops it too. Half a cent of tolerance absorbs what
    // sums of fractions leave.
    if (du <= DEMI_CENTIME) throw AbonnementError(tr("Cet abonnement n'a aucune facture échue."));
    const Row& premiere = echues.front();
    // The sentences are only marked here, and translated by `tr` once the level is known.
    constexpr const char* TONS[] = {
        a_traduire(
            "Sauf erreur de notre part, les factures suivantes de votre abonnement « {libelle} » restent impayées à ce jour :"),
        a_traduire("Malgré notre précédent rappel, les factures suivantes de votre abonnement « {libelle} » restent impayées :"),
        a_traduire(
            "Dernier rappel : les factures suivantes de votre abonnement « {libelle} » restent impayées malgré nos relances."),
    };
    // Levels 0, 1 and 2 match the three sentences. The cap keeps the index inside the array: a
    // fifth reminder reuses the last one.
    const auto niveau = std::min<std::int64_t>(faites, 2);
    std::vector<std::string> lignes = envoi_service::detailler(db, echues, credit);
    lignes.insert(lignes.begin(), {tr(TONS[niveau], {{"libelle", premiere["libelle"]}}), ""});
    lignes.insert(
        lignes.end(),
        {"", niveau == 2 ? tr("À défaut de règlement, nous serons amenés à suspendre le service.")
                         : tr("Nous vous remercions de bien vouloir procéder à leur règlement. Si celui-ci a été effectué "
                              "entre-temps, merci de ne pas tenir compte de ce message.")});
    Message message =
        composer(db, premiere, tr("Rappel de factures impayées — {societe}", {{"societe", societe(db)}}), std::move(lignes));
    // Moved after `composer` has read `premiere`, which refers to a row inside it.
    message.factures = std::move(echues);
    return message;
}

Message message_fin(DatabaseWorker& db, std::int64_t abonnement) {
    const langues::PourImpression langue;
    exiger_consultation(db);
    const Row a = abonnements_periodes::lire(db, abonnement);
    // Refused before the dates are read, as the text below speaks to a client.
    if (a.texte("sens") == "ACHAT")
        throw AbonnementError(tr("Un abonnement d'achat se dénonce auprès du fournisseur : il n'y a pas de message à envoyer."));
    const auto fin = Date::lire(a.texte("date_fin"));
    if (!fin) throw AbonnementError(tr("Cet abonnement n'a pas de date de fin."));
    // Works on a copy, to which the type of party is added: a contract row tells its side through
    // `sens`, where invoice rows carry `tiers_type`. With tacit renewal the deadline is the end
    // less the notice, as in `fins_proches`, and the renewal is announced for 12 months if none is
    // set, for at least 1 otherwise.
    return composer(db, Row(a).mettre("tiers_type", "CLIENT"),
                    tr("Votre abonnement arrive à son terme — {societe}", {{"societe", societe(db)}}),
                    {tr("Votre abonnement « {libelle} » arrive à son terme le {fin}.",
                        {{"libelle", a["libelle"]}, {"fin", fmt_date(fin->texte())}}),
                     a.vrai("reconduction_tacite")
                         ? tr("Sauf avis contraire de votre part avant le {limite}, il sera reconduit pour {mois} mois.",
                              {{"limite", fmt_date(fin->plus_jours(-static_cast<int>(preavis(a))).texte())},
                               {"mois", std::max<std::int64_t>(a.entier("duree_reconduction_mois", 12), 1)}})
                         : tr("Pour continuer à en bénéficier sans interruption, merci de nous confirmer son renouvellement.")});
}

}  // namespace abonnements_suivi

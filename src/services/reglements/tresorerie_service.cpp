/*
 * Works out what each wallet holds, moves money in, out and between wallets, and manages the list
 * of wallets. A balance is added up on request from payments, ticket payments and differences
 * noted in drawers, so whatever writes those rows changes it. An operation that takes money out
 * checks the balance, reserves its numbers, then opens a block that holds the wallet, reads the
 * balance again and writes. Numbers come before the block because none is given inside one, and
 * the second reading decides. Its payments are ordinary ones, with a row of operations_tresorerie
 * beside them for their nature.
 */
#include "services/reglements/tresorerie_service.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/lecteurs.h"
#include "db/par_index.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/tiers_model.h"
#include "services/caisse/mouvement_especes.h"
#include "services/caisse/reglages_pos.h"
#include "services/caisse/sessions_caisse.h"
#include "services/droits/acte.h"
#include "services/reglements/depenses_service.h"
#include "services/reglements/reglements_service.h"
#include "services/societe/generateur_codes.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace tresorerie_service {

namespace {

/// The cash wallet, which drawers change by themselves.
std::string code_especes(DatabaseWorker& db) {
    // Several modes can be of type ESPECES: the one coded ESP wins, else the smallest id, so that
    // the differences of all drawers land on a single mode.
    return db
        .fetch_scalar(
            "SELECT code FROM modes_paiement WHERE type_paiement = 'ESPECES'"
            " ORDER BY CASE code WHEN 'ESP' THEN 0 ELSE 1 END, id")
        .texte();
}

/// The balance of every mode that ever moved, or of one.
std::map<std::string, double> soldes(DatabaseWorker& db, std::string_view code = {}) {
    // Added at the end of each WHERE below, which is why conditions that filter nothing still say
    // 1 = 1. Its placeholder is the one value these queries bind.
    const std::string un_mode = code.empty() ? "" : " AND mode_paiement_code = ?";
    const Params params = code.empty() ? Params() : Params{code};
    // Two maps, since the two sums below may be handed out together: each lambda writes to its
    // own, and they are merged once both are done.
    std::map<std::string, double> soldes, des_tickets;
    // As their index has them, group by group: a million payments are only added up.
    const auto reglements = [&](DatabaseWorker& autre) {
        autre.parcourir("SELECT mode_paiement_code, sens, statut, SUM(montant) FROM reglements WHERE 1 = 1" + un_mode +
                            " GROUP BY mode_paiement_code, sens, statut",
                        params, [&](const Row& r) {
                            // Cancelled and refused payments don't count. Of the rest, 5000 in and
                            // 2000 out leave 3000.
                            if (const auto statut = r.valeur(2).vue(); statut != "ANNULE" && statut != "REFUSE")
                                soldes[r.valeur(0).texte()] +=
                                    r.valeur(1).vue() == reglements_model::SENS_ENTREE ? r.valeur(3).reel() : -r.valeur(3).reel();
                            return true;
                        });
    };
    // The money of a ticket that became an invoice is in the payments of that invoice.
    const auto tickets = [&](DatabaseWorker& autre) {
        // `signe` lets a second query take back what a first one counted too much.
        const auto ajouter = [&](const std::string& depuis, const std::string& condition, int signe) {
            autre.parcourir("SELECT p.mode_paiement_code, SUM(p.montant) FROM " + depuis + " WHERE " + condition + un_mode +
                                " GROUP BY p.mode_paiement_code",
                            params,
                            [&](const Row& r) { return des_tickets[r.valeur(0).texte()] += signe * r.valeur(1).reel(), true; });
        };
        const std::string avec_paiements = " JOIN paiements_tickets_pos p ON p.ticket_id = t.id";
        // Two ways to the same total. Here the tickets that count are read directly; the unary +
        // keeps SQLite from choosing an index on statut. Below, every ticket payment is added and
        // those that don't count are taken off: 900 in all, 50 of them on a cancelled ticket,
        // gives 850.
        if (reglages_pos::mode_facturation(autre) != reglages_pos::TICKET)  // few have no invoice
            return ajouter(par_index(autre, "tickets_pos t", "idx_tickets_facture_date") + avec_paiements,
                           "t.facture_numero IS NULL AND +t.statut = 'VALIDE'", 1);
        // All payments, as their index has them, but for those of the few tickets that don't count: hardly any ticket is read.
        ajouter(par_index(autre, "paiements_tickets_pos p", "idx_paiements_tickets_mode_montant"), "1 = 1", 1);
        // INDEXED BY makes SQLite refuse the query if the index is missing or can't serve this
        // condition, so the two have to change together. The OR takes off once a ticket that is
        // both invoiced and no longer valid.
        ajouter((autre.est_sqlite() ? "tickets_pos t INDEXED BY idx_tickets_sans_argent" : "tickets_pos t") + avec_paiements,
                "(t.statut <> 'VALIDE' OR t.facture_numero IS NOT NULL)", -1);
    };
    if (code.empty() && db.est_sqlite()) {  // a server adds up in less time than it takes to connect
        lecteurs::repartir(db, {reglements, tickets});
    } else {
        // A single wallet is added up on `db` itself, so a balance read inside a block counts what
        // that block has already written.
        reglements(db);
        tickets(db);
    }
    for (const auto& [mode, montant] : des_tickets) soldes[mode] += montant;
    // What drawers gained or lost without any payment: at openings and counts, and by hand. Sessions of older versions have no
    // balance to begin with, for their floats are payments.
    if (const std::string especes = code_especes(db); code.empty() || code == especes)
        soldes[especes] += db.fetch_scalar(
                                 "SELECT SUM(COALESCE(solde_ouverture - solde_attendu, 0) + COALESCE(solde_reporte -"
                                 " solde_theorique_fermeture, 0)) FROM sessions_caisse")
                               .reel() +
                           db.fetch_scalar(
                                 "SELECT SUM(CASE type_mouvement WHEN 'ENTREE' THEN montant ELSE -montant END)"
                                 " FROM mouvements_caisse WHERE a_la_main = 1")
                               .reel();
    // Sums of doubles leave tiny remainders; they are cut here, before balances are compared or
    // shown.
    for (auto& [mode, solde] : soldes) solde = arrondi(solde, 4);
    return soldes;
}

/// What moved from that morning on, by mode.
std::map<std::string, double> mouvements_depuis(DatabaseWorker& db, const std::string& jour) {
    // Has to count by the same rules as `soldes`: portefeuilles subtracts one from the other, so a
    // kind of money known to one alone would falsify past balances.
    std::map<std::string, double> mouvements;
    const auto ajouter = [&](const std::string& sql, const Params& valeurs) {
        for (const Row& r : db.fetch_all(sql, valeurs)) mouvements[r.texte("mode")] += r.reel("montant");
    };
    ajouter(
        "SELECT mode_paiement_code AS mode, SUM(CASE sens WHEN ? THEN montant ELSE -montant END) AS montant FROM reglements WHERE"
        " date_reglement >= ? AND statut NOT IN ('ANNULE', 'REFUSE') GROUP BY mode_paiement_code",
        {reglements_model::SENS_ENTREE, jour});
    // Tickets are filtered directly here, by their own date; an invoiced one is left to the
    // payments of its invoice, as in `soldes`.
    ajouter(
        "SELECT p.mode_paiement_code AS mode, SUM(p.montant) AS montant FROM paiements_tickets_pos p JOIN tickets_pos t ON"
        " t.id = p.ticket_id WHERE t.date_ticket >= ? AND t.statut = 'VALIDE' AND t.facture_numero IS NULL"
        " GROUP BY p.mode_paiement_code",
        {jour});
    const std::string especes = code_especes(db);
    // The opening difference is dated by the opening and the closing one by the closing, or by the
    // opening when there is no closing date. A session opened on the 3rd and closed on the 4th
    // gives only its closing difference from the 4th on. Opened with 95 where 100 was expected, it
    // counts for -5; a null on either side counts for 0.
    for (const char* sql :
         {"SELECT SUM(COALESCE(solde_ouverture - solde_attendu, 0)) FROM sessions_caisse WHERE date_ouverture >= ?",
          "SELECT SUM(COALESCE(solde_reporte - solde_theorique_fermeture, 0)) FROM sessions_caisse WHERE"
          " COALESCE(date_fermeture, date_ouverture) >= ?",
          "SELECT SUM(CASE type_mouvement WHEN 'ENTREE' THEN montant ELSE -montant END) FROM mouvements_caisse WHERE"
          " a_la_main = 1 AND date_mouvement >= ?"})
        mouvements[especes] += db.fetch_scalar(sql, {jour}).reel();
    return mouvements;
}

// The balance comes from the caller, so that a list of wallets can be read without adding anything
// up. A mode without a value in est_actif counts as active.
Portefeuille lire(const Row& mode, double solde) {
    return {.id = mode.entier("id"),
            .code = mode.texte("code"),
            .libelle = mode.texte("libelle"),
            .type_paiement = mode.texte("type_paiement"),
            .est_actif = mode.entier("est_actif", 1) != 0,
            .solde = solde};
}

}  // namespace

// For callers that need names and not amounts: `solde` is 0 here whatever the wallet holds, so it
// must not be used for a check.
std::vector<Portefeuille> sans_soldes(DatabaseWorker& db, bool avec_inactifs) {
    std::vector<Portefeuille> tous;
    for (const Row& mode : db.table("modes_paiement").where_raw(tiers_model::EST_ARGENT).order_by("id").get())
        if (avec_inactifs || mode.entier("est_actif", 1)) tous.push_back(lire(mode, 0));
    // Cash first, then mobile money, then the others, by name whatever the case. The sort is
    // stable: wallets of the same name stay in the order of their id.
    std::ranges::stable_sort(tous, {}, [](const Portefeuille& p) {
        return std::pair(p.est_especes() ? 0 : p.type_paiement == "MOBILE_MONEY" ? 1 : 2, minuscules(p.libelle));
    });
    return tous;
}

// A past balance is found backwards, from the present one less what moved since. With 1000 now and
// 300 received after the evening of `au`, it gives 700.
std::vector<Portefeuille> portefeuilles(DatabaseWorker& db, bool avec_inactifs, std::string_view au) {
    auto totaux = soldes(db);
    // The day `au` counts in full, so what is taken off starts the next morning. When `au` can't
    // be read as a date, the balances stay those of now.
    if (const auto soir = Date::lire(au))
        for (const auto& [mode, montant] : mouvements_depuis(db, soir->plus_jours(1).texte()))
            totaux[mode] = arrondi(totaux[mode] - montant, 4);
    auto tous = sans_soldes(db, avec_inactifs);
    // A wallet that has never moved is not in the map, and gets 0 from this access.
    for (Portefeuille& p : tous) p.solde = totaux[p.code];
    return tous;
}

// Finds inactive wallets too, which activer_portefeuille needs to bring one back. A mode that
// isn't money is refused like an unknown code.
Portefeuille portefeuille(DatabaseWorker& db, std::string_view code) {
    const auto mode = db.table("modes_paiement").where("code", "=", rogner(code)).where_raw(tiers_model::EST_ARGENT).first();
    if (!mode) throw ErreurMetier::saisie(tr("Portefeuille introuvable."), "mode_code", "inconnu");
    return lire(*mode, solde(db, mode->texte("code")));
}

// The code is compared as it is, without trimming; portefeuille passes the one stored in the row.
// A code without movements gives 0.
double solde(DatabaseWorker& db, std::string_view code) {
    return soldes(db, code)[std::string(code)];
}

// Counts rows whatever their status: a cancelled payment is still a trace, and is enough to refuse
// a starting balance or a deletion. Drawer differences are not counted.
std::int64_t nombre_mouvements(DatabaseWorker& db, std::string_view code) {
    return db.table("reglements").where("mode_paiement_code", "=", code).count() +
           db.table("paiements_tickets_pos").where("mode_paiement_code", "=", code).count();
}

// Money moves ----------------------------------------------------------------------------------------------------------

namespace {

// What sets apart the one-sided operations that share `mouvoir`. A transfer has two sides and
// builds its own.
struct Nature {
    const char *code, *libelle, *sens;
};
// Constants can't depend on the language in use, so the labels are only marked here and go through
// tr when a movement is made.
constexpr Nature APPORT{"APPORT", a_traduire("Apport du propriétaire"), reglements_model::SENS_ENTREE},
    RETRAIT{"RETRAIT", a_traduire("Retrait du propriétaire"), reglements_model::SENS_SORTIE},
    OUVERTURE{"OUVERTURE", a_traduire("Solde de départ"), reglements_model::SENS_ENTREE};

// One payment to be written; a transfer takes two. `numero` stays empty until it is reserved, and
// the balance in `portefeuille` is the one read before the block, good for an early refusal but
// not for the final check.
struct Mouvement {
    std::string numero, nature, sens;
    Portefeuille portefeuille;
    double montant = 0;
    std::string libelle, note, auteur = {};

    bool entree() const { return sens == reglements_model::SENS_ENTREE; }
};

/// In coins that exist.
double lire_montant(DatabaseWorker& db, double montant) {
    // NaN would pass the test below, since it compares false with everything, so what isn't finite
    // becomes 0 first. The test comes after rounding: where the smallest coin is 1, 0.4 becomes 0
    // and is refused.
    const double arrondie = std::isfinite(montant) ? Devise(db).arrondir(montant) : 0;
    if (arrondie <= 0) throw ErreurMetier::saisie(tr("Le montant doit être supérieur à zéro."), "montant", "positif");
    return arrondie;
}

// The length is that of the trimmed text, in characters: 2000 are accepted, 2001 refused.
std::string lire_note(std::string_view note) {
    if (nb_caracteres(rogner(note)) > 2000) throw ErreurMetier::saisie(tr("La note est trop longue."), "note", "long");
    return std::string(rogner(note));
}

// Trimming removes the space left when the first or last name is missing. When both are, the login
// stands in.
std::string auteur() {
    const Row user = rbac().user();
    const std::string nom = user.texte("prenom") + " " + user.texte("nom"), propre(rogner(nom));
    return propre.empty() ? rbac().current_login() : propre;
}

// Belongs in a block, since the payment and its nature are two rows that must exist together.
// `sens` is given because the type AUTRE doesn't imply one, and montant_disponible is 0 because
// this money has no invoice to settle.
void ecrire(DatabaseWorker& db, const Mouvement& m) {
    reglements_service::ecrire(db,
                               {{"numero", m.numero},
                                {"type_reglement", "AUTRE"},
                                {"sens", m.sens},
                                {"tiers_nom", m.auteur},
                                {"mode_paiement_code", m.portefeuille.code},
                                {"montant", m.montant},
                                {"montant_disponible", 0},
                                {"statut", "ENCAISSE"},
                                {"notes", m.note.empty() ? m.libelle : m.libelle + " — " + m.note}},
                               {.libelle = m.libelle, .categorie = m.nature});
    // This row is what est_mouvement and autre_moitie look up; without it the payment would pass
    // for any other of type AUTRE.
    db.insert("operations_tresorerie", {{"reglement_numero", m.numero}, {"nature", m.nature}});
}

void annoncer(const Mouvement& m) {
    action("Trésorerie %s : %s %s (%s)", {m.numero, m.nature, nombre_en_texte(m.montant), m.portefeuille.code});
}

/// Nobody else takes money out of a wallet until the end of the block. By its key: payments that only name it go on.
void tenir(DatabaseWorker& db, const Portefeuille& portefeuille) {
    db.tenir("modes_paiement", "libelle", "id = ?", {portefeuille.id});
}

// Everything that can be refused without holding anything is read and checked first, so that such
// a refusal uses up no number.
std::string mouvoir(DatabaseWorker& db, const Nature& nature, std::string_view mode_code, double montant, std::string_view note) {
    const Acte acte = reglements_service::exiger_droit(reglements_service::RESSOURCE, "CREATE");
    Mouvement m{.numero = {},
                .nature = nature.code,
                .sens = nature.sens,
                .portefeuille = portefeuille(db, mode_code),
                .montant = lire_montant(db, montant),
                .libelle = tr(nature.libelle),
                .note = lire_note(note),
                .auteur = auteur()};
    // An early answer from the balance just read. It may have changed by the time the block
    // starts, hence the second check there.
    if (!m.entree()) exiger_solde(m.portefeuille, m.montant);
    m.numero = reglements_service::reserver(db, m.sens);
    db.bloc_repris([&] {
        if (!m.entree()) retenir_solde(db, m.portefeuille, m.montant);
        ecrire(db, m);
    });
    // After the block, so that the journal doesn't announce an operation whose writing failed.
    annoncer(m);
    return m.numero;
}

}  // namespace

std::string apport(DatabaseWorker& db, std::string_view mode_code, double montant, std::string_view note) {
    return mouvoir(db, APPORT, mode_code, montant, note);
}

std::string retrait(DatabaseWorker& db, std::string_view mode_code, double montant, std::string_view note) {
    return mouvoir(db, RETRAIT, mode_code, montant, note);
}

// Possible only before the first movement, even a cancelled one. The code is trimmed for the
// count, which compares it as given. As `lire_montant` refuses zero and less, a starting balance
// is positive.
std::string solde_de_depart(DatabaseWorker& db, std::string_view mode_code, double montant) {
    const Acte acte = reglements_service::exiger_droit(reglements_service::RESSOURCE, "CREATE");
    if (nombre_mouvements(db, rogner(mode_code)))
        throw ErreurMetier(tr("Ce portefeuille a déjà des mouvements : son solde de départ ne se pose plus."));
    return mouvoir(db, OUVERTURE, mode_code, montant, {});
}

// Cash the business has that lies in no drawer: with 1000 in cash wallets and drawers of 300 and
// 200, it gives 500. It falls below zero when the drawers hold more than the wallets account for.
double hors_tiroirs(DatabaseWorker& db) {
    double especes = 0;
    for (const Row& mode : db.fetch_all("SELECT code FROM modes_paiement WHERE type_paiement = 'ESPECES'"))
        especes += solde(db, mode.texte("code"));
    for (const Row& caisse : db.fetch_all("SELECT id FROM caisses")) especes -= sessions_caisse::contenu(db, caisse["id"]);
    return arrondi(especes, 2);
}

// Holds the drawer before reading it, so it belongs in a block. True when that drawer has less
// than `montant` while cash outside the drawers isn't below zero: a drawer of 100, an amount of
// 150 and 0 outside give true. `montant` is not compared with the cash outside.
bool sort_d_ailleurs(DatabaseWorker& db, double montant) {
    caisse_service::tenir_tiroir(db);
    const auto caisse = caisse_service::tiroir(db);
    return caisse && sessions_caisse::contenu(db, caisse->cle()) < montant - DEMI_CENTIME && hors_tiroirs(db) >= -DEMI_CENTIME;
}

bool est_mouvement(DatabaseWorker& db, std::string_view reglement_numero) {
    return db.table("operations_tresorerie").where("reglement_numero", "=", reglement_numero).exists();
}

// transfert writes `lien` on both of its rows, so either number leads to the other. The one-sided
// operations leave it unset.
std::string autre_moitie(DatabaseWorker& db, std::string_view reglement_numero) {
    return db.fetch_scalar("SELECT lien FROM operations_tresorerie WHERE reglement_numero = ?", {reglement_numero}).texte();
}

// A question rather than a final refusal: it throws RefusDocument, and the same call passes once
// `accord` contains SOLDE_INSUFFISANT. It holds nothing, so the balance can still change after it.
void exiger_fonds(DatabaseWorker& db, std::string_view mode_code, double montant, const Accord& accord) {
    if (accord.constat || accord.malgre.contains(RefusDocument::SOLDE_INSUFFISANT)) return;
    const auto mode = db.table("modes_paiement").where("code", "=", mode_code).where_raw(tiers_model::EST_ARGENT).first();
    // A mode that is unknown or isn't money has no balance to run short of: nothing is asked.
    if (!mode) return;
    const auto caisse = mode->texte("type_paiement") == "ESPECES" ? caisse_service::tiroir(db) : std::nullopt;
    // For cash, the drawer in use is the limit when there is one; without a drawer, cash is judged
    // by the balance of its wallet like the others.
    const double tenu = caisse ? sessions_caisse::contenu(db, caisse->cle()) : solde(db, mode_code);
    const Devise devise(db);
    // Cash may come whole from the drawer or whole from outside, but the two are not added. With
    // 100 in the drawer and 500 outside, 300 passes, while 550 is asked about although there are
    // 600 in all.
    if (!devise.depasse(montant, tenu) || (caisse && !devise.depasse(montant, hors_tiroirs(db)))) return;
    std::string message = caisse ? tr("Il n'y a que {solde} dans la caisse « {libelle} ».",
                                      {{"solde", affichage::montant(tenu)}, {"libelle", caisse->texte("libelle")}})
                                 : tr("Il n'y a que {solde} dans « {libelle} ».",
                                      {{"solde", affichage::montant(tenu)}, {"libelle", (*mode)["libelle"]}});
    std::vector<std::string> autres;
    // Adds up all wallets, which is acceptable here because the payment is already being
    // questioned. Amounts too small to count in this currency are not offered.
    for (const Portefeuille& p : portefeuilles(db))
        if (p.code != mode_code && p.solde > 0 && !devise.rien(p.solde))
            autres.push_back("« " + p.libelle + " » : " + affichage::montant(p.solde));
    if (!autres.empty()) message += "\n\n" + tr("Ailleurs : {portefeuilles}.", {{"portefeuilles", joindre(autres, ", ")}});
    // What a company had before it came here, as long as nobody has told it.
    if (!db.table("operations_tresorerie").where_in("nature", {OUVERTURE.code, APPORT.code}).exists())
        message += "\n\n" + tr("De l'argent que le logiciel ne connaît pas encore ? Paiements reçus ▸ Transfert l'ajoute.");
    throw RefusDocument(RefusDocument::SOLDE_INSUFFISANT, message);
}

// Judges by the balance carried in `portefeuille` and reads nothing, so it is worth what that
// reading is worth. Unlike `exiger_fonds`, no agreement lifts it. The margin keeps a rounding
// remainder from refusing the exact balance.
void exiger_solde(const Portefeuille& portefeuille, double montant) {
    if (montant > portefeuille.solde + DEMI_CENTIME)
        throw ErreurMetier(tr("Il n'y a que {solde} dans « {libelle} ».",
                              {{"solde", affichage::montant(portefeuille.solde)}, {"libelle", portefeuille.libelle}}));
}

// To be called inside a block, which keeps what is held until its end. Of two withdrawals of 80
// from a wallet of 100, the second waits, reads 20 and is refused. The drawer is held before the
// wallet, in the same order as in transfert, so that they don't block each other.
void retenir_solde(DatabaseWorker& db, const Portefeuille& portefeuille, double montant) {
    if (portefeuille.est_especes()) caisse_service::tenir_tiroir(db);
    tenir(db, portefeuille);  // before its balance is read
    Portefeuille actuel = portefeuille;
    actuel.solde = solde(db, portefeuille.code);
    exiger_solde(actuel, montant);
}

// Writes a payment out of `de` and one into `vers`, and the fee as an expense of `de`.
// Transferring 1000 with a fee of 20 takes 1020 from the source and brings 1000 to the target.
Transfert transfert(DatabaseWorker& db, std::string_view de, std::string_view vers, double montant, std::string_view note,
                    double frais) {
    const Acte acte = reglements_service::exiger_droit(reglements_service::RESSOURCE, "CREATE");
    if (rogner(de) == rogner(vers))
        throw ErreurMetier::saisie(tr("Choisissez deux portefeuilles différents."), "vers", "identique");
    const Portefeuille source = portefeuille(db, de), cible = portefeuille(db, vers);
    Mouvement sortie{.numero = {},
                     .nature = "TRANSFERT",
                     .sens = reglements_model::SENS_SORTIE,
                     .portefeuille = source,
                     .montant = lire_montant(db, montant),
                     .libelle = tr("Transfert {de} → {vers}", {{"de", source.libelle}, {"vers", cible.libelle}}),
                     .note = lire_note(note)};
    // A fee of zero or less means no fee. A positive one must survive rounding to real coins, else
    // it is refused like any amount.
    frais = arrondi(frais, 4) > 0 ? lire_montant(db, frais) : 0;
    const double total = arrondi(sortie.montant + frais, 4);
    // The source pays both the amount and the fee, so they are checked together: each could fit
    // alone and not their sum.
    exiger_solde(source, total);
    depenses_service::Depense depense{.categorie_code = depenses_service::CATEGORIE_FRAIS,
                                      .montant = frais,
                                      .mode_code = source.code,
                                      .libelle = tr("Frais du transfert")};
    // Checked before any number is reserved and before the block, where a refusal would come late.
    if (frais > 0) depenses_service::verifier(db, depense);

    sortie.numero = reglements_service::reserver(db, sortie.sens);
    // Copied once the outgoing side is complete, so that both share amount, label and note.
    // Direction, wallet and number must then be replaced, or the two payments would be the same.
    Mouvement entree = sortie;
    entree.sens = reglements_model::SENS_ENTREE;
    entree.portefeuille = cible;
    entree.numero = reglements_service::reserver(db, entree.sens);
    // The note refers to the outgoing payment, so it can't be written before that number is known.
    depense.note = depenses_service::note_frais(sortie.numero);
    const auto numeros = frais > 0 ? depenses_service::reserver(db) : depenses_service::Numeros();
    db.bloc_repris([&] {
        // The drawer goes before any wallet. When the source is the cash, `retenir_solde` sees to
        // it; here it is the target.
        if (cible.est_especes()) caisse_service::tenir_tiroir(db);
        if (cible.id < source.id) tenir(db, cible);  // in one order, or two transfers that cross would wait for each other
        retenir_solde(db, source, total);
        // If the target has the smaller id it is held already, and this changes nothing. Source 5
        // and target 2 give 2 then 5; source 2 and target 5 give 2 then 5 as well.
        tenir(db, cible);
        ecrire(db, sortie);
        ecrire(db, entree);
        // Each names the other, which has to exist first.
        for (const auto& [l_un, l_autre] : {std::pair(&sortie, &entree), std::pair(&entree, &sortie)})
            db.update("operations_tresorerie", {{"lien", l_autre->numero}}, "reglement_numero = ?", {l_un->numero});
        // In the same block as the two payments, so that a transfer is not saved without its fee,
        // nor the fee without it.
        if (frais > 0) depenses_service::enregistrer_dans_le_bloc(db, numeros, depense);
    });
    annoncer(sortie);
    annoncer(entree);
    return {.sortie = sortie.numero, .entree = entree.numero};
}

// Wallets --------------------------------------------------------------------------------------------------------------

const std::vector<const char*> TYPES_AJOUTABLES = {"MOBILE_MONEY", "VIREMENT", "AUTRE"};

namespace {

// The right to manage wallets, distinct from the one on payments that the operations above ask
// for. From here on the unqualified name means this one.
constexpr Ressource RESSOURCE = "modes_paiement";

std::string lire_libelle(std::string_view libelle) {
    const std::string propre(rogner(libelle));
    if (propre.empty()) throw ErreurMetier::saisie(tr("Donnez un nom au portefeuille."), "libelle", "requis");
    if (nb_caracteres(propre) > 100) throw ErreurMetier::saisie(tr("Le nom du portefeuille est trop long."), "libelle", "long");
    return propre;
}

// ESPECES is not in the list, so no wallet can be added as cash or turned into cash by this route.
void exiger_type(std::string_view type) {
    if (!std::ranges::count(TYPES_AJOUTABLES, type))
        throw ErreurMetier::saisie(tr("Nature de portefeuille inconnue."), "type", "inconnu");
}

// Reads the wallet again after writing, so that the caller gets the saved state with its balance.
// The code is the key and stays as it is: payments name the wallet by it.
Portefeuille ecrire(DatabaseWorker& db, const Portefeuille& p, const Row& valeurs) {
    db.update("modes_paiement", valeurs, "code = ?", {p.code});
    return portefeuille(db, p.code);
}

/// Whether a row anywhere names the wallet.
bool a_servi(DatabaseWorker& db, const std::string& code) {
    // Payments and tickets are counted there; the loop covers the other tables that name a wallet.
    // A new table with such a column has to be added, or a wallet it uses would look unused here.
    if (nombre_mouvements(db, code)) return true;
    for (const auto& [table, colonne] : {std::pair("clients", "mode_paiement_code"),
                                         {"fournisseurs", "mode_paiement_code"},
                                         {"entetes_documents", "mode_paiement_code"},
                                         {"depenses", "mode_paiement_code"},
                                         {"bulletins_paie", "mode_paiement_code"},
                                         {"mouvements_caisse", "mode_paiement"}})
        if (db.table(table).where(colonne, "=", code).exists()) return true;
    return false;
}

}  // namespace

// Adding a wallet that exists brings it back instead of creating a double. The name is compared
// first, whatever the case, then the code if one was given.
Portefeuille ajouter_portefeuille(DatabaseWorker& db, std::string_view libelle, std::string_view type_paiement,
                                  std::string_view code) {
    const Acte acte = reglements_service::exiger_droit(RESSOURCE, "CREATE");
    const std::string nom = lire_libelle(libelle), voulu(rogner(code));
    exiger_type(type_paiement);
    const auto modes = db.table("modes_paiement").order_by("id").get();
    auto connu = std::ranges::find(modes, minuscules(nom), [](const Row& mode) { return minuscules(mode.texte("libelle")); });
    if (connu == modes.end() && !voulu.empty())
        connu = std::ranges::find(modes, voulu, [](const Row& mode) { return mode.texte("code"); });
    // Only est_actif changes: the wallet found keeps its own name, code and type, even if others
    // were asked for. If the match is a mode that isn't money, portefeuille refuses it.
    if (connu != modes.end()) return ecrire(db, portefeuille(db, connu->texte("code")), {{"est_actif", 1}});

    const std::string nouveau = generateur_codes::generer_code_liste(db, "modes_paiement", voulu.empty() ? nom : voulu, 16, 2);
    BaseModel mode(db, MODES_PAIEMENT, {{"code", nouveau}, {"libelle", nom}, {"type_paiement", type_paiement}});
    // save reports a failure by its result, so without this line a wallet that wasn't saved would
    // go unnoticed until the reading below.
    if (!mode.save()) throw mode.erreur();
    return portefeuille(db, nouveau);
}

Portefeuille renommer_portefeuille(DatabaseWorker& db, std::string_view code, std::string_view libelle) {
    const Acte acte = reglements_service::exiger_droit(RESSOURCE, "UPDATE");
    const std::string nom = lire_libelle(libelle);
    // Past payments need no change, as they hold the code and not the name.
    return ecrire(db, portefeuille(db, code), {{"libelle", nom}});
}

Portefeuille activer_portefeuille(DatabaseWorker& db, std::string_view code, bool actif) {
    const Acte acte = reglements_service::exiger_droit(RESSOURCE, "UPDATE");
    const Portefeuille p = portefeuille(db, code);
    // Cash can be activated but not deactivated, since drawers go on changing it.
    if (p.est_especes() && !actif) throw ErreurMetier(tr("Les espèces ne se désactivent pas."));
    return ecrire(db, p, {{"est_actif", actif}});
}

Portefeuille changer_type_portefeuille(DatabaseWorker& db, std::string_view code, std::string_view type_paiement) {
    const Acte acte = reglements_service::exiger_droit(RESSOURCE, "UPDATE");
    const Portefeuille p = portefeuille(db, code);
    // Cash is found by its type, in `code_especes` and hors_tiroirs: with another type, its
    // drawers would no longer be matched with it.
    if (p.est_especes()) throw ErreurMetier(tr("Les espèces gardent leur nature."));
    exiger_type(type_paiement);
    return ecrire(db, p, {{"type_paiement", type_paiement}});
}

// Two barriers: a search for rows that name the wallet, which gives a clear refusal, then the
// database's own references, which catch a row added between that search and the deletion.
void supprimer_portefeuille(DatabaseWorker& db, std::string_view code) {
    const Acte acte = reglements_service::exiger_droit(RESSOURCE, "DELETE");
    const Portefeuille p = portefeuille(db, code);
    if (p.est_especes()) throw ErreurMetier(tr("Les espèces ne se suppriment pas."));
    const auto refuser = [&] {
        throw ErreurMetier(tr("« {libelle} » a déjà servi : il ne se supprime pas, désactivez-le.", {{"libelle", p.libelle}}));
    };
    if (a_servi(db, p.code)) refuser();
    try {
        db.delete_from("modes_paiement", "code = ?", {p.code});
    } catch (const ErreurBase& e) {
        // Only a broken reference means that the wallet is in use; any other database error goes
        // up unchanged.
        if (e.genre != ErreurBase::REFERENCE) throw;
        refuser();  // another station has just used it
    }
}

}  // namespace tresorerie_service

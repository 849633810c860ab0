/*
 * Makes the numbers of each sequence from its row in `parametres_numerotation`: prefix, period,
 * value filled with zeros, suffix. chercher() works out a candidate without writing anything;
 * suivant() takes it by a conditional update and searches again when that changes no row, while
 * apercu() only shows it. The row also keeps the moment of its last number, and comparing periods
 * with that moment tells when a yearly or monthly sequence starts over. poursuivre() carries
 * values and moments into a restored base by the same comparison.
 */
#include "services/societe/numerotation.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/version.h"
#include "db/acte_libre.h"
#include "db/avec_la_suite.h"
#include "db/query_builder.h"
#include "modules/types_documents.h"
#include "utils/langues.h"

#include <algorithm>

namespace numerotation {

namespace {

/// Where the numbers of a sequence stand. Those of entries and inventories are no key anywhere.
struct Cible {
    const char *code_type, *table, *colonne;
};
constexpr Cible CIBLES[] = {
    {"RGL", "reglements", "numero"},
    {"RGF", "reglements", "numero"},
    {"DEPENSE", "depenses", "numero"},
    {"SESSION_CAISSE", "sessions_caisse", "numero"},
    {"TICKET_POS", "tickets_pos", "numero"},
    {"BULLETIN_PAIE", "bulletins_paie", "numero"},
    {"ABONNEMENT", "abonnements", "numero"},
    {"PROJET", "projets", "code"},
    {"ECRITURE_COMPTABLE", "ecritures_comptables", "numero_piece"},
    {"MVT_ENTREE", "mouvements_stock", "numero"},
    {"MVT_SORTIE", "mouvements_stock", "numero"},
    {"MVT_TRANSFERT", "mouvements_stock", "numero"},
};

// Commercial types share one table and aren't listed above. A null answer means that no table is
// known: no number then counts as taken, and a new period begins at 1.
const Cible* cible(std::string_view code_type) {
    static constexpr Cible PIECES = {"", "entetes_documents", "numero"};
    if (types_documents::est_commercial(code_type)) return &PIECES;
    const auto* trouvee = std::ranges::find(CIBLES, code_type, [](const Cible& c) { return std::string_view(c.code_type); });
    return trouvee == std::end(CIBLES) ? nullptr : trouvee;
}

bool est_pris(DatabaseWorker& db, std::string_view code_type, const std::string& numero) {
    const Cible* ou = cible(code_type);
    return ou && db.table(ou->table).where(ou->colonne, "=", numero).exists();
}

/// The highest value among the numbers that begin with `debut`.
std::int64_t plus_haute(DatabaseWorker& db, std::string_view code_type, const std::string& debut) {
    const Cible* ou = cible(code_type);
    if (!ou) return 0;
    const std::string colonne = ou->colonne;
    // The bounds keep the numbers whose next character is a digit, since ':' follows '9' in ASCII.
    // MAX compares text, which follows the values as long as they are filled to the same width.
    const std::string numero = db.table(ou->table)
                                   .select("MAX(" + colonne + ") AS numero")
                                   .where(colonne, ">=", debut + "0")
                                   .where(colonne, "<", debut + ":")  // what follows the digits
                                   .first()
                                   .value_or(Row())
                                   .texte("numero");
    // Without a row `numero` is empty, and substr() would throw on a start beyond its end; hence
    // the min. The digits are then read up to the suffix: after "FAV-2026-", "FAV-2026-000041/A"
    // gives 41.
    const std::string valeur = numero.substr(std::min(numero.size(), debut.size()));
    return lire_entier(valeur.substr(0, valeur.find_first_not_of("0123456789"))).value_or(0);
}

/// The part of a number that tells when: "2026-", "202606-" or nothing.
std::string periode(const Row& sequence, std::string_view instant) {
    // The month wins when both resets are on: "2026-06-15" gives "202606-", else "2026-". The
    // results of one sequence sort as text in the order of time. The moment must not be empty for
    // a monthly sequence, as substr() would throw; callers test it first.
    const std::string annee(instant.substr(0, 4));
    if (sequence.vrai("reinitialiser_mois")) return annee + std::string(instant.substr(5, 2)) + "-";
    return sequence.vrai("reinitialiser_annee") ? annee + "-" : "";
}

/// Whether a clock that was wrong left this moment behind: it lies more than a day after the present one.
bool est_futur(const std::string& instant, const std::string& horloge) {
    const auto jour = Date::lire(instant), present = Date::lire(horloge);
    // Whole days are compared: against a clock on 3 January, a last number of 4 January is not in
    // the future, one of 5 January is. A clock that itself stands before PREMIER_JOUR can't judge.
    return jour && present && horloge >= PREMIER_JOUR && *jour - *present > 1;
}

// Length of a day without its time, by which a day that was named is told from a moment of a
// clock.
constexpr std::size_t JOUR = std::string_view("2026-12-31").size();

struct Prochain {
    std::int64_t valeur;
    std::string instant, numero;
    Row sequence;  // as it stood
};

/// The number after the last one; the next that its table does not hold, when it has to be `libre`.
Prochain chercher(DatabaseWorker& db, std::string_view code_type, const std::string& instant, bool libre) {
    const auto sequence = db.fetch_one(question(db, code_type));
    if (!sequence) {
        std::vector<std::string> codes;
        for (const Row& s : db.table("parametres_numerotation").order_by("code_type").get())
            codes.push_back(s.texte("code_type"));
        throw NumerotationError(
            tr("Type de pièce non configuré : '{code_type}'.\nTypes disponibles : {codes}\n"
               "Vérifiez la table parametres_numerotation.",
               {{"code_type", code_type}, {"codes", codes.empty() ? tr("(aucun)") : joindre(codes, ", ")}}));
    }
    // A sequence never goes back in time: the number follows the last one when the clock is a little behind.
    const std::string horloge = instant.empty() ? db.maintenant_serveur() : instant,
                      dernier = sequence->texte("date_modification");
    const bool date_connue = Date::lire(dernier).has_value(), jour_nomme = instant.size() == JOUR;
    // Two cases let the sequence go back: a last moment that lies in the future, or a named day of
    // an earlier period. After a number of 2026-01-05, the day "2025-12-31" returns to 2025 in a
    // yearly sequence, while the moment "2025-12-31 23:59:58" stays in 2026 with the last number.
    const bool futur =
        est_futur(dernier, horloge) || (jour_nomme && date_connue && periode(*sequence, instant) < periode(*sequence, dernier));
    Prochain p{.valeur = sequence->entier("derniere_valeur") + 1,
               .instant = date_connue && !futur ? std::max(dernier, horloge) : horloge,
               .numero = {},
               .sequence = *sequence};
    const std::string segment = periode(*sequence, p.instant);
    // In another period the value comes from the table and not from 1, since that period may
    // already have numbers: back in 2025 with "FAV-2025-000311" as the highest, it is 312. Without
    // a known date the stored value simply goes on.
    if (date_connue && segment != periode(*sequence, dernier))
        p.valeur = plus_haute(db, code_type, sequence->texte("prefixe") + segment) + 1;

    const std::int64_t longueur = sequence->entier("longueur_sequence");
    // A width of zero or less means 6 digits, and more than 20 is cut to 20.
    const auto chiffres = static_cast<std::size_t>(longueur > 0 ? std::min<std::int64_t>(longueur, 20) : 6);
    // Without `libre` the first candidate is returned unchecked; with it, each taken number costs
    // one query and one step.
    for (;; ++p.valeur) {
        p.numero =
            sequence->texte("prefixe") + segment + avec_zeros(std::to_string(p.valeur), chiffres) + sequence->texte("suffixe");
        if (!libre || !est_pris(db, code_type, p.numero)) return p;
    }
}

}  // namespace

Question question(DatabaseWorker& db, std::string_view code_type) {
    return db.table("parametres_numerotation").where("code_type", "=", code_type).limit(1).question();
}

std::string suivant(DatabaseWorker& db, std::string_view code_type, const std::string& instant) {
    const ActeLibre acte;  // a number alone is nothing
    // Inside a transaction, a rollback would take the reservation back with the rest.
    if (db.in_transaction())
        throw NumerotationError(tr("Numérotation appelée dans une transaction ouverte : le numéro doit être réservé avant."));
    const AvecLaSuite suite(db);
    // Taken if nobody has the number, nor another station one since the sequence was read; else it begins again.
    for (bool libre = false;; libre = true) {
        const Prochain p = chercher(db, code_type, instant, libre);
        std::string condition = "id = ? AND derniere_valeur = ?";
        // The old value in the condition settles races: two stations read 41 and both propose 42;
        // the first update passes, the second finds 42 in place of 41, changes nothing, and its
        // station searches again from there.
        Params valeurs = {p.sequence["id"], p.sequence["derniere_valeur"]};
        if (const Cible* ou = cible(code_type)) {
            condition += std::string(" AND NOT EXISTS (SELECT 1 FROM ") + ou->table + " WHERE " + ou->colonne + " = ?)";
            valeurs.emplace_back(p.numero);
        }
        if (db.update("parametres_numerotation", {{"derniere_valeur", p.valeur}, {"date_modification", p.instant}}, condition,
                      valeurs))
            return p.numero;
    }
}

std::string apercu(DatabaseWorker& db, std::string_view code_type, const std::string& instant) {
    // No update will verify this candidate, so it is checked against the table from the start.
    return chercher(db, code_type, instant, true).numero;
}

std::string prefixe_pris(DatabaseWorker& db, const Value& sequence, std::string_view prefixe) {
    // The sequence's own row is passed over, so it may keep its prefix. Both sides go through
    // plier() before they are compared, and two empty prefixes count as the same.
    for (const Row& autre : db.fetch_all("SELECT id, libelle, prefixe FROM parametres_numerotation"))
        if (autre["id"] != sequence && plier(autre.texte("prefixe")) == plier(prefixe))
            return tr("Ce préfixe est déjà celui de « {libelle} ».", {{"libelle", autre["libelle"]}});
    return {};
}

std::vector<Row> lire(DatabaseWorker& db) {
    return db.fetch_all("SELECT * FROM parametres_numerotation");
}

void poursuivre(DatabaseWorker& db, const std::vector<Row>& donnes) {
    const ActeLibre acte;
    for (const Row& reprise : lire(db)) {
        // Sequences are matched by code, not by id, which may differ between the two bases. One
        // that the replaced base didn't have keeps the values of the backup.
        const auto donne = std::ranges::find(donnes, reprise["code_type"], [](const Row& s) { return s["code_type"]; });
        if (donne == donnes.end()) continue;
        const std::string avant = donne->texte("date_modification"), ici = reprise.texte("date_modification");
        // The empty dates are tested first, because periode() can't take them; they count as the
        // same period.
        const bool meme_periode = avant.empty() || ici.empty() || periode(reprise, avant) == periode(reprise, ici);
        const std::int64_t valeur = donne->entier("derniere_valeur"), a_elle = reprise.entier("derniere_valeur");
        // Within one period the higher value wins. Across periods the later moment does, even with
        // a lower value: a yearly sequence at 900 in December 2025 in the backup and at 12 in
        // February 2026 in the replaced base goes on from 12.
        if (meme_periode ? valeur > a_elle : avant > ici)
            db.update("parametres_numerotation", {{"derniere_valeur", valeur}, {"date_modification", std::max(avant, ici)}},
                      "id = ?", {reprise["id"]});
    }
}

}  // namespace numerotation

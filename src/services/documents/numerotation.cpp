/*
 * Gives out the numbers of documents and other records from one row of parametres_numerotation for
 * each type. chercher works out the next free number without writing; suivant runs it in a block
 * of its own and stores the result, and apercu only shows it. The stored value and date together
 * decide whether the count goes on or starts again at 1 for a new year or month.
 */
#include "services/documents/numerotation.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "services/documents/types_documents.h"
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
    {"MVT_ENTREE", "mouvements_stock", "numero"},
    {"MVT_SORTIE", "mouvements_stock", "numero"},
    {"MVT_TRANSFERT", "mouvements_stock", "numero"},
};

// Commercial types are looked up in entetes_documents, the others through CIBLES. A type found in
// neither counts as free, so its numbers come from the counter alone.
bool est_pris(DatabaseWorker& db, std::string_view code_type, const std::string& numero) {
    if (types_documents::est_commercial(code_type)) return db.table("entetes_documents").where("numero", "=", numero).exists();
    const auto* cible = std::ranges::find(CIBLES, code_type, [](const Cible& c) { return std::string_view(c.code_type); });
    return cible != std::end(CIBLES) && db.table(cible->table).where(cible->colonne, "=", numero).exists();
}

/// The part of a number that tells when: "2026-", "202606-" or nothing.
std::string periode(const Row& sequence, std::string_view instant) {
    const std::string annee(instant.substr(0, 4));
    // The month wins when both resets are set, and its segment holds the year too. The instant
    // must begin as YYYY-MM, since the digits are cut out by position.
    if (sequence.vrai("reinitialiser_mois")) return annee + std::string(instant.substr(5, 2)) + "-";
    return sequence.vrai("reinitialiser_annee") ? annee + "-" : "";
}

struct Prochain {
    std::int64_t valeur;
    std::string instant, numero;
};

Prochain chercher(DatabaseWorker& db, std::string_view code_type, const std::string& horloge) {
    const auto sequence = db.table("parametres_numerotation").where("code_type", "=", code_type).first();
    if (!sequence) {
        std::vector<std::string> codes;
        for (const Row& s : db.table("parametres_numerotation").order_by("code_type").get())
            codes.push_back(s.texte("code_type"));
        throw NumerotationError(
            tr("Type de pièce non configuré : '{code_type}'.\nTypes disponibles : {codes}\n"
               "Vérifiez la table parametres_numerotation.",
               {{"code_type", code_type}, {"codes", codes.empty() ? tr("(aucun)") : joindre(codes, ", ")}}));
    }
    // A sequence never goes back in time: the number follows the last one when this station's clock is behind.
    const std::string dernier = sequence->texte("date_modification");
    // Without a readable last date the clock is used and the count goes on. Otherwise the later of
    // the two is kept by comparing text, which needs both in the same year-first format.
    const bool date_connue = Date::lire(dernier).has_value();
    Prochain p{.valeur = sequence->entier("derniere_valeur") + 1, .instant = date_connue ? std::max(dernier, horloge) : horloge};
    const std::string segment = periode(*sequence, p.instant);
    // Both segments are empty when the sequence has no reset, so it then never starts again.
    if (date_connue && segment != periode(*sequence, dernier)) p.valeur = 1;

    const std::int64_t longueur = sequence->entier("longueur_sequence");
    // A length of zero or less means 6 digits, and more than 20 is cut to 20.
    const auto chiffres = static_cast<std::size_t>(longueur > 0 ? std::min<std::int64_t>(longueur, 20) : 6);
    // Numbers already in use are stepped over. With a last value of 41, 4 digits, a yearly reset
    // and the prefix F, F2026-0042 is tried first, then F2026-0043 if it is taken.
    for (;; ++p.valeur) {
        p.numero =
            sequence->texte("prefixe") + segment + avec_zeros(std::to_string(p.valeur), chiffres) + sequence->texte("suffixe");
        if (!est_pris(db, code_type, p.numero)) return p;
    }
}

}  // namespace

std::string suivant(DatabaseWorker& db, std::string_view code_type, const std::string& instant) {
    // The number must be settled before the caller's own work begins; if that work then fails, the
    // number is not given back and the sequence has a gap.
    if (db.in_transaction())
        throw NumerotationError(tr("Numérotation appelée dans une transaction ouverte : le numéro doit être réservé avant."));
    return db.bloc([&] {
        // A write takes the row before it is read, so that other stations wait for the new value.
        db.execute("UPDATE parametres_numerotation SET derniere_valeur = derniere_valeur WHERE code_type = ?", {code_type});
        const Prochain p = chercher(db, code_type, instant);
        // The value found is stored, not the old one plus 1, so that skipped numbers are not tried
        // again. The date stored is the one the number was built with, which may be ahead of this
        // station's clock.
        db.update("parametres_numerotation", {{"derniere_valeur", p.valeur}, {"date_modification", p.instant}}, "code_type = ?",
                  {code_type});
        return p.numero;
    });
}

// Reserves nothing: another station may take this number before suivant is called.
std::string apercu(DatabaseWorker& db, std::string_view code_type, const std::string& instant) {
    return chercher(db, code_type, instant).numero;
}

}  // namespace numerotation

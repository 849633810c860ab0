#pragma once
// The figures of the activity: the dashboard, the reports, the records, phones and the assistant read them here and nowhere else,
// so that one question has one answer.
//
//     for (const Row& r : indicateurs::ventes_par_client(db, {.periode = {"2026-01-01", "2026-03-31"}, .limite = 10})) …
//
// This header holds what they share; the figures themselves are in `indicateurs_ventes.h`, `indicateurs_echeances.h`,
// `indicateurs_periodes.h` and `indicateurs_gestion.h`. They only read, ask for no right and round nothing: who has no screen
// asks for the right and the module first. Rows have the columns that each function names; a rate without basis is null.
//
// Sales are invoices less returns and credit notes, and the tickets of the till that no invoice carries; purchases are invoices
// less returns (`documents_comptes.h`).

#include "base/dates.h"
#include "services/documents/documents_comptes.h"
#include "utils/langues.h"

#include <array>

namespace indicateurs {

using documents_comptes::Periode;

/// Said wherever a result is shown: it is no profit.
inline constexpr const char* CE_QU_EST_LE_RESULTAT = a_traduire("Ventes moins achats et dépenses, TTC, avant salaires");
/// Which expenses `d` are spent: neither a draft nor cancelled.
inline constexpr const char* DEPENSE_COMPTE = "d.statut NOT IN ('BROUILLON', 'ANNULE')";
/// What an article without family stands under.
inline constexpr const char* SANS_FAMILLE = "—";

/// The day given, else the server's, else that of this station. Never fails.
Date date_reference(DatabaseWorker& db, std::string_view valeur = {});
/// "2026-11", "2026-12" … up to the second day's month, whichever comes first; none when a day is missing.
std::vector<std::string> mois_entre(std::string_view debut, std::string_view fin);
/// A day as a number, 20260131, of which there may be hundreds of thousands: 0 for none. And back: null for 0.
std::int32_t en_jour(std::string_view date);
Value en_date(std::int32_t jour);
/// In %; nothing where `reference` is 0. A loss that shrinks is progress.
std::optional<double> evolution(double valeur, double reference);
/// `part` of `total` in %; null where there is none, or where more came back than was sold.
Value taux(double part, double total);

/// By how many days a due date has passed.
enum Tranche { NON_ECHU, DE_1_A_30, DE_31_A_60, DE_61_A_90, PLUS_DE_90 };
inline constexpr std::array<const char*, 5> TRANCHES = {"NON_ECHU", "1_30", "31_60", "61_90", "PLUS_90"};
/// A missing due date is the oldest.
Tranche tranche(std::string_view echeance, const Date& jour);

/// Of a client, a supplier or an article, month by month, in a table that has one column for each.
struct Mensuel {
    struct Cellule {
        double nombre = 0;   // of invoices, or the quantity of an article
        double montant = 0;  // without taxes
    };
    std::int64_t id = 0;  // of the party
    std::string code, libelle;
    std::map<std::string, Cellule> mois = {};  // "2026-03"
    Cellule total = {};
};

// What the filters of reports offer, by name -------------------------------------------------------------------------------

/// `sans_abonnement` leaves out those whose articles lists do not show.
std::vector<std::string> familles_articles(DatabaseWorker& db, bool sans_abonnement = false);
/// `code` and `libelle` of those that expenses bear, cancelled ones too.
std::vector<Row> categories_depenses_utilisees(DatabaseWorker& db);

}  // namespace indicateurs

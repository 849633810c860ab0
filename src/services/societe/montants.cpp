/*
 * Reads the company's decimals and currency symbol, and writes amounts with them through
 * `affichage`, either for one object or as the general setting.
 */
#include "services/societe/montants.h"

#include "modules/societe_model.h"
#include "utils/affichage.h"
#include "utils/journal.h"

// The row with the smallest id is the company's; nothing when the table is empty.
static std::optional<Row> societe_lue(DatabaseWorker& db) {
    return db.fetch_one("SELECT nb_decimales_montant, devise_symbole FROM parametres_societe ORDER BY id");
}

Montants::Montants(DatabaseWorker& db)
    : Montants(sans_echec("services.parametres.montants", Row(), [&] {
          const auto societe = societe_lue(db);
          // Until somebody saves one, it has what its sheet proposes.
          return societe ? *societe : Row(societe_model::parametres(db).valeurs()).mettre("nb_decimales_montant", 0);
      })) {}

// An empty row, as after a failed reading, means no decimals; a row that doesn't tell them means
// 2. Values outside 0 to 2 are brought back: 3 gives 2, -1 gives 0.
Montants::Montants(const Row& societe)
    : decimales_(
          static_cast<int>(std::clamp<std::int64_t>(societe.entier("nb_decimales_montant", societe.empty() ? 0 : 2), 0, 2))),
      devise_(societe.texte("devise_symbole")) {}

std::string Montants::operator()(double montant) const {
    return affichage::montant(montant, decimales_);
}

std::string Montants::avec_devise(double montant) const {
    return devise_.empty() ? (*this)(montant) : (*this)(montant) + affichage::INSECABLE + devise_;
}

std::optional<Montants> Montants::lire(DatabaseWorker& db) {
    const auto societe = societe_lue(db);
    return societe ? std::optional<Montants>(*societe) : std::nullopt;
}

void Montants::appliquer() const {
    affichage::regler(decimales_, devise_);
}

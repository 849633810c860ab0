/*
 * Settles the payment of a ticket: what was received, the change due and what stays in each mode.
 * `compter` has `reunir` clean and merge the payments, checks them against the total, then takes
 * the change out of the cash ones. The amount received is summed before that, so it still tells
 * what was handed over.
 */
#include "services/caisse/monnaie.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/devise.h"
#include "services/caisse/catalogue_pos.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace monnaie {

using tickets_service::Paiement;

namespace {

double somme(const std::vector<Gardee>& paiements, bool especes_seules = false) {
    double total = 0;
    for (const Gardee& p : paiements)
        if (p.especes || !especes_seules) total += p.montant;
    return arrondi(total, 2);
}

/// One a mode, in the order in which they came.
std::vector<Gardee> reunir(DatabaseWorker& db, const std::vector<Paiement>& paiements) {
    const auto modes = catalogue_pos::modes_paiement(db);
    std::vector<Gardee> reunis;
    for (const Paiement& p : paiements) {
        const double montant = std::isfinite(p.montant) ? arrondi(p.montant, 2) : 0;
        // Zero, negative and non-finite amounts are dropped before their mode is even looked up.
        if (montant <= 0) continue;
        const auto mode = std::ranges::find(modes, p.mode_code, &catalogue_pos::ModePaiement::code);
        if (mode == modes.end())
            throw ErreurMetier(tr("Mode de paiement « {code} » inconnu ou inactif.", {{"code", p.mode_code}}));
        auto meme = std::ranges::find(reunis, p.mode_code, &Gardee::mode_code);
        if (meme == reunis.end()) meme = reunis.insert(reunis.end(), Gardee{{.mode_code = p.mode_code}, mode->especes});
        meme->montant = arrondi(meme->montant + montant, 2);
        // The last reference that is not blank wins for the merged payment.
        if (const auto reference = rogner(p.reference); !reference.empty()) meme->reference = reference;
    }
    return reunis;
}

}  // namespace

Compte compter(DatabaseWorker& db, const std::vector<Paiement>& paiements, double total) {
    Compte e{.paiements = reunir(db, paiements)};
    e.recu = somme(e.paiements);
    // Half a cent of tolerance keeps a rounding remainder from refusing an exact payment.
    if (e.recu + DEMI_CENTIME < total)
        throw ErreurMetier(tr("Il manque {manque} : un ticket est payé comptant, en totalité.",
                              {{"manque", affichage::montant(total - e.recu)}}));
    e.rendu = arrondi(e.recu - total, 2);
    if (e.rendu > DEMI_CENTIME) {
        if (e.rendu > somme(e.paiements, true) + DEMI_CENTIME)
            throw ErreurMetier(
                tr("Le montant reçu hors espèces dépasse le total du ticket : la monnaie ne se rend que sur des "
                   "espèces."));
        // The check above ensures that cash covers the change. For a total of 45, a card payment
        // of 20 and 50 in cash make 70 received and 25 of change; 25 of the cash stays, and 20 +
        // 25 is 45 again.
        double reste = e.rendu;
        for (Gardee& p : e.paiements) {
            if (!p.especes) continue;
            const double part = std::min(reste, p.montant);
            p.montant = arrondi(p.montant - part, 2);
            reste = arrondi(reste - part, 2);
        }
    }
    // Cash given back whole leaves no payment of 0 behind.
    std::erase_if(e.paiements, [](const Gardee& p) { return p.montant <= 0; });
    return e;
}

}  // namespace monnaie

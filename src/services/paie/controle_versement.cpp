/*
 * Judges a salary payment against what a payslip or a month still owes, and lists the months that
 * could take what is too much. The base is only read. A payment that fits gives a default
 * Controle, its genre PASSE; otherwise `exces` holds the surplus and `cibles` the months proposed
 * for it.
 */
#include "services/paie/controle_versement.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "modules/devise.h"
#include "utils/mois.h"

#include <algorithm>

namespace controle_versement {

std::vector<Periode> mois_offerts() {
    std::vector<Periode> offerts;
    for (const Mois& mois : fenetre_mois()) {
        const auto [debut, fin] = bornes_mois(mois.annee, mois.mois);
        offerts.push_back({debut, fin});
    }
    return offerts;
}

// A day that cannot be read counts as today.
Periode mois_de(std::string_view jour) {
    const Date date = Date::lire(jour).value_or(Date::aujourdhui());
    const auto [debut, fin] = bornes_mois(date.annee, date.mois);
    return {debut, fin};
}

std::string nom_du_mois(const Periode& periode) {
    const auto debut = Date::lire(periode.debut);
    return debut ? libelle_mois(debut->annee, debut->mois) : periode.debut + " → " + periode.fin;
}

/// The months on which something is still due.
static std::vector<Situation> cibles(DatabaseWorker& db, std::string_view employe_code, std::string_view exclure,
                                     const std::function<bool(const Periode&)>& convient) {
    std::vector<Situation> dues;
    for (const Periode& mois : mois_offerts())
        if (convient(mois))
            if (Situation s = versements_service::situation(db, employe_code, mois, exclure); s.reste() > DEMI_CENTIME)
                dues.push_back(std::move(s));
    return dues;
}

Controle bulletin(DatabaseWorker& db, std::string_view employe_code, const Bulletin& bulletin, double montant,
                  std::string_view exclure) {
    // With 100 000 due and 120 000 paid, `exces` is 20 000.
    Controle c{.genre = Controle::BULLETIN_DEPASSE, .du = bulletin.solde(), .exces = arrondi(montant - bulletin.solde(), 2)};
    if (c.exces <= DEMI_CENTIME) return {};
    c.cibles = cibles(db, employe_code, exclure, [&](const Periode& p) { return p.debut > bulletin.periode.fin; });
    // A payslip that ends on 2026-08-15 yields 2026-08-16 to 2026-08-31; one that ends on the 31st
    // yields September. Only the period of this target is filled.
    if (c.cibles.empty()) {  // the rest of the month that follows
        const std::string lendemain = Date::lire(bulletin.periode.fin).value_or(Date::aujourdhui()).plus_jours(1).texte();
        c.cibles.push_back({.periode = {lendemain, mois_de(lendemain).fin}});
    }
    return c;
}

Controle avance(DatabaseWorker& db, std::string_view employe_code, const Periode& periode, double montant,
                std::string_view exclure) {
    Controle c{.situation = versements_service::situation(db, employe_code, periode, exclure)};
    const double reste = c.situation.reste();
    if (c.situation.net <= DEMI_CENTIME) return {};  // nothing to compare with
    if (reste > DEMI_CENTIME && montant <= reste + DEMI_CENTIME) return {};
    // With 40 000 left, paying 50 000 is PERIODE_DEPASSEE with 10 000 too much; with nothing left
    // it is PERIODE_SOLDEE and the whole 50 000 is too much.
    c.genre = reste > DEMI_CENTIME ? Controle::PERIODE_DEPASSEE : Controle::PERIODE_SOLDEE;
    c.du = std::max(reste, 0.0);
    c.exces = arrondi(montant - c.du, 2);
    // Earlier months are offered too, unlike in `bulletin`.
    c.cibles = cibles(db, employe_code, exclure, [&](const Periode& p) { return p != periode; });
    return c;
}

}  // namespace controle_versement

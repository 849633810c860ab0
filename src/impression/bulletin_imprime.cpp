/*
 * Gathers from the database what a payslip prints, already worded in the print language.
 * `charger_bulletin` reads the payslip, the company and the employee, then the lines, which also
 * add up the advances already deducted. The amount to pay out is worked out last because it needs
 * that sum. Missing details of the employee leave empty texts or codes instead of stopping the
 * print.
 */
#include "impression/bulletin_imprime.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/database_worker.h"
#include "impression/lettres.h"
#include "impression/pieces_pdf.h"
#include "impression/societe_imprimee.h"
#include "services/paie/versements_service.h"
#include "utils/langues.h"

namespace {

/// Stored as a code or as the word itself: both begin alike.
std::string situation_familiale(const std::string& stockee) {
    // Beginnings are compared with the text given by `plier`: "veu" covers both "veuf" and
    // "veuve". A situation that matches none is printed as it is stored.
    constexpr std::pair<std::string_view, const char*> SITUATIONS[] = {{"celibataire", a_traduire("Célibataire")},
                                                                       {"marie", a_traduire("Marié(e)")},
                                                                       {"divorce", a_traduire("Divorcé(e)")},
                                                                       {"veu", a_traduire("Veuf(ve)")}};
    const std::string pliee = plier(stockee);
    for (const auto& [debut, libelle] : SITUATIONS)
        if (pliee.starts_with(debut)) return tr_impression(libelle);
    return stockee;
}

std::string periode(const std::string& debut, const std::string& fin) {
    // With one date missing, the sum is simply the other one, and it is empty when both are.
    if (debut.empty() || fin.empty()) return debut + fin;
    return tr_impression("du {debut} au {fin}", {{"debut", debut}, {"fin", fin}});
}

BulletinImprime::Employe lire_employe(DatabaseWorker& db, const std::string& code, const std::string& fin) {
    // The code stands in for the name, so an employee who is no longer in the table still has
    // something to print.
    BulletinImprime::Employe employe{.code = code, .nom = code};
    // The LEFT JOINs keep an employee whose department or post is not in its table; the code is
    // then shown in place of the label.
    const auto e = db.fetch_one(
        "SELECT e.*, d.libelle AS departement, p.libelle AS poste FROM employes e"
        " LEFT JOIN departements d ON d.code = e.departement_code"
        " LEFT JOIN postes p ON p.code = e.poste_code WHERE e.code = ?",
        {code});
    if (!e) return employe;
    std::vector<std::string> noms;
    for (const char* colonne : {"civilite", "prenom", "nom"})
        if (!e->est_vide(colonne)) noms.emplace_back(rogner(e->texte(colonne)));
    if (!noms.empty()) employe.nom = joindre(noms, " ");
    employe.poste = e->est_vide("poste") ? e->texte("poste_code") : e->texte("poste");
    employe.departement = e->est_vide("departement") ? e->texte("departement_code") : e->texte("departement");
    employe.contrat = tr_impression(e->texte("type_contrat"));
    employe.embauche = fmt_date(e->texte("date_embauche"));
    // Counted up to the end of the pay period, so that a reprint gives the same figure; today is
    // used only when that date can't be read. Without a readable hiring date, the seniority stays
    // empty.
    if (const auto embauche = Date::lire(e->texte("date_embauche")))
        employe.anciennete = anciennete(*embauche, Date::lire(fin).value_or(Date::aujourdhui()));
    employe.situation_familiale = situation_familiale(e->texte("situation_familiale"));
    employe.numero_cnss = e->texte("numero_cnss");
    employe.numero_contribuable = e->texte("numero_contribuable");
    return employe;
}

}  // namespace

std::string anciennete(const Date& embauche, const Date& fin) {
    // A month counts only once its day is reached: from 15 January 2022 to 14 April 2024 is 24 + 3
    // - 1 = 26 months, hence "2 ans 2 mois".
    const int mois = (fin.annee - embauche.annee) * 12 + fin.mois - embauche.mois - (fin.jour < embauche.jour ? 1 : 0);
    if (mois < 0) return {};
    std::vector<std::string> morceaux;
    if (mois >= 24) morceaux.push_back(tr_impression("{n} ans", {{"n", mois / 12}}));
    if (mois >= 12 && mois < 24) morceaux.push_back(tr_impression("1 an"));
    // Months are left out when the years are whole, as in "2 ans" for 24, but under a year they
    // are written even at zero, so the text is not empty.
    if (mois % 12 || mois < 12) morceaux.push_back(tr_impression("{n} mois", {{"n", mois % 12}}));
    return joindre(morceaux, " ");
}

BulletinImprime charger_bulletin(DatabaseWorker& db, const std::string& numero) {
    const auto b = db.fetch_one("SELECT * FROM bulletins_paie WHERE numero = ?", {numero});
    if (!b) throw PieceIntrouvable(tr("Bulletin introuvable."));
    const std::string employe = b->texte("employe_code"), debut = b->texte("periode_debut"), fin = b->texte("periode_fin");

    // The payment date is filled in only for the status PAYE. The option for simplified pay is
    // read only when there are no employee contributions.
    BulletinImprime bulletin{.societe = lire_societe(db),
                             .numero = numero,
                             .periode = periode(fmt_date(debut), fmt_date(fin)),
                             .date_paiement = b->texte("statut") == "PAYE" ? fmt_date(b->texte("date_paiement")) : "",
                             .employe = lire_employe(db, employe, fin),
                             .brut = b->reel("salaire_brut"),
                             .cotisations = b->reel("cotisations_salariales"),
                             .retenues = b->reel("total_retenues"),
                             .net = b->reel("salaire_net"),
                             .patronales = b->reel("cotisations_patronales"),
                             // One that has contributions shows them all the same: its sum would not add up.
                             .simplifiee = b->reel("cotisations_salariales") == 0 &&
                                           db.fetch_scalar("SELECT paie_simplifiee FROM options_logiciel ORDER BY id").vrai()};
    // Without a symbol of the company's own, the default of the structure stays. The words below
    // need the currency, so it is settled first.
    if (!bulletin.societe.est_vide("devise_symbole")) bulletin.devise = bulletin.societe.texte("devise_symbole");
    // The words spell out the net pay, not the amount left to pay out after advances.
    bulletin.lettres = lettres::montant(bulletin.net, bulletin.devise);

    // The LEFT JOIN keeps lines whose code is not in `rubriques_paie`; they count as having no
    // employer's share. The id settles the order of lines with the same `ordre`.
    for (const Row& ligne : db.fetch_all(
             "SELECT l.*, r.part_patronale FROM lignes_bulletin_paie l LEFT JOIN rubriques_paie r ON r.code = l.rubrique_code"
             " WHERE l.bulletin_numero = ? ORDER BY l.ordre, l.id",
             {numero})) {
        const std::string type = ligne.texte("type_rubrique");
        const bool retenue = type == "RETENUE" || type == "COTISATION";
        // Added up before the `continue` below, so that a line left out of the print still counts.
        if (retenue && ligne.texte("rubrique_code") == "AVANCE") bulletin.deja_deduites += ligne.reel("montant");
        if (bulletin.simplifiee && type == "COTISATION") continue;
        using enum BulletinImprime::Ligne::Sens;
        // The employer's share is tested before `retenue`, which is also true for a contribution
        // and would put it in the employee's column. A type that is none of these is listed
        // without its amount.
        bulletin.lignes.push_back({ligne.texte("libelle"), ligne.reel("base"), ligne.reel("taux"), ligne.reel("montant"),
                                   type == "GAIN"                                         ? GAIN
                                   : type == "COTISATION" && ligne.vrai("part_patronale") ? EMPLOYEUR
                                   : retenue                                              ? RETENUE
                                                                                          : SANS_MONTANT});
    }
    // Ten characters keep the day of a stored date and drop a time that may follow it.
    bulletin.avances = versements_service::montant_deja_verse(db, employe, {debut.substr(0, 10), fin.substr(0, 10)});
    // No more can be given back than was advanced, so the amount to pay out does not exceed the
    // net.
    bulletin.deja_deduites = std::min(bulletin.avances, bulletin.deja_deduites);
    // The net has already been lowered by the advances deducted on a line, so these are added back
    // to avoid taking them twice: 200000 - 50000 + 30000 = 180000.
    bulletin.net_a_verser = arrondi(bulletin.net - bulletin.avances + bulletin.deja_deduites, 2);
    return bulletin;
}

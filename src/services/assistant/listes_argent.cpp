/*
 * Builds the descriptions of the lists about money: payments, treasury transfers, expenses, till
 * tickets and sessions, and the books. Each function returns a `Liste` by value that pairs words
 * and SQL expressions with a `lire` function; nothing is queried here, since `lire` only turns a
 * period into a `Table`, a FROM and WHERE text with the values to bind. The table aliases set in
 * `lire` are the ones that measures, axes, fields and filters of the same list refer to, so both
 * must change together. Each text already holds its WHERE, so a further condition is joined with
 * AND, and bound values must stand in the order of their question marks.
 */
#include "services/assistant/listes_communs.h"

#include "base/textes.h"
#include "modules/reglements_model.h"
#include "services/droits/salaires.h"
#include "services/paie/versements_service.h"

namespace assistant::listes {

// Serves both directions of payment with one description: `tiers` picks the client wording and
// columns, and any other value takes the supplier ones. The list is first built with what the two
// sides share, then the side that is not CLIENT gets the employee parts before it is returned.
// `sens` is kept by `lire` as a bare pointer, so it must outlive the list, as a literal or a
// constant does. It is also pasted between quotes into one filter, so it must hold no quote
// itself.
Liste paiements(const char* id, const char* titre, const char* sens, Mots nomme, Mots exige, Entite::Type tiers) {
    // Both are `std::string` and not `const char*` because `des_siens` is joined with other text
    // below. A payment to an employee matches neither value of `des_siens`, and its `f.ville` is
    // NULL, as the supplier join finds nothing for it.
    const std::string ville = tiers == CLIENT ? "c.ville" : "f.ville",
                      des_siens = tiers == CLIENT ? "r.tiers_type = 'CLIENT'" : "r.tiers_type = 'FOURNISSEUR'";
    // The TOUJOURS_AINSI filter looks for parties with exactly one mode of payment. Its subquery
    // names its own table `r` too, so the conditions written for `r` apply there to the inner
    // rows. It carries no period, so the whole history counts: someone who paid by cheque this
    // month and in cash two years ago has 2 distinct modes and is left out. COUNT(DISTINCT) skips
    // NULL, so a party whose payments bear no mode gets 0 and is left out too.
    Liste l{.id = id,
            .titre = titre,
            .droits = {"reglements"},
            .lire =
                [sens](DatabaseWorker&, const Periode& periode, bool) {
                    // The party type stands in the ON of each join and not in the WHERE: a payment
                    // then keeps its row whatever its party is, with NULL in the columns of the
                    // other kinds. The type is needed beside the id because `tiers_id` points to a
                    // different table for each kind, and client 7 and supplier 7 are not the same
                    // party. The left join on the mode likewise keeps payments whose code finds no
                    // row.
                    Table t = de_la_periode(
                        "reglements r LEFT JOIN clients c ON r.tiers_type = 'CLIENT' AND c.id = r.tiers_id"
                        " LEFT JOIN fournisseurs f ON r.tiers_type = 'FOURNISSEUR' AND f.id = r.tiers_id"
                        " LEFT JOIN employes y ON r.tiers_type = 'EMPLOYE' AND y.id = r.tiers_id"
                        " LEFT JOIN modes_paiement m ON m.code = r.mode_paiement_code",
                        "r.date_reglement", periode);
                    // `lisibles` is asked here, inside `lire`, so its condition is made anew at
                    // each reading and not frozen when the list is built. It receives the alias
                    // `r`, which must stay the name of the payments table.
                    t.sql += " AND r.sens = ? AND " + salaires::lisibles("r");
                    // Goes after the values of the period, because `r.sens = ?` was added behind
                    // the condition that `de_la_periode` wrote. Bound earlier, it would fill a
                    // mark meant for a day.
                    t.valeurs.emplace_back(sens);
                    return t;
                },
            .compte = indicateurs::reglement_compte(),
            .jour = "r.date_reglement",
            .ligne = "r.numero",
            .cle = "r.numero",
            .aussi = "QUI",
            .homonymes = "r.tiers_id",
            .nomme = std::move(nomme),
            .admis = {"PAYE", "FACTURE"},
            .exige = std::move(exige),
            .exige_noms = {tiers, MODE},
            .nomme_par = {MODE},  // « un chèque de 500 000 »
            .nomme_si = {tiers == CLIENT ? Mots{"PAYE", "VENTE"} : Mots{"PAYE", "ACHAT", "EMPLOYE"},
                         {},
                         {MODE}},  // « achats payés en espèces »
            .noms = {{tiers, tiers == CLIENT ? "c.code" : "f.code"}, {MODE, "r.mode_paiement_code"}},
            .textes = {ville},
            .dites = 1,
            .mesures = {{{"TTC", "TOTAL"}, "SUM(r.montant)", a_traduire("Montant"), MONTANT},
                        {{"SOUVENT", "FOIS"}, "COUNT(r.id)", a_traduire("Paiements"), ENTIER},
                        {{"AVANCE"}, "SUM(r.montant_disponible)", a_traduire("Sur aucune facture"), MONTANT}},
            .axes = {{tiers == CLIENT ? Mots{"CLIENT", "QUI"} : Mots{"FOURNISSEUR", "QUI", "BENEFICIAIRE", "EMPLOYE"},
                      "r.tiers_nom", tiers == CLIENT ? a_traduire("Client") : a_traduire("Bénéficiaire"), TEXTE, "", tiers},
                     {{"PAR_MODE"}, "m.libelle", a_traduire("Mode de paiement")},
                     {{"VILLE"}, ville, a_traduire("Ville")},
                     {{"PAR_OPERATEUR"}, "r.createur_code", a_traduire("Saisi par")}},
            .champs = {{{"NUMERO"}, "r.numero", a_traduire("Numéro")},
                       {{"PAR_MODE"}, "m.libelle", a_traduire("Mode de paiement")},
                       {{"PAR_OPERATEUR"}, "r.createur_code", a_traduire("Saisi par")}},
            .filtres = {{{"MOBILE_MONEY"}, "m.type_paiement = 'MOBILE_MONEY'", a_traduire("par mobile money")},
                        {{"AVANCE"}, "r.montant_disponible > 0", a_traduire("d'avance")},
                        {{"ANNULE"}, "r.statut = 'ANNULE'", a_traduire("annulés"), Filtre::ETAT},
                        {{"TOUJOURS_AINSI"},
                         des_siens + " AND r.tiers_id IN (SELECT r.tiers_id FROM reglements r WHERE " + des_siens +
                             " AND r.sens = '" + sens + "' AND " + reglements_model::ARGENT +
                             " GROUP BY r.tiers_id HAVING COUNT(DISTINCT r.mode_paiement_code) = 1)",
                         a_traduire("de qui n'a jamais payé autrement")},
                        {tiers == CLIENT ? Mots{"CLIENT", "VENTE"} : Mots{"FOURNISSEUR", "ACHAT"}, des_siens,
                         tiers == CLIENT ? a_traduire("des clients") : a_traduire("aux fournisseurs")}}};
    // Client lists stop here, so the words and filters on salaries, taxes and refunds below never
    // apply to them.
    if (tiers == CLIENT) return l;
    // The name of an employee is looked up by `y.code`, next to the supplier code that the list
    // already has. Both joins exist in `lire`, so either column can be tested on any row.
    l.noms[EMPLOYE] = "y.code";
    l.exige_noms.insert(EMPLOYE);
    // Two of these filters recognise a payment by what its notes lack: the text that
    // `versements_service` writes there, asked for with empty arguments and put between two `%`.
    // The text comes from the service itself so that writing and searching stay in step. COALESCE
    // matters, because NULL NOT LIKE gives NULL and a payment without notes would drop out,
    // although it is one that bears no such mark. In the LIKE pattern, a `%` or `_` inside the
    // text would act as a wildcard.
    l.filtres.insert(
        l.filtres.end(),
        {
            {{"EMPLOYE", "SALAIRE"}, "r.tiers_type = 'EMPLOYE'", a_traduire("aux employés")},
            {{"REMBOURSE"}, "r.type_reglement = 'REMBOURSEMENT_CLIENT'", a_traduire("de remboursement aux clients")},
            {{"TAXE_VERSEE"},
             "r.type_reglement = 'PAIEMENT_TAXE'",
             a_traduire("de taxes et d'impôts"),
             Filtre::PARMI,
             a_traduire("aucun n'est du type « Paiement taxe / impôt ».")},
            {{"AVANCE_SALAIRE"},
             "r.tiers_type = 'EMPLOYE' AND COALESCE(r.notes, '') NOT LIKE '%" + versements_service::marqueur_bulletin("") + "%'",
             a_traduire("d'avance sur un salaire")},
            {{"REMBOURSER"},
             "COALESCE(r.notes, '') NOT LIKE '%" + std::string(rogner(versements_service::inscrire_imputation("", ""))) + "%'",
             a_traduire("que la paie n'a pas encore retenue")},
        });
    return l;
}

/// Money that changed place, and that nobody was paid.
static Liste tresorerie(const char* id, const char* titre, const char* mot, const std::string& nature, bool en_banque = false) {
    // `lire` holds its own copy of `nature`. The callers pass a literal, which becomes a temporary
    // string that is gone once they return, so a capture by reference would dangle when the list
    // is read later.
    return {.id = id,
            .titre = titre,
            .droits = {"reglements"},
            .lire =
                [nature, en_banque](DatabaseWorker&, const Periode& periode, bool) {
                    // Starts the condition with its first value, and the lines below add to both.
                    // Text and values grow together, which keeps each mark matched with its value.
                    // Cancelled and refused payments are left out at once, so no filter of this
                    // list can bring them back.
                    documents_comptes::Condition c{"o.nature = ? AND r.statut NOT IN ('ANNULE', 'REFUSE')", {nature}};
                    // A transfer leaves one account and enters another. Taking the entering side
                    // alone makes 100 000 moved from the till count as 100 000 and not 200 000. It
                    // also makes the joined mode `m` that of the account where the money arrives,
                    // on which the next condition relies. APPORT and RETRAIT skip this test.
                    if (nature == "TRANSFERT") c.et("r.sens = ?", {reglements_model::SENS_ENTREE});  // told once
                    // A bank is known by exclusion: any mode that is neither cash nor mobile
                    // money. A new type of wallet would count as a bank until it is added here. A
                    // mode whose type is NULL is left out, since NOT IN then gives NULL.
                    if (en_banque) c.et("m.type_paiement NOT IN ('ESPECES', 'MOBILE_MONEY')");
                    c.dans("r.date_reglement", periode);
                    // Inner joins: an operation appears only if its payment and the mode of that
                    // payment are both found. The amount, the day and the mode come from the
                    // payment, while the operation gives only the nature.
                    return Table{
                        "operations_tresorerie o JOIN reglements r ON r.numero = o.reglement_numero JOIN modes_paiement m ON"
                        " m.code = r.mode_paiement_code WHERE " +
                            c.sql,
                        c.valeurs};
                },
            .jour = "r.date_reglement",
            .ligne = "r.numero",
            .nomme = {mot},
            .admis = {"CAISSE", "ARGENT", "VERSE", "PAIEMENT"},
            .dites = 1,
            .mesures = {{{"TTC", "TOTAL"}, "SUM(r.montant)", a_traduire("Montant"), MONTANT}},
            .champs = {{{"PAR_MODE"}, "m.libelle", a_traduire("Mode de paiement")}}};
}

// Tests where the money arrives and not where it came from, so a transfer from one bank account to
// another is listed as well.
Liste versements() {
    return tresorerie("versements_banque", a_traduire("Versements à la banque"), "VERSE_BANQUE", "TRANSFERT", true);
}

// The same transfers without the test on the mode. Whatever `versements` lists is therefore here
// too, and the totals of the two must not be added together.
Liste virements_internes() {
    return tresorerie("virements_internes", a_traduire("Virements entre vos comptes"), "VIREMENT_INTERNE", "TRANSFERT");
}

// The last two arguments differ in role even when they read the same: the first is the word that
// calls the list, the second the value sought in `o.nature`.
Liste apports() {
    return tresorerie("apports", a_traduire("Apports du propriétaire"), "APPORT", "APPORT");
}

Liste retraits() {
    return tresorerie("retraits", a_traduire("Retraits du propriétaire"), "RETRAIT", "RETRAIT");
}

// Who received the money can stand in two places, a free `beneficiaire` or an employee code. The
// axis shows the free name first and the employee's full name when that is empty. `homonymes` goes
// the other way and takes the code first, because two employees may share a name but not a code.
// NULLIF turns an empty text into NULL so that COALESCE moves on to the second choice. The field
// for who entered the expense is a constant empty text, with a sentence saying that it is not
// noted.
Liste depenses() {
    return {.id = "depenses",
            .titre = a_traduire("Dépenses"),
            .droits = {"depenses"},
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    // Left joins, because category, employee and mode may each be missing: the
                    // expense still counts in the totals, only without that label.
                    return de_la_periode(
                        "depenses d LEFT JOIN categories_depenses k ON k.code = d.categorie_code"
                        " LEFT JOIN view_employes y ON y.code = d.employe_code LEFT JOIN modes_paiement m ON m.code ="
                        " d.mode_paiement_code",
                        "d.date_depense", periode);
                },
            .compte = indicateurs::DEPENSE_COMPTE,
            .jour = "d.date_depense",
            .ligne = "d.libelle",
            .cle = "d.numero",
            .homonymes = "COALESCE(NULLIF(d.employe_code, ''), d.beneficiaire)",
            .nomme = {"DEPENSE", "REMBOURSER"},
            .admis = {"HORS_SALAIRES", "SORTIE", "FOIS", "PAIEMENT", "ON_PAIE", "PRIX", "ACHAT"},
            .nomme_par = {CATEGORIE},
            .nomme_si = {.mots = {"FACTURE"}, .avec_noms = {CATEGORIE}},
            .noms = {{CATEGORIE, "d.categorie_code"}, {EMPLOYE, "d.employe_code"}, {MODE, "d.mode_paiement_code"}},
            .textes = {"d.libelle", "d.beneficiaire"},
            .dites = 2,
            .mesures = {{{"TTC", "TOTAL", "VALEUR"}, "SUM(d.montant_ttc)", a_traduire("Montant TTC"), MONTANT},
                        {{"HT"}, "SUM(d.montant_ht)", a_traduire("Montant HT"), MONTANT},
                        {{"TVA"}, "SUM(d.montant_taxe)", a_traduire("Taxes"), MONTANT},
                        {{"SOUVENT"}, "COUNT(d.id)", a_traduire("Nombre¦lignes"), ENTIER}},
            .axes = {{{"CATEGORIE", "QUOI", "PAR_POSTE"}, "k.libelle", a_traduire("Catégorie")},
                     {{"PAR_MODE"}, "m.libelle", a_traduire("Mode de paiement")},
                     {{"QUI", "EMPLOYE", "BENEFICIAIRE"},
                      "COALESCE(NULLIF(d.beneficiaire, ''), y.nom_complet)",
                      a_traduire("Bénéficiaire"),
                      TEXTE,
                      "",
                      EMPLOYE}},
            .champs = {{{"PAR_MODE"}, "m.libelle", a_traduire("Mode de paiement")},
                       {{"PAR_OPERATEUR"}, "''", a_traduire("Saisi par"), TEXTE, "", {}, false, a_traduire("ce n'est pas noté")},
                       {{"NOUVEAU"}, "d.date_creation", a_traduire("Saisie le"), DATE, "d.date_creation <> ''"}},
            .filtres = {{{"BROUILLON"}, "d.statut = 'BROUILLON'", a_traduire("en brouillon"), Filtre::ETAT},
                        {{"ANNULE"}, "d.statut = 'ANNULE'", a_traduire("annulées"), Filtre::ETAT},
                        {{"IMPAYE"}, "d.statut = 'VALIDE'", a_traduire("non réglées")},
                        {{"PAYE", "DECAISSE", "VERSE"}, "d.statut = 'PAYE'", a_traduire("entièrement réglées")},
                        {{"MOBILE_MONEY"}, "m.type_paiement = 'MOBILE_MONEY'", a_traduire("par mobile money")},
                        {{"EMPLOYE"}, "d.employe_code <> ''", a_traduire("faites par des employés")},
                        {{"REMBOURSEES"},
                         "d.employe_code <> '' AND d.est_rembourse = 1",
                         a_traduire("avancées par un employé, et remboursées")},
                        {{"SANS_JUSTIFICATIF"},
                         "(d.justificatif_chemin IS NULL OR d.justificatif_chemin = '')",
                         a_traduire("sans justificatif")},
                        {{"REMBOURSER"},
                         "d.employe_code <> '' AND d.est_rembourse = 0",
                         a_traduire("avancées par un employé, à rembourser")}}};
}

Liste categories() {
    // The period is ignored, as categories have no day, and the list has no `.jour` either.
    // `fiches` adds no WHERE, unlike `de_la_periode`, so the text brings its own. Inactive
    // categories are never listed.
    return {.id = "categories_depenses",
            .titre = a_traduire("Catégories de dépenses"),
            .droits = {"categories_depenses"},
            .lire = [](DatabaseWorker&, const Periode&, bool) { return fiches("categories_depenses x WHERE x.est_actif = 1"); },
            .ligne = "x.libelle",
            .nomme = {"CATEGORIE"},
            .admis = {"DEPENSE"},
            .nomme_par = {CATEGORIE},
            .noms = {{CATEGORIE, "x.code"}},
            .dites = 0,
            .champs = {{{"COMPTE"}, "x.compte_comptable", a_traduire("Compte")}}};
}

Liste tickets() {
    // A ticket can be paid in several modes, so the mode is read by a subquery with MIN and not by
    // a join. Joined, a ticket of 10 000 paid 6 000 in cash and 4 000 by card would give two rows,
    // and SUM(t.total_ttc) would say 20 000. MIN keeps one mode per ticket, the first in text
    // order. The hour is cut from the text of the date: in YYYY-MM-DD 14:30, characters 12 and 13
    // are 14, so the axis depends on that format.
    return {
        .id = "tickets",
        .titre = a_traduire("Tickets de caisse"),
        .droits = {"tickets_pos"},
        .module = M::POS,
        .lire =
            [](DatabaseWorker&, const Periode& periode, bool) {
                // The till is reached only through the session, hence two joins. Both are inner,
                // so a ticket counts only if its session and its till are found.
                return de_la_periode(
                    "tickets_pos t JOIN sessions_caisse s ON s.id = t.session_caisse_id JOIN caisses k ON k.id = s.caisse_id",
                    "t.date_ticket", periode);
            },
        .compte = "t.statut = 'VALIDE'",
        .jour = "t.date_ticket",
        .ligne = "t.numero",
        .cle = "t.numero",
        .nomme = {"TICKET", "PAR_HEURE"},
        .admis = {"VENTE", "CAISSE"},
        .nomme_si = {{"VENTE", "CAISSIER"}, {"CAISSE", "CAISSIER"}, {CAISSE}},
        .noms = {{CAISSE, "k.code"},
                 {CLIENT, "t.client_code"},
                 {MODE, "(SELECT MIN(q.mode_paiement_code) FROM paiements_tickets_pos q WHERE q.ticket_id = t.id)"}},
        .dites = 1,
        .mesures = {{{"TTC", "TOTAL"}, "SUM(t.total_ttc)", a_traduire("Montant TTC"), MONTANT},
                    {{"HT"}, "SUM(t.total_ht)", a_traduire("Montant HT"), MONTANT}},
        .axes = {{{"PAR_HEURE"}, "SUBSTR(t.date_ticket, 12, 2)", a_traduire("Heure")},
                 {{"CAISSE"}, "k.libelle", a_traduire("Caisse")},
                 {{"CAISSIER", "QUI"}, "t.caissier_login", a_traduire("Caissier")},
                 {{"ANNULE_PAR"}, "t.annule_par_login", a_traduire("Annulé par")}},
        .champs = {{{"PAR_MODE"},
                    "(SELECT MIN(m.libelle) FROM paiements_tickets_pos q JOIN modes_paiement m ON m.code = q.mode_paiement_code"
                    " WHERE q.ticket_id = t.id)",
                    a_traduire("Mode de paiement")}},
        .filtres = {{{"ANNULE", "ANNULE_PAR"}, "t.statut = 'ANNULE'", a_traduire("annulés"), Filtre::ETAT},
                    {{"NON_TRANSFORME"}, "COALESCE(t.facture_numero, '') = ''", a_traduire("pas encore facturés")}}};
}

Liste sessions() {
    // The gap at closing is what was counted minus what was expected: 98 000 found for 100 000
    // gives -2 000, so a negative figure means missing money. A session not yet counted has a NULL
    // balance, which COALESCE turns into 0 in the sum. The filter under the same words keeps only
    // counted sessions, so that this 0 is not taken for a till without a gap. The closing day is
    // empty while the session is open, then falls back on `date_cloture` if `date_fermeture` is
    // NULL.
    return {.id = "sessions",
            .titre = a_traduire("Sessions de caisse"),
            .droits = {"sessions_caisse"},
            .module = M::CAISSE,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    // A session belongs to the day it was opened, even if it was closed or counted
                    // after the end of the period.
                    return de_la_periode("sessions_caisse s JOIN caisses k ON k.id = s.caisse_id", "s.date_ouverture", periode);
                },
            .jour = "s.date_ouverture",
            .ligne = "s.numero",
            .nomme = {"ECART_CAISSE", "ECART_OUVERTURE", "SESSION", "FOND_CAISSE", "FERME"},
            .admis = {"CAISSE"},
            .nomme_si = {{"QUI", "CAISSIER", "OUVERTURE"}, {"CAISSE"}, {Entite::CAISSE}},
            .noms = {{Entite::CAISSE, "k.code"}},
            .dites = 0,
            .mesures =
                {{{"ECART_CAISSE", "ECART"},
                  "SUM(COALESCE(s.solde_reel_fermeture - s.solde_theorique_fermeture, 0))",
                  a_traduire("Écart à la fermeture"),
                  MONTANT},
                 {{"ECART_OUVERTURE"}, "SUM(COALESCE(s.ecart_ouverture, 0))", a_traduire("Écart à l'ouverture"), MONTANT},
                 {{"FOND_CAISSE", "OUVERTURE"}, "SUM(s.solde_ouverture)", a_traduire("Fond de caisse à l'ouverture"), MONTANT}},
            .axes = {{{"CAISSE"}, "k.libelle", a_traduire("Caisse")},
                     {{"QUI", "CAISSIER"}, "s.caissier_login", a_traduire("Caissier")}},
            .champs = {{{"PAR_OPERATEUR"}, "s.cloture_par_login", a_traduire("Clôturée par")},
                       {{"FERME"},
                        "CASE WHEN s.statut = 'OUVERTE' THEN '' ELSE COALESCE(s.date_fermeture, s.date_cloture) END",
                        a_traduire("Fermée le"),
                        DATE}},
            .filtres = {{{"ECART_CAISSE", "ECART"},
                         "s.solde_reel_fermeture IS NOT NULL",
                         a_traduire("dont l'argent a été compté"),
                         Filtre::PARMI,
                         a_traduire("l'argent n'a pas été compté, l'écart n'est donc pas connu.")}}};
}

Liste mouvements_caisse() {
    // The measure adds `q.montant` as stored, without giving it a sign by type; the filters ENTREE
    // and SORTIE, or the axis SENS, are what keep the two directions apart. That axis calls
    // whatever is not ENTREE an exit, while the SORTIE filter asks for that exact type. A_LA_MAIN
    // is a part of SORTIE, not a third direction.
    return {.id = "mouvements_caisse",
            .titre = a_traduire("Mouvements de caisse"),
            .droits = {"sessions_caisse"},
            .module = M::CAISSE,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    return de_la_periode(
                        "mouvements_caisse q JOIN sessions_caisse s ON s.id = q.session_caisse_id JOIN caisses k ON k.id ="
                        " s.caisse_id",
                        "q.date_mouvement", periode);
                },
            .jour = "q.date_mouvement",
            .ligne = "q.libelle",
            .nomme = {"MOUVEMENT", "ENTREE", "SORTIE", "A_LA_MAIN"},
            .admis = {"CAISSE", "ARGENT"},
            .exige = {"CAISSE"},
            .exige_noms = {Entite::CAISSE},
            .noms = {{Entite::CAISSE, "k.code"}},
            .textes = {"q.libelle", "q.beneficiaire"},
            .dites = 1,
            .mesures = {{{"TTC", "TOTAL", "VALEUR"}, "SUM(q.montant)", a_traduire("Montant"), MONTANT}},
            .axes = {{{"CAISSE"}, "k.libelle", a_traduire("Caisse")},
                     {{"QUI", "CAISSIER"}, "q.utilisateur_login", a_traduire("Caissier")},
                     {{"SENS"}, "CASE WHEN q.type_mouvement = 'ENTREE' THEN 'Entrées' ELSE 'Sorties' END", a_traduire("Sens")}},
            .champs = {{{"MOTIF"}, "q.libelle", a_traduire("Motif")}},
            .filtres = {{{"ENTREE"}, "q.type_mouvement = 'ENTREE'", a_traduire("entrées")},
                        {{"SORTIE"}, "q.type_mouvement = 'SORTIE'", a_traduire("sorties")},
                        {{"A_LA_MAIN"}, "q.type_mouvement = 'SORTIE' AND q.a_la_main = 1", a_traduire("sorties à la main")}}};
}

Liste ecritures() {
    // The balance is debit minus credit: 500 against 200 gives 300, and an account with more
    // credit comes out negative. DESEQUILIBRE sums all the lines of a piece within its
    // `exercice_code`, since the same number may come back in another year. That sum ignores the
    // period and the condition on readable lines, so a piece does not look unbalanced because some
    // of its lines are hidden. The margin of 0.005 absorbs rounding: a difference of 0.01 is
    // reported, a stray 0.000001 is not.
    return {
        .id = "ecritures",
        .titre = a_traduire("Écritures comptables"),
        .droits = {"ecritures_comptables"},
        .module = M::COMPTABILITE,
        .lire =
            [](DatabaseWorker&, const Periode& periode, bool) {
                Table t = de_la_periode("ecritures_comptables x", "x.date_ecriture", periode);
                // Joined to the text with no value bound, so the marks of the period keep their
                // order. The alias given must be the `x` of the line above.
                t.sql += " AND " + salaires::ecritures_lisibles("x");
                return t;
            },
        .jour = "x.date_ecriture",
        .ligne = "x.libelle",
        .cle = "x.compte_numero",
        .de_comptes = true,
        .vide = a_traduire("Il n'y a aucune écriture : Comptabilité ▸ Générer les écritures... les fait à partir de vos pièces."),
        .nomme = {"ECRITURE", "JOURNAL", "DEBIT", "AU_CREDIT"},
        .admis = {"VENTE", "ACHAT", "MOUVEMENT"},
        .textes = {"x.libelle"},
        .dites = 2,
        .mesures = {{{"DEBIT"}, "SUM(x.debit)", a_traduire("Débit"), MONTANT},
                    {{"AU_CREDIT"}, "SUM(x.credit)", a_traduire("Crédit"), MONTANT},
                    {{"SOLDE"}, "SUM(x.debit - x.credit)", a_traduire("Solde (débit moins crédit)"), MONTANT}},
        .axes = {{{"COMPTE"}, "x.compte_numero", a_traduire("Compte")}, {{"JOURNAL"}, "x.journal_code", a_traduire("Journal")}},
        .filtres = {
            {{"DESEQUILIBRE"},
             "ABS((SELECT SUM(y.debit - y.credit) FROM ecritures_comptables y WHERE y.numero_piece = x.numero_piece AND"
             " y.exercice_code = x.exercice_code)) > 0.005",
             a_traduire("de pièces déséquilibrées")},
            {{"NON_LETTRE"}, "x.est_lettree = 0", a_traduire("non lettrées")},
            {{"SANS_JUSTIFICATIF"}, "(x.document_numero IS NULL OR x.document_numero = '')", a_traduire("saisies sans pièce")},
            {{"BROUILLON"}, "x.est_validee = 0", a_traduire("non validées")}}};
}

Liste exercices() {
    // A year is placed by its first day alone; its closing day is only shown, as a field. There is
    // nothing to add up, so the list has no measures.
    return {.id = "exercices",
            .titre = a_traduire("Exercices comptables"),
            .droits = {"exercices_comptables"},
            .module = M::COMPTABILITE,
            .lire = [](DatabaseWorker&, const Periode& periode,
                       bool) { return de_la_periode("exercices_comptables x", "x.date_debut", periode); },
            .jour = "x.date_debut",
            .ligne = "x.libelle",
            .nomme = {"EXERCICE"},
            .dites = 0,
            .champs = {{{"FERME"}, "x.date_cloture", a_traduire("Clôturé le"), DATE}},
            .filtres = {{{"EN_COURS"}, "x.est_courant = 1", a_traduire("en cours")}}};
}

}  // namespace assistant::listes

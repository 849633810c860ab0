/*
 * Builds the three payroll lists: payslips, the lines inside them, and employees. Each `lire`
 * returns the joined tables, by period for the first two and without one for employees, and the
 * other members are SQL fragments written against the aliases of that join. Payslips are `b`,
 * their lines `g`, and `e` is the employee view in all three, which is where the full name comes
 * from. Payslips and their lines also share one axis by employee, so the alias `e` has to stay the
 * same in both.
 */
#include "services/assistant/listes_communs.h"

#include "base/textes.h"
#include "services/paie/versements_service.h"

namespace assistant::listes {

// Works only in a list whose reader joins view_employes as `e`.
static const Colonne PAR_EMPLOYE{{"EMPLOYE", "QUI"}, "e.nom_complet", a_traduire("Employé"), TEXTE, "", EMPLOYE};

// Payslips, dated by the start of their period and not by their payment. The payment is found
// through the employee's id and a marker followed by the payslip number in its notes, so a change
// to either the marker or the notes breaks the link. MAX keeps one value if several payments
// match. A payment whose mode is not in modes_paiement is not found, as that join is an inner one.
Liste bulletins() {
    // How it was paid is known by its payment: what the payslip says was meant before.
    const std::string paiement =
        "(SELECT MAX({quoi}) FROM reglements r JOIN modes_paiement m ON m.code = r.mode_paiement_code WHERE r.tiers_type ="
        " 'EMPLOYE' AND r.tiers_id = e.id AND r.statut NOT IN ('ANNULE', 'REFUSE') AND r.notes LIKE '%" +
        versements_service::marqueur_bulletin("") + "' || b.numero || '%')";
    // The `alors` pairs tell what was paid or unpaid on a past day. A payslip paid on 5 March
    // counts as unpaid on 28 February and as paid from 5 March on. The first replacement writes IN
    // ('PAYE') and so does not contain the text that the second pair looks for. Among the
    // measures, cost is gross pay plus the employer's share: 1000 gross with shares of 50 and 150
    // costs 1150, and the contributions come to 200.
    return {.id = "salaires",
            .titre = a_traduire("Bulletins de paie"),
            .droits = {"bulletins_paie"},
            .module = M::PAIE_RH,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    // The LEFT JOIN keeps a payslip whose employee is missing from the view; its
                    // amounts still count, without a name.
                    return de_la_periode("bulletins_paie b LEFT JOIN view_employes e ON e.code = b.employe_code",
                                         "b.periode_debut", periode);
                },
            .compte = "b.statut NOT IN ('BROUILLON', 'ANNULE')",
            .jour = "b.periode_debut",
            .ligne = "e.nom_complet",
            .cle = "b.numero",
            .mensuelle = true,
            .alors = {{"b.statut = 'VALIDE'",
                       "(b.statut = 'VALIDE' OR (b.statut IN ('PAYE') AND SUBSTR(b.date_paiement, 1, 10) > '{jour}'))"},
                      {"b.statut = 'PAYE'", "(b.statut = 'PAYE' AND SUBSTR(b.date_paiement, 1, 10) <= '{jour}')"}},
            .nomme = {"SALAIRE", "BRUT", "NET", "CNSS", "IMPOT", "RETENUE", "SALARIAL", "PATRONAL"},
            .admis = {"DEPENSE"},
            .nomme_si = {{"EMPLOYE"}, {"IMPAYE", "PAYE", "VERSE"}, {}},
            .noms = {{EMPLOYE, "b.employe_code"}, {MODE, remplacer(paiement, "{quoi}", "m.code")}},
            .textes = {"e.nom_complet"},
            .dites = 1,
            .mesures =
                {{{"NET", "TOTAL"}, "SUM(b.salaire_net)", a_traduire("Net à payer"), MONTANT},
                 {{"BRUT"}, "SUM(b.salaire_brut)", a_traduire("Brut"), MONTANT},
                 {{"DEPENSE"}, "SUM(b.salaire_brut + b.cotisations_patronales)", a_traduire("Coût, charges comprises"), MONTANT},
                 {{"CNSS"},
                  "SUM(b.cotisations_salariales + b.cotisations_patronales)",
                  a_traduire("Cotisations, les deux parts"),
                  MONTANT},
                 {{"SALARIAL"}, "SUM(b.cotisations_salariales)", a_traduire("Part salariale"), MONTANT},
                 {{"PATRONAL"}, "SUM(b.cotisations_patronales)", a_traduire("Part patronale"), MONTANT},
                 {{"IMPOT"}, "SUM(b.impot_revenu)", a_traduire("Impôt retenu"), MONTANT},
                 {{"RETENUE"}, "SUM(b.total_retenues)", a_traduire("Retenues"), MONTANT}},
            .axes = {PAR_EMPLOYE},
            .champs = {{{"QUAND"}, "b.date_paiement", a_traduire("Payé le"), DATE},
                       {{"PAR_MODE"}, remplacer(paiement, "{quoi}", "m.libelle"), a_traduire("Mode de paiement")}},
            .filtres = {{{"IMPAYE", "RESTE", "STOCK"}, "b.statut = 'VALIDE'", a_traduire("non payés")},
                        {{"PAYE", "VERSE", "DECAISSE"}, "b.statut = 'PAYE'", a_traduire("payés")},
                        {{"BROUILLON"}, "b.statut = 'BROUILLON'", a_traduire("en brouillon"), Filtre::ETAT}}};
}

// The lines printed on payslips, sorted into kinds by their label alone. A label reworded
// elsewhere leaves its filter without any error. Filters may overlap: « Prime de 13e mois » is
// found both as a bonus and as a thirteenth month.
Liste rubriques() {
    // Accepts the number in figures or in letters, with anything between it and « mois ». The
    // brackets keep the OR together when other conditions are joined with AND.
    static constexpr const char* TREIZIEME_MOIS = "(g.libelle LIKE '%13%mois%' OR g.libelle LIKE '%treizième%mois%')";
    // Bonuses, overtime, absences and allowances are matched at the start of the label, while the
    // employer's and employee's shares are matched anywhere in it, because those words come after
    // the name of the contribution.
    return {.id = "rubriques_paie",
            .titre = a_traduire("Lignes des bulletins"),
            .droits = {"bulletins_paie"},
            .module = M::PAIE_RH,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    // A line needs its payslip, hence the inner join, but not an employee found in
                    // the view. The period applies to the payslip, since that is where the date
                    // is.
                    Table t = de_la_periode(
                        "lignes_bulletin_paie g JOIN bulletins_paie b ON b.numero = g.bulletin_numero LEFT JOIN view_employes e"
                        " ON e.code = b.employe_code",
                        "b.periode_debut", periode);
                    // Drafts and cancelled payslips are removed in the query itself, not through
                    // `compte` as in bulletins(). A filter on drafts added to this list would
                    // therefore find nothing.
                    t.sql += " AND b.statut NOT IN ('BROUILLON', 'ANNULE')";
                    return t;
                },
            .jour = "b.periode_debut",
            .ligne = "e.nom_complet",
            .nomme = {"PRIME", "TREIZIEME_MOIS", "HEURES_SUP", "ABSENCE", "INDEMNITE"},
            .admis = {"SALAIRE", "EMPLOYE", "RETENUE", "RECU"},
            .nomme_par_texte = true,
            .noms = {{EMPLOYE, "b.employe_code"}},
            .textes = {"g.libelle"},
            .dites = 1,
            .mesures = {{{"TOTAL"}, "SUM(g.montant)", a_traduire("Montant"), MONTANT}},
            .axes = {PAR_EMPLOYE, {{"RUBRIQUE", "QUOI"}, "g.libelle", a_traduire("Rubrique")}},
            .filtres = {{{"PRIME"}, "g.libelle LIKE 'Prime%'", a_traduire("de primes")},
                        {{"TREIZIEME_MOIS"}, TREIZIEME_MOIS, a_traduire("de 13e mois")},
                        {{"HEURES_SUP"}, "g.libelle LIKE 'Heures sup%'", a_traduire("d'heures supplémentaires")},
                        {{"ABSENCE"}, "g.libelle LIKE 'Absence%'", a_traduire("d'absences")},
                        {{"INDEMNITE"}, "g.libelle LIKE 'Indemnité%'", a_traduire("d'indemnités")},
                        {{"PATRONAL"}, "g.libelle LIKE '%patronale%'", a_traduire("part patronale")},
                        {{"SALARIAL"}, "g.libelle LIKE '%salariale%'", a_traduire("part salariale")},
                        {{"PAYE", "VERSE", "DECAISSE"}, "b.statut = 'PAYE'", a_traduire("payées")}}};
}

// The staff as it is now: the period is ignored and there is no `jour`. Base salary appears twice
// on purpose, summed as a measure for a group and plain as a field for one person.
Liste employes() {
    // End of contract has a condition on a non-empty date, so contracts without an end do not
    // appear among those about to finish. `p` gives the stored columns, `e` the full name and `o`
    // the label of the post.
    return {
        .id = "employes",
        .titre = a_traduire("Employés"),
        .droits = {"employes"},
        .module = M::PAIE_RH,
        .lire =
            [](DatabaseWorker&, const Periode&, bool) {
                // Inactive employees are excluded at the source, so no filter of this list can
                // bring them back. Someone without a post, or with an unknown one, is kept.
                return fiches(
                    "employes p LEFT JOIN view_employes e ON e.id = p.id LEFT JOIN postes o ON o.code = p.poste_code WHERE "
                    "p.est_actif = 1");
            },
        .ligne = "e.nom_complet",
        .rang = "p.date_embauche",
        .nomme = {"EMPLOYE", "CDD", "CDI", "EMBAUCHE", "FIN_CONTRAT", "SALAIRE_BASE", "FONCTION"},
        .nomme_par = {EMPLOYE},
        .noms = {{EMPLOYE, "p.code"}},
        .textes = {"e.nom_complet", "o.libelle"},
        .dites = 0,
        .mesures = {{{"SALAIRE_BASE"}, "SUM(p.salaire_base)", a_traduire("Salaire de base"), MONTANT}},
        .axes = {{{"FONCTION", "PAR_POSTE"}, "o.libelle", a_traduire("Poste")},
                 {{"PAR_CONTRAT"}, "p.type_contrat", a_traduire("Contrat")},
                 {{"VILLE"}, "p.ville", a_traduire("Ville")}},
        .champs =
            {{{"SALAIRE_BASE"}, "p.salaire_base", a_traduire("Salaire de base"), MONTANT},
             {{"EMBAUCHE", "QUAND"}, "p.date_embauche", a_traduire("Date d'embauche"), DATE, "p.date_embauche <> ''"},
             {{"FIN_CONTRAT"}, "p.date_fin_contrat", a_traduire("Fin du contrat"), DATE, "p.date_fin_contrat <> ''", {}, true},
             {{"CONTRAT"}, "p.type_contrat", a_traduire("Contrat")},
             {{"FONCTION"}, "o.libelle", a_traduire("Poste")},
             {{"RIB"}, "p.rib", a_traduire("RIB")},
             {{"NUMERO_CNSS"}, "p.numero_cnss", a_traduire("N° CNSS")},
             {{"TELEPHONE", "NUMERO"}, "p.telephone1", a_traduire("Téléphone")},
             {{"NAISSANCE"}, "p.date_naissance", a_traduire("Date de naissance"), DATE}},
        .filtres = {{{"CDD"}, "p.type_contrat = 'CDD'", a_traduire("en CDD")},
                    {{"CDI"}, "p.type_contrat = 'CDI'", a_traduire("en CDI")}}};
}

}  // namespace assistant::listes

/*
 * Draws a payslip as a PDF, from the top of the page down. Each drawing step takes the height `y`
 * at which it starts and returns the one where the next may begin; `y` gets smaller towards the
 * bottom. The lines may open further pages, and the totals, words, signatures and footer then land
 * on the last one. `generate` sets this order and saves the file at the end.
 */
#include "impression/bulletin_pdf_generator.h"

#include "impression/formulaire_pdf.h"
#include "impression/nombres_imprimes.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using namespace charte_impression;
using namespace marges;
using affichage::montant;
using formulaire_pdf::dessiner_montant;
using nombres_imprimes::quantite;

namespace {

constexpr double RETRAIT = 4 * MM, BORD = 2 * MM;
constexpr double RANG = 5.5 * MM;
// A limit measured from the bottom of the page, not a height of the table.
constexpr double BAS_LIGNES = 127 * MM;  // under it, room for the totals, the words and the signatures

// The right sides of the columns of figures, as parts of the width.
constexpr double BASE = 0.5, TAUX = 0.58, GAIN = 0.72, RETENUE = 0.86, EMPLOYEUR = 1;

}  // namespace

BulletinPaiePDFGenerator::BulletinPaiePDFGenerator(std::filesystem::path output_path, const BulletinImprime& bulletin)
    : output_path_(std::move(output_path)),
      b_(bulletin),
      toile_("Bulletin de paie " + bulletin.numero) {}

void BulletinPaiePDFGenerator::generate() {
    // A page has to be open before anything is drawn.
    toile_.nouvelle_page();
    dessiner_societe(toile_, b_.societe, 0.4);
    double y = formulaire_pdf::dessiner_titre(
        toile_, HAUT - 32 * MM, tr_impression("BULLETIN DE PAIE"),
        tr_impression("N° {numero}  —  Période : {periode}", {{"numero", b_.numero}, {"periode", b_.periode}}));
    // The 8 mm are taken only when there is a date, so an unpaid payslip has no gap here.
    if (!b_.date_paiement.empty()) {
        toile_.texte(DROITE, y, tr_impression("Payé le :") + " " + b_.date_paiement, {F, 9.5}, Alignement::DROITE);
        y -= 8 * MM;
    }
    y = dessiner_employe(y);
    // The titles are drawn first, and the height they return is where the first line starts.
    y = dessiner_lignes(dessiner_titres(y - 4 * MM));
    y = dessiner_totaux(y);
    y = formulaire_pdf::dessiner_lettres(toile_, y - 4 * MM, tr_impression("Arrêté le présent bulletin à la somme nette de :"),
                                         b_.lettres);
    formulaire_pdf::dessiner_signatures(toile_, y, tr_impression("L'employeur"), tr_impression("Le salarié"));
    // Called once, after the lines, so the footer appears on the last page only.
    dessiner_pied_legal(toile_, b_.societe, {.corps = 8, .libelle_cnss = "CNSS employeur : ", .date_edition = true});
    toile_.enregistrer(output_path_);
}

double BulletinPaiePDFGenerator::dessiner_employe(double y) {
    // Texts get 5 mm less than their column, which keeps a long value away from its neighbour.
    constexpr double HAUTEUR = 39 * MM, X = GAUCHE + RETRAIT, COLONNE = CORPS / 3, PLACE = COLONNE - 5 * MM;
    const ToilePdf::Ecriture titre{F, 8.5, ATTENUE}, valeur{F, 8.5};
    toile_.boite(GAUCHE, y - HAUTEUR, CORPS, HAUTEUR, {.fond = FOND, .contour = {{0.5, NAVY}}, .rayon = 2 * MM});
    toile_.texte(X, y - 5.5 * MM, tr_impression("SALARIÉ"), {FB, 8.5});
    toile_.texte(X, y - 12 * MM, b_.employe.nom, toile_.ajuster(b_.employe.nom, {FB, 13}, CORPS - 2 * RETRAIT));

    const auto& e = b_.employe;
    // The first index is the column and the second the row. Pointers spare a copy of the texts,
    // which live in `b_`.
    const std::pair<const char*, const std::string*> champs[3][3] = {
        {{a_traduire("Code"), &e.code}, {a_traduire("Poste¦emploi"), &e.poste}, {a_traduire("Département"), &e.departement}},
        {{a_traduire("Type de contrat"), &e.contrat},
         {a_traduire("Embauché le"), &e.embauche},
         {a_traduire("Ancienneté"), &e.anciennete}},
        {{a_traduire("Situation familiale"), &e.situation_familiale},
         {a_traduire("N° CNSS"), &e.numero_cnss},
         {a_traduire("N° contribuable"), &e.numero_contribuable}}};
    for (int c = 0; c < 3; ++c)
        for (int r = 0; r < 3; ++r) {
            const auto& [libelle, texte] = champs[c][r];
            // An empty field leaves its place blank, and the others do not move up.
            if (texte->empty()) continue;
            // Labels sit 17.5, 24.7 and 31.9 mm under the top of the box. The last value, 3.3 mm
            // lower, is at 35.2 mm and so still within the 39 mm.
            const double x = X + c * COLONNE, ligne = y - (17.5 + 7.2 * r) * MM;
            toile_.texte(x, ligne, tr_impression("{libelle} :", {{"libelle", tr_impression(libelle)}}), titre);
            toile_.texte(x, ligne - 3.3 * MM, toile_.raccourcir(*texte, valeur, PLACE), valeur);
        }
    return y - HAUTEUR - 4 * MM;
}

double BulletinPaiePDFGenerator::dessiner_titres(double y) {
    // The band goes first, as it would cover the titles if it were drawn after them.
    // `dessiner_lignes` calls this method again at the top of each further page.
    toile_.boite(GAUCHE, y - 6 * MM, CORPS, 6 * MM, {.fond = FOND});
    toile_.texte(GAUCHE + BORD, y - 4.2 * MM, tr_impression("Libellé"), {FB, 8});
    for (const auto& [cote, titre] : {std::pair{BASE, a_traduire("Base")},
                                      {TAUX, a_traduire("Taux %")},
                                      {GAIN, a_traduire("Gain")},
                                      {RETENUE, a_traduire("Retenue")},
                                      {EMPLOYEUR, a_traduire("Part employeur")}})
        toile_.texte(GAUCHE + cote * CORPS - BORD, y - 4.2 * MM, tr_impression(titre), {FB, 8}, Alignement::DROITE);
    return y - 6 * MM;
}

double BulletinPaiePDFGenerator::dessiner_lignes(double y) {
    // `y` is captured by reference, so a figure goes on the row that the loop has reached. The
    // edges are those of `dessiner_titres`, which keeps figures under their titles.
    const auto chiffre = [&](double cote, const std::string& texte, vn_theme::Couleur couleur) {
        toile_.texte(GAUCHE + cote * CORPS - BORD, y + 1.6 * MM, texte, {F, 8.5, couleur}, Alignement::DROITE);
    };
    bool grisee = false;
    for (const auto& ligne : b_.lignes) {
        // A row needs its full height above the limit. When part of the advances is already
        // deducted, the totals have one more row, and the limit rises by as much.
        if (y - RANG < BAS_LIGNES + (b_.deja_deduites != 0 ? RANG : 0)) {
            toile_.nouvelle_page();
            toile_.texte(GAUCHE, HAUT - 5 * MM, tr_impression("Bulletin de paie {numero} — suite", {{"numero", b_.numero}}),
                         {FB, 10});
            y = dessiner_titres(HAUT - 12 * MM);
        }
        // From here `y` is the bottom of the row, and the texts stand 1.6 mm above it.
        y -= RANG;
        if (grisee) toile_.boite(GAUCHE, y, CORPS, RANG, {.fond = FOND});
        // Shading goes on alternating across a page break, as it is not reset there.
        grisee = !grisee;
        toile_.texte(GAUCHE + BORD, y + 1.6 * MM, toile_.raccourcir(ligne.libelle, {F, 8.5}, 0.36 * CORPS - 2 * BORD), {F, 8.5});
        // A base or a rate of zero is left blank instead of printed.
        if (ligne.base != 0) chiffre(BASE, montant(ligne.base), ATTENUE);
        if (ligne.taux != 0) chiffre(TAUX, quantite(ligne.taux), ATTENUE);
        // At most one column gets the amount; a line marked SANS_MONTANT shows none.
        if (ligne.sens == BulletinImprime::Ligne::GAIN) chiffre(GAIN, montant(ligne.montant), VERT);
        if (ligne.sens == BulletinImprime::Ligne::RETENUE) chiffre(RETENUE, montant(ligne.montant), ROUGE);
        if (ligne.sens == BulletinImprime::Ligne::EMPLOYEUR) chiffre(EMPLOYEUR, montant(ligne.montant), ATTENUE);
    }
    toile_.ligne(GAUCHE, y, DROITE, y, {0.4, BLEU});
    return y - 5 * MM;
}

double BulletinPaiePDFGenerator::dessiner_totaux(double y) {
    const bool patronales = b_.patronales != 0 && !b_.simplifiee;
    // The 5.5 mm between the two heights are the row of contributions, which a simplified payslip
    // lacks. In the full form the rows below bring the last amount 39 mm under the top, 4 mm above
    // the edge of the box. A row added or removed below has to be matched here.
    const double hauteur = (b_.simplifiee ? 37.5 : 43) * MM + (b_.deja_deduites != 0 ? RANG : 0);
    toile_.boite(GAUCHE, y - hauteur, CORPS, hauteur, {.fond = FOND, .rayon = 2 * MM});
    // Kept apart because `y` moves with each row, while the note and the returned height are
    // measured from the box.
    const double bas = y - hauteur;
    y -= 6 * MM;
    const auto retire = [&](double valeur) { return montant(-valeur) + " " + b_.devise; };
    // Writes one row and moves `y` down by a row, so the order of the calls is the order on paper.
    const auto rang = [&](const char* libelle, const std::string& valeur, vn_theme::Couleur couleur) {
        dessiner_montant(toile_, y, tr_impression(libelle), valeur, {F, 9, ATTENUE}, {F, 9, couleur});
        y -= RANG;
    };
    rang(a_traduire("Total des gains (brut)"), montant(b_.brut) + " " + b_.devise, NAVY);
    if (!b_.simplifiee) rang(a_traduire("Cotisations salariales"), retire(b_.cotisations), ROUGE);
    // `retenues` includes the contributions, which have a row of their own; taking them off keeps
    // them from counting twice, so that gross less both rows comes to gross less `retenues`.
    rang(b_.simplifiee ? a_traduire("Retenues") : a_traduire("Autres retenues"), retire(b_.retenues - b_.cotisations), ROUGE);
    // `rang` has already gone down a whole row, and the rule is drawn a little closer to the last
    // one.
    y += 2 * MM;
    toile_.ligne(GAUCHE + RETRAIT, y, DROITE - RETRAIT, y, {0.4, BLEU});
    y -= 6 * MM;
    dessiner_montant(toile_, y, tr_impression("NET À PAYER"), montant(b_.net) + " " + b_.devise, {FB, 12}, {FB, 12});
    y -= 6 * MM;
    rang(a_traduire("Avances perçues sur la période"), retire(b_.avances), b_.avances == 0 ? ATTENUE : ROUGE);
    // Shown without a minus sign, since this part is already inside the net above. The condition
    // is the one that adds a row to `hauteur`, and both have to change together.
    if (b_.deja_deduites != 0)
        rang(a_traduire("dont déjà déduites du net"), montant(b_.deja_deduites) + " " + b_.devise, ATTENUE);
    y -= 1 * MM;
    dessiner_montant(toile_, y, tr_impression("NET À VERSER"), montant(b_.net_a_verser) + " " + b_.devise, {FB, 13}, {FB, 13});
    if (patronales)
        toile_.texte(GAUCHE + RETRAIT, bas - 5 * MM,
                     tr_impression("Pour mémoire — charges patronales : {montant} (n'affectent pas le net à payer)",
                                   {{"montant", montant(b_.patronales) + " " + b_.devise}}),
                     {FS, 8, ATTENUE});
    // The note on the employer's charges sits 5 mm under the box, so 4 mm more are left when it is
    // there.
    return bas - (patronales ? 10 : 6) * MM;
}

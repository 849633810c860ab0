/*
 * Lays out a loaded receipt on a single A4 page, from top to bottom. Heights are measured from the
 * foot of the page, so each block takes the height where it starts, draws below it and returns a
 * smaller one for the next. The signatures keep a reserved zone at the bottom: the table of
 * settled documents and the notes, whose length varies, are cut short to stay out of it. Nothing
 * is written to disk until the last step of generate.
 */
#include "impression/recu_pdf_generator.h"

#include "base/textes.h"
#include "impression/formulaire_pdf.h"
#include "impression/nombres_imprimes.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using namespace charte_impression;
using namespace marges;
using affichage::montant;

namespace {

constexpr double RETRAIT = 4 * MM;
// The height that variable content should stay above: the top of the signatures plus a gap of 4
// mm.
constexpr double BAS_CONTENU = formulaire_pdf::BAS_SIGNATURES + formulaire_pdf::HAUTEUR_SIGNATURES + 4 * MM;

}  // namespace

RecuPaiementPDFGenerator::RecuPaiementPDFGenerator(std::filesystem::path output_path, const RecuImprime& recu)
    : output_path_(std::move(output_path)),
      r_(recu),
      toile_(recu.titre + " " + recu.numero) {}

void RecuPaiementPDFGenerator::generate() {
    toile_.nouvelle_page();
    dessiner_societe(toile_, r_.societe, 0.4);
    // Drawn before the blocks, since what is painted later on a PDF page lies on top; the
    // watermark thus stays behind the text.
    if (!r_.filigrane.empty())
        toile_.texte(A4.largeur / 2, A4.hauteur / 2, r_.filigrane, {FN, 60, FILIGRANE}, Alignement::CENTRE, 35);
    double y =
        formulaire_pdf::dessiner_titre(toile_, HAUT - 28 * MM, r_.titre, tr_impression("N° {numero}", {{"numero", r_.numero}}));
    y = dessiner_dates(y);
    y = dessiner_tiers(y);
    y = dessiner_montant(y);
    y = dessiner_details(y);
    // An empty list or note leaves out its whole section, heading included, and the next block
    // moves up.
    if (!r_.affectations.empty()) y = dessiner_affectations(y);
    if (!r_.notes.empty()) y = dessiner_notes(y);
    formulaire_pdf::dessiner_signatures(toile_, y, r_.signataire_gauche, r_.signataire_droit);
    dessiner_pied_legal(toile_, r_.societe, {.date_edition = true});
    toile_.enregistrer(output_path_);
}

double RecuPaiementPDFGenerator::dessiner_dates(double y) {
    toile_.texte(GAUCHE, y, tr_impression("Date :") + " " + r_.date, {F, 10});
    if (!r_.date_valeur.empty())
        toile_.texte(DROITE, y, tr_impression("Date de valeur :") + " " + r_.date_valeur, {F, 10}, Alignement::DROITE);
    return y - 5 * MM;
}

double RecuPaiementPDFGenerator::dessiner_tiers(double y) {
    // 14 mm hold the heading and the name, and each detail adds 4.5 mm: with three details the box
    // is 27.5 mm high, which leaves 3 mm under the last line.
    const double hauteur = 14 * MM + static_cast<double>(r_.tiers_details.size()) * 4.5 * MM;
    constexpr double PLACE = CORPS - 2 * RETRAIT;
    // A box is placed by its lower edge, hence y - hauteur. It is filled, so it has to be drawn
    // before its texts.
    toile_.boite(GAUCHE, y - hauteur, CORPS, hauteur, {.fond = FOND, .contour = {{0.5, NAVY}}, .rayon = 2 * MM});
    toile_.texte(GAUCHE + RETRAIT, y - 5.5 * MM, majuscules(r_.tiers_titre), {FB, 8.5});
    double ligne = y - 11 * MM;
    toile_.texte(GAUCHE + RETRAIT, ligne, r_.tiers_nom, toile_.ajuster(r_.tiers_nom, {FB, 13}, PLACE));
    // The height is lowered before each detail is written, so the first stands 4.5 mm under the
    // name.
    for (const auto& detail : r_.tiers_details)
        toile_.texte(GAUCHE + RETRAIT, ligne -= 4.5 * MM, detail, toile_.ajuster(detail, {F, 9, ATTENUE}, PLACE));
    return y - hauteur - 5 * MM;
}

double RecuPaiementPDFGenerator::dessiner_montant(double y) {
    toile_.boite(GAUCHE, y - 13 * MM, CORPS, 13 * MM, {.fond = FOND_TOTAL, .rayon = 2 * MM});
    formulaire_pdf::dessiner_montant(toile_, y - 8.7 * MM, tr_impression("MONTANT"), montant(r_.montant) + " " + r_.devise,
                                     {FB, 10}, {FN, 18});
    // The words start 19 mm below y, which is 6 mm under the box of 13 mm. How far they reach is
    // known only to dessiner_lettres, so its result is passed on.
    return formulaire_pdf::dessiner_lettres(toile_, y - 19 * MM, tr_impression("Arrêté à la somme de :"), r_.lettres);
}

double RecuPaiementPDFGenerator::dessiner_details(double y) {
    std::vector<std::pair<std::string, std::string>> details{{a_traduire("Mode de paiement"), r_.mode},
                                                             {a_traduire("Référence"), r_.reference},
                                                             {a_traduire("Banque"), r_.banque},
                                                             {a_traduire("Nature"), r_.nature},
                                                             {a_traduire("Statut"), r_.statut}};
    // Removed before the layout, so that the remaining entries close up and leave no hole in the
    // two columns. A pending payment, for one, has an empty status.
    std::erase_if(details, [](const auto& d) { return d.second.empty(); });
    if (details.empty()) return y;
    toile_.texte(GAUCHE, y, tr_impression("DÉTAILS DU PAIEMENT"), {FB, 9.5});
    toile_.ligne(GAUCHE, y - 2 * MM, DROITE, y - 2 * MM, {0.3});
    y -= 7.5 * MM;
    constexpr double COLONNE = CORPS / 2, VALEUR = 32 * MM;
    for (std::size_t i = 0; i < details.size(); ++i) {
        const auto& [libelle, valeur] = details[i];
        const double x = GAUCHE + static_cast<double>(i % 2) * COLONNE;
        toile_.texte(x, y, tr_impression("{libelle} :", {{"libelle", tr_impression(libelle)}}), {F, 9, ATTENUE});
        toile_.texte(x + VALEUR, y, toile_.raccourcir(valeur, {FB, 9}, COLONNE - VALEUR - 2 * MM), {FB, 9});
        // Goes down after the right column, or after a last entry that stands alone at the left:
        // three entries take two rows, 11 mm.
        if (i % 2 == 1 || i + 1 == details.size()) y -= 5.5 * MM;
    }
    return y - 3 * MM;
}

double RecuPaiementPDFGenerator::dessiner_affectations(double y) {
    constexpr double RANG = 5.5 * MM, BORD = 2 * MM, SOUS_LIGNES = 18 * MM;
    // The left edges of the first three columns, then the right edge at which the amounts end.
    constexpr double X[] = {GAUCHE + BORD, GAUCHE + 0.28 * CORPS + BORD, GAUCHE + 0.6 * CORPS + BORD, DROITE - BORD};
    const auto ligne = [&](double bas, const std::vector<std::string>& textes, const ToilePdf::Ecriture& e) {
        for (std::size_t i = 0; i < 3; ++i) toile_.texte(X[i], bas, toile_.raccourcir(textes[i], e, X[i + 1] - X[i] - BORD), e);
        toile_.texte(X[3], bas, textes[3], e, Alignement::DROITE);
    };
    toile_.texte(GAUCHE, y, tr_impression("PIÈCES RÉGLÉES"), {FB, 9.5});
    y -= 8 * MM;
    toile_.boite(GAUCHE, y, CORPS, 6 * MM, {.fond = FOND});
    ligne(y + 1.8 * MM,
          {tr_impression("Pièce¦document"), tr_impression("Type"), tr_impression("Date"), tr_impression("Montant affecté")},
          {FB, 8});

    // How many rows fit between the headings and the signatures. SOUS_LIGNES keeps 18 mm for what
    // follows the rows: 5 mm after the rule, two totals of 5 mm and a gap of 3 mm. The minimum of
    // 1 also keeps a negative height from being converted to an unsigned number.
    const auto place = static_cast<std::size_t>(std::max(1.0, (y - SOUS_LIGNES - BAS_CONTENU) / RANG));
    const auto& toutes = r_.affectations;
    // When the documents don't all fit, one row is given up for the line that counts the rest:
    // with room for 10 and 12 documents, 9 are listed and the line says 3.
    const std::size_t nombre = toutes.size() <= place ? toutes.size() : std::max<std::size_t>(1, place - 1);
    for (std::size_t i = 0; i < nombre; ++i) {
        y -= RANG;
        if (i % 2 == 1) toile_.boite(GAUCHE, y, CORPS, RANG, {.fond = FOND});
        ligne(y + 1.6 * MM, {toutes[i].document, toutes[i].type, toutes[i].date, montant(toutes[i].montant)}, {F, 8.5});
    }
    if (nombre < toutes.size()) {
        y -= RANG;
        toile_.texte(X[0], y + 1.6 * MM, tr_impression("… et {n} autre(s) pièce(s)", {{"n", toutes.size() - nombre}}),
                     {FS, 8, ATTENUE});
    }
    toile_.ligne(GAUCHE, y, DROITE, y, {0.4, BLEU});
    y -= 5 * MM;
    // Writes one total and moves y down for the next, so the order of the calls is the order on
    // paper.
    const auto total = [&](const char* libelle, double valeur, const ToilePdf::Ecriture& e) {
        toile_.texte(DROITE - BORD, y, tr_impression(libelle) + " " + montant(valeur) + " " + r_.devise, e, Alignement::DROITE);
        y -= 5 * MM;
    };
    // The total is the one stored with the payment, not a sum of the rows, so it doesn't change
    // when rows are left out.
    total(a_traduire("Total affecté :"), r_.applique, {FB, 9});
    // The margin of 0.01 keeps a rounding remainder of the subtraction from printing as a balance.
    if (const double reste = r_.montant - r_.applique; reste > 0.01)
        total(a_traduire("Solde non affecté :"), reste, {F, 9, ATTENUE});
    return y - 3 * MM;
}

double RecuPaiementPDFGenerator::dessiner_notes(double y) {
    const ToilePdf::Ecriture ecriture{F, 9, ATTENUE};
    toile_.texte(GAUCHE, y, tr_impression("OBSERVATIONS"), {FB, 8.5, ATTENUE});
    y -= 5 * MM;
    const auto lignes = toile_.replier(r_.notes, ecriture, CORPS);
    for (std::size_t i = 0; i < lignes.size(); ++i) {
        // What would run into the signatures is left out.
        const bool derniere = y - 4.5 * MM < BAS_CONTENU && i + 1 < lignes.size();
        toile_.texte(GAUCHE, y, derniere ? lignes[i] + " …" : lignes[i], ecriture);
        y -= 4.5 * MM;
        if (derniere) break;
    }
    return y;
}

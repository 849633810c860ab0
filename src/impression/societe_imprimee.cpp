/*
 * Reads the company's row and draws from it the head and the foot of printed pages. `lire_societe`
 * comes first: it also replaces the logo's stored path, and the drawing functions work from the
 * row it returns without touching the database. Texts are gathered with their empty parts removed,
 * measured, shrunk to the room left and only then placed. The head follows the page format it is
 * given, whereas the foot is laid out for A4.
 */
#include "impression/societe_imprimee.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/database_worker.h"
#include "impression/nombres_imprimes.h"
#include "services/societe/fichiers_societe.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

using namespace charte_impression;

namespace {

// Takes its own copy of the pieces, so the removal doesn't reach the caller. With no piece left
// the result is empty.
std::string joindre_presents(std::vector<std::string> morceaux, std::string_view separateur) {
    std::erase(morceaux, "");
    return joindre(morceaux, separateur);
}

// The label depends on the value: an empty value gives an empty text, which `joindre_presents`
// then drops.
std::string precede(const char* libelle, const std::string& valeur) {
    return valeur.empty() ? "" : libelle + valeur;
}

/// The company's own, else the one that lies beside the program.
std::optional<ToilePdf::Image> charger_logo(ToilePdf& toile, const Row& societe) {
    // A logo that is recorded but can't be loaded falls through to the default one. If that fails
    // too the result is empty, and the head is drawn without an image.
    if (!societe.est_vide("logo_chemin"))
        if (auto logo = toile.charger_image(user_data_path(societe.texte("logo_chemin")))) return logo;
    return toile.charger_image(chemins::est_empaquete() ? chemins::executable().parent_path() / "logo.jpg"
                                                        : user_data_path("logo.jpg"));
}

}  // namespace

Row lire_societe(DatabaseWorker& db) {
    // The lowest id wins if there are several rows. An error and an empty table both end as an
    // empty row, so printing goes on.
    Row societe = sans_echec("impression.societe_imprimee", Row(),
                             [&] { return db.fetch_one("SELECT * FROM parametres_societe ORDER BY id").value_or(Row()); });
    // Guarded apart from the reading: a failure here leaves the path as it was stored and keeps
    // the rest of the row.
    if (!societe.est_vide("logo_chemin"))
        sans_echec("impression.societe_imprimee", [&] {
            societe.mettre("logo_chemin", fichiers::en_texte(fichiers_societe::logo(db, societe.texte("logo_chemin"))));
        });
    return societe;
}

void dessiner_societe(ToilePdf& toile, const Row& societe, double epaisseur_trait, FormatPage page) {
    using marges::GAUCHE;
    // Worked out from `page` and not taken from marges::DROITE and HAUT, which hold for upright A4
    // only.
    const double droite = page.largeur - marges::BORD_PAGE, haut = page.hauteur - marges::BORD_PAGE,
                 milieu = (GAUCHE + droite) / 2;
    const double bas = haut - 22 * MM;
    double gauche = GAUCHE, centre = milieu;
    if (const auto logo = charger_logo(toile, societe)) {
        // The tightest of three bounds: never over 0.3, no higher than the band less the 20 kept
        // free above the rule, no wider than 45 mm. A logo of 100 by 50 is held by the first and
        // drawn 30 by 15.
        const double echelle = std::min({0.3, (haut - bas - 20) / logo->hauteur, 45 * MM / logo->largeur});
        toile.image(*logo, GAUCHE, bas + 20, logo->largeur * echelle, logo->hauteur * echelle);
        // Text starts 4 mm after the logo but never beyond the middle, which leaves the name at
        // least the right half.
        gauche = std::min(GAUCHE + logo->largeur * echelle + 4 * MM, milieu);
        centre += 20 * MM;
    }
    const std::string nom = societe.est_vide("raison_sociale") ? "Ma Société" : societe.texte("raison_sociale");
    const auto ecriture = toile.ajuster(nom, {FN, 22}, droite - gauche);
    const double moitie = toile.largeur(nom, ecriture) / 2;
    // Keeps the name between both edges. With edges 100 and 500, centre 350 and half-width 180,
    // the right edge allows 320 and the left asks for 280: the axis is 320 and the name runs from
    // 140 to 500. The left edge has the last word, so the logo isn't overprinted; std::clamp would
    // need the two bounds in order.
    const double axe = std::max(gauche + moitie, std::min(centre, droite - moitie));
    toile.texte(axe, haut - 12 * MM, nom, ecriture, Alignement::CENTRE);

    std::string telephone;
    // The first of the three fields that isn't empty; the later ones are then not read.
    for (const char* champ : {"telephone1", "telephone2", "telephone"})
        if (telephone.empty()) telephone = societe.texte(champ);
    const std::string detail = joindre_presents(
        {societe.texte("nom_court"), societe.texte("adresse_ligne1"), societe.texte("ville"), precede("Tél : ", telephone)},
        " — ");
    // Under the name, as far as both edges leave it room.
    const auto petite = toile.ajuster(detail, {F, 9, ATTENUE}, droite - gauche);
    // Centred on the name's axis, not on the page, then held within the same edges.
    const double demi = toile.largeur(detail, petite) / 2;
    toile.texte(std::max(gauche + demi, std::min(axe, droite - demi)), haut - 18 * MM, detail, petite, Alignement::CENTRE);
    toile.ligne(GAUCHE, bas, droite, bas, {epaisseur_trait, BLEU});
}

// Returns an empty text when the row has none of the three numbers.
std::string identifiants_legaux(const Row& societe, const char* libelle_cnss) {
    return joindre_presents(
        {precede("RCCM : ", societe.texte("numero_rccm")), precede("NIF : ", societe.texte("numero_contribuable")),
         precede(libelle_cnss, societe.texte("numero_cnss"))},
        " | ");
}

std::string mention_edition() {
    // Splits "02/01/2027 18:04" at its first blank, so that a translation may place date and time
    // as it likes. It relies on fmt_date putting a blank between them and none before.
    const std::string moment = fmt_date(maintenant(), true);
    const auto blanc = moment.find(' ');
    return tr_impression("Édité le {date} à {heure}", {{"date", moment.substr(0, blanc)}, {"heure", moment.substr(blanc + 1)}});
}

void dessiner_pied_legal(ToilePdf& toile, const Row& societe, const PiedLegal& pied) {
    using namespace marges;
    const ToilePdf::Ecriture ecriture{F, pied.corps, ATTENUE};
    toile.ligne(GAUCHE, 20 * MM, DROITE, 20 * MM, {0.5, BLEU});
    const std::string forme = societe.texte("forme_juridique");
    // Form and capital make one sentence: if either is missing, nothing is written at this height.
    if (const double capital = societe.reel("capital_social"); !forme.empty() && capital != 0)
        toile.texte(A4.largeur / 2, 16 * MM,
                    affichage::en_devise(tr_impression("{forme} au capital de {capital} FCFA",
                                                       {{"forme", forme}, {"capital", affichage::montant(capital, 0)}})),
                    ecriture, Alignement::CENTRE);
    const std::string identifiants = identifiants_legaux(societe, pied.libelle_cnss);
    // Shrunk to the width of the body, since three long numbers may exceed it. The edition date
    // below shares the height of the capital, at the right margin.
    toile.texte(A4.largeur / 2, 12 * MM, identifiants, toile.ajuster(identifiants, ecriture, CORPS), Alignement::CENTRE);
    if (pied.date_edition) toile.texte(DROITE, 16 * MM, mention_edition(), {FS, 7.5, ATTENUE}, Alignement::DROITE);
}

#include "impression/societe_imprimee.h"

#include "base/textes.h"
#include "config/chemins.h"

using namespace charte_impression;

namespace {

std::string joindre_presents(std::vector<std::string> morceaux, std::string_view separateur) {
    std::erase(morceaux, "");
    return joindre(morceaux, separateur);
}

std::string precede(const char* libelle, const std::string& valeur) {
    return valeur.empty() ? "" : libelle + valeur;
}

std::filesystem::path chemin_logo() {
    return chemins::est_empaquete() ? chemins::executable().parent_path() / "logo.jpg" : user_data_path("logo.jpg");
}

}  // namespace

void dessiner_societe(ToilePdf& toile, const Row& societe, double epaisseur_trait) {
    using namespace marges;
    const double bas = HAUT - 22 * MM;
    double gauche = GAUCHE, centre = CENTRE;
    if (const auto logo = toile.charger_image(chemin_logo())) {
        toile.image(*logo, GAUCHE, bas + 20, logo->largeur * 0.3, logo->hauteur * 0.3);
        gauche = std::min(GAUCHE + logo->largeur * 0.3 + 4 * MM, CENTRE);
        centre += 20 * MM;
    }
    const std::string nom = societe.est_vide("raison_sociale") ? "Ma Société" : societe.texte("raison_sociale");
    const auto ecriture = toile.ajuster(nom, {FN, 22}, DROITE - gauche);
    const double moitie = toile.largeur(nom, ecriture) / 2;
    toile.texte(std::max(gauche + moitie, std::min(centre, DROITE - moitie)), HAUT - 12 * MM, nom, ecriture, Alignement::CENTRE);

    std::string telephone;
    for (const char* champ : {"telephone1", "telephone2", "telephone"})
        if (telephone.empty()) telephone = societe.texte(champ);
    const std::string detail =
        joindre_presents({societe.texte("nom_court"), societe.texte("adresse_ligne1"), precede("Tél : ", telephone)}, " — ");
    toile.texte(CENTRE, HAUT - 18 * MM, detail, toile.ajuster(detail, {F, 9, ATTENUE}, CORPS), Alignement::CENTRE);
    toile.ligne(GAUCHE, bas, DROITE, bas, {epaisseur_trait, BLEU});
}

std::string identifiants_legaux(const Row& societe) {
    return joindre_presents(
        {precede("RCCM : ", societe.texte("numero_rccm")), precede("NIF : ", societe.texte("numero_contribuable")),
         precede("CNSS : ", societe.texte("numero_cnss"))},
        " | ");
}

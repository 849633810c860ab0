/*
 * Turns amounts, rates, dates and other table values into the text people read, and reads typed
 * amounts back. The callers of `ecrire` settle the decimals first; it then groups the thousands
 * and puts in the decimal sign of the language. `valeur` picks the writer by the kind of value,
 * and `figure` adds the currency to amounts and costs. The decimals and the currency are shared by
 * the whole program and replaced by `regler`.
 */
#include "utils/affichage.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "utils/langues.h"
#include "utils/mois.h"

#include <atomic>
#include <cmath>
#include <memory>

namespace affichage {

namespace {

std::atomic<int> decimales_montant = 0;  // as for the franc CFA
// A reader loads its own pointer, so the text it holds stays alive while `regler` puts another in
// its place.
std::atomic<std::shared_ptr<const std::string>> devise_montant = std::make_shared<const std::string>("FCFA");

std::string ecrire(const std::string& nombre) {
    std::string texte = milliers(nombre, FINE);
    // The sign is read as one byte, so a translation of "1,5" must keep it second.
    if (const auto point = texte.find('.'); point != texte.npos) texte[point] = tr("1,5")[1];  // as the language writes it
    return texte;
}

}  // namespace

void regler(int decimales, std::string devise) {
    decimales_montant = std::clamp(decimales, 0, 4);
    devise_montant = std::make_shared<const std::string>(std::move(devise));
}

int decimales() {
    return decimales_montant;
}

std::string montant(double x) {
    return montant(x, decimales());
}

std::string montant(double x, int decimales) {
    return ecrire(nombre_en_texte(arrondi(x, decimales), decimales));
}

std::string prix(double x) {
    // With no decimals set, 1500 equals its rounded value and stays whole, while 12.5 is 0.5 away
    // from it and gets two decimals.
    return montant(x, std::abs(x - arrondi(x, decimales())) < 0.005 ? decimales() : 2);
}

std::string argent(double x) {
    const auto devise = devise_montant.load();
    return devise->empty() ? montant(x) : montant(x) + INSECABLE + *devise;
}

std::string en_devise(std::string_view texte) {
    const auto devise = devise_montant.load();
    if (devise->empty() || *devise == "FCFA" || texte.find("FCFA") == texte.npos) return std::string(texte);
    return remplacer(tr(texte), "FCFA", *devise);
}

std::string entier(double x) {
    return ecrire(nombre_en_texte(x, 0));
}

std::string quantite(double x, int decimales) {
    return ecrire(nombre_en_texte(arrondi(x, decimales)));
}

std::string taux(double x, int decimales) {
    return quantite(x, decimales) + INSECABLE + "%";
}

std::string evolution(double taux) {
    constexpr double FOIS = 1000;
    // 1000 % more is 1 + 1000 / 100 = 11 times as much, so this wording starts at "× 11".
    if (taux >= FOIS) return std::string("×") + INSECABLE + entier(std::round(1 + taux / 100));
    return std::string(taux >= 0 ? "+" : "−") + montant(std::abs(taux), 1) + INSECABLE + "%";
}

std::optional<double> lire_montant(std::string_view texte) {
    const char milliers = tr("1,5")[1] == ',' ? '.' : ',';
    const auto chiffres = [&](std::size_t i) {
        std::size_t n = 0;
        while (i + n < texte.size() && texte[i + n] >= '0' && texte[i + n] <= '9') ++n;
        return n;
    };
    texte = rogner(texte);
    std::size_t i = texte.starts_with('-') || texte.starts_with('+');
    std::size_t n = chiffres(i);
    // Only a first group of one to three digits that doesn't begin with 0 can precede a thousands
    // sign: "0.500" goes on as typed.
    if (!n || n > 3 || texte[i] == '0') return lire_saisie(texte);
    std::string net(texte.substr(0, i += n));
    for (; i < texte.size() && texte[i] == milliers; i += 4) {
        // In French "5.500" has three digits after the point and becomes "5500"; "5.50" has two,
        // so the whole text is read as typed.
        if (chiffres(i + 1) != 3) return lire_saisie(texte);
        net += texte.substr(i + 1, 3);
    }
    return lire_saisie(net += texte.substr(i));
}

std::string valeur(const Value& v, Donnee donnee, std::string_view vide) {
    if (v.est_vide() || (!vide.empty() && v.est_nombre() && v.reel() == 0)) return std::string(vide);
    switch (donnee) {
        case Donnee::DATE: return fmt_date(v.texte());
        case Donnee::INSTANT: return fmt_date(v.texte(), true);
        case Donnee::MOIS: return libelle_mois_court(v.vue(), true);
        case Donnee::OUI_NON: return v.est_texte() ? v.texte() : v.vrai() ? tr("Oui") : tr("Non");
        default: break;
    }
    if (!v.est_nombre()) return v.texte();
    switch (donnee) {
        case Donnee::ENTIER: return entier(v.reel());
        case Donnee::QUANTITE: return quantite(v.reel());
        case Donnee::MONTANT:
        case Donnee::COUT: return montant(v.reel());
        // The sign is dropped here: -3 and 3 read alike.
        case Donnee::ECART: return montant(std::abs(v.reel()));
        case Donnee::TAUX:
        case Donnee::MARGE: return taux(v.reel());
        default: return v.texte();
    }
}

std::string figure(const FigureTableau& figure) {
    const bool argent = figure.donnee == Donnee::MONTANT || figure.donnee == Donnee::COUT;
    // The local `argent` hides the function of that name, hence the qualified call.
    return argent && figure.valeur.est_nombre() ? affichage::argent(figure.valeur.reel()) : valeur(figure.valeur, figure.donnee);
}

}  // namespace affichage

/*
 * Describes each setting of the company and of the software: the table it belongs to, how its
 * field looks, and how its value is brought into range. `tous()` builds the list once, from the
 * entries written by hand and then from each remaining column of the two tables. `reglage()` finds
 * a setting in it by its column name alone. A new column thus gets a plain field without a line
 * here; an entry is needed only for a label, a choice, a help text or a conversion.
 */
#include "ui/parametres/reglages.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "utils/langues.h"

#include <algorithm>
#include <stdexcept>

using namespace fiche;

// Whatever is not of the company belongs to the options: a third kind of record would need a case
// of its own here.
const ModelDef& Reglage::modele() const {
    return fiche == SOCIETE ? PARAMETRES_SOCIETE : OPTIONS_LOGICIEL;
}

namespace reglages {

namespace {

// The default is a template parameter so that each instance is a plain function of the text, which
// can stand in the table of settings. Text that gives no number takes the default, and any number
// is brought between 1 and 12: with `longueur<6>`, "20" gives 12 and "0" gives 1.
template <int DEFAUT>
Value longueur(const std::string& texte) {
    // The type is spelled out because the number read and the two literal bounds are not of the
    // same type, and `std::clamp` could not deduce one.
    return std::clamp<std::int64_t>(lire_entier(texte).value_or(DEFAUT), 1, 12);
}

// For what the user types; `taux_stocke()` does the same for what the base holds.
Value taux(const std::string& texte) {
    return taux_borne(texte);
}
// A stored rate goes through the same bounds as a typed one, so a 150 in the base comes out as
// 100.
Value taux_stocke(const Value& stocke) {
    return taux_borne(stocke.texte());
}

// The field offers the months 1 to 12 only, and a stored number outside them would match no
// choice: 0 becomes 1 and 13 becomes 12.
Value mois(const Value& stocke) {
    return std::clamp<std::int64_t>(stocke.entier(1), 1, 12);
}

// Applied to the stored value, so that a code kept in small letters compares equal to the same
// code in capitals: "ean13" comes out as "EAN13".
Value en_capitales(const Value& stockee) {
    return majuscules(stockee.texte());
}

// The stored language is passed through the printing rules first, since the languages of the
// screen are not all offered for printing.
Value langue(const Value& stockee) {
    return langues::normaliser_impression(stockee.texte());
}

// Shared by the amounts and the quantities, which thus accept the same numbers of decimals, 0 to
// 4.
const auto decimales = parmi({0, 1, 2, 3, 4});
// Two wordings of the empty choice, as French needs the feminine for a tax.
const auto sans = aucun("(aucun)"), sans_taxe = aucun("(aucune)");

/// A setting that needs no word of its own is a column of its table, and stands in no list here.
std::vector<Reglage> avec_les_autres(std::vector<Reglage> reglages) {
    // Completes the list with the columns that have no entry yet. The test looks at the name only,
    // not at the table, and sees what was just added: if both tables had a column of the same
    // name, only the company's would get in. Names must therefore differ across the two tables.
    // `module_stock_actif`, for one, has no entry below and gets its plain field here.
    for (const auto& [fiche, modele] : {std::pair{Reglage::SOCIETE, &PARAMETRES_SOCIETE}, {Reglage::OPTIONS, &OPTIONS_LOGICIEL}})
        for (const ColonneDef& colonne : modele->colonnes)
            if (std::ranges::none_of(reglages, [&](const Reglage& r) { return colonne.nom == r.champ.colonne; }))
                reglages.push_back({fiche, ChampDef(colonne.nom.c_str())});
    return reglages;
}

// Built at the first call and kept until the program ends, so later calls cost nothing and
// references to its items stay valid.
const std::vector<Reglage>& tous() {
    using enum Reglage::Fiche;
    // An entry gives the table, then the field, then two optional conversions: one from the typed
    // text, one from the stored value. `nullptr` holds the place of the first when only the second
    // is needed, as for the month. `remise_libre_max` has both. The order counts: a conversion put
    // in the wrong place would not take the right kind of argument.
    static const std::vector<Reglage> REGLAGES = avec_les_autres({
        // The company
        {SOCIETE, {"forme_juridique", indice("SARL, SA…")}},
        {SOCIETE, {"capital_social", montant}},
        {SOCIETE, {"repertoire_fichiers", indice("ex : data/fichiers  (relatif) ou  D:\\Vernalis\\fichiers  (absolu)")}},
        {SOCIETE, {"devise_code", indice("XAF")}},
        {SOCIETE, {"devise_libelle", indice("Franc CFA")}},
        {SOCIETE, {"devise_symbole", indice("FCFA")}},
        {SOCIETE, {"nb_decimales_montant", decimales}},
        {SOCIETE, {"nb_decimales_quantite", decimales}},
        {SOCIETE,
         {"exercice_debut_mois", parmi({{1, "Janvier"},
                                        {2, "Février"},
                                        {3, "Mars"},
                                        {4, "Avril"},
                                        {5, "Mai"},
                                        {6, "Juin"},
                                        {7, "Juillet"},
                                        {8, "Août"},
                                        {9, "Septembre"},
                                        {10, "Octobre"},
                                        {11, "Novembre"},
                                        {12, "Décembre"}})},
         nullptr,
         mois},
        {SOCIETE, {"pied_facture_texte", note}},
        {SOCIETE, {"conditions_vente", note}},
        {SOCIETE,
         {"autoriser_vente_negative",
          aide("Réglage général de la société. La fiche article a le dernier mot : un article dont l'option "
               "est décochée reste bloqué.")}},

        // Modules
        {OPTIONS,
         {"bundle", parmi({{"light", "Light"},
                           {"normal", "Normal"},
                           {"advanced", "Avancé"},
                           {"full", "Complet"},
                           {"custom", "Personnalisé"}})}},
        {OPTIONS, {"module_pos_actif", aide("Les réglages du point de vente se font dans l'onglet Point de vente.")}},
        {OPTIONS,
         {"module_abonnements_actif",
          aide("Contrats de vente et d'achat facturés à échéance fixe. Demande le module Facturation.")}},
        {OPTIONS,
         {"abo_activite_principale",
          aide("La vente d'abonnements est l'activité principale : son menu passe en tête, le tableau de bord s'ouvre "
               "sur le revenu récurrent, et les ventes classiques deviennent des ventes accessoires.")}},
        {OPTIONS,
         {"abo_ventes_classiques", parmi({{"ENSEMBLE", "Avec les abonnements"}, {"SEPAREES", "Gérées à part"}}),
          aide("Avec les abonnements : listes et états de ventes ouvrent sur toutes les ventes. Gérées à part : ils "
               "ouvrent sur les abonnements.")}},
        {OPTIONS, {"langue_impression", parmi({}), aide("L'arabe et le chinois ne servent qu'à l'écran.")}, nullptr, langue},

        // Sales and payments
        {OPTIONS,
         {"facturer_si_stock_negatif",
          aide("Autorisation générale. Un article dont l'option « Autoriser la vente en stock négatif » est "
               "décochée reste bloqué même si cette case est cochée : le réglage de l'article prime "
               "toujours.")}},
        {OPTIONS,
         {"afficher_composants_saisie",
          aide("Réglage par défaut. Décoché, les lignes de composant sont masquées dans la liste des lignes "
               "de la pièce (elles restent créées et déstockées). Chaque article composé peut imposer son "
               "propre choix.")}},
        {OPTIONS, {"mode_paiement_defaut_app", sans}},
        {OPTIONS, {"mode_paiement_defaut_clients", sans}},
        {OPTIONS, {"mode_paiement_defaut_fournisseurs", sans}},
        {OPTIONS, {"mode_reglement_vente_defaut", sans}},
        {OPTIONS, {"mode_reglement_achat_defaut", sans}},
        {OPTIONS,
         {"mode_reglement_depense_defaut", sans,
          aide("Mode appliqué aux paiements de dépenses quand la dépense n'en précise aucun. Laissé sur "
               "« (aucun) », c'est le mode par défaut de l'application (Paramètres > Commercial) qui "
               "s'applique.")}},
        {OPTIONS,
         {"mode_reglement_salaire_defaut", sans,
          aide("Mode appliqué aux paiements de salaires quand ni le salarié ni le bulletin n'en précisent. "
               "Laissé sur « (aucun) », c'est le mode par défaut de l'application (Paramètres > Commercial) "
               "qui s'applique.")}},

        // Point of sale
        {OPTIONS,
         {"pos_mode_facturation",
          aide("Sans le module Facturation, une vente du point de vente reste toujours un ticket. Une facture née d'un "
               "ticket ne touche ni au stock ni à la caisse : le ticket l'a déjà fait.")}},
        {OPTIONS, {"pos_client_comptoir_code", [](ChampDef& c) { c.genre = ChampDef::TEXTE; }}},
        {OPTIONS,
         {"pos_mdp_caissier",
          aide("À l'ouverture de la caisse, un caissier autre que l'utilisateur connecté saisit son propre mot de "
               "passe. Décoché, il est désigné sans mot de passe.")}},
        {OPTIONS,
         {"pos_cumul_origine",
          aide("Imprime sur le X et le Z de caisse le total des ventes depuis la première clôture de la caisse. "
               "Décoché, il n'est plus imprimé — le compteur continue d'avancer.")}},

        // Taxes and discounts
        {OPTIONS, {"taxe_defaut_vente", sans_taxe}},
        {OPTIONS, {"taxe_defaut_achat", sans_taxe}},
        {OPTIONS, {"taxe_exception_code", aucun("(choisir une taxe)")}},
        {OPTIONS,
         {"taxe_exception_domaine", parmi({{"VENTE", "Ventes"}, {"ACHAT", "Achats"}, {"LES_DEUX", "Ventes et achats"}})}},
        {OPTIONS,
         {"mode_application_remises",
          parmi({{"PRIORITE", "Priorité — la plus favorable au client"}, {"CASCADE", "Cascade — remises cumulées"}})}},
        {OPTIONS,
         {"remise_libre_max", indice(a_traduire("0 = aucune")),
          aide("Remise qu'un opérateur peut accorder à n'importe quel client, même sans remise négociée — sur une "
               "ligne ou en pied de document. Un utilisateur détenant le droit « Remise libre » n'est pas limité ; "
               "la remise maximale d'un article reste dans tous les cas un plafond.")},
         taux,
         taux_stocke},

        // Codes
        {OPTIONS,
         {"racine_code_barre", indice("Si la famille n'en a pas"),
          aide("Préfixe utilisé pour toutes les familles sans racine propre")}},
        {OPTIONS, {"type_code_barres"}, nullptr, en_capitales},
        {OPTIONS, {"racine_code_client", indice("ex : CLI-"), si_vide("CLI-")}},
        {OPTIONS, {"longueur_code_client", indice("chiffres")}, longueur<6>},
        {OPTIONS, {"racine_code_fournisseur", indice("ex : FOU-"), si_vide("FOU-")}},
        {OPTIONS, {"longueur_code_fournisseur", indice("chiffres")}, longueur<6>},
        {OPTIONS, {"racine_code_employe", indice("ex : EMP-"), si_vide("EMP-")}},
        {OPTIONS, {"longueur_code_employe", indice("chiffres")}, longueur<3>},
    });
    // Nothing may add to or reorder the list after this: `reglage()` hands out references to its
    // items.
    return REGLAGES;
}

}  // namespace

// The name has to be written exactly as the column. The returned reference lasts as long as the
// program.
const Reglage& reglage(std::string_view colonne) {
    const auto it = std::ranges::find(tous(), colonne, [](const Reglage& r) { return std::string_view(r.champ.colonne); });
    // An unknown name is a mistake in the code, not in the data, so it throws rather than giving
    // an empty setting. Thrown while a tab is being made, it is caught by
    // `ParamsDialog::garnir()`, which shows the message in place of that tab.
    if (it == tous().end()) throw std::invalid_argument("no setting " + std::string(colonne));
    return *it;
}

// The one place that sets the limits of a percentage, for typed and stored rates alike. Text that
// cannot be read counts as 0, which for the free discount means none; "-5" gives 0, "12" stays 12
// and "150" gives 100.
double taux_borne(std::string_view texte) {
    return std::clamp(lire_saisie(texte).value_or(0), 0.0, 100.0);
}

}  // namespace reglages

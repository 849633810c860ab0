#pragma once
// The tools: each answers one kind of question with the figures that the screens show. They only read, and ask for the rights and
// the modules at every call.
//
// tool                what it may be given besides `cumul`
// top_articles        periode, n, mesure, colonnes; noms: CLIENT, FAMILLE; champ: "moins", those that sell least
// top_clients         periode, n, mesure, colonnes; champ: "moins"
// ca_par_famille      periode, mesure, colonnes; noms: FAMILLE, for it alone
// articles_invendus   depuis_jours, en_stock, colonnes
// ventes_par_mois     periode; noms: ARTICLE, FAMILLE, CLIENT
// clients_inactifs    depuis_jours
// clients_limites     champ: "bloques", "plafond", those who owe more than theirs
// nouveaux_clients    periode
// creances, creances_echues, creances_a_venir
//                     periode, horizon_jours, depuis_jours of what is late, n of those who owe most; noms: CLIENT. The first one
//                     is all that is owed, due or not
// dettes, dettes_echues, dettes_a_venir
//                     the same; noms: FOURNISSEUR
// vendeurs            periode; noms: EMPLOYE
// parts               periode, n; noms: CLIENT, ARTICLE, FAMILLE; champ: "clients", "articles", the n largest ones
// delais              periode, of invoices that are paid; noms: CLIENT; champ: "courts", "fournisseurs", those that we paid
// etat_stock          champ: "" for all of it, "quantite", "valeur", the articles of which there is most
// ca_periode          periode; champ: "par_jour", "jours_semaine", "semaines", "trimestres", "meilleurs_jours",
//                     "meilleures_semaines", "meilleurs_mois", "moins_bons_mois"
// resultat            periode; champ: "" for the result itself, "moyen", "achats", "encaisse", "decaisse", "flux", "especes",
//                     "tva", "tva_due", "par_mode", with MODE
// depenses            periode; noms: CATEGORIE; champ: "BROUILLON", "VALIDE", those that wait
// alertes_stock       noms: FAMILLE
// lots_peremption     horizon_jours; noms: ARTICLE, for all its lots
// valeur_stock        noms: ARTICLE or FAMILLE, DEPOT; champ: "depots", "familles", of each
// mouvements_stock    periode; noms: ARTICLE; champ: "TRANSFERT", "PERTE", "" for all but transfers
// effectif            champ: "clients", "fournisseurs", "articles", with FAMILLE, "employes"; "acheteurs", with periode
// solde_caisse
// portefeuilles       noms: MODE
// payeurs, tickets    periode
// top_fournisseurs    periode, n
// articles_achetes    periode; noms: ARTICLE, FAMILLE, FOURNISSEUR
// fournisseurs_article
//                     periode; noms: ARTICLE, FOURNISSEUR
// paiements_emis      periode; noms: MODE; champ: "fournisseurs"
// salaires            periode, of the payslips; noms: EMPLOYE; champ: "verses", what was paid in it first, "dus", "moyen",
//                     "classes", "cout"
// avances             champ: "clients", "fournisseurs", "trop_percus"; noms: one of them
// fiche_tiers         noms: CLIENT or FOURNISSEUR; champ: "contact", "telephone", "email", "adresse", "solde",
//                     "derniere_piece", "dernier_achat", "dernier_paiement", "activite" and "articles", these two with periode
//                     and mesure
// fiche_article       noms: ARTICLE; champ: "stock", with DEPOT; "prix", with CLIENT; "tarifs"; "" for both; "code";
//                     "ventes" and "prix_vendu", with periode, mesure and CLIENT; "stock" of a day that is over, with periode;
//                     "achat", the last one; "achats" and "mouvements", with periode; "derniere_vente"
// articles_en_stock   noms: DEPOT, FAMILLE; champ: "epuises", those of which nothing is left
// piece               numero, of a document, a payment or a lot; noms: CLIENT, whose it should be; champ: "tiers", whose it
//                     is; "lignes"
// factures            periode, n (an amount); noms: ARTICLE; champ: "", "BROUILLON", "ANNULE", "PARTIEL", "dues", "achats",
//                     "devis", "devis_ouverts", "dernier_devis", "moyenne", "plus_de", "moins_de", "derniere", "dernier_achat",
//                     "premiere", "premiere_due", "grosse", "petite"
//
// Nothing else reaches them: a question that names what its tool does not take is asked back, and never answered without it.

#include "services/assistant/reponse.h"

#include <functional>

namespace assistant::outils {

/// Why the user may not have this tool now, ready to show; empty when he may.
std::string refus(DatabaseWorker& db, std::string_view intention);

/// Whether it is told of fifty soaps together, or of one alone.
bool se_dit_de_plusieurs(const Demande& demande);

/// `jour`: today, by the base.
Reponse executer(DatabaseWorker& db, const Demande& demande, const Date& jour);

/// What changed, by name, « +1 000 » as `mesurer` says it: rises and falls apart, the largest of each first.
std::string dire_les_ecarts(const std::map<std::string, double>& ecarts, const std::function<std::string(double)>& mesurer);
/// « Quelle famille a le plus augmenté »: the same, of two rankings of sales.
Reponse ecarts_des_ventes(DatabaseWorker& db, const Demande& recente, const Demande& ancienne, const Date& jour);

/// Whose document it is: a client or a supplier, or nothing.
std::optional<Entite> tiers_du_document(DatabaseWorker& db, std::string_view numero);

}  // namespace assistant::outils

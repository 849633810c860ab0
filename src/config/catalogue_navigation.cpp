#include "config/catalogue_navigation.h"

#include "utils/langues.h"

namespace catalogue_navigation {

const std::vector<Groupe> GROUPES_BARRE = {
    {"NAVIGATION", a_traduire("Navigation")}, {"CREATION", a_traduire("Création rapide")},
    {"COMMERCIAL", a_traduire("Commercial")}, {"ACHATS", a_traduire("Achats")},
    {"STOCK", a_traduire("Stock")},           {"RH", a_traduire("RH & Paie")},
    {"RAPPORTS", a_traduire("Rapports")},     {"EXPORT", a_traduire("Export")},
    {"FENETRE", a_traduire("Fenêtre")},
};

const std::vector<Groupe> GROUPES_LATERAUX = {
    {"PRINCIPAL", a_traduire("Principal")},   {"COMMERCIAL", a_traduire("Commercial")},     {"POS", a_traduire("Point de vente")},
    {"ACHATS", a_traduire("Achats")},         {"ABONNEMENTS", a_traduire("Abonnements")},   {"DEPENSES", a_traduire("Dépenses")},
    {"STOCK", a_traduire("Stock")},           {"COMPTABILITE", a_traduire("Comptabilité")}, {"RH", a_traduire("RH & Paie")},
    {"PARAMETRES", a_traduire("Paramètres")},
};

const std::vector<EntreeBarre> ENTREES_BARRE = {
    {"toggle_sidebar", a_traduire("◀ Nav"), a_traduire("Afficher/Masquer la barre latérale"), "NAVIGATION"},
    {"toggle_assistant", a_traduire("◀ Assistant"), a_traduire("Afficher/Masquer l'assistant virtuel (Ctrl+Maj+A)"),
     "NAVIGATION"},
    {"nouvelle_facture", a_traduire("+ Facture"), a_traduire("Nouvelle facture de vente"), "CREATION"},
    {"nouveau_devis", a_traduire("+ Devis"), a_traduire("Nouveau devis / Proforma"), "CREATION"},
    {"encaissement", a_traduire("+ Paiement"), a_traduire("Ouvrir les paiements reçus"), "CREATION"},
    {"pos", a_traduire("Point de vente"), a_traduire("Ouvrir le point de vente (F9)"), "CREATION"},
    {"rechercher", a_traduire("Rechercher"), a_traduire("Rechercher un document ou une fiche (Ctrl+F)"), "NAVIGATION"},
    {"clients", a_traduire("Clients"), a_traduire("Ouvrir le panneau Clients"), "NAVIGATION"},
    {"projets", a_traduire("Projets"), a_traduire("Ouvrir le panneau Projets"), "NAVIGATION"},
    {"fournisseurs", a_traduire("Fournisseurs"), a_traduire("Ouvrir le panneau Fournisseurs"), "NAVIGATION"},
    {"employes", a_traduire("Employés"), a_traduire("Ouvrir le panneau Employés"), "NAVIGATION"},
    {"articles", a_traduire("Articles"), a_traduire("Ouvrir le panneau Articles"), "NAVIGATION"},
    {"rapports", a_traduire("Rapports"), a_traduire("Ouvrir les rapports"), "RAPPORTS"},
    {"imprimer", a_traduire("Imprimer"), a_traduire("Imprimer le document (Ctrl+P)"), "EXPORT"},
    {"actualiser", a_traduire("↻ Actua."), a_traduire("Actualiser le panneau (F5)"), "FENETRE"},
    {"fermer_onglet", a_traduire("✕ Fermer"), a_traduire("Fermer l'onglet actif"), "FENETRE"},
};

const std::vector<std::string> BARRE_PAR_DEFAUT = {
    "toggle_sidebar", "toggle_assistant", "rechercher",   "nouvelle_facture", "nouveau_devis", "encaissement", "pos",
    "clients",        "projets",          "fournisseurs", "employes",         "articles",      "rapports",     "imprimer",
    "actualiser",     "fermer_onglet",
};

const std::vector<EntreeLaterale> ENTREES_LATERALES = {
    {"dashboard", "⌂", a_traduire("Tableau de bord"), "PRINCIPAL"},
    {"clients", "▤", a_traduire("Clients"), "COMMERCIAL"},
    {"encaissements", "▤", a_traduire("Paiements"), "COMMERCIAL"},
    {"promotions", "▤", a_traduire("Promotions"), "COMMERCIAL"},
    {"caisse", "▤", a_traduire("Caisse"), "COMMERCIAL"},
    {"projets", "▤", a_traduire("Projets"), "COMMERCIAL"},
    {"pos", "▤", a_traduire("Ouvrir le point de vente"), "POS"},
    {"tickets_pos", "▤", a_traduire("Tickets de caisse"), "POS"},
    {"fournisseurs", "▥", a_traduire("Fournisseurs"), "ACHATS"},
    {"abonnements", "▤", a_traduire("Abonnements"), "ABONNEMENTS"},
    {"articles_abonnement", "▦", a_traduire("Articles d'abonnement"), "ABONNEMENTS"},
    {"depenses", "▧", a_traduire("Dépenses"), "DEPENSES"},
    {"stock", "▦", a_traduire("Articles & Stock"), "STOCK"},
    {"mouvements", "▦", a_traduire("Mouvements"), "STOCK"},
    {"mvt_entree", "▦", a_traduire("＋ Entrée de stock"), "STOCK"},
    {"mvt_sortie", "▦", a_traduire("－ Sortie de stock"), "STOCK"},
    {"mvt_transfert", "▦", a_traduire("⇄ Transfert"), "STOCK"},
    {"journal_stock", "▦", a_traduire("Journal de stock"), "STOCK"},
    {"inventaire", "▦", a_traduire("Inventaire"), "STOCK"},
    {"familles", "▦", a_traduire("Familles articles"), "STOCK"},
    {"lots", "▦", a_traduire("Lots & péremption"), "STOCK"},
    {"journaux", "▧", a_traduire("Journaux"), "COMPTABILITE"},
    {"grands_livres", "▧", a_traduire("Grands livres"), "COMPTABILITE"},
    {"balances", "▧", a_traduire("Balances"), "COMPTABILITE"},
    {"plan_comptable", "▧", a_traduire("Plan comptable"), "COMPTABILITE"},
    {"taxes", "▧", a_traduire("Taxes & Impôts"), "COMPTABILITE"},
    {"employes", "▨", a_traduire("Employés"), "RH"},
    {"paie", "▨", a_traduire("Bulletins de paie"), "RH"},
    {"rubriques", "▨", a_traduire("Rubriques paie"), "RH"},
    {"parametres", "⚙", a_traduire("Paramètres"), "PARAMETRES"},
};

std::string libelle_groupe(const std::vector<Groupe>& groupes, std::string_view cle) {
    for (const auto& groupe : groupes)
        if (groupe.cle == cle) return groupe.libelle;
    return std::string(cle);
}

std::string_view action_laterale(std::string_view id) {
    if (id == "mvt_entree") return "ENTREE";
    if (id == "mvt_sortie") return "SORTIE";
    if (id == "mvt_transfert") return "TRANSFERT";
    if (id == "pos") return "POS";
    return {};
}

using M = MiseAJourPrefs;
const std::vector<MiseAJourPrefs> MISES_A_JOUR_PREFS = {
    {"0001_paie_rh_visible", {{M::LATERALE, "paie", "employes"}, {M::GROUPE_LATERAL, "RH", ""}}},
    {"0002_caisse_visible", {{M::LATERALE, "caisse", "promotions"}, {M::GROUPE_LATERAL, "COMMERCIAL", ""}}},
    {"0003_projets_visible", {{M::LATERALE, "projets", "caisse"}, {M::GROUPE_LATERAL, "COMMERCIAL", ""}}},
    {"0004_projets_toolbar", {{M::BARRE, "projets", "clients"}}},
    {"0005_journal_stock_visible", {{M::LATERALE, "journal_stock", "mouvements"}, {M::GROUPE_LATERAL, "STOCK", ""}}},
    {"0006_saisie_mouvements_visible",
     {{M::LATERALE, "mvt_entree", "mouvements"},
      {M::LATERALE, "mvt_sortie", "mvt_entree"},
      {M::LATERALE, "mvt_transfert", "mvt_sortie"},
      {M::GROUPE_LATERAL, "STOCK", ""}}},
    {"0007_groupe_depenses", {{M::LATERALE, "depenses", "fournisseurs", true}, {M::GROUPE_LATERAL, "DEPENSES", "ACHATS"}}},
    {"0008_point_de_vente_visible",
     {{M::LATERALE, "pos", "caisse"},
      {M::LATERALE, "tickets_pos", "pos"},
      {M::GROUPE_LATERAL, "COMMERCIAL", ""},
      {M::BARRE, "pos", "encaissement"}}},
    {"0009_groupe_point_de_vente", {{M::GROUPE_LATERAL, "POS", "COMMERCIAL"}}},
    {"0010_rechercher_toolbar", {{M::BARRE, "rechercher", "toggle_sidebar"}}},
    {"0011_groupe_abonnements", {{M::LATERALE, "abonnements", "fournisseurs"}, {M::GROUPE_LATERAL, "ABONNEMENTS", "ACHATS"}}},
    {"0012_articles_abonnement_visible", {{M::LATERALE, "articles_abonnement", "abonnements"}}},
    {"0013_assistant_toolbar", {{M::BARRE, "toggle_assistant", "toggle_sidebar"}}},
};

}  // namespace catalogue_navigation

/*
 * Holds the table of what a user can open or launch, and derives from it what the toolbar and the
 * side panel list. A row gives an id, a title, a right, the modules it names and its place in up
 * to three surfaces: menu, toolbar, side panel. Text keys tie those places to the group and menu
 * lists, and a row can be traced back through them to its side panel group. A separate check lets
 * the caller prove that something answers for the ids. The tables are built once and then stay
 * unchanged, so pointers and references into them hold until the program ends.
 */
#include "config/catalogue_navigation.h"

#include "utils/langues.h"

#include <algorithm>
#include <stdexcept>

namespace catalogue_navigation {

using enum Nature;
using M = Module;

// The key is what a row writes in its `.barre` place; the label is what libelle_groupe() gives for
// it. A key has meaning within its own list: "COMMERCIAL" is found here, in the side panel groups
// and in the menus as three separate rows. This vector and the two below are built while the
// program starts, unlike the lists behind functions, so a static initializer in another file
// cannot count on them being filled yet.
const std::vector<Groupe> GROUPES_BARRE = {
    {"NAVIGATION", a_traduire("Navigation")}, {"CREATION", a_traduire("Création rapide")},
    {"COMMERCIAL", a_traduire("Commercial")}, {"ACHATS", a_traduire("Achats")},
    {"STOCK", a_traduire("Stock")},           {"RH", a_traduire("RH & Paie")},
    {"RAPPORTS", a_traduire("Rapports")},     {"EXPORT", a_traduire("Export")},
    {"FENETRE", a_traduire("Fenêtre")},
};

// The third field names modules tied to the whole group, and stays empty when left out. Rows can
// thus do without repeating them: "pos" lists no module itself, but its group lists M::POS.
// groupe_de() is how a caller gets from a row to that list, even for a row that has a menu place
// and no side panel place. For this to work, a group and the menu of the same subject must share
// their key, as "COMPTABILITE" does here and in MENUS; renaming one alone makes groupe_de() return
// null for rows found through the menu.
const std::vector<Groupe> GROUPES_LATERAUX = {
    {"PRINCIPAL", a_traduire("Principal")},
    {"COMMERCIAL", a_traduire("Commercial")},
    {"POS", a_traduire("Point de vente"), {M::POS}},
    {"ACHATS", a_traduire("Achats")},
    {"ABONNEMENTS", a_traduire("Abonnements"), {M::ABONNEMENTS}},
    {"DEPENSES", a_traduire("Dépenses"), {M::COMPTABILITE, M::FACTURATION, M::CAISSE, M::PROJETS}},
    {"STOCK", a_traduire("Stock")},
    {"COMPTABILITE", a_traduire("Comptabilité"), {M::COMPTABILITE}},
    {"RH", a_traduire("RH & Paie"), {M::PAIE_RH}},
    {"PARAMETRES", a_traduire("Paramètres")},
};

// A menu with a third field sits inside another: "JOURNAUX" lies in "COMPTABILITE", "DONNEES" in
// "FICHIER". The parents named here are themselves top-level menus, and groupe_de() leans on that,
// since it goes through this list once. A nested menu placed under another nested one would need
// its parent's row further down than its own to be resolved to the top. To fill a later field of a
// menu that has no parent, pass {} for the place, as "ABONNEMENTS" does.
const std::vector<Menu> MENUS = {
    {"FICHIER", a_traduire("&Fichier")},
    {"DONNEES", a_traduire("&Données"), {"FICHIER", 40}},
    {"COMMERCIAL", a_traduire("&Commercial")},
    {"POS", a_traduire("&Point de vente")},
    {"ACHATS", a_traduire("&Achats")},
    {"ABONNEMENTS", a_traduire("A&bonnements"), {}, "abonnements"},
    {"DEPENSES", a_traduire("&Dépenses")},
    {"STOCK", a_traduire("&Stock")},
    {"COMPTABILITE", a_traduire("&Comptabilité")},
    {"JOURNAUX", a_traduire("Journaux"), {"COMPTABILITE", 10}},
    {"GRAND_LIVRE", a_traduire("Grand livre"), {"COMPTABILITE", 10}},
    {"RH", a_traduire("&RH & Paie")},
    {"RAPPORTS", a_traduire("&Rapports")},
    {"FENETRE", a_traduire("&Fenêtre")},
    {"AFFICHAGE", a_traduire("Affic&hage")},
    {"LANGUE", a_traduire("&Langue"), {"AFFICHAGE", 20}},
    {"AIDE", a_traduire("&Aide")},
};

// clang-format off
const std::vector<Entree>& entrees() {
    // Designated initializers must follow the order in which Entree declares its members, so a new
    // row keeps the order seen here: id, titre, droit, modules, laterale, menu, barre, nature,
    // ouvre. A member left out takes its default; "parametres", "autorisations",
    // "postes_connectes" and "appareils_mobiles" leave out the right, so a change of that default
    // touches them. Ids must be unique, as trouver() stops at the first match. Row order matters
    // too: the toolbar and side panel lists keep it. A right on an act such as "creation_base"
    // takes no permission but "LIST".
    static const std::vector<Entree> ENTREES = {
        {.id = "dashboard", .titre = a_traduire("Tableau de bord"), .droit = POUR_TOUS, .laterale = {"PRINCIPAL"},
            .menu = {"FENETRE", 30, a_traduire("Revenir au tableau de bord\tCtrl+Home")}},
        {.id = "toggle_sidebar", .titre = a_traduire("Barre latérale"), .droit = POUR_TOUS,
            .menu = {"FENETRE", 10, a_traduire("Afficher / Masquer la barre latérale\tCtrl+\\")},
            .barre = {"NAVIGATION", a_traduire("◀ Nav"), a_traduire("Afficher/Masquer la barre latérale")}, .nature = COMMANDE},
        {.id = "toggle_assistant", .titre = a_traduire("Assistant virtuel"), .droit = POUR_TOUS,
            .menu = {"FENETRE", 10, a_traduire("Afficher / Masquer l'assistant\tCtrl+Shift+A")},
            .barre = {"NAVIGATION", a_traduire("◀ Assistant"), a_traduire("Afficher/Masquer l'assistant virtuel (Ctrl+Maj+A)")},
            .nature = COMMANDE},
        {.id = "rechercher", .titre = a_traduire("Rechercher"), .droit = POUR_TOUS,
            .menu = {"FICHIER", 20, a_traduire("Rec&hercher...\tCtrl+F")},
            .barre = {"NAVIGATION", a_traduire("Rechercher"), a_traduire("Rechercher un document ou une fiche (Ctrl+F)")},
            .nature = COMMANDE},

        // Sales
        {.id = "clients", .titre = a_traduire("Clients"), .droit = Droit{"clients"}, .laterale = {"COMMERCIAL"},
            .menu = {"COMMERCIAL", 10},
            .barre = {"NAVIGATION", a_traduire("Clients"), a_traduire("Ouvrir le panneau Clients")}},
        {.id = "categories_tiers", .titre = a_traduire("Catégories de tiers"), .droit = Droit{"categories_tiers"},
            .menu = {"COMMERCIAL", 30}},
        {.id = "encaissements", .titre = a_traduire("Paiements reçus"), .droit = Droit{"reglements"}, .modules = {M::FACTURATION},
            .laterale = {"COMMERCIAL"}, .menu = {"COMMERCIAL", 10, a_traduire("Paiements")}},
        {.id = "promotions", .titre = a_traduire("Promotions"), .droit = Droit{"promotions"}, .modules = {M::FACTURATION},
            .laterale = {"COMMERCIAL"}},
        {.id = "caisse", .titre = a_traduire("Caisse"), .droit = Droit{"sessions_caisse"}, .modules = {M::CAISSE},
            .laterale = {"COMMERCIAL"}},
        {.id = "projets", .titre = a_traduire("Projets"), .droit = Droit{"projets"}, .modules = {M::PROJETS},
            .laterale = {"COMMERCIAL"}, .menu = {"COMMERCIAL", 20},
            .barre = {"NAVIGATION", a_traduire("Projets"), a_traduire("Ouvrir le panneau Projets")}},
        {.id = "nouvelle_facture", .titre = a_traduire("Nouvelle facture"), .droit = Droit{"entetes_documents", "CREATE"},
            .modules = {M::FACTURATION},
            .barre = {"CREATION", a_traduire("+ Facture"), a_traduire("Nouvelle facture de vente")}, .nature = COMMANDE},
        {.id = "nouveau_devis", .titre = a_traduire("Nouveau devis"), .droit = Droit{"entetes_documents", "CREATE"},
            .modules = {M::FACTURATION},
            .barre = {"CREATION", a_traduire("+ Devis"), a_traduire("Nouveau devis / Proforma")}, .nature = COMMANDE},
        {.id = "encaissement", .titre = a_traduire("Paiements reçus"), .droit = Droit{"reglements", "CREATE"},
            .modules = {M::FACTURATION},
            .barre = {"CREATION", a_traduire("+ Paiement"), a_traduire("Ouvrir les paiements reçus")}, .ouvre = "encaissements"},

        // Point of sale
        {.id = "pos", .titre = a_traduire("Point de vente"), .droit = Droit{"tickets_pos", "CREATE"},
            .laterale = {"POS", a_traduire("Ouvrir le point de vente")},
            .menu = {"POS", 10, a_traduire("Ouvrir le point de vente...\tF9")},
            .barre = {"CREATION", a_traduire("Point de vente"), a_traduire("Ouvrir le point de vente (F9)")}, .nature = COMMANDE},
        {.id = "tickets_pos", .titre = a_traduire("Tickets de caisse"), .droit = Droit{"tickets_pos"}, .laterale = {"POS"},
            .menu = {"POS", 10}},

        // Purchases
        {.id = "fournisseurs", .titre = a_traduire("Fournisseurs"), .droit = Droit{"fournisseurs"}, .laterale = {"ACHATS"},
            .menu = {"ACHATS", 10},
            .barre = {"NAVIGATION", a_traduire("Fournisseurs"), a_traduire("Ouvrir le panneau Fournisseurs")}},
        {.id = "paiements", .titre = a_traduire("Paiements émis"), .droit = Droit{"reglements"}, .modules = {M::FACTURATION}},

        // Subscriptions
        {.id = "abonnements", .titre = a_traduire("Abonnements"), .droit = Droit{"abonnements"}, .laterale = {"ABONNEMENTS"},
            .menu = {"ABONNEMENTS", 10}},
        {.id = "articles_abonnement", .titre = a_traduire("Articles d'abonnement"), .droit = Droit{"articles"},
            .laterale = {"ABONNEMENTS"}, .menu = {"ABONNEMENTS", 10}},
        {.id = "nouvel_abonnement", .titre = a_traduire("Nouvel abonnement"), .droit = Droit{"abonnements", "CREATE"},
            .menu = {"ABONNEMENTS", 20, a_traduire("Nouvel abonnement...")}, .nature = COMMANDE},
        {.id = "facturer_abonnements", .titre = a_traduire("Facturer les échéances"),
            .droit = Droit{"entetes_documents", "CREATE"},
            .menu = {"ABONNEMENTS", 20, a_traduire("Facturer les échéances...")}, .nature = COMMANDE},
        {.id = "suivi_abonnements", .titre = a_traduire("Rappels et relances"), .droit = Droit{"entetes_documents"},
            .menu = {"ABONNEMENTS", 20, a_traduire("Rappels et relances...")}, .nature = COMMANDE},
        {.id = "options_abonnements", .titre = a_traduire("Options des abonnements"), .droit = Droit{"abonnements_options"},
            .menu = {"ABONNEMENTS", 30, a_traduire("Options...")}, .nature = COMMANDE},

        // Expenses
        {.id = "depenses", .titre = a_traduire("Dépenses"), .droit = Droit{"depenses"}, .laterale = {"DEPENSES"},
            .menu = {"DEPENSES", 10}},
        {.id = "nouvelle_depense", .titre = a_traduire("Nouvelle dépense"), .droit = Droit{"depenses", "CREATE"},
            .menu = {"DEPENSES", 20, a_traduire("Nouvelle dépense...")}, .nature = COMMANDE},

        // Articles and stock
        {.id = "stock", .titre = a_traduire("Articles & Stock"), .droit = Droit{"articles"}, .laterale = {"STOCK"},
            .menu = {"STOCK", 10}},
        {.id = "mouvements", .titre = a_traduire("Mouvements de stock"), .droit = Droit{"mouvements_stock"},
            .modules = {M::STOCK}, .laterale = {"STOCK", a_traduire("Mouvements")},
            .menu = {"STOCK", 12, a_traduire("Mouvements")}},
        {.id = "mvt_entree", .titre = a_traduire("Mouvement de stock"), .droit = Droit{"mouvements_stock", "CREATE"},
            .modules = {M::STOCK}, .laterale = {"STOCK", a_traduire("＋ Entrée de stock")},
            .menu = {"STOCK", 20, a_traduire("Nouvelle entrée de stock...")}, .nature = COMMANDE},
        {.id = "mvt_sortie", .titre = a_traduire("Mouvement de stock"), .droit = Droit{"mouvements_stock", "CREATE"},
            .modules = {M::STOCK}, .laterale = {"STOCK", a_traduire("－ Sortie de stock")},
            .menu = {"STOCK", 20, a_traduire("Nouvelle sortie de stock...")}, .nature = COMMANDE},
        {.id = "mvt_transfert", .titre = a_traduire("Mouvement de stock"), .droit = Droit{"mouvements_stock", "CREATE"},
            .modules = {M::STOCK}, .laterale = {"STOCK", a_traduire("⇄ Transfert")},
            .menu = {"STOCK", 20, a_traduire("Nouveau transfert entre dépôts...")}, .nature = COMMANDE},
        {.id = "journal_stock", .titre = a_traduire("Journal de stock"), .droit = Droit{"mouvements_stock"},
            .modules = {M::STOCK}, .laterale = {"STOCK"}, .menu = {"STOCK", 12}},
        {.id = "inventaire", .titre = a_traduire("Livre d'inventaire"), .droit = Droit{"mouvements_stock"},
            .modules = {M::STOCK}, .laterale = {"STOCK", a_traduire("Inventaire")},
            .menu = {"STOCK", 12, a_traduire("Inventaire")}},
        {.id = "familles", .titre = a_traduire("Familles"), .droit = Droit{"familles_articles"},
            .laterale = {"STOCK", a_traduire("Familles articles")}, .menu = {"STOCK", 11}},
        {.id = "lots", .titre = a_traduire("Lots & péremption"), .droit = Droit{"lots_articles"}, .modules = {M::STOCK},
            .laterale = {"STOCK"}, .menu = {"STOCK", 12}},
        {.id = "proposition_commandes", .titre = a_traduire("Proposition de commandes"), .droit = Droit{"articles"},
            .modules = {M::STOCK}, .menu = {"STOCK", 30, a_traduire("Proposition de commandes...")}, .nature = COMMANDE},
        {.id = "saisie_inventaire", .titre = a_traduire("Saisie d'inventaire"), .droit = Droit{"saisie_inventaire"},
            .modules = {M::STOCK}, .menu = {"STOCK", 40, a_traduire("Saisie d'inventaire...")}, .nature = COMMANDE},
        {.id = "imprimer_inventaire", .titre = a_traduire("Imprimer inventaire"), .droit = Droit{"impression_inventaire"},
            .modules = {M::STOCK}, .menu = {"STOCK", 40, a_traduire("Imprimer inventaire...")}, .nature = COMMANDE},
        {.id = "imprimer_comptage", .titre = a_traduire("Imprimer inventaire"), .droit = Droit{"impression_inventaire"},
            .modules = {M::STOCK}, .menu = {"STOCK", 40, a_traduire("Imprimer feuilles de comptage...")}, .nature = COMMANDE},

        // Accounting
        {.id = "journaux", .titre = a_traduire("Journaux"), .droit = Droit{"ecritures_comptables"}, .laterale = {"COMPTABILITE"}},
        {.id = "journal", .titre = a_traduire("Écritures"), .droit = Droit{"ecritures_comptables"}, .modules = {M::COMPTABILITE},
            .laterale = {"COMPTABILITE"}, .menu = {"COMPTABILITE", 12, a_traduire("Saisie des écritures")}},
        {.id = "journal_ventes", .titre = a_traduire("Journal Ventes"), .droit = Droit{"ecritures_comptables"},
            .menu = {"JOURNAUX", 10, a_traduire("Ventes")}},
        {.id = "journal_achats", .titre = a_traduire("Journal Achats"), .droit = Droit{"ecritures_comptables"},
            .menu = {"JOURNAUX", 10, a_traduire("Achats")}},
        {.id = "journal_depenses", .titre = a_traduire("Journal Dépenses"), .droit = Droit{"ecritures_comptables"},
            .menu = {"JOURNAUX", 10, a_traduire("Dépenses")}},
        {.id = "journal_caisse", .titre = a_traduire("Journal Caisse"), .droit = Droit{"ecritures_comptables"},
            .menu = {"JOURNAUX", 10, a_traduire("Caisse")}},
        {.id = "journal_retours", .titre = a_traduire("Journal Retours"), .droit = Droit{"ecritures_comptables"},
            .menu = {"JOURNAUX", 10, a_traduire("Retours")}},
        {.id = "journal_ecritures", .titre = a_traduire("Journal Écritures"), .droit = Droit{"ecritures_comptables"},
            .menu = {"JOURNAUX", 10, a_traduire("Écritures")}},
        {.id = "grands_livres", .titre = a_traduire("Grands livres"), .droit = Droit{"ecritures_comptables"},
            .laterale = {"COMPTABILITE"}},
        {.id = "grand_livre_clients", .titre = a_traduire("GL Clients"), .droit = Droit{"ecritures_comptables"},
            .menu = {"GRAND_LIVRE", 10, a_traduire("Clients")}},
        {.id = "grand_livre_fournisseurs", .titre = a_traduire("GL Fournisseurs"), .droit = Droit{"ecritures_comptables"},
            .menu = {"GRAND_LIVRE", 10, a_traduire("Fournisseurs")}},
        {.id = "grand_livre_stocks", .titre = a_traduire("GL Stocks"), .droit = Droit{"ecritures_comptables"},
            .modules = {M::STOCK}, .menu = {"GRAND_LIVRE", 10, a_traduire("Stocks")}},
        {.id = "balances", .titre = a_traduire("Balances"), .droit = Droit{"ecritures_comptables"}, .laterale = {"COMPTABILITE"},
            .menu = {"COMPTABILITE", 11}},
        {.id = "plan_comptable", .titre = a_traduire("Plan comptable"), .droit = Droit{"plan_comptable"},
            .laterale = {"COMPTABILITE"}, .menu = {"COMPTABILITE", 20}},
        {.id = "taxes", .titre = a_traduire("Taxes & Impôts"), .droit = Droit{"types_taxes"}, .laterale = {"COMPTABILITE"},
            .menu = {"COMPTABILITE", 20}},
        {.id = "exercices", .titre = a_traduire("Exercices"), .droit = Droit{"exercices_comptables"}, .modules = {M::COMPTABILITE},
            .laterale = {"COMPTABILITE"}, .menu = {"COMPTABILITE", 20}},
        {.id = "generer_ecritures", .titre = a_traduire("Générer les écritures"), .droit = Droit{"ecritures_comptables"},
            .menu = {"COMPTABILITE", 30, a_traduire("Générer les écritures...")}, .nature = COMMANDE},

        // People and payroll
        {.id = "employes", .titre = a_traduire("Employés"), .droit = Droit{"employes"}, .laterale = {"RH"}, .menu = {"RH", 10},
            .barre = {"NAVIGATION", a_traduire("Employés"), a_traduire("Ouvrir le panneau Employés")}},
        {.id = "paie", .titre = a_traduire("Bulletins paie"), .droit = Droit{"bulletins_paie"},
            .laterale = {"RH", a_traduire("Bulletins de paie")}, .menu = {"RH", 10, a_traduire("Bulletins de paie")}},
        {.id = "bulletins_paie", .titre = a_traduire("Bulletins paie"), .droit = Droit{"bulletins_paie"}, .modules = {M::PAIE_RH},
            .ouvre = "paie"},
        {.id = "rubriques", .titre = a_traduire("Rubriques paie"), .droit = Droit{"rubriques_paie"}, .laterale = {"RH"},
            .menu = {"RH", 10, a_traduire("Rubriques de paie")}},
        {.id = "departements", .titre = a_traduire("Départements"), .droit = Droit{"departements"}, .laterale = {"RH"},
            .menu = {"RH", 20}},
        {.id = "postes", .titre = a_traduire("Postes de travail"), .droit = Droit{"postes"}, .laterale = {"RH"},
            .menu = {"RH", 20}},

        // Reports
        {.id = "articles", .titre = a_traduire("Articles"), .droit = Droit{"articles"},
            .barre = {"NAVIGATION", a_traduire("Articles"), a_traduire("Ouvrir le panneau Articles")}, .ouvre = "stock"},
        {.id = "rapports", .titre = a_traduire("Rapports"), .droit = Droit{"rapports_ventes"}, .modules = {M::FACTURATION},
            .barre = {"RAPPORTS", a_traduire("Rapports"), a_traduire("Ouvrir les rapports")}, .ouvre = "rapports_ventes"},
        {.id = "rapports_ventes", .titre = a_traduire("Rapports Ventes"), .droit = Droit{"rapports_ventes"},
            .modules = {M::FACTURATION}, .menu = {"RAPPORTS", 10, a_traduire("Ventes")}},
        {.id = "rapports_achats", .titre = a_traduire("Rapports Achats"), .droit = Droit{"rapports_achats"},
            .modules = {M::FACTURATION}, .menu = {"RAPPORTS", 10, a_traduire("Achats")}},
        {.id = "rapports_finances", .titre = a_traduire("Rapports Finances"), .droit = Droit{"rapports_finances"},
            .menu = {"RAPPORTS", 10, a_traduire("Finances")}},
        {.id = "rapports_clients", .titre = a_traduire("Rapports Clients"), .droit = Droit{"rapports_clients"},
            .modules = {M::FACTURATION}, .menu = {"RAPPORTS", 10, a_traduire("Clients")}},
        {.id = "rapports_fournisseurs", .titre = a_traduire("Rapports Fournisseurs"), .droit = Droit{"rapports_fournisseurs"},
            .modules = {M::FACTURATION}, .menu = {"RAPPORTS", 10, a_traduire("Fournisseurs")}},

        // The base and who works on it
        {.id = "nouvelle_base", .titre = a_traduire("Nouvelle base de données"), .droit = Droit{"creation_base"},
            .menu = {"FICHIER", 10, a_traduire("&Nouveau...\tCtrl+N")}, .nature = SANS_BASE},
        {.id = "ouvrir_base", .titre = a_traduire("Ouvrir une base de données"), .droit = Droit{"ouverture_base"},
            .menu = {"FICHIER", 10, a_traduire("&Ouvrir...\tCtrl+O")}, .nature = SANS_BASE},
        {.id = "derniere_base", .titre = a_traduire("Ouvrir une base de données"), .droit = Droit{"ouverture_base"},
            .nature = SANS_BASE},
        {.id = "fermer_base", .titre = a_traduire("Fermer la base de données"), .droit = Droit{"ouverture_base"},
            .menu = {"FICHIER", 10, a_traduire("&Fermer\tCtrl+W")}, .nature = COMMANDE},
        {.id = "raccourci_base", .titre = a_traduire("Créer un raccourci"), .droit = POUR_TOUS,
            .menu = {"FICHIER", 10, a_traduire("Créer un &raccourci vers cette base...")}, .nature = COMMANDE},
        {.id = "imprimer", .titre = a_traduire("Imprimer"), .droit = POUR_TOUS,
            .menu = {"FICHIER", 30, a_traduire("Im&primer\tCtrl+P")},
            .barre = {"EXPORT", a_traduire("Imprimer"), a_traduire("Imprimer le document (Ctrl+P)")}, .nature = COMMANDE},
        {.id = "export_pdf", .titre = a_traduire("Export PDF"), .droit = POUR_TOUS,
            .menu = {"FICHIER", 30, a_traduire("&Exporter en PDF\tCtrl+Shift+P")}, .nature = COMMANDE},
        {.id = "export_excel", .titre = a_traduire("Export Excel"), .droit = Droit{"export_donnees"},
            .menu = {"FICHIER", 30, a_traduire("Exporter en E&xcel\tCtrl+E")}, .nature = COMMANDE},

        // Data
        {.id = "import_donnees", .titre = a_traduire("Importer des données"), .droit = Droit{"import_donnees"},
            .menu = {"DONNEES", 10, a_traduire("&Importer des données…\tCtrl+Shift+I")}, .nature = COMMANDE},
        {.id = "export_donnees", .titre = a_traduire("Exporter des données"), .droit = Droit{"export_donnees"},
            .menu = {"DONNEES", 10, a_traduire("E&xporter des données…\tCtrl+Shift+X")}, .nature = COMMANDE},
        {.id = "sauvegarde_base", .titre = a_traduire("Sauvegarder la base"), .droit = Droit{"sauvegarde_base"},
            .menu = {"DONNEES", 10, a_traduire("Sauvegarder la base...")}, .nature = COMMANDE},
        {.id = "restauration_base", .titre = a_traduire("Restaurer une sauvegarde"), .droit = Droit{"restauration_base"},
            .menu = {"DONNEES", 10, a_traduire("Restaurer une sauvegarde...")}, .nature = COMMANDE},
        {.id = "donnees_demo", .titre = a_traduire("Données de démo"), .droit = Droit{"donnees_demo"},
            .menu = {"DONNEES", 10, a_traduire("Données de démo...")}, .nature = COMMANDE},
        {.id = "purge_donnees", .titre = a_traduire("Purger les stocks et factures"), .droit = Droit{"purge_donnees"},
            .menu = {"DONNEES", 10, a_traduire("Purger les stocks et factures...")}, .nature = COMMANDE},
        {.id = "regulariser_pmp", .titre = a_traduire("Régulariser le PMP"), .droit = Droit{"saisie_inventaire", "LIST", true},
            .modules = {M::STOCK}, .menu = {"DONNEES", 10, a_traduire("Régulariser le PMP...")}, .nature = COMMANDE},
        {.id = "codes_barres", .titre = a_traduire("Générer codes-barres"), .droit = Droit{"articles", "UPDATE"},
            .menu = {"DONNEES", 10, a_traduire("Générer codes-barres...")}, .nature = COMMANDE},
        {.id = "etiquettes", .titre = a_traduire("Impression étiquettes"), .droit = Droit{"articles"},
            .menu = {"DONNEES", 10, a_traduire("Impression étiquettes...")}, .nature = COMMANDE},
        {.id = "verification_base", .titre = a_traduire("Vérifier l'intégrité de la base"), .droit = Droit{"verification_base"},
            .menu = {"DONNEES", 10, a_traduire("Vérifier l'intégrité de la base...")}, .nature = COMMANDE},
        {.id = "conversion_base", .titre = a_traduire("Convertir une ancienne base"), .droit = Droit{"conversion_base"},
            .menu = {"DONNEES", 10, a_traduire("Convertir une ancienne base...")}, .nature = COMMANDE},
        {.id = "gestionnaire_firebird", .titre = a_traduire("Gestionnaire Firebird"), .droit = Droit{"conversion_base"},
            .menu = {"DONNEES", 10, a_traduire("Gestionnaire Firebird...")}, .nature = COMMANDE},

        // Settings and stations
        {.id = "parametres", .titre = a_traduire("Paramètres"), .laterale = {"PARAMETRES"},
            .menu = {"FICHIER", 50, a_traduire("Para&mètres...\tCtrl+,")}, .nature = COMMANDE},
        {.id = "assistant_config", .titre = a_traduire("Assistant de configuration"),
            .droit = Droit{"parametres_societe", "UPDATE"}, .menu = {"FICHIER", 50, a_traduire("&Assistant Config...")},
            .nature = COMMANDE},
        {.id = "modeles_documents", .titre = a_traduire("Modèles de documents"), .droit = Droit{"parametres_societe", "UPDATE"},
            .menu = {"FICHIER", 50, a_traduire("Modèles de documents...")}, .nature = COMMANDE},
        {.id = "autorisations", .titre = a_traduire("Autorisations"),
            .menu = {"FICHIER", 50, a_traduire("Autorisa&tions...")}, .nature = COMMANDE},
        {.id = "postes_connectes", .titre = a_traduire("Postes connectés"),
            .menu = {"FICHIER", 50, a_traduire("Postes &connectés...")}},
        {.id = "appareils_mobiles", .titre = a_traduire("Appareils mobiles"),
            .menu = {"FICHIER", 50, a_traduire("Appareils &mobiles...")}, .nature = COMMANDE},
        {.id = "messagerie", .titre = a_traduire("Messagerie"), .droit = POUR_TOUS,
            .menu = {"FICHIER", 60, a_traduire("&Messagerie...\tCtrl+M")}},
        {.id = "changer_session", .titre = a_traduire("Changer de session"), .droit = POUR_TOUS,
            .menu = {"FICHIER", 70, a_traduire("Changer de &session...\tCtrl+Shift+L")}, .nature = COMMANDE},
        {.id = "quitter", .titre = a_traduire("Quitter"), .droit = POUR_TOUS,
            .menu = {"FICHIER", 70, a_traduire("&Quitter\tCtrl+Q")}, .nature = SANS_BASE},

        // The window
        {.id = "demander_assistant", .titre = a_traduire("Assistant virtuel"), .droit = POUR_TOUS,
            .menu = {"FENETRE", 10, a_traduire("Demander à Nilo\tCtrl+K")}, .nature = COMMANDE},
        {.id = "actualiser", .titre = a_traduire("Actualiser"), .droit = POUR_TOUS,
            .menu = {"FENETRE", 30, a_traduire("Actualiser\tF5")},
            .barre = {"FENETRE", a_traduire("↻ Actua."), a_traduire("Actualiser le panneau (F5)")}, .nature = COMMANDE},
        {.id = "fermer_onglet", .titre = a_traduire("Fermer l'onglet actif"), .droit = POUR_TOUS, .menu = {"FENETRE", 20},
            .barre = {"FENETRE", a_traduire("✕ Fermer"), a_traduire("Fermer l'onglet actif")}, .nature = COMMANDE},
        {.id = "fermer_onglets", .titre = a_traduire("Fermer tous les onglets"), .droit = POUR_TOUS,
            .menu = {"FENETRE", 20, a_traduire("Fermer tous les onglets\tCtrl+Shift+W")}, .nature = COMMANDE},
        {.id = "personnaliser_barre", .titre = a_traduire("Personnaliser la barre d'outils"), .droit = POUR_TOUS,
            .menu = {"AFFICHAGE", 10, a_traduire("Personnaliser la &toolbar...\tCtrl+Shift+T"),
                a_traduire("Choisir et réordonner les boutons de la barre d'outils")}, .nature = COMMANDE},
        {.id = "personnaliser_laterale", .titre = a_traduire("Personnaliser la barre latérale"), .droit = POUR_TOUS,
            .menu = {"AFFICHAGE", 10, a_traduire("Personnaliser la &sidebar...\tCtrl+Shift+S"),
                a_traduire("Choisir et réordonner les éléments de la barre latérale")}, .nature = COMMANDE},
        {.id = "personnaliser_colonnes", .titre = a_traduire("Personnaliser l'affichage"), .droit = POUR_TOUS,
            .menu = {"AFFICHAGE", 10, a_traduire("Personnaliser l'&affichage...\tCtrl+Shift+K"),
                a_traduire("Choisir et réordonner les colonnes visibles de la liste affichée")}, .nature = COMMANDE},

        // Help
        {.id = "aide", .titre = a_traduire("Aide"), .droit = POUR_TOUS,
            .menu = {"AIDE", 10, a_traduire("&Aide / Documentation\tF1")}, .nature = SANS_BASE},
        {.id = "aide_sommaire", .titre = a_traduire("Aide"), .droit = POUR_TOUS,
            .menu = {"AIDE", 10, a_traduire("&Sommaire de l'aide")}, .nature = SANS_BASE},
        {.id = "aide_raccourcis", .titre = a_traduire("Aide"), .droit = POUR_TOUS,
            .menu = {"AIDE", 10, a_traduire("&Raccourcis clavier")}, .nature = SANS_BASE},
        {.id = "assistant_visible", .titre = a_traduire("Assistant virtuel"), .droit = POUR_TOUS,
            .menu = {"AIDE", 20, a_traduire("Assistant &virtuel"),
                a_traduire("Afficher ou masquer l'assistant virtuel (Ctrl+Maj+A)"), true}, .nature = SANS_BASE},
        {.id = "assistant_flottant", .titre = a_traduire("Assistant virtuel"), .droit = POUR_TOUS,
            .menu = {"AIDE", 20, a_traduire("Assistant en fenêtre &flottante"),
                a_traduire("Afficher l'assistant dans une petite fenêtre déplaçable"), true}, .nature = SANS_BASE},
        {.id = "mises_a_jour", .titre = a_traduire("Mises à jour"), .droit = POUR_TOUS,
            .menu = {"AIDE", 30, a_traduire("Rechercher des &mises à jour…")}, .nature = SANS_BASE},
        {.id = "a_propos", .titre = a_traduire("À propos de Vernalis"), .droit = POUR_TOUS,
            .menu = {"AIDE", 30, a_traduire("À &propos de Vernalis")}, .nature = SANS_BASE},
    };
    // The vector is built on the first call, and the language makes that safe when several threads
    // arrive at once. Later calls hand out the same object, which lets trouver() return the
    // address of a row.
    return ENTREES;
}
// clang-format on

const std::vector<OngletParametres>& onglets_parametres() {
    // The tabs of one group share one of these pointers, so a heading is written once. The names
    // are local to the function: VENTES here reads "Ventes & règlements" and is unrelated to
    // catalogue_droits::VENTES. As they are constexpr, the texts are fixed at compile time and
    // cannot follow a language chosen while the program runs.
    static constexpr const char *GENERAL = a_traduire("Général"), *VENTES = a_traduire("Ventes & règlements"),
                                *STOCK = a_traduire("Stock & articles"), *COMPTA = a_traduire("Comptabilité & taxes"),
                                *ADMINISTRATION = a_traduire("Administration");
    // Tabs of the same group stand next to each other, so keep a new tab inside its block. The
    // third field is the right, and several tabs may share one: Options, Codification and Point de
    // vente use "param_options", so a grant cannot tell them apart. Fields are filled by position;
    // "Types de documents" stops after its group and takes the defaults for the right and the last
    // string. A tab that needs that last string must therefore write its right first.
    static const std::vector<OngletParametres> ONGLETS = {
        {a_traduire("Société"), GENERAL, Droit{"parametres_societe"}},
        {a_traduire("Options"), GENERAL, Droit{"param_options"}},
        {a_traduire("Codification"), GENERAL, Droit{"param_options"}},
        {a_traduire("Numérotation"), GENERAL, Droit{"parametres_numerotation"}},
        {a_traduire("Sauvegarde"), GENERAL, Droit{"param_sauvegarde"}, "sauvegarde"},
        {a_traduire("Modes paiement"), VENTES, Droit{"modes_paiement"}, "portefeuilles"},
        {a_traduire("Cond. règlement"), VENTES, Droit{"conditions_reglement"}, "clients"},
        {a_traduire("Caisses"), VENTES, Droit{"sessions_caisse"}, "depots"},
        {a_traduire("Point de vente"), VENTES, Droit{"param_options"}, "imprimante-tickets"},
        {a_traduire("Tarifs"), VENTES, Droit{"types_tarifs"}, "tarifs"},
        {a_traduire("Commercial"), VENTES, Droit{"param_commercial"}},
        {a_traduire("Dépôts"), STOCK, Droit{"depots"}, "depots"},
        {a_traduire("Unités de mesure"), STOCK, Droit{"unites_mesure"}, "articles"},
        {a_traduire("Conditionnements"), STOCK, Droit{"conditionnements"}, "etiquettes"},
        {a_traduire("Taxes"), COMPTA, Droit{"types_taxes"}, "taxes"},
        {a_traduire("Catég. dépenses"), COMPTA, Droit{"categories_depenses"}, "depenses"},
        {a_traduire("Catég. comptables"), COMPTA, Droit{"categories_comptables"}, "plan-comptable"},
        {a_traduire("Profils"), ADMINISTRATION, Droit{"profils"}, "rubriques-paie"},
        {a_traduire("Traduction"), ADMINISTRATION, Droit{"param_traduction"}, "traductions"},
        {a_traduire("Types de documents"), ADMINISTRATION},
    };
    // Returned by reference to the one list built on the first call; a caller that needs another
    // order or a subset has to make its own copy.
    return ONGLETS;
}

// Looks a row up by its exact id, upper and lower case being distinct. An unknown or empty id
// gives null, so the caller must test the result before using it. The pointer leads into the
// shared table: it is not to be deleted, and it remains usable until the program ends.
const Entree* trouver(std::string_view id) {
    // The reference is needed: plain `auto` would copy the vector, and the address returned below
    // would point into a copy destroyed on return.
    const auto& toutes = entrees();
    // The rows are compared one after the other, so a lookup costs at worst a pass over the table.
    // With two rows of the same id, the later one could not be reached.
    const auto it = std::find_if(toutes.begin(), toutes.end(), [&](const Entree& e) { return e.id == id; });
    // `&*it` turns the iterator into a plain pointer to the row itself; end() must be tested
    // first, because it refers to no row.
    return it == toutes.end() ? nullptr : &*it;
}

// Checks that the caller has something to run or show behind the rows of one half of the table.
// With `des_ecrans` true the rows of nature ECRAN are examined, with false the others, COMMANDE
// and SANS_BASE together; covering the whole table takes both calls. `en_a_une` receives an id and
// answers whether it knows it. The first id it does not know ends the check with std::logic_error,
// so further gaps show up only once that one is filled.
void exiger_suite(bool des_ecrans, const std::function<bool(std::string_view)>& en_a_une) {
    // The two comparisons come before the callback, so it is asked about concerned rows only. For
    // "quitter", of nature SANS_BASE, `nature == ECRAN` is false: it is skipped when `des_ecrans`
    // is true and asked about when it is false. A row with `ouvre` stands for another row and
    // needs nothing of its own: "articles" names "stock", and "stock" is examined in its own turn.
    for (const Entree& e : entrees())
        if ((e.nature == Nature::ECRAN) == des_ecrans && e.ouvre.empty() && !en_a_une(e.id))
            throw std::logic_error("Nothing stands behind this row of catalogue_navigation: " + std::string(e.id));
}

// Finds the side panel group a row belongs to, even when the row is not shown there.
// "journal_ventes" has only a menu place, "JOURNAUX"; that menu lies in "COMPTABILITE", which is a
// side panel group, so this group is returned. "import_donnees" goes from "DONNEES" to "FICHIER",
// which is no such group, and gives null. So does "paiements", which has neither place and starts
// from an empty key. Callers must allow for null.
const Groupe* groupe_de(const Entree& entree) {
    // The side panel place wins over the menu. This matters for "parametres": its side panel key
    // "PARAMETRES" names a group, while its menu key "FICHIER" would lead to null.
    std::string_view cle = entree.laterale.groupe.empty() ? entree.menu.menu : entree.laterale.groupe;
    // Replaces the key of a nested menu by that of its parent. Top-level menus leave it as it is,
    // and so does a key that is no menu, such as "PRINCIPAL". The loop goes on with the new key
    // but does not start again, so a parent listed earlier is not looked at a second time; with
    // parents that are top-level menus, one step is enough.
    for (const Menu& menu : MENUS)
        if (menu.cle == cle && !menu.dans.menu.empty()) cle = menu.dans.menu;
    // By now the key is a side panel key or that of a menu; the comparison by text works because
    // both lists spell shared subjects alike.
    const auto it = std::find_if(GROUPES_LATERAUX.begin(), GROUPES_LATERAUX.end(), [&](const Groupe& g) { return g.cle == cle; });
    // The address is that of the element in GROUPES_LATERAUX, so the caller can read its label and
    // modules without a copy, and must not free it.
    return it == GROUPES_LATERAUX.end() ? nullptr : &*it;
}

// Serves any list of groups, the toolbar's as well as the side panel's, so the caller must pass
// the list the key comes from: "POS" has a label in GROUPES_LATERAUX but none in GROUPES_BARRE.
// The label comes back as it is stored, with no translation done here.
std::string libelle_groupe(const std::vector<Groupe>& groupes, std::string_view cle) {
    // The first group with this key decides; a second one with the same key would not be seen.
    for (const auto& groupe : groupes)
        if (groupe.cle == cle) return groupe.libelle;
    // An unknown key is returned as its own label, so a caller gets the raw key to show instead of
    // an error: "POS" looked up in GROUPES_BARRE gives "POS". An empty key gives an empty text.
    return std::string(cle);
}

// Gives the toolbar's choice of buttons, in the order of the rows in entrees() and not in that of
// GROUPES_BARRE. It is a flat list: a reader that wants the buttons by group has to sort them by
// the group key each one carries.
const std::vector<EntreeBarre>& entrees_barre() {
    // The lambda is called on the spot and its result initializes the static, so the table is
    // filtered on the first call and not again. Being const, the list can then be read from
    // several threads.
    static const std::vector<EntreeBarre> BARRE = [] {
        // Filled locally and handed over whole, which lets BARRE be const although it takes a loop
        // to build.
        std::vector<EntreeBarre> barre;
        // A toolbar group is what makes a row a button: "dashboard" names none and is left out, so
        // the first button is "toggle_sidebar". The id and the group are copied into strings;
        // label and tooltip follow in that order, and exchanging them would show the long text on
        // the button. Rights and modules are not looked at here, so a reader must go back to the
        // row for them, for instance with trouver().
        for (const Entree& e : entrees())
            if (!e.barre.groupe.empty())
                barre.push_back({std::string(e.id), e.barre.libelle, e.barre.infobulle, std::string(e.barre.groupe)});
        // An entry reaches the toolbar list through its row alone; there is no second list to keep
        // in step.
        return barre;
    }();
    // The same object at each call, so references to its elements stay good.
    return BARRE;
}

// The side panel's counterpart of entrees_barre(): same single build, same table order. It holds
// rows that the current user or station may not be entitled to, since neither right nor module is
// tested on the way.
const std::vector<EntreeLaterale>& entrees_laterales() {
    // Building this calls entrees() in turn, which builds its own table first if this is the first
    // use; no order of calls is asked of the caller.
    static const std::vector<EntreeLaterale> LATERALES = [] {
        std::vector<EntreeLaterale> laterales;
        // A row without a side panel group is skipped, even if it has a menu place. The label
        // falls back on the title when its first character is the terminating zero: "clients"
        // gives no label and is listed as "Clients", whereas "familles" is titled "Familles" but
        // listed as "Familles articles". The test reads through the pointer, so an absent label
        // has to be an empty string and not null.
        for (const Entree& e : entrees())
            if (!e.laterale.groupe.empty())
                laterales.push_back(
                    {std::string(e.id), *e.laterale.libelle ? e.laterale.libelle : e.titre, std::string(e.laterale.groupe)});
        // The group key is kept as written in the row and not checked against GROUPES_LATERAUX; a
        // misspelt one would make groupe_de() return null for that row.
        return laterales;
    }();
    // Shared and read-only: a user's own choice or order of entries has to be kept elsewhere.
    return LATERALES;
}

}  // namespace catalogue_navigation

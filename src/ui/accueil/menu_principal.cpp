#include "ui/accueil/menu_principal.h"

#include "services/droits/rbac.h"
#include "services/parametres/langues_service.h"
#include "ui/accueil/commandes_fenetre.h"
#include "ui/accueil/main_frame.h"
#include "ui/accueil/offre.h"
#include "ui/outils/messages.h"
#include "ui/outils/textes_wx.h"
#include "utils/journal.h"

#include <algorithm>

/// A line of a menu. Without a label it is a rule, which shows only between two entries.
struct MenuPrincipal::Entree {
    const char* libelle = "";
    std::string_view id = {};  // of a command or a screen
    const char* aide = "";
    int wx = wxID_ANY;
    wxItemKind genre = wxITEM_NORMAL;
    std::vector<Entree> sous_menu = {};
    std::string_view types = {};     // the lists of this group's documents stand here instead
    std::optional<bool> stock = {};  // only while the stock module is open, or closed
};

struct MenuPrincipal::Def {
    const char* titre;
    std::vector<Entree> entrees;
    std::string_view avec = {};  // the group of the sidebar, or the entry, without which it does not show
};

// clang-format off
const std::vector<MenuPrincipal::Def> MenuPrincipal::MENUS = {
    {a_traduire("&Fichier"), {
        {a_traduire("&Nouveau...\tCtrl+N"), "nouvelle_base"},
        {a_traduire("&Ouvrir...\tCtrl+O"), "ouvrir_base"},
        {a_traduire("&Fermer\tCtrl+W"), "fermer_base"},
        {a_traduire("Créer un &raccourci vers cette base..."), "raccourci_base"},
        {},
        {a_traduire("Rec&hercher...\tCtrl+F"), "rechercher"},
        {},
        {a_traduire("Im&primer\tCtrl+P"), "imprimer", "", wxID_PRINT},
        {a_traduire("&Exporter en PDF\tCtrl+Shift+P"), "export_pdf"},
        {a_traduire("Exporter en E&xcel\tCtrl+E"), "export_excel"},
        {},
        {.libelle = a_traduire("&Données"), .sous_menu = {
            {a_traduire("&Importer des données…\tCtrl+Shift+I"), "import_donnees"},
            {a_traduire("E&xporter des données…\tCtrl+Shift+X"), "export_donnees"},
            {a_traduire("Sauvegarder la base..."), "sauvegarde_base"},
            {a_traduire("Restaurer une sauvegarde..."), "restauration_base"},
            {a_traduire("Données de démo..."), "donnees_demo"},
            {a_traduire("Purger les stocks et factures..."), "purge_donnees"},
            {a_traduire("Régulariser le PMP..."), "regulariser_pmp"},
            {a_traduire("Générer codes-barres..."), "codes_barres"},
            {a_traduire("Impression étiquettes..."), "etiquettes"},
            {a_traduire("Vérifier l'intégrité de la base..."), "verification_base"},
            {a_traduire("Convertir une ancienne base..."), "conversion_base"},
            {a_traduire("Gestionnaire Firebird..."), "gestionnaire_firebird"}}},
        {},
        {a_traduire("Para&mètres...\tCtrl+,"), "parametres"},
        {a_traduire("&Assistant Config..."), "assistant_config"},
        {a_traduire("Modèles de documents..."), "modeles_documents"},
        {a_traduire("Autorisa&tions..."), "autorisations"},
        {a_traduire("Postes &connectés..."), "postes_connectes"},
        {a_traduire("Appareils &mobiles..."), "appareils_mobiles"},
        {},
        {a_traduire("&Messagerie...\tCtrl+M"), "messagerie"},
        {},
        {a_traduire("Changer de &session...\tCtrl+Shift+L"), "changer_session"},
        {a_traduire("&Quitter\tCtrl+Q"), "quitter", "", wxID_EXIT}}},
    {a_traduire("&Commercial"), {
        {.types = "COMMERCIAL"},
        {},
        {a_traduire("Clients"), "clients"},
        {a_traduire("Paiements"), "encaissements"},
        {},
        {a_traduire("Projets"), "projets"}}},
    {a_traduire("&Point de vente"), {
        {a_traduire("Ouvrir le point de vente...\tF9"), "pos"},
        {a_traduire("Tickets de caisse"), "tickets_pos"}}},
    {a_traduire("&Achats"), {
        {.types = "ACHATS"},
        {},
        {a_traduire("Fournisseurs"), "fournisseurs"}}},
    {a_traduire("A&bonnements"), {
        {a_traduire("Abonnements"), "abonnements"},
        {a_traduire("Articles d'abonnement"), "articles_abonnement"},
        {},
        {a_traduire("Nouvel abonnement..."), "nouvel_abonnement"},
        {a_traduire("Facturer les échéances..."), "facturer_abonnements"},
        {a_traduire("Rappels et relances..."), "suivi_abonnements"},
        {},
        {a_traduire("Options..."), "options_abonnements"}},
        "abonnements"},
    {a_traduire("&Dépenses"), {
        {a_traduire("Dépenses"), "depenses"},
        {},
        {a_traduire("Nouvelle dépense..."), "nouvelle_depense"}}},
    {a_traduire("&Stock"), {
        {.types = "STOCK"},
        {},
        {.libelle = a_traduire("Articles & Stock"), .id = "stock", .stock = true},
        {.libelle = a_traduire("Articles"), .id = "stock", .stock = false},
        {a_traduire("Familles"), "familles"},
        {a_traduire("Mouvements"), "mouvements"},
        {a_traduire("Journal de stock"), "journal_stock"},
        {a_traduire("Inventaire"), "inventaire"},
        {a_traduire("Lots & péremption"), "lots"},
        {},
        {a_traduire("Nouvelle entrée de stock..."), "mvt_entree"},
        {a_traduire("Nouvelle sortie de stock..."), "mvt_sortie"},
        {a_traduire("Nouveau transfert entre dépôts..."), "mvt_transfert"},
        {},
        {a_traduire("Proposition de commandes..."), "proposition_commandes"},
        {},
        {a_traduire("Saisie d'inventaire..."), "saisie_inventaire"},
        {a_traduire("Imprimer inventaire..."), "imprimer_inventaire"},
        {a_traduire("Imprimer feuilles de comptage..."), "imprimer_comptage"}}},
    {a_traduire("&Comptabilité"), {
        {.libelle = a_traduire("Journaux"), .sous_menu = {
            {a_traduire("Ventes"), "journal_ventes"},
            {a_traduire("Achats"), "journal_achats"},
            {a_traduire("Dépenses"), "journal_depenses"},
            {a_traduire("Caisse"), "journal_caisse"},
            {a_traduire("Retours"), "journal_retours"},
            {a_traduire("Écritures"), "journal_ecritures"}}},
        {.libelle = a_traduire("Grand livre"), .sous_menu = {
            {a_traduire("Clients"), "grand_livre_clients"},
            {a_traduire("Fournisseurs"), "grand_livre_fournisseurs"},
            {a_traduire("Stocks"), "grand_livre_stocks"}}},
        {a_traduire("Balances"), "balances"},
        {},
        {a_traduire("Plan comptable"), "plan_comptable"},
        {a_traduire("Taxes & Impôts"), "taxes"},
        {},
        {a_traduire("Générer les écritures..."), "generer_ecritures"}},
        "COMPTABILITE"},
    {a_traduire("&RH & Paie"), {
        {.types = "RH"},
        {},
        {a_traduire("Employés"), "employes"},
        {a_traduire("Bulletins de paie"), "paie"},
        {a_traduire("Rubriques de paie"), "rubriques"}},
        "RH"},
    {a_traduire("&Rapports"), {
        {a_traduire("Ventes"), "rapports_ventes"},
        {a_traduire("Achats"), "rapports_achats"},
        {a_traduire("Finances"), "rapports_finances"},
        {a_traduire("Clients"), "rapports_clients"},
        {a_traduire("Fournisseurs"), "rapports_fournisseurs"}}},
    {a_traduire("&Fenêtre"), {
        {a_traduire("Afficher / Masquer la barre latérale\tCtrl+\\"), "toggle_sidebar"},
        {a_traduire("Afficher / Masquer l'assistant\tCtrl+Shift+A"), "toggle_assistant"},
        {a_traduire("Demander à Nilo\tCtrl+K"), "demander_assistant"},
        {},
        {a_traduire("Fermer l'onglet actif"), "fermer_onglet"},
        {a_traduire("Fermer tous les onglets\tCtrl+Shift+W"), "fermer_onglets"},
        {},
        {a_traduire("Revenir au tableau de bord\tCtrl+Home"), "dashboard"},
        {a_traduire("Actualiser\tF5"), "actualiser", "", wxID_REFRESH}}},
    {a_traduire("Affic&hage"), {
        {a_traduire("Personnaliser la &toolbar...\tCtrl+Shift+T"), "personnaliser_barre",
            a_traduire("Choisir et réordonner les boutons de la barre d'outils")},
        {a_traduire("Personnaliser la &sidebar...\tCtrl+Shift+S"), "personnaliser_laterale",
            a_traduire("Choisir et réordonner les éléments de la barre latérale")},
        {a_traduire("Personnaliser l'&affichage...\tCtrl+Shift+K"), "personnaliser_colonnes",
            a_traduire("Choisir et réordonner les colonnes visibles de la liste affichée")},
        {},
        {a_traduire("&Langue"), "langue"}}},
    {a_traduire("&Aide"), {
        {a_traduire("&Aide / Documentation\tF1"), "aide", "", wxID_HELP},
        {a_traduire("&Sommaire de l'aide"), "aide_sommaire"},
        {a_traduire("&Raccourcis clavier"), "aide_raccourcis"},
        {},
        {.libelle = a_traduire("Assistant &virtuel"), .id = "assistant_visible",
            .aide = a_traduire("Afficher ou masquer l'assistant virtuel (Ctrl+Maj+A)"), .genre = wxITEM_CHECK},
        {.libelle = a_traduire("Assistant en fenêtre &flottante"), .id = "assistant_flottant",
            .aide = a_traduire("Afficher l'assistant dans une petite fenêtre déplaçable"), .genre = wxITEM_CHECK},
        {},
        {a_traduire("Rechercher des &mises à jour…"), "mises_a_jour"},
        {a_traduire("À &propos de Vernalis"), "a_propos", "", wxID_ABOUT}}},
};
// clang-format on

MenuPrincipal::MenuPrincipal(MainFrame& fenetre) : fenetre_(fenetre) {
    const Offre& offre = fenetre.offre();
    std::vector<const Def*> menus;
    for (const Def& def : MENUS)
        // The subscriptions come first for a company that lives on them.
        menus.insert(def.avec == "abonnements" && !offre.groupe_en_tete().empty() ? menus.begin() + 1 : menus.end(), &def);
    for (const Def* def : menus) {
        if (!offre.contient_groupe(def->avec) || (def->avec == "abonnements" && !contient({.id = def->avec}))) continue;
        std::unique_ptr<wxMenu> menu(remplir(def->entrees));
        if (menu->GetMenuItemCount()) Append(menu.release(), def->titre);
    }
    if (fenetre.db()) return;
    for (std::size_t i = 1; i + 1 < GetMenuCount(); ++i) EnableTop(i, false);
    for (const auto& [id, item] : entrees_) {
        const auto* commande = commandes_fenetre::trouver(id);
        item->Enable(commande && commande->base == commandes_fenetre::SANS_BASE);
    }
}

bool MenuPrincipal::contient(const Entree& entree) const {
    const Offre& offre = fenetre_.offre();
    if (!entree.sous_menu.empty())
        return std::any_of(entree.sous_menu.begin(), entree.sous_menu.end(), [this](const Entree& e) { return contient(e); });
    if (entree.id == "langue") return true;
    if (entree.stock && *entree.stock != offre.module(Module::STOCK)) return false;
    // A screen that the station hides in the sidebar does not come back through the menus. Acts and the first page have no
    // other way in.
    const auto& laterales = catalogue_navigation::ENTREES_LATERALES;
    const bool laterale = entree.id != "dashboard" && !commandes_fenetre::trouver(entree.id) &&
                          std::any_of(laterales.begin(), laterales.end(), [&](const auto& e) { return e.id == entree.id; });
    return offre.contient(entree.id) && (!laterale || fenetre_.prefs().is_sidebar_item_visible(entree.id));
}

wxMenu* MenuPrincipal::remplir(const std::vector<Entree>& entrees) {
    auto* menu = new ui::Menu;
    bool trait = false;
    const auto ajouter = [&](std::string_view libelle, const Entree& entree, const std::string& id) {
        if (std::exchange(trait, false) && menu->GetMenuItemCount()) menu->AppendSeparator();
        const auto ouvrir = [this, id] {
            // What an entry switches ticks it, once it has changed.
            if (wxMenuItem* item = entrees_[id]; item->IsCheck()) item->Toggle();
            fenetre_.navigate(id);
        };
        if (!entree.sous_menu.empty())
            menu->AppendSubMenu(remplir(entree.sous_menu), libelle);
        else if (id == "langue")
            menu->AppendSubMenu(menu_langues(), libelle);
        else
            entrees_[id] = menu->ajouter(libelle, ouvrir, entree.aide, entree.genre, entree.wx);
    };
    for (const Entree& entree : entrees) {
        if (!entree.types.empty()) {
            for (const auto& type : fenetre_.offre().types())
                if (type.menu_groupe == entree.types && fenetre_.offre().contient(type.panel_id))
                    ajouter(type.libelle, entree, type.panel_id);
        } else if (!*entree.libelle) {
            trait = true;
        } else if (contient(entree)) {
            ajouter(entree.libelle, entree, std::string(entree.id));
        }
    }
    return menu;
}

void MenuPrincipal::activer(std::string_view id, bool actif) {
    if (const auto it = entrees_.find(id); it != entrees_.end()) it->second->Enable(actif);
}

// The language of the interface: chosen here, in force from the next start ----------------------------------------

static std::string langue_choisie(DatabaseWorker* db) {
    const auto de_l_utilisateur = langues_service::langue_utilisateur(db, rbac().current_login());
    return de_l_utilisateur.value_or(langues::langue_enregistree());
}

static void choisir_langue(MainFrame& fenetre, const std::string& code) {
    if (code == langue_choisie(fenetre.db())) return;
    try {
        langues_service::enregistrer_langue_utilisateur(fenetre.db(), rbac().current_login(), code);
        langues::enregistrer(code);
    } catch (const std::exception&) {
        Journal("ui.accueil.menu_principal").exception(Journal::AVERTISSEMENT, "Langue non enregistrée dans user.ini");
        ui::messageBox("La langue n'a pas pu être enregistrée. Réessayez.", "Langue", wxOK | wxICON_WARNING, &fenetre);
        return fenetre.refresh_modules();
    }
    action("Langue de l'interface : %s", {code});
    std::string message =
        tr("Langue enregistrée : {langue}.\n\nEnregistrez vos saisies, puis fermez et rouvrez Vernalis pour appliquer la "
           "langue à toute l'interface.",
           {{"langue", langues::libelle(code)}});
    if (code != "fr" && langues::charger_catalogue(code).empty())
        message += "\n\n" + tr("Sa traduction n'est pas encore livrée : en attendant, les textes restent en français.");
    ui::messageBox(message, "Changement de langue", wxOK | wxICON_INFORMATION, &fenetre);
}

wxMenu* MenuPrincipal::menu_langues() {
    auto* menu = new ui::Menu;
    const std::string choisie = langue_choisie(fenetre_.db());
    for (const auto& langue : langues::toutes())
        menu->ajouter(
                langues::libelle(langue.code), [&fenetre = fenetre_, code = langue.code] { choisir_langue(fenetre, code); }, {},
                wxITEM_RADIO)
            ->Check(langue.code == choisie);
    return menu;
}

#include "ui/accueil/commandes_fenetre.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/processus.h"
#include "config/chemins.h"
#include "services/droits/navigation.h"
#include "services/droits/rbac.h"
#include "services/parametres/modules_optionnels.h"
#include "ui/accueil/a_propos.h"
#include "ui/accueil/changement_base.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/main_frame.h"
#include "ui/accueil/personnalisation.h"
#include "ui/documents/piece_dialog.h"
#include "ui/droits/auth_dialog.h"
#include "ui/outils/capacites.h"
#include "ui/outils/liste_colonnes.h"
#include "ui/outils/messages.h"
#include "ui/parametres/params_dialog.h"
#include "ui/recherche/recherche_dialog.h"
#include "utils/journal.h"

#include <algorithm>

namespace commandes_fenetre {

static const Journal LOG("ui.accueil.commandes_fenetre");

namespace {

/// An ability of the screen in front; null when it lacks it.
template <class Capacite>
Capacite* ecran_qui(MainFrame& fenetre) {
    return dynamic_cast<Capacite*>(fenetre.notebook().get_current_panel());
}

bool imprimer(MainFrame& fenetre) {
    if (auto* ecran = ecran_qui<Imprimable>(fenetre); ecran && ecran->peut_imprimer()) ecran->on_print();
    return false;
}

bool exporter_pdf(MainFrame& fenetre) {
    if (auto* ecran = ecran_qui<ExportPdf>(fenetre))
        ecran->on_export_pdf();
    else
        ui::messageBox("Aucun export PDF disponible pour cette page.", "Export PDF", wxOK | wxICON_INFORMATION, &fenetre);
    return false;
}

bool exporter_tableur(MainFrame& fenetre) {
    if (auto* ecran = ecran_qui<ExportTableur>(fenetre))
        ecran->on_export();
    else
        ui::messageBox("Aucun export Excel disponible pour cette page.", "Export Excel", wxOK | wxICON_INFORMATION, &fenetre);
    return false;
}

bool choisir_colonnes(MainFrame& fenetre) {
    auto* ecran = ecran_qui<AvecColonnes>(fenetre);
    if (ListeColonnes* liste = ecran ? ecran->get_customizable_list() : nullptr)
        liste->open_customizer();
    else
        ui::messageBox("Aucune liste personnalisable sur cette page.", "Personnaliser l'affichage", wxOK | wxICON_INFORMATION,
                       &fenetre);
    return false;
}

bool actualiser(MainFrame& fenetre) {
    fenetre.notebook().refresh_current();
    fenetre.SetStatusText(en_wx("  " + tr("Actualisé {heure}", {{"heure", maintenant().substr(11)}})), 1);
    return false;
}

bool fermer_base(MainFrame& fenetre) {
    if (ui::messageBox("Fermer la base de données actuelle ?\n\nTous les onglets ouverts seront fermés. Vous pourrez ensuite "
                       "créer une nouvelle base ou en ouvrir une autre.",
                       "Fermer la base de données", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, &fenetre) != wxYES ||
        !fenetre.liberer_base())
        return false;
    action("Base fermée (Fichier ▸ Fermer)");
    fenetre.flash("Base fermée");
    return false;
}

/// Modules and types of documents may have changed.
bool parametrer(MainFrame& fenetre) {
    ParamsDialog(&fenetre, *fenetre.db()).ShowModal();
    fenetre.refresh_modules();
    return true;
}

/// The companion tool, another program that is delivered beside this one.
bool gestionnaire_firebird(MainFrame& fenetre) {
    const auto dossier = (resource_path().parent_path() / "TOOLS" / "Dorvique").lexically_normal();
#if defined(__WXMSW__)
    const auto programme = dossier / "dist" / "Dorvique.exe";
    const std::vector<std::string> commande = {fichiers::en_texte(programme)};
#elif defined(__WXOSX__)
    const auto programme = dossier / "dist" / "Dorvique.app";
    const std::vector<std::string> commande = {"open", fichiers::en_texte(programme)};
#else
    const auto programme = dossier / "dist" / "Dorvique";
    const std::vector<std::string> commande = {fichiers::en_texte(programme)};
#endif
    if (!std::filesystem::exists(programme))
        ui::messageBox(
            tr("Dorvique est introuvable.\nEmplacement attendu : {tools_dir}", {{"tools_dir", fichiers::en_texte(dossier)}}),
            "Gestionnaire Firebird", wxOK | wxICON_WARNING, &fenetre);
    else if (!processus::lancer(commande))
        ui::messageBox(tr("Impossible de lancer Dorvique : {e}", {{"e", commande.back()}}), "Erreur", wxOK | wxICON_ERROR,
                       &fenetre);
    return false;
}

const std::vector<std::string_view> MOUVEMENTS = {"mouvements", "journal_stock", "stock"};
constexpr const char* MOUVEMENT_FAIT = a_traduire("Mouvement de stock enregistré.");

const std::vector<Commande> TOUTES = {
    // The base and who works on it
    {"nouvelle_base", a_traduire("Nouvelle base de données"), Droit{"creation_base", "LIST"},
     [](MainFrame& f) { return changement_base::nouvelle(f), false; }, SANS_BASE},
    {"ouvrir_base", a_traduire("Ouvrir une base de données"), Droit{"ouverture_base", "LIST"},
     [](MainFrame& f) { return changement_base::ouvrir(f), false; }, SANS_BASE},
    {"fermer_base", a_traduire("Fermer la base de données"), POUR_TOUS, fermer_base},
    {"raccourci_base", a_traduire("Créer un raccourci"), POUR_TOUS,
     [](MainFrame& f) { return changement_base::creer_raccourci(f), false; }},
    {"changer_session", a_traduire("Changer de session"), POUR_TOUS,
     [](MainFrame& f) { return changement_base::changer_session(f), false; }},
    {"quitter", a_traduire("Quitter"), POUR_TOUS, [](MainFrame& f) { return f.Close(), false; }, SANS_BASE},

    // The screen in front
    {"imprimer", a_traduire("Imprimer"), {}, imprimer},
    {"export_pdf", a_traduire("Export PDF"), POUR_TOUS, exporter_pdf},
    {"export_excel", a_traduire("Export Excel"), POUR_TOUS, exporter_tableur},
    {"personnaliser_colonnes", a_traduire("Personnaliser l'affichage"), POUR_TOUS, choisir_colonnes},
    {"actualiser", a_traduire("Actualiser"), {}, actualiser},
    {"fermer_onglet", a_traduire("Fermer l'onglet actif"), {}, [](MainFrame& f) { return f.notebook().close_current(), false; }},
    {"fermer_onglets", a_traduire("Fermer tous les onglets"), POUR_TOUS,
     [](MainFrame& f) { return f.notebook().close_all_except_dashboard(), false; }},

    // The window
    {"toggle_sidebar", a_traduire("Barre latérale"), {}, [](MainFrame& f) { return f.basculer_barre_laterale(), false; }},
    {"personnaliser_barre", a_traduire("Personnaliser la barre d'outils"), POUR_TOUS,
     [](MainFrame& f) { return personnaliser_barre(f), false; }},
    {"personnaliser_laterale", a_traduire("Personnaliser la barre latérale"), POUR_TOUS,
     [](MainFrame& f) { return personnaliser_laterale(f), false; }},

    // The work of the day
    {"rechercher", a_traduire("Rechercher"), {}, [](MainFrame& f) { return RechercheDialog(&f, *f.db()).ShowModal(), true; }},
    {.id = "nouvelle_facture",
     .titre = a_traduire("Nouvelle facture"),
     .lancer = [](MainFrame& f) { return ouvrir_piece(&f, *f.db(), "FACTURE_VENTE") != IssueFiche::ANNULEE; },
     .recharge = {"factures_vente"}},
    {.id = "pos",
     .titre = a_traduire("Point de vente"),
     .refus = a_traduire("Vous n'avez pas le droit de vendre au point de vente.")},
    {.id = "nouvelle_depense",
     .titre = a_traduire("Nouvelle dépense"),
     .droit = Droit{"depenses", "CREATE"},
     .module_de = "depenses",
     .recharge = {"depenses"},
     .fait = a_traduire("Dépense enregistrée.")},
    {.id = "mvt_entree", .titre = a_traduire("Mouvement de stock"), .recharge = MOUVEMENTS, .fait = MOUVEMENT_FAIT},
    {.id = "mvt_sortie", .titre = a_traduire("Mouvement de stock"), .recharge = MOUVEMENTS, .fait = MOUVEMENT_FAIT},
    {.id = "mvt_transfert", .titre = a_traduire("Mouvement de stock"), .recharge = MOUVEMENTS, .fait = MOUVEMENT_FAIT},
    {.id = "proposition_commandes",
     .titre = a_traduire("Proposition de commandes"),
     .droit = Droit{"articles", "LIST"},
     .module_de = "mouvements"},
    {.id = "saisie_inventaire",
     .titre = a_traduire("Saisie d'inventaire"),
     .droit = Droit{"saisie_inventaire", "LIST"},
     .module_de = "inventaire",
     .recharge = {"inventaire"}},
    {.id = "imprimer_inventaire",
     .titre = a_traduire("Imprimer inventaire"),
     .droit = Droit{"impression_inventaire", "LIST"},
     .module_de = "inventaire"},
    {.id = "imprimer_comptage",
     .titre = a_traduire("Imprimer inventaire"),
     .droit = Droit{"impression_inventaire", "LIST"},
     .module_de = "inventaire"},
    {"generer_ecritures", a_traduire("Générer les écritures"), Droit{"ecritures_comptables", "LIST"}},

    // Subscriptions
    {.id = "nouvel_abonnement",
     .titre = a_traduire("Nouvel abonnement"),
     .droit = Droit{"abonnements", "CREATE"},
     .module_de = "abonnements"},
    {.id = "facturer_abonnements",
     .titre = a_traduire("Facturer les échéances"),
     .droit = Droit{"entetes_documents", "CREATE"},
     .module_de = "abonnements",
     .recharge = {"abonnements"}},
    {.id = "suivi_abonnements",
     .titre = a_traduire("Rappels et relances"),
     .droit = Droit{"entetes_documents", "LIST"},
     .module_de = "abonnements",
     .recharge = {"abonnements"}},
    {.id = "options_abonnements",
     .titre = a_traduire("Options des abonnements"),
     .droit = Droit{"abonnements_options", "LIST"},
     .module_de = "abonnements"},

    // Data
    {"import_donnees", a_traduire("Importer des données"), Droit{"import_donnees", "LIST"}},
    {"export_donnees", a_traduire("Exporter des données"), Droit{"export_donnees", "LIST"}},
    {"sauvegarde_base", a_traduire("Sauvegarder la base"), Droit{"sauvegarde_base", "LIST"}},
    {"restauration_base", a_traduire("Restaurer une sauvegarde"), Droit{"restauration_base", "LIST"}},
    {"donnees_demo", a_traduire("Données de démo"), Droit{"donnees_demo", "LIST"}},
    {"purge_donnees", a_traduire("Purger les stocks et factures"), Droit{"purge_donnees", "LIST"}},
    {.id = "regulariser_pmp",
     .titre = a_traduire("Régulariser le PMP"),
     .droit = Droit{"saisie_inventaire", "LIST"},
     .module_de = "inventaire"},
    {"codes_barres", a_traduire("Générer codes-barres"), Droit{"articles", "LIST"}},
    {"etiquettes", a_traduire("Impression étiquettes"), Droit{"articles", "LIST"}},
    {"verification_base", a_traduire("Vérifier l'intégrité de la base"), Droit{"verification_base", "LIST"}},
    {"conversion_base", a_traduire("Convertir une ancienne base"), Droit{"conversion_base", "LIST"}},
    {"gestionnaire_firebird", a_traduire("Gestionnaire Firebird"), Droit{"conversion_base", "LIST"}, gestionnaire_firebird},

    // Settings
    {"parametres", a_traduire("Paramètres"), {}, parametrer},
    {.id = "assistant_config",
     .titre = a_traduire("Assistant de configuration"),
     .droit = Droit{"parametres_societe", "UPDATE"},
     .refus = a_traduire("Vous n'avez pas les droits nécessaires pour lancer l'assistant de configuration.")},
    {"modeles_documents", a_traduire("Modèles de documents"), Droit{"parametres_societe", "UPDATE"}},
    {.id = "autorisations",
     .titre = a_traduire("Autorisations"),
     .lancer = [](MainFrame& f) { return AuthDialog(&f, *f.db()).ShowModal(), false; },
     .refus = a_traduire("Réservé aux administrateurs.")},
    {"appareils_mobiles", a_traduire("Appareils mobiles")},

    // Help
    {"toggle_assistant", a_traduire("Assistant virtuel")},
    {"demander_assistant", a_traduire("Assistant virtuel"), POUR_TOUS},
    {"assistant_visible", a_traduire("Assistant virtuel"), POUR_TOUS, nullptr, SANS_BASE},
    {"assistant_flottant", a_traduire("Assistant virtuel"), POUR_TOUS, nullptr, SANS_BASE},
    {"aide", a_traduire("Aide"), POUR_TOUS, nullptr, SANS_BASE},
    {"aide_sommaire", a_traduire("Aide"), POUR_TOUS, nullptr, SANS_BASE},
    {"aide_raccourcis", a_traduire("Aide"), POUR_TOUS, nullptr, SANS_BASE},
    {"mises_a_jour", a_traduire("Mises à jour"), POUR_TOUS, [](MainFrame& f) { return f.rechercher_maj(), false; }, SANS_BASE},
    {"a_propos", a_traduire("À propos de Vernalis"), POUR_TOUS, [](MainFrame& f) { return montrer_a_propos(&f, f.db()), false; },
     SANS_BASE},
};

}  // namespace

bool Commande::permise() const {
    return droit ? rbac().can(droit->ressource, droit->permission) : peut_naviguer(id);
}

const Commande* trouver(std::string_view id) {
    const auto it = std::find_if(TOUTES.begin(), TOUTES.end(), [&](const Commande& c) { return c.id == id; });
    return it == TOUTES.end() ? nullptr : &*it;
}

void executer(MainFrame& fenetre, const Commande& commande) {
    const auto dire = [&](std::string_view message, std::string_view titre, long icone) {
        ui::messageBox(message, titre, wxOK | icone, &fenetre);
    };
    if (!fenetre.db() && commande.base == AVEC_BASE) return dire("Aucune base n'est ouverte.", commande.titre, wxICON_WARNING);
    if (fenetre.db()) {
        const std::string motif = modules_optionnels::motif_panel_ferme(*fenetre.db(), commande.ecran());
        if (!motif.empty()) return dire(motif, commande.titre, wxICON_INFORMATION);
        if (!commande.permise()) return dire(commande.refus, "Accès refusé", wxICON_WARNING);
    }
    if (!commande.lancer)
        return dire(tr("« {titre} » arrive dans une prochaine version.", {{"titre", tr(commande.titre)}}), commande.titre,
                    wxICON_INFORMATION);
    try {
        if (!commande.lancer(fenetre)) return;
    } catch (const std::exception& e) {
        if (!dynamic_cast<const ErreurMetier*>(&e)) LOG.exception(Journal::ERREUR, "Commande %s", {commande.id});
        return dire(e.what(), commande.titre, wxICON_ERROR);
    }
    std::set<std::string> ecrans(commande.recharge.begin(), commande.recharge.end());
    ecrans.insert(fenetre.notebook().get_current_id());
    for (const auto& id : ecrans) fenetre.notebook().refresh_panel(id);
    if (*commande.fait) fenetre.flash(commande.fait);
}

}  // namespace commandes_fenetre

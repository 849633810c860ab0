// The commands of the main window itself, and of domains whose windows have no better place for them.

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/processus.h"
#include "config/chemins.h"
#include "ui/accueil/a_propos.h"
#include "ui/accueil/changement_base.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/main_frame.h"
#include "ui/accueil/personnalisation.h"
#include "ui/documents/piece_dialog.h"
#include "ui/droits/auth_dialog.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/outils/capacites.h"
#include "ui/outils/liste_colonnes.h"
#include "ui/outils/messages.h"
#include "ui/parametres/params_dialog.h"
#include "ui/recherche/recherche_dialog.h"
#include "utils/journal.h"

using commandes_fenetre::Commande;

namespace {

/// An ability of the screen in front; null when it lacks it.
template <class Capacite>
Capacite* ecran_qui(FenetrePrincipale& fenetre) {
    // The cast looks at the real type of the screen, so a screen offers an ability just by
    // inheriting its interface. A null screen gives null too.
    return dynamic_cast<Capacite*>(fenetre.ecran());
}

bool imprimer(FenetrePrincipale& fenetre) {
    // A screen that cannot print, or has nothing to print now, is passed over without a message,
    // unlike the exports below.
    if (auto* ecran = ecran_qui<Imprimable>(fenetre); ecran && ecran->peut_imprimer()) ecran->on_print();
    return false;
}

bool exporter_pdf(FenetrePrincipale& fenetre) {
    // A PDF export of the screen's own wins over printing. The message appears when the screen has
    // neither, or when it is printable but `peut_imprimer` says no.
    if (auto* ecran = ecran_qui<ExportPdf>(fenetre))
        ecran->on_export_pdf();
    else if (auto* imprimable = ecran_qui<Imprimable>(fenetre); imprimable && imprimable->peut_imprimer())
        imprimable->on_print();  // the preview is a PDF, to be kept
    else
        ui::messageBox("Aucun export PDF disponible pour cette page.", "Export PDF", wxOK | wxICON_INFORMATION, &fenetre);
    return false;
}

bool exporter_tableur(FenetrePrincipale& fenetre) {
    if (auto* ecran = ecran_qui<ExportTableur>(fenetre))
        ecran->on_export();
    else
        ui::messageBox("Aucun export Excel disponible pour cette page.", "Export Excel", wxOK | wxICON_INFORMATION, &fenetre);
    return false;
}

bool choisir_colonnes(FenetrePrincipale& fenetre) {
    auto* ecran = ecran_qui<AvecColonnes>(fenetre);
    // Two things can be missing: the ability itself, or a list at this moment, since the screen
    // may answer null. Both end in the same message.
    if (ListeColonnes* liste = ecran ? ecran->get_customizable_list() : nullptr)
        liste->open_customizer();
    else
        ui::messageBox("Aucune liste personnalisable sur cette page.", "Personnaliser l'affichage", wxOK | wxICON_INFORMATION,
                       &fenetre);
    return false;
}

void actualiser(MainFrame& fenetre) {
    fenetre.notebook().refresh_current();
    // `substr(11)` drops the date and its separator to keep the hour: a text shaped like
    // "2024-05-03 14:05:09" leaves "14:05:09". It throws if the text is shorter than eleven
    // characters. Field 1 is the second one of the status bar.
    fenetre.SetStatusText(en_wx("  " + tr("Actualisé {heure}", {{"heure", maintenant().substr(11)}})), 1);
}

void fermer_base(MainFrame& fenetre) {
    // The order of the two tests matters: `liberer_base` runs only after a yes, and it may still
    // refuse. In either case nothing is logged or announced. The default button is No, so a hasty
    // Enter keeps the base open.
    if (ui::messageBox("Fermer la base de données actuelle ?\n\nTous les onglets ouverts seront fermés. Vous pourrez ensuite "
                       "créer une nouvelle base ou en ouvrir une autre.",
                       "Fermer la base de données", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, &fenetre) != wxYES ||
        !fenetre.liberer_base())
        return;
    action("Base fermée (Fichier ▸ Fermer)");
    fenetre.flash("Base fermée");
}

/// Modules and types of documents may have changed.
bool parametrer(FenetrePrincipale& fenetre) {
    // The base is dereferenced, so one must be open. The result of the dialog is not looked at:
    // the modules are read again and true is returned even after a cancel.
    ParamsDialog(&fenetre, *fenetre.db()).ShowModal();
    fenetre.refresh_modules();
    return true;
}

/// The companion tool, another program that is delivered beside this one.
bool gestionnaire_firebird(FenetrePrincipale& fenetre) {
    // A packaged program looks beside its executable, a development tree beside its resources.
    // `lexically_normal` then tidies the path as text, without touching the disk:
    // "/opt/app/../TOOLS" becomes "/opt/TOOLS".
    const auto voisinage = chemins::est_empaquete() ? chemins::executable().parent_path() : resource_path().parent_path();
    const auto dossier = (voisinage / "TOOLS" / "Dorvique").lexically_normal();
#if defined(__WXMSW__)
    const auto programme = dossier / "dist" / "Dorvique.exe";
    const std::vector<std::string> commande = {fichiers::en_texte(programme)};
#elif defined(__WXOSX__)
    const auto programme = dossier / "dist" / "Dorvique.app";
    // An application bundle is a folder and cannot be executed itself, so `open` starts it. The
    // path is therefore the last element of the command on every platform, which is why the error
    // message below uses `back()`.
    const std::vector<std::string> commande = {"open", fichiers::en_texte(programme)};
#else
    const auto programme = dossier / "dist" / "Dorvique";
    const std::vector<std::string> commande = {fichiers::en_texte(programme)};
#endif
    // Checked before launching so that a missing tool gets its own message, with the folder where
    // it was expected. `exists` also accepts a folder, as the macOS bundle needs.
    if (!std::filesystem::exists(programme))
        ui::messageBox(
            tr("Dorvique est introuvable.\nEmplacement attendu : {tools_dir}", {{"tools_dir", fichiers::en_texte(dossier)}}),
            "Gestionnaire Firebird", wxOK | wxICON_WARNING, &fenetre);
    else if (!processus::lancer(commande))
        ui::messageBox(tr("Impossible de lancer Dorvique : {e}", {{"e", commande.back()}}), "Erreur", wxOK | wxICON_ERROR,
                       &fenetre);
    return false;
}

/// What only the main window itself can do.
template <auto FAIRE>
bool principale(FenetrePrincipale& fenetre) {
    // The cast is not checked at run time: the window handed over must really be a MainFrame. As
    // FAIRE is a template argument, each action yields its own plain function of the shape that
    // the table expects, with nothing to capture.
    FAIRE(static_cast<MainFrame&>(fenetre));
    return false;
}

// The lambdas use the comma operator: the action runs first, then the constant after it is the
// answer. Rows that write `*f.db()` need an open base before they are started, while `a_propos`
// passes the pointer as it is. For the two document rows, anything but a cancelled window counts
// as true, and `recharge` names the list that shows the new document.
const commandes_fenetre::Lancement DE_LA_FENETRE[] = {
    // The base and who works on it
    Commande{"nouvelle_base", principale<changement_base::nouvelle>},
    Commande{"ouvrir_base", principale<changement_base::ouvrir>},
    Commande{"derniere_base", principale<changement_base::derniere>},
    Commande{"fermer_base", principale<fermer_base>},
    Commande{"raccourci_base", principale<changement_base::creer_raccourci>},
    Commande{"changer_session", principale<changement_base::changer_session>},
    Commande{"quitter", [](FenetrePrincipale& f) { return f.Close(), false; }},

    // The screen in front
    Commande{"imprimer", imprimer},
    Commande{"export_pdf", exporter_pdf},
    Commande{"export_excel", exporter_tableur},
    Commande{"personnaliser_colonnes", choisir_colonnes},
    Commande{"actualiser", principale<actualiser>},
    Commande{"fermer_onglet", principale<[](MainFrame& f) { f.notebook().close_current(); }>},
    Commande{"fermer_onglets", principale<[](MainFrame& f) { f.notebook().close_all_except_dashboard(); }>},

    // The window
    Commande{"toggle_sidebar", principale<[](MainFrame& f) { f.basculer_barre_laterale(); }>},
    Commande{"personnaliser_barre", principale<personnaliser_barre>},
    Commande{"personnaliser_laterale", principale<personnaliser_laterale>},
    Commande{"parametres", parametrer},
    Commande{"gestionnaire_firebird", gestionnaire_firebird},
    Commande{"mises_a_jour", principale<[](MainFrame& f) { f.rechercher_maj(); }>},
    Commande{"a_propos", [](FenetrePrincipale& f) { return montrer_a_propos(&f, f.db()), false; }},

    // Windows of the domains
    Commande{"rechercher", [](FenetrePrincipale& f) { return RechercheDialog(&f, *f.db()).ShowModal(), true; }},
    Commande{.id = "nouvelle_facture",
             .lancer = [](FenetrePrincipale& f) { return ouvrir_piece(&f, *f.db(), "FACTURE_VENTE") != IssueFiche::ANNULEE; },
             .recharge = {"factures_vente"}},
    Commande{.id = "nouveau_devis",
             .lancer = [](FenetrePrincipale& f) { return ouvrir_piece(&f, *f.db(), "DEVIS_PROFORMA") != IssueFiche::ANNULEE; },
             .recharge = {"devis"}},
    Commande{.id = "autorisations",
             .lancer = [](FenetrePrincipale& f) { return AuthDialog(&f, *f.db()).ShowModal(), false; },
             .refus = a_traduire("Réservé aux administrateurs.")},
};

}  // namespace

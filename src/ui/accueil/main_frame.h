#pragma once
// The main window of Vernalis: menus, toolbar, sidebar, tabs and status bar around the open base.
//
// It owns the base and hands it to every screen. Screens and commands reach it through these functions; what it is
// made of lies beside it: `menu_principal`, `barre_outils`, `nav_panel`, `content_notebook`, `commandes_accueil`, `veille`.

#include "config/user_prefs.h"
#include "ui/accueil/ouverture.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/capacites.h"

class ContentNotebook;
class Offre;

class MainFrame : public FenetrePrincipale, public AvecPlaceDesAvis {
public:
    /// Without a base, only "Nouveau", "Ouvrir", "Quitter" and the help are there.
    MainFrame(BaseRejointe db, UserPrefs& prefs);
    ~MainFrame() override;

    DatabaseWorker* db() const override;
    ContentNotebook& notebook() const;
    HoteAssistant& assistant() const override;
    wxWindow* ecran() const override;
    /// Over the screens: Nilo, beside them, stays free to answer.
    wxRect place_des_avis() const override;
    void relire(const std::vector<std::string_view>& ecrans) override;
    UserPrefs& prefs() const;
    /// What the user at work finds in this window.
    const Offre& offre() const;

    /// Opens what an identifier names: a screen in its tab, a window, or an action such as a stock entry.
    void navigate(std::string_view panel_id) override;
    void navigate_lots(std::string_view statut_peremption);
    void flash(std::string_view message, bool ok = true) override;
    void refresh_modules() override;
    /// What an administrator opened or closed at another station is so here too, once no window waits for an answer.
    void suivre_offre();
    void basculer_barre_laterale();
    /// Looks for a newer version in the background. Silently, only an update is worth a word.
    void rechercher_maj(bool silencieuse = false);
    void rechercher_maj_au_calme();

    /// Leaves the open base so that its file may be replaced or another take its place: the till is closed, the
    /// gateway, the backups and the presence end, all tabs go and the connection closes. False, with everything as it
    /// was, when the cashier keeps his ticket.
    bool liberer_base();
    bool remplacer_base(const std::function<void()>& remplacer) override;
    void rouvrir_base(const Connexion& connexion) override;
    /// Takes another base, and opens a fresh dashboard on it.
    void adopter_base(BaseRejointe db);
    /// The same on the open base, after another user logged in: nothing of the former one stays.
    void accueillir_utilisateur();

private:
    void DoGiveHelp(const wxString& aide, bool montrer) override;
    void retraduire() override;
    void refaire_menus();
    void montrer_ecran();
    void renommer_bascules();
    void quitter_base();

    struct Parties;
    std::unique_ptr<Parties> parties_;
};

#pragma once
// The start of Vernalis: its base, up to date; its user; its window. Caldor starts alike, and opens a till.

#include "config/user_prefs.h"
#include "ui/accueil/choix_base.h"
#include "ui/accueil/ouverture.h"
#include "ui/outils/application.h"

#include <optional>
#include <thread>

class SplashScreen;

class VernalisApp : public ui::Application {
public:
    /// `fichier` is a data file to open instead of the configured base; empty for none.
    explicit VernalisApp(const std::string& fichier);
    ~VernalisApp() override;

    bool OnInit() override;
    /// It will only try itself out.
    void pour_essai() { essai_ = true; }
#ifdef __WXOSX__
    void MacOpenFiles(const wxArrayString& fichiers) override;
#endif

protected:
    // What the two products do differently. The last two open a window, or say why there is none and give false.
    virtual void integrer_au_bureau();
    virtual std::unique_ptr<DatabaseWorker> ouvrir_base_configuree();
    virtual bool ouvrir_sans_base();
    virtual bool ouvrir_espace(BaseRejointe base);
    /// The same window, unseen.
    virtual void composer_espace(BaseRejointe base);

private:
    [[noreturn]] void essayer();
    bool demarrer();
    choix_base::Issue ouvrir_base();
    void mettre_a_niveau(DatabaseWorker& db);
    void montrer_etape(const char* etape);
    void fermer_splash();

    const std::filesystem::path fichier_;
    std::optional<UserPrefs> prefs_;
    std::jthread integration_, prechauffage_;
    SplashScreen* splash_ = nullptr;
    bool essai_ = false;
};

#include "config/chemins.h"
#include "db/configuration.h"
#include "migrations/bases.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "services/droits/ressources.h"
#include "services/postes/poste.h"
#include "ui/accueil/main_frame.h"
#include "ui/outils/application.h"
#include "utils/journal.h"
#include "utils/langues.h"

void QuitterBase::operator()(DatabaseWorker* db) const {
    poste::quitter(*db);
    delete db;
}

class VernalisApp : public ui::Application {
public:
    bool OnInit() override {
        journal::initialiser();
        langues::initialiser();
        if (!ui::Application::OnInit()) return false;
        prefs_ = std::make_unique<UserPrefs>();
        auto db = ouvrir_base();
        appliquer_schema(*db);
        ressources::synchroniser(*db);
        rbac().login(*db, db->fetch_one("SELECT * FROM utilisateurs WHERE login = ?", {"admin"}).value_or(Row()));
        poste::rejoindre(*db);
        (new MainFrame(BaseRejointe(db.release()), *prefs_))->Show();
        return true;
    }

private:
    static std::unique_ptr<DatabaseWorker> ouvrir_base() {
        if (std::filesystem::exists(chemin_db_config())) {
            const Connexion connexion = load_db_config();
            return std::make_unique<DatabaseWorker>(connexion.moteur, connexion.params);
        }
        const Connexion nouvelle{Moteur::SQLITE, {{"database", user_data_path("data/vernalis.vnl").string()}}};
        ecrire_db_config(nouvelle);
        return creer_base(nouvelle);
    }

    std::unique_ptr<UserPrefs> prefs_;
};

wxIMPLEMENT_APP_NO_MAIN(VernalisApp);

int main(int argc, char** argv) {
    chemins::initialiser();
    return wxEntry(argc, argv);
}

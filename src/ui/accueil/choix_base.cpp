#include "ui/accueil/choix_base.h"

#include "base/fichiers.h"
#include "config/produit.h"
#include "migrations/bases.h"
#include "ui/accueil/fenetre_accueil.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/filedlg.h>
#include <wx/stdpaths.h>

namespace fs = std::filesystem;

namespace choix_base {
namespace {

const Journal LOG("ui.accueil.choix_base");

/// The next start opens it. One that can't be recorded serves all the same.
void retenir(wxWindow* parent, const Connexion& connexion) {
    try {
        ecrire_db_config(connexion);
    } catch (const std::exception& e) {
        LOG.exception(Journal::AVERTISSEMENT, "Configuration non enregistrée");
        ui::messageBox(tr("La base est ouverte, mais la configuration n'a pas pu être enregistrée :\n\n{exc}\n\nLe prochain "
                          "démarrage utilisera de nouveau l'ancienne configuration.",
                          {{"exc", e.what()}}),
                       "Avertissement", wxOK | wxICON_WARNING, parent);
    }
}

Connexion sqlite(const fs::path& chemin) {
    return {Moteur::SQLITE, {{"database", fichiers::en_texte(chemin)}}};
}

enum Choix { REESSAYER = wxID_HIGHEST + 1, CREER, OUVRIR, SANS_BASE };

class DemarrageDialog : public FenetreAccueil {
public:
    /// Without a message it welcomes who has no base yet.
    DemarrageDialog(wxWindow* parent, const std::string& message, bool avec_reessayer)
        : FenetreAccueil(parent, tr("Base de données") + " — " + produit::actuel().nom,
                         message.empty() ? a_traduire("Bienvenue") : a_traduire("Base de données inaccessible"),
                         message.empty() ? a_traduire("Créez la base de votre société, ou ouvrez celle que vous avez déjà.")
                                         : a_traduire("La base de ce poste n'a pas pu être ouverte. Si elle est sur un serveur, "
                                                      "il est peut-être arrêté ou injoignable.")) {
        if (!message.empty()) {
            auto* detail = new ui::TextCtrl(corps(), {}, wxTE_MULTILINE | wxTE_READONLY | wxTE_BESTWRAP);
            detail->mettre(message);
            detail->SetMinSize(FromDIP(wxSize(-1, 84)));
            poser(detail, 14);
        }
        if (avec_reessayer)
            proposer(REESSAYER, "Réessayer la connexion", "À utiliser après avoir démarré le serveur : rien d'autre ne change.");
        proposer(CREER, "Créer une nouvelle base de données",
                 "Une base vide, prête à l'emploi : un simple fichier sur ce poste.");
        proposer(OUVRIR, "Ouvrir une base existante", "Celle d'un autre poste, d'une clé ou d'une ancienne installation.");
        if (!message.empty())
            proposer(SANS_BASE, "Ouvrir le logiciel sans base de données", "Seuls les menus Fichier et Aide sont disponibles.");
        finir({new ui::Button(this, "Quitter", {.id = wxID_CANCEL})});
    }

private:
    /// The first one is what most people need.
    void proposer(Choix choix, std::string_view libelle, std::string_view description) {
        auto* bouton = new ui::Button(
            corps(), libelle,
            {.action = [this, choix] { EndModal(choix); }, .habit = premier_ ? ui::Habit::PRIMAIRE : ui::Habit::SECONDAIRE});
        bouton->SetMinSize(FromDIP(wxSize(-1, 40)));
        if (premier_) bouton->SetFocus();
        poser(bouton, premier_ ? 20 : 14);
        poser(new ui::StaticText(corps(), description, ui::font(9), ui::C::TEXT2), 4);
        premier_ = false;
    }
    bool premier_ = true;
};

}  // namespace

std::unique_ptr<DatabaseWorker> creer(wxWindow* parent) {
    wxFileDialog choix(parent, en_wx(tr("Emplacement de la nouvelle base")), wxStandardPaths::Get().GetDocumentsDir(),
                       wxS("vernalis.vnl"),
                       en_wx(tr("Fichier Vernalis") + " (*.vnl)|*.vnl|" + tr("Base SQLite") + " (*.db)|*.db"),
                       wxFD_SAVE | wxFD_OVERWRITE_PROMPT);
    if (choix.ShowModal() != wxID_OK) return {};
    fs::path chemin = fichiers::en_chemin(en_utf8(choix.GetPath()));
    if (!chemin.has_extension()) {
        chemin += ".vnl";  // nobody was asked about a file of that name
        if (fs::exists(chemin))
            throw ErreurMetier(
                tr("Le fichier « {fichier} » existe déjà : choisissez un autre nom.", {{"fichier", fichiers::en_texte(chemin)}}));
    }
    const Connexion connexion = sqlite(chemin);
    std::unique_ptr<DatabaseWorker> db;
    try {
        const wxBusyCursor occupe;
        db = creer_base(connexion);
    } catch (const std::exception& e) {
        LOG.exception(Journal::ERREUR, "Création de la base impossible");
        throw ErreurMetier(tr("Création de la base impossible :\n\n{exc}", {{"exc", e.what()}}));
    }
    action("Base créée : %s", {fichiers::en_texte(chemin)});
    retenir(parent, connexion);
    return db;
}

std::unique_ptr<DatabaseWorker> ouvrir(wxWindow* parent) {
    wxFileDialog choix(parent, en_wx(tr("Ouvrir une base de données")), wxStandardPaths::Get().GetDocumentsDir(), wxString(),
                       en_wx(tr("Fichier Vernalis, base SQLite") + " (*.vnl;*.db)|*.vnl;*.db|" + tr("Tous les fichiers") + "|*"),
                       wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    if (choix.ShowModal() != wxID_OK) return {};
    auto db = ouvrir_fichier(parent, fichiers::en_chemin(en_utf8(choix.GetPath())));
    if (db) retenir(parent, {db->moteur(), db->conn_params()});
    return db;
}

std::unique_ptr<DatabaseWorker> ouvrir_fichier(wxWindow*, const fs::path& chemin) {
    const wxBusyCursor occupe;
    if (!fs::exists(chemin))
        throw ErreurMetier(tr("Le fichier « {chemin} » est introuvable.", {{"chemin", fichiers::en_texte(chemin)}}));
    if (const auto motif = verifier_base_sqlite(chemin)) throw ErreurMetier(*motif);
    const Connexion connexion = sqlite(fs::canonical(chemin));
    return std::make_unique<DatabaseWorker>(connexion.moteur, connexion.params);
}

Issue resoudre_base_indisponible(wxWindow* parent, std::string message,
                                 const std::function<std::unique_ptr<DatabaseWorker>()>& reessayer) {
    while (true) {
        const int choix = DemarrageDialog(parent, message, !message.empty() && reessayer).ShowModal();
        if (choix == wxID_CANCEL) return {};
        if (choix == SANS_BASE) return {.sans_base = true};
        try {
            auto db = choix == CREER ? creer(parent) : choix == OUVRIR ? ouvrir(parent) : (wxBusyCursor(), reessayer());
            if (db) return {.db = std::move(db)};
        } catch (const std::exception& e) {
            if (choix == REESSAYER)
                message = e.what();
            else
                ui::messageBox(e.what(), "Base de données", wxOK | wxICON_ERROR, parent);
        }
    }
}

}  // namespace choix_base

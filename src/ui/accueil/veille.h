#pragma once
// What a window with an open base does every second for the people who share it: the others see who works here and on what,
// messages are announced, backups are made, an administrator's order to stop is obeyed, and a server that falls silent is told.
// The base is read elsewhere (`services/donnees/veilleur.h`): nothing here waits for it.

#include "db/database_worker.h"
#include "ui/outils/toast.h"

#include <wx/timer.h>
#include <wx/weakref.h>
#include <set>

class ArretDistanceDialog;
class MainFrame;

/// The conversation with this user in a window of its own, where no screen has a place for it.
void ouvrir_messagerie(wxWindow* parent, DatabaseWorker& db, const std::string& login);

class Veille {
public:
    /// Lives as long as its window.
    explicit Veille(ui::Frame& fenetre);
    virtual ~Veille();

protected:
    /// The open base; null for none.
    virtual DatabaseWorker* base() const = 0;
    /// What the user looks at, in French.
    virtual std::string ecran() const = 0;
    /// Opens the conversation with this user.
    virtual void ouvrir_messages(const std::string& login) = 0;
    /// The base has just been read, for what this window shows of the other stations.
    virtual void a_lu() {}
    /// Whether another user may go on in this window, which then shows his screens by `accueillir`.
    virtual bool change_d_utilisateur() const { return false; }
    virtual void accueillir() {}
    /// The server answers again.
    virtual void reprendre() {}
    virtual void battre();

private:
    /// Starts the backups that are due, and tells of one that failed.
    void suivre_sauvegardes();
    void dire_le_silence(bool muet);
    /// What the user has before him: boxes under a till in full screen would never be seen.
    ui::Frame* devant() const;
    void annoncer_messages(std::vector<Row> messages);
    void annoncer(const std::vector<Row>& messages);
    void obeir(const Row& ordre);
    void se_mettre_a_jour();
    /// His account was closed at another station: the login comes back, over what he was typing. Who logs in there may save it.
    void congedier(const std::string& motif);
    /// Leaves the base and ends the program, whatever is open.
    void partir(bool relancer);

    ui::Frame& fenetre_;
    wxTimer timer_;
    std::pair<const DatabaseWorker*, std::string> pour_;  // the base and the login of what follows
    std::set<std::int64_t> annonces_;
    bool muet_ = false, congedie_ = false, releve_ = false;
    wxWeakRef<ui::Toast> silence_;
    std::optional<Row> ordre_;  // being obeyed
    wxWeakRef<ArretDistanceDialog> arret_;
};

/// That of the main window, which also shows the time.
class VeilleAccueil : public Veille {
public:
    explicit VeilleAccueil(MainFrame& fenetre);

private:
    DatabaseWorker* base() const override;
    std::string ecran() const override;
    void ouvrir_messages(const std::string& login) override;
    void a_lu() override;
    bool change_d_utilisateur() const override { return true; }
    void accueillir() override;
    void reprendre() override;
    void battre() override;

    MainFrame& accueil_;
};

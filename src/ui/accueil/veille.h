#pragma once
// What the main window does every second for the people who share its base: the others see who works here and on what,
// messages are announced, and an administrator's order to stop is obeyed. Each duty costs nothing when it has nothing to do,
// and absorbs its errors: the next second tries again.

#include "db/database_worker.h"

#include <wx/timer.h>
#include <chrono>
#include <set>

class ArretDistanceDialog;
class MainFrame;

class Veille {
public:
    /// Without a signal of the network, messages and orders are read this often.
    static constexpr std::chrono::seconds RELECTURE{20};

    /// Lives as long as its window.
    explicit Veille(MainFrame& fenetre);
    ~Veille();

private:
    void battre();
    void annoncer_messages(DatabaseWorker& db);
    void obeir(DatabaseWorker& db);
    void annoncer(const std::vector<Row>& messages);

    MainFrame& fenetre_;
    wxTimer timer_;
    std::pair<const DatabaseWorker*, std::string> pour_;  // the base and the login of what follows
    std::set<std::int64_t> annonces_;
    std::chrono::steady_clock::time_point relecture_;
    ArretDistanceDialog* arret_ = nullptr;
};

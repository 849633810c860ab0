#pragma once
// Looks for a newer version of the program while its user works, and offers it.

#include "services/maj/maj_service.h"

#include <thread>

class MainFrame;

class RechercheMaj {
public:
    /// Lives as long as its window.
    explicit RechercheMaj(MainFrame& fenetre) : fenetre_(fenetre) {}

    /// One search at a time. A silent one speaks only when there is an update.
    void lancer(bool silencieuse);

private:
    void annoncer(const std::optional<MiseAJour>& maj);
    void echouer(const std::string& raison);
    void ouvrir(const MiseAJour& maj);

    MainFrame& fenetre_;
    bool en_cours_ = false, silencieuse_ = true;
    std::jthread fil_;
};

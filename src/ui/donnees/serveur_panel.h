#pragma once
// How the program reaches a Firebird base, and the Firebird services of this station, which its user may start and stop. Of a
// MySQL server, whether its memory suffices.

#include "services/donnees/firebird_service.h"
#include "ui/donnees/panneau_donnees.h"
#include "ui/outils/application.h"
#include "ui/outils/lecture.h"

class ServeurPanel : public PanneauDonnees {
public:
    ServeurPanel(wxWindow* parent, Contexte contexte);
    void a_l_affichage() override { actualiser({}); }

private:
    struct Acte {
        const char* verbe;
        bool coupe;  // those who are connected
        IssueCommande (*lancer)(const std::string& service);
    };
    static const Acte DEMARRER, ARRETER, REDEMARRER;

    std::string mode() const;
    /// Reads the services again; `ensuite` is what the line under them says then, by default how many there are.
    void actualiser(const std::string& ensuite);
    void montrer(std::vector<ServiceSysteme> services, const std::string& gbak, const std::string& ensuite);
    void agir(const Acte& acte);
    void tester();

    ui::ListCtrl* liste_;
    std::vector<ServiceSysteme> services_;  // as the list shows them
    ui::Retours retours_;
};

class MemoireServeurPanel : public PanneauDonnees {
public:
    MemoireServeurPanel(wxWindow* parent, Contexte contexte);
    void a_l_affichage() override;

private:
    ui::Lecture memoire_;
};

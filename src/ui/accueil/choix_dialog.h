#pragma once
// A window that offers ways on, as cards: the first is what most people need, and stands out.

#include "ui/outils/fenetre_accueil.h"

class ChoixDialog : public FenetreAccueil {
public:
    struct Voie {
        int code;  // what `demander` gives; above wxID_HIGHEST
        std::string icone;
        std::string titre;
        std::string phrase;
    };
    /// Ways that few people take: small links at the foot.
    struct Lien {
        int code;
        std::string titre;
        std::string bulle;
    };
    /// Texts are in French, or went through `tr`. `echec` says what has just failed; empty for nothing.
    struct Def {
        std::string fenetre, titre, phrase;
        std::string echec = {};
        std::vector<Voie> voies;
        std::vector<Lien> liens = {};
        std::string renoncer;  // the button that leaves
    };
    ChoixDialog(wxWindow* parent, const Def& def);

    /// The code of the way taken, wxID_CANCEL for none.
    int demander() { return ShowModal(); }

private:
    void expliquer(const std::string& echec);
};

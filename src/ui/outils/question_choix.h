#pragma once
// Questions that a box with buttons can't ask. One has a few answers, each said in a sentence, the other wants a text:
//
//     const int choisie = demander_choix(this, "Montant supérieur au solde", message, {tr("…"), tr("…")});
//     const std::string motif = demander_texte(this, "Annuler ce paiement", "Motif");

#include <string>
#include <string_view>
#include <vector>

class wxWindow;

/// The position of the answer; -1 when the user gives up. Texts are in French, or went through `tr`. `proposee` is ticked at
/// first.
int demander_choix(wxWindow* parent, std::string_view titre, std::string_view question, const std::vector<std::string>& reponses,
                   std::size_t proposee = 0);

/// Two ways out, each under its verb. True for the one that acts; Escape leaves things as they are.
struct DeuxVoies {
    const char *faire, *laisser;
    /// What Enter answers, in blue; otherwise the act loses something: its button is red, and Enter leaves things as they are.
    enum { RIEN, FAIRE, LAISSER } conseil = RIEN;
};
bool demander_entre(wxWindow* parent, std::string_view titre, std::string_view question, const DeuxVoies& voies);

struct DemandeTexte {
    std::string actuel = {};
    std::string question = {};  // above the field
    const char *valider = "Enregistrer", *renoncer = "Annuler";
    bool defait = false;  // what is done can't be had back: the button says so by its colour
};
/// Where something is to be cancelled, no other button may be called so.
DemandeTexte demande_d_annulation(const char* valider, const std::string& question = {});
/// At most 200 characters, and at least one. Empty when the user gives up.
std::string demander_texte(wxWindow* parent, std::string_view titre, std::string_view libelle, const DemandeTexte& demande = {});

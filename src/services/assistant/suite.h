#pragma once
// What goes on with a conversation: « et en mars », « son téléphone », « les 10 premiers », « non payées ».
//
// 1. What has no subject of its own is the question before, with what it says changed or added. Where that makes no question, it
//    is none: « et de ciment », after the transfers, doesn't ask for the stock.
// 2. Whom it refers to (« son », « lui », « leurs ») is whom the answer before was about: nobody else, and never everybody.
// 3. What has a subject of its own is about the same days. After somebody or something was named, it may be about him too.
// 4. Whatever read it, each thing that was chosen before (whom, what, where, how it is paid, above how much, since how long, in
//    which state) is in the new one, gives way to another of its kind, or is told as left out: `oublis` looks at every figure
//    last.

#include "services/assistant/question.h"

namespace assistant {

/// What a demand chose among all there is.
struct Choix {
    enum Genre { TIERS, MARCHANDISE, DEPOT, CATEGORIE, MODE, EMPLOYE, CAISSE, TEXTE, MONTANT, AGE, PERIODE, ETAT, SUJET } genre;
    std::string dit;  // as it is told

    bool est_un_nom() const { return genre != MODE && genre < MONTANT; }  // without it, a figure is that of the whole company
};
std::vector<Choix> choix_de(const Demande& demande);

class Suite {
public:
    /// They outlive it; names may still be looked up in the question.
    Suite(DatabaseWorker& db, const Question& question, const Contexte& contexte, const Date& jour)
        : db_(db),
          question_(question),
          contexte_(contexte),
          jour_(jour) {}

    /// What it may ask for, as it was read: by itself where nothing was said before.
    std::vector<Candidat> candidats(Lu lu) const;
    /// Who was named in the conversation, then who is on the screen.
    std::vector<Entite> presents() const;
    /// What was chosen before, where it goes on with that, and its answer leaves out.
    std::vector<Choix> oublis(const Reponse& reponse) const;
    /// From when its period is counted. What goes on is about the time that was just spoken of: « et le mois d'avant », after the
    /// figures of June, is May.
    periodes::Repere repere() const;

private:
    /// What the answer before was asked, where it is what is spoken of still.
    const Demande* avant() const;
    std::vector<Entite> nommes_avant() const;
    bool parle() const;
    bool apres_une_liste() const;
    bool compte_seulement(const Lu& lu) const;
    std::vector<Candidat> preciser(const Lu& lu, bool suite) const;
    std::vector<Candidat> de_son_sujet(Lu lu, bool suite) const;
    std::vector<Candidat> a_la_suite(const Lu& lu) const;
    std::vector<Candidat> du_document(Lu lu) const;
    std::vector<Candidat> de_qui_on_parle(const Lu& lu, const std::vector<Entite>& presents) const;
    std::vector<Candidat> de_ces_jours(Lu lu) const;
    void garder_la_periode(const Lu& lu, std::vector<Candidat>& candidats) const;
    const std::optional<Entite>& affiche() const;

    DatabaseWorker& db_;
    const Question& question_;
    const Contexte& contexte_;
    const Date jour_;
    mutable std::optional<std::optional<Entite>> affiche_ = {};  // once it was read
};

}  // namespace assistant

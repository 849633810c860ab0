// The manual answers questions asked as people ask them, and keeps silent where it knows nothing.

#include "services/assistant/aide_reponses.h"

#include "services/aide/aide_index.h"
#include "services/assistant/usage.h"

#include <gmock/gmock.h>

using namespace assistant;
using testing::HasSubstr, testing::Not, testing::StartsWith;

TEST(AideReponses, chaque_question_trouve_sa_rubrique) {
    // Each question is paired with the id of the manual section it must open; an empty id means
    // that no answer may be given. Missing accents, slips such as "jai" or "accompte" and everyday
    // wording are deliberate. When changing how sections are scored, run the whole table: many
    // questions share words such as "caisse", "client" or "facture" but lead to different
    // sections.
    const std::pair<const char*, const char*> CAS[] = {
        {"comment faire une facture ?", "facture-vente"},
        {"c'est quoi un avoir", "mots"},
        {"comment faire un remboursement", "retour-vente"},
        {"comment je cloture ma caisse ?", "caisse-session"},
        {"l'imprimante marche pas", "imprimante-tickets"},
        {"ou est le bouton pour imprimer le ticket", "pos-tickets"},
        {"qu'est-ce qu'un bon de livraison", "livraison"},
        {"pourquoi ma facture est en brouillon", "cycle-documents"},
        {"mot de passe oublié", "mot-de-passe"},
        {"crée un client", "clients"},
        {"comment supprimer un article", "articles"},
        {"comment ajouter un utilisateur", "utilisateurs-droits"},
        {"comment changer la langue", "ecran-principal"},
        {"comment poser une question", "assistant"},
        {"le client veut rendre un article comment on fait", "retour-vente"},
        {"j'ai cassé 3 bouteilles je fais quoi", "mouvements"},
        {"comment annuler une facture", "facture-vente"},
        {"comment envoyer une facture par whatsapp", "envoi"},
        {"comment augmenter tous les prix", "changer-les-prix"},
        {"transférer du stock à l'autre boutique", "depots"},
        {"où est mon argent", "portefeuilles"},
        {"j'ai mal rendu la monnaie", "erreur-caisse"},
        {"que veut dire saisi", "cycle-documents"},
        {"corriger un ticket d'hier", "pos-tickets"},
        {"le fournisseur a livré en deux fois", "commande-fou"},
        {"comment utiliser l'avance d'un client", "encaissements"},
        {"comment clôturer le mois", "exercices"},
        {"prix avec tva compris", "articles"},
        {"j'ai oublié de clôturer la caisse hier", "caisse-session"},
        {"le client veut payer en deux fois", "encaissements"},
        {"comment corriger une facture validée", "facture-vente"},
        {"comment sauvegarder", "sauvegarde"},
        {"comment brancher un téléphone", "appareils-mobiles"},
        {"comment connecter le téléphone au logiciel", "appareils-mobiles"},
        {"comment limiter le crédit d'un client", "clients"},
        {"comment importer mes articles depuis excel", "import-donnees"},
        {"que veut dire CMUP", "mots"},
        {"comment annuler la dernière facture", "facture-vente"},
        // As a shopkeeper says it, slips included
        {"comment je fais pour ajouter une vendeuse avec son mot de passe", "utilisateurs-droits"},
        {"jai 3 postes dans la boutique comment les relier", "postes-connectes"},
        {"changer plein de prix a la fois", "changer-les-prix"},
        {"prendre un accompte sur une commande", "commande-client"},
        {"ou je met mon numéro de contribuable", "parametres"},
        {"un article vendu au kilo", "articles"},
        {"mon vendeur fait trop de remises", "utilisateurs-droits"},
        {"comment saisir les frais de transport", "depenses"},
        {"le ticket ne s'imprime plus", "imprimante-tickets"},
        {"comment ajouter un salarié", "employes"},
        {"comment sauvegarder mes données", "sauvegarde"},
        {"comment faire l'inventaire du magasin", "inventaire"},
        {"rajouter une vendeuse", "utilisateurs-droits"},
        {"je me suis trompé dans la paye du gardien", "bulletins"},
        {"monsieur Diallo laisse de l'argent pour sa commande", "commande-client"},
        {"il manque un menu sur mon poste", "ecran-principal"},
        {"j'ai oublié une dépense de décembre, je peux l'enregistrer à sa vraie date", "depenses"},
        {"la différence entre avoir et retour, lequel je prends", "mots"},
        {"où est le bilan", "exercices"},
        {"comment cuisiner le riz", ""},
        {"comment faire ?", ""},
        {"quel temps fait-il", ""},  // "de temps en temps"
        {"blabla", ""},
    };
    for (const auto& [question, rubrique] : CAS) {
        // The first action holds the section to open. With at(0), an answer that carries no action
        // throws and fails the test rather than reading past the end.
        const auto r = aide_reponses::repondre(question);
        EXPECT_EQ(r ? r->actions.at(0).cible : "", rubrique) << question;
    }
}

TEST(AideReponses, le_paragraphe_est_celui_du_geste) {
    // Finding the right section is not enough, since adding and deleting a client are both
    // explained to the reader under their own headings. The text begins with the heading of the
    // chosen passage, so the start of the answer tells which one won. No question here may go
    // unanswered: value() would throw.
    for (const auto& [question, titre] :
         {std::pair{"ajouter un client", "Ajouter un client"},
          {"supprimer un client", "Supprimer un client"},
          {"comment créer un article", "Les articles"},
          {"comment faire un bulletin de paie", "Préparer les salaires du mois"},
          {"corriger un bulletin", "Corriger un bulletin payé"},
          {"supprimer une facture", "Corriger ou annuler une facture"},
          {"qui a supprimé la facture", "Qui a changé ou supprimé une pièce"},
          {"où est passé mon article", "Un article a disparu"},
          {"clôturer l'année comptable", "Clôturer l'année"},
          {"comment je fais une facture", "Faire une facture"},
          {"c'est quoi un lot", "Lot :"},
          {"où est-ce que je change le prix d'un article", "Changer le prix d'un article"},
          {"une bouteille est tombée et s'est cassée", "Marchandise cassée"},
          {"la date est refusée, exercice clos", "« Exercice clôturé »"},
          {"j'ai supprimé un client par accident", "Supprimer un client"},
          {"hier j'ai vendu à madame Ondo et elle veut enlever deux articles de sa facture", "Corriger ou annuler une facture"},
          {"empêcher la vendeuse de voir les marges", "Cacher les prix d'achat"}})
        EXPECT_THAT(aide_reponses::repondre(question).value().texte, StartsWith(titre)) << question;
}

TEST(AideReponses, ce_qui_suit_reste_sur_la_page) {
    // The third argument of repondre is the previous question; the second, the screen, stays
    // empty. "et son salaire je le rentre où" names no employee, and only the question before it
    // leads to "Ajouter un employé". The last row is the opposite case: a question complete in
    // itself must leave the earlier subject behind.
    for (const auto& [avant, question, titre] :
         {std::tuple{"ajouter une employée qui commence lundi", "et son salaire je le rentre où", "Ajouter un employé"},
          {"comment enregistrer un paiement fournisseur", "et si je paie deux factures d'un coup", "Payer plusieurs factures"},
          {"passer une commande à un fournisseur", "je peux l'envoyer par whatsapp", "L'envoyer par WhatsApp"},
          {"comment faire un avoir", "mot de passe oublié", "Mot de passe oublié"}})
        EXPECT_THAT(aide_reponses::repondre(question, {}, avant).value().texte, StartsWith(titre)) << question;
}

TEST(AideReponses, comment_ou_combien) {
    using namespace assistant::usage;
    // Separates questions about how to do something from those that ask for the shop's own figures
    // or facts. The word "comment" does not settle it: "ça s'est vendu comment en octobre" asks
    // for a result, while "où je saisis la date de péremption" asks for a procedure without using
    // the word. A bare subject such as "le riz" falls on neither side.
    for (const auto& [question, attendu] : {std::pair{"j'ai mis 100 au lieu de 10 dans une entrée", COMMENT},
                                            {"sortir le bulletin de paie", COMMENT},
                                            {"où je saisis la date de péremption", COMMENT},
                                            {"je voudrais que la vendeuse ne voie pas mes marges", COMMENT},
                                            {"le tableau de bord affiche rien ce matin", COMMENT},
                                            {"le solde de la banque ne correspond pas au relevé", COMMENT},
                                            {"est-ce que décembre est clôturé", COMBIEN},
                                            {"les chantiers qui n'ont pas encore payé", COMBIEN},
                                            {"je peux retirer 200000 de la caisse", COMBIEN},
                                            {"le compte banque a bougé comment depuis lundi", COMBIEN},
                                            {"les cahiers, ça s'est vendu comment en octobre", COMBIEN},
                                            {"quels clients je dois appeler pour réclamer mon argent", COMBIEN},
                                            {"le riz", ON_NE_SAIT}})
        EXPECT_EQ(demande(question), attendu) << question;
}

TEST(AideReponses, une_page_qui_ne_parle_pas_du_sujet_se_propose_seulement) {
    // Each question shares ordinary words with the manual, such as "mot de passe", but is about
    // something else, here the bank's. A confident answer would mislead, so silence or a request
    // to clarify are the only outcomes accepted.
    for (const char* question : {"pourquoi Kombelo est bloqué", "le ciment ne marche pas", "mot de passe de la banque"}) {
        const auto r = aide_reponses::repondre(question);
        // The message reads r->texte only when the check fails, and it can fail only if r holds an
        // answer, so an empty r is never dereferenced.
        EXPECT_TRUE(!r || r->statut == Statut::CLARIFICATION) << question << "\n" << r->texte;
    }
}

TEST(AideReponses, une_reponse_se_lit_du_debut_a_la_fin) {
    const auto r = aide_reponses::repondre("comment faire une facture");
    // ASSERT stops the test here, because the lines below dereference r.
    ASSERT_TRUE(r);
    EXPECT_THAT(r->texte, StartsWith("Faire une facture :\n"));
    // The steps must keep their numbers and stand on separate lines, right after the heading and
    // its colon.
    EXPECT_THAT(r->texte, HasSubstr("\n1. Bouton + Facture.\n2. "));
    EXPECT_THAT(r->source, HasSubstr("2.5 Faire une facture"));
    EXPECT_THAT(aide_reponses::repondre("comment corriger une facture validée")->texte,
                StartsWith("Corriger ou annuler une facture :\n"));
    // The answer has to carry the restriction as well, not just the steps for deleting.
    EXPECT_THAT(aide_reponses::repondre("comment supprimer un client")->texte, HasSubstr("Un client ne se supprime plus"));
    EXPECT_THAT(aide_reponses::repondre("vendre un service")->texte, StartsWith("Vendre un service :\nCréez un article"));
}

TEST(AideReponses, ce_qui_est_montre_a_cote_finit_sur_une_reponse_et_s_ouvre) {
    // Counts the cross-references really checked. Without it the inner loop could run zero times
    // and the test would pass without checking anything; the final line asks for at least two over
    // the three questions.
    int vus = 0;
    for (const char* question : {"j'ai pris de l'argent dans la caisse pour du carburant",
                                 "stock insuffisant alors qu'il en reste", "annuler une vente"}) {
        const auto r = aide_reponses::repondre(question).value();
        for (const assistant::Action& renvoi : r.renvois) {
            // Each cross-reference must also appear in the text, its label between French quotes
            // and followed by a colon and a line break. This position is where the search for its
            // end begins, hence the ASSERT on the next line.
            const auto ici = r.texte.find("« " + renvoi.libelle + " » :\n");
            ASSERT_NE(ici, r.texte.npos) << renvoi.libelle;
            // The passage shown ends where the next "Ou bien" begins, or at the end of the text.
            // In the latter case find gives npos, which min brings back to the size, and the
            // character just before is the last one of the passage. A question mark there would
            // mean that it stops on a question without its answer.
            const auto suivant = r.texte.find("\nOu bien", ici);
            EXPECT_NE(r.texte[std::min(suivant, r.texte.size()) - 1], '?') << r.texte;
            // A cross-reference points to a passage by section id and rank within the section. The
            // label must be the subheading of that passage, or the section title where there is no
            // subheading, so that the link opens what it announces.
            const auto passage = std::ranges::find_if(aide_index::passages(), [&](const auto& p) {
                return p.rubrique->id == renvoi.cible && p.rang == renvoi.sous_titre;
            });
            EXPECT_EQ(passage->sous_titre.empty() ? passage->rubrique->titre : passage->sous_titre, renvoi.libelle);
            ++vus;
        }
    }
    EXPECT_GT(vus, 1);
}

TEST(AideReponses, l_ecran_affiche_vient_d_abord) {
    EXPECT_EQ(aide_reponses::repondre("modifier la facture")->actions.at(0).cible, "facture-vente");
    // The same words lead to the sales invoice by default and to the purchase invoice when that
    // screen is open.
    EXPECT_EQ(aide_reponses::repondre("modifier la facture", "facture-achat")->actions.at(0).cible, "facture-achat");
    // The open screen is a preference and not a filter: a question plainly about the last pay of
    // an employee leaves the invoice page.
    EXPECT_EQ(
        aide_reponses::repondre("j'ai licencié quelqu'un, comment faire sa dernière paie", "facture-vente")->actions[0].cible,
        "employes");
    // Here the section is asked for by its id, with no question to interpret; an unknown id gives
    // an empty result.
    EXPECT_THAT(aide_reponses::presenter_rubrique("clients")->texte, HasSubstr("dans la rubrique 2.8 Les clients."));
    EXPECT_THAT(aide_reponses::presenter_rubrique("encaissements")->texte, HasSubstr("Bouton Payer"));
    EXPECT_FALSE(aide_reponses::presenter_rubrique("inconnue"));
}

TEST(AideReponses, un_passage_tient_en_lignes) {
    std::string tableau;
    // The passages are shown as plain text, so no "<" may remain from markup. A table becomes one
    // line per row, with its cells joined by a dash: "F1 — L'aide de l'écran affiché".
    for (const auto& p : aide_index::passages()) {
        EXPECT_THAT(p.texte, Not(HasSubstr("<"))) << p.rubrique->id;
        // If no passage had this id, the variable would stay empty and the last check would fail.
        if (p.rubrique->id == "raccourcis") tableau = p.texte;
    }
    EXPECT_THAT(tableau, HasSubstr("Touche — Ce qu'elle fait\nF1 — L'aide de l'écran affiché\n"));
}

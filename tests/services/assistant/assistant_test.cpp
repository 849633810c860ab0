/*
 * Puts whole conversations to the assistant over a seeded shop and checks the text, intention,
 * status, choices and actions of its answers, then the row each question leaves. Questions go
 * through the fixture's demander(), which hands the context of one answer to the next question.
 * The order of lines in a test therefore matters: a question whose answer is not looked at still
 * changes what the following one means. Records made inside a test join those of BoutiqueDeTest
 * and change which names a question can match. The last test calls the history functions directly,
 * with no conversation.
 */
#include "services/assistant/assistant.h"

#include "base/textes.h"
#include "services/assistant/boutique_de_test.h"
#include "services/assistant/historique.h"

using assistant::Contexte;
using assistant::Reponse;
using assistant::Statut;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

namespace {

// One conversation per test: contexte starts empty with the fixture and then passes from answer to
// question.
class ConversationAssistant : public BoutiqueDeTest {
protected:
    /// As the panel does: each answer gives the context of the next question.
    Reponse demander(std::string_view question) {
        // Qualified because the method has the same name and would hide the free function.
        const Reponse reponse = assistant::demander(db, question, contexte);
        // Replaced as a whole, not merged: what an answer leaves out of its context is gone for
        // the next question.
        contexte = reponse.contexte;
        return reponse;
    }
    // Highest id first, so this is the row written last. An empty Row stands in when the table has
    // none.
    Row derniere_ligne() { return db.fetch_one("SELECT * FROM assistant_historique ORDER BY id DESC").value_or(Row()); }

    // Some tests also write to it by hand: to start afresh, to make it older, or to ask for
    // figures rather than help.
    Contexte contexte;
};
SUR_SQLITE(ConversationAssistant);

// A type of its own because engines are chosen per fixture: the history's SQL is registered with
// SUR_CHAQUE_MOTEUR, the conversations with SUR_SQLITE.
class HistoriqueAssistant : public BoutiqueDeTest {};
SUR_CHAQUE_MOTEUR(HistoriqueAssistant);

}  // namespace

TEST_P(ConversationAssistant, une_conversation) {
    EXPECT_THAT(demander("Bonjour ?").texte, HasSubstr("Posez-moi une question"));
    EXPECT_EQ(demander("merci bcp").texte, "Avec plaisir !");
    EXPECT_EQ(demander("CA ce mois").intention, "ca_periode");
    // A year before the first records gets the date they start from, not a turnover of zero.
    EXPECT_THAT(demander("CA 2019").texte, testing::StartsWith("Rien n'est enregistré avant le "));

    // Choices answer the next question alone.
    EXPECT_THAT(demander("solde de Traoré").choix, SizeIs(2));
    // Two were offered, Awa (C3) and Moussa (C4), so 4 is out of range. The wrong number also uses
    // the choices up, which is why the balance is asked again below.
    EXPECT_EQ(demander("4").texte, "Choisissez un numéro parmi les propositions.");
    demander("solde de Traoré");
    const Reponse second = demander("le deuxième");
    EXPECT_EQ(second.intention, "fiche_tiers");
    // The second of the two offered is Moussa Traoré, C4.
    EXPECT_EQ(second.contexte.derniere->noms.front().code, "C4");
    // The choice has been made, so a bare number points at nothing any more.
    EXPECT_EQ(demander("2").statut, Statut::CLARIFICATION);

    // What was shown last outlives thanks, help and orders.
    demander("merci");
    demander("comment faire un avoir");
    EXPECT_EQ(demander("son téléphone").contexte.derniere->noms.front().code, "C4");
    demander("nouvelle question");
    // « nouvelle question » drops C4, so « son » is nobody's and has to be asked back. That open
    // question is what the name given next completes.
    EXPECT_EQ(demander("son téléphone").statut, Statut::CLARIFICATION);

    // Who is named then is the answer to what was asked back.
    EXPECT_EQ(demander("celui de Kombelo").contexte.derniere->champ, "telephone");
    demander("nouvelle question");
    // Put for its effect: « lui » is nobody after a fresh start, and the sales wait for the name
    // that the next question brings.
    demander("combien je lui ai vendu");
    EXPECT_EQ(demander("à Kombelo").contexte.derniere->champ, "activite");
}

TEST_P(ConversationAssistant, un_texte_colle_n_est_pas_une_question) {
    // Kept to compare with the context after the refusal.
    const auto avant = demander("CA ce mois").contexte.derniere;
    // 15 bytes of a real question, then 100,000 letters: the start alone would be understood, so
    // it is the length that has to stop it.
    const Reponse reponse = demander("stock de savon " + std::string(100'000, 'a'));  // he would look for minutes
    EXPECT_THAT(reponse.texte, HasSubstr("trop long"));
    // The refused text leaves the turnover in place as the last thing shown, so a follow-up still
    // refers to it.
    EXPECT_EQ(reponse.contexte.derniere, avant);
}

// « Cantine » is the whole name of a family and only a part of an article's. The whole name wins,
// unless the question holds the longer one in full.
TEST_P(ConversationAssistant, le_nom_entier_passe_avant_ceux_qui_le_contiennent) {
    creer(FAMILLES_ARTICLES, {{"code", "CANT"}, {"libelle", "Cantine"}});
    creer(ARTICLES, {{"code", "VIV"}, {"designation", "Vivres de cantine"}});
    EXPECT_EQ(demander("ventes de la cantine").intention, "ca_par_famille");
    EXPECT_EQ(demander("prix des vivres de cantine").intention, "fiche_article");
    // Stock asked of the family gives the list of articles in stock, not the card of the one
    // article whose designation holds the word.
    EXPECT_EQ(demander("stock de cantine").intention, "articles_en_stock");
}

TEST_P(ConversationAssistant, chacun_des_articles_nommes_a_sa_ligne) {
    // The two wordings differ in order and in having « et » or not; both name two articles.
    for (const char* question : {"prix du savon et du riz", "stock riz savon"}) {
        const auto lignes = decouper(demander(question).texte, "\n");
        // One line for each article and no heading. It is an ASSERT because the checks below look
        // inside those lines.
        ASSERT_EQ(lignes.size(), 2u) << question;
        // Contains, since the order of the two lines is not part of what is promised.
        EXPECT_THAT(lignes, Contains(HasSubstr("Savon de ménage 200 g — "))) << question;
        EXPECT_THAT(lignes, Contains(HasSubstr("Riz parfumé 25 kg — "))) << question;
    }
    // « sans » takes the rice away. An OK here would mean that it had been counted in, or that the
    // word had been passed over.
    EXPECT_NE(demander("ventes du savon sans le riz").statut, Statut::OK);
    // « ensemble » asks for a sum, which comes as a line after those of the articles.
    EXPECT_THAT(demander("ventes du savon et du riz ensemble").texte, HasSubstr("\nEnsemble : "));
}

TEST_P(ConversationAssistant, un_mot_qui_nomme_deux_sortes_de_marchandises_les_dit_a_part) {
    // Both designations begin with « Fer » but the families differ, BOIS and HYG, so one total
    // would add concrete rods to irons.
    creer(ARTICLES, {{"code", "FB"}, {"designation", "Fer à béton 10 mm"}, {"famille_code", "BOIS"}});
    creer(ARTICLES, {{"code", "FR"}, {"designation", "Fer à repasser"}, {"famille_code", "HYG"}});
    // A stock and a movement of stock: the split has to hold for both.
    for (const char* question : {"stock de fer", "combien de fer entré et sorti en 2024"}) {
        const std::string texte = demander(question).texte;
        EXPECT_THAT(texte, testing::AllOf(HasSubstr("Fer à béton 10 mm"), HasSubstr("Fer à repasser"))) << question;
    }
    // Of one kind, whatever family somebody has put it in.
    creer(ARTICLES, {{"code", "A4B"}, {"designation", "Ciment 50 kg Plus"}, {"famille_code", "HYG"}});
    // A4 has no family and A4B has HYG, yet one name begins the other, so they count as one kind:
    // 2 articles.
    EXPECT_THAT(demander("ventes du ciment").texte, HasSubstr("ciment (2 articles)"));
    // « Ciment 50 kg » is the full designation of A4, which settles on it although A4B begins with
    // the same words.
    EXPECT_EQ(demander("ciment 50 kg moins de 10").statut, Statut::OK);  // one is named exactly so
}

// Two employees share a surname, and one first name begins with A. Reading the « a » of « a vendu
// » as an initial would leave Alain alone, so both have to be in the answer.
TEST_P(ConversationAssistant, a_est_un_verbe_avant_d_etre_une_initiale) {
    creer(EMPLOYES, {{"code", "E1"}, {"prenom", "Alain"}, {"nom", "NZAMBA"}, {"raison_sociale", "Alain NZAMBA"}});
    creer(EMPLOYES, {{"code", "E2"}, {"prenom", "Nadège"}, {"nom", "NZAMBA"}, {"raison_sociale", "Nadège NZAMBA"}});
    EXPECT_THAT(demander("Nzamba a vendu combien en 2024").texte, testing::AllOf(HasSubstr("Alain"), HasSubstr("Nadège")));
}

TEST_P(ConversationAssistant, ce_qu_un_chiffre_ne_dit_pas_est_dit) {
    // One answered by a tool, the other by a list.
    EXPECT_THAT(demander("combien j'ai vendu moi-même ce mois").texte, HasSubstr("Je n'ai pas tenu compte de « moi meme »"));
    EXPECT_THAT(demander("factures de plus de 1000 francs confirmées").texte, HasSubstr("Je n'ai pas tenu compte de"));
    // The quantity is quoted with its goods, so the reader sees that the answer is not limited to
    // those who took five sacks.
    EXPECT_THAT(demander("qui a pris 5 sacs de riz").texte, HasSubstr("Je n'ai pas tenu compte de « 5 sacs de riz »"));
    // « exactement » changes nothing in what is asked, so leaving it out calls for no notice.
    EXPECT_THAT(demander("combien j'ai vendu ce mois exactement").texte, Not(HasSubstr("tenu compte")));
}

TEST_P(ConversationAssistant, trop_d_articles_d_un_nom_se_disent_ensemble) {
    // Nine articles, S1 to S9, that share their first word and differ in what follows it.
    for (int i = 1; i <= 9; ++i)
        creer(ARTICLES, {{"code", "S" + std::to_string(i)}, {"designation", "Sucre " + std::to_string(i) + " kg"}});
    // The answer opens with the name as typed and one total for the group, not with nine lines.
    EXPECT_THAT(demander("stock de sucre").texte, testing::StartsWith("sucre — 0 en stock, sur"));
    EXPECT_THAT(demander("combien Kombelo a pris de sucre").texte, HasSubstr("sucre (9 articles), à Kombelo SARL"));
    EXPECT_THAT(demander("prix du sucre").texte, testing::StartsWith("sucre (9 articles)"));
    // One that bears no more than the name is one of them; what only serves for it is not.
    creer(ARTICLES, {{"code", "S10"}, {"designation", "Sucre"}});
    // S10 makes the group ten. S11 holds the word without beginning with it, so the count below is
    // 10 and not 11.
    creer(ARTICLES, {{"code", "S11"}, {"designation", "Pince à sucre"}});
    EXPECT_THAT(demander("combien de sucre on a vendu").texte,
                testing::AllOf(HasSubstr("sucre (10 articles)"), HasSubstr("\nDont Sucre — ")));
    // A code belongs to one article, so the one called exactly « Sucre » answers and the rest are
    // only counted: 10 - 1 = 9.
    EXPECT_THAT(demander("le code du sucre").texte, testing::AllOf(testing::StartsWith("Sucre — Code : S10."),
                                                                   HasSubstr("9 autres articles commencent par ce nom.")));
    EXPECT_THAT(demander("il y a combien de modèles").texte, HasSubstr("sucre (10 articles) : 10"));
    // With nine articles this same question opened on the group. Now that S10 bears the exact
    // name, its price comes first.
    EXPECT_THAT(demander("prix du sucre").texte, testing::StartsWith("Sucre — "));
    EXPECT_THAT(demander("stock de sucre au 31 décembre 2024").texte, testing::StartsWith("sucre (10 articles) — 0 en stock le"));
    // Asked for its effect: « et à qui » has to carry over the whole group of ten, not only the
    // article called « Sucre ».
    demander("ventes de sucre");
    EXPECT_THAT(demander("et à qui").texte, testing::StartsWith("sucre (10 articles) — "));
}

// C2 holds « Plus » and « 10 » in its designation, the very words that compare or count in a
// question. They must not pull the answer towards it.
TEST_P(ConversationAssistant, ce_qui_compare_ou_compte_n_est_pas_du_nom) {
    creer(ARTICLES, {{"code", "C1"}, {"designation", "Chaise"}});
    creer(ARTICLES, {{"code", "C2"}, {"designation", "Chaise Plus 10"}});
    // « le plus » ranks the buyers, so the article is C1, the plain « Chaise ».
    EXPECT_EQ(demander("qui achète le plus de chaises").contexte.derniere->noms.front().code, "C1");
    // Without this the next question could be read as a follow-up about C1.
    demander("nouvelle question");
    // Ten chairs is a quantity to be priced. It must be neither matched with « Chaise Plus 10 »
    // nor answered as if the 10 were not there.
    EXPECT_NE(demander("10 chaises ça fait combien").statut, Statut::OK);
    // How many tyres of 15 there are isn't how many of the one that bears no more than that name.
    creer(ARTICLES, {{"code", "P"}, {"designation", "Pneu 15"}});
    for (int i = 1; i <= 9; ++i)
        creer(ARTICLES, {{"code", "P" + std::to_string(i)}, {"designation", "Pneu 15 Série " + std::to_string(i)}});
    // Here 15 is part of the name, and ten articles begin with « Pneu 15 ». The total is that of
    // all ten.
    EXPECT_THAT(demander("combien de pneu 15 il nous reste").texte, testing::StartsWith("pneu 15 — 0 en stock, sur "));
    // In lower case, the name as asked stands for the group. With its capital it is the
    // designation of P, which gets a line of its own under the total.
    EXPECT_THAT(demander("stock pneu 15").texte,
                testing::AllOf(testing::StartsWith("pneu 15 — 0 en stock, sur "), HasSubstr("\nDont Pneu 15 — 0 en stock.")));
}

TEST_P(ConversationAssistant, un_nom_tient_un_grand_nombre) {
    creer(ARTICLES, {{"code", "B1"}, {"designation", "Batterie 10 000 mAh"}});
    creer(ARTICLES, {{"code", "B2"}, {"designation", "Batterie 20 000 mAh"}});
    // The two designations differ only in 10 or 20 before « 000 ». The number has to be matched
    // across its space to tell them apart.
    EXPECT_THAT(demander("stock de Batterie 20 000 mAh").texte, testing::StartsWith("Batterie 20 000 mAh — "));
}

TEST_P(ConversationAssistant, quelques_mots_se_lisent_selon_ce_qui_precede) {
    for (const auto* question : {"ce qu'il me reste à payer", "ce qui nous reste à payer"}) {
        // Emptied each time, so that the second wording is understood by itself and not as the
        // follow-up of the first.
        contexte = {};
        EXPECT_EQ(demander(question).intention, "dettes") << question;
    }
    demander("chèques émis en avril 2023");
    // « total » alone keeps the subject of the question before it, the cheques issued.
    EXPECT_EQ(demander("total").intention, "paiements_emis");
}

// A difference needs two figures of one kind. March and February sales give one; once the expenses
// of March come last, the pair is no longer alike and no « Écart » line may appear.
TEST_P(ConversationAssistant, l_ecart_entre_les_deux_derniers_chiffres) {
    demander("ventes de mars 2023");
    demander("et février");
    EXPECT_THAT(demander("l'écart entre les deux").texte, HasSubstr("\nÉcart : "));
    demander("mes dépenses de mars 2023");
    EXPECT_THAT(demander("l'écart entre les deux").texte, testing::Not(HasSubstr("\nÉcart : ")));
    // Sales are asked twice again so that the last two figures are alike, before another wording
    // of the same request.
    demander("ventes de mars 2023");
    demander("et février");
    EXPECT_THAT(demander("lequel est le meilleur").texte, HasSubstr("\nÉcart : "));
}

TEST_P(ConversationAssistant, deux_periodes_se_comparent) {
    for (const char* question :
         {"comparer mars 2024 et mars 2023", "ca 2022 et 2023", "ventes de mai 2023 par rapport à janvier 2023",
          "est-ce que mai 2023 était meilleur que janvier 2023", "les ventes ont baissé par rapport à hier",
          "on a mieux vendu en mai 2023 qu'en janvier 2023"}) {
        const auto lignes = decouper(demander(question).texte, "\n");
        // One line for each period, then the difference. An ASSERT, since the lines are read by
        // index below.
        ASSERT_EQ(lignes.size(), 3u) << question;
        // The prefix stops at « d » to accept « Ventes de mars » as well as « Ventes d'avril ».
        EXPECT_THAT(lignes[0], testing::StartsWith("Ventes d")) << question;
        EXPECT_THAT(lignes[2], testing::StartsWith("Écart : ")) << question;
    }
    demander("dépenses d'avril");
    // Only a month is given: the measure comes from the question before, and both lines bear it.
    EXPECT_THAT(demander("comparé à mars").texte,
                testing::AllOf(testing::StartsWith("Dépenses d'avril"), HasSubstr("\nDépenses de mars")));
    // April has 30 days, so 31/04 is no date. The whole question is asked back rather than
    // answered for 2 May alone.
    EXPECT_EQ(demander("ventes du 31/04 et du 2 mai").statut, Statut::CLARIFICATION);
    // A month against a year is still compared, with a warning that gives the length of each: 31
    // days and 365.
    EXPECT_THAT(demander("comparer mai 2023 et l'année 2022").texte, HasSubstr("Attention : 31 jours contre 365."));
    // A fall needs something to fall from. With one month named, the month before it is taken,
    // March for April.
    EXPECT_THAT(demander("les ventes ont baissé en avril").texte,
                testing::AllOf(testing::StartsWith("Ventes d'avril"), HasSubstr("\nVentes de mars")));
}

TEST_P(ConversationAssistant, la_suite_de_ce_qui_n_eut_pas_de_reponse_n_est_pas_celle_d_avant) {
    demander("CA ce mois");
    // There is no figure for tips, but the question still becomes the subject of what follows.
    EXPECT_NE(demander("pourboires d'avril").statut, Statut::OK);
    EXPECT_NE(demander("et en mars").statut, Statut::OK) << "the tips of March, and not its sales";
    // A new subject is named and no time, so March stays, though it came with a question that got
    // no answer.
    EXPECT_THAT(demander("et les dépenses").texte, HasSubstr("Dépenses de mars"));
    demander("CA ce mois");
    // Unlike the tips, an unknown breakdown brings no subject of its own, so the turnover is still
    // what « et en mars » is about.
    EXPECT_NE(demander("par quinzaine").statut, Statut::OK);
    EXPECT_EQ(demander("et en mars").intention, "ca_periode") << "he only said it again";
}

// The next ten are shown by making the list longer, 10 + 10 = 20, not by skipping the first ones.
// The year that was asked stays.
TEST_P(ConversationAssistant, les_suivants_viennent_apres_les_premiers) {
    demander("top 10 fournisseurs de 2023");
    const Reponse suite = demander("et les 10 suivants");
    EXPECT_EQ(suite.contexte.derniere->n, 20);
    EXPECT_EQ(suite.contexte.derniere->periode->debut, "2023-01-01");
}

TEST_P(ConversationAssistant, ce_qui_manquait_complete_la_question) {
    // « devis » alone is not enough to answer; the period in the next question completes it and
    // the field is kept.
    demander("devis");
    EXPECT_EQ(demander("en avril 2023").contexte.derniere->champ, "devis");
    // Nobody in the shop is called Dupont, so the balance stays open until a known name comes.
    demander("solde de Dupont");
    const Reponse solde = demander("pardon, Kombelo");
    EXPECT_EQ(solde.contexte.derniere->champ, "solde");
    EXPECT_EQ(solde.contexte.derniere->noms.front().code, "KOMBELO");
}

TEST_P(ConversationAssistant, la_suite_de_plusieurs_est_de_chacun) {
    // Sets up two articles. The second question below follows the answer to the first, so the pair
    // has to last through two turns.
    demander("stock du savon et du riz");
    for (const char* question : {"et au dépôt central", "leur prix"}) {
        const Reponse tous = demander(question);
        EXPECT_THAT(tous.texte, testing::AllOf(HasSubstr("Savon de ménage 200 g"), HasSubstr("Riz parfumé 25 kg"))) << question;
    }
    demander("ventes de mai 2023 et de mars 2023");
    EXPECT_THAT(demander("et les dépenses").texte, testing::AllOf(HasSubstr("de mai 2023"), HasSubstr("de mars 2023")));

    // After a client, what may be his or everybody's is told of both; what isn't his says so.
    demander("solde de Kombelo");
    EXPECT_THAT(demander("et les ventes").texte,
                testing::AllOf(HasSubstr("• Kombelo SARL — ventes"), HasSubstr("\n• Toute l'entreprise — Ventes")));
    demander("solde de Kombelo");
    // Expenses are not kept by client, so the answer opens with the whole company and not with a
    // line for Kombelo.
    EXPECT_THAT(demander("et les dépenses").texte, testing::StartsWith("Toute l'entreprise — Dépenses"));
    // Both clients are named again for each wording, because the answer before it has changed the
    // context.
    for (const auto* question : {"lequel doit le plus", "qui doit le plus des deux"}) {
        demander("solde de Kombelo");
        demander("et celui de Awa Traoré");
        EXPECT_THAT(demander(question).texte, testing::AllOf(HasSubstr("• Kombelo SARL"), HasSubstr("• Awa Traoré")));
    }
    demander("résultat de mars 2023");
    demander("et d'avril");
    EXPECT_THAT(demander("lequel est le meilleur").texte, HasSubstr("\nÉcart : "));
}

TEST_P(ConversationAssistant, il_montre_l_ecran_qui_a_la_reponse) {
    for (const auto& [question, cible] : {std::pair{"grand livre des clients", "grand_livre_clients"},
                                          {"balance générale 2024", "balances"},
                                          {"quoi acheter demain", "proposition_commandes"}}) {
        // The assistant has no figure for these, so it answers INDISPONIBLE with a single action
        // whose cible is the screen to open.
        const Reponse reponse = demander(question);
        EXPECT_EQ(reponse.statut, Statut::INDISPONIBLE) << question;
        ASSERT_THAT(reponse.actions, SizeIs(1)) << question;
        EXPECT_EQ(reponse.actions[0].cible, cible);
    }
    // This role opens the assistant and nothing else. Pointing at the salaries would lead binta to
    // a screen closed to her role.
    role("GUICHET", {{"assistant", {"LIST"}}});
    connecter("binta", {"GUICHET"});
    EXPECT_NE(demander("salaire moyen du mois").statut, Statut::INDISPONIBLE) << "he may not open it";
}

TEST_P(ConversationAssistant, elle_finit_avec_celui_qui_la_tient) {
    demander("solde de Kombelo");
    // Eleven minutes without a question end the conversation: Kombelo is forgotten and « son » is
    // asked back.
    contexte.instant -= std::chrono::minutes(11);
    EXPECT_EQ(demander("son téléphone").statut, Statut::CLARIFICATION);

    demander("solde de Kombelo");
    // The new role may list clients, so the question below is not stopped by rights: the balance
    // was shown to somebody else, and the context does not pass to another user.
    role("GUICHET", {{"assistant", {"LIST"}}, {"clients", {"LIST"}}});
    connecter("binta", {"GUICHET"});
    EXPECT_EQ(demander("son téléphone").statut, Statut::CLARIFICATION);
    EXPECT_EQ(demander("CA ce mois").statut, Statut::REFUS);
    EXPECT_THAT(demander("aide").texte, HasSubstr("Aucun outil de chiffres n'est ouvert"));

    // With rbac() emptied the turnover is still refused: having no rights at hand does not count
    // as being allowed.
    rbac().clear();
    EXPECT_EQ(demander("CA ce mois").statut, Statut::REFUS);
}

TEST_P(ConversationAssistant, il_explique_et_ne_fait_rien) {
    const Reponse aide = demander("comment créer un client ?");
    EXPECT_EQ(aide.intention, "aide");
    // Guards front() below, which must not be called on an empty list.
    ASSERT_FALSE(aide.actions.empty());
    EXPECT_EQ(aide.actions.front().type, assistant::Action::OUVRIR_RUBRIQUE);

    const Reponse ordre = demander("supprime le client Kombelo");
    EXPECT_THAT(ordre.texte, testing::StartsWith("Je n'ai rien changé"));
    EXPECT_FALSE(ordre.actions.empty());
    // KOMBELO is made by the fixture, so a count of 1 shows that the order changed nothing in the
    // table.
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM clients WHERE code = 'KOMBELO'").entier(), 1);
    // Put to the assistant as a request, this is an order. The bare infinitive in the list below
    // is not.
    EXPECT_THAT(demander("peux-tu supprimer un client").texte, testing::StartsWith("Je n'ai rien changé"));
    // Who tells what he did, or only names a deed, gave no order.
    for (const char* question : {"supprimer un client", "j'ai imprimé les étiquettes et elles sont décalées",
                                 "on a changé de téléphone, il est faux sur les factures", "mettre mon logo sur les factures"})
        EXPECT_THAT(demander(question).texte, testing::Not(HasSubstr("Je n'ai rien changé"))) << question;

    // A story is no figure, though it says when, how much, or of what.
    for (const auto& [question, rubrique] :
         {std::pair{"il me manque 3500 dans le tiroir ce soir", "caisse-session"},
          {"où je mets le loyer du magasin", "depenses"},
          {"j'ai oublié de noter une vente d'avant hier", "facture-vente"},
          {"ça veut dire quoi stock à terme", "mots"},
          {"mon vendeur a perdu son téléphone", "appareils-mobiles"},
          {"je veux plus que ce monsieur prenne à crédit", "clients"},
          {"sortir de l'argent de la caisse", "caisse-session"},
          {"bon de commande d'un client", "commande-client"},
          {"certificat de travail", "employes"},
          {"on a acheté un camion et le patron veut savoir combien il nous coûte en tout", "projets-fiche"}}) {
        const Reponse usage = demander(question);
        EXPECT_EQ(usage.intention, "aide") << question;
        // Prints the answer as well, since with no action there is no cible to show which page was
        // taken.
        ASSERT_FALSE(usage.actions.empty()) << question << "\n" << usage.texte;
        EXPECT_EQ(usage.actions.front().cible, rubrique) << question;
    }

    // How much, and which, is told by no page of the manual.
    for (const char* question :
         {"quel fournisseur livre le plus lentement", "combien de clients ont un chien", "taux de rupture en mars 2024",
          "y a-t-il une famille qui se vend surtout en décembre", "la commande de ce matin a-t-elle été validée"})
        EXPECT_NE(demander(question).intention, "aide") << question;

    EXPECT_EQ(demander("ce qu'il me reste à payer").intention, "dettes");
    EXPECT_EQ(demander("chèques émis en mars 2024").intention, "paiements_emis");
    EXPECT_EQ(demander("total").intention, "paiements_emis");

    // Nor does a figure that was shown make one of what follows.
    EXPECT_EQ(demander("CA ce mois").intention, "ca_periode");
    // Asked right after a turnover, so « ticket », « stock » or « copie » could pass for a
    // follow-up to it. They stay questions for the manual.
    for (const char* question : {"le ticket ne sort pas", "stock insuffisant alors qu'il en reste", "copie sur clé usb"})
        EXPECT_EQ(demander(question).intention, "aide") << question;

    EXPECT_THAT(demander("how do I make an invoice").texte, testing::StartsWith("Posez vos questions en français"));

    // He may have wanted the figures all the same.
    const Reponse deux_sens = demander("comment voir les ventes ce mois");
    // Searches by the projection on type, so the place of the action among the others does not
    // matter. The iterator points into deux_sens, which keeps it valid through the next question.
    const auto chiffres = std::ranges::find(deux_sens.actions, assistant::Action::DEMANDER_CHIFFRES, &assistant::Action::type);
    ASSERT_NE(chiffres, deux_sens.actions.end());
    // The action's cible is the question to put again. The flag makes it read as a request for
    // figures; the wording alone gave help.
    contexte.chiffres = true;
    EXPECT_EQ(demander(chiffres->cible).intention, "ca_periode");
}

TEST_P(ConversationAssistant, chaque_question_laisse_une_ligne) {
    const Reponse reponse = demander("ventes de savon ce mois");
    const Row ligne = derniere_ligne();
    // The answer carries the id of its own row.
    EXPECT_EQ(ligne.entier("id"), reponse.historique_id);
    EXPECT_EQ(ligne.texte("question"), "ventes de savon ce mois");
    EXPECT_EQ(ligne.texte("intention"), "fiche_article");
    EXPECT_EQ(ligne.texte("statut"), "ok");
    // The parameters keep the code of the article, A1, and not the word that was typed.
    EXPECT_THAT(ligne.texte("parametres_json"), HasSubstr(R"("noms":["A1"])"));

    // What a screen is writing is not held up, and the answer comes without the row.
    std::optional<std::int64_t> pendant;
    // Asked inside a block that is open on the same connection: the answer comes, and
    // historique_id stays empty since no row was written.
    db.bloc([&] { pendant = demander("CA ce mois").historique_id; });
    EXPECT_EQ(pendant, std::nullopt);
    const auto autre = base.ouvrir();
    autre->bloc([&] {
        // Gives each label its own value: no data changes, but SQLite lets one connection write at
        // a time, and this one now holds that place until the block ends.
        autre->execute("UPDATE depots SET libelle = libelle");
        const auto debut = std::chrono::steady_clock::now();
        EXPECT_EQ(demander("CA ce mois").historique_id, std::nullopt);
        // Bounds the wait for the other writer, so that a held database costs the row and not the
        // answer.
        EXPECT_LT(std::chrono::steady_clock::now() - debut, std::chrono::seconds(10));
    });
}

TEST_P(HistoriqueAssistant, avis_et_oubli) {
    using namespace assistant::historique;
    const auto id = enregistrer(db, std::string(1200, 'x'), {.texte = "", .intention = "aide"}, {}).value();
    // 1200 letters go in and 1000 are kept: a long question is cut, not refused.
    EXPECT_EQ(db.fetch_scalar("SELECT question FROM assistant_historique WHERE id = ?", {id}).texte().size(), 1000u);
    EXPECT_TRUE(noter(db, id, UTILE));
    EXPECT_EQ(db.fetch_scalar("SELECT retour FROM assistant_historique WHERE id = ?", {id}).entier(), 1);
    connecter("autre", {"PATRON"});
    // Same role but another user: an opinion may only be given on one's own question.
    EXPECT_FALSE(noter(db, id, A_AMELIORER));

    // Moves the row back by whole days, counted from the server's date and set at midnight.
    const auto vieillir = [&](int jours) {
        db.update("assistant_historique",
                  {{"pose_le", Date::lire(db.maintenant_serveur())->plus_jours(-jours).texte() + " 00:00:00"}}, "id = ?", {id});
    };
    // 89 days at midnight is short of 90 full days at any hour, and 91 is past them, so the result
    // does not depend on when the test runs.
    vieillir(89);
    EXPECT_EQ(purger(db), 0);
    vieillir(91);
    EXPECT_EQ(purger(db), 1);
}

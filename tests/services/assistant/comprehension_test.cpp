/*
 * Checks how a question is understood, before any figure is worked out: intention, field, period,
 * names and options are written as one string by dire() and compared with the expected one. The
 * day is passed as an argument, so periods such as « ce mois » do not depend on the clock. A
 * question on its own gets an empty context; a follow-up works because the test itself copies the
 * request just understood into contexte.derniere, which comprendre() does not do. Cases come from
 * questions.txt and from tables in the tests, and what the screen shows or who was named is added
 * to the context where it counts.
 */
#include "services/assistant/comprehension.h"
#include "services/assistant/lecture.h"

#include "base/textes.h"
#include "config/chemins.h"
#include "services/assistant/boutique_de_test.h"
#include "services/assistant/encodeur.h"

using assistant::Comprise;
using assistant::Contexte;
using assistant::Demande;

namespace {

class Comprehension : public BoutiqueDeTest {
protected:
    // The « today » of these tests. « ce mois » is then 2024-05-01/2024-05-15, and « la semaine »
    // starts on Monday the 13th.
    const Date mercredi{2024, 5, 15};

    // Gives one string for each outcome, so that a table can hold them all: the request, « aide »,
    // « ordre », several requests joined by « & », or « ? ». The last covers a question asked
    // back, whether nothing was found or a choice is offered.
    std::string comprendre(std::string_view question, const Contexte& contexte = {}) {
        const Comprise c = assistant::comprendre(db, question, contexte, mercredi);
        switch (c.genre) {
            case Comprise::CHIFFRES: return dire(c.demande);
            case Comprise::AIDE: return "aide";
            case Comprise::ORDRE: return "ordre";
            default: break;
        }
        std::vector<std::string> chacun;  // what it asks is told of each by itself, or compared
        // When the question is told of several or compared, the requests lie in the choices of the
        // returned context, and each is written as if it stood alone.
        if (c.chacun || c.compare) std::ranges::transform(c.retour.contexte.choix, std::back_inserter(chacun), dire);
        return c.chacun || c.compare ? joindre(chacun, " & ") : "?";
    }
};
SUR_SQLITE(Comprehension);
// Takes over comprendre() and mercredi; it is a type of its own only to be registered for other
// engines than the tests above.
class ComprehensionPartout : public Comprehension {};
SUR_CHAQUE_MOTEUR(ComprehensionPartout);

/// Two directions: what is about money earned, and the rest.
struct EncodeurDeTest : assistant::Encodeur {
    // Gives one vector for each text, in the same order, so that the caller can match them by
    // index.
    std::vector<std::vector<float>> vecteurs(const std::vector<std::string>& textes) const override {
        std::vector<std::vector<float>> vecteurs;
        // The test's question and the texts that hold « resultat » point one way, the others at a
        // right angle to it. Their product is 1 or 0, so nothing is half alike.
        for (const std::string& texte : textes)
            vecteurs.push_back(texte.find("resultat") != std::string::npos || texte == "argent ventes rupture"
                                   ? std::vector<float>{1, 0}
                                   : std::vector<float>{0, 1});
        return vecteurs;
    }
};

}  // namespace

// Runs the cases of questions.txt, written as « question = expected ». A line that starts with « +
// » follows the one before it, and the others start from an empty context. What starts with « # »
// or has no « = » between spaces is passed over.
TEST_P(Comprehension, ce_que_les_gens_tapent) {
    Contexte contexte;
    for (const auto& ligne : decouper(fichiers::lire(resource_path("tests/services/assistant/questions.txt")).value(), "\n")) {
        const auto egal = ligne.find(" = ");
        if (ligne.starts_with('#') || egal == std::string::npos) continue;
        const bool suite = ligne.starts_with("+ ");
        // egal counts from the start of the line, so the length loses the two characters of the
        // prefix. In « + et hier = x » it is 9, and 7 characters from position 2 give « et hier ».
        const std::string question = ligne.substr(suite ? 2 : 0, suite ? egal - 2 : egal);
        if (!suite) contexte = {};
        const std::string attendu = ligne.substr(egal + 3);
        // Lists are read by lecture::lire(), not by comprendre(), so these lines go to it directly
        // and only its first reading is compared.
        if (attendu.starts_with("liste:")) {
            const auto lue = assistant::lecture::lire(db, question, contexte, mercredi);
            EXPECT_EQ(lue.empty() ? "?" : dire(lue[0]), attendu) << ligne.substr(0, egal);
            // A list becomes the last request too, so that a line with « + » may narrow it.
            if (!lue.empty()) contexte.derniere = lue[0];
            continue;
        }
        EXPECT_EQ(comprendre(question, contexte), attendu) << ligne.substr(0, egal);
        // Asked again with the same context, because the helper gives back only text and the next
        // line needs the request itself.
        const Comprise c = assistant::comprendre(db, question, contexte, mercredi);
        // Taken before the genre is looked at: who was named counts even when the question was
        // asked back.
        contexte.nommes = c.retour.contexte.nommes;
        // Help, an order or a question asked back leaves the last figures in place, and the next
        // line with « + » goes on from them.
        if (c.genre != Comprise::CHIFFRES) continue;
        // Has to come first: once derniere is overwritten, the request before it is lost.
        contexte.avant_derniere = contexte.derniere;
        contexte.derniere = c.demande;
    }
}

// Follows conversations in which only the last request is passed on. A turn takes from it what it
// does not say itself, such as the period, the names, the ranking or the added columns, and « ? »
// marks a turn that must be asked back rather than answered with something near.
TEST_P(Comprehension, la_suite_d_une_conversation) {
    using Tour = std::pair<const char*, const char*>;
    // Each entry depends on those above it in its conversation. After « ventes de février », « et
    // le mois d'avant » is January, counted from what was spoken of; « ca du mois précédent » says
    // its subject, stands alone and is April, counted from 15 May. In the same way « et du 16 au
    // 31 » after March is 2024-03-16/2024-03-31.
    const std::vector<Tour> conversations[] = {
        {{"CA ce mois", "ca_periode 2024-05-01/2024-05-15"},
         {"et le mois dernier", "ca_periode 2024-04-01/2024-04-30"},
         {"et les dépenses ?", "depenses 2024-04-01/2024-04-30"},
         {"et la semaine des quatre jeudis", "?"}},
        // What has no year or month is of the time that was spoken of.
        {{"CA 2023", "ca_periode 2023-01-01/2023-12-31"},
         {"c'était combien au premier trimestre", "ca_periode 2023-01-01/2023-03-31"},
         {"non, toute l'année", "ca_periode 2023-01-01/2023-12-31"}},
        {{"ventes du 1er au 15 mars", "ca_periode 2024-03-01/2024-03-15"},
         {"et du 16 au 31", "ca_periode 2024-03-16/2024-03-31"},
         {"et aujourd'hui", "ca_periode 2024-05-15/2024-05-15"}},
        {{"devis de la semaine", "factures:devis 2024-05-13/2024-05-15"}, {"total", "factures:devis 2024-05-13/2024-05-15"}},
        {{"stock du savon", "fiche_article:stock @A1"},
         {"dans le dépôt central", "fiche_article:stock @DC @A1"},
         {"et au 30 avril", "?"}},
        {{"top 5 articles", "top_articles n=5"},
         {"et par marge", "top_articles n=5 MARGE"},
         {"les 10 premiers", "top_articles n=10 MARGE"},
         {"avec leur stock", "top_articles n=10 MARGE +stock_reel"},
         {"et le total", "top_articles n=10 MARGE cumul +stock_reel"},
         {"en détail", "top_articles n=10 MARGE +stock_reel"},
         {"les 5000 premiers", "?"},
         {"top 3 mai", "top_articles 2024-05-01/2024-05-15 n=3 MARGE +stock_reel"}},
        {{"encaissé par airtel en avril", "resultat:par_mode 2024-04-01/2024-04-30 @AIRTEL"},
         {"et en espèces ?", "resultat:par_mode 2024-04-01/2024-04-30 @ESP"}},
        {{"encaissements d'avril", "resultat:encaisse 2024-04-01/2024-04-30"},
         {"par mode de paiement", "resultat:par_mode 2024-04-01/2024-04-30"},
         {"par client", "payeurs 2024-04-01/2024-04-30"}},
        {{"encaissements d'avril", "resultat:encaisse 2024-04-01/2024-04-30"}, {"sorties", "?"}},
        {{"décaissements d'avril", "resultat:decaisse 2024-04-01/2024-04-30"}, {"par mode", "?"}},  // not what they hold
        {{"transferts d'avril", "mouvements_stock:TRANSFERT 2024-04-01/2024-04-30"}, {"de ciment", "?"}},
        {{"mes meilleurs clients", "top_clients"}, {"leurs factures", "?"}},
        {{"tva d'avril", "resultat:tva 2024-04-01/2024-04-30"},
         {"sur les achats", "resultat:tva 2024-04-01/2024-04-30"},
         {"donc on doit payer combien", "resultat:tva 2024-04-01/2024-04-30"}},
        {{"achats d'avril", "resultat:achats 2024-04-01/2024-04-30"},
         {"combien de factures", "factures:achats 2024-04-01/2024-04-30"},
         {"combien pas encore payées", "?"}},
        {{"salaires d'avril", "salaires 2024-04-01/2024-04-30"}, {"pour combien de personnes", "salaires 2024-04-01/2024-04-30"}},
        {{"CA 2023", "ca_periode 2023-01-01/2023-12-31"},
         {"le meilleur mois c'est lequel", "ca_periode:meilleurs_mois 2023-01-01/2023-12-31"}},
        {{"marge d'avril", "top_articles 2024-04-01/2024-04-30 MARGE cumul"},
         {"par famille", "ca_par_famille 2024-04-01/2024-04-30 MARGE"}},
        {{"solde de Djoliba", "fiche_tiers:solde @F1"},
         {"la plus vieille facture", "?"},
         {"dernière facture", "fiche_tiers:derniere_piece @F1"}},
        {{"mes meilleurs clients", "top_clients"}, {"leur marge", "top_clients +marge_ht"}},
        {{"marge d'avril", "top_articles 2024-04-01/2024-04-30 MARGE cumul"}, {"et leurs dettes", "?"}},
        {{"devis d'avril", "factures:devis 2024-04-01/2024-04-30"}, {"et les factures", "factures 2024-04-01/2024-04-30"}},
        {{"factures en retard", "creances_echues"}, {"combien de clients", "?"}, {"combien de clients j'ai", "effectif:clients"}},
        {{"facture 12", "piece #FAC-2024-0012"}, {"et la marge", "?"}},
        {{"solde de la caisse", "solde_caisse"}, {"et sur airtel", "portefeuilles @AIRTEL"}},
        {{"top 5 clients", "top_clients n=5"}, {"combien ils me doivent", "?"}},  // those five, and not everybody
        {{"créances de plus de 60 jours", "creances_echues 60j"}, {"par client", "creances_echues 60j"}},
        {{"valeur du stock au 30 avril", "valeur_stock 2024-01-01/2024-04-30"}, {"dépôt central", "?"}},
        {{"factures en retard de plus de 60 jours", "creances_echues 60j"}, {"total", "creances_echues 60j cumul"}},
        {{"ventes par famille", "ca_par_famille"},
         {"par marge", "ca_par_famille MARGE"},
         {"et hier", "ca_par_famille 2024-05-14/2024-05-14 MARGE"}},
        {{"mes créances à venir", "creances_a_venir"},
         {"et en retard ?", "creances_echues"},
         {"total", "creances_echues cumul"},
         {"et ce que je dois", "dettes"}},
        {{"solde de Kombelo", "fiche_tiers:solde @KOMBELO"},
         {"la liste de ceux qui doivent", "creances"},
         {"solde de Kombelo", "fiche_tiers:solde @KOMBELO"},
         {"son téléphone", "fiche_tiers:telephone @KOMBELO"},
         {"et Soleil ?", "fiche_tiers:telephone @C2"},
         {"ses achats de l'année", "fiche_tiers:activite 2024-01-01/2024-05-15 @C2"}},
        {{"CA ce mois", "ca_periode 2024-05-01/2024-05-15"},
         {"Kombelo a combien chez moi", "fiche_tiers:solde @KOMBELO"}},  // his account, not his purchases
        {{"ventes de savon", "fiche_article:ventes @A1"},
         {"et de riz ?", "fiche_article:ventes @A2"},
         {"à qui", "top_clients @A2"},
         {"ventes de riz", "fiche_article:ventes @A2"},
         {"et en avril", "fiche_article:ventes 2024-04-01/2024-04-30 @A2"},
         {"et ma marge dessus", "fiche_article:ventes 2024-04-01/2024-04-30 @A2 MARGE"}},
        {{"stock de savon", "fiche_article:stock @A1"},
         {"combien vendu", "fiche_article:ventes @A1 & ca_periode"},  // of soap, or of all?
         {"qui l'achète", "top_clients @A1"},
         {"combien on en a vendu", "fiche_article:ventes @A1"},
         {"et du riz", "fiche_article:ventes @A2"},
         {"et combien ça a rapporté", "fiche_article:ventes @A2 MARGE & top_articles MARGE cumul"}},  // the rice, or the shop?
        {{"ventes de la famille boissons", "ca_par_famille @BOIS"},
         {"et l'hygiène", "ca_par_famille @HYG"},
         {"le mois dernier", "ca_par_famille 2024-04-01/2024-04-30 @HYG"}},
        {{"top 5 clients", "top_clients n=5"}, {"avec la marge", "top_clients n=5 +marge_ht"}},
        {{"mes dettes", "dettes"},
         {"et en retard", "dettes_echues"},
         {"mes dettes en retard", "dettes_echues"},
         {"impayés", "dettes_echues & creances_echues"},  // ours, or those of clients?
         {"et ceux des clients en retard", "creances_echues"}},
        {{"achats chez Global cette année", "fiche_tiers:activite 2024-01-01/2024-05-15 @F3"},
         {"et l'an dernier", "fiche_tiers:activite 2023-01-01/2023-12-31 @F3"},
         {"je lui dois", "fiche_tiers:solde @F3"}},
        {{"solde de Kombelo", "fiche_tiers:solde @KOMBELO"},
         {"combien je lui ai vendu de riz", "fiche_article:ventes @A2 @KOMBELO"},  // not to everybody
         {"combien je lui ai vendu hier", "fiche_tiers:activite 2024-05-14/2024-05-14 @KOMBELO"},
         {"le riz, il se vend combien", "fiche_article:prix @A2"}},
        {{"ventes de février", "ca_periode 2024-02-01/2024-02-29"},
         {"et le mois d'avant", "ca_periode 2024-01-01/2024-01-31"},
         {"et le 10", "ca_periode 2024-01-10/2024-01-10"},
         {"ca du mois précédent", "ca_periode 2024-04-01/2024-04-30"}},
        {{"ventes du dernier trimestre", "ca_periode 2024-01-01/2024-03-31"},
         {"le trimestre d'avant", "ca_periode 2023-10-01/2023-12-31"},
         {"la marge", "top_articles 2023-10-01/2023-12-31 MARGE cumul"}},
        {{"Kombelo a acheté quoi en avril", "fiche_tiers:articles 2024-04-01/2024-04-30 @KOMBELO"},
         {"combien de riz", "fiche_article:ventes 2024-04-01/2024-04-30 @A2 @KOMBELO"}},
        {{"stock du riz", "fiche_article:stock @A2"}, {"stock au dépôt central", "fiche_article:stock @DC @A2"}},
        {{"ventes du 30 avril", "ca_periode 2024-04-30/2024-04-30"},
         {"et le mois précédent", "ca_periode 2024-04-01/2024-04-30"}},
        {{"facture 12", "piece #FAC-2024-0012"},
         {"est-elle payée", "piece #FAC-2024-0012"},
         {"c'est à quel client", "piece:tiers #FAC-2024-0012"},
         {"à qui", "piece:tiers #FAC-2024-0012"}},
        {{"ventes d'avril", "ca_periode 2024-04-01/2024-04-30"}, {"non payées", "factures:dues 2024-04-01/2024-04-30"}},
        {{"mes meilleurs clients", "top_clients"}, {"leurs dettes", "?"}},  // neither ours nor those of all
        {{"stock du riz par dépôt", "fiche_article:depots @A2"}, {"et au dépôt central", "fiche_article:stock @DC @A2"}},
        {{"qui me doit de l'argent", "creances"}, {"les 10 premiers", "creances n=10"}, {"les 5000 premiers", "?"}},
        {{"TVA d'avril", "resultat:tva 2024-04-01/2024-04-30"}, {"à payer donc", "resultat:tva 2024-04-01/2024-04-30"}},
        {{"factures de plus de 2 millions en avril", "factures:plus_de 2024-04-01/2024-04-30 n=2000000"},
         {"non réglées", "factures:dues_plus 2024-04-01/2024-04-30 n=2000000"}},
        {{"ventes à Kombelo en avril", "fiche_tiers:activite 2024-04-01/2024-04-30 @KOMBELO"},
         {"réglé", "fiche_tiers:paiements 2024-04-01/2024-04-30 @KOMBELO"},
         {"Soleil ?", "fiche_tiers:paiements 2024-04-01/2024-04-30 @C2"}},
        {{"savon vendu à Kombelo", "fiche_article:ventes @A1 @KOMBELO"},
         {"riz aussi", "fiche_article:ventes @A2 @KOMBELO"},
         {"quel jour", "fiche_article:derniere_vente @A2 @KOMBELO"}},
        {{"recette de samedi", "resultat:encaisse 2024-05-11/2024-05-11"}, {"tout l'argent de la boutique ça fait combien", "?"}},
    };
    for (const auto& conversation : conversations) {
        // Declared inside the loop, so that nothing passes from one conversation to the next.
        Contexte contexte;
        for (const auto& [question, attendu] : conversation) {
            // The helper's string is not enough to go on with, so the question is read here too.
            // Both readings get the same context, which changes only afterwards.
            const Comprise c = assistant::comprendre(db, question, contexte, mercredi);
            EXPECT_EQ(comprendre(question, contexte), attendu) << question;
            // Answers joined by « & » and « ? » are not kept. After « stock de savon », « combien
            // vendu » gives two readings, and « qui l'achète » still finds the soap of the first
            // question. Likewise « top 3 mai », coming after the refused « les 5000 premiers »,
            // keeps MARGE and the stock column of the turn before that.
            if (c.genre == Comprise::CHIFFRES) contexte.derniere = c.demande;
        }
    }
}

TEST_P(Comprehension, en_janvier_les_periodes_sans_annee_sont_de_l_an_passe) {
    // Sales lie in the past. A quarter that has not begun, such as the third, is that of 2026,
    // while the first has begun and is cut at today, 2027-01-09. « du 5 au 20 janvier » is cut in
    // the same way. The week of 31 December is a calendar week and crosses the year, from Monday
    // the 28th to 3 January.
    const std::pair<const char*, const char*> cas[] = {
        {"ventes depuis novembre", "ca_periode 2026-11-01/2027-01-09"},
        {"ventes du 3e trimestre", "ca_periode 2026-07-01/2026-09-30"},
        {"ventes du 2e semestre", "ca_periode 2026-07-01/2026-12-31"},
        {"ventes du 1er trimestre", "ca_periode 2027-01-01/2027-01-09"},
        {"ventes du 25 décembre au 3 janvier", "ca_periode 2026-12-25/2027-01-03"},
        {"ventes du 5 au 20 janvier", "ca_periode 2027-01-05/2027-01-09"},
        {"ventes du week-end", "ca_periode 2027-01-09/2027-01-09"},
        {"ventes du week-end dernier", "ca_periode 2027-01-02/2027-01-03"},
        {"ventes de la dernière semaine de décembre", "ca_periode 2026-12-25/2026-12-31"},
        {"ventes de la semaine du 31 décembre", "ca_periode 2026-12-28/2027-01-03"},
    };
    // A Saturday, so « le week-end » has begun and counts one day so far, while « le week-end
    // dernier » is the 2nd and the 3rd.
    const Date samedi{2027, 1, 9};
    for (const auto& [question, attendu] : cas)
        EXPECT_EQ(dire(assistant::comprendre(db, question, {}, samedi).demande), attendu) << question;
}

TEST_P(Comprehension, ce_qui_est_du_se_cherche_devant_soi) {
    // What is due runs forward from today, and sales run back. On Saturday 9 January « ce week-end
    // » reaches the 10th for payments, where sales stop at the 9th. On a Sunday « cette semaine »
    // goes on to the next Sunday, 14 to 21 February, since the calendar week has no days left. «
    // mes dettes de décembre », asked on 6 January, is still the December just past. For sales on
    // 1 March, « du 30 » is 30 January, because February has no such day.
    const std::tuple<Date, const char*, const char*> cas[] = {
        {{2027, 1, 9}, "à payer lundi", "dettes_a_venir 2027-01-11/2027-01-11"},
        {{2027, 1, 9}, "à payer ce week-end", "dettes_a_venir 2027-01-09/2027-01-10"},
        {{2027, 1, 7}, "à payer ce week-end", "dettes_a_venir 2027-01-09/2027-01-10"},
        {{2027, 2, 14}, "qui doit me payer cette semaine", "creances_a_venir 2027-02-14/2027-02-21"},  // a Sunday
        {{2026, 12, 31}, "à payer ce mois", "dettes_a_venir 2026-12-31/2026-12-31"},
        {{2026, 12, 20}, "à payer en janvier", "dettes_a_venir 2027-01-01/2027-01-31"},
        {{2026, 12, 20}, "à payer le 5 janvier", "dettes_a_venir 2027-01-05/2027-01-05"},
        {{2027, 1, 6}, "je dois payer quoi d'ici le 15", "dettes_a_venir 2027-01-06/2027-01-15"},
        {{2027, 1, 6}, "à payer d'ici vendredi", "dettes_a_venir 2027-01-06/2027-01-08"},
        {{2027, 1, 6}, "mes dettes de décembre", "dettes_a_venir 2026-12-01/2026-12-31"},
        {{2027, 1, 6}, "ventes du 25 au 31", "ca_periode 2026-12-25/2026-12-31"},
        {{2027, 3, 1}, "ventes du 30", "ca_periode 2027-01-30/2027-01-30"},
    };
    // The day is in the message because the same words appear under more than one date.
    for (const auto& [jour, question, attendu] : cas)
        EXPECT_EQ(dire(assistant::comprendre(db, question, {}, jour).demande), attendu) << jour.texte() << " " << question;
}

// Checks what an open record adds: « il » or « cette facture » is who or what the screen shows,
// unless somebody was named in the conversation.
TEST_P(Comprehension, ce_que_l_ecran_montre) {
    // The fixture gives the invoice the client's name only. This link is what lets « combien il me
    // doit », asked on the invoice, reach KOMBELO. There is no WHERE because the shop has one
    // document.
    db.execute("UPDATE entetes_documents SET tiers_id = (SELECT id FROM clients WHERE code = 'KOMBELO')");
    using assistant::Ecran;
    const Contexte soleil{.ecran = {.fiche = Ecran::CLIENT, .cle = "C2"}},
        facture{.ecran = {.fiche = Ecran::DOCUMENT, .cle = "FAC-2024-0012"}};
    // Same screen as soleil, but a client has been named since: the table expects KOMBELO from it,
    // not C2.
    Contexte apres_kombelo = soleil;
    apres_kombelo.derniere = assistant::comprendre(db, "solde de Kombelo", {}, mercredi).demande;
    // One question under different screens: « quel est le solde » is the client's on his record
    // and the invoice's on hers. Some questions ignore the screen: « CA ce mois » and « y a-t-il
    // des impayés » stay those of the whole shop, even with a client open.
    const struct {
        const char* question;
        // A reference, so the three contexts above must outlive the table. The empty one in the
        // last row is a temporary that lives as long as the table does.
        const Contexte& contexte;
        const char* attendu;
    } cas[] = {
        {"combien il me doit", soleil, "fiche_tiers:solde @C2"},
        {"quel est le solde s'il vous plaît", soleil, "fiche_tiers:solde @C2"},
        {"ses articles préférés", soleil, "?"},
        {"ce client a acheté quoi en avril", soleil, "fiche_tiers:articles 2024-04-01/2024-04-30 @C2"},
        {"CA ce mois", soleil, "ca_periode 2024-05-01/2024-05-15"},
        {"il reste combien de savon", soleil, "fiche_article:stock @A1"},
        {"y a-t-il des impayés", soleil, "creances_echues"},
        {"combien il me doit", apres_kombelo, "fiche_tiers:solde @KOMBELO"},
        {"reste à payer sur cette facture", facture, "piece #FAC-2024-0012"},
        {"quel est le solde", facture, "piece #FAC-2024-0012"},
        {"c'est payé ?", facture, "piece #FAC-2024-0012"},
        {"combien il me doit", facture, "fiche_tiers:solde @KOMBELO"},
        {"reste à payer sur cette facture", soleil, "?"},
        {"son téléphone", {}, "?"},
    };
    for (const auto& c : cas) EXPECT_EQ(comprendre(c.question, c.contexte), c.attendu) << c.question;
}

// A name given in a question counts before the client on the screen, even when that question was
// asked back and left no request behind.
TEST_P(Comprehension, de_qui_on_parle_reste_celui_qui_fut_nomme) {
    const Contexte soleil{.ecran = {.fiche = assistant::Ecran::CLIENT, .cle = "C2"}};
    // Gives the context as it stands after one question put on the screen of C2.
    const auto apres = [&](const char* question) {
        Contexte contexte = soleil;
        const Comprise c = assistant::comprendre(db, question, soleil, mercredi);
        // Copied whatever the outcome. This is the only trace left by « combien Kombelo m'a payé
        // », which is asked back, and through it « son téléphone » finds KOMBELO.
        contexte.nommes = c.retour.contexte.nommes;
        if (c.genre == Comprise::CHIFFRES) contexte.derniere = c.demande;
        return contexte;
    };
    // Where the name was unknown (Dupont), shared (Traoré) or one of two (Kombelo and Awa), the
    // follow-up must be « ? ». Falling back on C2 would give the telephone of somebody who was not
    // spoken of.
    const std::tuple<const char*, const char*, const char*> cas[] = {
        {"combien Kombelo m'a payé", "son téléphone", "fiche_tiers:telephone @KOMBELO"},  // asked back
        {"solde de Dupont", "son téléphone", "?"},                                        // not that of the screen
        {"ventes de savon", "combien vendus ce mois",
         "fiche_article:ventes 2024-05-01/2024-05-15 @A1 & ca_periode 2024-05-01/2024-05-15"},  // of the soap, or of all?
        {"stock de savon", "je l'achète à combien", "fiche_article:achat @A1"},
        {"solde de Traoré", "et hier", "?"},  // which one was asked back
        {"contact Djoliba", "je leur dois combien", "fiche_tiers:solde @F1"},
        {"Kombelo et Awa me doivent combien", "son téléphone", "?"},
        {"ventes de savon", "à Kombelo", "fiche_article:ventes @KOMBELO @A1"},
        {"stock de savon", "à Kombelo", "?"},                                                  // not his telephone
        {"combien de sacs de riz", "vendu combien", "fiche_article:ventes @A2 & ca_periode"},  // of the rice, or of all?
    };
    for (const auto& [avant, question, attendu] : cas)
        EXPECT_EQ(comprendre(question, apres(avant)), attendu) << avant << " / " << question;
}

TEST_P(Comprehension, ce_que_la_boutique_vend) {
    // Words of the lexicon, and a word of time: only the first may be goods.
    creer(ARTICLES, {{"code", "T1"}, {"designation", "Téléphone portable"}});
    // « soir » is a word of time. The cream must not turn « hier soir » into a question about
    // goods, and the answer is « ? » rather than the sales of the whole day.
    creer(ARTICLES, {{"code", "T2"}, {"designation", "Crème du soir"}});
    // « téléphone » is also a field of a client's card. After « stock de » it is the goods; before
    // a client's name it is the field, as on the next line.
    EXPECT_EQ(comprendre("stock de téléphones"), "fiche_article:stock @T1");
    EXPECT_EQ(comprendre("téléphone de Kombelo"), "fiche_tiers:telephone @KOMBELO");
    EXPECT_EQ(comprendre("ventes hier soir"), "?");

    // A client and an article of one name: the question tells them apart.
    creer(ARTICLES, {{"code", "H9"}, {"designation", "Huile Soleil 5 L"}});
    // « soleil » now fits client C2 and article H9. Stock is kept for goods and a telephone for
    // people, so the verb or noun around the name decides.
    EXPECT_EQ(comprendre("stock de soleil"), "fiche_article:stock @H9");
    creer(ARTICLES, {{"code", "G1"}, {"designation", "Bouteille de gaz 12,5 kg"}});
    EXPECT_EQ(comprendre("stock de bouteille 12,5 kg"), "fiche_article:stock @G1");
    // The 5 of « 5 kg » must not be found at the end of « 12,5 kg »: a number matches whole or not
    // at all.
    EXPECT_EQ(comprendre("stock de bouteille 5 kg"), "?");
    EXPECT_EQ(comprendre("téléphone de soleil"), "fiche_tiers:telephone @C2");
    // Sales may be those of an article or those made to a client, so nothing decides between the
    // two and it has to ask.
    EXPECT_EQ(comprendre("ventes soleil"), "?");

    // Who is both buys from us; and a name that the lexicon knows in « solde orange money » is somebody elsewhere.
    creer(CLIENTS, {{"code", "S1"}, {"raison_sociale", "Sotral"}});
    creer(FOURNISSEURS, {{"code", "S2"}, {"raison_sociale", "Sotral"}});
    creer(FOURNISSEURS, {{"code", "O1"}, {"raison_sociale", "Orange Gabon"}});
    // Client and supplier have the same name. « m'a acheté » makes him the buyer, so the client S1
    // is taken and not the supplier S2.
    EXPECT_EQ(comprendre("Sotral m'a acheté combien"), "fiche_tiers:activite @S1");
    // « Orange » is also a word of mobile money to the lexicon. Here it is somebody who is owed,
    // so the supplier is found.
    EXPECT_EQ(comprendre("combien je dois à Orange"), "fiche_tiers:solde @O1");

    creer(CLIENTS, {{"code", "N1"}, {"raison_sociale", "Noël Konan"}});
    EXPECT_EQ(comprendre("solde du client Noël"), "fiche_tiers:solde @N1");
    // Without « client » it is the feast, though a client bears the name. Asked in May 2024, the
    // last one is 25 December 2023.
    EXPECT_EQ(comprendre("ventes de noël"), "ca_periode 2023-12-25/2023-12-25");
}

TEST_P(Comprehension, des_noms_qui_sont_des_mots) {
    // Names made of words that already mean something in a question: a month, an adjective, the
    // counter, a measure and a price.
    for (const auto& [code, nom] : {std::pair{"P1", "Prince Janvier"},
                                    {"P2", "Fidèle Koffi"},
                                    {"P3", "Client comptoir"},
                                    {"P4", "La Marge"},
                                    {"P5", "Au Bon Prix"}})
        creer(CLIENTS, {{"code", code}, {"raison_sociale", nom}});
    creer(ARTICLES, {{"code", "T3"}, {"designation", "Crédit téléphonique"}});
    // The role of the word in the sentence decides. « Janvier me doit » can only be somebody,
    // while « ventes de janvier » is the month; « Prince Janvier en janvier » holds both, and each
    // is read for what it is. « stock de crédit » is the article T3, but « ventes à crédit » stays
    // the unpaid invoices. Where both readings hold, as in « marge de La Marge », it asks.
    for (const auto& [question, attendu] :
         {std::pair{"ventes à Prince Janvier en janvier", "fiche_tiers:activite 2024-01-01/2024-01-31 @P1"},
          {"Janvier me doit combien", "fiche_tiers:solde @P1"},
          {"ventes de janvier", "ca_periode 2024-01-01/2024-01-31"},
          {"combien doit Fidèle", "fiche_tiers:solde @P2"},
          {"ventes au comptoir", "tickets"},
          {"marge de La Marge", "?"},
          {"stock de crédit", "fiche_article:stock @T3"},
          {"prix d'achat du savon", "fiche_article:achat @A1"},
          {"ventes à crédit", "factures:dues"}})
        EXPECT_EQ(comprendre(question), attendu) << question;
}

TEST_P(Comprehension, un_nom_mal_ecrit_est_a_confirmer) {
    // Two near names: « mama » alone is closer to Mama Afi, but with « rose » only Maman Rose may
    // be offered.
    for (const auto& [code, nom] : {std::pair{"M1", "Maman Rose"}, {"M2", "Mama Afi"}})
        creer(CLIENTS, {{"code", code}, {"raison_sociale", nom}});
    for (const auto& [question, nom] :
         {std::pair{"solde de Kombello", "client : Kombelo SARL (KOMBELO)"}, {"solde mama rose", "client : Maman Rose (M1)"}}) {
        const Comprise c = assistant::comprendre(db, question, {}, mercredi);
        // Just one choice, with its kind, name and code, so the user can see whom he would
        // confirm. A near name is offered and not answered.
        EXPECT_THAT(c.retour.choix, testing::ElementsAre(nom)) << question;
        // The choice carries the request already filled in, so confirming it gives the balance
        // without typing the question again. at() throws if there is no choice.
        EXPECT_EQ(c.retour.contexte.choix.at(0).champ, "solde");
    }
}

// Runs on each engine because finding a name goes through the database: plain or capital letters,
// as in « hotel » or « DEPOT », must find « Hôtel » and « Dépôt » everywhere.
TEST_P(ComprehensionPartout, chacun_ne_trouve_que_ce_qu_il_peut_lister) {
    EXPECT_EQ(comprendre("solde de Kombelo"), "fiche_tiers:solde @KOMBELO");
    EXPECT_EQ(comprendre("tel hotel du fleuve"), "fiche_tiers:telephone @C5");
    EXPECT_EQ(comprendre("stock de savons au DEPOT central"), "fiche_article:stock @A1 @DC");
    EXPECT_EQ(comprendre("facture fac-2024-0012"), "piece #FAC-2024-0012");
    // May list articles and nothing else.
    role("MAGASINIER", {{"articles", {"LIST"}}});
    connecter("binta", {"MAGASINIER"});
    EXPECT_EQ(comprendre("stock de savon"), "fiche_article:stock @A1");
    // The client exists and the owner found him above. For this role he must look like somebody
    // unknown, so that the answer does not reveal him.
    EXPECT_EQ(comprendre("téléphone de Kombelo"), "?");
}

TEST_P(Comprehension, un_encodeur_propose_et_ne_repond_pas) {
    // One question for both halves of the test, so that the encoder is the only thing that
    // differs.
    const auto demander = [&] { return assistant::comprendre(db, "argent ventes rupture", {}, mercredi); };
    // Without an encoder nothing comes from likeness of meaning. This has to be read before one is
    // installed.
    EXPECT_FALSE(demander().retour.semantique);
    // It is installed for everything that follows, not for one call, so it is taken away again
    // before the checks. A failed check then cannot leave it to later tests.
    assistant::Encodeur::installer(std::make_shared<EncodeurDeTest>());
    const Comprise c = demander();
    assistant::Encodeur::installer(nullptr);
    // The nearest meaning is returned as a choice to confirm, never as a request for figures: the
    // encoder does not decide what was asked.
    EXPECT_EQ(c.genre, Comprise::RETOUR);
    EXPECT_TRUE(c.retour.semantique);
    // The only texts on the question's side are those with « resultat », so this is the one
    // choice; the others, at a right angle, must not be offered.
    EXPECT_THAT(c.retour.choix, testing::ElementsAre("Le résultat (bénéfice ou perte)"));
}

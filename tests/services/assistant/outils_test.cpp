// What the assistant's tools say of a small company: the figures of its screens, in whole sentences.

#include "services/assistant/assistant.h"
#include "services/assistant/outils_communs.h"

#include "services/rapports/activite_de_test.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/reglements/reglements_service.h"
#include "services/stock/mouvements_service.h"
#include "services/tarification/tarifs_service.h"
#include "utils/affichage.h"

using namespace assistant;
using testing::HasSubstr, testing::StartsWith;

namespace {

// Fixture for the tools that answer in sentences. Each test arranges data through the services or
// by plain SQL, builds a Demande by hand and checks the French text. Dates are rewritten with
// UPDATE because the calls that create tickets, movements and payments mostly take none here,
// while the answers depend on them.
class OutilsAssistant : public ActiviteDeTest {
protected:
    // Hands a ready-made Demande to the tools, so no question has to be understood first. The day
    // is passed in, which keeps "this month" or "late" the same whenever the tests run.
    Reponse demander(const Demande& demande) { return outils::executer(db, demande, jour); }
    /// Its text, with ordinary blanks.
    std::string dit(const Demande& demande) {
        // Amounts and punctuation carry thin and no-break spaces; both become ordinary blanks, so
        // that an expected text such as "4 050 FCFA" can be typed on a normal keyboard. Without
        // this the comparisons would fail on characters that look identical.
        return remplacer(remplacer(demander(demande).texte, affichage::FINE, " "), affichage::INSECABLE, " ");
    }
    // Builds the entity a question would have named. The id is read from the table because it can
    // differ from one database to another. The label is the caller's and not the table's, and
    // answers repeat it: "Riz" gives "Riz — 95 en stock." The table name is concatenated since SQL
    // can't bind an identifier; the code is bound.
    Entite nomme(Entite::Type type, const char* table, const std::string& code, const std::string& libelle) {
        return {type, db.fetch_scalar(std::string("SELECT id FROM ") + table + " WHERE code = ?", {code}).entier(), code,
                libelle};
    }

    // The "today" of the tests falls mid-month: March has begun but isn't over, so a period ending
    // on the 15th is March so far, February is the last full month, and debts due on the 20th are
    // still to come.
    const Date jour{2026, 3, 15};
    // Both bounds are included, so a sale at 23:59:59 on the 28th belongs to it.
    const indicateurs::Periode fevrier{"2026-02-01", "2026-02-28"};
    // These initialisers query the database while the fixture is being constructed, before SetUp
    // could run. The clients, articles and families they name must therefore already exist once
    // the base class is constructed.
    const Entite binta = nomme(Entite::CLIENT, "clients", "BINTA", "Binta"),
                 riz = nomme(Entite::ARTICLE, "articles", "RIZ", "Riz"),
                 vivres = nomme(Entite::FAMILLE, "familles_articles", "VIVRES", "Vivres");
};
// A TEST_P body runs only for a fixture that has been given parameters, so a new fixture needs a
// line like this one. The SQL written in the tests has to suit each engine it is run on.
SUR_CHAQUE_MOTEUR(OutilsAssistant);

}  // namespace

// Asks for the same article's stock twice, once at the end of February and once today. The 7 units
// entered in March must be missing from the first answer and present in the second.
TEST_P(OutilsAssistant, le_stock_d_un_jour_passe_est_celui_du_grand_livre) {
    // Brings the existing movements inside February, so that the stock at its end includes all of
    // them.
    db.execute("UPDATE mouvements_stock SET date_mouvement = '2026-02-10 09:00:00'");
    const double avant = db.fetch_scalar("SELECT SUM(quantite_reelle) FROM stocks WHERE article_code = 'RIZ'").reel();
    mouvements_service::creer_entree(db, {"RIZ", db.fetch_scalar("SELECT code FROM depots").texte(), 7});
    // The entry just made takes the date of its creation. The condition spares the movements
    // already set to 10 February and moves only the new one to 5 March, after the period asked and
    // before today.
    db.execute("UPDATE mouvements_stock SET date_mouvement = '2026-03-05 09:00:00' WHERE date_mouvement > '2026-03-01'");
    // The dash before and the blank after the quantity frame the whole number, so a longer figure
    // containing the same digits wouldn't pass.
    EXPECT_THAT(dit({.intention = "fiche_article", .champ = "stock", .periode = fevrier, .noms = {riz}}),
                HasSubstr(" — " + affichage::quantite(avant) + " "));
    EXPECT_THAT(dit({.intention = "fiche_article", .champ = "stock", .noms = {riz}}), HasSubstr(affichage::quantite(avant + 7)));
}

// Separates two readings of "salaries of February": the payslips of that month, 120 000, and the
// money that left during it, 100 000, which paid January's slip.
TEST_P(OutilsAssistant, les_salaires_d_un_mois_sont_ceux_de_ses_bulletins_et_non_ce_qui_fut_verse) {
    creer(EMPLOYES, {{"code", "E1"}, {"prenom", "Awa"}, {"nom", "Diallo"}});
    // Makes a payslip whose period is the single day given, enough to place it in a month. Gross
    // is net plus 500 and the employer's share is 300, so an answer that took either for the net
    // would show another figure.
    const auto bulletin = [&](const char* numero, const char* debut, const char* statut, double net) {
        creer(BULLETINS_PAIE, {{"numero", numero},
                               {"employe_code", "E1"},
                               {"periode_debut", debut},
                               {"periode_fin", debut},
                               {"statut", statut},
                               {"salaire_brut", net + 500},
                               {"cotisations_patronales", 300},
                               {"salaire_net", net}});
    };
    // January's slip is paid, February's is validated and still owed, and the third is a draft.
    // February thus counts 120 000 on 1 slip, tells the 7 000 apart, and adds them only in the
    // last sum: 127 000.
    bulletin("B1", "2026-01-01", "PAYE", 100000);
    bulletin("B2", "2026-02-01", "VALIDE", 120000);
    bulletin("B3", "2026-02-01", "BROUILLON", 7000);
    // Paid on 4 February for January's work: it must appear under "verses" for February and leave
    // the February payslips as they are.
    creer(REGLEMENTS, {{"numero", "R1"},
                       {"type_reglement", "PAIEMENT_SALAIRE"},
                       {"sens", "DECAISSEMENT"},
                       {"date_reglement", "2026-02-04"},
                       {"tiers_type", "EMPLOYE"},
                       {"tiers_nom", "Diallo"},
                       {"montant", 100000},
                       {"mode_paiement_code", "ESP"},
                       {"statut", "AFFECTE"}});
    EXPECT_THAT(
        dit({"salaires", "", fevrier}),
        StartsWith("Salaires de février : 120 000 FCFA nets, sur 1 bulletin. Bulletins en brouillon, qui ne comptent pas encore :"
                   " 1, pour 7 000 FCFA nets. Avec eux : 127 000 FCFA.\nBulletins encore à payer : 1, pour 120 000"));
    EXPECT_THAT(dit({"salaires", "verses", fevrier}),
                StartsWith("Salaires versés du 01/02/2026 au 28/02/2026, de quelque mois qu'ils soient : "
                           "100 000 FCFA."));
    // With no period the answer goes back to the latest month that has payslips, since March has
    // none at this point. B4 must be created after this check.
    EXPECT_THAT(dit({.intention = "salaires"}), HasSubstr("Salaires de février")) << "those of March aren't made yet";

    // A draft doesn't take the place of the last payslip that counts: February stays the main
    // answer and March's 8 000 is only mentioned. The question says "verses", yet for one employee
    // without a period the answer is about the payslip.
    bulletin("B4", "2026-03-01", "BROUILLON", 8000);
    const Entite awa{Entite::EMPLOYE, 1, "E1", "Awa Diallo"};
    EXPECT_THAT(dit({.intention = "salaires", .champ = "verses", .noms = {awa}}),
                AllOf(StartsWith("Awa Diallo — Salaires de février : 120 000 FCFA nets, sur 1 bulletin."),
                      HasSubstr("Bulletin de mars, encore en brouillon : 8 000 FCFA nets.")))
        << "without a period it is the last payslip that counts";
}

// Builds February step by step, checking the sentence after each change: an entry and an exit,
// then losses, then a transfer. Each expected figure includes the steps before it, so their order
// matters.
TEST_P(OutilsAssistant, ce_qui_fut_deplace_et_perdu) {
    const std::string depot = db.fetch_scalar("SELECT code FROM depots").texte();
    // Sends the existing movements back to January, out of the month being counted.
    db.execute("UPDATE mouvements_stock SET date_mouvement = '2026-01-10'");
    mouvements_service::creer_entree(db, {"RIZ", depot, 7});
    mouvements_service::creer_sortie(db, {"RIZ", depot, 3});
    // Catches just the two new movements, whose creation date is later than 1 February, and brings
    // them into the period: 7 in and 3 out, 2 movements.
    db.execute("UPDATE mouvements_stock SET date_mouvement = '2026-02-10' WHERE date_mouvement > '2026-02-01'");
    EXPECT_THAT(dit({"mouvements_stock", "", fevrier}),
                StartsWith("Mouvements de stock de février : 2. Entrés : 7, sortis : 3.\n• "));
    // The exit of 3 is an ordinary one so far, and no exit is a loss by default.
    EXPECT_THAT(dit({"mouvements_stock", "PERTE", fevrier}), HasSubstr("Pertes de stock de février : 0"));
    // The date condition leaves January's exits with their own type; only the exit of 3 becomes a
    // loss.
    db.execute("UPDATE mouvements_stock SET type_mouvement = 'PERTE' WHERE sens = 'SORTIE' AND date_mouvement > '2026-02-01'");
    EXPECT_THAT(dit({"mouvements_stock", "PERTE", fevrier}), HasSubstr("de février : 1, pour une quantité de 3."));
    // Its type isn't touched by the test: the reason given, a torn and broken bag, is enough for
    // it to count as a loss. The losses go from 1 movement of 3 to 2 movements totalling 4.
    mouvements_service::creer_sortie(db, {"RIZ", depot, 1}, {.jour = "2026-02-11", .motif = "Un sac déchiré, cassé"});
    EXPECT_THAT(dit({"mouvements_stock", "PERTE", fevrier}), HasSubstr("de février : 2, pour une quantité de 4."));
    creer(DEPOTS, {{"code", "D9"}, {"libelle", "Dépôt 9"}});
    // Goods that change depot haven't left the company. The 2 units get a line of their own, and
    // the exits stay at 3 + 1 = 4.
    mouvements_service::creer_transfert(db, {"RIZ", depot, "D9", 2}, {.jour = "2026-02-12"});
    EXPECT_THAT(dit({"mouvements_stock", "", fevrier}), HasSubstr("sortis : 4.\nEt d'un dépôt à l'autre : 2."));
}

// Sells only through the till, with no invoice at all, and keeps its own tally in plain C++ beside
// it. The tools, then the report screens, must find the same totals as that tally.
TEST_P(OutilsAssistant, une_boutique_qui_ne_vend_qu_a_sa_caisse_a_ses_reponses) {
    // Gives sales without a named client an account to go under; the rankings then show them as
    // "Client comptoir".
    option("pos_client_comptoir_code", "COMPTOIR");
    // Opened with an empty drawer, so that the balance of the till equals what was sold.
    ouvrir(0);
    // What a notebook beside the till would hold: prices, costs, and who bought.
    const std::map<std::string, std::pair<double, double>> PRIX = {
        {"RIZ", {1000, 500}}, {"LAIT", {200, 100}}, {"LIVRAISON", {2000, 300}}};
    // The tally by article name and by the client label the rankings print. Missing keys start at
    // zero, so noter can add without preparing them.
    std::map<std::string, double> vendus, marges, clients;
    double total = 0, riz_au_comptoir = 0;
    const Entite moussa = nomme(Entite::CLIENT, "clients", "MOUSSA", "Moussa");
    // Adds one sale to each tally. Selling 4 LAIT to MOUSSA adds 800 to the sales and the total,
    // 400 to the margin and 800 to Moussa. An article without a price makes PRIX.at throw instead
    // of counting as zero.
    const auto noter = [&](const std::string& article, double quantite, const std::string& client) {
        const auto [prix, cout] = PRIX.at(article);
        vendus[article] += prix * quantite, marges[article] += (prix - cout) * quantite;
        clients[client.empty() ? "Client comptoir" : "Moussa"] += prix * quantite;
        total += prix * quantite;
        // Kept apart for the ranking of those who bought RIZ: 5 + 4 + 2 units at the counter, 11
        // 000, against 4 000 for Moussa.
        if (article == "RIZ" && client.empty()) riz_au_comptoir += prix * quantite;
    };
    const std::string ARTICLES[] = {"RIZ", "LAIT", "LIVRAISON", "LAIT"};
    // The three cycles have lengths 4, 3 and 5, so articles, clients and quantities combine
    // differently as they go. One sale in three is Moussa's. In the end RIZ makes 15 000, LAIT 5
    // 400 and LIVRAISON 30 000, 50 400 in all.
    for (int i = 0; i < 20; ++i) {
        const std::string article = ARTICLES[i % 4], client = i % 3 ? "" : "MOUSSA";
        const Ticket ticket = vendre({{article, 1.0 + i % 5}}, client);
        // The cancelled ticket, 3 LAIT at the counter for 600, stays out of the tally. A tool that
        // still counted it would be off by that amount in the totals, in the family's sales and in
        // the counter client's.
        if (i == 7)
            tickets_service::annuler(db, ticket.entete.entier("id"), "Erreur de prix");
        else
            noter(article, 1 + i % 5, client);
    }
    // All sales happen on the eve of the test's day: inside March, and recent enough for a limit
    // of 2 days without sale.
    db.execute("UPDATE tickets_pos SET date_ticket = '2026-03-14 17:00:00'");
    // Makes the articles older than the limit, so that an unsold one counts as unsold and not as
    // newly created.
    db.execute("UPDATE articles SET date_creation = '2026-01-01 08:00:00'");

    // Formats an expected amount as the application does, then evens out its blanks as dit does,
    // so that both sides can be compared.
    const auto argent = [](double montant) {
        return remplacer(remplacer(affichage::argent(montant), affichage::FINE, " "), affichage::INSECABLE, " ");
    };
    // The family holds RIZ and LAIT but not LIVRAISON: 15 000 + 5 400 = 20 400.
    const double des_vivres = vendus["RIZ"] + vendus["LAIT"];
    using indicateurs::Tri;
    // An entity in noms narrows the ranking or changes its subject. LIVRAISON leads overall, but
    // within the family RIZ comes first by margin with 15 × 500 = 7 500. The expected amounts are
    // the same before and after tax, as these sales bear none.
    const std::pair<Demande, std::string> CAS[] = {
        {{"ca_periode"}, argent(total) + " TTC"},
        {{"resultat"}, argent(total) + " TTC"},
        {{"resultat", "encaisse"}, argent(total)},
        {{.intention = "top_articles", .n = 1}, "LIVRAISON — " + argent(vendus["LIVRAISON"])},
        {{.intention = "top_articles", .mesure = Tri::MARGE, .noms = {vivres}}, "RIZ — " + argent(marges["RIZ"])},
        {{.intention = "ca_par_famille", .noms = {vivres}}, argent(des_vivres) + " HT"},
        {{.intention = "top_clients"},
         "1. Client comptoir — " + argent(clients["Client comptoir"]) + "\n2. Moussa — " + argent(clients["Moussa"])},
        {{.intention = "fiche_article", .champ = "ventes", .noms = {riz}}, "pour " + argent(vendus["RIZ"]) + " HT"},
        {{.intention = "fiche_article", .champ = "ventes", .mesure = Tri::MARGE, .noms = {riz}},
         "Soit 500 FCFA par unité vendue."},
        {{.intention = "top_clients", .noms = {riz}}, "1. Client comptoir — " + argent(riz_au_comptoir)},
        {{.intention = "fiche_tiers", .champ = "paiements", .noms = {moussa}},
         "Moussa — paiements depuis le début : " + argent(clients["Moussa"])},
        {{.intention = "articles_invendus", .depuis_jours = 2}, "1 article n'a pas été vendu"},  // the kit
        {{"articles_invendus"}, "1 article ne se vend pas"},  // as the report, though it is new
        {{"solde_caisse"}, argent(total)},
        {{.intention = "fiche_tiers", .champ = "dernier_achat", .noms = {moussa}}, "Moussa — dernier achat le 14/03/2026."},
    };
    for (const auto& [demande, attendu] : CAS)
        EXPECT_THAT(dit(demande), HasSubstr(attendu)) << demande.intention << " " << demande.champ;

    // The screens, and the papers made of them, say the same.
    for (const char* ecran : {"rapports_ventes", "rapports_clients"})
        for (const rapports::Rapport* rapport : rapports::pages(db, ecran))
            for (const FigureTableau& figure : rapport->lire(db, {.periode = {"2026-03-01", "2026-03-31"}}).tableau.figures)
                if (figure.libelle == tr("CA HT total")) {
                    // The other figures of each report are passed over. An exact comparison of
                    // doubles holds because prices and quantities are whole numbers, whose sums a
                    // double represents exactly.
                    EXPECT_EQ(figure.valeur.reel(), total) << rapport->id;
                }
}

// Runs one fixed set of documents through nearly every tool. The expected amounts are written out
// rather than computed, so adding a sale or changing a date here shifts many lines of the table.
TEST_P(OutilsAssistant, chaque_outil_dit_les_chiffres_des_ecrans) {
    vendre_de_tout();
    ouvrir(0);
    vendre({{"LAIT", 2}});
    // The last second of February. A period that stopped at the start of its last day would lose
    // this ticket and say 3 650 instead of 4 050.
    db.execute("UPDATE tickets_pos SET date_ticket = '2026-02-28 23:59:59'");
    // Equal to the stock of 95 on purpose: reaching the minimum is already an alert, without going
    // below it.
    db.execute("UPDATE articles SET stock_mini = 95 WHERE code = 'RIZ'");
    // Due five days after the test's day: not late, inside a horizon of 7 days (22 March) and
    // outside one of 4 (19 March).
    piece("FACTURE_ACHAT", "GROS", "2026-02-02", {{{"article_code", "RIZ"}, {"prix_unitaire_ht", 500}}},
          {{"date_echeance", "2026-03-20"}});
    // The pattern matches whether the engine returns the date alone or followed by a time.
    const std::string facture =
        db.fetch_scalar("SELECT numero FROM entetes_documents WHERE date_document LIKE '2026-01-10%'").texte();

    using indicateurs::Tri;
    // MIN makes the choice the same on each engine, where a plain SELECT promises no order.
    const std::string code_depot = db.fetch_scalar("SELECT MIN(code) FROM depots").texte();
    const Entite depot = nomme(Entite::DEPOT, "depots", code_depot, "Dépôt");
    // Some sums: February is an invoice of 5 050, less 1 400 of returns, plus 400 at the till, so
    // 4 050; less 500 of purchases, 3 550. Saturdays make 7 800, from 10 January (5 000), 31
    // January (2 400) and 28 February (400). Without a period an empty March is said to be empty
    // and an earlier period follows; a March asked for outright is answered with 0. Binta has been
    // inactive for 40 days because her returns of early February aren't purchases.
    const std::pair<Demande, const char*> CAS[] = {
        {{"ca_periode", "", fevrier}, "Ventes de février : 4 050 FCFA TTC.\nFactures et tickets de caisse"},
        {{"ca_periode"}, "Mars 2026 : rien pour l'instant.\nVentes de février : 4 050 FCFA TTC."},
        {{"ca_periode", "", indicateurs::Periode{"2026-03-01", "2026-03-15"}}, "Ventes de mars : 0 FCFA TTC."},
        {{"resultat", "", fevrier}, "Résultat de février : 3 550 FCFA TTC.\nVentes 4 050 FCFA, moins achats 500 FCFA"},
        {{"resultat", "achats", fevrier}, "Achats de février : 500 FCFA TTC."},
        {{"resultat", "encaisse", fevrier}, "Encaissements de février : 400 FCFA."},
        {{"depenses"}, "Dépenses de mars : 0 FCFA TTC."},
        {{.intention = "top_articles", .periode = annee, .mesure = Tri::QTE},
         "Meilleures ventes de l'année 2026 :\n1. LAIT — 14\n2. RIZ — 4\n"},
        {{.intention = "top_articles", .periode = annee, .noms = {binta, vivres}},
         "Binta — meilleurs achats de l'année 2026 :\n1. RIZ — 3 600 FCFA\n2. LAIT — 2 400 FCFA\nClassement"},
        {{.intention = "top_articles", .periode = annee, .n = 1}, "1. RIZ — 3 600 FCFA\nClassement"},
        {{.intention = "top_clients", .periode = annee, .cumul = true}, "CA HT de l'année 2026 : 11 050 FCFA."},
        {{.intention = "ca_par_famille", .periode = annee}, "1. Vivres — 6 400 FCFA\n2. Sans famille — 5 050 FCFA"},
        {{.intention = "ca_par_famille", .periode = {{"2026-03-01", "2026-03-15"}}, .noms = {vivres}},
         "Vivres — ventes de mars : 0 FCFA HT, 0 FCFA TTC."},
        {{.intention = "clients_inactifs", .depuis_jours = 40}, "1 client n'a rien acheté depuis 40 jours ou plus : Binta."},
        {{.intention = "articles_invendus", .depuis_jours = 40}, "Aucun article n'est resté 40 jours sans vente."},
        {{"creances"},
         "À encaisser : 11 050 FCFA, sur 3 factures.\nDont 11 050 FCFA en retard.\n1. Binta — 6 000 FCFA, depuis le "
         "10/01/2026\n2. Moussa — 5 050 FCFA"},
        {{"creances_echues"}, "1. Binta — 6 000 FCFA, depuis le 09/02/2026\n"},  // when it was due
        {{.intention = "creances_echues", .noms = {binta}}, "Binta — À encaisser, déjà en retard : 6 000 FCFA, sur 2 factures."},
        {{"dettes_echues"}, "Aucune dette fournisseur en retard.\nAvec ce qui n'est pas encore échu : 500 FCFA, sur 1 facture."},
        {{.intention = "dettes_a_venir", .horizon_jours = 7}, "À payer d'ici le 22/03/2026 : 500 FCFA, sur 1 facture."},
        {{.intention = "dettes_a_venir", .periode = {{"2026-03-20", "2026-03-20"}}},
         "À payer le 20/03/2026 : 500 FCFA, sur 1 facture."},
        {{.intention = "dettes_a_venir", .periode = {{"2026-03-16", "2026-03-22"}}}, "À payer du 16/03/2026 au 22/03/2026 : 500"},
        {{.intention = "dettes_a_venir", .horizon_jours = 4}, "Aucune dette fournisseur à échoir dans ce délai."},
        {{"dettes", "", fevrier}, "Vous deviez 500 FCFA à vos fournisseurs le 28/02/2026 au soir."},
        {{"dettes_echues", "", fevrier, {}, {}, {}, {}, false, false, {}, {}, "", "", {"ECHU"}},
         "L'échéancier montre la situation actuelle"},
        {{.intention = "articles_invendus", .champ = "jamais"}, "Tous vos articles ont déjà été vendus."},
        {{.intention = "top_articles", .noms = {binta}},
         "Mars 2026 : rien pour l'instant.\nBinta — meilleurs achats du 15/03/2025 au 15/03/2026"},
        {{"alertes_stock"}, "1 article est en rupture ou à son stock minimum."},
        {{"solde_caisse"}, "Solde de la caisse Comptoir : 400 FCFA"},
        {{.intention = "fiche_tiers", .champ = "solde", .noms = {binta}},
         "Binta — Doit 6 000 FCFA depuis le 10/01/2026 (2 factures"},
        {{.intention = "fiche_tiers", .champ = "activite", .periode = annee, .noms = {binta}},
         "Binta — ventes de l'année 2026 : 6 000 FCFA TTC (6 000 FCFA HT), 2 factures."},
        {{.intention = "fiche_tiers", .champ = "derniere_piece", .noms = {binta}},
         "Reste à payer : 2 400 FCFA.\nDernier document : AVF-"},
        {{.intention = "fiche_article", .champ = "stock", .noms = {riz}}, "Riz — 95 en stock."},
        {{.intention = "fiche_article", .champ = "prix", .noms = {riz}}, "Riz — Prix de vente : 1 000 FCFA TTC (1 000 FCFA HT)."},
        {{.intention = "fiche_article", .noms = {riz}}, "Riz — 95 en stock.\nPrix de vente : 1 000 FCFA TTC"},
        {{.intention = "fiche_article", .champ = "ventes", .periode = fevrier, .noms = {riz}},
         "Riz — ventes de février : -1, pour -1 400 FCFA HT."},
        {{.intention = "fiche_article", .champ = "achats", .periode = fevrier, .noms = {riz}},
         "Riz — achats de février : 1, pour 500 FCFA HT."},
        {{.intention = "fiche_article", .champ = "achat", .noms = {riz}},
         "Riz — Dernier prix d'achat : 500 FCFA HT. Dernier achat le 02/02/2026, chez "},
        {{.intention = "fiche_article", .champ = "mouvements", .periode = fevrier, .noms = {riz}},
         "Riz — mouvements de février : 2 entrés, 2 sortis."},
        {{.intention = "articles_en_stock", .noms = {vivres}},
         "Vivres — 2 articles en stock. Quantités ajoutées : 201.\n• LAIT — 106\n• RIZ — 95"},
        {{.intention = "factures", .periode = annee}, "Factures de vente de l'année 2026 : 3, pour 12 450 FCFA TTC."},
        {{.intention = "factures", .champ = "grosse"}, "du 10/02/2026 : Moussa, 5 050 FCFA TTC."},
        {{.intention = "factures", .champ = "plus_de", .n = 5000}, "Factures de plus de 5 000 FCFA : 1, pour 5 050 FCFA TTC."},
        {{.intention = "factures", .champ = "BROUILLON"}, "Factures en brouillon : aucune."},
        {{.intention = "piece", .numero = facture}, "reste à payer"},
        {{.intention = "piece", .champ = "tiers", .numero = facture}, " : Binta, "},
        {{.intention = "factures", .champ = "premiere"}, "du 10/01/2026 : Binta"},
        {{.intention = "factures", .champ = "dernier_achat"}, "du 02/02/2026 : "},
        {{.intention = "fiche_tiers", .champ = "dernier_paiement", .noms = {binta}}, "Binta — aucun paiement."},
        {{.intention = "fiche_article", .champ = "code", .noms = {riz}}, "Riz — Code : RIZ."},
        {{.intention = "lots_peremption", .noms = {riz}}, "Riz — aucun lot en stock n'a de péremption à venir."},
        {{"tickets", "", fevrier}, "Ventes à la caisse de février : 400 FCFA TTC, 1 ticket."},
        {{"top_fournisseurs", "", fevrier}, "Achats de février, par fournisseur :\n1. "},
        {{"resultat", "tva", fevrier}, "TVA de février : 0 FCFA collectés, 0 FCFA déductibles."},
        {{"ca_periode", "jours_semaine", annee}, "• Samedi — 7 800 FCFA TTC en 3 ventes"},
        {{"resultat", "tva_due", indicateurs::Periode{jour.texte(), jour.texte()}}, "TVA de février : "},
        {{"ca_periode", "meilleurs_mois", annee}, "Meilleurs mois de l'année 2026 :\n• Janvier 2026 — "},
        {{"resultat", "moins_bons_mois", annee}, "Mois en perte de l'année 2026 : "},
        {{"ca_periode", "moins_bons_mois", annee}, "Plus petits mois de l'année 2026 :\n• Février 2026 — "},
        {{.intention = "valeur_stock", .noms = {riz}}, "Riz — Valeur du stock : "},
        {{.intention = "articles_en_stock", .champ = "epuises", .noms = {depot}}, " — aucun article épuisé."},
        {{.intention = "valeur_stock", .noms = {depot}}, " — Valeur du stock : "},
        {{"effectif", "fournisseurs"}, "fournisseur"},
        {{"inconnu"}, "Cette demande n'est pas encore disponible."},
    };
    // EXPECT lets the loop go on after a failure, and the intention and field printed with it tell
    // which row is wrong.
    for (const auto& [demande, attendu] : CAS)
        EXPECT_THAT(dit(demande), HasSubstr(attendu)) << demande.intention << demande.champ;

    // The figure behind the sentence, read straight from the indicators the screens use.
    EXPECT_EQ(indicateurs::totaux_periode(db, fevrier).ventes, 4050);
    const auto tiers = outils::tiers_du_document(db, facture);
    ASSERT_TRUE(tiers);
    EXPECT_EQ(tiers->code, "BINTA");
}

// Follows the money received: who paid, by which means, on which day, and what remains late once
// returns and advances are deducted.
TEST_P(OutilsAssistant, qui_a_paye_comment_et_qui_tarde) {
    vendre_de_tout();
    ouvrir(0);
    vendre({{"LAIT", 2}}, "MOUSSA");  // 400
    db.execute("UPDATE tickets_pos SET date_ticket = '2026-02-28 23:59:59'");
    // Records an advance, then sets its date by SQL through the number it was given. The parameter
    // jour hides the fixture's date of the same name.
    const auto payer = [&](const char* client, double montant, const char* mode, const char* jour) {
        const auto numero = reglements_service::regler(db, reglements_service::AVANCE,
                                                       {.tiers_code = client, .montant = montant, .mode_code = mode});
        db.execute("UPDATE reglements SET date_reglement = ? WHERE numero = ?", {jour, numero});
    };
    // Binta uses two means of payment and Moussa pays in March, so each filter gives its own sum:
    // Airtel received 1 500 in February and holds 2 400 overall, while Binta's February comes to 2
    // 200.
    payer("BINTA", 1500, "AIRTEL", "2026-02-03");
    payer("BINTA", 700, "ESP", "2026-02-04");
    payer("MOUSSA", 900, "AIRTEL", "2026-03-02");
    creer(TYPES_TARIFS, {{"code", "GROS"}, {"libelle", "Prix de gros"}});
    db.bloc([&] { tarifs_service::definir_prix(db, "GROS", "RIZ", 850, 850); });

    const Entite airtel = nomme(Entite::MODE, "modes_paiement", "AIRTEL", "Airtel Money");
    // Of Binta's first invoice, 5 000 less 1 400 of returns and 2 200 of payments leaves 1 400.
    // With her 2 400 and Moussa's 5 050 − 900 = 4 150, the late total is 7 950. The oldest was due
    // on 9 February, 34 days before 15 March, so it is over 33 days late but not over 34: the
    // limit itself is excluded.
    const std::pair<Demande, const char*> CAS[] = {
        {{"payeurs", "", fevrier}, "1. Binta — 2 200 FCFA\n2. Moussa — 400 FCFA"},
        {{.intention = "resultat", .champ = "par_mode", .periode = fevrier, .noms = {airtel}},
         "Airtel Money — encaissements de février : 1 500 FCFA."},
        {{.intention = "portefeuilles", .noms = {airtel}}, "Airtel Money : 2 400 FCFA"},
        {{.intention = "liste", .champ = "encaissements", .noms = {airtel}, .mots = {"QUI", "A_PAYE", "TOUJOURS_AINSI"}},
         "jamais payé autrement — Airtel Money : Moussa — Montant : 900 FCFA"},  // Binta paid in cash too
        {{"ca_periode", "par_jour", fevrier},
         "• 28/02/2026 — 400 FCFA TTC\n• 10/02/2026 — 5 050 FCFA TTC\n• 06/02/2026 — -400 FCFA TTC\n• 05/02/2026 — -1 000"},
        {{"ca_periode", "meilleurs_jours", annee},
         "Meilleurs jours de l'année 2026 :\n• 10/02/2026 — 5 050 FCFA TTC\n• 10/01/2026"},
        {{"factures", "petite"}, "du 31/01/2026 : Binta et fils, 2 400 FCFA TTC."},
        {{"top_articles", "moins", annee}, "1. Divers — 50 FCFA"},
        {{"top_clients", "moins", annee}, "1. Moussa — 5 450 FCFA\n2. Binta — 6 000 FCFA"},
        // Due on 9 February, 2 March and 12 March; returns and advances lower the oldest debt of each.
        {{.intention = "creances_echues", .depuis_jours = 33},
         "en retard de plus de 33 jours : 1 400 FCFA, sur 1 facture.\nAvec les retards plus courts : 7 950 FCFA."},
        {{.intention = "creances_echues", .depuis_jours = 34},
         "Aucun retard de plus de 34 jours.\nAvec les retards plus courts : 7 950 FCFA."},
        {{.intention = "fiche_article", .champ = "tarifs", .noms = {riz}}, "• Prix de gros — 850 FCFA TTC (850 FCFA HT)"},
    };
    for (const auto& [demande, attendu] : CAS)
        EXPECT_THAT(dit(demande), HasSubstr(attendu)) << demande.intention << demande.champ;

    // This goes through the whole assistant, from a written question. The qualified name is
    // needed, as the fixture's own demander would be found first. No day is passed here, hence the
    // year in the question.
    const auto jours = assistant::demander(db, "quel jour on a le plus encaissé en février 2026");
    // "That day" means something only through the context of the first answer. The 1 500 of 3
    // February beat the 700 of the 4th and the 400 of the 28th.
    EXPECT_THAT(assistant::demander(db, "combien ce jour-là", jours.contexte).texte, HasSubstr("du 03/02/2026"));
}

// The buying side, payments not yet set against an invoice, and questions about several articles
// taken together.
TEST_P(OutilsAssistant, ce_qui_fut_achete_paye_et_ce_qui_attend) {
    vendre_de_tout();
    piece("FACTURE_ACHAT", "GROS", "2026-02-02", {{{"article_code", "RIZ"}, {"prix_unitaire_ht", 500}}});
    // Pays or receives by the flow given, dates it 3 February and returns its number, so that the
    // payment can be asked for later as a document.
    const auto avance = [&](const reglements_service::Flux& flux, const char* tiers, double montant) {
        const auto numero =
            reglements_service::regler(db, flux, {.tiers_code = tiers, .montant = montant, .mode_code = "AIRTEL"});
        db.execute("UPDATE reglements SET date_reglement = '2026-02-03' WHERE numero = ?", {numero});
        return numero;
    };
    // More than the 6 000 Binta owes, so she has paid 3 000 too much and part of the receipt
    // remains on no invoice.
    const std::string recu = avance(reglements_service::AVANCE, "BINTA", 9000);
    // Less than the 500 owed to this supplier, who is therefore said to have no advance.
    avance(reglements_service::DECAISSEMENT, "GROS", 300);
    // The limit is the same for all clients, yet one alone exceeds it: Moussa owes 5 050, while
    // Binta's payment covers more than her debt.
    db.execute("UPDATE clients SET plafond_credit = 100");
    // The supplier's name is read back because the expected sentences begin with it.
    const std::string gros = db.fetch_scalar("SELECT raison_sociale FROM fournisseurs WHERE code = 'GROS'").texte(),
                      facture =
                          db.fetch_scalar("SELECT numero FROM entetes_documents WHERE type_document = 'FACTURE_ACHAT'").texte();
    // The last entity stands for a group: it has neither id nor code of its own, only the codes of
    // its members. Answers call it "vivres (2 articles)" and compare or add up what is inside,
    // such as LAIT at 200 against RIZ at 1 000.
    const Entite airtel = nomme(Entite::MODE, "modes_paiement", "AIRTEL", "Airtel Money"),
                 fournisseur = nomme(Entite::FOURNISSEUR, "fournisseurs", "GROS", gros),
                 deux{.type = Entite::ARTICLE, .libelle = "vivres", .codes = {"RIZ", "LAIT"}};
    const std::pair<Demande, std::string> CAS[] = {
        {{"articles_achetes", "", fevrier}, "Achats de février : 1, pour 500 FCFA HT."},
        {{"fiche_tiers", "articles", fevrier, {}, {}, {}, {}, false, false, {}, {fournisseur}},
         gros + " — achats de février : 1, pour 500 FCFA HT."},
        {{.intention = "fiche_article", .champ = "achat", .noms = {deux}},
         "vivres (2 articles) — vos fournisseurs depuis le début :\n• " + gros + " — 1, pour 500 FCFA HT, soit 500 FCFA l'unité"},
        {{.intention = "fiche_article", .champ = "prix", .noms = {deux}},
         "vivres (2 articles) :\nLe moins cher : LAIT, 200 FCFA TTC.\nLe plus cher : RIZ, 1 000 FCFA TTC."},
        {{.intention = "fiche_article", .champ = "prix_vendu", .noms = {deux, binta}},
         "La dernière fois le 31/01/2026 : 200 FCFA HT l'unité (LAIT)."},
        {{.intention = "top_clients", .noms = {deux}}, "vivres (2 articles) — acheteurs depuis le début :\n1. Binta"},
        {{.intention = "ventes_par_mois", .periode = fevrier, .noms = {vivres}}, "Vivres — ventes de février : "},
        {{.intention = "paiements_emis", .periode = fevrier, .noms = {airtel}},
         "Airtel Money — Paiements émis de février : 300 FCFA."},
        {{"avances", "clients"}, "Avances et avoirs des clients, encore sur aucune facture : "},
        {{"avances", "trop_percus"}, "Ce que des clients ont payé au-delà de ce qu'ils doivent : "},
        {{.intention = "avances", .champ = "fournisseurs", .noms = {fournisseur}}, " — aucune avance ni avoir."},
        {{.intention = "piece", .numero = recu},
         "Paiement " + recu + " du 03/02/2026 : Binta, 9 000 FCFA, Airtel Money.\nEncore sur"},
        {{"clients_limites", "plafond"}, "Clients au-dessus de leur plafond de crédit : 1.\n• Moussa — "},
        {{"clients_limites", "bloques"}, "Clients bloqués : aucun."},
        {{"depenses", "BROUILLON"}, "Dépenses en brouillon : aucune."},
        {{"factures", "PARTIEL"}, "Factures réglées en partie : aucune."},
        {{"factures", "premiere_due"}, "du 10/01/2026 : Binta, "},
        {{"factures", "devis_ouverts"}, "Devis pas encore transformés : 1, pour 50 000 FCFA TTC."},
        {{"factures", "dernier_devis"}, ", 50 000 FCFA TTC."},
        {{.intention = "piece", .champ = "lignes", .numero = facture}, facture + " : 1 article.\n• RIZ — 1"},
        {{"valeur_stock", "", fevrier}, "Valeur du stock le 28/02/2026 au soir : "},
        {{"valeur_stock", "depots"}, "Valeur du stock : "},
        {{"valeur_stock", "familles"}, "• Vivres — "},
        {{"effectif", "acheteurs", annee}, "Ventes de l'année 2026 : 2 clients."},
        {{.intention = "effectif", .champ = "articles", .noms = {vivres}}, "Vivres — 2 articles."},
        {{.intention = "alertes_stock", .noms = {vivres}}, "Vivres — Aucun article en rupture"},
        {{.intention = "creances", .n = 1}, ", depuis le "},
    };
    for (const auto& [demande, attendu] : CAS)
        EXPECT_THAT(dit(demande), HasSubstr(attendu)) << demande.intention << demande.champ;
}

// Two months compared must each give the same figure, net result, in the same form, and not the
// fuller answer a single month gets.
TEST_P(OutilsAssistant, les_deux_chiffres_compares_sont_ceux_qui_se_disent) {
    vendre_de_tout();
    // The years are written in the question, which is answered without the fixture's date.
    const auto lignes = decouper(assistant::demander(db, "comparer le résultat de janvier 2026 et de février 2026").texte, "\n");
    // ASSERT and not EXPECT: the next checks index into the lines, and must not run on a shorter
    // list.
    ASSERT_EQ(lignes.size(), 3u);  // without the lines beside it, when a month is told alone
    EXPECT_THAT(lignes[0], StartsWith("Résultat net de janvier 2026, "));
    EXPECT_THAT(lignes[1], StartsWith("Résultat net de février 2026, "));
}

// A period of several months comes with a table and a chart, one row for each month begun, latest
// first.
TEST_P(OutilsAssistant, une_longue_periode_vient_mois_par_mois) {
    vendre_de_tout();
    const Reponse r = demander({.intention = "ca_periode", .periode = annee});
    // Stops here if either is missing, since the table is dereferenced just below.
    ASSERT_TRUE(r.tableau && r.graphique);
    // March sold nothing, and April is still to come.
    EXPECT_EQ(r.tableau->lignes.size(), 3u);
    // March is kept with a zero instead of being skipped, though it sold nothing.
    EXPECT_EQ(r.tableau->lignes.front().valeurs, (std::vector<Value>{"2026-03", 0.0}));
    // January's 7 400 and February's 3 650 add up to the total, which stands in the last column.
    EXPECT_EQ(r.tableau->totaux.back().reel(), 11050);
    // Asking for the sum alone removes the table, even over the same period.
    EXPECT_FALSE(demander({.intention = "ca_periode", .periode = annee, .cumul = true}).tableau);
}

// A month or year still running gets its name when the period ends on the test's day. One day
// less, and 1 to 14 March is told by its dates. The current year is left out of a month's name but
// kept for a past one, and two empty bounds mean no limit.
TEST_P(OutilsAssistant, une_periode_se_dit_comme_on_la_dit) {
    const std::tuple<const char*, const char*, const char*> CAS[] = {
        {"2026-03-15", "2026-03-15", "d'aujourd'hui"},
        {"2026-03-14", "2026-03-14", "d'hier"},
        {"2026-03-02", "2026-03-02", "du 02/03/2026"},
        {"2026-03-01", "2026-03-15", "de mars"},
        {"2026-03-01", "2026-03-14", "du 01/03/2026 au 14/03/2026"},
        {"2025-08-01", "2025-08-31", "d'août 2025"},
        {"2025-01-01", "2025-12-31", "de l'année 2025"},
        {"2026-01-01", "2026-03-15", "de l'année 2026"},
        {"", "", "depuis le début"},
    };
    for (const auto& [debut, fin, dite] : CAS) {
        const Demande demande{.periode = indicateurs::Periode{debut, fin}};
        EXPECT_EQ(outils::Appel(db, demande, jour, *demande.periode).de_periode(), dite);
    }
    // On the first of a month, this one-day period is both today and the month so far. Neither
    // "d'aujourd'hui" nor "de mars" is said: the date is given.
    const Demande le_premier{.periode = indicateurs::Periode{"2026-03-01", "2026-03-01"}};
    EXPECT_EQ(outils::Appel(db, le_premier, {2026, 3, 1}, *le_premier.periode).de_periode(), "du 01/03/2026") << "ce mois";
}

// Calls the table builder directly with 150 identical rows, to check what is cut and what still
// covers the whole.
TEST_P(OutilsAssistant, un_long_tableau_est_coupe_et_compte_tout) {
    // The rows hold three keys only, which decides which of the extra columns requested can
    // appear.
    std::vector<Row> rows(150, Row{{"code", "A"}, {"ca_ht", 10.0}, {"stock_reel", 3}});
    const Demande demande{.colonnes = {"stock_reel", "inconnue", "famille"}};
    // Starts from two columns and adds those the question asks for: stock_reel is in the rows and
    // joins them, "inconnue" and "famille" aren't and are dropped without an error, so 3 columns
    // remain.
    const auto t = outils::en_tableau({db, demande, jour, annee}, "Essai", {"code", "ca_ht"}, rows).tableau;
    ASSERT_TRUE(t);
    EXPECT_EQ(t->colonnes.size(), 3u);
    EXPECT_EQ(t->lignes.size(), 100u);
    // The full count is kept beside the 100 rows shown.
    EXPECT_EQ(t->total, 150);
    // Summed over all 150 rows, 150 × 10. Adding only the rows displayed would give 1 000.
    EXPECT_EQ(t->totaux[1].reel(), 1500);
    // The stock column gets a null total, not the 450 that adding it up would give.
    EXPECT_TRUE(t->totaux[2].est_null());
}

// The right to list employees gives access to a name and a mobile number, but not to the salary or
// the town.
TEST_P(OutilsAssistant, qui_liste_les_employes_ne_lit_pas_toute_leur_fiche) {
    creer(EMPLOYES, {{"code", "E1"},
                     {"prenom", "Awa"},
                     {"nom", "Diallo"},
                     {"salaire_base", 312000},
                     {"ville", "Mouila"},
                     {"mobile", "0601"}});
    const Entite awa{Entite::EMPLOYE, db.fetch_scalar("SELECT id FROM employes").entier(), "E1", "Awa Diallo"};
    const Demande base{.intention = "liste", .champ = "employes", .noms = {awa}, .mots = {"SALAIRE_BASE"}},
        adresse{.intention = "fiche_tiers", .champ = "contact", .noms = {awa}};
    // Both answers are first checked before the restricted user signs in, which shows that the
    // data exist and that only the rights remove them afterwards.
    EXPECT_THAT(dit(base), HasSubstr("312"));
    EXPECT_THAT(dit(adresse), HasSubstr("Mouila"));
    role("ACCUEIL", {{"employes", {"LIST"}}, {"clients", {"LIST"}}, {"fournisseurs", {"LIST"}}});
    connecter("moussa", {"ACCUEIL"});
    // The salary is the very subject of this question, so the whole request is refused.
    EXPECT_EQ(demander(base).statut, Statut::REFUS);
    // Here part of the answer is allowed: it is given without the town, instead of being refused.
    EXPECT_THAT(dit(adresse), testing::AllOf(HasSubstr("0601"), testing::Not(HasSubstr("Mouila"))));
}

// Takes rights away in three stages: a role, then a single depot, then a module switched off. Each
// stage stays in force for the next, so the checks can't be reordered.
TEST_P(OutilsAssistant, qui_n_a_pas_le_droit_est_refuse) {
    role("VENDEUR", {{"rapports_ventes", {"LIST"}}, {"articles", {"LIST"}}, {"entetes_documents", {"LIST"}}});
    // The row is kept for its id, which the depot rights need further down.
    const Row vendeur = connecter("moussa", {"VENDEUR"});
    // The seller may rank articles, but the same ranking with a client in noms tells what that
    // client buys, so it is refused like the client's balance.
    const Demande REFUSEES[] = {{"ca_periode"},
                                {"resultat"},
                                {"top_clients"},
                                {"creances"},
                                {"solde_caisse"},
                                {"salaires"},
                                {.intention = "top_articles", .noms = {binta}},
                                {.intention = "fiche_tiers", .champ = "solde", .noms = {binta}}};
    for (const Demande& d : REFUSEES) {
        const Reponse r = demander(d);
        EXPECT_EQ(r.statut, Statut::REFUS) << d.intention;
        // The same sentence for each refusal, which gives no figure and no hint of what was found.
        EXPECT_EQ(r.texte, "Vous n'avez pas les droits nécessaires pour consulter ces données.") << d.intention;
    }
    // The suggested opening questions follow the rights too: only one about how to do something is
    // left.
    EXPECT_EQ(premieres_questions(db), std::vector<std::string>{"comment faire une facture ?"});
    // Both are accepted under the role alone. The refusal of stock alerts further down thus comes
    // from the depot restriction.
    EXPECT_EQ(demander({"top_articles"}).statut, Statut::OK);
    EXPECT_EQ(demander({"alertes_stock"}).statut, Statut::OK);

    // One depot alone: figures of all of them are not his.
    creer(DEPOTS, {{"code", "D2"}, {"libelle", "Dépôt 2"}});
    db.bloc([&] { droits_model::definir_droits_depots(db, vendeur.entier("id"), {{"D2", {"CONSULTATION"}}}); });
    EXPECT_EQ(demander({"alertes_stock"}).statut, Statut::REFUS);
    // A question on one article can be limited to the depots allowed: D2 was just created and
    // holds nothing, hence 0, and the sentence says which depots it covers.
    EXPECT_EQ(dit({.intention = "fiche_article", .champ = "stock", .noms = {riz}}), "Riz — 0 en stock dans vos dépôts.");
    // For several articles the same restriction is told once, at the end of the answer.
    const Entite deux{.type = Entite::ARTICLE, .libelle = "vivres", .codes = {"RIZ", "LAIT"}};
    EXPECT_THAT(dit({.intention = "fiche_article", .champ = "stock", .noms = {deux}}),
                testing::EndsWith("\nDans vos dépôts seulement."));

    // Comes last, because switching the module off also blocks the article ranking that was
    // accepted above.
    option("module_facturation_actif", 0);
    // The reason names the module, so that it isn't taken for a lack of rights.
    EXPECT_THAT(outils::refus(db, "top_articles"), HasSubstr("Facturation"));
    // An empty reason means the tool isn't refused at this level. The depot restriction, which
    // made the same request fail above, isn't part of this check.
    EXPECT_EQ(outils::refus(db, "alertes_stock"), "");
}

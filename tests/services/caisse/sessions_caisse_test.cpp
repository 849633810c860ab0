// Drawers: what they should hold, what was counted, and who may touch them. The carried balance, the wallet and the cash journal
// always tell the same cash.

#include "services/caisse/caisse_de_test.h"
#include "services/caisse/caissiers.h"
#include "services/caisse/mouvement_especes.h"
#include "services/droits/identification.h"
#include "services/droits/mots_de_passe.h"
#include "services/reglements/reglements_service.h"

using namespace sessions_caisse;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class Sessions : public CaisseDeTest {
protected:
    // Reads a single day, today by the database's clock. Tests that move sessions into the past
    // call journal_caisse::lire with their own dates instead.
    journal_caisse::Journal journal() {
        const std::string jour = db.maintenant_serveur().substr(0, 10);
        return journal_caisse::lire(db, caisse, jour, jour);
    }
    /// "TYPE amount" of each line.
    std::vector<std::string> lignes(const journal_caisse::Journal& journal) {
        std::vector<std::string> textes;
        for (const auto& l : journal.lignes) textes.push_back(l.type + " " + nombre_en_texte(l.montant));
        return textes;
    }
    std::int64_t nombre(const char* table) { return db.table(table).count(); }
    // The balance stored on the session when it is counted or closed, unlike tiroir(), which asks
    // what the session should hold.
    double reporte() { return sessions_caisse::lire(db, session).reel("solde_reporte"); }
    /// Moves a whole session into the past.
    void vieillir(const std::string& ouverture, const std::string& cloture) {
        // Moves the dates of the session alone: its movements and gaps keep theirs, so a test that
        // depends on those must date them itself.
        db.update("sessions_caisse", {{"date_ouverture", ouverture}, {"date_cloture", cloture}}, "id = ?", {session});
    }
};
SUR_CHAQUE_MOTEUR(Sessions);

}  // namespace

TEST_P(Sessions, un_manque_compte_une_seule_fois) {
    ouvrir(50000);
    sessions_caisse::enregistrer(db, session, {.montant = 10000, .libelle = "Monnaie"});
    const auto sortie = sessions_caisse::enregistrer(db, session, {.type = SORTIE, .montant = 3000, .libelle = "Taxi"});
    // A correction writes the opposite movement and leaves the first in place: the 3000 taken out
    // comes back as "ENTREE 3000" in the journal below, and the drawer is at 50000 + 10000 - 3000
    // + 3000 = 60000.
    corriger(db, sortie, 3000);
    EXPECT_EQ(tiroir(), 60000);

    // 200 less than expected. The count wins over the expected sum in the carried balance, the
    // wallet and the journal.
    fermer(db, session, {.especes = 59800});
    EXPECT_EQ(reporte(), 59800);
    EXPECT_EQ(especes(), 59800);
    EXPECT_EQ(journal().solde_cloture, 59800);
    rouvrir(db, session);
    // After reopening, the session must again account for 60000, while the register and the wallet
    // stay at the 59800 that was counted. Closing on that same count must then not write the 200 a
    // second time.
    EXPECT_EQ(tiroir(), 60000);
    EXPECT_EQ(contenu(db, caisse), 59800);
    EXPECT_EQ(especes(), 59800);
    cloturer(db, session, {.especes = 59800});
    EXPECT_EQ(reporte(), 59800);
    EXPECT_EQ(especes(), 59800);
    EXPECT_EQ(db.table("reglements").count(), 0) << "nothing is written only to make two sums agree";
    EXPECT_THAT(lignes(journal()), ElementsAre("FONDS 50000", "ENTREE 10000", "SORTIE -3000", "ENTREE 3000", "ECART -200"));
    EXPECT_EQ(journal().solde_cloture, 59800);
    // Opened without an amount, the next session starts from what the last one carried over.
    EXPECT_EQ(sessions_caisse::lire(db, poste_de_vente::ouvrir(db, caisse).entier("id")).reel("solde_ouverture"), 59800);
}

TEST_P(Sessions, le_dernier_comptage_l_emporte) {
    // Each row is a session opened with 1000: the count at the pause, the count at the closing
    // (empty when nobody counted), whether it was reopened in between, then the expected balance
    // and gaps. A gap is measured from the count before it: 800 then 950 gives -200 and +150, that
    // is 1000 - 50 = 950.
    const struct {
        std::optional<double> pause, cloture;
        bool rouverte;
        double reporte;
        std::vector<std::string> ecarts;
    } cas[] = {
        {{}, {}, false, 1000, {}},
        {800, {}, false, 800, {"ECART -200"}},
        {800, 800, false, 800, {"ECART -200"}},
        {800, 950, false, 950, {"ECART -200", "ECART 150"}},
        {800, 1000, false, 1000, {"ECART -200", "ECART 200"}},
        {800, {}, true, 1000, {"ECART -200", "ECART 200"}},  // nobody counted again: the drawer holds what it should
        {800, 1000, true, 1000, {"ECART -200", "ECART 200"}},
        {1000, 700, true, 700, {"ECART -300"}},
    };
    for (const auto& c : cas) {
        SCOPED_TRACE(&c - cas);
        ouvrir(1000);
        fermer(db, session, {.especes = c.pause});
        // Without this step the closing acts on a paused session and, if nothing is counted, keeps
        // the count of the pause. With it, that count no longer stands for the closing.
        if (c.rouverte) rouvrir(db, session);
        cloturer(db, session, {.especes = c.cloture});
        EXPECT_EQ(reporte(), c.reporte);
        auto ecarts = lignes(journal());
        // The float is in the journal as well; the table speaks of gaps alone.
        std::erase_if(ecarts, [](const std::string& l) { return !l.starts_with("ECART"); });
        EXPECT_EQ(ecarts, c.ecarts);
        EXPECT_EQ(journal().solde_cloture, c.reporte);
        EXPECT_EQ(especes(), c.reporte);
        // The next case starts from nothing.
        for (const char* table : {"ecarts_caisse", "z_caisse_pos"}) db.delete_from(table, "1 = 1");
        // Z rows name their session in session_caisse_id, so they are removed before the sessions.
        // With the sessions gone, the next opening carries nothing over and 1000 is a plain float
        // again.
        db.delete_from("sessions_caisse", "1 = 1");
    }
}

TEST_P(Sessions, un_comptage_corrige_l_est_a_son_heure) {
    ouvrir(1000);
    // Three counts but two gaps: 800 is 200 short, the first 1000 finds the 200 again, and the
    // second 1000 confirms it without writing anything.
    for (const double compte : {800, 1000, 1000}) {
        fermer(db, session, {.especes = compte});
        rouvrir(db, session);
    }
    const auto ecarts = db.table("ecarts_caisse").order_by("id").get();
    ASSERT_EQ(ecarts.size(), 2u);
    for (std::size_t i = 0; i < 2; ++i)
        db.update("ecarts_caisse", {{"date_constat", i ? "2026-02-02 12:00:00" : "2026-02-01 12:00:00"}}, "id = ?",
                  {ecarts[i]["id"]});
    vieillir("2026-02-01 08:00:00", "2026-02-05 18:00:00");
    // Each gap weighs from its own date_constat, not from the closing: the first day ends at 1000
    // - 200 = 800, the second gets the 200 back, and the day of the closing changes nothing more.
    const struct {
        const char* jour;
        double solde;
    } cas[] = {{"2026-02-01", 800}, {"2026-02-02", 1000}, {"2026-02-05", 1000}};
    for (const auto& [jour, solde] : cas) EXPECT_EQ(journal_caisse::lire(db, caisse, jour, jour).solde_cloture, solde) << jour;
}

TEST_P(Sessions, le_journal_s_ouvre_sur_ce_que_le_tiroir_tenait) {
    ouvrir(100);
    // Counting 150 in a drawer opened with 100 records a surplus of 50, which the cases below see
    // once this session is closed.
    cloturer(db, session, {.especes = 150});
    vieillir("2026-02-01 08:00:00", "2026-02-20 18:00:00");
    ouvrir(150);
    const auto mouvement = [&](double montant, const char* date) {
        // Written straight into the table, because the test has to choose date_mouvement.
        db.insert("mouvements_caisse", {{"session_caisse_id", session},
                                        {"type_mouvement", ENTREE},
                                        {"montant", montant},
                                        {"libelle", "Vente"},
                                        {"utilisateur_login", "awa"},
                                        {"date_mouvement", date}});
    };
    mouvement(10, "2026-02-27 10:00:00");
    mouvement(5, "2026-03-01 23:59:59");
    cloturer(db, session);
    vieillir("2026-02-25 08:00:00", "2026-03-03 18:00:00");

    // The balance is the one before the day begins. On 10 February the first session is still open
    // at its float of 100; on the 21st it is closed at 150. On 1 March the 10 of February is in,
    // 160, but not the 5 of that same evening, which shows from 2 March: 165.
    const struct {
        const char* date;
        double solde;
    } cas[] = {{"2026-01-31", 0},   {"2026-02-10", 100}, {"2026-02-21", 150},
               {"2026-03-01", 160}, {"2026-03-02", 165}, {"2026-04-01", 165}};
    for (const auto& [date, solde] : cas) EXPECT_EQ(journal_caisse::solde_avant(db, caisse, date), solde) << date;
    // The movement at 23:59:59 still belongs to its day, so the day goes from 160 to 165 and its
    // closing is the opening of the next.
    const auto mars = journal_caisse::lire(db, caisse, "2026-03-01", "2026-03-01");
    EXPECT_EQ(mars.solde_ouverture, 160);
    EXPECT_EQ(mars.total_entrees, 5);
    EXPECT_EQ(mars.solde_cloture, 165);
}

TEST_P(Sessions, un_tiroir_repris_par_quelqu_un_est_a_lui) {
    const caisse_service::MouvementEspeces paiement{.montant = 500, .libelle = "Règlement", .mode_paiement = "ESP"};
    // With no session open, the first payment creates an automatic one and leaves it closed. The
    // second reopens that same session rather than adding another, hence "FERMEE 1 1" below:
    // closed, automatic, reopened once.
    for (int fois = 0; fois < 2; ++fois) db.bloc([&] { caisse_service::mouvement_auto_especes(db, paiement); });
    const auto etat = [&] {
        const Row s = db.table("sessions_caisse").order_by("id", "DESC").first().value();
        return s.texte("statut") + " " + s.texte("ouverture_automatique") + " " + s.texte("nb_reouvertures");
    };
    EXPECT_EQ(etat(), "FERMEE 1 1");
    db.insert("utilisateurs", {{"login", "patron"}});
    db.execute("UPDATE sessions_caisse SET caissier_login = 'patron'");  // who paid
    // The two payments of 500 left 1000 in the drawer. The person who takes it over counts 990 and
    // gets a session of his own, neither automatic nor reopened, under his own login instead of
    // patron's.
    ouvrir(990);                                                         // counted in the drawer
    EXPECT_EQ(etat(), "OUVERTE 0 0");
    EXPECT_EQ(sessions_caisse::lire(db, session).texte("caissier_login"), rbac().current_login());
    EXPECT_EQ(tiroir(), 990);
    const auto x = rapport_caisse::rapport(db, session);
    // His session starts from the 1000 that was expected and shows the missing 10 as an opening
    // gap. The two payments stay with the automatic session, so they do not appear among his other
    // movements.
    EXPECT_EQ(x.fond_de_caisse, 1000);
    EXPECT_EQ(x.ecart_ouverture, -10);
    EXPECT_EQ(x.autres_mouvements(), 0);
    EXPECT_THAT(lignes(journal()), testing::UnorderedElementsAre("ENTREE 500", "ENTREE 500", "ECART -10"));
    EXPECT_EQ(db.table("sessions_caisse").where("statut", "=", CLOTUREE).count(), 1) << "what moved before him is not his";
}

// A sheet of paper beside the program: whatever changes the drawer changes the cash of the company, and nothing else does.
TEST_P(Sessions, les_especes_sont_une_seule_somme) {
    // Compares four readings with a figure kept by hand: the register's content, the cash wallet,
    // the cash that no drawer accounts for, which must be zero, and the closing balance of today's
    // journal.
    const auto verifier = [&](double papier, const char* moment) {
        SCOPED_TRACE(moment);
        EXPECT_EQ(contenu(db, caisse), papier);
        EXPECT_EQ(especes(), papier);
        EXPECT_EQ(tresorerie_service::hors_tiroirs(db), 0);
        EXPECT_EQ(journal().solde_cloture, papier);
    };
    ouvrir(50000);
    verifier(50000, "the float");
    const auto erreur = sessions_caisse::enregistrer(db, session, {.montant = 100000, .libelle = "Monnaie"});
    // The second figure is the amount to take back, not the right amount: 100000 was typed for
    // 10000, so 90000 is undone and 50000 + 10000 = 60000 remains.
    corriger(db, erreur, 90000);
    verifier(60000, "a mistake that was corrected");
    sessions_caisse::enregistrer(db, session, {.type = SORTIE, .montant = 10000, .libelle = "Taxi"});
    verifier(50000, "a taxi");
    cloturer(db, session, {.especes = 50000});
    // The register was closed on 50000. Opening on less is a gap of type OUVERTURE and not a
    // smaller float, and the wallet loses the 30000 at once.
    ouvrir(20000);
    verifier(20000, "30,000 missing in the morning");
    const Row ecart = db.table("ecarts_caisse").first().value();
    EXPECT_EQ(ecart.texte("type_ecart") + " " + ecart.texte("ecart"), "OUVERTURE -30000");
    // The later payment is added to the 19000 counted at the pause, not to the 20000 expected
    // before it: 19000 + 500 = 19500.
    fermer(db, session, {.especes = 19000});
    db.bloc(
        [&] { caisse_service::mouvement_auto_especes(db, {.montant = 500, .libelle = "Règlement", .mode_paiement = "ESP"}); });
    EXPECT_EQ(contenu(db, caisse), 19500) << "a paused drawer follows";
}

TEST_P(Sessions, ce_qu_on_retrouve_n_a_jamais_manque) {
    ouvrir(698441);
    // Leaves a gap of 87000 - 698441 = -611441, which is enough to raise the notice about cash
    // gaps.
    cloturer(db, session, {.especes = 87000});  // a digit less
    EXPECT_THAT(rapport_caisse::avis(db), ElementsAre(HasSubstr("Écarts de caisse")));
    db.bloc([&] { caisse_service::mouvement_auto_especes(db, {.montant = 500, .libelle = "Nuit", .mode_paiement = "ESP"}); });
    // The register holds 87000 + 500 = 87500 and 700941 is counted, 613441 more. The surplus first
    // makes up for the 611441 recorded as missing; the 2000 left over is new float. The starting
    // fund is therefore 87500 + 2000 = 89500, and the two gaps cancel out in the notices.
    ouvrir(698441 + 500 + 2000);  // and some change that the owner brought
    EXPECT_THAT(rapport_caisse::avis(db), testing::IsEmpty());
    const auto x = rapport_caisse::rapport(db, session);
    EXPECT_EQ(x.ecart_ouverture, 611441);
    EXPECT_EQ(x.fond_de_caisse, 89500);
    EXPECT_EQ(x.autres_mouvements(), 0);
    EXPECT_THAT(lignes(journal()),
                testing::UnorderedElementsAre("FONDS 698441", "ECART -611441", "ENTREE 500", "ECART 611441", "FONDS 2000"));
    EXPECT_EQ(tiroir(), 700941);
    EXPECT_EQ(journal().solde_cloture, 700941);
    cloturer(db, session, {.especes = 700941});
    // The automatic session of the night takes no Z number, so the numbering goes from 1 straight
    // to 2.
    EXPECT_EQ(rapport_caisse::rapport(db, session).numero_z, 2) << "nobody held the one of the night";
    // One more than was carried over. With no shortage left to make up for, the surplus is not
    // recorded as a gap.
    ouvrir(700942);
    EXPECT_EQ(rapport_caisse::rapport(db, session).ecart_ouverture, 0) << "nothing was missing any more";
}

TEST_P(Sessions, ce_qui_bouge_pendant_le_comptage_n_accuse_personne) {
    ouvrir(50000);
    for (const bool en_pause : {false, true}) {
        // The expected sum is read before the payment comes in, as by someone who counts while
        // sales go on. Passing it along with the count lets the closing notice that it has changed
        // since, and throw instead of writing a gap of 413.
        const double vu = attendu(db, sessions_caisse::lire(db, session));
        const Comptage comptage{.especes = vu, .attendu = vu};
        db.bloc(
            [&] { caisse_service::mouvement_auto_especes(db, {.montant = 413, .libelle = "Vente", .mode_paiement = "ESP"}); });
        EXPECT_THROW(cloturer(db, session, comptage), ComptagePerime);
        // Pausing is tried on the first round alone, since a paused session cannot be paused
        // again. The count is then redone at 50413, and the second round checks that a payment
        // arriving during the pause makes a closing count just as stale.
        if (!en_pause) {
            EXPECT_THROW(fermer(db, session, comptage), ComptagePerime);
            fermer(db, session, {.especes = vu + 413, .attendu = vu + 413});
        }
    }
    // 50000 plus two payments of 413. The refused attempts must not have left a gap behind.
    cloturer(db, session, {.especes = 50826, .attendu = 50826});
    EXPECT_EQ(nombre("ecarts_caisse"), 0);
}

TEST_P(Sessions, un_mouvement_suit_ce_qui_l_a_ecrit) {
    article("RIZ", 1000, 10);
    ouvrir(1000);
    vendre({{"RIZ"}});
    const auto reglement = reglements_service::regler(db, reglements_service::AVANCE,
                                                      {.tiers_code = "COMPTOIR", .montant = 700, .mode_code = "ESP"});
    const auto main = sessions_caisse::enregistrer(db, session, {.montant = 100, .libelle = "Monnaie"});
    // In the order in which the movements were written: the ticket first, then the advance. What a
    // document wrote is undone by cancelling that document; the entry made by hand comes third and
    // is the one that corriger accepts.
    const char* raisons[] = {"annulez ce ticket", "annulez ce règlement"};
    const auto mouvements = db.table("mouvements_caisse").order_by("id").get();
    for (std::size_t i = 0; i < 2; ++i)
        EXPECT_THAT(refus([&] { corriger(db, mouvements[i].entier("id"), 10); }), HasSubstr(raisons[i]));
    corriger(db, main, 100);

    // What is given back has to be there.
    sessions_caisse::enregistrer(db, session, {.type = SORTIE, .montant = tiroir(), .libelle = "Banque"});
    const auto ticket = db.fetch_scalar("SELECT id FROM tickets_pos").entier();
    // Names the one refusal that the caller chooses to override. The same cancellations are first
    // tried without it and must fail, since the drawer has just been emptied.
    const Accord quand_meme{.malgre = {RefusDocument::SOLDE_INSUFFISANT}};
    EXPECT_THAT(refus([&] { tickets_service::annuler(db, ticket, "Erreur"); }), HasSubstr("Il n'y a que 0"));
    EXPECT_THAT(refus([&] { reglements_service::annuler(db, reglement, "Erreur"); }), HasSubstr("Il n'y a que 0"));
    tickets_service::annuler(db, ticket, "Erreur", quand_meme);
    reglements_service::annuler(db, reglement, "Erreur", nullptr, quand_meme);
    // Once agreed to, giving back cash that is not there takes the drawer below zero, and the
    // wallet follows to the same negative sum.
    EXPECT_LT(tiroir(), 0);
    EXPECT_EQ(especes(), tiroir());
}

TEST_P(Sessions, close_d_ailleurs_la_caisse_attend_qu_on_la_compte) {
    article("RIZ", 1000, 10);
    ouvrir(5000);
    tickets_attente::mettre(db, {.session_id = session, .panier = {{"RIZ"}}, .libelle = "Madame Sow"});
    // Closes although a basket is still on hold, and keeps that basket for the session that
    // follows.
    cloturer(db, session, {.especes = 5000, .garder_les_attentes = true});
    // Prepares a session that carries the 5000 without anybody having counted it. The next opening
    // does, at 4900: it makes another session with a gap of -100, where the basket put on hold
    // earlier is found again.
    const Row suivante = preparer_suivante(db, caisse);
    EXPECT_TRUE(est_automatique(suivante));
    EXPECT_EQ(suivante.reel("solde_ouverture"), 5000);
    ouvrir(4900);
    EXPECT_NE(session, suivante.entier("id"));
    EXPECT_EQ(rapport_caisse::rapport(db, session).ecart_ouverture, -100);
    ASSERT_EQ(tickets_attente::nombre(db, session), 1);

    // Sold from a phone before anybody stood at the till.
    cloturer(db, session, {.especes = 4900});
    // Opened without an amount, so the session still waits for its count even after a sale. The
    // first opening that gives one settles it, here 50 short; the 9 given afterwards is ignored.
    ouvrir();
    vendre({{"RIZ"}});
    const double attendu = tiroir();
    ouvrir(attendu - 50);
    ouvrir(9);  // it was counted
    EXPECT_EQ(tiroir(), attendu - 50);
    EXPECT_EQ(especes(), attendu - 50);
    EXPECT_EQ(rapport_caisse::rapport(db, session).ecart_ouverture, -50);
    EXPECT_EQ(journal().solde_cloture, attendu - 50);
    // Takes out what exceeds 4900, so that the refusal below has a known sum to name: a register
    // that still holds money cannot be deactivated.
    sessions_caisse::enregistrer(db, session, {.type = SORTIE, .montant = tiroir() - 4900, .libelle = "Banque"});
    tickets_attente::mettre(db, {.session_id = session, .panier = {{"RIZ"}}, .libelle = "Madame Sow"});
    EXPECT_EQ(tickets_attente::lister(db, session).front().libelle, "Madame Sow");
    BaseModel fiche = modeles::par_cle(db, CAISSES, caisse).value();
    EXPECT_FALSE(fiche.mettre("est_actif", 0).save());
    EXPECT_THAT(en_texte(fiche.errors()), HasSubstr("Il reste 4 900 dans cette caisse"));
}

// An older version wrote contributions beside floats and entries by hand: its figures stay, and what follows joins them.
TEST_P(Sessions, une_ancienne_base_garde_ses_figures) {
    ouvrir(20000);
    sessions_caisse::enregistrer(db, session, {.type = SORTIE, .montant = 5000, .libelle = "Taxi"});
    // Leaves the session without its stored expected balance, as an old base would have it.
    db.update("sessions_caisse", {{"solde_attendu", nullptr}}, "id = ?", {session});
    // Recorded as CHQ first so that it does not enter the drawer, then switched to ESP by the
    // update: the wallet now counts cash that no drawer holds. The drawer itself is at 20000 -
    // 5000 = 15000, and the rest of the wallet is outside.
    tresorerie_service::apport(db, "CHQ", 162095);
    db.execute("UPDATE reglements SET mode_paiement_code = 'ESP'");
    const double avant = especes();
    EXPECT_EQ(tresorerie_service::hors_tiroirs(db), avant - 15000);
    EXPECT_THAT(rapport_caisse::avis(db), ElementsAre(HasSubstr("hors des tiroirs")));
    cloturer(db, session, {.especes = 15000});
    // 1000 less than was carried over. The wallet drops by that 1000 alone, and the old sum
    // outside the drawers is left as it was.
    ouvrir(14000);
    EXPECT_EQ(especes(), avant - 1000);
    EXPECT_THAT(rapport_caisse::avis(db), ElementsAre(HasSubstr("Écarts de caisse"))) << "said once";
    // Withdrawing exactly the sum outside the drawers brings the wallet down to the drawer's 14000
    // without touching the drawer.
    tresorerie_service::retrait(db, "ESP", tresorerie_service::hors_tiroirs(db));  // it was never there
    EXPECT_EQ(especes(), 14000);
    EXPECT_EQ(tiroir(), 14000);
}

TEST_P(Sessions, ce_qui_est_refuse_le_dit) {
    const auto desactivee = creer(CAISSES, {{"code", "C2"}, {"libelle", "Réserve"}, {"est_actif", 0}}).cle().entier();
    ouvrir(100);
    const std::string numero = sessions_caisse::lire(db, session).texte("numero");
    EXPECT_EQ(refus([&] { sessions_caisse::ouvrir(db, 9999); }), "Caisse introuvable.");
    EXPECT_EQ(refus([&] { sessions_caisse::ouvrir(db, desactivee); }), "La caisse « Réserve » est désactivée.");
    EXPECT_THAT(refus([&] { sessions_caisse::ouvrir(db, caisse); }),
                HasSubstr("Une session est déjà active sur la caisse « Comptoir »"));
    // Above zero, yet less than a cent: it is refused as a movement.
    EXPECT_THAT(refus([&] { sessions_caisse::enregistrer(db, session, {.montant = 0.004, .libelle = "Rien"}); }),
                HasSubstr("Mouvement invalide : "));
    // An entry made by hand may exceed what the drawer holds, 100 - 500 = -400, whereas cancelling
    // a ticket or a payment needs an agreement for that.
    sessions_caisse::enregistrer(db, session, {.type = SORTIE, .montant = 500, .libelle = "Banque"});
    EXPECT_EQ(tiroir(), -400);
    EXPECT_EQ(refus([&] { rouvrir(db, session); }), "Seule une session fermée peut être rouverte (statut actuel : OUVERTE).");
    fermer(db, session);
    EXPECT_EQ(
        refus([&] { sessions_caisse::enregistrer(db, session, {.montant = 1, .libelle = "Tard"}); }),
        "Impossible d'enregistrer un mouvement : la session de caisse « " + numero + " » n'est pas ouverte (statut FERMEE).");
    EXPECT_EQ(refus([&] { fermer(db, session); }), "Seule une session ouverte peut être fermée (statut actuel : FERMEE).");
    cloturer(db, session);
    EXPECT_EQ(refus([&] { cloturer(db, session); }), "Cette session est déjà clôturée (statut : CLOTUREE).");
    // The right to make tickets is not enough to open a register: issa has it but was not assigned
    // to this one.
    role("VENTE", {{"tickets_pos", {"CREATE"}}});
    connecter("issa", {"VENTE"});
    EXPECT_EQ(refus([&] { sessions_caisse::ouvrir(db, caisse); }), "Vous n'êtes pas affecté à la caisse « Comptoir ».");
}

TEST_P(Sessions, un_autre_caissier_dit_qui_il_est) {
    const auto issa = utilisateur("issa").entier("id"), lea = utilisateur("lea").entier("id");
    utilisateur("moussa");
    caissiers::affecter(db, caisse, {issa, lea});
    db.update("utilisateurs", {{"mot_de_passe_hash", hash_password("secret")}}, "id = ?", {issa});
    db.update("utilisateurs", {{"est_bloque", 1}}, "id = ?", {lea});
    std::vector<std::string> possibles;
    for (const auto& u : caissiers::possibles(db, caisse)) possibles.push_back(u.login);
    // moussa is left out because he is not assigned, and lea because she is blocked, although she
    // is. awa is the one logged in and is offered without having been assigned.
    EXPECT_THAT(possibles, ElementsAre("awa", "issa"));

    // With no name given, the answer is the user already logged in, and no password is asked.
    EXPECT_EQ(caissiers::verifier(db, caisse), "awa");
    EXPECT_EQ(caissiers::verifier(db, caisse, "issa", "secret"), "issa");
    EXPECT_EQ(refus([&] { caissiers::verifier(db, caisse, "issa"); }), "Mot de passe de « issa » incorrect.");
    EXPECT_THAT(refus([&] { caissiers::verifier(db, caisse, "moussa", "secret"); }),
                HasSubstr("n'est pas un caissier de cette caisse"));
    EXPECT_THAT(refus([&] { caissiers::verifier(db, caisse, "lea", "secret"); }), HasSubstr("Ce compte est bloqué"));
    // Wrong passwords typed here end up blocking the account, after which the right one is refused
    // as well.
    for (int i = 0; i < identification::TENTATIVES_MAX; ++i)  // they count as at the login
        EXPECT_NE(refus([&] { caissiers::verifier(db, caisse, "issa", "essai"); }), "");
    EXPECT_THAT(refus([&] { caissiers::verifier(db, caisse, "issa", "secret"); }), HasSubstr("Ce compte est bloqué"));
    db.update("utilisateurs", {{"est_bloque", 0}}, "id = ?", {issa});
    // With this option off, the name of an assigned cashier is enough. The account had to be
    // unblocked first, since the attempts above had blocked it.
    option("pos_mdp_caissier", 0);
    EXPECT_EQ(caissiers::verifier(db, caisse, "issa"), "issa");

    session = poste_de_vente::ouvrir(db, caisse, {.caissier_login = "issa"}).entier("id");
    fermer(db, session);
    // A paused session still belongs to whoever opened it: taking it up again as awa leaves issa
    // as its cashier.
    EXPECT_EQ(poste_de_vente::ouvrir(db, caisse, {.fond = 9, .caissier_login = "awa"}).texte("caissier_login"), "issa");
}

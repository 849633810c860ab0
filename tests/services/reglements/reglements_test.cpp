// Payments, what they settle, wallets and expenses: money that is never counted twice.

#include "base/dates.h"
#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/dettes.h"
#include "modules/reglements_model.h"
#include "services/assistant/assistant.h"
#include "services/documents/documents_service.h"
#include "services/documents/pieces_de_test.h"
#include "services/documents/plusieurs_postes.h"
#include "services/rapports/indicateurs_echeances.h"
#include "services/rapports/pieces_rapports.h"
#include "services/reglements/depenses_service.h"
#include "services/reglements/reglements_service.h"
#include "services/reglements/tresorerie_service.h"
#include "services/tiers/envoi_service.h"

#include <thread>

using namespace reglements_service;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

// Common ground for the three groups of tests below. With zero decimals for amounts, 1500.4 is
// handled as 1500, and the default register CAI-01 is the drawer that tiroir() reads.
class ReglementsDeTest : public PiecesDeTest {
protected:
    ReglementsDeTest() {
        creer(PARAMETRES_SOCIETE, {{"raison_sociale", "Chez Awa"}, {"nb_decimales_montant", 0}});
        creer(CAISSES, {{"code", "CAI-01"}, {"libelle", "Comptoir"}, {"est_par_defaut", 1}});
    }

    /// A validated invoice of Binta, or from the wholesaler, that owes this much.
    std::string facture(double montant, const char* jour = "2026-03-01", const char* type = "FACTURE_VENTE") {
        // The document is saved normally, then its header is overwritten so that date, total,
        // remainder and status are exactly those asked for. The amount goes in unrounded, and some
        // tests rely on it: 2357.64 is stored as such.
        const std::string numero = enregistrer(type, {{{"designation", "Divers"}, {"prix_unitaire_ht", montant}}});
        db.update("entetes_documents",
                  {{"date_document", jour}, {"total_ttc", montant}, {"montant_restant", montant}, {"statut", "VALIDE"}},
                  "numero = ?", {numero});
        return numero;
    }
    /// "STATUT paid/remaining" of an invoice, "STATUT applied/available" of a payment.
    std::string etat(const std::string& numero) {
        // Payments are looked up first, and a number not found there is taken for a document.
        if (const auto r = db.table("reglements").where("numero", "=", numero).first())
            return r->texte("statut") + " " + nombre_en_texte(r->reel("montant_applique")) + "/" +
                   nombre_en_texte(r->reel("montant_disponible"));
        const Row f = entete(numero);
        return f.texte("statut") + " " + nombre_en_texte(f.reel("montant_regle")) + "/" +
               nombre_en_texte(f.reel("montant_restant"));
    }
    /// The drawer's movements since the last call: "+500 Règlement …".
    std::vector<std::string> tiroir() {
        std::vector<std::string> textes;
        for (const Row& m : db.table("mouvements_caisse").where("id", ">", vu_).order_by("id").get()) {
            textes.push_back((m.texte("type_mouvement") == "ENTREE" ? "+" : "-") + nombre_en_texte(m.reel("montant")) + " " +
                             m.texte("libelle"));
            // Remembers the last movement read. A bare tiroir() call in a test therefore discards
            // what the preparation wrote, and the next call shows just what followed.
            vu_ = m.entier("id");
        }
        return textes;
    }
    // Returns an empty string when the action is accepted, otherwise "CODE status : message [field
    // reason]". Errors of another type are not caught, so they fail the test instead of passing
    // for a refusal.
    template <typename Fonction>
    std::string refus(Fonction&& fonction) {
        try {
            fonction();
        } catch (const ErreurMetier& e) {
            std::string texte = std::string(e.code()) + " " + std::to_string(e.statut()) + " : " + e.what();
            for (const auto& [champ, raison] : e.champs) texte += " [" + champ + " " + raison + "]";
            return texte;
        }
        return "";
    }

private:
    // Starts at zero, below the first id, so the first tiroir() call returns everything written so
    // far.
    std::int64_t vu_ = 0;
};

// The derived fixtures add nothing. They give each subject its own suite name while sharing the
// helpers.
class Paiements : public ReglementsDeTest {};
SUR_CHAQUE_MOTEUR(Paiements);
class Portefeuilles : public ReglementsDeTest {};
SUR_CHAQUE_MOTEUR(Portefeuilles);
class Depenses : public ReglementsDeTest {};
SUR_CHAQUE_MOTEUR(Depenses);

}  // namespace

// Payments -------------------------------------------------------------------------------------------------------------

TEST_P(Paiements, les_plus_anciennes_d_abord_et_le_reste_est_disponible) {
    // The invoices are created out of date order, so the result shows that the date decides, and
    // that on the same day the one entered first is served first.
    const std::string recente = facture(800, "2026-03-02"), ancienne = facture(1000, "2026-03-01"),
                      suivante = facture(500, "2026-03-02");
    // 1500.4 becomes 1500 and the spaces around the code are ignored. The oldest invoice takes
    // 1000, the next takes the 500 left of its 800, and the third gets nothing.
    const std::string premier = regler(db, ENCAISSEMENT, {.tiers_code = " BINTA ", .montant = 1500.4, .mode_code = "ESP"});
    EXPECT_EQ(etat(ancienne), "REGLE 1000/0");
    EXPECT_EQ(etat(recente), "PARTIEL 500/300");
    EXPECT_EQ(etat(suivante), "VALIDE 0/500");
    EXPECT_EQ(etat(premier), "AFFECTE 1500/0");
    EXPECT_THAT(tiroir(), ElementsAre("+1500 Règlement " + premier));

    // 1000 covers the 300 and the 500 still due, which leaves 200 available. This mode is not
    // cash, so the drawer shows no movement.
    const std::string second = regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = 1000, .mode_code = "AIRTEL"});
    EXPECT_EQ(etat(second), "PARTIELLEMENT_AFFECTE 800/200");
    EXPECT_THAT(tiroir(), IsEmpty());
    // No invoice is due any more, so new money waits in full. A refund, two lines down, counts as
    // wholly applied instead.
    EXPECT_EQ(etat(regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = 50, .mode_code = "CHQ"})), "EN_ATTENTE 0/50");
    EXPECT_EQ(etat(regler(db, AVANCE, {.tiers_code = "BINTA", .montant = 50, .mode_code = "CHQ"})), "EN_ATTENTE 0/50");
    EXPECT_EQ(etat(regler(db, REMBOURSEMENT, {.tiers_code = "BINTA", .montant = 50, .mode_code = "CHQ"})), "AFFECTE 50/0");
    verifier_la_base();
}

TEST_P(Paiements, qui_paie_ce_qu_on_lui_dit_ne_doit_plus_rien) {
    const Value binta = tiers(db, "CLIENT", "BINTA")["id"];
    for (int i = 0; i < 10; ++i) facture(2357.64), facture(3536.46);  // in francs
    const double du = dettes::de(db, tiers_model::CLIENT, binta).montant;
    // Each invoice is rounded before the sum: 2358 + 3536 = 5894, ten times over gives 58940.
    // Rounding the raw total instead would give 58941, and the client would still owe 1 after
    // paying what was announced.
    EXPECT_EQ(du, 10 * (2358 + 3536));
    const std::string paiement = regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = du, .mode_code = "CHQ"});
    EXPECT_EQ(dettes::de(db, tiers_model::CLIENT, binta).montant, 0);

    // An advance gives each invoice as much as the books do.
    annuler(db, paiement, "Erreur");
    regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = du + 100, .mode_code = "CHQ"});
    // A negative debt is credit in the client's favour: all invoices are settled and the extra 100
    // remains.
    EXPECT_EQ(dettes::de(db, tiers_model::CLIENT, binta).montant, -100);
}

TEST_P(Paiements, une_facture_nommee_ne_prend_que_ce_qu_elle_doit) {
    // The half falls to 1192, not 1193, for both the invoice and the payment. If the two sides
    // rounded differently, paying the exact amount would be refused or would leave a remainder.
    const std::string f = facture(1192.5);
    const Demande tout{.tiers_code = "BINTA", .montant = 1192.5, .mode_code = "ESP", .facture_numero = f};
    Demande trop = tout;
    trop.montant = 1234567;
    // With a named invoice, an excess is refused outright instead of being kept as available
    // credit, and the message states the rounded amount due.
    EXPECT_EQ(refus([&] { regler(db, ENCAISSEMENT, trop); }),
              "SAISIE 400 : Il ne reste que 1\u202F192 à payer sur cette vente. [montant trop]");
    EXPECT_EQ(etat(regler(db, ENCAISSEMENT, tout)), "AFFECTE 1192/0");
    EXPECT_EQ(etat(f), "REGLE 1192/0");
    EXPECT_EQ(refus([&] { regler(db, ENCAISSEMENT, tout); }), "REFUS_METIER 422 : La facture " + f + " ne doit plus rien.");
}

TEST_P(Paiements, ce_qui_est_refuse_n_ecrit_rien_et_ne_prend_pas_de_numero) {
    facture(1000);
    // Two days ahead, so the date is still in the future if midnight passes while the test runs.
    const std::string demain = Date::aujourdhui().plus_jours(2).texte();
    // The positional fields of Demande are client, amount, wallet, invoice, note, reference and
    // day. Each row spoils one of them, so the refusal can come from that field alone.
    const struct {
        Demande demande;
        const char* refus;
    } cas[] = {
        {{"X", 1, "ESP"}, "INTROUVABLE 404 : Client introuvable."},
        {{"BINTA", 1, "X"}, "SAISIE 400 : Portefeuille introuvable. [mode_code inconnu]"},
        {{"BINTA", 1, "AUCUN"}, "SAISIE 400 : Portefeuille introuvable. [mode_code inconnu]"},  // not in use
        {{"BINTA", 0.4, "ESP"}, "SAISIE 400 : Le montant doit être supérieur à zéro. [montant positif]"},
        {{"BINTA", INFINITY, "ESP"}, "SAISIE 400 : Le montant doit être supérieur à zéro. [montant positif]"},
        {{"BINTA", 1, "ESP", "", std::string(2001, 'n')}, "SAISIE 400 : La note est trop longue. [note long]"},
        {{"BINTA", 1, "ESP", "", "", std::string(101, 'r')}, "SAISIE 400 : La référence est trop longue. [reference long]"},
        {{"BINTA", 1, "ESP", "", "", "", demain}, "SAISIE 400 : Un paiement ne se saisit pas à une date future. [date future]"},
    };
    for (const auto& c : cas) EXPECT_EQ(refus([&] { regler(db, ENCAISSEMENT, c.demande); }), c.refus);
    // An advance is by nature tied to no invoice, so naming one is refused before the invoice
    // itself matters.
    EXPECT_THAT(
        refus([&] { regler(db, AVANCE, {.tiers_code = "BINTA", .montant = 1, .mode_code = "ESP", .facture_numero = "F"}); }),
        StartsWith("REFUS_METIER 422"));
    connecter("issa");
    EXPECT_EQ(refus([&] { regler(db, ENCAISSEMENT, {"BINTA", 1, "ESP"}); }),
              "DROIT_REFUSE 403 : Vous n'avez pas le droit de faire cela.");
    // None of the attempts left a row, and the first accepted payment then gets number 000001: a
    // refusal must not use up a number, or the sequence would have holes.
    EXPECT_EQ(db.table("reglements").count(), 0);
    rbac().login(db, *db.table("utilisateurs").where("login", "=", "awa").first(), Canal::POSTE);
    EXPECT_THAT(regler(db, ENCAISSEMENT, {"BINTA", 1, "ESP"}), testing::EndsWith("000001"));
}

TEST_P(Paiements, un_cheque_refuse_rend_la_dette) {
    const std::string a = facture(1000, "2026-03-01"), b = facture(500, "2026-03-02");
    regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = 200, .mode_code = "CHQ", .facture_numero = b});
    // With 200 already paid on b, the cheque covers 1000 on a and the last 300 on b.
    const std::string cheque = regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = 1300, .mode_code = "CHQ"});
    EXPECT_EQ(etat(b), "REGLE 500/0");

    EXPECT_EQ(refus([&] { annuler(db, cheque, " "); }), "SAISIE 400 : Indiquez le motif de l'annulation. [motif requis]");
    // The optional last argument restricts the cancellation to one kind of payment. A customer
    // payment sought among supplier payments is reported as not found.
    EXPECT_EQ(refus([&] { annuler(db, cheque, "Erreur", &DECAISSEMENT); }), "INTROUVABLE 404 : Paiement introuvable.");
    // Cancelling takes back just what this cheque had settled: a owes its 1000 again, while b
    // keeps the 200 from the other payment and owes 300.
    annuler(db, cheque, "Sans provision");
    EXPECT_EQ(etat(a), "VALIDE 0/1000");
    EXPECT_EQ(etat(b), "PARTIEL 200/300");
    EXPECT_EQ(etat(cheque), "ANNULE 0/0");
    // The reason, the time and the user are appended to the existing note, which stays in front.
    EXPECT_THAT(db.table("reglements").where("numero", "=", cheque).first()->texte("notes"),
                testing::MatchesRegex("Paiement de Binta\nAnnulé le .* par awa : Sans provision"));
    EXPECT_EQ(refus([&] { annuler(db, cheque, "Encore"); }), "CONFLIT 409 : Le paiement " + cheque + " est déjà annulé.");
    EXPECT_THAT(tiroir(), IsEmpty());

    // Cash goes back the way it came.
    tresorerie_service::apport(db, "ESP", 70);
    tiroir();
    const std::string achat = regler(db, DECAISSEMENT, {.tiers_code = "GROS", .montant = 70, .mode_code = "ESP"});
    annuler(db, achat, "Doublon");
    // A cancelled cash payment gets an opposite movement. The original one stays in the history.
    EXPECT_THAT(tiroir(), ElementsAre("-70 Règlement " + achat, "+70 Annulation du règlement " + achat));
    verifier_la_base();
}

TEST_P(Paiements, ce_qui_depasse_la_facture_reste_disponible) {
    const std::string f = facture(1000);
    const ActeLibre acte;
    // ecrire records the payment without settling anything, so the plan given to appliquer below
    // decides alone where the money goes.
    ecrire(db, {{"numero", "R1"}, {"type_reglement", "ENCAISSEMENT_CLIENT"}, {"mode_paiement_code", "CHQ"}, {"montant", 1500}});
    // The plan asks for 1500 but the invoice owes 1000. appliquer caps the amount, returns what it
    // really applied and leaves 500 available on the payment.
    EXPECT_EQ(db.bloc([&] { return affectation_service::appliquer(db, "R1", {{{.numero = f}, 1500}}); }), 1000);
    EXPECT_EQ(etat(f), "REGLE 1000/0");
    EXPECT_EQ(etat("R1"), "PARTIELLEMENT_AFFECTE 1000/500");
    annuler(db, "R1", "Trop perçu");
    EXPECT_EQ(etat(f), "VALIDE 0/1000");
}

TEST_P(Paiements, deux_postes_affectent_un_paiement_une_seule_fois) {
    // Taken before the invoices exist, so the full 1000 is still available when both stations try
    // to use it.
    const std::string reglement = regler(db, AVANCE, {.tiers_code = "BINTA", .montant = 1000, .mode_code = "CHQ"});
    const std::string a = facture(1000, "2026-03-01"), b = facture(1000, "2026-03-02");
    const auto autre = base.ouvrir();
    std::string refuse[2];
    // Each station tries to place the whole 1000 on a different invoice. The refusal is kept as
    // text, because an exception leaving a thread would end the program.
    const auto affecter = [&](DatabaseWorker& poste, const std::string& piece, std::string& motif) {
        try {
            const ActeLibre acte;
            affectation_service::appliquer(poste, reglement, {{{.numero = piece}, 1000}});
        } catch (const std::exception& e) {
            motif = e.what();
        }
    };
    // rbac() is called in the capture, so it runs on the main thread before the new one starts.
    // The second thread then opens its own sub-session from that object.
    std::thread second([&, &awa = rbac()] {
        const SousSession pour(awa);
        affecter(*autre, b, refuse[1]);
    });
    affecter(db, a, refuse[0]);
    second.join();
    // The two flags must differ: exactly one station was refused. Each thread writes its own slot
    // and join comes before the reading, so no lock is needed.
    EXPECT_NE(refuse[0].empty(), refuse[1].empty()) << refuse[0] << refuse[1];
    EXPECT_EQ(etat(reglement), "AFFECTE 1000/0");
    EXPECT_EQ(db.table("affectations_reglements").sum("montant_affecte"), 1000);

    // What another station paid meanwhile is not paid again: the rest stays available.
    const std::string c = facture(600);
    // Read before the 400 is paid, so this copy goes on saying that c owes 600.
    const auto vues = factures_dues(db, ENCAISSEMENT, entete(c).entier("tiers_id"));
    regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = 400, .mode_code = "CHQ", .facture_numero = c});
    const std::string avance = regler(db, AVANCE, {.tiers_code = "BINTA", .montant = 600, .mode_code = "CHQ"});
    // The invoice that lost the race above is still due too, so the list holds two entries and c
    // has to be picked by its number.
    const affectation_service::Plan plan = {{vues.front().numero == c ? vues.front() : vues.back(), 600}};
    // The plan still says 600, but appliquer goes by the current remainder: 600 - 400 = 200 is
    // applied, and 400 of the advance stays available.
    EXPECT_EQ(db.bloc([&] { return affectation_service::appliquer(db, avance, plan); }), 200);
    EXPECT_EQ(etat(avance), "PARTIELLEMENT_AFFECTE 200/400");
    EXPECT_EQ(etat(c), "REGLE 600/0");
    verifier_la_base();
}

TEST_P(Paiements, la_validation_paie_et_le_tiroir_recoit) {
    option("generation_auto_paiement_vente", 1);
    // The automatic payment uses the client's own mode. It is set to cash here so that the drawer
    // has something to show.
    db.execute("UPDATE clients SET mode_paiement_code = 'ESP'");
    // The final true validates the invoice at once, and validation is what triggers the payment.
    const std::string f = enregistrer("FACTURE_VENTE", {{{"designation", "Conseil"}, {"prix_unitaire_ht", 100}}}, true);
    EXPECT_THAT(etat(f), StartsWith("REGLE"));
    EXPECT_THAT(tiroir(), ElementsAre(HasSubstr("Règlement RGL-")));
    verifier_la_base();
}

TEST_P(Paiements, une_facture_payee_sur_deux_postes_ne_l_est_qu_une_fois) {
    const auto autre = base.ouvrir();
    // The same race is run through both entries: regler with a named invoice, then enregistrer
    // with an explicit plan. Each has to protect the invoice by itself.
    for (const bool nommee : {true, false}) {
        const std::string f = facture(1180);
        const auto payer = [&](DatabaseWorker& poste) {
            if (nommee)
                return regler(poste, ENCAISSEMENT,
                              {.tiers_code = "BINTA", .montant = 1180, .mode_code = "CHQ", .facture_numero = f});
            const Row paiement{{"type_reglement", ENCAISSEMENT.type}, {"mode_paiement_code", "CHQ"}, {"montant", 1180}};
            return reglements_service::enregistrer(poste, paiement, {{{.numero = f}, 1180}});
        };
        std::string refuse[2];
        std::thread second([&, &awa = rbac()] {
            const SousSession pour(awa);
            refuse[1] = refus([&] { payer(*autre); });
        });
        refuse[0] = refus([&] { payer(db); });
        second.join();
        // One station wins and the other is refused, whichever comes first. The test relies on no
        // order between the threads.
        EXPECT_NE(refuse[0].empty(), refuse[1].empty()) << refuse[0] << refuse[1];
        EXPECT_EQ(etat(f), "REGLE 1180/0");
    }
    // One payment of 1180 per round: the losing station left no payment behind, not even one
    // waiting to be applied.
    EXPECT_EQ(db.table("reglements").sum("montant"), 2 * 1180);
}

TEST_P(Paiements, ce_qui_fut_rendu_au_client_ne_paie_plus_ses_factures) {
    // Follows the path of a payment sheet filled in by hand: the number is reserved first, then
    // the row is created and suivre_fiche applies its effects within the same transaction.
    const auto rembourser = [&](double montant) {  // on its sheet
        const std::string numero = reserver(db, reglements_model::SENS_SORTIE);
        db.bloc([&] {
            const Row binta = tiers(db, "CLIENT", "BINTA");
            const auto fiche = creer(REGLEMENTS, {{"numero", numero},
                                                  {"type_reglement", REMBOURSEMENT.type},
                                                  {"sens", reglements_model::SENS_SORTIE},
                                                  {"tiers_type", "CLIENT"},
                                                  {"tiers_id", binta["id"]},
                                                  {"tiers_nom", "Binta"},
                                                  {"mode_paiement_code", "ESP"},
                                                  {"montant", montant}});
            suivre_fiche(db, fiche.cle(), {});
        });
        return numero;
    };
    // Adds "dû" when the debt has a starting date. This tells a real debt from a zero or a credit,
    // which show the number alone.
    const auto binta = [&] {
        const auto du = dettes::de(db, tiers_model::CLIENT, tiers(db, "CLIENT", "BINTA")["id"]);
        return nombre_en_texte(du.montant) + (du.depuis.empty() ? "" : " dû");
    };
    tresorerie_service::apport(db, "ESP", 1000);
    const std::string avance = regler(db, AVANCE, {.tiers_code = "BINTA", .montant = 500, .mode_code = "ESP"});
    // The refund consumes 400 of the 500 advanced, so 100 can still pay invoices. That is why 300
    // is refused below and 100 is accepted.
    rembourser(400);
    const std::string f = facture(300);
    const auto affecter_a = [&](double montant) { affecter(db, avance, {{{.numero = f}, montant}}, ""); };
    EXPECT_THAT(refus([&] { affecter_a(300); }), HasSubstr("dépasse le solde disponible"));
    affecter_a(100);
    EXPECT_EQ(etat(f), "PARTIEL 100/200");
    EXPECT_EQ(binta(), "200 dû");

    // The return is open when the refund is entered, so the refund settles it: the 250 is given
    // back once and is no longer a credit. Cancelling the refund opens the return again.
    const std::string retour = facture(250, "2026-03-02", "RETOUR_VENTE"), rendu = rembourser(250);
    EXPECT_EQ(etat(retour) + ", " + etat(rendu), "REGLE 250/0, AFFECTE 250/0");
    annuler(db, rendu, "Erreur");
    EXPECT_EQ(etat(retour), "VALIDE 0/250");

    // What he is given too much, he owes without any invoice.
    regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = 200, .mode_code = "CHQ", .facture_numero = f});
    // Invoice and return are now both settled, so the balance is 0. The further refund of 30 finds
    // no credit to draw on and becomes a debt of its own.
    regler(db, REMBOURSEMENT, {.tiers_code = "BINTA", .montant = 250, .mode_code = "ESP", .facture_numero = retour});
    EXPECT_EQ(binta(), "0");
    rembourser(30);
    EXPECT_EQ(binta(), "30 dû");
    // The debt summary, the report behind it, the assistant and the plain wording must all account
    // for these 30, although no invoice carries them.
    EXPECT_EQ(indicateurs::resume_echeances(db, tiers_model::CLIENT).total, 30);
    EXPECT_EQ(rapports::dues(db, true).tableau.totaux.back().reel(), 30) << "who opens that figure finds it";
    EXPECT_THAT(assistant::demander(db, "qui me doit de l'argent ?").texte, HasSubstr("sur aucune facture"));
    EXPECT_THAT(
        dettes::en_clair(tiers_model::CLIENT, dettes::de(db, tiers_model::CLIENT, tiers(db, "CLIENT", "BINTA")["id"])).detail,
        HasSubstr("remboursés en trop"));
}

TEST_P(Paiements, un_cheque_revenu_apres_coup_se_reclame) {
    const std::string f = facture(300);
    regler(db, ENCAISSEMENT,
           {.tiers_code = "BINTA", .montant = 300, .mode_code = "CHQ", .facture_numero = f, .jour = "2026-03-05"});
    // The cheque had settled the invoice, and this refund takes the money back. The invoice stays
    // paid, so the debt dates from the refund.
    regler(db, REMBOURSEMENT, {.tiers_code = "BINTA", .montant = 300, .mode_code = "CHQ", .jour = "2026-04-10"});
    const auto binta = tiers(db, "CLIENT", "BINTA").entier("id");
    // For a given day, the clients to remind, their overdue items and the summary must agree. With
    // a single client and a single debt, both lists have the same size, 0 or 1.
    const auto echu = [&](const char* jour) {
        const auto clients = envoi_service::clients_a_relancer(db, {.aujourdhui = jour});
        EXPECT_EQ(envoi_service::factures_echues(db, binta, {.aujourdhui = jour}).size(), clients.size());
        const double echu = indicateurs::resume_echeances(db, tiers_model::CLIENT, {.jour = jour}).echu;
        EXPECT_EQ(clients.empty() ? 0 : clients.front().reel("du"), echu);
        return echu;
    };
    // On the day of the refund the money is owed but not yet late. It becomes overdue the next
    // day.
    EXPECT_EQ(echu("2026-04-10"), 0);
    EXPECT_EQ(echu("2026-04-11"), 300);
    // The reminder has no unpaid invoice to quote, so it shows the refund's date and amount.
    EXPECT_THAT(envoi_service::message_relance(db, binta, {.aujourdhui = "2026-05-10"}).corps, HasSubstr("10/04/2026 : 300"));
    regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = 300, .mode_code = "ESP", .jour = "2026-05-11"});
    EXPECT_EQ(echu("2026-05-12"), 0);
}

TEST_P(Paiements, ce_qui_est_corrige_corrige_le_tiroir) {
    const std::string numero = regler(db, AVANCE, {.tiers_code = "BINTA", .montant = 500, .mode_code = "ESP"});
    tiroir();
    // Saving the sheet and calling suivre_fiche share one transaction, so a payment cannot change
    // without its drawer movement.
    const auto corriger = [&](const Row& valeurs) {
        BaseModel fiche = modeles::par_code(db, REGLEMENTS, numero).value();
        db.bloc([&] {
            EXPECT_TRUE(fiche.mettre(valeurs).save());
            suivre_fiche(db, fiche.cle(), fiche.stocke());
        });
    };
    // The drawer receives differences, not a rewritten past: 450 - 500 = -50, nothing for a note,
    // -450 when the payment leaves cash, and +30 when it returns to cash with a new amount.
    corriger({{"montant", 450}});
    corriger({{"notes", "Au comptoir"}});
    corriger({{"mode_paiement_code", "CHQ"}});
    corriger({{"mode_paiement_code", "ESP"}, {"montant", 30}});
    const std::string libelle = " Correction du règlement " + numero;
    EXPECT_THAT(tiroir(), ElementsAre("-50" + libelle, "-450" + libelle, "+30" + libelle));
    EXPECT_EQ(etat(numero), "EN_ATTENTE 0/30");
    // A payment cannot be deleted, and the message points to cancellation, which keeps a trace and
    // reverses the movement.
    EXPECT_THAT(refus([&] { std::ignore = modeles::par_code(db, REGLEMENTS, numero).value().delete_(); }),
                HasSubstr("annulez-le"));
}

// The drawer of the default register --------------------------------------------------------------------------------------

TEST_P(Paiements, le_tiroir_suit_les_especes_que_quelqu_un_y_travaille_ou_non) {
    const auto payer = [&] { return regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = 100, .mode_code = "ESP"}); };
    const auto session = [&] { return db.table("sessions_caisse").order_by("id", "DESC").first().value(); };
    payer();
    payer();
    // With nobody at the register, the first payment opens a session and closes it again. The
    // second reopens the same one, hence one session, one reopening and 200 carried over.
    EXPECT_EQ(db.table("sessions_caisse").count(), 1);
    EXPECT_EQ(session().texte("statut"), "FERMEE");
    EXPECT_EQ(session().entier("nb_reouvertures"), 1);
    EXPECT_EQ(session().reel("solde_reporte"), 200);

    db.execute("UPDATE sessions_caisse SET statut = 'OUVERTE'");  // a cashier at work
    payer();
    // A session that a cashier holds open takes the payment and stays open. Closing it here would
    // end his work.
    EXPECT_EQ(session().texte("statut"), "OUVERTE");
    db.execute("UPDATE sessions_caisse SET statut = 'FERMEE', ouverture_automatique = 0");  // his pause
    tiroir();
    // At his pause the cashier counted 290 where 300 was expected. A payment of 100 raises both
    // figures, to 400 and 390, so the gap of 10 survives.
    db.execute("UPDATE sessions_caisse SET solde_theorique_fermeture = 300, solde_reel_fermeture = 290, solde_reporte = 290");
    payer();
    EXPECT_THAT(tiroir(), testing::SizeIs(1));
    EXPECT_EQ(session().texte("statut"), "FERMEE");
    EXPECT_EQ(session().reel("solde_theorique_fermeture"), 400);
    EXPECT_EQ(session().reel("solde_reporte"), 390) << "what was missing at his pause is missing still";

    // A session in status CLOTUREE is final, unlike FERMEE. The next payment starts a new session
    // from the 250 carried over and ends at 350.
    db.execute("UPDATE sessions_caisse SET statut = 'CLOTUREE', date_cloture = '2026-03-01 18:00:00', solde_reporte = 250");
    payer();
    EXPECT_EQ(session().reel("solde_ouverture"), 250);
    EXPECT_EQ(session().reel("solde_reporte"), 350);
    // Without an active register the payment is still accepted, but there is no drawer to write it
    // in.
    db.execute("UPDATE caisses SET est_actif = 0");
    tiroir();
    payer();
    EXPECT_THAT(tiroir(), IsEmpty());
}

TEST_P(Paiements, deux_postes_encaissent_au_meme_moment_caisse_fermee) {
    const auto autre = base.ouvrir();
    const auto encaisser = [](DatabaseWorker& poste) { regler(poste, ENCAISSEMENT, {"BINTA", 100, "ESP"}); };
    for (int fois = 0; fois < 25; ++fois) {
        std::thread second([&, &awa = rbac()] {
            const SousSession pour(awa);
            encaisser(*autre);
        });
        encaisser(db);
        second.join();
        // Ends the session after each round, so both stations compete to open the next one instead
        // of finding it ready.
        db.execute("UPDATE sessions_caisse SET statut = 'CLOTUREE', date_cloture = date_ouverture WHERE statut <> 'CLOTUREE'");
    }
    // 25 rounds of two payments of 100 make 5000. The carried balance must reach the same figure,
    // which fails if a round opens two sessions or loses an update.
    EXPECT_EQ(db.table("mouvements_caisse").sum("montant"), 5000);
    EXPECT_EQ(db.table("sessions_caisse").order_by("id", "DESC").first()->reel("solde_reporte"), 5000);
}

TEST_P(Paiements, tiroir_portefeuille_et_paiements_s_accordent_quoi_qu_il_arrive) {
    travailler_ensemble(base, "payer");
    // Lists the cash payments whose signed amount differs from the sum of their drawer movements.
    // A cancelled one must net to zero, and the 0.001 tolerance absorbs floating-point residue.
    EXPECT_THAT(db.fetch_all(R"(SELECT r.numero FROM reglements r WHERE r.mode_paiement_code = 'ESP' AND ABS(
                      CASE WHEN r.statut = 'ANNULE' THEN 0 WHEN r.sens = 'ENCAISSEMENT' THEN r.montant ELSE -r.montant END
                    - (SELECT COALESCE(SUM(CASE m.type_mouvement WHEN 'ENTREE' THEN m.montant ELSE -m.montant END), 0)
                       FROM mouvements_caisse m WHERE m.reglement_numero = r.numero)) > 0.001)"),
                IsEmpty());
    // The last session's carried balance and the wallet's balance are obtained by separate routes,
    // so their equality shows that no movement was lost or doubled.
    EXPECT_EQ(db.table("sessions_caisse").order_by("id", "DESC").first()->reel("solde_reporte"),
              tresorerie_service::solde(db, "ESP"));
    verifier_la_base();
}

// Wallets --------------------------------------------------------------------------------------------------------------

TEST_P(Portefeuilles, un_solde_est_ce_que_font_les_mouvements) {
    using namespace tresorerie_service;
    solde_de_depart(db, "ESP", 12500);
    // An opening balance is accepted while the wallet has no movement. Later it would falsify a
    // balance already in use.
    EXPECT_THAT(refus([&] { solde_de_depart(db, "ESP", 1); }), HasSubstr("a déjà des mouvements"));
    EXPECT_EQ(refus([&] { retrait(db, "ESP", 12501); }), "REFUS_METIER 422 : Il n'y a que 12\u202F500 dans « Espèces ».");
    const std::string sortie = retrait(db, "ESP", 500, "Courses");
    // The reason typed by the user goes into the payment's note. The drawer keeps the general
    // label, as the movements checked below show.
    EXPECT_EQ(db.table("reglements").where("numero", "=", sortie).first()->texte("notes"), "Retrait du propriétaire — Courses");
    apport(db, "MOOV", 300);
    EXPECT_THAT(tiroir(), ElementsAre("+12500 Solde de départ", "-500 Retrait du propriétaire"));

    // A counted shortfall counts once, however often the drawer was counted; an invoiced ticket is in its invoice.
    db.execute("UPDATE sessions_caisse SET solde_theorique_fermeture = 12000, solde_reporte = 11800");
    const Value session = db.fetch_scalar("SELECT id FROM sessions_caisse");
    for (const char* type : {"FERMETURE", "CLOTURE"})
        creer(ECARTS_CAISSE, {{"session_caisse_id", session},
                              {"type_ecart", type},
                              {"solde_theorique", 12000},
                              {"solde_reel", 11800},
                              {"ecart", -200}});
    const std::string f = facture(1000);
    // Of three tickets of 1000, T1 counts, T2 is cancelled, and T3 belongs to an invoice and would
    // be counted twice if it were added here.
    for (const auto& [numero, statut, carte] :
         {std::tuple("T1", "VALIDE", Value()), {"T2", "ANNULE", Value()}, {"T3", "VALIDE", Value(f)}}) {
        const auto ticket = creer(
            TICKETS_POS, {{"numero", numero}, {"session_caisse_id", session}, {"statut", statut}, {"facture_numero", carte}});
        creer(PAIEMENTS_TICKETS_POS, {{"ticket_id", ticket.cle()}, {"mode_paiement_code", "ESP"}, {"montant", 1000}});
    }
    // 12500 - 500 - 200 + 1000 = 12800: the shortfall is taken once and a single ticket is added.
    EXPECT_EQ(solde(db, "ESP"), 12800);
    EXPECT_EQ(solde(db, "MOOV"), 300);
    EXPECT_EQ(nombre_mouvements(db, "ESP"), 5);

    std::vector<std::string> codes;
    for (const auto& p : portefeuilles(db)) codes.push_back(p.code + " " + nombre_en_texte(p.solde));
    EXPECT_THAT(codes, ElementsAre("ESP 12800", "AIRTEL 0", "MOOV 300", "CB 0", "CHQ 0", "VIR 0"));
}

TEST_P(Portefeuilles, un_transfert_et_ses_frais_s_ecrivent_ensemble_ou_pas_du_tout) {
    using namespace tresorerie_service;
    // Exactly the 100 to transfer plus the fee of 10. A fee of 11 needs 111 and is refused, so the
    // check covers the two together.
    apport(db, "MOOV", 110);
    EXPECT_THAT(refus([&] { transfert(db, "MOOV", " MOOV ", 1); }), HasSubstr("[vers identique]"));
    EXPECT_THAT(refus([&] { transfert(db, "MOOV", "ESP", 100, "", 11); }), HasSubstr("Il n'y a que 110"));
    // Hides the category that the fees are booked under, so the transfer fails because of its
    // fees. The balance of 110 afterwards shows that neither half was kept.
    db.execute("UPDATE categories_depenses SET code = 'AUTREMENT' WHERE code = 'FRAIS_BANC'");
    EXPECT_THAT(refus([&] { transfert(db, "MOOV", "ESP", 100, "", 10); }), HasSubstr("[categorie_code requis]"));
    EXPECT_EQ(solde(db, "MOOV"), 110);
    db.execute("UPDATE categories_depenses SET code = 'FRAIS_BANC' WHERE code = 'AUTREMENT'");

    const auto fait = transfert(db, "MOOV", "ESP", 100, "", 10);
    EXPECT_EQ(solde(db, "MOOV"), 0);
    EXPECT_EQ(solde(db, "ESP"), 100);
    // Only the cash side passes through the drawer. The amount leaving MOOV and the fee do not
    // appear there.
    EXPECT_THAT(tiroir(), ElementsAre("+100 Transfert Moov Money → Espèces"));
    // Each half stores the number of the other, which is how cancelling either one can find its
    // counterpart.
    EXPECT_EQ(db.table("operations_tresorerie").where("reglement_numero", "=", fait.sortie).first()->texte("lien"), fait.entree);
    EXPECT_EQ(db.table("operations_tresorerie").where("reglement_numero", "=", fait.entree).first()->texte("lien"), fait.sortie);
    EXPECT_EQ(db.table("depenses").first()->texte("libelle"), "Frais du transfert");

    // Both halves go together, whichever is named, and the fees with them.
    annuler(db, fait.entree, "Erreur");
    // 110 and not 100: the fee comes back with the transferred amount.
    EXPECT_EQ(solde(db, "MOOV"), 110);
    EXPECT_EQ(solde(db, "ESP"), 0);
    EXPECT_THAT(tiroir(), ElementsAre("-100 Annulation du règlement " + fait.entree));
    EXPECT_THAT(refus([&] { annuler(db, fait.sortie, "Encore"); }), HasSubstr("est déjà annulé"));
}

TEST_P(Portefeuilles, ajouter_renommer_supprimer) {
    using namespace tresorerie_service;
    // The code is built from the plain letters of the name: the accented one is dropped, and a
    // name with none left becomes XX. Long names are cut at 16 characters.
    EXPECT_EQ(ajouter_portefeuille(db, "Épargne", "AUTRE").code, "PARGNE");
    EXPECT_EQ(ajouter_portefeuille(db, "%", "AUTRE").code, "XX");
    EXPECT_EQ(ajouter_portefeuille(db, "Caisse du grand magasin", "AUTRE").code, "CAISSEDUGRANDMAG");
    // This name gives the same 16 characters as the previous wallet, so the code is shortened
    // further and a 2 is added to keep it unique.
    EXPECT_EQ(ajouter_portefeuille(db, "Caisse du grand magasin 2", "AUTRE").code, "CAISSEDUGRANDM2");
    activer_portefeuille(db, "PARGNE", false);
    // The name matches the deactivated wallet whatever the case, accent included. That wallet is
    // revived with its former type, and the VIREMENT asked for is ignored.
    const auto repris = ajouter_portefeuille(db, "ÉPARGNE", "VIREMENT");
    EXPECT_EQ(repris.code + " " + repris.type_paiement, "PARGNE AUTRE");
    EXPECT_TRUE(repris.est_actif);
    // One that holds no money is refused, and left as it was.
    db.execute("UPDATE modes_paiement SET est_actif = 0 WHERE code = 'CRED'");
    // The name matches CRED, which holds no money. The refusal must also undo any reactivation, so
    // the mode is still inactive on the next line.
    EXPECT_THAT(refus([&] { ajouter_portefeuille(db, "À crédit", "AUTRE"); }), HasSubstr("[mode_code inconnu]"));
    EXPECT_EQ(db.fetch_scalar("SELECT est_actif FROM modes_paiement WHERE code = 'CRED'"), Value(0));

    EXPECT_THAT(refus([&] { activer_portefeuille(db, "ESP", false); }), HasSubstr("Les espèces ne se désactivent pas."));
    EXPECT_THAT(refus([&] { changer_type_portefeuille(db, "ESP", "AUTRE"); }), HasSubstr("Les espèces gardent leur nature."));
    // The nature of cash is fixed both ways: ESP cannot leave it, and another wallet cannot take
    // it.
    EXPECT_THAT(refus([&] { changer_type_portefeuille(db, "MOOV", "ESPECES"); }), HasSubstr("[type inconnu]"));
    EXPECT_THAT(refus([&] { supprimer_portefeuille(db, "AIRTEL"); }), HasSubstr("« Airtel Money » a déjà servi"));  // Binta's own
    // PARGNE was created but never used in a payment, so it can go, and its code is unknown
    // afterwards.
    supprimer_portefeuille(db, "PARGNE");
    EXPECT_THAT(refus([&] { renommer_portefeuille(db, "PARGNE", "x"); }), HasSubstr("[mode_code inconnu]"));
}

// Expenses -------------------------------------------------------------------------------------------------------------

TEST_P(Depenses, payee_puis_annulee_l_argent_revient_une_fois) {
    namespace d = depenses_service;
    EXPECT_THAT(refus([&] { d::enregistrer(db, {"LOYER", 100, "ESP"}); }), HasSubstr("Il n'y a que 0 dans « Espèces »."));
    tresorerie_service::apport(db, "ESP", 1000);
    tiroir();
    // The line break inside the text is enough for it to be refused as base64. The next case is
    // accepted as base64 but refused because the content is not a JPEG.
    EXPECT_THAT(refus([&] {
                    d::enregistrer(db, {.categorie_code = "LOYER", .montant = 1, .mode_code = "ESP", .justificatif = "/9j/\n"});
                }),
                HasSubstr("[justificatif base64]"));
    EXPECT_THAT(refus([&] {
                    d::enregistrer(db, {.categorie_code = "LOYER", .montant = 1, .mode_code = "ESP", .justificatif = "iVBORw=="});
                }),
                HasSubstr("[justificatif jpeg]"));
    EXPECT_THAT(refus([&] { d::enregistrer(db, {"RIEN", 1, "ESP"}); }), HasSubstr("[categorie_code requis]"));

    // No label is given, so the expense takes its category's, "Loyer". The receipt is written to
    // disk under the company's folder and named after the expense number.
    const std::string numero = d::enregistrer(
        db, {.categorie_code = "LOYER", .montant = 400, .mode_code = "ESP", .jour = "2026-02-01", .justificatif = "/9j/"});
    const Row depense = db.table("depenses").first().value();
    EXPECT_EQ(depense.texte("libelle"), "Loyer");
    EXPECT_THAT(depense.texte("justificatif_chemin"), testing::EndsWith("chez_awa/documents/depenses/" + numero + ".jpg"));
    EXPECT_TRUE(std::filesystem::exists(depense.texte("justificatif_chemin")));
    EXPECT_EQ(tresorerie_service::solde(db, "ESP"), 600);

    d::annuler(db, numero, "Doublon");
    EXPECT_EQ(tresorerie_service::solde(db, "ESP"), 1000);
    EXPECT_THAT(tiroir(), ElementsAre("-400 Dépense " + numero, "+400 Annulation de la dépense " + numero));
    EXPECT_THAT(refus([&] { d::annuler(db, numero, "Encore"); }), HasSubstr("Cette dépense est déjà annulée."));

    // One that was never paid has nothing to give back.
    creer(DEPENSES, {{"numero", "D1"}, {"libelle", "Taxi"}, {"montant_ttc", 50}, {"mode_paiement_code", "ESP"}});
    d::annuler(db, "D1", "Offert");
    EXPECT_THAT(tiroir(), IsEmpty());

    // One that was planned is paid when its money goes.
    creer(DEPENSES, {{"numero", "D2"}, {"date_depense", "2999-01-31"}, {"libelle", "Loyer"}, {"montant_ttc", 50}});
    d::payer(db, "D2");
    // Payment takes the current day, not the planned one. Dates are ISO text, so comparing them as
    // strings follows the calendar.
    EXPECT_LT(db.fetch_scalar("SELECT date_reglement FROM reglements ORDER BY id DESC").texte(), "2999");
    d::annuler(db, "D2", "Offert");
    tiroir();

    // The payment cancelled alone, the expense is due again.
    const std::string due = d::enregistrer(db, {"LOYER", 10, "ESP"});
    const std::string paiement = d::reglements(db, due).front();
    annuler(db, paiement, "Chèque perdu");
    // Cancelling the payment does not cancel the expense: it returns to VALIDE and can be paid
    // again.
    EXPECT_EQ(db.table("depenses").where("numero", "=", due).first()->texte("statut"), "VALIDE");
    EXPECT_THAT(refus([&] { annuler(db, paiement, "Encore"); }), HasSubstr("est déjà annulé"));

    // Spaces and case are ignored, so the existing category is returned instead of a duplicate.
    EXPECT_EQ(d::creer_categorie(db, " loyer").code, "LOYER");
    EXPECT_EQ(d::creer_categorie(db, "Frais de mission").code, "FRAISDEMISSI");
    // The new name yields the same 12 letters as the one above, so the code is shortened and
    // numbered.
    EXPECT_EQ(d::creer_categorie(db, "Frais de mission !").code, "FRAISDEMI2");
}

TEST_P(Depenses, le_paiement_suit_la_fiche) {
    namespace d = depenses_service;
    option("generation_auto_paiement_depense", 1);
    tresorerie_service::apport(db, "ESP", 100);
    tiroir();
    creer(DEPENSES, {{"numero", "D1"}, {"libelle", "Taxi"}, {"montant_ttc", 50}, {"mode_paiement_code", "ESP"}});
    // The cases run in sequence on the same expense, each starting from the state the previous one
    // left. Raising 50 to 70 takes out 20 more, changing the mode moves the full 70, and going
    // from PAYE to VALIDE moves nothing because the payment still stands.
    const struct {
        Row saisie;
        std::vector<std::string> tiroir;
    } cas[] = {
        {{{"statut", "PAYE"}}, {"-50 Dépense D1"}},
        {{{"notes", "Course"}}, {}},
        {{{"montant_ttc", 70}}, {"-20 Correction de la dépense D1"}},
        {{{"mode_paiement_code", "CHQ"}}, {"+70 Correction de la dépense D1"}},
        {{{"mode_paiement_code", "ESP"}}, {"-70 Correction de la dépense D1"}},
        {{{"statut", "VALIDE"}}, {}},
        {{{"statut", "ANNULE"}}, {"+70 Annulation de la dépense D1"}},
        {{{"statut", "VALIDE"}}, {"-70 Dépense D1"}},
    };
    for (const auto& [saisie, attendu] : cas) {
        BaseModel fiche = modeles::par_code(db, DEPENSES, "D1").value();
        const std::string avant = fiche.texte("statut");
        fiche.mettre(saisie);
        // Accepts a wallet that is too low, so these cases test the movements without the balance
        // check getting in the way.
        const Accord accord{.malgre = {RefusDocument::SOLDE_INSUFFISANT}};
        // Runs before the save and outside the transaction, with the former status and the new
        // values. suivre_fiche later receives the reserved number to record the payment.
        const std::string paiement = d::reserver_paiement(db, avant, fiche.valeurs(), {}, accord);
        db.bloc([&] {
            EXPECT_TRUE(fiche.save());
            d::suivre_fiche(db, fiche.valeurs(), paiement, accord);
        });
        EXPECT_EQ(tiroir(), attendu) << saisie.texte("statut") << saisie.texte("montant_ttc");
    }
    db.bloc([&] {  // typed under another day, it was paid on that one
        BaseModel fiche = modeles::par_code(db, DEPENSES, "D1").value();
        // The former day is read before the change and passed last to suivre_fiche, which can then
        // tell that the payment was made on the expense's own date and move it along. The drawer
        // does not move.
        const std::string avant = fiche.texte("date_depense").substr(0, 10);
        EXPECT_TRUE(fiche.mettre("date_depense", "2024-02-01").save());
        d::suivre_fiche(db, fiche.valeurs(), "", {}, {}, avant);
    });
    EXPECT_EQ(db.fetch_scalar("SELECT date_reglement FROM reglements ORDER BY id DESC").texte(), "2024-02-01");
    EXPECT_THAT(tiroir(), IsEmpty());
    const Row payee = modeles::par_code(db, DEPENSES, "D1")->valeurs();
    // The wallet holds 100 - 70 = 30. Raising the expense to 100 needs exactly those 30, whereas
    // 101 needs 31: the difference is checked, not the whole amount. Each trial works on a copy of
    // the row, so both start from 70.
    EXPECT_EQ(refus([&] { d::reserver_paiement(db, "VALIDE", Row(payee).mettre("montant_ttc", 100)); }), "") << "30 are left";
    EXPECT_THAT(refus([&] { d::reserver_paiement(db, "VALIDE", Row(payee).mettre("montant_ttc", 101)); }),
                HasSubstr("Il n'y a que 30"));
    // A paid expense cannot be deleted, since its payment and drawer movements would be left
    // without a reason.
    EXPECT_THAT(refus([&] { std::ignore = modeles::par_code(db, DEPENSES, "D1").value().delete_(); }), HasSubstr("est payée"));
}

// Payslips saved, paid and deleted.

#include "aide/societe_de_test.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/droits/rbac.h"
#include "services/paie/bulletins_service.h"
#include "services/reglements/reglements_service.h"

#include <gmock/gmock.h>
#include <atomic>
#include <thread>

using namespace bulletins_service;
using testing::HasSubstr;

namespace {

// A company with one employee, Marie, and an administrator logged in; the tests run on each
// database engine. `saisie` describes a September payslip, `enregistrer` stores it and `lire_du`
// works out what is left to pay once payments and advances are taken off. `payer` creates the
// payment, and `relu` reads the row again, since a payment changes it in the database and not in
// objects already held.
class BulletinsPaie : public SocieteDeTest {
protected:
    BulletinsPaie() {
        marie =
            db.insert("employes",
                      {{"code", "E1"}, {"raison_sociale", "Nze"}, {"nom", "Nze"}, {"prenom", "Marie"}, {"salaire_base", 150000}});
        std::ignore = societe_model::options(db).mettre("generation_auto_paiement_salaire", 1).save();
        rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
    }
    ~BulletinsPaie() override { rbac().clear(); }
    // A validated payslip with a single gain, so its net equals `montant`. It has no number:
    // saving it creates a payslip, while a number set by the test makes the save a change to that
    // one.
    Saisie saisie(double montant = 150000) {
        return {.employe_code = "E1",
                .periode = septembre,
                .date_paiement = "2026-09-30",
                .statut = "VALIDE",
                .lignes = {{.rubrique = "SB", .libelle = "Salaire", .montant = montant, .type = "GAIN", .ordre = 10}}};
    }
    // A salary payment not linked to a payslip: its notes lack the marker that
    // `versements_service::marqueur_bulletin` writes. Numbers run AV1, AV2 and so on within a
    // test.
    void avance(double montant) {
        db.insert("reglements", {{"numero", "AV" + std::to_string(++n)},
                                 {"type_reglement", "PAIEMENT_SALAIRE"},
                                 {"sens", "DECAISSEMENT"},
                                 {"date_reglement", "2026-09-10"},
                                 {"tiers_type", "EMPLOYE"},
                                 {"tiers_id", marie},
                                 {"mode_paiement_code", "ESP"},
                                 {"montant", montant},
                                 {"statut", "EN_ATTENTE"},
                                 {"notes", "acompte"}});
    }
    std::int64_t paiements() { return db.table("reglements").where_raw("notes LIKE 'Bulletin de paie%'").count(); }
    Row relu(const std::string& numero) {
        return db.table("bulletins_paie").where("numero", "=", numero).first().value_or(Row());
    }
    // Empty when the act went through. Exceptions other than `ErreurMetier` escape and fail the
    // test.
    template <typename Acte>
    static std::string refus(Acte&& acte) {
        try {
            acte();
        } catch (const ErreurMetier& e) {
            return e.what();
        }
        return {};
    }

    Value marie;
    int n = 0;
    const Accord insiste{.malgre = {RefusDocument::SOLDE_INSUFFISANT}};  // nothing was ever put into the till
    const versements_service::Periode septembre{"2026-09-01", "2026-09-30"};
};
SUR_CHAQUE_MOTEUR(BulletinsPaie);

}  // namespace

TEST_P(BulletinsPaie, un_salaire_se_paie_une_fois) {
    Saisie futur = saisie();
    futur.statut = "PAYE", futur.date_paiement = "2999-01-01";
    EXPECT_THAT(refus([&] { enregistrer(db, futur); }), HasSubstr("dans le futur"));
    const BaseModel b = enregistrer(db, saisie());
    const std::string numero = b.texte("numero");
    EXPECT_TRUE(paiement_automatique(db, b.valeurs()));
    EXPECT_EQ(lire_du(db, b.valeurs()).a_payer(), 150000);
    db.execute("UPDATE options_logiciel SET generation_auto_paiement_salaire = 0");
    EXPECT_FALSE(paiement_automatique(db, b.valeurs()));
    EXPECT_TRUE(paiement_automatique(db, b.valeurs(), true)) << "its money is asked for all the same";
    const std::string paiement = payer(db, numero, 150000, insiste);
    EXPECT_FALSE(paiement_automatique(db, relu(numero)));
    db.execute("UPDATE options_logiciel SET generation_auto_paiement_salaire = 1");
    const Row paye = db.table("reglements").where("numero", "=", paiement).first().value();
    EXPECT_EQ(paye.texte("notes"), "Bulletin de paie : " + numero);
    EXPECT_EQ(paye.texte("statut") + paye.texte("sens") + paye.texte("tiers_nom"), "AFFECTEDECAISSEMENTNze Marie");
    EXPECT_EQ(relu(numero).texte("statut"), "PAYE");
    EXPECT_TRUE(relu(numero).vrai("est_paye"));

    EXPECT_EQ(lire_du(db, relu(numero)).a_payer(), 0);
    EXPECT_THAT(refus([&] { payer(db, numero, 150000, insiste); }),
                HasSubstr("il reste 0 à payer"));  // another station still showed it
    EXPECT_EQ(paiements(), 1);

    // A payment typed by hand takes another way than `payer`, but the marker in its notes names
    // the payslip, so the same limit applies.
    const Row a_la_main = {{"numero", "RGF-X"}, {"montant", 1}, {"notes", versements_service::marqueur_bulletin(numero)}};
    EXPECT_THAT(refus([&] { db.bloc([&] { versements_service::exiger_du(db, "E1", a_la_main); }); }), HasSubstr("il reste 0"));

    // It can't be cancelled under its payment, which the payslip that replaced it would not see.
    Saisie annule = saisie();
    annule.numero = numero;
    annule.statut = "ANNULE";
    EXPECT_THAT(refus([&] { enregistrer(db, annule); }), HasSubstr(paiement));

    annule.statut = "BROUILLON";  // nor leave the books while its payment stays there
    EXPECT_THAT(refus([&] { enregistrer(db, annule); }), HasSubstr(paiement));

    reglements_service::annuler(db, paiement, "Virement rejeté");  // it is due again
    EXPECT_EQ(relu(numero).texte("statut") + relu(numero).texte("est_paye"), "VALIDE0");
    EXPECT_EQ(lire_du(db, relu(numero)).a_payer(), 150000);
}

TEST_P(BulletinsPaie, un_bulletin_dit_paye_attend_son_paiement) {
    Saisie s = saisie();
    s.statut = "PAYE";
    s.date_paiement = "2020-01-31";
    s.numero = enregistrer(db, s).texte("numero");
    // A status PAYE given by the user is stored as VALIDE while no payment backs it. Once the
    // money is paid, the same input is stored as given.
    EXPECT_EQ(relu(s.numero).texte("statut") + relu(s.numero).texte("est_paye"), "VALIDE0");
    payer(db, s.numero, 150000, insiste);
    EXPECT_EQ(enregistrer(db, s).texte("statut"), "PAYE");
}

TEST_P(BulletinsPaie, un_paiement_saisi_a_la_main_solde_le_bulletin) {
    const std::string numero = enregistrer(db, saisie()).texte("numero");
    // Creates the payment as a form would, then lets `suivre_fiche` bring the payslip into line,
    // both in one transaction. With `avance`, the notes carry no marker and the date falls within
    // September, so it is matched by employee and period.
    const auto payer_a_la_main = [&](const char* reglement, double montant, bool avance = false) {
        db.bloc([&] {
            const BaseModel fiche = creer(REGLEMENTS, {{"numero", reglement},
                                                       {"type_reglement", "PAIEMENT_SALAIRE"},
                                                       {"sens", "DECAISSEMENT"},
                                                       {"date_reglement", avance ? "2026-09-20" : "2026-10-03"},
                                                       {"tiers_type", "EMPLOYE"},
                                                       {"tiers_id", marie},
                                                       {"mode_paiement_code", "VIR"},
                                                       {"montant", montant},
                                                       {"statut", "EN_ATTENTE"},
                                                       {"notes", avance ? "" : versements_service::marqueur_bulletin(numero)}});
            reglements_service::suivre_fiche(db, fiche.cle(), {});
        });
        return relu(numero).texte("statut") + " " + relu(numero).texte("date_paiement").substr(0, 10);
    };
    EXPECT_EQ(payer_a_la_main("RGF-1", 100000), "VALIDE 2026-09-30");
    // With the 100,000 before, this makes 150,000: the payslip is settled, and its date becomes
    // that of the payment.
    EXPECT_EQ(payer_a_la_main("RGF-2", 50000), "PAYE 2026-10-03");
    reglements_service::annuler(db, "RGF-1", "Virement rejeté");
    EXPECT_EQ(relu(numero).texte("statut"), "VALIDE");
    // The 50,000 still standing and the advance of 100,000 make 150,000. The date is that of the
    // payment that completed the sum, though RGF-2 bears a later one.
    EXPECT_EQ(payer_a_la_main("RGF-3", 100000, true), "PAYE 2026-09-20");
}

TEST_P(BulletinsPaie, un_salaire_se_paie_en_pieces_entieres) {
    db.execute("UPDATE parametres_societe SET nb_decimales_montant = 0");
    Saisie s = saisie(137345);
    s.lignes.push_back({.rubrique = "CNSS_SAL", .libelle = "CNSS", .montant = 8652.74, .type = "COTISATION", .ordre = 110});
    // 137,345 less 8,652.74 is 128,692.26, which is stored as 128,692 when amounts have no
    // decimals.
    const Row b = enregistrer(db, s).valeurs();
    EXPECT_EQ(b.reel("salaire_net"), 128692);
    db.execute("UPDATE bulletins_paie SET salaire_net = 128692.26");  // as older versions left it
    // The 0.26 is dropped when the due amount is read, so it can neither be asked for nor keep the
    // payslip unsettled after payment.
    EXPECT_EQ(lire_du(db, relu(b.texte("numero"))).a_payer(), 128692);
    payer(db, b.texte("numero"), 128692, insiste);
    EXPECT_THAT(versements_service::bulletins_non_soldes(db, "E1"), testing::IsEmpty());
}

TEST_P(BulletinsPaie, un_numero_qui_contient_un_blanc_se_paie_une_fois) {
    // The marker in the notes is text: a number read only up to its first blank would become
    // `PAIE` and no longer match its payslip.
    db.execute("UPDATE parametres_numerotation SET prefixe = 'PAIE LBV-' WHERE code_type = 'BULLETIN_PAIE'");
    avance(50000);
    const std::string numero = enregistrer(db, saisie()).texte("numero");
    ASSERT_THAT(numero, testing::StartsWith("PAIE LBV-"));
    payer(db, numero, 100000, insiste);
    EXPECT_EQ(lire_du(db, relu(numero)).a_payer(), 0);
    EXPECT_EQ(versements_service::reglements_du_bulletin(db, "E1", numero).size(), 1u);
    EXPECT_EQ(versements_service::imputer_avances(db, "E1", septembre, numero), 0);  // noted already
}

TEST_P(BulletinsPaie, un_brouillon_ouvert_n_annule_pas_ce_qu_un_autre_poste_a_paye) {
    Saisie brouillon = saisie();
    brouillon.statut = "BROUILLON";
    brouillon.numero = enregistrer(db, brouillon).texte("numero");
    Saisie valide = brouillon;
    valide.statut = "VALIDE";
    enregistrer(db, valide);
    payer(db, brouillon.numero, 150000, insiste);
    // `vu` holds what the user had on screen. It no longer matches the row, which is now PAYE, so
    // the save is refused instead of undoing the payment.
    brouillon.vu = {"BROUILLON", false};
    EXPECT_THAT(refus([&] { enregistrer(db, brouillon); }), HasSubstr("autre poste"));
    EXPECT_EQ(relu(brouillon.numero).texte("statut"), "PAYE");
}

TEST_P(BulletinsPaie, ce_qu_un_autre_poste_a_ecrit_dans_un_brouillon_ne_disparait_pas_sans_question) {
    Saisie ici = saisie(), ailleurs = saisie(170000);
    ici.statut = ailleurs.statut = "BROUILLON";
    ici.numero = ailleurs.numero = enregistrer(db, ici).texte("numero");
    // A fixed time lets both stations claim to have seen the same state; the first save below then
    // moves it on.
    db.execute("UPDATE bulletins_paie SET date_modification = '2026-09-30 10:00:00'");
    ici.vu = ailleurs.vu = {"BROUILLON", false, "2026-09-30 10:00:00"};
    enregistrer(db, ailleurs);
    try {
        // The time seen by this station is now out of date. The exception carries the other
        // station's row, with its 170,000, and nothing is overwritten.
        enregistrer(db, ici);
        ADD_FAILURE();
    } catch (const FicheChangee& e) {
        EXPECT_EQ(e.siennes.reel("salaire_net"), 170000);
    }
    EXPECT_EQ(relu(ici.numero).reel("salaire_net"), 170000);
    // An empty time drops that comparison: it stands for the user choosing to overwrite.
    ici.vu->modifie_le.clear();
    enregistrer(db, ici);
    EXPECT_EQ(relu(ici.numero).reel("salaire_net"), 150000);
}

TEST_P(BulletinsPaie, deux_postes_ne_paient_pas_deux_fois) {
    const std::string numero = enregistrer(db, saisie()).texte("numero");
    std::atomic<int> payes = 0;
    const auto payer_ici = [&](DatabaseWorker& poste) {
        // Which of the two wins is not fixed, and the loser may be refused or time out. Either is
        // fine as long as exactly one payment is made.
        try {
            payer(poste, numero, 150000, insiste);
            ++payes;
        } catch (const std::exception&) {  // refused, or kept waiting for too long
        }
    };
    const auto autre = base.ouvrir();
    // `rbac()` in the capture is evaluated by the launching thread; the new one then works under
    // that session.
    std::thread poste([&, &comptable = rbac()] {
        const SousSession pour(comptable);
        payer_ici(*autre);
    });
    payer_ici(db);
    poste.join();
    EXPECT_EQ(payes, 1);
    EXPECT_EQ(paiements(), 1);
}

TEST_P(BulletinsPaie, un_bulletin_verrouille_garde_ses_montants) {
    const std::string numero = enregistrer(db, saisie()).texte("numero");
    // Neither this new base salary nor the amount of 1 below may reach a payslip that is
    // validated; of the input, the notes are kept, without their outer blanks.
    db.execute("UPDATE employes SET salaire_base = 999999");
    Saisie notes = saisie(1);
    notes.numero = numero;
    notes.notes = "  remis en main propre ";
    enregistrer(db, notes);
    EXPECT_EQ(relu(numero).texte("notes"), "remis en main propre");
    EXPECT_EQ(relu(numero).reel("salaire_net"), 150000);
    EXPECT_EQ(relu(numero).reel("salaire_base"), 150000);
    EXPECT_EQ(paie_service::lignes_du_bulletin(db, numero).front().montant, 150000);

    // Back to a draft, then corrected.
    notes.statut = "BROUILLON";
    // This save only reopens the payslip: its amounts are still ignored. The next one finds a
    // draft and applies the 1.
    enregistrer(db, notes);
    EXPECT_EQ(relu(numero).reel("salaire_net"), 150000);
    enregistrer(db, notes);
    EXPECT_EQ(relu(numero).reel("salaire_net"), 1);
}

TEST_P(BulletinsPaie, les_avances_se_deduisent_et_se_notent) {
    avance(50000);
    const std::string numero = enregistrer(db, saisie()).texte("numero");
    const Du du = lire_du(db, relu(numero));
    EXPECT_EQ(du.a_payer(), 100000);
    payer(db, numero, 100000, insiste);
    // The note marks the advance as used, so it will not be taken off another payslip.
    EXPECT_EQ(db.fetch_scalar("SELECT notes FROM reglements WHERE numero = 'AV1'").texte(),
              "acompte\nAvance imputée sur bulletin : " + numero);
    EXPECT_EQ(lire_du(db, relu(numero)).a_payer(), 0);

    // More than the salary: nothing to pay, and what is too much shows.
    db.execute("UPDATE employes SET code = 'E2' WHERE code = 'E1'");
    // Without its note and dated in October, AV1 becomes a fresh advance for the next payslip. It
    // is tied to Marie by `tiers_id`, so her new code does not lose it.
    db.execute("UPDATE reglements SET notes = 'x', date_reglement = '2026-10-02' WHERE numero = 'AV1'");
    avance(0);
    Saisie octobre = saisie(30000);
    octobre.employe_code = "E2";
    octobre.periode = {"2026-10-01", "2026-10-31"};
    const std::string suivant = enregistrer(db, octobre).texte("numero");
    const Du trop = lire_du(db, relu(suivant));
    EXPECT_TRUE(trop.avances.couvrent(trop.net));
    // 30,000 less 50,000: the excess stays visible as a negative amount.
    EXPECT_EQ(trop.a_payer(), -20000);
    // No money is due, so `solder` closes the payslip without creating a payment; the one counted
    // below is September's.
    EXPECT_EQ(solder(db, suivant), 1);
    EXPECT_EQ(relu(suivant).texte("statut"), "PAYE");
    EXPECT_EQ(paiements(), 1);
}

TEST_P(BulletinsPaie, l_avance_retenue_par_une_ligne_ne_l_est_pas_deux_fois) {
    avance(20000);
    Saisie s = saisie();
    // The deduction line lowers the net to 130,000. The advance among the payments is the same
    // money; taking it off again would give 110,000.
    s.lignes.push_back({.rubrique = "AVANCE", .libelle = "Avance", .montant = 20000, .type = "RETENUE", .ordre = 310});
    const Row b = enregistrer(db, s).valeurs();
    EXPECT_EQ(b.reel("salaire_net"), 130000);
    EXPECT_EQ(lire_du(db, b).a_payer(), 130000);
    EXPECT_EQ(versements_service::bulletins_non_soldes(db, "E1").front().solde(), 130000);
}

TEST_P(BulletinsPaie, une_avance_laisse_corriger_le_brouillon) {
    avance(20000);
    Saisie s = saisie();
    s.statut = "BROUILLON";
    s.numero = enregistrer(db, s).texte("numero");
    s.lignes.front().montant = 160000;
    // An advance lowers what is due and not the net, and it does not lock the draft.
    EXPECT_EQ(enregistrer(db, s).valeurs().reel("salaire_net"), 160000);
}

TEST_P(BulletinsPaie, un_mois_n_a_qu_un_bulletin) {
    const std::string numero = enregistrer(db, saisie()).texte("numero");
    Saisie autre = saisie();
    // Overlaps the first period from 15 to 30 September, which is enough to be refused.
    autre.periode = {"2026-09-15", "2026-10-14"};
    EXPECT_THROW(enregistrer(db, autre), PeriodeCouverte);
    db.execute("UPDATE bulletins_paie SET statut = 'ANNULE'");
    enregistrer(db, autre);
    Saisie repris = saisie();
    repris.numero = numero;
    EXPECT_THROW(enregistrer(db, repris), PeriodeCouverte);  // the cancelled one does not come back beside it
}

TEST_P(BulletinsPaie, un_bulletin_s_en_va_avec_ses_paiements) {
    creer(CAISSES, {{"code", "CAI-01"}, {"libelle", "Comptoir"}, {"est_par_defaut", 1}});
    const auto tiroir = [&] {
        return db
            .fetch_scalar("SELECT SUM(CASE type_mouvement WHEN 'ENTREE' THEN montant ELSE -montant END) FROM mouvements_caisse")
            .reel();
    };
    avance(50000);
    const std::string numero = enregistrer(db, saisie()).texte("numero");
    EXPECT_THAT(refus([&] { payer(db, numero, 100000); }), HasSubstr("Il n'y a que 0 dans la caisse « Comptoir »."));
    payer(db, numero, 100000, insiste);
    EXPECT_EQ(tiroir(), -100000);  // cash
    const Row b = relu(numero);
    // The last argument lists the payments the user has been shown. An empty list does not match
    // the payment that exists, so nothing is deleted.
    EXPECT_NE(refus([&] { supprimer(db, b, {}); }), "");  // the user was told of no payment
    EXPECT_FALSE(relu(numero).empty());
    // With the right list, the payslip goes with its lines and its payment, and the drawer gets
    // the 100,000 back. The advance is not one of the payslip's own payments, so it stays.
    supprimer(db, b, versements_service::reglements_du_bulletin(db, "E1", numero));
    EXPECT_TRUE(relu(numero).empty());
    EXPECT_EQ(paiements(), 0);
    EXPECT_EQ(db.table("lignes_bulletin_paie").count(), 0);
    EXPECT_EQ(db.table("reglements").count(), 1);  // the advance
    EXPECT_EQ(tiroir(), 0);
}

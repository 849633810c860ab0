// Who gets goods on credit.

#include "services/documents/credit_client.h"
#include "services/documents/pieces_de_test.h"

#include <future>

using testing::HasSubstr;

namespace {

// Checks the two things that can stand against a credit sale, a blocked account and a debt above
// the client's ceiling, first on the services themselves and then through
// documents_recus::enregistrer. The first test hands credit_client::blocage and depassement a
// table of cases, the second moves the due date of a stored invoice, and the third has six threads
// sell to one client at the same time. All three set the ceiling on the row of BINTA and read the
// outcome from it.
class CreditClient : public PiecesDeTest {};
SUR_CHAQUE_MOTEUR(CreditClient);

}  // namespace

TEST_P(CreditClient, s_arrete_au_plafond_et_au_compte_bloque) {
    option("taxe_defaut_vente", nullptr);
    enregistrer("FACTURE_VENTE", {{{"designation", "Ancienne dette"}, {"prix_unitaire_ht", 600}}});
    const std::string numero = enregistrer("FACTURE_VENTE", {{{"designation", "Divers"}, {"prix_unitaire_ht", 400}}});
    const struct {
        const char *statut, *echeance;
        double plafond;
        int bloque;
        const char* motif;  // empty: nothing stands against it
    } cas[] = {
        {"SAISI", "2026-03-31", 0, 0, ""},
        {"SAISI", "2026-03-31", 1000, 0, ""},
        {"SAISI", "2026-03-31", 999, 0, "devrait 1"},
        {"BROUILLON", "2026-03-31", 999, 0, "devrait 1"},  // it is not in his debt yet
        {"SAISI", "2026-03-01", 999, 0, ""},               // paid at once
        {"SAISI", "2026-03-01", 500, 0, "doit déjà 600"},  // but not the others
        {"SAISI", "2026-03-01", 0, 1, "bloqué.\nChèques"},
    };
    // The older 600 and this 400 make 1000, so a ceiling of 1000 holds and 999 is passed by 1; a
    // ceiling of 0 sets no limit.
    for (const auto& c : cas) {
        db.execute("UPDATE clients SET plafond_credit = ?, est_bloque = ?, motif_blocage = 'Chèques' WHERE code = 'BINTA'",
                   {c.plafond, c.bloque});
        Row facture = entete(numero);
        // The dates change only in the row handed to the service; statut goes to the database too,
        // so that both agree.
        facture.mettre({{"statut", c.statut}, {"date_document", "2026-03-01"}, {"date_echeance", c.echeance}});
        db.update("entetes_documents", {{"statut", c.statut}}, "numero = ?", {numero});
        const std::string objection = credit_client::blocage(db, facture) + credit_client::depassement(db, facture, true);
        // HasSubstr of an empty text matches anything, so the cases without a motif are decided
        // here.
        EXPECT_EQ(objection.empty(), !*c.motif) << c.plafond << " " << c.statut << " " << objection;
        EXPECT_THAT(objection, HasSubstr(c.motif));
    }
}

TEST_P(CreditClient, qui_payait_comptant_est_regarde_quand_il_demande_un_delai) {
    db.execute("UPDATE clients SET plafond_credit = 500 WHERE code = 'BINTA'");
    auto piece = recu("FACTURE_VENTE", {{{"designation", "Divers"}, {"prix_unitaire_ht", 800}}});
    piece.entete.mettre({{"date_document", "2026-03-01"}, {"date_echeance", "2026-03-01"}});
    piece.valider = true;
    piece.numero = documents_recus::enregistrer(db, piece).document.entete.texte("numero");
    // With no lines sent, the later due date alone must bring the stored 800 up against the
    // ceiling of 500.
    piece.lignes.reset();
    piece.valider = false;
    piece.entete = {{"date_echeance", "2026-03-31"}};
    EXPECT_THAT(refus([&] { documents_recus::enregistrer(db, piece); }), HasSubstr("au-delà de son plafond"));
    EXPECT_EQ(entete(piece.numero).texte("date_echeance"), "2026-03-01");
}

TEST_P(CreditClient, n_a_qu_un_plafond_pour_tous_les_postes) {
    option("taxe_defaut_vente", nullptr);
    db.execute("UPDATE clients SET plafond_credit = 3000, delai_paiement = 30 WHERE code = 'BINTA'");
    std::vector<std::future<bool>> ventes;
    for (int poste = 0; poste < 6; ++poste)
        ventes.push_back(std::async(std::launch::async, [&, &session = rbac()] {
            // The session is captured in the launching thread and handed to the worker, which also
            // opens a connection of its own.
            const SousSession pour(session);
            const auto autre = base.ouvrir();
            auto piece = recu("FACTURE_VENTE", {{{"designation", "Divers"}, {"prix_unitaire_ht", 1000}}});
            try {
                documents_recus::enregistrer(*autre, piece);
                return true;
            } catch (const RefusDocument&) {
                return false;
            }
        }));
    // 3000 holds three untaxed sales of 1000. Anything thrown but a RefusDocument comes out of
    // get() and fails the test.
    EXPECT_EQ(std::ranges::count_if(ventes, [](auto& vente) { return vente.get(); }), 3);
}

/*
 * Checks the lock that keeps two workstations from changing the same document. The test's own
 * session and a second Presence share one database, and the second takes or frees locks directly
 * through verrous. VerrouPiece then has to open read-only, refuse, keep what it holds or take a
 * lock back. Replies to its boxes are queued with repondre before the call that opens them.
 */
#include "ui/outils/verrou_piece.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "services/postes/presence.h"
#include "ui/outils/textes_wx.h"

#include <wx/dialog.h>

namespace {

class VerrouDePiece : public TestInterface {
protected:
    VerrouDePiece() {
        presence().connecter(db, {.login = "awa"});
        autre.connecter(db, {.login = "binta", .nom = "Binta"});
    }
    ~VerrouDePiece() override { presence().quitter(db); }

    /// Answers the box that comes, and gives its title.
    void repondre(const char* bouton) {
        // The button is captured by value because the reply runs after repondre has returned.
        dans_la_modale([this, bouton](wxDialog& boite) {
            titre = en_utf8(boite.GetTitle());
            presser(boite, bouton);
        });
    }

    // Declared before db, which refers to it, and so destroyed after the members below.
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
    Presence autre{"autre-session"};
    VerrouPiece verrou{nullptr};
    std::string titre;
};

TEST_F(VerrouDePiece, la_piece_d_un_autre_poste_s_ouvre_en_lecture_seule_ou_pas_du_tout) {
    verrous::prendre(db, Piece::DOCUMENT, "FV-1", {}, autre.session_id());

    repondre("Oui");
    EXPECT_THAT(verrou.prendre(db, Piece::DOCUMENT, "FV-1", "La facture FV-1"), testing::HasSubstr("par Binta"));
    EXPECT_FALSE(verrou.ouverture_refusee());
    EXPECT_EQ(titre, "Pièce en cours de modification");
    repondre("Non");
    verrou.prendre(db, Piece::DOCUMENT, "FV-1", "La facture FV-1");
    EXPECT_TRUE(verrou.ouverture_refusee());

    repondre("OK");
    EXPECT_TRUE(piece_tenue_ailleurs(nullptr, db, Piece::DOCUMENT, "FV-1", "La facture FV-1"));
    // Nobody holds FV-2, so no box comes and no reply is queued.
    EXPECT_FALSE(piece_tenue_ailleurs(nullptr, db, Piece::DOCUMENT, "FV-2", "La facture FV-2"));
}

TEST_F(VerrouDePiece, le_verrou_tenu_reste_quand_le_suivant_est_refuse_et_se_reprend_des_que_la_piece_est_libre) {
    verrous::prendre(db, Piece::INVENTAIRE, "D2", {}, autre.session_id());
    EXPECT_EQ(verrou.prendre(db, Piece::INVENTAIRE, "D1", "L'inventaire du dépôt D1", VerrouPiece::Sinon::RIEN), "");
    repondre("OK");
    // Refusing D2 must not cost the lock already held on D1.
    EXPECT_NE(verrou.prendre(db, Piece::INVENTAIRE, "D2", "L'inventaire du dépôt D2", VerrouPiece::Sinon::RIEN), "");
    EXPECT_FALSE(verrou.ouverture_refusee());
    EXPECT_TRUE(verrous::possede(db, Piece::INVENTAIRE, "D1"));
    EXPECT_EQ(verrou.assurer(), VerrouPiece::Etat::TENU);

    // Removes our lock behind the object's back, so that the other session can take D1.
    db.delete_from("verrous_documents", "piece_cle = ?", {"D1"});
    verrous::prendre(db, Piece::INVENTAIRE, "D1", {}, autre.session_id());
    // Emptied so that the title checked below can only come from the next box.
    titre.clear();
    repondre("OK");
    EXPECT_EQ(verrou.assurer(), VerrouPiece::Etat::AILLEURS);
    EXPECT_EQ(titre, "Saisie en cours sur un autre poste");
    verrous::liberer(db, Piece::INVENTAIRE, "D1", autre.session_id());
    // REPRIS is reported once, when the lock is taken again; the next call finds it simply held.
    EXPECT_EQ(verrou.assurer(), VerrouPiece::Etat::REPRIS);
    EXPECT_EQ(verrou.assurer(), VerrouPiece::Etat::TENU);
    verrou.liberer();
    EXPECT_FALSE(verrous::possede(db, Piece::INVENTAIRE, "D1"));
}

}  // namespace

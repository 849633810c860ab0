// A signed year stays as it was, whoever writes.

#include "base/dates.h"
#include "modules/paie_model.h"
#include "modules/reglements_model.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/documents_service.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/pieces_de_test.h"
#include "services/paie/bulletins_service.h"
#include "services/reglements/depenses_service.h"
#include "services/reglements/reglements_service.h"
#include "services/stock/inventaire_service.h"

using testing::HasSubstr;

namespace {

// Sets a closed year 2025 against every sort of write that could alter it. Each test writes its
// records while the year is open, replaces the year by a closed one, photographs the tables, then
// runs a list of forbidden writes and compares the photograph after each. It ends with writes that
// must still pass. The helpers write one record each, on a day the caller picks, and hand back its
// number or reference for later steps. What counts is the order: once the year is closed, most of
// these records could no longer be made.
class ExerciceClos : public PiecesDeTest {
protected:
    // AVANT is also the date_fin that exercice() writes, so the tests stand on the last day of the
    // year and show that this day still belongs to it. DEPUIS falls just outside.
    static constexpr const char *AVANT = "2025-12-31", *DEPUIS = "2026-01-02";

    ExerciceClos() {
        creer(PARAMETRES_SOCIETE, {{"raison_sociale", "Chez Awa"}, {"nb_decimales_montant", 0}});
        creer(EMPLOYES, {{"code", "ALI"}, {"nom", "Ali"}, {"prenom", "Ali"}, {"salaire_base", 100}});
        creer(CATEGORIES_DEPENSES, {{"code", "EAU"}, {"libelle", "Eau"}});
    }
    // Deletes before it inserts, so a second call replaces the year and its status instead of
    // adding another. It writes the table directly: the test goes from open to closed without
    // running a closing procedure.
    void exercice(const char* statut) {
        db.execute("DELETE FROM exercices_comptables");
        db.insert("exercices_comptables",
                  {{"code", "2025"}, {"libelle", "2025"}, {"date_debut", "2025-01-01"}, {"date_fin", AVANT}, {"statut", statut}});
    }
    // Makes a piece with one free line of 100 and no article. The type can be changed, which is
    // how the tests also get a sales return.
    std::string facture(const char* jour, bool valider = false, const char* type = "FACTURE_VENTE") {
        auto piece = recu(type, {{{"designation", "Divers"}, {"prix_unitaire_ht", 100}}});
        piece.entete.mettre("date_document", jour);
        piece.valider = valider;
        return documents_recus::enregistrer(db, piece).document.entete.texte("numero");
    }
    // The payment is only 10, so that an invoice of 100 can take several. Without an invoice
    // number the service chooses what to pay by itself, and one of the checks relies on that.
    std::string payer(const char* jour, const std::string& facture = {}) {
        return reglements_service::regler(
            db, reglements_service::ENCAISSEMENT,
            {.tiers_code = "BINTA", .montant = 10, .mode_code = "CHQ", .facture_numero = facture, .jour = jour});
    }
    // Goes through the model rather than the expenses service, so that the caller can set the
    // status, draft or valid. The counter is static and keeps rising from one test to the next.
    std::string depenser(const char* jour, const char* statut) {
        static int n = 0;
        const std::string numero = "DEP-" + std::to_string(++n);
        BaseModel depense(
            db, DEPENSES,
            {{"numero", numero}, {"libelle", "Eau"}, {"date_depense", jour}, {"montant_ttc", 5}, {"statut", statut}});
        // A named local, so that it lives until the function returns and covers save(); an unnamed
        // temporary would be gone at the semicolon.
        const ActeLibre acte;
        // save() reports a refusal by returning false. Throwing the model's error lets refus()
        // read it in the same way as those of the services.
        if (!depense.save()) throw depense.erreur();
        return numero;
    }
    // The period starts and ends on the same day, so a payslip lies wholly inside the closed year
    // or wholly outside.
    std::string bulletin(const char* fin, const char* statut) {
        static int n = 0;
        const std::string numero = "BUL-" + std::to_string(++n);
        BaseModel b(
            db, BULLETINS_PAIE,
            {{"numero", numero}, {"employe_code", "ALI"}, {"periode_debut", fin}, {"periode_fin", fin}, {"statut", statut}});
        const ActeLibre acte;
        if (!b.save()) throw b.erreur();
        return numero;
    }
    // Each note moves 3 RIZ. The status is set on the header, so that BROUILLON gives a note that
    // has moved nothing yet.
    std::string bon(const char* type, const char* jour, const char* statut = "SAISI") {
        auto piece = recu(type, {{{"article_code", "RIZ"}, {"quantite", 3}, {"prix_unitaire_ht", 100}}});
        piece.entete.mettre({{"date_document", jour}, {"statut", statut}});
        return documents_recus::enregistrer(db, piece).document.entete.texte("numero");
    }
    // value() is taken without a check: the record must exist.
    Row ligne(const char* table, const std::string& numero) {
        return db.table(table).where("numero", "=", numero).first().value();
    }
};
SUR_CHAQUE_MOTEUR(ExerciceClos);

}  // namespace

TEST_P(ExerciceClos, rien_n_y_entre_n_y_change_ni_n_en_sort) {
    exercice("OUVERT");
    // The payment is made first, before this test has any invoice to settle. Its 10 therefore stay
    // free, and are applied to actuelle further down.
    const std::string paiement = payer(AVANT), finale = facture(AVANT, true), saisie = facture(AVANT),
                      actuelle = facture(DEPUIS, true), depense = depenser(AVANT, "VALIDE"),
                      brouillon = depenser(AVANT, "BROUILLON"), paie = bulletin(AVANT, "VALIDE"),
                      recente = depenser(DEPUIS, "VALIDE"), retour = facture(AVANT, true, "RETOUR_VENTE");
    exercice("CLOTURE_PROVISOIRE");
    // Takes whole rows, so that a change in any column shows, and sorts them by id, so that two
    // photographs can be compared on each engine. The allocations are included because a payment
    // can alter them without a new invoice.
    const auto photo = [&] {
        std::vector<Row> tout;
        for (const char* table : {"entetes_documents", "reglements", "depenses", "bulletins_paie", "affectations_reglements"})
            std::ranges::move(db.fetch_all(std::string("SELECT * FROM ") + table + " ORDER BY id"), std::back_inserter(tout));
        return tout;
    };
    const auto avant = photo();
    // Each label says what is tried and is printed when its check fails. The writes come at the
    // year from both sides: records dated in it, records brought back into it, and later ones that
    // would change it. A payment dated DEPUIS is refused too when it names saisie, since it would
    // make an invoice of 2025 final.
    const std::pair<const char*, std::function<void()>> refuses[] = {
        {"a new invoice", [&] { facture(AVANT, true); }},
        {"one that waits to be validated, and counts already", [&] { facture(AVANT); }},
        {"its head, before its lines",
         [&] {
             // Saves a header that has no lines yet, so the refusal has to come from the header
             // itself.
             DocumentEnCours piece(db, "FACTURE_ACHAT");
             piece.mettre({{"statut", "SAISI"}, {"date_document", AVANT}});
             piece.enregistrer();
         }},
        {"an invoice that becomes final", [&] { documents_service::valider(db, saisie); }},
        {"a payment that makes it so", [&] { payer(DEPUIS, saisie); }},
        {"a final invoice that is dated back",
         [&] { ecriture_documents::modifier_entete(db, entete(actuelle).entier("id"), {{"date_document", AVANT}}); }},
        {"its cancellation", [&] { documents_service::annuler(db, finale, "Erreur"); }},
        {"a new payment", [&] { payer(AVANT); }},
        {"its cancellation", [&] { reglements_service::annuler(db, paiement, "Erreur"); }},
        {"a new expense",
         [&] { depenses_service::enregistrer(db, {.categorie_code = "EAU", .montant = 1, .mode_code = "CHQ", .jour = AVANT}); }},
        {"an expense that is validated",
         [&] {
             // The draft already lies in the closed year; only its status moves, and that is
             // enough to be refused.
             auto d = modeles::par_code(db, DEPENSES, brouillon).value();
             const ActeLibre acte;
             if (!d.mettre("statut", "VALIDE").save()) throw d.erreur();
         }},
        {"an expense that changes",
         [&] {
             auto d = modeles::par_code(db, DEPENSES, depense).value();
             const ActeLibre acte;
             if (!d.mettre("montant_ttc", 6).save()) throw d.erreur();
         }},
        {"its cancellation", [&] { depenses_service::annuler(db, depense, "Erreur"); }},
        {"its deletion", [&] { std::ignore = modeles::par_code(db, DEPENSES, depense)->delete_(); }},
        {"a new payslip", [&] { bulletin(AVANT, "VALIDE"); }},
        {"its deletion", [&] { bulletins_service::supprimer(db, ligne("bulletins_paie", paie), {}); }},
    };
    for (const auto& [quoi, ecrire] : refuses) {
        // The text must name the year 2025. An error of another kind, such as a record not found,
        // would not pass for the expected refusal.
        EXPECT_THAT(refus(ecrire), HasSubstr("dans l'exercice clôturé 2025")) << quoi;
        // A write may throw after it has stored half its work; this catches it. Since nothing
        // remains, the next attempt starts from the same state.
        EXPECT_TRUE(photo() == avant) << quoi;
    }

    // The new year goes on, with what the old one left.
    payer(DEPUIS, finale);
    payer(DEPUIS);  // the oldest that may be paid
    // One payment of 10 named finale, the other named nothing and went there as well: 20. The
    // invoice saisie has the same date but gets 0, because paying it would make it final.
    EXPECT_EQ(entete(finale).reel("montant_regle"), 20);
    EXPECT_EQ(entete(saisie).reel("montant_regle"), 0);
    // The payment dates from the closed year, yet its free 10 may still settle an invoice of the
    // new one.
    db.bloc([&] { affectation_service::appliquer(db, paiement, {{{.numero = actuelle}, 10}}); });
    EXPECT_EQ(entete(actuelle).reel("montant_regle"), 10);
    using namespace reglements_service;
    const auto rendre = [&] {
        return regler(db, REMBOURSEMENT,
                      {.tiers_code = "BINTA", .montant = 10, .mode_code = "CHQ", .facture_numero = retour, .jour = DEPUIS});
    };
    // Refunds of a return made in 2025 can be given, cancelled and given again in the new year.
    // The result is 10 and not 20, so the cancelled one was taken back.
    reglements_service::annuler(db, rendre(), "Erreur");
    rendre();
    EXPECT_EQ(entete(retour).reel("montant_regle"), 10);
    depenses_service::annuler(db, recente, "Erreur");
    // A draft payslip is accepted at the very date where a valid one was refused.
    bulletin(AVANT, "BROUILLON");
    // An invoice that still waits may leave the closed year, and can be validated once it is out.
    // The delivery note of the next test may not, for its goods have moved.
    ecriture_documents::modifier_entete(db, entete(saisie).entier("id"), {{"date_document", DEPUIS}});
    documents_service::valider(db, saisie);
}

TEST_P(ExerciceClos, le_stock_reste_celui_qui_fut_signe) {
    article("RIZ", 1000, 100);
    exercice("OUVERT");
    // From 100 RIZ: 3 come in, 3 go out, and 3 more go out after the year. That leaves 97, the
    // figure the inventory starts from below; the draft moves nothing.
    const std::string recue = bon("BON_RECEPTION", AVANT), livree = bon("BON_LIVRAISON_CLI", AVANT),
                      recente = bon("BON_LIVRAISON_CLI", DEPUIS), brouillon = bon("BON_RECEPTION", DEPUIS, "BROUILLON");
    exercice("CLOTURE");
    // Holds the movements as well as the quantities: an exit and an entry that cancel out would
    // leave the stock equal but add two movements.
    const auto photo = [&] {
        return std::pair(db.fetch_all("SELECT * FROM mouvements_stock ORDER BY id"), db.fetch_all("SELECT * FROM stocks"));
    };
    const auto avant = photo();
    const auto dater = [&](const std::string& numero, const char* jour) {
        ecriture_documents::modifier_entete(db, entete(numero).entier("id"), {{"date_document", jour}});
    };
    using namespace mouvements_service;
    // The first two write movements with no document behind them; the others go through a note.
    // Even a draft is refused here, both when it is created in the year and when it is dated back
    // into it.
    const std::pair<const char*, std::function<void()>> refuses[] = {
        {"an entry", [&] { creer_entree(db, {.article_code = "RIZ", .depot_code = DEPOT, .quantite = 1}, {.jour = AVANT}); }},
        {"an exit", [&] { creer_sortie(db, {.article_code = "RIZ", .depot_code = DEPOT, .quantite = 1}, {.jour = AVANT}); }},
        {"a receipt note", [&] { bon("BON_RECEPTION", AVANT); }},
        {"a delivery note", [&] { bon("BON_LIVRAISON_CLI", AVANT); }},
        {"a draft", [&] { bon("BON_RECEPTION", AVANT, "BROUILLON"); }},
        {"a note that is dated back", [&] { dater(recente, AVANT); }},
        {"a draft that is", [&] { dater(brouillon, AVANT); }},
        {"one that leaves the year", [&] { dater(livree, DEPUIS); }},
        {"its cancellation", [&] { documents_service::annuler(db, livree, "Erreur"); }},
        {"its deletion", [&] { documents_service::supprimer(db, recue); }},
    };
    for (const auto& [quoi, ecrire] : refuses) {
        EXPECT_THAT(refus(ecrire), HasSubstr("dans l'exercice clôturé 2025")) << quoi;
        EXPECT_TRUE(photo() == avant) << quoi;
    }

    // What left or came is invoiced all the same.
    documents_service::valider(db, recue);
    documents_service::transformer(db, recue, "FACTURE_ACHAT");
    documents_service::transformer(db, livree, "FACTURE_VENTE");
    // Both notes have already moved their goods, so neither validating nor invoicing them adds a
    // movement.
    EXPECT_TRUE(photo() == avant);
    db.bloc([&] {
        // The goods were counted on the last evening of the closed year, but the correction from
        // 97 to 90 is written today.
        inventaire_service::ecrire(
            db, {.numero = "INV", .jour = aujourdhui()},
            {{.article_code = "RIZ", .depot_code = DEPOT, .avant = 97, .apres = 90, .compte_le = "2025-12-31 18:00:00"}});
    });
    // The first ten characters are the day, without the time. The movement bears the day of the
    // inventory and not that of the count, which is why the closed year does not refuse it.
    EXPECT_EQ(ligne("mouvements_stock", "INV-001").texte("date_mouvement").substr(0, 10), aujourdhui());
    // What moves today does so, even if its year was closed too early.
    db.execute("UPDATE exercices_comptables SET date_fin = '2099-12-31'");
    // No day is given, so the exit is of today, which the closed year now covers.
    creer_sortie(db, {.article_code = "RIZ", .depot_code = DEPOT, .quantite = 1});
    // The temporary string lives until the end of the whole statement, so its c_str() stays valid
    // while bon() runs.
    documents_service::annuler(db, bon("BON_LIVRAISON_CLI", aujourdhui().c_str()), "Erreur");
    // 90 after the inventory, less 1 for the exit; the 3 delivered came back with the
    // cancellation: 89.
    EXPECT_EQ(stock("RIZ"), 89);
}

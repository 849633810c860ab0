/*
 * Builds a small company of clients, invoices, one employee and one project, then checks which
 * references a search returns and in which order. The fixture's constructor inserts the data and
 * logs in as admin, so a test starts with that login until it connects someone else. The search
 * functions take the database handle but no user, so what they return also depends on the session
 * opened last. Rows a test adds come on top of the common set, which matters when reading the
 * expected lists.
 */
#include "services/recherche/recherche_service.h"

#include "modules/societe_model.h"
#include "services/droits/droits_de_test.h"

#include <gmock/gmock.h>

using namespace recherche_service;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// SUR_CHAQUE_MOTEUR registers this fixture for the TEST_P cases below, so an expectation has to
// hold for each parameter value, including the order of results.
class Recherche : public DroitsDeTest {
protected:
    Recherche() {
        ouvrir_projets(true);
        client("GAR", "Garage du Port");
        client("BOU", "Boulangerie 50% Beurre");
        facture("FV-2026-1", "2026-03-01", "Garage du Port");
        facture("FV-2025-9", "2025-11-01", "Garage du Port");
        facture("FV-2026-2", "2026-04-01", "Clinique");
        // FV-2026-2 is marked deleted after being created. It is the sole trace of "Clinique" at
        // this point, which lets a later search show that deleted documents stay out.
        db.update("entetes_documents", {{"deleted", 1}}, "numero = ?", {"FV-2026-2"});
        creer(EMPLOYES, {{"code", "E1"}, {"nom", "Garagiste"}, {"prenom", "Awa"}, {"date_embauche", "2026-01-01"}});
        creer(PROJETS, {{"code", "P1"}, {"libelle", "Nouveau garage"}, {"createur_login", "admin"}});
        rbac().login(db, *db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'"));
    }

    void ouvrir_projets(bool ouvert) {
        const ActeLibre acte;
        EXPECT_TRUE(societe_model::options(db).mettre("module_projets_actif", ouvert).save());
    }
    void client(const char* code, const char* nom) {
        creer(CLIENTS, {{"code", code}, {"raison_sociale", nom}, {"telephone1", "0102"}, {"ville", "Abidjan"}});
    }
    void facture(const char* numero, const char* date, const char* tiers) {
        creer(ENTETES_DOCUMENTS, {{"numero", numero},
                                  {"type_document", "FACTURE_VENTE"},
                                  {"sens", "VENTE"},
                                  {"date_document", date},
                                  {"tiers_type", "CLIENT"},
                                  {"tiers_nom", tiers},
                                  {"total_ttc", 11800}});
    }
    // Keeps the references in the order rechercher gave them, so ElementsAre checks the ranking as
    // well as the content.
    std::vector<std::string> trouver(std::string_view texte, const std::set<std::string>& categories = {},
                                     std::int64_t limite = LIMITE_DEFAUT) {
        std::vector<std::string> references;
        for (const auto& r : rechercher(db, texte, categories, limite)) references.push_back(r.reference);
        return references;
    }
};
SUR_CHAQUE_MOTEUR(Recherche);

}  // namespace

TEST_P(Recherche, chaque_mot_se_trouve_quelque_part_a_la_lettre) {
    // The words are looked up separately: "garage" is in the client's name and "2026" in the
    // number or date. FV-2025-9 has the first but not the second, and E1 was hired in 2026 but is
    // a "Garagiste", not a "garage".
    EXPECT_THAT(trouver("garage 2026"), ElementsAre("FV-2026-1"));
    EXPECT_THAT(trouver("GARAG"), ElementsAre("FV-2026-1", "FV-2025-9", "GAR", "E1", "P1"));
    // The limit applies per category, not to the whole answer: with 1, the older invoice drops out
    // but the client, the employee and the project remain.
    EXPECT_THAT(trouver("garag", {}, 1), ElementsAre("FV-2026-1", "GAR", "E1", "P1"));
    EXPECT_THAT(trouver("garag", {"CLIENT", "DOC:DEVIS_PROFORMA"}), ElementsAre("GAR"));
    EXPECT_THAT(trouver("50%"), ElementsAre("BOU"));
    // The underscore is an ordinary character here. Read as an SQL wildcard, "2_26" would match
    // "2026" and bring invoices back.
    EXPECT_THAT(trouver("2_26"), IsEmpty());
    EXPECT_THAT(trouver("clinique"), IsEmpty());
    facture("FV-2025-91", "2025-12-01", "Clinique");
    // FV-2025-91 also contains this text, yet an exact number wins alone. The shorter "fv-2025"
    // below is no complete number, so both come back, latest date first.
    EXPECT_THAT(trouver("FV-2025-9"), ElementsAre("FV-2025-9")) << "un numéro entier n'en désigne qu'un";
    EXPECT_THAT(trouver("fv-2025"), ElementsAre("FV-2025-91", "FV-2025-9"));
    EXPECT_THAT(trouver(std::string(300, 'x')), IsEmpty());
    // Once trimmed, a single letter is too short to search, although "g" occurs in many of the
    // names.
    EXPECT_THAT(trouver(" g "), IsEmpty());

    const Resultat document = rechercher(db, "garage 2026").front();
    EXPECT_EQ(document.categorie, "DOC:FACTURE_VENTE");
    EXPECT_EQ(document.cle, Value("FV-2026-1"));
    EXPECT_EQ(document.montant, 11800);
    const Resultat tiers = rechercher(db, "garage", {"CLIENT"}).front();
    EXPECT_EQ(tiers.libelle + " / " + tiers.detail, "Garage du Port / 0102 · Abidjan");
    EXPECT_EQ(tiers.montant, std::nullopt);
}

TEST_P(Recherche, les_pieces_des_clients_trouves_viennent_les_premieres) {
    // Links the invoices to client GAR by id, except FV-2025-9, which keeps just the client's name
    // as text.
    db.update("entetes_documents", {{"tiers_id", db.fetch_scalar("SELECT id FROM clients WHERE code = 'GAR'")}}, "numero <> ?",
              {"FV-2025-9"});
    // Hides the fixture's helper of the same name and goes through premiers instead of rechercher.
    const auto trouver = [&](const std::set<std::string>& categories) {
        std::vector<std::string> references;
        for (const auto& r : premiers(db, "garage", categories)) references.push_back(r.reference);
        return references;
    };
    // FV-2025-9 is absent because premiers reaches documents through the id of a client it found.
    // For the same reason, asking for invoices without the CLIENT category gives nothing below.
    EXPECT_THAT(trouver({"CLIENT", "PROJET", "REGLEMENT", "DOC:FACTURE_VENTE"}), ElementsAre("FV-2026-1", "GAR", "P1"));
    EXPECT_THAT(trouver({"CLIENT", "DOC:DEVIS_PROFORMA"}), ElementsAre("GAR"));
    EXPECT_THAT(trouver({"DOC:FACTURE_VENTE"}), IsEmpty());
}

TEST_P(Recherche, ne_montre_que_ce_que_l_utilisateur_peut_lister) {
    role("VENDEUR", {{"clients", {"LIST"}}, {"projets", {"LIST_OWN"}}});
    connecter("binta", {"VENDEUR"});
    creer(PROJETS, {{"code", "P2"}, {"libelle", "Garage de Binta"}, {"createur_login", "binta"}});
    // LIST_OWN narrows projects to those whose createur_login is the connected user: P2 is shown
    // and P1, created by admin, is not. Invoices and the employee vanish for lack of any right.
    EXPECT_THAT(trouver("garag"), ElementsAre("GAR", "P2"));
    EXPECT_THAT(trouver("garag", {"EMPLOYE"}), IsEmpty());
    std::vector<std::string> offerts;
    for (const auto& groupe : groupes(db)) offerts.push_back(groupe.code);
    EXPECT_THAT(offerts, ElementsAre("CLIENTS", "PROJETS"));

    // Closing the module removes projects from the results even though the role still grants
    // LIST_OWN.
    ouvrir_projets(false);
    EXPECT_THAT(trouver("garag"), ElementsAre("GAR"));
}

// Whoever sells passes the same rules: every way to an invoice, by every rule.

#include "modules/pos_model.h"
#include "passerelle/telephone_de_test.h"
#include "services/abonnements/abonnements_facturation.h"
#include "services/abonnements/abonnements_service.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/documents_service.h"

namespace {

// Sends an invoice down each of its routes under one rule at a time and reduces what happens to
// one word. essayer() works as awa for the client and the route's preparation, applies the rule,
// then runs the steps as the seller. Steps read client_ and remise_ when they run, not when they
// are built, so a rule set in between still reaches them. The seller's role and the phone's user
// share droits_, so that routes do not differ by their rights.
class ReglesPartout : public TelephoneDeTest {
protected:
    /// Part of a way to an invoice. What it has to tell joins `dit`.
    using Pas = std::function<void(const Accord& accord, std::vector<std::string>& dit)>;
    struct Route {
        const char* nom;
        /// What comes before the rule; gives the rest.
        std::function<std::vector<Pas>()> preparer;
        bool insiste = true;  // somebody is there to be asked
    };

    // Two RIZ at 1000 make 2000, above the 1500 of the credit rule. There is plenty in stock, and
    // it may go below zero until a rule forbids it.
    ReglesPartout() {
        option("taxe_defaut_vente", nullptr);
        option("module_abonnements_actif", 1);
        facturer("FACTURE");
        article("RIZ", 1000, 1000, {{"vendre_en_negatif", 1}});
        for (const char* ressource : {"entetes_documents", "tickets_pos", "reglements", "abonnements", "mouvements_stock"})
            droits_[ressource] = {"LIST", "VIEW", "CREATE", "UPDATE"};
        role("VENDEUR", droits_);
        vendeur_ = utilisateur("vendeur", {"VENDEUR"});
        db.insert("utilisateurs_caisses", {{"utilisateur_id", vendeur_["id"]}, {"caisse_id", caisse}});
        awa_ = modeles::par_code(db, UTILISATEURS, "awa")->valeurs();
        appairer();
        connecter_mobile("koffi", droits_);
    }

    // The order here is that of the columns of `attendu` in the test, which goes by index: a route
    // added or moved needs the same change in every rule.
    std::vector<Route> routes() {
        return {
            {"desk",
             [this] {
                 // Shared by both steps: the second validates the document under the number it has
                 // once the first has saved it.
                 auto facture = std::make_shared<DocumentEnCours>(db, DocumentEnCours::Type("FACTURE_VENTE"));
                 return std::vector<Pas>{
                     [=, this](const Accord& accord, auto& dit) {
                         // A refused step runs again on the same object, so it first goes back to
                         // what is stored and does not build on what the refused try left in
                         // memory.
                         facture->relire();
                         facture->mettre({{"tiers_id", client_["id"]}, {"tiers_nom", "Client"}, {"statut", "SAISI"}});
                         LigneDocument ligne = facture->ligne("RIZ", 2);
                         ligne.remise_pct = remise_;
                         facture->poser(ligne);
                         std::ranges::move(facture->avertissements(), std::back_inserter(dit));
                         facture->enregistrer(accord);
                     },
                     [=, this](const Accord& accord, auto&) { documents_service::valider(db, facture->numero(), {}, accord); }};
             }},
            {"phone",
             [this] {
                 // Recording and validating go in one request. A status of 400 or more becomes a
                 // plain ErreurMetier, so that essayer() sees a refusal here as it does at the
                 // desk.
                 return std::vector<Pas>{[this](const Accord&, auto& dit) {
                     const Reponse r = operer("documents.enregistrer",
                                              {{"type_document", "FACTURE_VENTE"},
                                               {"tiers_code", client_["code"].texte()},
                                               {"lignes", {{{"article_code", "RIZ"}, {"quantite", 2}, {"remise", remise_}}}},
                                               {"valider", true}});
                     if (r.statut >= 400) throw ErreurMetier(r.corps["message"].get<std::string>());
                     for (const auto& texte : r.corps["resultat"]["avertissements"]) dit.push_back(texte);
                 }};
             },
             false},
            {"till",
             [this] {
                 return std::vector<Pas>{[this](const Accord&, auto&) {
                     vendre({{.article_code = "RIZ", .quantite = 2, .remise = remise_}}, client_.texte("code"));
                 }};
             },
             false},
            {"till's closing",
             [this] {
                 // The sale is made before the rule, in RECAP mode, so only the closing is judged.
                 // Afterwards FACTURE is set again, the mode in which the till route sells.
                 facturer("RECAP");
                 vendre({{"RIZ", 2}}, client_.texte("code"));
                 return std::vector<Pas>{[this](const Accord&, auto& dit) {
                     sessions_caisse::cloturer(db, session, {}, &dit);
                     facturer("FACTURE");
                 }};
             }},
            {"copy",
             [this] {
                 // source() runs before the rule, so only the copy meets it. SAISI leaves that
                 // copy to be validated by the second step.
                 const std::string facture = source("FACTURE_VENTE");
                 return puis_valider([=, this](const Accord& accord) {
                     return documents_service::dupliquer(db, facture, "FACTURE_VENTE", {.statut = "SAISI", .accord = accord});
                 });
             }},
            {"transformation",
             [this] {
                 const std::string devis = source("DEVIS_PROFORMA");
                 return puis_valider([=, this](const Accord& accord) {
                     return documents_service::transformer(db, devis, "FACTURE_VENTE", {.statut = "SAISI", .accord = accord});
                 });
             }},
            {"another client",
             [this] {
                 // This invoice is validated before the rule falls, and client_ is put on it only
                 // in the step. Both stock rules expect "done" here: changing the client does not
                 // take the goods a second time.
                 auto piece = recu("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 2}}});
                 piece.entete.mettre("date_echeance", "2999-12-31");
                 piece.valider = true;
                 const Row facture = documents_recus::enregistrer(db, piece).document.entete;
                 return std::vector<Pas>{[=, this](const Accord& accord, auto&) {
                     DocumentEnCours reprise(db, facture);
                     reprise.mettre({{"tiers_id", client_["id"]}, {"tiers_nom", "Client"}});
                     reprise.enregistrer(accord);
                 }};
             }},
            {"subscription",
             [this] {
                 // The line names no article, so the stock rules have nothing to hold on to; 1 at
                 // 2000 is still above the credit limit.
                 const std::int64_t id =
                     abonnements_service::enregistrer(db,
                                                      {{"libelle", "Accès"},
                                                       {"sens", "VENTE"},
                                                       {"tiers_id", client_["id"]},
                                                       {"date_debut", "2026-01-01"},
                                                       {"unite_periode", "MOIS"},
                                                       {"intervalle", 1},
                                                       {"delai_paiement_jours", 30}},
                                                      {{{"designation", "Accès"}, {"quantite", 1}, {"prix_unitaire_ht", 2000}}});
                 return std::vector<Pas>{[=, this](const Accord&, auto& dit) {
                     const auto bilan = abonnements_facturation::facturer(db, {{id, Date::lire("2026-01-01").value()}});
                     // Billing reports a refusal in its result, so it is turned into an exception
                     // here for essayer() to catch. One due date is asked for, and it is expected
                     // in either `refusees` or `factures`.
                     if (!bilan.refusees.empty()) throw ErreurMetier(bilan.refusees.front().motif_refus);
                     dit = bilan.factures.front().constat;
                 }};
             }},
        };
    }

    /// "refused", "asked", "told", or "done" when the rule has nothing to say there.
    std::string essayer(const Route& route, const std::function<void()>& regle) {
        // Each try gets a client of its own, C1, C2 and so on: debts from an earlier route do not
        // count, and rules set on the client need no lifting.
        static int n = 0;
        rbac().login(db, awa_);
        client_ =
            creer(CLIENTS, {{"code", "C" + std::to_string(++n)}, {"raison_sociale", "Client"}, {"delai_paiement", 30}}).valeurs();
        // This is what undoes the discount rule, whose `lever` is empty.
        remise_ = 0;
        if (!pos_model::session_active(db, caisse)) ouvrir(0);
        // Before the rule and still as awa, so that the preparation itself is not what gets
        // refused.
        const auto suite = route.preparer();
        regle();
        rbac().login(db, vendeur_);
        Accord accord;
        std::vector<std::string> dit;
        // A step is tried until it passes or is refused for good, and consent stays in `accord`
        // for the steps that follow. Credit limit at the desk: a try throws, its genre joins
        // `malgre`, the next try passes, and the result is "asked". The loop goes on only when a
        // refusal brings a new genre.
        for (const Pas& pas : suite)
            for (;;) {
                const auto avant = photo();
                try {
                    pas(accord, dit);
                    break;
                } catch (const ErreurMetier& e) {
                    EXPECT_TRUE(photo() == avant) << route.nom << " leaves something behind: " << e.what();
                    // Null for an ErreurMetier of another type, which counts as final. The insert
                    // comes last in the condition: a route that cannot insist adds nothing to
                    // `malgre`, and a genre refused a second time fails to go in and ends the try.
                    const auto* refus = dynamic_cast<const RefusDocument*>(&e);
                    if (!route.insiste || !refus || !refus->peut_insister() || !accord.malgre.insert(refus->genre).second)
                        return "refused";
                }
            }
        // Having to insist outweighs warnings: a route with both counts as asked.
        return !accord.malgre.empty() ? "asked" : !dit.empty() ? "told" : "done";
    }

    Row client_;
    double remise_ = 0;

private:
    /// As the desk does with a document that came from another.
    std::vector<Pas> puis_valider(std::function<std::string(const Accord&)> faire) {
        // The first step writes the number and the second reads it; both hold the same string
        // through their own copy of the pointer.
        const auto numero = std::make_shared<std::string>();
        return {[=](const Accord& accord, auto&) { *numero = faire(accord); },
                [=, this](const Accord& accord, auto&) { documents_service::valider(db, *numero, {}, accord); }};
    }
    std::string source(const char* type) {
        auto piece = recu(type, {{{"article_code", "RIZ"}, {"quantite", 2}}});
        piece.entete.mettre("tiers_code", client_["code"]);
        return documents_recus::enregistrer(db, piece).document.entete.texte("numero");
    }
    /// What is owed, paid, sold and left.
    std::vector<Row> photo() {
        // Rows are read in a fixed order, so that two photos can be compared directly. The invoice
        // counter is among them: a refused invoice may not use up a number.
        std::vector<Row> tout;
        for (const char* lecture :
             {"SELECT numero, statut, total_ttc, montant_restant FROM entetes_documents ORDER BY id",
              "SELECT document_numero, quantite_livree FROM lignes_documents ORDER BY id",
              "SELECT numero, montant, statut FROM reglements ORDER BY id", "SELECT numero, statut FROM tickets_pos ORDER BY id",
              "SELECT article_code, quantite_reelle, quantite_reservee FROM stocks ORDER BY id",
              "SELECT derniere_valeur FROM parametres_numerotation WHERE code_type = 'FACTURE_VENTE'",
              "SELECT montant FROM mouvements_caisse ORDER BY id", "SELECT statut FROM sessions_caisse ORDER BY id"})
            std::ranges::move(db.fetch_all(lecture), std::back_inserter(tout));
        return tout;
    }

    std::map<std::string, Permissions> droits_;
    Row awa_, vendeur_;
};
SUR_CHAQUE_MOTEUR(ReglesPartout);

}  // namespace

TEST_P(ReglesPartout, chaque_chemin_vers_une_facture_les_passe_toutes) {
    // Gives a rule to run later. The client's id is read when the rule falls, since client_ is
    // replaced at each try.
    const auto client = [this](const char* colonne, const Value& valeur) {
        return [=, this] { db.update("clients", {{colonne, valeur}}, "id = ?", {client_["id"]}); };
    };
    const auto exercice = [this](const char* statut) {
        // One year from 2000 to 2999 replaces all others, so that the dates of these routes fall
        // in it, the subscription's 2026-01-01 included.
        db.execute("DELETE FROM exercices_comptables");
        db.insert(
            "exercices_comptables",
            {{"code", "EX"}, {"libelle", "EX"}, {"date_debut", "2000-01-01"}, {"date_fin", "2999-12-31"}, {"statut", statut}});
    };
    const double plein = stock("RIZ");
    // The till's closing is refused by no rule: the table expects it to be told or done, because
    // the sale has already taken place.
    const struct {
        const char* nom;
        std::function<void()> poser, lever;
        std::vector<const char*> attendu;  // desk, phone, till, closing, copy, transformation, another client, subscription
    } regles[] = {
        {"credit limit",
         client("plafond_credit", 1500),
         [] {},
         {"asked", "refused", "done", "done", "asked", "asked", "asked", "told"}},
        {"blocked client",
         client("est_bloque", 1),
         [] {},
         {"asked", "refused", "refused", "told", "asked", "asked", "asked", "refused"}},
        {"credit forbidden",
         [this] { option("vente_credit_interdite", 1); },
         [this] { option("vente_credit_interdite", 0); },
         {"refused", "refused", "done", "done", "refused", "refused", "refused", "told"}},
        {"discount", [this] { remise_ = 90; }, [] {}, {"told", "told", "refused", "done", "done", "done", "done", "done"}},
        {"closed year",
         [=] { exercice("CLOTURE"); },
         [=] { exercice("OUVERT"); },
         {"refused", "refused", "refused", "told", "refused", "refused", "refused", "told"}},
        {"stock",
         [this] { db.execute("UPDATE stocks SET quantite_reelle = 1"); },
         [=, this] { db.update("stocks", {{"quantite_reelle", plein}}, "article_code = ?", {"RIZ"}); },
         {"asked", "refused", "done", "done", "asked", "asked", "done", "done"}},
        {"stock that may not go below zero",
         [this] {
             // One left for two sold. `lever` gives back the quantity but not vendre_en_negatif;
             // as this rule stands last, no other meets the changed article. A rule placed after
             // it would.
             db.execute("UPDATE stocks SET quantite_reelle = 1");
             db.execute("UPDATE articles SET vendre_en_negatif = 0");
         },
         [=, this] { db.update("stocks", {{"quantite_reelle", plein}}, "article_code = ?", {"RIZ"}); },
         {"refused", "refused", "refused", "done", "refused", "refused", "done", "done"}},
    };
    const auto chemins = routes();
    for (const auto& regle : regles)
        for (std::size_t i = 0; i < chemins.size(); ++i) {
            // A mismatch does not stop the loop. The rule is lifted after each route and not after
            // the last one, because the next route has to prepare itself without it.
            EXPECT_EQ(essayer(chemins[i], regle.poser), regle.attendu[i]) << chemins[i].nom << " by " << regle.nom;
            regle.lever();
        }
}

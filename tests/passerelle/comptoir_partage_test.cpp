// Six stations and two phones sell at one register at the same time: none is refused, and nothing is lost or written twice.
// VERNALIS_SECONDES=300 makes it long, and prints what came of it.

#include "aide/processus_de_test.h"
#include "config/chemins.h"
#include "passerelle/telephone_de_test.h"

#include <future>

namespace {

// The shop in which all the sellers meet: three articles at 1000 without tax, a paired phone,
// koffi connected with the right to sell, and a drawer opened with 50,000. Each seller has a
// connection or a process of its own and shares nothing but the base, plus the tokens, which are
// read and not changed.
class ComptoirPartage : public TelephoneDeTest {
protected:
    ComptoirPartage() {
        for (const char* code : {"RIZ", "SEL", "LAMPE"}) article(code, 1000, STOCK, {{"non_soumis_taxes", 1}});
        appairer();
        connecter_mobile("koffi", {{"tickets_pos", {"CREATE"}}, {"entetes_documents", {"CREATE"}}, {"reglements", {"CREATE"}}});
        facturer("FACTURE");  // each sale takes three numbers, which a phone holds to its end
        ouvrir(50000);
        // atoi gives 0 for a text that is no number, and the phones then sell nothing.
        if (const char* demande = std::getenv("VERNALIS_SECONDES")) secondes = std::atoi(demande);
    }

    // What one seller has to report. Each fills its own and the test adds them up once they are
    // done, so no lock is needed.
    struct Bilan {
        std::map<std::string, int> faits = {};
        std::vector<std::string> refus = {};
        int plus_long = 0;  // ms

        // Reads an outcome such as "ticket 12", whose last word is a time in milliseconds. Without
        // a blank, rfind gives npos and npos + 1 is 0, so the whole text goes to atoi: "(rien)"
        // counts 0 ms and lands among the refusals.
        void ajouter(const std::string& issue) {
            const auto blanc = issue.rfind(' ');
            plus_long = std::max(plus_long, std::atoi(issue.c_str() + blanc + 1));
            if (issue.starts_with("ticket ") || issue.starts_with("facture "))
                ++faits[issue.substr(0, issue.find(' '))];
            else
                refus.push_back(issue);
        }
    };

    // Runs a station as a separate process, which gets the engine, a login and the connection as
    // name=value pairs. It then sells for the given seconds and writes one line per sale until
    // "fini".
    Bilan poste(int graine) const {
        std::vector<std::string> commande = {(chemins::executable().parent_path() / "poste_de_test").string(),
                                             nom_moteur(base->moteur()), "awa", "0"};
        for (const auto& [nom, valeur] : base.params()) commande.push_back(nom + "=" + valeur.texte());
        ProcessusDeTest processus(commande);
        // This line has to be taken off first, or it would be counted as a refused sale.
        processus.ligne();  // its session
        processus.dire("servir " + std::to_string(graine) + " " + std::to_string(secondes));
        Bilan bilan;
        for (std::string issue; (issue = processus.ligne()) != "fini";) {
            bilan.ajouter(issue);
            // The process has gone or says nothing more. The line is already among the refusals,
            // so the test fails instead of waiting for a "fini" that won't come.
            if (issue == "(parti)" || issue == "(rien)") break;
        }
        return bilan;
    }

    /// Sells at the counter and on credit, in turns, through a gateway of its own.
    Bilan telephone(int rang) const {
        using Horloge = std::chrono::steady_clock;
        // Declared before the Routeur, which works on it, and therefore destroyed after it.
        const auto sienne = base.ouvrir();
        Routeur routeur(*sienne);
        Bilan bilan;
        int n = 0;
        for (const auto fin = Horloge::now() + std::chrono::seconds(secondes); Horloge::now() < fin; ++n) {
            // Even turns are paid at the counter, odd ones go on credit.
            const bool credit = n % 2;
            Requete r;
            r.methode = "POST";
            r.chemin = credit ? "/api/v1/op/vente.vendre_credit" : "/api/v1/ventes";
            r.ip = LOCALE;
            r.entetes = {{"x-vnl-appareil", jeton_appareil}, {"authorization", "Bearer " + jeton_session}};
            // Two SEL and one RIZ make 3000. The counter sale pays it all, and the credit sale
            // pays 1000 and leaves 2000 owed.
            const Json vente = {
                {"client_code", credit ? "BINTA" : ""},
                {"lignes", {{{"article_code", "SEL"}, {"quantite", 2}}, {{"article_code", "RIZ"}, {"quantite", 1}}}},
                {"paiements", {{{"mode", "ESP"}, {"montant", credit ? 1000 : 3000}}}}};
            // An operation takes its arguments under args, the sales route takes them bare;
            // id_requete stands at the top in both.
            r.corps = credit ? Json({{"args", vente}}) : vente;
            // The rank and the turn make the id unique. Were it repeated, the gateway would give
            // back the earlier answer and no sale would be written.
            r.corps["id_requete"] = "telephone-" + std::to_string(rang) + "-" + std::to_string(n);
            const auto debut = Horloge::now();
            const Reponse reponse = routeur.traiter(r);
            // Put in the form that ajouter reads, with the time last. Any status but 201 counts as
            // a refusal and keeps its body, which the failed test then shows.
            bilan.ajouter((reponse.statut == 201 ? credit ? "facture" : "ticket" : "refus " + reponse.corps.dump()) + " " +
                          std::to_string(std::chrono::duration_cast<std::chrono::milliseconds>(Horloge::now() - debut).count()));
        }
        return bilan;
    }

    // Far more than can be sold in the time, so no sale is refused for want of stock.
    static constexpr double STOCK = 1e6;
    int secondes = 2;
};
SUR_CHAQUE_MOTEUR(ComptoirPartage);

}  // namespace

TEST_P(ComptoirPartage, aucune_vente_n_est_refusee_perdue_ni_doublee) {
    std::vector<std::future<Bilan>> vendeurs;
    for (int i = 0; i < 6; ++i) vendeurs.push_back(std::async(std::launch::async, [this, i] { return poste(i); }));
    for (int i = 0; i < 2; ++i) vendeurs.push_back(std::async(std::launch::async, [this, i] { return telephone(i); }));
    Bilan tous;
    for (auto& vendeur : vendeurs) {
        // get waits for the seller, and throws here what was thrown in its thread.
        const Bilan bilan = vendeur.get();
        for (const auto& [genre, nombre] : bilan.faits) tous.faits[genre] += nombre;
        std::ranges::copy(bilan.refus, std::back_inserter(tous.refus));
        tous.plus_long = std::max(tous.plus_long, bilan.plus_long);
    }
    EXPECT_THAT(tous.refus, testing::IsEmpty());
    EXPECT_EQ(db.table("tickets_pos").count(), tous.faits["ticket"]);
    // A ticket writes a document of its own as well, so the documents are the tickets and the
    // invoices together.
    EXPECT_EQ(db.table("entetes_documents").count(), tous.faits["ticket"] + tous.faits["facture"]);

    // Goods and money, from one end to the other.
    const double vendus = db.fetch_scalar("SELECT SUM(quantite) FROM lignes_tickets_pos").reel() +
                          db.fetch_scalar(
                                "SELECT SUM(l.quantite_commandee) FROM entetes_documents e JOIN lignes_documents l"
                                " ON l.document_numero = e.numero WHERE e.impact_stock = 1")
                              .reel(),
                 vendu = db.fetch_scalar("SELECT SUM(total_ttc) FROM tickets_pos").reel() +
                         db.fetch_scalar("SELECT SUM(total_ttc) FROM entetes_documents WHERE impact_stock = 1").reel(),
                 credit = db.fetch_scalar("SELECT SUM(montant_restant) FROM entetes_documents").reel();
    // Documents are counted where impact_stock is 1, beside the ticket lines. The sum holds only
    // if the document of a ticket is not among them, or its goods would count twice.
    EXPECT_EQ(stock("RIZ") + stock("SEL") + stock("LAMPE"), 3 * STOCK - vendus);
    // What was sold less what is still owed must be in the drawer, on top of the 50,000 it opened
    // with.
    EXPECT_EQ(tiroir(), 50000 + vendu - credit);
    EXPECT_EQ(especes(), tiroir());
    verifier_la_caisse();
    if (std::getenv("VERNALIS_SECONDES"))
        std::cout << nom_moteur(GetParam()) << " : " << tous.faits["ticket"] << " tickets, " << tous.faits["facture"]
                  << " factures, " << tous.refus.size() << " refus, la plus longue " << tous.plus_long << " ms" << std::endl;
}

// What the screens read and write on each engine, with the questions that wait for an answer: a station on Wi-Fi pays each of
// them. The servers are those of `outils/serveurs`.

#include "aide/base_de_test.h"
#include "aide/relais_de_test.h"
#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "mesure.h"
#include "modules/modeles.h"
#include "services/abonnements/abonnements_facturation.h"
#include "services/articles/articles_abonnement.h"
#include "services/caisse/caisse_defaut.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/tickets_service.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/document_saisie_service.h"
#include "services/documents/documents_recus.h"
#include "services/documents/documents_service.h"
#include "services/droits/rbac.h"
#include "services/reglements/reglements_service.h"
#include "services/stock/mouvements_service.h"

namespace {

std::string code(int i) {
    // Three digits are enough for the 60 articles: code(7) gives A007.
    return "A" + avec_zeros(std::to_string(i), 3);
}

// A station on one engine: it fills a new company, then measures the same operations whatever the
// engine, so that the figures can be compared.
class Poste {
public:
    explicit Poste(Moteur moteur) : moteur_(moteur), base_(moteur, BaseDeTest::SOCIETE) {
        // SQLite has no server to reach, so it gets no relay and no count of round trips.
        if (moteur != Moteur::SQLITE) relais_.emplace(base_.params());
        // With a relay, the connection goes through it and not straight to the server. This is
        // what lets the exchanges be counted.
        db_ = relais_ ? std::make_unique<DatabaseWorker>(moteur, relais_->params) : base_.ouvrir();
        rbac().login(*db_, *db_->fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'"));
        db_->insert("clients", {{"code", "C1"}, {"raison_sociale", "Binta"}});
        // Read back for the id that the base gave, which the desk entry and the contracts need.
        client_ = *db_->fetch_one("SELECT id, raison_sociale FROM clients WHERE code = 'C1'");
        // Prices run from 100 for A001 to 6,000 for A060. The sales below take one piece a line,
        // so 1,000 in stock last through the repeated runs.
        for (int i = 1; i <= 60; ++i) {
            db_->insert("articles", {{"code", code(i)}, {"designation", "Article " + code(i)}, {"prix_vente_ht", 100 * i}});
            mouvements_service::creer_entree(*db_, {.article_code = code(i), .depot_code = "DEPOT-PRINCIPAL", .quantite = 1000});
        }
    }

    void mesurer() {
        // Shared by all the operations, so they go round the 60 articles: 0 gives A001, 59 gives
        // A060 and 60 gives A001 again.
        int suivant = 0;
        const auto facture = [&](int lignes, bool valider = true) {
            documents_recus::Recu recu{.type_document = "FACTURE_VENTE",
                                       .entete = {{"tiers_code", "C1"}},
                                       .lignes = std::vector<Row>(),
                                       .valider = valider,
                                       .accord = {.malgre = {RefusDocument::DEJA_PASSE}}};  // as phones send it
            while (lignes-- > 0) recu.lignes->push_back({{"article_code", code(1 + suivant++ % 60)}, {"quantite", 1}});
            return documents_recus::enregistrer(*db_, recu).document.entete;
        };
        operation("facture_20_lignes", [&] { facture(20); });
        operation("facture_1_ligne", [&] { facture(1); });
        operation("facture_20_lignes_bureau", [&] { saisir(20, suivant); });
        // The invoice is saved unvalidated first, so this pays for two calls of the services where
        // the operation before needs one.
        operation("facture_1_ligne_puis_validee", [&] { documents_service::valider(*db_, facture(1, false).texte("numero")); });
        std::vector<std::string> dues;
        // Prepared outside the measure, so that a payment does not include the creation of its
        // invoice.
        for (int i = 0; i < 40; ++i) dues.push_back(facture(1).texte("numero"));
        operation("reglement", [&] {
            reglements_service::regler(*db_, reglements_service::ENCAISSEMENT,
                                       {.tiers_code = "C1", .montant = 1, .mode_code = "ESP", .facture_numero = dues.front()});
            // The invoice just paid goes to the back and the next one comes to the front. Paying 1
            // on a price of at least 100 leaves it open when its turn comes again.
            std::ranges::rotate(dues, dues.begin() + 1);
        });
        operation("entree_de_stock", [&] {
            mouvements_service::creer_entree(*db_, {.article_code = code(1), .depot_code = "DEPOT-PRINCIPAL", .quantite = 1});
        });
        // The modules are turned on before the till is created and its session opened. The session
        // is opened once, outside the timing, and shared by all the sales.
        db_->execute("UPDATE options_logiciel SET module_pos_actif = 1, module_caisse_actif = 1");
        assurer_caisse_defaut(*db_);
        const Value caisse = db_->fetch_scalar("SELECT MIN(id) FROM caisses");
        const auto session = poste_de_vente::ouvrir(*db_, caisse.entier()).entier("id");
        operation("vente_comptoir_3_articles", [&] {
            // Elements in braces are evaluated from left to right, so the three increments give
            // three successive articles. The dearest three cost 17,700 before tax, so a million in
            // cash covers any of these sales.
            tickets_service::encaisser(
                *db_, {.session_id = session,
                       .lignes = {{code(1 + suivant++ % 60), 1}, {code(1 + suivant++ % 60), 1}, {code(1 + suivant++ % 60), 1}},
                       .paiements = {{"ESP", 1e6}}});
        });
        // Left to the end because it turns on the subscriptions module: the operations above are
        // measured without it.
        abonner(20);
        operation("abonnements_dus", [&] { abonnements_facturation::echeances_a_facturer(*db_); });
    }

private:
    /// As somebody does at the desk: the head, then each line as soon as it is confirmed.
    void saisir(int lignes, int& suivant) {
        // Saved once for the head and once after each line, so 20 lines make 21 saves. That is
        // what sets it apart from an invoice received whole.
        DocumentEnCours facture(*db_, "FACTURE_VENTE");
        {
            // The grouping lasts as long as this object, so the braces decide which readings
            // belong together: here, those of the head.
            const LecturesGroupees lectures(*db_);
            facture.mettre(
                {{"tiers_id", client_["id"]}, {"tiers_nom", client_["raison_sociale"]}, {"depot_code", "DEPOT-PRINCIPAL"}});
            facture.enregistrer();
        }
        while (lignes-- > 0) {
            // Declared outside the inner braces because one group of readings fills it and the
            // next one uses it.
            LigneDocument ligne;
            {  // the article is typed, and the band shows it
                const LecturesGroupees lectures(*db_);
                const std::string tape = code(1 + suivant++ % 60);
                // Announces the questions that the calls below are about to ask, so it must come
                // before them and with the same article and depot.
                db_->prevoir(document_saisie_service::questions(*db_, facture.prix(), tape, "DEPOT-PRINCIPAL"));
                const auto article = recherche_articles::chercher_article(*db_, tape);
                // An article that is reserved ends the whole entry, not just this line.
                if (!articles_abonnement::motif_reserve(*db_, article->code).empty()) return;
                ligne = facture.prix().proposer(*article);
                // The result is dropped: the reading counts for its cost, as the desk shows the
                // stock beside the line.
                document_saisie_service::stock_disponible(*db_, article->code, "DEPOT-PRINCIPAL");
            }
            // A new group, because confirming the line is another act than typing the article,
            // with its own wait.
            const LecturesGroupees lectures(*db_);
            facture.poser(ligne);
            facture.enregistrer();
        }
    }

    /// Contracts of two articles, each with periods to bill.
    void abonner(int contrats) {
        db_->execute("UPDATE options_logiciel SET module_abonnements_actif = 1");
        for (int i = 1; i <= contrats; ++i) {
            // A start two months before today leaves periods already elapsed, so there is
            // something to bill. The id returned ties the two lines to the contract.
            const Value id = db_->insert("abonnements", {{"numero", "ABO-" + std::to_string(i)},
                                                         {"libelle", "Entretien"},
                                                         {"sens", "VENTE"},
                                                         {"tiers_id", client_["id"]},
                                                         {"tiers_nom", client_["raison_sociale"]},
                                                         {"date_debut", Date::aujourdhui().plus_mois(-2).texte()}});
            // Contract 1 takes A002 and A003, contract 20 takes A021 and A022, all within the 60
            // articles. The prices are 1,000 and 2,000.
            for (int l = 1; l <= 2; ++l)
                db_->insert("lignes_abonnements", {{"abonnement_id", id},
                                                   {"numero_ligne", l},
                                                   {"article_code", code(i + l)},
                                                   {"designation", "Entretien"},
                                                   {"prix_unitaire_ht", 1000 * l}});
        }
    }

    /// Once to have its statements ready, then what it costs each time.
    template <typename Travail>
    void operation(const std::string& nom, Travail&& travail) {
        // These runs are left out of both figures, so that what is done once on a connection does
        // not weigh on them.
        travail();
        travail();
        // The relay counts since it was opened, so the cost of one run is a difference: 120 before
        // and 134 after make 14 round trips.
        const int avant = relais_ ? relais_->trajets.load() : 0;
        travail();
        const int trajets = relais_ ? relais_->trajets - avant : 0;
        const std::string moteur = minuscules(nom_moteur(moteur_));
        // Timed apart from the counted run, as duree may repeat the work and would swell the
        // count.
        figure((nom + "_" + moteur).c_str(), duree(travail) * 1000, "ms");
        if (relais_) figure((nom + "_trajets_" + moteur).c_str(), trajets, "trajets");
    }

    const Moteur moteur_;
    // The order of the members matters: they are destroyed in reverse, so the connection closes
    // before the relay it goes through, and the relay before the base.
    const BaseDeTest base_;
    std::optional<RelaisDeTest> relais_;
    std::unique_ptr<DatabaseWorker> db_;
    Row client_;
};

}  // namespace

int main() {
    // Each station is a temporary, gone with its connection and its base before the next engine
    // starts.
    for (const Moteur moteur : moteurs_presents()) Poste(moteur).mesurer();
}

// What two programs on one base do to each other. The second one is a process of its own.

#include "aide/processus_de_test.h"
#include "base/dates.h"
#include "config/chemins.h"
#include "services/donnees/veilleur.h"
#include "services/droits/droits_de_test.h"
#include "services/postes/commandes.h"
#include "services/postes/messages.h"
#include "services/postes/poste.h"
#include "services/postes/presence.h"
#include "services/postes/signal_reseau.h"
#include "services/postes/verrous.h"
#include "services/societe/numerotation.h"
#include "utils/reseau.h"

#include <future>
#include <random>
#include <set>

using testing::ElementsAre;
using testing::EndsWith;
using testing::StartsWith;

namespace {

// Awa, an administrator, works inside this process, while the second station is a program started
// with the command from poste_de. The two meet through the same base and the same UDP port. The
// constructor joins as a station and the destructor leaves, so awa is listed as connected during
// every test.
class Postes : public DroitsDeTest {
protected:
    Postes() {
        connecter("awa", {"ADMIN"});
        utilisateur("binta");
        poste::rejoindre(db);
    }
    ~Postes() override { poste::quitter(db); }

    /// What starts the second station as this user.
    std::vector<std::string> poste_de(const std::string& login) const {
        // The arguments come in a fixed order: engine, login, port, then the connection parameters
        // as name=value.
        std::vector<std::string> commande = {(chemins::executable().parent_path() / "poste_de_test").string(),
                                             nom_moteur(db.moteur()), login, std::to_string(port)};
        for (const auto& [nom, valeur] : base.params()) commande.push_back(nom + "=" + valeur.texte());
        return commande;
    }
    std::vector<std::string> connectes() {
        std::vector<std::string> logins;
        for (const auto& row : postes::postes_connectes(db)) logins.push_back(row.texte("utilisateur_login"));
        return logins;
    }
    /// As if this session had been silent for so long.
    void vieillir(const std::string& session, int secondes) {
        // Counts back from the server's clock, so a difference with this machine's clock cannot
        // distort the age.
        const auto instant = *lire_instant(db.maintenant_serveur()) - std::chrono::seconds(secondes);
        db.update("postes_connectes", {{"derniere_presence", horodatage(instant)}}, "session_id = ?", {session});
    }

    // Falls between 20000 and 31999. Drawn at random, it rarely meets the port of another run on
    // the same machine. It must stay declared before signal, which is built from it.
    const std::uint16_t port = static_cast<std::uint16_t>(20000 + std::random_device{}() % 12000);
    const SignalReseau signal{port, {"127.0.0.1"}};
};
SUR_CHAQUE_MOTEUR(Postes);

}  // namespace

TEST_P(Postes, deux_postes_se_voient_se_parlent_et_ne_modifient_pas_la_meme_piece) {
    ProcessusDeTest autre(poste_de("binta"));
    // The first line the other program prints is its session id. Reading it also waits until that
    // station has joined, without which the list below could miss binta.
    const std::string session = autre.ligne();
    EXPECT_THAT(connectes(), ElementsAre("awa", "binta"));

    messages::envoyer(db, "binta", "  Le camion est là.\n");
    // Wakes the other station, which then reads the message from the base and prints it, trimmed.
    ASSERT_TRUE(signal.emettre());
    EXPECT_EQ(autre.ligne(), "awa : Le camion est là.");

    verrous::prendre(db, Piece::DOCUMENT, "FV-1");
    EXPECT_THAT(autre.demander("prendre FV-1"),
                StartsWith("en cours de modification par awa sur le poste " + reseau::nom_machine() + " depuis "));
    verrous::liberer(db, Piece::DOCUMENT, "FV-1");
    EXPECT_EQ(autre.demander("prendre FV-1"), "pris");
    // The roles are now reversed: the refusal comes to this process while the other holds the
    // document.
    EXPECT_THROW(verrous::prendre(db, Piece::DOCUMENT, "FV-1"), VerrouPris);

    // Killed, the program has no chance to leave, so its presence and its lock both stay in the
    // base.
    autre.tuer();
    // After 80 seconds of silence the session still counts as alive and its lock holds. At 95
    // seconds it has passed the limit of 90, so the station disappears from the list and the
    // document can be taken.
    vieillir(session, 80);
    EXPECT_THROW(verrous::prendre(db, Piece::DOCUMENT, "FV-1"), VerrouPris);
    vieillir(session, 95);
    EXPECT_THAT(connectes(), ElementsAre("awa"));
    EXPECT_EQ(verrous::detenteur(db, Piece::DOCUMENT, "FV-1"), std::nullopt);
    verrous::prendre(db, Piece::DOCUMENT, "FV-1");
    EXPECT_TRUE(verrous::possede(db, Piece::DOCUMENT, "FV-1"));
}

TEST_P(Postes, deux_postes_se_partagent_mille_numeros) {
    ProcessusDeTest autre(poste_de("binta"));
    // Waits for the other station to be ready, so that the two really count at the same time.
    autre.ligne();
    // The request blocks until its 500 numbers have come back, hence a thread of its own while
    // this one draws the other 500.
    auto siens = std::async(std::launch::async, [&] { return autre.demander("numeroter 500"); });
    std::set<std::string> numeros;
    for (int i = 0; i < 500; ++i) numeros.insert(numerotation::suivant(db, "FACTURE_VENTE"));
    for (auto& numero : decouper(siens.get(), " ")) numeros.insert(std::move(numero));
    // The set drops duplicates, so 1000 entries mean that no number was given twice. As the
    // numbers are padded with zeros, text order is number order, and a first of 000001 with a last
    // of 001000 leaves no room for a gap.
    ASSERT_EQ(numeros.size(), 1000);
    EXPECT_THAT(*numeros.begin(), EndsWith("-000001"));
    EXPECT_THAT(*numeros.rbegin(), EndsWith("-001000"));
}

TEST_P(Postes, un_administrateur_arrete_le_logiciel_d_un_autre_poste) {
    ProcessusDeTest autre(poste_de("binta"));
    const std::string session = autre.ligne();
    // Gives the refusal's text, or an empty string once the order is recorded. Each call asks for
    // a delay of 5 seconds.
    const auto refus = [&](const std::string& cible, const std::string& message) -> std::string {
        try {
            commandes::ordonner(db, cible, commandes::REDEMARRER, message, std::chrono::seconds(5));
            return "";
        } catch (const ErreurMetier& e) {
            return e.what();
        }
    };
    EXPECT_EQ(refus(presence().session_id(), ""), "Ce poste est le vôtre : fermez le logiciel normalement.");
    EXPECT_EQ(refus("inconnue", ""), "Ce poste n'est plus connecté.");
    EXPECT_EQ(refus(session, std::string(501, 'x')), "Le message dépasse 500 caractères (501).");
    EXPECT_EQ(refus(session, " Sauvegarde "), "");
    // One order at a time per station: the one just recorded is still waiting.
    EXPECT_EQ(refus(session, ""), "Une commande est déjà en cours sur ce poste.");
    // The 5 seconds asked for were raised to 10.
    EXPECT_EQ(commandes::en_cours(db).at(session).entier("delai_s"), 10);
    EXPECT_THAT(db.fetch_scalar("SELECT donnees_apres FROM audit_log WHERE table_cible = 'commandes_postes'").texte(),
                testing::HasSubstr("\"utilisateur\":\"binta\""));
    signal.emettre();
    EXPECT_EQ(autre.ligne(), "Redémarrage : Sauvegarde");

    autre.tuer();
    // The program is dead, but its session has not been silent long enough, so the order is kept.
    // Past 90 seconds it is purged.
    EXPECT_EQ(commandes::purger(db), 0);
    vieillir(session, 95);
    EXPECT_EQ(commandes::purger(db), 1);

    // Without a logged-in user the right is missing, and that refusal comes before the one about
    // an order in progress.
    rbac().clear();
    EXPECT_EQ(refus(session, ""), "Seul un administrateur peut arrêter le logiciel sur un autre poste.");
}

TEST_P(Postes, un_verrou_se_rend_autant_de_fois_qu_il_fut_pris) {
    const std::string longue(100, 'a'), telephone(32, 'f');
    const auto lignes = [&] { return db.fetch_scalar("SELECT COUNT(*) FROM verrous_documents").entier(); };
    verrous::prendre(db, Piece::INVENTAIRE, longue);
    {
        // The number is cut to 80 characters, so this is the same lock taken a second time.
        // Leaving the scope gives back one of the two holds, and the row must survive it.
        const verrous::Verrou encore(db, Piece::INVENTAIRE, longue.substr(0, 80));
        EXPECT_TRUE(encore.tient());
    }
    EXPECT_EQ(lignes(), 1);
    // Another session cannot release this lock, so the row stays.
    verrous::liberer(db, Piece::INVENTAIRE, longue, telephone);
    EXPECT_EQ(lignes(), 1);
    verrous::liberer(db, Piece::INVENTAIRE, longue);
    EXPECT_EQ(lignes(), 0);

    // A phone's session counts nothing.
    Presence(telephone).connecter(db, {.login = "binta", .poste = "Tecno"});
    for (int i = 0; i < 2; ++i) verrous::prendre(db, Piece::DOCUMENT, "FV-1", "Téléphone · FV-1", telephone);
    const auto tenu = verrous::tous(db);
    ASSERT_EQ(tenu.size(), 1);
    // The lock belongs to the phone's session, not to the one running this test.
    EXPECT_FALSE(tenu.front().vrai("moi"));
    // Works on a copy of the row with a fixed date, so the hour in the text is known: 09:05:33 is
    // shown as 09 h 05.
    EXPECT_EQ(VerrouPris(Row(tenu.front()).mettre("date_verrou", "2026-03-05 09:05:33")).what(),
              std::string("en cours de modification par binta sur le poste Tecno depuis 09 h 05"));
    // With neither a login nor a station, the text speaks of another user and leaves out the rest.
    EXPECT_EQ(VerrouPris({{"poste", ""}}).what(), std::string("en cours de modification par un autre utilisateur"));

    {
        // An empty session hides the administrator's, to show that forcing a lock requires a
        // right.
        RbacSession vide;
        const SousSession personne(vide);
        EXPECT_THROW(verrous::forcer(db, tenu.front().entier("id")), DroitRefuse);
    }
    verrous::forcer(db, tenu.front().entier("id"));
    EXPECT_FALSE(verrous::possede(db, Piece::DOCUMENT, "FV-1", telephone));
    // Taking a lock inside a bloc is treated as a programming error, not as a refusal meant for
    // the user.
    EXPECT_THROW(db.bloc([&] { verrous::prendre(db, Piece::DOCUMENT, "FV-1"); }), std::logic_error);
}

TEST_P(Postes, le_veilleur_lit_sans_retenir_personne) {
    const auto session = presence().session_id();
    // Prepares in one go what a single reading must bring back: a message, an order to stop, a
    // newer schema version and the format of amounts.
    db.insert("messages_postes", {{"lot_envoi", "1"},
                                  {"expediteur_login", "binta"},
                                  {"destinataire_login", "awa"},
                                  {"texte", "Le camion est là."},
                                  {"collectif", 0},
                                  {"date_envoi", db.maintenant_serveur()}});
    db.insert("commandes_postes", {{"session_id", session}, {"action", "ARRETER"}, {"date_commande", db.maintenant_serveur()}});
    // Erases this station's own presence. It is back in the list at the end, so the watcher also
    // renews it.
    db.delete_from("postes_connectes", "1 = 1");
    presence().noter_ecran("Stock");
    db.update("schema_version", {{"version", "99.0"}}, "id = 1");
    db.insert("parametres_societe", {{"raison_sociale", "Awa"}, {"nb_decimales_montant", 2}, {"devise_symbole", "$"}});

    Veilleur veilleur;
    veilleur.commencer(db);
    std::optional<Veilleur::Lecture> lecture;
    // Readings arrive on their own time, so the loop polls for one, but for no more than 30
    // seconds.
    const auto fin = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (!(lecture = veilleur.lecture()) && std::chrono::steady_clock::now() < fin) std::this_thread::yield();
    ASSERT_TRUE(lecture);
    EXPECT_EQ(lecture->messages.at(0).texte("texte"), "Le camion est là.");
    EXPECT_TRUE(lecture->depasse);
    // Looks for "50" alone, so the decimal separator may vary: two decimals turn 2.5 into 2 and
    // 50.
    EXPECT_THAT(lecture->montants.value().avec_devise(2.5), testing::AllOf(testing::HasSubstr("50"), EndsWith("$")));
    EXPECT_TRUE(lecture->ordre);
    // The reading has consumed the order, so asking again finds nothing.
    EXPECT_FALSE(commandes::en_attente(db)) << "it shows once";
    EXPECT_THAT(connectes(), ElementsAre("awa"));
    veilleur.arreter();
    EXPECT_FALSE(veilleur.lecture());
}

// A station without a window, for tests that need a second one: it opens a base as a user, beats, and does what the
// lines of its standard input say. Each gives one line of answer; what others send it is told as it comes.
//
//     poste_de_test SQLITE awa 20123 database=/tmp/base.db

#include "base/textes.h"
#include "config/chemins.h"
#include "db/acte_libre.h"
#include "modules/modeles.h"
#include "postes/vendeur.h"
#include "services/droits/rbac.h"
#include "services/postes/commandes.h"
#include "services/postes/messages.h"
#include "services/postes/poste.h"
#include "services/postes/presence.h"
#include "services/postes/signal_reseau.h"
#include "services/postes/verrous.h"
#include "services/societe/numerotation.h"
#include "services/stock/mouvements_service.h"

#include <poll.h>
#include <iostream>
#include <random>

/// Moves, buys and sells at random; what is refused is left.
static void mouvementer(DatabaseWorker& db, unsigned graine) {
    std::mt19937 hasard(graine);
    // Copies its arguments into an array and draws one of them, each with the same weight.
    const auto parmi = [&](auto... choix) {
        const std::string tous[] = {choix...};
        return tous[hasard() % sizeof...(choix)];
    };
    for (int i = 0; i < 150; ++i) {
        // Said after 50 of the 150 turns: whoever reads the output knows that stock has been
        // worked on and that 100 turns are still to come.
        if (i == 50) std::cout << "en route" << std::endl;
        const std::string article = parmi("RIZ", "SEL", "LAIT"), depot = parmi("DEPOT-PRINCIPAL", "BOUTIQUE");
        // LAIT is the one article here that goes by lots; the others carry an empty lot.
        const std::string lot = article == "LAIT" ? parmi("L1", "L2") : "";
        const double quantite = 1 + hasard() % 5;
        const auto acheter = [&] {
            const ActeLibre acte;
            // Written straight into the table as a line of FA-1. Without a lot the column gets an
            // empty Value, not an empty text.
            db.insert("lignes_documents", {{"document_numero", "FA-1"},
                                           {"article_code", article},
                                           {"depot_code", depot},
                                           {"lot_numero", lot.empty() ? Value() : Value(lot)},
                                           {"quantite_livree", quantite},
                                           {"prix_net_ht", 100}});
        };
        try {
            switch (hasard() % 6) {
                case 0: mouvements_service::creer_entree(db, {article, depot, quantite, 100, lot}); break;
                case 1:
                    // The destination is drawn apart from the source, so both can be the same
                    // depot.
                    mouvements_service::creer_transfert(db, {article, depot, parmi("DEPOT-PRINCIPAL", "BOUTIQUE"), quantite});
                    break;
                case 2: acheter(); break;
                case 3:  // two articles or none
                    db.bloc([&] {
                        const ActeLibre acte;
                        // The check and the insert for RIZ come before those for SEL. If SEL is
                        // refused, the exception leaves the block after RIZ has been written,
                        // which is the case the block is there for.
                        for (const char* code : {"RIZ", "SEL"}) {
                            mouvements_service::controle_dans_le_depot(db, code, depot, quantite);
                            db.insert("lignes_documents", {{"document_numero", "FV-1"},
                                                           {"article_code", code},
                                                           {"depot_code", depot},
                                                           {"quantite_livree", quantite}});
                        }
                    });
                    break;
                // Draws 4 and 5 both end here, so one turn in three takes stock out.
                default: mouvements_service::creer_sortie(db, {article, depot, quantite});
            }
        } catch (const ErreurMetier&) {
        } catch (const ErreurBase& e) {
            // Any other database error goes up through repondre and main, which do not catch it,
            // and ends the station.
            if (e.genre != ErreurBase::OCCUPEE) throw;  // a killed station may hold a row for longer than others wait
        }
    }
}

// Carries out one order and returns its answer, which main prints as one line. The object is the
// rest of the line after the order, and its meaning depends on the order: a document number, a
// count, a seed.
static std::string repondre(DatabaseWorker& db, const std::string& ordre, const std::string& objet) {
    if (ordre == "prendre") {
        try {
            verrous::prendre(db, Piece::DOCUMENT, objet);
            return "pris";
        } catch (const VerrouPris& e) {
            // A lock held elsewhere is a normal answer here, so its message is returned in place
            // of "pris".
            return e.what();
        }
    }
    if (ordre == "possede") return verrous::possede(db, Piece::DOCUMENT, objet) ? "oui" : "non";
    if (ordre == "numeroter") {
        std::vector<std::string> numeros;
        // "numeroter 3" asks for three invoice numbers one after the other and returns them on one
        // line, parted by spaces.
        for (int n = std::stoi(objet); n > 0; --n) numeros.push_back(numerotation::suivant(db, "FACTURE_VENTE"));
        return joindre(numeros, " ");
    }
    if (ordre == "mouvementer") {
        mouvementer(db, static_cast<unsigned>(std::stoi(objet)));
        return "fini";
    }
    // The three calls that follow do not return, so no answer is given for them: the station reads
    // no further order and works until its process ends.
    if (ordre == "vendre") vendre_sans_arret(db, static_cast<unsigned>(std::stoi(objet)));
    if (ordre == "encaisser") encaisser_sans_arret(db, static_cast<unsigned>(std::stoi(objet)));
    if (ordre == "payer") payer_sans_arret(db, static_cast<unsigned>(std::stoi(objet)));
    if (ordre == "servir") {
        const auto blanc = objet.find(' ');
        // For "servir 7 30" the object is "7 30". The first stoi stops at the blank and gives 7;
        // the second gets " 30", skips the blank and gives 30. Both numbers are needed, as substr
        // throws when there is no blank.
        servir(db, static_cast<unsigned>(std::stoi(objet)), std::stoi(objet.substr(blanc)));
        return "fini";
    }
    return "inconnu : " + ordre;
}

int main(int argc, char** argv) {
    chemins::initialiser();
    Row params;
    // The arguments from the fourth on are parameters of the base. They are cut at the first "=",
    // so a value may hold others.
    for (int i = 4; i < argc; ++i) {
        const std::string argument = argv[i];
        params.mettre(argument.substr(0, argument.find('=')), argument.substr(argument.find('=') + 1));
    }
    DatabaseWorker db(lire_moteur(argv[1]), params);
    // The user must exist in the base, as the record found is used without a test.
    rbac().login(db, modeles::par_code(db, UTILISATEURS, argv[2])->valeurs());
    SignalReseau signal(static_cast<std::uint16_t>(std::stoi(argv[3])), {"127.0.0.1"});
    if (!signal.ecouter()) return 1;
    poste::rejoindre(db);
    // The first line of the output. It comes once the station listens and has joined, so a test
    // that has read it can start to send orders.
    std::cout << presence().session_id() << std::endl;

    for (std::string ligne;;) {
        presence().battre(db);
        // Messages and commands are looked up after a signal, not at each turn. A command is taken
        // before it is told.
        if (signal.a_recu()) {
            for (const auto& m : messages::non_lus(db))
                std::cout << m.texte("expediteur_nom") << " : " << m.texte("texte") << std::endl;
            if (const auto commande = commandes::en_attente(db)) {
                commandes::prendre(db, *commande);
                std::cout << commandes::libelle(commandes::lire_action(*commande)) << " : " << commande->texte("message")
                          << std::endl;
            }
        }
        pollfd entree{0, POLLIN, 0};
        // Waits at most 10 ms for an order, so that the station goes on beating and hearing
        // signals while its input is silent.
        if (poll(&entree, 1, 10) <= 0) continue;
        // The end of the input is the normal way out and leads to poste::quitter; a killed station
        // never gets there.
        if (!std::getline(std::cin, ligne)) break;
        // "prendre FA-1" gives the order "prendre" and the object "FA-1"; an order without a blank
        // has an empty object.
        const auto blanc = ligne.find(' ');
        std::cout << repondre(db, ligne.substr(0, blanc), blanc == ligne.npos ? "" : ligne.substr(blanc + 1)) << std::endl;
    }
    poste::quitter(db);
}

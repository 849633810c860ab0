/*
 * Plays a clerk who never stops, to put a base under the load of several stations. On each turn
 * Vendeur draws one action and aims it at a new document, a recent one or the stock, without
 * checking first that the action is allowed. Refusals are thus part of the game: they leave as
 * exceptions, and sans_arret turns them into a line of output before it goes on. That loop knows
 * nothing of Vendeur and takes any work, as payer_sans_arret shows.
 */
#include "postes/vendeur.h"

#include "db/query_builder.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/documents_recus.h"
#include "services/postes/presence.h"
#include "services/stock/mouvements_service.h"

#include <iostream>
#include <random>

namespace {

// Keeps a reference to the base, which must outlive it, and its own generator, so that its draws
// depend on its seed and on what it finds in the base.
class Vendeur {
public:
    Vendeur(DatabaseWorker& db, unsigned graine) : db_(db), hasard_(graine) {}

    void travailler() {
        // Draws 7, 8 and 9 create a document, so that three turns in ten give the others something
        // to work on.
        switch (entier(10)) {
            case 0: return entrer();
            case 1: return sortir();
            case 2: return void(documents_service::valider(db_, une_piece()));
            case 3: return transformer();
            case 4: return void(documents_service::annuler(db_, une_piece(), "Au hasard"));
            case 5: return modifier();
            case 6: return saisir();
            default: return creer();
        }
    }

private:
    // From 0 to n - 1, so entier(4) == 0 is true one time in four. n must be at least 1.
    int entier(int n) { return std::uniform_int_distribution(0, n - 1)(hasard_); }
    // N is deduced from the braced list. A value written several times is drawn more often.
    template <std::size_t N>
    std::string parmi(const char* const (&choix)[N]) {
        return choix[entier(N)];
    }
    std::string article() { return parmi({"RIZ", "SEL", "LAIT", "COFFRET", "LAMPE"}); }
    std::string depot() { return parmi({"DEPOT-PRINCIPAL", "BOUTIQUE"}); }
    /// One of the latest, so that stations meet.
    std::string une_piece() {
        // On a base without documents the answer is an empty number. saisir and creer test for it;
        // validation and cancellation pass it on as it is.
        const auto pieces = db_.fetch_all("SELECT numero FROM entetes_documents ORDER BY id DESC", {}, {20, {}});
        return pieces.empty() ? "" : pieces[entier(static_cast<int>(pieces.size()))].texte("numero");
    }

    Row ligne() {
        Row l = {{"article_code", article()}, {"quantite", 1 + entier(5)}};
        // One line in four has a discount, from 0 to 19.
        if (entier(4) == 0) l.mettre("remise", entier(20));
        return l;
    }
    void creer() {
        // FACTURE_VENTE fills three of the nine places and so comes out one time in three.
        const std::string type =
            parmi({"FACTURE_VENTE", "FACTURE_VENTE", "FACTURE_VENTE", "BON_COMMANDE_CLI", "BON_LIVRAISON_CLI", "DEVIS_PROFORMA",
                   "FACTURE_ACHAT", "BON_COMMANDE_FOU", "RETOUR_VENTE"});
        // The third party must suit the type: FACTURE_ACHAT and BON_COMMANDE_FOU go to the
        // supplier GROS, the rest to the client BINTA. One document in four asks to be validated
        // at once, and the stock alert is accepted in advance.
        documents_recus::Recu recu{.type_document = type,
                                   .entete = {{"tiers_code", type.ends_with("ACHAT") || type.ends_with("FOU") ? "GROS" : "BINTA"},
                                              {"depot_code", depot()}},
                                   .lignes = {{}},
                                   .valider = entier(4) == 0,
                                   .accord = {.malgre = {RefusDocument::ALERTE_STOCK}, .provenances = {{"", false}}}};
        // Half the time a recent document, if there is one, is also marked true in provenances.
        if (const std::string livree = une_piece(); entier(2) && !livree.empty()) recu.accord.provenances[livree] = true;
        // Starts the list afresh, so that it holds just the one to four lines drawn next.
        recu.lignes->clear();
        for (int n = 1 + entier(4); n > 0; --n) recu.lignes->push_back(ligne());
        documents_recus::enregistrer(db_, recu);
    }
    void modifier() {
        const std::string numero = une_piece();
        // The first line has no id and is new. Of the lines already there, those that are editable
        // are sent back three times in four with their id and a new quantity; the others are left
        // out of the list.
        std::vector<Row> lignes = {ligne()};
        for (const Row& l : documents_service::lire(db_, numero).lignes)
            if (l.vrai("editable") && entier(4) > 0) lignes.push_back({{"id", l["id"]}, {"quantite", 1 + entier(5)}});
        documents_recus::enregistrer(
            db_, {.numero = numero, .lignes = std::move(lignes), .accord = {.malgre = {RefusDocument::ALERTE_STOCK}}});
    }
    /// A line typed at the desk, new or again.
    void saisir() {
        const std::string numero = une_piece();
        const Row entete = db_.table("entetes_documents").where("numero", "=", numero).first().value_or(Row());
        if (entete.empty()) return;
        DocumentEnCours piece(db_, entete);
        LigneDocument ligne = piece.ligne(parmi({"RIZ", "SEL", "LAMPE", "LAIT"}), 1 + entier(5));
        // Half the time the line takes the id of the first one in the document and so stands for a
        // line that exists. A component is not used for this.
        if (entier(2) && !piece.lignes().empty() && !piece.lignes().front().est_composant()) ligne.id = piece.lignes().front().id;
        // Has to be set before the lots are shared out, since the sharing reads the depot from the
        // line.
        ligne.depot_code = depot();
        piece.poser(ligne, lots_service::repartir_fefo(db_, ligne.article_code, ligne.quantite_base(), ligne.depot_code).parts);
        piece.enregistrer();
    }
    void transformer() {
        const std::string numero = une_piece();
        const auto type = db_.fetch_scalar("SELECT type_document FROM entetes_documents WHERE numero = ?", {numero}).texte();
        const auto cibles = documents_service::cibles_transformation(type);
        // Takes the first target offered. A type without a target leaves the document alone, and
        // the turn counts as done.
        if (!cibles.empty()) documents_service::transformer(db_, numero, cibles.front());
    }
    void entrer() {
        // Two entries a turn: 1 to 20 units of an article without a lot, then 5 of LAIT, which is
        // given one. If the first is refused, the second is not tried.
        mouvements_service::creer_entree(
            db_, {.article_code = parmi({"RIZ", "SEL", "LAMPE"}), .depot_code = depot(), .quantite = 1.0 + entier(20)});
        mouvements_service::creer_entree(
            db_, {.article_code = "LAIT", .depot_code = depot(), .quantite = 5, .lot_numero = parmi({"A", "B", "C"})});
    }
    void sortir() {
        // Half the turns take stock out; the other half carry it from the main depot to the shop,
        // never back.
        if (entier(2))
            mouvements_service::creer_sortie(db_,
                                             {.article_code = article(), .depot_code = depot(), .quantite = 1.0 + entier(5)});
        else
            mouvements_service::creer_transfert(db_, {.article_code = article(),
                                                      .depot_source = "DEPOT-PRINCIPAL",
                                                      .depot_destination = "BOUTIQUE",
                                                      .quantite = 1.0 + entier(5)});
    }

    DatabaseWorker& db_;
    std::mt19937 hasard_;
};

}  // namespace

void vendre_sans_arret(DatabaseWorker& db, unsigned graine) {
    // Made once, outside the lambda: a new one at each turn would start again from the seed and
    // repeat the same first draw.
    Vendeur vendeur(db, graine);
    sans_arret(db, [&] { vendeur.travailler(); });
}

void sans_arret(DatabaseWorker& db, const std::function<void()>& travailler) {
    for (;;) {
        std::string issue = "fait";
        // Beats here because the loop in the station's main, which does it otherwise, stands still
        // while this one runs.
        presence().battre(db);
        try {
            travailler();
        } catch (const ErreurMetier&) {
            issue = "refusé";
        } catch (const ErreurBase& e) {
            // A busy base is to be expected when stations meet, so it counts as a refusal and not
            // as an error.
            issue = e.genre == ErreurBase::OCCUPEE ? "refusé" : std::string("erreur : ") + e.what();
        } catch (const std::exception& e) {
            issue = std::string("erreur : ") + e.what();
        }
        // endl flushes, so the turns already done can be read even if the process is killed during
        // the next one.
        std::cout << issue << std::endl;
    }
}

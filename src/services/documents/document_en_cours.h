#pragma once
// A document that is being written: its head, its lines, who it is for and what that makes of its prices. Whoever writes one
// writes it here: the desk line by line, a phone all at once, copies, transformations, subscriptions and the till as part of
// something larger.
//
//     DocumentEnCours facture(db, "FACTURE_VENTE");
//     facture.mettre({{"tiers_id", 12}, {"depot_code", "BOUTIQUE"}});
//     facture.poser(facture.ligne("RIZ", 3));  // at the price of this client on this day
//     facture.changer_pied(5);
//     facture.enregistrer();
//
//     DocumentEnCours piece(db, regles_documents::lire_piece(db, numero));  // one that is stored
//     piece.retirer(piece.lignes().front().id);
//     piece.enregistrer(accord);
//
// What changes stands in memory until it is saved: in one block, or not at all. Refused, the document is again as it was stored,
// so that who asks his user and hears "Non" has nothing to undo. Lots, components and depots that a line doesn't name are found
// when it is written.
//
// Within a larger block, the number is taken before it:
//
//     facture.reserver();
//     facture.bloc([&] { …; facture.enregistrer(); …; });

#include "services/documents/prix_document.h"
#include "services/documents/provenance.h"
#include "services/documents/refus_document.h"
#include "services/documents/reprises.h"

#include <tuple>

class DocumentEnCours {
public:
    static constexpr int LONGUEUR_DESIGNATION = 255;

    /// What a new one is, for the call that begins it. Capitals in the code name a type, and any other text says that it is one:
    /// no number is taken for it.
    struct Type {
        template <std::size_t N>
        consteval Type(const char (&nomme)[N]) : code(nomme, N - 1) {
            if (code.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ_") != code.npos) throw "no type of documents";
        }
        explicit Type(std::string_view code) : code(code) {}
        std::string_view code;
    };
    /// A new one; it has no number before it is saved.
    DocumentEnCours(DatabaseWorker& db, const Type& type);
    /// A stored one, by its row of `entetes_documents`. `session_id` is the presence that works on it, this program's own when
    /// empty.
    DocumentEnCours(DatabaseWorker& db, const Row& entete, std::string session_id = {});
    DocumentEnCours(const DocumentEnCours&) = delete;
    DocumentEnCours& operator=(const DocumentEnCours&) = delete;

    /// What writing one with new lines asks about an article, for `DatabaseWorker::prevoir`.
    static std::vector<Question> questions(DatabaseWorker& db, const std::string& type_document, const std::string& client_code,
                                           const std::string& article_code);

    // As it stands, saved or not ---------------------------------------------------------------------------------

    const std::string& numero() const { return numero_; }
    bool est_nouveau() const { return etat_.entete.est_vide("id"); }
    /// Columns of `entetes_documents`; what lines come to is told by `totaux`.
    const Row& entete() const { return etat_.entete; }
    const std::vector<LigneDocument>& lignes();
    /// The same to be shown: those that were just written may have no key yet.
    const std::vector<LigneDocument>& lignes_a_montrer() const { return etat_.lignes; }
    TotauxDocument totaux() const { return ::totaux(etat_.lignes); }
    /// What articles cost here: tariff, promotion, taxes, and how far the user may go below.
    PrixDocument& prix() { return prix_; }
    /// What was not done quite as asked, ready to show; told once.
    std::vector<std::string> avertissements() { return std::exchange(avertissements_, {}); }

    // Its head ---------------------------------------------------------------------------------------------------

    /// Columns of `entetes_documents`. Another party changes taxes and discounts of the lines, and another day what new ones
    /// cost.
    void mettre(const Row& colonnes);
    /// Another depot for all of it: `mettre` leaves the lines where they are, and only new ones follow the header.
    void changer_depot(const std::string& code);
    /// The footer discount, in the place of those of the lines.
    void changer_pied(double taux);
    /// Its lines deliver these orders, bill these notes or give back this invoice, as far as they can: `provenance.h`.
    void provenir(std::set<std::string> numeros) {
        provenances_ = std::move(numeros);
        a_rattacher_ = true;
    }
    /// These lines, or all of them, come from nowhere any more: what a note had delivered leaves with them.
    void detacher(const std::set<std::int64_t>& choisies = {});
    /// Taxes every line again, as the settings now say.
    void recalculer_taxes();
    /// Prices and discounts were settled elsewhere, by a contract or on the document that is copied: they are taken as they come.
    void convenir_des_prix() { convenus_ = true; }
    /// All the same, its lines may come from an order or a note, as those that are typed.
    void chercher_ses_origines() { copiee_ = true; }

    // Its lines --------------------------------------------------------------------------------------------------

    /// A line of this article as the catalogue gives it, to be changed and put.
    LigneDocument ligne(std::string_view article_code, double quantite = 1);
    /// Adds a line at the end, or puts it in the place of the one that has its id. `lots`: those that the user chose.
    void poser(LigneDocument ligne, const std::vector<lots_service::PartDeLot>& lots = {});
    /// Takes a line away, with its components.
    void retirer(std::int64_t id);

    // Saving -----------------------------------------------------------------------------------------------------

    /// Takes the number of a new one, outside any block, as of this moment when one is given; `enregistrer` does it where it may.
    /// What its rules forbid already is refused first, and spends none.
    const std::string& reserver(const Accord& accord = {}, const std::string& instant = {});
    /// Gives it a number that its caller has taken already.
    void numeroter(const std::string& numero) { numero_ = numero; }
    /// Writes what changed. Throws a RefusDocument; one that `peut_insister` passes once it is in the `accord`.
    void enregistrer(const Accord& accord = {});
    /// One block for the document and whatever is written with it. It is done again when it gave way to another station, and each
    /// try begins from what stood here before.
    template <typename Fonction>
    auto bloc(Fonction&& fonction) {
        return db_.bloc_repris(
            [&, avant = std::tuple(etat_, stocke_, changes_, vacantes_, avertissements_, a_rattacher_, provenances_)] {
                std::tie(etat_, stocke_, changes_, vacantes_, avertissements_, a_rattacher_, provenances_) = avant;
                return fonction();
            });
    }
    /// Forgets what is not saved, and reads the stored document again: after others changed it, or a block failed that had saved
    /// it.
    void relire();

private:
    struct Etat {
        Row entete;
        std::vector<LigneDocument> lignes = {};
        PrixDocument::Client client = {};
        double pied = 0;
    };
    DocumentEnCours(DatabaseWorker& db, const std::string& type_document, const Row& entete, std::string session_id);
    bool laisse_le_stock() const;
    std::string depot();
    void avertir(std::vector<std::string> textes);
    /// Limits and taxes of a line, after any change.
    void chiffrer(LigneDocument& ligne, const LigneDocument* ancienne);
    const LigneDocument* stockee(std::int64_t id) const;
    bool lignes_changees() const;
    bool corrige_ses_lignes() const;
    /// A station or a phone whose clock is wrong offers its own day.
    std::string contre_sa_date() const;
    /// The documents that its lines come from, or came from when it was last saved.
    std::set<std::string> origines() const;
    /// Its header as `provenance.h` reads it.
    Row entete_typee() const;
    /// Its lines may deliver an order.
    bool livre_des_commandes() const;
    enum class Tickets { PREPARER, FACTURER };
    bool rattacher(const Accord& accord, Tickets tickets);
    /// Takes what nobody has taken yet of an order or a note, at its prices.
    void reprendre(const std::string& numero);
    /// Its header names a document that one of its lines comes from.
    void nommer_son_origine();
    void exiger_origines();
    void ecrire(const Accord& accord);
    void revenir();

    DatabaseWorker& db_;
    const std::string type_, session_id_, jour_;  // `jour_`: that of the server, when a new one was begun
    PrixDocument prix_;
    std::string numero_;
    bool essaye_ = false;  // the answer to its creation may have been lost
    bool convenus_ = false, copiee_ = false;
    std::set<std::string> provenances_;
    Value sans_commande_ = {};      // the party that awaited nothing when it was begun, or its first line typed
    bool a_rattacher_ = false;      // lines were typed that may come from another document
    bool change_de_tiers_ = false;  // so may those that were typed before
    provenance::Tickets tickets_;
    Etat etat_, stocke_;         // as it stands, and as it was last saved
    Row changes_;                // of the header
    reprises::Places vacantes_;  // of lines that are gone: what is typed again was counted once
    std::vector<std::string> avertissements_;
};

#pragma once
// Where the lines come from that somebody types. Who types a note or an invoice by itself, while an order of the same party
// awaits the same goods, says whether it delivers that order; an invoice, also whether it bills a note that these goods have
// passed with, and a note, whether they have passed with an invoice; who types a return says which invoice it gives back. He is
// asked by a refusal, PROVENANCE, which his `Accord` answers: whoever writes documents meets it, and nothing is tied without an
// answer.
//
// From then on the document names the other one, and what is typed on it takes what is left there. Who invoices a month of notes
// is asked once, about all of them, and need not type what they hold: `Accord::en_entier`.

#include "services/caisse/factures_tickets.h"
#include "services/documents/ligne_document.h"
#include "services/documents/refus_document.h"
#include "services/documents/restes.h"

namespace provenance {

/// A document that lines of this one may come from, or a ticket of the till that no invoice carries yet.
struct Source {
    std::string numero, jour;
    struct Article {
        std::string code, designation;
        double reste = 0;   // in base units
        double livree = 0;  // of it, of an order that is invoiced: notes have delivered so much
    };
    std::vector<Article> articles = {};  // those that are typed here, and left there
    bool bon = false;                    // a note: they have passed, and are to be invoiced
    bool devis = false;                  // of a quote, which is billed in its place
    bool facture = false;                // an invoice that they have passed with, for a note
    bool passee() const { return bon || facture; }
    /// Goods that notes have delivered and no invoice bills.
    bool a_facturer() const;
};

/// How much is typed of each article, in base units.
using Quantites = std::map<std::string, double>;

/// The question, and what may be answered: the likely one first.
class Question : public RefusDocument {
public:
    struct Quoi {
        std::vector<Source> sources;
        std::vector<Source> offertes = {};  // the same with all that they have left, then other notes without an invoice
        Quantites tapees = {};
        bool retour = false;    // they are invoices to give back
        bool certaine = false;  // the first one is the invoice of this note
    };
    Question(const std::string& message, Quoi quoi);
    /// So many of the first ones make exactly what is typed; one when none do. None when a note may well deliver something else
    /// than the first invoice: goods that leave have to be counted.
    std::size_t vraisemblables() const;
    /// It comes from these alone. Who named fewer than what he typed has left with is asked about the others again.
    void repondre(Accord& accord, const std::set<std::string>& choisies) const;

    const std::vector<Source> sources, offertes;
    const Quantites tapees;
    const bool retour, certaine;
};

/// The type of the documents that one of this type may come from; empty for a type that comes from none. Invoices may come from
/// notes too.
std::string_view type_source(std::string_view type_document);

/// What open orders of its party await, and what its notes have moved that nobody has invoiced, asked about a note or an invoice;
/// none answers for a party that awaits nothing.
std::vector<::Question> questions(DatabaseWorker& db, const Row& entete);
/// Nothing awaits its lines: there is nothing to ask about them.
bool rien_n_attend(DatabaseWorker& db, const Row& entete);

/// Which lines of a document look for where they come from.
enum class Lignes {
    NOUVELLES,     // those that were typed since it was last saved
    SANS_ORIGINE,  // all that come from nowhere
};

/// Open orders and notes, or invoices of the same party, that have something left of these lines. `entete` is the header of the
/// document that is being written.
std::vector<Source> chercher(DatabaseWorker& db, const Row& entete, const std::vector<LigneDocument>& lignes,
                             Lignes lesquelles = Lignes::NOUVELLES);
/// All open orders and notes without an invoice that a note or an invoice of this party may take.
std::vector<Source> en_attente(DatabaseWorker& db, const Row& entete);

/// Tickets of the till that come back: what was sold there does so on an invoice as everything else, which is made together with
/// the return, or not at all.
class Tickets {
public:
    /// Takes the numbers of these invoices, outside any block. False when none of these documents is a ticket without invoice.
    bool preparer(DatabaseWorker& db, const Row& entete, const std::set<std::string>& documents);
    /// In the block that writes the return.
    void facturer(DatabaseWorker& db) const;

private:
    std::map<std::string, factures_tickets::Preparee> factures_;
};

/// The document that this one is said to come from; refuses what is no order nor invoice of this party. A ticket of the till
/// stands for its invoice.
std::string exiger(DatabaseWorker& db, const Row& entete, const std::string& numero);
/// Refuses one that has nothing left of what looks for it: another station has billed or delivered it meanwhile, and these goods
/// would pass twice.
void exiger_un_reste(DatabaseWorker& db, const Row& entete, const std::string& numero, const std::vector<LigneDocument>& lignes,
                     Lignes lesquelles);
/// A return gives back one of them: what was paid of it, and whether it may be cancelled, is judged by the returns that name it.
void exiger_une_facture(DatabaseWorker& db, const std::set<std::string>& documents);
/// Asks about sources that nobody has answered for; not about notes who says that the goods stand before him (DEJA_PASSE). False
/// when this party awaits nothing at all: there is nothing to ask about its next lines.
/// Its lines have taken already what was left of `connues`.
bool demander(DatabaseWorker& db, const Row& entete, const std::vector<LigneDocument>& lignes, const Accord& accord,
              const std::set<std::string>& connues = {}, Lignes lesquelles = Lignes::NOUVELLES);

/// What to say of a note or an invoice whose goods have left or come in already with the other of the two, ready to show; else
/// empty. Most of what the note holds has to be on the invoice, in the same quantity.
std::string deja_passe(DatabaseWorker& db, const Row& entete);
/// What it asks, for `DatabaseWorker::prevoir`.
std::vector<::Question> questions_passage(DatabaseWorker& db, const Row& entete);

/// Lines that look for it, and those whose quantity changed, take what is left of their article in these documents: a line may
/// become several. `stockees` are the lines as they were last saved. Those that find nothing stay by themselves.
void rattacher(DatabaseWorker& db, const Row& entete, const std::vector<LigneDocument>& stockees,
               std::vector<LigneDocument>& lignes, const std::set<std::string>& sources, Lignes lesquelles = Lignes::NOUVELLES);

/// The orders and notes that this document delivers or bills, or the invoices that it gives back, of another party than this one.
std::vector<Row> d_un_autre(DatabaseWorker& db, std::string_view type_document, const std::string& numero, const Value& tiers_id);

/// A document that no longer changes says which order it delivered, as an invoice of the till: nothing else of it changes.
void lier(DatabaseWorker& db, const std::string& numero, const std::string& commande);

}  // namespace provenance

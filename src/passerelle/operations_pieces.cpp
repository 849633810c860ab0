// Purchases and all other documents, with the rules of the desk. A phone that opens a document holds it, and never writes over
// what another station has changed since.

#include "db/marques.h"
#include "modules/devise.h"
#include "modules/tiers_model.h"
#include "modules/types_documents.h"
#include "passerelle/arguments.h"
#include "passerelle/documents.h"
#include "passerelle/operations.h"
#include "passerelle/operations_stock.h"
#include "passerelle/tranche.h"
#include "services/articles/conditionnements_service.h"
#include "services/caisse/mouvement_especes.h"
#include "services/documents/documents_comptes.h"
#include "services/documents/refus_document.h"
#include "services/documents/regles_documents.h"
#include "services/societe/modules_optionnels.h"
#include "utils/affichage.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace {

using arguments::texte;
using documents_comptes::Condition;

constexpr Ressource RESSOURCE = regles_documents::RESSOURCE;

std::string numero_voulu(const Json& args) {
    return texte(args, "numero", {.requis = true});
}

// Both callers answer 409 but with their own code: `facturer` sends PIECE_FIGEE, which is final,
// and `transformer` sends DEJA_TRANSFORMEE, which the phone can get past with `forcer`.
ErreurMetier deja_transformee(const std::string& numero, const char* code) {
    return ErreurMetier(tr("La pièce {numero} est déjà transformée.", {{"numero", numero}}), code, 409);
}

/// All documents, or those that he made for who may list no others.
Condition visibles() {
    // Starts from the documents that are not deleted. `lire_pieces` and `lister` add their own
    // terms to it.
    Condition c;
    c.et("COALESCE(deleted, 0) = 0");
    if (!rbac().can(RESSOURCE, "LIST")) c.et("createur_login = ?", {rbac().current_login()});
    return c;
}

// Purchases ----------------------------------------------------------------------------------------------------------------

Json acheter(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::string fournisseur = texte(args, "fournisseur_code"), mode = texte(args, "mode_code"),
                      notes = texte(args, "notes", {.max = 2000});
    // A missing amount and 0 are different. Missing, with no supplier either, makes a plain stock
    // entry; 0 goes on as a purchase, still needs a payment mode and, without a supplier, is
    // refused below as soon as the total is above 0.
    const auto paye = arguments::nombre(args, "montant_paye");
    if (paye && *paye < 0) throw ErreurMetier::saisie(tr("Le montant doit être supérieur à zéro."), "montant_paye", "positif");
    if (paye && mode.empty()) throw ErreurMetier::saisie(tr("Choisissez le portefeuille du paiement."), "mode_code", "requis");
    if (fournisseur.empty() && !paye) {
        // The stock entry expects other names, so the notes are given again as `motif` and the
        // date as `jour`, on a copy because `args` is constant.
        Json entree = args;
        entree["motif"] = notes;
        entree["jour"] = arguments::jour(args, "date");
        // A null number shows that no document was made. `update` lets the fields of the stock
        // entry replace those of the same name.
        Json sortie = {{"numero", nullptr}};
        sortie.update(operations::entrer_en_stock(db, contexte, entree));
        return sortie;
    }
    // Checked here and not in the list of operations, because the plain entry above has to work
    // with invoicing closed.
    if (const auto motif = modules_optionnels::motif_module_ferme(db, Module::FACTURATION); !motif.empty())
        throw ErreurMetier::module_ferme(motif);

    // No number is given, so this is a new document. `lignes` is set to an empty list at once
    // because the loop below pushes through it.
    documents_recus::Recu recu{
        .type_document = "FACTURE_ACHAT",
        .entete = {{"tiers_code", fournisseur.empty() ? tiers_model::DE_PASSAGE[tiers_model::FOURNISSEUR] : fournisseur},
                   {"reference_externe", texte(args, "reference", {.max = 100})},
                   {"notes_internes", notes},
                   {"date_document", arguments::jour(args, "date")},
                   {"depot_code", texte(args, "depot_code")}},
        .lignes = std::vector<Row>(),
        .accord = {.malgre = documents::SUR_PLACE.malgre, .provenances = documents::provenances(args)},
        .session_id = contexte.presence_id()};
    for (const Json& ligne : arguments::liste(args, "lignes", true)) {
        // A line that is not an object has no price, so it is refused before its other fields are
        // read.
        const auto prix = ligne.is_object() ? arguments::nombre(ligne, "prix_achat_ht") : std::nullopt;
        // A missing, zero or negative price gets the same refusal. The size of the list is the
        // index, from 0, of the line being read, since each earlier line has been pushed.
        if (prix.value_or(0) <= 0)
            throw arguments::refus_ligne(recu.lignes->size(), "prix", tr("Indiquez le prix d'achat : il fait le coût du stock."));
        // Phones count and price in the unit of the stock, as for an entry without a supplier.
        recu.lignes->push_back({{"article_code", texte(ligne, "article_code")},
                                {"conditionnement_id", conditionnements_service::UNITE_DE_BASE},
                                {"quantite", arguments::quantite(ligne)},
                                {"prix_unitaire_ht", *prix}});
    }
    std::vector<reglements_service::Demande> paiements;
    // The right to create payments is demanded when money really moves, so a purchase on credit
    // does without it. The mode is looked up for its check alone, and its result is dropped.
    if (paye.value_or(0) > 0) {
        operations::exiger({"reglements", "CREATE"});
        reglements_service::mode(db, mode);
        paiements.push_back({.tiers_code = recu.entete.texte("tiers_code"), .montant = *paye, .mode_code = mode, .note = notes});
    }
    if (!paiements.empty()) db.bloc([&] { caisse_service::tenir_tiroir(db); });  // before the goods
    // The total comes from the recorded document, so the two checks on the payment can only follow
    // this write.
    const Row entete = documents_recus::enregistrer(db, recu).document.entete;
    const std::string numero = entete.texte("numero");
    const double total = entete.reel("total_ttc");
    const Devise devise(db);
    // With a total of 10000, paying 12000 is refused here. Paying 6000 passes here but is refused
    // below when no supplier is named, since nobody would be known to owe the rest to; with a
    // supplier it is accepted.
    if (devise.depasse(paye.value_or(0), total))
        throw ErreurMetier(tr("Le paiement dépasse le total de l'achat ({total}).", {{"total", affichage::montant(total)}}));
    // `*paye` is sound because a call without supplier and without amount has already returned as
    // a stock entry.
    if (fournisseur.empty() && devise.depasse(total, *paye))
        throw ErreurMetier(tr("Choisissez le fournisseur pour payer en partie."));
    // Called even when there is no payment. The list of numbers is then empty and the answer has a
    // null `reglement`.
    const auto reglements = documents::finir(db, numero, reglements_service::DECAISSEMENT, paiements, documents::SUR_PLACE);
    return documents::tranche(
        db, numero,
        {{"numero", numero}, {"total", total}, {"reglement", reglements.empty() ? Json() : Json(reglements.front())}});
}

// Documents without their editor -------------------------------------------------------------------------------------------

Json lire_pieces(DatabaseWorker& db, const Contexte&, const Json& args) {
    if (const std::string numero = texte(args, "numero"); !numero.empty()) {
        documents_service::lire(db, numero);  // refuses who may not
        return documents::tranche(db, numero);
    }
    // Without a number the type is required, and the documents come newest first, cut at the depth
    // the phone asks for.
    Condition voulues = visibles();
    voulues.et("type_document = ?", {texte(args, "type_document", {.requis = true})});
    Tranche tranche(db);
    tranche.pieces(voulues.sql, voulues.valeurs, "date_document DESC, numero DESC", arguments::profondeur(args));
    return tranche.json();
}

Json facturer(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::string numero = numero_voulu(args);
    const auto source = documents_service::lire(db, numero);
    // The first target that is an invoice is taken, so the phone does not choose. A type with no
    // such target is refused.
    const auto cibles = documents_service::cibles_transformation(source.entete.texte("type_document"));
    const auto cible = std::ranges::find_if(cibles, types_documents::est_facture);
    if (cible == cibles.end()) throw ErreurMetier(tr("Ce document ne peut pas être transformé."));
    // Tested before `modifiable()`, so a document that fails both tests gets the message that
    // names the transformation.
    if (documents_service::deja_transformee(db, source.entete, *cible)) throw deja_transformee(numero, "PIECE_FIGEE");
    if (!source.modifiable()) throw RefusDocument(RefusDocument::PIECE_FIGEE, source.motif);
    // Obtained before `transformer` starts, because the validation inside it needs this value at
    // hand.
    const std::string reglement = documents_service::reserver_reglement(db, *cible);
    // The callback validates the new invoice as part of the transformation, not as a later step.
    // It captures by reference, which holds as long as it runs before `transformer` returns.
    const std::string facture = documents_service::transformer(
        db, numero, *cible, {.session_id = contexte.presence_id(), .ensuite = [&](const auto& nouvelle) {
                                 documents_service::valider_dans_le_bloc(db, nouvelle, reglement, {}, documents::SUR_PLACE);
                             }});
    return documents::tranche(db, facture, {{"numero", facture}});
}

// The editor -----------------------------------------------------------------------------------------------------------------

/// Changes with any column of the document or of its lines.
std::string version(DatabaseWorker& db, const std::string& numero) {
    // The header comes first, then the lines by `id`: without a fixed order, the same content
    // could give another result. `SELECT *` brings a new column in by itself. The 24 hexadecimal
    // characters kept are 96 bits of the hash.
    Json contenu = Json::array();
    for (const char* lecture : {"SELECT * FROM entetes_documents WHERE numero = ?",
                                "SELECT * FROM lignes_documents WHERE document_numero = ? ORDER BY id"})
        for (const Row& ligne : db.fetch_all(lecture, {numero})) contenu.push_back(json::ligne(ligne));
    return crypto::en_hexa(crypto::sha256(json::texte(contenu))).substr(0, 24);
}

/// `controler` false is for who has just written it.
Json piece(DatabaseWorker& db, const std::string& numero, bool controler = true, const Json& et = Json::object()) {
    // Read after any write by the caller, so the version sent back is the one that the phone must
    // give with its next change.
    const auto lue = documents_service::lire(db, numero, controler);
    Json sortie = {{"numero", numero},
                   {"modifiable", lue.modifiable()},
                   {"motif", lue.motif},
                   {"version", version(db, numero)},
                   {"transformations", documents_service::cibles_offertes(db, lue.entete.texte("type_document"))},
                   {"deja_transformee", documents_service::deja_transformee(db, lue.entete)}};
    // `update` comes last, so a field of the slice, or of `et`, replaces one of the same name
    // above.
    sortie.update(documents::tranche(db, numero, et));
    return sortie;
}

void prendre(DatabaseWorker& db, const std::string& numero, const std::string& moi) {
    verrous::prendre(db, Piece::DOCUMENT, numero, tr("Téléphone · {numero}", {{"numero", numero}}), moi);
}

/// Nobody else changes the document while one lives; and what the phone has read of it must still hold.
class Tenue {
public:
    // Members are built in the order of their declaration, not of this list: whether the phone
    // holds the document is noted before the lock is taken. Asked afterwards, the answer could be
    // about the lock of this very operation.
    Tenue(DatabaseWorker& db, const Contexte& contexte, const std::string& numero, const Json& args)
        : ouverte_{db, numero, contexte.presence_id(), verrous::possede(db, Piece::DOCUMENT, numero, contexte.presence_id())},
          verrou_(regles_documents::verrouiller(db, regles_documents::lire_piece(db, numero), contexte.presence_id())) {
        // Compared once the lock is held, so nobody can write between the check and the change. An
        // empty version skips the check. If this throws, both members are already built: the lock
        // is let go and the hold of the phone is restored.
        const std::string lue = texte(args, "version");
        if (!lue.empty() && lue != version(db, numero))
            throw ErreurMetier(
                tr("La pièce {numero} a été modifiée sur un autre poste depuis que vous l'avez ouverte : rouvrez-la.",
                   {{"numero", numero}}),
                "PIECE_CHANGEE", 409);
    }

private:
    /// A phone that had it open has it open afterwards.
    struct Ouverte {
        // The texts are copies, since they are used when the object ends.
        DatabaseWorker& db;
        const std::string numero, moi;
        const bool avant;
        // Runs after `verrou_` is gone, also when the operation failed. `sans_echec` matters here:
        // an exception leaving a destructor would end the program.
        ~Ouverte() {
            if (avant) sans_echec("passerelle.documents", [&] { prendre(db, numero, moi); });
        }
    };
    // Members are destroyed in reverse order, so swapping these two would retake the hold while
    // the lock still stands, and then release it.
    const Ouverte ouverte_;  // ends after the lock
    const verrous::Verrou verrou_;
};

Json modifier_mentions(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::string numero = numero_voulu(args);
    const Tenue tenue(db, contexte, numero, args);
    // Notes and reference are written at every call, so a phone that leaves one out sends it as
    // empty. The due date changes only when it is given.
    Row entete = {{"notes_internes", texte(args, "notes", {.max = 2000})},
                  {"reference_externe", texte(args, "reference", {.max = 100})}};
    if (args.contains("echeance") && !args["echeance"].is_null())
        entete.mettre("date_echeance", arguments::jour(args, "echeance"));
    // `lignes` is not set, unlike in `acheter`, where the list is there from the start: this call
    // is about the header alone.
    documents_recus::enregistrer(db, {.numero = numero, .entete = entete, .session_id = contexte.presence_id()});
    return documents::tranche(db, numero, {{"numero", numero}});
}

Json types(DatabaseWorker& db, const Contexte&, const Json&) {
    Json offerts = Json::array();
    // The transformations are those offered for each type, not those of a given document; `piece`
    // gives these.
    for (const auto& t : documents_service::types_offerts(db))
        offerts.push_back({{"code", t.code},
                           {"libelle", t.libelle},
                           {"vente", t.vente},
                           {"accepte_reglement", t.accepte_reglement},
                           {"transformations", documents_service::cibles_offertes(db, t.code)}});
    return {{"types", offerts}};
}

Json lister(DatabaseWorker& db, const Contexte&, const Json& args) {
    // Writes one mark for each value: two statuses need two marks. An empty list would leave
    // nothing between the brackets, so both uses make sure of at least one value.
    const auto parmi = [](Condition& voulues, const std::string& colonne, const Params& valeurs) {
        voulues.et(colonne + " IN (" + marques(valeurs.size()) + ")", valeurs);
    };
    Params codes, statuts;
    // A type that is named is checked. With none, the list covers the types offered to this user.
    if (const std::string type = texte(args, "type_document"); !type.empty()) {
        regles_documents::exiger_type(db, type);
        codes.push_back(type);
    } else {
        for (const auto& t : documents_service::types_offerts(db)) codes.push_back(t.code);
    }
    // No type is offered at all, which is answered as a closed module rather than with an empty
    // list.
    if (codes.empty()) throw ErreurMetier::module_ferme(tr("La facturation n'est pas ouverte."));
    // Entries that are not text are passed over. If none is left, there is no filter on the
    // status.
    for (const Json& statut : arguments::liste(args, "statuts"))
        if (statut.is_string()) statuts.push_back(statut.get<std::string>());
    Condition voulues = visibles();
    parmi(voulues, "type_document", codes);
    if (!statuts.empty()) parmi(voulues, "statut", statuts);
    // The search is made in the SQL, on the number and on the name of the third party, and so
    // before the limit applies.
    voulues.cherche(db, texte(args, "recherche", {.max = 100}), {"numero", "tiers_nom"});
    const std::int64_t n = arguments::profondeur(args, 50, 200);
    Tranche tranche(db);
    // One row more than asked tells whether there are others: for 50, it reads 51, and `suivant`
    // is true when all 51 come. The `id` settles the order within a day.
    const auto lues = tranche.lignes("entetes_documents", voulues.sql, voulues.valeurs, "date_document DESC, id DESC", n + 1);
    return tranche.json({{"suivant", std::ssize(lues) > n}});
}

Json lire(DatabaseWorker& db, const Contexte&, const Json& args) {
    return piece(db, numero_voulu(args));
}

Json ouvrir(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::string numero = numero_voulu(args), moi = contexte.presence_id();
    const auto lue = documents_service::lire(db, numero);
    // Refused before the hold is taken, so a document that cannot change is not kept from others.
    if (!lue.modifiable()) throw RefusDocument(RefusDocument::PIECE_FIGEE, lue.motif);
    try {
        prendre(db, numero, moi);
    } catch (const VerrouPris& e) {
        // Turned into a refusal with its own code, so that the phone can tell a document held
        // elsewhere from a frozen one.
        throw RefusDocument(RefusDocument::PIECE_VERROUILLEE, tr("Pièce {message}.", {{"message", e.what()}}));
    }
    // Read again once the hold is taken: the content and the version then belong together, and
    // other stations are kept from changing them. The first reading could be older.
    return piece(db, numero);
}

Json fermer(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::string numero = numero_voulu(args);
    // The presence of the caller goes with the number, so that it is his own hold that is
    // released. The document itself is not read.
    verrous::liberer(db, Piece::DOCUMENT, numero, contexte.presence_id());
    return {{"numero", numero}};
}

Json enregistrer(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    documents_recus::Recu recu = documents::lire(args);
    recu.numero = texte(args, "numero");
    recu.session_id = contexte.presence_id();
    // Shared by both paths below. The number comes from the result, because a new document has
    // none before it is written.
    const auto ecrire = [&] {
        const auto fait = documents_recus::enregistrer(db, recu);
        return piece(db, fait.document.entete.texte("numero"), false, {{"avertissements", fait.avertissements}});
    };
    // A new document has nothing to lock and no version to compare.
    if (recu.numero.empty()) return ecrire();
    // Must live until `ecrire` returns: it covers the write as well as the reading of the new
    // version.
    const Tenue tenue(db, contexte, recu.numero, args);
    return ecrire();
}

Json valider(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::string numero = numero_voulu(args);
    // The version is compared before the validation, so the phone validates what it has really
    // seen.
    const Tenue tenue(db, contexte, numero, args);
    documents_service::valider(db, numero, texte(args, "mode_paiement_code"), documents::SUR_PLACE);
    return piece(db, numero, false);
}

Json annuler(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    // The motive is read before the lock is taken, so a bad argument is refused without touching
    // the document.
    const std::string numero = numero_voulu(args), motif = texte(args, "motif", {.max = 200});
    const Tenue tenue(db, contexte, numero, args);
    documents_service::annuler(db, numero, motif, contexte.presence_id());
    return piece(db, numero, false);
}

Json transformer(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::string numero = numero_voulu(args), cible = texte(args, "cible", {.requis = true});
    const auto source = documents_service::lire(db, numero);
    // `forcer` skips the search for an earlier transformation, which allows a second one to the
    // same target. `facturer` has no such way round.
    if (!arguments::booleen(args, "forcer") && documents_service::deja_transformee(db, source.entete, cible))
        throw deja_transformee(numero, "DEJA_TRANSFORMEE");
    const std::string nouvelle = documents_service::transformer(
        db, numero, cible, {.garder_origine = arguments::booleen(args, "garder_origine"), .session_id = contexte.presence_id()});
    // The answer is the new document, with the number of its source as `origine`. Controls are off
    // because the caller has just written it.
    return piece(db, nouvelle, false, {{"origine", numero}});
}

// Choices inside braces are alternatives: `ECRIRE` accepts CREATE or UPDATE, since saving serves
// new documents as well as present ones.
const Operation::AuChoix VOIR = {{RESSOURCE, "LIST"}, {RESSOURCE, "VIEW"}}, CREER = {{RESSOURCE, "CREATE"}},
                         MODIFIER = {{RESSOURCE, "UPDATE"}}, ECRIRE = {{RESSOURCE, "CREATE"}, {RESSOURCE, "UPDATE"}};
const std::vector<Module> FACTURATION = {Module::FACTURATION};

}  // namespace

// A purchase needs both of its groups, documents and stock movements, whichever way it ends. It
// has no module here because `acheter` checks that itself. Opening and closing are marked as
// reading although they take and release a hold: the document itself does not change.
const std::vector<Operation> operations::PIECES = {
    {"achats.enregistrer", acheter, Operation::ECRIT, {CREER, {{"mouvements_stock", "CREATE"}}}},
    {"pieces.lire", lire_pieces, Operation::LIT, {VOIR}},
    {"pieces.transformer_en_facture", facturer, Operation::ECRIT, {CREER}, FACTURATION},
    {"pieces.modifier_mentions", modifier_mentions, Operation::ECRIT, {MODIFIER}, FACTURATION},
    {"documents.types", types, Operation::LIT, {VOIR}, FACTURATION},
    {"documents.lister", lister, Operation::LIT, {VOIR}, FACTURATION},
    {"documents.lire", lire, Operation::LIT, {VOIR}, FACTURATION},
    {"documents.ouvrir", ouvrir, Operation::LIT, {MODIFIER}, FACTURATION},
    {"documents.fermer", fermer, Operation::LIT, {VOIR}, FACTURATION},
    {"documents.enregistrer", enregistrer, Operation::ECRIT, {ECRIRE}, FACTURATION},
    {"documents.valider", valider, Operation::ECRIT, {ECRIRE}, FACTURATION},
    {"documents.annuler", annuler, Operation::ECRIT, {MODIFIER}, FACTURATION},
    {"documents.transformer", transformer, Operation::ECRIT, {CREER}, FACTURATION},
};

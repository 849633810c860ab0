// Customer orders with their delivery.

#include "base/nombres.h"
#include "modules/reste_a_payer.h"
#include "passerelle/arguments.h"
#include "passerelle/documents.h"
#include "passerelle/operations.h"
#include "passerelle/tranche.h"
#include "passerelle/ventes.h"
#include "services/documents/commandes_livrees.h"
#include "services/documents/documents_comptes.h"
#include "utils/langues.h"

namespace {

using arguments::texte;
using documents_comptes::Condition;

// Row limit that `lire` uses when the phone sends a search text. The text never enters the SQL, so
// the matches are sought among these rows and an order beyond them is not found.
constexpr std::int64_t PROFONDEUR_RECHERCHE = 2000;  // the phone filters by itself

const arguments::Texte REQUIS{.requis = true};

std::string numero_voulu(const Json& args) {
    return texte(args, "numero", REQUIS);
}

/// These orders with their invoices, what came back of them, and the money received before.
Json tranche(DatabaseWorker& db, const Condition& voulues, std::optional<std::int64_t> n, const Json& et = Json::object()) {
    // Each read is keyed by the numbers that an earlier one found, so the order of the steps
    // matters: orders, invoices, returns, then money. `n` limits the orders alone; the reads that
    // hang on them are given no limit.
    Tranche tranche(db);
    const Params numeros =
        Tranche::colonne(tranche.pieces(voulues.sql, voulues.valeurs, "date_document DESC, numero DESC", n), "numero");
    // Goes one step down the chain: the documents of `type` whose `document_origine_numero` is
    // among `origines`. It gives back their numbers, so that one call can feed the next.
    const auto suites = [&](const Params& origines, const char* type) {
        const Params suivants = Tranche::colonne(
            tranche.dans("entetes_documents", "document_origine_numero", origines, "type_document = ?", {type}), "numero");
        tranche.completer_pieces(suivants);
        return suivants;
    };
    // The inner call runs first. For an order C1 it finds the invoices that name C1 as their
    // origin, and the outer call then finds the returns that name those invoices. A return is thus
    // reached through its invoice, not from the order.
    suites(suites(numeros, "FACTURE_VENTE"), "RETOUR_VENTE");
    // These payments carry the number of the order itself in `reference_paiement`. The filter on
    // the type keeps to advances and their refunds.
    const Params recus = Tranche::colonne(
        tranche.dans("reglements", "reference_paiement", numeros, "type_reglement IN ('AVANCE_CLIENT', 'REMBOURSEMENT_CLIENT')"),
        "numero");
    tranche.dans("affectations_reglements", "reglement_numero", recus);
    // Whom the phone proposes: the latest delivery of each. Who has just written one order knows them.
    if (et.empty())
        tranche.lignes("livraisons", "id IN (SELECT MAX(id) FROM livraisons WHERE livreur IS NOT NULL GROUP BY livreur)");
    return tranche.json(et);
}

// Built anew at each call, so a caller may add its own terms to it. It does not look at `deleted`:
// `lire` adds that for lists, while a read by number goes without it.
Condition commandes() {
    Condition c;
    c.et("type_document = ?", {commandes_livrees::TYPE});
    return c;
}

/// The order as it has become.
Json reponse(DatabaseWorker& db, const std::string& numero, Json et = Json::object()) {
    // `numero` is set here for every answer, so `et` is never empty when it reaches `tranche`,
    // which then leaves out the delivery people.
    et["numero"] = numero;
    return tranche(db, commandes().et("numero = ?", {numero}), {}, et);
}

Json lire(DatabaseWorker& db, const Contexte&, const Json& args) {
    Condition voulues = commandes();
    // One of LIST or CREATE opens this operation (see `VOIR`). Who has no LIST gets the orders
    // made under his own login.
    if (!rbac().can("entetes_documents", "LIST")) voulues.et("createur_login = ?", {rbac().current_login()});
    if (const std::string numero = texte(args, "numero"); !numero.empty()) {
        // The result is dropped. The call stands before the query so that an exception from it
        // ends the operation before any row is read.
        commandes_livrees::lire(db, numero);
        return tranche(db, voulues.et("numero = ?", {numero}), {});
    }
    voulues.et("COALESCE(deleted, 0) = 0");
    // An empty or unknown state adds no term, and all orders that are not deleted come back. Some
    // states share a status: EN_LIVRAISON and RETOURNEE both ask for TRANSFORME, and LIVREE takes
    // TRANSFORME as well as LIVRE. The rows can therefore be wider than the state asked for, and
    // the phone has to sort them by the invoices and returns that come along.
    const std::string etat = texte(args, "etat");
    if (etat == "A_PREPARER") voulues.et("statut NOT IN ('ANNULE', 'TRANSFORME', 'LIVRE')");
    if (etat == "ANNULEE") voulues.et("statut = 'ANNULE'");
    if (etat == "EN_LIVRAISON" || etat == "RETOURNEE") voulues.et("statut = 'TRANSFORME'");
    if (etat == "LIVREE") voulues.et("statut IN ('TRANSFORME', 'LIVRE')");
    return tranche(db, voulues, texte(args, "recherche").empty() ? arguments::profondeur(args) : PROFONDEUR_RECHERCHE);
}

// Works upwards, unlike `tranche`: it starts from the sales invoices with something left to pay,
// then fetches the orders they came from.
Json a_encaisser(DatabaseWorker& db, const Contexte&, const Json&) {
    Condition dues;
    // The text of `reste_a_payer::condition()` is joined into the SQL as it stands, so the single
    // mark left in this term is the type in the subquery, bound to `commandes_livrees::TYPE`.
    dues.et("type_document = 'FACTURE_VENTE' AND " + reste_a_payer::condition() +
                " AND document_origine_numero IN (SELECT c.numero FROM entetes_documents c WHERE c.type_document = ?)",
            {commandes_livrees::TYPE});
    // This term stands outside the subquery, so it tests who made the invoice, not who made the
    // order.
    if (!rbac().can("entetes_documents", "LIST")) dues.et("createur_login = ?", {rbac().current_login()});
    Tranche tranche(db);
    const Params origines = Tranche::colonne(tranche.pieces(dues.sql, dues.valeurs), "document_origine_numero");
    tranche.completer_pieces(Tranche::colonne(tranche.dans("entetes_documents", "numero", origines), "numero"));
    return tranche.json();
}

/// Who may insists on the limit of a client; the others are told that they may not.
template <typename Fonction>
std::string sous_plafond(const Json& args, Fonction&& faire) {
    // `faire` receives the agreement read from the arguments and gives back the number of what it
    // wrote. The agreement is read inside the `try`, so a refusal raised there is handled in the
    // same way.
    try {
        return faire(documents::accord(args));
    } catch (const RefusDocument& e) {
        // A bare `throw` passes every other refusal on with its type and code intact. A passed
        // limit alone is replaced, with its message kept as the basis of the new one.
        if (e.genre != RefusDocument::PLAFOND_DEPASSE) throw;
        throw documents::plafond_depasse(e.what());
    }
}

// Built whole from the arguments: a field that the phone leaves out is not filled in here from the
// saved order. Missing fees count as 0.
commandes_livrees::Livraison livraison(const Json& args) {
    return {.adresse = texte(args, "adresse"),
            .jour = arguments::jour(args, "date_prevue"),
            .livreur = texte(args, "livreur"),
            .telephone = texte(args, "telephone_livreur"),
            .notes = texte(args, "notes"),
            .frais = arguments::nombre(args, "frais_livraison").value_or(0)};
}

Json creer(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    // Required for a new order, and checked before anything is written. `modifier` reads the
    // client without requiring it.
    const std::string client = texte(args, "client_code", REQUIS);
    return reponse(db, sous_plafond(args, [&](const Accord& accord) {
                       return commandes_livrees::enregistrer(db, {.client_code = client,
                                                                  .lignes = ventes::articles(args),
                                                                  .livraison = livraison(args),
                                                                  .depot_code = texte(args, "depot_code"),
                                                                  .session_id = contexte.presence_id(),
                                                                  .accord = accord});
                   }));
}

Json modifier(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::string numero = numero_voulu(args);
    // The number passed last is what sets this apart from `creer`. No depot is handed over here.
    // The answer is read with the number that `enregistrer` returns, not with the one that was
    // asked for.
    return reponse(db, sous_plafond(args, [&](const Accord& accord) {
                       return commandes_livrees::enregistrer(db,
                                                             {.client_code = texte(args, "client_code"),
                                                              .lignes = ventes::articles(args),
                                                              .livraison = livraison(args),
                                                              .session_id = contexte.presence_id(),
                                                              .accord = accord},
                                                             numero);
                   }));
}

Json modifier_livraison(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::string numero = numero_voulu(args);
    commandes_livrees::modifier_livraison(db, numero, livraison(args), contexte.presence_id());
    return reponse(db, numero);
}

Json expedier(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::string numero = numero_voulu(args);
    // The shipment returns the number of its invoice, so it must come before `reponse`, which then
    // reads the order again and finds that invoice through its origin.
    const std::string facture = sous_plafond(
        args, [&](const Accord& accord) { return commandes_livrees::expedier(db, numero, contexte.presence_id(), accord); });
    return reponse(db, numero, {{"facture", facture}});
}

Json livrer(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string numero = numero_voulu(args);
    commandes_livrees::livrer(db, numero, arguments::jour(args, "date"));
    return reponse(db, numero);
}

Json annuler(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::string numero = numero_voulu(args);
    // The two texts in braces travel as one argument. Neither is required here, so either can
    // arrive empty.
    commandes_livrees::annuler(db, numero, texte(args, "motif"), {texte(args, "avance"), texte(args, "mode_code")},
                               contexte.presence_id());
    return reponse(db, numero);
}

Json recevoir_avance(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string numero = numero_voulu(args);
    // The `*` needs an amount to be there. The `true` marks it as required, so it must stay as
    // long as the result is used without a test.
    const std::string reglement =
        commandes_livrees::recevoir_avance(db, numero, *arguments::nombre(args, "montant", true),
                                           texte(args, "mode_code", REQUIS), texte(args, "note"), arguments::jour(args, "date"));
    return reponse(db, numero, {{"reglement", reglement}});
}

Json encaisser(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string numero = numero_voulu(args);
    // Same need for a required amount as in `recevoir_avance`, but no date is read or passed on.
    const std::string reglement = commandes_livrees::encaisser(db, numero, *arguments::nombre(args, "montant", true),
                                                               texte(args, "mode_code", REQUIS), texte(args, "note"));
    return reponse(db, numero, {{"reglement", reglement}});
}

Json retourner(DatabaseWorker& db, const Contexte&, const Json& args) {
    const std::string numero = numero_voulu(args);
    const Json lignes = args.value("lignes", Json());
    std::vector<std::pair<std::string, double>> articles;
    // {"A1": "2"} gives the pair (A1, 2), and a quantity that cannot be read becomes 0. Null,
    // false, an empty array and an empty object all leave the list empty, and it is passed on like
    // that. Anything else, such as a filled array, is refused.
    if (lignes.is_object())
        for (const auto& [article, quantite] : lignes.items())
            articles.emplace_back(article, lire_reel(arguments::texte(lignes, article.c_str())).value_or(0));
    else if (!lignes.is_null() && lignes != false && !(lignes.is_array() && lignes.empty()))
        throw ErreurMetier::saisie(tr("lignes : objet {article: quantité} attendu."), "lignes", "objet");
    const auto retour = commandes_livrees::retourner(db, numero, articles, texte(args, "motif"),
                                                     {texte(args, "avoir"), texte(args, "mode_code")});
    // `applique_facture` is derived: with a return of 10000 of which 4000 is `avoir`, it is 6000.
    return reponse(db, numero,
                   {{"retour",
                     {{"numero", retour.numero},
                      {"facture", retour.facture},
                      {"total_ttc", retour.total_ttc},
                      {"applique_facture", retour.total_ttc - retour.avoir},
                      {"avoir", retour.avoir}}}});
}

constexpr Ressource PIECES_ = "entetes_documents";
// The permissions inside one `AuChoix` are alternatives, which is why `lire` and `a_encaisser`
// test LIST again. `COMMANDES` copies these constants, so they must stay above it: constants of
// one file are initialised in the order in which they are written.
const Operation::AuChoix VOIR = {{PIECES_, "LIST"}, {PIECES_, "CREATE"}}, CREER = {{PIECES_, "CREATE"}},
                         MODIFIER = {{PIECES_, "UPDATE"}}, PAYER = {{"reglements", "CREATE"}};
const std::vector<Module> FACTURATION = {Module::FACTURATION};

}  // namespace

// Each row ties the name that is called to its function, to reading or writing, to the groups of
// rights and to the module. A second group adds a demand, as for the two operations that take
// money: CREATE on documents and CREATE on payments. The return has one group with two choices.
const std::vector<Operation> operations::COMMANDES = {
    {"commandes.lire", lire, Operation::LIT, {VOIR}, FACTURATION},
    {"commandes.a_encaisser", a_encaisser, Operation::LIT, {VOIR}, FACTURATION},
    {"commandes.creer", creer, Operation::ECRIT, {CREER}, FACTURATION},
    {"commandes.modifier", modifier, Operation::ECRIT, {MODIFIER}, FACTURATION},
    {"commandes.modifier_livraison", modifier_livraison, Operation::ECRIT, {MODIFIER}, FACTURATION},
    {"commandes.expedier", expedier, Operation::ECRIT, {CREER}, FACTURATION},
    {"commandes.livrer", livrer, Operation::ECRIT, {MODIFIER}, FACTURATION},
    {"commandes.annuler", annuler, Operation::ECRIT, {MODIFIER}, FACTURATION},
    {"commandes.recevoir_avance", recevoir_avance, Operation::ECRIT, {CREER, PAYER}, FACTURATION},
    {"commandes.encaisser_livraison", encaisser, Operation::ECRIT, {CREER, PAYER}, FACTURATION},
    {"commandes.retourner", retourner, Operation::ECRIT, {{{"tickets_pos", "DELETE"}, {PIECES_, "UPDATE"}}}, FACTURATION},
};

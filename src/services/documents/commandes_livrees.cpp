/*
 * Follows a customer order from its entry to its shipment, delivery, cancellation or return,
 * together with the money taken on it. Its state is not stored as such: `lire` derives it from the
 * status of the order and from its latest invoice that still stands, and the other steps accept or
 * refuse by that state. An order is written by `enregistrer`, becomes an invoice in `expedier`,
 * and gets its real delivery date in `livrer`. Advances are received before shipment, while
 * `encaisser` and `retourner` work on the invoice. Steps that can collide take hold of the
 * document first and read it again before they decide.
 */
#include "services/documents/commandes_livrees.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "services/caisse/mouvement_especes.h"
#include "services/documents/avoirs.h"
#include "services/documents/credit_client.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/documents_recus.h"
#include "services/documents/fin_document.h"
#include "services/documents/regles_documents.h"
#include "services/documents/restes.h"
#include "services/documents/termes_document.h"
#include "services/droits/acte.h"
#include "services/reglements/reglements_service.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace commandes_livrees {

namespace {

using affectation_service::avances;

constexpr double INFIME = 1e-9;
/// Gives an advance back, and settles nothing else.
constexpr reglements_service::Flux REMBOURSEMENT_AVANCE{"REMBOURSEMENT_CLIENT", "CLIENT", false, false};

void exiger(bool tenu, const char* message, const Commande& commande) {
    if (!tenu) throw ErreurMetier(tr(message, {{"numero", commande.numero()}, {"facture", commande.facture["numero"]}}));
}
void exiger_modifiable(const Commande& c) {
    exiger(c.etat != ANNULEE, a_traduire("La commande {numero} est annulée : elle ne se modifie plus."), c);
    exiger(c.etat == A_PREPARER, a_traduire("La commande {numero} n'est plus à préparer : elle ne se modifie plus."), c);
}
Acte exiger_droit(Permission permission) {
    return regles_documents::exiger_droit(permission, tr("Vous n'avez pas le droit de faire cela."));
}

void exiger_court(const std::string& motif) {
    if (nb_caracteres(motif) > 200) throw ErreurMetier::saisie(tr("Le motif est trop long."), "motif", "long");
}

std::string client(DatabaseWorker& db, const Commande& c) {
    return db.fetch_scalar("SELECT code FROM clients WHERE id = ?", {c.entete["tiers_id"]}).texte();
}

// The column decides the meaning: `montant` sums all that was received, `montant_disponible` what
// of it is still free to give back or to use.
double total(const std::vector<Row>& reglements, const char* colonne) {
    double somme = 0;
    for (const Row& r : reglements) somme += r.reel(colonne);
    return somme;
}

void verifier(const Livraison& l, const std::string& jour_commande) {
    struct Champ {
        const std::string& texte;
        std::size_t max;
        const char* nom;
    };
    for (const auto& [texte, max, nom] :
         {Champ{l.adresse, 255, "adresse"}, {l.notes, 255, "notes"}, {l.livreur, 100, "livreur"}, {l.telephone, 30, "telephone"}})
        if (nb_caracteres(texte) > max) throw ErreurMetier::saisie(tr("Le texte est trop long."), nom, "long");
    // Days are compared as text, which holds as long as both are written YYYY-MM-DD. The day of
    // the order is cut to ten characters because it may carry a time; without the cut, a delivery
    // planned for the same day would sort before it and be refused.
    if (!l.jour.empty() && l.jour < jour_commande.substr(0, 10))
        throw ErreurMetier::saisie(tr("La date prévue ne peut pas précéder la commande."), "date_prevue", "avant");
}

// An emptied field is stored as null and not as an empty text.
Value ou_rien(const std::string& texte) {
    return texte.empty() ? Value() : Value(texte);
}

// `et` adds further columns to the same update of the header. The courier, his phone and the fee
// are written on each call, whatever the caller meant to change, so he must fill all of them or
// the stored ones are overwritten.
void ecrire_livraison(DatabaseWorker& db, const std::string& numero, const Livraison& l, const Row& et = {}) {
    const Row livraison = {{"livreur", ou_rien(l.livreur)}, {"telephone_livreur", ou_rien(l.telephone)}, {"frais", l.frais}};
    db.bloc([&] {
        db.update("entetes_documents",
                  Row{{"adresse_livraison", ou_rien(l.adresse)},
                      {"date_livraison_prevue", ou_rien(l.jour)},
                      {"date_modification", db.maintenant_serveur()}}
                      .mettre(et),
                  "numero = ?", {numero});
        // Updates the row of the order when there is one, so that saving an order again does not
        // add a second.
        if (db.fetch_one("SELECT id FROM livraisons WHERE document_numero = ?", {numero}))
            db.update("livraisons", livraison, "document_numero = ?", {numero});
        else
            db.insert("livraisons", Row(livraison).mettre("document_numero", numero));
    });
}

// The article that carries the delivery fee is made the first time a fee needs it. It is a service
// without stock tracking, and its price is 0 because the line of each order brings its own.
void creer_article_livraison(DatabaseWorker& db) {
    if (modeles::par_code(db, ARTICLES, ARTICLE_LIVRAISON)) return;
    const std::string instant = db.maintenant_serveur();
    BaseModel article(db, ARTICLES,
                      {{"code", ARTICLE_LIVRAISON},
                       {"designation", "Livraison"},
                       {"type_article", "SERVICE"},
                       {"suivi_stock", 0},
                       {"prix_vente_ht", 0},
                       {"non_soumis_taxes", 1},
                       {"est_actif", 1},
                       {"disponible_pos", 0},
                       {"date_creation", instant},
                       {"date_modification", instant}});
    if (!article.save()) throw article.erreur();
}

/// What became of a payment, for who reads it later.
Row noter(const Row& reglement, const std::string& note) {
    // Gives back the one changed column, with the new note on a line of its own under the older
    // ones, so that a caller can add other columns before he writes.
    return {{"notes", reglement.est_vide("notes") ? note : reglement.texte("notes") + "\n" + note}};
}

/// The choice that money to give back asks for.
bool rembourse(const Rendu& rendu, const std::string& question, const char* champ) {
    // Upper and lower case are the same here. Anything but the two words, an empty choice
    // included, raises the question itself as the error on `champ`: the caller can show it and
    // call again with the answer.
    const std::string choix = majuscules(rendu.choix);
    if (choix != "REMBOURSER" && choix != "GARDER") throw ErreurMetier::saisie(question, champ, "choix");
    return choix == "REMBOURSER";
}
void exiger_portefeuille(DatabaseWorker& db, const std::string& code) {
    if (code.empty() || code == "AUCUN")
        throw ErreurMetier::saisie(tr("Choisissez le portefeuille du remboursement."), "mode_code", "requis");
    reglements_service::mode(db, code);
}

/// What its invoice would meet if it were shipped today.
void exiger_plafond(DatabaseWorker& db, const Row& commande, const Accord& accord) {
    const std::string jour = db.maintenant_serveur().substr(0, 10);
    // This invoice exists in memory alone. It counts the whole total as still owed and takes the
    // terms of today, since the real invoice would be dated on the day of shipment; advances
    // already received are not deducted here.
    const Row facture = Row{{"type_document", "FACTURE_VENTE"},
                            {"tiers_id", commande["tiers_id"]},
                            {"date_document", jour},
                            {"montant_restant", commande["total_ttc"]}}
                            .mettre(termes_document::termes(db, "FACTURE_VENTE", commande["tiers_id"], jour));
    accord.opposer(RefusDocument::PLAFOND_DEPASSE, credit_client::depassement(db, facture, true));
}

}  // namespace

// Throws when the number is unknown or belongs to another type of document. `facture` is the
// newest invoice that is neither cancelled nor deleted, or an empty row, so whoever uses it has to
// rule out A_PREPARER first.
Commande lire(DatabaseWorker& db, std::string_view numero) {
    auto entete = db.table("entetes_documents").where("numero", "=", rogner(numero)).where("type_document", "=", TYPE).first();
    if (!entete) throw ErreurMetier::introuvable(tr("Commande introuvable."));
    Commande c{std::move(*entete)};
    c.facture = db.fetch_one(
                      "SELECT * FROM entetes_documents WHERE document_origine_numero = ? AND type_document ="
                      " 'FACTURE_VENTE' AND statut <> 'ANNULE' AND COALESCE(deleted, 0) = 0 ORDER BY id DESC",
                      {c.numero()})
                    .value_or(Row());
    const std::string statut = c.entete.texte("statut");
    // The order of these tests matters. Cancellation wins over everything; then an order without a
    // standing invoice is to be prepared, which also puts it back there once its invoice is
    // cancelled. With an invoice, either the status LIVRE or a real delivery date on that invoice
    // makes it delivered, and otherwise it is under way.
    c.etat = statut == "ANNULE"                                                  ? ANNULEE
             : c.facture.empty()                                                 ? A_PREPARER
             : statut == "LIVRE" || !c.facture.est_vide("date_livraison_reelle") ? LIVREE
                                                                                 : EN_LIVRAISON;
    return c;
}

// An empty `numero` creates an order and any other changes that one, with a different right for
// each. The basket is sent as the full list of lines, and the result is the number under which the
// order was written.
std::string enregistrer(DatabaseWorker& db, const Demande& demande, const std::string& numero) {
    const Acte acte = exiger_droit(numero.empty() ? Permission("CREATE") : Permission("UPDATE"));
    // The stock alert is agreed to beforehand: an order promises goods, it does not take them out
    // yet.
    documents_recus::Recu recu{.numero = numero,
                               .entete = {{"notes_internes", demande.livraison.notes}},
                               .lignes = std::vector<Row>(),
                               .prix_promis = true,
                               .accord = {.malgre = {RefusDocument::ALERTE_STOCK}},
                               .session_id = demande.session_id};
    // For a new order the delivery day is checked against now, for an existing one against its own
    // date. `avant` stays 0 for a new order, so that its whole total counts as an increase further
    // down.
    std::string jour = db.maintenant_serveur();
    double avant = 0;
    if (numero.empty()) {
        recu.type_document = TYPE;
        recu.entete.mettre({{"tiers_code", demande.client_code}, {"depot_code", demande.depot_code}});
    } else {
        const Commande c = lire(db, numero);
        exiger_modifiable(c);
        // An empty client code means unchanged. Another client is refused, because the advances
        // and the terms of the order belong to the first.
        if (!demande.client_code.empty() && demande.client_code != client(db, c))
            throw ErreurMetier::saisie(tr("Le client d'une commande ne se change pas."), "client_code", "non modifiable");
        jour = c.entete.texte("date_document");
        avant = c.entete.reel("total_ttc");
    }
    verifier(demande.livraison, jour);
    // The desk may have ordered by the crate: a phone sends back the quantity that it has read. What a note has
    // delivered of a line stays with it.
    auto stockees = db.fetch_all(
        "SELECT id, article_code, coefficient_stock, quantite_livree FROM lignes_documents WHERE document_numero = ?"
        " AND ligne_parent_id IS NULL ORDER BY numero_ligne, id",
        {numero});
    for (const LignePanier& l : demande.lignes) {
        Row ligne = {{"article_code", l.article_code}, {"quantite", l.quantite}};
        const auto la_sienne =
            std::ranges::find(stockees, l.article_code, [](const Row& stockee) { return stockee.texte("article_code"); });
        // A stored line is used up once it is matched, so two basket lines of the same article
        // meet two different stored lines, in their order. The id goes along only where the stored
        // line holds something to keep: a coefficient other than 1, or a quantity already
        // delivered. Other lines are sent without it.
        if (la_sienne != stockees.end()) {
            if (coefficient_stocke(*la_sienne) != 1 || la_sienne->reel("quantite_livree") > 0)
                ligne.mettre("id", (*la_sienne)["id"]);
            stockees.erase(la_sienne);
        }
        if (l.remise) ligne.mettre("remise", *l.remise);
        if (l.prix_ttc) ligne.mettre("prix_unitaire_ttc", *l.prix_ttc);
        recu.lignes->push_back(std::move(ligne));
    }
    // The fee travels as an ordinary line, so it is part of the total of the order and can pass to
    // the invoice like the goods. Without a fee no such line is sent.
    if (demande.livraison.frais > 0) {
        creer_article_livraison(db);
        recu.lignes->push_back(
            {{"article_code", ARTICLE_LIVRAISON}, {"quantite", 1}, {"prix_unitaire_ht", arrondi(demande.livraison.frais, 4)}});
    }
    const Row entete = documents_recus::enregistrer(db, recu).document.entete;
    const std::string ecrite = entete.texte("numero");
    if (const double recue = total(avances(db, ecrite), "montant"), nouveau = entete.reel("total_ttc");
        Devise(db).depasse(recue, nouveau))
        throw ErreurMetier::saisie(tr("L'avance reçue ({recue}) dépasse le nouveau total de la commande ({total}).",
                                      {{"recue", affichage::montant(recue)}, {"total", affichage::montant(nouveau)}}),
                                   "avance", "trop");
    // The ceiling is looked at when the order grows: from 100 to 120 it is, from 100 to 80 it is
    // not, so a client who is already over it can still reduce his order.
    if (Devise(db).depasse(entete.reel("total_ttc"), avant)) exiger_plafond(db, entete, demande.accord);
    ecrire_livraison(db, ecrite, demande.livraison);
    return ecrite;
}

void modifier_livraison(DatabaseWorker& db, const std::string& numero, Livraison livraison, const std::string& session_id) {
    const Acte acte = exiger_droit("UPDATE");
    // The first reading serves to lock the order, the second to judge it: the state may have
    // changed before the lock was had.
    const auto verrou = regles_documents::verrouiller(db, lire(db, numero).entete, session_id);
    const Commande c = lire(db, numero);
    exiger_modifiable(c);
    verifier(livraison, c.entete.texte("date_document"));
    // The fee is taken back from what is stored, whatever the caller sent. It is also a line of
    // the order, and changing it here alone would leave the total behind.
    livraison.frais = db.fetch_scalar("SELECT frais FROM livraisons WHERE document_numero = ?", {numero}).reel();
    ecrire_livraison(db, numero, livraison, {{"notes_internes", ou_rien(livraison.notes)}});
}

std::string expedier(DatabaseWorker& db, const std::string& numero, const std::string& session_id, const Accord& accord) {
    const Commande c = lire(db, numero);
    exiger(c.etat != ANNULEE, a_traduire("La commande {numero} est annulée : elle ne s'expédie plus."), c);
    // The desk may have invoiced a part of it: the rest still leaves.
    const std::string statut = c.entete.texte("statut");
    // An order that has an invoice still passes while its status is neither TRANSFORME nor LIVRE,
    // as when 4 of 10 pieces were invoiced: the other 6 can leave with an invoice of their own.
    exiger(c.etat == A_PREPARER || (statut != "TRANSFORME" && statut != "LIVRE"),
           a_traduire("La commande {numero} est déjà expédiée."), c);
    // Runs with the number of the new invoice: it validates the invoice, then copies the delivery
    // details to it. The id is dropped so that the copy becomes a row of its own, and the order
    // keeps the original.
    const auto conclure = [&](const std::string& nouvelle) {
        documents_service::valider_dans_le_bloc(db, nouvelle, {}, {}, accord);
        if (auto livraison = db.fetch_one("SELECT * FROM livraisons WHERE document_numero = ?", {numero})) {
            livraison->retirer("id");
            db.insert("livraisons", livraison->mettre("document_numero", nouvelle));
        }
    };
    documents_service::Suite suite{
        .session_id = session_id, .prise = restes::suite(db, numero, "FACTURE_VENTE", true), .ensuite = conclure};
    // What the caller agreed to is added to what the suite already holds, and does not replace it.
    suite.accord.malgre.insert(accord.malgre.begin(), accord.malgre.end());
    const std::string facture = documents_service::transformer(db, numero, "FACTURE_VENTE", suite);
    action("Commande %s expédiée : facture %s", {numero, facture});
    return facture;
}

void livrer(DatabaseWorker& db, const std::string& numero, const std::string& jour) {
    const Acte acte = exiger_droit("UPDATE");
    db.bloc([&] {
        // Held before it is read: of two calls that come together, the second then finds the order
        // delivered and is refused, where it could otherwise overwrite the date.
        regles_documents::tenir(db, numero);
        const Commande c = lire(db, numero);
        exiger(c.etat != ANNULEE, a_traduire("La commande {numero} est annulée : elle ne se livre pas."), c);
        exiger(c.etat != A_PREPARER, a_traduire("La commande {numero} n'est pas encore expédiée : expédiez-la d'abord."), c);
        exiger(c.etat == EN_LIVRAISON, a_traduire("La commande {numero} est déjà livrée."), c);
        const std::string instant = db.maintenant_serveur();
        // The real date goes on the latest invoice and not on the order. When the rest of a
        // divided order leaves later, its newer invoice has no date yet, and `lire` gives
        // EN_LIVRAISON again.
        db.update("entetes_documents",
                  {{"date_livraison_reelle", (jour.empty() ? instant : jour).substr(0, 10)}, {"date_modification", instant}},
                  "id = ?", {c.facture["id"]});
        if (c.entete.texte("statut") == "TRANSFORME")  // else the rest of it still waits
            db.update("entetes_documents", {{"statut", "LIVRE"}, {"date_modification", instant}}, "id = ?", {c.entete["id"]});
    });
}

// Works in two stages. First the advances are read, the choice of the customer is settled and the
// numbers are reserved; then the callback given to `documents_service::annuler` writes the refunds
// and marks the advances. An order already shipped is refused and has to go through `retourner`.
void annuler(DatabaseWorker& db, const std::string& numero, const std::string& motif, const Rendu& rendu,
             const std::string& session_id) {
    const Acte acte = exiger_droit("UPDATE");
    if (motif.empty()) throw ErreurMetier::saisie(tr("Indiquez le motif de l'annulation."), "motif", "requis");
    exiger_court(motif);
    const Commande c = lire(db, numero);
    exiger(c.etat != ANNULEE, a_traduire("La commande {numero} est déjà annulée."), c);
    exiger(c.etat == A_PREPARER, a_traduire("La commande {numero} est déjà expédiée : elle ne s'annule plus, faites un retour."),
           c);
    std::vector<Row> recues = avances(db, numero);
    // An advance with nothing left to give back is set aside; if none remains, no choice is asked
    // for.
    std::erase_if(recues, [devise = Devise(db)](const Row& a) { return devise.rien(a.reel("montant_disponible")); });
    std::map<std::string, double> a_rendre;  // by wallet
    if (!recues.empty() &&
        rembourse(rendu,
                  tr("La commande {numero} a reçu une avance de {total} : remboursez-la ou gardez-la en avoir.",
                     {{"numero", numero}, {"total", affichage::montant(total(recues, "montant_disponible"))}}),
                  "avance")) {
        // The right to create a payment is required on this branch alone: whoever keeps the
        // advance as a credit needs no more than the right to change the order.
        std::ignore = reglements_service::exiger_droit(reglements_service::RESSOURCE, "CREATE");
        // One refund is made for each wallet, not for each advance. Advances of 30 and 20 in one
        // wallet and 50 in another give two refunds of 50; if the caller names a wallet,
        // everything goes there as a single refund of 100.
        for (const Row& a : recues)
            a_rendre[rendu.mode_code.empty() ? a.texte("mode_paiement_code") : rendu.mode_code] += a.reel("montant_disponible");
        for (const auto& [mode, montant] : a_rendre) exiger_portefeuille(db, mode);
    }
    std::vector<std::string> numeros;
    // As many numbers as wallets: the callback walks through both in step and takes one number for
    // each refund.
    for (std::size_t i = 0; i < a_rendre.size(); ++i)
        numeros.push_back(reglements_service::reserver(db, reglements_model::SENS_SORTIE));
    documents_service::annuler(db, numero, motif, session_id, [&] {
        auto suivant = numeros.begin();
        const std::string instant = db.maintenant_serveur();
        for (const auto& [mode, montant] : a_rendre) {
            reglements_service::regler_dans_le_bloc(db, REMBOURSEMENT_AVANCE, *suivant,
                                                    {.tiers_code = client(db, c),
                                                     .montant = montant,
                                                     .mode_code = mode,
                                                     .note = tr("Remboursement de la commande {numero}", {{"numero", numero}}),
                                                     .reference_paiement = numero});
            // What it gives back was owed on the order: it is not due again.
            db.insert("affectations_reglements", {{"reglement_numero", *suivant++},
                                                  {"document_numero", numero},
                                                  {"montant_affecte", montant},
                                                  {"date_affectation", instant.substr(0, 10)}});
            // Goes with the row just inserted: the amount settled on the order has to rise by the
            // same sum as is allotted to it.
            db.execute("UPDATE entetes_documents SET montant_regle = montant_regle + ? WHERE numero = ?", {montant, numero});
        }
        // The refunds were worked out from an earlier reading. Each advance is therefore held and
        // read again, and if its free amount has changed in the meantime the cancellation stops,
        // or money used elsewhere would be given back as well.
        for (const Row& lue : recues) {
            const Row a = affectation_service::tenir(db, lue["numero"].vue());
            if (a.reel("montant_disponible") != lue.reel("montant_disponible"))
                throw ErreurMetier::conflit(
                    tr("Ce paiement vient d'être affecté à une pièce sur un autre poste : il ne se modifie plus."));
            const std::string note = a_rendre.empty()
                                         ? tr("Gardée en avoir le {instant}", {{"instant", fmt_date(instant, true)}})
                                         : tr("Remboursée le {instant} par {login}",
                                              {{"instant", fmt_date(instant, true)}, {"login", rbac().current_login()}});
            Row change = noter(a, note).mettre("date_modification", instant);
            // A refunded advance is marked as wholly applied with nothing available, so that it
            // cannot settle another document. One that is kept gets just the note and the date,
            // and its free amount stays usable.
            if (!a_rendre.empty())
                change.mettre({{"montant_applique", a["montant"]}, {"montant_disponible", 0}, {"statut", "AFFECTE"}});
            db.update("reglements", change, "id = ?", {a["id"]});
        }
    });
}

std::string recevoir_avance(DatabaseWorker& db, const std::string& numero, double montant, const std::string& mode_code,
                            const std::string& note, const std::string& jour) {
    // The result is not needed: this refuses an unknown order before a payment number is reserved
    // for it.
    lire(db, numero);
    const std::string reglement = reglements_service::reserver(db, reglements_model::SENS_ENTREE);
    db.bloc([&] {
        // The drawer is held before the document, in the same order as in `retourner`. Keep it
        // that way: two acts that took them in opposite orders could wait for each other.
        caisse_service::tenir_tiroir(db);
        regles_documents::tenir(db, numero);  // two advances that come at once may be more than the order
        const Commande c = lire(db, numero);
        exiger(c.etat != ANNULEE, a_traduire("La commande {numero} est annulée : elle ne reçoit plus d'avance."), c);
        exiger(c.etat == A_PREPARER, a_traduire("La commande {numero} est déjà expédiée : encaissez la livraison."), c);
        // The full amount of each advance counts, even where part of it was used since. With a
        // total of 100 and 60 received, 40 are left and an advance of 50 is refused. The message
        // shows at least 0, since a negative rest would tell the reader nothing.
        const double reste = c.entete.reel("total_ttc") - total(avances(db, numero), "montant");
        if (Devise(db).depasse(montant, reste))
            throw ErreurMetier::saisie(
                tr("L'avance ({montant}) dépasse ce qui reste à payer sur la commande ({reste}).",
                   {{"montant", affichage::montant(montant)}, {"reste", affichage::montant(std::max(reste, 0.0))}}),
                "montant", "trop");
        reglements_service::regler_dans_le_bloc(
            db, reglements_service::AVANCE, reglement,
            {.tiers_code = client(db, c),
             .montant = montant,
             .mode_code = mode_code,
             .note = note.empty() ? tr("Avance sur la commande {numero}", {{"numero", numero}}) : note,
             .jour = jour,
             .reference_paiement = numero});
    });
    action("Avance %s sur la commande %s : %s", {reglement, numero, nombre_en_texte(montant)});
    return reglement;
}

// The money goes to the invoice that `lire` found, thus the latest one of an order that left in
// parts. Before shipment there is no invoice to settle, and `recevoir_avance` is the way to take
// money.
std::string encaisser(DatabaseWorker& db, const std::string& numero, double montant, const std::string& mode_code,
                      const std::string& note) {
    const Commande c = lire(db, numero);
    exiger(c.etat != ANNULEE, a_traduire("La commande {numero} est annulée : il n'y a rien à encaisser."), c);
    exiger(c.etat != A_PREPARER, a_traduire("La commande {numero} n'est pas encore expédiée : il n'y a rien à encaisser."), c);
    return reglements_service::regler(db, reglements_service::ENCAISSEMENT,
                                      {.tiers_code = client(db, c),
                                       .montant = montant,
                                       .mode_code = mode_code,
                                       .facture_numero = c.facture.texte("numero"),
                                       .note = note});
}

// Returns --------------------------------------------------------------------------------------------------------------------

namespace {

using avoirs::Portion;

/// What was not returned yet, or so much of each article. Components follow their kit.
std::vector<Portion> choisir(DatabaseWorker& db, const std::string& facture,
                             const std::vector<std::pair<std::string, double>>& articles) {
    auto lignes = restes::lire(db, facture);
    // Lines without an article, such as plain text, have nothing to bring back.
    std::erase_if(lignes, [](const restes::Ligne& l) { return l.ligne.est_vide("article_code"); });
    std::vector<Portion> choisies;
    if (articles.empty())
        for (const restes::Ligne& l : lignes)
            if (l.a_rendre() > 0) choisies.push_back({l.ligne.entier("id"), l.a_rendre()});
    // The wanted quantity is spread over the lines that hold the article, in their order. With 2
    // and 3 left on two lines, asking for 4 takes 2 from each; asking for 6 leaves 1 unplaced, and
    // the refusal names the 5 that `tenu` has added up.
    for (const auto& [code, voulue] : articles) {
        std::string designation;
        double reste = voulue, tenu = 0;
        for (const restes::Ligne& l : lignes) {
            if (l.ligne.texte("article_code") != code) continue;
            if (designation.empty()) designation = l.ligne.texte("designation");
            tenu += l.a_rendre();
            const double pris = std::min(reste, l.a_rendre());
            if (pris > INFIME) choisies.push_back({l.ligne.entier("id"), pris});
            reste -= pris;
        }
        // No name was picked up, so no line has this article. This comes before the checks of the
        // quantity, whose message needs that name.
        if (designation.empty())
            throw ErreurMetier::saisie(tr("L'article « {code} » n'est pas dans la commande.", {{"code", code}}),
                                       {{"lignes", code}});
        if (voulue <= 0) throw ErreurMetier::saisie(tr("Indiquez une quantité à retourner."), {{"quantite", code}});
        if (reste > INFIME)
            throw ErreurMetier::saisie(tr("Il ne reste que {reste} de « {designation} » à rendre.",
                                          {{"reste", affichage::quantite(tenu)}, {"designation", designation}}),
                                       {{"quantite", code}});
    }
    return choisies;
}

/// The document that brings goods of an invoice back.
Row entete_du_retour(DatabaseWorker& db, const Row& facture, const std::string& motif) {
    const std::string instant = db.maintenant_serveur();
    Row entete = {{"statut", "SAISI"},
                  {"date_document", instant.substr(0, 10)},
                  {"document_origine_numero", facture["numero"]},
                  {"objet", tr("Retour {facture}", {{"facture", facture["numero"]}})}};
    // Copied from the invoice and not from the order, so that the goods go back to the depot and
    // under the overall discount with which they were invoiced.
    for (const char* colonne : {"tiers_id", "tiers_nom", "adresse_livraison", "depot_code", "taux_remise_global"})
        entete.mettre(colonne, facture[colonne]);
    if (!motif.empty())
        entete.mettre("notes_internes",
                      tr("Retourné le {instant} par {login} : {motif}",
                         {{"instant", fmt_date(instant, true)}, {"login", rbac().current_login()}, {"motif", motif}}));
    return entete;
}

/// What he had paid of it stays his: his payments may settle something else.
void garder_l_avoir(DatabaseWorker& db, const Retour& retour) {
    const std::string instant = db.maintenant_serveur();
    // One payment may have covered only a part, so each gets a note with its own share. The
    // payment is read while held, which lets the new note follow its current text instead of an
    // older one.
    for (const auto& [reglement, rendu] : affectation_service::rendre(db, retour.facture, retour.avoir))
        db.update(
            "reglements",
            noter(affectation_service::tenir(db, reglement),
                  tr("Avoir gardé du retour {retour} : {montant} rendu disponible le {instant}",
                     {{"retour", retour.numero}, {"montant", affichage::montant(rendu)}, {"instant", fmt_date(instant, true)}})),
            "numero = ?", {reglement});
}

/// The wallet that the last payment of an invoice went into.
std::string portefeuille_de(DatabaseWorker& db, const std::string& facture) {
    return db
        .fetch_scalar(
            "SELECT r.mode_paiement_code FROM affectations_reglements a JOIN reglements r ON r.numero ="
            " a.reglement_numero WHERE a.document_numero = ? AND r.statut <> 'ANNULE'"
            " ORDER BY r.date_reglement DESC, r.id DESC",
            {facture})
        .texte();
}

void rembourser_l_avoir(DatabaseWorker& db, const Commande& c, const Retour& retour, const std::string& mode_code,
                        const std::string& reglement) {
    // Without a wallet from the caller, the refund follows the last payment of the invoice. If
    // that gives nothing either, `exiger_portefeuille` asks for one.
    const std::string mode = mode_code.empty() ? portefeuille_de(db, retour.facture) : mode_code;
    exiger_portefeuille(db, mode);
    // The refund settles the return and not the invoice, and for what is left of the return alone:
    // goods worth 100 that leave a credit of 30 bring 30 back.
    reglements_service::regler_dans_le_bloc(
        db, reglements_service::REMBOURSEMENT, reglement,
        {.tiers_code = client(db, c),
         .montant = retour.avoir,
         .mode_code = mode,
         .facture_numero = retour.numero,
         .note = tr("Remboursement du retour de la commande {numero}", {{"numero", c.numero()}}),
         .reference_paiement = c.numero()});
}

/// Of an order that left in parts, the latest invoice that still has something of these articles.
void choisir_facture(DatabaseWorker& db, Commande& c, const std::vector<std::pair<std::string, double>>& articles) {
    // The first match, newest first, replaces the invoice that `lire` had chosen. If none matches,
    // that one stays, and `choisir` then gives the precise reason for the refusal.
    for (Row& facture : db.fetch_all("SELECT * FROM entetes_documents WHERE document_origine_numero = ? AND type_document ="
                                     " 'FACTURE_VENTE' AND statut <> 'ANNULE' AND deleted = 0 ORDER BY id DESC",
                                     {c.numero()}))
        for (const restes::Ligne& l : restes::lire(db, facture["numero"]))
            if (l.a_rendre() > 0 && (articles.empty() || std::ranges::count(articles, l.ligne.texte("article_code"),
                                                                            &std::pair<std::string, double>::first)))
                return void(c.facture = std::move(facture));
}

}  // namespace

// Checks what can come back, reserves the numbers, then writes the return and settles its credit
// in one block. Choosing no article means all that is left of the chosen invoice. The credit is
// either paid out or left to the customer on his payments.
Retour retourner(DatabaseWorker& db, const std::string& numero, const std::vector<std::pair<std::string, double>>& articles,
                 const std::string& motif, const Rendu& rendu) {
    // Whoever sees his own documents alone could otherwise wipe out what the clients of others owe.
    const Acte acte = rbac().can("tickets_pos", "DELETE") ? Acte("tickets_pos", "DELETE") : exiger_droit("UPDATE");
    exiger_court(motif);
    Commande c = lire(db, numero);
    exiger(c.etat != ANNULEE, a_traduire("La commande {numero} est annulée : il n'y a rien à retourner."), c);
    exiger(c.etat != A_PREPARER, a_traduire("La commande {numero} n'est pas encore expédiée : il n'y a rien à retourner."), c);
    exiger(c.facture.texte("statut") != "ANNULE", a_traduire("La facture {facture} est annulée : il n'y a rien à retourner."), c);
    choisir_facture(db, c, articles);
    const std::string facture = c.facture.texte("numero");
    // Called twice on purpose: once early, to refuse without using up a number, and once in the
    // block with the invoice held, because another return may have taken the same goods in
    // between. The second result is the one that is written.
    const auto rendues = [&] {
        auto portions = choisir(db, facture, articles);
        if (portions.empty()) throw ErreurMetier(tr("Aucune ligne à retourner."));
        return portions;
    };
    rendues();  // before a number is spent

    DocumentEnCours document(db, "RETOUR_VENTE");
    document.convenir_des_prix();
    Retour retour{document.reserver(), facture};
    // Reserved as soon as a refund is chosen, before it is known whether the return leaves a
    // credit. An empty number also tells the block that no cash can move, so the drawer need not
    // be held.
    const std::string reglement =
        majuscules(rendu.choix) == "REMBOURSER" ? reglements_service::reserver(db, reglements_model::SENS_SORTIE) : "";
    document.bloc([&] {
        if (!reglement.empty()) caisse_service::tenir_tiroir(db);
        regles_documents::tenir(db, facture);
        const auto portions = rendues();
        document.mettre(entete_du_retour(db, c.facture, motif));
        for (LigneDocument& ligne : avoirs::lignes(db, c.facture, portions)) document.poser(std::move(ligne));
        document.enregistrer();
        fin_document::finir(db, retour.numero);

        // Read back after `finir`, because the total and what is left of it are known only once
        // the return is written and completed.
        const Row ecrit = regles_documents::lire_entete(db, retour.numero);
        retour.total_ttc = ecrit.reel("total_ttc");
        retour.avoir = reste_a_payer::de(ecrit);
        // Leaves the block alone, not the method. Nothing is left to give back, so the customer's
        // choice is not asked for, and one that was sent has no effect.
        if (Devise(db).rien(retour.avoir)) return;
        // The question can be put only now that the amount is known. A missing choice throws from
        // within the block, and the caller has to start the return again with an answer.
        if (rembourse(
                rendu,
                tr("La facture {facture} est déjà payée en partie : le retour laisse un avoir de {avoir} : remboursez-le ou "
                   "gardez-le.",
                   {{"facture", facture}, {"avoir", affichage::montant(retour.avoir)}}),
                "avoir"))
            rembourser_l_avoir(db, c, retour, rendu.mode_code, reglement);
        else
            garder_l_avoir(db, retour);
    });
    action("Retour %s de la commande %s (%s)", {retour.numero, numero, nombre_en_texte(retour.total_ttc)});
    return retour;
}

}  // namespace commandes_livrees

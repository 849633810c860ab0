/*
 * Lists the periods that contracts owe, bills them as sales or purchase invoices, and lets a
 * period be marked as not to be billed or be freed again. The calendar says which periods exist
 * and abonnements_periodes which were treated; what is owed is the difference. Listing and billing
 * price a contract with the same function, from its present lines and taxes. In billing, each
 * request is a whole of its own: it is checked, given a number, then checked again on the held
 * contract before anything is written, and a refusal goes into the report while the others carry
 * on.
 */
#include "services/abonnements/abonnements_facturation.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "services/abonnements/abonnements_periodes.h"
#include "services/abonnements/abonnements_service.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/fin_document.h"
#include "services/droits/acte.h"
#include "services/societe/numerotation.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <array>

namespace abonnements_facturation {

using abonnements_calendrier::Calendrier;
using namespace abonnements_reglages;

namespace {

// Serves both the number and the document itself, which have to agree on the type.
std::string type_facture(Sens sens) {
    return sens == Sens::VENTE ? "FACTURE_VENTE" : "FACTURE_ACHAT";
}

/// The taxes of one run, read once a side.
class Taxes {
public:
    explicit Taxes(DatabaseWorker& db)
        : cotes_{taxes_service::TaxeResolver(db, Sens::VENTE), taxes_service::TaxeResolver(db, Sens::ACHAT)} {}
    // The index follows the order in which the constructor fills the array: sales first, then
    // purchases.
    taxes_service::TaxeResolver& operator[](Sens sens) { return cotes_[sens == Sens::VENTE ? 0 : 1]; }

private:
    std::array<taxes_service::TaxeResolver, 2> cotes_;
};

// Read afresh for each contract that is priced, so a customer blocked since the contract was
// signed stops its invoices. A row without est_actif counts as active. The messages are reasons
// that end up beside a period in a list, hence the small initials.
Row tiers_facturable(DatabaseWorker& db, const Row& abonnement) {
    const bool vente = abonnements_service::sens(abonnement) == Sens::VENTE;
    auto tiers = db.table(vente ? "clients" : "fournisseurs").where("id", "=", abonnement["tiers_id"]).first();
    if (!tiers) throw AbonnementError(vente ? tr("le client n'existe plus") : tr("le fournisseur n'existe plus"));
    if (tiers->entier("est_actif", 1) == 0 || tiers->vrai("est_bloque"))
        throw AbonnementError(vente ? tr("client inactif ou bloqué") : tr("fournisseur inactif ou bloqué"));
    return std::move(*tiers);
}

/// What one period comes to today.
struct Valeur {
    Row tiers;
    std::vector<LigneDocument> lignes;
    TotauxDocument totaux;
};
// Writes nothing, and does not depend on the period: periods are billed whole, so one result holds
// for each period of the contract. It throws when the third party can't be billed or when no line
// is left.
Valeur calculer(DatabaseWorker& db, const Row& abonnement, Taxes& taxes) {
    Valeur v{.tiers = tiers_facturable(db, abonnement), .lignes = {}, .totaux = {}};
    const Sens sens = abonnements_service::sens(abonnement);
    // The exemption is looked at for customers alone; a supplier's row does not remove the taxes
    // of a purchase.
    const bool exonere = sens == Sens::VENTE && v.tiers.vrai("est_exonere");
    for (const Row& l : abonnements_service::lignes(db, abonnement.entier("id"))) {
        LigneDocument ligne;
        ligne.quantite = l.reel("quantite");
        ligne.pu_ht = l.reel("prix_unitaire_ht");
        ligne.remise_pct = l.reel("taux_remise");
        ligne.article_code = l.texte("article_code");
        ligne.designation = l.texte("designation");
        // Lines are numbered from 1 in the order they are read: the size is taken before the line
        // is added, so the first gets 0 + 1.
        ligne.numero_ligne = static_cast<int>(v.lignes.size()) + 1;
        if (!exonere) ligne.taxer(taxes[sens].taxes_pour(ligne.article_code));
        v.lignes.push_back(std::move(ligne));
    }
    if (v.lignes.empty()) throw AbonnementError(tr("aucune ligne à facturer"));
    v.totaux = totaux(v.lignes);
    return v;
}

// Fills in what the contract and the period tell. The amounts and the reason for a refusal are
// left to the caller.
Echeance decrire(const Row& abonnement, const Periode& periode) {
    Echeance e;
    e.abonnement = abonnement.entier("id");
    e.debut = periode.debut;
    e.fin = periode.fin;
    e.facturation = Calendrier(abonnement).facturation(periode);
    e.numero = abonnement.texte("numero");
    e.libelle = abonnement.texte("libelle");
    e.tiers_nom = abonnement.texte("tiers_nom");
    e.sens = abonnements_service::sens(abonnement);
    return e;
}

/// The contracts that may owe periods: one that was terminated still owes those that began before.
Question question_contrats(DatabaseWorker& db, const Filtre& filtre) {
    // A filter without contract holds 0 there, which means all of them. Suspended and ended
    // contracts are left out already here, before their calendars are computed.
    auto requete = db.table("abonnements");
    requete.where_in("statut", {"ACTIF", "RESILIE"}).order_by("numero");
    if (filtre.sens) requete.where("sens", "=", nom_sens(*filtre.sens));
    if (filtre.abonnement) requete.where("id", "=", filtre.abonnement);
    return requete.question();
}

/// The period that is asked for, or why it can't be billed.
Periode exiger_facturable(DatabaseWorker& db, const Row& abonnement, const Date& debut) {
    // The status is tested here because qui_commence does not look at it, nor at the last possible
    // start. Whether the billing day has come is not tested: a period still to come can be billed
    // when it is asked for.
    const std::string statut = abonnement.texte("statut");
    if (statut == "SUSPENDU" || statut == "TERMINE") throw AbonnementError(tr("abonnement suspendu ou terminé"));
    const Calendrier calendrier(abonnement);
    const auto periode = calendrier.qui_commence(debut);
    if (!periode || (calendrier.dernier_debut() && debut > *calendrier.dernier_debut()))
        throw AbonnementError(tr("période hors du contrat"));
    if (abonnements_periodes::traitees(db, abonnement.entier("id")).contains(debut))
        throw AbonnementError(tr("période déjà traitée"));
    return *periode;
}

// Expects to run inside the caller's block with the contract held, and with a number already
// drawn. The period is recorded first, then the document is built and saved, finished if it is
// validated, and last the state of the contract is brought up to date.
Bilan::Facture ecrire(DatabaseWorker& db, const Row& abonnement, const Periode& periode, const Valeur& valeur,
                      const std::string& numero, const Date& aujourdhui) {
    Bilan::Facture facture{decrire(abonnement, periode), numero};
    const auto delai = std::max<std::int64_t>(abonnement.entier("delai_paiement_jours"), 0);
    // The delay runs from the later of today and the billing day. With 30 days and a billing day
    // of 31 March, an invoice made on 10 March is due on 30 April; made late, on 5 April, it is
    // due on 5 May. A negative delay counts as 0.
    facture.echeance = std::max(aujourdhui, facture.facturation).plus_jours(static_cast<int>(delai));
    facture.montant_ht = valeur.totaux.total_net_ht;
    facture.montant_ttc = valeur.totaux.total_ttc;

    // First, so that a station that comes second writes nothing.
    abonnements_periodes::facturer(db, facture.abonnement, periode, {numero, facture.montant_ttc});
    // The present name of the third party goes on the invoice; the one kept with the contract
    // serves when it is empty.
    const std::string nom = valeur.tiers.texte("raison_sociale");
    DocumentEnCours document(db, DocumentEnCours::Type(type_facture(facture.sens)));
    document.convenir_des_prix();
    document.numeroter(numero);
    const bool validee = abonnement.entier("validation_auto", 1) != 0;
    // What has to be read first neither counts nor is dunned until then.
    document.mettre({{"statut", validee ? "SAISI" : "BROUILLON"},
                     {"date_document", aujourdhui.texte()},
                     {"date_echeance", facture.echeance.texte()},
                     {"tiers_id", abonnement["tiers_id"]},
                     {"tiers_nom", nom.empty() ? facture.tiers_nom : nom},
                     {"mode_paiement_code", abonnement["mode_paiement_code"]},
                     {"objet", std::string(premiers_caracteres(facture.libelle, 150)) + " — " + fmt_date(periode.debut.texte()) +
                                   " → " + fmt_date(periode.fin.texte())},
                     {"notes_internes", "Abonnement " + facture.numero},
                     // The service was never in stock.
                     {"impact_stock", 0},
                     {"impact_stock_reserve_ou_commande", 0}});
    for (const LigneDocument& ligne : valeur.lignes) document.poser(ligne);
    document.enregistrer({.constat = &facture.constat});
    // A draft is saved but not finished. It has taken its number and its period all the same, so
    // the period won't be proposed a second time.
    if (validee) fin_document::finir(db, numero, {.constat = &facture.constat});
    abonnements_periodes::suivre_terme(db, facture.abonnement);
    return facture;
}

// Checks and prices twice on purpose. The first pass, outside the block, throws before a number is
// drawn; the second works on the row that is held, because another station may have billed the
// period or changed the contract in between.
Bilan::Facture facturer_une(DatabaseWorker& db, const Row& abonnement, const Date& debut, Taxes& taxes, const Date& aujourdhui) {
    const ActeLibre acte;  // each period is a whole
    const LecturesGroupees lectures(db);
    exiger_facturable(db, abonnement, debut);  // before a number is spent
    calculer(db, abonnement, taxes);
    // Drawn outside the block, so that if the block runs again it uses the same number instead of
    // spending another.
    const std::string numero =
        numerotation::suivant(db, type_facture(abonnements_service::sens(abonnement)), aujourdhui.texte() + " 00:00:00");
    return db.bloc_repris([&] {
        // From here on the held row replaces the one that was passed in; using `abonnement` for
        // the amounts would bill what was read before the hold.
        const Row tenu = abonnements_periodes::tenir(db, abonnement.entier("id"));
        const Periode periode = exiger_facturable(db, tenu, debut);
        return ecrire(db, tenu, periode, calculer(db, tenu, taxes), numero, aujourdhui);
    });
}

}  // namespace

// Gives two kinds of rows in one list: periods that can be billed, with their amounts or the
// reason why not, and periods whose invoice is gone, which carry a reason and no amounts. Nothing
// is written.
std::vector<Echeance> echeances_a_facturer(DatabaseWorker& db, const Filtre& filtre) {
    const LecturesGroupees reglages(db);
    const Question contrats = question_contrats(db, filtre), articles = {"SELECT DISTINCT article_code FROM lignes_abonnements"};
    const Date jusqu_au = filtre.jusqu_au.value_or(Date::aujourdhui());
    const Question sans_facture = abonnements_periodes::question_sans_facture(
        jusqu_au, filtre.abonnement ? std::optional(Params{filtre.abonnement}) : std::nullopt);
    // The contracts, the articles and the periods without invoice are announced here and fetched
    // further down with the same objects. A filter added to one of them has to go into the object,
    // or the two would no longer match.
    db.prevoir({contrats, articles, abonnements_periodes::question_traitees(), sans_facture});
    exiger_consultation(db);
    const auto abonnements = db.fetch_all(contrats);
    auto traitees =
        filtre.abonnement ? abonnements_periodes::traitees(db, Params{filtre.abonnement}) : abonnements_periodes::traitees(db);
    // The ids of contracts and third parties and the codes of articles are what the pricing below
    // looks up. They are gathered first so that the second grouping knows them before the taxes
    // and the loop start to read.
    Params cles;
    for (const Row& a : abonnements) cles.insert(cles.end(), {a["id"], a["tiers_id"]});
    for (const Row& l : db.fetch_all(articles)) cles.push_back(l["article_code"]);
    const LecturesGroupees lectures(db, cles);
    Taxes taxes(db);
    std::vector<Echeance> dues;
    for (const Row& a : abonnements) {
        // A contract with nothing treated gets an empty set from the lookup, and so owes its
        // periods from the first one on.
        const auto periodes = Calendrier(a).dues(traitees[a.entier("id")], jusqu_au);
        if (periodes.empty()) continue;
        // Priced once a contract and copied for each period: three months owed at 100 give three
        // rows of 100. Only the days differ from row to row.
        Echeance modele = decrire(a, periodes.front());
        try {
            const Valeur valeur = calculer(db, a, taxes);
            modele.montant_ht = valeur.totaux.total_net_ht;
            modele.montant_ttc = valeur.totaux.total_ttc;
        } catch (const AbonnementError& e) {
            // A contract that can't be billed stays in the list with its reason, so the user sees
            // what is blocked. Other errors are not caught and end the listing.
            modele.motif_refus = e.what();
        }
        for (const Periode& p : periodes) {
            Echeance e = modele;
            e.debut = p.debut, e.fin = p.fin, e.facturation = Calendrier(a).facturation(p);
            dues.push_back(std::move(e));
        }
    }
    for (const Row& p : db.fetch_all(sans_facture)) {
        const Row a = abonnements_periodes::lire(db, p.entier("abonnement_id"));
        const auto debut = Date::lire(p.texte("periode_debut")), fin = Date::lire(p.texte("periode_fin"));
        // The side is filtered here because the question takes only a day and a contract. Rows
        // whose days can't be read are passed over.
        if (!debut || !fin || (filtre.sens && abonnements_service::sens(a) != *filtre.sens)) continue;
        dues.push_back(decrire(a, {*debut, *fin}));
        dues.back().motif_refus =
            tr("facture {numero} annulée : période à libérer dans la fiche", {{"numero", p["document_numero"]}});
    }
    // By billing day, then contract number, then first day. The rows without invoice were added at
    // the end, and this puts them among the others.
    std::ranges::stable_sort(dues, {}, [](const Echeance& e) { return std::tuple(e.facturation, e.numero, e.debut); });
    return dues;
}

// Counts without pricing, which spares the reads of lines, taxes and third parties. Contracts that
// would be refused are counted too, as the list shows them as well.
std::int64_t nombre_a_facturer(DatabaseWorker& db, const Date& jusqu_au) {
    exiger_consultation(db);
    auto traitees = abonnements_periodes::traitees(db);
    std::int64_t nombre = 0;
    for (const Row& a : db.fetch_all(question_contrats(db, {})))
        nombre += std::ssize(Calendrier(a).dues(traitees[a.entier("id")], jusqu_au));
    return nombre + std::ssize(db.fetch_all(abonnements_periodes::question_sans_facture(jusqu_au)));
}

// Takes the requests by value because it sorts them. It does not stop at a period that fails: each
// request ends either among the invoices or among the refusals, so the two together are as many as
// the requests.
Bilan facturer(DatabaseWorker& db, std::vector<Demande> demandes, const Date& aujourdhui,
               const std::function<void(std::size_t)>& avancer) {
    exiger_consultation(db);
    const Acte acte("entetes_documents", "CREATE", tr("Vous n'avez pas le droit de créer une facture."));
    // The oldest periods come first, so the numbers are drawn in the order of the periods whatever
    // order the user ticked them in.
    std::ranges::sort(demandes, {}, [](const Demande& d) { return std::tuple(d.debut, d.abonnement); });
    Taxes taxes(db);
    Bilan bilan;
    std::vector<std::string> numeros;
    for (const Demande& demande : demandes) {
        // Called before each request with the number already done: three requests give 0, 1 and 2,
        // and the end is not announced.
        if (avancer) avancer(bilan.factures.size() + bilan.refusees.size());
        Echeance refusee{demande};
        try {
            const auto abonnement = db.table("abonnements").where("id", "=", demande.abonnement).first();
            if (!abonnement) throw AbonnementError(tr("abonnement introuvable"));
            // The end is not known yet, so the first day stands for both. This description is kept
            // only if the billing fails; it gives the refusal the contract's number and name.
            refusee = decrire(*abonnement, {demande.debut, demande.debut});
            bilan.factures.push_back(facturer_une(db, *abonnement, demande.debut, taxes, aujourdhui));
            bilan.total_ttc += bilan.factures.back().montant_ttc;
            numeros.push_back(bilan.factures.back().document);
            // Skips the refusals below, which are reached through a catch alone.
            continue;
        } catch (const AbonnementError& e) {
            refusee.motif_refus = e.what();
        } catch (const std::exception& e) {
            // An unexpected failure is put in the journal as well, whereas a refusal by the rules
            // above is only reported. This handler has to stay second, as it would take the
            // refusals too.
            refusee.motif_refus = e.what();
            action("Abonnement %s : période du %s non facturée (%s)", {refusee.numero, demande.debut.texte(), e.what()},
                   {.echec = true});
        }
        bilan.refusees.push_back(std::move(refusee));
    }
    // Takes off the tiny remainders that adding amounts in floating point leaves behind.
    bilan.total_ttc = arrondi(bilan.total_ttc, 2);
    if (!numeros.empty()) action("Abonnements : %s facture(s) créée(s) (%s)", {numeros.size(), joindre(numeros, ", ")});
    return bilan;
}

// Marks the periods in one block, so a failure on one undoes the marks of the others, unlike
// billing. Unknown contracts, days on which no period begins and periods already treated are
// passed over, and the count returned leaves them out.
int ignorer(DatabaseWorker& db, const std::vector<Demande>& demandes, std::string_view motif) {
    const Acte acte = exiger_modification(db);
    const int marquees = db.bloc_repris([&] {
        // Counted inside the block, so that it starts from 0 again if the block is run a second
        // time.
        int n = 0;
        for (const Demande& demande : demandes) {
            const auto connu = db.table("abonnements").where("id", "=", demande.abonnement).first();
            if (!connu) continue;
            // The contract is held before its calendar and its treated periods are read, so that
            // what is tested is still true when the mark is written.
            const Row abonnement = abonnements_periodes::tenir(db, demande.abonnement);
            const auto periode = Calendrier(abonnement).qui_commence(demande.debut);
            if (!periode) continue;
            // One whose invoice is gone is marked in its place.
            for (const Row& p :
                 db.fetch_all(abonnements_periodes::question_sans_facture(demande.debut, Params{demande.abonnement})))
                if (p["periode_debut"].vue() == demande.debut.texte())
                    db.delete_from("echeances_abonnements", "id = ?", {p["id"]});
            // Asked after the deletion above, since a period whose invoice is gone would otherwise
            // still pass for treated and keep its old record.
            if (abonnements_periodes::traitees(db, demande.abonnement).contains(demande.debut)) continue;
            abonnements_periodes::ignorer(db, demande.abonnement, *periode, motif);
            abonnements_periodes::suivre_terme(db, demande.abonnement);
            ++n;
        }
        return n;
    });
    if (marquees) action("Abonnements : %s période(s) marquée(s) non facturée(s)", {marquees});
    return marquees;
}

// Gives the sentence to show before an invoice is cancelled, or an empty text when the invoice
// bills no subscription.
std::string annonce_annulation(DatabaseWorker& db, std::string_view facture) {
    const auto periode = db.table("echeances_abonnements").where("document_numero", "=", facture).first();
    if (!periode) return {};
    return tr(
        "Elle facture l'abonnement {numero}. Sa période ne sera facturée de nouveau qu'une fois libérée, dans la fiche de "
        "l'abonnement.",
        {{"numero", abonnements_periodes::lire(db, periode->entier("abonnement_id"))["numero"]}});
}

// Deletes the record of a period, which makes it owed again if the contract still covers it. It
// serves for billed periods and for those marked as not to be billed.
void liberer(DatabaseWorker& db, std::int64_t echeance) {
    const Acte acte = exiger_modification(db);
    db.bloc_repris([&] {
        // Read first only to learn which contract to hold; the id that is passed in is that of the
        // period.
        const auto periode = db.table("echeances_abonnements").where("id", "=", echeance).first();
        if (!periode) throw AbonnementError(tr("Période introuvable."));
        const Row abonnement = abonnements_periodes::tenir(db, periode->entier("abonnement_id"));
        // A billed period is freed once its invoice is deleted or cancelled; until then, freeing
        // it would let the same period be billed twice. One that was marked as not to be billed
        // has no invoice, and skips the test.
        if (periode->texte("statut") == "FACTUREE" && db.table("entetes_documents")
                                                          .where("numero", "=", (*periode)["document_numero"])
                                                          .where("deleted", "=", 0)
                                                          .where("statut", "<>", "ANNULE")
                                                          .exists())
            throw AbonnementError(tr("La facture {numero} existe toujours : annulez-la ou supprimez-la d'abord.",
                                     {{"numero", (*periode)["document_numero"]}}));
        db.delete_from("echeances_abonnements", "id = ?", {echeance});
        // Comes after the deletion, because the state of the contract has to be judged without the
        // period that was just freed.
        abonnements_periodes::revoir_terme(db, abonnement.entier("id"));
    });
}

}  // namespace abonnements_facturation

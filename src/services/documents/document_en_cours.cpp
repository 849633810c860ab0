/*
 * Holds one document in memory while it is typed, and saves it. `etat_` is what the user sees,
 * `stocke_` what was last saved, and `changes_` the head columns still to write; lines are priced
 * and taxed through `prix_`. Edits touch `etat_` and mark it when its lines must be tied again to
 * the documents they come from. Saving first checks and reserves a number, then writes head and
 * lines in one block. On success `stocke_` takes over `etat_`; on failure it is the other way
 * round.
 */
#include "services/documents/document_en_cours.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "services/articles/articles_abonnement.h"
#include "services/articles/conditionnements_service.h"
#include "services/documents/articles_composes_service.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/ecriture_lignes.h"
#include "services/documents/fin_document.h"
#include "services/documents/regles_documents.h"
#include "services/documents/termes_document.h"
#include "services/droits/acte.h"
#include "services/societe/numerotation.h"
#include "services/stock/depots.h"
#include "services/stock/effet_stock.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <ranges>
#include <set>

namespace {

// The first absorbs rounding in rates and base quantities. The second, coarser, tells in
// `reprendre` whether something is left of a line after subtractions.
constexpr double INFIME = 1e-9, INFIME_BASE = 1e-5;  // of a crate that was taken bottle by bottle

// Whatever is not a sale counts as a purchase here, stock movements included if they aren't sales.
Sens sens_de(const std::string& type_document) {
    return types_documents::est_vente(type_document) ? Sens::VENTE : Sens::ACHAT;
}

/// A purchase has no client, and goods that are not sold bear no tax.
PrixDocument::Client client_de(DatabaseWorker& db, const std::string& type_document, const Value& tiers_id) {
    // Tested before the sense: a movement that went on to the next line would come back as not
    // exempt.
    if (types_documents::est_mouvement(type_document)) return {.exonere = true};
    if (sens_de(type_document) == Sens::ACHAT || tiers_id.est_vide()) return {};
    const auto client = db.fetch_one("SELECT code, est_exonere FROM clients WHERE id = ?", {tiers_id});
    return client ? PrixDocument::Client{client->texte("code"), client->vrai("est_exonere")} : PrixDocument::Client();
}

/// What engines would refuse in their own words, or keep against the sense of the document.
void exiger_saisie(const LigneDocument& ligne) {
    // Titles carry no quantity, so neither check applies to them.
    if (ligne.est_titre()) return;
    if (ligne.quantite <= 0)
        throw RefusDocument(RefusDocument::SAISIE,
                            tr("Quantité de « {designation} » : elle doit être positive.", {{"designation", ligne.designation}}),
                            {{"quantite", "positive"}});
    if (nb_caracteres(ligne.designation) > DocumentEnCours::LONGUEUR_DESIGNATION)
        throw RefusDocument(
            RefusDocument::SAISIE,
            tr("La désignation est trop longue : {n} caractères au plus.", {{"n", DocumentEnCours::LONGUEUR_DESIGNATION}}),
            {{"designation", "trop longue"}});
}

/// What a unit costs after all discounts.
double net(const LigneDocument& ligne) {
    // The discounts apply one after the other: 100 less 10 % is 90, then less 5 % at the foot is
    // 85.5, not 85.
    return ligne.pu_ht * (1 - ligne.remise_pct / 100) * (1 - ligne.pied_pct / 100);
}

[[noreturn]] void refuser_ligne() {
    throw RefusDocument(RefusDocument::INTROUVABLE, tr("Cette ligne n'appartient pas à la pièce."));
}

}  // namespace

DocumentEnCours::DocumentEnCours(DatabaseWorker& db, const Type& type) : DocumentEnCours(db, std::string(type.code), {}, {}) {}

DocumentEnCours::DocumentEnCours(DatabaseWorker& db, const Row& entete, std::string session_id)
    : DocumentEnCours(db, entete.texte("type_document"), entete, std::move(session_id)) {}

// `jour_` is filled only when the head has no date, and is then the server's day, used for prices
// and as the default date. Both public constructors end here, one with an empty head.
DocumentEnCours::DocumentEnCours(DatabaseWorker& db, const std::string& type_document, const Row& entete, std::string session_id)
    : db_(db),
      type_(type_document),
      session_id_(std::move(session_id)),
      jour_(entete.est_vide("date_document") ? db.maintenant_serveur().substr(0, 10) : ""),
      prix_(db, sens_de(type_document), client_de(db, type_document, entete["tiers_id"]),
            jour_.empty() ? entete.texte("date_document").substr(0, 10) : jour_),
      numero_(entete.texte("numero")) {
    etat_ = {.entete = entete, .client = prix_.client(), .pied = entete.reel("taux_remise_global")};
    if (prix_.sens() == Sens::ACHAT) etat_.pied = 0;
    // The foot is set before the lines are loaded, the order that `relire` keeps too.
    prix_.definir_pied(etat_.pied);
    if (!est_nouveau()) etat_.lignes = prix_.charger_lignes(numero_);
    stocke_ = etat_;
}

void DocumentEnCours::avertir(std::vector<std::string> textes) {
    std::ranges::move(textes, std::back_inserter(avertissements_));
}

// An id of 0 finds nothing, so a new line is never taken for another one without a key. The
// pointer lasts as long as `stocke_.lignes` isn't changed.
const LigneDocument* DocumentEnCours::stockee(std::int64_t id) const {
    const auto trouvee = id ? std::ranges::find(stocke_.lignes, id, &LigneDocument::id) : stocke_.lignes.end();
    return trouvee == stocke_.lignes.end() ? nullptr : &*trouvee;
}

// Its head -----------------------------------------------------------------------------------------------------

void DocumentEnCours::mettre(const Row& colonnes) {
    // A copy, for the loop below overwrites the column and the party is compared three times after
    // it.
    const Value avant = etat_.entete["tiers_id"];
    for (const auto& [nom, valeur] : colonnes) {
        const Value& connue = etat_.entete[nom];
        // The foot discount has its own path at the end. On a saved document an unchanged value is
        // skipped, null and empty counting as equal, so that `changes_` stays empty when there is
        // nothing to write.
        if (nom == "taux_remise_global" || (!est_nouveau() && (valeur == connue || (valeur.est_vide() && connue.est_vide()))))
            continue;
        changes_.mettre(nom, valeur);
        etat_.entete.mettre(nom, valeur);
    }
    if (!colonnes.est_vide("date_document")) prix_.changer_date(colonnes.texte("date_document").substr(0, 10));
    // Lines already saved were tied to orders of the former party, so the next `rattacher` has to
    // look again.
    if (etat_.entete["tiers_id"] != avant && !stocke_.lignes.empty() && livre_des_commandes() && !laisse_le_stock())
        a_rattacher_ = change_de_tiers_ = true;
    // What follows, client prices and foot discount, concerns sales alone.
    if (prix_.sens() == Sens::ACHAT) return;
    if (etat_.entete["tiers_id"] != avant) {
        // Without a number yet, the readings that saving will need are announced now, along with
        // those of the client.
        if (numero_.empty()) {  // with the client
            db_.prevoir({numerotation::question(db_, type_)});
            if (livre_des_commandes()) db_.prevoir(provenance::questions(db_, entete_typee()));
        }
        prix_.changer_client(etat_.client = client_de(db_, type_, etat_.entete["tiers_id"]));
        if (!convenus_) {
            // The foot can only go down here: 15 % with a limit of 10 becomes 10, and 5 % stays 5.
            const double pied = std::min(prix_.pied(), prix_.plafond_pied());
            if (pied < prix_.pied())
                avertir({tr("Remise de pied ramenée à {plafond} % pour ce client.", {{"plafond", affichage::quantite(pied)}})});
            prix_.definir_pied(etat_.pied = pied);
            // Passing no former line means that a price granted to the previous client isn't held
            // as agreed for the new one.
            for (LigneDocument& ligne : etat_.lignes) chiffrer(ligne, nullptr);
        }
    }
    // Comes last, so that a foot given together with a client is held to the limit of that client.
    if (!colonnes.est_null("taux_remise_global")) changer_pied(colonnes.reel("taux_remise_global"));
}

// Moves the lines that have a depot. Those without one, such as lines delivered by another
// document, stay without.
void DocumentEnCours::changer_depot(const std::string& code) {
    mettre({{"depot_code", code}});
    lignes();  // with their keys
    const bool sort = lots_service::document_sort_du_stock(db_, type_, effet_stock::piece_suit_le_stock(db_, numero_));
    // Noted before the components are erased, for afterwards nothing tells which kits took goods
    // from a depot. The kit then bears the new depot itself.
    std::set<std::int64_t> kits;
    for (const LigneDocument& l : etat_.lignes)
        if (l.est_composant() && !l.depot_code.empty()) kits.insert(l.ligne_parent_id);
    // What a kit takes is found anew there; what one brings back is what had left.
    if (sort) std::erase_if(etat_.lignes, [&](const LigneDocument& l) { return l.est_composant(); });
    for (LigneDocument& l : etat_.lignes)
        if (!l.depot_code.empty() || (sort && kits.contains(l.id))) l.depot_code = code;
}

// Brings the rate between 0 and 100, then down to the client's limit with a notice: 12 with a
// limit of 10 gives 10. Agreed prices know no limit but 100.
void DocumentEnCours::changer_pied(double taux) {
    if (prix_.sens() == Sens::ACHAT) return;
    taux = std::clamp(taux, 0.0, 100.0);
    if (const double plafond = convenus_ ? 100 : prix_.plafond_pied(); taux > plafond + INFIME) {
        taux = plafond;
        avertir({tr("Remise de pied ramenée à {plafond} % pour ce client.", {{"plafond", affichage::quantite(plafond)}})});
    }
    // Stops here when nothing moves, so the lines aren't priced again for a rounding difference.
    if (std::abs(taux - etat_.pied) <= INFIME) return;
    // The rate goes to the lines first; then each is priced against its saved version, so that
    // what was granted there is still taken into account.
    prix_.appliquer_pied(etat_.lignes, etat_.pied = taux);
    if (!convenus_)
        for (LigneDocument& ligne : etat_.lignes) chiffrer(ligne, stockee(ligne.id));
}

// An empty set means all lines.
void DocumentEnCours::detacher(const std::set<std::int64_t>& choisies) {
    lignes();  // with their keys
    for (LigneDocument& l : etat_.lignes) {
        if (!choisies.empty() && !choisies.contains(l.id)) continue;
        l.origine_id = 0;
        l.origine_numero.clear();
        // Goods that another document had delivered must now leave with this one, so the line
        // needs a depot again.
        if (std::exchange(l.deja_livree, false)) l.depot_code = depot();
    }
    nommer_son_origine();
}

// The head keeps the document it names while a line still comes from it. Otherwise it takes that
// of the first line that has one, or is emptied.
void DocumentEnCours::nommer_son_origine() {
    const auto venue = [&](const LigneDocument& l) { return !l.origine_numero.empty(); };
    const std::string nommee = etat_.entete.texte("document_origine_numero");
    // An empty name would match the lines without origin, hence the second test.
    if (std::ranges::count(etat_.lignes, nommee, &LigneDocument::origine_numero) && !nommee.empty()) return;
    const auto autre = std::ranges::find_if(etat_.lignes, venue);
    mettre({{"document_origine_numero", autre == etat_.lignes.end() ? "" : autre->origine_numero}});
}

// What `prix_` holds is dropped first, so that the taxes aren't worked out from earlier readings.
void DocumentEnCours::recalculer_taxes() {
    prix_.invalidate();
    for (LigneDocument& ligne : etat_.lignes) prix_.taxer(ligne);
}

/// Its goods moved with something else, as those of till tickets.
bool DocumentEnCours::laisse_le_stock() const {
    // True when the head says that neither stock nor reservations move although the type would
    // move them. A head without the column proves nothing and gives false.
    const auto bouge = [](const EffetStock& e) { return e.impact_stock || e.impact_stock_reserve_ou_commande; };
    return etat_.entete.contient("impact_stock") && !types_documents::est_commande(type_) && !etat_.entete.vrai("impact_stock") &&
           !etat_.entete.vrai("impact_stock_reserve_ou_commande") && bouge(effet_stock::du_type(db_, type_));
}

/// "It is sold from there" when nobody says from where.
std::string DocumentEnCours::depot() {
    return etat_.entete.est_vide("depot_code") ? depots::habituel(db_) : etat_.entete.texte("depot_code");
}

// Its lines ----------------------------------------------------------------------------------------------------

const std::vector<LigneDocument>& DocumentEnCours::lignes() {
    // A line just written has its number but not yet its id. The ids are read on demand and
    // matched by line number, in both states, since saving copied one into the other.
    const auto sans_cle = [](const LigneDocument& l) { return !l.id && l.numero_ligne; };
    if (std::ranges::any_of(etat_.lignes, sans_cle))
        for (const Row& stockee : ecriture_documents::lignes_stockees(db_, numero_))
            for (Etat* etat : {&etat_, &stocke_})
                for (LigneDocument& l : etat->lignes)
                    if (sans_cle(l) && l.numero_ligne == stockee.entier("numero_ligne")) l.id = stockee.entier("id");
    return etat_.lignes;
}

// Sets the foot, brings the price within bounds, then taxes. The tax comes last because it depends
// on what the bounds left of the price.
void DocumentEnCours::chiffrer(LigneDocument& ligne, const LigneDocument* ancienne) {
    if (ligne.pied_pct != (ligne.prend_le_pied() ? prix_.pied() : 0)) ligne.poser_pied(prix_.pied());
    // The former net price counts for the same article only; with another article the line is
    // judged as new.
    const bool accordee = ancienne && ancienne->article_code == ligne.article_code;
    avertir(prix_.borner(ligne, accordee ? std::optional(net(*ancienne)) : std::nullopt));
    prix_.taxer(ligne);
}

// Gathers the readings that typing an article will need, from prices to numbering, so that a
// caller can announce them together.
std::vector<Question> DocumentEnCours::questions(DatabaseWorker& db, const std::string& type_document,
                                                 const std::string& client_code, const std::string& article_code) {
    auto questions = PrixDocument::questions(db, sens_de(type_document), client_code, article_code);
    for (Question& question :
         std::vector{articles_abonnement::question_reserve(db, article_code),
                     articles_composes_service::question_compose(db, article_code),
                     lots_service::question_disponible(article_code), numerotation::question(db, type_document)})
        questions.push_back(std::move(question));
    return questions;
}

// Only proposes a line, priced for this client and quantity; it joins the document when it is
// passed to `poser`.
LigneDocument DocumentEnCours::ligne(std::string_view article_code, double quantite) {
    const auto article = recherche_articles::lire(db_, article_code);
    if (!article)
        throw RefusDocument(RefusDocument::INTROUVABLE, tr("Article {code} introuvable ou inactif.", {{"code", article_code}}),
                            {{"article_code", std::string(article_code)}});
    return prix_.proposer(*article, quantite);
}

// Adds a line without id, or replaces the one with that id at the same place. The result may be
// several lines when the quantity is spread over lots.
void DocumentEnCours::poser(LigneDocument ligne, const std::vector<lots_service::PartDeLot>& lots) {
    if (!convenus_) exiger_saisie(ligne);
    a_rattacher_ = true;
    auto& lignes = etat_.lignes;
    auto place = ligne.id ? std::ranges::find(lignes, ligne.id, &LigneDocument::id) : lignes.end();
    if (ligne.id && place == lignes.end()) refuser_ligne();
    // Copied, since the line itself is erased further down. For a new line it is a blank one,
    // against which article and quantity show as changed.
    const LigneDocument ancienne = place == lignes.end() ? LigneDocument() : *place;
    ligne.document_numero = numero_;
    ligne.numero_ligne = ancienne.numero_ligne;
    // This value marks a choice and isn't a packaging to store: the id is emptied and its meaning
    // kept in the coefficient.
    if (ligne.conditionnement_id.entier() == conditionnements_service::UNITE_D_ACHAT) {
        ligne.conditionnement_id = nullptr;
        ligne.coefficient_stock = prix_.coefficient_stock(ligne.article_code);
    }
    if (ligne.id) {  // what it comes from goes with its article
        // On a known line the origin is taken from what is there, not from the caller, and a
        // change of article clears it.
        const LigneDocument aucune, &origine = ligne.article_code == ancienne.article_code ? ancienne : aucune;
        ligne.origine_id = origine.origine_id;
        ligne.origine_numero = origine.origine_numero;
        ligne.deja_livree = origine.deja_livree;
    }
    const bool sans_stock = !ligne.article_code.empty() && laisse_le_stock();
    // These goods have left already, so no depot is charged again. The lot is cleared too, unless
    // a saved line now has more than before.
    if (ligne.deja_livree) {
        ligne.depot_code = "";
        if (!ligne.id || ligne.quantite_base() <= ancienne.quantite_base() + INFIME)  // else it is that of what comes on top
            ligne.lot_numero = ligne.date_expiration = "";
    } else if (ligne.depot_code.empty() && !ligne.article_code.empty() && !sans_stock) {
        // A line keeps the depot it had; the document's own serves when it had none.
        ligne.depot_code = ancienne.depot_code.empty() ? depot() : ancienne.depot_code;
    }
    // This warns and doesn't refuse. It concerns an article followed in stock that is new on the
    // line or whose quantity grows.
    if (sans_stock && !convenus_ &&
        (ligne.article_code != ancienne.article_code || ligne.quantite_base() > ancienne.quantite_base() + INFIME) &&
        db_.table("articles").where("code", "=", ligne.article_code).where("suivi_stock", "=", 1).exists())
        avertir(
            {tr("« {designation} » ne bouge pas en stock : les marchandises de cette pièce étaient déjà passées. Ce qui s'y "
                "ajoute demande son propre bon.",
                {{"designation", ligne.designation}})});
    if (!convenus_) chiffrer(ligne, stockee(ligne.id));

    // Components follow what they make: what a kit brings back is what had left.
    if (ligne.article_code != ancienne.article_code || ligne.quantite_base() != ancienne.quantite_base()) {
        // On a return the components are carried over in proportion: going from 2 kits with 6
        // pieces to 3 kits gives 6 × 3 / 2 = 9. Other documents let them go, to be found again.
        if (ligne.id && ligne.article_code == ancienne.article_code && reste_a_payer::rend_l_argent(type_))
            for (LigneDocument composant : lignes) {
                if (composant.ligne_parent_id != ligne.id) continue;
                // The copies lose their ids because the stored components are erased just after.
                composant.id = composant.ligne_parent_id = 0;
                composant.quantite *= ligne.quantite_base() / ancienne.quantite_base();
                if (!ligne.composants) ligne.composants.emplace();
                ligne.composants->push_back(std::move(composant));
            }
        std::erase_if(lignes, [&](const LigneDocument& l) { return ligne.id && l.ligne_parent_id == ligne.id; });
        // Searched again, for erasing the components has made the former position invalid.
        place = ligne.id ? std::ranges::find(lignes, ligne.id, &LigneDocument::id) : lignes.end();
    }
    auto parts = ecriture_lignes::sur_lots(ligne, lots);
    for (LigneDocument& part : parts) {
        part.lot_choisi = part.lot_choisi || !lots.empty();
        // A number without an id is the mark of a line already written. A new part keeping one
        // would make `lignes` look for its key.
        if (!part.id) part.numero_ligne = 0;
    }
    if (place != lignes.end()) place = lignes.erase(place);
    // The parts go where the former line stood, so correcting a line doesn't move it. New lines go
    // to the end.
    lignes.insert(place, std::make_move_iterator(parts.begin()), std::make_move_iterator(parts.end()));
}

void DocumentEnCours::retirer(std::int64_t id) {
    const auto retiree = id ? std::ranges::find(etat_.lignes, id, &LigneDocument::id) : etat_.lignes.end();
    if (retiree == etat_.lignes.end()) refuser_ligne();
    // Read before the erasure, which makes `retiree` invalid.
    const bool venue = !retiree->origine_numero.empty();
    std::erase_if(etat_.lignes, [&](const LigneDocument& l) { return l.id == id || l.ligne_parent_id == id; });
    // What is typed in its place may come from elsewhere.
    if (venue && livre_des_commandes()) nommer_son_origine();
}

// Saving -------------------------------------------------------------------------------------------------------

std::string DocumentEnCours::contre_sa_date() const {
    // Looks at a date only if it was changed and differs from the default one. One day ahead is
    // let through: on the 10th, the 11th passes and the 12th gives the message. A date that can't
    // be read gives none.
    const std::string jour = changes_.texte("date_document").substr(0, 10);
    if (jour.empty() || jour == jour_) return {};
    const auto date = Date::lire(jour), present = Date::lire(jour_.empty() ? db_.maintenant_serveur() : jour_);
    if (!date || !present || *date - *present <= 1) return {};
    return tr("La date de la pièce est le {date}, et nous sommes le {jour}.",
              {{"date", fmt_date(jour)}, {"jour", fmt_date(present->texte())}});
}

// Checks what can be refused, then takes the number as its last act, so that a refusal spends
// none. Calling it again with a number is harmless: the lines are tied if needed and the same
// number comes back.
const std::string& DocumentEnCours::reserver(const Accord& accord, const std::string& instant) {
    accord.opposer(RefusDocument::DATE_A_VENIR, contre_sa_date());
    const bool connue = rattacher(accord, Tickets::PREPARER);
    if (!numero_.empty()) return numero_;
    // A party for whom nothing waits is remembered, so that `rattacher` doesn't ask later about
    // orders that don't exist.
    if (etat_.lignes.empty() && livre_des_commandes() && !etat_.entete.est_vide("tiers_id") &&
        provenance::rien_n_attend(db_, entete_typee()))
        sans_commande_ = etat_.entete["tiers_id"];
    std::ignore = regles_documents::exiger_droit("CREATE", tr("Vous n'avez pas le droit de créer cette pièce."));
    // Lines that wait for the invoice of a ticket aren't checked here, for their origin isn't
    // known yet.
    if (!etat_.lignes.empty() && connue) {
        const EffetStock effet = effet_stock::du_type(db_, type_);
        // The effects of the type come first as defaults; what the head already says then replaces
        // them.
        Row entete = {{"type_document", type_},
                      {"impact_stock", effet.impact_stock},
                      {"impact_stock_reserve_ou_commande", effet.impact_stock_reserve_ou_commande}};
        entete.mettre(etat_.entete);
        ecriture_lignes::exiger(db_, {.entete = entete, .stockees = {}, .voulues = etat_.lignes, .accord = accord});
        if (!entete.est_vide("statut") && reste_a_payer::compte(entete)) {
            // Nothing is stored yet, so the whole total is taken as due, and missing dates and
            // terms are filled in to give the final checks a complete head.
            entete.mettre("montant_restant", totaux().total_ttc);
            if (entete.est_vide("date_document")) entete.mettre("date_document", jour_);
            if (entete.est_vide("date_echeance"))
                entete.mettre(termes_document::termes(db_, type_, entete["tiers_id"], entete["date_document"].vue()));
            fin_document::exiger(db_, {.entete = entete}, accord);
        }
    } else if (!etat_.entete.est_vide("statut") && reste_a_payer::compte(etat_.entete)) {
        // Not once its lines are typed.
        accord.opposer(RefusDocument::EXERCICE_CLOS,
                       regles_documents::motif_date_close(db_, Row(etat_.entete).mettre("type_document", type_)));
    }
    return numero_ = instant.empty() ? numerotation::suivant(db_, type_) : numerotation::suivant(db_, type_, instant);
}

// Reserves outside the block and writes inside it. After a failure the typed state goes back to
// the saved one but the number is kept, so a new try uses it again.
void DocumentEnCours::enregistrer(const Accord& accord) {
    Params articles;
    for (const LigneDocument& ligne : etat_.lignes)
        if (!ligne.id) articles.emplace_back(ligne.article_code);
    const LecturesGroupees lectures(db_, articles);
    if (numero_.empty()) db_.prevoir({numerotation::question(db_, type_)});
    try {
        reserver(accord);
        bloc([&] { ecrire(accord); });
    } catch (...) {
        revenir();
        throw;
    }
    // From here on the two states are equal, and the next saving compares with this one.
    stocke_ = etat_;
    changes_ = {};
}

// Both states count: a document whose line was removed must be followed as much as one whose line
// was added.
std::set<std::string> DocumentEnCours::origines() const {
    std::set<std::string> documents;
    for (const Etat* etat : {&stocke_, &etat_})
        for (const LigneDocument& l : etat->lignes)
            if (!l.origine_numero.empty()) documents.insert(l.origine_numero);
    return documents;
}

// A copy of the head with type, number, date and kind of party filled in, for checks that need
// them before anything is stored.
Row DocumentEnCours::entete_typee() const {
    return Row(etat_.entete)
        .mettre({{"type_document", type_},
                 {"numero", numero_},
                 {"date_document", etat_.entete.est_vide("date_document") ? Value(jour_) : etat_.entete["date_document"]},
                 {"tiers_type", prix_.sens() == Sens::VENTE ? "CLIENT" : "FOURNISSEUR"}});
}

bool DocumentEnCours::livre_des_commandes() const {
    return !convenus_ && types_documents::est_commande(provenance::type_source(type_));
}

/// What was typed says which line of another document it comes from, as far as one can tell; else its user has to.
/// False when it waits for the invoice of a ticket, which is written with it.
bool DocumentEnCours::rattacher(const Accord& accord, Tickets tickets) {
    // Nothing to do when no line or party has changed since the last time, when prices are agreed
    // and the document isn't a copy looking for its origins, or when the type has no source.
    if (!a_rattacher_ || (convenus_ && !copiee_) || provenance::type_source(type_).empty()) return true;
    if (!est_nouveau() && stocke_.lignes.empty()) mettre({{"document_origine_numero", ""}});  // it was the wrong one
    const Row entete = entete_typee();
    std::set<std::string> sources = origines();
    if (change_de_tiers_)  // what was let go with the former party is not found again
        std::erase_if(sources, [&](const std::string& numero) {
            return !std::ranges::count(etat_.lignes, numero, &LigneDocument::origine_numero);
        });
    if (!entete.est_vide("document_origine_numero")) sources.insert(entete.texte("document_origine_numero"));
    std::set<std::string> nommees = provenances_;
    for (const auto& [numero, oui] : accord.provenances)
        if (oui) nommees.insert(numero);
    // Taken before the known sources are removed from `nommees`: a document may be asked for whole
    // although some lines come from it already.
    const std::set<std::string> entieres = accord.en_entier ? nommees : std::set<std::string>();
    std::erase_if(nommees, [&](const std::string& numero) { return sources.contains(numero); });
    // The invoices named now and those already behind the document are checked together.
    if (!nommees.empty() && reste_a_payer::rend_l_argent(type_)) {
        std::set<std::string> rendues = nommees;
        rendues.insert(sources.begin(), sources.end());
        provenance::exiger_une_facture(db_, rendues);
    }
    // Inside the block the tickets are invoiced; before it they are only prepared, and the work
    // stops here if their invoice is needed first.
    if (tickets == Tickets::FACTURER)
        tickets_.facturer(db_);
    else if (tickets_.preparer(db_, entete, nommees))
        return false;
    using provenance::Lignes;
    // Normally new lines alone look for an origin. After a change of party, or when a source was
    // named by hand, those without origin do too.
    const Lignes lesquelles = provenances_.empty() && !change_de_tiers_ ? Lignes::NOUVELLES : Lignes::SANS_ORIGINE;
    for (const std::string& nommee : nommees) {
        const std::string numero = provenance::exiger(db_, entete, nommee);
        if (!reste_a_payer::rend_l_argent(type_)) provenance::exiger_un_reste(db_, entete, numero, etat_.lignes, lesquelles);
        sources.insert(numero);
    }
    provenance::rattacher(db_, entete, stocke_.lignes, etat_.lignes, sources, lesquelles);
    provenances_.clear();
    // After the typed lines are tied, for `reprendre` takes off what they already cover; the other
    // way round, the same goods would come twice.
    for (const std::string& numero : entieres) reprendre(numero);
    for (LigneDocument& l : etat_.lignes) {  // what no note has delivered leaves now
        const LigneDocument* avant = stockee(l.id);
        if ((!avant || avant->deja_livree) && !l.deja_livree && l.depot_code.empty() && !l.article_code.empty() &&
            !l.est_composant() && !laisse_le_stock())
            l.depot_code = depot();
    }
    // The answer is remembered for this party, so the question isn't put again at the next saving.
    // Another party opens it again.
    if (sans_commande_ != entete["tiers_id"] &&
        !provenance::demander(db_, entete, etat_.lignes, accord, sources,
                              change_de_tiers_ ? Lignes::SANS_ORIGINE : Lignes::NOUVELLES))
        sans_commande_ = entete["tiers_id"];
    a_rattacher_ = change_de_tiers_ = false;
    // Of several origins the head names the first in text order; each line keeps its own.
    if (entete.est_vide("document_origine_numero"))
        if (const auto documents = origines(); !documents.empty()) mettre({{"document_origine_numero", *documents.begin()}});
    return true;
}

// Adds what is left of a source document, line by line, beside what is typed already.
void DocumentEnCours::reprendre(const std::string& numero) {
    const auto prise = restes::suite(db_, numero, type_);
    if (prise.quoi == restes::Suite::ENCORE) return;
    DocumentEnCours source(db_, regles_documents::lire_entete(db_, numero));
    std::set<std::int64_t> ids;
    for (const restes::Part& part : prise.parts) ids.insert(part.ligne_id);
    // Kept on each new line as `origine_livree`, which `exiger_origines` compares later to notice
    // a delivery made meanwhile.
    const auto livrees = restes::livrees(db_, ids);
    for (const restes::Part& part : prise.parts) {
        const LigneDocument& origine = *std::ranges::find(source.lignes(), part.ligne_id, &LigneDocument::id);
        // Counted in base units: 5 crates of 12 left are 60, and 24 bottles typed of them leave
        // 36. Delivered and undelivered parts are kept apart.
        double reste = part.quantite * origine.coefficient_stock;  // less what is typed of it
        for (const LigneDocument& l : etat_.lignes)
            if (!l.id && !l.numero_ligne && l.origine_id == origine.id && l.deja_livree == part.livree)
                reste -= l.quantite_base();
        if (reste <= INFIME_BASE) continue;
        LigneDocument ligne = origine;
        ligne.id = ligne.numero_ligne = 0;
        ligne.document_numero = numero_;
        ligne.origine_id = origine.id;
        ligne.origine_numero = numero;
        ligne.origine_livree = livrees.at(origine.id).quantite;
        ligne.deja_livree = part.livree;
        // Goods already gone must not leave a depot or a lot a second time.
        if (part.livree) ligne.depot_code = ligne.lot_numero = ligne.date_expiration = "";
        ligne.reduire(reste);
        if (ligne.pied_pct > 0) {  // of its whole document; here it is one of the line
            // Both rates become one: 10 % on the line and 5 % at the foot give 100 - 90 × 0.95 =
            // 14.5 %.
            ligne.remise_pct = 100 - (100 - ligne.remise_pct) * (1 - ligne.pied_pct / 100);
            ligne.poser_pied(0);
        }
        // Where this document has its own foot, that one replaces the discount brought by the
        // line.
        if (prix_.pied() > 0 && ligne.prend_le_pied()) ligne.remise_pct = 0, ligne.poser_pied(prix_.pied());
        prix_.taxer(ligne);
        etat_.lignes.push_back(std::move(ligne));
    }
}

/// Another station may have deleted or delivered, since it was found, the line that a new one comes from, or cancelled its
/// document.
void DocumentEnCours::exiger_origines() {
    // One new line for each origin is enough to check it. Entries are struck off as they prove
    // unchanged, and whatever remains causes the refusal, including an origin that gives no answer
    // at all.
    std::map<std::int64_t, const LigneDocument*> origines;
    for (const LigneDocument& l : etat_.lignes)
        if (!l.id && !l.numero_ligne && l.origine_id) origines.emplace(l.origine_id, &l);
    if (origines.empty()) return;
    const auto venait = [&](const std::string& numero) {
        return stocke_.entete.texte("document_origine_numero") == numero ||
               std::ranges::count(stocke_.lignes, numero, &LigneDocument::origine_numero) > 0;
    };
    const auto ids = std::views::keys(origines);
    for (const auto& [id, livree] : restes::livrees(db_, {ids.begin(), ids.end()})) {
        const auto& connue = origines.at(id)->origine_livree;
        // A document that was stopped is still accepted if this one came from it when last saved.
        const bool tient = !livree.arretee || venait(origines.at(id)->origine_numero);
        // A line tied without a known quantity has nothing to compare and passes on this point.
        if (tient && (!connue || std::abs(*connue - livree.quantite) < 1e-5)) origines.erase(id);
    }
    if (!origines.empty())
        throw RefusDocument(RefusDocument::REFUS_METIER,
                            tr("{numero} vient de changer sur un autre poste : recommencez. Rien n'a été enregistré.",
                               {{"numero", origines.begin()->second->origine_numero}}));
}

// Decides whether the lines are written at all; a head changed alone leaves them untouched.
bool DocumentEnCours::lignes_changees() const {
    return std::abs(etat_.pied - stocke_.pied) > INFIME ||
           !std::ranges::equal(etat_.lignes, stocke_.lignes, [](const LigneDocument& a, const LigneDocument& b) {
               // A line with neither id nor number has not been written, so it counts as a change
               // whatever it contains.
               return (a.id || a.numero_ligne) && ecriture_lignes::identiques(a, b);
           });
}

/// More than new ones are written.
bool DocumentEnCours::corrige_ses_lignes() const {
    // Adding lines gives false; removing or altering a saved one gives true.
    return !std::ranges::all_of(stocke_.lignes, [&](const LigneDocument& stockee) {
        return std::ranges::any_of(etat_.lignes, [&](const LigneDocument& l) { return ecriture_lignes::identiques(l, stockee); });
    });
}

// Runs inside the block opened by `enregistrer`. Sources are held first, then the document and its
// lots, then the head is written, the lines, and last the follow-up on other documents.
void DocumentEnCours::ecrire(const Accord& accord) {
    const Acte acte =
        est_nouveau()
            ? regles_documents::exiger_droit("CREATE", tr("Vous n'avez pas le droit de créer cette pièce."))
            : regles_documents::exiger_ecriture(tr("Vous n'avez pas le droit de modifier cette pièce."), stocke_.entete);
    // Does nothing if the reservation has tied everything; it is needed for lines that were
    // waiting for the invoice of a ticket.
    rattacher(accord, Tickets::FACTURER);
    const auto origines = this->origines();
    restes::tenir(db_, origines);
    // A first try may have been done although its answer was lost.
    const auto creee = est_nouveau() && std::exchange(essaye_, true)
                           ? db_.table("entetes_documents").where("numero", "=", numero_).first()
                           : std::nullopt;
    // The head found gives its id and its lines, so the typed lines are compared with what is
    // there. The origins aren't checked again, for that first try may itself have changed what
    // they have delivered.
    if (creee) {
        etat_.entete.mettre("id", (*creee)["id"]);
        stocke_.lignes = prix_.charger_lignes(numero_);
    } else {
        exiger_origines();
    }
    // The document and what moves are held together, before anything is read of them.
    if (!est_nouveau() && !reste_a_payer::rend_l_argent(type_)) {
        db_.tenir("entetes_documents", "statut", "numero = ?", {numero_});
        // Just the new lines with a depot and an article count here: these are the ones that will
        // take something from stock.
        std::set<std::string> articles;
        for (const LigneDocument& ligne : etat_.lignes)
            if (!ligne.id && !ligne.depot_code.empty() && !ligne.article_code.empty()) articles.insert(ligne.article_code);
        if (etat_.entete.vrai("impact_stock") || etat_.entete.vrai("impact_stock_reserve_ou_commande"))
            lots_service::retenir(db_, articles);
        // Announced after the rows are held, so that the answers can't be outdated by another
        // station.
        auto questions = ecriture_lignes::questions(numero_, etat_.lignes);
        std::ranges::move(regles_documents::questions(db_, numero_), std::back_inserter(questions));
        db_.prevoir(questions);
    }
    Row entete;
    // Kept in a variable because the steps below need what was true before the head is created.
    const bool nouvelle = est_nouveau();
    if (nouvelle) {
        entete =
            ecriture_documents::creer_entete(db_, type_, Row(changes_).mettre({{"taux_remise_global", etat_.pied}}), numero_);
    } else {
        // The head is written only if a column changed, but it is held and read again in either
        // case.
        if (!changes_.empty()) ecriture_documents::modifier_entete(db_, etat_.entete.entier("id"), changes_, accord);
        entete = regles_documents::tenir_pour_modifier(db_, numero_, session_id_);
    }
    if (lignes_changees()) {
        // The sources are followed whenever lines change. The document itself joins them under the
        // conditions below, when its own remainder may have changed.
        auto suivis = origines;
        // Less of it may be all that was invoiced, and more of it is not.
        if (!nouvelle &&
            (types_documents::est_commande(type_) || (types_documents::est_bon(type_) && entete.vrai("deja_facture")) ||
             (!reste_a_payer::rend_l_argent(type_) && corrige_ses_lignes())))
            suivis.insert(numero_);
        auto ecrites = ecriture_lignes::ecrire(db_, {.entete = entete,
                                                     .stockees = stocke_.lignes,
                                                     .voulues = etat_.lignes,
                                                     .pied = etat_.pied,
                                                     .accord = accord,
                                                     .vacantes = vacantes_,
                                                     .nouvelle = nouvelle});
        // The written lines replace the typed ones, so that the state saved in memory is the one
        // in the database.
        etat_.lignes = std::move(ecrites.lignes);
        vacantes_ = std::move(ecrites.vacantes);
        avertir(std::move(ecrites.avertissements));
        restes::suivre(db_, suivis, numero_);
    }
    // A return that now names another invoice, or none, leaves the former one to be followed
    // again.
    if (const Value& rendue = stocke_.entete["document_origine_numero"];
        reste_a_payer::rend_l_argent(type_) && !rendue.est_vide() && rendue != entete["document_origine_numero"]) {
        std::vector<std::string> constat;  // it was given back by mistake, and is due again
        fin_document::suivre(db_, rendue.vue(), {.constat = &constat});
    }
    etat_.entete = std::move(entete);
}

// `prix_` has its own client, foot and date, so they are put back along with the state; otherwise
// later lines would be priced for the abandoned entry. The number is left alone.
void DocumentEnCours::revenir() {
    etat_ = stocke_;
    changes_ = {};
    provenances_.clear();
    change_de_tiers_ = false;
    prix_.changer_client(etat_.client);
    prix_.definir_pied(etat_.pied);
    if (!etat_.entete.est_vide("date_document")) prix_.changer_date(etat_.entete.texte("date_document").substr(0, 10));
}

// Reads the document again from the database and drops what was typed. When it has no number, or
// no longer exists, the state is left empty.
void DocumentEnCours::relire() {
    stocke_ = {};
    vacantes_ = {};
    if (!numero_.empty())
        if (const auto entete = db_.table("entetes_documents").where("numero", "=", numero_).first()) {
            const bool vente = prix_.sens() == Sens::VENTE;
            stocke_ = {.entete = *entete,
                       .client = client_de(db_, type_, (*entete)["tiers_id"]),
                       .pied = vente ? entete->reel("taux_remise_global") : 0};
            // Client and foot are set before the lines are loaded, as in the constructor.
            prix_.changer_client(stocke_.client);
            prix_.definir_pied(stocke_.pied);
            stocke_.lignes = prix_.charger_lignes(numero_);
        }
    revenir();
}

/*
 * Compares the wanted lines of a document with the stored ones and writes the difference.
 * `planifier()` gives each wanted line an action, `mouvements()` nets what these actions change by
 * article and depot, and the checks refuse or warn on that before anything is written. Then
 * `retirer()` deletes, and `ecrire()` updates in place or passes new lines to `ajouter()`, which
 * splits them over lots and queues them until `envoyer()` stores them together. Planning must be
 * over before the checks, and removal before writing, because ids and numbers change as lines are
 * written. `exiger()` runs the plan and the checks alone.
 */
#include "services/documents/ecriture_lignes.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/types_documents.h"
#include "services/documents/articles_composes_service.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/fin_document.h"
#include "services/documents/regles_documents.h"
#include "services/documents/restes.h"
#include "services/stock/depots.h"
#include "services/stock/effet_stock.h"
#include "utils/langues.h"

#include <algorithm>
#include <array>
#include <map>

namespace ecriture_lignes {

using articles_composes_service::Effet;
using lots_service::PartDeLot;
using Lignes = std::vector<LigneDocument>;

// One line -----------------------------------------------------------------------------------------------------

Lignes sur_lots(const LigneDocument& ligne, const std::vector<PartDeLot>& lots) {
    // Each part starts as a copy of the whole line and is then cut down to its share. Without lots
    // the line comes back as it is. The lots are expected to add up to `quantite_base()`:
    // `ajouter()` refuses a remainder before it calls this.
    Lignes parts;
    double debut = 0;
    for (const PartDeLot& lot : lots) {
        LigneDocument& part = parts.emplace_back(ligne);
        part.lot_numero = lot.lot_numero;
        part.date_expiration = lot.date_peremption;
        // A single lot takes the whole line, so packaging, price, `ecart` and taxes stay as they
        // are and nothing is rounded again.
        if (lots.size() == 1) break;
        if (parts.size() > 1) part.id = 0;
        if (part.coefficient_stock != 1) {  // a lot may end in the middle of a carton
            // The price follows the unit: a carton of 12 at 10.00 becomes 0.833333 a piece, and
            // the quantity set below is counted in pieces.
            part.pu_ht = arrondi(part.pu_ht / part.coefficient_stock, 6);
            part.coefficient_stock = 1;
            part.conditionnement_id = nullptr;
            part.conditionnement = LigneDocument().conditionnement;
        }
        part.quantite = lot.quantite;
        // Shares are cut between two running marks, so rounding errors cannot add up: 100.00 over
        // three equal lots gives 33.33, then 66.67 - 33.33 = 33.34, then 100.00 - 66.67 = 33.33.
        // The last mark is set to exactly 1, since a sum of divisions may fall just beside it.
        const double fin = &lot == &lots.back() ? 1 : debut + lot.quantite / ligne.quantite_base();
        const auto sa_part = [&](double montant) { return arrondi(arrondi(montant * fin, 2) - arrondi(montant * debut, 2), 2); };
        // Cleared first, so that the copied value does not count in `part.montant_ht()` on the
        // next line. The new one makes up the cents between what the part computes by itself and
        // its share.
        part.ecart = 0;
        part.ecart = arrondi(sa_part(ligne.montant_ht()) - part.montant_ht(), 2);
        for (auto& taxe : part.taxes) {
            taxe.base_calcul = sa_part(taxe.base_calcul);
            taxe.montant_taxe = sa_part(taxe.montant_taxe);
        }
        debut = fin;
    }
    return parts.empty() ? Lignes{ligne} : parts;
}

bool identiques(const LigneDocument& a, const LigneDocument& b) {
    // Taxes count by their codes and the order of these, not by base or amount. An id of 0 differs
    // from a stored id, so a new line is not identical to a stored one.
    return a.id == b.id && a.vers_base() == b.vers_base() &&
           std::ranges::equal(a.taxes, b.taxes, {}, &taxes_service::TaxeCalculee::taxe_code,
                              &taxes_service::TaxeCalculee::taxe_code);
}

namespace {

/// What a depot can sell of an article, and whether it may go below zero there.
Question question_depot(std::string_view article_code, std::string_view depot_code) {
    // Gives no row when the article keeps no stock or when either code is unknown;
    // `exiger_depots()` then takes it that nothing is missing. The depot comes first in the
    // parameters because its mark comes first in the text.
    return {
        "SELECT (SELECT v.stock_reel - v.quantite_reservee FROM view_stock_par_depot v WHERE v.code_article = a.code AND"
        " v.code_depot = d.code) AS disponible, a.designation, " +
            articles_model::expr_vente_negative("a") +
            " AS autorise FROM articles a JOIN depots d ON d.code = ? WHERE a.code = ? AND " + lots_service::a_un_stock("a"),
        {depot_code, article_code}};
}

/// Where else the user finds the article, as the end of a message; empty when nowhere.
std::string ailleurs(DatabaseWorker& db, const std::string& article_code, const std::string& depot_code) {
    // Active depots with something left, the fullest first, less those that the user may not use.
    // The blank line in front lets callers append the result to a message without testing it.
    std::vector<std::string> depots;
    for (const Row& d : db.fetch_all("SELECT v.code_depot, v.depot_libelle, v.stock_disponible FROM view_stock_par_depot v"
                                     " JOIN depots d ON d.code = v.code_depot WHERE v.code_article = ? AND v.code_depot <> ?"
                                     " AND d.est_actif = 1 AND v.stock_disponible > 0 ORDER BY v.stock_disponible DESC",
                                     {article_code, depot_code}))
        if (peut_utiliser_depot(db, d["code_depot"].vue()))
            depots.push_back(d.texte("depot_libelle") + " (" + nombre_en_texte(d.reel("stock_disponible")) + ")");
    return depots.empty() ? "" : "\n\n" + tr("Disponible ailleurs : {depots}", {{"depots", joindre(depots, ", ")}});
}

/// Of lines that are new.
std::vector<Question> questions_stock(const Lignes& voulues) {
    std::vector<Question> questions;
    for (const LigneDocument& l : voulues) {
        // A line with a number but no id is already stored and was written without being read, so
        // it is not new. Lines without an article or a depot move no stock and ask nothing.
        if (l.id || l.numero_ligne || l.article_code.empty() || l.depot_code.empty()) continue;
        questions.push_back(lots_service::question_disponible(l.article_code));
        questions.push_back(question_depot(l.article_code, l.depot_code));
    }
    return questions;
}

/// They say the same but for what they come to.
bool meme_marchandise(LigneDocument a, const LigneDocument& b) {
    // `a` is a copy, so it can take over the discounts, `ecart` and taxes of `b` before the
    // comparison. Whatever still differs is more than a matter of amounts.
    a.remise_pct = b.remise_pct, a.pied_pct = b.pied_pct, a.ecart = b.ecart, a.taxes = b.taxes;
    return identiques(a, b);
}

// All of them --------------------------------------------------------------------------------------------------

class Ecriture {
public:
    // `Demande` holds `entete` and `accord` by reference, so both must outlive this object, even
    // though the rest of the request is moved in.
    Ecriture(DatabaseWorker& db, Demande demande)
        : db_(db),
          d_(std::move(demande)),
          numero_(d_.entete.texte("numero")),
          type_(d_.entete.texte("type_document")),
          suivi_(d_.entete.vrai("impact_stock") || d_.entete.vrai("impact_stock_reserve_ou_commande")),
          sort_(lots_service::document_sort_du_stock(db, type_, suivi_)),
          entre_(effet_stock::du_type(db, type_, suivi_).entre()),
          effet_(articles_composes_service::effet_stock(db, type_, suivi_)),
          nouvelle_(d_.nouvelle) {}

    // Plans and checks without writing. `reprendre()` is not called and no article is held, so a
    // pass here promises nothing: `faire()` checks again under the hold.
    void exiger() {
        for (const LigneDocument& ligne : d_.voulues) planifier(ligne);
        exiger_stock(mouvements());
        std::map<std::array<std::string, 3>, double> en_lots;  // by article, depot and the lot that is called for
        const auto ajouter = [&](const LigneDocument& l) {
            if (sort_par_lots(l)) en_lots[{l.article_code, l.depot_code, lot_exige(l)}] += l.quantite_base();
        };
        for (const Voulue& v : voulues_) {
            ajouter(v.ligne);
            std::ranges::for_each(v.composants, ajouter);
        }
        // Quantities are summed first because several lines may draw on the same lots: two lines
        // of 6 would each pass against a stock of 10, while their sum of 12 leaves 2 uncovered.
        for (const auto& [quoi, quantite] : en_lots) {
            const auto& [article, depot, lot] = quoi;
            exiger_reste(article, quantite,
                         (lot.empty() ? lots_service::repartir_fefo(db_, article, quantite, depot)
                                      : lots_service::prendre_lot(db_, article, lot, quantite, depot))
                             .reste);
        }
    }

    Ecrites faire() {
        // Comes before planning, which finds the stored line by its id: a line known by its number
        // alone would otherwise be planned as a new one.
        reprendre();
        for (const LigneDocument& ligne : d_.voulues) planifier(ligne);
        const Mouvements mouvements = this->mouvements();
        // The articles are held before `exiger_stock()` reads what is left of them. In the other
        // order, another station could take the goods between the check and the writing.
        if (effet_ != Effet::AUCUN) lots_service::retenir(db_, besoins(mouvements).articles());
        if (nouvelle_) db_.prevoir(questions_stock(d_.voulues));
        exiger_stock(mouvements);
        // Where nothing goes, nothing takes its place.
        const bool remplace = !d_.vacantes.empty() || std::ranges::any_of(d_.stockees, [&](const auto& l) { return s_en_va(l); });
        // True when the stored lines stay as they are and the new ones are plain. Components and
        // chosen lots are left out: the latter have to go through `exiger_lots()`, which the short
        // way below skips.
        const bool ajouts_seuls = !remplace && std::ranges::all_of(voulues_, [&](const Voulue& v) {
            return v.action == GARDER || (v.action == AJOUTER && v.composants.empty() && !v.ligne.lot_choisi);
        });
        const bool corrigee = !nouvelle_ && db_.fetch_one(regles_documents::question_suites(db_, d_.entete["numero"]));
        std::optional<reprises::Apports> apports;
        // Built while the old lines are still stored, and concluded once the new ones have been
        // written.
        if (remplace) apports.emplace(db_, numero_);
        retirer();
        for (Voulue& v : voulues_) ecrire(v);
        envoyer();
        // Checks that the stored lines and the added parts make up the whole document. Three kept
        // lines and two new ones, one of them over two lots, give 6 = 3 + 3. For a new document
        // `presentes_` was not read, so any kept line makes the counts differ and leads to the
        // full recalculation.
        if (ajouts_seuls && ecrites_.size() == presentes_.size() + ajoutees_.size()) {
            // What the document comes to is known, and nobody has to be asked.
            for (const LigneDocument& l : ajoutees_) presentes_.push_back(l.vers_base());
            ecriture_documents::ecrire_totaux(db_, d_.entete, totaux_stockes(presentes_), pied(), d_.accord, !corrigee);
            return {std::move(ecrites_), {}, std::move(avertissements_)};
        }
        // Placed after `envoyer()`, since it judges the stock as it stands with the written lines
        // counted in.
        if (sort_) exiger_lots();
        auto vacantes = apports ? apports->conclure(std::move(d_.vacantes)) : reprises::Places();
        nommer();
        ecriture_documents::recalculer_totaux(db_, d_.entete, pied(), d_.accord);
        return {std::move(ecrites_), std::move(vacantes), std::move(avertissements_)};
    }

private:
    // The order matters: from MODIFIER on, a line moves stock, and from REMPLACER on, it is
    // written as a new row. GARDER writes at most its number, CHIFFRER the amounts as well.
    enum Action { GARDER, CHIFFRER, MODIFIER, REMPLACER, AJOUTER };
    struct Voulue {
        LigneDocument ligne;
        Action action;
        bool deploye = false;  // its components are written anew
        Lignes composants = {};

        bool bouge() const { return action >= MODIFIER; }
    };

    // Outside sales there is no footer discount to pass on, which is not the same as a discount of
    // zero.
    std::optional<double> pied() const {
        return d_.entete.texte("sens") == nom_sens(Sens::VENTE) ? std::optional(d_.pied) : std::nullopt;
    }

    /// Names the lines that were written without being read. Who works on others than those that are stored would write over what
    /// somebody else did.
    void reprendre() {
        if (nouvelle_) return;
        presentes_ = ecriture_documents::lignes_stockees(db_, d_.entete["numero"]);
        // Both lists need their ids: the stored one for the comparison below, the wanted one for
        // `planifier()`. A number that is not found leaves the id at 0.
        for (auto* lignes : {&d_.stockees, &d_.voulues})
            for (LigneDocument& l : *lignes)
                if (!l.id && l.numero_ligne) l.id = cle_de(presentes_, l.numero_ligne);
        // Ids are compared whatever their order, so a line that was added or deleted elsewhere
        // since the last reading is enough to refuse.
        if (!std::ranges::is_permutation(
                presentes_, d_.stockees, {}, [](const Row& l) { return l.entier("id"); }, &LigneDocument::id))
            throw RefusDocument(RefusDocument::PIECE_FIGEE,
                                tr("La pièce {numero} vient de changer sur un autre poste.", {{"numero", numero_}}));
    }

    // A component is not taken for a composed article, so `planifier()` does not break it down
    // again.
    bool est_compose(const LigneDocument& ligne) const {
        return !ligne.article_code.empty() && !ligne.est_composant() &&
               articles_composes_service::est_compose(db_, ligne.article_code);
    }
    // A lot chosen by hand is excluded: the line is written with it as it stands, and
    // `exiger_lots()` judges it afterwards.
    bool sort_par_lots(const LigneDocument& ligne) const {
        return sort_ && !ligne.lot_choisi && !ligne.depot_code.empty() && lots_service::gere_lots(db_, ligne.article_code);
    }
    /// A client gets what may be sold. Anybody else takes the lot that is named, as a supplier who calls it back.
    std::string lot_exige(const LigneDocument& ligne) const { return types_documents::est_vente(type_) ? "" : ligne.lot_numero; }
    // These are the fields that decide which lots a line draws on. If one changes, the shares have
    // to be worked out again, whereas a new designation or price can be written in place.
    static bool sert_autre_chose(const LigneDocument& a, const LigneDocument& b) {
        return a.article_code != b.article_code || a.depot_code != b.depot_code || a.lot_numero != b.lot_numero ||
               a.coefficient_stock != b.coefficient_stock || a.quantite != b.quantite;
    }

    // Chooses the action for one line and, for a composed article, its components. For a stored
    // line of 5, a new discount alone gives CHIFFRER; a quantity of 8 gives REMPLACER if the goods
    // leave by lots, and MODIFIER otherwise.
    void planifier(const LigneDocument& voulue) {
        Voulue v{voulue, AJOUTER};
        LigneDocument& ligne = v.ligne;
        const auto ancienne = std::ranges::find(d_.stockees, ligne.id, &LigneDocument::id);
        // An id that is not among the stored lines counts as new, and the line keeps the AJOUTER
        // it started with.
        const bool nouvelle = !ligne.id || ancienne == d_.stockees.end();
        if (!nouvelle && identiques(ligne, *ancienne)) {
            v.action = GARDER;
        } else if (est_compose(ligne)) {
            // Goods that come in must say what they are made of; here the composition is not made
            // up for a line that has none.
            if (effet_ == Effet::ENTREE && !ligne.composants)
                throw RefusDocument(RefusDocument::REFUS_METIER,
                                    articles_composes_service::message_refus_entree(ligne.article_code));
            if (effet_ != Effet::AUCUN) {  // its components move the stock
                // Components are written anew for a new line, or when no wanted line names this
                // one as its parent. If the caller sent them along, they are planned as lines of
                // their own, and deploying here would count them twice.
                v.deploye = !ligne.deja_livree && (nouvelle || std::ranges::none_of(d_.voulues, [&](const LigneDocument& l) {
                                                       return l.ligne_parent_id == ligne.id;
                                                   }));
                // The list is taken off the line, which is stored without it. An empty list falls
                // through to the composition of the article on the next step.
                if (v.deploye && effet_ == Effet::ENTREE) v.composants = *std::exchange(ligne.composants, {});
                // Those of a kit that comes back on an invoice alone had left with its delivery note, or at the till.
                if (v.deploye && v.composants.empty()) v.composants = composants(ligne);
                // Without a depot the composed line is skipped by `mouvements()` and
                // `sort_par_lots()`, so only its components count. This has to come after
                // `composants()`, which reads the depot of the line.
                ligne.depot_code = ligne.lot_numero = ligne.date_expiration = "";
            }
        }
        // A line that is deployed cannot be CHIFFRER, even if only its amounts differ, because its
        // components still have to be written.
        if (!nouvelle && v.action != GARDER)
            v.action = !v.deploye && meme_marchandise(ligne, *ancienne)             ? CHIFFRER
                       : sort_par_lots(ligne) && sert_autre_chose(ligne, *ancienne) ? REMPLACER
                                                                                    : MODIFIER;
        voulues_.push_back(std::move(v));
    }

    Lignes composants(const LigneDocument& compose) {
        Lignes lignes;
        // The depot of the line wins, then that of the document, then the usual one. Components
        // need one, or they would move nothing.
        std::string depot = compose.depot_code.empty() ? d_.entete.texte("depot_code") : compose.depot_code;
        if (depot.empty()) depot = depots::habituel(db_);
        for (const auto& besoin :
             articles_composes_service::lignes_composants(db_, compose.article_code, compose.quantite_base())) {
            LigneDocument& ligne = lignes.emplace_back();
            ligne.article_code = ligne.reference = besoin.code;
            ligne.designation = articles_composes_service::PREFIXE_COMPOSANT + besoin.designation;
            ligne.depot_code = depot;
            ligne.quantite = besoin.quantite;
            if (!besoin.unite_code.empty()) ligne.precisions.mettre("unite_code", besoin.unite_code);
        }
        // An empty composition is no refusal: the line is kept, the user is warned, and `ecrire()`
        // treats it like a plain one.
        if (lignes.empty())
            avertissements_.push_back(
                tr("« {code} » est un article composé sans composant obligatoire : la ligne est enregistrée "
                   "sans mouvement de stock.",
                   {{"code", compose.article_code}}));
        return lignes;
    }

    // The stock ------------------------------------------------------------------------------------------------

    const Voulue* voulue(std::int64_t id) const {
        // The pointer is good only until `voulues_` grows, and the search only until `ecrire()`
        // changes ids. Callers therefore use it between planning and writing.
        const auto v = std::ranges::find(voulues_, id, [](const Voulue& une) { return une.ligne.id; });
        return v == voulues_.end() ? nullptr : &*v;
    }
    // Says whether the stored quantity is given back: the line is no longer wanted, or it is
    // written again with its new content.
    bool s_en_va(const LigneDocument& stockee) const {
        const Voulue* v = voulue(stockee.id);
        return !v || v->bouge();
    }

    /// What moves beyond what the document has moved already, by article and depot.
    using Mouvements = std::map<std::pair<std::string, std::string>, double>;
    // Counts new quantities as plus and replaced ones as minus. A stored 5 that becomes 8 gives
    // +3; moved to another depot as well, it gives -5 in the old one and +8 in the new one. Kept
    // lines and those with new amounts alone appear on neither side.
    Mouvements mouvements() const {
        Mouvements mouvements;
        const auto ajouter = [&](const LigneDocument& l, int sens) {
            if (!l.article_code.empty() && !l.depot_code.empty())
                mouvements[{l.article_code, l.depot_code}] += sens * l.quantite_base();
        };
        for (const Voulue& v : voulues_) {
            if (!v.bouge()) continue;
            ajouter(v.ligne, 1);
            for (const LigneDocument& c : v.composants) ajouter(c, 1);
        }
        for (const LigneDocument& l : d_.stockees)
            if (s_en_va(l)) ajouter(l, -1);
        return mouvements;
    }
    // Drops the depot, so that a transfer between two depots is seen as one need of the article.
    static Besoins besoins(const Mouvements& mouvements) {
        Besoins besoins;
        for (const auto& [ou, quantite] : mouvements) besoins.ajouter(ou.first, quantite);
        return besoins;
    }

    /// A depot sells what it holds itself.
    void exiger_depots(const Mouvements& mouvements, const Mouvements& reservees) const {
        std::vector<std::string> manques;  // of articles that may go below zero
        for (const auto& [ou, quantite] : mouvements) {
            // Rounded, so that the dust left by adding and subtracting decimals is not taken for a
            // movement.
            if (arrondi(quantite, 6) <= 0) continue;
            const auto depot = db_.fetch_one(question_depot(ou.first, ou.second));
            const auto reservee = reservees.find(ou);
            // What the originating orders reserved is given back, because `disponible` has it
            // deducted. With 12 in stock, 8 reserved and 6 of these for this order, a line of 10
            // finds 4 + 6 and lacks nothing.
            const double tenue = reservee == reservees.end() ? 0 : reservee->second,
                         manque = depot ? arrondi(quantite - depot->reel("disponible") - tenue, 3) : 0;
            if (manque <= 0) continue;
            const ChampsTr champs = {{"article", lots_service::libelle_article(ou.first, (*depot)["designation"].vue())},
                                     {"depot", depots::apres_depot(db_, ou.second)},
                                     {"manque", nombre_en_texte(manque)}};
            // An article that may not go below zero stops everything at once. The others are
            // gathered, so that the user answers a single warning for all of them.
            if (!depot->vrai("autorise"))
                throw RefusDocument(RefusDocument::REFUS_METIER,
                                    tr("Stock insuffisant pour l'article {article} dans le dépôt {depot} : il en manque "
                                       "{manque}.\n\nLe stock négatif n'est pas autorisé pour cet article.",
                                       champs) +
                                        ailleurs(db_, ou.first, ou.second));
            manques.push_back(tr("Le dépôt {depot} n'a pas assez de {article} : il en manque {manque}.", champs) +
                              ailleurs(db_, ou.first, ou.second));
        }
        d_.accord.opposer(RefusDocument::ALERTE_STOCK, joindre(manques, "\n\n"));
    }

    void exiger_depots_de_vente(const Mouvements& mouvements) const {
        std::set<std::string> codes;
        // Only depots that goods newly leave are tested; giving back stock to a closed depot
        // passes.
        for (const auto& [ou, quantite] : mouvements)
            if (arrondi(quantite, 6) > 0) codes.insert(ou.second);
        // No value means that the user is not limited to certain depots, unlike an empty set,
        // which would refuse each of them.
        const auto siens = codes.empty() ? std::nullopt : depots_autorises(db_, "VENTE");
        for (const std::string& depot : codes) {
            if (const auto motif = depots::motif_ferme(db_, depot); !motif.empty())
                throw RefusDocument(RefusDocument::REFUS_METIER, motif);
            if (siens && !siens->contains(depot))  // a copy and an order bring theirs
                throw RefusDocument(RefusDocument::DROIT_REFUSE,
                                    tr("Dépôt {depot} non autorisé.", {{"depot", depots::apres_depot(db_, depot)}}));
        }
    }

    void exiger_stock(const Mouvements& par_depot) const {
        const Besoins mouvements = besoins(par_depot);
        // The closed period is opposed only if some quantity really changes, so correcting a price
        // or a text does not raise it here.
        if (std::ranges::any_of(par_depot, [](const auto& m) { return arrondi(m.second, 6) != 0; }))
            d_.accord.opposer(RefusDocument::EXERCICE_CLOS, regles_documents::motif_stock_clos(db_, d_.entete));
        if (sort_) {
            // Orders behind the lines that move now. Lines already delivered are left out, so
            // their orders add nothing to what is given back.
            std::set<std::int64_t> commandees;
            for (const Voulue& v : voulues_)
                if (v.bouge() && v.ligne.origine_id && !v.ligne.deja_livree) commandees.insert(v.ligne.origine_id);
            const Mouvements reservees = restes::reservees(db_, commandees);
            if (types_documents::est_vente(type_)) exiger_depots_de_vente(par_depot);
            fin_document::exiger(
                db_, {.entete = d_.entete, .augmente = false, .sorties = mouvements, .reservees = besoins(reservees)}, d_.accord);
            exiger_depots(par_depot, reservees);
        }
        // Cutting down an entry may take back goods that have since left. The sign is turned for
        // that: an entry of 10 reduced to 4 is a movement of -6, hence 6 taken back. A user who
        // already insisted on the stock warning is not asked again.
        if (entre_ && !d_.stockees.empty() && !d_.accord.constat && !d_.accord.malgre.contains(RefusDocument::ALERTE_STOCK)) {
            reprises::ParDepot repris;
            for (const auto& [ou, quantite] : par_depot) repris[ou] = -quantite;
            if (const auto alerte = reprises::alerte(db_, numero_, repris); !alerte.empty())
                throw RefusDocument(RefusDocument::ALERTE_STOCK, alerte);
        }
    }

    // `reste` is the part of `quantite` that no lot could cover; zero means that all of it was
    // found.
    static void exiger_reste(const std::string& article, double quantite, double reste) {
        if (reste > 0)
            throw RefusDocument(RefusDocument::REFUS_METIER, lots_service::message_lots_insuffisants(article, quantite, reste));
    }

    /// Between the choice of a lot and its writing, another station may have emptied it. What leaves without a lot is no more
    /// than what came without one: the rest is in lots, some of them expired.
    void exiger_lots() const {
        for (const LigneDocument& l : ecrites_) {
            if (!l.lot_choisi || l.depot_code.empty() || !lots_service::gere_lots(db_, l.article_code)) continue;
            // The written line is already deducted here, so a negative value means that it took
            // more than there was, and zero that it took the last of it.
            const double reste = l.lot_numero.empty()
                                     ? lots_service::quantite_sans_lot(db_, l.article_code, l.depot_code)
                                     : lots_service::quantite_disponible(db_, l.article_code, l.lot_numero, l.depot_code);
            if (reste >= 0) continue;
            // The shortage is capped at the quantity of the line: at -7 after a line of 5, the
            // message speaks of 5, the other 2 being due to something else.
            if (!l.lot_numero.empty())
                throw RefusDocument(RefusDocument::REFUS_METIER,
                                    lots_service::message_lots_insuffisants(l.article_code, l.quantite_base(),
                                                                            std::min(-reste, l.quantite_base())));
            // Adding the line back gives what was there before it: -3 after a line of 5 means that
            // 2 were available. The floor of 0 covers a stock that was negative already.
            throw RefusDocument(RefusDocument::REFUS_METIER,
                                tr("{article} : le dépôt n'en a que {n} sans lot. Choisissez le lot qui sort.",
                                   {{"article", lots_service::libelle_article(l.article_code, l.designation)},
                                    {"n", nombre_en_texte(std::max(0.0, arrondi(reste + l.quantite_base(), 3)))}}));
        }
    }

    // Writing --------------------------------------------------------------------------------------------------

    void retirer() {
        for (const LigneDocument& l : d_.stockees) {
            if (l.est_composant()) continue;  // with what they make
            const Voulue* v = voulue(l.id);
            // A modified line stays under its id. If one of its stored components is no longer
            // wanted, they are removed together, since the plan writes the whole set anew.
            if (!v || v->action == REMPLACER)
                ecriture_documents::supprimer_ligne(db_, d_.entete, l.id);
            else if (std::ranges::any_of(d_.stockees,
                                         [&](const LigneDocument& c) { return c.ligne_parent_id == l.id && !voulue(c.id); }))
                ecriture_documents::supprimer_composants(db_, l.id);
        }
    }

    /// A lot has one expiry date. Who corrects it on the line that brought the lot in corrects it for all that there is of it.
    void accorder_peremption(LigneDocument& ligne) {
        // Concerns only goods that come in with both a lot and a date; a lot that is unknown, or
        // known with the same date, needs nothing.
        if (!entre_ || ligne.lot_numero.empty() || ligne.date_expiration.empty()) return;
        const auto connue = lots_service::peremption(db_, ligne.article_code, ligne.lot_numero);
        if (!connue || *connue == ligne.date_expiration) return;
        const auto ancienne = std::ranges::find(d_.stockees, ligne.id, &LigneDocument::id);
        // A line whose lot number changed counts as new, because its former date belonged to
        // another lot.
        const bool nouvelle = !ligne.id || ancienne == d_.stockees.end() || ancienne->lot_numero != ligne.lot_numero;
        // The lot takes the date of the line if it had none, or if the user changed the date on
        // the very line that is stored. In the remaining cases the lot wins and the line takes its
        // date, with a warning when the line is new.
        if (connue->empty() || (!nouvelle && ancienne->date_expiration != ligne.date_expiration))
            return lots_service::corriger_peremption(db_, ligne.article_code, ligne.lot_numero, ligne.date_expiration);
        if (nouvelle)
            avertissements_.push_back(tr("Le lot « {lot} » était déjà connu : il garde sa péremption du {date}.",
                                         {{"lot", ligne.lot_numero}, {"date", fmt_date(*connue)}}));
        ligne.date_expiration = *connue;
    }

    void ecrire(Voulue& v) {
        LigneDocument& ligne = v.ligne;
        // Must precede the reset of the id below, by which the stored line and its former date are
        // found.
        if (v.bouge()) accorder_peremption(ligne);
        ligne.document_numero = numero_;
        // Both kinds become new rows; for REMPLACER, `retirer()` has already deleted the old one.
        // A line without components joins the queue, while one with components is written at once,
        // because they need its key. The queue is sent first, so that rows are stored in the order
        // of the document.
        if (v.action >= REMPLACER) {
            ligne.id = 0;
            if (v.composants.empty()) return ajouter(ligne);
            envoyer();
        }
        // Lines are numbered again from 1 as they go. If the second of three is deleted, the third
        // passes from 3 to 2, and that number is all that is updated on a kept line.
        const int avant = std::exchange(ligne.numero_ligne, ++rang_);
        if (v.action >= MODIFIER)
            ligne.id = ecriture_documents::ecrire_ligne(db_, d_.entete, ligne);
        else if (avant != rang_)
            db_.update("lignes_documents", {{"numero_ligne", rang_}}, "id = ?", {ligne.id});
        if (v.action == CHIFFRER) ecriture_documents::ecrire_montants(db_, ligne);
        ecrites_.push_back(ligne);
        // The key of the parent is known only now, and components go through `ajouter()` so that
        // they are split over lots like other lines.
        for (LigneDocument& composant : v.composants) {
            composant.ligne_parent_id = ligne.id;
            composant.document_numero = numero_;
            ajouter(composant);
        }
    }

    /// New lines go together, over their lots.
    void ajouter(const LigneDocument& ligne) {
        Lignes parts = {ligne};
        // The lots are read from the base, where waiting lines do not count yet. If a line of the
        // same article waits, the queue is sent first: after a line of 6 on a lot of 10, the next
        // one must find 4.
        if (sort_par_lots(ligne)) {
            // What takes from lots sees what the lines before it took.
            if (std::ranges::count(attente_, ligne.article_code, &LigneDocument::article_code)) envoyer();
            // With no lot imposed, the lots that expire first serve first, and the number on the
            // line is merely passed along. An imposed lot has to cover the whole quantity alone.
            const double quantite = ligne.quantite_base();
            const auto [lots, reste] =
                lot_exige(ligne).empty()
                    ? lots_service::repartir_fefo(db_, ligne.article_code, quantite, ligne.depot_code, ligne.lot_numero)
                    : lots_service::prendre_lot(db_, ligne.article_code, ligne.lot_numero, quantite, ligne.depot_code);
            exiger_reste(ligne.article_code, quantite, reste);
            parts = sur_lots(ligne, lots);
        }
        // Each part gets its own number and no id. It goes into the queue, into the additions used
        // for the totals, and into the result, which comes last because the part is moved there.
        for (LigneDocument& part : parts) {
            part.id = 0;
            part.numero_ligne = ++rang_;
            attente_.push_back(part);
            ajoutees_.push_back(part);
            ecrites_.push_back(std::move(part));
        }
    }
    // Has to follow the last `ecrire()`, or the lines still waiting would be missing from the base
    // when the totals are made.
    void envoyer() {
        ecriture_documents::ajouter_lignes(db_, d_.entete, attente_);
        attente_.clear();
    }

    static std::int64_t cle_de(const std::vector<Row>& lignes, int numero) {
        const auto ligne = std::ranges::find(lignes, numero, [](const Row& l) { return l.entier("numero_ligne"); });
        return ligne == lignes.end() ? 0 : ligne->entier("id");
    }
    /// New lines get the keys that they were stored under.
    void nommer() {
        // Pairs the two lists by position, so the stored lines must come back in the order in
        // which `ecrites_` was filled. The count is verified first, since the loop indexes one
        // list by the size of the other.
        const auto stockees = ecriture_documents::lignes_stockees(db_, d_.entete["numero"]);
        affirmer(stockees.size() == ecrites_.size(), "Each line is stored once");
        for (std::size_t i = 0; i < ecrites_.size(); ++i) {
            ecrites_[i].id = stockees[i].entier("id");
            ecrites_[i].lot_choisi = false;
        }
    }

    DatabaseWorker& db_;
    Demande d_;
    // These constants are initialised from `d_`, and members are built in the order of their
    // declaration, so they have to stay below it.
    const std::string numero_, type_;
    const bool suivi_, sort_, entre_;  // it moves stock; goods leave, or come in
    const Effet effet_;                // on composed articles, orders included
    const bool nouvelle_;              // it was made in this block
    std::vector<Voulue> voulues_;
    // All the lines in document order, those not yet sent, and all the new ones. A part that was
    // added is in the first and the last, and in the middle one until `envoyer()`.
    Lignes ecrites_, attente_, ajoutees_;
    std::vector<Row> presentes_;  // in the base, before
    // The last number given; it is raised before use, so lines start at 1.
    int rang_ = 0;
    std::vector<std::string> avertissements_;
};

}  // namespace

std::vector<Question> questions(const Value& numero, const std::vector<LigneDocument>& voulues) {
    // Uses the same builders as the checks and `reprendre()`, so that what is asked in advance
    // matches what they ask later.
    auto questions = questions_stock(voulues);
    questions.push_back(ecriture_documents::question_lignes(numero));
    return questions;
}

void exiger(DatabaseWorker& db, Demande demande) {
    Ecriture(db, std::move(demande)).exiger();
}

Ecrites ecrire(DatabaseWorker& db, Demande demande) {
    return Ecriture(db, std::move(demande)).faire();
}

}  // namespace ecriture_lignes

/*
 * Turns requests to bring in, take out or move goods into rows of `mouvements_stock`, and works
 * out sign and value from such rows. The manual paths check the request and build partial rows,
 * take numbers outside the block, then lock the articles, read the stock again and insert inside
 * `bloc_repris`. Exits and transfers share `sortir`, which splits a quantity into lots and has
 * `lignes_sortie` chain the stock before and after. The till functions only build rows, so their
 * caller has to insert them in its own block. A row's figures come from `etat_stock` when it is
 * built, so the order of reading and inserting matters wherever an article appears twice.
 */
#include "services/stock/mouvements_service.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/produit.h"
#include "db/insertion.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/compta_model.h"
#include "services/articles/articles_abonnement.h"
#include "services/droits/acte.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "services/societe/numerotation.h"
#include "services/stock/depots.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace mouvements_service {

using lots_service::PartDeLot;

namespace {

// The right needed on one depot, and the phrase that completes "Choisissez le dépôt …" when that
// depot is not given.
struct UsageDepot {
    DroitDepot droit;
    const char* role;
};
// The strings are untranslated keys; `tr` is applied where they are used, so the language is that
// of the moment of the call.
struct Description {
    const char *code, *libelle, *motif;
    std::vector<UsageDepot> depots;  // in the order of the arguments of `exiger`
};

// The table is indexed by the numeric value of `Genre`, so its entries must stay in the order of
// the enum. The number of `depots` in an entry also decides how many depots `exiger` checks: one
// for an entry or an exit, two for a transfer.
const Description& decrire(Genre genre) {
    static const Description GENRES[] = {
        {"MVT_ENTREE",
         a_traduire("Entrée de stock"),
         a_traduire("Entrée manuelle"),
         {{"ACHAT", a_traduire("où entre la marchandise")}}},
        {"MVT_SORTIE",
         a_traduire("Sortie de stock"),
         a_traduire("Sortie manuelle"),
         {{"VENTE", a_traduire("d'où sort la marchandise")}}},
        {"MVT_TRANSFERT",
         a_traduire("Transfert entre dépôts"),
         a_traduire("Transfert entre dépôts"),
         {{"TRANSFERT", a_traduire("d'où part la marchandise")}, {"TRANSFERT", a_traduire("de destination")}}},
    };
    return GENRES[static_cast<int>(genre)];
}

// Counts characters through `nb_caracteres`, not bytes, so accented text is not cut short.
// `message` is a key with a {n} placeholder, translated only when the text is refused.
void exiger_court(std::string_view texte, std::size_t longueur, const char* message) {
    if (nb_caracteres(texte) > longueur) throw ErreurMetier(tr(message, {{"n", longueur}}));
}

/// The columns that the three genres share. Refuses the quantity, then the date.
Row commencer(DatabaseWorker& db, Genre genre, std::string_view article_code, double quantite, const Precisions& precisions) {
    // The finite test comes first because a NaN compares false with everything and would pass `<=
    // 0`. Rounding to 6 decimals matches what is stored: 0.0000004 becomes 0 and is refused
    // instead of giving an empty movement.
    if (!std::isfinite(quantite) || arrondi(quantite, 6) <= 0)
        throw ErreurMetier::saisie(tr("La quantité doit être supérieure à zéro."));
    // An empty day means today by this station's clock. A later day is refused only if the
    // server's date, the first 10 characters of its time, is earlier too; the server is not asked
    // when the local clock already accepts the day.
    const auto jour = precisions.jour.empty() ? Date::aujourdhui() : Date::lire(precisions.jour);
    if (!jour) throw ErreurMetier::saisie(tr("Date du mouvement invalide."));
    // This station's clock may be behind.
    if (*jour > Date::aujourdhui() && jour->texte() > db.maintenant_serveur().substr(0, 10))
        throw ErreurMetier::saisie(tr("Un mouvement de stock ne se saisit pas à une date future."));
    // `stock_clos` gives the name of the closed year that holds this day, or an empty text when
    // the day is open.
    if (const std::string exercice = compta_model::stock_clos(db, jour->texte()); !exercice.empty())
        throw ErreurMetier(tr("Le {date} est dans l'exercice clôturé {exercice} : choisissez une autre date.",
                              {{"date", fmt_date(jour->texte())}, {"exercice", exercice}}),
                           "EXERCICE_CLOS", 409);
    // Trimmed before it is measured, so a reason made of blanks counts as none and gets the
    // default of the genre below.
    const std::string motif(rogner(precisions.motif));
    exiger_court(motif, 255, a_traduire("Le motif est trop long : {n} caractères au plus."));
    // Quantity, depots and lot are left to the caller, since they go into different columns for an
    // entry and an exit.
    return {{"article_code", article_code},
            {"type_mouvement", code(genre)},
            {"date_mouvement", jour->texte()},
            {"operateur_code", precisions.operateur_code},
            {"motif", motif.empty() ? tr(decrire(genre).motif) : motif}};
}

// No price and a price of zero both pass. The test is written as the negation of "valid" so that
// NaN fails it as well as negative and infinite values.
void exiger_prix(const std::optional<double>& prix) {
    if (prix && !(*prix >= 0 && std::isfinite(*prix)))
        throw ErreurMetier::saisie(tr("Le prix unitaire ne peut pas être négatif."));
}

/// Once written.
std::vector<std::string> noter(const std::vector<Row>& lignes) {
    // Called after the block has ended, so an attempt that was rolled back or run again leaves no
    // line in the journal.
    std::vector<std::string> numeros;
    for (const Row& l : lignes) {
        numeros.push_back(l.texte("numero"));
        action("Mouvement de stock %s : %s × %s", {l["numero"], l["article_code"], nombre_en_texte(l.reel("quantite"))});
    }
    return numeros;
}

/// The lot of an exit: none is chosen yet where it is null, and an empty one is what came in without a lot.
Value lot_a_sortir(DatabaseWorker& db, std::string_view article_code, std::string_view lot_numero, bool sans_lot = false) {
    // Null and empty lead to different branches of `parts_sorties`: null lets it choose the lots,
    // empty restricts it to goods without a lot. Only an empty number together with `sans_lot`
    // gives the second; a transfer never passes `sans_lot`, so its empty number is always null.
    return lot_numero.empty() && !sans_lot ? Value() : Value(lots_service::numero_connu(db, article_code, lot_numero));
}

/// The lot that is named. Else one part a lot: once those that may be sold are used up, goods can only leave from the expired and
/// the blocked ones; what no lot covers, and an article without lots, leave without one.
std::vector<PartDeLot> parts_sorties(DatabaseWorker& db, const Row& sortie) {
    // Reads the present stock on each call. `sortir` therefore calls it twice, once to estimate
    // how many numbers are needed and once inside the block for the real split.
    const std::string article_code = sortie.texte("article_code"), depot_code = sortie.texte("depot_source_code"),
                      lot_numero = sortie.texte("lot_numero");
    const double quantite = sortie.reel("quantite");
    // Goods without a lot were asked for explicitly. `texte` alone cannot tell this from "no lot
    // chosen", hence the test for null.
    if (lot_numero.empty() && !sortie.est_null("lot_numero")) {
        // The quantity without a lot may be below zero; the message then says 0.
        const double present = std::max(0.0, lots_service::quantite_sans_lot(db, article_code, depot_code));
        if (arrondi(quantite - present, 6) > 0)
            throw ErreurMetier(tr("Le dépôt {depot} ne contient que {n} sans numéro de lot.",
                                  {{"depot", depots::apres_depot(db, depot_code)}, {"n", affichage::quantite(present)}}));
        return {{.quantite = quantite}};
    }
    if (!lot_numero.empty()) {
        // `reste` is what the lot could not cover. Asking for 10 with 4 left over gives a message
        // that the depot holds 6 of that lot.
        const auto [parts, reste] = lots_service::prendre_lot(db, article_code, lot_numero, quantite, depot_code);
        if (reste > 0)
            throw ErreurMetier(tr("Le dépôt {depot} ne contient que {n} du lot « {lot} ».",
                                  {{"depot", depots::apres_depot(db, depot_code)},
                                   {"n", affichage::quantite(arrondi(quantite - reste, 6))},
                                   {"lot", lot_numero}}));
        return parts;
    }
    // An article without lots leaves as a single part with an empty lot number, whatever the
    // stock; whether there is enough is the business of `controle_dans_le_depot`.
    if (!lots_service::gere_lots(db, article_code)) return {{.quantite = quantite}};
    // First the lots that `repartir_fefo` agrees to use. If they cover the quantity, nothing else
    // is looked at.
    auto [parts, reste] = lots_service::repartir_fefo(db, article_code, quantite, depot_code);
    if (reste <= 0) return parts;
    // A part without a lot is taken out and added again at the end with what is still uncovered,
    // so that it makes one movement and not two. Its quantity is copied first because `erase`
    // invalidates the iterator.
    const auto sans_lot = std::ranges::find(parts, "", &PartDeLot::lot_numero);
    const double deja = sans_lot == parts.end() ? 0 : sans_lot->quantite;
    if (deja > 0) parts.erase(sans_lot);
    // For example, 10 are wanted, the first split gives 4 of lot A and 1 without a lot, so 5
    // remain and `deja` is 1. Lot B then gives 3, 2 remain, and the last part is 3 without a lot:
    // 4 + 3 + 3 = 10.
    for (const auto& lot : lots_service::lots_disponibles(db, article_code, {depot_code, true, true})) {
        const double pris = std::min(reste, lot.quantite);
        // Lots already in `parts` are skipped, or their goods would be taken twice. Once `reste`
        // is 0, `pris` is 0 too and the remaining lots fall through here.
        if (pris <= 0 || std::ranges::count(parts, lot.lot_numero, &PartDeLot::lot_numero)) continue;
        parts.push_back({lot.lot_numero, lot.date_peremption, pris});
        reste = arrondi(reste - pris, 6);
    }
    // This part is not compared with the stock: it takes the whole remainder, so the parts add up
    // to the quantity asked for.
    if (deja + reste > 0) parts.push_back({.quantite = arrondi(deja + reste, 6)});
    return parts;
}

/// All of them or none; each has its `quantite`. What was `compte` as missing is gone, whoever had reserved it.
std::vector<std::string> sortir(DatabaseWorker& db, const std::vector<Row>& sorties, bool compte = false) {
    const auto controler = [&](const Row& sortie) {
        if (!compte)
            controle_dans_le_depot(db, sortie.texte("article_code"), sortie.texte("depot_source_code"), sortie.reel("quantite"));
    };
    // A set, so `retenir` gets each article once and in sorted order even when several exits name
    // it.
    std::set<std::string> articles;
    std::size_t voulus = 0;
    for (const Row& sortie : sorties) {
        controler(sortie);
        articles.insert(sortie.texte("article_code"));
        voulus += parts_sorties(db, sortie).size();
    }
    // Numbers are taken before the block; should another station have changed the lots meanwhile, more may be needed.
    struct NumeroManquant {};
    // `numeros` lives outside the attempts, so a new attempt keeps the numbers it has and takes
    // just one more. If 2 were foreseen and the block needs 3, it throws, `voulus` becomes 3 and
    // the block starts again. If fewer are needed, the surplus numbers stay unused.
    for (std::vector<std::string> numeros;; ++voulus) {
        while (numeros.size() < voulus) numeros.push_back(numerotation::suivant(db, sorties.front()["type_mouvement"].vue()));
        std::vector<Row> lignes;
        try {
            db.bloc_repris([&] {
                // `bloc_repris` may run this body more than once; rows of a previous attempt must
                // not remain, as their count also picks the next number.
                lignes.clear();
                // Comes before the stock is read again, so that the checks and the split below
                // rest on figures read after the articles are held.
                lots_service::retenir(db, articles);
                for (const Row& sortie : sorties) {
                    // The exits before this one are already inserted, so it sees the stock they
                    // left. With 10 in the depot and an article that may not go below zero, two
                    // exits of 6 each pass the first check, but here the second finds 4 and the
                    // whole block is refused.
                    controler(sortie);
                    const auto parts = parts_sorties(db, sortie);
                    // Tested before the rows are built, because the lambda below indexes `numeros`
                    // without a check. Throwing out of the block undoes the exits already
                    // inserted.
                    if (lignes.size() + parts.size() > numeros.size()) throw NumeroManquant();
                    // `lignes` does not change during this call, so its size is the offset of this
                    // exit's first number and `i` the part within it.
                    const auto siennes =
                        lignes_sortie(db, sortie, parts, [&](std::size_t i) { return numeros[lignes.size() + i]; });
                    // Inserted at once, not after the loop: the next exit may take the same
                    // article from the same depot and reads its stock from the database.
                    inserer(db, siennes);
                    lignes.insert(lignes.end(), siennes.begin(), siennes.end());
                }
            });
            return noter(lignes);
        } catch (const NumeroManquant&) {
        }
    }
}

// Signed: 12 before and 9 after give -3. Only counts need it, as their direction is in these two
// columns.
double variation(const Row& mouvement) {
    return arrondi(mouvement.reel("stock_apres") - mouvement.reel("stock_avant"), 6);
}

bool est_inventaire(const Row& mouvement) {
    return mouvement["type_mouvement"].vue() == "INVENTAIRE";
}

}  // namespace

// Points into the static table, so it stays valid for the whole run.
const char* code(Genre genre) {
    return decrire(genre).code;
}

std::string libelle(Genre genre) {
    return tr(decrire(genre).libelle);
}

// By hand -----------------------------------------------------------------------------------------------------

static Acte exiger_saisie(DatabaseWorker& db) {
    // The module is checked before the right, so a closed module is the reason given even to a
    // user without the right. Callers that write keep the returned `Acte` in a local until they
    // return.
    if (auto motif = modules_optionnels::motif_module_ferme(db, Module::STOCK); !motif.empty())
        throw ErreurMetier::module_ferme(motif);
    return Acte("mouvements_stock", "CREATE", tr("Vous n'avez pas le droit d'enregistrer un mouvement de stock."));
}

// The row it returns supplies the unit and the fallback purchase price of an entry. Services and
// composed articles are refused because they have no stock of their own.
static Row exiger_article(DatabaseWorker& db, std::string_view article_code) {
    auto article = db.fetch_one(
        "SELECT code, designation, type_article, unite_vente_code, prix_achat_ht FROM articles WHERE code = ?", {article_code});
    if (!article)
        throw ErreurMetier(article_code.empty() ? tr("Article introuvable.")
                                                : tr("Article {code} introuvable.", {{"code", article_code}}));
    if (const auto type = article->texte("type_article"); type == "SERVICE" || type == "COMPOSE")
        throw ErreurMetier(tr("Un service ou un article composé n'a pas de stock : mouvementez plutôt ses composants."));
    articles_abonnement::exiger_hors_abonnement(db, article_code);
    return *article;
}

Row exiger(DatabaseWorker& db, Genre genre, std::string_view article_code, std::string_view depot_code,
           std::string_view depot_destination) {
    // Only the checks are wanted here, so the `Acte` is dropped at once; the functions that write
    // hold their own.
    std::ignore = exiger_saisie(db);
    // Same order as `depots` in the table of genres. For an entry or an exit the loop stops after
    // the first, and a destination passed by mistake is ignored.
    const std::string_view depots[] = {depot_code, depot_destination};
    for (std::size_t i = 0; i < decrire(genre).depots.size(); ++i) {
        const auto& [droit, role] = decrire(genre).depots[i];
        // Missing, unknown and forbidden are told apart in this order, so the right is only asked
        // about a depot that exists.
        if (depots[i].empty()) throw ErreurMetier::saisie(tr("Choisissez le dépôt {role}.", {{"role", tr(role)}}));
        if (!db.table("depots").where("code", "=", depots[i]).exists())
            throw ErreurMetier::introuvable(tr("Dépôt {code} introuvable.", {{"code", depots[i]}}));
        if (!peut_utiliser_depot(db, depots[i], droit))
            throw ErreurMetier::droit(
                tr("Vous n'avez pas le droit d'utiliser le dépôt {code} pour ce mouvement.", {{"code", depots[i]}}));
    }
    return exiger_article(db, article_code);
}

// Kept in one place so that `etat_stock` and `questions` ask exactly the same thing.
static Question question_etat(std::string_view article_code, std::string_view depot_code) {
    return {"SELECT quantite_reelle, prix_moyen_pondere FROM stocks WHERE article_code = ? AND depot_code = ?",
            {article_code, depot_code}};
}

/// Answered for an article that may not go below zero.
static Question question_limite(std::string_view article_code) {
    // No row means no limit: the article has no stock to watch, or may be sold below zero. The
    // designation is there for the message of the refusal.
    return {"SELECT a.designation FROM articles a WHERE a.code = ? AND " + lots_service::a_un_stock("a") + " AND " +
                articles_model::expr_vente_negative("a") + " = 0",
            {article_code}};
}

// Must follow `controle_dans_le_depot`: a question added there belongs here too, or it will not be
// announced in advance.
std::vector<Question> questions(std::string_view article_code, std::string_view depot_code) {
    return {lots_service::question_disponible(article_code), question_limite(article_code),
            question_etat(article_code, depot_code)};
}

void controle_dans_le_depot(DatabaseWorker& db, std::string_view article_code, std::string_view depot_code, double quantite) {
    // The check across depots comes first; it gives its refusal as a text, empty when there is
    // none. The depot itself is compared afterwards.
    const Besoins besoins = {{std::string(article_code), quantite}};
    if (auto refus = lots_service::controle_vente_negative(db, besoins); !refus.empty()) throw ErreurMetier(refus);
    const auto article = db.fetch_one(question_limite(article_code));
    const double stock = etat_stock(db, article_code, depot_code).quantite;
    // The difference is rounded before the comparison, so noise does not refuse an exit: 5.0000001
    // wanted with 5 in stock rounds to 0 and passes.
    if (!article || arrondi(quantite - stock, 6) <= 0) return;
    throw ErreurMetier(tr("Le dépôt {depot} ne contient que {stock:g} de {article} : impossible d'en sortir {quantite:g}.",
                          {{"depot", depots::apres_depot(db, depot_code)},
                           {"stock", stock},
                           {"article", lots_service::libelle_article(article_code, article->texte("designation"))},
                           {"quantite", quantite}}));
}

// Gives zeros when the article was never in the depot. Several rows for one pair are added up,
// while the average cost is the highest among them, not a weighted one.
Etat etat_stock(DatabaseWorker& db, std::string_view article_code, std::string_view depot_code) {
    Etat etat;
    for (const Row& stock : db.fetch_all(question_etat(article_code, depot_code))) {
        etat.quantite = arrondi(etat.quantite + stock.reel("quantite_reelle"), 6);
        etat.prix_moyen = std::max(etat.prix_moyen, stock.reel("prix_moyen_pondere"));
    }
    return etat;
}

std::vector<std::string> creer_entree(DatabaseWorker& db, const Entree& entree, const Precisions& precisions) {
    return creer_entrees(db, {entree}, precisions);
}

/// The row of an entry, as far as it can be told before its block.
static Row preparer_entree(DatabaseWorker& db, const Entree& e, const Precisions& precisions) {
    // For a count only the article is checked here, not the depot or the user's rights on it. In
    // both cases the row of the article is needed below.
    const Row article =
        precisions.compte ? exiger_article(db, e.article_code) : exiger(db, Genre::ENTREE, e.article_code, e.depot_code);
    Row ligne = commencer(db, Genre::ENTREE, e.article_code, e.quantite, precisions);
    // Cutting to 10 characters drops a time that follows the date.
    const std::string lot = lots_service::numero_connu(db, e.article_code, e.lot_numero),
                      peremption = e.date_peremption.substr(0, 10);
    exiger_court(lot, 50, a_traduire("Le numéro de lot est trop long : {n} caractères au plus."));
    const auto suivi = lots_service::infos_article(db, e.article_code);
    // Lot and article must agree both ways: a tracked article needs a lot number, and one that is
    // not tracked must not receive any.
    if (suivi.gere_lots && lot.empty()) throw ErreurMetier(tr("Cet article est suivi par lot : indiquez le numéro du lot."));
    if (!suivi.gere_lots && !lot.empty()) throw ErreurMetier(tr("Cet article n'est pas suivi par lot."));
    // Counted goods may lack this date, since whoever found them on the shelf may not be able to
    // read it.
    if (!lot.empty() && suivi.gere_peremption && peremption.empty() && !precisions.compte)
        throw ErreurMetier::saisie(tr("Indiquez la date de péremption du lot."));
    if (!peremption.empty() && !Date::lire(peremption)) throw ErreurMetier::saisie(tr("Date de péremption invalide."));
    exiger_prix(e.prix_unitaire);
    // The price put here is the one of the record and only a fallback. `creer_entrees` replaces it
    // and adds the value, the averages and the stock before and after, which can only be known
    // inside the block.
    return ligne.mettre({{"depot_destination_code", e.depot_code},
                         {"sens", "ENTREE"},
                         {"quantite", arrondi(e.quantite, 6)},
                         {"unite_code", article["unite_vente_code"]},
                         {"prix_unitaire_ht", article["prix_achat_ht"]},
                         {"lot_numero", lot},
                         {"date_expiration", peremption}});
}

std::vector<std::string> creer_entrees(DatabaseWorker& db, const std::vector<Entree>& entrees, const Precisions& precisions,
                                       bool prix_des_fiches) {
    // Asked even for an empty list and for a count, which does not go through `exiger`.
    const Acte acte = exiger_saisie(db);
    Params codes;
    for (const Entree& e : entrees) codes.emplace_back(e.article_code);
    // Given all the codes before the checks that read article by article, and kept in a local so
    // that it lasts until the end of the function.
    const LecturesGroupees lectures(db, codes);
    std::vector<Row> lignes;
    std::set<std::string> articles;
    for (const Entree& e : entrees) {
        // All the lines are checked before the first number is taken, so a refused line wastes
        // none.
        lignes.push_back(preparer_entree(db, e, precisions));
        articles.insert(e.article_code);
    }
    // One number an entry, taken in the order of the list and before the block opens. Entries are
    // not split, so unlike in `sortir` the count cannot change.
    for (Row& ligne : lignes) ligne.mettre("numero", numerotation::suivant(db, code(Genre::ENTREE)));
    db.bloc_repris([&] {
        lots_service::retenir(db, articles);
        // Running state of each article and depot pair. The rows are inserted together at the end,
        // so a second line for the same pair could not see the first one in the database.
        std::map<std::pair<std::string, std::string>, Etat> etats;  // all of them are read before anything is written
        for (std::size_t i = 0; i < entrees.size(); ++i) {
            const Entree& e = entrees[i];
            const auto [connu, nouveau] = etats.try_emplace({e.article_code, e.depot_code});
            if (nouveau) connu->second = etat_stock(db, e.article_code, e.depot_code);
            const auto [avant, moyen] = connu->second;
            // A price that is given wins even when it is 0, for goods received free. Without one,
            // the average cost of the depot is used unless it is 0, and then the price of the
            // record.
            const double prix = e.prix_unitaire ? *e.prix_unitaire : moyen != 0 ? moyen : lignes[i].reel("prix_unitaire_ht");
            // Stock below zero weighs nothing in the average. With 10 at 2.00, entering 10 at 4.00
            // gives (20 + 40) / 20 = 3.00. With -5 at 2.00, entering 8 at 3.00 gives 24 / 8 = 3.00
            // and a stock of 3. If the stock is still not above zero afterwards, the average stays
            // as it was.
            const double present = std::max(avant, 0.0), quantite = lignes[i].reel("quantite");
            const Etat apres = {.quantite = arrondi(avant + quantite, 6),
                                .prix_moyen = avant + quantite > 0
                                                  ? arrondi((present * moyen + quantite * prix) / (present + quantite), 4)
                                                  : moyen};
            lignes[i].mettre({{"prix_unitaire_ht", prix},
                              {"valeur_totale_ht", arrondi(quantite * prix, 2)},
                              {"prix_moyen_avant", moyen},
                              {"prix_moyen_apres", apres.prix_moyen},
                              {"stock_avant", avant},
                              {"stock_apres", apres.quantite}});
            // The next line of this pair starts from here: after 20 at 3.00, entering 5 at 6.00
            // gives 25 at 3.60.
            connu->second = apres;
        }
        inserer(db, lignes);
        // In the same block as the movements, so the records change only if the entries are
        // written. A missing or zero price leaves the record alone; if an article comes twice, the
        // last positive price stays.
        for (const Entree& e : entrees)
            if (prix_des_fiches && e.prix_unitaire.value_or(0) > 0)
                db.update("articles", {{"prix_achat_ht", *e.prix_unitaire}, {"date_modification", db.maintenant_serveur()}},
                          "code = ?", {e.article_code});
    });
    return noter(lignes);
}

// Advice the user could not follow is avoided: without the right to enter stock, it sends to
// somebody else. The menu path depends on the product that is running.
std::string conseil_entree() {
    if (!rbac().can("mouvements_stock", "CREATE"))
        return tr("S'il y en a en rayon, demandez à un responsable de l'entrer en stock.");
    return produit::est_caldor() ? tr("S'il y en a en rayon, entrez-le d'abord : Mouvements de stock ▸ Entrée.")
                                 : tr("S'il y en a en rayon, entrez-le d'abord : Stock ▸ Nouvelle entrée de stock.");
}

// The price of the record is returned as it is when positive; the movements are read only without
// one.
double prix_achat(DatabaseWorker& db, std::string_view article_code, double fiche) {
    if (fiche > 0) return fiche;
    // Whole rows are read because `quantite_stock` works on a movement. Purchases worth nothing
    // are left out so that free goods do not give a price of 0, and `id` settles which of two on
    // the same day is the later.
    const auto achat = db.fetch_all(
        "SELECT * FROM mouvements_stock WHERE article_code = ? AND sens = 'ENTREE' AND valeur_totale_ht > 0 AND type_mouvement IN"
        " ('MVT_ENTREE', 'FACTURE_ACHAT', 'ACHAT', 'BON_RECEPTION', 'AUTRE_ENTREE') ORDER BY date_mouvement DESC, id DESC",
        {article_code}, {1, {}});
    // The value is divided by base units, whatever unit the purchase was made in: 120.00 for 24
    // base units gives 5. A quantity of 0 gives 0 instead of a division by zero.
    const double quantite = achat.empty() ? 0 : quantite_stock(achat.front());
    return quantite > 0 ? arrondi(achat.front().reel("valeur_totale_ht") / quantite, 4) : 0;
}

std::vector<std::string> creer_sortie(DatabaseWorker& db, const Sortie& sortie, const Precisions& precisions) {
    return creer_sorties(db, {sortie}, precisions);
}

std::vector<std::string> creer_sorties(DatabaseWorker& db, const std::vector<Sortie>& sorties, const Precisions& precisions) {
    const Acte acte = exiger_saisie(db);
    Params codes;
    for (const Sortie& s : sorties) codes.emplace_back(s.article_code);
    const LecturesGroupees lectures(db, codes);
    std::vector<Row> lignes;
    for (const Sortie& s : sorties) {
        // Without a project an exit is valued at the average cost, so a price typed here is
        // refused rather than ignored.
        if (s.prix_unitaire && s.projet_code.empty())
            throw ErreurMetier(tr("Le prix d'une sortie de stock ne se saisit que pour le compte d'un projet."));
        // As for entries, a count skips the checks on the depot; `sortir` then skips those on the
        // quantity too.
        precisions.compte ? exiger_article(db, s.article_code) : exiger(db, Genre::SORTIE, s.article_code, s.depot_code);
        Row ligne = commencer(db, Genre::SORTIE, s.article_code, s.quantite, precisions);
        exiger_prix(s.prix_unitaire);
        if (!s.projet_code.empty() && !db.table("projets").where("code", "=", s.projet_code).exists())
            throw ErreurMetier::introuvable(tr("Le projet « {code} » n'existe pas.", {{"code", s.projet_code}}));
        // The quantity is not rounded yet: `lignes_sortie` rounds each part it writes.
        ligne.mettre({{"depot_source_code", s.depot_code},
                      {"projet_code", s.projet_code},
                      {"quantite", s.quantite},
                      {"lot_numero", lot_a_sortir(db, s.article_code, s.lot_numero, s.sans_lot)}});
        // A price of 0 is left out, and `lignes_sortie` then takes the average cost, exactly as if
        // none had been given.
        if (s.prix_unitaire.value_or(0) != 0) ligne.mettre("prix_unitaire_ht", *s.prix_unitaire);
        lignes.push_back(std::move(ligne));
    }
    // `sortir` reads the first row, so an empty list has to stop here.
    return lignes.empty() ? std::vector<std::string>() : sortir(db, lignes, precisions.compte);
}

std::vector<std::string> creer_transfert(DatabaseWorker& db, const Transfert& t, const Precisions& precisions) {
    const Acte acte = exiger_saisie(db);
    // Two empty depots are equal as well; they are let through so that `exiger` asks for the depot
    // instead.
    if (!t.depot_source.empty() && t.depot_source == t.depot_destination)
        throw ErreurMetier(tr("Le dépôt de destination doit différer du dépôt source."));
    exiger(db, Genre::TRANSFERT, t.article_code, t.depot_source, t.depot_destination);
    Row sortie = commencer(db, Genre::TRANSFERT, t.article_code, t.quantite, precisions);
    // One row carries both depots, so a transfer is not written as an exit plus an entry. It still
    // goes through the checks and the split of an exit at the source.
    sortie.mettre({{"depot_source_code", t.depot_source},
                   {"depot_destination_code", t.depot_destination},
                   {"quantite", t.quantite},
                   {"lot_numero", lot_a_sortir(db, t.article_code, t.lot_numero)}});
    // `compte` is not passed on, so the stock of the source is checked even if `precisions` says
    // it was counted.
    return sortir(db, {sortie});
}

// One part a movement: a lot that appears in two of them is listed twice, not added up.
std::vector<PartDeLot> lots_sortis(DatabaseWorker& db, const std::vector<std::string>& numeros) {
    std::vector<PartDeLot> parts;
    for (const Row& m : db.find_in("mouvements_stock", "numero", Params(numeros.begin(), numeros.end())))
        if (!m.est_vide("lot_numero")) parts.push_back({m.texte("lot_numero"), m.texte("date_expiration"), m.reel("quantite")});
    return parts;
}

// Rows for the block of somebody else -------------------------------------------------------------------------

std::vector<Row> lignes_sortie(DatabaseWorker& db, const Row& sortie, const std::vector<PartDeLot>& parts,
                               const std::function<std::string(std::size_t)>& numero) {
    const std::string article = sortie.texte("article_code");
    // The stock is read once and then carried from part to part. Rows already built for the same
    // article and depot but not inserted are not seen, and the new ones would start from the same
    // stock.
    auto [stock, moyen] = etat_stock(db, article, sortie["depot_source_code"].vue());
    const Value unite = db.fetch_scalar("SELECT unite_vente_code FROM articles WHERE code = ?", {article});
    // The average cost is only the default: a price already in `sortie`, such as one charged to a
    // project, is kept.
    const double prix = sortie.reel("prix_unitaire_ht", moyen);
    std::vector<Row> lignes;
    for (const PartDeLot& part : parts) {
        // Each part starts where the one before ended: with 10 in stock, parts of 4 and 3 give 10
        // to 6, then 6 to 3.
        const double quantite = arrondi(part.quantite, 6), apres = arrondi(stock - quantite, 6);
        // Starts from a copy of `sortie` and overwrites its total quantity and its lot with those
        // of the part. The average is the same before and after, since taking goods out does not
        // change what the rest cost.
        lignes.push_back(Row(sortie).mettre({{"numero", numero(lignes.size())},
                                             {"sens", "SORTIE"},
                                             {"quantite", quantite},
                                             {"unite_code", unite},
                                             {"prix_unitaire_ht", prix},
                                             {"valeur_totale_ht", arrondi(quantite * prix, 2)},
                                             {"prix_moyen_avant", moyen},
                                             {"prix_moyen_apres", moyen},
                                             {"stock_avant", stock},
                                             {"stock_apres", apres},
                                             {"lot_numero", part.lot_numero},
                                             {"date_expiration", part.date_peremption}}));
        stock = apres;
    }
    return lignes;
}

std::vector<Row> lignes_vente_comptoir(DatabaseWorker& db, const Ticket& ticket, const std::string& article_code,
                                       const std::string& depot_code, double quantite, std::size_t rang) {
    // Checked here because the till does not go through `commencer`, which makes the same test for
    // manual movements.
    if (!std::isfinite(quantite) || arrondi(quantite, 6) <= 0)
        throw ErreurMetier::saisie(tr("La quantité doit être supérieure à zéro."));
    // `rang` is the number of the first row. From 3, a sale split over two lots gives "/3" and
    // "/4", so the caller must move on by the number of rows received, not by one, or numbers
    // would repeat.
    return lignes_sortie(db,
                         {{"article_code", article_code},
                          {"depot_source_code", depot_code},
                          {"type_mouvement", ticket.type_mouvement},
                          {"date_mouvement", ticket.jour},
                          {"motif", ticket.motif}},
                         lots_service::repartir_vente(db, article_code, quantite, depot_code),
                         [&](std::size_t i) { return ticket.numero + "/" + std::to_string(rang + i); });
}

std::vector<Row> lignes_retour_comptoir(DatabaseWorker& db, const Ticket& ticket, const std::vector<Row>& sorties) {
    // The rows are returned without being inserted, so the stock of each article and depot is
    // followed here from one exit to the next.
    std::map<std::pair<std::string, std::string>, Etat> etats;
    std::vector<Row> lignes;
    for (const Row& sortie : sorties) {
        const std::string article = sortie.texte("article_code"), depot = sortie.texte("depot_source_code");
        const auto [etat, nouveau] = etats.try_emplace({article, depot});
        if (nouveau) etat->second = etat_stock(db, article, depot);
        // References into the map: the update of `stock` at the end of the loop is what the next
        // row of the same pair reads.
        auto& [stock, moyen] = etat->second;
        const double quantite = sortie.reel("quantite"), apres = arrondi(stock + quantite, 6);
        // Goods come back at the present average cost of the depot, not at the cost they left
        // with, which is why the average is unchanged. The depot they left becomes the
        // destination, and unit, lot and expiry are those of the exit.
        lignes.push_back({{"numero", ticket.numero + "/R" + std::to_string(lignes.size() + 1)},
                          {"article_code", article},
                          {"depot_destination_code", depot},
                          {"type_mouvement", ticket.type_mouvement},
                          {"sens", "ENTREE"},
                          {"date_mouvement", ticket.jour},
                          {"motif", ticket.motif},
                          {"quantite", quantite},
                          {"unite_code", sortie["unite_code"]},
                          {"prix_unitaire_ht", moyen},
                          {"valeur_totale_ht", arrondi(quantite * moyen, 2)},
                          {"prix_moyen_avant", moyen},
                          {"prix_moyen_apres", moyen},
                          {"stock_avant", stock},
                          {"stock_apres", apres},
                          {"lot_numero", sortie["lot_numero"]},
                          {"date_expiration", sortie["date_expiration"]}});
        stock = apres;
    }
    return lignes;
}

// Dropping empty values is what lets the functions above put an empty lot, project or date in a
// row without caring how the table stores its absence.
void inserer(DatabaseWorker& db, const std::vector<Row>& lignes) {
    std::vector<Row> remplies;  // what is left out takes the default of the table
    for (const Row& ligne : lignes) {
        Row& remplie = remplies.emplace_back();
        for (const auto& [nom, valeur] : ligne)
            if (!valeur.est_vide()) remplie.mettre(nom, valeur);
    }
    inserer_lignes(db, "mouvements_stock", remplies);
}

// What a row says ---------------------------------------------------------------------------------------------

bool est_transfert(const Row& mouvement) {
    // Searches for the word within the type, in either case, so other types that contain it count
    // as transfers too.
    return majuscules(mouvement["type_mouvement"].vue()).find("TRANSFERT") != std::string::npos;
}

double quantite_stock(const Row& mouvement) {
    return stock_model::quantite_de_base(mouvement);
}

// Transfers are tested first because `sortir` writes them with the direction "SORTIE", which would
// give -1. For the rest, a direction other than "ENTREE" counts as going out, even an empty one.
int signe(const Row& mouvement) {
    if (est_transfert(mouvement)) return 0;
    if (!est_inventaire(mouvement)) return majuscules(mouvement["sens"].vue()) == "ENTREE" ? 1 : -1;
    // A count has its direction in its stock figures: 12 before and 9 after give -3, hence -1.
    const double ecart = variation(mouvement);
    return (ecart > 0) - (ecart < 0);
}

double valeur(const Row& mouvement) {
    // The same types as in the query of `prix_achat`; the two lists have to be changed together.
    static constexpr std::string_view AU_PRIX_D_ACHAT[] = {"MVT_ENTREE", "FACTURE_ACHAT", "ACHAT", "BON_RECEPTION",
                                                           "AUTRE_ENTREE"};
    const double quantite = quantite_stock(mouvement);
    if (signe(mouvement) > 0 && std::ranges::count(AU_PRIX_D_ACHAT, mouvement["type_mouvement"].vue())) {
        const double totale = mouvement.reel("valeur_totale_ht");
        // The total is preferred to quantity times unit price, which serves only when the total is
        // 0.
        return std::abs(totale != 0 ? totale : quantite * mouvement.reel("prix_unitaire_ht"));
    }
    // The cost after the movement comes first, then the one before: 3 units with 0 after and 2.50
    // before are worth 7.50. With neither, the unit price serves only for a row without a
    // document, as it would otherwise be a sale price; such a row is worth 0.
    for (const char* cout : {"prix_moyen_apres", "prix_moyen_avant"})
        if (mouvement.reel(cout) != 0) return std::abs(quantite * mouvement.reel(cout));
    // A document says what it sold the goods for.
    return mouvement.est_vide("document_numero") ? std::abs(quantite * mouvement.reel("prix_unitaire_ht")) : 0;
}

}  // namespace mouvements_service

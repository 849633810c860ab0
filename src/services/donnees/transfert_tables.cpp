/*
 * Writes a table of the base to a tabulated text file, and brings such a file, or a sheet that
 * people typed, into the base. Both ways share one layout: the table on the first line, its
 * columns on the second, then the rows. `analyser` turns a file into an Analyse without changing
 * the base; `importer` takes that Analyse, and refuses it while an ambiguous number waits for
 * `points_de_milliers`. Each row is then created as a new record or taken over under its own id,
 * and the first stocks of new articles follow within the same Ensemble.
 */
#include "services/donnees/transfert_tables.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/ensemble.h"
#include "modules/modeles.h"
#include "modules/stock_model.h"
#include "services/articles/nouvelles_fiches.h"
#include "services/donnees/fichier_tabule.h"
#include "services/droits/acte.h"
#include "services/droits/couts.h"
#include "services/droits/fiches.h"
#include "services/stock/depots.h"
#include "services/stock/flux_stock.h"
#include "services/stock/mouvements_service.h"
#include "services/tarification/tarifs_service.h"
#include "services/tarification/taxes_service.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <map>

namespace transfert_tables {

namespace {

/// What a party owes is worked out from its documents: this column says nothing of it.
constexpr std::string_view ENCOURS = "encours_actuel";

/// What people type on sheets.
constexpr std::string_view IMPORTABLES[] = {"articles",
                                            "articles_composes",
                                            "categories_comptables",
                                            "categories_depenses",
                                            "categories_tiers",
                                            "clients",
                                            "conditionnements",
                                            "conditionnements_articles",
                                            "conditions_reglement",
                                            "departements",
                                            "depots",
                                            "emplacements_depot",
                                            "employes",
                                            "employes_profils",
                                            "employes_rubriques_paie",
                                            "familles_articles",
                                            "fournisseurs",
                                            "modes_paiement",
                                            "plan_comptable",
                                            "postes",
                                            "prix_durees_abonnements",
                                            "profils",
                                            "promotions",
                                            "promotions_articles",
                                            "promotions_familles",
                                            "remises_clients_articles",
                                            "remises_clients_familles",
                                            "rubriques_paie",
                                            "tarifs",
                                            "tarifs_articles",
                                            "tarifs_clients",
                                            "taxes_articles",
                                            "taxes_familles",
                                            "types_tarifs",
                                            "types_taxes",
                                            "unites_mesure"};
// `colonnes` leaves these out of its list and counts them together with those that the user may
// not see.
constexpr std::string_view MASQUEES[] = {"date_creation", "date_modification", ENCOURS};

/// Spreadsheets fill it up with empty columns.
void lire_table(Analyse& a, std::string ligne) {
    // Without a tab, find gives npos and the minimum keeps the whole line. "Articles" followed by
    // three tabs becomes "articles".
    ligne.resize(std::min(ligne.find('\t'), ligne.size()));
    const auto barre = ligne.find('|');
    a.table = minuscules(rogner(ligne.substr(0, barre)));
    if (barre == ligne.npos) return;
    const std::string filtre = ligne.substr(barre + 1);
    if (const auto egal = filtre.find('='); egal != filtre.npos) {
        a.filtre_colonne = minuscules(rogner(filtre.substr(0, egal)));
        // "tarifs_articles|code_tarif=T1" gives the table tarifs_articles, the column code_tarif
        // and the value "T1". The value keeps its case and its blanks, unlike the two names.
        // Without an equals sign the filter is dropped.
        a.filtre_valeur = filtre.substr(egal + 1);
    }
}

// Fills `colonnes` and `types` side by side: types[i] describes colonnes[i], and `valeur` and
// `apercu` count on it. Names are compared in lower case, as tables_base gives them.
void lire_colonnes(DatabaseWorker& db, Analyse& a, const std::string& ligne) {
    for (const auto& nom : decouper(ligne, "\t")) a.colonnes.push_back(minuscules(rogner(nom)));
    while (!a.colonnes.empty() && a.colonnes.back().empty()) a.colonnes.pop_back();
    if (a.colonnes.empty()) throw ErreurMetier(tr("Ligne 2 vide — les noms de colonnes sont manquants."));
    const auto connues = tables_base::colonnes(db, a.table);
    std::set<std::string> vues;
    std::vector<std::string> inconnues;
    for (const auto& nom : a.colonnes) {
        if (nom.empty()) throw ErreurMetier(tr("Ligne 2 : un nom de colonne manque entre deux autres."));
        if (!vues.insert(nom).second) throw ErreurMetier(tr("Ligne 2 : la colonne « {nom} » vient deux fois.", {{"nom", nom}}));
        if (const auto connue = std::ranges::find(connues, nom, &tables_base::Colonne::nom); connue != connues.end())
            a.types.push_back(*connue);
        else
            inconnues.push_back(nom);
    }
    if (!a.filtre_colonne.empty() && !vues.contains(a.filtre_colonne)) {
        if (const auto connue = std::ranges::find(connues, a.filtre_colonne, &tables_base::Colonne::nom);
            connue == connues.end()) {
            inconnues.push_back(a.filtre_colonne);
        } else if (!a.filtre_valeur.empty()) {
            a.colonnes.push_back(a.filtre_colonne);
            a.types.push_back(*connue);
        }
    }
    // An unknown name went into `colonnes` but not into `types`, so the two are out of step from
    // there on: nothing may use them unless this list is empty.
    if (inconnues.empty()) return;
    std::vector<std::string> admises;
    for (const auto& colonne : connues) admises.push_back(colonne.nom);
    throw ErreurMetier(tr("Colonne(s) inconnue(s) dans « {table} » :\n  {noms}\nVérifiez que le fichier provient de cette "
                          "version de la base.",
                          {{"table", a.table}, {"noms", joindre(inconnues, ", ")}}) +
                       "\n" + tr("Les titres de cette table : {noms}.", {{"noms", joindre(admises, ", ")}}));
}

// The pointer is followed without a test, so each table of IMPORTABLES needs a model, and
// `exiger_importable` has to come before any call.
const ModelDef& modele(const Analyse& a) {
    return *modeles::par_table(a.table);
}

/// "25.000" is twenty-five thousand for a shop, and 25 for a program.
bool est_ambigu(const std::string& texte) {
    const auto milliers = affichage::lire_montant(texte), decimal = lire_saisie(texte);
    // Both readings must succeed and differ. "1500" is the same number in either, and a text that
    // only one of them accepts leaves no choice.
    return milliers && decimal && *milliers != *decimal;
}

/// The first number of a file that may be read in two ways. In what `exporter` wrote, each one with decimals has its point, and
/// none ends with a zero that it doesn't need: nothing is asked there.
std::string chercher_ambigu(const Analyse& a) {
    // `exporte` stays true as long as each number could have come from `exporter`; `certain`
    // becomes true with the first one that has a single reading. Both are needed to ask nothing: a
    // file whose only number is "1.125" could be an export as well as a sheet, so the question is
    // put, while a "12" beside it settles the matter.
    std::string ambigu;
    bool exporte = true, certain = false;
    for (std::size_t c = 0; c < a.colonnes.size(); ++c) {
        const auto* colonne = modele(a).colonne(a.colonnes[c]);
        if (!colonne || !colonne->est_nombre()) continue;
        for (const auto& ligne : a.lignes) {
            const std::string& texte = ligne[c];
            if (texte.empty()) continue;
            const auto lu = lire_reel(texte);
            exporte = exporte && lu && (colonne->sorte != Sorte::NOMBRE || fichier_tabule::ecrire(*lu) == texte);
            const bool douteux = est_ambigu(texte);
            certain = certain || !douteux;
            if (douteux && ambigu.empty()) ambigu = texte;
        }
    }
    return exporte && certain ? "" : ambigu;
}

/// "6,00123E+12": what a spreadsheet leaves of a barcode or a telephone number.
bool est_abregee(std::string_view texte) {
    // In "6,00123E+12" the mark is at 7, which is also the first character that is no digit, comma
    // or point, and only digits follow from 9 on. "REFE+12" is left alone, since its first letter
    // comes before the mark.
    const std::size_t exposant = texte.find("E+");
    return exposant != texte.npos && exposant > 0 && texte.size() > exposant + 2 &&
           texte.find_first_not_of("0123456789,.") == exposant &&
           texte.find_first_not_of("0123456789", exposant + 2) == texte.npos;
}

/// The value of a cell. A number may be written as people write it: "1 500,50". Nothing where the column has its default.
std::optional<Value> valeur(const Analyse& a, std::size_t c, const std::string& texte) {
    const auto& type = a.types[c];
    // An empty cell has three outcomes: an empty value where the column may be null, nothing at
    // all for a required number, so that the row doesn't name the column, and "" for a required
    // text.
    if (texte.empty())
        return !type.obligatoire ? std::optional<Value>(Value()) : type.nombre ? std::nullopt : std::optional<Value>("");
    if (!type.nombre) {
        if (est_abregee(texte))
            throw ErreurMetier(tr(
                "Le tableur a abrégé une suite de chiffres en « {valeur} » ({colonne}). Donnez le format Texte à cette colonne, "
                "et retapez-la.",
                {{"valeur", texte}, {"colonne", modele(a).titre(type.nom)}}));
        return texte;
    }
    // The order of the readings decides. "25.000" is 25 by `lire_reel` as long as
    // `points_de_milliers` is unset or false; when it is true that reading is skipped and
    // `lire_montant` below makes it 25000.
    if (const auto entier = lire_entier(texte)) return *entier;
    if (!a.points_de_milliers.value_or(false))
        if (const auto reel = lire_reel(texte)) return *reel;
    // What gets here was not taken by `lire_reel`, or its points are for thousands. If two
    // readings still differ, the decimal one wins unless the user has said otherwise.
    const bool decimal = est_ambigu(texte) && !a.points_de_milliers.value_or(false);
    if (const auto lu = decimal ? lire_saisie(texte) : affichage::lire_montant(texte)) return *lu;
    throw ErreurMetier(
        tr("« {valeur} » n'est pas un nombre ({colonne}).", {{"valeur", texte}, {"colonne", modele(a).titre(type.nom)}}));
}

// A text that is no number counts as 0, so the checks made before the import let it pass; `valeur`
// refuses it later, with the name of its column.
double montant(const std::string& texte) {
    return affichage::lire_montant(texte).value_or(0);
}

// Gives colonnes.size() for a column that the file doesn't have: compare before using it as an
// index.
std::size_t place(const Analyse& a, std::string_view colonne) {
    return static_cast<std::size_t>(std::ranges::find(a.colonnes, colonne) - a.colonnes.begin());
}

/// Whoever types debts there would think them entered.
void refuser_dettes(const Analyse& a) {
    // Empty cells and zeros are accepted, so a sheet may keep the column as long as it states no
    // debt.
    const std::size_t encours = place(a, ENCOURS);
    if (encours < a.colonnes.size() && std::ranges::any_of(a.lignes, [&](const auto& l) { return montant(l[encours]) != 0; }))
        throw ErreurMetier(tr(
            "« {colonne} » ne s'importe pas : le logiciel le calcule à partir des factures. Videz cette colonne, puis saisissez "
            "une facture pour chaque dette : « Reprendre ce que vous aviez déjà », page 1.1 du manuel.",
            {{"colonne", ENCOURS}}));
}

/// The moments and dates of a table as the base holds them: people write 15/03/2026, or 15.03.26.
void dater(const ModelDef& def, Row& row) {
    // Only texts with a date separator that `Date::lire` doesn't already accept are rewritten. One
    // that `lire_date_saisie` can't read either stays as typed.
    for (const auto& colonne : def.colonnes) {
        if (colonne.sorte != Sorte::DATE && colonne.sorte != Sorte::INSTANT) continue;
        const std::string texte = row.texte(colonne.nom);
        if (texte.find_first_of("/.-") == texte.npos || Date::lire(texte)) continue;
        // For "15/03/2026 08:30" this is 10: the date before it is rewritten, and " 08:30" is put
        // back behind it for an INSTANT but dropped for a DATE. Without a blank the whole text is
        // the date.
        const auto blanc = std::min(texte.find(' '), texte.size());
        if (const auto date = lire_date_saisie(std::string_view(texte).substr(0, blanc)))
            row.mettre(colonne.nom, date->texte() + (colonne.sorte == Sorte::INSTANT ? texte.substr(blanc) : ""));
    }
}

/// A row of the file as the base takes it.
Row lire_ligne(const Analyse& a, const std::vector<std::string>& ligne) {
    // A cell for which `valeur` gives nothing leaves its column out of the row. Dates come last,
    // since `dater` works on the finished row.
    Row row;
    for (std::size_t c = 0; c < ligne.size(); ++c)
        if (auto lue = valeur(a, c, ligne[c])) row.mettre(a.colonnes[c], std::move(*lue));
    dater(modele(a), row);
    return row;
}

/// Saves what somebody typed as a new sheet would be. Gives the record.
Row creer(DatabaseWorker& db, const ModelDef& def, const Row& row) {
    // A refused save is thrown rather than returned, so that `ecrire_lignes` handles it like any
    // other refusal of the row.
    BaseModel fiche(db, def, nouvelles_fiches::completer(db, def.table, row));
    if (!fiche.save()) throw fiche.erreur();
    return fiche.valeurs();
}

/// Under its own key, with what it had in the base that it comes from.
Row reprendre(DatabaseWorker& db, const ModelDef& def, Row row) {
    // The model checks a copy without its key, while the row itself keeps the key for the insert.
    // `save` isn't used here: the row goes straight to the base once it is found valid.
    Row nouvelle = row;
    nouvelle.retirer(def.pk);
    BaseModel fiche(db, def, nouvelle);
    if (!fiche.validate()) throw fiche.erreur();
    // What the model holds after its check only fills the fields that the file left empty; a value
    // from the file is never replaced.
    for (const auto& colonne : def.colonnes)
        if (row.est_vide(colonne.nom) && !fiche[colonne.nom].est_vide()) row.mettre(colonne.nom, fiche[colonne.nom]);
    db.insert(def.table, row);
    return row;
}

/// Without the words of the engine, where there are others.
std::string motif(const ErreurBase& e, const ModelDef& def) {
    // This case has to stay before the general DOUBLON, which would hide it. Models are compared
    // by address here and below, so `modeles::par_table` must give these very objects and no
    // copies.
    if (e.genre == ErreurBase::DOUBLON && &def == &TARIFS_ARTICLES)
        return tr("Cet article a déjà un prix dans ce tarif : de nouveaux prix viennent dans un nouveau tarif.");
    if (e.genre == ErreurBase::DOUBLON) return tr("Ce code est déjà utilisé par un autre enregistrement.");
    if (e.genre == ErreurBase::REFERENCE) return tr("Elle désigne un enregistrement qui n'existe pas dans cette base.");
    if (e.genre == ErreurBase::AUTRE) return tr("La base de données refuse cette ligne ({raison}).", {{"raison", e.what()}});
    return e.what();
}

/// Whether this row alone was refused: a full disk, or another station that was quicker, ends the block.
bool laisse_les_autres(DatabaseWorker& db, const ErreurBase& e) {
    // These three kinds end the block without further question. For the others `exiger_bloc` is
    // asked, and its throw is taken as a no.
    if (e.genre == ErreurBase::CONNEXION || e.genre == ErreurBase::INCERTAINE || e.genre == ErreurBase::OCCUPEE) return false;
    try {
        db.exiger_bloc();
        return true;
    } catch (const ErreurBase&) {
        return false;
    }
}

/// What the next record typed gets as its key, on an engine that doesn't look at the rows. Before they come in: whoever is cut
/// leaves a gap, not a key that is taken.
void avancer_cle(DatabaseWorker& db, const Analyse& a) {
    // The greater of the last key in the base and the last one in the file counts: with 40 in the
    // base and 57 in the file, the next record gets 58. An id that is no whole number counts as 0.
    // `colonne_id` must be set before the call.
    std::int64_t derniere = db.fetch_scalar("SELECT MAX(id) FROM " + a.table).entier();
    for (const auto& ligne : a.lignes) derniere = std::max(derniere, lire_entier(ligne[*a.colonne_id]).value_or(0));
    db.execute("ALTER TABLE " + a.table + " ALTER COLUMN id RESTART WITH " + std::to_string(derniere + 1));
}

void entrer_stocks(DatabaseWorker& db, const std::vector<Row>& articles, Bilan& bilan) {
    constexpr std::size_t ENSEMBLE = 250;
    const mouvements_service::Precisions precisions = {.motif = tr("Stock initial"),
                                                       .operateur_code = rbac().user().texte("employe_code")};
    std::vector<mouvements_service::Entree> entrees;
    const auto entrer = [&] {
        // A whole set is tried at once. If it is refused, its entries are tried again one by one,
        // so that only the bad ones end up in `sans_stock`. This needs a refused `creer_entrees`
        // to leave nothing behind, or stock would come in twice.
        try {
            if (!entrees.empty()) mouvements_service::creer_entrees(db, entrees, precisions);
            bilan.stocks += entrees.size();
        } catch (const ErreurMetier&) {  // one of them: the others come in all the same
            for (const auto& entree : entrees) try {
                    mouvements_service::creer_entree(db, entree, precisions);
                    ++bilan.stocks;
                } catch (const ErreurMetier& e) {
                    bilan.sans_stock.push_back(tr_valeur(entree.article_code, e.what()));
                }
        }
        entrees.clear();
    };
    // The usual depot is asked for once, and not at all without articles. It serves those that
    // name no depot of their own.
    const std::string habituel = articles.empty() ? "" : depots::habituel(db);
    for (const Row& article : articles) {
        const std::string code = article.texte("code");
        if (article.vrai("gere_lots"))
            bilan.sans_stock.push_back(tr_valeur(code, tr("suivi par lots, faites une entrée de stock avec le numéro du lot.")));
        else if (article.entier("suivi_stock", 1) == 0)
            bilan.sans_stock.push_back(tr_valeur(code, tr("Cet article n'a pas de stock.")));
        else
            entrees.push_back({.article_code = code,
                               .depot_code = article.texte("depot_defaut_code", habituel),
                               .quantite = article.reel("stock_initial")});
        // 600 articles go in as 250, 250 and 100: the call after the loop takes the rest, and does
        // nothing when there is none. An article that was put aside adds no entry.
        if (entrees.size() == ENSEMBLE) entrer();
    }
    entrer();
}

/// What the client pays for an article that came in with its price; empty for another record.
std::string dire_le_prix(DatabaseWorker& db, const ModelDef& def, const Row& creee) {
    // The condition below reads as two cases: a row of TARIFS_ARTICLES needs one of its two
    // prices, and any other record has to be an article with a price before tax.
    const bool tarif = &def == &TARIFS_ARTICLES;
    if (tarif ? creee.reel("prix_ht") + creee.reel("prix_ttc") <= 0 : &def != &ARTICLES || creee.reel("prix_vente_ht") <= 0)
        return {};
    const std::string code = creee.texte(tarif ? "code_article" : "code");
    // Read again from the base because a row of TARIFS_ARTICLES only points to its article, while
    // the sentence needs the designation and the article's own price.
    const Row article = db.fetch_one("SELECT designation, prix_vente_ht FROM articles WHERE code = ?", {code}).value_or(Row());
    taxes_service::TaxeResolver taxes(db, Sens::VENTE);
    const double coefficient = taxes_service::coefficient_ttc(taxes.taxes_pour(code));
    const double ttc = tarifs_service::prix_vente(db, code, {article.reel("prix_vente_ht"), coefficient}).ttc(coefficient);
    return ttc <= 0 ? ""
                    : tr("« {designation} » : le client paie {montant}.",
                         {{"designation", article["designation"]}, {"montant", affichage::argent(Devise(db).arrondir(ttc))}});
}

/// Its rows, in one part: all of them, or those that follow the rules. Gives the articles whose first stock is to come in.
std::vector<Row> ecrire_lignes(DatabaseWorker& db, const Analyse& a, bool ignorer, Bilan& bilan) {
    const ModelDef& def = modele(a);
    std::vector<Row> stocks;
    // One block holds all the rows. Without `ignorer` the first refusal leaves it by an exception;
    // with it, refusals are collected in `bilan.erreurs` and the loop goes on.
    db.bloc([&] {
        for (std::size_t i = 0; i < a.lignes.size(); ++i) {
            const auto& ligne = a.lignes[i];
            // A record that the base already has is counted and left as it is: an import adds, it
            // doesn't update.
            if (a.est_connue(ligne)) {
                ++bilan.connues;
                continue;
            }
            std::string refus;
            try {
                const Row row = lire_ligne(a, ligne);
                // The id decides: an empty one means something typed by hand, which gets its
                // missing fields and a new key; a filled one means a record from a base, which
                // keeps its key.
                Row creee = row.est_vide("id") ? creer(db, def, row) : reprendre(db, def, row);
                if (&def == &CLIENTS && !creee.est_vide("code_type_tarif"))
                    tarifs_service::ranger_client(db, creee["code"].vue());
                if (&def == &TARIFS_ARTICLES)
                    tarifs_service::suivre_prix(db, creee["code_tarif"].vue(), creee["code_article"].vue());
                // Only the first sentence that isn't empty is kept, as one example for the whole
                // file. Later rows don't work out their price.
                if (bilan.prix.empty()) bilan.prix = dire_le_prix(db, def, creee);
                if (&def == &ARTICLES && creee.reel("stock_initial") < 0)
                    bilan.sans_stock.push_back(
                        tr_valeur(creee.texte("code"),
                                  tr("son stock est négatif dans le fichier. Comptez-le, puis faites un inventaire.")));
                // Only an article without an id in the file gets a stock entry. One with an id is
                // named in `sans_stock` instead, and a stock of zero gives neither. The entries
                // wait in `stocks` until all the rows are written.
                if (&def == &ARTICLES && creee.reel("stock_initial") > 0) {
                    if (row.est_vide("id"))
                        stocks.push_back(std::move(creee));
                    else
                        bilan.sans_stock.push_back(
                            tr_valeur(creee.texte("code"),
                                      tr("sa colonne « id » est remplie, comme celle d'un article d'une autre base.")));
                }
                ++bilan.inserees;
                continue;
            } catch (const ErreurBase& e) {
                // Even with `ignorer` such an error goes up as it is, because no further row could
                // be written in this block.
                if (!laisse_les_autres(db, e)) throw;
                refus = motif(e, def);
            } catch (const ErreurMetier& e) {
                refus = e.what();
            }
            // The message uses `places`, not i: blank lines were skipped, so the index of a row
            // isn't its line in the file.
            if (!ignorer)
                throw ErreurMetier(
                    tr("Erreur à la ligne {i} :\n{row_err}\n\nActivez « Ignorer les lignes en erreur » pour "
                       "continuer malgré les erreurs.",
                       {{"i", a.places[i]}, {"row_err", refus}}));
            // Without an id column the first cell of the row serves as its reference.
            const std::string& ref = ligne[a.colonne_id.value_or(0)];
            bilan.erreurs.push_back(tr("Ligne {i} (ref={ref}) : {erreur}",
                                       {{"i", a.places[i]}, {"ref", ref.empty() ? "—" : ref}, {"erreur", refus}}));
        }
    });
    return stocks;
}

}  // namespace

/// A table of people goes out whole, or not at all: a list to choose somebody from is no copy of it.
static bool peut_sortir(const std::string& table) {
    // A table without a model is judged by `peut_lister` alone. With one, a single PERSONNEL
    // column hidden from this user is enough to keep the whole table in.
    const ModelDef* def = modeles::par_table(table);
    return fiches::peut_lister(table) && (!def || std::ranges::none_of(def->colonnes, [&](const ColonneDef& c) {
               return c.reserve == Reserve::PERSONNEL && est_cachee(*def, c.nom);
           }));
}

std::vector<std::string> tables(DatabaseWorker& db) {
    auto toutes = tables_base::tables(db);
    std::erase_if(toutes, [](const std::string& table) { return !peut_sortir(table); });
    return toutes;
}

std::pair<std::vector<std::string>, std::size_t> colonnes(DatabaseWorker& db, std::string_view table) {
    std::vector<std::string> noms;
    for (const auto& colonne : tables_base::colonnes(db, table)) noms.push_back(colonne.nom);
    // The number removed covers both reasons, MASQUEES and the rights of the user, without telling
    // them apart.
    const std::size_t masquees = std::erase_if(
        noms, [&](const std::string& nom) { return std::ranges::count(MASQUEES, nom) > 0 || est_cachee(table, nom); });
    return {noms, masquees};
}

// The comparison is exact and the catalogue gives lower case, so the name must already be in lower
// case, as `lire_table` makes it.
static void exiger_connue(DatabaseWorker& db, const std::string& table) {
    if (std::ranges::count(tables_base::tables(db), table) == 0)
        throw ErreurMetier(
            tr("Table « {table} » non reconnue dans la base de données.\nVérifiez que le fichier provient de cette "
               "base.",
               {{"table", table}}) +
            "\n" +
            tr("Une liste à vous ? Écrivez « articles » seul sur la première ligne, et les titres du modèle sur la deuxième."));
}

// The table is looked for before IMPORTABLES is, so that a misspelt name is reported as unknown
// and not as one that the program keeps for itself. `importer` holds the Acte until it ends;
// `analyser` drops it at once.
static Acte exiger_importable(DatabaseWorker& db, const std::string& table) {
    rbac().exiger("import_donnees", "LIST", tr("Vous n'avez pas le droit d'importer des données."));
    exiger_connue(db, table);
    if (std::ranges::count(IMPORTABLES, table) == 0)
        throw ErreurMetier(
            tr("« {table} » ne s'importe pas : le logiciel tient lui-même ces données, à mesure que vous "
               "travaillez.\nSaisissez-les dans leur écran.",
               {{"table", table}}));
    return Acte(table, "CREATE",
                tr("Vous n'avez pas le droit de créer des fiches dans « {table} », ni donc d'en importer.", {{"table", table}}));
}

std::int64_t exporter(DatabaseWorker& db, const std::string& table, const std::vector<std::string>& colonnes,
                      const std::filesystem::path& vers) {
    rbac().exiger("export_donnees", "LIST", tr("Vous n'avez pas le droit d'exporter des données."));
    exiger_connue(db, table);
    if (!peut_sortir(table))
        throw DroitRefuse(tr("Vous n'avez pas le droit de consulter « {table} », ni donc de l'exporter.", {{"table", table}}));
    const auto cachee = [&](const std::string& colonne) { return est_cachee(table, colonne); };
    if (std::ranges::any_of(colonnes, cachee)) throw DroitRefuse(tr("Vous n'avez pas le droit de voir toutes ces colonnes."));
    // The limits add up: those of the user on the table first, then those of his depots for the
    // two tables of stock.
    auto permises = limiter_aux_permis(table);
    if (table == "mouvements_stock") {  // its screens show those of his depots
        const auto siens = stock_model::recherche({.depots_permis = flux_stock::depots_permis(db)});
        if (!siens.condition.empty()) permises.et(siens.condition, siens.valeurs);
    }
    // The leading '' keeps the SQL valid for any number of depots: two give IN ('', ?, ?), and
    // none gives IN (''), where an empty list would be a syntax error. Without a limit on depots
    // no condition is added.
    if (table == "stocks")
        if (const auto siens = flux_stock::depots_permis(db))
            permises.et("depot_code IN (''" + remplacer(std::string(siens->size(), '?'), "?", ", ?") + ")",
                        Params(siens->begin(), siens->end()));
    // The whole text is built in memory and written after the last row, so a query that fails
    // halfway leaves no partial file.
    std::string texte = table + "\n" + joindre(colonnes, "\t") + "\n";
    std::int64_t n = 0;
    const std::string condition = permises.condition.empty() ? "" : " WHERE " + permises.condition;
    db.parcourir("SELECT " + joindre(colonnes, ", ") + " FROM " + table + condition, permises.valeurs, [&](const Row& ligne) {
        for (std::size_t i = 0; i < ligne.size(); ++i)
            texte.append(i ? "\t" : "").append(fichier_tabule::ecrire(ligne.valeur(i)));
        texte += '\n';
        return ++n > 0;
    });
    fichiers::ecrire(vers, texte);
    action("Export de la table %s : %s ligne(s) vers %s", {table, n, fichiers::en_texte(vers)});
    return n;
}

std::size_t Analyse::nb_sans_stock() const {
    // Counts ahead of the import the articles that `ecrire_lignes` will put aside for their filled
    // id: new ones whose stock is above zero. Without an id column or a stock column there can be
    // none.
    const std::size_t stock = place(*this, "stock_initial");
    if (table != "articles" || !colonne_id || stock == colonnes.size()) return 0;
    return static_cast<std::size_t>(std::ranges::count_if(lignes, [&](const auto& ligne) {
        return !ligne[*colonne_id].empty() && !est_connue(ligne) && montant(ligne[stock]) > 0;
    }));
}

std::size_t Analyse::nb_connues() const {
    return static_cast<std::size_t>(std::ranges::count_if(lignes, [&](const auto& ligne) { return est_connue(ligne); }));
}

Analyse analyser(DatabaseWorker& db, const std::filesystem::path& fichier) {
    const auto lignes = fichier_tabule::lire(fichier);
    if (lignes.size() < 2)
        throw ErreurMetier(tr("Fichier invalide — au moins 2 lignes requises (identifiant de table + noms de colonnes)."));
    Analyse a;
    lire_table(a, lignes[0].texte);
    // Must come before the columns are read: they are looked up in this table, and `modele` later
    // relies on its being importable.
    std::ignore = exiger_importable(db, a.table);
    lire_colonnes(db, a, lignes[1].texte);
    for (std::size_t i = 2; i < lignes.size(); ++i) {
        if (rogner(lignes[i].texte).empty()) continue;
        auto valeurs = decouper(lignes[i].texte, "\t");
        // A short row gets empty cells and a long one loses its surplus. From here on each row has
        // as many cells as `colonnes`, which is why the other functions index them without a test.
        valeurs.resize(a.colonnes.size());
        for (auto& valeur : valeurs) valeur = fichier_tabule::relire(std::move(valeur));
        // The value of the first line replaces whatever the cell holds. `lire_colonnes` has made
        // sure that the column is there.
        if (!a.filtre_valeur.empty()) valeurs[place(a, a.filtre_colonne)] = a.filtre_valeur;
        a.lignes.push_back(std::move(valeurs));
        a.places.push_back(lignes[i].place);
    }
    if (a.lignes.empty()) throw ErreurMetier(tr("Aucune donnée après l'en-tête."));
    refuser_dettes(a);
    if (const auto id = std::ranges::find(a.colonnes, "id"); id != a.colonnes.end()) {
        a.colonne_id = static_cast<std::size_t>(id - a.colonnes.begin());
        const std::size_t code = place(a, "code");
        std::map<std::string, std::string> codes;
        // The ids are kept as text, to be compared with the cells as they are written. The codes
        // are only read if the file has that column too.
        db.parcourir("SELECT id" + std::string(code < a.colonnes.size() ? ", code" : "") + " FROM " + a.table, {},
                     [&](const Row& ligne) {
                         a.ids.insert(ligne.texte("id"));
                         if (ligne.contient("code")) codes[ligne.texte("id")] = ligne.texte("code");
                         return true;
                     });
        // Counts the rows whose id belongs to something else here: id 12 is "A1" in the base and
        // "B7" in the file. Without a code column `codes` stays empty, so `ligne[code]` is never
        // reached with an index past the end.
        a.nb_autres = static_cast<std::size_t>(std::ranges::count_if(a.lignes, [&](const auto& ligne) {
            const auto stockee = codes.find(ligne[*a.colonne_id]);
            return stockee != codes.end() && stockee->second != ligne[code];
        }));
    }
    a.nombre_ambigu = chercher_ambigu(a);
    return a;
}

std::vector<std::string> apercu(const Analyse& a, std::size_t ligne) {
    constexpr int DECIMALES = 6;
    // Shows the row as the import would read it, with the current answer on points and thousands.
    // If one cell is refused the whole row is shown as it was typed. `ligne` must be below the
    // number of rows.
    try {
        const Row row = lire_ligne(a, a.lignes[ligne]);
        std::vector<std::string> lue;
        for (const auto& type : a.types)
            lue.push_back(type.nombre && row[type.nom].est_nombre() ? affichage::quantite(row.reel(type.nom), DECIMALES)
                                                                    : row.texte(type.nom));
        return lue;
    } catch (const ErreurMetier&) {
        return a.lignes[ligne];
    }
}

Bilan importer(DatabaseWorker& db, const Analyse& a, bool ignorer) {
    const Acte acte = exiger_importable(db, a.table);
    // False is an answer as good as true; only an unset one stops the import.
    if (!a.nombre_ambigu.empty() && !a.points_de_milliers)
        throw ErreurMetier(tr("Dites d'abord ce que « {nombre} » veut dire dans ce fichier.", {{"nombre", a.nombre_ambigu}}));
    // Done before the Ensemble below, not inside it, and only when the file brings its own ids.
    if (a.colonne_id && db.est_firebird()) avancer_cle(db, a);
    // Whoever is cut finds no article that waits for its stock.
    const Bilan bilan = Ensemble::ecrire(db, [&] {
        Bilan fait;
        // `ecrire_lignes` has to finish before `entrer_stocks` starts, since its result is the
        // argument: the articles exist when their stock comes in. Both add to the same `fait`.
        entrer_stocks(db, ecrire_lignes(db, a, ignorer, fait), fait);
        return fait;
    });
    action("Import dans la table %s : %s ligne(s) insérée(s), %s en erreur", {a.table, bilan.inserees, bilan.erreurs.size()});
    return bilan;
}

}  // namespace transfert_tables

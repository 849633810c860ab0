// Lists, counted and read as a question asks: see `listes.h`.

#include "services/assistant/outils_communs.h"

#include "base/textes.h"
#include "db/marques.h"
#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "services/assistant/listes.h"
#include "services/assistant/noms.h"
#include "services/documents/prix_document.h"
#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/rapports/mise_en_tableau.h"
#include "utils/affichage.h"
#include "utils/mois.h"

#include <cstring>

namespace assistant::outils {

using listes::Colonne;
using listes::Plan;

/// "montant TTC", behind a title.
static std::string en_suite(const char* titre) {
    // The first character is cut off by `premiers_caracteres`, and its length in bytes tells where
    // the rest begins, so an accented capital of several bytes isn't split. The rest keeps its
    // case: "Montant TTC" gives "montant TTC".
    const std::string texte = tr(titre);
    const std::string initiale(premiers_caracteres(texte, 1));
    return minuscules(initiale) + texte.substr(initiale.size());
}

// A null isn't told the same way everywhere: text, dates and margins get a dash, while other kinds
// are told as zero, because SQL gives NULL for a sum over no rows. The second call carries 0.0,
// which is no longer empty, so it goes one level deep.
static std::string dire(const Value& valeur, Donnee donnee) {
    if (valeur.est_vide() && (donnee == Donnee::TEXTE || donnee == Donnee::DATE || donnee == Donnee::MARGE)) return "—";
    if (valeur.est_vide()) return dire(Value(0.0), donnee);  // the sum of nothing
    // A month is kept as "2024-03"; the "-01" makes it a day that `Date::lire` can read. What
    // can't be read that way falls through to `affichage::valeur` at the end.
    if (donnee == Donnee::MOIS)
        if (const auto mois = Date::lire(valeur.texte() + "-01")) return libelle_mois(mois->annee, mois->mois);
    if (donnee == Donnee::DATE) return fmt_date(valeur.texte().substr(0, 10));
    if (donnee == Donnee::MONTANT || donnee == Donnee::COUT) return affichage::argent(valeur.reel());
    return affichage::valeur(valeur, donnee);
}

/// Of a field that stands alone.
static std::string ou_vide(const Value& valeur, const Colonne& colonne, bool champ = true) {
    // Unlike `dire`, which tells a missing amount as zero, a missing field is told as missing: in
    // the column's own words where it has some, otherwise as "non renseigné". With `champ` false,
    // numbers go back to `dire` and its zero, while text and dates keep these words.
    const bool texte = colonne.donnee == Donnee::TEXTE || colonne.donnee == Donnee::DATE;
    return !valeur.est_vide() || !(champ || texte) ? dire(valeur, colonne.donnee)
           : *colonne.vide                         ? tr(colonne.vide)
                                                   : tr("non renseigné");
}

/// By what a ranking goes, behind its title.
static std::string dire_l_ordre(const Colonne& rang, bool croissant) {
    // Alphabetical order isn't announced. The caller adds what comes back straight to its title,
    // so an empty string leaves that title as it was.
    if (rang.donnee == Donnee::TEXTE) return {};
    const bool date = rang.donnee == Donnee::DATE || rang.donnee == Donnee::MOIS;
    return ", " + tr(date ? (croissant ? a_traduire("par {colonne}, du plus ancien au plus récent")
                                       : a_traduire("par {colonne}, du plus récent au plus ancien"))
                          : (croissant ? a_traduire("par {colonne}, du plus petit au plus grand")
                                       : a_traduire("par {colonne}, du plus grand au plus petit")),
                     {{"colonne", en_suite(rang.titre)}});
}

/// How many days were told of, or months that are over, from `debut` to `dernier`.
static int duree(Donnee unite, const std::string& debut, const Date& dernier) {
    // Both ends count. In months, from 2024-11-15 to 2025-01-31 is 12 + 1 - 11 + 1 = 3; in days,
    // from the 1st to the 10th is 10. A start that can't be read, or that comes after `dernier`,
    // gives 0, and the caller divides by nothing under 2.
    const auto premier = Date::lire(debut.substr(0, 10));
    if (!premier || dernier < *premier) return 0;
    return unite == Donnee::MOIS ? (dernier.annee - premier->annee) * 12 + dernier.mois - premier->mois + 1
                                 : dernier - *premier + 1;
}

/// What a sum adds up.
static std::string d_une_ligne(const Colonne& somme) {
    // "SUM(x)" becomes "(x)": the opening parenthesis stays so that the closing one still has its
    // pair. The result is an expression of one row, which can stand in a WHERE or an ORDER BY
    // without a GROUP BY, where the sum itself could not.
    return remplacer(somme.sql, "SUM(", "(");
}

/// How far « 130 millions » may be from what was meant; 0 for « 51 688 », said to the last franc.
static double arrondi(int montant) {
    constexpr int ROND = 1000;
    constexpr double PRES = 0.05;
    // 130 000 000 is a whole number of thousands, so it may be off by 5 %, which is 6 500 000
    // either way. 51 688 leaves 688 over and gets 0, which `compter` reads as an exact amount.
    return montant % ROND ? 0 : montant * PRES;
}

/// Sums, of which a mean makes sense.
static std::vector<const Colonne*> colonnes_sommees(std::vector<const Colonne*> colonnes) {
    // The test is made on the SQL text. "SUM(a) / SUM(b)" also starts with "SUM(" and ends with
    // ")", which is why rates are ruled out as well. A COUNT(DISTINCT …) goes out too, since
    // distinct counts can't be added up from one day to the next. `compter` also calls this with a
    // single column, to ask whether it is such a sum.
    std::erase_if(colonnes, [](const Colonne* c) {
        return !(c->sql.starts_with("SUM(") && c->sql.ends_with(")") && !c->est_un_taux()) && c->sql != "COUNT(*)";
    });
    return colonnes;
}

/// One form for « en CDD » and « en CDI »: what stands between quotes is a value.
static std::string en_parametres(const std::string& sql, Params& valeurs) {
    // Cutting at the quotes leaves what was quoted at the odd places. "x = 'CDD'" gives "x = ?"
    // and the value CDD, and "x = 'CDI'" gives the same form with another value, which is how
    // `compter` knows that two filters speak of one thing. Values are added behind those already
    // there, in the order of their marks. A quote doubled inside a value would be taken for an end
    // and a start, so these conditions must not hold one.
    const auto morceaux = decouper(sql, "'");
    std::string forme;
    for (std::size_t i = 0; i < morceaux.size(); ++i)
        if (i % 2) {
            valeurs.emplace_back(morceaux[i]);
            forme += "?";
        } else {
            forme += morceaux[i];
        }
    return forme;
}

static std::string des_depots_permis(DatabaseWorker& db, const listes::Liste& l, Params& valeurs) {
    // Nothing is added where the user isn't restricted, or where the list has no depot column to
    // restrict by; `compter` refuses some of those lists before it gets here. The values go in at
    // the end, so the text returned must also be put behind the conditions already there.
    const auto permis = depots_autorises(db);
    if (!permis || l.depot.empty()) return {};
    valeurs.insert(valeurs.end(), permis->begin(), permis->end());
    return " AND " + l.depot + " IN (" + marques(permis->size()) + ")";
}

/// Reads rows as they stood on an evening, which it puts among the values of a query wherever this says `SOIR`.
struct Lecteur {
    // With an empty `soir`, queries go through as they are, for rows read as they stand today.
    DatabaseWorker& db;
    std::string soir;

    // Text and values are taken by copy because `poser` changes both, while `compter` uses the
    // same ones again for several reads. Its queries go through here and not straight to the
    // database, or the marker would reach SQL as it stands.
    std::vector<Row> fetch_all(std::string sql, Params valeurs, Page page = {}) const {
        poser(sql, valeurs);
        return db.fetch_all(sql, valeurs, page);
    }
    std::optional<Row> fetch_one(std::string sql, Params valeurs) const {
        poser(sql, valeurs);
        return db.fetch_one(sql, valeurs);
    }
    Value fetch_scalar(std::string sql, Params valeurs) const {
        poser(sql, valeurs);
        return db.fetch_scalar(sql, valeurs);
    }

private:
    // Values are matched to marks by position, so the evening must go in at the right rank. `rang`
    // counts the question marks passed so far. In "a = ? AND d <= SOIR AND b = ?" with the values
    // 1 and 2, the marker is met at rank 1 and the values become 1, the evening, 2. The new mark
    // is then counted in its turn, so a second marker falls right as well.
    void poser(std::string& sql, Params& valeurs) const {
        std::size_t rang = 0;
        for (std::size_t i = 0; !soir.empty() && i < sql.size(); ++i) {
            if (sql.compare(i, std::strlen(listes::SOIR), listes::SOIR) == 0) {
                sql.replace(i, std::strlen(listes::SOIR), "?");
                valeurs.insert(valeurs.begin() + static_cast<std::ptrdiff_t>(rang), Value(soir));
            }
            rang += sql[i] == '?';
        }
    }
};

/// What a share is of: whatever was chosen among it.
static double le_tout(const Appel& a, const Lecteur& lecteur, const listes::Liste& l, const Plan& p,
                      documents_comptes::Table table, const Colonne& mesure) {
    // `table` is a copy, so what is added here doesn't reach the caller's. Its text must already
    // hold a WHERE, since conditions are joined on with AND. Names and texts of the question are
    // left out on purpose: they choose the part, and this is what it is a part of.
    if (!l.compte.empty()) table.sql += " AND " + l.compte;
    if (!a.demande.noms.empty() || !a.demande.textes.empty() || p.axe)  // « la part du Nord dans les pertes » is one of them
        for (const listes::Filtre* f : p.filtres)
            table.sql += " AND (" + en_parametres(remplacer(f->sql, "{jour}", a.jour.texte()), table.valeurs) + ")";
    // The whole is cut down to the permitted depots as the part is; otherwise the two would not be
    // measured over the same stock and sales, and the share would give away figures of other
    // depots.
    table.sql += des_depots_permis(a.db, l, table.valeurs);
    return lecteur.fetch_scalar("SELECT " + mesure.sql + " FROM " + table.sql, table.valeurs).reel();
}

/// What a client pays, of prices that are kept without taxes. `code` is that of the article.
static void ajouter_les_taxes(const Appel& a, std::vector<Row>& rows, const std::string& prix, Plan::Ordre ordre) {
    // Rows are changed in place and must have a "code" column. The database sorted them by the
    // price without taxes, and articles may have different coefficients: 1 000 at 1.18 comes to 1
    // 180 and passes 1 100 at 1.00. They are therefore sorted again, with ties left as they were.
    // Under another order, they keep their places.
    PrixDocument taxes(a.db, Sens::VENTE, {"", false}, a.jour.texte());
    const Devise devise(a.db);
    for (Row& row : rows) row.mettre(prix, devise.arrondir(row.reel(prix) * taxes.coefficient_ttc(row.texte("code"))));
    const auto montant = [&](const Row& row) { return row.reel(prix); };
    if (ordre == Plan::PLUS) std::ranges::stable_sort(rows, std::greater(), montant);
    if (ordre == Plan::MOINS) std::ranges::stable_sort(rows, std::less(), montant);
}

/// « Impayées au 31 décembre », which is over, asks how they stood that evening.
static bool est_un_etat_passe(const Appel& a, const listes::Liste& l) {
    // States that later events can change, such as a payment or a delivery. Only a question that
    // chooses by one of these needs to be read as of an evening.
    static const std::set<std::string_view> CHANGENT = {"IMPAYE",         "PAYE",       "PARTIEL",  "RESTE",  "ECHU",
                                                        "NON_ECHU",       "BROUILLON",  "EN_COURS", "CREDIT", "PAS_UN_FRANC",
                                                        "NON_TRANSFORME", "REMBOURSER", "AVANCE"};
    // An "as of" date comes as a period that starts at `TOUJOURS` and ends before today. Dates are
    // compared as text, which works because year, month and day stand in that order. The plan is
    // used without a check, so the question must be one that this list can answer.
    const auto& periode = a.demande.periode;
    return periode && periode->debut == periodes::TOUJOURS.texte() && periode->fin < a.jour.texte() &&
           std::ranges::any_of(
               listes::planifier(l, a.demande)->filtres,
               [](const listes::Filtre* f) {
                   return std::ranges::any_of(f->mots, [](std::string_view mot) { return CHANGENT.contains(mot); });
               });
}

/// With `seulement`, how many rows are meant, and no more.
static Reponse compter(const Appel& a, std::int64_t* seulement = nullptr) {
    // The steps depend on each other: rights, the table to read, conditions gathered with their
    // values, then one of three answers: by axis, row by row, or totals. Both the list and its
    // plan must exist, since neither is checked here. The function calls itself to add details to
    // a total, or to see whether anything is left without the filters.
    const listes::Liste& actuelle = *listes::trouver(a.demande.champ);
    const bool alors = est_un_etat_passe(a, actuelle);
    const auto ancienne = alors ? std::optional(listes::telle_qu_alors(actuelle, a.demande.periode->fin)) : std::nullopt;
    // `l` may refer to `ancienne`, which therefore has to live as long as this function. The plan
    // below is made from `l` and holds pointers into it; some are later compared by address with
    // `l.mesures`, so a plan made from the other version of the list would not match.
    const listes::Liste& l = ancienne ? *ancienne : actuelle;
    const Lecteur lecteur{a.db, alors ? a.demande.periode->fin : ""};
    Plan p = listes::planifier(l, a.demande).value();
    const auto dit = [&](const char* mot) { return std::ranges::count(a.demande.mots, mot) > 0; };
    std::vector<Colonne> ttc;
    // Fields are replaced by pointers into this vector. The room is taken beforehand because a
    // vector that grows moves its elements, and the pointers already handed out would then lead
    // nowhere.
    ttc.reserve(p.champs.size());
    for (const Colonne*& champ : p.champs)
        if (*champ->ttc && champ != p.bornee && !dit("HT")) {  // « de moins de 1 000 » chooses by what is kept
            // The copy differs from the stored field by its title alone; its SQL still reads the
            // price without taxes. `montrer` knows it by `titre` being equal to `ttc`, and then
            // adds the taxes to the rows.
            champ = &ttc.emplace_back(*champ);
            ttc.back().titre = champ->ttc;
        }
    // A list may draw on several resources, and lacking the right to one of them is enough for a
    // refusal. This comes before any row is read.
    for (const Ressource droit : l.droits)
        if (!rbac().can(droit, "LIST")) return refuser();
    const auto est_un_cout = [](const Colonne* c) { return reserve(c->donnee) == Reserve::COUT; };
    // The first `l.dites` measures of a list are told even when nobody asked. A cost among them is
    // silently left out for those who may not see costs, whereas a cost that was asked for leads
    // to a refusal further down.
    std::vector<const Colonne*> mesures = p.mesures;
    for (std::size_t i = 0; i < l.dites && i < l.mesures.size(); ++i)
        if (!std::ranges::count(mesures, &l.mesures[i]) && (peut_voir_couts() || !est_un_cout(&l.mesures[i])))
            mesures.push_back(&l.mesures[i]);
    // Who may list employees doesn't read all of their sheet.
    const auto est_personnelle = [](const Colonne* c) {
        // A column is known by its name after "p." inside the SQL, so an expression built on a
        // hidden column is caught too. A longer name with the same beginning also matches, which
        // errs towards refusing.
        return std::ranges::any_of(EMPLOYES.colonnes, [&](const auto& colonne) {
            return c->sql.find("p." + std::string(colonne.nom)) != std::string::npos && est_cachee(EMPLOYES, colonne.nom);
        });
    };
    if (std::string_view(l.id) == "employes" &&
        (std::ranges::any_of(mesures, est_personnelle) || std::ranges::any_of(p.champs, est_personnelle) ||
         (p.axe && est_personnelle(p.axe))))
        return refuser();
    // A cost counts as asked for even when it is merely chosen by: a filter on cost would tell
    // something about it through the rows it keeps. The same flag tells `l.lire` whether costs are
    // needed.
    const bool couts = std::ranges::any_of(mesures, est_un_cout) || std::ranges::any_of(p.champs, est_un_cout) ||
                       std::ranges::any_of(p.filtres, [](const listes::Filtre* f) {
                           return f->sql.find(documents_comptes::COUT) != std::string::npos;
                       });
    if (couts && !peut_voir_couts()) return refuser();
    // These read stock through an expression that `des_depots_permis` can't narrow. A user with
    // restricted depots is refused, rather than given a total that takes in the others.
    const auto de_tous = [](const auto* c) { return c->sql.find(documents_comptes::STOCK) != std::string::npos; };
    if (depots_autorises(a.db) && ((l.module == Module::STOCK && l.depot.empty()) || std::ranges::any_of(mesures, de_tous) ||
                                   std::ranges::any_of(p.filtres, de_tous)))
        return refuser(tr("Cette consultation du stock global n'est pas disponible avec des dépôts restreints."));

    // The rows that are meant.
    // « Combien de clients aujourd'hui »: as they stand.
    const bool dans_le_temps = a.demande.periode && (l.en_periode || !l.jour.empty() || p.jour);
    // A list that knows no dates gets an empty period, and its title then names none.
    const auto periode = dans_le_temps ? *a.demande.periode : indicateurs::Periode{};
    // When the question speaks of another day than the list's usual one, the table is read without
    // a period and the condition on `p.jour` applies it instead. With both, a row would have to
    // fall within the period on both dates.
    auto table = l.lire(a.db, p.jour ? indicateurs::Periode{} : periode, couts);
    // Kept as it is before any condition or value is added: `personne` needs the rows of the
    // period, whatever else the question chose.
    const auto lus = table;
    // Some lists have words for holding nothing at all. The table is read again without a period,
    // and one row is enough to know, so an empty month isn't mistaken for a list that was never
    // used.
    if (*l.vide)
        if (const auto tous = l.lire(a.db, {}, false);
            lecteur.fetch_all("SELECT 1 AS x FROM " + tous.sql, tous.valeurs, {1, 0}).empty())
            return {.texte = tr(l.vide), .source = tr(l.titre), .rien = true};
    // It starts as a single space, so that conditions can follow the table's text; further down, a
    // lone space means that none was added. Text and values must grow together, as marks are
    // filled by position.
    documents_comptes::Condition c{" "};
    std::string quoi, titre_du_numero;
    if (p.jour) {
        c.dans(p.jour->sql, periode);
        if (!p.jour->dont.empty()) c.et(p.jour->dont);
        quoi = " (" + en_suite(p.jour->titre) + ")";
    }
    if (a.demande.depuis_jours) {
        // The day itself is left out: on 31 March, 30 days back is 1 March, and what dates from
        // before that day is kept. SUBSTR drops the hour, so that a time of day doesn't change the
        // comparison.
        const int jours = *a.demande.depuis_jours;
        c.et("SUBSTR(" + l.du_le + ", 1, 10) < ?", {a.jour.plus_jours(-jours).texte()});
        if (l.du_le == l.jour) {
            quoi = " " + tr("de plus de {n} jours", {{"n", jours}});
        } else {
            // A due date that isn't the list's own day must be found among its fields under the
            // same SQL, as the search isn't checked. Its `dont` comes with it, since a date that
            // has gone by matters only while the condition of that field holds.
            c.et(std::ranges::find(l.champs, l.du_le, &Colonne::sql)->dont);  // and still owed
            quoi = " " + tr("en retard de plus de {n} jours", {{"n", jours}});
        }
    }
    bool etat = !a.demande.numero.empty();
    // A number sets `etat`, so the list's usual condition on what counts is not added: a row asked
    // for by its number is found whatever its state. For accounts the number is a beginning: "41"
    // takes in 411000.
    if (etat) {
        if (l.de_comptes)
            c.et("SUBSTR(" + l.cle + ", 1, " + std::to_string(a.demande.numero.size()) + ") = ?", {a.demande.numero});
        else
            c.et(l.cle + " = ?", {a.demande.numero});
        titre_du_numero = " " + a.demande.numero;
    }
    std::vector<std::pair<std::string, Params>> filtres;  // « casse et vols » are either: two values of one thing
    for (const listes::Filtre* f : p.filtres) {
        Params valeurs;
        const std::string forme = en_parametres(remplacer(f->sql, "{jour}", a.jour.texte()), valeurs);
        // A group that already holds two values reads "x = ? OR x = ?", hence the second test.
        // Filters of one form are joined by OR, those of different forms by AND. With CDD then
        // CDI, the group ends up with two marks and the two values in that order.
        const auto meme = std::ranges::find_if(
            filtres, [&](const auto& autre) { return autre.first == forme || autre.first.starts_with(forme + " OR "); });
        if (meme != filtres.end()) {
            meme->first += " OR " + forme;
            std::ranges::move(valeurs, std::back_inserter(meme->second));
        } else {
            filtres.emplace_back(forme, std::move(valeurs));
        }
        // A state that was asked for takes the place of the list's usual condition on what counts.
        // Adding both could leave no row, as with drafts.
        etat |= f->genre == listes::Filtre::ETAT;
        if (!a.demande.depuis_jours || !std::ranges::count(f->mots, std::string_view("ECHU"))) quoi += " " + tr(f->titre);
    }
    // Nothing filled in may be kept as NULL or as an empty value: both are looked for, '' for text
    // and dates, 0 for numbers.
    for (const Colonne* manque : p.sans) {
        const bool texte = manque->donnee == Donnee::TEXTE || manque->donnee == Donnee::DATE;
        c.et("(" + manque->sql + " IS NULL OR " + manque->sql + (texte ? " = '')" : " = 0)"));
        quoi += " " + tr("sans {colonne}", {{"colonne", en_suite(manque->titre)}});
    }
    // The parentheses hold each group together: AND binds tighter than OR, so without them the
    // second value of a pair would escape the other conditions.
    for (auto& [forme, valeurs] : filtres) c.et("(" + forme + ")", std::move(valeurs));
    // What a list normally counts applies here, unless a state or a number was given, or a
    // document is looked for by its exact amount. In those cases the question says by itself which
    // rows it wants.
    if (!etat && !l.compte.empty() && !(p.borne == Plan::EGAL && l.du_montant))
        c.et(remplacer(l.compte, "{jour}", a.jour.texte()));
    std::vector<std::string> qui;
    // Codes of one column go into one IN, so two clients are either of them, while a client and an
    // article, in two columns, must both match.
    std::map<std::string, std::vector<std::string>> nommes;  // by column: two of a kind are told beside each other
    for (const Entite& e : a.demande.noms) {
        std::ranges::copy(codes_de(e), std::back_inserter(nommes[listes::colonne(l, a.demande, e)]));
        // For something that goes from one place to another, the name is put under both columns.
        // They then become two conditions, so both ends must be among the places named.
        if (e.type == l.vers && listes::entre_les_deux(l, a.demande))
            std::ranges::copy(codes_de(e), std::back_inserter(nommes[l.depuis]));
        qui.push_back(e.type == Entite::ARTICLE ? nommer(e) : e.libelle);
    }
    for (const auto& [colonne, codes] : nommes) {
        const std::string parmi = " IN (" + marques(codes.size()) + ")";
        Params valeurs(codes.begin(), codes.end());
        // The name may stand in either of two columns, so the codes are given twice, once for each
        // IN. A list that sets `ou_bien` must also have a depot column, or `at` throws.
        const bool ou = !l.ou_bien.empty() && colonne == l.noms.at(Entite::DEPOT);
        if (ou) valeurs.insert(valeurs.end(), codes.begin(), codes.end());
        c.et(ou ? "(" + colonne + parmi + " OR " + l.ou_bien + parmi + ")" : colonne + parmi, std::move(valeurs));
    }
    std::vector<std::string> sauf;
    for (const auto& exclu : a.demande.exclus) {
        // « Au dépôt Nord mais plus au dépôt Sud »: goods, and no rows of another depot.
        if (!l.absents.empty() && a.demande.nom(Entite::DEPOT) && exclu[0].type == Entite::DEPOT) {
            // `l.absents` is a condition left open: the text added here closes the IN and then one
            // parenthesis more. Whoever changes it must keep that parenthesis open.
            const auto codes = codes_de(exclu[0]);
            c.et(l.absents + " IN (" + marques(codes.size()) + "))", Params(codes.begin(), codes.end()));
            qui.push_back(tr("rien en stock : {depot}", {{"depot", exclu[0].libelle}}));
            continue;
        }
        std::map<std::string, std::vector<std::string>> siens;  // it may be a client or an article: whatever this list knows
        for (const Entite& e : exclu)
            if (l.noms.contains(e.type)) std::ranges::copy(codes_de(e), std::back_inserter(siens[l.noms.at(e.type)]));
        // Rows without a value are kept explicitly. In SQL, NULL NOT IN (…) is neither true nor
        // false, so an exclusion would otherwise also drop rows that name nobody.
        for (const auto& [colonne, codes] : siens)
            c.et("(" + colonne + " IS NULL OR " + colonne + " NOT IN (" + marques(codes.size()) + "))",
                 Params(codes.begin(), codes.end()));
        const auto lui = std::ranges::find_if(exclu, [&](const Entite& e) { return l.noms.contains(e.type); });
        for (const Entite& e : exclu)
            if (e.type == lui->type) sauf.push_back(e.libelle);
    }
    if (!sauf.empty()) quoi += " " + tr("sauf {nom}", {{"nom", joindre(sauf, ", ")}});
    std::vector<std::string> lieux;
    Params valeurs_dites;
    for (const std::string& texte : a.demande.textes) {
        lieux.push_back(listes::dit(a.db, l, texte, valeurs_dites));
        qui.push_back("« " + texte + " »");
    }
    if (!lieux.empty()) {
        // The texts are first tried together, against the table alone and not the other
        // conditions. If not a single row matches them all, they are joined by OR. One text needs
        // no such trial.
        Params valeurs = table.valeurs;
        valeurs.insert(valeurs.end(), valeurs_dites.begin(), valeurs_dites.end());
        // « À Port-Gentil et Libreville »: nobody lives in both.
        const bool ensemble =
            lieux.size() == 1 ||
            !lecteur.fetch_all("SELECT 1 AS x FROM " + table.sql + " AND " + joindre(lieux, " AND "), valeurs, {1, 0}).empty();
        c.et("(" + joindre(lieux, ensemble ? " AND " : " OR ") + ")", std::move(valeurs_dites));
    }
    // The permitted depots are added directly, with their values at the end of `c.valeurs`. They
    // stand outside the groups above, so no OR in the question can get round them.
    c.sql += des_depots_permis(a.db, l, c.valeurs);
    const Colonne* bornee = p.bornee;
    // A round amount is first looked for as it was said. If one invoice comes to exactly 130 000
    // 000, exact ones alone are told; if none does, those from 123 500 000 to 136 500 000 are, and
    // the title says "d'environ". The trial must come after the other conditions, or another
    // client's invoice would settle it.
    bool a_peu_pres = p.borne == Plan::EGAL && !p.somme_bornee && bornee->donnee == Donnee::MONTANT && arrondi(*a.demande.n) > 0;
    if (a_peu_pres) {
        Params valeurs = table.valeurs;
        valeurs.insert(valeurs.end(), c.valeurs.begin(), c.valeurs.end());
        valeurs.emplace_back(*a.demande.n);
        a_peu_pres =
            lecteur
                .fetch_all("SELECT 1 AS x FROM " + table.sql + c.sql + " AND " + d_une_ligne(*bornee) + " = ?", valeurs, {1, 0})
                .empty();
    }
    if (p.borne != Plan::SANS)
        quoi +=
            " " +
            tr(p.borne == Plan::PLUS_DE    ? a_traduire("de plus de {montant}")
               : p.borne == Plan::MOINS_DE ? a_traduire("de moins de {montant}")
               : a_peu_pres                ? a_traduire("d'environ {montant}")
                                           : a_traduire("de {montant}"),
               {{"montant", dire(Value(double(*a.demande.n)), bornee->donnee)}}) +
            (std::ranges::count(bornee->mots, std::string_view("PRIX")) || (p.somme_bornee && bornee->donnee != Donnee::MONTANT)
                 ? " (" + en_suite(bornee->titre) + ")"
                 : "");
    // « Les plus grosses remises » are none of those where there was none.
    const Colonne* classante = p.ordre == Plan::PLUS && !p.mesures.empty() && !colonnes_sommees({p.mesures.front()}).empty()
                                   ? p.mesures.front()
                                   : nullptr;
    // Conditions on a group's total have to stand in HAVING, because WHERE is applied before sums
    // are made. The first case that fits is used. The bound is an integer written into the text:
    // as a value, it would be one too many for the queries that share `table.valeurs` but have no
    // HAVING.
    const std::string au_dela =
        p.somme_bornee ? " HAVING " + bornee->sql + (p.borne == Plan::PLUS_DE ? " > " : " < ") + std::to_string(*a.demande.n)
        : classante    ? " HAVING " + classante->sql + " <> 0"
        // Whose goods all came back has no price.
        : !mesures.empty() && mesures.front()->est_un_taux() ? " HAVING " + mesures.front()->sql + " IS NOT NULL"
                                                             : "";
    // « Qui a une remise », « combien de clients ont une remise »: those who have none aren't told.
    const bool peu = p.somme_bornee && p.borne == Plan::MOINS_DE;  // « il en reste moins de 5 », or none
    const bool de_gens = !peu && (p.distincts || (p.axe && p.axe->qui && p.ordre == Plan::AUCUN));
    const bool en_a = de_gens && !p.mesures.empty() && !colonnes_sommees({p.mesures.front()}).empty();
    // Without an axis, or for people who have something, rows at zero are dropped one by one. A
    // ranking by axis is left to HAVING, which looks at the total: two rows of +10 and -10 make a
    // group of nothing though neither is zero.
    if ((classante && !p.axe) || en_a)
        for (const Colonne* m : en_a ? p.mesures : std::vector{classante})
            if (!colonnes_sommees({m}).empty()) c.et(d_une_ligne(*m) + " <> 0");
    if (a_peu_pres)
        c.et("ABS(" + d_une_ligne(*bornee) + " - ?) <= ?", {*a.demande.n, arrondi(*a.demande.n)});
    else if (p.borne != Plan::SANS && !p.somme_bornee)
        c.et(d_une_ligne(*bornee) + (p.borne == Plan::PLUS_DE    ? " > ?"
                                     : p.borne == Plan::MOINS_DE ? " < ?"
                                                                 : " = ?"),
             {*a.demande.n});
    if (p.axe && p.ordre != Plan::AUCUN && p.axe->donnee == Donnee::TEXTE)  // nobody is none of them
        c.et("COALESCE(" + p.axe->sql + ", '') <> ''");
    // « La part des factures impayées »: what is left of them, in what all invoices come to.
    const bool d_elles_seules = p.part && a.demande.noms.empty() && a.demande.textes.empty() && !p.axe &&
                                std::ranges::any_of(p.filtres, [&](const listes::Filtre* f) {
                                    return std::ranges::find_first_of(f->mots, mesures.front()->mots) != f->mots.end();
                                });
    // Must be worked out before the values of `c` are added to `table.valeurs`, since `le_tout`
    // starts from the bare table. It stays 0 where no share was asked, and shares are then not
    // told.
    const double tout = p.part ? le_tout(a, lecteur, l, p, table, d_elles_seules ? l.mesures.front() : *mesures.front()) : 0;
    const auto part = [&](const Value& valeur) {
        return tout > 0 ? affichage::taux(100 * valeur.reel() / tout, 1) : std::string();
    };
    // From here on, `table.valeurs` belongs to `depuis`, with the table's marks first and those of
    // the conditions behind them. Anything that reads `table.sql` alone must come earlier, or use
    // `lus`.
    table.valeurs.insert(table.valeurs.end(), c.valeurs.begin(), c.valeurs.end());
    const std::string depuis = " FROM " + table.sql + (c.sql == " " ? "" : c.sql);
    // The count alone is given back through the pointer, with an empty answer. A refusal returns
    // before this and leaves the number untouched, so the caller has to set it beforehand.
    if (seulement) {
        *seulement = lecteur.fetch_scalar("SELECT COUNT(*)" + depuis, table.valeurs).entier();
        return {};
    }

    // A filter may have words of its own for when nobody matches. They hold if no row was found
    // and, where `connu` is set, if the period has no row with that either: otherwise something is
    // known, and a plain "nothing" is the right answer.
    const auto personne = [&](const listes::Filtre* f) {
        if (!*f->aucun || !lecteur.fetch_all("SELECT 1 AS x" + depuis, table.valeurs, {1, 0}).empty()) return false;
        return f->connu.empty() ||
               lecteur.fetch_all("SELECT 1 AS x FROM " + lus.sql + " AND " + f->connu, lus.valeurs, {1, 0}).empty();
    };
    for (const listes::Filtre* f : p.filtres)
        if (personne(f))
            return {.texte = tr_valeur(tr(l.titre) + (dans_le_temps ? " " + a.de_periode() : ""), tr(f->aucun)),
                    .source = tr(l.titre),
                    .periode = dans_le_temps ? a.bornes() : a.situation()};

    std::string titre = tr(l.titre) + titre_du_numero + quoi;
    if (!qui.empty()) titre += " — " + joindre(qui, ", ");
    const std::string soir = alors && !l.alors.empty() ? fmt_date(a.periode.fin) : "";
    if (dans_le_temps) titre += " " + (soir.empty() ? a.de_periode() : tr("le {date} au soir", {{"date", soir}}));
    const bool depuis_toujours = !dans_le_temps && !l.jour.empty() && p.filtres.empty() && !etat && p.ordre == Plan::AUCUN;
    if (depuis_toujours) titre += " " + tr("depuis le début");
    Reponse r{.source = tr(l.titre),
              .periode = !soir.empty()   ? tr("Situation au {date}", {{"date", soir}})
                         : dans_le_temps ? a.bornes()
                                         : a.situation(),
              .perimetre = joindre(qui, ", ")};

    // The day of the first row is later kept as the day spoken of, but only if the question was
    // for the latest or the earliest.
    const bool dernieres = !l.jour.empty() && (p.ordre == Plan::DERNIER || p.ordre == Plan::PREMIER);
    // An empty direction is SQL's ascending order. `montrer` also reads it to say which way a
    // ranking goes, so the words and the sorting can't disagree.
    const char* sens = p.ordre == Plan::MOINS || p.ordre == Plan::PREMIER ? "" : " DESC";
    // Five rows are told in the text, and up to a hundred go into the table beside it.
    constexpr std::int64_t DITES = 5, MONTREES = 100;
    // The rows are wrapped in a subquery because `parmi` may hold a GROUP BY: a plain COUNT(*)
    // would then give one figure for each group, and not the number of groups.
    const auto compter_les_lignes = [&](const std::string& parmi) {
        return lecteur.fetch_scalar("SELECT COUNT(*) FROM (SELECT 1 AS x" + parmi + ") t", table.valeurs).entier();
    };
    // Tells rows and fills `r`: the text, the table and what a following question may refer to.
    // `champs` must name its columns c0, c1 and so on in the order of `colonnes`, as `selection`
    // does. Column c0 is what starts the line. A "code" column is needed as well where people are
    // named or taxes are added.
    const auto montrer = [&](const std::string& champs, const std::string& parmi, const std::string& ordre,
                             const std::vector<const Colonne*>& colonnes, const Colonne& rang, std::int64_t n) {
        auto rows = lecteur.fetch_all("SELECT " + champs + parmi + " ORDER BY " + ordre, table.valeurs, {MONTREES, 0});
        // The rows are sorted again only for the column that ranks them. Doing so for another
        // price would undo the order that was asked for.
        for (std::size_t i = 0; i < colonnes.size(); ++i)
            if (*colonnes[i]->ttc && colonnes[i]->titre == colonnes[i]->ttc)
                ajouter_les_taxes(a, rows, "c" + std::to_string(i), colonnes[i] == &rang ? p.ordre : Plan::AUCUN);
        // The first five are kept as those a following question can speak of. They are found by
        // code, as two may share one name; a row without a code is passed over.
        for (std::size_t i = 0; p.axe && p.axe->qui && i < std::min<std::size_t>(rows.size(), DITES); ++i)
            if (auto lui = rows[i].est_vide("code") ? std::nullopt : entite(a.db, *p.axe->qui, rows[i].texte("code")))
                r.contexte.cites.push_back(std::move(*lui));
        const auto date = std::ranges::find(colonnes, l.jour, [](const Colonne* c) { return std::string_view(c->sql); });
        if (dernieres && date != colonnes.end() && !rows.empty())
            if (const auto jour = Date::lire(rows[0].texte("c" + std::to_string(date - colonnes.begin())).substr(0, 10)))
                r.contexte.jours_cites = periodes::Jours{*jour, *jour};
        const bool un_mois = p.axe && p.axe->donnee == Donnee::MOIS;
        // A month is kept as its days: "2024-03" gives the 1st to the 31st, or to today while that
        // month is still running.
        if (p.axe && (un_mois || p.axe->donnee == Donnee::DATE) && p.ordre != Plan::AUCUN && !rows.empty())  // « ce jour-là »
            if (const auto jour = Date::lire(rows[0].texte("c0") + (un_mois ? "-01" : "")))
                r.contexte.jours_cites = periodes::Jours{*jour, un_mois ? std::min(jour->fin_de_mois(), a.jour) : *jour};
        std::vector<ColonneTableau> titres;
        for (std::size_t i = 0; i < colonnes.size(); ++i)
            titres.emplace_back("c" + std::to_string(i), colonnes[i]->titre, colonnes[i]->donnee, i ? 120 : 220);
        r.rien = rows.empty();
        const char* debut = rows.size() == 1 ? " " : "\n• ";
        r.texte =
            !rows.empty()
                ? annoncer(titre + (rows.size() > 1 && p.ordre != Plan::AUCUN ? dire_l_ordre(rang, !*sens) : ""))
                : tr_valeur(titre + (classante || (en_a && p.filtres.empty()) ? ", " + en_suite(p.mesures.front()->titre) : ""),
                            tr("rien."));
        if (rows.size() > 1 && p.ordre == Plan::AUCUN && l.nombre && !p.somme_bornee)  // how many, before the first of them
            r.texte = tr_valeur(titre, affichage::entier(lecteur.fetch_scalar("SELECT COUNT(*)" + depuis, table.valeurs).reel()));
        // « Clients — Kombelo — Ville : Libreville »: his name stands there already.
        const bool sa_fiche = !p.axe && rows.size() == 1 && colonnes.size() == 2 && a.demande.noms.size() == 1 && !l.dites &&
                              l.nomme_par.contains(a.demande.noms[0].type);
        if (sa_fiche) r.texte = titre + " — " + tr_valeur(tr(colonnes[1]->titre), ou_vide(rows[0]["c1"], *colonnes[1]));
        // `passes` leaves out the first rows, and `n` counts from the very first one: with 1 and
        // 2, the second row alone is told. The table below still holds all those that were read.
        for (std::size_t i = a.demande.passes; !sa_fiche && i < rows.size() && std::cmp_less(i, n); ++i) {
            std::vector<std::string> dits;
            // Starts at 1 because c0 opens the line. A field of the row says when it isn't filled
            // in, while a measure without a value is told by `dire`, most often as zero. The share
            // stands behind the first measure, the one it was worked out from.
            for (std::size_t k = 1; k < colonnes.size(); ++k)
                if (const Value& v = rows[i]["c" + std::to_string(k)]; std::ranges::count(p.champs, colonnes[k]))
                    dits.push_back(tr_valeur(tr(colonnes[k]->titre), ou_vide(v, *colonnes[k])));
                else
                    dits.push_back(tr_valeur(tr(colonnes[k]->titre), dire(v, colonnes[k]->donnee)) +
                                   (tout > 0 && colonnes[k] == mesures.front() ? " (" + part(v) + ")" : ""));
            r.texte += debut + dire(rows[i]["c0"], colonnes[0]->donnee) + (dits.empty() ? "" : " — " + joindre(dits, ", "));
        }
        // The rest is announced only if no number of rows was asked for. With fewer than 100 rows,
        // their number is known; at 100 the reading may have been cut short, so the true number is
        // asked of the database.
        if (!a.demande.n || p.borne != Plan::SANS)
            r.texte += dire_les_autres(std::min(n, std::ssize(rows)),
                                       std::ssize(rows) < MONTREES ? std::ssize(rows) : compter_les_lignes(parmi));
        // For "the share of the three largest", the rows told are added up and their total gets a
        // share as well: 30, 20 and 10 out of 200 make 60, or 30 %.
        if (tout > 0 && a.demande.n && rows.size() > 1) {
            const auto colonne = std::ranges::find(colonnes, mesures.front()) - colonnes.begin();
            double ensemble = 0;
            for (std::size_t i = 0; i < rows.size() && std::cmp_less(i, n); ++i)
                ensemble += rows[i]["c" + std::to_string(colonne)].reel();
            r.texte +=
                "\n" + tr_valeur(tr("Ensemble"), dire(Value(ensemble), mesures.front()->donnee) + " (" + part(ensemble) + ")");
        }
        if (!rows.empty()) r.tableau = rapports::mettre_en_tableau(tr(l.titre), std::move(titres), rows).tableau;
    };
    // Names the columns by their place, which is how `montrer` and the totals find them again. A
    // list of columns must therefore not be reordered between this and the reading.
    const auto selection = [](const std::vector<const Colonne*>& colonnes) {
        std::vector<std::string> sql;
        for (std::size_t i = 0; i < colonnes.size(); ++i) sql.push_back(colonnes[i]->sql + " AS c" + std::to_string(i));
        return joindre(sql, ", ");
    };
    // The number said is a number of rows only where there is no bound. In "more than 5 millions"
    // it is the amount, and the usual five rows are told.
    const std::int64_t n = p.borne == Plan::SANS && a.demande.n ? *a.demande.n : DITES;
    const Colonne lignes{{}, "COUNT(*)", a_traduire("Nombre¦lignes"), Donnee::ENTIER};

    Colonne distincts{.titre = ""};
    // When what is counted is the axis itself, there is already one line for each, and a count
    // would say 1 everywhere. The title then stays empty, and that is what the axis tests.
    if (p.distincts && p.distincts != p.axe) {
        const auto code = p.distincts->qui ? l.noms.find(*p.distincts->qui) : l.noms.end();  // two of one name are two
        const std::string& siens = p.distincts->qui && !l.homonymes.empty() ? l.homonymes
                                   : code != l.noms.end()                   ? code->second
                                                                            : p.distincts->sql;
        // COUNT ignores NULL, and a CASE without ELSE gives NULL: those who don't meet `dont` are
        // left out of the count while their rows stay for the other columns.
        distincts = {{},
                     "COUNT(DISTINCT " +
                         (p.distincts->dont.empty() ? siens : "CASE WHEN " + p.distincts->dont + " THEN " + siens + " END") + ")",
                     p.distincts->titre,
                     Donnee::ENTIER};
    }
    if (p.axe) {
        std::vector<const Colonne*> colonnes = {p.axe};
        if (*distincts.titre) colonnes.push_back(&distincts);
        // The order of columns matters here: a ranking sorts by the second one. For "the most
        // invoices", the number of rows is therefore put before the measures, and otherwise behind
        // them.
        const bool par_nombre = p.nombre && (p.ordre == Plan::PLUS || p.ordre == Plan::MOINS);  // « le plus de factures »
        const bool nombre =
            l.nombre && std::ranges::none_of(mesures, [](const Colonne* m) { return m->sql.starts_with("COUNT("); });
        if (par_nombre && nombre) colonnes.push_back(&lignes);
        if (p.par_piece) titre += ", " + tr(l.en_moyenne);
        std::vector<Colonne> par_piece;
        // Room is taken beforehand, as `colonnes` keeps pointers into this vector. NULLIF turns a
        // divisor of 0 into NULL, so a group without any unit gives no mean instead of a failed
        // division.
        par_piece.reserve(mesures.size());
        for (const Colonne* m : mesures)
            colonnes.push_back(
                !p.par_piece || colonnes_sommees({m}).empty()
                    ? m
                    : &par_piece.emplace_back(Colonne{{}, m->sql + " / NULLIF(" + l.unite + ", 0)", m->titre, m->donnee}));
        if (!par_nombre && nombre) colonnes.push_back(&lignes);
        const bool temps = p.axe->donnee == Donnee::MOIS || p.axe->donnee == Donnee::DATE;
        // Two of one name stay two; who comes first is « il » in what follows.
        const std::string code = p.axe->qui && l.noms.contains(*p.axe->qui) ? l.noms.at(*p.axe->qui) : "";
        // Grouping by name alone would add up two people who share it, so their code goes in too.
        // HAVING has to come last, behind the GROUP BY.
        const std::string groupes = depuis + " GROUP BY " + p.axe->sql + (code.empty() ? "" : ", " + code) +
                                    (p.axe->qui && !l.homonymes.empty() ? ", " + l.homonymes : "") + au_dela;
        // Dates without a ranking go from the latest back, by the first column; the rest go by the
        // second, which must exist. At least twelve lines are told over time, enough for a year of
        // months.
        montrer(selection(colonnes) + (code.empty() ? "" : ", " + code + " AS code"), groupes,
                temps && p.ordre == Plan::AUCUN ? "1 DESC" : "2" + std::string(sens), colonnes, *colonnes.at(1),
                temps ? std::max<std::int64_t>(n, 12) : n);
        // The number of lines is the answer to "how many", but it can be trusted only while they
        // were all told: past `n` rows, `dire_les_autres` speaks of the rest.
        if (p.somme_bornee && p.distincts && r.tableau && std::cmp_less_equal(r.tableau->lignes.size(), n))
            r.texte += "\n" + tr("En tout : {montant}.", {{"montant", affichage::entier(double(r.tableau->lignes.size()))}});
        // A mean price over several articles may move from one month to the next merely because
        // more of the dear one was sold, with no price having changed. The answer says so.
        const bool prix = !mesures.empty() && mesures.front()->est_un_taux() && mesures.front()->donnee == Donnee::MONTANT;
        if (temps && prix && std::ranges::any_of(a.demande.noms, [](const Entite& e) { return e.codes.size() > 1; }))
            r.texte += "\n" + tr("Ce sont plusieurs articles : d'une date à l'autre, ce ne sont pas les mêmes.");
        // A period that reaches back before `D_AVANT` has no real start. The mean would be spread
        // over years without any sale, so the first day found among the rows is taken.
        const std::string debut = !temps ? ""
                                  : periode.debut > periodes::D_AVANT.texte()
                                      ? periode.debut
                                      : lecteur.fetch_scalar("SELECT MIN(" + l.jour + ")" + depuis, table.valeurs).texte();
        // Days to come don't count, nor does a month that isn't over: asked on 15 March 2024, a
        // mean by month stops at 29 February. An end that can't be read is taken as today.
        Date dernier = std::min(a.jour, Date::lire(periode.fin).value_or(a.jour));
        if (p.axe->donnee == Donnee::MOIS && dernier != dernier.fin_de_mois())
            dernier = Date{dernier.annee, dernier.mois, 1}.plus_jours(-1);
        if (const int unites = temps ? duree(p.axe->donnee, debut, dernier) : 0;
            unites > 1 && !p.par_piece && r.tableau && (p.moyenne || r.tableau->lignes.size() > 1)) {
            // The sums stop at the same last day as the number of units. With January and February
            // over and 300 sold in them, the mean is 150; sales of March would raise it without
            // adding a month. One unit alone gets no mean, as it would repeat the total.
            Params valeurs = table.valeurs;
            valeurs.push_back(dernier.texte());
            const Row total = lecteur
                                  .fetch_one("SELECT " + selection(colonnes_sommees(colonnes)) + depuis + " AND SUBSTR(" +
                                                 l.jour + ", 1, 10) <= ?",
                                             valeurs)
                                  .value();
            std::vector<std::string> moyennes;
            // Made by the same function as the query's columns, so the places c0, c1 agree. A
            // count is told as a quantity here: 7 invoices in 2 months are 3.5.
            const auto sommees = colonnes_sommees(colonnes);
            for (std::size_t i = 0; i < sommees.size(); ++i)
                moyennes.push_back(tr_valeur(tr(sommees[i]->titre),
                                             dire(total["c" + std::to_string(i)].reel() / unites,
                                                  sommees[i]->donnee == Donnee::ENTIER ? Donnee::QUANTITE : sommees[i]->donnee)));
            const std::string dite = tr_valeur(
                p.axe->donnee == Donnee::MOIS ? tr("En moyenne par mois terminé") + " (" + tr("{n} mois", {{"n", unites}}) + ")"
                                              : tr("En moyenne par jour") + " (" + tr("{n} jours", {{"n", unites}}) + ")",
                joindre(moyennes, ", "));
            // When the mean is what was asked, it replaces the lines told by `montrer`; otherwise
            // it stands under them.
            r.texte = (p.moyenne ? annoncer(titre) : r.texte) + "\n" + dite;
        }
        return r;
    }
    const bool un_ordre = p.ordre != Plan::AUCUN && !l.ligne.empty();
    // One line for each row, with no grouping. The columns built here live until the call ends,
    // and `colonnes` points to them, so `montrer` has to be called from inside.
    const auto detailler = [&] {
        const Colonne nom{{}, l.ligne, l.titre}, jour{{}, l.jour, a_traduire("Date"), Donnee::DATE};
        std::vector<Colonne> unes;  // of one row
        std::vector<const Colonne*> colonnes = {&nom};
        for (const Colonne* champ : p.champs) colonnes.push_back(champ);
        // A dated list shows its day, unless a date was already asked for: two of them side by
        // side would be hard to tell apart.
        if (!l.jour.empty() &&
            std::ranges::none_of(p.champs, [&](const Colonne* champ) { return champ->donnee == Donnee::DATE; }))
            colonnes.push_back(&jour);
        // « Le dernier embauché »: and when he was.
        const auto rang = std::ranges::find(l.champs, l.rang, &Colonne::sql);
        if (un_ordre && l.jour.empty() && rang != l.champs.end() && !std::ranges::count(p.champs, &*rang) &&
            (p.ordre == Plan::DERNIER || p.ordre == Plan::PREMIER))
            colonnes.push_back(&*rang);
        // The vector must not grow past this room, since `colonnes` points into it. At most one
        // column is added for each measure.
        unes.reserve(mesures.size() + 1);
        for (const Colonne& axe : l.axes)
            if (*l.aussi && std::ranges::count(axe.mots, std::string_view(l.aussi)) &&
                std::ranges::none_of(p.champs, [&](const Colonne* champ) { return champ->sql == axe.sql; }))
                colonnes.push_back(&axe);
        // A sum over one row is the row's own amount, so its expression is used without SUM.
        // Counts are left out, as a single row would say 1, and so is a measure whose title
        // already stands among the fields.
        for (const Colonne* m : mesures)
            if (m->sql.find("COUNT(") == std::string::npos && std::ranges::none_of(p.champs, [&](const Colonne* champ) {
                    return std::string_view(champ->titre) == m->titre;
                })) {
                unes.push_back({{}, d_une_ligne(*m), m->titre, m->donnee});
                colonnes.push_back(&unes.back());
            }
        // « La plus grosse », after « depuis quand », goes by what it comes to.
        const auto range = std::ranges::find_if(p.champs, [&](const Colonne* champ) {
            return champ->donnee != Donnee::TEXTE && (champ->donnee != Donnee::DATE || unes.empty());
        });
        const auto echeance = std::ranges::find(l.champs, l.du_le, &Colonne::sql);
        const bool urgente = dit("URGENT") && l.du_le != l.jour && echeance != l.champs.end();  // what is due first
        if (urgente && !std::ranges::count(p.champs, &*echeance)) colonnes.push_back(&*echeance);
        const Colonne par_numero{{}, "e.id", a_traduire("Numéro")};  // of whatever series
        // A list may be ranked by another date than its usual day; `l.rang` wins where it is set.
        const Colonne par_date{{}, l.rang.empty() ? l.jour : l.rang, a_traduire("Date"), Donnee::DATE};
        // « Le dernier numéro » isn't that of the last day: people date them back.
        const bool numerotee = l.ligne == "e.numero" &&
                               std::ranges::adjacent_find(a.demande.mots, [](const std::string& rang, const std::string& quoi) {
                                   return (rang == "DERNIER" || rang == "PREMIER") && quoi == "NUMERO";
                               }) != a.demande.mots.end();
        // The first case that fits decides the order: what is due, the number, the date, a field
        // that can be ranked, the first measure, then whatever there is. A dated list without a
        // ranking goes by its date, before any amount.
        const Colonne& par = urgente     ? *echeance
                             : numerotee ? par_numero
                             : p.ordre == Plan::DERNIER || p.ordre == Plan::PREMIER || (p.ordre == Plan::AUCUN && !l.jour.empty())
                                 ? par_date
                             : range != p.champs.end() ? **range
                             : !unes.empty()           ? unes.front()
                             : !p.champs.empty()       ? *p.champs.front()
                                                       : nom;
        // The article's code is read only when taxes are to be added, which needs it. `l.une`
        // keeps the rows that may be told as one of the list; the totals further down count the
        // others too.
        montrer(selection(colonnes) + (ttc.empty() ? "" : ", " + l.noms.at(Entite::ARTICLE) + " AS code"),
                depuis + (l.une.empty() ? "" : " AND " + l.une), par.sql + sens, colonnes, par, n);
    };
    if (!l.ligne.empty() && (p.lignes || un_ordre || (!p.champs.empty() && !p.jour))) {
        detailler();
        const bool un_lot = l.ligne == "v.numero_lot" && r.tableau && (un_ordre || r.tableau->lignes.size() == 1);
        // Kept so that the next question can speak of "that one". The place is held within the
        // table when `passes` goes beyond it, and the table has at least one row, as `montrer`
        // makes none for an empty reading.
        if (un_lot || (un_ordre && l.ligne == "e.numero" && r.tableau))
            r.piece = r.tableau->lignes[std::min(a.demande.passes, r.tableau->lignes.size() - 1)].valeurs[0].texte();
        return r;
    }
    // « Les factures de plus de 5 millions »: which ones, beside what they come to.
    if (!l.ligne.empty() && p.borne != Plan::SANS && !p.somme_bornee && !p.nombre && !p.moyenne) detailler();

    std::vector<const Colonne*> chiffres = mesures;
    std::vector<Colonne> moyennes;
    if (p.moyenne) {  // « le montant moyen d'une facture »
        titre += ", " + tr(l.en_moyenne);
        // Taken beforehand, because the loop puts pointers into this vector among the figures.
        // Figures that are neither sums nor rates have no mean of this kind and are dropped; rates
        // are already means and stay as they are.
        moyennes.reserve(chiffres.size());
        std::erase_if(chiffres, [&](const Colonne* c) { return colonnes_sommees({c}).empty() && !c->est_un_taux(); });
        for (const Colonne*& c : chiffres)
            if (!c->est_un_taux())
                c = &moyennes.emplace_back(Colonne{{}, c->sql + " / NULLIF(" + l.unite + ", 0)", c->titre, c->donnee});
    }
    if (p.distincts) chiffres.insert(chiffres.begin(), &distincts);
    // The test gives 0 or 1 and is used as a place. The number of rows comes first when it is the
    // answer, and second when a measure, a mean or a distinct count was asked for.
    if (l.nombre) chiffres.insert(chiffres.begin() + (p.distincts || p.moyenne || (!p.mesures.empty() && !p.nombre)), &lignes);
    // Sums without a GROUP BY give exactly one row, even when nothing matched, so a value is there
    // to take.
    const Row total = lecteur.fetch_one("SELECT " + selection(chiffres) + depuis, table.valeurs).value();
    const auto chiffre = [&](std::size_t i) { return dire(total["c" + std::to_string(i)], chiffres[i]->donnee); };
    r.texte = tr_valeur(chiffres[0] == &lignes ? titre : titre + ", " + en_suite(chiffres[0]->titre), chiffre(0));
    // `dits` runs through both loops: what was asked for goes on the first line, the rest below as
    // bullets. Further down, the text may be cut at its first line break, so the answer itself has
    // to stand before it.
    std::size_t dits = 1;
    for (; dits < p.mesures.size() + p.nombre && dits < chiffres.size(); ++dits)  // all that was asked stands in the first line
        r.texte += ", " + tr_valeur(en_suite(chiffres[dits]->titre), chiffre(dits));
    if (tout > 0)
        r.texte += "\n" + tr("Soit {part} de {tout}.",
                             {{"part", part(lecteur.fetch_scalar("SELECT " + mesures.front()->sql + depuis, table.valeurs))},
                              {"tout", dire(Value(tout), mesures.front()->donnee)}});
    for (; dits < chiffres.size(); ++dits) r.texte += "\n• " + tr_valeur(tr(chiffres[dits]->titre), chiffre(dits));
    // « Qu'est-ce qu'on a vendu »: less than nothing, where more came back.
    if (!l.une.empty() && !p.moyenne) {
        // Sales and returns are added up apart. Returned rows count below zero, so their sign is
        // turned: 10 sold and -2 returned are handed over as 10 and 2, where the total says 8.
        const auto somme = [&](const std::string& lesquelles) {
            return lecteur.fetch_scalar("SELECT " + l.mesures.front().sql + depuis + " AND " + lesquelles, table.valeurs).reel();
        };
        r.texte += dire_les_retours(somme(l.une), -somme("NOT (" + l.une + ")"));
    }
    r.rien = total["c0"].reel() == 0;
    if (chiffres[0]->donnee == Donnee::MONTANT) r.montant = total["c0"].reel();
    // « 0 déjà livrées » would say that he ordered something.
    if (r.rien && l.nombre && !p.filtres.empty() && !a.demande.noms.empty()) {
        // Asks again without the words that chose a state, to see whether there is anything else.
        // The list's own word is put first so that the question still names it. The new plan must
        // have no filter left, which also keeps this branch from calling itself again.
        Demande toutes = a.demande;
        std::erase_if(toutes.mots, [&](const std::string& mot) {
            return std::ranges::any_of(p.filtres, [&](const auto* f) { return std::ranges::count(f->mots, mot) > 0; });
        });
        toutes.mots.emplace(toutes.mots.begin(), l.nomme.front());
        if (const auto plan = listes::planifier(l, toutes); plan && plan->filtres.empty())
            if (compter({a.db, toutes, a.jour, a.periode}).rien)
                r.texte = r.texte.substr(0, r.texte.find('\n')) + ". " + tr("Il n'y en a pas d'autres non plus.");
    }
    // Few of them are named as well; the first ones, where no figure was asked.
    const auto combien = std::ranges::find(chiffres, &lignes) - chiffres.begin();
    // Where the number of rows isn't among the figures, its place is past the end and 0 is taken,
    // so no row is named.
    const double eux = std::cmp_less(combien, chiffres.size()) ? total["c" + std::to_string(combien)].reel() : 0;
    // A measure whose words also served to choose the rows isn't a figure that was asked for: «
    // impayées » says which ones, not how much.
    const bool un_chiffre = p.nombre || dit("COMBIEN") || dit("TOTAL") || std::ranges::any_of(p.mesures, [&](const Colonne* m) {
                                return std::ranges::none_of(p.filtres, [&](const listes::Filtre* f) {
                                    return std::ranges::find_first_of(f->mots, m->mots) != f->mots.end();
                                });
                            });
    Demande chacun = a.demande;
    chacun.mots.emplace_back("DETAIL");
    // Rows are named beside a total when they are few. With 12 invoices and « combien », the
    // figure stands alone; with 3, they are named as well. Means, shares and distinct counts are
    // left alone, since their rows would not explain them.
    if (eux < 1 || (eux > DITES && un_chiffre) || l.ligne.empty() || p.moyenne || p.part || p.distincts ||
        !listes::planifier(l, chacun))
        return r;
    const Reponse detail = compter({a.db, chacun, a.jour, a.periode});
    const std::string annonce = annoncer(titre);
    // A single row is told on the same line as its title, which would then be read twice: that
    // beginning is cut off and the row becomes a bullet under the figure. Several rows already
    // start on new lines and are added from the first one on.
    if (eux == 1 && detail.texte.starts_with(annonce))
        r.texte = r.texte.substr(0, r.texte.find('\n')) + "\n•" + detail.texte.substr(annonce.size());
    else if (const auto premiere = detail.texte.find('\n'); eux > 1 && premiere != std::string::npos)
        r.texte += detail.texte.substr(premiere);
    r.tableau = detail.tableau;
    return r;
}

/// What is left on invoices isn't what is owed, where something was paid in advance.
static std::string des_avances(const Appel& a, const listes::Liste& l) {
    const auto dit = [&](const char* mot) { return std::ranges::count(a.demande.mots, mot) > 0; };
    // This concerns lists whose due date is apart from their own day, and questions about what is
    // unpaid. Elsewhere an advance changes nothing in the figure.
    if (l.du_le.empty() || l.du_le == l.jour || !(dit("IMPAYE") || dit("PARTIEL") || dit("ECHU") || dit("RESTE"))) return {};
    // A list of this kind that isn't "factures" is read as one of suppliers.
    const auto type = std::string_view(l.id) == "factures" ? tiers_model::CLIENT : tiers_model::FOURNISSEUR;
    const Entite* lui = a.demande.nom(type == tiers_model::CLIENT ? Entite::CLIENT : Entite::FOURNISSEUR);
    return dettes::credits(a.db, type, lui ? lui->id : 0).empty() ? "" : "\n" + tr("Avances et avoirs pas encore déduits.");
}

/// Payments name clients; what was sold at the till came in too.
static std::string des_ventes_en_caisse(const Appel& a, const listes::Liste& l) {
    // The only words under which the till can be added. Any other one narrows the question in a
    // way that the figures of the till don't follow, and adding them would mix two different
    // things.
    static const std::set<std::string_view> TOUS = {"ENCAISSE", "PAIEMENT", "RECU",   "COMBIEN",     "TOTAL",
                                                    "ARGENT",   "QUOI",     "DETAIL", "MOBILE_MONEY"};
    const auto est_un_mode = [](const Entite& e) { return e.type == Entite::MODE; };
    if (std::string_view(l.id) != "encaissements" || !a.demande.textes.empty() || a.demande.n ||
        !std::ranges::all_of(a.demande.noms, est_un_mode) ||
        !std::ranges::all_of(a.demande.mots, [](const std::string& mot) { return TOUS.contains(mot); }))
        return {};
    std::vector<std::string> modes;
    // A mode may stand for several codes, and mobile money for several modes. When neither was
    // said, the till is added up over all modes; otherwise only those in `modes` count.
    for (const Entite& e : a.demande.noms) std::ranges::copy(codes_de(e), std::back_inserter(modes));
    const bool mobile = std::ranges::count(a.demande.mots, "MOBILE_MONEY") > 0;
    if (mobile) std::ranges::copy(modes_de_paiement(a.db, "MOBILE_MONEY"), std::back_inserter(modes));
    double en_caisse = 0;
    for (const Row& row : indicateurs::recettes_par_mode(a.db, a.demande.periode.value_or(indicateurs::Periode{})))
        if ((a.demande.noms.empty() && !mobile) || std::ranges::count(modes, row.texte("code")) > 0)
            en_caisse += row.reel("en_caisse");
    return en_caisse > 0 ? "\n" + tr("Et à la caisse : {montant}.", {{"montant", affichage::argent(en_caisse)}}) : "";
}

/// Drafts have a state of their own there, which this question doesn't speak of.
static std::optional<Demande> en_brouillon(const Demande& demande, const listes::Liste& l) {
    const bool en_a = std::ranges::any_of(l.filtres, [](const listes::Filtre& f) {
        return f.genre == listes::Filtre::ETAT && std::ranges::count(f.mots, std::string_view("BROUILLON"));
    });
    // Words that already speak of drafts or of cancelled rows, or that ask for a share: putting
    // drafts beside them would contradict the question or change what the share is of.
    static const std::set<std::string_view> AUTREMENT = {"BROUILLON", "ANNULE", "PART", "EN_POURCENT"};
    Demande d = demande;
    d.mots.emplace_back("BROUILLON");
    if (!en_a || std::ranges::any_of(demande.mots, [](const std::string& mot) { return AUTREMENT.contains(mot); }) ||
        !listes::planifier(l, d))
        return {};
    return d;
}

/// They are of these days too, and don't count yet. Who chooses some of them, or asks for the largest one, has lost none.
static std::string des_brouillons(const Appel& a, const listes::Liste& l) {
    const auto eux = a.demande.periode || l.mensuelle ? en_brouillon(a.demande, l) : std::nullopt;
    if (!eux) return {};
    const auto plan = listes::planifier(l, a.demande);
    if (!plan->filtres.empty() || plan->ordre != Plan::AUCUN || plan->moyenne) return {};
    // Stays 0 if `compter` refuses, so the text that follows is then made for no drafts at all.
    std::int64_t n = 0;
    compter({a.db, *eux, a.jour, a.periode}, &n);
    return dire_les_brouillons(n);
}

/// Whether the stock is enough for all that clients wait for.
static std::string de_quoi_livrer(const Appel& a, const listes::Liste& l) {
    // The whole stock is set against all orders, so the question must not be narrowed by a period,
    // a name or a text. A user with restricted depots gets nothing here, since the sum would show
    // the others' stock.
    const Demande& d = a.demande;
    if (std::string_view(l.id) != "articles_commandes" || !std::ranges::count(d.mots, "NON_TRANSFORME") || d.periode ||
        !d.noms.empty() || !d.textes.empty() || !d.exclus.empty() || depots_autorises(a.db))
        return {};
    const auto table = l.lire(a.db, {}, false);
    // What is wanted is turned into stock units: 10 ordered and 4 delivered, at a coefficient of
    // 12, make 72. A coefficient of 0 or none counts as 1. Lines delivered in full are left out
    // before the sum, so that one delivered in excess can't make up for another.
    auto articles = a.db.fetch_all(
        "SELECT a.designation, SUM((l.quantite_commandee - l.quantite_livree) * COALESCE(NULLIF(l.coefficient_stock, 0), 1)) AS"
        " voulue, (SELECT SUM(s.quantite_reelle) FROM stocks s WHERE s.article_code = a.code) AS la FROM " +
            table.sql + " AND " + l.compte +
            " AND l.quantite_commandee > l.quantite_livree AND a.suivi_stock = 1 GROUP BY a.code,"
            " a.designation ORDER BY a.designation",
        table.valeurs);
    std::erase_if(articles, [](const Row& article) { return article.reel("la") >= article.reel("voulue"); });
    std::string texte = "\n" + (articles.empty() ? tr("Le stock suffit pour tout livrer.") : tr("Il manque des marchandises :"));
    for (const Row& article : articles)
        texte += "\n• " + tr("{designation} : {la} sur {voulue}", {{"designation", article["designation"]},
                                                                   {"la", affichage::quantite(article.reel("la"))},
                                                                   {"voulue", affichage::quantite(article.reel("voulue"))}});
    return texte;
}

/// « Bloqués ou périmés »: each state by itself. Nothing where none were said so, or they are two values of one thing, which add
/// up.
static std::optional<Reponse> dire_chaque_etat(const Appel& a, const listes::Liste& l) {
    const auto& mots = a.demande.mots;
    // The place of the word that joins the two. It has to stand between two words, since the loop
    // below takes out its neighbour on either side.
    const auto ou = std::ranges::find(mots, listes::OU_BIEN) - mots.begin();
    if (ou == std::ssize(mots)) return {};
    std::set<std::string> formes;
    Params valeurs;
    const auto plan = listes::planifier(l, a.demande);
    // For « en CDD ou en CDI » there is one form and two values: nothing is returned, and
    // `compter` joins them itself. Two forms, or any state, are answered one after the other.
    for (const listes::Filtre* f : plan->filtres) formes.insert(en_parametres(f->sql, valeurs));
    const auto ne_compte_pas = [](const listes::Filtre* f) { return f->genre == listes::Filtre::ETAT; };
    if (formes.size() < 2 && std::ranges::none_of(plan->filtres, ne_compte_pas)) return {};
    std::optional<Reponse> r;
    // Leaving out the word behind gives the first state said, then leaving out the one before
    // gives the second. The higher place is erased first, or the lower erasure would shift it.
    for (const auto autre : {ou + 1, ou - 1}) {
        Demande un = a.demande;
        un.mots.erase(un.mots.begin() + std::max(ou, autre));
        un.mots.erase(un.mots.begin() + std::min(ou, autre));
        if (!listes::planifier(l, un)) return {};
        // Goes through `liste` and not `compter`, so that each state gets its own additions. The
        // question has one joining word fewer each time, so this comes to an end.
        Reponse lui = liste({a.db, un, a.jour, a.periode});
        if (lui.statut != Statut::OK) return lui;
        if (r) lui.texte = r->texte + "\n" + lui.texte;
        // One table can be shown. The latest is kept unless that state has nothing, in which case
        // the earlier one is; the answer counts as empty only if both are.
        if (r && lui.rien) std::swap(lui.tableau, r->tableau);
        lui.rien = lui.rien && (!r || r->rien);
        r = std::move(lui);
    }
    return r;
}

/// Where nothing counts yet, what is still a draft is told: « le salaire de Rose ».
Reponse liste(const Appel& a) {
    const listes::Liste& l = *listes::trouver(a.demande.champ);
    // Comes first because it calls this function again for each state: with the additions below,
    // they would be told twice.
    if (auto chacun = dire_chaque_etat(a, l)) return *chacun;
    Reponse r = compter(a);
    if (r.statut == Statut::OK && !r.rien) r.texte += des_avances(a, l);
    // A list without `alors` can't be read as of an evening, though the question asked for one.
    // The figures are today's, and the answer has to say so.
    if (r.statut == Statut::OK && l.alors.empty() && est_un_etat_passe(a, l))
        r.texte += "\n" + tr("C'est leur état d'aujourd'hui : je ne sais pas ce qu'il était le {date}.",
                             {{"date", fmt_date(a.demande.periode->fin)}});
    if (r.statut == Statut::OK && std::string_view(l.id) == "achats" && a.demande.periode && a.demande.textes.empty())
        r.texte += entre_en_brouillon({a.db, a.demande, a.jour, *a.demande.periode});
    const auto dit = [&](const char* mot) { return std::ranges::count(a.demande.mots, mot) > 0; };
    if (r.statut == Statut::OK) r.texte += des_ventes_en_caisse(a, l);
    if (r.statut == Statut::OK && !r.rien) r.texte += des_brouillons(a, l) + de_quoi_livrer(a, l);
    // What somebody put into a drawer or took out of it isn't all the cash that came and went.
    if (std::string_view(l.id) == "mouvements_caisse" && r.statut == Statut::OK && a.demande.noms.empty() &&
        a.demande.textes.empty() && a.demande.periode && !dit("A_LA_MAIN")) {
        // The cash result is worked out by another tool and put in front, as it takes in more than
        // these movements. Nothing is added if it fails or is refused.
        const Demande especes{.intention = "resultat", .champ = "especes", .periode = a.demande.periode};
        if (const Reponse tout = executer(a.db, especes, a.jour); tout.statut == Statut::OK)
            r.texte = tout.texte + "\n" + r.texte;
    }
    // What was promised for no day may come on any.
    if (dit("PREVU") && a.demande.periode) {
        // The same question is asked again for what has no date. Without its period, it would take
        // in everything already planned, so "SANS" goes right before "PREVU": the order of words
        // is what makes it mean a missing date.
        Demande sans_jour = a.demande;
        sans_jour.periode.reset();
        if (!dit("NON_TRANSFORME")) sans_jour.mots.emplace_back("NON_TRANSFORME");
        sans_jour.mots.insert(std::ranges::find(sans_jour.mots, "PREVU"), "SANS");
        if (listes::planifier(l, sans_jour))
            if (const Reponse eux = compter({a.db, sans_jour, a.jour, {}}); !eux.rien) {
                r.texte += "\n" + eux.texte;
                // The table of what has a date is kept where there is one.
                if (!r.tableau) r.tableau = eux.tableau;
                r.rien = false;
            }
    }
    if (const auto brouillons = r.rien ? en_brouillon(a.demande, l) : std::nullopt)
        if (const Reponse eux = compter({a.db, *brouillons, a.jour, a.periode}); !eux.rien) r.texte = eux.texte + "\n" + r.texte;
    return r;
}

}  // namespace assistant::outils

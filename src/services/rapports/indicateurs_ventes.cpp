#include "services/rapports/indicateurs_ventes.h"

#include "base/textes.h"
#include "db/lecteurs.h"
#include "modules/articles_model.h"
#include "modules/reste_a_payer.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <unordered_map>

namespace indicateurs {

using namespace documents_comptes;

namespace {

const std::string FACTUREE = "e.type_document = 'FACTURE_VENTE'";

std::string somme(const char* colonne, const char* nom) {
    return "SUM(" + montant(colonne) + ") AS " + nom;
}
std::string jour(const char* fonction, const char* nom) {
    return std::string(fonction) + "(" + JOUR_FACTURE + ") AS " + nom;
}
/// Who bought: not who only brought something back.
const std::string CLIENTS = "COUNT(DISTINCT CASE WHEN " + FACTUREE + " THEN e.tiers_id END) AS nb_clients";

Condition lignes_vendues(const FiltreVentes& filtre) {
    Condition c = documents(Sens::VENTE, filtre.periode, filtre.perimetre);
    c.et(LIGNE_COMPTE);
    if (filtre.client_id) c.et("e.tiers_id = ?", {filtre.client_id});
    return c;
}

/// On the label of the family `f`.
void garder_famille(Condition& c, const std::string& famille) {
    if (famille == SANS_FAMILLE)
        c.et("f.libelle IS NULL");
    else if (!famille.empty())
        c.et("f.libelle = ?", {famille});
}

std::string ordre(const FiltreVentes& filtre, const std::string& colonne, const char* ensuite) {
    return " ORDER BY " + colonne + (filtre.croissant ? " ASC, " : " DESC, ") + ensuite;
}

Page premiers(std::int64_t limite) {
    return limite > 0 ? Page{limite, {}} : Page{};
}

void ajouter_taux(std::vector<Row>& rows, const char* base = "ca_ht") {
    for (Row& r : rows) r.mettre("taux_marge", taux(r.reel("marge_ht"), r.reel(base)));
}

/// A long period as a few of whole months, to be read side by side.
std::vector<Periode> couper(const Periode& periode) {
    const auto mois = mois_entre(periode.debut, periode.fin);
    const std::size_t nombre = std::clamp<std::size_t>(mois.size() / 3, 1, 4);
    std::vector<Periode> parts(nombre, periode);
    for (std::size_t i = 1; i < nombre; ++i) {
        const Date debut = Date::lire(mois[i * mois.size() / nombre] + "-01").value();
        parts[i].debut = debut.texte();
        parts[i - 1].fin = debut.plus_jours(-1).texte();
    }
    return parts;
}

/// What `lire` says of each part of the period.
template <typename Lire>
auto lire_par_parts(DatabaseWorker& db, const FiltreVentes& filtre, Lire lire) {
    const auto periodes = couper(filtre.periode);
    std::vector<decltype(lire(db, filtre))> lus(periodes.size());
    std::vector<std::function<void(DatabaseWorker&)>> parts;
    for (std::size_t i = 0; i < periodes.size(); ++i)
        parts.push_back([&, i](DatabaseWorker& autre) {
            FiltreVentes part = filtre;
            part.periode = periodes[i];
            lus[i] = lire(autre, part);
        });
    lecteurs::repartir(db, parts);
    return lus;
}

/// Rows of `mois`, `nombre` and `montant` as one entry a `cle`. There may be a quarter of a million of them: none is kept.
template <typename Creer>
std::vector<Mensuel> par_mois(DatabaseWorker& db, const std::string& sql, const Params& valeurs, const char* cle, Creer creer) {
    std::map<std::string, Mensuel> entrees;
    auto entree = entrees.end();
    db.parcourir(sql, valeurs, [&](const Row& r) {
        // Those of one entry mostly follow each other.
        if (const std::string voulue = r.texte(cle); entree == entrees.end() || entree->first != voulue) {
            entree = entrees.find(voulue);
            if (entree == entrees.end()) entree = entrees.emplace(voulue, creer(r)).first;
        }
        Mensuel& m = entree->second;
        const Mensuel::Cellule c{r.reel("nombre"), r.reel("montant")};
        m.mois[r.texte("mois")] = c;
        m.total.nombre += c.nombre;
        m.total.montant += c.montant;
        return true;
    });
    std::vector<Mensuel> liste;
    for (auto& [_, m] : entrees) liste.push_back(std::move(m));
    return liste;
}

std::vector<Row> lire_ventes_par_article(DatabaseWorker& db, const FiltreVentes& filtre, bool seulement_vendus) {
    Condition c = lignes_vendues(filtre);
    // Read where it is needed alone: the index has all else.
    const std::string libre =
        "CASE WHEN l.article_code IS NULL THEN (SELECT t.designation FROM lignes_documents t WHERE t.id = l.id) END";
    const std::string lignes =
        "SELECT l.article_code, MAX(" + libre + ") AS texte, SUM(" + QUANTITE + ") AS qte, SUM(" + QUANTITE_COUTEE +
        ") AS coutee, " + somme("l.total_ligne_ht", "ca_ht") + ", " + somme("l.total_ligne_ttc", "ca_ttc") +
        (filtre.montants_seuls ? ""
                               : ", COUNT(DISTINCT CASE WHEN " + FACTUREE + " THEN e.id END) AS nb_documents, " + CLIENTS + ", " +
                                     jour("MIN", "premiere_vente") + ", " + jour("MAX", "derniere_vente")) +
        " FROM " + LIGNES + " WHERE " + c.sql + " GROUP BY l.article_code, " + libre;
    Condition gardes{perimetre_ventes::clause_articles(filtre.perimetre, "a"), std::move(c.valeurs)};
    garder_famille(gardes, filtre.famille);
    gardes.cherche(db, filtre.recherche, {"a.code", "a.designation", "v.texte"});
    if (seulement_vendus) gardes.et("v.qte > 0");
    const std::string marge = "v.ca_ht - v.coutee * " + COUT;
    return db.fetch_all(
        "SELECT COALESCE(v.article_code, '') AS code, COALESCE(a.designation, v.texte) AS designation,"
        " a.famille_code, f.libelle AS famille, v.qte, v.ca_ht, v.ca_ttc, " +
            COUT + " AS cout_unit, " + marge + " AS marge_ht, 0 AS taux_marge, 0 AS prix_vente_moy, " +
            (filtre.montants_seuls ? "" : "v.nb_documents, v.nb_clients, v.premiere_vente, v.derniere_vente, ") + STOCK +
            " AS stock_reel FROM (" + lignes +
            ") v LEFT JOIN articles a ON a.code = v.article_code"
            " LEFT JOIN familles_articles f ON f.code = a.famille_code" +
            COUTS + " WHERE " + gardes.sql +
            ordre(filtre,
                  filtre.tri == Tri::QTE     ? "v.qte"
                  : filtre.tri == Tri::MARGE ? marge
                                             : "v.ca_ht",
                  "v.article_code"),
        gardes.valeurs, premiers(filtre.limite));
}

/// Of a whole catalogue a part of the period is added up by each of several readers.
std::vector<Row> ventes_de_tous_les_articles(DatabaseWorker& db, const FiltreVentes& filtre) {
    auto lus = lire_par_parts(
        db, filtre, [](DatabaseWorker& autre, const FiltreVentes& part) { return lire_ventes_par_article(autre, part, false); });

    std::vector<Row> rows = std::move(lus.front());
    if (lus.size() == 1) return rows;
    std::unordered_map<std::string, std::size_t> places;
    const auto cle = [](const Row& r) { return r.est_vide("code") ? "\n" + r.texte("designation") : r.texte("code"); };
    for (std::size_t i = 0; i < rows.size(); ++i) places.emplace(cle(rows[i]), i);
    for (auto lu = lus.begin() + 1; lu != lus.end(); ++lu)
        for (Row& r : *lu) {
            const auto [place, nouvelle] = places.emplace(cle(r), rows.size());
            if (nouvelle)
                rows.push_back(std::move(r));
            else
                for (const char* somme : {"qte", "ca_ht", "ca_ttc", "marge_ht"}) {
                    Row& connue = rows[place->second];
                    connue.mettre(somme, connue.reel(somme) + r.reel(somme));
                }
        }
    const char* tri = filtre.tri == Tri::QTE ? "qte" : filtre.tri == Tri::MARGE ? "marge_ht" : "ca_ht";
    std::ranges::sort(rows, [&](const Row& a, const Row& b) {
        const double x = a.reel(tri), y = b.reel(tri);
        return x != y ? (x < y) == filtre.croissant : a["code"].vue() < b["code"].vue();
    });
    return rows;
}

}  // namespace

std::vector<Row> ventes_par_article(DatabaseWorker& db, const FiltreVentes& filtre, bool seulement_vendus) {
    // What chooses among the articles wants their whole sums; a server would send them once for each part.
    const bool tous = db.est_sqlite() && filtre.montants_seuls && !filtre.limite && !seulement_vendus;
    auto rows = tous ? ventes_de_tous_les_articles(db, filtre) : lire_ventes_par_article(db, filtre, seulement_vendus);
    ajouter_taux(rows);
    for (Row& r : rows) {
        if (r.est_null("famille")) r.mettre("famille", SANS_FAMILLE);
        r.mettre("prix_vente_moy", r.reel("qte") == 0 ? 0 : r.reel("ca_ht") / r.reel("qte"));
    }
    return rows;
}

std::vector<Row> ventes_par_famille(DatabaseWorker& db, const FiltreVentes& filtre, bool inclure_inactives) {
    Condition c = lignes_vendues(filtre);
    c.et(perimetre_ventes::clause_articles(filtre.perimetre, "a"));
    garder_famille(c, filtre.famille);
    // Lines are added up by article before anybody asks for its family and its cost.
    const Condition l = lignes_vendues(filtre);
    Condition f{perimetre_ventes::clause_articles(filtre.perimetre, "a"), l.valeurs};
    garder_famille(f, filtre.famille);
    const std::string sommes =
        "SELECT COALESCE(a.famille_code, '') AS famille_code, MAX(f.libelle) AS famille, SUM(v.qte) AS qte,"
        " SUM(v.ca_ht) AS ca_ht, SUM(v.ca_ttc) AS ca_ttc, SUM(v.ca_ht) - SUM(v.coutee * " +
        COUT +
        ") AS marge_ht, 0 AS taux_marge, COUNT(v.article_code) AS nb_articles, 0 AS nb_clients,"
        " 0 AS nb_documents, MAX(v.derniere_vente) AS derniere_vente FROM (SELECT l.article_code, SUM(" +
        QUANTITE + ") AS qte, SUM(" + QUANTITE_COUTEE + ") AS coutee, " + somme("l.total_ligne_ht", "ca_ht") + ", " +
        somme("l.total_ligne_ttc", "ca_ttc") + ", " + jour("MAX", "derniere_vente") + " FROM " + LIGNES + " WHERE " + l.sql +
        " GROUP BY l.article_code) v LEFT JOIN articles a ON a.code = v.article_code"
        " LEFT JOIN familles_articles f ON f.code = a.famille_code" +
        COUTS + " WHERE " + f.sql + " GROUP BY a.famille_code";
    const std::string nombres =
        "SELECT COALESCE(a.famille_code, '') AS famille_code, " + CLIENTS + ", COUNT(DISTINCT CASE WHEN " + FACTUREE +
        " THEN e.id END) AS nb_documents FROM " + LIGNES +
        " LEFT JOIN articles a ON a.code = l.article_code LEFT JOIN familles_articles f ON f.code = a.famille_code WHERE " +
        c.sql + " GROUP BY a.famille_code";
    std::vector<Row> rows;
    std::map<std::string, Row> comptes;
    std::vector<std::function<void(DatabaseWorker&)>> parts = {
        [&](DatabaseWorker& autre) { rows = autre.fetch_all(sommes, f.valeurs); }};
    if (!filtre.montants_seuls)
        parts.emplace_back([&](DatabaseWorker& autre) {
            for (Row& r : autre.fetch_all(nombres, c.valeurs)) comptes[r.texte("famille_code")] = std::move(r);
        });
    lecteurs::repartir(db, parts);
    for (Row& r : rows)
        for (const char* colonne : {"nb_clients", "nb_documents"})
            r.mettre(colonne, comptes[r.texte("famille_code")].entier(colonne));
    ajouter_taux(rows);
    std::set<std::string> vues;
    for (Row& r : rows) {
        if (r.est_null("famille")) r.mettre("famille", SANS_FAMILLE);
        vues.insert(r.texte("famille_code"));
    }
    std::ranges::stable_sort(rows, [](const Row& a, const Row& b) {
        const double x = a.reel("ca_ht"), y = b.reel("ca_ht");
        return x != y ? x > y : a.texte("famille_code") < b.texte("famille_code");
    });
    if (inclure_inactives)
        for (const Row& f : db.fetch_all("SELECT code, libelle FROM familles_articles" +
                                         (filtre.perimetre == PerimetreVentes::ABONNEMENTS
                                              ? ""
                                              : " WHERE " + articles_model::familles_hors_abonnement()) +
                                         " ORDER BY libelle"))
            if (!vues.contains(f.texte("code")))
                rows.push_back({{"famille_code", f["code"]},
                                {"famille", f["libelle"]},
                                {"qte", 0.0},
                                {"ca_ht", 0.0},
                                {"ca_ttc", 0.0},
                                {"marge_ht", 0.0},
                                {"taux_marge", nullptr},
                                {"nb_articles", 0},
                                {"nb_clients", 0},
                                {"nb_documents", 0},
                                {"derniere_vente", nullptr}});
    return rows;
}

std::vector<Row> ventes_par_client(DatabaseWorker& db, const FiltreVentes& filtre, bool avec_marge) {
    avec_marge = avec_marge || filtre.tri == Tri::QTE || filtre.tri == Tri::MARGE;
    Condition c = documents(Sens::VENTE, filtre.periode, filtre.perimetre);
    if (filtre.client_id) c.et("e.tiers_id = ?", {filtre.client_id});
    const std::string autres = filtre.montants_seuls
                                   ? ""
                                   : ", SUM(" + FACTURE + ") AS nb_documents, " + somme("e.montant_regle", "montant_regle") +
                                         ", " + somme("e.montant_restant", "montant_restant") + ", " +
                                         jour("MIN", "premiere_vente") + ", " + jour("MAX", "derniere_vente");
    std::string tables = "(SELECT e.tiers_id, " + somme("e.total_net_ht", "ca_ht") + ", " + somme("e.total_ttc", "ca_ttc") +
                         autres + " FROM entetes_documents e WHERE " + c.sql +
                         " GROUP BY e.tiers_id) v JOIN clients c ON c.id = v.tiers_id",
                marge;
    Condition gardes{.valeurs = std::move(c.valeurs)};
    if (avec_marge) {
        const Condition l = lignes_vendues(filtre);
        tables += " LEFT JOIN (SELECT e.tiers_id, SUM(" + QUANTITE + ") AS qte, " + somme("l.total_ligne_ht", "lignes_ht") +
                  ", SUM(" + montant("l.total_ligne_ht") + ") - SUM((" + QUANTITE_COUTEE + ") * " + COUT + ") AS marge_ht FROM " +
                  LIGNES + " LEFT JOIN articles a ON a.code = l.article_code" + COUTS + " WHERE " + l.sql +
                  " GROUP BY e.tiers_id) m ON m.tiers_id = v.tiers_id";
        marge =
            ", COALESCE(m.qte, 0) AS qte, COALESCE(m.marge_ht, 0) AS marge_ht, COALESCE(m.lignes_ht, 0) AS lignes_ht,"
            " 0 AS taux_marge";
        gardes.valeurs.insert(gardes.valeurs.end(), l.valeurs.begin(), l.valeurs.end());
    }
    gardes.cherche(db, filtre.recherche, {"c.code", "c.raison_sociale"});
    const auto tri = [&]() -> std::string {
        switch (filtre.tri) {
            case Tri::QTE: return "COALESCE(m.qte, 0)";
            case Tri::MARGE: return "COALESCE(m.marge_ht, 0)";
            case Tri::TTC: return "v.ca_ttc";
            case Tri::NB: return "v.nb_documents";
            default: return "v.ca_ht";
        }
    };
    auto rows = db.fetch_all(
        std::string("SELECT v.tiers_id, c.code, c.raison_sociale AS nom, v.ca_ht, v.ca_ttc") +
            (filtre.montants_seuls ? ""
                                   : ", v.nb_documents, v.montant_regle, v.montant_restant, v.premiere_vente, v.derniere_vente") +
            marge + " FROM " + tables + " WHERE " + gardes.sql + ordre(filtre, tri(), "c.code"),
        gardes.valeurs, premiers(filtre.limite));
    if (avec_marge) ajouter_taux(rows, "lignes_ht");
    return rows;
}

/// A part of the period, whose lines without article have no label yet.
static std::vector<Mensuel> lire_articles_par_mois(DatabaseWorker& db, const FiltreVentes& f) {
    Condition c = lignes_vendues(f);
    Condition libres, articles;  // what is looked for: in the text of lines without article, in the others' article
    libres.cherche(db, f.recherche, {"l.designation"});
    articles.cherche(db, f.recherche, {"a.code", "a.designation"});
    if (!f.recherche.empty()) c.et("(l.article_code IS NOT NULL OR " + libres.sql + ")", libres.valeurs);
    const std::string mois = db.date_key_expr("e.date_document");
    const std::string lignes = "SELECT l.article_code, " + mois + " AS mois, SUM(" + QUANTITE + ") AS nombre, " +
                               somme("l.total_ligne_ht", "montant") + " FROM " + LIGNES + " WHERE " + c.sql +
                               " GROUP BY l.article_code, " + mois;
    Condition gardes{perimetre_ventes::clause_articles(f.perimetre, "a"), std::move(c.valeurs)};
    if (!f.recherche.empty()) gardes.et("(v.article_code IS NULL OR " + articles.sql + ")", articles.valeurs);
    return par_mois(db,
                    "SELECT COALESCE(v.article_code, '') AS code, a.designation, v.mois, v.nombre, v.montant FROM (" + lignes +
                        ") v LEFT JOIN articles a ON a.code = v.article_code WHERE " + gardes.sql,
                    gardes.valeurs, "code",
                    [](const Row& r) { return Mensuel{.code = r.texte("code"), .libelle = r.texte("designation")}; });
}

std::vector<Mensuel> ventes_articles_par_mois(DatabaseWorker& db, const FiltreVentes& filtre) {
    FiltreVentes f = filtre;
    if (f.periode.fin < f.periode.debut) std::swap(f.periode.debut, f.periode.fin);
    auto lus = lire_par_parts(db, f, lire_articles_par_mois);

    std::map<std::string, Mensuel> articles;
    for (auto& part : lus)
        for (Mensuel& m : part) {
            const auto [connu, nouveau] = articles.try_emplace(m.code, m);
            if (nouveau) continue;
            connu->second.mois.merge(m.mois);
            connu->second.total.nombre += m.total.nombre;
            connu->second.total.montant += m.total.montant;
        }
    std::vector<Mensuel> liste;
    for (auto& [code, m] : articles) {
        if (code.empty()) m.libelle = tr("Lignes sans article");
        liste.push_back(std::move(m));
    }
    return liste;
}

std::vector<Mensuel> ca_clients_par_mois(DatabaseWorker& db, const FiltreVentes& filtre) {
    FiltreVentes f = filtre;
    if (f.periode.fin < f.periode.debut) std::swap(f.periode.debut, f.periode.fin);
    Condition c = documents(Sens::VENTE, f.periode, f.perimetre);
    const std::string mois = db.date_key_expr("e.date_document");
    const std::string entetes = "SELECT e.tiers_id, " + mois + " AS mois, SUM(" + FACTURE + ") AS nombre, " +
                                somme("e.total_net_ht", "montant") + " FROM entetes_documents e WHERE " + c.sql +
                                " GROUP BY e.tiers_id, " + mois;
    Condition gardes{.valeurs = std::move(c.valeurs)};
    gardes.cherche(db, f.recherche, {"c.code", "c.raison_sociale"});
    auto liste =
        par_mois(db,
                 "SELECT v.tiers_id, c.code, c.raison_sociale, v.mois, v.nombre, v.montant FROM (" + entetes +
                     ") v JOIN clients c ON c.id = v.tiers_id WHERE " + gardes.sql,
                 gardes.valeurs, "tiers_id", [](const Row& r) {
                     return Mensuel{.id = r.entier("tiers_id"), .code = r.texte("code"), .libelle = r.texte("raison_sociale")};
                 });
    std::ranges::stable_sort(liste, [](const Mensuel& a, const Mensuel& b) { return comparer(a.libelle, b.libelle) < 0; });
    return liste;
}

std::vector<Row> articles_invendus(DatabaseWorker& db, const FiltreInvendus& filtre) {
    const Date jour = date_reference(db, filtre.jour);
    Condition c{"a.est_actif = 1 AND a.est_vendu = 1 AND " + articles_model::hors_abonnement("a")};
    garder_famille(c, filtre.famille);
    c.cherche(db, filtre.recherche, {"a.code", "a.designation"});
    if (filtre.en_stock) c.et(STOCK + " > 0");
    auto rows = db.fetch_all(
        "SELECT a.code, a.designation, a.famille_code, f.libelle AS famille, a.date_creation AS derniere_vente,"
        " 0 AS jours_sans_vente, " +
            STOCK +
            " AS stock_reel, COALESCE(s.valeur, 0) AS valeur_stock FROM articles a"
            " LEFT JOIN familles_articles f ON f.code = a.famille_code" +
            COUTS + " WHERE " + c.sql,
        c.valeurs);
    // What sold lately is found from the last sales backwards, until few are left whose own sales have to be looked for.
    const std::string vente = FACTUREE + " AND " + reste_a_payer::comptes("e") + " AND " + LIGNE_COMPTE;
    std::unordered_map<std::string, std::string> vendus;
    Date fin = jour;
    for (int jours = 30; jours <= 240 && std::ssize(rows) - std::ssize(vendus) > 100; jours *= 2) {
        const Date debut = fin.plus_jours(-jours);
        Condition recentes{vente + " AND l.article_code IS NOT NULL"};
        recentes.dans("e.date_document", {debut.texte(), fin.texte()});
        for (const Row& r : db.fetch_all("SELECT l.article_code, MAX(e.date_document) AS jour FROM " + LIGNES + " WHERE " +
                                             recentes.sql + " GROUP BY l.article_code",
                                         recentes.valeurs))
            vendus.try_emplace(r.texte("article_code"), r.texte("jour"));
        fin = debut.plus_jours(-1);
    }
    std::vector<std::pair<std::string, std::size_t>> ordre;  // by the day since which each waits
    for (std::size_t i = 0; i < rows.size(); ++i) {
        Row& r = rows[i];
        const std::string code = r.texte("code"), creation = r.texte("derniere_vente");
        const auto connu = vendus.find(code);
        r.mettre("derniere_vente", connu != vendus.end() ? Value(connu->second)
                                                         : db.fetch_scalar("SELECT MAX(e.date_document) FROM " + LIGNES +
                                                                               " WHERE l.article_code = ? AND " + vente,
                                                                           {code}));
        const auto depuis = Date::lire(r.est_null("derniere_vente") ? creation : r.texte("derniere_vente"));
        r.mettre("jours_sans_vente", depuis ? Value(jour - *depuis) : Value());
        if (r.est_null("famille")) r.mettre("famille", SANS_FAMILLE);
        if (r.entier("jours_sans_vente") >= filtre.depuis_jours) ordre.emplace_back(depuis ? depuis->texte() : "~", i);
    }
    std::ranges::sort(ordre, [&](const auto& a, const auto& b) {
        return a.first != b.first ? a.first < b.first : rows[a.second]["code"].vue() < rows[b.second]["code"].vue();
    });
    if (filtre.limite > 0 && std::ssize(ordre) > filtre.limite) ordre.resize(static_cast<std::size_t>(filtre.limite));
    std::vector<Row> choisis;
    for (const auto& [_, i] : ordre) choisis.push_back(std::move(rows[i]));
    return choisis;
}

namespace {

/// All that clients ever bought, with the same names as `ventes_par_client`.
std::string historique(const Condition& c) {
    return "(SELECT e.tiers_id, SUM(" + FACTURE + ") AS nb_documents, " + somme("e.total_ttc", "ca_ttc") + ", " +
           jour("MIN", "premiere_vente") + ", " + jour("MAX", "derniere_vente") +
           " FROM entetes_documents e WHERE e.tiers_type = 'CLIENT' AND " + c.sql + " GROUP BY e.tiers_id) v";
}

}  // namespace

std::vector<Row> clients_inactifs(DatabaseWorker& db, const FiltreInactifs& filtre) {
    const Date jour = date_reference(db, filtre.jour);
    Condition c = documents(Sens::VENTE, {}, filtre.perimetre);
    c.valeurs.emplace_back(jour.plus_jours(-filtre.depuis_jours).texte());
    auto rows = db.fetch_all(
        "SELECT c.id AS tiers_id, c.code, c.raison_sociale AS nom, c.telephone1, c.mobile, c.email,"
        " COALESCE(v.nb_documents, 0) AS nb_documents, v.ca_ttc, v.derniere_vente, 0 AS jours_sans_achat"
        " FROM clients c LEFT JOIN " +
            historique(c) + " ON v.tiers_id = c.id WHERE c.est_actif = 1 AND (v.derniere_vente < ?" +
            (filtre.inclure_jamais ? " OR v.derniere_vente IS NULL)" : ")") +
            " ORDER BY CASE WHEN v.derniere_vente IS NULL THEN 1 ELSE 0 END, v.ca_ttc DESC, c.code",
        c.valeurs, premiers(filtre.limite));
    for (Row& r : rows) {
        const auto derniere = Date::lire(r.texte("derniere_vente"));
        r.mettre("jours_sans_achat", derniere ? Value(jour - *derniere) : Value());
    }
    return rows;
}

std::vector<Row> nouveaux_clients(DatabaseWorker& db, const Periode& periode, PerimetreVentes perimetre) {
    Condition c = documents(Sens::VENTE, {}, perimetre);
    Condition gardes{.valeurs = c.valeurs};
    gardes.dans("v.premiere_vente", periode);
    std::map<std::int64_t, Row> achats;
    for (Row& r : ventes_par_client(db, {.periode = periode, .perimetre = perimetre}))
        achats[r.entier("tiers_id")] = std::move(r);
    auto rows = db.fetch_all(
        "SELECT c.id AS tiers_id, c.code, c.raison_sociale AS nom, v.premiere_vente, 0 AS nb_documents,"
        " 0 AS ca_ttc FROM clients c JOIN " +
            historique(c) + " ON v.tiers_id = c.id WHERE " + gardes.sql + " ORDER BY c.code",
        gardes.valeurs);
    for (Row& r : rows) {
        const Row& achat = achats[r.entier("tiers_id")];
        r.mettre("nb_documents", achat.entier("nb_documents")).mettre("ca_ttc", achat.reel("ca_ttc"));
    }
    std::ranges::stable_sort(rows, [](const Row& a, const Row& b) { return a.reel("ca_ttc") > b.reel("ca_ttc"); });
    return rows;
}

std::vector<Row> variation_ventes(DatabaseWorker& db, Axe axe, const Periode& periode, const Periode& reference,
                                  PerimetreVentes perimetre, std::int64_t limite) {
    struct Part {
        std::string libelle;
        double ca = 0, avant = 0, qte = 0, qte_avant = 0;
    };
    std::map<std::string, Part> parts;
    double total = 0;
    const auto lire = [&](const Periode& p, double Part::*ca, double Part::*qte, int signe) {
        const FiltreVentes filtre{.periode = p, .perimetre = perimetre};
        const char *cle = axe == Axe::ARTICLE   ? "code"
                          : axe == Axe::FAMILLE ? "famille_code"
                                                : "tiers_id",
                   *libelle = axe == Axe::ARTICLE   ? "designation"
                              : axe == Axe::FAMILLE ? "famille"
                                                    : "nom";
        for (const Row& r : axe == Axe::ARTICLE   ? ventes_par_article(db, filtre)
                            : axe == Axe::FAMILLE ? ventes_par_famille(db, filtre)
                                                  : ventes_par_client(db, filtre)) {
            Part& part = parts[r.texte(cle)];
            if (part.libelle.empty()) part.libelle = r.texte(libelle);
            part.*ca += r.reel("ca_ht");
            part.*qte += r.reel("qte");
            total += signe * r.reel("ca_ht");
        }
    };
    lire(periode, &Part::ca, &Part::qte, 1);
    lire(reference, &Part::avant, &Part::qte_avant, -1);
    std::vector<Row> rows;
    for (const auto& [cle, p] : parts) {
        const auto change = evolution(p.ca, p.avant);
        Row r{{"cle", cle},
              {"libelle", p.libelle},
              {"ca", p.ca},
              {"ca_reference", p.avant},
              {"ecart", p.ca - p.avant},
              {"evolution", change ? Value(*change) : Value()},
              {"part_ecart", taux(p.ca - p.avant, total)}};
        if (axe == Axe::ARTICLE) r.mettre("qte", p.qte).mettre("qte_reference", p.qte_avant);
        rows.push_back(std::move(r));
    }
    std::ranges::stable_sort(rows,
                             [](const Row& a, const Row& b) { return std::abs(a.reel("ecart")) > std::abs(b.reel("ecart")); });
    if (limite > 0 && std::ssize(rows) > limite) rows.resize(static_cast<std::size_t>(limite));
    return rows;
}

}  // namespace indicateurs

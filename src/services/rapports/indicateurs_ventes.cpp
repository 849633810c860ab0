#include "services/rapports/indicateurs_ventes.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/lecteurs.h"
#include "modules/articles_model.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <unordered_map>

namespace indicateurs {

using namespace documents_comptes;

namespace {

/// A column of `v`, added up or as it is.
std::string somme(const char* colonne, const char* nom) {
    return std::string("SUM(v.") + colonne + ") AS " + nom;
}
/// The day of a sale, which a return is not.
const std::string JOUR_VENTE = "CASE WHEN v.piece IS NOT NULL THEN v.jour END";

/// What clients bought in all, beside its amounts.
const std::string HISTORIQUE =
    ", COUNT(v.piece) AS nb_documents, SUM(v.regle) AS montant_regle, SUM(v.restant) AS montant_restant, MIN(" + JOUR_VENTE +
    ") AS premiere_vente, MAX(" + JOUR_VENTE + ") AS derniere_vente";

Vendu vendu(const FiltreVentes& filtre) {
    return {.periode = filtre.periode, .perimetre = filtre.perimetre, .client = filtre.client_id};
}

/// On the label of the family `f`.
void garder_famille(Condition& c, const std::string& famille) {
    if (famille == SANS_FAMILLE)
        c.et("f.libelle IS NULL");
    else if (!famille.empty())
        c.et("f.libelle = ?", {famille});
}

/// Lines without article are looked for by their text; the others by their article, once they are added up.
void chercher_textes(DatabaseWorker& db, Condition& lignes, const FiltreVentes& filtre) {
    if (filtre.recherche.empty()) return;
    Condition textes;
    textes.cherche(db, filtre.recherche, {"v.texte"});
    lignes.et("(v.article_code IS NOT NULL OR " + textes.sql + ")", textes.valeurs);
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

/// Rows of a key, a month, a number and an amount, in this order, as one entry a key; several of one month are added up. There may be
/// half a million of them: none is kept.
template <typename Creer>
std::vector<Mensuel> par_mois(DatabaseWorker& db, const std::string& sql, const Params& valeurs, Creer creer) {
    std::unordered_map<std::string, Mensuel> entrees;
    db.parcourir(sql, valeurs, [&](const Row& r) {
        const std::string cle = r.valeur(0).texte();
        auto entree = entrees.find(cle);
        if (entree == entrees.end()) entree = entrees.emplace(cle, creer(r)).first;
        Mensuel& m = entree->second;
        const double nombre = r.valeur(2).reel(), montant = r.valeur(3).reel();
        Mensuel::Cellule& cellule = m.mois[r.valeur(1).texte()];
        cellule.nombre += nombre, m.total.nombre += nombre;
        cellule.montant += montant, m.total.montant += montant;
        return true;
    });
    std::vector<Mensuel> liste;
    for (auto& [_, m] : entrees) liste.push_back(std::move(m));
    return liste;
}

/// What was sold of one article, or of the lines without article under one text.
struct Somme {
    double qte = 0, coutee = 0, ht = 0, ttc = 0;
    std::int32_t premiere = 0, derniere = 0;  // days, 20260131: there may be a hundred thousand of these

    void ajouter(const Somme& autre) {
        qte += autre.qte, coutee += autre.coutee, ht += autre.ht, ttc += autre.ttc;
        if (autre.premiere && (!premiere || autre.premiere < premiere)) premiere = autre.premiere;
        derniere = std::max(derniere, autre.derniere);
    }
};
std::int32_t en_jour(std::string_view date) {
    std::int32_t jour = 0;
    for (const char c : date.substr(0, 10))
        if (c != '-') jour = 10 * jour + (c - '0');
    return jour;
}
Value en_date(std::int32_t jour) {
    return jour ? Value(Date{jour / 10'000, jour / 100 % 100, jour % 100}.texte()) : Value();
}
constexpr char LIBRE = '\n';  // begins the key of a text, as no code does
using Sommes = std::unordered_map<std::string, Somme>;

/// SQLite sorts whatever it groups, which takes longer than all the rest: it gives lines as they come, added up here. Servers send
/// the sums.
Sommes lire_sommes(DatabaseWorker& db, const FiltreVentes& filtre) {
    const bool grouper = !db.est_sqlite();
    const auto champ = [&](const char* fonction, const std::string& valeur, const char* nom) {
        return ", " + (grouper ? fonction + ("(" + valeur + ")") : valeur) + " AS " + nom;
    };
    Table lignes = lignes_vendues(db, vendu(filtre));
    Condition c{.valeurs = std::move(lignes.valeurs)};
    chercher_textes(db, c, filtre);
    Sommes sommes;
    db.parcourir("SELECT v.article_code, v.texte" + champ("SUM", "v.qte", "qte") + champ("SUM", "v.coutee", "coutee") +
                     champ("SUM", "v.ht", "ht") + champ("SUM", "v.ttc", "ttc") +
                     (filtre.montants_seuls
                          ? ""
                          : champ("MIN", JOUR_VENTE, "premiere_vente") + champ("MAX", JOUR_VENTE, "derniere_vente")) +
                     " FROM " + lignes.sql + " WHERE " + c.sql + (grouper ? " GROUP BY v.article_code, v.texte" : ""),
                 c.valeurs, [&](const Row& r) {
                     const Value& code = r.valeur(0);
                     Somme une{r.valeur(2).reel(), r.valeur(3).reel(), r.valeur(4).reel(), r.valeur(5).reel()};
                     if (!filtre.montants_seuls) une.premiere = en_jour(r.valeur(6).vue()), une.derniere = en_jour(r.valeur(7).vue());
                     sommes[code.est_null() ? LIBRE + r.valeur(1).texte() : code.texte()].ajouter(une);
                     return true;
                 });
    return sommes;
}
Sommes sommer(DatabaseWorker& db, const FiltreVentes& filtre) {
    if (!db.est_sqlite()) return lire_sommes(db, filtre);
    auto lues = lire_par_parts(db, filtre, lire_sommes);
    Sommes& sommes = lues.front();
    for (auto part = lues.begin() + 1; part != lues.end(); ++part)
        for (const auto& [cle, somme] : *part) sommes[cle].ajouter(somme);
    return std::move(sommes);
}

/// Who bought, and on how many invoices and tickets, by the value of `cle` of the article `a`.
struct Nombres {
    std::int64_t nb_clients = 0, nb_documents = 0;
    std::vector<std::int64_t> clients = {}, documents = {};  // those of SQLite, which come line by line
};
std::unordered_map<std::string, Nombres> lire_nombres(DatabaseWorker& db, const FiltreVentes& filtre, const std::string& cle) {
    const bool grouper = !db.est_sqlite();
    const Table lignes = lignes_vendues(db, vendu(filtre));
    std::unordered_map<std::string, Nombres> nombres;
    const auto noter = [](std::vector<std::int64_t>& vus, const Value& un) {
        if (!un.est_null() && (vus.empty() || vus.back() != un.entier())) vus.push_back(un.entier());
    };
    db.parcourir("SELECT " + cle + " AS cle, " +
                     (grouper ? "COUNT(DISTINCT v.client) AS clients, COUNT(DISTINCT v.piece) AS pieces" : "v.client, v.piece") +
                     " FROM " + lignes.sql + " LEFT JOIN articles a ON a.code = v.article_code WHERE v.piece IS NOT NULL" +
                     (grouper ? " GROUP BY " + cle : ""),
                 lignes.valeurs, [&](const Row& r) {
                     Nombres& n = nombres[r.valeur(0).texte()];
                     if (grouper) {
                         n.nb_clients = r.valeur(1).entier(), n.nb_documents = r.valeur(2).entier();
                     } else {
                         noter(n.clients, r.valeur(1));
                         noter(n.documents, r.valeur(2));
                     }
                     return true;
                 });
    const auto compter = [](std::vector<std::int64_t>& vus) {
        std::ranges::sort(vus);
        vus.erase(std::ranges::unique(vus).begin(), vus.end());
        return std::ssize(vus);
    };
    if (!grouper)
        for (auto& [_, n] : nombres) n.nb_clients = compter(n.clients), n.nb_documents = compter(n.documents);
    return nombres;
}

/// The articles among which sales are looked for, with what they cost today, and room for what was sold of them.
void parcourir_articles(DatabaseWorker& db, const FiltreVentes& filtre, const std::function<void(const Row&)>& recevoir) {
    Condition c{perimetre_ventes::clause_articles(filtre.perimetre, "a")};
    garder_famille(c, filtre.famille);
    c.cherche(db, filtre.recherche, {"a.code", "a.designation"});
    db.parcourir("SELECT a.code, a.designation, a.famille_code, f.libelle AS famille, " + COUT + " AS cout_unit, " + STOCK +
                     " AS stock_reel, 0 AS qte, 0 AS ca_ht, 0 AS ca_ttc, 0 AS marge_ht, 0 AS taux_marge, 0 AS prix_vente_moy" +
                     (filtre.montants_seuls
                          ? ""
                          : ", 0 AS nb_documents, 0 AS nb_clients, NULL AS premiere_vente, NULL AS derniere_vente") +
                     " FROM articles a LEFT JOIN familles_articles f ON f.code = a.famille_code" + COUTS +
                     " WHERE " + c.sql,
                 c.valeurs, [&](const Row& article) {
                     recevoir(article);
                     return true;
                 });
}

}  // namespace

std::vector<Row> ventes_par_article(DatabaseWorker& db, const FiltreVentes& filtre, bool seulement_vendus) {
    const Sommes sommes = sommer(db, filtre);
    std::vector<Row> rows;
    const auto ajouter = [&](const Somme& s, Row article) {
        const double qte = arrondi(s.qte, 6), ht = arrondi(s.ht, 6), marge = arrondi(s.ht - s.coutee * article.reel("cout_unit"), 6);
        if (seulement_vendus && qte <= 0) return;
        if (article.est_null("famille")) article.mettre("famille", SANS_FAMILLE);
        article.mettre("qte", qte)
            .mettre("ca_ht", ht)
            .mettre("ca_ttc", arrondi(s.ttc, 6))
            .mettre("marge_ht", marge)
            .mettre("taux_marge", taux(marge, ht))
            .mettre("prix_vente_moy", qte == 0 ? 0 : ht / qte);
        if (!filtre.montants_seuls)
            article.mettre("premiere_vente", en_date(s.premiere)).mettre("derniere_vente", en_date(s.derniere));
        rows.push_back(std::move(article));
    };
    parcourir_articles(db, filtre, [&](const Row& article) {
        if (const auto s = sommes.find(article.texte("code")); s != sommes.end()) ajouter(s->second, article);
    });
    if (filtre.famille.empty() || filtre.famille == SANS_FAMILLE)
        for (const auto& [cle, s] : sommes)
            if (cle.front() == LIBRE)
                ajouter(s, {{"code", ""}, {"designation", cle.substr(1)}, {"famille_code", {}}, {"cout_unit", 0}, {"stock_reel", 0}});

    const char* tri = filtre.tri == Tri::QTE ? "qte" : filtre.tri == Tri::MARGE ? "marge_ht" : "ca_ht";
    std::ranges::sort(rows, [&](const Row& a, const Row& b) {
        const double x = a.reel(tri), y = b.reel(tri);
        return x != y             ? (x < y) == filtre.croissant
               : a["code"] != b["code"] ? a["code"].vue() < b["code"].vue()
                                  : a["designation"].vue() < b["designation"].vue();
    });
    if (filtre.limite > 0 && std::ssize(rows) > filtre.limite) rows.resize(static_cast<std::size_t>(filtre.limite));
    if (filtre.montants_seuls) return rows;
    const auto nombres = lire_nombres(db, filtre, "COALESCE(v.article_code, v.texte)");
    for (Row& r : rows) {
        const auto n = nombres.find(r.texte(r.est_vide("code") ? "designation" : "code"));
        r.mettre("nb_clients", n == nombres.end() ? 0 : n->second.nb_clients)
            .mettre("nb_documents", n == nombres.end() ? 0 : n->second.nb_documents);
    }
    return rows;
}

std::vector<Row> ventes_par_famille(DatabaseWorker& db, const FiltreVentes& filtre, bool inclure_inactives) {
    Sommes sommes;
    std::unordered_map<std::string, Nombres> nombres;
    std::vector<std::function<void(DatabaseWorker&)>> parts = {[&](DatabaseWorker& autre) { sommes = sommer(autre, filtre); }};
    if (!filtre.montants_seuls)
        parts.emplace_back([&](DatabaseWorker& autre) { nombres = lire_nombres(autre, filtre, "a.famille_code"); });
    lecteurs::repartir(db, parts);

    struct Famille {
        Value libelle;
        Somme somme = {};
        double cout = 0;
        std::int64_t articles = 0;
    };
    std::map<std::string, Famille> familles;
    const auto ajouter = [&](const Row& article, const Somme& s) {
        Famille& f = familles.try_emplace(article.texte("famille_code"), Famille{article["famille"]}).first->second;
        f.somme.ajouter(s);
        f.cout += s.coutee * article.reel("cout_unit");
        f.articles += !article.est_vide("code");
    };
    parcourir_articles(db, filtre, [&](const Row& article) {
        if (const auto s = sommes.find(article.texte("code")); s != sommes.end()) ajouter(article, s->second);
    });
    if (filtre.famille.empty() || filtre.famille == SANS_FAMILLE)
        for (const auto& [cle, s] : sommes)
            if (cle.front() == LIBRE) ajouter({}, s);
    if (inclure_inactives)
        for (const Row& f : db.fetch_all("SELECT code, libelle FROM familles_articles" +
                                         (filtre.perimetre == PerimetreVentes::ABONNEMENTS
                                              ? ""
                                              : " WHERE " + articles_model::familles_hors_abonnement())))
            familles.try_emplace(f.texte("code"), Famille{f["libelle"]});

    std::vector<Row> rows;
    for (const auto& [code, f] : familles) {
        const double ht = arrondi(f.somme.ht, 6), marge = arrondi(f.somme.ht - f.cout, 6);
        const Nombres& n = nombres[code];
        rows.push_back({{"famille_code", code},
                        {"famille", f.libelle.est_vide() ? Value(SANS_FAMILLE) : f.libelle},
                        {"qte", arrondi(f.somme.qte, 6)},
                        {"ca_ht", ht},
                        {"ca_ttc", arrondi(f.somme.ttc, 6)},
                        {"marge_ht", marge},
                        {"taux_marge", taux(marge, ht)},
                        {"nb_articles", f.articles},
                        {"nb_clients", n.nb_clients},
                        {"nb_documents", n.nb_documents},
                        {"derniere_vente", en_date(f.somme.derniere)}});
    }
    std::ranges::stable_sort(rows, std::greater(), [](const Row& r) { return r.reel("ca_ht"); });
    return rows;
}

std::vector<Row> ventes_par_client(DatabaseWorker& db, const FiltreVentes& filtre, bool avec_marge) {
    avec_marge = avec_marge || filtre.tri == Tri::QTE || filtre.tri == Tri::MARGE;
    Table pieces = pieces_vendues(db, vendu(filtre));
    Condition gardes{.valeurs = std::move(pieces.valeurs)};
    std::string tables = "(SELECT v.client, " + somme("ht", "ca_ht") + ", " + somme("ttc", "ca_ttc") +
                         (filtre.montants_seuls ? "" : HISTORIQUE) + " FROM " + pieces.sql +
                         " GROUP BY v.client) v JOIN clients c ON c.id = v.client",
                marge;
    if (avec_marge) {
        const Table lignes = lignes_vendues(db, vendu(filtre));
        tables += " LEFT JOIN (SELECT v.client, " + somme("qte", "qte") + ", " + somme("ht", "lignes_ht") +
                  ", SUM(v.ht) - SUM(v.coutee * " + COUT + ") AS marge_ht FROM " + lignes.sql +
                  " LEFT JOIN articles a ON a.code = v.article_code" + COUTS + " GROUP BY v.client) m ON m.client = v.client";
        marge =
            ", COALESCE(m.qte, 0) AS qte, COALESCE(m.marge_ht, 0) AS marge_ht, COALESCE(m.lignes_ht, 0) AS lignes_ht,"
            " 0 AS taux_marge";
        gardes.valeurs.insert(gardes.valeurs.end(), lignes.valeurs.begin(), lignes.valeurs.end());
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
        std::string("SELECT v.client AS tiers_id, c.code, c.raison_sociale AS nom, v.ca_ht, v.ca_ttc") +
            (filtre.montants_seuls ? ""
                                   : ", v.nb_documents, v.montant_regle, v.montant_restant, v.premiere_vente, v.derniere_vente") +
            marge + " FROM " + tables + " WHERE " + gardes.sql + " ORDER BY " + tri() + (filtre.croissant ? " ASC" : " DESC") +
            ", c.code",
        gardes.valeurs, premiers(filtre.limite));
    if (avec_marge) ajouter_taux(rows, "lignes_ht");
    return rows;
}

/// A part of the period.
static std::vector<Mensuel> lire_articles_par_mois(DatabaseWorker& db, const FiltreVentes& filtre) {
    const bool grouper = !db.est_sqlite();
    const std::string mois = db.date_key_expr("v.jour");
    Table lignes = lignes_vendues(db, vendu(filtre));
    Condition c{.valeurs = std::move(lignes.valeurs)};
    chercher_textes(db, c, filtre);
    return par_mois(db,
                    "SELECT COALESCE(v.article_code, '') AS code, " + mois + " AS mois, " +
                        (grouper ? somme("qte", "nombre") + ", " + somme("ht", "montant") : "v.qte AS nombre, v.ht AS montant") +
                        " FROM " + lignes.sql + " WHERE " + c.sql + (grouper ? " GROUP BY v.article_code, " + mois : ""),
                    c.valeurs, [](const Row& r) { return Mensuel{.code = r.valeur(0).texte()}; });
}

std::vector<Mensuel> ventes_articles_par_mois(DatabaseWorker& db, const FiltreVentes& filtre) {
    FiltreVentes f = filtre;
    if (f.periode.fin < f.periode.debut) std::swap(f.periode.debut, f.periode.fin);
    auto lus = lire_par_parts(db, f, lire_articles_par_mois);

    std::unordered_map<std::string, Mensuel> articles;
    for (auto& part : lus)
        for (Mensuel& m : part) {
            const auto [connu, nouveau] = articles.try_emplace(m.code, m);
            if (nouveau) continue;
            connu->second.mois.merge(m.mois);
            connu->second.total.nombre += m.total.nombre;
            connu->second.total.montant += m.total.montant;
        }
    std::vector<Mensuel> liste;
    if (const auto sans = articles.find(""); sans != articles.end()) {
        sans->second.libelle = tr("Lignes sans article");
        liste.push_back(std::move(sans->second));
    }
    Condition c{perimetre_ventes::clause_articles(f.perimetre, "a")};
    c.cherche(db, f.recherche, {"a.code", "a.designation"});
    db.parcourir("SELECT a.code, a.designation FROM articles a WHERE " + c.sql + " ORDER BY a.code", c.valeurs, [&](const Row& a) {
        if (const auto m = articles.find(a.valeur(0).texte()); m != articles.end()) {
            m->second.libelle = a.valeur(1).texte();
            liste.push_back(std::move(m->second));
        }
        return true;
    });
    return liste;
}

std::vector<Mensuel> ca_clients_par_mois(DatabaseWorker& db, const FiltreVentes& filtre) {
    FiltreVentes f = filtre;
    if (f.periode.fin < f.periode.debut) std::swap(f.periode.debut, f.periode.fin);
    Table pieces = pieces_vendues(db, vendu(f));
    const std::string mois = db.date_key_expr("v.jour");
    Condition gardes{.valeurs = std::move(pieces.valeurs)};
    gardes.cherche(db, f.recherche, {"c.code", "c.raison_sociale"});
    auto liste = par_mois(db,
                          "SELECT v.client, v.mois, v.nombre, v.montant, c.code, c.raison_sociale FROM (SELECT v.client, " + mois +
                              " AS mois, COUNT(v.piece) AS nombre, " + somme("ht", "montant") + " FROM " + pieces.sql +
                              " GROUP BY v.client, " + mois + ") v JOIN clients c ON c.id = v.client WHERE " + gardes.sql,
                          gardes.valeurs, [](const Row& r) {
                              return Mensuel{
                                  .id = r.entier("client"), .code = r.texte("code"), .libelle = r.texte("raison_sociale")};
                          });
    std::ranges::sort(liste, [](const Mensuel& a, const Mensuel& b) {
        const int ordre = comparer(a.libelle, b.libelle);
        return ordre != 0 ? ordre < 0 : a.code < b.code;
    });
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
    std::unordered_map<std::string, std::string> vendus;
    Date fin = jour;
    for (int jours = 30; jours <= 240 && std::ssize(rows) - std::ssize(vendus) > 100; jours *= 2) {
        const Date debut = fin.plus_jours(-jours);
        for (const auto& [code, s] : sommer(db, {.periode = {debut.texte(), fin.texte()}}))
            if (code.front() != LIBRE && s.derniere) vendus.try_emplace(code, en_date(s.derniere).texte());
        fin = debut.plus_jours(-1);
    }
    std::vector<std::pair<std::string, std::size_t>> ordre;  // by the day since which each waits
    for (std::size_t i = 0; i < rows.size(); ++i) {
        Row& r = rows[i];
        const std::string code = r.texte("code"), creation = r.texte("derniere_vente");
        if (const auto connu = vendus.find(code); connu != vendus.end()) {
            r.mettre("derniere_vente", connu->second);
        } else {
            const Table lignes = lignes_vendues(db, {.article = code});
            r.mettre("derniere_vente",
                     db.fetch_scalar("SELECT MAX(v.jour) FROM " + lignes.sql + " WHERE v.piece IS NOT NULL", lignes.valeurs));
        }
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

/// All that clients ever bought, as `v`.
static Table historique(DatabaseWorker& db, PerimetreVentes perimetre) {
    Table pieces = pieces_vendues(db, {.perimetre = perimetre});
    pieces.sql = "(SELECT v.client, " + somme("ttc", "ca_ttc") + HISTORIQUE + " FROM " + pieces.sql + " GROUP BY v.client) v";
    return pieces;
}

std::vector<Row> clients_inactifs(DatabaseWorker& db, const FiltreInactifs& filtre) {
    const Date jour = date_reference(db, filtre.jour);
    Table achats = historique(db, filtre.perimetre);
    achats.valeurs.emplace_back(jour.plus_jours(-filtre.depuis_jours).texte());
    auto rows = db.fetch_all(
        "SELECT c.id AS tiers_id, c.code, c.raison_sociale AS nom, c.telephone1, c.mobile, c.email,"
        " COALESCE(v.nb_documents, 0) AS nb_documents, v.ca_ttc, v.derniere_vente, 0 AS jours_sans_achat"
        " FROM clients c LEFT JOIN " +
            achats.sql + " ON v.client = c.id WHERE c.est_actif = 1 AND (v.derniere_vente < ?" +
            (filtre.inclure_jamais ? " OR v.derniere_vente IS NULL)" : ")") +
            " ORDER BY CASE WHEN v.derniere_vente IS NULL THEN 1 ELSE 0 END, v.ca_ttc DESC, c.code",
        achats.valeurs, premiers(filtre.limite));
    for (Row& r : rows) {
        const auto derniere = Date::lire(r.texte("derniere_vente"));
        r.mettre("jours_sans_achat", derniere ? Value(jour - *derniere) : Value());
    }
    return rows;
}

std::vector<Row> nouveaux_clients(DatabaseWorker& db, const Periode& periode, PerimetreVentes perimetre) {
    Table tous = historique(db, perimetre);
    Condition gardes{.valeurs = std::move(tous.valeurs)};
    gardes.dans("v.premiere_vente", periode);
    std::map<std::int64_t, Row> achats;
    for (Row& r : ventes_par_client(db, {.periode = periode, .perimetre = perimetre}))
        achats[r.entier("tiers_id")] = std::move(r);
    auto rows = db.fetch_all(
        "SELECT c.id AS tiers_id, c.code, c.raison_sociale AS nom, v.premiere_vente, 0 AS nb_documents,"
        " 0 AS ca_ttc FROM clients c JOIN " +
            tous.sql + " ON v.client = c.id WHERE " + gardes.sql + " ORDER BY c.code",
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
        const FiltreVentes filtre{.periode = p, .perimetre = perimetre, .montants_seuls = true};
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

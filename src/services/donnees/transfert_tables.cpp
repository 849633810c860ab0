#include "services/donnees/transfert_tables.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "services/donnees/tables_base.h"
#include "services/droits/rbac.h"
#include "services/stock/depots.h"
#include "services/stock/mouvements_groupes.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <utf8proc.h>
#include <algorithm>

namespace transfert_tables {

namespace {

constexpr std::string_view RESERVEES[] = {
    "api_appareils",   "api_sessions", "droits_depots_utilisateurs", "permissions",  "ressources",
    "retraits_canaux", "roles",        "sessions_utilisateurs",      "utilisateurs", "utilisateurs_roles"};
constexpr std::string_view MASQUEES[] = {"date_creation", "date_modification"};

/// What would end a value, and the sign that stands for it.
constexpr std::pair<std::string_view, std::string_view> SIGNES[] = {{"\t", "␉"}, {"\n", "␊"}, {"\r", "␍"}};

std::string ecrire(const Value& valeur) {
    if (valeur.est_reel()) {
        const std::string nombre = nombre_en_texte(valeur.reel());
        return nombre.find('.') == nombre.npos ? nombre + ".0" : nombre;
    }
    std::string texte = valeur.texte();
    if (texte.starts_with('"')) texte = '"' + remplacer(texte, "\"", "\"\"") + '"';
    if (texte.find_first_of("\t\n\r") == texte.npos) return texte;
    for (const auto& [signe, remplacant] : SIGNES) texte = remplacer(texte, signe, remplacant);
    return texte;
}

/// Spreadsheets write "Riz, 25 kg" and "Tube 2"" x 3" between quotes.
std::string sans_guillemets(std::string texte) {
    if (texte.size() < 2 || !texte.starts_with('"') || !texte.ends_with('"')) return texte;
    std::string dedans = texte.substr(1, texte.size() - 2);
    if (remplacer(dedans, "\"\"", "").find('"') != std::string::npos) return texte;
    return remplacer(dedans, "\"\"", "\"");
}

std::string relire(std::string texte) {
    texte = sans_guillemets(std::move(texte));
    if (texte.find("\xE2\x90") == texte.npos) return texte;
    for (const auto& [signe, remplacant] : SIGNES) texte = remplacer(texte, remplacant, signe);
    return texte;
}

bool est_utf8(std::string_view texte) {
    for (std::size_t i = 0; i < texte.size();) {
        if (static_cast<unsigned char>(texte[i]) < 0x80) {
            ++i;
            continue;
        }
        utf8proc_int32_t point = 0;
        const auto n = utf8proc_iterate(reinterpret_cast<const utf8proc_uint8_t*>(texte.data()) + i,
                                        static_cast<utf8proc_ssize_t>(texte.size() - i), &point);
        if (n < 1) return false;
        i += static_cast<std::size_t>(n);
    }
    return true;
}

/// What a spreadsheet writes when it is asked for text on a French Windows.
std::string depuis_windows(std::string_view octets) {
    constexpr char32_t HAUTS[] = U"€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ";
    std::u32string points;
    for (const unsigned char c : octets) points += c >= 0x80 && c < 0xA0 ? HAUTS[c - 0x80] : char32_t{c};
    return en_utf8(points);
}

struct LigneLue {
    std::string texte;
    std::size_t place;  // in the file, from 1
};

/// Where a line ends. Spreadsheets write a text of several lines between quotes; a quote that opens a text without closing it
/// before the next column stands for itself.
std::size_t fin_de_ligne(std::string_view texte, std::size_t debut) {
    for (std::size_t i = debut;;) {
        std::size_t fin = std::min(texte.find_first_of("\t\r\n", i), texte.size());
        if (i < texte.size() && texte[i] == '"') {
            std::size_t guillemet = i + 1;
            while ((guillemet = texte.find_first_of("\t\"", guillemet)) != texte.npos && texte.substr(guillemet, 2) == "\"\"")
                guillemet += 2;
            const bool ferme = guillemet != texte.npos && texte[guillemet] == '"' &&
                               (guillemet + 1 == texte.size() ||
                                std::string_view("\t\r\n").find(texte[guillemet + 1]) != std::string_view::npos);
            if (ferme) fin = guillemet + 1;
        }
        if (fin == texte.size() || texte[fin] != '\t') return fin;
        i = fin + 1;
    }
}

std::vector<LigneLue> lire_lignes(const std::filesystem::path& fichier) {
    std::string texte;
    try {
        texte = fichiers::lire(fichier).value();
    } catch (const std::exception& e) {
        throw ErreurMetier(tr("Impossible de lire le fichier : {e}", {{"e", e.what()}}));
    }
    if (texte.starts_with("\xEF\xBB\xBF")) texte.erase(0, 3);
    if (!est_utf8(texte)) texte = depuis_windows(texte);
    std::vector<LigneLue> lignes;
    for (std::size_t i = 0, place = 1; i < texte.size();) {
        const std::size_t fin = fin_de_ligne(texte, i);
        lignes.push_back({texte.substr(i, fin - i), place});
        place += 1 + static_cast<std::size_t>(std::ranges::count(lignes.back().texte, '\n'));
        i = fin + (texte.compare(fin, 2, "\r\n") == 0 ? 2 : 1);
    }
    return lignes;
}

void lire_table(Analyse& a, const std::string& ligne) {
    const auto barre = ligne.find('|');
    a.table = minuscules(rogner(ligne.substr(0, barre)));
    if (barre == ligne.npos) return;
    const std::string filtre = ligne.substr(barre + 1);
    if (const auto egal = filtre.find('='); egal != filtre.npos) {
        a.filtre_colonne = minuscules(rogner(filtre.substr(0, egal)));
        a.filtre_valeur = filtre.substr(egal + 1);
    }
}

void lire_colonnes(DatabaseWorker& db, Analyse& a, const std::string& ligne) {
    for (const auto& nom : decouper(ligne, "\t")) a.colonnes.push_back(minuscules(rogner(nom)));
    while (!a.colonnes.empty() && a.colonnes.back().empty()) a.colonnes.pop_back();
    if (a.colonnes.empty()) throw ErreurMetier(tr("Ligne 2 vide — les noms de colonnes sont manquants."));
    std::set<std::string> vues, connues;
    for (const auto& colonne : tables_base::colonnes(db, a.table)) connues.insert(colonne.nom);
    std::vector<std::string> inconnues;
    for (const auto& nom : a.colonnes) {
        if (nom.empty()) throw ErreurMetier(tr("Ligne 2 : un nom de colonne manque entre deux autres."));
        if (!vues.insert(nom).second) throw ErreurMetier(tr("Ligne 2 : la colonne « {nom} » vient deux fois.", {{"nom", nom}}));
        if (!connues.contains(nom)) inconnues.push_back(nom);
    }
    if (!a.filtre_colonne.empty() && !connues.contains(a.filtre_colonne)) inconnues.push_back(a.filtre_colonne);
    if (!inconnues.empty())
        throw ErreurMetier(
            tr("Colonne(s) inconnue(s) dans « {table} » :\n  {noms}\nVérifiez que le fichier provient de cette "
               "version de la base.",
               {{"table", a.table}, {"noms", joindre(inconnues, ", ")}}));
}

/// The value of a cell. A number may be written as people write it: "1 500,50". Nothing where the column has its default.
std::optional<Value> valeur(const tables_base::Colonne& colonne, const std::string& texte) {
    if (texte.empty()) return !colonne.obligatoire ? std::optional<Value>(Value()) : colonne.nombre ? std::nullopt : std::optional<Value>("");
    if (!colonne.nombre) return texte;
    if (const auto entier = lire_entier(texte)) return *entier;
    if (const auto reel = lire_reel(texte)) return *reel;
    if (const auto saisie = lire_saisie(texte)) return *saisie;
    throw ErreurMetier(tr("« {valeur} » n'est pas un nombre ({colonne}).", {{"valeur", texte}, {"colonne", colonne.nom}}));
}

/// The moments and dates of a table as the base holds them: people write 15/03/2026.
void dater(const ModelDef& def, Row& row) {
    for (const auto& colonne : def.colonnes) {
        if (colonne.sorte != Sorte::DATE && colonne.sorte != Sorte::INSTANT) continue;
        const std::string texte = row.texte(colonne.nom);
        if (texte.find('/') == texte.npos) continue;
        const auto blanc = std::min(texte.find(' '), texte.size());
        if (const auto date = lire_date_saisie(std::string_view(texte).substr(0, blanc)))
            row.mettre(colonne.nom, date->texte() + texte.substr(blanc));
    }
}

/// Throws what the rules of the table have against a new row. It is stored as it was read: what they complete on a sheet was
/// complete where it comes from.
void exiger_conforme(DatabaseWorker& db, const ModelDef& def, const Row& row) {
    Row nouvelle;
    for (const auto& [nom, valeur] : row)
        if (nom != def.pk) nouvelle.mettre(nom, valeur);
    BaseModel fiche(db, def, nouvelle);
    if (!fiche.validate()) throw fiche.erreur();
}

/// Without the words of the engine, where there are others.
std::string motif(const ErreurBase& e) {
    if (e.genre == ErreurBase::DOUBLON) return tr("Ce code est déjà utilisé par un autre enregistrement.");
    if (e.genre == ErreurBase::REFERENCE) return tr("Elle désigne un enregistrement qui n'existe pas dans cette base.");
    return e.what();
}

/// What the next record typed would get as its key, on an engine that doesn't look at the rows.
void avancer_cle(DatabaseWorker& db, const std::string& table) {
    const std::int64_t suivante = db.fetch_scalar("SELECT MAX(id) FROM " + table).entier() + 1;
    db.execute("ALTER TABLE " + table + " ALTER COLUMN id RESTART WITH " + std::to_string(suivante));
}

void entrer_stocks(DatabaseWorker& db, const std::vector<Row>& articles, Bilan& bilan) {
    std::vector<mouvements_service::Entree> entrees;
    const std::string habituel = articles.empty() ? "" : depots::habituel(db);
    for (const Row& article : articles) {
        const std::string code = article.texte("code");
        if (article.vrai("gere_lots"))
            bilan.sans_stock.push_back(code + " : " + tr("suivi par lots, faites une entrée de stock avec le numéro du lot."));
        else if (article.entier("suivi_stock", 1) == 0)
            bilan.sans_stock.push_back(code + " : " + tr("Cet article n'a pas de stock."));
        else
            entrees.push_back({.article_code = code,
                               .depot_code = article.texte("depot_defaut_code", habituel),
                               .quantite = article.reel("stock_initial")});
    }
    const mouvements_service::Precisions precisions = {.motif = tr("Stock initial"),
                                                       .operateur_code = rbac().user().texte("employe_code")};
    try {
        if (!entrees.empty()) mouvements_service::creer_entrees(db, entrees, precisions);
        bilan.stocks = entrees.size();
    } catch (const ErreurMetier&) {  // one of them: the others come in all the same
        for (const auto& entree : entrees) try {
                mouvements_service::creer_entree(db, entree, precisions);
                ++bilan.stocks;
            } catch (const ErreurMetier& e) {
                bilan.sans_stock.push_back(entree.article_code + " : " + e.what());
            }
    }
}

}  // namespace

std::vector<std::string> tables(DatabaseWorker& db) {
    auto toutes = tables_base::tables(db);
    if (!rbac().is_admin())
        std::erase_if(toutes, [](const std::string& table) { return std::ranges::count(RESERVEES, table) > 0; });
    return toutes;
}

std::pair<std::vector<std::string>, std::size_t> colonnes(DatabaseWorker& db, std::string_view table) {
    std::vector<std::string> noms;
    for (const auto& colonne : tables_base::colonnes(db, table)) noms.push_back(colonne.nom);
    const std::size_t masquees =
        std::erase_if(noms, [](const std::string& nom) { return std::ranges::count(MASQUEES, nom) > 0; });
    return {noms, masquees};
}

static void exiger_table(DatabaseWorker& db, const std::string& table) {
    if (std::ranges::count(tables(db), table) == 0)
        throw ErreurMetier(
            tr("Table « {table} » non reconnue dans la base de données.\nVérifiez que le fichier provient de cette "
               "base.",
               {{"table", table}}));
}

std::int64_t exporter(DatabaseWorker& db, const std::string& table, const std::vector<std::string>& colonnes,
                      const std::filesystem::path& vers) {
    rbac().exiger("export_donnees", "LIST", tr("Vous n'avez pas le droit d'exporter des données."));
    exiger_table(db, table);
    std::string texte = table + "\n" + joindre(colonnes, "\t") + "\n";
    std::int64_t n = 0;
    db.parcourir("SELECT " + joindre(colonnes, ", ") + " FROM " + table, {}, [&](const Row& ligne) {
        for (std::size_t i = 0; i < ligne.size(); ++i) texte.append(i ? "\t" : "").append(ecrire(ligne.valeur(i)));
        texte += '\n';
        return ++n > 0;
    });
    fichiers::ecrire(vers, texte);
    action("Export de la table %s : %s ligne(s) vers %s", {table, n, fichiers::en_texte(vers)});
    return n;
}

std::size_t Analyse::nb_connues() const {
    return static_cast<std::size_t>(std::ranges::count_if(lignes, [&](const auto& ligne) { return est_connue(ligne); }));
}

Analyse analyser(DatabaseWorker& db, const std::filesystem::path& fichier) {
    const auto lignes = lire_lignes(fichier);
    if (lignes.size() < 2)
        throw ErreurMetier(tr("Fichier invalide — au moins 2 lignes requises (identifiant de table + noms de colonnes)."));
    Analyse a;
    lire_table(a, lignes[0].texte);
    exiger_table(db, a.table);
    lire_colonnes(db, a, lignes[1].texte);
    for (std::size_t i = 2; i < lignes.size(); ++i) {
        if (rogner(lignes[i].texte).empty()) continue;
        auto valeurs = decouper(lignes[i].texte, "\t");
        valeurs.resize(a.colonnes.size());
        for (auto& valeur : valeurs) valeur = relire(std::move(valeur));
        a.lignes.push_back(std::move(valeurs));
        a.places.push_back(lignes[i].place);
    }
    if (a.lignes.empty()) throw ErreurMetier(tr("Aucune donnée après l'en-tête."));
    if (const auto id = std::ranges::find(a.colonnes, "id"); id != a.colonnes.end()) {
        a.colonne_id = static_cast<std::size_t>(id - a.colonnes.begin());
        db.parcourir("SELECT id FROM " + a.table, {}, [&](const Row& ligne) { return a.ids.insert(ligne.texte("id")), true; });
    }
    return a;
}

Bilan importer(DatabaseWorker& db, const Analyse& a, bool ignorer) {
    rbac().exiger("import_donnees", "LIST", tr("Vous n'avez pas le droit d'importer des données."));
    exiger_table(db, a.table);
    const auto connues = tables_base::colonnes(db, a.table);
    std::vector<tables_base::Colonne> colonnes;
    for (const auto& nom : a.colonnes) colonnes.push_back(*std::ranges::find(connues, nom, &tables_base::Colonne::nom));
    const ModelDef* def = modeles::par_table(a.table);
    Bilan bilan;
    std::vector<Row> stocks;
    db.bloc([&] {
        for (std::size_t i = 0; i < a.lignes.size(); ++i) {
            const auto& ligne = a.lignes[i];
            if (a.est_connue(ligne)) {
                ++bilan.connues;
                continue;
            }
            std::string refus;
            try {
                Row row;
                for (std::size_t c = 0; c < ligne.size(); ++c)
                    if (auto lue = valeur(colonnes[c], ligne[c])) row.mettre(a.colonnes[c], std::move(*lue));
                if (!a.filtre_valeur.empty()) row.mettre(a.filtre_colonne, a.filtre_valeur);
                if (def) dater(*def, row), exiger_conforme(db, *def, row);
                db.insert(a.table, row);
                ++bilan.inserees;
                if (a.table == "articles" && row.est_vide("id") && row.reel("stock_initial") > 0)
                    stocks.push_back(std::move(row));
                continue;
            } catch (const ErreurBase& e) {
                if (e.genre == ErreurBase::CONNEXION || e.genre == ErreurBase::INCERTAINE) throw;
                refus = motif(e);
            } catch (const ErreurMetier& e) {
                refus = e.what();
            }
            if (!ignorer)
                throw ErreurMetier(
                    tr("Erreur à la ligne {i} :\n{row_err}\n\nActivez « Ignorer les lignes en erreur » pour "
                       "continuer malgré les erreurs.",
                       {{"i", a.places[i]}, {"row_err", refus}}));
            const std::string& ref = ligne[a.colonne_id.value_or(0)];
            bilan.erreurs.push_back(tr("Ligne {i} (ref={ref}) : {erreur}",
                                       {{"i", a.places[i]}, {"ref", ref.empty() ? "—" : ref}, {"erreur", refus}}));
        }
    });
    if (a.colonne_id && bilan.inserees > 0 && db.est_firebird()) avancer_cle(db, a.table);
    entrer_stocks(db, stocks, bilan);
    action("Import dans la table %s : %s ligne(s) insérée(s), %s en erreur", {a.table, bilan.inserees, bilan.erreurs.size()});
    return bilan;
}

}  // namespace transfert_tables

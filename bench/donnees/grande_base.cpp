/*
 * Generates a company with five years of commerce, for as many documents as asked, and keeps the
 * base on disk for later runs. When no kept file exists, one is built under a provisional name:
 * Societe writes settings, people, catalogue, documents and stocks in that order, later stages
 * drawing on the lists that earlier ones left in memory, while Lot groups the rows into large
 * inserts. Stock levels and costs are followed in memory while documents are drawn and written at
 * the end. On request, the statistics that SQLite plans its queries with are then replaced.
 */
#include "donnees/grande_base.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/nombres.h"
#include "donnees/noms.h"
#include "migrations/bases.h"
#include "migrations/schema.h"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <utility>

namespace {

// It is part of the file name in trouver(). If the generator changes and this number does not, the
// base kept from before goes on being served.
constexpr int VERSION = 1;  // of what is generated: another one makes the base anew
constexpr int EMPLOYES = 12, ANNEES = 5;

/// Rows of one table, written by the thousand.
class Lot {
public:
    // Makes one mark per column by counting commas: "a, b, c" gives "?, ?, ?". Rows passed to
    // ajouter must have as many values, in the same order.
    Lot(DatabaseWorker& db, const std::string& table, const std::string& colonnes) : db_(db) {
        std::string marques = "?";
        for (const char c : colonnes)
            if (c == ',') marques += ", ?";
        sql_ = "INSERT INTO " + table + " (" + colonnes + ") VALUES (" + marques + ")";
    }
    // Writes what is left over, so the last rows reach the base only when the Lot goes out of
    // scope, and the connection must outlive it.
    ~Lot() { vider(); }
    void ajouter(Params ligne) {
        lignes_.push_back(std::move(ligne));
        if (lignes_.size() == 2000) vider();
    }

private:
    // The list may be empty here, when no row was added or their number is a multiple of 2000.
    void vider() {
        db_.execute_many(sql_, lignes_);
        lignes_.clear();
    }
    DatabaseWorker& db_;
    std::string sql_;
    std::vector<Params> lignes_;
};

// numero("ART-", 42) gives "ART-000042". A number longer than the width is kept whole, never cut.
std::string numero(const char* prefixe, int n, int chiffres = 6) {
    std::string texte = std::to_string(n);
    return prefixe + std::string(std::max(0, chiffres - static_cast<int>(texte.size())), '0') + texte;
}

/// What a type of document does, as `types_documents` tells it, and how many there are in a hundred.
struct Genre {
    const char *type, *prefixe;
    int part;
    bool achat, paye;
    int stock;     // 1 goods in, -1 goods out
    bool attente;  // an order: reserves or announces until delivered
};
// The parts add up to 100, which tirer_genre() relies on. Change one and another must make up for
// it.
constexpr Genre GENRES[] = {
    {"FACTURE_VENTE", "FAV-", 60, false, true, -1, false},  {"DEVIS_PROFORMA", "PRO-", 12, false, false, 0, false},
    {"FACTURE_ACHAT", "FAA-", 9, true, true, 1, false},     {"BON_LIVRAISON_CLI", "BLC-", 6, false, false, -1, false},
    {"BON_COMMANDE_CLI", "BCC-", 4, false, false, 0, true}, {"BON_COMMANDE_FOU", "BCF-", 3, true, false, 0, true},
    {"BON_RECEPTION", "BRF-", 3, true, false, 1, false},    {"RETOUR_VENTE", "RTV-", 1, false, true, 1, false},
    {"AVOIR_FINANCIER", "AVF-", 1, false, true, 0, false},  {"RETOUR_ACHAT", "RTA-", 1, true, true, -1, false},
};

struct Article {
    std::string code, designation;
    double achat, vente;
    const char* unite;
};
// The place in the list counts: place 0 is the party that the schema brings, and place plus one is
// written as tiers_id.
struct Tiers {
    std::string nom, adresse;
};
// One article in one depot. The cost is a weighted average, and dernier is the day of the last
// movement, empty while there has been none.
struct Stock {
    double quantite = 0, cout = 0, reserve = 0, commande = 0;
    std::string dernier;
};

// The place here is also the second index of stocks_. reglages() inserts only the last two, so the
// first has to come from the schema.
constexpr const char* DEPOTS[] = {"DEPOT-PRINCIPAL", "BOUTIQUE", "MAGASIN-PORT"};
constexpr const char* TABLES_CHARGEES =
    "('entetes_documents', 'lignes_documents', 'taxes_lignes_documents', 'mouvements_stock', 'reglements', "
    "'affectations_reglements')";

class Societe {
public:
    Societe(DatabaseWorker& db, int documents) : db_(db), documents_(documents) {}

    // Articles name suppliers, so people come before the catalogue. Documents use both, and the
    // stocks can be written only after the last movement.
    void ecrire() {
        reglages();
        personnes();
        catalogue();
        pieces();
        etat_des_stocks();
    }

private:
    void reglages() {
        db_.insert("parametres_societe", {{"id", 1}, {"raison_sociale", "Comptoir de l'Estuaire"}, {"ville", "Libreville"}});
        db_.insert("options_logiciel", {{"id", 1}, {"taxe_defaut_vente", "TVA18"}, {"taxe_defaut_achat", "TVA18"}});
        // Six years for ANNEES = 5, because the period seldom begins on 1 January: from June 2020
        // to June 2025 it touches 2020 and 2025 both.
        for (int annee = Date::aujourdhui().annee - ANNEES; annee <= Date::aujourdhui().annee; ++annee) {
            const std::string a = std::to_string(annee);
            db_.insert("exercices_comptables", {{"code", "EX" + a},
                                                {"libelle", "Exercice " + a},
                                                {"date_debut", a + "-01-01"},
                                                {"date_fin", a + "-12-31"},
                                                {"est_courant", annee == Date::aujourdhui().annee}});
        }
        db_.insert("depots", {{"code", DEPOTS[1]}, {"libelle", "Boutique du marché"}, {"type_depot", "MAGASIN-VENTE"}});
        db_.insert("depots", {{"code", DEPOTS[2]}, {"libelle", "Magasin du port"}, {"type_depot", "SECONDAIRE"}});
    }

    void personnes() {
        for (int i = 1; i <= EMPLOYES; ++i) {
            const std::string nom = noms::famille(h_), prenom = noms::prenom(h_);
            db_.insert(
                "employes",
                {{"code", numero("EMP-", i, 3)}, {"nom", nom}, {"prenom", prenom}, {"raison_sociale", nom + " " + prenom}});
        }
        const std::string colonnes =
            "code, raison_sociale, est_personne_morale, adresse_ligne1, ville, telephone1, mobile, email, mode_paiement_code";
        const auto tiers = [&](const char* table, const char* prefixe, int combien, std::vector<Tiers>& liste) {
            Lot lot(db_, table, colonnes);
            // Read before the Lot has written anything, while the row of the schema is the only
            // one in the table. The loop therefore starts at 2.
            liste.push_back(
                {db_.fetch_scalar(std::string("SELECT raison_sociale FROM ") + table).texte(), ""});  // the one of the schema
            for (int i = 2; i <= combien; ++i) {
                const bool morale = h_.sur_cent(60);
                const std::string nom = morale ? noms::societe(h_) : noms::famille(h_) + " " + noms::prenom(h_);
                const std::string code = numero(prefixe, i), ville = noms::ville(h_), rue = noms::rue(h_);
                lot.ajouter({code, nom, morale, rue, ville, noms::telephone(h_), noms::telephone(h_),
                             numero("contact", i) + "@exemple.org", "ESP"});
                liste.push_back({nom, rue + "\n" + ville});
            }
        };
        tiers("clients", "CLI-", nb_clients_, clients_);
        tiers("fournisseurs", "FOU-", nb_fournisseurs_, fournisseurs_);
    }

    void catalogue() {
        // The place in RAYONS becomes the family code, and articles find their family again
        // through bien.rayon.
        for (std::size_t i = 0; i < std::size(noms::RAYONS); ++i)
            db_.insert("familles_articles", {{"code", numero("FAM-", static_cast<int>(i), 2)}, {"libelle", noms::RAYONS[i]}});
        Lot lot(db_, "articles",
                "code, code_barre, designation, famille_code, unite_vente_code, unite_achat_code, prix_achat_ht, prix_revient, "
                "prix_vente_ht,"
                "stock_mini, stock_maxi, fournisseur_principal_code");
        for (int i = 1; i <= nb_articles_; ++i) {
            const noms::Bien bien = noms::bien(h_);
            // The drawn 115 to 160 is the selling price in percent of the cost: 1000 at 130 gives
            // 1000 * 130 / 2500 = 52, times 25 = 1300.
            const double achat = bien.prix + 25 * h_.entier(20), vente = 25 * arrondi(achat * h_.entre(115, 160) / 2500);
            // The reference holds only until the next emplace_back, which may move the whole
            // vector. It is not used beyond this turn of the loop.
            const Article& a = articles_.emplace_back(
                Article{numero("ART-", i), bien.designation, achat, vente, h_.sur_cent(80) ? "PCS" : "CRT"});
            lot.ajouter({a.code, numero("618", i, 10), a.designation, numero("FAM-", bien.rayon, 2), a.unite, a.unite, achat,
                         achat, vente, 5, 5000, numero("FOU-", h_.entre(2, nb_fournisseurs_))});
        }
        // Same length and order as articles_, so one rank finds both the article and its stock.
        stocks_.resize(nb_articles_);
    }

    void pieces() {
        // The lots fill at different speeds, so a line can be written before its document. That
        // works because fabriquer() turns foreign keys off.
        Lot entetes(db_, "entetes_documents",
                    "numero, type_document, statut, sens, date_document, date_echeance, tiers_type, tiers_id, tiers_nom, "
                    "tiers_adresse, depot_code,"
                    "mode_paiement_code, condition_reglement_code, total_ht, total_net_ht, total_taxes, total_ttc, "
                    "montant_regle, montant_restant,"
                    "commercial_code, reference_externe, objet, createur_login, date_creation, date_validation, impact_stock,"
                    "impact_stock_reserve_ou_commande");
        Lot lignes(
            db_, "lignes_documents",
            "id, document_numero, numero_ligne, article_code, reference_article, designation, depot_code, quantite_commandee,"
            "quantite_livree, quantite_facturee, unite_code, prix_unitaire_ht, prix_net_ht, total_ligne_ht, total_taxes_ligne, "
            "total_ligne_ttc");
        Lot taxes(db_, "taxes_lignes_documents", "ligne_document_id, taxe_code, taux_applique, base_calcul, montant_taxe");
        Lot mouvements(
            db_, "mouvements_stock",
            "numero, article_code, depot_source_code, depot_destination_code, type_mouvement, sens, date_mouvement, quantite, "
            "unite_code,"
            "prix_unitaire_ht, valeur_totale_ht, prix_moyen_avant, prix_moyen_apres, stock_avant, stock_apres, document_type,"
            "document_numero, date_creation, enregistre_le");
        Lot reglements(db_, "reglements",
                       "numero, type_reglement, sens, date_reglement, tiers_type, tiers_id, tiers_nom, mode_paiement_code, "
                       "montant, montant_applique,"
                       "statut, date_creation, impact_tresorerie");
        Lot affectations(db_, "affectations_reglements", "reglement_numero, document_numero, montant_affecte, date_affectation");

        const Date fin = Date::aujourdhui(), debut = fin.plus_jours(-365 * ANNEES);
        // Last number given for each prefix in the current year. After the loop it holds those of
        // the last year only, which parametres_numerotation then receives.
        std::map<std::string, int> sequences;
        int annee = 0;
        std::int64_t id_ligne = 0;
        for (int i = 0; i < documents_; ++i) {
            // Spreads the documents evenly over 1,826 days, in rising order, as the numbering and
            // the average costs need. Of 100,000, document 50,000 falls on day 913. The product is
            // taken in 64 bits because it passes the range of int above some 1.17 million
            // documents.
            const Date date = debut.plus_jours(static_cast<int>(static_cast<std::int64_t>(i) * (365 * ANNEES + 1) / documents_));
            // exchange stores the new year and hands back the old one, so numbers restart at each
            // change of year. The first turn compares with 0 and clears an empty map.
            if (std::exchange(annee, date.annee) != date.annee) sequences.clear();
            // Builds numbers such as "FAV-2025-000001". It reads annee, so it may be called only
            // once the year is up to date.
            const auto suivant = [&](const std::string& prefixe) {
                return numero((prefixe + std::to_string(annee) + "-").c_str(), ++sequences[prefixe]);
            };
            const Genre& genre = tirer_genre();
            const std::string n = suivant(genre.prefixe), jour = date.texte();
            const std::string moment = jour + " " + numero("", h_.entre(8, 17), 2) + ":" + numero("", h_.entier(60), 2) + ":00";
            // One sale in four is at the counter, to nobody in particular.
            const int tiers = genre.achat ? h_.frequent(nb_fournisseurs_) : h_.sur_cent(25) ? 0 : h_.frequent(nb_clients_);
            const Tiers& t = (genre.achat ? fournisseurs_ : clients_)[static_cast<std::size_t>(tiers)];
            const int depot = h_.sur_cent(60) ? 0 : h_.entre(1, 2);
            // An order less than 30 days old is still open: nothing delivered, status "SAISI", and
            // its quantities count as reserved or announced.
            const bool ouverte = genre.attente && fin - date < 30;

            double ht = 0, tva = 0;
            for (int l = 1; l <= 1 + i % 5; ++l) {  // three lines on average
                const auto rang = static_cast<std::size_t>(h_.frequent(nb_articles_));
                const Article& a = articles_[rang];
                Stock& stock = stocks_[rang][static_cast<std::size_t>(depot)];
                // Goods bought come in by 10 to 60 and the other lines count 1 to 8. Entries by
                // purchase are 12 documents in a hundred against 66 that take goods out, so with
                // equal quantities the stock would sink steadily.
                const double quantite = genre.achat && genre.stock > 0 ? 5 * h_.entre(2, 12) : h_.entre(1, 8);
                const double prix = genre.achat ? a.achat : a.vente, total = quantite * prix, taxe = arrondi(total * 0.18);
                const double livree = ouverte ? 0 : quantite;
                ht += total;
                tva += taxe;
                // The line gets its id here and not from the base, because the tax row and the
                // movement number below need it at once.
                lignes.ajouter({++id_ligne, n, l, a.code, a.code, a.designation, DEPOTS[depot], quantite, livree, livree, a.unite,
                                prix, prix, total, taxe, total + taxe});
                taxes.ajouter({id_ligne, "TVA18", 18, total, taxe});
                if (ouverte) (genre.achat ? stock.commande : stock.reserve) += quantite;
                // Quotes, orders and credit notes have stock 0 and move nothing.
                if (genre.stock) {
                    const Value numero_mouvement = n + "/L" + std::to_string(id_ligne);
                    mouvements.ajouter(bouger(genre, stock, a, DEPOTS[depot], quantite, prix, n, numero_mouvement, jour, moment));
                }
            }

            // Eight invoices in ten are paid at once, one in ten by half.
            const double ttc = ht + tva;
            const int sort = h_.entier(10);
            // The draw is 0 to 7 for full payment, 8 for half, 9 for none: a total of 11,800 gives
            // 11,800, 5,900 or 0. Types that are not paid get 0 whatever the draw.
            const double regle = !genre.paye || sort == 9 ? 0 : sort == 8 ? arrondi(ttc / 2) : ttc;
            // The order of the tests matters. Orders are settled first, since they are never paid
            // and would otherwise all end as "VALIDE".
            const char* statut = ouverte         ? "SAISI"
                                 : genre.attente ? "LIVRE"
                                 : !regle        ? "VALIDE"
                                 : regle < ttc   ? "PARTIEL"
                                                 : "REGLE";
            const char* type_tiers = genre.achat ? "FOURNISSEUR" : "CLIENT";
            // Comes after the lines, whose sums make the totals. The values follow the column list
            // of entetes one for one, so a column added there needs its value at the same place
            // here.
            entetes.ajouter({n,
                             genre.type,
                             statut,
                             genre.achat ? "ACHAT" : "VENTE",
                             jour,
                             date.plus_jours(30).texte(),
                             type_tiers,
                             tiers + 1,
                             t.nom,
                             t.adresse,
                             DEPOTS[depot],
                             genre.paye ? "ESP" : "AUCUN",
                             genre.paye ? "NET30" : "AUCUNE",
                             ht,
                             ht,
                             tva,
                             ttc,
                             regle,
                             ttc - regle,
                             genre.achat ? Value() : Value(numero("EMP-", h_.entre(1, EMPLOYES), 3)),
                             h_.sur_cent(30) ? Value(numero("BC ", h_.entier(99999), 5)) : Value(),
                             h_.sur_cent(15) ? Value("Livraison " + noms::ville(h_)) : Value(),
                             "admin",
                             moment,
                             moment,
                             genre.stock != 0,
                             genre.attente});
            if (regle > 0) {
                // Returns and credit notes give money back.
                const bool retour = genre.achat == (genre.stock < 0) || std::string_view(genre.type) == "AVOIR_FINANCIER";
                // Money comes in for a sale or for goods returned to a supplier, and goes out for
                // a purchase or for a customer's return. RETOUR_ACHAT is thus an "ENCAISSEMENT",
                // RETOUR_VENTE a "DECAISSEMENT".
                const bool encaisse = genre.achat ? retour : !retour;
                const char* type = genre.achat ? (retour ? "REMBOURSEMENT_FOU" : "PAIEMENT_FOURNISSEUR")
                                               : (retour ? "REMBOURSEMENT_CLIENT" : "ENCAISSEMENT_CLIENT");
                const std::string r = suivant(encaisse ? "RGL-" : "RGF-");
                reglements.ajouter({r, type, encaisse ? "ENCAISSEMENT" : "DECAISSEMENT", jour, type_tiers, tiers + 1, t.nom,
                                    h_.sur_cent(70) ? "ESP" : "AIRTEL", regle, regle, "AFFECTE", moment, encaisse ? 1 : -1});
                // One payment settles one document, so the amount affected is the whole payment.
                affectations.ajouter({r, n, regle, jour});
            }
        }
        // The program goes on numbering where this stops.
        for (const auto& [prefixe, dernier] : sequences)
            db_.update("parametres_numerotation", {{"derniere_valeur", dernier}, {"date_modification", maintenant()}},
                       "prefixe = ?", {prefixe});
    }

    const Genre& tirer_genre() {
        // Takes the parts off the draw until it falls below zero: 65 - 60 = 5, then 5 - 12 = -7,
        // which picks DEVIS_PROFORMA.
        int reste = h_.entier(100);
        for (const Genre& genre : GENRES)
            if ((reste -= genre.part) < 0) return genre;
        return GENRES[0];
    }

    /// The movement that the schema's triggers would write for the line, and its effect on the stock.
    Params bouger(const Genre& genre, Stock& stock, const Article& a, const char* depot, double quantite, double prix_ligne,
                  const std::string& document, const Value& numero, const std::string& jour, const std::string& moment) {
        const bool entree = genre.stock > 0;
        const bool au_cout = std::string_view(genre.type).starts_with("RETOUR");
        // Returns are valued at the average cost, or at the purchase price while there is no cost
        // yet. Other movements take the price of the line.
        const double prix = !au_cout ? prix_ligne : stock.cout > 0 ? stock.cout : a.achat;
        // A copy, not a reference: the row needs the figures from before and after the change.
        const Stock avant = stock;
        // Only entries change the average: 10 at 100 plus 30 at 120 give 4600 / 40 = 115. Stock
        // below zero counts as none, so -4 plus 10 takes the price of the entry alone. If the
        // stock stays at or below zero, the old cost remains. All this must precede the change of
        // quantity.
        if (const double present = std::max(stock.quantite, 0.0); entree && stock.quantite + quantite > 0)
            stock.cout = arrondi((present * stock.cout + quantite * prix) / (present + quantite), 4);
        stock.quantite += genre.stock * quantite;
        stock.dernier = jour;
        // Goods going out fill the source depot and goods coming in the destination; the other one
        // stays empty.
        return {numero,
                a.code,
                entree ? Value() : Value(depot),
                entree ? Value(depot) : Value(),
                genre.type,
                entree ? "ENTREE" : "SORTIE",
                jour,
                quantite,
                a.unite,
                prix,
                arrondi(quantite * prix, 2),
                avant.cout,
                stock.cout,
                avant.quantite,
                stock.quantite,
                genre.type,
                document,
                moment,
                moment};
    }

    void etat_des_stocks() {
        Lot lot(
            db_, "stocks",
            "article_code, depot_code, quantite_reelle, quantite_reservee, quantite_commandee, prix_moyen_pondere, valeur_stock,"
            "date_dernier_mouvement");
        // Writes only the places that saw a movement or an open order. One with an order alone has
        // no date of last movement.
        for (std::size_t i = 0; i < stocks_.size(); ++i)
            for (std::size_t d = 0; d < std::size(DEPOTS); ++d)
                if (const Stock& s = stocks_[i][d]; !s.dernier.empty() || s.reserve || s.commande)
                    lot.ajouter({articles_[i].code, DEPOTS[d], s.quantite, s.reserve, s.commande, s.cout, s.quantite * s.cout,
                                 s.dernier.empty() ? Value() : Value(s.dernier)});
    }

    DatabaseWorker& db_;
    // Members are initialised in the order of their declaration, so this one must stay above the
    // sizes computed from it. 100 documents give 300 articles, 100 clients and 100 suppliers;
    // 100,000 give 50,000, 20,000 and 500.
    const int documents_;
    // A company that only begins has fewer of all.
    const int nb_articles_ = std::min(50'000, 3 * documents_), nb_clients_ = std::min(20'000, documents_),
              nb_fournisseurs_ = std::min(500, documents_);
    // The single source of draws, always started alike. Adding or moving one draw changes
    // everything drawn after it.
    Hasard h_{20};
    std::vector<Tiers> clients_, fournisseurs_;
    std::vector<Article> articles_;
    std::vector<std::array<Stock, std::size(DEPOTS)>> stocks_;
};

// VERNALIS_MESURES is taken as it stands, while the two others get a subfolder. A variable that is
// set but empty counts as not set.
std::filesystem::path dossier() {
    const auto variable = [](const char* nom) { return std::string(std::getenv(nom) ? std::getenv(nom) : ""); };
    if (const auto choisi = variable("VERNALIS_MESURES"); !choisi.empty()) return choisi;
    if (const auto cache = variable("XDG_CACHE_HOME"); !cache.empty()) return std::filesystem::path(cache) / "vernalis";
    return std::filesystem::path(variable("HOME")) / ".cache" / "vernalis";
}

void fabriquer(const std::filesystem::path& fichier, int documents) {
    const Connexion connexion{Moteur::SQLITE, {{"database", fichier.string()}}};
    {
        // The block closes the connection before trouver() renames the file.
        const auto db = creer_base(connexion);
        // Nothing to lose before the end: no journal, no checks. Indexes come at once over all rows, far quicker.
        db->executescript(
            "PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF; PRAGMA foreign_keys = OFF; PRAGMA cache_size = -1000000;"
            "PRAGMA threads = 4");
        // Indexes that SQLite makes itself for keys have no SQL and cannot be dropped; the test on
        // sql leaves them out. With the triggers gone, bouger() has to work out the movements.
        for (const auto& objet :
             db->fetch_all(std::string("SELECT type, name FROM sqlite_master WHERE sql <> '' AND type IN ('index', 'trigger')"
                                       " AND tbl_name IN ") +
                           TABLES_CHARGEES))
            db->execute("DROP " + objet.texte("type") + " " + objet.texte("name"));
        // All the writing is one transaction, and every Lot has emptied itself before it ends.
        db->bloc([&] { Societe(*db, documents).ecrire(); });
        db->execute("DELETE FROM schema_version");  // the stock is written: there is nothing to catch up
        // The dropped indexes and triggers have to come back here, since nothing else in this
        // function makes them again.
        appliquer_schema(*db);
    }
}

std::filesystem::path trouver(int documents) {
    const auto fichier = dossier() / ("societe-" + std::to_string(documents) + "-" + std::to_string(VERSION) + ".db");
    if (std::filesystem::exists(fichier)) return fichier;
    std::fprintf(stderr, "Création de la base de mesure (%d documents) dans %s…\n", documents, fichier.c_str());
    auto provisoire = fichier;
    provisoire += ".partielle";
    fabriquer(provisoire, documents);
    // The final name appears only after the work is complete, so an interrupted run is not taken
    // for a finished base.
    std::filesystem::rename(provisoire, fichier);
    return fichier;
}

/// Gives a base other statistics: "aucunes", the "anciennes" of its first month, or "fraiches".
void compter(const std::filesystem::path& fichier, std::string_view lesquelles) {
    // Writes into the kept base itself, so the chosen statistics remain for later runs until
    // another choice is made.
    DatabaseWorker db(Moteur::SQLITE, {{"database", fichiers::en_texte(fichier)}});
    db.execute("DELETE FROM sqlite_stat1");
    if (lesquelles == "aucunes") return;
    // "anciennes" borrows those of a company of 100 documents, made if need be. Any word other
    // than the two tested is treated as "fraiches".
    const auto comptee = lesquelles == "anciennes" ? trouver(100) : fichier;
    auto gardees = comptee;
    gardees += ".statistiques";  // counting takes half a minute
    if (!std::filesystem::exists(gardees)) {
        DatabaseWorker autre(Moteur::SQLITE, {{"database", fichiers::en_texte(comptee)}});
        // A limit of 0 makes ANALYZE read the indexes in full instead of a sample.
        autre.executescript("PRAGMA analysis_limit = 0; ANALYZE");
        autre.execute("ATTACH ? AS gardees", {fichiers::en_texte(gardees)});
        autre.execute("CREATE TABLE gardees.statistiques AS SELECT * FROM sqlite_stat1");
    }
    // SQLite loads these figures when it opens a base, so they serve the connections opened after
    // this one.
    db.execute("ATTACH ? AS gardees", {fichiers::en_texte(gardees)});
    db.execute("INSERT INTO sqlite_stat1 SELECT * FROM gardees.statistiques");
}

}  // namespace

std::filesystem::path grande_base::chemin(int documents) {
    const auto fichier = trouver(documents);
    // Without the variable, the statistics in the file are left as they are.
    if (const char* lesquelles = std::getenv("VERNALIS_STATISTIQUES")) compter(fichier, lesquelles);
    return fichier;
}

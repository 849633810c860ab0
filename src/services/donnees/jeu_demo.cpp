/*
 * Fills a base with a made-up business: families, articles, depots, staff, payslips, customers,
 * suppliers, documents, payments, expenses and stock movements. inserer() builds one Jeu inside a
 * block of the database worker, then compter() reads back what is there. Jeu draws values from
 * Hasard and gathers rows in Serie objects, which write them in slices. Its steps share lists in
 * memory, such as the articles, the employees and the stock left in each depot, so each step
 * relies on those before it. The mark of the set, written in the notes of its rows, is what finds
 * them again.
 */
#include "services/donnees/jeu_demo.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "modules/devise.h"
#include "modules/tiers_model.h"
#include "services/donnees/vocabulaire_demo.h"
#include "utils/langues.h"

#include <algorithm>
#include <random>

namespace jeu_demo {
namespace {

// Not created here: depots() puts it at index 0 of its list without inserting it, and all document
// lines use it, so the base must already hold it.
constexpr const char* DEPOT = "DEPOT-PRINCIPAL";
constexpr const char* MARQUEUR_BULLETIN = "Bulletin de paie : ";  // by which payroll knows the payment of a payslip
constexpr int OUVERTURE = 400;                                    // days ago: before any document

// Seeded from the machine, so two runs with the same sizes give different sets.
class Hasard {
public:
    // Both bounds can come out, and min must not exceed max. reel() leaves its upper bound out.
    int entre(int min, int max) { return std::uniform_int_distribution(min, max)(source_); }
    double reel(double min, double max) { return std::uniform_real_distribution(min, max)(source_); }
    bool chance(double p) { return reel(0, 1) < p; }
    // The list must hold at least one element, since an empty one would ask for a draw between 0
    // and -1. The result refers into the list, which must outlive it.
    template <typename Liste>
    const auto& parmi(const Liste& liste) {
        return liste[static_cast<std::size_t>(entre(0, static_cast<int>(std::size(liste)) - 1))];
    }

private:
    std::mt19937 source_{std::random_device{}()};
};

/// Rows of one table, written in one go.
class Serie {
public:
    explicit Serie(std::string table) : table_(std::move(table)) {}
    void ajouter(const Row& row) {
        // The first row names the columns and later rows give only their values, so all rows of a
        // Serie must have the same columns in the same order. A field that doesn't apply is
        // therefore passed as a null Value and not left out.
        if (colonnes_.empty())
            for (const auto& [nom, valeur] : row) colonnes_.push_back(nom);
        lignes_.push_back(row.valeurs());
    }
    /// `avance` hears the share that is done.
    void ecrire(DatabaseWorker& db, const std::function<void(double)>& avance = {}) {
        if (lignes_.empty()) return;
        // One mark stands before the loop, which starts at 1: three columns give "?, ?, ?".
        std::string marques = "?";
        for (std::size_t i = 1; i < colonnes_.size(); ++i) marques += ", ?";
        const std::string sql = "INSERT INTO " + table_ + " (" + joindre(colonnes_, ", ") + ") VALUES (" + marques + ")";
        constexpr std::size_t TRANCHE = 500;
        // With 1200 rows the slices end at 500, 1000 and 1200, and `avance` hears about 0.42, 0.83
        // and then 1.
        for (std::size_t i = 0; i < lignes_.size(); i += TRANCHE) {
            const std::size_t fin = std::min(i + TRANCHE, lignes_.size());
            db.execute_many(
                sql, {lignes_.begin() + static_cast<std::ptrdiff_t>(i), lignes_.begin() + static_cast<std::ptrdiff_t>(fin)});
            if (avance) avance(static_cast<double>(fin) / static_cast<double>(lignes_.size()));
        }
        // The columns stay, so rows added later must still follow those of the first one.
        lignes_.clear();
    }

private:
    const std::string table_;
    std::vector<std::string> colonnes_;
    std::vector<Params> lignes_;
};

struct Article {
    std::string code, designation, unite;
    double achat, vente;
    bool lots;
};
// `id` stays 0 until relire_ids() has read the key that the base gave. Payments and document
// headers copy it, so they must be made after that.
struct Tiers {
    std::string code, nom;
    std::int64_t id = 0;
    std::string adresse = {};  // as his documents write it
};
struct Condition {
    std::string code;
    int delai;
};
struct Employe {
    std::string code, nom;
    double salaire;
    std::int64_t id = 0;
};

/// One set in the making.
class Jeu {
public:
    // The worker, the sizes and the progress function are kept by reference and must outlive the
    // object. codes() already runs in the initialisers and reads db_, which works because db_ is
    // declared before the lists.
    Jeu(DatabaseWorker& db, const Taille& taille, const Progression& progression)
        : db_(db),
          t_(taille),
          progression_(progression),
          devise_(db),
          modes_(codes("modes_paiement", (std::string("est_actif = 1 AND ") + tiers_model::EST_ARGENT).c_str())),
          tarifs_(codes("tarifs", "1 = 1")),
          unites_(codes("unites_mesure")) {
        for (const Row& c : db.fetch_all("SELECT code, delai_jours FROM conditions_reglement WHERE est_actif = 1 ORDER BY id"))
            conditions_.push_back({c.texte("code"), static_cast<int>(c.entier("delai_jours"))});
        // Later steps take the first element of these lists or draw from them, and neither works
        // on an empty list. The check comes before any row is written.
        if (modes_.empty() || tarifs_.empty() || unites_.empty() || conditions_.empty())
            throw ErreurMetier(tr("Il manque à cette base des modes de paiement, des conditions, des tarifs ou des unités."));
        lire_taxe();
        // Copied to each family and article, so the set follows the company's own rule on selling
        // below zero.
        negatif_ = db.fetch_scalar("SELECT autoriser_vente_negative FROM parametres_societe ORDER BY id").entier();
    }

    // Runs once per object, as the lists and counters only grow. Employees come before stock and
    // payments, because the first one signs both, which takes at least one employee. Customers and
    // suppliers come before documents, which need their keys. Documents come before advances,
    // which only fill up the number of payments.
    void inserer() {
        dire(0.02, a_traduire("Génération des familles et articles…"));
        familles_et_articles();
        depots();
        dire(0.12, a_traduire("Génération des employés et bulletins de paie…"));
        employes();
        bulletins();
        dire(0.16, a_traduire("Insertion du stock d'ouverture…"));
        stock_ouverture();
        dire(0.22, a_traduire("Génération des clients et fournisseurs…"));
        clients_ = tiers("clients", "CLIENT", "CLI", t_.clients);
        fournisseurs_ = tiers("fournisseurs", "FOURNISSEUR", "FOU", t_.fournisseurs);
        dire(0.27, a_traduire("Génération des devis et factures…"));
        for (int i = 1; i <= t_.devis; ++i) document("DEVIS_PROFORMA", numero("PRO", i));
        // Sales are made before purchases, so what they may take is limited by the opening stock
        // alone. Purchases then raise the balances for the movements that follow.
        for (int i = 1; i <= t_.ventes; ++i) document("FACTURE_VENTE", numero("FAV", i));
        for (int i = 1; i <= t_.achats; ++i) document("FACTURE_ACHAT", numero("FAC", i));
        receptions_de_lots();
        // Headers and lines have piled up in memory until here. They go to the base before
        // taxes(), which joins the two tables to find the lines.
        entetes_.ecrire(db_);
        // The share of lines written, from 0 to 1, is mapped to the stretch from 0.35 to 0.78 of
        // the whole work: half of the lines shows as 0.565.
        lignes_.ecrire(db_, [&](double part) { dire(0.35 + 0.43 * part, a_traduire("Insertion des lignes de documents…")); });
        taxes();
        dire(0.84, a_traduire("Insertion des règlements…"));
        avances();
        // Payslips, invoices and advances have all added to this series by now. Payments are
        // written before the rows that tie them to documents by number.
        reglements_.ecrire(db_);
        affectations_.ecrire(db_);
        depenses();
        dire(0.91, a_traduire("Génération des mouvements de stock (transferts, pertes)…"));
        mouvements_divers();
    }

private:
    // Callers hand over the source text and it is translated here, just before it is shown. An
    // empty progress function is accepted.
    void dire(double part, const char* quoi) {
        if (progression_) progression_(part, tr(quoi));
    }
    // The table and the condition are pasted into the SQL, so they must be fixed texts of the
    // program. The order by id makes the first code the same from run to run.
    std::vector<std::string> codes(const std::string& table, const char* condition = "est_actif = 1") {
        std::vector<std::string> trouves;
        for (const Row& r : db_.fetch_all("SELECT code FROM " + table + " WHERE " + condition + " ORDER BY id"))
            trouves.push_back(r.texte("code"));
        return trouves;
    }
    /// "ARTX-000012".
    std::string numero(const char* racine, int n, std::size_t chiffres = 6) const {
        // The letter is part of the code, so sets with different letters can't clash on the same
        // number.
        return std::string(racine) + t_.lettre + "-" + avec_zeros(std::to_string(n), chiffres);
    }
    std::string il_y_a(int jours) const { return aujourdhui_.plus_jours(-jours).texte(); }
    std::string telephone() {
        // One digit from 1 to 7, then three pairs from 10 to 99, which never need a leading zero:
        // "+241 03 45 12 88".
        std::string n = "+241 0" + std::to_string(h_.entre(1, 7));
        for (int i = 0; i < 3; ++i) n += " " + std::to_string(h_.entre(10, 99));
        return n;
    }

    /// The one that an article without a tax of its own bears.
    void lire_taxe() {
        const std::string choisie = db_.fetch_scalar("SELECT taxe_defaut_vente FROM options_logiciel ORDER BY id").texte();
        taxe_ = choisie.empty() ? "TVA18" : choisie;
        // A tax that is unknown, inactive or not meant for sales gives a rate of 0. Lines then
        // bear no tax and taxes() writes nothing.
        const auto taxe = db_.fetch_one(
            "SELECT taux_defaut FROM types_taxes WHERE code = ? AND est_actif = 1 AND s_applique_vente = 1", {taxe_});
        taux_ = taxe ? taxe->reel("taux_defaut") : 0;
    }

    void familles_et_articles() {
        Serie familles("familles_articles"), articles("articles");
        // Each family takes the department of the same index, so there can't be more families than
        // entries in RAYONS.
        for (int i = 0; i < t_.familles; ++i)
            familles.ajouter({{"code", numero("FAM", i + 1, 3)},
                              {"libelle", vocabulaire_demo::RAYONS[i].libelle},
                              {"suivi_stock", 1},
                              {"methode_valorisation", "CMUP"},
                              {"vendre_en_negatif", negatif_},
                              {"est_actif", 1},
                              {"notes", t_.marque}});
        familles.ecrire(db_);
        for (int i = 0; i < t_.articles; ++i) {
            // Articles go round the families, then round the goods of each. With 10 families and 5
            // goods in a department, article 57 falls in department 7 on round 5, so it takes good
            // 0 again, in series 1. At least one family is needed for the division.
            const auto& rayon = vocabulaire_demo::RAYONS[i % t_.familles];
            const int tour = i / t_.familles;
            const auto& bien = rayon.biens[tour % static_cast<int>(std::size(rayon.biens))];
            const int serie = tour / static_cast<int>(std::size(rayon.biens));
            // Series 0 keeps the price of the vocabulary. Later ones repeat the same good, so they
            // get another price here, and a quality and a number in their name below.
            const double achat = arrondi(bien.prix * (serie ? h_.reel(0.6, 1.8) : 1)), marge = h_.reel(0.20, 0.45);
            // The last articles are the ones followed by lots: of 100 articles with 10 by lots,
            // those of index 90 to 99. For a cost of 1000 and a margin of 0.30, the sale price is
            // 1300.
            Article a{numero("ART", i + 1),
                      std::string(bien.nom) +
                          (serie ? " " + std::string(h_.parmi(vocabulaire_demo::QUALITES)) + " " + std::to_string(serie) : ""),
                      unites_.front(),
                      achat,
                      arrondi(achat * (1 + marge)),
                      i >= t_.articles - t_.articles_lots};
            // The family code is built by the same formula as in the loop above, which is what
            // ties the two tables. Wholesale keeps half of the margin and semi-wholesale 70 %: a
            // cost of 1000 with a margin of 0.30 gives 1150 and 1210.
            articles.ajouter({{"code", a.code},
                              {"designation", a.designation},
                              {"famille_code", numero("FAM", i % t_.familles + 1, 3)},
                              {"type_article", "BIEN"},
                              {"unite_vente_code", a.unite},
                              {"unite_achat_code", a.unite},
                              {"suivi_stock", 1},
                              {"stock_mini", h_.entre(0, 20)},
                              {"prix_achat_ht", achat},
                              {"prix_revient", achat},
                              {"prix_vente_ht", a.vente},
                              {"prix_vente_ht_gros", arrondi(achat * (1 + 0.5 * marge))},
                              {"prix_vente_ht_demi_gros", arrondi(achat * (1 + 0.7 * marge))},
                              {"taux_marge", arrondi(100 * marge, 1)},
                              {"depot_defaut_code", DEPOT},
                              {"vendre_en_negatif", negatif_},
                              {"gere_lots", a.lots},
                              {"gere_peremption", a.lots},
                              {"duree_conservation_jours", a.lots ? h_.entre(180, 540) : 0},
                              {"delai_alerte_peremption_jours", a.lots ? h_.entre(15, 45) : 30},
                              {"est_vendu", 1},
                              {"est_achete", 1},
                              {"est_actif", 1},
                              {"notes", t_.marque}});
            (a.lots ? suivis_ : articles_).push_back(std::move(a));
        }
        articles.ecrire(db_);
    }

    void depots() {
        // The number of depots asked for can't exceed the entries of this table, which is read by
        // index.
        constexpr std::pair<const char*, const char*> DEPOTS[] = {
            {"Dépôt Nord", "SECONDAIRE"}, {"Dépôt Sud", "SECONDAIRE"}, {"Dépôt Transit", "TRANSIT"}};
        Serie serie("depots");
        // The main depot must stay first: index 0 stands for it wherever balances are read or
        // changed.
        depots_ = {DEPOT};
        for (int i = 0; i < t_.depots; ++i) {
            depots_.push_back(numero("DEP", i + 1, 3));
            serie.ajouter({{"code", depots_.back()},
                           {"libelle", DEPOTS[i].first},
                           {"pays", "Gabon"},
                           {"type_depot", DEPOTS[i].second},
                           {"est_actif", 1},
                           {"notes", t_.marque}});
        }
        serie.ecrire(db_);
    }

    /// The keys that the base gave to rows of ours, in the order in which they were made.
    template <typename Fiche>
    void relire_ids(const std::string& table, std::vector<Fiche>& fiches) {
        // Reading by code gives back the order of creation because numbers are padded: "EMPX-0002"
        // comes before "EMPX-0010". With four digits this holds up to 9999 rows. The table must
        // hold no other rows with the same mark, or keys would go to the wrong records.
        const auto lus = db_.fetch_all("SELECT id FROM " + table + " WHERE notes = ? ORDER BY code", {t_.marque});
        // at() throws when the base gives back fewer rows than were made, so no record goes on
        // with a key of 0.
        for (std::size_t i = 0; i < fiches.size(); ++i) fiches[i].id = lus.at(i).entier("id");
    }

    void employes() {
        Serie serie("employes");
        for (int i = 1; i <= t_.employes; ++i) {
            const std::string prenom = h_.parmi(vocabulaire_demo::PRENOMS), nom = h_.parmi(vocabulaire_demo::NOMS);
            // Drawn in thousands, so that salaries are round: 512 gives 512 000.
            const double salaire = 1000 * arrondi(h_.reel(150, 900));
            // Stored before the row is built, which reads its code and name back from the list.
            // The first employee is the head: he has no superior, and all the others name him as
            // theirs.
            employes_.push_back({numero("EMP", i, 4), prenom + " " + nom, salaire});
            serie.ajouter({{"code", employes_.back().code},
                           {"raison_sociale", employes_.back().nom},
                           {"nom_court", nom + " " + std::string(premiers_caracteres(prenom, 1)) + "."},
                           {"prenom", prenom},
                           {"nom", nom},
                           {"date_naissance", il_y_a(h_.entre(7000, 20000))},
                           {"nombre_enfants", h_.entre(0, 4)},
                           {"ville", h_.parmi(vocabulaire_demo::VILLES)},
                           {"telephone1", telephone()},
                           {"email", "emp" + avec_zeros(std::to_string(i), 4) + "@example.com"},
                           {"departement_code", i == 1 ? "DIR" : "ADMIN"},
                           {"poste_code", i == 1 ? "DG" : "AG"},
                           {"type_contrat", h_.chance(0.8) ? "CDI" : "CDD"},
                           {"date_embauche", il_y_a(h_.entre(60, 3000))},
                           {"salaire_base", salaire},
                           {"mode_paiement_code", modes_.front()},
                           {"responsable_hierarchique_code", i == 1 ? Value() : Value(employes_.front().code)},
                           {"est_actif", 1},
                           {"notes", t_.marque}});
        }
        serie.ecrire(db_);
        // Salary payments refer to the employee by key, so this must come before bulletins().
        relire_ids("employes", employes_);
    }

    void bulletins() {
        Serie bulletins("bulletins_paie"), lignes("lignes_bulletin_paie");
        int n = 0;
        for (int recul = 1; recul <= t_.mois_paie; ++recul) {
            // Step 1 is last month: on 15 March 2025 it runs from 1 to 28 February. Starting from
            // the first of the month avoids days that a shorter month lacks.
            const Date debut = Date{aujourdhui_.annee, aujourdhui_.mois, 1}.plus_mois(-recul), fin = debut.fin_de_mois();
            for (const Employe& e : employes_) {
                const double transport = h_.entre(15'000, 35'000), prime = h_.chance(0.25) ? h_.entre(10'000, 60'000) : 0;
                // A salary of 400 000 with 20 000 for transport and no bonus gives gains of 420
                // 000 and an employee's share of 10 000. A tax drawn at 10 % takes 41 000 of the
                // remaining 410 000, which leaves a net of 369 000. The employer's share, 80 400,
                // is not taken from the net.
                const double gains = e.salaire + transport + prime, cnss = arrondi(e.salaire * 0.025),
                             patronale = arrondi(e.salaire * 0.201),
                             impot = arrondi(std::max(0.0, gains - cnss) * h_.reel(0.05, 0.12)), net = gains - cnss - impot;
                const double tirage = h_.reel(0, 1);
                // Months before the last are all paid. For last month, about 60 % are paid, 25 %
                // validated and 15 % still drafts.
                const char* statut = recul > 1 || tirage < 0.6 ? "PAYE" : tirage < 0.85 ? "VALIDE" : "BROUILLON";
                const bool paye = std::string_view(statut) == "PAYE";
                // Paid four days after the end of the month, but not later than today: early in a
                // month that date may still lie ahead. An unpaid slip has no date.
                const Value jour = paye ? Value(std::min(fin.plus_jours(4), aujourdhui_).texte()) : Value();
                // The counter runs on over all months and employees, so numbers don't repeat. The
                // payment below takes the same one: BULX-000007 is paid by RGSX-000007.
                const std::string code = numero("BUL", ++n);
                bulletins.ajouter({{"numero", code},
                                   {"employe_code", e.code},
                                   {"periode_debut", debut.texte()},
                                   {"periode_fin", fin.texte()},
                                   {"date_paiement", jour},
                                   {"salaire_base", e.salaire},
                                   {"total_gains", gains},
                                   {"total_retenues", cnss + impot},
                                   {"salaire_brut", gains},
                                   {"cotisations_patronales", patronale},
                                   {"cotisations_salariales", cnss},
                                   {"impot_revenu", impot},
                                   {"salaire_net", net},
                                   {"statut", statut},
                                   {"mode_paiement_code", modes_.front()},
                                   {"est_paye", paye},
                                   {"notes", t_.marque}});
                int ordre = 0;
                const auto ligne = [&](const char* rubrique, const char* libelle, double base, double taux, double montant,
                                       const char* type) {
                    // A slip without a bonus gets no line for it. The rank only moves on when a
                    // line is written, so the order has no gaps.
                    if (montant == 0) return;
                    lignes.ajouter({{"bulletin_numero", code},
                                    {"rubrique_code", rubrique},
                                    {"libelle", libelle},
                                    {"base", base},
                                    {"taux", taux},
                                    {"montant", montant},
                                    {"type_rubrique", type},
                                    {"ordre", ++ordre}});
                };
                ligne("SB", "Salaire de base", e.salaire, 100, e.salaire, "GAIN");
                ligne("IND_TRANSP", "Indemnité de transport", 0, 0, transport, "GAIN");
                ligne("PRIME_REND", "Prime de rendement", 0, 0, prime, "GAIN");
                ligne("CNSS_SAL", "CNSS — part salariale", e.salaire, 2.5, cnss, "COTISATION");
                ligne("IRPP", "Impôt sur le revenu (IRPP)", gains, 0, impot, "RETENUE");
                ligne("CNSS_PAT", "CNSS — part patronale", e.salaire, 20.1, patronale, "COTISATION");
                // Only queued here: inserer() writes it with the other payments. Its notes bear
                // the payslip marker in place of the mark of the set, so compter() has to find it
                // through the employee.
                if (paye)
                    payer(numero("RGS", n), "PAIEMENT_SALAIRE", false, "EMPLOYE", {e.code, e.nom, e.id}, jour.texte(), net, net,
                          MARQUEUR_BULLETIN + code);
            }
        }
        bulletins.ecrire(db_);
        lignes.ecrire(db_);
    }

    void payer(const std::string& numero, const char* type, bool entree, const char* tiers_type, const Tiers& tiers,
               const std::string& jour, double montant, double applique, const std::string& notes) {
        // `entree` sets both the direction and the sign on the treasury. An invoice payment is
        // applied in full and leaves nothing available. An advance of 200 000 with 0 applied stays
        // "EN_ATTENTE", with all 200 000 available.
        reglements_.ajouter({{"numero", numero},
                             {"type_reglement", type},
                             {"sens", entree ? "ENCAISSEMENT" : "DECAISSEMENT"},
                             {"date_reglement", jour},
                             {"tiers_type", tiers_type},
                             {"tiers_id", tiers.id},
                             {"tiers_nom", tiers.nom},
                             {"mode_paiement_code", h_.parmi(modes_)},
                             {"montant", montant},
                             {"montant_applique", applique},
                             {"montant_disponible", devise_.arrondir(montant - applique)},
                             {"impact_tresorerie", entree ? 1 : -1},
                             {"statut", applique > 0 ? "AFFECTE" : "EN_ATTENTE"},
                             {"createur_code", employes_.front().code},
                             {"notes", notes}});
    }

    // Balances lie depot after depot in one flat list: with 50 articles, article 7 of depot 2 is
    // at index 107. The indexes are those of articles_, which must not grow once the list has been
    // sized. Articles followed by lots have no place in it.
    double& solde(std::size_t article, std::size_t depot) { return soldes_[depot * articles_.size() + article]; }

    /// A movement without a document; `de` and `vers` are depots, empty for none.
    void bouger(Serie& serie, const std::string& numero, std::size_t article, const Value& de, const Value& vers,
                const char* type, int jours, int quantite, double avant, const std::string& motif) {
        // Only the row is made here: the caller changes the balances and passes `avant` as it was
        // before. Each movement is valued at the purchase price, so the average cost is the same
        // before and after it.
        const double cout = articles_[article].achat;
        // A movement with a source counts as an exit, even a transfer, and its stock figures are
        // those of the source: 12 taken from 30 leaves 18.
        serie.ajouter({{"numero", numero},
                       {"article_code", articles_[article].code},
                       {"depot_source_code", de},
                       {"depot_destination_code", vers},
                       {"type_mouvement", type},
                       {"sens", de.est_null() ? "ENTREE" : "SORTIE"},
                       {"date_mouvement", il_y_a(jours)},
                       {"quantite", quantite},
                       {"prix_unitaire_ht", cout},
                       {"valeur_totale_ht", arrondi(quantite * cout, 2)},
                       {"prix_moyen_avant", cout},
                       {"prix_moyen_apres", cout},
                       {"stock_avant", avant},
                       {"stock_apres", de.est_null() ? avant + quantite : avant - quantite},
                       {"operateur_code", employes_.front().code},
                       {"motif", motif},
                       {"notes", t_.marque},
                       {"enregistre_le", maintenant_}});
    }

    void stock_ouverture() {
        Serie serie("mouvements_stock");
        // New places start at 0, which stays true for the articles that a depot doesn't receive
        // below.
        soldes_.resize(articles_.size() * depots_.size());
        int n = 0;
        for (std::size_t depot = 0; depot < depots_.size(); ++depot)
            for (std::size_t a = 0; a < articles_.size(); ++a) {
                // The main depot gets each article, as sales draw on it. Another depot gets about
                // 40 % of them.
                if (depot > 0 && !h_.chance(0.4)) continue;
                const int quantite = depot == 0 ? h_.entre(400, 2500) : h_.entre(20, 400);
                solde(a, depot) = quantite;
                // The opening is dated 400 days back, while documents go back 365 days at most and
                // other movements 200, so no exit comes before it.
                bouger(serie, numero("STI", ++n), a, {}, depots_[depot], "MVT_ENTREE", OUVERTURE, quantite, 0,
                       tr("Stock d'ouverture (jeu de test)"));
            }
        serie.ecrire(db_, [&](double part) { dire(0.16 + 0.05 * part, a_traduire("Insertion du stock d'ouverture…")); });
    }

    void mouvements_divers() {
        Serie serie("mouvements_stock");
        for (int n = 1; n <= t_.mouvements; ++n) {
            // The first half, rounded down, are transfers and the rest are losses or other exits:
            // of 5 movements, 2 are transfers.
            const bool transfert = n <= t_.mouvements / 2;
            // Most places hold something; a few tries find one.
            std::size_t article = 0, depot = 0;
            for (int essai = 0; essai < 50 && solde(article, depot) < 1; ++essai) {
                article = static_cast<std::size_t>(h_.entre(0, static_cast<int>(articles_.size()) - 1));
                depot = static_cast<std::size_t>(h_.entre(0, static_cast<int>(depots_.size()) - 1));
            }
            // Kept before the balance changes, because the row must show the stock as it was
            // before the movement.
            const double avant = solde(article, depot);
            // With less than one unit to take, the run of movements ends here, and those already
            // gathered are still written.
            if (avant < 1) break;
            // Capped by what is there: with 8 units left, a transfer takes from 1 to 8. The check
            // above keeps the upper bound at 1 or more.
            const int quantite = h_.entre(1, static_cast<int>(std::min(avant, transfert ? 30.0 : 15.0)));
            solde(article, depot) -= quantite;
            // A transfer draws again until the destination differs from the source, so it needs a
            // second depot: at least one must be asked for as soon as there are two movements.
            std::size_t vers = depot;
            while (transfert && vers == depot) vers = static_cast<std::size_t>(h_.entre(0, static_cast<int>(depots_.size()) - 1));
            // Both balances change, but a transfer makes one row, which names its two depots.
            if (transfert) solde(article, vers) += quantite;
            bouger(serie, numero("MVT", n), article, depots_[depot], transfert ? Value(depots_[vers]) : Value(),
                   transfert        ? "TRANSFERT"
                   : h_.chance(0.5) ? "PERTE"
                                    : "AUTRE_SORTIE",
                   h_.entre(0, 200), quantite, avant,
                   transfert ? tr("Transfert {de} → {vers}", {{"de", depots_[depot]}, {"vers", depots_[vers]}})
                             : std::string(h_.parmi(vocabulaire_demo::PERTES)));
        }
        serie.ecrire(db_);
    }

    std::vector<Tiers> tiers(const std::string& table, const char* type, const char* racine, int nombre) {
        Serie serie(table);
        std::vector<Tiers> faits;
        const bool client = std::string_view(type) == "CLIENT";
        for (int i = 1; i <= nombre; ++i) {
            const std::string court =
                std::string(h_.parmi(vocabulaire_demo::SOCIETES)) + " " + h_.parmi(vocabulaire_demo::METIERS);
            const std::string rue = h_.parmi(vocabulaire_demo::RUES), ville = h_.parmi(vocabulaire_demo::VILLES);
            // The number in the name keeps two records apart when the same words are drawn. The
            // address is kept in one piece for the documents, while the row below stores street
            // and town apart.
            faits.push_back({.code = numero(racine, i, 4),
                             .nom = court + " " + std::to_string(i) + " " + h_.parmi(vocabulaire_demo::FORMES),
                             .adresse = rue + ", " + ville});
            Row row{{"code", faits.back().code},
                    {"type_tiers", type},
                    {"raison_sociale", faits.back().nom},
                    {"nom_court", court},
                    {"est_personne_morale", 1},
                    {"categorie_code", client ? "CLIENTS" : "FOURNISSEURS"},
                    {"pays", "Gabon"},
                    {"adresse_ligne1", rue},
                    {"boite_postale", "BP " + std::to_string(h_.entre(100, 9999))},
                    {"ville", ville},
                    {"telephone1", telephone()},
                    {"delai_paiement", 15 * h_.entre(0, 4)},
                    {"plafond_credit", 1000 * arrondi(h_.reel(500, 20'000))},
                    {"est_actif", 1},
                    {"date_creation", il_y_a(h_.entre(0, 730)) + " 08:00:00"},
                    {"notes", t_.marque}};
            // Only customers have this column. The rows still agree among themselves, since one
            // call fills one table with one type.
            if (client) row.mettre("tarif_code", h_.parmi(tarifs_));
            serie.ajouter(row);
        }
        serie.ecrire(db_);
        // The keys exist only after the write above, and the headers of documents need them.
        relire_ids(table, faits);
        return faits;
    }

    /// Gives the total of the line.
    double ligne(const std::string& document, int rang, const Article& a, int quantite, double prix, bool livre,
                 const Value& lot = {}, const Value& peremption = {}) {
        // The tax is worked out on the amount already rounded to the currency: 3 at 1500 make
        // 4500, and 18 % of that adds 810, for 5310 in all.
        const double ht = devise_.arrondir(prix * quantite), taxe = devise_.arrondir(ht * taux_ / 100);
        lignes_.ajouter({{"document_numero", document},
                         {"numero_ligne", rang},
                         {"type_ligne", "ARTICLE"},
                         {"article_code", a.code},
                         {"designation", a.designation},
                         {"depot_code", DEPOT},
                         {"quantite_commandee", quantite},
                         {"quantite_livree", livre ? quantite : 0},
                         {"quantite_facturee", quantite},
                         {"unite_code", a.unite},
                         {"prix_unitaire_ht", prix},
                         {"prix_net_ht", prix},
                         {"total_ligne_ht", ht},
                         {"total_taxes_ligne", taxe},
                         {"total_ligne_ttc", devise_.arrondir(ht + taxe)},
                         {"coefficient_stock", 1},
                         {"lot_numero", lot},
                         {"date_expiration", peremption}});
        // The tax gathers here until entete() takes it. All lines of a document must therefore be
        // made before its header, and no line of another in between.
        taxes_du_document_ += taxe;
        return ht;
    }

    void entete(const std::string& type, const std::string& numero, const Tiers& tiers, int jours, double ht,
                const std::string& objet) {
        const bool devis = type == "DEVIS_PROFORMA", achat = type == "FACTURE_ACHAT";
        // One draw serves the due date, the code in the row and the latest day of payment, so the
        // three agree.
        const Condition& condition = h_.parmi(conditions_);
        const Date jour = aujourdhui_.plus_jours(-jours);
        const double taxes = devise_.arrondir(taxes_du_document_), ttc = devise_.arrondir(ht + taxes), tirage = h_.reel(0, 1);
        // Reset for the next document, which would otherwise bear the taxes of this one too.
        taxes_du_document_ = 0;
        // A quote is never paid. Of the invoices, about 45 % are paid in full, 20 % in part and 35
        // % not at all. With 10 000 due and a share of 0.4, 4000 is paid, 6000 remains and the
        // status is "PARTIEL".
        const double regle = devis || tirage >= 0.65 ? 0 : tirage < 0.45 ? ttc : devise_.arrondir(ttc * h_.reel(0.2, 0.8));
        entetes_.ajouter({{"numero", numero},
                          {"type_document", type},
                          {"statut", devis         ? "SAISI"
                                     : regle <= 0  ? "VALIDE"
                                     : regle < ttc ? "PARTIEL"
                                                   : "REGLE"},
                          {"sens", achat ? "ACHAT" : "VENTE"},
                          {"date_document", jour.texte()},
                          {"date_echeance", devis ? Value() : Value(jour.plus_jours(condition.delai).texte())},
                          {"date_validite", devis ? Value(jour.plus_jours(30).texte()) : Value()},
                          {"tiers_type", achat ? "FOURNISSEUR" : "CLIENT"},
                          {"tiers_id", tiers.id},
                          {"tiers_nom", tiers.nom},
                          {"tiers_adresse", tiers.adresse},
                          {"depot_code", DEPOT},
                          {"mode_paiement_code", h_.parmi(modes_)},
                          {"condition_reglement_code", condition.code},
                          {"tarif_code", h_.parmi(tarifs_)},
                          {"total_ht", ht},
                          {"total_net_ht", ht},
                          {"total_taxes", taxes},
                          {"total_ttc", ttc},
                          {"montant_regle", regle},
                          {"montant_restant", devise_.arrondir(ttc - regle)},
                          {"objet", objet},
                          {"impact_stock", !devis},
                          {"impact_stock_reserve_ou_commande", 0},
                          {"notes_internes", t_.marque}});
        // The header is already queued: from here on there is only the payment and its tie to the
        // document.
        if (regle <= 0) return;
        // `this->` is needed because the parameter `numero` hides the method. Customers and
        // suppliers share one counter, which avances() carries on.
        const std::string paiement = this->numero(achat ? "RGF" : "RGL", ++paiements_);
        // With terms of 30 days, the payment falls 1 to 40 days after the document, so some come
        // late. It is never dated after today.
        const std::string date = std::min(aujourdhui_, jour.plus_jours(h_.entre(1, condition.delai + 10))).texte();
        payer(paiement, achat ? "PAIEMENT_FOURNISSEUR" : "ENCAISSEMENT_CLIENT", !achat, achat ? "FOURNISSEUR" : "CLIENT", tiers,
              date, regle, regle, t_.marque);
        // The same amount stands as paid in the header, as applied in the payment and here. A
        // change to one must be made to all three.
        affectations_.ajouter({{"reglement_numero", paiement},
                               {"document_numero", numero},
                               {"montant_affecte", regle},
                               {"date_affectation", date},
                               {"notes", t_.marque}});
    }

    void document(const std::string& type, const std::string& numero) {
        const bool vente = type == "FACTURE_VENTE", achat = type == "FACTURE_ACHAT";
        double ht = 0;
        int rang = 0;
        std::vector<std::size_t> pris;
        for (int n = h_.entre(1, 4); n > 0; --n) {
            const auto a = static_cast<std::size_t>(h_.entre(0, static_cast<int>(articles_.size()) - 1));
            // An article drawn twice is dropped and not drawn again, so a document may have fewer
            // lines than the number drawn.
            if (std::ranges::count(pris, a)) continue;
            pris.push_back(a);
            int quantite = h_.entre(1, 40);
            // Nothing is sold that isn't there.
            if (vente) quantite = std::min(quantite, static_cast<int>(solde(a, 0)));
            // A sale of an article that has run out is capped at 0 and gives no line. The rank is
            // only raised for lines that are made.
            if (quantite < 1) continue;
            // A quote leaves the stock alone. Index 0 is the main depot, the one that the lines
            // name.
            if (vente || achat) solde(a, 0) += vente ? -quantite : quantite;
            // Purchases are made at cost, sales and quotes at 90 to 100 % of the sale price.
            const double prix = achat ? articles_[a].achat : arrondi(articles_[a].vente * h_.reel(0.9, 1));
            ht += ligne(numero, ++rang, articles_[a], quantite, prix, vente || achat);
        }
        entete(type, numero, h_.parmi(achat ? fournisseurs_ : clients_), h_.entre(0, 365), devise_.arrondir(ht), "");
    }

    void receptions_de_lots() {
        // Days from today, so the set shows lots that have expired, that soon will and that keep
        // for long.
        constexpr int PEREMPTIONS[] = {-20, -5, 10, 45, 180, 400};
        int n = 0;
        for (const Article& a : suivis_)
            for (int lot = 1, lots = h_.entre(2, 4); lot <= lots; ++lot) {
                const std::string reception = numero("FLT", ++n);
                // Dropping the first three letters of the code leaves the letter and number of the
                // article: lot 1 of "ARTX-000012" is "LOTX-000012-01". Each reception has this
                // single line, whose total is also that of the document.
                const double ht = ligne(reception, 1, a, h_.entre(20, 300), a.achat, true,
                                        "LOT" + a.code.substr(3) + "-" + avec_zeros(std::to_string(lot), 2),
                                        aujourdhui_.plus_jours(h_.parmi(PEREMPTIONS)).texte());
                entete("FACTURE_ACHAT", reception, h_.parmi(fournisseurs_), h_.entre(5, 300), ht,
                       tr("Réception de lot {article}", {{"article", a.code}}));
            }
    }

    void taxes() {
        // At a rate of 0 no line bears tax, so there is nothing to detail.
        if (taux_ == 0) return;
        // The keys of the lines are known only to the base, so it builds these rows itself from
        // what was just written. The mark in the headers keeps the lines of other documents out.
        db_.execute(
            "INSERT INTO taxes_lignes_documents (ligne_document_id, taxe_code, taux_applique, base_calcul, montant_taxe)"
            " SELECT l.id, t.code, t.taux_defaut, l.total_ligne_ht, l.total_taxes_ligne FROM entetes_documents e"
            " JOIN lignes_documents l ON l.document_numero = e.numero JOIN types_taxes t ON t.code = ?"
            " WHERE e.notes_internes = ? AND l.total_taxes_ligne <> 0",
            {taxe_, t_.marque});
    }

    void avances() {
        // Advances bring the payments up to the number asked for. If invoices made 72 of 100,
        // there are 28, numbered from 73. If invoices already reached that number, there are none.
        // The limit is read once, before the counter moves on.
        for (int i = 0, n = t_.paiements - paiements_; i < n; ++i) {
            // Indexes 0, 10, 20 and so on go to suppliers: of 28 advances, 3 are theirs and 25 are
            // from customers.
            const bool client = i % 10 > 0;
            payer(numero(client ? "RGL" : "RGF", ++paiements_), client ? "AVANCE_CLIENT" : "AVANCE_FOURNISSEUR", client,
                  client ? "CLIENT" : "FOURNISSEUR", h_.parmi(client ? clients_ : fournisseurs_), il_y_a(h_.entre(0, 200)),
                  h_.entre(50'000, 3'000'000), 0, t_.marque);
        }
    }

    void depenses() {
        const auto categories = db_.fetch_all("SELECT code, libelle FROM categories_depenses WHERE est_actif = 1 ORDER BY id");
        // Unlike the lists checked in the constructor, categories may be missing: the set then
        // simply has no expenses.
        if (categories.empty()) return;
        Serie serie("depenses");
        for (int i = 1; i <= t_.depenses; ++i) {
            // "PAYE" stands twice, so that about half of the expenses are paid.
            constexpr const char* STATUTS[] = {"BROUILLON", "VALIDE", "PAYE", "PAYE"};
            const Row& categorie = h_.parmi(categories);
            const char* statut = h_.parmi(STATUTS);
            const bool employe = h_.chance(0.3);
            // The rate is 18 or 0, whatever the default tax of the base: 100 000 at 18 % gives 18
            // 000 of tax and 118 000 in all. Only an employee's expense that is paid counts as
            // refunded.
            const double ht = h_.entre(5'000, 500'000), taux = h_.chance(0.6) ? 18 : 0, taxe = devise_.arrondir(ht * taux / 100);
            serie.ajouter({{"numero", "DP" + std::string(1, t_.lettre) + "-" + avec_zeros(std::to_string(i), 6)},
                           {"categorie_code", categorie["code"]},
                           {"date_depense", il_y_a(h_.entre(0, 365))},
                           {"libelle", categorie["libelle"]},
                           {"employe_code", employe ? Value(h_.parmi(employes_).code) : Value()},
                           {"montant_ht", ht},
                           {"taux_taxe", taux},
                           {"montant_taxe", taxe},
                           {"montant_ttc", ht + taxe},
                           {"mode_paiement_code", h_.parmi(modes_)},
                           {"est_rembourse", employe && std::string_view(statut) == "PAYE"},
                           {"statut", statut},
                           {"notes", t_.marque}});
        }
        serie.ecrire(db_);
    }

    DatabaseWorker& db_;
    const Taille& t_;
    const Progression& progression_;
    const Devise devise_;  // what is shown first is in coins that exist
    Hasard h_;
    // Today and the present moment are read once, so a run that passes midnight still dates all
    // its rows from the same day.
    const Date aujourdhui_ = Date::aujourdhui();
    const std::string maintenant_ = maintenant();
    const std::vector<std::string> modes_, tarifs_, unites_;
    std::vector<Condition> conditions_;
    std::string taxe_;
    double taux_ = 0, taxes_du_document_ = 0;
    std::int64_t negatif_ = 0;

    std::vector<Article> articles_, suivis_;  // those of `suivis_` come in lots, and only by their receptions
    std::vector<std::string> depots_;
    std::vector<double> soldes_;  // what is left of each article in each depot
    std::vector<Employe> employes_;
    std::vector<Tiers> clients_, fournisseurs_;
    // Counts the payments of invoices and the advances. Salary payments are numbered by their
    // payslips and stay out of it.
    int paiements_ = 0;
    // Members and not locals, because several steps add to them before inserer() writes them.
    Serie entetes_{"entetes_documents"}, lignes_{"lignes_documents"}, reglements_{"reglements"},
        affectations_{"affectations_reglements"};
};

}  // namespace

Comptes compter(DatabaseWorker& db, const Taille& t) {
    // `quoi` is pasted after FROM with its condition, so it must be fixed text. Its first mark
    // receives that of the set, and a second one is expected exactly when `parmi` is given.
    const auto nombre = [&](const char* quoi, const char* parmi = nullptr) {
        return db.fetch_scalar("SELECT COUNT(*) FROM " + std::string(quoi), parmi ? Params{t.marque, parmi} : Params{t.marque})
            .entier();
    };
    Comptes n;
    n.familles = nombre("familles_articles WHERE notes = ?");
    n.articles = nombre("articles WHERE notes = ?");
    n.clients = nombre("clients WHERE notes = ?");
    n.fournisseurs = nombre("fournisseurs WHERE notes = ?");
    n.depots = nombre("depots WHERE notes = ?");
    n.devis = nombre("entetes_documents WHERE notes_internes = ? AND type_document = ?", "DEVIS_PROFORMA");
    n.factures_vente = nombre("entetes_documents WHERE notes_internes = ? AND type_document = ?", "FACTURE_VENTE");
    n.factures_achat = nombre("entetes_documents WHERE notes_internes = ? AND type_document = ?", "FACTURE_ACHAT");
    n.paiements = nombre("reglements WHERE notes = ?");
    n.employes = nombre("employes WHERE notes = ?");
    n.bulletins = nombre("bulletins_paie WHERE notes = ?");
    // The notes of these payments name the payslip, so they are found through the keys of the
    // set's employees. For the same reason they are not part of `paiements`.
    n.paiements_salaire = nombre(
        "reglements WHERE type_reglement = 'PAIEMENT_SALAIRE' AND tiers_type = 'EMPLOYE'"
        " AND tiers_id IN (SELECT id FROM employes WHERE notes = ?)");
    n.depenses = nombre("depenses WHERE notes = ?");
    n.lots = nombre("lots_articles WHERE article_code IN (SELECT code FROM articles WHERE notes = ?)");
    // Opening stock and other movements share a table and a mark, and only the prefix of their
    // number tells them apart. Changing "STI" or "MVT" where they are made would empty these
    // counts.
    n.stock_initial = nombre("mouvements_stock WHERE notes = ? AND numero LIKE ?", "STI%");
    n.mouvements_divers = nombre("mouvements_stock WHERE notes = ? AND numero LIKE ?", "MVT%");
    return n;
}

Comptes inserer(DatabaseWorker& db, const Taille& taille, const Progression& progression) {
    // The object is also built inside the block, so the refusal of a base that lacks payment modes
    // or units leaves through it like any later error.
    db.bloc([&] { Jeu(db, taille, progression).inserer(); });
    if (progression) progression(1, tr("Terminé."));
    // Counted in the base and not taken from the sizes asked for, as some steps may make fewer
    // rows.
    return compter(db, taille);
}

}  // namespace jeu_demo

#pragma once
// What the tools share: what each is told, its table, and how people say a period.

#include "base/textes.h"
#include "services/assistant/outils.h"
#include "utils/langues.h"

namespace assistant::outils {

inline constexpr const char* SANS_DROIT = a_traduire("Vous n'avez pas les droits nécessaires pour consulter ces données.");

struct Appel {
    DatabaseWorker& db;
    const Demande& demande;
    Date jour;
    indicateurs::Periode periode;  // the one that was asked, else the month so far

    /// After "Ventes": "de mai", "d'aujourd'hui", "du 03/05/2026 au 12/05/2026".
    std::string de_periode() const;
    /// "Du 01/05/2026 au 12/05/2026", for under the answer.
    std::string bornes() const;
    /// "Situation au 12/05/2026".
    std::string situation() const;
};

inline Reponse repondre(std::string texte, Statut statut = Statut::OK) {
    return {.texte = std::move(texte), .statut = statut};
}
inline Reponse refuser(std::string texte = tr(SANS_DROIT)) {
    return repondre(std::move(texte), Statut::REFUS);
}
/// "Ventes de mai :", above what follows.
inline std::string annoncer(const std::string& titre) {
    return std::string(rogner(tr_valeur(titre, "")));
}

/// Rows under these columns, which tools call by the same names, and those that the question asked for. Sums are those of all
/// rows, the first hundred of which are shown. Without a row there is no table.
Reponse en_tableau(const Appel& a, const char* titre, std::vector<std::string_view> colonnes, const std::vector<Row>& rows);

/// « … et 1 007 autres », a line below the first ones; nothing where all were told.
std::string dire_les_autres(std::int64_t dits, std::int64_t en_tout);
/// A line below documents that count, for those that don't yet; empty without any.
std::string dire_les_brouillons(std::int64_t n);
/// A line below what was sold, where much of it came back; else nothing. Both TTC.
std::string dire_les_retours(double vendu, double rendu);
/// The first rows are in the answer itself: `nom` is the column that names them.
void dire_les_premiers(Reponse& r, const std::vector<Row>& rows, const char* nom,
                       const std::function<std::string(const Row&)>& chiffre);

/// Who stands in these rows may be spoken of next: « il », « le deuxième », « ils ».
void citer(const Appel& a, Reponse& r, Entite::Type type, const std::vector<Row>& rows, const char* nom = "nom");

/// « savon (50 articles) », when it is no single one.
std::string nommer(const Entite& lui);
/// Its code, or those of all articles that it names.
std::vector<std::string> codes_de(const Entite& article);

/// " kg", after a quantity; pieces are but a number.
std::string unite(DatabaseWorker& db, const Entite& article);

/// What one article or family sold, by what was asked: its margin, or how many and for how much. `vendu` is its row, or empty.
std::string dire_ventes(const Appel& a, const std::string& nom, const Row& vendu);

/// A line for who doesn't see all depots: the figure above is that of his own.
std::string de_ses_depots(DatabaseWorker& db);
/// What went from one depot to another meanwhile, which is neither an entry nor an exit: of all articles, or of these. Empty
/// without any.
std::string dire_les_transferts(const Appel& a, const std::vector<std::string>& codes);

/// What each party owed on the last evening of the period, or was owed: `tiers_id`, `tiers_nom` and `du`, as the ledger has it.
std::vector<Row> dus_alors(const Appel& a, bool clients);

/// The sentence for one, or for several.
constexpr const char* selon(std::int64_t n, const char* un, const char* plusieurs) {
    return n == 1 ? un : plusieurs;
}

// The tools, by what they are about ----------------------------------------------------------------------------------------

Reponse top_articles(const Appel& a);
Reponse top_clients(const Appel& a);
Reponse ca_par_famille(const Appel& a);
Reponse articles_invendus(const Appel& a);
Reponse clients_inactifs(const Appel& a);
Reponse nouveaux_clients(const Appel& a);
Reponse clients_limites(const Appel& a);
Reponse ventes_par_mois(const Appel& a);

Reponse ca_periode(const Appel& a);
Reponse resultat(const Appel& a);
Reponse depenses(const Appel& a);
Reponse echeances(const Appel& a);
Reponse solde_caisse(const Appel& a);
Reponse portefeuilles(const Appel& a);
Reponse payeurs(const Appel& a);
Reponse salaires(const Appel& a);
Reponse tickets(const Appel& a);
Reponse top_fournisseurs(const Appel& a);

Reponse articles_achetes(const Appel& a);
/// What came in by invoices that are still drafts: it is in stock, and no purchase yet. Empty without any.
std::string entre_en_brouillon(const Appel& a);
Reponse fournisseurs_article(const Appel& a);
Reponse avances(const Appel& a);
Reponse paiements_emis(const Appel& a);

Reponse vendeurs(const Appel& a);
Reponse parts(const Appel& a);
Reponse delais(const Appel& a);

Reponse etat_stock(const Appel& a);
Reponse alertes_stock(const Appel& a);
Reponse lots_peremption(const Appel& a);
Reponse articles_en_stock(const Appel& a);
Reponse valeur_stock(const Appel& a);
Reponse mouvements_stock(const Appel& a);
Reponse effectif(const Appel& a);

Reponse fiche_tiers(const Appel& a);
Reponse fiche_article(const Appel& a);

Reponse piece(const Appel& a);
Reponse factures(const Appel& a);

Reponse liste(const Appel& a);

}  // namespace assistant::outils

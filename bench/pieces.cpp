// What a document asks for while it is entered, and what it costs to save and to read.

#include "base/dates.h"
#include "base/nombres.h"
#include "db/query_builder.h"
#include "donnees/grande_base.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "services/documents/documents_recus.h"
#include "services/documents/lignes_recues.h"
#include "services/droits/rbac.h"
#include "services/reglements/reglements_service.h"

namespace {

/// Another article each time: prices already known would measure nothing.
std::string article(int i) {
    // The product is taken modulo 50,000 before 1 is added, so codes run from 1 to 50,000: i = 7
    // gives 55,433, then 5,433, then ART-005434. As 7919 shares no factor with 50,000, no code
    // comes back before 50,000 consecutive values of i.
    return "ART-" + avec_zeros(std::to_string(1 + i * 7919 % 50'000), 6);
}

/// Articles that a sale of a few pieces does not run out of.
std::vector<std::string> en_stock(DatabaseWorker& db) {
    // An invoice line below takes 2 pieces and the callers go round this list, so a stock above
    // 500 bears many turns before a sale could lack pieces.
    std::vector<std::string> codes;
    for (const Row& row : db.fetch_all("SELECT article_code FROM stocks WHERE depot_code = 'DEPOT-PRINCIPAL'"
                                       " AND quantite_reelle > 500 ORDER BY id DESC",
                                       {}, {2000, {}}))
        codes.push_back(row.texte("article_code"));
    return codes;
}

/// The rows of a saved document, written again by bare SQL. The triggers of the schema run there too.
class Copieur {
public:
    // Reads everything once, so that later copies cost only their writes. The document must exist
    // and have one tax row for each line.
    Copieur(DatabaseWorker& db, const std::string& numero)
        : db_(db),
          numero_(numero),
          entete_(db.table("entetes_documents").where("numero", "=", numero).first().value()),
          lignes_(db.table("lignes_documents").where("document_numero", "=", numero).get()) {
        // Taxes are pushed in the order of the lines, which makes taxes_[i] belong to lignes_[i].
        // This needs the id of the line, so it comes before the ids are removed.
        for (const Row& ligne : lignes_)
            taxes_.push_back(db.table("taxes_lignes_documents").where("ligne_document_id", "=", ligne["id"]).first().value());
        // Without their ids, the rows get new ones from the base when they are inserted again.
        entete_.retirer("id");
        for (auto* rows : {&lignes_, &taxes_})
            for (Row& row : *rows) row.retirer("id");
    }

    /// For other articles each time.
    void ecrire(const std::function<std::string()>& article) {
        // The rows in memory are changed in place and serve for the next copy. The counter gives
        // each copy its own number: that of the model followed by -1, then -2.
        entete_.mettre("numero", numero_ + "-" + std::to_string(++copies_));
        db_.bloc([&] {
            inserer("entetes_documents", entete_);
            for (std::size_t i = 0; i < lignes_.size(); ++i) {
                // The line takes the number just given to the head, which ties it to this copy and
                // not to the model.
                inserer("lignes_documents",
                        lignes_[i].mettre("document_numero", entete_["numero"]).mettre("article_code", article()));
                // The highest id is that of the line inserted just before, because line and tax
                // alternate. Inserting all lines first would tie every tax to the last one.
                inserer("taxes_lignes_documents",
                        taxes_[i].mettre("ligne_document_id", db_.fetch_scalar("SELECT MAX(id) FROM lignes_documents")));
            }
        });
    }

private:
    void inserer(const std::string& table, const Row& row) {
        // The text is built from the first row seen for a table and then reused, so later rows of
        // that table must have the same columns in the same order.
        std::string& sql = textes_[table];
        if (sql.empty()) {
            std::string colonnes, marques;
            // Each name and each mark brings its own leading separator, and substr(2) cuts the
            // first: columns numero and objet give (numero, objet) VALUES (?, ?).
            for (const auto& [nom, valeur] : row) colonnes += ", " + nom, marques += ", ?";
            sql = "INSERT INTO " + table + " (" + colonnes.substr(2) + ") VALUES (" + marques.substr(2) + ")";
        }
        db_.execute(sql, row.valeurs());
    }

    DatabaseWorker& db_;
    const std::string numero_;
    Row entete_;
    std::vector<Row> lignes_, taxes_;  // a tax a line
    std::map<std::string, std::string> textes_;
    int copies_ = 0;
};

/// Saves invoices, beside the same rows written by hand, and reads a long one.
void mesurer_pieces(DatabaseWorker& db) {
    // The services called below work under this session, so the login comes first.
    rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
    const auto articles = en_stock(db);
    // Shared by all invoices and by the hand-written copies, so both sides of the comparison move
    // through the same list. The list must not be empty, since its size is the divisor.
    std::size_t suivant = 0;
    const auto article = [&] { return articles[suivant++ % articles.size()]; };
    const auto facture = [&](int lignes, const std::string& client = "CLI-000042") {
        // The subject "Mesure" is the mark by which the cleaning at the end finds these documents.
        // The lines are set to an empty vector so that the loop has something to push into.
        documents_recus::Recu recu{.type_document = "FACTURE_VENTE",
                                   .entete = {{"tiers_code", client}, {"objet", "Mesure"}},
                                   .lignes = std::vector<Row>(),
                                   .accord = {.provenances = {{"", false}}}};
        while (lignes-- > 0) recu.lignes->push_back({{"article_code", article()}, {"quantite", 2}});
        return documents_recus::enregistrer(db, recu).document.entete.texte("numero");
    };

    // Serves twice: as the model of the copies, and as the lowest id from which the cleaning
    // deletes.
    const std::string premiere = facture(20);
    Copieur copieur(db, premiere);
    // Both works write 20 lines. The last value of the figure is their ratio: 30 ms against 10 ms
    // by bare SQL would give 3.
    const auto [nous, sql] = durees([&] { facture(20); }, [&] { copieur.ecrire(article); }, 25);
    figure("enregistrer_20_lignes", nous * 1000, "ms", nous / sql);

    // Saved outside the timing, so that the next figure holds the reading alone.
    const std::string longue = facture(200);
    figure("lire_200_lignes", duree([&] { garder(documents_service::lire(db, longue)); }) * 1000, "ms");
    figure("lister_pieces", duree([&] { garder(documents_service::lister(db)); }) * 1000, "ms");
    figure("lister_pieces_cherchees", duree([&] { garder(documents_service::lister(db, {.texte = "Ndong"})); }) * 1000, "ms");

    // The client of the counter has a quarter of all sales.
    const std::string gros = db.fetch_scalar("SELECT code FROM clients WHERE id = 1").texte();
    // An invoice is validated once, so the work cannot simply be repeated on one document. Single
    // timings are gathered on 25 fresh invoices, and their median is shown.
    std::vector<double> valider, payer;
    std::vector<std::string> reglements;
    for (int i = 0; i < 25; ++i) {
        // Creation stays outside both timings. Validation then comes before payment, as the
        // payment names this invoice.
        const std::string numero = facture(3, gros);
        valider.push_back(une_duree([&] { documents_service::valider(db, numero); }));
        payer.push_back(une_duree([&] {
            // The number is kept because the cleaning deletes payments one by one.
            reglements.push_back(
                reglements_service::regler(db, reglements_service::ENCAISSEMENT,
                                           {.tiers_code = gros, .montant = 100, .mode_code = "ESP", .facture_numero = numero}));
        }));
    }
    figure("valider_gros_client", mediane(valider) * 1000, "ms");
    figure("payer_gros_client", mediane(payer) * 1000, "ms");

    // The base stays as it was found.
    const Value debut = db.fetch_scalar("SELECT id FROM entetes_documents WHERE numero = ?", {premiere});
    db.bloc([&] {
        // For each payment the allocations go first, then the payment they refer to.
        for (const auto& reglement : reglements)
            for (const auto& [table, cle] : {std::pair{"affectations_reglements", "reglement_numero"}, {"reglements", "numero"}})
                db.delete_from(table, std::string(cle) + " = ?", {reglement});
        // Lines are found through their heads, so they must go before the heads do. The copies
        // carry the subject of their model and are caught by the same condition.
        db.delete_from("lignes_documents",
                       "document_numero IN (SELECT numero FROM entetes_documents WHERE id >= ? AND objet = 'Mesure')", {debut});
        db.delete_from("entetes_documents", "id >= ? AND objet = 'Mesure'", {debut});
    });
}

}  // namespace

int main() {
    DatabaseWorker db(Moteur::SQLITE, {{"database", grande_base::chemin().string()}});
    appliquer_schema(db);  // as the program does when it starts

    // Goes on rising through the repeated calls and into the scan measure below, so that no call
    // asks for an article already seen.
    int i = 0;
    PrixDocument prix(db, Sens::VENTE, {"CLI-000042"}, aujourdhui());
    std::vector<std::string> avertissements;
    figure("prix_ligne", duree([&] {
                             garder(lignes_recues::planifier(db, prix, 0, {{"article_code", article(++i)}}, {}, avertissements));
                         }) * 1000,
           "ms");

    // Four ways in: the start of a code, the start of a bar code, an accented word, and a text
    // meant to match nothing.
    for (const auto& [nom, texte] : {std::pair{"recherche_article_code", "ART-0345"},
                                     {"recherche_article_code_barres", "6180000345"},
                                     {"recherche_article_nom", "parfumé"},
                                     {"recherche_article_introuvable", "zzz"}})
        figure(nom, duree([&] { garder(recherche_articles::rechercher_articles(db, {.texte = texte})); }) * 1000, "ms");
    // The prefix and ten padded digits make 13 characters: i = 7 gives 6180000000007.
    figure("article_scanne",
           duree([&] { garder(recherche_articles::chercher_article(db, "618" + avec_zeros(std::to_string(++i), 10))); }) * 1000,
           "ms");
    // Comes last because it writes: the searches above read the base before its invoices are
    // added.
    mesurer_pieces(db);
}

/*
 * Turns the documents, payments, expenses and payslips of a period into balanced accounting
 * pieces. `lire` selects the rows of one genre and gives each a function that composes its piece
 * when called, so a RefusPiece comes out of that call and concerns that source alone. The
 * composers share one path: they carry amounts to accounts chosen by Comptes into an Ecriture,
 * whose `finir` rounds, balances and writes out the lines. Other queries tell which documents are
 * still to be made final and how many sources of each month have no entry. The functions that
 * `lire` returns keep references to the database and to Comptes, which must outlive them.
 */
#include "services/compta/pieces_source.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/compta_model.h"
#include "modules/devise.h"
#include "modules/reste_a_payer.h"
#include "services/droits/salaires.h"
#include "utils/langues.h"

#include <cmath>

namespace pieces_source {

using compta_model::TYPES_COMPTABILISES;

namespace {

constexpr double TOLERANCE = 1;                  // between a total and its lines, before it is said
constexpr std::string_view NOTE = "Dépense : ";  // begins the note of a payment that settles an expense

using Lecture = std::pair<DatabaseWorker&, const Comptes&>;

/// An accounting piece as it grows: amounts of one side of an account add up.
class Ecriture {
public:
    // DEBIT comes first because the side begins the key of `mouvements_`: the finished piece lists
    // its debits, then its credits, each by account number.
    enum Cote { DEBIT, CREDIT };
    static Cote autre(Cote cote) { return cote == DEBIT ? CREDIT : DEBIT; }

    // A date with a time keeps its day: "2026-05-03 14:20" becomes "2026-05-03". The journal is
    // kept as a bare pointer, so it must outlive the object, whereas the type is copied and may
    // come from a local string.
    Ecriture(std::string numero, std::string_view date, const char* journal, const std::string& libelle, const char* type)
        : piece_{std::move(numero), std::string(date.substr(0, 10)), {}},
          journal_(journal),
          libelle_(premiers_caracteres(libelle, 200)),
          type_(type) {}

    // Stored amounts start out positive: -30 on the debit side is added as 30 on the credit side.
    // Calls for the same side and account merge into one movement, so 100 then 20 give a single
    // line of 120, which keeps the party given by the first call. A zero creates no movement.
    void porter(const std::string& compte, double montant, Cote cote, const Value& tiers_type = {}, const Value& tiers_id = {}) {
        if (montant == 0) return;
        if (montant < 0) cote = autre(cote);
        Mouvement& m = mouvements_.try_emplace({cote, compte}, Mouvement{0, tiers_type, tiers_id}).first->second;
        m.montant += std::abs(montant);
    }
    /// What no coin pays is lost, or gained, on the largest line of this side.
    void ajuster(double ecart, Cote cote) {
        // The gap is signed and goes to this side alone, so the caller must carry the matching
        // amount on the other. Nothing happens when the side has no movement yet; between equal
        // amounts, the first account number takes it.
        Mouvement* plus_grand = nullptr;
        for (auto& [cle, m] : mouvements_)
            if (cle.first == cote && (!plus_grand || m.montant > plus_grand->montant)) plus_grand = &m;
        if (plus_grand) plus_grand->montant += ecart;
    }
    /// Debits less credits so far.
    double solde() const {
        double solde = 0;
        for (const auto& [cle, m] : mouvements_) solde += cle.first == DEBIT ? m.montant : -m.montant;
        return solde;
    }
    void avertir(const std::string& texte) { piece_.avertissements.push_back(texte); }

    /// Rounded to the centime, one that is left over going to the largest line.
    std::optional<Piece> finir() {
        // Rounding each movement alone can unbalance a piece that was balanced. A debit of 100
        // against credits of 33.333, 33.333 and 33.334 becomes 100 against 99.99: the gap of 0.01
        // is within the 0.04 allowed for four movements, and the largest line, the debit, drops to
        // 99.99.
        double ecart = 0;
        Mouvement* plus_grand = nullptr;
        bool au_debit = false;
        for (auto& [cle, m] : mouvements_) {
            m.montant = arrondi(m.montant, 2);
            ecart += cle.first == DEBIT ? m.montant : -m.montant;
            if (!plus_grand || m.montant > plus_grand->montant) {
                plus_grand = &m;
                au_debit = cle.first == DEBIT;
            }
        }
        // Without this rounding, the tiny residue of a sum of doubles would pass for a real gap
        // below.
        ecart = arrondi(ecart, 2);
        // Rounding shifts a movement by half a centime at most, so a gap above one centime per
        // movement comes from the amounts themselves, and the piece is refused.
        if (std::abs(ecart) > 0.01 * static_cast<double>(mouvements_.size()))
            throw RefusPiece(tr("écriture déséquilibrée de {ecart}", {{"ecart", nombre_en_texte(ecart, 2)}}));
        // A positive gap means too much debit: it is taken off a debit line or added to a credit
        // line. With no movement the gap is 0, so the null pointer isn't followed.
        if (ecart != 0) plus_grand->montant = arrondi(plus_grand->montant + (au_debit ? -ecart : ecart), 2);

        for (const auto& [cle, m] : mouvements_)
            if (m.montant != 0)
                piece_.lignes.push_back({{"compte_numero", cle.second},
                                         {"libelle", libelle_},
                                         {"debit", cle.first == DEBIT ? m.montant : 0},
                                         {"credit", cle.first == CREDIT ? m.montant : 0},
                                         {"journal_code", journal_},
                                         {"date_ecriture", piece_.date},
                                         {"tiers_type", m.tiers_type},
                                         {"tiers_id", m.tiers_id},
                                         {"document_type", type_},
                                         {"document_numero", piece_.numero},
                                         {"est_validee", 0}});
        // Movements that rounded to zero were left out above, so a piece whose amounts are all
        // negligible gives nothing instead of an empty entry. The piece is then moved out, which
        // allows a single call of `finir`.
        if (piece_.lignes.size() < 2) return {};
        return std::move(piece_);
    }

private:
    struct Mouvement {
        double montant;
        Value tiers_type, tiers_id;
    };
    Piece piece_;
    const char* journal_;
    const std::string libelle_;
    const std::string type_;
    std::map<std::pair<Cote, std::string>, Mouvement> mouvements_;
};
using enum Ecriture::Cote;

std::string nommer(const std::string& genre, const Row& source, const std::string& qui) {
    return genre + " " + source.texte("numero") + " — " + qui;
}

/// What the lines say and what the header says, when they differ.
std::string difference(const char* texte, double lignes, double entete) {
    return tr(texte, {{"lignes", nombre_en_texte(lignes, 2)}, {"entete", nombre_en_texte(entete, 2)}});
}

// Documents ------------------------------------------------------------------------------------------------------------

std::string genre_document(const std::string& type) {
    return type == "FACTURE_VENTE"     ? "Facture"
           : type == "RETOUR_VENTE"    ? "Retour client"
           : type == "AVOIR_FINANCIER" ? "Avoir"
           : type == "FACTURE_ACHAT"   ? "Facture fournisseur"
                                       : "Retour fournisseur";
}

std::optional<Piece> composer_document(const Lecture& l, const Row& entete) {
    const auto& [db, comptes] = l;
    const std::string type = entete.texte("type_document");
    const Sens sens = entete.texte("sens") == nom_sens(Sens::VENTE) ? Sens::VENTE : Sens::ACHAT;
    // A sale puts the party on the debit side and a purchase on the credit side; a type for which
    // rend_l_argent holds turns this round. The lines and their taxes take the opposite side.
    const auto cote_tiers = (sens == Sens::VENTE) != reste_a_payer::rend_l_argent(type) ? DEBIT : CREDIT;
    const auto cote = Ecriture::autre(cote_tiers);
    Ecriture ecriture(entete.texte("numero"), entete.texte("date_document"), sens == Sens::VENTE ? "VTE" : "ACH",
                      nommer(genre_document(type), entete, entete.texte("tiers_nom")), type.c_str());

    // All the taxes of the document are read at once and grouped by line id, which spares a query
    // for each line. Both queries leave out deleted lines, so no tax is kept for a line that isn't
    // carried.
    std::map<std::int64_t, std::vector<Row>> taxes;
    const Params piece = {entete["numero"]};
    for (Row& taxe : db.fetch_all("SELECT x.ligne_document_id, x.taxe_code, x.montant_taxe FROM taxes_lignes_documents x"
                                  " JOIN lignes_documents l ON l.id = x.ligne_document_id"
                                  " WHERE l.document_numero = ? AND COALESCE(l.deleted, 0) = 0",
                                  piece))
        taxes[taxe.entier("ligne_document_id")].push_back(std::move(taxe));
    for (const Row& ligne : db.fetch_all("SELECT id, article_code, total_ligne_ht, total_taxes_ligne FROM lignes_documents"
                                         " WHERE document_numero = ? AND COALESCE(deleted, 0) = 0",
                                         piece)) {
        const std::string article = ligne.texte("article_code");
        // The test comes before the account is looked up: a line at zero must not get the piece
        // refused because its article has no usable account.
        if (ligne.reel("total_ligne_ht") != 0)
            ecriture.porter(comptes.produit(article, sens), ligne.reel("total_ligne_ht"), cote);
        // What the tax details don't explain is still carried. With 19.25 of taxes on the line and
        // 17.50 in its details, the remaining 1.75 goes to the account given for an empty tax
        // code; less than half a centime is taken for a residue of the subtractions.
        double reste = ligne.reel("total_taxes_ligne");
        for (const Row& taxe : taxes[ligne.entier("id")]) {
            const double montant = taxe.reel("montant_taxe");
            reste -= montant;
            if (montant == 0) continue;
            const auto compte = comptes.taxe(taxe.texte("taxe_code"), sens);
            // A tax that isn't recovered has no account of its own, so it joins the account of the
            // article and becomes part of its cost.
            ecriture.porter(compte ? *compte : comptes.produit(article, sens), montant, cote);
        }
        if (std::abs(reste) >= 0.005) ecriture.porter(comptes.taxe("", sens).value(), reste, cote);
    }
    // The sign is turned so that the total is positive on the party's side. A sale with 1000 and
    // 192.50 on the credit side has a balance of -1192.50, hence a total of 1192.50.
    const double total = cote_tiers == DEBIT ? -ecriture.solde() : ecriture.solde();
    if (std::abs(total - entete.reel("total_ttc")) > TOLERANCE)
        ecriture.avertir(difference(a_traduire("le total des lignes ({lignes}) diffère du total TTC de la pièce ({entete})"),
                                    total, entete.reel("total_ttc")));
    // He owes what the currency can pay: his account comes back to nothing once he has paid.
    const double du = Devise(db).arrondir(arrondi(total, 2));  // a sum misses a half by a hair
    // Both sides must move by the same amount, or `finir` would find a gap. If the currency rounds
    // 1192.50 to 1193, the largest line opposite the party gains 0.50 and the party is charged
    // 1193.
    ecriture.ajuster(du - total, cote);
    ecriture.porter(comptes.tiers(entete.texte("tiers_type"), entete["tiers_id"]), du, cote_tiers, entete["tiers_type"],
                    entete["tiers_id"]);
    return ecriture.finir();
}

// Payments -------------------------------------------------------------------------------------------------------------

std::optional<Piece> composer_reglement(const Lecture& l, const Row& r) {
    const Comptes& comptes = l.second;
    const std::string type = r.texte("type_reglement"), mode = r.texte("mode_paiement_code");
    // Leaving here, before any account is looked up, keeps a payment that moves no money from
    // being refused for want of a treasury account. The flag defaults to 1, so money is taken to
    // have moved unless the row says otherwise.
    if (r.entier("impact_tresorerie", 1) == 0 || comptes.est_a_credit(mode)) return {};

    const auto tresorerie = comptes.tresorerie(mode);
    std::string contrepartie;
    Value tiers_type, tiers_id;
    // Besides giving the account, it fills `tiers_type` and `tiers_id`, which go on the
    // counterpart line. The kind of party comes from the type of payment, not from the row's own
    // `tiers_type`. The other branches leave both empty.
    const auto du_tiers = [&](const char* genre) {
        tiers_type = genre;
        tiers_id = r["tiers_id"];
        return comptes.tiers(genre, tiers_id);
    };
    if (type == "ENCAISSEMENT_CLIENT" || type == "REMBOURSEMENT_CLIENT" || type == "AVANCE_CLIENT")
        contrepartie = du_tiers("CLIENT");
    else if (type == "PAIEMENT_FOURNISSEUR" || type == "REMBOURSEMENT_FOU" || type == "AVANCE_FOURNISSEUR")
        contrepartie = du_tiers("FOURNISSEUR");
    else if (type == "PAIEMENT_SALAIRE")
        contrepartie = comptes.compte(Comptes::PERSONNEL);
    else if (type == "PAIEMENT_TAXE")
        contrepartie = comptes.taxe(r.texte("taxe_code"), Sens::VENTE).value();
    else
        contrepartie = comptes.compte(r.texte("notes").starts_with(NOTE) ? Comptes::DEPENSES_A_PAYER : Comptes::ATTENTE);

    // What is neither a sale nor a purchase is told by its note: a transfer, an expense, what the owner put in.
    const std::string notes = r.texte("notes");
    std::string qui = r.texte("tiers_nom");
    // The first line of the note is enough for a label; without a line break, `find` gives npos
    // and `substr` keeps the whole note. For the type AUTRE the note wins even over the party's
    // name.
    if (!notes.empty() && (qui.empty() || type == "AUTRE")) qui = notes.substr(0, notes.find('\n'));
    if (qui.empty()) qui = type;
    Ecriture ecriture(r.texte("numero"), r.texte("date_reglement"), tresorerie.journal, nommer("Règlement", r, qui),
                      type == "PAIEMENT_SALAIRE" ? salaires::PIECE_PAIEMENT : "REGLEMENT");
    const auto cote = r.texte("sens") == "ENCAISSEMENT" ? DEBIT : CREDIT;
    // The same amount goes to both sides, so the piece balances by construction. A negative amount
    // swaps the two sides, since `porter` turns each of them.
    ecriture.porter(tresorerie.compte, r.reel("montant"), cote);
    ecriture.porter(contrepartie, r.reel("montant"), Ecriture::autre(cote), tiers_type, tiers_id);
    return ecriture.finir();
}

// Expenses -------------------------------------------------------------------------------------------------------------

/// It is owed until a payment of its own takes the money out, whoever says that it is paid.
std::optional<Piece> composer_depense(const Lecture& l, const Row& d) {
    const Comptes& comptes = l.second;
    Ecriture ecriture(d.texte("numero"), d.texte("date_depense"), "OD", nommer("Dépense", d, d.texte("libelle")), "DEPENSE");
    const double taxe = d.reel("montant_taxe");
    // A total left at zero is rebuilt: 100 before tax and 19.25 of tax give 119.25. The charge is
    // then taken as the total less the tax, not as `montant_ht`, so the debits equal the credit
    // even when the three stored amounts disagree.
    const double ttc = d.reel("montant_ttc") != 0 ? d.reel("montant_ttc") : d.reel("montant_ht") + taxe;
    ecriture.porter(comptes.categorie_depense(d.texte("categorie_code")), ttc - taxe, DEBIT);
    if (taxe != 0) ecriture.porter(comptes.taxe("", Sens::ACHAT).value(), taxe, DEBIT);
    // This is the account that composer_reglement debits when money goes out under a note
    // beginning with NOTE, which settles the debt. The two must keep using the same role.
    ecriture.porter(comptes.compte(Comptes::DEPENSES_A_PAYER), ttc, CREDIT);
    return ecriture.finir();
}

// Payslips -------------------------------------------------------------------------------------------------------------

std::optional<Piece> composer_bulletin(const Lecture& l, const Row& b) {
    const auto& [db, comptes] = l;
    const std::string employe = joindre({b.texte("employe_code"), b.texte("nom"), b.texte("prenom")}, " ");
    Ecriture ecriture(b.texte("numero"), b.texte("periode_fin"), "OD",
                      nommer("Bulletin de paie", b, std::string(rogner(employe))), salaires::PIECE_BULLETIN);
    const auto lignes = db.fetch_all(
        "SELECT rubrique_code, montant, type_rubrique FROM lignes_bulletin_paie WHERE bulletin_numero = ?", {b["numero"]});
    const double net = b.reel("salaire_net");
    if (lignes.empty()) {
        // From its totals: what is neither contributions nor paid out was held back.
        const double patronales = b.reel("cotisations_patronales"), salariales = b.reel("cotisations_salariales");
        ecriture.porter(comptes.compte(Comptes::SALAIRES), b.reel("salaire_brut"), DEBIT);
        ecriture.porter(comptes.compte(Comptes::CHARGES_SOCIALES), patronales, DEBIT);
        ecriture.porter(comptes.compte(Comptes::ORGANISMES), patronales + salariales, CREDIT);
        ecriture.porter(comptes.compte(Comptes::PERSONNEL), net, CREDIT);
        // The balance so far is what remains to be explained. With a gross of 1000, contributions
        // of 150 for the employer and 50 for the employee, and a net of 900, debits of 1150 less
        // credits of 1100 leave 50 held back. This line must stay last, since it closes the piece.
        ecriture.porter(comptes.compte(Comptes::RETENUES), ecriture.solde(), CREDIT);
        return ecriture.finir();
    }
    for (const Row& ligne : lignes) {
        const std::string type = ligne.texte("type_rubrique");
        const double montant = ligne.reel("montant");
        // Skipped before the pay item is looked up, so that a line which carries nothing can't
        // cause a refusal.
        if (montant == 0 || type == "INFO") continue;
        const Row& rubrique = comptes.rubrique(ligne.texte("rubrique_code"));
        const std::string charge = rubrique.texte("compte_charge"), dette = rubrique.texte("compte_dette");
        if (type == "GAIN") {
            ecriture.porter(comptes.compte(Comptes::SALAIRES, {charge}), montant, DEBIT);
        } else if (type == "COTISATION") {
            // The employer's part is debited as a charge and credited as a debt, so it leaves the
            // net alone. The employee's part has the credit only, which lowers what is left to
            // pay.
            if (rubrique.vrai("part_patronale"))
                ecriture.porter(comptes.compte(Comptes::CHARGES_SOCIALES, {charge}), montant, DEBIT);
            ecriture.porter(comptes.compte(Comptes::ORGANISMES, {dette}), montant, CREDIT);
        } else {
            ecriture.porter(comptes.compte(Comptes::RETENUES, {dette}), montant, CREDIT);
        }
    }
    // The balance at this point is the net: gains of 1000, an employer's part of 150 on both
    // sides, an employee's part of 50 and another deduction of 50 give 1150 - 250 = 900.
    const double des_lignes = ecriture.solde();
    if (std::abs(des_lignes - net) > TOLERANCE)
        ecriture.avertir(difference(
            a_traduire("le net calculé depuis les lignes ({lignes}) diffère du net du bulletin ({entete})"), des_lignes, net));
    // What no coin pays was left out of the net.
    const double du = Devise(db).egal(des_lignes, net) ? net : des_lignes;
    // If the currency holds 900.40 and 900 to be equal, `du` is 900 and the largest debit loses
    // 0.40. When they really differ, `du` is the sum of the lines, this call adds 0, and the piece
    // still balances beside its warning.
    ecriture.ajuster(du - des_lignes, DEBIT);
    ecriture.porter(comptes.compte(Comptes::PERSONNEL), du, CREDIT);
    return ecriture.finir();
}

}  // namespace

const char* code(Genre genre) {
    // Indexed by the value of the enum: the order here must follow that of Genre, and a new genre
    // needs its code at the same place.
    static constexpr const char* CODES[] = {"DOCUMENT", "REGLEMENT", "DEPENSE", "BULLETIN"};
    return CODES[static_cast<int>(genre)];
}

bool est_archivee(DatabaseWorker& db, Genre genre, const std::string& numero) {
    // Other genres answer false without a query.
    return genre == Genre::DOCUMENT && db.table("entetes_documents")
                                           .where("numero", "=", numero)
                                           .where("archive", "=", 1)
                                           .where_raw(reste_a_payer::finaux())
                                           .exists();
}

static std::string documents() {
    // The text ends with AND, so each caller must add a condition straight after it. A null
    // `archive` counts as not archived.
    return "entetes_documents WHERE type_document IN ('" +
           joindre({TYPES_COMPTABILISES.begin(), TYPES_COMPTABILISES.end()}, "', '") + "') AND COALESCE(archive, 0) = 0 AND ";
}

std::vector<Row> a_valider(DatabaseWorker& db, const std::string& debut, const std::string& fin) {
    return db.fetch_all("SELECT numero, tiers_nom, total_ttc FROM " + documents() + reste_a_payer::comptes() + " AND NOT (" +
                            reste_a_payer::finaux() +
                            ") AND date_document >= ? AND date_document <= ? ORDER BY date_document, numero",
                        {debut, fin + " 99"});
}

std::map<std::string, std::int64_t> sans_ecriture(DatabaseWorker& db, const std::string& debut, const std::string& fin) {
    // Each source is what follows FROM, already with its WHERE since more conditions are added by
    // AND, then its table and its date column. The amounts at zero and the payments on credit are
    // left out because they produce no entry and would otherwise be counted as missing forever.
    const std::tuple<std::string, const char*, const char*> SOURCES[] = {
        {documents() + reste_a_payer::comptes() + " AND total_ttc <> 0", "entetes_documents", "date_document"},
        {"reglements WHERE " + compta_model::comptabilises("reglements") +
             " AND impact_tresorerie <> 0 AND montant <> 0 AND mode_paiement_code NOT IN (SELECT m.code FROM modes_paiement m "
             "WHERE"
             " m.type_paiement = 'CREDIT')",
         "reglements", "date_reglement"},
        {"depenses WHERE " + compta_model::comptabilises("depenses") + " AND montant_ttc <> 0", "depenses", "date_depense"},
        {"bulletins_paie WHERE " + compta_model::comptabilises("bulletins_paie") + " AND salaire_brut <> 0", "bulletins_paie",
         "periode_fin"}};
    std::map<std::string, std::int64_t> mois;
    // The join to the years ignores entries whose year doesn't exist, so their source still counts
    // as having none. The four genres add up under the same month, and a month with nothing
    // missing has no key.
    for (const auto& [depuis, table, date] : SOURCES)
        for (const Row& r :
             db.fetch_all("SELECT " + db.date_key_expr(date) + " AS mois, COUNT(*) AS nombre FROM " + depuis + " AND " + date +
                              " >= ? AND " + date +
                              " <= ? AND NOT EXISTS (SELECT 1 FROM ecritures_comptables x JOIN exercices_comptables y"
                              " ON y.code = x.exercice_code WHERE x.numero_piece = " +
                              table + ".numero) GROUP BY " + db.date_key_expr(date),
                          {debut, fin + " 99"}))
            mois[r.texte("mois")] += r.entier("nombre");
    return mois;
}

std::vector<Source> lire(DatabaseWorker& db, const Comptes& comptes, Genre genre, const std::string& debut,
                         const std::string& fin) {
    struct Selection {
        std::string colonnes, depuis, date;
    };
    // The columns must cover what the composer of the genre reads from its row: a field newly used
    // there has to be selected here too. As in `documents`, `depuis` already holds its WHERE.
    const Selection s =
        genre == Genre::DOCUMENT
            ? Selection{"numero, type_document, sens, date_document, tiers_type, tiers_id, tiers_nom, total_ttc",
                        documents() + reste_a_payer::finaux(),
                        "date_document"}
        : genre == Genre::REGLEMENT
            ? Selection{"numero, type_reglement, sens, date_reglement, tiers_type, tiers_id, tiers_nom, mode_paiement_code, montant,"
                        " impact_tresorerie, taxe_code, notes",
                        "reglements WHERE " + compta_model::comptabilises("reglements"), "date_reglement"}
        : genre == Genre::DEPENSE
            ? Selection{"numero, categorie_code, date_depense, libelle, montant_ht, montant_taxe, montant_ttc",
                        "depenses WHERE " + compta_model::comptabilises("depenses"), "date_depense"}
            : Selection{"numero, employe_code, periode_fin, salaire_brut, cotisations_patronales, cotisations_salariales, impot_revenu,"
                        " salaire_net, (SELECT nom FROM employes WHERE code = employe_code) AS nom,"
                        " (SELECT prenom FROM employes WHERE code = employe_code) AS prenom",
                        "bulletins_paie WHERE " + compta_model::comptabilises("bulletins_paie"), "periode_fin"};
    std::vector<Source> sources;
    for (Row& row : db.fetch_all("SELECT " + s.colonnes + " FROM " + s.depuis + " AND " + s.date + " >= ? AND " + s.date +
                                     " <= ? ORDER BY " + s.date + ", numero",
                                 {debut, fin + " 99"})) {
        // The number is copied out before the row is moved into the function below. The row then
        // belongs to that function, while the lines of a document or payslip are queried when it
        // is called.
        std::string numero = row.texte("numero");
        sources.push_back({std::move(numero), [&db, &comptes, genre, row = std::move(row)]() -> std::optional<Piece> {
                               const Lecture l{db, comptes};
                               switch (genre) {
                                   case Genre::DOCUMENT: return composer_document(l, row);
                                   case Genre::REGLEMENT: return composer_reglement(l, row);
                                   case Genre::DEPENSE: return composer_depense(l, row);
                                   case Genre::BULLETIN: return composer_bulletin(l, row);
                               }
                               return {};
                           }});
    }
    return sources;
}

}  // namespace pieces_source

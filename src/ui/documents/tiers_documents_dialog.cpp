/*
 * Shows the documents of one party in a modal window, with filters above the list and two totals
 * below it. The list panel starts from a perimeter fixed on the party, and `filtrer` narrows it by
 * what is chosen. `bilan` sums the same search in SQL, keeps the result in `totaux_` and hands it
 * to `sur_totaux`, by which the window fills its labels. Amounts of documents that give money back
 * are negative both in the sums and in the rows, so that the list and its totals agree. Printing
 * takes the total kept by `bilan` and queries only the paid and remaining sums.
 */
#include "ui/documents/tiers_documents_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/tableau.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/dettes.h"
#include "modules/devise.h"
#include "modules/documents_model.h"
#include "modules/modeles.h"
#include "modules/reste_a_payer.h"
#include "services/documents/filtres_documents.h"
#include "services/droits/rbac.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/outils/ecran.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using ui::C;

namespace {

/// What is paid and what remains say nothing on a quote or a delivery note.
constexpr Cellule SI_PAYABLE{[](const Row& piece, std::string_view colonne) {
                                 // The row has `accept_payment` from `corriger_lignes`. Where the
                                 // type takes no payment the cell stays blank, which a zero would
                                 // not say.
                                 return piece.vrai("accept_payment") ? cellule::francs.texte(piece, colonne) : std::string();
                             },
                             Alignement::DROITE};

// A document without a label of its own shows that of its type, put in the row by
// `corriger_lignes`.
constexpr Cellule OBJET{[](const Row& piece, std::string_view colonne) {
    return piece.est_vide(colonne) ? piece.texte("type_libelle") : piece.texte(colonne);
}};

constexpr Cellule TYPE{[](const Row& piece, std::string_view) { return piece.texte("type_libelle"); }};

std::string montant(double x) {
    return affichage::argent(x);
}

/// Credit notes and returns count negative, as in the account, and what was cancelled not at all. A quote and the invoice made of
/// it are one sale: together, only what is paid counts.
std::string somme(std::string_view colonne, const char* nom, bool payables = false) {
    std::string montant = "case when " + reste_a_payer::comptes() + " then " + reste_a_payer::signe(colonne) + " else 0 end";
    // The type's `accept_payment` serves as a factor: at 1 the amount counts, at 0 it adds
    // nothing. A code that `types_documents` lacks counts as 0 through the coalesce.
    if (payables)
        montant =
            "coalesce((select t.accept_payment from types_documents t where t.code = type_document), 0) * (" + montant + ")";
    return "sum(" + montant + ") AS " + nom;
}

class PiecesTiers : public BaseCrudPanel {
public:
    // The type and the id name the party together, as an id alone does not say in which table it
    // is. `filtrer` sets criteria on other columns only, so these stay in force under every
    // filter.
    PiecesTiers(wxWindow* parent, DatabaseWorker& db, tiers_model::Type type, const Value& tiers, const std::string& titre)
        : BaseCrudPanel(parent, db,
                        {.modele = ENTETES_DOCUMENTS,
                         .titre = "Documents",
                         .colonnes = {{"date_document", 100, cellule::date},
                                      {"numero", 145},
                                      {"Libellé", "objet", 250, OBJET},
                                      {"TTC", "total_ttc", 110, cellule::francs},
                                      {"montant_regle", 110, SI_PAYABLE},
                                      {"montant_restant", 110, SI_PAYABLE},
                                      {"type_document", 150, TYPE},
                                      {"statut", 90, cellule::statut_piece}},
                         .fichier = "documents_tiers",
                         .list_id = "documents_tiers",
                         .perimetre = limiter_aux_permis(
                             "entetes_documents",
                             {.criteres = {{"tiers_type", tiers_model::nom(type)}, {"tiers_id", tiers}, {"deleted", 0}}})}),
          tiers_(type),
          cle_(tiers),
          titre_(titre) {
        // Read once and kept by code, so that `corriger_lignes` needs no query for each row.
        for (const Row& t : db.fetch_all("SELECT code, libelle, accept_payment FROM types_documents"))
            types_[t.texte("code")] = t;
        // Called from this body because, while the base is under construction, virtual calls would
        // not reach the overrides of this class and its members would not exist yet.
        construire();
    }

    /// "TOTAL HT" and "TOTAL TTC", below the list.
    std::function<void(double ht, double ttc)> sur_totaux;

protected:
    void garnir_filtres(PageToolBar& barre) override {
        const auto rechercher = [this] { this->rechercher(); };
        // Offers only the values found among the party's documents. It fills `codes` in the order
        // of the labels, so that the selected index finds its code: with two types present the
        // labels are {"Tous types", A, B} and the codes {"", a, b}, and selection 2 reads b.
        const auto choix = [&](const char* tous, const char* colonne, const char* table, int largeur, ui::Entrees& codes) {
            std::vector<std::pair<std::string, std::string>> presents;  // label, code
            for (const Row& r : modeles::calculer(db_, def_.modele, def_.perimetre, colonne, colonne)) {
                const std::string code = r.texte(colonne);
                // A table name cannot be a bound parameter, hence the concatenation; both calls
                // below pass a literal. The code itself is bound.
                const std::string libelle =
                    db_.fetch_scalar("SELECT libelle FROM " + std::string(table) + " WHERE code = ?", {code}).texte();
                presents.emplace_back(libelle.empty() ? code : libelle, code);
            }
            // Pairs sort by label, then by code. Sorting before the two lists are filled keeps
            // them in step.
            std::ranges::sort(presents);
            ui::Entrees libelles = {tous};
            codes = {""};
            for (auto& [libelle, code] : presents) libelles.push_back(libelle), codes.push_back(code);
            return barre.add_choice(libelles, rechercher, largeur);
        };
        type_ = choix("Tous types", "type_document", "types_documents", 170, codes_types_);
        statut_ = choix("Tous statuts", "statut", "statuts_documents", 130, codes_statuts_);
        ui::Entrees etats;
        // Entries follow the order of `etats_reglement()`, which `filtrer` indexes by the
        // selection.
        for (const auto& etat : filtres_documents::etats_reglement()) etats.emplace_back(etat.libelle);
        etat_ = barre.add_choice(etats, rechercher, 95);
        barre.add_label("Du");
        du_ = barre.add_date_picker(rechercher);
        barre.add_label("Au");
        au_ = barre.add_date_picker(rechercher);
    }

    // Selections are used as indexes, so each list must have an entry selected. The first entry of
    // the types and statuses has an empty code and sets no criterion; likewise a payment state
    // with an empty condition.
    void filtrer(modeles::Recherche& recherche) override {
        const auto egal = [&](const char* colonne, const std::string& code) {
            if (!code.empty()) recherche.criteres.mettre(colonne, code);
        };
        egal("type_document", codes_types_[static_cast<std::size_t>(type_->GetSelection())]);
        egal("statut", codes_statuts_[static_cast<std::size_t>(statut_->GetSelection())]);
        if (const auto& etat = filtres_documents::etats_reglement()[static_cast<std::size_t>(etat_->GetSelection())];
            !etat.condition.empty())
            recherche.et(etat.condition);
        // Both days are included and an empty picker sets no bound. With "Au" at 31 March the
        // condition is "before 1 April", which keeps a document stored on 31 March at 15:20.
        if (const std::string du = du_->valeur(); !du.empty()) recherche.et("date_document >= ?", {du});
        // A stored day may carry its hour.
        if (const std::string au = au_->valeur(); !au.empty())
            recherche.et("date_document < ?", {Date::lire(au)->plus_jours(1).texte()});
    }

    // Adds to each row the two values that the cells `TYPE`, `OBJET` and `SI_PAYABLE` read, then
    // turns the amounts of returned money negative: a credit note of 120 shows as -120. A code
    // unknown to `types_` gets an empty entry there, and the code stands in for its label.
    void corriger_lignes(std::vector<Row>& pieces) override {
        for (Row& piece : pieces) {
            const std::string code = piece.texte("type_document");
            const Row& type = types_[code];
            piece.mettre("type_libelle", type.est_vide("libelle") ? code : tr(type.texte("libelle")));
            piece.mettre("accept_payment", type["accept_payment"]);
            if (reste_a_payer::rend_l_argent(code))
                for (const char* montant : {"total_ht", "total_ttc", "montant_regle", "montant_restant"})
                    piece.mettre(montant, -piece.reel(montant));
        }
    }

    std::function<Bilan(DatabaseWorker&)> bilan(const modeles::Recherche& recherche) override {
        // Without a chosen type, the sums keep to types that accept payment, or a quote would be
        // added to its invoice. Once a type is chosen all its documents count, so quotes alone do
        // have a total. The selection is read here and copied, so that the query does not touch
        // the control.
        const bool melanges = type_->GetSelection() <= 0;
        return [=, this, &modele = def_.modele](DatabaseWorker& db) {
            // The TTC is rounded row by row before it is summed, to match the rows as shown: in a
            // currency of two decimals, three amounts of 0.004 give 0.00, not 0.01. `nombre`
            // counts the whole search, even documents that the sums leave out.
            const Row totaux =
                modeles::calculer(db, modele, recherche,
                                  somme("total_net_ht", "ht", melanges) + ", " +
                                      somme(Devise(db).arrondir_sql("total_ttc"), "ttc", melanges) + ", count(*) AS nombre")
                    .front();
            // Only this second function changes the member and the labels; the one that queries
            // leaves both alone.
            return Bilan{totaux.entier("nombre"), [=, this] {
                             totaux_ = totaux;
                             if (sur_totaux) sur_totaux(totaux_.reel("ht"), totaux_.reel("ttc"));
                         }};
        };
    }
    std::string libelle_total(std::int64_t n) override { return tr("{n} document(s)", {{"n", n}}); }

    std::string filters_summary() const override {
        std::vector<std::string> filtres;
        const auto dire = [&](const char* phrase, const std::string& valeur) {
            if (!valeur.empty()) filtres.push_back(tr(phrase, {{"valeur", valeur}}));
        };
        // Selection 0 is the "all" entry: it gives an empty text, which `dire` leaves out of the
        // summary.
        const auto choisi = [](const ui::Choice* choix) { return choix->GetSelection() > 0 ? tr_libelle(choix->valeur()) : ""; };
        dire(a_traduire("Type : {valeur}"), choisi(type_));
        dire(a_traduire("Statut : {valeur}"), choisi(statut_));
        dire(a_traduire("État : {valeur}"), choisi(etat_));
        dire(a_traduire("Du : {valeur}"), du_->valeur());
        dire(a_traduire("Au : {valeur}"), au_->valeur());
        dire("{valeur}", BaseCrudPanel::filters_summary());
        return joindre(filtres, " | ");
    }

    // Adds the title, a line of totals and the party's debt to the printed table. The TTC total is
    // the one last kept by `bilan`, so the list must have been read before.
    void completer_impression(Tableau& tableau, const std::vector<Row>&, const std::vector<int>& colonnes) override {
        tableau.titre = titre_;
        const Devise devise(db_);  // the rows are shown in its coins
        // Paid and remaining sums are limited to types that accept payment, like the cells above
        // them, even when one type is chosen.
        const Row payables =
            modeles::calculer(db_, def_.modele,
                              recherche().et("type_document IN (SELECT code FROM types_documents WHERE accept_payment = 1)"),
                              somme(devise.arrondir_sql("montant_regle"), "regle") + ", " +
                                  somme(devise.arrondir_sql("montant_restant"), "solde"))
                .front();
        // One entry for each column of the constructor, in the same order: a column added or moved
        // there must be here too.
        const Value totaux[] = {"",
                                "",
                                type_->GetSelection() <= 0 ? tr("TOTAL des factures, retours et avoirs") : tr("TOTAL"),
                                totaux_.reel("ttc"),
                                payables.reel("regle"),
                                payables.reel("solde"),
                                "",
                                ""};
        // `colonnes` holds the indexes of the printed columns: {1, 3} prints an empty cell under
        // the number, then the TTC total.
        for (const int colonne : colonnes) tableau.totaux.push_back(totaux[colonne]);
        // The debt is asked for the party alone, so this remark does not follow the filters of the
        // list.
        const auto [phrase, detail] = dettes::en_clair(tiers_, dettes::de(db_, tiers_, cle_));
        tableau.remarque = phrase + (detail.empty() ? "" : " (" + detail + ")") + ".";
    }

private:
    const tiers_model::Type tiers_;
    const Value cle_;
    const std::string titre_;
    std::map<std::string, Row> types_;
    ui::Entrees codes_types_, codes_statuts_;
    ui::Choice *type_ = nullptr, *statut_ = nullptr, *etat_ = nullptr;
    ui::DatePicker *du_ = nullptr, *au_ = nullptr;
    // Last sums from `bilan`, read again when printing.
    Row totaux_;
};

}  // namespace

// The dialog lives on the stack and destroys its children at the end. The function returns only
// once it is closed, so the actions may keep references to it.
void interroger_tiers(wxWindow* parent, DatabaseWorker& db, tiers_model::Type type, const Value& tiers,
                      std::string_view libelle) {
    const std::string titre = libelle.empty() ? tr("Documents du tiers") : tr("Documents — {libelle}", {{"libelle", libelle}});
    ui::Dialog dialogue(parent, titre);
    dialogue.SetBackgroundColour(C::SURFACE);
    auto* pieces = new PiecesTiers(&dialogue, db, type, tiers, titre);
    auto* totaux = new ui::Panel(&dialogue);
    totaux->SetBackgroundColour(C::SURFACE);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    // Stacks a caption over an empty value and returns the value's label, to be filled when the
    // totals arrive.
    const auto bloc = [&](const char* titre_du_total) {
        auto* colonne = new wxBoxSizer(wxVERTICAL);
        auto* valeur = new ui::StaticText(totaux, "", ui::bold(12));
        colonne->Add(new ui::StaticText(totaux, titre_du_total, ui::bold(8), C::TEXT2));
        colonne->Add(valeur);
        rangee->Add(colonne, 0, wxRIGHT, ui::a_l_echelle(dialogue, ui::MARGE * 2));
        return valeur;
    };
    auto *ht = bloc("TOTAL HT"), *ttc = bloc("TOTAL TTC");
    totaux->SetSizer(rangee);
    // Set before `recharger`, so that the first totals find it. The layout is redone because the
    // new texts have other widths than the empty labels.
    pieces->sur_totaux = [&dialogue, ht, ttc](double total_ht, double total_ttc) {
        ht->SetLabelText(montant(total_ht));
        ttc->SetLabelText(montant(total_ttc));
        dialogue.Layout();
    };
    pieces->recharger();
    dialogue.composer(nullptr, pieces,
                      {new ui::Button(&dialogue, "Aperçu PDF", {.action = [pieces] { pieces->on_print(); }, .icone = ""}),
                       new ui::Button(&dialogue, "Fermer", {.habit = ui::Habit::PRIMAIRE, .id = wxID_CANCEL})},
                      totaux);
    ecran::dimensionner(&dialogue, ui::a_l_echelle(dialogue, wxSize(1000, 620)));
    dialogue.CentreOnParent();
    pieces->SetFocus();
    dialogue.ShowModal();
}

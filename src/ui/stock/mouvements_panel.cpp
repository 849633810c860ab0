// The list of all stock movements, whatever wrote them.

#include "base/dates.h"
#include "base/nombres.h"
#include "base/tableau.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "modules/stock_model.h"
#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "services/stock/flux_stock.h"
#include "services/stock/liste_mouvements.h"
#include "ui/articles/champ_article.h"
#include "ui/documents/montants_affiches.h"
#include "ui/documents/piece_dialog.h"
#include "ui/navigation/ecrans.h"
#include "ui/stock/mouvement_saisie_dialog.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

using mouvements_service::Genre;

namespace {

// Given to sans_echec as the origin of the calls this panel guards.
constexpr const char* NOM = "ui.stock.mouvements_panel";

/// A movement is an entry, an exit or a transfer, which is stored as an exit.
std::string groupe(const Row& mouvement) {
    // The transfer is tested first, since its stored direction would pass for an exit. The result
    // is one of the codes of SENS when the row is well formed.
    return mouvements_service::est_transfert(mouvement) ? "TRANSFERT" : mouvement.texte("sens");
}
// The labels are kept untranslated and go through tr() at display, as the table is a compile-time
// constant.
struct Sens {
    const char *code, *un, *plusieurs;
};
// The order matters twice: the direction filter takes positions 0 and 1 for entries and exits, and
// par_sens lists its groups in this order. A new direction goes at the end.
constexpr Sens SENS[] = {{"ENTREE", a_traduire("Entrée"), a_traduire("Entrées")},
                         {"SORTIE", a_traduire("Sortie"), a_traduire("Sorties")},
                         {"TRANSFERT", a_traduire("Transfert"), a_traduire("Transferts")}};

// A quantity of 12 worth 340 gives "12  /  340"; without the right to see costs, just "12".
std::string figures(const stock_model::Totaux& totaux) {
    const std::string quantite = affichage::quantite(totaux.quantite);
    return peut_voir_couts() ? quantite + "  /  " + affichage::montant(totaux.valeur) : quantite;
}

const Cellule TYPE = {[](const Row& m, std::string_view colonne) -> std::string {
    return m.est_vide(colonne) ? cellule::VIDE : stock_model::libelle_mouvement(m.texte(colonne));
}};
// Ignores the column it is given and asks groupe(), so a transfer is not shown as an exit. A code
// absent from SENS shows as an empty cell.
const Cellule DIRECTION = {[](const Row& m, std::string_view) -> std::string {
    const auto sens = std::ranges::find(SENS, groupe(m), &Sens::code);
    return sens == std::end(SENS) ? cellule::VIDE : tr(sens->un);
}};
// Falls back to the article code when the row has no designation.
const Cellule ARTICLE = {[](const Row& m, std::string_view colonne) -> std::string {
    const std::string texte = m.texte(m.est_vide(colonne) ? "article_code" : colonne);
    return texte.empty() ? cellule::VIDE : texte;
}};
const Cellule QUANTITE = {[](const Row& m, std::string_view colonne) { return affichage::quantite(m.reel(colonne)); },
                          Alignement::DROITE};
// Computed from the whole row rather than from the column, unlike QUANTITE. details() uses the
// same function, so the list and the detail window agree.
const Cellule MOUVEMENT = {[](const Row& m, std::string_view) { return affichage::quantite(stock_model::quantite_de_base(m)); },
                           Alignement::DROITE};

// completer_impression finds the columns to total by the names "quantite" and "valeur_totale_ht",
// so renaming one here drops its total from the print. The colour follows the stored direction,
// which gives transfers the colour of exits.
const ListeDef LISTE = {
    .modele = MOUVEMENTS_STOCK,
    .titre = "Mouvements de stock",
    .colonnes = {{"date_mouvement", 100, cellule::date},
                 {"N° mouvement", "numero", 150},
                 {"Article", "article_designation", 220, ARTICLE},
                 {"type_mouvement", 110, TYPE},
                 {"sens", 70, DIRECTION},
                 {"Source", "depot_source_code", 120},
                 {"Destination", "depot_destination_code", 120},
                 {"quantite", 80, MOUVEMENT},
                 {"stock_apres", 90, QUANTITE},
                 {"valeur_totale_ht", 100, cellule::francs},
                 {"Document", "document_numero", 150},
                 {"lot_numero", 120}},
    .indice = "N°, article, document, lot, motif…",
    .help_id = "mouvements",
    .titre_impression = a_traduire("JOURNAL DES MOUVEMENTS DE STOCK"),
    .fichier = "mouvements_stock",
    .couleur = [](const Row& m) { return m["sens"].vue() == "ENTREE" ? ui::C::SUCCESS_TEXT : ui::C::DANGER_TEXT; },
    .completer = liste_mouvements::suivre_les_dates,
};

// The list of movements with its filters, footer and print. Rows and totals both start from
// filtre(), which keeps the footer in step with the list: a new filter belongs there. The lists
// behind the choices are kept beside them and read by index.
class MouvementStockPanel : public BaseCrudPanel {
public:
    // construire() is called here and not by the base constructor, because C++ would not dispatch
    // to the overrides of this class until the base is built.
    MouvementStockPanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE) { construire(); }

    void on_new() override {
        // garnir_creation hides the buttons without this right, but that doesn't cover other ways
        // to reach on_new, so it is tested here as well.
        if (rbac().can(MOUVEMENTS_STOCK.table, "CREATE")) saisir(Genre::ENTREE);
    }
    /// Opens what moved the goods; a movement without a document tells what is known of it.
    void on_edit() override {
        // Null when no row is chosen.
        const Row* m = choisie();
        if (!m) return;
        const std::string numero = m->texte("document_numero");
        // Without a document number there is nothing to look up, so no query is made. The type is
        // also empty when no document bears the number, and both cases lead to the detail window.
        const Value type =
            numero.empty() ? Value() : db_.fetch_scalar("SELECT type_document FROM entetes_documents WHERE numero = ?", {numero});
        if (type.est_vide()) return void(ui::messageBox(details(*m), "Détail du mouvement", wxOK | wxICON_INFORMATION, this));
        ouvrir_piece(this, db_, type.texte(), numero);
        // The document may have been changed while it was open, and its movements with it.
        recharger();
    }

private:
    // The types are read again before the list, because the movement may be the first of its type
    // and the reload relies on the filter being in place.
    void saisir(Genre genre) {
        if (MouvementSaisieDialog(this, db_, genre).ShowModal() != wxID_OK) return;
        lire_types();
        recharger();
        flash("Mouvement de stock enregistré.");
    }
    void garnir_creation(PageToolBar& barre) override {
        // Without the right the separator is left out too, so the bar doesn't begin with an empty
        // group.
        if (!rbac().can(MOUVEMENTS_STOCK.table, "CREATE")) return;
        barre.add_button("Entrée", [this] { saisir(Genre::ENTREE); }, ui::Habit::PRIMAIRE, "");
        barre.add_button("Sortie", [this] { saisir(Genre::SORTIE); });
        barre.add_button("Transfert", [this] { saisir(Genre::TRANSFERT); });
        barre.add_separator();
    }

    // Filters ------------------------------------------------------------------------------------------------------------

    void garnir_filtres(PageToolBar& barre) override {
        // Shared by the filters below, so a change in one of them starts the search again.
        const auto chercher = [this] { rechercher(); };
        article_ = new ChampArticle(&barre, db_, "Tous les articles", chercher);
        barre.add_field(article_, 210, [this] { article_->mettre(""); });
        sens_ = barre.add_choice({"Les deux sens", "Entrées", "Sorties"}, chercher, 120);
        type_ = barre.add_choice({"Tous les types"}, chercher, 135);
        // Needs type_ to exist, since it fills that list, which was created with its first entry
        // alone.
        lire_types();
        // The fallback is the still empty depots_, so a failure leaves a usable bar with just
        // "Tous les dépôts". The list must be loaded before the choice is built from it.
        depots_ = sans_echec(NOM, depots_, [&] { return filtrer_depots(db_, modeles::choix_parmi(db_, DEPOTS)); });
        depot_ = barre.add_choice(avec("Tous les dépôts", depots_), chercher, 135);
        const bool projets = modules_optionnels::module_ouvert(db_, Module::PROJETS) && peut_lister_projets();
        // The login is passed when the user's view is limited to the projects they created.
        if (projets)
            projets_ = sans_echec(NOM, projets_, [&] {
                return stock_model::projets_presents(db_, projets_limites_au_createur() ? rbac().current_login() : "");
            });
        // With no project to offer, the choice isn't created and projet_ stays null; choisi()
        // reads that as no filter.
        if (!projets_.empty()) projet_ = barre.add_choice(avec("Tous les projets", projets_), chercher, 200);
        barre.add_label("Du");
        du_ = barre.add_date_picker(chercher);
        barre.add_label("Au");
        au_ = barre.add_date_picker(chercher);
    }
    // Puts the "no filter" entry first, which shifts the others by one; choisi() takes the shift
    // back.
    static ui::Entrees avec(const char* tous, const std::vector<modeles::Choix>& choix) {
        ui::Entrees entrees = {tous};
        for (const auto& c : choix) entrees.push_back(c.libelle);
        return entrees;
    }
    // Selection 3 gives entrees[2]; 0, no selection or a null field give an empty code. The vector
    // must be the one that filled this choice, in the same order, as the index isn't checked
    // against its size.
    static std::string choisi(const ui::Choice* choix, const std::vector<modeles::Choix>& entrees) {
        const int i = choix ? choix->GetSelection() : 0;
        return i <= 0 ? "" : entrees[static_cast<std::size_t>(i - 1)].valeur.texte();
    }
    /// A movement of another type may have come.
    void lire_types() {
        // Must come before the clear: choisi() uses the current selection as an index into types_,
        // which would then be empty.
        const std::string avant = choisi(type_, types_);
        types_.clear();
        for (const auto& type : stock_model::types_presents(db_))
            if (!type.empty()) types_.push_back({type, stock_model::libelle_mouvement(type)});
        type_->remplir(avec("Tous les types", types_));
        // The former type is found by its value, because a new type may have moved it: found at
        // position 2, it is selected at 3, after "Tous les types". If it is gone, the filter
        // returns to 0.
        const auto ici = std::ranges::find_if(types_, [&](const modeles::Choix& t) { return t.valeur.texte() == avant; });
        type_->SetSelection(ici == types_.end() ? 0 : static_cast<int>(ici - types_.begin()) + 1);
    }

    // Reads the fields as they stand now. The permitted depots are added whatever depot is chosen,
    // so the restriction still applies under "Tous les dépôts". For the direction, selection 2
    // gives SENS[1], the exits; 0 or less gives no filter.
    stock_model::FiltreMouvements filtre() const {
        return {.article_code = article_->code(),
                .depot_code = choisi(depot_, depots_),
                .type_mouvement = choisi(type_, types_),
                .sens = sens_->GetSelection() > 0 ? SENS[sens_->GetSelection() - 1].code : "",
                .date_debut = du_->valeur(),
                .date_fin = au_->valeur(),
                .projet_code = choisi(projet_, projets_),
                .depots_permis = flux_stock::depots_permis(db_)};
    }
    void filtrer(modeles::Recherche& recherche) override {
        const auto choisis = liste_mouvements::recherche(db_, filtre());
        recherche.criteres.mettre(choisis.criteres);
        // The values travel apart from the condition, and an empty condition is not added to the
        // search.
        if (!choisis.condition.empty()) recherche.et(choisis.condition, choisis.valeurs);
    }
    /// The totals tell it.
    std::function<Bilan(DatabaseWorker&)> bilan(const modeles::Recherche& recherche) override {
        // The fields are read now, not when the returned function runs. The search text is copied
        // in because filtre() doesn't know it; without it the totals would cover more rows than
        // the list.
        auto voulus = filtre();
        voulus.texte = recherche.texte;
        // Holds its own copy of the filter and uses the database it is handed. The query leaves
        // the panel untouched; totaux_ changes only when the second function, returned with the
        // count, is called.
        return [=, this](DatabaseWorker& db) {
            const auto totaux = liste_mouvements::totaux(db, voulus);
            return Bilan{totaux.nombre, [=, this] { totaux_ = totaux; }};
        };
    }

    std::string filters_summary() const override {
        std::vector<std::string> parties;
        const auto ajouter = [&](const std::string& texte) {
            if (!texte.empty()) parties.push_back(texte);
        };
        // Empty parts are dropped by ajouter, so the separators never stand beside nothing.
        ajouter(BaseCrudPanel::filters_summary());
        if (!article_->code().empty()) ajouter(tr("article {article}", {{"article", article_->texte()}}));
        for (const ui::Choice* choix : {sens_, type_})
            if (choix->GetSelection() > 0) ajouter(tr(choix->valeur()));
        if (const auto depot = choisi(depot_, depots_); !depot.empty()) ajouter(tr("dépôt {depot}", {{"depot", depot}}));
        // With a project chosen, the project and its dates are told by print_subtitle instead.
        // Joining the two dates tests at once that at least one is set; the missing one is shown
        // as "…".
        if (choisi(projet_, projets_).empty() && !(du_->valeur() + au_->valeur()).empty())
            ajouter(tr("du {debut} au {fin}", {{"debut", jour(du_)}, {"fin", jour(au_)}}));
        return joindre(parties, " — ");
    }
    static std::string jour(const ui::DatePicker* date) { return date->valeur().empty() ? "…" : fmt_date(date->valeur()); }

    // What they come to ----------------------------------------------------------------------------------------------------

    std::string libelle_total(std::int64_t total) override {
        // Zero takes the singular, as French does: "0 mouvement", "1 mouvement", "2 mouvements".
        return tr(total > 1 ? "{n} mouvements" : "{n} mouvement", {{"n", affichage::entier(total)}});
    }

    // The two lines start empty; montrer_figures fills them, so it needs this footer to exist.
    wxWindow* creer_pied() override {
        auto* pied = new ui::Panel(this);
        pied->SetBackgroundColour(ui::C::SURFACE);
        total_ = new ui::StaticText(pied, "", ui::bold(10));
        detail_ = new ui::StaticText(pied, "", ui::font(9), ui::C::TEXT2);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->AddSpacer(FromDIP(ui::ECART / 2));
        pile->Add(total_, 0, wxEXPAND | wxLEFT, FromDIP(ui::MARGE));
        pile->Add(detail_, 0, wxEXPAND | wxLEFT, FromDIP(ui::MARGE));
        pied->SetSizer(pile);
        return pied;
    }
    /// Of the whole selection, then of each direction when there are several.
    void montrer_figures() override {
        // The value is always prepared, but the sentence that would show it is picked only for a
        // user who may see costs.
        const ChampsTr totaux = {{"quantite", affichage::quantite(totaux_.quantite)},
                                 {"valeur", affichage::montant(totaux_.valeur)}};
        total_->SetLabelText(peut_voir_couts() ? tr("Total   —   Quantité : {quantite}      Valeur HT : {valeur}", totaux)
                                               : tr("Total   —   Quantité : {quantite}", totaux));
        std::vector<std::string> groupes;
        for (const auto& [libelle, figures] : par_sens(totaux_)) groupes.push_back(tr_valeur(libelle, figures));
        detail_->SetLabelText(joindre(groupes, "      "));
        // Hidden when par_sens returns nothing, as the total already says it. This changes the
        // height of the footer, hence the new layout.
        detail_->Show(!groupes.empty());
        Layout();
    }
    // Entries and exits together give two pairs; exits alone give none, since they would repeat
    // the total. Walking SENS rather than the totals fixes the order, and a direction that SENS
    // doesn't list is left out.
    static std::vector<std::pair<std::string, std::string>> par_sens(const stock_model::TotauxMouvements& totaux) {
        std::vector<std::pair<std::string, std::string>> groupes;
        if (totaux.sens.size() > 1)
            for (const Sens& sens : SENS)
                if (const auto t = totaux.sens.find(sens.code); t != totaux.sens.end())
                    groupes.emplace_back(tr(sens.plusieurs), figures(t->second));
        return groupes;
    }

    // With a project the subtitle is built here and resume is not used; otherwise the base class
    // writes it. projet_ can't be null past the first test, because choisi() returns an empty code
    // for a null field.
    std::string print_subtitle(const std::string& resume) const override {
        if (choisi(projet_, projets_).empty()) return BaseCrudPanel::print_subtitle(resume);
        const std::string debut = du_->valeur(), fin = au_->valeur();
        // Stays empty when neither date is set, and the subtitle then ends with the project.
        std::string periode;
        if (!debut.empty() && !fin.empty())
            periode = tr("pour la période du {debut} au {fin}", {{"debut", jour(du_)}, {"fin", jour(au_)}});
        else if (!debut.empty())
            periode = tr("à partir du {debut}", {{"debut", jour(du_)}});
        else if (!fin.empty())
            periode = tr("jusqu'au {fin}", {{"fin", jour(au_)}});
        return tr("Sorties de stock du projet {projet}", {{"projet", projet_->valeur()}}) +
               (periode.empty() ? "" : "  " + periode);
    }
    void completer_impression(Tableau& tableau, const std::vector<Row>& lignes, const std::vector<int>& colonnes) override {
        // Added up from the rows being printed, not taken from totaux_, so the figures match the
        // paper.
        const auto totaux = stock_model::totaux(lignes);
        for (const auto& [libelle, figures] : par_sens(totaux)) tableau.figures.push_back({libelle, figures});
        // One cell per printed column, null until a total lands in it. colonnes holds positions in
        // LISTE.colonnes, since the print may leave some out or show them in another order.
        std::vector<Value> cellules(colonnes.size());
        bool total = false;
        for (std::size_t i = 0; i < colonnes.size(); ++i) {
            const auto colonne = LISTE.colonnes[static_cast<std::size_t>(colonnes[i])].colonne;
            if (colonne == "quantite") cellules[i] = totaux.quantite;
            if (colonne == "valeur_totale_ht") cellules[i] = totaux.valeur;
            total = total || !cellules[i].est_null();
        }
        // Neither totalled column is printed, so there is no total row. This also covers an empty
        // list of columns, for which front() below would be undefined.
        if (!total) return;
        // The label goes in the first cell unless a figure is there: date and quantity give
        // "Total" and 12, while quantity first keeps its number and the row has no label.
        if (cellules.front().est_null()) cellules.front() = tr("Total");
        tableau.totaux = std::move(cellules);
    }

    // Goes through the ARTICLE and TYPE cells so that the text is the same as in the list. The
    // document and the reason get a line only when the row has them.
    static std::string details(const Row& m) {
        std::vector<std::string> lignes = {tr("Mouvement : {v}", {{"v", m.texte("numero", cellule::VIDE)}}),
                                           tr("Article : {v}", {{"v", ARTICLE.texte(m, "article_designation")}}),
                                           tr("Type : {type}", {{"type", TYPE.texte(m, "type_mouvement")}}),
                                           tr("Quantité : {quantite}  →  stock après : {stock}",
                                              {{"quantite", affichage::quantite(stock_model::quantite_de_base(m))},
                                               {"stock", affichage::quantite(m.reel("stock_apres"))}})};
        if (!m.est_vide("document_numero")) lignes.push_back(tr("Document : {v}", {{"v", m["document_numero"]}}));
        if (!m.est_vide("motif")) lignes.push_back(tr("Motif : {v}", {{"v", m["motif"]}}));
        // The type alone doesn't settle it: a movement that bears one of the three manual codes
        // but also a document number counts as coming from that document. The answer decides which
        // way of correcting it the last line gives.
        const bool manuel = std::ranges::any_of(std::array{Genre::ENTREE, Genre::SORTIE, Genre::TRANSFERT}, [&](Genre genre) {
            return m["type_mouvement"].vue() == mouvements_service::code(genre) && m.est_vide("document_numero");
        });
        lignes.push_back("");
        lignes.push_back(manuel ? tr("Mouvement saisi à la main : une erreur se corrige par le mouvement inverse.")
                                : tr("Ce mouvement découle d'un document ou d'un inventaire : il se corrige par sa pièce."));
        return joindre(lignes, "\n");
    }

    // Each vector mirrors the choice of the same name, without its first "no filter" entry; refill
    // both together, as lire_types does.
    std::vector<modeles::Choix> types_, depots_, projets_;
    // What the last applied bilan() counted, and the source of the footer.
    stock_model::TotauxMouvements totaux_;
    ChampArticle* article_ = nullptr;
    ui::Choice *sens_ = nullptr, *type_ = nullptr, *depot_ = nullptr, *projet_ = nullptr;
    ui::DatePicker *du_ = nullptr, *au_ = nullptr;
    ui::StaticText *total_ = nullptr, *detail_ = nullptr;
};

}  // namespace

// Built at static initialisation with a factory, so no panel is created here. The key is also the
// first name in the reload list of the menu commands.
static const ecrans::Ecran ECRAN("mouvements", fabrique<MouvementStockPanel>);

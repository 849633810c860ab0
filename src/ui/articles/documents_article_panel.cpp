/*
 * Lists the document lines on which one article appears, narrowed by domain and type, and prints
 * the same selection. montrer sets the article, then choisir_domaine rebuilds the types on offer
 * and recharger asks for the count and the first rows; later rows are read by the list through the
 * same reader. The screen and the print both take their criteria from filtre and their rows from
 * lire_lignes, so they agree. interroger_article wraps the panel in a dialog of its own.
 */
#include "base/dates.h"
#include "base/nombres.h"
#include "db/query_builder.h"
#include "services/droits/rbac.h"
#include "ui/articles/pages_article.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/apercu_tableau.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/page_toolbar.h"
#include "ui/outils/print_columns_dialog.h"
#include "utils/langues.h"

using documents_article::DOMAINES;

namespace {

// Limit given to the single read that feeds the print, which does not page as the list does.
constexpr std::int64_t LIGNES_MAX = 100'000;  // printed

// The second field is the key looked up in each row. The keys domaine and libelle_type are added
// by lire_lignes. imprimer uses positions in this table, so its order must stay that of the list.
const std::vector<ColonneListe> COLONNES = {
    {"Domaine¦pièces", "domaine", 75},
    {"Type de document", "libelle_type", 170},
    {"N° document", "numero", 130},
    {"Date", "date_document", 90, cellule::date},
    {"Statut", "statut", 90, cellule::statut_piece},
    {"Tiers", "tiers_nom", 190},
    {"Qté cmd.", "quantite_commandee", 75, cellule::nombre},
    {"Qté livrée", "quantite_livree", 80, cellule::nombre},
    {"Qté facturée", "quantite_facturee", 85, cellule::nombre},
    {"PU HT", "prix_unitaire_ht", 95, cellule::montant},
    {"Total HT", "total_ligne_ht", 105, cellule::montant},
};

// The type must belong to one of the DOMAINES, since the result of the search is dereferenced
// directly. The reference points into DOMAINES itself, which lets callers compare domains by
// address.
const documents_article::Domaine& domaine_de(std::string_view type) {
    return *std::ranges::find_if(DOMAINES, [&](const auto& d) { return std::ranges::find(d.types, type) != d.types.end(); });
}

}  // namespace

DocumentsArticle::DocumentsArticle(wxWindow* parent, DatabaseWorker& db) : ui::Panel(parent), db_(db) {
    SetBackgroundColour(ui::C::SURFACE);
    // Gathers the types of all the domains into one query. The result is kept for the life of the
    // panel and serves both the filter and the labels of the rows.
    Params types;
    for (const auto& domaine : DOMAINES) types.insert(types.end(), domaine.types.begin(), domaine.types.end());
    types_ = db.table("types_documents").where_in("code", types).order_by("libelle").get();

    auto* barre = new PageToolBar(this);
    ui::Entrees domaines = {"(Tous les domaines)"};
    for (const auto& domaine : DOMAINES) domaines.emplace_back(domaine.libelle);
    barre->add_label("Domaine¦pièces");
    domaine_ = barre->add_choice(domaines, [this] { choisir_domaine(); }, 170);
    barre->add_label("Type de document");
    type_ = barre->add_choice({"(Tous les types)"}, [this] { recharger(); }, 220);
    barre->done();
    liste_ = new VirtualListCtrl(this, {COLONNES});
    liste_->SetMinSize(FromDIP(wxSize(-1, 200)));
    nombre_ = new ui::StaticText(this, "", ui::font(9), ui::C::TEXT2);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(barre, 0, wxEXPAND);
    pile->Add(liste_, 1, wxEXPAND);
    pile->Add(nombre_, 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
    SetSizer(pile);
}

// Keeps the domain already chosen but puts the type back to all, then reloads.
void DocumentsArticle::montrer(const std::string& article) {
    article_ = article;
    choisir_domaine();
}

// Keeps types_offerts_ in step with the list of types, less its first entry, which stands for all
// of them.
void DocumentsArticle::choisir_domaine() {
    const int i = domaine_->GetSelection();
    types_offerts_.clear();
    ui::Entrees libelles = {"(Tous les types)"};
    for (const Row& type : types_) {
        const std::string code = type.texte("code");
        // Entry 0 is every domain, so entry 2 stands for DOMAINES[1]. The addresses are compared,
        // not the contents.
        if (i > 0 && &domaine_de(code) != &DOMAINES[static_cast<std::size_t>(i - 1)]) continue;
        types_offerts_.push_back(code);
        libelles.push_back(type.est_vide("libelle") ? code : type.texte("libelle"));
    }
    type_->remplir(libelles);
    // Selecting from code does not fire the event of the control, hence the explicit reload that
    // follows.
    type_->SetSelection(0);
    recharger();
}

documents_article::Filtre DocumentsArticle::filtre() const {
    const int domaine = domaine_->GetSelection(), type = type_->GetSelection();
    documents_article::Filtre filtre{.article = article_, .types = {}};
    // A chosen type settles the matter alone, as the types on offer already belong to the chosen
    // domain. Entry 3 is types_offerts_[2].
    if (type > 0) {
        filtre.types = {types_offerts_[static_cast<std::size_t>(type - 1)]};
        return filtre;
    }
    // Without a type, the filter lists every type of the domain: entry 2 keeps only i = 1, while 0
    // or no selection keeps all the domains.
    for (std::size_t i = 0; i < DOMAINES.size(); ++i)
        if (domaine <= 0 || static_cast<std::size_t>(domaine - 1) == i)
            filtre.types.insert(filtre.types.end(), DOMAINES[i].types.begin(), DOMAINES[i].types.end());
    return filtre;
}

/// With the names of their domain and type.
static std::vector<Row> lire_lignes(DatabaseWorker& db, const std::vector<Row>& types, const documents_article::Filtre& filtre,
                                    const Page& page) {
    auto lignes = documents_article::lignes(db, filtre, page);
    for (Row& ligne : lignes) {
        const std::string code = ligne.texte("type_document");
        // Looks the label up in the types already loaded, which avoids a query per line; an
        // unknown type or an empty label shows the code.
        const auto type = std::ranges::find(types, code, [](const Row& t) { return t.texte("code"); });
        ligne.mettre("domaine", tr(domaine_de(code).libelle));
        ligne.mettre("libelle_type",
                     type == types.end() || type->est_vide("libelle") ? code : tr_libelle(type->texte("libelle")));
    }
    return lignes;
}

void DocumentsArticle::recharger() {
    // Captures copies of the types and of the filter, so that rows read later, while scrolling,
    // still match the count even if the choices have moved since.
    const auto lire = [types = types_, choisies = filtre()](DatabaseWorker& db, std::int64_t offset, std::int64_t limit) {
        return lire_lignes(db, types, choisies, {limit, offset});
    };
    // Empties the list first, so that the rows of the previous filter are not shown under the new
    // one during the read.
    liste_->set_data(std::vector<Row>());
    liste_->set_texte_vide(tr("Lecture…"));
    nombre_->SetLabelText("");
    comptage_.demander(
        db_,
        [lire, choisies = filtre()](DatabaseWorker& db) {
            // Reads the total count and the first rows in one request; the list then gets both at
            // once, along with the reader for the rest.
            return std::pair(documents_article::totaux(db, choisies).entier("nombre"), lire(db, 0, VirtualListCtrl::PREMIERES));
        },
        [this, lire](std::pair<std::int64_t, std::vector<Row>> lues) {
            const auto n = lues.first;
            liste_->set_texte_vide(tr("Cet article ne figure sur aucun document."));
            liste_->set_data(db_, lire, n, std::move(lues.second));
            nombre_->SetLabelText(tr("{n} ligne(s) trouvée(s).", {{"n", n}}));
        });
}

void DocumentsArticle::imprimer() {
    const auto avertir = [this](const char* message) { ui::messageBox(message, "Impression", wxOK | wxICON_WARNING, this); };
    const Row totaux = documents_article::totaux(db_, filtre());
    // Stops before the choice of columns when the filter matches nothing.
    if (!totaux.vrai("nombre")) return avertir("Aucune ligne à imprimer.");
    const std::string designation = db_.fetch_scalar("SELECT designation FROM articles WHERE code = ?", {article_}).texte();
    // A function and not a string, because it is called twice: for the dialog, then inside
    // composer, where the print language is in force.
    const auto titre = [&] {
        return tr("Documents — {code} — {designation}", {{"code", article_}, {"designation", designation}});
    };
    PrintColumnsDialog choix(this, liste_->colonnes(), tr("Imprimer — {titre}", {{"titre", titre()}}), "Imprimer");
    if (choix.ShowModal() != wxID_OK) return;
    const auto colonnes = choix.get_selected_indices();
    if (colonnes.empty()) return avertir("Aucune colonne sélectionnée.");

    const auto composer = [&] {
        // Comes first and lives until the table is returned, so that the title, the headings and
        // the labels are all translated under it.
        const langues::PourImpression langue;
        Tableau tableau{.titre = titre(), .colonnes = liste_->colonnes_de_tableau(colonnes)};
        for (const int i : colonnes) {
            const std::string_view colonne = COLONNES[static_cast<std::size_t>(i)].colonne;
            // The document number has nothing to add up, so its cell carries the word TOTAL; the
            // other columns take the total stored under their own key.
            tableau.totaux.push_back(colonne == "numero" ? Value(tr("TOTAL")) : totaux[colonne]);
        }
        for (const Row& ligne : lire_lignes(db_, types_, filtre(), {LIGNES_MAX, {}}))
            tableau.lignes.emplace_back(liste_->valeurs(ligne, colonnes));
        return tableau;
    };
    try {
        // Declared inside the try block, so the busy cursor is gone by the time an error message
        // is shown.
        const wxBusyCursor sablier;
        apercu_tableau(this, db_, composer());
    } catch (const std::exception& e) {
        ui::messageBox(tr("Erreur génération PDF :\n{exc}", {{"exc", e.what()}}), "Erreur PDF", wxOK | wxICON_ERROR, this);
    }
}

// Checks the right to list documents before building anything, so a refusal costs no query on
// them.
void interroger_article(wxWindow* parent, DatabaseWorker& db, const std::string& code, const std::string& designation) {
    if (!rbac().can("entetes_documents", "LIST")) {
        ui::messageBox("Vous n'avez pas les droits nécessaires pour consulter les documents.", "Accès refusé",
                       wxOK | wxICON_WARNING, parent);
        return;
    }
    const auto titrer = [&](const char* modele) { return tr(modele, {{"code", code}, {"designation", designation}}); };
    ui::Dialog dialogue(parent, "", wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER | wxMAXIMIZE_BOX);
    dialogue.SetLabelText(titrer(a_traduire("Interroger — {code} — {designation}")));
    auto* documents = new DocumentsArticle(&dialogue, db);
    // The button keeps a bare pointer to the panel. The dialog is the parent of both, so the panel
    // lives as long as the button can be pressed.
    dialogue.composer(new ui::Entete(&dialogue, titrer(a_traduire("Documents contenant « {code} — {designation} »"))), documents,
                      {new ui::Button(&dialogue, "Aperçu PDF", {.action = [documents] { documents->imprimer(); }, .icone = ""}),
                       new ui::Button(&dialogue, "Fermer", {.id = wxID_CANCEL})});
    dialogue.SetSize(ui::a_l_echelle(dialogue, wxSize(1180, 620)));
    dialogue.CentreOnParent();
    // Must precede ShowModal, which returns only once the dialog is closed.
    documents->montrer(code);
    dialogue.ShowModal();
}

/*
 * Prepares a counting sheet or a valued stock list for one depot and shows it as a preview. The
 * dialog gathers the depot, the scope and the ticked articles; suivre_portee shows the widgets
 * that fit the scope and has charger_articles refill the tick list, with codes_ kept parallel to
 * it. apercu turns the choices into a filter, reads the articles again and has tableau_inventaire
 * lay them out. The two commands at the end open the same dialog, one for each mode.
 */
#include "ui/stock/inventaire_impression.h"

#include "base/nombres.h"
#include "base/tableau.h"
#include "base/textes.h"
#include "services/droits/couts.h"
#include "services/stock/depots.h"
#include "ui/documents/montants_affiches.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/apercu_tableau.h"
#include "ui/outils/ecran.h"
#include "ui/outils/formulaire.h"
#include "utils/journal.h"
#include "utils/langues.h"

using namespace ui;
using inventaire_service::Article;

namespace {

constexpr const char* NOM = "ui.stock.inventaire_impression";

const char* titre(ModeInventaire mode) {
    return mode == ModeInventaire::VALORISE ? a_traduire("Imprimer l'inventaire valorisé")
                                            : a_traduire("Imprimer les feuilles de comptage");
}

}  // namespace

// Rows are filled by position, so each value has to be pushed in the order of the columns. The two
// modes share nothing but the article list: counting returns early with its own columns.
Tableau tableau_inventaire(ModeInventaire mode, const std::vector<Article>& articles, bool theorique) {
    constexpr auto DROITE = Alignement::DROITE;
    Tableau tableau;
    if (mode == ModeInventaire::COMPTAGE) {
        tableau.titre = tr("FEUILLE DE COMPTAGE D'INVENTAIRE");
        tableau.colonnes = {{"Référence¦article", 85}, {"Désignation", 190}, {"Unité", 55}};
        // Goes in before the blank columns; the loop below adds the stock to each row under the
        // same condition, or it would slide under another heading.
        if (theorique) tableau.colonnes.push_back({"stock", "Stock théo.", Donnee::QUANTITE, 70});
        // Columns for the pen: the rows get no values for them and end before these.
        for (const auto& a_remplir :
             {ColonneTableau{"Qté comptée", 80, DROITE}, {"Coût unit.", 80, DROITE}, {"Observations", 105}})
            tableau.colonnes.push_back(a_remplir);
        for (const Article& a : articles) {
            LigneTableau ligne = {a.article_code, a.designation, a.unite};
            if (theorique) ligne.valeurs.emplace_back(a.stock);
            tableau.lignes.push_back(std::move(ligne));
        }
        return tableau;
    }
    tableau.titre = tr("ÉTAT D'INVENTAIRE VALORISÉ");
    tableau.colonnes = {{"Référence¦article", 85},
                        {"Désignation", 195},
                        {"Famille", 95},
                        {"quantite", "Quantité", Donnee::QUANTITE, 70},
                        {"cout", "Coût unitaire", Donnee::COUT, 95},
                        {"valeur_stock", "Coût total", Donnee::COUT, 105}};
    // Adds up the unrounded products: 3 at 2.50 and 4 at 1.25 give a quantity of 7 and a value of
    // 12.50.
    double quantite = 0, valeur = 0;
    for (const Article& a : articles) {
        quantite += a.stock;
        valeur += a.stock * a.cout;
        tableau.lignes.push_back({a.article_code, a.designation, a.famille_libelle.empty() ? "—" : a.famille_libelle, a.stock,
                                  a.cout, a.stock * a.cout});
    }
    // Six cells for six columns. Family and unit cost stay empty, as a sum of unit costs would say
    // nothing.
    tableau.totaux = {tr("TOTAL"), tr("{n} article(s)", {{"n", articles.size()}}), "", quantite, "", valeur};
    return lisible(std::move(tableau));
}

InventaireImpressionDialog::InventaireImpressionDialog(wxWindow* parent, DatabaseWorker& db, ModeInventaire mode)
    : Dialog(parent, titre(mode)),
      db_(db),
      mode_(mode),
      depots_(depots::proposes(db, "CONSULTATION")),
      familles_(inventaire_service::lister_familles(db)) {
    aide_ = "inventaire";
    auto* corps = new Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    // With nothing to choose from, the box shows the single text `aucune` and is disabled. Its
    // selection is then still 0 while the vector behind it is empty, so whoever uses the selection
    // as an index has to test the vector first.
    const auto choix = [&](const std::vector<modeles::Choix>& entrees, const char* aucune) {
        Entrees libelles;
        for (const auto& e : entrees) libelles.push_back(e.libelle);
        auto* widget = new Choice(corps, libelles.empty() ? Entrees{aucune} : libelles);
        widget->SetSelection(0);
        widget->Enable(!libelles.empty());
        return widget;
    };
    pile->Add(new FieldLabel(corps, "Dépôt :"), 0, wxBOTTOM, FromDIP(2));
    pile->Add(depot_ = choix(depots_, "(aucun dépôt actif)"), 0, wxEXPAND | wxBOTTOM, FromDIP(ECART));
    jamais_ = new CheckBox(corps, "Inclure les articles jamais mouvementés dans ce dépôt", mode == ModeInventaire::COMPTAGE);
    pile->Add(jamais_, 0, wxBOTTOM, FromDIP(4));
    // In the valued mode theorique_ stays null, and apercu tests for that.
    if (mode == ModeInventaire::COMPTAGE) {
        theorique_ = new CheckBox(corps, "Imprimer le stock théorique (sinon comptage à l'aveugle)");
        pile->Add(theorique_, 0, wxBOTTOM, FromDIP(4));
    }
    pile->Add(sep_label(corps, "Articles à imprimer"), 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(ECART));
    // The labels must keep the order of the Portee enum, because portees_ is indexed with its
    // values. The first button opens the radio group, the others join it.
    for (const char* libelle : {a_traduire("Tous les articles du dépôt"), a_traduire("Une famille d'articles"),
                                a_traduire("Une sélection d'articles")}) {
        auto* bouton = new RadioButton(corps, libelle, portees_.empty() ? wxRB_GROUP : 0);
        bouton->Bind(wxEVT_RADIOBUTTON, [this](wxCommandEvent&) { suivre_portee(); });
        pile->Add(bouton, 0, wxBOTTOM, FromDIP(4));
        portees_.push_back(bouton);
    }
    // Has to be set before suivre_portee runs below, which reads the buttons.
    portees_.front()->SetValue(true);
    pile->Add(famille_ = choix(familles_, "(aucune famille)"), 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(4));
    articles_ = new CheckListBox(corps);
    articles_->SetMinSize(FromDIP(wxSize(-1, 130)));
    pile->Add(articles_, 1, wxEXPAND | wxTOP, FromDIP(4));
    auto* sous_liste = new wxBoxSizer(wxHORIZONTAL);
    sous_liste->Add(compte_ = new StaticText(corps, "", font(10), C::TEXT2), 1, wxALIGN_CENTER_VERTICAL);
    sous_liste->Add(tout_ = new Button(corps, "Tout cocher", [this] { cocher(true); }));
    sous_liste->Add(rien_ = new Button(corps, "Tout décocher", [this] { cocher(false); }), 0, wxLEFT, FromDIP(ECART));
    pile->Add(sous_liste, 0, wxEXPAND | wxTOP, FromDIP(4));
    corps->SetSizer(pile);

    auto* voir = new Button(this, "Aperçu PDF", {.action = [this] { apercu(); }, .habit = Habit::PRIMAIRE});
    // Without a depot there is nothing to list, so the preview cannot be started.
    voir->Enable(!depots_.empty());
    composer(new Entete(this, titre(mode)), corps, {new Button(this, "Annuler", {.id = wxID_CANCEL}), voir});
    ecran::dimensionner(this, FromDIP(wxSize(560, 600)), {480, 460});
    // Depot and never-moved box change which articles can be ticked, so both reload the list. The
    // family needs no such handler: it is read when the preview is made.
    depot_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { charger_articles(); });
    jamais_->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) { charger_articles(); });
    articles_->Bind(wxEVT_CHECKLISTBOX, [this](wxCommandEvent&) { compter(); });
    suivre_portee();
    depot_->SetFocus();
}

// Empty when no depot is offered; otherwise the choice and depots_ share the same order.
std::string InventaireImpressionDialog::depot() const {
    return depots_.empty() ? "" : depots_[static_cast<std::size_t>(depot_->GetSelection())].valeur.texte();
}

// Falls back to TOUS when neither of the other two buttons is set.
InventaireImpressionDialog::Portee InventaireImpressionDialog::portee() const {
    return portees_[SELECTION]->GetValue() ? SELECTION : portees_[FAMILLE]->GetValue() ? FAMILLE : TOUS;
}

void InventaireImpressionDialog::suivre_portee() {
    famille_->Show(portee() == FAMILLE);
    for (wxWindow* widget : std::initializer_list<wxWindow*>{articles_, compte_, tout_, rien_})
        widget->Show(portee() == SELECTION);
    // Reloads on every change of scope, so ticks made before are lost. Outside SELECTION this just
    // empties the list.
    charger_articles();
    Layout();
    famille_->GetParent()->Layout();
}

// codes_ and the visible entries grow together, so that box i stands for codes_[i]. cochees relies
// on it: sort or filter one without the other and the wrong articles are printed.
void InventaireImpressionDialog::charger_articles() {
    codes_.clear();
    Entrees entrees;
    if (portee() == SELECTION)
        sans_echec(NOM, [&] {
            for (const Article& a : inventaire_service::lister(db_, depot(), {.mouvementes = !jamais_->GetValue()})) {
                codes_.push_back(a.article_code);
                entrees.push_back(a.article_code + " — " + a.designation);
            }
        });
    articles_->remplir(entrees);
    // Also needed after an empty load, or the label would keep the former count.
    compter();
}

void InventaireImpressionDialog::cocher(bool tous) {
    for (unsigned i = 0; i < articles_->GetCount(); ++i) articles_->Check(i, tous);
    compter();
}

std::vector<std::string> InventaireImpressionDialog::cochees() const {
    std::vector<std::string> codes;
    for (unsigned i = 0; i < articles_->GetCount(); ++i)
        if (articles_->IsChecked(i)) codes.push_back(codes_[i]);
    return codes;
}

// Shows for instance 3 / 12 when three of twelve articles are ticked, and nothing in the other
// scopes.
void InventaireImpressionDialog::compter() {
    compte_->SetLabelText(portee() != SELECTION
                              ? ""
                              : tr("{n} / {total} article(s) coché(s)", {{"n", cochees().size()}, {"total", codes_.size()}}));
}

// One line under the title, such as the depot, then all articles, then the mention of those
// without movement, parted by bars.
std::string InventaireImpressionDialog::filtres() const {
    std::vector<std::string> parties = {tr("Dépôt : {depot}", {{"depot", depot_->valeur()}})};
    switch (portee()) {
        case TOUS: parties.push_back(tr("Articles : tous")); break;
        case FAMILLE: parties.push_back(tr("Famille : {famille}", {{"famille", famille_->valeur()}})); break;
        case SELECTION: parties.push_back(tr("Sélection : {n} article(s)", {{"n", cochees().size()}})); break;
    }
    if (jamais_->GetValue()) parties.push_back(tr("Articles sans mouvement inclus"));
    return joindre(parties, " | ");
}

void InventaireImpressionDialog::apercu() {
    const auto avertir = [this](const char* message) { messageBox(message, "Impression", wxOK | wxICON_WARNING, this); };
    inventaire_service::Filtre filtre = {.mouvementes = !jamais_->GetValue()};
    // The codes are assigned inside the test, and only for SELECTION. An empty selection must stop
    // here: empty codes are also what the scope TOUS sends, so it could not be told apart from all
    // articles.
    if (portee() == SELECTION && (filtre.codes = cochees()).empty()) return avertir("Cochez au moins un article.");
    if (portee() == FAMILLE && !familles_.empty())
        filtre.famille_code = familles_[static_cast<std::size_t>(famille_->GetSelection())].valeur.texte();
    try {
        // Read again instead of taken from the tick list, which holds no stock or cost and is
        // empty in two of the three scopes.
        const auto articles = inventaire_service::lister(db_, depot(), filtre);
        if (articles.empty()) return avertir("Aucun article à imprimer pour ces critères.");
        // langue lives while the texts of the table are put together and is gone before the
        // preview opens, since composer() returns first.
        const auto composer = [&] {
            const langues::PourImpression langue;
            Tableau tableau = tableau_inventaire(mode_, articles, theorique_ && theorique_->GetValue());
            tableau.filtres = filtres();
            // Tells what the total leaves out, within the same family if one is chosen. For
            // hand-picked articles the remark is dropped, as leaving others out is the point
            // there. Users who may not see costs get the number of articles but a dash for the
            // value.
            if (mode_ == ModeInventaire::VALORISE && portee() != SELECTION)
                if (const auto reste = inventaire_service::hors_inventaire(db_, depot(), filtre.famille_code); reste.articles)
                    tableau.remarque =
                        tr("Hors de cet état : {n} article(s) en stock suivis par lots ou désactivés, pour {valeur}.",
                           {{"n", reste.articles}, {"valeur", peut_voir_couts() ? affichage::montant(reste.valeur) : "—"}});
            return tableau;
        };
        apercu_tableau(this, db_, composer());
    } catch (const std::exception& e) {
        messageBox(tr("Erreur génération PDF :") + "\n" + e.what(), "Erreur PDF", wxOK | wxICON_ERROR, this);
    }
}

// Each dialog is a temporary that lives until ShowModal returns; the command reports true only for
// wxID_OK.
static const commandes_fenetre::Lancement COMMANDES[] = {
    {{.id = "imprimer_inventaire",
      .lancer =
          [](FenetrePrincipale& f) {
              return InventaireImpressionDialog(&f, *f.db(), ModeInventaire::VALORISE).ShowModal() == wxID_OK;
          }}},
    {{.id = "imprimer_comptage",
      .lancer =
          [](FenetrePrincipale& f) {
              return InventaireImpressionDialog(&f, *f.db(), ModeInventaire::COMPTAGE).ShowModal() == wxID_OK;
          }}},
};

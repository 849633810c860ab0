/*
 * Edits the components of a composed article in memory and derives its counts, cost and margin
 * from them. The page holds a reference to a Composition owned elsewhere, so it has to be redrawn
 * through montrer or rafraichir whenever that object is replaced. Additions go through ajouter,
 * while edits, removals and the optional switch go through changer. Both alter the lines, set
 * modifiee, redraw and then tell the sheet through its change callback. Nothing here writes to the
 * database: it is read for searches, checks, costs and stock.
 */
#include "ui/articles/composition_article.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "services/droits/couts.h"
#include "ui/outils/formulaire.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

using namespace articles_composes_service;
using ui::C;

namespace {

// Applied by the query, before the articles already in the composition are left out, so the list
// offered can be shorter.
constexpr std::int64_t RESULTATS = 50;

// Passes 0.0 as the fallback, so a zero shown as a cost can also mean that it could not be worked
// out.
double cout_unitaire(DatabaseWorker& db, const std::string& code) {
    return sans_echec("ui.articles.composition_article", 0.0, [&] { return cout_revient(db, code); });
}

}  // namespace

// Only the lines are filled in: modifiee stays false and verrou empty, so a caller with a reason
// to freeze the composition sets it afterwards.
Composition Composition::lire(DatabaseWorker& db, const std::string& article) {
    if (article.empty()) return {};
    return {.lignes = composants(db, article)};
}

// Counts the lines whose est_optionnel is false: five lines of which two are optional give 3.
std::int64_t Composition::obligatoires() const {
    return std::ranges::count(lignes, false, &Composant::est_optionnel);
}

std::string Composition::resume() const {
    // Optional lines alone do not count as a composition: two of them and nothing else still give
    // the warning.
    if (!obligatoires()) return tr("⚠ Aucun composant obligatoire — à saisir dans l'onglet ⑧.");
    // Signed size, to match the signed count subtracted from it.
    const auto optionnels = std::ssize(lignes) - obligatoires();
    return tr("{n} composant(s)", {{"n", lignes.size()}}) +
           (optionnels ? tr(", dont {k} optionnel(s)", {{"k", optionnels}}) : "");
}

// Rounds once, on the sum. Two lines of quantity 1 costing 1.004 each make 2.008, thus 2.01, where
// rounding line by line would give 2.00. Each required line asks for its own unit cost.
double Composition::cout(DatabaseWorker& db) const {
    double cout = 0;
    for (const Composant& c : lignes)
        if (!c.est_optionnel) cout += cout_unitaire(db, c.code) * c.quantite;
    return arrondi(cout, 2);
}

// Builds the controls but shows no data: the lines, the states and the totals appear at the first
// montrer or rafraichir. The composition is kept by reference and must outlive the page.
PageComposition::PageComposition(wxWindow* parent, DatabaseWorker& db, Composition& composition, Fiche fiche)
    : ui::Panel(parent),
      db_(db),
      composition_(composition),
      fiche_(std::move(fiche)) {
    SetBackgroundColour(C::SURFACE);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    // Generic because it places both windows and sizers. It leaves no gap below, which is why a
    // spacer closes the column at the end.
    const auto poser = [&](auto* quoi, int part = 0) { pile->Add(quoi, part, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, FromDIP(12)); };
    poser(etat_ = new ui::StaticText(this, "", ui::bold(10)));
    auto* aide = new ui::StaticText(this,
                                    "Un article composé n'a pas de stock propre : à la saisie d'une pièce qui impacte le stock "
                                    "(facture, bon de livraison…), sa "
                                    "ligne garde le prix et chaque composant obligatoire est ajouté pour être déstocké. Sur un "
                                    "devis ou une commande, le composé "
                                    "reste une ligne unique. Les composants optionnels ne sont pas éclatés.",
                                    ui::font(9), C::TEXT2);
    aide->suivre_sa_largeur();
    poser(aide);

    auto* affichage = new wxBoxSizer(wxHORIZONTAL);
    affichage->Add(new ui::StaticText(this, "Composants à la saisie des pièces :"), 0, wxALIGN_CENTER_VERTICAL | wxRIGHT,
                   FromDIP(ui::ECART));
    // The order of the entries is a contract with montrer and afficher: 0 follows the global
    // parameter, 1 shows, 2 hides. The parameter is read once, here, to word the first entry.
    afficher_ = new ui::Choice(this, {afficher_composants_par_defaut(db) ? "Par défaut (paramètre global : afficher)"
                                                                         : "Par défaut (paramètre global : masquer)",
                                      "Afficher les composants", "Masquer les composants"});
    afficher_->SetToolTip(
        "Masqués, les composants n'apparaissent plus dans la liste des lignes de la pièce : la ligne du composé en indique le "
        "nombre. "
        "Ils sont créés et déstockés dans tous les cas.");
    affichage->Add(afficher_);
    poser(affichage);
    poser(sep_label(this, "Ajouter un composant"));
    // Must come before the row of buttons below: construire_ajout assigns saisies_ as a whole, and
    // would drop any button already appended to it.
    poser(construire_ajout());
    poser(sep_label(this, "Composants"));

    liste_ = new TbListCtrl(this);
    // The cells built in rafraichir follow this order, so a column added or moved here has to be
    // moved there too.
    liste_->populate({{"Code", 120},
                      {"Désignation", 240},
                      {"Quantité", 80, Alignement::DROITE},
                      {"Unité", 70},
                      {"Optionnel", 80},
                      {"Coût unit.", 90, Alignement::DROITE},
                      {"Coût total", 90, Alignement::DROITE}},
                     {});
    liste_->set_stretch_columns({1});
    liste_->set_texte_vide(tr("Aucun composant."));
    liste_->SetMinSize(FromDIP(wxSize(-1, 130)));
    // The list is not among saisies_, so its rows can still be activated when the composition is
    // frozen; changer then refuses the edit.
    liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { modifier(); });
    poser(liste_, 1);

    auto* boutons = new wxBoxSizer(wxHORIZONTAL);
    // Each button made here joins saisies_, so all of them, the cost transfer included, go grey
    // when the composition is frozen or the type is no longer composed.
    const auto bouton = [&](const char* libelle, std::function<void()> action, ui::Habit habit = ui::Habit::SECONDAIRE) {
        auto* b = new ui::Button(this, libelle, {.action = std::move(action), .habit = habit});
        boutons->Add(b, 0, wxRIGHT, FromDIP(ui::ECART));
        saisies_.push_back(b);
    };
    bouton("Quantité…", [this] { modifier(); });
    bouton("Optionnel ⇄", [this] {
        changer([this](std::size_t i) {
            composition_.lignes[i].est_optionnel = !composition_.lignes[i].est_optionnel;
            return true;
        });
    });
    bouton(
        "Retirer",
        [this] {
            // The lines after the erased one move up by one, and changer then selects whatever has
            // taken its place.
            changer([this](std::size_t i) {
                composition_.lignes.erase(composition_.lignes.begin() + static_cast<std::ptrdiff_t>(i));
                return true;
            });
        },
        ui::Habit::DANGER);
    boutons->AddStretchSpacer();
    bouton("Reporter le coût en prix de revient", [this] {
        // Sends the rounded cost of the required components. The composition itself does not
        // change, so modifiee is left alone; the redraw picks up the selling price again for the
        // margin.
        fiche_.reporter_cout(composition_.cout(db_));
        rafraichir();
    });
    poser(boutons);
    poser(totaux_ = new ui::StaticText(this, "", ui::bold(10)));
    pile->AddSpacer(FromDIP(12));
    SetSizer(pile);
}

// Creates the search and entry controls and returns their sizer for the constructor to place. It
// also starts the saisies_ list.
wxSizer* PageComposition::construire_ajout() {
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    auto* gauche = new wxBoxSizer(wxVERTICAL);
    gauche->Add(cherche_ = new ui::SearchCtrl(this, "Code ou désignation…"), 0, wxEXPAND | wxBOTTOM, FromDIP(4));
    resultats_ = new ui::ListBox(this);
    resultats_->SetMinSize(FromDIP(wxSize(-1, 112)));
    gauche->Add(resultats_, 1, wxEXPAND);
    rangee->Add(gauche, 1, wxEXPAND | wxRIGHT, FromDIP(ui::MARGE));

    auto* droite = new wxBoxSizer(wxVERTICAL);
    droite->Add(new ui::StaticText(this, "Quantité par unité de composé", ui::font(9), C::TEXT2));
    // The smallest quantity, 0.001, is also the finest step that three decimals can show.
    quantite_ = new ui::SpinCtrlDouble(this, 0.001, 1'000'000, 1);
    quantite_->SetDigits(3);
    droite->Add(quantite_, 0, wxEXPAND | wxBOTTOM | wxTOP, FromDIP(4));
    droite->Add(optionnel_ = new ui::CheckBox(this, "Optionnel (non éclaté)"), 0, wxBOTTOM, FromDIP(4));
    auto* ajout = new ui::Button(this, "Ajouter", [this] { ajouter(); });
    droite->Add(ajout, 0, wxEXPAND);
    rangee->Add(droite);

    // Enter would save the whole sheet.
    quantite_->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        // Other keys are skipped so that they reach the field; without that, no digit could be
        // typed.
        e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER ? ajouter() : e.Skip();
    });
    cherche_->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { chercher(); });
    // Enter adds the selected result, and does nothing when there is none, where ajouter would
    // show a message. As chercher selects a lone match by itself, typing a precise code and
    // pressing Enter is enough.
    cherche_->Bind(wxEVT_SEARCH, [this](wxCommandEvent&) {
        if (resultats_->GetSelection() != wxNOT_FOUND) ajouter();
    });
    resultats_->Bind(wxEVT_LISTBOX_DCLICK, [this](wxCommandEvent&) { ajouter(); });
    saisies_ = {cherche_, resultats_, quantite_, optionnel_, ajout};
    return rangee;
}

void PageComposition::montrer(const Value& afficher) {
    // Three states: null gives entry 0, true gives 1, false gives 2. The method afficher reads
    // them back the same way.
    afficher_->SetSelection(afficher.est_null() ? 0 : afficher.vrai() ? 1 : 2);
    rafraichir();
}

Value PageComposition::afficher() const {
    const int i = afficher_->GetSelection();
    // No selection is -1 and counts as the default, like entry 0: both return null, not false.
    return i <= 0 ? Value() : Value(i == 1);
}

void PageComposition::etat(const std::string& texte, const wxColour& couleur) {
    etat_->SetLabelText(texte);
    etat_->SetForegroundColour(couleur);
}

// Redraws everything from the composition and the sheet, keeping no state of its own, so it can be
// called after any change on either side.
void PageComposition::rafraichir() {
    // Two levels: a frozen composition blocks the edits but leaves the display choice open, since
    // that choice does not alter the components.
    const bool compose = fiche_.est_compose(), active = compose && composition_.verrou.empty();
    afficher_->Enable(compose);
    for (wxWindow* saisie : saisies_) saisie->Enable(active);

    std::vector<TbListCtrl::Ligne> lignes;
    for (const Composant& c : composition_.lignes) {
        const double cout = cout_unitaire(db_, c.code);
        const bool lisible = peut_voir_couts();
        // A missing designation falls back to the code, a missing unit to the stock unit. An
        // optional line shows its cost too, although Composition::cout leaves it out, so this
        // column can add up to more than the total below.
        lignes.push_back({c.code, c.designation.empty() ? c.code : c.designation, affichage::quantite(c.quantite),
                          c.unite_code.empty() ? c.unite_stock : c.unite_code, c.est_optionnel ? tr("oui") : "",
                          lisible ? affichage::montant(cout) : "—", lisible ? affichage::montant(cout * c.quantite) : "—"});
    }
    liste_->repopulate_rows(std::move(lignes));

    // The order matters. Once the frozen case is taken, an inactive page can only mean that the
    // type is not composed; lines still present then call for the warning that saving will delete
    // them.
    if (compose && !composition_.verrou.empty())
        etat(tr("Composition figée : l'article figure déjà sur des pièces qui agissent sur le stock."), C::WARNING_TEXT);
    else if (!active && composition_.lignes.empty())
        etat(tr("Cet onglet ne s'applique qu'aux articles de type COMPOSE (onglet ① Identification)."), C::TEXT2);
    else if (!active)
        etat(tr("⚠ Le type n'est plus COMPOSE : la composition ci-dessous sera SUPPRIMÉE à l'enregistrement."), C::DANGER_TEXT);
    else if (!composition_.obligatoires())
        etat(tr("⚠ Aucun composant obligatoire : vendu en l'état, cet article ne déstockerait rien."), C::DANGER_TEXT);
    else
        etat(tr("Article composé — {n} composant(s).", {{"n", composition_.lignes.size()}}), C::SUCCESS_TEXT);
    // Set even when empty, so that the reason of a previous article does not linger.
    etat_->SetToolTip(en_wx(composition_.verrou));
    totaux_->SetLabelText(compose ? totaux() : "");
    Layout();
}

std::string PageComposition::totaux() const {
    // Without the right to see costs the whole line is blank, selling price and stock included.
    if (!peut_voir_couts()) return {};
    const double cout = composition_.cout(db_), prix = fiche_.prix_vente();
    std::string texte = affichage::en_devise(tr("Coût des composants : {cout} FCFA", {{"cout", affichage::montant(cout)}}));
    // A price of zero would make the percentage a division by zero. With a cost of 60 and a price
    // of 100 the margin is 40, or 40 %; with a cost of 120 it is -20, or -20 %.
    if (prix > 0)
        texte += "    ·    " + tr("Prix de vente HT : {pv}", {{"pv", affichage::montant(prix)}}) + "    ·    " +
                 tr("Marge : {marge} ({pct} %)",
                    {{"marge", affichage::montant(prix - cout)}, {"pct", affichage::quantite((prix - cout) / prix * 100, 1)}});
    // The quantity is asked for by article code alone, so it cannot take account of lines changed
    // on the page. It is therefore left out as soon as modifiee is set.
    if (const std::string code = fiche_.code(); !composition_.modifiee && !composition_.lignes.empty())
        texte += "    ·    " + tr("Constituables en stock : {n}", {{"n", affichage::quantite(quantite_assemblable(db_, code))}});
    return texte;
}

// Fills trouves_ and the visible list in step: ajouter uses the position selected in one as an
// index into the other.
void PageComposition::chercher() {
    trouves_.clear();
    ui::Entrees entrees;
    const std::string texte(rogner(cherche_->valeur()));
    // Below two characters no query is made and the results are emptied.
    if (nb_caracteres(texte) >= 2) {
        auto articles = db_.table("articles");
        Params params;
        // Fills params while building the expression, so it has to run before both are handed to
        // the query.
        const std::string contient =
            db_.contient_expr("articles", {"code", "code_barre", "designation"}, mots_cherches(texte), params);
        articles.select("code, designation, unite_vente_code")
            .where("est_actif", "=", 1)
            .where("code", "<>", fiche_.code())
            .where_raw(articles_model::hors_abonnement())
            .where_raw(contient, params)
            .order_by("designation")
            .limit(RESULTATS);
        for (Row& article : articles.get()) {
            // Done after the limit: if 50 articles match and 3 are already components, 47 are
            // offered.
            if (std::ranges::count(composition_.lignes, article.texte("code"), &Composant::code)) continue;
            entrees.push_back(article.texte("code") + " — " + article.texte("designation"));
            trouves_.push_back(std::move(article));
        }
    }
    resultats_->remplir(entrees);
    if (trouves_.size() == 1) resultats_->SetSelection(0);
}

void PageComposition::ajouter() {
    const int i = resultats_->GetSelection();
    if (i == wxNOT_FOUND) {
        ui::messageBox("Sélectionnez un article dans la liste des résultats.", "Composition", wxOK | wxICON_INFORMATION, this);
        return;
    }
    // A copy, because chercher empties trouves_, and it runs again below as well as at each change
    // of the search text.
    const Row article = trouves_[static_cast<std::size_t>(i)];
    // An unusual quantity needs an explicit yes. The default button is No, and a refusal goes back
    // to the quantity with nothing added.
    if (lots_service::quantite_etonnante(quantite_->GetValue()) &&
        ui::messageBox(lots_service::question_quantite(quantite_->GetValue()), "Quantité inhabituelle",
                       wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
        return quantite_->SetFocus();
    try {
        // Refuses by throwing, before anything has been altered, so the entry stays as typed and
        // can be corrected.
        valider_composant(db_, fiche_.code(), article.texte("code"), quantite_->GetValue());
    } catch (const CompositionInvalide& e) {
        ui::messageBox(e.what(), "Composition", wxOK | wxICON_WARNING, this);
        return;
    }
    composition_.lignes.push_back({.code = article.texte("code"),
                                   .quantite = quantite_->GetValue(),
                                   .unite_code = article.texte("unite_vente_code"),
                                   .est_optionnel = optionnel_->GetValue(),
                                   .designation = article.texte("designation")});
    composition_.modifiee = true;
    optionnel_->SetValue(false);
    quantite_->SetValue(1);
    // Runs after the line is added, so that the article just chosen leaves the results and cannot
    // be picked twice.
    chercher();
    rafraichir();
    fiche_.change();
    cherche_->SetFocus();
}

// Common path of the edits on the selected line. It checks the lock and the type itself, as a
// double click gets here without passing through a button.
void PageComposition::changer(const std::function<bool(std::size_t)>& acte) {
    const int i = liste_->get_selected_row();
    if (i < 0 || !composition_.verrou.empty() || !fiche_.est_compose()) return;
    // False means that nothing was touched: the sheet is then not marked as changed.
    if (!acte(static_cast<std::size_t>(i))) return;
    composition_.modifiee = true;
    rafraichir();
    // The rows were just rebuilt, so the selection is put back. Removing index 4 of five lines
    // selects min(4, 3) = 3, the new last one; removing index 1 keeps 1, the line that followed.
    if (!composition_.lignes.empty()) liste_->set_selected_row(std::min(i, static_cast<int>(composition_.lignes.size()) - 1));
    fiche_.change();
}

// Asks for a new quantity in a dialog; cancelling or an invalid entry returns false to changer.
void PageComposition::modifier() {
    changer([this](std::size_t i) {
        Composant& c = composition_.lignes[i];
        ui::Dialog question(this, "Quantité");
        auto* champ =
            new FormField(&question, tr("Quantité de « {designation} » par unité de composé :", {{"designation", c.designation}}),
                          {.defaut = affichage::quantite(c.quantite), .a_droite = true});
        question.composer(nullptr, champ,
                          {new ui::Button(&question, "Annuler", {.id = wxID_CANCEL}),
                           new ui::Button(&question, "OK", {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK})});
        champ->SetMinSize(FromDIP(wxSize(460, -1)));  // its label names an article
        champ->ctrl()->SetFocus();
        champ->ctrl()->SelectAll();
        if (question.ShowModal() != wxID_OK) return false;
        const auto quantite = lire_saisie(champ->valeur());
        // Tested after rounding to six decimals: 0.0000004 becomes 0 and is refused, although it
        // is positive as typed.
        if (!quantite || arrondi(*quantite, 6) <= 0) {
            ui::messageBox("Quantité invalide : un nombre strictement positif est attendu.", "Quantité", wxOK | wxICON_WARNING,
                           this);
            return false;
        }
        // Stores the new quantity and compares the old one with it: typing 2 over 2 returns false
        // and does not mark the composition as modified.
        return std::exchange(c.quantite, *quantite) != *quantite;
    });
}

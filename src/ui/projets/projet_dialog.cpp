/*
 * Shows one project as a sheet of seven tabs: its record, the pieces attached to it by category,
 * and what they earn and cost. Control comes together in fiche_changee(), which sets the state
 * line, the lock button and the greyed tabs, then has montrer_pieces() hand the record to each
 * section and compute the summary again. Acts in a section and the lock write at once and then go
 * through relire(), while the record waits for ecrire(). Pages may not be built when a refresh
 * comes, so the refresh methods test their widgets first. The right to see profitability is read
 * once and decides what is computed and shown.
 */
#include "ui/projets/projet_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "modules/modeles.h"
#include "modules/projets_model.h"
#include "services/droits/rbac.h"
#include "services/projets/projets_service.h"
#include "services/societe/numerotation.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/cartes.h"
#include "ui/outils/fiche_champs.h"
#include "ui/projets/section_pieces.h"
#include "ui/reglements/liste_factures.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

using namespace fiche;
using pieces_projet::Categorie, pieces_projet::Montants, pieces_projet::Recapitulatif;
using ui::C;

namespace {

// These titles also serve as keys: page_garnie() compares with PROJET, fiche_changee() with
// RECAPITULATIF, and montrer_page() receives FACTURES. A title changed here follows everywhere,
// one retyped elsewhere would not.
constexpr const char *PROJET = a_traduire("① Projet"), *FACTURES = a_traduire("② Factures"),
                     *RECAPITULATIF = a_traduire("⑦ Récapitulatif");

// A tab with a second argument is a page that creer_page() builds from that key. The first tab has
// none: it holds the fields listed under it and is never greyed. A new key needs an entry in
// PAGES, or creer_page() throws.
const FicheDef FICHE_PROJET = {
    .modele = PROJETS,
    .nouveau = "Nouveau projet",
    .existant = "Projet",
    .help_id = "projets-fiche",
    .champs =
        {
            onglet(PROJET),
            {"code", affiche, sur(4)},
            {"libelle", sur(8)},
            {"client_id", aucun("(aucun)"), sur(8)},
            {"statut", sur(4), initial("EN_COURS")},
            {"responsable_code", aucun("(aucun)"), sur(8)},
            {"budget_depenses", montant, sans_zero, indice("0"), sur(4)},
            {"date_debut", sur(4), initial(Value())},
            {"date_fin_prevue", sur(4)},
            {"date_fin_reelle", sur(4)},
            {"description"},
            {"notes"},
            onglet(FACTURES, "factures"),
            onglet("③ Dépenses", "depenses"),
            onglet("④ Sorties de stock", "sorties"),
            onglet("⑤ Salaires", "bulletins"),
            onglet("⑥ Autres documents", "autres"),
            onglet(RECAPITULATIF, "recapitulatif"),
        },
    .largeur = 1060,
    .hauteur = 740,
};

// One line of the summary: its label and the function that draws its amounts from the computed
// summary. Lambdas without capture convert to plain function pointers, which lets the whole table
// be constexpr.
struct Ligne {
    const char* libelle;
    Montants (*montants)(const Recapitulatif& r);
    bool total = false;  // in bold, with a line under it
};
// Order matters twice. montants_ is filled and read with the same index as this table, and the
// last line must remain the margin, because its label and amounts are the ones renamed and
// coloured on a loss. Credit notes and returns are subtracted from zero to show as deductions: 100
// of them reads as −100.
constexpr Ligne LIGNES[] = {
    {a_traduire("Ventes (factures clients)"), [](const Recapitulatif& r) { return r.ventes; }},
    {a_traduire("− Avoirs et retours clients"), [](const Recapitulatif& r) { return Montants() - r.avoirs_ventes; }},
    {a_traduire("Total des produits"), [](const Recapitulatif& r) { return r.produits(); }, true},
    {a_traduire("Achats (factures fournisseurs)"), [](const Recapitulatif& r) { return r.achats; }},
    {a_traduire("− Retours fournisseurs"), [](const Recapitulatif& r) { return Montants() - r.avoirs_achats; }},
    {a_traduire("Dépenses"), [](const Recapitulatif& r) { return r.depenses; }},
    {a_traduire("Autres décaissements"), [](const Recapitulatif& r) { return r.decaissements; }},
    {a_traduire("Sorties de stock"), [](const Recapitulatif& r) { return r.sorties_stock; }},
    {a_traduire("Salaires (au prorata du temps passé)"), [](const Recapitulatif& r) { return r.salaires; }},
    {a_traduire("Total des charges"), [](const Recapitulatif& r) { return r.charges(); }, true},
    {a_traduire("Marge"), [](const Recapitulatif& r) { return r.marge(); }, true},
};

// One decimal and no percent sign: the translated sentences that use it carry the sign themselves.
std::string pourcent(double valeur) {
    return affichage::quantite(valeur, 1);
}

}  // namespace

// Only asks, and deletes nothing: true means that the user agreed. The sheet and the list both go
// through it, so the same rule holds in both places.
bool confirmer_suppression_projet(wxWindow* parent, const BaseModel& projet) {
    const std::string libelle = projet.display_label();
    if (projet["cloture"].vrai()) {
        ui::messageBox(tr("Le projet « {libelle} » est clôturé.\n\nRouvrez-le depuis sa fiche pour pouvoir le supprimer.",
                          {{"libelle", libelle}}),
                       "Projet clôturé", wxOK | wxICON_WARNING, parent);
        return false;
    }
    // Pieces are counted by the project's code. With none attached the ordinary question is
    // enough; otherwise the user learns how many will be detached.
    const auto pieces = pieces_projet::nombre(projet.db(), projet.texte("code"));
    if (!pieces) return ui::confirm_delete(parent, libelle);
    // No is the default button, and closing the box counts as a refusal, since only wxYES is
    // accepted.
    return ui::messageBox(tr("Supprimer le projet « {libelle} » ?\n\n{n} pièce(s) y sont rattachées : elles seront détachées du "
                             "projet, mais "
                             "conservées.\n\nIrréversible.",
                             {{"libelle", libelle}, {"n", pieces}}),
                          "Confirmer", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) == wxYES;
}

// The right is read once, so the greyed tab, the banner and the summary agree with each other for
// as long as the sheet is open.
ProjetDialog::ProjetDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
    : FicheDialog(parent, db, FICHE_PROJET, cle, std::move(parcours)),
      rentabilite_(peut_voir_rentabilite()) {}

// Read from the record that is loaded, so closing or reopening a project takes effect here only
// once relire() has run.
bool ProjetDialog::figee() const {
    return fiche()["cloture"].vrai();
}

void ProjetDialog::initialiser(Row& valeurs) {
    // Nobody has it yet: the number is taken when the project is saved.
    valeurs.mettre("code", sans_echec("ui.projets", tr("(auto)"), [this] { return numerotation::apercu(db(), "PROJET"); }));
    // FICHE_PROJET is built once for the whole run, so it leaves this date empty; the day is put
    // in when a new sheet opens.
    valeurs.mettre("date_debut", aujourdhui());
}

// The parts of the record are written by a callback handed to the service, not after it returns.
// Whether the project is new must be noted before the save, which changes the answer.
bool ProjetDialog::ecrire(BaseModel& projet, const std::vector<std::string>& colonnes) {
    const bool nouveau = projet.est_nouveau();
    const bool ecrit = projets_service::enregistrer(projet, colonnes, [this](BaseModel& ecrite) { ecrire_parts(ecrite); });
    // Set only when a new project was really written, and kept by the "or" until fiche_changee()
    // clears it. Meanwhile reste_ouverte() returns it, which keeps the sheet open for the first
    // pieces.
    cree_ |= nouveau && ecrit;
    return ecrit;
}

// The window -------------------------------------------------------------------------------------------------------------

wxWindow* ProjetDialog::creer_bandeau() {
    auto* bande = new ui::Panel(this);
    bande->SetBackgroundColour(C::SURFACE);
    // The state line takes all the spare width and is cut with an ellipsis when it is too long, so
    // that the margin beside it keeps its full width.
    etat_ = new ui::StaticText(bande, "", ui::bold(10), C::WARNING_TEXT, wxST_ELLIPSIZE_END);
    marge_ = new ui::StaticText(bande, "", ui::bold(13));
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(etat_, 1, wxALIGN_CENTER_VERTICAL);
    rangee->Add(marge_, 0, wxALIGN_CENTER_VERTICAL);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(rangee, 1, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, FromDIP(ui::MARGE));
    bande->SetSizer(pile);
    return bande;
}

wxWindow* ProjetDialog::creer_bouton() {
    // The pointer is kept because fiche_changee() decides afterwards whether the button shows, and
    // whether it says to close or to reopen.
    return cloturer_ = new ui::Button(this, "Clôturer le projet", [this] { cloturer(); });
}

wxWindow* ProjetDialog::creer_page(std::string_view cle, wxWindow* parent) {
    if (cle == "recapitulatif") return creer_recapitulatif(parent);
    // Which categories each tab stacks, from top to bottom. Only the expenses tab holds two,
    // sharing its height equally.
    static const std::map<std::string_view, std::vector<Categorie>> PAGES = {
        {"factures", {Categorie::FACTURES}},       {"depenses", {Categorie::DEPENSES, Categorie::DECAISSEMENTS}},
        {"sorties", {Categorie::SORTIES_STOCK}},   {"bulletins", {Categorie::BULLETINS}},
        {"autres", {Categorie::AUTRES_DOCUMENTS}},
    };
    auto* page = new ui::Panel(parent);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    for (const Categorie categorie : PAGES.at(cle)) {
        // Any change in a section rereads the whole sheet, not that section alone: the summary and
        // the banner margin depend on the pieces too.
        auto* section = sections_.emplace_back(new SectionPieces(page, db(), categorie, [this] { relire(); }));
        // Filled at once, without waiting for the next fiche_changee(). An unsaved project is
        // passed as an empty row, which the section takes to mean that there is nothing to read
        // and nothing to attach to.
        section->montrer(fiche().est_nouveau() ? Row() : fiche().valeurs());
        pile->Add(section, 1, wxEXPAND);
    }
    page->SetSizer(pile);
    return page;
}

void ProjetDialog::page_garnie(std::string_view titre) {
    // The budget field exists once its tab is filled, so the handler is attached here. It calls
    // montrer_budget() alone, which works from the summary already in memory and so can follow
    // each change.
    if (titre == PROJET) champ("budget_depenses").sur_changement([this] { montrer_budget(); });
}

// Brings everything around the fields into line with the record just loaded. The three cases are a
// new project, a closed one and an open one; the last leaves the state line empty.
void ProjetDialog::fiche_changee() {
    const Row& projet = fiche().valeurs();
    const bool nouveau = fiche().est_nouveau(), clos = figee();
    std::string etat;
    if (nouveau) {
        etat = tr("Enregistrez le projet pour y rattacher des pièces.");
    } else if (clos) {
        etat = tr("CLÔTURÉ");
        // Only the first ten characters are kept, the day of a date followed by a time:
        // "2024-03-15 10:20:00" gives "2024-03-15".
        if (!projet.est_vide("date_cloture"))
            etat += " " + tr("le {date}", {{"date", fmt_date(projet.texte("date_cloture").substr(0, 10))}});
        if (!projet.est_vide("cloture_par")) etat += " " + tr("par {login}", {{"login", projet["cloture_par"]}});
        etat += " — " + tr("rouvrez-le pour le modifier ou changer ses pièces.");
    }
    etat_->SetLabelText(etat);
    cloturer_->Show(!nouveau && peut_cloturer_projet(projet));
    cloturer_->SetLabel(std::string_view(clos ? "Rouvrir le projet" : "Clôturer le projet"));
    // Only tabs with a key are touched. All of them are greyed for a project not saved yet, as
    // pieces need a project to hang on; after that only the summary may stay grey, for a user
    // without the right.
    for (const ChampDef& onglet : FICHE_PROJET.champs)
        if (onglet.genre == ChampDef::ONGLET && *onglet.colonne)
            griser_page(onglet.libelle, nouveau || (onglet.libelle == RECAPITULATIF && !rentabilite_));
    montrer_pieces();
    // The flag is read and cleared in one go, so the jump to the invoices happens once, on the
    // first refresh after creation. It comes after the loop above, which has just opened that tab.
    if (std::exchange(cree_, false)) montrer_page(FACTURES);
}

void ProjetDialog::montrer_pieces() {
    for (SectionPieces* section : sections_) section->montrer(fiche().est_nouveau() ? Row() : fiche().valeurs());
    montrer_recapitulatif();
}

// What it earns ------------------------------------------------------------------------------------------------------------

wxWindow* ProjetDialog::creer_recapitulatif(wxWindow* parent) {
    // Builds the widgets with dashes for amounts, and leaves the figures to
    // montrer_recapitulatif(), called at the end.
    auto* page = new ui::Panel(parent);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    const auto note = [&](const char* texte) {
        auto* t = new ui::StaticText(page, texte, ui::font(9), C::TEXT2);
        t->Wrap(FromDIP(900));
        pile->Add(t, 0, wxEXPAND | wxALL, FromDIP(ui::MARGE));
    };
    // Without the right only a sentence is built. The cards stay empty and budget_ stays null,
    // which is what the refresh methods test before they touch this page.
    if (!rentabilite_) {
        note("Vous n'avez pas le droit de consulter le récapitulatif financier des projets.");
        page->SetSizer(pile);
        return page;
    }
    wxWindow* cartes = bande_de_cartes(page,
                                       {{.libelle = "Produits HT", .valeur = "—", .puce = C::SUCCESS},
                                        {.libelle = "Charges HT", .valeur = "—", .puce = C::WARNING},
                                        {.libelle = "Marge HT", .valeur = "—", .puce = C::SUCCESS}},
                                       &cartes_, 108);
    pile->Add(cartes, 0, wxEXPAND);

    // Three columns: the label, which takes the spare width, then the amounts without and with
    // tax.
    auto* grille = new wxFlexGridSizer(3, FromDIP(wxSize(0, 6)));
    grille->AddGrowableCol(0);
    const auto cellule = [&](std::string_view texte, const wxFont& police, const wxColour& couleur, int cote = 0) {
        // The same value aligns the text inside the control and the control inside its cell. Zero
        // means a label on the left.
        auto* t = new ui::StaticText(page, texte, police, couleur, cote ? wxALIGN_RIGHT : 0);
        if (cote) t->SetMinSize(FromDIP(wxSize(160, -1)));
        grille->Add(t, 0, cote | wxALIGN_CENTER_VERTICAL);
        return t;
    };
    // Fills the corner above the labels; without it both headings would move one column to the
    // left.
    grille->AddSpacer(0);
    for (const char* titre : {"HT", "TTC"}) cellule(titre, ui::bold(10), C::TEXT2, wxALIGN_RIGHT);
    for (const Ligne& ligne : LIGNES) {
        const wxFont police = ligne.total ? ui::bold(11) : ui::font(10);
        // Overwritten at each turn, so that after the loop it holds the label of the last line,
        // the margin.
        libelle_marge_ = cellule(ligne.libelle, police, C::TEXT);
        auto* ht = cellule("—", police, C::TEXT, wxALIGN_RIGHT);
        montants_.emplace_back(ht, cellule("—", police, C::TEXT, wxALIGN_RIGHT));
        // A rule takes three dividers, one per column, to fill a whole grid row. The last line has
        // none under it. The test compares addresses, so the loop must go over the table by
        // reference.
        if (ligne.total && &ligne != std::end(LIGNES) - 1)
            for (int i = 0; i < 3; ++i) grille->Add(new ui::Divider(page), 0, wxEXPAND);
    }
    pile->Add(grille, 0, wxEXPAND | wxALL, FromDIP(ui::MARGE));

    const auto phrase = [&] {
        auto* t = new ui::StaticText(page, "");
        pile->Add(t, 0, wxEXPAND | wxLEFT | wxRIGHT, FromDIP(ui::MARGE));
        pile->AddSpacer(FromDIP(ui::ECART));
        return t;
    };
    taux_ = phrase();
    budget_ = phrase();
    jauge_ = new ui::Panel(page);
    jauge_->SetMinSize(FromDIP(wxSize(-1, 10)));
    jauge_->SetBackgroundColour(C::BG);
    jauge_->Bind(wxEVT_PAINT, [this](wxPaintEvent&) {
        wxPaintDC dc(jauge_);
        const wxSize taille = jauge_->GetClientSize();
        dc.SetPen(*wxTRANSPARENT_PEN);
        // The colour changes strictly above 80 % and again strictly above 100 %: a budget used up
        // exactly is still a warning.
        dc.SetBrush(consomme_ > 1 ? C::DANGER : consomme_ > 0.8 ? C::WARNING : C::ACCENT);
        // consomme_ goes past 1 when the budget is exceeded, so the width is clamped: 0.5 on 600
        // pixels paints 300, and 1.3 paints the full 600.
        dc.DrawRectangle(0, 0, static_cast<int>(taille.x * std::clamp(consomme_, 0.0, 1.0)), taille.y);
    });
    pile->Add(jauge_, 0, wxEXPAND | wxLEFT | wxRIGHT, FromDIP(ui::MARGE));
    note(
        "Sont comptés : les factures, avoirs et retours dès qu'ils sont enregistrés, validés ou non ; les dépenses et "
        "décaissements non annulés ; les sorties de stock ; les bulletins de paie validés ou payés. Les brouillons restent "
        "rattachés mais n'entrent pas dans le calcul.");
    page->SetSizer(pile);
    montrer_recapitulatif();
    return page;
}

// Works in two stages: the margin in the banner, which is always there, then the page, if it has
// been built.
void ProjetDialog::montrer_recapitulatif() {
    if (!marge_) return;
    // Clears the margin of a project that was shown before, and leaves without computing anything.
    if (!rentabilite_ || fiche().est_nouveau()) return marge_->SetLabelText("");
    // Kept in a member so that typing a budget can reuse the charges without going back to the
    // database.
    recapitulatif_ = pieces_projet::recapitulatif(db(), fiche().texte("code"));
    const Recapitulatif& r = recapitulatif_;
    const Montants marge = r.marge();
    const bool perte = marge.ht < 0;
    const wxColour couleur = perte ? C::DANGER_TEXT : C::SUCCESS_TEXT;
    marge_->SetLabelText((perte ? tr("Perte HT : {montant}", {{"montant", affichage::montant(marge.ht)}})
                                : tr("Marge HT : {montant}", {{"montant", affichage::montant(marge.ht)}})));
    marge_->SetForegroundColour(couleur);
    // The new text has another width, so the row must be laid out again to keep it whole and
    // against the right edge.
    marge_->GetParent()->Layout();
    // No cards means that the page is not built yet, or is closed to this user. The widgets below
    // would be null.
    if (cartes_.empty()) return;

    // Has no value when no product is counted; the card then drops its detail and the sentence
    // below says so.
    const auto taux = r.taux_marge();
    cartes_[0]->mettre({.libelle = "Produits HT", .valeur = affichage::montant(r.produits().ht), .puce = C::SUCCESS});
    cartes_[1]->mettre({.libelle = "Charges HT", .valeur = affichage::montant(r.charges().ht), .puce = C::WARNING});
    cartes_[2]->mettre({.libelle = perte ? "Perte HT" : "Marge HT",
                        .valeur = affichage::montant(marge.ht),
                        .detail = taux ? tr("{taux} % des produits", {{"taux", pourcent(*taux)}}) : "",
                        .puce = perte ? C::DANGER : C::SUCCESS});
    for (std::size_t i = 0; i < montants_.size(); ++i) {
        const Montants m = LIGNES[i].montants(r);
        montants_[i].first->SetLabelText(affichage::montant(m.ht));
        montants_[i].second->SetLabelText(affichage::montant(m.ttc));
    }
    // A negative margin changes the word as well as the colour, and a later refresh must be able
    // to put both back, so they are set every time.
    libelle_marge_->SetLabel(std::string_view(perte ? "Perte" : "Marge"));
    for (ui::StaticText* texte : {libelle_marge_, montants_.back().first, montants_.back().second})
        texte->SetForegroundColour(couleur);

    taux_->SetLabelText(taux ? tr("Taux de marge (HT) : {taux} %", {{"taux", pourcent(*taux)}})
                             : tr("Taux de marge : — (aucun produit compté)"));
    // The share of the budget used depends on the charges just read.
    montrer_budget();
}

/// As it is typed.
void ProjetDialog::montrer_budget() {
    // The budget field can change before the summary page exists, or when the user may not see it.
    if (!budget_) return;
    const Recapitulatif& r = recapitulatif_;
    const double budget = champ("budget_depenses").valeur().reel();
    // Has no value when there is no budget to compare with. It is a percentage, whereas consomme_
    // is a ratio: 85 gives 0.85, so the gauge fills 85 % of its width in the warning colour, while
    // the text keeps its normal colour up to 100.
    const auto consomme = r.budget_consomme(budget);
    budget_->SetLabelText(consomme ? tr("Budget de dépenses : {budget} — consommé à {pct} % ({charges} de charges HT)",
                                        {{"budget", affichage::montant(budget)},
                                         {"pct", pourcent(*consomme)},
                                         {"charges", affichage::montant(r.charges().ht)}}) +
                                         (*consomme > 100 ? "  ⚠ " + tr("dépassement") : "")
                                   : tr("Budget de dépenses : non renseigné"));
    budget_->SetForegroundColour(!consomme ? C::TEXT2 : *consomme > 100 ? C::DANGER_TEXT : C::TEXT);
    consomme_ = consomme.value_or(0) / 100;
    // Without a budget the gauge is hidden, and the layout below closes the gap.
    jauge_->Show(consomme.has_value());
    jauge_->Refresh();
    jauge_->GetParent()->Layout();
}

// Its lock -----------------------------------------------------------------------------------------------------------------

void ProjetDialog::cloturer() {
    // One button for both directions: the state of the loaded record chooses the question, the
    // title and the service call.
    const std::string code = fiche().texte("code");
    const bool clos = figee();
    const std::string question = clos ? tr("Rouvrir le projet « {libelle} » ?\n\nSa fiche redeviendra modifiable et des pièces "
                                           "pourront à nouveau y être rattachées ou "
                                           "détachées.",
                                           {{"libelle", fiche().display_label()}})
                                      : tr("Clôturer le projet « {libelle} » ?\n\nSes {n} pièce(s) rattachée(s) sont conservées "
                                           "et le récapitulatif reste consultable, "
                                           "mais plus rien ne pourra être modifié, rattaché, détaché ni créé pour ce "
                                           "projet.\n\nVous pourrez le rouvrir si nécessaire.",
                                           {{"libelle", fiche().display_label()}, {"n", pieces_projet::nombre(db(), code)}});
    const char* titre = clos ? "Rouvrir le projet" : "Clôturer le projet";
    // The order counts: quitter_fiche() is asked only after a yes, and it can still stop the act.
    // It comes before the write because relire() then loads the record afresh.
    if (ui::messageBox(question, titre, wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES || !quitter_fiche()) return;
    try {
        clos ? projets_service::rouvrir(db(), code) : projets_service::cloturer(db(), code);
    } catch (const std::exception& e) {
        ui::messageBox(tr("Opération impossible :") + "\n" + e.what(), titre, wxOK | wxICON_ERROR, this);
    }
    // Runs after a failure too, so that the sheet shows the state that is really in the database.
    relire();
}

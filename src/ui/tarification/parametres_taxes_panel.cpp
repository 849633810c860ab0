/*
 * Lets the user choose how far taxes apply and saves it through enregistrer_regime, above an
 * embedded TypeTaxePanel that edits the taxes themselves. The two parts meet in `codes_`: when the
 * lower list has loaded, charger_taxes rebuilds the choice of the single tax and keeps `codes_` in
 * step with its entries. recharger puts the stored regime on screen, saisi reads the screen back,
 * and `montre_` keeps the reading made after a load or a save, so that modifie can compare the
 * two.
 */
#include "ui/tarification/parametres_taxes_panel.h"

#include "base/nombres.h"
#include "db/query_builder.h"
#include "services/droits/rbac.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/refus.h"
#include "ui/tarification/type_taxe_panel.h"
#include "utils/langues.h"

using namespace taxes_service;
using ui::C;

namespace {

constexpr int DUREE_ETAT = 4000;  // ms

struct RegimeDef {
    const char *code, *libelle, *legende;
};
// The order counts: an index here is also that of the button in `regimes_`, whose size is fixed at
// three, and SAUF must stay the index of EXONERE_SAUF.
constexpr RegimeDef REGIMES[] = {
    {EXONERE, a_traduire("Totalement exonéré"),
     a_traduire("Aucune taxe n'est appliquée ; toutes les options liées aux taxes sont grisées dans le logiciel.")},
    {EXONERE_SAUF, a_traduire("Exonéré sauf :"),
     a_traduire(
         "Cette seule taxe s'applique à toutes les lignes du domaine choisi, à son taux par défaut ; les taxes des articles "
         "et des familles sont ignorées.")},
    {ASSUJETTI, a_traduire("Assujetti"),
     a_traduire("Activation, désactivation et configuration libres des taxes et des taux (types de taxes, articles, familles, "
                "taxes par défaut).")},
};
constexpr int SAUF = 1;

// The index of an entry is also that of `domaine_`: recharger turns a code into it, and saisi
// turns it back.
constexpr std::pair<const char*, const char*> DOMAINES[] = {
    {"VENTE", a_traduire("Ventes")}, {"ACHAT", a_traduire("Achats")}, {LES_DEUX, a_traduire("Ventes et achats")}};

}  // namespace

ParametresTaxesPanel::ParametresTaxesPanel(wxWindow* parent, DatabaseWorker& db)
    : ui::Panel(parent),
      db_(db),
      modifiable_(rbac().can("types_taxes", "UPDATE")) {
    SetBackgroundColour(C::SURFACE);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    // Must come before the list of types: it builds `taxe_`, which charger_taxes fills once that
    // list has loaded.
    pile->Add(construire_regime(), 0, wxEXPAND | wxALL, FromDIP(ui::MARGE));
    pile->Add(new ui::Divider(this), 0, wxEXPAND);
    pile->Add(new ui::StaticText(this, "Types de taxes", ui::bold(10)), 0, wxLEFT | wxTOP, FromDIP(ui::MARGE));
    types_ = new TypeTaxePanel(this, db, false);
    types_->apres_chargement = [this] { charger_taxes(); };
    pile->Add(types_, 1, wxEXPAND);
    SetSizer(pile);
    effacement_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { etat_->SetLabelText(""); });
    recharger();
}

wxSizer* ParametresTaxesPanel::construire_regime() {
    auto* pile = new wxBoxSizer(wxVERTICAL);
    settings_section(this, pile, "Assujettissement aux taxes");
    for (int i = 0; i < std::ssize(regimes_); ++i) {
        const auto& [code, libelle, legende] = REGIMES[i];
        // wxRB_GROUP on the first button alone makes the three exclude one another.
        regimes_[i] = new ui::RadioButton(this, libelle, i == 0 ? wxRB_GROUP : 0);
        regimes_[i]->Enable(modifiable_);
        regimes_[i]->Bind(wxEVT_RADIOBUTTON, [this](wxCommandEvent&) { activer(); });
        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        const auto poser = [&](wxWindow* w) { rangee->Add(w, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::ECART)); };
        poser(regimes_[i]);
        if (i == SAUF) {
            poser(taxe_ = new ui::Choice(this));
            poser(new ui::StaticText(this, "appliquée aux"));
            ui::Entrees domaines;
            for (const auto& [valeur, nom] : DOMAINES) domaines.emplace_back(nom);
            poser(domaine_ = new ui::Choice(this, domaines));
        }
        pile->Add(rangee);
        auto* retrait = new wxBoxSizer(wxHORIZONTAL);
        retrait->AddSpacer(FromDIP(24));  // under the words of the choice
        auto* texte = new wxBoxSizer(wxVERTICAL);
        settings_caption(this, texte, legende, 640);
        retrait->Add(texte);
        pile->Add(retrait);
    }
    auto* pied = new wxBoxSizer(wxHORIZONTAL);
    enregistrer_ = new ui::Button(this, "Enregistrer", {.action = [this] { enregistrer(); }, .habit = ui::Habit::PRIMAIRE});
    enregistrer_->Enable(modifiable_);
    etat_ = new ui::StaticText(this, "", ui::bold(10));
    pied->Add(enregistrer_);
    pied->Add(etat_, 1, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(12));
    pile->Add(pied, 0, wxEXPAND | wxTOP, FromDIP(4));
    return pile;
}

void ParametresTaxesPanel::recharger() {
    const Regime regime = regime_taxes(db_);
    for (int i = 0; i < std::ssize(regimes_); ++i) regimes_[i]->SetValue(regime.regime == REGIMES[i].code);
    const auto domaine = std::ranges::find(DOMAINES, regime.domaine, [](const auto& d) { return std::string(d.first); });
    domaine_->SetSelection(static_cast<int>(domaine - DOMAINES));
    types_->recharger();
    // Looked up only now, since loading the types has just rebuilt `codes_`. A stored tax that is
    // no longer active isn't there and shows as the first entry, none.
    const auto taxe = std::ranges::find(codes_, regime.taxe_code);
    taxe_->SetSelection(taxe == codes_.end() ? 0 : static_cast<int>(taxe - codes_.begin()));
    activer();
    // Read from the screen rather than from `regime`, so that such a fallback doesn't count as a
    // change by the user.
    montre_ = saisi();
}

// The tax and the domain are read even while their choices are greyed, so they are saved along
// with a regime that doesn't use them.
Regime ParametresTaxesPanel::saisi() const {
    const auto regime = std::ranges::find_if(regimes_, [](const auto* bouton) { return bouton->GetValue(); });
    return {REGIMES[regime - regimes_.begin()].code, codes_[taxe_->GetSelection()], DOMAINES[domaine_->GetSelection()].first};
}

void ParametresTaxesPanel::charger_taxes() {
    const int choisie = taxe_->GetSelection();
    // The choice is kept by code, as its place can move: with `codes_` at {"", "A", "B"} and B
    // chosen at 2, a reload without A finds B at 1. Zero is the entry for none and wxNOT_FOUND is
    // -1, hence the test above zero.
    const std::string code = choisie > 0 ? codes_[choisie] : "";
    codes_ = {""};
    ui::Entrees entrees = {"(choisir une taxe)"};
    for (const Row& taxe :
         db_.table("types_taxes").where("est_actif", "=", 1).order_by(db_.ordre_expr("types_taxes", "libelle")).get()) {
        codes_.push_back(taxe.texte("code"));
        entrees.push_back(tr("{code} — {libelle} ({taux:g} %)",
                             {{"code", taxe["code"]}, {"libelle", taxe["libelle"]}, {"taux", taxe["taux_defaut"]}}));
    }
    taxe_->remplir(entrees);
    const auto meme = std::ranges::find(codes_, code);
    taxe_->SetSelection(meme == codes_.end() ? 0 : static_cast<int>(meme - codes_.begin()));
    Layout();
}

void ParametresTaxesPanel::activer() {
    for (auto* choix : {taxe_, domaine_}) choix->Enable(modifiable_ && regimes_[SAUF]->GetValue());
}

bool ParametresTaxesPanel::enregistrer() {
    try {
        enregistrer_regime(db_, saisi());
    } catch (const ErreurMetier& e) {
        dire(e.what(), C::DANGER_TEXT);
        return false;
    } catch (...) {
        refus::montrer(this, refus::ENREGISTREMENT);
        return false;
    }
    types_->recharger();
    montre_ = saisi();
    dire(tr("✓ Enregistré"), C::SUCCESS_TEXT);
    return true;
}

void ParametresTaxesPanel::dire(const std::string& texte, const wxColour& couleur) {
    etat_->SetForegroundColour(couleur);
    etat_->SetLabelText(texte);
    // StartOnce restarts a timer that is running, so a second message within the four seconds gets
    // its full time too.
    effacement_.StartOnce(DUREE_ETAT);
}

static const ecrans::Onglet ONGLET("Taxes", fabrique<ParametresTaxesPanel>);

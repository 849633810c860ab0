/*
 * Shows a party's figures as three blocks of three cards, and a banner that says what is due.
 * CompteTiers builds its cards once, showing a dash; set_tiers only marks the figures as to be
 * read, and afficher, called directly or from idle time, starts the reading whose answer montrer
 * spreads over the cards. The buttons under the cards lead to ouvrir, which shows the documents of
 * that period. The numbers 0, 1 and 2 stand throughout for all time, the year and the month, and
 * the order of the cards carries their meaning.
 */
#include "ui/tiers/compte_tiers.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "ui/documents/onglet_documents.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

static const Journal LOG("ui.tiers.compte_tiers");

using tiers_model::CLIENT, tiers_model::Periode;
using ui::C;

namespace {

// Indexed from zero while dates count months from one, hence the "- 1" where it is read: month 3
// gives MOIS[2], "Mars". The names are only marked for translation here; tr is applied on use.
constexpr const char* MOIS[] = {a_traduire("Janvier"),   a_traduire("Février"), a_traduire("Mars"),     a_traduire("Avril"),
                                a_traduire("Mai"),       a_traduire("Juin"),    a_traduire("Juillet"),  a_traduire("Août"),
                                a_traduire("Septembre"), a_traduire("Octobre"), a_traduire("Novembre"), a_traduire("Décembre")};

/// The cards of a block: invoiced over each period, paid, and what remains.
struct Titres {
    // pieces is indexed by period; the other texts serve all three blocks.
    const char *pieces[3], *paye, *solde, *documents, *paiements;
};
constexpr Titres CLIENTS = {{"CA Total", "CA Année", "CA Mois"},
                            "Encaissements",
                            "Solde restant",
                            a_traduire("Factures et avoirs"),
                            a_traduire("Encaissements")};
constexpr Titres FOURNISSEURS = {{"Achats Total", "Achats Année", "Achats Mois"},
                                 "Paiements",
                                 "Solde dû",
                                 a_traduire("Factures et retours d'achat"),
                                 a_traduire("Paiements")};

const Titres& titres(tiers_model::Type type) {
    return type == CLIENT ? CLIENTS : FOURNISSEURS;
}

std::string francs(double montant) {
    return affichage::argent(montant);
}

// Any period other than 0 or 1 gives the month.
double de(const tiers_model::Periodes& montants, int periode) {
    return periode == 0 ? montants.total : periode == 1 ? montants.annee : montants.mois;
}

}  // namespace

CompteTiers::CompteTiers(wxWindow* parent, DatabaseWorker& db, tiers_model::Type type, ui::Action retour)
    : ui::Panel(parent),
      db_(db),
      type_(type),
      retour_(std::move(retour)) {
    SetBackgroundColour(C::BG);
    const Date jour = Date::aujourdhui();
    const std::string annee = std::to_string(jour.annee), mois = tr(MOIS[jour.mois - 1]);
    // Same order as the blocks below, since ouvrir picks from it by period number. In March 2026,
    // untranslated, the last entry is "mars 2026". The date is taken once, so the titles keep the
    // day the panel was built.
    periodes_ = {tr("tout temps"), tr("année {annee}", {{"annee", annee}}), minuscules(mois) + " " + annee};

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->AddSpacer(FromDIP(ui::MARGE));
    ajouter_bloc(pile, tr("TOUT TEMPS"), 0);
    ajouter_bloc(pile, tr("ANNÉE {annee}", {{"annee", annee}}), 1);
    ajouter_bloc(pile, tr("MOIS DE {mois}", {{"mois", majuscules(mois) + " " + annee}}), 2);
    SetSizer(pile);
}

// Must be called for periods 0, 1 and 2 in that order: montrer finds a card's period from its
// position in chiffres_.
void CompteTiers::ajouter_bloc(wxSizer* pile, const std::string& titre, int periode) {
    const Titres& t = titres(type_);
    const int marge = FromDIP(ui::MARGE);
    pile->Add(new ui::StaticText(this, titre, ui::bold(9), C::TEXT2), 0, wxLEFT, marge);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto ajouter = [&](const char* libelle, const wxColour& puce, ui::Action documents) {
        auto* colonne = new wxBoxSizer(wxVERTICAL);
        auto* carte = new ui::KpiCard(this, {.libelle = libelle, .valeur = "—", .puce = puce});
        carte->SetMinSize(FromDIP(wxSize(176, 96)));
        colonne->Add(carte, 0, wxEXPAND);
        ui::Button* bouton = nullptr;
        if (documents) {
            bouton = new ui::Button(this, "Voir les documents", std::move(documents));
            // Hidden buttons keep their space, so cards and blocks do not shift when montrer shows
            // or hides them.
            colonne->Add(bouton, 0, wxLEFT | wxRESERVE_SPACE_EVEN_IF_HIDDEN, FromDIP(9));
            bouton->Hide();
        }
        rangee->Add(colonne, 1, wxRIGHT, FromDIP(10));
        chiffres_.push_back({carte, bouton});
    };
    // These three calls fix the order montrer relies on: invoiced, paid, balance. The balance gets
    // an empty action, hence no button and a null pointer in chiffres_. The lambdas copy
    // `periode`, which is gone by the time of a click.
    ajouter(t.pieces[periode], C::ACCENT, [this, periode] { ouvrir(periode, false); });
    ajouter(t.paye, C::SUCCESS, [this, periode] { ouvrir(periode, true); });
    ajouter(t.solde, C::WARNING, {});
    pile->Add(rangee, 0, wxEXPAND | wxALL, FromDIP(6));
    pile->AddSpacer(FromDIP(ui::MARGE));
}

void CompteTiers::set_tiers(const Value& tiers, const std::string& nom) {
    tiers_ = tiers;
    nom_ = nom;
    a_lire_ = true;
}

/// What can't be read leaves the figures as they were.
void CompteTiers::afficher() {
    if (!a_lire_) return;
    // Cleared before the reading starts, or each idle event would ask again until the answer came.
    // A failed reading is therefore not repeated until set_tiers is called again.
    a_lire_ = false;
    compte_.demander(
        db_, [type = type_, tiers = tiers_](DatabaseWorker& db) { return tiers_model::compte(db, type, tiers); },
        [this](const tiers_model::Compte& compte) { montrer(compte); },
        [](const std::string& echec) { LOG.avertir("%s", {echec}); });
}

void CompteTiers::montrer(const tiers_model::Compte& compte) {
    const auto solde = compte.solde();
    for (std::size_t i = 0; i < chiffres_.size(); ++i) {
        // Three cards to a block: the remainder gives the kind of figure and the quotient the
        // period. Card 5 has remainder 2 and quotient 1, so it shows the balance of the year.
        const auto& montants = i % 3 == 0 ? compte.pieces : i % 3 == 1 ? compte.reglements : solde;
        const double montant = de(montants, static_cast<int>(i / 3));
        auto indicateur = chiffres_[i].carte->indicateur();
        indicateur.valeur = francs(montant);
        chiffres_[i].carte->mettre(std::move(indicateur));
        if (auto* bouton = chiffres_[i].documents) {
            if (montant == 0 && bouton->HasFocus()) bouton->Navigate();  // the keyboard would stay with it
            bouton->Show(montant != 0);
        }
    }
    // Showing or hiding a button does not place it; the sizer has to run again.
    Layout();
}

void CompteTiers::OnInternalIdle() {
    ui::Panel::OnInternalIdle();
    // IsShownOnScreen also looks at the parents, so a panel on a hidden page reads nothing until
    // that page is shown. The flag is tested first, which keeps the usual idle call cheap.
    if (a_lire_ && IsShownOnScreen()) afficher();
}

void CompteTiers::ouvrir(int periode, bool paiements) {
    const Titres& t = titres(type_);
    // The cast to Periode holds only as long as its enumerators follow the numbering of the
    // blocks. The window's title joins the kind of document, the period and the name, as in
    // "Encaissements — mars 2026 — " and the name.
    montrer_documents_compte(this, db_,
                             {.genre = type_ == CLIENT ? pieces_liees::CLIENT : pieces_liees::FOURNISSEUR,
                              .portee = paiements ? pieces_liees::PAIEMENTS : pieces_liees::FACTURES,
                              .periode = static_cast<Periode>(periode)},
                             tiers_, tr(paiements ? t.paiements : t.documents) + " — " + periodes_[periode] + " — " + nom_);
    // Called whatever was done with the documents, so the owner can read the figures again.
    retour_();
}

BandeauDu::BandeauDu(wxWindow* parent) : ui::Panel(parent) {
    phrase_ = new ui::StaticText(this, "", ui::black(13));
    detail_ = new ui::StaticText(this, "", ui::font(10), C::TEXT2);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->AddSpacer(FromDIP(ui::MARGE));
    rangee->Add(phrase_, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::MARGE));
    rangee->Add(detail_, 0, wxALIGN_CENTER_VERTICAL);
    // The height comes from the large font of the phrase, not from what is visible, so the banner
    // stays as high when vider hides the phrase.
    rangee->SetMinSize({-1, phrase_->GetCharHeight() + FromDIP(20)});
    SetSizer(rangee);
}

void BandeauDu::vider(const std::string& invite) {
    SetBackgroundColour(C::SURFACE);
    phrase_->Hide();
    detail_->SetLabelText(invite);
    Layout();
    Refresh();
}

void BandeauDu::montrer(tiers_model::Type type, const dettes::Du& du) {
    const auto [phrase, detail] = dettes::en_clair(type, du);
    // An empty `depuis` means nothing is waiting to be paid; the colours hang on that date, not on
    // the amount.
    const bool en_attente = !du.depuis.empty();
    SetBackgroundColour(en_attente ? C::WARNING_LIGHT : C::SUCCESS_LIGHT);
    phrase_->SetForegroundColour(en_attente ? C::WARNING_TEXT : C::SUCCESS_TEXT);
    phrase_->SetLabelText(phrase);
    // vider may have hidden it.
    phrase_->Show();
    detail_->SetLabelText(detail);
    Layout();
    Refresh();
}

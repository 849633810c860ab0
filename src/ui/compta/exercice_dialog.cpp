// Fiscal years: their period, and their closing. A closing is written at once, whatever becomes of the sheet.

#include "base/dates.h"
#include "base/textes.h"
#include "modules/compta_model.h"
#include "modules/modeles.h"
#include "services/compta/comptabilisation.h"
#include "services/compta/ecritures_service.h"
#include "ui/compta/generation_dialog.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/cartes.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/fiche_dialog.h"
#include "ui/outils/patienter.h"
#include "utils/affichage.h"
#include "utils/langues.h"
#include "utils/mois.h"

#include <algorithm>
#include <array>
#include <functional>
#include <map>

using namespace fiche;

namespace {

// The label is kept untranslated and goes through tr where it is displayed; etat chooses the look
// of the badge.
struct Statut {
    const char* libelle;
    vn_theme::Etat etat;
};
// An empty or unknown code falls through to "Ouvert", in line with etat() in the dialog, which
// takes a year without a status for an open one.
Statut etat_de(std::string_view code) {
    using vn_theme::Etat;
    if (code == "CLOTURE_PROVISOIRE") return {a_traduire("Clôture provisoire"), Etat::WARNING};
    if (code == "CLOTURE") return {a_traduire("Clôturé"), Etat::DANGER};
    if (code == "ARCHIVE") return {a_traduire("Archivé"), Etat::INFO};
    return {a_traduire("Ouvert"), Etat::SUCCESS};
}

// The second tab lists no fields: its content is built by creer_page.
const FicheDef FICHE_EXERCICE = {
    .modele = EXERCICES_COMPTABLES,
    .nouveau = "Nouvel Exercice comptable",
    .help_id = "exercices",
    .champs =
        {
            onglet("Période"),
            {"code", fige, sur(4)},
            {"libelle", sur(8)},
            {"date_debut", sur(6)},
            {"date_fin", sur(6)},
            {"Exercice courant", "est_courant"},
            {"notes", note},
            onglet("Clôture", "cloture"),
        },
    .largeur = 640,
    .hauteur = 420,
};

/// What closing, or opening again, does to a year.
struct ActeCloture {
    enum Acte { PROVISOIRE, DEFINITIVE, REOUVRIR } acte;
    const char *bouton, *titre, *question;
    ui::Habit habit;
    std::vector<std::string_view> depuis;  // the states that it is offered in
};
// depuis decides which buttons are enabled. An open year offers both closings, a provisionally
// closed one the final closing and reopening, a closed one reopening only, and an archived one
// nothing. The positions match those in boutons_.
const std::array<ActeCloture, 3> ACTES = {{
    {ActeCloture::PROVISOIRE,
     "Clôture provisoire",
     "Confirmer la clôture provisoire",
     a_traduire(
         "Clôturer provisoirement l'exercice « {libelle} » ?\n\nLes écritures ne seront plus modifiables tant que l'exercice "
         "n'est pas rouvert."),
     ui::Habit::SECONDAIRE,
     {"OUVERT"}},
    {ActeCloture::DEFINITIVE,
     "Clôture définitive",
     "Confirmer la clôture définitive",
     a_traduire("Clôturer DÉFINITIVEMENT l'exercice « {libelle} » ?\n\nCette opération verrouille durablement l'exercice. Une "
                "réouverture reste possible mais doit rester exceptionnelle."),
     ui::Habit::DANGER,
     {"OUVERT", "CLOTURE_PROVISOIRE"}},
    {ActeCloture::REOUVRIR,
     "Réouvrir",
     "Confirmer la réouverture",
     a_traduire("Rouvrir l'exercice « {libelle} » ?\n\nLes écritures redeviendront modifiables."),
     ui::Habit::SECONDAIRE,
     {"CLOTURE_PROVISOIRE", "CLOTURE"}},
}};

// Both tabs follow the status of the year: fiche_changee locks the fields of the first unless it
// is open, and montrer_cloture sets the figures and buttons of the second. agir changes the status
// through the service, then reads the record again.
class ExerciceComptableDialog : public FicheDialog {
public:
    ExerciceComptableDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {})
        : FicheDialog(parent, db, FICHE_EXERCICE, cle, std::move(parcours)) {}

protected:
    std::string details() const override {
        return fiche().est_nouveau() ? "" : FicheDialog::details() + "  ·  " + tr(etat_de(fiche().texte("statut")).libelle);
    }
    void initialiser(Row& valeurs) override { valeurs.mettre(compta_model::exercice_suivant(db())); }
    // A year in use cannot be deleted from its sheet.
    bool supprimable() const override { return !compta_model::est_utilise(db(), fiche().texte("code")); }

    void fiche_changee() override {
        const std::string present = etat();
        // The notes are left out of this list, so closing the year does not lock them here.
        for (const char* colonne : {"libelle", "date_debut", "date_fin", "est_courant"})
            champ(colonne).lecture_seule(lecture_seule() || present != "OUVERT");
        // The cards are null until creer_page has run, and montrer_cloture would dereference them.
        if (cartes_[0]) montrer_cloture();
    }

    wxWindow* creer_page(std::string_view, wxWindow* parent) override {
        auto* page = new ui::Panel(parent);
        page->SetBackgroundColour(ui::C::BG);  // cards are white
        auto* pile = new wxBoxSizer(wxVERTICAL);
        const int ecart = FromDIP(ui::ECART);
        etat_ = new ui::Pilule(page);
        depuis_ = new ui::StaticText(page, "", ui::font(9), ui::C::TEXT2);
        auto* tete = new wxBoxSizer(wxHORIZONTAL);
        tete->Add(etat_, 0, wxALIGN_CENTRE_VERTICAL | wxRIGHT, ecart);
        tete->Add(depuis_, 0, wxALIGN_CENTRE_VERTICAL);
        pile->Add(tete, 0, wxBOTTOM, ecart);
        auto* cartes = new wxBoxSizer(wxHORIZONTAL);
        // The loop variable is a reference to the pointer, so each new card is stored in cartes_
        // as it is added to the row.
        for (auto*& carte : cartes_) cartes->Add(carte = new ui::KpiCard(page, {}), 1, wxEXPAND);
        pile->Add(cartes, 0, wxEXPAND | wxBOTTOM, ecart);
        avis_ = new ui::StaticText(page, "", ui::font(9), ui::C::DANGER_TEXT);
        avis_->Wrap(FromDIP(560));
        pile->Add(avis_, 0, wxEXPAND | wxBOTTOM, ecart);
        auto* boutons = new wxBoxSizer(wxHORIZONTAL);
        // i is captured by value because the action runs long after the loop. ACTES is a constant
        // with static lifetime, so the reference passed to agir stays valid.
        for (std::size_t i = 0; i < ACTES.size(); ++i)
            boutons->Add(boutons_[i] = new ui::Button(page, ACTES[i].bouton,
                                                      {.action = [this, i] { agir(ACTES[i]); }, .habit = ACTES[i].habit}),
                         0, wxRIGHT, ecart);
        pile->Add(boutons);
        auto* marge = new wxBoxSizer(wxVERTICAL);
        marge->Add(pile, 1, wxEXPAND | wxALL, FromDIP(ui::MARGE));
        page->SetSizer(marge);
        // The widgets above are created empty and filled here, so this must follow the last of
        // them.
        montrer_cloture();
        return page;
    }

private:
    /// A new year is open.
    std::string etat() const {
        const std::string etat = fiche().texte("statut");
        return etat.empty() ? "OUVERT" : etat;
    }
    void montrer_cloture() {
        // A year without a key is not in the database yet: its totals are shown as dashes without
        // a query, a notice asks to save it first, and every button stays disabled.
        const bool nouveau = fiche().cle().est_null();
        const std::string code = fiche().texte("code"), present = etat();
        etat_->definir(tr(etat_de(present).libelle), etat_de(present).etat);
        const std::string jour = fiche().texte("date_cloture");
        depuis_->SetLabelText(jour.empty() ? "" : tr("Clôturé le {jour}", {{"jour", fmt_date(jour)}}));
        const auto solde = nouveau ? compta_model::Solde{} : compta_model::solde_ecritures(db(), code);
        const auto montant = [&](double x) { return nouveau ? std::string("—") : affichage::montant(x); };
        cartes_[0]->mettre({.libelle = "Total débit", .valeur = montant(solde.debit), .puce = ui::C::DANGER});
        cartes_[1]->mettre({.libelle = "Total crédit", .valeur = montant(solde.credit), .puce = ui::C::SUCCESS});
        cartes_[2]->mettre({.libelle = "Écart", .valeur = montant(solde.ecart), .puce = ui::C::ACCENT});
        avis_->SetLabelText(nouveau ? tr("Enregistrez l'exercice avant de pouvoir le clôturer.") : pieces_en_ecart(code));
        for (std::size_t i = 0; i < ACTES.size(); ++i)
            boutons_[i]->Enable(!nouveau && !lecture_seule() &&
                                std::ranges::find(ACTES[i].depuis, std::string_view(present)) != ACTES[i].depuis.end());
        // The badge and the texts change length with the status, so the page is laid out again.
        etat_->GetParent()->Layout();
    }
    std::string pieces_en_ecart(const std::string& code) {
        // A warning only: the buttons stay enabled, and a refusal comes from the service as an
        // exception that agir displays.
        const auto pieces = compta_model::pieces_desequilibrees(db(), code);
        if (pieces.empty()) return {};
        return tr(
            "⚠ {n} pièce(s) déséquilibrée(s), la clôture sera refusée : {numeros}",
            {{"n", pieces.size()}, {"numeros", premiers_numeros(pieces, [](const Row& p) { return p.texte("numero_piece"); })}});
    }
    template <typename Numero>
    static std::string premiers_numeros(const auto& pieces, Numero numero) {
        constexpr std::size_t MONTREES = 8;
        std::vector<std::string> numeros;
        // std::invoke accepts a function as well as a pointer to a member, which lets callers pass
        // a lambda or &Remarque::numero. Ten pieces give eight numbers followed by "…"; exactly
        // eight give no ellipsis.
        for (std::size_t i = 0; i < std::min(pieces.size(), MONTREES); ++i) numeros.push_back(std::invoke(numero, pieces[i]));
        return joindre(numeros, ", ") + (pieces.size() > MONTREES ? "…" : "");
    }

    /// What has no entry when the year closes never gets one, and an entry that its piece has left behind stays: asks whether to
    /// post them first. False when it should not close now.
    bool tout_est_comptabilise() {
        const std::string debut = fiche().texte("date_debut").substr(0, 10), fin = fiche().texte("date_fin").substr(0, 10);
        // Pieces without an entry, counted by month. The map is ordered, so its first key is the
        // earliest month, which the start of posting below relies on.
        std::map<std::string, std::int64_t> mois;
        std::vector<comptabilisation::Remarque> changees, refusees;
        // The analysis runs on the database worker it is handed and leaves its results in the
        // variables captured by reference. If it does not complete, they prove nothing, so the
        // year must not close.
        if (!ui::patienter(this, "Clôture", db(), [&](DatabaseWorker& autre, const ui::Avancement& avancer) {
                mois = comptabilisation::sans_ecriture(autre, debut, fin);
                const auto avance = [&](auto, std::size_t faites, std::size_t toutes) {
                    // A percentage in whole numbers: 3 pieces out of 12 give 25. The answer of
                    // avancer is passed back to the analysis.
                    return avancer(static_cast<int>(100 * faites / toutes), tr("Analyse des pièces"));
                };
                const auto analyse = comptabilisation::analyser(autre, {.debut = debut, .fin = fin, .avancer = avance});
                changees = analyse.changees;
                refusees = analyse.refusees;
            }))
            return false;
        // Asked separately and first, because posting again does not settle these pieces.
        // Declining stops the closing before the other question.
        if (!refusees.empty() && !laisser_les_refusees(refusees)) return false;
        // From here on at least one of the two is not empty, so mois has a first month whenever
        // changees is empty.
        if (mois.empty() && changees.empty()) return true;
        std::vector<std::string> constats;
        if (!mois.empty()) {
            std::int64_t pieces = 0;
            std::string liste;
            for (const auto& [m, n] : mois) {
                pieces += n;
                liste += "\n  " + tr_valeur(libelle_mois_court(m, true), affichage::entier(double(n)));
            }
            constats.push_back(
                tr("{n} pièce(s) de l'exercice n'ont pas d'écriture, et n'en auront plus une fois qu'il est clôturé :",
                   {{"n", pieces}}) +
                "\n" + liste);
        }
        if (!changees.empty())
            constats.push_back(
                tr("{n} pièce(s) ont changé depuis leur écriture, qui resterait telle quelle : {numeros}",
                   {{"n", changees.size()}, {"numeros", premiers_numeros(changees, &comptabilisation::Remarque::numero)}}));
        constats.push_back(tr("Les comptabiliser d'abord ?"));
        const int reponse = ui::messageBox(joindre(constats, "\n\n"), mois.empty() ? "Pièces modifiées" : "Pièces sans écriture",
                                           wxYES_NO | wxCANCEL | wxICON_WARNING, this);
        if (reponse == wxYES) {
            // Changed pieces may lie anywhere in the year, so posting starts at its first day.
            // With missing entries only, it starts at the first month concerned, but never before
            // the year: for a year starting 2025-01-15, month 2025-03 gives 2025-03-01, while
            // month 2025-01 gives 2025-01-15.
            generer_ecritures(this, db(), changees.empty() ? std::max(debut, mois.begin()->first + "-01") : debut, fin);
            montrer_cloture();
        }
        // Only "No" lets the closing go on. After "Yes" the user starts it again, with the
        // refreshed figures in view.
        return reponse == wxNO;
    }

    /// Sold, posted, validated, then cancelled: only an entry typed by hand takes it out of the books again.
    bool laisser_les_refusees(const std::vector<comptabilisation::Remarque>& pieces) {
        constexpr std::size_t MONTREES = 8;
        std::string liste;
        for (std::size_t i = 0; i < std::min(pieces.size(), MONTREES); ++i)
            liste += "\n  " + tr_valeur(pieces[i].numero, pieces[i].texte);
        if (pieces.size() > MONTREES) liste += "\n  …";
        // "No" is the default button, so a hasty Enter does not close the year over these pieces.
        return ui::messageBox(
                   tr("{n} pièce(s) ne s'accordent plus avec les écritures de l'exercice, qui resteront telles quelles :",
                      {{"n", pieces.size()}}) +
                       "\n" + liste + "\n\n" + tr("Une écriture saisie à la main les corrige. Clôturer sans elle ?"),
                   "Pièces modifiées", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
    }

    void agir(const ActeCloture& acte) {
        const std::string code = fiche().texte("code");
        // Only a year that is still open is analysed. Going from provisional to final closing
        // skips it, as does reopening, and the order of the tests avoids a long analysis in those
        // cases.
        if (acte.acte != ActeCloture::REOUVRIR && etat() == "OUVERT" && !tout_est_comptabilise()) return;
        if (ui::messageBox(tr(acte.question, {{"libelle", fiche().display_label()}}), acte.titre,
                           wxYES_NO | wxNO_DEFAULT | (acte.habit == ui::Habit::DANGER ? wxICON_WARNING : wxICON_QUESTION),
                           this) != wxYES)
            return;
        try {
            // The last argument separates the final closing from the provisional one. If the
            // service throws, relire is skipped, and the page keeps showing the status it had.
            acte.acte == ActeCloture::REOUVRIR ? ecritures_service::reouvrir(db(), code)
                                               : ecritures_service::cloturer(db(), code, acte.acte == ActeCloture::DEFINITIVE);
            relire();
        } catch (const std::exception& e) {
            ui::messageBox(e.what(), "Clôture refusée", wxOK | wxICON_ERROR, this);
        }
    }

    std::array<ui::KpiCard*, 3> cartes_ = {};
    // Same positions as ACTES: montrer_cloture and creer_page walk both arrays with one index, so
    // an act added to one needs a place in the other.
    std::array<ui::Button*, 3> boutons_ = {};
    ui::Pilule* etat_ = nullptr;
    ui::StaticText *depuis_ = nullptr, *avis_ = nullptr;
};

// Shares etat_de with the sheet, so the list and the badge give a status the same name.
const Cellule STATUT = {[](const Row& e, std::string_view colonne) { return tr(etat_de(e.texte(colonne)).libelle); }};

const ListeDef LISTE_EXERCICES = {
    .modele = EXERCICES_COMPTABLES,
    .titre = "Exercices",
    .fiche = ouvrir_fiche<ExerciceComptableDialog>(),
    .colonnes = {{"code", 110},
                 {"libelle", 220},
                 {"date_debut", 120, cellule::date},
                 {"date_fin", 120, cellule::date},
                 {"statut", 150, STATUT},
                 {"est_courant", 90, cellule::oui_non}},
    .premier = "Nouvel exercice",
    .help_id = "exercices",
};

}  // namespace

static const ecrans::Ecran ECRAN("exercices", fabrique<LISTE_EXERCICES>);

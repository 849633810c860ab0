// The cash sessions of all registers: each with its state and what its drawer holds, and the way to a new one.

#include "modules/modeles.h"
#include "modules/pos_model.h"
#include "services/caisse/caissiers.h"
#include "services/caisse/sessions_caisse.h"
#include "services/droits/rbac.h"
#include "services/societe/montants.h"
#include "ui/caisse/caisses.h"
#include "ui/caisse/session_caisse_dialog.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/refus.h"
#include "utils/langues.h"

#include <algorithm>

namespace {

/// An open drawer holds what its movements make; another one what it carried over.
void lire_soldes(DatabaseWorker& db, std::vector<Row>& sessions) {
    // Each open session costs one call to solde(); the others are read from their own row. With
    // solde_reporte null, the theoretical closing balance stands in: a session whose theoretical
    // balance is 250 and whose carried balance is null shows 250, and one that carried over 200
    // shows 200.
    for (Row& s : sessions) {
        s.mettre("solde", s.texte("statut") == sessions_caisse::OUVERTE ? Value(sessions_caisse::solde(db, s.entier("id")))
                          : s.est_null("solde_reporte")                 ? s["solde_theorique_fermeture"]
                                                                        : s["solde_reporte"]);
        const double ecart = sessions_caisse::ecart(s);
        // No gap is stored as an empty value rather than 0, so the column holds an amount only
        // where there is a difference.
        s.mettre("ecart", ecart != 0 ? Value(ecart) : Value());
    }
}

// The keys "solde" and "ecart" are written into the rows by lire_soldes, through completer: rename
// one here and it must be renamed there too.
const ListeDef SESSIONS = {
    .modele = SESSIONS_CAISSE,
    .titre = "Caisse",
    .colonnes = {{"N°", "numero", 140},
                 {"Caisse", "caisse_libelle", 160},
                 {"caissier_login", 130, cellule::code},
                 {"statut", 90},
                 {"date_ouverture", 140, cellule::instant},
                 {"solde_ouverture", 120, cellule::montant},
                 {"Écart", "ecart", 100, cellule::montant},
                 {"Solde actuel / reporté", "solde", 150, cellule::montant}},
    .help_id = "caisse-session",
    .titre_impression = a_traduire("SESSIONS DE CAISSE"),
    .masquees_defaut = {"Solde ouverture"},
    .completer = lire_soldes,
};

/// A register has one session at a time, be it paused.
std::vector<caissiers::Caisse> a_ouvrir(DatabaseWorker& db) {
    auto caisses = caissiers::caisses_utilisables(db);
    std::erase_if(caisses, [&](const caissiers::Caisse& c) {
        // An automatic session does not hold its register: that register stays in the list and can
        // be opened by hand. Any other active session takes it out.
        const auto active = pos_model::session_active(db, c.id);
        return active && !sessions_caisse::est_automatique(*active);
    });
    return caisses;
}

// Meant for when a_ouvrir() gives nothing. The order of the tests counts: usable registers that
// exist but can't be opened must all have a session already. Only then does it matter whether
// there is any register at all, and whether this user may create one.
std::string pourquoi_aucune(DatabaseWorker& db) {
    if (!caissiers::caisses_utilisables(db).empty())
        return tr("Toutes les caisses sont déjà ouvertes : choisissez leur session dans la liste.");
    if (caissiers::caisses(db).empty() && rbac().can("caisses", "CREATE"))
        return tr("Aucune caisse active. Créez d'abord une caisse via « Gérer les caisses ».");
    return caissiers::remede_sans_caisse();
}

/// Opens a register with what its last session left there.
class NouvelleSessionDialog : public ui::Dialog {
public:
    NouvelleSessionDialog(wxWindow* parent, DatabaseWorker& db)
        : Dialog(parent, "Ouvrir une caisse"),
          db_(db),
          montants_(db),
          caisses_(a_ouvrir(db)) {
        aide_ = "caisse-session";
        SetBackgroundColour(ui::C::SURFACE);
        auto* corps = new ui::Panel(this);
        corps->SetMinSize(FromDIP(wxSize(440, -1)));
        auto* pile = new wxBoxSizer(wxVERTICAL);
        // With nothing to open, the dialog still appears, with the reason on top and its "Ouvrir"
        // button disabled.
        if (caisses_.empty()) {
            auto* avis = new ui::StaticText(corps, pourquoi_aucune(db), ui::font(10), ui::C::TEXT2);
            avis->Wrap(FromDIP(420));
            pile->Add(avis, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        }
        ui::Entrees entrees;
        // Entries go in the order of caisses_, because choisie() uses the selected index as an
        // index into that vector. Sorting or filtering one without the other would open the wrong
        // register.
        for (const auto& c : caisses_) entrees.push_back(c.libelle);
        const auto caisse = choice_field(corps, "Caisse", entrees, true);
        caisse_ = caisse.choix;
        solde_ = new FormField(corps, "Solde d'ouverture",
                               {.indice = "Solde reporté de la dernière session clôturée", .a_droite = true});
        solde_->seteditable(false);
        notes_ = new FormField(corps, "Notes d'ouverture", {.multiligne = true});
        pile->Add(caisse.panneau, 0, wxEXPAND | wxBOTTOM, FromDIP(FieldBox::HAUTEUR_ERREUR));
        pile->Add(solde_, 0, wxEXPAND);
        pile->Add(notes_, 0, wxEXPAND);
        corps->SetSizer(pile);
        auto* valider = new ui::Button(this, "✓  Ouvrir", {.action = [this] { ouvrir(); }, .habit = ui::Habit::PRIMAIRE});
        valider->Enable(!caisses_.empty());
        composer(new ui::Entete(this, "Ouvrir une caisse"), corps,
                 {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}), valider});
        CentreOnParent();
        caisse_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { montrer_solde(); });
        caisse_->SetSelection(0);
        // Called directly so that the first register shows its balance at once, without waiting
        // for a wxEVT_CHOICE.
        montrer_solde();
        caisse_->SetFocus();
    }
    // 0 until a register has been opened. The caller reads it after ShowModal() has returned
    // wxID_OK, while the dialog object still exists.
    std::int64_t session() const { return session_; }

private:
    // Null when nothing is selected or the index lies outside the list, as with an empty one. The
    // pointer goes into caisses_, which is const, so it holds as long as the dialog.
    const caissiers::Caisse* choisie() const {
        const int i = caisse_->GetSelection();
        return i >= 0 && i < std::ssize(caisses_) ? &caisses_[static_cast<std::size_t>(i)] : nullptr;
    }
    void montrer_solde() { solde_->mettre(choisie() ? montants_(sessions_caisse::solde_reporte(db_, choisie()->id)) : ""); }
    void ouvrir() {
        if (!choisie()) {
            ui::messageBox("Sélectionnez une caisse.", "Ouverture", wxOK | wxICON_WARNING, this);
            return;
        }
        try {
            // Only the register and the notes are handed over; the balance on screen is for
            // reading and is not sent. The dialog closes after success alone: an exception leaves
            // session_ at 0 and the dialog open, with its notes still typed.
            session_ = sessions_caisse::ouvrir(db_, choisie()->id, {.notes = notes_->valeur()}).entier("id");
            EndModal(wxID_OK);
        } catch (const std::exception& e) {
            ui::messageBox(refus::raison(e), "Ouverture impossible", wxOK | wxICON_ERROR, this);
        }
    }

    DatabaseWorker& db_;
    const Montants montants_;
    const std::vector<caissiers::Caisse> caisses_;
    ui::Choice* caisse_;
    FormField *solde_, *notes_;
    std::int64_t session_ = 0;
};

class SessionsPanel : public BaseCrudPanel {
public:
    // construire() is called here rather than left to the base constructor: while the base is
    // being constructed, virtual calls do not reach the overrides below, and the button pointers
    // have not yet had their initial value.
    SessionsPanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, SESSIONS) { construire(); }

    void on_new() override {
        // Checked here as well as in set_sel(), which only greys the button.
        if (!peut("CREATE")) return;
        NouvelleSessionDialog nouvelle(this, db_);
        if (nouvelle.ShowModal() != wxID_OK) return;
        // The list is read again before the new session is shown, so that it is already there
        // behind the dialog.
        recharger();
        ouvrir(nouvelle.session());
    }
    void on_edit() override {
        if (const Row* session = choisie()) ouvrir(session->entier("id"));
    }

protected:
    // Keeps the three buttons that set_sel() uses without testing them: it has to run before the
    // first set_sel().
    void garnir_creation(PageToolBar& barre) override {
        nouvelle_ = barre.add_button("Nouvelle session", [this] { on_new(); }, ui::Habit::PRIMAIRE, "");
        ouvrir_ = barre.add_button("Ouvrir", [this] { on_edit(); }, ui::Habit::SECONDAIRE, "");
        gerer_ = barre.add_button("Gérer les caisses", [this] { gerer_les_caisses(this, db_); }, ui::Habit::SECONDAIRE, "");
        barre.add_separator();
    }
    void set_sel(const Row* choisie) override {
        BaseCrudPanel::set_sel(choisie);
        // Creating and managing depend on a right alone, opening on a selected row alone.
        nouvelle_->Enable(peut("CREATE"));
        gerer_->Enable(peut("CREATE"));
        ouvrir_->Enable(choisie != nullptr);
    }

private:
    void ouvrir(std::int64_t session_id) {
        // Follows a chain of sessions: if 42 took the place of 41, suivante() gives 42 and the
        // loop shows it next; 0 ends it. Each dialog is destroyed before the following one is
        // built.
        while (session_id) {
            SessionCaisseDialog session(this, db_, session_id);
            session.ShowModal();
            session_id = session.suivante();
        }
        // Once for the whole chain, however the dialogs were closed.
        recharger();
    }

    ui::Button *nouvelle_ = nullptr, *ouvrir_ = nullptr, *gerer_ = nullptr;
};

}  // namespace

static const ecrans::Ecran ECRAN("caisse", fabrique<SessionsPanel>);

// The accounts, and the roles of the one selected.

#include "base/textes.h"
#include "modules/droits_model.h"
#include "modules/modeles.h"
#include "services/caisse/caissiers.h"
#include "services/droits/acces.h"
#include "services/droits/fiches.h"
#include "ui/droits/onglet_acces.h"
#include "ui/droits/user_edit_dlg.h"
#include "ui/outils/page_toolbar.h"
#include "ui/outils/refus.h"
#include "ui/outils/virtual_list_ctrl.h"

using ui::C;

namespace {

// The cell joins two columns; when one of them is empty the joining space is left at an end, hence
// the trimming.
const Cellule NOM = {[](const Row& utilisateur, std::string_view) {
    return std::string(rogner(utilisateur.texte("prenom") + " " + utilisateur.texte("nom")));
}};

// Blocked is tested first, so an account both blocked and inactive gets the danger colour. An
// invalid wxColour leaves an ordinary account in the colour of the list.
wxColour couleur(const Row& utilisateur) {
    if (utilisateur.vrai("est_bloque")) return C::DANGER_TEXT;
    return utilisateur.vrai("est_actif") ? wxColour() : C::WARNING_TEXT;
}

// utilisateur_ is the account whose roles are on the right, which for a moment may differ from the
// selected row, until choisir() has run. The boxes are compared with tenus_ to know whether there
// is something to save.
class OngletUtilisateurs : public OngletAcces {
public:
    OngletUtilisateurs(wxWindow* parent, AccesEnCours& en_cours) : OngletAcces(parent, en_cours) {
        auto* separation = new ui::SplitterWindow(this);
        separation->SetMinimumPaneSize(FromDIP(260));
        // C++ doesn't fix which of the two panes is built first, so neither builder may use the
        // widgets of the other outside its handlers.
        separation->SplitVertically(comptes(separation), roles(separation), FromDIP(680));
        CallAfter([=] { separation->SetSashGravity(0.65); });  // once the window has its size
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(separation, 1, wxEXPAND);
        SetSizer(pile);
        SetMinSize(FromDIP(wxSize(560, 300)));
    }

    void SetFocus() override { liste_->SetFocus(); }
    // The account is found again by its login; before the first choice this is empty.
    void entrer() override { relire(utilisateur_.texte("login")); }

    bool enregistrer() override {
        // Without an account there are no boxes to save. The two sets compare by content, so
        // ticking a role and unticking it again leaves nothing to ask.
        if (utilisateur_.empty() || coches() == tenus_) return true;
        if (proposer_d_enregistrer(
                tr("Les rôles de « {login} » ont changé. Les enregistrer ?", {{"login", utilisateur_["login"]}})))
            return ecrire_roles();
        // Reads the roles from the database again, which drops the ticks that the user gave up.
        montrer_roles();
        return true;
    }

private:
    wxWindow* comptes(wxWindow* parent) {
        auto* panneau = new ui::Panel(parent);
        auto* barre = new PageToolBar(panneau);
        barre->add_button("Nouveau", [this] { ouvrir({}); }, ui::Habit::PRIMAIRE);
        // The buttons made here need a selected account, and montrer() enables or disables them
        // together through actes_. "Nouveau" stays out since it works without one.
        const auto bouton = [&](const char* libelle, ui::Action action, ui::Habit habit = ui::Habit::SECONDAIRE) {
            actes_.push_back(barre->add_button(libelle, std::move(action), habit, ""));
            return actes_.back();
        };
        bouton("Modifier", [this] { ouvrir(utilisateur_["id"]); });
        bouton("Supprimer", [this] { supprimer(); }, ui::Habit::DANGER);
        // As wide as the longer of their two labels.
        activer_ = bouton("Désactiver", [this] { basculer("est_actif"); });
        bloquer_ = bouton("Débloquer", [this] { basculer("est_bloque"); });
        for (auto* b : {activer_, bloquer_}) b->SetMinSize(b->GetBestSize());
        barre->done();

        liste_ = new VirtualListCtrl(panneau, {{{"Login", "login", 130},
                                                {"Nom Prénom", "nom", 190, NOM},
                                                {"Email", "email", 190},
                                                {"Actif", "est_actif", 55, cellule::oui_non},
                                                {"Bloqué", "est_bloque", 65, cellule::oui_non}},
                                               {},
                                               couleur});
        liste_->on_activate([this] {
            choisir();  // a quick double click comes before the choice that its first half made
            ouvrir(utilisateur_["id"]);
        });
        // A row that is left and one that is taken make two events, and one choice.
        for (const auto& evenement : {wxEVT_LIST_ITEM_SELECTED, wxEVT_LIST_ITEM_DESELECTED})
            liste_->Bind(evenement, [this](wxListEvent&) {
                // The first event sets the flag and queues choisir(); the second finds it set and
                // queues nothing. Both are needed, as a click on empty space only deselects.
                if (!std::exchange(choix_en_vue_, true)) CallAfter([this] { choisir(); });
            });

        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(barre, 0, wxEXPAND);
        pile->Add(new ui::Divider(panneau), 0, wxEXPAND);
        pile->Add(liste_, 1, wxEXPAND);
        remplir_page(panneau, pile);
        return panneau;
    }

    wxWindow* roles(wxWindow* parent) {
        auto* panneau = new ui::Panel(parent);
        panneau->SetBackgroundColour(C::SURFACE);
        conseil_ = new ui::StaticText(panneau, "", ui::font(9), C::TEXT2);
        roles_ = new ui::CheckListBox(panneau);
        roles_->SetMinSize(FromDIP(wxSize(200, 120)));  // it scrolls by itself
        enregistrer_ = new ui::Button(panneau, "✓  Enregistrer les rôles",
                                      {.action =
                                           [this] {
                                               if (ecrire_roles()) dire("Rôles enregistrés.");
                                           },
                                       .habit = ui::Habit::PRIMAIRE});
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(new ui::StaticText(panneau, "Rôles directs :", ui::bold(10)));
        pile->Add(conseil_, 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(ui::ECART / 2));
        pile->Add(roles_, 1, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        pile->Add(enregistrer_);
        auto* marge = new wxBoxSizer(wxVERTICAL);
        marge->Add(pile, 1, wxEXPAND | wxALL, FromDIP(12));
        panneau->SetSizer(marge);
        // The advice is wrapped by hand and has to be cut again at each new width. Skip() lets the
        // panel go on with its usual handling of the size.
        panneau->Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
            conseiller();
            e.Skip();
        });
        return panneau;
    }

    /// Reads the accounts again and selects one by its login.
    void relire(const std::string& login) {
        const auto comptes = db_.fetch_all("SELECT * FROM utilisateurs ORDER BY " + db_.ordre_expr("utilisateurs", "nom") + ", " +
                                           db_.ordre_expr("utilisateurs", "prenom") + ", login");
        // Read again along with the accounts, so that roles created or renamed in the meantime
        // appear among the boxes.
        offerts_ = modeles::choix_parmi(db_, ROLES, {}, "id");
        liste_->set_data(comptes);
        utilisateur_ = {};
        const auto choisi = std::ranges::find(comptes, login, [](const Row& r) { return r.texte("login"); });
        if (choisi != comptes.end()) liste_->selectionner(choisi - comptes.begin());
        // montrer() takes the account from the selection of the list, so it has to come after the
        // data and the selection are in place. The event that selecting may raise then finds the
        // same account and does nothing.
        montrer();
    }

    void choisir() {
        // Cleared before any return: if it stayed true, later clicks would queue nothing and the
        // right side would stop following the list.
        choix_en_vue_ = false;
        const Row* choisi = liste_->get_selected();
        // Nothing to do when the same account is still selected, or when there was none and there
        // still is none.
        if (choisi ? (*choisi)["id"] == utilisateur_["id"] : utilisateur_.empty()) return;
        // While saving, utilisateur_ is still the account being left, so the ticks go to the right
        // person. If writing fails, ecrire_roles() has already selected that account again through
        // relire(), and montrer() must not run a second time.
        if (enregistrer()) montrer();
    }

    void montrer() {
        const Row* choisi = liste_->get_selected();
        utilisateur_ = choisi ? *choisi : Row();
        for (auto* acte : actes_) acte->Enable(choisi);
        // The label says what the click will do, hence the opposite of the present state: an
        // active account offers "Désactiver".
        activer_->SetLabel(utilisateur_.vrai("est_actif") ? a_traduire("Désactiver") : a_traduire("Activer"));
        bloquer_->SetLabel(utilisateur_.vrai("est_bloque") ? a_traduire("Débloquer") : a_traduire("Bloquer"));
        montrer_roles();
    }

    void montrer_roles() {
        const bool choisi = !utilisateur_.empty();
        // Read from the database at each call rather than kept with the account, because another
        // station may have changed them.
        tenus_ = choisi ? droits_model::roles_de(db_, utilisateur_.entier("id")) : std::set<std::int64_t>();
        ui::Entrees libelles;
        // Without an account the boxes are removed, not just unticked. coches() then gives an
        // empty set, equal to tenus_.
        if (choisi)
            for (const auto& role : offerts_) libelles.push_back(role.libelle);
        roles_->remplir(libelles);
        // Box i stands for offerts_[i], here and in coches(). Sorting or filtering one without the
        // other would give people the wrong roles.
        for (unsigned i = 0; i < libelles.size(); ++i) roles_->Check(i, tenus_.contains(offerts_[i].valeur.entier()));
        roles_->Enable(choisi);
        enregistrer_->Enable(choisi);
        conseiller();
    }

    void conseiller() {
        conseil_->SetLabelText(utilisateur_.empty() ? tr("Choisissez un utilisateur dans la liste.")
                                                    : tr("Cochez ce que fait {nom}. Sans rôle, cette personne n'a accès à rien.",
                                                         {{"nom", droits_model::nom_complet(utilisateur_)}}));
        // Wrap() puts line breaks into the label, so the full text is set again before each call.
        // The 24 are the margins of 12 on both sides: a panel 300 wide at normal scale leaves 276
        // for the text.
        conseil_->Wrap(conseil_->GetParent()->GetClientSize().x - FromDIP(24));
        conseil_->GetParent()->Layout();
    }

    std::set<std::int64_t> coches() const {
        std::set<std::int64_t> roles;
        for (unsigned i = 0; i < roles_->GetCount(); ++i)
            if (roles_->IsChecked(i)) roles.insert(offerts_[i].valeur.entier());
        return roles;
    }

    bool ecrire_roles() {
        // montrer_roles() overwrites tenus_ after the write, and proposer_la_caisse() needs to
        // know what he had before, hence the copy.
        const auto roles = coches(), avant = tenus_;
        // Both sets are handed over, the ticks and the roles as they were read.
        if (tenter("Les rôles n'ont pas pu être enregistrés :\n\n{erreur}\n\nLes rôles précédents ont été conservés.",
                   [&] { acces::definir_roles(db_, utilisateur_.entier("id"), roles, tenus_); })) {
            montrer_roles();  // with what another station has ticked meanwhile
            proposer_la_caisse(avant);
            return true;
        }
        // After a failure the accounts and their roles are read again, so the boxes show what the
        // database holds and not what was ticked.
        relire(utilisateur_.texte("login"));
        return false;
    }

    /// A cashier opens the registers that are his, and a shop with a single one wouldn't think of it when it makes him one.
    void proposer_la_caisse(const std::set<std::int64_t>& roles_avant) {
        if (!caissiers::peut_affecter()) return;
        const std::int64_t caissier = db_.fetch_scalar("SELECT id FROM roles WHERE code = 'CAISSIER'").entier();
        // Asks only when the role has just been given. With 4 as the cashier's id, going from {2}
        // to {2, 4} goes on, while {2, 4} before and after stops here.
        if (roles_avant.contains(caissier) || !tenus_.contains(caissier)) return;
        const auto caisses = caissiers::caisses(db_);
        if (caisses.size() != 1) return;
        const Value id = utilisateur_["id"];
        // affecter() receives the full list of cashiers for the register, so it starts from those
        // already there and the new one is added at the end.
        std::vector<std::int64_t> tenue;
        for (const auto& u : caisses.front().caissiers) tenue.push_back(u.id);
        if (std::ranges::count(tenue, id.entier())) return;
        if (ui::messageBox(tr("Un caissier n'ouvre que les caisses qui lui sont confiées. Confier « {caisse} » à {nom} ?",
                              {{"caisse", caisses.front().libelle}, {"nom", droits_model::nom_complet(utilisateur_)}}),
                           "Caisse", wxYES_NO | wxICON_QUESTION, this) != wxYES)
            return;
        tenue.push_back(id.entier());
        // The roles are already written by now; a failure here only shows its message and leaves
        // them as they are.
        tenter("La caisse n'a pas pu être confiée :\n\n{erreur}", [&] { caissiers::affecter(db_, caisses.front().id, tenue); });
    }

    void ouvrir(const Value& cle) {
        // The dialog ends in relire(), which would lose the pending ticks, so they are settled
        // first. An empty key opens the form for a new account.
        if (!enregistrer()) return;
        UserEditDlg fiche(this, db_, cle);
        const auto issue = fiche.montrer();
        if (issue == IssueFiche::ANNULEE) return;
        // The login comes from the dialog because it may have been edited there; the old one would
        // no longer find the row. With no record to give back, the search is made with an empty
        // login.
        relire(fiche.get_result() ? fiche.get_result()->texte("login") : "");
        if (issue == IssueFiche::CREEE) roles_->SetFocus();  // what he lacks now
    }

    void supprimer() {
        if (!confirmer_suppression_utilisateur(this, utilisateur_)) return;
        try {
            BaseModel utilisateur(db_, UTILISATEURS, utilisateur_);
            fiches::supprimer(utilisateur);  // another station may have been quicker
        } catch (...) {
            return refus::montrer(this, refus::SUPPRESSION, utilisateur_.texte("login"));
        }
        relire("");
    }

    void basculer(const char* colonne) {
        if (!enregistrer()) return;
        BaseModel utilisateur(db_, UTILISATEURS, utilisateur_);
        // Only this column is written, so the rest of the row, perhaps outdated here, doesn't
        // overwrite what others have saved.
        if (!fiches::enregistrer_colonnes(utilisateur.mettre(colonne, utilisateur_.vrai(colonne) ? 0 : 1), {colonne}))
            ui::messageBox(utilisateur.errors().begin()->second, "Gestion des accès", wxOK | wxICON_WARNING, this);
        // Done whether or not the write was accepted, so that the row and the button labels show
        // the stored state.
        relire(utilisateur_.texte("login"));
    }

    VirtualListCtrl* liste_;
    std::vector<ui::Button*> actes_;  // on the selected account
    ui::Button *activer_, *bloquer_, *enregistrer_;
    ui::StaticText* conseil_;
    ui::CheckListBox* roles_;

    // True from the first selection event until the queued choisir() starts.
    bool choix_en_vue_ = false;
    Row utilisateur_;                      // the selected one
    std::vector<modeles::Choix> offerts_;  // the roles, in the order of the boxes
    std::set<std::int64_t> tenus_;         // those he has
};

}  // namespace

// The parent window owns the page and destroys it.
OngletAcces* onglet_utilisateurs(wxWindow* parent, AccesEnCours& en_cours) {
    return new OngletUtilisateurs(parent, en_cours);
}

// The roles, and the form of the one selected.

#include "modules/modeles.h"
#include "services/droits/fiches.h"
#include "ui/droits/onglet_acces.h"
#include "ui/outils/fiche_changee.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/page_toolbar.h"
#include "ui/outils/refus.h"
#include "ui/outils/virtual_list_ctrl.h"

using ui::C;

namespace {

// role_ is the record behind the form and lue_ is what the widgets gave back just after they were
// filled. The form counts as changed when saisie() differs from lue_, so whatever refills the
// fields has to renew both together, which montrer() does.
class OngletRoles : public OngletAcces {
public:
    // Nothing is read from the database here: the list stays empty until entrer() runs. The list
    // and the form share the width 4 to 3.
    OngletRoles(wxWindow* parent, AccesEnCours& en_cours) : OngletAcces(parent, en_cours) {
        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        rangee->Add(roles(), 4, wxEXPAND | wxLEFT | wxRIGHT, FromDIP(ui::ECART));
        auto* trait = new ui::Panel(this, wxID_ANY, wxDefaultPosition, wxSize(1, -1));
        trait->SetBackgroundColour(C::BORDER);
        rangee->Add(trait, 0, wxEXPAND);
        rangee->Add(formulaire(), 3, wxEXPAND | wxALL, FromDIP(12));
        SetSizer(rangee);
    }

    // montrer() keeps the id in en_cours_, which the caller supplied, so coming back reads
    // everything again and finds the same role. An id that is gone leaves the form empty.
    void entrer() override { relire(en_cours_.role); }

    // True means that the caller may leave the role: nothing had changed, the changes were
    // written, or they were given up and the form was filled again from role_. False means that
    // the writing failed and the input is still in the form.
    bool enregistrer() override {
        if (saisie() == lue_) return true;
        if (proposer_d_enregistrer(tr("Ce rôle a été modifié. Enregistrer les modifications ?"))) return ecrire_role();
        montrer(role_);
        return true;
    }

private:
    wxSizer* roles() {
        auto* barre = new PageToolBar(this);
        barre->add_button(
            "Nouveau",
            [this] {
                // Pending input has to be settled first, because montrer({}) replaces both role_
                // and the fields.
                if (!enregistrer()) return;
                liste_->deselectionner();
                montrer({});
                code_->ctrl()->SetFocus();
            },
            ui::Habit::PRIMAIRE);
        supprimer_ = barre->add_button("Supprimer", [this] { supprimer(); }, ui::Habit::DANGER, "");
        barre->done();
        liste_ = new VirtualListCtrl(this, {{{"Code", "code", 110},
                                             {"Libellé", "libelle", 180},
                                             {"Admin", "est_administrateur", 60, cellule::oui_non},
                                             {"Actif", "est_actif", 55, cellule::oui_non}}});
        // choisir() may open a message box and move the selection back, so it waits until the list
        // has finished with its own event.
        liste_->Bind(wxEVT_LIST_ITEM_SELECTED, [this](wxListEvent&) { CallAfter([this] { choisir(); }); });
        // Only the button follows a row that is left without another being taken; the form keeps
        // its role.
        liste_->Bind(wxEVT_LIST_ITEM_DESELECTED, [this](wxListEvent&) { supprimer_->Enable(liste_->selection() >= 0); });
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(barre, 0, wxEXPAND);
        pile->Add(new ui::Divider(this), 0, wxEXPAND);
        pile->Add(liste_, 1, wxEXPAND);
        return pile;
    }

    wxSizer* formulaire() {
        code_ = new FormField(this, "Code", {.obligatoire = true, .indice = "Ex : VENDEUR"});
        libelle_ = new FormField(this, "Libellé", {.obligatoire = true, .indice = "Ex : Vendeur en boutique"});
        description_ = new FormField(this, "Description", {.multiligne = true});
        description_->ctrl()->SetMinSize(FromDIP(wxSize(-1, 50)));  // two lines: the button stays in sight on small screens
        administrateur_ = check_field(this, "Administrateur (accès total)");
        actif_ = check_field(this, "Actif");
        auto* coches = new wxBoxSizer(wxHORIZONTAL);
        coches->Add(administrateur_, 0, wxRIGHT, FromDIP(ui::MARGE));
        coches->Add(actif_);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(new ui::StaticText(this, "Détail du rôle", ui::bold(11), C::ACCENT), 0, wxBOTTOM, FromDIP(ui::ECART));
        for (wxWindow* champ : std::initializer_list<wxWindow*>{code_, libelle_, description_}) pile->Add(champ, 0, wxEXPAND);
        pile->Add(coches, 0, wxBOTTOM, FromDIP(ui::ECART));
        pile->Add(new ui::Button(this, "✓  Enregistrer", {.action = [this] { ecrire_role(); }, .habit = ui::Habit::PRIMAIRE}), 0,
                  wxTOP, FromDIP(ui::ECART));
        return pile;
    }

    /// Reads the roles again and shows one in the form.
    void relire(std::int64_t choisi) {
        roles_ = db_.fetch_all("SELECT * FROM roles ORDER BY " + db_.ordre_expr("roles", "libelle"));
        liste_->set_data(roles_);
        const Row* role = selectionner(choisi);
        montrer(role ? *role : Row());
    }

    const Row* selectionner(std::int64_t id) {
        // The list was given roles_ in this same order, so a position in the vector is also a row
        // number. The pointer returned points into roles_ and holds only until relire() fills it
        // again.
        const auto place = std::ranges::find(roles_, id, [](const Row& r) { return r.entier("id"); });
        if (place == roles_.end()) return liste_->deselectionner(), nullptr;
        liste_->selectionner(place - roles_.begin());
        return &*place;
    }

    void choisir() {
        const Row* choisi = liste_->get_selected();
        // Selecting a row from code can raise the same event as a click. The role is then already
        // in the form, and stopping here keeps it from being filled again.
        if (!choisi || (*choisi)["id"] == role_["id"]) return;
        // A copy, because enregistrer() can end in relire(), which replaces the rows that choisi
        // points into.
        const Row role = *choisi;
        if (!enregistrer()) return (void)selectionner(role_.entier("id"));  // the form keeps what could not be saved
        montrer(role);
        // Saving moves the selection back to the role just written. If role 3 was changed and row
        // 7 clicked, relire(3) selects 3, then montrer() shows 7 and this line selects 7 again.
        selectionner(role.entier("id"));
    }

    // An empty row stands for a new role: the fields are blank, "Actif" is ticked and there is
    // nothing to delete. en_cours_.role then keeps its former value.
    void montrer(const Row& role) {
        role_ = role;
        if (!role.empty()) en_cours_.role = role.entier("id");
        for (auto [champ, colonne] : champs()) champ->mettre(role.texte(colonne)), champ->clear_error();
        administrateur_->SetValue(role.vrai("est_administrateur"));
        actif_->SetValue(role.empty() || role.vrai("est_actif"));
        supprimer_->Enable(!role.empty());
        // Comes last and reads the widgets rather than the record, so that a value which a widget
        // gives back in another form doesn't pass for a change by the user.
        lue_ = saisie();
    }

    // Filling, reading and showing errors all go through this list, so a text field added here is
    // handled by the three of them. The check boxes are treated apart.
    std::vector<std::pair<FormField*, const char*>> champs() const {
        return {{code_, "code"}, {libelle_, "libelle"}, {description_, "description"}};
    }
    Row saisie() const {
        Row saisie;
        for (auto [champ, colonne] : champs()) saisie.mettre(colonne, champ->valeur());
        return saisie.mettre("est_administrateur", administrateur_->GetValue() ? 1 : 0)
            .mettre("est_actif", actif_->GetValue() ? 1 : 0);
    }

    bool ecrire_role() {
        // The input is laid over a copy of role_, which keeps the key and the columns that the
        // form doesn't show.
        BaseModel role(db_, ROLES, Row(role_).mettre(saisie()));
        bool ecrit = false;
        // tenter() gives false when the write failed as a whole. A write that merely refused some
        // values gets past it with ecrit still false, and the loop below puts each message under
        // its field.
        if (!tenter("{erreur}", [&] { ecrit = role.est_nouveau() ? fiches::enregistrer(role) : ecrire_a_plusieurs(role); }))
            return false;
        for (auto [champ, colonne] : champs()) {
            const auto erreur = role.errors().find(colonne);
            erreur == role.errors().end() ? champ->clear_error() : champ->set_error(erreur->second);
        }
        // The key comes from the record and not from role_, which is still empty after a creation.
        // Reading again also resets lue_, so the form no longer counts as changed.
        if (ecrit) relire(role.cle().entier());
        return ecrit;
    }

    /// Another station may have written the same fields.
    bool ecrire_a_plusieurs(BaseModel& role) {
        // Only the columns that the user changed are written, so what another station wrote in the
        // others stays. If he changed just the label, changees holds "libelle" and lues its value
        // in role_, as it was read.
        std::vector<std::string> changees;
        Row lues;
        for (const auto& [colonne, valeur] : saisie())
            if (valeur != lue_[colonne]) changees.emplace_back(colonne), lues.mettre(colonne, role_[colonne]);
        // Each turn states the values expected in the database and tries to write. A conflict
        // leads to a question, and a yes to another turn; with no changed column there is nothing
        // to write and the answer is true.
        while (!changees.empty()) try {
                role.attendre(lues);
                return fiches::enregistrer_colonnes(role, changees);
            } catch (const FicheChangee& changee) {
                const auto titre = [](const std::string& colonne) { return ROLES.titre(colonne); };
                if (!fiche_changee::remplacer(this, db_, ROLES, changee.siennes, titre)) break;  // theirs are shown
                // Their values become the expected ones, so the next turn goes through unless
                // somebody has written yet again.
                lues.mettre(changee.siennes);
            }
        return true;
    }

    // Works on role_ as it was read and asks nothing about unsaved input, which disappears with
    // the role.
    void supprimer() {
        BaseModel role(db_, ROLES, role_);
        if (ui::messageBox(tr("Supprimer le rôle « {label} » ?\n\nToutes les permissions associées seront supprimées.",
                              {{"label", role.display_label()}}),
                           "Confirmer", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
            return;
        try {
            fiches::supprimer(role);  // another station may have been quicker
        } catch (...) {
            return refus::montrer(this, refus::SUPPRESSION, role.display_label());
        }
        // The form ends up empty, ready for a new role, unless a role has the id 0.
        relire(0);
    }

    VirtualListCtrl* liste_;
    ui::Button* supprimer_;
    FormField *code_, *libelle_, *description_;
    ui::CheckBox *administrateur_, *actif_;
    std::vector<Row> roles_;
    Row role_;  // in the form; empty for a new one
    Row lue_;   // what the form showed at first
};

}  // namespace

// The parent window destroys the page, as with any wxWidgets child, so the caller must not delete
// it.
OngletAcces* onglet_roles(wxWindow* parent, AccesEnCours& en_cours) {
    return new OngletRoles(parent, en_cours);
}

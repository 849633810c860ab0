// What a role may do, and what it keeps of that over the network: both choose a role, then a group of resources.

#include "modules/modeles.h"
#include "services/droits/acces.h"
#include "services/droits/ressources.h"
#include "ui/droits/grilles_droits.h"
#include "ui/droits/onglet_acces.h"
#include "ui/outils/onglets.h"
#include "ui/outils/page_toolbar.h"

using ressources::Groupe;

namespace {

// The words that differ from one tab to the other. tenter() puts the reason in place of {erreur}
// in `echec`.
struct Textes {
    const char* titre;
    const char* bouton;
    const char* aide;
    const char* administrateur;  // why there is nothing to tick for such a role
    const char* fait;
    const char* echec;
};

// Shared course of both tabs: entrer() loads roles and groups, montrer_role() then
// montrer_groupe() fill the grid, and the virtual methods say how rights are read, compared and
// written. `role_` and `groupe_` name what is on screen; when the user picks another, they change
// only after the old one has been dealt with, so a write in between still goes to the old role.
template <class Grille>
class OngletParRole : public OngletAcces {
public:
    void entrer() final {
        roles_ = db_.fetch_all("SELECT * FROM roles ORDER BY " + db_.ordre_expr("roles", "libelle"));
        // Without roles the groups are left out too, so the bar and the grid stay empty.
        groupes_ = roles_.empty() ? std::vector<Groupe>() : groupes();
        ui::Entrees libelles;
        for (const Row& role : roles_) libelles.push_back(role.texte("libelle", role.texte("code")));
        choix_->remplir(libelles);
        std::vector<ui::VerticalTabBar::Onglet> onglets;
        for (const Groupe& groupe : groupes_) onglets.push_back({groupe.libelle});
        barre_->set_items(onglets);

        // Keeps the role of the shared state if it still exists, else takes the first that is not
        // an administrator, else the first of the list.
        auto en_main = std::ranges::find(roles_, en_cours_.role, [](const Row& r) { return r.entier("id"); });
        // An administrator has nothing to tick.
        if (en_main == roles_.end())
            en_main = std::ranges::find_if(roles_, [](const Row& r) { return !r.vrai("est_administrateur"); });
        montrer_role(en_main == roles_.end() ? 0 : static_cast<int>(en_main - roles_.begin()));
    }

    bool enregistrer() final {
        return !modifie() || tenter(textes_.echec, [this] { ecrire_droits(); });
    }

protected:
    // Widgets are only built here; entrer() fills them, since the virtual methods of the derived
    // class cannot be reached while this constructor runs.
    OngletParRole(wxWindow* parent, AccesEnCours& en_cours, const Textes& textes)
        : OngletAcces(parent, en_cours),
          textes_(textes),
          grille_(new Grille(this)) {
        auto* bande = new PageToolBar(this);
        bande->add_label("Rôle :")->SetFont(ui::bold(10));
        choix_ = bande->add_choice({}, [this] { changer_de_role(); }, 260);
        bande->add_stretch();
        bande->add_button(textes.bouton, [this] { enregistrer_et_dire(); }, ui::Habit::PRIMAIRE, "");
        bande->done();
        barre_ = new ui::VerticalTabBar(this, {});
        barre_->on_change([this](int i) { changer_de_groupe(i); });

        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        rangee->Add(barre_, 0, wxEXPAND);
        rangee->Add(grille_, 1, wxEXPAND);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(bande, 0, wxEXPAND | wxLEFT | wxRIGHT, FromDIP(ui::ECART));
        pile->Add(aide_ = paragraphe(textes.aide), 0, wxLEFT | wxRIGHT, FromDIP(ui::MARGE));
        pile->AddSpacer(FromDIP(ui::ECART));
        pile->Add(new ui::Divider(this), 0, wxEXPAND);
        pile->Add(rangee, 1, wxEXPAND);
        SetSizer(pile);
    }

    /// The role on screen, and the resources of the group on screen.
    Row role() const { return roles_.empty() ? Row() : roles_[role_]; }
    bool pour_administrateur() const { return role().vrai("est_administrateur"); }

    virtual std::vector<Groupe> groupes() { return ressources::a_accorder(db_); }
    // PermGrid reads its own rights for each group, so only the network tab overrides this.
    virtual void lire_droits() {}
    virtual void montrer_droits(const std::vector<Row>& ressources) = 0;
    virtual bool modifie() = 0;
    virtual void ecrire_droits() = 0;
    /// Before another group takes the place of this one. False when it has to stay.
    virtual bool quitter_groupe() = 0;

    const Textes textes_;
    Grille* const grille_;

private:
    void montrer_role(int i) {
        // `role_` is set before all else, as role() and the virtual methods read it. lire_droits()
        // must come before montrer_groupe(), which shows what it has read.
        choix_->SetSelection(role_ = i);
        en_cours_.role = role().entier("id");
        aide_->SetLabel(pour_administrateur() ? textes_.administrateur : textes_.aide);
        // The two help texts may differ in height.
        Layout();
        lire_droits();
        montrer_groupe(groupe_);
    }

    void montrer_groupe(int i) {
        // Without groups the upper bound would be -1, below the lower one, which std::clamp does
        // not allow; max() makes it 0. With three groups, 5 becomes 2.
        groupe_ = std::clamp(i, 0, std::max(0, static_cast<int>(groupes_.size()) - 1));
        barre_->set_active(groupe_);
        montrer_droits(groupes_.empty() ? std::vector<Row>() : groupes_[groupe_].ressources);
    }

    // The list already shows the new role while `role_` is still the old one: the write goes to
    // the old role, and a failure puts the list back on it.
    void changer_de_role() { enregistrer() ? montrer_role(choix_->GetSelection()) : choix_->SetSelection(role_); }

    void changer_de_groupe(int i) { quitter_groupe() ? montrer_groupe(i) : barre_->set_active(groupe_); }

    void enregistrer_et_dire() {
        // modifie() is asked first because enregistrer() returns true also when there was nothing
        // to write.
        if (!modifie()) return dire("Aucune modification à enregistrer.", textes_.titre);
        if (!enregistrer()) return;
        montrer_role(role_);  // with what another station has ticked meanwhile
        dire(textes_.fait);
    }

    ui::Choice* choix_;
    ui::VerticalTabBar* barre_;
    ui::StaticText* aide_;
    std::vector<Row> roles_;
    std::vector<Groupe> groupes_;
    int role_ = 0, groupe_ = 0;
};

// The grid holds one group at a time, so its ticks must be written before another group takes its
// place; a failed write keeps the group on screen.
class OngletPermissions : public OngletParRole<PermGrid> {
public:
    OngletPermissions(wxWindow* parent, AccesEnCours& en_cours)
        : OngletParRole(parent, en_cours,
                        {a_traduire("Permissions"), a_traduire("✓  Enregistrer les permissions"),
                         a_traduire("Les modifications sont enregistrées automatiquement au changement de groupe ou de rôle."),
                         a_traduire("Rôle administrateur : il a tous les droits, il n'y a rien à cocher."),
                         a_traduire("Permissions enregistrées."),
                         a_traduire("Les permissions n'ont pas pu être enregistrées :\n\n{erreur}")}) {}

private:
    void montrer_droits(const std::vector<Row>& ressources) override { grille_->load(db_, role(), ressources); }
    bool modifie() override { return grille_->modifie(); }
    void ecrire_droits() override { grille_->save(db_); }
    bool quitter_groupe() override { return enregistrer(); }
};

// Withdrawals of all groups stay in memory for the role: leaving a group only gathers its ticks,
// and one write covers them all.
class OngletReseau : public OngletParRole<CanalGrid> {
public:
    OngletReseau(wxWindow* parent, AccesEnCours& en_cours)
        : OngletParRole(
              parent, en_cours,
              {a_traduire("Accès réseau"), a_traduire("✓  Enregistrer"),
               a_traduire("Ce que le rôle garde quand l'utilisateur se connecte depuis le réseau local ou à distance : Vernalis "
                          "Mobile par la passerelle, ou un poste branché sur un serveur de base. Décochez pour retirer un droit "
                          "sur ce canal ; une case grisée est un droit que le rôle n'a pas. Sur le poste serveur lui-même, le "
                          "rôle garde tous ses droits."),
               a_traduire("Rôle administrateur : il garde tous ses droits, d'où qu'il se connecte."),
               a_traduire("Accès réseau enregistrés."), a_traduire("Le plafond n'a pas pu être enregistré :\n\n{erreur}")}) {}

private:
    std::vector<Groupe> groupes() override {
        auto groupes = ressources::a_accorder(db_);
        for (Groupe& groupe : groupes)
            std::erase_if(groupe.ressources, [](const Row& r) { return !canaux::est_plafonnable(r.texte("table_name")); });
        // A group emptied by the filter above would leave an entry in the bar without rows.
        std::erase_if(groupes, [](const Groupe& groupe) { return groupe.ressources.empty(); });
        return groupes;
    }
    void lire_droits() override {
        permises_ = droits_model::permissions_du_role(db_, role().entier("id"));
        retraits_ = lus_ = canaux::retraits_du_role(db_, role().entier("id"));
    }
    void montrer_droits(const std::vector<Row>& ressources) override {
        grille_->load(ressources, permises_, retraits_, pour_administrateur());
    }
    bool quitter_groupe() override {
        // Done before the grid is refilled, which would lose the ticks.
        grille_->collecter(retraits_);
        return true;
    }
    bool modifie() override {
        // The grid does not touch `retraits_` by itself, so its ticks are gathered before the
        // comparison. ecrire_droits() relies on this: enregistrer() calls modifie() first.
        grille_->collecter(retraits_);
        return retraits_ != lus_;
    }
    void ecrire_droits() override {
        acces::definir_retraits(db_, role().entier("id"), retraits_, lus_);
        // Not reached if the write throws, so the changes stay pending.
        lus_ = retraits_;
    }

    std::map<std::int64_t, Permissions> permises_;
    CanalGrid::Retraits retraits_, lus_;  // of the role, in all groups: as ticked, and as stored
};

}  // namespace

OngletAcces* onglet_permissions(wxWindow* parent, AccesEnCours& en_cours) {
    return new OngletPermissions(parent, en_cours);
}

OngletAcces* onglet_reseau(wxWindow* parent, AccesEnCours& en_cours) {
    return new OngletReseau(parent, en_cours);
}

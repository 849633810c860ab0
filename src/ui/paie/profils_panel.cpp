// The roles that employees hold in the business, among the parameters.

#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/fiche_dialog.h"
#include "utils/langues.h"

using namespace fiche;

// Defines the form, the list and the panel of employee profiles, and registers the panel as a tab.
// Profiles flagged est_systeme can't be deleted; the form and the panel each check this flag
// themselves, so a change to the rule must be made in both. The number of employees per profile is
// added to the loaded rows by compter_porteurs, which the list names as its completer.
static const FicheDef FICHE_PROFIL = {
    .modele = PROFILS,
    .nouveau = "Nouveau profil",
    .existant = "Modifier le profil",
    .help_id = "rubriques-paie",
    .champs = {{"code", fige, sur(6), indice("ex : COMMERCIAL")},
               {"libelle", sur(6), indice("ex : Commercial")},
               {"description", indice("À quoi correspond ce rôle dans l'activité")},
               {"ordre_affichage", sur(6), indice("ex : 10")},
               {"est_actif", sur(6), initial(1)},
               {"", "systeme", propre, sur(12)}},
};

class FicheProfil : public FicheDialog {
public:
    FicheProfil(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
        : FicheDialog(parent, db, FICHE_PROFIL, cle, std::move(parcours)) {}

protected:
    // Reads the flag from the record, and also decides in fiche_changee whether the notice is
    // visible.
    bool supprimable() const override { return !fiche()["est_systeme"].vrai(); }
    // FICHE_PROFIL has a single field marked propre, so the definition passed in is not looked at.
    // A second one would have to be told apart here, or it would get the same notice and overwrite
    // notice_.
    wxWindow* creer_widget(const ChampDef&, wxWindow* parent) override {
        notice_ =
            new ui::StaticText(parent,
                               "Profil système : le code ne peut pas être modifié, et le profil ne peut pas être supprimé — il "
                               "est utilisé par les écrans de saisie.",
                               ui::font(9), ui::C::TEXT2);
        notice_->Wrap(FromDIP(480));
        return notice_;
    }
    // The notice must have been created by then, as the pointer is used without a test. It is
    // hidden, not removed, so that moving from a system profile to another one can toggle it.
    void fiche_changee() override { notice_->Show(!supprimable()); }
    bool confirmer_suppression() override {
        // The holders are counted when the question is asked, not taken from the list, whose
        // figure may be older. With 3 holders a paragraph on their losing the profile comes before
        // the final warning; with 0 it is left out.
        const auto n = db().table("employes_profils").where("profil_code", "=", fiche()["code"]).count();
        std::string question = tr("Supprimer le profil « {libelle} » ?", {{"libelle", fiche().display_label()}}) + "\n\n";
        if (n > 0) question += tr("Il est porté par {n} employé(s) : le profil leur sera retiré.", {{"n", n}}) + "\n\n";
        return ui::messageBox(question + tr("Cette action est irréversible."), "Confirmer la suppression",
                              wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
    }

private:
    ui::StaticText* notice_ = nullptr;
};

// One grouped query serves the whole list instead of one per row. A profile without holders has no
// row in the result, and operator[] then creates a 0 for it, so its cell shows 0 and not a blank.
static void compter_porteurs(DatabaseWorker& db, std::vector<Row>& lignes) {
    std::map<std::string, std::int64_t> porteurs;
    for (const Row& r : db.fetch_all("SELECT profil_code, COUNT(*) AS n FROM employes_profils GROUP BY profil_code"))
        porteurs[r.texte("profil_code")] = r.entier("n");
    for (Row& ligne : lignes) ligne.mettre("employes", porteurs[ligne.texte("code")]);
}

// The "employes" column displays the key that compter_porteurs writes into each row, so the two
// names must match.
static const ListeDef LISTE_PROFILS = {
    .modele = PROFILS,
    .titre = "Profils",
    .fiche = ouvrir_fiche<FicheProfil>(),
    .colonnes =
        {{"code", 140},
         {"libelle", 180},
         {"description", 320},
         {"Employés", "employes", 90, {[](const Row& r, std::string_view c) { return r.texte(c); }, Alignement::DROITE}},
         {"Ordre", "ordre_affichage", 70, {[](const Row& r, std::string_view c) { return r.texte(c); }, Alignement::DROITE}},
         {"Actif", "est_actif", 70, cellule::oui_non}},
    .completer = compter_porteurs,
};

class ProfilPanel : public BaseCrudPanel {
public:
    // construire is called here and not left to the base constructor: while the base is being
    // constructed, virtual calls do not reach the overrides of this class.
    ProfilPanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE_PROFILS) { construire(); }

    // Tells the user why a system profile stays and what to do instead. With no row chosen, or an
    // ordinary profile, the base class handles the request.
    void on_delete() override {
        const Row* profil = choisie();
        if (profil && profil->vrai("est_systeme"))
            ui::messageBox(tr("« {libelle} » est un profil système : il est utilisé par les écrans de saisie et ne peut pas être "
                              "supprimé.\n\nPour le retirer de la circulation, décochez « Profil actif ».",
                              {{"libelle", (*profil)["libelle"]}}),
                           "Suppression impossible", wxOK | wxICON_INFORMATION, this);
        else
            BaseCrudPanel::on_delete();
    }

protected:
    wxWindow* creer_bandeau() override {
        auto* bandeau = new ui::Panel(this);
        auto* aide = new ui::StaticText(
            bandeau,
            "Rôles tenus par les employés dans l'activité. Ils se cochent sur la fiche employé (onglet « Profils ») et "
            "n'accordent "
            "aucun droit d'accès : ils restreignent les listes de choix, comme le sélecteur « Commercial » des pièces de vente.",
            ui::font(9), ui::C::TEXT2);
        aide->suivre_sa_largeur();
        auto* marge = new wxBoxSizer(wxVERTICAL);
        marge->Add(aide, 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
        bandeau->SetSizer(marge);
        return bandeau;
    }
    // Refuses only DELETE on a system profile. Other permissions, and calls without a row, get the
    // answer of the base class, so this override can withdraw a right but not grant one.
    bool peut(Permission permission, const Row* fiche) const override {
        return !(permission == Permission("DELETE") && fiche && fiche->vrai("est_systeme")) &&
               BaseCrudPanel::peut(permission, fiche);
    }
};

static const ecrans::Onglet ONGLET("Profils", fabrique<ProfilPanel>);

#pragma once
// The window of every record sheet. Most sheets are a table and nothing more (`fiche.h`); one with pages, buttons or
// rules of its own derives from this class, keeps the table for its fields, and overrides what differs:
//
//     class FicheFamille : public FicheDialog {
//     public:
//         FicheFamille(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {})
//             : FicheDialog(parent, db, FICHE_FAMILLE, cle, std::move(parcours)) {}
//     protected:
//         wxWindow* creer_page(std::string_view cle, wxWindow* parent) override;   // the page of its taxes
//         void ecrire_parts(BaseModel& famille) override;                          // their rows, with the record
//     };
//
//     FicheFamille(this, db, cle).montrer();
//
// A save writes the columns that the user changed, on a copy of the record, and the copy replaces it once written.
// Enter and Ctrl+S save, but the Enter of a scanner goes on to the next field. Alt+Left and Right walk through the records,
// Ctrl+Tab through the pages, and Escape leaves, after a question when something was typed.

#include "db/base_model.h"
#include "ui/outils/capacites.h"
#include "ui/outils/fenetres.h"
#include "ui/outils/fiche.h"
#include "ui/outils/fiche_grille.h"
#include "ui/outils/rafale.h"

#include <memory>

class wxSimplebook;
class ChampFiche;

namespace ui {
class Button;
class StaticText;
}  // namespace ui

class FicheDialog : public ui::Dialog, public AvecFiche {
public:
    /// A null `cle` stands for a new record.
    FicheDialog(wxWindow* parent, DatabaseWorker& db, const FicheDef& def, const Value& cle = {}, Parcours parcours = {});
    ~FicheDialog() override;

    /// Runs the sheet and says what became of its record.
    IssueFiche montrer();
    /// The record last saved; null when none was, or when it was deleted.
    const BaseModel* get_result() const;
    EnVue fiche_en_vue() const override {
        return {def_.modele.table, fiche_.est_nouveau() ? "" : fiche_.texte(def_.modele.code)};
    }

protected:
    DatabaseWorker& db() const { return db_; }
    /// The record shown, as last read or saved.
    const BaseModel& fiche() const { return fiche_; }
    ChampFiche& champ(std::string_view colonne);
    /// Brings a page forward, and marks one as locked; by its title.
    void montrer_page(std::string_view titre);
    void griser_page(std::string_view titre, bool grisee = true);
    /// A text that names this page by its number, "⑧", names it as this sheet does.
    std::string citer_page(std::string_view texte, std::string_view titre) const;

    // What a sheet may have of its own ------------------------------------------------------------------------

    /// A new sheet is called by its title, that of a stored record by its name; `details` stand beside it.
    virtual std::string titre() const;
    virtual std::string nom() const;
    virtual std::string details() const;
    /// First values of a new record beside those of the table: a proposed code.
    virtual void initialiser(Row& /*valeurs*/) {}
    /// The entries of a choice.
    virtual std::vector<modeles::Choix> choix(const ChampDef& def) const;
    /// The content of a page declared with a key, made when it is first shown.
    virtual wxWindow* creer_page(std::string_view cle, wxWindow* parent);
    /// The widget of a field declared `propre`, made before the sheet opens.
    virtual wxWindow* creer_widget(const ChampDef& def, wxWindow* parent);
    /// Such a widget is made with its page instead, when that is first shown: the sheet does without it until then.
    virtual bool attend_sa_page(const ChampDef& /*def*/) const { return false; }
    /// The fields of a page were made, when it was first needed: for what ties them to one another.
    virtual void page_garnie(std::string_view /*titre*/) {}
    /// What stands above the pages, whichever is shown: the one thing that one opens this record to know.
    virtual wxWindow* creer_bandeau() { return nullptr; }
    /// A button at the left of the foot.
    virtual wxWindow* creer_bouton() { return nullptr; }
    /// A record was shown in the fields: the sheet's own widgets follow.
    virtual void fiche_changee() {}
    /// Whether the sheet's own widgets hold something to save.
    virtual bool parts_modifiees() const { return false; }
    /// What is scanned where no text is typed goes to the barcode, on a sheet that has one.
    virtual void recevoir_code(const std::string& lu);
    /// Last word before a save, with what would be written: false stops it, after a message.
    virtual bool confirmer_enregistrement(const Row& /*saisies*/) { return true; }
    /// Once confirmed, what no field holds, and what the sheet puts right in them.
    virtual Row corrections() const { return {}; }
    /// Writes what goes with the record, just saved in the same block: an exception undoes both.
    virtual void ecrire_parts(BaseModel& /*fiche*/) {}
    /// The lines of this list, one of `FicheDef::lignes` where nothing tells lines apart, stay as another station has just
    /// written them: what shows them reads them again.
    virtual void relire_lignes(const ListeDeLignes& /*liste*/) { fiche_changee(); }
    /// Writes these columns, or a new record whole, with its parts; false when `errors` says why not. For a record that a
    /// service writes.
    virtual bool ecrire(BaseModel& fiche, const std::vector<std::string>& colonnes);
    /// The sheet stays once it is saved, for what follows.
    virtual bool reste_ouverte() const { return false; }
    /// Writes title and details again, after a choice that changes them.
    void presenter();
    void ecrire_details();
    /// Another act than its own has changed the record: what the user typed meanwhile stays.
    void relire();
    virtual bool confirmer_suppression();
    /// Whether the record itself no longer changes, whatever the rights.
    virtual bool figee() const { return false; }
    /// Whether it can be deleted at all; rights are asked beside.
    virtual bool supprimable() const { return true; }
    /// It is only read here: for that reason, or for want of the right.
    bool lecture_seule() const { return figee() || !modifiable(); }
    /// Asks what becomes of unsaved changes. False when the user stays on the record.
    bool quitter_fiche();
    /// Closes the sheet: another act than its own has changed the record.
    void terminer(IssueFiche issue);

private:
    struct Page;
    struct Champ;

    bool preparer();
    void construire();
    wxWindow* construire_entete();
    wxWindow* construire_corps();
    GrilleFiche::Place place(const ChampDef& def) const;
    void garnir(int page);
    void dimensionner();

    void commencer();
    void montrer(const Champ& champ) const;
    /// Who may only see it reads it here.
    bool modifiable() const;
    bool verrouille(const ChampDef& def) const;
    void aller(std::int64_t position, int sens);
    bool modifiee() const;
    bool enregistrer();
    bool ecrire_a_plusieurs(BaseModel& copie, const std::vector<std::string>& colonnes);
    bool remplacer_les_siennes(const Row& siennes);
    bool recreer();
    void montrer_erreurs(const Erreurs& erreurs);
    void supprimer();
    void valider();
    void fermer();
    void nommer_la_sortie();

    void choisir_page(int i);
    int page_nommee(std::string_view titre) const;
    bool ranger_scan(const Champ& champ, wxTextEntry& texte, const std::string& lu);
    std::vector<Champ>::iterator champ_scanne();
    void sur_touche(wxKeyEvent& e);

    DatabaseWorker& db_;
    const FicheDef& def_;
    BaseModel fiche_;
    LignesLues lignes_;
    std::optional<BaseModel> enregistree_;
    Row depart_;  // first values of a new record
    Parcours parcours_;
    IssueFiche issue_ = IssueFiche::ANNULEE;

    std::vector<Champ> champs_;
    std::vector<Page> pages_;
    wxWindow* onglets_ = nullptr;
    std::function<void(int)> activer_onglet_;
    std::function<void(int, bool)> griser_onglet_;
    wxSimplebook* livre_ = nullptr;
    ui::StaticText *titre_ = nullptr, *details_ = nullptr, *position_ = nullptr;
    wxWindow *enregistrer_ = nullptr, *supprimer_ = nullptr;
    ui::Button* annuler_ = nullptr;
    std::vector<wxWindow*> pas_;  // « ‹ › »
    ScanEgare scan_;
    Rafale rafale_;
};

/// A sheet of its own class, for the description of a list.
template <class Fiche>
OuvrirFiche ouvrir_fiche() {
    return [](wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours) {
        return Fiche(parent, db, cle, std::move(parcours)).montrer();
    };
}

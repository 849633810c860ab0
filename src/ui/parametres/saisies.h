#pragma once
// The fields of settings on one or several pages, whatever records they belong to:
//
//     Saisies saisies(db);
//     MiseEnPage page(zone, pile, saisies);
//     page.section("Identité");
//     page.rangee({"raison_sociale", "nom_court"});
//     …
//     if (!saisies.enregistrer("parametres_societe")) …
//
// Only what the user changed is written: two tabs, or two stations, never undo each other's work.

#include "services/parametres/reglages_service.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/widgets.h"
#include "ui/parametres/reglages.h"

#include <list>

class Saisies {
public:
    explicit Saisies(DatabaseWorker& db) : db_(db) {}
    DatabaseWorker& db() const { return db_; }

    /// The field of a column of `reglages.h`, under another label when one is given.
    ChampFiche& creer(wxWindow* parent, std::string_view colonne, const char* libelle = nullptr);
    /// The field of any other record. What it holds at first is shown, and saved with the rest.
    ChampFiche& creer(wxWindow* parent, BaseModel& fiche, const ChampDef& champ);
    /// A record whose fields follow; it lives as long as this.
    BaseModel& ajouter(BaseModel fiche);
    /// Runs `garnir`, which makes a page of fields. When it throws, those that it made already are gone, and it may run again.
    void ensemble(const std::function<void()>& garnir);

    /// The settings themselves, as last read.
    BaseModel& societe() { return fiche(Reglage::SOCIETE); }
    BaseModel& options() { return fiche(Reglage::OPTIONS); }

    ChampFiche& champ(std::string_view colonne) const;
    /// What a setting is worth on the screen.
    Value valeur(std::string_view colonne) const;
    /// The label of the entry that a choice shows, in French.
    std::string entree(std::string_view colonne) const;
    /// Keeps a field from being changed, for as long as it makes no sense.
    void activer(std::string_view colonne, bool actif) const;

    bool modifiees() const;
    /// Reads all records again and shows them.
    void recharger();

    /// What the user changed. Marks the fields that can't be read; nothing then.
    std::optional<std::vector<reglages_service::Ecriture>> lire();
    /// Marks the fields whose values were refused.
    void montrer_refus(const std::vector<reglages_service::Ecriture>& ecritures);
    /// The first of those that either of them marked; null when there is none.
    ChampFiche* refuse() const { return refuse_; }

private:
    struct Champ {
        BaseModel* fiche;
        std::unique_ptr<ChampFiche> saisie;
        const Reglage* reglage;  // null for the field of another record
        std::vector<modeles::Choix> choix;
    };
    BaseModel& fiche(Reglage::Fiche laquelle);
    std::vector<modeles::Choix> choix(const BaseModel& fiche, const ChampDef& def);
    ChampFiche& poser(wxWindow* parent, BaseModel& fiche, const ChampDef& def, const Reglage* reglage);
    static void remplir(const Champ& champ);
    static fiche::Lecture lire(const Champ& champ);

    DatabaseWorker& db_;
    std::list<BaseModel> fiches_;
    BaseModel *societe_ = nullptr, *options_ = nullptr;
    std::vector<Champ> champs_;
    ChampFiche* refuse_ = nullptr;
    std::map<std::string, std::vector<modeles::Choix>> listes_;  // the rows of a table are read once
};

/// Sets fields out in a column, from top to bottom.
class MiseEnPage {
public:
    MiseEnPage(wxWindow* page, wxSizer* pile, Saisies& saisies) : page_(page), pile_(pile), saisies_(saisies) {}

    struct Cellule {
        Cellule(const char* colonne, const char* libelle = nullptr, int parts = 1)
            : colonne(colonne),
              libelle(libelle),
              parts(parts) {}
        Cellule(wxWindow* widget, int parts = 1) : widget(widget), parts(parts) {}
        const char *colonne = nullptr, *libelle = nullptr;
        wxWindow* widget = nullptr;
        int parts;
    };

    void section(std::string_view titre);
    ui::StaticText* legende(std::string_view texte, std::string_view bulle = {}, int pli = 330);
    /// Side by side.
    void rangee(const std::vector<Cellule>& cellules);
    /// The statuses that new documents of these types start with: {{"MVT_ENTREE", "Entrée stock"}, …}.
    void statuts(const std::vector<std::pair<const char*, const char*>>& types, std::size_t par_rangee,
                 const EntreesDef& entrees = {{"BROUILLON", "Brouillon"}, {"SAISI", "Saisi"}});
    void poser(wxWindow* widget, int retrait = 0);
    std::vector<MiseEnPage> colonnes(int nombre = 2);

    wxWindow* page() const { return page_; }
    wxSizer* pile() const { return pile_; }

private:
    wxWindow* page_;
    wxSizer* pile_;
    Saisies& saisies_;
    bool sous_une_case_ = false;
};

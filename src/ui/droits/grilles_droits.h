#pragma once
// The grids where an administrator ticks rights: things in rows, what may be done with them in columns. "Tout" ticks a
// whole row, or a whole column. They write only when their owner asks.

#include "db/base_model.h"
#include "modules/droits_model.h"
#include "services/droits/canaux.h"
#include "ui/outils/widgets.h"

class GrilleCoches : public ui::Grid {
public:
    /// Whether a box stands otherwise than it is stored.
    bool modifie() const { return cases_ != lues_; }

protected:
    struct Case {
        bool cochee = false;
        bool libre = true;   // greyed otherwise: nothing to decide there
        bool existe = true;  // no box otherwise
        friend bool operator==(const Case&, const Case&) = default;
    };
    struct Colonne {
        std::string titre;
        std::string groupe = {};  // written once above the columns that share it
    };
    struct Forme {
        int largeur_colonne;
        int largeur_libelles;      // of the rows
        bool tout_en_haut = true;  // a first row "Tout"
    };

    GrilleCoches(wxWindow* parent, std::vector<Colonne> colonnes, Forme forme);
    template <class Codes>
    static std::vector<Colonne> une_par(const Codes& codes) {
        std::vector<Colonne> colonnes;
        for (const auto code : codes) colonnes.push_back({code.libelle()});
        return colonnes;
    }
    void remplir(const std::vector<std::string>& lignes, const std::function<Case(int ligne, int colonne)>& lire);

    const Case& en(int ligne, int colonne) const { return cases_[indice(ligne, colonne)]; }
    const Case& lue(int ligne, int colonne) const { return lues_[indice(ligne, colonne)]; }
    bool ligne_modifiee(int ligne) const;
    /// What was shown is now what is stored.
    void enregistree() { lues_ = cases_; }

private:
    class Coche;
    int colonnes() const { return static_cast<int>(colonnes_.size()); }
    int lignes() const { return static_cast<int>(cases_.size()) / colonnes(); }
    std::size_t indice(int ligne, int colonne) const { return static_cast<std::size_t>(ligne * colonnes() + colonne); }
    int tete() const { return forme_.tout_en_haut && !cases_.empty(); }
    template <class Fonction>
    void pour_chacune(int rangee, int colonne, const Fonction& fonction);
    std::optional<Case> montree(int rangee, int colonne);
    void basculer(int rangee, int colonne);
    void ajuster_colonnes();
    void DrawColLabel(wxDC& dc, int colonne) override;

    const std::vector<Colonne> colonnes_;
    const Forme forme_;
    std::vector<Case> cases_, lues_;  // row by row
    std::vector<std::string> libelles_;
};

/// What a role may do with the resources of a group.
class PermGrid : public GrilleCoches {
public:
    explicit PermGrid(wxWindow* parent);
    /// An administrator may do everything: there is nothing to tick.
    void load(DatabaseWorker& db, const Row& role, const std::vector<Row>& ressources);
    /// Writes the rows that changed, all of them or none.
    void save(DatabaseWorker& db);

private:
    std::optional<Permission> permission(int ligne, int colonne) const;

    std::int64_t role_id_ = 0;
    std::vector<std::int64_t> ressources_;
    std::vector<bool> actes_;  // for each of them
};

/// What a user may do in each depot. Nothing ticked leaves him free everywhere.
class DepotDroitsGrid : public GrilleCoches {
public:
    DepotDroitsGrid(wxWindow* parent, DatabaseWorker& db);
    /// Zero for a user who is still to be created.
    void load(DatabaseWorker& db, std::int64_t utilisateur_id);
    /// Part of the save of a user: the grid stays as modified.
    void save(DatabaseWorker& db, std::int64_t utilisateur_id) const;

private:
    std::vector<modeles::Choix> depots_;
};

/// What a role keeps of its rights when its users connect from the local network, and from outside.
class CanalGrid : public GrilleCoches {
public:
    using Retraits = std::map<Canal, canaux::Retraits>;

    explicit CanalGrid(wxWindow* parent);
    /// `permis` are the permissions of the role, by key of the resource; nothing can be taken from an administrator.
    void load(const std::vector<Row>& ressources, const std::map<std::int64_t, Permissions>& permis, Retraits retraits,
              bool administrateur);
    /// Brings the ticks into the withdrawals of the role; what the grid does not let decide stays as it was.
    void collecter(Retraits& retraits) const;

private:
    std::vector<std::string> ressources_;
};

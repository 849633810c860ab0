#pragma once
// The head of a document's window: who, when, on which terms. It says what the user chose as the columns of
// `entetes_documents`; nothing is written here.

#include "services/documents/document_saisie_service.h"
#include "ui/outils/lecture.h"
#include "ui/outils/rafale.h"
#include "ui/outils/widgets.h"

class SearchableComboBox;

class PieceEntete : public ui::Panel {
public:
    struct Actions {
        ui::Action enregistrer;                                // Enter in any field
        std::function<void(const std::string& code)> scanner;  // an article, while a field had the keyboard
        ui::Action tiers_change;                               // another party was picked
        ui::Action pied_change;                                // the footer discount was left
        ui::Action projet_change;                              // another project was chosen
        ui::Action depot_change;                               // and another depot
    };
    PieceEntete(wxWindow* parent, DatabaseWorker& db, const std::string& type_document, Sens sens, bool nouvelle,
                Actions actions);

    /// Shows a stored document, whose party and depot stay.
    void montrer(const Row& entete);
    void montrer_statut(const Row& entete);
    /// Whether what was typed takes the place of these columns, which somebody else has written meanwhile.
    using Remplacer = std::function<bool(const Row& siennes)>;
    /// Shows what others made of its document since its fields gave `lues`; what the user has changed since then stays. What the
    /// fields would give without him.
    Row accorder(const Row& entete, const Row& lues, const Remplacer& remplacer);
    /// From now on the document is stored.
    void enregistree() { enregistree_ = true; }
    /// What is to be saved; `tiers_id` is null without a party.
    Row valeurs() const;

    /// The party, null without one.
    const document_saisie_service::Tiers* tiers() const;
    /// Without calling anyone.
    void choisir_tiers(std::int64_t id);
    /// Chosen as by its user, be it among those that may be chosen yet or not.
    void prendre_tiers(std::int64_t id);
    std::string date() const { return date_->valeur(); }
    std::string depot() const { return depot_.code(); }
    void choisir_depot(const std::string& code) { depot_.mettre(code); }
    std::string mode_paiement() const { return mode_.code(); }
    std::string projet() const { return projet_.code(); }
    void montrer_projet(const std::string& code);

    /// The footer discount as typed; nothing when it can't be read.
    std::optional<double> pied() const;
    void montrer_pied(double taux);

    /// The folded head in one line.
    std::vector<std::string> resume() const;
    /// Puts the keyboard on the party.
    void demander_tiers();
    /// Nothing can be changed any more.
    void figer();

private:
    /// A choice that answers with codes. A stored code that is no longer offered stays, as an entry of its own.
    struct Liste {
        ui::Choice* choix = nullptr;
        std::vector<std::string> codes = {};

        void remplir(const std::vector<modeles::Choix>& entrees);
        std::string code() const;
        void mettre(const std::string& code, const std::function<std::string()>& libelle = {});
    };
    void construire();
    void remplir(const Row& entete);
    void commencer();
    void lire_tiers();
    /// Opens the sheet of a new party called so, who is then that of the document.
    void creer_tiers(const std::string& nom);
    /// Tens of thousands in some companies: they get their names beside the window, not in it.
    struct Proposes {
        std::vector<document_saisie_service::Tiers> tiers;
        ui::Entrees noms;
    };
    static Proposes nommer(std::vector<document_saisie_service::Tiers> tiers);
    void proposer(Proposes tous);
    void mode_du_tiers();
    void termes_du_tiers();
    void sur_touche(wxKeyEvent& e);
    bool suivre_scan(wxTextCtrl* champ, const wxKeyEvent& e);

    DatabaseWorker& db_;
    const std::string type_;
    const Sens sens_;
    const Actions actions_;
    const document_saisie_service::Choix choix_;
    std::vector<document_saisie_service::Tiers> proposes_;  // the usual one at once, then all
    ui::Lecture lus_;
    SearchableComboBox* tiers_ = nullptr;
    ScanEgare scan_;
    int tiers_avant_scan_ = -1;
    ui::DatePicker *date_ = nullptr, *echeance_ = nullptr;
    ui::TextCtrl *reference_ = nullptr, *objet_ = nullptr, *pied_ = nullptr;
    Liste statut_, mode_, condition_, depot_, arrivee_, commercial_, categorie_, projet_;
    bool enregistree_ = false;                                   // a stored document changes project at once, by itself
    std::string jour_, echeance_appliquee_;                      // the date that the due date follows, and its last default
    std::string mode_applique_;                                  // the last default: a mode chosen by hand is never replaced
    std::optional<document_saisie_service::Tiers> du_document_;  // of a stored document, even when it is out of use
};

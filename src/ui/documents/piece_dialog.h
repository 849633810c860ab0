#pragma once
// The window where a quote, an order, a note, an invoice or a credit note is written: its head, its lines one by one,
// and what they come to. Each line is stored as soon as it is confirmed; what is refused stays where it was typed.
//
//     ouvrir_piece(this, db, "FACTURE_VENTE");               // a new one
//     ouvrir_piece(this, db, "FACTURE_VENTE", "FAV-2026-000012");

#include "modules/types_documents.h"
#include "services/documents/document_en_cours.h"
#include "ui/documents/actions_pieces.h"
#include "ui/outils/capacites.h"
#include "ui/outils/ecran.h"
#include "ui/outils/entete_repliable.h"
#include "ui/outils/fiche.h"
#include "ui/outils/rafale.h"
#include "ui/outils/refus.h"
#include "ui/outils/verrou_piece.h"
#include "ui/outils/widgets.h"

#include <map>
#include <memory>
#include <set>

struct BonsChoisis;
class PieceBande;
class PieceEntete;
class PieceLignes;
class PieceTotaux;

class PieceDialog : public ui::Dialog, public ecran::SansDefilementAuto, public AvecFiche, public AvecPlaceDesAvis {
public:
    /// Throws an ErreurMetier when there is no such document, or when the user may not see it.
    PieceDialog(wxWindow* parent, DatabaseWorker& db, const std::string& type_document, const std::string& numero = {});
    ~PieceDialog() override;

    /// Of a new document.
    void proposer_projet(const std::string& code);
    /// Of a new return: what comes back was sold, or bought, on that invoice.
    void proposer_facture(const std::string& numero);
    /// wxID_OK once the document exists.
    int ShowModal() override;
    /// Empty until the head is saved.
    const std::string& numero() const { return numero_; }
    EnVue fiche_en_vue() const override { return {"entetes_documents", numero_}; }
    /// Over the lines: its totals and its buttons stay in view.
    wxRect place_des_avis() const override;
    /// What it was turned into, for the caller to open.
    const std::optional<PieceCreee>& creee() const { return creee_; }
    /// It is as it was when it was opened.
    bool inchangee() const;

private:
    // piece_dialog.cpp: the window, its head, its life
    void construire();
    wxSizer* construire_titre(wxWindow* parent);
    wxSizer* construire_actions(wxWindow* parent);
    wxSizer* construire_pied(wxWindow* parent);
    void charger();
    void suivre_etat(const Row& entete);
    void montrer_la_suite(const Row& entete);
    void degager_les_lignes();
    void expliquer_le_vide();
    void figer(const std::string& motif);
    void dire(const std::string& texte, const wxColour& couleur);
    void sur_touche(wxKeyEvent& e);
    void scanner(const std::string& code);

    bool est_mouvement() const { return types_documents::est_mouvement(type_.code); }
    enum class Verrou { AVEC, SANS };
    bool modifiable(Verrou verrou = Verrou::AVEC);
    bool relire_apres_coupure();
    void montrer_stockee();
    void montrer_refus(refus::Acte acte, std::string_view libelle = {});
    bool ligne_en_suspens();
    bool entete_modifie() const;
    bool enregistrer_entete();
    std::string bons_a_facturer();
    void garder();
    bool accepter_les_gratuites();
    bool nommer_les_lots(std::string_view article_code = {});
    void valider();
    void payer();
    void annuler();
    void changer_projet();
    void depot_change();
    void transformer();
    void fermer();
    bool supprimer_si_vide();
    void terminer(int issue);

    // piece_edition.cpp: what changes the lines
    bool en_viennent_encore(const Value& tiers_id);
    void tiers_change();
    void appliquer_pied();
    void recalculer_taxes();
    /// Does what writes the document, and asks about the rules that stand against it. False when it is as it was: the user gave
    /// way, or was shown why.
    bool ecrire(const std::function<void()>& acte, refus::Acte quoi = refus::ENREGISTREMENT, std::string_view libelle = {});
    /// Changes it, and saves it once it is stored.
    bool changer(const std::function<void()>& changement, refus::Acte quoi = refus::ENREGISTREMENT,
                 std::string_view libelle = {});

    bool confirmer(const LigneDocument& saisie);
    std::optional<std::vector<lots_service::PartDeLot>> choisir_lots(const LigneDocument& ligne);
    bool corriger_provenance(const std::string& autre_chose);
    void choisir_provenance();
    void prendre(const BonsChoisis& choisis);
    void reprendre_des_bons();
    void conseiller_une_entree(const LigneDocument& ligne);
    void placer_apres_le_groupe(const LigneDocument& ligne, const std::vector<lots_service::PartDeLot>& lots);
    const LigneDocument* choisie();
    void supprimer_ligne();
    std::string deja_passe(const LigneDocument& ligne);
    void ligne_choisie();
    void ligne_activee();
    void ligne_double_cliquee();
    void article_change(const std::string& article_code, const std::string& depot = {});
    void rafraichir();

    void ajouter_titre(int niveau);
    void renommer_titre();
    void organiser(const std::function<std::int64_t(const LigneDocument* choisie)>& action);

    DatabaseWorker& db_;
    const types_documents::TypeDocument type_;
    std::unique_ptr<DocumentEnCours> piece_;
    std::string numero_;
    bool a_relire_ = false;                    // the connection was lost: what it was writing may be written
    std::string statut_ouvert_ = "BROUILLON";  // when the window opened
    std::string motif_;                        // why nothing can be changed; empty while it can
    Accord accord_;                            // what its user was asked about
    std::optional<PieceCreee> creee_;
    Row entete_enregistre_;  // what the head's fields gave when they were last saved
    Row ouverte_;            // its head as it was opened

    std::map<std::string, bool> composants_montres_;      // by composed article
    std::int64_t destination_ = 0, derniere_placee_ = 0;  // the group after which new lines go, and the last one put there
    bool change_pied_ = false, remplit_ = false;

    PieceEntete* entete_ = nullptr;
    PieceBande* bande_ = nullptr;
    PieceLignes* liste_ = nullptr;
    PieceTotaux* totaux_ = nullptr;
    std::optional<ui::EnteteRepliable> repliable_;
    ui::StaticText *titre_ = nullptr, *numero_affiche_ = nullptr, *etat_ = nullptr, *stock_ = nullptr;
    ui::Button *enregistrer_ = nullptr, *payer_ = nullptr, *imprimer_ = nullptr, *valider_ = nullptr;
    ui::Button* garder_ = nullptr;
    ui::Button* suite_ = nullptr;       // the one in blue
    std::vector<wxWindow*> modifient_;  // the buttons that a frozen document disables
    std::vector<wxWindow*> stockee_;    // those that want a stored one
    VerrouPiece verrou_{this};
    Rafale rafale_;
};

/// Opens a document, or a new one without a number, for a project or as the return of an invoice if need be. What can't be opened
/// is said in a box.
IssueFiche ouvrir_piece(wxWindow* parent, DatabaseWorker& db, const std::string& type_document, const std::string& numero = {},
                        const std::string& projet = {}, const std::string& facture = {});

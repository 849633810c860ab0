#pragma once
// The band above the lines of a document, where each is typed: an article by its code or barcode, then its quantity,
// then Enter. It prices the article and hands over a finished line; what the window refuses stays in the band.

#include "services/documents/prix_document.h"
#include "ui/outils/rafale.h"
#include "ui/outils/widgets.h"

/// The columns of a document's lines, in their order.
enum class ColonnePiece { REFERENCE, DESIGNATION, PU_HT, PU_TTC, QUANTITE, UNITE, REMISE, PU_NET, MONTANT };

class PieceBande : public ui::Panel {
public:
    struct Actions {
        std::function<bool(const LigneDocument&)> confirmer;  // false: what was typed stays
        std::function<void(const std::string&, bool grave)> dire;
        std::function<void(const std::string& article_code)> article_change;  // empty without one
        std::function<std::string()> depot;                                   // where its stock is shown
    };
    PieceBande(wxWindow* parent, DatabaseWorker& db, PrixDocument& prix, Actions actions);

    /// Takes a line up again; its prices stay as they are.
    void reprendre(const LigneDocument& ligne);
    void vider();
    /// Holds something that was typed and not confirmed.
    bool entamee() const;
    /// The line that it holds, with what stands in the fields, readable or not yet.
    LigneDocument saisie() const;
    /// The line that was taken up is gone: what was typed is a new one.
    void detacher() { ligne_.id = 0; }
    /// Of the line that it holds; empty without one.
    const std::string& article() const { return ligne_.article_code; }
    /// The line that is being modified, 0 for a new one.
    std::int64_t modifie() const { return ligne_.id; }

    /// The next line is that of an article that was scanned elsewhere in the window.
    void scanner(const std::string& code);
    /// Puts the keyboard where the next line begins, or on the quantity of the one taken up.
    void demander();
    /// The same for the number of that line which is typed at this place of the screen; false where its article stands.
    bool demander(int x);
    void activer(bool active);
    /// Nothing can be typed yet: who comes to the first fields all the same wants `commencer`, which activates the band, or gives
    /// false. The keyboard stays in the field that he came to.
    void attendre(std::function<bool()> commencer);

    /// Leaves the line that was taken up or begun, for a new one.
    void abandonner();

    /// The columns that there is room for, and the field that each begins with.
    std::vector<ColonnePiece> colonnes() const;
    std::vector<wxWindow*> ancres() const;
    wxWindow* fin() const { return montant_; }

private:
    /// What a line counts in: a packaging, or a unit of `conditionnements_service`.
    struct Unite {
        std::int64_t id;
        std::string code, libelle;
    };
    void construire();
    void proposer_unites();
    wxSize taille(int largeur, std::string_view titre) const;
    ui::TextCtrl* nombre(int largeur, std::string_view titre = {});

    bool chercher(const std::string& texte);
    void parcourir();
    void charger(const recherche_articles::Article& article);
    void tarifer();
    void lire_tarif();
    void choisir_conditionnement();

    void montrer();
    void montrer_prix();
    void montrer_remise(double pct);
    void recalculer();
    std::optional<double> lire_nombre(ui::TextCtrl* champ, double si_vide);
    bool lire_champs();
    bool demander_prix_achat();
    enum class Par { CLAVIER, SCAN };
    void confirmer(Par par = Par::CLAVIER);
    void sur_touche(wxKeyEvent& e);
    void commencer_ligne(const std::string& code);
    bool suivre_scan(ui::TextCtrl* champ, const std::string& code);
    std::string empreinte() const;

    DatabaseWorker& db_;
    PrixDocument& prix_;
    const Actions actions_;
    std::vector<Unite> conditionnements_, unites_;  // all packagings, and what is offered for the present line

    std::function<bool()> commencer_;  // while it waits
    LigneDocument ligne_;              // as it stands, the fields apart
    std::optional<recherche_articles::Article> article_;
    bool en_ttc_ = false;        // the price is typed with taxes
    bool prix_demande_ = false;  // for this line, which had none
    std::string intacte_;        // the fields when they were last filled by the band
    ScanEgare scan_;

    ui::TextCtrl *reference_, *designation_, *pu_ht_, *pu_ttc_, *quantite_, *remise_;
    ui::Choice* conditionnement_;
    ui::StaticText *pu_net_, *montant_;
    ui::Button *loupe_, *ajouter_;
};

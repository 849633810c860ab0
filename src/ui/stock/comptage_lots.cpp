/*
 * Counts an article's lots in one warehouse, a row for each lot with its stock and an editable
 * count. lots_ and champs_ grow together in ajouter(), so one index gives both the lot and its
 * field, and the rest of the dialog depends on that. enregistrer() checks the fields in order,
 * copies them into lots_ and hands these to the inventory service. A save can fail after writing a
 * part; ecrit_ remembers it, so that the caller still learns that the stock has changed.
 */
#include "ui/stock/comptage_lots.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "services/stock/inventaire_service.h"
#include "services/stock/lots_service.h"
#include "ui/outils/ecran.h"
#include "ui/outils/refus.h"
#include "ui/outils/widgets.h"
#include "ui/stock/choix_lot.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>

using namespace ui;

namespace {

class ComptageLots : public Dialog {
public:
    ComptageLots(wxWindow* parent, DatabaseWorker& db, const std::string& depot_code, const std::string& article_code)
        : Dialog(parent, "Compter les lots"),
          db_(db),
          depot_code_(depot_code),
          article_code_(article_code),
          corps_(new Panel(this)),
          grille_(new wxFlexGridSizer(4, FromDIP(ECART), FromDIP(2 * MARGE))) {
        aide_ = "inventaire";
        SetBackgroundColour(C::SURFACE);
        const auto article = lots_service::infos_article(db, article_code);
        grille_->AddGrowableCol(0, 1);
        for (const char* titre : {"N° lot", "Péremption", "En stock", "Compté"}) grille_->Add(new FieldLabel(corps_, titre));
        // Expired and blocked lots are asked for too, as they are still on the shelf. The count
        // starts equal to the stock, so a row left alone means no difference.
        for (const auto& lot : lots_service::lots_disponibles(db, article_code, {depot_code, true, true}))
            ajouter({lot.lot_numero, lot.date_peremption, lot.quantite, lot.quantite});
        // Those that were there before their article was followed by lot.
        if (const double n = lots_service::quantite_sans_lot(db, article_code, depot_code); n > 0) ajouter({"", "", n, n});
        corps_->SetSizer(grille_);
        corps_->SetMinSize(FromDIP(wxSize(LARGEUR, -1)));
        composer(new Entete(this, article.designation.empty() ? article_code : article.designation,
                            tr("Comptez chaque lot : ce qui manque sort du stock, ce qui est en plus y entre.")),
                 corps_,
                 {new Button(this, "Annuler", {.action = [this] { fermer(); }, .id = wxID_CANCEL}),
                  new Button(this, "✓  Enregistrer", {.action = [this] { enregistrer(); }, .habit = Habit::PRIMAIRE})},
                 new Button(this, "Autre lot…", [this] { trouver_un_lot(); }));
        CentreOnParent();
        if (!champs_.empty()) viser(champs_.front());
    }

private:
    static constexpr int LARGEUR = 520;

    // Selects the whole content, so that typing replaces the proposed count.
    static void viser(TextCtrl* champ) {
        champ->SetFocus();
        champ->SelectAll();
    }

    void ajouter(const inventaire_service::LotCompte& lot) {
        const auto texte = [&](const std::string& dit) {
            auto* t = new StaticText(corps_, "", font(10));
            // SetLabelText shows the text as it is; given to the constructor, an ampersand in a
            // lot number would be taken for a mnemonic.
            t->SetLabelText(dit);
            grille_->Add(t, 0, wxALIGN_CENTER_VERTICAL);
        };
        texte(lot.numero.empty() ? tr("Sans lot") : lot.numero);
        texte(lot.peremption.empty() ? "—" : fmt_date(lot.peremption));
        texte(affichage::quantite(lot.montre));
        auto* champ = new TextCtrl(corps_, "", wxTE_RIGHT);
        champ->SetMinSize(FromDIP(wxSize(100, 32)));
        champ->mettre(affichage::quantite(lot.quantite));
        grille_->Add(champ);
        // Both lists must grow here, in the same call, or the indexes shared by the other methods
        // would no longer match.
        lots_.push_back(lot);
        champs_.push_back(champ);
        // Enter goes on to the next lot; after the last one, it saves.
        champ->Bind(wxEVT_CHAR_HOOK, [this, place = champs_.size()](wxKeyEvent& e) {
            // Other keys have to be skipped, or the hook would swallow them and nothing could be
            // typed.
            if (e.GetKeyCode() != WXK_RETURN && e.GetKeyCode() != WXK_NUMPAD_ENTER) return e.Skip();
            // `place` was taken after the field was added, so it is the index of the next one. The
            // third field holds 3: with five fields it goes to the fourth, with three it saves.
            // The size is read at each key press, so a lot added later joins the chain.
            place < champs_.size() ? viser(champs_[place]) : enregistrer();
        });
    }

    /// One that the shelf has and the stock doesn't.
    void trouver_un_lot() {
        const auto lot = saisir_lot_recu(this, db_, {.article_code = article_code_, .depot_code = depot_code_});
        // Giving up and choosing "Sans lot" both end here, without a new row.
        if (!lot || lot->numero.empty()) return;
        // A lot already listed only gets the focus, which avoids counting it twice. For an unknown
        // one, the result equals the size of the list: with four lots it is 4, which becomes the
        // index of the new row after ajouter().
        auto place = std::ranges::find(lots_, lot->numero, &inventaire_service::LotCompte::numero) - lots_.begin();
        if (place == std::ssize(lots_)) {
            ajouter({lot->numero, lot->peremption});
            // The old minimum size is dropped before the window is fitted to the taller grid.
            SetMinSize(wxDefaultSize);
            GetSizer()->Fit(this);
            ecran::borner_dialog(this);
        }
        viser(champs_[static_cast<std::size_t>(place)]);
    }

    void fermer() {
        // Compares with the stock shown and not with `quantite`, which enregistrer() overwrites as
        // it checks. Comparing texts also makes an unreadable entry count as a change.
        const auto intact = [](const auto* champ, const auto& lot) { return champ->valeur() == affichage::quantite(lot.montre); };
        if (!std::ranges::equal(champs_, lots_, intact) &&
            messageBox("Des lignes ont été modifiées mais pas enregistrées. Quitter sans enregistrer ?", "Confirmer",
                       wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
            return;
        // After a save that was written in part, leaving still reports wxID_OK, because the stock
        // is no longer what the caller knew.
        EndModal(ecrit_ ? wxID_OK : wxID_CANCEL);
    }

    void enregistrer() {
        for (std::size_t i = 0; i < champs_.size(); ++i) {
            const auto lue = affichage::lire_montant(champs_[i]->valeur());
            // Zero is accepted, for a lot that is no longer there; a negative or unreadable count
            // is not. An unusual quantity needs a confirmation, except when it equals the value
            // already held: once confirmed and stored below, it is not asked about again if a
            // later field stops the save.
            const bool bonne = lue && *lue >= 0 &&
                               (*lue == lots_[i].quantite || !lots_service::quantite_etonnante(*lue) ||
                                messageBox(lots_service::question_quantite(*lue), "Quantité inhabituelle",
                                           wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES);
            champs_[i]->mark_error(!bonne);
            // Stops at the first bad field, before anything is sent to the service.
            if (!bonne) return viser(champs_[i]);
            lots_[i].quantite = *lue;
        }
        // Copied so that, after a failure, the stock figures from before the call can be compared
        // with those left in lots_.
        const auto avant = lots_;
        try {
            const wxBusyCursor sablier;
            const auto numeros = inventaire_service::compter_lots(db_, depot_code_, article_code_, lots_);
            // Nothing written, now or in an earlier partial save, closes as a cancel: the caller
            // has nothing to reload.
            EndModal(ecrit_ || !numeros.empty() ? wxID_OK : wxID_CANCEL);
        } catch (const std::exception& e) {
            constexpr auto MONTRE = &inventaire_service::LotCompte::montre;
            // Looks at the `montre` of each lot alone; one that changed during the failed call
            // shows that a part was written. The window stays open for another try, and the flag
            // is not lowered again.
            ecrit_ = ecrit_ || !std::ranges::equal(avant, lots_, {}, MONTRE, MONTRE);  // what was found is in
            messageBox(refus::raison(e), refus::titre(e, "Comptage impossible"), wxOK | wxICON_ERROR, this);
        }
    }

    DatabaseWorker& db_;
    const std::string depot_code_, article_code_;
    Panel* corps_;
    wxFlexGridSizer* grille_;
    std::vector<inventaire_service::LotCompte> lots_;
    std::vector<TextCtrl*> champs_;  // one a lot
    bool ecrit_ = false;             // a part of it
};

}  // namespace

// True means that the stock was changed, even in part, and not merely that the user saved: a count
// that leads to no movement gives false.
bool compter_lots(wxWindow* parent, DatabaseWorker& db, const std::string& depot_code, const std::string& article_code) {
    return ComptageLots(parent, db, depot_code, article_code).ShowModal() == wxID_OK;
}

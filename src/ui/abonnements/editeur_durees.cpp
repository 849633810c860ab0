/*
 * Edits a table of durations in memory, each with a price or a percentage and a minimum
 * commitment, and saves the table of one article through a modal dialog. Adding or changing a line
 * opens a small dialog on a copy; its checked result is compared with the other lines before it is
 * stored. Each change to lignes_ ends in montrer(), which rebuilds the rows and the state of the
 * buttons, so that a row number stays a valid index into lignes_. The panel writes nothing to the
 * database itself: editer_grille() takes its lines when the user saves.
 */
#include "ui/abonnements/editeur_durees.h"

#include "base/nombres.h"
#include "modules/modeles.h"
#include "ui/abonnements/affichage_abonnements.h"
#include "ui/abonnements/saisie_duree.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fiche_changee.h"
#include "ui/outils/page_toolbar.h"
#include "ui/outils/refus.h"
#include "utils/langues.h"

#include <algorithm>

using namespace abonnements_durees;
using namespace abonnements_model;

namespace {

constexpr const char* TITRE = a_traduire("Durées et prix");

// Works on its own copy of a line. The caller reads `ligne` once ShowModal() has returned wxID_OK;
// after a cancel it still holds what was passed in.
class LigneDureeDialog : public ui::Dialog {
public:
    LigneDureeDialog(wxWindow* parent, const Ligne& ligne, EditeurDurees::Mode mode)
        : Dialog(parent, "Durée d'abonnement"),
          ligne(ligne),
          bareme_(mode == EditeurDurees::BAREME) {
        auto* corps = new ui::Panel(this);
        duree_ = new SaisieDuree(corps, "Durée d'une période", 1);
        valeur_ = new FormField(corps, bareme_ ? "Réduction %" : "Prix HT de la période", {.a_droite = true});
        engagement_ = new SaisieDuree(corps, "Engagement minimum", 0);
        duree_->mettre(ligne.duree);
        valeur_->mettre(affichage_abonnements::nombre(ligne.valeur));
        engagement_->mettre(ligne.engagement);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        for (wxWindow* champ : std::initializer_list<wxWindow*>{duree_, valeur_, engagement_}) pile->Add(champ, 0, wxEXPAND);
        pile->SetMinSize(FromDIP(wxSize(400, -1)));
        corps->SetSizer(pile);
        composer(new ui::Entete(this, "Durée d'abonnement"), corps,
                 {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
                  new ui::Button(this, "Valider", {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE})});
        duree_->SetFocus();
    }

    Ligne ligne;

private:
    void valider() {
        const std::string texte = valeur_->valeur();
        // An empty field counts as 0, so a line can be entered without typing a value. Text that
        // can't be read gives an empty optional, which the next test refuses together with
        // negative numbers.
        const auto valeur = texte.empty() ? 0 : lire_saisie(texte);
        if (!valeur || *valeur < 0)
            return valeur_->set_error(bareme_ ? tr("Indiquez la réduction, en pourcentage.")
                                              : tr("Indiquez le prix hors taxes."));
        // Only a discount has an upper limit: 100 passes and 100.5 is refused, whereas 100.5 is
        // accepted as a price.
        if (bareme_ && *valeur > 100) return valeur_->set_error(tr("La réduction va de 0 à 100 %."));
        // The duration is normalised before it leaves the dialog, because editer() compares it as
        // it is with the normalised durations of the other lines. The commitment is kept as
        // entered.
        ligne = {normaliser_duree(duree_->duree()), *valeur, engagement_->duree()};
        EndModal(wxID_OK);
    }

    const bool bareme_;
    SaisieDuree *duree_, *engagement_;
    FormField* valeur_;
};

}  // namespace

EditeurDurees::EditeurDurees(wxWindow* parent, Mode mode, bool modifiable, std::function<Lignes()> proposer)
    : Panel(parent),
      mode_(mode),
      modifiable_(modifiable) {
    auto* barre = new PageToolBar(this);
    // The empty braces give an optional without a value, which editer() takes as a new line.
    auto* ajouter = barre->add_button("Ajouter une durée...", [this] { editer({}); }, ui::Habit::SECONDAIRE, "");
    modifier_ = barre->add_button("Modifier...", [this] { editer(choisie()); }, ui::Habit::SECONDAIRE, "");
    retirer_ = barre->add_button(
        "Retirer",
        [this] {
            // The comma keeps both steps under the `if`: without a selection nothing is erased and
            // nothing is redrawn.
            if (const auto place = choisie()) lignes_.erase(lignes_.begin() + static_cast<std::ptrdiff_t>(*place)), montrer();
        },
        ui::Habit::SECONDAIRE, "");
    ajouter->Enable(modifiable);
    if (proposer) {
        barre->add_stretch();
        auto* bouton = barre->add_button(
            "Proposer les prix",
            [this, proposer] {
                // An empty table is filled at once. Otherwise the user must agree first, with No
                // as the default answer, since mettre() replaces every line, including those typed
                // and not yet saved.
                if (lignes_.empty() || ui::messageBox("Remplacer le tableau par les prix proposés ?", TITRE,
                                                      wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) == wxYES)
                    mettre(proposer());
            },
            ui::Habit::SECONDAIRE, "");
        bouton->Enable(modifiable);
        bouton->SetToolTip(
            "Remplit le tableau depuis le prix de vente de la fiche et le barème d'Abonnements ▸ Options. Rien n'est "
            "enregistré avant « Enregistrer ».");
    }
    barre->done();
    liste_ = new VirtualListCtrl(this, {{{"Durée", "duree", 150},
                                         mode == PRIX ? ColonneListe{"Prix HT", "valeur", 130, affichage_abonnements::MONTANT}
                                                      : ColonneListe{"Réduction %", "valeur", 110, affichage_abonnements::NOMBRE},
                                         {"Engagement minimum", "engagement", 170}}});
    liste_->set_texte_vide(tr("Aucune durée : l'article se vend à toute périodicité."));
    liste_->on_activate([this] { editer(choisie()); });
    // Losing the selection matters as much as gaining it: the buttons that need a line must go
    // grey again. Skip() lets other handlers see the event.
    for (const auto& type : {wxEVT_LIST_ITEM_SELECTED, wxEVT_LIST_ITEM_DESELECTED})
        liste_->Bind(type, [this](wxListEvent& e) { suivre(), e.Skip(); });
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(barre, 0, wxEXPAND);
    pile->Add(liste_, 1, wxEXPAND);
    SetSizer(pile);
    liste_->SetMinSize(FromDIP(wxSize(420, 190)));
    // Comes last because it reads liste_ and sets modifier_ and retirer_, which have to exist by
    // then.
    suivre();
}

void EditeurDurees::mettre(Lignes lignes) {
    lignes_ = std::move(lignes);
    montrer();
}

void EditeurDurees::montrer() {
    // Works on lignes_ itself, before the rows are built from it. Arranging only the rows would
    // make choisie() point at another line than the one the user sees.
    ranger(lignes_);
    std::vector<Row> rows;
    for (const Ligne& l : lignes_)
        rows.push_back(
            {{"duree", libelle_duree(l.duree)}, {"valeur", l.valeur}, {"engagement", libelle_engagement(l.engagement)}});
    liste_->set_data(std::move(rows));
    suivre();
}

// The list answers with a negative number when nothing is selected. Turning it into an empty
// optional keeps row 0 distinct from no row.
std::optional<std::size_t> EditeurDurees::choisie() const {
    const long place = liste_->selection();
    return place < 0 ? std::nullopt : std::optional(static_cast<std::size_t>(place));
}

void EditeurDurees::suivre() {
    modifier_->Enable(modifiable_ && choisie());
    retirer_->Enable(modifiable_ && choisie());
}

/// Another line than those, without a place.
void EditeurDurees::editer(std::optional<std::size_t> place) {
    // Activating a row calls this without going through a button, so greyed buttons alone would
    // not keep a read-only table unchanged.
    if (!modifiable_) return;
    // A new line starts at one month, a value of 0 and a commitment of 0 months.
    LigneDureeDialog dialogue(this, place ? lignes_[*place] : Ligne{{"MOIS", 1}, 0, {"MOIS", 0}}, mode_);
    if (dialogue.ShowModal() != wxID_OK) return;
    for (std::size_t i = 0; i < lignes_.size(); ++i)
        if (i != place && normaliser_duree(lignes_[i].duree) == dialogue.ligne.duree) {
            ui::messageBox(
                tr("La durée « {duree} » figure déjà dans le tableau.", {{"duree", libelle_duree(dialogue.ligne.duree)}}), TITRE,
                wxOK | wxICON_WARNING, this);
            return;
        }
    if (place)
        lignes_[*place] = dialogue.ligne;
    else
        lignes_.push_back(dialogue.ligne);
    montrer();
}

bool editer_grille(wxWindow* parent, DatabaseWorker& db, const std::string& article_code, const std::string& designation) {
    static const std::vector<ListeDeLignes> PRIX = {{TITRE, PRIX_DUREES_ABONNEMENTS, "article_code"}};
    auto article = modeles::par_code(db, ARTICLES, article_code);
    // Thrown before any window exists, so the caller has to handle an unknown article code.
    if (!article) throw ErreurMetier::introuvable(tr("Article {v1} introuvable.", {{"v1", article_code}}));
    LignesLues lues;
    lues.lire(PRIX, *article);
    ui::Dialog dialogue(parent, TITRE);
    const bool modifiable = peut_modifier_grille();
    auto* corps = new ui::Panel(&dialogue);
    auto* note = new ui::StaticText(
        corps,
        "Une ligne par durée vendue : le prix hors taxes d'UNE période de cette durée, et l'engagement minimum "
        "qu'elle demande. Un contrat reprend le prix de sa périodicité ; sans aucune ligne, l'article se vend à "
        "toute durée, au prix de sa fiche.",
        ui::font(9), ui::C::TEXT2);
    note->Wrap(ui::a_l_echelle(dialogue, 560));
    // This lambda and the one of the save button hold locals and parameters by reference. That
    // works because ShowModal() returns before this function does.
    auto* editeur = new EditeurDurees(corps, EditeurDurees::PRIX, modifiable, [&] { return proposer(db, article_code); });
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(note, 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(dialogue, ui::ECART));
    pile->Add(editeur, 1, wxEXPAND);
    corps->SetSizer(pile);
    auto* enregistrer = new ui::Button(&dialogue, "Enregistrer",
                                       {.action =
                                            [&] {
                                                try {
                                                    // The dialog closes only on true. On false it stays
                                                    // open and the editor takes the stored grid again,
                                                    // which replaces the lines typed so far.
                                                    if (fiche_changee::enregistrer(&dialogue, lues, *article, [&] {
                                                            enregistrer_grille(db, article_code, editeur->lignes());
                                                        }))
                                                        dialogue.EndModal(wxID_OK);
                                                    else
                                                        editeur->mettre(grille(db, article_code));
                                                } catch (...) {
                                                    // An exception from the save, or from reading the
                                                    // grid again after it, ends here: it is shown and
                                                    // the dialog stays open.
                                                    refus::montrer(&dialogue, refus::ENREGISTREMENT);
                                                }
                                            },
                                        .habit = ui::Habit::PRIMAIRE});
    enregistrer->Enable(modifiable);
    dialogue.composer(new ui::Entete(&dialogue, TITRE, article_code + " — " + designation), corps,
                      {new ui::Button(&dialogue, "Annuler", {.id = wxID_CANCEL}), enregistrer});
    ecran::dimensionner(&dialogue, ui::a_l_echelle(dialogue, wxSize(640, 520)), {560, 400});
    editeur->mettre(grille(db, article_code));
    return dialogue.ShowModal() == wxID_OK;
}

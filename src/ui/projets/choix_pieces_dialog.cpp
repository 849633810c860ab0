/*
 * Shows the pieces that can be attached to a project and returns the ids of those the user ticks.
 * charger() reads the candidates for the search text, fills the list with the ticks found in
 * cochees_ and calls compter(), which brings that set in line with the rows shown and updates the
 * count and the button. Only rows on display are added or removed, so a choice made under one
 * search lasts through the next. The result may therefore hold pieces that are not in the list
 * when the user confirms.
 */
#include "ui/projets/choix_pieces_dialog.h"

#include "ui/outils/ecran.h"
#include "ui/outils/liste_a_cocher.h"
#include "ui/projets/section_pieces.h"
#include "utils/langues.h"

#include <wx/timer.h>
#include <algorithm>
#include <set>

namespace {

class ChoixPieces : public ui::Dialog {
public:
    ChoixPieces(wxWindow* parent, DatabaseWorker& db, pieces_projet::Categorie categorie, std::string_view titre,
                const std::string& projet)
        : Dialog(parent, tr("Rattacher — {titre}", {{"titre", tr(titre)}})),
          db_(db),
          categorie_(categorie),
          projet_(projet) {
        SetBackgroundColour(ui::C::SURFACE);
        auto* corps = new ui::Panel(this);
        auto* note = new ui::StaticText(corps,
                                        categorie == pieces_projet::Categorie::BULLETINS
                                            ? "Bulletins dont une part reste à répartir entre projets."
                                            : "Seules les pièces qui ne sont rattachées à aucun projet sont proposées.",
                                        ui::font(9), ui::C::TEXT2);
        recherche_ = new ui::SearchCtrl(corps, "Numéro, tiers, libellé…");
        auto* toutes = new ui::Button(corps, "Tout sélectionner", [this] {
            // Ticks the rows on display only: what the present search found, up to LIMITE.
            for (int i = 0; i < std::ssize(pieces_); ++i) liste_->cocher(i, true);
            compter();
        });
        liste_ = new ListeACocher(corps, [this](int) { compter(); });
        liste_->populate(colonnes_pieces(categorie, false), {});
        liste_->set_texte_vide(tr("Aucune pièce libre."));
        nombre_ = new ui::StaticText(corps, "", ui::font(10), ui::C::TEXT2);

        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        rangee->Add(recherche_, 1, wxEXPAND | wxRIGHT, FromDIP(ui::ECART));
        rangee->Add(toutes, 0, wxEXPAND);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(note, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        pile->Add(rangee, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        pile->Add(liste_, 1, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        pile->Add(nombre_, 0, wxEXPAND);
        corps->SetSizer(pile);
        rattacher_ = new ui::Button(this, "Rattacher la sélection", {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK});
        composer(new ui::Entete(this, titre), corps, {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}), rattacher_});
        ecran::dimensionner(this, FromDIP(wxSize(980, 560)), {640, 420});

        // Each change starts the 300 ms again, so the base is read once typing pauses. Five
        // letters typed 100 ms apart cause one reading, 300 ms after the last.
        recherche_->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { attente_.StartOnce(300); });
        recherche_->Bind(wxEVT_SEARCH, [this](wxCommandEvent&) { charger(); });
        attente_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { charger(); });
        charger();
        recherche_->SetFocus();
    }

    // In rising order of id, as the set keeps them, not in the order of the ticks.
    std::vector<std::int64_t> cochees() const { return {cochees_.begin(), cochees_.end()}; }

private:
    static constexpr std::int64_t LIMITE = 500;

    void charger() {
        // A search started by wxEVT_SEARCH may find the timer still running; without this stop the
        // same reading would be done twice.
        attente_.Stop();
        // From here until remplir() the list still shows the earlier rows, while pieces_ holds the
        // new ones. compter() matches them by position, so it must not run in between.
        pieces_ = pieces_projet::candidates(db_, categorie_, projet_, recherche_->valeur(), LIMITE);
        std::vector<ListeACocher::Ligne> lignes;
        std::vector<bool> cochees;
        for (const Row& piece : pieces_) {
            lignes.push_back(ligne_piece(categorie_, piece));
            // One value for each line, in the same order: a piece ticked earlier comes back
            // ticked.
            cochees.push_back(cochees_.contains(piece.entier("id")));
        }
        liste_->remplir(std::move(lignes), std::move(cochees));
        compter();
    }

    void compter() {
        // Goes through the visible rows only. With 7 and 9 ticked, a search that shows 9 and 12,
        // and then 9 unticked, the set becomes {7}: 7 is not on display, so nothing removes it.
        for (int i = 0; i < std::ssize(pieces_); ++i) {
            const std::int64_t id = pieces_[static_cast<std::size_t>(i)].entier("id");
            if (liste_->est_cochee(i))
                cochees_.insert(id);
            else
                cochees_.erase(id);
        }
        const auto n = cochees_.size();
        // A full page of 500 suggests that there may be more, so the text asks for a narrower
        // search; 499 rows are simply counted.
        std::string texte = std::ssize(pieces_) == LIMITE
                                ? tr("{n} pièces les plus récentes affichées — affinez la recherche", {{"n", LIMITE}})
                                : tr("{n} pièce(s) libre(s)", {{"n", pieces_.size()}});
        if (n) texte += " — " + tr("{n} sélectionnée(s)", {{"n", n}});
        nombre_->SetLabelText(texte);
        // Nothing can be confirmed without at least one tick, so an empty result from
        // choisir_pieces() means that the user gave up.
        rattacher_->Enable(n > 0);
    }

    DatabaseWorker& db_;
    const pieces_projet::Categorie categorie_;
    const std::string projet_;
    std::vector<Row> pieces_;
    std::set<std::int64_t> cochees_;  // those that another search hides stay ticked
    // One shot at a time, started by typing. As a member it ends with the dialog, so it cannot
    // call charger() afterwards.
    wxTimer attente_;
    ui::SearchCtrl* recherche_;
    ListeACocher* liste_;
    ui::StaticText* nombre_;
    ui::Button* rattacher_;
};

}  // namespace

std::vector<std::int64_t> choisir_pieces(wxWindow* parent, DatabaseWorker& db, pieces_projet::Categorie categorie,
                                         std::string_view titre, const std::string& projet) {
    ChoixPieces dialogue(parent, db, categorie, titre, projet);
    return dialogue.ShowModal() == wxID_OK ? dialogue.cochees() : std::vector<std::int64_t>();
}

/*
 * Runs the search window: typing arms a timer, and when it ends, or on Enter, a click or a changed
 * box, lancer() sends the words and the ticked categories to readings that answer later through
 * afficher(). On a database other than SQLite, a second reading brings first results, which are
 * held back until the patience timer ends and give way to the full answer. resultats_ and the rows
 * of the list are always filled together, so a row number serves as an index into both. Opening a
 * result ends with a new search that keeps the row.
 */
#include "ui/recherche/recherche_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "ui/documents/piece_dialog.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/messages.h"
#include "ui/outils/tb_list_ctrl.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <wx/wrapsizer.h>
#include <algorithm>

using namespace ui;

namespace {

constexpr int DELAI_SAISIE_MS = 350;
/// From here on an answer is late, and the window says that it looks for it.
constexpr int PATIENCE_MS = 400;

/// The groups that the user unticked, until the program ends.
std::set<std::string>& decoches() {
    // Keeping the unticked codes, not the ticked ones, makes a group that was never seen start
    // ticked. Every search window of the process shares this set.
    static std::set<std::string> codes;
    return codes;
}

}  // namespace

RechercheDialog::RechercheDialog(wxWindow* parent, DatabaseWorker& db, std::string_view texte)
    : Dialog(parent, "Rechercher"),
      db_(db),
      groupes_(recherche_service::groupes(db)),
      attente_(this),
      patience_(this) {
    aide_ = "recherche";
    auto* corps = new Panel(this);
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(construire_barre(corps), 0, wxEXPAND);
    sizer->Add(construire_cases(corps), 0, wxEXPAND | wxTOP, FromDIP(10));
    liste_ = new TbListCtrl(corps);
    liste_->populate({{"Type", 135},
                      {"Référence", 165},
                      {"Libellé", 250},
                      {"Date", 95},
                      {"Montant", 110, Alignement::DROITE},
                      {"Détail", 220}},
                     {});
    liste_->set_stretch_columns({2, 5});
    liste_->SetMinSize(FromDIP(wxSize(-1, 160)));
    sizer->Add(liste_, 1, wxEXPAND | wxTOP, FromDIP(10));
    information_ = new StaticText(corps, "", font(9), C::TEXT2);
    sizer->Add(information_, 0, wxEXPAND | wxTOP, FromDIP(8));
    corps->SetSizer(sizer);

    bouton_ouvrir_ = new Button(this, "Ouvrir", {.action = [this] { ouvrir(); }, .habit = Habit::PRIMAIRE});
    composer(nullptr, corps, {new Button(this, "Fermer", {.id = wxID_CANCEL}), bouton_ouvrir_});
    SetSize(FromDIP(wxSize(1040, 620)));
    CentreOnParent();

    // Both timers send their events to this window, so the identifier is what tells them apart.
    Bind(wxEVT_TIMER, [this](wxTimerEvent&) { lancer(); }, attente_.GetId());
    Bind(wxEVT_TIMER, [this](wxTimerEvent&) { faire_patienter(); }, patience_.GetId());
    liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { ouvrir(); });
    // Must come after the widgets are built: it fills the list, sets the button and, through
    // information(), reads the text field.
    afficher({});
    texte_->SetFocus();
    // SetValue() raises wxEVT_TEXT, which arms the typing timer, so a text given by the caller is
    // searched without calling lancer() here.
    if (!texte.empty()) texte_->SetValue(en_wx(texte));
}

wxSizer* RechercheDialog::construire_barre(wxWindow* parent) {
    texte_ = new SearchCtrl(parent, "Numéro, nom, code, téléphone...");
    texte_->ShowCancelButton(true);
    // Each change restarts the one-shot timer: three letters typed 100 ms apart give one search,
    // 350 ms after the last.
    texte_->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { attente_.StartOnce(DELAI_SAISIE_MS); });
    for (const auto& evenement : {wxEVT_SEARCH, wxEVT_TEXT_ENTER})
        texte_->Bind(evenement, [this](wxCommandEvent&) {
            // Enter opens the selected row only if the list answers what is typed: no delay
            // pending, no search running, at least one row. Otherwise it searches at once, also
            // while only the first results are shown.
            const bool trouve = !attente_.IsRunning() && !recherche_.en_cours() && !resultats_.empty();
            trouve ? ouvrir() : lancer();
        });
    texte_->Bind(wxEVT_SEARCH_CANCEL, [this](wxCommandEvent&) {
        texte_->mettre("");
        lancer();
    });
    // The Down key moves from the words to the list; other keys must be skipped, or the field
    // would never receive them.
    texte_->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& touche) {
        if (touche.GetKeyCode() == WXK_DOWN)
            liste_->prendre_clavier();
        else
            touche.Skip();
    });
    auto* barre = new wxBoxSizer(wxHORIZONTAL);
    barre->Add(texte_, 1, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(10));
    barre->Add(new Button(parent, "Rechercher", [this] { lancer(); }), 0, wxALIGN_CENTER_VERTICAL);
    return barre;
}

wxSizer* RechercheDialog::construire_cases(wxWindow* parent) {
    auto* rangee = new wxWrapSizer;
    const auto ajouter = [&](wxWindow* widget) {
        rangee->Add(widget, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT | wxBOTTOM, FromDIP(12));
    };
    ajouter(new StaticText(parent, "Dans", font(9), C::TEXT2));
    ajouter(tout_ = new CheckBox(parent, "Tout"));
    tout_->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) {
        // SetValue() on a box raises no wxEVT_CHECKBOX, so the state is brought up to date once
        // after the loop, and one search is started.
        for (auto* une : cases_) une->SetValue(tout_->GetValue());
        cases_changees();
        lancer();
    });
    for (const auto& groupe : groupes_) {
        // cases_ follows the order of groupes_: the same index designates a group and its box
        // everywhere below.
        auto* une = cases_.emplace_back(new CheckBox(parent, groupe.libelle, !decoches().contains(groupe.code)));
        ajouter(une);
        une->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) {
            cases_changees();
            lancer();
        });
        if (groupe.code != "DOCUMENTS" || groupe.categories.size() < 2) continue;
        type_ = new Choice(parent);
        // This entry takes position 0, which shifts the categories by one; categories_cochees()
        // subtracts it again.
        type_->ajouter("Tous les types");
        for (const auto& categorie : groupe.categories) type_->ajouter(categorie.libelle);
        type_->SetSelection(0);
        type_->SetToolTip("Type de document recherché");
        type_->SetMinSize(FromDIP(wxSize(200, -1)));
        type_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { lancer(); });
        ajouter(type_);
    }
    cases_changees();
    return rangee;
}

void RechercheDialog::cases_changees() {
    // The set is rebuilt from the boxes, so codes of groups that this window does not offer are
    // dropped too.
    decoches().clear();
    for (std::size_t i = 0; i < cases_.size(); ++i) {
        if (!cases_[i]->GetValue()) decoches().insert(groupes_[i].code);
        if (type_ && groupes_[i].code == "DOCUMENTS") type_->Enable(cases_[i]->GetValue());
    }
    tout_->SetValue(!cases_.empty() && decoches().empty());
    tout_->Enable(!cases_.empty());
}

std::set<std::string> RechercheDialog::categories_cochees() const {
    std::set<std::string> codes;
    for (std::size_t i = 0; i < cases_.size(); ++i) {
        if (!cases_[i]->GetValue()) continue;
        const auto& categories = groupes_[i].categories;
        // Selection 3 gives categories[2]. Selection 0, no selection (-1) or no type list at all
        // takes every category of the group.
        if (const int choisi = type_ && groupes_[i].code == "DOCUMENTS" ? type_->GetSelection() : 0; choisi > 0)
            codes.insert(categories[static_cast<std::size_t>(choisi - 1)].code);
        else
            for (const auto& categorie : categories) codes.insert(categorie.code);
    }
    return codes;
}

// Results ------------------------------------------------------------------------------------------------------

void RechercheDialog::lancer(int choisi) {
    // Stopping the timer keeps a search started by hand from being repeated by the typing delay.
    // What an earlier search left, asked or held back, must not mix with this one.
    attente_.Stop();
    premiers_.oublier();
    en_attendant_.clear();
    en_avance_ = false;
    auto categories = categories_cochees();
    if (categories.empty() || recherche_service::mots(texte_->valeur()).empty()) {
        // A search still running is forgotten, or its answer would fill the list that has just
        // been emptied.
        recherche_.oublier();
        return afficher({});
    }
    patience_.StartOnce(PATIENCE_MS);
    if (!db_.est_sqlite())  // before the search, which keeps every reader busy
        premiers_.demander(
            db_,
            [texte = texte_->valeur(), categories](DatabaseWorker& db) {
                return recherche_service::premiers(db, texte, categories);
            },
            [this](std::vector<Resultat> trouves) {
                // First results that come after 250 ms wait for the timer at 400 ms; those that
                // come after 600 ms find it ended and are shown at once.
                en_attendant_ = std::move(trouves);
                if (!patience_.IsRunning()) faire_patienter();
            },
            [](const std::string&) {});  // the search itself tells what went wrong
    recherche_.demander(
        db_,
        [texte = texte_->valeur(), categories = std::move(categories)](DatabaseWorker& db) {
            return recherche_service::rechercher(db, texte, categories);
        },
        [=, this](std::vector<Resultat> trouves) {
            // First results arriving later than the full answer would replace it in the list.
            premiers_.oublier();
            // Who has begun to read the first ones stays where he is.
            const int lu = en_avance_ ? liste_->get_selected_row() : 0;
            // Row 0 is selected by default, so only a later row counts as a choice. resultats_
            // still holds the first results here, and the row is found again by category and key:
            // row 3 may become row 7. If it is gone, `choisi` applies.
            const auto meme = lu <= 0 ? trouves.end() : std::ranges::find_if(trouves, [&](const Resultat& r) {
                const Resultat& lue = resultats_[static_cast<std::size_t>(lu)];
                return r.categorie == lue.categorie && r.cle == lue.cle;
            });
            const int place = meme == trouves.end() ? choisi : static_cast<int>(meme - trouves.begin());
            afficher(std::move(trouves), place);
        },
        [this](const std::string& echec) {
            premiers_.oublier();
            afficher({});
            messageBox(tr("Recherche impossible :\n{exc}", {{"exc", echec}}), "Rechercher", wxOK | wxICON_ERROR, this);
        });
}

void RechercheDialog::faire_patienter() {
    // The exchange empties en_attendant_, so the same first results are not shown twice.
    if (!en_attendant_.empty()) en_avance_ = true, afficher(std::exchange(en_attendant_, {}));
    // Written after afficher(), which puts its own count in the same label.
    information_->SetLabelText("Recherche en cours…");
}

void RechercheDialog::afficher(std::vector<Resultat> resultats, int choisi) {
    patience_.Stop();
    resultats_ = std::move(resultats);
    std::vector<TbListCtrl::Ligne> lignes;
    for (const auto& r : resultats_)
        lignes.push_back({r.type, r.reference, r.libelle, fmt_date(r.date),
                          r.montant ? Value(affichage::montant(*r.montant)) : Value(), r.detail});
    liste_->repopulate_rows(std::move(lignes));
    // A search after an opening may find fewer rows: row 5 asked for among 4 results selects row
    // 3, the last.
    if (!resultats_.empty()) liste_->selectionner(std::min(choisi, static_cast<int>(resultats_.size()) - 1));
    bouton_ouvrir_->Enable(!resultats_.empty());
    information_->SetLabelText(information());
    Layout();
}

// The tests go from the broadest reason for an empty list to the narrowest, and the first that
// holds is the one told.
std::string RechercheDialog::information() const {
    const auto limite = static_cast<std::size_t>(recherche_service::LIMITE_DEFAUT);
    if (groupes_.empty()) return tr("Vous n'avez accès à aucun élément dans lequel rechercher.");
    if (decoches().size() == groupes_.size()) return tr("Cochez au moins un élément dans lequel rechercher.");
    if (recherche_service::mots(texte_->valeur()).empty())
        return tr("Saisissez au moins {n} caractères.", {{"n", recherche_service::LONGUEUR_MINI}});
    if (resultats_.empty()) return tr("Aucun résultat.");
    std::string texte = tr("{n} résultat(s) — double-clic pour ouvrir.", {{"n", resultats_.size()}});
    // The limit counts for each type while this test is on the total: below it, no type can have
    // reached its limit.
    if (resultats_.size() >= limite)
        texte += " " + tr("Seuls les {n} premiers de chaque type sont affichés : précisez la recherche.", {{"n", limite}});
    return texte;
}

void RechercheDialog::ouvrir() {
    const int choisi = liste_->get_selected_row();
    // ouvre_ stays true while the record is open, so that a second activation does not open
    // another one.
    if (ouvre_ || choisi < 0) return;
    ouvre_ = true;
    // A copy, because a timer or an answer may replace resultats_ while the record's window is
    // running.
    const Resultat r = resultats_[static_cast<std::size_t>(choisi)];
    const OuvrirFiche* fiche = ecrans::fiche(recherche_service::ecran(r.categorie));
    try {
        if (!r.type_document.empty())
            ouvrir_piece(this, db_, r.type_document, r.cle.texte());
        else if (!fiche)
            messageBox(tr("« {titre} » arrive dans une prochaine version.", {{"titre", r.type}}), "Rechercher",
                       wxOK | wxICON_INFORMATION, this);
        else
            (*fiche)(this, db_, r.cle, {});
    } catch (const std::exception& e) {
        messageBox(e.what(), "Rechercher", wxOK | wxICON_ERROR, this);
    }
    ouvre_ = false;
    // The record may have been changed while it was open, so the search is run again, on the same
    // row.
    lancer(choisi);
}

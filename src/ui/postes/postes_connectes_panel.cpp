/*
 * Lists the stations at work on the base and lets the user order another one to stop or restart.
 * recharger() reads the rows into postes_, turns them into cells with ligne(), and fills the list
 * again only if the cells differ from lignes_. The selection is found again by session id. Row i
 * of the list stands for postes_[i], which choisi() relies on. ordonner() asks for a message and a
 * delay, gives the order and raises the network signal.
 */
#include "ui/postes/postes_connectes_panel.h"

#include "base/dates.h"
#include "services/postes/presence.h"
#include "services/postes/signal_reseau.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/page_toolbar.h"
#include "ui/postes/arret_distance.h"
#include "ui/postes/messagerie_panel.h"
#include "utils/journal.h"
#include "utils/langues.h"

static const Journal LOG("ui.postes.postes_connectes");

static std::string ou_tiret(std::string texte) {
    return texte.empty() ? "—" : texte;
}

/// "Awa Diop (awa)", or the login alone.
static std::string utilisateur(const Row& poste) {
    // The login stands alone when the name is missing or says the same; when both are empty, a
    // dash is shown.
    const std::string login = poste.texte("utilisateur_login"), nom = poste.texte("utilisateur_nom");
    return ou_tiret(nom.empty() || nom == login ? login : nom + " (" + login + ")");
}

// The seven cells follow the order of the columns given to populate() in the constructor; a change
// in one place needs the same change in the other.
static TbListCtrl::Ligne ligne(const Row& poste) {
    return {ou_tiret(poste.texte("poste")) + (poste.vrai("moi") ? "  " + tr("(ce poste)") : ""),
            utilisateur(poste),
            ou_tiret(poste.texte("adresse_ip")),
            ou_tiret(fmt_moment(poste.texte("date_connexion"))),
            ou_tiret(tr_libelle(poste.texte("ecran"))),  // kept in French, for stations of any language
            ou_tiret(poste.texte("fenetre")),
            ou_tiret(poste.texte("version_logiciel"))};
}

PostesConnectesPanel::PostesConnectesPanel(wxWindow* parent, DatabaseWorker& db) : Panel(parent), db_(db) {
    SetBackgroundColour(ui::C::BG);
    auto* barre = new PageToolBar(this);
    compte_ = barre->add_label("");
    compte_->SetFont(ui::bold(10));
    compte_->SetForegroundColour(ui::C::TEXT);
    barre->add_stretch();
    barre->add_button("Message à tous...", [this] { envoyer_a_tous_dialogue(this, db_); });
    // The first pair names its type so that the loop can deduce the type of the list. The action
    // is copied into the lambda, which outlives the loop.
    for (const auto& [libelle, action] : {std::pair{"Redémarrer...", commandes::REDEMARRER}, {"Arrêter...", commandes::ARRETER}})
        ordres_.push_back(barre->add_button(libelle, [this, action = action] { ordonner(action); }));
    barre->add_separator();
    barre->add_button("Actualiser", [this] { recharger(); }, ui::Habit::SECONDAIRE, "refresh");
    barre->done();

    liste_ = new TbListCtrl(this);
    liste_->populate({{"Poste", 190},
                      {"Utilisateur", 200},
                      {"Adresse IP", 120},
                      {"Connecté depuis", 130},
                      {"Écran", 200},
                      {"Fenêtre ouverte", 300},
                      {"Version", 80}},
                     {}, {.list_id = "postes_connectes", .titre = tr("Postes connectés")});
    // Counted from 0: this is "Fenêtre ouverte".
    liste_->set_stretch_columns({5});
    // Runs for a row selected as well as for one deselected, so the order buttons go off again
    // when no station is chosen.
    const auto selection = [this](wxListEvent& e) {
        const Row* poste = choisi();
        // A phone has no program of ours to stop, and this one closes by its menu.
        const bool ordonnable = poste && !poste->vrai("moi") && !poste->texte("version_logiciel").starts_with("mobile ");
        for (auto* ordre : ordres_) ordre->Enable(ordonnable);
        e.Skip();
    };
    liste_->Bind(wxEVT_LIST_ITEM_SELECTED, selection);
    liste_->Bind(wxEVT_LIST_ITEM_DESELECTED, selection);
    // Nothing is selected at first, and no event has come yet to say so.
    for (auto* ordre : ordres_) ordre->Disable();

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(barre, 0, wxEXPAND);
    pile->Add(new ui::Divider(this), 0, wxEXPAND);
    pile->Add(liste_, 1, wxEXPAND);
    SetSizer(pile);

    recharger();
}

void PostesConnectesPanel::recharger() {
    const Row* choisi = this->choisi();
    // Copied before the reading, because the row it comes from lies in postes_, which is about to
    // be replaced.
    const Value session = choisi ? (*choisi)["session_id"] : Value();
    try {
        postes_ = postes::postes_connectes(db_);
    } catch (...) {
        LOG.exception(Journal::AVERTISSEMENT, "Lecture des postes connectés");
        // Only the label changes: the last rows stay in the list and in postes_, which still match
        // each other.
        return compte_->SetLabel("Liste des postes indisponible");
    }
    std::vector<TbListCtrl::Ligne> lignes;
    // It stays at -1 if the chosen session is no longer among those read.
    int place = -1;  // of the selected station, which may have moved
    for (const Row& poste : postes_) {
        if (poste["session_id"] == session) place = static_cast<int>(lignes.size());
        lignes.push_back(ligne(poste));
    }
    compte_->SetLabelText(
        tr(lignes.size() > 1 ? a_traduire("{n} postes connectés") : a_traduire("{n} poste connecté"), {{"n", lignes.size()}}));
    // lignes_ has no value before the first reading, and so differs even from an empty list: the
    // first pass always fills the list. Later, equal rows keep their selection and scrolling.
    if (lignes_ == lignes) return;
    // Copied first, since the next line moves the rows away.
    lignes_ = lignes;
    liste_->repopulate_rows(std::move(lignes));
    liste_->set_selected_row(place);
}

// Null without a selection. The pointer leads into postes_ and is valid only until the next
// recharger().
const Row* PostesConnectesPanel::choisi() const {
    const int i = liste_->get_selected_row();
    return i < 0 ? nullptr : &postes_[i];
}

void PostesConnectesPanel::ordonner(commandes::Action action) {
    const Row* choisi = this->choisi();
    if (!choisi) return;
    const Row poste = *choisi;  // the list may be read again while the dialog is open
    const std::string nom = poste.texte("poste");
    CommandePosteDialog ordre(this, action, nom, utilisateur(poste));
    if (ordre.ShowModal() != wxID_OK) return;
    try {
        // The order is addressed to the session, not to the name of the station, which serves only
        // for display.
        commandes::ordonner(db_, poste.texte("session_id"), action, ordre.message(), ordre.delai());
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), en_utf8(ordre.GetTitle()), wxOK | wxICON_WARNING, this);
        return;
    }
    signal_reseau().emettre();
    ui::flash_status(this, tr("Ordre envoyé à {poste} : son utilisateur va être prévenu.", {{"poste", nom}}));
}

static const ecrans::Ecran ECRAN("postes_connectes", fabrique<PostesConnectesPanel>);

/*
 * Shows the phones paired with this database, the stock counts they sent and the records they
 * created, and lets the user act on each. The constructor builds three pages of one list each,
 * then charger reads the rows into vectors and shows them in the same order. A selected line is
 * therefore an index into its vector, which choisi turns into a row. Most actions go through agir,
 * which reports a failure and then reloads everything; suivre finally sets the buttons and the
 * state of the gateway to match.
 */
#include "ui/passerelle/appareils_mobiles_dialog.h"

#include "base/dates.h"
#include "config/user_prefs.h"
#include "modules/modeles.h"
#include "passerelle/comptages.h"
#include "passerelle/imports.h"
#include "passerelle/passerelle.h"
#include "services/caisse/caissiers.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/onglets.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/refus.h"
#include "ui/passerelle/fenetres_mobiles.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace {

using ui::C;

constexpr const char* TITRE = "Appareils mobiles";

// Keeps an empty cell from looking like one that failed to load.
std::string ou_tiret(const std::string& texte) {
    return texte.empty() ? "—" : texte;
}

// Whatever is not ACTIF reads as revoked, which holds because charger has already dropped the
// phones that are still waiting. A phone that is online reads "Actif — connecté".
std::string statut(const Row& telephone) {
    const std::string texte = telephone.texte("statut") == appareils::ACTIF ? tr("Actif") : tr("Révoqué");
    return telephone.vrai("en_ligne") ? tr("{statut} — connecté", {{"statut", texte}}) : texte;
}

std::string mode(const Row& telephone) {
    return telephone.texte("mode_acces") == appareils::DISTANT ? tr("À distance") : tr("Réseau local");
}

}  // namespace

AppareilsMobilesDialog::AppareilsMobilesDialog(wxWindow* parent, DatabaseWorker& db) : Dialog(parent, TITRE), db_(db) {
    aide_ = "appareils-mobiles";
    sans_echec("ui.passerelle", [&] {
        // Read once for the life of the dialog: charger takes the names in the list from here, and
        // fixer_caisse its choices.
        for (const auto& caisse : caissiers::caisses(db)) caisses_[caisse.id] = caisse.libelle;
    });
    auto* corps = new ui::Panel(this);
    auto* explication = new ui::StaticText(
        corps,
        "La passerelle laisse les téléphones Vernalis Mobile travailler sur cette base, sur le réseau local du magasin ou à "
        "distance. Chaque téléphone s'appaire une fois en scannant un QR code, puis chaque utilisateur s'y connecte avec son "
        "compte Vernalis : ses droits sont ceux du bureau, plus « Mobile — connexion sur le réseau local » ou « à distance » "
        "(Autorisations).",
        ui::font(10), C::TEXT2);
    explication->Wrap(FromDIP(920));
    auto* onglets = new ui::TabBar(
        corps, {"Téléphones", "Comptages d'inventaire reçus, à traiter", "Fiches créées sur un téléphone, à importer"});
    pages_ = new ui::Simplebook(corps, wxID_ANY);
    onglets->on_change([this](int i) { pages_->ChangeSelection(static_cast<std::size_t>(i)); });
    // The book must exist before these calls, as their panels are its children. Their order must
    // be that of the tabs, since the index of a tab is used as that of a page.
    page_telephones();
    page_comptages();
    page_fiches();

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(a_traiter_ = new ui::StaticText(corps, "", ui::bold(10.5), C::WARNING_TEXT), 0, wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(explication);
    pile->Add(rangee_passerelle(corps), 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(ui::MARGE));
    pile->Add(onglets, 0, wxEXPAND);
    pile->Add(pages_, 1, wxEXPAND);
    corps->SetSizer(pile);
    composer(new ui::Entete(this, TITRE), corps, {new ui::Button(this, "Fermer", {.id = wxID_CANCEL})});
    SetSize(FromDIP(wxSize(980, 620)));
    // Comes last because it ends in suivre, which touches the buttons of all pages and the labels
    // of the gateway.
    charger();
}

void AppareilsMobilesDialog::page_telephones() {
    const Page page = this->page(liste_telephones_, tr("Aucun téléphone : ajoutez le premier."),
                                 {{"Téléphone", 170},
                                  {"Statut", 150},
                                  {"Utilisateur", 110},
                                  {"Mode¦connexion", 95},
                                  {"Dernier contact", 125},
                                  {"Adresse IP", 115},
                                  {"Caisse", 110}});
    bouton(
        page, "Ajouter un téléphone...",
        [this] {
            // Pairing needs a running gateway. If the start fails, agir shows why, there is no
            // instance and the pairing dialog does not open.
            agir("Passerelle mobile", [this] {
                // Lives inside the action, so the busy cursor is gone before a message or the next
                // dialog appears.
                const wxBusyCursor attente;
                passerelle::demarrer(db_);
            });
            if (const Passerelle* ici = passerelle::instance()) AppairageDialog(this, db_, *ici).ShowModal();
            // agir reloaded before the pairing; this second time brings in the phone just added.
            charger();
        },
        ui::Habit::PRIMAIRE);
    caisse_ = bouton(page, "Caisse de vente...", [this] { fixer_caisse(); });
    revoquer_ = bouton(
        page, "Révoquer",
        [this] {
            // Points into telephones_. It may be used inside the action, which agir runs before it
            // reloads the vector, but not after agir returns.
            const Row* t = choisi(liste_telephones_, telephones_);
            if (t && ui::messageBox(tr("Révoquer « {nom} » ? Le téléphone sera déconnecté et effacera sa copie des fiches.",
                                       {{"nom", ou_tiret(t->texte("nom"))}}),
                                    "Révoquer", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES)
                agir(TITRE, [&] { appareils::revoquer(db_, t->entier("id")); });
        },
        ui::Habit::DANGER);
    // suivre enables this for a phone that is not active, so an active one has to be revoked
    // first.
    supprimer_ = bouton(page, "Supprimer", [this] {
        if (const Row* t = choisi(liste_telephones_, telephones_))
            agir(TITRE, [&] { appareils::supprimer(db_, t->entier("id")); });
    });
    page.boutons->AddStretchSpacer();
    bouton(page, "Actualiser", [this] { charger(); });
}

void AppareilsMobilesDialog::page_comptages() {
    // The 0 leaves out wxLC_SINGLE_SEL, so several counts can be selected and validated together.
    const Page page = this->page(
        liste_comptages_, tr("Rien ne vous attend ici."),
        {{"Dépôt", 110}, {"Reçu le", 125}, {"Utilisateur", 110}, {"Téléphone", 150}, {"Articles", 70, Alignement::DROITE}}, 0);
    // A double click or Enter does what the button does, so valider_comptages checks the selection
    // itself.
    liste_comptages_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { valider_comptages(); });
    valider_ = bouton(page, "Valider...", [this] { valider_comptages(); });
    rejeter_comptage_ = bouton(page, "Rejeter...", [this] {
        const Row* c = choisi(liste_comptages_, comptages_);
        const std::string motif =
            c ? demander_texte(this, "Rejeter le comptage", "Motif du rejet :", demande_d_annulation("Rejeter")) : "";
        // Without a reason nothing is rejected and nothing is reloaded; the same goes when no line
        // was chosen.
        if (!motif.empty()) agir(TITRE, [&] { comptages::rejeter(db_, c->entier("id"), motif); });
    });
}

void AppareilsMobilesDialog::page_fiches() {
    const auto DROITE = Alignement::DROITE;
    // The figures are how many records of each kind a batch holds, and a batch is imported or
    // rejected by its own id.
    const Page page = this->page(liste_lots_, tr("Rien ne vous attend ici."),
                                 {{"Reçu le", 125},
                                  {"Utilisateur", 110},
                                  {"Téléphone", 150},
                                  {"Familles", 75, DROITE},
                                  {"Articles", 75, DROITE},
                                  {"Clients", 75, DROITE},
                                  {"Fournisseurs", 95, DROITE}});
    liste_lots_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { importer(); });
    importer_ = bouton(page, "Voir et importer...", [this] { importer(); });
    rejeter_lot_ = bouton(page, "Rejeter...", [this] {
        const Row* lot = choisi(liste_lots_, lots_);
        const std::string motif =
            lot ? demander_texte(this, "Rejeter les fiches", "Motif du rejet :", demande_d_annulation("Rejeter")) : "";
        if (!motif.empty()) agir("Fiches du téléphone", [&] { imports::rejeter(db_, lot->entier("id"), motif); });
    });
}

// Builds the labels and the button that suivre keeps up to date; they are created empty or with a
// first text that the first load corrects.
wxSizer* AppareilsMobilesDialog::rangee_passerelle(wxWindow* corps) {
    auto* pile = new wxBoxSizer(wxVERTICAL);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    etat_ = new ui::StaticText(corps, "", ui::bold(10.5));
    empreinte_ = new ui::StaticText(corps, "", ui::font(9), C::TEXT2, wxST_ELLIPSIZE_MIDDLE);
    auto* auto_ = new ui::CheckBox(corps, "Démarrer avec Vernalis sur ce poste", load_passerelle_prefs().demarrage_auto);
    // Kept at once, without waiting for the dialog to close. It concerns the next start and leaves
    // the gateway as it is now.
    auto_->Bind(wxEVT_CHECKBOX, [](wxCommandEvent& e) { save_passerelle_demarrage_auto(e.IsChecked()); });
    bascule_ = new ui::Button(corps, "Démarrer", [this] { basculer_passerelle(); });
    rangee->Add(etat_, 1, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::MARGE));
    rangee->Add(auto_, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::MARGE));
    rangee->Add(bascule_, 0, wxALIGN_CENTER_VERTICAL);
    pile->Add(rangee, 0, wxEXPAND);
    pile->Add(empreinte_, 0, wxEXPAND);  // whole: it is compared with what the phone shows
    return pile;
}

// Makes one page of the book: a list with a row of buttons below. The list is handed back through
// the reference, which sets the caller's member, and the panel and sizer are returned for bouton
// to fill.
AppareilsMobilesDialog::Page AppareilsMobilesDialog::page(TbListCtrl*& liste, const std::string& vide,
                                                          const std::vector<TbListCtrl::Colonne>& colonnes, long style) {
    auto* panneau = new ui::Panel(pages_);
    liste = new TbListCtrl(panneau, wxLC_HRULES | wxBORDER_NONE | style);
    // Columns only; the rows come from charger, which replaces them at each reload.
    liste->populate(colonnes, {});
    liste->set_texte_vide(vide);
    liste->SetMinSize(FromDIP(wxSize(-1, 110)));
    // Losing a selection matters as much as gaining one, since buttons must be disabled again.
    // Skip lets the list go on with its own handling.
    for (const auto& evenement : {wxEVT_LIST_ITEM_SELECTED, wxEVT_LIST_ITEM_DESELECTED})
        liste->Bind(evenement, [this](wxListEvent& e) {
            e.Skip();
            suivre();
        });
    auto* boutons = new wxBoxSizer(wxHORIZONTAL);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(liste, 1, wxEXPAND);
    pile->Add(boutons, 0, wxEXPAND | wxTOP, FromDIP(ui::ECART));
    panneau->SetSizer(pile);
    pages_->AddPage(panneau, wxString());
    return {panneau, boutons};
}

// The returned pointer is worth keeping only for a button that suivre enables or disables; the
// panel owns it.
ui::Button* AppareilsMobilesDialog::bouton(const Page& page, const char* libelle, ui::Action action, ui::Habit habit) {
    auto* bouton = new ui::Button(page.panneau, libelle, {.action = std::move(action), .habit = habit});
    page.boutons->Add(bouton, 0, wxRIGHT, FromDIP(ui::ECART));
    return bouton;
}

void AppareilsMobilesDialog::charger() {
    // Emptied first, so that a failed read leaves a list empty instead of showing old rows. Those
    // read before the failure are still shown.
    telephones_.clear();
    comptages_.clear();
    lots_.clear();
    try {
        telephones_ = appareils::tous(db_);
        // Taken out of the vector itself and not just skipped in the display: otherwise the lines
        // below would no longer match their index.
        std::erase_if(telephones_, [](const Row& t) { return t.texte("statut") == appareils::EN_ATTENTE; });
        comptages_ = comptages::en_attente(db_);
        lots_ = imports::en_attente(db_);
        a_traiter_->SetLabelText(appareils::a_traiter(db_));
        // Hidden when there is nothing to deal with; the Layout at the end of suivre closes the
        // gap.
        a_traiter_->Show(!a_traiter_->GetLabelText().empty());
    } catch (const std::exception& e) {
        ui::messageBox(tr("Lecture des appareils impossible :\n{e}", {{"e", refus::raison(e)}}), TITRE, wxOK | wxICON_ERROR,
                       this);
    }
    std::vector<TbListCtrl::Ligne> lignes;
    for (const Row& t : telephones_) {
        // A phone with no caisse, or with one that is not in caisses_, shows a dash.
        const auto caisse = caisses_.find(t.entier("caisse_id"));
        lignes.push_back({ou_tiret(t.texte("nom")), statut(t), ou_tiret(t.texte("utilisateur")), mode(t),
                          ou_tiret(fmt_moment(t.texte("vu_le"))), ou_tiret(t.texte("adresse_ip")),
                          caisse == caisses_.end() ? "—" : caisse->second});
    }
    liste_telephones_->repopulate_rows(std::move(lignes));
    // The vector was moved from, so it is cleared to a known state before being filled again.
    lignes.clear();
    for (const Row& c : comptages_)
        lignes.push_back({c["depot_code"], fmt_moment(c.texte("recu_le")), ou_tiret(c.texte("login")),
                          ou_tiret(c.texte("appareil")), c["nb_lignes"]});
    liste_comptages_->repopulate_rows(std::move(lignes));
    lignes.clear();
    for (const Row& l : lots_)
        lignes.push_back({fmt_moment(l.texte("recu_le")), ou_tiret(l.texte("login")), ou_tiret(l.texte("appareil")),
                          l["familles"], l["articles"], l["clients"], l["fournisseurs"]});
    liste_lots_->repopulate_rows(std::move(lignes));
    suivre();
}

// Runs after each load and each change of selection. It works everything out afresh from the
// gateway and the three lists, so no state has to be kept between calls.
void AppareilsMobilesDialog::suivre() {
    // Null while the gateway is stopped here; the text, its colour, the fingerprint and the button
    // all follow from that.
    const Passerelle* ici = passerelle::instance();
    etat_->SetLabelText(ici ? tr("Passerelle en marche : {adresse}", {{"adresse", ici->adresse()}})
                            : tr("Passerelle arrêtée sur ce poste"));
    etat_->SetForegroundColour(ici ? C::TEXT : C::TEXT2);
    empreinte_->SetLabelText(ici && !ici->empreinte().empty() ? tr("Empreinte du certificat : {e}", {{"e", ici->empreinte()}})
                                                              : "");
    bascule_->SetLabel(ici ? "Arrêter" : "Démarrer");

    const Row* t = choisi(liste_telephones_, telephones_);
    const bool actif = t && t->texte("statut") == appareils::ACTIF;
    caisse_->Enable(actif);
    revoquer_->Enable(actif);
    // The opposite of the two above, but still off when no phone is chosen.
    supprimer_->Enable(t && !actif);
    const std::size_t comptages = liste_comptages_->get_selected_rows().size();
    valider_->Enable(comptages > 0);
    // With two counts selected, validating is possible but rejecting is not, as a reason goes with
    // a single count.
    rejeter_comptage_->Enable(comptages == 1);
    importer_->Enable(choisi(liste_lots_, lots_));
    rejeter_lot_->Enable(choisi(liste_lots_, lots_));
    // The texts have changed width, and the notice at the top, which has the same parent, may have
    // appeared or gone.
    etat_->GetParent()->Layout();
}

// Gives null when nothing is selected or the index is out of range. The pointer is good until the
// next charger, which clears the vectors.
const Row* AppareilsMobilesDialog::choisi(const TbListCtrl* liste, const std::vector<Row>& lignes) const {
    const int ligne = liste->get_selected_row();
    return ligne >= 0 && ligne < static_cast<int>(lignes.size()) ? &lignes[static_cast<std::size_t>(ligne)] : nullptr;
}

void AppareilsMobilesDialog::agir(const char* titre, const ui::Action& action) {
    try {
        action();
    } catch (const std::exception& e) {
        ui::messageBox(refus::raison(e), titre, wxOK | wxICON_WARNING, this);
    }
    // Reloads after a failure too, so the lists show what is really stored. Pointers got from
    // choisi end here.
    charger();
}

void AppareilsMobilesDialog::basculer_passerelle() {
    agir("Passerelle mobile", [this] {
        const wxBusyCursor attente;
        // Decided when the button is pressed, not from its label, which may be out of date if the
        // gateway changed meanwhile.
        if (passerelle::instance())
            passerelle::arreter();
        else
            passerelle::demarrer(db_);
    });
}

void AppareilsMobilesDialog::fixer_caisse() {
    const Row* telephone = choisi(liste_telephones_, telephones_);
    if (!telephone) return;
    std::vector<std::string> libelles = {tr("Aucune (caisse par défaut)")};
    // Runs parallel to libelles: the position chosen in one gives the id in the other. Id 0 at the
    // head stands for no caisse.
    std::vector<std::int64_t> ids = {0};
    std::size_t actuelle = 0;
    for (const auto& [id, libelle] : caisses_) {
        // The size before the insertion is the position this caisse is about to take. With caisses
        // 4 and 7 and a phone on 7, ids holds 0 and 4 at that point, so entry 2 is preselected. A
        // caisse not found leaves entry 0.
        if (id == telephone->entier("caisse_id")) actuelle = ids.size();
        libelles.push_back(libelle);
        ids.push_back(id);
    }
    const int choisie =
        demander_choix(this, "Caisse de vente", "Caisse où ce téléphone vend quand il n'en choisit pas :", libelles, actuelle);
    // A negative answer means that nothing was chosen, and the phone keeps its caisse; 0 is a real
    // choice that removes it.
    if (choisie >= 0)
        agir(TITRE, [&] { appareils::fixer_caisse(db_, telephone->entier("id"), ids[static_cast<std::size_t>(choisie)]); });
}

void AppareilsMobilesDialog::valider_comptages() {
    std::set<std::int64_t> ids;
    // Indexes are used directly, which relies on the list and comptages_ having been filled
    // together by charger.
    for (const int ligne : liste_comptages_->get_selected_rows())
        ids.insert(comptages_[static_cast<std::size_t>(ligne)].entier("id"));
    if (ids.empty()) return;
    // The differences are worked out inside the action, so a failure there is reported like one in
    // the dialog. The lists are reloaded once the dialog closes.
    agir("Valider le comptage",
         [&] { ValidationComptagesDialog(this, db_, ids, comptages_service::previsualiser_ecarts(db_, ids)).ShowModal(); });
}

void AppareilsMobilesDialog::importer() {
    // Also reached by activating a line, so the selection is checked here and not left to the
    // state of the button.
    if (const Row* lot = choisi(liste_lots_, lots_))
        agir("Fiches du téléphone", [&] { ImportFichesDialog(this, db_, lot->entier("id")).ShowModal(); });
}

// A static object, so the command is declared as the program starts. The dialog is local to the
// call and is destroyed once closed; the window must have a database, as its pointer is
// dereferenced.
static const commandes_fenetre::Lancement APPAREILS({
    .id = "appareils_mobiles",
    .lancer =
        [](FenetrePrincipale& fenetre) {
            AppareilsMobilesDialog(&fenetre, *fenetre.db()).ShowModal();
            return false;
        },
});

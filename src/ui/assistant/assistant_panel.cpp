/*
 * Runs the conversation with the assistant, in a panel that can be docked or float in a window of
 * its own. servir gives it a database and starts afresh when the database, the user or the right
 * changes. A question goes through demander to the assistant, and recevoir takes the answer: it
 * keeps the context for the next question, adds the text to the conversation, offers buttons and
 * opens a table of several rows. What concerns the surrounding window, such as opacity, place or
 * the current screen, goes through the callbacks of hote_.
 */
#include "ui/assistant/assistant_panel.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "config/user_prefs.h"
#include "services/droits/rbac.h"
#include "ui/aide/aide_window.h"
#include "ui/assistant/tableau_reponse.h"
#include "ui/outils/icons.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

using assistant::Reponse;
using ui::C;

namespace {

const Journal LOG("ui.assistant.assistant_panel");
constexpr int HAUTEUR_SAISIE = 60, MASCOTTE = 26;

/// Null without its drawing.
wxWindow* mascotte(wxWindow* parent) {
    const auto chemin = resource_path("assets/assistant/nilo.svg");
    const auto dessin = fichiers::lire(chemin);
    // The picture is 26 wide and 26 * 115 / 100 = 29 high, in whole numbers. A file that can't be
    // read gives an empty bundle, hence null, and the header does without the picture.
    const auto image = dessin ? wxBitmapBundle::FromSVG(dessin->c_str(), {MASCOTTE, MASCOTTE * 115 / 100}) : wxBitmapBundle();
    return image.IsOk() ? new wxStaticBitmap(parent, wxID_ANY, image) : nullptr;
}

/// A single row needs no window: "CA HT : 1 500".
std::string en_ligne(const Tableau& t) {
    std::vector<std::string> cellules;
    // Reads the first row only, so the table must have one; recevoir calls this when there is
    // exactly one. Cells are joined as "CA HT : 1 500 · Marge : 300", with a dash for an empty
    // value.
    for (std::size_t i = 0; i < t.colonnes.size(); ++i)
        cellules.push_back(
            tr_valeur(tr(t.colonnes[i].titre), affichage::valeur(t.lignes.front().valeurs[i], t.colonnes[i].donnee, "—")));
    return joindre(cellules, " · ");
}

}  // namespace

AssistantPanel::AssistantPanel(wxWindow* parent, Hote hote) : Panel(parent), hote_(std::move(hote)) {
    SetBackgroundColour(C::SURFACE);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(creer_entete(), 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
    opacite_ = new wxBoxSizer(wxHORIZONTAL);
    opacite_->Add(new ui::StaticText(this, "Opacité", ui::font(9), C::TEXT2), 0, wxALIGN_CENTER_VERTICAL);
    // Starts at the maximum only until montrer_place sets the real opacity.
    curseur_ = new wxSlider(this, wxID_ANY, ASSISTANT_OPACITE_MAX, ASSISTANT_OPACITE_MIN, ASSISTANT_OPACITE_MAX);
    opacite_->Add(curseur_, 1, wxALIGN_CENTER_VERTICAL | wxLEFT | wxRIGHT, FromDIP(ui::ECART));
    opacite_->Add(pourcent_ = new ui::StaticText(this, "", ui::font(9), C::TEXT2), 0, wxALIGN_CENTER_VERTICAL);
    pile->Add(opacite_, 0, wxEXPAND | wxLEFT | wxRIGHT | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(new ui::Divider(this), 0, wxEXPAND);
    pile->Add(conversation_ = new Conversation(this, [this](const std::string& exemple) { demander(exemple); }), 1, wxEXPAND);
    pile->Add(choix_ = new ecran::ZoneDefilante(this), 0, wxEXPAND | wxLEFT | wxRIGHT, FromDIP(ui::ECART));
    choix_->SetSizer(new wxBoxSizer(wxVERTICAL));
    choix_->Hide();
    pile->Add(new ui::Divider(this), 0, wxEXPAND);
    pile->Add(creer_saisie(), 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
    SetSizer(pile);

    // Moving the slider applies the opacity at once with retenir false; the end of the movement
    // sends it again with true, so it isn't retained at every step.
    const auto regler = [this](bool retenir) {
        pourcent_->SetLabelText(affichage::taux(curseur_->GetValue(), 0));
        hote_.opacite(curseur_->GetValue(), retenir);
    };
    curseur_->Bind(wxEVT_SLIDER, [regler](wxCommandEvent&) { regler(false); });
    curseur_->Bind(wxEVT_SCROLL_CHANGED, [regler](wxScrollEvent&) { regler(true); });
    // This hook sees a key before the field that has the keyboard. Escape is taken only while the
    // table is shown; otherwise it goes on its way like the other keys.
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        if (e.GetKeyCode() == 'A' && e.GetModifiers() == (wxMOD_CONTROL | wxMOD_SHIFT))
            CallAfter(hote_.masquer);  // as the main window does, whose menus a window of its own doesn't have
        else if (e.GetKeyCode() == WXK_ESCAPE && tableau_ && tableau_->IsShown())
            tableau_->Close();  // the keyboard stays where the next question is typed
        else
            e.Skip();
    });
    // Comes last because it writes to the field, the buttons and the conversation, which must all
    // exist by then.
    accueillir();
}

AssistantPanel::~AssistantPanel() = default;

wxSizer* AssistantPanel::creer_entete() {
    auto* entete = new wxBoxSizer(wxHORIZONTAL);
    if (wxWindow* image = mascotte(this)) entete->Add(image, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::ECART));
    entete->Add(new ui::StaticText(this, NOM_ASSISTANT, ui::bold(12)), 1, wxALIGN_CENTER_VERTICAL);
    const auto bouton = [&](const char* libelle, const char* icone, const ui::Action& action) {
        auto* b = new ui::Button(this, libelle, {.action = action, .habit = ui::Habit::DISCRET, .icone = icone});
        entete->Add(b, 0, wxALIGN_CENTER_VERTICAL);
        return b;
    };
    // Not from here: the panel goes to another window.
    place_ = bouton("Détacher dans une fenêtre flottante", "detacher", [this] { CallAfter(hote_.changer_de_place); });
    bouton("Masquer l'assistant", "close", [this] { CallAfter(hote_.masquer); });
    return entete;
}

wxSizer* AssistantPanel::creer_saisie() {
    auto* pile = new wxBoxSizer(wxVERTICAL);
    saisie_ = new ui::TextCtrl(this, tr("Posez votre question à {nom}…", {{"nom", NOM_ASSISTANT}}), wxTE_MULTILINE);
    saisie_->SetMinSize(FromDIP(wxSize(-1, HAUTEUR_SAISIE)));
    saisie_->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) { sur_touche(e); });
    pile->Add(saisie_, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(etat_ = new ui::StaticText(this, "", ui::font(9), C::TEXT2, wxST_ELLIPSIZE_END), 1, wxALIGN_CENTER_VERTICAL);
    const auto avis = [&](const char* libelle, const char* icone, assistant::historique::Avis valeur) {
        auto* b = new ui::Button(this, libelle,
                                 {.action = [this, valeur] { noter(valeur); }, .habit = ui::Habit::DISCRET, .icone = icone});
        rangee->Add(b, 0, wxALIGN_CENTER_VERTICAL);
        return b;
    };
    // Both buttons are hidden by vider_choix and come back in proposer only for an answer that has
    // a history id.
    utile_ = avis("Réponse utile", "pouce", assistant::historique::UTILE);
    a_ameliorer_ = avis("Réponse à améliorer", "pouce_bas", assistant::historique::A_AMELIORER);
    envoyer_ = new ui::Button(this, "Envoyer", {.action = [this] { envoyer(); }, .habit = ui::Habit::PRIMAIRE});
    rangee->Add(envoyer_, 0, wxLEFT, FromDIP(ui::ECART));
    pile->Add(rangee, 0, wxEXPAND);
    return pile;
}

// Who asks, and from where -------------------------------------------------------------------------------------------------

void AssistantPanel::servir(DatabaseWorker* db) {
    const bool permis = db && rbac().can("assistant", "LIST");
    // User and right in one text, such as "12+" or "12-", empty without a database. Comparing it
    // notices another user or a changed right on the same database; accueillir reads the right
    // back from the last character.
    const std::string qui = db ? std::to_string(rbac().user_id()) + (permis ? "+" : "-") : "";
    if (db == db_ && qui == qui_) return;
    db_ = db;
    qui_ = qui;
    // The table window was built on the former database, and its rows were an answer to the former
    // user, so it goes before the new conversation starts.
    if (tableau_) ui::detruire(tableau_);
    accueillir();
    // Prepares the assistant ahead of the first question. The preparation's own result isn't used:
    // the comma makes the request return 0, which its callback ignores, and a failure is only
    // logged.
    if (permis)
        prechauffage_.demander(
            *db_, [](DatabaseWorker&) { return assistant::prechauffer(), 0; }, [](int) {},
            [](const std::string& echec) { LOG.avertir("Préparation de l'assistant : %s", {echec}); });
}

void AssistantPanel::accueillir() {
    // Pending requests are dropped first, so that an answer to an earlier question doesn't turn up
    // in the new conversation or bring back its context.
    for (ui::Lecture* lecture : {&prechauffage_, &reponse_, &avis_}) lecture->oublier();
    contexte_ = {};
    precedente_.clear();
    a_noter_.reset();
    if (!saisie_->valeur().empty()) saisie_->mettre("");  // an empty one keeps its hint
    dire("");
    vider_choix();
    // Without a database qui_ is empty, so this is false too. The sample questions below, which
    // need the database, are therefore asked for only when there is one.
    const bool permis = qui_.ends_with('+');
    saisie_->Enable(permis);
    envoyer_->Enable(permis);
    conversation_->commencer(
        !db_      ? tr("Aucune base n'est ouverte.")
        : !permis ? tr("Vous n'avez pas accès à l'assistant virtuel. Demandez ce droit à votre administrateur.")
                  : tr("Bonjour, je suis {nom} ! Essayez :", {{"nom", NOM_ASSISTANT}}) + "\n• " +
                        joindre(assistant::premieres_questions(*db_), "\n• ") + "\n\n" +
                        (langues::langue() == "fr" ? ""
                                                   : tr("Posez vos questions en français : c'est la langue que {nom} comprend.",
                                                        {{"nom", NOM_ASSISTANT}}) +
                                                         "\n") +
                        tr("Entrée envoie ; Maj+Entrée ajoute une ligne."));
    Layout();
}

void AssistantPanel::montrer_place(bool flottant, int opacite) {
    // Docked, the panel keeps a minimum width; floating, its window is free to shrink.
    SetMinSize(flottant ? wxDefaultSize : FromDIP(wxSize(LARGEUR, -1)));
    curseur_->SetValue(opacite);
    // Setting the slider from code doesn't go through regler, so the percentage is written here as
    // well.
    pourcent_->SetLabelText(affichage::taux(opacite, 0));
    opacite_->ShowItems(flottant);
    // Without a compositor, a desktop makes nothing transparent.
    auto* fenetre = dynamic_cast<wxTopLevelWindow*>(wxGetTopLevelParent(this));
    // The panel may not stand in a top-level window of the expected kind; the cast then gives null
    // and the slider stays disabled.
    const bool possible = flottant && fenetre && fenetre->CanSetTransparent();
    curseur_->Enable(possible);
    curseur_->SetToolTip(en_wx(possible ? tr("Transparence de la fenêtre de l'assistant")
                                        : tr("Ce bureau ne sait pas rendre une fenêtre transparente.")));
    place_->SetBitmap(ui::get_icon(flottant ? "ancrer" : "detacher", 18, C::TEXT2));
    place_->SetToolTip(flottant ? "Ancrer à droite de la fenêtre" : "Détacher dans une fenêtre flottante");
    CallAfter([this] { conversation_->descendre(); });  // its lines are broken anew
}

void AssistantPanel::prendre_le_clavier() {
    if (!saisie_->IsEnabled()) return;
    saisie_->SetFocus();
    saisie_->SetInsertionPointEnd();
}

// Gives the owner for the help and table windows. Docked, that is the window around the panel;
// floating, it is the parent of the floating window, so that what is opened doesn't depend on a
// window that goes away when the panel is docked again.
wxWindow* AssistantPanel::fenetre() const {
    wxWindow* mienne = wxGetTopLevelParent(GetParent());
    return mienne->GetParent() ? wxGetTopLevelParent(mienne->GetParent()) : mienne;
}

// A question ---------------------------------------------------------------------------------------------------------------

void AssistantPanel::sur_touche(wxKeyEvent& e) {
    const int touche = e.GetKeyCode();
    // With Shift held, Enter falls to the last branch and adds a line. The up arrow recalls the
    // last question only in an empty field, so it still moves the cursor in a text being typed.
    if ((touche == WXK_RETURN || touche == WXK_NUMPAD_ENTER) && !e.ShiftDown()) {
        envoyer();
    } else if (touche == WXK_UP && saisie_->valeur().empty() && !precedente_.empty()) {
        saisie_->mettre(precedente_);
        saisie_->SetInsertionPointEnd();
    } else {
        e.Skip();
    }
}

void AssistantPanel::envoyer() {
    demander(saisie_->valeur());
}

void AssistantPanel::demander(const std::string& demandee, bool chiffres) {
    // A copy of its own: the text given may belong to a button that vider_choix removes below.
    const std::string question(rogner(demandee));
    // Samples, choices and links also end up here without the send button, so its state is tested
    // for them all. It is enabled only with a database and the right, which is what makes the use
    // of db_ below valid.
    if (question.empty() || !envoyer_->IsEnabled()) return;
    precedente_ = question;
    saisie_->mettre("");
    vider_choix();
    conversation_->ajouter_question(question);
    dire("Recherche en cours…");
    prendre_le_clavier();

    // The screen and the wish for figures are added to a copy, for this question alone; contexte_
    // changes only when an answer arrives.
    assistant::Contexte contexte = contexte_;
    contexte.ecran = hote_.ecran();
    contexte.chiffres = chiffres;
    // A failure is shown as an answer too, through recevoir: its text is the error, the context
    // stays as it was, and having no history id it can't be rated.
    reponse_.demander(
        *db_, [question, contexte](DatabaseWorker& db) { return assistant::demander(db, question, contexte); },
        [this, question](const Reponse& reponse) { recevoir(question, reponse); },
        [this, question](const std::string& echec) { recevoir(question, {.texte = echec, .contexte = contexte_}); });
}

void AssistantPanel::recevoir(const std::string& question, const Reponse& reponse) {
    contexte_ = reponse.contexte;
    a_noter_ = reponse.historique_id;
    std::string texte = reponse.texte;
    // No row adds nothing, a single one is written under the text, and from two on the table gets
    // its window, after the buttons are in place.
    const std::size_t lignes = reponse.tableau ? reponse.tableau->lignes.size() : 0;
    if (lignes == 1) texte += "\n" + en_ligne(*reponse.tableau);
    std::vector<std::string> details;
    for (const std::string& detail : {reponse.source, reponse.periode, reponse.perimetre})
        if (!detail.empty()) details.push_back(detail);
    std::vector<Conversation::Lien> liens;
    for (const assistant::Action& a : reponse.renvois) liens.push_back({a.libelle, [this, a] { agir(a); }});
    conversation_->ajouter_reponse(texte, details, !reponse.source.empty(), liens);
    dire("");
    proposer(question, reponse);
    if (lignes > 1) ouvrir_tableau(question, reponse);
}

// What an answer offers ----------------------------------------------------------------------------------------------------

void AssistantPanel::vider_choix() {
    // One of them may be what was pressed.
    for (wxSizerItem* item : choix_->GetSizer()->GetChildren())
        if (wxWindow* bouton = item->GetWindow()) ui::detruire(bouton);
    // Only empties the sizer of its items; the buttons themselves were handed to ui::detruire just
    // above, which needed the list still full.
    choix_->GetSizer()->Clear();
    choix_->Hide();
    for (ui::Button* avis : {utile_, a_ameliorer_}) avis->Hide();
    Layout();
}

void AssistantPanel::proposer(const std::string& question, const Reponse& reponse) {
    const auto bouton = [&](const std::string& libelle, ui::Action action) {
        auto* b = new ui::Button(choix_, "", std::move(action));
        // A button would cut a long one at both ends.
        wxClientDC dc(b);
        dc.SetFont(ui::bold(10));
        // Measured in the font set just above, the label is cut at its end to the panel's width
        // less 60 scaled units: at scale 1, a panel 360 wide leaves 300 for the text.
        b->SetLabelText(en_utf8(
            wxControl::Ellipsize(en_wx(libelle), dc, wxELLIPSIZE_END, GetClientSize().x - FromDIP(60), wxELLIPSIZE_FLAGS_NONE)));
        choix_->GetSizer()->Add(b, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART / 2));
        return b;
    };
    // A choice asks its number, not its text: pressing "2. …" sends "2", as if the user had typed
    // it, and the context kept from the answer goes with it. The tooltip holds the whole text,
    // since the label may be cut.
    for (std::size_t i = 0; i < reponse.choix.size(); ++i) {
        const std::string numero = std::to_string(i + 1);
        bouton(numero + ". " + reponse.choix[i], [this, numero] { demander(numero); })->SetToolTip(en_wx(reponse.choix[i]));
    }
    // The same test as in recevoir, so the button appears exactly when a table was opened. It
    // keeps its own copy of the answer and can show the table after it was closed.
    if (reponse.tableau && reponse.tableau->lignes.size() > 1)
        bouton(tr("Revoir le tableau"), [this, question, reponse] { ouvrir_tableau(question, reponse); });
    for (const assistant::Action& a : reponse.actions) bouton(a.libelle, [this, a] { agir(a); });
    // Enabling them again undoes what noter did for the previous answer.
    for (ui::Button* avis : {utile_, a_ameliorer_}) {
        avis->Show(reponse.historique_id.has_value());
        avis->Enable();
    }
    // On a low screen they scroll, and what was asked back stays in view.
    const int hauteur = choix_->GetSizer()->GetMinSize().y;
    // At most half the height of the conversation: with 400 there and 300 of buttons, the zone
    // gets 200 and scrolls. With no button the height is 0 and the zone stays hidden.
    choix_->SetMinSize({-1, std::min(hauteur, conversation_->GetSize().y / 2)});
    choix_->Show(hauteur > 0);
    choix_->FitInside();
    Layout();
    conversation_->descendre();
}

// Help opens at once, and a screen once the current event is over, with a copy of the action since
// the button may be gone by then. The remaining types ask the target as a new question, with
// figures only for DEMANDER_CHIFFRES.
void AssistantPanel::agir(const assistant::Action& a) {
    if (a.type == assistant::Action::OUVRIR_RUBRIQUE)
        AideWindow::afficher(fenetre(), a.cible, a.sous_titre);
    else if (a.type == assistant::Action::OUVRIR_ECRAN)
        CallAfter([this, a] {
            if (!hote_.ouvrir(a.cible)) dire("Fermez d'abord la fenêtre ouverte.");
        });
    else
        demander(a.cible, a.type == assistant::Action::DEMANDER_CHIFFRES);
}

void AssistantPanel::ouvrir_tableau(const std::string& question, const Reponse& reponse) {
    // One table window serves all answers: it is created at the first need and then refilled,
    // until servir removes it.
    if (!tableau_) tableau_ = new TableauReponse(fenetre(), *db_);
    tableau_->montrer(question, reponse);
    tableau_->apparaitre(*this);
}

void AssistantPanel::noter(assistant::historique::Avis avis) {
    // Disabled at once so that an answer is rated only once; proposer enables them for the next
    // one.
    for (ui::Button* bouton : {utile_, a_ameliorer_}) bouton->Disable();
    dire("Merci pour votre avis.");
    prendre_le_clavier();
    // The id is copied now, as a_noter_ will change with the next answer. It has a value because
    // the buttons are shown only then. The thanks don't wait for the writing, whose failure is
    // only logged.
    avis_.demander(
        *db_, [id = a_noter_.value(), avis](DatabaseWorker& db) { return assistant::historique::noter(db, id, avis); },
        [](bool) {}, [](const std::string& echec) { LOG.avertir("Avis non enregistré : %s", {echec}); });
}

void AssistantPanel::dire(std::string_view etat) {
    etat_->SetLabel(etat);
}

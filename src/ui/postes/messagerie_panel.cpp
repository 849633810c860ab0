/*
 * Shows the people one can write to beside the conversation with the chosen one, and sends
 * messages to one person or to everybody. recharger() reads the people, keeps or replaces the
 * choice and ends in montrer_fil(), which reads the messages and has derouler() write them out.
 * The choice is held as a login in choisie_, so it outlives a new list; courante() turns it back
 * into an entry. List and thread are filled again only when what was read differs from what is
 * shown. The panel and the dialog at the end both send through tenter(), which reports failures
 * and raises the network signal on success.
 */
#include "ui/postes/messagerie_panel.h"

#include "base/dates.h"
#include "base/textes.h"
#include "services/droits/rbac.h"
#include "services/postes/messages.h"
#include "services/postes/presence.h"
#include "services/postes/signal_reseau.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/icons.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/vlbox.h>
#include <wx/wupdlock.h>

using ui::C;

static const Journal LOG("ui.postes.messagerie");
static constexpr const char* TOUS = "";  // the login of nobody

/// A dot before each name is green while its user is connected; what he wrote and was not read yet is counted after it.
class MessageriePanel::Liste : public ui::AEchelle<wxVListBox> {
public:
    Liste(wxWindow* parent, const std::vector<Entree>& entrees)
        : AEchelle(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxBORDER_NONE),
          entrees_(entrees) {
        SetBackgroundColour(C::SURFACE);
        SetMinSize(FromDIP(wxSize(260, -1)));
    }

private:
    wxCoord OnMeasureItem(std::size_t) const override { return FromDIP(36); }
    void OnDrawBackground(wxDC& dc, const wxRect& place, std::size_t n) const override {
        dc.SetPen(*wxTRANSPARENT_PEN);
        dc.SetBrush(wxBrush(IsSelected(n) ? C::SELECTED : C::SURFACE));
        dc.DrawRoundedRectangle(place, FromDIP(6));
    }
    void OnDrawItem(wxDC& dc, const wxRect& place, std::size_t n) const override {
        const Entree& entree = entrees_[n];
        const int milieu = place.y + place.height / 2, debut = place.x + FromDIP(34);
        // Right limit of the name; a badge moves it to the left. With a row 260 pixels wide at x =
        // 0 and no scaling, it starts at 259 - 12 = 247. A count 7 pixels wide makes a badge of
        // 21, so the limit becomes 226 and the name gets 226 - 8 - 34 = 184 pixels.
        int fin = place.GetRight() - FromDIP(12);
        // Centres the text by the height of the font that the dc holds at that moment, so
        // SetFont() has to come before each use.
        const auto ecrire = [&](const wxString& texte, int x, const wxColour& couleur) {
            dc.SetTextForeground(couleur);
            dc.DrawText(texte, x, milieu - dc.GetCharHeight() / 2);
        };
        if (entree.login == TOUS) {
            const wxBitmap icone = ui::get_icon("tous", 18, C::ACCENT).GetBitmapFor(this);
            dc.DrawBitmap(icone, place.x + FromDIP(9), milieu - icone.GetLogicalHeight() / 2);
        } else {
            // Somebody connected gets a full disc, anybody else a ring filled with the colour of
            // the surface.
            dc.SetPen(wxPen(entree.connecte ? C::SUCCESS : C::TEXT3, FromDIP(2)));
            dc.SetBrush(wxBrush(entree.connecte ? C::SUCCESS : C::SURFACE));
            dc.DrawCircle(place.x + FromDIP(18), milieu, FromDIP(4));
        }
        if (entree.non_lus) {
            dc.SetFont(ui::bold(9));
            const wxString nombre = en_wx(std::to_string(entree.non_lus));
            // The 14 are the two margins of 7 around the number, which is why it is written at fin
            // + 7.
            const int largeur = dc.GetTextExtent(nombre).x + FromDIP(14);
            dc.SetPen(*wxTRANSPARENT_PEN);
            dc.SetBrush(wxBrush(C::ACCENT));
            dc.DrawRoundedRectangle(fin -= largeur, milieu - FromDIP(10), largeur, FromDIP(20), FromDIP(10));
            ecrire(nombre, fin + FromDIP(7), C::WHITE);
        }
        // The font is set before the name is shortened: Ellipsize() measures with the dc, and bold
        // letters take more room.
        dc.SetFont(entree.non_lus ? ui::bold(11) : ui::font(11));
        ecrire(wxControl::Ellipsize(en_wx(entree.nom), dc, wxELLIPSIZE_END, fin - FromDIP(8) - debut, wxELLIPSIZE_FLAGS_NONE),
               debut, C::TEXT);
    }

    // The panel's own vector, not a copy. recharger() replaces its content and must then give the
    // list the new count, because OnDrawItem() uses the row number as an index without checking
    // it.
    const std::vector<Entree>& entrees_;
};

MessageriePanel::MessageriePanel(wxWindow* parent, DatabaseWorker& db) : Panel(parent), db_(db) {
    SetBackgroundColour(C::SURFACE);
    liste_ = new Liste(this, entrees_);
    liste_->Bind(wxEVT_LISTBOX, [this](wxCommandEvent&) {
        // No row may be selected, and -1 must not reach entrees_ as an index.
        if (liste_->GetSelection() < 0) return;
        choisie_ = entrees_[liste_->GetSelection()].login;
        montrer_fil();
    });
    // Whoever picks somebody means to write.
    liste_->Bind(wxEVT_LEFT_UP, [this](wxMouseEvent& e) {
        e.Skip();
        saisie_->SetFocus();
    });
    titre_ = new ui::StaticText(this, "", ui::bold(12), C::TEXT, wxST_ELLIPSIZE_END);
    // Rich text, because derouler() gives the headings and the messages different fonts and
    // colours.
    fil_ = new ui::TextCtrl(this, "", wxTE_MULTILINE | wxTE_READONLY | wxTE_RICH2 | wxTE_BESTWRAP | wxBORDER_NONE);
    saisie_ = new ui::TextCtrl(this, "", wxTE_MULTILINE | wxTE_BESTWRAP);
    saisie_->SetFont(ui::font(11));
    saisie_->SetMinSize(FromDIP(wxSize(-1, 64)));
    saisie_->Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& e) {
        const bool entree = e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER;
        // Enter alone sends and is not skipped, so the field gets no line break from it.
        // Shift+Enter and the other keys go on to the field.
        entree && !e.ShiftDown() ? envoyer() : e.Skip();
    });
    envoyer_ = new ui::Button(this, "Envoyer", {.action = [this] { envoyer(); }, .habit = ui::Habit::PRIMAIRE});
    envoyer_->SetMinSize(FromDIP(wxSize(110, -1)));

    auto* gauche = new wxBoxSizer(wxVERTICAL);
    gauche->Add(new ui::StaticText(this, "Correspondants", ui::bold(10), C::TEXT2), 0, wxBOTTOM, FromDIP(ui::ECART));
    gauche->Add(liste_, 1, wxEXPAND);
    auto* bas = new wxBoxSizer(wxHORIZONTAL);
    bas->Add(saisie_, 1, wxEXPAND | wxRIGHT, FromDIP(ui::ECART));
    bas->Add(envoyer_, 0, wxALIGN_BOTTOM);
    auto* droite = new wxBoxSizer(wxVERTICAL);
    auto* ligne = new wxBoxSizer(wxVERTICAL);  // the texts of the thread stand a little inside
    ligne->Add(titre_, 0, wxEXPAND | wxLEFT, FromDIP(10));
    droite->Add(ligne, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    droite->Add(fil_, 1, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    // Not inside the field: a hint goes when the keyboard comes, which is always there.
    droite->Add(new ui::FieldLabel(this, "Votre message — Entrée pour envoyer, Maj+Entrée pour aller à la ligne"), 0, wxBOTTOM,
                FromDIP(4));
    droite->Add(bas, 0, wxEXPAND);
    auto* trait = new ui::Panel(this, wxID_ANY, wxDefaultPosition, wxSize(1, -1));
    trait->SetBackgroundColour(C::BORDER);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(gauche, 0, wxEXPAND | wxALL, FromDIP(12));
    rangee->Add(trait, 0, wxEXPAND);
    rangee->Add(droite, 1, wxEXPAND | wxALL, FromDIP(12));
    SetSizer(rangee);
    // What came while another tab was in front is read now.
    Bind(wxEVT_SHOW, [this](wxShowEvent& e) {
        // Put off until the event has been handled: the reading ends in lire_fil(), which marks
        // messages as read only if IsShownOnScreen() says yes.
        if (e.IsShown()) CallAfter([this] { recharger(); });
        e.Skip();
    });
    recharger();
}

// The entry whose login is choisie_, or null when nobody in the list has it. The pointer leads
// into entrees_ and is no longer valid once recharger() has replaced the vector.
const MessageriePanel::Entree* MessageriePanel::courante() const {
    const auto it = std::ranges::find(entrees_, choisie_, &Entree::login);
    return it == entrees_.end() ? nullptr : &*it;
}

// Builds the list in the order shown: everybody at once, for an administrator only, then the
// correspondents, then the senders of unread messages who are not among them. Such a sender goes
// by his login for want of a name. Two unread messages from him give one entry with a count of 2,
// since connu() looks at gens itself and finds him the second time.
std::vector<MessageriePanel::Entree> MessageriePanel::lire_entrees() {
    std::vector<Row> gens = messages::correspondants(db_);
    const auto connu = [&](const Value& login) {
        return std::ranges::any_of(gens, [&](const Row& r) { return r["login"] == login; });
    };
    // Somebody whose account was closed may have written before.
    std::map<std::string, std::int64_t> non_lus;
    for (const Row& message : messages::non_lus(db_)) {
        const Value& login = message["expediteur_login"];
        ++non_lus[login.texte()];
        if (!connu(login)) gens.push_back({{"login", login}, {"nom", login}});
    }
    std::set<std::string> presents;
    for (const Row& poste : postes::postes_connectes(db_)) presents.insert(poste.texte("utilisateur_login"));

    std::vector<Entree> entrees;
    if (rbac().is_admin()) entrees.push_back({TOUS, tr("Tous les utilisateurs")});
    for (const Row& qui : gens) {
        const std::string login = qui.texte("login");
        // For somebody without unread messages, the map creates the count at 0.
        entrees.push_back({login, qui.texte("nom"), presents.contains(login), non_lus[login]});
    }
    return entrees;
}

void MessageriePanel::recharger() {
    try {
        auto lues = lire_entrees();
        // An unchanged list is left alone, which spares a redraw at each reading.
        if (lues != entrees_) {
            entrees_ = std::move(lues);
            liste_->SetItemCount(entrees_.size());
            liste_->Refresh();
        }
    } catch (...) {
        // The list and the thread stay as they were last shown, and the user is not disturbed by a
        // message box.
        return LOG.exception(Journal::AVERTISSEMENT, "Messagerie : lecture impossible");
    }
    // Nobody chosen yet, or the chosen one has left the list: the first entry takes his place.
    // With an empty list the choice stays as it is, and montrer_fil() turns the input off.
    if (!courante() && !entrees_.empty()) choisie_ = entrees_.front().login;
    if (const Entree* entree = courante()) liste_->SetSelection(static_cast<int>(entree - entrees_.data()));
    montrer_fil();
}

void MessageriePanel::ouvrir_conversation(std::string_view login) {
    // Set before the reading, so that recharger() selects this login. If it is not in the list
    // that was read, the first entry is shown instead.
    choisie_ = login;
    recharger();
    saisie_->SetFocus();
}

// Headings and texts of the chosen conversation, nothing without a choice. For everybody at once,
// these are the collective messages with the number of those who read them.
std::vector<MessageriePanel::Bloc> MessageriePanel::lire_fil() {
    std::vector<Bloc> blocs;
    const Entree* avec = courante();
    if (!avec) return blocs;
    if (avec->login == TOUS) {
        for (const Row& envoi : messages::envois_collectifs(db_))
            blocs.push_back(
                {fmt_moment(envoi.texte("date_envoi")) + tr("  —  lu par {lus} sur {destinataires}",
                                                            {{"lus", envoi["lus"]}, {"destinataires", envoi["destinataires"]}}),
                 envoi.texte("texte")});
        return blocs;
    }
    // Set by a message from the other side that has no reading date. Such messages are marked as
    // read only if the panel is on the screen. The new reading that follows goes through
    // CallAfter() because recharger() may be the caller here, and it would replace entrees_ while
    // `avec` points into it. That second pass finds the dates filled in, so it asks for no third.
    bool nouveaux = false;
    for (const Row& message : messages::conversation(db_, avec->login)) {
        nouveaux |= !message.vrai("de_moi") && message.est_vide("date_lecture");
        blocs.push_back({fmt_moment(message.texte("date_envoi")) + "  " + (message.vrai("de_moi") ? tr("Vous") : avec->nom) +
                             (message.vrai("collectif") ? tr("  —  message à tous") : ""),
                         message.texte("texte")});
    }
    // The counts of the list drop at the next reading.
    if (nouveaux && IsShownOnScreen() && messages::marquer_lus(db_, avec->login)) CallAfter([this] { recharger(); });
    return blocs;
}

void MessageriePanel::montrer_fil() {
    const Entree* avec = courante();
    titre_->SetLabelText(!avec                 ? tr("Aucun autre utilisateur")
                         : avec->login == TOUS ? tr("Message à tous les utilisateurs")
                                               : avec->nom);
    // Without a correspondent there is nobody to write to, so the field and the button are off.
    saisie_->Enable(avec);
    envoyer_->Enable(avec);
    try {
        derouler(lire_fil());
    } catch (...) {
        LOG.exception(Journal::AVERTISSEMENT, "Messagerie : fil illisible");
    }
}

void MessageriePanel::derouler(const std::vector<Bloc>& blocs) {
    // The login is compared too, so that two people with the same blocks, for instance none at
    // all, still count as different threads.
    const std::pair a_montrer(choisie_, blocs);
    // Leaves the field untouched when nothing changed: a user who scrolled up to read an old
    // message is not thrown back to the end at each reading.
    if (montre_ == a_montrer) return;
    montre_ = a_montrer;
    // Holds back the drawing until the function returns, so the emptied field and the pieces added
    // one by one are not seen.
    const wxWindowUpdateLocker immobile(fil_);
    fil_->Clear();
    for (const Bloc& bloc : blocs) {
        // The default style applies to text added after it, so it is set again before each heading
        // and each message.
        fil_->SetDefaultStyle(wxTextAttr(C::TEXT2, wxNullColour, ui::bold(9)));
        fil_->AppendText(en_wx(bloc.entete + "\n"));
        fil_->SetDefaultStyle(wxTextAttr(C::TEXT, wxNullColour, ui::font(11)));
        fil_->AppendText(en_wx(bloc.texte + "\n\n"));
    }
    fil_->ShowPosition(fil_->GetLastPosition());
}

// Sending ------------------------------------------------------------------------------------------------------

/// False after it said why the message did not leave.
static bool tenter(wxWindow* parent, const char* titre, const std::function<void()>& envoi) {
    // An ErreurMetier is shown as it is, as a warning. Another exception is also logged, and its
    // text is shown inside a general sentence as an error.
    try {
        envoi();
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), titre, wxOK | wxICON_WARNING, parent);
        return false;
    } catch (const std::exception& e) {
        LOG.exception(Journal::AVERTISSEMENT, "Message non envoyé");
        ui::messageBox(tr("Le message n'a pas pu être envoyé :\n{erreur}", {{"erreur", e.what()}}), "Erreur", wxOK | wxICON_ERROR,
                       parent);
        return false;
    }
    // Reached only when envoi() returned without throwing, so a refused message raises no signal.
    signal_reseau().emettre();
    return true;
}

void MessageriePanel::envoyer() {
    const Entree* a = courante();
    const std::string texte = saisie_->valeur();
    // A text that rogner() reduces to nothing is ignored without a word. Otherwise the text leaves
    // as it was typed, not trimmed.
    if (!a || rogner(texte).empty()) return;
    // The login is copied, because `a` points into entrees_, which a new reading replaces.
    const auto envoi = [&, login = a->login] {
        // Sending to everybody returns a number, which only the dialog below uses; the cast gives
        // both branches the type void.
        login == TOUS ? (void)messages::envoyer_a_tous(db_, texte) : messages::envoyer(db_, login, texte);
    };
    // After a failure the text stays in the field, ready for another try.
    if (!tenter(this, "Messagerie", envoi)) return;
    saisie_->mettre("");
    montrer_fil();
    saisie_->SetFocus();
}

bool envoyer_a_tous_dialogue(wxWindow* parent, DatabaseWorker& db) {
    ui::Dialog dialogue(parent, "Message à tous");
    auto* corps = new ui::Panel(&dialogue);
    auto* consigne =
        new ui::StaticText(corps,
                           "Message envoyé à tous les utilisateurs. Ceux qui sont connectés le voient tout de suite, "
                           "les autres à leur prochaine ouverture de session.",
                           ui::font(10), C::TEXT2);
    consigne->Wrap(ui::a_l_echelle(parent, 480));
    auto* texte = new ui::TextCtrl(corps, "", wxTE_MULTILINE | wxTE_BESTWRAP);
    texte->SetMinSize(ui::a_l_echelle(parent, wxSize(480, 140)));
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(consigne, 0, wxBOTTOM, ui::a_l_echelle(parent, ui::ECART));
    pile->Add(texte, 1, wxEXPAND);
    corps->SetSizer(pile);
    dialogue.composer(new ui::Entete(&dialogue, "Message à tous"), corps,
                      {new ui::Button(&dialogue, "Annuler", {.id = wxID_CANCEL}),
                       new ui::Button(&dialogue, "Envoyer", {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK})});
    std::size_t n = 0;
    // Comes back to the same dialog after a failure, with the text still in it, until the message
    // leaves or the user gives up. The message boxes of tenter() open between two rounds, when the
    // dialog is closed.
    do {
        if (dialogue.ShowModal() != wxID_OK) return false;
    } while (!tenter(parent, "Message à tous", [&] { n = messages::envoyer_a_tous(db, texte->valeur()); }));
    // 0 and 1 take the singular, 2 and more the plural.
    ui::messageBox(tr(n > 1 ? a_traduire("Message envoyé à {n} utilisateurs.") : a_traduire("Message envoyé à {n} utilisateur."),
                      {{"n", n}}),
                   "Message à tous", wxOK | wxICON_INFORMATION, parent);
    return true;
}

static const ecrans::Ecran ECRAN("messagerie", fabrique<MessageriePanel>);

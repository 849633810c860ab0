/*
 * Folds a block of widgets under a bar that carries a button and a summary. The button, the
 * shortcut, a click on the summary and the remembered state all end in mettre, which hides or
 * shows the block, has the bar rewritten, lays the windows out again and saves the state when
 * asked to. The summary is gathered by maj_resume, and cut to the bar's width by ecrire_resume at
 * each change of size.
 */
#include "ui/outils/entete_repliable.h"

#include "base/textes.h"
#include "config/user_prefs.h"
#include "ui/outils/widgets.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/wupdlock.h>

namespace ui {

static constexpr const char *NOM = "ui.outils.entete_repliable", *SEPARATEUR = "   ·   ";

EnteteRepliable::EnteteRepliable(wxWindow* parent, wxSizer* bloc, Options options)
    : parent_(parent),
      bloc_(bloc),
      options_(std::move(options)) {
    barre_ = new Panel(options_.parent_barre ? options_.parent_barre : parent);
    bouton_ = new Button(barre_, "", {.action = [this] { basculer(); }, .habit = Habit::DISCRET});
    bouton_->SetFont(bold(9));
    bouton_->SetForegroundColour(C::TEXT2);
    bouton_->SetToolTip("Replier ou déplier l'en-tête (Ctrl+Maj+E)");
    resume_ = new StaticText(barre_, "", font(9), C::TEXT2, wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
    resume_->Bind(wxEVT_LEFT_UP, [this](wxMouseEvent&) { deplier(); });
    resume_->Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        ecrire_resume();
        e.Skip();
    });
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(bouton_, 0, wxALIGN_CENTER_VERTICAL);
    sizer->Add(resume_, 1, wxALIGN_CENTER_VERTICAL | wxLEFT, ui::a_l_echelle(barre_, ECART));
    barre_->SetSizer(sizer);
    // Bound as a method of an event handler, which wx unbinds when the object goes; a lambda would
    // stay behind with a dead pointer.
    wxGetTopLevelParent(parent)->Bind(wxEVT_CHAR_HOOK, &EnteteRepliable::sur_touche, this);
    maj_resume();
}

void EnteteRepliable::sur_touche(wxKeyEvent& e) {
    if (e.GetKeyCode() == 'E' && e.GetModifiers() == (wxMOD_CONTROL | wxMOD_SHIFT))
        basculer();
    else
        e.Skip();
}

void EnteteRepliable::appliquer(bool nouvelle) {
    // For a new piece the preference isn't even read. An open state changes nothing here, since
    // replie_ starts at false.
    mettre(!nouvelle && load_entete_replie(options_.cle), false);
}

void EnteteRepliable::basculer() {
    mettre(!replie_, true);
}

void EnteteRepliable::deplier() {
    mettre(false, true);
}

void EnteteRepliable::maj_resume() {
    if (const std::string libelle = (replie_ ? "▸ " : "▾ ") + options_.libelle; source(bouton_) != libelle)
        bouton_->SetLabel(libelle);
    resume_->Show(replie_);
    if (replie_) {
        parties_ = sans_echec(NOM, std::vector<std::string>(), options_.resume);
        std::erase(parties_, "");
        const std::string texte = joindre(parties_, SEPARATEUR);
        resume_->wxWindow::SetToolTip(en_wx(texte));
        if (options_.largeur_resume) {
            wxSize besoin = resume_->GetTextExtent(en_wx(texte));
            besoin.y += besoin.y / 5;  // lines of a label stand that much apart
            // On one line: given its own way it would fold.
            resume_->SetMinSize({std::min(besoin.x + 4, ui::a_l_echelle(barre_, options_.largeur_resume)), besoin.y});
            resume_->SetMaxSize({-1, besoin.y});
        }
    }
    // Before the summary is written: the layout gives resume_ the width that the parts have to fit
    // in.
    barre_->Layout();
    ecrire_resume();
}

void EnteteRepliable::ecrire_resume() {
    if (const std::string texte = qui_tiennent(*resume_, parties_, SEPARATEUR); en_utf8(resume_->GetLabelText()) != texte)
        resume_->SetLabelText(texte);
}

static void parcourir(wxSizer* sizer, const std::function<void(wxWindow*)>& fonction) {
    for (wxSizerItem* item : sizer->GetChildren()) {
        if (item->IsWindow()) fonction(item->GetWindow());
        if (item->IsSizer()) parcourir(item->GetSizer(), fonction);
    }
}

void EnteteRepliable::mettre(bool replie, bool retenir) {
    // Without a change nothing is saved either.
    if (replie == replie_) return;
    wxWindow* fenetre = wxGetTopLevelParent(parent_);
    wxWindow* conteneur = bloc_->GetContainingWindow() ? bloc_->GetContainingWindow() : parent_;
    // Taken before anything is hidden, to know afterwards whether the folding took the keyboard's
    // widget away.
    const wxWindow* active = wxWindow::FindFocus();
    {
        const wxWindowUpdateLocker gel(fenetre);
        if (replie) {
            // ShowItems(true) will show everything in the block, so what was hidden already is
            // noted here and hidden again on unfolding. The pointers are only compared, never
            // followed.
            cachees_.clear();
            parcourir(bloc_, [this](wxWindow* f) {
                if (!f->IsShown()) cachees_.insert(f);
            });
        }
        bloc_->ShowItems(!replie);
        conteneur->GetSizer()->Show(bloc_, !replie, true);
        if (!replie)
            parcourir(bloc_, [this](wxWindow* f) {
                if (cachees_.contains(f)) f->Hide();
            });
        // Set before maj_resume, which picks the arrow and shows the summary by it.
        replie_ = replie;
        if (bouton_du_bloc_) bouton_du_bloc_->Show(!replie);
        maj_resume();
        for (wxWindow* f : {conteneur, parent_, barre_->GetParent(), fenetre}) f->Layout();
        if (auto* defilante = dynamic_cast<wxScrolledWindow*>(conteneur)) defilante->FitInside();
    }
    fenetre->Refresh();  // Windows would leave what stood there
    // The button of the bar stays visible, so the keyboard goes there when its field has just been
    // folded away.
    if (replie && active && !active->IsShownOnScreen()) bouton_->SetFocus();
    if (retenir) sans_echec(NOM, [&] { save_entete_replie(options_.cle, replie); });
}

}  // namespace ui

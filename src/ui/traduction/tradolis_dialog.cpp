/*
 * Runs the translation tool: ouvrir checks the right, asks for a language and shows the editor,
 * again and again as long as the user wants another language. The editor keeps all the texts in
 * toutes_, their searchable form in plies_ at the same positions, and in visibles_ the positions
 * that pass the filter; courante_ is a row of visibles_. Loading runs from charger through
 * filtrer, lister and choisir to montrer, which fills the fields. Saving and withdrawing go
 * through tenter, which replaces one entry in place. The upload runs on its own thread and returns
 * to the window through CallAfter, while envoi_ blocks saving, closing and a second upload.
 */
#include "ui/traduction/tradolis_dialog.h"

#include "base/textes.h"
#include "services/droits/rbac.h"
#include "services/traduction/traduction_client.h"
#include "ui/outils/ecran.h"
#include "ui/outils/tb_list_ctrl.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "utils/affichage.h"
#include "utils/fils.h"
#include "utils/journal.h"

using namespace traduction_service;
using ui::C;

namespace tradolis {

static constexpr const char* NOM = "ui.traduction.tradolis_dialog";
static const Journal LOG(NOM);

static void avertir(const std::string& message, wxWindow* parent) {
    ui::messageBox(message, "Tradolis", wxOK | wxICON_WARNING, parent);
}

void ouvrir(wxWindow* parent) {
    if (!peut_traduire()) return avertir(tr("Vous n'avez pas le droit de modifier les traductions."), parent);
    std::string code = langues::langue();
    // issue starts as a request to change language, so the choice comes first. Each later round
    // offers the language used last; cancelling the choice ends everything, as does any other
    // result of the editor.
    for (int issue = TradolisDialog::ID_CHANGER_LANGUE; issue == TradolisDialog::ID_CHANGER_LANGUE;) {
        ChoixLangueDialog choix(parent, code);
        if (choix.ShowModal() != wxID_OK) return;
        code = choix.code();
        issue = TradolisDialog(parent, code).ShowModal();
    }
}

// The language -----------------------------------------------------------------------------------------------

ChoixLangueDialog::ChoixLangueDialog(wxWindow* parent, std::string_view code) : Dialog(parent, "Tradolis — Choix de la langue") {
    SetBackgroundColour(C::SURFACE);
    auto* corps = new ui::Panel(this);
    liste_ = new TbListCtrl(corps);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(new ui::StaticText(corps, "Dans quelle langue voulez-vous traduire le logiciel ?", ui::bold(11)), 0, wxBOTTOM,
              FromDIP(ui::ECART));
    pile->Add(liste_, 1, wxEXPAND);
    corps->SetSizer(pile);
    auto* traduire = new ui::Button(this, "Traduire", {.action = [this] { choisir(); }, .habit = ui::Habit::PRIMAIRE});
    composer(nullptr, corps, {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}), traduire});

    // Selecting and deselecting share one handler that looks at the number of selected rows, so
    // the button cannot be on without a language.
    const auto selection = [this, traduire](wxListEvent& e) {
        traduire->Enable(liste_->GetSelectedItemCount() > 0);
        e.Skip();
    };
    liste_->Bind(wxEVT_LIST_ITEM_SELECTED, selection);
    liste_->Bind(wxEVT_LIST_ITEM_DESELECTED, selection);
    liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { choisir(); });
    traduire->Disable();
    std::vector<TbListCtrl::Ligne> lignes;
    int choisie = -1;
    for (const auto& [langue, comptes] : compter_langues()) {
        const int non_traduits = comptes.par_etat[NON_TRADUIT];
        if (langue == code) choisie = static_cast<int>(lignes.size());
        TbListCtrl::Ligne& ligne = lignes.emplace_back(TbListCtrl::Ligne{langues::libelle(langue)});
        // Approximate texts count as translated too: of 1000 texts with 200 untranslated and 300
        // approximate, the columns show 800, 300 and 200.
        for (const int n : {comptes.total - non_traduits, comptes.par_etat[APPROXIMATIVE], non_traduits})
            ligne.emplace_back(affichage::entier(n));
    }
    constexpr auto DROITE = Alignement::DROITE;
    liste_->populate(
        {{"Langue", 210}, {"Traduits", 90, DROITE}, {"Dont approximatifs", 150, DROITE}, {"Non traduits", 110, DROITE}},
        std::move(lignes));
    if (choisie >= 0) liste_->set_selected_row(choisie);
    SetSize(FromDIP(wxSize(620, 480)));
    CentreOnParent();
    liste_->SetFocus();
}

// The row number serves as an index into langues(), so compter_langues must list the languages in
// that same order. A double click comes here as well as the button.
void ChoixLangueDialog::choisir() {
    const int rang = liste_->get_selected_row();
    if (rang < 0) return;
    code_ = traduction_service::langues().at(static_cast<std::size_t>(rang));
    EndModal(wxID_OK);
}

// The texts --------------------------------------------------------------------------------------------------

const int TradolisDialog::ID_CHANGER_LANGUE = wxWindow::NewControlId();

namespace {

// One entry of the filter box. Its position in FILTRES is its index in the box, so the order is
// changed in one place.
struct Filtre {
    const char* libelle;
    bool (*montre)(const Entree&);
};
template <Etat ETAT>
bool est(const Entree& entree) {
    return entree.etat == ETAT;
}
// Plain function pointers are enough, as none of the conditions captures anything.
constexpr Filtre FILTRES[] = {
    {"Tous les textes", [](const Entree&) { return true; }},
    {"Non traduits", est<NON_TRADUIT>},
    {"Traductions approximatives", est<APPROXIMATIVE>},
    {"Traductions validées", est<REVUE>},
    {"Mes traductions", est<PERSONNELLE>},
    {"Mes traductions à envoyer", [](const Entree& entree) { return entree.a_envoyer(); }},
};

// A row of the list has a single line, so line breaks become a visible sign. The edit fields get
// the text unchanged.
std::string en_une_ligne(std::string_view texte) {
    return remplacer(texte, "\n", " ⏎ ");
}

const Cellule TEXTE = {[](const Row& ligne, std::string_view colonne) { return en_une_ligne(ligne.texte(colonne)); }};
const Cellule ETAT = {[](const Row& ligne, std::string_view colonne) {
                          return tr(LIBELLES_ETAT[ligne.entier(colonne)]) + (ligne.vrai("a_envoyer") ? tr(" (à envoyer)") : "");
                      },
                      Alignement::GAUCHE, true};

// The colours are looked up by the number of the state, as are the labels in LIBELLES_ETAT. A
// state that is added or moved must be followed in both.
wxColour couleur(const Row& ligne) {
    const wxColour couleurs[] = {C::DANGER_TEXT, C::WARNING_TEXT, C::TEXT, C::SUCCESS_TEXT};
    return couleurs[ligne.entier("etat")];
}

}  // namespace

TradolisDialog::TradolisDialog(wxWindow* parent, std::string code)
    : Dialog(parent, "", wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER | wxMAXIMIZE_BOX),
      code_(std::move(code)) {
    aide_ = "traductions";
    SetBackgroundColour(C::SURFACE);
    SetLabelText(tr("Tradolis — {langue}", {{"langue", langues::libelle(code_)}}));
    auto* corps = new ui::Panel(this);
    construire(corps);
    changer_ = new ui::Button(this, "Changer de langue…", [this] { terminer(ID_CHANGER_LANGUE); });
    fermer_ = new ui::Button(this, "Fermer", {.action = [this] { terminer(wxID_CLOSE); }, .id = wxID_CLOSE});
    composer(creer_entete(), corps, {changer_, fermer_}, creer_envoi());
    SetSize(FromDIP(wxSize(1020, 720)));
    CentreOnParent();

    // A close is refused during an upload if it can be. If it cannot, envoi_ is cleared first,
    // since terminer would otherwise return without ending the dialog.
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& e) {
        if (envoi_ && e.CanVeto()) return e.Veto();
        envoi_ = false;
        terminer(wxID_CLOSE);
    });
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        if (e.GetKeyCode() == WXK_ESCAPE) return terminer(wxID_CLOSE);
        // An Enter that sur_entree has used goes no further; any other key takes its usual way to
        // the control that has the focus.
        e.Skip(!sur_entree(e));
    });
    // Comes after composer: the loading ends in maj_boutons and maj_bilan, which touch the
    // buttons, the summary and the status line, so all of them must exist.
    charger();
    recherche_->SetFocus();
}

wxWindow* TradolisDialog::creer_entete() {
    auto* entete = new ui::Panel(this);
    ui::entete_charte(entete);
    auto* titre = new ui::StaticText(entete, "", ui::black());
    titre->SetLabelText(tr("Tradolis — traduire en {langue}", {{"langue", langues::libelle(code_)}}));
    bilan_ = new ui::StaticText(entete, "", ui::font(9), C::TEXT2);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(titre, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::MARGE));
    rangee->AddStretchSpacer();
    rangee->Add(bilan_, 0, wxALIGN_CENTER_VERTICAL | wxLEFT | wxRIGHT, FromDIP(ui::MARGE));
    entete->SetSizer(rangee);
    entete->SetMinSize({-1, FromDIP(46)});
    return entete;
}

void TradolisDialog::construire(wxWindow* corps) {
    recherche_ = new ui::SearchCtrl(corps, "Rechercher dans le français ou la traduction…");
    ui::Entrees filtres;
    for (const Filtre& filtre : FILTRES) filtres.emplace_back(filtre.libelle);
    filtre_ = new ui::Choice(corps, filtres);
    filtre_->SetSelection(0);
    liste_ = new VirtualListCtrl(corps, {.colonnes = {{"Texte français", "source", 380, TEXTE},
                                                      {"Traduction", "traduction", 380, TEXTE},
                                                      {"État", "etat", 150, ETAT}},
                                         .couleur = couleur});
    liste_->SetMinSize(FromDIP(wxSize(-1, 120)));
    liste_->set_texte_vide(tr("Aucun texte ne correspond."));

    // Both sides are in pixels. Where the scale is 150 % and FromDIP gives 960, a usable height of
    // 900 counts as low and the two text fields are made smaller.
    const bool ecran_bas = ecran::zone_utile(this).GetHeight() < FromDIP(640);
    const auto champ = [&](long style) {
        auto* texte = new ui::TextCtrl(corps, "", wxTE_MULTILINE | style);
        texte->SetMinSize(FromDIP(wxSize(-1, ecran_bas ? 44 : 62)));
        return texte;
    };
    auto* libelle_source = new ui::FieldLabel(corps, "Texte français");
    source_ = champ(wxTE_READONLY);
    auto* libelle = new ui::FieldLabel(corps, "");
    libelle->SetLabelText(tr("Traduction en {langue}", {{"langue", langues::libelle(code_)}}));
    traduction_ = champ(0);
    // code_ has to be one of langues::toutes(), as the result of the search is read at once. Only
    // the translation turns right to left; the French source does not.
    if (std::ranges::find(langues::toutes(), code_, &langues::Langue::code)->rtl)
        traduction_->SetLayoutDirection(wxLayout_RightToLeft);
    note_ = new ui::StaticText(corps, "", ui::font(9), C::TEXT2, wxST_ELLIPSIZE_END);

    enregistrer_ =
        new ui::Button(corps, "Enregistrer la traduction", {.action = [this] { enregistrer(); }, .habit = ui::Habit::PRIMAIRE});
    enregistrer_->SetToolTip("Entrée enregistre et passe au texte suivant (Maj+Entrée pour un retour à la ligne)");
    confirmer_ = new ui::Button(corps, "Confirmer cette traduction", [this] { enregistrer(); });
    confirmer_->SetToolTip("La traduction approximative est juste : elle devient la vôtre et sera envoyée comme telle");
    annuler_ = new ui::Button(corps, "Annuler ma traduction", [this] { retablir(); });
    annuler_->SetToolTip("Revient à la traduction livrée avec le logiciel, ou au français");
    suivant_ = new ui::Button(corps, "Texte non traduit suivant  →", [this] { chercher_non_traduit(); });

    auto* haut = new wxBoxSizer(wxHORIZONTAL);
    haut->Add(recherche_, 1, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::ECART));
    haut->Add(filtre_, 0, wxALIGN_CENTER_VERTICAL);
    auto* actes = new wxBoxSizer(wxHORIZONTAL);
    for (auto* bouton : {enregistrer_, confirmer_, annuler_}) actes->Add(bouton, 0, wxRIGHT, FromDIP(ui::ECART));
    actes->AddStretchSpacer();
    actes->Add(suivant_);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    const auto poser = [&](auto* piece, int part = 0) { pile->Add(piece, part, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART / 2)); };
    poser(haut);
    poser(liste_, 1);
    poser(libelle_source);
    poser(source_);
    poser(libelle);
    poser(traduction_);
    poser(note_);
    poser(actes);
    corps->SetSizer(pile);

    // A new search or filter keeps the current text if it still passes. It is passed on by its
    // French source, since its row number changes with the filter.
    const auto filtrer_a_nouveau = [this](auto&) { filtrer(courante_ < 0 ? "" : source_->valeur()); };
    recherche_->Bind(wxEVT_TEXT, filtrer_a_nouveau);
    filtre_->Bind(wxEVT_CHOICE, filtrer_a_nouveau);
    traduction_->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { maj_boutons(); });
    const auto selection = [this](wxListEvent& e) {
        montrer(liste_->selection());
        e.Skip();
    };
    liste_->Bind(wxEVT_LIST_ITEM_SELECTED, selection);
    liste_->Bind(wxEVT_LIST_ITEM_DESELECTED, selection);
    liste_->on_activate([this] { traduction_->SetFocus(); });
}

wxWindow* TradolisDialog::creer_envoi() {
    auto* panneau = new ui::Panel(this);
    envoyer_ = new ui::Button(panneau, "Envoyer mes traductions…", [this] { envoyer(); });
    statut_ = new ui::StaticText(panneau, "", ui::font(9), C::TEXT2, wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
    statut_->SetMinSize(FromDIP(wxSize(240, -1)));
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(envoyer_);
    rangee->Add(statut_, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::ECART));
    panneau->SetSizer(rangee);
    return panneau;
}

// What is shown ----------------------------------------------------------------------------------------------

void TradolisDialog::charger() {
    toutes_ = entrees(code_);
    plies_.clear();
    for (const Entree& entree : toutes_) plies_.push_back(plier(entree.source + "\n" + entree.traduction));
    // courante_ still belongs to the previous visibles_ here and must not be used to reach into
    // the new toutes_. The source field still holds the text, and filtrer looks for that.
    filtrer(courante_ < 0 ? "" : source_->valeur());
}

/// The text `a_garder` stays chosen while it is in view, else the first one is.
void TradolisDialog::filtrer(const std::string& a_garder) {
    const std::string cherche = plier(rogner(recherche_->valeur()));
    // GetSelection gives -1 when nothing is selected, which then counts as the first filter, the
    // one that shows everything.
    const Filtre& filtre = FILTRES[std::max(0, filtre_->GetSelection())];
    long rang = -1;
    visibles_.clear();
    for (std::size_t i = 0; i < toutes_.size(); ++i) {
        // An empty search is found in any string at position 0, so it hides nothing.
        if (!filtre.montre(toutes_[i]) || plies_[i].find(cherche) == std::string::npos) continue;
        // The row is the number of entries kept so far. If entries 1, 3 and 4 pass and entry 3 is
        // the one to keep, visibles_ becomes 1, 3, 4 and rang is 1.
        if (toutes_[i].source == a_garder) rang = std::ssize(visibles_);
        visibles_.push_back(i);
    }
    lister(rang < 0 && !visibles_.empty() ? 0 : rang);
    maj_bilan();
}

/// The rows as they stand, with one of them chosen.
void TradolisDialog::lister(long rang) {
    // Gives the rows from debut on, cut at the end of the view: with 250 texts, a request for 100
    // from 200 returns 50. It reads through this and not through locals of lister, so it stays
    // usable after lister has returned.
    const auto lire = [this](std::int64_t debut, std::int64_t limite) {
        std::vector<Row> lignes;
        for (auto i = debut; i < std::min<std::int64_t>(debut + limite, std::ssize(visibles_)); ++i) {
            const Entree& e = toutes_[visibles_[static_cast<std::size_t>(i)]];
            lignes.push_back({{"source", e.source},
                              {"traduction", e.traduction},
                              {"etat", static_cast<int>(e.etat)},
                              {"a_envoyer", int{e.a_envoyer()}}});
        }
        return lignes;
    };
    liste_->set_data(LazyNavList(lire, std::ssize(visibles_), 100));
    choisir(rang);
}

// Calls montrer directly, so the fields follow the row without depending on a selection event of
// the list.
void TradolisDialog::choisir(long rang) {
    liste_->choisir(rang);
    montrer(rang);
}

// Goes through two indexes: with courante_ at 1 and visibles_ holding 1, 3, 4, the result is entry
// 3 of toutes_. The pointer must not be kept across charger, which replaces toutes_.
const Entree* TradolisDialog::courante() const {
    return courante_ < 0 ? nullptr : &toutes_[visibles_[static_cast<std::size_t>(courante_)]];
}

// A negative row, or one past the end, means no text and empties the fields. courante_ is set
// first because note and maj_boutons read it; the translation is filled in before maj_boutons,
// which compares it with the entry.
void TradolisDialog::montrer(long rang) {
    courante_ = rang < std::ssize(visibles_) ? rang : -1;
    const Entree* entree = courante();
    source_->mettre(entree ? entree->source : "");
    traduction_->mettre(entree ? entree->traduction : "");
    note_->SetLabelText(note());
    maj_boutons();
}

std::string TradolisDialog::note() const {
    const Entree* entree = courante();
    if (!entree) return toutes_.empty() ? "" : tr("Aucun texte ne correspond.");
    switch (entree->etat) {
        case NON_TRADUIT: return tr("Non traduit : ce texte s'affiche en français.");
        case APPROXIMATIVE:
            return tr(
                "Traduction approximative : écrite par une machine, pas encore relue. Corrigez-la, ou confirmez-la si elle "
                "est juste.");
        case REVUE: return tr("Traduction validée. Vous pouvez tout de même proposer mieux.");
        case PERSONNELLE: break;
    }
    // The delivered translation is quoted only if there is one and it differs from the user's.
    const bool autre = !entree->livree.empty() && entree->livree != entree->traduction;
    return (autre ? tr("Votre traduction. Celle du logiciel : {livree}", {{"livree", en_une_ligne(entree->livree)}})
                  : tr("Votre traduction.")) +
           "  " + (entree->envoyee ? tr("Déjà envoyée.") : tr("Pas encore envoyée."));
}

// Works out all the buttons afresh from the entry, the typed text and envoi_, so it has to be
// called after a change to any of them. Spaces around the typed text do not count in the
// comparison.
void TradolisDialog::maj_boutons() {
    const Entree* entree = courante();
    const std::string saisie(rogner(traduction_->valeur()));
    const bool libre = entree && !envoi_, change = entree && saisie != entree->traduction;
    traduction_->Enable(entree);
    // An unchanged text can still be saved if it is not yet the user's own: that is how an
    // approximate or reviewed translation is adopted. An empty text cannot be saved; annuler_ is
    // there to withdraw one.
    enregistrer_->Enable(libre && !saisie.empty() && (change || entree->etat != PERSONNELLE));
    confirmer_->Enable(libre && !change && entree->etat == APPROXIMATIVE);
    annuler_->Enable(libre && entree->etat == PERSONNELLE);
    // Looks at the texts in view only, as chercher_non_traduit does, so the button is on exactly
    // when that search can find something.
    suivant_->Enable(std::ranges::any_of(visibles_, [this](std::size_t i) { return toutes_[i].etat == NON_TRADUIT; }));
    envoyer_->Enable(!envoi_ && a_envoyer_ > 0);
    changer_->Enable(!envoi_);
    fermer_->Enable(!envoi_);
}

// Counts all the texts of the language, whatever the filter hides. The header is laid out again
// because the new label may have another width.
void TradolisDialog::maj_bilan() {
    const Comptes comptes = compter(toutes_);
    const auto n = [](int nombre) { return affichage::entier(nombre); };
    bilan_->SetLabelText(tr("{total} textes — {non} non traduits, {approx} approximatifs, {valides} validés, {perso} de ce poste",
                            {{"total", n(comptes.total)},
                             {"non", n(comptes.par_etat[NON_TRADUIT])},
                             {"approx", n(comptes.par_etat[APPROXIMATIVE])},
                             {"valides", n(comptes.par_etat[REVUE])},
                             {"perso", n(comptes.par_etat[PERSONNELLE])}}));
    bilan_->GetParent()->Layout();
    a_envoyer_ = comptes.a_envoyer;
    // During an upload the status line belongs to its progress. a_envoyer_ is already up to date
    // by then, so the button is right once the upload ends.
    if (envoi_) return;
    statut_->SetLabelText(a_envoyer_ ? tr("{n} traduction(s) à envoyer", {{"n", a_envoyer_}}) : "");
    maj_boutons();
}

// What the user does -----------------------------------------------------------------------------------------

/// Puts what `action` gives in place of the text that is shown. False when it was refused: a box has said why.
bool TradolisDialog::tenter(const std::function<Entree()>& action) {
    if (!courante()) return false;
    try {
        // An index into toutes_, not a row. If action throws, the assignment does not take place,
        // and the entry and its searchable form stay as they were.
        const std::size_t place = visibles_[static_cast<std::size_t>(courante_)];
        toutes_[place] = action();
        plies_[place] = plier(toutes_[place].source + "\n" + toutes_[place].traduction);
    } catch (const ErreurMetier& e) {
        avertir(e.what(), this);
        return false;
    } catch (const std::exception& e) {
        LOG.exception(Journal::ERREUR, "Traduction non enregistrée");
        avertir(tr("La traduction n'a pas pu être enregistrée sur ce poste : {erreur}", {{"erreur", e.what()}}), this);
        return false;
    }
    modifie_ = true;
    // Redraws without filtering again. A text translated under "Non traduits" therefore stays in
    // its row until the next filtering, and courante_ + 1 is still the text that followed it.
    lister(courante_);
    maj_bilan();
    return true;
}

// Serves both the save and the confirm button; confirming is saving the text unchanged. After a
// refusal the fields are not refilled, so what was typed is still there to be corrected.
void TradolisDialog::enregistrer() {
    const std::string saisie = traduction_->valeur();
    if (tenter([&] { return traduction_service::enregistrer(code_, courante()->source, saisie); })) return avancer();
    traduction_->SetFocus();
}

void TradolisDialog::retablir() {
    // The result is not needed: on success the same text stays selected with its new content, and
    // on a refusal the message has been shown.
    tenter([&] { return retirer(code_, courante()->source); });
}

void TradolisDialog::avancer() {
    // On the last row the selection stays where it is. The cursor is placed afterwards, so that it
    // goes to the end of the text that choisir has just filled in.
    if (courante_ + 1 < std::ssize(visibles_)) choisir(courante_ + 1);
    traduction_->SetFocus();
    traduction_->SetInsertionPointEnd();
}

// Goes round the view once, starting after the current row: with 5 rows and row 3 current, it
// tries 4, 0, 1, 2, then 3. With no current row, -1 makes it start at 0. An empty view never
// enters the loop, so there is no division by zero.
void TradolisDialog::chercher_non_traduit() {
    const long n = std::ssize(visibles_);
    for (long pas = 1; pas <= n; ++pas) {
        const long rang = (courante_ + pas) % n;
        if (toutes_[visibles_[static_cast<std::size_t>(rang)]].etat != NON_TRADUIT) continue;
        choisir(rang);
        return traduction_->SetFocus();
    }
}

/// Enter saves what was typed, or goes on to the next text; with Shift it breaks the line.
bool TradolisDialog::sur_entree(const wxKeyEvent& e) {
    const int touche = e.GetKeyCode();
    // Acts only while the translation has the focus; in the search field or on a button, Enter
    // keeps its usual effect.
    if ((touche != WXK_RETURN && touche != WXK_NUMPAD_ENTER) || e.ShiftDown() || FindFocus() != traduction_) return false;
    if (enregistrer_->IsEnabled())
        enregistrer();
    else if (courante())
        avancer();
    // Enter is used up even when there was nothing to save and no text to leave, so it adds no
    // line break.
    return true;
}

// The upload -------------------------------------------------------------------------------------------------

void TradolisDialog::envoyer() {
    // Does nothing during an upload or with nothing to send, and asks before anything leaves the
    // machine.
    if (envoi_ || !a_envoyer_) return;
    if (ui::messageBox(tr("{n} traduction(s) en {langue} vont être envoyées à {hote} pour enrichir la traduction du logiciel.\n\n"
                          "Seuls le texte français et sa traduction quittent ce poste : aucune donnée de votre base, aucun nom."
                          "\n\nEnvoyer maintenant ?",
                          {{"n", a_envoyer_}, {"langue", langues::libelle(code_)}, {"hote", traduction_client::hote_serveur()}}),
                       "Tradolis", wxYES_NO | wxICON_QUESTION, this) != wxYES)
        return;
    // Set before maj_boutons, which reads it to switch off saving, closing, the change of language
    // and a second upload.
    envoi_ = true;
    statut_->SetLabelText(tr("Envoi en cours…"));
    maj_boutons();
    // rbac() is evaluated here, on the calling thread, and the new thread then opens its
    // SousSession on that session.
    fil_ = lancer_fil("envoi-traductions", [this, &session = rbac()](const std::stop_token& arret) {
        const SousSession pour(session);
        int envoyees = 0;
        std::string echec;
        try {
            const auto avancer = [this](int faites, int total) {
                // The progress arrives on the upload thread, while controls may be touched only on
                // the main one. CallAfter moves the update there, with the numbers copied because
                // the parameters are gone by then.
                CallAfter([=, this] {
                    statut_->SetLabelText(tr("Envoi en cours… {fait} / {total}", {{"fait", faites}, {"total", total}}));
                });
            };
            envoyees = traduction_client::envoyer(code_, avancer, {.delai = std::chrono::seconds(15), .arret = arret});
        } catch (const http::Annule&) {
            return;  // the window has gone
        } catch (const traduction_client::ErreurEnvoi& e) {
            // An upload can fail halfway; the exception says how many texts had gone, and
            // finir_envoi reports that number with the error.
            envoyees = e.envoyees;
            echec = e.what();
        } catch (const std::exception& e) {
            LOG.exception(Journal::ERREUR, "Envoi des traductions en échec");
            echec = e.what();
        }
        // Reached after success and after an error, but not after a cancellation, which returns
        // above without touching the window.
        CallAfter([=, this] { finir_envoi(envoyees, echec); });
    });
}

void TradolisDialog::finir_envoi(int envoyees, const std::string& echec) {
    // Cleared before charger, because maj_bilan leaves the status line and the buttons alone while
    // it is set. The texts are read again after a failure too, as some of them may have been sent.
    envoi_ = false;
    charger();
    if (echec.empty())
        ui::messageBox(tr("{n} traduction(s) envoyée(s). Merci !\n\nElles seront relues, puis livrées à tous avec une prochaine "
                          "version.",
                          {{"n", envoyees}}),
                       "Tradolis", wxOK | wxICON_INFORMATION, this);
    else
        avertir((envoyees ? tr("{n} traduction(s) envoyée(s), puis :", {{"n", envoyees}}) + "\n\n" : "") + echec, this);
}

// The way out for the buttons, Escape and the close box alike; during an upload it does nothing.
void TradolisDialog::terminer(int issue) {
    if (envoi_) return;
    // The interface is translated again only if something was saved or withdrawn and the language
    // edited is the one in use; for another language nothing on screen would change.
    if (modifie_ && code_ == langues::langue()) sans_echec(NOM, [] { ui::retraduire(); });
    EndModal(issue);
}

}  // namespace tradolis

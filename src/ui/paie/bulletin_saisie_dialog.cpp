/*
 * Lets a user create, view, correct, print, delete and save one payslip in a modal dialog. The
 * constructor loads the stored record and its lines, builds the widgets, fills them, then calls
 * rafraichir, which turns lignes_ into totals, list rows and the amount left to pay. Edits change
 * lignes_ or a field and go back through rafraichir, so the figures on screen follow the lines. A
 * locked payslip shows its stored totals instead of computed ones. A simplified form replaces the
 * list of lines with two amounts, salary and advance. Saving writes the record first and only then
 * offers to pay it; montrer returns what became of the payslip.
 */
#include "ui/paie/bulletin_saisie_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "modules/paie_model.h"
#include "modules/societe_model.h"
#include "services/droits/rbac.h"
#include "services/paie/controle_versement.h"
#include "services/societe/numerotation.h"
#include "ui/impression/apercu_pieces.h"
#include "ui/outils/cartes.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fiche_changee.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/icons.h"
#include "ui/outils/refus.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "ui/paie/actions_bulletin.h"
#include "ui/paie/ligne_bulletin_dialog.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <cmath>

using namespace fiche;
using namespace paie_service;
using ui::C;
using versements_service::Avances;
using versements_service::Periode;

static constexpr const char* NOM = "ui.paie.bulletin_saisie_dialog";

// The order matters: the record, its lock, its payments and its lines are read before construire,
// because the widgets that get built depend on verrouille_, regle_ and simplifiee_. remplir then
// needs the fields, and rafraichir needs them filled.
BulletinSaisieDialog::BulletinSaisieDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle,
                                           const std::string& employe_code)
    : Dialog(parent, "", wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER | wxMAXIMIZE_BOX),
      db_(db),
      simplifiee_(paie_simplifiee(db)) {
    aide_ = "bulletins";
    // A null key means a new payslip. A key that finds no record leaves bulletin_ empty and sets
    // disparu_, which montrer checks before it shows anything.
    if (!cle.est_null()) {
        const auto bulletin = modeles::par_cle(db, BULLETINS_PAIE, cle);
        disparu_ = !bulletin;
        if (bulletin) bulletin_ = bulletin->valeurs();
    }
    if (!est_nouveau()) {
        const std::string numero = bulletin_.texte("numero");
        verrouille_ = bulletins_service::est_verrouille(db, bulletin_);
        // Adds up what was already paid for this very payslip, apart from the advances of the
        // month: payments of 60 000 and 40 000 give regle_ = 100 000, which rafraichir takes off
        // the amount still due.
        for (const auto& paye : versements_service::reglements_du_bulletin(db, bulletin_.texte("employe_code"), numero))
            regle_ += paye.montant;
        lignes_ = lignes_du_bulletin(db, numero);
        // Made before payroll was simplified, it keeps its other lines.
        simplifiee_ = simplifiee_ && std::ranges::all_of(lignes_, [](const Ligne& l) {
                          // A single line of another kind, such as a contribution, brings back the
                          // full list, since the two simplified fields could not hold it and
                          // rafraichir would rebuild the lines without it. A payslip with no line
                          // at all stays simplified.
                          return l.rubrique == SALAIRE_DE_BASE || l.rubrique == AVANCE;
                      });
    }
    construire();
    remplir(employe_code);
    rafraichir();
    // The simplified fields already listen to wxEVT_TEXT when remplir fills them, so filling may
    // count as typing. Without this reset, fermer could ask to save changes that nobody made.
    lignes_touchees_ = false;
    repliable_->appliquer(est_nouveau());
    Layout();
    // Needs the Layout above, because the list knows how many rows fit only once it has its
    // height. With 12 lines and room for 9, the header folds to give its height to the list; a new
    // payslip keeps its header open, as its fields have yet to be chosen.
    if (!est_nouveau() && liste_ && liste_->GetCountPerPage() < std::ssize(lignes_)) repliable_->replier();
}

BulletinSaisieDialog::~BulletinSaisieDialog() = default;

// Returns issue_ rather than the result of ShowModal: a save refused because of someone else's
// change closes with wxID_CANCEL, yet the calling list must still reload the record.
IssueFiche BulletinSaisieDialog::montrer() {
    if (disparu_) {
        // The box belongs to the parent window, since this dialog is never shown in that case.
        ui::messageBox("Cet enregistrement n'existe plus : il a été supprimé entre-temps.", "Bulletin de paie",
                       wxOK | wxICON_WARNING, GetParent());
        return IssueFiche::SUPPRIMEE;
    }
    // Deferred until the event loop of ShowModal runs, so that the focus is set on a window
    // already on screen. A new payslip starts at the employee, a stored one at its lines, or at
    // the salary when there is no list.
    CallAfter([this] {
        (est_nouveau() ? employe_->controle() : liste_ ? static_cast<wxWindow*>(liste_) : salaire_->ctrl())->SetFocus();
    });
    ShowModal();
    return issue_;
}

// The window -------------------------------------------------------------------------------------------------------------

void BulletinSaisieDialog::construire() {
    SetBackgroundColour(C::SURFACE);
    auto* titre = construire_titre();
    auto* corps = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    if (auto* alerte = construire_alerte(corps)) pile->Add(alerte, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    auto* entete = construire_entete(corps);
    pile->Add(entete, 0, wxEXPAND);
    // The only part with a proportion of 1: all the height gained by enlarging the window goes to
    // the lines.
    pile->Add(construire_lignes(corps), 1, wxEXPAND);
    pile->Add(construire_totaux(corps), 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(ui::ECART));
    auto* notes = new wxBoxSizer(wxHORIZONTAL);
    notes->Add(new ui::FieldLabel(corps, "Notes"), 0, wxTOP | wxRIGHT, FromDIP(ui::ECART));
    notes_ = new ui::TextCtrl(corps, "", wxTE_MULTILINE | wxTE_BESTWRAP);
    notes_->SetMinSize(FromDIP(wxSize(-1, 36)));
    notes->Add(notes_, 1);
    pile->Add(notes, 0, wxEXPAND);
    corps->SetSizer(pile);

    repliable_.emplace(
        corps, entete,
        ui::EnteteRepliable::Options{
            .cle = "bulletin_saisie", .resume = [this] { return resume(); }, .parent_barre = titre, .largeur_resume = 360});
    // Depends on how construire_titre nests its sizers: item 0 is the 4-pixel spacer, item 1 the
    // row with the title. Position 1 in that row is just after the title and before the stretch
    // spacer. Adding something ahead of either one means changing these indexes.
    titre->GetSizer()
        ->GetItem(std::size_t{1})
        ->GetSizer()
        ->Insert(1, repliable_->barre(), 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::ECART));

    std::vector<wxWindow*> boutons;
    if (!est_nouveau()) {
        auto* supprimer = new ui::Button(this, "Supprimer",
                                         {.action =
                                              [this] {
                                                  // When the user gives up or the deletion is refused,
                                                  // the dialog stays open and issue_ is left alone.
                                                  // Only a real deletion closes it.
                                                  if (!supprimer_bulletin(this, db_, bulletin_)) return;
                                                  issue_ = IssueFiche::SUPPRIMEE;
                                                  EndModal(wxID_OK);
                                              },
                                          .habit = ui::Habit::DANGER,
                                          .icone = "delete"});
        supprimer->Enable(rbac().can(bulletins_service::RESSOURCE, "DELETE"));
        boutons = {supprimer,
                   new ui::Button(this, "Imprimer le bulletin",
                                  {.action = [this] { apercu_piece(this, db_, PiecePdf::BULLETIN, bulletin_.texte("numero")); },
                                   .icone = "print"})};
    }
    boutons.push_back(new ui::Button(this, "Fermer", {.id = wxID_CANCEL}));
    auto* enregistrer = new ui::Button(this, "✓  Enregistrer",
                                       {.action =
                                            [this] {
                                                if (this->enregistrer()) EndModal(wxID_OK);
                                            },
                                        .habit = ui::Habit::PRIMAIRE});
    enregistrer->SetToolTip("Ctrl+S");
    enregistrer->Enable(rbac().can(bulletins_service::RESSOURCE, est_nouveau() ? Permission("CREATE") : Permission("UPDATE")));
    boutons.push_back(enregistrer);
    composer(titre, corps, boutons);
    // The close box, the Fermer button and Escape (in sur_touche) all lead to fermer, so none of
    // them drops changes without asking.
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { fermer(); });
    Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { fermer(); }, wxID_CANCEL);
    // The hook sees a key before the control that has the focus, which lets Ctrl+S and Escape work
    // from inside the notes or the list.
    Bind(wxEVT_CHAR_HOOK, &BulletinSaisieDialog::sur_touche, this);
    ecran::dimensionner(this, FromDIP(wxSize(940, simplifiee_ ? 500 : 740)), FromDIP(wxSize(760, 460)));
    CentreOnParent();
}

wxWindow* BulletinSaisieDialog::construire_titre() {
    const std::string texte =
        est_nouveau() ? tr("Nouveau bulletin de paie") : tr("Bulletin de paie — {numero}", {{"numero", bulletin_["numero"]}});
    SetLabelText(texte);
    auto* bande = new ui::Panel(this);
    ui::entete_charte(bande);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    auto* titre = new ui::StaticText(bande, "", ui::black());
    titre->SetLabelText(texte);
    rangee->Add(titre, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::MARGE));
    rangee->AddStretchSpacer();
    if (verrouille_) {
        rangee->Add(new wxStaticBitmap(bande, wxID_ANY, ui::get_icon("lock", 16, C::WARNING_TEXT)), 0, wxALIGN_CENTER_VERTICAL);
        // Two ways to be locked, two ways out: with money paid on it (regle_ above 0) the payment
        // has to be cancelled first, otherwise going back to draft is enough.
        auto* verrou = new ui::StaticText(bande,
                                          regle_ > 0 ? "Bulletin réglé — annuler son paiement pour modifier"
                                                     : "Bulletin verrouillé — repasser en brouillon pour modifier",
                                          ui::font(9), C::WARNING_TEXT);
        verrou->SetToolTip("Un bulletin sur lequel de l'argent a été versé reste verrouillé tant que ce versement existe.");
        rangee->Add(verrou, 0, wxALIGN_CENTER_VERTICAL | wxLEFT | wxRIGHT, FromDIP(ui::ECART));
    }
    auto* cadre = new wxBoxSizer(wxVERTICAL);
    cadre->AddSpacer(FromDIP(4));  // the blue line
    cadre->Add(rangee, 1, wxEXPAND);
    bande->SetSizer(cadre);
    bande->SetMinSize({-1, FromDIP(48)});
    return bande;
}

/// Without rates, the net would be the gross salary, and nobody would see it.
wxWindow* BulletinSaisieDialog::construire_alerte(wxWindow* parent) {
    // No warning where it could not help: a locked payslip no longer recalculates, and a
    // simplified one has no contributions. If the rates can't be read, the check counts as false
    // and the dialog opens without the strip. construire accepts the null pointer.
    if (verrouille_ || simplifiee_ || !sans_echec(NOM, false, [this] { return taux_manquants(db_); })) return nullptr;
    auto* bande = new ui::Panel(parent);
    bande->SetBackgroundColour(C::WARNING_LIGHT);
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(
        new ui::StaticText(bande, "⚠  Aucune rubrique de cotisation n'a de taux non nul : le net à payer sera égal au brut.",
                           ui::bold(9), C::WARNING_TEXT),
        1, wxALL, FromDIP(6));
    bande->SetSizer(sizer);
    return bande;
}

wxSizer* BulletinSaisieDialog::construire_entete(wxWindow* parent) {
    const auto obligatoire = [](ChampDef& c) { c.obligatoire = true; };
    const auto choix = [&](const char* libelle, const std::vector<modeles::Choix>& entrees, auto... mots) {
        return ChampFiche::creer(parent, {libelle, "", parmi({}), mots...}, entrees);
    };
    auto employes = paie_model::choix_employes(db_, {.actifs = true, .avec_code = true});
    // Who has left still gets his last payslip.
    const std::size_t actifs = employes.size();
    // Adds everyone who isn't among the active employees, marked as inactive. The search stops at
    // the first "actifs" entries, the active ones, and takes begin() afresh at each turn because
    // push_back may move the vector and invalidate older iterators.
    for (const auto& [code, nom] : paie_model::choix_employes(db_, {.avec_code = true}))
        if (std::find_if(employes.begin(), employes.begin() + static_cast<std::ptrdiff_t>(actifs),
                         [&](const modeles::Choix& actif) { return actif.valeur == code; }) ==
            employes.begin() + static_cast<std::ptrdiff_t>(actifs))
            employes.push_back({code, tr("{nom} (inactif)", {{"nom", nom}})});
    employe_ = employes.empty() ? choix("Employé", employes, obligatoire, aucun("(aucun employé actif)"))
                                : choix("Employé", employes, obligatoire);

    std::vector<modeles::Choix> statuts;
    for (const EntreeDef& statut : *BULLETINS_PAIE.colonne("statut")->entrees())
        statuts.push_back({statut.valeur, statut.libelle});
    statut_ = choix("Statut", statuts);

    // A month is stored in the choice as its two dates with a space between, such as "2024-03-01
    // 2024-03-31". periode() splits this text again and remplir builds the same one to select an
    // entry, so the three must keep one format.
    const auto valeur = [](const Periode& p) { return p.debut + " " + p.fin; };
    std::vector<modeles::Choix> mois;
    for (const Periode& p : controle_versement::mois_offerts()) mois.push_back({valeur(p), controle_versement::nom_du_mois(p)});
    // Only the first 10 characters count, the date without any time after it. A stored period that
    // is no longer among the months on offer is put first in the list; otherwise the field would
    // have no entry for the payslip's own period.
    const Periode sienne{bulletin_.texte("periode_debut").substr(0, 10), bulletin_.texte("periode_fin").substr(0, 10)};
    if (!sienne.vide() && std::ranges::find(mois, Value(valeur(sienne)), &modeles::Choix::valeur) == mois.end())
        mois.insert(mois.begin(), {valeur(sienne), fmt_date(sienne.debut) + " → " + fmt_date(sienne.fin)});
    periode_ = choix("Période (mois)", mois, obligatoire);

    date_ = ChampFiche::creer(parent,
                              {"Date de paiement", "", [](ChampDef& c) { c.genre = ChampDef::DATE, c.obligatoire = true; }}, {});
    mode_ = choix("Mode de paiement", modeles::choix_parmi(db_, MODES_PAIEMENT), aucun("(aucun)"));

    // All on one line: a small screen needs its height for the lines.
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    // The second argument is a share of the width. The shares add up to 27, so 810 pixels, borders
    // aside, give 240 to the employee, 120 to the status and 150 to each of the other three. No
    // field goes below its minimum of 120.
    const auto poser = [&](const ChampFiche& champ, int part) {
        champ.fenetre()->SetMinSize(FromDIP(wxSize(120, -1)));
        rangee->Add(champ.fenetre(), part, rangee->IsEmpty() ? 0 : wxLEFT, FromDIP(10));
    };
    poser(*employe_, 8);
    poser(*statut_, 4);
    poser(*periode_, 5);
    poser(*date_, 5);
    poser(*mode_, 5);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(sep_label(parent, "Salarié et période"), 0, wxEXPAND | wxBOTTOM, FromDIP(4));
    pile->Add(rangee, 0, wxEXPAND);
    return pile;
}

wxSizer* BulletinSaisieDialog::construire_lignes(wxWindow* parent) {
    auto* pile = new wxBoxSizer(wxVERTICAL);
    // This branch returns before the list and its buttons are made, so liste_, modifier_ and
    // retirer_ stay null in simplified mode. The methods that both modes share have to test them
    // before use.
    if (simplifiee_) {
        pile->Add(sep_label(parent, "Salaire et avance"), 0, wxEXPAND | wxBOTTOM, FromDIP(4));
        salaire_ = new FormField(parent, "Salaire à verser", {.obligatoire = true, .a_droite = true});
        avance_ = new FormField(parent, "Avance sur salaire", {.indice = "0 si aucune avance", .a_droite = true});
        for (FormField* champ : {salaire_, avance_}) {
            // Each keystroke rebuilds the lines from the two amounts through rafraichir, so the
            // totals follow the typing.
            champ->ctrl()->Bind(wxEVT_TEXT, [this](wxCommandEvent&) {
                lignes_touchees_ = true;
                rafraichir();
            });
            de_saisie_.push_back(champ->ctrl());
        }
        pile->Add(form_row({salaire_, avance_}), 0, wxEXPAND);
        return pile;
    }
    auto* barre = new wxBoxSizer(wxHORIZONTAL);
    barre->Add(new ui::StaticText(parent, "Lignes du bulletin", ui::bold(11)), 1, wxALIGN_CENTER_VERTICAL);
    // Each button also joins de_saisie_, the controls that activer switches off on a locked
    // payslip. Only Modifier and Retirer are kept by name, because they need a selected line as
    // well.
    const auto bouton = [&](const char* libelle, ui::Action action, const char* icone, ui::Habit habit = ui::Habit::SECONDAIRE) {
        auto* b = new ui::Button(parent, libelle, {.action = std::move(action), .habit = habit, .icone = icone});
        barre->Add(b, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::ECART));
        de_saisie_.push_back(b);
        return b;
    };
    bouton("⚙  Générer depuis les rubriques", [this] { generer(true); }, "");
    bouton("Ajouter", [this] { saisir_ligne(true); }, "new");
    modifier_ = bouton("Modifier", [this] { saisir_ligne(false); }, "edit");
    retirer_ = bouton("Retirer", [this] { retirer(); }, "delete", ui::Habit::DANGER);
    pile->Add(barre, 0, wxEXPAND | wxBOTTOM, FromDIP(6));

    // The rows already hold formatted text, made in rafraichir, so the cell shows it as it is and
    // only aligns it to the right.
    static constexpr Cellule CHIFFRES = {[](const Row& r, std::string_view c) { return r.texte(c); }, Alignement::DROITE};
    liste_ = new VirtualListCtrl(parent, {.colonnes = {{"Type", "type_rubrique", 100},
                                                       {"Rubrique", "rubrique", 110},
                                                       {"Libellé", "libelle", 230},
                                                       {"Base", "base", 110, CHIFFRES},
                                                       {"Taux %", "taux", 70, CHIFFRES},
                                                       {"Montant", "montant", 120, CHIFFRES}},
                                          .modele = &RUBRIQUES_PAIE});
    liste_->SetMinSize(FromDIP(wxSize(-1, 80)));
    liste_->set_texte_vide(tr("« Générer depuis les rubriques » calcule le bulletin de cet employé."));
    liste_->on_activate([this] { saisir_ligne(false); });
    // Selecting and deselecting both pass here: without the second, the explanation and the
    // buttons would still speak of a line that is no longer selected. Skip lets the list handle
    // the event too.
    const auto choisie = [this](wxListEvent& e) {
        expliquer();
        activer();
        e.Skip();
    };
    liste_->Bind(wxEVT_LIST_ITEM_SELECTED, choisie);
    liste_->Bind(wxEVT_LIST_ITEM_DESELECTED, choisie);
    pile->Add(liste_, 1, wxEXPAND);
    return pile;
}

wxSizer* BulletinSaisieDialog::construire_totaux(wxWindow* parent) {
    auto* pile = new wxBoxSizer(wxVERTICAL);
    explication_ = new ui::StaticText(parent, "", ui::font(9), C::TEXT2, wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
    pile->Add(explication_, 0, wxEXPAND | wxBOTTOM, FromDIP(6));
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto total = [&](const char* libelle, const wxFont& police, const wxColour& couleur) {
        auto* colonne = new wxBoxSizer(wxVERTICAL);
        colonne->Add(new ui::FieldLabel(parent, libelle), 0, wxEXPAND);
        auto* montant = new ui::StaticText(parent, "", police, couleur);
        colonne->AddStretchSpacer();  // figures stand on one line, the larger one too
        colonne->Add(montant, 0, wxTOP, FromDIP(2));
        colonne->GetItem(std::size_t{0})->GetWindow()->SetMinSize(FromDIP(wxSize(48, -1)));  // shortened before an amount is
        rangee->Add(colonne, 1, wxEXPAND | wxRIGHT, FromDIP(ui::ECART));
        montants_.push_back(montant);
    };
    // The order of these labels, then the net, then the advances, is the order of montants_.
    // rafraichir fills them by position from its array "valeurs", so a total added or moved here
    // must be added or moved there too.
    for (const char* libelle : {"Brut", "Cotis. salariales", "Total retenues", "Charges patronales"})
        total(libelle, ui::bold(11), C::TEXT);
    total("NET À PAYER", ui::black(14), C::TEXT);
    total("Avances perçues", ui::bold(11), C::DANGER_TEXT);
    reste_ = new ui::BlocTotal(parent, "RESTE À VERSER");
    reste_->SetMinSize(FromDIP(wxSize(190, 44)));
    rangee->Add(reste_, 0, wxALIGN_CENTER_VERTICAL);
    pile->Add(rangee, 0, wxEXPAND);
    return pile;
}

// Fills the fields from the stored record, or with defaults for a new one. The change handlers are
// connected at the very end, so that filling does not set off changer_employe and its question
// about recalculating the lines.
void BulletinSaisieDialog::remplir(const std::string& employe_code) {
    const auto valeur = [](const Periode& p) { return p.debut + " " + p.fin; };
    if (est_nouveau()) {
        const auto employes = paie_model::choix_employes(db_, {.actifs = true});
        // The code given by the caller is used only if such an employee exists. Otherwise the
        // first active one is proposed, and nothing when there is none.
        const bool connu = !employe_code.empty() && modeles::par_code(db_, EMPLOYES, employe_code);
        employe_->remplir(connu ? Value(employe_code) : employes.empty() ? Value() : employes.front().valeur);
        statut_->remplir(statut_bulletin_defaut(db_));
        periode_->remplir(valeur(controle_versement::mois_de(aujourdhui())));
        date_->remplir(aujourdhui());
        mode_->remplir({});
        proposer_mode();
    } else {
        employe_->remplir(bulletin_["employe_code"]);
        statut_->remplir(majuscules(bulletin_.texte("statut", "BROUILLON")));
        periode_->remplir(valeur({bulletin_.texte("periode_debut").substr(0, 10), bulletin_.texte("periode_fin").substr(0, 10)}));
        date_->remplir(bulletin_.est_vide("date_paiement") ? Value(aujourdhui()) : bulletin_["date_paiement"]);
        mode_->remplir(bulletin_["mode_paiement_code"]);
        notes_->mettre(bulletin_.texte("notes"));
    }
    if (simplifiee_) {
        // The employee's base salary is only a starting value: the lines of a stored payslip win.
        // If he now earns 150 000 but the payslip has a base line of 140 000, the field shows 140
        // 000.
        double salaire = salaire_base_employe(db_, employe()), avance = 0;
        for (const Ligne& ligne : lignes_)
            if (ligne.rubrique == SALAIRE_DE_BASE)
                salaire = ligne.montant;
            else if (ligne.rubrique == AVANCE)
                avance = ligne.montant;
        salaire_->mettre(affichage::prix(salaire));
        avance_->mettre(affichage::prix(avance));
    }
    // Remembers for whom the lines stand. changer_employe compares with it, so choosing the same
    // person again asks nothing.
    calcule_pour_ = employe();
    employe_->sur_changement([this] { changer_employe(); });
    // Another month means other advances, and perhaps another note about a departure. The lines
    // themselves stay, so the selected one is selected again.
    periode_->sur_changement([this] { rafraichir(liste_ ? liste_->selection() : -1); });
    statut_->sur_changement([this] {  // one that waited is paid today, whatever day it was given then
        if (statut_->valeur() == Value("PAYE") && bulletin_.texte("statut") != "PAYE" && !date_->modifie())
            date_->mettre(aujourdhui());
    });
}

// Text for the folded header: name, month and status. A part that can't be found is left out
// instead of leaving a gap.
std::vector<std::string> BulletinSaisieDialog::resume() const {
    std::vector<std::string> morceaux;
    if (const auto nom = db_.fetch_one("SELECT nom, prenom FROM employes WHERE code = ?", {employe()}))
        morceaux.emplace_back(rogner(nom->texte("nom") + " " + nom->texte("prenom")));
    if (!periode().vide()) morceaux.push_back(controle_versement::nom_du_mois(periode()));
    for (const EntreeDef& statut : *BULLETINS_PAIE.colonne("statut")->entrees())
        if (statut.valeur == statut_->valeur()) morceaux.push_back(tr(statut.libelle));
    return morceaux;
}

// What it shows ----------------------------------------------------------------------------------------------------------

std::string BulletinSaisieDialog::employe() const {
    return employe_->valeur().texte();
}

Periode BulletinSaisieDialog::periode() const {
    // Anything but two parts, such as an empty choice, gives an empty period, which callers can
    // test with vide().
    const auto bornes = decouper(periode_->valeur().texte(), " ");
    return bornes.size() == 2 ? Periode{bornes[0], bornes[1]} : Periode();
}

/// The money is read once a month: only the line that takes it off changes as one types.
Avances BulletinSaisieDialog::avances() {
    const Periode mois = periode();
    // try_emplace adds a 0 under "employee start end" and tells whether the key is new; the
    // database is asked only then. The cache matters because rafraichir comes here at each
    // keystroke in simplified mode. The advance already deducted in the lines is never cached: it
    // is read from lignes_ each time.
    const auto [percues, nouvelles] = percues_.try_emplace(employe() + " " + mois.debut + " " + mois.fin, 0);
    if (nouvelles)
        percues->second = sans_echec(NOM, 0.0, [&] { return versements_service::montant_deja_verse(db_, employe(), mois); });
    return {.percues = percues->second, .deja_deduite = versements_service::ligne_avance(lignes_)};
}

std::string BulletinSaisieDialog::parti() {
    // Cached by employee alone, since the month is compared afresh below. The dates compare as
    // text, year first. For a month ending 2024-03-31, someone who left on 2024-03-15 gives that
    // date; one who left on the 31st itself worked it all and gives an empty string, as does one
    // with no departure date.
    const auto [depart, nouveau] = departs_.try_emplace(employe());
    if (nouveau)
        depart->second = sans_echec(NOM, std::string(), [&] {
            return db_.fetch_scalar("SELECT date_depart FROM employes WHERE code = ?", {employe()}).texte().substr(0, 10);
        });
    return depart->second < periode().fin ? depart->second : "";
}

/// A mode that the user chose stays.
void BulletinSaisieDialog::proposer_mode() {
    // mode_propose_ keeps the last proposal. As long as the field still shows it, a change of
    // employee may replace it; once it shows anything else, the user has chosen. The first call
    // passes because nothing was proposed yet. A stored payslip keeps its own mode.
    if (!est_nouveau() || (!mode_propose_.empty() && mode_->valeur().texte() != mode_propose_)) return;
    const std::string propose = sans_echec(NOM, std::string(), [this] {
        return societe_model::mode_paiement(db_, {.type = "SALAIRE", .tiers_type = "EMPLOYE", .tiers_code = employe()});
    });
    if (!propose.empty()) mode_->remplir(mode_propose_ = propose);
}

// Every change of lines, employee or month ends here. "choisie" is the line to select after the
// list is refilled, for the callers that want to keep one; -1 stands for none.
void BulletinSaisieDialog::rafraichir(long choisie) {
    if (verrouille_) {  // what was paid is what is stored, whatever the pay items say today
        totaux_ = {.gains = bulletin_.reel("total_gains"),
                   .cotisations = bulletin_.reel("cotisations_salariales"),
                   .retenues = bulletin_.reel("total_retenues"),
                   .patronales = bulletin_.reel("cotisations_patronales"),
                   .net = bulletin_.reel("salaire_net")};
    } else {
        // An amount that can't be read counts as 0 while it is being typed, so the totals never
        // block the typing. enregistrer is stricter and refuses it.
        if (simplifiee_)
            lignes_ = generer_lignes_simplifiees(db_, affichage::lire_montant(salaire_->valeur()).value_or(0),
                                                 affichage::lire_montant(avance_->valeur()).value_or(0));
        ranger(lignes_);
        totaux_ = calculer_totaux(db_, lignes_, salaire_base_employe(db_, employe()));
    }
    if (liste_) {
        // Row i must stay line i of lignes_: expliquer, saisir_ligne and retirer use the selected
        // position directly as an index. Sorting or filtering only the rows would make them act on
        // another line. A base or rate of 0 shows as blank, and a deduction gets a minus sign in
        // the text alone.
        std::vector<Row> rows;
        for (const Ligne& l : lignes_)
            rows.push_back({{"type_rubrique", l.type},
                            {"rubrique", l.rubrique},
                            {"libelle", l.libelle},
                            {"base", l.base == 0 ? "" : francs(l.base)},
                            {"taux", l.taux == 0 ? "" : affichage::quantite(l.taux, 4)},
                            {"montant", (l.est_retenue() ? "-" : "") + francs(l.montant)}});
        liste_->set_data(std::move(rows));
        liste_->choisir(choisie);
    }
    const Avances percues = avances();
    const double valeurs[] = {totaux_.gains,      totaux_.cotisations, totaux_.retenues,
                              totaux_.patronales, totaux_.net,         percues.percues};
    for (std::size_t i = 0; i < montants_.size(); ++i) montants_[i]->SetLabelText(francs(valeurs[i]));
    // With a net of 200 000, advances of 50 000 still to deduct and 100 000 already paid, 50 000
    // is left. With 180 000 paid the result is -30 000, shown as 30 000 under "TROP PERÇU".
    // Rounding first keeps a tiny floating-point remainder below zero from changing the label.
    const double reste = arrondi(totaux_.net - percues.a_deduire() - regle_, 2);
    reste_->definir(francs(std::abs(reste)), reste < 0 ? "TROP PERÇU" : "RESTE À VERSER");
    // Comes after the totals, because the text about the net quotes them, and after the list is
    // refilled, because it depends on the selection.
    expliquer();
    activer();
    Layout();
}

/// Where the selected amount comes from, or the net.
void BulletinSaisieDialog::expliquer() {
    std::string texte;
    const long i = liste_ ? liste_->selection() : -1;
    if (i >= 0 && i < std::ssize(lignes_)) {
        const Ligne& ligne = lignes_[static_cast<std::size_t>(i)];
        texte = ligne.libelle + " — " +
                sans_echec(NOM, std::string(), [&] { return paie_service::expliquer(db_, employe(), ligne, lignes_); });
    } else if (!lignes_.empty()) {
        texte = tr("Net à payer : {brut} de gains − {retenues} de retenues.",
                   {{"brut", francs(totaux_.gains)}, {"retenues", francs(totaux_.retenues)}});
        if (const double avances = this->avances().a_deduire(); avances > 0)
            texte += " " + tr("Reste à verser : {avances} d'avances en moins.", {{"avances", francs(avances)}});
        if (regle_ > 0) texte += " " + tr("{montant} déjà payés pour ce bulletin.", {{"montant", francs(regle_)}});
        // For March, someone who left on 2024-02-20 gets the date alone, while one who left on
        // 2024-03-15 also gets the hint to adjust the rate of the base salary. The simplified form
        // has no rate to adjust, so it shows the date only.
        if (const std::string jour = parti(); !jour.empty() && !verrouille_)
            texte += " " + tr(jour < periode().debut || simplifiee_
                                  ? a_traduire("Parti le {date}.")
                                  : a_traduire("Parti le {date} : le Taux % du salaire de base dit la part du mois travaillée."),
                              {{"date", fmt_date(jour)}});
    }
    explication_->SetLabelText(texte);
    // The label is cut with an ellipsis when it is too long; the tooltip keeps the whole sentence
    // within reach.
    explication_->wxWindow::SetToolTip(en_wx(texte));
}

void BulletinSaisieDialog::activer() {
    // Modifier and Retirer are in de_saisie_ too: this loop sets them by the lock alone, then the
    // last one narrows them to a selected line, so it has to run second. Status, date, mode and
    // notes are not locked here, which leaves the way back to draft open.
    for (wxWindow* widget : de_saisie_) widget->Enable(!verrouille_);
    for (ChampFiche* champ : {employe_.get(), periode_.get()}) champ->lecture_seule(verrouille_);
    const bool choisie = liste_ && liste_->selection() >= 0;
    for (ui::Button* bouton : {modifier_, retirer_})
        if (bouton) bouton->Enable(choisie && !verrouille_);
}

// What its user does -----------------------------------------------------------------------------------------------------

void BulletinSaisieDialog::changer_employe() {
    if (employe().empty() || employe() == calcule_pour_) return;  // his name is still being typed
    // Noted before the question below, so that answering no does not bring the same question back
    // for this employee.
    calcule_pour_ = employe();
    proposer_mode();
    if (simplifiee_) {
        salaire_->mettre(affichage::prix(salaire_base_employe(db_, employe())));
    } else if (!lignes_.empty() &&
               ui::messageBox("Les lignes actuelles ont été calculées pour l'employé précédent.\n\nLes régénérer pour le nouvel "
                              "employé ?",
                              "Changement d'employé", wxYES_NO | wxICON_QUESTION, this) == wxYES) {
        // No second confirmation, as the user has just agreed. When he refuses, the lines stay but
        // the refresh below still reads the new employee's base salary and advances.
        return generer(false);
    }
    rafraichir();
}

void BulletinSaisieDialog::generer(bool demander) {
    if (employe().empty()) {
        // The header may be folded, and the field that is about to get the focus lies inside it.
        repliable_->deplier();
        ui::messageBox("Sélectionnez d'abord un employé.", "Employé requis", wxOK | wxICON_WARNING, this);
        return employe_->controle()->SetFocus();
    }
    if (demander && !lignes_.empty() &&
        ui::messageBox("La génération remplace toutes les lignes actuelles, y compris celles que vous avez ajoutées ou "
                       "corrigées.\n\nContinuer ?",
                       "Regénérer le bulletin", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
        return;
    // Generated apart from lignes_, so the present lines survive when nothing comes out.
    Bulletin genere = generer_lignes(db_, employe());
    if (genere.lignes.empty()) {
        ui::messageBox(
            "Aucune rubrique active n'a produit de ligne.\n\nVérifiez que des rubriques existent et que leurs valeurs sont "
            "renseignées dans RH & Paie ▸ Rubriques de paie.",
            "Rien à générer", wxOK | wxICON_INFORMATION, this);
        return;
    }
    lignes_ = std::move(genere.lignes);
    lignes_touchees_ = true;
    rafraichir();
    if (!genere.avertissements.empty())
        ui::messageBox(tr("Bulletin généré, mais certaines rubriques n'ont pas pu être calculées :") + "\n\n  • " +
                           joindre(genere.avertissements, "\n  • ") + "\n\n" + tr("Saisissez leur montant à la main."),
                       "Rubriques non calculées", wxOK | wxICON_INFORMATION, this);
    // The list exists here: only the button beside it and the non-simplified branch of
    // changer_employe lead to this method.
    liste_->SetFocus();
}

void BulletinSaisieDialog::saisir_ligne(bool nouvelle) {
    const long i = liste_->selection();
    // Tested again although the buttons are disabled in these cases, since activating a row of the
    // list comes straight here.
    if (verrouille_ || (!nouvelle && i < 0)) return;
    // "autres" is the payslip without the line being edited. With lines A, B, C and B selected,
    // the dialog receives B and the list A, C; the result is then appended. Working on a copy
    // means that cancelling leaves lignes_ as it was.
    auto autres = lignes_;
    std::optional<Ligne> ligne;
    if (!nouvelle) {
        ligne = lignes_[static_cast<std::size_t>(i)];
        autres.erase(autres.begin() + i);
    }
    LigneBulletinDialog saisie(this, db_, employe(), ligne, autres);
    if (saisie.ShowModal() != wxID_OK) return;
    autres.push_back(saisie.ligne());
    changer_lignes(std::move(autres));
    const auto place = std::ranges::find_if(lignes_, [&](const Ligne& l) {
        return l.rubrique == saisie.ligne().rubrique && l.libelle == saisie.ligne().libelle &&
               l.montant == saisie.ligne().montant;
    });
    rafraichir(static_cast<long>(place - lignes_.begin()));
    liste_->SetFocus();
}

/// Contributions follow the bonus that was added.
void BulletinSaisieDialog::changer_lignes(std::vector<Ligne> lignes) {
    // recalculer receives the lines from before and after the change, so it has to run before
    // lignes_ is replaced.
    recalculer(db_, employe(), lignes_, lignes);
    lignes_ = std::move(lignes);
    lignes_touchees_ = true;
}

void BulletinSaisieDialog::retirer() {
    const long i = liste_->selection();
    // The Delete key reaches this method without going through the button, so the lock and the
    // selection are checked here as well.
    if (verrouille_ || i < 0) return;
    const std::string& libelle = lignes_[static_cast<std::size_t>(i)].libelle;
    if (ui::messageBox(tr("Retirer « {libelle} » du bulletin ?", {{"libelle", libelle.empty() ? tr("cette ligne") : libelle}}),
                       "Confirmer", wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
        return;
    auto autres = lignes_;
    autres.erase(autres.begin() + i);
    changer_lignes(std::move(autres));
    rafraichir();
}

bool BulletinSaisieDialog::modifiee() const {
    // lignes_touchees_ records that lines were edited, not that they differ: typing a salary and
    // then restoring the old figure still counts as a change.
    return lignes_touchees_ || notes_->valeur() != rogner(bulletin_.texte("notes")) ||
           std::ranges::any_of(std::array{employe_.get(), statut_.get(), periode_.get(), date_.get(), mode_.get()},
                               [](const ChampFiche* champ) { return champ->modifie(); });
}

/// His last payslip may come late; one more would pay a month that nobody worked.
bool BulletinSaisieDialog::confirmer_depart() {
    // Only a new payslip asks. For March, a departure on 2024-03-10 passes without a word, since
    // part of the month was worked; one on 2024-02-20 needs a yes, and the default button is no.
    const std::string jour = est_nouveau() ? parti() : "";
    return jour.empty() || jour >= periode().debut ||
           ui::messageBox(tr("Cet employé est parti le {date}, avant ce mois.\n\nEnregistrer quand même son bulletin ?",
                             {{"date", fmt_date(jour)}}),
                          "Employé parti", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
}

// Returns true only once the payslip is stored, and the callers then close the dialog. Each check
// that fails returns false before anything is written, leaving what was typed in place.
bool BulletinSaisieDialog::enregistrer() {
    const auto avertir = [this](const std::string& message, const char* titre) {
        ui::messageBox(message, titre, wxOK | wxICON_WARNING, this);
        return false;
    };
    if (employe().empty()) {
        repliable_->deplier();
        avertir("Sélectionnez un employé.", "Employé requis");
        employe_->controle()->SetFocus();
        return false;
    }
    if (simplifiee_ && !verrouille_)  // what can't be read would be paid as 0
        for (FormField* champ : {salaire_, avance_}) {
            champ->clear_error();
            const auto lu = affichage::lire_montant(champ->valeur());
            // An empty field is accepted for the advance, where it means none, but not for the
            // salary. A filled one must be readable and not negative: "abc" is told to be numeric,
            // a readable -5 to be positive.
            if (champ->valeur().empty() ? champ == avance_ : lu && *lu >= 0) continue;
            champ->set_error(tr(lu ? "La valeur doit être un nombre positif." : "La valeur doit être numérique."));
            champ->ctrl()->SetFocus();
            return false;
        }
    if (lignes_.empty())
        return avertir(
            "Le bulletin ne comporte aucune ligne.\n\nUtilisez « Générer depuis les rubriques » ou ajoutez-les à la main.",
            "Bulletin vide");
    if (!confirmer_depart()) return false;
    // Taken before bulletin_ is replaced by the saved record, so that issue_ can still tell a
    // creation from a change.
    const bool nouveau = est_nouveau();
    bulletins_service::Saisie saisie = {.numero = bulletin_.texte("numero"),
                                        .employe_code = employe(),
                                        .periode = periode(),
                                        .date_paiement = date_->valeur().texte(),
                                        .statut = statut_->valeur().texte(),
                                        .mode_code = mode_->valeur().texte(),
                                        .notes = notes_->valeur(),
                                        .lignes = lignes_};
    // What the user saw when the dialog opened goes along with the save, so that a change made by
    // someone else in the meantime can be noticed and raised as FicheChangee.
    if (!nouveau) saisie.vu = {bulletin_.texte("statut"), verrouille_, bulletin_.texte("date_modification")};
    const auto ecrire = [&] { return bulletins_service::enregistrer(db_, saisie).valeurs(); };
    try {
        // The inner try handles only a conflict on the first write. The second write, made after
        // the user agreed to replace the other version, sits inside the outer try, so its errors
        // get the same messages as those of the first.
        try {
            bulletin_ = ecrire();
        } catch (const FicheChangee& e) {
            if (!fiche_changee::remplacer(this, db_, BULLETINS_PAIE, e.siennes,
                                          [](const std::string& colonne) { return BULLETINS_PAIE.titre(colonne); })) {
                issue_ = IssueFiche::MODIFIEE;  // the list shows theirs
                EndModal(wxID_CANCEL);
                return false;
            }
            // Clearing the date lifts the comparison that just failed; the status and lock that
            // were seen are still sent. "ecrire" holds saisie by reference and therefore sends the
            // changed version.
            saisie.vu->modifie_le.clear();
            bulletin_ = ecrire();
        }
        issue_ = nouveau ? IssueFiche::CREEE : IssueFiche::MODIFIEE;
    } catch (const bulletins_service::PeriodeCouverte& e) {
        return avertir(e.what(), "Période déjà couverte");
    } catch (const NumerotationError& e) {
        ui::messageBox(e.what(), "Numérotation", wxOK | wxICON_ERROR, this);
        return false;
    } catch (...) {
        refus::montrer(this, refus::ENREGISTREMENT);
        return false;
    }
    // Comes after the save because it works on the stored record, with its number. The payslip is
    // kept whatever the answer: declining the payment still returns true.
    paiement_ = proposer_paiement(this, db_, bulletin_, statut_->valeur() == Value("PAYE"));
    return true;
}

void BulletinSaisieDialog::fermer() {
    // Yes closes only if the save went through, so a refused save leaves the user in front of his
    // entries. No drops the changes, and anything else, such as Cancel, returns to the dialog.
    if (modifiee())
        switch (ui::messageBox("Ce bulletin a été modifié. Enregistrer les modifications ?", "Modifications non enregistrées",
                               wxYES_NO | wxCANCEL | wxICON_QUESTION, this)) {
            case wxYES:
                if (enregistrer()) EndModal(wxID_OK);
                return;
            case wxNO: break;
            default: return;
        }
    EndModal(wxID_CANCEL);
}

void BulletinSaisieDialog::sur_touche(wxKeyEvent& e) {
    // The focus may be on a child window of the list rather than on the list itself, so both are
    // accepted. Elsewhere, as in the notes, Delete has to keep erasing text.
    const bool dans_liste = liste_ && FindFocus() && (FindFocus() == liste_ || FindFocus()->GetParent() == liste_);
    if (e.GetModifiers() == wxMOD_CONTROL && e.GetKeyCode() == 'S') {
        if (enregistrer()) EndModal(wxID_OK);
    } else if (e.GetKeyCode() == WXK_ESCAPE) {
        fermer();
    } else if (e.GetKeyCode() == WXK_DELETE && dans_liste) {
        retirer();
    } else {
        // The hook gets each key first: without Skip, ordinary typing would never reach the
        // fields.
        e.Skip();
    }
}

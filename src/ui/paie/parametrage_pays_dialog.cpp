/*
 * Lets the user pick a set of payroll settings, from the built-in choice or a file, see what it
 * would change in the database, and apply the ticked items. ouvrir reads and compares a set,
 * montrer turns jeu_ and ecarts_ into the notice and the check list, and appliquer writes the
 * ticked codes and compares again. Row i of the check list stands for ecarts_[i], so the two must
 * be refilled together. jeu_ is empty until a first ouvrir succeeds, and the apply button is
 * disabled until then, which is what lets appliquer dereference it.
 */
#include "ui/paie/parametrage_pays_dialog.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "ui/outils/ecran.h"
#include "ui/outils/enregistrer_sous.h"
#include "ui/outils/question_choix.h"
#include "utils/langues.h"

#include <wx/filedlg.h>

using namespace paie_pays_service;

static constexpr const char *TITRE = "Paramétrage de la paie", *EXPORT = "Exporter mes rubriques";

// Follows the wxFileDialog form "description|pattern". Only the description is translated, and the
// open and save dialogs share the result.
static std::string filtre() {
    return tr("Paramétrage de paie (*.json)") + "|*.json";
}

ParametragePaysDialog::ParametragePaysDialog(wxWindow* parent, DatabaseWorker& db)
    : Dialog(parent, "Paramétrage de la paie par pays"),
      db_(db),
      livres_(jeux_livres()) {
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    auto* aide =
        new ui::StaticText(corps,
                           "Un paramétrage règle d'un coup les taux, plafonds et formules des rubriques de paie d'un pays. Les "
                           "bulletins déjà établis ne changent pas ; les comptes comptables des rubriques non plus.",
                           ui::font(10), ui::C::TEXT2);
    aide->Wrap(FromDIP(700));
    ui::Entrees jeux;
    for (const JeuLivre& livre : livres_) jeux.push_back(livre.libelle);
    choix_ = new ui::Choice(corps, jeux);
    choix_->SetMinSize(FromDIP(wxSize(260, -1)));
    // The choice was filled from livres_ in order, and livres_ is const, so the selected position
    // is also the index of the set.
    choix_->Bind(wxEVT_CHOICE,
                 [this](wxCommandEvent&) { ouvrir(livres_[static_cast<std::size_t>(choix_->GetSelection())].chemin); });
    notice_ = new ui::TextCtrl(corps, "", wxTE_MULTILINE | wxTE_READONLY | wxTE_BESTWRAP);
    notice_->SetFont(ui::font(9));
    notice_->SetMinSize(FromDIP(wxSize(-1, 110)));
    liste_ = new ui::CheckListBox(corps);
    liste_->SetMinSize(FromDIP(wxSize(-1, 110)));

    const int ecart = FromDIP(ui::ECART);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(new ui::StaticText(corps, "Paramétrage", ui::bold(10)), 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, ecart);
    rangee->Add(choix_, 1, wxALIGN_CENTER_VERTICAL | wxRIGHT, ecart);
    rangee->Add(new ui::Button(corps, "Depuis un fichier...", [this] { choisir_fichier(); }), 0, wxALIGN_CENTER_VERTICAL);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(aide, 0, wxEXPAND | wxBOTTOM, ecart);
    pile->Add(rangee, 0, wxEXPAND | wxBOTTOM, ecart);
    pile->Add(notice_, 3, wxEXPAND | wxBOTTOM, ecart);
    pile->Add(new ui::StaticText(corps, "Rubriques réglées — cochez celles à appliquer", ui::bold(10)), 0, wxBOTTOM, ecart / 2);
    pile->Add(liste_, 4, wxEXPAND);
    corps->SetSizer(pile);

    appliquer_ = new ui::Button(this, "Appliquer", {.action = [this] { appliquer(); }, .habit = ui::Habit::PRIMAIRE});
    appliquer_->Disable();
    composer(new ui::Entete(this, "Paramétrage de la paie par pays"), corps,
             {new ui::Button(this, "Fermer", {.id = wxID_CANCEL}), appliquer_},
             new ui::Button(this, "Exporter mes rubriques...", [this] { exporter(); }));
    ecran::dimensionner(this, FromDIP(wxSize(760, 680)), {560, 460});
    // montrer writes to notice_, liste_ and appliquer_, so the first set is opened only after all
    // three exist. It is shown as chosen only if it could be read; otherwise the choice stays
    // unset and the apply button disabled.
    if (!livres_.empty() && ouvrir(livres_.front().chemin)) choix_->SetSelection(0);
    // Runs from the event loop, after the constructor has returned, so the focus is not set in a
    // window still being built.
    CallAfter([this] { choix_->SetFocus(); });
}

/// False when the set is refused: the one on screen stays.
bool ParametragePaysDialog::ouvrir(const std::filesystem::path& chemin) {
    try {
        // The set is read into a local and compared before jeu_ is replaced. If either call
        // throws, jeu_ and ecarts_ still describe the same set, the one on screen.
        Jeu jeu = paie_pays_service::lire(chemin);
        ecarts_ = comparer(db_, jeu);
        jeu_ = std::move(jeu);
    } catch (const JeuInvalide& e) {
        ui::messageBox(e.what(), "Paramétrage refusé", wxOK | wxICON_WARNING, this);
        return false;
    }
    montrer();
    return true;
}

// Needs jeu_ to hold a set and ecarts_ to be its comparison. It replaces the notice and the list
// whole, so ticks the user had changed are lost and set anew from the state of each item.
void ParametragePaysDialog::montrer() {
    std::string notice = tr(jeu_->libelle);
    if (!jeu_->mis_a_jour.empty()) notice += " — " + tr("mis à jour le {date}", {{"date", jeu_->mis_a_jour}});
    if (!jeu_->avertissement.empty()) notice += "\n\n" + tr(jeu_->avertissement);
    const auto enumerer = [&](const char* titre, const std::vector<std::string>& textes) {
        // A set without sources, or without gaps to declare, gets no orphan heading.
        if (textes.empty()) return;
        notice += "\n\n" + tr(titre);
        for (const std::string& texte : textes) notice += "\n  • " + tr(texte);
    };
    enumerer(a_traduire("Sources :"), jeu_->sources);
    enumerer(a_traduire("Ce paramétrage ne règle pas :"), jeu_->non_fournis);
    notice_->mettre(notice);
    // Brings a long notice back to its first line.
    notice_->ShowPosition(0);

    ui::Entrees entrees;
    for (const Ecart& e : ecarts_) {
        const std::string etat = e.etat == Ecart::NOUVELLE   ? tr("nouvelle")
                                 : e.etat == Ecart::MODIFIEE ? tr("modifiée")
                                                             : tr("déjà réglée");
        // Only a modified item shows two values: with avant "2" and apres "3" the line ends in "2
        // →  3", while a new or identical one ends in "3" alone.
        entrees.push_back(e.code + " — " + e.libelle + "  [" + etat + "]  " +
                          (e.etat == Ecart::MODIFIEE ? e.avant + "  →  " + e.apres : e.apres));
    }
    liste_->remplir(entrees);
    bool a_changer = false;
    // Ticks each item that differs from the database. If all are identical nothing is ticked and
    // the apply button is disabled.
    for (unsigned i = 0; i < ecarts_.size(); ++i)
        if (ecarts_[i].etat != Ecart::IDENTIQUE) {
            liste_->Check(i);
            a_changer = true;
        }
    appliquer_->Enable(a_changer);
}

void ParametragePaysDialog::choisir_fichier() {
    wxFileDialog choix(this, en_wx(tr("Choisir un paramétrage de paie")), wxString(), wxString(), en_wx(filtre()),
                       wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    // ouvrir runs only after OK. On success the choice is cleared, since the set on screen is no
    // longer one of livres_; on cancel or refusal it keeps its selection.
    if (choix.ShowModal() == wxID_OK && ouvrir(fichiers::en_chemin(en_utf8(choix.GetPath())))) choix_->SetSelection(wxNOT_FOUND);
}

void ParametragePaysDialog::appliquer() {
    std::vector<std::string> codes;
    for (unsigned i = 0; i < ecarts_.size(); ++i)
        if (liste_->IsChecked(i)) codes.push_back(ecarts_[i].code);
    if (codes.empty()) {
        ui::messageBox("Cochez au moins une rubrique.", TITRE, wxOK | wxICON_INFORMATION, this);
        return;
    }
    // No is the default button, so pressing Enter by reflex does not rewrite the pay items.
    if (ui::messageBox(tr("Régler {n} rubrique(s) de paie avec « {jeu} » ?\n\nLes bulletins générés ensuite suivront ces taux. "
                          "Faites-les valider par votre comptable.",
                          {{"n", codes.size()}, {"jeu", tr(jeu_->libelle)}}),
                       TITRE, wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
        return;
    try {
        const Bilan bilan = paie_pays_service::appliquer(db_, *jeu_, codes);
        // Set as soon as the service returns, before the comparison and the follow-up, either of
        // which may throw: the caller must learn of the change even then.
        applique_ = true;
        ecarts_ = comparer(db_, *jeu_);
        montrer();
        ui::messageBox(tr("{creees} rubrique(s) créée(s), {modifiees} modifiée(s).",
                          {{"creees", bilan.creees}, {"modifiees", bilan.modifiees}}),
                       TITRE, wxOK | wxICON_INFORMATION, this);
        // codes was gathered before montrer refilled the list and its ticks, so it still names
        // what was just applied.
        completer_listes(codes);
        choix_->SetFocus();  // the button that had the keyboard is of no use now
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
    } catch (const std::exception& e) {
        ui::messageBox(tr("Le paramétrage n'a pas pu être appliqué :") + "\n" + e.what(), TITRE, wxOK | wxICON_ERROR, this);
    }
}

/// Who has pay items of his own gets no new ones by himself.
void ParametragePaysDialog::completer_listes(const std::vector<std::string>& codes) {
    auto employes = paie_pays_service::employes_sans(db_, *jeu_, codes);
    const auto nommer = [](const auto& eux) {
        // At most ten names are listed. With 13 employees the message shows ten lines, then "et 3
        // autre(s)".
        constexpr std::size_t NOMMES = 10;
        std::string noms;
        for (std::size_t i = 0; i < eux.size() && i < NOMMES; ++i)
            noms += "\n• " + tr_valeur(eux[i].nom, joindre(eux[i].codes, ", "));
        if (eux.size() > NOMMES) noms += "\n" + tr("et {n} autre(s)", {{"n", eux.size() - NOMMES}});
        return noms;
    };
    // Moves employees without cotise_ailleurs to the front and returns the range of the others,
    // whose start is debut. From A (no), B (yes), C (no) the order becomes A, C, B with debut on
    // B; being stable, it keeps the order within each group. The first group is offered the items,
    // the second is only reported. The tail is copied before it is erased, because erasing
    // destroys those elements.
    const auto debut = std::ranges::stable_partition(employes, [](const auto& e) { return !e.cotise_ailleurs; }).begin();
    const std::vector<paie_pays_service::SansCotisation> ailleurs(debut, employes.end());
    employes.erase(debut, employes.end());
    if (!employes.empty() &&
        ui::messageBox(tr("{n} employé(s) ont leurs propres rubriques, sans celles-ci :", {{"n", employes.size()}}) +
                           nommer(employes) + "\n\n" + tr("Les ajouter à leurs bulletins à venir ?"),
                       TITRE, wxYES_NO | wxICON_QUESTION, this) == wxYES)
        paie_pays_service::completer_listes(db_, employes);
    if (!ailleurs.empty())
        ui::messageBox(tr("{n} employé(s) ont d'autres cotisations, et restent sans celles-ci :", {{"n", ailleurs.size()}}) +
                           nommer(ailleurs) + "\n\n" + tr("Leur fiche permet de les ajouter."),
                       TITRE, wxOK | wxICON_INFORMATION, this);
}

void ParametragePaysDialog::exporter() {
    const std::string nom(rogner(demander_texte(this, EXPORT, "Nom de ce paramétrage (pays, convention, société…) :")));
    if (nom.empty()) return;
    const auto chemin = enregistrer_sous(this, "Enregistrer le paramétrage de paie", "parametrage_paie.json", filtre());
    // Without a name or a path the export ends silently. The database is read for the export only
    // once both are known.
    if (!chemin) return;
    try {
        paie_pays_service::ecrire(paie_pays_service::exporter(db_, "XX", nom), *chemin);
        ui::messageBox(tr("Fichier enregistré :") + "\n" + fichiers::en_texte(*chemin), EXPORT, wxOK | wxICON_INFORMATION, this);
    } catch (const std::exception& e) {
        ui::messageBox(e.what(), EXPORT, wxOK | wxICON_WARNING, this);
    }
}

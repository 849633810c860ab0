/*
 * Builds the input controls of a sheet and moves values in and out of them. `ChampFiche::creer`
 * picks a class by the genre of the definition and, for choices, by the number of entries. Each
 * class puts a stored value on screen in `mettre`, reads it back in `lire`, and gives in `montre`
 * a text that stands for the present state. The base compares that text with the one kept by
 * `remplir`, so `modifie` turns false again when the user undoes a change by hand. A control's
 * event ends in `change()`, which runs the actions that the sheet has registered.
 */
#include "ui/outils/fiche_champs.h"

#include "base/fichiers.h"
#include "ui/outils/clavier.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/motifs_fichiers.h"
#include "ui/outils/ouvrir_document.h"
#include "ui/outils/searchable_combo_box.h"
#include "ui/outils/visionneuse_image.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <wx/dateevt.h>
#include <wx/filedlg.h>
#include <wx/statbmp.h>
#include <wx/utils.h>

namespace {

// Serves texts, notes and numbers alike: `fiche::afficher` and `fiche::lire` do the conversion
// from the definition, so this class holds nothing but text.
class SaisieTexte : public ChampFiche {
public:
    SaisieTexte(wxWindow* parent, const ChampDef& def) : ChampFiche(def) {
        champ_ = new FormField(parent, affichage::en_devise(def.libelle),
                               {.obligatoire = def.obligatoire,
                                .indice = affichage::en_devise(def.indice),
                                .multiligne = def.genre == ChampDef::NOTE,
                                .a_droite = fiche::est_nombre(def)});
        fenetre_ = boite_ = champ_;
        controle_ = champ_->ctrl();
        // `Skip` lets the event go on to the control's other handlers; without it they would not
        // hear of the typing.
        controle_->Bind(wxEVT_TEXT, [this](wxCommandEvent& e) { suivre(), e.Skip(); });
        reprise_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { suivre(); });
        if (def.genre == ChampDef::MONTANT)
            ui::en_quittant(controle_, [this] {
                // On leaving, an amount is read and written back in its display form. Text that
                // cannot be read stays as typed, for the user to correct. This calls `mettre`, not
                // `remplir`, so the value found at first is kept: if 5000 is typed over a stored
                // 5000, the rewritten text equals the first one and the field counts as untouched.
                if (const auto lu = lire(); modifie() && lu.erreur.empty()) mettre(lu.valeur);
            });
    }
    void mettre(const Value& valeur) override { champ_->mettre(fiche::afficher(def_, valeur)); }
    fiche::Lecture lire() const override { return fiche::lire(def_, champ_->valeur()); }
    void lecture_seule(bool oui) override { champ_->seteditable(!oui); }

protected:
    std::string montre() const override { return champ_->valeur(); }

private:
    /// A server that is away takes the keyboard from nobody: what is read for a text is read once it is back.
    void suivre() {
        constexpr int DELAI_MS = 2000;
        try {
            change();
        } catch (const ErreurBase& e) {
            // Only a lost connection is put off; other errors go on to the caller. The retry runs
            // `change()` from its first action, so actions that had already succeeded run again
            // and must bear it.
            if (e.genre != ErreurBase::CONNEXION) throw;
            // A timer that is already running starts over, so typing on while the server is away
            // pushes one retry back instead of piling up several. A retry that fails in the same
            // way comes back here, and so goes on every two seconds.
            reprise_.StartOnce(DELAI_MS);
        }
    }

    FormField* champ_;
    // Held by value: destroying the field stops the timer, so no retry reaches a field that is
    // gone.
    wxTimer reprise_;
};

class SaisieDate : public ChampFiche {
public:
    SaisieDate(wxWindow* parent, const ChampDef& def) : ChampFiche(def) {
        fenetre_ = boite_ = new FieldBox(parent, def.libelle, def.obligatoire);
        // The box must exist before the picker, which is its child. The flag is the reverse of
        // `obligatoire`.
        boite_->poser(date_ = new ui::DatePicker(boite_, !def.obligatoire));
        controle_ = date_;
        date_->Bind(wxEVT_DATE_CHANGED, [this](wxDateEvent& e) { change(), e.Skip(); });
    }
    void mettre(const Value& valeur) override { date_->mettre(valeur.texte()); }
    fiche::Lecture lire() const override { return fiche::lire(def_, date_->valeur()); }

protected:
    std::string montre() const override { return date_->valeur(); }

private:
    ui::DatePicker* date_;
};

// Leaves `boite_` null, as the label belongs to the check box itself. `set_error` therefore
// returns false here, and the changes of label, note and question do nothing.
class SaisieCoche : public ChampFiche {
public:
    SaisieCoche(wxWindow* parent, const ChampDef& def) : ChampFiche(def) {
        fenetre_ = controle_ = coche_ = check_field(parent, def.libelle);
        coche_->SetMinSize(ui::a_l_echelle(parent, wxSize(-1, 32)));  // as high as the fields beside it
        coche_->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent& e) { change(), e.Skip(); });
    }
    void mettre(const Value& valeur) override { coche_->SetValue(valeur.vrai()); }
    // A box has two states, so an unticked one reads as 0 and not as null.
    fiche::Lecture lire() const override { return {coche_->GetValue() ? 1 : 0, {}}; }

protected:
    std::string montre() const override { return coche_->GetValue() ? "1" : ""; }

private:
    ui::CheckBox* coche_;
};

// The position in the control is the index in `entrees_`: whatever adds or removes an entry must
// do it in both.
class SaisieChoix : public ChampFiche {
public:
    SaisieChoix(wxWindow* parent, const ChampDef& def, const std::vector<modeles::Choix>& choix)
        : ChampFiche(def),
          entrees_(choix) {
        // The entry for null goes first. A list without entries gets one too, under "(aucun)", so
        // that it does not open empty.
        if (def.aucun || entrees_.empty()) entrees_.insert(entrees_.begin(), {{}, def.aucun ? def.aucun : "(aucun)"});
        // Counted after the null entry is in. With three choices and `aucun` it is 4, and a stored
        // value that is not among them takes index 4 until the next `mettre`.
        proposees_ = entrees_.size();
        fenetre_ = boite_ = new FieldBox(parent, def.libelle, def.obligatoire);
        boite_->poser(choix_ = new ui::Choice(boite_));
        controle_ = choix_;
        choix_->Bind(wxEVT_CHOICE, [this](wxCommandEvent& e) { change(), e.Skip(); });
        ui::Entrees libelles;
        for (const auto& entree : entrees_) libelles.push_back(entree.libelle);
        choix_->remplir(libelles);
    }
    /// A stored value that the list lacks is an entry of its own, as long as this record is shown.
    void mettre(const Value& valeur) override {
        if (entrees_.size() > proposees_) {
            entrees_.pop_back();
            choix_->Delete(static_cast<unsigned>(proposees_));
        }
        const auto meme = [&](const modeles::Choix& c) {
            // An empty entry matches only an empty value; the others are compared by their text.
            return c.valeur.est_vide() ? valeur.est_vide() : c.valeur.texte() == valeur.texte();
        };
        auto it = std::ranges::find_if(entrees_, meme);
        // `it` is the end here, so the entry goes last in the vector as in the control. Its label
        // comes from the definition's entries if the value is declared there, otherwise it is the
        // value's own text. An empty value without an entry for it adds nothing and leaves no
        // selection.
        if (it == entrees_.end() && !valeur.est_vide()) {
            const auto connue = std::ranges::find(def_.entrees, valeur, &EntreeDef::valeur);
            it = entrees_.insert(it, {valeur, connue == def_.entrees.end() ? valeur.texte() : connue->libelle});
            choix_->ajouter(it->libelle);
        }
        choix_->SetSelection(it == entrees_.end() ? wxNOT_FOUND : static_cast<int>(it - entrees_.begin()));
    }
    fiche::Lecture lire() const override {
        const int i = choix_->GetSelection();
        return {i == wxNOT_FOUND ? Value() : entrees_[static_cast<std::size_t>(i)].valeur, {}};
    }

protected:
    std::string montre() const override { return std::to_string(choix_->GetSelection()); }

private:
    std::vector<modeles::Choix> entrees_;
    // Number of lasting entries; one beyond it is the stored value added by `mettre`.
    std::size_t proposees_;
    ui::Choice* choix_;
};

/// A choice among more entries than one reads through.
class SaisieCherchee : public ChampFiche {
public:
    SaisieCherchee(wxWindow* parent, const ChampDef& def, const std::vector<modeles::Choix>& choix)
        : ChampFiche(def),
          entrees_(choix) {
        fenetre_ = boite_ = new FieldBox(parent, def.libelle, def.obligatoire);
        // The hint of the definition wins. Without one, the label of `aucun` becomes the grey
        // text, since null is not an entry here but an empty field.
        const char* indice = *def.indice || !def.aucun ? def.indice : def.aucun;
        boite_->poser(choix_ = new SearchableComboBox(boite_, indice, [this] { change(); }));
        controle_ = choix_->champ();
        controle_->Bind(wxEVT_TEXT, [this](wxCommandEvent& e) { change(), e.Skip(); });
        ui::Entrees libelles;
        for (const auto& entree : entrees_) libelles.push_back(entree.libelle);
        choix_->set_items(std::move(libelles));
        ui::en_quittant(controle_, [this] {
            // An edited text that stands for an entry has that entry chosen on leaving. With no
            // entry found the text stays, and `lire` refuses it.
            if (const int i = choix_->choisie(); i >= 0 && modifie()) choix_->choisir(i);
        });
    }
    void mettre(const Value& valeur) override {
        const auto it = std::ranges::find(entrees_, valeur.texte(), [](const auto& c) { return c.valeur.texte(); });
        // Unlike in `SaisieChoix`, an unknown value does not join the entries: only its text is
        // shown.
        if (it == entrees_.end())
            choix_->mettre(valeur.texte());
        else
            choix_->choisir(static_cast<int>(it - entrees_.begin()));
    }
    fiche::Lecture lire() const override {
        // Tested before the entry, so that a cleared field reads as null and not as a wrong
        // choice.
        if (choix_->valeur().empty()) return {};
        const int i = choix_->choisie();
        if (i < 0) return {{}, tr("Choisissez une valeur de la liste.")};
        return {entrees_[static_cast<std::size_t>(i)].valeur, {}};
    }
    // `controle_` is only the text part, so the base method would leave the rest of the box
    // enabled.
    void lecture_seule(bool oui) override { choix_->Enable(!oui); }

protected:
    /// Two entries may leave the same text in the field.
    std::string montre() const override { return choix_->valeur() + "\n" + std::to_string(choix_->choisie()); }

private:
    std::vector<modeles::Choix> entrees_;
    SearchableComboBox* choix_;
};

/// A file of this station. Its name opens it; a picture shows beside it.
class SaisieFichier : public ChampFiche {
public:
    SaisieFichier(wxWindow* parent, const ChampDef& def) : ChampFiche(def) {
        fenetre_ = boite_ = new FieldBox(parent, def.libelle, def.obligatoire);
        auto* rangee = new ui::Panel(boite_);
        image_ = new wxStaticBitmap(rangee, wxID_ANY, wxNullBitmap);
        nom_ = new ui::Button(rangee, "", {.action = [this] { ouvrir(); }, .habit = ui::Habit::DISCRET});
        retirer_ = new ui::Button(rangee, "Retirer", {.action = [this] { changer(""); }, .icone = "close"});
        controle_ = choisir_ = new ui::Button(rangee, "Choisir…", [this] { choisir(); });
        auto* sizer = new wxBoxSizer(wxHORIZONTAL);
        sizer->Add(choisir_, 0, wxALIGN_CENTER_VERTICAL);
        for (wxWindow* w : std::initializer_list<wxWindow*>{image_, nom_, retirer_})
            sizer->Add(w, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, ui::a_l_echelle(parent, ui::ECART));
        rangee->SetSizer(sizer);
        boite_->poser(rangee);
        // Comes last because it uses the picture and both buttons; it hides them until there is a
        // path.
        mettre({});
    }
    void mettre(const Value& valeur) override {
        chemin_ = valeur.texte();
        const auto fichier = fichiers::en_chemin(chemin_);
        const wxImage image = chemin_.empty() ? wxImage() : lire_image(fichier, ui::a_l_echelle(fenetre_, COTE));
        // Scaled to a fixed height with the width in proportion: at 100 %, a picture of 400 by 200
        // becomes 60 by 30.
        image_->SetBitmap(image.IsOk()
                              ? wxBitmap(image.Scale(ui::a_l_echelle(fenetre_, COTE) * image.GetWidth() / image.GetHeight(),
                                                     ui::a_l_echelle(fenetre_, COTE), wxIMAGE_QUALITY_HIGH))
                              : wxNullBitmap);
        image_->Show(image.IsOk());
        // `SetLabelText` shows an `&` in a file name as it is, where `SetLabel` would take it for
        // a keyboard mnemonic.
        nom_->SetLabelText(fichiers::en_texte(fichier.filename()));
        nom_->Show(!chemin_.empty());
        retirer_->Show(!chemin_.empty());
        // Sizers skip hidden windows, so the row must be laid out anew after each `Show`.
        nom_->GetParent()->Layout();
    }
    fiche::Lecture lire() const override { return {chemin_.empty() ? Value() : Value(chemin_), {}}; }
    void lecture_seule(bool oui) override {
        // The name stays enabled: a read-only sheet still opens its document.
        for (wxWindow* bouton : {choisir_, retirer_}) bouton->Enable(!oui);
    }

protected:
    std::string montre() const override { return chemin_; }

private:
    static constexpr int COTE = 30;

    void changer(const std::string& chemin) {
        // The value is set first, so that the actions run by `change()` read the new path.
        mettre(chemin);
        change();
    }
    void choisir() {
        const std::string photos = motifs_fichiers({"jpg", "jpeg", "png", "bmp", "webp"});
        wxFileDialog choix(
            fenetre_, en_wx(tr_libelle(def_.libelle)), wxString(), wxString(),
            en_wx(tr("Photos et PDF") + "|" + photos + ";" + motifs_fichiers({"pdf"}) + "|" + tr("Tous les fichiers") + "|*"),
            wxFD_OPEN | wxFD_FILE_MUST_EXIST);
        // Cancelling leaves the path and the changed state as they were.
        if (choix.ShowModal() == wxID_OK) changer(en_utf8(choix.GetPath()));
    }
    void ouvrir() { ouvrir_document(fenetre_, fichiers::en_chemin(chemin_)); }

    std::string chemin_;
    wxStaticBitmap* image_;
    ui::Button *nom_, *retirer_, *choisir_;
};

}  // namespace

std::unique_ptr<ChampFiche> ChampFiche::creer(wxWindow* parent, const ChampDef& def, const std::vector<modeles::Choix>& choix) {
    std::unique_ptr<ChampFiche> champ;
    switch (def.genre) {
        case ChampDef::DATE: champ = std::make_unique<SaisieDate>(parent, def); break;
        case ChampDef::COCHE: champ = std::make_unique<SaisieCoche>(parent, def); break;
        case ChampDef::FICHIER: champ = std::make_unique<SaisieFichier>(parent, def); break;
        case ChampDef::CHOIX:
            // Up to 40 entries make a plain list; from 41 on they are searched by typing.
            if (choix.size() > 40)
                champ = std::make_unique<SaisieCherchee>(parent, def, choix);
            else
                champ = std::make_unique<SaisieChoix>(parent, def, choix);
            break;
        // A genre without a case above also ends here, as a text field.
        default: champ = std::make_unique<SaisieTexte>(parent, def);
    }
    if (*def.bulle) champ->controle_->SetToolTip(en_wx(tr_libelle(def.bulle)));
    return champ;
}

void ChampFiche::lecture_seule(bool oui) {
    controle_->Enable(!oui);
}

bool ChampFiche::set_error(std::string_view message) {
    // Without a box the message is dropped, and the false returned below tells the caller to show
    // it elsewhere.
    if (boite_) boite_->set_error(message);
    return boite_;
}

void ChampFiche::set_label(std::string_view libelle) {
    if (boite_) boite_->set_label(libelle);
}

void ChampFiche::set_question(std::string_view question) {
    if (boite_) boite_->set_question(question);
}

void ChampFiche::set_note(std::string_view note) {
    if (boite_) boite_->set_note(note);
}

void ChampFiche::clear_error() {
    if (boite_) boite_->clear_error();
}

/*
 * Puts buttons to print, save and close around a PDF view that a derived class supplies through
 * disposer. Printing goes through sur_imprimer: the action given to imprimer_par if there is one,
 * else the derived class's imprimer. Saving copies the bytes of the file as they are.
 */
#include "ui/outils/fenetre_pdf.h"

#include "base/erreurs_systeme.h"
#include "base/fichiers.h"
#include "ui/outils/enregistrer_sous.h"
#include "utils/langues.h"

namespace fs = std::filesystem;
using ui::ECART, ui::MARGE;

FenetrePdf::FenetrePdf(wxWindow* parent, fs::path pdf, std::string_view titre)
    : ui::Dialog(parent, titre, wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER | wxMAXIMIZE_BOX),
      pdf_(std::move(pdf)) {}

void FenetrePdf::disposer(wxWindow* barre, wxWindow* pages) {
    // The choice of how to print is made at the click, so imprimer_par may still be called after
    // the layout.
    auto* bouton = new ui::Button(this, "Imprimer", {.action = [this] { sur_imprimer(); }, .habit = ui::Habit::PRIMAIRE});
    bouton->SetToolTip("Ctrl+P");
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(bouton);
    rangee->Add(new ui::Button(this, "Enregistrer sous...", [this] { enregistrer(); }), 0, wxLEFT, FromDIP(ECART));
    rangee->AddStretchSpacer();
    // With this id, wxDialog closes on the button and on Escape without a handler.
    rangee->Add(new ui::Button(this, "Fermer", {.id = wxID_CANCEL}));

    auto* racine = new wxBoxSizer(wxVERTICAL);
    if (barre) racine->Add(barre, 0, wxEXPAND);
    racine->Add(pages, 1, wxEXPAND);
    racine->Add(new ui::Divider(this), 0, wxEXPAND);
    racine->Add(rangee, 0, wxEXPAND | wxALL, FromDIP(MARGE * 3 / 4));
    SetSizer(racine);
    ecran::dimensionner(this, {920, 760});
    bouton->SetFocus();
}

void FenetrePdf::enregistrer() {
    const auto copie = enregistrer_sous(this, "Enregistrer le PDF", fichiers::en_texte(pdf_.filename()), "PDF (*.pdf)|*.pdf");
    if (!copie) return;
    try {
        // The whole file is read before the target is touched, so choosing the same file writes
        // its own bytes back.
        const auto contenu = fichiers::lire(pdf_);
        // A file that can't be read joins the path of the write errors, and one message serves
        // both.
        if (!contenu) throw fs::filesystem_error("", make_error_code(std::errc::no_such_file_or_directory));
        fichiers::ecrire(*copie, *contenu);  // what it replaces stays whole if the disk is full
    } catch (const fs::filesystem_error& e) {
        ui::messageBox(tr("Erreur lors de l'enregistrement :\n{erreur}", {{"erreur", en_mots(e.code())}}), "Erreur",
                       wxOK | wxICON_ERROR, this);
        return;
    }
    // Not every disk keeps these.
    std::error_code ignoree;
    fs::permissions(*copie, fs::status(pdf_, ignoree).permissions(), ignoree);
    // After the writing, which would have set the date to now.
    fs::last_write_time(*copie, fs::last_write_time(pdf_, ignoree), ignoree);
    ui::messageBox(tr("Fichier enregistré :\n{chemin}", {{"chemin", fichiers::en_texte(*copie)}}), "Enregistrement",
                   wxOK | wxICON_INFORMATION, this);
}

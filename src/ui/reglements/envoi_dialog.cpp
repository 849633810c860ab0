/*
 * Shows a message for correction, then sends it by e-mail or WhatsApp with the PDF of its
 * document, if it has one. The two functions at the end prepare the message and open the dialog.
 * envoyer() writes the PDF first and passes it to the chosen way, and the window closes as sent
 * only if that way did not throw. An e-mail carries the PDF as an attachment; for WhatsApp a link
 * carries the text and the PDF goes through the clipboard.
 */
#include "ui/reglements/envoi_dialog.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "impression/pieces_pdf.h"
#include "ui/outils/ecran.h"
#include "ui/outils/nom_societe.h"
#include "ui/reglements/reglages_envoi_dialog.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/clipbrd.h>
#include <wx/msgdlg.h>
#include <wx/utils.h>
#include <algorithm>

using envoi_service::EnvoiError;

namespace {

constexpr const char* TITRE = "Envoi";

/// As a file manager's Copy does: it can be pasted into a conversation.
bool copier_fichier(const std::filesystem::path& chemin) {
    // The locker closes the clipboard on every return, and tests false when it could not be
    // opened.
    const wxClipboardLocker presse_papiers;
    if (!presse_papiers) return false;
    auto* fichiers = new wxFileDataObject;
    fichiers->AddFile(en_wx(fichiers::en_texte(chemin)));
    // SetData() takes ownership of the object, which must not be deleted here.
    return wxTheClipboard->SetData(fichiers);
}

/// It stays after the sending: a conversation may still take it.
std::filesystem::path ecrire_pdf(DatabaseWorker& db, const std::string& numero) try {
    const auto dossier = std::filesystem::temp_directory_path() / "vernalis_envois";
    std::filesystem::create_directories(dossier);
    // The name depends on the document's number, so sending the same one again writes to the same
    // path.
    const auto pdf = dossier / fichiers::en_chemin(pieces_pdf::nom_fichier(PiecePdf::DOCUMENT, numero));
    pieces_pdf::ecrire(db, PiecePdf::DOCUMENT, numero, pdf);
    return pdf;
} catch (const PieceIntrouvable&) {
    throw EnvoiError(tr("Document « {numero} » introuvable.", {{"numero", numero}}));
}

}  // namespace

EnvoiDialog::EnvoiDialog(wxWindow* parent, DatabaseWorker& db, envoi_service::Message message, const std::string& titre,
                         std::optional<CanalEnvoi> canal)
    : Dialog(parent, titre),
      db_(db),
      message_(std::move(message)) {
    aide_ = "envoi";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    // The entries must keep the order of CanalEnvoi: the selected position is cast to it, and back
    // in changer_canal().
    const auto par = choice_field(corps, "Envoyer par", {"E-mail", "WhatsApp"});
    choix_ = par.choix;
    a_ = new FormField(corps, "À (adresse e-mail)");
    objet_ = new FormField(corps, "Objet", {.defaut = message_.sujet});
    texte_ = new FormField(corps, "Message", {.defaut = message_.corps, .multiligne = true});
    texte_->ctrl()->SetMinSize(FromDIP(wxSize(-1, 120)));
    note_ = new ui::StaticText(corps, "", ui::font(9), ui::C::TEXT2);
    auto* reglages = new ui::Button(this, "Réglages d'envoi...",
                                    {.action = [this] { ReglagesEnvoiDialog(this).ShowModal(); }, .habit = ui::Habit::DISCRET});
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(form_row({par.panneau, a_}), 0, wxEXPAND);
    pile->Add(objet_, 0, wxEXPAND);
    pile->Add(texte_, 1, wxEXPAND);
    pile->Add(note_, 0, wxEXPAND);
    corps->SetSizer(pile);
    composer(new ui::Entete(this, titre, message_.tiers_nom), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, "Envoyer", {.action = [this] { envoyer(); }, .habit = ui::Habit::PRIMAIRE})},
             reglages);
    ecran::dimensionner(this, FromDIP(wxSize(640, 620)), {560, 420});

    // canal_ still holds the way being left when this runs, so the address is stored under the
    // right one before changer_canal() replaces the field's content.
    choix_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) {
        // Each way keeps what was typed for it.
        (canal_ == CanalEnvoi::COURRIEL ? message_.courriel : message_.telephone) = a_->valeur();
        changer_canal(static_cast<CanalEnvoi>(choix_->GetSelection()));
    });
    // The window opens on WhatsApp only if a telephone number is known and no e-mail address is.
    // With both or neither it opens on e-mail; a way given by the caller comes before this.
    const bool telephone_seul = message_.courriel.empty() && !message_.telephone.empty();
    changer_canal(canal.value_or(telephone_seul ? CanalEnvoi::WHATSAPP : CanalEnvoi::COURRIEL));
    a_->ctrl()->SetFocus();
}

void EnvoiDialog::changer_canal(CanalEnvoi canal) {
    canal_ = canal;
    const bool courriel = canal == CanalEnvoi::COURRIEL;
    // SetSelection() raises no wxEVT_CHOICE, so this does not call the handler again.
    choix_->SetSelection(static_cast<int>(canal));
    a_->set_label(courriel ? "À (adresse e-mail)" : "À (numéro WhatsApp)");
    // Overwrites what is in the field: a caller must first save whatever was typed there.
    a_->mettre(courriel ? message_.courriel : message_.telephone);
    objet_->Enable(courriel);
    note_->SetLabelText(message_.document.empty() ? ""
                        : courriel                ? tr("Pièce jointe : {nom}.pdf", {{"nom", message_.document}})
                                   : tr("WhatsApp ne reçoit pas de pièce jointe par un lien : le PDF sera copié, il "
                                        "suffira de le coller (Ctrl+V) dans la conversation."));
    // Wrap() breaks the lines of the text in place, so it is done again after each new label.
    note_->Wrap(FromDIP(560));
    Layout();
}

std::string EnvoiDialog::objet_journal() const {
    // A message without a document counts as a reminder, and is recorded under the name of the
    // third party.
    return message_.document.empty() ? "relance de " + message_.tiers_nom : message_.document;
}

void EnvoiDialog::envoyer() {
    try {
        // Stays empty for a message without a document, and both ways read an empty path as no
        // PDF.
        std::filesystem::path pdf;
        if (!message_.document.empty()) {
            // The busy cursor ends with this block, before any window opens.
            const wxBusyCursor occupe;
            pdf = ecrire_pdf(db_, message_.document);
        }
        canal_ == CanalEnvoi::COURRIEL ? par_courriel(pdf) : par_whatsapp(pdf);
        // Reached only when nothing was thrown: after a failure the window stays open with what
        // was typed.
        EndModal(wxID_OK);
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
    } catch (const std::exception& e) {
        ui::messageBox(tr("L'envoi a échoué :\n{exc}", {{"exc", e.what()}}), TITRE, wxOK | wxICON_ERROR, this);
    }
}

void EnvoiDialog::par_courriel(const std::filesystem::path& pdf) {
    // The result of the settings window is not looked at: the settings are read again for the
    // sending, so those just entered are the ones used.
    if (!envoi_service::lire_reglages().courriel_regle()) ReglagesEnvoiDialog(this).ShowModal();
    std::vector<smtp::Piece> pieces;
    // value() throws if the file could not be read, so an e-mail never leaves without its expected
    // attachment.
    if (!pdf.empty()) pieces.push_back({fichiers::en_texte(pdf.filename()), fichiers::lire(pdf).value()});
    std::vector<std::string> refusees;
    {
        const wxBusyCursor occupe;
        refusees = envoi_service::envoyer_courriel(envoi_service::lire_reglages(), {}, a_->valeur(), objet_->valeur(),
                                                   texte_->valeur(), pieces, objet_journal());
    }
    auto servis = envoi_service::adresses(a_->valeur());
    // What remains are the addresses actually served: for a, b and c with b refused, the message
    // names "a, c" and then b apart.
    std::erase_if(servis, [&](const std::string& adresse) { return std::ranges::count(refusees, adresse) > 0; });
    const std::string envoye = tr("E-mail envoyé à {adresse}.", {{"adresse", joindre(servis, ", ")}});
    if (refusees.empty())
        ui::messageBox(envoye, TITRE, wxOK | wxICON_INFORMATION, this);
    else
        ui::messageBox(envoye + "\n\n" +
                           tr("Le serveur a refusé : {adresses}. Ces destinataires n'ont rien reçu.",
                              {{"adresses", joindre(refusees, ", ")}}),
                       TITRE, wxOK | wxICON_WARNING, this);
}

void EnvoiDialog::par_whatsapp(const std::filesystem::path& pdf) {
    const std::string lien = envoi_service::lien_whatsapp(a_->valeur(), texte_->valeur(), envoi_service::indicatif(db_));
    // Throwing here, before the sending is recorded, keeps a link that did not open out of the
    // record.
    if (!wxLaunchDefaultBrowser(en_wx(lien))) throw EnvoiError(tr("Impossible d'ouvrir WhatsApp dans le navigateur."));
    // Recorded as soon as the browser is launched: nothing here learns whether the user then sends
    // the message in the conversation.
    envoi_service::tracer_envoi("WhatsApp", a_->valeur(), objet_journal());
    if (pdf.empty()) return;
    // A failed copy does not undo the sending: it only changes the instructions, and the path of
    // the PDF is given in both cases.
    const bool copie = sans_echec("ui.reglements.envoi_dialog", false, [&] { return copier_fichier(pdf); });
    const std::string chemin = fichiers::en_texte(pdf);
    ui::Dialog suite(this, TITRE);
    auto* texte = new ui::StaticText(
        &suite, tr("WhatsApp s'ouvre sur la conversation, le message déjà écrit.") + "\n\n" +
                    (copie ? tr("Le PDF de la pièce est copié : collez-le (Ctrl+V) dans la conversation, puis envoyez.") +
                                 "\n\n" + tr("S'il ne se colle pas, il est aussi enregistré ici :")
                           : tr("Glissez-y le PDF de la pièce, puis envoyez :")) +
                    "\n" + chemin);
    texte->Wrap(FromDIP(480));
    suite.composer(nullptr, texte,
                   {new ui::Button(&suite, "Ouvrir le dossier",
                                   [&] { wxLaunchDefaultApplication(en_wx(fichiers::en_texte(pdf.parent_path()))); }),
                    new ui::Button(&suite, "Fermer", {.habit = ui::Habit::PRIMAIRE, .id = wxID_CANCEL})});
    // The buttons' actions capture local variables by reference, which holds because this call
    // returns only once the window is closed.
    suite.ShowModal();
}

// Ways in --------------------------------------------------------------------------------------------------------------

static bool envoyer(wxWindow* parent, DatabaseWorker& db, const std::function<envoi_service::Message()>& ecrire,
                    const std::string& titre, std::optional<CanalEnvoi> canal) {
    try {
        // ecrire() is called inside the try, so a refusal to prepare the message is shown over the
        // parent and no dialog opens.
        return EnvoiDialog(parent, db, ecrire(), titre, canal).ShowModal() == wxID_OK;
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, parent);
        return false;
    }
}

bool envoyer_document(wxWindow* parent, DatabaseWorker& db, const std::string& numero, std::optional<CanalEnvoi> canal) {
    demander_nom_societe(parent, db);
    // The lambda refers to the arguments of this call, which is enough because envoyer() runs it
    // before returning.
    return envoyer(
        parent, db, [&] { return envoi_service::message_document(db, numero); }, tr("Envoyer {numero}", {{"numero", numero}}),
        canal);
}

bool relancer_client(wxWindow* parent, DatabaseWorker& db, std::int64_t client_id, PerimetreVentes perimetre) {
    // No way is imposed, so the dialog chooses it from the client's known address and number.
    return envoyer(parent, db, [&] { return envoi_service::message_relance(db, client_id, {.perimetre = perimetre}); },
                   tr("Relancer le client"), {});
}

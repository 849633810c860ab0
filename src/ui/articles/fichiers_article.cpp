/*
 * Attaches files to an article and takes them off, from a panel with one tab of pictures and one
 * of documents. Two free functions do the work, from the check of rights to the error message, and
 * return true only when the service has succeeded. The panel builds one place for each Piece and
 * lists it in emplacements_ with its column, so that montrer fills pictures and documents in the
 * same loop. Nothing is loaded at construction: montrer has to name the article before a button is
 * used.
 */
#include "base/erreurs_systeme.h"
#include "base/fichiers.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "services/articles/fichiers_articles.h"
#include "ui/articles/pages_article.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/motifs_fichiers.h"
#include "ui/outils/onglets.h"
#include "ui/outils/refus.h"
#include "utils/langues.h"

#include <wx/filedlg.h>

using articles_model::DOCUMENTS;
using articles_model::IMAGES;
using articles_model::Piece;

// Compares the text of the names, so colonne needn't be the very pointer that IMAGES holds.
static bool est_image(const char* colonne) {
    return std::ranges::any_of(IMAGES, [&](const Piece& p) { return std::string_view(p.colonne) == colonne; });
}

// The right is checked before the dialog opens, so nobody picks a file for nothing. A refusal, a
// cancelled dialog and a failure all give false.
bool choisir_fichier_article(wxWindow* parent, DatabaseWorker& db, const std::string& article, const char* colonne) {
    if (!refus::exiger_droit(parent, ARTICLES.table, "UPDATE")) return false;
    const bool image = est_image(colonne);
    // The dialog expects pairs of description and patterns, parted by "|". Documents get a second
    // pair that accepts any file; images have no such way out.
    const std::string images = tr("Images (*.png;*.jpg;*.jpeg;*.gif;*.bmp;*.webp)") + "|" +
                               motifs_fichiers({"png", "jpg", "jpeg", "gif", "bmp", "webp"}),
                      documents = tr("Documents (*.pdf;*.doc;*.docx;*.xls;*.xlsx;*.csv;*.txt)") + "|" +
                                  motifs_fichiers({"pdf", "doc", "docx", "xls", "xlsx", "csv", "txt"}) + "|" +
                                  tr("Tous les fichiers (*.*)") + "|*.*";
    wxFileDialog choix(parent, en_wx(image ? tr("Choisir une image") : tr("Choisir un document")), wxString(), wxString(),
                       en_wx(image ? images : documents), wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    if (choix.ShowModal() != wxID_OK) return false;
    std::string echec;
    try {
        // Lives inside the try block, so the busy cursor is gone before an error message opens.
        const wxBusyCursor sablier;
        fichiers_articles::joindre(db, article, colonne, fichiers::en_chemin(en_utf8(choix.GetPath())));
        return true;
    } catch (const std::filesystem::filesystem_error& e) {
        // This handler has to come before the one for std::exception, its base class, or the
        // system's error code would never be put into words.
        echec = en_mots(e.code());
    } catch (const std::exception& e) {
        echec = e.what();
    }
    ui::messageBox(tr(image ? "Impossible d'enregistrer l'image :\n{exc}" : "Impossible d'enregistrer le document :\n{exc}",
                      {{"exc", echec}}),
                   "Erreur", wxOK | wxICON_ERROR, parent);
    return false;
}

bool retirer_fichier_article(wxWindow* parent, DatabaseWorker& db, const std::string& article, const char* colonne) {
    if (!refus::exiger_droit(parent, ARTICLES.table, "UPDATE")) return false;
    if (ui::messageBox(est_image(colonne) ? "Retirer cette image de l'article ?" : "Retirer ce document de l'article ?",
                       "Confirmer", wxYES_NO | wxICON_QUESTION, parent) != wxYES)
        return false;
    try {
        fichiers_articles::retirer(db, article, colonne);
        return true;
    } catch (...) {
        // Called within the handler, while the exception is still the current one; it isn't passed
        // along.
        refus::montrer(parent, refus::ENREGISTREMENT);
        return false;
    }
}

FichiersArticle::FichiersArticle(wxWindow* parent, DatabaseWorker& db, ui::Action change)
    : ui::Panel(parent),
      db_(db),
      change_(std::move(change)) {
    SetBackgroundColour(ui::C::SURFACE);
    auto* barre = new ui::TabBar(this, {"Images", "Documents"});
    auto* pages = new ui::Simplebook(this, wxID_ANY);
    // The pages carry no title, as the tab bar has them. They must be added in the order of its
    // labels, since the bar selects by index: 0 for images, 1 for documents.
    const auto page = [&] {
        auto* panneau = new ui::Panel(pages);
        panneau->SetBackgroundColour(ui::C::SURFACE);
        panneau->SetSizer(new wxBoxSizer(wxVERTICAL));
        pages->AddPage(panneau, wxString());
        return panneau;
    };
    const auto poser = [&](ui::Panel* panneau, wxWindow* w) {
        panneau->GetSizer()->Add(w, 0, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, FromDIP(ui::MARGE));
    };
    // Makes the action of a button. It outlives the constructor, so it copies acte and the colonne
    // pointer, and reads article_ only when clicked, which lets the same buttons serve every
    // article shown. After a success the places are reloaded before change_ tells the owner; after
    // a false nothing moves.
    const auto agir = [this](auto* acte, const char* colonne) {
        return [this, acte, colonne] {
            if (!acte(this, db_, article_, colonne)) return;
            montrer(article_);
            change_();
        };
    };
    const auto image = [&](wxWindow* dans, const Piece& piece, int cote) {
        const auto choisir = agir(choisir_fichier_article, piece.colonne);
        auto* place = new EmplacementImage(dans, piece.libelle, cote,
                                           {.choisir = choisir,
                                            .retirer = agir(retirer_fichier_article, piece.colonne),
                                            .si_vide = choisir,
                                            .indice = a_traduire("Cliquer pour choisir une image")});
        // Hides the type of the place behind a function. The captured pointer is that of a child
        // window, which the panel's window tree destroys.
        emplacements_.emplace_back(piece.colonne, [place](const Fichier& f) { place->montrer(f); });
        return place;
    };

    auto* photos = page();
    poser(photos, sep_label(photos, "Image principale"));
    photos->GetSizer()->Add(image(photos, IMAGES.front(), 200), 0, wxLEFT | wxTOP, FromDIP(ui::MARGE));
    poser(photos, sep_label(photos, "Images secondaires"));
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    // Starts at 1, since the first image already has the large place above; IMAGES must therefore
    // never be empty.
    for (std::size_t i = 1; i < IMAGES.size(); ++i) rangee->Add(image(photos, IMAGES[i], 130), 0, wxRIGHT, FromDIP(ui::ECART));
    photos->GetSizer()->Add(rangee, 0, wxALL, FromDIP(ui::MARGE));

    auto* documents = page();
    poser(documents, sep_label(documents, "Documents joints"));
    for (const Piece& piece : DOCUMENTS) {
        auto* place = new EmplacementDocument(documents, piece.libelle, agir(choisir_fichier_article, piece.colonne),
                                              agir(retirer_fichier_article, piece.colonne));
        emplacements_.emplace_back(piece.colonne, [place](const Fichier& f) { place->montrer(f); });
        poser(documents, place);
    }

    barre->on_change([pages](int i) { pages->ChangeSelection(static_cast<std::size_t>(i)); });
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(barre, 0, wxEXPAND);
    pile->Add(pages, 1, wxEXPAND);
    SetSizer(pile);
}

// Reads the record again, so the places show what is stored and not what was picked. When no
// article has this code, every place is emptied.
void FichiersArticle::montrer(const std::string& article) {
    article_ = article;
    const auto fiche = modeles::par_code(db_, ARTICLES, article);
    for (const auto& [colonne, montrer] : emplacements_)
        montrer(fiche ? fichiers_articles::chemin(db_, colonne, fiche->texte(colonne)) : Fichier());
}

/*
 * Asks for articles, paper and texts, makes a PDF of barcode labels from the answers and shows it.
 * The constructor builds the controls in three groups, and adapter() then shows those that fit the
 * current choices; it runs again after each choice that changes what is needed. Printing goes
 * through imprimer(): portee() turns the controls into a selection, the articles are read from the
 * base, those without a barcode are dropped, and options() gathers the paper and the texts for the
 * PDF. The positions in the lists double as enum values, so their order matters. At the end the
 * dialog is registered as a command of the main window.
 */
#include "ui/impression/impression_etiquettes_dialog.h"

#include "base/fichiers.h"
#include "db/database_worker.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "services/articles/codes_barres.h"
#include "services/droits/rbac.h"
#include "ui/articles/champ_article.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/apercu_pdf.h"
#include "ui/outils/ecran.h"
#include "ui/outils/patienter.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/searchable_combo_box.h"

static constexpr const char* TITRE = "Impression étiquettes";

// In the order of `OptionsEtiquettes::Source`.
static const ui::Entrees SOURCES = {"(Aucun)",
                                    "Référence",
                                    "Libellé",
                                    "Code famille",
                                    "Prix de vente TTC",
                                    "Prix de vente HT",
                                    "Symbole monétaire",
                                    "Prix de vente demi-gros",
                                    "Prix de vente gros",
                                    "Saisir une valeur"};
// The chosen entry itself is passed on as `famille`, so these are font names and not labels to
// reword.
static const ui::Entrees POLICES = {"Helvetica", "Times-Roman", "Courier"};

/// A control under its label.
template <class Controle, class... Reste>
static FieldBox* sous(wxWindow* parent, std::string_view libelle, Controle*& controle, Reste&&... reste) {
    auto* boite = new FieldBox(parent, libelle);
    // The control is created as a child of its box and stored in `controle` by the same statement.
    // The caller's pointer is therefore valid only once this call has returned, and the caller
    // places the box, not the control.
    boite->poser(controle = new Controle(boite, std::forward<Reste>(reste)...));
    return boite;
}

// The three groups come first, then the frame around them, then adapter(), which reads controls of
// every kind and needs the sizer of the dialog. The article field is filled last.
ImpressionEtiquettesDialog::ImpressionEtiquettesDialog(wxWindow* parent, DatabaseWorker& db, const std::string& article)
    : Dialog(parent, TITRE, wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER | wxMAXIMIZE_BOX),
      db_(db) {
    aide_ = "etiquettes";
    SetBackgroundColour(ui::C::SURFACE);
    corps_ = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    creer_portee(pile);
    creer_format(pile);
    pile->Add(textes_ = creer_textes(), 0, wxEXPAND);
    corps_->SetSizer(pile);
    corps_->SetMinSize(FromDIP(wxSize(600, -1)));
    // Hidden before the first sizing, so the dialog opens small; detailler() brings these settings
    // back.
    textes_->Hide();

    composer(new ui::Entete(this, "Impression étiquettes codes-barres"), corps_,
             {new ui::Button(this, "Fermer", {.id = wxID_CANCEL}),
              detailler_ = new ui::Button(this, "Choisir les textes…", [this] { detailler(); }),
              new ui::Button(this, "Imprimer étiquette simple", [this] { imprimer(false); }),
              new ui::Button(this, "Imprimer étiquette complète",
                             {.action = [this] { imprimer(true); }, .habit = ui::Habit::PRIMAIRE})});
    // The dialog is not on screen yet, so this call only sets the size hints.
    adapter();
    // The field is filled from the article found, not from the text received; when nothing is
    // found it is left alone.
    if (const auto propose = recherche_articles::chercher_article(db, article))
        article_->mettre(propose->code, propose->designation);
    article_->champ()->SetFocus();
    // With the proposal selected, typing another reference replaces it at once.
    article_->champ()->SelectAll();
}

// Which articles -----------------------------------------------------------------------------------------------

void ImpressionEtiquettesDialog::creer_portee(wxSizer* pile) {
    pile->Add(sep_label(corps_, "Portée de l'impression"), 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const char* titres[] = {"Un seul article", "Toute une famille d'articles", "Tous les articles"};
    for (std::size_t i = 0; i < 3; ++i) {
        // Only the first button carries wxRB_GROUP, which ties the three together so that choosing
        // one releases the others. Their positions have a meaning elsewhere: 0 is one article, 1 a
        // family, 2 all of them, as portee(), adapter() and faire_choisir() read them.
        portees_[i] = new ui::RadioButton(corps_, titres[i], i == 0 ? wxRB_GROUP : 0);
        portees_[i]->Bind(wxEVT_RADIOBUTTON, [this](wxCommandEvent&) { adapter(); });
        rangee->Add(portees_[i], 0, wxRIGHT, FromDIP(ui::MARGE));
    }
    pile->Add(rangee, 0, wxBOTTOM, FromDIP(ui::ECART));

    pile->Add(choix_article_ = sous(corps_, "Article", article_, db_, "Référence ou code-barres", [] {}), 0, wxEXPAND);

    ui::Entrees entrees;
    for (const Row& famille :
         db_.fetch_all("SELECT code, libelle FROM familles_articles WHERE " + articles_model::familles_hors_abonnement() +
                       " ORDER BY " + db_.ordre_expr("familles_articles", "libelle"))) {
        // Kept in step with `entrees`: both grow by one for each row, so a position in the list is
        // also the position of the code. Sorting or filtering one without the other would print
        // the labels of another family.
        familles_.push_back(famille.texte("code"));
        entrees.push_back(familles_.back() + " — " + famille.texte("libelle"));
    }
    pile->Add(
        choix_famille_ = sous(corps_, "Famille d'articles", famille_, entrees.empty() ? "(aucune famille)" : "Code ou libellé"),
        0, wxEXPAND);
    // Must come after the field is created, since the entries are moved away here and the hint
    // above still asks whether there are any.
    famille_->set_items(std::move(entrees));
    wxWindow* exemplaires = sous(corps_, "Nombre d'exemplaires par article", exemplaires_, 1, 999, 1);
    exemplaires->SetMinSize(FromDIP(wxSize(260, -1)));
    pile->Add(exemplaires);
}

std::optional<PorteeEtiquettes> ImpressionEtiquettesDialog::portee() {
    // Only the chosen button counts: an article or a family left in a field that is now hidden is
    // ignored.
    if (portees_[2]->GetValue()) return PorteeEtiquettes{PorteeEtiquettes::TOUS};
    if (portees_[1]->GetValue()) {
        // A negative position means that no family is picked. Otherwise it leads to the code: the
        // third entry of the list, position 2, gives `familles_[2]`.
        const int i = famille_->choisie();
        if (i < 0) return {};
        return PorteeEtiquettes{PorteeEtiquettes::FAMILLE, familles_[static_cast<std::size_t>(i)]};
    }
    // Text typed but not yet resolved to an article leaves the user still to choose, as long as
    // the field reports no code.
    if (article_->code().empty()) return {};
    return PorteeEtiquettes{PorteeEtiquettes::ARTICLE, article_->code()};
}

// On which paper -----------------------------------------------------------------------------------------------

void ImpressionEtiquettesDialog::creer_format(wxSizer* pile) {
    pile->Add(sep_label(corps_, "Format d'impression"), 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    wxWindow* imprimante =
        sous(corps_, "Type d'imprimante", imprimante_, ui::Entrees{"Grand format (A4 / A5)", "Petit format (étiqueteuse)"});
    // A selection is needed from the start: adapter() takes 0 for sheets and options() takes 1 for
    // the label printer. Another kind of printer would have to be handled in both.
    imprimante_->SetSelection(0);
    imprimante_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { adapter(); });
    // The sheet format and the number of labels on a sheet share a panel, so that adapter() can
    // hide both at once for a label printer.
    auto* papier = new ui::Panel(corps_);
    wxWindow* format = sous(papier, "Format papier", format_, ui::Entrees{"A4", "A5"});
    format_->SetSelection(0);
    papier->SetSizer(form_row({format, sous(papier, "Étiquettes par feuille", par_feuille_, 1, 500, 24)}));
    pile->Add(form_row({imprimante, papier_ = papier}), 0, wxEXPAND);
    wxWindow* largeur = sous(corps_, "Largeur étiquette (mm)", largeur_, 10, 200, 40);
    pile->Add(form_row({largeur, sous(corps_, "Hauteur étiquette (mm)", hauteur_, 5, 200, 20)}), 0, wxEXPAND);
}

// With which texts ---------------------------------------------------------------------------------------------

wxWindow* ImpressionEtiquettesDialog::creer_textes() {
    auto* panneau = new ui::Panel(corps_);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    using enum OptionsEtiquettes::Source;
    // Each row starts with its centre zone filled and the two sides empty. The order is header,
    // body, footer, and options() copies the rows by position. A braced list is evaluated from
    // left to right, so the rows also enter the sizer in this order.
    lignes_ = {creer_ligne(panneau, pile, "Entête", {AUCUN, REFERENCE, AUCUN}),
               creer_ligne(panneau, pile, "Corps", {AUCUN, LIBELLE, AUCUN}),
               creer_ligne(panneau, pile, "Pied", {AUCUN, PRIX_TTC, AUCUN})};
    // What customers look for.
    lignes_.back().taille->SetValue(13);
    lignes_.back().gras->SetValue(true);
    pile->Add(sep_label(panneau, "Code-barres"), 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    // The position in this list is cast to `OptionsEtiquettes::Position` by options(), so the
    // entries have to follow that enum.
    pile->Add(sous(panneau, "Position", position_, ui::Entrees{"Avant l'entête", "Après l'entête", "Après le pied"}), 0,
              wxEXPAND);
    position_->SetSelection(0);
    pile->Add(afficher_code_ = new ui::CheckBox(panneau, "Afficher le texte du code-barres sous les barres", true));
    panneau->SetSizer(pile);
    return panneau;
}

// Adds a title, three zones side by side and a line of font settings to `pile`. What is returned
// holds plain pointers: the controls belong to their parent windows, and copying a `Ligne` copies
// no control.
ImpressionEtiquettesDialog::Ligne ImpressionEtiquettesDialog::creer_ligne(wxWindow* parent, wxSizer* pile, std::string_view titre,
                                                                          std::array<int, 3> sources) {
    Ligne ligne{};
    pile->Add(sep_label(parent, titre), 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    auto* zones = new wxBoxSizer(wxHORIZONTAL);
    const char* noms[] = {"Gauche", "Centre", "Droite"};
    for (std::size_t i = 0; i < 3; ++i) {
        auto* colonne = new wxBoxSizer(wxVERTICAL);
        // A reference into `ligne`, so that sous() stores the new control straight in the array.
        ui::Choice*& source = ligne.sources[i];
        colonne->Add(sous(parent, noms[i], source, SOURCES), 0, wxEXPAND);
        // The numbers received are values of `Source`, which is also the order of SOURCES, so they
        // serve as positions in the list.
        source->SetSelection(sources[i]);
        source->SetMinSize(FromDIP(wxSize(120, -1)));
        auto* valeur = ligne.valeurs[i] = new ui::TextCtrl(parent, "Valeur");
        colonne->Add(valeur, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        valeur->Hide();
        // Takes the pointer `valeur` by value, because `ligne` and the reference `source` are gone
        // by the time the user makes a choice.
        source->Bind(wxEVT_CHOICE, [this, valeur](wxCommandEvent& e) {
            // The field for free text is there only while the last entry, "Saisir une valeur", is
            // chosen. Going back to another source hides it but keeps what was typed.
            valeur->Show(e.GetSelection() == OptionsEtiquettes::SAISIE);
            // The window is laid out again before the field gets the keyboard, as the row has just
            // grown or shrunk.
            adapter();
            if (valeur->IsShown()) valeur->SetFocus();
        });
        // The gap is on the left of the second and third columns only, so the first stays aligned
        // with the title. The equal proportions share the width among the three.
        zones->Add(colonne, 1, i > 0 ? wxLEFT : 0, FromDIP(ui::ECART));
    }
    pile->Add(zones, 0, wxEXPAND);
    wxWindow* police = sous(parent, "Police", ligne.police, POLICES);
    ligne.police->SetSelection(0);
    wxWindow* taille = sous(parent, "Taille", ligne.taille, 5, 72, 8);
    wxWindow* gras = sous(parent, "", ligne.gras, "Gras");
    pile->Add(form_row({police, taille, gras, sous(parent, "", ligne.italique, "Italique")}), 0, wxEXPAND);
    return ligne;
}

OptionsEtiquettes ImpressionEtiquettesDialog::options(bool complete) const {
    // These settings hold for both kinds of label. The sheet format and the number on a sheet are
    // passed on for a label printer too, though their fields are then hidden.
    OptionsEtiquettes o{.type_code_barres = type_code_barres(db_),
                        .etiqueteuse = imprimante_->GetSelection() == 1,
                        .format = format_->valeur(),
                        .largeur = largeur_->GetValue(),
                        .hauteur = hauteur_->GetValue(),
                        .par_feuille = par_feuille_->GetValue(),
                        .complete = complete};
    // The simple label ignores the text settings, even when the user has opened and changed them:
    // the defaults of `OptionsEtiquettes` stay.
    if (!complete) return o;
    o.afficher_code = afficher_code_->GetValue();
    o.position = static_cast<OptionsEtiquettes::Position>(position_->GetSelection());
    // Same order as `lignes_`: entry `l` here receives what was entered in row `l` there.
    OptionsEtiquettes::Ligne* lignes[] = {&o.entete, &o.corps, &o.pied};
    for (std::size_t l = 0; l < 3; ++l) {
        const Ligne& saisie = lignes_[l];
        // The typed value goes along whatever the source is, also when its field is hidden.
        for (std::size_t i = 0; i < 3; ++i)
            lignes[l]->zones[i] = {static_cast<OptionsEtiquettes::Source>(saisie.sources[i]->GetSelection()),
                                   saisie.valeurs[i]->valeur()};
        lignes[l]->famille = saisie.police->valeur();
        lignes[l]->corps = saisie.taille->GetValue();
        lignes[l]->gras = saisie.gras->GetValue();
        lignes[l]->italique = saisie.italique->GetValue();
    }
    return o;
}

// The dialog ---------------------------------------------------------------------------------------------------

void ImpressionEtiquettesDialog::detailler() {
    // Goes one way only: the button disappears with its first use, and the texts stay open until
    // the dialog is closed.
    textes_->Show();
    detailler_->Hide();
    adapter();
}

// Brings the window in line with the choices: first which fields are shown, then the size that
// results. Call it after anything that shows or hides a control, or the window keeps its former
// size.
void ImpressionEtiquettesDialog::adapter() {
    choix_article_->Show(portees_[0]->GetValue());
    choix_famille_->Show(portees_[1]->GetValue());
    papier_->Show(imprimante_->GetSelection() == 0);
    // Before the dialog is shown, the sizer sets both its size and its minimum, and nothing has to
    // be undone.
    if (!IsShown()) return GetSizer()->SetSizeHints(this);
    // The minimum left by an earlier sizing would keep the window from shrinking, for instance
    // when the sheet settings go away for a label printer. It is cleared before the sizer computes
    // the new size.
    SetMinSize(wxDefaultSize);
    GetSizer()->Fit(this);
    ecran::borner_dialog(this);  // it may have grown out of the screen
}

/// None of these articles has a barcode: they may get theirs now.
bool ImpressionEtiquettesDialog::generer_codes(const PorteeEtiquettes& choix) {
    // Giving barcodes changes the articles, so a user without the right to update them is told of
    // the problem and gets no offer.
    if (!rbac().can("articles", "UPDATE")) {
        ui::messageBox("Aucun des articles sélectionnés n'a de code-barres.", TITRE, wxOK | wxICON_WARNING, this);
        return false;
    }
    if (!demander_entre(this, TITRE, "Aucun des articles sélectionnés n'a de code-barres.",
                        {.faire = "Générer les codes-barres", .laisser = "Annuler", .conseil = DeuxVoies::FAIRE}))
        return false;
    using codes_barres::Portee;
    // The selection is translated for the service that gives the codes: one article and one family
    // keep their meaning, and what remains, all articles, becomes those without a code.
    const Portee portee = choix.genre == PorteeEtiquettes::ARTICLE   ? Portee::ARTICLE
                          : choix.genre == PorteeEtiquettes::FAMILLE ? Portee::FAMILLE
                                                                     : Portee::SANS_CODE;
    // Set only after the question has been answered, and in force until the return. A failure
    // below leaves as an exception, which imprimer() reports.
    const wxBusyCursor sablier;
    codes_barres::attribuer(db_, codes_barres::cibles(db_, portee, choix.code));
    return true;
}

void ImpressionEtiquettesDialog::faire_choisir() {
    // Two cases are enough: with "Tous les articles" portee() always has an answer, so only a
    // missing family or a missing article leads here.
    const bool famille = portees_[1]->GetValue();
    ui::messageBox(tr("Aucun article ne correspond à ce critère.") + "\n\n" +
                       (famille ? tr("Choisissez d'abord la famille d'articles.")
                                : tr("Choisissez d'abord l'article : tapez sa référence ou son nom, puis Entrée.")),
                   TITRE, wxOK | wxICON_INFORMATION, this);
    famille ? famille_->SetFocus() : article_->champ()->SetFocus();
}

// Each step may end the printing: no selection, reading interrupted, no article found, or no
// barcode and none generated. An exception from any step, generer_codes() and the preview
// included, ends in the one box at the bottom.
void ImpressionEtiquettesDialog::imprimer(bool complete) {
    const auto dire = [&](const std::string& message, long icone) { ui::messageBox(message, TITRE, wxOK | icone, this); };
    try {
        const auto choix = portee();
        if (!choix) return faire_choisir();
        std::vector<ArticleEtiquette> articles;  // all of them, it may be
        // Replaces the whole content of `articles`, so it can be run a second time after codes
        // have been given.
        const auto lire = [&](DatabaseWorker& db, const ui::Avancement&) { articles = charger_etiquettes(db, *choix); };
        if (!ui::patienter(this, TITRE, db_, lire)) return;
        if (articles.empty()) return dire("Aucun article ne correspond à ce critère.", wxICON_INFORMATION);
        // Removes the articles without a code and returns how many there were. With 12 articles of
        // which 3 have no code, 9 remain and the result is 3.
        const auto ecarter = [&] {
            return std::erase_if(articles, [](const auto& a) { return Value(a.code_barre).est_vide(); });
        };
        auto sans_code = ecarter();
        if (articles.empty()) {
            // Codes are offered only when not a single article has one; a partial selection is
            // printed as it is. After generation the articles are read again, since those in
            // memory were removed and did not have the new codes.
            if (!generer_codes(*choix) || !ui::patienter(this, TITRE, db_, lire)) return;
            // Counted anew on the second reading; the first count would announce as ignored
            // articles that now have a code.
            sans_code = ecarter();
            if (articles.empty()) return dire("Aucun des articles sélectionnés n'a de code-barres.", wxICON_WARNING);
        }
        // Done once the list is final, as a second reading would discard the copies.
        for (auto& article : articles) article.copies = exemplaires_->GetValue();

        // Declared outside the block below, so the folder outlives both the writing of the PDF and
        // its preview.
        const fichiers::DossierTemporaire dossier("vnl_etiquettes_");
        const auto pdf = dossier / "etiquettes.pdf";
        {
            // The inner block ends the busy cursor before the message and the preview, which wait
            // for the user.
            const wxBusyCursor sablier;
            generer_pdf_etiquettes(pdf, articles, options(complete));
        }
        if (sans_code) dire(tr("{n} article(s) ignoré(s) car sans code-barres.", {{"n", sans_code}}), wxICON_INFORMATION);
        apercu_pdf(this, pdf, "Aperçu — Étiquettes codes-barres");
    } catch (const std::exception& e) {
        ui::messageBox(tr("Erreur lors de la génération du PDF :\n\n{exc}", {{"exc", e.what()}}), "Erreur", wxOK | wxICON_ERROR,
                       this);
    }
}

// Opens the dialog from the main window. When the current screen shows a record of the articles
// table, its code is proposed; on any other screen, or with no screen at all, the dialog starts
// without a proposal.
static const commandes_fenetre::Lancement ETIQUETTES({
    .id = "etiquettes",
    .lancer =
        [](FenetrePrincipale& f) {
            const auto* ecran = dynamic_cast<const AvecFiche*>(f.ecran());
            const auto vue = ecran ? ecran->fiche_en_vue() : AvecFiche::EnVue();
            ImpressionEtiquettesDialog(&f, *f.db(), vue.table == ARTICLES.table ? vue.code : "").ShowModal();
            return false;
        },
});

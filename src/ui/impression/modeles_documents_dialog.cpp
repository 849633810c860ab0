/*
 * Lets the user set a template for each type of document, try it on invented data and save them
 * all. The controls show one type at a time, while `modeles_` holds the templates of the types
 * already saved or visited. charger() goes from that map to the controls; retenir() checks the
 * controls and puts them back into the map. It therefore runs before the type changes, before a
 * preview and before saving. The chosen layout is kept in `mise_en_page_`, from which the gallery
 * is redrawn. Nothing is stored until enregistrer(), so cancelling drops the changes.
 */
#include "ui/impression/modeles_documents_dialog.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "impression/etiquettes_pdf.h"
#include "impression/modele_document_pdf.h"
#include "impression/rouleaux_caisse.h"
#include "ui/impression/miniatures_documents.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/apercu_pdf.h"
#include "ui/outils/ecran.h"
#include "ui/outils/motifs_fichiers.h"

#include <wx/clrpicker.h>
#include <wx/filedlg.h>
#include <wx/wrapsizer.h>

using namespace modeles_documents;

static constexpr const char* TITRE = "Modèles de documents";

namespace {

// Takes one text member from each element and keeps the order of the table, so a position in the
// list can be used as an index into the table.
template <class Table, class Champ>
ui::Entrees libelles(const Table& table, Champ champ) {
    ui::Entrees entrees;
    for (const auto& element : table) entrees.emplace_back(element.*champ);
    return entrees;
}
// The reverse of reading a selection: finds the position of the element whose member equals `cle`.
// The key has to be in the table, as the result is otherwise the position after the last element.
template <class Table, class Champ>
int place(const Table& table, Champ champ, std::string_view cle) {
    return static_cast<int>(std::ranges::find(table, cle, champ) - std::begin(table));
}

// Gives back two pointers for two uses: the box goes into the layout, and the control is kept to
// read and set its value.
template <class Controle, class... Reste>
Controle* champ(wxWindow* parent, FieldBox*& boite, std::string_view libelle, Reste&&... reste) {
    boite = new FieldBox(parent, libelle);
    auto* controle = new Controle(boite, std::forward<Reste>(reste)...);
    boite->poser(controle);
    return controle;
}

/// Breaks a name into lines that fit under its picture.
std::string plier_nom(const std::string& nom) {
    constexpr std::size_t LONGUEUR = 17;
    // Searches backwards for a space at position 17 or before, which gives a first line of at most
    // 17 bytes. "3. Grand bandeau bleu" has 21 and breaks at position 16, into "3. Grand bandeau"
    // and "bleu". There is one break only: the rest stays whole however long it is, and so does a
    // name with no space that early. Accented letters count for more than one byte.
    const auto blanc = nom.rfind(' ', LONGUEUR);
    return nom.size() <= LONGUEUR || blanc == nom.npos ? nom : nom.substr(0, blanc) + "\n" + nom.substr(blanc + 1);
}

/// What the preview shows of any type.
DocumentImprime demonstration(const char* type) {
    // Not used by name: it stays alive through the tr() calls below, until the return.
    const langues::PourImpression papier;
    const LigneImprimee ligne{.reference = "ART-001",
                              .designation = tr("Article de démonstration"),
                              .quantite = 2,
                              .pu_ht = 5000,
                              .pu_net = 5000,
                              .total_ht = 10'000};
    // The figures agree with each other: 2 at 5000 make 10,000, and without tax the two totals are
    // equal. Change them together.
    return {.societe = {{"raison_sociale", tr("Ma Société")}, {"devise_symbole", "FCFA"}, {"nb_decimales_montant", 0}},
            .titre = tr(type),
            .numero = "DEMO-001",
            .tiers_nom = tr("Client"),
            .lignes = {ligne},
            .totaux = {.ht = 10'000, .ttc = 10'000}};
}

// Builds the till receipt from the same invented document, so both kinds of preview show the same
// sale. Its prices including tax can be taken from those without, as the document has no tax. A
// single cash payment covers the whole total.
Rouleau ticket_de_demonstration(const DocumentImprime& d) {
    const langues::PourImpression papier;
    LigneTicket ligne;
    ligne.designation = d.lignes[0].designation;
    ligne.quantite = d.lignes[0].quantite;
    ligne.prix_unitaire_ttc = d.lignes[0].pu_ht;
    ligne.total_ligne_ttc = d.totaux.ttc;
    return rouleaux_caisse::composer(
        {.entete = {{"numero", d.numero}, {"date_ticket", maintenant()}, {"total_ht", d.totaux.ht}, {"total_ttc", d.totaux.ttc}},
         .lignes = {ligne},
         .paiements = {{.mode_code = "ESP", .montant = d.totaux.ttc, .libelle = tr("Espèces")}}},
        d.societe);
}

}  // namespace

// The templates are read before any control exists. Both halves of the window have to be built
// before charger(), which fills the settings and redraws the gallery.
ModelesDocumentsDialog::ModelesDocumentsDialog(wxWindow* parent)
    : Dialog(parent, TITRE, wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER | wxMAXIMIZE_BOX),
      modeles_(modeles_documents::charger()) {
    aide_ = "modeles-documents";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxHORIZONTAL);
    pile->Add(creer_reglages(corps), 1);
    pile->Add(creer_galerie(corps), 0, wxLEFT, FromDIP(ui::MARGE));
    corps->SetSizer(pile);

    auto* a_gauche = new ui::Panel(this);
    auto* boutons = new wxBoxSizer(wxHORIZONTAL);
    boutons->Add(new ui::Button(a_gauche, "Aperçu", [this] { apercu(); }));
    boutons->Add(new ui::Button(a_gauche, "Réinitialiser", [this] { reinitialiser(); }), 0, wxLEFT, FromDIP(ui::ECART));
    a_gauche->SetSizer(boutons);
    composer(
        new ui::Entete(this, TITRE,
                       tr("Réglages du poste : un modèle indépendant par document. Les tickets personnalisés utilisent le mode "
                          "PDF.")),
        corps,
        {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
         new ui::Button(this, "Enregistrer", {.action = [this] { enregistrer(); }, .habit = ui::Habit::PRIMAIRE})},
        a_gauche);
    // Comes before the sizing, because it decides whether the gallery is shown for the current
    // type.
    charger();
    GetSizer()->SetSizeHints(this);
    CentreOnParent();
    types_->SetFocus();
}

wxWindow* ModelesDocumentsDialog::creer_galerie(wxWindow* parent) {
    galerie_ = new ui::Panel(parent);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(new ui::StaticText(galerie_, "Choisissez une mise en page, puis personnalisez-la."));
    // Beside the settings also on a small screen, which shows fewer of them side by side.
    const int colonnes = ecran::zone_pour(this).width < FromDIP(1200) ? 3 : 5;
    auto* grille = new wxGridSizer(colonnes, wxSize(FromDIP(ui::ECART), FromDIP(ui::ECART)));
    int numero = 0;
    for (const MiseEnPage& mise : mises_en_page()) {
        auto* bouton = new ui::ToggleButton(galerie_, "");
        bouton->SetLabelText(plier_nom(std::to_string(++numero) + ". " + tr(mise.nom)));
        bouton->SetToolTip(std::string_view(mise.nom));
        bouton->SetMinSize(FromDIP(wxSize(146, 212)));
        // The handler keeps a reference to the layout, so the list behind mises_en_page() has to
        // outlive the dialog.
        bouton->Bind(wxEVT_TOGGLEBUTTON, [this, &mise](wxCommandEvent&) {
            mise_en_page_ = mise.cle;
            // The buttons are toggles, and a click on the chosen one would release it. Refreshing
            // sets the state of all of them from `mise_en_page_`, which makes them behave as a
            // single choice.
            rafraichir_miniatures();
        });
        // In the order of mises_en_page(), on which rafraichir_miniatures() relies to pair buttons
        // and layouts.
        miniatures_.push_back(bouton);
        grille->Add(bouton, 0, wxEXPAND);
    }
    pile->Add(grille, 0, wxTOP | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(choisie_ = new ui::StaticText(galerie_, "", ui::bold()));
    galerie_->SetSizer(pile);
    return galerie_;
}

wxWindow* ModelesDocumentsDialog::creer_reglages(wxWindow* parent) {
    reglages_ = new ui::Panel(parent);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    const auto rangee = [&](std::initializer_list<wxWindow*> champs) { pile->Add(form_row(champs), 0, wxEXPAND); };
    // Each of these helpers creates a field, stores the control in the member given and returns
    // the box for the row. A change of colour redraws the gallery, since the pictures are drawn in
    // both colours.
    const auto couleur = [&](std::string_view libelle, wxColourPickerCtrl*& selecteur) {
        FieldBox* boite;
        selecteur = champ<ui::Traduit<wxColourPickerCtrl>>(reglages_, boite, libelle, wxID_ANY);
        selecteur->Bind(wxEVT_COLOURPICKER_CHANGED, [this](wxColourPickerEvent&) { rafraichir_miniatures(); });
        return boite;
    };
    const auto mesure = [&](std::string_view libelle, ui::SpinCtrlDouble*& compteur, double min, double max) {
        FieldBox* boite;
        // Starts at its minimum only until charger() puts in the value of the template.
        compteur = champ<ui::SpinCtrlDouble>(reglages_, boite, libelle, min, max, min);
        return boite;
    };
    const auto choix = [&](std::string_view libelle, ui::Choice*& liste, const ui::Entrees& entrees) {
        FieldBox* boite;
        liste = champ<ui::Choice>(reglages_, boite, libelle, entrees);
        return boite;
    };

    // These lists are made from the tables that saisi() later indexes with the selection; an entry
    // added to a list alone would shift what is read.
    rangee({choix("Document", types_, libelles(TYPES, &Choix::libelle)),
            choix("Style graphique", styles_, libelles(STYLES, &Style::libelle))});
    auto* ligne_logo = new wxBoxSizer(wxHORIZONTAL);
    ligne_logo->Add(logo_ = new FormField(reglages_, "Logo (PNG, JPEG)", {.indice = "Aucun"}), 1);
    ligne_logo->Add(new ui::Button(reglages_, "Parcourir...", [this] { choisir_logo(); }), 0, wxTOP | wxLEFT,
                    FromDIP(FieldBox::HAUTEUR_ETIQUETTE));
    pile->Add(ligne_logo, 0, wxEXPAND);
    wxWindow* principale = couleur("Couleur principale", primaire_);
    rangee({principale, couleur("Couleur d’accent", secondaire_)});
    wxWindow* papier = choix("Format du papier", formats_, libelles(FORMATS, &Choix::libelle));
    rangee({papier, choix("Position du logo", dispositions_, {std::begin(DISPOSITIONS), std::end(DISPOSITIONS)})});
    wxWindow* marges = mesure("Marges (mm)", marge_, 2, 25);
    FieldBox* orientation;
    paysage_ = champ<ui::CheckBox>(reglages_, orientation, "Orientation", "Paysage");
    rangee({marges, orientation});
    wxWindow* largeur = mesure("Largeur étiquette / rouleau (mm)", largeur_, 40, 210);
    rangee({largeur, mesure("Hauteur étiquette (mm)", hauteur_, 25, 297)});
    reglages_->SetSizer(pile);
    reglages_->SetMinSize(FromDIP(wxSize(360, -1)));

    types_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { changer_type(); });
    styles_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { changer_style(); });
    return reglages_;
}

void ModelesDocumentsDialog::choisir_logo() {
    wxFileDialog choix(this, en_wx(tr("Logo (PNG, JPEG)")), wxString(), wxString(),
                       en_wx(tr("Images") + " (*.png;*.jpg;*.jpeg)|" + motifs_fichiers({"png", "jpg", "jpeg"})),
                       wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    // A cancelled choice leaves the path as it was. Whether the file really is a picture is
    // checked later, in retenir().
    if (choix.ShowModal() == wxID_OK) logo_->mettre(en_utf8(choix.GetPath()));
}

void ModelesDocumentsDialog::charger() {
    const std::string type = TYPES[type_].code;
    const auto connu = modeles_.find(type);
    // A type that has no template of its own shows the default one, which enters the map only when
    // retenir() accepts it.
    const ModeleDocument m = connu == modeles_.end() ? defaut(type) : connu->second;
    mise_en_page_ = m.mise_en_page;
    types_->SetSelection(static_cast<int>(type_));
    styles_->SetSelection(place(STYLES, &Style::cle, m.modele));
    formats_->SetSelection(place(FORMATS, &Choix::code, m.format));
    dispositions_->SetSelection(m.disposition);
    logo_->mettre(m.logo);
    primaire_->SetColour(en_wx(m.primaire));
    secondaire_->SetColour(en_wx(m.secondaire));
    marge_->SetValue(m.marge);
    largeur_->SetValue(m.largeur);
    hauteur_->SetValue(m.hauteur);
    paysage_->SetValue(m.paysage);
    // Some types have no choice of layout and do without the gallery; the Layout() below then
    // shares out the space again.
    galerie_->Show(choisit_mise_en_page(type));
    rafraichir_miniatures();
    Layout();
}

// Reads the controls without checking them; retenir() does that. Colours are written in HTML form,
// pure red as "#FF0000", and the layout comes from `mise_en_page_`, as the gallery buttons only
// reflect it.
ModeleDocument ModelesDocumentsDialog::saisi() const {
    const auto couleur = [](const wxColourPickerCtrl* s) { return en_utf8(s->GetColour().GetAsString(wxC2S_HTML_SYNTAX)); };
    return {.mise_en_page = mise_en_page_,
            .modele = STYLES[styles_->GetSelection()].cle,
            .primaire = couleur(primaire_),
            .secondaire = couleur(secondaire_),
            .logo = logo_->valeur(),
            .format = FORMATS[formats_->GetSelection()].code,
            .disposition = dispositions_->GetSelection(),
            .marge = marge_->GetValue(),
            .largeur = largeur_->GetValue(),
            .hauteur = hauteur_->GetValue(),
            .paysage = paysage_->GetValue()};
}

// The gate between the controls and the map: on any error it shows a box, returns false and leaves
// the former template in place. Callers have to stop on false. It files the template under
// `type_`, so that must still be the type on screen.
bool ModelesDocumentsDialog::retenir() {
    const std::string type = TYPES[type_].code;
    const ModeleDocument modele = saisi();
    try {
        // Loads the picture into a canvas that is thrown away at once, just to learn whether it
        // can be read. Having no logo is allowed.
        if (!modele.logo.empty() && !ToilePdf().charger_image(fichiers::en_chemin(modele.logo)))
            throw ErreurMetier(tr("Le logo « {chemin} » ne peut pas être lu.", {{"chemin", modele.logo}}));
        valider(modele, type);
    } catch (const std::exception& e) {
        ui::messageBox(tr("Vérifiez les dimensions, les couleurs et le fichier logo.") + "\n" + e.what(), TITRE,
                       wxOK | wxICON_ERROR, this);
        return false;
    }
    modeles_[type] = modele;
    return true;
}

// By now the list already shows the new type while the other controls still hold the old one;
// `type_` remains the old one until its settings are accepted.
void ModelesDocumentsDialog::changer_type() {
    const auto voulu = static_cast<std::size_t>(types_->GetSelection());
    if (voulu == type_) return;
    // Back to the former type, so that the list matches the settings the user still has to
    // correct.
    if (!retenir()) return types_->SetSelection(static_cast<int>(type_));
    type_ = voulu;
    charger();
}

// A style brings its two colours, which replace those picked by hand. The layout, the logo and the
// measures stay.
void ModelesDocumentsDialog::changer_style() {
    const Style& style = STYLES[styles_->GetSelection()];
    primaire_->SetColour(en_wx(style.primaire));
    secondaire_->SetColour(en_wx(style.secondaire));
    rafraichir_miniatures();
}

// Draws every picture again with the current colours and type, and presses only the button of the
// chosen layout. Needed after any change to these, as the buttons hold finished pictures.
void ModelesDocumentsDialog::rafraichir_miniatures() {
    for (std::size_t i = 0; i < miniatures_.size(); ++i) {
        const MiseEnPage& mise = mises_en_page()[i];
        const bool choisie = mise_en_page_ == mise.cle;
        miniatures_[i]->SetBitmap(
            miniature(this, mise, primaire_->GetColour(), secondaire_->GetColour(), tr(TYPES[type_].libelle)), wxTOP);
        ui::centrer_les_lignes(miniatures_[i]);
        miniatures_[i]->SetValue(choisie);
        if (choisie) choisie_->SetLabelText(tr("Mise en page sélectionnée : {nom}", {{"nom", tr(mise.nom)}}));
    }
}

void ModelesDocumentsDialog::reinitialiser() {
    // Affects the current type only, and only in memory: charger() no longer finds it and falls
    // back on the default.
    modeles_.erase(TYPES[type_].code);
    charger();
}

void ModelesDocumentsDialog::apercu() {
    // Settings that do not pass are not previewed. Those that do are also kept in the map, but
    // still not saved.
    if (!retenir()) return;
    const std::string type = TYPES[type_].code;
    const ModeleDocument modele = saisi();
    const DocumentImprime document = demonstration(TYPES[type_].libelle);
    try {
        // Lives until the end of the try block, hence through the preview that reads the file.
        const fichiers::DossierTemporaire dossier("vnl_modele_");
        const auto pdf = dossier / "modele.pdf";
        // Labels and till receipts have their own generators; all other types share the general
        // one. Each receives the settings on screen, without going through saved templates.
        if (type == "ETIQUETTE")
            generer_pdf_etiquettes(pdf,
                                   {{.code = "ART-001",
                                     .designation = document.lignes[0].designation,
                                     .code_barre = "123456789012",
                                     .prix_ttc = "10 000 FCFA"}},
                                   {}, modele);
        else if (type == "TICKET")
            modele_document_pdf::generer_ticket(pdf, document.societe, modele, ticket_de_demonstration(document));
        else
            modele_document_pdf::generer(pdf, document, modele);
        apercu_pdf(this, pdf);
    } catch (const std::exception& e) {
        ui::messageBox(e.what(), "Aperçu", wxOK | wxICON_ERROR, this);
    }
}

void ModelesDocumentsDialog::enregistrer() {
    // Only the type on screen still has to be checked here; the others were when the user left
    // them.
    if (!retenir()) return;
    try {
        modeles_documents::enregistrer(modeles_);
        // Reached only if saving succeeded. After a failure the dialog stays open with everything
        // entered.
        EndModal(wxID_OK);
    } catch (const std::exception& e) {
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_ERROR, this);
    }
}

// The dialog is a temporary that lives until ShowModal() has returned; the comma drops its answer,
// and the command returns false whether the user saved or cancelled.
static const commandes_fenetre::Lancement MODELES({
    .id = "modeles_documents",
    .lancer = [](FenetrePrincipale& f) { return ModelesDocumentsDialog(&f).ShowModal(), false; },
});

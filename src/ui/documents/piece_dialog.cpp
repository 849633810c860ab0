/*
 * Shows one document in a modal window where it is typed, saved, validated, paid, transformed or
 * cancelled. The head, the entry band and the list call back into the dialog, which passes the
 * work to piece_ or to the services and then shows the result through suivre_etat. A new document
 * needs its head stored by enregistrer_entete before lines can follow; a stored one comes in
 * through charger. Three states steer the rest: motif_, the reason why the document is frozen
 * here, entete_enregistre_, the head against which unsaved input is measured, and a_relire_, set
 * when others may have written during a lost connection. ouvrir_piece runs the window and turns
 * the way it closed into an answer for its caller.
 */
#include "ui/documents/piece_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "services/documents/documents_service.h"
#include "services/documents/ecriture_documents.h"
#include "services/documents/refus_document.h"
#include "services/documents/regles_documents.h"
#include "services/documents/sections_documents.h"
#include "services/droits/acte.h"
#include "services/projets/projets_service.h"
#include "services/societe/numerotation.h"
#include "services/stock/depots.h"
#include "services/stock/effet_stock.h"
#include "ui/documents/demander_accord.h"
#include "ui/documents/montants_affiches.h"
#include "ui/documents/piece_bande.h"
#include "ui/documents/piece_entete.h"
#include "ui/documents/piece_lignes.h"
#include "ui/documents/piece_totaux.h"
#include "ui/impression/apercu_pieces.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fiche_changee.h"
#include "ui/outils/icons.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/refus.h"
#include "ui/reglements/envoi_dialog.h"
#include "ui/reglements/regler_facture_dialog.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/dateevt.h>
#include <wx/wrapsizer.h>
#include <algorithm>
#include <cmath>

using namespace ui;
using types_documents::TypeDocument;

namespace {

/// Below it the list shows too few lines to work in.
constexpr int HAUTEUR_CONFORTABLE = 220;

// Column of the head that holds the foot discount in percent. It is compared apart from the other
// head values, because the prices of piece_ carry it too.
constexpr const char* PIED = "taux_remise_global";

// Finds the type before the rest of the window is built. A stored movement gets a minimal type put
// together here, with the purchase sense, and so bypasses exiger_type; a new document passes that
// check whatever its type. An unknown code ends in a SAISIE refusal.
TypeDocument lire_type(DatabaseWorker& db, const std::string& code, bool nouvelle) {
    // Stock movements are entered in a window of their own, and read here.
    if (!nouvelle && types_documents::est_mouvement(code))
        return {.code = code,
                .libelle = tr(db.fetch_scalar("SELECT libelle FROM types_documents WHERE code = ?", {code}).texte()),
                .sens = Sens::ACHAT};
    regles_documents::exiger_type(db, code);
    for (TypeDocument& type : types_documents::tous(db))
        if (type.code == code) {
            type.libelle = tr(type.libelle);
            // type is a reference into the list, so without the move the return would copy it.
            return std::move(type);
        }
    throw RefusDocument(RefusDocument::SAISIE, tr("Type de pièce inconnu : {type_doc}.", {{"type_doc", code}}));
}

}  // namespace

// An empty numero means a new document; otherwise the stored head is read while the members are
// initialised. A refusal thrown from here leaves no window at all, and ouvrir_piece tells the
// user.
PieceDialog::PieceDialog(wxWindow* parent, DatabaseWorker& db, const std::string& type_document, const std::string& numero)
    : Dialog(parent, "", wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER | wxMAXIMIZE_BOX),
      db_(db),
      type_(lire_type(db, type_document, numero.empty())),
      piece_(numero.empty() ? std::make_unique<DocumentEnCours>(db, DocumentEnCours::Type(type_document))
                            : std::make_unique<DocumentEnCours>(db, regles_documents::lire_entete(db, numero))),
      numero_(numero) {
    aide_ = types_documents::aide(type_.code);
    construire();
    ecran::dimensionner(this, FromDIP(wxSize(1280, 780)), FromDIP(wxSize(910, 520)));
    CentreOnParent();
    if (numero_.empty()) {
        SetTitle(en_wx(type_.titre));
        // Only a preview: the number that counts is the one piece_ holds after the first save.
        // When it can't be worked out the window still opens, with an empty number.
        const std::string prochain =
            sans_echec("ui.documents.piece_dialog", std::string(), [&] { return numerotation::apercu(db_, type_.code); });
        numero_affiche_->SetLabelText(tr("N° : {numero}", {{"numero", prochain}}));
        // A line needs a stored document to belong to, so the band is handed the saving of the
        // head as its way to get one.
        bande_->attendre([this] { return enregistrer_entete(); });
        entete_->demander_tiers();
        // A note is not paid: who types it has two documents to write.
        if (type_.code == "BON_RECEPTION")
            dire(tr("Vous avez déjà la facture ? Elle suffit : Achats ▸ Facture d'achat entre la marchandise, et se paie."),
                 C::WARNING_TEXT);
        if (type_.code == "BON_LIVRAISON_CLI")
            dire(tr("Vous facturez aujourd'hui ? La facture suffit : elle sort la marchandise, et se paie."), C::WARNING_TEXT);
    } else {
        charger();
    }
    rafraichir();
    // Taken once the fields hold their starting values, so that entete_modifie finds nothing to
    // save in a window that was just opened.
    entete_enregistre_ = entete_->valeurs();
    repliable_->appliquer(numero.empty());
    // A stored document opens on its lines. The keyboard goes to the band while it can change;
    // once frozen, to the button of the next step if that is enabled, else to the list.
    if (!numero.empty()) {
        degager_les_lignes();
        // The head took the keyboard as it folded.
        motif_.empty() ? bande_->demander() : suite_->IsEnabled() ? suite_->SetFocus() : liste_->SetFocus();
    }
}

PieceDialog::~PieceDialog() = default;

wxRect PieceDialog::place_des_avis() const {
    return ecran::place_de(liste_);
}

// The constructor has already asked for the lock. If opening was refused there, the window is
// never displayed and the caller gets the same answer as for a cancel.
int PieceDialog::ShowModal() {
    return verrou_.ouverture_refusee() ? wxID_CANCEL : Dialog::ShowModal();
}

// The window ---------------------------------------------------------------------------------------------------

void PieceDialog::construire() {
    // The order of creation matters: the list takes its columns from the band, the band its prices
    // from piece_, and repliable_ must exist before construire_titre puts its bar in the title
    // row.
    auto *tete = new Panel(this), *pied = new Panel(this);
    for (Panel* blanc : {tete, pied}) blanc->SetBackgroundColour(C::SURFACE);
    entete_ = new PieceEntete(tete, db_, type_.code, type_.sens, numero_.empty(),
                              {.enregistrer = [this] { enregistrer_entete(); },
                               .scanner = [this](const std::string& code) { scanner(code); },
                               .tiers_change = [this] { tiers_change(); },
                               .pied_change = [this] { appliquer_pied(); },
                               .projet_change = [this] { changer_projet(); },
                               .depot_change = [this] { depot_change(); }});
    // The band is built on the prices of piece_, so the date and any party that the head starts
    // with are given to the document first.
    if (piece_->est_nouveau()) {
        piece_->mettre({{"date_document", entete_->date()}});
        if (const auto* tiers = entete_->tiers()) piece_->mettre({{"tiers_id", tiers->id}});
    }
    bande_ =
        new PieceBande(this, db_, piece_->prix(),
                       {.confirmer = [this](const LigneDocument& ligne) { return confirmer(ligne); },
                        .dire = [this](const std::string& texte, bool grave) { dire(texte, grave ? C::WARNING_TEXT : C::TEXT2); },
                        .article_change = [this](const std::string& code) { article_change(code); },
                        .depot = [this] { return entete_->depot(); }});
    liste_ = new PieceLignes(this, bande_->colonnes());
    etat_ = new StaticText(this, "", font(10), C::TEXT2, wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);

    const int marge = FromDIP(MARGE), ecart = FromDIP(ECART);
    auto* bloc = new wxBoxSizer(wxVERTICAL);
    bloc->Add(entete_, 0, wxEXPAND | wxLEFT | wxRIGHT | wxBOTTOM, marge);
    repliable_.emplace(tete, bloc,
                       EnteteRepliable::Options{
                           .cle = "document_saisie", .resume = [this] { return entete_->resume(); }, .largeur_resume = 120});
    auto* haut = new wxBoxSizer(wxVERTICAL);
    haut->Add(filet_document(tete), 0, wxEXPAND);
    haut->Add(construire_titre(tete), 0, wxEXPAND | wxLEFT | wxRIGHT, marge);
    haut->Add(bloc, 0, wxEXPAND);
    haut->Add(new Divider(tete), 0, wxEXPAND);
    tete->SetSizer(haut);
    auto* bas = new wxBoxSizer(wxVERTICAL);
    bas->Add(new Divider(pied), 0, wxEXPAND);
    bas->Add(construire_pied(pied), 0, wxEXPAND | wxLEFT | wxRIGHT, marge);
    pied->SetSizer(bas);

    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(tete, 0, wxEXPAND);
    sizer->Add(construire_actions(this), 0, wxEXPAND | wxLEFT | wxRIGHT, marge);
    sizer->Add(bande_, 0, wxEXPAND | wxLEFT | wxRIGHT, marge);
    sizer->AddSpacer(ecart);
    sizer->Add(liste_, 1, wxEXPAND | wxLEFT | wxRIGHT, marge);
    sizer->AddSpacer(ecart / 2);
    sizer->Add(etat_, 0, wxEXPAND | wxLEFT | wxRIGHT, marge);
    sizer->AddSpacer(ecart / 2);
    sizer->Add(pied, 0, wxEXPAND);
    SetSizer(sizer);
    // The tab order follows creation, and the foot was created before the action buttons, the band
    // and the list. Without this move Tab would reach its buttons ahead of the lines.
    pied->MoveAfterInTabOrder(GetChildren().GetLast()->GetData());

    liste_->aligner_colonnes_sur_bande(bande_->ancres(), bande_->fin());
    liste_->Bind(wxEVT_LIST_ITEM_SELECTED, [this](wxListEvent&) { ligne_choisie(); });
    liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { ligne_double_cliquee(); });
    // This event reaches the dialog before the control that has the focus, which lets the
    // shortcuts work from inside a field.
    Bind(wxEVT_CHAR_HOOK, &PieceDialog::sur_touche, this);
    // The cross of the window takes the same way as the Fermer button. When the user declines to
    // lose his input, fermer returns without ending anything and the window stays.
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { fermer(); });
    // The prices follow the date as soon as it is picked, without waiting for the head to be
    // saved.
    Bind(wxEVT_DATE_CHANGED, [this](wxDateEvent& e) {
        piece_->prix().changer_date(entete_->date());
        e.Skip();
    });
}

// Needs repliable_, and fills stockee_ with the buttons that act on a stored document. These start
// disabled, and hidden for a new one, until suivre_etat shows and enables them.
wxSizer* PieceDialog::construire_titre(wxWindow* parent) {
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* widget, int ecart = ECART) {
        rangee->Add(widget, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ecart));
    };
    titre_ = new StaticText(parent, "", black(14), C::TEXT, wxST_ELLIPSIZE_END);
    titre_->SetLabelText(numero_.empty() ? type_.titre : type_.libelle);
    poser(titre_, 0);
    rangee->Add(repliable_->barre(), 1, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ECART));
    poser(numero_affiche_ = new StaticText(parent, "", font(11), C::TEXT2));
    if (!documents_service::cibles_offertes(db_, type_.code).empty()) {
        stockee_.push_back(new Button(parent, "Transformer", [this] { transformer(); }));
        poser(stockee_.back());
    }
    // payer_ stays null when the type takes no payment or the user may not enter one, hence the
    // null tests wherever it is used.
    if (types_documents::accepte_reglement(db_, type_.code) && rbac().can("reglements", "CREATE")) {
        poser(payer_ = new Button(parent, "Payer", [this] { payer(); }), 12);
        payer_->SetToolTip("Enregistrer ce qui est payé sur cette pièce");
        payer_->Disable();
    }
    // Both show what is stored.
    const auto montrer = [&](const char* aide, const char* icone, std::function<void()> action) {
        stockee_.push_back(new Button(parent, aide,
                                      {.action =
                                           [this, action = std::move(action)] {
                                               // The action reads the database, so what is on the
                                               // screen must get there first: the foot discount is
                                               // applied, a half-typed line stops everything, and a
                                               // changed head is saved. If that save fails, nothing
                                               // opens.
                                               appliquer_pied();
                                               if (!ligne_en_suspens() && (!entete_modifie() || enregistrer_entete())) action();
                                           },
                                       .icone = icone}));
        poser(stockee_.back());
        return static_cast<Button*>(stockee_.back());
    };
    imprimer_ = montrer("Voir la pièce, l'imprimer ou en garder un PDF", "print",
                        [this] { apercu_piece(this, db_, PiecePdf::DOCUMENT, numero_); });
    if (!est_mouvement())
        montrer("Envoyer la pièce par e-mail ou par WhatsApp", "send", [this] { envoyer_document(this, db_, numero_); });
    for (wxWindow* bouton : stockee_) {
        bouton->Disable();
        if (numero_.empty()) bouton->Hide();  // a new document has a longer title
    }
    enregistrer_ = new Button(parent, "Enregistrer l'en-tête", [this] { enregistrer_entete(); });
    enregistrer_->SetToolTip("Enregistre l'en-tête pour pouvoir saisir les lignes : Entrée dans un de ses champs, ou Ctrl+S.");
    // modifient_ gathers the buttons that change the document, so that figer can disable them
    // together.
    modifient_.push_back(enregistrer_);
    poser(enregistrer_);
    repliable_->plier_aussi(enregistrer_);
    entete_->MoveAfterInTabOrder(enregistrer_);  // the lines come after its last field
    rangee->SetMinSize(-1, FromDIP(50));
    return rangee;
}

// Which buttons exist depends on the type: sections where they are accepted, an origin where the
// type has a source, no taxes and no cancelling for a stock movement. Those made by bouton join
// modifient_.
wxSizer* PieceDialog::construire_actions(wxWindow* parent) {
    auto* rangee = new wxWrapSizer(wxHORIZONTAL, wxEXTEND_LAST_ON_EACH_LINE);
    // The same for all: asked once, since the style sheet has to be looked up.
    wxFont police;
    int haut = 0;
    const auto bouton = [&](const char* libelle, Action action) {
        auto* b = new Button(parent, libelle, {.action = std::move(action), .habit = Habit::DISCRET});
        if (!police.IsOk()) police = b->GetFont(), haut = b->GetBestSize().y;
        int largeur = 0, hauteur = 0;
        b->GetTextExtent(b->wxButton::GetLabel(), &largeur, &hauteur, nullptr, nullptr, &police);
        // The text width plus a margin of 18: at normal scale a label of 60 pixels gives a button
        // of 78.
        b->SetMinSize({largeur + FromDIP(18), haut});  // the toolkit's own minimum is wider
        rangee->Add(b, 0, wxALIGN_CENTER_VERTICAL);
        modifient_.push_back(b);
        return b;
    };
    using namespace sections_documents;
    const auto deplacer_vers = [this](Vers vers) {
        organiser([this, vers](const LigneDocument* l) {
            // Without a selected line nothing moves, and 0 stands for its id.
            if (l) deplacer(db_, numero_, l->id, vers);
            return l ? l->id : 0;
        });
    };
    if (acceptees(type_.code)) {
        bouton("+ Section", [this] { ajouter_titre(1); });
        bouton("+ Sous-section", [this] { ajouter_titre(2); });
        bouton("Renommer", [this] { renommer_titre(); });
        // deplacer_vers is local to this method, so the button keeps a copy of it; a reference
        // would dangle as soon as the row is built.
        bouton("Monter", [=] { deplacer_vers(Vers::HAUT); });
        bouton("Descendre", [=] { deplacer_vers(Vers::BAS); });
    }
    bouton("Supprimer la ligne", [this] {
        supprimer_ligne();
    })->SetToolTip("Supprimer la ligne sélectionnée (Suppr dans la liste)");
    if (!est_mouvement())
        bouton("↻ Taxes", [this] { recalculer_taxes(); })
            ->SetToolTip(
                "Recalculer les taxes de toutes les lignes avec la configuration actuelle. À l'ouverture, un document garde les "
                "taxes avec lesquelles il a été enregistré.");
    if (!provenance::type_source(type_.code).empty()) {
        const bool retour = type_.code.starts_with("RETOUR_"), facture = types_documents::est_facture(type_.code);
        bouton(retour ? "Facture…" : "Origine…", [this] { choisir_provenance(); })
            ->SetToolTip(retour    ? "Dire de quelle facture viennent ces lignes"
                         : facture ? "Dire quelle commande ces lignes livrent, ou quel bon elles facturent"
                                   : "Dire quelle commande ces lignes livrent, ou quelle facture les a déjà livrées");
        // bouton has just put this button last in modifient_, so that is the one taken out.
        // Another button made in between would be removed in its place.
        if (!retour) modifient_.pop_back();  // it can still be said once all is paid
    }
    if (!est_mouvement())
        bouton("Annuler la pièce", [this] {
            annuler();
        })->SetToolTip("Rend les marchandises et clôt la pièce, pour un motif qu'elle garde");
    stock_ = new StaticText(parent, "", font(10), C::TEXT2, wxALIGN_RIGHT);
    rangee->Add(stock_, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ECART));
    rangee->SetMinSize(-1, FromDIP(40));
    return rangee;
}

wxSizer* PieceDialog::construire_pied(wxWindow* parent) {
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* widget, int ecart = ECART) {
        rangee->Add(widget, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ecart));
    };
    // wxWidgets lets Escape press the button whose id is wxID_CANCEL, so the key also goes through
    // fermer and its question about unsaved input.
    poser(new Button(parent, "Fermer", {.action = [this] { fermer(); }, .id = wxID_CANCEL}), 0);
    garder_ = new Button(parent, "Enregistrer", [this] { garder(); });
    garder_->SetToolTip("Enregistrer et fermer, pour continuer plus tard");
    poser(garder_);
    // suite_ needs a button from the start, since montrer_la_suite runs only once a document is
    // stored.
    suite_ = valider_ = new Button(parent, "✓  Valider", {.action = [this] { valider(); }, .habit = Habit::PRIMAIRE});
    valider_->SetToolTip("Valider la pièce (Ctrl+Entrée)");
    poser(valider_);
    modifient_.insert(modifient_.end(), {garder_, valider_});
    rangee->AddStretchSpacer();
    poser(totaux_ = new PieceTotaux(parent));
    rangee->SetMinSize(-1, FromDIP(60));
    return rangee;
}

/// An article that is scanned anywhere in the window is the next line.
void PieceDialog::scanner(const std::string& code) {
    // A new document is saved first, so that the line has something to belong to. If that fails,
    // or if the document no longer changes, the scanned code is dropped.
    if (piece_->est_nouveau() ? enregistrer_entete() : modifiable()) bande_->scanner(code);
}

void PieceDialog::sur_touche(wxKeyEvent& e) {
    // A scanner types like a keyboard. Outside a text field rafale_ gathers the keys and gives
    // back a code once it has a whole one; as long as it returns nothing, the key goes on to the
    // tests below.
    if (!dynamic_cast<wxTextEntry*>(FindFocus()))
        if (const std::string lu = rafale_.suivre(e); !lu.empty()) return scanner(lu);
    const int touche = e.GetKeyCode();
    const bool entree = touche == WXK_RETURN || touche == WXK_NUMPAD_ENTER, liste = liste_->IsDescendant(FindFocus());
    // Escape is kept here only while the band has something to give up. Otherwise it passes on at
    // the end and closes the window, so one press clears the line and the next one leaves.
    if (touche == WXK_ESCAPE && motif_.empty() && (bande_->modifie() || bande_->entamee())) {
        liste_->deselectionner();
        return bande_->abandonner();
    }
    if (e.GetModifiers() == wxMOD_CONTROL && touche == 'S')
        enregistrer_entete();
    else if (e.GetModifiers() == wxMOD_CONTROL && entree)
        valider();
    else if (liste && entree)
        ligne_activee();
    else if (liste && touche == WXK_DELETE)
        supprimer_ligne();
    else
        e.Skip();
}

void PieceDialog::dire(const std::string& texte, const wxColour& couleur) {
    etat_->SetForegroundColour(couleur);
    etat_->SetLabelText(texte);
    // The label is cut with an ellipsis when the text is too long, and the tooltip keeps it
    // readable in full.
    etat_->wxWindow::SetToolTip(en_wx(texte));
}

// The document -------------------------------------------------------------------------------------------------

void PieceDialog::charger() {
    // A line of the list shows less than the document: who may only list does not open it.
    const Row lue = est_mouvement() ? regles_documents::lire_entete(db_, numero_) : regles_documents::lire_piece(db_, numero_);
    const std::string auteur = lue.texte("createur_login");
    // The user it belongs to, or one who may change it, gets in without the VIEW right. For the
    // others exiger demands that right for this author.
    if (!regles_documents::est_a_lui(lue) && !rbac().can("entetes_documents", "UPDATE", auteur))
        rbac().exiger("entetes_documents", "VIEW", tr("Vous n'avez pas accès à cette pièce."), auteur);
    // Held before it is read, so that nobody changes it in between.
    std::string tenue;
    // The lock is taken only for a document that can still change. tenue stays empty when the lock
    // was obtained or not needed; otherwise it holds the words for the read-only notice below.
    if (regles_documents::motif_fige(db_, regles_documents::lire_entete(db_, numero_)).empty())
        tenue = verrou_.prendre(db_, Piece::DOCUMENT, numero_, type_.libelle + " " + numero_);
    // ouverte_ keeps the head as it was on opening: inchangee compares it with the stored one when
    // the window closes.
    const Row entete = ouverte_ = regles_documents::lire_entete(db_, numero_);
    statut_ouvert_ = majuscules(entete.texte("statut", statut_ouvert_));
    entete_->montrer(entete);
    // The lines are loaded before suivre_etat, because the text for an empty list depends on
    // whether there are any.
    piece_->relire();
    suivre_etat(entete);
    // It begins as the whole invoice, which would be given back.
    if (type_.code == "AVOIR_FINANCIER" && motif_.empty() && statut_ouvert_ == "BROUILLON" && !piece_->lignes().empty())
        dire(tr("Ne gardez que ce que vous rendez au client : 20 articles vendus 100 de trop, c'est 20 à 100."), C::WARNING_TEXT);
    // A reason already set by suivre_etat wins over the lock: a paid or cancelled document is not
    // described as merely held by a colleague.
    if (tenue.empty() || !motif_.empty()) return;
    figer(tr("Lecture seule : pièce {motif}.", {{"motif", tenue}}));
    if (payer_) payer_->Disable();  // what is due may be changing
}

/// Shows what became of the document: its number, and whether it still changes.
void PieceDialog::suivre_etat(const Row& entete) {
    // Expects a head fresh from the database, after a load, a save, a validation or a payment. It
    // can freeze the window but never lifts a freeze itself: motif_ and the greyed fields stay as
    // figer left them.
    numero_ = entete.texte("numero");
    SetTitle(en_wx(tr("Modification {libelle} — {numero}", {{"libelle", type_.libelle}, {"numero", numero_}})));
    titre_->SetLabelText(type_.libelle);
    numero_affiche_->SetLabelText(tr("N° : {numero}", {{"numero", numero_}}));
    for (wxWindow* bouton : stockee_) {
        bouton->Show();
        bouton->Enable();
    }
    if (payer_) payer_->Enable(reste_a_payer::de(entete) > 0);
    montrer_la_suite(entete);
    // The reason is built in order of weight. What the rules say comes first, with what is left to
    // pay; the rights of the user are asked only if the rules allow a change; the note of a
    // cancelled document replaces whatever was found before.
    std::string motif = regles_documents::motif_fige(db_, entete);
    if (const double reste = reste_a_payer::de(entete); !motif.empty() && reste > 0)
        motif += " " + tr("Reste à payer : {reste}.", {{"reste", affichage::argent(reste)}});
    if (!motif.empty() && type_.code == "FACTURE_VENTE" && regles_documents::a_un_reglement(db_, entete)) {
        motif += " " + tr("F1 dit comment la corriger.");
        aide_ = "avoir";
    }
    // exiger_ecriture throws when the user may not write. Its message becomes the reason of the
    // freeze, so a missing right shows as a read-only document and not as a failure to open.
    if (motif.empty()) try {
            std::ignore = regles_documents::exiger_ecriture(tr("Vous n'avez pas le droit de modifier cette pièce."), entete);
        } catch (const RefusDocument& e) {
            motif = e.what();
        }
    // Takes the last line of the notes: "a", a line break and "b" give "b". With no line break
    // rfind returns npos, and npos + 1 is 0, so the whole note is taken.
    if (const std::string notes(rogner(entete.texte("notes_internes"))); statut_ouvert_ == "ANNULE" && !notes.empty())
        motif = notes.substr(notes.rfind('\n') + 1);  // why, when and by whom
    if (motif.empty() && est_mouvement() && entete.texte("statut") == "VALIDE")
        motif = tr("Mouvement de stock validé : il ne se modifie plus.");
    motif.empty() ? expliquer_le_vide() : figer(motif);
    // Has to come after figer, which has just greyed valider_. The content may be fixed while the
    // status is not yet final: the button is then lit again, provided the user may update the
    // document and motif_non_validable has no objection.
    if (!motif.empty() && !reste_a_payer::est_final(entete.texte("statut")) &&
        rbac().can("entetes_documents", "UPDATE", entete.texte("createur_login")))
        valider_->Enable(!est_mouvement() && regles_documents::motif_non_validable(db_, entete).empty());
    repliable_->maj_resume();
    Layout();
}

/// A document is validated, then paid, then printed: the next of these is in blue.
void PieceDialog::montrer_la_suite(const Row& entete) {
    const bool final = reste_a_payer::est_final(entete.texte("statut"));
    // Relies on suivre_etat having enabled or greyed payer_ just before. Once the document is
    // final, a payment comes next if one is due, and otherwise printing.
    suite_ = !final ? valider_ : payer_ && payer_->IsEnabled() ? payer_ : imprimer_;
    for (Button* bouton : {valider_, payer_, imprimer_})
        if (bouton) habiller(bouton, bouton == suite_ ? Habit::PRIMAIRE : Habit::SECONDAIRE);
    imprimer_->SetBitmap(get_icon("print", 18, suite_ == imprimer_ ? C::WHITE : C::TEXT));
    suite_->SetDefault();
}

/// The head leaves its room to them on a small screen.
void PieceDialog::degager_les_lignes() {
    // The size of the list is right only after the layout, so it is computed before it is
    // measured.
    Layout();
    // At normal scale a list 180 pixels high folds the head, and one of 220 leaves it open.
    if (liste_->GetSize().y < FromDIP(HAUTEUR_CONFORTABLE)) repliable_->replier();
}

/// In the place of the lines, while there are none.
void PieceDialog::expliquer_le_vide() {
    if (!piece_->lignes_a_montrer().empty()) return;
    liste_->set_texte_vide(
        !motif_.empty() ? tr("Cette pièce n'a pas de ligne.")
        : piece_->est_nouveau()
            ? tr("Remplissez l'en-tête, puis Entrée : les articles viennent ensuite.")
            : tr("Tapez la référence d'un article, puis Entrée : la quantité, Entrée encore, et la ligne est écrite."));
}

void PieceDialog::figer(const std::string& motif) {
    // Set before the rest: expliquer_le_vide chooses its text by it, and modifiable refuses from
    // now on.
    motif_ = motif;
    entete_->figer();
    // A line still being typed is dropped, since it could no longer be written.
    bande_->vider();
    bande_->activer(false);
    for (wxWindow* bouton : modifient_) bouton->Disable();
    expliquer_le_vide();
    liste_->SetFocus();
    SetTitle(en_wx(type_.libelle + " — " + numero_));
    dire(motif, C::WARNING_TEXT);
}

/// To ask before anything is written.
bool PieceDialog::modifiable(Verrou verrou) {
    if (!motif_.empty()) return dire(motif_, C::WARNING_TEXT), false;
    // Verrou::SANS treats the lock as held without asking. Otherwise assurer tells whether it
    // still is: REPRIS means it was lost and taken again, so a colleague may have written in the
    // meantime, and AILLEURS means that someone else has it.
    const auto etat = verrou == Verrou::SANS ? VerrouPiece::Etat::TENU : verrou_.assurer();
    // The flag stays up until a reread succeeds, so after a failed one the next action tries again
    // before it writes anything.
    a_relire_ = a_relire_ || etat == VerrouPiece::Etat::REPRIS;
    return etat != VerrouPiece::Etat::AILLEURS && (!a_relire_ || relire_apres_coupure());
}

/// Whether a line stands among the stored ones as it was typed. That of several lots may have become several.
static bool se_trouve(const LigneDocument& saisie, const std::vector<LigneDocument>& lignes,
                      const std::function<bool(std::int64_t id)>& connue) {
    // Quantities are compared to 6 decimals, and prices below to 2, so that the rounding of stored
    // values does not make the same line look different.
    const auto autant = [&](double quantite) { return arrondi(quantite - saisie.quantite, 6) == 0; };
    // Adds up the parts of a line that was split over several lots. If 10 was typed and stored as
    // 4 and 6, neither equals 10 but their sum does.
    double ensemble = 0;
    for (const LigneDocument& l : lignes) {
        const bool la_meme = l.article_code == saisie.article_code && arrondi(l.pu_ht - saisie.pu_ht, 2) == 0 &&
                             (!l.article_code.empty() || l.designation == saisie.designation);
        // A line that was already stored is looked for by its id. A new one has none yet, so the
        // lines known before the cut are passed over and only those that appeared since can be it.
        if (!la_meme || (saisie.id ? l.id != saisie.id : connue(l.id))) continue;
        if (autant(l.quantite)) return true;
        ensemble += l.quantite;
    }
    // Without the test above 0, finding no line at all would pass for a typed quantity of 0.
    return ensemble > 0 && autant(ensemble);
}

/// False when the document is not as it was shown: the user looks before he goes on.
bool PieceDialog::relire_apres_coupure() {
    if (piece_->est_nouveau()) return true;  // its number tells
    // One text for each line, by id, so that two readings can be compared whole. The figures are
    // written with 3 or 2 decimals, which keeps tiny rounding differences from counting as a
    // change.
    const auto contenu = [this] {
        std::map<std::int64_t, std::string> lignes;
        for (const LigneDocument& l : piece_->lignes())
            lignes[l.id] = joindre({std::to_string(l.numero_ligne), l.article_code, l.designation, l.depot_code, l.lot_numero,
                                    nombre_en_texte(l.quantite_base(), 3), nombre_en_texte(l.montant_ht(), 2),
                                    nombre_en_texte(l.montant_taxes(), 2)},
                                   "|");
        return lignes;
    };
    // Noted now, because the band may be emptied below and the closing message depends on it.
    const bool en_suspens = bande_->entamee();
    bool ecrite = false;  // what he was typing
    try {
        // What the screen shows has to be noted before relire replaces it in piece_.
        const auto avant = contenu();
        const double pied = piece_->prix().pied();
        const auto pied_saisi = entete_->pied();
        piece_->relire();
        const auto apres = contenu();
        a_relire_ = false;
        const Row& entete = piece_->entete();
        const bool autre_tiers = entete_enregistre_.contient("tiers_id") && entete["tiers_id"] != entete_enregistre_["tiers_id"];
        const bool autre_statut = entete["statut"] != entete_enregistre_["statut"];
        // Asks the user about values that a colleague stored. A yes means that what is typed here
        // replaces them.
        const auto remplacer = [this](const Row& siennes) {
            return fiche_changee::remplacer(this, db_, ENTETES_DOCUMENTS, siennes, [](const std::string& colonne) {
                return colonne == PIED ? tr("Remise de pied %") : ENTETES_DOCUMENTS.titre(colonne);
            });
        };
        // The outcome becomes the new reference, so that entete_modifie measures against what is
        // stored now and not against the head from before the cut.
        entete_enregistre_ = entete_->accorder(entete, entete_enregistre_, remplacer);
        const double autre_pied = entete.reel(PIED);
        const auto differe = [&](double taux) { return pied_saisi && std::abs(*pied_saisi - taux) > 1e-9; };
        // The typed discount is put back if the stored one did not move, if both are now equal, or
        // if the user decides for his own. With 5 before, 7 typed and 5 still stored, 7 comes back
        // without a question; had a colleague stored 6, the question is asked.
        if (differe(pied) && (autre_pied == pied || !differe(autre_pied) || remplacer({{PIED, autre_pied}})))
            entete_->montrer_pied(*pied_saisi);
        // A change in the other head fields was settled just above, so the action may go on.
        // Another party, another status or other lines need a look first.
        if (!autre_tiers && !autre_statut && apres == avant) return true;
        const LigneDocument saisie = bande_->saisie();
        // The line being edited no longer exists. What was typed is untied from it, so that it is
        // not written to an id that is gone.
        if (saisie.id && !apres.contains(saisie.id)) bande_->detacher();
        // A write can succeed although its answer is lost with the connection. Finding the line
        // among the new ones keeps the user from entering it twice.
        ecrite = se_trouve(saisie, piece_->lignes(), [&](std::int64_t id) { return avant.contains(id); });
        if (autre_statut) {
            entete_->montrer_statut(entete);
            entete_enregistre_.mettre("statut", entete["statut"]);
            suivre_etat(entete);
        }
    } catch (const std::exception&) {
        refus::montrer(this, refus::ENREGISTREMENT);
        return false;
    }
    // What was typed stays in the band only when it was not found in the document, ready to be
    // sent again with Enter.
    if (ecrite || !en_suspens) {
        bande_->vider();
        article_change("");
    }
    rafraichir();
    dire(en_suspens && ecrite ? tr("La connexion est revenue. Votre dernière modification était enregistrée : la voici.")
         : en_suspens         ? tr("La pièce a changé pendant la coupure : la voici. Votre ligne n'est pas encore écrite.")
                              : tr("La pièce a changé pendant la coupure : la voici."),
         C::WARNING_TEXT);
    return false;
}

/// What others made of it: its state, its lines, its totals.
void PieceDialog::montrer_stockee() {
    piece_->relire();
    entete_->montrer_statut(piece_->entete());
    suivre_etat(piece_->entete());
    rafraichir();
}

/// Inside a `catch`, after a change of the document.
void PieceDialog::montrer_refus(refus::Acte acte, std::string_view libelle) {
    bool figee = false;
    try {
        // Throws the current exception again to sort it by type. Outside a catch there is none,
        // and the program would end here.
        throw;
    } catch (const RefusDocument& e) {
        figee = e.genre == RefusDocument::PIECE_FIGEE;
    } catch (const ErreurBase& e) {
        // After a lost connection or an uncertain outcome, nobody knows whether the change was
        // stored. The next call to modifiable therefore rereads the document first.
        a_relire_ = a_relire_ || e.genre == ErreurBase::CONNEXION || e.genre == ErreurBase::INCERTAINE;
    } catch (const std::exception&) {
    }
    refus::montrer(this, acte, libelle);
    if (figee) sans_echec("ui.documents.piece_dialog", [this] { montrer_stockee(); });  // paid or cancelled elsewhere
}

// True tells the caller to stop. A half-typed line is not part of the document, so saving, paying
// or transforming now would leave it out.
bool PieceDialog::ligne_en_suspens() {
    if (!bande_->entamee()) return false;
    dire(tr("La ligne en cours n'est pas encore écrite : Entrée l'ajoute, Échap l'efface."), C::WARNING_TEXT);
    bande_->demander();
    return true;
}

bool PieceDialog::entete_modifie() const {
    // An empty discount becomes -1, which no rate from 0 up can equal, so it counts as unsaved.
    // With 5 stored and 5 typed the difference is 0 and nothing is pending.
    const bool pied_en_suspens = std::abs(entete_->pied().value_or(-1) - piece_->prix().pied()) > 1e-9;
    return motif_.empty() && (pied_en_suspens || !(entete_->valeurs() == entete_enregistre_));
}

// Stores the head and, the first time, gives the document its number, its lock and an open band.
// The result tells the caller whether to go on.
bool PieceDialog::enregistrer_entete() {
    if (!modifiable()) return false;
    const Row valeurs = entete_->valeurs();
    // Only a head that has a party field must have it filled. The head is unfolded before the
    // message, because the field to fill may be hidden.
    if (valeurs.contient("tiers_id") && valeurs.est_null("tiers_id")) {
        repliable_->deplier();
        dire(tr("⚠ Sélectionnez un tiers avant d'enregistrer"), C::RED);
        entete_->demander_tiers();
        return false;
    }
    const bool nouvelle = piece_->est_nouveau();
    try {
        // The write is passed as a function, so that demander_accord can run it with what the user
        // agreed to in accord_. When he does not agree, the save ends without a further message.
        if (!demander_accord(this, accord_, [&] {
                piece_->mettre(valeurs);
                // Only the first save carries the foot discount along; a later change of it
                // arrives through appliquer_pied.
                if (nouvelle) piece_->changer_pied(entete_->pied().value_or(0));
                piece_->enregistrer(accord_);
            }))
            return false;
        numero_ = piece_->numero();
        if (nouvelle) {
            entete_->enregistree();
            entete_->montrer_statut(piece_->entete());  // a draft, where sales on credit are forbidden
            // The lock can't be taken earlier, since before the first save there is no number to
            // hold.
            verrou_.prendre(db_, Piece::DOCUMENT, numero_, type_.libelle + " " + numero_, VerrouPiece::Sinon::SANS_DEMANDER);
            bande_->activer(true);
            degager_les_lignes();
        }
        entete_enregistre_ = entete_->valeurs();
        dire(nouvelle ? tr("✓ En-tête enregistré — {numero}", {{"numero", numero_}}) + bons_a_facturer()
                      : tr("✓ En-tête mis à jour"),
             C::GREEN);
        // Comes after the message: if the stored head turns out to be frozen, the reason takes the
        // place of the success.
        suivre_etat(regles_documents::lire_entete(db_, numero_));
    } catch (const ErreurMetier& e) {
        // A stored document may have been frozen elsewhere since it was opened, and must then be
        // shown again as it is. Other refusals only fill the status line, and the input stays for
        // the user to correct.
        const auto* motif = dynamic_cast<const RefusDocument*>(&e);
        if (!piece_->est_nouveau() && motif && motif->genre == RefusDocument::PIECE_FIGEE)
            montrer_refus(refus::ENREGISTREMENT);
        else
            dire(std::string("✗ ") + e.what(), C::RED);
        return false;
    } catch (const std::exception&) {
        montrer_refus(refus::ENREGISTREMENT);
        return false;
    }
    if (motif_.empty()) bande_->demander();
    return true;
}

/// Who invoices notes need not type them again.
std::string PieceDialog::bons_a_facturer() {
    // The text is joined to the message of the save, hence the full stop it starts with. It is
    // empty when nothing waits or when the search fails, so this hint can't spoil a save that
    // worked.
    if (!types_documents::est_facture(type_.code)) return {};
    const auto sources = sans_echec("ui.documents.piece_dialog", std::vector<provenance::Source>(),
                                    [this] { return provenance::en_attente(db_, piece_->entete()); });
    const auto n = std::ranges::count_if(sources, &provenance::Source::a_facturer);
    return n ? ". " + tr("Livré sans facture : {n} pièce(s). « Origine… » les reprend.", {{"n", n}}) : "";
}

void PieceDialog::proposer_projet(const std::string& code) {
    entete_->montrer_projet(code);
    // The reference follows, so that a project proposed by the caller is not taken for unsaved
    // input when the window closes.
    entete_enregistre_ = entete_->valeurs();
}

void PieceDialog::proposer_facture(const std::string& numero) {
    entete_->prendre_tiers(regles_documents::lire_piece(db_, numero).entier("tiers_id"));
    // Marks the invoice as an accepted origin in the same accord_ that the save and the validation
    // pass on.
    accord_.provenances[numero] = true;
    dire(tr("Entrée, puis ce qui revient de {numero} : l'article et sa quantité.", {{"numero", numero}}), C::TEXT2);
}

bool PieceDialog::inchangee() const {
    // A head that can't be read counts as changed, so ouvrir_piece then answers MODIFIEE and not
    // that nothing happened.
    return sans_echec("ui.documents.piece_dialog", false,
                      [this] { return regles_documents::lire_entete(db_, numero_) == ouverte_; });
}

void PieceDialog::changer_projet() {
    if (piece_->est_nouveau()) return;  // it goes with the head
    try {
        // Written at once, apart from the head, without going through modifiable or
        // enregistrer_entete.
        projets_service::rattacher_document(db_, numero_, entete_->projet());
        dire(entete_->projet().empty() ? tr("✓ Détaché de son projet")
                                       : tr("✓ Rattaché au projet {code}", {{"code", entete_->projet()}}),
             C::GREEN);
    } catch (const std::exception& e) {
        dire(tr("✗ Projet non enregistré : {erreur}", {{"erreur", e.what()}}), C::RED);
        // The link was not made, so the field goes back to the project that the database holds.
        entete_->montrer_projet(
            db_.fetch_scalar("SELECT projet_code FROM entetes_documents WHERE numero = ?", {numero_}).texte());
    }
}

void PieceDialog::depot_change() {
    article_change(bande_->article());
    // The depot of the stored head, kept so that the field can go back to it if the lines can't
    // follow.
    const std::string avant = piece_->entete().texte("depot_code"), nouveau = entete_->depot();
    // Lines without a depot have nothing to move and do not raise the question.
    const auto reste_ailleurs = [&](const LigneDocument& l) { return !l.depot_code.empty() && l.depot_code != nouveau; };
    if (std::ranges::none_of(piece_->lignes(), reste_ailleurs)) return;
    // Nothing on the screen tells later where they went.
    if (messageBox(
            tr("Les lignes déjà écrites ne sont pas dans « {depot} ».\n\nLes y passer aussi ? Sinon, seules les prochaines "
               "prendront ce dépôt.",
               {{"depot", depots::nom(db_, nouveau)}}),
            "Dépôt", wxYES_NO | wxICON_QUESTION, this) != wxYES)
        return dire(tr("Les lignes déjà écrites gardent leur dépôt : les prochaines prendront celui-ci."), C::WARNING_TEXT);
    // If the document can't change, or the move fails, the head returns to its former depot, so
    // that it does not announce a place where the lines are not.
    if (!modifiable() || !changer([&] { piece_->changer_depot(nouveau); })) {
        entete_->choisir_depot(avant);
        return article_change(bande_->article());
    }
    // The reference follows too, otherwise the depot would still count as an unsaved change on
    // closing.
    entete_enregistre_.mettre("depot_code", nouveau);
    dire(tr("✓ Toutes les lignes sont dans « {depot} »", {{"depot", depots::nom(db_, nouveau)}}), C::GREEN);
}

void PieceDialog::annuler() {
    if (!modifiable()) return;
    if (piece_->est_nouveau()) return dire(tr("Rien n'est encore enregistré."), C::TEXT2);
    if (annuler_piece(this, db_, numero_)) montrer_stockee();
}

void PieceDialog::garder() {
    // The foot discount is applied first, because the field may hold a value that has not reached
    // the document yet.
    appliquer_pied();
    if (ligne_en_suspens() || !enregistrer_entete()) return;
    // The message goes to the parent window, since this one closes right after.
    flash_status(GetParent(), entete_->valeurs().texte("statut") == "BROUILLON"
                                  ? tr("Brouillon enregistré : {numero}", {{"numero", numero_}})
                                  : tr("Document enregistré : {numero}", {{"numero", numero_}}));
    terminer(wxID_OK);
}

/// Whether the lines of this document bring goods in.
static bool fait_entrer(DatabaseWorker& db, std::string_view type, std::string_view numero) {
    // The type alone does not decide: piece_suit_le_stock is asked about this very document.
    return effet_stock::du_type(db, type, effet_stock::piece_suit_le_stock(db, numero)).entre();
}

/// Goods that were scanned without a purchase price would come in for nothing, and bring down the cost of the others.
bool PieceDialog::accepter_les_gratuites() {
    if (type_.sens != Sens::ACHAT || !fait_entrer(db_, type_.code, numero_)) return true;
    constexpr std::size_t NOMMEES = 8;
    std::vector<std::string> gratuites;
    for (const LigneDocument& l : piece_->lignes())
        if (!l.article_code.empty() && !l.est_composant() && l.pu_ht == 0) gratuites.push_back("•  " + l.designation);
    if (gratuites.empty()) return true;
    // Of 11 such articles the first 8 are named, followed by an ellipsis; with exactly 8 the list
    // stays whole.
    if (gratuites.size() > NOMMEES) gratuites.resize(NOMMEES), gratuites.push_back("…");
    return messageBox(tr("Ces articles sont achetés à un prix de 0 :") + "\n\n" + joindre(gratuites, "\n") + "\n\n" +
                          tr("Valider quand même ?"),
                      "Prix d'achat à zéro", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
}

/// Goods that an order announced, or of which more is invoiced than a note had brought, came in without their lots: nobody would
/// know when they expire. Those of an article, or all.
bool PieceDialog::nommer_les_lots(std::string_view article_code) {
    if (!fait_entrer(db_, type_.code, numero_)) return true;
    // Holds copies: confirmer may change the lines of piece_, and references into them would not
    // survive that.
    std::vector<LigneDocument> sans_lot;
    for (const LigneDocument& ligne : piece_->lignes())
        if (!ligne.article_code.empty() && ligne.lot_numero.empty() && !ligne.deja_livree &&
            (article_code.empty() || ligne.article_code == article_code) && lots_service::gere_lots(db_, ligne.article_code))
            sans_lot.push_back(ligne);
    // Stops at the first line that is not confirmed, and the validation then goes no further.
    return std::ranges::all_of(sans_lot, [this](const LigneDocument& ligne) { return confirmer(ligne); });
}

/// A return that lowers an unpaid invoice gives no money back, which its party may ask for.
static std::string deduction(DatabaseWorker& db, const Row& piece) {
    // Says nothing unless the document gives money back, comes from an invoice and has nothing
    // left to refund. The invoice is read after the validation, so the amount shown already takes
    // the return into account.
    if (!reste_a_payer::rend_l_argent(piece.texte("type_document")) || piece.est_vide("document_origine_numero") ||
        reste_a_payer::de(piece) > 0)
        return {};
    return sans_echec("ui.documents.piece_dialog", std::string(), [&] {
        const Row facture = regles_documents::lire_entete(db, piece.texte("document_origine_numero"));
        return ". " + tr("Déduit de {facture} : il reste {reste} à payer.",
                         {{"facture", facture["numero"]}, {"reste", affichage::argent(reste_a_payer::de(facture))}});
    });
}

void PieceDialog::valider() {
    // Ctrl+Enter comes here even when the button is grey. A frozen document then takes this
    // branch, where modifiable shows its reason and stops. With the button lit on a frozen
    // document, there is nothing to save and the validation starts directly.
    if (motif_.empty() || !valider_->IsEnabled()) {  // else it no longer changes, and still becomes final
        appliquer_pied();
        if (!modifiable() || ligne_en_suspens()) return;
        if ((piece_->est_nouveau() || entete_modifie()) && !enregistrer_entete()) return;
    }
    // The status is read from the database and not from the screen. The questions about free goods
    // and missing lots make sense only before the document becomes final.
    if (!reste_a_payer::est_final(db_.fetch_scalar("SELECT statut FROM entetes_documents WHERE numero = ?", {numero_}).texte()) &&
        (!accepter_les_gratuites() || !nommer_les_lots()))
        return;
    try {
        Row entete;
        if (!demander_accord(this, accord_,
                             [&] { entete = documents_service::valider(db_, numero_, entete_->mode_paiement(), accord_); }))
            return;
        entete_->montrer_statut(entete);
        entete_enregistre_ = entete_->valeurs();
        suivre_etat(entete);
        // Must follow suivre_etat, which may freeze the document and write its reason in the same
        // status line.
        dire(tr("✓ Document enregistré — {numero}", {{"numero", numero_}}) + deduction(db_, entete), C::SUCCESS_TEXT);
        suite_->SetFocus();
    } catch (const RefusDocument& e) {
        messageBox(e.what(),
                   e.genre == RefusDocument::CREDIT_INTERDIT ? "Vente à crédit interdite"
                   : e.genre == RefusDocument::DROIT_REFUSE  ? "Accès refusé"
                                                             : "Validation impossible",
                   wxOK | wxICON_WARNING, this);
        if (e.genre == RefusDocument::PIECE_FIGEE) sans_echec("ui.documents.piece_dialog", [this] { montrer_stockee(); });
    } catch (const std::exception&) {
        montrer_refus(refus::ENREGISTREMENT);
    }
}

void PieceDialog::payer() {
    appliquer_pied();
    // What is due is what one sees: a colleague may have taken over what still changes.
    if (motif_.empty() && !modifiable()) return;
    if (ligne_en_suspens() || (entete_modifie() && !enregistrer_entete())) return;
    // An empty number means that no payment was entered, and the window stays as it was.
    const std::string reglement = regler_facture(this, db_, numero_);
    if (reglement.empty()) return;
    const Row entete = regles_documents::lire_entete(db_, numero_);
    entete_->montrer_statut(entete);
    entete_enregistre_ = entete_->valeurs();
    suivre_etat(entete);
    const double reste = reste_a_payer::de(entete);
    // A rest above 0 is named: if 40 is still due after the payment, the message says so. With
    // nothing left, the wording depends on whether the money went out or came in.
    dire(reste > 0 ? tr("✓ Règlement {numero} enregistré — restant : {reste}",
                        {{"numero", reglement}, {"reste", affichage::montant(reste)}})
         : reste_a_payer::rend_l_argent(entete.texte("type_document"))
             ? tr("✓ Pièce remboursée — règlement {numero}.", {{"numero", reglement}})
             : tr("✓ Facture entièrement réglée — règlement {numero}.", {{"numero", reglement}}),
         C::SUCCESS_TEXT);
    suite_->SetFocus();
}

// What it turns into -------------------------------------------------------------------------------------------

void PieceDialog::transformer() {
    if (motif_.empty() && !modifiable()) return;
    if (ligne_en_suspens() || (entete_modifie() && !enregistrer_entete())) return;
    // Kept for ouvrir_piece, which opens the new document once this window has closed. Without a
    // result the user stays here.
    creee_ = transformer_piece(this, db_, numero_);
    if (creee_) terminer(wxID_OK);
}

// Closing ------------------------------------------------------------------------------------------------------

void PieceDialog::fermer() {
    if (motif_.empty() && (bande_->entamee() || entete_modifie()) &&
        messageBox("Une saisie n'est pas enregistrée et serait perdue.\n\nFermer quand même ?", "Fermer la pièce",
                   wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
        return;
    // wxID_DELETE tells ouvrir_piece that the document is gone and can't be read any more.
    if (!piece_->est_nouveau() && supprimer_si_vide()) return terminer(wxID_DELETE);
    // A stored document gives wxID_OK even when nothing was touched; ouvrir_piece finds out
    // through inchangee whether it changed.
    terminer(!piece_->est_nouveau() ? wxID_OK : wxID_CANCEL);
}

/// One that was begun and left would stay in the list, for nobody. It does when the server can't be asked, and when a colleague
/// may have gone on with it.
bool PieceDialog::supprimer_si_vide() {
    if (!motif_.empty() || !piece_->lignes_a_montrer().empty()) return false;
    // Without the lock, without the right to delete, or when the question itself fails, the answer
    // is no and the document is kept without asking the user.
    const bool permise = sans_echec("ui.documents.piece_dialog", false, [this] {
        return verrou_.tient() && rbac().can("entetes_documents", "DELETE",
                                             owner_login_of("entetes_documents", regles_documents::lire_entete(db_, numero_)));
    });
    if (!permise) return false;
    const bool facture = types_documents::est_facture(type_.code);
    if (!demander_entre(this, type_.libelle, facture ? "Cette facture est vide." : "Cette pièce est vide.",
                        {.faire = "Supprimer", .laisser = "Garder", .conseil = DeuxVoies::FAIRE}))
        return false;
    try {
        verrou_.liberer();
        documents_service::supprimer(db_, numero_);
        return true;
    } catch (...) {
        // The refusal is shown and the document stays. fermer then goes on to close the window as
        // for any stored one.
        montrer_refus(refus::SUPPRESSION, numero_);
        return false;
    }
}

void PieceDialog::terminer(int issue) {
    // Released before the window goes, so that the document is free for whoever opens it next.
    verrou_.liberer();
    // EndModal is allowed only while the window runs a modal loop.
    if (IsModal())
        EndModal(issue);
    else
        Hide();
}

IssueFiche ouvrir_piece(wxWindow* parent, DatabaseWorker& db, const std::string& type_document, const std::string& numero,
                        const std::string& projet, const std::string& facture) {
    try {
        PieceDialog dialogue(parent, db, type_document, numero);
        if (!projet.empty()) dialogue.proposer_projet(projet);
        if (!facture.empty()) dialogue.proposer_facture(facture);
        const int issue = dialogue.ShowModal();
        // A new document that was deleted on closing never existed for the caller: with an empty
        // numero it falls through to the next line and counts as cancelled.
        if (issue == wxID_DELETE && !numero.empty()) return IssueFiche::SUPPRIMEE;
        if (issue != wxID_OK) return IssueFiche::ANNULEE;
        // The document made by a transformation opens in its own window. How that one ends does
        // not matter here: the answer still concerns the first document.
        if (const auto creee = dialogue.creee()) ouvrir_piece(parent, db, creee->type_document, creee->numero);
        if (numero.empty()) return {IssueFiche::CREEE, {}, dialogue.numero()};
        // The inner comparison reads the head again, so a plain look at a document does not make
        // the caller refresh.
        return {dialogue.inchangee() ? IssueFiche::ANNULEE : IssueFiche::MODIFIEE, {}, numero};
    } catch (const ErreurMetier& e) {
        messageBox(e.what(), "Ouverture impossible", wxOK | wxICON_WARNING, parent);
        return IssueFiche::ANNULEE;
    }
}

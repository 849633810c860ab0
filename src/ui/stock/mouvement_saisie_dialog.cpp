/*
 * Shows a modal form that writes one stock entry, exit or transfer. The constructor builds the
 * fields the genre calls for and leaves the other pointers null, so later code tests prix_, lot_,
 * lot_sorti_ or destination_ rather than the genre. Choosing an article reloads its lot tracking,
 * unit and stock line; changing a depot refreshes the stock line and the lots that can leave.
 * Validation checks the fields in turn, puts its questions, then writes through the service, and
 * the window closes once that has succeeded. The menu commands at the end open the same form, one
 * per genre.
 */
#include "ui/stock/mouvement_saisie_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/produit.h"
#include "modules/modeles.h"
#include "services/articles/recherche_articles.h"
#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "services/stock/depots.h"
#include "ui/documents/montants_affiches.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/stock/choix_lot.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

using mouvements_service::Genre;

namespace {

// The right a depot must grant to be proposed: an entry is judged as a purchase, an exit as a
// sale, and the default branch covers the transfer.
DroitDepot droit(Genre genre) {
    switch (genre) {
        case Genre::ENTREE: return "ACHAT";
        case Genre::SORTIE: return "VENTE";
        default: return "TRANSFERT";
    }
}

const char* acte(Genre genre) {
    switch (genre) {
        case Genre::ENTREE: return a_traduire("Entrer en stock");
        case Genre::SORTIE: return a_traduire("Sortir du stock");
        default: return a_traduire("Transférer");
    }
}

// Champ is named by the caller and the rest is deduced. The field is created as a child of its
// box, so wxWidgets destroys both with the window and the raw pointers kept in the dialog must not
// be deleted.
template <class Champ>
std::pair<FieldBox*, Champ*> encadrer(wxWindow* parent, const char* libelle, bool obligatoire, auto&&... arguments) {
    auto* boite = new FieldBox(parent, libelle, obligatoire);
    auto* champ = new Champ(boite, std::forward<decltype(arguments)>(arguments)...);
    boite->poser(champ);
    return {boite, champ};
}

}  // namespace

// depots_ is loaded in the initializer list because choix_depot reads it while the body builds the
// fields.
MouvementSaisieDialog::MouvementSaisieDialog(wxWindow* parent, DatabaseWorker& db, Genre genre)
    : Dialog(parent, mouvements_service::libelle(genre)),
      db_(db),
      genre_(genre),
      depots_(depots::proposes(db, droit(genre))),
      corps_(new ui::Panel(this)) {
    aide_ = "mouvements";
    SetBackgroundColour(ui::C::SURFACE);
    const bool entree = genre == Genre::ENTREE, transfert = genre == Genre::TRANSFERT;
    auto* pile = new wxBoxSizer(wxVERTICAL);
    // suivre_article uses quantite_, stock_ and depot_, which are created further down, so the
    // callback must not run before the constructor has built them.
    std::tie(boite_article_, article_) =
        encadrer<ChampArticle>(corps_, "Article", true, db, "Code, code-barres ou désignation", [this] { suivre_article(); });
    pile->Add(boite_article_, 0, wxEXPAND);

    auto* ou = new wxBoxSizer(wxHORIZONTAL);
    FieldBox* boite;
    std::tie(boite, date_) = encadrer<ui::DatePicker>(corps_, "Date", false);
    // The day comes from the server's clock, not the workstation's; the first ten characters are
    // the date part of the timestamp.
    date_->mettre(db.maintenant_serveur().substr(0, 10));
    ou->Add(boite, 2);
    // Places 0 and 1 make a transfer start on two different depots as soon as two are proposed.
    depot_ = choix_depot(ou, corps_, transfert ? "Dépôt source" : "Dépôt", 0);
    if (transfert) destination_ = choix_depot(ou, corps_, "Dépôt destination", 1);
    pile->Add(ou, 0, wxEXPAND);

    stock_ = new ui::StaticText(corps_, "", ui::font(10), ui::C::TEXT2);
    stock_->SetMinSize(FromDIP(wxSize(-1, 20)));  // it comes and goes
    quantite_ = new FormField(corps_, "Quantité (unité de stock)", {.obligatoire = true, .a_droite = true});
    if (entree) {
        prix_ = new FormField(corps_, "Prix unitaire HT", {.indice = "vide : coût moyen actuel", .a_droite = true});
        pile->Add(form_row({quantite_, prix_}), 0, wxEXPAND);
    } else {
        pile->Add(quantite_, 0, wxEXPAND);
    }
    // prix_ is null outside an entry, hence the test. A key that is not skipped stops here: when
    // refuser_scan takes the Enter that ends a scan, it can't go on to press the default button.
    for (FormField* champ : {quantite_, prix_})
        if (champ)
            champ->ctrl()->Bind(wxEVT_CHAR_HOOK, [this, champ](wxKeyEvent& e) {
                if (!refuser_scan(*champ, e)) e.Skip();
            });
    // Hidden until suivre_article finds an article that is tracked by lot.
    pile->Add(ligne_lot_ = rangee_lot(corps_), 0, wxEXPAND);
    ligne_lot_->Hide();
    pile->Add(stock_, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    motif_ = new FormField(corps_, "Motif", {.indice = "ce qui s'est passé, en quelques mots"});
    pile->Add(motif_, 0, wxEXPAND);
    corps_->SetSizer(pile);
    corps_->SetMinSize(FromDIP(wxSize(560, -1)));
    // The advice to go through a purchase invoice is given for entries alone, and only where the
    // invoicing module is open.
    const bool achats = entree && !produit::est_caldor() && modules_optionnels::module_ouvert(db, Module::FACTURATION);
    composer(
        new ui::Entete(this, mouvements_service::libelle(genre),
                       achats ? tr("Livré avec une facture ? Entrez-la dans Achats ▸ Facture d'achat : le stock suit.") : ""),
        corps_,
        {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
         new ui::Button(this, acte(genre), {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE})});
    // Run once with no article, so that a lack of depots is announced as soon as the window opens.
    // It needs the article, depot and stock fields, so it stays after them.
    montrer_stock();
    article_->champ()->SetFocus();
}

// An entry names a lot, while an exit or a transfer picks one already in stock. Just one of lot_
// and lot_sorti_ is therefore set, and the other stays null for the life of the window.
wxWindow* MouvementSaisieDialog::rangee_lot(wxWindow* parent) {
    auto* rangee = new ui::Panel(parent);
    if (genre_ != Genre::ENTREE) {
        const auto [boite, choix] = encadrer<ui::Choice>(rangee, "Lot", false, ui::Entrees());
        lot_sorti_ = choix;
        rangee->SetSizer(form_row({boite}));
        return rangee;
    }
    lot_ = new FormField(rangee, "N° de lot", {.obligatoire = true, .indice = "tel qu'imprimé sur l'emballage"});
    const auto [boite, peremption] = encadrer<ui::DatePicker>(rangee, "Date de péremption", false, true);
    peremption_ = peremption;
    peremption_->comprendre_un_mois();
    rangee->SetSizer(form_row({lot_, boite}));
    return rangee;
}

// The entries follow the order of depots_, so a selection is an index into it. With no depot the
// list shows "(aucun)" at index 0, which depot() still turns into an empty code because it checks
// the bounds of depots_ and not those of the list.
ui::Choice* MouvementSaisieDialog::choix_depot(wxSizer* rangee, wxWindow* parent, const char* libelle, std::size_t place) {
    ui::Entrees entrees;
    for (const auto& depot : depots_) entrees.push_back(depot.libelle);
    const auto [boite, choix] = encadrer<ui::Choice>(parent, libelle, true, entrees.empty() ? ui::Entrees{"(aucun)"} : entrees);
    rangee->Add(boite, 3, wxLEFT, FromDIP(10));
    choix->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { montrer_stock(); });
    if (place < depots_.size()) choix->SetSelection(static_cast<int>(place));
    return choix;
}

/// Those that can no longer be sold too: a recall is why they leave.
void MouvementSaisieDialog::lister_lots() {
    // Must be read before lots_ is replaced, since lot_sorti() looks the selection up in lots_.
    const std::string avant = lot_sorti();
    lots_ = suivi_.gere_lots ? lots_service::lots_disponibles(db_, article_->code(), {depot(depot_), true, true})
                             : std::vector<lots_service::Lot>();
    // The first entry is no lot but the automatic choice, so lots_[0] sits at index 1 of the list.
    ui::Entrees entrees{a_traduire("Celui qui périme le plus tôt")};
    int choisi = 0;
    for (const auto& lot : lots_) {
        std::string entree = lot.lot_numero + " — " + affichage::quantite(lot.quantite);
        if (!lot.date_peremption.empty()) entree += " " + tr("(péremption {date})", {{"date", fmt_date(lot.date_peremption)}});
        if (lot.statut != "ACTIF") entree += " — " + (lot.statut == "BLOQUE" ? tr("bloqué") : tr("retiré"));
        // The size before the push is the index this entry will get: 1 for the first lot. If the
        // former lot is not in the new depot, choisi stays 0 and the choice falls back to the
        // automatic one.
        if (lot.lot_numero == avant) choisi = static_cast<int>(entrees.size());
        entrees.push_back(entree);
    }
    lot_sorti_->remplir(entrees);
    lot_sorti_->SetSelection(choisi);
}

// Undoes the shift made by the automatic entry: selection 2 gives lots_[1], selection 0 gives -1
// and so an empty number. An entry has no such list and gets an empty number too.
std::string MouvementSaisieDialog::lot_sorti() const {
    const int i = lot_sorti_ ? lot_sorti_->GetSelection() - 1 : -1;
    return i >= 0 && i < std::ssize(lots_) ? lots_[static_cast<std::size_t>(i)].lot_numero : "";
}

// Empty when the field doesn't exist, when nothing is selected or when no depot is proposed.
std::string MouvementSaisieDialog::depot(const ui::Choice* choix) const {
    const int i = choix ? choix->GetSelection() : -1;
    return i >= 0 && i < std::ssize(depots_) ? depots_[static_cast<std::size_t>(i)].valeur.texte() : "";
}

void MouvementSaisieDialog::suivre_article() {
    // The question about a missing cost is put once per article, so a new article makes it due
    // again.
    sans_cout_dit_ = false;
    boite_article_->clear_error();
    // Set before montrer_stock, whose list of lots depends on gere_lots. If the lookup fails,
    // default tracking replaces that of the former article.
    suivi_ = sans_echec("ui.stock.mouvement_saisie", lots_service::SuiviArticle(),
                        [&] { return lots_service::infos_article(db_, article_->code()); });
    // The window is resized only when the row appears or disappears, not at each choice of an
    // article.
    if (ligne_lot_ && ligne_lot_->IsShown() != suivi_.gere_lots) {
        ligne_lot_->Show(suivi_.gere_lots);
        Fit();
    }
    // Replaces the date in the field, even a typed one, because it belonged to the former article.
    if (peremption_) peremption_->mettre(lots_service::date_peremption_proposee(db_, article_->code()));
    nommer_l_unite();
    montrer_stock();
    // When the choice designates a package, the quantity becomes its contents: a carton of 12
    // fills in 12 stock units.
    if (article_->colis().id) quantite_->mettre(affichage::quantite(article_->colis().contenu));
    // A cleared article has its labels and stock line refreshed above, but the keyboard is left
    // where it is.
    if (article_->code().empty()) return;
    quantite_->ctrl()->SetFocus();
    // Selected so that the first digit typed replaces the number already there.
    quantite_->ctrl()->SelectAll();
}

/// Two rolls are no two metres.
void MouvementSaisieDialog::nommer_l_unite() {
    // An article that is unknown or can't be read leaves the general label and no note.
    const auto article = sans_echec("ui.stock.mouvement_saisie", std::optional<recherche_articles::Article>(),
                                    [&] { return recherche_articles::lire(db_, article_->code()); });
    const bool nommee = article && !article->unite.empty();
    quantite_->set_label(nommee ? tr("Quantité ({unite})", {{"unite", article->unite}}) : tr("Quantité (unité de stock)"));
    // With a factor of 50 the note reads like "1 rouleau = 50 m". The empty string in the other
    // case removes the note of the former article.
    quantite_->set_note(nommee && article->coefficient_conversion != 1
                            ? tr("1 {achat} = {n} {vente}", {{"achat", article->unite_achat},
                                                             {"n", affichage::quantite(article->coefficient_conversion, 6)},
                                                             {"vente", article->unite}})
                            : "");
}

void MouvementSaisieDialog::montrer_stock() {
    // Comes first because the lots depend on both the article and the depot, the two things whose
    // change leads here.
    if (lot_sorti_) lister_lots();
    std::string texte;
    // Cleared only when real figures are shown, so the two refusals get the warning colour.
    // Without an article the text is empty and the colour doesn't show.
    bool manque = true;
    if (depots_.empty()) {
        texte = tr("Aucun dépôt ne vous autorise à saisir ce mouvement.");
    } else if (genre_ == Genre::TRANSFERT && depots_.size() < 2) {
        texte = tr("Un transfert demande au moins deux dépôts.");
    } else if (!article_->code().empty()) {
        manque = false;
        const auto etat = mouvements_service::etat_stock(db_, article_->code(), depot(depot_));
        // A user without the right to see costs gets a dash in place of the average cost; the
        // quantity stays visible.
        texte = tr("En stock dans ce dépôt : {quantite}   ·   Coût moyen (CMUP) : {cout}",
                   {{"quantite", affichage::quantite(etat.quantite)},
                    {"cout", peut_voir_couts() ? affichage::montant(etat.prix_moyen) : "—"}});
        if (const auto& colis = article_->colis(); colis.id)
            texte = tr("{colis} : {n} unités de stock", {{"colis", colis.libelle}, {"n", affichage::quantite(colis.contenu)}}) +
                    "   ·   " + texte;
    }
    stock_->SetForegroundColour(manque ? ui::C::WARNING_TEXT : ui::C::TEXT2);
    stock_->SetLabelText(texte);
}

// Ordinary keys are passed to scan_ and never held back. On Enter, a code that scan_ recognises
// and that matches an article is wiped from the field and refused; otherwise false lets the key do
// its usual work. A failed lookup counts as no match.
bool MouvementSaisieDialog::refuser_scan(FormField& champ, const wxKeyEvent& touche) {
    auto* texte = dynamic_cast<wxTextCtrl*>(champ.ctrl());
    if (!texte) return false;
    if (touche.GetKeyCode() != WXK_RETURN && touche.GetKeyCode() != WXK_NUMPAD_ENTER) {
        scan_.frapper(*texte, touche);
        return false;
    }
    const std::string code = scan_.lu(*texte, touche);
    const auto article = [&] { return recherche_articles::chercher_article(db_, code).has_value(); };
    // The empty test comes first, so that an Enter after normal typing costs no query.
    if (code.empty() || !sans_echec("ui.stock.mouvement_saisie_dialog", false, article)) return false;
    scan_.effacer(*texte);
    champ.set_error(tr("Un article vient d'être scanné ici : ce n'est pas un nombre."));
    return true;
}

std::vector<std::string> MouvementSaisieDialog::ecrire(double quantite) {
    const mouvements_service::Precisions precisions = {
        .jour = date_->valeur(), .motif = motif_->valeur(), .operateur_code = rbac().user().texte("employe_code")};
    // The & applies to article alone; source is a string of its own.
    const std::string &article = article_->code(), source = depot(depot_);
    switch (genre_) {
        case Genre::ENTREE: {
            mouvements_service::Entree entree = {.article_code = article, .depot_code = source, .quantite = quantite};
            // An empty price leaves prix_unitaire unset, which is not the same as a price of zero.
            // valider has already refused a text that can't be read.
            if (const std::string prix = prix_->valeur(); !prix.empty()) entree.prix_unitaire = affichage::lire_montant(prix);
            if (suivi_.gere_lots) {
                // The number and date written are those accorder_lot returns, not the raw contents
                // of the fields.
                const auto lot = accorder_lot(this, db_, article, {lot_->valeur(), peremption_->valeur()});
                entree.lot_numero = lot.numero;
                entree.date_peremption = lot.peremption;
            }
            return mouvements_service::creer_entree(db_, entree, precisions);
        }
        case Genre::SORTIE:
            return mouvements_service::creer_sortie(
                db_, {.article_code = article, .depot_code = source, .quantite = quantite, .lot_numero = lot_sorti()},
                precisions);
        // These values go by position: article, source, destination, quantity, lot. An empty lot
        // stands for the automatic choice at the top of the list.
        default:
            return mouvements_service::creer_transfert(db_, {article, source, depot(destination_), quantite, lot_sorti()},
                                                       precisions);
    }
}

/// Goods that come in for nothing make each sale of them all margin.
bool MouvementSaisieDialog::attend_son_cout() {
    // An exit or a transfer has no price field, a typed price answers the question already, and a
    // user who may not see costs is not asked about them.
    if (!prix_ || !prix_->valeur().empty() || !peut_voir_couts()) return false;
    const std::string& article = article_->code();
    const double fiche = db_.fetch_scalar("SELECT prix_achat_ht FROM articles WHERE code = ?", {article}).reel();
    // Both sources must be lacking: a sheet price of 0 with an average cost of 4.5 raises no
    // question.
    return fiche <= 0 && mouvements_service::etat_stock(db_, article, depot(depot_)).prix_moyen <= 0;
}

// Each check that fails returns at once, with a message or the focus on the field at fault, so one
// problem is told at a time and nothing has been written yet.
void MouvementSaisieDialog::valider() {
    const auto dire = [this](std::string_view message, std::string_view titre, long icone) {
        ui::messageBox(message, titre, wxOK | icone, this);
    };
    // The casts give the list a single element type; the fields this genre lacks are null and
    // skipped.
    for (FieldBox* champ :
         {boite_article_, static_cast<FieldBox*>(quantite_), static_cast<FieldBox*>(prix_), static_cast<FieldBox*>(lot_)})
        if (champ) champ->clear_error();
    if (!rbac().can(MOUVEMENTS_STOCK.table, "CREATE"))
        return dire("Vous n'avez pas le droit de saisir un mouvement de stock.", "Accès refusé", wxICON_WARNING);
    if (article_->code().empty()) {
        boite_article_->set_error(tr("Choisissez un article."));
        return article_->champ()->SetFocus();
    }
    // Zero and negative numbers are refused: the direction comes from the genre, never from the
    // sign.
    const auto quantite = lire_saisie(quantite_->valeur());
    if (!quantite || *quantite <= 0) {
        quantite_->set_error(tr("Quantité invalide."));
        return quantite_->ctrl()->SetFocus();
    }
    if (prix_ && !prix_->valeur().empty() && !affichage::lire_montant(prix_->valeur())) {
        prix_->set_error(tr("Prix invalide."));
        return prix_->ctrl()->SetFocus();
    }
    // Trimmed first, so a number made of spaces counts as missing. An untracked article has this
    // row hidden and must not be stopped by it.
    if (lot_ && suivi_.gere_lots && rogner(lot_->valeur()).empty()) {
        lot_->set_error(tr("Saisissez le numéro de lot."));
        return lot_->ctrl()->SetFocus();
    }
    // The flag is raised before returning, so a second click saves without a price. A failure of
    // the check itself reads as false and doesn't block the entry. prix_ can't be null inside, as
    // attend_son_cout returns false without it.
    if (!sans_cout_dit_ && sans_echec("ui.stock.mouvement_saisie", false, [this] { return attend_son_cout(); })) {
        sans_cout_dit_ = true;
        prix_->set_question(tr("Combien vous a-t-il coûté ? Vos marges en dépendent. Sinon, enregistrez encore."));
        return prix_->ctrl()->SetFocus();
    }
    // No is the default button, so a hasty Enter goes back to the quantity instead of confirming
    // it.
    if (lots_service::quantite_etonnante(*quantite) &&
        ui::messageBox(lots_service::question_quantite(*quantite), "Quantité inhabituelle",
                       wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
        return quantite_->ctrl()->SetFocus();
    // Either handler returns without EndModal, which keeps the window and its input for another
    // try. A refusal by the business rules is shown as a warning with its own words, other
    // failures as errors.
    try {
        numeros_ = ecrire(*quantite);
    } catch (const ErreurMetier& e) {
        return dire(e.what(), "Mouvement refusé", wxICON_WARNING);
    } catch (const std::exception& e) {
        return dire(tr("Mouvement impossible :\n{exc}", {{"exc", e.what()}}), "Erreur", wxICON_ERROR);
    }
    // Read back from the movements just written, since with the automatic choice the user doesn't
    // yet know which lots to take from the shelf.
    if (genre_ != Genre::ENTREE && suivi_.gere_lots)
        dire(tr("Lots sortis du dépôt :") + "\n\n" + lots_service::liste(mouvements_service::lots_sortis(db_, numeros_)),
             mouvements_service::libelle(genre_), wxICON_INFORMATION);
    EndModal(wxID_OK);
}

// From the menus ---------------------------------------------------------------------------------------------------------

namespace {

// With the genre as a template argument, the lambda has nothing to capture.
template <Genre GENRE>
commandes_fenetre::Commande saisir(std::string_view id) {
    // The launch returns true only after a movement was saved; a cancelled window returns false.
    return {.id = id,
            .lancer = [](FenetrePrincipale& f) { return MouvementSaisieDialog(&f, *f.db(), GENRE).ShowModal() == wxID_OK; },
            .recharge = {"mouvements", "journal_stock", "stock", "lots"},
            .fait = a_traduire("Mouvement de stock enregistré.")};
}

// Built during static initialisation, before any window exists, so they hold functions and
// literals and take the main window only at launch.
const commandes_fenetre::Lancement COMMANDES[] = {saisir<Genre::ENTREE>("mvt_entree"), saisir<Genre::SORTIE>("mvt_sortie"),
                                                  saisir<Genre::TRANSFERT>("mvt_transfert")};

}  // namespace

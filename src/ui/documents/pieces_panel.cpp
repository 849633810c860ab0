/*
 * Lists the documents of one type, with tabs, filters and the acts that can be done on the
 * selected one. `decrire` turns the type into the definition that the base panel works from; tabs
 * and filter fields then feed `filtrer`, which narrows each search. Acts open their own windows by
 * document number, and the list is read again when they report a change. Tab counts and the
 * balance of the chosen party are read apart from the list, through functions that are given their
 * own database handle.
 */
#include "ui/documents/pieces_panel.h"

#include "base/dates.h"
#include "base/textes.h"
#include "modules/dettes.h"
#include "modules/modeles.h"
#include "modules/paie_model.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "services/documents/documents_service.h"
#include "services/documents/regles_documents.h"
#include "services/droits/fiches.h"
#include "services/droits/rbac.h"
#include "ui/documents/montants_affiches.h"
#include "ui/documents/piece_dialog.h"
#include "ui/impression/apercu_pieces.h"
#include "ui/outils/menus.h"
#include "ui/outils/print_columns_dialog.h"
#include "ui/reglements/envoi_dialog.h"
#include "ui/reglements/regler_facture_dialog.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>

namespace {

/// Beyond it, each reading would count for long.
constexpr std::int64_t COMPTES_AU_PLUS = 20'000;

// `decrire` reads the entry it finds here directly, so a type shown by this panel must have one.
constexpr std::pair<std::string_view, const char*> NOUVEAUX[] = {
    {"FACTURE_VENTE", "Nouvelle facture"},
    {"FACTURE_ACHAT", "Nouvelle facture"},
    {"DEVIS_PROFORMA", "Nouveau devis"},
    {"BON_LIVRAISON_CLI", "Nouveau bon"},
    {"BON_RECEPTION", "Nouveau bon"},
    {"BON_COMMANDE_CLI", "Nouveau bon¦commande"},
    {"BON_COMMANDE_FOU", "Nouveau bon¦commande"},
    {"RETOUR_VENTE", "Nouveau retour"},
    {"RETOUR_ACHAT", "Nouveau retour"},
    {"AVOIR_FINANCIER", "Nouvel avoir"},
};

// Cancelled wins over invoiced. An invalid colour leaves the list its default.
wxColour couleur(const Row& piece) {
    return piece.texte("statut") == "ANNULE" ? ui::C::TEXT2 : piece.vrai("deja_facture") ? ui::C::SUCCESS_TEXT : wxColour();
}
/// Paid, or late: what waits for its day stays black.
wxColour couleur_reglement(const Row& piece) {
    // A document that doesn't count for payment falls back on the colours of its status.
    if (!reste_a_payer::compte(piece)) return couleur(piece);
    if (piece.reel("total_ttc") == 0) return wxColour();  // begun: nothing was paid yet
    // Tested before the date, so that a document settled in full is not shown as late.
    if (reste_a_payer::de(piece) == 0) return ui::C::SUCCESS_TEXT;
    // Without a due date the document's own date serves. The comparison is strict: what is due
    // today is not late yet. With 400 left of 1000, it is red if due yesterday and in the warning
    // colour if due tomorrow.
    if (piece.texte(piece.est_vide("date_echeance") ? "date_document" : "date_echeance") < aujourdhui())
        return ui::C::DANGER_TEXT;
    return piece.reel("montant_regle") > 0 ? ui::C::WARNING_TEXT : wxColour();
}

ListeDef decrire(DatabaseWorker& db, const std::string& type) {
    const char* titre = types_documents::nom_liste(type);
    // Decides both the two payment columns and the choice of colour function, which belong
    // together.
    const bool reglee = types_documents::accepte_reglement(db, type);
    std::vector<ColonneListe> colonnes = {{"N°", "numero", 150},
                                          {"Date", "date_document", 100, cellule::date},
                                          {types_documents::est_vente(type) ? "Client" : "Fournisseur", "tiers_nom", 240},
                                          {"Référence", "reference_externe", 120},
                                          {"Objet", "objet", 180},
                                          {"TTC", "total_ttc", 120, cellule::francs}};
    if (reglee)
        colonnes.insert(colonnes.end(),
                        {{"Réglé", "montant_regle", 120, cellule::francs}, {"Solde", "montant_restant", 120, cellule::francs}});
    colonnes.push_back({"Statut", "statut", 110, cellule::statut_piece});
    return {
        .modele = ENTETES_DOCUMENTS,
        .titre = titre,
        .fiche = [type](wxWindow* parent, DatabaseWorker& db, const Value& cle, const Parcours&) -> IssueFiche {
            // A null key asks for a new document. Otherwise the number is read again by id, since
            // the row may have been deleted after the list was loaded.
            if (cle.est_null()) return ouvrir_piece(parent, db, type, "");
            const Value numero = db.fetch_scalar("SELECT numero FROM entetes_documents WHERE id = ?", {cle});
            if (!numero.est_vide()) return ouvrir_piece(parent, db, type, numero.texte());
            ui::messageBox("Cet enregistrement n'existe plus : il a été supprimé entre-temps.", "Ouverture impossible",
                           wxOK | wxICON_WARNING, parent);
            // Tells the caller that the document is gone, as opposed to a window that was merely
            // closed.
            return IssueFiche::SUPPRIMEE;
        },
        .colonnes = std::move(colonnes),
        .indice = "N°, tiers, référence, montant…",
        .nouveau = std::ranges::find(NOUVEAUX, type, [](const auto& n) { return n.first; })->second,
        .help_id = types_documents::aide(type),
        .titre_impression = titre,
        .fichier = minuscules(type),
        .list_id = "documents_" + type,
        .masquees_defaut = {"Référence", "Objet"},
        .couleur = reglee ? couleur_reglement : couleur,
        .perimetre = filtres_documents::perimetre(type),
    };
}

}  // namespace

// The base is built before the members, so it is given the parameter and not `type_`. The tabs are
// ready before `construire()`, because `filtrer` indexes them.
PiecesPanel::PiecesPanel(wxWindow* parent, DatabaseWorker& db, const std::string& type_document)
    : BaseCrudPanel(parent, db, decrire(db, type_document)),
      type_(type_document),
      onglets_(filtres_documents::onglets(db, type_document)) {
    construire();
    // With a single tab no bar is made and `barre_` stays null, which `compter_onglets` tests.
    if (onglets_.size() > 1) {
        std::vector<std::string> libelles;
        for (const auto& onglet : onglets_) libelles.emplace_back(onglet.libelle);
        barre_ = new ui::TabBar(this, libelles);
        barre_->on_change([this](int i) {
            onglet_ = i;
            rechercher();
        });
        GetSizer()->Insert(0, barre_, 0, wxEXPAND);
        compter_onglets();
    }
    liste_->Bind(wxEVT_LIST_ITEM_RIGHT_CLICK, [this](wxListEvent&) { montrer_menu(); });
    // The menu key and Shift+F10 open the same menu as a right click. Other keys must be skipped
    // on, or the list and the fields would not get them.
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        const int touche = e.GetKeyCode();
        if (touche == WXK_WINDOWS_MENU || (touche == WXK_F10 && e.ShiftDown()))
            montrer_menu();
        else
            e.Skip();
    });
}

// What changed the list may have moved a document from one tab to another, so the counts are asked
// for again.
void PiecesPanel::recharger() {
    BaseCrudPanel::recharger();
    compter_onglets();
}

/// Under the filters in force.
void PiecesPanel::compter_onglets() {
    if (!barre_) return;
    std::vector<modeles::Recherche> recherches;
    // `filtrer` reads `onglet_`, so the member itself goes through the tabs to get one search for
    // each. It has to be put back before anything else uses it.
    const int active = onglet_;
    for (onglet_ = 0; onglet_ < std::ssize(onglets_); ++onglet_) recherches.push_back(recherche());
    onglet_ = active;
    // This search leaves the filters out and looks for a single document past the limit. With
    // 20,000 documents it finds none and the tabs are counted; with 20,001 it finds one and they
    // are not.
    modeles::Recherche perimetre = filtres_documents::perimetre(type_);
    perimetre.tri = "statut";  // as an index has them: nothing is sorted
    comptes_.demander(
        db_,
        [recherches = std::move(recherches), perimetre = std::move(perimetre)](DatabaseWorker& db) {
            // Stays empty when there are too many documents. The function works on its own copies
            // of the searches and touches no member of the panel.
            std::vector<std::int64_t> nombres;
            if (modeles::search(db, ENTETES_DOCUMENTS, perimetre, {1, COMPTES_AU_PLUS}).empty())  // there are no more
                for (const auto& une : recherches) nombres.push_back(modeles::count_search(db, ENTETES_DOCUMENTS, une));
            return nombres;
        },
        [this](const std::vector<std::int64_t>& nombres) {
            // The loop runs over the results and not over the tabs, so an empty answer leaves the
            // labels as they are.
            for (std::size_t i = 0; i < nombres.size(); ++i)
                barre_->set_libelle(static_cast<int>(i),
                                    tr(onglets_[i].libelle) + " (" + affichage::entier(static_cast<double>(nombres[i])) + ")");
        });
}

// Buttons that need a document are gathered in `sur_une_piece_`, which `set_sel` enables and
// disables together.
void PiecesPanel::garnir_barre(PageToolBar& barre) {
    const auto sur_la_piece = [&](const char* libelle, const char* aide, auto action, const char* icone = "") {
        auto* bouton = barre.add_button(libelle, [this, action] { (this->*action)(); }, ui::Habit::SECONDAIRE, icone);
        if (*aide) bouton->SetToolTip(aide);
        sur_une_piece_.push_back(bouton);
    };
    sur_la_piece("Aperçu", "Voir la pièce, l'imprimer ou en garder un PDF", &PiecesPanel::apercu, "pdf");
    // `regler_` stays null for types that take no payment; `bilan` and `montrer_menu` also rely on
    // that to know whether payments apply.
    if (types_documents::accepte_reglement(db_, type_)) {
        sur_la_piece("Régler", "Enregistrer ce qui est payé sur cette pièce", &PiecesPanel::regler);
        regler_ = sur_une_piece_.back();
    }
    sur_la_piece("Envoyer", "Envoyer le document sélectionné par e-mail ou par WhatsApp", &PiecesPanel::envoyer, "send");
    if (!documents_service::cibles_offertes(db_, type_).empty())
        sur_la_piece("Transformer", "En faire une facture ou un bon", &PiecesPanel::transformer);
}

void PiecesPanel::garnir_filtres(PageToolBar& barre) {
    const auto chercher = [this] { rechercher(); };
    const bool vente = types_documents::est_vente(type_);
    tiers_choisi_ = barre.add_searchable_combo({}, chercher, vente ? "Tous les clients" : "Tous les fournisseurs", 230);
    // There may be thousands, which the list does not wait for.
    tiers_choisi_->champ()->Bind(wxEVT_SET_FOCUS, [this, vente](wxFocusEvent& e) {
        // Read when the field first gets the keyboard, and again at the next focus as long as the
        // result was empty. Names go in the order of `tiers_`, because `filtrer` uses the chosen
        // place to find the id.
        if (tiers_.empty()) {
            tiers_ = modeles::choix_parmi(db_, vente ? CLIENTS : FOURNISSEURS, {}, "id");
            ui::Entrees noms;
            for (const auto& [id, nom] : tiers_) noms.push_back(nom);
            tiers_choisi_->set_items(std::move(noms));
        }
        // Without it the text field would not handle its own focus.
        e.Skip();
    });
    periode_ = barre.add_choice(filtres_documents::periodes(), chercher, 150);
    // Purchases have no salesperson filter: `commercial_` stays null, which its users test.
    if (!vente) return;
    commerciaux_ = paie_model::choix_employes(db_);
    if (commerciaux_.empty()) return;
    // The first entry stands for all, so places are shifted by one: selection 3 is
    // `commerciaux_[2]`.
    ui::Entrees noms = {"Tous commerciaux"};
    for (const auto& [code, nom] : commerciaux_) noms.push_back(nom);
    commercial_ = barre.add_choice(noms, chercher, 170);
}

void PiecesPanel::filtrer(modeles::Recherche& recherche) {
    // The selected place is cast to `Periode`, so the texts of `periodes()` must keep the order of
    // that enumeration.
    filtres_documents::Filtre filtre{.onglet = onglets_[static_cast<std::size_t>(onglet_)].condition,
                                     .periode = static_cast<filtres_documents::Periode>(periode_->GetSelection())};
    if (const int i = tiers_choisi_->choisie(); i >= 0) filtre.tiers_id = tiers_[static_cast<std::size_t>(i)].valeur.entier();
    if (commercial_ && commercial_->GetSelection() > 0)
        filtre.commercial_code = commerciaux_[static_cast<std::size_t>(commercial_->GetSelection() - 1)].valeur.texte();
    filtres_documents::filtrer(recherche, filtre);
}

// Cleared at once, so that the balance of a previous party never stands beside the new results.
// Nothing is computed without a chosen party, for a type without payments, or without the right to
// list documents.
std::function<BaseCrudPanel::Bilan(DatabaseWorker&)> PiecesPanel::bilan(const modeles::Recherche& recherche) {
    du_.clear();
    const int i = tiers_choisi_->choisie();
    if (i < 0 || !regler_ || !rbac().can(ENTETES_DOCUMENTS.table, "LIST")) return {};
    const auto type = types_documents::est_vente(type_) ? tiers_model::CLIENT : tiers_model::FOURNISSEUR;
    // Party and search are captured by value, so a later change of the filters doesn't alter a
    // running computation. `du_` is written by the second function of the result and not during
    // the reading.
    return [=, this, &modele = def().modele, tiers = tiers_[static_cast<std::size_t>(i)].valeur](DatabaseWorker& db) {
        const dettes::Du du = dettes::de(db, type, tiers);
        std::string texte = dettes::en_clair(type, du).phrase;
        if (du.credit > 0 && du.montant > 0) texte += " · " + dettes::deja_deduits(du);
        return Bilan{fiches::compter(db, modele, recherche), [=, this] { du_ = texte; }};
    };
}

// An empty text when there is no balance to add. Otherwise the count and the balance are joined,
// as in "12 résultat(s) — …".
std::string PiecesPanel::libelle_total(std::int64_t total) {
    return du_.empty() ? "" : tr("{n} résultat(s)", {{"n", affichage::entier(double(total))}}) + " — " + du_;
}

std::string PiecesPanel::filters_summary() const {
    std::vector<std::string> criteres;
    // The first tab is not mentioned as a criterion, nor is the first entry of the period and
    // salesperson lists.
    if (onglet_) criteres.push_back(tr(onglets_[static_cast<std::size_t>(onglet_)].libelle));
    if (tiers_choisi_->choisie() >= 0) criteres.push_back(tiers_choisi_->valeur());
    if (periode_->GetSelection() > 0) criteres.push_back(tr(periode_->valeur()));
    if (commercial_ && commercial_->GetSelection() > 0) criteres.push_back(commercial_->valeur());
    if (const std::string texte = BaseCrudPanel::filters_summary(); !texte.empty()) criteres.push_back(texte);
    return joindre(criteres, " · ");
}

/// His own documents open to their author, whatever he may do with the others.
bool PiecesPanel::peut_ouvrir(const Row& piece) const {
    return BaseCrudPanel::peut_ouvrir(piece) || regles_documents::est_a_lui(piece);
}

void PiecesPanel::set_sel(const Row* piece) {
    BaseCrudPanel::set_sel(piece);
    // `regler_` is in this list too, so its own stricter test has to come after the loop, which
    // would otherwise enable it for a document already settled.
    for (ui::Button* bouton : sur_une_piece_) bouton->Enable(piece != nullptr);
    if (regler_) regler_->Enable(piece && se_regle(*piece));
}

bool PiecesPanel::se_regle(const Row& piece) const {
    return reste_a_payer::de(piece) > 0 && rbac().can("reglements", "CREATE");
}

// Empty without a selection. The acts below test it, since they can be reached from buttons and
// keys as well as from the menu.
std::string PiecesPanel::numero() const {
    const Row* piece = choisie();
    return piece ? piece->texte("numero") : std::string();
}

// Acts ---------------------------------------------------------------------------------------------------------

void PiecesPanel::on_delete() {
    if (!numero().empty() && supprimer_piece(this, db_, numero())) recharger(), flash("Supprimé.", false);
}

void PiecesPanel::on_export() {
    constexpr auto TEXTE = Donnee::TEXTE, MONTANT = Donnee::MONTANT;
    std::vector<ColonneTableau> colonnes = {{"numero", a_traduire("N°"), TEXTE},
                                            {"date_document", a_traduire("Date"), Donnee::DATE},
                                            {"tiers_nom", a_traduire("Tiers"), TEXTE},
                                            {"reference_externe", a_traduire("Référence"), TEXTE},
                                            {"objet", a_traduire("Objet"), TEXTE},
                                            {"total_net_ht", a_traduire("HT"), MONTANT},
                                            {"total_ttc", a_traduire("TTC"), MONTANT},
                                            {"montant_regle", a_traduire("Réglé"), MONTANT},
                                            {"montant_restant", a_traduire("Solde"), MONTANT},
                                            {"statut", a_traduire("Statut"), TEXTE}};
    if (types_documents::est_vente(type_)) colonnes.emplace_back("commercial_code", a_traduire("Commercial¦vendeur"), TEXTE);
    PrintColumnsDialog choix(this, colonnes, "Export Excel — Colonnes à exporter", "Générer Excel");
    if (choix.ShowModal() != wxID_OK) return;
    const auto choisies = choix.get_selected_indices();
    if (choisies.empty()) return void(ui::messageBox("Aucune colonne sélectionnée.", "Export", wxOK | wxICON_WARNING, this));
    // Empty when no salespeople were loaded; the codes are then exported as they are.
    std::map<std::string, std::string> commerciaux;
    for (const auto& [code, nom] : commerciaux_) commerciaux[code.texte()] = nom;
    const auto voulues = Tableau{.titre = {}, .colonnes = colonnes}.garder(choisies).colonnes;
    // Exports what the current search finds, filters included, and not just the selected document.
    exporter_tableur(this, db_, def().fichier,
                     {.modele = ENTETES_DOCUMENTS,
                      .recherche = recherche(),
                      .titre = tr(def().titre),
                      .colonnes = voulues,
                      .valeurs = [voulues, commerciaux](const Row& piece) {
                          // The values must follow the order of `voulues`, as the headings do.
                          // Status becomes its displayed text, and a salesperson's code becomes a
                          // name when it is known. Both lookups are captured by copy, so the
                          // function needs nothing from the panel.
                          std::vector<Value> valeurs;
                          for (const auto& voulue : voulues) {
                              const std::string& colonne = voulue.nom;
                              const auto commercial =
                                  colonne == "commercial_code" ? commerciaux.find(piece.texte(colonne)) : commerciaux.end();
                              valeurs.push_back(colonne == "statut" ? Value(cellule::statut_piece.texte(piece, colonne))
                                                : commercial != commerciaux.end() ? Value(commercial->second)
                                                                                  : piece[colonne]);
                          }
                          return valeurs;
                      }});
}

/// The document that is chosen; the list when none is.
void PiecesPanel::on_print() {
    numero().empty() ? BaseCrudPanel::on_print() : apercu();
}

void PiecesPanel::apercu() {
    if (!numero().empty()) apercu_piece(this, db_, PiecePdf::DOCUMENT, numero());
}

void PiecesPanel::regler() {
    // An empty answer means that no payment was made: the list is not read again and no message
    // appears.
    if (!numero().empty() && !regler_facture(this, db_, numero()).empty()) recharger(), flash("Paiement enregistré.");
}

void PiecesPanel::envoyer() {
    if (!numero().empty()) envoyer_document(this, db_, numero());
}

void PiecesPanel::transformer() {
    if (!numero().empty()) suivre(transformer_piece(this, db_, numero()));
}

/// Shows the document that another gave, ready to be finished.
void PiecesPanel::suivre(const std::optional<PieceCreee>& creee) {
    // Read once before opening, so that the new document is already in the list behind its window,
    // and once after, for what was changed there.
    if (!creee) return;
    recharger();
    ouvrir_piece(this, db_, creee->type_document, creee->numero);
    recharger();
}

void PiecesPanel::montrer_menu() {
    const Row* piece = choisie();
    if (!piece) return;
    ui::Menu menu;
    // `cree` is the right to create in general; the rights to cancel and to delete are asked for
    // the selected document itself.
    const bool annulee = piece->texte("statut") == "ANNULE", cree = BaseCrudPanel::peut("CREATE");
    // Copied, as is the client's id further down, because the actions run after the menu has
    // closed and must not rely on `piece`, a pointer into the list's data.
    const std::string numero = this->numero();
    // Once the menu is closed: a window opens over it otherwise.
    const auto ajouter = [&](const char* libelle, std::function<void()> action, bool possible = true) {
        menu.ajouter(libelle, [this, action = std::move(action)] { CallAfter(action); })->Enable(possible);
    };
    ajouter("Ouvrir", [this] { on_edit(); });
    ajouter("Aperçu, impression, PDF", [this] { apercu(); });
    ajouter("Envoyer…", [this] { envoyer(); });
    if (type_ == "FACTURE_VENTE")
        ajouter(
            "Relancer le client…", [this, client = piece->entier("tiers_id")] { relancer_client(this, db_, client); },
            !piece->est_vide("tiers_id"));
    menu.AppendSeparator();
    // Shown when the type takes payments, but enabled only while something is left to pay and the
    // user may record it.
    if (regler_) ajouter("Enregistrer un paiement…", [this] { regler(); }, se_regle(*piece));
    if (reste_a_payer::rend_l_argent(type_))
        ajouter(
            "Déduire d'une facture…",
            [this, numero] {
                if (deduire_piece(this, db_, numero)) recharger(), flash("Déduit de la facture.");
            },
            se_regle(*piece) && reste_a_payer::compte(*piece));
    ajouter("Dupliquer", [this, numero] { suivre(dupliquer_piece(this, db_, numero)); }, cree);
    // A cancelled document can't be transformed or credited, though it can still be duplicated.
    if (!documents_service::cibles_offertes(db_, type_).empty())
        ajouter("Transformer…", [this] { transformer(); }, cree && !annulee);
    if (type_ == "FACTURE_VENTE" && types_documents::est_visible(db_, "AVOIR_FINANCIER"))
        ajouter("Créer un avoir", [this, numero] { suivre(creer_avoir(this, db_, numero)); }, cree && !annulee);
    // An empty type means that no return exists for this one, and the entry is left out.
    const std::string retour = type_ == "FACTURE_VENTE" ? "RETOUR_VENTE" : type_ == "FACTURE_ACHAT" ? "RETOUR_ACHAT" : "";
    if (!retour.empty() && types_documents::est_visible(db_, retour))
        ajouter(
            "Créer un retour",
            [this, numero, retour] {
                // The source number is passed on so that the return starts from this document. The
                // list is read again unless the window was abandoned.
                if (ouvrir_piece(this, db_, retour, {}, {}, numero) != IssueFiche::ANNULEE) recharger();
            },
            cree && reste_a_payer::compte(*piece));
    menu.AppendSeparator();
    ajouter(
        "Annuler la pièce…",
        [this, numero] {
            if (annuler_piece(this, db_, numero)) recharger();
        },
        BaseCrudPanel::peut("UPDATE", piece) && !annulee);
    ajouter("Supprimer…", [this] { on_delete(); }, BaseCrudPanel::peut("DELETE", piece));
    // `menu` is local: `PopupMenu` returns once it is closed, and the chosen action, queued by
    // `CallAfter`, runs later from its own captures.
    PopupMenu(&menu);
}

/*
 * Builds and runs the head of a document entry form: party, dates, references, status, depots,
 * payment terms, sales fields and project. The constructor loads the choices, creates the controls
 * and applies the defaults; changes then flow from the controls to the owner through actions_. A
 * stored record enters the fields through montrer or remplir, and valeurs reads them back as a
 * Row. Several members remember what the form itself last put in a field, so that a value the user
 * chose is not replaced when the party changes. The optional controls exist only for some kinds of
 * document, and the code relies on null tests for the others.
 */
#include "ui/documents/piece_entete.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "modules/types_documents.h"
#include "services/articles/recherche_articles.h"
#include "services/documents/termes_document.h"
#include "services/droits/rbac.h"
#include "services/projets/projets_service.h"
#include "services/societe/modules_optionnels.h"
#include "ui/documents/montants_affiches.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/clavier.h"
#include "ui/outils/searchable_combo_box.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/dateevt.h>
#include <algorithm>

using namespace ui;
using document_saisie_service::Tiers;

// Choices of codes ---------------------------------------------------------------------------------------------

void PieceEntete::Liste::remplir(const std::vector<modeles::Choix>& entrees) {
    // Labels go to the control and codes to the vector in the same order, so a position in one is
    // a position in the other. Codes are appended, never cleared, so this expects a list that has
    // not been filled yet.
    Entrees libelles;
    for (const auto& [valeur, libelle] : entrees) {
        libelles.push_back(libelle);
        codes.push_back(valeur.texte());
    }
    choix->remplir(libelles);
    // With no entries, mettre adds "(aucun)" with an empty code, so that something is selected all
    // the same.
    if (codes.empty()) return mettre("");
    choix->SetSelection(0);
}

// Gives an empty code both when the control was never created and when nothing is selected.
std::string PieceEntete::Liste::code() const {
    const int i = choix ? choix->GetSelection() : -1;
    return i < 0 ? "" : codes[static_cast<std::size_t>(i)];
}

// A code that is not listed is appended to the control and to codes together, which keeps their
// positions equal: with codes A and B, setting C adds it at position 2 and selects 2. The label
// function runs only in that case, so a costly lookup is spared for known codes. Does nothing when
// the control was not created, so callers need not test for it.
void PieceEntete::Liste::mettre(const std::string& code, const std::function<std::string()>& libelle) {
    if (!choix) return;
    auto trouve = std::ranges::find(codes, code);
    if (trouve == codes.end()) {
        choix->ajouter(code.empty() ? "(aucun)" : libelle ? libelle() : code);
        trouve = codes.insert(codes.end(), code);
    }
    choix->SetSelection(static_cast<int>(trouve - codes.begin()));
}

// The fields ---------------------------------------------------------------------------------------------------

PieceEntete::PieceEntete(wxWindow* parent, DatabaseWorker& db, const std::string& type_document, Sens sens, bool nouvelle,
                         Actions actions)
    : Panel(parent),
      db_(db),
      type_(type_document),
      sens_(sens),
      actions_(std::move(actions)),
      choix_(document_saisie_service::charger_choix(db, type_document, sens)) {
    // Comes first, since everything below uses the controls it creates.
    construire();
    Bind(wxEVT_CHAR_HOOK, &PieceEntete::sur_touche, this);
    // Before its list, where Enter would make a client of what was scanned.
    tiers_->champ()->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) { e.Skip(!suivre_scan(tiers_->champ(), e)); });

    if (nouvelle) commencer();
    // Defaults are looked up first because mettre would add an unlisted code as a new entry.
    if (std::ranges::find(statut_.codes, choix_.statut_defaut) != statut_.codes.end()) statut_.mettre(choix_.statut_defaut);
    if (std::ranges::find(depot_.codes, choix_.depot_defaut) != depot_.codes.end()) depot_.mettre(choix_.depot_defaut);
    if (std::ranges::find(commercial_.codes, choix_.commercial_defaut) != commercial_.codes.end())
        commercial_.mettre(choix_.commercial_defaut);
    mode_du_tiers();
    // Marks the present due date as one the form proposed; termes_du_tiers leaves any other due
    // date alone.
    echeance_appliquee_ = echeance_->valeur();
    termes_du_tiers();
}

/// With the usual party at once, and with all that one may choose once the window stands. Its day is that of payments and
/// tickets, whatever this station's clock says.
void PieceEntete::commencer() {
    // Keeps the first ten characters, the length of a YYYY-MM-DD day.
    jour_ = db_.maintenant_serveur().substr(0, 10);
    for (DatePicker* date : {date_, echeance_}) date->mettre(jour_);
    if (const auto habituel = sans_echec("ui.documents.piece_entete", std::optional<Tiers>(),
                                         [this] { return document_saisie_service::tiers_habituel(db_, sens_); })) {
        proposer(nommer({*habituel}));
        tiers_->choisir(0);
    }
    // The full list is asked for once pending events are handled, and replaces the single usual
    // party.
    CallAfter([this] { lire_tiers(); });
}

// The reading function takes only the direction and the worker it is handed, and touches no member
// of the form. The result reaches the fields in the second function; on failure the parties
// already proposed stay.
void PieceEntete::lire_tiers() {
    lus_.demander(
        db_, [sens = sens_](DatabaseWorker& db) { return nommer(document_saisie_service::lister_tiers(db, sens)); },
        [this](Proposes tous) { proposer(std::move(tous)); }, [](const std::string&) {});
}

// Opens the party form with the typed name filled in. Unless a party was created, the user is sent
// back to the choice; otherwise the new one is selected at once and the whole list is read again.
void PieceEntete::creer_tiers(const std::string& nom) {
    const OuvrirFiche* fiche = ecrans::fiche(sens_ == Sens::VENTE ? "clients" : "fournisseurs");
    const IssueFiche issue = (*fiche)(this, db_, {}, {.debut = {{"raison_sociale", nom}}});
    if (issue != IssueFiche::CREEE) return demander_tiers();
    prendre_tiers(issue.cle.entier());
    lire_tiers();
}

void PieceEntete::prendre_tiers(std::int64_t id) {
    // The new party must be among the proposed ones before choisir_tiers looks for its id, so it
    // is appended to a copy of the list, which is then proposed again.
    std::vector<Tiers> tiers = proposes_;
    tiers.push_back(document_saisie_service::lire_tiers(db_, sens_, id));
    proposer(nommer(std::move(tiers)));
    choisir_tiers(id);
    actions_.tiers_change();
    tiers_->champ()->SetFocus();
}

// Names keep the order of the parties, for example "C01 — Atelier" at the position of party C01.
// The pair travels together so that a selected position finds its party.
PieceEntete::Proposes PieceEntete::nommer(std::vector<Tiers> tiers) {
    Entrees noms;
    for (const Tiers& t : tiers) noms.push_back(t.code + " — " + t.nom);
    return {std::move(tiers), std::move(noms)};
}

// Both halves change together, because tiers() uses the position selected in the control as an
// index into proposes_.
void PieceEntete::proposer(Proposes tous) {
    proposes_ = std::move(tous.tiers);
    tiers_->changer_entrees(std::move(tous.noms));
}

void PieceEntete::construire() {
    const bool vente = sens_ == Sens::VENTE;
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    wxSizer* rangee = nullptr;
    const auto nouvelle_rangee = [&] {
        rangee = new wxBoxSizer(wxHORIZONTAL);
        sizer->Add(rangee, 0, wxEXPAND | wxTOP, FromDIP(ECART));
    };
    // Puts a label above its field in the current row, so nouvelle_rangee has to be called before
    // the first use. The first field of a row has no left margin; part is its share of the spare
    // width.
    const auto poser = [&](const char* libelle, wxWindow* champ, int part, int largeur, bool obligatoire = false) {
        auto* colonne = new wxBoxSizer(wxVERTICAL);
        colonne->Add(new FieldLabel(this, libelle, obligatoire), 0, wxBOTTOM, FromDIP(2));
        champ->SetMinSize(FromDIP(wxSize(largeur, 32)));
        colonne->Add(champ, 0, wxEXPAND);
        rangee->Add(colonne, part, rangee->IsEmpty() ? 0 : wxLEFT, FromDIP(10));
    };
    const auto liste = [&](Liste& l, const char* libelle, const std::vector<modeles::Choix>& entrees, int part) {
        // The control is assigned before filling, since remplir writes to it.
        l.choix = new Choice(this);
        l.remplir(entrees);
        poser(libelle, l.choix, part, 84);
    };

    nouvelle_rangee();
    // The fields that depend on the party are settled first, so the owner is told when they
    // already hold their new values.
    tiers_ = new SearchableComboBox(this, vente ? "Nom ou code du client" : "Nom ou code du fournisseur", [this] {
        mode_du_tiers();
        termes_du_tiers();
        actions_.tiers_change();
    });
    if (vente ? rbac().can("clients", "CREATE") : rbac().can("fournisseurs", "CREATE"))
        tiers_->offrir_creation([this](const std::string& nom) { creer_tiers(nom); });
    poser(vente ? "Client" : "Fournisseur", tiers_, 5, 200, true);
    poser("Date", date_ = new DatePicker(this), 0, 136, true);
    poser(type_ == "DEVIS_PROFORMA" ? "Valable jusqu'au" : "Échéance", echeance_ = new DatePicker(this), 0, 136);
    for (DatePicker* date : {date_, echeance_})  // never cut, however large the text
        date->SetMinSize({std::max(date->GetMinSize().x, date->GetBestSize().x), date->GetMinSize().y});
    // The due date stays as many days after the date.
    jour_ = date_->valeur();
    date_->Bind(wxEVT_DATE_CHANGED, [this](wxDateEvent& e) {
        const auto avant = Date::lire(jour_), echeance = Date::lire(echeance_->valeur()), jour = Date::lire(date_->valeur());
        if (avant && echeance && jour) {
            const bool proposee = echeance_->valeur() == echeance_appliquee_;
            echeance_->mettre(jour->plus_jours(*echeance - *avant).texte());
            // A proposed due date remains a proposed one after the shift, so a later change of
            // party may still replace it.
            if (proposee) echeance_appliquee_ = echeance_->valeur();
        }
        // An unreadable date leaves jour_ on the last good day, from which the next shift is
        // counted.
        if (jour) jour_ = date_->valeur();
        e.Skip();
    });
    poser("Référence", reference_ = new TextCtrl(this, "Référence externe"), 3, 110);
    poser("Objet", objet_ = new TextCtrl(this, "Objet du document"), 5, 140);

    nouvelle_rangee();
    liste(statut_, "Statut", choix_.statuts, 4);
    // Mode and condition are created together or not at all; valeurs tests only the mode for both.
    if (choix_.accepte_reglement) {
        liste(mode_, "Règlement", choix_.modes_paiement, 5);
        liste(condition_, "Condition", choix_.conditions_reglement, 5);
        // The due date becomes the date plus the days of the condition: 15 January and 30 days
        // give 14 February. echeance_appliquee_ is left as it was, so a different day counts as
        // the user's choice and termes_du_tiers keeps it.
        condition_.choix->Bind(wxEVT_CHOICE, [this](wxCommandEvent& e) {
            const auto jour = Date::lire(date_->valeur());
            const auto delai =
                db_.fetch_scalar("SELECT delai_jours FROM conditions_reglement WHERE code = ?", {condition_.code()});
            if (jour) echeance_->mettre(jour->plus_jours(static_cast<int>(delai.entier())).texte());
            e.Skip();
        });
    }
    liste(depot_, "Dépôt", vente ? choix_.depots_de_vente : choix_.depots, 6);
    depot_.choix->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { actions_.depot_change(); });
    if (type_ == "MVT_TRANSFERT") liste(arrivee_, "Dépôt d'arrivée", choix_.depots, 4);
    if (vente) {
        liste(commercial_, "Commercial¦vendeur", choix_.commerciaux, 4);
        liste(categorie_, "Catégorie", choix_.categories_comptables, 4);
        pied_ = new TextCtrl(this, "0", wxTE_RIGHT);
        pied_->SetToolTip("Remise accordée sur tout le document, à la place des remises de ligne.");
        ui::en_quittant(pied_, [this] { actions_.pied_change(); });
        poser("Remise de pied %", pied_, 0, 112);
    }
    if (types_documents::est_commercial(type_) && modules_optionnels::module_ouvert(db_, Module::PROJETS)) {
        std::vector<modeles::Choix> projets = sans_echec("ui.documents.piece_entete", std::vector<modeles::Choix>(),
                                                         [this] { return projets_service::choix_projets(db_); });
        // The empty entry goes first because remplir selects position 0, so a new document starts
        // without a project.
        projets.insert(projets.begin(), {"", "(aucun)"});
        liste(projet_, "Projet", projets, 4);
        projet_.choix->Enable(peut_rattacher_projet());
        projet_.choix->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { actions_.projet_change(); });
    }
    SetSizer(sizer);
}

/// An article that is scanned while the head has the keyboard is a line, and the field says again what it said.
bool PieceEntete::suivre_scan(wxTextCtrl* champ, const wxKeyEvent& e) {
    // Returns true when the key has been dealt with and must go no further. Keys other than Enter
    // only feed scan_; when frapper returns true, the party selected at that moment is kept, so
    // that it can be put back if the text turns out to be an article.
    if (e.GetKeyCode() != WXK_RETURN && e.GetKeyCode() != WXK_NUMPAD_ENTER) {
        if (scan_.frapper(*champ, e)) tiers_avant_scan_ = tiers_->choisie();
        return false;
    }
    const std::string lu = scan_.lu(*champ, e);
    const bool du_tiers = champ == tiers_->champ();
    // The text belongs where it is if it selected a party in the party field, or if it matches no
    // article in another field. When the lookup fails, the fallback true leaves the text alone and
    // Enter takes its usual course.
    const auto a_sa_place = [&] {
        return du_tiers ? tiers_->choisie() >= 0 : !recherche_articles::chercher_article(db_, lu, sens_);
    };
    if (lu.empty() || sans_echec("ui.documents.piece_entete", true, a_sa_place)) return false;
    // Selecting the earlier party again restores its field; with no earlier party, or in another
    // field, the scanned characters are removed instead.
    if (du_tiers && tiers_avant_scan_ >= 0)
        tiers_->choisir(tiers_avant_scan_);
    else
        scan_.effacer(*champ);
    actions_.scanner(lu);
    return true;
}

void PieceEntete::sur_touche(wxKeyEvent& e) {
    auto* champ = dynamic_cast<wxTextCtrl*>(e.GetEventObject());
    // The party field is left out because its own handler, bound in the constructor, has already
    // passed the same key to suivre_scan. Any other plain Enter saves the document.
    if (champ && champ != tiers_->champ() && suivre_scan(champ, e)) return;
    if ((e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER) && !e.HasAnyModifiers())
        actions_.enregistrer();
    else
        e.Skip();
}

const Tiers* PieceEntete::tiers() const {
    // The party of a stored document comes before any selection. The pointer leads into
    // du_document_ or proposes_, so it must not be kept across a call to montrer or proposer. It
    // is null when nothing is selected.
    if (du_document_) return &*du_document_;
    const int i = tiers_->choisie();
    return i < 0 ? nullptr : &proposes_[static_cast<std::size_t>(i)];
}

/// The mode that the party pays by, unless the user chose another.
void PieceEntete::mode_du_tiers() {
    // An empty mode_applique_ means nothing was applied yet. After that, a list showing another
    // code than the one applied means the user changed it, and it is kept.
    if (!mode_.choix || (!mode_applique_.empty() && mode_.code() != mode_applique_)) return;
    const Tiers* choisi = tiers();
    const bool vente = sens_ == Sens::VENTE;
    const std::string mode = sans_echec("ui.documents.piece_entete", std::string(), [&] {
        return societe_model::mode_paiement(db_, {.type = nom_sens(sens_),
                                                  .tiers_type = vente ? "CLIENT" : "FOURNISSEUR",
                                                  .mode_tiers = choisi ? choisi->mode_paiement_code : ""});
    });
    if (std::ranges::find(mode_.codes, mode) != mode_.codes.end()) mode_.mettre(mode);
    // Records what the list really shows, even when the mode found is not among its codes, so that
    // the next comparison is with the visible choice.
    mode_applique_ = mode_.code();
}

/// When the party pays, unless the user chose another day.
void PieceEntete::termes_du_tiers() {
    // The due date is compared with the last one applied; a difference means someone chose another
    // day.
    if (echeance_->valeur() != echeance_appliquee_) return;
    const Tiers* choisi = tiers();
    const Row termes = sans_echec("ui.documents.piece_entete", Row(), [&] {
        return termes_document::termes(db_, type_, choisi ? Value(choisi->id) : Value(), date_->valeur());
    });
    if (termes.est_vide("date_echeance")) return;
    echeance_->mettre(termes.texte("date_echeance"));
    // Read back from the field, so the later comparison is between two texts of the same form.
    echeance_appliquee_ = echeance_->valeur();
    if (std::ranges::count(condition_.codes, termes.texte("condition_reglement_code")))
        condition_.mettre(termes.texte("condition_reglement_code"));
}

// Between the fields and the record ----------------------------------------------------------------------------

void PieceEntete::montrer(const Row& entete) {
    du_document_ = document_saisie_service::lire_tiers(db_, sens_, entete.entier("tiers_id"));
    // The name written on the document wins over that of the party's record, which serves only
    // when the document has none.
    du_document_->nom = entete.texte("tiers_nom", du_document_->nom);
    tiers_->mettre(du_document_->nom);
    tiers_->Disable();
    depot_.choix->Disable();
    remplir(entete);
    // From here on valeurs leaves the project out of the row.
    enregistree_ = true;
}

// Merges three states: lues, the values the fields started from; entete, the record as it now
// stands; and what the fields hold. If lues has object A, entete B and the field C, then C is
// shown and B goes to siennes; remplacer decides whether C stays (true) or B returns (false). A
// column changed on one side only, or to the same value on both, raises no question.
Row PieceEntete::accorder(const Row& entete, const Row& lues, const Remplacer& remplacer) {
    const Row saisies = valeurs();
    if (du_document_) {
        montrer(entete);
    } else {
        // Done before remplir, because choisir_tiers may propose a mode and a due date that the
        // record's own must then overwrite.
        if (entete["tiers_id"] != lues["tiers_id"]) choisir_tiers(entete.entier("tiers_id"));
        remplir(entete);
    }
    // The record is passed through the fields so that it is compared in the same form as the
    // entries. This is also the result: the values of the record alone, without the user's
    // changes.
    const Row sans_lui = valeurs();
    Row avec_lui = entete, siennes;
    for (const auto& [colonne, valeur] : saisies) {
        if (valeur == lues[colonne]) continue;
        avec_lui.mettre(colonne, valeur);
        if (sans_lui[colonne] != lues[colonne] && sans_lui[colonne] != valeur) siennes.mettre(colonne, entete[colonne]);
    }
    for (const char* a_part : {"tiers_id", "tiers_nom", "statut"}) siennes.retirer(a_part);  // they change by themselves
    remplir(avec_lui);  // he is asked with his own before him
    if (!siennes.empty() && !remplacer(siennes)) remplir(avec_lui.mettre(siennes));
    return sans_lui;
}

/// All but the party.
void PieceEntete::remplir(const Row& entete) {
    date_->mettre(entete.texte("date_document"));
    // Kept in step so that the next change of date counts the days from the one shown here.
    jour_ = date_->valeur();
    echeance_->mettre(entete.texte("date_echeance", entete.texte("date_document")));
    reference_->mettre(entete.texte("reference_externe"));
    objet_->mettre(entete.texte("objet"));
    const auto libelle = [&](const ModelDef& def, const char* colonne) {
        // The lookup waits until Liste::mettre meets a code it does not list. colonne is copied
        // because that parameter is gone by the time the inner function runs, while def and entete
        // outlive it. Without a record, the code itself is the label.
        return [&, colonne] {
            const auto fiche = modeles::par_code(db_, def, entete[colonne]);
            return fiche ? fiche->display_label() : entete.texte(colonne);
        };
    };
    montrer_statut(entete);
    mode_.mettre(entete.texte("mode_paiement_code"), libelle(MODES_PAIEMENT, "mode_paiement_code"));
    condition_.mettre(entete.texte("condition_reglement_code"), libelle(CONDITIONS_REGLEMENT, "condition_reglement_code"));
    depot_.mettre(entete.texte("depot_code"), libelle(DEPOTS, "depot_code"));
    arrivee_.mettre(entete.texte("depot_dest_code"), libelle(DEPOTS, "depot_dest_code"));
    commercial_.mettre(entete.texte("commercial_code"), libelle(EMPLOYES, "commercial_code"));
    categorie_.mettre(entete.texte("categorie_comptable_code"), libelle(CATEGORIES_COMPTABLES, "categorie_comptable_code"));
    montrer_pied(entete.reel("taux_remise_global"));
    montrer_projet(entete.texte("projet_code"));
}

void PieceEntete::montrer_projet(const std::string& code) {
    projet_.mettre(code, [&] {
        const auto fiche = modeles::par_code(db_, PROJETS, code);
        return fiche ? fiche->display_label() : code;
    });
}

void PieceEntete::montrer_statut(const Row& entete) {
    // A missing status counts as BROUILLON, and the code is put in capitals before it is searched.
    // The label is worked out on a copy of the row carrying that same code.
    const std::string code = majuscules(entete.texte("statut", "BROUILLON"));
    statut_.mettre(code, [&] { return cellule::statut_piece.texte(Row(entete).mettre("statut", code), "statut"); });
}

Row PieceEntete::valeurs() const {
    // An empty code stands for no choice and is returned as null, not as an empty text.
    const auto ou_null = [](const std::string& code) { return code.empty() ? Value() : Value(code); };
    const Tiers* choisi = tiers();
    Row entete = {{"date_document", date_->valeur()},
                  {"date_echeance", echeance_->valeur()},
                  {"statut", statut_.code()},
                  {"objet", std::string(rogner(objet_->valeur()))},
                  {"reference_externe", std::string(rogner(reference_->valeur()))},
                  {"depot_code", ou_null(depot_.code())}};
    // When no proposed party is selected, the id is null and the typed text is given as the name.
    if (!du_document_)  // a stored one keeps its party
        entete.mettre(
            {{"tiers_id", choisi ? Value(choisi->id) : Value()}, {"tiers_nom", choisi ? choisi->nom : tiers_->valeur()}});
    // Columns whose field does not exist are left out of the row altogether, which differs from
    // giving them as null.
    if (arrivee_.choix) entete.mettre("depot_dest_code", ou_null(arrivee_.code()));
    if (mode_.choix)
        entete.mettre({{"mode_paiement_code", ou_null(mode_.code())}, {"condition_reglement_code", ou_null(condition_.code())}});
    if (sens_ == Sens::VENTE)
        entete.mettre(
            {{"commercial_code", ou_null(commercial_.code())}, {"categorie_comptable_code", ou_null(categorie_.code())}});
    if (projet_.choix && !enregistree_) entete.mettre("projet_code", ou_null(projet_.code()));
    return entete;
}

std::optional<double> PieceEntete::pied() const {
    // No field and a blank field both mean a discount of 0; only other text is parsed.
    if (!pied_ || rogner(pied_->valeur()).empty()) return 0;
    return lire_saisie(pied_->valeur());
}

void PieceEntete::montrer_pied(double taux) {
    if (!pied_) return;
    // A rate of zero or less shows as a blank field, which pied reads back as 0.
    pied_->mettre(taux > 0 ? affichage::quantite(taux, 6) : "");
    pied_->mark_error(false);
}

std::vector<std::string> PieceEntete::resume() const {
    std::vector<std::string> parties;
    const auto ajouter = [&](const char* libelle, const std::string& valeur) {
        // Empty values are dropped, so the summary has lines only for what is filled in.
        if (!valeur.empty()) parties.push_back(tr_valeur(tr(libelle), valeur));
    };
    ajouter(sens_ == Sens::VENTE ? a_traduire("Client") : a_traduire("Fournisseur"), tiers_->valeur());
    ajouter(a_traduire("Date"), fmt_date(date_->valeur()));
    ajouter(a_traduire("Statut"), tr(statut_.choix->valeur()));
    ajouter(a_traduire("Référence"), reference_->valeur());
    ajouter(a_traduire("Objet"), objet_->valeur());
    return parties;
}

void PieceEntete::choisir_tiers(std::int64_t id) {
    const auto connu = std::ranges::find(proposes_, id, &Tiers::id);
    // An id that is not among the proposed parties gives -1, for no selection; the mode and the
    // terms are then worked out without a party.
    tiers_->choisir(connu == proposes_.end() ? -1 : static_cast<int>(connu - proposes_.begin()));
    mode_du_tiers();
    termes_du_tiers();
}

void PieceEntete::demander_tiers() {
    tiers_->demander();
}

void PieceEntete::figer() {
    // Labels and the project list are spared, so the project keeps whatever state its access right
    // gave it.
    for (wxWindow* champ : GetChildren())
        if (champ != projet_.choix && !dynamic_cast<wxStaticText*>(champ)) champ->Disable();
}

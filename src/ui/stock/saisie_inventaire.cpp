/*
 * Lets a user count the stock of one depot and save the result as an inventory. Articles read from
 * the depot become lines in memory, found by code through an index; one at a time is copied into
 * an editing band, and validating the band writes it back to its line. Saving first settles the
 * band and the depot's lock, then reads the stock again, asks for confirmation and sends the
 * modified lines together. Articles followed by lot leave this path: another dialog counts them,
 * with no line here. The lock comes before everything else, and without it the window is neither
 * built nor shown.
 */
#include "ui/stock/saisie_inventaire.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "services/articles/recherche_articles.h"
#include "services/droits/couts.h"
#include "services/societe/numerotation.h"
#include "services/stock/lots_service.h"
#include "ui/articles/recherche_article_dialog.h"
#include "ui/documents/montants_affiches.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/ecran.h"
#include "ui/outils/patienter.h"
#include "ui/outils/refus.h"
#include "ui/stock/comptage_lots.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

using namespace ui;
using inventaire_service::Article;

namespace {

constexpr const char* NOM = "ui.stock.saisie_inventaire";
constexpr const char* TITRE = "Saisie d'inventaire";

// Keeps the order of the choices, so the position selected in a list is also the position in the
// vector it was filled from.
Entrees libelles(const std::vector<modeles::Choix>& choix) {
    Entrees entrees;
    for (const auto& c : choix) entrees.push_back(c.libelle);
    return entrees;
}

/// Looks for an article that can be counted, whether the depot has ever had it or not.
class ArticleACompter : public RechercheArticleDialog {
public:
    ArticleACompter(wxWindow* parent, DatabaseWorker& db, const std::string& depot_code, const std::string& texte)
        : RechercheArticleDialog(parent),
          db_(db),
          depot_code_(depot_code) {
        introuvable_ = a_traduire("Aucun article à compter ne correspond.");
        liste_ = new TbListCtrl(corps_);
        liste_->populate({{"Code", 110}, {"Désignation", 260}, {"Stock actuel", 100, Alignement::DROITE}}, {});
        presenter(texte, {600, 440});
    }

    // Stays empty when the search is closed without taking a row; parcourir tests it once the
    // dialog has ended.
    std::optional<Article> choisi;

private:
    // The rows are built in the order of articles_, which is kept because prendre receives only a
    // position. A failed read gives an empty list, shown like a search without result. Articles
    // followed by lot are asked for too, since the window sends them on to their own count.
    std::optional<std::vector<TbListCtrl::Ligne>> trouver(const std::string& texte) override {
        articles_ = sans_echec(NOM, std::vector<Article>(), [&] {
            return inventaire_service::lister(db_, depot_code_,
                                              {.mouvementes = false, .texte = texte, .limite = 80, .lots = true});
        });
        std::vector<TbListCtrl::Ligne> lignes;
        for (const Article& a : articles_) lignes.push_back({a.article_code, a.designation, affichage::quantite(a.stock)});
        return lignes;
    }
    void prendre(std::size_t place) override { choisi = articles_[place]; }

    DatabaseWorker& db_;
    const std::string depot_code_;
    std::vector<Article> articles_;
};

// Asks which depot to count. Without a depot the list holds one explanatory entry, and the list,
// the button and the Enter shortcut are all out of action, so the dialog can't end on OK with a
// position that saisir_inventaire would look up in an empty vector.
class ChoixDepot : public Dialog {
public:
    ChoixDepot(wxWindow* parent, const std::vector<modeles::Choix>& depots)
        : Dialog(parent, "Saisie d'inventaire — Dépôt", wxDEFAULT_DIALOG_STYLE) {
        auto* corps = new Panel(this);
        depot_ = new Choice(corps, depots.empty() ? Entrees{"(aucun dépôt actif)"} : libelles(depots));
        depot_->SetSelection(0);
        depot_->Enable(!depots.empty());
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(new FieldLabel(corps, "Dépôt à inventorier :"), 0, wxBOTTOM, FromDIP(4));
        pile->Add(depot_, 0, wxEXPAND);
        corps->SetSizer(pile);
        corps->SetMinSize(FromDIP(wxSize(360, -1)));
        auto* valider = new Button(this, "Valider", {.habit = Habit::PRIMAIRE, .id = wxID_OK});
        valider->Enable(!depots.empty());
        composer(nullptr, corps, {new Button(this, "Annuler", {.id = wxID_CANCEL}), valider});
        depot_->SetFocus();
        // Enter would open the list of depots.
        if (!depots.empty())
            depot_->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
                if (e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER)
                    EndModal(wxID_OK);
                else
                    e.Skip();
            });
    }
    // A position in the vector given to the constructor. The first entry is selected from the
    // start, so the cast doesn't meet the -1 that wxWidgets returns for no selection.
    std::size_t choisi() const { return static_cast<std::size_t>(depot_->GetSelection()); }

private:
    Choice* depot_;
};

}  // namespace

// depots_ must be read before reserver runs, because the lock is described with the depot's label.
// When the lock is refused the constructor returns before creating a single control, so nothing
// but ShowModal may be called on such a window.
SaisieInventaireDialog::SaisieInventaireDialog(wxWindow* parent, DatabaseWorker& db, const std::string& depot_code)
    : Dialog(parent, TITRE),
      db_(db),
      depot_code_(depot_code),
      depots_(inventaire_service::lister_depots_a_compter(db)),
      familles_(inventaire_service::lister_familles(db)) {
    aide_ = "inventaire";
    reserver(depot_code);
    if (verrou_.ouverture_refusee()) return;
    SetBackgroundColour(C::SURFACE);
    const int marge = FromDIP(MARGE), ecart = FromDIP(ECART);

    auto* tete = new Panel(this);
    entete_charte(tete);
    titre_ = new StaticText(tete, "", bold(13));
    apercu_numero_ = new StaticText(tete, "", font(11), C::TEXT2);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(titre_, 1, wxALIGN_CENTER_VERTICAL);
    rangee->Add(apercu_numero_, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, marge);
    auto* titre = new wxBoxSizer(wxVERTICAL);
    titre->Add(rangee, 1, wxEXPAND | wxALL, marge);
    tete->SetSizer(titre);

    auto* alerte = new Panel(this);
    alerte->SetBackgroundColour(C::WARNING_LIGHT);
    auto* message =
        new StaticText(alerte,
                       "⚠ Les quantités et coûts saisis ci-dessous ÉCRASENT directement les valeurs actuelles du stock "
                       "(ce n'est pas un ajustement relatif).",
                       bold(10), C::WARNING_TEXT);
    auto* bande_alerte = new wxBoxSizer(wxVERTICAL);
    bande_alerte->AddSpacer(ecart);
    bande_alerte->Add(message, 0, wxEXPAND | wxLEFT | wxRIGHT, marge);
    bande_alerte->AddSpacer(ecart);
    alerte->SetSizer(bande_alerte);

    auto* bande = construire_bande(this);
    auto* aide = new StaticText(this,
                                "Cliquez une ligne pour la modifier, ou saisissez une référence pour en ajouter une. Entrée dans "
                                "« Qté ajustée » ou « Coût unit. ajusté » valide la ligne en mémoire.",
                                font(9), C::TEXT2);
    // The hint about lots appears only in a database that has the table for them.
    if (db.table("lots_articles").exists())
        aide->SetLabelText(en_utf8(aide->GetLabelText()) + " " +
                           tr("La référence d'un article suivi par lot ouvre le comptage de ses lots."));
    aide->Wrap(FromDIP(910));
    liste_ = new InventaireLignes(this);
    liste_->set_texte_vide(tr("Aucun article à compter dans ce dépôt : saisissez une référence pour commencer."));

    auto* pied = new wxBoxSizer(wxHORIZONTAL);
    etat_ = new StaticText(this, "", bold(10), C::TEXT2, wxST_ELLIPSIZE_END);
    pied->Add(etat_, 1, wxALIGN_CENTER_VERTICAL);
    pied->Add(new Button(this, "Annuler", [this] { fermer(); }), 0, wxLEFT, ecart);
    pied->Add(new Button(this, "✓  Enregistrer", {.action = [this] { enregistrer(); }, .habit = Habit::PRIMAIRE}), 0, wxLEFT,
              ecart);

    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(tete, 0, wxEXPAND);
    sizer->Add(alerte, 0, wxEXPAND);
    sizer->Add(construire_filtres(this), 0, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, marge);
    sizer->Add(bande, 0, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, marge);
    sizer->Add(aide, 0, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, marge);
    sizer->AddSpacer(ecart);
    sizer->Add(liste_, 1, wxEXPAND | wxLEFT | wxRIGHT, marge);
    sizer->Add(new Divider(this), 0, wxEXPAND);
    sizer->Add(pied, 0, wxEXPAND | wxALL, marge);
    SetSizer(sizer);
    ecran::dimensionner(this, FromDIP(wxSize(960, 640)), {760, 480});

    std::vector<wxWindow*> colonnes = {reference_, designation_, stock_, quantite_};
    // The cost columns are aligned only for users who may see them; for the others the quantity is
    // the last visible field.
    if (peut_voir_couts()) colonnes.insert(colonnes.end(), {cout_, total_});
    liste_->aligner_colonnes_sur_bande(colonnes, colonnes.back(), 10);
    // remplit_ tells a click from a selection caused by the program refilling the list. The code
    // is copied rather than the pointer, because the list may be refilled, and the lines moved,
    // before the deferred call runs.
    liste_->Bind(wxEVT_LIST_ITEM_SELECTED, [this](wxListEvent&) {
        const LigneInventaire* ligne = remplit_ ? nullptr : liste_->choisie();
        // Afterwards: a list that was clicked keeps the keyboard.
        if (ligne) CallAfter([this, code = ligne->article.article_code] { reprendre(code); });
    });
    // The hook sees keys before the control that has the focus does, which lets sur_touche take
    // Enter, Tab and Escape away from it.
    Bind(wxEVT_CHAR_HOOK, &SaisieInventaireDialog::sur_touche, this);
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { fermer(); });
    // These three come last because they write to controls created above: the title, the filters,
    // the list and the band.
    nommer();
    charger_depot();
    vider_bande();
}

// A constructor can't report a refusal, so it is turned into a cancel here, and the unbuilt window
// is never displayed.
int SaisieInventaireDialog::ShowModal() {
    return verrou_.ouverture_refusee() ? wxID_CANCEL : Dialog::ShowModal();
}

wxSizer* SaisieInventaireDialog::construire_filtres(wxWindow* parent) {
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    // Returns the control so that it can be stored in its member on the same line; the action runs
    // at each choice made by the user.
    const auto poser = [&](const char* libelle, Choice* choix, auto action) {
        choix->SetMinSize(FromDIP(wxSize(220, -1)));
        choix->Bind(wxEVT_CHOICE, [action](wxCommandEvent&) { action(); });
        rangee->Add(new FieldLabel(parent, libelle), 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(6));
        rangee->Add(choix, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(MARGE));
        return choix;
    };
    depot_ = poser("Dépôt", new Choice(parent, depots_.empty() ? Entrees{"(aucun dépôt actif)"} : libelles(depots_)),
                   [this] { changer_depot(); });
    depot_->Enable(!depots_.empty());
    Entrees familles = libelles(familles_);
    // This extra entry shifts the families by one: position 3 in the list is familles_[2].
    // montrer_lignes takes the one off again, and 0 means no filter.
    familles.insert(familles.begin(), "(Toutes les familles)");
    famille_ = poser("Famille", new Choice(parent, familles), [this] { montrer_lignes(); });
    famille_->SetSelection(0);
    compte_ = new StaticText(parent, "", font(10), C::TEXT2, wxALIGN_RIGHT | wxST_NO_AUTORESIZE);
    rangee->Add(compte_, 1, wxALIGN_CENTER_VERTICAL);
    return rangee;
}

wxWindow* SaisieInventaireDialog::construire_bande(wxWindow* parent) {
    auto* bande = new Panel(parent);
    bande->SetBackgroundColour(C::INLINE_BG);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    // Puts a label over a field and returns the field. Width also decides stretching: 170 is the
    // one value that gets a share of the spare room, which makes the designation grow while the
    // numbers keep their size. An empty help text sets no tooltip.
    const auto poser = [&](const char* libelle, const char* aide, int largeur, long style = 0, wxWindow* suite = nullptr) {
        auto* champ = new TextCtrl(bande, "", style);
        champ->SetMinSize(FromDIP(wxSize(largeur, 32)));
        if (*aide) champ->SetToolTip(aide);
        auto* colonne = new wxBoxSizer(wxVERTICAL);
        colonne->Add(new FieldLabel(bande, libelle), 0, wxBOTTOM, FromDIP(2));
        colonne->Add(champ, 0, wxEXPAND);
        rangee->Add(colonne, suite || largeur != 170 ? 0 : 1, wxALIGN_BOTTOM | wxRIGHT, FromDIP(ECART));
        return champ;
    };
    constexpr long CALCULE = wxTE_READONLY | wxTE_RIGHT;
    {
        reference_ = new TextCtrl(bande, "Réf.");
        reference_->SetMinSize(FromDIP(wxSize(110, 32)));
        auto* loupe = new Button(bande, "Rechercher un article",
                                 {.action = [this] { parcourir(std::string(rogner(reference_->valeur()))); }, .icone = "search"});
        // Tab passes over the button, so the keyboard goes from the reference to the next field.
        loupe->DisableFocusFromKeyboard();
        accoler(reference_, loupe);
        auto* champ = new wxBoxSizer(wxHORIZONTAL);
        champ->Add(reference_, 0, wxALIGN_CENTER_VERTICAL);
        champ->Add(loupe, 0, wxALIGN_CENTER_VERTICAL);
        auto* colonne = new wxBoxSizer(wxVERTICAL);
        colonne->Add(new FieldLabel(bande, "Référence¦article"), 0, wxBOTTOM, FromDIP(2));
        colonne->Add(champ);
        rangee->Add(colonne, 0, wxALIGN_BOTTOM | wxRIGHT, FromDIP(ECART));
    }
    designation_ = poser("Désignation", "", 170, wxTE_READONLY);
    stock_ = poser("Stock actuel", "", 90, CALCULE);
    quantite_ = poser("Qté ajustée", "", 90, wxTE_RIGHT);
    cout_ = poser("Coût unit. ajusté", "Prix de revient par unité (coût moyen pondéré)", 110, wxTE_RIGHT);
    total_ = poser("Coût total ajusté", "Calculé : Qté ajustée × Coût unit. ajusté", 120, CALCULE);
    // The cost fields exist even for users who may not see them; only their columns are hidden.
    // The rest of the code reads and fills them without testing the right, and an untouched hidden
    // cost comes back from lire with its exact value.
    if (!peut_voir_couts())
        for (TextCtrl* champ : {cout_, total_}) rangee->Hide(champ->GetContainingSizer());
    const bool etroit = ecran::zone_pour(this).width < a_l_echelle(this, 1200);  // names need the room of its words
    auto* valider = new Button(bande, etroit ? "✓" : "✓ Valider la ligne", [this] { valider_ligne(); });
    if (etroit) valider->SetToolTip("✓ Valider la ligne"), valider->SetMinSize(FromDIP(wxSize(44, -1)));
    rangee->Add(valider, 0, wxALIGN_BOTTOM);
    auto* cadre = new wxBoxSizer(wxVERTICAL);
    cadre->Add(rangee, 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(ECART));
    bande->SetSizer(cadre);
    // Bound once all the fields exist, since the total needs both the quantity and the cost.
    for (TextCtrl* champ : {quantite_, cout_})
        champ->Bind(wxEVT_TEXT, [this](wxCommandEvent& e) {
            totaliser();
            e.Skip();
        });
    return bande;
}

// The depot ------------------------------------------------------------------------------------------------------

std::string SaisieInventaireDialog::libelle_depot() const {
    const auto ici = std::ranges::find_if(depots_, [this](const auto& d) { return d.valeur.texte() == depot_code_; });
    return ici == depots_.end() ? depot_code_ : ici->libelle;
}

// Looks up the label for the code it is given, not for depot_code_, which is still the former
// depot while changer_depot asks for the new one. That caller reads an empty result as the lock
// being held.
std::string SaisieInventaireDialog::reserver(const std::string& depot_code) {
    const auto ici = std::ranges::find_if(depots_, [&](const auto& d) { return d.valeur.texte() == depot_code; });
    return verrou_.prendre(
        db_, Piece::INVENTAIRE, depot_code,
        tr("L'inventaire du dépôt « {libelle} »", {{"libelle", ici == depots_.end() ? depot_code : ici->libelle}}),
        VerrouPiece::Sinon::RIEN);
}

// Also puts the depot list back on depot_code_, which undoes the user's selection when a change
// was declined or its lock refused. The number is a preview and is left blank if it can't be read;
// the one that counts is returned at saving.
void SaisieInventaireDialog::nommer() {
    const std::string titre = tr("Saisie d'inventaire — {depot}", {{"depot", libelle_depot()}});
    SetTitle(en_wx(titre));
    titre_->SetLabelText(en_wx(titre));
    const std::string numero = sans_echec(NOM, std::string(), [this] { return numerotation::apercu(db_, "INVENTAIRE"); });
    apercu_numero_->SetLabelText(numero.empty() ? "" : tr("N° : {numero}", {{"numero", numero}}));
    const auto ici = std::ranges::find_if(depots_, [this](const auto& d) { return d.valeur.texte() == depot_code_; });
    depot_->SetSelection(ici == depots_.end() ? 0 : static_cast<int>(ici - depots_.begin()));
    Layout();
}

/// Tens of thousands of articles take an old disk some seconds.
std::vector<Article> SaisieInventaireDialog::lire_depot() {
    std::vector<Article> articles;
    patienter(
        IsShown() ? this : GetParent(), TITRE, db_,
        [&](DatabaseWorker& db, const Avancement& avancer) {
            avancer(-1, tr("Lecture…"));
            articles = inventaire_service::lister(db, depot_code_);
        },
        Attente::JUSQU_AU_BOUT);
    return articles;
}

// Each line starts with the quantity and cost on record, hence unmodified, and whatever was edited
// before is dropped. places_ takes the size before the line is added, so the first article gets 0.
// The two must stay in step: removing or sorting lines would mean rebuilding places_.
void SaisieInventaireDialog::charger_depot() {
    lignes_.clear();
    places_.clear();
    for (Article& a : lire_depot()) {
        places_[a.article_code] = lignes_.size();
        // Read before the article is moved into its line.
        const double stock = a.stock, cout = a.cout;
        lignes_.push_back({std::move(a), stock, cout});
    }
    montrer_lignes();
}

// Nothing changes until the user has agreed and the new lock is held. The question is asked only
// if a line or the band would lose something.
void SaisieInventaireDialog::changer_depot() {
    const std::string voulu = depots_[static_cast<std::size_t>(depot_->GetSelection())].valeur.texte();
    if (voulu == depot_code_) return;
    const bool abandonne = (nb_modifiees() == 0 && !bande_entamee()) ||
                           messageBox(
                               "Des lignes ont été modifiées mais pas enregistrées pour ce dépôt.\nChanger de dépôt les "
                               "abandonnera. Continuer ?",
                               "Confirmer", wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) == wxYES;
    // The lock of the present depot stays when the other one is taken.
    if (abandonne && reserver(voulu).empty()) {
        // The code must change before charger_depot, which reads the depot it names. The band is
        // emptied as well, or its article would be validated into the lines of the new depot.
        depot_code_ = voulu;
        vider_bande();
        charger_depot();
    }
    // Runs on success and refusal alike, so that title and list agree with the depot really held.
    nommer();
}

// The filter only chooses what is displayed: a modified line of another family still counts in the
// status text and is still saved. The list receives pointers into lignes_, so this must be called
// again after anything that adds to or replaces that vector.
void SaisieInventaireDialog::montrer_lignes() {
    const int famille = famille_->GetSelection();
    const std::string code = famille > 0 ? familles_[static_cast<std::size_t>(famille - 1)].valeur.texte() : "";
    std::vector<const LigneInventaire*> montrees;
    for (const LigneInventaire& l : lignes_)
        if (code.empty() || l.article.famille_code == code) montrees.push_back(&l);
    compte_->SetLabelText(
        montrees.size() == lignes_.size()
            ? tr("{n} article(s) affiché(s)", {{"n", affichage::entier(double(lignes_.size()))}})
            : tr("{n} / {total} article(s) affiché(s)",
                 {{"n", affichage::entier(double(montrees.size()))}, {"total", affichage::entier(double(lignes_.size()))}}));
    // Without this guard a selection event raised while the list is filled would load an article
    // into the band.
    remplit_ = true;
    liste_->montrer(std::move(montrees));
    remplit_ = false;
    const auto n = nb_modifiees();
    etat_->SetForegroundColour(n ? C::WARNING_TEXT : C::TEXT2);
    etat_->SetLabelText(n ? tr("{n} ligne(s) modifiée(s) — non enregistrées", {{"n", n}}) : tr("Aucune ligne modifiée"));
}

std::size_t SaisieInventaireDialog::nb_modifiees() const {
    return static_cast<std::size_t>(std::ranges::count_if(lignes_, &LigneInventaire::est_modifiee));
}

// The band -------------------------------------------------------------------------------------------------------

void SaisieInventaireDialog::chercher_reference() {
    const std::string texte = majuscules(rogner(reference_->valeur()));
    if (texte.empty()) return;
    // Reopens the line with what was already counted on it, without asking the server.
    if (places_.contains(texte)) return reprendre(texte);
    const auto article =
        sans_echec(NOM, std::optional<Article>(), [&] { return inventaire_service::trouver(db_, depot_code_, texte); });
    if (article) {
        // The article goes into the band first, because the carton is added to whatever the band
        // holds. A carton content of zero, as for a plain reference, leaves the quantity as
        // loaded.
        prendre(*article);
        return compter_colis(article->colis);
    }
    if (const auto suivi = recherche_articles::chercher_article(db_, texte); suivi && lots_service::gere_lots(db_, suivi->code))
        return compter_ses_lots(suivi->code);
    // The search would propose another one, ready for Enter.
    const std::string motif =
        sans_echec(NOM, std::string(), [&] { return inventaire_service::motif_non_inventoriable(db_, texte); });
    // A failed query gives an empty reason too, so the user then gets the search rather than a
    // message.
    if (motif.empty()) return parcourir(texte);
    messageBox(motif, TITRE, wxOK | wxICON_INFORMATION, this);
    reference_->SetFocus();
    reference_->SelectAll();
}

/// A carton that is scanned counts for what it holds, beside what was counted already.
void SaisieInventaireDialog::compter_colis(const Article::Colis& colis) {
    if (!en_cours_ || colis.contenu <= 0) return;
    designation_->mettre(colis.libelle + " — " + en_cours_->article.designation);
    // The quantity loaded from stock isn't a count, so an untouched line starts from 0. With 40 on
    // record, a first carton of 12 gives 12, not 52; once that is validated, a second one gives
    // 24. en_colis covers a count equal to the stock: with 12 on record and 12 scanned, the next
    // carton still adds to 12.
    quantite_->mettre(
        affichage::quantite((en_cours_->est_modifiee() || en_cours_->en_colis ? en_cours_->quantite : 0) + colis.contenu));
    // Needed when the new text is the same as the loaded one, as with a carton of 12 for a stock
    // of 12: comparing texts alone would see nothing to validate.
    colis_compte_ = true;
    totaliser();
    quantite_->SelectAll();
}

void SaisieInventaireDialog::parcourir(const std::string& texte) {
    ArticleACompter recherche(this, db_, depot_code_, texte);
    recherche.ShowModal();
    if (recherche.choisi)
        prendre(*recherche.choisi);
    else
        reference_->SetFocus();
}

/// Their count is written at once: it is no line of this window.
void SaisieInventaireDialog::compter_ses_lots(const std::string& article_code) {
    // The typed line is settled first, as the band is emptied next, and the lock is checked
    // because this count doesn't wait for the window to be saved.
    if (!quitter_ligne() || !tenir_le_depot()) return;
    vider_bande();
    if (compter_lots(this, db_, depot_code_, article_code)) {
        // Makes fermer answer OK even if the rest is cancelled, since stock has changed already.
        lots_comptes_ = true;
        etat_->SetForegroundColour(C::SUCCESS_TEXT);
        etat_->SetLabelText(
            tr("Lots comptés : {article}", {{"article", lots_service::infos_article(db_, article_code).designation}}));
    }
    reference_->SetFocus();
}

// Three ways out: lots go to their own count, an article with a line is reopened with its edits,
// and a new one is put in the band with its present stock and cost. The new one joins lignes_ only
// when it is validated.
void SaisieInventaireDialog::prendre(const Article& article) {
    if (article.gere_lots) return compter_ses_lots(article.article_code);
    if (places_.contains(article.article_code)) return reprendre(article.article_code);
    if (!quitter_ligne()) return;
    remplit_ = true;
    liste_->deselectionner();
    remplit_ = false;
    remplir_bande({article, article.stock, article.cout});
}

// The code must be in places_, or at() throws. The line is looked up after quitter_ligne, because
// validating may replace or add lines; reopening the article that is in the band thus shows what
// was just typed.
void SaisieInventaireDialog::reprendre(const std::string& article_code) {
    if (quitter_ligne()) remplir_bande(lignes_[places_.at(article_code)]);
}

// Works on a copy, so the line in the list is untouched until valider_ligne writes it back.
void SaisieInventaireDialog::remplir_bande(LigneInventaire ligne) {
    en_cours_ = std::move(ligne);
    colis_compte_ = false;
    // An article without a cost is offered its purchase price. It is kept if the user changes
    // something in the band, and dropped by valider_ligne if nothing was touched.
    if (en_cours_->article.cout == 0 && !en_cours_->est_modifiee()) en_cours_->cout = en_cours_->article.prix_achat;
    reference_->mettre(en_cours_->article.article_code);
    designation_->mettre(en_cours_->article.designation);
    stock_->mettre(affichage::quantite(en_cours_->article.stock));
    // The text shown is remembered beside the exact value: bande_entamee compares against it to
    // notice typing, and lire to give back the unrounded number.
    quantite_->mettre(quantite_chargee_ = affichage::quantite(en_cours_->quantite));
    cout_->mettre(cout_charge_ = affichage::prix(en_cours_->cout));
    for (TextCtrl* champ : {quantite_, cout_}) champ->mark_error(false);
    totaliser();
    quantite_->SetFocus();
    quantite_->SelectAll();
}

// Clearing en_cours_ is what discards unsaved typing: without an article the band never counts as
// begun.
void SaisieInventaireDialog::vider_bande() {
    en_cours_.reset();
    colis_compte_ = false;
    for (TextCtrl* champ : {reference_, designation_, stock_}) champ->mettre("");
    quantite_->mettre(quantite_chargee_ = "0");
    cout_->mettre(cout_charge_ = affichage::prix(0));
    for (TextCtrl* champ : {quantite_, cout_}) champ->mark_error(false);
    totaliser();
    reference_->SetFocus();
}

/// What was typed for one article counts when the user goes on to another.
bool SaisieInventaireDialog::quitter_ligne() {
    return !bande_entamee() || valider_ligne();
}

// Compares texts, not numbers: a field retyped to the same text is no change, while \"5,0\" in
// place of \"5\" is one.
bool SaisieInventaireDialog::bande_entamee() const {
    return en_cours_ && (colis_compte_ || quantite_->valeur() != quantite_chargee_ || cout_->valeur() != cout_charge_);
}

std::optional<double> SaisieInventaireDialog::lire_texte(const TextCtrl* champ) const {
    return champ == cout_ ? affichage::lire_montant(champ->valeur()) : lire_saisie(champ->valeur());
}

void SaisieInventaireDialog::totaliser() {
    // The band's fields are made one after the other, and no total is possible before these two
    // exist.
    if (!cout_ || !total_) return;
    const auto valeur = [this](const TextCtrl* champ, double charge, const std::string& texte_charge) {
        // Uses the exact value while the text is the loaded one, like lire, so that the total
        // isn't worked out from rounded figures. Text that can't be read counts as 0 without a
        // complaint; that is left to validation.
        return en_cours_ && champ->valeur() == texte_charge ? charge : lire_texte(champ).value_or(0);
    };
    total_->mettre(affichage::montant(valeur(quantite_, en_cours_ ? en_cours_->quantite : 0, quantite_chargee_) *
                                      valeur(cout_, en_cours_ ? en_cours_->cout : 0, cout_charge_)));
}

/// What the field says; the exact value that it was filled with while its text stands.
std::optional<double> SaisieInventaireDialog::lire(TextCtrl* champ, double charge, const std::string& texte_charge) {
    const std::string texte(rogner(champ->valeur()));
    const auto lu = texte == texte_charge ? std::optional(charge) : lire_texte(champ);
    // A negative number is refused when typed but accepted when it was loaded and left alone. A
    // stock of -3 thus doesn't prevent the user from correcting just the cost.
    const bool bon = lu && (*lu >= 0 || texte == texte_charge);
    champ->mark_error(!bon);
    if (bon) return lu;
    etat_->SetForegroundColour(C::DANGER_TEXT);
    etat_->SetLabelText(lu ? tr("Une quantité comptée et un coût ne sont jamais négatifs.")
                           : tr("« {texte} » n'est pas un nombre.", {{"texte", texte}}));
    champ->SetFocus();
    champ->SelectAll();
    return {};
}

// Checks the band, writes it to its line and empties it. On false nothing was stored, and the band
// still holds what was typed.
bool SaisieInventaireDialog::valider_ligne() {
    if (!en_cours_) {
        messageBox("Saisissez ou sélectionnez d'abord une référence d'article.", TITRE, wxOK | wxICON_WARNING, this);
        reference_->SetFocus();
        return false;
    }
    const auto quantite = lire(quantite_, en_cours_->quantite, quantite_chargee_);
    // The cost is read only after a good quantity, so that message and focus stay on the first
    // wrong field. An empty cost therefore stands for either failure.
    const auto cout = quantite ? lire(cout_, en_cours_->cout, cout_charge_) : std::nullopt;
    if (!cout) return false;
    // Asked only for a quantity that differs from the loaded one, so reopening a line already
    // confirmed doesn't ask again.
    if (*quantite != en_cours_->quantite && lots_service::quantite_etonnante(*quantite) &&
        messageBox(lots_service::question_quantite(*quantite), "Quantité inhabituelle", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING,
                   this) != wxYES) {
        quantite_->SetFocus();
        quantite_->SelectAll();
        return false;
    }
    // The expected stock and the time of the count are carried over, so a later change of cost
    // alone doesn't move the moment of the count.
    LigneInventaire ligne = {en_cours_->article,       *quantite,           *cout, colis_compte_ || en_cours_->en_colis,
                             en_cours_->stock_attendu, en_cours_->compte_le};
    const std::string code = ligne.article.article_code;
    const auto place = places_.find(code);
    if (*quantite != en_cours_->quantite)
        sans_echec(NOM, [&] {
            // The time is taken before the stock: a count by someone else between the two reads is
            // then later than compte_le. If the server fails, the line keeps its earlier values,
            // and without any, saving takes the stock of that moment as the expected one.
            const std::string instant = db_.maintenant_serveur();
            if (const auto present = inventaire_service::trouver(db_, depot_code_, code))
                ligne.stock_attendu = present->stock, ligne.compte_le = instant;
        });
    // Must come before vider_bande, which would reset the comparison. With a cost of 0 and a
    // proposed price of 8, Enter on an untouched band stores 0, so the line stays unmodified.
    if (!bande_entamee())  // a cost that was only proposed changes nothing
        ligne.cout = place != places_.end() ? lignes_[place->second].cout : ligne.article.cout;
    if (place != places_.end()) {
        // Replaced in place, which keeps the positions in places_ valid; a new article goes to the
        // end for the same reason.
        lignes_[place->second] = ligne;
    } else {
        places_[code] = lignes_.size();
        lignes_.push_back(ligne);
    }
    // Refreshes the pointers held by the list, which adding a line may have left dangling, before
    // the list is asked to show the article.
    montrer_lignes();
    liste_->faire_voir(code);
    vider_bande();
    return true;
}

void SaisieInventaireDialog::sur_touche(wxKeyEvent& e) {
    const int touche = e.GetKeyCode();
    const bool entree = touche == WXK_RETURN || touche == WXK_NUMPAD_ENTER;
    const wxWindow* ici = FindFocus();
    // Escape works in two steps: it first empties the band, dropping what was typed, and closes
    // the window only when the band holds no article.
    if (touche == WXK_ESCAPE)
        en_cours_ ? vider_bande() : fermer();
    else if (e.GetModifiers() == wxMOD_CONTROL && touche == 'S')
        enregistrer();
    else if (ici == reference_ && (entree || (touche == WXK_TAB && !e.ShiftDown() && !rogner(reference_->valeur()).empty())))
        chercher_reference();
    else if (TextCtrl* champ = ici == quantite_ ? quantite_ : ici == cout_ ? cout_ : nullptr; champ && entree) {
        // A scanner types like a keyboard and ends with Enter, so the key may close a scan instead
        // of a number. The line is validated here only when the text turns out not to be an
        // article.
        if (!suivre_scan(champ, majuscules(scan_.lu(*champ, e)))) valider_ligne();
    } else {
        // Keys in a number field are noted for recognising a scan and still passed on; without
        // Skip nothing would appear in the field.
        if (champ) scan_.frapper(*champ, e);
        e.Skip();
    }
}

/// An article that is scanned while a number has the keyboard is the next one to count, never a quantity. False for another text.
bool SaisieInventaireDialog::suivre_scan(TextCtrl* champ, const std::string& code) {
    // The lines in memory are tried before the server. A reason for not being countable also
    // proves that the code is an article, and chercher_reference will then show that reason. A
    // failed query leaves the text to be treated as a number.
    const bool article = !code.empty() && (places_.contains(code) || sans_echec(NOM, false, [&] {
                                               return inventaire_service::trouver(db_, depot_code_, code).has_value() ||
                                                      !inventaire_service::motif_non_inventoriable(db_, code).empty();
                                           }));
    if (!article) return false;
    // Must precede quitter_ligne, or the scanned characters would be validated with the quantity:
    // 5 followed by a scan of 1234 would read as 51234.
    scan_.effacer(*champ);
    // If the present line is refused, the scan is dropped and the user stays on the error; the
    // result is still true, so the caller doesn't validate a second time.
    if (quitter_ligne()) {
        reference_->mettre(code);
        chercher_reference();
    }
    return true;
}

// The end --------------------------------------------------------------------------------------------------------

/// Somebody else may have begun while the server was out of reach: what was counted here waits for him.
bool SaisieInventaireDialog::tenir_le_depot() {
    const auto etat = verrou_.assurer();
    // Once set, the flag survives later checks that find the lock in order, until enregistrer has
    // compared the counts.
    repris_ = repris_ || etat == VerrouPiece::Etat::REPRIS;
    return etat != VerrouPiece::Etat::AILLEURS;
}

/// A count is a difference from the stock of its moment: the same goods, counted by two, would be missing twice. The later one
/// stands.
void SaisieInventaireDialog::garder_les_comptages_des_autres() {
    std::vector<std::string> noms;
    for (LigneInventaire& l : lignes_) {
        const std::string& code = l.article.article_code;
        // Only lines with a time of count are compared, so a change of cost alone is left as it
        // is.
        if (!l.est_modifiee() || l.compte_le.empty() || !inventaire_service::compte_depuis(db_, depot_code_, code, l.compte_le))
            continue;
        // The line becomes an unmodified one with the present figures, which keeps it out of the
        // saving.
        if (const auto present = inventaire_service::trouver(db_, depot_code_, code))
            l = {*present, present->stock, present->cout};
        noms.push_back("•  " + l.article.designation);
    }
    if (noms.empty()) return;
    montrer_lignes();
    constexpr std::size_t NOMMES = 10;
    // With 12 names, ten are shown, followed by an ellipsis.
    if (noms.size() > NOMMES) noms.resize(NOMMES), noms.push_back("…");
    messageBox(tr("Un autre poste a compté ces articles depuis : leur stock reste celui de son inventaire.") + "\n\n" +
                   joindre(noms, "\n"),
               TITRE, wxOK | wxICON_INFORMATION, this);
}

// Any step before the confirmation may stop the saving, and the lines then stay in the window for
// another try.
void SaisieInventaireDialog::enregistrer() {
    if (bande_entamee() && !valider_ligne()) return;
    if (!tenir_le_depot()) return;
    try {
        // The flag is cleared only after the comparison went through; if it throws, the next
        // attempt makes it again.
        if (repris_) garder_les_comptages_des_autres();
        repris_ = false;
    } catch (const std::exception& e) {
        return void(messageBox(refus::raison(e), "Erreur", wxOK | wxICON_ERROR, this));
    }
    // What it replaces is the stock of now: others have sold since the window opened.
    std::unordered_map<std::string, double> presents;
    // If this read fails, the stock known from loading stands in for each article not found in the
    // map.
    sans_echec(NOM, [&] {
        for (const Article& a : lire_depot()) presents[a.article_code] = a.stock;
    });
    std::vector<inventaire_service::Comptage> comptages;
    std::vector<std::string> bouges;
    std::string details;
    for (const LigneInventaire& l : lignes_) {
        if (!l.est_modifiee()) continue;
        comptages.push_back(l.comptage());
        const auto present = presents.find(l.article.article_code);
        // avant is the stock now and attendu the stock when the article was counted. Without a
        // recorded moment the two are the same, and the typed quantity becomes the final stock.
        const double avant = present == presents.end() ? l.article.stock : present->second,
                     attendu = l.stock_attendu.value_or(avant);
        const bool quantite = comptages.back().quantite_changee();
        // Warns when the stock had already moved between loading and the count, as the user may
        // have counted before or after that movement.
        if (quantite && attendu != l.article.stock) bouges.push_back(l.article.designation);
        // Only ten lines are described, but the loop goes on, so this test must stay below the
        // lines that collect the counts and the moved articles.
        if (comptages.size() > 10) continue;
        // Applies the difference found at the count to the stock of now: 10 expected, 8 counted
        // and 3 sold since gives 7 + 8 - 10 = 5. Rounding to six decimals removes the residue of
        // binary fractions. The figure serves the question only; the service receives the counts.
        const double apres = quantite ? arrondi(avant + l.quantite - attendu, 6) : avant;
        if (!peut_voir_couts()) {
            details +=
                "\n  • " + tr_valeur(l.article.designation, affichage::quantite(avant) + " → " + affichage::quantite(apres));
            continue;
        }
        details += "\n" + tr("  • {designation} : {avant} → {apres}  (coût unit. {cout_avant} → {cout_apres}, total {total})",
                             {{"designation", l.article.designation},
                              {"avant", affichage::quantite(avant)},
                              {"apres", affichage::quantite(apres)},
                              {"cout_avant", affichage::montant(l.article.cout)},
                              {"cout_apres", affichage::montant(l.cout)},
                              {"total", affichage::montant(apres * l.cout)}});
    }
    if (comptages.empty()) {
        messageBox("Aucune ligne modifiée : rien à enregistrer.", TITRE, wxOK | wxICON_INFORMATION, this);
        return;
    }
    if (comptages.size() > 10) details += "\n" + tr("  … et {n} autre(s).", {{"n", comptages.size() - 10}});
    if (!bouges.empty()) {
        const std::size_t n = bouges.size();
        if (n > 10) bouges.resize(10);
        details +=
            "\n\n" + tr("⚠ {n} article(s) ont été vendus ou reçus pendant ce comptage : {noms}. Recomptez-les s'ils l'ont été "
                        "après votre comptage.",
                        {{"n", n}, {"noms", joindre(bouges, ", ") + (n > 10 ? "…" : "")}});
    }
    const std::string question = tr("Confirmer l'enregistrement de {n} ligne(s) d'inventaire ?", {{"n", comptages.size()}}) +
                                 "\n" + tr("Les valeurs actuelles du stock seront écrasées par celles saisies.") + "\n" + details;
    if (messageBox(question, "Confirmer la saisie d'inventaire", wxYES_NO | wxICON_QUESTION, this) != wxYES) return;
    try {
        patienter(
            this, TITRE, db_,
            [&](DatabaseWorker& db, const Avancement&) {
                // The number is given by the service at this moment and may differ from the
                // preview in the title.
                numero_ = inventaire_service::enregistrer(db, depot_code_, comptages, rbac().user().texte("employe_code"));
            },
            Attente::JUSQU_AU_BOUT);
    } catch (const std::exception& e) {
        messageBox(e.what(), "Erreur", wxOK | wxICON_ERROR, this);
        // The window stays open with its lines, so a failed saving loses no count.
        return;
    }
    messageBox(tr("Inventaire « {numero} » enregistré ({n} ligne(s)).", {{"numero", numero_}, {"n", comptages.size()}}), TITRE,
               wxOK | wxICON_INFORMATION, this);
    EndModal(wxID_OK);
}

// Shared by the Cancel button, Escape and the close box, so that none of them skips the question
// about unsaved lines.
void SaisieInventaireDialog::fermer() {
    if ((nb_modifiees() > 0 || bande_entamee()) &&
        messageBox("Des lignes ont été modifiées mais pas enregistrées. Quitter sans enregistrer ?", "Confirmer",
                   wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
        return;
    EndModal(lots_comptes_ ? wxID_OK : wxID_CANCEL);
}

// With a single depot no question is asked; with none, the choice can only be cancelled, so
// depots[choisi] isn't reached. True means that an inventory was saved or lots were counted; a
// refused lock gives false.
bool saisir_inventaire(wxWindow* parent, DatabaseWorker& db) {
    const auto depots = inventaire_service::lister_depots_a_compter(db);
    std::size_t choisi = 0;
    if (depots.size() != 1) {
        ChoixDepot choix(parent, depots);
        if (choix.ShowModal() != wxID_OK) return false;
        choisi = choix.choisi();
    }
    return SaisieInventaireDialog(parent, db, depots[choisi].valeur.texte()).ShowModal() == wxID_OK;
}

static const commandes_fenetre::Lancement SAISIE({
    .id = "saisie_inventaire",
    .lancer = [](FenetrePrincipale& f) { return saisir_inventaire(&f, *f.db()); },
    .recharge = {"inventaire", "mouvements", "journal_stock", "stock"},
    .fait = a_traduire("Inventaire enregistré."),
});

/*
 * Lets the user edit two sets of discount rates for a client, by article and by family, through
 * one set of methods that take the Liste to work on. montrer loads both copies of the rates, taux
 * and lus; ajouter and retirer change taux alone and have rafraichir redraw the view. modifiees
 * compares the two copies, and ecrire writes the sets that differ, so nothing reaches the database
 * before it is called. filtrer decides which articles can be chosen, from the family and the
 * letters typed.
 */
#include "ui/tiers/remises_client.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "ui/outils/formulaire.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using ui::C, ui::ECART;

// filtrer also takes a full page of this size as the sign that there may be more articles, and
// counts them only then.
static constexpr std::int64_t ARTICLES_MAX = 200;  // that a choice offers
static constexpr int DELAI_RECHERCHE = 200;        // ms after the last keystroke

// The order matters: construire creates the fields of both lists, and only then can the families
// be filled in and filtrer be called, since it writes into articles_.champ.
RemisesClient::RemisesClient(wxWindow* parent, DatabaseWorker& db)
    : ui::Panel(parent),
      db_(db),
      articles_{REMISES_CLIENTS_ARTICLES, ARTICLES, "article_code"},
      familles_{REMISES_CLIENTS_FAMILLES, FAMILLES_ARTICLES, "famille_code"} {
    SetBackgroundColour(C::SURFACE);
    familles_.choix = modeles::choix_parmi(db, FAMILLES_ARTICLES, "est_actif = 1");
    ui::Entrees familles = {"(Toutes les familles)"};
    for (const auto& famille : familles_.choix) familles.push_back(famille.libelle);

    famille_ = new ui::Choice(this, familles);
    famille_->SetSelection(0);
    famille_->SetMinSize(FromDIP(wxSize(180, -1)));
    famille_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { filtrer(); });
    recherche_ = new ui::SearchCtrl(this, "Code ou désignation…");
    recherche_->SetMinSize(FromDIP(wxSize(180, -1)));
    // StartOnce on a running timer starts it afresh, so a quick typist causes one search, 200 ms
    // after the last letter, and not one for each letter.
    recherche_->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { attente_.StartOnce(DELAI_RECHERCHE); });
    // Enter goes on to the rate: the article is found.
    recherche_->Bind(wxEVT_SEARCH, [this](wxCommandEvent&) {
        filtrer();
        articles_.saisie->SetFocus();
        articles_.saisie->SelectAll();
    });
    attente_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { filtrer(); });
    nombre_ = new ui::StaticText(this, "", ui::font(9), C::TEXT2);
    auto* filtre = new wxBoxSizer(wxHORIZONTAL);
    filtre->Add(famille_, 1, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ECART));
    filtre->Add(recherche_, 1, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ECART));
    filtre->Add(nombre_, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ECART));

    auto* notice = new ui::StaticText(
        this,
        "Remise générale du client : voir l'onglet Commercial. Une remise négociée ci-dessous, sur un article ou sa famille, "
        "l'emporte si elle est plus favorable (ou se cumule, selon le paramètre applicatif).",
        ui::font(9), C::TEXT2);
    notice->Wrap(FromDIP(650));

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(notice, 0, wxALL, FromDIP(ECART));
    pile->Add(construire(articles_, "Remise par article", "Article", 448, filtre), 1, wxEXPAND);
    pile->Add(construire(familles_, "Remise par famille d'articles", "Famille", 320), 1, wxEXPAND);
    auto* marge = new wxBoxSizer(wxVERTICAL);
    marge->Add(pile, 1, wxEXPAND | wxALL, FromDIP(ECART));
    SetSizer(marge);

    // The filter has one entry more than familles_.choix, "(Toutes les familles)". It is left out
    // here so that entry i of the field is choix[i], which ajouter relies on.
    familles_.champ->remplir({familles.begin() + 1, familles.end()});
    // This entry has no match in choix, so ajouter does nothing when it is selected: index 0 is
    // not below a size of 0.
    if (familles_.choix.empty()) familles_.champ->remplir({"(aucune famille)"});
    filtrer();
}

// Builds the title, the entry row, the view and the delete button of one list. The handlers keep a
// reference to liste, so it must live as long as the controls; articles_ and familles_ do, as
// members of the panel.
wxSizer* RemisesClient::construire(Liste& liste, const char* titre, const char* colonne, int largeur, wxSizer* filtre) {
    liste.champ = new ui::Choice(this);
    liste.champ->SetMinSize(FromDIP(wxSize(largeur, -1)));
    liste.saisie = new ui::TextCtrl(this, "", wxTE_RIGHT | wxTE_PROCESS_ENTER);
    liste.saisie->SetMinSize(FromDIP(wxSize(70, -1)));
    liste.saisie->Bind(wxEVT_TEXT_ENTER, [this, &liste](wxCommandEvent&) { ajouter(liste); });

    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* element, int part = 0) {
        rangee->Add(element, part, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ECART));
    };
    poser(liste.champ, 1);
    poser(liste.saisie);
    poser(new ui::StaticText(this, "%"));
    poser(new ui::Button(this, "+  Ajouter", [this, &liste] { ajouter(liste); }));

    liste.vue = new VirtualListCtrl(this, {{{colonne, "nom", 380}, {"Taux %", "taux", 80, cellule::nombre}}});
    liste.vue->set_texte_vide(tr("Aucune remise."));
    liste.vue->SetMinSize(FromDIP(wxSize(-1, 110)));
    // Other keys are skipped on to the list, which would lose its arrow keys otherwise.
    liste.vue->Bind(wxEVT_KEY_DOWN, [this, &liste](wxKeyEvent& e) {
        if (e.GetKeyCode() == WXK_DELETE)
            retirer(liste);
        else
            e.Skip();
    });
    auto* pile = new wxBoxSizer(wxVERTICAL);
    const auto ranger = [&](auto* element, int part = 0) { pile->Add(element, part, wxEXPAND | wxBOTTOM, FromDIP(6)); };
    ranger(sep_label(this, titre));
    if (filtre) ranger(filtre);
    ranger(rangee);
    ranger(liste.vue, 1);
    pile->Add(new ui::Button(this, "✕ Supprimer la ligne sélectionnée",
                             {.action = [this, &liste] { retirer(liste); }, .habit = ui::Habit::DANGER}),
              0, wxBOTTOM, FromDIP(ECART));
    return pile;
}

/// The first articles that a family and a few letters leave.
void RemisesClient::filtrer() {
    // Enter or a change of family can come while the delay still runs; without the stop, the same
    // search would run a second time.
    attente_.Stop();
    modeles::Recherche recherche{.texte = std::string(rogner(recherche_->valeur())), .tri = "designation"};
    recherche.et("est_actif = 1 AND " + articles_model::hors_abonnement());
    // Entry 0 sets no condition on the family. The others are shifted by one: entry 3 of the
    // filter is familles_.choix[2].
    if (const int i = famille_->GetSelection(); i > 0)
        recherche.criteres.mettre("famille_code", familles_.choix[static_cast<std::size_t>(i) - 1].valeur);
    articles_.choix.clear();
    ui::Entrees designations;
    for (const Row& article : modeles::search(db_, ARTICLES, recherche, {ARTICLES_MAX, 0})) {
        articles_.choix.push_back({article["code"], article.texte("designation")});
        designations.push_back(article.texte("designation"));
    }
    auto n = std::ssize(articles_.choix);
    // Fewer rows than the limit are already the full number. With 200 rows read, the count is
    // asked for: 350 gives "200 premiers sur 350", while exactly 200 gives "200 articles".
    if (n == ARTICLES_MAX) n = modeles::count_search(db_, ARTICLES, recherche);
    nombre_->SetLabelText(n > ARTICLES_MAX ? tr("{max} premiers sur {n} — affinez la recherche",
                                                {{"max", ARTICLES_MAX}, {"n", affichage::entier(n)}})
                          : n > 1          ? tr("{n} articles", {{"n", n}})
                                           : tr("{n} article", {{"n", n}}));
    articles_.champ->remplir(designations.empty() ? ui::Entrees{"(aucun article)"} : designations);
    articles_.champ->SetSelection(0);
    Layout();  // the number takes another width
}

void RemisesClient::montrer(const std::string& client) {
    for (Liste* liste : {&articles_, &familles_}) {
        liste->lus.clear();
        liste->noms.clear();
        // The LEFT JOIN keeps a discount whose code no longer has a record, so it stays visible
        // and is not lost when the set is rewritten.
        for (const Row& remise :
             db_.fetch_all("SELECT r." + std::string(liste->colonne) + " AS code, r.taux_remise, f." + liste->fiches.libelle +
                               " AS nom FROM " + liste->modele.table + " r LEFT JOIN " + liste->fiches.table +
                               " f ON f.code = r." + liste->colonne + " WHERE r.client_code = ?",
                           {client})) {
            liste->lus[remise.texte("code")] = remise.reel("taux_remise");
            liste->noms[remise.texte("code")] = remise.texte("nom");
        }
        // Both copies start out equal, which is what makes modifiees answer false until something
        // is changed.
        liste->taux = liste->lus;
        rafraichir(*liste);
    }
}

// Compares contents, not actions: a rate of 5 that is removed and then typed again as 5 counts as
// no change.
bool RemisesClient::modifiees() const {
    return articles_.taux != articles_.lus || familles_.taux != familles_.lus;
}

// Hands over the whole set of a list, not the differences, so a removed discount is simply missing
// from the rows. lus is left as it was: modifiees goes on answering true until montrer reads the
// client again.
void RemisesClient::ecrire(const std::string& client) const {
    for (const Liste* liste : {&articles_, &familles_}) {
        if (liste->taux == liste->lus) continue;
        std::vector<Row> lignes;
        for (const auto& [code, taux] : liste->taux) lignes.push_back({{liste->colonne, code}, {"taux_remise", taux}});
        modeles::reecrire(db_, liste->modele, {{"client_code", client}}, lignes);
    }
}

// Adds the chosen entry or replaces its rate, as the map holds one rate for each code. An empty
// rate counts as 0; text that cannot be read, or a rate outside 0 to 100, brings a message and
// leaves the list as it was.
void RemisesClient::ajouter(Liste& liste) {
    const int i = liste.champ->GetSelection();
    if (i < 0 || i >= std::ssize(liste.choix)) return;
    const std::string saisi = liste.saisie->valeur();
    const auto taux = rogner(saisi).empty() ? std::optional(0.0) : lire_saisie(saisi);
    const auto refuser = [&](const char* message) {
        ui::messageBox(message, "Erreur", wxOK | wxICON_WARNING, this);
        liste.saisie->SetFocus();
        liste.saisie->SelectAll();
    };
    if (!taux) return refuser("Taux de remise invalide.");
    if (*taux < 0 || *taux > 100) return refuser("Le taux de remise doit être compris entre 0 et 100.");
    const auto& choisi = liste.choix[static_cast<std::size_t>(i)];
    const std::string code = choisi.valeur.texte();
    liste.taux[code] = *taux;
    liste.noms[code] = choisi.libelle;
    rafraichir(liste);
    // The view shows the rows in the order of the map, so the distance from its start is the row
    // number: after codes A and C, a new B is selected at row 1.
    liste.vue->selectionner(std::distance(liste.taux.begin(), liste.taux.find(code)));
    // Ready for the next one.
    if (&liste == &articles_) {
        recherche_->SetFocus();
        recherche_->SelectAll();
    }
}

void RemisesClient::retirer(Liste& liste) {
    const Row* choisie = liste.vue->get_selected();
    if (!choisie) return;
    // The code is taken from the selected row before rafraichir gives the view new rows.
    liste.taux.erase(choisie->texte("code"));
    rafraichir(liste);
}

void RemisesClient::rafraichir(Liste& liste) {
    std::vector<Row> lignes;
    for (const auto& [code, taux] : liste.taux) {
        const std::string& nom = liste.noms[code];
        // A discount without a name shows its code instead. Its code also travels in the row,
        // though no column shows it, because retirer needs it.
        lignes.push_back({{"code", code}, {"nom", nom.empty() ? code : nom}, {"taux", affichage::quantite(taux, 4)}});
    }
    liste.vue->set_data(std::move(lignes));
}

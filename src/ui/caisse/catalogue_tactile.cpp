#include "ui/caisse/catalogue_tactile.h"

#include "services/societe/modules_optionnels.h"
#include "ui/caisse/bande_tactile.h"
#include "ui/outils/ecran.h"
#include "ui/outils/patienter.h"
#include "utils/langues.h"

using tactile::Bouton;
using ui::C;

static constexpr int ECART = 8, DELAI_RECHERCHE_MS = 180;

CatalogueTactile::CatalogueTactile(wxWindow* parent, DatabaseWorker& db, const Montants& montants, Options options)
    : Panel(parent),
      db_(db),
      montants_(montants),
      options_(std::move(options)),
      stock_ouvert_(!options_.depot.empty() && modules_optionnels::module_ouvert(db, Module::STOCK)),
      // On a low screen a third row is worth more than larger photos.
      tuile_mini_(FromDIP(wxSize(158, !catalogue_pos::est_illustre(db)                 ? 92
                                      : ecran::zone_pour(parent).height < FromDIP(700) ? 130
                                                                                       : 150))),
      familles_(catalogue_pos::familles(db)),
      photos_(db, [this](const std::string& nom, const TuileArticle::Photo& photo) {
          for (auto* tuile : tuiles_)
              if (tuile->image() == nom) tuile->mettre_photo(photo);
      }) {
    SetBackgroundColour(C::BG);
    std::vector<std::string> noms{tr("Tous les articles")};
    for (const auto& famille : familles_) noms.push_back(famille.libelle);
    bande_ = new BandeTactile(this, noms, [this](int i) {
        famille_ = i == 0 ? "" : familles_[static_cast<std::size_t>(i - 1)].code;
        page_ = 0;
        charger();
    });
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(bande_, 0, wxEXPAND | wxBOTTOM, FromDIP(ECART));
    pile->Add(creer_recherche(), 0, wxEXPAND | wxBOTTOM, FromDIP(ECART));
    grille_ = new ui::Panel(this);
    vn_theme::a_peindre(grille_, [this](vn_theme::Contexte& p) {
        if (!vide_) return;
        double y = FromDIP(12);
        const auto ecrire = [&](const std::string& texte, const wxFont& police) {
            const auto t = vn_theme::mesurer(*p.gc, texte, police, C::TEXT2);
            p.gc->DrawText(ui::a_lire(texte), p.x(FromDIP(12), t.l), y);
            y += t.h + FromDIP(6);
        };
        ecrire(tr("Aucun article à vendre ici."), ui::bold(12));
        if (sans_article_) ecrire(tr("Créez vos articles dans la gestion, puis revenez à la caisse."), ui::font(11));
    });
    pile->Add(grille_, 1, wxEXPAND);
    SetSizer(pile);
    grille_->Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        CallAfter([this] { disposer(); });
        e.Skip();
    });
}

wxSizer* CatalogueTactile::creer_recherche() {
    recherche_ = new ui::SearchCtrl(this, "Code-barres, code ou nom");
    recherche_->SetFont(ui::font(14));
    recherche_->SetMinSize(FromDIP(wxSize(-1, 44)));
    // A scanner types its thirteen digits in no time: the page waits until it is done.
    recherche_->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { attente_.StartOnce(DELAI_RECHERCHE_MS); });
    recherche_->Bind(wxEVT_SEARCH_CANCEL, [this](wxCommandEvent&) { recommencer(); });
    attente_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        // What was scanned waits for its server: asked now, the page would hold the windows up behind it.
        if (ui::base_au_travail()) return void(attente_.StartOnce(DELAI_RECHERCHE_MS));
        page_ = 0;
        charger();
    });
    const auto fleche = [this](const char* signe, int sens) {
        return new Bouton(this, signe, [this, sens] { tourner(sens); }, {.taille = {64, 44}, .police = ui::bold(14)});
    };
    avant_ = fleche("◀", -1), apres_ = fleche("▶", 1);
    numero_ = new ui::StaticText(this, "", ui::bold(11), C::TEXT2, wxALIGN_CENTRE_HORIZONTAL | wxST_NO_AUTORESIZE);
    numero_->SetMinSize(FromDIP(wxSize(84, -1)));
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(recherche_, 1, wxALIGN_CENTER_VERTICAL);
    rangee->Add(avant_, 0, wxLEFT, FromDIP(ECART));
    rangee->Add(numero_, 0, wxALIGN_CENTER_VERTICAL);
    rangee->Add(apres_);
    return rangee;
}

catalogue_pos::Filtre CatalogueTactile::filtre() const {
    return {famille_, recherche_->valeur()};
}

void CatalogueTactile::recommencer() {
    attente_.Stop();
    recherche_->mettre("");
    page_ = 0;
    if (affiche_ != std::pair(std::string(), 0)) charger();
}

void CatalogueTactile::tourner(int pas) {
    const int page = std::clamp(page_ + pas, 0, pages_ - 1);
    if (std::exchange(page_, page) != page) montrer_page();
}

/// As many tiles as fit, all of one size, over the whole grid. The first article stays on the page.
void CatalogueTactile::disposer() {
    const wxSize place = grille_->GetClientSize();
    const int ecart = FromDIP(ECART);
    if (place.x < tuile_mini_.x || place.y < tuile_mini_.y) return;
    const int colonnes = std::max(1, (place.x + ecart) / (tuile_mini_.x + ecart)),
              rangs = std::max(1, (place.y + ecart) / (tuile_mini_.y + ecart)), nombre = colonnes * rangs;
    const wxSize taille((place.x - (colonnes - 1) * ecart) / colonnes, (place.y - (rangs - 1) * ecart) / rangs);
    while (static_cast<int>(tuiles_.size()) < nombre) tuiles_.push_back(new TuileArticle(grille_, options_.toucher, {150, 96}));
    for (int i = 0; i < static_cast<int>(tuiles_.size()); ++i) {
        auto* tuile = tuiles_[static_cast<std::size_t>(i)];
        tuile->SetSize(i % colonnes * (taille.x + ecart), i / colonnes * (taille.y + ecart), taille.x, taille.y);
        tuile->Show(i < nombre && !vide_);
    }
    if (nombre == par_page_) return;
    const int premier = page_ * par_page_;
    par_page_ = nombre;
    page_ = premier / nombre;
    charger();
}

void CatalogueTactile::charger() {
    total_.reset();
    montrer_page();
}

void CatalogueTactile::montrer_page() {
    attente_.Stop();
    if (par_page_ > 0) try {
            lire_page();
        } catch (const ErreurBase& e) {
            // Without its server the till goes on with what it shows: a notice has said so.
            if (e.genre != ErreurBase::CONNEXION) throw;
            affiche_.reset();
        }
}

void CatalogueTactile::lire_page() {
    const auto filtre = this->filtre();
    if (!total_) total_ = static_cast<int>(catalogue_pos::nombre(db_, filtre));
    pages_ = std::max(1, (*total_ + par_page_ - 1) / par_page_);
    page_ = std::min(page_, pages_ - 1);
    const auto articles = catalogue_pos::articles(db_, filtre, {par_page_, page_ * par_page_});
    std::unordered_map<std::string, double> stocks;
    if (stock_ouvert_) {
        std::vector<std::string> codes;
        for (const auto& article : articles) codes.push_back(article.code);
        stocks = catalogue_pos::stocks(db_, options_.depot, codes);
    }
    for (std::size_t i = 0; i < static_cast<std::size_t>(par_page_); ++i)
        if (i < articles.size())
            montrer(articles[i], tuiles_[i], stocks);
        else
            tuiles_[i]->mettre({});
    affiche_ = {filtre.texte, page_};
    if (!articles.empty() || (filtre.famille_code.empty() && filtre.texte.empty())) sans_article_ = articles.empty();
    if (std::exchange(vide_, articles.empty()) != vide_)
        for (int i = 0; i < par_page_; ++i) tuiles_[static_cast<std::size_t>(i)]->Show(!vide_);
    grille_->Refresh();
    numero_->SetLabelText(std::to_string(page_ + 1) + " / " + std::to_string(pages_));
    avant_->Enable(page_ > 0);
    apres_->Enable(page_ + 1 < pages_);
}

std::string CatalogueTactile::prix(const std::string& article_code) const {
    try {
        const PrixArticle& prix = options_.prix().prix(article_code);
        return prix.prix_libre ? tr("Prix libre") : montants_(prix.pu_ttc);
    } catch (const ErreurMetier&) {
        return {};  // it can't be sold to this client
    }
}

void CatalogueTactile::accorder(const std::string& article_code) {
    const auto se_trompe = [&](const TuileArticle* tuile) {
        return tuile->contenu().article.code == article_code && tuile->contenu().prix != prix(article_code);
    };
    if (std::ranges::any_of(tuiles_, se_trompe)) charger();
}

void CatalogueTactile::montrer(const catalogue_pos::Article& article, TuileArticle* tuile,
                               const std::unordered_map<std::string, double>& stocks) {
    TuileArticle::Contenu contenu{.article = article, .prix = prix(article.code), .photo = photos_.photo(article.image)};
    if (stock_ouvert_ && article.suivi_stock && article.type_article != "SERVICE" && article.type_article != "COMPOSE") {
        const auto connu = stocks.find(article.code);
        contenu.stock = connu == stocks.end() ? 0 : connu->second;
    }
    tuile->mettre(std::move(contenu));
}

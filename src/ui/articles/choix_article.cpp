#include "ui/articles/choix_article.h"

#include "base/textes.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/tb_list_ctrl.h"
#include "ui/outils/widgets.h"
#include "utils/langues.h"

using namespace ui;
using recherche_articles::Article;

namespace {

class ChoixArticle : public Dialog {
public:
    ChoixArticle(wxWindow* parent, DatabaseWorker& db, std::string_view texte, std::optional<bool> abonnement)
        : Dialog(parent, "Recherche article"),
          db_(db),
          abonnement_(abonnement) {
        auto* corps = new Panel(this);
        auto* barre = new wxBoxSizer(wxHORIZONTAL);
        texte_ = new SearchCtrl(corps, "Code ou désignation…");
        texte_->mettre(texte);
        barre->Add(texte_, 1, wxALIGN_CENTER_VERTICAL);
        depot_ = choix(barre, corps, "Tous les dépôts", depots_,
                       filtrer_depots(db, modeles::choix_parmi(db, DEPOTS, "est_actif = 1"), "VENTE"));
        famille_ = choix(barre, corps, "Toutes les familles", familles_,
                         modeles::choix_parmi(db, FAMILLES_ARTICLES,
                                              abonnement == false ? articles_model::familles_hors_abonnement() : std::string()));
        barre->Add(new Button(corps, "Chercher", [this] { chercher(); }), 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ECART));

        liste_ = new TbListCtrl(corps);
        liste_->set_stretch_columns({1});
        montrer({});
        liste_->set_texte_vide(tr("Tapez un code, un code-barres ou une partie de la désignation, puis Entrée."));
        auto* sizer = new wxBoxSizer(wxVERTICAL);
        sizer->Add(barre, 0, wxEXPAND);
        sizer->Add(liste_, 1, wxEXPAND | wxTOP, FromDIP(10));
        corps->SetSizer(sizer);
        composer(nullptr, corps,
                 {new Button(this, "Annuler", {.id = wxID_CANCEL}),
                  new Button(this, "Sélectionner", {.action = [this] { choisir(); }, .habit = Habit::PRIMAIRE})});
        SetSize(FromDIP(wxSize(820, 480)));
        CentreOnParent();

        for (const auto& evenement : {wxEVT_SEARCH, wxEVT_TEXT_ENTER})
            texte_->Bind(evenement, [this](wxCommandEvent&) { chercher(); });
        texte_->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
            if (e.GetKeyCode() == WXK_DOWN)
                liste_->prendre_clavier();
            else if (e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER)
                chercher();
            else
                e.Skip();
        });
        liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { choisir(); });
        texte_->SetFocus();
        if (!texte.empty() || abonnement == true) chercher();
    }

    std::optional<Article> choisi;

private:
    Choice* choix(wxSizer* barre, wxWindow* parent, const char* tous, std::vector<std::string>& codes,
                  const std::vector<modeles::Choix>& entrees) {
        auto* widget = new Choice(parent, {tous});
        codes.emplace_back();
        for (const auto& [valeur, libelle] : entrees) {
            widget->ajouter(libelle);
            codes.push_back(valeur.texte());
        }
        widget->SetSelection(0);
        widget->SetMinSize(FromDIP(wxSize(150, -1)));
        widget->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { chercher(); });
        barre->Add(widget, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ECART));
        return widget;
    }

    void montrer(std::vector<TbListCtrl::Ligne> lignes) {
        const int depot = depot_->GetSelection();
        liste_->populate({{"Code", 130},
                          {"Désignation", 300},
                          {"Prix HT", 110, Alignement::DROITE},
                          {depot > 0 ? tr("Dispo. {depot}", {{"depot", depot_->valeur()}}) : "Stock dispo.", 130,
                           Alignement::DROITE}},
                         std::move(lignes));
    }

    void chercher() {
        const std::string texte(rogner(texte_->valeur()));
        const std::string famille = familles_[static_cast<std::size_t>(famille_->GetSelection())];
        if (texte.empty() && famille.empty() && abonnement_ != true) return;
        articles_ =
            recherche_articles::rechercher_articles(db_, {.texte = texte,
                                                          .depot_code = depots_[static_cast<std::size_t>(depot_->GetSelection())],
                                                          .famille_code = famille,
                                                          .abonnement = abonnement_});
        std::vector<TbListCtrl::Ligne> lignes;
        for (const Article& a : articles_)
            lignes.push_back({a.code, a.designation, montant_affiche(a.prix_vente_ht), quantite_affichee(a.stock_disponible)});
        liste_->set_texte_vide(tr("Aucun article ne correspond."));
        montrer(std::move(lignes));
        if (articles_.empty()) return texte_->SetFocus();
        liste_->selectionner(0);
        liste_->SetFocus();
    }

    void choisir() {
        const int i = liste_->get_selected_row();
        if (i < 0) return;
        choisi = articles_[static_cast<std::size_t>(i)];
        EndModal(wxID_OK);
    }

    DatabaseWorker& db_;
    const std::optional<bool> abonnement_;
    SearchCtrl* texte_;
    Choice *depot_, *famille_;
    std::vector<std::string> depots_, familles_;
    TbListCtrl* liste_;
    std::vector<Article> articles_;
};

}  // namespace

std::optional<Article> choisir_article(wxWindow* parent, DatabaseWorker& db, std::string_view texte,
                                       std::optional<bool> abonnement) {
    ChoixArticle dialogue(parent, db, texte, abonnement);
    dialogue.ShowModal();
    return dialogue.choisi;
}

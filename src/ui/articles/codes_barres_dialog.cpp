// The window that gives barcodes to many articles.

#include "base/textes.h"
#include "db/database_worker.h"
#include "modules/articles_model.h"
#include "services/articles/codes_barres.h"
#include "ui/articles/choix_article.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/patienter.h"
#include "ui/outils/refus.h"
#include "ui/outils/searchable_combo_box.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <array>

using codes_barres::Portee;

namespace {

// Choosing a scope, finding its articles and giving them codes are separate steps: portee() reads
// the radio buttons, code() what the scope needs, cibles() the articles, and executer() runs them
// in that order, asks for confirmation where it must and hands the result to montrer(). Nothing is
// written before codes_barres::attribuer().
class GenerationCodesBarresDialog : public ui::Dialog {
public:
    GenerationCodesBarresDialog(wxWindow* parent, DatabaseWorker& db) : Dialog(parent, "Générer des codes-barres"), db_(db) {
        aide_ = "etiquettes";
        corps_ = new ui::Panel(this);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(sep_label(corps_, "Portée de la génération"), 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        const char* titres[] = {"Tous les articles qui n'ont pas de code-barres",
                                "Tous les articles, en écrasant les codes-barres existants", "Un seul article",
                                "Une famille d'articles"};
        for (std::size_t i = 0; i < portees_.size(); ++i) {
            // The first button opens the group, and the others join it, so that one excludes the
            // rest. Their order must be that of the values of Portee, since portee() casts the
            // position.
            portees_[i] = new ui::RadioButton(corps_, titres[i], i == 0 ? wxRB_GROUP : 0);
            portees_[i]->Bind(wxEVT_RADIOBUTTON, [this](wxCommandEvent&) { adapter(); });
            pile->Add(portees_[i], 0, wxBOTTOM, FromDIP(ui::ECART));
        }

        auto* choix = new ui::Panel(corps_);
        auto* ligne = new wxBoxSizer(wxHORIZONTAL);
        ligne->Add(article_ = new FormField(choix, "Article", {.indice = "Référence ou code-barres"}), 1);
        ligne->Add(new ui::Button(choix, "Choisir...",
                                  [this] {
                                      if (const auto choisi = choisir_article(this, db_)) article_->mettre(choisi->code);
                                  }),
                   0, wxTOP | wxLEFT, FromDIP(FieldBox::HAUTEUR_ETIQUETTE));
        choix->SetSizer(ligne);
        pile->Add(choix_article_ = choix, 0, wxEXPAND);

        ui::Entrees entrees;
        // `familles_` and `entrees` are filled side by side: code() uses the position chosen in
        // the combo as an index into `familles_`.
        for (const Row& famille : db_.fetch_all("SELECT code, libelle FROM familles_articles WHERE " +
                                                articles_model::familles_hors_abonnement() + " ORDER BY libelle")) {
            familles_.push_back(famille.texte("code"));
            entrees.push_back(familles_.back() + " — " + famille.texte("libelle"));
        }
        auto* boite = new FieldBox(corps_, "Famille d'articles");
        boite->poser(famille_ = new SearchableComboBox(boite, entrees.empty() ? "(aucune famille)" : "Code ou libellé"));
        famille_->set_items(std::move(entrees));
        pile->Add(choix_famille_ = boite, 0, wxEXPAND);
        pile->Add(bilan_ = new ui::StaticText(corps_, "", ui::font(10), ui::C::TEXT2), 0, wxEXPAND | wxTOP, FromDIP(ui::ECART));
        corps_->SetSizer(pile);
        corps_->SetMinSize(FromDIP(wxSize(520, -1)));
        choix_article_->Hide();
        choix_famille_->Hide();
        composer(new ui::Entete(this, "Générer des codes-barres"), corps_,
                 {new ui::Button(this, "Fermer", {.id = wxID_CANCEL}),
                  new ui::Button(this, "Exécuter", {.action = [this] { executer(); }, .habit = ui::Habit::PRIMAIRE})});
        // Last, because it lays out and fits the whole window, which needs the header and buttons
        // that composer() has just placed.
        adapter();
    }

private:
    Portee portee() const {
        // Should no button be ticked, the first scope is taken.
        const auto cochee = std::ranges::find_if(portees_, [](const auto* p) { return p->GetValue(); });
        return static_cast<Portee>(cochee == portees_.end() ? 0 : cochee - portees_.begin());
    }

    // Only the field that the scope needs is shown, and the window shrinks or grows with it. What
    // was typed in a hidden field is kept, but code() doesn't look at it.
    void adapter() {
        choix_article_->Show(portee() == Portee::ARTICLE);
        choix_famille_->Show(portee() == Portee::FAMILLE);
        Layout();
        Fit();
    }

    /// Of the article or the family; none when it is still to be chosen.
    std::optional<std::string> code() {
        if (portee() == Portee::ARTICLE) {
            // Looked up from the text at each call, so a reference typed by hand and one put there
            // by the "Choisir..." button go the same way.
            const auto article = recherche_articles::chercher_article(db_, article_->valeur());
            return article ? std::optional(article->code) : std::nullopt;
        }
        // An empty text, not nullopt: these scopes need no code, and nullopt would make executer()
        // stop and ask for one.
        if (portee() != Portee::FAMILLE) return "";
        return famille_->choisie() < 0 ? std::nullopt : std::optional(familles_[static_cast<std::size_t>(famille_->choisie())]);
    }

    std::vector<Row> cibles() {
        std::vector<Row> articles;
        if (const auto de = code())  // there may be a hundred thousand
            ui::patienter(this, "Génération des codes-barres",
                          [&, portee = portee()](const ui::Avancement&) { articles = codes_barres::cibles(db_, portee, *de); });
        return articles;
    }

    void executer() {
        if (!refus::exiger_droit(this, "articles", "UPDATE")) return;
        // A missing choice is told apart from a scope that holds no article: here the user is sent
        // back to the field to fill in, further down there is nothing to correct.
        if (!code()) {
            const bool article = portee() == Portee::ARTICLE;
            ui::messageBox(tr("Aucun article ne correspond à ce critère.") + "\n\n" +
                               (article ? tr("Tapez la référence de l'article, ou choisissez-le dans la liste.")
                                        : tr("Choisissez d'abord la famille d'articles.")),
                           "Rien à générer", wxOK | wxICON_INFORMATION, this);
            article ? article_->ctrl()->SetFocus() : famille_->SetFocus();
            return;
        }
        const auto articles = cibles();
        const auto n = std::ssize(articles);
        if (!n) {
            ui::messageBox("Aucun article ne correspond à ce critère.", "Rien à générer", wxOK | wxICON_INFORMATION, this);
            return;
        }
        // Asked for each scope but SANS_CODE, even for a single article, and the default button is
        // No, so that a hasty Enter writes nothing. The number shown is that of the articles just
        // read, and the same list is then passed on.
        if (portee() != Portee::SANS_CODE &&
            ui::messageBox(tr("{n} article(s) vont recevoir un nouveau code-barres (les codes existants seront écrasés le cas "
                              "échéant).\n\nCette action est irréversible. Continuer ?",
                              {{"n", n}}),
                           "Confirmer la génération", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
            return;
        codes_barres::Bilan bilan;
        ui::patienter(this, "Génération des codes-barres", [&](const ui::Avancement& avancer) {
            bilan = codes_barres::attribuer(db_, articles, [&](std::size_t i, const std::string& code) {
                // Multiplied before dividing, as whole numbers would otherwise give 0 all along:
                // article 30 of 120 gives 3000 / 120 = 25 %. The division can't be by zero, since
                // an empty list has returned above.
                avancer(static_cast<int>(i * 100 / articles.size()), tr("Article {code}…", {{"code", code}}));
            });
        });
        montrer(bilan, n);
    }

    void montrer(const codes_barres::Bilan& bilan, std::int64_t total) {
        std::string texte = tr("{ok} code(s)-barres généré(s) sur {total}.",
                               {{"ok", affichage::entier(bilan.attribues)}, {"total", affichage::entier(total)}});
        if (const std::size_t k = bilan.echecs.size()) {
            auto montres = bilan.echecs;
            // The min matters, as resize() would also lengthen the list: 4 failures would be
            // followed by 6 blank lines. With 13, ten are shown and the last line says 3 others.
            montres.resize(std::min<std::size_t>(10, k));
            texte += "\n\n" + tr("{k} échec(s) :", {{"k", k}}) + "\n" + joindre(montres, "\n");
            if (k > montres.size()) texte += "\n" + tr("… et {m} autre(s).", {{"m", k - montres.size()}});
        }
        // The same text stays in the window after the message is closed. It may run over many
        // lines, hence the new Fit().
        bilan_->SetLabelText(texte);
        Fit();
        ui::messageBox(texte, "Génération terminée", wxOK | (bilan.echecs.empty() ? wxICON_INFORMATION : wxICON_WARNING), this);
    }

    DatabaseWorker& db_;
    ui::Panel* corps_;
    // As many as there are titles in the constructor, which reads `titres` up to the size of this
    // array.
    std::array<ui::RadioButton*, 4> portees_;
    wxWindow *choix_article_, *choix_famille_;
    FormField* article_;
    SearchableComboBox* famille_;
    std::vector<std::string> familles_;
    ui::StaticText* bilan_;
};

}  // namespace

// Registers the command when the program starts. The comma drops what ShowModal() returns: the
// command answers true however the window was closed. `f.db()` is dereferenced, so a database must
// be open by then.
static const commandes_fenetre::Lancement GENERER({
    .id = "codes_barres",
    .lancer = [](FenetrePrincipale& f) { return GenerationCodesBarresDialog(&f, *f.db()).ShowModal(), true; },
    .recharge = {"stock"},
});

/*
 * Edits a promotion: FicheDialog handles the plain fields described in FICHE_PROMOTION, while
 * PorteePromotion holds the chosen articles and families in memory until the save. fiche_changee
 * loads the stored picks, suivre_portee then tells the panel which scope is chosen, and a pick, a
 * typed code or a scanned one ends in prendre. On saving, confirmer_enregistrement may hold the
 * user back for a missing pick, a missing price or a scope that is the whole catalogue;
 * ecrire_parts then has the panel rewrite both link tables.
 */
#include "ui/tarification/promotion_dialog.h"

#include "base/dates.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/modeles.h"
#include "services/articles/recherche_articles.h"
#include "services/societe/generateur_codes.h"
#include "ui/articles/choix_article.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/formulaire.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <map>

using namespace fiche;

namespace {

// Also the key by which page_garnie and montrer_page tell the page, so it has to stay the title
// given to onglet.
constexpr const char* PORTEE = "② Portée";
// Follows the entries of "portee" in FICHE_PROMOTION one by one. The second and the fourth store
// the same code, ARTICLES, so the stored value can't tell them apart; the index, 1 or 3, does.
// That is why suivre_portee reads the selection of the control.
enum Entree { CATALOGUE, ARTICLES_CHOISIS, FAMILLES, LISTE_ARTICLES };  // of the choice of scope

const FicheDef FICHE_PROMOTION = {
    .modele = PROMOTIONS,
    .nouveau = "Nouvelle promotion",
    .existant = "Modifier la promotion",
    .help_id = "promotions",
    .champs =
        {
            onglet("① Général"),
            {"code", fige, sur(5), indice("ex : SOLDES-ETE-2026")},
            {"libelle", sur(7)},
            {"description", note},
            {"type_operation", sur(4), premiere,
             parmi({{"PROMOTION", "Promotion"}, {"SOLDE", "Solde¦promotion"}, {"LIQUIDATION", "Liquidation"}})},
            {"type_remise", sur(4), premiere,
             parmi({{"POURCENTAGE", "Pourcentage (%)"}, {"MONTANT", "Montant fixe"}, {"PRIX_FIXE", "Prix fixe"}})},
            {"valeur", sur(4), si_vide(0), indice(a_traduire("% / montant / prix fixe"))},
            {"date_debut", sur(6)},
            {"date_fin", sur(6)},
            {"priorite", sur(4), sans_zero, indice(a_traduire("0 = normale")),
             aide(a_traduire("0 = normale ; en cas de conflit, la plus prioritaire l'emporte"))},
            {"cumulable_remises_client", sur(8)},
            {"est_actif", sur(4), initial(1)},
            {"notes", note},
            onglet(PORTEE),
            {"portee", sur(8), premiere,
             parmi({{"GLOBALE", "Tout le catalogue"},
                    {"ARTICLES", "Articles sélectionnés"},
                    {"FAMILLES", "Familles sélectionnées"},
                    {"ARTICLES", "Liste d'articles"}})},
            {"", "choisis", propre, sur(12)},
        },
    .lignes{{"Articles concernés", PROMOTIONS_ARTICLES, "promotion_code"},
            {"Familles d'articles concernées", PROMOTIONS_FAMILLES, "promotion_code"}},
    .largeur = 700,
    .hauteur = 640,
};

}  // namespace

/// The articles and the families that were chosen; the part that goes with the scope shows.
class PorteePromotion : public ui::Panel {
public:
    PorteePromotion(wxWindow* parent, DatabaseWorker& db) : ui::Panel(parent), db_(db) {
        SetBackgroundColour(ui::C::SURFACE);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(titre_ = new ui::StaticText(this, "", ui::bold(10)), 0, wxBOTTOM, FromDIP(ui::ECART));
        saisie_ = new FormField(this, "Code article, puis ENTRÉE :", {.indice = "Code ou code-barres"});
        // wxEVT_CHAR_HOOK comes before the dialog handles the key, where ENTER could press its
        // default button. ENTER is not skipped and stops here; other keys go on as usual.
        saisie_->ctrl()->Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
            if (e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER)
                lire_code();
            else
                e.Skip();
        });
        pile->Add(saisie_, 0, wxEXPAND);
        auto* boutons = new wxBoxSizer(wxHORIZONTAL);
        famille_ = new ui::Choice(this);
        ui::Entrees libelles;
        for (Row& f : db.table("familles_articles").where("est_actif", "=", 1).order_by("libelle").get()) {
            libelles.push_back(f.texte("libelle"));
            // The names are read before `f` is moved from. `familles_` grows in step with
            // `libelles`, so an index of the choice is one of `familles_` too.
            noms_familles_[f.texte("code")] = f.texte("libelle");
            familles_.push_back(std::move(f));
        }
        famille_->remplir(libelles);
        boutons->Add(famille_, 1, wxRIGHT, FromDIP(ui::ECART));
        boutons->Add(ajouter_ = new ui::Button(this, "+ Ajouter", [this] { ajouter(); }), 0, wxRIGHT, FromDIP(ui::ECART));
        boutons->Add(retirer_ = new ui::Button(this, "Retirer la sélection", [this] { retirer(); }));
        pile->Add(boutons, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        liste_ = new ui::ListBox(this);
        liste_->SetMinSize(FromDIP(wxSize(-1, 220)));
        pile->Add(liste_, 1, wxEXPAND);
        SetSizer(pile);
    }

    // Fills the two maps and nothing on screen: montrer must follow, as it does in fiche_changee.
    void charger(const std::string& promotion) {
        articles_.clear();
        codes_familles_.clear();
        if (!promotion.empty()) {
            // LEFT JOIN keeps a link whose article is gone; the code then serves as its name.
            for (const Row& a : db_.fetch_all("SELECT p.article_code, a.designation FROM promotions_articles p"
                                              " LEFT JOIN articles a ON a.code = p.article_code WHERE p.promotion_code = ?",
                                              {promotion}))
                articles_[a.texte("article_code")] = a.texte("designation", a.texte("article_code"));
            for (const Row& f : modeles::for_parent(db_, PROMOTIONS_FAMILLES, "promotion_code", promotion))
                codes_familles_[f.texte("famille_code")] = nom_famille(f.texte("famille_code"));
        }
        modifiee_ = false;
    }

    void montrer(int entree) {
        entree_ = entree;
        titre_->SetLabel(entree == FAMILLES ? "Familles d'articles concernées" : "Articles concernés");
        saisie_->Show(entree == LISTE_ARTICLES);
        famille_->Show(entree == FAMILLES);
        ajouter_->Show(entree != LISTE_ARTICLES);
        // Hides the whole panel for the catalogue, index 0, and for no selection, which wx gives
        // as -1.
        Show(entree > CATALOGUE);
        remplir();
        GetParent()->Layout();
    }

    // Keeps the code of the article found, not the text that was read. The scope must not be
    // FAMILLES: prendre would put the article among the families.
    void ajouter_code(const std::string& code) {
        if (const auto article = recherche_articles::chercher_article(db_, code))
            prendre(article->code, article->designation);
        else
            ui::messageBox(tr("Code article « {code} » introuvable.", {{"code", code}}), "Code inconnu", wxOK | wxICON_WARNING,
                           this);
    }

    bool modifiee() const { return modifiee_; }
    /// What is missing for this scope; empty when nothing is.
    const char* manque() const {
        if (entree_ == CATALOGUE) return "";
        if (entree_ == FAMILLES) return codes_familles_.empty() ? "Sélectionnez au moins une famille pour cette portée." : "";
        return articles_.empty() ? "Sélectionnez au moins un article pour cette portée." : "";
    }
    /// The rows of the chosen scope alone: others would still apply.
    void enregistrer(const std::string& promotion) const {
        // Both tables are rewritten whatever the scope, the other one with no rows. With three
        // articles in memory and the scope at FAMILLES, PROMOTIONS_ARTICLES gets none, while
        // `articles_` keeps its three should the user come back to them.
        const auto ecrire = [&](const ModelDef& def, const char* colonne, const std::map<std::string, std::string>& choisis,
                                bool garder) {
            std::vector<Row> lignes;
            if (garder)
                for (const auto& [code, nom] : choisis) lignes.push_back({{colonne, code}});
            modeles::reecrire(db_, def, {{"promotion_code", promotion}}, lignes);
        };
        ecrire(PROMOTIONS_ARTICLES, "article_code", articles_, entree_ == ARTICLES_CHOISIS || entree_ == LISTE_ARTICLES);
        ecrire(PROMOTIONS_FAMILLES, "famille_code", codes_familles_, entree_ == FAMILLES);
    }

private:
    // The two scopes of articles share one map, so passing from one to the other keeps the picks.
    std::map<std::string, std::string>& choisis() { return entree_ == FAMILLES ? codes_familles_ : articles_; }
    std::string nom_famille(const std::string& code) const {
        const auto it = noms_familles_.find(code);
        return it == noms_familles_.end() ? code : it->second;
    }

    void remplir() {
        ui::Entrees entrees;
        // In the order of the map, which retirer counts on to turn a row of the list into an
        // element.
        for (const auto& [code, nom] : choisis()) entrees.push_back(code + " — " + nom);
        liste_->remplir(entrees);
        retirer_->Enable(!entrees.empty());
    }
    void prendre(const std::string& code, const std::string& nom) {
        // emplace leaves a code that is already there alone and returns false, so adding A1 twice
        // keeps one row, and the second time marks no change.
        modifiee_ |= choisis().emplace(code, nom).second;
        remplir();
    }
    void ajouter() {
        if (entree_ == FAMILLES) {
            const int i = famille_->GetSelection();
            if (i != wxNOT_FOUND)
                prendre(familles_[static_cast<std::size_t>(i)].texte("code"),
                        familles_[static_cast<std::size_t>(i)].texte("libelle"));
        } else if (const auto article = choisir_article(this, db_)) {
            prendre(article->code, article->designation);
        }
    }
    void lire_code() {
        if (const std::string code = saisie_->valeur(); !code.empty()) ajouter_code(code);
        // Emptied and focused again even when the code was not found, ready for the next one.
        saisie_->mettre("");
        saisie_->ctrl()->SetFocus();
    }
    void retirer() {
        const int i = liste_->GetSelection();
        if (i == wxNOT_FOUND) return;
        choisis().erase(std::next(choisis().begin(), i));
        modifiee_ = true;
        remplir();
    }

    DatabaseWorker& db_;
    std::vector<Row> familles_;
    std::map<std::string, std::string> noms_familles_, articles_, codes_familles_;  // code and name
    int entree_ = CATALOGUE;
    bool modifiee_ = false;
    ui::StaticText* titre_;
    FormField* saisie_;
    ui::Choice* famille_;
    ui::Button *ajouter_, *retirer_;
    ui::ListBox* liste_;
};

PromotionDialog::PromotionDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
    : FicheDialog(parent, db, FICHE_PROMOTION, cle, std::move(parcours)) {}

// The end is proposed thirty days ahead: on the first of June, that is the first of July.
void PromotionDialog::initialiser(Row& valeurs) {
    valeurs.mettre("code", generateur_codes::generer_code_liste(db(), "promotions", "PROMO", 12, 3))
        .mettre("date_fin", Date::aujourdhui().plus_jours(30).texte());
}

// The definition has a single field marked `propre`, so there is no need to look at which one is
// asked for. `portee_` only points to the panel; its parent window destroys it.
wxWindow* PromotionDialog::creer_widget(const ChampDef&, wxWindow* parent) {
    return portee_ = new PorteePromotion(parent, db());
}

void PromotionDialog::page_garnie(std::string_view titre) {
    if (titre == PORTEE) champ("portee").sur_changement([this] { suivre_portee(); });
}

void PromotionDialog::fiche_changee() {
    // A new sheet loads nothing, although initialiser has already given it a code. The picks come
    // before suivre_portee, which lists them.
    portee_->charger(fiche().est_nouveau() ? "" : fiche().texte("code"));
    suivre_portee();
}

void PromotionDialog::suivre_portee() {
    portee_->montrer(dynamic_cast<ui::Choice*>(champ("portee").controle())->GetSelection());
}

/// An article that is scanned beside its list is meant for it.
void PromotionDialog::recevoir_code(const std::string& lu) {
    auto& portee = champ("portee");
    if (lecture_seule() || !portee.controle()->IsShownOnScreen() || portee.valeur().texte() == "FAMILLES") return;
    if (portee.valeur().texte() == "GLOBALE") {
        // The panel has to leave the catalogue before the article is added: there it is hidden,
        // and its enregistrer would keep no article.
        portee.mettre("ARTICLES");
        suivre_portee();
    }
    portee_->ajouter_code(lu);
}

bool PromotionDialog::parts_modifiees() const {
    return portee_->modifiee();
}

bool PromotionDialog::confirmer_enregistrement(const Row& saisies) {
    if (const char* manque = portee_->manque(); *manque) {
        montrer_page(PORTEE);
        ui::messageBox(manque, "Portée incomplète", wxOK | wxICON_WARNING, this);
        return false;
    }
    // An empty price would give the goods away.
    const bool sans_valeur = rogner(dynamic_cast<ui::TextCtrl*>(champ("valeur").controle())->valeur()).empty();
    if (sans_valeur && champ("type_remise").valeur().texte() == "PRIX_FIXE") {
        montrer_page("① Général");
        champ("valeur").set_error(tr("Ce champ est obligatoire."));
        champ("valeur").controle()->SetFocus();
        return false;
    }
    // A fixed price has its own, stronger question, so one save never asks both.
    return champ("type_remise").valeur().texte() == "PRIX_FIXE" ? confirmer_prix_unique(saisies) : confirmer_portee();
}

/// A promotion is for the whole catalogue until its other page says more, which somebody in a hurry never sees.
bool PromotionDialog::confirmer_portee() {
    auto& portee = champ("portee");
    // Whether the choice is in view serves as the memory of having asked. Saving a new promotion
    // from the first page stops here and opens the scope page; saving again from there finds the
    // control on screen and goes through. Back on the first page, the question would come again.
    if (!fiche().est_nouveau() || portee.valeur().texte() != "GLOBALE" || portee.controle()->IsShownOnScreen()) return true;
    montrer_page(PORTEE);
    portee.set_question("Quels articles ? Enregistrez encore pour les prendre tous.");
    portee.controle()->SetFocus();
    return false;
}

/// One price for all that the company sells is rarely meant: the scope stands on another page.
bool PromotionDialog::confirmer_prix_unique(const Row& saisies) {
    // Spares the user the question when `saisies` has none of the three fields that make the price
    // and its reach, as after a change to the notes of a promotion already accepted.
    const bool touche = saisies.contient("type_remise") || saisies.contient("portee") || saisies.contient("valeur");
    if (!touche || champ("portee").valeur().texte() != "GLOBALE") return true;
    if (ui::messageBox(
            tr("Tout le catalogue se vendra {prix}, sauf ce qui coûte déjà moins. Est-ce bien voulu ?\n\nSinon, choisissez "
               "les articles concernés dans l'onglet « Portée ».",
               {{"prix", affichage::argent(champ("valeur").valeur().reel())}}),
            "Promotion sur tout le catalogue", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES)
        return true;
    montrer_page(PORTEE);
    champ("portee").controle()->SetFocus();
    return false;
}

void PromotionDialog::ecrire_parts(BaseModel& promotion) {
    // A change of scope is enough to write, even with the same picks, because it decides which of
    // the two tables is emptied. The code comes from the record being saved.
    if (fiche().est_nouveau() || parts_modifiees() || champ("portee").modifie()) portee_->enregistrer(promotion.texte("code"));
}

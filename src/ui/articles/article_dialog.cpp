#include "ui/articles/article_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "modules/stock_model.h"
#include "services/articles/familles_service.h"
#include "services/articles/fichiers_articles.h"
#include "services/droits/rbac.h"
#include "services/societe/generateur_codes.h"
#include "services/societe/modules_optionnels.h"
#include "services/stock/mouvements_service.h"
#include "services/tarification/tarifs_service.h"
#include "services/tarification/taxes_service.h"
#include "ui/articles/grille_tarifs.h"
#include "ui/articles/pages_article.h"
#include "ui/documents/onglet_documents.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/formulaire.h"
#include "ui/tarification/grille_taxes.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <array>
#include <cmath>
#include <span>

using namespace fiche;

namespace {

constexpr const char *STOCK = "② Stock & Dépôt", *PRIX = "③ Prix & Remises", *TAXES = "⑤ Taxes", *STOCK_ACTUEL = "⑥ Stock actuel",
                     *COMPOSITION = "⑧ Composition", *COMPTE = "⑨ Compte", *DOCUMENTS = "⑩ Documents";

constexpr const char *PRIX_HT = a_traduire("Prix vente HT (détail)"), *PRIX_TTC = a_traduire("Prix vente TTC (détail)");
constexpr std::array PRIX_DE_VENTE = {"prix_vente_ht", "prix_vente_ht_gros", "prix_vente_ht_demi_gros"};

const FicheDef FICHE_ARTICLE = {
    .modele = ARTICLES,
    .nouveau = "Nouvel article",
    .existant = "Modifier l'article",
    .help_id = "articles",
    .champs =
        {
            onglet("① Identification"),
            {"", "photo", propre, a_cote},
            {"code", fige, sur(4), indice("ex : ART-001")},
            {"code_barre", indice("EAN13, QR…")},
            {"", "generer", propre, sur(1)},
            {"designation", sur(12), indice("Nom complet de l'article")},
            {"designation_courte", sur(6), indice("Abréviation (listes, tickets…)")},
            {"famille_code", sur(6), aucun("(Aucune)")},
            {"type_article", sur(4), initial("BIEN")},
            {"", "compose", propre, sur(8)},
            {"fournisseur_principal_code", parmi({}), sur(6), aucun("(Aucun)")},
            {"reference_fournisseur", sur(6), indice("Code chez le fournisseur")},
            {"description", note, indice("Description détaillée de l'article…")},

            onglet(STOCK),
            section("Paramètres de stock"),
            {"suivi_stock", sur(6), initial(1)},
            {"vendre_en_negatif", sur(6)},
            {"methode_valorisation", sur(6),
             parmi({{"CMUP", a_traduire("CMUP")},
                    {"FIFO", "FIFO"},
                    {"LIFO", "LIFO"},
                    {"PMP", a_traduire("PMP¦méthode")},
                    {"AUCUNE", a_traduire("AUCUNE¦méthode")}}),
             initial("CMUP")},
            section("Unités de mesure"),
            {"unite_vente_code", sur(4)},
            {"unite_achat_code", sur(4)},
            {"coefficient_conversion", sur(4), initial(1), si_vide(1), indice("ex : 12"),
             aide("ex : 12  (1 crt = 12 pcs) — unités de vente par unité d'achat")},
            section("Niveaux & réapprovisionnement"),
            {"stock_mini", sur(3), sans_zero, indice("Seuil d'alerte")},
            {"stock_maxi", sur(3), sans_zero, indice("Seuil sur-stock")},
            {"stock_initial", fige, sur(3), sans_zero, indice("Déjà en stock")},
            {"delai_reappro", sur(3), sans_zero, indice("ex : 7")},
            section("Lots & péremption"),
            {"gere_lots", sur(7)},
            {"gere_peremption", sur(5)},
            {"duree_conservation_jours", sur(6), sans_zero, indice("pré-remplit la péremption à la réception")},
            {"delai_alerte_peremption_jours", sur(6), sans_zero, indice("ex : 30")},
            section("Dépôt par défaut"),
            {"depot_defaut_code", sur(6)},
            {"emplacement_defaut_code", sur(6), aucun("(Aucun)")},
            section("Conditionnements par défaut"),
            {"conditionnement_achat_defaut", sur(6), aucun("(Aucun)")},
            {"conditionnement_vente_defaut", sur(6), aucun("(Aucun)")},

            onglet(PRIX),
            section("Prix d'achat HT"),
            {"prix_achat_ht", montant, sur(4), sans_zero, indice("FCFA, par unité de vente")},
            {"prix_revient", montant, sur(4), sans_zero, indice("FCFA  (calculé)")},
            section("Prix de vente"),
            {PRIX_HT, "prix_vente_ht", montant, sur(4), sans_zero, indice("FCFA")},
            {"Prix vente HT (gros)", "prix_vente_ht_gros", montant, sur(4), sans_zero, indice("FCFA")},
            {"Prix vente HT (demi-gros)", "prix_vente_ht_demi_gros", montant, sur(4), sans_zero, indice("FCFA")},
            section("Marges & Remises"),
            {"taux_marge", sur(4), sans_zero, indice("ex : 30")},
            {"taux_remise_max", sur(5), sans_zero, indice("ex : 10")},
            section("Grille tarifaire¦article"),
            {"code_type_tarif_defaut", sur(8), aucun("(Aucun — famille, puis application)"),
             aide(
                 "Tarif appliqué à la saisie des documents de vente pour cet article. Il l'emporte sur celui de la famille et de "
                 "l'application, mais cède au tarif par défaut du client. Sans prix dans la grille ci-dessous, la saisie retombe "
                 "sur le niveau suivant, puis sur le prix de la fiche.")},
            {"", "tarifs", propre, sur(12)},

            onglet("④ Comptabilité"),
            section("Catégories comptables"),
            {"categorie_comptable_achat_code", sur(6), premiere},
            {"categorie_comptable_vente_code", sur(6), premiere},
            section("Comptes comptables"),
            {"compte_vente", sur(4), indice("ex : 701000")},
            {"compte_achat", sur(4), indice("ex : 601000")},
            {"compte_stock", sur(4), indice("ex : 310000")},
            section("Statuts"),
            {"est_vendu", sur(6), initial(1)},
            {"est_achete", sur(6), initial(1)},
            {"est_actif", sur(6), initial(1)},
            {"disponible_pos", sur(6), initial(1),
             aide("Décochée, l'article reste vendable en pièce commerciale mais n'apparaît plus dans le catalogue ni au scan du "
                  "point "
                  "de vente.")},
            section("Image"),
            {"image_chemin", sur(12), fichier},
            {"notes", indice("Observations, conditions particulières…")},

            onglet(TAXES),
            {"non_soumis_taxes", sur(12),
             aide("Aucune taxe n'est appliquée à cet article sur les documents, quelles que soient les taxes de sa famille et la "
                  "taxe "
                  "par défaut.")},
            {"", "taxes", propre, sur(12)},

            onglet_de_suivi(STOCK_ACTUEL, "stock"),
            onglet_de_suivi("⑦ Fichiers", "fichiers"),
            onglet(COMPOSITION, "composition"),
            onglet_de_suivi(COMPTE, "compte"),
            onglet_de_suivi(DOCUMENTS, "documents"),
        },
    .lignes{{"Composition", ARTICLES_COMPOSES, "article_compose_code"},
            {"Prix par tarif", TARIFS_ARTICLES, "code_article", "prix_vente_ht"},
            {"Taxes", TAXES_ARTICLES, "article_code"},
            {"Conditionnements", CONDITIONNEMENTS_ARTICLES, "article_code"},
            {"Durées et prix", PRIX_DUREES_ABONNEMENTS, "article_code"}},
    .largeur = 1150,
    .hauteur = 660,
    .onglets_a_gauche = true,
    .resume_erreurs = true,
};

}  // namespace

ArticleDialog::ArticleDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours, bool abonnement)
    : FicheDialog(parent, db, FICHE_ARTICLE, cle, parcours),
      abonnement_(abonnement),
      sans_stock_dit_(parcours.debut.contient("stock_initial")) {}

std::string ArticleDialog::famille() {
    return champ("famille_code").valeur().texte();
}

bool ArticleDialog::est_compose() {
    return champ("type_article").valeur().texte() == articles_composes_service::TYPE_COMPOSE;
}

std::string ArticleDialog::titre() const {
    return abonnement_ && fiche().est_nouveau() ? tr("Nouvel article d'abonnement") : FicheDialog::titre();
}

// A new article ------------------------------------------------------------------------------------------------

void ArticleDialog::initialiser(Row& valeurs) {
    const BaseModel societe = societe_model::parametres(db());
    valeurs.mettre("vendre_en_negatif", !societe.est_nouveau() && societe["autoriser_vente_negative"].vrai());

    const auto unites = modeles::choix(db(), ARTICLES, "unite_vente_code");
    const auto piece = std::ranges::find_if(unites, [](const modeles::Choix& unite) {
        const std::string nom = plier(unite.libelle);
        return nom == "piece" || nom == "unite" || nom == "unit";
    });
    if (!unites.empty())
        for (const char* colonne : {"unite_vente_code", "unite_achat_code"})
            valeurs.mettre(colonne, (piece == unites.end() ? unites.front() : *piece).valeur);

    if (const auto depot = modeles::par_defaut(db(), DEPOTS)) {
        valeurs.mettre("depot_defaut_code", (*depot)["code"]);
        if (const auto places = modeles::for_parent(db(), EMPLACEMENTS_DEPOT, "depot_code", (*depot)["code"]); !places.empty())
            valeurs.mettre("emplacement_defaut_code", places.front()["code"]);
    } else if (const auto depots = modeles::choix(db(), ARTICLES, "depot_defaut_code"); !depots.empty()) {
        valeurs.mettre("depot_defaut_code", depots.front().valeur);
    }

    const auto familles = choix(*std::ranges::find(FICHE_ARTICLE.champs, std::string_view("famille_code"),
                                                   [](const ChampDef& c) { return std::string_view(c.colonne); }));
    auto famille =
        std::ranges::find_if(familles, [](const auto& f) { return plier(f.libelle).find("divers") != std::string::npos; });
    if (famille == familles.end() && abonnement_) famille = familles.begin();
    if (famille != familles.end()) valeurs.mettre("famille_code", famille->valeur);
    valeurs.mettre(familles_service::heritage(db(), valeurs.texte("famille_code")));

    const Row options = societe_model::options(db()).valeurs();
    sans_echec("ui.articles.article_dialog", [&] {
        if (options.vrai("generation_auto_ref_article"))
            valeurs.mettre(
                "code", reference_proposee_ = generateur_codes::generer_reference_article(db(), valeurs.texte("famille_code")));
        if (options.vrai("generation_auto_code_barres"))
            valeurs.mettre("code_barre",
                           code_barre_propose_ = generateur_codes::generer_code_barre(db(), valeurs.texte("famille_code")));
    });
}

std::vector<modeles::Choix> ArticleDialog::choix(const ChampDef& def) const {
    const std::string_view colonne = def.colonne;
    if (colonne == "code_type_tarif_defaut") return tarifs_service::choix_tarifs(db());
    if (colonne == "fournisseur_principal_code") return modeles::choix_parmi(db(), FOURNISSEURS);
    if (colonne == "famille_code")
        return modeles::choix_parmi(db(), FAMILLES_ARTICLES,
                                    abonnement_ ? "est_abonnement = 1" : articles_model::familles_hors_abonnement());
    return FicheDialog::choix(def);
}

// Widgets and pages ----------------------------------------------------------------------------------------------

wxWindow* ArticleDialog::creer_widget(const ChampDef& def, wxWindow* parent) {
    const std::string_view nom = def.colonne;
    if (nom == "photo")
        return photo_ = new EmplacementImage(
                   parent, "Image principale", 150,
                   {.si_vide = [this] { choisir_photo(); }, .indice = a_traduire("Cliquer pour choisir la photo de l'article")});
    if (nom == "generer") {
        auto* bouton = new ui::Button(parent, "Générer", {.action = [this] { generer_code_barre(); }, .icone = "refresh"});
        bouton->SetMinSize(FromDIP(wxSize(40, 32)));
        return bouton;
    }
    if (nom == "compose") return creer_bande_composee(parent);
    if (nom == "tarifs") return tarifs_ = new GrilleTarifs(parent, db());
    return creer_page_taxes(parent);
}

bool ArticleDialog::attend_sa_page(const ChampDef& def) const {
    const std::string_view nom = def.colonne;
    return !fiche().est_nouveau() && (nom == "tarifs" || nom == "taxes");
}

wxWindow* ArticleDialog::creer_bande_composee(wxWindow* parent) {
    auto* bande = new ui::Panel(parent);
    bande->SetBackgroundColour(ui::C::SURFACE);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* w, int part = 0) {
        rangee->Add(w, part, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::ECART));
    };
    poser(compose_ = new ui::ToggleButton(bande, "Article composé"));
    compose_->Bind(wxEVT_TOGGLEBUTTON, [this](wxCommandEvent&) { basculer_compose(); });
    poser(voir_composition_ = new ui::Button(bande, "Composition →", [this] { montrer_page(COMPOSITION); }));
    poser(resume_ = new ui::StaticText(bande, "", ui::font(9), ui::C::TEXT2, wxST_ELLIPSIZE_END), 1);
    bande->SetSizer(rangee);
    return bande;
}

wxWindow* ArticleDialog::creer_page_taxes(wxWindow* parent) {
    auto* page = new ui::Panel(parent);
    page->SetBackgroundColour(ui::C::SURFACE);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(info_taxes_ = new ui::StaticText(page, "", ui::font(9), ui::C::TEXT2), 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(taxes_ = new GrilleTaxes(page, db(), TAXES_ARTICLES, "article_code", "Taxes applicables à cet article", 0), 0,
              wxEXPAND);
    info_taxes_->suivre_sa_largeur();
    page->SetSizer(pile);
    page->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent& e) {
        dire_les_taxes();
        e.Skip();
    });
    return page;
}

void ArticleDialog::suivre_page(wxWindow* page, std::function<void()> lire) {
    auto* lue = pages_.emplace_back(new PageLue{page, std::move(lire)}).get();
    const auto rafraichir = [lue] {
        if (!lue->a_jour) lue->a_jour = true, lue->lire();
    };
    page->GetParent()->Bind(wxEVT_SHOW, [rafraichir](wxShowEvent& e) {
        if (e.IsShown()) rafraichir();
        e.Skip();
    });
    rafraichir();  // it is made to be shown
}

wxWindow* ArticleDialog::creer_page(std::string_view cle, wxWindow* parent) {
    if (cle == "composition") {
        page_composition_ = new PageComposition(parent, db(), composition_,
                                                {.est_compose = [this] { return est_compose(); },
                                                 .code = [this] { return champ("code").valeur().texte(); },
                                                 .prix_vente = [this] { return prix_ht(); },
                                                 .reporter_cout = [this](double cout) { champ("prix_revient").mettre(cout); },
                                                 .change = [this] { montrer_composition(); }});
        page_composition_->montrer(fiche()["afficher_composants"]);
        return page_composition_;
    }
    if (cle == "documents") {
        documents_ = new OngletDocumentsArticle(parent, db());
        documents_->set_cible(code());
        return documents_;
    }

    const auto suivie = [this](auto* page) {
        suivre_page(page, [this, page] { page->montrer(code()); });
        return page;
    };
    if (cle == "stock") return suivie(new StockArticle(parent, db()));
    if (cle == "fichiers") return suivie(new FichiersArticle(parent, db(), [this] { montrer_photo(); }));
    return suivie(new CompteArticle(parent, db()));
}

wxWindow* ArticleDialog::creer_bouton() {
    if (fiche().est_nouveau()) return nullptr;
    return new ui::Button(this, "Interroger", [this] { interroger_article(this, db(), code(), fiche().texte("designation")); });
}

void ArticleDialog::page_garnie(std::string_view titre) {
    if (titre == "① Identification") {
        champ("famille_code").sur_changement([this] { suivre_famille(); });
        champ("type_article").sur_changement([this] { changer_type(); });
    } else if (titre == STOCK) {
        page_stock_ = true;
        champ("suivi_stock").sur_changement([this] { suivre_stock(); });
        champ("gere_lots").sur_changement([this] {
            if (!peut_quitter_les_lots()) champ("gere_lots").mettre(1);
            suivre_lots(true);
        });
        champ("gere_peremption").sur_changement([this] { suivre_lots(true); });
        for (const char* colonne : {"unite_vente_code", "unite_achat_code", "coefficient_conversion"})
            champ(colonne).sur_changement([this] { suivre_unites(); });
        suivre_stock();
        suivre_lots();
        suivre_unites();
    } else if (titre == PRIX) {
        if (!fiche().est_nouveau()) montrer_tarifs();
        champ("code_type_tarif_defaut").sur_changement([this] { suivre_tarif(); });
        for (const char* prix : PRIX_DE_VENTE)
            champ(prix).sur_changement([this, prix] {
                champ(prix).clear_error();
                dire_les_prix();
            });
        tarifs_->GetParent()->Bind(wxEVT_SHOW, [this](wxShowEvent& e) {  // taxes may have changed on their page
            if (e.IsShown()) suivre_tarif();
            e.Skip();
        });
    } else if (titre == TAXES) {
        if (!fiche().est_nouveau()) montrer_taxes();
        champ("non_soumis_taxes").sur_changement([this] {
            taxes_->Enable(!champ("non_soumis_taxes").valeur().vrai());
            dire_les_taxes();
        });
    }
}

// The record shown -----------------------------------------------------------------------------------------------

void ArticleDialog::fiche_changee() {
    const bool nouveau = fiche().est_nouveau();
    composition_ = Composition::lire(db(), code());
    if (taxes_) montrer_taxes();
    if (tarifs_) montrer_tarifs();
    if (nouveau && !reference_proposee_.empty()) CallAfter([this] { champ("designation").controle()->SetFocus(); });
    griser_page(TAXES, !taxes_service::motif_taxes_grisees(db()).empty());
    const bool facturation = modules_optionnels::facturation_ouverte(db()), stock = modules_optionnels::stock_ouvert(db());
    griser_page(COMPTE, !facturation);
    griser_page(DOCUMENTS, !facturation && !stock);

    montrer_photo();
    unite_vente_ = {};
    if (page_stock_) suivre_stock(), suivre_lots(), suivre_unites();
    suivre_abonnement();
    if (page_composition_) page_composition_->montrer(fiche()["afficher_composants"]);
    montrer_composition();
    if (!nouveau)
        verrou_.demander(
            db(), [code = code()](DatabaseWorker& db) { return articles_model::motif_nature_figee(db, code); },
            [this](std::string motif) {
                composition_.verrou = std::move(motif);
                griser_page(COMPOSITION, famille_abonnement_ || !composition_.verrou.empty());
                montrer_composition();
            });
    if (documents_) documents_->set_cible(code());
    for (auto& page : pages_) {
        page->a_jour = page->page->IsShownOnScreen();
        if (page->a_jour) page->lire();
    }
}

void ArticleDialog::montrer_tarifs() {
    tarif_.reset();
    tarifs_->montrer(code());
    tarifs_->Enable(!lecture_seule());
    suivre_tarif();
}

void ArticleDialog::suivre_tarif() {
    const auto candidats = tarifs_service::tarifs_candidats(
        db(),
        {{"code", code()}, {"famille_code", famille()}, {"code_type_tarif_defaut", champ("code_type_tarif_defaut").valeur()}});
    tarif_ = candidats.empty() ? std::nullopt : std::optional(candidats.front());
    tarifs_->suivre(tarif_ ? tarif_->code : "");
    const bool ttc = tarif_ && tarif_->est_ttc;
    auto& prix = champ("prix_vente_ht");
    prix.set_label(ttc ? PRIX_TTC : PRIX_HT);
    if (!prix.modifie() && !fiche().est_nouveau()) {
        const double coefficient = coefficient_ttc();
        const auto demande = tarifs_service::prix_vente(candidats, {fiche()["prix_vente_ht"].reel(), coefficient}, Devise(db()));
        prix.remplir(ttc ? demande.ttc(coefficient) : demande.ht(coefficient));
    }
    dire_les_prix();
}

void ArticleDialog::montrer_taxes() {
    taxes_->montrer(code());
    if (fiche().est_nouveau())
        prendre_taxes(famille());
    else
        explication_taxes_ =
            (taxes_->nombre() ? tr("{nb} taxe(s) déjà assignée(s) à cet article.", {{"nb", taxes_->nombre()}})
             : famille().empty()
                 ? tr("Sélectionnez une famille pour hériter ses taxes automatiquement.")
                 : tr("Aucune taxe propre à cet article : celles de sa famille, ou de la société, s'appliquent."));
    figer("non_soumis_taxes", !taxes_service::motif_taxes_grisees(db()).empty());
    taxes_->Enable(!lecture_seule() && !champ("non_soumis_taxes").valeur().vrai());
    dire_les_taxes();
}

void ArticleDialog::montrer_photo() {
    if (fiche().est_nouveau()) return photo_->montrer({});
    const char* colonne = articles_model::IMAGES.front().colonne;
    const std::string nom = db().fetch_scalar("SELECT image_principale FROM articles WHERE code = ?", {code()}).texte();
    photo_->montrer(fichiers_articles::chemin(db(), colonne, nom));
}

void ArticleDialog::choisir_photo() {
    if (fiche().est_nouveau()) {
        ui::messageBox("Enregistrez l'article pour lui donner une photo.", "Photo", wxOK | wxICON_INFORMATION, this);
        return;
    }
    if (!choisir_fichier_article(this, db(), code(), articles_model::IMAGES.front().colonne)) return;
    montrer_photo();
    for (auto& page : pages_) page->a_jour = false;
}

// Its family -----------------------------------------------------------------------------------------------------

void ArticleDialog::suivre_famille() {
    const std::string famille = this->famille();
    prendre_taxes(famille);
    for (const auto& [colonne, valeur] : familles_service::heritage(db(), famille)) {
        const bool nouveau = fiche().est_nouveau();
        const bool libre = fiche()[colonne].est_vide() || !fiche()[colonne].reel(1);
        if (nouveau || (libre && colonne != "disponible_pos")) champ(colonne).mettre(valeur);
    }
    if (page_stock_) suivre_stock(), suivre_lots(), suivre_unites();
    if (fiche().est_nouveau()) proposer_codes(famille);
    if (tarifs_) suivre_tarif();
    suivre_abonnement();
    montrer_composition();
}

void ArticleDialog::prendre_taxes(const std::string& famille) {
    champ("non_soumis_taxes");  // their page is there from now on
    taxes_->proposer(famille.empty() ? std::vector<Row>() : modeles::for_parent(db(), TAXES_FAMILLES, "famille_code", famille));
    explication_taxes_ = famille.empty() ? tr("Aucune famille — taxes à saisir manuellement.")
                                         : tr("{nb} taxe(s) héritée(s) de la famille sélectionnée.", {{"nb", taxes_->nombre()}});
    dire_les_taxes();
}

/// What the user typed himself stays.
void ArticleDialog::proposer_codes(const std::string& famille) {
    const Row options = societe_model::options(db()).valeurs();
    const auto proposer = [&](const char* option, const char* colonne, std::string& dernier,
                              const std::function<std::string()>& generer) {
        const std::string tape = champ(colonne).valeur().texte();
        if (!options.vrai(option) || (!tape.empty() && tape != dernier)) return;
        sans_echec("ui.articles.article_dialog", [&] { champ(colonne).mettre(dernier = generer()); });
    };
    proposer("generation_auto_ref_article", "code", reference_proposee_,
             [&] { return generateur_codes::generer_reference_article(db(), famille); });
    proposer("generation_auto_code_barres", "code_barre", code_barre_propose_,
             [&] { return generateur_codes::generer_code_barre(db(), famille); });
}

void ArticleDialog::generer_code_barre() {
    try {
        champ("code_barre").mettre(code_barre_propose_ = generateur_codes::generer_code_barre(db(), famille()));
    } catch (const std::exception& e) {
        ui::messageBox(tr("Erreur lors de la génération du code-barres :\n\n{exc}", {{"exc", e.what()}}), "Erreur",
                       wxOK | wxICON_ERROR, this);
    }
}

void ArticleDialog::suivre_abonnement() {
    const bool abonnement = articles_model::est_famille_abonnement(db(), famille());
    if (abonnement || famille_abonnement_) {
        for (const char* colonne : {"suivi_stock", "gere_lots"}) {
            if (abonnement) champ(colonne).mettre(0);
            figer(colonne, abonnement);
            champ(colonne).controle()->SetToolTip(
                en_wx(abonnement ? tr("Article d'une famille d'abonnement : il n'est pas suivi en stock.") : ""));
        }
        suivre_stock();
        suivre_lots(true);
    }
    famille_abonnement_ = abonnement;
    griser_page(STOCK_ACTUEL, abonnement || !modules_optionnels::stock_ouvert(db()));
    griser_page(COMPOSITION, abonnement || !composition_.verrou.empty());
}

/// Closes a field that the others leave no meaning, and opens it again where the user may type at all.
void ArticleDialog::figer(std::string_view colonne, bool fige) {
    champ(colonne).lecture_seule(fige || lecture_seule());
}

// Stock and lots -------------------------------------------------------------------------------------------------

void ArticleDialog::suivre_stock() {
    figer("methode_valorisation", !champ("suivi_stock").valeur().vrai());
}

/// What is sold by the metre is bought so too, until somebody says otherwise; what one unit of the other holds is said in words.
void ArticleDialog::suivre_unites() {
    const double contenu = champ("coefficient_conversion").valeur().reel();
    const Value vente = champ("unite_vente_code").valeur(), avant = std::exchange(unite_vente_, vente);
    auto& achat = champ("unite_achat_code");
    if (vente != avant && !avant.est_vide() && achat.valeur() == avant && contenu == 1) achat.mettre(vente);
    const auto unite = [this](const Value& code) {
        return db().table("unites_mesure").where("code", "=", code).first().value_or(Row());
    };
    const Row de_vente = unite(vente);
    const std::string achetee = unite(achat.valeur()).texte("libelle"), vendue = de_vente.texte("libelle");
    champ("coefficient_conversion")
        .set_note(
            achetee.empty() || vendue.empty() || (achetee == vendue && contenu == 1)
                ? ""
                : tr("1 {achat} = {n} {vente}", {{"achat", achetee}, {"n", affichage::quantite(contenu, 6)}, {"vente", vendue}}));
    if (const std::string courte = de_vente.texte("libelle_court"); !courte.empty())
        champ("stock_initial").set_label(tr("Stock initial ({unite})", {{"unite", courte}}));
}

void ArticleDialog::suivre_lots(bool saisi) {
    const auto decocher = [&](const char* colonne) { saisi ? champ(colonne).mettre(0) : champ(colonne).remplir(0); };
    const bool lots = champ("gere_lots").valeur().vrai();
    if (lots) decocher("vendre_en_negatif");
    figer("vendre_en_negatif", lots);
    champ("vendre_en_negatif")
        .controle()
        ->SetToolTip(en_wx(lots ? tr("Interdit : le suivi par lots exige un stock toujours positif.") : ""));
    if (!lots) decocher("gere_peremption");
    figer("gere_peremption", !lots);
    for (const char* colonne : {"duree_conservation_jours", "delai_alerte_peremption_jours"})
        figer(colonne, !champ("gere_peremption").valeur().vrai());
}

/// What there is lies in lots: without them, goods that leave would no longer be taken from any.
bool ArticleDialog::peut_quitter_les_lots() {
    if (champ("gere_lots").valeur().vrai() || !fiche()["gere_lots"].vrai()) return true;
    const double stock = sans_echec("ui.articles.article_dialog", 0.0, [&] { return stock_model::a_du_stock(db(), code()); });
    if (stock <= 0) return true;
    ui::messageBox(
        tr("Impossible de désactiver le suivi par lots : il reste {stock:g} en stock pour cet article.\n\nLes quantités en "
           "place sont rattachées à des lots ; sans suivi, les sorties ne les décrémenteraient plus et le stock par lot "
           "resterait faux.\n\nÉcoulez ou déstockez l'article avant de désactiver l'option.",
           {{"stock", stock}}),
        "Suivi par lots actif", wxOK | wxICON_WARNING, this);
    return false;
}

// Composition ----------------------------------------------------------------------------------------------------

void ArticleDialog::changer_type() {
    const bool etait_compose = fiche().texte("type_article") == articles_composes_service::TYPE_COMPOSE;
    if (!composition_.verrou.empty() && est_compose() != etait_compose) {
        champ("type_article").mettre(fiche()["type_article"]);
        ui::messageBox(composition_.verrou, "Article composé", wxOK | wxICON_INFORMATION, this);
    }
    montrer_composition();
}

void ArticleDialog::basculer_compose() {
    if (compose_->GetValue()) {
        champ("type_article").mettre(articles_composes_service::TYPE_COMPOSE);
    } else if (composition_.lignes.empty() ||
               ui::messageBox(tr("Cet article a {n} composant(s). S'il n'est plus composé, sa composition sera SUPPRIMÉE à "
                                 "l'enregistrement.\n\nContinuer ?",
                                 {{"n", composition_.lignes.size()}}),
                              "Article composé", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES) {
        champ("type_article").mettre(autre_type_);
    }
    montrer_composition();
}

void ArticleDialog::montrer_composition() {
    const bool compose = est_compose(), verrou = !composition_.verrou.empty();
    if (!compose) autre_type_ = champ("type_article").valeur().texte("BIEN");
    compose_->SetValue(compose);
    compose_->SetLabel(compose ? "✓ Article composé" : "Article composé");
    compose_->Enable(!verrou);
    voir_composition_->Enable(compose && !verrou);
    compose_->SetToolTip(
        en_wx(verrou ? composition_.verrou
                     : tr("Un article composé est vendu comme un tout mais constitué d'autres articles (lot, coffret, "
                          "kit). Il n'a pas de stock propre : ce sont ses composants qui sont déstockés à la vente.")));
    resume_->SetLabelText(compose ? citer_page(composition_.resume(), COMPOSITION) : "");
    resume_->SetForegroundColour(composition_.obligatoires() ? ui::C::SUCCESS_TEXT : ui::C::DANGER_TEXT);
    compose_->GetParent()->InvalidateBestSize();
    compose_->GetParent()->GetParent()->Layout();  // it may need a row of its own
    compose_->GetParent()->Layout();
    if (page_composition_) page_composition_->rafraichir();
}

// Saving ---------------------------------------------------------------------------------------------------------

bool ArticleDialog::parts_modifiees() const {
    return (tarifs_ && tarifs_->modifiee()) || (taxes_ && taxes_->modifiee()) || composition_.modifiee ||
           (page_composition_ && page_composition_->afficher() != fiche()["afficher_composants"]);
}

std::string ArticleDialog::refus_stock_initial() {
    if (champ("gere_lots").valeur().vrai())
        return tr("Suivi par lots : créez l'article, puis faites une entrée de stock avec le numéro du lot.");
    const std::string type = champ("type_article").valeur().texte(), depot = champ("depot_defaut_code").valeur().texte();
    if (est_compose() || type == "SERVICE" || !champ("suivi_stock").valeur().vrai() || !modules_optionnels::stock_ouvert(db()))
        return tr("Cet article n'a pas de stock.");
    if (depot.empty()) return tr("Choisissez le dépôt par défaut : ce stock y entre.");
    return peut_utiliser_depot(db(), depot, "ACHAT") ? "" : tr("Vous n'avez pas le droit d'entrer du stock dans ce dépôt.");
}

/// What stood on the shelves before is entered over the first weeks, whatever is bought meanwhile.
bool ArticleDialog::achete_depuis_longtemps() {
    return db()
        .table("entetes_documents")
        .where_in("type_document", {"FACTURE_ACHAT", "BON_RECEPTION"})
        .where("date_document", "<", Date::aujourdhui().plus_jours(-30).texte())
        .exists();
}

bool ArticleDialog::attend_son_stock() {
    return fiche().est_nouveau() && champ("stock_initial").valeur().reel() <= 0 && !champ("vendre_en_negatif").valeur().vrai() &&
           refus_stock_initial().empty() && rbac().can("mouvements_stock", "CREATE") && !achete_depuis_longtemps();
}

/// The first stock would come in for nothing, and each sale of it be all margin.
bool ArticleDialog::attend_son_cout() {
    return fiche().est_nouveau() && champ("stock_initial").valeur().reel() > 0 && champ("prix_achat_ht").valeur().reel() <= 0;
}

/// The first stock comes in at the purchase price, once the article is there to receive it.
bool ArticleDialog::ecrire(BaseModel& article, const std::vector<std::string>& colonnes) {
    const bool nouveau = article.est_nouveau();
    if (!FicheDialog::ecrire(article, colonnes)) return false;
    const double quantite = article["stock_initial"].reel();
    if (nouveau && quantite > 0) try {
            mouvements_service::creer_entree(
                db(),
                {.article_code = article.texte("code"), .depot_code = article.texte("depot_defaut_code"), .quantite = quantite},
                {.motif = tr("Stock initial"), .operateur_code = rbac().user().texte("employe_code")});
        } catch (const std::exception& e) {
            ui::messageBox(tr("L'article est créé, mais son stock initial n'est pas entré :") + "\n" + e.what() + "\n\n" +
                               tr("Faites une entrée de stock."),
                           "Stock initial", wxOK | wxICON_WARNING, this);
        }
    return true;
}

std::vector<taxes_service::Taxe> ArticleDialog::taxes_de_vente() {
    // Their page takes its time to be built: until one opens it, they are as stored.
    const bool stockees = !taxes_ && !fiche().est_nouveau();
    if ((stockees ? fiche()["non_soumis_taxes"] : champ("non_soumis_taxes").valeur()).vrai()) return {};
    return taxes_service::taxes_liees(
        db(), Sens::VENTE, stockees ? modeles::for_parent(db(), TAXES_ARTICLES, "article_code", code()) : taxes_->liens(),
        famille());
}

double ArticleDialog::coefficient_ttc() {
    return taxes_service::coefficient_ttc(taxes_de_vente());
}

double ArticleDialog::prix_ht() {
    const double saisi = champ("prix_vente_ht").valeur().reel();
    return tarif_ && tarif_->est_ttc ? arrondi(saisi / coefficient_ttc(), 6) : saisi;
}

void ArticleDialog::dire_les_prix() {
    const double coefficient = coefficient_ttc();
    tarifs_->taxer(coefficient);
    auto& premier = champ("prix_vente_ht");
    if (tarif_) tarifs_->poser(premier.modifie() ? std::optional(premier.valeur().reel()) : std::nullopt);
    const Devise devise(db());
    const double saisi = premier.valeur().reel(), ttc = devise.arrondir(tarif_ && tarif_->est_ttc ? saisi : saisi * coefficient);
    std::string note;
    if (std::abs(saisi - ttc) >= DEMI_CENTIME) {
        note = tr("Le client paie {montant}, taxes comprises (Paramètres ▸ Taxes).", {{"montant", affichage::argent(ttc)}});
        if (fiche().est_nouveau())
            note +=
                " " + tr("Vos prix les comprennent déjà ? Créez dans Paramètres ▸ Tarifs un tarif « Prix TTC », « par défaut ».");
    }
    premier.set_note(note);
    for (const char* prix : std::span(PRIX_DE_VENTE).subspan(1))
        champ(prix).set_note(
            champ(prix).valeur().reel() > 0 ? tr("Sur les étiquettes seulement : les factures prennent un tarif.") : "");
}

void ArticleDialog::dire_les_taxes() {
    const std::string attente = champ("non_soumis_taxes").valeur().vrai() ? "" : taxes_->en_attendant(famille());
    info_taxes_->SetLabelText(explication_taxes_ + (attente.empty() ? "" : " " + attente));
    info_taxes_->GetParent()->Layout();  // it may have another line
}

bool ArticleDialog::confirmer_enregistrement(const Row&) {
    const auto retenir = [&](const char* page, const char* colonne, const std::string& raison, bool refuse = false) {
        montrer_page(page);
        if (refuse)
            champ(colonne).set_error(raison);
        else
            champ(colonne).set_question(raison);
        champ(colonne).controle()->SetFocus();
        return false;
    };
    if (fiche().est_nouveau() && champ("stock_initial").valeur().reel() > 0)
        if (const std::string refus = refus_stock_initial(); !refus.empty()) return retenir(STOCK, "stock_initial", refus, true);
    prix_fiche_.reset();
    if (tarifs_) {
        dire_les_prix();
        // A price with taxes stays when these change: what it comes to without them follows.
        const bool taxes_changees = (taxes_ && taxes_->modifiee()) || champ("non_soumis_taxes").modifie();
        if (champ("prix_vente_ht").modifie() || (taxes_changees && tarif_ && tarif_->est_ttc && tarif_->prix > 0))
            prix_fiche_ = prix_ht();
    }
    const bool tarifs = !tarifs_ || tarifs_->valider(), taxes = !taxes_ || taxes_->valider();
    if (tarifs && taxes) {
        const bool sans_prix = fiche().est_nouveau() && champ("est_vendu").valeur().vrai() &&
                               champ("prix_vente_ht").valeur().reel() <= 0 && !tarifs_->a_un_prix();
        if (sans_prix && !std::exchange(sans_prix_dit_, true))
            return retenir(PRIX, "prix_vente_ht",
                           tr("Sans prix, l'article se vendra 0. Enregistrez encore pour le garder ainsi."));
        // Whoever was led to the price has not seen the page of the stock either.
        if (sans_prix_dit_ && attend_son_stock() && !std::exchange(sans_stock_dit_, true))
            return retenir(STOCK, "stock_initial",
                           tr("Combien en avez-vous ? Aucun : enregistrez encore. Fait à la commande : décochez le suivi."));
        if (attend_son_cout() && !std::exchange(sans_cout_dit_, true))
            return retenir(PRIX, "prix_achat_ht",
                           tr("Combien vous a-t-il coûté ? Vos marges en dépendent. Sinon, enregistrez encore."));
        return true;
    }
    montrer_page(tarifs ? TAXES : PRIX);
    ui::messageBox("La valeur doit être numérique.", "Validation du formulaire", wxOK | wxICON_WARNING, this);
    return false;
}

Row ArticleDialog::corrections() const {
    Row corrections;
    if (prix_fiche_) corrections.mettre("prix_vente_ht", *prix_fiche_);
    if (page_composition_ && page_composition_->afficher() != fiche()["afficher_composants"])
        corrections.mettre("afficher_composants", page_composition_->afficher());
    return corrections;
}

void ArticleDialog::ecrire_parts(BaseModel& article) {
    using namespace articles_composes_service;
    const std::string code = article.texte("code");
    if (tarifs_) tarifs_->enregistrer(code);
    if (taxes_) taxes_->enregistrer(code);

    const bool compose = article.texte("type_article") == TYPE_COMPOSE;
    const bool etait_compose = !fiche().est_nouveau() && fiche().texte("type_article") == TYPE_COMPOSE;
    if (compose && composition_.modifiee)
        enregistrer_composition(db(), code, composition_.lignes);
    else if (!compose && etait_compose)
        supprimer_composition(db(), code);
}

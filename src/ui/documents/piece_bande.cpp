#include "ui/documents/piece_bande.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "services/articles/articles_abonnement.h"
#include "services/articles/conditionnements_service.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/document_saisie_service.h"
#include "ui/articles/choix_article.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/ecran.h"
#include "ui/outils/icons.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

using namespace ui;
using recherche_articles::Article;

static constexpr const char* NOM = "ui.documents.piece_bande";

// The fields ---------------------------------------------------------------------------------------------------

PieceBande::PieceBande(wxWindow* parent, DatabaseWorker& db, PrixDocument& prix, Actions actions)
    : Panel(parent),
      db_(db),
      prix_(prix),
      actions_(std::move(actions)) {
    sans_echec(NOM, [this] {
        for (const Row& c : db_.fetch_all("SELECT id, code, libelle FROM conditionnements WHERE est_actif = 1 ORDER BY " +
                                          db_.ordre_expr("conditionnements", "libelle")))
            conditionnements_.push_back({c.entier("id"), c.texte("code"), c.texte("libelle", c.texte("code"))});
    });
    construire();
    Bind(wxEVT_CHAR_HOOK, &PieceBande::sur_touche, this);
    montrer();
}

/// As wide as the heading of the column below, too, which has the gap beside the field as its margin.
wxSize PieceBande::taille(int largeur, std::string_view titre) const {
    const wxFont police = bold(9);
    int texte = 0;
    GetTextExtent(en_wx(tr(titre)), &texte, nullptr, nullptr, nullptr, &police);
    return {std::max(FromDIP(largeur), texte + FromDIP(6)), FromDIP(32)};
}

TextCtrl* PieceBande::nombre(int largeur, std::string_view titre) {
    auto* champ = new TextCtrl(this, "", wxTE_RIGHT);
    champ->SetMinSize(taille(largeur, titre));
    champ->Bind(wxEVT_TEXT, [this](wxCommandEvent& e) {
        recalculer();
        e.Skip();
    });
    return champ;
}

void PieceBande::construire() {
    SetBackgroundColour(C::INLINE_BG);
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* champ, int part = 0, int ecart = ECART) {
        sizer->Add(champ, part, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ecart));
    };
    const auto calcule = [&](int largeur, std::string_view titre) {
        auto* texte = new StaticText(this, "", bold(10), C::TEXT, wxALIGN_RIGHT | wxST_NO_AUTORESIZE);
        texte->SetMinSize({taille(largeur, titre).x, -1});
        poser(texte);
        return texte;
    };

    reference_ = new TextCtrl(this, "Réf.");
    const int code = reference_->GetTextExtent(wxS("ART-000000")).x;  // as the program makes them
    reference_->SetMinSize({std::max(FromDIP(106), code + FromDIP(22)), FromDIP(32)});
    loupe_ = new Button(this, "Rechercher un article", {.action = [this] { parcourir(); }, .icone = "search"});
    loupe_->DisableFocusFromKeyboard();
    accoler(reference_, loupe_);
    poser(reference_, 0, 0);
    poser(loupe_);
    designation_ = new TextCtrl(this, "Désignation");
    designation_->SetMinSize(FromDIP(wxSize(60, 32)));
    designation_->SetMaxLength(DocumentEnCours::LONGUEUR_DESIGNATION);
    poser(designation_, 1);
    // Millions need their room, which small screens don't have.
    const bool large = ecran::zone_pour(this).width >= FromDIP(1200);
    const bool deux_prix = large || sans_echec(NOM, true, [this] {
                               return prix_.sens() == Sens::VENTE &&
                                      db_.table("types_tarifs").where("actif", "=", 1).where("est_ttc", "=", 1).exists();
                           });
    const int montant = large ? 112 : 84 + GetTextExtent(L"00").x;
    poser(pu_ht_ = nombre(montant, "P.U. HT"));
    poser(pu_ttc_ = nombre(montant, "P.U. TTC"));
    poser(quantite_ = nombre(large ? 84 : 62, "Quantité"));
    conditionnement_ = new Choice(this);
    conditionnement_->SetMinSize(large || !deux_prix ? taille(124, "Conditionnement") : FromDIP(wxSize(108, 32)));
    conditionnement_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { choisir_conditionnement(); });
    poser(conditionnement_);
    poser(remise_ = nombre(56, "Remise %"));
    pu_net_ = calcule(montant, "P.U. net");
    montant_ = calcule(montant + (large ? 26 : 10), "Montant HT");
    ajouter_ = new Button(this, "Ajouter la ligne (Entrée)", {.action = [this] { confirmer(); }, .icone = "new"});
    poser(ajouter_, 0, 0);
    // On a small screen names need the room of what follows from other fields.
    pu_net_->Show(large);
    pu_ttc_->Show(deux_prix);
    SetSizer(sizer);
}

std::vector<ColonnePiece> PieceBande::colonnes() const {
    std::vector<ColonnePiece> colonnes = {ColonnePiece::REFERENCE, ColonnePiece::DESIGNATION, ColonnePiece::PU_HT};
    if (pu_ttc_->IsShown()) colonnes.push_back(ColonnePiece::PU_TTC);
    for (const auto c : {ColonnePiece::QUANTITE, ColonnePiece::UNITE, ColonnePiece::REMISE}) colonnes.push_back(c);
    if (pu_net_->IsShown()) colonnes.push_back(ColonnePiece::PU_NET);
    colonnes.push_back(ColonnePiece::MONTANT);
    return colonnes;
}

std::vector<wxWindow*> PieceBande::ancres() const {
    const std::vector<wxWindow*> champs = {reference_,       designation_, pu_ht_,  pu_ttc_, quantite_,
                                           conditionnement_, remise_,      pu_net_, montant_};
    std::vector<wxWindow*> ancres;
    for (const ColonnePiece c : colonnes()) ancres.push_back(champs[static_cast<std::size_t>(c)]);
    return ancres;
}

// What the band holds ------------------------------------------------------------------------------------------

void PieceBande::vider() {
    ligne_ = {};
    article_.reset();
    en_ttc_ = false;
    montrer();
}

void PieceBande::reprendre(const LigneDocument& ligne) {
    ligne_ = ligne;
    article_.reset();
    if (!ligne.article_code.empty())
        article_ = sans_echec(NOM, std::optional<Article>(), [&] { return recherche_articles::lire(db_, ligne.article_code); });
    lire_tarif();
    montrer();
}

/// A price that comes from a tariff with taxes is typed with them.
void PieceBande::lire_tarif() {
    const auto tarif = sans_echec(NOM, std::optional<tarifs_service::Tarif>(),
                                  [&] { return tarifs_service::tarif_par_code(db_, ligne_.tarif_code); });
    en_ttc_ = tarif && tarif->est_ttc;
}

void PieceBande::montrer() {
    reference_->mettre(ligne_.reference);
    designation_->mettre(ligne_.designation);
    quantite_->mettre(affichage::quantite(ligne_.quantite));
    montrer_remise(ligne_.remise_pct);
    proposer_unites();
    for (TextCtrl* champ : {pu_ht_, pu_ttc_, quantite_, remise_}) champ->mark_error(false);
    montrer_prix();
    loupe_->SetToolTip("Rechercher un article");
    ajouter_->SetToolTip(ligne_.id ? "Modifier la ligne (Entrée)" : "Ajouter la ligne (Entrée)");
    const char* icone = ligne_.id ? "edit" : "new";
    ajouter_->SetBitmap(get_icon(icone, 18, C::TEXT));
    ajouter_->SetBitmapDisabled(get_icon(icone, 18, C::ICON_MUTED));
    intacte_ = empreinte();
    prix_demande_ = false;
}

void PieceBande::montrer_remise(double pct) {
    remise_->mettre(pct == 0 ? "" : affichage::quantite(pct, 6));
}

/// What the article of the line is counted in: first the unit that it is bought in, on a purchase.
void PieceBande::proposer_unites() {
    namespace service = conditionnements_service;
    std::vector<Unite> unites;
    if (prix_.sens() == Sens::ACHAT && article_ && article_->coefficient_conversion != 1)
        unites.push_back(
            {service::UNITE_D_ACHAT, {}, service::libelle_unite_achat(article_->unite_achat, article_->coefficient_conversion)});
    unites.push_back(
        {service::UNITE_DE_BASE, {}, article_ && !article_->unite.empty() ? article_->unite : LigneDocument().conditionnement});
    unites.insert(unites.end(), conditionnements_.begin(), conditionnements_.end());
    // Neither unit is stored: what a line holds tells them apart.
    const std::int64_t id = !ligne_.conditionnement_id.est_null() ? ligne_.conditionnement_id.entier()
                            : ligne_.coefficient_stock == 1       ? service::UNITE_DE_BASE
                                                                  : unites.front().id;
    if (std::ranges::find(unites, id, &Unite::id) == unites.end())  // out of use since
        unites.push_back({id, {}, ligne_.conditionnement});
    if (!std::ranges::equal(unites, unites_, {}, &Unite::libelle, &Unite::libelle)) {
        Entrees libelles;
        for (const Unite& u : unites) libelles.push_back(u.libelle);
        conditionnement_->remplir(libelles);
    }
    unites_ = std::move(unites);
    conditionnement_->SetSelection(static_cast<int>(std::ranges::find(unites_, id, &Unite::id) - unites_.begin()));
}

void PieceBande::montrer_prix() {
    pu_ht_->mettre(affichage::prix(ligne_.pu_ht));
    pu_ht_->SetEditable(!en_ttc_);
    pu_ttc_->mettre(affichage::prix(ligne_.pu_ttc()));
    pu_ttc_->Enable(en_ttc_);
    pu_ttc_->SetToolTip(en_ttc_ ? "Le tarif de cet article est TTC : saisissez le prix TTC, le prix HT est calculé."
                                : "Prix TTC calculé (saisissable quand le tarif appliqué est TTC).");
    if (ligne_.promotion_code.empty())
        pu_ht_->UnsetToolTip();
    else
        pu_ht_->SetToolTip(en_wx(tr("Prix promotionnel appliqué ({code})", {{"code", ligne_.promotion_code}})));
    recalculer();
}

/// The amounts of what stands in the fields, readable or not yet.
void PieceBande::recalculer() {
    if (en_ttc_ && pu_ttc_->HasFocus()) {
        if (const auto ttc = affichage::lire_montant(pu_ttc_->valeur())) {
            ligne_.pu_ht = prix_.sans_taxes(ligne_.article_code, *ttc);
            pu_ht_->mettre(affichage::prix(ligne_.pu_ht));
        }
    }
    const LigneDocument l = saisie();
    if (!pu_ttc_->HasFocus()) pu_ttc_->mettre(affichage::prix(l.pu_ttc()));
    ecrire_montant(pu_net_, l.pu_net());
    ecrire_montant(montant_, l.montant_avant_pied());
}

LigneDocument PieceBande::saisie() const {
    const auto lu = [](const TextCtrl* champ, double sinon) { return lire_saisie(champ->valeur()).value_or(sinon); };
    LigneDocument l = ligne_;
    l.designation = rogner(designation_->valeur());
    l.pu_ht = prix_ht_saisi(affichage::lire_montant(pu_ht_->valeur()).value_or(0), ligne_.pu_ht);
    l.quantite = lu(quantite_, 1);
    l.remise_pct = std::clamp(lu(remise_, 0), 0.0, 100.0);
    return l;
}

std::string PieceBande::empreinte() const {
    std::string texte = std::to_string(conditionnement_->GetSelection());
    for (const TextCtrl* champ : {reference_, designation_, pu_ht_, quantite_, remise_}) texte += "\n" + champ->valeur();
    return texte;
}

bool PieceBande::entamee() const {
    return empreinte() != intacte_ || (!ligne_.id && !ligne_.article_code.empty());
}

void PieceBande::abandonner() {
    vider();
    actions_.article_change("");
    demander();
}

void PieceBande::activer(bool active) {
    if (std::exchange(commencer_, nullptr)) {
        for (wxWindow* champ : GetChildren()) champ->Enable();
        pu_ttc_->Enable(en_ttc_);
    }
    Enable(active);
}

void PieceBande::attendre(std::function<bool()> commencer) {
    commencer_ = std::move(commencer);
    for (wxWindow* champ : GetChildren()) champ->Enable(champ == reference_ || champ == designation_);
    for (TextCtrl* champ : {reference_, designation_})
        champ->Bind(wxEVT_SET_FOCUS, [this, champ](wxFocusEvent& e) {
            e.Skip();
            if (commencer_)
                CallAfter([this, champ] {  // it may show a question
                    if (const auto commencer = commencer_; commencer && commencer()) champ->SetFocus();
                });
        });
}

void PieceBande::demander() {
    TextCtrl* champ = !ligne_.id && ligne_.article_code.empty() ? reference_ : en_ttc_ && ligne_.pu_ht <= 0 ? pu_ttc_ : quantite_;
    champ->SetFocus();
    champ->SelectAll();
}

bool PieceBande::demander(int x) {
    const auto au_dessus = [x](const wxWindow* champ) {
        const wxRect place = champ->GetScreenRect();
        return champ->IsShown() && x >= place.GetLeft() && x <= place.GetRight();
    };
    if (!ligne_.id || au_dessus(reference_) || au_dessus(loupe_) || au_dessus(designation_)) return false;
    demander();
    for (TextCtrl* champ : {pu_ht_, pu_ttc_, remise_})
        if (au_dessus(champ)) champ->SetFocus(), champ->SelectAll();
    return true;
}

// Finding an article -------------------------------------------------------------------------------------------

/// Loads the article whose code or barcode this is; false without one.
bool PieceBande::chercher(const std::string& texte) {
    const LecturesGroupees lectures(db_);
    db_.prevoir(document_saisie_service::questions(db_, prix_, texte, actions_.depot()));
    const auto article =
        sans_echec(NOM, std::optional<Article>(), [&] { return recherche_articles::chercher_article(db_, texte, prix_.sens()); });
    if (!article) return false;
    if (const std::string motif = articles_abonnement::motif_reserve(db_, article->code); !motif.empty())
        actions_.dire(motif, true);
    else
        charger(*article);
    return true;
}

void PieceBande::parcourir() {
    const bool entrant = prix_.sens() == Sens::ACHAT;
    if (const auto choisi = choisir_article(this, db_, rogner(reference_->valeur()), false, entrant)) return charger(*choisi);
    reference_->SetFocus();
    reference_->SelectAll();
}

void PieceBande::charger(const Article& article) {
    const LigneDocument avant = ligne_;
    ligne_ = prix_.proposer(article, lire_saisie(quantite_->valeur()).value_or(1));
    ligne_.id = avant.id;
    ligne_.depot_code = avant.depot_code;
    if (avant.id) ligne_.remise_pct = avant.remise_pct;
    article_ = article;
    proposer_unites();
    if (ligne_.conditionnement_id.est_null()) ligne_.conditionnement = unites_.front().libelle;
    lire_tarif();
    const std::string avant_lui = intacte_;
    montrer();
    if (ligne_.id) intacte_ = avant_lui;  // another article is a change of the line
    actions_.article_change(article.code);
    demander();
}

/// The price of the article in the packaging of the line.
void PieceBande::tarifer() {
    const std::int64_t id = ligne_.conditionnement_id.entier();
    const auto choisi = id > 0 ? conditionnements_service::lire(db_, article_->code, id, prix_.sens()) : std::nullopt;
    const bool unite_de_base = !ligne_.conditionnement_id.est_null() && id != conditionnements_service::UNITE_D_ACHAT;
    ligne_.coefficient_stock = choisi ? choisi->contenu : unite_de_base ? 1 : prix_.coefficient_stock(article_->code);
    const auto prix = prix_.tarifer(ligne_, *article_);
    en_ttc_ = prix.tarif && prix.tarif->est_ttc;
}

void PieceBande::choisir_conditionnement() {
    const int i = conditionnement_->GetSelection();
    if (i < 0) return;
    ligne_.conditionnement_id = unites_[static_cast<std::size_t>(i)].id;
    ligne_.conditionnement = unites_[static_cast<std::size_t>(i)].libelle;
    if (!article_) return;
    // A promotion may leave no room for the client's discount, and not hold for this packaging.
    const auto promise = [this] { return ligne_.cumulable ? prix_.remise_proposee(article_->code) : 0; };
    const bool intacte = lire_saisie(remise_->valeur()).value_or(0) == promise();
    tarifer();
    if (intacte) montrer_remise(promise());
    montrer_prix();
}

// Confirming ---------------------------------------------------------------------------------------------------

std::optional<double> PieceBande::lire_nombre(TextCtrl* champ, double si_vide) {
    const std::string texte(rogner(champ->valeur()));
    const auto lu = texte.empty()     ? std::optional(si_vide)
                    : champ == pu_ht_ ? affichage::lire_montant(texte)
                                      : lire_saisie(texte);
    champ->mark_error(!lu);
    if (!lu) {
        actions_.dire(tr("« {texte} » n'est pas un nombre.", {{"texte", texte}}), true);
        champ->SetFocus();
        champ->SelectAll();
    }
    return lu;
}

bool PieceBande::lire_champs() {
    const auto prix = lire_nombre(pu_ht_, 0);
    const auto quantite = prix ? lire_nombre(quantite_, 1) : std::nullopt;
    if (quantite && *quantite < 0) {
        quantite_->mark_error(true);
        actions_.dire(tr("La quantité est positive : ce qui revient se saisit sur un retour ou un avoir."), true);
        quantite_->SetFocus();
        return quantite_->SelectAll(), false;
    }
    const auto remise = quantite ? lire_nombre(remise_, 0) : std::nullopt;
    if (!remise) return false;
    ligne_.reference = majuscules(rogner(reference_->valeur()));
    ligne_.designation = rogner(designation_->valeur());
    ligne_.pu_ht = prix_ht_saisi(*prix, ligne_.pu_ht);
    ligne_.quantite = *quantite == 0 ? 1 : *quantite;
    ligne_.remise_pct = std::clamp(*remise, 0.0, 100.0);
    return true;
}

/// Nobody has said yet what this article costs, and goods bought for nothing would bring down the cost of the others. Asked once.
bool PieceBande::demander_prix_achat() {
    const bool nouvelle = !ligne_.id && !ligne_.article_code.empty();
    if (prix_.sens() != Sens::ACHAT || !nouvelle || pu_ht_->HasFocus() || lire_nombre(pu_ht_, 0).value_or(1) != 0 ||
        std::exchange(prix_demande_, true))
        return false;
    actions_.dire(tr("Le prix d'achat est à 0 : tapez-le, ou Entrée encore pour le garder ainsi."), true);
    pu_ht_->SetFocus();
    pu_ht_->SelectAll();
    return true;
}

/// Scanned articles follow one another without a question: what they cost is asked when the document is validated.
void PieceBande::confirmer(Par par) {
    if (rogner(designation_->valeur()).empty()) return designation_->SetFocus();
    if (par == Par::CLAVIER && demander_prix_achat()) return;
    auto* ou = dynamic_cast<TextCtrl*>(FindFocus());
    const LigneDocument avant = ligne_;
    if (!lire_champs()) return;
    if (en_ttc_ && ligne_.pu_ht <= 0 &&
        messageBox(tr("Le prix unitaire TTC de « {desig} » est à 0.", {{"desig", ligne_.designation}}) + "\n\n" +
                       tr("Enregistrer quand même la ligne à ce prix ?"),
                   "Prix TTC à zéro", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES) {
        ligne_ = avant;
        pu_ttc_->SetFocus();
        return pu_ttc_->SelectAll();
    }
    actions_.dire("", false);
    if (ligne_.article_code.empty() && prix_.coefficient_ttc("-") > 1)
        actions_.dire(tr("« {designation} » n'est pas un article : cette ligne ne porte aucune taxe. Créez-en un article (type "
                         "Service) pour la taxer.",
                         {{"designation", ligne_.designation}}),
                      true);
    if (actions_.confirmer(ligne_)) {
        vider();
        demander();
    } else {
        ligne_ = avant;
        if (ou) ou->SelectAll();  // what is typed now takes its place
    }
}

void PieceBande::scanner(const std::string& code) {
    if (entamee()) confirmer(Par::SCAN);
    commencer_ligne(code);
}

/// The line of an article that was scanned; who scans an unknown one can make it.
void PieceBande::commencer_ligne(const std::string& code) {
    if (ligne_.id || entamee() || chercher(code)) return;  // a line that was refused stays
    reference_->mettre(code);
    parcourir();
}

/// What is scanned while a number has the keyboard is the next line, never a quantity or a price. False for another text.
bool PieceBande::suivre_scan(TextCtrl* champ, const std::string& code) {
    const auto article = [&] { return recherche_articles::chercher_article(db_, code, prix_.sens()).has_value(); };
    if (code.empty() || !(est_code_barres(code) || sans_echec(NOM, false, article))) return false;
    scan_.effacer(*champ);
    confirmer(Par::SCAN);
    commencer_ligne(code);
    return true;
}

void PieceBande::sur_touche(wxKeyEvent& e) {
    const int touche = e.GetKeyCode();
    const wxWindow* ou = FindFocus();
    const bool entree = (touche == WXK_RETURN || touche == WXK_NUMPAD_ENTER) && !e.HasAnyModifiers();
    const bool suivant = touche == WXK_TAB && !e.HasAnyModifiers();
    const auto nombres = {pu_ht_, pu_ttc_, quantite_, remise_};
    const auto nombre = std::ranges::find(nombres, ou);
    if (nombre != nombres.end() && entree && suivre_scan(*nombre, scan_.lu(**nombre, e))) return;
    if (nombre != nombres.end() && !entree) scan_.frapper(**nombre, e);
    if ((!entree && !suivant) || ou == ajouter_ || ou == loupe_) return e.Skip();

    if (ou == reference_) {
        const std::string texte(rogner(reference_->valeur()));
        if (!texte.empty() && texte != ligne_.reference) {
            if (!chercher(texte)) parcourir();
            return;
        }
        if (!entree) return e.Skip();
        return texte.empty() ? designation_->SetFocus() : demander();
    }
    // Barcode readers type where the keyboard is, often here.
    if (ou == designation_) {
        const std::string texte(rogner(designation_->valeur()));
        if (!texte.empty() && texte != ligne_.designation && chercher(texte)) return;
    }
    if (!entree) return e.Skip();
    confirmer();
}

#include "ui/outils/fiche_dialog.h"

#include "base/dates.h"
#include "base/textes.h"
#include "services/droits/couts.h"
#include "services/droits/fiches.h"
#include "ui/outils/clavier.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/fiche_changee.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/onglets.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/refus.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

using ui::C;

struct FicheDialog::Page {
    std::string titre;
    std::string cle;  // of a page that the sheet fills itself
    // Once it was needed:
    ecran::ZoneDefilante* zone = nullptr;
    GrilleFiche* grille = nullptr;
};

struct FicheDialog::Champ {
    ChampDef def;
    int page;
    std::unique_ptr<ChampFiche> saisie = {};  // once its page is made

    bool modifie() const { return saisie && saisie->modifie(); }
    bool a_une_valeur() const { return def.genre != ChampDef::SECTION && def.genre != ChampDef::PROPRE; }
};

static bool se_scanne(const ChampDef& def) {
    return std::string_view(def.colonne) == "code_barre";
}

FicheDialog::FicheDialog(wxWindow* parent, DatabaseWorker& db, const FicheDef& def, const Value& cle, Parcours parcours)
    : Dialog(parent, ""),
      db_(db),
      def_(def),
      fiche_(db, def.modele, {{def.modele.pk, cle}}),
      parcours_(std::move(parcours)) {
    SetBackgroundColour(C::SURFACE);
    aide_ = def.help_id;
    // A field of no column would be typed, called saved, and lost.
    for (const ChampDef& champ : def.champs) {
        const bool colonne =
            champ.genre != ChampDef::SECTION && champ.genre != ChampDef::ONGLET && champ.genre != ChampDef::PROPRE;
        if (colonne && champ.colonne != def.modele.pk && !def.modele.colonne(champ.colonne))
            throw std::logic_error("The sheet of " + def.modele.table + " names no column: " + champ.colonne);
    }
}

FicheDialog::~FicheDialog() = default;

IssueFiche FicheDialog::montrer() {
    if (!preparer()) return issue_;
    ShowModal();
    if (!enregistree_) return issue_;
    const std::string nom = enregistree_->texte(def_.modele.libelle);
    return {issue_, enregistree_->cle(), nom.empty() ? enregistree_->texte(def_.modele.code) : nom};
}

const BaseModel* FicheDialog::get_result() const {
    return enregistree_ ? &*enregistree_ : nullptr;
}

bool FicheDialog::preparer() {
    if (!fiche_.est_nouveau()) {
        auto lue = modeles::par_cle(db_, def_.modele, fiche_.cle());
        if (!lue) {
            ui::messageBox("Cet enregistrement n'existe plus : il a été supprimé entre-temps.", titre(), wxOK | wxICON_WARNING,
                           GetParent());
            issue_ = IssueFiche::SUPPRIMEE;
            return false;
        }
        fiche_ = std::move(*lue);
        lignes_.lire(def_.lignes, fiche_);
        if (!refus::exiger_droit(GetParent(), def_.modele.table, "VIEW", fiche_.valeurs())) return false;
    }
    construire();
    if (fiche_.est_nouveau()) commencer();
    for (const auto& champ : champs_)
        if (champ.def.genre == ChampDef::PROPRE && !attend_sa_page(champ.def)) garnir(champ.page);
    choisir_page(0);
    dimensionner();
    presenter();
    // Where one has to type, or can, rather than in a list that has its value.
    const auto ouvert = [this](const auto& c) {
        // A code that is there would be typed over.
        const Row& valeurs = fiche_.est_nouveau() ? depart_ : fiche_.valeurs();
        const bool connu = def_.modele.code == c.def.colonne && !valeurs.est_vide(c.def.colonne);
        return c.saisie && !verrouille(c.def) && !connu;
    };
    // A barcode is read into its field on purpose.
    const auto texte = [&](const auto& c) {
        return ouvert(c) && dynamic_cast<const wxTextEntry*>(c.saisie->controle()) && !se_scanne(c.def);
    };
    auto libre = std::ranges::find_if(champs_, [&](const auto& c) {
        return fiche_.est_nouveau() && c.page == 0 && c.def.obligatoire && texte(c) && c.saisie->valeur().texte().empty();
    });
    if (libre == champs_.end()) libre = std::ranges::find_if(champs_, texte);
    if (libre == champs_.end()) libre = std::ranges::find_if(champs_, ouvert);
    if (libre != champs_.end()) libre->saisie->controle()->SetFocus();
    return true;
}

ChampFiche& FicheDialog::champ(std::string_view colonne) {
    for (const auto& champ : champs_) {
        if (champ.def.colonne != colonne) continue;
        garnir(champ.page);
        if (champ.saisie) return *champ.saisie;
    }
    throw std::invalid_argument("no field for " + std::string(colonne));
}

// What a sheet may have of its own ----------------------------------------------------------------------------

std::string FicheDialog::titre() const {
    return tr_libelle(fiche_.est_nouveau() ? def_.nouveau : def_.existant);
}

std::string FicheDialog::nom() const {
    const auto& def = def_.modele;
    const std::string code = fiche_.texte(def.code), nom = fiche_.texte(def.libelle);
    return code + (code.empty() || nom.empty() || nom == code ? "" : "  —  ") + (nom == code ? "" : nom);
}

/// "Modifier le client" is "Consulter le client" for who only reads him.
static std::string consulter(const std::string& titre) {
    for (const auto& [ecrire, lire] :
         {std::pair{a_traduire("Modifier"), a_traduire("Consulter")}, {a_traduire("Modification"), a_traduire("Consultation")}})
        if (const std::string debut = tr(ecrire); titre.starts_with(debut)) return tr(lire) + titre.substr(debut.size());
    return titre;
}

std::string FicheDialog::details() const {
    return fiche_.est_nouveau() ? "" : lecture_seule() ? consulter(titre()) : titre();
}

std::vector<modeles::Choix> FicheDialog::choix(const ChampDef& def) const {
    if (def.entrees.empty()) return modeles::choix(db_, def_.modele, def.colonne);
    std::vector<modeles::Choix> entrees;
    for (const auto& [valeur, libelle] : def.entrees) entrees.push_back({valeur, libelle});
    return entrees;
}

wxWindow* FicheDialog::creer_page(std::string_view, wxWindow* parent) {
    return new ui::Panel(parent);
}

wxWindow* FicheDialog::creer_widget(const ChampDef&, wxWindow* parent) {
    return new ui::Panel(parent);
}

bool FicheDialog::confirmer_suppression() {
    return ui::confirm_delete(this, fiche_.display_label());
}

// The window --------------------------------------------------------------------------------------------------

void FicheDialog::construire() {
    auto* racine = new wxBoxSizer(wxVERTICAL);
    racine->Add(construire_entete(), 0, wxEXPAND);
    if (auto* bandeau = creer_bandeau()) racine->Add(bandeau, 0, wxEXPAND);
    racine->Add(construire_corps(), 1, wxEXPAND);
    racine->Add(new ui::Divider(this), 0, wxEXPAND);

    auto* pied = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](wxWindow* bouton) { pied->Add(bouton, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::ECART)); };
    if (auto* bouton = creer_bouton()) poser(bouton);
    pied->AddStretchSpacer();
    if (!fiche_.est_nouveau() && rbac().can(def_.modele.table, "DELETE", owner_login_of(def_.modele.table, fiche_.valeurs())))
        poser(supprimer_ = new ui::Button(this, "Supprimer",
                                          {.action = [this] { supprimer(); }, .habit = ui::Habit::DANGER, .icone = "delete"}));
    poser(annuler_ = new ui::Button(this, "Annuler", {.id = wxID_CANCEL}));
    annuler_->SetMinSize(annuler_->GetBestSize());  // its other name is shorter
    annuler_->Bind(wxEVT_UPDATE_UI, [this](wxUpdateUIEvent&) { nommer_la_sortie(); });
    annuler_->Bind(wxEVT_BUTTON, [this](wxCommandEvent& e) {  // "Fermer" says of nothing that it is lost
        ui::source(annuler_) == "Fermer" ? fermer() : e.Skip();
    });
    auto* enregistrer = new ui::Button(this, "✓  Enregistrer", {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE});
    enregistrer->SetToolTip("Ctrl+S");
    poser(enregistrer_ = enregistrer);
    racine->Add(pied, 0, wxEXPAND | wxALL, FromDIP(ui::MARGE * 3 / 4));
    SetSizer(racine);

    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { fermer(); });
    Bind(wxEVT_CHAR_HOOK, &FicheDialog::sur_touche, this);
}

wxWindow* FicheDialog::construire_entete() {
    auto* entete = new ui::Panel(this);
    ui::entete_charte(entete);
    titre_ = new ui::StaticText(entete, "", ui::black(), C::TEXT, wxST_ELLIPSIZE_END);
    details_ = new ui::StaticText(entete, "", ui::font(10), C::TEXT2, wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
    details_->SetMinSize(FromDIP(wxSize(80, 20)));  // a long name gives way
    details_->Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        ecrire_details();
        e.Skip();
    });
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(titre_, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ui::MARGE));
    rangee->Add(details_, 1, wxALIGN_CENTER_VERTICAL | wxLEFT | wxRIGHT, FromDIP(12));
    if (parcours_.fiches.size() > 0) {
        position_ = new ui::StaticText(entete, "", ui::font(9), C::TEXT2);
        rangee->Add(position_, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(10));
        const auto bouton = [&](const char* signe, const char* bulle, std::function<void()> action) {
            auto* pas = new ui::Button(entete, signe, std::move(action));
            pas->SetToolTip(bulle);
            pas->SetMinSize(FromDIP(wxSize(36, 32)));
            rangee->Add(pas, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(4));
            pas_.push_back(pas);
        };
        bouton("«", "Première fiche", [this] { aller(0, 1); });
        bouton("‹", "Fiche précédente (Alt+←)", [this] { aller(parcours_.position - 1, -1); });
        bouton("›", "Fiche suivante (Alt+→)", [this] { aller(parcours_.position + 1, 1); });
        bouton("»", "Dernière fiche", [this] { aller(parcours_.fiches.size() - 1, -1); });
        rangee->AddSpacer(FromDIP(8));
    }
    auto* cadre = new wxBoxSizer(wxVERTICAL);
    cadre->AddSpacer(FromDIP(4));  // the blue line
    cadre->Add(rangee, 1, wxEXPAND);
    entete->SetSizer(cadre);
    entete->SetMinSize({-1, FromDIP(52)});
    return entete;
}

/// "⑧ Composition" is "⑥ Composition" on a sheet without the pages before it.
static std::string numeroter(std::string titre, std::size_t place) {
    constexpr std::string_view UN = "①";  // the others differ in their last byte
    if (titre.starts_with(UN.substr(0, 2))) titre[2] = static_cast<char>(UN[2] + static_cast<char>(place));
    return titre;
}

wxWindow* FicheDialog::construire_corps() {
    std::vector<std::string> onglets;
    for (const auto& def : def_.champs)
        if (def.genre == ChampDef::ONGLET && !(def.de_suivi && fiche_.est_nouveau())) {
            onglets.push_back(numeroter(def.libelle, onglets.size()));
            pages_.push_back({def.libelle, def.colonne});
        }
    if (onglets.empty()) pages_.emplace_back();

    auto* corps = new ui::Panel(this);
    corps->SetBackgroundColour(C::SURFACE);
    auto* sizer = new wxBoxSizer(def_.onglets_a_gauche ? wxHORIZONTAL : wxVERTICAL);
    const auto brancher = [&](auto* barre) {
        barre->on_change([this](int i) { choisir_page(i); });
        activer_onglet_ = [barre](int i) { barre->set_active(i); };
        griser_onglet_ = [barre](int i, bool grise) { barre->set_grise(i, grise); };
        sizer->Add(onglets_ = barre, 0, wxEXPAND);
    };
    if (!onglets.empty() && def_.onglets_a_gauche)
        brancher(new ui::VerticalTabBar(corps, {onglets.begin(), onglets.end()}));
    else if (!onglets.empty())
        brancher(new ui::TabBar(corps, onglets));

    livre_ = new ui::Simplebook(corps, wxID_ANY);
    livre_->SetBackgroundColour(C::SURFACE);
    livre_->SetMinSize(FromDIP(wxSize(200, 120)));
    sizer->Add(livre_, 1, wxEXPAND);
    corps->SetSizer(sizer);

    int page = onglets.empty() ? 0 : -1;
    for (const auto& def : def_.champs) {
        if (def.genre == ChampDef::ONGLET) {
            page += !(def.de_suivi && fiche_.est_nouveau());
            continue;
        }
        champs_.emplace_back(fiche::completer(def, def_.modele), page);
    }
    return corps;
}

GrilleFiche::Place FicheDialog::place(const ChampDef& def) const {
    using Boite = FieldBox;
    const auto taille = [this](int hauteur) { return wxSize(0, FromDIP(hauteur)); };
    const auto champ = [&](int hauteur) { return taille(Boite::HAUTEUR_ETIQUETTE + hauteur + 2 + Boite::HAUTEUR_ERREUR); };
    switch (def.genre) {
        case ChampDef::SECTION: return {.titre = true, .taille = taille(24)};
        case ChampDef::NOTE: return {.parts = def.parts, .taille = champ(Boite::HAUTEUR_NOTE)};
        case ChampDef::COCHE: {
            const int texte = GetTextExtent(en_wx(tr_libelle(def.libelle))).x;
            return {.parts = def.parts, .nu = true, .taille = taille(Boite::HAUTEUR) + wxSize(texte + FromDIP(30), 0)};
        }
        default: return {.parts = def.parts, .extensible = def.extensible, .taille = champ(Boite::HAUTEUR)};
    }
}

/// Makes the widgets of a page, when it is first needed: a sheet of many pages then opens as fast as one of a few
/// fields.
void FicheDialog::garnir(int i) {
    Page& page = pages_[static_cast<std::size_t>(i)];
    if (page.zone) return;
    page.zone = ecran::page_defilante(livre_);
    livre_->AddPage(page.zone, wxString());
    if (!page.cle.empty()) {
        ecran::garnir_page(page.zone, creer_page(page.cle, page.zone));
        return;
    }
    page.zone->SetSizer(page.grille = new GrilleFiche(page.zone));
    for (auto& champ : champs_) {
        if (champ.page != i) continue;
        if (champ.def.genre == ChampDef::SECTION) {
            page.grille->poser(sep_label(page.zone, champ.def.libelle), place(champ.def));
        } else if (champ.def.genre == ChampDef::PROPRE) {
            wxWindow* widget = creer_widget(champ.def, page.zone);
            page.grille->poser(widget,
                               {.parts = champ.def.parts, .nu = !dynamic_cast<FieldBox*>(widget), .a_cote = champ.def.a_cote});
        } else {
            champ.saisie = ChampFiche::creer(
                page.zone, champ.def, champ.def.genre == ChampDef::CHOIX ? choix(champ.def) : std::vector<modeles::Choix>());
            page.grille->poser(champ.saisie->fenetre(), place(champ.def));
            montrer(champ);
            champ.saisie->fenetre()->Show(fiche_.est_nouveau() || !est_cachee(def_.modele, champ.def.colonne));
        }
    }
    // The height of the fields depends on the width of the page.
    page.zone->Bind(wxEVT_SIZE, [zone = page.zone](wxSizeEvent& e) {
        zone->InvalidateBestSize();
        e.Skip();
    });
    page_garnie(page.titre);
    page.zone->FitInside();  // it has its size already, and only another one would have it laid out
}

void FicheDialog::dimensionner() {
    const int a_gauche = def_.onglets_a_gauche ? livre_->GetContainingSizer()->CalcMin().x - livre_->GetMinSize().x : 0;
    std::vector<std::vector<GrilleFiche::Place>> a_faire(pages_.size());
    for (const auto& champ : champs_) a_faire[static_cast<std::size_t>(champ.page)].push_back(place(champ.def));
    const int autour = GetSizer()->CalcMin().y - livre_->GetMinSize().y;
    const auto hauteur_pour = [&](int largeur) {
        int fiche = 0;
        for (std::size_t i = 0; i < pages_.size(); ++i)
            fiche = std::max(fiche, pages_[i].grille ? pages_[i].grille->hauteur_pour(largeur - a_gauche)
                                                     : GrilleFiche::hauteur_pour(a_faire[i], largeur - a_gauche, *this));
        return autour + fiche;
    };
    const wxSize ecran = ecran::zone_utile(this).GetSize();
    int largeur = FromDIP(def_.largeur), voulue = hauteur_pour(largeur);
    // A sheet too tall for the screen opens with two columns where these fit, beside a scroll bar if it still takes one.
    const int double_largeur = a_gauche + GrilleFiche::largeur_double(*this) + wxSystemSettings::GetMetric(wxSYS_VSCROLL_X, this);
    if (voulue > ecran.y && double_largeur <= ecran.x && double_largeur > largeur)
        voulue = hauteur_pour(largeur = double_largeur);
    ecran::dimensionner(this, ClientToWindowSize({largeur, std::max(FromDIP(def_.hauteur), voulue)}), {420, 320});
}

// Records -----------------------------------------------------------------------------------------------------

/// The first values of a new record.
void FicheDialog::commencer() {
    for (const auto& [def, page, saisie] : champs_) {
        if (def.genre == ChampDef::SECTION || def.genre == ChampDef::PROPRE) continue;
        Value valeur = def.initial;
        if (def.premiere)
            if (const auto entrees = choix(def); !entrees.empty()) valeur = entrees.front().valeur;
        if (def.genre == ChampDef::DATE && def.obligatoire && valeur.est_null()) valeur = db_.maintenant_serveur().substr(0, 10);
        if (def.genre == ChampDef::COCHE && std::string_view(def.colonne) == "est_actif") valeur = 1;
        depart_.mettre(def.colonne, std::move(valeur));
    }
    initialiser(depart_);
    depart_.mettre(parcours_.debut);
}

void FicheDialog::montrer(const Champ& champ) const {
    champ.saisie->clear_error();
    champ.saisie->remplir((fiche_.est_nouveau() ? depart_ : fiche_.valeurs())[champ.def.colonne]);
    champ.saisie->lecture_seule(verrouille(champ.def));
}

/// What kind of sheet it is is told whole or not at all; what is said of this record is cut where it must be.
void FicheDialog::ecrire_details() {
    std::string texte = details();
    const bool tient = details_->GetTextExtent(en_wx(texte)).x <= details_->GetSize().x;
    if (!tient && texte == FicheDialog::details()) texte.clear();
    details_->SetLabelText(texte);
}

void FicheDialog::presenter() {
    const std::string nom = fiche_.est_nouveau() ? titre() : this->nom();
    SetLabelText(nom);
    titre_->SetLabelText(nom);
    // A long name leaves room for the rest.
    titre_->SetMinSize({std::min(titre_->GetTextExtent(en_wx(nom)).x + FromDIP(4), GetClientSize().x * 6 / 10), -1});
    ecrire_details();
    if (position_) {
        const auto i = parcours_.position, n = parcours_.fiches.size();
        position_->SetLabelText(affichage::entier(i + 1) + " / " + affichage::entier(n));
        const auto tenu = std::ranges::find(pas_, FindFocus());
        for (std::size_t b = 0; b < pas_.size(); ++b) pas_[b]->Enable(b < 2 ? i > 0 : i < n - 1);
        // Disabled under the focus, it would leave the keyboard without effect.
        if (tenu != pas_.end() && !(*tenu)->IsEnabled()) pas_[i > 0 ? 1 : 2]->SetFocus();
    }
    titre_->GetParent()->Layout();
    enregistrer_->Enable(!lecture_seule());
    enregistrer_->Show(!figee());
    if (supprimer_) supprimer_->Show(!figee() && supprimable());
    nommer_la_sortie();
    Layout();
    fiche_changee();
}

/// Shows the record at this position, or the next one in the direction `sens` when it was deleted meanwhile.
void FicheDialog::aller(std::int64_t position, int sens) {
    for (; position >= 0 && position < parcours_.fiches.size() && position != parcours_.position; position += sens) {
        const Row* ligne = parcours_.fiches.trouver(position);
        auto fiche = ligne ? modeles::par_cle(db_, def_.modele, (*ligne)[def_.modele.pk]) : std::nullopt;
        if (!fiche) continue;
        if (!quitter_fiche()) return;
        fiche_ = std::move(*fiche);
        lignes_.lire(def_.lignes, fiche_);
        parcours_.position = position;
        for (const auto& champ : champs_)
            if (champ.saisie) montrer(champ);
        presenter();
        // The keyboard stays in its field, and replaces what stands there: 450 before 400 would make 450 400.
        CallAfter([this] {
            if (auto* texte = dynamic_cast<wxTextCtrl*>(FindFocus()); texte && IsDescendant(texte)) texte->SelectAll();
        });
        return;
    }
}

bool FicheDialog::modifiable() const {
    const auto& table = def_.modele.table;
    return fiche_.est_nouveau() || rbac().can(table, "UPDATE", owner_login_of(table, fiche_.valeurs()));
}

bool FicheDialog::verrouille(const ChampDef& def) const {
    return lecture_seule() || def.affiche || (def.fige && !fiche_.est_nouveau());
}

bool FicheDialog::modifiee() const {
    return std::ranges::any_of(champs_, &Champ::modifie) || parts_modifiees();
}

bool FicheDialog::quitter_fiche() {
    if (!modifiee()) return true;
    switch (ui::messageBox("Cette fiche a été modifiée. Enregistrer les modifications ?", "Modifications non enregistrées",
                           wxYES_NO | wxCANCEL | wxICON_QUESTION, this)) {
        case wxYES:
            if (!enregistrer()) return false;
            break;
        case wxNO: break;
        default: return false;
    }
    // Stored or given up, nothing waits any more, should the sheet stay open.
    for (const auto& champ : champs_)
        if (champ.saisie) montrer(champ);
    return true;
}

bool FicheDialog::enregistrer() {
    const bool nouvelle = fiche_.est_nouveau();
    for (const auto& champ : champs_)
        if (champ.saisie) champ.saisie->clear_error();
    if (!refus::exiger_droit(this, def_.modele.table, nouvelle ? Permission("CREATE") : Permission("UPDATE"), fiche_.valeurs()))
        return false;

    // All of a new record, only what the user changed of a stored one: another station may have changed the rest.
    Row saisies;
    std::vector<std::string> colonnes;
    Erreurs erreurs;
    for (const auto& champ : champs_) {
        const char* colonne = champ.def.colonne;
        if (champ.modifie()) {
            auto [valeur, erreur] = champ.saisie->lire();
            if (!erreur.empty()) erreurs[colonne] = std::move(erreur);
            saisies.mettre(colonne, std::move(valeur));
        } else if (nouvelle && champ.a_une_valeur()) {
            saisies.mettre(colonne, fiche::intacte(champ.def, depart_[colonne]));
        } else {
            continue;
        }
        colonnes.emplace_back(colonne);
    }
    try {
        BaseModel copie = nouvelle ? BaseModel(db_, def_.modele, Row(depart_).mettre(saisies)) : fiche_;
        copie.mettre(saisies);
        if (!erreurs.empty()) {
            copie.validate();
            for (const auto& colonne : colonnes)
                if (const auto it = copie.errors().find(colonne); it != copie.errors().end()) erreurs.insert(*it);
        } else if (confirmer_enregistrement(saisies)) {
            for (const auto& [colonne, valeur] : corrections()) {
                copie.mettre(colonne, valeur);
                colonnes.push_back(colonne);
            }
            if (ecrire_a_plusieurs(copie, colonnes)) {
                fiche_ = std::move(copie);
                enregistree_ = fiche_;
                if (issue_ != IssueFiche::CREEE) issue_ = nouvelle ? IssueFiche::CREEE : IssueFiche::MODIFIEE;
                return true;
            }
            if (!nouvelle && copie.stocke().empty()) return recreer();
            erreurs = copie.errors();
        }
    } catch (...) {
        refus::montrer(this, refus::ENREGISTREMENT);
    }
    montrer_erreurs(erreurs);
    return false;
}

/// What another station has written in the same fields meanwhile is not undone unseen.
bool FicheDialog::ecrire_a_plusieurs(BaseModel& copie, const std::vector<std::string>& colonnes) {
    Row lues;
    if (!fiche_.est_nouveau())
        for (const auto& colonne : colonnes)
            if (fiche_.valeurs().contient(colonne)) lues.mettre(colonne, fiche_[colonne]);
    const auto ecrire_ou_dire_disparue = [&] {
        // Lines alone say nothing of a record that is gone.
        return (!colonnes.empty() || copie.est_nouveau() || copie.refresh()) && ecrire(copie, colonnes);
    };
    const BaseModel saisie = copie;
    Row remplacees;
    while (true) {
        copie.attendre(lues);
        try {
            return parts_modifiees() ? lignes_.proteger(copie, ecrire_ou_dire_disparue) : ecrire_ou_dire_disparue();
        } catch (const LignesChangees& changees) {
            const bool demandee = remplacees.contient(changees.liste.champ);
            if (!demandee && !fiche_changee::remplacer(this, db_, changees) && !lignes_.garder(changees)) {
                relire_lignes(changees.liste);
                copie.refresh();  // it is there
                return false;
            }
            copie = saisie;
        } catch (const FicheChangee& changee) {
            if (!remplacer_les_siennes(changee.siennes)) return false;
            lues.mettre(changee.siennes);
            remplacees.mettre(changee.siennes);
        }
    }
}

/// False when the fields now show what the other station has written: the user looks before he saves the rest.
bool FicheDialog::remplacer_les_siennes(const Row& siennes) {
    const auto titre = [this](const std::string& colonne) {
        const auto champ = std::ranges::find(champs_, colonne, [](const Champ& c) { return std::string_view(c.def.colonne); });
        return champ != champs_.end() ? tr_libelle(champ->def.libelle) : def_.modele.titre(colonne);
    };
    if (fiche_changee::remplacer(this, db_, def_.modele, siennes, titre)) return true;
    fiche_.mettre(siennes);
    for (const auto& champ : champs_)
        if (champ.saisie && siennes.contient(champ.def.colonne)) montrer(champ);
    return false;
}

/// Another station has deleted the record: what was typed makes a new one, or goes with it.
bool FicheDialog::recreer() {
    if (!refus::exiger_droit(this, def_.modele.table, "CREATE")) return false;
    if (!demander_entre(this, "Fiche supprimée ailleurs", "Un autre poste a supprimé cette fiche pendant que vous la modifiiez.",
                        {.faire = "La créer de nouveau", .laisser = "La laisser supprimée"})) {
        terminer(IssueFiche::SUPPRIMEE);
        return false;
    }
    depart_ = fiche_.valeurs();
    for (const char* propre : {def_.modele.pk.c_str(), "date_creation", "date_modification"}) depart_.retirer(propre);
    fiche_ = BaseModel(db_, def_.modele);
    return enregistrer();
}

bool FicheDialog::ecrire(BaseModel& fiche, const std::vector<std::string>& colonnes) {
    return fiches::enregistrer_colonnes(fiche, colonnes, [this, nouvelle = fiche.est_nouveau()](BaseModel& ecrite) {
        if (nouvelle) lignes_.rendre(ecrite);
        ecrire_parts(ecrite);
    });
}

void FicheDialog::relire() {
    if (auto lue = modeles::par_cle(db_, def_.modele, fiche_.cle())) fiche_ = std::move(*lue);
    if (!parts_modifiees()) lignes_.lire(def_.lignes, fiche_);
    if (issue_ == IssueFiche::ANNULEE) issue_ = IssueFiche::MODIFIEE;
    for (const auto& champ : champs_)
        if (champ.saisie && !champ.modifie()) montrer(champ);
    presenter();
}

/// Marks the fields and goes to the first of them. What no field can show is told by a box once these are right: it may come of
/// them, as the full name of an employee.
void FicheDialog::montrer_erreurs(const Erreurs& erreurs) {
    const Champ* premier = nullptr;
    std::string liste;
    const auto ajouter = [&](std::string_view libelle, const std::string& message) {
        liste += "\n  •  " + (libelle.empty() ? message : tr_valeur(libelle, message));
    };
    Erreurs reste = erreurs;
    for (const auto& champ : champs_) {
        const auto erreur = champ.a_une_valeur() ? reste.extract(champ.def.colonne) : Erreurs::node_type();
        if (!erreur) continue;
        garnir(champ.page);
        if (!premier) premier = &champ;
        if (!champ.saisie->set_error(erreur.mapped()) || def_.resume_erreurs)
            ajouter(tr_libelle(champ.def.libelle), erreur.mapped());
    }
    for (const auto& [colonne, message] : premier ? Erreurs() : reste) {
        // A column without a field is named as well as it can be; the key stands for the whole record.
        std::string nom = colonne == def_.modele.pk ? "" : remplacer(colonne, "_", " ");
        if (!nom.empty()) nom[0] = static_cast<char>(std::toupper(nom[0]));
        ajouter(nom, message);
    }
    if (premier) {
        choisir_page(premier->page);
        premier->saisie->controle()->SetFocus();
    }
    if (!liste.empty())
        ui::messageBox(tr("Veuillez corriger les erreurs suivantes :") + "\n" + liste, "Validation du formulaire",
                       wxOK | wxICON_WARNING, this);
}

void FicheDialog::supprimer() {
    if (!refus::exiger_droit(this, def_.modele.table, "DELETE", fiche_.valeurs())) return;
    if (!confirmer_suppression()) return;
    try {
        fiches::supprimer(fiche_);  // another station may have been quicker
        enregistree_.reset();
        issue_ = IssueFiche::SUPPRIMEE;
        EndModal(wxID_OK);
    } catch (...) {
        refus::montrer(this, refus::SUPPRESSION, fiche_.display_label());
        // What must stay is put aside by a box, which may be on another page.
        const auto actif =
            std::ranges::find_if(champs_, [](const Champ& c) { return std::string_view(c.def.colonne) == "est_actif"; });
        if (actif == champs_.end()) return;
        garnir(actif->page);
        choisir_page(actif->page);
        actif->saisie->controle()->SetFocus();
    }
}

void FicheDialog::terminer(IssueFiche issue) {
    issue_ = issue;
    EndModal(wxID_OK);
}

void FicheDialog::valider() {
    if (!enregistrer()) return;
    if (!reste_ouverte()) return EndModal(wxID_OK);
    sans_echec("ui.outils.fiche_dialog", [this] {  // as the base holds it, for the next save
        fiche_.refresh();
        lignes_.lire(def_.lignes, fiche_);
    });
    for (const auto& champ : champs_)
        if (champ.saisie) montrer(champ);
    presenter();
}

void FicheDialog::fermer() {
    if (quitter_fiche()) EndModal(wxID_CANCEL);
}

/// Who has nothing to lose closes; who would lose what he typed cancels it.
void FicheDialog::nommer_la_sortie() {
    const bool rien = lecture_seule() || reste_ouverte() || !(fiche_.est_nouveau() || modifiee());
    const char* nom = rien ? "Fermer" : "Annuler";
    if (ui::source(annuler_) != nom) annuler_->SetLabel(std::string_view(nom));
}

// Pages and keys ------------------------------------------------------------------------------------------------

void FicheDialog::choisir_page(int i) {
    garnir(i);
    livre_->ChangeSelection(static_cast<std::size_t>(livre_->FindPage(pages_[static_cast<std::size_t>(i)].zone)));
    if (!onglets_) return;
    activer_onglet_(i);
    // The keyboard goes along: a widget that is hidden would keep it.
    const wxWindow* focus = FindFocus();
    wxWindow* page = livre_->GetCurrentPage();
    if (!focus || !focus->IsShownOnScreen()) (page->AcceptsFocusRecursively() ? page : onglets_)->SetFocus();
}

int FicheDialog::page_nommee(std::string_view titre) const {
    const auto it = std::ranges::find(pages_, titre, &Page::titre);
    if (it == pages_.end()) throw std::invalid_argument("no page " + std::string(titre));
    return static_cast<int>(it - pages_.begin());
}

std::string FicheDialog::citer_page(std::string_view texte, std::string_view titre) const {
    const std::string numero(titre.substr(0, titre.find(' ')));
    return remplacer(texte, numero, numeroter(numero, static_cast<std::size_t>(page_nommee(titre))));
}

void FicheDialog::montrer_page(std::string_view titre) {
    choisir_page(page_nommee(titre));
}

void FicheDialog::griser_page(std::string_view titre, bool grisee) {
    const auto page = std::ranges::find(pages_, titre, &Page::titre);
    if (page != pages_.end()) griser_onglet_(static_cast<int>(page - pages_.begin()), grisee);
}

/// What was scanned where it doesn't belong: over a name or into a number, which goes on to say what it said, or over another
/// text of a stored record.
bool FicheDialog::ranger_scan(const Champ& champ, wxTextEntry& texte, const std::string& lu) {
    const ChampDef& ici = champ.def;
    if (se_scanne(ici)) return false;
    const bool nombre = fiche::est_nombre(ici), nom = def_.modele.libelle == ici.colonne && champ_scanne() != champs_.end();
    if (!nombre && !nom && (fiche_.est_nouveau() || !scan_.par_dessus())) return false;
    scan_.effacer(texte);  // first: a field that changes forgets what was said of it
    if (nombre)
        champ.saisie->set_error(tr("Un article vient d'être scanné ici : ce n'est pas un nombre."));
    else if (nom)
        recevoir_code(lu);
    return true;
}

/// A barcode has a field of its own, on some sheets.
std::vector<FicheDialog::Champ>::iterator FicheDialog::champ_scanne() {
    return std::ranges::find_if(champs_, [](const Champ& c) { return se_scanne(c.def); });
}

/// It takes the place of a code that was made up, never of another that was scanned: that is the next article already.
void FicheDialog::recevoir_code(const std::string& lu) {
    const auto code = champ_scanne();
    if (code == champs_.end()) return;
    auto& champ = this->champ(code->def.colonne);
    const std::string dit = champ.valeur().texte();
    const bool invente = fiche_.est_nouveau() && !champ.modifie() && parcours_.debut[code->def.colonne].texte().empty();
    if (dit == lu || verrouille(code->def)) return;
    if (dit.empty() || invente)
        champ.mettre(lu);
    else
        champ.set_question("Enregistrez cette fiche avant de scanner l'article suivant.");
}

void FicheDialog::sur_touche(wxKeyEvent& e) {
    const int touche = e.GetKeyCode(), pages = static_cast<int>(pages_.size());
    if (e.GetModifiers() == wxMOD_CONTROL && touche == 'S') {
        if (!figee()) valider();
    } else if (touche == WXK_ESCAPE) {
        fermer();
    } else if (e.GetModifiers() == wxMOD_ALT && (touche == WXK_LEFT || touche == WXK_RIGHT)) {
        const int pas = (touche == WXK_RIGHT) == (GetLayoutDirection() != wxLayout_RightToLeft) ? 1 : -1;
        aller(parcours_.position + pas, pas);
    } else if (touche == WXK_RETURN || touche == WXK_NUMPAD_ENTER) {
        wxWindow* ici = FindFocus();
        if (ui::cherche(ici)) return e.Skip();
        const auto champ = std::ranges::find_if(champs_, [&](const Champ& c) { return c.saisie && c.saisie->controle() == ici; });
        auto* texte = dynamic_cast<wxTextCtrl*>(ici);
        const std::string lu = texte ? scan_.lu(*texte, e) : rafale_.suivre(e);
        const bool scan = !lu.empty();
        if (scan && !texte) {  // a choice or a button has the keyboard: this Enter would save, or press it
            recevoir_code(lu);
            return;
        }
        if (scan && champ != champs_.end() && ranger_scan(*champ, *texte, lu)) return;
        if (champ != champs_.end() && (scan || se_scanne(champ->def))) {
            // Never a button between them: the first space that is typed would press it.
            const auto suivant = std::find_if(champ + 1, champs_.end(), [&](const Champ& c) {
                return c.saisie && c.page == champ->page && !verrouille(c.def);
            });
            if (suivant != champs_.end())
                suivant->saisie->controle()->SetFocus();
            else
                ici->Navigate();
        } else if (scan) {
            ici->Navigate();
        } else {
            e.Skip();
        }
    } else if (e.ControlDown() && touche == WXK_TAB) {
        const auto page = std::ranges::find(pages_, livre_->GetCurrentPage(), &Page::zone) - pages_.begin();
        choisir_page((static_cast<int>(page) + (e.ShiftDown() ? pages - 1 : 1)) % pages);
    } else {
        if (const auto* texte = dynamic_cast<const wxTextCtrl*>(FindFocus()))
            scan_.frapper(*texte, e);
        else
            rafale_.suivre(e);
        e.Skip();
    }
}

IssueFiche ouvrir_fiche(wxWindow* parent, DatabaseWorker& db, const FicheDef& def, const Value& cle, Parcours parcours) {
    return FicheDialog(parent, db, def, cle, std::move(parcours)).montrer();
}

OuvrirFiche ouvrir_fiche(const FicheDef& def) {
    // A copy: the description may have been written in place.
    return [def](wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours) {
        return ouvrir_fiche(parent, db, def, cle, std::move(parcours));
    };
}

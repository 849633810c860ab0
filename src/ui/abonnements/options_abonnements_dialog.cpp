/*
 * Builds a five-page options dialog, fills it from the database and writes it back on
 * confirmation. The page methods create the controls and register the numbers and check boxes by
 * setting key in nombres_ and cases_, so montrer and collecter can loop over these maps. The pages
 * must therefore exist before montrer runs. Families and the scale of durations follow their own
 * path: what was read is kept in familles_lues_ and bareme_lu_, and enregistrer writes them only
 * if they differ from it. Two rights, peut_regler_ and peut_familles_, decide which controls are
 * enabled and which steps of the saving run.
 */
#include "ui/abonnements/options_abonnements_dialog.h"

#include "services/droits/rbac.h"
#include "ui/abonnements/editeur_durees.h"
#include "ui/abonnements/saisie_duree.h"
#include "ui/outils/ecran.h"
#include "utils/langues.h"

#include <algorithm>

using ui::C;

namespace {

constexpr const char* TITRE = a_traduire("Options des abonnements");
// Positions of the pages in the book and of their tabs. The order must stay that of the tab labels
// and of the pages added in the constructor: enregistrer uses FAMILLES (2) and DUREES (4) to show
// the page whose step was refused.
enum { CONTRATS, SUIVI, FAMILLES, ACTIVITE, DUREES };
// Stored codes, by position on screen: 0 for the first entry or radio button, 1 for the second.
// montrer and collecter use a comparison as this index, so reordering the entries of terme_ or the
// radio buttons means reordering these too.
constexpr const char *TERMES[] = {"A_ECHOIR", "ECHU"}, *VENTES[] = {"ENSEMBLE", "SEPAREES"};

/// One page: what is put in it stands from top to bottom.
class PageOptions {
public:
    // The sizer is not attached to the panel before finir; until then nothing is laid out and
    // pile_ has no owner.
    explicit PageOptions(wxWindow* parent)
        : zone_(new ecran::ZoneDefilante(parent)),
          contenu_(new ui::Panel(zone_)),
          pile_(new wxBoxSizer(wxVERTICAL)) {}

    // Widgets given to poser or rangee have to be children of this panel, since its sizer is the
    // one that lays them out.
    wxWindow* parent() const { return contenu_; }
    void note(std::string_view texte) {
        auto* note = new ui::StaticText(contenu_, texte, ui::font(9), C::TEXT2);
        note->Wrap(ui::a_l_echelle(contenu_, 640));
        pile_->Add(note, 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(contenu_, ui::MARGE));
    }
    // `part` is the share of the spare height: 0 keeps the widget's own height, 1 lets a list or a
    // grid take what is left.
    void poser(wxWindow* widget, int part = 0) {
        pile_->Add(widget, part, wxEXPAND | wxBOTTOM, ui::a_l_echelle(contenu_, ui::ECART));
    }
    void rangee(std::initializer_list<wxWindow*> champs) { pile_->Add(form_row(champs, 16), 0, wxEXPAND); }
    /// As wide as one of two.
    void moitie(wxWindow* champ) { rangee({champ, new ui::Panel(contenu_)}); }
    // Called once, after the last widget: it hands pile_ to an outer sizer that adds the margin,
    // and a sizer cannot belong to two others. The window to put in the book is the one returned,
    // not contenu_.
    wxWindow* finir() {
        auto* marge = new wxBoxSizer(wxVERTICAL);
        marge->Add(pile_, 1, wxEXPAND | wxALL, ui::a_l_echelle(contenu_, ui::MARGE));
        contenu_->SetSizer(marge);
        return ecran::garnir_page(zone_, contenu_);
    }

private:
    // Declared before contenu_ because members are initialised in this order and the panel takes
    // the scrolling zone as its parent.
    ecran::ZoneDefilante* zone_;
    ui::Panel* contenu_;
    wxBoxSizer* pile_;
};

}  // namespace

OptionsAbonnementsDialog::OptionsAbonnementsDialog(wxWindow* parent, DatabaseWorker& db)
    : Dialog(parent, TITRE),
      db_(db),
      peut_regler_(abonnements_reglages::peut_regler()),
      peut_familles_(rbac().can("familles_articles", "UPDATE")) {
    aide_ = "abonnements";
    SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(this);
    onglets_ =
        new ui::TabBar(corps, {a_traduire("① Nouveaux abonnements"), a_traduire("② Suivi et alertes"),
                               a_traduire("③ Articles d'abonnement"), a_traduire("④ Activité"), a_traduire("⑤ Durées et prix")});
    livre_ = new ui::Simplebook(corps, wxID_ANY);
    // A braced list is evaluated from left to right, so the pages are built and added in the order
    // of the tabs. These calls also set the control pointers that the rest of the constructor
    // fills.
    for (wxWindow* page :
         {page_contrats(livre_), page_suivi(livre_), page_familles(livre_), page_activite(livre_), page_durees(livre_)})
        livre_->AddPage(page, wxString());
    // The position of a tab is that of its page. ChangeSelection switches pages without sending
    // the page-change events that SetSelection would.
    onglets_->on_change([this](int i) { livre_->ChangeSelection(static_cast<std::size_t>(i)); });
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(onglets_, 0, wxEXPAND);
    pile->Add(livre_, 1, wxEXPAND);
    corps->SetSizer(pile);
    auto* origine = new ui::Button(this, "Valeurs d'origine", [this] { retablir(); });
    origine->Enable(peut_regler_);
    auto* enregistrer =
        new ui::Button(this, "Enregistrer", {.action = [this] { this->enregistrer(); }, .habit = ui::Habit::PRIMAIRE});
    // One of the two rights is enough to save: enregistrer skips the steps that need the other.
    enregistrer->Enable(peut_regler_ || peut_familles_);
    composer(new ui::Entete(this, TITRE), corps, {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}), enregistrer}, origine);
    ecran::dimensionner(this, FromDIP(wxSize(860, 640)), {640, 440});

    montrer(abonnements_reglages::reglages(db));
    bareme_lu_ = abonnements_durees::bareme(db);
    bareme_->mettre(bareme_lu_);
    // Read back from the editor, whose rows may differ in form from those it was given.
    // enregistrer compares bareme_lu_ with bareme_->lignes(), and both sides must come from the
    // editor for an untouched scale to count as unchanged.
    bareme_lu_ = bareme_->lignes();
    familles_ = articles_abonnement::familles(db);
    ui::Entrees entrees;
    for (const auto& f : familles_) {
        // Depth is shown by six spaces per level: a family of niveau 2 is preceded by 12. The
        // entries keep the order of familles_, because the list and the vector are matched by
        // position from here on.
        std::string entree(static_cast<std::size_t>(6 * f.niveau), ' ');
        entree += f.code + " — " + f.libelle;
        if (f.nb_articles) entree += "   " + tr("({n} article(s))", {{"n", f.nb_articles}});
        entrees.push_back(std::move(entree));
        if (f.est_abonnement) familles_lues_.insert(f.code);
    }
    liste_familles_->remplir(entrees);
    for (std::size_t i = 0; i < familles_.size(); ++i)
        liste_familles_->Check(static_cast<unsigned>(i), familles_[i].est_abonnement);
    resumer_familles();
}

// Pages ----------------------------------------------------------------------------------------------------------------

wxWindow* OptionsAbonnementsDialog::nombre(wxWindow* parent, const char* cle, const char* libelle, int min, int max) {
    auto* boite = new FieldBox(parent, libelle);
    // `cle` is the name of the setting in the Row, both for reading and for writing. The control
    // stands at `min` until montrer gives it a value, and the range is held by the control alone:
    // collecter takes its value as it is.
    auto* champ = nombres_[cle] = new ui::SpinCtrl(boite, min, max, min);
    boite->poser(champ);
    champ->Enable(peut_regler_);
    return boite;
}

// Keys must be unique: a second box under the same `cle` would take the place of the first in
// cases_, and the first would no longer be filled or saved.
ui::CheckBox* OptionsAbonnementsDialog::case_(wxWindow* parent, const char* cle, const char* libelle, const char* aide) {
    auto* boite = cases_[cle] = new ui::CheckBox(parent, libelle);
    if (*aide) boite->SetToolTip(aide);
    boite->Enable(peut_regler_);
    return boite;
}

wxWindow* OptionsAbonnementsDialog::page_contrats(wxWindow* parent) {
    PageOptions page(parent);
    wxWindow* p = page.parent();
    page.note(
        "Ce qu'une fiche d'abonnement propose à sa création. Chaque valeur reste modifiable sur la fiche, et un abonnement déjà "
        "enregistré garde les siennes.");
    // `champ` refers to the member pointer itself, so one call creates the control and stores it
    // where montrer and collecter look for it.
    const auto choix = [&](const char* libelle, ui::Choice*& champ, const ui::Entrees& entrees) {
        auto* boite = new FieldBox(p, libelle);
        boite->poser(champ = new ui::Choice(boite, entrees));
        champ->Enable(peut_regler_);
        return boite;
    };
    // Left empty here: montrer fills it, as its entries depend on the period that is stored.
    auto* periodicite = choix("Périodicité", periodicite_, {});
    page.rangee(
        {periodicite, choix("Facturation", terme_, {"Au début de la période (à échoir)", "À la fin de la période (échu)"})});
    page.rangee({nombre(p, "delai_paiement_jours", "Délai de paiement (jours)", 0, 365),
                 nombre(p, "rappel_jours", "Rappel avant échéance (jours)", 0, 90)});
    page.rangee({nombre(p, "preavis_jours", "Préavis de résiliation (jours)", 0, 365),
                 nombre(p, "duree_reconduction_mois", "Reconduit pour (mois)", 1, 240)});
    page.poser(case_(p, "reconduction_tacite", "Reconduction tacite à l'échéance"));
    page.poser(
        case_(p, "validation_auto", "Facture validée dès sa création",
              "Décochée, la facture est créée en brouillon et attend d'être relue : elle n'est ni comptée ni relancée d'ici "
              "là."));
    return page.finir();
}

wxWindow* OptionsAbonnementsDialog::page_suivi(wxWindow* parent) {
    PageOptions page(parent);
    wxWindow* p = page.parent();
    page.moitie(nombre(p, "alerte_fin_jours", "Alerte de fin de contrat (jours)", 0, 365));
    page.note(
        "Un contrat est signalé ce nombre de jours avant sa date limite de résiliation — sa date de fin, moins son préavis.");
    page.moitie(nombre(p, "relance_intervalle_jours", "Intervalle entre deux relances (jours)", 0, 365));
    page.note(
        "Une facture déjà relancée n'est annoncée de nouveau au démarrage qu'après ce délai. Elle reste dans la liste des "
        "factures à "
        "relancer. 0 : annoncée tant qu'elle est impayée.");
    page.poser(case_(p, "alertes_demarrage", "Annoncer au démarrage ce qui attend"));
    page.note(
        "Échéances à facturer, factures à rappeler, à relancer ou à payer, contrats qui arrivent à leur terme. Le logiciel "
        "annonce ; il "
        "ne facture ni n'envoie rien seul.");
    return page.finir();
}

wxWindow* OptionsAbonnementsDialog::page_familles(wxWindow* parent) {
    PageOptions page(parent);
    wxWindow* p = page.parent();
    page.note(
        "Les articles d'une famille d'abonnement ne servent qu'aux abonnements : ils ne sont pas suivis en stock et "
        "n'apparaissent ni "
        "dans la liste des articles, ni dans la saisie des pièces, des mouvements et des ventes au comptoir, ni dans les états. "
        "Ils se "
        "gèrent dans Abonnements ▸ Articles d'abonnement. Cocher une famille coche ses sous-familles.");
    liste_familles_ = new ui::CheckListBox(p);
    // Only the height has a minimum; -1 leaves the width to the sizer.
    liste_familles_->SetMinSize(FromDIP(wxSize(-1, 200)));
    liste_familles_->Enable(peut_familles_);
    // The event carries the position of the box just toggled, which is also that of its family in
    // familles_.
    liste_familles_->Bind(wxEVT_CHECKLISTBOX,
                          [this](wxCommandEvent& e) { cocher_famille(static_cast<std::size_t>(e.GetInt())); });
    page.poser(liste_familles_, 1);
    page.poser(resume_familles_ = new ui::StaticText(p, "", ui::font(9), C::TEXT2));
    page.poser(
        case_(p, "articles_reserves", "Réserver les lignes d'abonnement aux articles de ces familles",
              "Cochée : une ligne d'abonnement ne prend qu'un article d'une famille d'abonnement, et la ligne libre n'est plus "
              "proposée."));
    page.poser(case_(p, "articles_visibles", "Afficher les articles d'abonnement avec les autres articles",
                     "Cochée : ces articles figurent dans la liste des articles, les choix d'article de toutes les saisies et "
                     "les états, comme "
                     "les autres. Ils restent non suivis en stock."));
    return page.finir();
}

wxWindow* OptionsAbonnementsDialog::page_activite(wxWindow* parent) {
    PageOptions page(parent);
    wxWindow* p = page.parent();
    auto* principale = case_(p, "activite_principale", "Société spécialisée dans la vente d'abonnements");
    principale->SetFont(ui::bold(10));
    // Ticking the main activity also ticks articles_visibles on the families page; unticking it
    // leaves that box as it is. The lookup happens when the event comes, once all pages exist: for
    // a key that no page registered, operator[] would insert a null pointer.
    principale->Bind(wxEVT_CHECKBOX, [this, principale](wxCommandEvent&) {
        if (principale->GetValue()) cases_["articles_visibles"]->SetValue(true);
        suivre_activite();
    });
    page.poser(principale);
    page.note(
        "Les abonnements deviennent l'activité principale : leur menu et leur groupe passent en tête, le tableau de bord s'ouvre "
        "sur le "
        "revenu récurrent, les contrats et les impayés d'abonnements, et les ventes classiques sont nommées « ventes accessoires "
        "». Aucun "
        "chiffre ne change de définition : le chiffre d'affaires et le résultat restent ceux de toutes les ventes.");
    page.poser(sep_label(p, "Ventes accessoires"));
    for (const char* libelle : {"Aux côtés des abonnements — listes et états ouvrent sur toutes les ventes",
                                "Gérées séparément — listes et états ouvrent sur les abonnements"}) {
        // The first button opens the group and the second joins it, so choosing one clears the
        // other. The position in the vector is the index in VENTES.
        ventes_classiques_.push_back(new ui::RadioButton(p, libelle, ventes_classiques_.empty() ? wxRB_GROUP : 0));
        page.poser(ventes_classiques_.back());
    }
    page.note(
        "Dans les deux cas, les états de ventes proposent le choix « Abonnements / Ventes accessoires / Toutes les ventes » : ce "
        "réglage "
        "ne décide que du périmètre sur lequel ils s'ouvrent.");
    return page.finir();
}

wxWindow* OptionsAbonnementsDialog::page_durees(wxWindow* parent) {
    PageOptions page(parent);
    wxWindow* p = page.parent();
    page.note(
        "Un article d'abonnement se vend à plusieurs durées — jour, semaine, mois, trimestre, semestre, année — chacune à son "
        "prix : c'est "
        "sa grille, réglée dans Abonnements ▸ Articles d'abonnement ▸ Durées et prix. Ce barème ne s'applique jamais seul : il "
        "sert à "
        "« Proposer les prix » d'une grille, que vous relisez avant de l'enregistrer.");
    prix_ = new SaisieDuree(p, "Le prix de vente d'une fiche s'entend pour", 1);
    prix_->Enable(peut_regler_);
    page.rangee({prix_, new ui::Panel(p)});
    page.poser(sep_label(p, "Barème par durée : engagement minimum et réduction sur le prix de la fiche"));
    page.poser(bareme_ = new EditeurDurees(p, EditeurDurees::BAREME, peut_regler_), 1);
    return page.finir();
}

void OptionsAbonnementsDialog::montrer_page(int i) {
    // The tab bar and the book are separate controls, so both are moved to stay in step.
    onglets_->set_active(i);
    livre_->ChangeSelection(static_cast<std::size_t>(i));
}

// Settings -------------------------------------------------------------------------------------------------------------

void OptionsAbonnementsDialog::montrer(const Row& reglages) {
    const abonnements_model::Duree periode{reglages.texte("unite_periode"), reglages.entier("intervalle")};
    // Starts again from the standard list at each call, so a period appended by an earlier one
    // does not linger after retablir.
    periodicites_ = abonnements_model::PERIODICITES;
    // A period outside the standard ones is appended with an empty label, so that it can be shown
    // and saved again unchanged. After six standard entries it would take position 6, and the
    // search that sets the selection always finds a match.
    if (!std::ranges::count(periodicites_, periode, &abonnements_model::Periodicite::duree))
        periodicites_.push_back({"", periode});
    ui::Entrees entrees;
    for (const auto& p : periodicites_)
        entrees.push_back(*p.libelle ? p.libelle : abonnements_model::libelle_periodicite(p.duree));
    periodicite_->remplir(entrees);
    periodicite_->SetSelection(static_cast<int>(
        std::ranges::find(periodicites_, periode, &abonnements_model::Periodicite::duree) - periodicites_.begin()));
    // The comparison gives the position: ECHU selects entry 1, any other text entry 0.
    terme_->SetSelection(reglages.texte("terme") == TERMES[1]);
    for (const auto& [cle, champ] : nombres_) champ->SetValue(static_cast<int>(reglages.entier(cle)));
    for (const auto& [cle, boite] : cases_) boite->SetValue(reglages.vrai(cle));
    ventes_classiques_[reglages.texte("ventes_classiques") == VENTES[1]]->SetValue(true);
    prix_->mettre({reglages.texte("prix_unite"), reglages.entier("prix_intervalle")});
    // Comes last because it reads the activite_principale box, which the loop over cases_ has just
    // set.
    suivre_activite();
}

Row OptionsAbonnementsDialog::collecter() const {
    // With nothing selected, GetSelection gives -1, raised to 0 to stay inside the vector. The
    // position is valid in periodicites_ because montrer filled the list from it in the same
    // order.
    const auto periode = periodicites_[static_cast<std::size_t>(std::max(periodicite_->GetSelection(), 0))].duree,
               prix = prix_->duree();
    // The choice between the two radio buttons is collected even while they are disabled, so
    // turning the main activity off does not lose it.
    Row reglages = {{"unite_periode", periode.unite},
                    {"intervalle", periode.nombre},
                    {"terme", TERMES[terme_->GetSelection() == 1]},
                    {"ventes_classiques", VENTES[ventes_classiques_[1]->GetValue()]},
                    {"prix_unite", prix.unite},
                    {"prix_intervalle", prix.nombre}};
    for (const auto& [cle, champ] : nombres_) reglages.mettre(cle, champ->GetValue());
    for (const auto& [cle, boite] : cases_) reglages.mettre(cle, boite->GetValue() ? 1 : 0);
    return reglages;
}

void OptionsAbonnementsDialog::suivre_activite() {
    // The buttons open only while the main activity is ticked and the user may change settings.
    // Disabling them keeps the one selected.
    for (ui::RadioButton* choix : ventes_classiques_) choix->Enable(peut_regler_ && cases_["activite_principale"]->GetValue());
}

void OptionsAbonnementsDialog::retablir() {
    // Only the controls change. The marks of the families stay as they are, and bareme_lu_ keeps
    // the scale that was read, so enregistrer still sees a difference and writes it.
    montrer(abonnements_reglages::valeurs_origine());
    bareme_->mettre(abonnements_durees::bareme_origine());
}

// Families -------------------------------------------------------------------------------------------------------------

/// The mark of a family reaches all those below it, and none of these loses it alone.
void OptionsAbonnementsDialog::cocher_famille(std::size_t i) {
    // Relies on familles_ placing the descendants of a family right after it, with a greater
    // niveau. With levels 0, 1, 2, 1, 0, toggling position 1 reaches position 2 and stops at
    // position 3, which is no deeper.
    const auto coche = [this](std::size_t j) { return liste_familles_->IsChecked(static_cast<unsigned>(j)); };
    // The box has already changed when the event arrives, so this is the state the user wants, and
    // a refusal has to put the mark back.
    const bool voulue = coche(i);
    // A family whose parent is not in the list gives end() and can lose its mark freely.
    const auto parente = std::ranges::find(familles_, familles_[i].famille_parente_code, &articles_abonnement::Famille::code);
    if (!voulue && parente != familles_.end() && coche(static_cast<std::size_t>(parente - familles_.begin()))) {
        liste_familles_->Check(static_cast<unsigned>(i), true);
        ui::messageBox(
            tr("« {libelle} » dépend d'une famille d'abonnement : décochez plutôt celle-ci.", {{"libelle", parente->libelle}}),
            TITRE, wxOK | wxICON_INFORMATION, this);
        return;
    }
    // Those below follow it at once, further to the right.
    for (std::size_t j = i + 1; j < familles_.size() && familles_[j].niveau > familles_[i].niveau; ++j)
        liste_familles_->Check(static_cast<unsigned>(j), voulue);
    resumer_familles();
}

// Returned as a set so that it compares directly with familles_lues_: marks that end as they began
// count as no change.
std::set<std::string> OptionsAbonnementsDialog::familles_cochees() const {
    std::set<std::string> codes;
    for (std::size_t i = 0; i < familles_.size(); ++i)
        if (liste_familles_->IsChecked(static_cast<unsigned>(i))) codes.insert(familles_[i].code);
    return codes;
}

// An empty list is reported first, then a missing right, and otherwise the totals. Two ticked
// families of 12 and 5 articles give 2 and 17.
void OptionsAbonnementsDialog::resumer_familles() {
    std::int64_t articles = 0;
    const auto cochees = familles_cochees();
    for (const auto& f : familles_) articles += cochees.contains(f.code) ? f.nb_articles : 0;
    resume_familles_->SetLabelText(familles_.empty() ? tr("Aucune famille d'articles n'est enregistrée.")
                                   : !peut_familles_ ? tr("Vous n'avez pas le droit de modifier les familles d'articles.")
                                                     : tr("{familles} famille(s) d'abonnement — {articles} article(s).",
                                                          {{"familles", cochees.size()}, {"articles", articles}}));
}

// Saving ---------------------------------------------------------------------------------------------------------------

/// In three steps: one that is refused leaves those before it written.
void OptionsAbonnementsDialog::enregistrer() {
    const auto cochees = familles_cochees();
    const bool familles = peut_familles_ && cochees != familles_lues_;
    std::int64_t nouveaux = 0;
    // Counts the articles of families that gain the mark. If A was read as ticked and A and B are
    // ticked now, the 12 articles of B give 12. Marks removed add nothing, so they ask for no
    // confirmation.
    for (const auto& f : familles_) nouveaux += cochees.contains(f.code) && !familles_lues_.contains(f.code) ? f.nb_articles : 0;
    if (familles && nouveaux &&
        ui::messageBox(tr("{n} article(s) deviendront des articles d'abonnement : ils ne seront plus suivis en stock et "
                          "n'apparaîtront plus que "
                          "dans le module Abonnements.\n\nContinuer ?",
                          {{"n", nouveaux}}),
                       TITRE, wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
        return;
    // The page to show if a step is refused. The first two steps put their own here while they run
    // and restore the former one once they succeed. The settings are spread over several pages, so
    // their step leaves the user on the current one.
    int page = livre_->GetSelection();
    try {
        if (familles) {
            const int actuelle = std::exchange(page, FAMILLES);
            articles_abonnement::definir_ensemble(db_, cochees);
            // Updated as soon as the write succeeds: if a later step throws, the dialog stays open
            // and a second try does not write the families again.
            familles_lues_ = cochees;
            page = actuelle;
        }
        if (peut_regler_ && bareme_->lignes() != bareme_lu_) {
            const int actuelle = std::exchange(page, DUREES);
            abonnements_durees::enregistrer_bareme(db_, bareme_->lignes());
            bareme_lu_ = bareme_->lignes();
            page = actuelle;
        }
        // Written even when nothing changed, as the settings are not compared with those read.
        if (peut_regler_) abonnements_reglages::enregistrer(db_, collecter());
        EndModal(wxID_OK);
    } catch (const ErreurMetier& e) {
        // The page is changed before the message opens, so that the refused fields are already in
        // view behind it.
        montrer_page(page);
        ui::messageBox(e.what(), TITRE, wxOK | wxICON_WARNING, this);
    } catch (const std::exception& e) {
        ui::messageBox(tr("Les options n'ont pas pu être enregistrées :\n{exc}", {{"exc", e.what()}}), TITRE, wxOK | wxICON_ERROR,
                       this);
    }
}

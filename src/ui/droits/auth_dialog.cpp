/*
 * Builds the dialog that manages accounts, roles and permissions, one tab for each entry of
 * ONGLETS. The tabs share one AccesEnCours, and each is created only when first needed. Changing
 * tab and closing both go through enregistrer() of the current tab, which can refuse and so keep
 * the user there.
 */
#include "ui/droits/auth_dialog.h"

#include "ui/droits/onglet_acces.h"
#include "ui/outils/onglets.h"
#include "utils/langues.h"

using ui::C;

namespace {

struct Onglet {
    const char* titre;
    const char* explication;  // for who never heard of roles
    OngletAcces* (*creer)(wxWindow* parent, AccesEnCours& en_cours);
};

// The order here is that of the bar and of the pages of the book: one index serves all three.
const std::vector<Onglet> ONGLETS = {
    {a_traduire("Utilisateurs"),
     a_traduire(
         "Donnez un compte à chaque personne, puis un rôle : c'est lui qui décide de ce qu'elle voit et de ce qu'elle fait."),
     onglet_utilisateurs},
    {a_traduire("Rôles"),
     a_traduire("Un rôle est un métier dans l'entreprise : caissier, vendeur, magasinier… Tous ceux qui l'exercent ont les mêmes "
                "droits."),
     onglet_roles},
    {a_traduire("Permissions"),
     a_traduire("Choisissez un rôle et cochez ce qu'il peut faire. « Lister » ouvre l'écran ; « (soi) » ne vaut que pour ce que "
                "l'utilisateur a créé."),
     onglet_permissions},
    {a_traduire("Accès réseau"),
     a_traduire(
         "Un rôle peut avoir moins de droits sur un téléphone ou loin du magasin. Sans rien changer ici, il les garde tous."),
     onglet_reseau},
    {a_traduire("Configuration"),
     a_traduire("Pour les informaticiens : ce que l'onglet « Permissions » ne montre pas. Rien n'est à changer ici d'habitude."),
     onglet_configuration},
};

}  // namespace

AuthDialog::AuthDialog(wxWindow* parent, DatabaseWorker& db)
    : Dialog(parent, "Gestion des accès"),
      en_cours_(std::make_unique<AccesEnCours>(db)) {
    aide_ = "utilisateurs-droits";
    auto* entete = new ui::Panel(this);
    ui::entete_charte(entete);
    auto* explication = new ui::StaticText(entete, "", ui::font(10), C::TEXT2, wxST_ELLIPSIZE_END);
    auto* textes = new wxBoxSizer(wxVERTICAL);
    textes->AddSpacer(FromDIP(4));  // the blue line
    textes->Add(new ui::StaticText(entete, "Gestion des accès et permissions RBAC", ui::black()), 0, wxBOTTOM, FromDIP(2));
    textes->Add(explication, 0, wxEXPAND);
    auto *hauteur = new wxBoxSizer(wxVERTICAL), *marge = new wxBoxSizer(wxVERTICAL);
    hauteur->Add(textes, 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(10));
    marge->Add(hauteur, 0, wxEXPAND | wxLEFT | wxRIGHT, FromDIP(ui::MARGE));
    entete->SetSizer(marge);

    ui::Entrees titres;
    for (const auto& onglet : ONGLETS) titres.push_back(onglet.titre);
    auto* barre = new ui::TabBar(this, titres);
    auto* livre = new ui::Simplebook(this, wxID_ANY);
    livre->SetBackgroundColour(C::SURFACE);
    for (std::size_t i = 0; i < ONGLETS.size(); ++i) livre->AddPage(ecran::page_defilante(livre), wxString());
    const auto page = [=, this](int i) {  // made when it is first shown
        auto* zone = dynamic_cast<ecran::ZoneDefilante*>(livre->GetPage(i));
        // A zone without a sizer has not been filled yet. The cast below expects the tab to be the
        // first child of its zone, so nothing may be placed before it.
        if (!zone->GetSizer()) ecran::garnir_page(zone, ONGLETS[i].creer(zone, *en_cours_));
        return dynamic_cast<OngletAcces*>(zone->GetChildren().front());
    };

    // If the current tab refuses to save, the bar is put back on it, as it has already moved to
    // the new one. Otherwise the next tab is created before the book switches to it, and entrer()
    // is called once it is the current page.
    const auto ouvrir = [=](int i) {
        if (!page(livre->GetSelection())->enregistrer()) return barre->set_active(livre->GetSelection());
        explication->SetLabel(ONGLETS[i].explication);
        OngletAcces* suivant = page(i);
        livre->ChangeSelection(i);
        suivant->entrer();
    };
    barre->on_change(ouvrir);

    const auto quitter = [=, this] {
        if (page(livre->GetSelection())->enregistrer()) EndModal(wxID_OK);
    };
    auto* fermer = new ui::Button(this, "Fermer", quitter);
    fermer->SetMinSize(FromDIP(wxSize(100, -1)));
    // Escape takes the same path as the button, so it cannot skip the save. Other keys are passed
    // on, or no field would receive them.
    Bind(wxEVT_CHAR_HOOK, [=](wxKeyEvent& e) { e.GetKeyCode() == WXK_ESCAPE ? quitter() : e.Skip(); });

    auto* racine = new wxBoxSizer(wxVERTICAL);
    racine->Add(entete, 0, wxEXPAND);
    racine->Add(barre, 0, wxEXPAND);
    racine->Add(livre, 1, wxEXPAND);
    racine->Add(new ui::Divider(this), 0, wxEXPAND);
    racine->Add(fermer, 0, wxALIGN_RIGHT | wxALL, FromDIP(10));
    SetSizer(racine);
    ecran::dimensionner(this, FromDIP(wxSize(1280, 740)));
    CentreOnParent();
    // The first tab is opened like the others, so its enregistrer() is called before its first
    // entrer() and has to accept that.
    ouvrir(0);
    page(0)->SetFocus();
}

// Defined here, where AccesEnCours is a complete type, as deleting en_cours_ requires.
AuthDialog::~AuthDialog() = default;

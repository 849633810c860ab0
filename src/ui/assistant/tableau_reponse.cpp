#include "ui/assistant/tableau_reponse.h"

#include "base/textes.h"
#include "ui/assistant/conversation.h"
#include "ui/outils/apercu_tableau.h"
#include "ui/outils/ecran.h"
#include "ui/outils/graphique.h"
#include "ui/outils/tb_list_ctrl.h"
#include "ui/rapports/rapport_panel.h"
#include "utils/langues.h"

static constexpr int LARGEUR = 860, HAUTEUR = 720, LARGEUR_MIN = 420, HAUTEUR_GRAPHIQUE = 170, HAUTEUR_AVEC_GRAPHIQUE = 560;

TableauReponse::TableauReponse(wxWindow* parent, DatabaseWorker& db)
    : Frame(parent, NOM_ASSISTANT, wxDEFAULT_FRAME_STYLE | wxFRAME_FLOAT_ON_PARENT | wxFRAME_NO_TASKBAR),
      db_(db) {
    auto* entete = new ui::Panel(this);
    ui::entete_charte(entete);
    auto* textes = new wxBoxSizer(wxVERTICAL);
    textes->AddSpacer(FromDIP(4));
    textes->Add(titre_ = new ui::StaticText(entete, "", ui::black(13), ui::C::TEXT, wxST_ELLIPSIZE_END), 0,
                wxEXPAND | wxLEFT | wxRIGHT | wxTOP, FromDIP(ui::MARGE));
    textes->Add(details_ = new ui::StaticText(entete, "", ui::font(9), ui::C::TEXT2, wxST_ELLIPSIZE_END), 0,
                wxEXPAND | wxLEFT | wxRIGHT | wxBOTTOM, FromDIP(ui::MARGE));
    entete->SetSizer(textes);

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(entete, 0, wxEXPAND);
    pile->Add(graphique_ = new ui::Graphique(this), 0, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, FromDIP(ui::ECART));
    graphique_->SetMinSize(FromDIP(wxSize(-1, HAUTEUR_GRAPHIQUE)));
    pile->Add(liste_ = new TbListCtrl(this), 1, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, FromDIP(ui::MARGE));
    pile->Add(remarque_ = new ui::StaticText(this, "", ui::font(9), ui::C::TEXT2), 0, wxEXPAND | wxLEFT | wxRIGHT | wxTOP,
              FromDIP(ui::MARGE));
    auto* boutons = new wxBoxSizer(wxHORIZONTAL);
    boutons->AddStretchSpacer();
    boutons->Add(new ui::Button(this, "Fermer", [this] { Close(); }), 0, wxRIGHT, FromDIP(ui::ECART));
    boutons->Add(new ui::Button(this, "Imprimer", {.action = [this] { imprimer(); }, .habit = ui::Habit::PRIMAIRE}));
    pile->Add(boutons, 0, wxEXPAND | wxALL, FromDIP(ui::MARGE));
    SetSizer(pile);

    ui::repondre_toujours(this);
    Bind(wxEVT_SIZE, [this](wxSizeEvent&) { disposer(); });
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        if (e.GetKeyCode() == WXK_ESCAPE)
            Close();
        else if (e.GetKeyCode() == 'P' && e.GetModifiers() == wxMOD_CONTROL)
            imprimer();
        else
            e.Skip();
    });
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& e) {
        // While it prints, the preview stands on it.
        if (!IsEnabled() && e.CanVeto()) return e.Veto();
        ui::detruire(this);
    });
}

void TableauReponse::montrer(const std::string& question, const assistant::Reponse& reponse) {
    tableau_ = *reponse.tableau;
    SetLabel(NOM_ASSISTANT + std::string(" — ") + tableau_.titre);
    titre_->SetLabelText(tableau_.titre);
    std::vector<std::string> details{tr("Question : {question}", {{"question", question}})};
    for (const std::string& detail : {reponse.periode, reponse.perimetre})
        if (!detail.empty()) details.push_back(detail);
    details_->SetLabelText(joindre(details, "   ·   "));
    tableau_.sous_titre = details.front();
    tableau_.filtres = joindre({details.begin() + 1, details.end()}, "  ·  ");

    trace_ = reponse.graphique.has_value();
    if (trace_) graphique_->mettre(tracer(tableau_, *reponse.graphique, reponse.periode));
    liste_->montrer(tableau_, {.list_id = "assistant_" + reponse.intention, .titre = tableau_.titre});
    liste_->set_stretch_columns(colonnes_larges(tableau_));
    remarque_->SetLabelText(tableau_.remarque);
    remarque_->Show(!tableau_.remarque.empty());
    disposer();
}

/// A low window belongs to the rows.
void TableauReponse::disposer() {
    graphique_->Show(trace_ && GetClientSize().y >= FromDIP(HAUTEUR_AVEC_GRAPHIQUE));
    Layout();
}

void TableauReponse::apparaitre(const wxWindow& a_cote_de) {
    if (IsShown()) return ui::passer_devant(this);
    const wxRect zone = ecran::zone_utile(this), elle = ecran::place_de(&a_cote_de);
    const int ecart = FromDIP(ui::ECART), gauche = elle.x - zone.x, droite = zone.GetRight() - elle.GetRight();
    const int largeur = std::clamp(std::max(gauche, droite) - ecart, FromDIP(LARGEUR_MIN), FromDIP(LARGEUR));
    SetSize(gauche >= droite ? elle.x - ecart - largeur : elle.GetRight() + ecart, elle.y, largeur,
            std::min(FromDIP(HAUTEUR), zone.height));
    ShowWithoutActivating();
}

void TableauReponse::imprimer() {
    if (!IsEnabled()) return;
    Disable();
    try {
        apercu_tableau(this, db_, tableau_);
    } catch (const std::exception& e) {
        ui::messageBox(tr("Erreur de génération du PDF :") + "\n" + e.what(), "Impression", wxOK | wxICON_ERROR, this);
    }
    Enable();
    liste_->SetFocus();
}

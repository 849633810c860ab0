/*
 * Holds the two ends of a command to stop or restart the program on another station. The
 * administrator's dialog sends nothing: it collects a message and a delay, which `message` and
 * `delai` hand back. The station's dialog reads them from the command row, counts down each
 * second, and runs the action it was given when the time is up or the button is pressed. Both that
 * timer and that button end in `finir`, which lets the action run once.
 */
#include "ui/postes/arret_distance.h"

#include "base/textes.h"
#include "config/produit.h"
#include "utils/langues.h"

using commandes::Action;
using ui::C;

namespace {

struct Delai {
    std::chrono::seconds duree;
    const char* libelle;
};
// Row i of the choice is entry i of this table, and `delai` reads it back by that index. The
// preset row is also a position, so inserting an entry at the top would change the default.
constexpr Delai DELAIS[] = {
    {std::chrono::seconds(30), a_traduire("30 secondes")}, {std::chrono::minutes(1), a_traduire("1 minute")},
    {std::chrono::minutes(2), a_traduire("2 minutes")},    {std::chrono::minutes(5), a_traduire("5 minutes")},
    {std::chrono::minutes(10), a_traduire("10 minutes")},
};

ui::StaticText* paragraphe(wxWindow* parent, std::string_view donnee, const wxFont& police, const wxColour& couleur,
                           int largeur) {
    // Takes text that is ready to show, translated or typed by a person. It has to be set before
    // `Wrap`, which breaks only what the control already holds.
    auto* texte = new ui::StaticText(parent, "", police, couleur);
    texte->SetLabelText(donnee);
    texte->Wrap(ui::a_l_echelle(parent, largeur));
    return texte;
}

}  // namespace

// The action decides the title, the warning and the label of the confirming button; the fields are
// the same for both.
CommandePosteDialog::CommandePosteDialog(wxWindow* parent, Action action, std::string_view poste, std::string_view utilisateur)
    : Dialog(parent, action == Action::ARRETER ? tr("Arrêter le logiciel sur {poste}", {{"poste", poste}})
                                               : tr("Redémarrer le logiciel sur {poste}", {{"poste", poste}})) {
    const bool arrete = action == Action::ARRETER;
    const ChampsTr qui = {{"utilisateur", utilisateur}};
    auto* corps = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(paragraphe(corps,
                         arrete
                             ? tr("Le logiciel de {utilisateur} se fermera à la fin du délai. Ce qui n'aura pas été enregistré "
                                  "sur ce poste sera perdu.",
                                  qui)
                             : tr("Le logiciel de {utilisateur} se fermera puis se rouvrira sur l'écran de connexion à la fin du "
                                  "délai. Ce qui n'aura pas été enregistré sur ce poste sera perdu.",
                                  qui),
                         ui::font(10), C::TEXT2, 470));
    pile->Add(new ui::FieldLabel(corps, "Message affiché sur le poste"), 0, wxTOP, FromDIP(ui::MARGE));
    message_ = new ui::TextCtrl(corps, "Par exemple : sauvegarde de la base, merci d'enregistrer votre travail.",
                                wxTE_MULTILINE | wxTE_BESTWRAP);
    message_->SetMinSize(FromDIP(wxSize(470, 110)));
    pile->Add(message_, 1, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(ui::ECART));

    ui::Entrees libelles;
    for (const Delai& delai : DELAIS) libelles.push_back(delai.libelle);
    delai_ = new ui::Choice(corps, libelles);
    // Row 1, one minute.
    delai_->SetSelection(1);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(new ui::StaticText(corps, "Délai avant la fermeture :"), 0, wxALIGN_CENTER_VERTICAL | wxRIGHT,
                FromDIP(ui::ECART));
    rangee->Add(delai_);
    pile->Add(rangee);
    corps->SetSizer(pile);
    composer(new ui::Entete(this, en_utf8(GetTitle())), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
              new ui::Button(this, arrete ? a_traduire("Arrêter") : a_traduire("Redémarrer"),
                             {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK})});
}

// Trimmed, so a message made of spaces comes back empty, and the station then shows no frame for
// it.
std::string CommandePosteDialog::message() const {
    return std::string(rogner(message_->valeur()));
}

std::chrono::seconds CommandePosteDialog::delai() const {
    // Without a selection the index is -1, which would read before the table; it is raised to 0
    // and gives 30 seconds.
    return DELAIS[std::max(0, delai_->GetSelection())].duree;
}

// An action other than a restart is presented as a closing. The delay comes from the row, or from
// the default when the row has none, and is then held between the two limits, so a delay of 0 or a
// huge one can't cut the warning short or stretch it without end.
ArretDistanceDialog::ArretDistanceDialog(wxWindow* parent, const Row& commande, ui::Action a_l_echeance)
    : Dialog(parent,
             commandes::lire_action(commande) == Action::REDEMARRER ? a_traduire("Redémarrage du logiciel demandé")
                                                                    : a_traduire("Fermeture du logiciel demandée"),
             wxCAPTION | wxSTAY_ON_TOP),
      redemarre_(commandes::lire_action(commande) == Action::REDEMARRER),
      reste_s_(std::clamp<std::int64_t>(commande.entier("delai_s", commandes::DELAI_DEFAUT.count()), commandes::DELAI_MIN.count(),
                                        commandes::DELAI_MAX.count())),
      a_l_echeance_(std::move(a_l_echeance)) {
    auto* corps = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    const auto poser = [&](wxWindow* widget) { pile->Add(widget, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::MARGE * 3 / 4)); };

    // Falls back from the name to the login, then to a general wording, so that the sentence has a
    // subject.
    std::string qui = commande.texte("emetteur_nom");
    if (qui.empty()) qui = commande.texte("emetteur_login", tr("Un administrateur"));
    const ChampsTr champs = {{"administrateur", qui}, {"produit", produit::actuel().nom}};
    poser(paragraphe(corps,
                     redemarre_ ? tr("{administrateur} demande le redémarrage de {produit} sur ce poste.", champs)
                                : tr("{administrateur} demande la fermeture de {produit} sur ce poste.", champs),
                     ui::font(10), C::TEXT2, 450));
    // Trimmed again here, as the row may hold only blanks, which would leave an empty coloured
    // frame.
    if (const std::string message{rogner(commande.texte("message"))}; !message.empty()) {
        auto* cadre = new ui::Panel(corps);
        cadre->SetBackgroundColour(C::WARNING_LIGHT);
        auto* marge = new wxBoxSizer(wxVERTICAL);
        marge->Add(paragraphe(cadre, message, ui::bold(11), C::WARNING_TEXT, 430), 0, wxALL, FromDIP(10));
        cadre->SetSizer(marge);
        poser(cadre);
    }
    poser(paragraphe(corps,
                     tr("Enregistrez votre travail maintenant : ce qui ne sera pas enregistré à la fin du délai sera perdu."),
                     ui::font(10), C::TEXT, 450));
    reste_ = new ui::StaticText(corps, "", ui::black(16));
    poser(reste_);
    // Shows the full delay at once; otherwise the line would stay empty until the first tick, a
    // second later.
    montrer_reste();
    corps->SetSizer(pile);
    corps->SetMinSize(FromDIP(wxSize(468, -1)));
    composer(new ui::Entete(this, en_utf8(GetTitle())), corps,
             {new ui::Button(this, redemarre_ ? a_traduire("Redémarrer maintenant") : a_traduire("Fermer maintenant"),
                             {.action = [this] { finir(); }, .habit = ui::Habit::PRIMAIRE})});
    CentreOnScreen();
    ui::repondre_toujours(this);

    SetEscapeId(wxID_NONE);
    // With Escape disabled above and closing vetoed here, the user can't dismiss the warning: they
    // can wait or press the button. `finir` doesn't close the window either, so that is left to
    // the action.
    Bind(wxEVT_CLOSE_WINDOW, [](wxCloseEvent& e) { e.Veto(); });
    compte_.SetOwner(this);
    // Decrements before testing: from 30, the first tick shows 0:29 and the thirtieth reaches 0
    // and calls `finir`, so 0:00 is never displayed.
    Bind(wxEVT_TIMER, [this](wxTimerEvent&) { --reste_s_ > 0 ? montrer_reste() : finir(); });
    compte_.Start(1000);
}

// Pads the seconds to two digits: 65 gives "1:05", 600 gives "10:00".
void ArretDistanceDialog::montrer_reste() {
    const std::string secondes = std::to_string(reste_s_ % 60);
    const std::string temps = std::to_string(reste_s_ / 60) + (secondes.size() < 2 ? ":0" : ":") + secondes;
    reste_->SetLabelText(redemarre_ ? tr("Redémarrage dans {temps}", {{"temps", temps}})
                                    : tr("Fermeture dans {temps}", {{"temps", temps}}));
}

void ArretDistanceDialog::finir() {
    compte_.Stop();
    // The action is taken out of the member before it runs, so a second call, say a click while it
    // is still at work, finds nothing and does nothing. The local copy also stays valid if the
    // action destroys this window, and no member is touched after it.
    if (const auto action = std::exchange(a_l_echeance_, nullptr)) action();
}

// The tab of the parameters that explains Tradolis and opens it.

#include "services/traduction/traduction_client.h"
#include "ui/navigation/ecrans.h"
#include "ui/traduction/tradolis_dialog.h"

namespace {

// Shows three paragraphs and a button that starts Tradolis. It holds no state and reads nothing
// from the database, which is why the second parameter of its constructor has no name.
class ParametresTraductionPanel : public ui::Panel {
public:
    ParametresTraductionPanel(wxWindow* parent, DatabaseWorker&) : ui::Panel(parent) {
        SetBackgroundColour(ui::C::SURFACE);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        const auto poser = [&](wxWindow* piece) { pile->Add(piece, 0, wxBOTTOM, FromDIP(ui::ECART)); };
        poser(new ui::StaticText(this, "Tradolis", ui::black()));
        // Returns the control so that the caller can wrap it, or first give it another text.
        const auto paragraphe = [&](const char* texte) {
            auto* lignes = new ui::StaticText(this, texte, ui::font(10), ui::C::TEXT2);
            poser(lignes);
            return lignes;
        };
        paragraphe("Tradolis sert à relire et à compléter la traduction du logiciel dans une autre langue que le français.")
            ->Wrap(FromDIP(620));
        paragraphe(
            "Après le choix de la langue, il affiche tous les textes du logiciel : ceux qui ne sont pas encore traduits, ceux "
            "dont "
            "la traduction est approximative (écrite par une machine, pas encore relue) et ceux qui sont validés. Choisissez un "
            "mot "
            "ou une phrase, puis saisissez sa traduction.")
            ->Wrap(FromDIP(620));
        // Created empty because its text contains the name of the server, which tr inserts at run
        // time. Wrap must come after SetLabelText, as it breaks the lines of the label that is
        // there when it is called.
        auto* envoi = paragraphe("");
        envoi->SetLabelText(
            tr("Vos traductions s'appliquent aussitôt sur ce poste. Vous pouvez ensuite les envoyer en ligne "
               "({hote}) : elles enrichissent la traduction livrée à tous avec les versions suivantes.",
               {{"hote", traduction_client::hote_serveur()}}));
        envoi->Wrap(FromDIP(620));
        // The dialog gets the window around the tab as its parent, not the tab itself.
        poser(new ui::Button(this, "Lancer Tradolis…",
                             {.action = [this] { tradolis::ouvrir(wxGetTopLevelParent(this)); }, .habit = ui::Habit::PRIMAIRE}));
        auto* marge = new wxBoxSizer(wxVERTICAL);
        marge->Add(pile, 1, wxEXPAND | wxALL, FromDIP(ui::MARGE));
        SetSizer(marge);
    }
};

}  // namespace

// The class is hidden in the anonymous namespace; this object carries its title and its factory.
static const ecrans::Onglet ONGLET("Traduction", fabrique<ParametresTraductionPanel>);

#pragma once
// What was asked and answered, one under the other: questions in a bubble at the right, answers across the page. Its texts can be
// selected and copied.

#include "ui/outils/echelle.h"

#include <wx/html/htmlwin.h>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

inline constexpr const char* NOM_ASSISTANT = "Nilo";

class Conversation : public ui::AEchelle<wxHtmlWindow> {
public:
    /// `essayer` receives an example that was clicked.
    Conversation(wxWindow* parent, std::function<void(const std::string&)> essayer);

    /// Begins anew with what the assistant says first. A line that begins with "•" is an example.
    void commencer(const std::string& accueil);
    void ajouter_question(const std::string& question);
    struct Lien {
        std::string texte;  // the words of the answer that it stands on
        std::function<void()> suivre;
    };
    /// The first line of an answer that has a source is what was asked for, and stands out; `details` are small print. A line
    /// that holds a link begins another part.
    void ajouter_reponse(const std::string& texte, const std::vector<std::string>& details, bool en_avant,
                         const std::vector<Lien>& liens);

    /// The last question comes to the top, and its answer under it, as far as there is something to scroll.
    void descendre();

private:
    void OnLinkClicked(const wxHtmlLinkInfo& lien) override;
    void montrer();
    std::string lier(const std::string& contenu, std::function<void()> suivre);

    const std::function<void(const std::string&)> essayer_;
    std::string page_;
    std::vector<std::function<void()>> liens_;
    int questions_ = 0;
};

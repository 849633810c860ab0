#include "ui/assistant/conversation.h"

#include "base/textes.h"
#include "ui/outils/textes_wx.h"
#include "ui/outils/theme.h"
#include "ui/outils/vn_theme.h"
#include "utils/langues.h"
#include "utils/sens_lecture.h"

#include <wx/html/winpars.h>
#include <algorithm>

using ui::C;

namespace {

/// <coupe> is where a line may end: the toolkit knows no such place but blanks, and Chinese has none.
std::string html(std::string_view texte) {
    return joindre(vn_theme::en_morceaux(remplacer(remplacer(texte, "&", "&amp;"), "<", "&lt;")), "<coupe>");
}
std::string en_couleur(const wxColour& couleur, const std::string& contenu, const char* taille = "") {
    return "<font color=\"" + en_utf8(couleur.GetAsString(wxC2S_HTML_SYNTAX)) + "\"" + taille + ">" + contenu + "</font>";
}

std::string en_ligne(const std::string& contenu) {
    return "<ligne>" + contenu + "</ligne>";
}

/// A paragraph. The toolkit lays its words out one after the other, from right to left in a window that is read so: those that
/// are read from left to right stand there in the wrong order.
class Ligne : public wxHtmlContainerCell {
public:
    Ligne(wxHtmlContainerCell* parent, const wxWindow& fenetre)
        : wxHtmlContainerCell(parent),
          blanc_(fenetre.GetLayoutDirection() == wxLayout_RightToLeft ? fenetre.GetTextExtent(L" ").x : 0) {}

    void Layout(int w) override {
        wxHtmlContainerCell::Layout(w);
        if (!blanc_) return;
        Mots suite;
        for (wxHtmlCell* mot = GetFirstChild(); mot; mot = mot->GetNext()) {
            if (mot->GetWidth() == 0) continue;  // a colour, a link
            const bool a_la_ligne = !suite.empty() && mot->GetPosX() <= suite.back()->GetPosX();
            const bool de_droite = sens(mot) == sens_lecture::DE_DROITE;
            if (a_la_ligne || de_droite) ranger(suite, !a_la_ligne);
            if (!de_droite) suite.push_back(mot);
        }
        ranger(suite, false);
    }

private:
    using Mots = std::vector<wxHtmlCell*>;

    static sens_lecture::Sens sens(const wxHtmlCell* mot) { return sens_lecture::sens(en_utf8(mot->ConvertToText(nullptr))); }

    /// Signs before a row of such words, and between it and what follows, belong to the text around it.
    void ranger(Mots& suite, bool suivie) const {
        const auto premier = std::ranges::find(suite, sens_lecture::DE_GAUCHE, sens);
        auto fin = suite.end();
        while (suivie && fin != premier && sens(fin[-1]) != sens_lecture::DE_GAUCHE) --fin;
        for (auto signe = suite.begin(); signe != premier; ++signe) retourner({*signe});
        if (premier != fin) retourner({premier, fin});
        for (auto signe = fin; signe != suite.end(); ++signe) retourner({*signe});
        suite.clear();
    }
    /// The blank after the last word of a row of them goes to its other end.
    void retourner(const Mots& suite) const {
        const int bords = suite.front()->GetPosX() + suite.back()->GetPosX() + suite.back()->GetWidth();
        const int recul = suite.back()->ConvertToText(nullptr).EndsWith(L" ") ? blanc_ : 0;
        for (wxHtmlCell* mot : suite) mot->SetPos(bords - mot->GetPosX() - mot->GetWidth() - recul, mot->GetPosY());
    }

    const int blanc_;
};

/// A rounded ground as wide as its text, at the right.
class Bulle : public Ligne {
public:
    Bulle(wxHtmlContainerCell* parent, const wxWindow& fenetre, int marge) : Ligne(parent, fenetre), marge_(marge) {
        SetIndent(marge, wxHTML_INDENT_HORIZONTAL);
        SetIndent(marge / 2, wxHTML_INDENT_VERTICAL);
    }

    void Layout(int w) override {
        Ligne::Layout(w);
        if (const int utile = GetMaxTotalWidth() + 1; utile < w) Ligne::Layout(utile);
    }
    void Draw(wxDC& dc, int x, int y, int haut, int bas, wxHtmlRenderingInfo& info) override {
        dc.SetPen(*wxTRANSPARENT_PEN);
        dc.SetBrush(C::SELECTED);
        dc.DrawRoundedRectangle(x + m_PosX, y + m_PosY, m_Width, m_Height, marge_);
        wxHtmlContainerCell::Draw(dc, x, y, haut, bas, info);
    }

private:
    const int marge_;
};

struct Coupe : wxHtmlCell {
    bool IsLinebreakAllowed() const override { return true; }
};

/// <bulle> holds a question, <ligne> a line of an answer: lines of the toolkit's own would touch one another. See `html` for
/// <coupe>.
class Balises : public wxHtmlWinTagHandler {
public:
    wxString GetSupportedTags() override { return L"BULLE,LIGNE,COUPE"; }
    bool HandleTag(const wxHtmlTag& tag) override {
        if (tag.GetName() == L"COUPE") {
            m_WParser->GetContainer()->InsertCell(new Coupe);
            return false;
        }
        const wxWindow& fenetre = *m_WParser->GetWindowInterface()->GetHTMLWindow();
        const int marge = ui::a_l_echelle(fenetre, ui::ECART + 2);
        m_WParser->CloseContainer();
        wxHtmlContainerCell* ligne = m_WParser->OpenContainer();
        if (tag.GetName() == L"BULLE") {
            ligne->SetAlignHor(wxHTML_ALIGN_RIGHT);
            ligne->SetIndent(4 * marge, wxHTML_INDENT_LEFT);
            ligne->SetIndent(2 * marge, wxHTML_INDENT_TOP);
            ligne->SetIndent(marge / 2, wxHTML_INDENT_BOTTOM);
            m_WParser->SetContainer(new Bulle(ligne, fenetre, marge));
        } else {
            ligne->SetIndent(ui::a_l_echelle(fenetre, 5), wxHTML_INDENT_TOP);
            m_WParser->SetContainer(new Ligne(ligne, fenetre));
        }
        ParseInner(tag);
        m_WParser->SetContainer(ligne);
        m_WParser->CloseContainer();
        m_WParser->OpenContainer();
        return true;
    }
};

}  // namespace

Conversation::Conversation(wxWindow* parent, std::function<void(const std::string&)> essayer)
    : AEchelle(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxHW_SCROLLBAR_AUTO | wxBORDER_NONE),
      essayer_(std::move(essayer)) {
    m_Parser->AddTagHandler(new Balises);
    SetBorders(FromDIP(ui::ECART + 4));
    SetStandardFonts(10, ui::font(10).GetFaceName());
}

void Conversation::commencer(const std::string& accueil) {
    static const std::string PUCE = "• ";
    page_.clear();
    exemples_.clear();
    questions_ = 0;
    for (const std::string& ligne : decouper(accueil, "\n")) {
        if (!ligne.starts_with(PUCE)) {
            page_ += en_ligne(ligne.empty() ? "&nbsp;" : html(ligne));
            continue;
        }
        const std::string exemple = ligne.substr(PUCE.size());
        page_ += en_ligne(PUCE + "<a href=\"" + std::to_string(exemples_.size()) + "\">" + html(exemple) + "</a>");
        exemples_.push_back(exemple);
    }
    montrer();
}

void Conversation::ajouter_question(const std::string& question) {
    page_ += "<a name=\"" + std::to_string(++questions_) + "\"></a><bulle>" + en_couleur(C::TEXT2, html(tr("Vous :")) + " ") +
             html(question) + "</bulle>";
    montrer();
}

void Conversation::ajouter_reponse(const std::string& texte, const std::vector<std::string>& details, bool en_avant) {
    bool premiere = true;
    for (const std::string& ligne : decouper(texte, "\n")) {
        const std::string dite = html(ligne);
        page_ += premiere ? en_ligne(en_couleur(C::ACCENT, "<b>" + html(tr("{nom} :", {{"nom", NOM_ASSISTANT}})) + "</b> ") +
                                     (en_avant ? "<b>" + dite + "</b>" : dite))
                          : en_ligne(dite);
        premiere = false;
    }
    if (!details.empty()) page_ += en_ligne(en_couleur(C::TEXT2, html(joindre(details, " · ")), " size=\"-1\""));
    montrer();
}

void Conversation::montrer() {
    const auto couleur = [](const wxColour& c) { return "\"" + en_utf8(c.GetAsString(wxC2S_HTML_SYNTAX)) + "\""; };
    SetPage(en_wx("<body bgcolor=" + couleur(C::SURFACE) + " text=" + couleur(C::TEXT) + " link=" + couleur(C::ACCENT) + ">" +
                  page_ + "</body>"));
    descendre();
}

void Conversation::descendre() {
    if (questions_) ScrollToAnchor(en_wx(std::to_string(questions_)));
}

void Conversation::OnLinkClicked(const wxHtmlLinkInfo& lien) {
    if (unsigned long i = 0; lien.GetHref().ToULong(&i) && i < exemples_.size()) essayer_(exemples_[i]);
}

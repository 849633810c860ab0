#include "ui/assistant/conversation.h"

#include "base/textes.h"
#include "ui/outils/textes_wx.h"
#include "ui/outils/theme.h"
#include "utils/langues.h"
#include "utils/sens_lecture.h"

#include <wx/html/winpars.h>

using ui::C;

namespace {

std::string html(std::string_view texte) {
    return remplacer(remplacer(texte, "&", "&amp;"), "<", "&lt;");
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
        std::vector<wxHtmlCell*> suite;
        for (wxHtmlCell* mot = GetFirstChild(); mot; mot = mot->GetNext()) {
            if (mot->GetWidth() == 0) continue;  // a colour, a link
            const auto sens = sens_lecture::sens(en_utf8(mot->ConvertToText(nullptr)));
            const bool a_la_ligne = !suite.empty() && mot->GetPosX() <= suite.back()->GetPosX();
            if (a_la_ligne || sens == sens_lecture::DE_DROITE) retourner(suite);
            if (sens == sens_lecture::DE_DROITE) continue;
            if (sens == sens_lecture::DE_GAUCHE || !suite.empty()) suite.push_back(mot);
        }
        retourner(suite);
    }

private:
    /// The blank after the last word of a row of them goes to its other end.
    void retourner(std::vector<wxHtmlCell*>& suite) const {
        if (suite.size() > 1 || (suite.size() == 1 && suite[0]->ConvertToText(nullptr).EndsWith(L" "))) {
            const int bords = suite.front()->GetPosX() + suite.back()->GetPosX() + suite.back()->GetWidth();
            const int recul = suite.back()->ConvertToText(nullptr).EndsWith(L" ") ? blanc_ : 0;
            for (wxHtmlCell* mot : suite) mot->SetPos(bords - mot->GetPosX() - mot->GetWidth() - recul, mot->GetPosY());
        }
        suite.clear();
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

/// <bulle> holds a question, <ligne> a line of an answer: lines of the toolkit's own would touch one another.
class Balises : public wxHtmlWinTagHandler {
public:
    wxString GetSupportedTags() override { return L"BULLE,LIGNE"; }
    bool HandleTag(const wxHtmlTag& tag) override {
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
    // The mark without a shape keeps the blank between the sign and its text where one reads from right to left.
    static const std::string PUCE = "• ";
    const std::string sens = langues::est_rtl() ? "\u200F" : "";
    page_.clear();
    exemples_.clear();
    questions_ = 0;
    for (const std::string& ligne : decouper(accueil, "\n")) {
        if (!ligne.starts_with(PUCE)) {
            page_ += en_ligne(ligne.empty() ? "&nbsp;" : html(ligne));
            continue;
        }
        const std::string exemple = ligne.substr(PUCE.size());
        page_ += en_ligne(sens + PUCE + "<a href=\"" + std::to_string(exemples_.size()) + "\">" + html(exemple) + "</a>");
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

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

constexpr wchar_t VERS_LA_GAUCHE = 0x200F;  // a mark before a sign, which turns a bracket too
constexpr char32_t COLLE = 0x2060;          // between what stands together, and is laid out apart

bool est_chiffre(char32_t c) {
    return c >= '0' && c <= '9';
}

/// The full stop of « Cimenterie de l'Ouest. » belongs to the Arabic sentence that it ends, and not to the name.
std::string detacher_les_signes(std::string_view texte) {
    using namespace sens_lecture;
    constexpr std::u32string_view OUVRANTS = U"(«", FERMANTS = U".,:;!?)»…،؛؟";
    const std::u32string lu = en_points(texte);
    const auto lettre = [](char32_t c) { return sens(c) != SANS; };
    if (std::ranges::none_of(lu, [](char32_t c) { return sens(c) == DE_DROITE; })) return std::string(texte);
    std::u32string ecrit;
    for (std::size_t i = 0; i < lu.size(); ++i) {
        const auto ici = lu.begin() + static_cast<std::ptrdiff_t>(i);
        const auto avant = std::find_if(std::reverse_iterator(ici), lu.rend(), lettre);
        const auto apres = std::find_if(ici, lu.end(), lettre);
        const bool ferme = FERMANTS.find(lu[i]) != FERMANTS.npos && i > 0 && sens(lu[i - 1]) == DE_GAUCHE &&
                           (apres == lu.end() || sens(*apres) == DE_DROITE);
        const bool ouvre = OUVRANTS.find(lu[i]) != OUVRANTS.npos && apres == ici + 1 && sens(*apres) == DE_GAUCHE &&
                           (avant == lu.rend() || sens(*avant) == DE_DROITE || (est_chiffre(*avant) && est_chiffre(*apres)));
        if (ferme) ecrit += COLLE;
        if (ferme || ouvre) ecrit += char32_t(VERS_LA_GAUCHE);
        ecrit += lu[i];
        if (ouvre) ecrit += COLLE;
    }
    return en_utf8(ecrit);
}

/// <coupe> is where a line may end: the toolkit knows no such place but blanks, and Chinese has none.
std::string html(std::string_view texte) {
    const std::string lu = langues::est_rtl() ? detacher_les_signes(texte) : std::string(texte);
    return remplacer(joindre(vn_theme::en_morceaux(remplacer(remplacer(lu, "&", "&amp;"), "<", "&lt;")), "<coupe>"),
                     en_utf8(std::u32string(1, COLLE)), "<colle>");
}
std::string en_couleur(const wxColour& couleur, const std::string& contenu, const char* taille = "") {
    return "<font color=\"" + en_utf8(couleur.GetAsString(wxC2S_HTML_SYNTAX)) + "\"" + taille + ">" + contenu + "</font>";
}

std::string en_ligne(const std::string& contenu, bool a_part = false) {
    return (a_part ? "<ligne a_part=1>" : "<ligne>") + contenu + "</ligne>";
}

/// <part>: what stands before it is read before what follows, whatever way each of them goes.
struct Frontiere : wxHtmlCell {};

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
        bool mixte = false;  // else its last sign ends a sentence of the left
        for (wxHtmlCell* mot = GetFirstChild(); mot; mot = mot->GetNext()) {
            if (dynamic_cast<Frontiere*>(mot)) ranger(suite, true);
            if (mot->GetWidth() == 0) continue;  // a colour, a link
            const bool a_la_ligne = !suite.empty() && mot->GetPosX() <= suite.back()->GetPosX();
            const bool de_droite = sens(mot) == sens_lecture::DE_DROITE;
            mixte |= de_droite;
            if (a_la_ligne || de_droite) ranger(suite, !a_la_ligne);
            if (!de_droite) suite.push_back(mot);
        }
        ranger(suite, mixte);
    }

private:
    using Mots = std::vector<wxHtmlCell*>;

    static bool a_des_lettres(const wxHtmlCell* mot) {
        const wxString texte = mot->ConvertToText(nullptr);
        return std::ranges::any_of(texte, [](wxUniChar c) { return wxIsalpha(c); });
    }
    static sens_lecture::Sens sens(const wxHtmlCell* mot) { return sens_lecture::sens(en_utf8(mot->ConvertToText(nullptr))); }

    /// Signs before a row of such words, and between it and what follows, belong to the text around it.
    void ranger(Mots& suite, bool suivie) const {
        const auto premier = std::ranges::find(suite, sens_lecture::DE_GAUCHE, sens);
        auto fin = suite.end();
        while (suivie && fin != premier && sens(fin[-1]) != sens_lecture::DE_GAUCHE) --fin;
        for (auto signe = suite.begin(); signe != premier; ++signe) retourner({*signe});
        // Figures alone follow one another as the words around them do: « 31/10/2025 (25 … »
        if (std::none_of(premier, fin, a_des_lettres))
            for (auto nombre = premier; nombre != fin; ++nombre) retourner({*nombre});
        else if (premier != fin)
            retourner({premier, fin});
        for (auto signe = fin; signe != suite.end(); ++signe) retourner({*signe});
        suite.clear();
    }
    /// The blank after the last word of a row of them goes to its other end.
    void retourner(const Mots& suite) const {
        const int bords = suite.front()->GetPosX() + suite.back()->GetPosX() + suite.back()->GetWidth();
        const wxString dernier = suite.back()->ConvertToText(nullptr);
        const int recul = dernier.EndsWith(L" ") && !dernier.StartsWith(wxString(VERS_LA_GAUCHE)) ? blanc_ : 0;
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
/// <coupe> and <colle>.
class Balises : public wxHtmlWinTagHandler {
public:
    wxString GetSupportedTags() override { return L"BULLE,LIGNE,COUPE,COLLE,PART"; }
    bool HandleTag(const wxHtmlTag& tag) override {
        if (tag.GetName() == L"COLLE") return false;  // the word ends there
        if (tag.GetName() == L"PART") {
            m_WParser->GetContainer()->InsertCell(new Frontiere);
            return false;
        }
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
            ligne->SetIndent(tag.HasParam(L"A_PART") ? 2 * marge : ui::a_l_echelle(fenetre, 5), wxHTML_INDENT_TOP);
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
    liens_.clear();
    questions_ = 0;
    for (const std::string& ligne : decouper(accueil, "\n")) {
        if (!ligne.starts_with(PUCE)) {
            page_ += en_ligne(ligne.empty() ? "&nbsp;" : html(ligne));
            continue;
        }
        const std::string exemple = ligne.substr(PUCE.size());
        page_ += en_ligne(PUCE + lier(html(exemple), [this, exemple] { essayer_(exemple); }));
    }
    montrer();
}

void Conversation::ajouter_question(const std::string& question) {
    page_ += "<a name=\"" + std::to_string(++questions_) + "\"></a><bulle>" + en_couleur(C::TEXT2, html(tr("Vous :")) + " ") +
             html(question) + "</bulle>";
    montrer();
}

void Conversation::ajouter_reponse(const std::string& texte, const std::vector<std::string>& details, bool en_avant,
                                   const std::vector<Lien>& liens) {
    std::size_t lies = 0;  // they stand in the order of the text
    bool premiere = true;
    for (const std::string& ligne : decouper(texte, "\n")) {
        const bool titre = en_avant && (premiere || ligne.ends_with(':'));
        std::string dite = titre ? "<b>" + html(ligne) + "</b>" : html(ligne);
        const bool lie = !premiere && titre && lies < liens.size() && ligne.find(liens[lies].texte) != ligne.npos;
        if (lie) {
            const std::string dessous = html(liens[lies].texte);
            dite = remplacer(dite, dessous, lier(dessous, liens[lies].suivre));
            ++lies;
        }
        page_ += premiere ? en_ligne(en_couleur(C::ACCENT, "<b>" + html(tr("{nom} :", {{"nom", NOM_ASSISTANT}})) + "</b> ") +
                                     "<part>" + dite)
                          : en_ligne(dite, lie);
        premiere = false;
    }
    std::vector<std::string> parties;
    for (const std::string& detail : details) parties.push_back(html(detail));
    if (!details.empty()) page_ += en_ligne(en_couleur(C::TEXT2, joindre(parties, " · <part>"), " size=\"-1\""));
    montrer();
}

std::string Conversation::lier(const std::string& contenu, std::function<void()> suivre) {
    liens_.push_back(std::move(suivre));
    return "<a href=\"" + std::to_string(liens_.size() - 1) + "\">" + contenu + "</a>";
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
    if (unsigned long i = 0; lien.GetHref().ToULong(&i) && i < liens_.size()) {
        const auto suivre = liens_[i];  // it may begin anew
        suivre();
    }
}

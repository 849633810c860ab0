/*
 * Builds one page of the manual as simple HTML, with tables, fonts and colours in place of
 * classes. The function html fetches the translated text, or else the French one, adds the lists
 * of links and hands the whole to a Traduction. That object takes the pieces cut by morceaux in
 * the order of the text: tags go to balise, words and blanks to mot. Its counters and flags run on
 * from piece to piece, so each page needs a fresh object.
 */
#include "services/aide/page_aide.h"

#include "base/textes.h"
#include "services/aide/aide_index.h"
#include "services/aide/recherche_aide.h"
#include "utils/langues.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace page_aide {
namespace {

// The colours of the program.
#define ENCRE "#0B2545"
// Macros rather than constants, because the compiler joins them with the literals beside them,
// which keeps SIMPLES constexpr.
#define DISCRET "#64748B"
#define ACCENT "#1565D8"
#define PALE "#EEF4FF"
#define LIGNE "#D5DFEC"

/// What a plain view makes of the manual's elements.
constexpr std::pair<std::string_view, std::string_view> SIMPLES[] = {
    {"<h3>", "<p><font size=\"+3\"><b>"},
    {"</h3>", "</b></font></p>"},
    {"<h4>", "<p>&nbsp;<br><font size=\"+1\"><b>"},
    {"</h4>", "</b></font></p>"},
    {"<p class=\"resume\">", "<p><font color=\"" DISCRET "\" size=\"+1\">"},
    {"<div class=\"encadre\">",
     "<p><table width=\"100%\" cellspacing=\"0\" cellpadding=\"0\"><tr><td width=\"5\" bgcolor=\"" ACCENT
     "\"></td><td><table width=\"100%\" cellspacing=\"0\" cellpadding=\"12\" bgcolor=\"" PALE "\"><tr><td>"},
    {"</div>", "</td></tr></table></td></tr></table>"},
    {"<table>", "<p><table width=\"100%\" cellspacing=\"1\" cellpadding=\"7\" bgcolor=\"" LIGNE "\">"},
    {"<th>", "<td bgcolor=\"" PALE "\"><b>"},
    {"</th>", "</b></td>"},
    {"<td>", "<td bgcolor=\"#FFFFFF\" valign=\"top\">"},
    {"<table class=\"cartes\">", "<p><table width=\"100%\" cellspacing=\"10\" cellpadding=\"14\">"},
    {"<td class=\"carte\">", "<td width=\"50%\" valign=\"top\" bgcolor=\"" PALE "\">"},
};
// Both kinds of list become a table of two columns, the number or bullet and the text; balise
// closes it at the end of the list.
constexpr std::string_view LISTE = "<p><table width=\"100%\" cellspacing=\"0\" cellpadding=\"5\">";

/// Tags and words of a page, in the order of the text.
std::vector<std::string> morceaux(std::string_view html) {
    // Nothing is dropped: the pieces put together give the page again. Each blank is a piece of
    // its own, and a tag stays whole with its attributes, as balise compares it whole. A tag that
    // never closes runs to the end of the page.
    const auto est_blanc = [](char c) { return c == ' ' || c == '\n'; };
    std::vector<std::string> liste;
    for (std::size_t i = 0, fin = 0; i < html.size(); i = fin) {
        if (html[i] == '<')
            fin = std::min(html.find('>', i), html.size() - 1) + 1;
        else if (est_blanc(html[i]))
            fin = i + 1;
        else
            while (fin < html.size() && html[fin] != '<' && !est_blanc(html[fin])) ++fin;
        liste.emplace_back(html.substr(i, fin - i));
    }
    return liste;
}

class Traduction {
public:
    Traduction(std::string_view cherche, int sous_titre) : cherches_(recherche_aide::debuts(cherche)), sous_titre_(sous_titre) {}
    std::string ecrire(std::string_view html) {
        std::string page;
        for (const std::string& morceau : morceaux(html)) {
            if (morceau == "\n" && page.ends_with('>')) continue;  // it would stand as an empty line between two blocks
            page += morceau.starts_with('<') ? balise(morceau) : mot(morceau);
        }
        return page;
    }

private:
    std::string balise(const std::string& balise) {
        // Must come before the search in SIMPLES, which returns at once for « <h4> ». Ranks start
        // from 1, so a sous_titre_ of 0 marks none.
        if (balise == "<h4>") ici_ = ++vus_ == sous_titre_;
        if (balise == "</h4>") ici_ = false;
        // The whole tag must match, attributes included: « <table> » and « <table class="cartes">
        // » are two entries.
        if (const auto simple = std::ranges::find(SIMPLES, balise, [](const auto& s) { return s.first; });
            simple != std::end(SIMPLES))
            return std::string(simple->second);
        if (balise == "<ol>" || balise == "<ul>") {
            // Each numbered list starts again from 1, and 0 makes « <li> » write a bullet.
            rang_ = balise == "<ol>" ? 1 : 0;
            return std::string(LISTE);
        }
        if (balise == "</ol>" || balise == "</ul>") return "</table>";
        if (balise == "</li>") return "</td></tr>";
        if (balise == "<li>")
            return rang_ ? "<tr><td width=\"30\" valign=\"top\"><table width=\"24\" cellspacing=\"0\" cellpadding=\"2\" "
                           "bgcolor=\"" ACCENT "\"><tr><td align=\"center\"><font color=\"#FFFFFF\"><b>" +
                               std::to_string(rang_++) + "</b></font></td></tr></table></td><td valign=\"center\">"
                         : "<tr><td width=\"16\" valign=\"top\"><font color=\"" ACCENT "\">•</font></td><td valign=\"top\">";
        // The coloured table shows through its padding of 1 and draws a thin frame around the
        // picture.
        if (balise.starts_with("<img "))
            return "<p><table cellspacing=\"0\" cellpadding=\"1\" bgcolor=\"" LIGNE "\"><tr><td>" + balise +
                   "</td></tr></table></p>";
        return balise;
    }
    std::string mot(const std::string& mot) {
        // The roots are sought anywhere in the folded word, so « factur » marks « Factures » too.
        // Under the chosen sub-title blanks are marked as well, which makes one unbroken band.
        const bool trouve = ici_ || std::ranges::any_of(cherches_, [plie = plier(mot)](const std::string& cherche) {
                                return plie.find(cherche) != std::string::npos;
                            });
        if (!trouve) return mot;
        // The anchor is written once, before the first marked piece, so that its name stays unique
        // on the page.
        const std::string place = std::exchange(deja_, true) ? "" : "<a name=\"" + std::string(PREMIER_TROUVE) + "\"></a>";
        return place + "<font color=\"" ENCRE "\" bgcolor=\"#FFE08A\">" + mot + "</font>";
    }

    const std::vector<std::string> cherches_;
    const int sous_titre_;
    int vus_ = 0;        // sub-titles so far
    bool ici_ = false;   // in the one that was looked for
    int rang_ = 0;       // of the next item; 0 in a list without numbers
    bool deja_ = false;  // a word was found
};

/// A chapter lists its topics, and the contents those of all.
std::string listes(std::string_view id) {
    std::string html;
    for (const aide_index::Chapitre& chapitre : aide_index::sommaire().chapitres) {
        // Any other page leaves the loop with an empty string, so html can add the result without
        // asking what page it is.
        const bool seul = id == chapitre.page();
        if (!seul && id != "table-des-matieres") continue;
        if (!seul) html += "<h4><a href=\"#" + chapitre.page() + "\">" + aide_index::titre(chapitre.id) + "</a></h4>";
        html += "<ul>";
        // The summary is shown on the page of a chapter and in French alone; the full contents
        // keep to the titles.
        for (const aide_index::Rubrique& r : chapitre.rubriques)
            html += "<li><a href=\"#" + r.id + "\">" + aide_index::titre(r.id, false) + "</a>" +
                    (seul && langues::langue() == "fr" ? "<br>" + r.resume : "") + "</li>";
        html += "</ul>";
    }
    return html;
}

}  // namespace

/// The view sets words from left to right, whatever their letters; those of one word stand in their own order.
static std::string en_un_mot(std::string_view texte) {
    // morceaux doesn't cut at a no-break space, so the whole sentence also reaches mot as one
    // piece.
    return remplacer(texte, " ", "\u00A0");
}

std::string html(std::string_view id, std::string_view cherche, int sous_titre) {
    std::string page = aide_index::traduction(id);
    if (page.empty()) {
        page = aide_index::contenu(id);
        // An unknown page gets no notice, or it would no longer be empty at the test below. The
        // notice uses the manual's own markup, as it still goes through Traduction.
        if (!page.empty() && langues::langue() != "fr")
            page = "<div class=\"encadre\">" + en_un_mot(tr("Cette page n'existe qu'en français.")) + "</div>" + page;
    }
    page += listes(id);
    // Asked only after the lists were added, since a page may consist of nothing else.
    if (page.empty()) page = "<p>Rubrique introuvable.</p>";
    // The lists are translated along with the text, so their « <h4> » count in the rank of
    // sub-titles too.
    return "<html><body text=\"" ENCRE "\" link=\"" ACCENT "\">" + Traduction(cherche, sous_titre).ecrire(page) +
           "</body></html>";
}

}  // namespace page_aide

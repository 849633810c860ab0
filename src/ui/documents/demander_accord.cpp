/*
 * Tries to write a document, turns what stands against it into questions, and tries again with the
 * answers. demander_accord holds the loop: a provenance::Question leads to a list of ticks or to a
 * single choice, a RefusDocument to a yes or no. Answers gather in the caller's accord, which
 * ecrire has to read afresh on each call, or the same question would come back. As ecrire may run
 * several times, a call that throws must leave nothing half done.
 */
#include "ui/documents/demander_accord.h"

#include "base/dates.h"
#include "base/textes.h"
#include "ui/documents/choix_bons.h"
#include "ui/outils/messages.h"
#include "ui/outils/question_choix.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>

// The index of the answer carries its meaning: 0 to n - 1 is a source, n is none of them, and n +
// 1, offered for a return alone, is a number to type. With three invoices, 3 means none and 4
// another one. New answers have to keep these positions.
std::optional<std::string> demander_provenance(wxWindow* parent, const std::vector<provenance::Source>& sources, bool retour) {
    constexpr std::size_t ARTICLES = 3;
    const std::size_t n = sources.size();  // none is declined unseen
    std::vector<std::string> reponses;
    for (std::size_t i = 0; i < n; ++i) {
        std::vector<std::string> articles;
        for (const auto& a : sources[i].articles)
            if (articles.size() < ARTICLES) articles.push_back(a.designation + " × " + affichage::quantite(a.reste));
        if (sources[i].articles.size() > ARTICLES) articles.push_back("…");
        reponses.push_back(
            tr("{numero} du {date} : {articles}",
               {{"numero", sources[i].numero}, {"date", fmt_date(sources[i].jour)}, {"articles", joindre(articles, ", ")}}));
    }
    reponses.push_back(retour ? tr("Aucune de ces factures") : tr("Aucune : elles viennent en plus"));
    if (retour) reponses.push_back(tr("Une autre, dont j'ai le numéro"));
    const int choisie = demander_choix(parent, retour ? "Quelle facture revient ?" : "Commande en attente",
                                       retour ? tr("Le prix et les lots sont ceux de la facture. Reste à rendre :")
                                              : tr("Cette pièce vient-elle d'une commande ? Il en reste :"),
                                       reponses);
    // Giving up comes as a negative index and is dealt with before the casts below: made unsigned,
    // -1 would be a huge number and end up as "none of them".
    if (choisie < 0) return {};
    if (static_cast<std::size_t>(choisie) == n + 1) {
        // A number left empty counts as giving up, since an empty string would tell the caller
        // that none of the invoices fits.
        const std::string numero =
            demander_texte(parent, "Quelle facture revient ?", "Numéro de la facture ou du ticket", {.valider = "Continuer"});
        return numero.empty() ? std::nullopt : std::optional(numero);
    }
    return static_cast<std::size_t>(choisie) < n ? sources[static_cast<std::size_t>(choisie)].numero : "";
}

// Takes its own copy of the sources, as it removes and reorders them. A number counts as answered
// once it is a key in provenances, whether true or false; when all are, it returns true without
// asking.
bool demander_provenance(wxWindow* parent, std::vector<provenance::Source> sources, bool retour, Accord& accord) {
    std::erase_if(sources, [&](const provenance::Source& s) { return accord.provenances.contains(s.numero); });
    if (sources.empty()) return true;
    // Who corrects a quantity that was refused is proposed the one that he had named.
    std::ranges::stable_partition(sources, [&](const provenance::Source& s) { return s.numero == accord.derniere_nommee; });
    const auto choisie = demander_provenance(parent, sources, retour);
    if (!choisie) return false;
    // "None" answers for all the sources shown, so they are noted false and left out next time. A
    // chosen number is noted alone: the others stay open, and a later question may offer them
    // again.
    if (choisie->empty())
        for (const provenance::Source& s : sources) accord.provenances[s.numero] = false;
    else
        accord.provenances[*choisie] = true;
    return true;
}

/// Who has several notes to invoice bills them whole.
static bool demander_bons(wxWindow* parent, const provenance::Question& question, Accord& accord) {
    // `tapes` keeps its default of true, so the dialog also offers to take none of them. With two
    // sources or more to bill, the box for whole lines starts ticked; with one it starts empty.
    const auto choisis =
        choisir_bons(parent, {.sources = question.offertes,
                              .proposes = question.vraisemblables(),
                              .en_entier = std::ranges::count_if(question.offertes, &provenance::Source::a_facturer) > 1});
    if (!choisis) return false;
    question.repondre(accord, choisis->numeros);
    accord.en_entier = choisis->en_entier;
    return true;
}

bool demander_accord(wxWindow* parent, Accord& accord, const std::function<void()>& ecrire) {
    // Each turn returns, throws or adds an answer before ecrire is called again. One source
    // already passed is enough to ask with the list of ticks instead of the single choice.
    for (;;) try {
            ecrire();
            return true;
        } catch (const provenance::Question& e) {
            if (!(std::ranges::any_of(e.sources, &provenance::Source::passee)
                      ? demander_bons(parent, e, accord)
                      : demander_provenance(parent, e.sources, e.retour, accord)))
                return false;
        } catch (const RefusDocument& e) {
            if (e.champs.contains("provenance")) accord.oublier_provenances();  // another number may be typed
            // A kind already accepted that is refused again goes to the caller; asking once more
            // would go round without end. The provenances are forgotten before this rethrow, so
            // the caller's next attempt starts without them.
            if (!e.peut_insister() || accord.malgre.contains(e.genre)) throw;
            const char* titre = e.genre == RefusDocument::DATE_A_VENIR        ? "Date à venir"
                                : e.genre == RefusDocument::ALERTE_STOCK      ? "Avertissement de stock"
                                : e.genre == RefusDocument::RENDU_DE_TROP     ? "Plus que la facture"
                                : e.genre == RefusDocument::SOLDE_INSUFFISANT ? "Solde insuffisant"
                                : e.genre == RefusDocument::DEJA_PASSE        ? "Marchandise déjà passée"
                                                                              : "Crédit du client";
            // Anything but Yes counts as a refusal, and No is the default button, so a hasty Enter
            // doesn't override the rule.
            if (ui::messageBox(e.what() + ("\n\n" + tr("Continuer quand même ?")), titre,
                               wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) != wxYES) {
                if (e.genre == RefusDocument::RENDU_DE_TROP) accord.oublier_provenances();  // it may be another invoice
                return false;
            }
            accord.malgre.insert(e.genre);
        } catch (const ErreurMetier&) {  // as of a ticket that was cancelled meanwhile: he chooses again
            // A throw inside a handler isn't caught by its neighbours, so a refusal passed on
            // above doesn't come through here.
            accord.oublier_provenances();
            throw;
        }
}

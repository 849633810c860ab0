/*
 * Asks which source documents a piece comes from, as a list with a tick box on each row, and gives
 * back the numbers ticked. choisir_bons runs the dialog and reads the choice once it closes with
 * OK; any other end gives nullopt. Row i of the list stands for sources_[i], and ticks are set and
 * read by that position, so the two must keep the same order. The constructor builds the controls,
 * then remplir fills them; changes of ticks end in suivre, which counts them and opens or closes
 * the way on. An empty set is an answer too, and differs from nullopt.
 */
#include "ui/documents/choix_bons.h"

#include "base/dates.h"
#include "base/textes.h"
#include "ui/outils/ecran.h"
#include "ui/outils/liste_a_cocher.h"
#include "utils/affichage.h"
#include "utils/langues.h"
#include "utils/mois.h"

#include <wx/wrapsizer.h>
#include <algorithm>

using namespace ui;
using provenance::Source;

namespace {

constexpr std::size_t ARTICLES = 6;  // that a row names

// The quantity depends on the source: of an order with 10 remaining and 4 delivered and not yet
// billed, the row says 4; of a note, or an order with nothing to bill, it says what remains.
// Articles whose quantity is zero or less are left out.
std::string articles_de(const Source& s) {
    std::vector<std::string> articles;
    for (const auto& a : s.articles)  // of an order, what has left is invoiced first
        if (const double quantite = s.a_facturer() && !s.bon ? a.livree : a.reste; quantite > 0)
            articles.push_back(a.designation + " × " + affichage::quantite(quantite));
    // With eight articles, six stay and "…" comes seventh. The comma moves on to the ellipsis only
    // under the same if, so a list of six or fewer ends without one.
    if (articles.size() > ARTICLES) articles.resize(ARTICLES), articles.emplace_back("…");
    return joindre(articles, ", ");
}

// The first test that holds wins, so the order counts: a note that is still to be billed is called
// a note, and the two wordings for orders are reached only when the source is no quote, note or
// invoice.
std::string etat_de(const Source& s) {
    return s.devis          ? tr("devis, livré")
           : s.bon          ? tr("bon, livré")
           : s.facture      ? tr("facture, sans bon")
           : s.a_facturer() ? tr("commande, livrée")
                            : tr("commande, pas encore livrée");
}

class ChoixBons : public Dialog {
public:
    ChoixBons(wxWindow* parent, const DemandeBons& demande) : Dialog(parent, titre(demande)), sources_(demande.sources) {
        SetBackgroundColour(C::SURFACE);
        aide_ = "cycle-documents";
        auto* corps = new Panel(this);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        auto* question = new StaticText(corps, texte(demande), font(11));
        question->Wrap(FromDIP(LARGEUR - 60));
        pile->Add(question, 0, wxEXPAND | wxBOTTOM, FromDIP(ECART));
        liste_ = new ListeACocher(corps, [this](int) { suivre(); });
        liste_->populate({{"N°", 150}, {"Date", 95}, {"État", 190}, {"Articles", 280}}, {});
        liste_->set_stretch_columns({3});
        liste_->SetMinSize(FromDIP(wxSize(-1, 150)));
        pile->Add(liste_, 1, wxEXPAND);
        if (sources_.size() > 1) pile->Add(boutons(corps), 0, wxEXPAND | wxTOP, FromDIP(ECART));
        // With nothing typed there is no box to offer: entier_ stays null, and choisis takes that
        // as a request for whole lines.
        if (demande.tapes) {
            entier_ = new CheckBox(corps, "Reprendre tout ce qu'il en reste, sans le taper", demande.en_entier);
            pile->Add(entier_, 0, wxTOP, FromDIP(ECART));
        }
        corps->SetSizer(pile);
        std::vector<wxWindow*> pied = {new Button(this, "Annuler", {.id = wxID_CANCEL})};
        // Who presses Enter without a look loses no goods that leave.
        const bool doute = demande.tapes && !demande.proposes;
        Button* non = nullptr;
        if (demande.tapes) {
            non = new Button(this, "Non : elle vient en plus",
                             {.action =
                                  [this] {
                                      // The proposed rows may still be ticked. They are cleared
                                      // before closing, or choisis would return them although the
                                      // answer was no.
                                      cocher([](const Source&) { return false; });
                                      EndModal(wxID_OK);
                                  },
                              .habit = doute ? Habit::PRIMAIRE : Habit::SECONDAIRE});
            pied.push_back(non);
        }
        pied.push_back(continuer_ =
                           new Button(this, "Continuer", {.habit = doute ? Habit::SECONDAIRE : Habit::PRIMAIRE, .id = wxID_OK}));
        nombre_ = new StaticText(this, "", font(10), C::TEXT2);
        composer(new Entete(this, titre(demande)), corps, pied, nombre_);
        ecran::dimensionner(this, FromDIP(wxSize(LARGEUR, 480)), {560, 360});
        // Enter or a double-click on a row closes as Continue does. EndModal doesn't look at the
        // button's state, so it is tested here; otherwise an empty choice would pass for "none of
        // them".
        liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) {
            if (continuer_->IsEnabled()) EndModal(wxID_OK);
        });
        // This comes after all controls exist, as remplir ends in suivre, which writes to nombre_
        // and continuer_.
        remplir(demande.proposes);
        // doute requires demande.tapes, the same condition that creates the No button, so non
        // isn't null when it is used here.
        doute ? non->SetFocus() : liste_->SetFocus();
    }

    // Reads the controls as they stand, so it must run while the dialog exists. suivre calls it
    // too, for its count; since the numbers form a set, two rows with the same number count once.
    BonsChoisis choisis() const {
        BonsChoisis choisis{.en_entier = !entier_ || entier_->GetValue()};
        for (int i = 0; i < std::ssize(sources_); ++i)
            if (liste_->est_cochee(i)) choisis.numeros.insert(sources_[static_cast<std::size_t>(i)].numero);
        return choisis;
    }

private:
    static constexpr int LARGEUR = 820;

    static const char* titre(const DemandeBons& d) {
        return !d.tapes                                           ? "Origine des lignes"
               : std::ranges::any_of(d.sources, &Source::facture) ? "Déjà facturé ?"
                                                                  : "Déjà livré ?";
    }
    // An invoice among the sources takes precedence, and the first one found is the one named.
    // Otherwise the wording depends on whether all are notes: a single order in the list is enough
    // to mention orders.
    static std::string texte(const DemandeBons& d) {
        if (!d.tapes) return tr("Cochez ce que cette pièce livre ou facture : ses lignes en viennent.");
        if (const auto facture = std::ranges::find_if(d.sources, &Source::facture); facture != d.sources.end())
            return tr(
                "{articles} : déjà livré avec la facture {numero} du {date}. Si ce bon lui correspond, cochez-la : rien ne bouge "
                "deux fois. Si c'est une autre livraison, elle vient en plus.",
                {{"articles", articles_de(*facture)}, {"numero", facture->numero}, {"date", fmt_date(facture->jour)}});
        return std::ranges::all_of(d.sources, &Source::bon)
                   ? tr("Est-ce la marchandise d'un bon déjà livré ? Elle ne bougera pas deux fois. Reste à facturer :")
                   : tr("Est-ce la marchandise d'un bon déjà livré, ou d'une commande ? Reste à facturer :");
    }

    /// One for each month, the latest first. Orders that nobody has delivered are ticked one by one.
    wxSizer* boutons(wxWindow* parent) {
        // As soon as one source is delivered, the buttons leave out those that aren't. When none
        // is, the filter falls away, as the buttons would otherwise tick nothing at all.
        const auto livree = [](const Source& s) { return s.facture || s.a_facturer(); };
        const bool livrees = std::ranges::any_of(sources_, livree);
        auto* rangee = new wxWrapSizer(wxHORIZONTAL, wxREMOVE_LEADING_SPACES);
        const auto bouton = [&](const std::string& libelle, const std::string& mois) {
            // Captures by value, since the button calls it long after this method has returned. An
            // empty month is a prefix of any date, which is how "Tout cocher" takes in all months.
            const auto lesquels = [=](const Source& s) { return s.jour.starts_with(mois) && (!livrees || livree(s)); };
            rangee->Add(new Button(parent, libelle, [this, lesquels] { cocher(lesquels); }), 0, wxRIGHT | wxBOTTOM,
                        FromDIP(ECART));
        };
        bouton("Tout cocher", "");
        // Months are kept as text such as "2026-03", cut from "2026-03-14"; in that form
        // descending text order is also latest first. A single month gets no button, as it would
        // do the same as "Tout cocher".
        std::set<std::string, std::greater<>> mois;
        for (const Source& s : sources_)
            if (!livrees || livree(s)) mois.insert(s.jour.substr(0, 7));
        if (mois.size() > 1)
            for (const std::string& un : mois)
                if (const auto jour = Date::lire(un + "-01")) bouton(libelle_mois(jour->annee, jour->mois), un);
        return rangee;
    }

    void remplir(std::size_t proposes) {
        std::vector<TbListCtrl::Ligne> lignes;
        std::vector<bool> cochees;
        for (const Source& s : sources_) {
            lignes.push_back({s.numero, fmt_date(s.jour), etat_de(s), articles_de(s)});
            // The size is read before the row is added, so it is the row's index: with proposes at
            // 2, rows 0 and 1 are ticked and row 2 isn't.
            cochees.push_back(cochees.size() < proposes);
        }
        liste_->remplir(std::move(lignes), std::move(cochees));
        liste_->set_selected_row(0);
        suivre();
    }
    // Sets or clears the tick of each row, so a button replaces the former choice and doesn't add
    // to it.
    void cocher(const std::function<bool(const Source&)>& lesquels) {
        for (int i = 0; i < std::ssize(sources_); ++i) liste_->cocher(i, lesquels(sources_[static_cast<std::size_t>(i)]));
        // Runs from the last row to the first, so the selection ends on the topmost ticked row:
        // with rows 2, 3 and 4 ticked, it stops on 2.
        for (int i = static_cast<int>(std::ssize(sources_)); i-- > 0;)  // they come into view
            if (liste_->est_cochee(i)) liste_->set_selected_row(i);
        suivre();
    }
    void suivre() {
        const auto n = choisis().numeros.size();
        nombre_->SetLabelText(n ? tr("{n} sélectionnée(s)", {{"n", n}}) : "");
        continuer_->Enable(n > 0);
    }

    const std::vector<Source> sources_;
    ListeACocher* liste_;
    CheckBox* entier_ = nullptr;
    StaticText* nombre_;
    Button* continuer_;
};

}  // namespace

std::optional<BonsChoisis> choisir_bons(wxWindow* parent, const DemandeBons& demande) {
    ChoixBons choix(parent, demande);
    return choix.ShowModal() == wxID_OK ? std::optional(choix.choisis()) : std::nullopt;
}

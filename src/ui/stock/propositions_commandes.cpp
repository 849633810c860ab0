/*
 * Builds a modal window that lists the articles to reorder, lets the user tick lines, correct
 * quantities and pick suppliers, then creates one purchase order per supplier. charger() hands
 * lire() to lecture_, and the rows it gathers come back to montrer(), which refills the list. From
 * then on propositions_ and the rows of liste_ share the same indexes, so the two must change
 * together. Handlers edit a proposal, redraw its row through cellules() and end in totaliser(),
 * which also decides whether orders can be created. creer() reads the proposals afresh before it
 * writes, and reloads the window afterwards.
 */
#include "ui/stock/propositions_commandes.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "services/documents/reapprovisionnement.h"
#include "services/droits/rbac.h"
#include "services/rapports/indicateurs_gestion.h"
#include "services/stock/depots.h"
#include "ui/documents/montants_affiches.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/ecrans.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/lecture.h"
#include "ui/outils/liste_a_cocher.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/searchable_combo_box.h"
#include "utils/langues.h"

#include <wx/wrapsizer.h>
#include <algorithm>
#include <set>

using namespace ui;
using reapprovisionnement::Fournisseur, reapprovisionnement::Proposition;

namespace {

constexpr const char* TITRE = "Proposition de commandes fournisseurs";
constexpr auto DROITE = Alignement::DROITE;

class PropositionsCommandes : public Dialog {
public:
    // charger() must stay near the end: it goes through montrer(), which writes to the list, the
    // summary, the totals and the create button, so these must exist by then. The tick callback
    // given to the list also reaches totaux_ and creer_, which are built later than the list
    // itself.
    PropositionsCommandes(wxWindow* parent, DatabaseWorker& db)
        : Dialog(parent, TITRE),
          db_(db),
          depots_(depots::proposes(db, "ACHAT")) {
        aide_ = "commande-fou";
        SetBackgroundColour(C::SURFACE);
        auto* corps = new Panel(this);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        resume_ = new StaticText(corps, "", bold(11));
        resume_->SetToolTip(
            "Articles dont le stock — commandes fournisseurs en cours comprises, commandes clients à servir déduites — est tombé "
            "au stock minimum ou dessous.");
        pile->Add(resume_, 0, wxEXPAND);
        auto* explication =
            new StaticText(corps,
                           "La quantité proposée remonte au stock maximum, arrondie au conditionnement d'achat ; elle "
                           "se corrige par un double-clic.",
                           font(10), C::TEXT2);
        pile->Add(explication, 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(ECART / 2));
        liste_ = new ListeACocher(corps, [this](int) { totaliser(); });
        // Called here while propositions_ is still empty, so the quantity column starts at its
        // narrow width; montrer() lays the columns out again once the proposals are known.
        disposer_colonnes();
        // Rows without a supplier are greyed because they cannot be ordered yet. The callback
        // looks the proposal up by row number, so the list must never hold more rows than
        // propositions_.
        liste_->set_couleurs([this](int i) { return proposition(i).fournisseur.id ? wxColour() : C::TEXT2; });
        liste_->SetMinSize(FromDIP(wxSize(-1, 150)));
        liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { changer_quantite(); });
        pile->Add(liste_, 1, wxEXPAND | wxTOP, FromDIP(ECART));

        auto* actes = new wxWrapSizer(wxHORIZONTAL, wxREMOVE_LEADING_SPACES);
        const auto acte = [&](const char* libelle, Action action) {
            actes->Add(new Button(corps, libelle, std::move(action)), 0, wxRIGHT | wxBOTTOM, FromDIP(ECART));
        };
        acte("Tout cocher", [this] { cocher_tout(true); });
        acte("Tout décocher", [this] { cocher_tout(false); });
        acte("Modifier la quantité...", [this] { changer_quantite(); });
        acte("Choisir le fournisseur...", [this] { choisir_fournisseur(); });
        auto* reception = new wxBoxSizer(wxHORIZONTAL);
        reception->Add(new StaticText(corps, "Dépôt de réception", font(10), C::TEXT2), 0, wxALIGN_CENTER_VERTICAL | wxRIGHT,
                       FromDIP(ECART));
        // The entries follow the order of depots_, so the selected position serves directly as an
        // index into depots_ in creer().
        Entrees entrees;
        for (const auto& d : depots_) entrees.push_back(d.libelle);
        depot_ = new Choice(corps, entrees);
        if (!entrees.empty()) depot_->SetSelection(0);
        reception->Add(depot_);
        actes->Add(reception);
        pile->Add(actes, 0, wxEXPAND | wxTOP, FromDIP(ECART));
        corps->SetSizer(pile);
        creer_ = new Button(this, "Créer les bons de commande", {.action = [this] { creer(); }, .habit = Habit::PRIMAIRE});
        totaux_ = new StaticText(this, "", bold(10));
        composer(new Entete(this, TITRE), corps, {new Button(this, "Fermer", {.id = wxID_CANCEL}), creer_}, totaux_);
        SetSize(FromDIP(wxSize(1180, 660)));
        CentreOnParent();
        charger();
        liste_->SetFocus();
    }

    // Meant to be read once ShowModal() has returned; it tells the caller whether at least one
    // creation went through while the window was open.
    bool a_cree() const { return a_cree_; }

private:
    // No bounds check: i must lie between 0 and nombre() - 1. Callers that start from the selected
    // row test for a negative value first.
    Proposition& proposition(int i) { return propositions_[static_cast<std::size_t>(i)]; }
    int nombre() const { return static_cast<int>(propositions_.size()); }

    // Without a supplier id, the reason held in motif takes the place of the name, in parentheses,
    // so the column explains why the line is blocked.
    static std::string nom(const Fournisseur& f) {
        if (!f.id) return "(" + f.motif + ")";
        return f.origine == Fournisseur::DERNIER_ACHAT ? tr("{nom} (dernier achat)", {{"nom", f.nom}}) : f.nom;
    }
    // The nine cells must keep the order of the columns in disposer_colonnes(). Where the
    // coefficient is not 1, the quantity is followed by its equivalent in purchase units: a
    // quantite of 24 with a quantite_achat() of 2 and a unite_achat of "CT" reads as 24 (2 CT).
    static TbListCtrl::Ligne cellules(const Proposition& p) {
        std::string quantite = affichage::quantite(p.quantite);
        if (p.coefficient != 1)
            quantite += " (" + affichage::quantite(p.quantite_achat()) + (p.unite_achat.empty() ? "" : " " + p.unite_achat) + ")";
        return {p.article_code + " — " + p.designation, nom(p.fournisseur),
                affichage::quantite(p.stock_reel),      affichage::quantite(p.commande),
                affichage::quantite(p.reserve),         affichage::quantite(p.stock_mini),
                affichage::quantite(p.stock_maxi),      quantite,
                affichage::montant(p.montant_ht())};
    }

    /// Names take what figures leave; the purchase unit is told where there is one.
    void disposer_colonnes() {
        // A single proposal with a coefficient other than 1 is enough to widen the quantity column
        // from 100 to 150, as its cell then holds two figures. The columns are set with no rows,
        // so this must come before the list is filled.
        const bool unites = std::ranges::any_of(propositions_, [](const Proposition& p) { return p.coefficient != 1; });
        liste_->populate({{"Article", 190},
                          {"Fournisseur", 150},
                          {"Stock", 60, DROITE},
                          {"En cmd.", 65, DROITE},
                          {"Réservé", 65, DROITE},
                          {"Mini", 55, DROITE},
                          {"Maxi", 55, DROITE},
                          {"À commander", unites ? 150 : 100, DROITE},
                          {"Montant HT", 100, DROITE}},
                         {});
        liste_->set_stretch_columns({0});
    }

    // What one reading brings back. propositions, lignes and cochees run in parallel: entry i of
    // each describes the same article.
    struct Lues {
        std::vector<Proposition> propositions;
        std::vector<TbListCtrl::Ligne> lignes;
        std::vector<bool> cochees;
        bool minimum_donne = true;
    };
    // Static, and given nothing but the database, so that the reading touches neither the widgets
    // nor the fields of the window; its result reaches them in montrer().
    static Lues lire(DatabaseWorker& db) {
        Lues lues{.propositions = reapprovisionnement::propositions(db), .lignes = {}, .cochees = {}};
        for (const Proposition& p : lues.propositions) {
            lues.lignes.push_back(cellules(p));
            // A line starts ticked only when its supplier is known, since demandes() would leave
            // it out otherwise.
            lues.cochees.push_back(p.fournisseur.id != 0);
        }
        // The second query runs only when no row came back. Its answer matters just for the text
        // of an empty list, and any row already settles it.
        lues.minimum_donne = !lues.lignes.empty() || indicateurs::minimum_donne(db);
        return lues;
    }
    void charger() {
        // Emptying goes first because montrer() writes its own summary and empty-list text; the
        // two "Lecture…" labels then replace them. In the opposite order the window would announce
        // that nothing is short while the reading is still under way.
        montrer({});
        resume_->SetLabelText(tr("Lecture…"));
        liste_->set_texte_vide(tr("Lecture…"));
        // A failed reading also ends in montrer(), with no proposals and the message, so the
        // window never keeps rows from an earlier reading beside an error.
        lecture_.demander(
            db_, lire, [this](Lues lues) { montrer(std::move(lues)); }, [this](const std::string& refus) { montrer({}, refus); });
    }
    // The order matters. Old rows go before propositions_ is replaced, the columns are sized from
    // the new proposals, and only then do the new rows arrive with their ticks. resumer() and
    // totaliser() come last, as they count what is now in place.
    void montrer(Lues lues, const std::string& refus = {}) {
        liste_->remplir({}, {});  // its rows are drawn from the proposals
        propositions_ = std::move(lues.propositions);
        disposer_colonnes();
        liste_->set_texte_vide(indicateurs::rien_ne_manque(lues.minimum_donne));
        liste_->remplir(std::move(lues.lignes), std::move(lues.cochees));
        // Selecting the first row gives the quantity and supplier buttons a line to act on
        // straight away.
        if (!propositions_.empty()) liste_->selectionner(0);
        resumer(refus);
        totaliser();
    }

    // Rebuilds the summary from propositions_. A refusal is shown only when there are no
    // proposals, since the count replaces the text otherwise; montrer() passes one only with an
    // empty reading.
    void resumer(const std::string& refus = {}) {
        std::string texte = refus;
        if (refus.empty() && propositions_.empty()) texte = tr("Aucun article n'est sous son stock minimum.");
        if (!propositions_.empty()) {
            texte = tr("{n} article(s) à recommander", {{"n", propositions_.size()}});
            // Counts the proposals whose supplier id equals 0, the value that stands for no
            // supplier throughout this window. The count falls as choisir_fournisseur() fills them
            // in.
            if (const auto n = std::ranges::count(propositions_, 0, [](const Proposition& p) { return p.fournisseur.id; }))
                texte += tr(" — {n} sans fournisseur : choisissez-le pour les commander", {{"n", n}});
            if (const auto n = std::ranges::count_if(propositions_, &Proposition::sans_maximum))
                texte += tr(" — {n} sans stock maximum : la proposition ne remonte qu'au minimum", {{"n", n}});
        }
        resume_->SetForegroundColour(refus.empty() ? C::TEXT : C::DANGER_TEXT);
        resume_->SetLabelText(texte);
        // Wrapping works on the text just set, so it has to follow SetLabelText(), and the new
        // height then calls for a fresh layout.
        resume_->Wrap(FromDIP(960));
        Layout();
    }

    /// Those that are ticked and can be ordered.
    std::vector<reapprovisionnement::Demande> demandes() {
        // A tick alone is not enough: the user can tick a row that has no supplier, and it is
        // dropped here. creer() counts such rows separately to mention them in its report.
        std::vector<reapprovisionnement::Demande> demandes;
        for (int i = 0; i < nombre(); ++i)
            if (const Proposition& p = proposition(i); liste_->est_cochee(i) && p.fournisseur.id)
                demandes.push_back({p.article_code, p.quantite, p.fournisseur.id});
        return demandes;
    }
    static std::size_t bons(const std::vector<reapprovisionnement::Demande>& demandes) {
        // One order is made for each distinct supplier, so the set gives the number of orders:
        // three requests for suppliers 7, 7 and 9 make 2.
        std::set<std::int64_t> fournisseurs;
        for (const auto& d : demandes) fournisseurs.insert(d.fournisseur_id);
        return fournisseurs.size();
    }
    // Called after any change of tick, quantity or supplier. The sum uses the same condition as
    // demandes(), so that the amount, the article count and the order count describe the same
    // lines.
    void totaliser() {
        const auto voulues = demandes();
        double total = 0;
        for (int i = 0; i < nombre(); ++i)
            if (const Proposition& p = proposition(i); liste_->est_cochee(i) && p.fournisseur.id) total += p.montant_ht();
        totaux_->SetLabelText(tr("{articles} article(s) coché(s) — {bons} bon(s) de commande — {total} HT",
                                 {{"articles", voulues.size()}, {"bons", bons(voulues)}, {"total", affichage::montant(total)}}));
        // Creation needs at least one line to order and a depot to receive it. creer() relies on
        // the second condition when it indexes depots_.
        creer_->Enable(!voulues.empty() && !depots_.empty());
        Layout();
    }
    void cocher_tout(bool cocher) {
        // Ticking everything still passes over lines without a supplier, and unticks them if they
        // were ticked; unticking applies to every row.
        for (int i = 0; i < nombre(); ++i) liste_->cocher(i, cocher && proposition(i).fournisseur.id);
        totaliser();
    }

    // Reached by button or double-click. An empty answer leaves the line as it was, while an
    // unreadable, zero or negative quantity is refused with a message.
    void changer_quantite() {
        const int i = liste_->get_selected_row();
        if (i < 0) return;
        Proposition& p = proposition(i);
        const std::string saisie =
            demander_texte(this, "Quantité", tr("Quantité à commander de « {article} » :", {{"article", p.designation}}),
                           {.actuel = affichage::quantite(p.quantite)});
        if (saisie.empty()) return;
        const auto quantite = lire_saisie(saisie);
        if (!quantite || *quantite <= 0) {
            messageBox("Saisissez une valeur positive.", "Quantité", wxOK | wxICON_WARNING, this);
            return;
        }
        // The figure is kept as typed, with no rounding to the packaging here. Redrawing through
        // cellules() recomputes the amount, and the tick stays as it is.
        p.quantite = *quantite;
        liste_->changer(i, cellules(p));
        totaliser();
    }

    // Assigns a supplier to the selected line and, if the user agrees, to the other lines that
    // have none. Lines that already have a supplier are left alone, apart from the selected one.
    void choisir_fournisseur() {
        const int choisie = liste_->get_selected_row();
        const auto dire = [this](const char* message, long icone) { messageBox(message, "Fournisseur", wxOK | icone, this); };
        if (choisie < 0) return dire("Sélectionnez d'abord un article dans la liste.", wxICON_INFORMATION);
        // Kept in a modifiable local because demander_fournisseur() may replace it with a fresh
        // list after a creation. The index it returns refers to that latest list, so the entry is
        // looked up only after the call.
        auto fournisseurs = reapprovisionnement::fournisseurs(db_);
        // An empty list is a dead end only for a user who may not create suppliers; the others can
        // add one from the question itself.
        if (fournisseurs.empty() && !peut_creer()) return dire("Aucun fournisseur actif n'est enregistré.", wxICON_WARNING);
        const int f = demander_fournisseur(proposition(choisie).designation, fournisseurs);
        if (f < 0) return;
        const auto& fournisseur = fournisseurs[static_cast<std::size_t>(f)];
        // The selected line goes in first so that resize(1) keeps it alone when the user declines.
        // With row 4 selected and rows 1 and 6 lacking a supplier, the vector is {4, 1, 6}, the
        // question speaks of 2 others, and a refusal leaves {4}.
        std::vector<int> lignes = {choisie};
        for (int i = 0; i < nombre(); ++i)
            if (i != choisie && !proposition(i).fournisseur.id) lignes.push_back(i);
        if (lignes.size() > 1 && messageBox(tr("Commander aussi chez « {nom} » les {n} autres articles sans fournisseur ?",
                                               {{"nom", fournisseur.libelle}, {"n", lignes.size() - 1}}),
                                            "Fournisseur", wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
            lignes.resize(1);
        for (const int i : lignes) {
            // The whole supplier is replaced, so the old motif disappears with it. The row is then
            // ticked, since it can now be ordered.
            proposition(i).fournisseur = {
                .id = fournisseur.valeur.entier(), .nom = fournisseur.libelle, .origine = Fournisseur::CHOISI};
            liste_->changer(i, cellules(proposition(i)));
            liste_->cocher(i, true);
        }
        // The summary is rebuilt too, because it states how many lines still lack a supplier.
        resumer();
        totaliser();
    }
    static bool peut_creer() { return rbac().can("fournisseurs", "CREATE"); }
    /// Its place among `fournisseurs`, where one who is created joins them.
    int demander_fournisseur(const std::string& article, std::vector<modeles::Choix>& fournisseurs) {
        Dialog question(this, "Fournisseur");
        question.SetBackgroundColour(C::SURFACE);
        auto* corps = new Panel(&question);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        auto* texte = new StaticText(corps, "", font(10));
        // The designation is set through SetLabelText(), which in wx shows an "&" as it stands
        // instead of reading it as a keyboard shortcut mark.
        texte->SetLabelText(tr("Fournisseur de « {article} » :", {{"article", article}}));
        texte->Wrap(FromDIP(420));
        auto* choix = new SearchableComboBox(corps, "Quelques lettres de son nom");
        // The names keep the order of fournisseurs, so the position chosen in the box is also the
        // index returned. It must run again whenever that list is replaced.
        const auto proposer = [&] {
            Entrees noms;
            for (const auto& f : fournisseurs) noms.push_back(f.libelle);
            choix->set_items(std::move(noms));
        };
        proposer();
        if (peut_creer())
            choix->offrir_creation([&](const std::string& nom) {
                // Opens the supplier form on top of this question, with the text typed in the box
                // already entered as raison_sociale.
                const IssueFiche issue =
                    (*ecrans::fiche("fournisseurs"))(&question, db_, {}, {.debut = {{"raison_sociale", nom}}});
                if (issue == IssueFiche::CREEE) {
                    fournisseurs = reapprovisionnement::fournisseurs(db_);
                    proposer();
                    // The new supplier can land anywhere in the list read again, so it is found by
                    // its key. If it is not there, nothing is selected and the user chooses by
                    // hand.
                    const auto cree = std::ranges::find(fournisseurs, issue.cle.entier(),
                                                        [](const modeles::Choix& f) { return f.valeur.entier(); });
                    if (cree != fournisseurs.end()) choix->choisir(static_cast<int>(cree - fournisseurs.begin()));
                }
                choix->champ()->SetFocus();
            });
        pile->Add(texte, 0, wxEXPAND | wxBOTTOM, FromDIP(ECART));
        pile->Add(choix, 0, wxEXPAND);
        corps->SetSizer(pile);
        corps->SetMinSize(FromDIP(wxSize(440, -1)));
        // The confirm button closes the question only once a supplier is chosen; until then it
        // calls demander() on the box, so wxID_OK comes with a valid index.
        question.composer(nullptr, corps,
                          {new Button(&question, "Annuler", {.id = wxID_CANCEL}),
                           new Button(&question, "Choisir",
                                      {.action = [&] { choix->choisie() >= 0 ? question.EndModal(wxID_OK) : choix->demander(); },
                                       .habit = Habit::PRIMAIRE})});
        choix->champ()->SetFocus();
        return question.ShowModal() == wxID_OK ? choix->choisie() : -1;
    }

    /// Those that no longer run short since the proposal was read: another station may have ordered them.
    std::vector<std::string> commandes_ailleurs(const std::vector<reapprovisionnement::Demande>& voulues) {
        // Reads the proposals again and looks for requested articles that are no longer among
        // them.
        std::set<std::string> a_commander;
        for (const Proposition& p : reapprovisionnement::propositions(db_)) a_commander.insert(p.article_code);
        constexpr std::size_t NOMMES = 10;
        std::vector<std::string> deja;
        for (const auto& d : voulues)
            if (!a_commander.contains(d.article_code) && deja.size() < NOMMES) deja.push_back("  • " + d.article_code);
        return deja;
    }

    // Confirms, checks that the needs still stand, creates the orders, reports on them and
    // reloads. The requests are taken once at the start, so the question, the check and the
    // creation all work on the same lines.
    void creer() {
        const auto voulues = demandes();
        if (voulues.empty()) return;
        std::size_t ecartes = 0;
        // Counts the ticked lines left out for want of a supplier, each true condition adding 1.
        // It has to be done now, as charger() later wipes the ticks.
        for (int i = 0; i < nombre(); ++i) ecartes += liste_->est_cochee(i) && !proposition(i).fournisseur.id;
        constexpr const char* QUESTION = "Proposition de commandes";
        if (messageBox(tr("Créer {bons} bon(s) de commande pour {articles} article(s) ?\n\nIls sont créés dans Bons de commande "
                          "fournisseur, où ils restent modifiables.",
                          {{"bons", bons(voulues)}, {"articles", voulues.size()}}),
                       QUESTION, wxYES_NO | wxICON_QUESTION, this) != wxYES)
            return;
        std::vector<reapprovisionnement::Commande> commandes;
        try {
            const wxBusyCursor sablier;
            // Checked after the confirmation, as close to the creation as possible. A single
            // article no longer short stops the whole batch: nothing is created and the list is
            // read again for the user to look over.
            if (const auto deja = commandes_ailleurs(voulues); !deja.empty()) {
                messageBox(tr("Ces articles viennent d'être commandés ou reçus :") + "\n" + joindre(deja, "\n") + "\n\n" +
                               tr("La proposition est remise à jour : vérifiez-la, puis créez les bons de commande."),
                           QUESTION, wxOK | wxICON_WARNING, this);
                return charger();
            }
            // max() turns wx's "no selection" value of -1 into the first depot. Index 0 exists
            // because totaliser() keeps the button disabled while depots_ is empty.
            commandes = reapprovisionnement::creer_commandes(
                db_, voulues, depots_[static_cast<std::size_t>(std::max(0, depot_->GetSelection()))].valeur.texte());
        } catch (const ErreurMetier& e) {
            // A business refusal is shown in its own words as a warning, any other exception
            // inside a general error message. Both return without reloading, so ticks, quantities
            // and suppliers survive for another try.
            messageBox(e.what(), QUESTION, wxOK | wxICON_WARNING, this);
            return;
        } catch (const std::exception& e) {
            messageBox(tr("Les bons de commande n'ont pas pu être créés :\n{exc}", {{"exc", e.what()}}), QUESTION,
                       wxOK | wxICON_ERROR, this);
            return;
        }
        // Set only after the creation has returned, and never reset: a later failure in the same
        // window does not undo orders already made.
        a_cree_ = true;
        constexpr std::size_t NOMMES = 15;
        std::string bilan;
        // The report details at most 15 orders and sums up the rest: 17 orders give 15 lines, then
        // a last one for 2 others.
        for (std::size_t i = 0; i < std::min(commandes.size(), NOMMES); ++i) {
            const auto& c = commandes[i];
            bilan += (i ? "\n" : "") +
                     tr("{numero} — {fournisseur} : {lignes} ligne(s), {total} HT", {{"numero", c.numero},
                                                                                     {"fournisseur", c.fournisseur},
                                                                                     {"lignes", c.lignes},
                                                                                     {"total", affichage::montant(c.total_ht)}});
        }
        if (commandes.size() > NOMMES) bilan += "\n" + tr("… et {n} autre(s)", {{"n", commandes.size() - NOMMES}});
        if (ecartes) bilan += "\n\n" + tr("{n} article(s) sans fournisseur n'ont pas été commandés.", {{"n", ecartes}});
        messageBox(bilan, "Bons de commande créés", wxOK | wxICON_INFORMATION, this);
        charger();
    }

    DatabaseWorker& db_;
    // Constant, so the positions shown in depot_ stay valid indexes for the life of the window.
    const std::vector<modeles::Choix> depots_;
    // Row i of liste_ shows entry i. Empty the list before replacing this vector, because the row
    // colours are worked out from it.
    std::vector<Proposition> propositions_;
    Lecture lecture_;
    // These raw pointers do not own anything: the widgets belong to their wx parents, which
    // destroy them with the window.
    ListeACocher* liste_;
    StaticText *resume_, *totaux_;
    Choice* depot_;
    Button* creer_;
    bool a_cree_ = false;
};

}  // namespace

// Blocks until the window is closed. The window lives on the stack, so the result is read from it
// before it goes.
bool proposer_commandes(wxWindow* parent, DatabaseWorker& db) {
    PropositionsCommandes fenetre(parent, db);
    fenetre.ShowModal();
    return fenetre.a_cree();
}

// Built during static initialisation, before any window exists, which is why the launcher captures
// nothing and receives the main window when it runs. A non-empty reason from motif_ferme() is
// thrown as an ErreurMetier, and the proposal window does not open.
static const commandes_fenetre::Lancement COMMANDE({
    .id = "proposition_commandes",
    .lancer =
        [](FenetrePrincipale& f) {
            if (auto motif = reapprovisionnement::motif_ferme(*f.db()); !motif.empty()) throw ErreurMetier(motif);
            return proposer_commandes(&f, *f.db());
        },
    .recharge = {"stock", "bc_fournisseur"},
});

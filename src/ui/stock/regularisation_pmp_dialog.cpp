/*
 * Builds a modal window that analyses the average cost (PMP) of stock lines, proposes a corrected
 * cost and applies the ticked corrections. analyser() fills lignes_ from the criteria, and
 * afficher() turns it into rows, so a line and its row share one index. Ticks, typed prices and a
 * change of price source alter the lines or their rows in place, then refresh the totals.
 * regulariser() sends the ticked prices to the service, reports what was done and runs the
 * analysis again.
 */
#include "ui/stock/regularisation_pmp_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "impression/tableur.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "services/stock/regularisation_pmp.h"
#include "ui/documents/montants_affiches.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/export_tableur.h"
#include "ui/outils/liste_a_cocher.h"
#include "ui/outils/question_choix.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/wrapsizer.h>
#include <algorithm>
#include <map>

using namespace ui;
using regularisation_pmp::Anomalie, regularisation_pmp::LigneStock, regularisation_pmp::Source;

namespace {

constexpr const char* TITRE = "Régulariser le PMP";
constexpr auto DROITE = Alignement::DROITE;
// In the same order as the entries of source_, because source() uses the selected position as an
// index. Change both together.
constexpr Source SOURCES[] = {Source::HABITUEL, Source::DERNIER, Source::FICHE};

using affichage::prix;

// Zero or less means that no price is known, so it is shown as an empty cell and not as a cost of
// nothing.
std::string prix_ou_tiret(double valeur) {
    return valeur > 0 ? prix(valeur) : cellule::VIDE;
}
std::string anomalies(const LigneStock& l) {
    std::vector<std::string> libelles;
    for (const Anomalie a : l.anomalies) libelles.push_back(tr(libelle(a)));
    return libelles.empty() ? cellule::VIDE : joindre(libelles, ", ");
}
// Decides whether the proposal columns are filled. A healthy line shows no proposed cost until the
// user types one, and a line that cannot be corrected never does.
bool propose(const LigneStock& l) {
    return l.corrigible() && (l.cout_anormal() || l.a(Anomalie::VALEUR) || l.saisi);
}

// The eleven cells must follow the order of the columns set in the constructor. The row is a
// snapshot, so it has to be rebuilt whenever the proposed price or the saisi flag changes.
TbListCtrl::Ligne cellules(const LigneStock& l) {
    const auto ecart = l.ecart_pct();
    std::string habituel = prix_ou_tiret(l.prix.habituel);
    // With no usual price, the one from the article record stands in, in parentheses to tell it
    // apart: 0 and 12.5 give 12.5 in parentheses.
    if (l.prix.habituel <= 0 && l.prix.fiche > 0) habituel = "(" + prix(l.prix.fiche) + ")";
    // The proposed cost has four forms, tested in this order: blank when nothing is proposed, a
    // pencil mark before a typed price, "?" when the cost is abnormal but no source gives a price,
    // and the plain price otherwise. The typed case precedes "?" so that a price entered by hand
    // shows even without a source.
    return {anomalies(l),
            l.article_code + " — " + l.designation + (l.article_actif ? "" : tr(" (inactif)")),
            l.depot_libelle + (l.emplacement_code.empty() ? "" : " / " + l.emplacement_code),
            affichage::quantite(l.quantite),
            prix(l.pmp),
            habituel,
            prix_ou_tiret(l.prix.dernier),
            ecart ? (*ecart >= 0 ? "+" : "") + affichage::montant(*ecart) + " %" : "",
            !propose(l)                     ? ""
            : l.saisi                       ? "✎ " + prix(l.pmp_propose)
            : l.cout_anormal() && !l.source ? "?"
                                            : prix(l.pmp_propose),
            affichage::montant(l.valeur_stock),
            propose(l) ? affichage::montant(l.valeur_proposee()) : ""};
}

class RegularisationPmp : public Dialog {
public:
    // The depots are read through sans_echec() with an empty list as the fallback; with no depots
    // the window still offers "Tous les dépôts". Nothing is analysed on opening: the user sets the
    // criteria first.
    RegularisationPmp(wxWindow* parent, DatabaseWorker& db)
        : Dialog(parent, TITRE),
          db_(db),
          depots_(sans_echec("ui.stock.regularisation_pmp", std::vector<modeles::Choix>(),
                             [&] { return filtrer_depots(db, modeles::choix_parmi(db, DEPOTS, "est_actif = 1")); })) {
        aide_ = "facture-achat";
        SetBackgroundColour(C::SURFACE);
        auto* corps = new Panel(this);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(criteres(corps), 0, wxEXPAND);
        resume_ = new StaticText(corps, "Choisissez les critères puis cliquez sur « Analyser ».", bold(10));
        pile->Add(resume_, 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(ECART));

        // Ticks go through suivre_coche(), which may take one back, and not straight to the
        // totals.
        liste_ = new ListeACocher(corps, [this](int i) { suivre_coche(i); });
        liste_->populate({{"Anomalie", 120},
                          {"Article", 150},
                          {"Dépôt", 90},
                          {"Stock", 65, DROITE},
                          {"PMP actuel", 90, DROITE},
                          {"Prix habituel", 95, DROITE},
                          {"Dernier achat", 100, DROITE},
                          {"Écart", 70, DROITE},
                          {"PMP proposé", 100, DROITE},
                          {"Valeur actuelle", 110, DROITE},
                          {"Nouvelle valeur", 115, DROITE}},
                         {});
        liste_->set_stretch_columns({0, 1, 2});
        // Grey comes first, so a line that cannot be corrected stays grey whatever its gravity.
        // The callback reads lignes_ by row number, so the list must be emptied before the vector
        // is.
        liste_->set_couleurs([this](int i) {
            const LigneStock& l = ligne(i);
            return !l.corrigible() ? C::TEXT2 : l.gravite() == 3 ? C::DANGER_TEXT : l.gravite() == 2 ? C::WARNING_TEXT : C::TEXT;
        });
        liste_->SetMinSize(FromDIP(wxSize(-1, 110)));
        liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { saisir(); });
        // Skip() lets the selection event carry on to other handlers once the detail line is up to
        // date.
        liste_->Bind(wxEVT_LIST_ITEM_SELECTED, [this](wxListEvent& e) {
            detailler();
            e.Skip();
        });
        pile->Add(liste_, 1, wxEXPAND);
        detail_ = new StaticText(corps, "", font(9.5), C::TEXT2, wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
        pile->Add(detail_, 0, wxEXPAND | wxTOP | wxBOTTOM, FromDIP(ECART / 2));

        auto* actes = new wxBoxSizer(wxHORIZONTAL);
        // Each button is also kept in actes_, so that afficher() can enable or disable them as a
        // group depending on whether there are lines.
        const auto acte = [&](const char* libelle, Action action) {
            actes_.push_back(new Button(corps, libelle, std::move(action)));
            actes->Add(actes_.back(), 0, wxRIGHT, FromDIP(ECART));
        };
        acte("Tout cocher", [this] { cocher_tout(true); });
        acte("Tout décocher", [this] { cocher_tout(false); });
        acte("Saisir le PMP...", [this] { saisir(); });
        // Users without the export right do not get the button at all, which leaves actes_ one
        // shorter.
        if (peut_exporter()) acte("Exporter (Excel)...", [this] { exporter(); });
        pile->Add(actes);
        corps->SetSizer(pile);

        totaux_ = new StaticText(this, "", bold(10));
        regulariser_ =
            new Button(this, "Régulariser la sélection", {.action = [this] { regulariser(); }, .habit = Habit::PRIMAIRE});
        composer(new Entete(this, TITRE,
                            tr("Chaque correction est tracée dans le journal de stock comme un inventaire, sans toucher aux "
                               "quantités.")),
                 corps, {new Button(this, "Fermer", {.id = wxID_CANCEL}), regulariser_}, totaux_);
        SetSize(FromDIP(wxSize(1240, 700)));
        CentreOnParent();
        // Called with no lines yet, to put the window in its empty state: action buttons and
        // correction button disabled, totals and detail blank. It needs those widgets, so it comes
        // after they are built.
        afficher();
        analyser_->SetFocus();
    }

    bool a_corrige() const { return a_corrige_; }

private:
    // No bounds check: i must be a row of the current analysis. Callers either loop up to
    // nombre(), take the row from the list, or test the selection for a negative value.
    LigneStock& ligne(int i) { return lignes_[static_cast<std::size_t>(i)]; }
    int nombre() const { return static_cast<int>(lignes_.size()); }
    void dire(std::string_view message, const char* titre, long icone) { messageBox(message, titre, wxOK | icone, this); }

    // Creates the criteria fields as well as their layout, so it must run before anything reads
    // them. The caller adds the returned sizer to the panel.
    wxSizer* criteres(wxWindow* corps) {
        auto* rangee = new wxWrapSizer(wxHORIZONTAL, wxREMOVE_LEADING_SPACES);
        // A criterion stays with its label.
        const auto poser = [&](const char* libelle, wxWindow* champ, const char* apres = "") {
            auto* ensemble = new wxBoxSizer(wxHORIZONTAL);
            // Tests the first character, so an empty string adds no label. The check box uses
            // this, as it carries its own text.
            if (*libelle)
                ensemble->Add(new StaticText(corps, libelle, font(10), C::TEXT2), 0, wxALIGN_CENTER_VERTICAL | wxRIGHT,
                              FromDIP(6));
            ensemble->Add(champ, 0, wxALIGN_CENTER_VERTICAL);
            if (*apres)
                ensemble->Add(new StaticText(corps, apres, font(10), C::TEXT2), 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(4));
            rangee->Add(ensemble, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT | wxBOTTOM, FromDIP(12));
        };
        // The first entry stands for all depots, which shifts the others by one from depots_;
        // analyser() takes the shift off again.
        Entrees depots = {"Tous les dépôts"};
        for (const auto& d : depots_) depots.push_back(d.libelle);
        depot_ = new Choice(corps, depots);
        depot_->SetSelection(0);
        poser("Dépôt", depot_);
        // The ranges stop at 99 here and start at 101 for the upper threshold, so the two can
        // neither meet nor cross, and 100 % of the usual price always lies between them.
        bas_ = new SpinCtrl(corps, 1, 99, 50);
        bas_->SetToolTip("Signale un PMP inférieur à ce pourcentage du prix d'achat habituel.");
        poser("PMP bas sous", bas_, "%");
        haut_ = new SpinCtrl(corps, 101, 1000, 200);
        haut_->SetToolTip("Signale un PMP supérieur à ce pourcentage du prix d'achat habituel.");
        poser("élevé au-delà de", haut_, "%");
        source_ = new Choice(corps, {"Prix d'achat habituel", "Dernier prix d'achat", "Prix d'achat de la fiche"});
        source_->SetSelection(0);
        // Only the source acts at once, on the lines already there. The thresholds, the depot and
        // the healthy-line option wait for the next analysis.
        source_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { changer_source(); });
        poser("Proposer", source_);
        saines_ = new CheckBox(corps, "Lignes saines aussi");
        saines_->SetToolTip("Montre aussi les articles sans anomalie, pour en corriger le PMP à la main.");
        poser("", saines_);
        analyser_ = new Button(corps, "Analyser", [this] { analyser(); });
        rangee->Add(analyser_, 0, wxALIGN_CENTER_VERTICAL | wxBOTTOM, FromDIP(12));
        return rangee;
    }
    // max() maps wx's -1 for "no selection" to the first source.
    Source source() const { return SOURCES[std::max(0, source_->GetSelection())]; }

    // Replaces the lines with a new analysis, dropping ticks and typed prices along the way.
    // Whether it succeeds or fails, the display and the summary are refreshed.
    void analyser() {
        liste_->remplir({}, {});  // its rows are drawn from the analysis
        // Cleared before the call, so that a failure leaves an empty window and not the lines of
        // earlier criteria.
        lignes_.clear();
        std::string refus;
        try {
            const wxBusyCursor sablier;
            const int depot = depot_->GetSelection();
            // The percentages become ratios: 50 and 200 are passed as 0.5 and 2.0. Depot position
            // 3 means depots_[2], while position 0, or no selection, sends an empty code for all
            // depots.
            lignes_ = regularisation_pmp::analyser(
                db_, {.seuil_bas = bas_->GetValue() / 100.0,
                      .seuil_haut = haut_->GetValue() / 100.0,
                      .source = source(),
                      .depot_code = depot > 0 ? depots_[static_cast<std::size_t>(depot - 1)].valeur.texte() : "",
                      .saines = saines_->GetValue()});
        } catch (const ErreurMetier& e) {
            refus = e.what();
        } catch (const std::exception& e) {
            refus = tr("L'analyse a échoué : {exc}", {{"exc", e.what()}});
        }
        afficher();
        resumer(refus);
        if (!lignes_.empty()) {
            liste_->selectionner(0);
            liste_->SetFocus();
        }
    }
    // Rebuilds every row from lignes_, with the ticks suggested by proposee(). The totals are
    // worked out from the ticks in the list, so they must follow remplir().
    void afficher() {
        std::vector<TbListCtrl::Ligne> lignes;
        std::vector<bool> cochees;
        for (const LigneStock& l : lignes_) {
            lignes.push_back(cellules(l));
            cochees.push_back(l.proposee());
        }
        liste_->remplir(std::move(lignes), std::move(cochees));
        for (Button* bouton : actes_) bouton->Enable(!lignes_.empty());
        totaliser();
        detailler();
    }
    // Two different counts: a_examiner counts a line once however many anomalies it has, while
    // comptes counts each anomaly. Three lines, one of them with two anomalies, give 3 lines to
    // examine and parts that add up to 4.
    void resumer(const std::string& refus) {
        std::map<Anomalie, std::size_t> comptes;
        std::size_t a_examiner = 0;
        for (const LigneStock& l : lignes_) {
            a_examiner += !l.anomalies.empty();
            for (const Anomalie a : l.anomalies) ++comptes[a];
        }
        std::string texte = refus;
        if (refus.empty() && !a_examiner) {
            texte = tr("Aucune anomalie : les coûts moyens du stock sont cohérents.");
        } else if (refus.empty()) {
            std::vector<std::string> parties;
            for (const auto& [anomalie, n] : comptes) parties.push_back(tr_valeur(tr(libelle(anomalie)), std::to_string(n)));
            texte = tr("{n} ligne(s) à examiner — ", {{"n", a_examiner}}) + joindre(parties, " · ");
            // Negative stock gets an extra sentence that sends the user to the right operation, as
            // this window does not correct it.
            if (comptes.contains(Anomalie::STOCK_NEGATIF))
                texte +=
                    "\n" +
                    tr("Un stock négatif ne se régularise pas ici : faites une saisie d'inventaire du dépôt, ou une entrée de "
                       "stock pour un article suivi par lots.");
        }
        // A refusal is tested first: it leaves no lines, so the count alone would show it in the
        // colour of success.
        resume_->SetForegroundColour(!refus.empty() ? C::DANGER_TEXT : a_examiner ? C::TEXT : C::SUCCESS_TEXT);
        resume_->SetLabelText(texte);
        // Wraps to the current width of the list, so the text must already be set; the layout then
        // makes room for the extra lines.
        resume_->Wrap(liste_->GetSize().x);
        Layout();
    }

    // Describes the selected line under the list. It is called on selection and also after a
    // change of price or source, because the selection does not move then and no event would
    // refresh it.
    void detailler() {
        const int i = liste_->get_selected_row();
        if (i < 0) return detail_->SetLabelText("");
        const LigneStock& l = ligne(i);
        std::vector<std::string> parties;
        parties.push_back(l.prix.achats ? tr("{n} dernier(s) achat(s) : prix habituel {h}, dernier {d} le {date}",
                                             {{"n", l.prix.achats},
                                              {"h", prix(l.prix.habituel)},
                                              {"d", prix(l.prix.dernier)},
                                              {"date", fmt_date(l.prix.date_dernier)}})
                                        : tr("Aucun achat au journal de stock"));
        parties.push_back(tr("prix d'achat de la fiche {p}", {{"p", prix(l.prix.fiche)}}));
        // The source is named only while the proposal comes from it; a typed price no longer does.
        if (l.source && !l.saisi) parties.push_back(tr("proposition : {s}", {{"s", tr(libelle(*l.source))}}));
        if (l.a(Anomalie::VALEUR))
            parties.push_back(tr("valeur enregistrée {v}, quantité × PMP = {c}",
                                 {{"v", affichage::montant(l.valeur_stock)}, {"c", affichage::montant(l.valeur_calculee())}}));
        if (auto motif = l.motif(); !motif.empty()) parties.push_back(std::move(motif));
        detail_->SetLabelText(tr_valeur(l.article_code + " — " + l.designation, joindre(parties, " ; ")));
    }

    struct Totaux {
        int lignes = 0;
        double avant = 0, apres = 0;
    };
    // Shared by the footer and by the question in regulariser(), so both quote the same figures.
    // It reads the ticks from the list and the values from the lines.
    Totaux totaux() {
        Totaux t;
        for (int i = 0; i < nombre(); ++i)
            if (liste_->est_cochee(i)) {
                ++t.lignes;
                t.avant += ligne(i).valeur_stock;
                t.apres += ligne(i).valeur_proposee();
            }
        return t;
    }
    void totaliser() {
        const Totaux t = totaux();
        // The difference is rounded before its sign is tested. From zero up a "+" is added: 1000
        // to 1250 shows +250, while 1000 to 940 gives -60 with nothing put in front.
        const double ecart = arrondi(t.apres - t.avant);
        totaux_->SetLabelText(t.lignes ? tr("{n} ligne(s) cochée(s) — valeur {avant} → {apres} ({ecart})",
                                            {{"n", t.lignes},
                                             {"avant", affichage::montant(t.avant)},
                                             {"apres", affichage::montant(t.apres)},
                                             {"ecart", (ecart >= 0 ? "+" : "") + affichage::montant(ecart)}})
                                       : "");
        regulariser_->Enable(t.lignes > 0);
        Layout();
    }

    void suivre_coche(int i) {
        LigneStock& l = ligne(i);
        // The tick is taken back and the reason shown. The row was unticked before, so the totals
        // still stand and need no refresh.
        if (liste_->est_cochee(i) && !l.corrigible()) {
            liste_->cocher(i, false);
            return dire(l.motif(), TITRE, wxICON_INFORMATION);
        }
        // An abnormal cost with no source has no price to write. The tick is withdrawn, the row
        // selected because saisir() works on the selection, and a price asked for. saisir() ticks
        // the row again on a valid entry; if the user cancels, it stays unticked.
        if (liste_->est_cochee(i) && !l.saisi && l.cout_anormal() && !l.source) {
            liste_->cocher(i, false);
            liste_->set_selected_row(i);
            return saisir();
        }
        totaliser();
    }
    // Passes over the lines for which suivre_coche() would refuse or ask for a price, so that a
    // bulk tick opens no series of dialogs. Healthy lines are ticked as well if they have a price,
    // which goes further than the suggestion from proposee().
    void cocher_tout(bool cocher) {
        for (int i = 0; i < nombre(); ++i) {
            const LigneStock& l = ligne(i);
            // A price of zero counts only if it was typed; otherwise zero means that nothing could
            // be proposed.
            liste_->cocher(i, cocher && l.corrigible() && (l.pmp_propose > 0 || l.saisi));
        }
        totaliser();
    }
    // Has each line work out its proposal from the new source without reading the stock again.
    // Ticks are left alone, but the new values change the totals and the detail.
    void changer_source() {
        for (int i = 0; i < nombre(); ++i) {
            ligne(i).proposer(source());
            liste_->changer(i, cellules(ligne(i)));
        }
        totaliser();
        detailler();
    }

    void saisir() {
        constexpr const char* SAISIE = "Saisir le PMP";
        const int i = liste_->get_selected_row();
        if (i < 0) return dire("Sélectionnez d'abord une ligne dans la liste.", SAISIE, wxICON_INFORMATION);
        LigneStock& l = ligne(i);
        // Repeats the test made for ticks, because this can be reached by double-click or button
        // on an unticked line.
        if (!l.corrigible()) return dire(l.motif(), SAISIE, wxICON_INFORMATION);
        // The field opens on the current proposal or, failing that, on the reference price of the
        // line, so that the user corrects a figure and does not start from nothing.
        const double propose = l.pmp_propose > 0 ? l.pmp_propose : l.prix.reference();
        const std::string saisie = demander_texte(this, SAISIE,
                                                  tr("PMP de « {article} » au dépôt {depot}.\n\nPMP actuel : {pmp}\nPrix d'achat "
                                                     "habituel : {h}\nDernier prix d'achat : "
                                                     "{d}\nPrix d'achat de la fiche : {f}",
                                                     {{"article", l.designation},
                                                      {"depot", l.depot_libelle},
                                                      {"pmp", prix(l.pmp)},
                                                      {"h", prix_ou_tiret(l.prix.habituel)},
                                                      {"d", prix_ou_tiret(l.prix.dernier)},
                                                      {"f", prix(l.prix.fiche)}}),
                                                  {.actuel = prix(propose)});
        if (saisie.empty()) return;
        const auto valeur = affichage::lire_montant(saisie);
        // Zero is accepted here as a deliberate cost; only unreadable or negative entries are
        // refused.
        if (!valeur || *valeur < 0) return dire("Saisissez un prix positif ou nul.", SAISIE, wxICON_WARNING);
        // Kept to four decimals, so 12.34567 becomes 12.3457.
        l.pmp_propose = arrondi(*valeur, 4);
        // Marks the price as the user's own, which lets a typed zero through in cocher_tout(). It
        // must be set before the row is ticked: should that tick be reported to suivre_coche(), an
        // unset flag could ask for the price again.
        l.saisi = true;
        liste_->changer(i, cellules(l));
        liste_->cocher(i, true);
        totaliser();
        detailler();
    }

    // Writes all the analysed lines, ticked or not. The cells of each row must keep the order of
    // the fifteen columns declared here.
    void exporter() {
        exporter_tableur(this, "analyse_pmp", [this](const std::filesystem::path& chemin) {
            constexpr auto QUANTITE = Donnee::QUANTITE, MONTANT = Donnee::MONTANT;
            Tableur tableur({{"Anomalie"},
                             {"Article"},
                             {"Désignation"},
                             {"Dépôt"},
                             {"quantite", "Stock", QUANTITE},
                             {"pmp", "PMP actuel", QUANTITE},
                             {"habituel", "Prix habituel", QUANTITE},
                             {"achats", "Nb achats", Donnee::ENTIER},
                             {"dernier", "Dernier achat", QUANTITE},
                             {"date_dernier", "Date dernier achat", Donnee::DATE},
                             {"fiche", "Prix fiche", QUANTITE},
                             {"ecart", "Écart %", QUANTITE},
                             {"propose", "PMP proposé", QUANTITE},
                             {"valeur", "Valeur actuelle", MONTANT},
                             {"valeur_proposee", "Nouvelle valeur", MONTANT}},
                            tr("Analyse PMP"));
            for (const LigneStock& l : lignes_) {
                const auto ecart = l.ecart_pct();
                // Leaves the cell empty for a line that cannot be corrected, so that a zero is not
                // taken for a proposal. Unlike the screen, a healthy line that can be corrected
                // does get its figures here.
                const auto si_corrigible = [&](double x) { return l.corrigible() ? Value(x) : Value(); };
                tableur.ligne({anomalies(l), l.article_code, l.designation, l.depot_libelle, l.quantite, l.pmp, l.prix.habituel,
                               l.prix.achats, l.prix.dernier, l.prix.date_dernier, l.prix.fiche, ecart ? Value(*ecart) : Value(),
                               si_corrigible(l.pmp_propose), l.valeur_stock, si_corrigible(l.valeur_proposee())});
            }
            tableur.enregistrer(chemin);
            // Hands the number of rows written back to exporter_tableur().
            return std::ssize(lignes_);
        });
    }

    // Asks for confirmation with "No" as the default, sends the corrections, reports and analyses
    // again.
    void regulariser() {
        const Totaux t = totaux();
        if (!t.lignes) return;
        if (messageBox(
                tr("Régulariser {n} ligne(s) de stock ?\n\nValeur du stock concernée : {avant} → {apres}.\n\nLes quantités ne "
                   "changent pas. Chaque PMP corrigé est tracé dans le journal de stock comme un inventaire (motif "
                   "« Régularisation du PMP »), avec l'ancien et le nouveau coût.",
                   {{"n", t.lignes}, {"avant", affichage::montant(t.avant)}, {"apres", affichage::montant(t.apres)}}),
                TITRE, wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
            return;
        // Each correction pairs the stock line's identifier with its new cost. Quantities are not
        // part of it, in keeping with what the question promises.
        std::vector<regularisation_pmp::Correction> corrections;
        for (int i = 0; i < nombre(); ++i)
            if (liste_->est_cochee(i)) corrections.push_back({ligne(i).stock_id, ligne(i).pmp_propose});
        regularisation_pmp::Bilan bilan;
        try {
            const wxBusyCursor sablier;
            bilan = regularisation_pmp::regulariser(db_, corrections);
        } catch (const ErreurMetier& e) {
            // On failure the method returns before the new analysis, so ticks and typed prices are
            // kept for another try.
            return dire(e.what(), TITRE, wxICON_WARNING);
        } catch (const std::exception& e) {
            return dire(tr("La régularisation a échoué :\n{exc}", {{"exc", e.what()}}), TITRE, wxICON_ERROR);
        }
        // Set as soon as the service returns without an exception, even if its report says that
        // lines were ignored.
        a_corrige_ = true;
        std::vector<std::string> parties;
        // The report is made of up to three parts, each present only if it has something to say:
        // costs corrected with their session number, values recalculated, and lines not handled
        // with the reason for each.
        if (bilan.pmp)
            parties.push_back(
                tr("{n} PMP corrigé(s) — séance {numero}, visible dans le livre d'inventaire et le journal de stock.",
                   {{"n", bilan.pmp}, {"numero", bilan.numero}}));
        if (bilan.valeurs) parties.push_back(tr("{n} valeur(s) de stock recalculée(s).", {{"n", bilan.valeurs}}));
        if (!bilan.ignorees.empty()) {
            std::string liste = tr("Non traitées :");
            for (const auto& [article, motif] : bilan.ignorees) liste += "\n  • " + tr_valeur(article, motif);
            parties.push_back(std::move(liste));
        }
        dire(joindre(parties, "\n\n"), "Régularisation terminée", wxICON_INFORMATION);
        // The costs on screen are now out of date, so the lines are read again with the criteria
        // currently set.
        analyser();
    }

    DatabaseWorker& db_;
    // Fixed for the life of the window, which keeps the positions in depot_ in step with it, one
    // place apart.
    const std::vector<modeles::Choix> depots_;
    // Entry i is row i of the list. It holds the typed prices as well, which are lost when an
    // analysis replaces it.
    std::vector<LigneStock> lignes_;
    // The widgets below are owned by their wx parents; these pointers only give access to them
    // while the window lives.
    Choice *depot_, *source_;
    SpinCtrl *bas_, *haut_;
    CheckBox* saines_;
    Button *analyser_, *regulariser_;
    StaticText *resume_, *detail_, *totaux_;
    ListeACocher* liste_;
    std::vector<Button*> actes_;
    bool a_corrige_ = false;
};

}  // namespace

// Blocks until the window closes, then tells the caller whether a correction went through, which
// is read before the stack object is destroyed.
bool regulariser_pmp(wxWindow* parent, DatabaseWorker& db) {
    RegularisationPmp fenetre(parent, db);
    fenetre.ShowModal();
    return fenetre.a_corrige();
}

// Created during static initialisation, so the launcher captures nothing and takes the main window
// and its database at the time it is run. Its result is that of regulariser_pmp().
static const commandes_fenetre::Lancement COMMANDE({
    .id = "regulariser_pmp",
    .lancer = [](FenetrePrincipale& f) { return regulariser_pmp(&f, *f.db()); },
    .recharge = {"stock", "mouvements", "journal_stock", "inventaire"},
});

// Fills the journal from invoices, payments, expenses and payslips: over a period, first as a rehearsal. Beside it, the accounts
// that generated entries take where nothing closer is named.

#include "ui/compta/generation_dialog.h"

#include "services/compta/comptabilisation.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/patienter.h"
#include "ui/outils/refus.h"
#include "ui/outils/searchable_combo_box.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <array>

namespace {

using namespace comptabilisation;

// A row describes one kind of piece that can be posted. Its position counts as well: the check box
// made from row i sits at coches_[i], and lancer reads it back by that same index.
struct Source {
    Genre genre;
    const char *libelle, *piece;  // of its box, and of one of its pieces
};
// The report and the progress text look a row up by its genre and count on finding it, so a Genre
// that reaches them needs its row here. The size 4 is repeated in coches_, and the two have to
// change together.
const std::array<Source, 4> SOURCES = {{
    {Genre::DOCUMENT, "Factures, avoirs et retours", a_traduire("Pièce¦document")},
    {Genre::REGLEMENT, "Règlements", a_traduire("Règlement")},
    {Genre::DEPENSE, "Dépenses", a_traduire("Dépense")},
    {Genre::BULLETIN, "Bulletins de paie", a_traduire("Bulletin")},
}};

// Appends one titled section of remarks to the report. An empty list adds nothing, not even its
// title, so compte_rendu can call this for each section without testing first. `toutes` is the
// total to announce, passed apart from the list that gets printed.
void lister(std::string& rapport, const std::string& titre, const std::vector<Remarque>& remarques, std::size_t toutes) {
    constexpr std::size_t MONTREES = 200;
    if (remarques.empty()) return;
    rapport += "\n" + titre + "\n";
    for (std::size_t i = 0; i < std::min(remarques.size(), MONTREES); ++i) {
        const auto& r = remarques[i];
        const auto source = std::ranges::find(SOURCES, r.genre, &Source::genre);
        rapport += "  " + tr_valeur(tr(source->piece) + " " + r.numero, r.texte) + "\n";
    }
    // With 350 in `toutes`, 200 lines are printed and this one announces 150 others; at exactly
    // 200 it does not appear.
    if (toutes > MONTREES) rapport += tr("  … et {n} autres", {{"n", toutes - MONTREES}}) + "\n";
}

// Turns the result of a run into the text of the report box. A rehearsal and a real run fill the
// same counters, so only the wording of the first lines differs: what would be done, or what was
// done.
std::string compte_rendu(const Bilan& b) {
    std::string r;
    if (b.simulation)
        r = tr("ANALYSE — rien n'a été écrit.") + "\n\n" + tr("À créer : {n}", {{"n", b.creees}}) + "\n" +
            tr("À mettre à jour (pièce modifiée) : {n}", {{"n", b.mises_a_jour}}) + "\n" +
            tr("À retirer (pièce annulée ou supprimée) : {n}", {{"n", b.retirees}}) + "\n";
    else
        r = tr("Écritures créées : {n}", {{"n", b.creees}}) + "\n" +
            tr("Écritures mises à jour (pièce modifiée) : {n}", {{"n", b.mises_a_jour}}) + "\n" +
            tr("Écritures retirées (pièce annulée ou supprimée) : {n}", {{"n", b.retirees}}) + "\n";
    r += tr("Déjà à jour : {n}", {{"n", b.a_jour}}) + "\n" +
         tr("Sans écriture (montant nul, paiement à crédit) : {n}", {{"n", b.sans_objet}}) + "\n";
    // Comes right under the counters, so that they are read as covering only the pieces seen
    // before the stop.
    if (b.interrompu) r += "\n" + tr("INTERROMPU : le reste de la période n'a pas été vu.") + "\n";
    lister(r, tr("CE QUI A CHANGÉ ({n}) :", {{"n", b.changees.size()}}), b.changees, b.changees.size());
    // laissees holds two groups end to end: first the a_valider invoices and credit notes, then
    // the till tickets. With a_valider at 3 and five remarks, entries 0 to 2 go to the first
    // section and 3 to 4 to the second. Whoever fills the list has to keep that order, and
    // a_valider can't exceed its size.
    const auto premier_ticket = b.laissees.begin() + b.a_valider;
    lister(r, tr("Factures et avoirs sans écriture, faute d'être validés : {n}", {{"n", b.a_valider}}),
           {b.laissees.begin(), premier_ticket}, static_cast<std::size_t>(b.a_valider));
    lister(r, tr("Tickets de caisse sans écriture, faute de facture : {n}", {{"n", b.tickets}}),
           {premier_ticket, b.laissees.end()}, static_cast<std::size_t>(b.tickets));
    // An amount and not a count. The test is for non-zero rather than positive, so a net outflow
    // is reported too.
    if (b.sans_piece != 0)
        r += "\n" +
             tr("Argent des caisses sans écriture, saisi à la main ou constaté aux comptages : {montant}",
                {{"montant", affichage::argent(b.sans_piece)}}) +
             "\n" +
             tr("  Une dépense payée ainsi entre dans les livres par « Dépenses » : corrigez d'abord sa sortie dans la caisse.") +
             "\n";
    lister(r, tr("NON COMPTABILISÉES ({n}) :", {{"n", b.refusees.size()}}), b.refusees, b.refusees.size());
    lister(r, tr("À VÉRIFIER ({n}) :", {{"n", b.avertissements.size()}}), b.avertissements, b.avertissements.size());
    return r;
}

// Lets the user choose one account for each entry of Comptes::ROLES. Boxes, roles and account
// numbers are tied together by position alone: box i belongs to role i, and a choice in a box is
// an index into numeros_.
class ComptesDefautDialog : public ui::Dialog {
public:
    ComptesDefautDialog(wxWindow* parent, DatabaseWorker& db) : Dialog(parent, "Comptes par défaut"), db_(db) {
        const auto comptes = comptes_defaut::saisissables(db);
        const auto actuels = comptes_defaut::lire(db);
        ui::Entrees entrees;
        // numeros_ and entrees grow together, so the position chosen in a box leads straight back
        // to the bare account number, without taking the displayed text apart.
        for (const auto& [numero, libelle] : comptes) {
            numeros_.push_back(numero);
            entrees.push_back(numero + " — " + libelle);
        }
        SetBackgroundColour(ui::C::SURFACE);
        auto* corps = new ui::ScrolledWindow(this);
        corps->SetScrollRate(0, FromDIP(20));
        auto* pile = new wxBoxSizer(wxVERTICAL);
        auto* texte = new ui::StaticText(corps,
                                         "Un compte plus précis l'emporte toujours quand il existe : celui du client ou du "
                                         "fournisseur, de l'article ou de sa famille, de la taxe, du mode de paiement, de la "
                                         "catégorie de dépense, de la rubrique de paie. Les comptes ci-dessous servent pour tout "
                                         "le reste.",
                                         ui::font(10), ui::C::TEXT2);
        texte->Wrap(FromDIP(580));
        pile->Add(texte, 0, wxBOTTOM, FromDIP(ui::ECART));
        auto* grille = new wxFlexGridSizer(2, FromDIP(6), FromDIP(12));
        grille->AddGrowableCol(1);
        for (const auto& role : Comptes::ROLES) {
            grille->Add(new ui::StaticText(corps, role.libelle, ui::font(10), ui::C::TEXT2), 0, wxALIGN_CENTRE_VERTICAL);
            // One box is added for each role, in the order of ROLES, and enregistrer relies on
            // that. The wx parent owns the boxes; choix_ merely points to them.
            auto* choix = choix_.emplace_back(new SearchableComboBox(corps, "(aucun)"));
            choix->garder_le_code();
            choix->set_items(entrees);
            // A role without a saved account, or whose account is no longer among those offered,
            // gets no preselection.
            const auto actuel = actuels.find(role.code);
            if (actuel != actuels.end())
                if (const auto ici = std::ranges::find(numeros_, actuel->second); ici != numeros_.end())
                    choix->choisir(static_cast<int>(ici - numeros_.begin()));
            grille->Add(choix, 1, wxEXPAND);
        }
        pile->Add(grille, 0, wxEXPAND);
        corps->SetSizer(pile);
        composer(new ui::Entete(this, "Comptes par défaut des écritures générées"), corps,
                 {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
                  new ui::Button(this, "Enregistrer", {.action = [this] { enregistrer(); }, .habit = ui::Habit::PRIMAIRE})});
        SetSize(FromDIP(wxSize(660, 680)));
    }

private:
    // Checks the boxes one by one while building the whole map, and stops at the first bad one.
    // Nothing is stored until they have all passed, so a typing mistake can't leave half of the
    // roles changed.
    void enregistrer() {
        std::map<std::string, std::string> comptes;
        for (std::size_t i = 0; i < choix_.size(); ++i) {
            const int choisi = choix_[i]->choisie();
            // No choice but some text means that what was typed matches no account, and it is
            // refused. No choice and no text is a valid answer: the role is stored with an empty
            // account.
            if (choisi < 0 && !choix_[i]->valeur().empty())
                return (void)ui::messageBox(tr("« {texte} » n'est pas un compte du plan.", {{"texte", choix_[i]->valeur()}}),
                                            "Comptes par défaut", wxOK | wxICON_WARNING, this);
            comptes[Comptes::ROLES[i].code] = choisi < 0 ? "" : numeros_[static_cast<std::size_t>(choisi)];
        }
        try {
            comptes_defaut::enregistrer(db_, comptes);
            EndModal(wxID_OK);
        } catch (const std::exception& e) {
            // The window stays open after a failure, with the choices still in place for another
            // try.
            ui::messageBox(refus::raison(e), "Comptes par défaut", wxOK | wxICON_WARNING, this);
        }
    }

    DatabaseWorker& db_;
    // Account numbers in the order of the entries shown in each box.
    std::vector<std::string> numeros_;
    // Same order as Comptes::ROLES.
    std::vector<SearchableComboBox*> choix_;
};

// Both action buttons lead to lancer, which differs by a flag: a rehearsal or a real run. The
// window stays open after either, so the user can rehearse, correct, generate and start again;
// what counts for the caller is gathered in a_ecrit_ over all these runs.
class GenerationEcrituresDialog : public ui::Dialog {
public:
    GenerationEcrituresDialog(wxWindow* parent, DatabaseWorker& db, const std::pair<std::string, std::string>& jours)
        : Dialog(parent, "Générer les écritures"),
          db_(db) {
        aide_ = "ecritures";
        const int ecart = FromDIP(ui::ECART);
        SetBackgroundColour(ui::C::SURFACE);
        auto* corps = new ui::Panel(this);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        auto* texte = new ui::StaticText(
            corps,
            "Chaque facture, avoir, règlement, dépense et bulletin de paie de la période reçoit son écriture au journal. "
            "L'opération se rejoue sans risque : une pièce déjà comptabilisée n'est pas doublée, une pièce modifiée voit son "
            "écriture remplacée, une pièce annulée la perd. Une écriture validée ou d'un exercice clôturé n'est jamais touchée.",
            ui::font(10), ui::C::TEXT2);
        texte->Wrap(FromDIP(640));
        pile->Add(texte, 0, wxBOTTOM, ecart);

        auto* periode = new wxBoxSizer(wxHORIZONTAL);
        const auto& [debut, fin] = jours;
        // Each tuple carries the address of the member to fill, so that one loop body creates both
        // date fields, stores them in du_ and au_ and gives them their first day.
        for (auto [libelle, date, valeur] : {std::tuple{"Du", &du_, debut}, {"Au", &au_, fin}}) {
            periode->Add(new ui::StaticText(corps, libelle, ui::font(10), ui::C::TEXT2), 0, wxALIGN_CENTRE_VERTICAL | wxRIGHT,
                         ecart / 2);
            periode->Add(*date = new ui::DatePicker(corps), 0, wxRIGHT, 2 * ecart);
            (*date)->mettre(valeur);
        }
        pile->Add(periode, 0, wxBOTTOM, ecart);
        auto* genres = new wxBoxSizer(wxHORIZONTAL);
        for (std::size_t i = 0; i < SOURCES.size(); ++i)
            genres->Add(coches_[i] = new ui::CheckBox(corps, SOURCES[i].libelle, true), 0, wxRIGHT, 2 * ecart);
        pile->Add(genres, 0, wxBOTTOM, ecart);

        auto* actes = new wxBoxSizer(wxHORIZONTAL);
        actes->Add(new ui::Button(corps, "Analyser", [this] { lancer(true); }), 0, wxRIGHT, ecart);
        actes->Add(new ui::Button(corps, "Générer", {.action = [this] { lancer(false); }, .habit = ui::Habit::PRIMAIRE}), 0,
                   wxRIGHT, 2 * ecart);
        // The result of this window isn't needed: nothing here keeps a copy of the accounts that
        // would have to be refreshed.
        actes->Add(new ui::Button(corps, "Comptes par défaut...", [this] { ComptesDefautDialog(this, db_).ShowModal(); }));
        pile->Add(actes, 0, wxBOTTOM, ecart);
        rapport_ = new ui::TextCtrl(corps, "", wxTE_MULTILINE | wxTE_READONLY);
        rapport_->SetMinSize(FromDIP(wxSize(-1, 180)));
        // The one row with a stretch factor, so the report takes the height gained when the window
        // grows.
        pile->Add(rapport_, 1, wxEXPAND);
        corps->SetSizer(pile);
        composer(new ui::Entete(this, "Générer les écritures depuis les pièces"), corps,
                 {new ui::Button(this, "Fermer", {.id = wxID_CANCEL})});
        SetSize(FromDIP(wxSize(720, 640)));
    }

    bool a_ecrit() const { return a_ecrit_; }

private:
    // Runs one rehearsal or one generation over the days and kinds chosen, then replaces the
    // report. When the run throws, the earlier report stays and a_ecrit_ is left as it was.
    void lancer(bool simuler) {
        Demande demande{.debut = du_->valeur(), .fin = au_->valeur(), .genres = {}};
        for (std::size_t i = 0; i < SOURCES.size(); ++i)
            if (coches_[i]->GetValue()) demande.genres.insert(SOURCES[i].genre);
        // Declared outside the work so that the report can use it afterwards. The work captures it
        // and demande by reference, and so has to be over when patienter returns.
        Bilan bilan;
        try {
            ui::patienter(
                this, simuler ? "Analyse des pièces" : "Génération des écritures", db_,
                [&](DatabaseWorker& db, const ui::Avancement& avancer) {
                    // Passes the service's progress on to the waiting window, and hands that
                    // window's answer back to the service.
                    demande.avancer = [&](Genre genre, std::size_t faites, std::size_t toutes) {
                        // Multiplying before dividing keeps the integer percentage: 30 of 120
                        // gives 3000 / 120 = 25, where 30 / 120 would give 0. With no total there
                        // is nothing to divide by, and -1 is sent instead.
                        return avancer(toutes ? static_cast<int>(100 * faites / toutes) : -1,
                                       tr(std::ranges::find(SOURCES, genre, &Source::genre)->libelle));
                    };
                    bilan = simuler ? analyser(db, demande) : generer(db, demande);
                },
                ui::Attente::INTERRUPTIBLE);
        } catch (const ErreurMetier& e) {
            // A business refusal is shown in its own words; the handler below puts a heading
            // before other errors and has refus word them.
            ui::messageBox(e.what(), "Générer les écritures", wxOK | wxICON_WARNING, this);
            return;
        } catch (const std::exception& e) {
            ui::messageBox(tr("La génération a échoué :") + "\n" + refus::raison(e), "Générer les écritures", wxOK | wxICON_ERROR,
                           this);
            return;
        }
        // Once true it stays true: a rehearsal after a generation must not hide that entries were
        // written. A generation that had nothing to write doesn't set it.
        a_ecrit_ = a_ecrit_ || (!simuler && bilan.ecrites() > 0);
        rapport_->mettre(compte_rendu(bilan));
    }

    DatabaseWorker& db_;
    ui::DatePicker *du_ = nullptr, *au_ = nullptr;
    // Same order as SOURCES.
    std::array<ui::CheckBox*, 4> coches_ = {};
    ui::TextCtrl* rapport_ = nullptr;
    bool a_ecrit_ = false;
};

}  // namespace

// The window lives on this stack frame, so its answer can still be read after ShowModal has closed
// it.
bool generer_ecritures(wxWindow* parent, DatabaseWorker& db, const std::string& debut, const std::string& fin) {
    GenerationEcrituresDialog fenetre(parent, db, {debut, fin});
    fenetre.ShowModal();
    return fenetre.a_ecrit();
}

// A static object, set up at start-up without a call from elsewhere. The period is worked out
// inside the function, at each launch, because it needs the open database of the window it
// receives.
static const commandes_fenetre::Lancement LANCEMENT({
    .id = "generer_ecritures",
    .lancer =
        [](FenetrePrincipale& f) {
            const auto [debut, fin] = periode_par_defaut(*f.db());
            return generer_ecritures(&f, *f.db(), debut, fin);
        },
    .recharge = {"journal", "journal_ecritures", "journaux"},
});

/*
 * Asks which lot goods leave from, or which lot they come in under, through two modal dialogs
 * built on one base. Each public function goes through demander(), which runs the dialog and
 * copies out what terminer() stored. Giving up yields no value at all, whereas "Sans lot" yields a
 * choice with an empty number, and callers must keep the two apart. A lot that comes in also
 * passes through accorder_lot(), which lines up its number, status and expiry date with what is
 * already recorded, and may change that record.
 */
#include "ui/stock/choix_lot.h"

#include "base/dates.h"
#include "base/textes.h"
#include "services/droits/rbac.h"
#include "services/stock/mouvements_service.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/tb_list_ctrl.h"
#include "utils/langues.h"

#include <algorithm>

using namespace ui;
using lots_service::Lot;

namespace {

constexpr auto DROITE = Alignement::DROITE;

std::string jour(const std::string& date) {
    return date.empty() ? "—" : fmt_date(date);
}

// A lot without a day count shows a dash. Otherwise the sign decides: -5 reads as expired for 5
// days, 0 as expiring today, 12 as 12 days left. The colouring in LotSorti compares this exact
// text, so both must keep using this function.
std::string echeance(const Lot& lot) {
    if (!lot.jours_restants) return "—";
    const int jours = *lot.jours_restants;
    if (jours < 0) return tr("périmé depuis {n} j", {{"n", -jours}});
    return jours == 0 ? tr("périme aujourd'hui") : tr("{n} j", {{"n", jours}});
}

// Both statuses stop a sale; they differ only in the word shown to the user.
bool est_bloque(const Lot& lot) {
    return lot.statut == "BLOQUE" || lot.statut == "RETIRE";
}

/// What both questions share: the article in the head, the lots in stock, and the way without a lot.
class ChoixLot : public Dialog {
public:
    const LotChoisi& choisi() const { return choisi_; }

protected:
    // The request is kept by reference, so it must outlive the dialog. That holds in demander(),
    // where the dialog is a local that ends before the caller's argument does.
    ChoixLot(wxWindow* parent, DatabaseWorker& db, const DemandeLot& demande)
        : Dialog(parent, "Lot de l'article"),
          db_(db),
          demande_(demande),
          corps_(new Panel(this)),
          pile_(new wxBoxSizer(wxVERTICAL)) {}

    // Called by the derived constructors once their fields are in pile_. It also creates
    // sans_lot_, which is null until then, so that button can be enabled or disabled only after
    // this call.
    void disposer(const std::string& details) {
        corps_->SetSizer(pile_);
        const auto article = lots_service::infos_article(db_, demande_.article_code);
        composer(new Entete(this, article.designation.empty() ? demande_.article_code : article.designation, details), corps_,
                 {new Button(this, "Annuler", {.id = wxID_CANCEL}),
                  new Button(this, "Valider", {.action = [this] { valider(); }, .habit = Habit::PRIMAIRE})},
                 sans_lot_ = new Button(this, "Sans lot", [this] { terminer({}); }));
        SetSize(FromDIP(wxSize(660, 500)));
        CentreOnParent();
    }
    // Sets up the columns with no rows; the rows come later through repopulate_rows, which lets
    // LotSorti reload its list without building it again.
    TbListCtrl* poser_liste(std::vector<TbListCtrl::Colonne> colonnes) {
        auto* liste = new TbListCtrl(corps_);
        liste->populate(std::move(colonnes), {});
        liste->SetMinSize(FromDIP(wxSize(-1, 130)));
        pile_->Add(liste, 1, wxEXPAND | wxTOP, FromDIP(ECART));
        return liste;
    }
    // The choice is stored before the dialog ends, as demander() reads it once ShowModal returns.
    // An empty choice still ends with wxID_OK: it means "no lot", not "cancelled".
    void terminer(LotChoisi choisi) {
        choisi_ = std::move(choisi);
        EndModal(wxID_OK);
    }
    virtual void valider() = 0;

    DatabaseWorker& db_;
    const DemandeLot& demande_;
    Panel* corps_;
    wxSizer* pile_;
    Button* sans_lot_ = nullptr;

private:
    LotChoisi choisi_;
};

class LotSorti : public ChoixLot {
public:
    LotSorti(wxWindow* parent, DatabaseWorker& db, const DemandeLot& demande) : ChoixLot(parent, db, demande) {
        tous_ = new CheckBox(corps_, "Afficher aussi les lots périmés et bloqués");
        // A sale starts with expired and blocked lots hidden; goods going back to the supplier
        // start with them shown, since those may leave. Ticking the box in a sale shows them, but
        // valider() still refuses them.
        tous_->SetValue(!demande.vente);
        tous_->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) { charger(); });
        pile_->Add(tous_);
        liste_ =
            poser_liste({{"N° lot", 140}, {"Péremption", 100}, {"Échéance¦lot", 140}, {"Dépôt", 140}, {"En stock", 90, DROITE}});
        // Kept as a member because it serves twice: as the text of the empty list and as the
        // refusal when the user validates with nothing in it.
        vide_ = demande.vente ? tr("Aucun lot à vendre dans ce dépôt.") : tr("Aucun lot dans ce dépôt.");
        if (demande.vente) vide_ += "\n" + mouvements_service::conseil_entree();
        liste_->set_texte_vide(vide_);
        liste_->color_column(2, [this](const std::string& texte) {
            // The callback gets the cell's text and not its row, so the lot is found again through
            // echeance(). Lots that share a text have the same number of days left, so the first
            // match is enough. A default wxColour leaves the cell as it is.
            const auto lot = std::ranges::find(lots_, texte, &echeance);
            return lot != lots_.end() && lot->est_perime() ? C::DANGER_TEXT : wxColour();
        });
        liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { valider(); });
        information_ = new StaticText(corps_, "", font(10), C::TEXT2);
        pile_->Add(information_, 0, wxEXPAND | wxTOP, FromDIP(ECART));
        disposer(demande.quantite > 0 ? tr("Quantité à sortir : {n}", {{"n", affichage::quantite(demande.quantite)}})
                                      : tr("Sélectionnez le lot à sortir"));
        // What the line gives back counts as well: with nothing left outside the lots but 3 units
        // returned by this line, going without a lot stays possible.
        sans_lot_->Enable(
            lots_service::quantite_sans_lot(db, demande.article_code, demande.depot_code) + demande.rendue_sans_lot > 0);
        // Comes after the list and information_ exist, since charger() writes to both.
        charger();
        liste_->SetFocus();
    }

private:
    void charger() {
        // The one checkbox drives both flags, for expired lots and for blocked ones.
        lots_ = lots_service::lots_disponibles(db_, demande_.article_code,
                                               {demande_.depot_code, tous_->GetValue(), tous_->GetValue()});
        // What the line had taken is missing from the stock but becomes available again when the
        // line changes. If a lot holds 4 and the line gives back 6, it is offered with 10. A lot
        // absent from the list is rebuilt from the returned share and put at the head.
        for (const auto& rendue : demande_.rendues) {
            const auto connu = std::ranges::find(lots_, rendue.lot_numero, &Lot::lot_numero);
            if (connu != lots_.end()) {
                connu->quantite += rendue.quantite;
                continue;
            }
            Lot lot{.depot_code = demande_.depot_code,
                    .lot_numero = rendue.lot_numero,
                    .date_peremption = rendue.date_peremption,
                    .quantite = rendue.quantite};
            // A rebuilt lot has no day count of its own, so it is worked out from the date:
            // expiring on the 10th, seen on the 7th, gives 3. Without a readable date it stays
            // empty and shows as a dash.
            if (const auto peremption = Date::lire(lot.date_peremption)) lot.jours_restants = *peremption - Date::aujourdhui();
            lots_.insert(lots_.begin(), std::move(lot));
        }
        std::vector<TbListCtrl::Ligne> lignes;
        double total = 0;
        // The rows are made in the order of lots_, and valider() uses the row number as an index
        // into it, so the two must not be sorted apart.
        for (const Lot& lot : lots_) {
            total += lot.quantite;
            const std::string etat = est_bloque(lot) ? "  (" + (lot.statut == "BLOQUE" ? tr("bloqué") : tr("retiré")) + ")" : "";
            lignes.push_back({lot.lot_numero + etat, jour(lot.date_peremption), echeance(lot),
                              lot.depot_libelle.empty() ? lot.depot_code : lot.depot_libelle, affichage::quantite(lot.quantite)});
        }
        liste_->repopulate_rows(std::move(lignes));
        // The line's present lot is selected if it is listed. Failing that, a sale takes the first
        // lot that is neither expired nor blocked, and when there is none, or outside a sale, the
        // first row is selected.
        auto actuel = std::ranges::find(lots_, demande_.actuel.numero, &Lot::lot_numero);
        if (actuel == lots_.end() && demande_.vente)
            actuel = std::ranges::find_if(lots_, [](const Lot& lot) { return !lot.est_perime() && !est_bloque(lot); });
        if (!lots_.empty()) liste_->set_selected_row(actuel == lots_.end() ? 0 : static_cast<int>(actuel - lots_.begin()));
        // Compares the request with the total of the listed lots, so ticking the box can make the
        // warning go. With 12 asked and 10 listed, the text turns red, but nothing is blocked
        // here.
        const bool manque = !lots_.empty() && demande_.quantite > total;
        information_->SetForegroundColour(manque ? C::DANGER_TEXT : C::TEXT2);
        information_->SetLabelText(
            lots_.empty() ? std::string()
            : manque      ? tr("Stock des lots ({total}) inférieur à la quantité demandée ({quantite}).",
                               {{"total", affichage::quantite(total)}, {"quantite", affichage::quantite(demande_.quantite)}})
                          : tr("{n} lot(s), {total} au total. Le lot proposé est celui qui périme le plus tôt.",
                               {{"n", lots_.size()}, {"total", affichage::quantite(total)}}));
        Layout();
    }

    // Also runs on a double click in the list. The empty list and the missing selection are ruled
    // out first, because the row is then used as an index.
    void valider() override {
        const auto refuser = [this](const std::string& message, const char* titre) {
            messageBox(message, titre, wxOK | wxICON_WARNING, this);
        };
        const int i = liste_->get_selected_row();
        if (lots_.empty()) return refuser(vide_, "Aucun lot sélectionné");
        if (i < 0) return refuser(tr("Sélectionnez un lot."), "Aucun lot sélectionné");
        const Lot& lot = lots_[static_cast<std::size_t>(i)];
        // Outside a sale any lot may leave, so the two refusals below are skipped.
        if (!demande_.vente) return terminer({lot.lot_numero, lot.date_peremption});
        // Tested before the status: a lot that is both expired and blocked gets the message about
        // its date, since changing its status would not make it sellable.
        if (lot.est_perime())
            return refuser(
                tr("Le lot « {lot} » est périmé depuis le {date}.\n\nIl ne peut plus être sorti par une vente : il doit "
                   "être déstocké depuis le panneau « Lots & péremption ».",
                   {{"lot", lot.lot_numero}, {"date", fmt_date(lot.date_peremption)}}),
                "Lot périmé — sortie interdite");
        if (est_bloque(lot))
            return refuser(
                tr("Le lot « {lot} » est {etat} : il ne peut pas être sorti.\n\nChangez son statut depuis le panneau « Lots & "
                   "péremption » si cette sortie est légitime.",
                   {{"lot", lot.lot_numero}, {"etat", lot.statut == "BLOQUE" ? tr("bloqué") : tr("retiré")}}),
                "Lot indisponible");
        terminer({lot.lot_numero, lot.date_peremption});
    }

    CheckBox* tous_;
    TbListCtrl* liste_;
    StaticText* information_;
    std::string vide_;
    std::vector<Lot> lots_;
};

class LotRecu : public ChoixLot {
public:
    LotRecu(wxWindow* parent, DatabaseWorker& db, const DemandeLot& demande) : ChoixLot(parent, db, demande) {
        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        // Puts a label above its field and adds the pair to the row. `part` is the share of spare
        // width: the number takes it all and the date keeps its size. The row is still empty when
        // the first pair is added, so the gap goes to the later ones.
        const auto poser = [&](const char* libelle, wxWindow* champ, int part, int largeur, bool obligatoire) {
            auto* colonne = new wxBoxSizer(wxVERTICAL);
            colonne->Add(new FieldLabel(corps_, libelle, obligatoire), 0, wxBOTTOM, FromDIP(2));
            champ->SetMinSize(FromDIP(wxSize(largeur, 32)));
            colonne->Add(champ, 0, wxEXPAND);
            rangee->Add(colonne, part, rangee->IsEmpty() ? 0 : wxLEFT, FromDIP(12));
        };
        poser("Numéro de lot", numero_ = new TextCtrl(corps_, "Tel qu'imprimé sur l'emballage"), 1, 200, true);
        poser("Péremption", peremption_ = new DatePicker(corps_, true), 0, 150, false);
        numero_->SetMaxLength(50);
        peremption_->comprendre_un_mois();
        numero_->mettre(demande.actuel.numero);
        // The line's own date wins; without one, the service proposes a date for the article,
        // which the user can still change.
        peremption_->mettre(demande.actuel.peremption.empty() ? lots_service::date_peremption_proposee(db, demande.article_code)
                                                              : demande.actuel.peremption);
        pile_->Add(rangee, 0, wxEXPAND);
        erreur_ = new StaticText(corps_, "", font(10), C::DANGER_TEXT);
        pile_->Add(erreur_, 0, wxEXPAND | wxTOP, FromDIP(4));

        pile_->Add(new FieldLabel(corps_, "Lots déjà en stock pour cet article"), 0, wxTOP, FromDIP(ECART));
        liste_ = poser_liste({{"N° lot", 180}, {"Péremption", 120}, {"En stock", 100, DROITE}});
        liste_->set_texte_vide(tr("Aucun : ce lot sera le premier."));
        lots_ = lots_service::lots_disponibles(db, demande.article_code, {.depot_code = demande.depot_code});
        std::vector<TbListCtrl::Ligne> lignes;
        for (const Lot& lot : lots_)
            lignes.push_back({lot.lot_numero, jour(lot.date_peremption), affichage::quantite(lot.quantite)});
        liste_->repopulate_rows(std::move(lignes));
        // Picking a known lot fills the fields without validating, so the user can still correct
        // them. A lot without a date leaves the one already typed or proposed.
        liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) {
            const Lot& lot = lots_[static_cast<std::size_t>(liste_->get_selected_row())];
            numero_->mettre(lot.lot_numero);
            if (!lot.date_peremption.empty()) peremption_->mettre(lot.date_peremption);
            numero_->SetFocus();
        });
        disposer(tr("Cet article est suivi par lot : sous quel numéro entre-t-il ?"));
        numero_->SetFocus();
    }

private:
    // The number is trimmed first, so blanks alone count as missing and keep the window open. A
    // number that is given goes through accorder_lot(), whose questions appear over this window,
    // and it is the agreed lot that is returned.
    void valider() override {
        const std::string numero(rogner(numero_->valeur()));
        numero_->mark_error(numero.empty());
        if (!numero.empty()) return terminer(accorder_lot(this, db_, demande_.article_code, {numero, peremption_->valeur()}));
        erreur_->SetLabelText(tr("Saisissez le numéro de lot."));
        Layout();
        numero_->SetFocus();
    }

    TextCtrl* numero_;
    DatePicker* peremption_;
    StaticText* erreur_;
    TbListCtrl* liste_;
    std::vector<Lot> lots_;
};

// `Question` is the dialog to run. choisi() returns a reference into it, and the optional takes a
// copy before the dialog is destroyed.
template <class Question>
std::optional<LotChoisi> demander(wxWindow* parent, DatabaseWorker& db, const DemandeLot& demande) {
    Question question(parent, db, demande);
    if (question.ShowModal() != wxID_OK) return {};
    return question.choisi();
}

/// What comes in under a lot that was withdrawn, as expired goods are, would stay unsold without a word.
void accorder_statut(wxWindow* parent, DatabaseWorker& db, const std::string& article_code, const std::string& numero) {
    if (!lots_service::est_retenu(db, article_code, numero)) return;
    const std::string constat =
        tr("Le lot « {lot} » est bloqué ou retiré : ce qui entre sous ce numéro ne pourra pas se vendre.", {{"lot", numero}});
    // Without the right to change lots, the user is merely told. With it, he may put the lot back
    // on sale, and No is the default answer. The goods come in under this number in either case.
    if (!rbac().can("lots_articles", "UPDATE"))
        messageBox(constat, "Lot indisponible", wxOK | wxICON_WARNING, parent);
    else if (messageBox(constat + "\n\n" + tr("Le remettre en vente ?"), "Lot indisponible",
                        wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) == wxYES)
        lots_service::remettre_en_vente(db, article_code, numero);
}

}  // namespace

// Settles what was typed against the record, in an order that matters: the number is first
// replaced by its known form, since the status and the expiry date are then looked up under it.
// The caller must use the returned lot, not the one it passed.
LotChoisi accorder_lot(wxWindow* parent, DatabaseWorker& db, const std::string& article_code, LotChoisi saisi) {
    saisi.numero = lots_service::numero_connu(db, article_code, saisi.numero);
    accorder_statut(parent, db, article_code, saisi.numero);
    const auto connue = lots_service::peremption(db, article_code, saisi.numero);
    // A lot without a record, or one whose date already agrees, needs no question and keeps what
    // was typed.
    if (!connue || *connue == saisi.peremption) return saisi;
    // The record changes when a date was typed and the correction is allowed, and then without
    // asking if the record had no date. Otherwise the user decides: with 30/06 recorded and 31/07
    // typed, Yes moves the whole lot to 31/07, while No brings 30/06 back into the result. An
    // empty typed date takes the recorded one.
    const bool corriger =
        !saisi.peremption.empty() && lots_service::peut_corriger_peremption(db, article_code, saisi.numero) &&
        (connue->empty() ||
         messageBox(tr("Le lot « {lot} » est déjà en stock, avec la péremption {connue}.\n\nLa remplacer par {saisie} pour tout "
                       "le lot ?",
                       {{"lot", saisi.numero}, {"connue", fmt_date(*connue)}, {"saisie", fmt_date(saisi.peremption)}}),
                    "Date de péremption", wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, parent) == wxYES);
    if (corriger)
        lots_service::corriger_peremption(db, article_code, saisi.numero, saisi.peremption);
    else
        saisi.peremption = *connue;
    return saisi;
}

std::optional<LotChoisi> choisir_lot_sorti(wxWindow* parent, DatabaseWorker& db, const DemandeLot& demande) {
    return demander<LotSorti>(parent, db, demande);
}

std::optional<LotChoisi> saisir_lot_recu(wxWindow* parent, DatabaseWorker& db, const DemandeLot& demande) {
    return demander<LotRecu>(parent, db, demande);
}

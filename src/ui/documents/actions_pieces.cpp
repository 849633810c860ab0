/*
 * Carries out what a user can do to an existing document: transform it, duplicate it, credit it,
 * deduct it from an invoice, cancel it or delete it. Each action asks its questions first and
 * leaves the change itself to a service; a failure of that change is shown here and reaches the
 * caller as an empty or false result. Transforming has its own window, which goes from what is
 * left to take, through the stock at hand, to the user's agreement. Cancelling and deleting share
 * the text on consequences and the stock warning.
 */
#include "ui/documents/actions_pieces.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "services/abonnements/abonnements_facturation.h"
#include "services/documents/avoirs.h"
#include "services/documents/documents_service.h"
#include "services/documents/fin_document.h"
#include "services/documents/livrable.h"
#include "services/documents/regles_documents.h"
#include "services/documents/reprises.h"
#include "services/reglements/compensation.h"
#include "services/societe/numerotation.h"
#include "ui/documents/demander_accord.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/fenetres.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/refus.h"
#include "ui/outils/widgets.h"
#include "utils/journal.h"
#include "utils/langues.h"

using namespace ui;

namespace {

// An unknown code gives an empty row instead of an error, which lets the caller fall back on a
// default, as the constructor below does by showing the code itself as the label.
Row lire_type(DatabaseWorker& db, std::string_view code) {
    return db.table("types_documents").where("code", "=", code).first().value_or(Row());
}

/// What a document turns into, under which number, and what becomes of it.
class Transformation : public Dialog {
public:
    // Needs at least one target on offer, since the first one is selected and focused. The targets
    // are worked out once, from the type of the source, and one radio button is made for each in
    // the same order.
    Transformation(wxWindow* parent, DatabaseWorker& db, const Row& source)
        : Dialog(parent, ""),
          db_(db),
          source_(source),
          cibles_(documents_service::cibles_offertes(db, source.texte("type_document"))) {
        aide_ = "cycle-documents";
        const std::string titre = tr("Transformer {numero}", {{"numero", source["numero"]}});
        SetTitle(en_wx(titre));
        auto* corps = new Panel(this);
        auto* sizer = new wxBoxSizer(wxVERTICAL);
        const auto poser = [&](wxWindow* champ, int ecart) { sizer->Add(champ, 0, wxEXPAND | wxTOP, FromDIP(ecart)); };
        poser(new FieldLabel(corps, "Transformer en"), 0);
        for (const std::string& cible : cibles_) {
            // wxRB_GROUP goes to the first button alone: it opens the group, and those that follow
            // join it, so that choosing one clears the others.
            auto* choix = new RadioButton(corps, lire_type(db, cible).texte("libelle", cible), choix_.empty() ? wxRB_GROUP : 0);
            choix->Bind(wxEVT_RADIOBUTTON, [this](wxCommandEvent&) { annoncer_numero(); });
            choix_.push_back(choix);
            poser(choix, 6);
        }
        choix_.front()->SetValue(true);
        poser(numero_ = new StaticText(corps, "", font(10), C::TEXT2), 12);
        // The box exists for a quote alone. For other types garder_ stays null, which transformer
        // tests before reading it.
        if (source.texte("type_document") == "DEVIS_PROFORMA") {
            poser(garder_ = new CheckBox(corps, "Laisser le devis en l'état"), 16);
            garder_->SetToolTip("Sinon le devis est validé, et se retrouve parmi les devis transformés.");
        }
        corps->SetSizer(sizer);
        // No button has been clicked yet, so the first number is asked for here. It has to come
        // after numero_ is created and a target is selected.
        annoncer_numero();
        corps->SetMinSize(FromDIP(wxSize(440, -1)));
        composer(new Entete(this, titre,
                            source.texte("tiers_nom") + "   ·   " + tr("{libelle} :", {{"libelle", tr("Total TTC")}}) + " " +
                                affichage::montant(source.reel("total_ttc"))),
                 corps,
                 {new Button(this, "Annuler", {.id = wxID_CANCEL}),
                  new Button(this, "Transformer", {.action = [this] { transformer(); }, .habit = Habit::PRIMAIRE})});
        CentreOnParent();
        choix_.front()->SetFocus();
    }

    // Filled only when the window closes with wxID_OK.
    const PieceCreee& creee() const { return creee_; }

private:
    // Finds the ticked button and returns the type at the same position; without a ticked one, the
    // first type on offer.
    const std::string& cible() const {
        for (std::size_t i = 0; i < choix_.size(); ++i)
            if (choix_[i]->GetValue()) return cibles_[i];
        return cibles_.front();
    }
    // Shows a preview. The number that counts is the one returned when the document is created. If
    // the preview fails, the reason is shown in place of the number and the window remains usable.
    void annoncer_numero() {
        std::string numero;
        try {
            numero = numerotation::apercu(db_, cible());
        } catch (const std::exception& e) {
            numero = e.what();
        }
        numero_->SetLabelText(tr("Prochain numéro : {numero}", {{"numero", numero}}));
    }

    /// What the user has to know or to tell of it first; false when he gives way.
    bool accepter(const std::string& numero, const restes::Suite& prise) {
        // `style` adds to the usual yes/no flags, here to make No the default answer where going
        // on would repeat work already done.
        const auto demander = [this](const std::string& question, long style) {
            return messageBox(question, "Transformation", wxYES_NO | wxICON_QUESTION | style, this) == wxYES;
        };
        using Suite = restes::Suite;
        // Keeps at most three numbers for the question. Five documents A to E read "A, B, C…", two
        // read "A, B" without the ellipsis; the minimum keeps the range within a shorter list.
        const std::vector<std::string> par(prise.par.begin(),
                                           prise.par.begin() + std::min<std::ptrdiff_t>(3, std::ssize(prise.par)));
        const ChampsTr champs = {{"numero", numero}, {"par", joindre(par, ", ") + (par.size() < prise.par.size() ? "…" : "")}};
        switch (prise.quoi) {
            case Suite::LIVREE:
                return demander(tr("La nouvelle pièce porte ce qui a été livré de {numero} et n'est pas facturé, sans toucher au "
                                   "stock.\n\nContinuer ?",
                                   champs),
                                0);
            case Suite::RESTE:
                return demander(
                    tr("Une partie de {numero} est déjà sur {par} : la nouvelle pièce porte le reste.\n\nContinuer ?", champs),
                    0);
            case Suite::ENCORE:
                // Nothing is left to take, so going on makes a second document with the same lines
                // and moves the goods again. That is why No is the default here, unlike in the two
                // cases above.
                return demander(tr("Il ne reste rien de {numero} : voyez {par}.\n\nRefaire une pièce avec les mêmes lignes ? Ses "
                                   "marchandises bougent de nouveau.",
                                   champs),
                                wxNO_DEFAULT);
            default:
                // In the remaining cases a question is asked only if the source was already
                // transformed into this target; otherwise the answer is yes at once.
                return !documents_service::deja_transformee(db_, source_, cible()) ||
                       demander(tr("La pièce {numero} est déjà transformée.\n\nLa transformer de nouveau ?", champs),
                                wxNO_DEFAULT);
        }
    }

    /// What is short doesn't hold up the rest.
    bool livrer_ce_qui_est_la(restes::Suite& prise) {
        // `prise` comes in by reference, and the same object later goes to
        // documents_service::transformer, so a limit set on it here also holds for the new
        // document. No shortage means no question.
        const auto manques = livrable::limiter(db_, source_, cible(), prise);
        if (manques.empty()) return true;
        constexpr std::size_t MONTRES = 8;
        std::vector<std::string> lignes;
        // Ten shortages give eight lines and an ellipsis, to keep the message box to a readable
        // height. The other depots are mentioned only when they hold some of the goods.
        for (const auto& m : manques)
            if (lignes.size() < MONTRES)
                lignes.push_back(
                    "  • " + tr(m.ailleurs > 0 ? a_traduire("{designation} : {la} sur {voulue}, {ailleurs} dans d'autres dépôts")
                                               : a_traduire("{designation} : {la} sur {voulue}"),
                                {{"designation", m.designation},
                                 {"la", affichage::quantite(m.la)},
                                 {"voulue", affichage::quantite(m.voulue)},
                                 {"ailleurs", affichage::quantite(m.ailleurs)}}));
        if (manques.size() > MONTRES) lignes.push_back("  …");
        const std::string detail = tr("Il manque des marchandises :") + "\n\n" + joindre(lignes, "\n") + "\n\n";
        // Nothing can be delivered at all, so there is no choice to offer: the comma shows the
        // message, then returns false.
        if (prise.parts.empty())
            return messageBox(detail + tr("Il n'y a rien à livrer aujourd'hui."), "Transformation", wxOK | wxICON_WARNING, this),
                   false;
        return messageBox(detail + tr("Livrer ce qui est là ? {numero} garde le reste.", {{"numero", source_["numero"]}}),
                          "Transformation", wxYES_NO | wxICON_QUESTION, this) == wxYES;
    }

    // Asks, then creates. A no at any question returns with the window still open, so the user can
    // pick another target or cancel.
    void transformer() {
        const std::string numero = source_.texte("numero");
        try {
            // Worked out again at each click, because it depends on the target selected at that
            // moment.
            auto prise = restes::suite(db_, source_["numero"], cible());
            // The order matters: the shortages are looked at only once the user has agreed to what
            // the new document will carry.
            if (!accepter(numero, prise) || !livrer_ce_qui_est_la(prise)) return;
            Accord accord;
            std::string nouvelle;
            const std::string statut = fin_document::statut_initial(db_, cible());
            // The creation is passed as work for demander_accord to run. It reads `accord` when it
            // runs and not when it is written down, so it takes along what has been put there by
            // then. False means that the user gave way, and nothing is recorded in creee_.
            if (!demander_accord(this, accord, [&] {
                    nouvelle = documents_service::transformer(
                        db_, numero, cible(),
                        {.garder_origine = garder_ && garder_->GetValue(), .statut = statut, .accord = accord, .prise = prise});
                }))
                return;
            // Set before the window closes, since transformer_piece reads it as soon as ShowModal
            // returns.
            creee_ = {cible(), nouvelle};
            EndModal(wxID_OK);
        } catch (const ErreurMetier& e) {
            // A business refusal explains itself, and other errors get the general message for a
            // failed save. Both leave the window open.
            messageBox(e.what(), "Transformation impossible", wxOK | wxICON_WARNING, this);
        } catch (const std::exception&) {
            refus::montrer(this, refus::ENREGISTREMENT);
        }
    }

    DatabaseWorker& db_;
    // A copy, so the window doesn't depend on the caller's row.
    const Row source_;
    // Same order as choix_; cible goes from one to the other by index.
    const std::vector<std::string> cibles_;
    std::vector<RadioButton*> choix_;
    StaticText* numero_;
    CheckBox* garder_ = nullptr;
    PieceCreee creee_;
};

/// `copier` gives the number of the new document, an empty one when the user gave way.
std::optional<PieceCreee> copier(wxWindow* parent, const std::string& question, const std::string& type,
                                 const std::function<std::string()>& copier) {
    try {
        if (messageBox(question, "Confirmation", wxYES_NO | wxICON_QUESTION, parent) != wxYES) return {};
        // An empty number is not an error but a refusal already dealt with inside `copier`, so it
        // ends quietly as an empty result.
        if (const std::string numero = copier(); !numero.empty()) return PieceCreee{type, numero};
        return {};
    } catch (const std::exception&) {
        refus::montrer(parent, refus::ENREGISTREMENT);
        return {};
    }
}

/// Asked when goods that the document brought in are sold, and their stock may go below zero.
bool accepter_reprise(wxWindow* parent, DatabaseWorker& db, const std::string& numero) {
    const std::string alerte = reprises::alerte(db, numero);
    // An empty warning is accepted without a question. Otherwise No is the default, and closing in
    // haste doesn't let the stock go below zero.
    return alerte.empty() || messageBox(alerte + "\n\n" + tr("Continuer quand même ?"), "Avertissement de stock",
                                        wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) == wxYES;
}

}  // namespace

// Returns the new document, or nothing when the user gave way, the source is cancelled or an error
// was shown. The window lives on this stack frame, so its result is copied out before it goes.
std::optional<PieceCreee> transformer_piece(wxWindow* parent, DatabaseWorker& db, const std::string& numero) {
    try {
        Row source = regles_documents::lire_piece(db, numero);
        // When commande_livree names an order, that order takes the place of the document asked
        // for. Everything below then applies to it: the check for cancellation, the targets on
        // offer and the number shown.
        if (const std::string commande = documents_service::commande_livree(db, source); !commande.empty())
            source = regles_documents::lire_piece(db, commande);  // which is invoiced
        if (source.texte("statut") == "ANNULE") {
            messageBox(tr("La pièce {numero} est annulée : elle ne se transforme pas.", {{"numero", source["numero"]}}),
                       "Transformation", wxOK | wxICON_WARNING, parent);
            return {};
        }
        Transformation dialogue(parent, db, source);
        if (dialogue.ShowModal() != wxID_OK) return {};
        return dialogue.creee();
    } catch (const std::exception&) {
        refus::montrer(parent, refus::ENREGISTREMENT);
        return {};
    }
}

// The type is read first because the copy keeps it, and because it has to be returned beside the
// new number.
std::optional<PieceCreee> dupliquer_piece(wxWindow* parent, DatabaseWorker& db, const std::string& numero) {
    const std::string type = db.fetch_scalar("SELECT type_document FROM entetes_documents WHERE numero = ?", {numero}).texte();
    return copier(parent,
                  tr("Dupliquer la pièce {numero} ?\nUne nouvelle pièce en brouillon sera créée avec les mêmes lignes.",
                     {{"numero", numero}}),
                  type, [&] {
                      std::string copie;
                      Accord accord;
                      // The answer isn't tested: if the user gives way, the work doesn't run,
                      // `copie` stays empty, and the helper above takes that as a refusal.
                      demander_accord(parent, accord, [&] {
                          copie = documents_service::dupliquer(db, numero, type, {.liee = false, .accord = accord});
                      });
                      return copie;
                  });
}

// The type of the result is fixed, whatever the type of the source. The inner handler catches
// RefusDocument before the helper's general one, so a refusal appears as information in its own
// words and not as a failed save.
std::optional<PieceCreee> creer_avoir(wxWindow* parent, DatabaseWorker& db, const std::string& numero) {
    return copier(parent, tr("Créer un avoir financier pour la pièce {numero} ?", {{"numero", numero}}), "AVOIR_FINANCIER", [&] {
        try {
            return avoirs::creer(db, numero);
        } catch (const RefusDocument& e) {  // nothing is left to give back
            messageBox(e.what(), "Créer un avoir", wxOK | wxICON_INFORMATION, parent);
            return std::string();
        }
    });
}

/// Which invoice a credit note or a return pays: the party then gives so much less.
bool deduire_piece(wxWindow* parent, DatabaseWorker& db, const std::string& numero) {
    constexpr std::size_t PROPOSEES = 12;  // the oldest
    try {
        const Row piece = regles_documents::lire_piece(db, numero);
        auto factures = compensation::factures(db, piece);
        if (factures.empty()) {
            messageBox(tr("{tiers} n'a aucune facture à payer.", {{"tiers", piece["tiers_nom"]}}), "Déduire d'une facture",
                       wxOK | wxICON_INFORMATION, parent);
            return false;
        }
        // Trimmed before the answers are built, so that both lists have the same length and order.
        // The index chosen below can then be used directly on `factures`.
        if (factures.size() > PROPOSEES) factures.resize(PROPOSEES);
        std::vector<std::string> reponses;
        for (const auto& f : factures)
            reponses.push_back(
                tr("{numero} — solde {solde}", {{"numero", f.numero}, {"solde", affichage::argent(f.montant_restant)}}));
        const int choisie = demander_choix(parent, "Déduire d'une facture",
                                           tr("Il reste {montant} à rendre sur {numero}. De quelle facture les déduire ?",
                                              {{"montant", affichage::argent(reste_a_payer::de(piece))}, {"numero", numero}}),
                                           reponses);
        // A negative index means that no answer was chosen; the test has to come before the
        // conversion to an unsigned index.
        if (choisie < 0) return false;
        compensation::deduire(db, numero, factures[static_cast<std::size_t>(choisie)].numero);
        return true;
    } catch (const std::exception&) {
        refus::montrer(parent, refus::ENREGISTREMENT);
        return false;
    }
}

/// What becomes of its goods, and of the subscription that it bills.
static std::string suites_du_retrait(DatabaseWorker& db, const std::string& numero) {
    // Either sentence may be empty. Dropping the empty ones before joining avoids a stray line
    // break: with the second alone, the text is that sentence and nothing else.
    std::vector<std::string> phrases = {reprises::annonce(db, numero), abonnements_facturation::annonce_annulation(db, numero)};
    std::erase(phrases, "");
    return joindre(phrases, "\n");
}

// Asks for the reason, showing the consequences beside it, then for the stock, and only then
// cancels. Giving way at either step changes nothing and returns false.
bool annuler_piece(wxWindow* parent, DatabaseWorker& db, const std::string& numero) {
    try {
        const std::string motif = demander_texte(parent, "Annuler la pièce", "Motif de l'annulation",
                                                 demande_d_annulation("Annuler la pièce", suites_du_retrait(db, numero)));
        // The reason is required: an empty one is treated as giving way.
        if (motif.empty()) return false;
        if (!accepter_reprise(parent, db, numero)) return false;
        documents_service::annuler(db, numero, motif);
        return true;
    } catch (const std::exception&) {
        refus::montrer(parent, refus::ENREGISTREMENT);
        return false;
    }
}

// Deletes for good, after the right to do so, a confirmation and the stock warning, in that order.
// False covers a refusal as well as an error already shown.
bool supprimer_piece(wxWindow* parent, DatabaseWorker& db, const std::string& numero) {
    try {
        const Row entete = regles_documents::lire_entete(db, numero);
        // The right is checked against this very document, and before any question, so that nobody
        // confirms a deletion that would then be refused.
        if (!refus::exiger_droit(parent, regles_documents::RESSOURCE, "DELETE", entete)) return false;
        const double regle = entete.reel("montant_regle");
        // Read while the document still exists, since the question has to tell what its removal
        // will bring.
        const std::string suites = suites_du_retrait(db, numero);
        std::string question = tr("Supprimer la pièce {num} ?", {{"num", numero}}) + "\n\n" +
                               (suites.empty() ? "" : suites + "\n") + tr("C'est définitif.");
        // Said only when something was paid, to make clear that deleting the document doesn't
        // delete the payments.
        if (regle > 0)
            question += "\n" + tr("Les {montant} déjà payés restent disponibles sur leurs règlements.",
                                  {{"montant", affichage::montant(regle)}});
        if (messageBox(question, "Confirmation", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, parent) != wxYES) return false;
        // Comes after the confirmation, so the stock is raised only with someone who does mean to
        // delete.
        if (!accepter_reprise(parent, db, numero)) return false;
        documents_service::supprimer(db, numero);
        return true;
    } catch (const std::exception&) {
        refus::montrer(parent, refus::SUPPRESSION, numero);
        return false;
    }
}

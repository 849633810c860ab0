// The lines of a document's window: writing them, their prices, their sections.

#include "base/nombres.h"
#include "base/textes.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "modules/reste_a_payer.h"
#include "services/documents/articles_composes_service.h"
#include "services/documents/document_saisie_service.h"
#include "services/documents/provenance.h"
#include "services/documents/reprises.h"
#include "services/documents/sections_documents.h"
#include "services/stock/depots.h"
#include "services/stock/mouvements_service.h"
#include "ui/articles/article_dialog.h"
#include "ui/documents/choix_bons.h"
#include "ui/documents/demander_accord.h"
#include "ui/documents/montants_affiches.h"
#include "ui/documents/piece_bande.h"
#include "ui/documents/piece_dialog.h"
#include "ui/documents/piece_entete.h"
#include "ui/documents/piece_lignes.h"
#include "ui/documents/piece_stock.h"
#include "ui/documents/piece_totaux.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/refus.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

using namespace ui;

// Carries what is typed or chosen in a document's window into the document in memory and the base.
// Changes of lines, client or foot discount go through changer(), which saves a stored document
// and leaves a new one in memory; it runs inside ecrire(), which asks about the rules that object
// and redraws. Titles, and lines put after a chosen group, are written straight to the base, so
// the document is read again afterwards. These paths share accord_, the user's answers,
// destination_ and derniere_placee_, where the next line goes, and motif_, which freezes the
// document when it is not empty.
static constexpr const char* NOM = "ui.documents.piece_dialog";

/// A service, or what is made to order, never lacks.
static bool sans_stock(DatabaseWorker& db, const std::string& article_code) {
    // True only when a row is found: an unknown code gives false, and so does a composed article,
    // whose stock depends on its components. A failed read also gives false, so the article is
    // treated as one that can run short.
    return sans_echec(NOM, false, [&] {
        return !db.fetch_scalar("SELECT a.id FROM articles a WHERE a.code = ? AND a.type_article <> 'COMPOSE' AND NOT " +
                                    lots_service::a_un_stock("a"),
                                {article_code})
                    .est_null();
    });
}

// Writing ------------------------------------------------------------------------------------------------------

bool PieceDialog::ecrire(const std::function<void()>& acte, refus::Acte quoi, std::string_view libelle) {
    try {
        // The action may throw or be given up, so nothing after this line may assume that it was
        // done until accorde has been looked at. The answers stay in accord_, a member, and would
        // serve the next write too if they were not removed below.
        const bool accorde = demander_accord(this, accord_, acte);
        accord_.malgre.erase(RefusDocument::ALERTE_STOCK);  // another article is another question
        // Its lines say so now; and who gave way does not want the notes that he ticked on his next line.
        if (accorde || accord_.en_entier) accord_.oublier_provenances();
        if (!accorde) {
            article_change(bande_->article());  // another station took it
            return false;
        }
    } catch (const std::exception&) {
        // The same clearing as after a success: accord_ outlives this call, and the answers given
        // for whole notes must not decide for the next line.
        if (accord_.en_entier) accord_.oublier_provenances();
        montrer_refus(quoi, libelle);
        return false;
    }
    // Said before the redraw, and only when there is something to say. A caller that announces its
    // own success afterwards writes over it, unless it looks first, as tiers_change() does.
    if (const auto avertissements = piece_->avertissements(); !avertissements.empty())
        dire(joindre(avertissements, " "), C::WARNING_TEXT);
    rafraichir();
    return true;
}

bool PieceDialog::changer(const std::function<void()>& changement, refus::Acte quoi, std::string_view libelle) {
    return ecrire(
        [&] {
            // Made inside the action, so that it is gone, even after an exception, before ecrire()
            // shows a refusal or redraws the window.
            const LecturesGroupees lectures(db_);
            changement();
            // A new document has no row to write yet: its change stays in memory until the head is
            // saved. For a stored one, accord_ carries what the user has already accepted.
            if (!piece_->est_nouveau()) piece_->enregistrer(accord_);
        },
        quoi, libelle);
}

// Prices of the whole document ---------------------------------------------------------------------------------

/// Who has just chosen another client tells whether his lines still deliver the order of the former one.
bool PieceDialog::en_viennent_encore(const Value& tiers_id) {
    const auto autres =
        sans_echec(NOM, std::vector<Row>(), [&] { return provenance::d_un_autre(db_, type_.code, numero_, tiers_id); });
    // A failed lookup ends here too, as an empty list. The lines then keep their origin, which is
    // the answer that changes nothing.
    if (autres.empty()) return true;
    std::vector<std::string> pieces;
    for (const Row& autre : autres) pieces.push_back(autre.texte("numero"));
    std::string question = tr("Des lignes viennent de {numero}, au nom de {tiers}.\n\nEn viennent-elles encore ?",
                              {{"numero", joindre(pieces, ", ")}, {"tiers", autres.front()["tiers_nom"]}});
    // The warning is added only if some line's goods have already moved with the other document.
    // Cut from it, such a line moves them itself: out on a sale, in on a purchase.
    if (std::ranges::any_of(piece_->lignes(), &LigneDocument::deja_livree))
        question +=
            "\n\n" + (type_.sens == Sens::VENTE ? tr("Si vous répondez Non, leur marchandise sort encore une fois du stock.")
                                                : tr("Si vous répondez Non, leur marchandise entre encore une fois en stock."));
    return messageBox(question, "Lignes d'une autre pièce", wxYES_NO | wxICON_QUESTION, this) == wxYES;
}

void PieceDialog::tiers_change() {
    const auto* tiers = entete_->tiers();
    if (!tiers) return;
    const bool stockee = !piece_->est_nouveau();
    // For a new document only the client goes into memory; the other fields follow when the head
    // is saved. A stored one takes the whole head as shown.
    const Row entete = stockee ? entete_->valeurs() : Row{{"tiers_id", tiers->id}};
    // Lines and party never disagree in the base.
    if (stockee && !modifiable()) return entete_->choisir_tiers(entete_enregistre_.entier("tiers_id"));
    dire("", C::TEXT2);
    // Asked before the change, so that the new client and the cutting of the lines go into a
    // single save. After two saves, a refusal of the second would leave lines tied to the former
    // client's document.
    const bool detacher = stockee && !en_viennent_encore(tiers->id);
    const auto changement = [&] {
        piece_->mettre(entete);
        if (detacher) piece_->detacher();
    };
    if (!changer(changement)) return entete_->choisir_tiers(entete_enregistre_.entier("tiers_id"));
    // Read back from the document, since its foot discount may differ under the new client.
    entete_->montrer_pied(piece_->prix().pied());
    if (!stockee) return;
    entete_enregistre_ = entete;
    // Lines that were cut from their document now move their own goods, so their lots may have to
    // be named.
    if (detacher) nommer_les_lots();
    repliable_->maj_resume();
    // The message was blanked before the change. Text found here was therefore written since, a
    // warning from ecrire() for instance, and must not be covered by the success message.
    if (etat_->GetLabelText().empty()) dire(tr("✓ En-tête mis à jour"), C::GREEN);
    bande_->demander();
}

void PieceDialog::appliquer_pied() {
    // change_pied_ keeps a second call out while the first one is still busy with its boxes. It
    // must be set back before leaving, or the field would stop being applied.
    if (change_pied_ || !motif_.empty() || type_.sens == Sens::ACHAT) return;
    const auto saisi = entete_->pied();
    const double avant = piece_->prix().pied();
    if (!saisi) {
        dire(tr("La remise de pied n'est pas un nombre."), C::RED);
        return entete_->montrer_pied(avant);
    }
    // The right to change is asked only if the rate really differs, so going through the field
    // without touching it costs nothing. The 1e-9 margin absorbs the rounding of doubles.
    if (std::abs(*saisi - avant) > 1e-9 && !modifiable()) return entete_->montrer_pied(piece_->prix().pied());
    change_pied_ = true;
    const double plafond = piece_->prix().plafond_pied();
    // With a ceiling of 5, a typed 8 becomes 5 and is announced, while -2 becomes 0 without a
    // word. If the rate was already 5, the clamped 8 equals it: no change is made, and the field
    // is simply put back to 5.
    double taux = std::clamp(*saisi, 0.0, plafond);
    if (*saisi > plafond)
        dire(tr("Remise de pied ramenée à {plafond} % (remise générale du client ou remise libre maximale).",
                {{"plafond", affichage::quantite(plafond)}}),
             C::WARNING_TEXT);
    if (std::abs(taux - avant) > 1e-9) {
        // Compared at the clamped rate, the one that would be applied, not at the rate that was
        // typed.
        const auto remises = comparer_remises(piece_->lignes(), taux);
        if (taux > 0 && remises.lignes > 0) {
            // A tie goes to the foot discount. With 30 on the lines and 45 at the foot the advice
            // is the foot; with 50 on the lines it is to keep them. The user may choose against
            // it.
            const bool au_pied = remises.remise_pied >= remises.remises_lignes;
            const std::string question =
                tr("Ce document porte déjà des remises de ligne. Elles ne se cumulent pas avec la remise de pied.") + "\n\n" +
                tr("Remises de ligne actuelles : {lignes}\nRemise de pied de {taux} % : {pied}",
                   {{"lignes", affichage::montant(remises.remises_lignes)},
                    {"taux", affichage::quantite(taux)},
                    {"pied", affichage::montant(remises.remise_pied)}}) +
                "\n\n" +
                (au_pied ? tr("La plus avantageuse pour le client est la remise de pied.")
                         : tr("La plus avantageuse pour le client est celle des lignes.")) +
                "\n" + tr("Laquelle appliquer ?");
            // Keeping the line discounts means a foot rate of 0, which is still passed to
            // changer_pied() below.
            if (!demander_entre(this, "Remise de pied ou remises de ligne", question,
                                {.faire = "Remise de pied",
                                 .laisser = "Remises de ligne",
                                 .conseil = au_pied ? DeuxVoies::FAIRE : DeuxVoies::LAISSER}))
                taux = 0;
        }
        changer([&] { piece_->changer_pied(taux); });
    }
    // Shows what the document holds, not what was computed: the change may have been refused, and
    // its result is not looked at above.
    entete_->montrer_pied(piece_->prix().pied());
    change_pied_ = false;
}

void PieceDialog::recalculer_taxes() {
    // Without lines there is nothing to compute, and the right to change is settled before the
    // question, so that nobody confirms in vain.
    if (piece_->lignes().empty() || !modifiable()) return;
    if (messageBox(
            "Recalculer les taxes de toutes les lignes avec la configuration actuelle (assujettissement, taxes des articles "
            "et des familles, taxe par défaut) ?",
            "Recalculer les taxes", wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
        return;
    if (changer([&] { piece_->recalculer_taxes(); })) dire(tr("✓ Taxes recalculées"), C::GREEN);
}

// One line -----------------------------------------------------------------------------------------------------

/// What comes back on an invoice has the lots that had left.
std::optional<std::vector<lots_service::PartDeLot>> PieceDialog::choisir_lots(const LigneDocument& ligne) {
    // Only a new line of a return, with an article, is asked about its invoice. Correcting a
    // stored line goes straight to the choice of lots.
    if (!ligne.id && type_.code.starts_with("RETOUR_") && !ligne.article_code.empty()) {
        // A function and not a value, because it is asked twice: the question below may add an
        // answer to accord_. The origin is known from the head, or from a document to which the
        // user said yes; one marked false does not count.
        const auto connue = [&] {
            return !piece_->entete().est_vide("document_origine_numero") ||
                   std::ranges::any_of(accord_.provenances, [](const auto& p) { return p.second; });
        };
        if (!connue() && !demander_provenance(this, provenance::chercher(db_, piece_->entete(), {ligne}), true, accord_))
            return {};
        // An empty list is not an empty optional: it lets the line through with no lot named by
        // the user, while the empty optional returned above makes confirmer() stop.
        if (connue()) return std::vector<lots_service::PartDeLot>();
    }
    return choisir_les_lots(this, db_, *piece_, ligne);
}

/// Lines were said to come from another document by mistake: they come in addition. False when it is about `autre_chose`.
bool PieceDialog::corriger_provenance(const std::string& autre_chose) {
    std::map<std::string, std::set<std::int64_t>> venues;  // by document
    // reponses and choix go together: the answer at an index detaches the lines at the same index.
    // Whatever is added to one must be added to the other.
    std::vector<std::string> reponses;
    std::vector<std::set<std::int64_t>> choix;
    // Its empty set marks it as the answer that detaches nothing. It comes first when there is
    // one.
    if (!autre_chose.empty()) reponses.push_back(autre_chose), choix.emplace_back();
    // Components are left out, as they follow the line of their composed article.
    for (const LigneDocument& l : piece_->lignes())
        if (!l.origine_numero.empty() && !l.est_composant()) venues[l.origine_numero].insert(l.id);
    if (venues.empty()) return false;
    for (const auto& [numero, lignes] : venues) {
        if (lignes.size() > 1)
            reponses.push_back(tr("Rien ne vient de {numero} : tout vient en plus", {{"numero", numero}})),
                choix.push_back(lignes);
        for (const LigneDocument& l : piece_->lignes())
            if (lignes.contains(l.id))
                reponses.push_back(
                    tr("{designation} × {quantite} ne vient pas de {numero}, mais en plus",
                       {{"designation", l.designation}, {"quantite", affichage::quantite(l.quantite)}, {"numero", numero}})),
                    choix.push_back({l.id});
    }
    const int choisie = demander_choix(this, "Origine des lignes",
                                       tr("Des lignes viennent d'une autre pièce. Laquelle n'en vient pas ? Sa marchandise "
                                          "bouge alors avec cette pièce-ci."),
                                       reponses);
    // Giving up counts as dealt with, as does a refused change below: true tells the caller to
    // stop. Only false, when there is nothing to correct or the other matter was chosen, lets it
    // go on.
    if (choisie < 0) return true;
    const auto& detachees = choix[static_cast<std::size_t>(choisie)];
    if (detachees.empty()) return false;
    if (!changer([&] { piece_->detacher(detachees); })) return true;
    for (const auto& [numero, lignes] : venues)  // he has answered about it
        if (std::ranges::includes(detachees, lignes)) accord_.provenances[numero] = false;
    nommer_les_lots();
    dire(tr("✓ Compté en plus : sa marchandise bouge avec cette pièce."), C::GREEN);
    return true;
}

/// Its lines bill or deliver these, and those that they still have come with them.
void PieceDialog::prendre(const BonsChoisis& choisis) {
    // Holds for this one change: ecrire() reads it to know which answers to forget. It is set back
    // before the result is looked at, so a refusal does not leave it on.
    accord_.en_entier = choisis.en_entier;
    const bool prises = changer([&] { piece_->provenir(choisis.numeros); });
    accord_.en_entier = false;
    if (!prises) return;
    const ChampsTr champs = {{"numero", joindre({choisis.numeros.begin(), choisis.numeros.end()}, ", ")}};
    dire(types_documents::est_facture(type_.code) ? tr("✓ Ces lignes facturent {numero}", champs)
                                                  : tr("✓ Ces lignes livrent {numero}", champs),
         C::GREEN);
}

/// Nothing is typed yet: what notes and orders hold needs not be.
void PieceDialog::reprendre_des_bons() {
    const auto sources = provenance::en_attente(db_, piece_->entete());
    if (sources.empty())
        return dire(types_documents::est_facture(type_.code) ? tr("Aucune commande en attente, aucun bon sans facture.")
                                                             : tr("Aucune commande en attente, aucune facture sans bon."),
                    C::TEXT2);
    // A lone source is proposed from the start; with several, the user picks without a suggestion.
    const auto choisis = choisir_bons(this, {.sources = sources, .proposes = sources.size() == 1, .tapes = false});
    if (choisis && !choisis->numeros.empty()) prendre(*choisis);
}

/// Its lines were typed by themselves, and deliver an order all the same, or give an invoice back.
void PieceDialog::choisir_provenance() {
    // A frozen document can still be tied to an order, unless it is cancelled or is a return. This
    // is why the right to change and the pending line are checked only when it is not frozen.
    const bool retour = type_.code.starts_with("RETOUR_"), figee = !motif_.empty();
    if (piece_->entete().texte("statut") == "ANNULE" || (retour && figee)) return dire(motif_, C::WARNING_TEXT);
    if (!figee && (!modifiable() || ligne_en_suspens())) return;
    const bool facture = types_documents::est_facture(type_.code);
    const bool vide = piece_->lignes().empty();
    if (vide && retour) return dire(tr("Tapez d'abord ce qui revient : la facture est demandée ensuite."), C::TEXT2);
    // The search for waiting documents starts from the head, so a new or altered one is saved
    // before it.
    if (vide && (piece_->est_nouveau() || entete_modifie()) && !enregistrer_entete()) return;
    try {
        if (vide) return reprendre_des_bons();
        // Only lines without an origin are looked up; those that have one are the business of
        // corriger_provenance().
        auto sources = provenance::chercher(db_, piece_->entete(), piece_->lignes(), provenance::Lignes::SANS_ORIGINE);
        if (figee) std::erase_if(sources, std::mem_fn(&provenance::Source::passee));  // its own goods have moved
        // When no source matches the lines but others are waiting, the box offers to take those
        // instead. With neither, it receives an empty text and offers only corrections; if there
        // are none, the messages below say that nothing was found.
        if (!retour && !figee) {
            const bool reprendre = sources.empty() && !provenance::en_attente(db_, piece_->entete()).empty();
            if (corriger_provenance(reprendre         ? tr("Reprendre d'autres pièces")
                                    : sources.empty() ? ""
                                                      : tr("Dire d'où viennent les autres lignes")))
                return;
            if (reprendre) return reprendre_des_bons();
        }
        if (sources.empty())
            return dire(retour  ? tr("Aucune facture n'a plus rien de ces lignes à rendre.")
                        : figee ? tr("Aucune commande en attente ne porte les articles de ces lignes.")
                        : facture
                            ? tr("Aucune commande en attente, aucun bon sans facture ne porte les articles de ces lignes.")
                            : tr("Aucune commande en attente, aucune facture sans bon ne porte les articles de ces lignes."),
                        C::TEXT2);
        // As soon as one source has goods that already moved, the window that can take several
        // documents opens. Otherwise a single one is asked for.
        if (std::ranges::any_of(sources, &provenance::Source::passee)) {
            const auto choisis = choisir_bons(this, {.sources = sources, .proposes = 1});
            if (choisis && !choisis->numeros.empty()) prendre(*choisis);
            return;
        }
        const auto choisie = demander_provenance(this, sources, retour);
        if (!choisie || choisie->empty()) return;
        // The link of a frozen document is written by itself, without saving the document through
        // changer(), which the test below skips for the same reason.
        if (figee) provenance::lier(db_, numero_, *choisie), montrer_stockee();
        if (figee || changer([&] { piece_->provenir({*choisie}); }))
            dire(retour ? tr("✓ Ces lignes reviennent de {numero}", {{"numero", *choisie}})
                        : tr("✓ Ces lignes livrent {numero}", {{"numero", *choisie}}),
                 C::GREEN);
    } catch (const std::exception&) {
        montrer_refus(refus::ENREGISTREMENT);
    }
}

bool PieceDialog::confirmer(const LigneDocument& saisie) {
    const LecturesGroupees lectures(db_);
    // Who holds the document is asked where it is written. A line follows the head that is shown: it asks nothing on a draft.
    if (!modifiable(Verrou::SANS) || ((piece_->est_nouveau() || entete_modifie()) && !enregistrer_entete())) return false;
    LigneDocument ligne = saisie;
    // Only a new line takes the depot of the head. A stored line with an empty depot is left as it
    // is, or correcting its price could also move its goods.
    if (ligne.depot_code.empty() && !ligne.id) ligne.depot_code = entete_->depot();
    if (lots_service::quantite_etonnante(ligne.quantite) &&
        messageBox(lots_service::question_quantite(ligne.quantite), "Quantité inhabituelle",
                   wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
        return false;
    // Stays empty when the user gives up and when the search fails, which has then been shown.
    // Both leave the line unconfirmed, and false tells the caller so.
    std::optional<std::vector<lots_service::PartDeLot>> lots;
    try {
        lots = choisir_lots(ligne);
    } catch (const std::exception&) {
        montrer_refus(refus::ENREGISTREMENT);
    }
    if (!lots) return false;
    // Correcting a stored line never moves it, even while a group is chosen.
    const bool placee = destination_ && !ligne.id;
    // placer_apres_le_groupe() saves and reads again by itself, so it goes through ecrire() alone;
    // changer() would save a second time.
    if (!(placee ? ecrire([&] { placer_apres_le_groupe(ligne, *lots); }) : changer([&] { piece_->poser(ligne, *lots); }))) {
        conseiller_une_entree(ligne);
        return false;
    }
    // Only for a line added at the end. One that went into a group stays where the user is
    // working.
    if (!ligne.id && !destination_ && liste_->GetItemCount()) {
        liste_->deselectionner();  // the next title follows it too
        liste_->EnsureVisible(liste_->GetItemCount() - 1);
    }
    if (ligne.deja_livree) nommer_les_lots(ligne.article_code);
    article_change("");
    if (destination_)
        dire(tr("La prochaine ligne suivra celle-ci. Cliquez sur une autre ligne pour revenir à la fin."), C::TEXT2);
    return true;
}

/// Goods that stand on the shelf and were never entered: what to do, under the line that was refused for want of them.
void PieceDialog::conseiller_une_entree(const LigneDocument& ligne) {
    const std::string& article = ligne.article_code;
    if (type_.sens != Sens::VENTE || article.empty() || sans_stock(db_, article)) return;
    // Counted in stock units, as the available stock is: 3 with a coefficient of 12 asks for 36,
    // so 30 in the depot bring up the advice. If the stock can't be read, no advice is given.
    const double voulu = ligne.quantite * ligne.coefficient_stock;
    if (sans_echec(NOM, false, [&] { return document_saisie_service::stock_disponible(db_, article, entete_->depot()) < voulu; }))
        dire(mouvements_service::conseil_entree(), C::WARNING_TEXT);
}

void PieceDialog::placer_apres_le_groupe(const LigneDocument& ligne, const std::vector<lots_service::PartDeLot>& lots) {
    // The ids from before the write are the only way to tell what it adds. One typed line may add
    // several, when a composed article brings its components.
    std::set<std::int64_t> connues;
    for (const LigneDocument& l : piece_->lignes()) connues.insert(l.id);
    try {
        derniere_placee_ = piece_->bloc([&] {
            piece_->poser(ligne, lots);
            // Saved before the new lines are listed, since placing them works on the base and
            // needs their stored ids.
            piece_->enregistrer(accord_);
            std::vector<std::int64_t> nouvelles;
            for (const LigneDocument& l : piece_->lignes())
                if (!connues.contains(l.id)) nouvelles.push_back(l.id);
            return sections_documents::placer_apres_groupe(db_, numero_, nouvelles, destination_, derniere_placee_);
        });
    } catch (...) {
        // Memory may already hold the line that was refused, so the stored state is taken back. A
        // failure of this reading is kept apart, so that ecrire() receives the first error and not
        // this one.
        sans_echec(NOM, [this] { piece_->relire(); });
        throw;
    }
    // The order was changed in the base, behind the document in memory.
    piece_->relire();
}

/// The selected line as it is stored; null without one, and on a subtotal.
const LigneDocument* PieceDialog::choisie() {
    const auto* entree = liste_->entree(liste_->selection());
    // The pointer leads into the document's own lines and is good only until they change or are
    // read again. Copy what is needed before a write, or ask again after it.
    return entree && entree->index >= 0 ? &piece_->lignes()[static_cast<std::size_t>(entree->index)] : nullptr;
}

void PieceDialog::supprimer_ligne() {
    const LigneDocument* ligne = choisie();
    if (!ligne) return dire(tr("Sélectionnez une ligne."), C::TEXT2);
    if (!modifiable()) return;
    // A title goes through sections_documents and not through retirer(). The 0 returned means that
    // no line is to be selected afterwards.
    if (ligne->est_titre())
        return organiser([this](const LigneDocument* titre) -> std::int64_t {
            sections_documents::supprimer(db_, numero_, titre->id);
            return 0;
        });
    if (ligne->est_composant()) {
        messageBox("Cette ligne est un composant d'un article composé : supprimez ou modifiez la ligne du composé.",
                   "Ligne de composant", wxOK | wxICON_INFORMATION, this);
        return;
    }
    // Copied out, because the line they belong to disappears during the change, while the name may
    // still be needed for a refusal.
    const std::int64_t id = ligne->id;
    const std::string designation = ligne->designation;
    // A failed lookup gives an empty text, and the deletion then goes on without this question.
    const std::string comptees = sans_echec(NOM, std::string(), [&] { return reprises::annonce_ligne(db_, numero_, id); });
    if (!comptees.empty() && messageBox(comptees + "\n\n" + tr("Supprimer quand même la ligne ?"), "Marchandises comptées",
                                        wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
        return;
    if (!changer([&] { piece_->retirer(id); }, refus::SUPPRESSION, designation)) return;
    // The band may still hold the deleted line, and confirming it would aim at an id that is gone.
    bande_->vider();
    article_change("");
    dire("", C::TEXT2);
    if (!liste_->GetItemCount()) bande_->demander();
}

/// What other documents took of a line of an order.
std::string PieceDialog::deja_passe(const LigneDocument& ligne) {
    if (!types_documents::est_commande(type_.code)) return {};
    // Read from the base, because other documents move these two figures while this window is
    // open. Ordered 10, delivered 6 and invoiced 0 gives a text; with both at 0 there is nothing
    // to tell.
    const auto stockee =
        sans_echec(NOM, std::optional<Row>(), [&] { return db_.table("lignes_documents").where("id", "=", ligne.id).first(); });
    if (!stockee || (stockee->reel("quantite_livree") <= 0 && stockee->reel("quantite_facturee") <= 0)) return {};
    return tr("Sur {quantite} commandés : {livre} livrés, {facture} facturés.",
              {{"quantite", affichage::quantite(ligne.quantite)},
               {"livre", affichage::quantite(stockee->reel("quantite_livree"))},
               {"facture", affichage::quantite(stockee->reel("quantite_facturee"))}});
}

void PieceDialog::ligne_choisie() {
    const auto* entree = liste_->entree(liste_->selection());
    // remplit_ is set while the program fills the list or selects in it: that is not a choice of
    // the user, and must not load a line or reset the destination.
    if (remplit_ || !entree || !motif_.empty()) return;
    // Something is half typed in the band. It is settled first, and the selected line does not
    // take its place.
    if (bande_->entamee()) return void(ligne_en_suspens());
    // Another choice ends the placing after a group; only a subtotal, just below, starts it again.
    destination_ = derniere_placee_ = 0;
    // A negative index marks a subtotal, which has no line of its own. The title that it sums up,
    // found by index_titre, becomes the group after which new lines go.
    if (entree->index < 0) {
        bande_->vider();
        destination_ = piece_->lignes()[static_cast<std::size_t>(entree->index_titre)].id;
        return dire(entree->titre_parent.empty()
                        ? tr("Les prochaines lignes iront après cette section.")
                        : tr("Les prochaines lignes iront dans la section « {titre} ».", {{"titre", entree->titre_parent}}),
                    C::TEXT2);
    }
    const LigneDocument& ligne = piece_->lignes()[static_cast<std::size_t>(entree->index)];
    if (ligne.est_titre() || ligne.est_composant()) {
        bande_->vider();
        return dire(ligne.est_titre() ? tr("Titre : Renommer, Supprimer, Monter ou Descendre.")
                                      : tr("Ligne de composant — elle suit la ligne de l'article composé."),
                    C::TEXT2);
    }
    bande_->reprendre(ligne);
    // The depot of the line is passed on, since it may differ from the one in the head.
    article_change(ligne.article_code, ligne.depot_code);
    const std::string passe = deja_passe(ligne);
    dire(passe.empty() ? tr("Entrée pour modifier cette ligne, Échap pour en commencer une autre.") : passe, C::TEXT2);
}

void PieceDialog::ligne_activee() {
    const LigneDocument* ligne = choisie();
    if (!motif_.empty()) return;
    if (ligne && ligne->est_titre()) return renommer_titre();
    // A line that the band already holds is not loaded again. A subtotal gives no line here, and
    // goes straight to the band.
    if (ligne && ligne->id != bande_->modifie()) ligne_choisie();
    bande_->demander();
}

/// Enter takes the line up again. So does a double click on its numbers, which one corrects where they stand; on its name, it
/// looks at the article.
void PieceDialog::ligne_double_cliquee() {
    const LigneDocument* ligne = choisie();
    if (!ligne || ligne->article_code.empty()) return ligne_activee();
    // Works only if the band already holds this line. The position of the mouse tells which field
    // is meant; false means that none is, and the article opens. A frozen document opens the
    // article at once.
    if (motif_.empty() && ligne->id == bande_->modifie() && bande_->demander(wxGetMousePosition().x)) return;
    const Value article = db_.fetch_scalar("SELECT id FROM articles WHERE code = ?", {ligne->article_code});
    if (!article.est_null()) ArticleDialog(this, db_, article).montrer();
}

/// A stored line may stand in another depot than the head: its stock is then told with the name of that one.
void PieceDialog::article_change(const std::string& article_code, const std::string& depot) {
    if (article_code.empty()) {
        stock_->SetLabelText("");
    } else {
        const bool ailleurs = !depot.empty() && depot != entete_->depot();
        // Stock that is ready comes first, then what can be assembled from components, and failing
        // both the ready figure as it is. So -2 ready with 5 to assemble shows 5, and with none to
        // assemble shows -2. A failed read shows 0.
        const double stock = sans_echec(NOM, 0.0, [&] {
            const std::string ici = ailleurs ? depot : entete_->depot();
            const double pret = document_saisie_service::stock_disponible(db_, article_code, ici);
            if (pret > 0) return pret;
            const double kits = articles_composes_service::quantite_assemblable(db_, article_code, ici);
            return kits > 0 ? kits : pret;
        });
        stock_->SetForegroundColour(stock <= 0 && type_.sens == Sens::VENTE ? C::DANGER_TEXT : C::TEXT2);
        stock_->SetLabelText(tr("Stock dispo. ({code}) : {stock}", {{"code", ailleurs ? depots::nom(db_, depot) : article_code},
                                                                    {"stock", affichage::quantite(stock)}}));
        // The base is asked only when the figure is zero or less. For a service the label is
        // emptied, as a red 0 would announce a shortage that can't exist.
        const bool sans = stock <= 0 && sans_stock(db_, article_code);
        if (sans) stock_->SetLabelText("");
        // On a narrow screen the figure counts, and the code stands in the field below.
        if (!sans && !ailleurs && stock_->GetPosition().x + stock_->GetBestSize().x > stock_->GetParent()->GetClientSize().x)
            stock_->SetLabelText(tr("{libelle} :", {{"libelle", tr("Stock dispo.")}}) + " " + affichage::quantite(stock));
    }
    Layout();
}

void PieceDialog::rafraichir() {
    std::set<std::int64_t> masquees;
    for (const LigneDocument& composant : piece_->lignes_a_montrer()) {
        // Finds the composed article's line for a component. Other lines get the end of the list,
        // as does a component whose parent is not shown, and are passed over.
        const auto parent = composant.est_composant()
                                ? std::ranges::find(piece_->lignes_a_montrer(), composant.ligne_parent_id, &LigneDocument::id)
                                : piece_->lignes_a_montrer().end();
        if (parent == piece_->lignes_a_montrer().end()) continue;
        // Looked up once for each article, then kept as long as the window: this runs after each
        // change. If the reading fails, the components stay visible.
        const auto [connu, nouveau] = composants_montres_.try_emplace(parent->article_code, true);
        if (nouveau)
            connu->second =
                sans_echec(NOM, true, [&] { return articles_composes_service::afficher_composants(db_, parent->article_code); });
        // The set holds the ids of the parents, not those of the components to hide.
        if (!connu->second) masquees.insert(parent->id);
    }
    // Filling the list can raise selection events, which ligne_choisie() ignores while this is
    // set.
    remplit_ = true;
    liste_->montrer(piece_->lignes_a_montrer(), masquees);
    remplit_ = false;
    expliquer_le_vide();
    const TotauxDocument sommes = piece_->totaux();
    totaux_->montrer(sommes, piece_->prix().pied());
    const Row& entete = piece_->entete();
    const bool soldee = reste_a_payer::est_final(entete.texte("statut")) && reste_a_payer::de(entete) <= 0;
    // Paying needs a stored document, a positive total and something left to pay. A frozen
    // document keeps the state that it was given elsewhere.
    if (payer_ && motif_.empty()) payer_->Enable(!piece_->est_nouveau() && sommes.total_ttc > 0 && !soldee);
    Layout();
}

// Sections -----------------------------------------------------------------------------------------------------

static std::string demander_titre(wxWindow* parent, int niveau, const std::string& actuel = {}) {
    return demander_texte(parent, niveau == 1 ? "Section" : "Sous-section", "Titre (200 caractères maximum)", {.actuel = actuel});
}

/// Runs a change of the document's order, which gives the line to select, and reads the lines again.
void PieceDialog::organiser(const std::function<std::int64_t(const LigneDocument* choisie)>& action) {
    // Sections are written in the base under the document's number, so a new document must get one
    // first. What is half typed is settled before, as the band is emptied below.
    if (!modifiable() || ligne_en_suspens() || (piece_->est_nouveau() && !enregistrer_entete())) return;
    try {
        // The selected line is looked up here, after the checks, which may have saved the head.
        // The action returns the id to select, or 0 for none.
        const std::int64_t id = action(choisie());
        piece_->relire();
        destination_ = derniere_placee_ = 0;  // its title may be gone
        bande_->vider();
        rafraichir();
        // Set again for the selection, which would otherwise load the line into the band as a
        // click does.
        remplit_ = true;
        if (id) liste_->choisir(id);
        remplit_ = false;
        // Someone moving through the list with the keyboard stays there; otherwise typing goes on
        // in the band.
        if (!liste_->IsDescendant(FindFocus())) bande_->demander();
    } catch (const ErreurMetier& e) {
        // A business rule explains itself, so its own words are shown; other failures go through
        // montrer_refus().
        messageBox(e.what(), "Organisation du document", wxOK | wxICON_WARNING, this);
    } catch (const std::exception&) {
        montrer_refus(refus::ENREGISTREMENT);
    }
}

void PieceDialog::ajouter_titre(int niveau) {
    // The right to change is checked before the title is asked for, so that it is not typed for
    // nothing. An empty title, or giving up, ends it here.
    const std::string titre = modifiable() ? demander_titre(this, niveau) : "";
    if (titre.empty()) return;
    organiser([&](const LigneDocument* choisie) {
        // The new title goes before the selected line, and 0 puts it at the end.
        std::int64_t avant = choisie ? choisie->id : 0;
        if (choisie && niveau == 2 && choisie->niveau_section == 1) {  // right below the title of its section
            const auto suivante = std::ranges::find(piece_->lignes(), choisie->id, &LigneDocument::id) + 1;
            avant = suivante == piece_->lignes().end() ? 0 : suivante->id;
        }
        return sections_documents::ajouter(db_, numero_, titre, niveau, avant);
    });
}

void PieceDialog::renommer_titre() {
    const LigneDocument* choisie = this->choisie();
    if (!choisie || !choisie->est_titre()) return dire(tr("Sélectionnez une section ou une sous-section."), C::TEXT2);
    const std::string titre = modifiable() ? demander_titre(this, choisie->niveau_section, choisie->designation) : "";
    if (titre.empty()) return;
    organiser([&](const LigneDocument* ligne) {
        sections_documents::renommer(db_, numero_, ligne->id, titre);
        // The same id is returned, so that the title is still selected once the list has been
        // filled again.
        return ligne->id;
    });
}

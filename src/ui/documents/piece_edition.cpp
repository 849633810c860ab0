// The lines of a document's window: writing them, their prices, their sections.

#include "base/nombres.h"
#include "db/query_builder.h"
#include "services/documents/sections_documents.h"
#include "services/stock/articles_composes_service.h"
#include "services/stock/effet_stock.h"
#include "services/stock/reprises.h"
#include "ui/articles/article_dialog.h"
#include "ui/documents/montants_affiches.h"
#include "ui/documents/piece_bande.h"
#include "ui/documents/piece_dialog.h"
#include "ui/documents/piece_entete.h"
#include "ui/documents/piece_lignes.h"
#include "ui/documents/piece_totaux.h"
#include "ui/outils/question_choix.h"
#include "ui/outils/refus.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

using namespace ui;
using ecriture_documents::LigneComplete;
using Lignes = std::vector<LigneDocument>;

static constexpr const char* NOM = "ui.documents.piece_dialog";

// Prices of the whole document ---------------------------------------------------------------------------------

/// Keeps these lines once they are stored, with what changes of the head; on a refusal, which is shown, everything stays
/// as it was.
bool PieceDialog::ecrire_montants(Lignes lignes, double pied, const Row& entete) {
    if (id_) try {
            db_.bloc([&] {
                if (!entete.empty()) ecriture_documents::modifier_entete(db_, id_, entete);
                document_saisie_service::enregistrer_montants(db_, numero_, lignes,
                                                              type_.sens == Sens::VENTE ? std::optional(pied) : std::nullopt);
            });
        } catch (const std::exception&) {
            montrer_refus(refus::ENREGISTREMENT);
            return false;
        }
    lignes_ = std::move(lignes);
    rafraichir();
    return true;
}

void PieceDialog::tiers_change() {
    const auto* tiers = entete_->tiers();
    if (!tiers) return;
    const PrixDocument::Client client = prix_->client();
    const double avant = prix_->pied();
    prix_->changer_client({tiers->code, tiers->exonere});
    const double pied = std::min(avant, prix_->plafond_pied());
    prix_->definir_pied(pied);
    Lignes lignes = lignes_;
    for (LigneDocument& ligne : lignes) {
        if (!ligne.article_code.empty() && type_.sens == Sens::VENTE)
            ligne.remise_pct = std::min(ligne.remise_pct, prix_->plafond_remise(ligne.article_code));
        ligne.poser_pied(pied);
        prix_->taxer(ligne);
    }
    const Row entete = entete_->valeurs();
    // Lines and party never disagree in the base.
    if (id_ &&
        (!modifiable() || !date_confirmee(entete.texte("date_document")) || !ecrire_montants(std::move(lignes), pied, entete))) {
        prix_->changer_client(client);
        prix_->definir_pied(avant);
        return entete_->choisir_tiers(entete_enregistre_.entier("tiers_id"));
    }
    entete_->montrer_pied(pied);
    if (id_) {
        entete_enregistre_ = entete;
        repliable_->maj_resume();
        dire(tr("✓ En-tête mis à jour"), C::GREEN);
        bande_->demander();
    }
    if (pied < avant)
        dire(tr("Remise de pied ramenée à {plafond} % pour ce client.", {{"plafond", affichage::quantite(pied)}}),
             C::WARNING_TEXT);
}

void PieceDialog::appliquer_pied() {
    if (change_pied_ || !motif_.empty() || type_.sens == Sens::ACHAT) return;
    const auto saisi = entete_->pied();
    const double avant = prix_->pied();
    if (!saisi) {
        dire(tr("La remise de pied n'est pas un nombre."), C::RED);
        return entete_->montrer_pied(avant);
    }
    if (std::abs(*saisi - avant) > 1e-9 && !modifiable()) return entete_->montrer_pied(prix_->pied());
    change_pied_ = true;
    const double plafond = prix_->plafond_pied();
    double taux = std::clamp(*saisi, 0.0, plafond);
    if (*saisi > plafond)
        dire(tr("Remise de pied ramenée à {plafond} % (remise générale du client ou remise libre maximale).",
                {{"plafond", affichage::quantite(plafond)}}),
             C::WARNING_TEXT);
    if (std::abs(taux - avant) > 1e-9) {
        const auto remises = comparer_remises(lignes_, taux);
        if (taux > 0 && remises.lignes > 0) {
            const bool au_pied = remises.remise_pied >= remises.remises_lignes;
            const std::string question =
                tr("Ce document porte déjà des remises de ligne. Elles ne se cumulent pas avec la remise de pied.") + "\n\n" +
                tr("Remises de ligne actuelles : {lignes}\nRemise de pied de {taux} % : {pied}",
                   {{"lignes", affichage::montant(remises.remises_lignes)},
                    {"taux", affichage::quantite(taux)},
                    {"pied", affichage::montant(remises.remise_pied)}}) +
                "\n\n" + tr("Remplacer les remises de ligne par la remise de pied ?");
            if (messageBox(question, "Remise de pied ou remises de ligne",
                           wxYES_NO | wxICON_QUESTION | (au_pied ? 0 : wxNO_DEFAULT), this) != wxYES)
                taux = 0;
        }
        Lignes lignes = lignes_;
        prix_->appliquer_pied(lignes, taux);
        if (!ecrire_montants(std::move(lignes), taux)) prix_->definir_pied(avant);
    }
    entete_->montrer_pied(prix_->pied());
    change_pied_ = false;
}

void PieceDialog::recalculer_taxes() {
    if (lignes_.empty() || !modifiable()) return;
    if (statut_ouvert_ != "BROUILLON") {
        messageBox("Les taxes ne se recalculent que sur un brouillon.", "Recalculer les taxes", wxOK | wxICON_INFORMATION, this);
        return;
    }
    if (messageBox(
            "Recalculer les taxes de toutes les lignes avec la configuration actuelle (assujettissement, taxes des articles "
            "et des familles, taxe par défaut) ?",
            "Recalculer les taxes", wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
        return;
    prix_->invalidate();
    Lignes lignes = lignes_;
    for (LigneDocument& ligne : lignes) prix_->taxer(ligne);
    if (ecrire_montants(std::move(lignes), prix_->pied())) dire(tr("✓ Taxes recalculées"), C::GREEN);
}

// One line -----------------------------------------------------------------------------------------------------

bool PieceDialog::confirmer(const LigneDocument& saisie) {
    if (!modifiable() || (!id_ && !enregistrer_entete())) return false;
    LigneDocument ligne = saisie;
    const auto ancienne = std::ranges::find(lignes_, ligne.id, &LigneDocument::id);
    try {
        document_saisie_service::preparer(*prix_, ligne, ligne.id && ancienne != lignes_.end() ? *ancienne : LigneDocument());
        if (ligne.depot_code.empty()) ligne.depot_code = entete_->depot();
        const auto confirmee = regler_le_stock(this, db_, *prix_, {type_.code, suit_le_stock_}, ligne, lignes_);
        if (!confirmee) return false;
        if (destination_ && !ligne.id)
            placer_apres_le_groupe(*confirmee);
        else
            lignes_ = document_saisie_service::enregistrer_ligne(db_, numero_, lignes_, *confirmee, &vacantes_);
    } catch (const std::exception&) {
        montrer_refus(refus::ENREGISTREMENT);
        return false;
    }
    rafraichir();
    if (!ligne.id && !destination_ && liste_->GetItemCount()) {
        liste_->deselectionner();  // the next title follows it too
        liste_->EnsureVisible(liste_->GetItemCount() - 1);
    }
    article_change("");
    if (destination_)
        dire(tr("La prochaine ligne suivra celle-ci. Cliquez sur une autre ligne pour revenir à la fin."), C::TEXT2);
    return true;
}

void PieceDialog::placer_apres_le_groupe(const LigneComplete& confirmee) {
    derniere_placee_ = db_.bloc([&] {
        std::vector<std::int64_t> nouvelles;
        for (const LigneDocument& ligne :
             document_saisie_service::enregistrer_ligne(db_, numero_, lignes_, confirmee, &vacantes_))
            if (std::ranges::find(lignes_, ligne.id, &LigneDocument::id) == lignes_.end()) nouvelles.push_back(ligne.id);
        return sections_documents::placer_apres_groupe(db_, numero_, nouvelles, destination_, derniere_placee_);
    });
    lignes_ = prix_->charger_lignes(numero_);
}

void PieceDialog::supprimer_ligne() {
    const LigneDocument* ligne = liste_->choisie();
    if (!ligne) return dire(tr("Sélectionnez une ligne."), C::TEXT2);
    if (!modifiable()) return;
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
    try {
        if (effet_stock::du_type(db_, type_.code, suit_le_stock_).entre()) {
            const std::string alerte = reprises::alerte(db_, numero_, {{ligne->article_code, ligne->quantite_base()}});
            if (!alerte.empty() && messageBox(alerte + "\n\n" + tr("Supprimer quand même la ligne ?"), "Avertissement de stock",
                                              wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
                return;
        }
        if (const std::string comptees = reprises::annonce_ligne(db_, numero_, ligne->id);
            !comptees.empty() && messageBox(comptees + "\n\n" + tr("Supprimer quand même la ligne ?"), "Marchandises comptées",
                                            wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
            return;
        lignes_ = document_saisie_service::supprimer_ligne(db_, numero_, lignes_, ligne->id, &vacantes_);
    } catch (const std::exception&) {
        return montrer_refus(refus::SUPPRESSION, ligne->designation);
    }
    bande_->vider();
    article_change("");
    rafraichir();
}

void PieceDialog::ligne_choisie() {
    const auto* entree = liste_->entree(liste_->selection());
    if (remplit_ || !entree || !motif_.empty()) return;
    if (bande_->entamee()) return void(ligne_en_suspens());
    destination_ = derniere_placee_ = 0;
    if (entree->index < 0) {
        bande_->vider();
        destination_ = lignes_[static_cast<std::size_t>(entree->index_titre)].id;
        return dire(entree->titre_parent.empty()
                        ? tr("Les prochaines lignes iront après cette section.")
                        : tr("Les prochaines lignes iront dans la section « {titre} ».", {{"titre", entree->titre_parent}}),
                    C::TEXT2);
    }
    const LigneDocument& ligne = lignes_[static_cast<std::size_t>(entree->index)];
    if (ligne.est_titre() || ligne.est_composant()) {
        bande_->vider();
        return dire(ligne.est_titre() ? tr("Titre : Renommer, Supprimer, Monter ou Descendre.")
                                      : tr("Ligne de composant — elle suit la ligne de l'article composé."),
                    C::TEXT2);
    }
    bande_->reprendre(ligne);
    article_change(ligne.article_code);
    dire(tr("Entrée pour modifier cette ligne, Échap pour en commencer une autre."), C::TEXT2);
}

void PieceDialog::ligne_activee() {
    const LigneDocument* ligne = liste_->choisie();
    if (!motif_.empty()) return;
    if (ligne && ligne->est_titre()) return renommer_titre();
    if (ligne && ligne->id != bande_->modifie()) ligne_choisie();
    bande_->demander();
}

/// Enter takes the line up again; a double click looks at its article.
void PieceDialog::ligne_double_cliquee() {
    const LigneDocument* ligne = liste_->choisie();
    if (!ligne || ligne->article_code.empty()) return ligne_activee();
    const Value article = db_.fetch_scalar("SELECT id FROM articles WHERE code = ?", {ligne->article_code});
    if (!article.est_null()) ArticleDialog(this, db_, article).montrer();
}

void PieceDialog::article_change(const std::string& article_code) {
    if (article_code.empty()) {
        stock_->SetLabelText("");
    } else {
        const double stock =
            sans_echec(NOM, 0.0, [&] { return document_saisie_service::stock_disponible(db_, article_code, entete_->depot()); });
        stock_->SetForegroundColour(stock <= 0 ? C::DANGER_TEXT : C::TEXT2);
        stock_->SetLabelText(
            tr("Stock dispo. ({code}) : {stock}", {{"code", article_code}, {"stock", affichage::quantite(stock)}}));
        // On a narrow screen the figure counts, and the code stands in the field below.
        if (stock_->GetPosition().x + stock_->GetBestSize().x > stock_->GetParent()->GetClientSize().x)
            stock_->SetLabelText(tr("Stock dispo.") + " : " + affichage::quantite(stock));
    }
    Layout();
}

void PieceDialog::rafraichir() {
    std::set<std::int64_t> masquees;
    for (const LigneDocument& composant : lignes_) {
        const auto parent =
            composant.est_composant() ? std::ranges::find(lignes_, composant.ligne_parent_id, &LigneDocument::id) : lignes_.end();
        if (parent == lignes_.end()) continue;
        const auto [connu, nouveau] = composants_montres_.try_emplace(parent->article_code, true);
        if (nouveau)
            connu->second =
                sans_echec(NOM, true, [&] { return articles_composes_service::afficher_composants(db_, parent->article_code); });
        if (!connu->second) masquees.insert(parent->id);
    }
    remplit_ = true;
    liste_->montrer(lignes_, masquees);
    remplit_ = false;
    const TotauxDocument sommes = totaux(lignes_);
    totaux_->montrer(sommes, prix_->pied());
    if (payer_ && motif_.empty()) payer_->Enable(id_ && sommes.total_ttc > 0);
    Layout();
}

// Sections -----------------------------------------------------------------------------------------------------

static std::string demander_titre(wxWindow* parent, int niveau, const std::string& actuel = {}) {
    return demander_texte(parent, niveau == 1 ? "Section" : "Sous-section", "Titre (200 caractères maximum)", {.actuel = actuel});
}

/// Runs a change of the document's order, which gives the line to select, and reads the lines again.
void PieceDialog::organiser(const std::function<std::int64_t(const LigneDocument* choisie)>& action) {
    if (!modifiable() || ligne_en_suspens() || (!id_ && !enregistrer_entete())) return;
    try {
        const std::int64_t id = action(liste_->choisie());
        lignes_ = prix_->charger_lignes(numero_);
        destination_ = derniere_placee_ = 0;  // its title may be gone
        bande_->vider();
        rafraichir();
        remplit_ = true;
        if (id) liste_->choisir(id);
        remplit_ = false;
        if (!liste_->IsDescendant(FindFocus())) bande_->demander();
    } catch (const ErreurMetier& e) {
        messageBox(e.what(), "Organisation du document", wxOK | wxICON_WARNING, this);
    } catch (const std::exception&) {
        montrer_refus(refus::ENREGISTREMENT);
    }
}

void PieceDialog::ajouter_titre(int niveau) {
    const std::string titre = modifiable() ? demander_titre(this, niveau) : "";
    if (titre.empty()) return;
    organiser([&](const LigneDocument* choisie) {
        std::int64_t avant = choisie ? choisie->id : 0;
        if (choisie && niveau == 2 && choisie->niveau_section == 1) {  // right below the title of its section
            const auto suivante = std::ranges::find(lignes_, choisie->id, &LigneDocument::id) + 1;
            avant = suivante == lignes_.end() ? 0 : suivante->id;
        }
        return sections_documents::ajouter(db_, numero_, titre, niveau, avant);
    });
}

void PieceDialog::renommer_titre() {
    const LigneDocument* choisie = liste_->choisie();
    if (!choisie || !choisie->est_titre()) return dire(tr("Sélectionnez une section ou une sous-section."), C::TEXT2);
    const std::string titre = modifiable() ? demander_titre(this, choisie->niveau_section, choisie->designation) : "";
    if (titre.empty()) return;
    organiser([&](const LigneDocument* ligne) {
        sections_documents::renommer(db_, numero_, ligne->id, titre);
        return ligne->id;
    });
}

/*
 * Describes the sheet of a document's header and ties the grid of its lines to it. The grid is
 * made with its page and follows the record through fiche_changee(). On a save, ecrire_parts()
 * writes the lines under the header's number; a line that is refused comes back as an exception,
 * and ecrire() catches it to show the user where it is.
 */
#include "ui/archives/entete_document_dialog.h"

#include "base/textes.h"
#include "modules/modeles.h"
#include "services/documents/ecriture_documents.h"
#include "services/stock/cout_moyen.h"
#include "ui/archives/lignes_document.h"
#include "utils/langues.h"

using namespace fiche;

namespace archives {

// It names the tab in the definition below and finds it again in montrer_page(), so both must use
// the same text.
static constexpr const char* LIGNES = "LigneDocument";

const FicheDef FICHE_ENTETE_DOCUMENT = {
    .modele = ENTETES_DOCUMENTS,
    .nouveau = "Nouveau EnteteDocument",
    .champs =
        {
            {"Numéro", "numero"},
            {"Type document", "type_document"},
            {"Sens", "sens"},
            {"Statut", "statut"},
            {"Date du document", "date_document"},
            {"Date d'échéance", "date_echeance"},
            {"Date de validité", "date_validite"},
            {"Livraison prévue", "date_livraison_prevue"},
            {"Livraison réelle", "date_livraison_reelle"},
            {"Tiers type", "tiers_type"},
            {"Tiers", "tiers_id"},
            {"Tiers nom", "tiers_nom"},
            {"Tiers adresse", "tiers_adresse"},
            {"NIF du tiers", "tiers_nif"},
            {"Adresse livraison", "adresse_livraison"},
            {"Tarif", "tarif_code"},
            {"Catégorie comptable", "categorie_comptable_code"},
            {"Dépôt", "depot_code"},
            {"Mode de paiement", "mode_paiement_code"},
            {"Condition de règlement", "condition_reglement_code"},
            {"Total HT", "total_ht"},
            {"Total remise", "total_remise"},
            {"Total net HT", "total_net_ht"},
            {"Total taxes", "total_taxes"},
            {"Total TTC", "total_ttc"},
            {"Montant réglé", "montant_regle"},
            {"Montant restant", "montant_restant"},
            {"Taux remise global", "taux_remise_global"},
            {"Montant remise global", "montant_remise_global"},
            {"Document d'origine", "document_origine_numero", propre},
            {"N° du document d'origine", "document_origine_numero"},
            {"Commercial¦vendeur", "commercial_code"},
            {"Référence externe", "reference_externe"},
            {"Objet", "objet"},
            {"Mentions légales", "mentions_legales"},
            {"Notes internes", "notes_internes"},
            {"Notes impression", "notes_impression"},
            {"Imprimé", "est_imprime"},
            {"Nb impressions", "nb_impressions"},
            {"Créateur", "createur_login", affiche},
            {"Date de création", "date_creation"},
            {"Date de validation", "date_validation"},
            {"Validateur", "validateur_code"},
            {"Date de modification", "date_modification"},
            onglet(LIGNES, "lignes"),
        },
    .largeur = 780,
    .hauteur = 660,
};

wxWindow* EnteteDocumentDialog::creer_page(std::string_view, wxWindow* parent) {
    lignes_ = new LigneDocumentInlineGrid(parent, db());
    // The record may have been set before this page was made, so the new grid catches up with it
    // here.
    fiche_changee();
    return lignes_;
}

void EnteteDocumentDialog::fiche_changee() {
    Fiche::fiche_changee();
    // Until the page is made there is no grid to fill.
    if (!lignes_) return;
    lignes_->lecture_seule(lecture_seule());
    lignes_->load(fiche()["numero"]);
}

bool EnteteDocumentDialog::parts_modifiees() const {
    // A grid that was never made holds no changes.
    return lignes_ && lignes_->modifiees();
}

namespace {

/// The first of the lines that stop a save.
struct LigneRefusee : ErreurMetier {
    // "ligne" counts from 0, as the grid does; the message counts from 1.
    LigneRefusee(const std::string& message, int ligne) : ErreurMetier(message), ligne(ligne) {}
    int ligne;
};

}  // namespace

bool EnteteDocumentDialog::ecrire(BaseModel& entete, const std::vector<std::string>& colonnes) {
    try {
        return Fiche::ecrire(entete, colonnes);
    } catch (const LigneRefusee& refus) {
        montrer_page(LIGNES);
        lignes_->choisir(refus.ligne);
        throw;
    }
}

void EnteteDocumentDialog::ecrire_parts(BaseModel& entete) {
    // fiche() still holds the number from before the change, and entete the one being written.
    const std::string ancien = fiche().texte("numero"), numero = entete.texte("numero");
    // When a document is renumbered, this comes before the lines are saved under the new number. A
    // new document has no old one, and nothing needs to follow.
    if (!ancien.empty() && ancien != numero) ecriture_documents::suivre_numero(db(), ancien, numero);
    if (lignes_)
        if (const auto refus = lignes_->save_all(numero); !refus.empty()) {
            std::vector<std::string> messages;
            for (const auto& [ligne, raison] : refus)
                messages.push_back(tr("Ligne {n} : {raison}", {{"n", ligne + 1}, {"raison", raison}}));
            // The message names all the refused lines, and the exception points to the first. The
            // error leaves the method before the average cost is updated.
            throw LigneRefusee(joindre(messages, "\n"), refus.front().ligne);
        }
    // Last, so that the cost is worked out from the lines just saved.
    cout_moyen::remettre_a_jour(db());
}

}  // namespace archives

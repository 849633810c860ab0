#include "ui/documents/pieces_panel.h"

#include "db/query_builder.h"
#include "modules/modeles.h"
#include "services/documents/types_documents.h"
#include "services/droits/rbac.h"
#include "ui/documents/piece_dialog.h"
#include "ui/reglements/envoi_dialog.h"
#include "ui/reglements/regler_facture_dialog.h"

#include <algorithm>

namespace {

struct Titres {
    std::string_view type;
    const char *titre, *tiers, *nouveau;
};
constexpr Titres TITRES[] = {
    {"FACTURE_VENTE", "Factures de vente", "Client", "Nouvelle facture"},
    {"FACTURE_ACHAT", "Factures d'achat", "Fournisseur", "Nouvelle facture"},
    {"DEVIS_PROFORMA", "Devis / Proforma", "Client", "Nouveau devis"},
    {"BON_LIVRAISON_CLI", "Bons de livraison", "Client", "Nouveau bon"},
    {"BON_RECEPTION", "Bons de réception", "Fournisseur", "Nouveau bon"},
    {"BON_COMMANDE_CLI", "Bons de commande client", "Client", "Nouveau bon"},
    {"BON_COMMANDE_FOU", "Bons de commande fournisseur", "Fournisseur", "Nouveau bon"},
    {"RETOUR_VENTE", "Retours clients", "Client", "Nouveau retour"},
    {"RETOUR_ACHAT", "Retours fournisseurs", "Fournisseur", "Nouveau retour"},
    {"AVOIR_FINANCIER", "Avoirs financiers", "Client", "Nouvel avoir"},
};

wxColour couleur(const Row& piece) {
    return piece.texte("statut") == "ANNULE" ? ui::C::TEXT2 : wxColour();
}

ListeDef decrire(const std::string& type) {
    const auto* titres = std::ranges::find(TITRES, type, &Titres::type);
    return {
        .modele = ENTETES_DOCUMENTS,
        .titre = titres->titre,
        .fiche =
            [type](wxWindow* parent, DatabaseWorker& db, const Value& cle, const Parcours&) {
                if (cle.est_null()) return ouvrir_piece(parent, db, type, "");
                const Value numero = db.fetch_scalar("SELECT numero FROM entetes_documents WHERE id = ?", {cle});
                if (!numero.est_vide()) return ouvrir_piece(parent, db, type, numero.texte());
                ui::messageBox("Cet enregistrement n'existe plus : il a été supprimé entre-temps.", "Ouverture impossible",
                               wxOK | wxICON_WARNING, parent);
                return IssueFiche::SUPPRIMEE;
            },
        .colonnes = {{"N°", "numero", 150},
                     {"Date", "date_document", 100, cellule::date},
                     {titres->tiers, "tiers_nom", 240},
                     {"Référence", "reference_externe", 120},
                     {"Objet", "objet", 180},
                     {"TTC", "total_ttc", 120, cellule::montant},
                     {"Réglé", "montant_regle", 120, cellule::montant},
                     {"Solde", "montant_restant", 120, cellule::montant},
                     {"Statut", "statut", 100}},
        .nouveau = titres->nouveau,
        .fichier = "documents_" + type,
        .list_id = "documents_" + type,
        .masquees_defaut = {"Référence", "Objet"},
        .couleur = couleur,
        .perimetre = limiter_aux_permis("entetes_documents",
                                        {.criteres = {{"type_document", type}}, .condition = "(archive IS NULL OR archive = 0)"}),
    };
}

}  // namespace

PiecesPanel::PiecesPanel(wxWindow* parent, DatabaseWorker& db, const std::string& type_document)
    : BaseCrudPanel(parent, db, decrire(type_document)),
      type_(type_document) {
    construire();
}

void PiecesPanel::garnir_barre(PageToolBar& barre) {
    if (types_documents::accepte_reglement(db_, type_))
        regler_ = barre.add_button("Régler", [this] {
            if (const Row* piece = choisie(); piece && !regler_facture(this, db_, piece->texte("numero")).empty())
                recharger(), flash("Paiement enregistré.");
        });
    envoyer_ = barre.add_button("Envoyer", [this] { envoyer_document(this, db_, choisie()->texte("numero")); });
    envoyer_->SetToolTip("Envoyer le document sélectionné par e-mail ou par WhatsApp");
    if (type_ != "FACTURE_VENTE") return;
    relancer_ = barre.add_button("Relancer", [this] { relancer_client(this, db_, choisie()->entier("tiers_id")); });
    relancer_->SetToolTip("Rappeler au client toutes ses factures échues");
}

void PiecesPanel::set_sel(const Row* piece) {
    BaseCrudPanel::set_sel(piece);
    if (regler_) regler_->Enable(piece && piece->reel("montant_restant") > 0 && rbac().can("reglements", "CREATE"));
    envoyer_->Enable(piece != nullptr);
    if (relancer_) relancer_->Enable(piece && !piece->est_vide("tiers_id"));
}

void PiecesPanel::on_delete() {
    const Row* piece = choisie();
    if (piece && piece_tenue_ailleurs(this, db_, Piece::DOCUMENT, piece->texte("numero"), piece->texte("numero"))) return;
    BaseCrudPanel::on_delete();
}

#include "ui/documents/pieces_panel.h"

#include "db/query_builder.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "ui/documents/piece_dialog.h"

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
    : BaseCrudPanel(parent, db, decrire(type_document)) {
    construire();
}

void PiecesPanel::on_delete() {
    const Row* piece = choisie();
    if (piece && piece_tenue_ailleurs(this, db_, Piece::DOCUMENT, piece->texte("numero"), piece->texte("numero"))) return;
    BaseCrudPanel::on_delete();
}

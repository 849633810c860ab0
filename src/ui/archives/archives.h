#pragma once
// The plain screens of the archive: for each of sixteen tables, its list and the sheet of its records, under the names
// that its columns have in the base. No menu opens them: whoever needs one makes it with its parent and the open base.
//
//     new archives::TarifPanel(parent, db);
//     archives::TarifDialog(parent, db, cle).montrer();

#include "ui/archives/article_panel.h"
#include "ui/archives/entete_document_dialog.h"
#include "ui/archives/mouvement_stock_dialog.h"

namespace archives {

template <const ListeDef& LISTE>
class Liste : public ListePanel {
public:
    Liste(wxWindow* parent, DatabaseWorker& db) : ListePanel(parent, db, LISTE) {}
};

// fiches.cpp
extern const FicheDef FICHE_AFFECTATION_REGLEMENT, FICHE_ARTICLE_COMPOSE, FICHE_DEPARTEMENT, FICHE_ECRITURE_COMPTABLE,
    FICHE_EMPLACEMENT_DEPOT, FICHE_LIGNE_BULLETIN_PAIE, FICHE_POSTE, FICHE_STOCK, FICHE_TARIF, FICHE_TARIF_ARTICLE,
    FICHE_TARIF_CLIENT, FICHE_TAXE_ARTICLE, FICHE_TAXE_FAMILLE, FICHE_TAXE_LIGNE_DOCUMENT;

using AffectationReglementDialog = Fiche<FICHE_AFFECTATION_REGLEMENT>;
using ArticleComposeDialog = Fiche<FICHE_ARTICLE_COMPOSE>;
using DepartementDialog = Fiche<FICHE_DEPARTEMENT>;
using EcritureComptableDialog = Fiche<FICHE_ECRITURE_COMPTABLE>;
using EmplacementDepotDialog = Fiche<FICHE_EMPLACEMENT_DEPOT>;
using LigneBulletinPaieDialog = Fiche<FICHE_LIGNE_BULLETIN_PAIE>;
using PosteDialog = Fiche<FICHE_POSTE>;
using StockDialog = Fiche<FICHE_STOCK>;
using TarifDialog = Fiche<FICHE_TARIF>;
using TarifArticleDialog = Fiche<FICHE_TARIF_ARTICLE>;
using TarifClientDialog = Fiche<FICHE_TARIF_CLIENT>;
using TaxeArticleDialog = Fiche<FICHE_TAXE_ARTICLE>;
using TaxeFamilleDialog = Fiche<FICHE_TAXE_FAMILLE>;
using TaxeLigneDocumentDialog = Fiche<FICHE_TAXE_LIGNE_DOCUMENT>;

// listes.cpp
extern const ListeDef LISTE_AFFECTATIONS_REGLEMENTS, LISTE_ARTICLES_COMPOSES, LISTE_DEPARTEMENTS, LISTE_EMPLACEMENTS_DEPOT,
    LISTE_ENTETES_DOCUMENTS, LISTE_LIGNES_BULLETIN_PAIE, LISTE_MOUVEMENTS_STOCK, LISTE_POSTES, LISTE_STOCKS, LISTE_TARIFS,
    LISTE_TARIFS_ARTICLES, LISTE_TARIFS_CLIENTS, LISTE_TAXES_ARTICLES, LISTE_TAXES_FAMILLES, LISTE_TAXES_LIGNES_DOCUMENTS;

using AffectationReglementPanel = Liste<LISTE_AFFECTATIONS_REGLEMENTS>;
using ArticleComposePanel = Liste<LISTE_ARTICLES_COMPOSES>;
using DepartementPanel = Liste<LISTE_DEPARTEMENTS>;
using EmplacementDepotPanel = Liste<LISTE_EMPLACEMENTS_DEPOT>;
using EnteteDocumentPanel = Liste<LISTE_ENTETES_DOCUMENTS>;
using LigneBulletinPaiePanel = Liste<LISTE_LIGNES_BULLETIN_PAIE>;
using MouvementStockPanel = Liste<LISTE_MOUVEMENTS_STOCK>;
using PostePanel = Liste<LISTE_POSTES>;
using StockPanel = Liste<LISTE_STOCKS>;
using TarifPanel = Liste<LISTE_TARIFS>;
using TarifArticlePanel = Liste<LISTE_TARIFS_ARTICLES>;
using TarifClientPanel = Liste<LISTE_TARIFS_CLIENTS>;
using TaxeArticlePanel = Liste<LISTE_TAXES_ARTICLES>;
using TaxeFamillePanel = Liste<LISTE_TAXES_FAMILLES>;
using TaxeLigneDocumentPanel = Liste<LISTE_TAXES_LIGNES_DOCUMENTS>;

}  // namespace archives

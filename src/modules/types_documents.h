#pragma once
// The kinds of document: what each is called, which side it is on, which screen lists it, and whether the company
// shows it at all.

#include "modules/documents_model.h"

#include <string>
#include <string_view>
#include <vector>

class DatabaseWorker;

namespace types_documents {

/// A type that has a list of its own, as menus, the sidebar and the toolbar show it.
struct TypeDocument {
    std::string code;
    std::string libelle;
    Sens sens = Sens::VENTE;
    std::string panel_id;     // the screen that lists its documents
    std::string menu_groupe;  // "COMMERCIAL", "ACHATS", "STOCK", "RH"
    std::string titre;        // of a new document
    std::string liste = {};   // French: of the screen, where it lists them
    bool est_visible = true;
};

/// All of them by code, hidden ones too. Menus offer those of `services/documents/types_visibles.h`.
std::vector<TypeDocument> tous(DatabaseWorker& db);

/// What people call the list of a known type, in French: "Factures de vente".
const char* nom_liste(std::string_view code);
/// The topic of the manual about a type, empty for one that it doesn't know.
const char* aide(std::string_view code);
/// The screens that list the documents of the known types.
std::vector<std::string_view> listes();
bool est_liste(std::string_view panel_id);

/// Numbered like documents, but written whether or not the company invoices: expenses, stock movements, tickets, payslips …
bool est_hors_facturation(std::string_view code);
/// The ten types of quotes, orders, notes, invoices, returns and credit notes, in the order in which they follow one
/// another. Other codes number payments, tickets, stock movements and the rest.
const std::vector<std::string>& commerciaux();
bool est_commercial(std::string_view code);
/// Of a client, or to a supplier: others deliver and invoice its lines.
bool est_commande(std::string_view code);
/// A note: its goods leave or come in before they are invoiced.
bool est_bon(std::string_view code);
/// Of a client or a supplier: what notes have moved is billed there, all else moves with it.
bool est_facture(std::string_view code);
/// Goods that come in, leave or change depot, without a sale or a purchase.
bool est_mouvement(std::string_view code);
bool est_vente(std::string_view code);
bool est_achat(std::string_view code);
/// The company makes documents of this type: one that it hides would be in no list.
bool est_visible(DatabaseWorker& db, std::string_view code);
/// Payments are recorded on documents of this type.
bool accepte_reglement(DatabaseWorker& db, std::string_view code);
/// Money comes for them from a client, or goes to a supplier: not for returns and credit notes.
bool se_paie(DatabaseWorker& db, std::string_view code);

}  // namespace types_documents

#pragma once
// The general search: words looked for in documents and in ten kinds of records at once. "garage 2026" finds the invoice
// of 2026 whose client is a garage: each word must stand somewhere in what is searched of a record, in any letter case. A whole
// number finds what bears it, and nothing else.
// Only what the user may list is searched, and only in open modules.

#include "db/base_model.h"

#include <set>

namespace recherche_service {

inline constexpr std::size_t LONGUEUR_MINI = 2;
inline constexpr std::int64_t LIMITE_DEFAUT = 100;

/// A place to search: "CLIENT", or "DOC:FACTURE_VENTE" for a type of documents.
struct Categorie {
    std::string code, libelle;
};
struct Groupe {
    std::string code, libelle;
    std::vector<Categorie> categories;
};
/// Those open to the user, in their order.
std::vector<Groupe> groupes(DatabaseWorker& db);

/// None when the whole text is shorter than LONGUEUR_MINI.
std::vector<std::string> mots(std::string_view texte);

struct Resultat {
    std::string categorie, type;  // its code, and what one such record is called
    Value cle;                    // a document's number, another record's `id`
    std::string reference, libelle, detail, date;
    std::optional<double> montant;
    std::string type_document;  // of a document
};
/// The screen that lists the records of a kind; empty for documents.
std::string_view ecran(std::string_view categorie);
/// At most `limite` documents, the latest first, then as many records of each kind. Without `categories`, in all.
std::vector<Resultat> rechercher(DatabaseWorker& db, std::string_view texte, const std::set<std::string>& categories = {},
                                 std::int64_t limite = LIMITE_DEFAUT);
/// What a server finds at once, while it still looks through the papers of years: records that a company has few of, and the
/// documents of the parties among them.
std::vector<Resultat> premiers(DatabaseWorker& db, std::string_view texte, const std::set<std::string>& categories);

}  // namespace recherche_service

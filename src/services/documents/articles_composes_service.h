#pragma once
// Composed articles, or kits: sold as one, made of others. A kit has no stock: its components have.
//
// On a document that takes goods out or reserves them, the line of the kit keeps the price and names no depot; below it
// one line a component, at price 0, moves the stock. On a document without effect on stock the kit is one line. It can't
// stand on one that brings goods in.

#include "modules/articles_model.h"
#include "services/stock/lots_service.h"

namespace articles_composes_service {

using articles_model::est_compose, articles_model::question_compose, articles_model::TYPE_COMPOSE;
/// Before the designation of a component's line.
inline constexpr const char* PREFIXE_COMPOSANT = "  ↳ ";

/// A composition that can't be saved; the message is ready to show.
class CompositionInvalide : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

// The composition ---------------------------------------------------------------------------------------------

struct Composant {
    std::string code;
    double quantite = 1;  // in one kit
    std::string unite_code = {};
    bool est_optionnel = false;  // not part of what is sold by default
    int ordre = 0;
    std::string notes = {};

    // Of its article; not saved.
    std::string designation = {}, type_article = {}, unite_stock = {};
    double prix_achat = 0, prix_revient = 0, prix_vente = 0;
};
/// One level: a component may be a kit itself.
std::vector<Composant> composants(DatabaseWorker& db, std::string_view article_code, bool inclure_optionnels = true);
Question question_composants(std::string_view article_code);

/// Throws a CompositionInvalide when the kit can't have this component.
void valider_composant(DatabaseWorker& db, std::string_view article_code, std::string_view composant_code, double quantite);
/// Replaces the whole composition, or throws and leaves it as it was: also once the kit was sold
/// (`articles_model::motif_nature_figee`). Without an order of their own the components keep that of the list.
void enregistrer_composition(DatabaseWorker& db, const std::string& article_code, const std::vector<Composant>& composants);
void supprimer_composition(DatabaseWorker& db, std::string_view article_code);

struct Kit {
    std::string code, designation;
    double quantite = 0;  // of the component in one kit
};
/// The kits that this article is a component of.
std::vector<Kit> parents(DatabaseWorker& db, std::string_view composant_code);

// What a kit takes out of the stock ---------------------------------------------------------------------------

struct BesoinComposant {
    std::string code, designation, unite_code;
    double quantite = 0;  // in base units
};
/// The articles that really leave the stock, through kits within kits. An article that has no composition is its own need.
std::vector<BesoinComposant> exploser(DatabaseWorker& db, const std::string& article_code, double quantite = 1,
                                      bool inclure_optionnels = false);
/// The same for the lines below a kit: none when it has no component.
std::vector<BesoinComposant> lignes_composants(DatabaseWorker& db, const std::string& kit_code, double quantite);

/// What an article costs by its record, or by those of its components; 0 for a kit without any.
double cout_revient(DatabaseWorker& db, const std::string& article_code, bool inclure_optionnels = false);
/// How many whole kits the stock of a depot, or of all that the user may look into, allows.
double quantite_assemblable(DatabaseWorker& db, const std::string& article_code, std::string_view depot_code = {});

// Kits on documents -------------------------------------------------------------------------------------------

enum class Effet { AUCUN, SORTIE, ENTREE };
/// Of documents of this type on the stock, orders included; `suivi` is as in `effet_stock::du_type`.
Effet effet_stock(DatabaseWorker& db, std::string_view type_document, std::optional<bool> suivi = {});
/// The refusal of a kit on a document that brings goods in.
std::string message_refus_entree(std::string_view article_code);

/// What the rows of `lignes_documents` take out, or would: a kit counts through the lines of its components, else through
/// its composition.
Besoins besoins_sortie(DatabaseWorker& db, const std::vector<Row>& lignes);
/// Does entry show the lines of components? As the kit says, else the options.
bool afficher_composants_par_defaut(DatabaseWorker& db);
bool afficher_composants(DatabaseWorker& db, std::string_view kit_code);

}  // namespace articles_composes_service

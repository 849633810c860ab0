/*
 * Holds the table of tab screens and turns a row of it into a window. A caller finds a row by
 * identifier with `trouver`, then hands it to `creer`, which runs the row's factory or, where
 * there is none, builds a page announcing the screen. The two outcomes differ: an unknown
 * identifier gives null, while a known one without a screen still gives a window.
 */
#include "ui/accueil/ecrans.h"

#include "ui/accueil/premiers_pas.h"
#include "ui/listes.h"
#include "ui/outils/cartes.h"
#include "ui/postes/messagerie_panel.h"
#include "ui/postes/postes_connectes_panel.h"
#include "ui/tarification/type_taxe_panel.h"
#include "utils/langues.h"

#include <algorithm>

namespace ecrans {

// An identifier stands here once, as `trouver` stops at the first match and a second row bearing
// it would never be reached. Titles may repeat: `paie` and `bulletins_paie` both read "Bulletins
// paie".
const std::vector<Ecran> TOUS = {
    {"dashboard", a_traduire("Tableau de bord"), fabrique<PremiersPas>},
    {"clients", a_traduire("Clients"), fabrique<LISTE_CLIENTS>},
    {"encaissements", a_traduire("Paiements reçus")},
    {"promotions", a_traduire("Promotions")},
    {"caisse", a_traduire("Caisse")},
    {"tickets_pos", a_traduire("Tickets de caisse")},
    {"projets", a_traduire("Projets")},
    {"abonnements", a_traduire("Abonnements")},
    {"articles_abonnement", a_traduire("Articles d'abonnement")},
    {"postes_connectes", a_traduire("Postes connectés"), fabrique<PostesConnectesPanel>},
    {"messagerie", a_traduire("Messagerie"), fabrique<MessageriePanel>},
    {"fournisseurs", a_traduire("Fournisseurs"), fabrique<LISTE_FOURNISSEURS>},
    {"paiements", a_traduire("Paiements émis")},
    {"stock", a_traduire("Articles & Stock")},
    {"mouvements", a_traduire("Mouvements de stock")},
    {"journal_stock", a_traduire("Journal de stock")},
    {"inventaire", a_traduire("Livre d'inventaire")},
    {"familles", a_traduire("Familles"), fabrique<LISTE_FAMILLES>},
    {"lots", a_traduire("Lots & péremption")},
    {"journal", a_traduire("Journal")},
    {"journaux", a_traduire("Journaux")},
    {"journal_ventes", a_traduire("Journal Ventes")},
    {"journal_achats", a_traduire("Journal Achats")},
    {"journal_depenses", a_traduire("Journal Dépenses")},
    {"journal_caisse", a_traduire("Journal Caisse")},
    {"journal_retours", a_traduire("Journal Retours")},
    {"journal_ecritures", a_traduire("Journal Écritures")},
    {"plan_comptable", a_traduire("Plan comptable")},
    {"taxes", a_traduire("Taxes & Impôts"), fabrique<TypeTaxePanel>},
    {"depenses", a_traduire("Dépenses"), fabrique<LISTE_DEPENSES>},
    {"exercices", a_traduire("Exercices")},
    {"grands_livres", a_traduire("Grands livres")},
    {"grand_livre_clients", a_traduire("GL Clients")},
    {"grand_livre_fournisseurs", a_traduire("GL Fournisseurs")},
    {"grand_livre_stocks", a_traduire("GL Stocks")},
    {"balances", a_traduire("Balances")},
    {"employes", a_traduire("Employés")},
    {"paie", a_traduire("Bulletins paie")},
    {"bulletins_paie", a_traduire("Bulletins paie")},
    {"rubriques", a_traduire("Rubriques paie")},
    {"rapports_ventes", a_traduire("Rapports Ventes")},
    {"rapports_achats", a_traduire("Rapports Achats")},
    {"rapports_finances", a_traduire("Rapports Finances")},
    {"rapports_clients", a_traduire("Rapports Clients")},
    {"rapports_fournisseurs", a_traduire("Rapports Fournisseurs")},
};

// The search goes row by row from the top. The pointer leads into `TOUS` itself, which is
// constant, so it can be kept and must not be deleted.
const Ecran* trouver(std::string_view id) {
    const auto it = std::find_if(TOUS.begin(), TOUS.end(), [&](const Ecran& e) { return e.id == id; });
    return it == TOUS.end() ? nullptr : &*it;
}

// For "clients" the factory runs; "promotions" has none and gets the page below under its own
// title. Either way the window is made with `parent`.
wxWindow* creer(const Ecran& ecran, wxWindow* parent, DatabaseWorker& db) {
    if (ecran.creer) return ecran.creer(parent, db);
    return new ui::PlaceholderPanel(parent, ecran.titre, "Cet écran arrive dans une prochaine version.");
}

}  // namespace ecrans

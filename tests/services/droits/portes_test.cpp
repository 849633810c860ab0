// Every act of the services that writes is a door, whoever knocks: a window, a phone, an import. None can forget to ask: what it
// writes would fail in any test (`services/droits/acte.h`). Here each is tried without its right, and with that alone.

#include "modules/types_documents.h"
#include "services/abonnements/abonnements_durees.h"
#include "services/abonnements/abonnements_facturation.h"
#include "services/abonnements/abonnements_reglages.h"
#include "services/abonnements/abonnements_service.h"
#include "services/abonnements/abonnements_suivi.h"
#include "services/articles/articles_abonnement.h"
#include "services/articles/codes_barres.h"
#include "services/articles/familles_service.h"
#include "services/articles/fichiers_articles.h"
#include "services/caisse/caisse_de_test.h"
#include "services/caisse/caissiers.h"
#include "services/compta/comptabilisation.h"
#include "services/compta/ecritures_service.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/reapprovisionnement.h"
#include "services/documents/regles_documents.h"
#include "services/documents/sections_documents.h"
#include "services/documents/types_visibles.h"
#include "services/donnees/allegement_photos.h"
#include "services/donnees/copie_base.h"
#include "services/donnees/deplacement_fichiers.h"
#include "services/donnees/donnees_demo.h"
#include "services/donnees/fichiers_orphelins.h"
#include "services/donnees/parametres_transfert.h"
#include "services/donnees/purge_service.h"
#include "services/donnees/sauvegarde_service.h"
#include "services/donnees/transfert_tables.h"
#include "services/droits/acces.h"
#include "services/droits/fiches.h"
#include "services/paie/bulletins_service.h"
#include "services/paie/paie_pays_service.h"
#include "services/parametres/assistant_config.h"
#include "services/postes/commandes.h"
#include "services/postes/messages.h"
#include "services/postes/verrous.h"
#include "services/projets/parts_bulletins.h"
#include "services/projets/projets_service.h"
#include "services/reglements/depenses_service.h"
#include "services/reglements/reglements_service.h"
#include "services/reglements/tresorerie_service.h"
#include "services/stock/comptages_service.h"
#include "services/stock/inventaire_service.h"
#include "services/stock/lots_service.h"
#include "services/stock/regularisation_pmp.h"
#include "services/tarification/tarifs_service.h"
#include "services/tarification/taxes_service.h"
#include "services/traduction/traduction_client.h"

#include <thread>

namespace {

using Droits = std::map<std::string, Permissions>;

// One act behind a right. The name shows in the failure message, the rights feed the role that
// must be able to do it, and the function performs the act when a test calls it. The same list
// serves both tests: the first expects a refusal from each door, the second expects none.
struct Porte {
    const char* nom;
    // Keyed by resource name, as role() takes them. An act that asks for several rights needs them
    // all here, as projets sortie does with three resources, because the role made in the second
    // test holds nothing else.
    Droits droits;  // that open it; none: administrators alone
    // Captures the fixture, so it may be called only while the fixture lives. Nothing in it is
    // evaluated before the call: rbac().user_id() gives the user of that moment, not of the moment
    // the list was built.
    std::function<void()> pousser;
};

// Some doors have a record made here behind them: an invoice, a quote, a ticket, an expense, a
// client or a project. Others name codes that this class does not create, such as T, R1 or B1.
// That is enough, because the right must be asked for before a missing record is reported, and a
// missing record counts as having passed the door.
class Portes : public CaisseDeTest {
protected:
    // Builds the data that the doors act on. The order counts: modules first, then the article,
    // then the documents and the sale that name it, with the till opened before the sale.
    Portes() {
        // Switches on payroll, projects, subscriptions and the till, so that their doors are not
        // tried with the module off.
        for (const char* module :
             {"module_paie_rh_actif", "module_projets_actif", "module_abonnements_actif", "module_caisse_actif"})
            option(module, 1);
        article("RIZ", 1000, 10);
        // The document doors work on this number: they add lines and titles to it, validate it,
        // copy it, then cancel and delete it.
        facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 1}}});
        // Kept apart from the invoice because the door that transforms needs a document of another
        // type to turn into a FACTURE_VENTE.
        devis = enregistrer("DEVIS_PROFORMA", {{{"article_code", "RIZ"}, {"quantite", 1}}});
        ouvrir(1000);
        // The id is kept for the two doors that cancel the ticket and invoice it.
        ticket = vendre({{"RIZ", 1}}).id();
        creer(PROJETS, {{"code", "P1"}, {"libelle", "Puits"}});
        // The key alone is kept: the doors that change or delete the client load a fresh record
        // with it.
        client = creer(CLIENTS, {{"code", "C1"}, {"raison_sociale", "Client"}}).cle();
        // The expense needs a category, which is created within the call itself and gives its
        // code. The result is the identifier that the door for cancelling an expense takes.
        depense = depenses_service::enregistrer(
            db, {.categorie_code = creer(CATEGORIES_DEPENSES, {{"code", "BANC"}, {"libelle", "Banc"}}).texte("code"),
                 .montant = 1,
                 .mode_code = "ESP"});
    }

    // Builds the list anew at each call. The second test runs the doors in this order on one
    // database, so a door may find what an earlier one left: the till is closed for good before
    // the doors that sell, and the invoice is deleted before those of projects. Such a refusal is
    // not one for want of a right. Give a new door the least rights that open it.
    std::vector<Porte> portes() {
        using namespace mouvements_service;
        // Rights shared by several doors. Each Porte copies its own, so the list outlives these
        // names, but the functions in it must not use them: they run after this method has
        // returned. Here vendre hides the method of the same name, hence this->vendre in the door
        // that sells.
        const Droits modifier_pieces = {{"entetes_documents", {"UPDATE"}}}, articles = {{"articles", {"UPDATE"}}},
                     caisses = {{"sessions_caisse", {"UPDATE"}}}, vendre = {{"tickets_pos", {"CREATE"}}},
                     payer = {{"reglements", {"CREATE"}}}, tarifs = {{"types_tarifs", {"UPDATE"}}},
                     mouvements = {{"mouvements_stock", {"CREATE"}}}, abonnements = {{"abonnements", {"UPDATE"}}},
                     traduire = {{"param_traduction", {"LIST"}}};
        return {
            // Records
            {"fiches lister", {{"clients", {"LIST"}}}, [&] { fiches::lister(db, CLIENTS); }},
            {"fiches compter", {{"clients", {"LIST"}}}, [&] { fiches::compter(db, CLIENTS); }},
            {"fiches lire", {{"clients", {"VIEW"}}}, [&] { fiches::lire(db, CLIENTS, client); }},
            {"fiches créer",
             {{"clients", {"CREATE"}}},
             [&] {
                 BaseModel neuf(db, CLIENTS, {{"code", "C2"}, {"raison_sociale", "Neuf"}});
                 // Without the right this throws and the expectation is not reached. With it the
                 // save must also succeed: a plain false, which est_fermee cannot see, fails the
                 // test here.
                 EXPECT_TRUE(fiches::enregistrer(neuf));
             }},
            {"fiches modifier",
             {{"clients", {"UPDATE"}}},
             [&] {
                 // The client must exist for this door to be tried at all: value() on an empty
                 // result throws, and est_fermee would take that for an open door.
                 auto fiche = modeles::par_cle(db, CLIENTS, client).value();
                 EXPECT_TRUE(fiches::enregistrer_colonnes(fiche.mettre("ville", "Oyem"), {"ville"}));
             }},
            {"fiches supprimer",
             {{"clients", {"DELETE"}}},
             [&] {
                 // DELETE is enough on its own: the role that opens this door has no right to view
                 // or list the client.
                 auto fiche = modeles::par_cle(db, CLIENTS, client).value();
                 // In the second test this may remove C1 for the doors further down that name it;
                 // a refusal for a missing client still counts as open there.
                 fiches::supprimer(fiche);
             }},
            // Access
            {"fiches compte",
             {},
             [&] {
                 // A user account goes through the same fiches::enregistrer as a client, but this
                 // door is listed without rights, for administrators alone.
                 BaseModel compte(db, UTILISATEURS, {{"login", "intrus"}});
                 // The result is ignored, unlike for a client: the record holds nothing but a
                 // login and may be rejected for its content, which is already past the door.
                 std::ignore = fiches::enregistrer(compte);
             }},
            {"acces rôles", {}, [&] { acces::definir_roles(db, rbac().user_id(), {1}); }},
            {"acces permissions", {}, [&] { acces::definir_permissions(db, 1, {}); }},
            {"acces dépôts", {}, [&] { acces::definir_droits_depots(db, rbac().user_id(), {}); }},
            {"canaux", {}, [&] { acces::definir_retraits(db, 1, {}); }},
            {"verrous forcer", {}, [&] { verrous::forcer(db, 1); }},
            {"commandes ordonner", {}, [&] { commandes::ordonner(db, "x", commandes::ARRETER, ""); }},
            {"messages à tous", {}, [&] { messages::envoyer_a_tous(db, "Bonjour"); }},
            {"types de documents", {}, [&] { types_visibles::definir(db, {}); }},
            // Prices and taxes
            {"tarifs affecter article", tarifs, [&] { tarifs_service::affecter_article(db, "T", "RIZ"); }},
            {"tarifs retirer article", tarifs, [&] { tarifs_service::retirer_article(db, "T", "RIZ"); }},
            {"tarifs affecter client", tarifs, [&] { tarifs_service::affecter_client(db, "T", "C1"); }},
            {"tarifs retirer client", tarifs, [&] { tarifs_service::retirer_client(db, "T", "C1"); }},
            {"tarifs défaut", tarifs, [&] { tarifs_service::definir_defaut_appli(db, ""); }},
            {"tarifs prix", articles, [&] { tarifs_service::definir_prix(db, "T", "RIZ", 1, 1); }},
            {"taxes régime", {{"types_taxes", {"UPDATE"}}}, [&] { taxes_service::enregistrer_regime(db, {}); }},
            // Articles
            {"kits composer", articles, [&] { articles_composes_service::enregistrer_composition(db, "RIZ", {}); }},
            {"kits défaire", articles, [&] { articles_composes_service::supprimer_composition(db, "RIZ"); }},
            {"codes-barres", articles, [&] { codes_barres::attribuer(db, {}); }},
            {"photos alléger", articles, [&] { allegement_photos::alleger(db); }},
            {"fichiers joindre", articles, [&] { fichiers_articles::joindre(db, "RIZ", "image_1", "/nulle/part"); }},
            {"fichiers retirer", articles, [&] { fichiers_articles::retirer(db, "RIZ", "image_1"); }},
            {"fichiers écarter", articles, [&] { fichiers_orphelins::ecarter(db, {}); }},
            {"articles sans stock", articles, [&] { familles_service::repercuter_vente_negative(db, true); }},
            {"familles au comptoir", articles, [&] { familles_service::repercuter_disponible_pos(db, "F", true); }},
            // Stock
            {"stock entrée", mouvements, [&] { creer_entree(db, {"RIZ", DEPOT, 1}); }},
            {"stock sortie", mouvements, [&] { creer_sortie(db, {"RIZ", DEPOT, 1}); }},
            {"stock transfert", mouvements, [&] { creer_transfert(db, {"RIZ", DEPOT, "D2", 1}); }},
            {"lots corriger",
             {{"lots_articles", {"UPDATE"}}},
             [&] { lots_service::corriger_peremption(db, "RIZ", "L1", "2027-01-01"); }},
            {"stock déstocker", mouvements, [&] { lots_service::destocker_lot(db, "RIZ", "L1"); }},
            {"inventaire", {{"saisie_inventaire", {"LIST"}}}, [&] { inventaire_service::enregistrer(db, DEPOT, {}); }},
            {"inventaire du mobile", {{"saisie_inventaire", {"LIST"}}}, [&] { comptages_service::valider_comptages(db, {1}); }},
            {"coûts",
             {{"saisie_inventaire", {"LIST"}}, {"rapports_finances", {"LIST"}}},
             [&] { regularisation_pmp::regulariser(db, {}); }},
            {"réapprovisionner",
             {{"articles", {"LIST"}}, {"entetes_documents", {"CREATE"}}},
             [&] { reapprovisionnement::creer_commandes(db, {}, DEPOT); }},
            // The till
            {"caisse ouvrir", vendre, [&] { sessions_caisse::ouvrir(db, caisse); }},
            {"caisse fermer", vendre, [&] { sessions_caisse::fermer(db, session); }},
            {"caisse rouvrir", vendre, [&] { sessions_caisse::rouvrir(db, session); }},
            {"caisse mouvement", caisses, [&] { sessions_caisse::enregistrer(db, session, {.montant = 1, .libelle = "x"}); }},
            {"caisse corriger", caisses, [&] { sessions_caisse::corriger(db, 1, 1); }},
            {"caisse clôturer", caisses, [&] { sessions_caisse::cloturer(db, session); }},
            {"caissiers", caisses, [&] { caissiers::affecter(db, caisse, {}); }},
            {"tickets vendre", vendre, [&] { this->vendre({{"RIZ", 1}}); }},
            {"tickets en attente", vendre, [&] { tickets_attente::mettre(db, {.session_id = session, .panier = {{"RIZ", 1}}}); }},
            {"tickets rappeler", vendre, [&] { tickets_attente::rappeler(db, 1, session); }},
            {"tickets jeter", vendre, [&] { tickets_attente::supprimer(db, 1); }},
            {"tickets annuler", {{"tickets_pos", {"DELETE"}}}, [&] { tickets_service::annuler(db, ticket, "x"); }},
            {"tickets facturer", {{"entetes_documents", {"CREATE"}}}, [&] { factures_tickets::facturer(db, {ticket}); }},
            // Documents
            {"pièces créer",
             {{"entetes_documents", {"CREATE"}}},
             [&] { documents_recus::enregistrer(db, recu("DEVIS_PROFORMA", {})); }},
            {"pièces modifier", modifier_pieces, [&] { documents_recus::enregistrer(db, {.numero = facture}); }},
            {"pièces ligne", modifier_pieces,
             [&] {
                 // Three steps behind one door: read the header, set a line, save. est_fermee
                 // wraps the whole, so a refusal at whichever step counts, and UPDATE alone must
                 // carry through all three.
                 DocumentEnCours piece(db, regles_documents::lire_entete(db, facture));
                 piece.poser({});
                 piece.enregistrer();
             }},
            {"pièces titre", modifier_pieces, [&] { sections_documents::ajouter(db, facture, "Titre", 1); }},
            {"pièces renommer", modifier_pieces, [&] { sections_documents::renommer(db, facture, 1, "Titre"); }},
            {"pièces ôter un titre", modifier_pieces, [&] { sections_documents::supprimer(db, facture, 1); }},
            {"pièces déplacer", modifier_pieces,
             [&] { sections_documents::deplacer(db, facture, 1, sections_documents::Vers::BAS); }},
            {"pièces valider", modifier_pieces, [&] { documents_service::valider(db, facture); }},
            {"pièces dupliquer",
             {{"entetes_documents", {"CREATE", "VIEW"}}},
             [&] { documents_service::dupliquer(db, facture, "FACTURE_VENTE"); }},
            {"pièces transformer",
             {{"entetes_documents", {"CREATE", "UPDATE", "VIEW"}}},
             [&] { documents_service::transformer(db, devis, "FACTURE_VENTE"); }},
            {"pièces annuler", modifier_pieces, [&] { documents_service::annuler(db, facture, "x"); }},
            {"pièces supprimer", {{"entetes_documents", {"DELETE"}}}, [&] { documents_service::supprimer(db, facture); }},
            // Money
            {"règlements", payer, [&] { reglements_service::regler(db, reglements_service::AVANCE, {"C1", 1, "ESP"}); }},
            {"règlements choisis", payer, [&] { reglements_service::enregistrer(db, {}, {}); }},
            {"règlements affecter", {{"reglements", {"UPDATE"}}}, [&] { reglements_service::affecter(db, "R1", {}, ""); }},
            {"règlements annuler", {{"reglements", {"UPDATE"}}}, [&] { reglements_service::annuler(db, "R1", "x"); }},
            {"dépenses", {{"depenses", {"CREATE"}}}, [&] { depenses_service::enregistrer(db, {"LOYER", 1, "ESP"}); }},
            {"dépenses annuler", {{"depenses", {"UPDATE"}}}, [&] { depenses_service::annuler(db, depense, "x"); }},
            {"dépenses catégorie", {{"categories_depenses", {"CREATE"}}}, [&] { depenses_service::creer_categorie(db, "Eau"); }},
            {"exercice clôturer", {{"exercices_comptables", {"UPDATE"}}}, [&] { ecritures_service::cloturer(db, "EX", false); }},
            {"exercice rouvrir", {{"exercices_comptables", {"UPDATE"}}}, [&] { ecritures_service::reouvrir(db, "EX"); }},
            {"écritures saisir", {{"ecritures_comptables", {"CREATE"}}}, [&] { ecritures_service::enregistrer(db, {}); }},
            {"écritures corriger",
             {{"ecritures_comptables", {"UPDATE"}}},
             [&] { ecritures_service::enregistrer(db, {.exercice_code = "EX", .numero = "1"}); }},
            {"écritures supprimer", {{"ecritures_comptables", {"DELETE"}}}, [&] { ecritures_service::supprimer(db, "EX", "1"); }},
            {"écritures générer",
             {{"ecritures_comptables", {"CREATE"}}},
             [&] { comptabilisation::generer(db, {.debut = "2026-01-01", .fin = "2026-01-02"}); }},
            {"écritures comptes", {{"ecritures_comptables", {"UPDATE"}}}, [&] { comptes_defaut::enregistrer(db, {}); }},
            {"trésorerie apport", payer, [&] { tresorerie_service::apport(db, "ESP", 1); }},
            {"trésorerie retrait", payer, [&] { tresorerie_service::retrait(db, "ESP", 1); }},
            {"trésorerie départ", payer, [&] { tresorerie_service::solde_de_depart(db, "AIRTEL", 1); }},
            {"trésorerie transfert", payer, [&] { tresorerie_service::transfert(db, "ESP", "AIRTEL", 1); }},
            {"portefeuille créer",
             {{"modes_paiement", {"CREATE"}}},
             [&] { tresorerie_service::ajouter_portefeuille(db, "Coffre", "AUTRE"); }},
            {"portefeuille renommer",
             {{"modes_paiement", {"UPDATE"}}},
             [&] { tresorerie_service::renommer_portefeuille(db, "AIRTEL", "A"); }},
            {"portefeuille activer",
             {{"modes_paiement", {"UPDATE"}}},
             [&] { tresorerie_service::activer_portefeuille(db, "AIRTEL", false); }},
            {"portefeuille nature",
             {{"modes_paiement", {"UPDATE"}}},
             [&] { tresorerie_service::changer_type_portefeuille(db, "AIRTEL", "AUTRE"); }},
            {"portefeuille supprimer",
             {{"modes_paiement", {"DELETE"}}},
             [&] { tresorerie_service::supprimer_portefeuille(db, "AIRTEL"); }},
            // Pay
            {"paie créer", {{"bulletins_paie", {"CREATE"}}}, [&] { bulletins_service::enregistrer(db, {.employe_code = "E1"}); }},
            {"paie payer", {{"bulletins_paie", {"UPDATE"}}}, [&] { bulletins_service::payer(db, "B1", 1); }},
            {"paie solder", {{"bulletins_paie", {"UPDATE"}}}, [&] { bulletins_service::solder(db, "B1"); }},
            {"paie supprimer",
             {{"bulletins_paie", {"DELETE"}}},
             [&] { bulletins_service::supprimer(db, {{"numero", "B1"}}, {}); }},
            {"paie rubriques", {{"rubriques_paie", {"CREATE", "UPDATE"}}}, [&] { paie_pays_service::appliquer(db, {}, {"SB"}); }},
            // Projects
            {"projets créer",
             {{"projets", {"CREATE"}}},
             [&] {
                 BaseModel projet(db, PROJETS, {{"libelle", "Route"}});
                 // The save must succeed with CREATE alone and no code given; a project rejected
                 // for its content fails the test here.
                 EXPECT_TRUE(projets_service::enregistrer(projet, {}));
             }},
            {"projets clôturer", {{"projets", {"UPDATE"}}}, [&] { projets_service::cloturer(db, "P1"); }},
            {"projets rouvrir", {{"projets", {"UPDATE"}}}, [&] { projets_service::rouvrir(db, "P1"); }},
            {"projets rattacher",
             {{"projets", {"LIST"}}, {"projets_affectation", {"LIST"}}},
             [&] { projets_service::rattacher_document(db, facture, "P1"); }},
            {"projets sortie",
             {{"projets", {"LIST"}}, {"projets_affectation", {"LIST"}}, {"mouvements_stock", {"CREATE"}}},
             [&] { projets_service::sortir_du_stock(db, "P1", {"RIZ", DEPOT, 1}); }},
            {"projets paie",
             {{"projets", {"LIST"}}, {"projets_affectation", {"LIST"}}},
             [&] { parts_bulletins::rattacher(db, "P1", {}); }},
            // Subscriptions
            {"abonnements créer", {{"abonnements", {"CREATE"}}}, [&] { abonnements_service::enregistrer(db, {}, {}); }},
            {"abonnements modifier", abonnements, [&] { abonnements_service::enregistrer(db, {}, {}, 1); }},
            {"abonnements suspendre", abonnements, [&] { abonnements_service::suspendre(db, 1); }},
            {"abonnements reprendre", abonnements, [&] { abonnements_service::reprendre(db, 1); }},
            {"abonnements résilier", abonnements, [&] { abonnements_service::resilier(db, 1, {}); }},
            {"abonnements réactiver", abonnements, [&] { abonnements_service::reactiver(db, 1); }},
            {"abonnements facturer",
             {{"abonnements", {"LIST"}}, {"entetes_documents", {"CREATE"}}},
             [&] { abonnements_facturation::facturer(db, {}); }},
            {"abonnements ignorer", abonnements, [&] { abonnements_facturation::ignorer(db, {}, "x"); }},
            {"abonnements libérer", abonnements, [&] { abonnements_facturation::liberer(db, 1); }},
            {"abonnements noter",
             {{"abonnements", {"LIST"}}, {"entetes_documents", {"LIST"}}},
             [&] { abonnements_suivi::noter(db, {}); }},
            {"abonnements options", {{"abonnements_options", {"LIST"}}}, [&] { abonnements_reglages::enregistrer(db, {}); }},
            {"abonnements grille", articles, [&] { abonnements_durees::enregistrer_grille(db, "RIZ", {}); }},
            {"abonnements barème", {{"abonnements_options", {"LIST"}}}, [&] { abonnements_durees::enregistrer_bareme(db, {}); }},
            {"abonnements familles", {{"familles_articles", {"UPDATE"}}}, [&] { articles_abonnement::definir(db, "F", true); }},
            // The company
            {"réglages",
             {{"param_options", {"UPDATE"}}},
             [&] {
                 // An empty list suffices: the right must be asked for before the service finds
                 // that there is nothing to write. The same holds for the doors that are given {}.
                 std::vector<reglages_service::Ecriture> rien;
                 reglages_service::enregistrer(db, "param_options", rien);
             }},
            {"réglages de départ",
             {{"parametres_societe", {"UPDATE"}}},
             [&] {
                 // Empty again, but the right differs: these first settings are guarded by
                 // parametres_societe, not by param_options.
                 std::vector<reglages_service::Ecriture> rien;
                 assistant_config::enregistrer(db, rien);
             }},
            {"réglages importer", {{"param_sauvegarde", {"UPDATE"}}}, [&] { parametres_transfert::appliquer(db, {}); }},
            {"données importer",
             {{"import_donnees", {"LIST"}}, {"clients", {"CREATE"}}},
             [&] { transfert_tables::importer(db, {.table = "clients"}, true); }},
            {"données exporter",
             {{"export_donnees", {"LIST"}}, {"clients", {"LIST"}}},
             [&] { transfert_tables::exporter(db, "clients", {"code"}, base.dossier() / "x.xlsx"); }},
            {"données copier",
             {{"sauvegarde_base", {"LIST"}}},
             [&] { copie_base::copier({db.moteur(), base.params()}, base.dossier() / "copie.db"); }},
            {"données copier d'elles-mêmes",
             {{"param_sauvegarde", {"UPDATE"}}},
             [&] { sauvegarde_service::enregistrer_reglages({}); }},
            {"données restaurer",
             {{"restauration_base", {"LIST"}}},
             [&] { copie_base::restaurer({db.moteur(), base.params()}, base.dossier() / "absente.db"); }},
            {"données purger", {{"purge_donnees", {"LIST"}}}, [&] { purge_service::purger(db, false); }},
            {"données journal", {{"purge_donnees", {"LIST"}}}, [&] { purge_service::purger_journal(db, ""); }},
            {"données de démonstration", {{"donnees_demo", {"LIST"}}}, [&] { donnees_demo::retirer(db, {}); }},
            {"fichiers déplacer", {{"parametres_societe", {"UPDATE"}}}, [&] { deplacement_fichiers::changer(db, ""); }},
            {"traductions enregistrer", traduire, [&] { traduction_service::enregistrer("wo", "Oui", "Waaw"); }},
            {"traductions retirer", traduire, [&] { traduction_service::retirer("wo", "Oui"); }},
            {"traductions envoyer", traduire, [&] { traduction_client::envoyer("wo", {}, {}, "http://127.0.0.1:1"); }},
        };
    }

    std::string facture, devis, depense;
    std::int64_t ticket = 0;
    Value client;
};
SUR_SQLITE(Portes);

/// Whether the act was refused for want of a right; any other refusal stands behind the door.
bool est_fermee(const Porte& porte) {
    // Three outcomes give two answers. An act refused with DROIT_REFUSE is a closed door. An act
    // that went through, or was stopped by another error such as an unknown tariff, is an open
    // one. A service that writes without asking also lands among the open ones, whether the write
    // passes or throws std::logic_error, and so fails the first test.
    try {
        porte.pousser();
    } catch (const ErreurMetier& e) {
        // The string_view makes this a comparison of characters, even if code() returns a plain
        // char pointer.
        return e.code() == std::string_view("DROIT_REFUSE");
    } catch (const std::exception&) {
    }
    return false;
}

}  // namespace

// Tries the list twice without rights: as a user who holds no role, then from a thread where
// nobody is logged in. The refusal must come before the first write, so the second pass still
// finds the data it needs.
TEST_P(Portes, nul_n_ecrit_sans_le_droit) {
    // A copy, since the session's user is about to be replaced and is needed again below.
    const Row awa = rbac().user();
    const Row sans_droit = utilisateur("rose");
    rbac().login(db, sans_droit);
    // EXPECT rather than ASSERT: an open door is reported by name and the rest are still tried.
    for (const auto& porte : portes()) EXPECT_TRUE(est_fermee(porte)) << porte.nom;

    // A thread works for nobody until it says for whom, whoever sits at the desk.
    rbac().login(db, awa);
    // The temporary jthread joins in its destructor, at the end of this statement. So the thread
    // is over before the fixture goes, and the two threads do not use the database at the same
    // time.
    std::jthread([&] {
        // The list is run inside the thread, so the checks and rbac().user_id() look at the
        // session as this thread sees it, with nobody in it, not at awa's.
        for (const auto& porte : portes()) EXPECT_TRUE(est_fermee(porte)) << porte.nom << " (fil)";
    });
}

// Gives each door an account of its own whose role holds just the rights listed, and expects no
// refusal for want of a right. A right missing from the list, or a service that starts to ask for
// more, fails here.
TEST_P(Portes, chacune_s_ouvre_a_qui_a_le_droit) {
    const auto toutes = portes();
    for (std::size_t i = 0; i < toutes.size(); ++i) {
        // The index makes the names unique: door 0, fiches lister, gives a role R0 with LIST on
        // clients and a user R0.
        const std::string nom = "R" + std::to_string(i);
        // An empty list of rights makes the role an administrator: fiches compte, at index 6, is
        // the first such door.
        role(nom, toutes[i].droits, toutes[i].droits.empty());
        // The user takes the role's code as login; the role must exist first, since it is looked
        // up by that code.
        const Row qui = utilisateur(nom, {nom});
        // Attaches the user to the till, so that the till doors are not tried by a stranger to it.
        db.insert("utilisateurs_caisses", {{"utilisateur_id", qui["id"]}, {"caisse_id", caisse}});
        // Comes after the role and the till link are written, so that the session starts with both
        // in place.
        rbac().login(db, qui);
        // What an act writes stays for the doors that follow. A door that changes its own user's
        // roles, as acces rôles does, touches an account that is not used again.
        EXPECT_FALSE(est_fermee(toutes[i])) << toutes[i].nom;
        // Nobody is logged in while the next account is set up.
        rbac().clear();
    }
}

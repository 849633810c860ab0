/*
 * Tells from its code what a type of document is, and lists the types of the company. The constant
 * table CONNUS describes the known types, and the tests on codes look there or compare fixed
 * codes, without the database. `tous` joins the rows of `types_documents` with CONNUS, and falls
 * back on `deduire` for a code that isn't in it. What the company can set, whether a type is shown
 * and whether it takes payments, is read from the database at each call.
 */
#include "modules/types_documents.h"

#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/reste_a_payer.h"
#include "utils/langues.h"

#include <algorithm>

namespace types_documents {

namespace {

// `titre` and `libelle` go through `tr` when `tous` reads them, while `liste` is handed out in
// French. An empty `libelle` leaves the one in the table.
struct Connu {
    const char *code, *groupe, *panel_id, *titre, *liste, *aide;
    bool commercial = true;
    const char* libelle = "";  // instead of the one in the table
};
// The order counts: `commerciaux` and `listes` return the types as they stand here. RGF alone
// isn't commercial, so it has a list and a help topic but is neither a sale nor a purchase for
// `est_vente` and `est_achat`.
constexpr Connu CONNUS[] = {
    {"DEVIS_PROFORMA", "COMMERCIAL", "devis", a_traduire("Nouveau devis / Proforma"), a_traduire("Devis / Proforma"), "devis"},
    {"BON_COMMANDE_CLI", "COMMERCIAL", "bc_client", a_traduire("Nouveau bon de commande client"), a_traduire("Commandes clients"),
     "commande-client"},
    {"BON_LIVRAISON_CLI", "COMMERCIAL", "bl_client", a_traduire("Nouveau bon de livraison"), a_traduire("Bons de livraison"),
     "livraison"},
    {"FACTURE_VENTE", "COMMERCIAL", "factures_vente", a_traduire("Nouvelle facture de vente"), a_traduire("Factures de vente"),
     "facture-vente"},
    {"RETOUR_VENTE", "COMMERCIAL", "retours_vente", a_traduire("Retour client"), a_traduire("Retours clients"), "retour-vente"},
    {"AVOIR_FINANCIER", "COMMERCIAL", "avoirs", a_traduire("Avoir financier"), a_traduire("Avoirs financiers"), "avoir"},
    {"BON_COMMANDE_FOU", "ACHATS", "bc_fournisseur", a_traduire("Nouveau bon de commande fournisseur"),
     a_traduire("Commandes fournisseurs"), "commande-fou"},
    {"BON_RECEPTION", "ACHATS", "br_fournisseur", a_traduire("Nouveau bon de réception"), a_traduire("Bons de réception"),
     "reception"},
    {"FACTURE_ACHAT", "ACHATS", "factures_achat", a_traduire("Nouvelle facture d'achat"), a_traduire("Factures d'achat"),
     "facture-achat"},
    {"RETOUR_ACHAT", "ACHATS", "retours_achat", a_traduire("Retour fournisseur"), a_traduire("Retours fournisseurs"),
     "retour-achat"},
    {"RGF", "ACHATS", "paiements", a_traduire("Nouveau règlement fournisseur"), a_traduire("Paiements émis"), "paiements-emis",
     false, a_traduire("Paiements")},
};

// Whole codes are compared, so a company's own "MVT_CASSE" isn't covered by the three movements
// here and does appear in `tous`.
constexpr std::string_view HORS_FACTURATION[] = {"PROJET",        "DEPENSE",        "ABONNEMENT",        "INVENTAIRE",
                                                 "MVT_ENTREE",    "MVT_SORTIE",     "MVT_TRANSFERT",     "TICKET_POS",
                                                 "BULLETIN_PAIE", "SESSION_CAISSE", "ECRITURE_COMPTABLE"};

// Null for a code that isn't in the table, so callers test it before reading. The pointer stays
// valid for the whole run.
const Connu* connu(std::string_view code) {
    const auto* trouve = std::find_if(std::begin(CONNUS), std::end(CONNUS), [&](const Connu& t) { return t.code == code; });
    return trouve == std::end(CONNUS) ? nullptr : trouve;
}

// A mark counts wherever it stands in the code, and case matters.
bool contient(std::string_view code, std::initializer_list<std::string_view> marques) {
    return std::any_of(marques.begin(), marques.end(),
                       [&](std::string_view marque) { return code.find(marque) != std::string_view::npos; });
}

/// A type that a company added: its code tells where it belongs.
void deduire(TypeDocument& type) {
    const bool vente = contient(type.code, {"VENTE", "DEVIS", "LIVRAISON_CLI", "COMMANDE_CLI", "AVOIR"});
    const bool achat = contient(type.code, {"ACHAT", "RECEPTION", "COMMANDE_FOU", "RGF"});
    const bool stock = contient(type.code, {"MVT_", "ENTREE_STOCK", "SORTIE_STOCK", "TRANSFERT_STOCK"});
    // A purchase needs a purchase mark and no sale mark; a code without marks is a sale.
    // "FACTURE_ACHAT_IMPORT" gives ACHAT, "FRAIS_DIVERS" gives VENTE.
    type.sens = achat && !vente ? Sens::ACHAT : Sens::VENTE;
    // A stock mark outweighs the side: "MVT_CASSE" goes under STOCK although its `sens` is VENTE.
    type.menu_groupe = stock ? "STOCK" : type.sens == Sens::ACHAT ? "ACHATS" : "COMMERCIAL";
    type.panel_id = minuscules(type.code);
    type.titre = tr("Nouvelle pièce — {code}", {{"code", type.code}});
}

}  // namespace

std::vector<TypeDocument> tous(DatabaseWorker& db) {
    std::vector<TypeDocument> types;
    for (const Row& ligne : db.table("types_documents").order_by("code").get()) {
        TypeDocument type{.code = ligne.texte("code"), .libelle = ligne.texte("libelle")};
        if (type.code == "RGL" || est_hors_facturation(type.code)) continue;  // listed by screens of their own
        // NULL counts as visible, the same rule as in the SQL of `est_visible`; the two have to
        // change together.
        type.est_visible = ligne.est_null("est_visible") || ligne.vrai("est_visible");
        if (const Connu* c = connu(type.code)) {
            type.sens = std::string_view(c->groupe) == "ACHATS" ? Sens::ACHAT : Sens::VENTE;
            type.menu_groupe = c->groupe;
            type.panel_id = c->panel_id;
            type.titre = tr(c->titre);
            type.liste = c->liste;
            // Replaces the label in the table, whatever the company wrote there; of the known
            // types, only RGF has one.
            if (*c->libelle) type.libelle = tr(c->libelle);
        } else {
            deduire(type);
        }
        // The label must be settled before the list name, which falls back on it: a row "X1"
        // without a label gets "X1" for both.
        if (type.libelle.empty()) type.libelle = type.code;
        if (type.liste.empty()) type.liste = type.libelle;
        types.push_back(std::move(type));
    }
    return types;
}

const char* nom_liste(std::string_view code) {
    const Connu* type = connu(code);
    return type ? type->liste : "";
}

// The three stock movements aren't in CONNUS, so they are recognised apart and share one topic.
const char* aide(std::string_view code) {
    const Connu* type = connu(code);
    return type ? type->aide : est_mouvement(code) ? "mouvements" : "";
}

// The views point to string literals, so they outlive the vector.
std::vector<std::string_view> listes() {
    std::vector<std::string_view> listes;
    for (const Connu& type : CONNUS) listes.emplace_back(type.panel_id);
    return listes;
}

bool est_liste(std::string_view panel_id) {
    return std::ranges::any_of(CONNUS, [&](const Connu& type) { return type.panel_id == panel_id; });
}

bool est_hors_facturation(std::string_view code) {
    return std::ranges::find(HORS_FACTURATION, code) != std::end(HORS_FACTURATION);
}

// Built at the first call, then shared: the reference stays valid for the rest of the run.
const std::vector<std::string>& commerciaux() {
    static const std::vector<std::string> codes = [] {
        std::vector<std::string> liste;
        for (const Connu& type : CONNUS)
            if (type.commercial) liste.push_back(type.code);
        return liste;
    }();
    return codes;
}

bool est_commercial(std::string_view code) {
    const Connu* type = connu(code);
    return type && type->commercial;
}

bool est_commande(std::string_view code) {
    return code == "BON_COMMANDE_CLI" || code == "BON_COMMANDE_FOU";
}

bool est_bon(std::string_view code) {
    return code == "BON_LIVRAISON_CLI" || code == "BON_RECEPTION";
}

bool est_facture(std::string_view code) {
    return code == "FACTURE_VENTE" || code == "FACTURE_ACHAT";
}

bool est_mouvement(std::string_view code) {
    return code == "MVT_ENTREE" || code == "MVT_SORTIE" || code == "MVT_TRANSFERT";
}

bool est_achat(std::string_view code) {
    // `est_commercial` has to come first: it is false for an unknown code, for which `connu`
    // returns null.
    return est_commercial(code) && std::string_view(connu(code)->groupe) == "ACHATS";
}

bool est_vente(std::string_view code) {
    // Not simply the opposite of `est_achat`: an unknown code, or RGF, is neither.
    return est_commercial(code) && !est_achat(code);
}

bool est_visible(DatabaseWorker& db, std::string_view code) {
    // A code without a row in the table counts as not shown, unlike a row whose flag is NULL.
    return db.table("types_documents").where("code", "=", code).where_raw("(est_visible IS NULL OR est_visible = 1)").exists();
}

bool accepte_reglement(DatabaseWorker& db, std::string_view code) {
    return db.fetch_scalar("SELECT accept_payment FROM types_documents WHERE code = ?", {code}).vrai();
}

bool se_paie(DatabaseWorker& db, std::string_view code) {
    // The code is tested first, so `accepte_reglement` queries the table only for types that don't
    // give money back.
    return !reste_a_payer::rend_l_argent(code) && accepte_reglement(db, code);
}

}  // namespace types_documents

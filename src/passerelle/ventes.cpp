/*
 * Turns what a phone sends into a basket and payments, has them priced or sold by the services of
 * the till, and gives the result back as JSON. The two entry points that take a basket share one
 * reader, so a basket is accepted or refused alike when it is priced and when it is sold. A sale
 * reads its input, settles the register, opens the session and only then cashes in; refusals are
 * thrown as ErreurMetier. A sale just made and a ticket read later go through the same summary, so
 * the phone gets one shape for both.
 */
#include "passerelle/ventes.h"

#include "base/textes.h"
#include "passerelle/arguments.h"
#include "services/caisse/caissiers.h"
#include "services/caisse/poste_de_vente.h"
#include "services/droits/acte.h"
#include "utils/langues.h"

#include <algorithm>
#include <map>

namespace ventes {

// One bad line refuses the whole basket. A missing quantity counts as 1, whereas a missing
// discount or price stays empty, which pricing can tell from a 0 that was typed.
Panier panier(const Json& corps) {
    const Json lignes = corps.value("lignes", Json());
    if (!lignes.is_array() || lignes.empty()) throw ErreurMetier::saisie(tr("Le panier est vide."), "lignes", "requis");
    arguments::exiger_lignes(lignes);
    Panier panier;
    for (const Json& ligne : lignes) {
        // What is not an object gets an empty code here, and so meets the same refusal as a line
        // that names no article.
        const std::string article = ligne.is_object() ? arguments::texte(ligne, "article_code") : "";
        if (article.empty()) throw ErreurMetier::saisie(tr("Ligne sans article."));
        panier.push_back({.article_code = article,
                          .quantite = arguments::nombre(ligne, "quantite").value_or(1),
                          .remise = arguments::nombre(ligne, "remise"),
                          .prix_ttc = arguments::nombre(ligne, "prix_ttc")});
    }
    return panier;
}

// Drops what is not an object before panier sees it, since panier would refuse the basket for it:
// a list of one line, a null and a 3 gives a basket of one line. An object without article_code is
// kept, and is still refused.
Panier articles(const Json& args) {
    Json lues = {{"lignes", Json::array()}};
    for (const Json& ligne : arguments::liste(args, "lignes"))
        if (ligne.is_object()) lues["lignes"].push_back(ligne);
    arguments::liste(lues, "lignes", true);
    return panier(lues);
}

// An absent, null or empty value means that nothing was received, which is no error here; a filled
// value that is not a list is. Inside the list, entries that are not objects are passed over, and
// a payment without amount counts as 0.
std::vector<tickets_service::Paiement> paiements(const Json& corps) {
    const Json recus = corps.value("paiements", Json());
    if (!recus.is_null() && !recus.is_array() && !recus.empty()) throw ErreurMetier::saisie(tr("Paiements illisibles."));
    std::vector<tickets_service::Paiement> paiements;
    for (const Json& p : recus)
        if (p.is_object())
            paiements.push_back(
                {arguments::texte(p, "mode"), arguments::nombre(p, "montant").value_or(0), arguments::texte(p, "reference")});
    return paiements;
}

// Needs the article's type from outside, because the computed line does not carry it. Empty tariff
// and promotion codes become null, so the phone need not treat an empty text as a code.
static Json en_json(const LigneCalculee& l, const std::string& type_article) {
    const auto ou_rien = [](const std::string& code) { return code.empty() ? Json() : Json(code); };
    Json taxes = Json::array();
    for (const auto& taxe : l.taxes)
        taxes.push_back({{"taxe_code", taxe.taxe_code},
                         {"taux_applique", taxe.taux_applique},
                         {"base_calcul", taxe.base_calcul},
                         {"montant_taxe", taxe.montant_taxe}});
    return {{"article_code", l.article_code},
            {"designation", l.designation},
            {"unite_code", l.unite_code},
            {"quantite", l.quantite},
            {"prix_unitaire_ht", l.prix_unitaire_ht},
            {"prix_unitaire_ttc", l.prix_unitaire_ttc},
            {"taux_remise", l.taux_remise},
            {"montant_remise", l.montant_remise},
            {"remise_max", l.remise_max},
            {"prix_libre", l.prix_libre},
            {"total_ligne_ht", l.total_ligne_ht},
            {"total_taxes_ligne", l.total_taxes_ligne},
            {"total_ligne_ttc", l.total_ligne_ttc},
            {"tarif_code", ou_rien(l.tarif_code)},
            {"promotion_code", ou_rien(l.promotion_code)},
            {"type_article", type_article},
            {"taxes", taxes}};
}

Json tarifer(DatabaseWorker& db, const Json& corps) {
    // It has to have a name: a temporary would end with this statement, before the prices are
    // worked out.
    const Acte acte = poste_de_vente::exiger_vente(db);
    PrixTicket prix(db, arguments::texte(corps, "client_code"));
    const auto lignes = prix.lignes(panier(corps));
    const TotauxTicket t = totaux(lignes);
    // The codes are gathered first so that one query gives the types for the whole basket, instead
    // of one query a line.
    Params codes;
    for (const LigneCalculee& l : lignes) codes.push_back(l.article_code);
    std::map<std::string, std::string> types;
    for (const Row& article : db.find_in("articles", "code", codes))
        types[article.texte("code")] = article.texte("type_article", "BIEN");
    Json sortie = Json::array();
    // The lookup gives an empty type for an article that the query did not bring back; "BIEN"
    // stands in only where the row exists without a type.
    for (const LigneCalculee& l : lignes) sortie.push_back(en_json(l, types[l.article_code]));
    return {{"lignes", sortie},
            {"totaux",
             {{"total_ht", t.total_ht},
              {"total_remise", t.total_remise},
              {"total_net_ht", t.total_net_ht},
              {"total_taxes", t.total_taxes},
              {"total_ttc", t.total_ttc}}}};
}

// Tries the register asked for, then the one set on the phone, then the company's default, then
// the single one the user may use. With 2 and 5 usable and 5 the default, a phone without a
// setting gets 5; if the default is 7, it is passed over and the choice is asked for.
std::int64_t caisse(DatabaseWorker& db, const Contexte& contexte, std::int64_t voulue) {
    const auto caisses = caissiers::caisses_utilisables(db);
    if (!voulue) voulue = contexte.appareil.entier("caisse_id");
    if (voulue) {
        // The phone's own register is held to the same test as one that was asked for. A user who
        // may not use it is refused, not moved silently to another.
        if (std::ranges::find(caisses, voulue, &caissiers::Caisse::id) == caisses.end())
            throw ErreurMetier::droit(tr("Vous ne tenez pas cette caisse."));
        return voulue;
    }
    const Value defaut = db.fetch_scalar("SELECT id FROM caisses WHERE est_par_defaut = 1 AND est_actif = 1");
    if (std::ranges::find(caisses, defaut.entier(), &caissiers::Caisse::id) != caisses.end()) return defaut.entier();
    // No usable register ends here just as several do, so front() below has exactly one to give.
    if (caisses.size() != 1)
        throw ErreurMetier(tr("Choisissez la caisse de ce téléphone (bureau ▸ Appareils mobiles)."), "CAISSE_REQUISE");
    return caisses.front().id;
}

Json vendre(DatabaseWorker& db, const Contexte& contexte, const Json& corps) {
    // Basket, payments and register are settled before a session is opened, so input that is
    // refused leaves no session behind.
    const Panier achats = panier(corps);
    const auto recus = paiements(corps);
    const std::int64_t registre = caisse(db, contexte, arguments::entier(corps, "caisse_id"));
    const Row session = poste_de_vente::ouvrir(db, registre);
    db.bloc([&] { sessions_caisse::retenir(db, session.entier("id")); });  // before the numbers, which a whole holds too
    return resume(
        tickets_service::encaisser(db, {.session_id = session.entier("id"),
                                        .lignes = achats,
                                        .paiements = recus,
                                        .client_code = arguments::texte(corps, "client_code"),
                                        .notes = std::string(premiers_caracteres(arguments::texte(corps, "notes"), 500))}));
}

Json lire(DatabaseWorker& db, std::string_view numero) {
    const Value id = db.fetch_scalar("SELECT id FROM tickets_pos WHERE numero = ?", {numero});
    if (id.est_null()) throw ErreurMetier::introuvable(tr("Vente {numero} introuvable.", {{"numero", numero}}));
    const Ticket ticket = tickets_service::lire(db, id.entier());
    // Who lacks the LIST right may read the tickets that bear their own login. The ticket has to
    // be loaded first, since the login stands in its header.
    if (!rbac().can(poste_de_vente::RESSOURCE, "LIST") && ticket.entete.texte("caissier_login") != rbac().current_login())
        throw ErreurMetier::droit(tr("Vous n'avez pas accès à cette vente."));
    return resume(ticket);
}

Json resume(const Ticket& ticket) {
    const Row& e = ticket.entete;
    Json lignes = Json::array(), paiements = Json::array();
    for (const LigneTicket& l : ticket.lignes)
        lignes.push_back({{"article_code", l.article_code},
                          {"designation", l.designation},
                          {"quantite", l.quantite},
                          {"prix_unitaire_ttc", l.prix_unitaire_ttc},
                          {"taux_remise", l.taux_remise},
                          {"total_ligne_ttc", l.total_ligne_ttc},
                          {"total_taxes_ligne", l.total_taxes_ligne}});
    for (const Ticket::Paiement& p : ticket.paiements)
        paiements.push_back({{"mode", p.mode_code}, {"libelle", p.libelle}, {"montant", p.montant}});
    Json resume = {{"numero", ticket.numero()}, {"date", json::valeur(e["date_ticket"])}};
    // These keep the name of their column. The cashier and the register follow apart because the
    // phone knows them under shorter names.
    for (const char* colonne : {"statut", "client_code", "total_ht", "total_remise", "total_taxes", "total_ttc", "montant_recu",
                                "montant_rendu", "facture_numero"})
        resume[colonne] = json::valeur(e[colonne]);
    resume["caissier"] = json::valeur(e["caissier_login"]);
    resume["caisse"] = json::valeur(e["caisse_libelle"]);
    resume["lignes"] = std::move(lignes);
    resume["paiements"] = std::move(paiements);
    return resume;
}

}  // namespace ventes

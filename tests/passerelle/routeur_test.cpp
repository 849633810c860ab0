/*
 * Plays a phone's requests against the gateway's routes and checks the status, the error code and
 * what is left in the database. A phone first pairs, which gives it a device token, then logs a
 * user in, which gives a session token; the helpers keep both for the requests that follow. Sales
 * carry a request id under which the answer is kept, so that sending one again gives the same
 * answer and no second sale. Dates are moved in the tables where a test would otherwise have to
 * wait.
 */
#include "passerelle/telephone_de_test.h"

#include "base/textes.h"
#include "passerelle/arguments.h"
#include "passerelle/ventes.h"
#include "services/articles/articles_abonnement.h"
#include "services/articles/codes_barres.h"
#include "services/articles/familles_service.h"
#include "services/stock/comptages_service.h"
#include "services/tarification/tarifs_service.h"
#include "services/tarification/taxes_service.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class Telephone : public TelephoneDeTest {};
SUR_CHAQUE_MOTEUR(Telephone);

// The one right to make a sale. Tests also rest on what it leaves out, such as purchase prices and
// suppliers.
const std::map<std::string, Permissions> VENDEUR = {{"tickets_pos", {"CREATE"}}};

Json panier(const char* article, double quantite, double paye) {
    return {{"lignes", {{{"article_code", article}, {"quantite", quantite}}}},
            {"paiements", {{{"mode", "ESP"}, {"montant", paye}}}}};
}

}  // namespace

TEST_P(Telephone, un_code_appaire_un_telephone_une_fois) {
    const auto code = appareils::preparer(db).code;
    ASSERT_EQ(code.size(), 9u);
    std::string tape = minuscules(code);
    // Lower case, with two spaces where one character stood between the two groups of four: a code
    // typed by hand has to pass too.
    tape.replace(4, 1, "  ");
    const Reponse fait = demander("POST", "appairage", {{"code", tape}});
    EXPECT_EQ(fait.statut, 201);
    EXPECT_EQ(fait.corps["societe"], "Chez Awa");
    EXPECT_EQ(appareils::tous(db).front().texte("nom"), "Téléphone");
    EXPECT_EQ(refus(demander("POST", "appairage", {{"code", code}})), "401 CODE_INVALIDE");

    const auto perime = appareils::preparer(db);
    db.update("api_appareils", {{"code_expire_le", "2020-01-01 00:00:00"}}, "id = ?", {perime.appareil_id});
    EXPECT_EQ(refus(demander("POST", "appairage", {{"code", perime.code}})), "401 CODE_INVALIDE");
    // Preparing a new code also clears away the expired one.
    appareils::preparer(db);
    EXPECT_FALSE(db.fetch_one("SELECT id FROM api_appareils WHERE id = ?", {perime.appareil_id}));
}

TEST_P(Telephone, chaque_route_sait_qui_demande) {
    struct Cas {
        const char *methode, *chemin;
    };
    // Asked three times over: by an unknown device, by a paired one without a session, and by a
    // user without rights. A route left out of this list is not checked.
    const std::vector<Cas> routes = {{"DELETE", "session"},
                                     {"GET", "capacites"},
                                     {"GET", "copie/articles"},
                                     {"GET", "stock"},
                                     {"POST", "ventes"},
                                     {"POST", "ventes/tarifer"},
                                     {"GET", "ventes/T-1"},
                                     {"POST", "inventaires/comptages"},
                                     {"POST", "fiches/clients"},
                                     {"PUT", "fiches/clients/A"},
                                     {"GET", "documents"},
                                     {"POST", "documents"},
                                     {"GET", "documents/F-1"},
                                     {"PUT", "documents/F-1"},
                                     {"POST", "op/fiches.enregistrer"},
                                     {"POST", "op/articles.photo"}};
    for (const auto& [methode, chemin] : routes) EXPECT_EQ(refus(demander(methode, chemin)), "401 APPAREIL_INCONNU") << chemin;
    appairer();
    for (const auto& [methode, chemin] : routes) EXPECT_EQ(refus(demander(methode, chemin)), "401 SESSION_INCONNUE") << chemin;
    connecter_mobile("sans", {});
    for (const auto& [methode, chemin] : routes) {
        // DELETE session would close the session that the later routes need, and their answers
        // would turn into 401.
        if (std::string_view(chemin) == "session" || std::string_view(chemin) == "capacites") continue;
        // One body with the fields that these routes want, so that the refusal is about rights and
        // not about something left out. INTROUVABLE is accepted below as well, since no T-1 or F-1
        // exists.
        Json corps = panier("RIZ", 1, 100);
        corps.update(
            {{"id_requete", "requete-1"}, {"depot_code", DEPOT}, {"type_document", "FACTURE_VENTE"}, {"tiers_code", "BINTA"}});
        const Reponse r = demander(methode, chemin, corps);
        EXPECT_THAT(refus(r), testing::AnyOf(HasSubstr("DROIT_REFUSE"), HasSubstr("INTROUVABLE"))) << methode << " " << chemin;
    }

    // An unknown path is 404, a known one with the wrong method 405. An operation's name needs a
    // dot to be a route at all; with one, it is the operation that is unknown.
    EXPECT_EQ(refus(demander("GET", "inconnue")), "404 ROUTE_INCONNUE");
    EXPECT_EQ(refus(demander("PUT", "ventes")), "405 METHODE");
    EXPECT_EQ(refus(demander("POST", "op/sans_point")), "404 ROUTE_INCONNUE");
    EXPECT_EQ(refus(demander("POST", "op/rien.du_tout")), "404 OPERATION_INCONNUE");
    EXPECT_EQ(demander("GET", "sante/").corps["version_protocole"], 2);
}

TEST_P(Telephone, une_session_se_renouvelle_et_se_ferme) {
    appairer();
    connecter_mobile("koffi", VENDEUR);
    const std::string premier = jeton_session;
    EXPECT_EQ(refus(ouvrir_session("koffi", "faux")), "401 IDENTIFIANTS");
    // The right password, but from an address outside the local network, which koffi has no right
    // to.
    EXPECT_EQ(refus(ouvrir_session("koffi", "secret", "41.202.1.1")), "403 DROIT_REFUSE");
    EXPECT_EQ(lire("capacites").statut, 200) << "a refused login leaves the session alone";

    const Json suivante = ouvrir_session("koffi").corps;
    std::swap(jeton_session, const_cast<std::string&>(premier));
    EXPECT_EQ(refus(lire("capacites")), "401 SESSION_INCONNUE") << "one session a phone";
    const Json rafraichir = {{"jeton_rafraichissement", suivante["jeton_rafraichissement"]}};
    const Reponse neuve = demander("POST", "session/rafraichir", rafraichir);
    EXPECT_EQ(neuve.statut, 200);
    EXPECT_EQ(refus(demander("POST", "session/rafraichir", rafraichir)), "401 SESSION_INCONNUE") << "a refresh token serves once";
    // The renewal was a bare request, so its token is put in place by hand.
    jeton_session = neuve.corps["jeton_session"];
    EXPECT_EQ(lire("capacites").corps["canal"], "LAN");
    db.update("api_sessions", {{"expire_le", "2020-01-01 00:00:00"}}, "est_active = 1");
    EXPECT_EQ(refus(lire("capacites")), "401 SESSION_EXPIREE");

    ouvrir_session("koffi");
    const ActeLibre acte;  // of an administrator, at the desk
    BaseModel koffi = *modeles::par_code(db, UTILISATEURS, "koffi");
    // Saving the first name leaves his session open; saving the password hash ends it, even when
    // that column alone is written.
    EXPECT_TRUE(koffi.mettre("prenom", "Koffi").save());
    EXPECT_EQ(lire("capacites").statut, 200);
    EXPECT_TRUE(koffi.mettre("mot_de_passe_hash", hash_password("autre")).save_columns({"mot_de_passe_hash"}));
    EXPECT_EQ(refus(lire("capacites")), "401 SESSION_INCONNUE") << "whoever knew the former password is out";

    // The device is looked at before the session: his session is already gone, yet the answer
    // names the revocation. The phone also gives back its place in postes_connectes.
    appareils::revoquer(db, appareils::tous(db).front().entier("id"));
    EXPECT_EQ(refus(lire("capacites")), "403 APPAREIL_REVOQUE");
    EXPECT_THAT(db.fetch_all("SELECT id FROM postes_connectes WHERE utilisateur_login = 'koffi'"), IsEmpty());
}

TEST_P(Telephone, qui_devine_est_arrete) {
    for (std::size_t i = 0; i < Routeur::ESSAIS_MAX; ++i)
        EXPECT_EQ(demander("POST", "appairage", {{"code", "AAAABBBB"}}).statut, 401);
    // A good code, refused because of the address it comes from. The refusal does not use it up:
    // the same code then passes from another address.
    const auto code = appareils::preparer(db).code;
    EXPECT_EQ(refus(demander("POST", "appairage", {{"code", code}})), "429 TROP_DE_TENTATIVES");
    EXPECT_EQ(demander("POST", "appairage", {{"code", code}}, {}, "192.168.1.8").statut, 201);
}

TEST_P(Telephone, qui_devine_un_mot_de_passe_ferme_son_telephone_et_non_le_compte) {
    appairer();
    connecter_mobile("koffi", VENDEUR);
    const std::string telephone = jeton_appareil, session = jeton_session;
    // Puts all failures the same number of minutes in the past, in place of waiting. A second call
    // does not add to the first: 11 twice is still 11.
    const auto vieillir = [&](int minutes) {
        db.update("api_echecs", {{"echec_le", sessions::decaler(db.maintenant_serveur(), -std::chrono::minutes(minutes))}},
                  "id > 0");
    };
    // A login that does not exist gets the same answer as a wrong password, and counts against the
    // phone just as much.
    for (int i = 0; i < sessions::ECHECS_PERMIS; ++i)
        EXPECT_EQ(refus(ouvrir_session(i % 2 ? "koffi" : "personne", "faux")), "401 IDENTIFIANTS");
    EXPECT_EQ(refus(ouvrir_session("koffi")), "429 TROP_DE_TENTATIVES");
    EXPECT_EQ(lire("capacites").statut, 200) << "who is at work there stays";
    appairer();
    EXPECT_EQ(ouvrir_session("koffi").statut, 201) << "on any other phone";
    EXPECT_EQ(db.fetch_scalar("SELECT tentatives_echec FROM utilisateurs WHERE login = 'koffi'"), Value(0));

    jeton_appareil = telephone;
    // After 11 minutes one more try is allowed. It fails, and from then on 11 minutes are too few,
    // while 21 will do.
    vieillir(11);
    EXPECT_EQ(refus(ouvrir_session("awa", "faux")), "401 IDENTIFIANTS");
    vieillir(11);
    EXPECT_EQ(refus(ouvrir_session("koffi")), "429 TROP_DE_TENTATIVES") << "longer each time";
    vieillir(21);
    EXPECT_EQ(ouvrir_session("koffi").statut, 201);
    for (int i = 0; i < 3; ++i) ouvrir_session("koffi", "oublie");
    EXPECT_EQ(refus(ouvrir_session("koffi")), "429 TROP_DE_TENTATIVES") << "what others mistyped still counts";
    const ActeLibre acte;
    EXPECT_TRUE(modeles::par_code(db, UTILISATEURS, "koffi")->mettre("mot_de_passe_hash", hash_password("neuf")).save());
    EXPECT_EQ(ouvrir_session("koffi", "neuf").statut, 201) << "his new password opens the phone again";
}

TEST_P(Telephone, une_vente_envoyee_deux_fois_est_faite_une_fois) {
    // Without tax, 3 at 1000 are exactly 3000, so 5000 paid gives 2000 back.
    article("RIZ", 1000, 10, {{"non_soumis_taxes", 1}});
    appairer();
    connecter_mobile("koffi", VENDEUR);
    EXPECT_EQ(lire("ventes/tarifer").statut, 404);
    const Json prix = demander("POST", "ventes/tarifer", panier("RIZ", 3, 0)).corps;
    EXPECT_EQ(prix["totaux"]["total_ttc"], 3000);
    for (const char* champ : {"type_article", "taxes", "tarif_code", "promotion_code", "remise_max", "prix_libre", "unite_code"})
        EXPECT_TRUE(prix["lignes"][0].contains(champ)) << champ;

    // A refused sale leaves its id free: the same one serves for the next try.
    EXPECT_EQ(poster("ventes", panier("RIZ", 3, 100), "vente-0001").statut, 422) << "too little money";
    const Reponse vendue = poster("ventes", panier("RIZ", 3, 5000), "vente-0001");
    ASSERT_EQ(vendue.statut, 201) << vendue.corps;
    EXPECT_EQ(vendue.corps["montant_rendu"], 2000);
    // The answer kept from the first time comes back whole, and the stock goes from 10 to 7 only
    // once.
    EXPECT_EQ(poster("ventes", panier("RIZ", 3, 5000), "vente-0001").corps, vendue.corps);
    EXPECT_EQ(stock("RIZ"), 7);
    EXPECT_EQ(lire("ventes/" + vendue.corps["numero"].get<std::string>()).corps["caissier"], "koffi");

    // Too short, a character that is not allowed, and too long: 43 characters here, while the 36
    // of a UUID pass in another test.
    for (const char* id : {"court", "avec_souligne", "beaucoup-trop-long-pour-etre-un-identifiant"})
        EXPECT_EQ(refus(poster("ventes", panier("RIZ", 3, 5000), id)), "400 SAISIE") << id;
    EXPECT_EQ(refus(poster("ventes", panier("RIZ", 1e30, 5000))), "400 SAISIE") << "it would ruin the stock for good";
    Json sans_fin = panier("RIZ", 1, 5000);
    // With the line already there, this makes LIGNES_MAX + 1.
    for (std::size_t i = 0; i < arguments::LIGNES_MAX; ++i) sans_fin["lignes"].push_back(sans_fin["lignes"][0]);
    EXPECT_EQ(refus(poster("ventes", sans_fin)), "400 SAISIE") << "everybody else would wait for it";
    EXPECT_EQ(stock("RIZ"), 7);
    verifier_la_caisse();
}

TEST_P(Telephone, une_vente_se_reconnait_meme_quand_l_horloge_vient_d_etre_remise_a_l_heure) {
    article("RIZ", 1000, 10, {{"non_soumis_taxes", 1}});
    appairer();
    connecter_mobile("koffi", VENDEUR);
    for (const char* id : {"vente-0001", "vente-0002"}) EXPECT_EQ(poster("ventes", panier("RIZ", 1, 1000), id).statut, 201);
    // Both requests now bear a date years back, as if the clock had been wrong. Only the one whose
    // id also lies far behind the latest may be purged; by date alone vente-0002 would go too, and
    // sending it again would sell a second time.
    db.execute("UPDATE api_requetes SET recu_le = '2015-01-01 08:00:00'");
    db.execute("UPDATE api_requetes SET id = -2000 WHERE id_requete = 'vente-0001'");  // long ago
    appareils::purger(db);
    EXPECT_EQ(db.fetch_scalar("SELECT id_requete FROM api_requetes"), Value("vente-0002"));
    EXPECT_EQ(poster("ventes", panier("RIZ", 1, 1000), "vente-0002").statut, 201);
    EXPECT_EQ(stock("RIZ"), 8);
}

TEST_P(Telephone, une_vente_se_reconnait_meme_quand_le_telephone_est_appaire_de_nouveau) {
    constexpr const char* ID = "0b1f6a52-7f0e-4c8e-9f43-3d1f0a6f6b11";
    article("RIZ", 1000, 10, {{"non_soumis_taxes", 1}});
    appairer();
    connecter_mobile("koffi", VENDEUR);
    const Json vendue = poster("ventes", panier("RIZ", 3, 5000), ID).corps;
    // First the phone pairs again beside its former device, then after the devices were revoked
    // and deleted. In both cases the sale is recognised by its id, whichever device sends it.
    for (const bool supprime : {false, true}) {
        if (supprime)
            for (const Row& appareil : appareils::tous(db)) {
                appareils::revoquer(db, appareil.entier("id"));
                appareils::supprimer(db, appareil.entier("id"));
            }
        EXPECT_EQ(appareils::tous(db).size(), supprime ? 0u : 1u);
        // A session belongs to a device, so a new one is opened after each pairing.
        appairer();
        ouvrir_session("koffi");
        EXPECT_EQ(poster("ventes", panier("RIZ", 3, 5000), ID).corps, vendue);
    }
    EXPECT_EQ(stock("RIZ"), 7);
}

TEST_P(Telephone, une_vente_coupee_se_renvoie) {
    article("RIZ", 1000, 10, {{"non_soumis_taxes", 1}});
    appairer();
    connecter_mobile("koffi", VENDEUR);
    // Built by hand to call une_fois() without the router, which lets the test break off between
    // the sale and the record of its answer.
    const Contexte contexte{.appareil = *db.fetch_one("SELECT * FROM api_appareils")};
    const auto vendre = [&](bool couper) {
        return sessions::une_fois(db, contexte, "vente-0001", "ventes", [&] {
            Json vendue = ventes::vendre(db, contexte, panier("RIZ", 3, 5000));
            if (couper) throw std::runtime_error("killed between the sale and its answer");
            return vendue;
        });
    };
    // The sale and its answer are kept or dropped together, so the stock is still 10 and the id
    // can serve again.
    EXPECT_THROW(vendre(true), std::runtime_error);
    EXPECT_EQ(stock("RIZ"), 10);
    const Json vendue = vendre(false);
    // Told to break off, yet nothing is thrown: the kept answer is given, and the code of the sale
    // does not run.
    EXPECT_EQ(vendre(true), vendue);
    EXPECT_EQ(poster("ventes", panier("RIZ", 3, 5000), "vente-0001").corps, vendue);
    EXPECT_EQ(stock("RIZ"), 7);
    verifier_la_caisse();
}

TEST_P(Telephone, une_base_occupee_se_dit_et_ne_gene_pas_la_lecture) {
    if (!db.est_sqlite()) GTEST_SKIP() << "no station holds the whole base of a server";
    article("RIZ", 1000, 10, {{"non_soumis_taxes", 1}});
    appairer();
    connecter_mobile("koffi", VENDEUR);
    // With an old date there, the phone's next request has a reason to write when it was seen. It
    // cannot do so while the base is held, and has to answer all the same.
    db.update("api_sessions", {{"vu_le", "2026-06-01 08:00:00"}}, "id > 0");
    // A short wait, so that the refusal comes quickly. patienter() returns the value set before,
    // which is how the end of the test checks that the refused sale left it at 20.
    db.patienter(20);
    const auto bureau = base.ouvrir();
    bureau->bloc([&] {
        EXPECT_EQ(lire("capacites").statut, 200);
        EXPECT_EQ(refus(poster("ventes", panier("RIZ", 3, 3000), "vente-0001")), "503 BASE_INDISPONIBLE");
    });
    EXPECT_EQ(poster("ventes", panier("RIZ", 3, 3000), "vente-0001").statut, 201);
    EXPECT_EQ(db.patienter(20), 20) << "it waits again as it did";
    EXPECT_GT(db.fetch_scalar("SELECT vu_le FROM api_sessions").texte(), "2026-06-02");
}

TEST_P(Telephone, la_copie_donne_ce_que_chacun_peut_voir) {
    // A purchase price is set, so that its absence from the page comes from the rights and not
    // from an empty field.
    for (const char* code : {"A", "B", "C"}) article(code, 1000, 0, {{"prix_achat_ht", 600}});
    appairer();
    connecter_mobile("koffi", VENDEUR);
    const Json page = lire("copie/articles", {{"taille", "2"}}).corps;
    EXPECT_EQ(page["lignes"].size(), 2u);
    EXPECT_EQ(page["suivant"], true);
    EXPECT_FALSE(page["lignes"][0].contains("prix_achat_ht"));
    // A table that can be copied, but not by this user, is 403; one that is not offered at all is
    // 404.
    EXPECT_EQ(refus(lire("copie/fournisseurs")), "403 DROIT_REFUSE");
    EXPECT_EQ(refus(lire("copie/utilisateurs")), "404 INTROUVABLE");

    db.execute(
        "UPDATE articles SET date_modification = '2020-01-01 00:00:00', date_creation = '2020-01-01 00:00:00' WHERE code <> 'B'");
    // Only B was changed since that date, so only its row is sent, but the codes of all three come
    // along: a phone can tell from them which ones are gone.
    const Json depuis = lire("copie/articles", {{"modifie_depuis", "2020-01-02 00:00:00"}}).corps;
    EXPECT_EQ(depuis["complet"], false);
    EXPECT_EQ(depuis["codes"], Json({"A", "B", "C"}));
    ASSERT_EQ(depuis["lignes"].size(), 1u);
    EXPECT_EQ(depuis["lignes"][0]["code"], "B");
    EXPECT_EQ(refus(lire("copie/articles", {{"modifie_depuis", "2020-01-02T00:00:00"}})), "400 SAISIE");

    const Json capacites = lire("capacites").corps;
    EXPECT_EQ(capacites["droits"]["tickets_pos"], Json({"CREATE"}));
    EXPECT_EQ(capacites["caisses"][0]["code"], "CAI-01");
    // The full list for a user with this one right, so an operation newly open to sellers has to
    // be added here.
    EXPECT_EQ(capacites["operations"], Json({"articles.miniatures", "vente.abandonner", "vente.lire", "vente.lister",
                                             "vente.mettre_de_cote", "vente.paniers", "vente.reprendre", "vente.resume"}));
    EXPECT_EQ(refus(lire("stock")), "403 DROIT_REFUSE") << "of no depot";
    EXPECT_EQ(lire("stock", {{"depot", DEPOT}}).statut, 200);
}

// These services write to the tables in bulk and have to set date_modification on what they
// change. If one did not, a phone that asks for changes since a date would go on with the old
// values.
TEST_P(Telephone, ce_que_le_bureau_change_en_nombre_est_recopie) {
    creer(FAMILLES_ARTICLES, {{"code", "VIVRES"}, {"libelle", "Vivres"}});
    creer(TYPES_TARIFS, {{"code", "GROS"}, {"libelle", "Gros"}});
    article("RIZ", 1000, 0, {{"famille_code", "VIVRES"}});
    appairer();
    connecter_mobile("koffi", VENDEUR);
    // The copy and its table may have different names. The order counts: the third case turns a
    // setting on for VIVRES, so that the fourth has something to turn off.
    const struct {
        const char *copie, *table;
        std::function<void()> changer;
    } cas[] = {
        {"articles", "articles", [&] { familles_service::repercuter_disponible_pos(db, "VIVRES", false); }},
        {"articles", "articles", [&] { codes_barres::attribuer(db, codes_barres::cibles(db, codes_barres::Portee::TOUS)); }},
        {"articles", "articles", [&] { articles_abonnement::definir(db, "VIVRES", true); }},
        {"familles", "familles_articles", [&] { articles_abonnement::definir(db, "VIVRES", false); }},
        {"clients", "clients", [&] { tarifs_service::affecter_client(db, "GROS", "BINTA"); }},
        {"options", "options_logiciel", [&] { taxes_service::enregistrer_regime(db, {.regime = "EXONERE"}); }},
    };
    for (const auto& [copie, table, changer] : cas) {
        // All rows are aged first, so the single line expected is the one just changed.
        db.update(table, {{"date_modification", "2020-01-01 00:00:00"}}, "1 = 1");
        changer();
        EXPECT_EQ(lire("copie/" + std::string(copie), {{"modifie_depuis", "2020-01-02 00:00:00"}}).corps["lignes"].size(), 1u)
            << table;
    }
}

TEST_P(Telephone, un_comptage_attend_le_bureau) {
    article("RIZ", 1000, 10);
    appairer();
    connecter_mobile("moussa", {{"saisie_inventaire", {"LIST"}}});
    // A good line, an article that does not exist and an entry that is no object. One line is
    // kept, PARTI is reported by its code, and the 5 is passed over.
    const Json lignes = {{{"article_code", "RIZ"}, {"quantite", 8}}, {{"article_code", "PARTI"}, {"quantite", 1}}, 5};
    const Reponse recu =
        poster("inventaires/comptages", {{"depot_code", DEPOT}, {"lignes", lignes}, {"envoye_le", db.maintenant_serveur()}});
    ASSERT_EQ(recu.statut, 201) << recu.corps;
    EXPECT_EQ(recu.corps["lignes"], 1);
    EXPECT_EQ(recu.corps["articles_ecartes"], Json({"PARTI"}));
    // A count that was sent changes nothing yet; the desk's validation brings the stock from 10 to
    // 8.
    EXPECT_EQ(stock("RIZ"), 10);
    comptages_service::valider_comptages(db, {recu.corps["comptage_id"].get<std::int64_t>()});
    EXPECT_EQ(stock("RIZ"), 8);
    for (const Json& quantite : {Json("beaucoup"), Json(-1), Json(1e30)})
        EXPECT_EQ(refus(poster("inventaires/comptages",
                               {{"depot_code", DEPOT}, {"lignes", {{{"article_code", "RIZ"}, {"quantite", quantite}}}}})),
                  "400 SAISIE");
    const Json sans_fin(std::vector<int>(100'001));
    EXPECT_EQ(refus(poster("inventaires/comptages", {{"depot_code", DEPOT}, {"lignes", sans_fin}})), "400 SAISIE");
}

TEST_P(Telephone, une_fiche_suit_les_regles_du_bureau) {
    appairer();
    connecter_mobile("ines", {{"articles", {"CREATE", "UPDATE", "LIST", "DELETE"}}, {"familles_articles", {"CREATE"}}});
    // With automatic codes off, a missing code is a fault, and the answer names the field and the
    // reason.
    option("generation_auto_ref_article", 0);
    EXPECT_EQ(operer("fiches.enregistrer", {{"table", "articles"}, {"champs", {{"designation", "Sel"}}}}).corps["champs"],
              Json({{"code", "requis"}}));
    const Json sel = {{"code", "SEL"}, {"designation", "Sel"}, {"prix_vente_ht", "12,5"}, {"est_actif", true}};
    const Reponse cree = operer("fiches.enregistrer", {{"table", "articles"}, {"champs", sel}, {"taxes", {{{"code", "TVA18"}}}}});
    ASSERT_EQ(cree.statut, 201) << cree.corps;
    // The answer carries the written rows by table, as the copy would, with "12,5" read as 12.5.
    // The phone need not ask for them again.
    const Json copie = cree.corps["resultat"]["copie"];
    EXPECT_EQ(copie["articles"][0]["prix_vente_ht"], 12.5);
    EXPECT_EQ(copie["taxes_articles"][0]["taxe_code"], "TVA18");

    struct Cas {
        Json champs;
        const char* champ;
    };
    // Each case gives one bad value and the field that the answer must blame, such as a changed
    // code, a negative price or an unknown family. The article SEL exists already, so these are
    // updates.
    for (const auto& [champs, champ] : std::vector<Cas>{{{{"code", "AUTRE"}}, "code"},
                                                        {{{"prix_vente_ht", "cher"}}, "prix_vente_ht"},
                                                        {{{"prix_vente_ht", -5}}, "prix_vente_ht"},
                                                        {{{"famille_code", "NULLE"}}, "famille_code"},
                                                        {{{"type_article", "COMPOSE"}}, "type_article"},
                                                        {{{"designation", ""}}, "designation"}}) {
        const Reponse r = operer("fiches.enregistrer", {{"table", "articles"}, {"code", "SEL"}, {"champs", champs}});
        EXPECT_EQ(r.statut, 400) << champs;
        EXPECT_TRUE(r.corps["champs"].contains(champ)) << r.corps;
    }
    EXPECT_EQ(operer("fiches.enregistrer", {{"table", "clients"}, {"champs", {{"code", "X"}}}}).statut, 403);
    const Json famille = operer("familles.creer", {{"libelle", "Thé"}}).corps["resultat"];
    // The accented letter is left out of the code, and X fills the third place.
    EXPECT_EQ(famille["code"], "THX");
    EXPECT_EQ(famille["copie"]["familles"][0].size(), lire("copie/familles").corps["lignes"][0].size()) << "a column is missing";
    EXPECT_EQ(operer("familles.creer", {{"libelle", "thé"}}).corps["champs"], Json({{"libelle", "existe"}}));
    // The deleted codes come back by table, so that the phone can take them out of its own copy.
    EXPECT_EQ(operer("fiches.supprimer", {{"table", "articles"}, {"code", "SEL"}}).corps["resultat"]["supprimes"],
              Json({{"articles", {"SEL"}}}));
}

#pragma once
// A shop, and a phone that speaks to its router without a network:
//
//     appairer();
//     connecter_mobile("koffi", {"tickets_pos"…});
//     EXPECT_EQ(poster("ventes", {…}).statut, 201);

#include "passerelle/appareils.h"
#include "passerelle/routeur.h"
#include "services/caisse/caisse_de_test.h"
#include "services/droits/mots_de_passe.h"

class TelephoneDeTest : public CaisseDeTest {
protected:
    static constexpr const char* LOCALE = "192.168.1.7";

    /// A paired phone of an administrator's making.
    void appairer() {
        const auto code = appareils::preparer(db).code;
        jeton_appareil = demander("POST", "appairage", {{"code", code}, {"nom", "Tecno"}, {"plateforme", "android"}})
                             .corps.at("jeton_appareil");
    }
    Reponse ouvrir_session(const std::string& login, const std::string& mot_de_passe = "secret", const char* ip = LOCALE) {
        const Reponse r = demander("POST", "session", {{"login", login}, {"mot_de_passe", mot_de_passe}}, {}, ip);
        if (r.statut == 201) jeton_session = r.corps.at("jeton_session");
        return r;
    }
    /// Somebody with these rights, and that of coming in by the local network, is at work on the phone.
    void connecter_mobile(const std::string& login, std::map<std::string, Permissions> droits) {
        droits["mobile_reseau_local"] = {"LIST"};
        role("ROLE_" + login, droits);
        const Row personne = utilisateur(login, {"ROLE_" + login});
        db.update("utilisateurs", {{"mot_de_passe_hash", hash_password("secret")}}, "id = ?", {personne["id"]});
        db.insert("utilisateurs_caisses", {{"utilisateur_id", personne["id"]}, {"caisse_id", caisse}});
        EXPECT_EQ(ouvrir_session(login).statut, 201);
    }

    Reponse demander(const std::string& methode, const std::string& chemin, Json corps = Json::object(),
                     std::map<std::string, std::string, std::less<>> params = {}, const char* ip = LOCALE) {
        Requete r;
        r.methode = methode;
        r.chemin = "/api/v1/" + chemin;
        r.params = std::move(params);
        r.corps = std::move(corps);
        r.ip = ip;
        r.distant = canaux::est_distant(ip);
        r.entetes = {{"x-vnl-appareil", jeton_appareil}, {"authorization", "Bearer " + jeton_session}};
        const Reponse reponse = routeur.traiter(r);
        return reponse.suite ? reponse.suite({}) : reponse;
    }
    Reponse lire(const std::string& chemin, std::map<std::string, std::string, std::less<>> params = {}) {
        return demander("GET", chemin, {}, std::move(params));
    }
    /// A write, under an identifier of its own unless given.
    Reponse poster(const std::string& chemin, Json corps, std::string id = {}) {
        corps["id_requete"] = id.empty() ? "requete-" + std::to_string(++requetes) : id;
        return demander("POST", chemin, corps);
    }
    Reponse operer(const std::string& nom, const Json& args) { return poster("op/" + nom, {{"args", args}}); }
    /// "401 SESSION_INCONNUE"; the status alone when nothing was refused.
    static std::string refus(const Reponse& r) {
        return std::to_string(r.statut) +
               (r.corps.contains("code") && r.statut >= 400 ? " " + r.corps["code"].get<std::string>() : "");
    }

    Routeur routeur{db};
    std::string jeton_appareil, jeton_session;
    int requetes = 0;
};

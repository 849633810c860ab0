// What phones wait for: a sale while three others sell, the copy of a catalogue, and what twenty of them weigh.

#include "passerelle/passerelle.h"
#include "base/fichiers.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/droits/mots_de_passe.h"
#include "services/droits/rbac.h"
#include "services/stock/mouvements_service.h"

#include <curl/curl.h>
#include <fstream>
#include <thread>

namespace {

constexpr int ARTICLES = 10'000;

/// A phone that trusts this gateway without asking: the tests pin its certificate.
class Telephone {
public:
    // curl keeps the address of recu_ between requests, so a Telephone must stay where it was
    // built: it cannot be copied, and main() holds it by pointer.
    explicit Telephone(std::string adresse) : adresse_(std::move(adresse)), curl_(curl_easy_init()) {
        curl_easy_setopt(curl_, CURLOPT_SSL_VERIFYPEER, 0L);
        curl_easy_setopt(curl_, CURLOPT_SSL_VERIFYHOST, 0L);
        curl_easy_setopt(curl_, CURLOPT_WRITEDATA, &recu_);
        // The + makes the lambda a plain function pointer, which a variadic call needs. curl may
        // hand an answer over in pieces, hence append, and takes a count other than the one it
        // gave as a failure.
        curl_easy_setopt(
            curl_, CURLOPT_WRITEFUNCTION, +[](char* octets, std::size_t un, std::size_t n, void* recu) {
                static_cast<std::string*>(recu)->append(octets, un * n);
                return un * n;
            });
    }
    ~Telephone() {
        curl_slist_free_all(entetes_);
        curl_easy_cleanup(curl_);
    }
    Telephone(const Telephone&) = delete;

    // The order matters: pairing gives the device token, which the session request already sends
    // as a header. Later requests carry both headers.
    void se_connecter(DatabaseWorker& db, const char* login) {
        const Json appaire = demander("appairage", {{"code", appareils::preparer(db).code}});
        entetes_ = curl_slist_append(entetes_, ("X-Vnl-Appareil: " + appaire.at("jeton_appareil").get<std::string>()).c_str());
        const Json session = demander("session", {{"login", login}, {"mot_de_passe", "secret"}});
        entetes_ =
            curl_slist_append(entetes_, ("Authorization: Bearer " + session.at("jeton_session").get<std::string>()).c_str());
    }
    // Without a body it is a GET, with one a POST. Throws when curl fails, or when the answer
    // holds both `champs` and `code`, taken as the mark of an error; the HTTP status is not read.
    Json demander(const std::string& chemin, const Json& corps = {}) {
        const std::string texte = corps.is_null() ? "" : json::texte(corps), url = adresse_ + "/api/v1/" + chemin;
        recu_.clear();
        curl_easy_setopt(curl_, CURLOPT_URL, url.c_str());
        curl_easy_setopt(curl_, CURLOPT_HTTPHEADER, entetes_);
        // Set on each call, because the handle is reused and remembers the last method.
        if (corps.is_null())
            curl_easy_setopt(curl_, CURLOPT_HTTPGET, 1L);
        else
            curl_easy_setopt(curl_, CURLOPT_COPYPOSTFIELDS, texte.c_str());
        if (curl_easy_perform(curl_) != CURLE_OK) throw std::runtime_error("La passerelle ne répond pas");
        Json reponse = Json::parse(recu_);
        if (reponse.contains("champs") && reponse.contains("code")) throw std::runtime_error(recu_);
        return reponse;
    }

private:
    const std::string adresse_;
    CURL* curl_;
    curl_slist* entetes_ = nullptr;
    std::string recu_;
};

// Resident memory, from kB to MB: `VmRSS: 51200 kB` gives 50. stod skips the blanks and stops at
// the unit. 0 if the line is not there.
double memoire_mo() {
    std::ifstream etat("/proc/self/status");
    for (std::string ligne; std::getline(etat, ligne);)
        if (ligne.starts_with("VmRSS:")) return std::stod(ligne.substr(6)) / 1024;
    return 0;
}

void remplir(DatabaseWorker& db) {
    appliquer_schema(db);
    rbac().login(db, db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'").value());
    societe_model::options(db);
    db.update("options_logiciel", {{"module_pos_actif", 1}}, "id = 1");
    // The password that se_connecter() sends.
    db.update("utilisateurs", {{"mot_de_passe_hash", hash_password("secret")}}, "login = 'admin'");
    db.insert("caisses", {{"code", "C1"}, {"libelle", "Comptoir"}, {"est_par_defaut", 1}});
    // Just A0 has its stock followed, and it is the article that vendre() sells, one at a time,
    // out of the million units entered below.
    db.bloc([&] {
        for (int i = 0; i < ARTICLES; ++i)
            db.insert("articles", {{"code", "A" + std::to_string(i)},
                                   {"designation", "Article numéro " + std::to_string(i)},
                                   {"prix_vente_ht", 1000},
                                   {"suivi_stock", i == 0}});
    });
    mouvements_service::creer_entree(
        db, {.article_code = "A0", .depot_code = "DEPOT-PRINCIPAL", .quantite = 1e6, .prix_unitaire = 500});
}

}  // namespace

int main() {
    const fichiers::DossierTemporaire dossier("vnl_mesure_");
    setenv("VERNALIS_DONNEES", (dossier / "").c_str(), 1);
    DatabaseWorker db(Moteur::SQLITE, {{"database", (dossier / "base.db").string()}});
    remplir(db);
    // Read once the base is filled, so that the figure leaves that out. The gateway and the phones
    // live in this process, so it counts both.
    const double avant = memoire_mo();
    // Port 0 lets the system pick a free one; the phones learn it from adresse().
    const Passerelle passerelle(db.moteur(), db.conn_params(), {.hote = "127.0.0.1", .port = 0});

    std::vector<std::unique_ptr<Telephone>> telephones;
    for (int i = 0; i < 20; ++i) {
        telephones.push_back(std::make_unique<Telephone>(passerelle.adresse()));
        telephones.back()->se_connecter(db, "admin");
    }
    figure("memoire", memoire_mo() - avant, "Mo");

    Telephone& premier = *telephones.front();
    // The request is in the condition: pages are asked for until `suivant` is false, so the loop
    // needs no body.
    figure("copie_10000_articles", duree([&] {
               for (int page = 1; premier.demander("copie/articles?page=" + std::to_string(page)).at("suivant"); ++page) {
               }
           }),
           "s");

    std::atomic<int> ventes = 0;
    const auto vendre = [&](Telephone& t) {
        // The counter is atomic because four threads sell at once, and each sale needs a request
        // id of its own.
        t.demander("ventes", {{"id_requete", "vente-n-" + std::to_string(++ventes)},
                              {"lignes", {{{"article_code", "A0"}, {"quantite", 1}}}},
                              {"paiements", {{{"mode", "ESP"}, {"montant", 5000}}}}});
    };
    {
        // Leaving the block stops and joins the three sellers, before the phones and the gateway
        // they use go. Each has its own phone, as a curl handle serves one thread at a time.
        std::vector<std::jthread> autres;
        for (int i = 1; i < 4; ++i)
            autres.emplace_back([&, i](const std::stop_token& arret) {
                while (!arret.stop_requested()) vendre(*telephones[static_cast<std::size_t>(i)]);
            });
        figure("vente_4_telephones", duree([&] { vendre(premier); }, 50) * 1000, "ms");
    }
}

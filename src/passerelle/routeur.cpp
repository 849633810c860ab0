/*
 * Turns one parsed request into one answer. The address is compared with a static table of routes,
 * the phone's token and then the session are checked as far as the route's level asks, and the
 * route's function runs with an `Appel` that carries the results. `traiter` wraps all this so that
 * exceptions become JSON refusals. An operation that takes long comes back as `suite`, a function
 * that the caller runs later and that opens its own connection. `voie` reads the same table, so a
 * caller can choose where a request runs before it calls `traiter`.
 */
#include "passerelle/routeur.h"

#include "base/textes.h"
#include "db/interruption.h"
#include "passerelle/appareils.h"
#include "passerelle/arguments.h"
#include "passerelle/comptages.h"
#include "passerelle/copie.h"
#include "passerelle/documents.h"
#include "passerelle/fiches_mobiles.h"
#include "passerelle/operations.h"
#include "passerelle/ventes.h"
#include "services/droits/acte.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace {

const Journal LOG("passerelle.routeur");

// The closing slash is part of the test: `/api/v10/stock` is not taken for version 1, and
// `/api/v1` alone finds no route.
constexpr std::string_view PREFIXE = "/api/v1/";

/// A request on its way: what its address held, and who sends it once he is known.
struct Appel {
    // References, so an `Appel` lives no longer than the call of `router`. Whatever runs after
    // that, as the closure in `operer`, has to copy what it needs.
    Routeur& routeur;
    DatabaseWorker& db;
    const Requete& requete;
    std::vector<std::string> pieces = {};  // of the address, as received
    // Filled by `router` from level APPAREIL on; `contexte` below for SESSION alone. A route of a
    // lower level sees them empty.
    Row appareil = {};
    Contexte contexte = {};

    const Json& corps() const { return requete.corps; }
    // Decoded only after the address was split, so a `%2F` inside a code stays part of that code
    // and doesn't begin another piece.
    std::string decodee(std::size_t i) const { return decoder_url(pieces[i]); }
    /// A write, done once.
    Reponse ecrire(const std::string& route, const std::function<Json()>& travail) const {
        // `route` names the target too, as `documents/42`, so that `une_fois` can tell a write to
        // one record from a write to another. Without `id_requete` in the body it is given a null.
        // The status is 201 whatever the work returns.
        return {201, sessions::une_fois(db, contexte, corps().value("id_requete", Json()), route, travail)};
    }
};

// The order counts: `router` asks for the phone's token with `>= APPAREIL`, so ESSAI has to stay
// below it, and SESSION, above it, includes that check.
enum Niveau { LIBRE, ESSAI, APPAREIL, SESSION };  // ESSAI: somebody may be guessing

struct Route {
    const char* methode;
    const char* chemin;  // "{}" is any piece, "{fiche}" a record that phones may write, "{op}" an operation
    Niveau niveau;
    // A plain function pointer, so the lambdas in the table can't capture anything. `voie` also
    // compares it with `operer` to recognise operations.
    Reponse (*repondre)(const Appel&);
    // A row that says nothing is treated as a read, so a new route that writes has to name its
    // way.
    Voie voie = Voie::LIT;
};

// The one route of level ESSAI: an ErreurMetier thrown in here is counted by `limiter` against the
// sender's address.
Reponse appairer(const Appel& a) {
    const auto texte = [&](const char* nom) { return arguments::texte(a.corps(), nom); };
    const auto fait = appareils::appairer(a.db, texte("code"), texte("nom"), texte("plateforme"), a.requete.ip);
    return {201,
            {{"appareil_id", fait.appareil_id}, {"jeton_appareil", fait.jeton}, {"mode", fait.mode}, {"societe", fait.societe}}};
}

Reponse ouvrir_session(const Appel& a) {
    const Json mot_de_passe = a.corps().value("mot_de_passe", Json());  // blanks count in it
    // Anything but a string goes on as an empty password, since `get` would throw on a number and
    // the phone would see an internal error instead of a refusal.
    return {201,
            sessions::ouvrir(a.db, a.appareil, arguments::texte(a.corps(), "login"),
                             mot_de_passe.is_string() ? mot_de_passe.get<std::string>() : "", a.requete.ip, a.requete.distant)};
}

Reponse copier(const Appel& a) {
    // Without parameters the phone gets page 1 at the size TAILLE_MAX.
    return copie::page(a.db, {.table = a.pieces[0],
                              .modifie_depuis = a.requete.param("modifie_depuis"),
                              .page = a.requete.entier("page", 1),
                              .taille = a.requete.entier("taille", copie::TAILLE_MAX)});
}

Reponse enregistrer_fiche(const Appel& a) {
    // Serves POST and PUT. The & belongs to `table` alone; `code` is a string of its own, decoded
    // from the second piece, which only PUT has. With POST it stays empty.
    const std::string &table = a.pieces[0], code = a.pieces.size() > 1 ? a.decodee(1) : "";
    return a.ecrire("fiches/" + joindre(a.pieces, "/"), [&]() -> Json {
        return {{"table", table}, {"ligne", copie::ligne(table, fiches_mobiles::enregistrer(a.db, table, a.corps(), code))}};
    });
}

Reponse enregistrer_document(const Appel& a) {
    return a.ecrire(a.pieces.empty() ? "documents" : "documents/" + a.pieces[0], [&] {
        documents_recus::Recu recu = documents::lire(a.corps());
        // For a PUT the number in the address replaces whatever `lire` found in the body; a POST
        // has no piece and keeps it.
        if (!a.pieces.empty()) recu.numero = a.decodee(0);
        // Set after `lire`, so the session is the authenticated one whatever the body says.
        recu.session_id = a.contexte.presence_id();
        return documents::en_json(documents_recus::enregistrer(a.db, recu));
    });
}

// The genre of the operation decides: ECRIT goes through `ecrire` and is done once, LIT is
// answered at once, and any other returns a `suite` to be run later.
Reponse operer(const Appel& a) {
    const Operation& operation = operations::trouver(a.db, a.pieces[0]);
    const Json args = a.corps().value("args", Json());
    // Missing or null `args` become an empty object below; a list or a text is refused here,
    // before the operation runs.
    if (!args.is_null() && !args.is_object()) throw ErreurMetier::saisie(tr("args : objet attendu."), "args", "objet");
    // Context and arguments are copied because the later run happens when `a` is gone. The
    // connection is a parameter, so that run can bring its own. `operation` is held by reference
    // and has to outlive the request.
    const auto faire = [&operation, contexte = a.contexte,
                        args = args.is_null() ? Json::object() : args](DatabaseWorker& db) -> Json {
        std::optional<ActeLibre> acte;  // `trouver` asked for its rights
        // Only for a write that itself demands a right or an administrator. It lives until the
        // operation has returned; a write that demands nothing runs without it.
        if (operation.genre == Operation::ECRIT && (operation.admin || !operation.droits.empty())) acte.emplace();
        return {{"resultat", operation.fonction(db, contexte, args)}};
    };
    if (operation.genre == Operation::ECRIT) return a.ecrire("op/" + a.pieces[0], [&] { return faire(a.db); });
    if (operation.genre == Operation::LIT) return faire(a.db);
    Reponse plus_tard;
    // The rights that `router` installed end with its call, so they are copied here and installed
    // again by `la_meme` when the `suite` runs, perhaps on another thread.
    plus_tard.suite = [faire, droits = std::make_shared<RbacSession>(rbac()),
                       &db = a.db](const std::stop_token& arret) -> Reponse {
        const SousSession la_meme(*droits);
        const Interruption interruption(arret);
        // `db` only lends its engine and parameters: the long operation works on a connection of
        // its own, and the router's stays free for other requests.
        DatabaseWorker la_sienne(db.moteur(), db.conn_params());
        return faire(la_sienne);
    };
    return plus_tard;
}

// Searched from the top; the first row that fits both address and method answers. Rows may share
// an address with different methods, as `documents/{}` does for GET and PUT.
const Route ROUTES[] = {
    {"GET", "sante", LIBRE, [](const Appel& a) -> Reponse { return a.routeur.sante(); }},
    {"POST", "appairage", ESSAI, appairer, Voie::ECRIT},
    {"POST", "session", APPAREIL, ouvrir_session, Voie::CONNECTE},
    {"POST", "session/rafraichir", APPAREIL,
     [](const Appel& a) -> Reponse {
         return sessions::rafraichir(a.db, a.appareil, arguments::texte(a.corps(), "jeton_rafraichissement"), a.requete.ip,
                                     a.requete.distant);
     },
     Voie::ECRIT},
    {"DELETE", "session", SESSION,
     [](const Appel& a) -> Reponse {
         sessions::fermer(a.db, a.contexte.session);
         return Json{{"ferme", true}};
     },
     Voie::ECRIT},
    {"GET", "capacites", SESSION, [](const Appel& a) -> Reponse { return copie::capacites(a.db, a.contexte); }},
    {"GET", "copie/{}", SESSION, copier},
    {"GET", "stock", SESSION,
     [](const Appel& a) -> Reponse {
         return copie::stock(a.db, a.requete.param("depot"), decouper(a.requete.param("articles"), ","));
     }},
    {"POST", "ventes/tarifer", SESSION, [](const Appel& a) -> Reponse { return ventes::tarifer(a.db, a.corps()); }},
    {"POST", "ventes", SESSION,
     [](const Appel& a) { return a.ecrire("ventes", [&] { return ventes::vendre(a.db, a.contexte, a.corps()); }); }, Voie::ECRIT},
    {"GET", "ventes/{}", SESSION, [](const Appel& a) -> Reponse { return ventes::lire(a.db, a.decodee(0)); }},
    {"POST", "inventaires/comptages", SESSION,
     [](const Appel& a) {
         return a.ecrire("inventaires/comptages", [&] { return comptages::recevoir(a.db, a.contexte, a.corps()); });
     },
     Voie::ECRIT},
    {"POST", "fiches/{fiche}", SESSION, enregistrer_fiche, Voie::ECRIT},
    {"PUT", "fiches/{fiche}/{}", SESSION, enregistrer_fiche, Voie::ECRIT},
    {"GET", "documents", SESSION,
     [](const Appel& a) -> Reponse {
         return documents::en_json(documents_service::lister(a.db, {.type_document = a.requete.param("type"),
                                                                    .texte = a.requete.param("recherche"),
                                                                    .page = a.requete.entier("page", 1),
                                                                    .taille = a.requete.entier("taille", 50)}));
     }},
    {"POST", "documents", SESSION, enregistrer_document, Voie::ECRIT},
    {"GET", "documents/{}", SESSION,
     [](const Appel& a) -> Reponse { return documents::en_json(documents_service::lire(a.db, a.decodee(0))); }},
    {"PUT", "documents/{}", SESSION, enregistrer_document, Voie::ECRIT},
    {"POST", "op/{op}", SESSION, operer},  // by what the operation does
};

bool est_operation(std::string_view nom) {
    const std::size_t point = nom.find('.');
    // Exactly one dot, with something on both sides, and otherwise a to z or `_`:
    // `stock.lire_tout` passes, `stock.`, `.lire`, `a.b.c` and `Stock.lire` don't. The dot is
    // recognised by its address in the text, so a second one fails; the lambda has to take its
    // character by reference for that.
    return point != std::string_view::npos && point > 0 && point + 1 < nom.size() &&
           std::ranges::all_of(nom, [&](const char& c) { return (c >= 'a' && c <= 'z') || c == '_' || &c == &nom[point]; });
}

/// The pieces that the address holds where the route leaves them open; nothing when it is another route.
std::optional<std::vector<std::string>> reconnaitre(const Route& route, const std::vector<std::string>& adresse) {
    const auto modele = decouper(route.chemin, "/");
    if (modele.size() != adresse.size()) return {};
    std::vector<std::string> pieces;
    for (std::size_t i = 0; i < modele.size(); ++i) {
        const std::string &voulu = modele[i], &lu = adresse[i];
        // `documents/{}` against `documents/F12` yields the one piece `F12`. Against `stock/F12`
        // the first segment differs, and nothing is returned.
        const bool admis = voulu == "{}"        ? !lu.empty()
                           : voulu == "{fiche}" ? fiches_mobiles::genre(lu) != nullptr
                           : voulu == "{op}"    ? est_operation(lu)
                                                : voulu == lu;
        if (!admis) return {};
        // `front` relies on the table holding no pattern with an empty segment.
        if (voulu.front() == '{') pieces.push_back(lu);
    }
    return pieces;
}

struct Trouvee {
    const Route* route = nullptr;
    std::vector<std::string> pieces = {};
    bool autre_methode = false;  // the address is known, with another method
};
Trouvee trouver(const Requete& requete) {
    Trouvee t;
    if (!requete.chemin.starts_with(PREFIXE)) return t;
    // Extra slashes at both ends are dropped, so `/api/v1//stock/` finds `stock`.
    std::string_view reste = std::string_view(requete.chemin).substr(PREFIXE.size());
    while (reste.starts_with('/')) reste.remove_prefix(1);
    while (reste.ends_with('/')) reste.remove_suffix(1);
    const auto adresse = decouper(reste, "/");
    for (const Route& route : ROUTES) {
        auto pieces = reconnaitre(route, adresse);
        if (pieces && requete.methode == route.methode) return {&route, std::move(*pieces)};
        // The search goes on, for a later row may have the right method: PUT `documents/7` meets
        // the GET row first. Only when none follows does the flag turn a 404 into a 405.
        if (pieces) t.autre_methode = true;
    }
    return t;
}

/// What an error that is no refusal is answered with. A phone sends again what has met a busy base or a silent server.
Reponse echec(const Requete& requete, ErreurBase::Genre genre = ErreurBase::AUTRE) {
    // The phone gets a general sentence, not the text of the exception. 503 marks what is worth
    // another try, 500 the rest.
    LOG.exception(Journal::ERREUR, "Passerelle : erreur sur %s %s", {requete.methode, requete.chemin});
    const auto plus_tard = [](const std::string& message) { return Reponse(503, corps_refus("BASE_INDISPONIBLE", message)); };
    switch (genre) {
        case ErreurBase::OCCUPEE: return plus_tard(tr("Un autre poste travaille sur ces données. Réessayez dans un instant."));
        case ErreurBase::CONNEXION:
        case ErreurBase::INCERTAINE:
            return plus_tard(tr("La base de données ne répond plus. Vérifiez la connexion, puis réessayez."));
        default: return {500, corps_refus("ERREUR_INTERNE", tr("Erreur interne du serveur."))};
    }
}

/// Short reasons are texts; a yes or a no is a truth value, since any text would be a yes.
Json champs(const ErreurMetier& e) {
    Json champs = Json::object();
    for (const auto& [champ, raison] : e.champs)
        champs[champ] = raison == "true" || raison == "false" ? Json(raison == "true") : Json(raison);
    return champs;
}

/// Whatever goes wrong is an answer too. Nobody has any right before he has said who he is.
Reponse sans_lever(const Requete& requete, const std::function<Reponse()>& repondre) {
    // Installed around the whole call; `router` and the `suite` of `operer` put the real rights
    // over it for their own scope. It is declared before `sans_droits`, which refers to it.
    RbacSession personne;
    const SousSession sans_droits(personne);
    try {
        return repondre();
    } catch (const ErreurMetier& e) {
        // A refusal carries its own status and code and isn't logged here; the other two handlers
        // go through `echec`, which does log.
        return {e.statut(), corps_refus(e.code(), e.what(), champs(e))};
    } catch (const ErreurBase& e) {
        return echec(requete, e.genre);
    } catch (...) {
        return echec(requete);
    }
}

}  // namespace

Reponse Routeur::traiter(const Requete& requete) {
    // Only ahead of a write, so a router that is given nothing but reads never purges.
    if (voie(requete) == Voie::ECRIT) purger();
    Reponse reponse = sans_lever(requete, [&] { return router(requete); });
    // The later part runs after this call has returned, outside its handlers and its empty rights,
    // so it is wrapped in `sans_lever` again. The request is copied into it, as the caller's may
    // be gone by then.
    if (reponse.suite)
        reponse.suite = [requete, suite = std::move(reponse.suite)](const std::stop_token& arret) {
            return sans_lever(requete, [&] { return suite(arret); });
        };
    return reponse;
}

std::optional<Reponse> Routeur::refuser_appareil(const Requete& tete) {
    Reponse reponse = sans_lever(tete, [&]() -> Reponse {
        // Called for its refusal alone; the phone it finds isn't kept. `router` looks it up again
        // for the request itself.
        appareils::par_jeton(db_, tete.entete("x-vnl-appareil"));
        return {};
    });
    // The default `Reponse` returned above has status 200, so any other status is a refusal.
    if (reponse.statut == 200) return {};
    return reponse;
}

const Json& Routeur::sante() {
    const auto maintenant = std::chrono::steady_clock::now();
    // An empty value marks the first call. Both fields change only after `copie::sante` has
    // returned, so a failure isn't remembered as an answer and the next call asks again.
    if (sante_.empty() || maintenant - sante_lue_ >= std::chrono::seconds(1)) {
        sante_ = copie::sante(db_);
        sante_lue_ = maintenant;
    }
    return sante_;
}

void Routeur::purger() {
    const auto maintenant = std::chrono::steady_clock::now();
    if (maintenant - purge_ < std::chrono::days(1)) return;
    // Noted before the work, so a purge that fails is tried again after a day, not at each write.
    purge_ = maintenant;
    sans_echec("passerelle.routeur", [&] { appareils::purger(db_); });
}

// An unknown address counts as a read, and its 404 is given there. For an operation the row can't
// tell, so the operation's name is asked; `pieces[0]` exists because `op/{op}` leaves one piece
// open.
Voie Routeur::voie(const Requete& requete) {
    const auto [route, pieces, autre_methode] = trouver(requete);
    if (!route) return Voie::LIT;
    return route->repondre == operer && operations::ecrit(pieces[0]) ? Voie::ECRIT : route->voie;
}

Reponse Routeur::router(const Requete& requete) {
    auto [route, pieces, autre_methode] = trouver(requete);
    if (!route)
        throw autre_methode ? ErreurMetier(tr("Méthode non admise."), "METHODE", 405)
                            : ErreurMetier(tr("Route inconnue."), "ROUTE_INCONNUE", 404);
    Appel appel{*this, db_, requete, std::move(pieces)};
    // A phone that is being paired has no token yet, which is why ESSAI passes by this line.
    if (route->niveau >= APPAREIL) appel.appareil = appareils::par_jeton(db_, requete.entete("x-vnl-appareil"));
    if (route->niveau == ESSAI) return limiter(requete.ip, [&] { return route->repondre(appel); });
    if (route->niveau != SESSION) return route->repondre(appel);

    // Filled by `authentifier`, which itself still runs without rights, and installed only once it
    // has succeeded. It has to outlive `la_sienne`.
    RbacSession droits;
    appel.contexte = sessions::authentifier(db_, appel.appareil, requete.jeton_session(), requete.ip, requete.distant, droits);
    const SousSession la_sienne(droits);
    return route->repondre(appel);
}

template <typename Fonction>
Reponse Routeur::limiter(const std::string& ip, Fonction&& essai) {
    const auto maintenant = std::chrono::steady_clock::now();
    // Every try cleans the list of all addresses, so the map doesn't grow with those that failed
    // long ago.
    for (auto& [adresse, instants] : echecs_)
        std::erase_if(instants, [&](auto instant) { return instant < maintenant - FENETRE_ESSAIS; });
    std::erase_if(echecs_, [](const auto& de) { return de.second.empty(); });
    // After ten failures within the window the eleventh try isn't made. This refusal is thrown
    // outside the `try` and so isn't counted: the address may try again once the oldest of the ten
    // is more than ten minutes old.
    if (const auto les_siens = echecs_.find(ip); les_siens != echecs_.end() && les_siens->second.size() >= ESSAIS_MAX)
        throw ErreurMetier(tr("Trop de tentatives : patientez quelques minutes."), "TROP_DE_TENTATIVES", 429);
    try {
        return essai();
    } catch (const ErreurMetier&) {
        // Only a refusal counts; an error of the base passes through and costs the address
        // nothing.
        echecs_[ip].push_back(maintenant);
        throw;
    }
}

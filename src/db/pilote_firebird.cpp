#include "base/bibliotheque.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "db/firebird_api.h"
#include "db/firebird_client.h"
#include "db/instruction_firebird.h"
#include "db/pilote.h"
#include "db/script_sql.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <condition_variable>
#include <future>
#include <span>
#include <thread>
#include <utility>

using namespace firebird_api;

namespace {

constexpr int DELAI_CONNEXION = 20;  // seconds
constexpr int TABLES_MAX = 100;      // named by the writings of one block, which takes 255 and counts some twice
constexpr std::chrono::seconds PORTEUSE_MAX{20};
constexpr long CONFLIT = 335544451;      // isc_update_conflict
constexpr std::size_t MOTIF_MAX = 8000;  // bytes of a searched pattern
// Absent from the headers of the clients before 4.
constexpr unsigned char DPB_SET_BIND = 93;

/// `SUBSTR(text, from, count)`, as the other engines know it, in the words of the standard.
std::string en_substring(const std::string& sql) {
    constexpr std::string_view NOM = "SUBSTR(";
    if (sql.find(NOM) == sql.npos) return sql;
    std::string ecrit;
    std::vector<int> parentheses;  // those around: how many commas of a SUBSTR were met, -1 for any other
    bool cite = false;
    for (std::size_t i = 0; i < sql.size(); ++i) {
        const char c = sql[i];
        if (c == '\'') cite = !cite;
        if (cite) {
            ecrit += c;
        } else if (sql.compare(i, NOM.size(), NOM) == 0) {
            ecrit += "SUBSTRING(";
            parentheses.push_back(0);
            i += NOM.size() - 1;
        } else if (c == ',' && !parentheses.empty() && parentheses.back() >= 0) {
            ecrit += parentheses.back()++ ? " FOR" : " FROM";
        } else {
            if (c == '(') parentheses.push_back(-1);
            if (c == ')' && !parentheses.empty()) parentheses.pop_back();
            ecrit += c;
        }
    }
    return ecrit;
}

/// Parameters of a connection or of a transaction: a tag, then a counted value.
class Parametres : public std::string {
public:
    explicit Parametres(char version) : std::string(1, version) {}
    Parametres& mettre(char etiquette, std::string_view valeur) {
        append(1, etiquette)
            .append(1, static_cast<char>(std::min<std::size_t>(valeur.size(), 255)))
            .append(valeur.substr(0, 255));
        return *this;
    }
    Parametres& mettre(char etiquette, int valeur) {
        const char octets[] = {static_cast<char>(valeur), static_cast<char>(valeur >> 8), static_cast<char>(valeur >> 16),
                               static_cast<char>(valeur >> 24)};
        return mettre(etiquette, std::string_view(octets, 4));
    }
    const unsigned char* octets() const { return reinterpret_cast<const unsigned char*>(data()); }
    unsigned taille() const { return static_cast<unsigned>(size()); }
};

/// Blocks that come whole each run in a transaction of their own, which the server begins and ends by itself. It does so within
/// another one, kept for the next block: that one reads and writes nothing itself, so it holds no row and no table. But a server
/// may keep all versions of rows that came since it began: it ends soon, whether its station works or not.
class Porteuse {
public:
    explicit Porteuse(Liaison& c) : c_(c) {}
    ~Porteuse() {
        const Garde::Attente attente(c_.statut.garde.get());  // the server may be silent
        fin_ = {};
    }
    template <typename Acte>
    void porter(Acte&& acte) {
        std::unique_lock verrou(verrou_, std::defer_lock);
        {
            const Garde::Attente attente(c_.statut.garde.get());
            verrou.lock();
        }
        if (!transaction_) {
            transaction_ = c_.demarrer(true);
            fin_ = lancer_fil("porteuse", [this](const std::stop_token& arret) { terminer(arret); });
        }
        acte(transaction_);
    }

private:
    void terminer(const std::stop_token& arret) {
        std::unique_lock verrou(verrou_);
        reveil_.wait_for(verrou, arret, PORTEUSE_MAX, [] { return false; });
        Statut statut;  // that of the connection belongs to who works with it
        annuler_transaction(statut, transaction_);
    }

    Liaison& c_;
    std::mutex verrou_;
    std::condition_variable_any reveil_;
    fb::ITransaction* transaction_ = nullptr;
    std::jthread fin_;
};

Parametres parametres_base(const Row& params) {
    const Row qui = firebird_client::identifiants(params);
    Parametres dpb(isc_dpb_version1);
    dpb.mettre(isc_dpb_utf8_filename, "").mettre(isc_dpb_user_name, qui.texte("user"));
    if (!qui.est_null("password")) dpb.mettre(isc_dpb_password, qui.texte("password"));
    if (!qui.est_null("role")) dpb.mettre(isc_dpb_sql_role_name, qui.texte("role"));
    dpb.mettre(isc_dpb_lc_ctype, params.est_vide("charset") ? "UTF8" : params.texte("charset"));
    dpb.mettre(isc_dpb_sql_dialect, 3);
    // Types that came with version 4: sums of decimals among them.
    if (!firebird_client::est_embarque(params)) dpb.mettre(isc_dpb_config, firebird_api::PAR_LE_RESEAU);
    dpb.mettre(DPB_SET_BIND, "INT128 TO DOUBLE PRECISION;DECFLOAT TO DOUBLE PRECISION;TIME ZONE TO LEGACY");
    return dpb;
}

/// Attaches the base. The client waits for ever for a server that takes the connection and never opens the base: a
/// thread does the waiting, and closes by itself what comes too late.
fb::IAttachment* attacher(const Row& params) {
    const std::string cible = firebird_client::preparer_connexion(params);
    Parametres dpb = parametres_base(params);
    if (firebird_client::est_embarque(params)) {
        Statut statut;
        return maitre()->getDispatcher()->attachDatabase(&statut, cible.c_str(), dpb.taille(), dpb.octets());
    }

    double delai = params.reel("connect_timeout");
    if (!(delai > 0)) delai = DELAI_CONNEXION;
    dpb.mettre(isc_dpb_connect_timeout, static_cast<int>(delai) + 5);

    struct Essai {
        std::mutex verrou;
        std::condition_variable fini;
        fb::IAttachment* base = nullptr;
        std::exception_ptr erreur;
        bool attendu = true;
    };
    const auto essai = std::make_shared<Essai>();
    std::thread fil([essai, cible, dpb] {
        Statut statut;
        fb::IAttachment* base = nullptr;
        std::exception_ptr erreur;
        try {
            base = maitre()->getDispatcher()->attachDatabase(&statut, cible.c_str(), dpb.taille(), dpb.octets());
        } catch (...) {
            erreur = std::current_exception();
        }
        const std::lock_guard verrou(essai->verrou);
        if (essai->attendu) {
            essai->base = base;
            essai->erreur = erreur;
            essai->attendu = false;
            essai->fini.notify_one();
        } else if (base) {
            try {
                base->detach(&statut);
            } catch (const ErreurBase&) {
            }
        }
    });
    std::unique_lock verrou(essai->verrou);
    const bool a_repondu = essai->fini.wait_for(verrou, std::chrono::duration<double>(delai), [&] { return !essai->attendu; });
    essai->attendu = false;
    verrou.unlock();
    if (!a_repondu) {
        fil.detach();
        throw DelaiConnexion(
            tr("Connexion à « {target} » sans réponse après {timeout} s.\n\nLe serveur accepte la connexion mais n'ouvre pas la "
               "base. Vérifiez que le service de base de données est démarré et redémarrez-le si nécessaire.",
               {{"target", cible}, {"timeout", static_cast<int>(delai)}}));
    }
    fil.join();
    if (essai->erreur) std::rethrow_exception(essai->erreur);
    return essai->base;
}

/// "%école%" as a pattern of SIMILAR TO that finds the word under any accents: each letter stands beside those that it is
/// the base of. The collation sees to their case.
std::string motif_accentue(std::string_view mot, Jokers jokers) {
    static const auto VARIANTES = [] {
        std::map<std::string, std::string, std::less<>> variantes;
        for (const auto& [premier, dernier] : {std::pair(U'\u00DF', U'\u024F'), std::pair(U'\u1E00', U'\u1EFF')})
            for (char32_t c = premier; c <= dernier; ++c)
                if (const std::string lettre = en_utf8({&c, 1}), base = plier(lettre);
                    base.size() == 1 && minuscules(lettre) == lettre)
                    variantes[base] += lettre;
        return variantes;
    }();
    std::string motif = "%";
    const std::string plie = plier(mot);
    for (std::size_t i = 0; i < plie.size(); ++i) {
        const std::string_view reste = std::string_view(plie).substr(i);
        if (reste.starts_with("oe") || reste.starts_with("ae")) motif += reste.front() == 'o' ? "(œ|" : "(æ|";
        const char c = plie[i];
        const bool joker = jokers == Jokers::ACTIFS && (c == '%' || c == '_');
        if (const auto variantes = VARIANTES.find(reste.substr(0, 1)); variantes != VARIANTES.end())
            motif.append("[").append(1, c).append(variantes->second).append("]");
        else
            motif.append(!joker && std::string_view("[]()|^-+*%_?{}!").find(c) != std::string_view::npos ? "!" : "").append(1, c);
        if (i && (plie.compare(i - 1, 2, "oe") == 0 || plie.compare(i - 1, 2, "ae") == 0)) motif += ')';
    }
    return motif + '%';
}

class PiloteFirebird : public Pilote {
public:
    PiloteFirebird(fb::IAttachment* base, bool serveur) : serveur_(serveur) {
        c_.base = base;
        if (serveur) session_ = lire_session();
    }
    PiloteFirebird(fb::IAttachment* base, const Row& params, Garde::Horloge::duration ouverture) : PiloteFirebird(base, true) {
        base->addRef();
        c_.statut.garde = std::make_unique<Garde>(Moteur::FIREBIRD, params, session_, ouverture,
                                                  [garde = std::shared_ptr<fb::IAttachment>(base, Relacher())] {
                                                      Statut statut;
                                                      garde->cancelOperation(&statut, fb_cancel_abort);
                                                  });
    }

    ~PiloteFirebird() override {
        oublier();
        annuler_transaction(c_.statut, c_.bloc);
        annuler_transaction(c_.statut, c_.lecture);
        porteuse_.reset();
        try {
            c_.base->detach(&c_.statut);
        } catch (const ErreurBase&) {
            c_.base->release();
        }
    }

    void executer_script(std::string_view texte) override {
        for (const auto& sql : script_sql::decouper(texte)) {
            const auto instruction = preparer(sql);
            instruction->executer({});
            instruction->finir();
        }
    }
    Value derniere_cle() override { return {}; }  // RETURNING gives it

    void envoyer(std::vector<EcritureDifferee>& ecritures, bool commence, bool valide, LectureDifferee*) override {
        const bool entier = commence && valide && !ecritures.empty();
        if (entier && en_une_fois(ecritures) == ecritures.size()) try {
                return porteuse_->porter([&](fb::ITransaction* porteuse) { ecrire(ecritures, {}, porteuse); });
            } catch (const ErreurBase& e) {
                // Others were writing the same rows. Step by step, the server waits for them and goes on.
                if (e.codes.empty() || e.codes.front() != isc_deadlock) throw;
            }
        try {
            envoyer_par_etapes(ecritures, commence, valide);
        } catch (const ErreurBase&) {
            if (entier) annuler();
            throw;
        }
    }
    void annuler() noexcept override {
        if (!c_.bloc) return;
        annuler_transaction(c_.statut, c_.bloc);
        attendre_au_plus(0);
    }
    bool en_transaction() const override { return c_.bloc; }
    const char* version_de_ligne() const override { return "RDB$RECORD_VERSION"; }
    bool ecrit_en_bloc() const override { return true; }
    bool est_perdu() const override { return c_.statut.est_perdue(); }
    void interrompre() noexcept override {
        Statut statut;  // that of the connection belongs to who reads
        sans_echec("db.pilote_firebird", [&] { c_.base->cancelOperation(&statut, fb_cancel_raise); });
    }
    void succeder_a(const Pilote& perdue) noexcept override {
        lancer("DELETE FROM MON$ATTACHMENTS WHERE MON$ATTACHMENT_ID = " +
               std::to_string(static_cast<const PiloteFirebird&>(perdue).session_));
    }

    std::string avec_page(std::string_view sql, const Page& page) const override {
        std::string resultat(sql);
        if (!page.limit && !page.offset) return resultat;
        const std::int64_t avant = page.offset.value_or(0);
        return resultat + " ROWS " + std::to_string(avant + 1) + " TO " +
               std::to_string(page.limit ? avant + *page.limit : INT64_MAX);
    }
    std::string today_expr() const override { return "CAST(CURRENT_DATE AS VARCHAR(10))"; }
    std::string now_expr() const override { return "SUBSTRING(CAST(LOCALTIMESTAMP AS VARCHAR(30)) FROM 1 FOR 19)"; }
    std::string days_diff_expr(std::string_view a, std::string_view b) const override {
        return "(" + date(a) + " - " + date(b) + ")";
    }
    std::string like_expr(std::string_view colonne, Jokers jokers) const override {
        return std::string(colonne) + " COLLATE UNICODE_CI_AI LIKE CAST(? AS VARCHAR(255))" +
               (jokers == Jokers::ECHAPPES ? " ESCAPE '!'" : "");
    }
    /// The collation that ignores accents takes 3 µs a text; letters with their accents beside them, a fifth of that.
    std::string mot_expr(std::string_view colonne, std::string_view mot, Params& params, Jokers jokers) const override {
        std::string motif = motif_accentue(mot, jokers);
        if (motif.size() > MOTIF_MAX) return Pilote::mot_expr(colonne, mot, params, jokers);
        params.emplace_back(std::move(motif));
        return std::string(colonne) + " COLLATE UNICODE_CI SIMILAR TO CAST(? AS VARCHAR(" + std::to_string(MOTIF_MAX) +
               ")) ESCAPE '!'";
    }
    const char* ordre_humain() const override { return " COLLATE UNICODE_CI_AI"; }

    std::string sql_insert(std::string_view table, const Row& data, std::string_view cle, bool remplacer) const override {
        std::string sql = Pilote::sql_insert(table, data, cle, remplacer);
        if (remplacer && data.contient(cle)) return "UPDATE OR " + sql.append(" MATCHING (").append(cle).append(")");
        return cle.empty() ? sql : sql.append(" RETURNING ").append(cle);
    }

    const char* sql_existe(Objet objet) const override {
        switch (objet) {
            case Objet::TABLE: return "SELECT 1 FROM RDB$RELATIONS WHERE RDB$RELATION_NAME = ?";
            case Objet::INDEX: return "SELECT 1 FROM RDB$INDICES WHERE RDB$INDEX_NAME = ?";
            default: return "SELECT 1 FROM RDB$GENERATORS WHERE RDB$GENERATOR_NAME = ?";
        }
    }
    std::string sql_colonnes() const override {
        return "SELECT TRIM(c.RDB$FIELD_NAME) AS nom, COALESCE(c.RDB$NULL_FLAG, t.RDB$NULL_FLAG, 0) AS obligatoire,"
               " CASE WHEN t.RDB$FIELD_TYPE IN (14, 37, 40, 261) THEN 0 ELSE 1 END AS numerique, 0 AS humaine"
               " FROM RDB$RELATION_FIELDS c JOIN RDB$FIELDS t ON t.RDB$FIELD_NAME = c.RDB$FIELD_SOURCE WHERE c.RDB$RELATION_NAME "
               "= ?";
    }
    std::string nom_catalogue(std::string_view nom) const override { return majuscules(nom); }

protected:
    std::unique_ptr<Instruction> preparer(const std::string& sql) override { return instruction(c_, en_substring(sql)); }

private:
    /// The date of a stored text, which may go on with a time; a mark alone takes its type from the cast.
    static std::string date(std::string_view texte) {
        return rogner(texte) == "?" ? "CAST(? AS DATE)"
                                    : "CAST(NULLIF(SUBSTRING(" + std::string(texte) + " FROM 1 FOR 10), '') AS DATE)";
    }

    /// How long the server keeps the connection when nothing comes from it; 0 for ever. Firebird 3 does not know it.
    void attendre_au_plus(int secondes) noexcept {
        if (serveur_) attend_ = lancer(attente_de(secondes));
    }
    static std::string attente_de(int secondes) { return "SET SESSION IDLE TIMEOUT " + std::to_string(secondes) + " SECOND"; }

    /// How many tables a writing names, at most: a view that it reads names some more.
    static int tables_de(std::string_view sql) {
        constexpr int PAR_LECTURE = 10;
        int tables = 1;
        for (std::size_t i = 0; (i = sql.find("SELECT ", i)) != sql.npos; ++i) tables += PAR_LECTURE;
        return tables;
    }

    void envoyer_par_etapes(std::span<const EcritureDifferee> reste, bool commence, bool valide) {
        std::string attente;
        if (commence) {
            // The time that the server waits goes with the first writings, once it is known to understand it.
            if (attend_ && !reste.empty())
                attente = attente_de(SILENCE_MAX) + "; ";
            else
                attendre_au_plus(SILENCE_MAX);
            c_.bloc = c_.demarrer(true);
        }
        while (!reste.empty()) {
            const std::size_t nombre = en_une_fois(reste);
            ecrire(reste.first(nombre), std::exchange(attente, {}));
            reste = reste.subspan(nombre);
        }
        if (!valide) return;
        valider_transaction(c_.statut, c_.bloc);
        attendre_au_plus(0);
    }

    /// How many of them one block takes.
    static std::size_t en_une_fois(std::span<const EcritureDifferee> ecritures) {
        std::size_t nombre = 0;
        for (int tables = 0; nombre < ecritures.size() && tables < TABLES_MAX; ++nombre)
            tables += tables_de(ecritures[nombre].sql);
        return nombre;
    }

    /// All of them in one block, which gives back the answers that somebody waits for. `porteuse`: they are a whole.
    void ecrire(std::span<const EcritureDifferee> ecritures, std::string actes, fb::ITransaction* porteuse = nullptr) {
        const std::vector<bool> regardees = ecritures_groupees::regardees(ecritures);
        std::string rendues, gardees;
        std::vector<ReponseAttendue*> attendues;
        std::string suites;  // ends of what depends on rows that were found
        const auto variable = [](std::size_t rang) { return ":c" + std::to_string(rang); };
        for (std::size_t i = 0; i < ecritures.size(); ++i) {
            const EcritureDifferee& e = ecritures[i];
            const std::string nom = variable(i).substr(1);
            std::string sql = ecritures_groupees::en_texte(ecritures, i, variable);
            if (regardees[i]) {
                rendues.append(rendues.empty() ? "" : ", ").append(nom).append(" BIGINT");
                attendues.push_back(e.reponse.get());
                if (e.cle.empty()) sql.append("; ").append(nom).append(" = ROW_COUNT");
            } else if (!e.cle.empty()) {
                gardees.append("DECLARE ").append(nom).append(" BIGINT; ");
            }
            if (!e.cle.empty()) sql.append(" RETURNING ").append(e.cle).append(" INTO ").append(variable(i));
            actes.append(e.facultative ? "BEGIN " + sql + "; WHEN ANY DO BEGIN END END " : sql + "; ");
            if (e.trouvees < 0) continue;
            actes.append("IF (ROW_COUNT = ").append(std::to_string(e.trouvees)).append(") THEN BEGIN ");
            suites += "END ";
        }
        if (!suites.empty()) {
            rendues.append(rendues.empty() ? "" : ", ").append("fait BIGINT");
            actes.append("fait = 1; ").append(suites);
        }
        if (porteuse) actes = "IN AUTONOMOUS TRANSACTION DO BEGIN " + actes + "END ";
        const std::string texte = "EXECUTE BLOCK " + (rendues.empty() ? "" : "RETURNS (" + rendues + ") ") + "AS " + gardees +
                                  "BEGIN " + actes + (rendues.empty() ? "END" : "SUSPEND; END");
        const auto lancer = [&](fb::IMessageMetadata* forme, void* reponses) {
            c_.base->execute(&c_.statut, porteuse ? porteuse : c_.bloc, static_cast<unsigned>(texte.size()), texte.c_str(), 3,
                             nullptr, nullptr, forme, reponses);
        };
        if (rendues.empty()) return lancer(nullptr, nullptr);
        const auto nombre = static_cast<unsigned>(attendues.size() + !suites.empty());
        const Ref<fb::IMetadataBuilder> voulue(maitre()->getMetadataBuilder(&c_.statut, nombre));
        for (unsigned i = 0; i < nombre; ++i) {
            voulue->setType(&c_.statut, i, SQL_INT64 | 1);
            voulue->setLength(&c_.statut, i, 8);
        }
        const Ref<fb::IMessageMetadata> forme(voulue->getMetadata(&c_.statut));
        std::vector<unsigned char> reponses(forme->getMessageLength(&c_.statut));
        lancer(forme.get(), reponses.data());
        const auto champs = decrire(c_.statut, forme.get());
        if (!suites.empty() && lire_octets<short>(reponses.data() + champs.back().place_null))
            throw ErreurBase(ErreurBase::OCCUPEE, "Des lignes ont changé", {CONFLIT});
        for (std::size_t i = 0; i < attendues.size(); ++i)
            attendues[i]->repondre(lire_octets<std::int64_t>(reponses.data() + champs[i].place));
    }

    /// For what may fail without harm: false then.
    bool lancer(const std::string& sql) noexcept {
        try {
            auto instruction = prendre(sql);
            instruction->executer({});
            instruction->finir();
            rendre(sql, std::move(instruction));
            return true;
        } catch (const std::exception&) {
            return false;
        }
    }

    std::int64_t lire_session() {
        const unsigned char demande[] = {isc_info_attachment_id};
        unsigned char reponse[32] = {};
        c_.base->getInfo(&c_.statut, sizeof demande, demande, sizeof reponse, reponse);
        std::int64_t numero = 0;  // after its tag and its length
        for (int i = reponse[1]; i > 0; --i) numero = numero << 8 | reponse[2 + i];
        return numero;
    }

    Liaison c_;
    std::unique_ptr<Porteuse> porteuse_ = std::make_unique<Porteuse>(c_);
    const bool serveur_;
    bool attend_ = false;       // the server knows how long to wait
    std::int64_t session_ = 0;  // its number on the server
};

}  // namespace

std::unique_ptr<Pilote> ouvrir_firebird(const Row& params) {
    const auto debut = Garde::Horloge::now();
    fb::IAttachment* const base = attacher(params);
    if (firebird_client::est_embarque(params)) return std::make_unique<PiloteFirebird>(base, false);
    return std::make_unique<PiloteFirebird>(base, params, Garde::Horloge::now() - debut);
}

/// Whether a statement of this session runs, and how many pages it has read; nothing when the server has it no more.
static std::optional<std::pair<bool, std::int64_t>> lire_activite(const Row& params, std::int64_t session) {
    PiloteFirebird pilote(attacher(params), false);
    if (!session) return std::pair(true, std::int64_t(0));
    const auto lecture = pilote.prendre(
        "SELECT a.MON$STATE, i.MON$PAGE_FETCHES FROM MON$ATTACHMENTS a JOIN MON$IO_STATS i ON i.MON$STAT_ID = a.MON$STAT_ID"
        " WHERE a.MON$ATTACHMENT_ID = ?");
    lecture->executer({session});
    std::vector<Value> lue;
    if (!lecture->lire(lue)) return {};
    return std::pair(lue[0].vrai(), lue[1].entier());
}

bool sonder_firebird(const Row& params, std::int64_t session) {
    // It may fall silent after it opened the base: who guards the others doesn't wait for it.
    auto tache = std::make_shared<std::packaged_task<std::optional<std::pair<bool, std::int64_t>>()>>(
        [=] { return lire_activite(params, session); });
    auto reponse = tache->get_future();
    std::thread([tache] { (*tache)(); }).detach();
    const double delai = params.reel("connect_timeout", DELAI_CONNEXION);
    if (reponse.wait_for(std::chrono::duration<double>(2 * delai)) != std::future_status::ready)
        throw DelaiConnexion(Garde::message());
    const auto activite = reponse.get();
    if (!activite) return false;
    // A commit that builds an index runs under no statement, but reads pages.
    static std::map<std::int64_t, std::int64_t> lues;
    return activite->first || std::exchange(lues[session], activite->second) != activite->second;
}

void creer_firebird(const Row& params) {
    const std::string cible = firebird_client::preparer_connexion(params);
    if (firebird_client::est_embarque(params)) std::filesystem::create_directories(fichiers::en_chemin(cible).parent_path());
    Parametres dpb = parametres_base(params);
    dpb.mettre(isc_dpb_page_size, 8192).mettre(isc_dpb_set_db_charset, "UTF8");
    Statut statut;
    maitre()->getDispatcher()->createDatabase(&statut, cible.c_str(), dpb.taille(), dpb.octets())->detach(&statut);
}

void supprimer_firebird(const Row& params) {
    fb::IAttachment* base = attacher(params);
    Statut statut;
    try {
        base->dropDatabase(&statut);
    } catch (const ErreurBase&) {
        base->detach(&statut);
        throw;
    }
}

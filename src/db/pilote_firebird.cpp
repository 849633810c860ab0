#include "base/bibliotheque.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "db/firebird_api.h"
#include "db/firebird_client.h"
#include "db/pilote.h"
#include "db/script_sql.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <condition_variable>
#include <cstring>
#include <deque>
#include <span>
#include <thread>
#include <utility>

using firebird_api::maitre, firebird_api::Statut;

namespace {

constexpr int DELAI_CONNEXION = 20;  // seconds
constexpr unsigned char ATTENTE_VERROU = 5;
constexpr unsigned TEXTE_MAX = 32765;    // bytes; a longer one travels as a blob
constexpr unsigned TEXTE_COURT = 2000;   // bytes, of four a character
constexpr std::size_t AVANCE_MAX = 500;  // rows
constexpr int TABLES_MAX = 100;          // named by the writings of one block, which takes 255 and counts some twice
constexpr std::chrono::seconds PORTEUSE_MAX{20};
constexpr long CONFLIT = 335544451;            // isc_update_conflict
constexpr std::size_t MOTIF_MAX = 8000;        // bytes of a searched pattern
constexpr unsigned UTF8 = 4, UNICODE_FSS = 3;  // alphabets
// Absent from the headers of the clients before 4.
constexpr unsigned char DPB_SET_BIND = 93;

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

/// The connection with its transactions: one that reads for as long as the connection lives, and one for each block that comes
/// in several parts. Both see at every statement what other stations committed; the first holds nothing back on the server.
struct Connexion {
    Statut statut;
    fb::IAttachment* base = nullptr;
    fb::ITransaction* lecture = nullptr;
    fb::ITransaction* bloc = nullptr;

    fb::ITransaction* demarrer(bool ecrit) {
        std::string options = {isc_tpb_version3, isc_tpb_read_committed, isc_tpb_rec_version};
        if (ecrit)
            options.append({isc_tpb_write, isc_tpb_wait, isc_tpb_lock_timeout, 4, ATTENTE_VERROU, 0, 0, 0});
        else
            options.append({isc_tpb_read, isc_tpb_nowait});
        return base->startTransaction(&statut, static_cast<unsigned>(options.size()),
                                      reinterpret_cast<const unsigned char*>(options.data()));
    }
    fb::ITransaction* pour_lire() {
        if (bloc) return bloc;
        if (!lecture) lecture = demarrer(false);
        return lecture;
    }
};

void annuler_transaction(Statut& statut, fb::ITransaction*& transaction) noexcept {
    if (!transaction) return;
    try {
        transaction->rollback(&statut);
    } catch (const ErreurBase&) {
        transaction->release();  // the connection is lost, and the server undoes by itself
    }
    transaction = nullptr;
}

/// Blocks that come whole each run in a transaction of their own, which the server begins and ends by itself. It does so within
/// another one, kept for the next block: that one reads and writes nothing itself, so it holds no row and no table. But a server
/// may keep all versions of rows that came since it began: it ends soon, whether its station works or not.
class Porteuse {
public:
    explicit Porteuse(Connexion& c) : c_(c) {}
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

    Connexion& c_;
    std::mutex verrou_;
    std::condition_variable_any reveil_;
    fb::ITransaction* transaction_ = nullptr;
    std::jthread fin_;
};

void valider_transaction(Statut& statut, fb::ITransaction*& transaction) {
    transaction->commit(&statut);
    transaction = nullptr;
}

struct Relacher {
    void operator()(fb::IReferenceCounted* objet) const { objet->release(); }
};
template <typename T>
using Ref = std::unique_ptr<T, Relacher>;

struct Fermer {
    Statut* statut;
    void operator()(fb::IStatement* instruction) const {
        try {
            instruction->free(statut);
        } catch (const ErreurBase&) {
            instruction->release();
        }
    }
    void operator()(fb::IResultSet* curseur) const {
        try {
            curseur->close(statut);
        } catch (const ErreurBase&) {
            curseur->release();
        }
    }
};

/// A value's place in a message.
struct Champ {
    unsigned type = 0, place = 0, place_null = 0, longueur = 0, alphabet = 0;
    int echelle = 0;
    bool est_moment = false, blob_texte = false;

    bool est_texte() const { return type == SQL_TEXT || type == SQL_VARYING; }
    std::size_t caracteres() const { return longueur / (alphabet == UTF8 ? 4 : alphabet == UNICODE_FSS ? 3 : 1); }
};

std::vector<Champ> decrire(Statut& statut, fb::IMessageMetadata* message) {
    std::vector<Champ> champs(message->getCount(&statut));
    for (unsigned i = 0; i < champs.size(); ++i) {
        Champ& c = champs[i];
        c.type = message->getType(&statut, i) & ~1u;
        c.place = message->getOffset(&statut, i);
        c.place_null = message->getNullOffset(&statut, i);
        c.longueur = message->getLength(&statut, i);
        c.alphabet = message->getCharSet(&statut, i) & 0xFF;
        c.echelle = message->getScale(&statut, i);
        c.blob_texte = message->getSubType(&statut, i) == 1;
    }
    return champs;
}

template <typename T>
T lire_octets(const unsigned char* place) {
    T valeur;
    std::memcpy(&valeur, place, sizeof valeur);
    return valeur;
}

template <typename T>
void ecrire_octets(unsigned char* place, T valeur) {
    std::memcpy(place, &valeur, sizeof valeur);
}

Value decimal(std::int64_t n, int echelle) {
    if (echelle == 0) return n;
    double diviseur = 1;
    for (int i = 0; i > echelle; --i) diviseur *= 10;
    return static_cast<double>(n) / diviseur;
}

/// "UPDATE … WHERE id = ?" finds one row at most and says so by itself; to count what others changed is a question of its own.
std::string dire_la_cle(const std::string& sql) {
    if (!sql.starts_with("UPDATE ") && !sql.starts_with("DELETE FROM ")) return sql;
    const std::string conditions = sql.substr(std::min(sql.find(" WHERE "), sql.size())) + " AND ";
    for (const std::string cle : {"id", "connexion"})
        if (conditions.starts_with(" WHERE " + cle + " = ? AND ") && conditions.find(" OR ") == conditions.npos)
            return sql + " RETURNING " + cle;
    return sql;
}

class InstructionFirebird : public Instruction {
public:
    InstructionFirebird(Connexion& c, const std::string& sql)
        : c_(c),
          statut_(c.statut),
          instruction_(
              c.base->prepare(&statut_, c.pour_lire(), 0, dire_la_cle(sql).c_str(), 3, fb::IStatement::PREPARE_PREFETCH_METADATA),
              {&statut_}),
          curseur_(nullptr, {&statut_}),
          par_cle_(dire_la_cle(sql) != sql),
          regle_(sql.starts_with("SET SESSION ")),
          insere_une_ligne_(sql.starts_with("INSERT INTO ") && sql.find(") VALUES (") != sql.npos) {
        a_curseur_ = instruction_->getFlags(&statut_) & fb::IStatement::FLAG_HAS_CURSOR;
        lit_ = a_curseur_ && script_sql::lit_seulement(sql);
        parametres_.reset(instruction_->getInputMetadata(&statut_));
        attendus_ = decrire(statut_, parametres_.get());
        decrire_sortie(lit_);
    }

    ~InstructionFirebird() override {
        curseur_.reset();
        annuler_transaction(statut_, transaction_);
    }

    void executer(const Params& params) override {
        if (params.size() != attendus_.size()) refuser_params(params.size(), attendus_.size());
        if (!lit_ && !regle_ && !c_.bloc) transaction_ = c_.demarrer(true);
        fb::ITransaction* transaction = transaction_ ? transaction_ : c_.pour_lire();
        donner(transaction, params);
        if (a_curseur_)
            ouvrir(transaction);
        else
            instruction_->execute(&statut_, transaction, entree_.get(), message_entree_.data(), sortie_.get(),
                                  message_sortie_.data());
        rendue_ = !a_curseur_ && sortie_;
        // Version 5 has a cursor here, and runs nothing before it is read.
        if (std::vector<Value> cle; par_cle_) trouvee_ = lire(cle) && !cle.front().est_null();
    }

    bool lire(std::vector<Value>& valeurs) override {
        if (textes_courts_) {
            if (avance_.empty()) return false;
            valeurs = std::move(avance_.front());
            avance_.pop_front();
            return true;
        }
        return lire_une(valeurs);
    }

    std::int64_t modifiees() override {
        if (insere_une_ligne_) return 1;
        if (par_cle_) return trouvee_;
        return static_cast<std::int64_t>(instruction_->getAffectedRecords(&statut_));
    }

    void finir() override {
        curseur_.reset();
        if (transaction_) valider_transaction(statut_, transaction_);
    }

private:
    bool lire_une(std::vector<Value>& valeurs) {
        const bool presente = curseur_ ? curseur_->fetchNext(&statut_, message_sortie_.data()) == fb::IStatus::RESULT_OK
                                       : std::exchange(rendue_, false);
        if (presente)
            for (const Champ& champ : rendus_) valeurs.push_back(valeur(champ));
        return presente;
    }

    void ouvrir(fb::ITransaction* transaction) {
        const auto curseur = [&] {
            curseur_.reset(
                instruction_->openCursor(&statut_, transaction, entree_.get(), message_entree_.data(), sortie_.get(), 0));
        };
        curseur();
        if (!textes_courts_) return;
        // One text may be too long to come with its row, which is known once all are there; and who reads many keeps none.
        avance_.clear();
        try {
            std::vector<Value> ligne;
            while (avance_.size() < AVANCE_MAX && lire_une(ligne)) avance_.push_back(std::exchange(ligne, {}));
            if (avance_.size() < AVANCE_MAX) return;
        } catch (const ErreurBase& e) {
            if (std::ranges::none_of(e.codes, [](long c) { return c == isc_string_truncation || c == isc_blob_truncation; }))
                throw;
        }
        avance_.clear();
        curseur_.reset();
        decrire_sortie(false);
        curseur();
    }

    /// A long text is fetched by itself, in three questions: `courts` asks for those of a few lines as part of their row.
    void decrire_sortie(bool courts) {
        textes_courts_ = false;
        const Ref<fb::IMessageMetadata> decrite(instruction_->getOutputMetadata(&statut_));
        rendus_ = decrire(statut_, decrite.get());
        if (rendus_.empty()) return;
        sortes_.clear();
        for (const Champ& c : rendus_)
            sortes_.push_back(static_cast<int>(c.type | c.blob_texte | c.alphabet << 16) - c.echelle * (1 << 24));
        std::vector<std::string> noms;
        const Ref<fb::IMetadataBuilder> voulue(decrite->getBuilder(&statut_));
        for (unsigned i = 0; i < rendus_.size(); ++i) {
            noms.push_back(minuscules(decrite->getAlias(&statut_, i)));
            switch (rendus_[i].type) {
                case SQL_TEXT:
                case SQL_VARYING:
                case SQL_SHORT:
                case SQL_LONG:
                case SQL_INT64:
                case SQL_FLOAT:
                case SQL_DOUBLE:
                case SQL_BOOLEAN: break;
                case SQL_BLOB:
                    if (!courts || !rendus_[i].blob_texte) break;
                    textes_courts_ = true;
                    voulue->setType(&statut_, i, SQL_VARYING);
                    voulue->setLength(&statut_, i, TEXTE_COURT);
                    voulue->setCharSet(&statut_, i, UTF8);
                    break;
                default:  // dates and times: the engine writes them as text
                    rendus_[i].est_moment = true;
                    voulue->setType(&statut_, i, SQL_VARYING);
                    voulue->setLength(&statut_, i, 200);
                    voulue->setCharSet(&statut_, i, UTF8);
            }
        }
        sortie_.reset(voulue->getMetadata(&statut_));
        const auto places = decrire(statut_, sortie_.get());
        for (unsigned i = 0; i < rendus_.size(); ++i) {
            const bool est_moment = rendus_[i].est_moment;
            rendus_[i] = places[i];
            rendus_[i].est_moment = est_moment;
        }
        message_sortie_.resize(sortie_->getMessageLength(&statut_));
        colonnes_ = std::make_shared<Colonnes>(std::move(noms));
    }

    /// Fills the message of the parameters, whose form is kept as long as the values fit in it.
    void donner(fb::ITransaction* transaction, const Params& params) {
        if (params.empty()) return;
        bool convient = entree_ != nullptr;
        if (!convient) donnes_ = attendus_;
        for (std::size_t i = 0; i < params.size(); ++i) {
            Champ voulu = donnes_[i];
            const Value& v = params[i];
            if (v.est_entier()) {
                voulu.type = SQL_INT64;
                voulu.longueur = 8;
                voulu.echelle = 0;
            } else if (v.est_reel()) {
                voulu.type = SQL_DOUBLE;
                voulu.longueur = 8;
                voulu.echelle = 0;
            } else if (v.est_octets() || v.vue().size() > TEXTE_MAX) {
                voulu.type = SQL_BLOB;
                voulu.longueur = 8;
                voulu.blob_texte = v.est_texte();
            } else if (v.est_texte()) {
                if (voulu.type != SQL_VARYING || voulu.longueur < v.vue().size())
                    voulu.longueur =
                        std::min<unsigned>(TEXTE_MAX, std::max<unsigned>(64, static_cast<unsigned>(v.vue().size()) * 2));
                voulu.type = SQL_VARYING;
                voulu.alphabet = UTF8;
            }
            convient = convient && voulu.type == donnes_[i].type && voulu.longueur == donnes_[i].longueur &&
                       voulu.blob_texte == donnes_[i].blob_texte;
            donnes_[i] = voulu;
        }
        if (!convient) former_entree();
        for (std::size_t i = 0; i < params.size(); ++i) ecrire(transaction, attendus_[i], donnes_[i], params[i]);
    }

    void former_entree() {
        const Ref<fb::IMetadataBuilder> forme(parametres_->getBuilder(&statut_));
        for (unsigned i = 0; i < donnes_.size(); ++i) {
            forme->setType(&statut_, i, donnes_[i].type | 1);
            forme->setLength(&statut_, i, donnes_[i].longueur);
            forme->setScale(&statut_, i, donnes_[i].echelle);
            forme->setCharSet(&statut_, i, donnes_[i].alphabet);
            forme->setSubType(&statut_, i, donnes_[i].blob_texte ? 1 : 0);
        }
        entree_.reset(forme->getMetadata(&statut_));
        donnes_ = decrire(statut_, entree_.get());
        message_entree_.assign(entree_->getMessageLength(&statut_), 0);
    }

    void ecrire(fb::ITransaction* transaction, const Champ& attendu, const Champ& champ, const Value& v) {
        unsigned char* place = message_entree_.data() + champ.place;
        const bool sans_valeur =
            v.est_null() || (v.est_texte() && v.vue().empty() && !attendu.est_texte() && attendu.type != SQL_BLOB);
        ecrire_octets<short>(message_entree_.data() + champ.place_null, sans_valeur ? -1 : 0);
        if (sans_valeur) return;
        if (champ.type == SQL_INT64) {
            ecrire_octets(place, v.entier());
        } else if (champ.type == SQL_DOUBLE) {
            ecrire_octets(place, v.reel());
        } else if (champ.type == SQL_BLOB) {
            const Octets octets = v.octets();
            ISC_QUAD id;
            ecrire_blob(transaction, &id, octets);
            ecrire_octets(place, id);
        } else {
            std::string_view texte = v.vue();
            std::string coupe;
            // A search for more than the column holds finds nothing; the engine would fail. No text has this last character.
            if (const std::size_t n = attendu.caracteres();
                lit_ && attendu.est_texte() && texte.size() > n && nb_caracteres(texte) > n)
                texte = coupe = std::string(premiers_caracteres(texte, n - 1)) + "\uFFFF";
            ecrire_octets(place, static_cast<unsigned short>(texte.size()));
            std::memcpy(place + 2, texte.data(), texte.size());
        }
    }

    Value valeur(const Champ& champ) {
        const unsigned char* place = message_sortie_.data() + champ.place;
        if (lire_octets<short>(message_sortie_.data() + champ.place_null)) return {};
        switch (champ.type) {
            case SQL_VARYING: {
                const std::string_view texte(reinterpret_cast<const char*>(place + 2), lire_octets<unsigned short>(place));
                return champ.est_moment ? texte.substr(0, texte.find('.')) : texte;
            }
            case SQL_TEXT: {
                // Padded by the engine: CASE … THEN 'A' ELSE 'BCD' gives "A  ".
                const std::string_view texte(reinterpret_cast<const char*>(place), champ.longueur);
                return texte.substr(0, texte.find_last_not_of(' ') + 1);
            }
            case SQL_SHORT: return decimal(lire_octets<short>(place), champ.echelle);
            case SQL_LONG: return decimal(lire_octets<int>(place), champ.echelle);
            case SQL_INT64: return decimal(lire_octets<std::int64_t>(place), champ.echelle);
            case SQL_FLOAT: return lire_octets<float>(place);
            case SQL_DOUBLE: return lire_octets<double>(place);
            case SQL_BOOLEAN: return static_cast<int>(*place);
            default: {
                std::string contenu = lire_blob(lire_octets<ISC_QUAD>(place));
                return champ.blob_texte ? Value(std::move(contenu)) : Value(Octets(contenu.begin(), contenu.end()));
            }
        }
    }

    std::string lire_blob(ISC_QUAD id) {
        std::string contenu;
        fb::IBlob* blob = c_.base->openBlob(&statut_, transaction_ ? transaction_ : c_.pour_lire(), &id, 0, nullptr);
        char morceau[32768];
        unsigned n = 0;
        while (blob->getSegment(&statut_, sizeof morceau, morceau, &n) != fb::IStatus::RESULT_NO_DATA) contenu.append(morceau, n);
        blob->close(&statut_);
        return contenu;
    }

    void ecrire_blob(fb::ITransaction* transaction, ISC_QUAD* id, const Octets& contenu) {
        fb::IBlob* blob = c_.base->createBlob(&statut_, transaction, id, 0, nullptr);
        for (std::size_t i = 0; i < contenu.size(); i += 32768)
            blob->putSegment(&statut_, static_cast<unsigned>(std::min<std::size_t>(32768, contenu.size() - i)),
                             contenu.data() + i);
        blob->close(&statut_);
    }

    Connexion& c_;
    Statut& statut_;
    std::unique_ptr<fb::IStatement, Fermer> instruction_;
    std::unique_ptr<fb::IResultSet, Fermer> curseur_;
    fb::ITransaction* transaction_ = nullptr;  // of a write outside a block
    Ref<fb::IMessageMetadata> parametres_, entree_, sortie_;
    std::vector<Champ> attendus_, donnes_, rendus_;  // parameters as described, as given, and columns
    std::vector<unsigned char> message_entree_, message_sortie_;
    const bool par_cle_, regle_, insere_une_ligne_;
    bool lit_ = false, a_curseur_ = false, rendue_ = false, trouvee_ = false;
    bool textes_courts_ = false;  // come with their rows, which are read ahead
    std::deque<std::vector<Value>> avance_;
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
        c_.statut.garde = std::make_unique<Garde>(Moteur::FIREBIRD, params, 0, ouverture,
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
    std::string debut_expr(std::string_view texte, int n) const override {
        return "SUBSTRING(" + std::string(texte) + " FROM 1 FOR " + std::to_string(n) + ")";
    }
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

    std::string sql_existe(Objet objet) const override {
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
    std::unique_ptr<Instruction> preparer(const std::string& sql) override {
        return std::make_unique<InstructionFirebird>(c_, sql);
    }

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

    Connexion c_;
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

bool sonder_firebird(const Row& params, std::int64_t) {
    PiloteFirebird{attacher(params), false};
    return true;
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

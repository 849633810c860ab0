/*
 * Runs SQL on Firebird, whose statements take their parameters and give their rows as binary
 * messages laid out by metadata. A statement is prepared and described once; each run then shapes
 * and fills the input message, opens a cursor or executes directly, and turns the output message
 * into values row by row. A write outside a block gets a transaction of its own, committed by
 * `finir` and otherwise rolled back by the destructor; the rest shares the transactions of the
 * connection. The order of calls is `executer`, then `lire` or `modifiees`, then `finir`, also
 * before the same statement runs again.
 */
#include "db/instruction_firebird.h"

#include "base/textes.h"
#include "db/script_sql.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace firebird_api {

// Character set numbers of the engine, compared with `Champ::alphabet`. That they equal the bytes
// per character in `caracteres` is a coincidence, so neither may stand in for the other.
static constexpr unsigned UTF8 = 4, UNICODE_FSS = 3;  // alphabets

fb::ITransaction* Liaison::demarrer(bool ecrit) {
    constexpr unsigned char ATTENTE_VERROU = 5;  // seconds
    std::string options = {isc_tpb_version3, isc_tpb_read_committed, isc_tpb_rec_version};
    // An option with a value is written as its tag, a length and that many bytes, lowest first: 4,
    // then 5, 0, 0, 0 makes five seconds. A write waits that long for a row another transaction
    // holds, then fails.
    if (ecrit)
        options.append({isc_tpb_write, isc_tpb_wait, isc_tpb_lock_timeout, 4, ATTENTE_VERROU, 0, 0, 0});
    else
        options.append({isc_tpb_read, isc_tpb_nowait});
    return base->startTransaction(&statut, static_cast<unsigned>(options.size()),
                                  reinterpret_cast<const unsigned char*>(options.data()));
}

// Within a block, reading has to use the block's transaction, or it would miss what the block
// wrote and has not committed. Elsewhere the reading transaction starts at the first need and is
// then kept.
fb::ITransaction* Liaison::pour_lire() {
    if (bloc) return bloc;
    if (!lecture) lecture = demarrer(false);
    return lecture;
}

// A rollback that succeeds gives up the interface itself, so only a failed one is released by
// hand. The pointer ends up null either way, which makes a second call harmless; the destructor
// relies on this and on no error of the base leaving here.
void annuler_transaction(Statut& statut, fb::ITransaction*& transaction) noexcept {
    if (!transaction) return;
    try {
        transaction->rollback(&statut);
    } catch (const ErreurBase&) {
        transaction->release();  // the connection is lost, and the server undoes by itself
    }
    transaction = nullptr;
}

// Needs a transaction. When the commit throws, the pointer stays set, so that the owner can still
// roll back.
void valider_transaction(Statut& statut, fb::ITransaction*& transaction) {
    transaction->commit(&statut);
    transaction = nullptr;
}

// The engine gives lengths in bytes, at the widest character: 20 characters in UTF8 are described
// as 80 bytes, and 80 / 4 gives 20 back.
std::size_t Champ::caracteres() const {
    return longueur / (alphabet == UTF8 ? 4 : alphabet == UNICODE_FSS ? 3 : 1);
}

std::vector<Champ> decrire(Statut& statut, fb::IMessageMetadata* message) {
    std::vector<Champ> champs(message->getCount(&statut));
    for (unsigned i = 0; i < champs.size(); ++i) {
        Champ& c = champs[i];
        // The lowest bit of a type only says that the field may be null. It is cleared so that
        // types compare equal to the SQL_ constants; `former_entree` sets it again.
        c.type = message->getType(&statut, i) & ~1u;
        c.place = message->getOffset(&statut, i);
        c.place_null = message->getNullOffset(&statut, i);
        c.longueur = message->getLength(&statut, i);
        // The low byte is the character set; the collation sits above it.
        c.alphabet = message->getCharSet(&statut, i) & 0xFF;
        c.echelle = message->getScale(&statut, i);
        // Means text for a blob alone: a NUMERIC number has subtype 1 too, so look at `type`
        // before trusting this flag.
        c.blob_texte = message->getSubType(&statut, i) == 1;
    }
    return champs;
}

namespace {

constexpr unsigned TEXTE_MAX = 32765;    // bytes; a longer one travels as a blob
constexpr unsigned TEXTE_COURT = 2000;   // bytes, of four a character
// Limit of the reading ahead in `ouvrir`: 499 rows are kept in memory, while 500 make it start
// again and read row by row.
constexpr std::size_t AVANCE_MAX = 500;  // rows

// Closing gives up the interface when it succeeds; after a failure the reference is still held and
// is released here. Nothing may be thrown, since this runs from destructors. The status is
// borrowed and has to outlive the pointer.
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

template <typename T>
void ecrire_octets(unsigned char* place, T valeur) {
    std::memcpy(place, &valeur, sizeof valeur);
}

// The scale is zero or a negative power of ten: 12345 with scale -2 is divided by 100 and gives
// 123.45. Scale 0 stays an integer, and so keeps digits that a double would lose.
Value decimal(std::int64_t n, int echelle) {
    if (echelle == 0) return n;
    double diviseur = 1;
    for (int i = 0; i > echelle; --i) diviseur *= 10;
    return static_cast<double>(n) / diviseur;
}

/// "UPDATE … WHERE id = ?" finds one row at most and says so by itself; to count what others changed is a question of its own.
std::string dire_la_cle(const std::string& sql) {
    if (!sql.starts_with("UPDATE ") && !sql.starts_with("DELETE FROM ")) return sql;
    // The added " AND " lets one comparison match the key whether it is the last condition or
    // others follow. Without a WHERE, `find` gives npos, which `min` brings back to the size, so
    // that `substr` yields an empty text instead of throwing.
    const std::string conditions = sql.substr(std::min(sql.find(" WHERE "), sql.size())) + " AND ";
    // "DELETE FROM t WHERE id = ?" becomes "DELETE FROM t WHERE id = ? RETURNING id". Further
    // conditions joined by AND can only narrow the one row; an OR could reach others, so such a
    // statement stays as it is.
    for (const std::string cle : {"id", "connexion"})
        if (conditions.starts_with(" WHERE " + cle + " = ? AND ") && conditions.find(" OR ") == conditions.npos)
            return sql + " RETURNING " + cle;
    return sql;
}

class InstructionFirebird : public Instruction {
public:
    InstructionFirebird(Liaison& c, const std::string& sql)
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
        // A cursor alone does not prove a reading, because a write with RETURNING may have one
        // too; taken for a reading, it would get no transaction for writing.
        lit_ = a_curseur_ && script_sql::lit_seulement(sql);
        parametres_.reset(instruction_->getInputMetadata(&statut_));
        attendus_ = decrire(statut_, parametres_.get());
        // Short texts are for readings only: `ouvrir` may then open the cursor twice, and a write
        // would be done twice.
        decrire_sortie(lit_);
    }

    // The cursor is closed while its transaction still exists. Whatever `finir` has not committed
    // is undone here.
    ~InstructionFirebird() override {
        curseur_.reset();
        annuler_transaction(statut_, transaction_);
    }

    void executer(const Params& params) override {
        if (params.size() != attendus_.size()) refuser_params(params.size(), attendus_.size());
        // Stays null for readings, for SET SESSION and inside a block, whose transaction is
        // committed elsewhere. `finir` and the destructor therefore end only what was begun here.
        if (!lit_ && !regle_ && !c_.bloc) transaction_ = c_.demarrer(true);
        fb::ITransaction* transaction = transaction_ ? transaction_ : c_.pour_lire();
        donner(transaction, params);
        if (a_curseur_)
            ouvrir(transaction);
        else
            instruction_->execute(&statut_, transaction, entree_.get(), message_entree_.data(), sortie_.get(),
                                  message_sortie_.data());
        // Without a cursor, `execute` has already put the single row into the output message; this
        // flag lets `lire_une` hand it out once. `sortie_` is null when the statement has no
        // columns.
        rendue_ = !a_curseur_ && sortie_;
        // Version 5 has a cursor here, and runs nothing before it is read.
        if (std::vector<Value> cle; par_cle_) trouvee_ = lire(cle) && !cle.front().est_null();
    }

    // Pass an empty vector: a row read ahead replaces its content, but one read directly is
    // appended to it.
    bool lire(std::vector<Value>& valeurs) override {
        if (textes_courts_) {
            if (avance_.empty()) return false;
            valeurs = std::move(avance_.front());
            avance_.pop_front();
            return true;
        }
        return lire_une(valeurs);
    }

    // An INSERT with VALUES adds one row or fails. By key, the answer is 0 or 1, from the key that
    // `executer` read back: an engine without a cursor here returns a row even if nothing matched,
    // with a null key.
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

    // Opens the cursor and, if texts were asked for as part of their rows, reads ahead to learn
    // whether they all fit. Too many rows or a text cut short drop what was read and open the
    // cursor again with texts as blobs. The statement keeps that form for later runs.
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
            // Only a text that did not fit is a reason to try again; other errors go to the
            // caller.
            if (std::ranges::none_of(e.codes, [](long c) { return c == isc_string_truncation || c == isc_blob_truncation; }))
                throw;
        }
        avance_.clear();
        // Closed before the second opening: inside `curseur`, the new cursor is opened before
        // `reset` closes the old one, and a statement can have only one open.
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
        // Packs a column's kind into one number: the type, whose free lowest bit takes the text
        // flag, the character set from bit 16 and the scale from bit 24. The scale is negative, so
        // -2 adds 2 << 24. Taken before the types below are changed, it is the same whichever way
        // texts are fetched.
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
                    // The engine converts the blob while fetching, into at most 2000 bytes, or 500
                    // characters; a longer one raises the truncation error that `ouvrir` waits
                    // for.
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
        // Changed types move the fields, so places are taken from the final form. There a moment
        // looks like any other text, and its mark has to be carried over.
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
            // Starts from the form of the last run. A null matches none of the cases below and
            // leaves the field as it was.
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
                // Leaves room to grow, so that similar texts do not need a new form each time: 10
                // bytes get 64, 100 get 200, and 20000 get the limit of 32765. A shorter text
                // later keeps the larger field.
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
        // A loop of its own, because the place of a field is known only once all of them have
        // their type and length.
        for (std::size_t i = 0; i < params.size(); ++i) ecrire(transaction, attendus_[i], donnes_[i], params[i]);
    }

    void former_entree() {
        const Ref<fb::IMetadataBuilder> forme(parametres_->getBuilder(&statut_));
        for (unsigned i = 0; i < donnes_.size(); ++i) {
            // Every parameter is declared as one that may be null, so a null in a later run needs
            // no new form.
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
        // An empty text for a number, a date or the like is sent as null, since the engine could
        // not convert it. Text columns and blobs keep it as an empty text.
        const bool sans_valeur =
            v.est_null() || (v.est_texte() && v.vue().empty() && !attendu.est_texte() && attendu.type != SQL_BLOB);
        // The indicator takes two bytes; without `<short>`, the int would be written and run over
        // what follows.
        ecrire_octets<short>(message_entree_.data() + champ.place_null, sans_valeur ? -1 : 0);
        if (sans_valeur) return;
        if (champ.type == SQL_INT64) {
            ecrire_octets(place, v.entier());
        } else if (champ.type == SQL_DOUBLE) {
            ecrire_octets(place, v.reel());
        } else if (champ.type == SQL_BLOB) {
            const Octets octets = v.octets();
            ISC_QUAD id;
            // The content goes first and in the same transaction as the statement; the message
            // carries only the blob's identifier.
            ecrire_blob(transaction, &id, octets);
            ecrire_octets(place, id);
        } else {
            std::string_view texte = v.vue();
            // Declared out here because `texte` may point into it until the copy below. Searching
            // a column of 5 characters for "abcdefgh" sends "abcd" and the last character, 5 in
            // all. Writes are not cut, so the engine can refuse them.
            std::string coupe;
            // A search for more than the column holds finds nothing; the engine would fail. No text has this last character.
            if (const std::size_t n = attendu.caracteres();
                lit_ && attendu.est_texte() && texte.size() > n && nb_caracteres(texte) > n)
                texte = coupe = std::string(premiers_caracteres(texte, n - 1)) + "\uFFFF";
            // A varying text is its length in two bytes, then its bytes with no terminator.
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
                // Drops the fraction of a second: "10:20:30.1234" becomes "10:20:30". Without a
                // point, `find` gives npos and the whole text stays.
                return champ.est_moment ? texte.substr(0, texte.find('.')) : texte;
            }
            case SQL_TEXT: {
                // Padded by the engine: CASE … THEN 'A' ELSE 'BCD' gives "A  ".
                const std::string_view texte(reinterpret_cast<const char*>(place), champ.longueur);
                // For nothing but spaces, npos + 1 wraps to 0 and the text comes out empty.
                return texte.substr(0, texte.find_last_not_of(' ') + 1);
            }
            case SQL_SHORT: return decimal(lire_octets<short>(place), champ.echelle);
            case SQL_LONG: return decimal(lire_octets<int>(place), champ.echelle);
            case SQL_INT64: return decimal(lire_octets<std::int64_t>(place), champ.echelle);
            case SQL_FLOAT: return lire_octets<float>(place);
            case SQL_DOUBLE: return lire_octets<double>(place);
            case SQL_BOOLEAN: return static_cast<int>(*place);
            // A blob, of which the row holds only the identifier: its content is fetched here,
            // while the transaction of the row is still open.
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
        // A segment larger than the buffer comes in pieces, each with its size in `n`; only the
        // end of the data stops the loop.
        unsigned n = 0;
        while (blob->getSegment(&statut_, sizeof morceau, morceau, &n) != fb::IStatus::RESULT_NO_DATA) contenu.append(morceau, n);
        blob->close(&statut_);
        return contenu;
    }

    // Sends the content in pieces of at most 32768 bytes: 70000 go as 32768, 32768 and 4464. An
    // empty content makes an empty blob, which is not null.
    void ecrire_blob(fb::ITransaction* transaction, ISC_QUAD* id, const Octets& contenu) {
        fb::IBlob* blob = c_.base->createBlob(&statut_, transaction, id, 0, nullptr);
        for (std::size_t i = 0; i < contenu.size(); i += 32768)
            blob->putSegment(&statut_, static_cast<unsigned>(std::min<std::size_t>(32768, contenu.size() - i)),
                             contenu.data() + i);
        blob->close(&statut_);
    }

    Liaison& c_;
    Statut& statut_;
    // The order of these members matters: the status is bound before the statement is prepared
    // with it, and the cursor, declared later, is destroyed before its statement.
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

}  // namespace

// The SQL is prepared here, so a faulty one throws before any run. The statement keeps a reference
// to `liaison`, which has to outlive it.
std::unique_ptr<Instruction> instruction(Liaison& liaison, const std::string& sql) {
    return std::make_unique<InstructionFirebird>(liaison, sql);
}

}  // namespace firebird_api

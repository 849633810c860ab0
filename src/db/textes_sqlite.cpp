#include "db/textes_sqlite.h"

#include "base/textes.h"

#include <sqlite3.h>
#include <algorithm>
#include <memory>

namespace {

/// semblable(texte, motif[, echappement]): LIKE without case or accents in every alphabet, where the engine's own ignores
/// the case of ASCII letters alone.
class Motif {
public:
    explicit Motif(std::string_view motif, char echappement = 0) : motif_(plier(motif)), echappement_(echappement) {
        if (motif_.size() < 3 || motif_.front() != '%') return;
        std::size_t i = 1;
        for (; i < motif_.size() && motif_[i] != '%' && motif_[i] != '_'; ++i) {
            if (echappement && motif_[i] == echappement && i + 1 < motif_.size()) ++i;
            mot_ += motif_[i];
        }
        if (i != motif_.size() - 1 || motif_[i] != '%') mot_.clear();
    }
    bool convient(std::string_view texte) const {
        if (mot_.empty())
            return sqlite3_strlike(motif_.c_str(), plier(texte).c_str(), static_cast<unsigned char>(echappement_)) == 0;
        // Most texts have no accent, and need no copy.
        if (std::any_of(texte.begin(), texte.end(), [](char c) { return c & 0x80; }))
            return plier(texte).find(mot_) != std::string::npos;
        return std::search(texte.begin(), texte.end(), mot_.begin(), mot_.end(),
                           [](char c, char m) { return c == m || (c >= 'A' && c <= 'Z' && c + 32 == m); }) != texte.end();
    }

private:
    std::string motif_;
    char echappement_;
    std::string mot_;  // of "%mot%", by far the most usual
};

std::string_view texte_de(sqlite3_value* valeur) {
    const auto* texte = reinterpret_cast<const char*>(sqlite3_value_text(valeur));
    return texte ? std::string_view(texte, static_cast<std::size_t>(sqlite3_value_bytes(valeur))) : std::string_view();
}

void semblable(sqlite3_context* contexte, int nombre, sqlite3_value** arguments) {
    if (sqlite3_value_type(arguments[0]) == SQLITE_NULL || sqlite3_value_type(arguments[1]) == SQLITE_NULL) return;
    auto* motif = static_cast<Motif*>(sqlite3_get_auxdata(contexte, 1));
    std::unique_ptr<Motif> nouveau;
    if (!motif)
        motif = (nouveau = std::make_unique<Motif>(texte_de(arguments[1]), nombre > 2 ? texte_de(arguments[2])[0] : 0)).get();
    sqlite3_result_int(contexte, motif->convient(texte_de(arguments[0])));
    // Kept from row to row; the engine may free it at once.
    if (nouveau) sqlite3_set_auxdata(contexte, 1, nouveau.release(), [](void* p) { delete static_cast<Motif*>(p); });
}

/// The collation "humain": the order of a dictionary, for ORDER BY and the indexes that give it.
int comparer_humain(void*, int taille_a, const void* a, int taille_b, const void* b) {
    return comparer({static_cast<const char*>(a), static_cast<std::size_t>(taille_a)},
                    {static_cast<const char*>(b), static_cast<std::size_t>(taille_b)});
}

/// The tokenizer "trigramme" of the indexes of texts: the engine's own groups of three letters, of folded texts, and the last
/// two letters and the last one of each text. One or two letters, wherever they stand, then begin a group.
class Trigrammes {
public:
    static bool installer(sqlite3* base) {
        fts5_api* api = nullptr;
        sqlite3_stmt* stmt = nullptr;
        if (sqlite3_prepare_v2(base, "SELECT fts5(?)", -1, &stmt, nullptr)) return false;
        sqlite3_bind_pointer(stmt, 1, static_cast<void*>(&api), "fts5_api_ptr", nullptr);
        sqlite3_step(stmt);
        sqlite3_finalize(stmt);
        fts5_tokenizer nous{creer, [](Fts5Tokenizer* t) { delete reinterpret_cast<Trigrammes*>(t); }, decouper};
        return api && api->xCreateTokenizer(api, "trigramme", api, &nous, nullptr) == SQLITE_OK;
    }
    ~Trigrammes() {
        if (interne_) moteur_.xDelete(interne_);
    }

private:
    static int creer(void* api, const char** options, int nombre, Fts5Tokenizer** cree) {
        auto nouveau = std::make_unique<Trigrammes>();
        void* contexte = nullptr;
        auto* fts5 = static_cast<fts5_api*>(api);
        int code = fts5->xFindTokenizer(fts5, "trigram", &contexte, &nouveau->moteur_);
        if (!code) code = nouveau->moteur_.xCreate(contexte, options, nombre, &nouveau->interne_);
        if (!code) *cree = reinterpret_cast<Fts5Tokenizer*>(nouveau.release());
        return code;
    }
    static int decouper(Fts5Tokenizer* moi, void* contexte, int usage, const char* texte, int taille,
                        int (*rendre)(void*, int, const char*, int, int, int)) {
        const auto& nous = *reinterpret_cast<Trigrammes*>(moi);
        const std::string plie = plier({texte, static_cast<std::size_t>(taille)});
        const int fin = static_cast<int>(plie.size());
        const bool courte = nb_caracteres(plie) < 3, question = usage & FTS5_TOKENIZE_QUERY;
        int code = courte ? SQLITE_OK : nous.moteur_.xTokenize(nous.interne_, contexte, usage, plie.data(), fin, rendre);
        int debut = fin;
        for (int lettres = 1; lettres < 3 && debut > 0 && !code; ++lettres) {
            do --debut;
            while (debut > 0 && (plie[static_cast<std::size_t>(debut)] & 0xC0) == 0x80);
            // A short word that is looked for is one group.
            if (!question || (courte && debut == 0)) code = rendre(contexte, 0, plie.data() + debut, fin - debut, debut, fin);
        }
        return code;
    }

    fts5_tokenizer moteur_{};
    Fts5Tokenizer* interne_ = nullptr;
};

}  // namespace

bool textes_sqlite::installer(sqlite3* base) {
    for (const int arguments : {2, 3})
        if (sqlite3_create_function(base, "semblable", arguments, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, semblable, nullptr,
                                    nullptr))
            return false;
    return sqlite3_create_collation(base, "humain", SQLITE_UTF8, nullptr, comparer_humain) == SQLITE_OK &&
           Trigrammes::installer(base);
}

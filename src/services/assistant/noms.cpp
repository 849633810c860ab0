#include "services/assistant/noms.h"

#include "base/textes.h"
#include "modules/articles_model.h"
#include "services/droits/rbac.h"

using francais::Mots;

namespace assistant {
namespace {

struct Source {
    Entite::Type type;
    const char* table;
    const char* noms;  // two columns
};
constexpr Source SOURCES[] = {
    {Entite::CLIENT, "clients", "raison_sociale, nom_court"},
    {Entite::FOURNISSEUR, "fournisseurs", "raison_sociale, nom_court"},
    {Entite::ARTICLE, "articles", "designation, NULL AS autre"},
    {Entite::FAMILLE, "familles_articles", "libelle, NULL AS autre"},
    {Entite::DEPOT, "depots", "libelle, NULL AS autre"},
};

Entite lire(const Row& r, Entite::Type type) {
    std::string nom = r.valeur(2).texte();
    if (nom.empty()) nom = r.valeur(3).texte();
    const std::string code = r.texte("code");
    return {type, r.entier("id"), code, nom.empty() ? code : nom};
}

/// " boutique soleil ": a word stands in it between blanks.
std::string en_mots(std::string_view nom) {
    std::string texte = " ";
    for (std::string& mot : francais::mots(nom)) texte.append(francais::singulier(std::move(mot))).append(" ");
    return texte;
}
std::string entoure(const std::string& mot) {
    return " " + francais::singulier(mot) + " ";
}

}  // namespace

Noms::Noms(DatabaseWorker& db) {
    for (const Source& source : SOURCES) {
        if (!rbac().can(std::string_view(source.table), "LIST")) continue;
        std::string condition = "1 = 1";
        if (source.type == Entite::ARTICLE) condition = articles_model::hors_abonnement();
        if (source.type == Entite::FAMILLE) condition = articles_model::familles_hors_abonnement();
        const auto permis = source.type == Entite::DEPOT ? depots_autorises(db) : std::nullopt;
        db.parcourir(
            "SELECT id, code, " + std::string(source.noms) + " FROM " + source.table + " WHERE " + condition + " ORDER BY code",
            {}, [&](const Row& r) {
                if (permis && !permis->contains(r.texte("code"))) return true;
                fiches_.push_back(lire(r, source.type));
                noms_.push_back({fiches_.size() - 1, en_mots(r.texte("code")), true});
                for (const std::size_t colonne : {2, 3})
                    if (!r.valeur(colonne).est_vide())
                        noms_.push_back({fiches_.size() - 1, en_mots(r.valeur(colonne).texte()), false});
                return true;
            });
    }
}

std::optional<Noms::Mention> Noms::autour(const Mots& mots, std::size_t i) const {
    std::vector<const Nom*> possibles;
    const std::string premier = entoure(mots[i]);
    for (const Nom& nom : noms_)
        if (nom.mots.find(premier) != std::string::npos) possibles.push_back(&nom);

    Mention mention{i, i + 1, Mention::PARTIE};
    // A neighbour belongs to the name when a name has both, whatever small words stand between.
    const auto etendre = [&](std::size_t j) {
        std::vector<const Nom*> restants;
        const std::string mot = entoure(mots[j]);
        std::ranges::copy_if(possibles, std::back_inserter(restants),
                             [&](const Nom* n) { return n->mots.find(mot) != std::string::npos; });
        if (restants.empty()) return false;
        possibles = std::move(restants);
        return true;
    };
    if (!possibles.empty()) {
        for (std::size_t j = mention.fin; j < mots.size(); ++j) {
            if (francais::est_vide(mots[j])) continue;
            if (!etendre(j)) break;
            mention.fin = j + 1;
        }
        for (std::size_t j = mention.debut; j-- > 0;) {
            if (francais::est_vide(mots[j])) continue;
            if (!etendre(j)) break;
            mention.debut = j;
        }
    }

    std::string entier = " ";
    for (std::size_t j = mention.debut; j < mention.fin; ++j) entier += francais::singulier(mots[j]) + " ";
    std::map<std::size_t, Mention::Accord> accords;  // by record
    for (const Nom* nom : possibles) {
        if (nom->code && nom->mots != entier) continue;
        const auto accord = nom->code ? Mention::CODE : nom->mots == entier ? Mention::ENTIER : Mention::PARTIE;
        const auto [place, nouveau] = accords.emplace(nom->fiche, accord);
        if (!nouveau) place->second = std::min(place->second, accord);
    }
    if (accords.empty()) return {};

    std::map<Entite::Type, Mention::Accord> meilleurs;
    for (const auto& [f, accord] : accords) {
        const auto [place, nouveau] = meilleurs.emplace(fiches_[f].type, accord);
        if (!nouveau) place->second = std::min(place->second, accord);
        mention.accord = std::min(mention.accord, accord);
    }
    for (const auto& [f, accord] : accords)
        if (accord == meilleurs.at(fiches_[f].type)) mention.candidats.push_back(fiches_[f]);
    return mention;
}

std::optional<Noms::Mention> Noms::proche(const Mots& mots, std::size_t i) const {
    constexpr std::size_t MOTS_MAX = 4, LETTRES_MIN = 5;
    constexpr double SEUIL = 0.82;
    const auto ressemble = [](std::string_view nom, std::string_view cherche) {
        const auto petit = static_cast<double>(std::min(nom.size(), cherche.size())),
                   somme = static_cast<double>(nom.size() + cherche.size());
        return 2 * petit >= SEUIL * somme && francais::similarite(cherche, nom) >= SEUIL;
    };
    // A whole name of several words, or any word of one.
    for (std::size_t fin = std::min(mots.size(), i + MOTS_MAX); fin > i; --fin) {
        const std::string cherche = en_mots(
            joindre(Mots(mots.begin() + static_cast<std::ptrdiff_t>(i), mots.begin() + static_cast<std::ptrdiff_t>(fin)), " "));
        if (cherche.size() < LETTRES_MIN + 2) continue;
        Mention mention{i, fin, Mention::PROCHE};
        for (const Nom& nom : noms_) {
            bool trouve = !nom.code && ressemble(nom.mots, cherche);
            for (std::size_t debut = 0; fin == i + 1 && !nom.code && !trouve && debut + 1 < nom.mots.size();) {
                const std::size_t apres = nom.mots.find(' ', debut + 1);
                trouve = ressemble(std::string_view(nom.mots).substr(debut, apres + 1 - debut), cherche);
                debut = apres;
            }
            if (trouve && std::ranges::find(mention.candidats, fiches_[nom.fiche]) == mention.candidats.end())
                mention.candidats.push_back(fiches_[nom.fiche]);
        }
        if (!mention.candidats.empty()) return mention;
    }
    return {};
}

std::optional<Entite> entite(DatabaseWorker& db, Entite::Type type, std::string_view code) {
    const Source& source = *std::ranges::find(SOURCES, type, &Source::type);
    if (!rbac().can(std::string_view(source.table), "LIST")) return {};
    const auto r =
        db.fetch_one("SELECT id, code, " + std::string(source.noms) + " FROM " + source.table + " WHERE code = ?", {code});
    return r ? std::optional(lire(*r, type)) : std::nullopt;
}

}  // namespace assistant

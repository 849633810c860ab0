#include "services/assistant/catalogue.h"

#include "base/fichiers.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "services/assistant/lexique.h"
#include "services/assistant/question.h"

#include <mutex>
#include <numeric>
#include <stdexcept>

namespace assistant {
namespace {

using Concepts = std::set<std::string>;

bool contient(const Concepts& tous, const Concepts& quelques) {
    return std::ranges::includes(tous, quelques);
}

/// "solde de @client" is SOLDE and @CLIENT.
Concepts lire_exemple(const std::string& texte) {
    Concepts concepts;
    std::vector<std::string> mots = decouper(texte, " ");
    for (const auto& terme : Lexique::actuel().lire(mots)) {
        if (terme.concept_ == Lexique::NEUTRE) continue;
        if (terme.concept_.empty() && !terme.mots[0].starts_with('@'))
            throw std::runtime_error("Mot inconnu du lexique : " + texte);
        concepts.insert(terme.concept_.empty() ? majuscules(terme.mots[0]) : terme.concept_);
    }
    return concepts;
}

using indicateurs::Tri;
constexpr std::pair<const char*, Tri> MESURES[] = {
    {"TRI_QUANTITE", Tri::QTE}, {"TRI_MARGE", Tri::MARGE}, {"TRI_CA", Tri::CA}, {"EN_ARGENT", Tri::CA},
    {"QUANTITE", Tri::QTE},     {"MARGE", Tri::MARGE},     {"CA", Tri::CA},     {"VENTE", Tri::CA}};

/// What is said of the answer rather than of its subject: taken out of the concepts.
void lire_facons(const Intention& intention, const Lu& lu, Concepts& concepts, Demande& demande) {
    const auto avec = std::ranges::find(lu.termes, "AVEC");
    for (const auto& [colonne, nom] : intention.colonnes)
        if (std::find(avec, lu.termes.end(), nom) != lu.termes.end()) {
            demande.colonnes.push_back(colonne);
            if (std::find(lu.termes.begin(), avec, nom) == avec) concepts.erase(nom);
        }
    demande.cumul = intention.cumul || (concepts.contains("TOTAL") && intention.prend("cumul"));
    for (const char* facon : {"AVEC", "TOTAL", "DETAIL"}) concepts.erase(facon);
    for (const char* question : {"COMBIEN", "QUOI"})
        if (!intention.exclus.contains(question) &&
            std::ranges::none_of(intention.exemples, [&](const Concepts& e) { return e.contains(question); }))
            concepts.erase(question);
    if (intention.prend("en_stock")) demande.en_stock = concepts.contains("STOCK");
    if (intention.prend("mesure")) demande.mesure = mesure_dite(lu).value_or(Tri::CA);
}

/// False when it says of when, or of how many, what this subject can't tell.
bool lire_bornes(const Intention& intention, const Lu& lu, const Date& jour, Demande& demande) {
    if (lu.n) {
        if (!intention.prend("n") || *lu.n < intention.parametres["n"].value("min", 1) ||
            *lu.n > intention.parametres["n"].value("max", 1000))
            return false;
        demande.n = lu.n;
    } else if (intention.prend("n") && intention.parametres["n"].value("obligatoire", false)) {
        return false;
    }
    const auto& jours = intention.complete ? lu.echeances : lu.passe;
    const auto dit = [&](const char* parametre, const char* quoi) {
        return intention.prend(parametre) && intention.parametres[parametre].value(quoi, false);
    };
    if (!jours) return !dit("debut", "obligatoire") && !dit("depuis_jours", "age");
    if (dit("depuis_jours", "age") && lu.age == periodes::Lue::NON) return false;
    if (lu.age == periodes::Lue::SEULEMENT && !intention.prend("depuis_jours")) return false;
    if (lu.age != periodes::Lue::NON && dit("debut", "du")) return false;  // unpaid for so long, whenever it was made
    if (intention.prend("debut")) {
        if (dit("debut", "revolu") && jours->fin >= jour) return false;  // what is so today is told by another
        const bool pas_commencee = jours->debut > jour || (jours->debut == jour && jours->fin > jour);
        const bool jusqu_ici = jours->fin == jour && jours->debut < jour;
        if (intention.complete ? jusqu_ici : pas_commencee) return false;
        demande.periode = {jours->debut.texte(), jours->fin.texte()};
        return true;
    }
    if (intention.prend("depuis_jours")) {
        demande.depuis_jours = jour - jours->debut + 1;
        return jours->fin == jour && jours->debut < jour;
    }
    if (intention.prend("horizon_jours")) {
        demande.horizon_jours = jours->fin - jour;
        return jours->debut == jour || (jours->debut < jour && jours->fin > jour);
    }
    return !intention.sans_jour && *jours == periodes::Jours{jour, jour} &&
           lu.passe == lu.echeances;  // it tells how things stand today
}

}  // namespace

std::optional<Tri> mesure_dite(const Lu& lu) {
    const auto avec = std::ranges::find(lu.termes, "AVEC");  // what follows is a column
    const auto dit = [&](std::string_view nom) { return std::find(lu.termes.begin(), avec, nom) != avec; };
    const bool gain = dit("RESULTAT");  // what an article earns, « quand je le vends »
    for (const auto& [nom, mesure] : MESURES)
        if (dit(nom) && !(gain && (nom == std::string_view("VENTE") || nom == std::string_view("CA")))) return mesure;
    return gain ? std::optional(Tri::MARGE) : std::nullopt;
}

Catalogue::Catalogue(const nlohmann::json& fichier)
    : seuil_(fichier.value("seuil", 0.0)),
      marge_semantique_(fichier.value("marge_semantique", 0.0)) {
    if (fichier.value("version", 0) != 1 || fichier.value("langue", "") != "fr")
        throw std::runtime_error("Version ou langue du catalogue non prise en charge");
    for (const auto& objet : fichier.at("intentions")) {
        Intention i{.id = objet.at("id"), .parametres = objet.at("parametres")};
        if (intention(i.id)) throw std::runtime_error("Identifiants d'intentions dupliqués");
        i.outil = objet.value("outil", i.id);
        i.champ = objet.value("champ", "");
        i.complete = objet.value("periode", "") == "complete";
        i.cumul = objet.value("cumul", false);
        i.sans_jour = objet.value("sans_jour", false);
        i.sans_verbe = objet.value("sans_verbe", false);
        if (objet.contains("qui")) i.qui = objet["qui"] == "seulement" ? Intention::SEULEMENT : Intention::OUI;
        i.facultatifs = objet.value("facultatifs", Concepts());
        i.exclus = objet.value("exclut", Concepts());
        i.apres = objet.value("apres", Concepts());
        for (const auto& exemple : objet.at("exemples")) {
            i.exemples.push_back(lire_exemple(exemple));
            if (const std::string texte = exemple; texte.find('@') == std::string::npos) i.questions.push_back(texte);
        }
        if (objet.contains("sujet")) i.sujet = lire_exemple(objet["sujet"]);
        if (i.prend("mesure"))
            for (const auto& [nom, mesure] : MESURES)
                if (!i.exclus.contains(nom)) i.facultatifs.insert(nom);
        const auto colonnes = objet.value("colonnes", nlohmann::json::object());
        for (const auto& [colonne, concept_] : colonnes.items()) i.colonnes.emplace_back(colonne, concept_.get<std::string>());
        intentions_.push_back(std::move(i));
    }
}

const Catalogue& Catalogue::actuel() {
    static const Catalogue catalogue(
        nlohmann::json::parse(fichiers::lire(resource_path("assistant/intentions.json")).value_or("")));
    return catalogue;
}

const Intention* Catalogue::intention(std::string_view id) const {
    const auto trouvee = std::ranges::find(intentions_, id, &Intention::id);
    return trouvee == intentions_.end() ? nullptr : &*trouvee;
}

/// An example that names as many, of the same kinds.
static const Concepts* exemple_avec(const Intention& intention, const Demande& demande) {
    Concepts noms;
    for (const Entite& e : demande.noms) noms.insert(TYPES[e.type].marque);
    const auto trouve = std::ranges::find_if(intention.exemples, [&](const Concepts& exemple) {
        return std::ranges::count_if(exemple, [](const std::string& c) { return c.starts_with('@'); }) == std::ssize(noms) &&
               contient(exemple, noms);
    });
    return trouve == intention.exemples.end() ? nullptr : &*trouve;
}

const Intention* Catalogue::de(const Demande& demande) const {
    // A tool may have a subject for all, and one for whoever is named.
    const Intention* une = nullptr;
    for (const Intention& i : intentions_) {
        if (i.outil != demande.intention || i.champ != demande.champ) continue;
        if (!une) une = &i;
        if (exemple_avec(i, demande)) return &i;
    }
    return une;
}

Concepts Catalogue::sujet(const Demande& demande) const {
    const Intention* intention = de(demande);
    if (!intention || !intention->sujet.empty()) return intention ? intention->sujet : Concepts();
    const Concepts* exemple = exemple_avec(*intention, demande);
    Concepts dits = exemple ? *exemple : intention->exemples.at(0);
    std::erase_if(dits, [](const std::string& c) { return c.starts_with('@'); });
    return dits;
}

std::vector<Candidat> Catalogue::repondent(const Lu& lu, const Date& jour) const {
    std::vector<Candidat> candidats;
    for (const Intention& intention : intentions_) {
        if (lu.qui ? intention.qui == Intention::NON : intention.qui == Intention::SEULEMENT) continue;
        if (intention.sans_verbe && !lu.sans_verbe) continue;
        Candidat candidat{&intention,
                          {.intention = intention.outil, .champ = intention.champ, .noms = lu.noms, .numero = lu.numero}};
        Concepts concepts = lu.sujet();
        lire_facons(intention, lu, concepts, candidat.demande);
        if (!lire_bornes(intention, lu, jour, candidat.demande)) continue;
        if (!candidat.demande.periode && concepts.contains("PAR_MOIS") && intention.prend("debut") && !intention.complete)
            candidat.demande.periode = {Date{jour.annee, jour.mois}.plus_mois(-11).texte(), jour.texte()};  // more than this one
        Concepts aussi = concepts;  // « combien de clients dépassent … » is about the clients that do
        for (const auto& [nombre, genre] : {std::pair{"NB_CLIENTS", "CLIENT"}, {"NB_ARTICLES", "ARTICLE"}})
            if (concepts.contains(nombre) && intention.facultatifs.contains(nombre)) aussi.insert(genre);
        for (const Concepts& exemple : intention.exemples) {
            const auto accord = static_cast<std::size_t>(
                std::ranges::count_if(exemple, [&](const std::string& c) { return concepts.contains(c); }));
            if (accord <= candidat.accord || !contient(aussi, exemple) || !contient(exemple, lu.corriges) ||
                !contient(exemple, lu.joints))
                continue;
            const bool tout = std::ranges::all_of(
                concepts, [&](const std::string& c) { return exemple.contains(c) || intention.facultatifs.contains(c); });
            if (tout) candidat.accord = accord;
        }
        if (!candidat.accord) continue;
        candidat.confiance =
            arrondi(2.0 * static_cast<double>(candidat.accord) / static_cast<double>(candidat.accord + concepts.size()), 4);
        candidats.push_back(std::move(candidat));
    }
    std::ranges::stable_sort(candidats, std::greater(), &Candidat::accord);
    std::erase_if(candidats, [&](const Candidat& c) { return c.accord < candidats[0].accord; });
    return candidats;
}

std::vector<double> Catalogue::par_le_sens(const std::shared_ptr<const Encodeur>& encodeur, const std::string& question) const {
    static std::mutex verrou;
    static std::shared_ptr<const Encodeur> auteur;
    static std::vector<std::vector<std::vector<float>>> exemples;  // of each subject, read once
    const std::lock_guard tenu(verrou);
    if (auteur != encodeur) {
        exemples.clear();
        for (const Intention& intention : intentions_) exemples.push_back(encodeur->vecteurs(intention.questions));
        auteur = encodeur;
    }
    const auto sens = encodeur->vecteurs({question}).at(0);
    std::vector<double> notes;
    for (const auto& siens : exemples) {
        double meilleure = -1;
        for (const auto& exemple : siens)
            meilleure = std::max(meilleure, std::inner_product(sens.begin(), sens.end(), exemple.begin(), 0.0));
        notes.push_back(meilleure);
    }
    return notes;
}

std::vector<Candidat> Catalogue::proches(const Lu& lu, const Date& jour, const std::string& question) const {
    const auto encodeur = Encodeur::actuel();
    const auto sens = encodeur ? par_le_sens(encodeur, question) : std::vector<double>();
    Concepts concepts = lu.sujet();
    concepts.erase("COMBIEN");  // all figures answer it
    std::vector<Candidat> candidats;
    for (std::size_t i = 0; i < intentions_.size(); ++i) {
        const Intention& intention = intentions_[i];
        Candidat candidat{&intention, {.intention = intention.outil, .champ = intention.champ}};
        if (intention.questions.empty() || !lire_bornes(intention, lu, jour, candidat.demande)) continue;
        if (encodeur) candidat.confiance = arrondi(sens[i], 4);
        for (const Concepts& exemple : intention.exemples) {
            if (encodeur || std::ranges::any_of(exemple, [](const std::string& c) { return c.starts_with('@'); })) continue;
            Concepts communs;
            std::ranges::set_intersection(concepts, exemple, std::inserter(communs, communs.end()));
            const double part = 2.0 * static_cast<double>(communs.size()) / static_cast<double>(concepts.size() + exemple.size());
            candidat.confiance = std::max(candidat.confiance, arrondi(part, 4));
        }
        if (candidat.confiance >= seuil_) candidats.push_back(std::move(candidat));
    }
    std::ranges::stable_sort(candidats, std::greater(), &Candidat::confiance);
    if (encodeur)
        std::erase_if(candidats, [&](const Candidat& c) { return c.confiance < candidats[0].confiance - marge_semantique_; });
    return candidats;
}

}  // namespace assistant

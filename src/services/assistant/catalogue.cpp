/*
 * Matches what was read in a question against subjects taken from a JSON file, each described by
 * sets of concepts. First the words that only say how to answer (columns, total, measure) leave
 * the concepts, and the number and period are checked against what the subject takes; the rest is
 * compared with the examples. A follow-up is tried as a change of the request before it, or as an
 * addition to it. What fits nothing is ranked by nearness, through shared concepts or the vectors
 * of an encoder. Candidates point into the catalogue, whose subjects don't change once it is
 * built.
 */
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

// Both sets are sorted, as includes() needs. An empty `quelques` is contained in any set, so a
// question with nothing misspelt or joined passes those tests in repondent().
bool contient(const Concepts& tous, const Concepts& quelques) {
    return std::ranges::includes(tous, quelques);
}

/// "solde de @client" is SOLDE and @CLIENT.
Concepts lire_exemple(const std::string& texte) {
    Concepts concepts;
    std::vector<std::string> mots = decouper(texte, " ");
    for (const auto& terme : Lexique::actuel().lire(mots)) {
        if (terme.concept_ == Lexique::NEUTRE) continue;
        // An example may hold only words that the lexicon gives a concept, or marks such as
        // @client. Anything else throws, so a misspelt example stops the loading instead of
        // matching no question.
        const bool inconnu = terme.concept_ == "AUTRE" || terme.concept_ == "RESTRICTION" || terme.concept_ == "TEMPS";
        if (inconnu || (terme.concept_.empty() && !terme.mots[0].starts_with('@')))
            throw std::runtime_error("Mot inconnu du lexique : " + texte);
        concepts.insert(terme.concept_.empty() ? majuscules(terme.mots[0]) : terme.concept_);
    }
    return concepts;
}

using indicateurs::Tri;
// The first of these that was said wins, so the order counts: a question with both TRI_MARGE and
// VENTE ranks by margin.
constexpr std::pair<const char*, Tri> MESURES[] = {
    {"TRI_QUANTITE", Tri::QTE}, {"TRI_MARGE", Tri::MARGE}, {"TRI_CA", Tri::CA}, {"EN_ARGENT", Tri::CA},
    {"QUANTITE", Tri::QTE},     {"MARGE", Tri::MARGE},     {"CA", Tri::CA},     {"VENTE", Tri::CA}};

/// What is said of the answer rather than of its subject: taken out of the concepts.
void lire_facons(const Intention& intention, const Lu& lu, Concepts& concepts, Demande& demande) {
    // Without AVEC this is the end of the terms, and no column is found below.
    const auto avec = std::ranges::find(lu.termes, "AVEC");
    for (const auto& [colonne, nom] : intention.colonnes)
        if (std::find(avec, lu.termes.end(), nom) != lu.termes.end()) {
            demande.colonnes.push_back(colonne);
            // Said only after AVEC, it is no part of the subject and must not be held against it.
            // In CA, CLIENT, AVEC, CA the first CA keeps it among the concepts.
            if (std::find(lu.termes.begin(), avec, nom) == avec) concepts.erase(nom);
        }
    // « Le total par famille » is that of each.
    const bool de_chacun = std::ranges::any_of(std::array{"FAMILLE", "CATEGORIE", "CLIENT", "ARTICLE"},
                                               [&](const char* c) { return lu.corriges.contains(c); });
    demande.cumul = intention.cumul || (concepts.contains("TOTAL") && intention.prend("cumul") && !de_chacun);
    // A way of asking that the subject excludes stays among the concepts, where it fails the match
    // in repondent() unless an example or the optional concepts hold it.
    for (const char* facon : {"AVEC", "TOTAL", "DETAIL"})
        if (!intention.exclus.contains(facon)) concepts.erase(facon);
    for (const char* question : {"COMBIEN", "QUOI"})
        if (!intention.exclus.contains(question) &&
            std::ranges::none_of(intention.exemples, [&](const Concepts& e) { return e.contains(question); }))
            concepts.erase(question);
    if (intention.prend("en_stock")) demande.en_stock = concepts.contains("STOCK");
    if (intention.prend("mesure")) demande.mesure = mesure_dite(lu).value_or(Tri::CA);
}

/// False when it says of how many what this subject can't tell.
bool lire_nombre(const Intention& intention, const Lu& lu, Demande& demande) {
    // The catalogue sets the bounds, 1 to 1000 where it gives none: 0 is refused, not brought up
    // to 1. prend() has to come first, since [] on a const json needs the key to be there.
    if (lu.n) {
        if (!intention.prend("n") || *lu.n < intention.parametres["n"].value("min", 1) ||
            *lu.n > intention.parametres["n"].value("max", 1000))
            return false;
        demande.n = lu.n;
    } else if (intention.prend("n") && intention.parametres["n"].value("obligatoire", false)) {
        return false;
    }
    return true;
}

/// The same, of when.
bool lire_periode(const Intention& intention, const Lu& lu, const Date& jour, Demande& demande) {
    const auto& jours = intention.complete ? lu.echeances : lu.passe;
    const auto dit = [&](const char* parametre, const char* quoi) {
        return intention.prend(parametre) && intention.parametres[parametre].value(quoi, false);
    };
    if (!jours) return !dit("debut", "obligatoire") && !dit("depuis_jours", "age");
    // « TVA à payer pour le 20 février » names a deadline: what is declared then is the month before.
    if (dit("debut", "declare")) {
        // A deadline comes in two forms: from today to a later day, or from the start of the year
        // to a day that doesn't end a month.
        const bool a_venir = lu.echeances && lu.echeances->debut == jour && lu.echeances->fin > jour,
                   passee = jours->debut == Date{jours->fin.annee} && jours->fin < jour && jours->fin != jours->fin.fin_de_mois();
        if (a_venir || passee) {
            // With 20 February as the deadline, `mois` is 1 February and the period becomes 1 to
            // 31 January.
            const Date limite = a_venir ? lu.echeances->fin : jours->fin, mois{limite.annee, limite.mois};
            demande.periode = {mois.plus_mois(-1).texte(), mois.plus_jours(-1).texte()};
            return true;
        }
    }
    if (dit("depuis_jours", "age") && lu.age == periodes::Lue::NON) return false;
    if (lu.age == periodes::Lue::SEULEMENT && !intention.prend("depuis_jours")) return false;
    if (lu.age != periodes::Lue::NON && dit("debut", "du")) return false;  // unpaid for so long, whenever it was made
    // « Non payés au 31 décembre », which is over: who only knows what is so today doesn't tell it.
    static const std::set<std::string> ETATS = {"NON_PAYE",  "ECHU",          "RESTE_A_PAYER", "PARTIEL",
                                                "BROUILLON", "A_TRANSFORMER", "PAYE",          "FACTURE_PAYEE"};
    if (jours->debut == periodes::TOUJOURS && jours->fin < jour &&
        std::ranges::any_of(lu.termes, [](const std::string& terme) { return ETATS.contains(terme); }))
        return false;
    if (intention.prend("debut")) {
        if (dit("debut", "revolu") && jours->fin >= jour) return false;  // what is so today is told by another
        // Taking 10 March as today: 10 to 20 March hasn't begun for a subject that looks back, and
        // 1 to 10 March is over for one that looks ahead. A period that began earlier and still
        // goes on is refused by neither test.
        const bool pas_commencee = jours->debut > jour || (jours->debut == jour && jours->fin > jour);
        const bool jusqu_ici = jours->fin == jour && jours->debut < jour;
        if (intention.complete ? jusqu_ici : pas_commencee) return false;
        demande.periode = {jours->debut.texte(), jours->fin.texte()};
        return true;
    }
    if (intention.prend("depuis_jours")) {
        // Both ends count: 1 to 10 March, asked on the 10th, is 10 days. The field is filled
        // before the test, so a caller must drop the request when this returns false.
        demande.depuis_jours = jour - jours->debut + 1;
        return jours->fin == jour && jours->debut < jour;
    }
    if (intention.prend("horizon_jours")) {
        demande.horizon_jours = jours->fin - jour;
        return jours->debut == jour || (jours->debut < jour && jours->fin > jour);
    }
    // A subject that takes no period still accepts « aujourd'hui », if both readings agree on just
    // that day and `sans_jour` doesn't forbid it.
    return !intention.sans_jour && *jours == periodes::Jours{jour, jour} &&
           lu.passe == lu.echeances;  // it tells how things stand today
}

}  // namespace

std::optional<Tri> mesure_dite(const Lu& lu) {
    const auto avec = std::ranges::find(lu.termes, "AVEC");  // what follows is a column
    const auto dit = [&](std::string_view nom) { return std::find(lu.termes.begin(), avec, nom) != avec; };
    const bool gain = dit("RESULTAT");  // what an article earns, « quand je le vends »
    // Where gain is asked for, VENTE and CA are passed over: RESULTAT with VENTE gives the margin,
    // RESULTAT with QUANTITE the quantity.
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
        // Looks among the subjects already kept. Ids must be unique, since a follow-up finds its
        // subject again by `Demande::sujet`.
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
            // Only examples without a name go to the encoder, and a subject that has none of them
            // isn't proposed by proches().
            if (const std::string texte = exemple; texte.find('@') == std::string::npos) i.questions.push_back(texte);
        }
        if (objet.contains("sujet")) i.sujet = lire_exemple(objet["sujet"]);
        for (const auto& autre : objet.value("autrement", nlohmann::json::array())) i.autrement.push_back(lire_exemple(autre));
        // Has to follow the reading of `exclus`. A measure that is said, and not excluded, then
        // doesn't make the question say too much for a subject that ranks.
        if (i.prend("mesure"))
            for (const auto& [nom, mesure] : MESURES)
                if (!i.exclus.contains(nom)) i.facultatifs.insert(nom);
        // items() only refers to the json it runs over, so that json needs a name that outlives
        // the loop.
        const auto colonnes = objet.value("colonnes", nlohmann::json::object());
        for (const auto& [colonne, concept_] : colonnes.items()) i.colonnes.emplace_back(colonne, concept_.get<std::string>());
        intentions_.push_back(std::move(i));
    }
}

const Catalogue& Catalogue::actuel() {
    // Built at the first call, by one thread while others wait. If the constructor throws, the
    // static stays unset and the next call tries again.
    static const Catalogue catalogue(
        nlohmann::json::parse(fichiers::lire(resource_path("assistant/intentions.json")).value_or("")));
    return catalogue;
}

const Intention* Catalogue::intention(std::string_view id) const {
    const auto trouvee = std::ranges::find(intentions_, id, &Intention::id);
    return trouvee == intentions_.end() ? nullptr : &*trouvee;
}

bool Catalogue::se_dit_de(const Lu& lu, Entite::Type type) const {
    Concepts dits = lu.sujet();
    std::erase_if(dits, [](const std::string& c) { return c.starts_with('@') || Lexique::actuel().joue(c, "precise"); });
    return !dits.empty() && std::ranges::any_of(intentions_, [&](const Intention& intention) {
        return std::ranges::any_of(intention.exemples, [&](Concepts exemple) {
            const auto en_plus = [&](const std::string& c) {
                return !dits.contains(c) && !c.starts_with('@') && !Lexique::actuel().joue(c, "precise");
            };
            // The example has to say the same as the question, names and precise words apart. Then
            // the kind must be found in it, as a name or as a concept, or among what the subject
            // lets one add.
            if (!contient(exemple, dits) || std::ranges::any_of(exemple, en_plus)) return false;
            exemple.insert(intention.facultatifs.begin(), intention.facultatifs.end());
            return exemple.contains(TYPES[type].marque) || exemple.contains(TYPES[type].concept_);
        });
    });
}

std::vector<Candidat> Catalogue::ajouter(const Demande& avant, const Lu& lu, const Date& jour) const {
    const Intention* sien = intention(avant.sujet);
    if (!sien) return {};
    const auto avec = [&](Concepts sujet) {
        // What is named now stands for its kind: with the name of a client, CLIENT leaves the old
        // subject, since @CLIENT is in the new terms.
        for (const Entite& nom : lu.noms) sujet.erase(TYPES[nom.type].concept_);
        for (const auto& [un, autre] : {std::pair{"PLUS_DE", "MOINS_DE"},
                                        {"MEILLEUR", "MOINS_BON"},
                                        {"ECHU", "A_VENIR"},
                                        {"PAYE", "NON_PAYE"},
                                        {"HT", "TTC"}}) {
            if (std::ranges::count(lu.termes, un)) sujet.erase(autre);
            if (std::ranges::count(lu.termes, autre)) sujet.erase(un);
        }
        if (std::ranges::count(lu.termes, "COMBIEN"))
            for (const char* quoi : {"QUOI", "ARTICLE"}) sujet.erase(quoi);
        if (std::ranges::count(lu.termes, "FACTURE")) sujet.erase("MEILLEUR");  // the best were clients
        Lu entier = lu;
        // The old concepts go in front: behind an AVEC of the new question, lire_facons() would
        // take them for columns.
        entier.termes.insert(entier.termes.begin(), sujet.begin(), sujet.end());
        return repondent(entier, jour);
    };
    // Three tries, from the nearest to what was asked: what was said before, the other examples of
    // the subject, then `autrement`. The first that gives candidates ends the search.
    if (auto suivants = avec(sien->sujet.empty() ? avant.dits : sien->sujet); !suivants.empty()) return suivants;
    for (Concepts sujet : sien->exemples) {  // said otherwise, it is still told by the same tool
        std::erase_if(sujet, [](const std::string& c) { return c.starts_with('@'); });
        // An example with a measure nobody spoke of would change the question, and one made of
        // precise words or of a name alone would carry no subject over.
        const auto mesure = [&](const std::string& c) { return !avant.dits.contains(c) && Lexique::actuel().joue(c, "mesure"); };
        if (std::ranges::all_of(sujet, [](const std::string& c) { return Lexique::actuel().joue(c, "precise"); }) ||
            std::ranges::any_of(sujet, mesure))
            continue;
        auto suivants = avec(sujet);
        std::erase_if(suivants, [&](const Candidat& c) { return c.intention->outil != sien->outil; });
        if (!suivants.empty()) return suivants;
    }
    for (const Concepts& sujet : sien->autrement)
        if (auto suivants = avec(sujet); !suivants.empty()) return suivants;
    return {};
}

std::optional<Candidat> Catalogue::changer(const Demande& avant, const Lu& lu, const Date& jour) const {
    const Intention* sien = intention(avant.sujet);
    const bool dit_rien = lu.termes.empty() && !lu.passe && !lu.n && !lu.qui;
    if (!sien || dit_rien || (lu.qui && sien->qui == Intention::NON)) return {};
    Candidat encore{sien, avant, 1, 1};
    Demande& demande = encore.demande;
    Concepts autres = lu.sujet();
    for (const Entite& nom : lu.noms) {
        const auto ancien = std::ranges::find(demande.noms, nom.type, &Entite::type);
        // A name can only replace one of its kind. With none there before, it adds something,
        // which is the work of ajouter().
        if (ancien == demande.noms.end()) return {};
        *ancien = nom;
        autres.erase(TYPES[nom.type].marque);
    }
    // Read into a request of its own, because lire_facons() also fills in defaults: with no
    // measure said it gives CA, and copying that would undo the ranking shown before.
    Demande facons;
    lire_facons(*sien, lu, autres, facons);
    for (const std::string& colonne : facons.colonnes)
        if (!std::ranges::count(demande.colonnes, colonne)) demande.colonnes.push_back(colonne);
    const auto dit = [&](const char* concept_) { return std::ranges::count(lu.termes, concept_) > 0; };
    if (dit("TOTAL") && std::ranges::any_of(demande.noms, &Entite::est_lieu)) return {};  // of all depots
    if (dit("TOTAL") && lu.n && !sien->prend("cumul")) return {};                         // « total des deux premiers »
    // Without one of these words, total or detail stays as it was. « Les 10 premiers », after a
    // total, goes back to a list.
    if (!sien->cumul && (dit("TOTAL") || dit("DETAIL") || lu.n)) demande.cumul = facons.cumul;
    for (const char* mesure : {"TRI_QUANTITE", "TRI_MARGE", "TRI_CA", "EN_ARGENT"})
        if (sien->prend("mesure") && autres.erase(mesure)) demande.mesure = facons.mesure;
    if (dit("COMBIEN") && !avant.noms.empty() && (avant.dits.contains("QUOI") || avant.dits.contains("ARTICLE")))
        return {};  // « pour combien », after what he bought
    // What may be left over without harm. Anything beyond is more than a change, and gives nothing
    // rather than the old figures with a word ignored.
    std::erase_if(autres, [&](const std::string& c) { return c == "COMBIEN" || c == "QUOI" || sien->apres.contains(c); });
    if (!autres.empty() || (lu.n && !lire_nombre(*sien, lu, demande))) return {};
    if (lu.passe) {
        // All are cleared first, since lire_periode() fills only the one that fits: a start kept
        // from before would stand beside a new number of days.
        demande.periode.reset();
        demande.periode_supposee = false;
        demande.depuis_jours = demande.horizon_jours = {};
        if (!lire_periode(*sien, lu, jour, demande)) return {};
    }
    return encore;
}

std::vector<Candidat> Catalogue::repondent(const Lu& lu, const Date& jour) const {
    std::vector<Candidat> candidats;
    for (const Intention& intention : intentions_) {
        if (lu.qui ? intention.qui == Intention::NON : intention.qui == Intention::SEULEMENT) continue;
        if (intention.sans_verbe && !lu.sans_verbe) continue;
        Candidat candidat{&intention,
                          {.intention = intention.outil,
                           .champ = intention.champ,
                           .noms = lu.noms,
                           .numero = lu.numero,
                           .sujet = intention.id}};
        Concepts concepts = lu.sujet();
        lire_facons(intention, lu, concepts, candidat.demande);
        if (!lire_nombre(intention, lu, candidat.demande) || !lire_periode(intention, lu, jour, candidat.demande)) continue;
        // On 10 March 2025 this runs from 1 April 2024 to 10 March 2025: twelve months with the
        // current one.
        if (!candidat.demande.periode && concepts.contains("PAR_MOIS") && intention.prend("debut") && !intention.complete)
            candidat.demande.periode = {Date{jour.annee, jour.mois}.plus_mois(-11).texte(), jour.texte()};  // more than this one
        Concepts aussi = concepts;  // « combien de clients dépassent … » is about the clients that do
        for (const auto& [nombre, genre] : {std::pair{"NB_CLIENTS", "CLIENT"}, {"NB_ARTICLES", "ARTICLE"}})
            if (concepts.contains(nombre) && intention.facultatifs.contains(nombre)) aussi.insert(genre);
        for (const Concepts& exemple : intention.exemples) {
            // Counts what was really said, not the kinds added to `aussi`. An example must beat
            // the best so far, so the first of two equal ones stays, and one that shares nothing
            // is passed over.
            const auto accord = static_cast<std::size_t>(
                std::ranges::count_if(exemple, [&](const std::string& c) { return concepts.contains(c); }));
            if (accord <= candidat.accord || !contient(aussi, exemple) || !contient(exemple, lu.corriges) ||
                !contient(exemple, lu.joints))
                continue;
            const bool tout = std::ranges::all_of(
                concepts, [&](const std::string& c) { return exemple.contains(c) || intention.facultatifs.contains(c); });
            if (!tout) continue;
            candidat.accord = accord;
            candidat.demande.dits = exemple;
        }
        if (!candidat.accord) continue;
        std::erase_if(candidat.demande.dits, [](const std::string& c) { return c.starts_with('@'); });
        // Twice what is shared, over the sizes of both. An example of 2 concepts, asked with 1
        // optional concept more, gives 2 × 2 / (2 + 3) = 0.8.
        candidat.confiance =
            arrondi(2.0 * static_cast<double>(candidat.accord) / static_cast<double>(candidat.accord + concepts.size()), 4);
        candidats.push_back(std::move(candidat));
    }
    // Only the largest agreement is kept, ties in the order of the catalogue: an example that
    // accounts for 3 concepts beats one that leaves the third as optional. The first isn't erased,
    // so the others can be compared with it meanwhile.
    std::ranges::stable_sort(candidats, std::greater(), &Candidat::accord);
    std::erase_if(candidats, [&](const Candidat& c) { return c.accord < candidats[0].accord; });
    return candidats;
}

std::vector<double> Catalogue::par_le_sens(const std::shared_ptr<const Encodeur>& encodeur, const std::string& question) const {
    static std::mutex verrou;
    static std::shared_ptr<const Encodeur> auteur;
    static std::vector<std::vector<std::vector<float>>> exemples;  // of each subject, read once
    const std::lock_guard tenu(verrou);
    // The examples are encoded again only when the encoder is another one. `auteur` is set last,
    // so that an encoding that throws is done again at the next call.
    if (auteur != encodeur) {
        exemples.clear();
        for (const Intention& intention : intentions_) exemples.push_back(encodeur->vecteurs(intention.questions));
        auteur = encodeur;
    }
    const auto sens = encodeur->vecteurs({question}).at(0);
    std::vector<double> notes;
    for (const auto& siens : exemples) {
        // The best of its examples speaks for a subject; one without such examples keeps -1. It
        // gets an entry all the same, as proches() reads the notes by the index of the subject.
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
        Candidat candidat{
            &intention,
            {.intention = intention.outil, .champ = intention.champ, .sujet = intention.id, .dits = intention.exemples[0]}};
        if (intention.questions.empty() || !lire_nombre(intention, lu, candidat.demande) ||
            !lire_periode(intention, lu, jour, candidat.demande))
            continue;
        if (encodeur) candidat.confiance = arrondi(sens[i], 4);
        for (const Concepts& exemple : intention.exemples) {
            // Without an encoder, nearness is the share of concepts in common: 1 shared between 2
            // in the question and 2 in the example gives 2 × 1 / 4 = 0.5.
            if (encodeur || std::ranges::any_of(exemple, [](const std::string& c) { return c.starts_with('@'); })) continue;
            Concepts communs;
            std::ranges::set_intersection(concepts, exemple, std::inserter(communs, communs.end()));
            const double part = 2.0 * static_cast<double>(communs.size()) / static_cast<double>(concepts.size() + exemple.size());
            candidat.confiance = std::max(candidat.confiance, arrondi(part, 4));
        }
        if (candidat.confiance >= seuil_) candidats.push_back(std::move(candidat));
    }
    std::ranges::stable_sort(candidats, std::greater(), &Candidat::confiance);
    // With a best of 0.80 and a margin of 0.05, 0.78 stays and 0.70 goes. Nearness by shared
    // concepts is held to the threshold alone.
    if (encodeur)
        std::erase_if(candidats, [&](const Candidat& c) { return c.confiance < candidats[0].confiance - marge_semantique_; });
    return candidats;
}

}  // namespace assistant

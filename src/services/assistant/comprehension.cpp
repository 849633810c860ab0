#include "services/assistant/comprehension.h"

#include "base/textes.h"
#include "services/assistant/catalogue.h"
#include "services/assistant/lexique.h"
#include "services/assistant/noms.h"
#include "services/assistant/outils.h"

using francais::Mots;

namespace assistant {
namespace {

using Terme = Lexique::Terme;

constexpr std::size_t CHOIX_MAX = 8;

struct Type {
    const char* marque;    // in what was read
    const char* concept_;  // that introduces one: "client Kombelo"
    const char* libelle;
};
constexpr Type TYPES[] = {{"@CLIENT", "CLIENT", a_traduire("client")},
                          {"@FOURNISSEUR", "FOURNISSEUR", a_traduire("fournisseur")},
                          {"@ARTICLE", "ARTICLE", a_traduire("article")},
                          {"@FAMILLE", "FAMILLE", a_traduire("famille")},
                          {"@DEPOT", "DEPOT", a_traduire("dépôt")}};
constexpr const char* DOCUMENT = "@DOCUMENT";

bool est_tiers(const Entite& e) {
    return e.type == Entite::CLIENT || e.type == Entite::FOURNISSEUR;
}
bool est_nombre(const std::string& mot) {
    return francais::nombre_en_lettres(mot) && mot != "un" && mot != "une";
}

Reponse demander_retour(std::string texte, Statut statut = Statut::CLARIFICATION) {
    return {.texte = std::move(texte), .statut = statut};
}

/// « ça » is no turnover, and what people write in short is written out.
Mots lire_mots(std::string_view texte) {
    std::string propre = remplacer(remplacer(remplacer(texte, "ça", "cela"), "Ça", "cela"), "ÇA", "cela");
    std::string phrase = " " + francais::phrase(propre) + " ";
    for (const auto& [court, entier] : Lexique::actuel().section("abreviations").items())
        phrase = remplacer(phrase, " " + court + " ", " " + entier.get<std::string>() + " ");
    Mots mots = decouper(phrase, " ");
    std::erase(mots, "");
    return mots;
}

class Lecture {
public:
    Lecture(DatabaseWorker& db, std::string_view question, const Contexte& contexte, const Date& jour)
        : db_(db),
          contexte_(contexte),
          jour_(jour) {
        lire_documents(question);
    }

    Comprise comprendre() {
        try {
            return chercher();
        } catch (const ErreurMetier& e) {  // a period that makes no sense
            return {.retour = demander_retour(e.what())};
        }
    }

private:
    Comprise chercher() {
        const auto termes = Lexique::actuel().lire(mots_);
        const auto dit = std::ranges::find_if(termes, [](const Terme& t) { return t.concept_ != Lexique::NEUTRE; });
        const auto contient = [&](const char* nom) { return std::ranges::find(termes, nom, &Terme::concept_) != termes.end(); };
        if (contient("AIDE") && !contexte_.chiffres) return {Comprise::AIDE};
        if (dit != termes.end() && dit->concept_ == "ORDRE") return {Comprise::ORDRE};

        nommer(false);
        if (inconnus_.empty())
            if (auto comprise = essayer()) return *comprise;
        // A shop may sell what the lexicon knows as something else: telephones, scales, cases.
        const auto avant = std::pair(mots_, mentions_);
        const Mots inconnus = inconnus_;
        nommer(true);
        if (inconnus_.empty() && mentions_.size() > avant.second.size())
            if (auto comprise = essayer()) return *comprise;
        std::tie(mots_, mentions_) = avant;
        inconnus_ = inconnus;
        return {.retour = dire_pourquoi(), .hors_sujet = hors_sujet()};
    }

    // Names ------------------------------------------------------------------------------------------------

    /// Numbers of documents, as they are written: "FAC-2024-0012".
    void lire_documents(std::string_view question) {
        std::string reste;
        for (const std::string& morceau : decouper(remplacer(question, "\n", " "), " ")) {
            std::string_view numero = morceau;
            while (!numero.empty() && std::string_view("?!.,;:()\"").find(numero.back()) != std::string_view::npos)
                numero.remove_suffix(1);
            const bool possible = numero.size() >= 4 &&
                                  std::ranges::any_of(numero, [](unsigned char c) { return std::isdigit(c); }) &&
                                  std::ranges::any_of(numero, [](unsigned char c) { return std::isalpha(c); });
            if (possible && numero_.empty())
                numero_ = db_.fetch_scalar("SELECT numero FROM entetes_documents WHERE numero = ?", {majuscules(numero)}).texte();
            if (possible && !numero_.empty() && egal_sans_casse(numero, numero_)) {
                for (std::string& mot : lire_mots(reste)) mots_.push_back(std::move(mot));
                mots_.push_back(DOCUMENT);
                reste.clear();
            } else {
                reste += morceau + " ";
            }
        }
        for (std::string& mot : lire_mots(reste)) mots_.push_back(std::move(mot));
    }

    const Noms& noms() {
        if (!noms_) noms_.emplace(db_);
        return *noms_;
    }

    /// Looks up each word that the lexicon doesn't know; with `aussi_connus`, also those that may be an article.
    void nommer(bool aussi_connus) {
        inconnus_.clear();
        for (std::size_t i = 0; i < mots_.size(); ++i) {
            const std::string& mot = mots_[i];
            if (mot.starts_with('@') || est_nombre(mot) || francais::est_vide(mot)) continue;
            const bool connu = est_connu(mot);
            if (connu && !(aussi_connus && peut_etre_un_article(mot))) continue;
            if (const auto mention = noms().autour(mots_, i)) {
                i = remplacer_par(*mention);
                continue;
            }
            // With digits, it is left to the periods: "1er", "20/03", "t1".
            if (connu || std::ranges::any_of(mot, [](unsigned char c) { return std::isdigit(c); }) || corriger(i)) continue;
            if (const auto mention = noms().proche(mots_, i))
                i = remplacer_par(*mention);
            else
                inconnus_.push_back(mot);
        }
    }
    /// Gives the place of the mark that stands for the name.
    std::size_t remplacer_par(const Noms::Mention& mention) {
        const auto debut = mots_.begin() + static_cast<std::ptrdiff_t>(mention.debut);
        const auto place = mots_.erase(debut, mots_.begin() + static_cast<std::ptrdiff_t>(mention.fin));
        mots_.insert(place, std::string(mentions_.size() + 1, '@'));
        mentions_.push_back(mention);
        return mention.debut;
    }
    static bool est_connu(const std::string& mot) {
        const auto termes = Lexique::actuel().lire({mot});
        return !termes[0].concept_.empty() || Lexique::actuel().vocabulaire().contains(mot);
    }

    static bool peut_etre_un_article(const std::string& mot) {
        static const std::set<std::string> CONCEPTS = {"AUTRE",   "CAISSE",  "FACTURE", "TELEPHONE",
                                                       "ADRESSE", "CONTACT", "BALANCE", "LOT"};
        return CONCEPTS.contains(Lexique::actuel().lire({mot})[0].concept_);
    }

    static bool une_autre_lettre(std::string a, std::string b) {
        a = francais::singulier(a);
        b = francais::singulier(b);
        std::ranges::sort(a);
        std::ranges::sort(b);
        return a.size() == b.size() && a != b;
    }

    /// A slip is mended only where the sentence needs the word: « ventes de vestes » sells jackets, not sales.
    bool corriger(std::size_t i) {
        static const std::set<std::string> AVANT_UN_NOM = {"de", "du", "des", "d",  "le",  "la",  "les",
                                                           "l",  "un", "une", "au", "aux", "chez"};
        const std::string corrige = francais::corriger(mots_[i], Lexique::actuel().vocabulaire());
        if (corrige == mots_[i]) return false;
        Mots essai = mots_;
        essai[i] = corrige;
        const auto termes = Lexique::actuel().lire(essai);
        const auto ici =
            std::ranges::find_if(termes, [&](const Terme& t) { return t.position <= i && i < t.position + t.mots.size(); });
        // What is named there may be anything: « cuisses » is no slip for « caisses ».
        if (i > 0 && AVANT_UN_NOM.contains(mots_[i - 1]) &&
            (ici->concept_ == Lexique::NEUTRE || une_autre_lettre(mots_[i], corrige)))
            return false;
        if (ici->concept_ != Lexique::NEUTRE && std::ranges::count(termes, ici->concept_, &Terme::concept_) > 1) return false;
        if (mots_[i].size() < 5 && (ici->concept_ == "TEMPS" || ici->concept_ == Lexique::NEUTRE)) return false;
        mots_ = std::move(essai);
        return true;
    }

    // Subjects ---------------------------------------------------------------------------------------------

    /// What the words say once these names are chosen; nothing when a period makes no sense.
    Lu lire(const std::vector<Entite>& choisis) const {
        Lu lu{.noms = choisis, .numero = numero_};
        const auto passe = periodes::lire(mots_, jour_);
        lu.passe = passe.jours;
        lu.echeances = periodes::lire(mots_, jour_, periodes::ECHEANCES).jours;
        std::string introduit;  // the concept before a name: "client Kombelo" says no more than his name
        for (const Terme& terme : Lexique::actuel().lire(passe.reste)) {
            const std::string& mot = terme.mots[0];
            if (terme.concept_ == Lexique::NEUTRE || mot == periodes::COUPURE || (terme.concept_ == "AIDE" && contexte_.chiffres))
                continue;
            if (!terme.concept_.empty()) {
                lu.termes.push_back(introduit = terme.concept_);
            } else if (mot == DOCUMENT) {
                lu.termes.push_back(mot);
            } else if (mot.starts_with('@')) {
                const Type& type = TYPES[choisis[mot.size() - 1].type];
                if (introduit == type.concept_ || introduit == "LUI") lu.termes.pop_back();
                lu.termes.push_back(type.marque);
                introduit.clear();
            } else if (est_nombre(mot) && !lu.n) {
                lu.n = francais::nombre_en_lettres(mot);
            } else {
                lu.termes.push_back("?" + mot);
            }
        }
        return lu;
    }

    /// Every way to take the names: « soleil » may be a client or an oil.
    std::vector<std::vector<Entite>> lectures() const {
        std::vector<std::vector<Entite>> toutes = {{}};
        for (const auto& mention : mentions_) {
            std::vector<std::vector<Entite>> suite;
            for (const auto& debut : toutes)
                for (const Entite& candidat : mention.candidats) {
                    suite.push_back(debut);
                    suite.back().push_back(candidat);
                    if (suite.size() > 200) return suite;
                }
            toutes = std::move(suite);
        }
        return toutes;
    }

    struct Lecon {
        Candidat candidat;
        Noms::Mention::Accord accord;
    };

    std::optional<Comprise> essayer() {
        std::vector<Lecon> lecons;
        for (const auto& choisis : lectures()) {
            // Two of a kind: no tool compares them.
            std::set<Entite::Type> types;
            for (const Entite& e : choisis) types.insert(e.type);
            if (types.size() < choisis.size()) continue;
            const Lu lu = lire(choisis);
            auto accord = Noms::Mention::CODE;
            for (const auto& mention : mentions_) accord = std::max(accord, mention.accord);
            for (Candidat& c : candidats(lu)) lecons.push_back({std::move(c), accord});
        }
        if (lecons.empty()) return {};
        if (lecons.size() == 1 && lecons[0].accord != Noms::Mention::PROCHE)
            return Comprise{Comprise::CHIFFRES, lecons[0].candidat.demande, lecons[0].candidat.confiance};
        return proposer(lecons);
    }

    /// By itself, then with who is spoken of, then as the end of the question before.
    std::vector<Candidat> candidats(const Lu& lu) const {
        const auto& catalogue = Catalogue::actuel();
        const bool fragment =
            std::ranges::all_of(lu.termes, [](const std::string& t) { return t.starts_with('@') || t == "COMBIEN"; });
        const bool suite = !mots_.empty() && (mots_[0] == "et" || mots_[0] == "sinon" || mots_[0] == "pour");
        if (fragment && suite)
            if (auto suivants = a_la_suite(lu); !suivants.empty()) return suivants;
        if (auto seuls = catalogue.repondent(lu, jour_); !seuls.empty()) {
            if (suite && contexte_.derniere && !lu.passe)
                for (Candidat& c : seuls)
                    if (c.intention->prend("debut") && !c.intention->complete) c.demande.periode = contexte_.derniere->periode;
            return seuls;
        }
        if (auto siens = de_qui_on_parle(lu); !siens.empty()) return siens;
        return a_la_suite(lu);
    }

    std::vector<Candidat> de_qui_on_parle(const Lu& lu) const {
        Lu complet = lu;
        std::erase(complet.termes, "LUI");
        const bool document = std::erase(complet.termes, "CE_DOCUMENT") > 0;
        if (contexte_.ecran.fiche == Ecran::DOCUMENT && complet.numero.empty() && (document || complet.termes == lu.termes)) {
            Lu du_document = complet;
            du_document.numero = contexte_.ecran.cle;
            du_document.termes.push_back(DOCUMENT);
            if (auto siens = Catalogue::actuel().repondent(du_document, jour_); !siens.empty()) return siens;
        }
        if (document) return {};
        if (complet.termes != lu.termes)  // "Kombelo, il doit combien"
            if (auto siens = Catalogue::actuel().repondent(complet, jour_); !siens.empty() && !lu.noms.empty()) return siens;
        for (const Entite& e : presents()) {
            if (std::ranges::find(complet.noms, e.type, &Entite::type) != complet.noms.end()) continue;
            Lu de_lui = complet;
            de_lui.noms.push_back(e);
            de_lui.termes.push_back(TYPES[e.type].marque);
            std::erase(de_lui.termes, TYPES[e.type].concept_);
            if (auto siens = Catalogue::actuel().repondent(de_lui, jour_); !siens.empty()) return siens;
        }
        return {};
    }
    /// Who was named in the conversation, then who is on the screen.
    std::vector<Entite> presents() const {
        std::vector<Entite> tous;
        if (contexte_.derniere) tous = contexte_.derniere->noms;
        std::optional<Entite> affiche;
        const Ecran& ecran = contexte_.ecran;
        if (ecran.fiche == Ecran::DOCUMENT) affiche = outils::tiers_du_document(db_, ecran.cle);
        if (ecran.fiche == Ecran::CLIENT) affiche = entite(db_, Entite::CLIENT, ecran.cle);
        if (ecran.fiche == Ecran::FOURNISSEUR) affiche = entite(db_, Entite::FOURNISSEUR, ecran.cle);
        if (affiche && std::ranges::none_of(tous, est_tiers)) tous.push_back(*affiche);
        return tous;
    }

    /// « et le mois dernier », « par marge », « les 10 premiers », « et Soleil ? »: what it doesn't say is what was said before.
    std::vector<Candidat> a_la_suite(const Lu& lu) const {
        if (!contexte_.derniere || (lu.termes.empty() && !lu.passe && !lu.n)) return {};
        const Demande& avant = *contexte_.derniere;
        const auto& intentions = Catalogue::actuel().intentions();
        const auto precedente = std::ranges::find_if(
            intentions, [&](const Intention& i) { return i.outil == avant.intention && i.champ == avant.champ; });
        if (precedente == intentions.end()) return {};

        Lu complet = lu;
        complet.termes.insert(complet.termes.begin(), precedente->sujet.begin(), precedente->sujet.end());
        for (const Entite& e : avant.noms)
            if (std::ranges::none_of(lu.noms,
                                     [&](const Entite& n) { return n.type == e.type || (est_tiers(n) && est_tiers(e)); })) {
                complet.noms.push_back(e);
                complet.termes.push_back(TYPES[e.type].marque);
            }
        auto candidats = Catalogue::actuel().repondent(complet, jour_);
        const auto dit = [&](const char* concept_) { return std::ranges::find(lu.termes, concept_) != lu.termes.end(); };
        for (Candidat& c : candidats) {
            const auto reprendre = [&](auto& champ, const auto& ancien, const char* parametre) {
                if (!champ && c.intention->prend(parametre)) champ = ancien;
            };
            if (!lu.passe) {
                reprendre(c.demande.periode, avant.periode, "debut");
                reprendre(c.demande.depuis_jours, avant.depuis_jours, "depuis_jours");
                reprendre(c.demande.horizon_jours, avant.horizon_jours, "horizon_jours");
            }
            reprendre(c.demande.n, avant.n, "n");
            if (c.intention->prend("mesure")) c.demande.mesure = mesure_dite(lu).value_or(avant.mesure);
            if (c.intention->prend("cumul") && !dit("TOTAL") && !dit("DETAIL")) c.demande.cumul = avant.cumul;
            if (c.intention->prend("en_stock")) c.demande.en_stock |= avant.en_stock;
            if (c.intention->outil == avant.intention) {
                auto colonnes = avant.colonnes;
                for (const std::string& colonne : c.demande.colonnes)
                    if (std::ranges::find(colonnes, colonne) == colonnes.end()) colonnes.push_back(colonne);
                c.demande.colonnes = std::move(colonnes);
            }
        }
        return candidats;
    }

    // Asking back ------------------------------------------------------------------------------------------

    Comprise proposer(const std::vector<Lecon>& lecons) const {
        Comprise comprise{.retour = demander_retour(tr("Je ne suis pas sûr de comprendre. Vouliez-vous dire :"))};
        for (const Lecon& lecon : lecons) {
            const Demande& demande = lecon.candidat.demande;
            std::string texte;
            if (demande.noms.empty()) {
                texte = libelle(lecon.candidat.intention->id);
            } else {
                std::vector<std::string> noms;
                for (const Entite& e : demande.noms) noms.push_back(libelle(e));
                texte = joindre(noms, ", ");
            }
            if (texte.empty() || !outils::refus(db_, demande.intention).empty()) continue;
            comprise.retour.choix.push_back(texte);
            comprise.retour.contexte.choix.push_back(demande);
            if (comprise.retour.choix.size() == CHOIX_MAX) break;
        }
        const std::size_t autres = lecons.size() - comprise.retour.choix.size();
        if (!mentions_.empty())
            comprise.retour.texte =
                autres && comprise.retour.choix.size() == CHOIX_MAX
                    ? tr("Quelle fiche souhaitez-vous consulter ? Choisissez une proposition ou précisez le code. Il y en a {n} "
                         "autres.",
                         {{"n", autres}})
                    : tr("Quelle fiche souhaitez-vous consulter ? Choisissez une proposition ou précisez le code.");
        comprise.confiance = lecons[0].candidat.confiance;
        return comprise;
    }

    /// « inventaire », « imprimante » …: no figure is near, and no period either.
    bool hors_sujet() const {
        static const std::set<std::string> AUTRES = {"", Lexique::NEUTRE, "AUTRE", "LUI", "COMBIEN", "QUOI"};
        return mentions_.empty() &&
               std::ranges::all_of(Lexique::actuel().lire(mots_), [](const Terme& t) { return AUTRES.contains(t.concept_); });
    }

    Reponse dire_pourquoi() const {
        if (!inconnus_.empty())
            return demander_retour(
                tr("Je ne comprends pas « {mot} » : aucun client, fournisseur, article, famille ou dépôt ne porte ce nom.",
                   {{"mot", joindre(inconnus_, " ")}}),
                Statut::ABSENT);
        const Lu lu = lire(lectures()[0]);
        if (const std::string temps = mots_de("TEMPS"); !temps.empty())
            return demander_retour(
                tr("Je ne comprends pas la période « {mot} ». Dites par exemple « ce mois », « la semaine dernière » ou « du 1er "
                   "au 15 mars ».",
                   {{"mot", temps}}));
        if (!mots_de("CE_DOCUMENT").empty())
            return demander_retour(
                tr("Ouvrez le document concerné, puis posez votre question, ou demandez par exemple « mes créances échues »."));
        if (!mots_de("LUI").empty() && presents().empty())
            return demander_retour(
                tr("De quel client ou fournisseur parlez-vous ? Affichez sa fiche ou citez son nom, par exemple « solde du "
                   "client Kombelo »."));
        Lu sans_periode = lu;
        sans_periode.passe = sans_periode.echeances = {};
        if (lu.passe && !Catalogue::actuel().repondent(sans_periode, jour_).empty())
            return demander_retour(lu.passe->debut > jour_
                                       ? tr("Cette période n'a pas encore commencé : il n'y a pas de chiffres.")
                                       : tr("Cette demande ne prend pas encore en charge une période calendaire. Pour les "
                                            "échéances, précisez « dans 30 jours » ; "
                                            "pour les inactifs ou invendus, « depuis 90 jours »."));
        Reponse retour = mentions_.empty() ? proposer_proches(lu) : proposer_sur_lui();
        if (const std::string restriction = mots_de("RESTRICTION"); !restriction.empty())
            retour.texte = tr("Je ne sais pas tenir compte de « {mot} ».", {{"mot", restriction}}) + "\n" + retour.texte;
        if (const std::string autre = mots_de("AUTRE"); !autre.empty())
            retour.texte = tr("Je n'ai pas de chiffres qui répondent à « {mot} ».", {{"mot", autre}}) + "\n" + retour.texte;
        return retour;
    }
    /// Those of the question that say this, its period aside.
    std::string mots_de(const char* concept_) const {
        std::vector<std::string> mots;
        for (const Terme& t : Lexique::actuel().lire(periodes::lire(mots_, jour_).reste))
            if (t.concept_ == concept_) mots.push_back(joindre(t.mots, " "));
        return joindre(mots, " ");
    }

    Reponse proposer_proches(const Lu& lu) const {
        std::vector<Lecon> proches;
        for (Candidat& c : Catalogue::actuel().proches(lu, jour_, joindre(mots_, " ")))
            if (proches.size() < 3 && !libelle(c.intention->id).empty() && outils::refus(db_, c.demande.intention).empty())
                proches.push_back({std::move(c), Noms::Mention::CODE});
        if (proches.empty())
            return demander_retour(
                tr("Je ne suis pas sûr de comprendre. Précisez le sujet et la période, par exemple « CA ce mois » ou « top 5 "
                   "articles ce mois »."));
        Reponse retour = proposer(proches).retour;
        retour.intention = proches[0].candidat.intention->id;
        retour.confiance = proches[0].candidat.confiance;
        retour.semantique = Encodeur::actuel() != nullptr;
        return retour;
    }
    /// What can be asked about whom it names.
    Reponse proposer_sur_lui() const {
        static constexpr std::array<std::array<const char*, 3>, 5> QUESTIONS = {{
            {"solde de ", "téléphone de ", "achats de "},  // by type
            {"solde de ", "téléphone de ", "achats chez "},
            {"stock de ", "ventes de "},
            {"ventes de ", "top 5 articles de "},
        }};
        const Entite& lui = mentions_[0].candidats[0];
        Reponse retour = demander_retour(tr("Je ne sais pas répondre à cela sur « {nom} ».", {{"nom", lui.libelle}}));
        for (const char* question : QUESTIONS[lui.type])
            if (question) retour.actions.push_back({question + lui.libelle, Action::DEMANDER, question + lui.libelle});
        return retour;
    }

    DatabaseWorker& db_;
    const Contexte& contexte_;
    const Date jour_;
    Mots mots_;           // "@" stands for the first name, "@@" for the second
    std::string numero_;  // of a document
    std::vector<Noms::Mention> mentions_;
    Mots inconnus_;
    std::optional<Noms> noms_;
};

}  // namespace

Comprise comprendre(DatabaseWorker& db, std::string_view question, const Contexte& contexte, const Date& jour) {
    return Lecture(db, question, contexte, jour).comprendre();
}

std::string libelle(std::string_view intention) {
    static const std::map<std::string, const char*, std::less<>> LIBELLES = {
        {"top_articles", a_traduire("Les articles les plus vendus")},
        {"articles_invendus", a_traduire("Les articles invendus")},
        {"ca_par_famille", a_traduire("Le chiffre d'affaires par famille")},
        {"top_clients", a_traduire("Les meilleurs clients")},
        {"clients_inactifs", a_traduire("Les clients inactifs")},
        {"creances", a_traduire("Ce que les clients vous doivent")},
        {"creances_echues", a_traduire("Les créances clients en retard")},
        {"creances_a_venir", a_traduire("Les créances clients à venir")},
        {"dettes", a_traduire("Ce que vous devez aux fournisseurs")},
        {"dettes_echues", a_traduire("Les dettes fournisseurs en retard")},
        {"dettes_a_venir", a_traduire("Les dettes fournisseurs à venir")},
        {"ca_periode", a_traduire("Le chiffre d'affaires")},
        {"resultat", a_traduire("Le résultat (bénéfice ou perte)")},
        {"achats", a_traduire("Les achats")},
        {"encaissements", a_traduire("Les encaissements")},
        {"decaissements", a_traduire("Les décaissements")},
        {"depenses", a_traduire("Les dépenses par catégorie")},
        {"alertes_stock", a_traduire("Les articles en rupture ou sous le stock minimum")},
        {"lots_peremption", a_traduire("Les lots qui périment")},
        {"solde_caisse", a_traduire("Le solde des caisses")},
    };
    const auto trouve = LIBELLES.find(intention);
    return trouve == LIBELLES.end() ? "" : tr(trouve->second);
}

std::string libelle(const Entite& entite) {
    return tr(TYPES[entite.type].libelle) + " : " + entite.libelle + " (" + entite.code + ")";
}

}  // namespace assistant

#include "services/assistant/lecture.h"

#include "base/textes.h"
#include "services/aide/aide_index.h"
#include "services/assistant/comprehension.h"
#include "services/assistant/lexique.h"
#include "services/assistant/listes.h"
#include "services/assistant/motif.h"
#include "services/assistant/noms.h"
#include "services/assistant/question.h"
#include "utils/langues.h"

namespace assistant::lecture {
namespace {

using francais::Mots;

/// Who types fast swaps two letters, « trimetsre », or forgets that one is double: « brouete ».
std::vector<std::string> d_une_faute(const std::string& mot) {
    std::vector<std::string> autres;
    constexpr std::size_t COURT = 3;
    if (mot.size() < COURT || std::ranges::any_of(mot, [](unsigned char c) { return std::isdigit(c); })) return autres;
    for (std::size_t i = 0; mot.size() > COURT && i + 1 < mot.size(); ++i)
        if (mot[i] != mot[i + 1]) {
            autres.push_back(mot);
            std::swap(autres.back()[i], autres.back()[i + 1]);
        }
    for (std::size_t i = 1; i < mot.size(); ++i)
        if (mot[i] != mot[i - 1]) autres.push_back(mot.substr(0, i) + mot[i] + mot.substr(i));
    return autres;
}

const std::set<std::string>& temps() {
    static const std::set<std::string> MOTS = [] {
        std::set<std::string> mots = {"trimestre", "semestre", "semaine", "annee",    "aujourd",  "derniere",
                                      "dernier",   "mois",     "lundi",   "mardi",    "exercice", "mercredi",
                                      "jeudi",     "vendredi", "samedi",  "dimanche", "passee",   "prochain"};
        for (const auto& mois : Lexique::actuel().section("periodes").at("mois")) mots.insert(mois.get<std::string>());
        return mots;
    }();
    return MOTS;
}

/// What was read of a question, whatever list it is about.
struct Lue {
    Demande demande = {};
    std::vector<Noms::Mention> mentions = {};
    std::optional<periodes::Jours> passe = {}, avenir = {};
    bool suite = false;  // it goes on with what was said
    bool le = false;     // it speaks of something that it doesn't name
};

/// The one word of the vocabulary that has a letter more or less: « partielement ». Empty without one.
std::string a_une_lettre(const std::string& mot, const std::set<std::string>& vocabulaire) {
    constexpr std::size_t COURT = 5;  // « Port-Gentil » is no « part »
    std::string trouve;
    if (mot.size() < COURT || vocabulaire.contains(mot)) return trouve;
    for (const std::string& connu : vocabulaire) {
        const std::string &grand = connu.size() > mot.size() ? connu : mot, &petit = connu.size() > mot.size() ? mot : connu;
        if (grand.size() != petit.size() + 1 || connu[0] != mot[0]) continue;
        const auto [a, b] = std::ranges::mismatch(grand, petit);
        if (!std::equal(std::next(a), grand.end(), b, petit.end())) continue;
        if (!trouve.empty() && francais::singulier(trouve) != francais::singulier(connu)) return {};
        trouve = connu;
    }
    return trouve;
}

/// « Un client conteste une facture »: what one does with it doesn't say which. A noun would.
bool est_un_verbe(const Mots& mots, std::size_t i) {
    static const std::set<std::string> AVANT = {"je",    "tu",   "on",  "nous", "vous", "ils", "elles", "qui", "ai", "ont",
                                                "avons", "avez", "ete", "se",   "s",    "ne",  "n",     "me",  "m",  "y"};
    const std::string& mot = mots[i];
    const auto finit = [&](const char* fin) { return mot.ends_with(fin); };
    const bool infinitif = std::ranges::any_of(std::array{"er", "ir", "dre", "tre"}, finit);
    static const std::set<std::string> NIENT = {"pas",    "jamais", "plus", "rien", "aucun",
                                                "aucune", "sauf",   "sans", "hors", "personne"};
    if (NIENT.contains(mot)) return false;
    for (std::size_t j = i; j > 0 && AVANT.contains(mots[j - 1]); --j)
        if (mots[j - 1] == "qui") return false;  // « ceux qui mentent » aren't all of them
    return mot.size() > 3 && i > 0 &&
           (AVANT.contains(mots[i - 1]) || (infinitif && (mots[i - 1] == "a" || mots[i - 1] == "pour")));
}

std::optional<Lue> expliquer(DatabaseWorker& db, std::string_view texte, const Date& aujourdhui,
                             const std::optional<indicateurs::Periode>& avant) {
    const Question question(db, texte);
    Lue lue;
    lue.demande.numero = question.document();
    if (question.demande_qui()) lue.demande.mots.push_back("QUI");
    // « Je le prends où » is about something that was spoken of.
    static const Motif LE(R"(\b(?:je|tu|on|nous|il|elle|ils|elles|me) (?:le|la|les|l) \w)");
    lue.le = LE.chercher(joindre(question.mots(), " ")).has_value();
    const Lexique& lexique = Lexique::des_listes();
    Mots mots = question.mots();
    const auto connu = [&](const std::string& mot) {
        return lexique.vocabulaire().contains(mot) || lexique.vocabulaire().contains(francais::singulier(mot)) ||
               temps().contains(mot);
    };
    constexpr std::size_t ENTIER = 4;
    for (std::size_t i = 0; i < mots.size(); ++i)  // « davant » lacks an apostrophe
        if (const std::string mot = mots[i];
            !connu(mot) && mot.size() > ENTIER && std::string_view("djlmnst").find(mot[0]) != std::string_view::npos &&
            std::string_view("aeiouh").find(mot[1]) != std::string_view::npos && connu(mot.substr(1))) {
            mots[i] = mot.substr(1);
            mots.insert(mots.begin() + static_cast<std::ptrdiff_t>(i), mot.substr(0, 1));
        }
    for (std::string& mot : mots)
        if (!connu(mot))
            for (const std::string& autre : d_une_faute(mot))
                if (connu(autre)) {
                    mot = autre;
                    break;
                }
    // « Avons-nous payer » is what was paid.
    static const std::set<std::string> AUXILIAIRES = {"ai", "a", "avons", "ont", "avez"};
    for (std::size_t i = 1; i < mots.size(); ++i)
        if (mots[i].ends_with("er") && mots[i].size() > ENTIER &&
            (AUXILIAIRES.contains(mots[i - 1]) ||
             (i > 1 && (mots[i - 1] == "nous" || mots[i - 1] == "on") && AUXILIAIRES.contains(mots[i - 2]))) &&
            connu(mots[i].substr(0, mots[i].size() - 1)) &&
            !(mots[i - 1] == "a" && !(i > 1 && (mots[i - 2] == "m" || mots[i - 2] == "nous" || mots[i - 2] == "on"))))
            mots[i].pop_back();
    // « Par mois » is no month.
    auto termes = lexique.lire(mots);
    std::ranges::reverse(termes);
    for (const auto& t : termes)
        if (t.concept_.starts_with("PAR_") && t.mots.size() > 1) {
            const auto debut = mots.begin() + static_cast<std::ptrdiff_t>(t.position);
            mots.insert(mots.erase(debut, debut + static_cast<std::ptrdiff_t>(t.mots.size())), "%" + t.concept_);
        }
    static const std::set<std::string> SUITES = {"et", "dont", "donc", "sinon", "mais", "puis", "pareil"};
    lue.suite = !mots.empty() && SUITES.contains(mots[0]);
    if (!mots.empty() && mots[0] == "si") return {};  // « si je baisse le prix »
    periodes::Repere jour(aujourdhui);
    if (avant && lue.suite)  // « et le premier trimestre » is that of the year that was spoken of
        if (const auto debut = Date::lire(avant->debut), fin = Date::lire(avant->fin); debut && fin) jour.dits = {*debut, *fin};
    if (const auto deux = periodes::deux(mots, aujourdhui, false).chacune; deux.size() == 2) {  // « en novembre et décembre »
        const auto a = periodes::lire(deux[0], jour), b = periodes::lire(deux[1], jour);
        if (!a.jours || !b.jours || a.jours->fin.plus_jours(1) != b.jours->debut) return {};
        lue.passe = periodes::Jours{a.jours->debut, b.jours->fin};
        mots = a.reste;
    } else {
        lue.avenir = periodes::lire(mots, jour, periodes::ECHEANCES).jours;
        const auto passe = periodes::lire(mots, jour);
        if (passe.age == periodes::Lue::SEULEMENT && passe.jours)  // « de plus de 90 jours »
            lue.demande.depuis_jours = aujourdhui - passe.jours->debut + 1;
        else
            lue.passe = passe.jours;
        mots = passe.reste;
    }

    if (lue.passe && lue.passe->debut == periodes::TOUJOURS) lue.passe = lue.avenir = {};

    const Noms noms(db);
    for (std::size_t i = 0; i < mots.size(); ++i)  // « Okoume Negcoe » is one client
        if (!connu(mots[i]) && mots[i] != periodes::COUPURE && !mots[i].starts_with('@') && !mots[i].starts_with('%') &&
            !noms.autour(mots, i))
            for (const std::string& autre : d_une_faute(mots[i])) {
                Mots essai = mots;
                essai[i] = autre;
                if (noms.autour(essai, i)) {
                    mots = std::move(essai);
                    break;
                }
            }
    std::string inconnus;
    for (std::size_t i = 0; i < mots.size(); ++i) {
        const std::string mot = mots[i];
        if (mot == periodes::COUPURE || mot.starts_with('@') || mot.starts_with('%') || francais::nombre_en_lettres(mot))
            continue;
        const auto termes = lexique.lire(mots);
        const auto ici = std::ranges::find_if(termes, [&](const auto& t) { return i < t.position + t.mots.size(); });
        // « Ventes de maïs » is about maize, though « mais » says nothing.
        static const std::set<std::string> DE = {"de", "du", "d", "des"};
        const bool rien = ici->concept_ == "VIDE" || (ici->concept_.empty() && francais::est_vide(mot));
        const auto nom = rien && ici->mots.size() <= 1 && i > 0 && mot.size() >= ENTIER && DE.contains(mots[i - 1])
                             ? noms.autour(mots, i)
                             : std::nullopt;
        const bool en_vente = nom && nom->debut == i && !nom->articles.empty();
        if (!en_vente && (!ici->concept_.empty() || francais::est_vide(mot))) {
            if (!inconnus.empty()) lue.demande.textes.push_back(std::exchange(inconnus, {}));
            continue;
        }
        auto mention = noms.autour(mots, i);
        if (mention && mention->fin == mention->debut + 1 && francais::singulier(mot) == "autre") return {};  // « et les autres »
        if (mention) {
            const auto debut = mots.begin() + static_cast<std::ptrdiff_t>(mention->debut),
                       fin = mots.begin() + static_cast<std::ptrdiff_t>(mention->fin);
            mention->mots = joindre(Mots(debut, fin), " ");
            i = mention->debut;
            static const std::set<std::string> VERS = {"au", "aux", "a", "dans"};
            if (i > 0 && VERS.contains(mots[i - 1]) && mention->candidats[0].type == Entite::DEPOT) mots[i - 1] = "vers";
            mots.insert(mots.erase(debut, fin), std::string(lue.mentions.size() + 1, '@'));
            lue.mentions.push_back(std::move(*mention));
            continue;
        }
        const auto& autres = Lexique::actuel().section("autres_noms");
        if (const auto autre = autres.find(francais::singulier(mot)); autre != autres.end()) {  // « le courant » is electricity
            mots[i--] = *autre;
            continue;
        }
        if (const std::string corrige = a_une_lettre(mot, lexique.vocabulaire()); !corrige.empty() && !est_un_vrai_mot(mot)) {
            mots[i--] = corrige;
            continue;
        }
        if (est_un_verbe(mots, i))
            lue.demande.ignores.push_back(mot);
        else
            inconnus += (inconnus.empty() ? "" : " ") + mot;
        mots[i] = periodes::COUPURE;
    }
    if (!inconnus.empty()) lue.demande.textes.push_back(inconnus);
    for (const auto& terme : lexique.lire(mots))
        if (terme.concept_ == "SIMPLE")  // « le riz ordinaire » is the one of that name and no more
            for (auto& mention : lue.mentions)
                if (mention.candidats.size() == 1) mention.articles = mention.candidats;

    for (const auto& terme : lexique.lire(mots)) {
        const std::string& mot = terme.mots[0];
        if (terme.concept_ == "VIDE" || terme.concept_ == "SIMPLE" || mot == periodes::COUPURE || mot.starts_with('@')) continue;
        if (mot.starts_with('%'))
            lue.demande.mots.push_back(mot.substr(1));
        else if (const auto compose = lexique.section("compose").find(terme.concept_);
                 compose != lexique.section("compose").end())
            for (const auto& un : *compose)
                lue.demande.mots.push_back(un.get<std::string>());  // « il en reste » is the stock of it
        else if (!terme.concept_.empty())
            lue.demande.mots.push_back(terme.concept_);
        else if (const auto n = francais::nombre_en_lettres(mot); n && mot != "un" && mot != "une") {
            if (lue.demande.n) return {};
            lue.demande.n = n;
        } else if (!francais::est_vide(mot))
            return {};
    }
    return lue;
}

/// Fifty soaps are told of together, three clients of one name each by himself.
std::vector<Entite> nommes(const Noms::Mention& mention, Entite::Type type) {
    std::vector<Entite> siens;
    std::ranges::copy_if(type == Entite::ARTICLE && mention.accord != Noms::Mention::CODE && !mention.articles.empty()
                             ? mention.articles
                             : mention.candidats,
                         std::back_inserter(siens), [&](const Entite& e) { return e.type == type; });
    if (type != Entite::ARTICLE || siens.size() < 2) return siens;
    // « Le plus de place » is no « drap 2 places ».
    if (std::ranges::none_of(siens, [&](const Entite& e) { return commence_par(e.libelle, mention.mots); })) return {};
    Entite tous{.type = type, .libelle = mention.mots};
    for (const Entite& e : siens) tous.codes.push_back(e.code);
    if (mention.candidats.size() == 1) tous.code = mention.candidats[0].code;  // the one that bears this name and no more
    return {tous};
}

/// Words that no one explains stand in a column of the list, each as a word or its beginning, or it isn't that one.
bool existent(DatabaseWorker& db, const listes::Liste& liste, const std::vector<std::string>& textes) {
    constexpr std::size_t COURT = 3;
    for (const std::string& texte : textes) {
        const Mots dits = decouper(texte, " ");
        if (std::ranges::any_of(dits, [](const std::string& mot) { return mot.size() <= COURT; })) return false;
        auto table = liste.lire(db, {}, false);
        const std::string condition = listes::dit(db, liste, texte, table.valeurs);
        std::vector<std::string> colonnes;
        for (std::size_t i = 0; i < liste.textes.size(); ++i) colonnes.push_back(liste.textes[i] + " AS t" + std::to_string(i));
        const auto rows = db.fetch_all("SELECT DISTINCT " + joindre(colonnes, ", ") + " FROM " + table.sql + " AND " + condition,
                                       table.valeurs, {20, 0});
        const auto le_dit = [&](const Row& row) {
            for (std::size_t i = 0; i < liste.textes.size(); ++i) {
                const Mots mots = francais::mots(row.texte("t" + std::to_string(i)));
                if (std::ranges::all_of(dits, [&](const std::string& dit) {
                        return std::ranges::any_of(
                            mots, [&](const std::string& mot) { return mot.starts_with(francais::singulier(dit)); });
                    }))
                    return true;
            }
            return false;
        };
        if (std::ranges::none_of(rows, le_dit)) return false;
    }
    return true;
}

bool existe(DatabaseWorker& db, const listes::Liste& liste, const std::string& numero) {
    auto table = liste.lire(db, {}, false);
    table.valeurs.push_back(numero);
    return !db.fetch_all("SELECT 1 AS x FROM " + table.sql + " AND " + liste.cle + " = ?", table.valeurs, {1, 0}).empty();
}

/// What a tool told last, as its list would have been asked.
std::optional<Demande> en_liste(const Demande& avant) {
    struct Cas {
        std::string_view outil, champ;
        const char* liste;
        std::vector<std::string> dits;
    };
    static const std::vector<Cas> CAS = {
        {"ca_periode", "*", "ventes", {"VENTE"}},
        {"top_articles", "*", "ventes", {"VENTE", "PAR", "ARTICLE"}},
        {"top_clients", "*", "ventes", {"VENTE", "PAR", "CLIENT"}},
        {"ca_par_famille", "*", "ventes", {"VENTE", "PAR", "FAMILLE"}},
        {"ventes_par_mois", "*", "ventes", {"VENTE", "PAR_MOIS"}},
        {"resultat", "achats", "achats", {"ACHAT"}},
        {"resultat", "encaisse", "encaissements", {"ENCAISSE"}},
        {"resultat", "par_mode", "encaissements", {"ENCAISSE"}},
        {"resultat", "decaisse", "decaissements", {"DECAISSE"}},
        {"resultat", "tva", "tva", {"TVA_DUE"}},
        {"payeurs", "*", "encaissements", {"ENCAISSE", "PAR", "CLIENT"}},
        {"paiements_emis", "*", "decaissements", {"DECAISSE"}},
        {"top_fournisseurs", "*", "achats", {"ACHAT", "PAR", "FOURNISSEUR"}},
        {"fournisseurs_article", "*", "achats", {"ACHAT", "PAR", "FOURNISSEUR"}},
        {"articles_achetes", "*", "achats", {"ACHAT", "PAR", "ARTICLE"}},
        {"depenses", "BROUILLON", "depenses", {"DEPENSE", "BROUILLON"}},
        {"depenses", "VALIDE", "depenses", {"DEPENSE", "IMPAYE"}},
        {"depenses", "*", "depenses", {"DEPENSE"}},
        {"salaires", "*", "salaires", {"SALAIRE"}},
        {"creances", "*", "factures", {"FACTURE", "IMPAYE", "PAR", "CLIENT"}},
        {"creances_echues", "*", "factures", {"FACTURE", "ECHU"}},
        {"dettes", "*", "factures_achat", {"FACTURE", "IMPAYE", "PAR", "FOURNISSEUR"}},
        {"dettes_echues", "*", "factures_achat", {"FACTURE", "FOURNISSEUR", "ECHU"}},
        {"avances", "clients", "encaissements", {"CLIENT", "AVANCE"}},
        {"avances", "fournisseurs", "decaissements", {"FOURNISSEUR", "AVANCE"}},
        {"factures", "", "factures", {"FACTURE"}},
        {"factures", "dues", "factures", {"FACTURE", "IMPAYE"}},
        {"factures", "BROUILLON", "factures", {"FACTURE", "BROUILLON"}},
        {"factures", "ANNULE", "factures", {"FACTURE", "ANNULE"}},
        {"factures", "PARTIEL", "factures", {"FACTURE", "PARTIEL"}},
        {"factures", "achats", "factures_achat", {"FACTURE", "ACHAT"}},
        {"factures", "devis", "devis", {"DEVIS"}},
        {"factures", "devis_ouverts", "devis", {"DEVIS", "NON_TRANSFORME"}},
        {"alertes_stock", "*", "articles", {"ARTICLE", "SOUS_MINIMUM"}},
        {"articles_en_stock", "epuises", "articles", {"ARTICLE", "EPUISE"}},
        {"articles_en_stock", "*", "stocks", {"STOCK"}},
        {"valeur_stock", "*", "stocks", {"VALEUR"}},
        {"mouvements_stock", "PERTE", "mouvements", {"PERTE"}},
        {"mouvements_stock", "TRANSFERT", "transferts", {"TRANSFERT"}},
        {"mouvements_stock", "*", "mouvements", {"MOUVEMENT"}},
        {"effectif", "clients", "clients", {"CLIENT"}},
        {"effectif", "fournisseurs", "fournisseurs", {"FOURNISSEUR"}},
        {"effectif", "articles", "articles", {"ARTICLE"}},
        {"effectif", "employes", "employes", {"EMPLOYE"}},
        {"fiche_article", "stock", "stocks", {"STOCK"}},
        {"fiche_article", "", "stocks", {"STOCK"}},
        {"fiche_article", "depots", "stocks", {"STOCK", "PAR", "DEPOT"}},
        {"fiche_article", "ventes", "ventes", {"VENTE"}},
        {"fiche_article", "achats", "achats", {"ACHAT"}},
        {"fiche_article", "mouvements", "mouvements", {"MOUVEMENT"}},
        {"fiche_tiers", "activite", "ventes", {"VENTE"}},
        {"fiche_tiers", "articles", "ventes", {"VENTE", "PAR", "ARTICLE"}},
        {"fiche_tiers", "solde", "factures", {"FACTURE", "IMPAYE"}},
        {"fiche_tiers", "paiements", "encaissements", {"ENCAISSE"}},
    };
    if (avant.intention == "liste") return avant;
    const auto cas = std::ranges::find_if(
        CAS, [&](const Cas& c) { return c.outil == avant.intention && (c.champ == "*" || c.champ == avant.champ); });
    if (cas == CAS.end()) return {};
    Demande d = avant;
    d.intention = "liste";
    d.champ = cas->liste;
    if (avant.nom(Entite::FOURNISSEUR) && d.champ == "ventes") d.champ = "achats";
    if (avant.nom(Entite::FOURNISSEUR) && d.champ == "factures") d.champ = "factures_achat";
    if (avant.nom(Entite::FOURNISSEUR) && d.champ == "encaissements") d.champ = "decaissements";
    d.mots = cas->dits;
    if (d.champ == "achats") std::ranges::replace(d.mots, "VENTE", "ACHAT");
    return d;
}

bool du_meme_genre(Entite::Type a, Entite::Type b) {
    const auto tiers = [](Entite::Type t) { return t == Entite::CLIENT || t == Entite::FOURNISSEUR; };
    const auto marchandise = [](Entite::Type t) { return t == Entite::ARTICLE || t == Entite::FAMILLE; };
    return a == b || (tiers(a) && tiers(b)) || (marchandise(a) && marchandise(b));
}

/// Whom a question may refer to, of those who were just told of: « je lui ai acheté » speaks of no rice, and of no client.
std::vector<Entite> referents(const Question& question, const Contexte& contexte, bool marchandise) {
    std::vector<Entite> eux = contexte.nommes     ? *contexte.nommes
                              : contexte.derniere ? contexte.derniere->noms
                                                  : std::vector<Entite>();
    eux.insert(eux.end(), contexte.cites.begin(), contexte.cites.end());
    std::erase_if(eux, [&](const Entite& e) {
        return !question.peut_etre(e.type) || (question.dit_de_quelqu_un() && !e.est_tiers()) ||
               ((marchandise || question.dit("LE")) && !e.est_marchandise());
    });
    return eux;
}

/// Whom the answer before was about, where this one names nobody of his kind.
void reprendre_les_noms(Demande& d, const listes::Liste& liste, const Demande& avant) {
    const std::vector<Entite> dits = d.noms;
    for (const Entite& e : avant.noms)
        if (liste.noms.contains(e.type) &&
            std::ranges::none_of(dits, [&](const Entite& n) { return du_meme_genre(n.type, e.type); }))
            d.noms.push_back(e);
}

/// « Et en valeur », « dont en retard »: what it says takes the place of what was said in the same part.
std::optional<Demande> poursuivre(DatabaseWorker& db, const Demande& nouvelle, const Demande& avant, bool dont) {
    const listes::Liste& liste = *listes::trouver(avant.champ);
    Demande d = nouvelle;
    d.intention = "liste";
    d.champ = avant.champ;
    if (!d.periode) d.periode = avant.periode;
    if (!d.n) d.n = avant.n;
    if (d.textes.empty()) d.textes = avant.textes;
    reprendre_les_noms(d, liste, avant);
    const auto part = [&](const std::string& mot) {
        const auto dans = [&](const auto& colonnes) {
            return std::ranges::any_of(colonnes,
                                       [&](const auto& c) { return std::ranges::count(c.mots, std::string_view(mot)) > 0; });
        };
        if (mot == "PLUS" || mot == "MOINS" || mot == "DERNIER" || mot == "PREMIER" || mot == "CHER" || mot == "PAS_CHER")
            return 1;
        if (mot == "PLUS_DE" || mot == "MOINS_DE") return 2;
        if (mot == "IMPAYE" || mot == "PARTIEL" || mot == "PAYE" || mot == "PAS_UN_FRANC" || mot == "ANNULE" ||
            mot == "BROUILLON")
            return 7;  // it is one of them
        if (dans(liste.filtres)) return 3;
        if (dans(liste.mesures)) return 4;
        if (dans(liste.axes)) return 5;
        if (dans(liste.champs)) return 6;
        return 0;
    };
    // « Et le stock », after the wages, is no more of them.
    const auto autre_sujet = [&](const std::string& mot) {
        return part(mot) == 0 && !std::ranges::count(liste.nomme, mot) &&
               std::ranges::any_of(listes::toutes(), [&](const auto& l) { return std::ranges::count(l.nomme, mot) > 0; });
    };
    if (std::ranges::any_of(nouvelle.mots, autre_sujet)) return {};
    std::vector<std::string> dits;
    for (const std::string& mot : avant.mots)
        if (const int p = part(mot);
            p == 0 || (dont && p == 3) || std::ranges::none_of(nouvelle.mots, [&](const std::string& n) { return part(n) == p; }))
            dits.push_back(mot);
    dits.insert(dits.end(), nouvelle.mots.begin(), nouvelle.mots.end());
    if (std::erase(dits, "TOUS_DEPOTS")) std::erase_if(d.noms, [](const Entite& e) { return e.type == Entite::DEPOT; });
    if (std::ranges::count(dits, "VERS") > std::ranges::count(d.noms, Entite::DEPOT, &Entite::type))
        dits.erase(std::ranges::find(dits, "VERS"));
    d.mots = std::move(dits);
    const bool possible = planifier(liste, d) && (nouvelle.textes.empty() || existent(db, liste, nouvelle.textes));
    return possible ? std::optional(std::move(d)) : std::nullopt;
}

}  // namespace

/// What another tool tells is asked of that one.
static Demande adresser(DatabaseWorker& db, Demande d) {
    if (const std::string_view outil = listes::trouver(d.champ)->outil; !outil.empty()) {
        const auto coupure = std::min(outil.find(':'), outil.size());
        d.intention = outil.substr(0, coupure);
        d.champ = outil.substr(std::min(coupure + 1, outil.size()));
        d.mots.clear();
        // A price is that of one article.
        for (Entite& e : d.noms)
            if (d.intention == "fiche_article" && !e.codes.empty() && !e.code.empty())
                if (const auto lui = entite(db, Entite::ARTICLE, e.code)) e = *lui;
    }
    return d;
}

/// « L'huile ou la farine »: the same is asked of each.
static std::vector<Demande> une_chacun(const Demande& d, const listes::Plan& plan) {
    std::map<Entite::Type, std::vector<Entite>> noms;
    for (const Entite& e : d.noms) noms[e.type].push_back(e);
    std::vector<Demande> demandes;
    for (const auto& [type, siens] : noms)
        if (siens.size() > 1 && !plan.axe && demandes.empty())
            for (const Entite& lui : siens) {
                demandes.push_back(d);
                std::erase_if(demandes.back().noms, [&](const Entite& e) { return e.type == type && e != lui; });
                std::erase_if(demandes.back().mots, [](const std::string& mot) { return mot == "PLUS" || mot == "MOINS"; });
            }
    if (demandes.empty()) demandes.push_back(d);
    return demandes;
}

std::vector<Demande> lire(DatabaseWorker& db, std::string_view question, const Contexte& contexte, const Date& jour) {
    std::optional<Lue> lue;
    try {
        lue = expliquer(db, question, jour, contexte.derniere ? contexte.derniere->periode : std::nullopt);
    } catch (const ErreurMetier&) {  // periods that make no sense together
    }
    if (!lue) return {};
    if (!lue->demande.ignores.empty() &&
        (std::ranges::count(lue->demande.mots, "QUI") || std::ranges::count(lue->demande.mots, "COMBIEN")))
        return {};                                                                   // « qui a saisi » asks for who did that
    if (lue->demande.n) std::ranges::replace(lue->demande.mots, "PREMIER", "PLUS");  // « les trois premiers »
    if (std::ranges::count(lue->demande.mots, "LUI"))                                // « son numéro » is that of his telephone
        std::ranges::replace(lue->demande.mots, "NUMERO", "TELEPHONE");
    const bool de_lui = (std::erase(lue->demande.mots, "LUI") > 0 || lue->le) && lue->mentions.empty();
    // Only « qui » at the beginning or the end asks for people.
    if (std::ranges::count(lue->demande.mots, "QUI") > 1) lue->demande.mots.erase(lue->demande.mots.begin());
    if (std::erase(lue->demande.mots, "DEDANS") && lue->mentions.empty() && lue->demande.mots.size() <= 2) lue->suite = true;
    const bool suite = lue->suite || de_lui;
    // It refers to somebody or something: to no others, and never to all.
    const Question posee(db, question);
    const bool renvoie = de_lui || posee.dit("LUI") || posee.dit("LE");
    const bool en_cours = contexte.derniere && contexte.sans_reponse.empty() && !contexte.chacun;
    const auto vises = referents(posee, contexte, lue->le);
    const auto convient = [&](const Demande& d) {
        return !renvoie || !lue->mentions.empty() || !d.numero.empty() ||
               std::ranges::any_of(d.noms, [&](const Entite& e) { return std::ranges::count(vises, e) > 0; });
    };
    // « Et en mars », after what somebody owes: only a list of things that happened is also that of March.
    const Demande& dite_ici = lue->demande;
    const bool rien_d_autre =
        dite_ici.mots.empty() && dite_ici.textes.empty() && dite_ici.numero.empty() && lue->mentions.empty();
    const bool un_jour = lue->passe || lue->avenir || dite_ici.depuis_jours;
    if (rien_d_autre && !dite_ici.n && !un_jour) return {};  // « et alors »
    if (contexte.derniere && rien_d_autre && un_jour && contexte.derniere->intention != "liste") return {};
    // « En pourcentage », « dépôt sud » and « farine » are said of what came before, and ask for no other list.
    const std::string debut = posee.mots().empty() ? "" : posee.mots().front();
    const auto joue = [&](const char* role) { return Lexique::actuel().joue(debut, role); };
    // « Et les sorties », after money, are none of the stock.
    const bool sorties = posee.a_un("a_double_sens") && posee.dit("MOUVEMENT");
    const bool facon =
        contexte.derniere && !lue->passe && dite_ici.textes.empty() &&
        (lue->mentions.empty() ? dite_ici.mots.size() <= 1 && (sorties || joue("facon") || joue("complement"))
                               : std::ranges::all_of(dite_ici.mots, [](const std::string& mot) { return mot == "VERS"; }));
    // « Elle est échue quand », after an invoice: what is asked of that one.
    if (en_cours && lue->mentions.empty() && !lue->passe && lue->demande.numero.empty() &&
        (suite || lue->demande.mots.size() <= 2))
        lue->demande.numero = contexte.derniere->numero;
    const auto avant = en_cours ? en_liste(*contexte.derniere) : std::nullopt;
    if (suite && !avant && contexte.cites.empty() && lue->demande.numero.empty()) return {};
    // « Combien de sacs », after what no list told, isn't asked of them all.
    constexpr std::size_t TROP_PEU = 2;
    const bool en_conversation = contexte.derniere || !contexte.sans_reponse.empty() || contexte.nommes;
    if (en_conversation && !avant && lue->demande.numero.empty() && lue->demande.mots.size() <= TROP_PEU &&
        lue->mentions.size() <= 1 && !lue->passe && lue->demande.textes.empty())
        return {};

    // Every kind of what it names.
    std::vector<std::vector<Entite>> lectures = {{}};
    for (const auto& mention : lue->mentions) {
        std::vector<std::vector<Entite>> suivantes;
        std::set<Entite::Type> types;
        for (const Entite& e : mention.candidats) types.insert(e.type);
        for (const auto& debut : lectures)
            for (const Entite::Type type : types)
                if (const auto eux = nommes(mention, type); !eux.empty()) {
                    suivantes.push_back(debut);
                    suivantes.back().insert(suivantes.back().end(), eux.begin(), eux.end());
                }
        lectures = std::move(suivantes);
    }
    if (lue->passe) lue->demande.periode = {lue->passe->debut.texte(), lue->passe->fin.texte()};
    constexpr std::size_t COURTE = 3;  // concepts: « combien de clients », after those who owe, counts them
    const auto a_son_sujet = [&](const std::string& mot) {
        const auto& sien = listes::trouver(avant->champ)->nomme;
        return std::ranges::find(sien, mot) != sien.end();
    };
    const bool fragment =
        avant && (suite || (lue->demande.mots.size() <= COURTE && std::ranges::none_of(lue->demande.mots, a_son_sujet)));
    const bool de_la_derniere =
        std::ranges::any_of(lue->demande.mots, [](const std::string& mot) { return mot == "DERNIER" || mot == "PREMIER"; });
    // « La plus belle journée » is that of the sales.
    const auto dit = [&](auto critere) { return std::ranges::any_of(lue->demande.mots, critere); };
    if (!avant && dit([](const std::string& mot) { return mot.starts_with("PAR_"); }) &&
        dit([](const std::string& mot) { return mot == "PLUS" || mot == "MOINS"; }) && lue->demande.mots.size() <= COURTE + 1)
        lue->demande.mots.push_back("VENTE");
    const auto de_ces_jours = [&](Demande d) {  // « et en février », of what expires, is the next one
        if (d.champ == "lots" && lue->avenir) d.periode = {lue->avenir->debut.texte(), lue->avenir->fin.texte()};
        return d;
    };
    std::vector<std::pair<int, Demande>> possibles;
    for (const auto& noms : lectures) {
        Demande dite = lue->demande;
        dite.intention = "liste";
        dite.noms = noms;
        if (fragment && avant)
            if (auto d = poursuivre(db, dite, *avant, question.starts_with("dont")); d && convient(*d))
                return {adresser(db, de_ces_jours(*d))};
        for (const listes::Liste& liste : listes::toutes()) {
            if (facon) break;
            Demande d = dite;
            d.champ = liste.id;
            if (avant && !d.periode && !liste.jour.empty() && !de_la_derniere) d.periode = avant->periode;
            // « La dernière facture », of whom is spoken of.
            if (avant && (suite || fragment || de_la_derniere || (avant->champ == d.champ && !lue->passe)))
                reprendre_les_noms(d, liste, *avant);
            if (de_lui && d.noms.empty() && !contexte.cites.empty() && liste.noms.contains(contexte.cites[0].type))
                d.noms.push_back(contexte.cites[0]);
            if (de_lui && d.noms.empty() && d.numero.empty()) continue;
            const auto plan = planifier(liste, d);
            if (!plan || !convient(d) || (!d.textes.empty() && !existent(db, liste, d.textes))) continue;
            if (!d.numero.empty() && !existe(db, liste, d.numero)) continue;
            const bool a_venir = plan->jour || d.champ == "lots";
            if (d.champ == "lots" && d.periode && d.periode->debut == jour.texte() && d.periode->fin == jour.texte())
                d.periode.reset();  // as they stand today
            if (!a_venir && lue->passe && lue->passe->debut > jour) continue;
            if (lue->avenir && a_venir && d.periode) d.periode = {lue->avenir->debut.texte(), lue->avenir->fin.texte()};
            for (Demande& une : une_chacun(d, *plan)) possibles.emplace_back(plan->accord, adresser(db, std::move(une)));
        }
        if (possibles.empty() && avant && !fragment)
            if (auto d = poursuivre(db, dite, *avant, false); d && convient(*d)) return {adresser(db, de_ces_jours(*d))};
    }
    std::ranges::stable_sort(possibles, std::greater(), &std::pair<int, Demande>::first);
    std::vector<Demande> demandes;
    for (auto& [accord, d] : possibles)
        if (accord == possibles[0].first) demandes.push_back(std::move(d));
    return demandes;
}

std::string libelle(const Demande& demande) {
    const listes::Liste* liste = demande.intention == "liste" ? listes::trouver(demande.champ) : nullptr;
    std::vector<std::string> noms;
    for (const Entite& e : demande.noms) noms.push_back(assistant::libelle(e));
    return (liste ? tr(liste->titre) : assistant::libelle(demande.intention)) + (noms.empty() ? "" : " — " + joindre(noms, ", "));
}

}  // namespace assistant::lecture

#include "services/assistant/suite.h"

#include "base/textes.h"
#include "services/assistant/lecture.h"
#include "services/assistant/lexique.h"
#include "services/assistant/listes.h"
#include "services/assistant/outils.h"
#include "utils/affichage.h"
#include "utils/langues.h"

namespace assistant {
namespace {

bool joue(std::string_view mot, const char* role) {
    return Lexique::actuel().joue(mot, role);
}
bool dit(const Lu& lu, const char* concept_) {
    return std::ranges::count(lu.termes, concept_) > 0;
}
periodes::Jours en_jours(const indicateurs::Periode& periode) {
    return {*Date::lire(periode.debut), *Date::lire(periode.fin)};
}
/// « Le total », « non payées », « par client », « Kombelo »: no subject of its own.
bool precise(const Lu& lu) {
    return std::ranges::all_of(lu.termes, [](const std::string& t) { return t.starts_with('@') || joue(t, "precise"); });
}

/// « Les clients », « par famille »
bool dit_un_genre(const Lu& lu) {
    return std::ranges::any_of(TYPES, [&](const Type& t) { return dit(lu, t.concept_); }) ||
           std::ranges::any_of(lu.termes, [](const std::string& t) { return t.starts_with("NB_"); });
}

/// « Les fournisseurs », after a client
bool dit_un_autre_genre(const Lu& lu, const Entite& e) {
    return (e.type == Entite::CLIENT && dit(lu, "FOURNISSEUR")) || (e.type == Entite::FOURNISSEUR && dit(lu, "CLIENT"));
}

/// « Le mois le plus faible », « la meilleure journée de mars »
bool cherche_des_jours(const Demande& demande) {
    static const std::set<std::string> CLASSE = {"meilleurs_mois", "moins_bons_mois", "meilleurs_jours", "meilleures_semaines"};
    const auto dit = [&](const char* mot) { return std::ranges::count(demande.mots, mot) > 0; };
    return CLASSE.contains(demande.champ) || ((dit("PAR_JOUR") || dit("PAR_MOIS")) && (dit("PLUS") || dit("MOINS")));
}

}  // namespace

periodes::Repere Suite::repere() const {
    const auto montres = contexte_.jours_montres();
    if (!montres || question_.mots().empty()) return jour_;
    const auto [debut, fin] = *montres;
    const auto& mots = question_.mots();
    const auto rien_d_autre = [&] {
        const auto reste = periodes::lire(mots, {jour_, periodes::Jours{debut, fin}}).reste;
        return std::ranges::all_of(Lexique::actuel().lire(reste), [](const auto& terme) {
            return terme.concept_ == Lexique::NEUTRE || terme.concept_ == "TEMPS" || terme.concept_ == "COMBIEN" ||
                   terme.mots[0] == periodes::COUPURE;
        });
    };
    for (std::size_t i = 1; i < mots.size(); ++i)  // « ce jour-là »
        if (mots[i] == "la" && (mots[i - 1] == "jour" || joue(mots[i - 1], "duree")))
            return {jour_, contexte_.jours_cites.value_or(periodes::Jours{debut, fin})};
    if (!joue(mots.front(), "suite") && !rien_d_autre()) return jour_;
    if (question_.a_un("relatif") && question_.a_un("duree") && debut != fin) return std::min(jour_, fin);
    return {jour_, periodes::Jours{debut, fin}};
}

std::vector<Candidat> Suite::candidats(Lu lu) const {
    if (!lu.numero.empty()) std::erase(lu.termes, "LUI");  // « la facture 12 est-elle payée »
    if (lu.termes.size() > 1 && lu.termes.back() == "LUI" && std::ranges::any_of(lu.noms, &Entite::est_tiers))
        lu.termes.pop_back();                                               // « et Awa, elle »
    const bool aussi = lu.termes.size() > 1 && lu.termes.back() == "AVEC";  // « peinture aussi »
    if (aussi) lu.termes.pop_back();
    if (question_.a_un("leur") && !dit_un_genre(lu)) {
        const auto nommes = nommes_avant();
        if (std::ranges::any_of(nommes, std::not_fn(&Entite::est_lieu))) {
            lu.termes.push_back("LUI");
        } else {  // « leur marge », after the best clients, isn't that of all; of whom nobody spoke, it is nobody's
            if (dit(lu, "MARGE") || dit(lu, "QUANTITE")) lu.termes.insert(lu.termes.begin(), "AVEC");  // beside what they sold
            const auto encore = avant() ? Catalogue::actuel().changer(*avant(), lu, jour_) : std::nullopt;
            return encore ? std::vector{*encore} : std::vector<Candidat>();
        }
    }
    if (question_.a_un("eux")) {  // « je leur dois combien »: to the one that was named, else to everybody
        std::erase(lu.termes, "LUI");
        if (std::ranges::any_of(nommes_avant(), &Entite::est_tiers))
            lu.termes.push_back("LUI");
        else if (apres_une_liste() || !contexte_.sans_reponse.empty())  // of each of them, or of those that he couldn't tell
            return {};
    }

    // « Et acheté », after what he couldn't tell of some clients, isn't what the company bought.
    static const std::set<std::string> FAIT = {"achete", "paye", "regle", "vendu", "recu", "livre", "commande"};
    if (!contexte_.sans_reponse.empty() && lu.noms.empty() && !lu.passe && question_.mots().size() <= 2 &&
        FAIT.contains(question_.mots().back()))
        return {};
    if (auto sien = du_document(lu); !sien.empty()) return sien;
    const std::string debut = question_.mots().empty() ? "" : question_.mots().front();
    const bool suite = aussi || question_.a_un("seulement") || joue(debut, "suite");
    if (avant()) {
        if (!avant()->numero.empty() && avant()->noms.empty() && suite && lu.noms.empty() && lu.numero.empty() && !lu.passe)
            return {};  // « et la marge » of an invoice
        if (const auto encore = Catalogue::actuel().changer(*avant(), lu, jour_)) return {*encore};
    }
    if (question_.reprend() && parle() && !dit_un_genre(lu)) return a_la_suite(lu);  // « ceux de décembre »
    if (joue(debut, "sur"))                                                          // « sur les achats », after the VAT
        if (auto suivants = a_la_suite(lu); !suivants.empty()) return suivants;
    if (joue(debut, "ellipse") && lu.noms.empty()) lu.termes.push_back("COMBIEN");  // « réglé », after what he bought
    return precise(lu) || compte_seulement(lu) ? preciser(lu, suite) : de_son_sujet(lu, suite);
}

/// « Combien de clients », after those who are late, counts them; « combien de clients j'ai » doesn't.
bool Suite::compte_seulement(const Lu& lu) const {
    constexpr std::size_t COURTE = 3;  // words
    const auto& mots = question_.mots();
    return lu.termes.size() == 1 && lu.termes[0].starts_with("NB_") &&
           mots.size() <= COURTE + (joue(mots.front(), "suite") || joue(mots.front(), "complement")) &&
           !(avant() && avant()->intention == "effectif");
}

/// Without a subject of its own, it is about the one before, or whom that was about.
std::vector<Candidat> Suite::preciser(const Lu& lu, bool suite) const {
    // « Clients en retard » says all.
    const auto ne_compte_pas = [](const std::string& t) { return !joue(t, "presentation"); };
    const bool entiere = dit_un_genre(lu) && std::ranges::count_if(lu.termes, ne_compte_pas) > 1;
    // « Sorties », after money that went out, is no stock; « impayés », after what we owe, may be those of clients.
    const bool double_sens = question_.a_un("a_double_sens") && lu.noms.empty() && parle();
    auto seuls = lu.noms.empty() ? de_ces_jours(lu) : Catalogue::actuel().repondent(lu, jour_);
    if (entiere && !seuls.empty()) return seuls;
    auto suivants = a_la_suite(lu);
    // « Et les factures », after the cancelled ones, are all of them.
    if (suite && avant() && !seuls.empty()) std::erase_if(suivants, [&](const Candidat& c) { return c.demande == *avant(); });
    if (!suivants.empty()) {
        if (double_sens && !suite) std::ranges::move(seuls, std::back_inserter(suivants));
        return suivants;
    }
    const auto nommes = nommes_avant();
    if (lu.noms.empty())
        if (auto siens = de_qui_on_parle(lu, nommes); !siens.empty()) {
            garder_la_periode(lu, siens);
            return siens;
        }
    if (!parle() || !lu.numero.empty()) return seuls;
    if (lu.noms.empty() && !contexte_.sans_reponse.empty()) return {};  // of those that he couldn't tell
    // « Et de ciment », « par mode », « non payées » and « dépôt central » are no questions by themselves.
    const std::string& debut = question_.mots().front();
    const bool nom_commun =
        lu.noms.empty() && question_.mots().size() > 1 && joue(question_.mots()[suite], "article");  // « et les factures »
    if (joue(debut, "complement") || joue(debut, "facon") || (suite && !nom_commun) || (double_sens && dit(lu, "ENTREE_SORTIE")))
        return {};
    const bool se_suffit =
        lu.noms.empty()
            ? nommes.empty() && std::ranges::any_of(lu.termes, [](const std::string& t) { return joue(t, "se_suffit"); })
            : std::ranges::none_of(lu.noms, &Entite::est_lieu);
    return se_suffit ? seuls : std::vector<Candidat>();
}

/// Of whom it refers to; else of all, and of whom was just named too.
std::vector<Candidat> Suite::de_son_sujet(Lu lu, bool suite) const {
    const auto& catalogue = Catalogue::actuel();
    if (avant() && avant()->champ.starts_with("achat") && !avant()->dits.contains("PRIX_ACHAT") && lu.noms.empty() &&
        !question_.dit("VENTE") && !std::ranges::count(question_.mots(), "vente"))
        std::ranges::replace(lu.termes, "PRIX", "PRIX_ACHAT");  // « à quel prix », after what was bought
    const bool renvoie = dit(lu, "LUI") || dit(lu, "LE");
    const auto nommes = nommes_avant();
    auto siens = de_qui_on_parle(lu, renvoie ? presents() : nommes);
    if (siens.empty() && dit(lu, "LUI") && !contexte_.cites.empty()) siens = de_qui_on_parle(lu, {contexte_.cites[0]});
    // « Il », after who buys most cement, is that client; after what the second one owes, it is the second one.
    const auto un_d_eux = [&](const Entite& e) { return std::ranges::count(contexte_.cites, e) > 0; };
    const bool classes = dit(lu, "LUI") && !contexte_.cites.empty() && !contexte_.nommes && avant() &&
                         std::ranges::none_of(avant()->noms, un_d_eux);
    if (classes && lu.noms.empty()) {
        auto du_premier = de_qui_on_parle(lu, {contexte_.cites[0]});
        // « Son dernier achat », after the articles of a client, is his.
        const bool le_sien = !siens.empty() && !contexte_.cites[0].est_tiers() && std::ranges::any_of(nommes, &Entite::est_tiers);
        if (le_sien) return siens;
        if (!du_premier.empty() || contexte_.cites[0].est_tiers()) siens = std::move(du_premier);
    }
    garder_la_periode(lu, siens);
    // « Stock au dépôt central », after rice; « sorti », after rice, is no money
    const bool lieu = !lu.noms.empty() && std::ranges::all_of(lu.noms, &Entite::est_lieu);
    // « Ça a fait combien », after the tyres, is asked of them.
    const bool cela = !nommes.empty() && question_.mots().front() == "cela";
    if (renvoie || ((lieu || cela || question_.a_un("a_double_sens")) && !siens.empty())) return siens;
    if (question_.a_un("a_double_sens") && lu.noms.empty() && !contexte_.sans_reponse.empty()) return siens;
    auto seuls = suite || lu.noms.empty() ? de_ces_jours(lu) : catalogue.repondent(lu, jour_);
    if (avant() && question_.mots().front() == "cela")  // « ça a coûté combien », after the losses, asks for no expenses
        std::erase_if(seuls, [&](const Candidat& c) { return c.demande.intention != avant()->intention; });
    // « Chez qui on a acheté », after the office supplies: no expense tells it, and the goods of all suppliers aren't those.
    const bool depense = lu.noms.empty() && std::ranges::count(nommes, Entite::CATEGORIE, &Entite::type) > 0;
    if (depense && std::ranges::any_of(seuls, [](const Candidat& c) { return c.demande.intention == "top_fournisseurs"; }))
        return {};
    if (seuls.empty()) {
        if (siens.empty()) siens = de_qui_on_parle(lu, presents());
        // « Tout l'argent de la boutique ça fait combien » says no more of what came before.
        const bool a_part = std::ranges::any_of(lu.termes, [](const std::string& t) { return joue(t, "sujet_a_part"); });
        return siens.empty() && !a_part ? a_la_suite(lu) : siens;
    }
    if (!lu.noms.empty() || lu.qui || question_.a_un("de_tous")) return seuls;
    // « La marge », after what a client bought: his, which nobody tells, and not that of all.
    const auto le_regarde = [&](const Entite& e) {
        return !e.est_lieu() && !dit(lu, TYPES[e.type].concept_) && !dit_un_autre_genre(lu, e) && catalogue.se_dit_de(lu, e.type);
    };
    if (siens.empty() && std::ranges::any_of(nommes, le_regarde)) return {};
    std::ranges::move(seuls, std::back_inserter(siens));
    return siens;
}

/// What was shown last is a list of people, and not of all who owe.
bool Suite::apres_une_liste() const {
    static const std::set<std::string> LISTES = {"top_clients", "top_fournisseurs", "payeurs", "clients_inactifs",
                                                 "nouveaux_clients"};
    return contexte_.derniere && !contexte_.nommes &&
           (LISTES.contains(contexte_.derniere->intention) || contexte_.derniere->intention == "liste");
}

std::vector<Choix> choix_de(const Demande& demande) {
    std::vector<Choix> tous;
    for (const Entite& e : demande.noms) {
        static constexpr Choix::Genre GENRES[] = {Choix::TIERS,       Choix::TIERS,   Choix::MARCHANDISE,
                                                  Choix::MARCHANDISE, Choix::DEPOT,   Choix::CATEGORIE,
                                                  Choix::MODE,        Choix::EMPLOYE, Choix::CAISSE};
        tous.push_back({GENRES[e.type], e.libelle});
    }
    for (const std::string& texte : demande.textes) tous.push_back({Choix::TEXTE, texte});
    if (demande.depuis_jours) tous.push_back({Choix::AGE, tr("de plus de {n} jours", {{"n", *demande.depuis_jours}})});
    const auto en_liste = lecture::en_liste(demande);
    const auto plan = en_liste ? listes::planifier(*listes::trouver(en_liste->champ), *en_liste) : std::nullopt;
    if (!plan) return tous;
    if (plan->borne != listes::Plan::SANS) tous.push_back({Choix::MONTANT, affichage::entier(en_liste->n.value_or(0))});
    for (const listes::Filtre* filtre : plan->filtres) tous.push_back({Choix::ETAT, tr(filtre->titre)});
    return tous;
}

/// What is bought is no sale, nor a ticket an invoice: « les impayées » and « le panier moyen » are of those that were told.
static bool change_de_sujet(const Demande& avant, const Demande& dite) {
    static const std::set<std::string> ACHATS = {"achats", "factures_achat", "decaissements", "fournisseurs",
                                                 "commandes_fournisseurs"},
                                       VENTES = {"ventes", "factures", "encaissements", "clients", "commandes_clients", "devis"};
    const bool d_achat = ACHATS.contains(avant.champ), de_vente = VENTES.contains(avant.champ), ticket = avant.champ == "tickets";
    if (avant.champ != "decaissements" && avant.champ != "fournisseurs" && dite.champ == "depenses")
        return avant.champ != "depenses";
    return (d_achat && (VENTES.contains(dite.champ) || dite.champ == "tickets")) || (de_vente && ACHATS.contains(dite.champ)) ||
           (ticket && dite.champ == "factures");
}

/// « Matin », of « ce matin »; nothing where it says two periods, which is another thing.
static std::string temps_inconnu(DatabaseWorker& db, const std::string& question, const Date& jour) {
    try {
        return Question(db, question).mots_de("TEMPS", jour);
    } catch (const ErreurMetier&) {
        return {};
    }
}

std::vector<Choix> Suite::oublis(const Reponse& reponse) const {
    constexpr std::size_t COURTE = 4;  // words
    if (!reponse.contexte.derniere || !reponse.contexte.derniere->numero.empty() || question_.mots().empty()) return {};
    const bool suite = joue(question_.mots().front(), "suite");
    const bool de_cela = (std::ranges::count(question_.mots(), "cela") || question_.dit("RUPTURE")) &&
                         question_.mentions().empty();  // « ça fait une perte de », « il manque quoi »
    const bool sans_sujet = de_cela || question_.a_un("seulement") || question_.a_un("leur") || question_.a_un("eux") ||
                            question_.a_un("lequel") || question_.reprend() || !question_.a_son_sujet(jour_) ||
                            question_.precise();
    if (!sans_sujet && !suite && question_.mots().size() > COURTE) return {};
    if (!sans_sujet && !question_.mentions().empty()) return {};  // « et le stock de ciment » says all
    // « Son téléphone », after who buys most cement: he stands for all that chose him.
    if (std::ranges::any_of(reponse.contexte.derniere->noms,
                            [&](const Entite& e) { return std::ranges::count(contexte_.cites, e) > 0; }))
        return {};

    std::vector<Choix> avant, dits;
    const auto ajouter = [](std::vector<Choix>& a, const Demande& demande) {
        std::ranges::move(choix_de(demande), std::back_inserter(a));
    };
    for (const Entite& e : contexte_.nommes.value_or(std::vector<Entite>())) ajouter(avant, {.noms = {e}});
    if (contexte_.derniere && !contexte_.nommes) ajouter(avant, *contexte_.derniere);
    for (const Demande& une : reponse.contexte.chacun ? reponse.contexte.choix : std::vector{*reponse.contexte.derniere})
        ajouter(dits, une);
    const auto d_ici = lecture::en_liste(*reponse.contexte.derniere);
    const std::string texte = francais::phrase(reponse.perimetre + " " + reponse.texte);
    // « Les trois plus grosses », after what is owed to suppliers: the same figure is of the same state.
    const Demande& dite = *reponse.contexte.derniere;
    const bool du_meme_outil = contexte_.derniere && dite.intention != "liste" &&
                               dite.intention == contexte_.derniere->intention && dite.champ == contexte_.derniere->champ;
    std::erase_if(avant, [&](const Choix& c) {
        if (c.genre == Choix::ETAT && du_meme_outil) return true;
        // « Et les achats », after what is unpaid, are all of them; and some tools tell of one state alone.
        // So do a record and what he paid: « son téléphone », « son dernier paiement », after what he owes.
        static const std::set<std::string> SANS_ETAT = {"clients", "encaissements", "decaissements"};
        if (c.genre == Choix::ETAT && (!sans_sujet || !d_ici || (SANS_ETAT.contains(d_ici->champ) && !d_ici->noms.empty())))
            return true;
        if (c.genre == Choix::AGE && !sans_sujet) return true;
        if (c.genre == Choix::MONTANT && !sans_sujet && !suite) return true;
        return std::ranges::count(dits, c.genre, &Choix::genre) > 0 || texte.find(francais::phrase(c.dit)) != texte.npos;
    });
    // « Il manque quoi », after the order of one among many, isn't asked of all goods.
    if (de_cela && contexte_.nommes && contexte_.nommes->empty() && reponse.perimetre.empty())
        avant.push_back({Choix::TIERS, ""});
    // « Qui a acheté », after « ce matin », of which he knows nothing, isn't who ever did.
    if (!contexte_.sans_reponse.empty() && !contexte_.jours_dits && (sans_sujet || !suite) && !reponse.contexte.derniere->periode)
        if (const std::string quand = temps_inconnu(db_, contexte_.sans_reponse, jour_); !quand.empty())
            avant.push_back({Choix::PERIODE, quand});
    auto d_avant = contexte_.derniere ? lecture::en_liste(*contexte_.derniere) : std::nullopt;
    if (contexte_.derniere && contexte_.derniere->intention == "delais")  // when they were paid, or paid us
        d_avant = {.champ = contexte_.derniere->champ == "fournisseurs" ? "fournisseurs" : "clients"};
    if (d_avant && d_ici && sans_sujet && !question_.dit("CLIENT") && !question_.dit("FOURNISSEUR") &&
        change_de_sujet(*d_avant, *d_ici))
        avant.push_back({Choix::SUJET, tr(listes::trouver(d_avant->champ)->titre)});
    return avant;
}

bool Suite::parle() const {
    return contexte_.derniere || contexte_.nommes || !contexte_.sans_reponse.empty();
}

const Demande* Suite::avant() const {
    return contexte_.derniere && !contexte_.nommes && contexte_.sans_reponse.empty() && !contexte_.chacun ? &*contexte_.derniere
                                                                                                          : nullptr;
}

std::vector<Entite> Suite::nommes_avant() const {
    if (contexte_.chacun) return {};  // several, and none of them
    std::vector<Entite> eux = contexte_.nommes     ? *contexte_.nommes
                              : contexte_.derniere ? contexte_.derniere->noms
                                                   : std::vector<Entite>();
    std::set<Entite::Type> vus, plusieurs;  // of two clients, none is the one that is spoken of
    for (const Entite& e : eux)
        if (!vus.insert(e.type).second) plusieurs.insert(e.type);
    std::erase_if(eux, [&](const Entite& e) { return plusieurs.contains(e.type); });
    return eux;
}

/// What it doesn't say is what was said before: « non payées », after the sales of May; « à Kombelo ».
std::vector<Candidat> Suite::a_la_suite(const Lu& lu) const {
    if (!avant() || (lu.termes.empty() && !lu.passe && !lu.n && !lu.qui)) return {};
    const Demande& avant = *this->avant();
    const Intention* precedente = Catalogue::actuel().intention(avant.sujet);
    if (!precedente || precedente->outil == "piece") return {};  // what is asked of a document is asked above
    Lu complet = lu;
    // « Les impayées », after what a client bought last: all that he owes.
    const bool du = dit(lu, "ECHU") || dit(lu, "NON_PAYE") || dit(lu, "RESTE_A_PAYER") || dit(lu, "PARTIEL");
    const auto dite = avant.periode_supposee && du ? std::nullopt : avant.periode;
    if (!lu.passe && dite) (precedente->complete ? complet.echeances : complet.passe) = en_jours(*dite);
    if (!lu.n && precedente->prend("n") && precedente->parametres["n"].value("obligatoire", false)) complet.n = avant.n;
    for (const Entite& e : avant.noms)  // « tous les clients » and « en tout » are of no single one
        if (!dit(lu, TYPES[e.type].concept_) && !(e.est_lieu() && dit(lu, "TOTAL")) &&
            std::ranges::none_of(lu.noms, [&](const Entite& n) {
                return n.type == e.type || (n.est_tiers() && e.est_tiers()) || (n.est_marchandise() && e.est_marchandise());
            })) {
            complet.noms.push_back(e);
            complet.termes.push_back(TYPES[e.type].marque);
        }
    auto candidats = Catalogue::actuel().ajouter(avant, complet, jour_);
    if (candidats.empty() && precedente->complete && !lu.echeances) {  // « déjà en retard », after what falls due in June
        complet.echeances.reset();
        candidats = Catalogue::actuel().ajouter(avant, complet, jour_);
    }
    // What only knows today doesn't answer for December.
    if (!lu.passe && dite && !precedente->complete)
        std::erase_if(candidats, [](const Candidat& c) { return !c.intention->prend("debut") || c.intention->complete; });
    for (Candidat& c : candidats) {
        const auto reprendre = [&](auto& champ, const auto& ancien, const char* parametre) {
            if (!champ && c.intention->prend(parametre)) champ = ancien;
        };
        if (!lu.passe && c.intention->complete == precedente->complete) {
            reprendre(c.demande.depuis_jours, avant.depuis_jours, "depuis_jours");
            reprendre(c.demande.horizon_jours, avant.horizon_jours, "horizon_jours");
        }
        reprendre(c.demande.n, avant.n, "n");
        if (c.intention->prend("mesure") && c.demande.mesure == indicateurs::Tri::CA && !mesure_dite(lu))
            c.demande.mesure = avant.mesure;
        if (c.intention->prend("en_stock")) c.demande.en_stock |= avant.en_stock;
        if (c.intention->outil == avant.intention)
            c.demande.colonnes.insert(c.demande.colonnes.begin(), avant.colonnes.begin(), avant.colonnes.end());
    }
    // « Et les factures », after the cancelled ones, and « et le stock », after the cash, ask for something else.
    if (joue(question_.mots().front(), "suite") && !lu.passe && !dit(lu, "HT") && !dit(lu, "TTC"))
        std::erase_if(candidats, [&](const Candidat& c) {
            Demande sans = c.demande;
            sans.dits = avant.dits;
            return sans == avant;
        });
    return candidats;
}

/// « Est-elle payée », after an invoice, or with one on the screen.
std::vector<Candidat> Suite::du_document(Lu lu) const {
    const bool dite = avant() && !avant()->numero.empty();
    const bool ici = std::erase(lu.termes, "CE_DOCUMENT") > 0;
    const std::string numero = dite ? avant()->numero : contexte_.ecran.fiche == Ecran::DOCUMENT ? contexte_.ecran.cle : "";
    if (numero.empty() || !lu.numero.empty() || !lu.noms.empty() || lu.passe || (lu.termes.empty() && !lu.qui)) return {};
    if (question_.a_un("d_autres")) return {};  // « ses factures »
    const bool de_lui = std::erase(lu.termes, "LUI") > 0;
    if (de_lui && (question_.dit_de_quelqu_un() || (!dite && !ici))) return {};  // « combien il me doit », before an invoice
    if (lu.termes.empty()) lu.termes.push_back("CLIENT");                        // « à qui »
    lu.numero = numero;
    lu.termes.push_back(DOCUMENT);
    return Catalogue::actuel().repondent(lu, jour_);
}

std::vector<Candidat> Suite::de_qui_on_parle(const Lu& lu, const std::vector<Entite>& presents) const {
    Lu complet = lu;
    if (complet.termes.size() > 1) std::erase(complet.termes, "ARGENT");  // « ça a fait combien d'argent »
    const bool lui = std::erase(complet.termes, "LUI") > 0,
               marchandise = std::erase(complet.termes, "LE") > 0;  // « je l'achète »
    // « Et à tous », « le total », « et lui »: nothing is asked about him.
    if (std::ranges::all_of(complet.termes, [](const std::string& t) {
            return t.starts_with('@') || joue(t, "presentation") || std::ranges::count(TYPES, t, &Type::concept_) > 0;
        }))
        return {};
    // « Je lui ai vendu combien de riz »: he isn't the rice, nor what was spoken of before.
    const bool quelqu_un = question_.dit_de_quelqu_un() && std::ranges::none_of(lu.noms, &Entite::est_tiers);
    const bool nommee = std::ranges::any_of(lu.noms, &Entite::est_marchandise);
    if ((marchandise ? nommee : lui && !lu.noms.empty()) && !quelqu_un)  // "Kombelo, il doit combien"
        if (auto siens = Catalogue::actuel().repondent(complet, jour_); !siens.empty()) return siens;
    std::vector<Entite> possibles;
    for (const Entite& e : presents) {
        if (std::ranges::count(lu.noms, e.type, &Entite::type)) continue;
        if (dit_un_autre_genre(lu, e)) continue;
        if (marchandise && e.type != Entite::ARTICLE && e.type != Entite::FAMILLE) continue;
        if (quelqu_un && !e.est_tiers()) continue;
        if (!question_.peut_etre(e.type)) continue;
        possibles.push_back(e);
    }
    // Of all of them together; else of one, where the others have nothing to do with it: « et la marge », after the rice of a
    // client, isn't that of the rice.
    const auto avec = [&](const std::vector<Entite>& eux) {
        Lu d_eux = complet;
        for (const Entite& e : eux) {
            d_eux.noms.push_back(e);
            d_eux.termes.push_back(TYPES[e.type].marque);
            std::erase(d_eux.termes, TYPES[e.type].concept_);
        }
        return Catalogue::actuel().repondent(d_eux, jour_);
    };
    if (possibles.size() > 1)
        if (auto siens = avec(possibles); !siens.empty()) return siens;
    for (const Entite& e : possibles) {
        const auto le_regarde = [&](const Entite& autre) {
            return autre != e && Catalogue::actuel().se_dit_de(complet, autre.type);
        };
        if (std::ranges::any_of(possibles, le_regarde)) continue;
        if (auto siens = avec({e}); !siens.empty()) return siens;
    }
    return {};
}

/// By itself, of the days that are spoken of.
std::vector<Candidat> Suite::de_ces_jours(Lu lu) const {
    auto seuls = Catalogue::actuel().repondent(lu, jour_);
    // « Et les dettes », after what clients owed on the last of December: on that day too.
    const Intention* avant = contexte_.derniere ? Catalogue::actuel().intention(contexte_.derniere->sujet) : nullptr;
    if (avant && (avant->complete || avant->alors()) && !lu.passe && contexte_.derniere->periode &&
        contexte_.derniere->periode->fin < jour_.texte()) {
        lu.passe = lu.echeances = en_jours(*contexte_.derniere->periode);
        auto alors = Catalogue::actuel().repondent(lu, jour_);
        std::erase_if(alors, [](const Candidat& c) { return !c.intention->complete && !c.intention->alors(); });
        if (!alors.empty()) return alors;
        lu.passe = lu.echeances = {};
    }
    if (seuls.empty() && !lu.passe && contexte_.derniere && contexte_.derniere->periode) {  // « et les devis », which need some
        lu.passe = en_jours(*contexte_.derniere->periode);
        seuls = Catalogue::actuel().repondent(lu, jour_);
        std::erase_if(seuls, [](const Candidat& c) {  // how the stock was then is no answer to « il reste »
            return !c.intention->prend("debut") || c.intention->alors();
        });
    }
    garder_la_periode(lu, seuls);
    return seuls;
}

/// Of a question that says none, in the middle of a conversation.
void Suite::garder_la_periode(const Lu& lu, std::vector<Candidat>& candidats) const {
    std::optional<indicateurs::Periode> periode;
    if (contexte_.jours_dits)
        periode = {contexte_.jours_dits->debut.texte(), contexte_.jours_dits->fin.texte()};
    else if (const auto montres = contexte_.jours_montres())  // « sur quelles ventes », after the VAT to pay
        periode = {montres->debut.texte(), montres->fin.texte()};
    if (!periode || lu.passe || periode->debut > jour_.texte()) return;
    // « On avait fait quoi comme chiffre », after the weakest month: in that one.
    const bool trouvee = !contexte_.jours_dits && contexte_.jours_cites && cherche_des_jours(*contexte_.derniere);
    for (Candidat& c : candidats)
        if (c.intention->prend("debut") && !c.intention->complete)
            c.demande.periode =
                trouvee && !cherche_des_jours(c.demande)
                    ? indicateurs::Periode{contexte_.jours_cites->debut.texte(), contexte_.jours_cites->fin.texte()}
                    : *periode;
}

/// Whose record or document is before him, or was just told of.
const std::optional<Entite>& Suite::affiche() const {
    if (affiche_) return *affiche_;
    std::optional<Entite>& lui = affiche_.emplace();
    const Ecran& ecran = contexte_.ecran;
    if (contexte_.derniere && !contexte_.derniere->numero.empty())
        lui = outils::tiers_du_document(db_, contexte_.derniere->numero);
    else if (ecran.fiche == Ecran::DOCUMENT)
        lui = outils::tiers_du_document(db_, ecran.cle);
    if (ecran.fiche == Ecran::CLIENT) lui = entite(db_, Entite::CLIENT, ecran.cle);
    if (ecran.fiche == Ecran::FOURNISSEUR) lui = entite(db_, Entite::FOURNISSEUR, ecran.cle);
    return lui;
}

std::vector<Entite> Suite::presents() const {
    if (contexte_.nommes) return *contexte_.nommes;
    std::vector<Entite> tous = nommes_avant();
    if (const auto& lui = affiche(); lui && std::ranges::none_of(tous, &Entite::est_tiers)) tous.push_back(*lui);
    return tous;
}

}  // namespace assistant

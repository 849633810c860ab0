#include "services/assistant/assistant.h"

#include "base/textes.h"
#include "modules/tiers_model.h"
#include "services/aide/aide_index.h"
#include "services/assistant/aide_reponses.h"
#include "services/assistant/catalogue.h"
#include "services/assistant/comprehension.h"
#include "services/assistant/ecrans.h"
#include "services/assistant/historique.h"
#include "services/assistant/lecture.h"
#include "services/assistant/lexique.h"
#include "services/assistant/listes.h"
#include "services/assistant/motif.h"
#include "services/assistant/outils.h"
#include "services/assistant/question.h"
#include "services/assistant/recit.h"
#include "services/assistant/suite.h"
#include "services/assistant/usage.h"
#include "services/droits/rbac.h"
#include "services/rapports/indicateurs.h"
#include "utils/affichage.h"
#include "utils/journal.h"

namespace assistant {
namespace {

using std::chrono::steady_clock;

constexpr std::size_t QUESTION_MAX = 500;      // characters: each word is held against all names, letter by letter
constexpr std::chrono::minutes PAUSE_MAX{10};  // a longer one ends the conversation

const Journal LOG("services.assistant");

std::string demandeur(const DatabaseWorker& db) {
    return rbac().current_login() + "@" + db.conn_params().texte("host") + "/" + db.conn_params().texte("database");
}

/// What he may ask, with examples of how.
std::string capacites(DatabaseWorker& db) {
    static constexpr std::pair<const char*, const char*> EXEMPLES[] = {
        {"top_articles", a_traduire("les meilleures ventes : « top 5 articles ce mois »")},
        {"top_clients", a_traduire("vos meilleurs clients : « mes meilleurs clients cette année »")},
        {"ca_periode", a_traduire("le chiffre d'affaires : « CA ce mois »")},
        {"resultat", a_traduire("le résultat : « résultat du mois dernier »")},
        {"depenses", a_traduire("les dépenses : « mes dépenses ce mois »")},
        {"creances_echues", a_traduire("les impayés : « mes créances échues »")},
        {"dettes_echues", a_traduire("ce que vous devez : « mes dettes échues »")},
        {"alertes_stock", a_traduire("les alertes de stock : « quels articles sont en rupture ? »")},
        {"clients_inactifs", a_traduire("les clients inactifs : « clients sans achat depuis 90 jours »")},
        {"articles_invendus", a_traduire("les articles invendus : « articles invendus »")},
        {"ca_par_famille", a_traduire("le CA par famille : « CA par famille ce mois »")},
        {"lots_peremption", a_traduire("les lots qui périment : « produits bientôt périmés »")},
        {"solde_caisse", a_traduire("le solde des caisses : « solde caisse actuel »")},
    };
    std::vector<std::string> lignes = {tr("Je peux :"), "• " + tr("chercher une fiche tiers : « téléphone du client Kombelo »"),
                                       "• " + tr("expliquer une procédure : « comment faire un avoir ? »")};
    const std::size_t sans_chiffres = lignes.size();
    for (const auto& [intention, exemple] : EXEMPLES)
        if (outils::refus(db, intention).empty()) lignes.push_back("• " + tr(exemple));
    if (lignes.size() == sans_chiffres) lignes.push_back(tr("Aucun outil de chiffres n'est ouvert avec vos droits actuels."));
    return joindre(lignes, "\n");
}

std::optional<Reponse> bavarder(DatabaseWorker& db, const std::string& phrase, Contexte& contexte) {
    const auto est = [&](std::initializer_list<std::string_view> textes) {
        return std::ranges::find(textes, phrase) != textes.end();
    };
    if (phrase.empty()) return Reponse{.texte = tr("Posez-moi une question."), .statut = Statut::CLARIFICATION};
    if (est({"bonjour", "salut", "bonsoir", "coucou"}))
        return Reponse{tr(
            "Bonjour ! Posez-moi une question : « CA ce mois », « mes meilleurs clients » ou « téléphone du client Kombelo ».")};
    if (est({"merci", "merci beaucoup", "ok merci", "merci pour tout", "ok", "d accord", "parfait", "super", "au revoir"}))
        return Reponse{tr("Avec plaisir !")};
    if (est({"aide", "que sais tu faire", "que peux tu faire", "tu peux faire quoi", "tu sais faire quoi", "tu fais quoi",
             "qui es tu", "tu es qui"}))
        return Reponse{capacites(db)};
    if (!est({"nouvelle question"})) return {};
    contexte = {};
    return Reponse{tr("Posez votre nouvelle question.")};
}

/// « 2 », « le 2 », « le deuxième » after numbered choices.
std::optional<int> numero_choisi(std::string_view question) {
    static constexpr std::string_view RANGS[] = {"premier", "deuxieme", "troisieme", "quatrieme", "cinquieme"};
    francais::Mots mots = francais::mots(question);
    std::erase_if(mots, [](const std::string& m) { return francais::est_vide(m) || m == "numero" || m == "choix"; });
    if (mots.size() != 1) return {};
    const auto rang = std::ranges::find(RANGS, francais::singulier(mots[0]));
    return rang != std::end(RANGS) ? static_cast<int>(rang - RANGS) + 1 : francais::nombre_en_lettres(mots[0]);
}

Reponse montrer(DatabaseWorker& db, const Demande& demande, const Date& jour, std::optional<double> confiance = {}) {
    Reponse reponse = outils::executer(db, demande, jour);
    reponse.intention = demande.intention;
    reponse.confiance = confiance;
    if (!reponse.contexte.derniere) reponse.contexte.derniere = demande;
    if (!reponse.piece.empty()) reponse.contexte.derniere->numero = reponse.piece;  // « elle est de combien »
    return reponse;
}

/// « De l'année » or « du premier trimestre », in January, may mean those of the year that has just ended: both are told.
Reponse avec_l_annee_finie(DatabaseWorker& db, Reponse reponse, std::string_view question, const Date& jour) {
    const auto& demande = reponse.contexte.derniere;
    const std::string dite = " " + joindre(en_clair(question), " ") + " ";
    const auto dit = [&](const char* mots) { return dite.find(mots) != dite.npos; };
    const int mois = dit(" l annee ") ? 12 : dit(" semestre ") || dit(" s1 ") ? 6 : dit(" trimestre ") || dit(" t1 ") ? 3 : 0;
    const bool la_presente = dit(" debut ") || dit(" cours ") || dit(" ce ");
    if (!mois || la_presente || reponse.statut != Statut::OK || !demande || !demande->periode || jour.mois > 1 ||
        demande->periode->debut != Date{jour.annee}.texte() || demande->periode->fin != jour.texte())
        return reponse;
    Demande finie = *demande;
    // « Le premier trimestre » is that of a year, « le trimestre » the one that is over.
    const bool premiere = mois == 12 || dit(" premier ") || dit(" 1er ") || dit(" s1 ") || dit(" t1 ");
    const Date debut{jour.annee - 1, premiere ? 1 : 13 - mois};
    finie.periode = {debut.texte(), debut.plus_mois(mois - 1).fin_de_mois().texte()};
    if (const Reponse avant = outils::executer(db, finie, jour); avant.statut == Statut::OK && !avant.rien) {
        reponse.texte += "\n" + tr("Et en {annee} :", {{"annee", std::to_string(jour.annee - 1)}}) + "\n" + avant.texte;
        if (reponse.rien) reponse.contexte.derniere = finie;  // what follows goes on with the one that says something
    }
    return reponse;
}

/// It speaks of some whom he can't tell from others.
Reponse demander_de_qui() {
    return {.texte = tr("De qui ou de quoi parlez-vous ? Citez leurs noms."), .statut = Statut::CLARIFICATION};
}

/// What a question says besides, and the figure doesn't, is never passed over in silence. With `question`, words that it was
/// rewritten with aren't shown: nobody typed them.
Reponse dire_ce_qui_manque(Reponse reponse, const std::string& mots, std::string_view question = {}) {
    if (mots.empty() || reponse.statut != Statut::OK) return reponse;
    auto siens = decouper(mots, ", ");
    if (!question.empty())
        std::erase_if(siens, [dite = francais::phrase(question)](const std::string& mot) { return dite.find(mot) == dite.npos; });
    reponse.texte += "\n" + (siens.empty() ? tr("Je n'ai tenu compte que d'une partie de votre question.")
                                           : tr("Je n'ai pas tenu compte de « {mot} ».", {{"mot", joindre(siens, ", ")}}));
    return reponse;
}

/// A question about a document that nothing else answers: all that is known of it, and what the question says besides. One that
/// was told of before is meant where nothing else is said.
std::optional<Reponse> dire_la_piece(DatabaseWorker& db, const Question& posee, const Contexte& contexte, const Date& jour) {
    const std::string avant = contexte.derniere && contexte.sans_reponse.empty() ? contexte.derniere->numero : "";
    const std::string& numero = posee.dit_un_document() ? posee.document() : avant;
    if (numero.empty()) return {};
    const Intention& piece = *Catalogue::actuel().intention("piece");
    std::vector<std::string> restants;
    for (const Lexique::Terme& t : Lexique::actuel().lire(posee.mots()))
        if (const std::string& mot = t.mots[0]; t.concept_ != Lexique::NEUTRE && mot != DOCUMENT && !francais::est_vide(mot) &&
                                                !Lexique::actuel().joue(mot, "de_la_piece") &&
                                                !piece.facultatifs.contains(t.concept_))
            restants.push_back(marque_un_nom(mot) ? posee.mentions()[mot.size() - 1].mots : joindre(t.mots, " "));
    if (!posee.dit_un_document() && !restants.empty()) return {};
    return dire_ce_qui_manque(montrer(db, {.intention = "piece", .numero = numero}, jour), joindre(restants, ", "));
}

/// Nothing but « comment ça marche ? » or « à quoi sert cet écran ? ».
bool sur_l_ecran(std::string_view question) {
    return std::ranges::all_of(Lexique::actuel().lire(en_clair(question)), [](const Lexique::Terme& t) {
        return t.concept_ == Lexique::NEUTRE || t.concept_ == "AIDE" || t.concept_ == "DEFINITION" || t.concept_ == "ECRAN";
    });
}

/// « Deux fiches pour le même marteau »: the manual knows no hammers, but articles.
std::string en_general(DatabaseWorker& db, const std::string& question) {
    static const std::map<Entite::Type, std::string> GENRES = {{Entite::CLIENT, "client"},
                                                               {Entite::FOURNISSEUR, "fournisseur"},
                                                               {Entite::ARTICLE, "article"},
                                                               {Entite::DEPOT, "dépôt"},
                                                               {Entite::EMPLOYE, "employé"}};
    Question posee(db, question);
    posee.nommer();
    std::string phrase = " " + francais::phrase(question) + " ";
    for (const Noms::Mention& m : posee.mentions())
        if (const auto genre = GENRES.find(m.candidats[0].type);
            genre != GENRES.end() && std::ranges::none_of(decouper(m.mots, " "), aide_index::est_dit))
            phrase = remplacer(phrase, " " + m.mots + " ", " " + genre->second + " ");
    return phrase;
}

std::optional<Reponse> chercher_dans_le_manuel(DatabaseWorker& db, const std::string& question, const Contexte& contexte) {
    return aide_reponses::repondre(en_general(db, question), contexte.ecran.rubrique, contexte.usage);
}

/// It was understood, but for which of these soaps is meant.
bool choisit_un_nom(const Reponse& retour) {
    return std::ranges::any_of(retour.contexte.choix, [](const Demande& demande) { return !demande.noms.empty(); });
}

/// « Le riz et le ciment ensemble »: what they come to, where each has a figure of the same kind. Empty else.
std::string dire_le_total(std::string_view question, const std::vector<Demande>& demandes, const std::vector<Reponse>& reponses) {
    static const Motif ENSEMBLE(R"(\b(?:ensemble|au total|en tout|total|somme|cumul|additionne)\b)");
    const auto pareille = [&](const Demande& d) {
        return d.intention == demandes[0].intention && d.champ == demandes[0].champ && d.noms.size() == 1 &&
               d.noms[0].type != Entite::EMPLOYE;
    };
    if (!ENSEMBLE.chercher(francais::phrase(question)) || !std::ranges::all_of(demandes, pareille)) return {};
    double total = 0;
    for (const Reponse& r : reponses) {
        if (!r.montant) return {};
        total += *r.montant;
    }
    return tr_valeur(tr("Ensemble"), affichage::argent(total));
}

/// « Stock du riz », where there are three: a line for each. One of them may still be chosen.
Reponse dire_chacun(DatabaseWorker& db, Reponse choix, std::size_t autres, const Date& jour, std::string_view question = "") {
    std::vector<std::string> lignes;
    std::vector<Reponse> reponses;
    const auto demander = [&] {
        reponses.clear();
        for (const Demande& demande : choix.contexte.choix) reponses.push_back(outils::executer(db, demande, jour));
    };
    demander();
    // Told beside each other, they are about the same days.
    if (std::ranges::any_of(reponses, [&](const Reponse& r) { return r.periode != reponses[0].periode; }) &&
        std::ranges::none_of(choix.contexte.choix, [](const Demande& d) { return d.periode.has_value(); })) {
        for (Demande& demande : choix.contexte.choix) demande.periode = {jour.plus_mois(-12).texte(), jour.texte()};
        demander();
    }
    for (const Reponse& une : reponses) {
        // What it says of this one: « Janvier : rien pour l'instant » may stand before.
        const auto dites = decouper(une.texte, "\n");
        const auto sienne = std::ranges::find_if(dites, [&](const std::string& l) { return l.starts_with(une.perimetre); });
        std::string ligne = une.perimetre.empty() ? une.texte : sienne == dites.end() ? dites.front() : *sienne;
        if (ligne == une.perimetre) ligne += " — " + joindre({dites.begin() + 1, dites.end()}, ", ");  // a record
        if (une.statut != Statut::OK) return choix.texte.empty() ? une : choix;                        // he chooses one
        if (ligne.ends_with(':')) {
            // Of many, what comes first is enough; of two or three, all of it is told.
            constexpr std::size_t PEU = 3;
            std::vector<std::string> detail = {std::ranges::find(dites, ligne) + 1, dites.end()};
            if (reponses.size() > PEU && detail.size() > PEU) detail.resize(PEU), detail.emplace_back("…");
            ligne += "\n    " + joindre(detail, "\n    ");
        }
        Demande& la_sienne = choix.contexte.choix[static_cast<std::size_t>(&une - reponses.data())];
        if (la_sienne.champ == "depots" || la_sienne.intention == "ventes_par_mois" ||
            (la_sienne.intention == "liste" && ligne.find('\n') == ligne.npos))
            for (const std::string& depot : dites)
                if (depot.starts_with("• ")) ligne += "\n    " + depot;
        if (!une.dont.empty()) ligne += "\n    " + tr("Dont {article}", {{"article", decouper(une.dont, "\n").front()}});
        // « Qu'est-ce que j'ai acheté », after a supplier: his, and beside it those of all.
        const bool de_tout =
            une.perimetre.empty() && std::ranges::any_of(reponses, [](const Reponse& r) { return !r.perimetre.empty(); });
        if (de_tout) ligne = tr("Toute l'entreprise") + " — " + ligne;
        lignes.push_back("• " + (ligne.find(une.perimetre) != ligne.npos ? ligne : une.perimetre + " — " + ligne));
        if (une.contexte.derniere) la_sienne = *une.contexte.derniere;  // « et le mois d'avant » is the one before those told
    }
    if (autres)
        lignes.push_back(tr("Il y en a {n} autres.", {{"n", autres}}));
    else if (const std::string total = dire_le_total(question, choix.contexte.choix, reponses); !total.empty())
        lignes.push_back(total);
    choix.texte = joindre(lignes, "\n");
    choix.statut = Statut::OK;
    choix.contexte.derniere = choix.contexte.choix[0];
    choix.contexte.chacun = true;
    return choix;
}

/// Read in several ways, each is told: the invoices of a client, and those of the supplier who bears his name.
Reponse repondre_par_liste(DatabaseWorker& db, const std::string& question, std::vector<Demande> demandes, const Date& jour) {
    auto ignores = demandes[0].ignores;
    ignores.insert(ignores.end(), demandes[0].nuances.begin(), demandes[0].nuances.end());
    const auto sans_eux = [&](Reponse r) { return dire_ce_qui_manque(std::move(r), joindre(ignores, ", "), question); };
    if (demandes.size() == 1) return sans_eux(avec_l_annee_finie(db, montrer(db, demandes[0], jour), question, jour));
    Reponse choix{.texte = tr("Je ne suis pas sûr de comprendre. Vouliez-vous dire :"), .statut = Statut::CLARIFICATION};
    for (const Demande& d : demandes) choix.choix.push_back(lecture::libelle(d));
    const Demande premiere = demandes[0];
    choix.contexte.choix = std::move(demandes);
    Reponse r = dire_chacun(db, std::move(choix), 0, jour, question);
    if (r.statut == Statut::OK) r.contexte.derniere = premiere;  // what follows goes on with it
    return sans_eux(std::move(r));
}

/// « Quelle catégorie a le plus augmenté »: of two tables that tell all there is.
std::string dire_les_ecarts(const Tableau& recent, const Tableau& ancien) {
    std::map<std::string, double> ecarts;
    for (const auto& ligne : recent.lignes) ecarts[ligne.valeurs.front().texte()] += ligne.valeurs.back().reel();
    for (const auto& ligne : ancien.lignes) ecarts[ligne.valeurs.front().texte()] -= ligne.valeurs.back().reel();
    return outils::dire_les_ecarts(ecarts, affichage::argent);
}

/// « Ventes de mai et de mars »: the line of each that tells the figure, and what the later one has more. Two rankings are told
/// whole.
Reponse comparer(DatabaseWorker& db, const Contexte& contexte, const Date& jour, bool total) {
    const std::vector<Demande>& deux = contexte.choix;
    Reponse r;
    const auto avertir = [&] {
        const auto duree = [](const Demande& d) { return *Date::lire(d.periode->fin) - *Date::lire(d.periode->debut) + 1; };
        if (std::abs(duree(deux[0]) - duree(deux[1])) > 3)  // more than months differ
            r.texte += "\n" + tr("Attention : {a} jours contre {b}.", {{"a", duree(deux[0])}, {"b", duree(deux[1])}});
    };
    if (deux[0].champ == "ecarts") {
        const bool a_l_endroit = deux[1].periode->debut < deux[0].periode->debut;
        r = outils::ecarts_des_ventes(db, deux[a_l_endroit ? 0 : 1], deux[a_l_endroit ? 1 : 0], jour);
        avertir();
        r.intention = deux[0].intention;
        r.contexte = {.choix = deux, .derniere = deux[0], .chacun = true};
        return r;
    }
    std::vector<double> montants;
    std::vector<Tableau> tableaux;
    for (const Demande& demande : deux) {
        const Reponse une = outils::executer(db, demande, jour);
        if (une.statut != Statut::OK) return une;
        std::string dite = une.texte;
        for (const std::string& ligne : decouper(une.texte, "\n"))
            if (une.montant && ligne.find(affichage::argent(std::abs(*une.montant))) != ligne.npos) {
                dite = ligne;
                montants.push_back(*une.montant);
                break;
            }
        if (une.rien && !une.texte.starts_with(dite))  // nothing was written down then
            dite += " " + decouper(une.texte, "\n").front();
        r.texte += (r.texte.empty() ? "" : "\n") + dite;
        r.source = une.source;
        r.perimetre = une.perimetre;
        if (une.tableau) tableaux.push_back(*une.tableau);
    }
    if (montants.size() == 2) {
        const bool a_l_endroit = deux[1].periode->debut < deux[0].periode->debut;
        const auto [recent, ancien] = a_l_endroit ? std::pair(montants[0], montants[1]) : std::pair(montants[1], montants[0]);
        const auto taux = indicateurs::evolution(recent, ancien);
        if (total) r.texte += "\n" + tr_valeur(tr("Ensemble"), affichage::argent(recent + ancien));
        r.texte += "\n" + tr("Écart : {montant}", {{"montant", affichage::argent(recent - ancien)}}) +
                   (taux ? " (" + affichage::evolution(*taux) + ")." : ".");
        if (tableaux.size() == 2 && deux[0].intention == "depenses")
            r.texte += dire_les_ecarts(tableaux[a_l_endroit ? 0 : 1], tableaux[a_l_endroit ? 1 : 0]);
        avertir();
    }
    r.intention = deux[0].intention;
    r.contexte.derniere = deux[0];  // « c'est mieux que mars ? » says something of it
    if (contexte.chacun) r.contexte = {.choix = deux, .derniere = deux[0], .chacun = true};  // what follows is of both
    return r;
}

std::string dire_ou_l_aide_en_parle(const Reponse& aide) {
    return tr("L'aide en parle peut-être : {titre}.", {{"titre", aide_index::rubrique(aide.actions.front().cible)->titre}});
}

Reponse aider(DatabaseWorker& db, const std::string& question, const Contexte& contexte, const Date& jour) {
    if (sur_l_ecran(question)) {
        if (auto presentation = aide_reponses::presenter_rubrique(contexte.ecran.rubrique)) return *presentation;
        return {.texte = tr("Je ne sais pas quel écran est affiché. Posez votre question sur le sujet, par exemple « comment "
                            "créer un client ? »."),
                .statut = Statut::CLARIFICATION};
    }
    Reponse reponse = chercher_dans_le_manuel(db, question, contexte)
                          .value_or(Reponse{.texte = tr("Je n'ai pas trouvé de rubrique d'aide. Précisez le sujet."),
                                            .statut = Statut::CLARIFICATION});
    Contexte chiffres = contexte;
    chiffres.chiffres = true;
    if (comprendre(db, question, chiffres, jour).genre == Comprise::CHIFFRES)
        reponse.actions.push_back({tr("Voir les chiffres"), Action::DEMANDER_CHIFFRES, question});
    return reponse;
}

/// « How do I make an invoice »: no client bears that name. What the manual found by its translated pages may still help.
Reponse dire_la_langue(Reponse reponse, std::string_view question) {
    if (reponse.statut == Statut::OK) return reponse;
    const auto anglais = [](const std::string& mot) {
        static constexpr std::array MOTS = {"how", "what", "who", "where", "when", "why",   "the",  "my",
                                            "is",  "are",  "do",  "does",  "much", "many",  "this", "his",
                                            "her", "of",   "and", "with",  "want", "print", "again"};
        return std::ranges::find(MOTS, mot) != MOTS.end();
    };
    if (std::ranges::count_if(francais::mots(question), anglais) < 2) return reponse;
    const std::string langue = tr("Posez vos questions en français : c'est la langue que {nom} comprend.", {{"nom", "Nilo"}});
    reponse.texte = reponse.intention == "aide" && !reponse.actions.empty() ? langue + "\n" + reponse.texte : langue;
    return reponse;
}

bool se_compte(DatabaseWorker& db, std::string_view question, const Date& jour) {
    try {
        return !Question(db, question).passe_outre(jour);
    } catch (const ErreurMetier&) {  // periods that lists may take together
        return true;
    }
}

/// « Et le deluxe », after an air conditioner, is another one of those, and not all that is called so.
std::string nommer_la_variante(DatabaseWorker& db, const std::string& question, const Contexte& contexte) {
    const Demande* avant = contexte.chacun && !contexte.choix.empty() ? &contexte.choix.front()
                           : contexte.derniere                        ? &*contexte.derniere
                                                                      : nullptr;
    const Entite* lui = avant ? avant->nom(Entite::ARTICLE) : nullptr;
    Question posee(db, question);
    if (!lui || posee.dit_un_document()) return question;
    posee.nommer();
    if (posee.mentions().size() != 1) return question;
    const Noms::Mention& mention = posee.mentions()[0];
    const auto dit_laquelle = [&](const Entite& e) {
        return e.type == Entite::ARTICLE && !commence_par(e.libelle, mention.mots);
    };
    if (!std::ranges::all_of(mention.candidats, dit_laquelle)) return question;
    francais::Mots mots = en_clair(question);
    auto premier = std::ranges::find(mots, decouper(mention.mots, " ").front());
    if (premier == mots.end()) return question;
    while (premier != mots.begin() && francais::nombre_en_lettres(premier[-1])) --premier;  // « de 10 pro »
    const std::string chose = francais::mots(lui->libelle).front();
    mots.insert(premier, chose);
    const auto entier = Noms(db).autour(mots, static_cast<std::size_t>(std::ranges::find(mots, chose) - mots.begin()));
    return entier && entier->fin > entier->debut + 1 ? joindre(mots, " ") : question;
}

/// What a few words ask after a list, or when nothing was spoken of.
std::string selon_ce_qui_precede(std::string question, const Contexte& contexte) {
    static const Motif MOYEN("^(?:et )?(?:le |pour un |quel )?montant moyen$"),
        A_PAYER(
            "^(?:(?:ce|qu est ce) (?:qu il|qui)|combien il|combien|il) (?:me|nous) reste (?:t il )?(?:combien )?a "
            "(?:payer|regler)"
            "(?=$| (?:en|ce|cette|d ici) )");
    const std::string phrase = francais::phrase(question);
    if (!contexte.derniere) return A_PAYER.chercher(phrase) ? A_PAYER.remplacer(phrase, "dettes fournisseurs") : question;
    const Demande& avant = *contexte.derniere;
    // « Et le moins bien », after the days of the week.
    static const Motif LE_PIRE(
        "^(?:et )?(?:c est )?(?:quel est )?(?:le |la )?(?:moins bien|moins bon|pire|plus mauvais|plus faible|"
        "moins bonne|plus calme|meilleur)(?: jour)?$"),
        AUGMENTE(
            "^(?:et )?(?:qu est ce qui|quoi|lesquelles|laquelle|quelle (?:categorie|depense|charge)) (?:a|ont) (?:le plus "
            "|surtout )?"
            "(?:augmente|monte|grimpe|baisse)$"),
        PAIE_VITE(
            "^(?:et )?(?:lequel|laquelle|qui)(?: des deux| d entre eux)? (?:me |nous )?(?:paie|paye|regle) le (?:plus|mieux) "
            "(?:vite|rapidement)$");
    if (avant.champ == "jours_semaine" && LE_PIRE.chercher(phrase)) return "ventes joursemaine";
    if ((avant.intention == "depenses" || avant.champ == "depenses") && avant.periode && AUGMENTE.chercher(phrase))
        return "par rapport au mois d avant";
    if (std::ranges::count(avant.noms, Entite::CLIENT, &Entite::type) > 1 && PAIE_VITE.chercher(phrase))
        return "ils paient en combien de jours";
    // « Panier moyen », after the tickets of a day, is theirs.
    static const Motif PANIER("^(?:et )?(?:le |quel |c est quoi le )?(?:panier|ticket|montant) moyen\\b");
    if (avant.intention == "tickets" && PANIER.chercher(phrase)) return question + " de la caisse";
    if (avant.intention == "liste") return MOYEN.chercher(phrase) ? "en moyenne" : question;
    // « Total », after the cheques of a month: theirs.
    static const Motif TOTAL("^(?:le |au |en )?(?:total|tout)$");
    return avant.nom(Entite::MODE) && avant.intention != "portefeuilles" && TOTAL.chercher(phrase) ? "combien" : question;
}

Reponse traiter(DatabaseWorker& db, const std::string& texte, Contexte& contexte) {
    const std::string question = selon_ce_qui_precede(nommer_la_variante(db, texte, contexte), contexte);
    if (!rbac().can("assistant", "LIST"))
        return {.texte = tr("Vous n'avez pas accès à l'assistant virtuel. Demandez ce droit à votre administrateur."),
                .statut = Statut::REFUS};
    if (auto mot = bavarder(db, joindre(en_clair(question), " "), contexte)) return *mot;

    const Date jour = indicateurs::date_reference(db);
    const auto n = numero_choisi(question);
    const bool un_jour = n && *n > static_cast<int>(contexte.choix.size()) && francais::mots(question).size() > 1;  // « du 23 »
    if (n && !contexte.choix.empty() && !un_jour) {
        if (*n >= 1 && *n <= static_cast<int>(contexte.choix.size()))
            return montrer(db, contexte.choix[static_cast<std::size_t>(*n - 1)], jour);
        return {.texte = tr("Choisissez un numéro parmi les propositions."), .statut = Statut::CLARIFICATION};
    }

    Question posee(db, question);
    if (!posee.document_absent().empty())
        return {.texte = tr("Aucun document ne porte le numéro « {numero} ».", {{"numero", posee.document_absent()}}),
                .statut = Statut::ABSENT};

    // « Sur quelle facture », after a credit note: that one's.
    // « Remboursé ? » is no order.
    static const Motif LAQUELLE(R"(^(?:et )?(?:c est )?(?:sur|de|pour|dans) quelle (?:facture|commande|vente|piece)$)"),
        FAIT(R"(^(?:et |déjà )*\S+ée?s? *\?*$)");
    if (LAQUELLE.chercher(francais::phrase(question)) || FAIT.chercher(question))
        if (const auto piece = dire_la_piece(db, posee, contexte, jour)) return *piece;

    // « Et les ventes », after the returns, is no return.
    const bool apres_une_liste = contexte.derniere && (contexte.derniere->intention == "liste" ||
                                                       contexte.derniere->champ == "mouvements"),  // « juste les sorties »
        lesquels = contexte.derniere && posee.mots().size() == 1 && posee.a_un("lequel");
    const bool avec = !posee.mots().empty() && posee.mots().front() == "avec";  // « avec la marge »: beside what was told
    static const Motif EN_RESTE(R"(\ben reste\b)");                             // of the lot that expires first
    const bool du_lot = apres_une_liste && contexte.derniere->champ == "lots" && !contexte.derniere->numero.empty() &&
                        EN_RESTE.chercher(joindre(posee.mots(), " "));
    // « Dans quel dépôt il y en a le plus », after the rice and the cement: of each, and not of all there is.
    const bool d_eux = contexte.chacun && posee.precise() && posee.dit("MEILLEUR");
    if (contexte.sans_reponse.empty() &&
        (lesquels || du_lot || d_eux || (apres_une_liste && (avec || posee.precise() || posee.a_un("a_double_sens")))))
        if (auto lue = lecture::lire(db, question, contexte, jour); !lue.empty())
            return repondre_par_liste(db, question, std::move(lue), jour);
    Comprise comprise = comprendre(db, question, contexte, jour);
    // « Kombelo », after the cancelled invoices, asks for his, and not where he lives.
    posee.nommer();
    // « Comment se vend le ciment » names what no page is about.
    const auto une_page = [&] {
        const auto page = chercher_dans_le_manuel(db, question, contexte);
        return page && page->statut == Statut::OK;
    };
    const bool au_manuel = comprise.genre == Comprise::AIDE && (posee.mentions().empty() || une_page());
    const Demande& dite = comprise.chacun ? comprise.retour.contexte.choix[0] : comprise.demande;
    const bool nomme = contexte.derniere && contexte.derniere->champ != "contact" && dite.champ == "contact" &&
                       posee.nomme_seulement(),
               chiffres = comprise.genre == Comprise::CHIFFRES;
    if ((nomme || (!chiffres && !comprise.compare && !comprise.chacun && comprise.genre != Comprise::ORDRE)) && !au_manuel &&
        se_compte(db, question, jour))
        if (auto lue = lecture::lire(db, question, contexte, jour); !lue.empty())
            return repondre_par_liste(db, question, std::move(lue), jour);
    if (chiffres || comprise.compare || comprise.chacun) {
        Reponse reponse = chiffres
                              ? avec_l_annee_finie(db, montrer(db, comprise.demande, jour, comprise.confiance), question, jour)
                          : comprise.compare ? comparer(db, comprise.retour.contexte, jour, posee.dit("TOTAL"))
                                             : dire_chacun(db, std::move(comprise.retour), comprise.autres, jour, question);
        return comprise.compare ? reponse
                                : dire_ce_qui_manque(std::move(reponse), posee.nuances(jour), question);  // « entre les deux »
    }
    Reponse reponse;
    if (comprise.genre == Comprise::AIDE) {
        reponse = aider(db, question, contexte, jour);
    } else if (comprise.genre == Comprise::ORDRE) {
        const auto ou = chercher_dans_le_manuel(db, question, contexte);
        if (ou) reponse = *ou;
        if (!ou || Question(db, question).ordonne()) {
            reponse.statut = Statut::INDISPONIBLE;
            reponse.texte = tr("Je n'ai rien changé : je réponds aux questions, et ne fais rien à votre place.") + "\n" +
                            (ou && ou->statut == Statut::OK ? tr("Voici où cela se fait :") + "\n" + ou->texte
                             : ou                           ? ou->texte
                                                            : tr("Demandez-moi par exemple « comment supprimer un client ? »."));
        }
    } else if (const auto piece = dire_la_piece(db, posee, contexte, jour)) {
        return *piece;
    } else {
        const Reponse& retour = comprise.retour;
        const bool choix = choisit_un_nom(retour);
        if (!choix)
            if (const auto ecran = ecrans::ou_le_voir(db, question, true)) return *ecran;
        const auto ecran = choix ? std::nullopt : ecrans::ou_le_voir(db, question);
        constexpr double SURE = 0.8;  // of the manual
        const usage::Demande demande = usage::demande(question, !contexte.usage.empty());
        const auto manuel = choix || demande == usage::COMBIEN ? std::nullopt : chercher_dans_le_manuel(db, question, contexte);
        // What may be either is the manual's where it goes on with no figures, asks for none and names nobody: no page is about
        // « Akanda Solutions », nor about « lait en poudre ».
        const bool precis = std::ranges::any_of(posee.mentions(), [](const Noms::Mention& m) {
            return m.fin > m.debut + 1 && m.accord != Noms::Mention::PROCHE && m.candidats[0].type != Entite::MODE;
        });
        const bool suite = contexte.derniere || !contexte.choix.empty(),
                   chiffre = comprise.chiffres || comprise.nomme || ecran || comprise.de_qui,
                   // « Certificat de travail »: no figure knows the word, and a page is about it.
            inconnu = comprise.retour.statut == Statut::ABSENT && manuel && manuel->score >= SURE,
                   sur_l_usage = manuel && (demande == usage::COMMENT || (!suite && !precis && (!chiffre || inconnu)));
        if (!sur_l_usage && ecran) return *ecran;
        if (!sur_l_usage) {
            reponse = std::move(comprise.retour);
            if (manuel && manuel->statut == Statut::OK && reponse.choix.empty() && reponse.actions.empty()) {
                reponse.actions = manuel->actions;
                reponse.texte += "\n" + dire_ou_l_aide_en_parle(*manuel);
            }
            return reponse;
        }
        reponse = *manuel;
        if (ecran) reponse.actions.push_back(ecran->actions.front());  // its figure may have been meant
    }
    reponse.intention = "aide";
    return reponse;
}

bool est_un_chiffre(const Reponse& reponse) {
    return reponse.statut == Statut::OK && !reponse.intention.empty() && reponse.intention != "aide";
}

/// What stands beside a question may name whom it asks about: « Owendo est là avec 50 pneus. On avait commandé combien ? ».
/// Nothing where it may say of when, or of whom, what the answer doesn't know.
std::optional<Reponse> repondre_sans_le_recit(DatabaseWorker& db, const recit::Question& posee, const Contexte& contexte,
                                              const Date& jour) {
    Question racontee(db, posee.recit);
    racontee.nommer();
    std::string noms;
    for (const auto& mention : racontee.mentions())
        if (const Entite& lui = mention.candidats[0];
            lui.type != Entite::CATEGORIE && lui.type != Entite::MODE && lui.type != Entite::FAMILLE)  // « le courant est parti »
            noms += mention.mots + " ";
    Contexte sien = contexte;
    Reponse reponse = traiter(db, noms + posee.texte, sien);
    const auto& demande = reponse.contexte.derniere;
    if (!est_un_chiffre(reponse) || !demande) return {};
    const bool quand = periodes::lire(en_clair(posee.recit), jour).jours.has_value(),
               d_aujourd_hui =
                   reponse.periode.empty() || reponse.periode == tr("Situation au {date}", {{"date", fmt_date(jour.texte())}});
    if (quand && !demande->periode && !d_aujourd_hui) return {};
    reponse.texte = tr("« {question} »", {{"question", posee.texte}}) + "\n" + reponse.texte;
    return reponse;
}

/// « Est-ce que c'est perdu ? », after a power cut, asks for no losses of stock.
bool s_inquiete(const std::string& posee) {
    static const Motif TOUT_EST_PERDU(R"(^(?:est ce qu?e? )?(?:c|cela|ca|tout) est (?:tout )?\w+$)");
    return TOUT_EST_PERDU.chercher(joindre(en_clair(posee), " ")).has_value();
}

/// « Leurs factures », after the clients of Mouila, says nothing by itself: it is asked of those.
Reponse de_ceux_la(DatabaseWorker& db, const std::string& question, Contexte& contexte) {
    constexpr std::size_t COURTE = 7;  // words
    const std::optional<Demande> avant = contexte.sans_reponse.empty() ? contexte.derniere : std::nullopt;
    Reponse reponse = traiter(db, question, contexte);
    if (reponse.statut == Statut::OK || !avant || avant->textes.empty() || francais::mots(question).size() > COURTE)
        return reponse;
    francais::Mots mots = en_clair(question);
    std::erase_if(mots, [](const std::string& mot) {
        return std::ranges::any_of(std::array{"pronom", "leur", "eux", "suite", "suite_du_meme"},
                                   [&](const char* role) { return Lexique::actuel().joue(mot, role); });
    });
    const bool des_clients = avant->champ == "clients" || avant->champ == "encaissements" || avant->champ == "ventes";
    const std::string eux = des_clients ? "clients " : avant->champ == "fournisseurs" ? "fournisseurs " : "";
    const Date jour = indicateurs::date_reference(db);
    auto lue = lecture::lire(db, eux + joindre(mots, " ") + " " + joindre(avant->textes, " "), {}, jour);
    if (lue.empty() || lue[0].textes.empty()) return reponse;
    for (Demande& d : lue)
        if (!d.periode) d.periode = avant->periode;
    return repondre_par_liste(db, question, std::move(lue), jour);
}

/// « Lequel doit le plus », after what one client owes and then another, « lequel est le meilleur », after two months: both are
/// told again. Nothing where it isn't asked of them.
std::optional<Reponse> des_deux_derniers(DatabaseWorker& db, const std::string& question, const Contexte& contexte) {
    if (!contexte.derniere || !contexte.avant_derniere || !contexte.sans_reponse.empty() || contexte.chacun) return {};
    const Demande &a = *contexte.avant_derniere, &b = *contexte.derniere;
    const bool deux_noms = a.noms.size() == 1 && b.noms.size() == 1 && a.noms != b.noms && a.noms[0].type == b.noms[0].type,
               deux_periodes =
                   a.noms == b.noms && a.periode && b.periode && a.periode != b.periode && a.intention == "ca_periode";
    if (a.intention != b.intention || a.champ != b.champ || a.intention == "liste" ||
        !(deux_noms || deux_periodes || a.numero != b.numero))
        return {};
    const auto mots = en_clair(question);
    const bool des_deux = mots.size() > 1 && mots.back() == "deux" &&  // « qui doit le plus des deux », « le total des deux »
                          (mots.front() == "qui" || (deux_noms && std::ranges::count(mots, "total")));
    if (mots.empty() || (!des_deux && !Lexique::actuel().joue(mots.front(), "lequel"))) return {};
    const auto dit_pareil = [&](const Lexique::Terme& t) {
        static const std::set<std::string> CLASSE = {"MEILLEUR", "MOINS_BON", "QUOI", "DETAIL", "TOTAL"},
                                           DOIT = {"CREANCE", "DETTE", "LUI"};
        return t.concept_ == Lexique::NEUTRE || CLASSE.contains(t.concept_) || b.dits.contains(t.concept_) ||
               (t.concept_.empty() &&
                (francais::est_vide(t.mots[0]) || t.mots[0] == "qui" || Lexique::actuel().joue(t.mots[0], "lequel"))) ||
               (b.champ == "solde" && DOIT.contains(t.concept_));
    };
    if (!std::ranges::all_of(Lexique::actuel().lire(mots), dit_pareil)) return demander_de_qui();
    if (deux_periodes) return comparer(db, {.choix = {b, a}}, indicateurs::date_reference(db), false);
    Reponse choix;
    choix.contexte.choix = {a, b};
    return dire_chacun(db, std::move(choix), 0, indicateurs::date_reference(db), question);
}

/// « Lequel des deux a le plus de retard », after two suppliers, is asked of both, and « qui doit le plus parmi eux » of those
/// that were told: of one alone, or of everybody, is no answer.
Reponse de_ces_deux_la(DatabaseWorker& db, const std::string& question, Contexte& contexte) {
    static const Motif DES_DEUX(
        R"(\b(?:qui|lequel|laquelle|lesquels|lesquelles|celui|celle) (?:des|entre les|parmi les|sur les) (?:deux|trois|quatre|cinq)\b|^qui\b.* (?:des|entre les|parmi les) (?:deux|trois|quatre|cinq)$)"),
        PARMI_EUX(R"(\b(?:parmi (?:eux|elles|ceux la)|d entre (?:eux|elles))\b)");
    const std::string phrase = joindre(francais::mots(question), " ");
    const std::optional<Demande> avant = contexte.sans_reponse.empty() ? contexte.derniere : std::nullopt;
    const bool des_deux = contexte.derniere && DES_DEUX.chercher(phrase), parmi_eux = PARMI_EUX.chercher(phrase).has_value();
    if (auto deux = des_deux_derniers(db, question, contexte)) return *deux;
    Reponse reponse = de_ceux_la(db, question, contexte);
    const auto& dite = reponse.contexte.derniere;
    if ((!des_deux && !parmi_eux) || reponse.statut != Statut::OK || !dite || reponse.contexte.chacun || dite->noms.size() > 1)
        return reponse;
    const bool d_eux = avant && (dite->intention == avant->intention || !dite->textes.empty() ||
                                 (dite->n && dite->n == avant->n) || (dite->periode && dite->periode == avant->periode));
    if (parmi_eux && !des_deux && d_eux) return reponse;
    return demander_de_qui();
}

/// « Dont échues », after what was owed on the last of December, is told of today: it says so.
Reponse dire_de_quand(DatabaseWorker& db, const std::string& question, const std::optional<Demande>& avant, Reponse reponse) {
    static const std::set<std::string> SITUATIONS = {"creances", "creances_a_venir", "dettes", "dettes_a_venir", "valeur_stock"};
    if (!avant || !avant->periode) return reponse;
    const Date jour = indicateurs::date_reference(db);
    const auto& dite = reponse.contexte.derniere;
    const bool alors = avant->periode->fin < jour.texte() &&
                       (SITUATIONS.contains(avant->intention) || avant->champ == "solde" || avant->champ == "stock");
    static const Motif MAINTENANT(R"(\b(?:aujourd hui|maintenant|actuellement|ce jour)\b)");
    if (alors && dite && !dite->periode && reponse.statut == Statut::OK &&
        !MAINTENANT.chercher(joindre(francais::mots(question), " ")) &&
        reponse.periode == tr("Situation au {date}", {{"date", fmt_date(jour.texte())}}))
        reponse.texte +=
            "\n" + tr("C'est la situation d'aujourd'hui, et non celle du {date}.", {{"date", fmt_date(avant->periode->fin)}});
    return reponse;
}

/// So many of a ranking were told.
int deja_dits(const Contexte& contexte) {
    constexpr int DITS = 5;
    const auto& cites = contexte.cites;
    return contexte.derniere->n.value_or(cites.empty() ? DITS : static_cast<int>(cites.size()));
}

/// « Les 10 suivants », after the first ten, stand among the first twenty.
std::string avec_les_suivants(const std::string& texte, const Contexte& contexte) {
    static const Motif LES_SUIVANTS(
        R"(^(?:et )?(?:donne |montre )?(?:moi )?(?:aussi )?les (?:(?<n>\d{1,2}) )?(?:autres )?suivante?s$)");
    constexpr int AUTANT = 5;
    const auto lu = contexte.derniere && !contexte.chacun ? LES_SUIVANTS.chercher(francais::phrase(texte)) : std::nullopt;
    if (!lu) return texte;
    const std::string n = (*lu)["n"];
    return "les " + std::to_string(deja_dits(contexte) + (n.empty() ? AUTANT : std::stoi(n))) + " premiers";
}

/// Those of a ranking that come after the ones that were told.
Reponse dire_les_suivants(DatabaseWorker& db, const Contexte& contexte, const Reponse& tous) {
    static const std::set<std::string> CLASSENT = {"top_articles", "top_clients",     "ca_par_famille", "liste",
                                                   "creances",     "creances_echues", "dettes",         "dettes_echues"};
    std::optional<Demande> demande = tous.contexte.derniere;
    if (demande && !CLASSENT.contains(demande->intention)) demande = lecture::en_liste(*demande);
    const auto se_dit = [&] {
        return demande->intention != "liste" || listes::planifier(*listes::trouver(demande->champ), *demande);
    };
    if (demande && !se_dit()) demande->mots.insert(demande->mots.begin(), "PLUS");  // who owes most
    if (!demande || !se_dit()) return dire_ce_qui_manque(tous, tr("les suivants"));
    demande->passes = static_cast<std::size_t>(deja_dits(contexte));
    Reponse reponse = montrer(db, *demande, indicateurs::date_reference(db));
    reponse.contexte.derniere->passes = 0;
    auto& cites = reponse.contexte.cites;  // « leur solde » is that of those
    cites.erase(cites.begin(), cites.begin() + std::ptrdiff_t(std::min(cites.size(), demande->passes)));
    return reponse;
}

/// What one word asks after what came in, after taxes, wages and debts.
std::string dire_en_entier(const std::string& question, const Contexte& contexte) {
    struct Cas {
        std::set<std::string_view> apres;
        Motif dit;
        const char* en;
    };
    static const Cas CAS[] = {
        {{"encaissements"}, Motif("^(?:et )?(?:ceux )?(?:verse|emis|envoye|donne|decaisse)e?s?$"), "on a paye"},
        {{"tva"},
         Motif("^(?:et )?(?:c est |elle est )?(?:due |a (?:payer|verser|declarer) )?(?:pour |avant )?quand$"),
         "echeance de la tva"},
        {{"decaissements"}, Motif("^(?:et )?(?:ceux )?(?:recue?|encaisse)e?s?$"), "encaissements"},
        {{"salaires"}, Motif("^(?:et )?(?:les |leurs |ses )?charges$"), "charges patronales"},
        {{"salaires"}, Motif("^(?:et )?(?:les |leurs |ses )?avances$"), "avances sur salaire"},
        {{"stocks", "lots"}, Motif("^(?:et )?(?:c est |il est |elle est )?ou$"), "dans quel depot"},
        {{"factures", "factures_achat"}, Motif("^(?:et )?(?:c est |a (?:payer|regler) )?pour quand$"), "a quelle echeance"}};
    const auto avant = contexte.derniere && contexte.sans_reponse.empty() ? lecture::en_liste(*contexte.derniere) : std::nullopt;
    const std::string phrase = francais::phrase(question);
    for (const Cas& cas : CAS)
        if (avant && (cas.apres.contains(avant->champ) || cas.apres.contains(contexte.derniere->intention)) &&
            cas.dit.chercher(phrase))
            return cas.en;
    // « Ça fait combien de sacs », after the orders, asks for their goods.
    static const Motif DE_SACS(R"(^(?:et )?(?:(?:ca|cela|c) (?:fait|faisait|est|etait) )?combien (?:de|en) (?<quoi>\w+)$)");
    const auto sacs = avant && listes::trouver(avant->champ)->ligne == "e.numero" ? DE_SACS.chercher(phrase) : std::nullopt;
    return sacs && Lexique::actuel().joue(francais::singulier((*sacs)["quoi"]), "contenant") ? "en quantite" : question;
}

/// « Et celle d'avant », after the last one, is the one before it, and no day.
std::optional<Reponse> dire_celle_d_avant(DatabaseWorker& db, const std::string& question, const Contexte& contexte) {
    static const Motif CELLE_D_AVANT(
        R"(^(?:et )?(?:pour )?(?:(?:celui|celle|la fois) (?:d avant|precedente?)|l avant derniere?|la precedente|le precedent)$)");
    if (!contexte.derniere || contexte.chacun || !contexte.sans_reponse.empty() ||
        !CELLE_D_AVANT.chercher(francais::phrase(question)))
        return {};
    std::optional<Demande> demande = lecture::en_liste(*contexte.derniere);
    const auto dit = [&](const char* mot) { return std::ranges::count(demande->mots, mot) > 0; };
    if (!demande || !dit("DERNIER")) return {};
    if (demande->champ == "ventes" && (dit("CLIENT") || dit("QUI"))) return {};  // who came before him isn't another of his goods
    const listes::Liste& liste = *listes::trouver(demande->champ);
    if (demande->intention != contexte.derniere->intention && liste.ligne != "e.numero") return {};  // goods, after an invoice
    demande->numero.clear();
    ++demande->passes;
    demande->n = static_cast<int>(demande->passes) + 1;
    if (!listes::planifier(liste, *demande)) demande->n.reset();  // those before it too
    if (!listes::planifier(liste, *demande)) return {};
    Reponse reponse = montrer(db, *demande, indicateurs::date_reference(db));
    if (reponse.tableau && reponse.tableau->lignes.size() <= demande->passes)
        return Reponse{.texte = tr("Il n'y en a pas d'autre avant."), .statut = Statut::CLARIFICATION};
    return reponse;
}

/// « Et versé », answered by the same figure as « reçu »: a word that changed nothing was passed over, unless the answer says it.
std::string dire_sans_effet(const Question& posee, const Demande& avant, const Reponse& reponse) {
    constexpr std::size_t RACINE = 4;  // letters: « payés » stands in « à payer »
    if (*reponse.contexte.derniere != avant) return {};
    const std::string texte = francais::phrase(reponse.texte);
    const Intention* sien = Catalogue::actuel().intention(avant.sujet);
    std::vector<std::string> mots;
    for (const Lexique::Terme& t : Lexique::actuel().lire(posee.mots()))
        if (!t.concept_.empty() && t.concept_ != Lexique::NEUTRE && !Lexique::actuel().joue(t.concept_, "a_cote_du_sujet") &&
            !Lexique::actuel().joue(t.mots.front(), "compare") && !avant.dits.contains(t.concept_) &&
            !(sien && sien->apres.contains(t.concept_)) && texte.find(t.mots.back().substr(0, RACINE)) == texte.npos)
            mots.push_back(joindre(t.mots, " "));
    return joindre(mots, ", ");
}

/// Rule 4 of `suite.h`. What the answer has lost is asked of the lists; where they don't know it either, it says so.
Reponse dire_les_oublis(DatabaseWorker& db, const std::string& question, const Contexte& contexte, Reponse reponse) {
    if (!contexte.derniere && !contexte.nommes) return reponse;  // nothing was said before
    const Date jour = indicateurs::date_reference(db);
    Question posee(db, question);
    posee.nommer();
    const Suite suite(db, posee, contexte, jour);
    // Without what it leaves out, but for « ce matin », which no list tells.
    const auto entiere = [&](Reponse autre) -> std::optional<Reponse> {
        const auto reste = suite.oublis(autre);
        const auto temps = [](const Choix& c) { return c.genre == Choix::PERIODE; };
        if (autre.statut != Statut::OK || !std::ranges::all_of(reste, temps)) return {};
        return dire_ce_qui_manque(std::move(autre), reste.empty() ? "" : reste.front().dit);
    };
    const auto par_les_listes = [&]() -> std::optional<Reponse> {
        auto lue = lecture::lire(db, question, contexte, jour);
        return lue.empty() ? std::nullopt : entiere(repondre_par_liste(db, question, std::move(lue), jour));
    };
    const auto perdus = suite.oublis(reponse);
    if (perdus.empty()) {
        const bool encore = contexte.derniere && reponse.contexte.derniere && !contexte.chacun && !reponse.contexte.chacun;
        const std::string mots = encore ? dire_sans_effet(posee, *contexte.derniere, reponse) : "";
        if (!mots.empty())
            if (auto autre = par_les_listes()) return *autre;
        return dire_ce_qui_manque(std::move(reponse), mots, question);
    }
    const bool de_cela = std::ranges::count(posee.mots(), "cela") > 0;  // « ça fait une perte de combien »
    const bool autre_sujet = !de_cela && std::ranges::any_of(Lexique::actuel().lire(posee.mots()), [](const Lexique::Terme& t) {
        return Lexique::actuel().joue(t.concept_, "se_demande_seul");  // « et vendu », after what was bought
    });
    if (!autre_sujet)
        if (auto autre = par_les_listes()) return *autre;
    Demande avant = contexte.derniere.value_or(Demande());
    if (contexte.nommes) avant = {.noms = *contexte.nommes};
    if (const auto d = contexte.chacun ? std::nullopt : lecture::completer(db, *reponse.contexte.derniere, avant))
        if (auto autre = entiere(montrer(db, *d, jour))) return *autre;
    const auto sujet = std::ranges::find(perdus, Choix::SUJET, &Choix::genre);
    if (sujet != perdus.end())  // what is owed by clients is no answer about suppliers
        return {.texte = tr("Je ne sais pas répondre à cela sur « {nom} ».", {{"nom", sujet->dit}}),
                .statut = Statut::CLARIFICATION};
    const bool un_nom = std::ranges::any_of(perdus, &Choix::est_un_nom);
    const Demande& dite = *reponse.contexte.derniere;
    const bool tout = dite.intention == "liste" && !dite.periode && choix_de(dite).empty();  // « quels clients » are never all
    if (un_nom && (tout || !contexte.sans_reponse.empty())) return demander_de_qui();
    // « Les impayées », after the invoices of three who bear one name, aren't those of all.
    if (un_nom && contexte.chacun && posee.precise()) return demander_de_qui();
    const bool de_tout = un_nom && reponse.perimetre.empty();
    if (de_tout) reponse.texte = tr("Toute l'entreprise") + " — " + reponse.texte;
    std::vector<std::string> mots;
    for (const Choix& c : perdus)
        if (!de_tout || !c.est_un_nom()) mots.push_back(c.dit);
    return dire_ce_qui_manque(std::move(reponse), joindre(mots, ", "));
}

/// « Les clients qui achètent plus » buy most, or nothing any more, and « les factures clients et fournisseurs » are of two
/// kinds: either is asked.
std::string dans_les_deux_sens(const std::string& question) {
    static const Motif DES_DEUX(
        R"(^(?<q>.*\b(?:retour|commande|facture|avoir|paiement|règlement)s?) clients? (?:et|ou) (?:(?:les |des )?\k<q> )?)"
        R"((?:les |des )?fournisseurs?(?<r>\b[^?]*?) *\?*$)",
        Motif::INDIFFERENTE);
    if (const auto lue = DES_DEUX.chercher(question)) {
        const std::string quoi = (*lue)["q"], reste = (*lue)["r"];
        return quoi + " clients" + reste + " ? " + quoi + " fournisseurs" + reste + " ?";
    }
    static const Motif PLUS(
        R"(^(?<qui>.*\b(?:qui|quel(?:le)?s? \S+)) (?<v>(?:(?:ach(?:è|e)t|command|march)e(?:nt)?|(?:se )?vend(?:ent)?|)"
        R"(vient|viennent|pai(?:e|ent)|part(?:ent)?|sort(?:ent)?)) plus(?<q>| (?:depuis|en|ce|cette|chez|au|à|dans) [^?]*) *\?*$)",
        Motif::INDIFFERENTE);
    const auto lue = PLUS.chercher(question);
    if (!lue) return question;
    const std::string qui = (*lue)["qui"] + " ", verbe = (*lue)["v"], quand = (*lue)["q"];
    const std::string le_plus = qui + verbe + " le plus" + quand + " ?";
    if (verbe.starts_with("vend")) return le_plus;  // those are sellers
    return le_plus + " " + qui + (verbe.starts_with('a') ? "n'" : "ne ") + verbe + " plus" + quand + " ?";
}

/// The whole text, or where that asks for no figure, each question that stands in it.
Reponse repondre_a_tout(DatabaseWorker& db, const std::string& dit, Contexte& contexte) {
    if (const auto avant = dire_celle_d_avant(db, dit, contexte)) return *avant;
    const std::string entier = dire_en_entier(dit, contexte), suivi = avec_les_suivants(entier, contexte),
                      texte = dans_les_deux_sens(suivi);
    const bool deux_sens = texte != suivi && recit::questions(texte).size() > 1;
    const std::optional<Demande> avant = contexte.derniere;
    Reponse entiere = dire_de_quand(db, texte, avant, de_ces_deux_la(db, texte, contexte));
    if (suivi != entier && est_un_chiffre(entiere)) return dire_les_suivants(db, contexte, entiere);
    if (!deux_sens && est_un_chiffre(entiere)) return dire_les_oublis(db, texte, contexte, std::move(entiere));
    const bool manuel = entiere.intention == "aide" && entiere.statut == Statut::OK;
    const Date jour = indicateurs::date_reference(db);
    std::optional<Reponse> toutes;
    bool perdue = false;  // one before it has no answer: « lesquels manquent ? » would be of something else
    for (const recit::Question& posee : recit::questions(texte)) {
        if ((manuel && usage::demande(posee.texte) != usage::COMBIEN) || s_inquiete(posee.texte)) continue;
        if (perdue && recit::renvoie(posee.texte)) continue;
        auto une = sans_echec("services.assistant", std::optional<Reponse>(),
                              [&] { return repondre_sans_le_recit(db, posee, toutes ? toutes->contexte : contexte, jour); });
        perdue |= !une;
        if (!une) continue;
        if (toutes) une->texte = toutes->texte + "\n" + une->texte;
        toutes = std::move(une);
    }
    return toutes ? *toutes : entiere;
}

/// « Et les dépenses », after the discounts of April that he couldn't tell, are those of April.
void retenir_sans_reponse(DatabaseWorker& db, const std::string& question, const Contexte& avant, Reponse& reponse) {
    const bool manuel = reponse.statut == Statut::OK && reponse.intention == "aide";
    if (reponse.contexte.derniere || reponse.statut == Statut::ERREUR || (reponse.statut == Statut::OK && !manuel)) return;
    const Question posee(db, question);
    if (manuel && posee.dit("AIDE")) return;  // its pages are no answer to « avances non utilisées »
    const Date jour = indicateurs::date_reference(db);
    Contexte& contexte = reponse.contexte;
    contexte.sans_reponse = posee.a_son_sujet(jour) ? question : avant.sans_reponse;
    contexte.jours_dits = avant.jours_dits;
    try {
        if (const auto dits = periodes::lire(en_clair(question), jour).jours) contexte.jours_dits = dits;
    } catch (const ErreurMetier&) {  // two, or one that makes no sense
    }
}

}  // namespace

Reponse demander(DatabaseWorker& db, std::string_view question, Contexte contexte) {
    const auto debut = steady_clock::now();
    const std::string qui = demandeur(db), texte(rogner(question));
    if (nb_caracteres(texte) > QUESTION_MAX)
        return {.texte = tr("C'est trop long pour une question : posez-la en une ou deux phrases."),
                .statut = Statut::CLARIFICATION,
                .contexte = std::move(contexte)};
    if (contexte.qui != qui || debut - contexte.instant > PAUSE_MAX)
        contexte = {.ecran = contexte.ecran, .chiffres = contexte.chiffres};

    Reponse reponse;
    try {
        reponse = dire_la_langue(repondre_a_tout(db, texte, contexte), texte);
    } catch (const std::exception& e) {
        LOG.avertir("Nilo : échec de traitement (%s)", {typeid(e).name()});  // never the question
        reponse = {.texte = tr("Je n'ai pas pu traiter cette demande. Réessayez ou précisez votre question."),
                   .statut = Statut::ERREUR};
    }
    const auto duree = std::chrono::duration_cast<std::chrono::milliseconds>(steady_clock::now() - debut);
    action("Assistant : intention=%s niveau=%s statut=%s durée_ms=%d",
           {reponse.intention.empty() ? "-" : reponse.intention, historique::niveau(reponse), historique::nom(reponse.statut),
            duree.count()});
    reponse.historique_id = historique::enregistrer(db, texte, reponse, duree);

    retenir_sans_reponse(db, texte, contexte, reponse);
    if (reponse.intention == "aide" && !reponse.actions.empty())
        reponse.contexte.usage = texte;
    else if (!est_un_chiffre(reponse))
        reponse.contexte.usage = contexte.usage;
    // Choices answer the next question alone; what was shown last outlives help and errors.
    if (!reponse.contexte.derniere) {
        reponse.contexte.derniere = contexte.derniere;
        reponse.contexte.avant_derniere = contexte.avant_derniere;
        reponse.contexte.cites = contexte.cites;
        if (!reponse.contexte.nommes) reponse.contexte.nommes = contexte.nommes;
        if (contexte.chacun && reponse.contexte.choix.empty()) {
            reponse.contexte.choix = contexte.choix;
            reponse.contexte.chacun = true;
        }
    } else {
        const auto un_d_eux = [&](const Entite& e) { return std::ranges::count(contexte.cites, e) > 0; };
        if (reponse.contexte.cites.empty() && std::ranges::any_of(reponse.contexte.derniere->noms, un_d_eux))
            reponse.contexte.cites = contexte.cites;  // « et le deuxième », after what the first one owes
        reponse.contexte.avant_derniere = contexte.derniere;
    }
    reponse.contexte.qui = qui;
    reponse.contexte.instant = steady_clock::now();
    return reponse;
}

/// The client invoiced last, under his name; empty when there is none, or but the one of the counter.
static std::string dernier_client(DatabaseWorker& db) {
    return sans_echec("services.assistant", std::string(), [&] {
        const auto factures = db.fetch_all(
            "SELECT c.raison_sociale FROM entetes_documents e JOIN clients c ON c.id = e.tiers_id WHERE e.type_document = "
            "'FACTURE_VENTE' AND c.code <> ? ORDER BY e.id DESC",
            {tiers_model::DE_PASSAGE[tiers_model::CLIENT]}, {1, 0});
        return factures.empty() ? std::string() : factures[0].texte("raison_sociale");
    });
}

std::vector<std::string> premieres_questions(DatabaseWorker& db) {
    std::vector<std::string> permises;
    const auto proposer = [&](std::string question, const char* outil) {
        if (outils::refus(db, outil).empty()) permises.push_back(std::move(question));
    };
    proposer("CA ce mois", "ca_periode");
    proposer("mes meilleurs clients cette année", "top_clients");
    if (const std::string client = dernier_client(db); !client.empty()) proposer("téléphone du client " + client, "fiche_tiers");
    proposer("comment faire une facture ?", "");
    return permises;
}

void prechauffer() {
    sans_echec("services.assistant", [] {
        Catalogue::actuel();
        aide_reponses::repondre("facture");
    });
}

}  // namespace assistant

/*
 * Decides what a question asks: one request for a tool, several to be answered each or compared, a
 * deed, help on use, or a question back. comprendre() first handles what leans on the answer
 * before (an unanswered question, choices offered, several figures shown). Then an object made for
 * one sentence tries comparisons, reads the names, weighs each possible kind of name against the
 * catalogue and, if nothing fits, works out why. Several paths rewrite the sentence and send it
 * through such an object again with a narrower context. The figures themselves aren't computed
 * here.
 */
#include "services/assistant/comprehension.h"

#include "base/textes.h"
#include "services/assistant/lexique.h"
#include "services/assistant/motif.h"
#include "services/assistant/outils.h"
#include "services/assistant/suite.h"
#include "services/assistant/usage.h"
#include "services/droits/rbac.h"

namespace assistant {
namespace {

// At most 8 choices are shown. 2000 bounds the combinations of names, which multiply: three names
// with 20 candidates each would make 8000.
constexpr std::size_t CHOIX_MAX = 8, LECTURES_MAX = 2000;

bool joue(std::string_view mot, const char* role) {
    return Lexique::actuel().joue(mot, role);
}
Reponse demander_retour(std::string texte, Statut statut = Statut::CLARIFICATION) {
    return {.texte = std::move(texte), .statut = statut};
}

// Serves for one sentence: reading names changes `question_`, so comprendre() is to be called
// once. The order of the attempts in it matters, as each gets only what those before it didn't
// recognise.
class Comprehension {
public:
    Comprehension(DatabaseWorker& db, std::string_view question, const Contexte& contexte, const Date& jour)
        : db_(db),
          contexte_(contexte),
          jour_(jour),
          texte_(question),
          question_(db, question) {}

    Comprise comprendre() {
        if (question_.commence_par("ORDRE") && !question_.demande_qui()) return {Comprise::ORDRE};  // « qui a corrigé »
        if (!contexte_.chiffres && usage::demande(texte_) == usage::COMMENT) return {Comprise::AIDE};
        // These attempts come before nommer() takes names out of the words: they look for turns of
        // phrase, and hand back nothing when the sentence has another shape.
        if (auto ecart = entre_les_deux()) return *ecart;
        if (auto ecart = avec_celle_d_avant()) return *ecart;
        if (auto ecarts = ecarts_des_memes()) return *ecarts;
        question_.designer(contexte_.cites);
        try {
            // A comparison is split into one sentence for each period, and an object of its own
            // reads the names of each; so it is tried before they are read here.
            if (question_.a_un("comparer"))
                if (auto deux = comparer(true)) return *deux;
            question_.nommer();
            // « C'est quoi un avoir » asks the manual, « c'est quoi les ventes d'hier » and « … l'article le plus vendu » a
            // figure.
            if (question_.dit("DEFINITION") && !contexte_.chiffres && question_.mentions().empty() &&
                !question_.dit_un_document() && !lire({}).passe && !question_.a_un("possessif") && !question_.dit("MEILLEUR") &&
                !question_.dit("TOTAL") && !question_.dit("MOINS_BON"))
                return {Comprise::AIDE};
            if (auto comprise = essayer()) return *comprise;
            // nommer(true) may find names that the first call left. They count only if they lead
            // to an answer; otherwise the first reading comes back, and the reasons given below
            // speak of that one.
            const Question telle_quelle = question_;
            question_.nommer(true);
            if (question_.mentions().size() > telle_quelle.mentions().size())
                if (auto comprise = essayer()) return *comprise;
            question_ = telle_quelle;
            // « ajoute le stock » asks for a column of what is shown, « ajoute un client » for a deed.
            if (!question_.mots().empty() && question_.mots().front() == "ajoute") return {Comprise::ORDRE};
            Comprise comprise = {
                .retour = dire_pourquoi(), .nomme = !question_.mentions().empty(), .chiffres = demande_un_chiffre()};
            // Goes into the context of the reply, where garder_le_genre() and others look for it
            // when the next question comes.
            comprise.retour.contexte.nommes = nommes();
            comprise.de_qui = sans_savoir_de_qui();
            return comprise;
        } catch (const ErreurMetier& e) {  // a period that makes no sense, or two
            // Two periods in one sentence arrive here as an exception: each may still be asked by
            // itself. If that fails too, the message of the exception is the reply.
            if (auto deux = comparer(false)) return *deux;
            return {.retour = demander_retour(e.what()), .chiffres = true};
        }
    }

private:
    Lu lire(const std::vector<Entite>& choisis) const { return question_.lire(choisis, suite_.repere(), contexte_.chiffres); }

    /// Every way to take the names: « soleil » may be a client or an oil.
    std::vector<std::vector<Entite>> lectures() const {
        // Starts from one empty reading, so a question without names gives one reading and not
        // none: callers use lectures()[0]. With 2 candidates for the first name and 3 for the
        // second, it gives 6.
        std::vector<std::vector<Entite>> toutes = {{}};
        for (const auto& mention : question_.mentions()) {
            std::vector<std::vector<Entite>> suite;
            for (const auto& debut : toutes)
                for (const Entite& candidat : mention.candidats)
                    if (suite.size() < LECTURES_MAX) {
                        // One candidate is added for each mention, in their order: essayer()
                        // relies on choisis[i] belonging to mentions()[i].
                        suite.push_back(debut);
                        suite.back().push_back(candidat);
                    }
            toutes = std::move(suite);
        }
        return toutes;
    }

    std::optional<Comprise> essayer() {
        // A word that nothing explains ends the attempt: no figure is given while one is left
        // over.
        if (!question_.inconnus().empty()) return {};
        std::vector<Candidat> sens, en_partie;
        // What a question asks depends on the kind of what it names, not on which one.
        std::map<std::vector<Entite::Type>, std::vector<Candidat>> par_types;
        for (const auto& choisis : lectures()) {
            std::vector<Entite::Type> types;
            for (const Entite& e : choisis) types.push_back(e.type);
            if (std::set(types.begin(), types.end()).size() < types.size()) continue;  // two of a kind: no tool compares them
            if (!std::ranges::all_of(types, [&](Entite::Type type) { return question_.peut_etre(type); })) continue;
            bool partie = false;
            for (std::size_t i = 0; i < choisis.size(); ++i)
                partie |= question_.mentions()[i].en_partie.contains(choisis[i].type);
            // Forty clients of one name cost a single search in the catalogue. Its result holds
            // the names of the first reading, so the loop below puts in those of the current one,
            // by kind; that works because no two names of a reading share a kind here.
            const auto [place, nouveau] = par_types.try_emplace(types);
            if (nouveau) place->second = suite_.candidats(lire(choisis));
            for (Candidat candidat : place->second) {
                for (Entite& nom : candidat.demande.noms)
                    if (const auto lui = std::ranges::find(choisis, nom.type, &Entite::type); lui != choisis.end()) nom = *lui;
                (partie ? en_partie : sens).push_back(std::move(candidat));
            }
        }
        // « La cantine » is the family of that name before any « vivres de cantine ».
        if (sens.empty()) sens = std::move(en_partie);
        // These two go by what was talked about before. They have to run before the size of `sens`
        // decides between an answer and a choice.
        garder_le_genre(sens);
        rester_chez_les_fournisseurs(sens);
        // « Leur part du total », after what they owe, is none of the sales.
        if (contexte_.derniere && !question_.dit("VENTE") && !question_.dit("CA") &&
            (contexte_.derniere->intention.starts_with("creances") || contexte_.derniere->intention.starts_with("dettes")))
            std::erase_if(sens, [](const Candidat& c) { return c.demande.intention == "parts"; });
        // Last resorts, in this order: the same asked of several names, then two subjects in one
        // sentence. What a_part() gives still goes through the steps below, while deux_sujets()
        // makes its own answer.
        if (sens.empty()) sens = a_part();
        if (sens.empty()) return deux_sujets();
        // A name that is only close to what was typed isn't taken for granted: even a single
        // meaning is then offered as a choice.
        const bool sur =
            std::ranges::none_of(question_.mentions(), [](const auto& m) { return m.accord == Noms::Mention::PROCHE; });
        if (apres({"le", "plus", "de"}))  // « qui achète le plus de ciment »: bags, not francs
            for (Candidat& c : sens)
                if (c.demande.intention == "top_clients" && c.demande.nom(Entite::ARTICLE) && !mesure_dite(lire(lectures()[0])))
                    c.demande.mesure = indicateurs::Tri::QTE;
        // Names stand as « @… » in the words by now, so the « @ » of the pattern is any of them,
        // before or after the question of price.
        static const Motif CA_COUTE(R"(\bc est (?:a )?combien(?: (?:le|la|les|l|un|une|du|des))? @|@ c est (?:a )?combien\b)");
        if (CA_COUTE.chercher(joindre(question_.mots(), " ")))  // and not how many there are
            for (Candidat& c : sens)
                if (c.demande.intention == "fiche_article" &&
                    (c.demande.champ.empty() ||
                     (c.demande.champ == "ventes" && !question_.dit("VENTE") && !question_.dit("ACHAT"))))
                    c.demande.champ = "prix";
        if (sens.size() == 1 && sur)
            return Comprise{.genre = Comprise::CHIFFRES, .demande = sens[0].demande, .confiance = sens[0].confiance};
        // « Et les achats », after a client: his, and those of all. « Impayés »: ours, and those of clients.
        const auto permis = [&](const Candidat& c) { return outils::refus(db_, c.demande.intention).empty(); };
        // Both are answered without asking back, but only if the user may see both; otherwise
        // proposer() leaves out the refused one.
        if (sens.size() == 2 && question_.mentions().empty() && std::ranges::all_of(sens, permis)) {
            Comprise deux{.chacun = true, .chiffres = true};
            for (const Candidat& c : sens) deux.retour.contexte.choix.push_back(c.demande);
            return deux;
        }
        Comprise comprise = proposer(sens);
        // The choices may be answered all at once when they are one subject and none was left out:
        // 3 clients of one name give 3 choices for 3 meanings. Above 8 meanings, only if the
        // subject takes no start of a period.
        comprise.chacun = sur && comprise.retour.choix.size() == std::min(sens.size(), CHOIX_MAX) &&
                          std::ranges::all_of(sens, [&](const Candidat& c) { return c.intention == sens[0].intention; }) &&
                          (sens.size() <= CHOIX_MAX || !sens[0].intention->prend("debut"));  // it may be the others that sold
        comprise.autres = sens.size() - comprise.retour.choix.size();
        comprise.chiffres = true;
        return comprise;
    }

    /// « Le plus en retard », after how late suppliers are paid, is one of them, and no client.
    void rester_chez_les_fournisseurs(std::vector<Candidat>& sens) const {
        // Only after a figure on suppliers, and when this question says nothing of clients and
        // names nobody. Candidates are rewritten here, not dropped.
        if (!contexte_.derniere || contexte_.nommes || contexte_.derniere->champ != "fournisseurs" || question_.dit("CLIENT") ||
            !question_.mentions().empty())
            return;
        constexpr std::string_view CREANCES = "creances";
        for (Candidat& c : sens)
            if (c.demande.sujet.starts_with(CREANCES))
                if (const Intention* dettes = Catalogue::actuel().intention("dettes" + c.demande.sujet.substr(CREANCES.size()))) {
                    // « creances_echues » becomes « dettes_echues » if the catalogue has it;
                    // otherwise the candidate stays as it was. The three fields go together: the
                    // tool and the subject that a follow-up starts from must agree.
                    c.intention = dettes;
                    c.demande.intention = dettes->outil;
                    c.demande.sujet = dettes->id;
                }
    }

    /// « Chez Owendo », after what we owe, is a supplier, though a client has that name too.
    void garder_le_genre(std::vector<Candidat>& sens) const {
        if (!contexte_.derniere || contexte_.nommes || !question_.nomme_seulement()) return;
        static const std::set<std::string> DES_FOURNISSEURS = {"dettes",           "dettes_echues",    "dettes_a_venir",
                                                               "top_fournisseurs", "articles_achetes", "paiements_emis"},
                                           DES_CLIENTS = {"creances", "creances_echues",  "creances_a_venir", "top_clients",
                                                          "payeurs",  "clients_inactifs", "nouveaux_clients"};
        const Demande& avant = *contexte_.derniere;
        // The side comes from a name in the request before, or from its tool. If it points to both
        // sides or to neither, nothing is removed.
        const bool fournisseurs = avant.nom(Entite::FOURNISSEUR) || DES_FOURNISSEURS.contains(avant.intention) ||
                                  (avant.intention == "avances" && avant.champ == "fournisseurs"),
                   clients = avant.nom(Entite::CLIENT) || DES_CLIENTS.contains(avant.intention);
        if (fournisseurs == clients) return;
        const auto en_est = [&](const Candidat& c) { return c.demande.nom(fournisseurs ? Entite::FOURNISSEUR : Entite::CLIENT); };
        // Removes the others only if some candidate fits, so the list can't become empty here.
        if (std::ranges::any_of(sens, en_est)) std::erase_if(sens, std::not_fn(en_est));
    }

    /// A name stands behind these words.
    bool apres(std::initializer_list<std::string_view> avant) const {
        const auto& mots = question_.mots();
        // Only the first place where these words stand is looked at. The test against the end has
        // to come before the word behind is read.
        const auto trouves = std::ranges::search(mots, avant);
        return !trouves.empty() && trouves.end() != mots.end() && trouves.end()->starts_with('@');
    }

    /// « Stock du riz et du ciment »: no tool compares two of a kind, but the same is asked of each.
    std::vector<Candidat> a_part() const {
        std::vector<Entite> nommes, premiers;
        for (const auto& mention : question_.mentions()) {
            const auto& eux = mention.candidats;
            // All names have to be of one kind: an article beside a client ends the attempt.
            if ((eux.size() > 1 && !de_deux_genres(eux)) || (!nommes.empty() && nommes[0].type != eux[0].type)) return {};
            nommes.insert(nommes.end(), eux.begin(), eux.end());
            premiers.push_back(eux[0]);
        }
        std::vector<Candidat> sens;
        if (premiers.size() < 2) return sens;
        // « Électroménager ou téléphonie, qu'est-ce qui marche le mieux » ranks the two, and not what is in each.
        if (nommes[0].type == Entite::FAMILLE && (question_.dit("MEILLEUR") || question_.dit("MOINS_BON"))) return sens;
        // Read once, with the first candidate of each name, to get the terms and the period. The
        // names are then put in one at a time, so that the catalogue sees a question about a
        // single one.
        Lu seul = lire(premiers);
        for (const Entite& lui : nommes) {
            seul.noms = {lui};
            const auto siens = Catalogue::actuel().repondent(seul, jour_);
            // All or nothing: each name must lead to exactly one meaning, and to the same subject,
            // or the answer would mix figures or leave a name out.
            if (siens.size() != 1 || (!sens.empty() && siens[0].intention != sens[0].intention)) return {};
            sens.push_back(siens[0]);
        }
        return sens;
    }

    /// « Ventes et achats de mai »: each is asked by itself.
    std::optional<Comprise> deux_sujets() const {
        std::vector<Entite> nommes;
        for (const auto& mention : question_.mentions()) {
            if (mention.candidats.size() > 1) return {};
            nommes.push_back(mention.candidats[0]);
        }
        const Lu lu = lire(nommes);
        Comprise comprise{.chacun = true, .chiffres = true};
        for (const std::string& sujet : lu.termes) {
            if (!lu.joints.contains(sujet)) continue;
            // For « ventes et achats de mai », one turn keeps the sales and drops the purchases,
            // the other does the reverse; period and names stay in both. `joints` has to be
            // emptied, since repondent() wants all of them in one example.
            Lu seul = lu;
            seul.joints.clear();
            std::erase_if(seul.termes, [&](const std::string& t) { return t != sujet && lu.joints.contains(t); });
            const auto siens = Catalogue::actuel().repondent(seul, jour_);
            if (siens.size() != 1) return {};
            if (!lu.numero.empty())
                return Comprise{Comprise::CHIFFRES, siens[0].demande, siens[0].confiance};  // all of it is told
            comprise.retour.choix.push_back(mots_de(sujet.c_str()));
            comprise.retour.contexte.choix.push_back(siens[0].demande);
        }
        // One subject alone isn't two: essayer() then ends with nothing, and comprendre() goes on.
        if (comprise.retour.choix.size() < 2) return {};
        comprise.retour.statut = Statut::CLARIFICATION;
        comprise.retour.texte = tr("Je ne suis pas sûr de comprendre. Vouliez-vous dire :");
        return comprise;
    }

    /// « L'écart entre les deux », « lequel est le meilleur »: between the last two figures, if they are the same of two periods.
    std::optional<Comprise> entre_les_deux() const {
        if (!contexte_.derniere || !contexte_.avant_derniere || !question_.mentions().empty()) return {};
        static const Motif LEQUEL(
            R"(^(?:et )?l(?:e|a)quel(?:le)? (?:des deux )?(?:est |etait |a ete )(?:le |la )?(?:meilleure?|mieux|pire)$)");
        static const Motif ENSEMBLE(
            R"(^(?:et )?(?:le |la )?(?:total|somme|cumul) (?:des|de ces|pour les) (?:deux|2)(?: mois)?$)");
        // Lets through neutral words and words of comparison only; a sentence with a subject of
        // its own is left to the steps that follow.
        const auto compare = [](const auto& t) { return t.concept_ == Lexique::NEUTRE || joue(t.mots[0], "comparer"); };
        const std::string phrase = joindre(question_.mots(), " ");
        if (!LEQUEL.chercher(phrase) && !ENSEMBLE.chercher(phrase) &&
            (!question_.a_un("comparer") || !std::ranges::all_of(Lexique::actuel().lire(question_.mots()), compare)))
            return {};
        const Demande &a = *contexte_.avant_derniere, &b = *contexte_.derniere;
        // Comparable means the same tool, field and names over two periods; with equal periods a
        // figure would be compared with itself.
        if (a.intention != b.intention || a.champ != b.champ || a.noms != b.noms || !a.periode || !b.periode ||
            a.periode == b.periode)
            return {};
        Comprise comprise{.compare = true, .chiffres = true};
        // The figure shown last comes first, as in avec_celle_d_avant().
        comprise.retour.contexte.choix = {b, a};
        return comprise;
    }

    /// « Comparé à novembre », after the expenses of December: those.
    std::optional<Comprise> avec_celle_d_avant() const {
        const auto& mots = question_.mots();
        if (!contexte_.derniere || !question_.a_un("compare")) return {};
        periodes::Lue lue;
        try {
            // Throws when two periods are said; that case is left to comparer().
            lue = periodes::lire(mots, jour_);
        } catch (const ErreurMetier&) {
            return {};  // two of them
        }
        // More than a period and words of comparison makes it a new question, and not one about
        // the figure before.
        const bool a_son_sujet = std::ranges::any_of(Lexique::actuel().lire(lue.reste), [](const auto& t) {
            return t.concept_ != Lexique::NEUTRE && t.concept_ != "AVEC" && t.mots[0] != periodes::COUPURE &&
                   !joue(t.mots[0], "compare");
        });
        if (!lue.jours || a_son_sujet) return {};
        const Demande& avant = *contexte_.derniere;
        // The figure before can serve only if it has a period and the context holds neither
        // `nommes` nor an unanswered question. Otherwise near subjects are proposed.
        if (contexte_.nommes || !contexte_.sans_reponse.empty() || !avant.periode)
            return Comprise{.retour = proposer_proches({}), .chiffres = true};
        Demande autre = avant;
        // A request keeps its dates as text; they can be read back here because texte() wrote
        // them.
        const periodes::Jours elle{*Date::lire(avant.periode->debut), *Date::lire(avant.periode->fin)};
        // « Que le mois d'avant » is said from there, « que le mois dernier » from today.
        const auto dit = [&](const char* mot) { return std::ranges::count(mots, mot) > 0; };
        // Three ways to find the other period: one step back from the figure shown, its
        // counterpart for the words used, or else the period as read from today.
        const periodes::Jours alors = question_.a_un("relatif") && (dit("mois") || dit("semaine") || dit("annee"))
                                          ? periodes::d_avant(elle, jour_, dit("annee"))
                                          : periodes::en_regard(mots, jour_, elle).value_or(*lue.jours);
        autre.periode = {alors.debut.texte(), alors.fin.texte()};
        // « Par rapport à avril », after that one: the figure before it.
        if (autre.periode == avant.periode && contexte_.avant_derniere) autre = *contexte_.avant_derniere;
        // Tested again, because `autre` may by now be the figure before the last, which can be of
        // another tool or of other names.
        if (autre.periode == avant.periode || autre.intention != avant.intention || autre.champ != avant.champ ||
            autre.noms != avant.noms || !autre.periode)
            return Comprise{.retour = proposer_proches({}), .chiffres = true};
        Comprise comprise{.compare = true, .chiffres = true};
        comprise.retour.contexte.choix = {avant, autre};
        return comprise;
    }

    static bool est_un_classement(const Demande& d) {
        return d.intention.starts_with("top_") || (d.intention == "ca_par_famille" && !d.nom(Entite::FAMILLE));
    }
    /// Two rankings don't tell who sells more than before: what lies between them does.
    static bool dire_les_ecarts(std::vector<Demande>& classements) {
        // Changes the requests in place and may stop after the first, so a caller has to drop them
        // all on false. Only plain rankings qualify: no field yet, not of suppliers, and narrowed
        // by nothing but families.
        for (Demande& d : classements) {
            const bool famille_seule = std::ranges::all_of(d.noms, [](const Entite& e) { return e.type == Entite::FAMILLE; });
            if (!d.champ.empty() || d.intention == "top_fournisseurs" || !famille_seule) return false;
            d.champ = "ecarts";
        }
        return true;
    }

    /// « Quelle famille a le plus augmenté », after the sales of one month, or of two: from one to the other. Who spoke of none
    /// means the last one that is over.
    std::optional<Comprise> ecarts_des_memes() const {
        if (!question_.a_un("change")) return {};
        // The words of change are taken out and the rest is read as a plain question without
        // context. It must come out as a ranking that has no period of its own.
        francais::Mots mots = dits_;
        std::erase_if(mots, [](const std::string& mot) { return joue(mot, "change"); });
        const Comprise une = Comprehension(db_, joindre(mots, " "), {}, jour_).comprendre();
        if (une.genre != Comprise::CHIFFRES || une.demande.periode || !est_un_classement(une.demande)) return {};
        std::vector<Demande> deux(2, une.demande);
        // Two periods were just shown side by side: they are taken over in their order.
        if (contexte_.chacun && contexte_.choix.size() == 2 && contexte_.choix[0].periode != contexte_.choix[1].periode) {
            for (std::size_t i = 0; i < 2; ++i) deux[i].periode = contexte_.choix[i].periode;
        } else {
            // On 10 March, `elle` is the whole of February, from the 1st to its last day. The
            // period of the figure before replaces it if there is one, and the second request gets
            // what comes before it.
            const Date ce_mois{jour_.annee, jour_.mois};
            periodes::Jours elle{ce_mois.plus_mois(-1), ce_mois.plus_jours(-1)};
            if (contexte_.derniere && contexte_.derniere->periode)
                elle = {*Date::lire(contexte_.derniere->periode->debut), *Date::lire(contexte_.derniere->periode->fin)};
            const periodes::Jours avant = periodes::d_avant(elle, jour_);
            deux[0].periode = {elle.debut.texte(), elle.fin.texte()};
            deux[1].periode = {avant.debut.texte(), avant.fin.texte()};
        }
        if (!deux[0].periode || !deux[1].periode || !dire_les_ecarts(deux)) return {};
        Comprise comprise{.compare = true, .chiffres = true};
        comprise.retour.contexte = {.choix = std::move(deux), .chacun = true};
        return comprise;
    }

    bool dit_une_seule_periode() const {
        try {
            periodes::lire(dits_, jour_);
            return true;
        } catch (const ErreurMetier&) {  // two of them
            return false;
        }
    }

    /// « Ventes de mai et de mars », « comparer mai et mars »: the same is asked of each.
    std::optional<Comprise> comparer(bool compare) const {
        // Works on the words as they were before names were taken out, since the names are read
        // again for each half. `chacune` holds one sentence for each period.
        const auto [chacune, intervalle] = periodes::deux(dits_, jour_, compare);
        std::vector<Demande> demandes;
        // « Par rapport à 2025 », after what he couldn't tell, asks for no sales.
        const bool a_part = contexte_.sans_reponse.empty() || !dit_une_seule_periode();
        for (francais::Mots mots : chacune) {
            std::erase_if(mots, [](const std::string& mot) { return joue(mot, "compare"); });
            // The context is tried first, so that « mai et mars » after the purchases may compare
            // purchases. Failing that, sales are assumed: « comparer mai et mars » is read as «
            // ventes mai » and « ventes mars », without the context.
            Comprise une = Comprehension(db_, joindre(mots, " "), contexte_, jour_).comprendre();
            if (une.genre != Comprise::CHIFFRES && a_part)
                une = Comprehension(db_, "ventes " + joindre(mots, " "), {}, jour_).comprendre();
            if (une.genre != Comprise::CHIFFRES || !une.demande.periode) return {};
            demandes.push_back(std::move(une.demande));
        }
        // Two figures compare only if one tool gives both, in the same field.
        if (demandes.size() != 2 || demandes[0].intention != demandes[1].intention || demandes[0].champ != demandes[1].champ)
            return {};
        // Dates are compared as text, which holds as long as texte() puts the year first, then the
        // month and the day.
        const auto a_venir = [&](const Demande& d) { return d.periode->fin > jour_.texte(); };
        if (std::ranges::any_of(demandes, a_venir)) return {};  // what is owed today wasn't counted then
        if (question_.a_un("change") && est_un_classement(demandes[0]) && !dire_les_ecarts(demandes)) return {};
        // « De mars à mai » is no comparison: the two become one request from 1 March to 31 May.
        // An end before the start gives nothing.
        if (intervalle) {
            demandes[0].periode->fin = demandes[1].periode->fin;
            if (demandes[0].periode->fin < demandes[0].periode->debut) return {};
            return Comprise{Comprise::CHIFFRES, demandes[0], 1};
        }
        Comprise comprise{.compare = true, .chiffres = true};
        comprise.retour.contexte = {.choix = std::move(demandes), .chacun = true};
        return comprise;
    }

    /// Whom this question names; nothing when it names nobody.
    std::optional<std::vector<Entite>> nommes() const {
        // Nothing and an empty list differ: nothing means that nobody was named, an empty list
        // that somebody was but it isn't known who.
        if (question_.mentions().empty() && question_.inconnus().empty()) return {};
        // « Par chèque » names nobody.
        const auto lieu = [](const Noms::Mention& m) {
            return m.candidats[0].type == Entite::MODE || m.candidats[0].type == Entite::DEPOT;
        };
        if (question_.inconnus().empty() && std::ranges::all_of(question_.mentions(), lieu)) return {};
        std::vector<Entite> seuls;
        for (const auto& mention : question_.mentions()) {
            if (mention.accord == Noms::Mention::PROCHE) continue;
            if (mention.candidats.size() == 1) seuls.push_back(mention.candidats[0]);
        }
        // Of two clients, nobody knows who « il » is.
        const auto genre = [](const Entite& e) { return e.est_tiers() ? Entite::CLIENT : e.type; };
        // The count needs the whole list, hence the copy: elements of `seuls` are moved about
        // while it is being thinned out. Of two clients and one article, both clients go and the
        // article stays.
        const std::vector<Entite> tous = seuls;
        std::erase_if(seuls, [&](const Entite& e) {
            return std::ranges::count_if(tous, [&](const Entite& autre) { return genre(autre) == genre(e); }) > 1;
        });
        return seuls;
    }

    // Asking back ------------------------------------------------------------------------------------------

    Comprise proposer(const std::vector<Candidat>& sens) const {
        // Needs at least one candidate: the confidence of the first stands for the whole.
        Comprise comprise{.confiance = sens[0].confiance};
        // He chooses among what differs: which soap, for the client that he named.
        const auto commun = [&](const Entite& e) {
            // A name found in all the candidates tells nothing apart and is left out of the
            // labels. A lone candidate keeps its names, or its label wouldn't say whom it is
            // about.
            return sens.size() > 1 && std::ranges::all_of(sens, [&](const Candidat& c) {
                       return std::ranges::find(c.demande.noms, e) != c.demande.noms.end();
                   });
        };
        for (const Candidat& candidat : sens) {
            std::vector<std::string> noms;
            for (const Entite& e : candidat.demande.noms)
                if (!commun(e)) noms.push_back(libelle(e));
            // The names that tell the candidates apart are the label; without any, it is that of
            // the subject, then that of its tool.
            std::string texte = noms.empty() ? libelle(candidat.intention->id) : joindre(noms, ", ");
            if (texte.empty()) texte = libelle(candidat.intention->outil);
            // Skips what has no label, what comes after the eighth choice and what the user's
            // rights refuse. The two lists below grow together: a text and its request stand at
            // the same place.
            if (texte.empty() || comprise.retour.choix.size() == CHOIX_MAX ||
                !outils::refus(db_, candidat.demande.intention).empty())
                continue;
            comprise.retour.choix.push_back(texte);
            comprise.retour.contexte.choix.push_back(candidat.demande);
        }
        // The tool says why he may not.
        if (comprise.retour.choix.empty()) return {Comprise::CHIFFRES, sens[0].demande, sens[0].confiance};
        comprise.retour.contexte.nommes = nommes();
        comprise.retour.statut = Statut::CLARIFICATION;
        comprise.retour.texte =
            question_.mentions().empty()
                ? tr("Je ne suis pas sûr de comprendre. Vouliez-vous dire :")
                : tr("Quelle fiche souhaitez-vous consulter ? Choisissez une proposition ou précisez le code.");
        // Said only when the list is full: with 11 candidates and 8 choices, there are 3 others.
        if (comprise.retour.choix.size() == CHOIX_MAX && sens.size() > CHOIX_MAX)
            comprise.retour.texte += " " + tr("Il y en a {n} autres.", {{"n", sens.size() - CHOIX_MAX}});
        return comprise;
    }

    /// It asks how much, of when or of whom; or it goes on with the figures before: « et les fournisseurs ».
    bool demande_un_chiffre() const {
        // A word that goes on from something counts only if there is a figure to go on from;
        // otherwise one of the words must ask for a figure by its own concept.
        const auto& mots = question_.mots();
        return (contexte_.derniere && !mots.empty() && joue(mots.front(), "suite")) ||
               std::ranges::any_of(Lexique::actuel().lire(mots),
                                   [](const auto& terme) { return joue(terme.concept_, "demande_un_chiffre"); });
    }

    Reponse dire_inconnu(const std::string& mot) const {
        // « Boîte » stands in many names, and says but how the goods are packed.
        Params valeurs;
        const std::string un = francais::singulier(mot), dedans = db_.contient_expr("articles", {"designation"}, {un}, valeurs);
        constexpr std::size_t COURT = 3;  // letters: « g »
        // Counted only for a word of more than 3 letters that names a container, and only if the
        // user may list articles, so the number tells him nothing that he may not see.
        const auto n = un.size() > COURT && joue(un, "contenant") && rbac().can("articles", "LIST")
                           ? db_.fetch_scalar("SELECT COUNT(*) FROM articles WHERE " + dedans, valeurs).entier()
                           : 0;
        // From 2 articles on, the word is said to be in their names. With 1 or 0 it is treated
        // like any unknown name.
        if (n > 1)
            return demander_retour(
                tr("Je ne comprends pas « {mot} » ici : {n} articles l'ont dans leur nom.", {{"n", n}, {"mot", mot}}));
        // What he may not list may well bear that name.
        if (!rbac().can("clients", "LIST") || !rbac().can("fournisseurs", "LIST") || !rbac().can("articles", "LIST"))
            return demander_retour(
                tr("Je ne comprends pas « {mot} » : aucune des fiches que vous avez le droit de consulter ne porte ce nom.",
                   {{"mot", mot}}),
                Statut::ABSENT);
        return demander_retour(
            tr("Je ne comprends pas « {mot} » : aucun client, fournisseur, article, famille ou dépôt ne porte ce nom.",
               {{"mot", mot}}),
            Statut::ABSENT);
    }

    // Goes from the most precise reason to the vaguest and gives the first that applies: unknown
    // words, a period not understood, a document or a person missing, a period that doesn't suit
    // the subject, and last what could be asked instead.
    Reponse dire_pourquoi() const {
        francais::Mots inconnus = question_.inconnus();
        // Words that a rewriting put there are left out, so that the reply doesn't quote what he
        // didn't type.
        std::erase_if(inconnus, [&](const std::string& mot) { return !est_de_lui(mot); });
        if (!inconnus.empty()) return dire_inconnu(joindre(inconnus, " "));
        const Lu lu = lire(lectures()[0]);
        for (const std::string& terme : lu.termes)
            if (terme.starts_with('?') && est_de_lui(terme.substr(1))) return dire_inconnu(terme.substr(1));
        if (const std::string temps = mots_de("TEMPS"); !temps.empty())
            return demander_retour(
                tr("Je ne comprends pas la période « {mot} ». Dites par exemple « ce mois », « la semaine dernière » ou « du 1er "
                   "au 15 mars ».",
                   {{"mot", temps}}));
        if (!mots_de("CE_DOCUMENT").empty())
            return demander_retour(
                tr("Ouvrez le document concerné, puis posez votre question, ou demandez par exemple « mes créances échues »."));
        if (sans_savoir_de_qui())
            return demander_retour(
                tr("De quel client ou fournisseur parlez-vous ? Affichez sa fiche ou citez son nom, par exemple « solde du "
                   "client Kombelo »."));
        // The question is tried again without its period. If it then has an answer, the period was
        // what stood in the way, and the reply says whether it hasn't begun or isn't taken by that
        // subject.
        Lu sans_periode = lu;
        sans_periode.passe = sans_periode.echeances = {};
        if (lu.passe && !Catalogue::actuel().repondent(sans_periode, jour_).empty())
            return demander_retour(lu.passe->debut > jour_
                                       ? tr("Cette période n'a pas encore commencé : il n'y a pas de chiffres.")
                                       : tr("Cette demande ne prend pas encore en charge une période calendaire. Pour les "
                                            "échéances, précisez « dans 30 jours » ; "
                                            "pour les inactifs ou invendus, « depuis 90 jours »."));
        Reponse retour = question_.mentions().empty() ? proposer_proches(lu) : proposer_sur_lui();
        // Goes in front of the proposals, and the sentence of the next test in front of both: when
        // the two apply, the reply begins with what has no figures.
        if (const std::string restriction = mots_de("RESTRICTION");
            !restriction.empty() && est_de_lui(decouper(restriction, " ").front()))
            retour.texte = tr("Je ne sais pas tenir compte de « {mot} ».", {{"mot", restriction}}) + "\n" + retour.texte;
        if (const std::string autre = mots_de("AUTRE"); !autre.empty() && est_de_lui(decouper(autre, " ").front()))
            retour.texte = tr("Je n'ai pas de chiffres qui répondent à « {mot} ».", {{"mot", autre}}) + "\n" + retour.texte;
        return retour;
    }
    /// He typed it: « chaquesamedi » and « versebanque » are turns of phrase, rewritten.
    bool est_de_lui(const std::string& mot) const { return francais::phrase(texte_).find(mot) != std::string::npos; }
    // Such a word needs somebody to stand for: here the sentence names nobody and the context
    // offers nobody either.
    bool sans_savoir_de_qui() const {
        return !mots_de("LUI").empty() && question_.mentions().empty() && suite_.presents().empty();
    }
    std::string mots_de(const char* concept_) const { return question_.mots_de(concept_, jour_); }

    Reponse proposer_proches(const Lu& lu) const {
        std::vector<Candidat> proches;
        // Label and rights are tested as in proposer(), so that none of the three is dropped there
        // and at least one choice comes out.
        for (Candidat& c : Catalogue::actuel().proches(lu, jour_, joindre(question_.mots(), " ")))
            if (proches.size() < 3 && !libelle(c.intention->id).empty() && outils::refus(db_, c.demande.intention).empty())
                proches.push_back(std::move(c));
        if (proches.empty())
            return demander_retour(
                tr("Je ne suis pas sûr de comprendre. Précisez le sujet et la période, par exemple « CA ce mois » ou « top 5 "
                   "articles ce mois »."));
        Reponse retour = proposer(proches).retour;
        retour.intention = proches[0].intention->id;
        retour.confiance = proches[0].confiance;
        retour.semantique = Encodeur::actuel() != nullptr;
        return retour;
    }
    /// What can be asked about whom it names.
    Reponse proposer_sur_lui() const {
        // The rows follow the order of Entite::Type and have to be changed along with it. Places
        // left out are null pointers: a kind with an empty row, such as the fifth, gets a reply
        // without suggested questions.
        static constexpr std::array<std::array<const char*, 3>, 9> QUESTIONS = {{
            {"solde de ", "téléphone de ", "achats de "},  // by type
            {"solde de ", "téléphone de ", "achats chez "},
            {"stock de ", "ventes de "},
            {"ventes de ", "top 5 articles de "},
            {},
            {"dépenses de "},
            {"encaissements "},
            {"salaire de ", "téléphone de "},
        }};
        const auto& mention = question_.mentions()[0];
        const Entite& lui = mention.candidats[0];
        // Several who share a name are spoken of in the words he used; a single one gets its
        // label. The questions follow the kind of the first.
        const std::string nom = mention.candidats.size() == 1 ? lui.libelle : mention.mots;
        Reponse retour = demander_retour(tr("Je ne sais pas répondre à cela sur « {nom} ».", {{"nom", nom}}));
        for (const char* question : QUESTIONS[lui.type])
            if (question) retour.actions.push_back({question + nom, Action::DEMANDER, question + nom});
        return retour;
    }

    DatabaseWorker& db_;
    // Only a reference: a temporary context such as `{}` lasts until the end of the expression,
    // which is why such an object is built and asked in the same one.
    const Contexte& contexte_;
    const Date jour_;
    const std::string texte_;
    // Members are built in this order: `dits_` copies the words of `question_`, and `suite_` is
    // given `question_` too, so neither may move above it.
    Question question_;
    const francais::Mots dits_ = question_.mots();  // before names were taken out
    const Suite suite_{db_, question_, contexte_, jour_};
};

}  // namespace

/// « À Kombelo », after « combien je lui ai vendu », and « en mars », after « les devis »: all of it, asked again.
static std::optional<Comprise> completer(DatabaseWorker& db, std::string_view question, const Contexte& contexte,
                                         const Date& jour) {
    // Both sentences are read, so that names of the new one can be set against those of the old.
    // The old words are also kept in `mots`, from which the joined sentence is built.
    Question suite(db, question), avant(db, contexte.sans_reponse);
    suite.nommer();
    avant.nommer();
    francais::Mots mots = en_clair(contexte.sans_reponse);
    try {
        const auto lue = periodes::lire(suite.mots(), jour);
        // The new sentence may hold names, a period and neutral words. Any other concept makes it
        // a question in its own right.
        const bool seulement = std::ranges::all_of(Lexique::actuel().lire(lue.reste), [](const auto& t) {
            return t.concept_ == Lexique::NEUTRE || t.mots[0].starts_with('@') || t.mots[0] == periodes::COUPURE;
        });
        if (!seulement || !suite.inconnus().empty() || (!lue.jours && suite.mentions().empty())) return {};
        // The new period takes the place of the old one: with two in the joined sentence, the
        // reading of periods would throw.
        if (lue.jours) mots = periodes::lire(mots, jour).reste;
    } catch (const ErreurMetier&) {
        return {};
    }
    std::set<std::string> remplaces;  // by who is named now
    if (!suite.mentions().empty()) {
        // Words that nobody could explain go as a whole, as the name given now may be what they
        // meant. Known names go only if they are of the kind of the first new one: one client
        // replaces another, and an article beside him stays.
        remplaces.insert(avant.inconnus().begin(), avant.inconnus().end());
        for (const auto& mention : avant.mentions())
            if (mention.candidats[0].type == suite.mentions()[0].candidats[0].type)
                for (const std::string& mot : decouper(mention.mots, " ")) remplaces.insert(mot);
    }
    std::erase_if(mots, [&](const std::string& mot) { return mot == periodes::COUPURE || remplaces.contains(mot); });
    const std::string entiere = joindre(mots, " ") + " " + std::string(question);
    // Only the screen is passed on: the sentence is complete, and earlier figures could bend its
    // sense. The result counts if it holds figures or choices; otherwise the caller reads the new
    // question by itself.
    Comprise comprise = Comprehension(db, entiere, {.ecran = contexte.ecran}, jour).comprendre();
    if (comprise.genre == Comprise::CHIFFRES || comprise.chacun || !comprise.retour.choix.empty()) return comprise;
    return {};
}

/// « Et en avril », after the rice and the cement, and « ils me doivent combien », after the best clients, are asked of each.
static std::optional<Comprise> de_chacun(DatabaseWorker& db, std::string_view question, Contexte contexte, const Date& jour,
                                         const std::vector<Demande>& eux) {
    // All but the screen and `chiffres` is cleared, and `derniere` is set anew in each turn: the
    // question is understood as if each one alone had just been shown.
    contexte = {.ecran = contexte.ecran, .chiffres = contexte.chiffres};
    std::vector<Demande> demandes;
    for (const Demande& lui : eux) {
        contexte.derniere = lui;
        Comprise sienne = Comprehension(db, question, contexte, jour).comprendre();
        if (const auto& deux = sienne.retour.contexte.choix; sienne.chacun && deux.size() == 2 && deux[1].noms.empty())
            sienne = {.genre = Comprise::CHIFFRES, .demande = deux[0]};  // his, and not that of all besides
        // The figures must all come from the tool of the first, or each stay with the tool it was
        // shown by.
        const bool pareille =
            demandes.empty() || sienne.demande.intention == demandes[0].intention || sienne.demande.intention == lui.intention;
        if (sienne.genre != Comprise::CHIFFRES && lui.noms.empty() && !demandes.empty()) continue;  // « reçu », of him alone
        // Apart from the case above, one without a figure ends it all: a list with somebody
        // missing would pass for complete.
        if (sienne.genre != Comprise::CHIFFRES || !pareille) return {};
        if (sienne.demande.noms.empty() && std::ranges::any_of(lui.noms, &Entite::est_marchandise)) return {};  // of all there is
        // Requests that come out equal are kept once; if a single one is left, it is answered as a
        // plain figure.
        if (!std::ranges::count(demandes, sienne.demande)) demandes.push_back(sienne.demande);
    }
    if (demandes.empty()) return {};
    if (demandes.size() == 1) return Comprise{.genre = Comprise::CHIFFRES, .demande = demandes[0], .confiance = 1};
    // There are at least two by now. `a` and `b` refer into `demandes`, so they can't be read once
    // it is moved below.
    const Demande &a = demandes[0], &b = demandes[1];
    // Two periods of the same subject and names are compared; any other set is answered one by
    // one.
    const bool compare = demandes.size() == 2 && a.sujet == b.sujet && a.noms == b.noms && a.periode && b.periode;
    Comprise comprise{.chacun = !compare, .compare = compare, .chiffres = true};
    comprise.retour.contexte = {.choix = std::move(demandes), .chacun = true};
    return comprise;
}

/// « Et Ntem Commerce », after the four of another name: what was asked of those is asked of these.
static std::optional<Comprise> d_autres(DatabaseWorker& db, std::string_view question, const Contexte& contexte,
                                        const Date& jour) {
    Question posee(db, question);
    posee.nommer();
    const auto& premiere = contexte.choix.front();
    // The figures shown may differ by the one name that each has, not by tool or field. Then the
    // first can stand for all, and the new name takes the place of its own.
    const auto pareille = [&](const Demande& d) {
        return d.intention == premiere.intention && d.champ == premiere.champ && d.noms.size() == 1;
    };
    if (!posee.nomme_seulement() || !std::ranges::all_of(contexte.choix, pareille)) return {};
    Comprise comprise = Comprehension(db, question, {.ecran = contexte.ecran, .derniere = premiere}, jour).comprendre();
    return comprise.genre == Comprise::CHIFFRES || comprise.chacun ? std::optional(std::move(comprise)) : std::nullopt;
}

/// « Et le samedi », after the sales of a month: all of its Saturdays, beside the other days.
static bool demande_chaque_samedi(std::string_view question, const Contexte& contexte) {
    static const Motif JOUR(R"(^(?:et )?(?:pour )?(?:le|les|des|du) (?:lundi|mardi|mercredi|jeudi|vendredi|samedi|dimanche)s?$)");
    constexpr int SEMAINE = 7;
    const auto montres = contexte.sans_reponse.empty() && !contexte.chacun ? contexte.jours_montres() : std::nullopt;
    // The ends must be at least 7 days apart: 1 to 7 March is a difference of 6 and fails, 1 to 8
    // March is 7 and passes. Within seven days, each weekday comes only once.
    return montres && contexte.derniere->intention == "ca_periode" && montres->fin - montres->debut >= SEMAINE &&
           JOUR.chercher(joindre(en_clair(question), " "));
}

Comprise comprendre(DatabaseWorker& db, std::string_view question, const Contexte& contexte, const Date& jour) {
    // Calls itself with a fixed sentence that the pattern doesn't match, so it goes one level
    // deep. The context is passed on, as the period shown is in it.
    if (demande_chaque_samedi(question, contexte)) return comprendre(db, "ventes joursemaine", contexte, jour);
    if (!contexte.sans_reponse.empty())
        if (auto entiere = completer(db, question, contexte, jour)) return *entiere;
    // « Aminata », after the two who may be meant.
    if (!contexte.choix.empty()) {
        // A name alone picks among the choices offered, if exactly one of them has it. With none
        // or several, the question goes on like any other.
        Question nom(db, question);
        nom.nommer();
        if (nom.nomme_seulement() && nom.mentions().size() == 1) {
            const auto& candidats = nom.mentions()[0].candidats;
            std::vector<Demande> dits;
            std::ranges::copy_if(contexte.choix, std::back_inserter(dits), [&](const Demande& choix) {
                return std::ranges::any_of(choix.noms, [&](const Entite& e) { return std::ranges::count(candidats, e) > 0; });
            });
            if (dits.size() == 1) return {Comprise::CHIFFRES, dits[0], 1};
        }
    }
    if (contexte.chacun && contexte.sans_reponse.empty()) {
        // « Des clients seulement », after what is due on both sides.
        const Question laquelle(db, question);
        std::vector<Demande> dites;
        for (const auto& [eux, debut] : {std::pair{"CLIENT", "creances"}, {"FOURNISSEUR", "dettes"}})
            if (laquelle.precise() && laquelle.dit(eux) && !laquelle.dit("COMBIEN"))
                std::ranges::copy_if(contexte.choix, std::back_inserter(dites),
                                     [&](const Demande& d) { return d.intention.starts_with(debut) && d.noms.empty(); });
        // Exactly one of the figures shown has to fit, and one that names nobody.
        if (dites.size() == 1) return {Comprise::CHIFFRES, dites[0], 1};
        // The question is first put to each of those shown. Only if that fails may a sentence that
        // is a mere name replace them.
        if (auto tous = de_chacun(db, question, contexte, jour, contexte.choix)) return *tous;
        if (auto autres = d_autres(db, question, contexte, jour)) return *autres;
    }
    Comprise comprise = Comprehension(db, question, contexte, jour).comprendre();
    const Question posee(db, question);
    // « On leur doit combien à eux », after five suppliers, isn't what all of them are owed.
    const bool de_tous = comprise.genre == Comprise::CHIFFRES && comprise.demande.noms.empty() && contexte.derniere &&
                         contexte.derniere->textes.empty() && comprise.demande.intention != contexte.derniere->intention;
    // Two ways in: there was no answer, or there was one for all together from another tool.
    // Either way the sentence must refer to several, and the answer before must have cited
    // somebody.
    if ((comprise.genre == Comprise::RETOUR || de_tous) && contexte.derniere && !contexte.cites.empty() &&
        (posee.a_un("eux") || posee.a_un("leur"))) {
        // Each one cited is put alone into a copy of the last request, as if it had been shown for
        // him; de_chacun() then asks the question of each.
        std::vector<Demande> eux;
        for (const Entite& lui : contexte.cites) {
            eux.push_back(*contexte.derniere);
            eux.back().noms = {lui};
        }
        if (auto tous = de_chacun(db, question, contexte, jour, eux)) return *tous;
    }
    return comprise;
}

std::string libelle(std::string_view intention) {
    // A subject missing here gets an empty label, and proposer() passes over what has none. The
    // text is translated at each call, so the table isn't tied to one language.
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
        {"top_fournisseurs", a_traduire("Les achats par fournisseur")},
        {"tickets", a_traduire("Les ventes à la caisse")},
        {"valeur_stock", a_traduire("La valeur du stock")},
    };
    const auto trouve = LIBELLES.find(intention);
    return trouve == LIBELLES.end() ? "" : tr(trouve->second);
}

std::string libelle(const Entite& entite) {
    // The code follows in brackets, except where there is none or where the entity stands for
    // several.
    return tr_valeur(tr(TYPES[entite.type].libelle),
                     entite.libelle + (entite.code.empty() || entite.est_plusieurs() ? "" : " (" + entite.code + ")"));
}

}  // namespace assistant

/*
 * Works out what a question says by rewriting its list of words step by step, until names,
 * periods, concepts and unknown words are set apart. The constructor takes what must be read
 * before any correction; expliquer then repairs spelling, takes out the account and the period,
 * puts marks in the place of names and turns what remains into concepts. The steps share the words
 * and the result being filled, and their order matters, since a step sees the corrections and
 * marks of those before it. Nothing comes back when a step meets a reading that it can't settle.
 */
#include "services/assistant/explication.h"

#include "base/textes.h"
#include "services/assistant/lexique.h"
#include "services/assistant/listes.h"
#include "services/assistant/motif.h"
#include "services/assistant/question.h"

namespace assistant::lecture {
namespace {

using francais::Mots;

constexpr std::size_t ENTIER = 4;  // letters: a shorter word may be a piece of one

// Built at the first call, with the months taken from the lexicon, then kept. Through connu, these
// words escape the spelling steps even where the lists don't hold them.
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

/// The lists or periods say it.
bool connu(const std::string& mot) {
    return Lexique::des_listes().connait(mot) || temps().contains(mot);
}

/// The one word of the vocabulary that has a letter more or less: « partielement ». Empty without one.
std::string a_une_lettre(const std::string& mot, const std::set<std::string>& vocabulaire) {
    constexpr std::size_t COURT = 5;  // « Port-Gentil » is no « part »
    std::string trouve;
    if (mot.size() < COURT || vocabulaire.contains(mot)) return trouve;
    for (const std::string& connu : vocabulaire) {
        const std::string &grand = connu.size() > mot.size() ? connu : mot, &petit = connu.size() > mot.size() ? mot : connu;
        // The first letter must be the same and the lengths differ by exactly one, which also
        // makes it sure that mismatch stops before the end of the longer word.
        if (grand.size() != petit.size() + 1 || connu[0] != mot[0]) continue;
        // Skips the first letter that differs in the longer word and compares the rest: «
        // partiellement » and « partielement » part after « partiel », and « ement » is left of
        // both.
        const auto [a, b] = std::ranges::mismatch(grand, petit);
        if (!std::equal(std::next(a), grand.end(), b, petit.end())) continue;
        // Two different words within reach leave the choice open, so neither is taken. A singular
        // and its plural count as one.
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
    // Goes back through the pronouns and auxiliaries that stand before the word: in « ceux qui
    // nous mentent » it passes « nous » and stops at « qui ».
    for (std::size_t j = i; j > 0 && AVANT.contains(mots[j - 1]); --j)
        if (mots[j - 1] == "qui") return false;  // « ceux qui mentent » aren't all of them
    // The word before decides, so the first word of a question is no verb here. nommer puts a verb
    // among the ignored words, and any other unknown word among the texts to look for.
    return mot.size() > 3 && i > 0 && (AVANT.contains(mots[i - 1]) || (infinitif && mots[i - 1] == "pour"));
}

// Serves for one question. Besides plain words, mots_ comes to hold three kinds of marks: COUPURE
// where something was taken out, « % » followed by a concept already settled, and a run of « @ »
// whose length tells which mention it stands for.
class Explication {
public:
    Explication(DatabaseWorker& db, std::string_view texte, const Date& aujourdhui) : db_(db), noms_(db), jour_(aujourdhui) {
        const Question question(db, texte);
        lue_.demande.numero = question.document();
        if (question.demande_qui()) lue_.demande.mots.push_back("QUI");
        // « Fournisseurs qui ont livré »: which of them.
        static const Motif EUX(
            R"(^(?:les |nos |mes )?(?<eux>client|fournisseur|article|produit|depot|employe)s? qui (?:ne |n |nous |m |me )*(?:a|ont|attend|attendent) )");
        // The pattern is tied to the start and wants a word behind the auxiliary: « fournisseurs
        // qui ont livre » fits, « fournisseurs qui ont » doesn't.
        if (const auto eux = EUX.chercher(joindre(question.mots(), " "))) lue_.demande.mots.push_back("QUOI");
        // « Je le prends où » is about something that was spoken of.
        static const Motif LE(
            R"(\b(?:je|tu|on|nous|il|elle|ils|elles|me) (?:le|la|les|l) \w|\b(?:recoit|recevra|arrive|livre|vend|sort|trouve|prend) cela\b)");
        mots_ = question.mots();
        lue_.le = LE.chercher(joindre(mots_, " ")).has_value();
        static const Motif EN(
            R"(\ben (?:a|ai|avons|avait|avais|reste|restent|restait|veut|veulent|faut|manque|vend|vends|vendons|commande|commandons|achete|achetons|livre|livrent|recoit|attend|attends)\b)");
        lue_.en = EN.chercher(joindre(mots_, " ")).has_value();
    }

    std::optional<Lue> expliquer(const std::optional<periodes::Jours>& avant) {
        separer_les_elisions();
        corriger_les_mots();
        corriger_les_participes();
        marquer_les_parts();
        static const std::set<std::string> SUITES = {"et", "dont", "donc", "sinon", "mais", "puis", "pareil"};
        lue_.suite = !mots_.empty() && SUITES.contains(mots_[0]);
        // A supposition asks for no recorded figure, so it is given up before any period or name
        // is read.
        if (!mots_.empty() && mots_[0] == "si") return {};  // « si je baisse le prix »
        // Has to come before the period and the numbers are read, or the digits of the account
        // would still stand among the words.
        numeroter_le_compte();
        if (!lire_la_periode(avant)) return {};
        corriger_les_noms();
        if (!nommer()) return {};
        if (!retenir_les_concepts()) return {};
        return std::move(lue_);
    }

private:
    auto place(std::size_t i) { return mots_.begin() + static_cast<std::ptrdiff_t>(i); }
    static bool est_marque(const std::string& mot) {
        return mot == periodes::COUPURE || mot.starts_with('@') || mot.starts_with('%');
    }

    /// « Davant » lacks an apostrophe.
    void separer_les_elisions() {
        // Takes off the letter when the rest is a known word, or the name of somebody or something
        // once put in its place. A word of just four letters has only the second way. The size is
        // tested before mot[1] is read.
        for (std::size_t i = 0; i < mots_.size(); ++i)
            if (const std::string mot = mots_[i];
                !connu(mot) && mot.size() >= ENTIER && std::string_view("djlmnst").find(mot[0]) != std::string_view::npos &&
                std::string_view("aeiouh").find(mot[1]) != std::string_view::npos &&
                ((mot.size() > ENTIER && connu(mot.substr(1)) && !noms_.autour(mots_, i)) ||  // « savons » is soap
                 est_un_nom(i, mot.substr(1)))) {
                // `mot` is a copy, since the insertion may move the words in memory. The letter
                // goes in front, so the loop meets the rest of the word next: « davant » becomes «
                // d », « avant ».
                mots_[i] = mot.substr(1);
                mots_.insert(place(i), mot.substr(0, 1));
            }
    }

    // Tries the shorter word within a copy of the whole question, because autour reads a name
    // together with its neighbours. A real word, or one that already belongs to a name, stays as
    // it is.
    bool est_un_nom(std::size_t i, const std::string& mot) const {
        if (est_un_vrai_mot(mots_[i]) || noms_.autour(mots_, i)) return false;
        Mots essai = mots_;
        essai[i] = mot;
        return noms_.autour(essai, i).has_value();
    }

    void corriger_les_mots() {
        for (std::string& mot : mots_) {
            if (connu(mot) || Lexique::actuel().joue(mot, "vrai_mot")) continue;  // « prête » is no slip for « perte »
            // The first suggestion that is itself known wins, so the order given by d_une_faute
            // decides between several.
            const auto autres = d_une_faute(mot);
            if (const auto autre = std::ranges::find_if(autres, connu); autre != autres.end()) mot = *autre;
        }
    }

    /// « Avons-nous payer » is what was paid.
    void corriger_les_participes() {
        static const std::set<std::string> AUXILIAIRES = {"ai", "a", "avons", "ont", "avez"};
        const auto sujet = [&](std::size_t i) { return mots_[i] == "nous" || mots_[i] == "on"; };
        for (std::size_t i = 1; i < mots_.size(); ++i) {
            const bool apres = AUXILIAIRES.contains(mots_[i - 1]) ||
                               (i > 1 && sujet(i - 1) && AUXILIAIRES.contains(mots_[i - 2]));  // « avons-nous »
            // « Reste a payer » keeps its infinitive, while « on a payer » becomes « on a paye »:
            // a subject or « m » before « a » makes it an auxiliary.
            const bool a_payer = mots_[i - 1] == "a" && !(i > 1 && (mots_[i - 2] == "m" || sujet(i - 2)));
            if (mots_[i].ends_with("er") && mots_[i].size() > ENTIER && apres && !a_payer &&
                connu(mots_[i].substr(0, mots_[i].size() - 1)))
                mots_[i].pop_back();
        }
    }

    /// « Par mois » is no month.
    void marquer_les_parts() {
        auto termes = lexique_.lire(mots_);
        // Replaced from the last to the first: a mark is shorter than the words it stands for, and
        // would shift the positions of the terms behind it.
        std::ranges::reverse(termes);
        for (const auto& t : termes)
            if (t.concept_.starts_with("PAR_") && t.mots.size() > 1)
                mots_.insert(mots_.erase(place(t.position), place(t.position + t.mots.size())), "%" + t.concept_);
    }

    /// « Compte 521 »
    void numeroter_le_compte() {
        // Only the first account is taken, and only if the question gave no document number. «
        // Compte 521 » leaves « compte » among the words and puts 521 in `numero`.
        for (std::size_t i = 1; i < mots_.size(); ++i)
            if (mots_[i - 1] == "compte" && lue_.demande.numero.empty() && est_un_compte(db_, mots_[i])) {
                lue_.demande.numero = mots_[i];
                mots_.erase(place(i));
            }
    }

    // Sets the past and the coming period, or an age in days, and leaves in mots_ the words that
    // aren't part of it. False when two periods can't be read as one.
    bool lire_la_periode(const std::optional<periodes::Jours>& avant) {
        periodes::Repere jour(jour_);
        constexpr std::size_t COURTE = 4;  // words: « le mois d'avant »
        const auto dit = [&](const char* role) {
            return std::ranges::any_of(mots_, [&](const std::string& mot) { return Lexique::actuel().joue(mot, role); });
        };
        // After an answer on March, « le mois d'avant » is counted from 31 March and not from
        // today. A longer question must open with a linking word to be read so, as it may well
        // stand on its own.
        const bool relative = (lue_.suite || mots_.size() <= COURTE) && dit("relatif") && dit("duree");
        if (avant && relative)
            jour = std::min(jour_, avant->fin);
        else if (avant &&
                 (lue_.suite || dit_ce_jour_la(mots_)))  // « et le premier trimestre » is that of the year that was spoken of
            jour.dits = avant;
        if (const auto deux = periodes::deux(mots_, jour_, false).chacune; deux.size() == 2) {  // « en novembre et décembre »
            const auto a = periodes::lire(deux[0], jour), b = periodes::lire(deux[1], jour);
            // The two must touch: November ends on the 30th and December begins the day after,
            // which makes one period from 1 November to 31 December. « Janvier et mars » is
            // refused.
            if (!a.jours || !b.jours || a.jours->fin.plus_jours(1) != b.jours->debut) return false;
            if (!std::ranges::count(mots_, "et")) return false;  // « de novembre, payées en décembre »
            static const Motif AUTRE_FAIT(
                R"(\bet (?:deja |ensuite )?(?:paye|regle|solde|livre|encaisse|recu|facture|rembourse|annule)e?s? )");
            if (AUTRE_FAIT.chercher(joindre(mots_, " "))) return false;  // « émises le 31 et payées en janvier »
            lue_.passe = periodes::Jours{a.jours->debut, b.jours->fin};
            mots_ = a.reste;
        } else {
            // The same words are read twice, as due dates and as a past period, so mots_ is
            // replaced only after both readings.
            lue_.avenir = periodes::lire(mots_, jour, periodes::ECHEANCES).jours;
            const auto passe = periodes::lire(mots_, jour);
            if (passe.age == periodes::Lue::SEULEMENT && passe.jours)  // « de plus de 90 jours »
                lue_.demande.depuis_jours = jour_ - passe.jours->debut + 1;
            else
                lue_.passe = passe.jours;
            mots_ = passe.reste;
        }
        // From the beginning of time up to today or later is no limit at all, so both periods are
        // dropped.
        if (lue_.passe && lue_.passe->debut == periodes::TOUJOURS && lue_.passe->fin >= jour_) lue_.passe = lue_.avenir = {};
        return true;
    }

    /// « Okoume Negcoe » is one client.
    void corriger_les_noms() {
        // Comes once the period is out of the words, so that a month isn't bent into a name. A
        // correction is kept only if it makes a name together with its neighbours and
        // se_corrige_en accepts it.
        for (std::size_t i = 0; i < mots_.size(); ++i) {
            if (connu(mots_[i]) || est_marque(mots_[i]) || noms_.autour(mots_, i)) continue;
            for (const std::string& autre : d_une_faute(mots_[i])) {
                Mots essai = mots_;
                essai[i] = autre;
                if (const auto lui = noms_.autour(essai, i); lui && se_corrige_en(*lui, mots_[i], autre)) {
                    mots_ = std::move(essai);
                    break;
                }
            }
        }
    }

    /// Whom it names, and the words that a column may hold. False for those that say « the others ».
    bool nommer() {
        // Cash desks go first, through the whole question; their marks then keep the general
        // search for names below from claiming the same words.
        for (std::size_t i = 0; i < mots_.size(); ++i)
            if (auto caisse = noms_.caisse(mots_, i)) i = remplacer_par(std::move(*caisse));
        std::string inconnus;
        // Unknown words that follow one another are joined into one text; an explained word or the
        // end of the question closes it.
        const auto finir = [&] {
            if (!inconnus.empty()) lue_.demande.textes.push_back(std::exchange(inconnus, {}));
        };
        for (std::size_t i = 0; i < mots_.size(); ++i) {
            const std::string mot = mots_[i];
            if (est_marque(mot) || francais::nombre_en_lettres(mot)) continue;
            if (est_explique(i)) {
                if (suit_un_nom(i)) return false;
                finir();
                continue;
            }
            if (auto mention = noms_.autour(mots_, i); mention && !est_un_adjectif(*mention)) {
                if (mention->fin == mention->debut + 1 && francais::singulier(mot) == "autre") return false;  // « et les autres »
                i = remplacer_par(std::move(*mention));
            } else if (const std::string autre = autrement(mot); !autre.empty()) {
                // The same place is read again with its new word. At i = 0 the unsigned index
                // wraps round, and the ++ of the loop brings it back to 0.
                mots_[i--] = autre;
            } else if (const std::string nom = bien_ecrit(i); !nom.empty()) {
                mots_[i--] = nom;
            } else {
                if (est_un_verbe(mots_, i))
                    lue_.demande.ignores.push_back(mot);
                else
                    inconnus += (inconnus.empty() ? "" : " ") + mot;
                // The word is now noted elsewhere; left in place, it would make
                // retenir_les_concepts give up.
                mots_[i] = periodes::COUPURE;
            }
        }
        finir();
        oublier_le_nom_nie(mots_, lue_.mentions);
        // « Ce qui se vend avec la peinture » is no paint.
        for (std::size_t i = 0; i < mots_.size(); ++i)
            if (mots_[i] == "avec") {
                // Moves past the small words only: in « avec la peinture » it stops at the mark of
                // the paint.
                while (++i < mots_.size() && francais::est_vide(mots_[i])) {
                }
                if (i < mots_.size() && marque_un_nom(mots_[i]) &&
                    lue_.mentions[mots_[i].size() - 1].candidats[0].est_marchandise())
                    return false;
            }
        for (std::size_t i = 1; i < mots_.size(); ++i)
            if (marque_un_nom(mots_[i - 1]) && marque_un_nom(mots_[i]) &&
                font_un_nom_inconnu(lue_.mentions[mots_[i - 1].size() - 1], lue_.mentions[mots_[i].size() - 1]))
                return false;
        return true;
    }

    /// « Komo Commerce », where nobody has this name, is no other Komo.
    bool suit_un_nom(std::size_t i) const {
        static const std::set<std::string> GENRES = {"client", "fournisseur"};  // « Komo Distribution fournisseur »
        // A mark just before the word means that at least one mention exists, which back() needs.
        if (i == 0 || !marque_un_nom(mots_[i - 1]) || GENRES.contains(francais::singulier(mots_[i])) ||
            mots_[i].size() <= ENTIER || francais::est_vide(mots_[i]) || !lue_.mentions.back().candidats[0].est_tiers())
            return false;
        // The word is known to the lexicon, yet it also opens the name of another party: two
        // parties side by side are rather one that isn't in the base.
        const auto autre = noms_.autour(mots_, i);
        return autre && autre->debut == i && autre->candidats[0].est_tiers();
    }

    bool est_explique(std::size_t i) const {
        const std::string& mot = mots_[i];
        const auto termes = lexique_.lire(mots_);
        // The first term that ends beyond i is the one that holds it: with terms of two words and
        // one word, i = 1 falls in the first and i = 2 in the second. This relies on lire giving
        // terms in order that cover the whole question.
        const auto ici = std::ranges::find_if(termes, [&](const auto& t) { return i < t.position + t.mots.size(); });
        if (ici->concept_.empty() && !francais::est_vide(mot)) return false;
        // « Ventes de maïs » is about maize, though « mais » says nothing.
        static const std::set<std::string> DE = {"de", "du", "d", "des"};
        const bool rien = ici->concept_ == Lexique::NEUTRE || ici->concept_.empty();
        // Only a lone word of four letters or more, without a concept and right behind « de » or
        // its like, is doubted. If an article's name begins there it counts as unexplained, and
        // nommer takes it for that article.
        if (!rien || ici->mots.size() > 1 || i == 0 || mot.size() < ENTIER || !DE.contains(mots_[i - 1])) return true;
        const auto nom = noms_.autour(mots_, i);
        return !nom || nom->debut != i || !std::ranges::count(nom->candidats, Entite::ARTICLE, &Entite::type);
    }

    /// « Fin » is no « sel fin ».
    bool est_un_adjectif(const Noms::Mention& mention) const {
        // True when the one word matched is inside the labels of articles but begins none of them,
        // as « fin » in « Sel fin ».
        return mention.fin == mention.debut + 1 && std::ranges::all_of(mention.candidats, [&](const Entite& e) {
                   return e.type == Entite::ARTICLE && !commence_par(e.libelle, mots_[mention.debut]);
               });
    }

    /// Another word for the same: « le courant » is electricity. Empty without one.
    std::string autrement(const std::string& mot) const {
        // From the surest to the least sure: a synonym of the lexicon, then the same sound, then
        // one letter more or less. A real word gets no further than the synonyms.
        const auto& autres = Lexique::actuel().section("autres_noms");
        if (const auto autre = autres.find(francais::singulier(mot)); autre != autres.end()) return *autre;
        if (est_un_vrai_mot(mot)) return {};
        const std::string entendu = du_meme_son(mot, lexique_);
        return entendu.empty() ? a_une_lettre(mot, lexique_.vocabulaire()) : entendu;
    }

    /// « Parpin » is said of goods, with the words that stand beside it. Empty without any.
    std::string bien_ecrit(std::size_t i) const {
        const auto voisin = noms_.proche(mots_, i);
        // A correction equal to the word must be refused: nommer reads the place again after a
        // change, and would go round without end.
        if (!voisin || voisin->corrige.empty() || voisin->corrige == mots_[i]) return {};
        Mots essai = mots_;
        essai[i] = voisin->corrige;
        return noms_.autour(essai, i) ? voisin->corrige : "";
    }

    /// « Sauf le ciment et le riz ». The word that says so has done its part.
    bool est_exclue(std::size_t i) {
        // Walks back over small words to « sauf » or to the last excluded name. In « sauf le
        // ciment et le riz », « ciment » reaches « sauf », which becomes a cut; « riz » then
        // passes « le » and « et » and reaches the place of « ciment », kept in fin_exclue_.
        static const std::set<std::string> ENTRE = {"le",     "la",          "les", "l",  "du",  "des", "de",  "d",
                                                    "client", "fournisseur", "et",  "ou", "mes", "nos", "ceux"};
        while (i > 0 && ENTRE.contains(francais::singulier(mots_[i - 1])) && fin_exclue_ != i - 1) --i;
        if (i == 0) return false;
        if (fin_exclue_ == i - 1) return true;
        if (mots_[i - 1] != "sauf") return false;
        mots_[i - 1] = periodes::COUPURE;
        return true;
    }

    /// Gives the place of its mark.
    std::size_t remplacer_par(Noms::Mention mention) {
        garder_son_genre(mention, mots_);
        const std::size_t i = mention.debut;
        // The words as they were said are kept before they are erased below.
        mention.mots = joindre(Mots(place(i), place(mention.fin)), " ");
        if (est_exclue(i)) {
            // An excluded name leaves a cut and goes to its own list, so it takes no number among
            // the marks.
            mots_.insert(mots_.erase(place(i), place(mention.fin)), periodes::COUPURE);
            fin_exclue_ = i;
            lue_.exclues.push_back(std::move(mention));
            return i;
        }
        static const std::set<std::string> VERS = {"au", "aux", "a", "dans"}, DEPUIS = {"du", "de", "depuis"};
        // The small word before a depot tells the direction of the goods: in « du Nord au Sud », «
        // du » becomes %DEPUIS and « au » becomes « vers ».
        if (i > 0 && mention.candidats[0].type == Entite::DEPOT) {
            if (VERS.contains(mots_[i - 1])) mots_[i - 1] = "vers";
            if (DEPUIS.contains(mots_[i - 1])) mots_[i - 1] = "%DEPUIS";
            if (i > 2 && mots_[i - 1] == "le" && mots_[i - 2] == "par")  // « envoyés par le Nord », « reçus par le Nord »
                mots_[i - 2] = mots_[i - 3].starts_with("recu") ? "vers" : "%DEPUIS";
        }
        // The mark is made before the mention is added, so its length less one is the index: « @ »
        // is mentions[0], « @@@ » is mentions[2].
        mots_.insert(mots_.erase(place(i), place(mention.fin)), std::string(lue_.mentions.size() + 1, '@'));
        lue_.mentions.push_back(std::move(mention));
        return i;
    }

    /// What the word behind a number counts.
    Demande::Unite unite(std::size_t i) const {
        // A number that ends the question has nothing behind it to tell its unit.
        if (i >= mots_.size()) return Demande::NON_DITE;
        if (mots_[i] == "francs") return Demande::ARGENT;
        const auto suite = lexique_.lire({mots_[i]});
        const bool marchandise = suite[0].concept_ == "QUANTITE" || suite[0].concept_ == "ARTICLE";
        return marchandise || Lexique::actuel().joue(francais::singulier(mots_[i]), "contenant") ? Demande::PIECES
                                                                                                 : Demande::NON_DITE;
    }

    // Looks at the last concept only, the one that stands nearest before the price.
    bool parle_de_vendre() const {
        const auto& mots = lue_.demande.mots;
        return !mots.empty() && (mots.back() == "VENTE" || mots.back() == "ACHAT");
    }
    bool suit_une_marchandise(std::size_t i) const {
        return i > 0 && marque_un_nom(mots_[i - 1]) && lue_.mentions[mots_[i - 1].size() - 1].candidats[0].est_marchandise();
    }

    /// False where a word is left, or a second number.
    bool retenir_les_concepts() {
        Demande& d = lue_.demande;
        for (const auto& terme : lexique_.lire(mots_)) {
            const std::string& mot = terme.mots[0];
            // An entity that stands for several is replaced by the one that bears its code.
            if (terme.concept_ == "SIMPLE")  // « le riz ordinaire » is the one of that name and no more
                for (auto& mention : lue_.mentions)
                    for (Entite& e : mention.candidats)
                        if (e.est_plusieurs() && !e.code.empty()) e = entite(db_, e.type, e.code).value();
            if (terme.nuance) d.nuances.push_back(joindre(terme.mots, " "));
            // The word must close the question without being all of it: a lone « ou » adds
            // nothing.
            const bool fin = terme.concept_ == Lexique::NEUTRE && terme.position > 0 && terme.position + 1 == mots_.size();
            if (fin && mot == "ou") d.mots.emplace_back("OU");  // « il y en a où »
            if (fin && mot == "date" && d.mots == std::vector<std::string>{"QUANTITE"}) d.nuances.push_back(mot);
            if (terme.concept_ == Lexique::NEUTRE || terme.concept_ == "SIMPLE" || mot == periodes::COUPURE ||
                mot.starts_with('@'))
                continue;
            // « Vendus à plus de 5 000 » tells their price, « pour plus de » what they add up to.
            if ((terme.concept_ == "PLUS_DE" || terme.concept_ == "MOINS_DE") && terme.position > 0 &&
                mots_[terme.position - 1] == "a" && !mot.starts_with("depass") &&
                (parle_de_vendre() || suit_une_marchandise(terme.position - 1)))
                d.mots.emplace_back("PRIX");
            if (mot.starts_with('%')) {
                d.mots.push_back(mot.substr(1));
            } else if (const auto compose = lexique_.section("compose").find(terme.concept_);
                       compose != lexique_.section("compose").end()) {
                for (const auto& un : *compose) d.mots.push_back(un.get<std::string>());  // « il en reste » is the stock of it
            } else if (!terme.concept_.empty()) {
                // OU_BIEN goes in before the second concept, so the list reads first, OU_BIEN,
                // second. Whether the two are told apart is for listes to say.
                const std::string lien = terme.position > 0 ? mots_[terme.position - 1] : "";
                if ((lien == "ou" || lien == "et") && !d.mots.empty() &&
                    listes::se_disent_a_part(d.mots.back(), terme.concept_, lien == "ou"))
                    d.mots.emplace_back(listes::OU_BIEN);
                d.mots.push_back(terme.concept_);
            } else if (const auto n = francais::nombre_en_lettres(mot); n && mot != "un" && mot != "une") {
                // One threshold or count is all that a question can hold; with a second, nothing
                // tells which is meant. « Un » and « une » are taken for articles, not for the
                // number 1.
                if (d.n) return false;
                d.n = n;
                d.unite = unite(terme.position + 1);
            } else if (!francais::est_vide(mot)) {
                return false;
            }
        }
        // Has to wait for the end of the loop: erasing a mention shifts the indexes that the marks
        // give.
        if (lue_.dit("CAISSE"))  // all is cash there
            std::erase_if(lue_.mentions, [](const Noms::Mention& m) { return m.candidats[0].type == Entite::MODE; });
        return true;
    }

    DatabaseWorker& db_;
    const Noms noms_;
    // The vocabulary of the lists; roles, synonyms and months are asked of Lexique::actuel()
    // instead.
    const Lexique& lexique_ = Lexique::des_listes();
    // Today, which stays fixed; lire_la_periode moves a reference day of its own.
    const Date jour_;
    Mots mots_ = {};
    // Place of the last excluded name in mots_; empty until there is one.
    std::optional<std::size_t> fin_exclue_ = {};
    Lue lue_ = {};
};

}  // namespace

bool dit_ce_jour_la(const Mots& mots) {
    // The closing « la » is required: « ce mois » alone is the current one and doesn't point back.
    static const Motif CE_JOUR_LA(R"(\bce(?:tte)? (?:jour|semaine|mois|annee) la\b)");
    return CE_JOUR_LA.chercher(joindre(mots, " ")).has_value();
}

bool est_un_compte(DatabaseWorker& db, const std::string& numero) {
    constexpr std::size_t COURT = 2;
    // Compares the beginning of the account numbers, so « 52 » is accepted if the chart holds 521.
    // A single digit, or anything but digits, is refused without a query.
    return numero.size() >= COURT && std::ranges::all_of(numero, [](unsigned char c) { return std::isdigit(c); }) &&
           !db.fetch_all("SELECT 1 AS x FROM plan_comptable WHERE SUBSTR(numero, 1, " + std::to_string(numero.size()) + ") = ?",
                         {numero}, {1, 0})
                .empty();
}

std::optional<Lue> expliquer(DatabaseWorker& db, std::string_view texte, const Date& aujourdhui,
                             const std::optional<periodes::Jours>& avant) {
    // A new object for each question, since its result is moved out at the end and its words have
    // been rewritten.
    return Explication(db, texte, aujourdhui).expliquer(avant);
}

}  // namespace assistant::lecture

#include "services/assistant/periodes.h"

#include "base/textes.h"
#include "services/assistant/lexique.h"
#include "services/assistant/motif.h"
#include "utils/langues.h"

#include <functional>
#include <utility>

namespace periodes {
namespace {

using Trouve = Motif::Trouve;
using Json = nlohmann::json;

/// What has no sense as a date, whoever said it.
struct Invalide {};
/// « Le deuxième » may be a client: no quarter was spoken of.
struct AutreChose {};
constexpr const char* PLUSIEURS = a_traduire("Plusieurs périodes : précisez la période souhaitée.");

int nombre(const std::string& texte, int min, int max) {
    const auto n = francais::nombre_en_lettres(texte);
    if (!n || *n < min || *n > max) throw Invalide();
    return *n;
}
/// "1er", "deuxieme", "3".
int rang(const std::string& texte, int max) {
    static constexpr std::string_view RANGS[] = {"premier", "deuxieme", "troisieme", "quatrieme"};
    const auto nomme = std::ranges::find(RANGS, texte);
    const int n = nomme != std::end(RANGS) ? static_cast<int>(nomme - RANGS) + 1
                  : texte == "second"      ? 2
                                           : std::atoi(texte.c_str());
    if (n < 1 || n > max) throw Invalide();
    return n;
}
/// 1 for Monday.
int jour_de_la_semaine(const std::string& nom) {
    static constexpr std::string_view JOURS[] = {"lundi", "mardi", "mercredi", "jeudi", "vendredi", "samedi", "dimanche"};
    return static_cast<int>(std::ranges::find(JOURS, nom) - JOURS) + 1;
}
Date jour(int annee, int mois, int jour) {
    if (mois < 1 || mois > 12 || jour < 1 || jour > jours_du_mois(annee, mois)) throw Invalide();
    return {annee, mois, jour};
}
Jours seul(const Date& jour) {
    return {jour, jour};
}
/// So many whole months from this one.
Jours mois_entiers(int annee, int mois, int nombre = 1) {
    const Date premier{annee, mois, 1};
    return {premier, premier.plus_mois(nombre - 1).fin_de_mois()};
}

/// The day, week, month or year in which this day lies.
Jours entiere(const std::string& unite, const Date& jour) {
    const Date lundi = jour.plus_jours(1 - jour.jour_semaine());
    return unite == "annee"     ? mois_entiers(jour.annee, 1, 12)
           : unite == "mois"    ? mois_entiers(jour.annee, jour.mois)
           : unite == "semaine" ? Jours{lundi, lundi.plus_jours(6)}
                                : seul(jour);
}

/// "20/03", "1er/03/2024", "3 mars", "2024-03-20", or a day alone.
struct DateDite {
    int jour = 0, mois = 0, annee = 0;
};

/// What falls due is seldom so many months away: « janvier » in December is the next one, « décembre » in January the last one.
constexpr int PLUS_LOIN_DERRIERE = 6, PLUS_LOIN_DEVANT = 9;

/// « Début mars » are its first ten days.
constexpr int DIZAINE = 10, MILIEU = 15;

struct Contexte {
    const Trouve& t;
    const Date r;  // today
    const Sens sens;
    const std::vector<std::string>& mois;
    const Json& regle;
    const std::optional<Jours>& dits;  // what was spoken of just before

    Date fin(const Date& derniere) const { return sens == ECHEANCES ? derniere : r; }
    int rang_du_mois(const std::string& nom) const { return static_cast<int>(std::ranges::find(mois, nom) - mois.begin()) + 1; }
    int annee_dite() const { return !t["annee"].empty() ? std::stoi(t["annee"]) : t["an_passe"].empty() ? 0 : r.annee - 1; }
    /// Of a month without a year: the last one, or that of the time that was spoken of; ahead the nearest one.
    int annee(int m) const {
        if (annee_dite()) return annee_dite();
        const Date d = !dits || sens != PASSE ? r : dits->debut == TOUJOURS ? dits->fin : dits->debut;
        const int proche = d.annee + (d.mois - m > PLUS_LOIN_DERRIERE);
        return sens == PASSE ? proche - (Date{proche, m} > r) : proche - (m - d.mois > PLUS_LOIN_DEVANT);
    }
    /// In whose month a day lies that has none: today, or the end of the month that was spoken of.
    Date du_mois() const {
        const bool un_mois = dits && sens == PASSE && dits->fin <= dits->debut.fin_de_mois();
        return un_mois ? std::min(r, dits->debut.fin_de_mois()) : r;
    }

    DateDite lire(const std::string& texte) const {
        auto mots = decouper(remplacer(texte, "/", " "), " ");
        if (mots[0].size() == 4) std::ranges::reverse(mots);  // 2024-05-15
        DateDite d{std::atoi(mots[0].c_str())};
        if (mots.size() > 1)
            d.mois = std::isdigit(static_cast<unsigned char>(mots[1][0])) ? std::stoi(mots[1]) : rang_du_mois(mots[1]);
        if (mots.size() > 2) d.annee = std::stoi(mots[2]) + (mots[2].size() == 2 ? 2000 : 0);
        return d;
    }
    /// Without a year, the last time that day came, or ahead the nearest one.
    Date date(const DateDite& d) const {
        if (d.annee) return jour(d.annee, d.mois, d.jour);
        const int a = sens == PASSE ? annee(d.mois) : r.annee;
        const Date cette_annee = jour(a, d.mois, d.jour);
        if (sens == PASSE) return cette_annee > r ? jour(a - 1, d.mois, d.jour) : cette_annee;
        const int annee =
            r.annee + (cette_annee < r.plus_mois(-PLUS_LOIN_DERRIERE)) - (cette_annee > r.plus_mois(PLUS_LOIN_DEVANT));
        return jour(annee, d.mois, d.jour);
    }
    /// The last one that came, or the next one.
    Date jour_du_mois(const std::string& texte) const {
        const int n = std::atoi(texte.c_str()), pas = sens == PASSE ? -1 : 1;
        if (n < 1 || n > 31) throw Invalide();
        const Date d = du_mois();
        Date mois{d.annee, d.mois, 1};
        if (pas * (n - d.jour) < 0) mois = mois.plus_mois(pas);
        while (n > jours_du_mois(mois.annee, mois.mois)) mois = mois.plus_mois(pas);
        return {mois.annee, mois.mois, n};
    }
    Date lundi() const { return r.plus_jours(1 - r.jour_semaine()); }
    Jours de_ce_mois(int decalage) const {
        const Date d = Date{r.annee, r.mois, 1}.plus_mois(decalage);
        return mois_entiers(d.annee, d.mois);
    }
    /// The part of the year in which today lies, of so many months, or one before.
    Jours partie(int mois_par_partie, int decalage) const {
        const Date d =
            Date{r.annee, (r.mois - 1) / mois_par_partie * mois_par_partie + 1, 1}.plus_mois(decalage * mois_par_partie);
        return mois_entiers(d.annee, d.mois, mois_par_partie);
    }
    /// On its last day, only that one is ahead; at the end of a week, people speak of the next seven days.
    Jours en_cours(Jours jours) const { return {sens == ECHEANCES && jours.fin == r ? r : jours.debut, fin(jours.fin)}; }
    /// Whole, or so far.
    Jours jusqu_ici(Jours jours) const { return jours.debut <= r && r <= jours.fin ? en_cours(jours) : jours; }
    /// « Cette semaine » is the present one; « toute la semaine », after one of its days, the week of that day.
    Jours celle_ci(const std::string& unite) const {
        if (dits && !t["dite"].empty() && sens == PASSE)
            if (const Jours leur = entiere(unite, dits->debut); dits->fin <= leur.fin) return jusqu_ici(leur);
        constexpr int SAMEDI = 6;
        if (unite == "semaine" && sens == ECHEANCES && r.jour_semaine() >= SAMEDI) return {r, r.plus_jours(7)};
        return en_cours(entiere(unite, r));
    }
    /// The first or second half of a year, the third quarter.
    Jours partie_nommee(const std::string& laquelle, int mois_par_partie) const {
        const int m = (rang(laquelle, 12 / mois_par_partie) - 1) * mois_par_partie + 1;
        return jusqu_ici(mois_entiers(annee(m), m, mois_par_partie));
    }
    /// The day that lies so many days, weeks, months or years back.
    Date il_y_a() const {
        const std::string unite = t["unite"];
        const int n = nombre(t["n"], 1, 1200);
        return unite == "jour"      ? r.plus_jours(-n)
               : unite == "semaine" ? r.plus_jours(-7 * n)
                                    : r.plus_mois(-n * (unite == "mois" ? 1 : 12));
    }
    /// From today, so many days, weeks, months or years away.
    Date ecart(int signe) const {
        const std::string unite = t["unite"];
        if (unite == "mois") return r.plus_mois(signe * nombre(t["n"], 1, 1200));
        if (unite.starts_with("an")) return r.plus_mois(signe * 12 * nombre(t["n"], 1, 100));
        const int jours = unite == "semaine" ? 7 * nombre(t["n"], 1, 5000) : nombre(t["n"], 1, 36600);
        return r.plus_jours(signe < 0 ? 1 - jours : jours);
    }
};

/// « Mardi 10 novembre » has to be one, the last or the next.
Jours nomme(const Contexte& c, Date (*lire)(const Contexte&)) {
    const std::string jour = c.t["jour"];
    const auto convient = [&](const Date& d) { return jour.empty() || d.jour_semaine() == jour_de_la_semaine(jour); };
    if (const Date date = lire(c); convient(date)) return seul(date);
    if (const Date autre = lire({c.t, c.r, c.sens == PASSE ? ECHEANCES : PASSE, c.mois, c.regle, c.dits}); convient(autre))
        return seul(autre);
    throw Invalide();
}

const std::map<std::string, std::function<Jours(const Contexte&)>, std::less<>> TYPES = {
    {"intervalle",
     [](const Contexte& c) {
         DateDite a = c.lire(c.t["a"]), b = c.lire(c.t["b"]);
         if (!a.mois) a.mois = b.mois;
         if (!a.annee && !b.annee && c.sens == PASSE) {  // the last one that began, over or not
             const Date debut = c.date(a);
             b.annee = debut.annee + (std::pair(b.mois, b.jour) < std::pair(a.mois, a.jour));
             return c.jusqu_ici({debut, c.date(b)});
         }
         if (!b.annee) b.annee = a.annee ? a.annee : c.date(b).annee;
         if (!a.annee) a.annee = b.annee - (a.mois > b.mois);  // "du 20/12 au 05/01"
         return Jours{c.date(a), c.date(b)};
     }},
    {"mois_a_mois",  // « de mars à juin », « de fin août à mi-octobre », « du 5 mars à fin avril »
     [](const Contexte& c) {
         const int a = c.rang_du_mois(c.t["a"]), b = c.rang_du_mois(c.t["b"]), annee = c.annee(b);
         Jours jours{{annee - (a > b), a, 1}, mois_entiers(annee, b).fin};
         const std::string des = c.t["des"], jusqu_a = c.t["jusqu_a"];
         if (des == "mi") jours.debut.jour = MILIEU;
         if (des == "fin") jours.debut = jours.debut.fin_de_mois().plus_jours(1 - DIZAINE);
         if (const int n = std::atoi(des.c_str())) jours.debut = jour(jours.debut.annee, a, n);
         if (jusqu_a == "debut") jours.fin.jour = DIZAINE;
         if (jusqu_a == "mi") jours.fin.jour = MILIEU;
         return jours;
     }},
    {"mois_et_mois",  // « octobre, novembre et décembre » are one period, « juin et décembre » two
     [](const Contexte& c) {
         const int a = c.rang_du_mois(c.t["a"]), b = c.rang_du_mois(c.t["b"]), annee = c.annee(b);
         int mois = a;
         for (const std::string& mot : decouper(c.t["entre"] + " " + c.t["b"], " "))
             if (const int m = c.rang_du_mois(mot); m <= 12 && std::exchange(mois, m) % 12 + 1 != m)
                 throw ErreurMetier(tr(PLUSIEURS));
         return c.jusqu_ici({{annee - (a > b), a, 1}, mois_entiers(annee, b).fin});
     }},
    {"jours_mois",
     [](const Contexte& c) {
         // "Du 25 au 31", on the 6th: the last ones that began, or the next ones that aren't over.
         const int a = std::stoi(c.t["a"]), b = std::stoi(c.t["b"]);
         const Date d = c.du_mois(), premier = Date{d.annee, d.mois, 1}.plus_mois(c.sens == PASSE ? -(a > d.jour) : b < d.jour);
         return Jours{jour(premier.annee, premier.mois, a), jour(premier.annee, premier.mois, b)};
     }},
    {"jour_du_mois",
     [](const Contexte& question) { return nomme(question, [](const Contexte& c) { return c.jour_du_mois(c.t["a"]); }); }},
    {"date",
     [](const Contexte& question) { return nomme(question, [](const Contexte& c) { return c.date(c.lire(c.t["date"])); }); }},
    {"semaine_du",
     [](const Contexte& c) {
         const DateDite d = c.lire(c.t["date"]);
         const Date dite = d.mois ? c.date(d) : c.jour_du_mois(c.t["date"]), lundi = dite.plus_jours(1 - dite.jour_semaine());
         return c.jusqu_ici({lundi, lundi.plus_jours(6)});
     }},
    {"bout",  // « le dernier trimestre 2026 », « les 10 premiers jours de mars », « la première quinzaine de mars »
     [](const Contexte& c) {
         const std::string unite = c.t["unite"], nom = c.t["mois"];
         const int m = nom.empty() ? 0 : c.rang_du_mois(nom), n = c.t["n"].empty() ? 1 : nombre(c.t["n"], 1, 366);
         const auto [debut, fin] = m                    ? mois_entiers(c.annee(m), m)
                                   : !c.t["ce"].empty() ? c.de_ce_mois(-!c.t["passe"].empty())
                                                        : mois_entiers(c.annee_dite(), 1, 12);
         const bool la_fin = c.t["cote"] == "dernier";
         if (const int mois = n * (unite == "mois" ? 1 : unite == "trimestre" ? 3 : unite == "semestre" ? 6 : 0)) {
             if (mois > 12) throw Invalide();
             return c.jusqu_ici(mois_entiers(debut.annee, la_fin ? 13 - mois : 1, mois));
         }
         if (unite == "quinzaine")
             return c.jusqu_ici(la_fin ? Jours{debut.plus_jours(15), fin} : Jours{debut, debut.plus_jours(14)});
         const int jours = n * (unite == "semaine" ? 7 : 1);
         const Jours dits = la_fin ? Jours{fin.plus_jours(1 - jours), fin} : Jours{debut, debut.plus_jours(jours - 1)};
         if (dits.debut < debut || fin < dits.fin) throw Invalide();
         return c.jusqu_ici(dits);
     }},
    {"jusqu_au",
     [](const Contexte& c) {
         const DateDite d = c.lire(c.t["date"]);
         const Date dite = d.mois ? c.date(d) : c.jour_du_mois(c.t["date"]), fin = dite.plus_jours(c.t["avant"].empty() ? 0 : -1);
         return Jours{c.sens == ECHEANCES ? std::min(c.r, fin) : Date{fin.annee, d.mois ? 1 : fin.mois, 1}, fin};
     }},
    {"semaine_numero",  // the one that holds the 4th of January is the first
     [](const Contexte& c) {
         const int n = std::stoi(c.t["n"]);
         if (n < 1 || n > 53) throw Invalide();
         const auto lundi = [&](int annee) {
             const Date quatre{annee, 1, 4};
             return quatre.plus_jours(1 - quatre.jour_semaine() + 7 * (n - 1));
         };
         const Date debut = lundi(c.r.annee) <= c.r ? lundi(c.r.annee) : lundi(c.r.annee - 1);
         return c.jusqu_ici({debut, debut.plus_jours(6)});
     }},
    {"autour",  // « vers le 20 décembre »
     [](const Contexte& c) {
         constexpr int PRES = 3;
         const Date dite = c.date(c.lire(c.t["date"]));
         return c.jusqu_ici({dite.plus_jours(-PRES), dite.plus_jours(PRES)});
     }},
    {"toujours_jusqu_au", [](const Contexte& c) { return Jours{TOUJOURS, c.date(c.lire(c.t["date"]))}; }},
    {"toujours", [](const Contexte& c) { return Jours{TOUJOURS, c.r}; }},
    {"apres",
     [](const Contexte& c) {
         const DateDite d = c.lire(c.t["date"]);
         const Date debut = (d.mois ? c.date(d) : c.jour_du_mois(c.t["date"])).plus_jours(1);
         return Jours{debut, debut <= c.r ? c.r : debut.plus_mois(12)};
     }},
    {"derniers_jours",
     [](const Contexte& c) {
         const bool age = c.regle.value("age", "") == "seulement" && c.t["unite"] != "jour" && c.t["unite"] != "semaine";
         return Jours{c.ecart(-1).plus_jours(age), c.r};  // « plus d'un mois » is as old as its first day
     }},
    {"prochains_jours", [](const Contexte& c) { return Jours{c.r, c.ecart(1)}; }},
    {"mois",
     [](const Contexte& c) {
         const int m = c.rang_du_mois(c.t["mois"]);
         return c.jusqu_ici(mois_entiers(
             c.annee(m) - (m == c.r.mois && (!c.t["passe"].empty() || (!c.t["depuis"].empty() && !c.annee_dite()))), m));
     }},
    {"mois_chiffre", [](const Contexte& c) { return c.jusqu_ici(mois_entiers(c.annee_dite(), rang(c.t["m"], 12))); }},
    {"fin_mois",
     [](const Contexte& c) {
         const int m = c.rang_du_mois(c.t["mois"]);
         return Jours{{c.annee(m), 1, 1}, mois_entiers(c.annee(m), m).fin};
     }},
    {"bout_pareil",  // « et les 6 derniers », after the first six months
     [](const Contexte& c) {
         const int n = nombre(c.t["n"], 1, 1200);
         if (!c.dits || c.dits->debut.jour != 1 || c.dits->fin != c.dits->debut.plus_mois(n - 1).fin_de_mois() || n > 11)
             throw AutreChose();
         return c.jusqu_ici(mois_entiers(c.dits->debut.annee, c.t["cote"] == "dernier" ? 13 - n : 1, n));
     }},
    {"partie_pareille",  // « et du second », after the first half of a year
     [](const Contexte& c) {
         if (c.dits && c.dits->debut.jour == 1 && c.dits->fin == c.dits->debut.plus_jours(14) && rang(c.t["rang"], 2) == 2)
             return c.jusqu_ici({c.dits->fin.plus_jours(1), c.dits->fin.fin_de_mois()});  // of a month
         for (const int mois : {3, 6})
             if (c.dits && (c.dits->debut.mois - 1) % mois == 0 &&
                 c.dits->fin == mois_entiers(c.dits->debut.annee, c.dits->debut.mois, mois).fin) {
                 const int premier = (rang(c.t["rang"], 12 / mois) - 1) * mois + 1;
                 return c.jusqu_ici(mois_entiers(c.dits->debut.annee, premier, mois));
             }
         throw AutreChose();
     }},
    {"trimestre", [](const Contexte& c) { return c.partie_nommee(c.t["t"], 3); }},
    {"semestre", [](const Contexte& c) { return c.partie_nommee(c.t["s"], 6); }},
    {"trimestre_courant",
     [](const Contexte& c) {
         const bool la_meme = c.dits && !c.t["dite"].empty() && c.sens == PASSE;  // « et tout le trimestre », after December
         if (!la_meme) return c.en_cours(c.partie(3, 0));
         const int premier = (c.dits->debut.mois - 1) / 3 * 3 + 1;
         return c.jusqu_ici(mois_entiers(c.dits->debut.annee, premier, 3));
     }},
    {"trimestre_precedent", [](const Contexte& c) { return c.partie(3, -1); }},
    {"semestre_courant", [](const Contexte& c) { return c.en_cours(c.partie(6, 0)); }},
    {"semestre_precedent", [](const Contexte& c) { return c.partie(6, -1); }},
    {"semaine", [](const Contexte& c) { return c.celle_ci("semaine"); }},
    {"semaine_precedente", [](const Contexte& c) { return Jours{c.lundi().plus_jours(-7), c.lundi().plus_jours(-1)}; }},
    {"semaine_prochaine", [](const Contexte& c) { return Jours{c.lundi().plus_jours(7), c.lundi().plus_jours(13)}; }},
    {"mois_courant", [](const Contexte& c) { return c.celle_ci("mois"); }},
    {"mois_precedent", [](const Contexte& c) { return c.de_ce_mois(-1); }},
    {"mois_prochain", [](const Contexte& c) { return c.de_ce_mois(1); }},
    {"fin_du_mois", [](const Contexte& c) { return Jours{c.r, c.r.fin_de_mois()}; }},
    {"annee",
     [](const Contexte& c) {
         constexpr int DEBUT = 15;  // « sur toute l'année », in its first days, is the one that has just ended
         if (!c.dits && !c.t["toute"].empty() && c.sens == PASSE && c.r.mois == 1 && c.r.jour <= DEBUT) return c.partie(12, -1);
         const bool la_meme = c.dits && c.t["dite"].size() + c.t["toute"].size() && c.sens == PASSE;  // « non, toute l'année »
         return la_meme ? c.jusqu_ici(mois_entiers(c.dits->debut.annee, 1, 12)) : c.en_cours(c.partie(12, 0));
     }},
    {"annee_precedente", [](const Contexte& c) { return c.partie(12, -1); }},
    {"annee_nommee", [](const Contexte& c) { return c.jusqu_ici(mois_entiers(c.annee_dite(), 1, 12)); }},
    {"celle_la",  // « ce mois-là »: the one that was spoken of, if it was a month
     [](const Contexte& c) {
         if (!c.dits || *c.dits != c.jusqu_ici(entiere(c.t["unite"], c.dits->debut))) throw Invalide();
         return *c.dits;
     }},
    {"voisine",  // « la veille », « le mois suivant »
     [](const Contexte& c) {
         if (!c.dits) throw Invalide();
         const Date voisin = c.t["veille"].empty() ? c.dits->fin.plus_jours(1) : c.dits->debut.plus_jours(-1);
         return c.jusqu_ici(entiere(c.t["unite"], voisin));
     }},
    {"pareille",  // « et celle d'avant », after the sales of a week
     [](const Contexte& c) {
         std::array unites = {"jour", "mois", "semaine", "annee"};
         if (!c.t["elle"].empty()) std::ranges::reverse(unites);  // « celle » is a year or a week
         for (const char* unite : unites) {
             const Jours leur = entiere(unite, c.dits ? c.dits->debut : c.r);
             if (c.dits && c.dits->debut == leur.debut &&
                 (c.dits->fin == leur.fin || (c.dits->fin == c.r && c.r < leur.fin)))  // it may last still
                 return c.jusqu_ici(entiere(unite, c.t["apres"].empty() ? leur.debut.plus_jours(-1) : leur.fin.plus_jours(1)));
         }
         throw Invalide();
     }},
    {"aujourdhui", [](const Contexte& c) { return seul(c.r); }},
    {"hier", [](const Contexte& c) { return seul(c.r.plus_jours(-1)); }},
    {"avant_hier", [](const Contexte& c) { return seul(c.r.plus_jours(-2)); }},
    {"il_y_a", [](const Contexte& c) { return seul(c.il_y_a()); }},
    {"mois_d_il_y_a", [](const Contexte& c) { return entiere("mois", c.il_y_a()); }},
    {"demain", [](const Contexte& c) { return seul(c.r.plus_jours(c.t["apres"].empty() ? 1 : 2)); }},
    {"jour_semaine",  // the last one or the next one, today included
     [](const Contexte& c) {
         if (!c.t["avant"].empty() && c.dits) {  // « le dimanche d'avant », after the 27th
             const Date veille = c.dits->debut.plus_jours(-1);
             return seul(veille.plus_jours(-((veille.jour_semaine() - jour_de_la_semaine(c.t["jour"]) + 7) % 7)));
         }
         constexpr int SEMAINE = 7;
         if (c.dits && c.sens == PASSE && c.t["dernier"].empty() &&
             (c.dits->debut < c.dits->fin || c.r - c.dits->fin >= SEMAINE)) {  // « et le samedi », after last week
             const Jours semaine = entiere("semaine", c.dits->debut);
             const Date lui = semaine.debut.plus_jours(jour_de_la_semaine(c.t["jour"]) - 1);
             if (c.dits->fin <= semaine.fin && lui <= c.r) return seul(lui);
             if (!c.t["le"].empty()) throw Invalide();  // after a month, it is each of them
         }
         const int recul = (c.r.jour_semaine() - jour_de_la_semaine(c.t["jour"]) + 7) % 7;
         if (c.sens == ECHEANCES && c.t["dernier"].empty()) return seul(c.r.plus_jours((7 - recul) % 7));
         return seul(c.r.plus_jours(-(recul == 0 && !c.t["dernier"].empty() ? 7 : recul)));
     }},
    {"week_end",  // the last one that began, or the next one
     [](const Contexte& c) {
         const Date samedi = c.r.plus_jours(-((c.r.jour_semaine() + 1) % 7));
         const bool en_cours = c.r <= samedi.plus_jours(1);
         if (c.sens == ECHEANCES && !en_cours && c.t["dernier"].empty()) return Jours{samedi.plus_jours(7), samedi.plus_jours(8)};
         if (!en_cours || c.t["dernier"].empty()) return c.jusqu_ici({samedi, samedi.plus_jours(1)});
         return Jours{samedi.plus_jours(-7), samedi.plus_jours(-6)};
     }},
    {"jour_fixe", [](const Contexte& c) { return seul(c.date(c.lire(c.regle.at("jour").get<std::string>()))); }},
};

struct Regle {
    std::function<Jours(const Contexte&)> calcul;
    Motif motif;
    const Json& json;
};
struct Regles {
    std::vector<std::string> mois;
    std::vector<Regle> liste;
};
/// Before any period: it then runs until today.
const std::string DEPUIS = R"((?<depuis>\bdepuis (?:(?:le )?debut )?(?:d[eu] |le |la )?)?)";
/// It then runs from today to its end.
const std::string D_ICI = R"((?<ici>\bd ici (?:a |au |le |la |l )?)?)";

const Regles& regles() {
    static const Regles REGLES = [] {
        const auto& periodes = Lexique::actuel().section("periodes");
        Regles r{periodes.at("mois").get<std::vector<std::string>>(), {}};
        for (const auto& regle : periodes.at("regles")) {
            std::string motif = remplacer(
                regle.at("motif").get<std::string>(), "{date}",
                R"((?:\d{1,2}(?:er)?/\d{1,2}(?:/\d{4}|/\d{2})?|\d{1,2}(?:er)? {mois}(?: \d{4})?|\d{1,2} \d{1,2} (?:19|20)\d\d|(?:19|20)\d\d \d\d \d\d))");
            motif = remplacer(motif, "{an}", "{cet_an}?");
            motif = remplacer(
                motif, "{cet_an}",
                R"((?:(?: de| en| de l annee)? (?<annee>(?:19|20)\d\d)| (?:de )?l an(?:nee)? (?<an_passe>derniere?|passee?|precedente)))");
            motif = remplacer(motif, "{mois}", "(?:" + joindre(r.mois, "|") + ")");
            motif = remplacer(motif, "{rang}", "(?:1er|premier|2e|2eme|deuxieme|second|3e|3eme|troisieme|4e|4eme|quatrieme)");
            motif = remplacer(motif, "{n}", "(?:" + francais::MOTIF_NOMBRE + ")");
            r.liste.push_back({TYPES.at(regle.at("type").get<std::string>()), Motif(DEPUIS + D_ICI + motif), regle});
        }
        return r;
    }();
    return REGLES;
}

/// A period, where it stands in the text.
struct Trouvee {
    std::size_t debut, fin;
    Jours jours;
    const Json* regle;
};
/// Takes them out of the text, each behind a cut.
std::vector<Trouvee> trouver(std::string& source, const Repere& repere, Sens sens) {
    const Date& aujourdhui = repere.jour;
    std::vector<Trouvee> trouvees;
    for (const Regle& regle : regles().liste)
        for (const Trouve& t : regle.motif.tous(source)) {
            Jours jours;
            try {
                // What began is past, and what ends is ahead, whatever the question is about.
                const bool depuis = !t["depuis"].empty(), d_ici = !t["ici"].empty();
                jours = regle.calcul({t, aujourdhui,
                                      depuis  ? PASSE
                                      : d_ici ? ECHEANCES
                                              : sens,
                                      regles().mois, regle.json, repere.dits});
                if (d_ici) jours.debut = aujourdhui;
                if (depuis) jours.fin = aujourdhui;
                if (jours.fin < jours.debut) throw Invalide();
            } catch (const AutreChose&) {
                continue;
            } catch (const Invalide&) {
                throw ErreurMetier(tr("Période invalide : précisez les dates."));
            }
            trouvees.push_back({t.debut, t.fin, jours, &regle.json});
            source.replace(t.debut, t.fin - t.debut, t.fin - t.debut, ' ').replace(t.debut, 1, COUPURE);
        }
    return trouvees;
}
francais::Mots en_mots(const std::string& texte) {
    francais::Mots mots = decouper(texte, " ");
    std::erase(mots, "");
    return mots;
}

}  // namespace

Lue lire(const francais::Mots& mots, const Repere& repere, Sens sens) {
    const std::string entier = joindre(mots, " ");
    std::string source = entier;
    Lue lue;
    auto trouvees = trouver(source, repere, sens);
    // « Impayées au 31 décembre »: what was so that evening, whatever day it is of.
    static const Motif ETAT(
        R"(\b(?:impayee?s?|(?:non|pas)(?: encore)? (?:ete )?\w+[eiu]e?s?|echue?s?|en retard|en partie|partiellement|(?:paye|regle|solde)e?s? (?=au |jusqu)|depassee?s?|avances?|acomptes?|creances?|dettes?|restai(?:en)?t|en attente)\b)");
    const bool depuis_toujours = repere.dits && repere.dits->debut == TOUJOURS;  // « et au 30 novembre »
    // « 2026 T3 » and « en 2026 jusqu'à fin novembre » are the one that lies in the other.
    if (trouvees.size() == 2) {
        std::ranges::sort(trouvees, {}, &Trouvee::debut);
        const auto dans = [](const Jours& a, const Jours& b) { return a != b && b.debut <= a.debut && a.fin <= b.fin; };
        if (rogner(entier.substr(trouvees[0].fin, trouvees[1].debut - trouvees[0].fin)).empty() &&
            dans(trouvees[1].jours, trouvees[0].jours) && !trouvees[0].regle->contains("age"))
            trouvees.erase(trouvees.begin());
    }
    for (const auto& [debut, fin, jours, regle] : trouvees) {
        if (lue.jours && *lue.jours != jours) throw ErreurMetier(tr(PLUSIEURS));
        lue.jours = jours;
        if (sens == PASSE && regle->at("type") == "jusqu_au" && (ETAT.chercher(entier) || depuis_toujours))
            lue.jours->debut = entier.substr(debut, fin - debut).find("avant") == entier.npos ? TOUJOURS : D_AVANT;
        if (regle->contains("age")) lue.age = regle->at("age") == "seulement" ? Lue::SEULEMENT : Lue::PEUT_ETRE;
    }
    lue.reste = en_mots(source);
    return lue;
}

/// « Le premier semestre contre le second semestre 2026 » are both of that year.
std::string dire_l_annee_de_chacune(std::string texte) {
    static const Motif DEUX(
        R"(\b(?<avant>(?:1er|premier|[234]e|[234]eme|deuxieme|second|troisieme) (?:semestre|trimestre)|[st][1-4])(?<lien> (?:et|contre|a) (?:[a-z]{1,2} )*(?:[a-z0-9]+ (?:semestre|trimestre)|[st][1-4])(?: de| en)? (?<annee>(?:19|20)\d\d))\b)");
    if (const auto t = DEUX.chercher(texte)) {
        const Trouve& elles = *t;
        texte.replace(elles.debut, elles.fin - elles.debut, elles["avant"] + " " + elles["annee"] + elles["lien"]);
    }
    return texte;
}

static std::string dire(const Jours& jours) {
    const auto jour = [](const Date& d) {
        return std::to_string(d.jour) + "/" + std::to_string(d.mois) + "/" + std::to_string(d.annee);
    };
    return " du " + jour(jours.debut) + " au " + jour(jours.fin) + " ";
}

/// The same days, of the year, the month or the week before, where it says but that: « décembre par rapport à l'an dernier ».
static std::optional<Jours> en_regard(const Trouvee& dite, const Jours& celle) {
    const std::string type = dite.regle->at("type");
    const int duree = celle.fin - celle.debut + 1, mois = type == "annee_precedente" ? 12 : type == "mois_precedent" ? 1 : 0;
    constexpr int SEMAINE = 7;
    if (!mois && type != "semaine_precedente") return {};
    // « Cette année contre l'an dernier », which in January is « ce mois » too.
    const bool la_suivante = celle.debut == dite.jours.fin.plus_jours(1) && (mois != 12 || celle.fin.mois > 1);
    if (la_suivante || (celle != dite.jours && duree >= (mois ? 28 * mois : SEMAINE))) return {};
    if (!mois) return Jours{celle.debut.plus_jours(-SEMAINE), celle.fin.plus_jours(-SEMAINE)};
    const Date fin = celle.fin.plus_mois(-mois);
    return Jours{celle.debut.plus_mois(-mois), celle.fin == celle.fin.fin_de_mois() ? fin.fin_de_mois() : fin};
}

std::optional<Jours> en_regard(const francais::Mots& mots, const Date& aujourdhui, const Jours& celle) {
    std::string source = joindre(mots, " ");
    const auto trouvees = trouver(source, aujourdhui, PASSE);
    return trouvees.size() == 1 ? en_regard(trouvees[0], celle).value_or(trouvees[0].jours) : std::optional<Jours>();
}

Jours d_avant(const Jours& jours, const Date& aujourdhui, bool annee) {
    const int duree = jours.fin - jours.debut + 1;
    const bool mois = jours.debut.jour == 1 && (jours.fin == jours.fin.fin_de_mois() || jours.fin == aujourdhui);
    const int combien = annee ? 12 : (jours.fin.annee - jours.debut.annee) * 12 + jours.fin.mois - jours.debut.mois + 1;
    if (!mois) return {jours.debut.plus_jours(-duree), jours.debut.plus_jours(-1)};
    const Date fin = jours.fin.plus_mois(-combien);
    return {jours.debut.plus_mois(-combien), jours.fin == jours.fin.fin_de_mois() ? fin.fin_de_mois() : fin};
}

Deux deux(const francais::Mots& mots, const Date& aujourdhui, bool compare) {
    const std::string entier = dire_l_annee_de_chacune(joindre(mots, " "));
    std::string source = compare ? remplacer(entier, " et ", " || ") : entier;
    std::vector<Trouvee> trouvees;
    try {
        trouvees = trouver(source, aujourdhui, PASSE);
    } catch (const ErreurMetier&) {  // one of them makes no sense
    }
    if (compare && trouvees.size() == 1) {  // « plus que le mois dernier »: this month
        const auto& [debut, fin, jours, regle] = trouvees[0];
        // « Les ventes ont baissé en décembre »: since November.
        const auto joue = [](const char* role) { return [role](const auto& mot) { return Lexique::actuel().joue(mot, role); }; };
        francais::Mots avant = en_mots(entier.substr(0, debut));
        std::erase_if(avant, [](const auto& mot) { return Lexique::actuel().joue(mot, "article"); });
        const bool annee = std::ranges::count(mots, "annee") > 0;
        if (std::ranges::any_of(mots, joue("change")) && (avant.empty() || !joue("que")(avant.back())))
            return {.chacune = {en_mots(entier), en_mots(std::string(entier).replace(debut, fin - debut,
                                                                                     dire(d_avant(jours, aujourdhui, annee))))}};
        if (jours.fin >= aujourdhui) return {};
        const int duree = jours.fin - jours.debut;
        // « Plus qu'en novembre », in January, is said of December: a month that has just begun is like none.
        const Date debut_mois{aujourdhui.annee, duree < 31 ? aujourdhui.mois : 1};
        const Jours finie{debut_mois.plus_mois(duree < 31 ? -1 : -12), debut_mois.plus_jours(-1)};
        const std::string la_notre = duree == 0                ? " aujourd hui "
                                     : duree < 7               ? " cette semaine "
                                     : jours.fin < finie.debut ? dire(finie)
                                     : duree < 31              ? " ce mois "
                                                               : " cette annee ";
        return {.chacune = {en_mots(std::string(entier).replace(debut, fin - debut, la_notre)), en_mots(entier)}};
    }
    if (trouvees.size() != 2) return {};
    std::ranges::sort(trouvees, {}, &Trouvee::debut);
    if (compare)
        for (const auto& [dite, celle] : {std::pair(trouvees[1], trouvees[0]), {trouvees[0], trouvees[1]}})
            if (const auto alors = en_regard(dite, celle.jours))
                return deux(en_mots(std::string(entier).replace(dite.debut, dite.fin - dite.debut, dire(*alors))), aujourdhui,
                            compare);
    if (trouvees[0].jours == trouvees[1].jours) return {};
    const auto& [a, b] = std::pair(trouvees[0], trouvees[1]);
    // « Le second semestre contre le premier » are both of the year that has ended.
    const auto sans_annee = [&](const Trouvee& t) { return rogner(entier.substr(t.debut, t.fin - t.debut)).ends_with("mestre"); };
    if (a.jours.debut.annee != b.jours.debut.annee && a.regle->at("type") == b.regle->at("type") && sans_annee(a) &&
        sans_annee(b)) {
        const auto& celle = a.jours.debut.annee > b.jours.debut.annee ? a : b;
        const int annee = std::min(a.jours.debut.annee, b.jours.debut.annee);
        return deux(en_mots(std::string(entier).insert(celle.fin, " " + std::to_string(annee) + " ")), aujourdhui, compare);
    }
    const francais::Mots liens = en_mots(entier.substr(a.fin, b.debut - a.fin)), avant = en_mots(entier.substr(0, a.debut));
    const std::string lien = liens.empty() ? "" : liens.front();
    // « La semaine de noël », « le dernier mois de l'année », « le samedi en décembre »: one lies in the other.
    const std::string suite = joindre(liens, " ") + " " + entier.substr(b.debut, b.fin - b.debut);
    if (!compare && std::ranges::any_of(std::array{"de ", "du ", "d ", "en "},
                                        [&](const char* de) { return std::string(rogner(suite)).starts_with(de); }))
        return {};
    static const Motif JOUR(R"(^(?:les? )?(?:lundi|mardi|mercredi|jeudi|vendredi|samedi|dimanche)s?$)");
    constexpr int SEMAINE = 7;
    if (!compare && a.jours.fin - a.jours.debut >= SEMAINE &&
        std::ranges::all_of(liens, [](const auto& mot) { return mot == "le" || mot == "les"; }) &&
        JOUR.chercher(std::string(rogner(entier.substr(b.debut, b.fin - b.debut)))))
        return {};  // « en décembre le dimanche »
    Deux deux{.intervalle = lien == "a" || lien == "au" || lien.starts_with("jusqu") ||
                            (!compare && !avant.empty() && avant.back() == "entre")};
    for (const auto& autre : {b, a}) {
        std::size_t debut = autre.debut;  // without « la » of « la semaine dernière », « cette semaine la » would be another one
        for (const std::string_view article : {" la ", " le ", " l "})
            if (std::string_view(entier).substr(0, debut).ends_with(article)) debut -= article.size() - 1;
        deux.chacune.push_back(en_mots(std::string(entier).replace(debut, autre.fin - debut, " ")));
    }
    return deux;
}

}  // namespace periodes

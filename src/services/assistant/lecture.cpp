#include "services/assistant/lecture.h"

#include "base/textes.h"
#include "services/assistant/comprehension.h"
#include "services/assistant/explication.h"
#include "services/assistant/lexique.h"
#include "services/assistant/listes.h"
#include "services/assistant/motif.h"
#include "services/assistant/question.h"
#include "utils/langues.h"

namespace assistant::lecture {
namespace {

using francais::Mots;

/// Those of this kind. « Mini », which is said of many goods, names none.
std::vector<Entite> nommes(const Noms::Mention& mention, Entite::Type type) {
    std::vector<Entite> siens;
    std::ranges::copy_if(mention.candidats, std::back_inserter(siens), [&](const Entite& e) { return e.type == type; });
    return type == Entite::ARTICLE && siens.size() > 1 && !de_deux_genres(siens) ? std::vector<Entite>() : siens;
}

/// Somebody lives there, though nothing may have gone there yet.
bool est_une_ville(DatabaseWorker& db, const std::string& texte) {
    return std::ranges::any_of(std::array{"clients", "fournisseurs"}, [&](const char* table) {
        return std::ranges::any_of(db.fetch_all("SELECT DISTINCT ville FROM " + std::string(table)),
                                   [&](const Row& row) { return joindre(francais::mots(row.texte("ville")), " ") == texte; });
    });
}

/// Words that no one explains stand in a column of the list, each as a word or its beginning, or it isn't that one.
bool existent(DatabaseWorker& db, const listes::Liste& liste, const std::vector<std::string>& textes) {
    constexpr std::size_t COURT = 3;
    for (const std::string& texte : textes) {
        const Mots dits = decouper(texte, " ");
        if (std::ranges::any_of(dits, [](const std::string& mot) { return mot.size() <= COURT; })) return false;
        // Who bought nothing in a period when nobody did is everybody.
        const std::string avant = periodes::TOUJOURS.texte();
        auto table = liste.lire(db, liste.en_periode ? indicateurs::Periode{avant, avant} : indicateurs::Periode{}, false);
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
        if (std::ranges::none_of(rows, le_dit) &&
            !(liste.textes == std::vector<std::string>{"c.ville"} && est_une_ville(db, texte)))
            return false;
    }
    return true;
}

bool existe(DatabaseWorker& db, const listes::Liste& liste, const std::string& numero) {
    if (const bool compte = est_un_compte(db, numero); compte || liste.de_comptes) return compte && liste.de_comptes;
    auto table = liste.lire(db, {}, false);
    table.valeurs.push_back(numero);
    return !db.fetch_all("SELECT 1 AS x FROM " + table.sql + " AND " + liste.cle + " = ?", table.valeurs, {1, 0}).empty();
}

}  // namespace

std::optional<Demande> en_liste(const Demande& avant) {
    struct Cas {
        std::string_view outil, champ;
        const char* liste;
        std::vector<std::string> dits;
    };
    static const std::vector<Cas> CAS = {
        {"ca_periode", "meilleurs_mois", "ventes", {"VENTE", "PAR_MOIS"}},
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
        {"resultat", "tva_due", "tva", {"TVA_DUE"}},
        {"tickets", "*", "tickets", {"TICKET"}},
        {"payeurs", "*", "encaissements", {"ENCAISSE", "PAR", "CLIENT"}},
        {"paiements_emis", "fournisseurs", "decaissements", {"DECAISSE", "FOURNISSEUR"}},
        {"paiements_emis", "*", "decaissements", {"DECAISSE"}},
        {"top_fournisseurs", "*", "achats", {"ACHAT", "PAR", "FOURNISSEUR"}},
        {"fournisseurs_article", "*", "achats", {"ACHAT", "PAR", "FOURNISSEUR"}},
        {"articles_achetes", "*", "achats", {"ACHAT", "PAR", "ARTICLE"}},
        {"depenses", "BROUILLON", "depenses", {"DEPENSE", "BROUILLON"}},
        {"depenses", "VALIDE", "depenses", {"DEPENSE", "IMPAYE"}},
        {"depenses", "*", "depenses", {"DEPENSE"}},
        {"salaires", "verses", "decaissements", {"DECAISSE", "EMPLOYE"}},
        {"salaires", "dus", "salaires", {"SALAIRE", "IMPAYE"}},
        {"salaires", "*", "salaires", {"SALAIRE"}},
        {"creances", "*", "factures", {"PAR", "CLIENT", "FACTURE", "IMPAYE"}},
        {"creances_echues", "*", "factures", {"FACTURE", "ECHU"}},
        {"dettes", "*", "factures_achat", {"PAR", "FOURNISSEUR", "FACTURE", "IMPAYE"}},
        {"dettes_echues", "*", "factures_achat", {"FACTURE", "FOURNISSEUR", "ECHU"}},
        {"factures", "", "factures", {"FACTURE"}},
        {"factures", "dues", "factures", {"FACTURE", "IMPAYE"}},
        {"factures", "BROUILLON", "factures", {"FACTURE", "BROUILLON"}},
        {"factures", "ANNULE", "factures", {"FACTURE", "ANNULE"}},
        {"factures", "payees", "factures", {"FACTURE", "PAYE"}},
        {"factures", "PARTIEL", "factures", {"FACTURE", "PARTIEL"}},
        {"factures", "dues_plus", "factures", {"FACTURE", "IMPAYE"}},
        {"factures", "dues_moins", "factures", {"FACTURE", "IMPAYE"}},
        {"factures", "plus_de", "factures", {"FACTURE"}},
        {"factures", "moins_de", "factures", {"FACTURE"}},
        {"factures", "grosse", "factures", {"FACTURE", "PLUS"}},
        {"factures", "grosse_due", "factures", {"FACTURE", "IMPAYE", "PLUS"}},
        {"factures", "petite", "factures", {"FACTURE", "MOINS"}},
        {"factures", "derniere", "factures", {"FACTURE", "DERNIER"}},
        {"factures", "premiere", "factures", {"FACTURE", "PREMIER"}},
        {"factures", "premiere_due", "factures", {"FACTURE", "IMPAYE", "PREMIER"}},
        {"factures", "achats", "factures_achat", {"FACTURE", "ACHAT"}},
        {"factures", "devis", "devis", {"DEVIS"}},
        {"factures", "devis_ouverts", "devis", {"DEVIS", "NON_TRANSFORME"}},
        {"alertes_stock", "*", "articles", {"ARTICLE", "SOUS_MINIMUM"}},
        {"articles_en_stock", "epuises", "articles", {"ARTICLE", "EPUISE"}},
        {"articles_en_stock", "*", "stocks", {"STOCK"}},
        {"articles_invendus", "jamais", "articles", {"ARTICLE", "JAMAIS_VENDU"}},
        {"valeur_stock", "*", "stocks", {"VALEUR"}},
        {"lots_peremption", "*", "lots", {"LOT"}},
        {"mouvements_stock", "PERTE", "mouvements", {"PERTE"}},
        {"mouvements_stock", "TRANSFERT", "transferts", {"TRANSFERT"}},
        {"mouvements_stock", "*", "mouvements", {"MOUVEMENT"}},
        {"effectif", "clients", "clients", {"CLIENT"}},
        {"effectif", "fournisseurs", "fournisseurs", {"FOURNISSEUR"}},
        {"effectif", "articles", "articles", {"ARTICLE"}},
        {"effectif", "employes", "employes", {"EMPLOYE"}},
        {"fiche_article", "epuise", "articles", {"ARTICLE", "EPUISE"}},
        {"fiche_article", "stock", "stocks", {"STOCK"}},
        {"fiche_article", "", "stocks", {"STOCK"}},
        {"fiche_article", "depots", "stocks", {"STOCK", "PAR", "DEPOT"}},
        {"fiche_article", "ventes", "ventes", {"VENTE"}},
        {"fiche_article", "derniere_vente", "ventes", {"VENTE", "DERNIER"}},
        {"fiche_article", "achats", "achats", {"ACHAT"}},
        {"fiche_article", "mouvements", "mouvements", {"MOUVEMENT"}},
        {"fiche_article", "code", "articles", {"ARTICLE"}},
        {"fiche_article", "prix", "articles", {"ARTICLE", "PRIX"}},
        {"fiche_article", "les_deux_prix", "articles", {"ARTICLE", "PRIX", "PRIX_ACHAT"}},
        {"fiche_article", "achat", "articles", {"ARTICLE", "PRIX_ACHAT"}},
        {"fiche_article", "*", "ventes", {"VENTE"}},
        {"fiche_tiers", "activite", "ventes", {"VENTE"}},
        {"fiche_tiers", "articles", "ventes", {"VENTE", "PAR", "ARTICLE"}},
        {"fiche_tiers", "solde", "factures", {"FACTURE", "IMPAYE"}},
        {"fiche_tiers", "paiements", "encaissements", {"ENCAISSE"}},
        {"fiche_tiers", "dernier_achat", "ventes", {"VENTE", "DERNIER"}},
        {"fiche_tiers", "derniere_piece", "factures", {"FACTURE", "DERNIER"}},
        {"fiche_tiers", "telephone", "clients", {"CLIENT"}},
        {"fiche_tiers", "email", "clients", {"CLIENT"}},
        {"fiche_tiers", "adresse", "clients", {"CLIENT"}},
        {"fiche_tiers", "contact", "clients", {"CLIENT"}},
        {"fiche_tiers", "credit", "clients", {"CLIENT"}},
        {"fiche_tiers", "dernier_paiement", "encaissements", {"ENCAISSE", "DERNIER"}},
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
    if (avant.nom(Entite::EMPLOYE) && d.champ == "clients") return {};
    if (avant.nom(Entite::FOURNISSEUR) && d.champ == "clients") d.champ = "fournisseurs";
    d.mots = cas->dits;
    if (d.champ == "fournisseurs") std::ranges::replace(d.mots, "CLIENT", "FOURNISSEUR");
    // « Lequel est le moins cher », after who supplies the batteries, is one of those.
    if (avant.sujet == "fournisseur_article" || avant.sujet == "dernier_achat_article") {
        d.champ = "achats";
        d.mots = {"ACHAT", "PAR", "FOURNISSEUR"};
        if (avant.dits.contains("DERNIER_ACHAT")) d.mots = {"ACHAT", "DERNIER"};  // « c'était combien de bidons »
    }
    if (avant.dits.contains("PAR_MOIS") && !listes::trouver(d.champ)->jour.empty() && !std::ranges::count(d.mots, "PAR_MOIS"))
        d.mots.emplace_back("PAR_MOIS");  // « et en HT », after the purchases of each month
    if (avant.champ == "par_mode" && !avant.nom(Entite::MODE)) d.mots.emplace_back("PAR_MODE");
    if (d.n && (avant.champ == "plus_de" || avant.champ == "dues_plus")) d.mots.emplace_back("PLUS_DE");
    if (d.n && (avant.champ == "moins_de" || avant.champ == "dues_moins")) d.mots.emplace_back("MOINS_DE");
    if (d.champ == "depenses" && avant.dits.contains("MEILLEUR")) d.mots.insert(d.mots.begin(), "PLUS");
    if (d.champ == "ventes" && avant.mesure == indicateurs::Tri::MARGE) d.mots.emplace_back("MARGE");
    if (d.champ == "ventes" && avant.mesure == indicateurs::Tri::QTE) d.mots.emplace_back("QUANTITE");
    if (d.champ == "achats") std::ranges::replace(d.mots, "VENTE", "ACHAT");
    if (d.champ == "decaissements") std::ranges::replace(d.mots, "ENCAISSE", "DECAISSE");
    return d;
}

namespace {

bool nomme_une_liste(const std::string& mot) {
    return std::ranges::any_of(listes::toutes(), [&](const auto& l) { return std::ranges::count(l.nomme, mot) > 0; });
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
    if (!d.n) {
        d.n = avant.n;
        d.unite = avant.unite;
        if (d.numero.empty()) d.passes = avant.passes;
    }
    if (!nouvelle.periode && !d.depuis_jours) d.depuis_jours = avant.depuis_jours;
    if (d.textes.empty()) d.textes = avant.textes;
    if (d.exclus.empty()) d.exclus = avant.exclus;
    reprendre_les_noms(d, liste, avant);
    // « Et par chèque », after mobile money, is another way to pay.
    const bool autre_mode = nouvelle.nom(Entite::MODE) != nullptr;
    if (std::ranges::count(nouvelle.mots, "MOBILE_MONEY"))
        std::erase_if(d.noms, [](const Entite& e) { return e.type == Entite::MODE; });
    if (std::ranges::count(avant.mots, "PAR_MODE") && liste.du_montant)  // « à quelle date », after how it was paid
        std::ranges::replace(d.mots, "QUAND", "PAYE_LE");
    const auto par = std::ranges::find(nouvelle.mots, "PAR");
    const bool par_facture = par != nouvelle.mots.end() && std::next(par) != nouvelle.mots.end() && *std::next(par) == "FACTURE";
    const auto part = [&](const std::string& mot) {
        const auto dans = [&](const auto& colonnes) {
            return std::ranges::any_of(colonnes,
                                       [&](const auto& c) { return std::ranges::count(c.mots, std::string_view(mot)) > 0; });
        };
        if (mot == "PLUS" || mot == "MOINS" || mot == "DERNIER" || mot == "PREMIER" || mot == "CHER" || mot == "PAS_CHER")
            return 1;
        if (mot == "PLUS_DE" || mot == "MOINS_DE") return 2;
        if (mot == "FACTURE" && par_facture) return 5;  // « et par facture », after the mean of a month
        if (mot == "IMPAYE" || mot == "PARTIEL" || mot == "PAYE" || mot == "PAS_UN_FRANC" || mot == "ANNULE" ||
            mot == "BROUILLON")
            return 7;  // it is one of them
        if (dans(liste.filtres)) return 3;
        if (dans(liste.mesures)) return 4;
        if (dans(liste.axes)) return 5;
        if (dans(liste.champs)) return 6;
        return 0;
    };
    // « Et le stock », after the wages, is no more of them, nor « et les paiements », after what is still due.
    const bool seul = d.mots.size() == 1 && nouvelle.noms.empty();
    const auto autre_sujet = [&](const std::string& mot) {
        return part(mot) == 0 && !std::ranges::count(liste.nomme, mot) &&
               (!std::ranges::count(liste.admis, mot) || seul || mot == "A_PAYE") && nomme_une_liste(mot);
    };
    const std::vector<std::string> nouveaux = d.mots;
    // « Lesquels », after « combien de fournisseurs livrent du riz »: which suppliers.
    if (const auto combien = std::ranges::find(avant.mots, "COMBIEN");
        nouveaux == std::vector<std::string>{"QUOI"} && combien != avant.mots.end() && std::next(combien) != avant.mots.end() &&
        part(*std::next(combien)) == 5) {
        d.mots = avant.mots;
        d.mots[static_cast<std::size_t>(combien - avant.mots.begin())] = "QUOI";
        if (planifier(liste, d)) return d;
        d.mots = nouveaux;
    }
    if (std::ranges::any_of(nouveaux, autre_sujet)) return {};
    std::vector<std::string> dits;
    // « Ses trois dernières factures », after what he owes, are any of them.
    const bool toutes = std::ranges::count(nouveaux, "FACTURE") && std::ranges::count(liste.nomme, "FACTURE") &&
                        (std::ranges::count(nouveaux, "DERNIER") || std::ranges::count(nouveaux, "PREMIER"));
    const bool en_tout = std::ranges::count(nouveaux, "TOTAL") > 0;  // and no longer of each
    // « Combien pour le carburant », after the smallest expense: all of it.
    const bool autrui = !nouvelle.noms.empty() && std::ranges::count(nouveaux, "COMBIEN") > 0;
    for (const std::string& mot : avant.mots) {
        const int p = part(mot);
        if (en_tout && (p == 5 || p == 1 || mot == "PAR" || mot == "MOYENNE" || mot == "DETAIL" || mot == "QUOI")) continue;
        if (mot == "ECHU" && std::ranges::count(nouveaux, "PAYE")) continue;  // « et les payées », after those that are late
        if ((toutes && p == 7) || (autrui && p == 1) || (autre_mode && mot == "MOBILE_MONEY")) continue;
        const bool exige = std::ranges::count(liste.exige, mot) > 0;  // « quels articles », after the orders to suppliers
        if (p == 0 || exige || (dont && p == 3) ||
            std::ranges::none_of(nouveaux, [&](const std::string& n) { return part(n) == p; }))
            dits.push_back(mot);
    }
    // « La plus grosse », after the orders to suppliers, is one of them, and no supplier.
    const auto nomme = std::ranges::find_if(
        dits, [&](const std::string& mot) { return std::ranges::count(liste.nomme, std::string_view(mot)) > 0; });
    const bool une = seul && part(nouveaux[0]) == 1 && liste.ligne == "e.numero" && !std::ranges::count(dits, "PAR");
    dits.insert(une ? nomme : dits.end(), nouveaux.begin(), nouveaux.end());
    if (std::erase(dits, "TOUS_DEPOTS")) std::erase_if(d.noms, [](const Entite& e) { return e.type == Entite::DEPOT; });
    if (std::ranges::count(dits, "VERS") > std::ranges::count(d.noms, Entite::DEPOT, &Entite::type))
        dits.erase(std::ranges::find(dits, "VERS"));
    d.mots = std::move(dits);
    const bool possible = planifier(liste, d) && (nouvelle.textes.empty() || existent(db, liste, nouvelle.textes));
    return possible ? std::optional(std::move(d)) : std::nullopt;
}

/// What another tool tells is asked of that one.
Demande adresser(Demande d) {
    if (const std::string_view outil = listes::trouver(d.champ)->outil; !outil.empty()) {
        const auto coupure = std::min(outil.find(':'), outil.size());
        d.intention = outil.substr(0, coupure);
        d.champ = outil.substr(std::min(coupure + 1, outil.size()));
        d.mots.clear();
        if (d.n && d.intention == "fiche_article" && d.champ != "prix") d.nuances.push_back(std::to_string(*d.n));
    }
    // What came in by one way to pay did so at the till too.
    static const std::set<std::string> ENCAISSE = {"ENCAISSE", "RECU", "VENTE", "PAYE", "COMBIEN", "TOTAL", "ARGENT"};
    if (d.champ == "encaissements" && d.noms.size() == 1 && d.noms[0].type == Entite::MODE && d.noms[0].codes.empty() && !d.n &&
        d.textes.empty() && d.exclus.empty() && d.periode && !d.mots.empty() &&
        std::ranges::all_of(d.mots, [](const std::string& mot) { return ENCAISSE.contains(mot); })) {
        d.intention = "resultat";
        d.champ = "par_mode";
        d.mots.clear();
    }
    return d;
}

/// « L'huile ou la farine »: the same is asked of each, and of each kind of goods that « fer » names.
std::vector<Demande> une_chacun(const Demande& d, const listes::Plan& plan) {
    std::map<Entite::Type, std::vector<Entite>> noms;
    for (const Entite& e : d.noms) noms[e.type].push_back(e);
    std::vector<Demande> demandes;
    for (const auto& [type, siens] : noms)
        if (siens.size() > 1 && demandes.empty() &&
            (de_deux_genres(siens) || (!plan.axe && listes::trouver(d.champ)->vers != type)))
            for (const Entite& lui : siens) {
                demandes.push_back(d);
                std::erase_if(demandes.back().noms, [&](const Entite& e) { return e.type == type && e != lui; });
                if (!de_deux_genres(siens))  // « le riz ou le ciment, lequel se vend le plus »
                    std::erase_if(demandes.back().mots, [](const std::string& mot) { return mot == "PLUS" || mot == "MOINS"; });
            }
    if (demandes.empty()) demandes.push_back(d);
    return demandes;
}

/// A question that was explained, against the lists and what was said before it.
class Lecture {
public:
    Lecture(DatabaseWorker& db, std::string_view question, const Contexte& contexte, const Date& jour, Lue lue)
        : db_(db),
          contexte_(contexte),
          jour_(jour),
          posee_(db, question),
          dont_(question.starts_with("dont")),
          lue_(std::move(lue)) {}

    std::vector<Demande> lire() {
        if (!accorder_les_mots() || !demande_une_liste()) return {};
        const bool en_cours = contexte_.derniere && contexte_.sans_reponse.empty() && !contexte_.chacun;
        // « Elle est échue quand », after an invoice: what is asked of that one; « la plus grosse » is another.
        static const std::set<std::string> CLASSE = {"PLUS", "MOINS", "DERNIER", "PREMIER"};
        const bool une_autre = std::ranges::any_of(dite().mots, [](const std::string& mot) { return CLASSE.contains(mot); }) ||
                               (lue_.dit("TOTAL") && !posee_.a_un("pronom"));  // « combien en tout », after the oldest ones
        if (en_cours && !une_autre && lue_.mentions.empty() && !lue_.passe && !dite().n && dite().numero.empty() &&
            (suite_ || dite().mots.size() <= 2 || lue_.dit("QUAND")))
            dite().numero = contexte_.derniere->numero;
        if (en_cours) avant_ = en_liste(*contexte_.derniere);
        // « Lequel est le moins cher », after what was told by supplier, is one of them.
        if (avant_ && posee_.a_un("lequel") && (lue_.dit("PAS_CHER") || lue_.dit("CHER")) &&
            std::ranges::count(avant_->mots, "PAR"))
            std::erase(dite().mots, "QUOI");
        // « Lesquels », after the lots that expire: until that day.
        if (avant_ && contexte_.derniere->intention == "lots_peremption" && !avant_->nom(Entite::ARTICLE)) {
            constexpr int HORIZON = 30;
            avant_->periode = {periodes::TOUJOURS.texte(),
                               jour_.plus_jours(contexte_.derniere->horizon_jours.value_or(HORIZON)).texte()};
        }
        // « La dernière », after the invoices of a client, is one of them.
        if (avant_ && contexte_.derniere->champ == "activite" &&
            (std::ranges::count(posee_.mots(), "la") || contexte_.derniere->dits.contains("FACTURE")) && !dite().mots.empty() &&
            std::ranges::all_of(dite().mots, [](const std::string& mot) { return CLASSE.contains(mot); })) {
            const bool achats = avant_->nom(Entite::FOURNISSEUR);
            avant_->champ = achats ? "factures_achat" : "factures";
            avant_->mots = achats ? std::vector<std::string>{"FACTURE", "ACHAT"} : std::vector<std::string>{"FACTURE"};
        }
        // « Qui est le plus en retard », after what one client owes, is asked of all.
        if (avant_ && posee_.demande_qui() && une_autre && !lue_.dit("DERNIER") && !lue_.dit("PREMIER"))
            std::erase_if(avant_->noms, [](const Entite& e) { return e.est_tiers(); });
        // « Le pire mois » of what was lost is the one with most of it.
        static const std::set<std::string> MAUX = {"PERTE",  "ABIME", "VOL",   "DEPENSE",   "RETOUR",
                                                   "ANNULE", "ECHU",  "DETTE", "CORRECTION"};
        const auto est_un_mal = [](const std::string& mot) { return MAUX.contains(mot); };
        const bool mal =
            std::ranges::any_of(dite().mots, est_un_mal) || (avant_ && std::ranges::any_of(avant_->mots, est_un_mal));
        std::ranges::replace(dite().mots, "PIRE", mal ? "PLUS" : "MOINS");
        if (!peut_s_entendre()) return {};
        if (lue_.passe) dite().periode = {lue_.passe->debut.texte(), lue_.passe->fin.texte()};
        // « La plus belle journée » is that of the sales.
        const bool par_jour = std::ranges::any_of(dite().mots, [](const std::string& mot) { return mot.starts_with("PAR_"); });
        if (!avant_ && par_jour && (lue_.dit("PLUS") || lue_.dit("MOINS")) && dite().mots.size() <= COURTE + 1 &&
            std::ranges::none_of(dite().mots, nomme_une_liste))
            dite().mots.push_back("VENTE");
        // « Mes meilleurs clients à Mouila » are those who buy most.
        if (!avant_ && (lue_.dit("CLIENT") || lue_.dit("ARTICLE")) && lue_.dit("PLUS") &&
            (!dite().textes.empty() || !lue_.exclues.empty()) && dite().mots.size() <= COURTE)
            dite().mots.push_back("VENTE");
        const auto la_nomme = [&](const std::string& mot) {  // « non payées », after the invoices of suppliers, are some of those
            const listes::Liste& elle = *listes::trouver(avant_->champ);
            return std::ranges::count(elle.nomme, mot) > 0 && std::ranges::none_of(elle.filtres, [&](const listes::Filtre& f) {
                       return std::ranges::count(f.mots, std::string_view(mot)) > 0;
                   });
        };
        static const std::set<std::string> LESQUELLES = {"COMBIEN", "QUOI", "DETAIL"};
        const auto la_compte = [&](const std::string& mot) { return LESQUELLES.contains(mot) || la_nomme(mot); };
        fragment_ =  // « le nombre de factures », « quelles factures »
            avant_ && (suite_ || (dite().mots.size() <= COURTE && std::ranges::none_of(dite().mots, la_nomme)) ||
                       (!std::ranges::all_of(dite().mots, la_nomme) && std::ranges::all_of(dite().mots, la_compte)));
        for (const auto& mention : lue_.exclues) {
            std::vector<Entite> siens;
            for (const Entite& e : mention.candidats)
                if (std::ranges::none_of(siens, [&](const Entite& lui) { return lui.type == e.type; }))
                    std::ranges::copy(nommes(mention, e.type), std::back_inserter(siens));
            if (siens.empty()) return {};
            dite().exclus.push_back(std::move(siens));
        }
        for (const auto& noms : lectures()) {
            Demande d = dite();
            d.intention = "liste";
            d.noms = noms;
            if (d.nom(Entite::EMPLOYE)) std::ranges::replace(d.mots, "AVANCE", "AVANCE_SALAIRE");
            if (auto suivantes = fragment_ ? continuer(d, dont_) : std::vector<Demande>(); !suivantes.empty()) return suivantes;
            if (!facon_) demander_aux_listes(d);
            if (auto suivantes = possibles_.empty() && !fragment_ ? continuer(d, false) : std::vector<Demande>();
                !suivantes.empty())
                return suivantes;
        }
        // « Le plus gros des paiements », after those that were made, is none that came in; « celui qui tourne le moins », after
        // the depots, is no article.
        const auto la_meme = [&](const auto& possible) { return possible.second.champ == avant_->champ; };
        if (avant_ && (std::ranges::any_of(possibles_, la_meme) || d_autres_)) std::erase_if(possibles_, std::not_fn(la_meme));
        // « On avait reçu combien », after the cement: of it, and not all the money that came in.
        const auto de_rien = [](const auto& possible) { return possible.second.noms.empty() && possible.second.numero.empty(); };
        if (avant_ && !avant_->noms.empty() && !std::ranges::all_of(possibles_, de_rien)) std::erase_if(possibles_, de_rien);
        std::ranges::stable_sort(possibles_, std::greater(), &std::pair<int, Demande>::first);
        std::vector<Demande> demandes;
        for (auto& [accord, d] : possibles_)
            if (accord == possibles_[0].first) demandes.push_back(std::move(d));
        return demandes;
    }

private:
    static constexpr std::size_t COURTE = 3;  // concepts: « combien de clients », after those who owe, counts them

    Demande& dite() { return lue_.demande; }

    /// Words that say another thing beside others. False where one that nothing explains changes what is asked.
    bool accorder_les_mots() {
        auto& mots = dite().mots;
        if (!dite().ignores.empty() && (lue_.dit("QUI") || lue_.dit("COMBIEN"))) return false;  // « qui a saisi »
        // « Les produits à écouler » aren't all of them.
        if (!dite().ignores.empty() && mots.size() <= 1 && lue_.mentions.empty() && dite().textes.empty()) return false;
        if (std::ranges::count(mots, "QUAND") > 1) mots.erase(std::ranges::find(mots, "QUAND"));  // « date de quand »
        if (lue_.dit("ACHAT")) std::ranges::replace(mots, "OU", "QUI");                           // « le ciment, acheté où »
        if (!lue_.mentions.empty() && !mots.empty() && mots.back() == "PAR") mots.pop_back();     // « par virement »
        if (!std::ranges::search(mots, std::array{"COMBIEN", "FACTURE"}).empty())  // « il a réglé combien de factures »
            std::ranges::replace(mots, "A_PAYE", "PAYE");
        // « Cassé ou perdu » is all that was lost, « perdu par la casse » what was broken.
        static const Motif ENSEMBLE(
            R"(\b(?:casse|perdu|perte|vole?|abime|jete|perime)e?s? (?:et|ou) (?:de |du )?(?:les |la |l |des |aux )?(?:casse|perdu|perte|vole?|abime|jete|perime)e?s?\b)");
        if (lue_.dit("PERTE") && ENSEMBLE.chercher(joindre(posee_.mots(), " ")))
            std::erase_if(mots, [](const std::string& mot) { return mot == "ABIME" || mot == "VOL" || mot == "PERIME"; });
        // « Lequel de Komo ou de Soleil achète le plus »: which of them, and not which goods.
        const auto est_quelqu_un = [](const Noms::Mention& m) { return m.candidats[0].est_tiers(); };
        // « Combien de clients à Mouila, qui ont acheté » counts them.
        static const std::vector<std::string> COMBIEN_DE_CLIENTS = {"COMBIEN", "CLIENT"};
        if (!std::ranges::search(mots, COMBIEN_DE_CLIENTS).empty()) std::erase(mots, "QUI");
        // « Mouila ou Moanda, qui achète le plus »: which town.
        if (dite().textes.size() > 1 && std::ranges::count(posee_.mots(), "ou")) std::erase(mots, "QUI");
        const auto est_marchandise = [](const Noms::Mention& m) { return m.candidats[0].est_marchandise(); };
        const bool de_gens = lue_.mentions.size() > 1 && std::ranges::all_of(lue_.mentions, est_quelqu_un);
        const bool doit = lue_.dit("CREANCE") && lue_.mentions.empty();  // no invoice owes anything
        if (posee_.a_un("lequel") && (de_gens || doit)) std::ranges::replace(mots, "QUOI", "QUI");
        if (posee_.a_un("lequel") && doit) std::erase(mots, "PLUS");  // who owes most comes first
        // « Lequel du riz ou du ciment », « téléphonie ou mobilier, qu'est-ce qui »: which of them, and not what is in them.
        if (lue_.mentions.size() > 1 && !lue_.dit("ARTICLE") && std::ranges::all_of(lue_.mentions, est_marchandise))
            std::erase(mots, "QUOI");
        if (lue_.dit("NAISSANCE") || lue_.dit("FIN_CONTRAT") || lue_.dit("EMBAUCHE")) std::erase(mots, "QUAND");
        if (lue_.dit("COMMANDE") && lue_.dit("QUAND") && lue_.dit("LIVRE")) {  // « quand arrive la commande »
            std::ranges::replace(mots, "LIVRE", "NON_TRANSFORME");
            std::ranges::replace(mots, "QUAND", "PREVU");
        }
        // « Clients inactifs à Mouila » bought nothing for a while, whatever their sheet says.
        if (lue_.dit("INACTIF") && lue_.dit("CLIENT") && !dite().textes.empty()) {
            constexpr int LONGTEMPS = 90;  // days
            std::ranges::replace(mots, "INACTIF", "JAMAIS_VENDU");
            if (!lue_.passe) lue_.passe = periodes::Jours{jour_.plus_jours(1 - LONGTEMPS), jour_};
        }
        // « À livrer lundi » is the next one.
        if (lue_.passe && lue_.avenir && lue_.dit("NON_TRANSFORME") && lue_.passe->debut == lue_.passe->fin &&
            lue_.avenir->debut > jour_)
            lue_.passe = lue_.avenir;
        if (dite().depuis_jours && lue_.dit("FACTURE") && !lue_.dit("IMPAYE")) mots.push_back("IMPAYE");  // what is late is owed
        // « Échues dans les 15 jours » are those that fall due by then.
        if (lue_.dit("ECHU") && lue_.avenir && lue_.passe && lue_.passe->debut >= jour_ && lue_.avenir->fin > jour_) {
            std::ranges::replace(mots, "ECHU", "IMPAYE");
            mots.push_back("ECHEANCE");
            lue_.passe = lue_.avenir;
        }
        // « À payer ce mois » is what falls due in it.
        static const Motif A_PAYER(R"(\b(?:a|dois|doit|devons) (?:payer|regler|encaisser)\b)");
        if (lue_.dit("FACTURE") && lue_.dit("IMPAYE") && !lue_.dit("ECHEANCE") && lue_.avenir && lue_.avenir->fin >= jour_ &&
            A_PAYER.chercher(joindre(posee_.mots(), " "))) {
            // « Avant le 15 », what is late already has to be paid too.
            static const Motif AVANT(R"(\b(?:avant|d ici|jusqu|au plus tard)\b)");
            if (AVANT.chercher(joindre(posee_.mots(), " "))) lue_.avenir->debut = periodes::TOUJOURS;
            lue_.passe = lue_.avenir;
            mots.push_back("ECHEANCE");
        }
        // « À livrer cette semaine » isn't what was ordered in it.
        if (lue_.dit("COMMANDE") && lue_.dit("NON_TRANSFORME") && lue_.avenir && lue_.avenir->fin > jour_) {
            lue_.passe = lue_.avenir;
            if (!lue_.dit("PREVU")) mots.push_back("PREVU");
        }
        // « À livrer demain » is what was promised for that day.
        if (lue_.passe && lue_.passe->debut > jour_ && lue_.dit("NON_TRANSFORME") && !lue_.dit("PREVU")) mots.push_back("PREVU");
        if (lue_.dit("PAR_OPERATEUR")) std::erase(mots, "QUI");  // « qui a saisi la facture »
        if (!lue_.dit("TRANSFERT")) std::erase(mots, "DEPUIS");
        if (lue_.dit("AVANCE_SALAIRE")) std::erase(mots, "ACHAT");                              // « qui a pris une avance »
        if (dite().n) std::ranges::replace(mots, "PREMIER", "PLUS");                            // « les trois premiers »
        if (lue_.dit("LOT") && lue_.dit("ANCIEN")) mots.insert(mots.end(), {"RECU", "RESTE"});  // it came in first
        std::ranges::replace(mots, "ANCIEN", "PREMIER");                                        // « les trois plus anciennes »
        if (lue_.dit("LUI")) std::ranges::replace(mots, "NUMERO", "TELEPHONE");                 // « son numéro »
        const bool en = lue_.en && std::ranges::any_of(referents(posee_, contexte_, true), &Entite::est_marchandise);
        d_autres_ = contexte_.derniere && posee_.reprend();
        de_lui_ = (std::erase(mots, "LUI") > 0 || lue_.le || en) && lue_.mentions.empty() && !d_autres_;
        // « Les créances de Mouila », « par ville », « les plus anciennes », are invoices: they know where their clients live.
        const bool par_facture = !dite().textes.empty() || lue_.dit("VILLE") || lue_.dit("PREMIER") || lue_.dit("DERNIER");
        const auto detailler = [&](const char* quoi, std::initializer_list<const char*> en) {
            if (const auto dit = std::ranges::find(mots, quoi); par_facture && dit != mots.end())
                mots.insert(mots.erase(dit), en.begin(), en.end());
        };
        // Who owes most does so with all of them.
        const bool qui_le_plus = (lue_.dit("QUI") || lue_.dit("CLIENT") || lue_.dit("FOURNISSEUR")) &&
                                 (lue_.dit("PLUS") || lue_.dit("MOINS")) && !lue_.dit("QUOI") && !lue_.dit("FACTURE");
        if (qui_le_plus && (lue_.dit("CREANCE") || lue_.dit("DETTE")) && !dite().textes.empty()) {
            std::erase(mots, "QUI");
            std::erase(mots, "CLIENT");
            detailler("CREANCE", {"PAR", "CLIENT", "FACTURE", "IMPAYE"});
            detailler("DETTE", {"PAR", "FOURNISSEUR", "FACTURE", "IMPAYE"});
        }
        detailler("CREANCE", {"FACTURE", "IMPAYE"});
        detailler("DETTE", {"FACTURE", "FOURNISSEUR", "IMPAYE"});
        if (lue_.avenir && lue_.avenir->debut > jour_) std::ranges::replace(mots, "PERIME", "PERIMERA");  // « périmés en mars »
        if (!lue_.passe && !lue_.dit("QUAND")) std::erase(mots, "PREVU");  // « ce qui doit arriver », whenever it does
        if (lue_.dit("PREVU") && lue_.dit("NON_TRANSFORME")) std::erase(mots, "QUAND");  // and not when it was ordered
        if (lue_.dit("MOBILE_MONEY")) nommer_le_mobile_money();
        // Only « qui » at the beginning or the end asks for people.
        if (std::ranges::count(mots, "QUI") > 1) mots.erase(mots.begin());
        if (std::erase(mots, "DEDANS") && lue_.mentions.empty() && mots.size() <= 2) lue_.suite = true;
        const bool avec = contexte_.derniere && !posee_.mots().empty() && posee_.mots().front() == "avec";  // « avec la marge »
        suite_ = lue_.suite || de_lui_ || d_autres_ || avec ||
                 (mots.size() == 1 && posee_.a_un("seulement"));  // « impayées seulement »
        const bool lequel = contexte_.derniere && !posee_.mots().empty() && posee_.a_un("lequel");
        static const Motif A_QUELQU_UN(
            R"(\b(?:leur|lui|eux) (?:a|ai|avons|avait|dois|doit|devons|paie|paye|donne|verse|fait|vend|achete)\b)");
        a_quelqu_un_ = A_QUELQU_UN.chercher(joindre(posee_.mots(), " ")).has_value();
        renvoie_ = !d_autres_ && (de_lui_ || posee_.dit("LUI") || posee_.dit("LE") || lequel);
        vises_ = referents(posee_, contexte_, lue_.le || en);
        return true;
    }

    /// « En espèces ou en mobile money »: two ways to pay, though the second one is several.
    void nommer_le_mobile_money() {
        const auto est_un_mode = [](const Noms::Mention& m) { return m.candidats[0].type == Entite::MODE; };
        if (std::ranges::none_of(lue_.mentions, est_un_mode)) return;
        const Entite eux{.type = Entite::MODE, .libelle = tr("Mobile money"), .codes = modes_de_paiement(db_, "MOBILE_MONEY")};
        if (eux.codes.empty()) return;
        std::erase(dite().mots, "MOBILE_MONEY");
        lue_.mentions.push_back({.candidats = {eux}, .mots = "mobile money"});
    }

    /// False for « et alors », and for « et en mars » after what no list tells.
    bool demande_une_liste() {
        const bool rien_d_autre = dite().mots.empty() && dite().textes.empty() && dite().numero.empty() &&
                                  lue_.mentions.empty() && lue_.exclues.empty();
        const bool un_jour = lue_.passe || lue_.avenir || dite().depuis_jours;
        if (rien_d_autre && !dite().n && !un_jour) return false;
        if (contexte_.derniere && rien_d_autre && un_jour && contexte_.derniere->intention != "liste" &&
            !contexte_.derniere->sujet.empty())
            return false;
        // « En pourcentage », « dépôt sud » and « farine » are said of what came before, and ask for no other list.
        const std::string debut = posee_.mots().empty() ? "" : posee_.mots().front();
        const auto joue = [&](const char* role) { return Lexique::actuel().joue(debut, role); };
        // « Et les sorties », after money, are none of the stock.
        const bool sorties = posee_.a_un("a_double_sens") && posee_.dit("MOUVEMENT");
        const bool d_une_piece = contexte_.derniere && !contexte_.derniere->numero.empty();  // « dans quel dépôt », after a lot
        facon_ =
            contexte_.derniere && !d_une_piece && !lue_.passe && dite().textes.empty() &&
            (lue_.mentions.empty()
                 ? dite().mots.size() <= 1 && !lue_.dit("QUI") && (sorties || joue("facon") || joue("complement"))
                 : std::ranges::all_of(dite().mots, [](const std::string& mot) { return mot == "VERS" || mot == "DEPUIS"; }));
        return true;
    }

    /// « Combien de sacs », after what no list told, isn't asked of them all.
    bool peut_s_entendre() {
        const bool ouvre = !de_lui_ && !contexte_.derniere && contexte_.sans_reponse.empty();  // « et hier, on a remboursé qui »
        if (suite_ && !ouvre && !avant_ && contexte_.cites.empty() && !(de_lui_ && contexte_.chacun) && dite().numero.empty())
            return false;
        // « L'année 2026 est clôturée » is said of no till.
        if (!avant_ && lue_.mentions.empty() && dite().mots == std::vector<std::string>{"FERME"}) return false;
        // Nor is « le stock des boîtes » all there is.
        const auto contient = [](const std::string& mot) {
            return Lexique::actuel().joue(francais::singulier(mot), "contenant") &&
                   Lexique::des_listes().lire({mot})[0].concept_ == Lexique::NEUTRE;
        };
        if (!avant_ && lue_.mentions.empty() && dite().textes.empty() && lue_.dit("STOCK") &&
            std::ranges::any_of(posee_.mots(), contient))
            return false;
        constexpr std::size_t TROP_PEU = 2;
        // « Les grosses sorties », of money or of goods?
        const auto de_stock = [](const std::string& mot) { return mot != "ENTREE" && mot != "SORTIE" && mot != "PLUS"; };
        if (posee_.a_un("a_double_sens") && !avant_ && lue_.mentions.empty() && !lue_.passe && dite().textes.empty() &&
            std::ranges::none_of(dite().mots, de_stock))
            return false;
        const bool en_conversation = contexte_.derniere || !contexte_.sans_reponse.empty() || contexte_.nommes;
        return !en_conversation || avant_ || !dite().numero.empty() ||
               dite().mots.size() > TROP_PEU + !contexte_.sans_reponse.empty() || lue_.mentions.size() > 1 || lue_.passe ||
               !dite().textes.empty();
    }

    /// Every kind of what it names.
    std::vector<std::vector<Entite>> lectures() const {
        std::vector<std::vector<Entite>> toutes = {{}};
        for (const auto& mention : lue_.mentions) {
            std::vector<std::vector<Entite>> suivantes;
            std::set<Entite::Type> types;
            for (const Entite& e : mention.candidats) types.insert(e.type);
            if (types.contains(Entite::FOURNISSEUR) && lue_.dit("ACHAT") && std::ranges::count(posee_.mots(), "chez"))
                types.erase(Entite::CLIENT);  // « les achats chez Nyanga »
            // « Nyanga nous vend quoi » is about the supplier of that name.
            for (const auto& [un, autre] :
                 {std::pair{Entite::CLIENT, Entite::FOURNISSEUR}, {Entite::FOURNISSEUR, Entite::CLIENT}})
                if (types.contains(autre) && !posee_.peut_etre(un)) types.erase(un);
            for (const auto& debut : toutes)
                for (const Entite::Type type : types)
                    if (const auto eux = nommes(mention, type); !eux.empty()) {
                        suivantes.push_back(debut);
                        suivantes.back().insert(suivantes.back().end(), eux.begin(), eux.end());
                    }
            toutes = std::move(suivantes);
        }
        return toutes;
    }

    /// It refers to somebody or something: to no others, and never to all.
    bool convient(const Demande& d) const {
        if (a_quelqu_un_ &&
            std::ranges::none_of(d.noms, [](const Entite& e) { return e.est_tiers() || e.type == Entite::EMPLOYE; }))
            return false;  // « on leur a fait un virement »: not everybody's
        return !renvoie_ || !lue_.mentions.empty() || !d.numero.empty() ||
               std::ranges::any_of(d.noms, [&](const Entite& e) { return std::ranges::count(vises_, e) > 0; });
    }

    /// « Ceux où je gagne le moins », after the clients of Libreville, is told by what those bought, and « sa dernière facture »,
    /// after his purchases, by his invoices.
    static Demande accorder_a(Demande& avant, Demande dite) {
        const auto dit = [&](const char* mot) { return std::ranges::count(dite.mots, mot) > 0; };
        if ((avant.champ == "clients" || avant.champ == "articles") && (dit("MARGE") || dit("ACHAT") || dit("VENTE"))) {
            avant.mots = {"VENTE", "PAR", avant.champ == "clients" ? "CLIENT" : "ARTICLE"};
            avant.champ = "ventes";
        }
        if (avant.champ == "ventes" && dit("FACTURE") && (dit("DERNIER") || dit("PREMIER")) && !avant.nom(Entite::ARTICLE)) {
            avant.mots = {"FACTURE"};
            avant.champ = "factures";
        }
        // « Ses trois dernières factures », after what he owes, are of all that he got.
        if (avant.champ.starts_with("factures") && dit("FACTURE") && dit("DERNIER"))
            std::erase_if(avant.mots, [](const std::string& mot) { return mot == "IMPAYE" || mot == "ECHU"; });
        if (avant.champ == "ventes" && std::ranges::count(avant.mots, "CLIENT"))
            std::ranges::replace(dite.mots, "ACHAT", "VENTE");  // « ceux qui achètent le moins »
        if (avant.champ == "lots")                              // « ça fait une perte de combien »: what they were worth
            for (const char* mot : {"PERTE", "MARGE"}) std::ranges::replace(dite.mots, mot, "VALEUR");
        // « Chez quels fournisseurs », after what came in: it was bought there; and what went out was sold to clients.
        for (const auto& [sens, qui, mot, liste] :
             {std::array{"ENTREE", "FOURNISSEUR", "ACHAT", "achats"}, {"SORTIE", "CLIENT", "VENTE", "ventes"}})
            if (avant.champ == "mouvements" && std::ranges::count(avant.mots, sens) && dit(qui)) {
                avant.mots = {mot};
                avant.champ = liste;
            }
        // « En pourcentage », after what they are sold or bought for, is what one earns by them.
        const auto dit_avant = [&](const char* mot) { return std::ranges::count(avant.mots, mot) > 0; };
        if (avant.champ == "articles" && (dit_avant("PRIX") || dit_avant("PRIX_ACHAT")) && (dit("EN_POURCENT") || dit("PART"))) {
            avant.mots = {"ARTICLE"};
            std::ranges::replace(dite.mots, "EN_POURCENT", "TAUX_PIECE");
            std::ranges::replace(dite.mots, "PART", "TAUX_PIECE");
        }
        return dite;
    }

    /// « Et chez les fournisseurs », after what clients have to pay: the same, of them.
    static std::optional<Demande> chez_les_autres(const Demande& dite, Demande avant) {
        static constexpr std::array<std::pair<const char*, const char*>, 5>
            LISTES = {{{"factures", "factures_achat"},
                       {"ventes", "achats"},
                       {"encaissements", "decaissements"},
                       {"clients", "fournisseurs"},
                       {"commandes_clients", "commandes_fournisseurs"}}},
            MOTS = {{{"CLIENT", "FOURNISSEUR"}, {"VENTE", "ACHAT"}, {"ENCAISSE", "DECAISSE"}, {"CREANCE", "DETTE"}, {"", ""}}};
        const bool verse = dite.mots == std::vector<std::string>{"VERSE"} && avant.champ == "encaissements",
                   fournisseurs = verse || dite.mots == std::vector<std::string>{"FOURNISSEUR"},
                   clients = dite.mots == std::vector<std::string>{"CLIENT"};
        if ((!fournisseurs && !clients) || !dite.noms.empty() || !dite.textes.empty() || dite.periode) return {};
        const auto liste =
            std::ranges::find_if(LISTES, [&](const auto& l) { return avant.champ == (clients ? l.second : l.first); });
        if (liste == LISTES.end()) return {};
        avant.champ = clients ? liste->first : liste->second;
        for (const auto& [un, autre] : MOTS)
            std::ranges::replace(avant.mots, std::string(clients ? autre : un), std::string(clients ? un : autre));
        if (!std::ranges::count(avant.mots, dite.mots[0])) avant.mots.push_back(dite.mots[0]);
        std::erase_if(avant.noms, [](const Entite& e) { return e.est_tiers(); });
        avant.numero.clear();
        return listes::planifier(*listes::trouver(avant.champ), avant) ? std::optional(std::move(avant)) : std::nullopt;
    }

    /// What goes on with the list before.
    std::vector<Demande> continuer(const Demande& dite, bool dont) const {
        if (!avant_) return {};
        if (de_quoi_livrer(dite)) {
            Demande leurs = *avant_;
            leurs.champ = "articles_commandes";
            if (!std::ranges::count(leurs.mots, "ARTICLE")) leurs.mots.emplace_back("ARTICLE");
            return {std::move(leurs)};
        }
        Demande avant = *avant_;  // « il y a quoi dans celle de Soleil », after the orders: their goods
        if (const auto leurs = LEURS_ARTICLES.find(avant.champ);
            leurs != LEURS_ARTICLES.end() &&
            (std::ranges::count(dite.mots, "ARTICLE") || std::ranges::count(dite.mots, "QUANTITE"))) {
            if (leurs->first == "factures") std::ranges::replace(avant.mots, "FACTURE", "VENTE");
            avant.champ = leurs->second;
            if (std::exchange(avant.passes, 0)) avant.n.reset();  // all of those, after « celle d'avant »
            if (listes::trouver(avant.champ)->d_articles) avant.mots.emplace_back("ARTICLE");
        }
        if (avant.champ == "lots" && (dite.nom(Entite::DEPOT) || std::ranges::count(dite.mots, "DEPOT")))
            avant.champ = "lots_des_depots";
        const bool ses_factures = std::ranges::count(dite.mots, "FACTURE") && std::ranges::count(dite.mots, "DETAIL");
        if (ses_factures && (avant.champ == "ventes" || avant.champ == "achats")) {
            avant.mots =
                avant.champ == "ventes" ? std::vector<std::string>{"FACTURE"} : std::vector<std::string>{"FACTURE", "ACHAT"};
            avant.champ = avant.champ == "ventes" ? "factures" : "factures_achat";
        }
        if (auto leurs = chez_les_autres(dite, avant)) return {std::move(*leurs)};
        const Demande nouvelle = accorder_a(avant, dite);
        auto d = poursuivre(db_, nouvelle, avant, dont);
        // « Leur contrat », « lesquels »: of those; « elle a été payée comment », after the last expense: of that one.
        const auto une = [](const std::string& mot) { return mot == "DERNIER" || mot == "PREMIER"; };
        const bool d_eux = avant_->noms.empty() && (posee_.a_un("leur") || posee_.a_un("eux") || posee_.a_un("lequel") ||
                                                    (posee_.a_un("pronom") && std::ranges::any_of(avant_->mots, une)));
        if (!d || !(convient(*d) || d_eux)) return {};
        const auto plan = planifier(*listes::trouver(d->champ), *d);  // « à échéance en janvier » is all of that month
        const bool a_venir = (avant_->periode && avant_->periode->debut > jour_.texte()) || (plan->jour && plan->jour->a_venir);
        if ((d->champ == "lots" || d->champ == "lots_des_depots" || a_venir) &&
            lue_.avenir)  // « et en février », of what expires, is the next one
            d->periode = {lue_.avenir->debut.texte(), lue_.avenir->fin.texte()};
        std::vector<Demande> demandes = {*d};
        if (de_deux_genres(d->noms)) demandes = une_chacun(*d, *plan);
        for (Demande& une : demandes) une = adresser(std::move(une));
        return demandes;
    }

    /// The goods of documents that were told of.
    inline static const std::map<std::string, const char*, std::less<>> LEURS_ARTICLES = {
        {"commandes_clients", "articles_commandes"}, {"commandes_fournisseurs", "articles_a_recevoir"},
        {"retours", "articles_retournes"},           {"devis", "articles_devis"},
        {"livraisons", "articles_livres"},           {"factures", "ventes"}};

    void demander_aux_listes(const Demande& dite) {
        const bool de_la_derniere = lue_.dit("DERNIER") || lue_.dit("PREMIER");
        for (const listes::Liste& liste : listes::toutes()) {
            // « Pas encore payés », after purchases, is said of no client.
            if (avant_ && avant_->champ == "achats" && std::string_view(liste.id) == "factures" && !lue_.dit("CLIENT")) continue;
            // « Son dernier achat », of a client, is what he bought.
            if (avant_ && avant_->nom(Entite::CLIENT) && de_lui_ && std::string_view(liste.id) == "achats") continue;
            // « Ventes par fournisseur » are no purchases.
            const auto ecrit = [&dite](const char* mot) { return std::ranges::count(dite.mots, mot) > 0; };
            if (std::string_view(liste.id) == "achats" && ecrit("VENTE") && ecrit("PAR") && ecrit("FOURNISSEUR")) continue;
            // « Chez qui on a acheté » and « chez quel fournisseur », after the office supplies: not who sold the goods.
            const bool qui_a_vendu = std::string_view(liste.id) == "achats" || std::string_view(liste.id) == "fournisseurs";
            if (avant_ && avant_->nom(Entite::CATEGORIE) && qui_a_vendu && (lue_.dit("QUI") || lue_.dit("QUOI"))) continue;
            // « Qui reste », after the wages, and « quel pourcentage en valeur », after the quotes, are asked of no stock; nor is
            // « il reste combien », after the expenses, what clients have to pay.
            const bool rien_de_dit = avant_ && dite.noms.empty() && dite.textes.empty();
            if (rien_de_dit && std::string_view(liste.id) == "stocks" && (parle_d_autre_chose() || de_quoi_livrer(dite)))
                continue;
            // « Quels articles » are never all of them.
            static const std::set<std::string> TOUS = {"QUOI", "DETAIL", "PAR", "ARTICLE", "TOTAL", "TTC"};
            if (rien_de_dit && std::string_view(liste.id) == "articles" && !dite.periode &&
                std::ranges::all_of(dite.mots, [](const std::string& mot) { return TOUS.contains(mot); }))
                continue;
            if (rien_de_dit && std::string_view(liste.id).starts_with("factures") && lue_.dit("RESTE") && !lue_.dit("FACTURE") &&
                !lue_.dit("IMPAYE") && !se_paie())
                continue;
            Demande d = dite;
            d.champ = liste.id;
            // « À Mouila ou à Oyem »: each of the two.
            if (d.textes.size() > 1 && std::ranges::count(posee_.mots(), "ou") && !ecrit("PAR") && !ecrit("VILLE") &&
                (liste.dites || ecrit("COMBIEN")) &&
                std::ranges::any_of(liste.axes, [](const auto& axe) { return std::ranges::count(axe.mots, "VILLE") > 0; }))
                d.mots.insert(d.mots.end(), {"PAR", "VILLE"});
            const bool reste = lue_.dit("RESTE") && avant_ && avant_->champ.ends_with("caissements");  // whatever was paid then
            if (avant_ && !d.periode && !liste.jour.empty() && !de_la_derniere && !reste) d.periode = avant_->periode;
            // « La dernière facture », of whom is spoken of.
            if (avant_ && (suite_ || fragment_ || de_la_derniere || (avant_->champ == d.champ && !lue_.passe)))
                reprendre_les_noms(d, liste, *avant_);
            if (avant_ && avant_->champ == d.champ && !lue_.passe && d.textes.empty() && lue_.mentions.empty())
                d.textes = avant_->textes;  // « la marge », after the sales of Mouila
            if (de_lui_ && d.noms.empty() && !contexte_.cites.empty() && liste.noms.contains(contexte_.cites[0].type))
                d.noms.push_back(contexte_.cites[0]);
            if (de_lui_ && d.noms.empty() && contexte_.chacun)  // all of whom were told beside each other
                for (const Demande& lui : contexte_.choix)
                    for (const Entite& e : lui.noms)
                        if (e.est_marchandise() && liste.noms.contains(e.type) && !std::ranges::count(d.noms, e))
                            d.noms.push_back(e);
            if (de_lui_ && d.noms.empty() && d.numero.empty()) continue;
            const auto plan = planifier(liste, d);
            if (plan && rien_de_dit && ecrit("PAR") && !plan->axe) continue;  // « par famille » asks for no families
            if (!plan || !convient(d) || (!d.textes.empty() && !existent(db_, liste, d.textes))) continue;
            if ((!d.numero.empty() && !existe(db_, liste, d.numero)) || !dater(d, *plan)) continue;
            for (Demande& une : une_chacun(d, *plan)) possibles_.emplace_back(plan->accord, adresser(std::move(une)));
        }
    }

    /// « J'ai tout en stock », after what clients wait for, is asked of that.
    bool de_quoi_livrer(const Demande& dite) const {
        static const std::set<std::string> EN_STOCK = {"STOCK", "ARTICLE", "NON_TRANSFORME"};
        return avant_ && (avant_->champ == "commandes_clients" || avant_->champ == "articles_commandes") &&
               std::ranges::count(avant_->mots, "NON_TRANSFORME") && std::ranges::count(dite.mots, "STOCK") &&
               dite.noms.empty() && dite.textes.empty() &&
               std::ranges::all_of(dite.mots, [](const std::string& mot) { return EN_STOCK.contains(mot); });
    }

    /// What is left, or worth so much, isn't said: it is what was spoken of, which lies in no depot.
    bool parle_d_autre_chose() const {
        static const std::set<std::string> EN_STOCK = {
            "stocks", "articles", "lots", "mouvements", "transferts", "lots_recus", "ventes_des_depots", "lots_des_depots"};
        return !EN_STOCK.contains(avant_->champ) && !avant_->nom(Entite::ARTICLE) && !avant_->nom(Entite::FAMILLE) &&
               !std::ranges::count(posee_.mots(), "stock") && !lue_.dit("DEPOT");
    }

    /// Something of it may be left to pay.
    bool se_paie() const {
        static const std::set<std::string> FACTURES = {"ventes",         "factures",      "encaissements", "achats",
                                                       "factures_achat", "decaissements", "clients",       "fournisseurs"};
        return FACTURES.contains(avant_->champ);
    }

    /// False for what is told of days that are over, and asked of those to come.
    bool dater(Demande& d, const listes::Plan& plan) const {
        const bool lots = d.champ == "lots" || d.champ == "lots_des_depots",
                   perimes = lots && std::ranges::count(d.mots, "PERIME"),
                   a_venir = (plan.jour && plan.jour->a_venir) || (lots && !perimes);
        if (lots && d.periode && d.periode->debut == jour_.texte() && d.periode->fin == jour_.texte())
            d.periode.reset();  // as they stand today
        if (!a_venir && !lots && lue_.passe && lue_.passe->debut > jour_) return false;
        if (lue_.avenir && a_venir && d.periode) d.periode = {lue_.avenir->debut.texte(), lue_.avenir->fin.texte()};
        return true;
    }

    DatabaseWorker& db_;
    const Contexte& contexte_;
    const Date jour_;
    const Question posee_;
    const bool dont_;
    Lue lue_;
    std::vector<Entite> vises_ = {};                         // whom it may refer to
    std::optional<Demande> avant_ = {};                      // the answer before, as its list would have been asked
    bool de_lui_ = false, suite_ = false, renvoie_ = false;  // it is of him; goes on; refers to somebody or something
    bool a_quelqu_un_ = false;                               // « on lui a fait »: to somebody
    bool d_autres_ = false;                                  // « ceux de Moanda », after those of Bitam
    bool facon_ = false;                                     // it says how, and asks for no other list
    bool fragment_ = false;                                  // of the question before
    std::vector<std::pair<int, Demande>> possibles_ = {};    // by how many words name the list
};

}  // namespace

/// « Par quel mode », after the last payments of two who bear one name: of each.
static std::vector<Demande> lire_de_chacun(DatabaseWorker& db, std::string_view question, Contexte contexte, const Date& jour) {
    std::vector<Demande> toutes;
    contexte.chacun = false;
    contexte.nommes.reset();  // « il » is each of them
    for (const Demande& lui : std::exchange(contexte.choix, {})) {
        contexte.derniere = lui;
        const auto siennes = lire(db, question, contexte, jour);
        if (siennes.size() != 1 || siennes[0].noms.empty()) return {};
        if (!std::ranges::count(toutes, siennes[0])) toutes.push_back(siennes[0]);
    }
    return toutes;
}

std::vector<Demande> lire(DatabaseWorker& db, std::string_view question, const Contexte& contexte, const Date& jour) {
    if (contexte.chacun && contexte.sans_reponse.empty())
        if (auto toutes = lire_de_chacun(db, question, contexte, jour); !toutes.empty()) return toutes;
    std::optional<Lue> lue;
    try {
        const bool cite = contexte.jours_cites && dit_ce_jour_la(en_clair(question));
        lue = expliquer(db, question, jour, cite ? contexte.jours_cites : contexte.jours_montres());
    } catch (const ErreurMetier&) {  // periods that make no sense together
    }
    return lue ? Lecture(db, question, contexte, jour, std::move(*lue)).lire() : std::vector<Demande>();
}

std::optional<Demande> completer(DatabaseWorker& db, const Demande& demande, const Demande& avant) {
    const auto seule = en_liste(demande);
    if (!seule) return {};
    Demande d = *seule;
    const listes::Liste& liste = *listes::trouver(d.champ);
    reprendre_les_noms(d, liste, avant);
    if (d.textes.empty() && !liste.textes.empty() && existent(db, liste, avant.textes)) d.textes = avant.textes;
    if (!d.periode && !d.depuis_jours) d.depuis_jours = avant.depuis_jours;
    return d != *seule && listes::planifier(liste, d) ? std::optional(std::move(d)) : std::nullopt;
}

std::string libelle(const Demande& demande) {
    const listes::Liste* liste = demande.intention == "liste" ? listes::trouver(demande.champ) : nullptr;
    std::vector<std::string> noms;
    for (const Entite& e : demande.noms) noms.push_back(assistant::libelle(e));
    return (liste ? tr(liste->titre) : assistant::libelle(demande.intention)) + (noms.empty() ? "" : " — " + joindre(noms, ", "));
}

}  // namespace assistant::lecture

/*
 * Declares the lists that questions can be answered from, and settles a few points about them for
 * a given question. The table is built once from shared helpers: each list is made, then adjusted
 * where it shares a word with another, and those with a day get their axes of time last. The other
 * functions look a list up in that table, or take a list with a question and give back SQL text, a
 * column, or a yes or no. The shared table stays constant; a list that must differ for one day is
 * a copy.
 */
#include "services/assistant/listes.h"

#include "base/textes.h"
#include "modules/reglements_model.h"
#include "services/assistant/listes_communs.h"

namespace assistant::listes {

// The id is also the name of the table, so it has to match one that has the columns `est_actif`
// and `libelle`. The lambda keeps the pointer and not the text: pass a literal, which lives as
// long as the list does.
Liste petite(const char* id, const char* titre, const char* nom, Ressource droit) {
    return {.id = id,
            .titre = titre,
            .droits = {droit},
            .lire = [id](DatabaseWorker&, const Periode&, bool) { return fiches(std::string(id) + " x WHERE x.est_actif = 1"); },
            .ligne = "x.libelle",
            .nomme = {nom},
            .dites = 0};
}

namespace {

/// What papers ask of the company itself.
Liste societe() {
    // The condition holds for any row, so nothing is left out. There is nothing to count or add up
    // here: `nombre` is off, no measure is told unasked, and the answers come from the fields
    // below.
    return {.id = "societe",
            .titre = a_traduire("Votre société"),
            .droits = {"parametres_societe"},
            .lire = [](DatabaseWorker&, const Periode&, bool) { return fiches("parametres_societe x WHERE 1 = 1"); },
            .ligne = "x.raison_sociale",
            .nombre = false,
            .nomme = {"NOTRE_SOCIETE"},
            .dites = 0,
            .champs = {{{"RCCM"}, "x.numero_rccm", a_traduire("N° RCCM")},
                       {{"NIF"}, "x.numero_contribuable", a_traduire("N° contribuable")},
                       {{"CNSS", "NUMERO_CNSS"}, "x.numero_cnss", a_traduire("N° CNSS")}}};
}

/// What a tool knows to tell already.
Liste outil(const char* id, const char* outil, Mots nomme, Mots admis, Mots exige = {}, std::set<Entite::Type> noms = {},
            bool periode = false) {
    // `outil` may carry a field behind a colon, as in "fiche_article:prix". The dash in `jour`
    // only marks that a period may be asked: it is no column, and `declarer` passes over these
    // lists before it builds SQL from `jour`. The types in `noms` are also required, so such a
    // list needs somebody or something of that kind named, or one of the words in `exige`.
    Liste l{.id = id,
            .titre = "",
            .outil = outil,
            .jour = periode ? "-" : "",
            .nomme = std::move(nomme),
            .admis = std::move(admis),
            .exige = std::move(exige),
            .exige_noms = noms};
    // The types are accepted without a column to compare, since the tool does the search.
    for (const Entite::Type type : noms) l.noms[type] = "";
    return l;
}

std::vector<Liste> declarer() {
    // « Factures » names the sales invoices too. This list therefore wants a word for buying or
    // for the supplier, or a supplier's name, before it takes the question.
    Liste achat = factures(documents("factures_achat", a_traduire("Factures d'achat"), "FACTURE_ACHAT", {"FACTURE"}));
    achat.exige = {"ACHAT", "FOURNISSEUR"};
    achat.exige_noms = {FOURNISSEUR};
    Liste commande =
        attendus(documents("commandes_fournisseurs", a_traduire("Commandes fournisseurs"), "BON_COMMANDE_FOU", {"COMMANDE"}),
                 a_traduire("à recevoir"));
    commande.admis.insert(commande.admis.end(), {"LIVRAISON", "RECEPTION", "VENIR"});  // « on attend quoi comme livraison »
    // Copied from the purchase invoices, and copied on to the articles to receive below: a change
    // to `achat.exige` reaches all three, provided that it is made above this line.
    commande.exige = achat.exige;
    commande.exige_noms = achat.exige_noms;
    Liste a_recevoir = lignes_commandees("articles_a_recevoir", a_traduire("Articles commandés aux fournisseurs"),
                                         "BON_COMMANDE_FOU", a_traduire("à recevoir"));
    a_recevoir.admis.insert(a_recevoir.admis.end(), {"LIVRAISON", "RECEPTION"});
    a_recevoir.exige = commande.exige;
    a_recevoir.exige_noms = commande.exige_noms;
    Liste devis = attendus(documents("devis", a_traduire("Devis"), "DEVIS_PROFORMA", {"DEVIS"}), a_traduire("en attente"));
    // Static, because the filters keep this pointer long after the function has returned.
    static constexpr const char* SANS_VALIDITE = a_traduire("aucune date de validité n'est renseignée.");
    // A quote that ends on the very day asked is still valid. Rows without a date fail this
    // comparison by themselves. The last condition says which rows have a date at all; where none
    // has, the sentence is told instead of a nought.
    devis.filtres.push_back({{"VALIDITE"},
                             "e.date_validite >= '{jour}'",
                             a_traduire("encore valables"),
                             Filtre::PARMI,
                             SANS_VALIDITE,
                             "e.date_validite <> ''"});
    // An empty text sorts before any day, so without the second condition quotes that have no date
    // would count as expired.
    devis.filtres.push_back({{"ECHU", "PERIME"},
                             "e.date_validite < '{jour}' AND e.date_validite <> ''",
                             a_traduire("qui ne sont plus valables"),
                             Filtre::PARMI,
                             SANS_VALIDITE,
                             "e.date_validite <> ''"});
    // The last condition keeps quotes without a date out of what is told of this column.
    devis.champs.push_back(
        {{"PERIMERA", "ECHEANCE", "VALIDITE"}, "e.date_validite", a_traduire("Valable jusqu'au"), DATE, "e.date_validite <> ''"});
    Liste retours = documents("retours", a_traduire("Retours clients"), "RETOUR_VENTE", {"RETOUR"});
    retours.admis.insert(retours.admis.end(), {"RECU", "LIVRE", "ENTREE", "DEPOT"});
    Liste avoirs = documents("avoirs", a_traduire("Avoirs"), "AVOIR_FINANCIER", {"AVOIR"});
    // The two filters split the rows in two. `se_disent_a_part` recognises such a pair by its
    // text, the second being exactly "NOT (" + first + ")": keep that form, down to the space and
    // the brackets, or the pair is no longer seen as opposites.
    for (Liste* l : {&retours, &avoirs}) {
        l->filtres.push_back({{"AVANCE", "REMBOURSER", "RESTE"}, reste_a_payer::condition("e"), a_traduire("encore à rendre")});
        l->filtres.push_back(
            {{"UTILISE", "REMBOURSE"}, "NOT (" + reste_a_payer::condition("e") + ")", a_traduire("déjà rendus ou déduits")});
    }
    Liste rendus =
        documents("retours_fournisseurs", a_traduire("Retours fournisseurs"), "RETOUR_ACHAT", {"RETOUR", "RETOUR_FOU"});
    // « Retour » alone is left to the returns of customers; this list wants the supplier said or
    // named, or the word that is its own.
    rendus.exige = {"FOURNISSEUR", "RETOUR_FOU"};
    rendus.exige_noms = {FOURNISSEUR};
    rendus.admis.push_back("ARTICLE");
    // « Ce qui dort au dépôt Sud »
    Liste dormants = sans_vente(stocks(), "stocks_sans_vente", a_traduire("Stock sans vente"), "a.code", "article_code");
    // Only what still lies in stock counts; an article at zero isn't asleep anywhere.
    dormants.compte = "s.stock_reel > 0";
    // Replaces the words that came with `stocks()`, and empties its two other ways of being named,
    // so that « stock » alone doesn't lead here.
    dormants.nomme = {"JAMAIS_VENDU"};
    dormants.nomme_si = {};
    dormants.nomme_par = {};
    dormants.admis = {"STOCK", "RESTE", "ARTICLE"};
    dormants.exige = {"STOCK", "VALEUR", "DEPOT", "OU"};  // else the articles tell it
    dormants.exige_noms = {DEPOT};
    // A subquery rather than a join: each document stays one row, even when its depot is unknown,
    // and counts and sums don't change.
    for (Liste* l : {&retours, &rendus})
        l->axes.push_back({{"DEPOT", "OU"}, "(SELECT x.libelle FROM depots x WHERE x.code = e.depot_code)", a_traduire("Dépôt")});
    // The lists above are copied in here, so adjust them before this point: a later change to
    // `retours` or `achat` would have no effect. Several entries may lead to one tool under
    // different ids. "creances" and "soldes_clients" both do, but the second is named by « solde »
    // and wants the customer said, as "soldes_fournisseurs" wants the supplier; with a name,
    // "solde" can take the question instead.
    std::vector<Liste> listes = {
        ventes(),
        ventes_des_depots(),
        achats(),
        factures(documents("factures", a_traduire("Factures de vente"), "FACTURE_VENTE", {"FACTURE"})),
        achat,
        devis,
        attendus(documents("commandes_clients", a_traduire("Commandes clients"), "BON_COMMANDE_CLI", {"COMMANDE"}),
                 a_traduire("à livrer")),
        commande,
        lignes_commandees("articles_commandes", a_traduire("Articles commandés par les clients"), "BON_COMMANDE_CLI",
                          a_traduire("à livrer")),
        a_recevoir,
        attendus(documents("livraisons", a_traduire("Bons de livraison"), "BON_LIVRAISON_CLI", {"LIVRAISON"}),
                 a_traduire("à facturer")),
        attendus(documents("receptions", a_traduire("Bons de réception"), "BON_RECEPTION", {"RECEPTION"}),
                 a_traduire("à facturer")),
        retours,
        lignes_de("articles_retournes", a_traduire("Articles rendus par les clients"), "RETOUR_VENTE", {"RETOUR"}),
        lignes_de("articles_devis", a_traduire("Articles des devis"), "DEVIS_PROFORMA", {"DEVIS"}),
        lignes_de("articles_livres", a_traduire("Articles des bons de livraison"), "BON_LIVRAISON_CLI", {"LIVRAISON"}),
        rendus,
        avoirs,
        paiements("encaissements", a_traduire("Paiements reçus"), reglements_model::SENS_ENTREE,
                  {"ENCAISSE", "PAIEMENT", "RECU", "A_PAYE", "AVANCE"},
                  {"ENCAISSE", "CLIENT", "RECU", "A_PAYE", "AVANCE", "PAIEMENT"}, CLIENT),
        paiements("decaissements", a_traduire("Paiements émis"), reglements_model::SENS_SORTIE,
                  {"DECAISSE", "ON_PAIE", "PAIEMENT", "VERSE", "AVANCE", "AVANCE_SALAIRE", "REMBOURSE", "TAXE_VERSEE"},
                  {"DECAISSE", "ON_PAIE", "FOURNISSEUR", "EMPLOYE", "SALAIRE", "AVANCE_SALAIRE", "REMBOURSE", "TAXE_VERSEE",
                   "PAIEMENT"},
                  FOURNISSEUR),
        versements(),
        virements_internes(),
        apports(),
        retraits(),
        depenses(),
        bulletins(),
        rubriques(),
        employes(),
        clients(),
        tiers("fournisseurs", a_traduire("Fournisseurs"), FOURNISSEUR, "FOURNISSEUR", "FACTURE_ACHAT"),
        articles(),
        sans_vente(articles(), "articles_sans_vente", a_traduire("Articles sans vente"), "a.code", "article_code"),
        sans_vente(clients(), "clients_sans_achat", a_traduire("Clients sans achat"), "c.id", "client"),
        stocks(),
        dormants,
        lots(),
        lots_des_depots(),
        mouvements(),
        comptages(),
        lots_recus(),
        transferts(),
        inventaires(),
        corrections(),
        outil("creances", "creances", {"CREANCE"}, {"CLIENT", "FACTURE", "IMPAYE", "QUI", "PLUS"}),
        outil("creances_echues", "creances_echues", {"CREANCE", "ECHU"}, {"CLIENT", "FACTURE", "IMPAYE", "QUI", "PLUS"},
              {"ECHU"}),
        outil("dettes", "dettes", {"DETTE"}, {"FOURNISSEUR", "FACTURE", "IMPAYE", "QUI", "PLUS"}),
        outil("soldes_clients", "creances", {"SOLDE"}, {"CLIENT", "PLUS", "QUI", "QUOI"}, {"CLIENT"}),
        outil("soldes_fournisseurs", "dettes", {"SOLDE"}, {"FOURNISSEUR", "PLUS", "QUI", "QUOI"}, {"FOURNISSEUR"}),
        outil("solde", "fiche_tiers:solde", {"SOLDE", "CREANCE", "DETTE"}, {"CLIENT", "FOURNISSEUR"}, {}, {CLIENT, FOURNISSEUR}),
        outil("prix", "fiche_article:prix", {"PRIX", "A_COMBIEN"}, {"VENTE", "HT", "TTC"}, {}, {ARTICLE}),
        outil("prix_achat", "fiche_article:achat", {"PRIX_ACHAT", "A_COMBIEN"}, {"ACHAT", "HT", "TTC"}, {"PRIX_ACHAT", "ACHAT"},
              {ARTICLE}),
        outil("tarifs", "fiche_article:tarifs", {"PRIX_GROS"}, {"PRIX"}, {}, {ARTICLE}),
        outil("tva", "resultat:tva_due", {"TVA_DUE"}, {"TVA"}, {}, {}, true),
        outil("salaires_verses", "salaires:verses", {"SALAIRE"}, {"VERSE", "EMPLOYE"}, {"VERSE"}, {}, true),
        ecritures(),
        tickets(),
        sessions(),
        mouvements_caisse(),
        categories(),
        depots(),
        exercices(),
        societe(),
        promotions(),
        petite("familles_articles", a_traduire("Familles d'articles"), "FAMILLE", "familles_articles"),
    };
    // Runs over the finished vector, so a new list with a `jour` gets these axes without a line of
    // its own. Lists without a day and those told by a tool are passed over.
    for (Liste& l : listes) {
        if (l.jour.empty() || *l.outil) continue;
        // Days are cut as text, so `jour` must give YYYY-MM-DD, with or without a time behind it:
        // 7 characters leave YYYY-MM, 4 leave YYYY, and 10 drop the time.
        l.axes.push_back({{"PAR_MOIS"}, "SUBSTR(" + l.jour + ", 1, 7)", a_traduire("Mois"), MOIS});
        l.axes.push_back({{"PAR_AN"}, "SUBSTR(" + l.jour + ", 1, 4)", a_traduire("Année")});
        l.axes.push_back({{"PAR_JOUR"}, "SUBSTR(" + l.jour + ", 1, 10)", a_traduire("Jour"), DATE});
        // A date is told of a row, so it needs rows that can be named one by one.
        if (!l.ligne.empty()) l.champs.push_back({{"QUAND"}, l.jour, a_traduire("Date"), DATE});
    }
    return listes;
}

}  // namespace

std::string dit(DatabaseWorker& db, const Liste& liste, std::string_view texte, Params& valeurs) {
    std::vector<std::string> ou;
    // All the words must be found in the same column. Two columns and two words give (a1 AND a2 OR
    // b1 AND b2): a first word in the town and a second in the reason don't match together. AND
    // binds tighter than OR, and the outer brackets let the whole stand beside other conditions.
    // The list needs at least one column in `textes`, else nothing stands between them.
    for (const std::string& colonne : liste.textes) {
        std::vector<std::string> et;
        for (const std::string& mot : decouper(texte, " ")) et.push_back(db.mot_expr(colonne, mot, valeurs));
        ou.push_back(joindre(et, " AND "));
    }
    return "(" + joindre(ou, " OR ") + ")";
}

const std::string& colonne(const Liste& liste, const Demande& demande, const Entite& nom) {
    // Without a second column, or for a name of another type, there is no direction to work out.
    // `at` throws for a type that the list doesn't take, so check that first. The reference points
    // into `liste`, which must outlive it.
    if (liste.depuis.empty() || nom.type != liste.vers) return liste.noms.at(nom.type);
    // Direction words and names are paired by rank: the first word goes with the first name of
    // this type, the second with the second. « Depuis Nord vers Sud » gives DEPUIS, VERS: Nord has
    // rank 0 and gets `depuis`, Sud has rank 1 and gets the usual column.
    std::vector<std::string> sens;
    std::ranges::copy_if(demande.mots, std::back_inserter(sens),
                         [](const std::string& mot) { return mot == "VERS" || mot == "DEPUIS"; });
    std::size_t rang = 0;
    for (const Entite& e : demande.noms) {
        if (e == nom) break;
        // Names of other types don't move the rank: a customer named between two depots changes
        // nothing.
        rang += e.type == nom.type;
    }
    // A name with no direction word left for it falls back on the usual column.
    return rang < sens.size() && sens[rang] == "DEPUIS" ? liste.depuis : liste.noms.at(nom.type);
}

Liste telle_qu_alors(Liste liste, const std::string& jour) {
    const auto remonter = [&](auto& elements, const std::string& le_jour) {
        for (auto& element : elements) {
            // These replacements come first because what they put in may itself hold '{jour}',
            // which the next line then fills.
            for (const auto& [aujourdhui, ce_soir_la] : liste.alors) element.sql = remplacer(element.sql, aujourdhui, ce_soir_la);
            element.sql = remplacer(element.sql, "'{jour}'", le_jour);
        }
    };
    // Measures and fields get the mark without quotes, for a parameter to take its place; filters
    // get the day itself, as quoted text. The pattern includes its quotes, so a bare {jour} in a
    // column would stay as it is.
    remonter(liste.mesures, SOIR);
    remonter(liste.champs, SOIR);
    remonter(liste.filtres, "'" + jour + "'");
    return liste;
}

bool entre_les_deux(const Liste& liste, const Demande& demande) {
    const auto dit = [&](const char* mot) { return std::ranges::count(demande.mots, mot) > 0; };
    // Exactly two names of that type: with one there is no pair, and with three no telling which
    // two. `vers` is tested first, since it is read right after.
    return liste.vers && std::ranges::count(demande.noms, *liste.vers, &Entite::type) == 2 && !dit("VERS") && !dit("DEPUIS");
}

const std::vector<Liste>& toutes() {
    // Built at the first call and never changed, so pointers to its lists and to their filters and
    // columns stay valid until the program ends.
    static const std::vector<Liste> LISTES = declarer();
    return LISTES;
}

const Liste* trouver(std::string_view id) {
    const auto trouvee = std::ranges::find(toutes(), id, [](const Liste& l) { return std::string_view(l.id); });
    // Null for an unknown id; otherwise a pointer into the shared table, which the caller doesn't
    // own.
    return trouvee == toutes().end() ? nullptr : &*trouvee;
}

bool se_disent_a_part(std::string_view un, std::string_view autre, bool ou) {
    return std::ranges::any_of(toutes(), [&](const Liste& l) {
        // The first filter of this list that has the word, or the end where none has: both words
        // must be known to one and the same list.
        const auto choisi = [&](std::string_view mot) {
            return std::ranges::find_if(l.filtres, [&](const Filtre& f) { return std::ranges::count(f.mots, mot) > 0; });
        };
        const auto a = choisi(un), b = choisi(autre);
        // With `ou`, two filters of one list are enough. Without it, the second must be the exact
        // negation of the first, in this order. For returns, "AVANCE" then "UTILISE" passes, as
        // the latter's SQL is NOT (...) around the former's. For quotes, "VALIDITE" and "ECHU"
        // pass only with `ou`: each has a comparison of its own.
        return a != l.filtres.end() && b != l.filtres.end() && (ou || b->sql == "NOT (" + a->sql + ")");
    });
}

}  // namespace assistant::listes

#include "services/assistant/listes.h"

#include "base/textes.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "modules/stock_model.h"
#include "modules/types_documents.h"
#include "services/droits/salaires.h"
#include "services/paie/versements_service.h"
#include "services/rapports/indicateurs_periodes.h"

namespace assistant::listes {

using documents_comptes::Table;
using indicateurs::Periode;
using enum Entite::Type;
using enum Donnee;
using M = Module;

namespace {

Table fiches(std::string depuis) {
    return {std::move(depuis), {}};
}
/// Rows of a period, by a column of days.
Table de_la_periode(const std::string& depuis, const std::string& jour, const Periode& periode) {
    documents_comptes::Condition c;
    c.dans(jour, periode);
    return {depuis + " WHERE " + c.sql, c.valeurs};
}

const Colonne PAR_CLIENT{{"CLIENT", "QUI"}, "c.raison_sociale", a_traduire("Client"), TEXTE, "", CLIENT},
    PAR_FOURNISSEUR{{"FOURNISSEUR", "QUI"}, "c.raison_sociale", a_traduire("Fournisseur"), TEXTE, "", FOURNISSEUR},
    PAR_ARTICLE{{"ARTICLE", "QUOI"}, "a.designation", a_traduire("Article"), TEXTE, "", ARTICLE},
    PAR_FAMILLE{{"FAMILLE", "CATEGORIE"}, "f.libelle", a_traduire("Famille"), TEXTE, "", FAMILLE},
    PAR_VILLE{{"VILLE"}, "c.ville", a_traduire("Ville")};

/// Somebody bought it.
const std::string VENDU =
    "EXISTS (SELECT 1 FROM lignes_documents l JOIN entetes_documents e ON e.numero = l.document_numero WHERE"
    " l.article_code = a.code AND l.deleted = 0 AND e.type_document = 'FACTURE_VENTE' AND " +
    reste_a_payer::comptes("e") + ")";
const std::string FAMILLES = " LEFT JOIN familles_articles f ON f.code = a.famille_code";

/// Who bought what, and from whom.
std::string des_ventes(bool couts) {
    return " LEFT JOIN articles a ON a.code = v.article_code" + (couts ? documents_comptes::COUTS : "") + FAMILLES +
           " LEFT JOIN clients c ON c.id = v.client LEFT JOIN employes w ON w.code = v.vendeur"
           " LEFT JOIN utilisateurs u ON u.login = v.vendeur WHERE 1 = 1";
}

/// Goods that were sold, line by line.
Liste ventes() {
    const std::string marge = "SUM(v.ht - v.qte * (" + documents_comptes::COUT + "))";
    return {.id = "ventes",
            .titre = a_traduire("Ventes"),
            .droits = {"rapports_ventes", "articles", "clients"},
            .module = M::FACTURATION,
            .lire =
                [](DatabaseWorker& db, const Periode& periode, bool couts) {
                    Table t = documents_comptes::lignes_vendues(
                        db, {.periode = periode}, {"client", "jour", "piece", "vendeur", "article_code", "qte", "ht", "ttc"});
                    t.sql += des_ventes(couts);
                    return t;
                },
            .jour = "v.jour",
            .ligne = "a.designation",
            .cle = "(SELECT x.numero FROM entetes_documents x WHERE x.id = v.piece)",
            .aussi = "CLIENT",
            .nombre = false,
            .unite = "COUNT(DISTINCT v.piece)",
            .nomme = {"VENTE", "NOUS_ACHETE", "MARGE", "TAUX_MARGE", "COUT_VENDU", "A_PERTE"},
            .admis = {"SORTIE", "VALEUR"},
            .nomme_si = {{"ACHAT", "VENIR", "DEPENSE"}, {"CLIENT", "VILLE"}, {CLIENT}},
            .noms = {{CLIENT, "c.code"}, {ARTICLE, "v.article_code"}, {FAMILLE, "a.famille_code"}},
            .textes = {"c.ville"},
            .dites = 3,
            .mesures =
                {{{"TTC", "TOTAL"}, "SUM(v.ttc)", a_traduire("Montant TTC"), MONTANT},
                 {{"HT"}, "SUM(v.ht)", a_traduire("Montant HT"), MONTANT},
                 {{"QUANTITE"}, "SUM(v.qte)", a_traduire("Quantité"), QUANTITE},
                 {{"FACTURE", "SOUVENT", "FOIS"}, "COUNT(DISTINCT v.piece)", a_traduire("Factures"), ENTIER},
                 {{"PRIX", "CHER", "PAS_CHER", "A_COMBIEN"},
                  "SUM(v.ht) / NULLIF(SUM(v.qte), 0)",
                  a_traduire("Prix moyen HT"),
                  MONTANT},
                 {{"MARGE"}, marge, a_traduire("Marge HT"), COUT},
                 {{"COUT_VENDU"}, "SUM(v.qte * (" + documents_comptes::COUT + "))", a_traduire("Coût de ce qui est vendu"), COUT},
                 {{"TAUX_MARGE"}, "100.0 * " + marge + " / NULLIF(SUM(v.ht), 0)", a_traduire("Taux de marge"), Donnee::MARGE}},
            .axes = {PAR_CLIENT,
                     PAR_ARTICLE,
                     PAR_FAMILLE,
                     PAR_VILLE,
                     {{"PAR_VENDEUR"}, "COALESCE(w.raison_sociale, u.nom, v.vendeur)", a_traduire("Vendeur")}},
            .filtres = {{{"EXONERE"}, "v.ttc = v.ht", a_traduire("sans taxe")},
                        {{"A_PERTE"}, "v.ht < v.qte * (" + documents_comptes::COUT + ")", a_traduire("à perte")}}};
}

/// The same, where it is asked which depot they left.
Liste ventes_des_depots() {
    Liste l = ventes();
    l.id = "ventes_des_depots";
    l.lire = [](DatabaseWorker& db, const Periode& periode, bool couts) {
        Table t = documents_comptes::lignes_vendues(
            db, {.periode = periode}, {"client", "jour", "piece", "vendeur", "article_code", "depot", "qte", "ht", "ttc"});
        t.sql += " LEFT JOIN depots d ON d.code = v.depot" + des_ventes(couts);
        return t;
    };
    l.exige = {"DEPOT", "OU"};
    l.exige_noms = {DEPOT};
    l.noms[DEPOT] = "v.depot";
    l.axes.push_back({{"DEPOT", "OU"}, "d.libelle", a_traduire("Dépôt")});
    return l;
}

/// Goods that came from suppliers.
Liste achats() {
    return {
        .id = "achats",
        .titre = a_traduire("Achats"),
        .droits = {"rapports_fournisseurs", "articles", "fournisseurs", "entetes_documents"},
        .module = M::FACTURATION,
        .lire =
            [](DatabaseWorker&, const Periode& periode, bool) {
                auto c = documents_comptes::documents(Sens::ACHAT, periode).et(documents_comptes::LIGNE_COMPTE);
                return Table{documents_comptes::LIGNES + " LEFT JOIN articles a ON a.code = l.article_code" + FAMILLES +
                                 " LEFT JOIN fournisseurs c ON c.id = e.tiers_id WHERE " + c.sql,
                             c.valeurs};
            },
        .jour = "e.date_document",
        .ligne = "a.designation",
        .aussi = "FOURNISSEUR",
        .nombre = false,
        .unite = "COUNT(DISTINCT e.id)",
        .nomme = {"ACHAT", "RECU", "LIVRE", "NOUS_LIVRE", "RECEPTION"},
        .admis = {"ENTREE", "VALEUR"},
        .nomme_si = {{"VENTE", "VENIR", "DEPENSE", "CHER", "PAS_CHER", "LIVRAISON"}, {"FOURNISSEUR"}, {FOURNISSEUR}},
        .noms = {{FOURNISSEUR, "c.code"}, {ARTICLE, "l.article_code"}, {FAMILLE, "a.famille_code"}},
        .textes = {"c.ville"},
        .dites = 3,
        .mesures = {{{"TTC", "TOTAL"},
                     "SUM(" + documents_comptes::montant("l.total_ligne_ttc") + ")",
                     a_traduire("Montant TTC"),
                     MONTANT},
                    {{"HT"}, "SUM(" + documents_comptes::montant("l.total_ligne_ht") + ")", a_traduire("Montant HT"), MONTANT},
                    {{"QUANTITE"}, "SUM(" + documents_comptes::QUANTITE + ")", a_traduire("Quantité"), QUANTITE},
                    {{"FACTURE", "LIVRAISON", "SOUVENT", "FOIS"}, "COUNT(DISTINCT e.id)", a_traduire("Factures"), ENTIER},
                    {{"PRIX", "PRIX_ACHAT", "CHER", "PAS_CHER", "A_COMBIEN"},
                     "SUM(" + documents_comptes::montant("l.total_ligne_ht") + ") / NULLIF(SUM(" + documents_comptes::QUANTITE +
                         "), 0)",
                     a_traduire("Prix moyen HT"),
                     MONTANT}},
        .axes = {PAR_FOURNISSEUR, PAR_ARTICLE, PAR_FAMILLE}};
}

Colonne livraison_prevue() {
    return {{"PREVU"}, "e.date_livraison_prevue", a_traduire("Livraison prévue"), DATE, "e.date_livraison_prevue <> ''", {},
            true};
}
const std::string LIVRAISON_PASSEE = "SUBSTR(e.date_livraison_prevue, 1, 10) < '{jour}'";

/// Documents of one type, row by row.
Liste documents(const char* id, const char* titre, const char* type, Mots nomme) {
    const bool achat = types_documents::est_achat(type);
    return {.id = id,
            .titre = titre,
            .droits = {"entetes_documents", achat ? Ressource("fournisseurs") : Ressource("clients")},
            .module = M::FACTURATION,
            .lire =
                [type, achat](DatabaseWorker&, const Periode& periode, bool) {
                    documents_comptes::Condition c{"e.type_document = ? AND e.deleted = 0", {type}};
                    c.dans("e.date_document", periode);
                    return Table{std::string("entetes_documents e LEFT JOIN ") + (achat ? "fournisseurs" : "clients") +
                                     " c ON c.id = e.tiers_id WHERE " + c.sql,
                                 c.valeurs};
                },
            .compte = reste_a_payer::comptes("e"),
            .jour = "e.date_document",
            .ligne = "e.numero",
            .cle = "e.numero",
            .aussi = "QUI",
            .nomme = std::move(nomme),
            .admis = {achat ? "ACHAT" : "VENTE"},
            .noms = {{achat ? FOURNISSEUR : CLIENT, "c.code"}},
            .textes = {"c.ville"},
            .dites = 1,
            .mesures = {{{"TTC", "TOTAL", "VALEUR"}, "SUM(e.total_ttc)", a_traduire("Montant TTC"), MONTANT},
                        {{"HT"}, "SUM(e.total_net_ht)", a_traduire("Montant HT"), MONTANT},
                        {{"TVA"}, "SUM(e.total_taxes)", a_traduire("Taxes"), MONTANT},
                        {{"REMISE"}, "SUM(e.total_remise)", a_traduire("Remises"), MONTANT}},
            .axes = {achat ? PAR_FOURNISSEUR : PAR_CLIENT, PAR_VILLE},
            .champs = {{{"NUMERO", "CODE"}, "e.numero", a_traduire("Numéro")},
                       {{"NOUVEAU"}, "e.date_creation", a_traduire("Saisie le"), DATE, "e.date_creation <> ''"},
                       {{"PAR_OPERATEUR"}, "e.createur_login", a_traduire("Saisi par")}},
            .filtres = {{{"BROUILLON"}, "e.statut = 'BROUILLON'", a_traduire("en brouillon"), Filtre::ETAT},
                        {{"ANNULE"}, "e.statut = 'ANNULE'", a_traduire("annulées"), Filtre::ETAT},
                        {{"EXONERE"}, "e.total_taxes = 0", a_traduire("sans taxe")}}};
}

/// Goods that orders name, line by line: what was asked for, and what is still awaited.
Liste lignes_commandees(const char* id, const char* titre, const char* type, const char* attendues) {
    const bool achat = types_documents::est_achat(type);
    const std::string reste = "l.quantite_commandee > l.quantite_livree";
    return {.id = id,
            .titre = titre,
            .droits = {"entetes_documents", "articles", achat ? Ressource("fournisseurs") : Ressource("clients")},
            .module = M::FACTURATION,
            .lire =
                [type, achat](DatabaseWorker&, const Periode& periode, bool) {
                    documents_comptes::Condition c{"e.type_document = ? AND e.deleted = 0 AND l.deleted = 0", {type}};
                    c.dans("e.date_document", periode).et(documents_comptes::LIGNE_COMPTE);
                    return Table{
                        "entetes_documents e JOIN lignes_documents l ON l.document_numero = e.numero LEFT JOIN articles a"
                        " ON a.code = l.article_code" +
                            FAMILLES + " LEFT JOIN " + (achat ? "fournisseurs" : "clients") + " c ON c.id = e.tiers_id WHERE " +
                            c.sql,
                        c.valeurs};
                },
            .compte = "e.statut NOT IN ('ANNULE', 'BROUILLON')",
            .jour = "e.date_document",
            .ligne = "a.designation",
            .cle = "e.numero",
            .aussi = "QUI",
            .nombre = false,
            .unite = "COUNT(DISTINCT e.id)",
            .nomme = {"COMMANDE"},
            .admis = {"ARTICLE", achat ? "FOURNISSEUR" : "CLIENT", achat ? "ACHAT" : "VENTE"},
            .d_articles = true,
            .noms = {{achat ? FOURNISSEUR : CLIENT, "c.code"}, {ARTICLE, "l.article_code"}, {FAMILLE, "a.famille_code"}},
            .textes = {"c.ville"},
            .dites = 1,
            .mesures = {{{"QUANTITE", "TOTAL"}, "SUM(l.quantite_commandee)", a_traduire("Quantité commandée"), QUANTITE},
                        {{"NON_TRANSFORME"},
                         "SUM(CASE WHEN " + reste + " THEN l.quantite_commandee - l.quantite_livree ELSE 0 END)",
                         attendues,
                         QUANTITE}},
            .axes = {achat ? PAR_FOURNISSEUR : PAR_CLIENT, PAR_ARTICLE, PAR_FAMILLE, PAR_VILLE},
            .champs = {livraison_prevue()},
            .filtres = {{{"NON_TRANSFORME"}, reste, attendues},
                        {{"ECHU"}, reste + " AND " + LIVRAISON_PASSEE, a_traduire("dont la livraison prévue est passée")}}};
}

/// Those that are paid.
Liste factures(Liste l) {
    const std::string due = reste_a_payer::condition("e");
    l.mesures.push_back({{"IMPAYE", "PARTIEL", "ECHU", "RESTE", "PAYE", "A_PAYE"},
                         "SUM(e.montant_restant)",
                         a_traduire("Reste à payer"),
                         MONTANT});
    l.nomme.push_back("IMPAYE");
    l.nomme.push_back("PARTIEL");
    l.nomme.push_back("REMISE");
    l.admis.push_back("STOCK");  // « il reste des factures à payer »
    l.admis.push_back("PAIEMENT");
    l.admis.push_back("A_PAYE");
    l.du_montant = true;
    l.nomme_si = {{"VENTE"}, {"ANNULE", "BROUILLON"}, {}};
    l.nomme.push_back("RESTE");
    l.du_le = "e.date_echeance";
    l.champs.push_back({{"ECHEANCE"}, "e.date_echeance", a_traduire("Échéance"), DATE, due, {}, true});
    const std::string paiement =
        "(SELECT MAX({quoi}) FROM affectations_reglements p JOIN reglements r ON r.numero ="
        " p.reglement_numero LEFT JOIN modes_paiement m ON m.code = r.mode_paiement_code WHERE"
        " p.document_numero = e.numero AND r.statut NOT IN ('ANNULE', 'REFUSE'))";
    l.champs.push_back({{"PAR_MODE"}, remplacer(paiement, "{quoi}", "m.libelle"), a_traduire("Mode de paiement")});
    l.champs.push_back({{"PAYE_LE"}, remplacer(paiement, "{quoi}", "r.date_reglement"), a_traduire("Dernier paiement"), DATE});
    l.filtres.insert(l.filtres.end(),
                     {{{"IMPAYE", "CREDIT", "RESTE"}, due, a_traduire("non réglées")},
                      {{"PAS_UN_FRANC"}, due + " AND e.montant_regle = 0", a_traduire("sans aucun paiement")},
                      {{"PARTIEL"}, due + " AND e.montant_regle > 0", a_traduire("réglées en partie")},
                      {{"PAYE"}, "NOT (" + due + ")", a_traduire("entièrement réglées")},
                      {{"ECHU"}, due + " AND SUBSTR(e.date_echeance, 1, 10) < '{jour}'", a_traduire("en retard")}});
    return l;
}

/// Those that wait for what follows them: of an order, goods that have not moved yet.
Liste attendus(Liste l, const char* titre) {
    const bool commande = std::string_view(l.id).starts_with("commandes");
    const std::string attend =
        std::string("e.statut NOT IN ('TRANSFORME', 'LIVRE', 'REGLE'") +
        (commande ? ", 'ANNULE', 'BROUILLON') AND EXISTS (SELECT 1 FROM lignes_documents l WHERE"
                    " l.document_numero = e.numero AND l.deleted = 0 AND l.quantite_commandee > l.quantite_livree)"
                  : ")");
    l.filtres.push_back({{"NON_TRANSFORME", "EN_COURS", "BLOQUE"}, attend, titre});
    if (commande) {
        l.champs.push_back(livraison_prevue());
        l.filtres.push_back({{"ECHU"}, attend + " AND " + LIVRAISON_PASSEE, a_traduire("dont la livraison prévue est passée")});
        l.filtres.push_back({{"PARTIEL"},
                             attend + " AND EXISTS (SELECT 1 FROM lignes_documents l WHERE l.document_numero = e.numero AND"
                                      " l.deleted = 0 AND l.quantite_livree > 0)",
                             a_traduire("livrées en partie")});
    }
    Filtre suivis{commande ? Mots{"TRANSFORME", "RECU", "LIVRE"} : Mots{"TRANSFORME"}, "e.statut IN ('TRANSFORME', 'LIVRE')",
                  commande ? a_traduire("déjà livrées") : a_traduire("transformés")};
    if (std::string_view(l.id) == "livraisons" || std::string_view(l.id) == "receptions")
        suivis = {{"TRANSFORME", "FACTURE"}, suivis.sql, a_traduire("déjà facturés")};
    l.filtres.push_back(suivis);
    return l;
}

Liste paiements(const char* id, const char* titre, const char* sens, Mots nomme, Mots exige, Entite::Type tiers) {
    return {
        .id = id,
        .titre = titre,
        .droits = {"reglements"},
        .lire =
            [sens](DatabaseWorker& db, const Periode& periode, bool) {
                auto c = indicateurs::reglements(db, periode).et("r.sens = ?", {sens}).et(salaires::lisibles("r"));
                return Table{
                    "reglements r LEFT JOIN clients c ON r.tiers_type = 'CLIENT' AND c.id = r.tiers_id"
                    " LEFT JOIN fournisseurs f ON r.tiers_type = 'FOURNISSEUR' AND f.id = r.tiers_id"
                    " LEFT JOIN modes_paiement m ON m.code = r.mode_paiement_code WHERE " +
                        c.sql,
                    c.valeurs};
            },
        .jour = "r.date_reglement",
        .ligne = "r.numero",
        .cle = "r.numero",
        .aussi = "QUI",
        .nomme = std::move(nomme),
        .admis = {"IMPAYE", "PAYE"},
        .exige = std::move(exige),
        .exige_noms = {tiers, MODE},
        .nomme_si = {tiers == CLIENT ? Mots{"PAYE", "VENTE"} : Mots{"PAYE", "ACHAT", "EMPLOYE", "SALAIRE"},
                     {},
                     {MODE}},  // « achats payés en espèces »
        .noms = {{tiers, tiers == CLIENT ? "c.code" : "f.code"}, {MODE, "r.mode_paiement_code"}},
        .dites = 1,
        .mesures = {{{"TTC", "TOTAL"}, "SUM(r.montant)", a_traduire("Montant"), MONTANT},
                    {{"SOUVENT"}, "COUNT(r.id)", a_traduire("Paiements"), ENTIER},
                    {{"AVANCE"}, "SUM(r.montant_disponible)", a_traduire("Sur aucune facture"), MONTANT}},
        .axes = {{{tiers == CLIENT ? "CLIENT" : "FOURNISSEUR", "QUI"},
                  "r.tiers_nom",
                  tiers == CLIENT ? a_traduire("Client") : a_traduire("Fournisseur"),
                  TEXTE,
                  "",
                  tiers},
                 {{"PAR_MODE"}, "m.libelle", a_traduire("Mode de paiement")}},
        .champs = {{{"NUMERO"}, "r.numero", a_traduire("Numéro")},
                   {{"PAR_MODE"}, "m.libelle", a_traduire("Mode de paiement")},
                   {{"PAR_OPERATEUR"}, "r.createur_code", a_traduire("Saisi par")}},
        .filtres = {
            {{"MOBILE_MONEY"}, "m.type_paiement = 'MOBILE_MONEY'", a_traduire("par mobile money")},
            {{"AVANCE"}, "r.montant_disponible > 0", a_traduire("d'avance")},
            {{"EMPLOYE", "SALAIRE"}, "r.tiers_type = 'EMPLOYE'", a_traduire("aux employés")},
            {{"REMBOURSE"}, "r.type_reglement = 'REMBOURSEMENT_CLIENT'", a_traduire("de remboursement aux clients")},
            {{"AVANCE_SALAIRE"},
             "r.tiers_type = 'EMPLOYE' AND COALESCE(r.notes, '') NOT LIKE '%" + versements_service::marqueur_bulletin("") + "%'",
             a_traduire("d'avance sur un salaire")},
            {{"REMBOURSER"},
             "COALESCE(r.notes, '') NOT LIKE '%" + std::string(rogner(versements_service::inscrire_imputation("", ""))) + "%'",
             a_traduire("que la paie n'a pas encore retenue")},
            {{tiers == CLIENT ? "CLIENT" : "FOURNISSEUR"},
             tiers == CLIENT ? "r.tiers_type = 'CLIENT'" : "r.tiers_type = 'FOURNISSEUR'",
             tiers == CLIENT ? a_traduire("des clients") : a_traduire("aux fournisseurs")}}};
}

/// What was taken from the till or another wallet to the bank.
Liste versements() {
    return {
        .id = "versements_banque",
        .titre = a_traduire("Versements à la banque"),
        .droits = {"reglements"},
        .lire =
            [](DatabaseWorker&, const Periode& periode, bool) {
                auto c = documents_comptes::Condition{
                    "o.nature = 'TRANSFERT' AND r.sens = ? AND r.statut NOT IN ('ANNULE', 'REFUSE') AND m.type_paiement NOT IN"
                    " ('ESPECES', 'MOBILE_MONEY')",
                    {reglements_model::SENS_ENTREE}};
                c.dans("r.date_reglement", periode);
                return Table{
                    "operations_tresorerie o JOIN reglements r ON r.numero = o.reglement_numero JOIN modes_paiement m ON"
                    " m.code = r.mode_paiement_code WHERE " +
                        c.sql,
                    c.valeurs};
            },
        .jour = "r.date_reglement",
        .ligne = "r.numero",
        .nomme = {"VERSE_BANQUE"},
        .admis = {"CAISSE", "ARGENT", "VERSE"},
        .dites = 1,
        .mesures = {{{"TTC", "TOTAL"}, "SUM(r.montant)", a_traduire("Montant"), MONTANT}}};
}

Liste depenses() {
    return {.id = "depenses",
            .titre = a_traduire("Dépenses"),
            .droits = {"depenses"},
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    return de_la_periode(
                        "depenses d LEFT JOIN categories_depenses k ON k.code = d.categorie_code"
                        " LEFT JOIN view_employes y ON y.code = d.employe_code LEFT JOIN modes_paiement m ON m.code ="
                        " d.mode_paiement_code",
                        "d.date_depense", periode);
                },
            .compte = indicateurs::DEPENSE_COMPTE,
            .jour = "d.date_depense",
            .ligne = "d.libelle",
            .nomme = {"DEPENSE", "REMBOURSER"},
            .admis = {"HORS_SALAIRES", "DECAISSE", "SORTIE", "VERSE", "EMPLOYE"},
            .nomme_par = {CATEGORIE},
            .nomme_si = {.mots = {"FACTURE"}, .avec_noms = {CATEGORIE}},
            .noms = {{CATEGORIE, "d.categorie_code"}, {EMPLOYE, "d.employe_code"}, {MODE, "d.mode_paiement_code"}},
            .textes = {"d.libelle", "d.beneficiaire"},
            .dites = 2,
            .mesures = {{{"TTC", "TOTAL", "VALEUR"}, "SUM(d.montant_ttc)", a_traduire("Montant TTC"), MONTANT},
                        {{"HT"}, "SUM(d.montant_ht)", a_traduire("Montant HT"), MONTANT},
                        {{"TVA"}, "SUM(d.montant_taxe)", a_traduire("Taxes"), MONTANT}},
            .axes = {{{"CATEGORIE", "QUOI"}, "k.libelle", a_traduire("Catégorie")},
                     {{"PAR_MODE"}, "m.libelle", a_traduire("Mode de paiement")},
                     {{"QUI", "EMPLOYE"}, "COALESCE(NULLIF(d.beneficiaire, ''), y.nom_complet)", a_traduire("Bénéficiaire")}},
            .filtres = {{{"BROUILLON"}, "d.statut = 'BROUILLON'", a_traduire("en brouillon"), Filtre::ETAT},
                        {{"ANNULE"}, "d.statut = 'ANNULE'", a_traduire("annulées"), Filtre::ETAT},
                        {{"IMPAYE"}, "d.statut = 'VALIDE'", a_traduire("non réglées")},
                        {{"PAYE"}, "d.statut = 'PAYE'", a_traduire("entièrement réglées")},
                        {{"SANS_JUSTIFICATIF"},
                         "(d.justificatif_chemin IS NULL OR d.justificatif_chemin = '')",
                         a_traduire("sans justificatif")},
                        {{"REMBOURSER"},
                         "d.employe_code <> '' AND d.est_rembourse = 0",
                         a_traduire("avancées par un employé, à rembourser")}}};
}

Liste bulletins() {
    return {.id = "salaires",
            .titre = a_traduire("Bulletins de paie"),
            .droits = {"bulletins_paie"},
            .module = M::PAIE_RH,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    return de_la_periode("bulletins_paie b LEFT JOIN view_employes e ON e.code = b.employe_code",
                                         "b.periode_debut", periode);
                },
            .compte = "b.statut NOT IN ('BROUILLON', 'ANNULE')",
            .jour = "b.periode_debut",
            .ligne = "e.nom_complet",
            .mensuelle = true,
            .nomme = {"SALAIRE", "BRUT", "NET", "CNSS", "IMPOT", "RETENUE", "SALARIAL", "PATRONAL"},
            .admis = {"STOCK", "VERSE", "DECAISSE", "DEPENSE", "RESTE"},
            .nomme_si = {{"EMPLOYE"}, {"IMPAYE", "PAYE", "VERSE"}, {}},
            .noms = {{EMPLOYE, "b.employe_code"}},
            .textes = {"e.nom_complet"},
            .dites = 1,
            .mesures =
                {{{"NET", "TOTAL"}, "SUM(b.salaire_net)", a_traduire("Net à payer"), MONTANT},
                 {{"BRUT"}, "SUM(b.salaire_brut)", a_traduire("Brut"), MONTANT},
                 {{"DEPENSE"}, "SUM(b.salaire_brut + b.cotisations_patronales)", a_traduire("Coût, charges comprises"), MONTANT},
                 {{"CNSS"},
                  "SUM(b.cotisations_salariales + b.cotisations_patronales)",
                  a_traduire("Cotisations, les deux parts"),
                  MONTANT},
                 {{"SALARIAL"}, "SUM(b.cotisations_salariales)", a_traduire("Part salariale"), MONTANT},
                 {{"PATRONAL"}, "SUM(b.cotisations_patronales)", a_traduire("Part patronale"), MONTANT},
                 {{"IMPOT"}, "SUM(b.impot_revenu)", a_traduire("Impôt retenu"), MONTANT},
                 {{"RETENUE"}, "SUM(b.total_retenues)", a_traduire("Retenues"), MONTANT}},
            .axes = {{{"EMPLOYE", "QUI"}, "e.nom_complet", a_traduire("Employé")}},
            .champs = {{{"QUAND"}, "b.date_paiement", a_traduire("Payé le"), DATE}},
            .filtres = {{{"IMPAYE"}, "b.statut = 'VALIDE'", a_traduire("non payés")},
                        {{"PAYE"}, "b.statut = 'PAYE'", a_traduire("payés")},
                        {{"BROUILLON"}, "b.statut = 'BROUILLON'", a_traduire("en brouillon"), Filtre::ETAT}}};
}

/// What adds to a salary or is taken off it, by the name of its line: « prime de rendement », « cnamgs ».
Liste rubriques() {
    return {.id = "rubriques_paie",
            .titre = a_traduire("Lignes des bulletins"),
            .droits = {"bulletins_paie"},
            .module = M::PAIE_RH,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    Table t = de_la_periode(
                        "lignes_bulletin_paie g JOIN bulletins_paie b ON b.numero = g.bulletin_numero LEFT JOIN view_employes e"
                        " ON e.code = b.employe_code",
                        "b.periode_debut", periode);
                    t.sql += " AND b.statut NOT IN ('BROUILLON', 'ANNULE')";
                    return t;
                },
            .jour = "b.periode_debut",
            .ligne = "e.nom_complet",
            .nomme = {"PRIME", "HEURES_SUP", "ABSENCE", "INDEMNITE"},
            .admis = {"SALAIRE", "EMPLOYE", "VERSE", "PAYE", "DECAISSE", "RETENUE"},
            .nomme_par_texte = true,
            .noms = {{EMPLOYE, "b.employe_code"}},
            .textes = {"g.libelle"},
            .dites = 1,
            .mesures = {{{"TOTAL"}, "SUM(g.montant)", a_traduire("Montant"), MONTANT}},
            .axes = {{{"EMPLOYE", "QUI"}, "e.nom_complet", a_traduire("Employé")},
                     {{"RUBRIQUE", "QUOI"}, "g.libelle", a_traduire("Rubrique")}},
            .filtres = {{{"PRIME"}, "g.libelle LIKE 'Prime%'", a_traduire("de primes")},
                        {{"HEURES_SUP"}, "g.libelle LIKE 'Heures sup%'", a_traduire("d'heures supplémentaires")},
                        {{"ABSENCE"}, "g.libelle LIKE 'Absence%'", a_traduire("d'absences")},
                        {{"INDEMNITE"}, "g.libelle LIKE 'Indemnité%'", a_traduire("d'indemnités")},
                        {{"PATRONAL"}, "g.libelle LIKE '%patronale%'", a_traduire("part patronale")},
                        {{"SALARIAL"}, "g.libelle LIKE '%salariale%'", a_traduire("part salariale")}}};
}

Liste employes() {
    return {
        .id = "employes",
        .titre = a_traduire("Employés"),
        .droits = {"employes"},
        .module = M::PAIE_RH,
        .lire =
            [](DatabaseWorker&, const Periode&, bool) {
                return fiches(
                    "employes p LEFT JOIN view_employes e ON e.id = p.id LEFT JOIN postes o ON o.code = p.poste_code WHERE "
                    "p.est_actif = 1");
            },
        .ligne = "e.nom_complet",
        .rang = "p.date_embauche",
        .nomme = {"EMPLOYE", "CDD", "CDI", "EMBAUCHE", "FIN_CONTRAT", "SALAIRE_BASE", "FONCTION"},
        .nomme_par = {EMPLOYE},
        .noms = {{EMPLOYE, "p.code"}},
        .textes = {"e.nom_complet", "o.libelle"},
        .dites = 0,
        .mesures = {{{"SALAIRE_BASE"}, "SUM(p.salaire_base)", a_traduire("Salaire de base"), MONTANT}},
        .axes = {{{"FONCTION"}, "o.libelle", a_traduire("Poste")},
                 {{"PAR_CONTRAT"}, "p.type_contrat", a_traduire("Contrat")},
                 {{"VILLE"}, "p.ville", a_traduire("Ville")}},
        .champs =
            {{{"SALAIRE_BASE"}, "p.salaire_base", a_traduire("Salaire de base"), MONTANT},
             {{"EMBAUCHE", "QUAND"}, "p.date_embauche", a_traduire("Date d'embauche"), DATE, "p.date_embauche <> ''"},
             {{"FIN_CONTRAT"}, "p.date_fin_contrat", a_traduire("Fin du contrat"), DATE, "p.date_fin_contrat <> ''", {}, true},
             {{"CONTRAT"}, "p.type_contrat", a_traduire("Contrat")},
             {{"FONCTION"}, "o.libelle", a_traduire("Poste")},
             {{"RIB"}, "p.rib", a_traduire("RIB")},
             {{"NUMERO_CNSS"}, "p.numero_cnss", a_traduire("N° CNSS")},
             {{"TELEPHONE", "NUMERO"}, "p.telephone1", a_traduire("Téléphone")},
             {{"NAISSANCE"}, "p.date_naissance", a_traduire("Date de naissance"), DATE}},
        .filtres = {{{"CDD"}, "p.type_contrat = 'CDD'", a_traduire("en CDD")},
                    {{"CDI"}, "p.type_contrat = 'CDI'", a_traduire("en CDI")}}};
}

/// Clients or suppliers, as their sheets know them.
Liste tiers(const char* id, const char* titre, Entite::Type type, const char* nom, std::string factures) {
    const std::string jamais = "NOT EXISTS (SELECT 1 FROM entetes_documents e WHERE e.tiers_id = c.id AND e.type_document = '" +
                               factures + "' AND " + reste_a_payer::comptes("e") + ")";
    return {.id = id,
            .titre = titre,
            .droits = {std::string_view(id)},
            .lire = [id](DatabaseWorker&, const Periode& periode,
                         bool) { return de_la_periode(std::string(id) + " c", "c.date_creation", periode); },
            .compte = "c.est_actif = 1",
            .ligne = "c.raison_sociale",
            .nomme = {nom},
            .nomme_par = {type},
            .noms = {{type, "c.code"}},
            .textes = {"c.ville", "c.quartier"},
            .dites = 0,
            .axes = {{{"VILLE"}, "c.ville", a_traduire("Ville")}},
            .champs = {{{"VILLE"}, "c.ville", a_traduire("Ville")},
                       {{"QUARTIER"}, "c.quartier", a_traduire("Quartier")},
                       {{"ADRESSE"}, "c.adresse_ligne1", a_traduire("Adresse")},
                       {{"NIF"}, "c.numero_contribuable", a_traduire("N° contribuable")},
                       {{"RCCM"}, "c.numero_rccm", a_traduire("N° RCCM")},
                       {{"TELEPHONE", "NUMERO"}, "c.telephone1", a_traduire("Téléphone")},
                       {{"EMAIL"}, "c.email", a_traduire("E-mail")},
                       {{"CODE"}, "c.code", a_traduire("Code")},
                       {{"RIB"}, "c.rib", a_traduire("RIB")},
                       {{"BANQUE"}, "c.banque_nom", a_traduire("Banque")},
                       {{"INTERLOCUTEUR", "RESPONSABLE"}, "c.contact_nom", a_traduire("Interlocuteur")},
                       {{"NOUVEAU"}, "c.date_creation", a_traduire("Créé le"), DATE, "c.date_creation <> ''"},
                       {{"DELAI"}, "c.delai_paiement", a_traduire("Délai de paiement (jours)"), ENTIER}},
            .filtres = {{{"JAMAIS_VENDU"}, jamais, a_traduire("sans aucune facture")},
                        {{"INACTIF"}, "c.est_actif = 0", a_traduire("inactifs"), Filtre::ETAT}}};
}
Liste clients() {
    Liste l = tiers("clients", a_traduire("Clients"), CLIENT, "CLIENT", "FACTURE_VENTE");
    l.champs.push_back({{"PLAFOND"}, "c.plafond_credit", a_traduire("Plafond de crédit"), MONTANT});
    l.champs.push_back({{"REMISE"}, "c.taux_remise_global", a_traduire("Remise habituelle (%)"), QUANTITE});
    l.filtres.push_back({{"PARTICULIER"}, "c.est_personne_morale = 0", a_traduire("particuliers")});
    l.filtres.push_back({{"BLOQUE"}, "c.est_bloque = 1", a_traduire("bloqués")});
    l.filtres.push_back({{"EXONERE"}, "c.est_exonere = 1", a_traduire("exonérés de taxes")});
    return l;
}

Liste articles() {
    const std::string &stock = documents_comptes::STOCK, &cout = documents_comptes::COUT;
    return {
        .id = "articles",
        .titre = a_traduire("Articles"),
        .droits = {"articles"},
        .lire =
            [](DatabaseWorker&, const Periode&, bool) {
                return fiches("articles a" + documents_comptes::COUTS + FAMILLES +
                              " LEFT JOIN fournisseurs p ON p.code = a.fournisseur_principal_code LEFT JOIN unites_mesure u ON"
                              " u.code = a.unite_vente_code WHERE 1 = 1");
            },
        .compte = "a.est_actif = 1",
        .ligne = "a.designation",
        .borne = "PRIX",
        .nomme = {"ARTICLE"},
        .admis = {"HT"},
        .nomme_par = {ARTICLE},
        .noms = {{ARTICLE, "a.code"}, {FAMILLE, "a.famille_code"}},
        .dites = 0,
        .mesures = {{{"STOCK", "QUANTITE"}, "SUM(" + stock + ")", a_traduire("En stock"), QUANTITE},
                    {{"VALEUR"}, "SUM(" + stock + " * (" + cout + "))", a_traduire("Valeur du stock"), COUT}},
        .axes = {PAR_FAMILLE},
        .champs = {{{"PRIX", "CHER", "PAS_CHER"}, "a.prix_vente_ht", a_traduire("Prix de vente HT"), MONTANT},
                   {{"PRIX_ACHAT"}, "a.prix_achat_ht", a_traduire("Prix d'achat HT"), COUT},
                   {{"MARGE_PIECE"}, "a.prix_vente_ht - " + cout, a_traduire("Marge par pièce HT"), COUT},
                   {{"MINIMUM"}, "a.stock_mini", a_traduire("Stock minimum"), QUANTITE},
                   {{"MAXIMUM"}, "a.stock_maxi", a_traduire("Stock maximum"), QUANTITE},
                   {{"CODE"}, "a.code", a_traduire("Code")},
                   {{"FOURNISSEUR_HABITUEL"}, "p.raison_sociale", a_traduire("Fournisseur habituel")},
                   {{"EMPLACEMENT"}, "a.emplacement_defaut_code", a_traduire("Emplacement")},
                   {{"UNITE"}, "u.libelle", a_traduire("Unité de vente")},
                   {{"NOUVEAU"}, "a.date_creation", a_traduire("Créé le"), DATE, "a.date_creation <> ''"}},
        .filtres = {
            {{"EPUISE"}, "a.suivi_stock = 1 AND a.type_article <> 'SERVICE' AND " + stock + " <= 0", a_traduire("épuisés")},
            {{"NEGATIF"}, stock + " < 0", a_traduire("au stock négatif")},
            {{"SOUS_MINIMUM"}, "a.stock_mini > 0 AND " + stock + " <= a.stock_mini", a_traduire("au minimum ou en dessous")},
            {{"JAMAIS_VENDU"}, "NOT " + VENDU, a_traduire("jamais vendus")},
            {{"A_PERTE"}, "a.prix_vente_ht < " + cout, a_traduire("vendus moins cher qu'ils ne coûtent")},
            {{"EN_TROP"}, "a.stock_maxi > 0 AND " + stock + " > a.stock_maxi", a_traduire("au-dessus de leur stock maximum")},
            {{"SANS_TAXE"}, "a.non_soumis_taxes = 1", a_traduire("vendus sans taxe")},
            {{"SANS_FOURNISSEUR"}, "COALESCE(a.fournisseur_principal_code, '') = ''", a_traduire("sans fournisseur habituel")},
            {{"SANS_CODE_BARRES"}, "(a.code_barre IS NULL OR a.code_barre = '')", a_traduire("sans code-barres")},
            {{"INACTIF"}, "a.est_actif = 0", a_traduire("retirés de la vente"), Filtre::ETAT},
            {{"PAR_LOTS"}, "a.gere_lots = 1", a_traduire("suivis par lots")}}};
}

/// Articles that nobody bought in a period, or clients who bought nothing.
Liste sans_vente(Liste l, const char* id, const char* titre, std::string condition) {
    l.id = id;
    l.titre = titre;
    l.en_periode = true;
    l.exige = {"JAMAIS_VENDU"};
    l.nomme_si = {{"JAMAIS_VENDU"}, {}, {FAMILLE}};
    std::erase_if(l.filtres, [](const Filtre& f) { return std::ranges::count(f.mots, std::string_view("JAMAIS_VENDU")) > 0; });
    l.lire = [lire = l.lire, condition = std::move(condition)](DatabaseWorker& db, const Periode& periode, bool couts) {
        Table t = lire(db, {}, couts);
        documents_comptes::Condition c{"e.type_document = 'FACTURE_VENTE' AND " + reste_a_payer::comptes("e"), {}};
        c.dans("e.date_document", periode);
        t.sql +=
            " AND NOT EXISTS (SELECT 1 FROM entetes_documents e JOIN lignes_documents l ON l.document_numero = e.numero WHERE " +
            condition + " AND l.deleted = 0 AND " + c.sql + ")";
        t.valeurs.insert(t.valeurs.end(), c.valeurs.begin(), c.valeurs.end());
        return t;
    };
    return l;
}

/// What each depot holds.
Liste stocks() {
    return {.id = "stocks",
            .titre = a_traduire("Stock"),
            .droits = {"articles"},
            .module = M::STOCK,
            .lire =
                [](DatabaseWorker&, const Periode&, bool) {
                    return fiches("view_stock_par_depot s JOIN articles a ON a.code = s.code_article" + FAMILLES +
                                  " WHERE s.stock_reel <> 0");
                },
            .nombre = false,
            .depot = "s.code_depot",
            .nomme = {"STOCK", "VALEUR", "NEGATIF", "RESTE", "RESERVE"},
            .nomme_par = {ARTICLE, DEPOT},
            .nomme_si = {{"QUANTITE"}, {"DEPOT", "FAMILLE"}, {FAMILLE}},
            .noms = {{ARTICLE, "a.code"}, {FAMILLE, "a.famille_code"}, {DEPOT, "s.code_depot"}},
            .dites = 2,
            .mesures = {{{"STOCK", "QUANTITE"}, "SUM(s.stock_reel)", a_traduire("Quantité"), QUANTITE},
                        {{"VALEUR"}, "SUM(s.valeur_stock)", a_traduire("Valeur"), COUT},
                        {{"RESERVE"}, "SUM(s.quantite_reservee)", a_traduire("Réservé par des commandes"), QUANTITE}},
            .axes = {{{"DEPOT", "OU"}, "s.depot_libelle", a_traduire("Dépôt")}, PAR_ARTICLE, PAR_FAMILLE},
            .filtres = {{{"NEGATIF"}, "s.stock_reel < 0", a_traduire("négatif")},
                        {{"JAMAIS_VENDU"}, "NOT " + VENDU, a_traduire("jamais vendu")}}};
}

Liste lots() {
    return {.id = "lots",
            .titre = a_traduire("Lots en stock"),
            .droits = {"lots_articles", "articles"},
            .module = M::STOCK,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    return de_la_periode("view_lots_peremption v JOIN articles a ON a.code = v.article_code" + FAMILLES +
                                             " LEFT JOIN fournisseurs c ON c.code = v.fournisseur_code",
                                         "v.date_peremption", periode);
                },
            .compte = "v.quantite_en_stock > 0",
            .jour = "v.date_peremption",
            .ligne = "v.numero_lot",
            .cle = "v.numero_lot",
            .aussi = "ARTICLE",
            .nomme = {"LOT", "PERIME", "PERIMERA", "NON_PERIME"},
            .admis = {"STOCK", "ARTICLE"},
            .noms = {{ARTICLE, "v.article_code"}, {FAMILLE, "a.famille_code"}, {FOURNISSEUR, "v.fournisseur_code"}},
            .dites = 2,
            .mesures = {{{"QUANTITE", "TOTAL"}, "SUM(v.quantite_en_stock)", a_traduire("Quantité"), QUANTITE},
                        {{"VALEUR"}, "SUM(v.valeur_stock)", a_traduire("Valeur"), COUT}},
            .axes = {PAR_ARTICLE, PAR_FAMILLE, PAR_FOURNISSEUR},
            .filtres = {{{"PERIME"}, "v.jours_restants < 0", a_traduire("périmés")},
                        {{"PERIMERA"}, "v.jours_restants >= 0", a_traduire("pas encore périmés")},
                        {{"NON_PERIME"}, "(v.jours_restants >= 0 OR v.jours_restants IS NULL)", a_traduire("encore bons")},
                        {{"BLOQUE"}, "v.statut <> 'ACTIF'", a_traduire("bloqués")}}};
}

/// The same, where each depot keeps its own.
Liste lots_des_depots() {
    Liste l = lots();
    l.id = "lots_des_depots";
    l.titre = a_traduire("Lots par dépôt");
    l.lire = [](DatabaseWorker&, const Periode& periode, bool) {
        return de_la_periode(
            "view_lots_peremption v JOIN view_stock_lots s ON s.article_code = v.article_code AND s.lot_numero ="
            " v.numero_lot JOIN articles a ON a.code = v.article_code" +
                FAMILLES + " LEFT JOIN fournisseurs c ON c.code = v.fournisseur_code",
            "v.date_peremption", periode);
    };
    l.compte = "s.quantite > 0";
    l.depot = "s.depot_code";
    l.nombre = false;
    l.exige = {"DEPOT", "OU"};
    l.exige_noms = {DEPOT};
    l.noms[DEPOT] = "s.depot_code";
    l.mesures = {{{"QUANTITE", "TOTAL"}, "SUM(s.quantite)", a_traduire("Quantité"), QUANTITE},
                 {{"VALEUR"}, "SUM(s.quantite * v.prix_achat_ht)", a_traduire("Valeur"), COUT}};
    l.axes.push_back({{"DEPOT", "OU"}, "s.depot_libelle", a_traduire("Dépôt")});
    return l;
}

/// What came in and went out.
Liste mouvements() {
    const std::string quantite = stock_model::QUANTITE_DE_BASE;
    return {
        .id = "mouvements",
        .titre = a_traduire("Mouvements de stock"),
        .droits = {"mouvements_stock", "articles"},
        .module = M::STOCK,
        .lire =
            [](DatabaseWorker&, const Periode& periode, bool) {
                return de_la_periode("view_mouvements_stock m LEFT JOIN articles a ON a.code = m.article_code" + FAMILLES,
                                     "m.date_mouvement", periode);
            },
        .jour = "m.date_mouvement",
        .ligne = "m.article_designation",
        .nomme = {"MOUVEMENT", "ENTREE", "SORTIE", "PERTE", "USAGE", "ABIME", "VOL", "TRANSPORT_PERDU", "MANUTENTION"},
        .admis = {"STOCK", "ARTICLE"},
        .noms = {{ARTICLE, "m.article_code"},
                 {FAMILLE, "a.famille_code"},
                 {DEPOT, "CASE WHEN m.sens = 'ENTREE' THEN m.depot_destination_code ELSE m.depot_source_code END"}},
        .textes = {"m.motif"},
        .dites = 1,
        .mesures = {{{"QUANTITE", "TOTAL"}, "SUM(" + quantite + ")", a_traduire("Quantité"), QUANTITE},
                    {{"VALEUR", "DEPENSE"}, "SUM(m.valeur_totale_ht)", a_traduire("Valeur"), COUT}},
        .axes = {PAR_ARTICLE,
                 PAR_FAMILLE,
                 {{"MOTIF", "PAR_MOTIF"}, "m.motif", a_traduire("Motif")},
                 {{"DEPOT", "OU"},
                  "CASE WHEN m.sens = 'ENTREE' THEN m.depot_destination_libelle ELSE m.depot_source_libelle END",
                  a_traduire("Dépôt")},
                 {{"PAR_OPERATEUR", "QUI"},
                  "COALESCE(NULLIF(m.operateur_nom, ''), m.document_numero, m.motif)",
                  a_traduire("Opérateur ou pièce")}},
        .filtres = {{{"ENTREE"}, "m.sens = 'ENTREE'", a_traduire("entrées, hors transferts")},
                    {{"SORTIE"},
                     "m.sens = 'SORTIE' AND m.type_mouvement NOT IN ('TRANSFERT', 'MVT_TRANSFERT')",
                     a_traduire("sorties, hors transferts")},
                    {{"PERTE"}, "m.type_mouvement IN ('PERTE', 'AUTRE_SORTIE')", a_traduire("pertes")},
                    {{"ABIME"}, "m.motif LIKE 'Casse%'", a_traduire("casse")},
                    {{"USAGE"}, "m.motif LIKE 'Usage%'", a_traduire("pour l'usage de la maison")},
                    {{"VOL"}, "m.motif LIKE 'Vol%'", a_traduire("vols")},
                    {{"PERIME"}, "m.motif LIKE 'Périmé%'", a_traduire("périmés")},
                    {{"TRANSPORT_PERDU"}, "m.motif LIKE 'Perte lors du transport%'", a_traduire("perdus pendant le transport")},
                    {{"MANUTENTION"}, "m.motif LIKE 'Erreur de manutention%'", a_traduire("erreurs de manutention")}}};
}

/// What counts have changed.
Liste inventaires() {
    Liste l = mouvements();
    l.id = "inventaires";
    l.titre = a_traduire("Inventaires");
    l.compte = "m.type_mouvement = 'INVENTAIRE'";
    l.nomme = {"INVENTAIRE", "ECART"};
    l.admis = {"STOCK", "ARTICLE", "MOUVEMENT", "ECART", "PERTE"};
    l.nombre = false;
    l.dites = 2;
    l.mesures = {{{"ECART", "QUANTITE"}, "SUM(m.stock_apres - m.stock_avant)", a_traduire("Écart"), QUANTITE},
                 {{"VALEUR", "ARGENT"},
                  "SUM(m.stock_apres * m.prix_moyen_apres - m.stock_avant * m.prix_moyen_avant)",
                  a_traduire("Écart en valeur"),
                  COUT}};
    l.filtres.clear();
    return l;
}

/// Counts that came from phones, and that nobody has accepted yet.
Liste comptages() {
    return {.id = "comptages",
            .titre = a_traduire("Comptages de stock à valider"),
            .droits = {"mouvements_stock"},
            .module = M::STOCK,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    Table t =
                        de_la_periode("inventaires_comptages i LEFT JOIN depots x ON x.code = i.depot_code", "i.debut", periode);
                    t.sql += " AND i.statut = 'RECU'";
                    return t;
                },
            .jour = "i.debut",
            .ligne = "x.libelle",
            .nomme = {"INVENTAIRE"},
            .admis = {"EN_COURS", "BROUILLON", "STOCK"},
            .exige = {"EN_COURS", "BROUILLON"},
            .noms = {{DEPOT, "i.depot_code"}},
            .dites = 0};
}

/// What came in, with the lot that it bears.
Liste lots_recus() {
    Liste l = mouvements();
    l.id = "lots_recus";
    l.titre = a_traduire("Lots entrés en stock");
    l.compte = "m.sens = 'ENTREE' AND m.lot_numero <> ''";
    l.nomme = {"RECEPTION", "LIVRAISON", "RECU", "LIVRE", "ENTREE"};
    l.admis = {"STOCK", "ARTICLE", "NUMERO"};
    l.exige = {"LOT"};
    l.champs = {{{"LOT"}, "m.lot_numero", a_traduire("Lot")}};
    l.filtres = {{{"RESTE"},
                  "EXISTS (SELECT 1 FROM stocks_lots z WHERE z.article_code = m.article_code AND z.lot_numero = m.lot_numero AND"
                  " z.quantite > 0)",
                  a_traduire("encore en stock")}};
    return l;
}

/// From one depot to another: « au dépôt Nord » is where they go, « du dépôt Nord » where they come from.
Liste transferts() {
    Liste l = mouvements();
    l.id = "transferts";
    l.titre = a_traduire("Transferts entre dépôts");
    l.compte = "m.type_mouvement IN ('TRANSFERT', 'MVT_TRANSFERT')";
    l.nomme = {"TRANSFERT"};
    l.admis = {"STOCK", "ARTICLE", "MOUVEMENT", "SORTIE", "ENTREE", "RECU", "LIVRE"};
    l.noms[DEPOT] = "m.depot_destination_code";
    l.vers = DEPOT;
    l.depuis = "m.depot_source_code";
    l.filtres = {{{"EN_COURS", "NON_TRANSFORME"}, "1 = 0", a_traduire("en cours de route")}};  // one is made in one go
    return l;
}

/// What was sold at the till.
Liste tickets() {
    return {
        .id = "tickets",
        .titre = a_traduire("Tickets de caisse"),
        .droits = {"tickets_pos"},
        .module = M::POS,
        .lire =
            [](DatabaseWorker&, const Periode& periode, bool) {
                return de_la_periode(
                    "tickets_pos t JOIN sessions_caisse s ON s.id = t.session_caisse_id JOIN caisses k ON k.id = s.caisse_id",
                    "t.date_ticket", periode);
            },
        .compte = "t.statut = 'VALIDE'",
        .jour = "t.date_ticket",
        .ligne = "t.numero",
        .cle = "t.numero",
        .nomme = {"TICKET", "PAR_HEURE"},
        .admis = {"VENTE", "CAISSE"},
        .nomme_si = {{"VENTE", "CAISSIER"}, {"CAISSE", "CAISSIER"}, {CAISSE}},
        .noms = {{CAISSE, "k.code"}, {CLIENT, "t.client_code"}},
        .dites = 1,
        .mesures = {{{"TTC", "TOTAL"}, "SUM(t.total_ttc)", a_traduire("Montant TTC"), MONTANT},
                    {{"HT"}, "SUM(t.total_ht)", a_traduire("Montant HT"), MONTANT}},
        .axes = {{{"PAR_HEURE"}, "SUBSTR(t.date_ticket, 12, 2)", a_traduire("Heure")},
                 {{"CAISSE"}, "k.libelle", a_traduire("Caisse")},
                 {{"CAISSIER", "QUI"}, "t.caissier_login", a_traduire("Caissier")}},
        .champs = {{{"PAR_MODE"},
                    "(SELECT MIN(m.libelle) FROM paiements_tickets_pos q JOIN modes_paiement m ON m.code = q.mode_paiement_code"
                    " WHERE q.ticket_id = t.id)",
                    a_traduire("Mode de paiement")}},
        .filtres = {{{"ANNULE"}, "t.statut = 'ANNULE'", a_traduire("annulés"), Filtre::ETAT}}};
}

/// Each time that a till was opened: who held it, and what was missing when it was counted.
Liste sessions() {
    return {.id = "sessions",
            .titre = a_traduire("Sessions de caisse"),
            .droits = {"sessions_caisse"},
            .module = M::CAISSE,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    return de_la_periode("sessions_caisse s JOIN caisses k ON k.id = s.caisse_id", "s.date_ouverture", periode);
                },
            .jour = "s.date_ouverture",
            .ligne = "s.numero",
            .nomme = {"ECART_CAISSE", "SESSION", "FOND_CAISSE", "FERME"},
            .admis = {"CAISSE", "OUVERTURE"},
            .nomme_si = {{"QUI", "CAISSIER"}, {"CAISSE"}, {Entite::CAISSE}},
            .noms = {{Entite::CAISSE, "k.code"}},
            .dites = 0,
            .mesures = {{{"ECART_CAISSE"},
                         "SUM(COALESCE(s.solde_reel_fermeture - s.solde_theorique_fermeture, 0))",
                         a_traduire("Écart à la fermeture"),
                         MONTANT},
                        {{"OUVERTURE"}, "SUM(COALESCE(s.ecart_ouverture, 0))", a_traduire("Écart à l'ouverture"), MONTANT},
                        {{"FOND_CAISSE"}, "SUM(s.solde_ouverture)", a_traduire("Fond de caisse à l'ouverture"), MONTANT}},
            .axes = {{{"CAISSE"}, "k.libelle", a_traduire("Caisse")},
                     {{"QUI", "CAISSIER"}, "s.caissier_login", a_traduire("Caissier")}},
            .champs = {{{"FERME"},
                        "CASE WHEN s.statut = 'OUVERTE' THEN '' ELSE COALESCE(s.date_fermeture, s.date_cloture) END",
                        a_traduire("Fermée le"),
                        DATE}},
            .filtres = {{{"ECART_CAISSE"},
                         "s.solde_reel_fermeture IS NOT NULL",
                         a_traduire("dont l'argent a été compté"),
                         Filtre::PARMI,
                         a_traduire("l'argent n'a pas été compté, l'écart n'est donc pas connu.")}}};
}

/// What came into the drawers and left them.
Liste mouvements_caisse() {
    return {.id = "mouvements_caisse",
            .titre = a_traduire("Mouvements de caisse"),
            .droits = {"sessions_caisse"},
            .module = M::CAISSE,
            .lire =
                [](DatabaseWorker&, const Periode& periode, bool) {
                    return de_la_periode(
                        "mouvements_caisse q JOIN sessions_caisse s ON s.id = q.session_caisse_id JOIN caisses k ON k.id ="
                        " s.caisse_id",
                        "q.date_mouvement", periode);
                },
            .jour = "q.date_mouvement",
            .ligne = "q.libelle",
            .nomme = {"MOUVEMENT", "ENTREE", "SORTIE", "A_LA_MAIN"},
            .admis = {"CAISSE", "ARGENT"},
            .exige = {"CAISSE"},
            .exige_noms = {Entite::CAISSE},
            .noms = {{Entite::CAISSE, "k.code"}},
            .textes = {"q.libelle", "q.beneficiaire"},
            .dites = 1,
            .mesures = {{{"TTC", "TOTAL", "VALEUR"}, "SUM(q.montant)", a_traduire("Montant"), MONTANT}},
            .axes = {{{"CAISSE"}, "k.libelle", a_traduire("Caisse")},
                     {{"QUI", "CAISSIER"}, "q.utilisateur_login", a_traduire("Caissier")}},
            .champs = {{{"MOTIF"}, "q.libelle", a_traduire("Motif")}},
            .filtres = {{{"ENTREE"}, "q.type_mouvement = 'ENTREE'", a_traduire("entrées")},
                        {{"SORTIE"}, "q.type_mouvement = 'SORTIE'", a_traduire("sorties")},
                        {{"A_LA_MAIN"}, "q.type_mouvement = 'SORTIE' AND q.a_la_main = 1", a_traduire("sorties à la main")}}};
}

/// Short lists of the settings.
Liste petite(const char* id, const char* titre, const char* nom, Ressource droit) {
    return {.id = id,
            .titre = titre,
            .droits = {droit},
            .lire = [id](DatabaseWorker&, const Periode&, bool) { return fiches(std::string(id) + " x WHERE x.est_actif = 1"); },
            .ligne = "x.libelle",
            .nomme = {nom},
            .dites = 0};
}

/// The books, line by line: « solde du compte 521 ».
Liste ecritures() {
    return {
        .id = "ecritures",
        .titre = a_traduire("Écritures comptables"),
        .droits = {"ecritures_comptables"},
        .module = M::COMPTABILITE,
        .lire =
            [](DatabaseWorker&, const Periode& periode, bool) {
                Table t = de_la_periode("ecritures_comptables x", "x.date_ecriture", periode);
                t.sql += " AND " + salaires::ecritures_lisibles("x");
                return t;
            },
        .jour = "x.date_ecriture",
        .ligne = "x.libelle",
        .cle = "x.compte_numero",
        .de_comptes = true,
        .vide = a_traduire("Il n'y a aucune écriture : Comptabilité ▸ Générer les écritures... les fait à partir de vos pièces."),
        .nomme = {"ECRITURE", "JOURNAL", "DEBIT", "AU_CREDIT"},
        .admis = {"VENTE", "ACHAT", "MOUVEMENT"},
        .textes = {"x.libelle"},
        .dites = 2,
        .mesures = {{{"DEBIT"}, "SUM(x.debit)", a_traduire("Débit"), MONTANT},
                    {{"AU_CREDIT"}, "SUM(x.credit)", a_traduire("Crédit"), MONTANT},
                    {{"SOLDE"}, "SUM(x.debit - x.credit)", a_traduire("Solde (débit moins crédit)"), MONTANT}},
        .axes = {{{"COMPTE"}, "x.compte_numero", a_traduire("Compte")}, {{"JOURNAL"}, "x.journal_code", a_traduire("Journal")}},
        .filtres = {
            {{"DESEQUILIBRE"},
             "ABS((SELECT SUM(y.debit - y.credit) FROM ecritures_comptables y WHERE y.numero_piece = x.numero_piece AND"
             " y.exercice_code = x.exercice_code)) > 0.005",
             a_traduire("de pièces déséquilibrées")},
            {{"NON_LETTRE"}, "x.est_lettree = 0", a_traduire("non lettrées")},
            {{"SANS_JUSTIFICATIF"}, "(x.document_numero IS NULL OR x.document_numero = '')", a_traduire("saisies sans pièce")},
            {{"BROUILLON"}, "x.est_validee = 0", a_traduire("non validées")}}};
}

/// What papers ask of the company itself.
Liste societe() {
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

/// The years of the books.
Liste exercices() {
    return {.id = "exercices",
            .titre = a_traduire("Exercices comptables"),
            .droits = {"exercices_comptables"},
            .module = M::COMPTABILITE,
            .lire = [](DatabaseWorker&, const Periode& periode,
                       bool) { return de_la_periode("exercices_comptables x", "x.date_debut", periode); },
            .jour = "x.date_debut",
            .ligne = "x.libelle",
            .nomme = {"EXERCICE"},
            .dites = 0,
            .champs = {{{"FERME"}, "x.date_cloture", a_traduire("Clôturé le"), DATE}},
            .filtres = {{{"EN_COURS"}, "x.est_courant = 1", a_traduire("en cours")}}};
}

Liste promotions() {
    Liste l = petite("promotions", a_traduire("Promotions en cours"), "PROMOTION", "promotions");
    l.compte = "x.date_debut <= '{jour}' AND x.date_fin >= '{jour}'";
    l.admis = {"ARTICLE", "EN_COURS"};
    l.champs = {{{"PROMOTION"}, "x.date_fin", a_traduire("Jusqu'au"), DATE}};
    return l;
}

Liste depots() {
    Liste l = petite("depots", a_traduire("Dépôts"), "DEPOT", "depots");
    l.lire = [](DatabaseWorker&, const Periode&, bool) {
        return fiches("depots x LEFT JOIN view_employes y ON y.code = x.responsable_code WHERE x.est_actif = 1");
    };
    l.nomme_par = {DEPOT};
    l.noms = {{DEPOT, "x.code"}};
    l.champs = {{{"RESPONSABLE"}, "y.nom_complet", a_traduire("Responsable")},
                {{"TELEPHONE", "NUMERO"}, "x.telephone", a_traduire("Téléphone")},
                {{"VILLE", "ADRESSE"}, "x.ville", a_traduire("Ville")}};
    return l;
}

Liste categories() {
    return {.id = "categories_depenses",
            .titre = a_traduire("Catégories de dépenses"),
            .droits = {"categories_depenses"},
            .lire = [](DatabaseWorker&, const Periode&, bool) { return fiches("categories_depenses x WHERE x.est_actif = 1"); },
            .ligne = "x.libelle",
            .nomme = {"CATEGORIE"},
            .admis = {"DEPENSE"},
            .nomme_par = {CATEGORIE},
            .noms = {{CATEGORIE, "x.code"}},
            .dites = 0,
            .champs = {{{"COMPTE"}, "x.compte_comptable", a_traduire("Compte")}}};
}

/// What a tool knows to tell already.
Liste outil(const char* id, const char* outil, Mots nomme, Mots admis, Mots exige = {}, std::set<Entite::Type> noms = {},
            bool periode = false) {
    Liste l{.id = id,
            .titre = "",
            .outil = outil,
            .jour = periode ? "-" : "",
            .nomme = std::move(nomme),
            .admis = std::move(admis),
            .exige = std::move(exige),
            .exige_noms = noms};
    for (const Entite::Type type : noms) l.noms[type] = "";
    return l;
}

std::vector<Liste> declarer() {
    Liste achat = factures(documents("factures_achat", a_traduire("Factures d'achat"), "FACTURE_ACHAT", {"FACTURE"}));
    achat.exige = {"ACHAT", "FOURNISSEUR"};
    achat.exige_noms = {FOURNISSEUR};
    Liste commande =
        attendus(documents("commandes_fournisseurs", a_traduire("Commandes fournisseurs"), "BON_COMMANDE_FOU", {"COMMANDE"}),
                 a_traduire("à recevoir"));
    commande.admis.insert(commande.admis.end(), {"LIVRAISON", "RECEPTION", "VENIR"});  // « on attend quoi comme livraison »
    commande.exige = achat.exige;
    commande.exige_noms = achat.exige_noms;
    Liste a_recevoir = lignes_commandees("articles_a_recevoir", a_traduire("Articles commandés aux fournisseurs"),
                                         "BON_COMMANDE_FOU", a_traduire("à recevoir"));
    a_recevoir.admis.insert(a_recevoir.admis.end(), {"LIVRAISON", "RECEPTION"});
    a_recevoir.exige = commande.exige;
    a_recevoir.exige_noms = commande.exige_noms;
    Liste devis = attendus(documents("devis", a_traduire("Devis"), "DEVIS_PROFORMA", {"DEVIS"}), a_traduire("en attente"));
    devis.filtres.push_back({{"VALIDITE"}, "e.date_validite >= '{jour}'", a_traduire("encore valables")});
    devis.filtres.push_back(
        {{"ECHU"}, "e.date_validite < '{jour}' AND e.date_validite <> ''", a_traduire("qui ne sont plus valables")});
    devis.champs.push_back({{"PERIME", "PERIMERA", "ECHEANCE", "VALIDITE"},
                            "e.date_validite",
                            a_traduire("Valable jusqu'au"),
                            DATE,
                            "e.date_validite <> ''"});
    Liste retours = documents("retours", a_traduire("Retours clients"), "RETOUR_VENTE", {"RETOUR"});
    retours.admis.insert(retours.admis.end(), {"ARTICLE", "RECU", "LIVRE", "ENTREE", "DEPOT"});
    Liste rendus =
        documents("retours_fournisseurs", a_traduire("Retours fournisseurs"), "RETOUR_ACHAT", {"RETOUR", "RETOUR_FOU"});
    rendus.exige = {"FOURNISSEUR", "RETOUR_FOU"};
    rendus.exige_noms = {FOURNISSEUR};
    rendus.admis.push_back("ARTICLE");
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
        rendus,
        documents("avoirs", a_traduire("Avoirs"), "AVOIR_FINANCIER", {"AVOIR"}),
        paiements("encaissements", a_traduire("Paiements reçus"), reglements_model::SENS_ENTREE,
                  {"ENCAISSE", "PAIEMENT", "RECU", "A_PAYE", "AVANCE"}, {"ENCAISSE", "CLIENT", "RECU", "A_PAYE", "AVANCE"},
                  CLIENT),
        paiements("decaissements", a_traduire("Paiements émis"), reglements_model::SENS_SORTIE,
                  {"DECAISSE", "PAIEMENT", "VERSE", "AVANCE", "AVANCE_SALAIRE", "REMBOURSE"},
                  {"DECAISSE", "FOURNISSEUR", "EMPLOYE", "SALAIRE", "AVANCE_SALAIRE", "REMBOURSE"}, FOURNISSEUR),
        versements(),
        depenses(),
        bulletins(),
        rubriques(),
        employes(),
        clients(),
        tiers("fournisseurs", a_traduire("Fournisseurs"), FOURNISSEUR, "FOURNISSEUR", "FACTURE_ACHAT"),
        articles(),
        sans_vente(articles(), "articles_sans_vente", a_traduire("Articles sans vente"), "l.article_code = a.code"),
        sans_vente(clients(), "clients_sans_achat", a_traduire("Clients sans achat"), "e.tiers_id = c.id"),
        stocks(),
        lots(),
        lots_des_depots(),
        mouvements(),
        comptages(),
        lots_recus(),
        transferts(),
        inventaires(),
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
    for (Liste& l : listes) {
        if (l.jour.empty() || *l.outil) continue;
        l.axes.push_back({{"PAR_MOIS"}, "SUBSTR(" + l.jour + ", 1, 7)", a_traduire("Mois"), MOIS});
        l.axes.push_back({{"PAR_AN"}, "SUBSTR(" + l.jour + ", 1, 4)", a_traduire("Année")});
        l.axes.push_back({{"PAR_JOUR"}, "SUBSTR(" + l.jour + ", 1, 10)", a_traduire("Jour"), DATE});
        if (!l.ligne.empty()) l.champs.push_back({{"QUAND"}, l.jour, a_traduire("Date"), DATE});
    }
    return listes;
}

}  // namespace

std::string dit(DatabaseWorker& db, const Liste& liste, std::string_view texte, Params& valeurs) {
    std::vector<std::string> ou;
    for (const std::string& colonne : liste.textes) {
        std::vector<std::string> et;
        for (const std::string& mot : decouper(texte, " ")) et.push_back(db.mot_expr(colonne, mot, valeurs));
        ou.push_back(joindre(et, " AND "));
    }
    return "(" + joindre(ou, " OR ") + ")";
}

const std::string& colonne(const Liste& liste, const Demande& demande, const Entite& nom) {
    if (liste.depuis.empty() || nom.type != liste.vers) return liste.noms.at(nom.type);
    std::vector<std::string> sens;
    std::ranges::copy_if(demande.mots, std::back_inserter(sens),
                         [](const std::string& mot) { return mot == "VERS" || mot == "DEPUIS"; });
    std::size_t rang = 0;
    for (const Entite& e : demande.noms) {
        if (e == nom) break;
        rang += e.type == nom.type;
    }
    return rang < sens.size() && sens[rang] == "DEPUIS" ? liste.depuis : liste.noms.at(nom.type);
}

const std::vector<Liste>& toutes() {
    static const std::vector<Liste> LISTES = declarer();
    return LISTES;
}

const Liste* trouver(std::string_view id) {
    const auto trouvee = std::ranges::find(toutes(), id, [](const Liste& l) { return std::string_view(l.id); });
    return trouvee == toutes().end() ? nullptr : &*trouvee;
}

}  // namespace assistant::listes

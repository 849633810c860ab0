/*
 * Describes a list of business partners as data: pieces of SQL over one table under the alias c,
 * each beside the words that call for it. tiers makes the part that partners share, clients adds
 * what is particular to customers, and sans_vente turns a finished list into the list of those
 * without a sale in a period. The pieces end up in one query, so they rely on the alias c that the
 * reader gives the table.
 */
#include "services/assistant/listes_communs.h"

namespace assistant::listes {

Liste tiers(const char* id, const char* titre, Entite::Type type, const char* nom, std::string factures) {
    // Tied to the outer row by c.id, so it holds for a partner with no counted document of the
    // type given in factures.
    std::string jamais = "NOT EXISTS (SELECT 1 FROM entetes_documents e WHERE e.tiers_id = c.id AND e.type_document = '" +
                         factures + "' AND " + reste_a_payer::comptes("e") + ")";
    // A customer may also have bought at the till. Those tickets know him by his code, not by his
    // id, and only the ones marked VALIDE count as a purchase.
    if (type == CLIENT)
        jamais += " AND NOT EXISTS (SELECT 1 FROM tickets_pos t WHERE t.client_code = c.code AND t.statut = 'VALIDE')";
    // id serves as the name of the list, as the right it asks for and as the table it reads. lire
    // keeps the bare pointer, so the string must outlive the list, as a literal does.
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
            .filtres = {
                {{"JAMAIS_VENDU"}, jamais, type == CLIENT ? a_traduire("sans aucun achat") : a_traduire("sans aucune facture")},
                {{"INACTIF"}, "c.est_actif = 0", a_traduire("inactifs"), Filtre::ETAT}}};
}

Liste clients() {
    Liste l = tiers("clients", a_traduire("Clients"), CLIENT, "CLIENT", "FACTURE_VENTE");
    // These columns stay out of tiers because its fields must exist in whatever table its id
    // names.
    l.champs.push_back({{"PLAFOND"}, "c.plafond_credit", a_traduire("Plafond de crédit"), MONTANT});
    l.champs.push_back({{"REMISE"}, "c.taux_remise_global", a_traduire("Remise habituelle (%)"), QUANTITE});
    l.filtres.push_back({{"PARTICULIER"}, "c.est_personne_morale = 0", a_traduire("particuliers")});
    l.filtres.push_back({{"BLOQUE"}, "c.est_bloque = 1", a_traduire("bloqués")});
    l.filtres.push_back({{"EXONERE"}, "c.est_exonere = 1", a_traduire("exonérés de taxes")});
    return l;
}

Liste sans_vente(Liste l, const char* id, const char* titre, const char* cle, const char* vendu) {
    l.id = id;
    l.titre = titre;
    l.en_periode = true;
    l.exige = {"JAMAIS_VENDU"};
    l.nomme_si = {{"JAMAIS_VENDU"}, {}, {FAMILLE}};
    // The word is now required by exige and holds for the whole list, so its filter would only add
    // the test over all time to the one over the period.
    std::erase_if(l.filtres, [](const Filtre& f) { return std::ranges::count(f.mots, std::string_view("JAMAIS_VENDU")) > 0; });
    // The capture copies the old reader before the new one takes its place, so the new one calls
    // the old and not itself.
    l.lire = [lire = l.lire, cle, vendu](DatabaseWorker& db, const Periode& periode, bool couts) {
        // The old reader gets an empty period: the dates asked for bound the sales, not the day
        // the row was created.
        Table t = lire(db, {}, couts);
        const std::string colonne = vendu;
        const Table ventes = documents_comptes::lignes_vendues(db, {.periode = periode}, {vendu, "qte"});
        // The text goes on with AND, so the inner query must already have its WHERE. Without IS
        // NOT NULL one sale with no value there would empty the list, since x NOT IN ('A', NULL)
        // is never true in SQL.
        t.sql += std::string(" AND ") + cle + " NOT IN (SELECT v." + colonne + " FROM " + ventes.sql + " WHERE v." + colonne +
                 " IS NOT NULL AND v.qte > 0)";
        // The subquery stands at the end of the text, so its values must follow those of the outer
        // query.
        t.valeurs.insert(t.valeurs.end(), ventes.valeurs.begin(), ventes.valeurs.end());
        return t;
    };
    return l;
}

}  // namespace assistant::listes

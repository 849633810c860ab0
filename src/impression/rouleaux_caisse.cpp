/*
 * Turns a ticket, the report of a session or the journal of a period into a Rouleau, a list of
 * lines to be laid out elsewhere: nothing is measured or drawn here. A `composer` builds a
 * Composition, which opens with the company's name, passes it to static helpers that append their
 * parts, then moves the finished roll out. The order of calls is therefore the order on paper.
 * Amounts go through the one Montants that the Composition builds from the company's row. The
 * `titre` overloads stand apart and need no roll.
 */
#include "impression/rouleaux_caisse.h"

#include "base/dates.h"
#include "base/textes.h"
#include "impression/nombres_imprimes.h"
#include "impression/toile_pdf.h"
#include "services/caisse/sessions_caisse.h"
#include "services/societe/montants.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <set>

using namespace charte_impression;
using nombres_imprimes::quantite;

namespace {

/// A roll while it is written. Labels are French source texts; everything else is written as given.
class Composition {
public:
    // The name goes in here, so that it heads the roll whatever the caller adds next. An empty
    // `raison_sociale` gives way to `nom_court`.
    explicit Composition(const Row& societe) : montants(societe) {
        centre(societe.texte(societe.est_vide("raison_sociale") ? "nom_court" : "raison_sociale"), FN, 11);
    }

    void centre(const std::string& texte, std::string_view police = F, double corps = 8) {
        rouleau.push_back({LigneRouleau::CENTRE, texte, "", police, corps});
    }
    void gauche(const std::string& texte, std::string_view police = F, double corps = 7) {
        rouleau.push_back({LigneRouleau::GAUCHE, texte, "", police, corps});
    }
    void paire(const std::string& texte, const std::string& valeur, std::string_view police = F, double corps = 8) {
        rouleau.push_back({LigneRouleau::PAIRE, texte, valeur, police, corps});
    }
    void trait() { rouleau.push_back({LigneRouleau::TRAIT}); }
    // The height travels in the field that holds the type size of the other lines: for ESPACE it
    // is a length, not a size of type.
    void espace(double hauteur) { rouleau.push_back({LigneRouleau::ESPACE, "", "", F, hauteur}); }
    /// A part of a report.
    void titre(const char* francais) {
        // The rule comes with the heading, so callers don't add one before a part. The text is
        // translated here: pass the French source, not the result of tr_impression.
        trait();
        gauche(tr_impression(francais), FB, 8.5);
    }
    void date_edition() { paire(tr_impression("Édité le"), fmt_date(maintenant(), true)); }

    // Declared ahead of the roll and built from the company's row, so it is ready when the
    // constructor's body runs.
    const Montants montants;
    Rouleau rouleau;
};

// `modele` is a French source text with {v1} and {v2} for the two ends. It goes unused when the
// period is a single day, which prints as that date alone.
std::string jour_ou_periode(const journal_pos::Journal& j, const char* modele) {
    if (j.debut == j.fin) return fmt_date(j.debut);
    return tr_impression(modele, {{"v1", fmt_date(j.debut)}, {"v2", fmt_date(j.fin)}});
}

/// "TVA 18 %", for the code TVA18 too.
std::string taux(std::string code, double taux) {
    // With code "TVA18" and rate 18, `ecrit` is "18": the code ends with it and is cut to "TVA",
    // which gives the key "TVA¦base" and then the rate is put back after the translated label.
    // Plain "TVA" reaches the same key uncut.
    const std::string ecrit = quantite(taux);
    // Strictly longer, so that a code which is nothing but the rate isn't emptied. A code whose
    // ending is not written as `quantite` writes the rate stays whole.
    if (code.size() > ecrit.size() && code.ends_with(ecrit)) code.resize(code.size() - ecrit.size());
    const std::string cle = std::string(rogner(code)) + "¦base";
    return tr_impression(cle) + " " + ecrit + " %";
}

}  // namespace

namespace rouleaux_caisse {

// The ticket -------------------------------------------------------------------------------------------------

static void composer_lignes(Composition& c, const std::vector<LigneTicket>& lignes) {
    // Two lines an article: its name in bold, then the sum. A quantity of 2 at 500 less 10 % reads
    // "  2 x 500  (-10 %)", with the total of the line facing it. That total is the stored one,
    // not a product worked out here.
    for (const auto& ligne : lignes) {
        c.gauche(ligne.designation, FB, 8);
        std::string detail = "  " + quantite(ligne.quantite) + " x " + c.montants(ligne.prix_unitaire_ttc);
        if (ligne.taux_remise != 0) detail += "  (-" + quantite(ligne.taux_remise) + " %)";
        c.paire(detail, c.montants(ligne.total_ligne_ttc));
    }
}

static void composer_totaux(Composition& c, const Ticket& ticket) {
    const Row& t = ticket.entete;
    // `total_ht` is held before the discount, so the discount is taken off for printing: 10000
    // with a discount of 1000 prints "-1000", then a total of 9000. Subtracting it again further
    // down would count it twice.
    const double remise = t.reel("total_remise");
    if (!c.montants.est_nul(remise)) c.paire(tr_impression("Remises"), "-" + c.montants(remise));
    c.paire(tr_impression("Total HT"), c.montants(t.reel("total_ht") - remise));
    // A vector searched by label rather than a map, which would sort the taxes. Lines taxed 180
    // and 90 under the same label come out as one line of 270, and the codes TVA and TVA18 at 18 %
    // share a label, so they are added together too.
    std::vector<std::pair<std::string, double>> taxes;  // in the order in which they come
    for (const auto& ligne : ticket.lignes)
        for (const auto& taxe : ligne.taxes) {
            const std::string libelle = taux(taxe.taxe_code, taxe.taux_applique);
            auto connue = std::ranges::find(taxes, libelle, &std::pair<std::string, double>::first);
            // The insertion may move the elements, so `connue` takes the iterator it returns. The
            // new entry starts at 0, and the addition below then serves new and known labels
            // alike.
            if (connue == taxes.end()) connue = taxes.insert(connue, {libelle, 0});
            connue->second += taxe.montant_taxe;
        }
    for (const auto& [libelle, montant] : taxes) c.paire(libelle, c.montants(montant));
    c.paire(tr_impression("TOTAL TTC"), c.montants.avec_devise(t.reel("total_ttc")), FN, 12);
    c.trait();
    // A payment without a label shows its code, untranslated.
    for (const auto& p : ticket.paiements)
        c.paire(p.libelle.empty() ? p.mode_code : tr_libelle_impression(p.libelle), c.montants(p.montant));
    // What was received is of interest only beside the change: without change, the payments above
    // already say it.
    if (!c.montants.est_nul(t.reel("montant_rendu"))) {
        c.paire(tr_impression("Reçu"), c.montants(t.reel("montant_recu")));
        c.paire(tr_impression("Rendu"), c.montants(t.reel("montant_rendu")), FB, 9);
    }
}

// Head, articles, totals and foot, with a rule between them. Optional facts are tested one by one,
// so that no label is printed without its value.
Rouleau composer(const Ticket& ticket, const Row& societe) {
    const Row& t = ticket.entete;
    Composition c(societe);
    std::vector<std::string> adresse{societe.texte("adresse_ligne1"), societe.texte("ville")};
    // Empty parts go before joining: otherwise a missing street or town would leave a dash with
    // nothing on one side.
    std::erase(adresse, "");
    if (!adresse.empty()) c.centre(joindre(adresse, " — "), F, 7.5);
    if (!societe.est_vide("telephone1")) c.centre(tr_impression("Tél : {v1}", {{"v1", societe["telephone1"]}}), F, 7.5);
    if (!societe.est_vide("numero_contribuable"))
        c.centre(tr_impression("NIF : {v1}", {{"v1", societe["numero_contribuable"]}}), F, 7.5);
    c.trait();
    c.centre(tr_impression("TICKET {v1}", {{"v1", ticket.numero()}}), FB, 9.5);
    c.paire(fmt_date(t.texte("date_ticket"), true), t.texte("caisse_libelle"), F, 7.5);
    c.paire(tr_impression("Caissier : {v1}", {{"v1", t["caissier_login"]}}), t.texte("session_numero"), F, 7.5);
    if (!t.est_vide("client_nom")) c.paire(tr_impression("Client :"), t.texte("client_nom"), F, 7.5);
    // Said ahead of the articles, because the rest of a cancelled ticket prints just as a valid
    // one does, totals included.
    if (t.texte("statut") == tickets_service::ANNULE) c.centre(tr_impression("*** TICKET ANNULÉ ***"), FB, 9.5);
    c.trait();
    composer_lignes(c, ticket.lignes);
    c.trait();
    composer_totaux(c, ticket);
    if (!t.est_vide("facture_numero")) c.paire(tr_impression("Facture"), t.texte("facture_numero"), F, 7.5);
    c.espace(3 * MM);
    // Trimmed before the test, so a foot of blanks counts as none and gets the thanks instead. The
    // company's own text is printed as written, a centred line for each of its lines; only the
    // default is translated.
    const std::string pied(rogner(societe.texte("pied_facture_texte")));
    for (const auto& ligne : decouper(pied.empty() ? tr_impression("Merci de votre visite") : pied, "\n"))
        c.centre(std::string(rogner(ligne)), F, 7.5);
    // A member is not moved by a plain return: without std::move the whole roll would be copied.
    // The Composition is used up after this.
    return std::move(c.rouleau);
}

std::string titre(const Ticket& ticket) {
    return tr_impression("Ticket {v1}", {{"v1", ticket.numero()}});
}

// The X and the Z of a session -------------------------------------------------------------------------------

static void composer_session(Composition& c, const rapport_caisse::Rapport& r) {
    // `est_z()` settles which of the two papers this is, and the other parts ask it again. The
    // number is tested by itself, since it is optional in the report.
    c.trait();
    c.centre(tr_impression(r.est_z() ? "Z DE CAISSE" : "X DE CAISSE"), FN, 13);
    c.centre(tr_impression(r.est_z() ? "Rapport de clôture — définitif" : "Lecture en cours de session — non clôturée"), F, 7.5);
    if (r.numero_z) c.centre("Z N° " + std::to_string(*r.numero_z), FN, 11);
    c.centre(tr_impression("Session {session_numero}", {{"session_numero", r.numero}}), FB, 9);
    c.espace(1.5 * MM);
    c.paire(tr_impression("Caisse"), r.caisse_libelle);
    c.paire(tr_impression("Caissier"), r.caissier_login);
    c.paire(tr_impression("Ouverture"), fmt_date(r.date_ouverture, true));
    // Two different moments: a Z gives the closure and who did it, while an X gives the end of the
    // session if that session is already FERMEE. An X of a session in another state prints
    // neither.
    if (r.est_z()) {
        c.paire(tr_impression("Clôture"), fmt_date(r.date_cloture, true));
        if (!r.cloture_par_login.empty()) c.paire(tr_impression("Clôturée par"), r.cloture_par_login);
    } else if (r.statut == sessions_caisse::FERMEE) {
        c.paire(tr_impression("Session fermée le"), fmt_date(r.date_fermeture, true));
    }
    c.date_edition();
}

static void composer_ventes(Composition& c, const rapport_caisse::Rapport& r) {
    c.titre(a_traduire("VENTES"));
    c.paire(tr_impression("Tickets"), std::to_string(r.nombre));
    // An empty first number means that there is no range to show, so neither end is printed.
    if (!r.premier_ticket.empty()) {
        c.paire(tr_impression("Du"), r.premier_ticket, F, 7.5);
        c.paire(tr_impression("Au"), r.dernier_ticket, F, 7.5);
    }
    // Unlike on the ticket, the discount is not taken off here: `total_ht` is printed as the
    // report holds it, and this line is for information.
    if (!c.montants.est_nul(r.total_remise)) c.paire(tr_impression("Remises accordées"), "-" + c.montants(r.total_remise));
    c.paire(tr_impression("Total HT"), c.montants(r.total_ht));
    // The report brings its taxes already grouped, so they are not summed by label as those of a
    // ticket are. The base goes into the label, because a pair has a single value.
    for (const auto& taxe : r.taxes)
        c.paire(taux(taxe.code, taxe.taux) + "  (base " + c.montants(taxe.base) + ")", c.montants(taxe.montant));
    c.paire(tr_impression("TOTAL TTC"), c.montants.avec_devise(r.total_ttc), FN, 11);
    if (r.annules != 0)
        c.paire(tr_impression("Tickets annulés ({annules})", {{"annules", r.annules}}), c.montants(r.montant_annule));
    // Tickets on hold are mentioned on an X only, and only when there are some.
    if (!r.est_z() && r.en_attente != 0) c.paire(tr_impression("Tickets en attente"), std::to_string(r.en_attente));
    // The running totals are the report's own figures, printed without being added up here. The
    // middle one repeats the total of the sales above, so that the reader can follow the sum.
    if (r.afficher_cumul) {
        c.titre(a_traduire("CUMUL DEPUIS L'ORIGINE"));
        c.paire(tr_impression("Cumul précédent"), c.montants(r.cumul_precedent));
        c.paire(tr_impression(r.est_z() ? "+ Ventes de ce Z" : "+ Ventes en cours"), c.montants(r.total_ttc));
        c.paire(tr_impression("Cumul"), c.montants.avec_devise(r.cumul_ttc), FB, 9);
    }
    if (!r.familles.empty()) c.titre(a_traduire("PAR FAMILLE"));
    // The label is translated first and cut to 24 characters afterwards, so the limit holds for
    // what is really printed and leaves room for quantity and amount.
    for (const auto& f : r.familles)
        c.paire(std::string(premiers_caracteres(tr_libelle_impression(f.libelle), 24)) + "  x " + quantite(f.quantite),
                c.montants(f.total_ttc));
}

static void composer_tiroir(Composition& c, const rapport_caisse::Rapport& r) {
    c.titre(a_traduire("ENCAISSEMENTS"));
    for (const auto& mode : r.par_mode) c.paire(tr_libelle_impression(mode.libelle), c.montants(mode.montant));
    if (r.par_mode.empty()) c.paire(tr_impression("Aucun encaissement"), "");
    c.titre(a_traduire("TIROIR (ESPÈCES)"));
    c.paire(tr_impression("Fond de caisse"), c.montants(r.fond_de_caisse));
    // A surplus gets its plus here; a negative amount brings its own minus.
    if (r.ecart_ouverture != 0)
        c.paire(tr_impression("Écart à l'ouverture"), (r.ecart_ouverture > 0 ? "+" : "") + c.montants(r.ecart_ouverture));
    c.paire(tr_impression("+ Ventes en espèces"), c.montants(r.especes_ventes));
    // The direction is written in the label, so the amounts are printed as the report holds them.
    // Movements of zero are skipped. The indented last one is a part of the one before it, not a
    // further movement: keep them in this order.
    const std::pair<const char*, double> autres[] = {{a_traduire("- Ventes annulées"), r.especes_rendues},
                                                     {a_traduire("+ Autres entrées"), r.autres_entrees},
                                                     {a_traduire("- Autres sorties"), r.autres_sorties},
                                                     {a_traduire("  dont erreurs corrigées"), r.corrige}};
    for (const auto& [libelle, montant] : autres)
        if (!c.montants.est_nul(montant)) c.paire(tr_impression(libelle), c.montants(montant));
    c.paire(tr_impression("Espèces attendues"), c.montants(r.especes_attendues), FB, 9);
    // The count is optional, which keeps a drawer counted at zero apart from one not counted.
    // Counted, it is set against the expected cash; not counted, a Z says so and an X stays
    // silent.
    if (r.especes_comptees) {
        const double ecart = r.ecart.value_or(0);
        c.paire(tr_impression("Espèces comptées"), c.montants(*r.especes_comptees), FB, 9);
        c.paire(tr_impression("Écart"), (ecart > 0 ? "+" : "") + c.montants(ecart), FB, 9);
    } else if (r.est_z()) {
        c.paire(tr_impression("Espèces comptées"), tr_impression("non compté"));
    }
}

// The invoices are numbers only, under a heading that appears when there are some.
Rouleau composer(const rapport_caisse::Rapport& r, const Row& societe) {
    Composition c(societe);
    composer_session(c, r);
    composer_ventes(c, r);
    composer_tiroir(c, r);
    if (!r.factures.empty()) c.titre(a_traduire("FACTURES ÉTABLIES"));
    for (const auto& numero : r.factures) c.gauche(numero, F, 8);
    c.trait();
    if (r.est_z()) {
        // Blank paper to sign on. The space after the labels matters as much as the one before:
        // the page ends with the last line, and the printer cuts there.
        c.espace(8 * MM);
        c.paire(tr_impression("Signature du caissier"), tr_impression("Visa"), F, 7.5);
        c.espace(10 * MM);
    } else {
        c.centre(tr_impression("Document de contrôle — la caisse reste ouverte"), F, 7.5);
    }
    return std::move(c.rouleau);
}

// With number 12 the French reads "Z de caisse n° 12 — session …". The blank belongs to the
// inserted number, so a report without one leaves no double blank.
std::string titre(const rapport_caisse::Rapport& r) {
    return tr_impression("{type} de caisse{numero} — session {session_numero}",
                         {{"type", r.est_z() ? "Z" : "X"},
                          {"numero", r.numero_z ? " n° " + std::to_string(*r.numero_z) : ""},
                          {"session_numero", r.numero}});
}

// The journal of a period ------------------------------------------------------------------------------------

static void composer_operations(Composition& c, const journal_pos::Journal& j) {
    // The day last announced. Each operation is compared with it alone, so the operations must
    // come grouped by day, or a date would be announced twice.
    std::string jour;
    for (const auto& o : j.operations) {
        // The first ten characters are the day. A journal of one day gets no such headings: its
        // date already stands at the top.
        if (const std::string du = o.date.substr(0, 10); j.debut != j.fin && du != jour) {
            c.espace(1 * MM);
            c.centre("— " + fmt_date(du) + " —", FB, 7.5);
            jour = du;
        }
        // "2027-01-02 18:04" has 16 characters and gives "18:04". A shorter text has no full time;
        // the test also keeps substr from throwing when there is nothing at position 11.
        const std::string heure = o.date.size() >= 16 ? o.date.substr(11, 5) : "";
        // An operation may have no amount, which leaves the right side blank instead of printing a
        // zero.
        c.paire(heure + " " + tr_libelle_impression(journal_pos::libelle(o.genre)) + " " + o.reference,
                o.montant ? c.montants(*o.montant) : "", FB, 7.5);
        // The balance is optional and goes with its own mention. Empty parts are dropped before
        // joining, and the second line is left out altogether when nothing remains.
        std::vector<std::string> details{o.caissier, o.detail,
                                         o.solde ? tr_libelle_impression(o.mention) + " : " + c.montants(*o.solde) : ""};
        std::erase(details, "");
        if (!details.empty()) c.gauche("   " + joindre(details, " — "));
    }
    if (j.operations.empty()) c.paire(tr_impression("Aucune opération sur la période"), "");
}

Rouleau composer(const journal_pos::Journal& j, const Row& societe) {
    Composition c(societe);
    c.trait();
    c.centre(tr_impression("JOURNAL DE CAISSE"), FN, 13);
    c.centre(tr_impression("Point de vente"), F, 7.5);
    c.centre(jour_ou_periode(j, a_traduire("Du {v1} au {v2}")), FB, 9);
    c.espace(1.5 * MM);
    // An empty till label stands for a journal of all the tills.
    c.paire(tr_impression("Caisse"), j.caisse_libelle.empty() ? tr_impression("Toutes") : j.caisse_libelle);
    c.date_edition();
    c.titre(a_traduire("OPÉRATIONS"));
    composer_operations(c, j);
    c.titre(a_traduire("TOTAUX"));
    // Sales are given first, cancellations with a minus under them, then the net, which comes from
    // the journal and is not worked out here.
    c.paire(tr_impression("Ventes ({nombre})", {{"nombre", j.nombre}}), c.montants(j.total_ventes));
    if (j.annules != 0)
        c.paire(tr_impression("Annulations ({annules})", {{"annules", j.annules}}), "-" + c.montants(j.total_annule));
    c.paire(tr_impression("NET TTC"), c.montants.avec_devise(j.net), FN, 11);
    if (!j.par_mode.empty()) c.titre(a_traduire("ENCAISSEMENTS (TICKETS VALIDES)"));
    for (const auto& mode : j.par_mode) c.paire(tr_libelle_impression(mode.libelle), c.montants(mode.montant));
    // The split is worth printing from two cashiers on; with one there is nothing to compare.
    if (j.par_caissier.size() > 1) {
        c.titre(a_traduire("PAR CAISSIER (TICKETS VALIDES)"));
        for (const auto& p : j.par_caissier) c.paire(p.login + "  x " + std::to_string(p.nombre), c.montants(p.montant));
    }
    c.trait();
    c.centre(tr_impression("Document de contrôle"), F, 7.5);
    return std::move(c.rouleau);
}

// Same choice of day or period as on the paper, but with a model without "Du", since it stands
// inside a sentence.
std::string titre(const journal_pos::Journal& j) {
    return tr_impression("Journal de caisse du point de vente — {periode}",
                         {{"periode", jour_ou_periode(j, a_traduire("{v1} au {v2}"))}});
}

}  // namespace rouleaux_caisse

/*
 * Prepares credit notes against a document that is to be paid, and tells when refunds exceed what
 * it was worth. `creer` makes sure that something is left to give back, reserves a number, then
 * asks again inside the block that writes the note. `lignes` turns portions of sold lines into
 * returned ones, with depots and lots taken from delivery notes, from till tickets or from the
 * document itself, and lowers the prices when earlier credits leave less than the goods are worth.
 * `excedent` stands apart: it only words a warning about a given credit note.
 */
#include "services/documents/avoirs.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/devise.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "services/caisse/tickets_service.h"
#include "services/documents/articles_composes_service.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/refus_document.h"
#include "services/documents/regles_documents.h"
#include "services/documents/restes.h"
#include "services/droits/acte.h"
#include "services/societe/montants.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace avoirs {

static constexpr const char* TYPE = "AVOIR_FINANCIER";
static constexpr double INFIME = 1e-5;  // of a crate that was given back bottle by bottle

namespace {

struct Reste {
    double montant = 0;
    std::vector<std::string> avoirs = {};
};
// The total less the pieces that give money back on it, drafts included, since only cancelled or
// deleted ones are left out. An invoice of 120 with credits of 30 and 50 leaves 40. The result may
// be negative; the numbers are kept for the refusal message.
Reste reste_a_rendre(DatabaseWorker& db, const Row& facture) {
    Reste reste{facture.reel("total_ttc")};
    for (const Row& avoir :
         db.fetch_all("SELECT numero, total_ttc FROM entetes_documents WHERE document_origine_numero = ?"
                      " AND type_document IN (" +
                          reste_a_payer::types_qui_rendent() + ") AND statut <> 'ANNULE' AND deleted = 0 ORDER BY id",
                      {facture["numero"]})) {
        reste.montant -= avoir.reel("total_ttc");
        reste.avoirs.push_back(avoir.texte("numero"));
    }
    return reste;
}

/// So much of a line of this document, with its components.
LigneDocument partie(const std::vector<LigneDocument>& toutes, LigneDocument ligne, double quantite) {
    // Taken before `reduire` changes the quantity, and the line must not be at 0. Giving back 1 of
    // 4 kits makes 0.25, so a component line of 8 becomes 2.
    const double part = quantite / ligne.quantite;
    ligne.composants.emplace();
    for (LigneDocument composant : toutes) {
        // Components are found by the id of their parent, so the line must still carry its
        // original id here; `lignes` clears it only afterwards.
        if (composant.ligne_parent_id != ligne.id) continue;
        composant.id = composant.ligne_parent_id = 0;
        composant.quantite *= part;
        ligne.composants->push_back(std::move(composant));
    }
    // `reduire` is given base units, while `quantite` is in the unit of the line.
    ligne.reduire(quantite * ligne.coefficient_stock);
    return ligne;
}

/// What had left with notes comes back from there: one line a lot.
std::vector<LigneDocument> par_les_bons(DatabaseWorker& db, const LigneDocument& vendue, double quantite) {
    // Returns already made against lines of the same origin. They are summed by lot, to be taken
    // off the deliveries below before anything more is given back.
    std::map<std::string, double> revenues;  // by lot, in base units
    for (const Row& r : db.fetch_all(
             "SELECT r.lot_numero, r.quantite_commandee, r.coefficient_stock FROM lignes_documents f JOIN"
             " lignes_documents r ON r.ligne_origine_id = f.id JOIN entetes_documents e ON e.numero ="
             " r.document_numero WHERE f.ligne_origine_id = ? AND f.quantite_livree = 0 AND e.type_document IN ('RETOUR_VENTE',"
             " 'RETOUR_ACHAT') AND e.statut <> 'ANNULE' AND e.deleted = 0",
             {vendue.origine_id}))
        revenues[r.texte("lot_numero")] += r.reel("quantite_commandee") * coefficient_stocke(r);
    std::vector<LigneDocument> lignes;
    double reste = quantite * vendue.coefficient_stock;
    // A note qualifies when its line shares the origin of the sold line, or is that origin itself.
    // `DISTINCT` prevents a note with several such lines from being read twice, and the oldest
    // notes are used first.
    for (const Row& bon : db.fetch_all("SELECT DISTINCT e.* FROM lignes_documents l JOIN entetes_documents e ON e.numero ="
                                       " l.document_numero WHERE (l.ligne_origine_id = ? OR l.id = ?) AND e.type_document IN"
                                       " ('BON_LIVRAISON_CLI', 'BON_RECEPTION') AND e.statut <> 'ANNULE' AND e.deleted = 0"
                                       " ORDER BY e.id",
                                       {vendue.origine_id, vendue.origine_id})) {
        DocumentEnCours livraison(db, bon);
        for (const LigneDocument& livree : livraison.lignes()) {
            if (livree.origine_id != vendue.origine_id && livree.id != vendue.origine_id) continue;
            // A reference, so that what one delivery absorbs of the returns is no longer there for
            // the next one of the same lot.
            double& revenue = revenues[livree.lot_numero];
            // With deliveries of 10 and 5 in one lot, 12 already returned and 3 to give back, the
            // first has `deja` 10 and yields 0; the second has `deja` 2 and yields 3.
            const double deja = std::min(revenue, livree.quantite_base()), pris = std::min(reste, livree.quantite_base() - deja);
            // Must come before the test below: a delivery that was fully returned yields nothing,
            // but still uses up its share of the returns.
            revenue -= deja;
            if (pris <= INFIME) continue;
            reste -= pris;
            // The price and the rest come from the sold line; only the depot, the lot, its expiry
            // and the components are those of the delivery.
            LigneDocument ligne = vendue;
            // `pris` is in base units and `partie` expects the unit of the delivered line, whose
            // coefficient may differ from that of the sold one.
            const LigneDocument part = partie(livraison.lignes(), livree, pris / livree.coefficient_stock);
            ligne.depot_code = part.depot_code;
            ligne.lot_numero = part.lot_numero;
            ligne.date_expiration = part.date_expiration;
            ligne.composants = part.composants;
            ligne.reduire(pris);
            lignes.push_back(std::move(ligne));
        }
    }
    // What no delivery accounts for still gets a line, so that the credit covers the whole
    // quantity asked for. It keeps the depot and lot of the sold line and has no components.
    if (reste > INFIME) {
        lignes.emplace_back(vendue).reduire(reste);
        lignes.back().composants.emplace();
    }
    return lignes;
}

/// What the tickets of an invoice took out of the stock, and did not come back yet.
class AuComptoir {
public:
    AuComptoir(DatabaseWorker& db, const Row& facture, const std::vector<LigneDocument>& vendues) : db_(db) {
        // An invoice that moved the stock itself owes nothing to its tickets: the list stays empty
        // and `lignes` takes the way of `partie`.
        if (facture.vrai("impact_stock")) return;
        for (const Row& ticket :
             db.fetch_all("SELECT numero FROM tickets_pos WHERE facture_numero = ? ORDER BY id", {facture["numero"]}))
            for (const Row& s : tickets_service::sorties(db, ticket.texte("numero"))) {
                const Sortie sortie{s.texte("article_code"), s.texte("depot_source_code"), s.texte("lot_numero"),
                                    s.texte("date_expiration")};
                // Exits of several tickets are merged by article, depot and lot. The expiry is not
                // compared: that of the first one stays.
                const auto connue = std::ranges::find_if(sorties_, [&](const Sortie& x) { return x.meme_lot(sortie); });
                (connue == sorties_.end() ? sorties_.emplace_back(sortie) : *connue).quantite += s.reel("quantite");
            }
        if (sorties_.empty()) return;
        // Must run before the returns are subtracted, as it divides everything that left by the
        // number of kits sold.
        composer(vendues);
        // Goods already returned are taken from the same lot they came back with. Only the lowered
        // quantities matter here; the answer of `prendre` is dropped.
        for (const Row& r : db.fetch_all("SELECT l.article_code, l.lot_numero, l.quantite_commandee, l.coefficient_stock FROM"
                                         " entetes_documents e JOIN lignes_documents l ON l.document_numero = e.numero"
                                         " WHERE e.document_origine_numero = ? AND e.type_document = 'RETOUR_VENTE'"
                                         " AND e.statut <> 'ANNULE' AND e.deleted = 0 AND l.depot_code IS NOT NULL",
                                         {facture["numero"]}))
            prendre(r.texte("article_code"), r.reel("quantite_commandee") * coefficient_stocke(r), r.texte("lot_numero"));
    }
    // Tells whether anything left by the tickets at all. It stays false when everything has come
    // back since, because used up exits remain in the list at 0.
    bool est_vide() const { return sorties_.empty(); }

    /// So much of a line that was sold there, one line a lot, and what a kit had taken.
    std::vector<LigneDocument> rendre(const LigneDocument& vendue, double quantite) {
        LigneDocument ligne = vendue;
        ligne.reduire(quantite * vendue.coefficient_stock);
        ligne.composants.emplace();
        // Needs are asked for in base units. An ordinary article has none, which decides the
        // answer at the end.
        for (const auto& besoin : besoins(vendue.article_code, quantite * vendue.coefficient_stock)) {
            LigneDocument composant;
            composant.article_code = composant.reference = besoin.code;
            composant.designation = articles_composes_service::PREFIXE_COMPOSANT + besoin.designation;
            composant.quantite = besoin.quantite;
            if (!besoin.unite_code.empty()) composant.precisions.mettre("unite_code", besoin.unite_code);
            std::ranges::move(par_lots(composant), std::back_inserter(*ligne.composants));
        }
        // A kit stays a single line with its lots spread over its components, while an article
        // sold by itself is split into one line a lot.
        return ligne.composants->empty() ? par_lots(ligne) : std::vector{ligne};
    }

private:
    struct Sortie {
        std::string article, depot, lot, expiration;
        double quantite = 0;  // in base units

        bool meme_lot(const Sortie& s) const { return article == s.article && depot == s.depot && lot == s.lot; }
    };
    /// A kit may be made of other things since: what left without a line of its own tells what it took, as long as there was but
    /// one kind of kit.
    void composer(const std::vector<LigneDocument>& vendues) {
        std::map<std::string, double> seuls;  // sold by themselves
        double kits = 0;
        for (const LigneDocument& l : vendues) {
            if (!articles_model::est_compose(db_, l.article_code)) {
                seuls[l.article_code] += l.quantite_base();
            } else if (kit_.empty() || kit_ == l.article_code) {
                kit_ = l.article_code;
                kits += l.quantite_base();
            } else {
                // With two kinds of kit there is no telling which one took what, so the deduction
                // is given up altogether.
                return kit_.clear();
            }
        }
        if (kit_.empty()) return;
        for (const Sortie& s : sorties_) {
            // What was sold by itself is set aside first, and the rest is shared among the kits.
            // If 15 bottles left, 3 of them sold alone, with 2 kits, each kit took (15 − 3) / 2 =
            // 6. The share is used up as it goes, since an article may have left from several
            // lots.
            const double seul = std::min(seuls[s.article], s.quantite);
            seuls[s.article] -= seul;
            if (s.quantite - seul > INFIME) contenu_[s.article] += (s.quantite - seul) / kits;
        }
    }
    std::vector<articles_composes_service::BesoinComposant> besoins(const std::string& article, double quantite) {
        // Only the kit that was deduced from the tickets uses `contenu_`; its needs carry no unit,
        // which is why `rendre` tests for one.
        if (article != kit_) return articles_composes_service::lignes_composants(db_, article, quantite);
        std::vector<articles_composes_service::BesoinComposant> besoins;
        for (const auto& [code, un] : contenu_)
            besoins.push_back({.code = code,
                               .designation = db_.fetch_scalar("SELECT designation FROM articles WHERE code = ?", {code}).texte(),
                               .quantite = arrondi(un * quantite, 6)});
        return besoins;
    }
    // Takes at most this quantity, lot after lot, and lowers the exits for good. From lots of 5
    // and 10, asking for 8 gives 5 and 3. The sum may fall short of what was asked for.
    std::vector<Sortie> prendre(const std::string& article, double quantite, const std::optional<std::string>& lot = {}) {
        std::vector<Sortie> prises;
        for (Sortie& s : sorties_) {
            const double pris = std::min(quantite, s.quantite);
            if (s.article != article || (lot && s.lot != *lot) || pris <= INFIME) continue;
            s.quantite -= pris;
            quantite -= pris;
            // The copy is made after the exit was lowered, so its quantity is replaced by what was
            // really taken.
            prises.emplace_back(s).quantite = pris;
        }
        return prises;
    }
    std::vector<LigneDocument> par_lots(const LigneDocument& ligne) {
        std::vector<LigneDocument> lignes;
        double reste = ligne.quantite_base();
        const auto sorties = prendre(ligne.article_code, reste);
        for (const Sortie& s : sorties) {
            LigneDocument& part = lignes.emplace_back(ligne);
            part.depot_code = s.depot;
            part.lot_numero = s.lot;
            part.date_expiration = s.expiration;
            // The last part receives everything that remains, even beyond its lot: 8 asked for
            // with only 5 left gives one line of 8. The quantity is thus never cut down silently.
            part.reduire(&s == &sorties.back() ? reste : s.quantite);  // who gives back too much is told so
            reste -= s.quantite;
        }
        // With no exit left for the article, the line goes back whole, with the depot and lot it
        // already had.
        return lignes.empty() ? std::vector{ligne} : lignes;
    }

    DatabaseWorker& db_;
    std::vector<Sortie> sorties_;
    std::string kit_;                        // the only one that was sold
    std::map<std::string, double> contenu_;  // what one of it took, in base units
};

}  // namespace

std::vector<LigneDocument> lignes(DatabaseWorker& db, const Row& facture, const std::vector<Portion>& portions) {
    DocumentEnCours vendu(db, facture);
    const std::vector<LigneDocument>& vendues = vendu.lignes();
    std::vector<LigneDocument> rendues;
    // Shared by all portions: each one lowers the exits, so two lines of the same article don't
    // give back the same goods twice.
    AuComptoir comptoir(db, facture, vendues);
    for (const Portion& p : portions) {
        const auto vendue = std::ranges::find(vendues, p.ligne_id, &LigneDocument::id);
        if (vendue == vendues.end()) continue;  // another station has just taken it away
        // The order matters: a line that left with notes is looked up there even if the invoice
        // also has tickets. The document's own lines serve only when neither applies.
        for (LigneDocument& ligne : vendue->deja_livree    ? par_les_bons(db, *vendue, p.quantite)
                                    : !comptoir.est_vide() ? comptoir.rendre(*vendue, p.quantite)
                                                           : std::vector{partie(vendues, *vendue, p.quantite)}) {
            // The new line points to the sold one by its origin, while its own ids are cleared, as
            // they belong to the source.
            ligne.origine_id = p.ligne_id;
            ligne.origine_numero = vendu.numero();
            ligne.deja_livree = false;
            ligne.id = ligne.numero_ligne = 0;
            rendues.push_back(std::move(ligne));
        }
    }
    // A discount was given back without its goods: the others are worth so much less.
    const Reste reste = reste_a_rendre(db, facture);
    // Applies only when earlier credits exist. If the lines are worth 100 and 80 is left, every
    // price is multiplied by 0.8; a negative remainder counts as 0. The taxes are worked out again
    // from the new price.
    if (const double total = totaux(rendues).total_ttc; !reste.avoirs.empty() && Devise(db).depasse(total, reste.montant))
        for (LigneDocument& ligne : rendues) {
            ligne.pu_ht *= std::max(0.0, reste.montant) / total;
            ligne.ecart = 0;
            ligne.retaxer();
        }
    return rendues;
}

/// What the credit note is to give back, or a refusal.
static std::vector<LigneDocument> exiger_reste(DatabaseWorker& db, const Row& source) {
    const std::string type = source.texte("type_document");
    if (source.texte("statut") == "ANNULE")
        throw RefusDocument(RefusDocument::REFUS_METIER,
                            tr("La pièce {numero} est annulée : elle n'a rien à rendre.", {{"numero", source["numero"]}}));
    if (reste_a_payer::rend_l_argent(type))
        throw RefusDocument(RefusDocument::REFUS_METIER, tr("{numero} rend déjà son montant : un avoir le rendrait deux fois.",
                                                            {{"numero", source["numero"]}}));
    if (!types_documents::se_paie(db, type))
        throw RefusDocument(RefusDocument::REFUS_METIER,
                            tr("Rien n'est dû sur {numero} : un avoir se fait sur une facture.", {{"numero", source["numero"]}}));
    const Reste reste = reste_a_rendre(db, source);
    std::vector<LigneDocument> lignes;
    // When no money is left the portions aren't even read: the empty list leads to the same
    // refusal as a document without quantities to credit.
    if (reste.montant > 0 && !Devise(db).rien(reste.montant)) {
        std::vector<Portion> portions;
        for (const restes::Ligne& l : restes::lire(db, source["numero"]))
            if (l.a_crediter() > 0) portions.push_back({l.ligne.entier("id"), l.a_crediter()});
        lignes = avoirs::lignes(db, source, portions);
    }
    if (lignes.empty())
        throw RefusDocument(RefusDocument::REFUS_METIER,
                            reste.avoirs.empty() ? tr("La pièce {numero} n'a rien à rendre.", {{"numero", source["numero"]}})
                                                 : tr("Il ne reste rien à rendre sur {numero} : voyez {avoirs}.",
                                                      {{"numero", source["numero"]}, {"avoirs", joindre(reste.avoirs, ", ")}}));
    return lignes;
}

std::string excedent(DatabaseWorker& db, const Row& avoir) {
    if (avoir.est_vide("document_origine_numero") || !reste_a_payer::rend_l_argent(avoir.texte("type_document"))) return {};
    const auto facture = db.table("entetes_documents").where("numero", "=", avoir["document_origine_numero"]).first();
    if (!facture || !types_documents::se_paie(db, facture->texte("type_document"))) return {};
    // This piece is counted from the row passed in and left out of the sum by its number, so it
    // isn't counted twice once it is saved. With 90 given back by others and 40 here, 130 is
    // compared with the total of the invoice.
    const double rendu = avoir.reel("total_ttc") +
                         db.fetch_scalar(
                               "SELECT SUM(total_ttc) FROM entetes_documents WHERE document_origine_numero = ?"
                               " AND type_document IN (" +
                                   reste_a_payer::types_qui_rendent() + ") AND numero <> ? AND " + reste_a_payer::comptes(),
                               {(*facture)["numero"], avoir.texte("numero")})
                             .reel();
    if (!Devise(db).depasse(rendu, facture->reel("total_ttc"))) return {};
    const Montants montant(db);
    return tr("Avec cette pièce, {rendu} seraient rendus sur {facture}, qui valait {total}.",
              {{"rendu", montant(rendu)}, {"facture", (*facture)["numero"]}, {"total", montant(facture->reel("total_ttc"))}});
}

std::string creer(DatabaseWorker& db, const std::string& numero) {
    const Acte acte = regles_documents::exiger_droit("CREATE", tr("Vous n'avez pas le droit de créer cette pièce."));
    regles_documents::exiger_visible(db, TYPE);
    exiger_reste(db, regles_documents::lire_piece(db, numero));  // before a number is spent
    DocumentEnCours avoir(db, DocumentEnCours::Type(TYPE));
    avoir.convenir_des_prix();
    avoir.reserver();
    avoir.bloc([&] {
        const Row source = regles_documents::tenir(db, numero);
        // Asked again on the row just read: another station may have credited the document since
        // the first check, and a refusal here stops the block before any line is placed.
        auto lignes = exiger_reste(db, source);
        Row entete = {{"statut", "BROUILLON"}, {"document_origine_numero", numero}};
        for (const char* colonne : {"tiers_id", "tiers_nom", "depot_code", "commercial_code", "categorie_comptable_code",
                                    "taux_remise_global", "objet"})
            entete.mettre(colonne, source[colonne]);
        // The project is carried over only while it is open; otherwise the credit note is created
        // without one.
        if (db.table("projets").where("code", "=", source["projet_code"]).where("cloture", "=", 0).exists())
            entete.mettre("projet_code", source["projet_code"]);
        // The header goes in first, then the lines, and `enregistrer` closes the block once the
        // note is complete.
        avoir.mettre(entete);
        for (LigneDocument& ligne : lignes) avoir.poser(std::move(ligne));
        avoir.enregistrer();
    });
    action("Avoir %s créé pour %s", {avoir.numero(), numero});
    return avoir.numero();
}

}  // namespace avoirs

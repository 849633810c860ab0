#include "services/documents/avoirs.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/refus_document.h"
#include "services/documents/regles_documents.h"
#include "services/droits/acte.h"
#include "services/societe/montants.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace avoirs {

static constexpr const char* TYPE = "AVOIR_FINANCIER";

std::vector<Portion> restantes(DatabaseWorker& db, std::string_view numero, const std::string& types, std::optional<bool> bouge) {
    constexpr double INFIME = 1e-5;  // of a crate that was given back bottle by bottle
    static const std::string ORDINAIRE = " AND l.ligne_parent_id IS NULL AND l.niveau_section = 0 AND l.fin_section = 0";
    std::vector<Portion> portions;
    for (Row& l : db.fetch_all(
             "SELECT l.* FROM lignes_documents l WHERE l.document_numero = ?" + ORDINAIRE + " ORDER BY l.numero_ligne, l.id",
             {numero})) {
        const double quantite = l.reel("quantite_commandee");
        portions.push_back({std::move(l), quantite});
    }
    // A lot may be chosen on a return, and not on a credit note; a free text is known by what it says.
    const auto meme = [](const Row& a, const Row& b) {
        return a.texte("article_code") == b.texte("article_code") &&
               (a.est_vide("lot_numero") || b.est_vide("lot_numero") || a["lot_numero"] == b["lot_numero"]) &&
               (!a.est_vide("article_code") || a["designation"] == b["designation"]);
    };
    for (const Row& rendue :
         db.fetch_all("SELECT l.* FROM lignes_documents l JOIN entetes_documents e ON e.numero = l.document_numero"
                      " WHERE e.document_origine_numero = ? AND e.type_document IN (" +
                          types + ") AND e.statut <> 'ANNULE' AND e.deleted = 0" + ORDINAIRE +
                          (!bouge ? "" : *bouge ? " AND e.impact_stock = 1" : " AND e.impact_stock = 0"),
                      {numero})) {
        // In base units: what was ordered by the crate may be counted in bottles. Lines of the same packaging come first.
        const double contenu = coefficient_stocke(rendue);
        double reste = rendue.reel("quantite_commandee") * contenu;
        for (const bool meme_colis : {true, false})
            for (auto& [ligne, quantite] : portions) {
                const double sien = coefficient_stocke(ligne);
                if (!meme(ligne, rendue) || (sien == contenu) != meme_colis) continue;
                const double pris = std::min(reste, quantite * sien);
                quantite = arrondi(quantite - pris / sien, 6);
                reste -= pris;
            }
    }
    std::erase_if(portions, [](const Portion& p) { return p.quantite <= INFIME; });
    return portions;
}

std::vector<LigneDocument> lignes(DatabaseWorker& db, const Row& document, const std::vector<Portion>& portions) {
    DocumentEnCours vendu(db, document);
    const std::vector<LigneDocument>& vendues = vendu.lignes();
    std::vector<LigneDocument> rendues;
    for (const Portion& p : portions) {
        const auto vendue = std::ranges::find(vendues, p.ligne.entier("id"), &LigneDocument::id);
        if (vendue == vendues.end()) continue;  // another station has just taken it away
        LigneDocument ligne = *vendue;
        const double part = p.quantite / ligne.quantite;
        ligne.composants.emplace();
        for (LigneDocument composant : vendues) {
            if (composant.ligne_parent_id != ligne.id) continue;
            composant.id = composant.ligne_parent_id = 0;
            composant.quantite *= part;
            ligne.composants->push_back(std::move(composant));
        }
        if (part != 1) {
            ligne.quantite = p.quantite;
            ligne.ecart = 0;
            ligne.retaxer();
        }
        ligne.origine_id = std::exchange(ligne.id, 0);
        ligne.deja_livree = false;
        rendues.push_back(std::move(ligne));
    }
    return rendues;
}

namespace {

struct Reste {
    double montant = 0;
    std::vector<std::string> avoirs = {};
};
Reste reste_a_rendre(DatabaseWorker& db, const Row& source) {
    Reste reste{source.reel("total_ttc")};
    for (const Row& avoir :
         db.fetch_all("SELECT numero, total_ttc FROM entetes_documents WHERE document_origine_numero = ?"
                      " AND type_document IN (" +
                          reste_a_payer::types_qui_rendent() + ") AND statut <> 'ANNULE' AND deleted = 0 ORDER BY id",
                      {source["numero"]})) {
        reste.montant -= avoir.reel("total_ttc");
        reste.avoirs.push_back(avoir.texte("numero"));
    }
    return reste;
}

/// What the credit note is to give back, or a refusal.
std::vector<LigneDocument> exiger_reste(DatabaseWorker& db, const Row& source) {
    if (source.texte("statut") == "ANNULE")
        throw RefusDocument(RefusDocument::REFUS_METIER,
                            tr("La pièce {numero} est annulée : elle n'a rien à rendre.", {{"numero", source["numero"]}}));
    if (reste_a_payer::rend_l_argent(source.texte("type_document")))
        throw RefusDocument(RefusDocument::REFUS_METIER, tr("{numero} rend déjà son montant : un avoir le rendrait deux fois.",
                                                            {{"numero", source["numero"]}}));
    const Reste reste = reste_a_rendre(db, source);
    std::vector<LigneDocument> lignes;
    if (reste.montant > 0 && !Devise(db).rien(reste.montant))
        lignes = avoirs::lignes(db, source, restantes(db, source["numero"].vue(), reste_a_payer::types_qui_rendent()));
    // A discount was given back without its goods: the others are worth so much less.
    if (const double total = totaux(lignes).total_ttc; Devise(db).depasse(total, reste.montant))
        for (LigneDocument& ligne : lignes) {
            ligne.pu_ht *= reste.montant / total;
            ligne.ecart = 0;
            ligne.retaxer();
        }
    if (lignes.empty())
        throw RefusDocument(RefusDocument::REFUS_METIER,
                            reste.avoirs.empty() ? tr("La pièce {numero} n'a rien à rendre.", {{"numero", source["numero"]}})
                                                 : tr("Il ne reste rien à rendre sur {numero} : voyez {avoirs}.",
                                                      {{"numero", source["numero"]}, {"avoirs", joindre(reste.avoirs, ", ")}}));
    return lignes;
}

}  // namespace

std::string excedent(DatabaseWorker& db, const Row& avoir) {
    if (avoir.est_vide("document_origine_numero") || !reste_a_payer::rend_l_argent(avoir.texte("type_document"))) return {};
    const auto facture = db.table("entetes_documents").where("numero", "=", avoir["document_origine_numero"]).first();
    if (!facture || !types_documents::se_paie(db, facture->texte("type_document"))) return {};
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
    DocumentEnCours avoir(db, TYPE);
    avoir.convenir_des_prix();
    avoir.reserver();
    avoir.bloc([&] {
        const Row source = regles_documents::tenir(db, numero);
        auto lignes = exiger_reste(db, source);
        Row entete = {{"statut", "BROUILLON"}, {"document_origine_numero", numero}};
        for (const char* colonne : {"tiers_id", "tiers_nom", "depot_code", "commercial_code", "categorie_comptable_code",
                                    "taux_remise_global", "objet"})
            entete.mettre(colonne, source[colonne]);
        if (db.table("projets").where("code", "=", source["projet_code"]).where("cloture", "=", 0).exists())
            entete.mettre("projet_code", source["projet_code"]);
        avoir.mettre(entete);
        for (LigneDocument& ligne : lignes) avoir.poser(std::move(ligne));
        avoir.enregistrer();
    });
    action("Avoir %s créé pour %s", {avoir.numero(), numero});
    return avoir.numero();
}

}  // namespace avoirs

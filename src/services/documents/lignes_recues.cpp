/*
 * Turns one received line into a `LigneDocument`, taking what was not sent from the stored line,
 * the article or the price rules. The steps share `ligne_`, `article_` and two flags that tell
 * whether article and unit are those of the stored line, and each reads what earlier ones settled,
 * so their order matters. Bad input leaves as a `RefusDocument` that names the field; remarks on
 * the price go to the caller's list of warnings.
 */
#include "services/documents/lignes_recues.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "services/articles/articles_abonnement.h"
#include "services/articles/conditionnements_service.h"
#include "services/documents/refus_document.h"
#include "services/documents/saisie.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace lignes_recues {

namespace {

using recherche_articles::Article;

// Never returns, which lets callers use an optional right after the test that refuses an empty
// one.
[[noreturn]] void refuser(const std::string& message, const std::string& champ, const std::string& raison) {
    throw RefusDocument(RefusDocument::SAISIE, message, {{champ, raison}});
}

// Serves for one line only: `faire` moves the result out, and the rows are held by reference, so
// they must outlive it.
class Planification {
public:
    Planification(DatabaseWorker& db, PrixDocument& prix, std::size_t rang, const Row& recue, const Row& stockee,
                  std::vector<std::string>& avertissements, bool prix_promis)
        : db_(db),
          prix_(prix),
          champ_("lignes[" + std::to_string(rang) + "]"),
          recue_(recue),
          stockee_(stockee),
          avertissements_(avertissements),
          prix_promis_(prix_promis) {}

    LigneDocument faire() {
        trouver_article();
        decrire();
        choisir_conditionnement();
        fixer_prix();
        fixer_remise();
        // What the line was granted already is not judged again.
        const std::optional<double> deja =
            meme_article_ ? std::optional(stockee_.reel("prix_unitaire_ht") * (1 - stockee_.reel("taux_remise") / 100) *
                                          (1 - ligne_.pied_pct / 100))
                          : std::nullopt;
        // The price granted before is net of discounts: 100 less 10 %, then less a footer of 5 %,
        // makes 85.50. It uses the footer that `fixer_remise` has just set, and is absent for a
        // new line or another article.
        std::ranges::move(prix_.borner(ligne_, deja, prix_promis_), std::back_inserter(avertissements_));
        prix_.taxer(ligne_);
        return std::move(ligne_);
    }

private:
    std::string champ(const char* nom) const { return champ_ + "." + nom; }
    /// What was sent, or else what the stored line holds.
    const Value& valeur(const char* nom, const char* colonne) const {
        // Presence decides, not content: a field sent empty wins over the stored one, which is how
        // it gets cleared.
        return recue_.contient(nom) ? recue_[nom] : stockee_[colonne];
    }

    void trouver_article() {
        const std::string code = saisie::texte(valeur("article_code", "article_code"));
        const std::string ancien = stockee_.texte("article_code");
        if (!code.empty()) {
            article_ = recherche_articles::lire(db_, code);
            // The article of a stored line may be out of use since.
            const bool choisi = stockee_.empty() || minuscules(code) != minuscules(ancien);
            // An inactive article passes only on the stored line that already had it; one that is
            // not found is refused either way.
            if (!article_ || (choisi && !article_->est_actif))
                throw RefusDocument(RefusDocument::INTROUVABLE, tr("Article {code} introuvable ou inactif.", {{"code", code}}),
                                    {{"article_code", code}});
            if (choisi) articles_abonnement::exiger_hors_abonnement(db_, article_->code);
            // The code is copied from the article's record, not from what was typed, so a
            // difference in case does not make the exact comparison below fail.
            ligne_.article_code = ligne_.reference = article_->code;
        }
        // Also true of a stored free text that stays without an article, as both codes are empty.
        meme_article_ = !stockee_.empty() && ligne_.article_code == ancien;
    }

    void decrire() {
        ligne_.id = stockee_.entier("id");
        ligne_.designation = saisie::texte(recue_["designation"]);
        // After a change of article the stored wording would describe the former one, so the new
        // article's is used instead.
        if (ligne_.designation.empty() && (meme_article_ || !article_))
            ligne_.designation = saisie::texte(stockee_["designation"]);
        if (ligne_.designation.empty() && article_) ligne_.designation = saisie::texte(article_->designation);
        if (ligne_.designation.empty()) refuser(tr("Ligne sans article ni désignation."), champ_, "désignation requise");

        ligne_.quantite = recue_.est_null("quantite") ? stockee_.reel("quantite_commandee", 1)
                                                      : saisie::nombre(recue_["quantite"], champ("quantite"));
        // `choisir_conditionnement` divides by this quantity, so zero must be stopped here.
        if (ligne_.quantite <= 0)
            refuser(tr("Quantité de « {designation} » : elle doit être positive.", {{"designation", ligne_.designation}}),
                    champ("quantite"), "positive");
        // A lot belongs to its article.
        if (meme_article_ || recue_.contient("lot_numero"))
            ligne_.lot_numero = saisie::texte(valeur("lot_numero", "lot_numero"), 50);
        if (meme_article_ || recue_.contient("date_expiration"))
            ligne_.date_expiration = saisie::date(valeur("date_expiration", "date_expiration"), champ("date_expiration"));
    }

    void choisir_conditionnement() {
        const Value &id = recue_["conditionnement_id"], &ancien = stockee_["conditionnement_id"];
        const double ancien_coefficient = coefficient_stocke(stockee_);
        // A phone may send back the whole line that it was given.
        meme_unite_ = meme_article_ && (!recue_.contient("conditionnement_id") || (id.est_vide() && ancien.est_vide()));
        if (meme_unite_) {
            ligne_.conditionnement_id = ancien;
            ligne_.coefficient_stock = ancien_coefficient;
            return;
        }
        // No packaging means the unit of the article's record. When buying, that unit may hold
        // several base units: with a conversion of 12, one bought brings in 12. When selling it
        // counts as 1.
        if (id.est_vide()) {
            ligne_.coefficient_stock = prix_.sens() == Sens::ACHAT && article_ ? article_->coefficient_conversion : 1;
            return;
        }
        const auto numero = id.est_texte() ? lire_entier(id.vue()) : std::optional(id.entier());
        if (!numero) refuser(tr("Conditionnement illisible."), champ("conditionnement_id"), "entier");
        ligne_.conditionnement_id = *numero;
        if (*numero == conditionnements_service::UNITE_DE_BASE) return;

        const auto conditionnement = conditionnements_service::lire(db_, ligne_.article_code, *numero, prix_.sens());
        if (!conditionnement)
            refuser(tr("Conditionnement {cid} introuvable.", {{"cid", *numero}}), champ("conditionnement_id"), "inconnu");
        // What was measured once stays until it is measured again.
        const bool deja_mesure = conditionnement->contenu_variable && meme_article_ && ancien.entier() == *numero;
        // For variable contents, the measure kept on the line is preferred to the packaging's
        // nominal content, as long as article and packaging are the same.
        ligne_.coefficient_stock = deja_mesure ? ancien_coefficient : conditionnement->contenu;
        if (recue_.est_vide("quantite_base")) return;
        if (!conditionnement->contenu_variable)
            refuser(tr("« {libelle} » a un contenu fixe : la quantité en unité de base ne se saisit pas.",
                       {{"libelle", conditionnement->libelle}}),
                    champ("quantite_base"), "contenu fixe");
        const double mesuree = saisie::nombre(recue_["quantite_base"], champ("quantite_base"));
        if (mesuree <= 0) refuser(tr("La quantité réelle doit être positive."), champ("quantite_base"), "positive");
        // The measure covers the whole line, the coefficient a single packaging: 2 crates measured
        // at 25.3 hold 12.65 each.
        ligne_.coefficient_stock = mesuree / ligne_.quantite;
    }

    // A price that was sent comes first, without taxes before with taxes; then the stored one if
    // the unit is the same; then the price rules. A free text with none of these keeps the line's
    // initial price.
    void fixer_prix() {
        const bool en_ht = !recue_.est_vide("prix_unitaire_ht");
        if (en_ht || !recue_.est_vide("prix_unitaire_ttc")) {
            ligne_.pu_ht = en_ht ? saisie::nombre(recue_["prix_unitaire_ht"], champ("prix_unitaire_ht"))
                                 : prix_.sans_taxes(ligne_.article_code,
                                                    saisie::nombre(recue_["prix_unitaire_ttc"], champ("prix_unitaire_ttc")));
            ligne_.prix_ttc = !en_ht;
            if (ligne_.pu_ht < 0) refuser(tr("Le prix ne peut pas être négatif."), champ("prix_unitaire_ht"), "positif");
            // A phone that sends back the price it was given has not changed it, so its tariff and
            // promotion remain. A price really typed leaves both codes empty.
            if (meme_article_ && std::abs(ligne_.pu_ht - stockee_.reel("prix_unitaire_ht")) < 1e-6) garder_origine_du_prix();
        } else if (meme_unite_) {
            ligne_.pu_ht = stockee_.reel("prix_unitaire_ht");
            garder_origine_du_prix();
        } else if (article_) {
            const auto prix = prix_.tarifer(ligne_, *article_);
            // A price of zero is refused only where it comes from a tariff with taxes that itself
            // holds none.
            if (prix.pu_ht <= 0 && prix.tarif && prix.tarif->est_ttc && prix.tarif->prix <= 0)
                refuser(tr("« {designation} » n'a pas de prix : saisissez-le.", {{"designation", ligne_.designation}}),
                        champ("prix_unitaire_ttc"), "requis");
        }
    }

    // Only the codes are taken from the stored line; whether discounts add up and whether the
    // price includes taxes are looked up again. `fixer_remise` depends on the first.
    void garder_origine_du_prix() {
        ligne_.tarif_code = stockee_.texte("tarif_code");
        ligne_.promotion_code = stockee_.texte("promotion_code");
        ligne_.cumulable = prix_.est_cumulable(ligne_.promotion_code);
        const auto tarif = ligne_.tarif_code.empty() ? std::nullopt : tarifs_service::tarif_par_code(db_, ligne_.tarif_code);
        ligne_.prix_ttc = tarif && tarif->est_ttc;
    }

    void fixer_remise() {
        // The footer applies to sales only, and must wait for the price: `poser_pied` gives
        // nothing to a line whose promotion excludes other discounts.
        if (prix_.sens() == Sens::VENTE) ligne_.poser_pied(prix_.pied());
        const Value& demandee = valeur("remise", "taux_remise");
        // A discount sent or stored is held between 0 and 100, so 120 becomes 100. If it is empty,
        // the client's usual one is proposed, unless the promotion leaves no room for it.
        ligne_.remise_pct = !demandee.est_vide() ? std::clamp(saisie::reel(demandee), 0.0, 100.0)
                            : !ligne_.cumulable  ? 0
                                                 : prix_.remise_proposee(ligne_.article_code);
    }

    DatabaseWorker& db_;
    PrixDocument& prix_;
    const std::string champ_;
    const Row &recue_, &stockee_;
    std::vector<std::string>& avertissements_;
    const bool prix_promis_;

    LigneDocument ligne_;
    // Stays empty for a free text, so each use tests it first or follows such a test.
    std::optional<Article> article_;
    bool meme_article_ = false, meme_unite_ = false;  // as the stored line
};

}  // namespace

// `stockee` is an empty row for a new line. `rang` only serves to name fields in refusals: 2 gives
// `lignes[2].quantite`.
LigneDocument planifier(DatabaseWorker& db, PrixDocument& prix, std::size_t rang, const Row& recue, const Row& stockee,
                        std::vector<std::string>& avertissements, bool prix_promis) {
    return Planification(db, prix, rang, recue, stockee, avertissements, prix_promis).faire();
}

}  // namespace lignes_recues

/*
 * Turns a request with a few header fields and lines into a stored document, new or modified, and
 * validates it when asked. `enregistrer` checks the type and the rights, locks a stored document,
 * then hands a DocumentEnCours to `ecrire`. There `Lecture` puts the request into that object,
 * header before lines; numbers are reserved next, outside the block, and saving, validating and
 * rereading happen inside one block. What cannot be accepted is thrown as a RefusDocument, while
 * adjustments that do not stop the work are gathered as warnings and returned with the document.
 */
#include "services/documents/documents_recus.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "modules/societe_model.h"
#include "modules/types_documents.h"
#include "services/caisse/mouvement_especes.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/fin_document.h"
#include "services/documents/lignes_recues.h"
#include "services/documents/regles_documents.h"
#include "services/documents/saisie.h"
#include "services/droits/acte.h"
#include "services/stock/depots.h"
#include "services/stock/effet_stock.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <iterator>
#include <set>

namespace documents_recus {

using namespace regles_documents;

namespace {

// Without a `champ` the exception carries no field at all, rather than one entry with an empty
// key. Being [[noreturn]] lets `trouver` end on it without returning a value.
[[noreturn]] void refuser(RefusDocument::Genre genre, const std::string& message, const std::string& champ = {},
                          const std::string& raison = {}) {
    throw RefusDocument(genre, message, champ.empty() ? RefusDocument::Champs() : RefusDocument::Champs{{champ, raison}});
}

/// What a phone sent, put into the document.
class Lecture {
public:
    // The type comes from the request for a new document only; a stored one keeps its own,
    // whatever the request says. A code with no row in types_documents leaves `reglages_` empty
    // instead of failing here.
    Lecture(DatabaseWorker& db, const Recu& recu, DocumentEnCours& piece)
        : db_(db),
          recu_(recu),
          piece_(piece),
          nouveau_(piece.est_nouveau()),
          type_(nouveau_ ? recu.type_document : piece.entete().texte("type_document")),
          reglages_(db.table("types_documents").where("code", "=", type_).first().value_or(Row())) {}

    // The header goes first because the lines are planned with `piece_.prix()`, which must already
    // know the party and the foot discount. The warnings are moved out, so this runs once per
    // object.
    std::vector<std::string> faire() {
        lire_entete();
        lire_lignes();
        return std::move(avertissements_);
    }

private:
    bool vente() const { return piece_.prix().sens() == Sens::VENTE; }

    // The header -----------------------------------------------------------------------------------------------

    void lire_entete() {
        const Row tiers = choisir_tiers();
        // Collects just what has to change: for a stored document it starts empty, so a field that
        // was not sent is not touched.
        Row entete;
        if (nouveau_)
            entete = {{"statut", fin_document::statut_initial(db_, type_)},
                      {"tiers_id", tiers["id"]},
                      {"tiers_nom", tiers[tiers.est_vide("raison_sociale") ? "code" : "raison_sociale"]},
                      {"date_document", db_.maintenant_serveur().substr(0, 10)}};
        choisir_depot(entete);
        // An empty date that was sent clears `date_echeance`, but leaves `date_document` as it is:
        // today's date on a new document, the stored one otherwise.
        for (const char* champ : {"date_document", "date_echeance"})
            if (recu_.entete.contient(champ))
                if (const std::string jour = saisie::date(recu_.entete[champ], champ);
                    !jour.empty() || std::string_view(champ) != "date_document")  // a document always has one
                    entete.mettre(champ, jour);
        for (const char* champ : {"reference_externe", "objet"})
            if (recu_.entete.contient(champ)) entete.mettre(champ, saisie::texte(recu_.entete[champ]));
        if (recu_.entete.contient("notes_internes"))
            entete.mettre("notes_internes", saisie::texte(recu_.entete["notes_internes"], 4000));
        // A new document gets a mode even when none was sent, since `mode_paiement` then finds the
        // default. A stored one is touched only if the field was sent, and an empty value there
        // takes the default again.
        if (reglages_.vrai("accept_payment") && (nouveau_ || recu_.entete.contient("mode_paiement_code")))
            entete.mettre("mode_paiement_code", mode_paiement(tiers));
        piece_.mettre(entete);
        // A discount that stays as it was agreed is not judged again, unless lines take their share of it anew.
        if (recu_.entete.contient("taux_remise_global"))
            piece_.changer_pied(saisie::reel(recu_.entete["taux_remise_global"]));
        else if (recu_.lignes)
            piece_.changer_pied(piece_.prix().pied());
    }

    // On a stored document the party is read by its id and a code that was sent must match it.
    // Whether that party is still active is not asked, so documents of one deactivated since can
    // still be modified.
    Row choisir_tiers() const {
        const std::string table = vente() ? "clients" : "fournisseurs", code = saisie::texte(recu_.entete["tiers_code"]);
        if (!nouveau_) {
            Row tiers = db_.table(table).where("id", "=", piece_.entete()["tiers_id"]).first().value_or(Row());
            exiger_inchange("tiers_code", code, tiers.texte("code"));
            return tiers;
        }
        if (code.empty())
            refuser(RefusDocument::SAISIE, vente() ? tr("Choisissez le client.") : tr("Choisissez le fournisseur."), "tiers_code",
                    "requis");
        // Unknown and inactive parties get the same refusal, which names the code that was sent.
        auto tiers = db_.table(table).where("code", "=", code).first();
        if (!tiers || !tiers->vrai("est_actif"))
            refuser(RefusDocument::INTROUVABLE,
                    vente() ? tr("Client {code} introuvable ou inactif.", {{"code", code}})
                            : tr("Fournisseur {code} introuvable ou inactif.", {{"code", code}}),
                    "tiers_code", code);
        return std::move(*tiers);
    }

    void choisir_depot(Row& entete) const {
        const std::string code = saisie::texte(recu_.entete["depot_code"]);
        if (!nouveau_) return exiger_inchange("depot_code", code, piece_.entete().texte("depot_code"));
        // With no code sent, the first depot proposed is taken. If none is proposed, a type that
        // moves or reserves stock is refused, while another type, a quote without stock effect for
        // instance, goes on with no `depot_code` set.
        if (code.empty()) {
            if (const auto siens = depots::proposes(db_, "VENTE"); !siens.empty())
                entete.mettre("depot_code", siens.front().valeur);
            else if (const EffetStock effet = effet_stock::du_type(db_, type_);  // goods would leave from nowhere
                     effet.impact_stock || effet.impact_stock_reserve_ou_commande)
                refuser(RefusDocument::DROIT_REFUSE, tr("Vous n'avez accès à aucun dépôt de vente."));
            return;
        }
        // Existence is tested before the right, so a mistyped code is reported as not found and
        // not as forbidden.
        if (!db_.table("depots").where("code", "=", code).exists())
            refuser(RefusDocument::INTROUVABLE, tr("Dépôt {depot} introuvable.", {{"depot", code}}), "depot_code", code);
        if (!peut_utiliser_depot(db_, code, "VENTE"))
            refuser(RefusDocument::DROIT_REFUSE, tr("Dépôt {depot} non autorisé.", {{"depot", code}}));
        entete.mettre("depot_code", code);
    }

    // A field that is missing or equal passes: with "D1" stored, "" and "D1" are accepted and "D2"
    // is refused.
    static void exiger_inchange(const std::string& champ, const std::string& envoye, const std::string& stocke) {
        if (!envoye.empty() && envoye != stocke)
            refuser(RefusDocument::SAISIE, tr("{champ} ne se change plus sur une pièce enregistrée.", {{"champ", champ}}), champ,
                    "non modifiable");
    }

    // The default from societe_model is returned as it comes; a code that was sent must exist and
    // be active in modes_paiement.
    std::string mode_paiement(const Row& tiers) const {
        const std::string code = saisie::texte(recu_.entete["mode_paiement_code"]);
        if (code.empty())
            return societe_model::mode_paiement(db_, {.type = nom_sens(piece_.prix().sens()),
                                                      .tiers_type = vente() ? "CLIENT" : "FOURNISSEUR",
                                                      .tiers_id = tiers.entier("id")});
        if (!db_.table("modes_paiement").where("code", "=", code).where("est_actif", "=", 1).exists())
            refuser(RefusDocument::SAISIE, tr("Mode de paiement {code} inconnu.", {{"code", code}}), "mode_paiement_code", code);
        return code;
    }

    // The lines ------------------------------------------------------------------------------------------------

    void lire_lignes() {
        // An empty list and no list differ on a stored document: no list leaves the lines alone,
        // whereas an empty one goes on to the last loop below and removes them. A new document is
        // refused in both cases.
        if (nouveau_ && (!recu_.lignes || recu_.lignes->empty()))
            refuser(RefusDocument::SAISIE, tr("La pièce n'a aucune ligne."), "lignes", "requis");
        if (!recu_.lignes) return;
        // A separate list, since `poser` and `retirer` change the document while this one is being
        // walked.
        std::vector<LigneDocument> anciennes = piece_.lignes();
        // Titles and components are left out of the comparison. Their absence from the request
        // therefore does not remove them here, and a request that names one by its id is refused
        // as unknown.
        std::erase_if(anciennes, [](const LigneDocument& l) { return l.est_titre() || l.est_composant(); });
        std::set<std::int64_t> vues;
        for (std::size_t rang = 0; rang < recu_.lignes->size(); ++rang) {
            const Row& recue = (*recu_.lignes)[rang];
            const Row ancienne = trouver(anciennes, recue["id"], rang);
            // Inserting an id a second time fails, so ids 7, 8, 7 are refused at the third line.
            // Lines without an id are new and are not compared with each other.
            if (!ancienne.empty() && !vues.insert(ancienne.entier("id")).second)
                refuser(RefusDocument::SAISIE, tr("Une ligne est envoyée deux fois."));
            piece_.poser(lignes_recues::planifier(db_, piece_.prix(), rang, recue, ancienne, avertissements_, recu_.prix_promis));
        }
        // With 4, 5 and 6 stored, and 4, 6 and a line without id sent, 5 is removed and the new
        // line stays. The notice about a removed line is a warning, not a refusal.
        for (const LigneDocument& ligne : anciennes) {
            if (vues.contains(ligne.id)) continue;
            if (const std::string comptee = reprises::annonce_ligne(db_, piece_.numero(), ligne.id); !comptee.empty())
                avertissements_.push_back(ligne.designation + " — " + comptee);
            piece_.retirer(ligne.id);
        }
    }

    static Row trouver(const std::vector<LigneDocument>& lignes, const Value& id, std::size_t rang) {
        if (id.est_vide()) return {};
        for (const LigneDocument& ligne : lignes)
            if (std::to_string(ligne.id) == id.texte()) return ligne.vers_base().mettre("id", ligne.id);
        refuser(RefusDocument::SAISIE, tr("Ligne {id} inconnue sur cette pièce.", {{"id", id}}),
                "lignes[" + std::to_string(rang) + "].id", "inconnue");
    }

    DatabaseWorker& db_;
    const Recu& recu_;
    DocumentEnCours& piece_;
    // Members are initialised in the order they are declared: `type_` reads `nouveau_`, and the
    // query behind `reglages_` reads `type_`. Moving one of them would read a value not yet set.
    const bool nouveau_;
    const std::string type_;
    const Row reglages_;  // of the type
    std::vector<std::string> avertissements_;
};

/// `tient`: the document is still this phone's. A station that was cut off for long may have lost it, and its lines may have
/// changed.
Enregistre ecrire(DatabaseWorker& db, const Recu& recu, DocumentEnCours& piece, const std::function<bool()>& tient) {
    // Kept now for the journal entry below, which is written once the document has been saved.
    const bool nouvelle = piece.est_nouveau();
    Enregistre fait{.document = {}, .avertissements = Lecture(db, recu, piece).faire()};
    // Both numbers are taken before the block opens. The payment number stays empty when no
    // validation was asked or when the type is not paid automatically.
    const std::string numero = piece.reserver(recu.accord);
    const std::string reglement = recu.valider ? documents_service::reserver_reglement(
                                                     db, nouvelle ? recu.type_document : piece.entete().texte("type_document"))
                                               : "";
    fait.document = piece.bloc([&] {
        // The drawer is taken first in the block, as `valider` and `annuler` also do, so that
        // these paths share one order.
        if (!reglement.empty()) caisse_service::tenir_tiroir(db);
        piece.enregistrer(recu.accord);
        // Asked after the writing and still inside the block: the throw leaves the block, and the
        // lines just written are not kept.
        if (!tient()) refuser(RefusDocument::PIECE_VERROUILLEE, tr("La pièce a été reprise par un autre poste."));
        // No payment mode is passed, so the one in the header that was just saved is considered
        // first.
        if (recu.valider) documents_service::valider_dans_le_bloc(db, numero, reglement, {}, recu.accord);
        return documents_service::lire(db, numero, false);  // here: once it is saved, nothing may fail any more
    });
    std::ranges::move(piece.avertissements(), std::back_inserter(fait.avertissements));
    action("Pièce %s %s%s", {numero, nouvelle ? "créée" : "modifiée", recu.valider ? " et validée" : ""});
    return fait;
}

}  // namespace

// An empty `numero` means a creation; otherwise the named document is modified. The article codes
// are collected beforehand for the grouped reads, and `lectures` lives until the function returns.
Enregistre enregistrer(DatabaseWorker& db, const Recu& recu) {
    Params articles;
    if (recu.lignes)
        for (const Row& ligne : *recu.lignes)
            if (!ligne.est_vide("article_code")) articles.push_back(ligne["article_code"]);
    const LecturesGroupees lectures(db, articles);
    if (recu.numero.empty() && !articles.empty())
        db.prevoir(DocumentEnCours::questions(db, recu.type_document, recu.entete.texte("tiers_code"), articles.front().texte()));
    if (recu.numero.empty()) {
        exiger_type(db, recu.type_document);
        exiger_visible(db, recu.type_document);
        const Acte acte = exiger_droit("CREATE", tr("Vous n'avez pas le droit de créer cette pièce."));
        DocumentEnCours piece(db, DocumentEnCours::Type(recu.type_document));
        return ecrire(db, recu, piece, [] { return true; });
    }
    const Row lue = lire_piece(db, recu.numero);
    const Acte acte = exiger_ecriture(tr("Vous n'avez pas le droit de modifier cette pièce."), lue);
    exiger_non_figee(db, lue);
    const auto verrou = verrouiller(db, lue, recu.session_id);
    // The header is read again once the lock is held, because `lue` dates from before it and
    // another station may have written in between.
    DocumentEnCours piece(db, regles_documents::lire_entete(db, recu.numero), recu.session_id);
    // The lambda refers to `verrou`, which outlives the call since it is released only when this
    // function returns.
    return ecrire(db, recu, piece, [&] { return verrou.tient(); });
}

}  // namespace documents_recus

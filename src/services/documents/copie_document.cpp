/*
 * Turns a stored document into a new one and saves it with its number. The head is built first,
 * then the lines are taken whole or cut to the parts asked for, each put into a second document in
 * memory through `poser`. The number is reserved before the block opens. Inside the block the
 * source is held and compared with the row that was passed in, then the caller's first step, the
 * saving, the final status and the caller's last step follow in that order.
 */
#include "services/documents/copie_document.h"

#include "base/textes.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "modules/reste_a_payer.h"
#include "modules/societe_model.h"
#include "modules/types_documents.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/fin_document.h"
#include "services/documents/regles_documents.h"
#include "services/documents/sections_documents.h"
#include "services/droits/acte.h"
#include "utils/langues.h"

namespace copie_document {

namespace {

/// A mode for a document that is paid, when its source wasn't.
Value mode_paiement(DatabaseWorker& db, const Row& source) {
    // A source whose type takes payments passes its mode on as it is, even an empty one. The
    // search below is for the other types.
    if (types_documents::accepte_reglement(db, source.texte("type_document"))) return source["mode_paiement_code"];
    societe_model::Paiement paiement{
        .type = source.texte("sens"), .tiers_type = source.texte("tiers_type"), .tiers_id = source.entier("tiers_id")};
    std::string mode = societe_model::mode_paiement(db, paiement);
    // The fallback is allowed only on the second try, so that a mode found without it comes first.
    // When both tries give nothing the column is null.
    paiement.repli_premier_actif = true;
    if (mode.empty()) mode = societe_model::mode_paiement(db, paiement);
    return mode.empty() ? Value() : Value(mode);
}

/// Another return or credit note like this one gives back the same invoice.
bool rend_encore(const Row& source, const Demande& demande) {
    // So an unlinked copy of a credit note keeps the invoice named in its source's head, while a
    // linked copy names the source itself and any other copy names nothing.
    return !demande.liee && demande.type == source.texte("type_document") && reste_a_payer::rend_l_argent(demande.type);
}

/// What the copy shares with its source; its address, dates and terms are those of today.
Row entete(DatabaseWorker& db, const Row& source, const Demande& demande) {
    // A final status isn't written here: the document is saved as SAISI, and `copier` has `finir`
    // complete it later in the same block. An empty status gives a draft.
    Row entete = {{"statut", demande.statut.empty()                     ? "BROUILLON"
                             : reste_a_payer::est_final(demande.statut) ? "SAISI"
                                                                        : demande.statut},
                  {"date_document", db.maintenant_serveur().substr(0, 10)},
                  {"document_origine_numero", demande.liee                   ? source["numero"]
                                              : rend_encore(source, demande) ? source["document_origine_numero"]
                                                                             : Value()},
                  {"mode_paiement_code", mode_paiement(db, source)}};
    for (const char* colonne : {"tiers_id", "tiers_nom", "adresse_livraison", "tarif_code", "categorie_comptable_code",
                                "depot_code", "depot_dest_code", "commercial_code", "reference_externe", "objet",
                                "mentions_legales", "notes_internes", "notes_impression", "taux_remise_global"})
        entete.mettre(colonne, source[colonne]);
    if (db.table("tickets_pos").where("facture_numero", "=", source["numero"]).exists())
        entete.mettre("objet", nullptr);       // it names the tickets
    if (source.texte("statut") == "ANNULE") {  // the last note says why it was
        const std::string notes(rogner(source.texte("notes_internes")));
        // Cuts from the last line break on: two lines "a" and "b" leave "a", and a note of one
        // line leaves nothing.
        const std::size_t fin = notes.rfind('\n');
        entete.mettre("notes_internes", fin == notes.npos ? "" : notes.substr(0, fin));
    }
    // Nothing joins a project that is closed.
    if (db.table("projets").where("code", "=", source["projet_code"]).where("cloture", "=", 0).exists())
        entete.mettre("projet_code", source["projet_code"]);
    return entete;
}

// The part is counted in the unit of the line and `reduire` takes base units: 3 crates of 12 are
// passed as 36.
LigneDocument partie(LigneDocument ligne, const restes::Part& part) {
    ligne.deja_livree = part.livree;
    ligne.reduire(part.quantite * ligne.coefficient_stock);
    return ligne;
}

}  // namespace

// Works on the row its caller read earlier, which is why the status and the total are compared
// again once the source is held.
std::string copier(DatabaseWorker& db, const Row& source, const Demande& demande) {
    using namespace regles_documents;
    const LecturesGroupees lectures(db);
    const Acte acte = exiger_droit("CREATE", tr("Vous n'avez pas le droit de créer cette pièce."));
    exiger_visible(db, demande.type);
    if (source.vrai("archive")) exiger_non_figee(db, source);  // no line is left to copy
    const std::string numero = source.texte("numero");
    DocumentEnCours copiee(db, source);
    DocumentEnCours copie(db, DocumentEnCours::Type(demande.type));
    copie.convenir_des_prix();
    if (!demande.liee && !reste_a_payer::rend_l_argent(demande.type)) copie.chercher_ses_origines();
    copie.mettre(entete(db, source, demande));
    // Lines point back at those of the source only when that type feeds this one; otherwise the
    // link stays in the head alone.
    const bool suite = demande.liee && restes::donne(source.texte("type_document"), demande.type);
    for (LigneDocument ligne : copiee.lignes()) {
        // Components aren't copied as lines of their own. A repeated return carries them inside
        // their parent, below.
        if (ligne.est_composant() || (ligne.est_titre() && !sections_documents::acceptees(demande.type))) continue;
        // With an id, `poser` would look for a line to replace and refuse it as unknown. The old
        // id is kept aside to match parts, components and origin.
        const std::int64_t id = std::exchange(ligne.id, 0);
        if (!rend_encore(source, demande)) {
            ligne.origine_id = suite && !ligne.est_titre() ? id : 0;
            ligne.origine_numero = ligne.origine_id ? numero : "";
        } else {
            // The list is set even when nothing follows, so that it is empty rather than absent.
            ligne.composants.emplace();
            for (LigneDocument composant : copiee.lignes()) {
                if (composant.ligne_parent_id != id) continue;
                composant.id = composant.ligne_parent_id = 0;
                ligne.composants->push_back(std::move(composant));
            }
        }
        ligne.deja_livree = false;
        if (!demande.parts || ligne.est_titre()) copie.poser(ligne);
        // One line may give several parts, such as one already delivered and one not, and each
        // becomes a line. A line that no part names is left out.
        for (const restes::Part& part : demande.parts.value_or(std::vector<restes::Part>()))
            if (part.ligne_id == id) copie.poser(partie(ligne, part));
    }
    // Checks and takes the number before the block, so `enregistrer` finds it there and doesn't
    // take a second one.
    copie.reserver(demande.accord);
    copie.bloc([&] {
        const Row tenue = tenir(db, numero);
        if (tenue.texte("statut") != source.texte("statut") || tenue["total_ttc"] != source["total_ttc"])
            throw RefusDocument(RefusDocument::PIECE_FIGEE,
                                tr("La pièce {numero} vient de changer sur un autre poste.", {{"numero", numero}}));
        demande.avant();
        copie.enregistrer(demande.accord);
        // Needs the saved document, and stays in the block so that a refusal to finish it undoes
        // the copy too.
        if (reste_a_payer::est_final(demande.statut)) fin_document::finir(db, copie.numero(), demande.accord);
        demande.ensuite(copie.numero());
    });
    return copie.numero();
}

}  // namespace copie_document

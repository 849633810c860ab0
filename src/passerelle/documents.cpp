/*
 * Translates between the JSON of phones and the document services, and finishes a document
 * together with its payments. `lire` turns a request into a Recu, taking just the fields the
 * services accept, and the `en_json` functions go the other way. The agreements given by the user,
 * on stock, origin or credit limit, travel in an Accord, which the rules look at when the document
 * is finished.
 */
#include "passerelle/documents.h"

#include "modules/reglements_model.h"
#include "passerelle/arguments.h"
#include "passerelle/tranche.h"
#include "services/documents/fin_document.h"
#include "services/documents/lignes_recues.h"
#include "services/documents/regles_documents.h"
#include "utils/langues.h"

namespace documents {

// Copies the listed fields and ignores the rest of the object. A field that is absent stays
// absent, while one sent as null is kept as null, so "not mentioned" differs from "emptied".
template <typename Champs>
static Row presents(const Json& objet, const Champs& champs) {
    Row recus;
    for (const char* champ : champs)
        if (const auto trouve = objet.find(champ); trouve != objet.end()) recus.mettre(champ, arguments::valeur(*trouve, champ));
    return recus;
}

// Without the field the map is empty: nothing was said. An empty field gives {"": false}, and
// "F12" gives {"": false, "F12": true}.
std::map<std::string, bool> provenances(const Json& corps) {
    if (!corps.contains("provenance")) return {};
    std::map<std::string, bool> dites = {{"", false}};
    if (const std::string numero = arguments::texte(corps, "provenance"); !numero.empty()) dites[numero] = true;
    return dites;
}

documents_recus::Recu lire(const Json& corps) {
    documents_recus::Recu recu{.type_document = arguments::texte(corps, "type_document"),
                               .entete = presents(corps, documents_recus::CHAMPS),
                               .valider = arguments::booleen(corps, "valider"),
                               .accord = SUR_PLACE};
    if (arguments::booleen(corps, "confirmer_stock")) recu.accord.malgre.insert(RefusDocument::ALERTE_STOCK);
    recu.accord.provenances = provenances(corps);
    const Json lignes = corps.value("lignes", Json());
    // Absent lines leave `recu.lignes` unset, which is not the same as a list: a request may
    // concern the header alone.
    if (lignes.is_null()) return recu;
    if (!lignes.is_array()) throw ErreurMetier::saisie(tr("Lignes illisibles."), "lignes", "liste");
    arguments::exiger_lignes(lignes);
    recu.lignes.emplace();
    for (const Json& ligne : lignes) {
        if (!ligne.is_object()) throw ErreurMetier::saisie(tr("Ligne illisible."));
        recu.lignes->push_back(presents(ligne, lignes_recues::CHAMPS));
    }
    return recu;
}

static Json liste(const std::vector<Row>& lignes) {
    Json sortie = Json::array();
    for (const Row& ligne : lignes) sortie.push_back(json::ligne(ligne));
    return sortie;
}

Json en_json(const documents_service::Document& document) {
    Json sortie = json::ligne(document.entete);
    // An empty code goes out as null.
    sortie["tiers_code"] = document.tiers_code.empty() ? Json() : Json(document.tiers_code);
    sortie["lignes"] = liste(document.lignes);
    sortie["modifiable"] = document.modifiable();
    sortie["motif"] = document.motif;
    return sortie;
}

Json en_json(const documents_recus::Enregistre& enregistre) {
    Json sortie = en_json(enregistre.document);
    sortie["avertissements"] = enregistre.avertissements;
    return sortie;
}

Json en_json(const documents_service::PageDocuments& page) {
    return {{"page", page.page}, {"suivant", page.suivant}, {"pieces", liste(page.pieces)}};
}

Json tranche(DatabaseWorker& db, const std::string& numero, const Json& et) {
    Tranche tranche(db);
    // `pieces` is called for what it gathers in the slice as much as for its result: `json` then
    // builds the answer from the same object.
    if (tranche.pieces("numero = ?", {numero}).empty()) throw ErreurMetier::introuvable(tr("Pièce introuvable."));
    return tranche.json(et);
}

// Settles and finishes a document, and returns the payment numbers in the order of `paiements`.
// The payments are taken by value because each gets the number of the document written into it.
std::vector<std::string> finir(DatabaseWorker& db, const std::string& numero, const reglements_service::Flux& flux,
                               std::vector<reglements_service::Demande> paiements, const Accord& accord) {
    std::vector<std::string> numeros;
    // One number is reserved per payment before the block opens, so numeros[i] belongs to
    // paiements[i].
    for (std::size_t i = 0; i < paiements.size(); ++i)
        numeros.push_back(reglements_service::reserver(db, reglements_model::sens_naturel(flux.type)));
    db.bloc([&] {
        // The document is held and checked before any payment is written, so that a frozen one
        // takes none.
        regles_documents::exiger_non_figee(db, regles_documents::tenir(db, numero));
        for (std::size_t i = 0; i < paiements.size(); ++i) {
            paiements[i].facture_numero = numero;
            reglements_service::regler_dans_le_bloc(db, flux, numeros[i], paiements[i]);
        }
        fin_document::finir(db, numero, accord);  // rules look at what is left to pay
    });
    return numeros;
}

// The credit limit is waived when an administrator asks for it. From anybody else the request is
// ignored without an error, and the limit applies as usual.
Accord accord(const Json& args) {
    Accord accord = SUR_PLACE;
    if (rbac().is_admin() && arguments::booleen(args, "depasser_plafond")) accord.malgre.insert(RefusDocument::PLAFOND_DEPASSE);
    return accord;
}

// "confirmable" tells the phone whether asking again with `depasser_plafond` can succeed; it
// follows the same administrator test as `accord`.
ErreurMetier plafond_depasse(const std::string& motif) {
    return ErreurMetier(motif, "PLAFOND_DEPASSE", 422, {{"confirmable", rbac().is_admin() ? "true" : "false"}});
}

}  // namespace documents

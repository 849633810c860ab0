/*
 * Records, pays, corrects and cancels expenses, and keeps each one in step with its payment.
 * Payment and expense are joined by the text of the payment's note, which note_reglement builds
 * and reglements searches for. An expense paid on the spot goes through verifier, reserver and
 * enregistrer_dans_le_bloc; one that is paid from its sheet goes through reserver_paiement before
 * the block and suivre_fiche inside it. Numbers are thus taken before the block that uses them,
 * and rows are held before their status is trusted. The money itself is moved by
 * reglements_service.
 */
#include "services/reglements/depenses_service.h"

#include "base/fichiers.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/lectures_groupees.h"
#include "db/query_builder.h"
#include "modules/compta_model.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "modules/societe_model.h"
#include "services/droits/acte.h"
#include "services/reglements/affectation_service.h"
#include "services/reglements/reglements_service.h"
#include "services/reglements/tresorerie_service.h"
#include "services/societe/fichiers_societe.h"
#include "services/societe/generateur_codes.h"
#include "services/societe/numerotation.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace depenses_service {

namespace {

/// An expense once nothing in it is refused.
struct Verifiee {
    // Lacks the number and the path of the receipt, which enregistrer_dans_le_bloc adds.
    Row valeurs;
    tresorerie_service::Portefeuille portefeuille;
    double montant;
    // The decoded bytes; empty when there is no receipt.
    std::string photo;
};

std::string lire_photo(const std::string& justificatif) {
    if (justificatif.empty()) return {};
    const auto photo = crypto::lire_base64(justificatif);
    if (!photo) throw ErreurMetier::saisie(tr("Justificatif illisible."), "justificatif", "base64");
    // JPEG data starts with the bytes FF D8, so a PNG, which starts with 89 50, is refused.
    if (!photo->starts_with("\xFF\xD8"))
        throw ErreurMetier::saisie(tr("Le justificatif doit être une photo JPEG."), "justificatif", "jpeg");
    return *photo;
}

// Runs twice for an expense: through verifier before numbers are spent, then in the block, since
// the wallet or the category may have changed in between. The first refusal throws, with the name
// of the field at fault.
Verifiee lire(DatabaseWorker& db, const Depense& depense) {
    const auto genre = categorie(db, depense.categorie_code);
    if (!genre) throw ErreurMetier::saisie(tr("Choisissez la catégorie de la dépense."), "categorie_code", "requis");
    const auto portefeuille = tresorerie_service::portefeuille(db, depense.mode_code);
    if (!portefeuille.est_actif) throw ErreurMetier::saisie(tr("Portefeuille introuvable."), "mode_code", "inactif");
    // NaN and infinity become 0, which the next test refuses. Rounding comes before that test, so
    // an amount too small for the currency is refused too: with two decimals, 0.004 gives 0.
    const double montant = std::isfinite(depense.montant) ? Devise(db).arrondir(depense.montant) : 0;
    if (montant <= 0) throw ErreurMetier::saisie(tr("Le montant doit être supérieur à zéro."), "montant", "positif");
    tresorerie_service::exiger_solde(portefeuille, montant);
    const std::string libelle(rogner(depense.libelle)), note(rogner(depense.note));
    if (nb_caracteres(libelle) > 200) throw ErreurMetier::saisie(tr("Le libellé est trop long."), "libelle", "long");
    if (nb_caracteres(note) > 2000) throw ErreurMetier::saisie(tr("La note est trop longue."), "note", "long");
    // The day is that of the server and not of this computer. The comparison below is one of
    // texts, which follows the calendar because the day is written year first with its zeros:
    // "2026-03-09" comes before "2026-03-10".
    const std::string aujourdhui = db.maintenant_serveur().substr(0, 10);
    const std::string jour = depense.jour.empty() ? aujourdhui : depense.jour.substr(0, 10);
    if (jour > aujourdhui) throw ErreurMetier::saisie(tr("Une dépense ne se saisit pas à une date future."), "date", "future");
    // No tax is set apart, so both amounts are the same. The status is PAYE at once because the
    // payment is written in the same block.
    return {.valeurs = {{"categorie_code", genre->code},
                        {"date_depense", jour},
                        {"libelle", libelle.empty() ? genre->libelle : libelle},
                        {"montant_ht", montant},
                        {"montant_ttc", montant},
                        {"mode_paiement_code", portefeuille.code},
                        {"statut", "PAYE"},
                        {"notes", note}},
            .portefeuille = portefeuille,
            .montant = montant,
            .photo = lire_photo(depense.justificatif)};
}

/// Where the receipt of an expense lies: it bears its number.
std::filesystem::path place_justificatif(DatabaseWorker& db, const std::string& numero, const std::string& extension) {
    std::string nom = numero;
    // Letters, digits, "_" and "-" of ASCII are kept, and any other byte becomes "_": "DEP/2026 7"
    // gives "DEP_2026_7". Bytes from 0x80 are replaced before isalnum is asked, because its answer
    // for them depends on the locale.
    std::ranges::replace_if(nom, [](unsigned char c) { return c >= 0x80 || (!std::isalnum(c) && c != '_' && c != '-'); }, '_');
    const auto chemin = fichiers_societe::documents(db) / "depenses" / (nom + extension);
    return chemin;
}

/// The payments of an expense that count, held.
std::vector<Row> tenir_paiements(DatabaseWorker& db, const std::string& numero) {
    // Each payment is held first and judged after, so that its status can't change between the
    // test and the use. Those that no longer count are left out, and are not taken back twice.
    std::vector<Row> payes;
    for (const std::string& reglement : reglements(db, numero))
        if (Row paye = affectation_service::tenir(db, reglement); reglements_model::compte(paye))
            payes.push_back(std::move(paye));
    return payes;
}

// The row must come from tenir_paiements, as retirer works from the values it is given. The note
// of the payment isn't touched, so reglements still finds it afterwards.
void reprendre(DatabaseWorker& db, const Row& paye, const std::string& numero) {
    reglements_service::retirer(
        db, paye, {.libelle = tr("Annulation de la dépense {numero}", {{"numero", numero}}), .depense_numero = numero});
}

// What the drawer writes if the payment is in cash. The accord is left at its default;
// suivre_fiche sets it.
reglements_service::Tiroir tiroir(const Row& depense) {
    return {.libelle = tr("Dépense {numero}", {{"numero", depense["numero"]}}),
            .categorie = depense.texte("categorie_code"),
            .depense_numero = depense.texte("numero")};
}

}  // namespace

// A search key as much as a text: reglements compares it whole and reouvrir cuts its beginning
// off. It doesn't go through tr, since payments written in one language would be lost in another.
std::string note_reglement(std::string_view depense_numero) {
    return "Dépense : " + std::string(depense_numero);
}

std::vector<std::string> reglements(DatabaseWorker& db, std::string_view depense_numero) {
    std::vector<std::string> numeros;
    for (const Row& row : db.table("reglements")
                              .select("numero")
                              .where("type_reglement", "=", "AUTRE")
                              .where("notes", "=", note_reglement(depense_numero))
                              .order_by("date_reglement, id")  // as the index of types gives them: no other payment is read
                              .get())
        numeros.push_back(row.texte("numero"));
    return numeros;
}

std::string enregistrer(DatabaseWorker& db, const Depense& depense) {
    const LecturesGroupees lectures(db);
    const Acte acte = reglements_service::exiger_droit(RESSOURCE, "CREATE");
    // A refusal here comes before the numbers, so none is spent for it.
    verifier(db, depense);
    const Numeros numeros = reserver(db);
    db.bloc_repris([&] { enregistrer_dans_le_bloc(db, numeros, depense); });
    // Reached only when the block has succeeded: a refusal inside it leaves by an exception.
    action("Dépense %s : %s (%s)", {numeros.depense, nombre_en_texte(depense.montant), depense.categorie_code});
    return numeros.depense;
}

// Needs the caller's block, and asks for no right: annuler does so itself, and annuler_frais
// relies on its own caller.
static void annuler_dans_le_bloc(DatabaseWorker& db, const std::string& numero, const std::string& motif) {
    // Held before it is read: when two stations cancel the same expense, the second one finds it
    // ANNULE and is refused.
    db.tenir("depenses", "statut", "numero = ?", {numero});
    const Row depense = db.table("depenses").where("numero", "=", numero).first().value_or(Row());
    if (depense.texte("statut") == "ANNULE") throw ErreurMetier::conflit(tr("Cette dépense est déjà annulée."));
    compta_model::exiger_exercice_ouvert(db, "depenses", depense, {});
    const std::string instant = db.maintenant_serveur(), notes(rogner(depense.texte("notes")));
    const std::string ligne = tr("Annulée : {motif}", {{"motif", motif}});
    // The reason goes on a line of its own under the notes that were there: "Loyer de mars"
    // becomes "Loyer de mars", then "Annulée : doublon".
    db.update("depenses",
              {{"statut", "ANNULE"}, {"notes", notes.empty() ? ligne : notes + "\n" + ligne}, {"date_modification", instant}},
              "id = ?", {depense["id"]});
    for (const Row& paye : tenir_paiements(db, numero)) reprendre(db, paye, numero);
}

void annuler(DatabaseWorker& db, std::string_view numero, std::string_view motif) {
    const Acte acte = reglements_service::exiger_droit(RESSOURCE, "UPDATE");
    const std::string cherche(rogner(numero)), raison(rogner(motif));
    if (raison.empty()) throw ErreurMetier::saisie(tr("Indiquez le motif de l'annulation."), "motif", "requis");
    // An unknown number is refused before a block is opened. The status is judged later, once the
    // row is held.
    if (!db.table("depenses").where("numero", "=", cherche).exists()) throw ErreurMetier::introuvable(tr("Dépense introuvable."));
    db.bloc_repris([&] { annuler_dans_le_bloc(db, cherche, raison); });
    action("Dépense %s annulée : %s", {cherche, raison});
}

// Like note_reglement, a key that isn't translated: annuler_frais compares it with the whole note
// of the expense.
std::string note_frais(std::string_view reglement_numero) {
    return "Frais du transfert : " + std::string(reglement_numero);
}

// Fees that were cancelled by hand are skipped by their status; otherwise annuler_dans_le_bloc
// would refuse them and stop the cancellation of the transfer with them. When nothing matches,
// nothing happens.
void annuler_frais(DatabaseWorker& db, const std::string& reglement_numero, const std::string& motif) {
    for (const Row& frais : db.table("depenses")
                                .select("numero")
                                .where("categorie_code", "=", CATEGORIE_FRAIS)
                                .where("statut", "<>", "ANNULE")
                                .where("notes", "=", note_frais(reglement_numero))
                                .get())
        annuler_dans_le_bloc(db, frais.texte("numero"), motif);
}

// The code is trimmed first. An unknown one gives an empty result and no exception: it is for the
// caller to refuse it, as lire does.
std::optional<Categorie> categorie(DatabaseWorker& db, std::string_view code) {
    const auto row = db.table("categories_depenses").where("code", "=", rogner(code)).first();
    if (!row) return {};
    return Categorie{row->texte("code"), row->texte("libelle")};
}

Categorie creer_categorie(DatabaseWorker& db, std::string_view libelle) {
    // Either right is enough: that of creating categories is used when the user has it, and that
    // of creating expenses otherwise. Someone who enters an expense can thus add the category that
    // it lacks.
    const Acte acte = reglements_service::exiger_droit(
        rbac().can("categories_depenses", "CREATE") ? Ressource("categories_depenses") : RESSOURCE, "CREATE");
    const std::string nom(rogner(libelle));
    if (nom.empty()) throw ErreurMetier::saisie(tr("Donnez un nom à la catégorie."), "libelle", "requis");
    if (nb_caracteres(nom) > 100) throw ErreurMetier::saisie(tr("Le nom de la catégorie est trop long."), "libelle", "long");
    // Case doesn't count: "loyer" gives back the existing "Loyer", with its code and its own
    // spelling. If several match, the lowest id wins.
    for (const Row& row : db.table("categories_depenses").order_by("id").get())
        if (minuscules(row.texte("libelle")) == minuscules(nom)) return {row.texte("code"), row.texte("libelle")};
    BaseModel fiche(db, CATEGORIES_DEPENSES,
                    {{"code", generateur_codes::generer_code_liste(db, "categories_depenses", nom, 12, 3)}, {"libelle", nom}});
    if (!fiche.save()) throw fiche.erreur();
    return {fiche.texte("code"), nom};
}

// As part of a larger operation ------------------------------------------------------------------------------------------

void verifier(DatabaseWorker& db, const Depense& depense) {
    // The values are thrown away; only the refusals matter here.
    lire(db, depense);
}

Numeros reserver(DatabaseWorker& db) {
    // Kept in a variable because the fields of the result are evaluated in their order, which
    // would take the number of the expense first.
    std::string reglement = reglements_service::reserver(db, reglements_model::SENS_SORTIE);  // with the drawer, first
    return {.depense = numerotation::suivant(db, "DEPENSE"), .reglement = std::move(reglement)};
}

// Expects numbers from reserver and a block opened by the caller. The order matters: the expense
// is checked again, the balance is held, then the receipt, the expense and its payment are
// written.
void enregistrer_dans_le_bloc(DatabaseWorker& db, const Numeros& numeros, const Depense& depense) {
    Verifiee v = lire(db, depense);
    tresorerie_service::retenir_solde(db, v.portefeuille, v.montant);
    if (!v.photo.empty()) {
        // The file comes before the row, which carries its path.
        const auto chemin = place_justificatif(db, numeros.depense, ".jpg");
        fichiers::ecrire(chemin, v.photo);
        v.valeurs.mettre("justificatif_chemin", fichiers::en_texte(chemin));
    }
    BaseModel fiche(db, DEPENSES, v.valeurs.mettre("numero", numeros.depense));
    if (!fiche.save()) throw fiche.erreur();
    // The whole amount counts as applied, so ecrire leaves nothing available: 500 paid less 500
    // applied gives 0. The note must be exactly that of note_reglement, or the payment would no
    // longer be found from its expense.
    reglements_service::ecrire(db,
                               {{"numero", numeros.reglement},
                                {"type_reglement", "AUTRE"},
                                {"sens", reglements_model::SENS_SORTIE},
                                {"date_reglement", v.valeurs["date_depense"]},
                                {"mode_paiement_code", v.portefeuille.code},
                                {"montant", v.montant},
                                {"montant_applique", v.montant},
                                {"notes", note_reglement(numeros.depense)}},
                               tiroir(fiche.valeurs()));
}

// Called for whatever payment is being cancelled; one that isn't of type AUTRE, or whose note
// doesn't begin as note_reglement does, is left alone.
void reouvrir(DatabaseWorker& db, const Row& reglement) {
    const std::string debut = note_reglement(""), notes = reglement.texte("notes");
    if (reglement.texte("type_reglement") != "AUTRE" || !notes.starts_with(debut)) return;
    // "Dépense : D-7", followed by a line that says why, gives "D-7". Without a second line, find
    // gives npos; the length stays huge after the subtraction, and substr stops at the end of the
    // text.
    const std::string numero = notes.substr(debut.size(), notes.find('\n') - debut.size());  // then why it was cancelled
    db.tenir("depenses", "statut", "numero = ?", {numero});
    // Only a paid expense goes back to VALIDE. The condition on the status keeps a cancelled one
    // cancelled.
    db.update("depenses", {{"statut", "VALIDE"}, {"date_modification", db.maintenant_serveur()}},
              "numero = ? AND statut = 'PAYE'", {numero});
}

// For the sheet ----------------------------------------------------------------------------------------------------------

/// Money is due for it: "Payée" counts as "Validée" here.
static bool est_due(const Row& depense) {
    const std::string statut = depense.texte("statut");
    return statut == "VALIDE" || statut == "PAYE";
}

/// That of the expense; without any, the one that the options give.
static std::string portefeuille_de(DatabaseWorker& db, const Row& depense) {
    // "AUCUN" counts as no wallet at all. The options of the company come next, and "ESP" serves
    // when they give nothing either.
    std::string mode = depense.texte("mode_paiement_code");
    if (mode.empty() || mode == "AUCUN")
        mode = societe_model::mode_paiement(db, {.type = "DEPENSE", .repli_premier_actif = true});
    return mode.empty() ? "ESP" : mode;
}

/// The payments of an expense that count.
static std::vector<Row> paiements(DatabaseWorker& db, std::string_view depense_numero) {
    // The same choice as tenir_paiements without holding the rows, for answers given outside a
    // block. What is decided from it has to be checked again inside one.
    std::vector<Row> payes;
    for (const std::string& numero : reglements(db, depense_numero))
        if (auto paye = db.table("reglements").where("numero", "=", numero).first(); paye && reglements_model::compte(*paye))
            payes.push_back(std::move(*paye));
    return payes;
}

/// What the only payment of an expense becomes when the expense is corrected; empty when it stays as it is.
static Row correction(const Row& depense, const std::vector<Row>& payes) {
    // With no payment there is nothing to correct, and with several there is no telling which one
    // should change.
    if (payes.size() != 1 || !est_due(depense)) return {};
    const std::string mode = depense.texte("mode_paiement_code");
    // An expense that names no wallet doesn't move its payment: the payment keeps its own.
    const Value reste = mode.empty() || mode == "AUCUN" ? payes.front()["mode_paiement_code"] : Value(mode);
    // A gap of up to DEMI_CENTIME is taken for rounding. An expense corrected from 100 to 120
    // gives 120 both as amount and as applied, so that nothing of the payment becomes available.
    if (std::abs(payes.front().reel("montant") - depense.reel("montant_ttc")) <= DEMI_CENTIME &&
        payes.front()["mode_paiement_code"] == reste)
        return {};
    return {{"montant", depense["montant_ttc"]}, {"montant_applique", depense["montant_ttc"]}, {"mode_paiement_code", reste}};
}

// Runs before the block, because it may ask the user and spend a number. The caller hands the
// result to suivre_fiche, which judges the payments again once they are held.
std::string reserver_paiement(DatabaseWorker& db, std::string_view avant, const Row& depense,
                              const std::function<bool()>& demander, const Accord& accord) {
    // A correction is tried on a copy of the payment, so that missing funds are refused before
    // anything is saved. suivre_fiche works out the same correction again and writes it.
    const std::vector<Row> payes = paiements(db, depense.texte("numero"));
    if (const Row changes = correction(depense, payes); !changes.empty())
        reglements_service::exiger_fonds(db, payes.front(), Row(payes.front()).mettre(changes), accord);
    // Only a change into a due status goes on: VALIDE to PAYE does, while PAYE to VALIDE, or a
    // save that leaves the status alone, stops here.
    if (!est_due(depense) || avant == "PAYE" || avant == depense.texte("statut") || depense.reel("montant_ttc") <= 0) return {};
    const bool d_office = societe_model::options(db)["generation_auto_paiement_depense"].vrai();
    // When the options don't pay by themselves, a payment needs both a question to ask and an
    // expense that becomes PAYE.
    if (!d_office && !(demander && depense.texte("statut") == "PAYE")) return {};
    // The question comes last, so the user is asked only if no payment counts yet and the answer
    // decides something.
    if (!payes.empty() || (!d_office && !demander())) return {};
    tresorerie_service::exiger_fonds(db, portefeuille_de(db, depense), depense.reel("montant_ttc"), accord);
    return reglements_service::reserver(db, reglements_model::SENS_SORTIE);
}

// Must run in the block that saves the expense, with the row as saved. An expense that is no
// longer due has its payments taken back; otherwise its only payment is corrected, or a first one
// is written under the reserved number.
void suivre_fiche(DatabaseWorker& db, const Row& depense, const std::string& numero_reglement, const Accord& accord,
                  std::string_view jour, std::string_view jour_avant) {
    const std::string numero = depense.texte("numero");
    // Held and read afresh: reserver_paiement saw them before the block.
    const std::vector<Row> payes = tenir_paiements(db, numero);
    if (!est_due(depense))
        for (const Row& paye : payes) reprendre(db, paye, numero);
    Row changes = correction(depense, payes);
    // The payment follows the day of the expense only if it bore the old one. When an expense
    // moves from 1 to 5 March, a payment of 1 March moves too, and one of 2 March stays. With the
    // default jour_avant, no dated payment matches.
    const std::string prevu = depense.texte("date_depense").substr(0, 10);
    if (payes.size() == 1 && est_due(depense) && prevu != jour_avant &&
        payes.front().texte("date_reglement").substr(0, 10) == jour_avant)
        for (const char* date : {"date_reglement", "date_valeur"})
            changes.mettre(date, compta_model::jour_de_paiement(db, prevu));
    if (!changes.empty())
        reglements_service::corriger(db, payes.front(), changes,
                                     {.libelle = tr("Correction de la dépense {numero}", {{"numero", numero}}),
                                      .categorie = depense.texte("categorie_code"),
                                      .depense_numero = numero,
                                      .accord = accord});
    // A payment that has appeared since the number was reserved stops a second one from being
    // written. The list also holds those just taken back, so no new payment follows in the same
    // call.
    if (numero_reglement.empty() || !payes.empty()) return;
    reglements_service::Tiroir paye_par = tiroir(depense);
    // The funds are checked again by ecrire, which has to know what the user already agreed to.
    paye_par.accord = accord;
    reglements_service::ecrire(
        db,
        {{"numero", numero_reglement},
         {"type_reglement", "AUTRE"},
         {"sens", reglements_model::SENS_SORTIE},
         {"date_reglement", compta_model::jour_de_paiement(db, jour.empty() ? depense["date_depense"].vue() : jour)},
         {"tiers_id", depense["tiers_id"]},
         {"tiers_nom", depense["beneficiaire"]},
         {"mode_paiement_code", portefeuille_de(db, depense)},
         {"montant", depense["montant_ttc"]},
         {"montant_applique", depense["montant_ttc"]},
         {"notes", note_reglement(numero)}},
        paye_par);
}

// PAYE alone doesn't settle it: without a payment that counts, the money has still to leave. The
// payments are read only in that case.
bool est_a_payer(DatabaseWorker& db, const Row& depense) {
    const std::string statut = depense.texte("statut");
    return statut != "ANNULE" && depense.reel("montant_ttc") > 0 &&
           (statut != "PAYE" || paiements(db, depense.texte("numero")).empty());
}

// What can be refused is tested twice: on a plain read, before a number is spent, and again once
// the expense is held, as another station may have paid it meanwhile.
void payer(DatabaseWorker& db, std::string_view numero, const Accord& accord) {
    const Acte acte = reglements_service::exiger_droit(RESSOURCE, "UPDATE");
    const auto exiger_a_payer = [&](const std::optional<Row>& depense) {
        if (!depense) throw ErreurMetier::introuvable(tr("Dépense introuvable."));
        if (!est_a_payer(db, *depense))
            throw ErreurMetier::conflit(tr("La dépense {numero} n'est plus à payer.", {{"numero", numero}}));
    };
    const auto lire = [&] { return db.table("depenses").where("numero", "=", numero).first(); };
    const auto lue = lire();
    exiger_a_payer(lue);
    // An empty former status and a question that answers yes get the payment through whatever the
    // options say. The status is set on a copy; the row itself changes only in the block.
    const std::string reglement = reserver_paiement(db, "", Row(*lue).mettre("statut", "PAYE"), [] { return true; }, accord);
    db.bloc_repris([&] {
        db.tenir("depenses", "statut", "numero = ?", {numero});
        const auto depense = lire();
        exiger_a_payer(depense);
        BaseModel fiche(db, DEPENSES, *depense);
        fiche.mettre("statut", "PAYE");
        if (!fiche.save()) throw fiche.erreur();
        // Today is given as the day of payment, so an old expense is paid now and not on its own
        // date. No former day is given, so an existing payment isn't moved.
        suivre_fiche(db, fiche.valeurs(), reglement, accord, db.maintenant_serveur());
    });
    action("Dépense %s payée : %s", {numero, nombre_en_texte(lue->reel("montant_ttc"))});
}

std::string ranger_justificatif(DatabaseWorker& db, const std::string& numero, const std::filesystem::path& fichier) {
    // The file keeps its own extension, in lower case: "Scan.PDF" for expense D-7 goes to
    // "D-7.pdf".
    const auto chemin = place_justificatif(db, numero, minuscules(fichiers::en_texte(fichier.extension())));
    // A file that already lies in its place is not copied onto itself. The existence of the target
    // is tested before equivalent, which can fail on a path that isn't there.
    if (!std::filesystem::exists(fichier) || (std::filesystem::exists(chemin) && std::filesystem::equivalent(fichier, chemin)))
        return fichiers::en_texte(fichier);  // a path typed by hand stays as it is
    fichiers_societe::exiger_document(fichier);
    fichiers::ecrire(chemin, fichiers::lire(fichier).value());
    return fichiers::en_texte(chemin);
}

}  // namespace depenses_service

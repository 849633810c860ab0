/*
 * Turns the pieces of a period into journal entries, and ties each entry to its piece by a row of
 * `ecritures_generees` that holds a fingerprint of the lines. `generer` and `analyser` share
 * `passer`, which runs one `Passage` genre by genre: `traiter` compares a piece with its row and
 * posts or replaces the entry, and rows of the period that no piece claims go to `abandonner`. An
 * analysis meets the same checks and refusals, but leaves out the writes to entries and rows. Each
 * piece has its own block, so a refusal or a stop leaves the earlier ones posted.
 */
#include "services/compta/comptabilisation.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "modules/compta_model.h"
#include "services/caisse/tickets_service.h"
#include "services/documents/documents_comptes.h"
#include "services/droits/acte.h"
#include "services/droits/salaires.h"
#include "services/rapports/indicateurs_periodes.h"
#include "utils/affichage.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <openssl/sha.h>

#include <algorithm>
#include <cmath>

namespace comptabilisation {
namespace {

const Journal LOG("services.compta");

constexpr std::int64_t TICKETS_NOMMES = 200;
constexpr std::size_t PAS = 25;  // pieces between two words of progress

/// Tells whether the lines of an entry changed.
std::string empreinte(const std::vector<Row>& lignes) {
    // Amounts enter with two decimals, so noise beyond them changes nothing, while the order of
    // the lines does count. The prints are stored: changing a field, a separator or the "None" of
    // a missing third party makes every old print differ, and the next run would post again what
    // may still change and refuse what is validated or closed.
    std::vector<std::string> textes;
    for (const Row& l : lignes)
        textes.push_back(joindre({l.texte("compte_numero"), nombre_en_texte(l.reel("debit"), 2),
                                  nombre_en_texte(l.reel("credit"), 2), l.texte("journal_code"), l.texte("date_ecriture"),
                                  l.texte("libelle"), l.texte("tiers_type", "None"), l.texte("tiers_id", "None")},
                                 ";"));
    const std::string texte = joindre(textes, "|");
    Octets condense(SHA_DIGEST_LENGTH);
    SHA1(reinterpret_cast<const unsigned char*>(texte.data()), texte.size(), condense.data());
    return crypto::en_hexa(condense);
}

/// Instead of what an entry comes to, for who may not read payslips.
constexpr const char* MONTANT_TU = a_traduire("salaire, montant non montré");
// One such line is enough to hide the amount of the whole entry.
bool est_un_salaire(const std::vector<Row>& lignes) {
    return std::ranges::any_of(lignes, salaires::le_dit);
}

/// The entry under this year and number, as it is in the journal.
struct EnPlace {
    std::int64_t lignes = 0;
    std::string fige = {};  // why it stays as it is; empty when it may change
};
EnPlace en_place(DatabaseWorker& db, const std::string& exercice, const std::string& numero) {
    // An aggregate without GROUP BY gives one row even when nothing matches, hence the bare
    // `value()`.
    const Row compte = db.fetch_one(
                             "SELECT COUNT(*) AS lignes, SUM(CASE est_validee WHEN 1 THEN 1 ELSE 0 END) AS validees"
                             " FROM ecritures_comptables WHERE exercice_code = ? AND numero_piece = ?",
                             {exercice, numero})
                           .value();
    EnPlace etat{compte.entier("lignes")};
    const std::string statut = db.fetch_scalar("SELECT statut FROM exercices_comptables WHERE code = ?", {exercice}).texte();
    // A closed year sets `fige` even when no line stands under this number, so callers look at
    // `lignes` first.
    if (!statut.empty() && statut != "OUVERT")
        etat.fige = tr("son écriture est dans l'exercice clôturé {code}", {{"code", exercice}});
    else if (compte.entier("validees"))
        etat.fige = tr("son écriture est validée");
    return etat;
}

// Both deletions belong in the caller's block: lines left without their row would pass for an
// entry typed by hand, and block the number for the piece.
void retirer(DatabaseWorker& db, const Row& suivi) {
    db.delete_from("ecritures_comptables", "exercice_code = ? AND numero_piece = ?",
                   {suivi["exercice_code"], suivi["numero_piece"]});
    db.delete_from("ecritures_generees", "id = ?", {suivi["id"]});
}

class Passage {
public:
    Passage(DatabaseWorker& db, bool simulation) : db_(db), comptes_(db) { bilan.simulation = simulation; }

    bool passer(Genre genre, const Demande& demande) {
        // Starts with every followed row of the genre, whatever its date. Each piece strikes out
        // its own, and what remains at the end is followed but was not among the pieces read.
        std::map<std::string, Row> suivis;
        for (Row& suivi : db_.fetch_all("SELECT * FROM ecritures_generees WHERE source_type = ?", {pieces_source::code(genre)}))
            suivis.emplace(suivi.texte("source_numero"), std::move(suivi));
        const auto sources = pieces_source::lire(db_, comptes_, genre, demande.debut, demande.fin);
        for (std::size_t i = 0; i < sources.size(); ++i) {
            const std::string& numero = sources[i].numero;
            const auto suivi = suivis.find(numero);
            // Stays true when `traiter` throws: a refused piece still exists, and its entry must
            // not be taken back below as if the piece had gone.
            bool garder = true;
            try {
                garder = traiter(genre, sources[i], suivi == suivis.end() ? nullptr : &suivi->second);
            } catch (const ErreurMetier& e) {
                bilan.refusees.push_back({genre, numero, e.what()});
            } catch (const std::exception& e) {
                LOG.exception(Journal::AVERTISSEMENT, "Comptabilisation de %s %s", {pieces_source::code(genre), numero});
                bilan.refusees.push_back({genre, numero, e.what()});
            }
            if (garder && suivi != suivis.end()) suivis.erase(suivi);
            // Leaving here skips the sweep below, which would take the pieces not yet reached for
            // vanished ones. With 60 pieces, progress is told after 25 and 50, not after the last.
            if (demande.avancer && (i + 1) % PAS == 0 && !demande.avancer(genre, i + 1, sources.size())) return false;
        }
        for (const auto& [numero, suivi] : suivis) {
            const std::string date = suivi.texte("date_piece").substr(0, 10);
            // A row dated outside the period proves nothing by being left over, since only pieces
            // of the period were read.
            if (date < demande.debut || date > demande.fin) continue;
            // An entry whose piece is archived stays and counts as up to date; the others lose
            // theirs.
            pieces_source::est_archivee(db_, genre, numero) ? void(++bilan.a_jour) : abandonner(genre, numero, suivi);
        }
        return true;
    }

    Bilan bilan;

private:
    /// False when the piece no longer calls for the entry that it has.
    bool traiter(Genre genre, const pieces_source::Source& source, const Row* suivi) {
        const ActeLibre acte;  // each piece is a whole
        const auto piece = source.composer();
        // Nothing to post. With a row, false leaves that row in `suivis`, and `abandonner` then
        // takes the entry back; without one, there is nothing to undo.
        if (!piece) {
            if (!suivi) ++bilan.sans_objet;
            return !suivi;
        }
        const std::string nouvelle = empreinte(piece->lignes);
        const bool identique = suivi && suivi->texte("empreinte") == nouvelle;
        const EnPlace actuelle = suivi ? en_place(db_, suivi->texte("exercice_code"), suivi->texte("numero_piece")) : EnPlace();
        // A fixed entry is fine as long as the piece would still give the same lines; otherwise
        // the piece is refused and the journal stays as it is.
        if (actuelle.lignes && !actuelle.fige.empty()) {
            if (!identique) throw RefusPiece(tr("la pièce a changé, mais {raison}", {{"raison", actuelle.fige}}));
            ++bilan.a_jour;
            return true;
        }
        // Throws when the date lies in a closed year or in none, before anything is written.
        const std::string exercice = comptes_.exercice(piece->date);
        const bool meme_place =
            suivi && suivi->texte("exercice_code") == exercice && suivi->texte("numero_piece") == piece->numero;
        // `lignes` matters here: if the lines were deleted from the journal while the row stayed,
        // the print still matches, but the entry has to be posted again.
        if (meme_place && identique && actuelle.lignes) {
            ++bilan.a_jour;
            return true;
        }
        // Added up now, since `retirer` deletes these lines before the report needs their total.
        const double avant = suivi ? debit(*suivi) : 0;
        const bool montrer = salaires::sont_visibles() || !est_un_salaire(piece->lignes);
        // False when another station has posted it since the run began.
        const auto ecrire = [&] {
            // The year is held before the checks that follow, which read again, inside the block,
            // what was first read outside it.
            if (!bilan.simulation) compta_model::tenir_exercice(db_, exercice);
            // For a piece without a row, null has to meet null. A row that appeared, vanished or
            // was replaced since gives another id.
            if (suivie(genre, source.numero) != (suivi ? (*suivi)["id"] : Value())) return false;
            // It may have validated, closed or typed something, too.
            if (suivi)
                if (const EnPlace avant = en_place(db_, suivi->texte("exercice_code"), suivi->texte("numero_piece"));
                    avant.lignes && !avant.fige.empty())
                    throw RefusPiece(tr("la pièce a changé, mais {raison}", {{"raison", avant.fige}}));
            // An entry that moves or is new needs a free number. `ecrites_` serves the simulation
            // above all: if two pieces claim number 12 of the same year, the first has written
            // nothing to the journal, yet the second must be refused as in a real run.
            if (!meme_place && (en_place(db_, exercice, piece->numero).lignes || ecrites_.contains({exercice, piece->numero})))
                throw RefusPiece(tr("une écriture saisie à la main porte déjà ce numéro de pièce"));
            if (bilan.simulation) return true;
            // The old entry goes first, from its own place: for a piece moved from 2025 to 2026,
            // the new lines would not replace those under 2025.
            if (suivi) retirer(db_, *suivi);
            compta_model::remplacer_lignes(db_, exercice, piece->numero, piece->lignes);
            db_.insert("ecritures_generees", {{"source_type", pieces_source::code(genre)},
                                              {"source_numero", source.numero},
                                              {"exercice_code", exercice},
                                              {"numero_piece", piece->numero},
                                              {"date_piece", piece->date},
                                              {"empreinte", nouvelle},
                                              {"date_generation", db_.maintenant_serveur()}});
            return true;
        };
        // A simulation needs no block, as `ecrire` returns before its first write.
        if (!(bilan.simulation ? ecrire() : db_.bloc(ecrire))) {
            ++bilan.a_jour;
            return true;
        }
        ecrites_.insert({exercice, piece->numero});
        for (const std::string& texte : piece->avertissements)
            bilan.avertissements.push_back({genre, source.numero, montrer ? texte : tr(MONTANT_TU)});
        ++(suivi ? bilan.mises_a_jour : bilan.creees);
        // Only a replaced entry is reported as changed; a new one is just counted.
        if (suivi) {
            double apres = 0;
            // Debits alone give the amount, compared to within half a cent. An entry of 1500 that
            // moves to another account keeps its total, so the remark names accounts, date or
            // label instead of two equal amounts.
            for (const Row& l : piece->lignes) apres += l.reel("debit");
            bilan.changees.push_back({genre, source.numero,
                                      !montrer ? tr(MONTANT_TU)
                                      : std::abs(apres - avant) < 0.005
                                          ? tr("{montant}, comptes, date ou libellé", {{"montant", affichage::argent(apres)}})
                                          : tr("{montant} au lieu de {avant}",
                                               {{"montant", affichage::argent(apres)}, {"avant", affichage::argent(avant)}})});
        }
        return true;
    }

    /// What its entry comes to, as it is in the journal.
    double debit(const Row& suivi) {
        return db_
            .fetch_scalar("SELECT SUM(debit) FROM ecritures_comptables WHERE exercice_code = ? AND numero_piece = ?",
                          {suivi["exercice_code"], suivi["numero_piece"]})
            .reel();
    }
    /// The row that follows this source; null without any.
    Value suivie(Genre genre, const std::string& numero) {
        return db_.fetch_scalar("SELECT id FROM ecritures_generees WHERE source_type = ? AND source_numero = ?",
                                {pieces_source::code(genre), numero});
    }

    void abandonner(Genre genre, const std::string& numero, const Row& suivi) {
        const ActeLibre acte;
        std::string fige;
        // The amount and the nature of the lines are read before the block, which may delete them.
        const double avant_retrait = debit(suivi);
        const bool montrer = salaires::sont_visibles() || !est_un_salaire(compta_model::lignes_de_la_piece(
                                                              db_, suivi.texte("exercice_code"), suivi.texte("numero_piece")));
        // A simulation goes through this block too; only `retirer` is left out. The answer is
        // false when the row is no longer the one read at the start, and then nothing is counted.
        const bool la_notre = db_.bloc([&] {
            compta_model::tenir_exercice(db_, suivi.texte("exercice_code"));
            if (suivie(genre, numero) != suivi["id"]) return false;  // another station was quicker
            const EnPlace avant = en_place(db_, suivi.texte("exercice_code"), suivi.texte("numero_piece"));
            // Without any line there is nothing to protect, so the row goes even if its year is
            // closed.
            if (avant.lignes) fige = avant.fige;
            if (fige.empty() && !bilan.simulation) retirer(db_, suivi);
            return true;
        });
        if (!la_notre) return;
        if (fige.empty()) {
            ++bilan.retirees;
            bilan.changees.push_back(
                {genre, numero,
                 tr(montrer ? a_traduire("{montant}, retirés") : MONTANT_TU, {{"montant", affichage::argent(avant_retrait)}})});
        } else {
            bilan.refusees.push_back(
                {genre, numero, tr("la pièce n'est plus à comptabiliser, mais {raison}", {{"raison", fige}})});
        }
    }

    DatabaseWorker& db_;
    // Loaded once for the run: settings changed meanwhile count from the next one.
    const Comptes comptes_;
    std::set<std::pair<std::string, std::string>> ecrites_;  // in this run, by year and number
};

Bilan passer(DatabaseWorker& db, Demande demande, bool simulation) {
    // Days compare as text, so a time has to go: "2026-03-31 18:00:00" becomes "2026-03-31". The
    // minimum keeps `resize` from padding a shorter text with null characters.
    for (std::string* jour : {&demande.debut, &demande.fin}) jour->resize(std::min<std::size_t>(jour->size(), 10));
    if (demande.debut.empty() || demande.fin < demande.debut)
        throw ErreurMetier::saisie(tr("Période invalide : la date de fin doit être postérieure ou égale à la date de début."));
    if (demande.genres.empty()) throw ErreurMetier::saisie(tr("Choisissez au moins un genre de pièce."));
    // In an outer transaction the pieces would no longer stand on their own: its rollback would
    // undo them all, after the report had counted them.
    if (db.in_transaction()) throw std::logic_error("Les écritures ne se génèrent pas dans une transaction ouverte.");
    Passage passage(db, simulation);
    Bilan& bilan = passage.bilan;
    // Stops at the first genre that was interrupted, so the following ones are not started. What
    // is left aside is still listed below.
    bilan.interrompu = !std::ranges::all_of(demande.genres, [&](Genre genre) { return passage.passer(genre, demande); });
    if (demande.genres.contains(Genre::DOCUMENT)) {
        const auto laisser = [&](const std::vector<Row>& pieces, const char* qui) {
            for (const Row& p : pieces)
                bilan.laissees.push_back(
                    {Genre::DOCUMENT, p.texte("numero"),
                     (p.est_vide(qui) ? "" : p.texte(qui) + " — ") + affichage::argent(p.reel("total_ttc"))});
        };
        const auto a_valider = pieces_source::a_valider(db, demande.debut, demande.fin);
        // The count comes from the whole list, whatever is shown of it.
        bilan.a_valider = std::ssize(a_valider);
        laisser(a_valider, "tiers_nom");
        bilan.tickets = tickets_service::non_facturees(db, {.debut = demande.debut, .fin = demande.fin}).nombre;
        // Names at most 200 tickets, while `bilan.tickets` counts them all: of 350 waiting, 350
        // are counted and 200 named.
        if (const auto t = documents_comptes::tickets(db, {demande.debut, demande.fin}); t && bilan.tickets)
            laisser(db.fetch_all("SELECT t.numero, t.client_nom, t.total_ttc FROM tickets_pos t WHERE " + t->sql +
                                     " ORDER BY t.date_ticket, t.id",
                                 t->valeurs, {TICKETS_NOMMES, {}}),
                    "client_nom");
    }
    if (demande.genres.contains(Genre::REGLEMENT)) {
        const auto autre = indicateurs::autre_argent(db, {demande.debut, demande.fin});
        bilan.sans_piece = autre.a_la_main + autre.comptages;
    }
    // `bilan` is a reference into `passage`, so without the move the lists would be copied.
    return std::move(bilan);
}

}  // namespace

Bilan generer(DatabaseWorker& db, const Demande& demande) {
    const Acte acte("ecritures_comptables", "CREATE", tr("Vous n'avez pas le droit de générer des écritures."));
    Bilan bilan = passer(db, demande, false);
    action("Écritures générées du %s au %s : %s créées, %s mises à jour, %s retirées, %s refusées",
           {demande.debut, demande.fin, bilan.creees, bilan.mises_a_jour, bilan.retirees, bilan.refusees.size()});
    return bilan;
}

Bilan analyser(DatabaseWorker& db, const Demande& demande) {
    // Reading rights are enough, as the simulation posts nothing.
    rbac().exiger("ecritures_comptables", "LIST", tr("Vous n'avez pas le droit de consulter les écritures."));
    return passer(db, demande, true);
}

std::map<std::string, std::int64_t> sans_ecriture(DatabaseWorker& db, const std::string& debut, const std::string& fin) {
    auto mois = pieces_source::sans_ecriture(db, debut, fin);
    // A month with counter sales alone gets its key here, starting from zero.
    for (const auto& [m, t] : tickets_service::non_facturees_par_mois(db, {.debut = debut, .fin = fin})) mois[m] += t.nombre;
    return mois;
}

std::pair<std::string, std::string> periode_par_defaut(DatabaseWorker& db) {
    const std::string fin = aujourdhui();
    const auto exercice = db.fetch_one(
        "SELECT date_debut FROM exercices_comptables WHERE statut = 'OUVERT' ORDER BY est_courant DESC, date_debut DESC");
    const std::string debut = exercice ? exercice->texte("date_debut").substr(0, 10) : fin.substr(0, 4) + "-01-01";
    // An open year may begin after today: on 2025-12-20, with a year starting 2026-01-01, the
    // period is that single day and not an inverted one.
    return {std::min(debut, fin), fin};
}

}  // namespace comptabilisation

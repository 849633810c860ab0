#include "services/paie/versements_service.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "utils/langues.h"

#include <regex>

namespace versements_service {

namespace {

constexpr std::string_view MARQUEUR_BULLETIN = "Bulletin de paie : ";
constexpr std::size_t LONGUEUR_NOTES = 255;

/// Letters are bytes here: "é" is two of them, in either case.
const std::regex& periode_notee() {
    static const std::regex motif(
        "p(?:e|é|É)riode\\s*:?\\s*(\\d{4}-\\d{2}-\\d{2})\\s*(?:→|->|–|—|-|à|À|au)\\s*(\\d{4}-\\d{2}-\\d{2})", std::regex::icase);
    return motif;
}

struct Versement {
    std::string numero, bulletin;
    Periode periode;
    double montant;
};
std::vector<Versement> versements(DatabaseWorker& db, std::string_view employe_code, std::string_view exclure) {
    std::vector<Versement> tous;
    for (const Row& row : db.fetch_all("SELECT r.numero, r.montant, r.date_reglement, r.notes FROM employes e"
                                       " JOIN reglements r ON r.tiers_type = 'EMPLOYE' AND r.tiers_id = e.id"
                                       " WHERE e.code = ? AND r.type_reglement = 'PAIEMENT_SALAIRE' AND r.statut <> 'ANNULE'",
                                       {employe_code})) {
        if (row.texte("numero") == exclure) continue;
        const std::string notes = row.texte("notes"), jour = row.texte("date_reglement").substr(0, 10);
        Periode periode = periode_du_reglement(notes);
        if (periode.vide()) periode = {jour, jour};
        tous.push_back({row.texte("numero"), bulletin_du_reglement(notes), periode, row.reel("montant")});
    }
    return tous;
}

double verse(const std::vector<Versement>& versements, const Periode& periode, std::string_view bulletin) {
    double total = 0;
    for (const Versement& v : versements) {
        const bool compte = !v.bulletin.empty()
                                ? v.bulletin == bulletin
                                : !periode.vide() && v.periode.debut <= periode.fin && v.periode.fin >= periode.debut;
        if (compte) total += v.montant;
    }
    return arrondi(total, 2);
}

}  // namespace

// Notes ----------------------------------------------------------------------------------------------------------------

std::string marqueur_bulletin(std::string_view bulletin_numero) {
    return std::string(MARQUEUR_BULLETIN).append(bulletin_numero);
}

std::string bulletin_du_reglement(std::string_view notes) {
    const auto debut = notes.find(MARQUEUR_BULLETIN);
    if (debut == notes.npos) return {};
    std::string_view mot = rogner(notes.substr(debut + MARQUEUR_BULLETIN.size()));
    std::size_t fin = 0;
    while (fin < mot.size() && !longueur_blanc(mot.substr(fin))) ++fin;
    mot = mot.substr(0, fin);
    const auto premier = mot.find_first_not_of(".,;:");
    return premier == mot.npos ? "" : std::string(mot.substr(premier, mot.find_last_not_of(".,;:") - premier + 1));
}

Periode periode_du_reglement(std::string_view notes) {
    std::match_results<std::string_view::const_iterator> trouve;
    if (!std::regex_search(notes.begin(), notes.end(), trouve, periode_notee())) return {};
    return {trouve[1].str(), trouve[2].str()};
}

std::string inscrire_periode(std::string_view notes, const Periode& periode, const std::string& entete) {
    const std::string marqueur = "période " + periode.debut + " → " + periode.fin, texte(rogner(notes));
    std::string nouvelles;
    if (!periode_du_reglement(texte).vide())
        nouvelles = std::regex_replace(texte, periode_notee(), marqueur, std::regex_constants::format_first_only);
    else
        nouvelles = (entete.empty() ? tr("Avance sur salaire") : entete) + " — " + marqueur + (texte.empty() ? "" : "\n" + texte);
    return std::string(premiers_caracteres(nouvelles, LONGUEUR_NOTES));
}

// Sums -----------------------------------------------------------------------------------------------------------------

double Bulletin::solde() const {
    return arrondi(net - deja_verse, 2);
}

double Situation::reste() const {
    return arrondi(net - deja_verse, 2);
}

double montant_deja_verse(DatabaseWorker& db, std::string_view employe_code, const Periode& periode,
                          std::string_view bulletin_numero, std::string_view exclure_reglement) {
    return verse(versements(db, employe_code, exclure_reglement), periode, bulletin_numero);
}

std::vector<Bulletin> bulletins_non_soldes(DatabaseWorker& db, std::string_view employe_code,
                                           std::string_view exclure_reglement) {
    std::vector<Bulletin> dus;
    const auto payes = versements(db, employe_code, exclure_reglement);
    for (const Row& row : db.table("bulletins_paie")
                              .where("employe_code", "=", employe_code)
                              .where("statut", "<>", "ANNULE")
                              .order_by("periode_debut, numero")
                              .get()) {
        Bulletin b{.numero = row.texte("numero"),
                   .periode = {row.texte("periode_debut").substr(0, 10), row.texte("periode_fin").substr(0, 10)},
                   .net = row.reel("salaire_net")};
        b.deja_verse = verse(payes, b.periode, b.numero);
        if (b.solde() > EPS_MONTANT) dus.push_back(std::move(b));
    }
    return dus;
}

Situation situation(DatabaseWorker& db, std::string_view employe_code, const Periode& periode,
                    std::string_view exclure_reglement) {
    Situation s{.periode = periode};
    if (const auto bulletin = db.table("bulletins_paie")
                                  .where("employe_code", "=", employe_code)
                                  .where("statut", "<>", "ANNULE")
                                  .where("periode_debut", "<=", periode.fin)
                                  .where("periode_fin", ">=", periode.debut)
                                  .first()) {
        s.bulletin = bulletin->texte("numero");
        s.net = arrondi(bulletin->reel("salaire_net"), 2);
    } else {
        s.net = arrondi(db.fetch_scalar("SELECT salaire_base FROM employes WHERE code = ?", {employe_code}).reel(), 2);
    }
    s.deja_verse = montant_deja_verse(db, employe_code, periode, s.bulletin, exclure_reglement);
    return s;
}

}  // namespace versements_service

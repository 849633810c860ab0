/*
 * Reports what a session sold and what its drawer holds, and numbers the Z of each register.
 * rapport() starts from resumer(), which resume() also uses, then has lire_ventes, lire_lignes and
 * lire_tiroir complete the same Rapport; the last one needs the status that resumer() set and may
 * replace its expected cash. Z are written in one place, rattraper(), which continues from the
 * highest number of the register, so its callers first hold the register's row. Asking for the
 * report of a closed session can therefore write to the database. avis() stands apart and looks at
 * the gaps of several sessions together.
 */
#include "services/caisse/rapport_caisse.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/reglages_pos.h"
#include "services/caisse/tickets_attente.h"
#include "services/reglements/tresorerie_service.h"
#include "services/societe/modules_optionnels.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <numeric>
#include <span>

namespace rapport_caisse {

namespace {

// These two pieces frame most queries here: joins go between them, and they rely on the alias t.
constexpr const char* VENDUS = " FROM tickets_pos t";
// Carries one placeholder, the session's id, and ends so that further conditions can follow with
// AND. Cancelled tickets are left out.
constexpr const char* DE_LA_SESSION = " WHERE t.session_caisse_id = ? AND t.statut = 'VALIDE'";

// Payments are summed by code before the labels are joined. The left join keeps money paid by a
// mode that has no row any more: its code serves as label, and it does not count as cash.
std::vector<ParMode> par_mode(DatabaseWorker& db, std::int64_t session_id) {
    std::vector<ParMode> modes;
    for (const Row& m :
         db.fetch_all("SELECT v.code, v.montant, m.libelle, m.type_paiement FROM (SELECT p.mode_paiement_code AS code,"
                      " SUM(p.montant) AS montant" +
                          std::string(VENDUS) + " JOIN paiements_tickets_pos p ON p.ticket_id = t.id" + DE_LA_SESSION +
                          " GROUP BY p.mode_paiement_code) v LEFT JOIN modes_paiement m ON m.code = v.code",
                      {session_id}))
        modes.push_back({m.texte("code"), m.texte(m.est_vide("libelle") ? "code" : "libelle"),
                         m.texte("type_paiement") == "ESPECES", arrondi(m.reel("montant"), 2)});
    // Sorted here rather than in SQL, because a label may be the code put in its place.
    std::ranges::sort(modes, [](const ParMode& a, const ParMode& b) { return comparer(a.libelle, b.libelle) < 0; });
    return modes;
}

Resume resumer(DatabaseWorker& db, const Row& session) {
    const std::int64_t id = session.entier("id");
    // An aggregate without GROUP BY returns one row even for a session without tickets, so value()
    // finds one.
    const Row tickets = db.fetch_one(
                              "SELECT COUNT(*) AS tous, SUM(CASE statut WHEN 'ANNULE' THEN 1 ELSE 0 END) AS annules,"
                              " SUM(CASE statut WHEN 'VALIDE' THEN total_ttc ELSE 0 END) AS total FROM tickets_pos"
                              " WHERE session_caisse_id = ?",
                              {id})
                            .value();
    // The float is what should have been there at the opening, so the gap is taken out of what was
    // there: 95 with a gap of -5 gives 100.
    return {.numero = session.texte("numero"),
            .statut = session.texte("statut"),
            .fond_de_caisse = arrondi(session.reel("solde_ouverture") - sessions_caisse::ecart_ouverture(session), 2),
            .ecart_ouverture = sessions_caisse::ecart_ouverture(session),
            .nombre = tickets.entier("tous") - tickets.entier("annules"),
            .annules = tickets.entier("annules"),
            .total_ttc = arrondi(tickets.reel("total"), 2),
            .par_mode = par_mode(db, id),
            .especes_attendues = sessions_caisse::solde(db, id)};
}

// Z ------------------------------------------------------------------------------------------------------------------------

Z lire_z(const Row& z) {
    // Filled by position: the order must follow the fields of Z, or two numbers would change
    // places without an error.
    return {z.entier("numero_z"), z.entier("nb_tickets"), z.reel("total_ttc"), z.reel("cumul_ttc"), z.texte("date_z")};
}

std::optional<Z> z_de(DatabaseWorker& db, std::int64_t session_id) {
    const auto z = db.table("z_caisse_pos").where("session_caisse_id", "=", session_id).first();
    return z ? std::optional(lire_z(*z)) : std::nullopt;
}

// Without any Z the zeros of Z() make the next number 1 and start the running total at nothing.
Z plus_haut(DatabaseWorker& db, const Value& caisse_id) {
    const auto z = db.table("z_caisse_pos").where("caisse_id", "=", caisse_id).order_by("numero_z", "DESC").first();
    return z ? lire_z(*z) : Z();
}

/// Numbers the sessions of a register that closed without their Z, in the order in which they closed: all of them, or the first.
/// One that nobody held sold nothing, and takes none. How many there were.
std::int64_t rattraper(DatabaseWorker& db, const Value& caisse_id, const Page& lesquelles = {}) {
    // Carried through the loop, each session continuing from the one before. The register must be
    // held by the caller, or two stations would start from the same number.
    Z z = plus_haut(db, caisse_id);
    // Any ticket, even a cancelled one, is enough for an automatic session to take a number. The
    // id decides between sessions closed at the same moment, so the order is the same at each
    // call.
    const auto sessions = db.fetch_all(
        "SELECT s.id, s.date_cloture FROM sessions_caisse s WHERE s.caisse_id = ? AND s.statut = 'CLOTUREE'"
        " AND NOT EXISTS (SELECT 1 FROM z_caisse_pos z WHERE z.session_caisse_id = s.id) AND (s.ouverture_automatique = 0"
        " OR EXISTS (SELECT 1 FROM tickets_pos t WHERE t.session_caisse_id = s.id)) ORDER BY s.date_cloture, s.id",
        {caisse_id}, lesquelles);
    for (const Row& session : sessions) {
        const Row ventes =
            db.fetch_one("SELECT COUNT(*) AS nombre, SUM(t.total_ttc) AS total" + std::string(VENDUS) + DE_LA_SESSION,
                         {session["id"]})
                .value();
        // The session's total is rounded before it joins the running total, so the stored figures
        // add up exactly: 1000.00 before and 120.50 sold give 1120.50.
        z.total_ttc = arrondi(ventes.reel("total"), 2);
        z.cumul_ttc = arrondi(z.cumul_ttc + z.total_ttc, 2);
        // Dated from the closing even when written much later; the server's time serves where no
        // closing date was kept.
        db.insert("z_caisse_pos",
                  {{"session_caisse_id", session["id"]},
                   {"caisse_id", caisse_id},
                   {"numero_z", ++z.numero},
                   {"nb_tickets", ventes["nombre"]},
                   {"total_ttc", z.total_ttc},
                   {"cumul_ttc", z.cumul_ttc},
                   {"date_z", session.est_vide("date_cloture") ? Value(db.maintenant_serveur()) : session["date_cloture"]}});
    }
    // Callers that ask for a few at a time compare this with what they asked for, to know whether
    // more may remain.
    return std::ssize(sessions);
}

// Parts of the report --------------------------------------------------------------------------------------------------------

void lire_ventes(DatabaseWorker& db, std::int64_t id, Rapport& r) {
    const Row t = db.fetch_one(
                        "SELECT SUM(t.total_ht) AS brut, SUM(t.total_remise) AS remise, SUM(t.total_taxes) AS taxes,"
                        " MIN(t.numero) AS premier, MAX(t.numero) AS dernier" +
                            std::string(VENDUS) + DE_LA_SESSION,
                        {id})
                      .value();
    // The discount is subtracted from the unrounded sums, so that the result is rounded once.
    r.total_brut_ht = arrondi(t.reel("brut"), 2);
    r.total_remise = arrondi(t.reel("remise"), 2);
    r.total_ht = arrondi(t.reel("brut") - t.reel("remise"), 2);
    r.total_taxes = arrondi(t.reel("taxes"), 2);
    r.premier_ticket = t.texte("premier");
    r.dernier_ticket = t.texte("dernier");
    // Asked apart, since the shared condition keeps valid tickets and leaves cancelled ones out.
    r.montant_annule = arrondi(
        db.fetch_scalar("SELECT SUM(total_ttc) FROM tickets_pos WHERE session_caisse_id = ? AND statut = 'ANNULE'", {id}).reel(),
        2);
    // Several tickets may share one invoice, which is listed once.
    for (const Row& f : db.fetch_all("SELECT DISTINCT t.facture_numero" + std::string(VENDUS) + DE_LA_SESSION +
                                         " AND t.facture_numero IS NOT NULL ORDER BY t.facture_numero",
                                     {id}))
        r.factures.push_back(f.texte("facture_numero"));
}

void lire_lignes(DatabaseWorker& db, std::int64_t id, Rapport& r) {
    // Ends after a join so that each query below can add its own before the condition.
    const std::string lignes = std::string(VENDUS) + " JOIN lignes_tickets_pos l ON l.ticket_id = t.id";
    // Grouped by rate as well as by code: a tax whose rate changed during the session gives two
    // rows.
    for (const Row& x :
         db.fetch_all("SELECT x.taxe_code, x.taux_applique, SUM(x.base_calcul) AS base, SUM(x.montant_taxe) AS montant" + lignes +
                          " JOIN taxes_lignes_tickets_pos x ON x.ligne_ticket_id = l.id" + DE_LA_SESSION +
                          " GROUP BY x.taxe_code, x.taux_applique ORDER BY x.taxe_code, x.taux_applique",
                      {id}))
        r.taxes.push_back(
            {x.texte("taxe_code"), x.reel("taux_applique"), arrondi(x.reel("base"), 2), arrondi(x.reel("montant"), 2)});

    std::map<std::string, Famille> familles;  // several may have one label
    // Quantities are in base units, so 2 cartons of 12 count as 24 along with single units; a
    // missing or zero coefficient counts as 1. An article without family, or no longer in the
    // catalogue, still brings its sales.
    for (const Row& f : db.fetch_all(
             "SELECT f.libelle, SUM(v.quantite) AS quantite, SUM(v.total) AS total FROM (SELECT l.article_code,"
             " SUM(l.quantite * COALESCE(NULLIF(l.coefficient_stock, 0), 1)) AS quantite, SUM(l.total_ligne_ttc) AS total" +
                 lignes + DE_LA_SESSION +
                 " GROUP BY l.article_code) v LEFT JOIN articles a ON a.code = v.article_code"
                 " LEFT JOIN familles_articles f ON f.code = a.famille_code GROUP BY f.libelle",
             {id})) {
        // Rows without label share this one, and may meet a family that really bears it, hence the
        // adding below instead of a plain assignment.
        const std::string libelle = f.est_vide("libelle") ? tr("Sans famille") : f.texte("libelle");
        Famille& famille = familles[libelle];
        famille = {libelle, famille.quantite + f.reel("quantite"), arrondi(famille.total_ttc + f.reel("total"), 2)};
    }
    for (auto& [libelle, famille] : familles) r.familles.push_back(std::move(famille));
    // The map ordered the labels byte by byte; comparer() gives the order shown to the reader.
    std::ranges::sort(r.familles, [](const Famille& a, const Famille& b) { return comparer(a.libelle, b.libelle) < 0; });
}

/// Movements that took each other back: a correction and its mistake, a payment and its cancellation.
double corrections(DatabaseWorker& db, const Value& session_id) {
    struct Deux {
        double entre = 0, sorti = 0;
    };
    // What went in and out under one key, which gathers a movement with those that correct it.
    std::map<std::string, Deux> ensemble;
    std::map<std::int64_t, std::string> cles;
    // Read in the order of the ids so that a mistake has its key before its correction looks for
    // it. Cash from sales is left out, as it has its own totals.
    for (const Row& m :
         db.fetch_all("SELECT id, type_mouvement, montant, mouvement_corrige_id, reglement_numero FROM"
                      " mouvements_caisse WHERE session_caisse_id = ? AND COALESCE(categorie, '') <> ? ORDER BY id",
                      {session_id, poste_de_vente::CATEGORIE})) {
        const auto corrige = cles.find(m.entier("mouvement_corrige_id"));
        // A correction takes the key of what it corrects, so a chain of them stays together.
        // Otherwise the payment's number joins a payment and its cancellation, and failing that a
        // movement stands alone under its id.
        const std::string cle = corrige != cles.end()            ? corrige->second
                                : m.est_vide("reglement_numero") ? m.texte("id")
                                                                 : m.texte("reglement_numero");
        cles[m.entier("id")] = cle;
        (m.texte("type_mouvement") == sessions_caisse::ENTREE ? ensemble[cle].entre : ensemble[cle].sorti) += m.reel("montant");
    }
    double somme = 0;
    // The smaller side is what was taken back: 50 in and 50 out give 50, 50 in and 20 out give 20,
    // and a movement without counterpart gives nothing.
    for (const auto& [cle, deux] : ensemble) somme += std::min(deux.entre, deux.sorti);
    return arrondi(somme, 2);
}

void lire_tiroir(DatabaseWorker& db, const Row& session, Rapport& r) {
    for (const Row& m : db.fetch_all("SELECT type_mouvement, categorie, SUM(montant) AS total FROM mouvements_caisse"
                                     " WHERE session_caisse_id = ? GROUP BY type_mouvement, categorie",
                                     {session["id"]})) {
        const bool vente = m.texte("categorie") == poste_de_vente::CATEGORIE;
        // Sorts each sum into one of four totals by direction and by origin. It is added, not
        // assigned, because several categories end in the same total.
        double& total = m.texte("type_mouvement") == sessions_caisse::ENTREE ? (vente ? r.especes_ventes : r.autres_entrees)
                                                                             : (vente ? r.especes_rendues : r.autres_sorties);
        total = arrondi(total + m.reel("total"), 2);
    }
    // With one side at zero nothing can have been taken back, and the query is spared.
    if (r.autres_entrees != 0 && r.autres_sorties != 0) r.corrige = corrections(db, session["id"]);
    // An open session keeps the expected cash that resumer() just computed, and has neither count
    // nor gap.
    if (r.statut == sessions_caisse::OUVERTE) return;
    // From then on the amount stored at the closing stands in place of the computed one.
    r.especes_attendues = arrondi(session.reel("solde_theorique_fermeture"), 2);
    // Leaves the count and the gap empty, which is not the same as a drawer counted at zero.
    if (session.est_null("solde_reel_fermeture")) return;
    r.especes_comptees = arrondi(session.reel("solde_reel_fermeture"), 2);
    // Negative when money is missing: 95 counted for 100 expected gives -5.
    r.ecart = arrondi(*r.especes_comptees - r.especes_attendues, 2);
}

}  // namespace

// Expected 230, float 100, opening gap -5 and cash sales of 120 leave 15 from elsewhere. Adding
// 0.0 turns a negative zero into a plain one, which would otherwise be shown with a minus sign.
double Resume::autres_mouvements() const {
    double autres = especes_attendues - fond_de_caisse - ecart_ouverture;
    for (const ParMode& mode : par_mode)
        if (mode.especes) autres -= mode.montant;
    return arrondi(autres, 2) + 0.0;
}

Resume resume(DatabaseWorker& db, std::int64_t session_id) {
    return resumer(db, sessions_caisse::lire(db, session_id));
}

void numeroter_les_anciennes(DatabaseWorker& db, const std::function<bool()>& continuer) {
    constexpr std::int64_t ENSEMBLE = 2;  // an old disk looks for their tickets while others wait to sell
    if (!modules_optionnels::module_ouvert(db, Module::POS)) return;
    const ActeLibre acte;
    // A full batch means that more may remain, so three sessions take two passes, of 2 and 1. Each
    // pass is a block of its own, between which other stations can get hold of the register.
    // Stopping halfway leaves no hole, since the next call resumes from the highest number.
    for (const Row& caisse : db.table("caisses").select("id").get())
        while (continuer() && db.bloc_repris([&] {
            // Held before rattraper() reads the highest number, as in enregistrer_z.
            db.tenir("caisses", "libelle", "id = ?", {caisse["id"]});
            return rattraper(db, caisse["id"], {ENSEMBLE, {}}) == ENSEMBLE;
        })) {
        }
}

std::optional<Z> enregistrer_z(DatabaseWorker& db, std::int64_t session_id) {
    const auto session = db.table("sessions_caisse").where("id", "=", session_id).first();
    if (!session || session->texte("statut") != sessions_caisse::CLOTUREE) return {};
    // Once written a Z is read back as it is, without holding the register.
    if (auto z = z_de(db, session_id)) return z;
    const ActeLibre acte;  // it follows from the closing, whoever reads it first
    const Value caisse_id = (*session)["caisse_id"];
    return db.bloc_repris([&] {
        // One station at a time numbers the Z of a register.
        db.tenir("caisses", "libelle", "id = ?", {caisse_id});
        // Without limit, so sessions closed earlier take their numbers first. If another station
        // wrote this Z in the meantime, there is nothing left to add.
        rattraper(db, caisse_id);
        // Still empty for an automatic session without tickets, which rattraper() passes over.
        return z_de(db, session_id);
    });
}

Z dernier_z(DatabaseWorker& db, std::int64_t caisse_id) {
    // A failed reading gives the same zeros as a register without Z.
    return sans_echec("services.caisse.rapport_caisse", Z(), [&] { return plus_haut(db, caisse_id); });
}

Rapport rapport(DatabaseWorker& db, std::int64_t session_id) {
    const Row session = sessions_caisse::lire(db, session_id);
    Rapport r{resumer(db, session)};
    r.caisse_libelle = db.fetch_scalar("SELECT libelle FROM caisses WHERE id = ?", {session["caisse_id"]}).texte();
    r.caissier_login = session.texte("caissier_login");
    r.date_ouverture = session.texte("date_ouverture");
    r.date_fermeture = session.texte("date_fermeture");
    r.date_cloture = session.texte("date_cloture");
    r.cloture_par_login = session.texte("cloture_par_login");
    lire_ventes(db, session_id, r);
    lire_lignes(db, session_id, r);
    lire_tiroir(db, session, r);
    // The total before this session is found by taking its own sales back: 1120.50 less 120.50
    // gives 1000.00.
    if (const auto z = enregistrer_z(db, session_id)) {
        r.numero_z = z->numero;
        r.cumul_ttc = arrondi(z->cumul_ttc, 2);
        r.cumul_precedent = arrondi(z->cumul_ttc - z->total_ttc, 2);
    } else {
        // Without a Z the last one of the register stands for the past, and the sales of this
        // session so far are added to it.
        r.cumul_precedent = arrondi(dernier_z(db, session.entier("caisse_id")).cumul_ttc, 2);
        r.cumul_ttc = arrondi(r.cumul_precedent + r.total_ttc, 2);
    }
    r.afficher_cumul = reglages_pos::lire(db).cumul_origine;
    r.en_attente = tickets_attente::nombre(db, session_id);
    return r;
}

/// What counts found missing or too much, session by session. What is found again in the morning was never missing.
static std::vector<double> ecarts_depuis(DatabaseWorker& db, const std::string& jour) {
    std::vector<double> ecarts;
    std::size_t debut = 0;  // of its register
    Value caisse;
    // The order matters: sessions of one register must follow each other by opening, so that a
    // surplus found in the morning meets the shortage before it.
    for (const Row& s :
         db.table("sessions_caisse").where("date_ouverture", ">=", jour).order_by("caisse_id, date_ouverture, id").get()) {
        // Keeps the search below from reaching the gaps of another register.
        if (s["caisse_id"] != caisse) debut = ecarts.size();
        caisse = s["caisse_id"];
        const double retrouve = std::max(0.0, sessions_caisse::ecart_ouverture(s));
        const auto du_registre = std::span(ecarts).subspan(debut);
        const auto manque = std::find_if(du_registre.rbegin(), du_registre.rend(), [](double ecart) { return ecart < 0; });
        // Goes back to the latest shortage: one of -20 followed by an opening at +20 becomes 0.
        // This writes through a view of ecarts, so it must come before push_back, which may move
        // the elements.
        if (retrouve > 0 && manque != du_registre.rend()) *manque = arrondi(*manque + retrouve, 2);
        // What was found again at the opening is taken out of this session too, or it would count
        // as its surplus.
        ecarts.push_back(arrondi(sessions_caisse::ecart(s) - retrouve, 2));
    }
    // Done last, since debut is a position in this list. Rounding made settled gaps exactly zero.
    std::erase(ecarts, 0);
    return ecarts;
}

std::vector<std::string> avis(DatabaseWorker& db) {
    constexpr int JOURS = 7;
    std::vector<std::string> messages;
    const auto ecarts = ecarts_depuis(db, Date::aujourdhui().plus_jours(-JOURS).texte());
    // Shortages and surpluses offset each other here, while the count keeps both: -20 and 5 are
    // shown as -15 for 2 sessions.
    const double total = std::accumulate(ecarts.begin(), ecarts.end(), 0.0);
    if (const auto n = ecarts.size(); n > 0)
        messages.push_back(tr("Écarts de caisse des {jours} derniers jours : {total} ({n} session(s)).",
                              {{"jours", JOURS}, {"total", affichage::argent(total)}, {"n", n}}));
    // Its floats and entries by hand were counted beside the drawers. The next opening begins with what is in them.
    if (db.table("sessions_caisse").exists() && !db.table("sessions_caisse").where_null("solde_attendu", false).exists())
        if (const double hors = tresorerie_service::hors_tiroirs(db); hors != 0)
            messages.push_back(
                tr("Le portefeuille des espèces et les tiroirs-caisses ne s'accordaient pas : {montant} sont comptés hors des "
                   "tiroirs. Si cet argent n'existe pas, sortez-le par « Transfert », vers le propriétaire.",
                   {{"montant", affichage::argent(hors)}}));
    return messages;
}

}  // namespace rapport_caisse

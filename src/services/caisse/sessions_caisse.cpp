#include "services/caisse/sessions_caisse.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "modules/modeles.h"
#include "modules/pos_model.h"
#include "modules/reglements_model.h"
#include "services/caisse/factures_tickets.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/rapport_caisse.h"
#include "services/caisse/tickets_attente.h"
#include "services/droits/acte.h"
#include "services/societe/modules_optionnels.h"
#include "services/societe/numerotation.h"
#include "utils/affichage.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace sessions_caisse {

static const Journal LOG("services.caisse.sessions_caisse");

namespace {

[[noreturn]] void refuser_introuvable() {
    throw ErreurMetier::introuvable(tr("Session de caisse introuvable."));
}

[[noreturn]] void refuser_deja_active(const BaseModel& caisse) {
    throw ErreurMetier(
        tr("Une session est déjà active sur la caisse « {caisse} » : fermez-la ou clôturez-la avant d'en ouvrir une "
           "nouvelle.",
           {{"caisse", caisse.display_label()}}));
}

/// `refus` has a field "erreurs".
Row sauver(BaseModel fiche, const char* refus) {
    if (!fiche.save()) throw ErreurMetier(tr(refus, {{"erreurs", en_texte(fiche.errors())}}));
    return fiche.valeurs();
}

void exiger_affectation(DatabaseWorker& db, const BaseModel& caisse) {
    if (rbac().is_admin() || db.table("utilisateurs_caisses")
                                 .where("utilisateur_id", "=", rbac().user_id())
                                 .where("caisse_id", "=", caisse.cle())
                                 .exists())
        return;
    throw ErreurMetier(tr("Vous n'êtes pas affecté à la caisse « {caisse} ».", {{"caisse", caisse.display_label()}}));
}

bool gere_les_caisses() {
    return rbac().can("sessions_caisse", "CREATE") || rbac().can("sessions_caisse", "UPDATE");
}

Acte exiger_gestion() {
    return Acte(gere_les_caisses(), tr("Vous n'avez pas le droit de gérer les caisses."));
}

/// For the sessions of a shift.
Acte exiger_service() {
    return rbac().can(poste_de_vente::RESSOURCE, "CREATE") ? Acte(poste_de_vente::RESSOURCE, "CREATE") : exiger_gestion();
}

/// What somebody counted, in coins that exist. A fraction that got in before is no difference.
double compter(DatabaseWorker& db, double especes, double attendu) {
    const Devise devise(db);
    return devise.egal(especes, attendu) ? attendu : devise.arrondir(especes);
}

/// Who counts compares with what he was shown. What was sold since is no difference of the cashier's.
void exiger_attendu(DatabaseWorker& db, const Comptage& comptage, double attendu) {
    if (comptage.especes && comptage.attendu && !Devise(db).egal(*comptage.attendu, attendu))
        throw ComptagePerime(
            tr("La caisse a bougé pendant le comptage : elle devrait contenir {attendu}, et non plus {avant}.\n\nRecomptez les "
               "espèces du tiroir.",
               {{"attendu", affichage::argent(attendu)}, {"avant", affichage::argent(*comptage.attendu)}}));
}

/// A drawer holds something else than it should. The difference is never a movement.
void noter_ecart(DatabaseWorker& db, const Value& session_id, const char* type, double theorique, double compte) {
    sauver({db,
            ECARTS_CAISSE,
            {{"session_caisse_id", session_id},
             {"type_ecart", type},
             {"solde_theorique", theorique},
             {"solde_reel", compte},
             {"ecart", arrondi(compte - theorique, 2)},
             {"utilisateur_login", rbac().current_login()}}},
           a_traduire("Écart de caisse invalide : {erreurs}"));
}

void constater(BaseModel& session, const char* type, double theorique, double compte) {
    noter_ecart(session.db(), session.cle(), type, theorique, compte);
    session.mettre({{"solde_reel_fermeture", compte}, {"solde_reporte", compte}});
}

/// The figures of an open session that ends.
void arreter(BaseModel& session, const char* type, const Comptage& comptage) {
    const double theorique = solde(session.db(), session.cle().entier());
    exiger_attendu(session.db(), comptage, theorique);
    const double avant = arrondi(session["solde_reporte"].reel() - session["solde_theorique_fermeture"].reel(), 2);
    std::optional<double> compte = comptage.especes;
    if (compte) compte = compter(session.db(), *compte, theorique);
    session.mettre({{"solde_theorique_fermeture", theorique},
                    {"solde_reel_fermeture", compte ? Value(*compte) : Value()},
                    {"solde_reporte", theorique}});
    if (compte && *compte != theorique)
        constater(session, type, theorique, *compte);
    else if (avant != 0)  // what an earlier pause had found is taken back now
        noter_ecart(session.db(), session.cle(), type, theorique, theorique);
}

/// The same for one that was paused: it may be counted again.
void recompter(BaseModel& session, const Comptage& comptage) {
    if (!comptage.especes) return;
    // Counted right at last after a wrong count, it leaves a difference of 0, which takes the first one back.
    const double theorique = arrondi(session["solde_theorique_fermeture"].reel(), 2);
    exiger_attendu(session.db(), comptage, theorique);
    const double compte = compter(session.db(), *comptage.especes, theorique);
    const Value& en_pause = session["solde_reel_fermeture"];
    if (compte != (en_pause.est_null() ? theorique : arrondi(en_pause.reel(), 2)))
        constater(session, "CLOTURE", theorique, compte);
    else
        session.mettre("solde_reel_fermeture", compte);
}

Row finir(BaseModel& session, const std::string& notes, const char* refus) {
    if (!notes.empty()) session.mettre("notes_fermeture", notes);
    return sauver(session, refus);
}

/// What somebody answers for when a session begins with more or less than it should: what is missing, and how much of what is
/// found was missing when somebody last counted. The rest is change that was brought.
double ecart_du_fond(DatabaseWorker& db, const Value& caisse_id, double en_plus) {
    if (en_plus <= 0) return en_plus;
    const auto comptee = db.table("sessions_caisse")
                             .where("caisse_id", "=", caisse_id)
                             .where("statut", "=", CLOTUREE)
                             .where_raw("(ouverture_automatique = 0 OR solde_reporte <> solde_theorique_fermeture)")
                             .order_by("date_cloture DESC, id", "DESC")
                             .first();
    if (!comptee) return 0;
    const double manquait =
        comptee->reel("solde_theorique_fermeture") - comptee->reel("solde_reporte") - std::min(0.0, ecart_ouverture(*comptee));
    return std::min(en_plus, std::max(0.0, arrondi(manquait, 2)));
}

/// What moved the drawer while nobody worked in it ends where somebody takes it: he answers for what he counts.
void clore_automatique(DatabaseWorker& db, const Value& caisse_id) {
    const auto active = tenir_active(db, caisse_id);
    if (active && est_automatique(*active))
        db.update(
            "sessions_caisse",
            {{"statut", CLOTUREE}, {"date_cloture", db.maintenant_serveur()}, {"cloture_par_login", rbac().current_login()}},
            "id = ?", {(*active)["id"]});
}

}  // namespace

Question question(DatabaseWorker& db, std::int64_t session_id) {
    return db.table("sessions_caisse").where("id", "=", session_id).limit(1).question();
}

Row lire(DatabaseWorker& db, std::int64_t session_id) {
    if (auto session = db.fetch_one(question(db, session_id))) return std::move(*session);
    refuser_introuvable();
}

void retenir(DatabaseWorker& db, std::int64_t session_id) {
    db.tenir("sessions_caisse", "statut", "id = ?", {session_id});
}

Row tenir(DatabaseWorker& db, std::int64_t session_id) {
    retenir(db, session_id);
    return lire(db, session_id);
}

std::optional<Row> tenir_active(DatabaseWorker& db, const Value& caisse_id) {
    // By its key, as who pauses or closes it does: two stations never wait for each other.
    while (const auto active = pos_model::session_active(db, caisse_id))
        if (Row session = tenir(db, active->entier("id")); session.texte("statut") != CLOTUREE) return session;
    return {};
}

void tenir_caisse(DatabaseWorker& db, const Value& caisse_id) {
    db.tenir("caisses", "libelle", "id = ?", {caisse_id});
}

std::string numero_automatique() {
    return "AUTO-" + crypto::en_hexa(crypto::octets_aleatoires(6));  // what others are writing can't be counted
}

double solde(DatabaseWorker& db, std::int64_t session_id) {
    const auto session = db.fetch_one(
        "SELECT s.solde_ouverture, (SELECT SUM(CASE m.type_mouvement WHEN 'ENTREE' THEN m.montant ELSE -m.montant END)"
        " FROM mouvements_caisse m WHERE m.session_caisse_id = s.id) AS mouvements FROM sessions_caisse s WHERE s.id = ?",
        {session_id});
    if (!session) refuser_introuvable();
    return arrondi(session->reel("solde_ouverture") + session->reel("mouvements"), 2);
}

double solde_reporte(DatabaseWorker& db, const Value& caisse_id) {
    auto derniere = pos_model::session_active(db, caisse_id);
    if (!derniere || !est_automatique(*derniere)) derniere = pos_model::derniere_cloturee(db, caisse_id);
    return derniere ? arrondi(derniere->reel("solde_reporte"), 2) : 0;
}

double attendu(DatabaseWorker& db, const Row& session) {
    return session.texte("statut") == OUVERTE ? solde(db, session.entier("id"))
                                              : arrondi(session.reel("solde_theorique_fermeture"), 2);
}

double contenu(DatabaseWorker& db, const Value& caisse_id) {
    return pos_model::contenu(db, caisse_id);
}

double ecart(const Row& session) {
    const double compte = session.reel("solde_reporte") - session.reel("solde_theorique_fermeture");
    return arrondi(ecart_ouverture(session) + compte, 2);
}

bool est_automatique(const Row& session) {
    return session.vrai("ouverture_automatique") && session.texte("statut") == FERMEE;
}

bool fond_compte(const Row& session) {
    return !session.est_null("ecart_ouverture") || !session.est_vide("date_fermeture");
}

double ecart_ouverture(const Row& session) {
    if (!session.est_null("ecart_ouverture")) return session.reel("ecart_ouverture");
    if (session.est_null("solde_attendu")) return 0;
    return std::min(0.0, arrondi(session.reel("solde_ouverture") - session.reel("solde_attendu"), 2));
}

// Opening ------------------------------------------------------------------------------------------------------------------

Row ouvrir(DatabaseWorker& db, std::int64_t caisse_id, const Ouverture& ouverture) {
    const Acte acte = exiger_service();
    const auto caisse = modeles::par_cle(db, CAISSES, caisse_id);
    if (!caisse) throw ErreurMetier::introuvable(tr("Caisse introuvable."));
    if (!(*caisse)["est_actif"].vrai())
        throw ErreurMetier(tr("La caisse « {caisse} » est désactivée.", {{"caisse", caisse->display_label()}}));
    exiger_affectation(db, *caisse);
    if (const auto active = pos_model::session_active(db, caisse_id); active && !est_automatique(*active))
        refuser_deja_active(*caisse);
    if (ouverture.caissier_login.empty() && rbac().current_login().empty())
        throw ErreurMetier(tr("Aucun caissier connecté : impossible d'ouvrir une session."));
    const std::string numero = numerotation::suivant(db, "SESSION_CAISSE");
    try {
        return inscrire(db, caisse_id, numero, ouverture);
    } catch (const ErreurBase& e) {
        if (e.genre == ErreurBase::DOUBLON || e.genre == ErreurBase::REFUSEE)
            refuser_deja_active(*caisse);  // another station was quicker
        throw;
    }
}

Row inscrire(DatabaseWorker& db, const Value& caisse_id, const std::string& numero, const Ouverture& ouverture) {
    return db.bloc_repris([&] {
        tenir_caisse(db, caisse_id);  // its float is what the very last session left
        if (!ouverture.automatique) clore_automatique(db, caisse_id);
        const double attendu = solde_reporte(db, caisse_id),
                     fond = ouverture.fond ? compter(db, *ouverture.fond, attendu) : attendu,
                     en_plus = arrondi(fond - attendu, 2), ecart = ecart_du_fond(db, caisse_id, en_plus);
        const Row session =
            sauver({db,
                    SESSIONS_CAISSE,
                    {{"numero", numero},
                     {"caisse_id", caisse_id},
                     {"caissier_login", ouverture.caissier_login.empty() ? rbac().current_login() : ouverture.caissier_login},
                     {"solde_attendu", attendu},
                     {"ecart_ouverture", ouverture.fond ? Value(ecart) : Value()},
                     {"solde_ouverture", fond},
                     {"notes_ouverture", ouverture.notes},
                     {"ouverture_automatique", ouverture.automatique}}},
                   a_traduire("Ouverture de session impossible : {erreurs}"));
        if (ouverture.automatique) db.envoyer();  // alone: who is refused here, since another opened one, goes on with that
        if (ecart != 0) noter_ecart(db, session["id"], "OUVERTURE", attendu, arrondi(attendu + ecart, 2));
        tickets_attente::reprendre(db, caisse_id, session["id"]);
        return session;
    });
}

Row compter_fond(DatabaseWorker& db, std::int64_t session_id, double especes) {
    const Acte acte = exiger_service();
    return db.bloc_repris([&] {
        BaseModel session(db, SESSIONS_CAISSE, tenir(db, session_id));
        if (session.texte("statut") != OUVERTE || fond_compte(session.valeurs())) return session.valeurs();
        const double attendu = solde(db, session_id), en_plus = arrondi(compter(db, especes, attendu) - attendu, 2),
                     ecart = ecart_du_fond(db, session["caisse_id"], en_plus);
        session.mettre(
            {{"solde_ouverture", arrondi(session["solde_ouverture"].reel() + en_plus, 2)}, {"ecart_ouverture", ecart}});
        if (ecart != 0) noter_ecart(db, session.cle(), "OUVERTURE", attendu, arrondi(attendu + ecart, 2));
        return sauver(session, a_traduire("Ouverture de session impossible : {erreurs}"));
    });
}

Row preparer_suivante(DatabaseWorker& db, const Value& caisse_id) {
    const Acte acte = exiger_service();
    return db.bloc_repris([&] {
        tenir_caisse(db, caisse_id);
        return suspendre(db, inscrire(db, caisse_id, numero_automatique(), {.automatique = true}).entier("id"));
    });
}

Row rouvrir(DatabaseWorker& db, std::int64_t session_id, const Ouverture& reprise) {
    const Acte acte = exiger_service();
    if (const Row session = lire(db, session_id); est_automatique(session))
        return ouvrir(db, session.entier("caisse_id"), reprise);
    return db.bloc_repris([&] {
        BaseModel session(db, SESSIONS_CAISSE, tenir(db, session_id));
        if (session.texte("statut") != FERMEE)
            throw ErreurMetier(
                tr("Seule une session fermée peut être rouverte (statut actuel : {statut}).", {{"statut", session["statut"]}}));
        session.mettre({{"statut", OUVERTE},
                        {"nb_reouvertures", session["nb_reouvertures"].entier() + 1},
                        {"date_derniere_reouverture", db.maintenant_serveur()},
                        {"reouvert_par_login", rbac().current_login()}});
        return sauver(session, a_traduire("Réouverture impossible : {erreurs}"));
    });
}

// Movements ----------------------------------------------------------------------------------------------------------------

static Value ecrire(DatabaseWorker& db, std::int64_t session_id, const Mouvement& m, bool a_la_main);

std::int64_t enregistrer(DatabaseWorker& db, std::int64_t session_id, const Mouvement& m) {
    const Acte acte = exiger_gestion();
    return ecrire(db, session_id, m, true).entier();
}

Value noter(DatabaseWorker& db, std::int64_t session_id, const Mouvement& m) {
    return ecrire(db, session_id, m, false);
}

static Value ecrire(DatabaseWorker& db, std::int64_t session_id, const Mouvement& m, bool a_la_main) {
    return db.bloc_repris([&] {
        const Row session = tenir(db, session_id);
        if (session.texte("statut") != OUVERTE)
            throw ErreurMetier(tr(
                "Impossible d'enregistrer un mouvement : la session de caisse « {numero} » n'est pas ouverte (statut {statut}).",
                {{"numero", session["numero"]}, {"statut", session["statut"]}}));
        return sauver({db,
                       MOUVEMENTS_CAISSE,
                       {{"session_caisse_id", session_id},
                        {"a_la_main", a_la_main},
                        {"type_mouvement", m.type},
                        {"categorie", m.categorie},
                        {"montant", arrondi(m.montant, 2)},
                        {"libelle", m.libelle},
                        {"beneficiaire", m.beneficiaire},
                        {"mode_paiement", m.mode_paiement},
                        {"mouvement_corrige_id", m.corrige_id ? Value(m.corrige_id) : Value()},
                        {"reglement_numero", m.reglement_numero},
                        {"depense_numero", m.depense_numero},
                        {"utilisateur_login", m.utilisateur_login.empty() ? rbac().current_login() : m.utilisateur_login}}},
                      a_traduire("Mouvement invalide : {erreurs}"))["id"];
    });
}

void noter_en_pause(DatabaseWorker& db, const Row& session, const Mouvement& m) {
    const std::int64_t id = session.entier("id");
    const double change = arrondi(m.type == std::string_view(ENTREE) ? m.montant : -m.montant, 2);
    const auto suivi = [&](const char* colonne) {
        return session.est_null(colonne) ? Value() : Value(arrondi(session.reel(colonne) + change, 2));
    };
    db.bloc_repris([&] {
        db.update("sessions_caisse", {{"statut", OUVERTE}}, "id = ?", {id});  // a drawer moves in an open session alone
        noter(db, id, m);
        db.update("sessions_caisse",
                  {{"statut", FERMEE},
                   {"nb_reouvertures", session.entier("nb_reouvertures") + (session.vrai("ouverture_automatique") ? 1 : 0)},
                   {"solde_theorique_fermeture", suivi("solde_theorique_fermeture")},
                   {"solde_reel_fermeture", suivi("solde_reel_fermeture")},
                   {"solde_reporte", suivi("solde_reporte")}},
                  "id = ?", {id});
    });
}

std::string motif_non_corrigeable(const Row& mouvement) {
    if (mouvement.vrai("a_la_main")) return {};
    if (!mouvement.est_vide("depense_numero"))
        return tr("Cet argent est celui de la dépense {numero} : corrigez ou annulez cette dépense, et la caisse suivra.",
                  {{"numero", mouvement["depense_numero"]}});
    if (!mouvement.est_vide("reglement_numero"))
        return tr("Cet argent est celui du règlement {numero} : corrigez ou annulez ce règlement, et la caisse suivra.",
                  {{"numero", mouvement["reglement_numero"]}});
    if (mouvement.texte("categorie") == poste_de_vente::CATEGORIE)
        return tr("Cet argent est celui d'un ticket : annulez ce ticket, et la caisse suivra.");
    return {};
}

std::int64_t corriger(DatabaseWorker& db, std::int64_t mouvement_id, double montant, Mouvement correction) {
    const Acte acte = exiger_gestion();
    const auto corrige = modeles::par_cle(db, MOUVEMENTS_CAISSE, mouvement_id);
    if (!corrige) throw ErreurMetier::introuvable(tr("Mouvement à corriger introuvable."));
    if (const auto motif = motif_non_corrigeable(corrige->valeurs()); !motif.empty()) throw ErreurMetier(motif);
    const auto reprendre = [&](std::string& champ, const char* colonne) {
        if (champ.empty()) champ = corrige->texte(colonne);
    };
    if (correction.libelle.empty())
        correction.libelle =
            tr("Correction du mouvement #{id} : {libelle}", {{"id", mouvement_id}, {"libelle", (*corrige)["libelle"]}});
    reprendre(correction.categorie, "categorie");
    reprendre(correction.beneficiaire, "beneficiaire");
    reprendre(correction.mode_paiement, "mode_paiement");
    correction.type = corrige->texte("type_mouvement") == ENTREE ? SORTIE : ENTREE;
    correction.montant = montant;
    correction.corrige_id = mouvement_id;
    return enregistrer(db, (*corrige)["session_caisse_id"].entier(), correction);
}

// The end of a shift -----------------------------------------------------------------------------------------------------

Row fermer(DatabaseWorker& db, std::int64_t session_id, const Comptage& comptage) {
    const Acte acte = exiger_service();
    return suspendre(db, session_id, comptage);
}

Row suspendre(DatabaseWorker& db, std::int64_t session_id, const Comptage& comptage) {
    return db.bloc_repris([&] {
        BaseModel session(db, SESSIONS_CAISSE, tenir(db, session_id));
        if (session.texte("statut") != OUVERTE)
            throw ErreurMetier(
                tr("Seule une session ouverte peut être fermée (statut actuel : {statut}).", {{"statut", session["statut"]}}));
        if (!session["ouverture_automatique"].vrai()) tickets_attente::purger(db, session_id);
        arreter(session, "FERMETURE", comptage);
        session.mettre({{"statut", FERMEE}, {"date_fermeture", db.maintenant_serveur()}});
        return finir(session, comptage.notes, a_traduire("Fermeture impossible : {erreurs}"));
    });
}

namespace {

/// Nothing when what was sold meanwhile takes an invoice that was not prepared.
std::optional<Row> tenter_cloture(DatabaseWorker& db, std::int64_t session_id, const Comptage& comptage,
                                  std::vector<factures_tickets::Preparee> factures, std::vector<std::string>& constat) {
    return db.bloc_repris([&]() -> std::optional<Row> {
        BaseModel session(db, SESSIONS_CAISSE, tenir(db, session_id));
        const std::string statut = session.texte("statut");
        if (statut == CLOTUREE)
            throw ErreurMetier::conflit(tr("Cette session est déjà clôturée (statut : {statut}).", {{"statut", statut}}));
        if (!factures_tickets::completer(db, session_id, factures)) return {};
        constat.clear();
        for (const auto& facture : factures) factures_tickets::ecrire(db, facture, {.constat = &constat});
        std::vector<std::string> notes = constat;
        if (!comptage.notes.empty()) notes.insert(notes.begin(), comptage.notes);
        if (!comptage.garder_les_attentes) tickets_attente::purger(db, session_id);
        if (statut == OUVERTE)
            arreter(session, "CLOTURE", comptage);
        else
            recompter(session, comptage);
        session.mettre(
            {{"statut", CLOTUREE}, {"date_cloture", db.maintenant_serveur()}, {"cloture_par_login", rbac().current_login()}});
        return finir(session, joindre(notes, "\n"), a_traduire("Clôture impossible : {erreurs}"));
    });
}

}  // namespace

Row cloturer(DatabaseWorker& db, std::int64_t session_id, const Comptage& comptage, std::vector<std::string>* constat) {
    const Acte acte = exiger_service();
    const Row avant = lire(db, session_id);  // before numbers are taken
    if (avant.texte("statut") == CLOTUREE)
        throw ErreurMetier::conflit(tr("Cette session est déjà clôturée (statut : {statut}).", {{"statut", avant["statut"]}}));
    exiger_attendu(db, comptage, attendu(db, avant));
    std::optional<Row> session;
    std::vector<std::string> oublie;
    while (!session)
        session = tenter_cloture(db, session_id, comptage, factures_tickets::preparer_session(db, session_id),
                                 constat ? *constat : oublie);
    if (!db.in_transaction() && modules_optionnels::module_ouvert(db, Module::POS)) {
        try {
            rapport_caisse::enregistrer_z(db, session_id);
        } catch (const std::exception&) {
            LOG.exception(Journal::ERREUR, "Z de caisse non enregistré");
        }
    }
    return *session;
}

}  // namespace sessions_caisse

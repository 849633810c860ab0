#include "services/postes/messages.h"

#include "base/textes.h"
#include "modules/droits_model.h"
#include "services/droits/acte.h"
#include "utils/crypto.h"
#include "utils/reseau.h"

namespace messages {

/// The row of a message, but for its recipient.
static Row composer(DatabaseWorker& db, std::string_view texte, bool collectif) {
    texte = rogner(texte);
    const Row moi = rbac().user();
    if (texte.empty()) throw MessageRefuse(tr("Le message est vide."));
    if (const auto n = nb_caracteres(texte); n > LONGUEUR_MAX)
        throw MessageRefuse(
            tr("Le message dépasse {limite} caractères ({longueur}).", {{"limite", LONGUEUR_MAX}, {"longueur", n}}));
    if (moi.est_vide("login")) throw MessageRefuse(tr("Expéditeur inconnu."));
    return {{"lot_envoi", crypto::identifiant()},
            {"expediteur_login", moi["login"]},
            {"expediteur_nom", premiers_caracteres(droits_model::nom_complet(moi), 150)},
            {"expediteur_poste", premiers_caracteres(reseau::nom_machine(), 100)},
            {"collectif", collectif},
            {"texte", texte},
            {"date_envoi", db.maintenant_serveur()}};
}

std::vector<Row> correspondants(DatabaseWorker& db) {
    std::vector<Row> liste;
    for (const auto& row :
         db.fetch_all("SELECT login, prenom, nom FROM utilisateurs WHERE est_actif = 1 AND login <> ?", {rbac().current_login()}))
        liste.push_back({{"login", row["login"]}, {"nom", droits_model::nom_complet(row)}});
    std::sort(liste.begin(), liste.end(),
              [](const Row& a, const Row& b) { return comparer(a.texte("nom"), b.texte("nom")) < 0; });
    return liste;
}

void envoyer(DatabaseWorker& db, std::string_view destinataire_login, std::string_view texte) {
    const ActeLibre acte;  // everybody may write to everybody
    Row message = composer(db, texte, false);
    const auto destinataire = rogner(destinataire_login);
    if (destinataire.empty()) throw MessageRefuse(tr("Choisissez un destinataire."));
    db.insert("messages_postes", message.mettre("destinataire_login", premiers_caracteres(destinataire, 50)));
}

std::size_t envoyer_a_tous(DatabaseWorker& db, std::string_view texte) {
    const Acte acte(rbac().is_admin(), tr("Seul un administrateur peut envoyer un message à tous."));
    Row message = composer(db, texte, true);
    const auto destinataires = correspondants(db);
    if (destinataires.empty()) throw MessageRefuse(tr("Il n'y a aucun autre utilisateur à qui écrire."));
    db.bloc([&] {
        for (const auto& d : destinataires) db.insert("messages_postes", message.mettre("destinataire_login", d["login"]));
    });
    return destinataires.size();
}

std::vector<Row> non_lus(DatabaseWorker& db) {
    return db.fetch_all("SELECT * FROM messages_postes WHERE destinataire_login = ? AND date_lecture IS NULL ORDER BY id",
                        {rbac().current_login()});
}

std::map<std::string, std::int64_t> compte_non_lus(DatabaseWorker& db) {
    std::map<std::string, std::int64_t> comptes;
    for (const auto& row : non_lus(db)) ++comptes[row.texte("expediteur_login")];
    return comptes;
}

std::vector<Row> conversation(DatabaseWorker& db, std::string_view autre, std::int64_t limite) {
    const std::string moi = rbac().current_login();
    auto fil = db.fetch_all(
        "SELECT * FROM messages_postes WHERE (expediteur_login = ? AND destinataire_login = ? AND collectif = 0)"
        " OR (expediteur_login = ? AND destinataire_login = ?) ORDER BY id DESC",
        {moi, autre, autre, moi}, {limite, {}});
    std::reverse(fil.begin(), fil.end());
    for (Row& message : fil) message.mettre("de_moi", message.texte("expediteur_login") == moi);
    return fil;
}

std::int64_t marquer_lus(DatabaseWorker& db, std::string_view expediteur) {
    const ActeLibre acte;  // his own
    std::string sql =
        "UPDATE messages_postes SET date_lecture = " + db.now_expr() + " WHERE destinataire_login = ? AND date_lecture IS NULL";
    Params params = {rbac().current_login()};
    if (!expediteur.empty()) {
        sql += " AND expediteur_login = ?";
        params.push_back(expediteur);
    }
    return db.execute(sql, params);
}

std::vector<Row> envois_collectifs(DatabaseWorker& db, std::int64_t limite) {
    auto envois = db.fetch_all(
        "SELECT lot_envoi, MIN(texte) AS texte, MIN(date_envoi) AS date_envoi, COUNT(*) AS destinataires,"
        " COUNT(date_lecture) AS lus FROM messages_postes WHERE expediteur_login = ? AND collectif = 1"
        " GROUP BY lot_envoi ORDER BY MIN(id) DESC",
        {rbac().current_login()}, {limite, {}});
    std::reverse(envois.begin(), envois.end());
    return envois;
}

std::vector<Row> lecteurs(DatabaseWorker& db, std::string_view lot_envoi) {
    return db.fetch_all(
        "SELECT destinataire_login AS login, date_lecture FROM messages_postes WHERE lot_envoi = ? ORDER BY destinataire_login",
        {lot_envoi});
}

}  // namespace messages

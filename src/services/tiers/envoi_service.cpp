/*
 * Prepares what a company writes to its clients and suppliers, and sends it. A station's mail
 * settings live in its preferences file and the password in the credential store, under a key
 * computed from those settings. message_document and message_relance check the right to consult,
 * gather their lines and let composer add the greeting, the signature and the party's address and
 * phone. The caller can then pass the text to envoyer_courriel, which checks the settings, sends
 * and logs, or to lien_whatsapp, which builds an address and logs nothing. Refusals meant for the
 * user are thrown as EnvoiError.
 */
#include "services/tiers/envoi_service.h"

#include "base/dates.h"
#include "base/ini.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/trousseau.h"
#include "config/user_prefs.h"
#include "db/query_builder.h"
#include "modules/devise.h"
#include "modules/reste_a_payer.h"
#include "modules/societe_model.h"
#include "services/droits/rbac.h"
#include "services/rapports/indicateurs_echeances.h"
#include "services/societe/montants.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <map>
#include <span>

namespace envoi_service {

static const Journal LOG("services.reglements.envoi_service");

// The settings of this station -----------------------------------------------------------------------------------------

const std::vector<Securite> SECURITES = {
    {"STARTTLS", a_traduire("STARTTLS (port 587)"), 587, smtp::Securite::STARTTLS},
    {"SSL", a_traduire("SSL / TLS (port 465)"), 465, smtp::Securite::TLS},
    {"AUCUNE", a_traduire("Aucune (port 25)"), 25, smtp::Securite::AUCUNE},
};

namespace {

constexpr const char* SECTION = "courriel";

/// As `plier` writes their names.
constexpr std::pair<std::string_view, const char*> INDICATIFS[] = {
    {"gabon", "241"},      {"cameroun", "237"}, {"senegal", "221"},    {"cote d'ivoire", "225"},
    {"benin", "229"},      {"togo", "228"},     {"mali", "223"},       {"burkina faso", "226"},
    {"niger", "227"},      {"guinee", "224"},   {"tchad", "235"},      {"centrafrique", "236"},
    {"congo", "242"},      {"rdc", "243"},      {"madagascar", "261"}, {"republique democratique du congo", "243"},
    {"mauritanie", "222"}, {"comores", "269"},  {"djibouti", "253"},   {"republique centrafricaine", "236"},
    {"burundi", "257"},    {"rwanda", "250"},   {"maroc", "212"},      {"guinee equatoriale", "240"},
    {"algerie", "213"},    {"tunisie", "216"},  {"france", "33"},      {"republique du congo", "242"},
};

// Null for a code that is not in the table. The comparison is exact, so lire_reglages puts the
// stored code in capitals before it asks.
const Securite* securite(std::string_view code) {
    const auto trouvee = std::ranges::find(SECURITES, code, &Securite::code);
    return trouvee == SECURITES.end() ? nullptr : &*trouvee;
}

// Tests the ASCII range itself, so the locale plays no part: "+241 77-12" gives "2417712".
std::string chiffres(std::string_view texte) {
    std::string seuls;
    std::ranges::copy_if(texte, std::back_inserter(seuls), [](char c) { return c >= '0' && c <= '9'; });
    return seuls;
}

/// One address, whole: "nom@domaine.pays".
bool est_adresse(std::string_view texte) {
    // The first @ parts the name from the domain. A second one would fall in the domain, where the
    // last test refuses it.
    const auto arobase = texte.find('@');
    if (arobase == 0 || arobase == texte.npos) return false;
    // Blanks and control characters are refused wherever they stand. The cast matters where char
    // is signed: a byte of an accented letter would be negative there, and so less than a space.
    for (std::size_t i = 0; i < texte.size(); ++i)
        if (longueur_blanc(texte.substr(i)) || static_cast<unsigned char>(texte[i]) < ' ') return false;
    const std::string_view domaine = texte.substr(arobase + 1);
    // Searching from index 1 leaves at least one character before the dot: ".fr" finds none and is
    // refused. "b." finds one at 1, but 1 + 1 is not less than its size of 2, so it is refused
    // too.
    const auto point = domaine.find('.', 1);
    return point != domaine.npos && point + 1 < domaine.size() && domaine.find_first_of("@") == domaine.npos &&
           texte.find_first_of(",;<>") == texte.npos;
}

// Throws at the first setting that is wrong. Both the saving and the sending go through here, so
// settings edited by hand in the file are checked as well before they serve.
void verifier(const Reglages& r) {
    const auto refuser = [](const std::string& motif) { throw EnvoiError(motif); };
    if (!securite(r.securite)) refuser(tr("Sécurité de connexion inconnue."));
    if (r.indicatif.size() > 4 || chiffres(r.indicatif) != r.indicatif)
        refuser(tr("L'indicatif du pays est un nombre de 1 à 4 chiffres."));
    // Without server, sender or user, mail is simply not set up, and that is accepted: a station
    // may keep nothing but its calling code for phone numbers. Whoever sends must therefore still
    // ask courriel_regle.
    if (r.hote.empty() && r.expediteur.empty() && r.utilisateur.empty()) return;
    if (r.hote.empty()) refuser(tr("Indiquez le serveur d'envoi (SMTP)."));
    if (r.port < 1 || r.port > 65535) refuser(tr("Le port va de 1 à 65535."));
    if (!est_adresse(r.expediteur)) refuser(tr("Indiquez l'adresse e-mail de l'expéditeur."));
}

// Saving and sending must compute the same key, or the password is not found. The case of the host
// and of the login does not count, and the sender stands in for an empty login: host "Smtp", port
// 587 and user "Jean" give "SMTP|smtp|587||JEAN". Another host, port or login therefore means
// another password. The empty fourth part belongs to the key: dropping it would lose the passwords
// already stored.
std::string cle_secrete(const Reglages& r) {
    return joindre({"SMTP", minuscules(r.hote), std::to_string(r.port), "",
                    majuscules(r.utilisateur.empty() ? r.expediteur : r.utilisateur)},
                   "|");
}

}  // namespace

Reglages lire_reglages() {
    Reglages r;
    try {
        const FichierIni ini = FichierIni::lire(fichier_preferences());
        if (!ini.contient(SECTION)) return r;
        r.securite = majuscules(ini.texte(SECTION, "securite"));
        // An absent or unknown code becomes that of the first entry. This has to come before the
        // port is read, since the default port is taken through the pointer that securite returns:
        // "SSL" without a port gives 465.
        if (!securite(r.securite)) r.securite = SECURITES.front().code;
        r.port = ini.entier(SECTION, "port").value_or(securite(r.securite)->port);
        for (const auto& [cle, valeur] :
             {std::pair("hote", &r.hote), {"utilisateur", &r.utilisateur}, {"expediteur", &r.expediteur}, {"nom", &r.nom}})
            *valeur = ini.texte(SECTION, cle);
        // Cleans what was typed by hand, such as "+241", into the bare digits that verifier
        // demands.
        r.indicatif = chiffres(ini.texte(SECTION, "indicatif"));
        return r;
    } catch (const std::exception&) {
        // A failure halfway drops what was already read: the caller gets plain defaults, not a
        // mixture of both.
        LOG.exception(Journal::AVERTISSEMENT, "Réglages d'envoi illisibles");
        return {};
    }
}

void enregistrer_reglages(const Reglages& r, const std::optional<std::string>& mot_de_passe) {
    // Checked before the file is touched, so refused settings leave the former ones in place.
    verifier(r);
    FichierIni::modifier(fichier_preferences(), [&](FichierIni& ini) {
        for (const auto& [cle, valeur] : {std::pair("hote", r.hote),
                                          {"port", std::to_string(r.port)},
                                          {"securite", r.securite},
                                          {"utilisateur", r.utilisateur},
                                          {"expediteur", r.expediteur},
                                          {"nom", r.nom},
                                          {"indicatif", r.indicatif}})
            ini.mettre(SECTION, cle, valeur);
    });
    // The password is filed under the new settings. Without a server it is not stored, since
    // nothing could be sent with it.
    if (mot_de_passe && !r.hote.empty()) trousseau::retenir(cle_secrete(r), *mot_de_passe);
    action("Réglages d'envoi par e-mail modifiés (serveur %s)", {r.hote.empty() ? "—" : r.hote});
}

// Messages ---------------------------------------------------------------------------------------------------------------

namespace {

// The author is the creator of the document, passed on to the rights check. A reminder covers
// several documents and gives none.
void exiger_consultation(const std::string& auteur = {}) {
    rbac().exiger("entetes_documents", "LIST", tr("Vous n'avez pas le droit de consulter les pièces."), auteur);
}

/// Without the dash that a company without a name would leave.
std::string sujet(const std::string& texte) {
    // The dash takes several bytes in UTF-8, hence its measured size and not 1. Trimming again
    // after each cut uncovers a further dash: "Rappel — " becomes "Rappel". The view points into
    // the argument, so it is copied on return.
    std::string_view propre = rogner(texte);
    while (propre.ends_with("—")) propre = rogner(propre.substr(0, propre.size() - std::string_view("—").size()));
    return std::string(propre);
}

}  // namespace

std::string societe(DatabaseWorker& db) {
    return std::string(rogner(societe_model::parametres(db).texte("raison_sociale")));
}

/// "F12", or "F12 (Cahier 214)" for one that the client knows by another name too.
static std::map<std::int64_t, std::string> noms_des_factures(DatabaseWorker& db, std::span<const Row> factures) {
    // The rows received lack the client's own reference, so the invoices are read again, in one
    // query for all of them and not one for each line.
    Params cles;
    for (const Row& f : factures) cles.push_back(f["id"]);
    std::map<std::int64_t, std::string> noms;
    for (const Row& f : db.find_in("entetes_documents", "id", cles)) {
        const std::string reference(rogner(f.texte("reference_externe")));
        noms[f.entier("id")] = f.texte("numero") + (reference.empty() ? "" : " (" + reference + ")");
    }
    return noms;
}

std::string montant(DatabaseWorker& db, double montant) {
    return Montants(db).avec_devise(montant);
}

std::vector<std::string> detailler(DatabaseWorker& db, const std::vector<Row>& factures, double credit) {
    constexpr std::size_t DETAILLEES = 10;
    double total = 0;
    // Adds up all the invoices, not just those that get a line. With twelve of them, ten are
    // detailed, a line mentions 2 others, and the total covers the twelve.
    for (const Row& f : factures) total += f.reel("montant_restant");
    std::vector<std::string> lignes;
    const std::span detaillees(factures.data(), std::min(factures.size(), DETAILLEES));
    auto noms = noms_des_factures(db, detaillees);
    // A row without an id is no invoice but a returned cheque or an excess refund, so it has
    // neither number nor due date to show. The names are looked up by id, for the detailed rows
    // alone.
    for (const Row& facture : detaillees)
        lignes.push_back(facture.est_vide("id") ? tr("- chèque impayé ou somme rendue en trop, le {date} : {montant}",
                                                     {{"date", fmt_date(facture.texte("date_document"))},
                                                      {"montant", montant(db, facture.reel("montant_restant"))}})
                                                : tr("- {numero} du {date}, échue le {echeance} : {montant}",
                                                     {{"numero", noms[facture.entier("id")]},
                                                      {"date", fmt_date(facture.texte("date_document"))},
                                                      {"echeance", fmt_date(facture.texte("echeance"))},
                                                      {"montant", montant(db, facture.reel("montant_restant"))}}));
    if (factures.size() > DETAILLEES) lignes.push_back(tr("- et {n} autres factures", {{"n", factures.size() - DETAILLEES}}));
    lignes.emplace_back();
    // A credit that is a mere rounding residue gets no line. Two invoices of 100 and 50 with a
    // credit of 30 show the 30 to deduct, then a total of 120.
    if (credit > DEMI_CENTIME)
        lignes.push_back(tr("Avances et avoirs à déduire : {montant}", {{"montant", montant(db, credit)}}));
    lignes.push_back(tr("Total dû : {montant}", {{"montant", montant(db, total - credit)}}));
    return lignes;
}

Message composer(DatabaseWorker& db, const Row& tiers, const std::string& objet, std::vector<std::string> lignes) {
    // Any type but CLIENT is looked up among the suppliers. When no record is found, the message
    // is still composed, with address and phone left empty.
    const auto fiche =
        db.table(tiers.texte("tiers_type") == "CLIENT" ? "clients" : "fournisseurs").where("id", "=", tiers["tiers_id"]).first();
    // The first column that is filled wins, so the order of each list is the order of preference:
    // the accounting address before the general one, the mobile before the landlines.
    const auto premier = [&](std::initializer_list<const char*> colonnes) {
        for (const char* colonne : colonnes)
            if (fiche && !fiche->est_vide(colonne)) return std::string(rogner(fiche->texte(colonne)));
        return std::string();
    };
    // The lines were taken by value, so the greeting and the signature are added to this copy and
    // the caller's list stays as it was.
    lignes.insert(lignes.begin(), {tr("Bonjour,"), ""});
    lignes.insert(lignes.end(), {"", tr("Cordialement,"), societe(db)});
    return {.sujet = sujet(objet),
            .corps = joindre(lignes, "\n"),
            .courriel = premier({"email_comptabilite", "email", "contact_email"}),
            .telephone = premier({"mobile", "telephone1", "contact_telephone", "telephone2"}),
            .tiers_nom = tiers.texte("tiers_nom")};
}

Message message_document(DatabaseWorker& db, std::string_view numero) {
    // Held until the function returns, so that every text translated below falls within its scope.
    // It must stay ahead of the first tr.
    const langues::PourImpression langue;
    const auto piece = db.table("entetes_documents").where("numero", "=", numero).first();
    // The right is checked before the absence is reported, so that a user who is refused is not
    // told whether the number exists.
    exiger_consultation(piece ? piece->texte("createur_login") : "");
    if (!piece) throw EnvoiError(tr("Document « {numero} » introuvable.", {{"numero", numero}}));
    const std::string type = piece->texte("type_document");
    // A type without a label in the table is shown by its code, which is not translated.
    const std::string nom = db.fetch_scalar("SELECT libelle FROM types_documents WHERE code = ?", {type}).texte();
    const std::string libelle = nom.empty() ? type : tr(nom);

    std::vector<std::string> lignes = {
        tr("Veuillez trouver ci-joint : {libelle} n° {numero} du {date}, d'un montant de {montant}.",
           {{"libelle", libelle},
            {"numero", numero},
            {"date", fmt_date(piece->texte("date_document"))},
            {"montant", montant(db, piece->reel("total_ttc"))}})};
    // A balance is mentioned for sales invoices alone, and while something remains due. Without a
    // due date the sentence names no deadline.
    if (type == "FACTURE_VENTE" && reste_a_payer::compte(*piece) && reste_a_payer::de(*piece) > 0) {
        const std::string restant = montant(db, piece->reel("montant_restant"));
        lignes.push_back(piece->est_vide("date_echeance")
                             ? tr("Reste à payer : {montant}.", {{"montant", restant}})
                             : tr("Reste à payer : {montant}, à régler avant le {date}.",
                                  {{"montant", restant}, {"date", fmt_date(piece->texte("date_echeance"))}}));
    }
    Message message = composer(
        db, *piece, tr("{libelle} n° {numero} — {societe}", {{"libelle", libelle}, {"numero", numero}, {"societe", societe(db)}}),
        lignes);
    message.document = numero;
    return message;
}

static indicateurs::FiltreEcheances filtre(const Echues& echues, std::int64_t client_id = 0) {
    // One definition of what is late, for the invoices of a client, the list of clients and the
    // check in message_relance. The client 0 stands for all of them.
    return {.jour = echues.aujourdhui.empty() ? aujourdhui() : echues.aujourdhui,
            .perimetre = echues.perimetre,
            .etat = indicateurs::FiltreEcheances::ECHU,
            .tiers_id = client_id};
}

std::vector<Row> factures_echues(DatabaseWorker& db, std::int64_t client_id, const Echues& echues) {
    const auto voulues = filtre(echues, client_id);
    auto factures = indicateurs::factures_ouvertes(db, indicateurs::CLIENT, voulues);
    // Returns are added after the invoices, and message_relance relies on this order. The dates
    // are compared as text, so both must be written in the same form, year first. What falls due
    // on the day itself is not late yet.
    if (echues.perimetre == PerimetreVentes::TOUT)  // a cheque that came back is on no invoice
        for (Row& rendu : indicateurs::rendus_en_trop(db, indicateurs::CLIENT,
                                                      Date::lire(voulues.jour).value_or(Date::aujourdhui()), client_id))
            if (rendu["echeance"].vue() < voulues.jour) factures.push_back(std::move(rendu));
    return factures;
}

std::vector<Row> clients_a_relancer(DatabaseWorker& db, const Echues& echues, std::int64_t limite) {
    auto dus = filtre(echues);
    dus.limite = limite;
    return indicateurs::echeances_par_tiers(db, indicateurs::CLIENT, dus);
}

Message message_relance(DatabaseWorker& db, std::int64_t client_id, const Echues& echues) {
    const langues::PourImpression langue;
    exiger_consultation();
    auto factures = factures_echues(db, client_id, echues);
    // Nothing left can mean two things, and the user has a different task in each. The query asks
    // again without counting advances: if an invoice is late by its own balance, the client has
    // paid but the money is not allocated to it. An invoice without a due date counts from its own
    // date.
    if (factures.empty()) {
        const bool versees = db.table("entetes_documents")
                                 .where("tiers_id", "=", client_id)
                                 .where_raw("type_document = 'FACTURE_VENTE' AND " + reste_a_payer::condition())
                                 .where_raw("COALESCE(date_echeance, date_document) < ?", {filtre(echues).jour})
                                 .exists();
        throw EnvoiError(versees
                             ? tr("Ce client a déjà versé de quoi payer ses factures échues : affectez-leur ce qu'il a versé.")
                             : tr("Ce client n'a aucune facture échue."));
    }
    // The remaining amount ignores unallocated payments, while "du" has them deducted, so the
    // difference is the credit used. An invoice of 100 with 40 paid in advance has 100 and 60: the
    // credit is 40, and detailler ends on 60.
    double credit = 0;
    for (const Row& facture : factures) credit += facture.reel("montant_restant") - facture.reel("du");

    std::vector<std::string> lignes = detailler(db, factures, credit);
    // Returned cheques come last in the list, so its last row is enough to tell whether there is
    // one. The text then speaks of sums and not of invoices.
    lignes.insert(lignes.begin(),
                  {tr(factures.back().est_vide("id")
                          ? a_traduire("Sauf erreur de notre part, les sommes suivantes restent dues à ce jour :")
                          : a_traduire("Sauf erreur de notre part, les factures suivantes restent impayées à ce jour :")),
                   ""});
    lignes.insert(
        lignes.end(),
        {"", tr("Nous vous remercions de bien vouloir procéder à leur règlement. Si celui-ci a été effectué entre-temps, "
                "merci de ne pas tenir compte de ce message.")});
    // composer needs just these three columns, so a row is made up for it. The name comes from the
    // first row, which exists since an empty list was refused above.
    Message message =
        composer(db, {{"tiers_type", "CLIENT"}, {"tiers_id", client_id}, {"tiers_nom", factures.front()["tiers_nom"]}},
                 tr("Rappel de factures impayées — {societe}", {{"societe", societe(db)}}), lignes);
    // Moved last: the lines and the client's name were read from this list.
    message.factures = std::move(factures);
    return message;
}

// Sending ----------------------------------------------------------------------------------------------------------------

std::vector<std::string> adresses(std::string_view texte) {
    std::vector<std::string> toutes;
    // Empty pieces are skipped, so "a;;b," counts two entries. One bad address refuses the whole
    // field, before anything is sent.
    for (const std::string& morceau : decouper(remplacer(texte, ";", ","), ",")) {
        const std::string adresse(rogner(morceau));
        if (adresse.empty()) continue;
        if (!est_adresse(adresse)) throw EnvoiError(tr("« {adresse} » n'est pas une adresse e-mail.", {{"adresse", adresse}}));
        toutes.push_back(adresse);
    }
    if (toutes.empty()) throw EnvoiError(tr("Indiquez l'adresse e-mail du destinataire."));
    return toutes;
}

std::vector<std::string> envoyer_courriel(const Reglages& reglages, const std::optional<std::string>& mot_de_passe,
                                          std::string_view destinataires, std::string_view sujet, const std::string& corps,
                                          const std::vector<smtp::Piece>& pieces, const std::string& objet) {
    // Also guarantees that the security code is known, since its entry is dereferenced below
    // without a test. Settings left blank pass this check, hence the next one.
    verifier(reglages);
    if (!reglages.courriel_regle()) throw EnvoiError(tr("L'envoi par e-mail n'est pas réglé sur ce poste."));
    std::string sujet_net;  // on one line
    // Line breaks and tabs become spaces, then the words are joined again by one space each: a
    // subject typed over two lines comes out as one.
    for (const std::string& ligne : decouper(remplacer(remplacer(remplacer(sujet, "\r", " "), "\n", " "), "\t", " "), " "))
        if (!ligne.empty()) sujet_net += (sujet_net.empty() ? "" : " ") + ligne;
    const smtp::Courriel courriel{.expediteur = reglages.expediteur,
                                  .nom = reglages.nom,
                                  .destinataires = adresses(destinataires),
                                  .sujet = sujet_net,
                                  .corps = corps,
                                  .pieces = pieces};
    // The credential store is read only when no password was given, under the key that
    // enregistrer_reglages used.
    const smtp::Serveur serveur{.hote = reglages.hote,
                                .port = reglages.port,
                                .securite = securite(reglages.securite)->protocole,
                                .utilisateur = reglages.utilisateur,
                                .mot_de_passe = mot_de_passe ? *mot_de_passe : trousseau::lire(cle_secrete(reglages))};
    try {
        auto refusees = smtp::envoyer(serveur, courriel);
        // Logged once the server has answered: a sending that throws leaves no such line.
        tracer_envoi("e-mail", joindre(courriel.destinataires, ", "), objet.empty() ? sujet_net : objet);
        return refusees;
    } catch (const smtp::Echec& e) {
        // Refused credentials and recipients get a sentence of their own. Other failures carry the
        // host and the technical reason.
        throw EnvoiError(
            e.genre == smtp::Echec::IDENTIFICATION ? tr("Le serveur d'envoi refuse l'identifiant ou le mot de passe.")
            : e.genre == smtp::Echec::DESTINATAIRES
                ? tr("Le serveur d'envoi refuse l'adresse du destinataire.")
                : tr("L'e-mail n'a pas pu être envoyé par « {hote} » : {exc}", {{"hote", reglages.hote}, {"exc", e.what()}}));
    }
}

std::string indicatif(DatabaseWorker& db) {
    if (const std::string regle = lire_reglages().indicatif; !regle.empty()) return regle;
    // The table holds folded names and the match is exact, which is why some countries stand there
    // under several names. An unknown country gives an empty code, and numero_whatsapp then
    // demands one in the number.
    const std::string pays = plier(db.fetch_scalar("SELECT pays FROM parametres_societe ORDER BY id").texte());
    const auto connu = std::ranges::find(INDICATIFS, pays, [](const auto& i) { return i.first; });
    return connu == std::end(INDICATIFS) ? "" : connu->second;
}

std::string numero_whatsapp(std::string_view numero, std::string_view indicatif) {
    const std::string pays = chiffres(indicatif), propre(rogner(numero));
    std::string nombre = chiffres(propre);
    // A leading + or 00 says that the country is already there. Otherwise the number is local
    // unless it starts with the code and has at least 8 digits more. With 241, "077 12 34 56"
    // loses its zero and becomes 24177123456; typed again in that form, its 11 digits reach 3 + 8
    // and it is kept. "24112345" is too short for that, and gets the code in front.
    if (!propre.starts_with('+')) {
        if (nombre.starts_with("00")) {
            nombre.erase(0, 2);
        } else if (pays.empty() && !nombre.empty()) {
            throw EnvoiError(
                tr("Ajoutez à « {numero} » l'indicatif de son pays, ou donnez celui de la société dans les réglages d'envoi.",
                   {{"numero", propre}}));
        } else if (!nombre.starts_with(pays) || nombre.size() < pays.size() + 8) {
            // For a number made of zeros the search finds nothing, and the minimum then clears it
            // all. It stays empty, without a code, and is refused below.
            nombre.erase(0, std::min(nombre.find_first_not_of('0'), nombre.size()));
            if (!nombre.empty()) nombre.insert(0, pays);
        }
    }
    // Applies to every path, including numbers typed with +. An empty field ends here too, shown
    // as a dash.
    if (nombre.size() < 9 || nombre.size() > 15)
        throw EnvoiError(
            tr("« {numero} » n'est pas un numéro de téléphone complet.", {{"numero", propre.empty() ? "—" : propre}}));
    return nombre;
}

std::string lien_whatsapp(std::string_view numero, std::string_view texte, std::string_view indicatif) {
    std::string lien = "https://wa.me/" + numero_whatsapp(numero, indicatif) + "?text=";
    for (const unsigned char c : texte) {
        // Works byte by byte, so a UTF-8 letter gives several groups: "é" becomes %C3%A9, and a
        // line break %0A. Testing for ASCII first keeps the locale from letting an accented byte
        // through, and the unsigned type keeps both indexes within 0 to 15.
        if (c < 0x80 && (std::isalnum(c) || c == '_' || c == '.' || c == '-' || c == '~')) {
            lien += static_cast<char>(c);
        } else {
            constexpr const char* HEXA = "0123456789ABCDEF";
            lien += {'%', HEXA[c >> 4], HEXA[c & 15]};
        }
    }
    return lien;
}

// envoyer_courriel calls this itself, so calling it again after an e-mail would log the sending
// twice.
void tracer_envoi(const std::string& canal, const std::string& destinataire, const std::string& objet) {
    action("Envoi par %s à %s : %s", {canal, destinataire, objet});
}

}  // namespace envoi_service

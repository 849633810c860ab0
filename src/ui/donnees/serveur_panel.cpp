/*
 * Shows the Firebird services of this station and starts, stops or restarts the selected one,
 * tests the connection to the base, and in a second panel reports on the memory of a server.
 * Showing the panel calls actualiser(), which reads the services in a thread and hands them to
 * montrer(), which fills both services_ and the list. A row number of the list is an index into
 * services_, so the two must change together. agir() finds its service that way, then refreshes
 * the list whether or not the operation succeeded.
 */
#include "ui/donnees/serveur_panel.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "db/database_worker.h"
#include "db/firebird_client.h"
#include "services/donnees/firebird_admin.h"
#include "services/donnees/memoire_serveur.h"
#include "ui/outils/patienter.h"
#include "utils/langues.h"

#include <algorithm>
#include <thread>

using ui::C;

// The flag makes agir() ask for confirmation first: starting a service cuts nobody off, stopping
// and restarting do. The verbs are stored untranslated and go through tr() when used.
const ServeurPanel::Acte ServeurPanel::DEMARRER{a_traduire("démarrer"), false, firebird_service::start_service};
const ServeurPanel::Acte ServeurPanel::ARRETER{a_traduire("arrêter"), true, firebird_service::stop_service};
const ServeurPanel::Acte ServeurPanel::REDEMARRER{a_traduire("redémarrer"), true, firebird_service::restart_service};

// Unlisted codes are shown raw rather than hidden: "RUNNING" gives "▶ Démarré", "CONTINUE_PENDING"
// comes back as it is, and an empty state gives "?".
static std::string libelle_etat(const std::string& etat) {
    constexpr std::pair<const char*, const char*> ETATS[] = {{"RUNNING", a_traduire("▶ Démarré")},
                                                             {"STOPPED", a_traduire("■ Arrêté")},
                                                             {"START_PENDING", a_traduire("… Démarrage")},
                                                             {"STOP_PENDING", a_traduire("… Arrêt")},
                                                             {"PAUSED", a_traduire("‖ En pause")}};
    for (const auto& [code, libelle] : ETATS)
        if (etat == code) return tr(libelle);
    return etat.empty() ? "?" : etat;
}

ServeurPanel::ServeurPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    constexpr int LARGEUR = 860;
    const int largeur = FromDIP(LARGEUR);
    auto* connexion = new ui::StaticText(this, "", ui::bold(10), C::TEXT);
    // SetLabelText() escapes "&", which a host name or a path may contain and which a label would
    // otherwise take as a shortcut mark. Wrap() breaks the text already set, so it has to come
    // after it.
    connexion->SetLabelText(mode());
    connexion->Wrap(largeur);
    ajouter(connexion);
    auto* droits = new ui::StaticText(this, "", ui::font(10), C::TEXT2);
    droits->SetLabelText(
        tr("Firebird dans les {gestionnaire} de ce poste. Le démarrage et l'arrêt d'un service exigent des droits "
           "administrateur : {elevation} est demandé pour chaque opération.",
           {{"gestionnaire", firebird_service::libelle_gestionnaire()}, {"elevation", firebird_service::libelle_elevation()}}));
    droits->Wrap(largeur);
    ajouter(droits);

    liste_ = new ui::ListCtrl(this, wxLC_REPORT | wxLC_SINGLE_SEL | wxLC_HRULES);
    liste_->AppendColumn("Service", FromDIP(170));
    liste_->AppendColumn("Description", FromDIP(260));
    liste_->AppendColumn("État", FromDIP(110));
    liste_->AppendColumn("Exécutable", FromDIP(300));
    liste_->SetMinSize(FromDIP(wxSize(-1, 150)));
    pile_->Add(liste_, 1, wxEXPAND | wxBOTTOM, FromDIP(MARGE));

    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto bouton = [&](std::string_view libelle, ui::Action action, ui::Habit habit = ui::Habit::SECONDAIRE) {
        rangee->Add(new ui::Button(this, libelle, {.action = std::move(action), .habit = habit}), 0, wxRIGHT, FromDIP(ui::ECART));
    };
    bouton("Actualiser", [this] { actualiser({}); });
    bouton("Démarrer", [this] { agir(DEMARRER); });
    bouton("Arrêter", [this] { agir(ARRETER); }, ui::Habit::DANGER);
    bouton("Redémarrer", [this] { agir(REDEMARRER); });
    bouton("Tester la connexion", [this] { tester(); });
    pile_->Add(rangee, 0, wxBOTTOM, FromDIP(ui::ECART));
    ligne_etat(LARGEUR);
}

// Describes the connection from its parameters alone, without contacting a server. A missing host
// reads as "localhost", and an empty engine folder as not found.
std::string ServeurPanel::mode() const {
    const Row params = db_.conn_params();
    if (!firebird_client::est_embarque(params))
        return tr(
            "Mode SERVEUR : Vernalis se connecte au serveur Firebird « {hote} ». S'il tourne sur ce poste, son service "
            "apparaît ci-dessous.",
            {{"hote", params.texte("host", "localhost")}});
    const auto racine = firebird_client::racine_distribution();
    return tr("Mode EMBARQUÉ : le moteur Firebird est chargé par Vernalis et ouvre directement le fichier .fdb.") + "\n" +
           tr("Aucun serveur n'est nécessaire pour cette base — les services ci-dessous ne la concernent pas.") + "\n" +
           tr("Moteur : {dossier}", {{"dossier", racine.empty() ? tr("introuvable") : fichiers::en_texte(racine)}});
}

void ServeurPanel::actualiser(const std::string& ensuite) {
    dire(tr("Lecture des services…"));
    // The system may take seconds to answer. The thread ends by itself.
    std::thread([=, this, repondre = retours_.reponse()] {
        // The captures with an initialiser are evaluated here, in the thread, so the slow calls
        // are over before repondre() is called. montrer() touches the widgets and so must run only
        // inside the reply, never directly from the thread.
        repondre([=, this, services = firebird_service::list_services(),
                  gbak = fichiers::en_texte(firebird_admin::find_tool("gbak"))] { montrer(services, gbak, ensuite); });
    }).detach();
}

void ServeurPanel::montrer(std::vector<ServiceSysteme> services, const std::string& gbak, const std::string& ensuite) {
    // The name of the selected service has to be read before services_ is replaced, while the row
    // number still matches it.
    const long choisi = liste_->GetNextItem(-1, wxLIST_NEXT_ALL, wxLIST_STATE_SELECTED);
    const std::string nom = choisi < 0 ? "" : services_.at(static_cast<std::size_t>(choisi)).nom;
    services_ = std::move(services);
    liste_->DeleteAllItems();
    long place = 0, ligne = 0;
    for (const auto& service : services_) {
        liste_->InsertItem(ligne, en_wx(service.nom));
        liste_->SetItem(ligne, 1, en_wx(service.libelle));
        liste_->SetItem(ligne, 2, en_wx(libelle_etat(service.etat)));
        liste_->SetItem(ligne, 3, en_wx(service.executable));
        // The selection follows the name, not the row: with C selected in A, B, C, a new list A, C
        // gives place = 1. If the name is gone or nothing was selected, place stays 0 and the
        // first row is taken.
        if (service.nom == nom) place = ligne;
        ++ligne;
    }
    // An empty list has no row 0 to select.
    if (!services_.empty()) liste_->SetItemState(place, wxLIST_STATE_SELECTED, wxLIST_STATE_SELECTED);
    const std::string compte = services_.empty() ? tr("Aucun service Firebird déclaré sur ce poste")
                                                 : tr("{n} service(s) détecté(s)", {{"n", services_.size()}});
    // The outcome of an operation takes precedence over the count and the gbak path, which would
    // otherwise wipe it from the line.
    dire(ensuite.empty() ? compte + "  |  gbak : " + (gbak.empty() ? tr("introuvable") : gbak) : ensuite);
}

void ServeurPanel::agir(const Acte& acte) {
    const long choisi = liste_->GetNextItem(-1, wxLIST_NEXT_ALL, wxLIST_STATE_SELECTED);
    if (choisi < 0)
        return void(boite("Sélectionnez d'abord un service dans la liste.", "Aucun service", wxOK | wxICON_INFORMATION));
    // The name is a copy, so it stays valid for the messages below even if services_ is replaced
    // in the meantime.
    const std::string nom = services_.at(static_cast<std::size_t>(choisi)).nom, libelle = tr(acte.verbe);
    // Only operations that cut connections reach the question, and "No" is its default button, so
    // pressing Enter by reflex stops nothing.
    if (acte.coupe &&
        boite(tr("Le service « {name} » va être arrêté.\nToutes les connexions à ce serveur Firebird (y compris celle de "
                 "Vernalis en mode serveur) seront interrompues.\n\nContinuer ?",
                 {{"name", nom}}),
              "Confirmer", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING) != wxYES)
        return;
    IssueCommande issue;
    ui::patienter(this, tr("Opération « {libelle} » en cours…", {{"libelle", libelle}}),
                  [&](const ui::Avancement&) { issue = acte.lancer(nom); });
    // The message travels through actualiser() because the refresh writes to the same line: said
    // directly, it would be replaced by the reading notice and then by the count.
    if (issue.reussie) return actualiser(tr("✓  Service « {name} » : {libelle} — OK", {{"name", nom}, {"libelle", libelle}}));
    // The list is read again after a failure too, since the state of the service may have changed
    // all the same. The box then gives the full message.
    actualiser(tr("✗  Échec ({libelle}) : {msg}", {{"libelle", libelle}, {"msg", issue.message}}));
    boite(tr("Impossible de {libelle} le service « {name} » :\n\n{msg}",
             {{"libelle", libelle}, {"name", nom}, {"msg", issue.message}}),
          "Erreur", wxOK | wxICON_ERROR);
}

// Failure arrives as text in infos.erreur: when that is empty, the connection succeeded and
// infos.lignes holds the name and value pairs to show. The status line keeps the short result once
// the box is closed.
void ServeurPanel::tester() {
    constexpr const char* TITRE = "Test de connexion";
    const Row params = db_.conn_params();
    const std::string base = firebird_client::dsn(params);
    firebird_admin::Informations infos;
    ui::patienter(this, TITRE, [&](const ui::Avancement&) { infos = firebird_admin::server_info(params); });
    if (!infos.erreur.empty()) {
        dire(tr("✗  Connexion impossible"));
        return void(boite(tr("Connexion à {base} impossible :\n\n{exc}", {{"base", base}, {"exc", infos.erreur}}), TITRE,
                          wxOK | wxICON_ERROR));
    }
    dire(tr("✓  Connexion établie"));
    std::vector<std::string> lignes = {tr("Connexion établie avec {base}", {{"base", base}}), ""};
    for (const auto& [nom, valeur] : infos.lignes) lignes.push_back(tr_valeur(nom, valeur));
    boite(joindre(lignes, "\n"), TITRE, wxOK | wxICON_INFORMATION);
}

MemoireServeurPanel::MemoireServeurPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    ligne_etat(860);
}

// The reading is asked for each time the panel is shown. Its result and its failure both end up in
// the status line, the only thing this panel adds.
void MemoireServeurPanel::a_l_affichage() {
    memoire_.demander(
        db_, memoire_serveur::lire, [this](const MemoireServeur& memoire) { dire(memoire.dire()); },
        [this](const std::string& echec) { dire(echec); });
}

/*
 * Three panels that look after a base and its files: an integrity check, the conversion of an
 * older base file, and the upkeep of article photos and unused files. A button handler asks for
 * consent where files will change, calls the service, under ui::patienter for the check, the
 * conversion and the photos, then shows a report or a summary. Results leave the work function
 * through local variables captured by reference, so they are read only after patienter has
 * returned. The conversion and photo handlers turn exceptions into message boxes.
 */
#include "ui/donnees/maintenance_panels.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "db/firebird_client.h"
#include "images/photos.h"
#include "services/donnees/allegement_photos.h"
#include "services/donnees/copie_base.h"
#include "services/donnees/entretien_base.h"
#include "services/donnees/fichiers_orphelins.h"
#include "services/droits/rbac.h"
#include "ui/outils/patienter.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

VerifierPanel::VerifierPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    paragraphe(
        "Contrôle l'intégrité de la base de données active et compare sa structure et sa version de schéma avec celles "
        "attendues par le logiciel.");
    base_active();
    // Structural validation exists for Firebird alone, so other engines get no box. The label
    // depends on the connection: online for an embedded base, with exclusive access for a server.
    if (db_.est_firebird())
        ajouter(structure_ = new ui::CheckBox(this, firebird_client::est_embarque(db_.conn_params())
                                                        ? "Inclure la validation structurelle (en ligne)"
                                                        : "Inclure la validation structurelle gfix (accès exclusif requis)"));
    bouton("Lancer la vérification…", [this] { verifier(); });
    ligne_etat();
}

void VerifierPanel::verifier() {
    entretien_base::Rapport rapport;
    // The box is read while the capture is made, before the work starts, so the work itself
    // touches no control. The test of structure_ covers the engines for which no box was created.
    ui::patienter(this, "Vérification", [&, structure = structure_ && structure_->GetValue()](const ui::Avancement& avancer) {
        avancer(-1, tr("Vérification en cours…"));
        rapport = entretien_base::verifier(db_, structure);
    });
    dire(tr(rapport.conforme ? a_traduire("✓  Vérification terminée — base conforme")
                             : a_traduire("✗  Anomalies détectées — voir le rapport")));
    montrer_rapport(this, "Rapport de vérification", rapport.texte);
}

ConvertirPanel::ConvertirPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    paragraphe(
        "Met à jour le schéma d'une ancienne base de données (fichier .vnl, .db ou .fdb) vers la version courante du logiciel : "
        "tables "
        "manquantes, vues, triggers et données de référence sont (ré)appliqués. Une copie de sauvegarde du fichier original "
        "est créée automatiquement avant la conversion.");
    fichier_ = choix_fichier("Base de données à convertir :", "Sélectionner la base à convertir",
                             tr("Fichier Vernalis") + " (*.vnl;*.db;*.fdb)|*.vnl;*.db;*.fdb");
    bouton("Convertir…", [this] { convertir(); });
    ligne_etat();
}

// Works on a file chosen by the user, which may or may not be the open base. Without a valid
// choice the question isn't asked, and any answer but yes leaves the file alone.
void ConvertirPanel::convertir() {
    const auto fichier = fichier_choisi(fichier_, "Sélectionnez d'abord un fichier de base de données valide.");
    if (!fichier || boite("Le fichier sélectionné va être mis à jour vers le schéma courant.\nUne sauvegarde sera créée "
                          "automatiquement avant toute modification.\n\nContinuer ?",
                          "Confirmer la conversion", wxYES_NO | wxICON_QUESTION) != wxYES)
        return;
    std::string rapport;
    try {
        ui::patienter(this, "Conversion", [&](const ui::Avancement& avancer) {
            avancer(-1, tr("Conversion en cours…"));
            rapport = entretien_base::convertir(*fichier);
        });
    } catch (const std::exception& e) {
        // Clears the status line, so that the success of an earlier conversion doesn't stay beside
        // this error.
        dire("");
        boite(e.what(), "Erreur", wxOK | wxICON_ERROR);
        return;
    }
    dire(tr("✓  Conversion terminée — voir le rapport"));
    montrer_rapport(this, "Rapport de conversion", rapport);
    // The file just converted may be the one the program has open. What is on screen was then
    // loaded before the conversion, hence the advice to reopen it.
    if (copie_base::est_la_base({db_.moteur(), db_.conn_params()}, *fichier))
        boite(
            "La base convertie est actuellement active dans l'application.\nRedémarrez ou rouvrez la base pour recharger "
            "l'interface.",
            "Base active convertie", wxOK | wxICON_INFORMATION);
}

PhotosPanel::PhotosPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    auto* regle = paragraphe("");
    // The limits come from the constants of photos, so the text follows them if they change.
    // POIDS_MAX is in bytes: 204800 would read as 200 Ko.
    regle->SetLabelText(
        tr("Réduit à {cote} pixels et compresse sous {poids} Ko les photos enregistrées avant cette règle, "
           "proportions gardées. Les fichiers d'origine sont remplacés : sauvegardez le répertoire des fichiers "
           "avant.",
           {{"cote", photos::COTE_MAX}, {"poids", photos::POIDS_MAX / 1024}}));
    // The paragraph was created empty, so its real text has to be wrapped here.
    regle->Wrap(FromDIP(PLI));
    ligne_etat();
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(new ui::Button(this, "Optimiser les photos…", [this] { alleger(); }), 0, wxRIGHT, FromDIP(ui::ECART));
    auto* orphelins = new ui::Button(this, "Fichiers orphelins…", [this] { ecarter(); });
    orphelins->SetToolTip(
        "Les images et documents joints qu'aucun article ne cite plus (article supprimé, fichier remplacé ailleurs…), pour les "
        "écarter dans un dossier à part.");
    rangee->Add(orphelins);
    pile_->Add(rangee);
}

// The conversion to double comes before the division and keeps the fraction: 1572864 bytes give
// 1.5, where integers would give 1.
static std::string en_mo(std::uintmax_t octets) {
    return affichage::quantite(static_cast<double>(octets) / (1024 * 1024), 1);
}

// Counts photos and orphans again and writes the result in the status line. Besides the first
// display of the page, alleger and ecarter call it after their work, since both change these
// figures.
void PhotosPanel::a_l_affichage() {
    dire("");
    compte_.demander(
        db_,
        [](DatabaseWorker& db) {
            // Declared outside the guarded block and extended step by step: if the search for
            // orphans throws, the photo count is already in it.
            std::string etat;
            sans_echec("ui.donnees", [&] {
                const auto photos = allegement_photos::inventaire(db);
                etat = tr("{n} photo(s), {mo} Mo", {{"n", photos.presentes}, {"mo", en_mo(photos.octets)}});
                // With 120 photos cited and 117 present, 3 are reported as not found; a difference
                // of zero adds nothing.
                if (const auto n = photos.citees - photos.presentes) etat += tr(" — {n} fichier(s) introuvable(s)", {{"n", n}});
                if (const auto n = fichiers_orphelins::chercher(db).size())
                    etat += tr(" — {n} fichier(s) orphelin(s)", {{"n", n}});
            });
            return etat;
        },
        [this](const std::string& etat) { dire(etat); });
}

// Counts first, so that the question can state how many photos are concerned and their weight, and
// so that nothing is asked when there are none. "No" is the default button because the originals
// are replaced.
void PhotosPanel::alleger() {
    constexpr const char* TITRE = "Photos des articles";
    allegement_photos::Bilan bilan;
    try {
        const auto photos = allegement_photos::inventaire(db_);
        if (!photos.presentes) return void(boite("Aucune photo d'article à optimiser.", TITRE, wxOK | wxICON_INFORMATION));
        if (boite(tr("Examiner {n} photo(s) ({mo} Mo) et remplacer celles qui dépassent les limites par une version réduite "
                     "?\n\nL'opération ne se défait pas : sauvegardez d'abord le répertoire des fichiers.",
                     {{"n", photos.presentes}, {"mo", en_mo(photos.octets)}}),
                  TITRE, wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION) != wxYES)
            return;
        ui::patienter(
            this, TITRE,
            [&](const ui::Avancement& avancer) {
                // The answer of avancer is passed back to the service, which is how an
                // interruption by the user reaches it. With 49 of 200 done, the bar gets 24 and
                // the text says photo 50 of 200.
                bilan = allegement_photos::alleger(db_, [&](std::size_t faites, std::size_t total) {
                    return avancer(static_cast<int>(faites * 100 / total),
                                   tr("Photo {i} sur {n}", {{"i", faites + 1}, {"n", total}}));
                });
            },
            ui::Attente::INTERRUPTIBLE);
    } catch (const DroitRefuse& e) {
        // A refused right is shown in its own words as a warning, apart from the general handler,
        // which announces a failure.
        return void(boite(e.what(), TITRE, wxOK | wxICON_WARNING));
    } catch (const std::exception& e) {
        return void(boite(tr("L'optimisation a échoué :\n{exc}", {{"exc", e.what()}}), TITRE, wxOK | wxICON_ERROR));
    }
    a_l_affichage();
    std::vector<std::string> lignes = {
        tr("Photos examinées : {n}", {{"n", bilan.examinees}}), tr("Optimisées : {n}", {{"n", bilan.allegees}}),
        tr("Déjà dans les limites : {n}", {{"n", bilan.inchangees}}),
        tr("Poids : {avant} Mo → {apres} Mo", {{"avant", en_mo(bilan.avant)}, {"apres", en_mo(bilan.apres)}})};
    // These lines appear only when there is something to say. Failures on single photos also turn
    // the icon into a warning, while an interruption doesn't.
    if (bilan.absentes) lignes.push_back(tr("Fichiers introuvables : {n}", {{"n", bilan.absentes}}));
    if (bilan.echecs) lignes.push_back(tr("Non traitées (voir le journal) : {n}", {{"n", bilan.echecs}}));
    if (bilan.interrompu) lignes.push_back(tr("Interrompue : le reste n'a pas été examiné."));
    boite(joindre(lignes, "\n"), TITRE, wxOK | (bilan.echecs ? wxICON_WARNING : wxICON_INFORMATION));
}

void PhotosPanel::ecarter() {
    constexpr const char* TITRE = "Fichiers orphelins";
    // Limits the list in the question, not the work: with 30 orphans, 12 are named, the last line
    // says 18 others, and all 30 are set aside. The total weight counts them all too.
    constexpr std::size_t MONTRES = 12;
    try {
        const auto orphelins = fichiers_orphelins::chercher(db_);
        if (orphelins.empty())
            return void(boite("Aucun fichier orphelin : chaque image et chaque document du dossier sert à un article.", TITRE,
                              wxOK | wxICON_INFORMATION));
        std::vector<std::string> lignes;
        std::uintmax_t octets = 0;
        for (const auto& f : orphelins) {
            octets += f.octets;
            if (lignes.size() < MONTRES)
                lignes.push_back("  " + (f.image ? tr("Image") : tr("Document")) + " — " +
                                 fichiers::en_texte(f.chemin.filename()) + "  (" +
                                 tr("{n} Ko", {{"n", (f.octets + 512) / 1024}}) + ", " + fmt_date(f.date, true) + ")");
        }
        if (orphelins.size() > MONTRES) lignes.push_back("  " + tr("… et {n} autre(s)", {{"n", orphelins.size() - MONTRES}}));
        if (boite(tr("{n} fichier(s) du dossier ne servent à aucun article ({ko} Ko) :\n\n{liste}\n\nLes écarter dans un dossier "
                     "à part ?",
                     {{"n", orphelins.size()}, {"ko", (octets + 512) / 1024}, {"liste", joindre(lignes, "\n")}}),
                  TITRE, wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION) != wxYES)
            return;
        // Receives the very list that was counted in the question, not a new search, so a file
        // that became orphaned meanwhile is not taken.
        const std::size_t n = fichiers_orphelins::ecarter(db_, orphelins);
        a_l_affichage();
        // What the service didn't manage to move: 30 found and 28 moved leave 2, which adds a line
        // and turns the icon into a warning.
        const std::size_t restes = orphelins.size() - n;
        boite(tr("{n} fichier(s) écarté(s).", {{"n", n}}) +
                  (restes ? "\n" + tr("{n} n'ont pas pu l'être (voir le journal).", {{"n", restes}}) : ""),
              TITRE, wxOK | (restes ? wxICON_WARNING : wxICON_INFORMATION));
    } catch (const std::exception& e) {
        boite(tr("Lecture du dossier des fichiers impossible :\n{exc}", {{"exc", e.what()}}), TITRE, wxOK | wxICON_ERROR);
    }
}

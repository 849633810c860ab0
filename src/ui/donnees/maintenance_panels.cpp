#include "ui/donnees/maintenance_panels.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "db/firebird_client.h"
#include "services/donnees/copie_base.h"
#include "services/donnees/entretien_base.h"
#include "services/donnees/fichiers_orphelins.h"
#include "utils/langues.h"

VerifierPanel::VerifierPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    paragraphe(
        "Contrôle l'intégrité de la base de données active et compare sa structure et sa version de schéma avec celles "
        "attendues par le logiciel.");
    base_active();
    if (db_.est_firebird())
        ajouter(structure_ = new ui::CheckBox(this, firebird_client::est_embarque(db_.conn_params())
                                                        ? "Inclure la validation structurelle (en ligne)"
                                                        : "Inclure la validation structurelle gfix (accès exclusif requis)"));
    bouton("Lancer la vérification…", [this] { verifier(); });
    ligne_etat();
}

void VerifierPanel::verifier() {
    const auto rapport = [&] {
        const wxBusyCursor occupe;
        return entretien_base::verifier(db_, structure_ && structure_->GetValue());
    }();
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

void ConvertirPanel::convertir() {
    const auto fichier = fichier_choisi(fichier_, "Sélectionnez d'abord un fichier de base de données valide.");
    if (!fichier || boite("Le fichier sélectionné va être mis à jour vers le schéma courant.\nUne sauvegarde sera créée "
                          "automatiquement avant toute modification.\n\nContinuer ?",
                          "Confirmer la conversion", wxYES_NO | wxICON_QUESTION) != wxYES)
        return;
    std::string rapport;
    try {
        const wxBusyCursor occupe;
        rapport = entretien_base::convertir(*fichier);
    } catch (const std::exception& e) {
        dire("");
        boite(e.what(), "Erreur", wxOK | wxICON_ERROR);
        return;
    }
    dire(tr("✓  Conversion terminée — voir le rapport"));
    montrer_rapport(this, "Rapport de conversion", rapport);
    if (copie_base::est_la_base({db_.moteur(), db_.conn_params()}, *fichier))
        boite(
            "La base convertie est actuellement active dans l'application.\nRedémarrez ou rouvrez la base pour recharger "
            "l'interface.",
            "Base active convertie", wxOK | wxICON_INFORMATION);
}

OrphelinsPanel::OrphelinsPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    paragraphe(
        "Les images et documents joints qu'aucun article ne cite plus (article supprimé, fichier remplacé ailleurs…) peuvent "
        "être "
        "écartés dans un dossier à part.");
    bouton(
        "Fichiers orphelins…", [this] { ecarter(); }, ui::Habit::SECONDAIRE);
    ligne_etat();
}

void OrphelinsPanel::ecarter() {
    constexpr const char* TITRE = "Fichiers orphelins";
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
        const std::size_t n = fichiers_orphelins::ecarter(db_, orphelins);
        dire(tr("{n} fichier(s) écarté(s).", {{"n", n}}) +
             (n < orphelins.size() ? " " + tr("{n} n'ont pas pu l'être (voir le journal).", {{"n", orphelins.size() - n}}) : ""));
    } catch (const std::exception& e) {
        boite(tr("Lecture du dossier des fichiers impossible :\n{exc}", {{"exc", e.what()}}), TITRE, wxOK | wxICON_ERROR);
    }
}

/*
 * Declares two panels: one brings a file in through an analysis that has to precede the import,
 * the other writes out the checked columns of a chosen table.
 */
#pragma once
// The rows of a table, out to a text file and in from one (`services/donnees/transfert_tables.h`).

#include "services/donnees/transfert_tables.h"
#include "ui/donnees/panneau_donnees.h"

class ImporterPanel : public PanneauDonnees {
public:
    ImporterPanel(wxWindow* parent, Contexte contexte);

private:
    void analyser();
    void demander_points();
    void montrer_analyse();
    void importer();

    // Empty until a file has been analysed and again after an import; importer() does nothing
    // without it.
    std::optional<transfert_tables::Analyse> analyse_;
    ui::TextCtrl *fichier_, *rapport_;
    ui::CheckBox* ignorer_;
    ui::ListCtrl* apercu_;
    ui::Button* importer_;
};

class ExporterPanel : public PanneauDonnees {
public:
    ExporterPanel(wxWindow* parent, Contexte contexte);

private:
    void choisir_table();
    void cocher(bool cochees);
    void exporter();

    ui::Choice* table_;
    ui::CheckListBox* colonnes_;
};

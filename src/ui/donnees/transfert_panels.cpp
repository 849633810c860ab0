/*
 * Moves the rows of a table between the base and a text file, with one panel for each direction.
 * Importing takes two steps: analyser() reads the file into analyse_ and shows what would happen,
 * then importer() passes that same analysis on to be written and clears it. The import button is
 * enabled only while there is an analysis with rows to insert. Exporting starts from the choice of
 * a table, which fills the list of columns; the boxes checked there decide what is written. The
 * long work runs under ui::patienter(), and its exceptions are caught around that call.
 */
#include "ui/donnees/transfert_panels.h"

#include "base/fichiers.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "ui/outils/enregistrer_sous.h"
#include "ui/outils/patienter.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using ui::C;

// The title above the preview says 5 in its text, so it has to change along with APERCU.
// ERREURS_MAX limits separately the errors and the articles without stock listed in the report.
static constexpr std::size_t APERCU = 5, ERREURS_MAX = 100;

static std::string filtre_texte() {
    return tr("Fichiers texte") + " (*.txt)|*.txt";
}

// In -----------------------------------------------------------------------------------------------------------

ImporterPanel::ImporterPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    fichier_ = choix_fichier("Fichier :", "Choisir le fichier à importer",
                             tr("Fichiers texte") + " (*.txt, *.csv)|*.txt;*.csv|" + tr("Tous les fichiers") + " (*.*)|*");
    ignorer_ = new ui::CheckBox(this, "Ignorer les lignes en erreur (importer les lignes correctes, sauter les autres)");
    ajouter(ignorer_, 10);
    // What follows is long: the two steps stay together.
    auto* etapes = new wxBoxSizer(wxHORIZONTAL);
    etapes->Add(new ui::Button(this, "Analyser", [this] { analyser(); }), 0, wxRIGHT, FromDIP(ui::ECART));
    importer_ = new ui::Button(this, "Importer", {.action = [this] { importer(); }, .habit = ui::Habit::PRIMAIRE});
    // montrer_analyse() enables it once there is something to insert.
    importer_->Disable();
    etapes->Add(importer_);
    pile_->Add(etapes, 0, wxBOTTOM, FromDIP(ui::ECART));
    ligne_etat(820);
    ajouter(new ui::StaticText(this, "Résultat de l'analyse", ui::bold(10), C::TEXT2), 4);
    rapport_ = new ui::TextCtrl(this, "", wxTE_MULTILINE | wxTE_READONLY);
    rapport_->SetMinSize(FromDIP(wxSize(-1, 92)));
    ajouter(rapport_, 10);
    ajouter(new ui::StaticText(this, "Aperçu (5 premières lignes)", ui::bold(10), C::TEXT2), 4);
    apercu_ = new ui::ListCtrl(this);
    apercu_->SetMinSize(FromDIP(wxSize(-1, 150)));
    pile_->Add(apercu_, 1, wxEXPAND);
}

// The previous analysis is dropped before anything can fail, so that a bad file never leaves the
// rows of an earlier one ready to import.
void ImporterPanel::analyser() {
    analyse_.reset();
    importer_->Disable();
    apercu_->ClearAll();
    dire("");
    try {
        const auto chemin = fichiers::depuis_maison(rogner(fichier_->valeur()));
        std::error_code absent;
        // With an error code, is_regular_file() returns false instead of throwing, so a missing
        // file and a folder both get this plain message.
        if (!std::filesystem::is_regular_file(chemin, absent)) throw ErreurMetier(tr("Aucun fichier sélectionné."));
        ui::patienter(this, "Importer", [&](const ui::Avancement& avancer) {
            avancer(-1, tr("Lecture du fichier…"));
            analyse_ = transfert_tables::analyser(db_, chemin);
        });
        // The question comes before the display because the answer is stored in the analysis,
        // which both the preview and the import receive.
        if (!analyse_->nombre_ambigu.empty()) demander_points();
        montrer_analyse();
    } catch (const std::exception& e) {
        // The colour stays on the control until montrer_analyse() sets the normal one again.
        rapport_->SetForegroundColour(C::DANGER_TEXT);
        rapport_->mettre(e.what());
        dire(tr("Analyse échouée — corrigez le fichier."));
    }
}

/// Shops write "25.000" for what programs call 25000.
void ImporterPanel::demander_points() {
    // Both readings of the same text are shown so that the user compares values, not notations:
    // for "25.000", yes means 25000 and no means 25. A reading that fails is shown as 0. The
    // single answer is kept for the whole file.
    const std::string& nombre = analyse_->nombre_ambigu;
    const auto lu = [](std::optional<double> x) { return affichage::quantite(x.value_or(0)); };
    const std::string milliers = lu(affichage::lire_montant(nombre)), decimal = lu(lire_saisie(nombre));
    analyse_->points_de_milliers =
        boite(tr("Ce fichier contient « {nombre} ». Est-ce {milliers} ?\n\nOui : {milliers}\nNon : {decimal}\n\nLa réponse vaut "
                 "pour tout le fichier.",
                 {{"nombre", nombre}, {"milliers", milliers}, {"decimal", decimal}}),
              "Nombres du fichier", wxYES_NO | wxICON_QUESTION) == wxYES;
}

void ImporterPanel::montrer_analyse() {
    const auto& a = *analyse_;
    // The known rows are counted among the lines, so the subtraction cannot go below zero: 120
    // lines of which 20 are known leave 100 to insert.
    const std::size_t connues = a.nb_connues(), nouvelles = a.lignes.size() - connues;
    std::string table = a.table;
    if (!a.filtre_colonne.empty())
        table += "  " + tr("[filtre : {f_col}={f_val}]", {{"f_col", a.filtre_colonne}, {"f_val", a.filtre_valeur}});
    std::vector<std::string> lignes = {
        tr("Table cible : {table}", {{"table", table}}), tr("Colonnes : {noms}", {{"noms", joindre(a.colonnes, ", ")}}),
        tr("Lignes total : {n}", {{"n", a.lignes.size()}}), "  → " + tr("{n_new} à insérer", {{"n_new", nouvelles}})};
    if (connues) lignes.push_back("  → " + tr("{n} ignorée(s) (id déjà présent en base)", {{"n", connues}}));
    if (const std::size_t n = a.nb_sans_stock())
        lignes.insert(
            lignes.begin(),
            "⚠  " + tr("{n} article(s) viendront sans leur stock : videz la colonne « id » pour qu'il entre.", {{"n", n}}));
    // Inserted at the front after the stock warning, this one ends up above it when both apply.
    if (a.nb_autres)
        lignes.insert(lignes.begin(),
                      "⚠  " + tr("{n} ligne(s) ont l'« id » d'un autre enregistrement et ne viendront pas : videz "
                                 "cette colonne.",
                                 {{"n", a.nb_autres}}));
    if (!a.colonne_id) lignes.push_back("  " + tr("Colonne « id » absente : identifiants auto-assignés par la base"));
    rapport_->SetForegroundColour(C::TEXT);
    rapport_->mettre(joindre(lignes, "\n"));
    dire(tr("{n_new} ligne(s) à insérer", {{"n_new", nouvelles}}) +
         (connues ? "  |  " + tr("{n} ignorée(s) (doublon id)", {{"n", connues}}) : ""));

    // The qualified call goes straight to the wxListCtrl version, with the column names as the
    // analysis gives them. The columns must exist before SetItem() fills them, and ClearAll() in
    // analyser() has removed those of the previous file.
    for (const auto& nom : a.colonnes) apercu_->wxListCtrl::AppendColumn(en_wx(nom), wxLIST_FORMAT_LEFT, FromDIP(120));
    for (std::size_t i = 0; i < std::min(a.lignes.size(), APERCU); ++i) {
        apercu_->InsertItem(static_cast<long>(i), wxString());
        const auto valeurs = transfert_tables::apercu(a, i);
        for (std::size_t c = 0; c < valeurs.size(); ++c)
            apercu_->SetItem(static_cast<long>(i), static_cast<int>(c), en_wx(valeurs[c]));
    }
    // A file whose rows are all known has nothing to insert, so the button stays disabled.
    importer_->Enable(nouvelles > 0);
}

void ImporterPanel::importer() {
    if (!analyse_) return;
    transfert_tables::Bilan bilan;
    try {
        // The checkbox is read when the lambda is created, before the work starts, so the work
        // itself touches no widget.
        ui::patienter(this, "Importer", [&, ignorer = ignorer_->GetValue()](const ui::Avancement& avancer) {
            avancer(-1, tr("Import en cours…"));
            bilan = transfert_tables::importer(db_, *analyse_, ignorer);
        });
    } catch (const std::exception& e) {
        // "Nothing was imported" is said only for a database error whose outcome is certain. For
        // an uncertain one, or any other exception, the message stands alone. The analysis is kept
        // and the button stays enabled, so the user can try again.
        const auto* base = dynamic_cast<const ErreurBase*>(&e);
        const bool rien = base && base->genre != ErreurBase::INCERTAINE;
        boite(e.what() + (rien ? "\n\n" + tr("Rien n'a été importé.") : ""), "Erreur d'import", wxOK | wxICON_ERROR);
        return;
    }
    std::vector<std::string> lignes = {tr("Import dans la table {table}", {{"table", analyse_->table}}), "",
                                       tr("Lignes dans le fichier : {n}", {{"n", analyse_->lignes.size()}}),
                                       "✓  " + tr("Insérées avec succès : {n}", {{"n", bilan.inserees}})};
    // etat is the short form for the status line and is built alongside lignes, the full report.
    // The report gives the count of known ids whenever the file has an id column, even if it is 0;
    // the status line mentions them only from 1 up.
    std::string etat = (bilan.erreurs.empty() ? "✓  " : "✗  ") + tr("{n} insérée(s)", {{"n", bilan.inserees}});
    if (analyse_->colonne_id) lignes.push_back("↷  " + tr("Ignorées (id existant) : {n}", {{"n", bilan.connues}}));
    if (bilan.connues) etat += "  |  " + tr("{n} doublon(s) ignoré(s)", {{"n", bilan.connues}});
    if (const std::size_t n = bilan.erreurs.size()) {
        etat += "  |  " + tr("{n} erreur(s)", {{"n", n}});
        lignes.insert(lignes.end(), {"✗  " + tr("Ignorées (erreur) : {n}", {{"n", n}}), "", tr("Détail des erreurs :")});
        // With 250 errors, 100 are listed and the line after them announces the other 150.
        const std::size_t montrees = std::min(n, ERREURS_MAX);
        for (std::size_t i = 0; i < montrees; ++i) lignes.push_back("  " + bilan.erreurs[i]);
        if (n > montrees) lignes.push_back("  … " + tr("{k} erreur(s) supplémentaire(s) non affichée(s)", {{"k", n - montrees}}));
    }
    if (bilan.stocks) lignes.push_back("✓  " + tr("Stocks de départ entrés : {n}", {{"n", bilan.stocks}}));
    if (const std::size_t n = bilan.sans_stock.size()) {
        lignes.insert(lignes.end(), {"", tr("Stock de départ non entré pour {n} article(s) :", {{"n", n}})});
        for (std::size_t i = 0; i < std::min(n, ERREURS_MAX); ++i) lignes.push_back("  " + bilan.sans_stock[i]);
        if (n > ERREURS_MAX) lignes.push_back("  …");
    }
    if (!bilan.prix.empty()) lignes.insert(lignes.end(), {"", bilan.prix});
    // Once imported, the file must be analysed again before another import, so a second click
    // cannot insert the same rows twice. The reset comes after the report has taken its last
    // values from the analysis.
    analyse_.reset();
    importer_->Disable();
    dire(etat);
    montrer_rapport(this, "Rapport d'import", joindre(lignes, "\n"));
}

// Out ----------------------------------------------------------------------------------------------------------

ExporterPanel::ExporterPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    ajouter(new ui::StaticText(this, "Table à exporter :", ui::bold(10), C::TEXT2), 4);
    // All at once: Windows measures every entry anew for each that is added.
    table_ = new ui::Choice(this, transfert_tables::tables(db_));
    ajouter(table_, MARGE);
    // The list of columns stays empty until this event, so there is nothing to check before a
    // table is chosen.
    table_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { choisir_table(); });
    ajouter(new ui::StaticText(this, "Colonnes à exporter", ui::bold(10), C::TEXT2), 4);
    colonnes_ = new ui::CheckListBox(this);
    colonnes_->SetMinSize(FromDIP(wxSize(-1, 120)));
    pile_->Add(colonnes_, 1, wxEXPAND | wxBOTTOM, FromDIP(6));
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(new ui::Button(this, "Tout cocher", [this] { cocher(true); }), 0, wxRIGHT, FromDIP(ui::ECART));
    rangee->Add(new ui::Button(this, "Tout décocher", [this] { cocher(false); }));
    pile_->Add(rangee, 0, wxBOTTOM, FromDIP(12));
    bouton("Exporter…", [this] { exporter(); });
    ligne_etat();
}

void ExporterPanel::choisir_table() {
    if (table_->valeur().empty()) return;
    const auto [noms, masquees] = transfert_tables::colonnes(db_, table_->valeur());
    colonnes_->remplir(noms);
    // Everything is checked first and the id column unchecked afterwards; the other way round,
    // cocher() would check it again.
    cocher(true);
    // Rows that have one come back as those of another base, without what a new one gets.
    if (const int id = colonnes_->FindString(en_wx("id")); id != wxNOT_FOUND) colonnes_->Check(static_cast<unsigned>(id), false);
    dire(tr("{n} colonne(s) disponible(s)", {{"n", noms.size()}}) +
         (masquees ? "  " + tr("({n_hidden} colonne(s) masquée(s))", {{"n_hidden", masquees}}) : ""));
}

// This covers the id column too: "Tout cocher" includes it in the export, although choosing a
// table leaves it out.
void ExporterPanel::cocher(bool cochees) {
    for (unsigned i = 0; i < colonnes_->GetCount(); ++i) colonnes_->Check(i, cochees);
}

void ExporterPanel::exporter() {
    const std::string table = table_->valeur();
    std::vector<std::string> choisies;
    // The columns are gathered in the order of the list, whatever the order in which they were
    // checked.
    for (unsigned i = 0; i < colonnes_->GetCount(); ++i)
        if (colonnes_->IsChecked(i)) choisies.push_back(en_utf8(colonnes_->GetString(i)));
    if (table.empty()) return void(boite("Sélectionnez d'abord une table.", "Aucune table", wxOK | wxICON_INFORMATION));
    if (choisies.empty()) return void(boite("Cochez au moins une colonne.", "Aucune colonne", wxOK | wxICON_INFORMATION));
    // For a table named "articles" the proposed name is "export_articles.txt". Cancelling the
    // dialog gives no path, and nothing is written or reported.
    const auto vers = enregistrer_sous(this, "Enregistrer l'export", "export_" + table + ".txt", filtre_texte());
    if (!vers) return;
    std::int64_t n = 0;
    try {
        ui::patienter(this, "Exporter", [&](const ui::Avancement& avancer) {
            avancer(-1, tr("Export en cours…"));
            n = transfert_tables::exporter(db_, table, choisies, *vers);
        });
    } catch (const std::exception& e) {
        boite(tr("Erreur lors de l'export :\n{e}", {{"e", e.what()}}), "Erreur", wxOK | wxICON_ERROR);
        return;
    }
    dire(tr("✓  {n} ligne(s) exportée(s) → {fichier}", {{"n", n}, {"fichier", fichiers::en_texte(vers->filename())}}));
    boite(tr("{n} ligne(s) exportée(s) avec succès.\n\nFichier :\n{path}", {{"n", n}, {"path", fichiers::en_texte(*vers)}}),
          "Export terminé", wxOK | wxICON_INFORMATION);
}

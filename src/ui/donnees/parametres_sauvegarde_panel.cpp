/*
 * Builds the "Sauvegarde" tab, with the banner of the automatic backup above and the export and
 * import of the parameters as a JSON file below. Export goes from the choice of groups to the
 * data, then to the destination. Import reads the file, keeps the groups chosen, compares them
 * with the base, and lets the user mark what to overwrite before anything is applied. The Analyse
 * carries these decisions from the comparison to the writing. Errors thrown on either path end in
 * a message box at the level of the panel.
 */
#include "base/encodage.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "services/donnees/parametres_transfert.h"
#include "services/droits/rbac.h"
#include "ui/donnees/panneau_donnees.h"
#include "ui/donnees/sauvegarde_auto_dialog.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/enregistrer_sous.h"
#include "ui/outils/formulaire.h"
#include "utils/langues.h"

#include <wx/filedlg.h>

using nlohmann::json;
using namespace parametres_transfert;
using ui::C;

namespace {

// The limit holds for each table of the report, not for the report as a whole.
constexpr std::size_t ERREURS_MAX = 20;

// Shared by the save dialog and the open dialog. The part before the bar is the label shown, and
// the part after it the pattern, which must stay untranslated.
std::string filtre() {
    return tr("Fichier de paramètres") + " (*.json)|*.json";
}

/// Entries to tick, with what ticks or unticks them all.
class Coches : public ui::Panel {
public:
    // The order of `entrees` is the contract: callers later ask for ticks by the same index. The
    // initial state is set last, since cocher needs liste_ to exist.
    Coches(wxWindow* parent, const ui::Entrees& entrees, bool cochees, const char* tout, const char* rien) : Panel(parent) {
        auto* pile = new wxBoxSizer(wxVERTICAL);
        liste_ = new ui::CheckListBox(this, entrees);
        pile->Add(liste_, 1, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        rangee->Add(new ui::Button(this, tout, [this] { cocher(true); }), 0, wxRIGHT, FromDIP(ui::ECART));
        rangee->Add(new ui::Button(this, rien, [this] { cocher(false); }));
        pile->Add(rangee);
        SetSizer(pile);
        cocher(cochees);
    }
    // `i` must be below the number of entries given to the constructor.
    bool cochee(std::size_t i) const { return liste_->IsChecked(static_cast<unsigned>(i)); }

private:
    void cocher(bool cochees) {
        for (unsigned i = 0; i < liste_->GetCount(); ++i) liste_->Check(i, cochees);
    }
    ui::CheckListBox* liste_;
};

/// The groups that the user ticks; nothing when he gives up.
std::optional<Cles> choisir(wxWindow* parent, std::string_view titre, std::string_view intro,
                            const std::vector<Groupe>& groupes) {
    // The dialog lives on the stack and owns its children, so `coches` can still be read after
    // ShowModal has returned, up to the end of this function.
    ui::Dialog fenetre(parent, titre);
    fenetre.SetBackgroundColour(C::SURFACE);
    auto* corps = new ui::Panel(&fenetre);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(new ui::StaticText(corps, intro, ui::font(10), C::TEXT2), 0, wxBOTTOM, ui::a_l_echelle(fenetre, 10));
    ui::Entrees libelles;
    for (const Groupe& groupe : groupes) libelles.emplace_back(groupe.libelle);
    // All groups start ticked: going on without touching anything takes the whole lot.
    auto* coches = new Coches(corps, libelles, true, "Tout cocher", "Tout décocher");
    pile->Add(coches, 1, wxEXPAND);
    corps->SetSizer(pile);
    corps->SetMinSize(ui::a_l_echelle(fenetre, wxSize(400, 380)));
    fenetre.composer(nullptr, corps,
                     {new ui::Button(&fenetre, "Annuler", {.id = wxID_CANCEL}),
                      new ui::Button(&fenetre, "Continuer", {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK})});
    fenetre.CentreOnParent();
    if (fenetre.ShowModal() != wxID_OK) return {};
    Cles cles;
    // Tick number i stands for groupes[i], since the labels were added in that order and none was
    // skipped.
    for (std::size_t i = 0; i < groupes.size(); ++i)
        if (coches->cochee(i)) cles.insert(groupes[i].cle);
    // An empty choice gets a message and then counts as giving up. A caller that receives a set
    // can thus rely on at least one key in it.
    if (!cles.empty()) return cles;
    ui::messageBox("Sélectionnez au moins un onglet.", "Aucune sélection", wxOK | wxICON_INFORMATION, parent);
    return {};
}

std::string resumer(const Analyse& analyse) {
    std::size_t nouvelles = 0, conflits = 0;
    // The first line is held empty for the totals, which are known only after the loop over the
    // tables.
    std::vector<std::string> lignes = {""};
    // An empty list of names adds no line, so that the summary mentions ignored or missing columns
    // only where there are some.
    const auto noter = [&](const char* modele, const std::vector<std::string>& noms) {
        if (!noms.empty()) lignes.push_back("    " + tr(modele, {{"v1", joindre(noms, ", ")}}));
    };
    for (const Table& table : analyse.tables) {
        nouvelles += table.nouvelles.size();
        conflits += table.conflits.size();
        lignes.push_back("• " + libelle(table.nom) + " (" + table.nom + ")");
        lignes.push_back("    " + tr("nouvelles lignes : {v1}   conflits (déjà existants) : {v2}",
                                     {{"v1", table.nouvelles.size()}, {"v2", table.conflits.size()}}));
        noter(a_traduire("colonnes ignorées (absentes de la base) : {v1}"), table.inconnues);
        noter(a_traduire("colonnes non fournies par le fichier (conservées) : {v1}"), table.absentes);
    }
    noter(a_traduire("Tables du fichier non traitées (onglet non sélectionné) : {v1}"), analyse.laissees);
    if (!analyse.avertissements.empty()) lignes.insert(lignes.end(), {"", "⚠ " + tr("Avertissements de cohérence :")});
    for (const auto& avertissement : analyse.avertissements) lignes.push_back("  - " + avertissement);
    // Fills the line held at the start. Two tables with 3 and 2 new rows, and 1 and 4 conflicts,
    // give 5 new rows and 5 existing values.
    lignes.front() =
        tr("{n_new_total} nouvelle(s) ligne(s) à insérer, {n_conflicts_total} valeur(s) déjà existante(s) détectée(s).",
           {{"n_new_total", nouvelles}, {"n_conflicts_total", conflits}});
    return joindre(lignes, "\n");
}

/// Lets the user say what is replaced. False when he gives up.
bool verifier(wxWindow* parent, Analyse& analyse) {
    // The answer is written into `analyse` itself, in the `ecraser` of each conflict. On a cancel
    // nothing in it has been changed.
    ui::Dialog fenetre(parent, "Vérification avant import");
    fenetre.SetBackgroundColour(C::SURFACE);
    auto* corps = new ui::Panel(&fenetre);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    auto* resume = new ui::TextCtrl(corps, "", wxTE_MULTILINE | wxTE_READONLY);
    resume->mettre(resumer(analyse));
    resume->SetMinSize(ui::a_l_echelle(fenetre, wxSize(640, 170)));
    pile->Add(resume, 1, wxEXPAND | wxBOTTOM, ui::a_l_echelle(fenetre, 10));
    // A flat list across the tables, in step with `entrees`. The pointers lead into the vectors of
    // `analyse`, which must not grow or move until the ticks have been written back.
    std::vector<Conflit*> conflits;
    ui::Entrees entrees;
    for (Table& table : analyse.tables)
        for (Conflit& conflit : table.conflits) {
            conflits.push_back(&conflit);
            // Only the first value of the key is shown. A key of 7 with two differing columns
            // reads "… — 7  (modifie : nom, taux)"; a conflict without a key reads as a single
            // row.
            entrees.push_back(
                libelle(table.nom) + " — " + (conflit.cle.empty() ? tr("ligne unique") : conflit.cle.front().texte()) + "  (" +
                (conflit.differe.empty() ? tr("aucune différence de valeur")
                                         : tr("modifie : {colonnes}", {{"colonnes", joindre(conflit.differe, ", ")}})) +
                ")");
        }
    // Stays null when there is no conflict. The loop that reads the ticks then makes no turn, so
    // the pointer isn't followed.
    Coches* coches = nullptr;
    if (conflits.empty()) {
        pile->Add(
            new ui::StaticText(corps, "Aucun conflit : seules des lignes nouvelles seront insérées.", ui::font(10), C::TEXT2));
    } else {
        auto* mot = new ui::StaticText(
            corps, "Valeurs déjà existantes — cochez celles à écraser (décochées = conservées telles quelles) :", ui::bold(9),
            C::TEXT2);
        mot->Wrap(ui::a_l_echelle(fenetre, 600));
        pile->Add(mot, 0, wxBOTTOM, ui::a_l_echelle(fenetre, 4));
        // Unlike the choice of groups, these start unticked: an existing value is kept unless the
        // user asks for its replacement.
        coches = new Coches(corps, entrees, false, "Tout écraser", "Tout ignorer");
        coches->SetMinSize(ui::a_l_echelle(fenetre, wxSize(-1, 200)));
        pile->Add(coches, 1, wxEXPAND);
    }
    corps->SetSizer(pile);
    fenetre.composer(nullptr, corps,
                     {new ui::Button(&fenetre, "Annuler", {.id = wxID_CANCEL}),
                      new ui::Button(&fenetre, "Importer", {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK})});
    fenetre.CentreOnParent();
    if (fenetre.ShowModal() != wxID_OK) return false;
    // Both values are written, true and false, so whatever `ecraser` held before is replaced by
    // the choice made here.
    for (std::size_t i = 0; i < conflits.size(); ++i) conflits[i]->ecraser = coches->cochee(i);
    return true;
}

std::string rapport(const std::vector<Bilan>& bilans) {
    std::vector<std::string> lignes;
    for (const Bilan& b : bilans) {
        lignes.push_back("• " + libelle(b.table) + " (" + b.table + ")");
        lignes.push_back("    " + tr("insérée(s) : {inserted}   mise(s) à jour : {updated}   ignorée(s) : {ignored}",
                                     {{"inserted", b.inserees}, {"updated", b.modifiees}, {"ignored", b.laissees}}));
        if (b.erreurs.empty()) continue;
        lignes.push_back("    " + tr("erreurs :"));
        // With 23 errors, 20 are listed and the last line announces 3 more. With exactly 20, all
        // are listed and that line is left out.
        const std::size_t montrees = std::min(b.erreurs.size(), ERREURS_MAX);
        for (std::size_t i = 0; i < montrees; ++i) lignes.push_back("      - " + b.erreurs[i]);
        if (b.erreurs.size() > montrees)
            lignes.push_back("      … " + tr("{v1} erreur(s) supplémentaire(s)", {{"v1", b.erreurs.size() - montrees}}));
    }
    return joindre(lignes, "\n");
}

/// The tab "Sauvegarde" of the parameters: the backups of this station, and the parameters themselves as a file.
class ParametresSauvegardePanel : public ui::Panel {
public:
    ParametresSauvegardePanel(wxWindow* parent, DatabaseWorker& db) : Panel(parent), db_(db) {
        auto* pile = new wxBoxSizer(wxVERTICAL);
        settings_section(this, pile, "Sauvegarde automatique de la base");
        pile->Add(new BandeauSauvegardeAuto(this, db, 640), 0, wxEXPAND | wxBOTTOM, FromDIP(24));
        settings_section(this, pile, "Sauvegarde des paramètres");
        auto* texte = new ui::StaticText(
            this,
            "Exportez tout ou partie des onglets de paramètres dans un fichier unique, à des fins de sauvegarde ou pour les "
            "reporter "
            "vers une autre installation. Lors d'un import, les valeurs déjà présentes en base sont signalées : vous choisissez "
            "celles à écraser ou à conserver.",
            ui::font(10), C::TEXT2);
        texte->Wrap(FromDIP(640));
        pile->Add(texte, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::MARGE));
        auto* rangee = new wxBoxSizer(wxHORIZONTAL);
        rangee->Add(
            new ui::Button(this, "Exporter les paramètres…", {.action = [this] { exporter(); }, .habit = ui::Habit::PRIMAIRE}), 0,
            wxRIGHT, FromDIP(12));
        auto* importer_bouton = new ui::Button(this, "Importer des paramètres…", [this] { importer(); });
        // Importing writes to the base, so it asks for the right to update. Export stays enabled,
        // and exporter itself looks at whether any group is open to this user.
        importer_bouton->Enable(rbac().can("param_sauvegarde", "UPDATE"));
        rangee->Add(importer_bouton);
        pile->Add(rangee, 0, wxBOTTOM, FromDIP(ui::MARGE));
        // The label is stored while it is added; dire needs it, and is called from the buttons,
        // thus after the constructor.
        pile->Add(etat_ = new ui::StaticText(this, "", ui::font(9), C::TEXT2));
        auto* marge = new wxBoxSizer(wxVERTICAL);
        marge->Add(pile, 1, wxEXPAND | wxALL, FromDIP(ui::MARGE));
        SetSizer(marge);
    }

private:
    void dire(const std::string& etat) {
        etat_->SetLabelText(etat);
        // The label has just changed size, so the panel is laid out again.
        Layout();
    }
    void echouer(const std::string& message) { ui::messageBox(message, "Erreur", wxOK | wxICON_ERROR, this); }

    void exporter() {
        // Checked before the dialog opens, which would otherwise show an empty list.
        if (groupes().empty())
            return void(ui::messageBox("Vous n'avez le droit de consulter aucun de ces onglets.", "Rien à exporter",
                                       wxOK | wxICON_INFORMATION, this));
        const auto cles = choisir(this, "Exporter les paramètres", "Sélectionnez les onglets à exporter :", groupes());
        if (!cles) return;
        try {
            // The data are gathered before a destination is asked for: an error in reading shows
            // up before the user has picked a name, and giving up at the save dialog writes
            // nothing.
            const json fichier = parametres_transfert::exporter(db_, *cles);
            const auto vers = enregistrer_sous(this, "Enregistrer l'export des paramètres",
                                               "parametres_" + tampon_de_fichier() + ".json", filtre());
            if (!vers) return;
            fichiers::ecrire(*vers, fichier.dump(2));
            std::size_t lignes = 0;
            // Each entry of "tables" counts for its number of rows: one of 3 and one of 5 give 2
            // tables and 8 rows. `fichier` is const, so the key "tables" must be present, as
            // indexing can't add it.
            for (const json& table : fichier["tables"]) lignes += table.size();
            // One set of values serves both messages: the status line takes the short file name in
            // v2, the box the full path.
            const ChampsTr champs = {{"v1", fichier["tables"].size()},
                                     {"n_rows", lignes},
                                     {"v2", fichiers::en_texte(vers->filename())},
                                     {"path", fichiers::en_texte(*vers)}};
            dire(tr("✓  {v1} table(s), {n_rows} ligne(s) exportée(s) → {v2}", champs));
            ui::messageBox(tr("{v1} table(s) exportée(s) ({n_rows} ligne(s)).\n\nFichier :\n{path}", champs), "Export terminé",
                           wxOK | wxICON_INFORMATION, this);
        } catch (const std::exception& e) {
            echouer(tr("Erreur lors de l'export :\n{exc}", {{"exc", e.what()}}));
        }
    }

    /// The file that the user chooses, read; nothing when he gives up.
    std::optional<json> lire_fichier() {
        wxFileDialog choix(this, en_wx(tr("Choisir le fichier de paramètres à importer")), wxString(), wxString(),
                           en_wx(filtre()), wxFD_OPEN | wxFD_FILE_MUST_EXIST);
        if (choix.ShowModal() != wxID_OK) return {};
        json fichier;
        try {
            // The bytes are brought to UTF-8 first, which the JSON parser requires. Whatever fails
            // in reading, converting or parsing becomes one ErreurMetier with a text for the user.
            fichier = json::parse(encodage::en_utf8(fichiers::lire(fichiers::en_chemin(en_utf8(choix.GetPath()))).value()));
        } catch (const std::exception& e) {
            throw ErreurMetier(tr("Impossible de lire le fichier :\n{exc}", {{"exc", e.what()}}));
        }
        // is_object comes first because value() throws on anything but an object. A missing key
        // yields null, which equals neither text, so a file with "app" but no "export_type" is not
        // recognised.
        const bool reconnu = fichier.is_object() && fichier.value("app", json()) == "Vernalis" &&
                             fichier.value("export_type", json()) == "parametres";
        // An unrecognised file isn't refused outright, but it takes an explicit yes; No is the
        // default button.
        if (!reconnu && ui::messageBox("Ce fichier ne semble pas être un export de paramètres Vernalis.\nContinuer quand même ?",
                                       "Fichier non reconnu", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) != wxYES)
            return {};
        return fichier;
    }

    void importer() {
        try {
            const auto fichier = lire_fichier();
            if (!fichier) return;
            // These are the groups for this file, not the full list that export offers, so the
            // dialog shows what can really be taken from it.
            const auto presents = groupes(*fichier);
            if (presents.empty())
                return void(ui::messageBox("Aucun onglet reconnu dans ce fichier (ou droits insuffisants).", "Rien à importer",
                                           wxOK | wxICON_INFORMATION, this));
            const auto cles = choisir(this, "Importer des paramètres",
                                      "Onglets disponibles dans le fichier — sélectionnez ceux à importer :", presents);
            if (!cles) return;
            Analyse analyse = analyser(db_, *fichier, *cles);
            // all_of is also true for an empty list, so an analysis without any table ends here as
            // well.
            if (std::ranges::all_of(analyse.tables, [](const Table& t) { return t.nouvelles.empty() && t.conflits.empty(); }))
                return void(ui::messageBox("Aucune donnée à importer pour les onglets sélectionnés.", "Rien à importer",
                                           wxOK | wxICON_INFORMATION, this));
            if (!verifier(this, analyse)) return;
            // The first step of the import that writes to the base. It must follow verifier, which
            // has set what may be overwritten.
            const auto bilans = appliquer(db_, analyse);
            int inserees = 0, modifiees = 0, laissees = 0;
            std::size_t erreurs = 0;
            for (const Bilan& b : bilans) {
                inserees += b.inserees;
                modifiees += b.modifiees;
                laissees += b.laissees;
                erreurs += b.erreurs.size();
            }
            // The part on errors is added only when there are some: 4 inserted, 2 updated and 1
            // ignored without error gives three figures. The details by table are left to the
            // report.
            dire(tr("✓  {n_ins} insérée(s)  |  {n_upd} mise(s) à jour  |  {n_ign} ignorée(s)",
                    {{"n_ins", inserees}, {"n_upd", modifiees}, {"n_ign", laissees}}) +
                 (erreurs ? "  |  " + tr("{n} erreur(s)", {{"n", erreurs}}) : ""));
            montrer_rapport(this, "Rapport d'import", rapport(bilans));
        } catch (const std::exception& e) {
            echouer(e.what());
        }
    }

    DatabaseWorker& db_;
    ui::StaticText* etat_;
};

// Nothing else in this code names the panel, whose class is local to it. This object, built when
// the program starts, ties the title of the tab to the factory that makes the panel.
const ecrans::Onglet ONGLET("Sauvegarde", fabrique<ParametresSauvegardePanel>);

}  // namespace

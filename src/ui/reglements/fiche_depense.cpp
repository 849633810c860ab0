/*
 * Defines the form for an expense and what happens around its saving. The table describes the
 * pages and fields, while FicheDepense supplies choices, first values and checks to the general
 * form. confirmer_enregistrement() asks the questions and leaves its conclusions in corrections_,
 * reglement_, accord_, jour_ and projets_; ecrire_parts() then relies on them once the expense has
 * its row. The command at the end opens the form for a new expense from the main window.
 */
#include "ui/reglements/fiche_depense.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "db/query_builder.h"
#include "modules/compta_model.h"
#include "modules/modeles.h"
#include "modules/projets_model.h"
#include "modules/societe_model.h"
#include "modules/tiers_model.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "services/societe/numerotation.h"
#include "ui/documents/demander_accord.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/motifs_fichiers.h"
#include "ui/outils/ouvrir_document.h"
#include "ui/outils/widgets.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/filedlg.h>
#include <wx/utils.h>

#include <utility>

using namespace fiche;

// The sur() widths add up to 12 on each line, such as 4 + 4 + 4 for number, date and category,
// then 8 + 4 for label and amount. The two page titles are also passed to montrer_page() below and
// must stay the same there.
static const FicheDef FICHE_DEPENSE = {
    .modele = DEPENSES,
    .nouveau = "Nouvelle dépense",
    .existant = "Modifier une dépense",
    .help_id = "depenses",
    .champs =
        {
            onglet("Dépense"),
            {"numero", affiche, sur(4)},
            {"date_depense", sur(4)},
            {"categorie_code", aucun("(à choisir)"), sur(4)},
            {"libelle", sur(8)},
            {"montant_ttc", montant, sur(4)},
            {"beneficiaire", sur(8)},
            {"statut", sur(4)},
            {"projet_code", aucun("(aucun)"), sur(12)},
            {"description", note},
            onglet("Paiement & Suivi"),
            {"mode_paiement_code", sur(4)},
            {"reference_paiement", sur(8)},
            {"tiers_id", parmi({}), aucun("(aucun)"), sur(4)},
            {"employe_code", aucun("(aucun)"), sur(4)},
            {"est_rembourse", sur(4)},
            {"justificatif_chemin", sur(12), fichier},
            {"notes", note},
            {"date_creation", affiche, sur(6)},
            {"date_modification", affiche, sur(6)},
        },
    .largeur = 740,
};

FicheDepense::FicheDepense(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours, std::string projet_code)
    : FicheDialog(parent, db, FICHE_DEPENSE, cle, std::move(parcours)),
      projet_code_(std::move(projet_code)) {}

std::vector<modeles::Choix> FicheDepense::choix(const ChampDef& def) const {
    // The table declares this field with an empty list; its real choices are the suppliers,
    // identified by their id.
    if (std::string_view(def.colonne) == "tiers_id") return modeles::choix_parmi(db(), FOURNISSEURS, {}, "id");
    if (std::string_view(def.colonne) != "projet_code") return FicheDialog::choix(def);
    // With the projects module closed, or without the right to attach a project, there is nothing
    // to choose from.
    if (!modules_optionnels::module_ouvert(db(), Module::PROJETS) || !peut_rattacher_projet()) return {};
    return FicheDialog::choix(def);
}

void FicheDepense::initialiser(Row& valeurs) {
    // Only a preview: the number kept is drawn in confirmer_enregistrement() and may differ. If
    // the preview fails, "(auto)" is shown and the form still opens.
    apercu_ = sans_echec("ui.reglements.fiche_depense", tr("(auto)"), [&] { return numerotation::apercu(db(), "DEPENSE"); });
    valeurs.mettre({{"numero", apercu_},
                    {"statut", "BROUILLON"},
                    {"mode_paiement_code", societe_model::mode_paiement(db(), {.type = "DEPENSE", .repli_premier_actif = true})},
                    {"projet_code", projet_code_}});
}

void FicheDepense::fiche_changee() {
    // Two separate conditions: a closed module hides the field, while a missing right leaves it
    // visible but read-only.
    const bool projets = modules_optionnels::module_ouvert(db(), Module::PROJETS);
    champ("projet_code").fenetre()->Show(projets);
    champ("projet_code").lecture_seule(!peut_rattacher_projet());
}

/// Most are written down once the money has gone; a draft would leave it in the drawer.
bool FicheDepense::est_deja_payee(const Row& depense) {
    // The condition keeps only payment modes that count as money. For any other mode, or an
    // unknown one, the text is empty and no question is asked.
    const std::string mode =
        db().fetch_scalar("SELECT libelle FROM modes_paiement WHERE code = ? AND " + std::string(tiers_model::EST_ARGENT),
                          {depense["mode_paiement_code"]})
            .texte();
    if (mode.empty()) return false;  // bought on credit, or nobody knows where its money came from
    return ui::messageBox(tr("« {libelle} » : {montant}, depuis « {mode} ».\n\nEst-ce déjà payé ?",
                             {{"libelle", depense["libelle"]},
                              {"montant", affichage::argent(depense.reel("montant_ttc"))},
                              {"mode", tr(mode)}}),
                          "Nouvelle dépense", wxYES_NO | wxICON_QUESTION, this) == wxYES;
}

bool FicheDepense::confirmer_enregistrement(const Row& saisies) {
    // An earlier attempt may have been given up halfway, so its corrections and payment must not
    // leak into this one.
    corrections_ = {};
    reglement_.clear();
    const bool nouvelle = fiche().est_nouveau();
    // The whole expense as it will be saved: the form's starting values overlaid with what was
    // entered.
    Row depense = Row(fiche().valeurs()).mettre(saisies);
    // A move from P1 to P2 keeps both, so that ecrire_parts() checks each; an unchanged project
    // empties the list and is not checked.
    projets_ = {nouvelle ? "" : fiche().texte("projet_code"), depense.texte("projet_code")};
    if (projets_.front() == projets_.back()) projets_.clear();
    // No tax is counted here: what is paid is what it costs.
    corrections_ = {{"montant_ht", depense["montant_ttc"]}};
    if (nouvelle) {
        // Validation runs on a copy with "-" as its number, because the real one is not drawn yet.
        // On errors, returning true lets the ordinary saving report them.
        BaseModel essai(db(), DEPENSES, Row(depense).mettre({{"numero", "-"}}));
        if (!essai.validate()) return true;  // its errors are shown before a number is spent
        // The first attempt without a positive amount stops on the question and sets the flag; the
        // next one goes through. The flag is left alone when the amount is positive.
        if (depense.reel("montant_ttc") <= 0 && !std::exchange(montant_demande_, true)) {
            montrer_page("Dépense");
            champ("montant_ttc").set_question("Combien ? Pas encore connu : enregistrez encore.");
            champ("montant_ttc").controle()->SetFocus();
            return false;
        }
        depense.mettre("numero", "");
    }
    // Three states: empty as long as nobody has answered, then yes or no.
    std::optional<bool> sortie;
    // Asked only if the user left the status alone. A yes also answers the question about the
    // outgoing payment, which is then not asked.
    if (nouvelle && !champ("statut").modifie() && depense.reel("montant_ttc") > 0 && est_deja_payee(depense)) {
        sortie = true;
        // Set in both rows: corrections_ carries the status to the saving, and depense shows it to
        // reserver_paiement() below.
        corrections_.mettre("statut", "PAYE");
        depense.mettre("statut", "PAYE");
    }
    // Who writes one down says when it was paid; one that waited is paid now, unless its day is corrected too.
    jour_ = nouvelle || champ("date_depense").modifie() ? depense.texte("date_depense").substr(0, 10) : aujourdhui();
    const auto demander_sortie = [&] {
        const std::string question = tr("« {libelle} » est payée : enregistrer aussi la sortie de {montant} ({date}) ?",
                                        {{"libelle", depense["libelle"]},
                                         {"montant", affichage::argent(depense.reel("montant_ttc"))},
                                         {"date", fmt_date(compta_model::jour_de_paiement(db(), jour_))}});
        // The answer is kept in sortie, so the question appears once even if this is called again.
        if (!sortie)
            sortie = ui::messageBox(question + "\n\n" + tr("Sans elle, le solde de la caisse ou de la banque ne change pas."),
                                    "Dépense payée", wxYES_NO | wxICON_QUESTION, this) == wxYES;
        return *sortie;
    };
    accord_ = {};
    // Without agreement the saving stops here, before a number is drawn. A new expense is
    // presented as coming from a draft, which makes a paid status a change.
    if (!demander_accord(this, accord_, [&] {
            reglement_ = depenses_service::reserver_paiement(db(), nouvelle ? "BROUILLON" : fiche().texte("statut"), depense,
                                                             demander_sortie, accord_);
        }))
        return false;
    // Drawn after the questions that can stop the saving, so that an abandoned entry does not use
    // up a number.
    if (nouvelle) corrections_.mettre("numero", numerotation::suivant(db(), "DEPENSE"));
    const std::string chemin = depense.texte("justificatif_chemin");
    // Only a path changed in this entry is filed, not one already stored. Merging corrections_
    // first gives the filing the definitive number of a new expense.
    if (saisies.contient("justificatif_chemin") && !chemin.empty())
        corrections_.mettre("justificatif_chemin",
                            depenses_service::ranger_justificatif(db(), depense.mettre(corrections_).texte("numero"),
                                                                  fichiers::en_chemin(chemin)));
    return true;
}

void FicheDepense::ecrire_parts(BaseModel& depense) {
    for (const std::string& projet : projets_)
        if (!projet.empty()) projets_model::tenir_ouvert(db(), projet);
    // The day stored before this change, for comparison with jour_; a new expense has none.
    const std::string jour_avant = fiche().est_nouveau() ? "" : depense.stocke().texte("date_depense").substr(0, 10);
    // The row is read again by its key, so the follow-up works on what the table holds; value()
    // throws if it is not there.
    depenses_service::suivre_fiche(db(), db().table("depenses").where("id", "=", depense.cle()).first().value(), reglement_,
                                   accord_, jour_, jour_avant);
}

// The receipt ----------------------------------------------------------------------------------------------------------

wxWindow* FicheDepense::creer_bouton() {
    auto* panneau = new ui::Panel(this);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(new ui::Button(panneau, "Joindre un justificatif…", [this] { joindre_justificatif(); }), 0, wxRIGHT,
                FromDIP(ui::ECART));
    rangee->Add(new ui::Button(panneau, "Ouvrir le justificatif",
                               {.action = [this] { ouvrir_justificatif(); }, .habit = ui::Habit::DISCRET}));
    panneau->SetSizer(rangee);
    return panneau;
}

/// It is copied among the company's files once the expense is saved.
void FicheDepense::joindre_justificatif() {
    wxFileDialog choix(
        this, en_wx(tr("Joindre un justificatif")), wxString(), wxString(),
        en_wx(tr("Photos et PDF") + "|" + motifs_fichiers({"jpg", "jpeg", "png", "pdf"}) + "|" + tr("Tous les fichiers") + "|*"),
        wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    if (choix.ShowModal() != wxID_OK) return;
    // The page is shown first, so that the user sees the field being filled.
    montrer_page("Paiement & Suivi");
    champ("justificatif_chemin").mettre(en_utf8(choix.GetPath()));
}

void FicheDepense::ouvrir_justificatif() {
    // Read from the field and not from the table, so a file just chosen can be opened before
    // saving.
    const std::string chemin = champ("justificatif_chemin").valeur().texte();
    // The path may also name a file that this computer cannot reach, which gives the same message
    // as an empty field.
    if (chemin.empty() || !std::filesystem::exists(fichiers::en_chemin(chemin)))
        ui::messageBox("Cette dépense n'a pas de justificatif à ouvrir sur ce poste.", "Justificatif", wxOK | wxICON_INFORMATION,
                       this);
    else
        ouvrir_document(this, fichiers::en_chemin(chemin));
}

// Being a static object, the command is set up when the program starts, without a call from
// elsewhere in this code.
static const commandes_fenetre::Lancement NOUVELLE({
    .id = "nouvelle_depense",
    .lancer =
        [](FenetrePrincipale& f) {
            FicheDepense fiche(&f, *f.db());
            // Any outcome other than a creation returns false and shows no message.
            if (fiche.montrer() != IssueFiche::CREEE) return false;
            // The status is taken from the saved result, since confirmer_enregistrement() may have
            // turned a draft into a paid expense.
            f.flash(fiche.get_result()->texte("statut") == "BROUILLON" ? tr("Brouillon enregistré.")
                                                                       : tr("Dépense enregistrée."));
            return true;
        },
    .recharge = {"depenses"},
});

// What each step of the setup wizard asks.

#include "base/dates.h"
#include "base/textes.h"
#include "db/firebird_client.h"
#include "db/query_builder.h"
#include "modules/compta_model.h"
#include "modules/modeles.h"
#include "services/donnees/firebird_dossier_bases.h"
#include "services/parametres/assistant_config.h"
#include "services/tarification/taxes_service.h"
#include "ui/outils/formulaire.h"
#include "ui/parametres/assistant_dialog.h"
#include "ui/parametres/choix_fichiers.h"
#include "utils/langues.h"

#include <wx/dirdlg.h>

using ui::C;

namespace {

// Width at which the texts of the pages fold, before scaling: avertir passes it through
// a_l_echelle.
constexpr int PLI = 640;

// In the order of the radio buttons: regimes_[i] stands for REGIMES[i], and regime() turns a
// button's position back into its code. An entry added here needs a place in regimes_ too.
constexpr std::pair<const char*, const char*> REGIMES[] = {{taxes_service::EXONERE, "Totalement exonéré"},
                                                           {taxes_service::EXONERE_SAUF, "Exonéré sauf :"},
                                                           {taxes_service::ASSUJETTI, "Assujetti"}};

// Puts a warning in red on the page, folded to the common width. It only informs: the step can
// still be left.
void avertir(MiseEnPage& page, const char* texte) {
    auto* avertissement = new ui::StaticText(page.page(), texte, ui::font(9), C::DANGER_TEXT);
    avertissement->Wrap(ui::a_l_echelle(page.page(), PLI));
    page.poser(avertissement);
}

// A table whose rows are all inactive counts as empty here, just like one without rows. The table
// must have an est_actif column.
bool existe(DatabaseWorker& db, const char* table) {
    return db.table(table).where("est_actif", "=", 1).exists();
}

}  // namespace

// The order here is at once that of the list, of the pages and of their making. Accounting year
// reads the opening month asked under currency, so it must stay behind it, and the summary must
// stay last, since aller calls resumer on the last index. Moving the name or the contact details
// also means changing IDENTITE and COORDONNEES.
const std::array<AssistantDialog::Etape, 13> AssistantDialog::ETAPES = {{
    {"Bienvenue", "Présentation de l'assistant", &AssistantDialog::bienvenue},
    {"Identité", "Raison sociale et identifiants légaux", &AssistantDialog::identite},
    {"Coordonnées", "Adresse, contacts et logo", &AssistantDialog::coordonnees},
    {"Devise & formats", "Monnaie, décimales et exercice", &AssistantDialog::devise},
    {"Mentions documents", "Textes imprimés sur les factures", &AssistantDialog::mentions},
    {"Modules", "Formule et modules activés", &AssistantDialog::modules},
    {"Commercial", "Ventes, échéances, remises et taxes", &AssistantDialog::commercial},
    {"Paiements", "Modes de paiement par défaut", &AssistantDialog::paiements},
    {"Articles & codes", "Références, codes-barres et codes des tiers", &AssistantDialog::articles},
    {"Numérotation", "Préfixes des numéros de documents", &AssistantDialog::numerotation},
    {"Dépôt principal", "Emplacement de stockage par défaut", &AssistantDialog::depot},
    {"Exercice comptable", "Période comptable courante", &AssistantDialog::exercice},
    {"Récapitulatif", "Vérification avant enregistrement", &AssistantDialog::recapitulatif},
}};

// Has nothing to fill in: it explains the wizard, recalls how the last run ended and lists the
// steps.
void AssistantDialog::bienvenue(MiseEnPage& page) {
    auto* zone = page.page();
    page.poser(new ui::StaticText(zone, "Configuration de Vernalis", ui::bold(15)));
    auto* texte = new ui::StaticText(
        zone,
        "Cet assistant rassemble les principaux paramètres du logiciel en une suite d'étapes. Les valeurs déjà enregistrées en "
        "base sont préchargées : vous pouvez donc le relancer à tout moment pour revoir votre configuration.\n\nRien n'est "
        "enregistré tant que vous n'avez pas cliqué sur « Terminer » à la dernière étape. Vous pouvez naviguer librement entre "
        "les étapes par la liste de gauche.");
    texte->Wrap(FromDIP(700));
    page.poser(texte);
    const auto dernier = assistant_config::etat(db_);
    // On a base where the wizard never ran and left no status, the whole section is left out.
    if (dernier.execute || !dernier.statut.empty()) {
        page.section("Dernière exécution");
        // One success is enough for the green colour, even if a later run was given up. With
        // `execute` set and a last status other than TERMINE, the status line names that last run
        // and a second line adds that the earlier configuration stands.
        const bool abouti = dernier.execute || dernier.statut == assistant_config::TERMINE;
        std::string ligne =
            tr("Statut : {statut}        Date : {date}", {{"statut", tr(assistant_config::libelle_statut(dernier.statut))},
                                                          {"date", dernier.date.empty() ? "—" : fmt_date(dernier.date, true)}});
        if (dernier.execute && dernier.statut != assistant_config::TERMINE)
            ligne += "\n" + tr("La configuration a déjà abouti lors d'une exécution précédente : elle reste en place.");
        auto* etat = new ui::StaticText(zone, "", ui::font(9), abouti ? C::SUCCESS_TEXT : C::TEXT2);
        // The line is already translated and put together, and SetLabelText shows it as it is,
        // without reading an ampersand as a shortcut.
        etat->SetLabelText(ligne);
        page.poser(etat);
    }
    page.section("Étapes");
    auto* grille = new wxFlexGridSizer(2, FromDIP(wxSize(ui::MARGE, 3)));
    // Read from ETAPES, so a step added there shows up here with its number: index 0 gives "1.",
    // index 12 gives "13.".
    for (std::size_t i = 0; i < ETAPES.size(); ++i) {
        auto* titre = new ui::StaticText(zone, "", ui::font(9));
        titre->SetLabelText(std::to_string(i + 1) + ".  " + tr(ETAPES[i].titre));
        grille->Add(titre);
        grille->Add(new ui::StaticText(zone, ETAPES[i].sous_titre, ui::font(9), C::TEXT2));
    }
    page.pile()->Add(grille);
}

// The company name asked here is the field that aller checks when this step is left forwards, and
// that the summary checks again.
void AssistantDialog::identite(MiseEnPage& page) {
    page.section("Identité de la société");
    page.legende("La raison sociale est le seul champ obligatoire ; elle apparaît sur tous les documents imprimés.", {}, PLI);
    page.rangee({"raison_sociale", "nom_court"});
    page.rangee({"forme_juridique", "capital_social"});
    page.section("Identifiants légaux");
    // A cell given as a pair carries its own label beside the column; the others name just the
    // column.
    page.rangee({"numero_rccm", {"numero_contribuable", "N° contribuable (NIF)"}, "numero_cnss"});
}

// The address and the contacts stand side by side; the logo and the folders follow over the full
// width, since they go to the page and not to a column.
void AssistantDialog::coordonnees(MiseEnPage& page) {
    auto colonnes = page.colonnes();
    colonnes[0].section("Adresse");
    colonnes[0].rangee({"adresse_ligne1"});
    colonnes[0].rangee({"adresse_ligne2"});
    // The country also serves further on: when this step is left forwards, aller looks up the
    // currency that goes with it.
    colonnes[0].rangee({"pays", "ville", "code_postal"});
    colonnes[1].section("Contact");
    colonnes[1].rangee({"telephone1", "telephone2"});
    colonnes[1].rangee({"fax", "email"});
    colonnes[1].rangee({"site_web"});
    page.section("Logo");
    poser_logo(page, saisies_);
    page.section("Fichiers joints");
    page.legende(
        "Dossier racine des images et documents attachés aux articles ; un sous-dossier propre à la société y est créé "
        "automatiquement.",
        {}, PLI);
    // The choice made here is followed up in terminer by suivre_dossier_fichiers, before anything
    // is saved; if that gives up, the user is brought back to this step.
    poser_dossier_fichiers(page, saisies_);
    // Not a step of its own: it has no line in ETAPES and is made as the end of this page.
    dossier_bases(page);
}

/// A Firebird server keeps its bases in a folder of its own, which is set where it runs.
void AssistantDialog::dossier_bases(MiseEnPage& page) {
    // Null means that the folder can't be set from here, and dossier_bases_voulu and terminer read
    // it that way. The reset also matters when the step is made again after a failure, because the
    // widgets of the first attempt have been destroyed.
    dossier_bases_ = nullptr;
    // Says nothing at all where the setting has no meaning: another kind of base, or an embedded
    // engine without a service.
    if (!db_.est_firebird() || firebird_client::est_embarque(db_.conn_params())) return;
    page.section("Bases de données du serveur Firebird");
    // The configuration is looked up only when the server of this base runs on this machine.
    // Otherwise a default state takes its place, and the user reads where to run the wizard
    // instead.
    const auto etat = firebird_dossier_bases::base_sur_serveur_local(&db_) ? firebird_dossier_bases::etat_serveur_local()
                                                                           : firebird_dossier_bases::EtatServeur();
    if (etat.conf.empty()) {
        page.legende(
            "Le dossier où le serveur crée les bases se règle sur le serveur lui-même : lancez cet assistant sur la "
            "machine où Firebird est installé.",
            {}, PLI);
        return;
    }
    page.legende(
        "Dossier où le serveur de ce poste crée une base nommée sans chemin (ex. SOCIETE2027.fdb), retrouvée sous ce même "
        "nom depuis tous les postes. Le modifier redémarre le service Firebird à la fin de l'assistant : les autres postes "
        "seront déconnectés.",
        {}, PLI);
    // Stands outside saisies_, because this is a setting of the server and not a column of the
    // base. terminer therefore checks it and applies it by a path of its own.
    dossier_bases_ = new FormField(page.page(), "Dossier des bases du serveur",
                                   {.indice = "ex : D:\\Bases  ou  /srv/firebird", .defaut = etat.dossier()});
    page.rangee({dossier_bases_});
    // The chooser opens on what the field holds, and cancelling it leaves the field as it was. The
    // folder can still be typed by hand.
    page.poser(new ui::Button(page.page(), "Parcourir…", [this] {
        wxDirDialog choix(this, en_wx(tr("Dossier des bases du serveur Firebird")), en_wx(dossier_bases_->valeur()));
        if (choix.ShowModal() == wxID_OK) dossier_bases_->mettre(en_utf8(choix.GetPath()));
    }));
}

// Gives the folder to apply, or an empty string when there is nothing to do: the field isn't
// offered, was emptied, or still holds the folder in use. With D:\Bases in use, leaving it gives
// "" while typing E:\Bases gives E:\Bases. An empty answer spares the service a restart.
std::string AssistantDialog::dossier_bases_voulu() const {
    if (!dossier_bases_) return {};
    const std::string voulu = dossier_bases_->valeur();
    // Compared with the state of the server as it is now, not as it was when the page was made.
    return voulu == firebird_dossier_bases::etat_serveur_local().dossier() ? "" : voulu;
}

// Three sections that other steps lean on: the currency drives the number of decimals, and the
// opening month drives the dates proposed for the accounting year.
void AssistantDialog::devise(MiseEnPage& page) {
    page.section("Devise");
    page.legende("Monnaie dans laquelle tous les montants sont saisis et imprimés.", {}, PLI);
    page.rangee({"devise_code", "devise_libelle", {"devise_symbole", "Symbole"}});
    page.section("Formats d'affichage");
    page.legende("Nombre de décimales retenues pour les montants et pour les quantités.", {}, PLI);
    page.rangee({{"nb_decimales_montant", "Décimales des montants"}, {"nb_decimales_quantite", "Décimales des quantités"}});
    // Set once the row above has created the field, as it is looked up by its column.
    saisies_.champ("devise_code").sur_changement([this] {
        const ChampFiche& devise = saisies_.champ("devise_code");
        const std::string code = devise.valeur().texte();
        // Waits for a full code: after "XO" nothing happens, after "XOF" the decimals are looked
        // up. The test on `modifie` keeps the stored number of decimals as long as the currency is
        // still the one that was loaded.
        if (code.size() == 3 && devise.modifie())
            saisies_.champ("nb_decimales_montant").mettre(assistant_config::decimales_de(code));
    });
    page.section("Exercice");
    page.legende(
        "Mois d'ouverture de l'exercice comptable ; il sert de base aux dates proposées à l'étape « Exercice comptable ».", {},
        PLI);
    // Read again each time dates are proposed, with January as the month when it is empty.
    page.rangee({{"exercice_debut_mois", "Mois de début d'exercice"}});
}

// Plain fields that don't act on one another; they go from saisies_ to terminer with no handling
// of their own on this page.
void AssistantDialog::mentions(MiseEnPage& page) {
    page.section("Langue des documents imprimés");
    page.legende("La même pour tous les postes ; chaque utilisateur choisit celle de son écran dans Affichage ▸ Langue.", {},
                 PLI);
    page.rangee({{"langue_impression", "Langue d'impression"}});
    page.section("Mentions imprimées sur les documents");
    page.legende("Textes repris au bas des factures et des devis.", {}, PLI);
    page.rangee({"pied_facture_texte"});
    page.rangee({{"conditions_vente", "Conditions générales de vente"}});
    page.section("Stock");
    page.rangee({{"autoriser_vente_negative", "Autoriser la vente en stock négatif (réglage société)"}});
}

// The two columns fill separately, which is why the payroll section can be added on the left after
// the whole right column is made. Some boxes here depend on others, and activer_modules keeps them
// in step.
void AssistantDialog::modules(MiseEnPage& page) {
    auto colonnes = page.colonnes();
    MiseEnPage &gauche = colonnes[0], &droite = colonnes[1];
    gauche.section("Formule");
    gauche.rangee({"bundle"});
    gauche.section("Modules actifs");
    gauche.legende("Un module désactivé disparaît des menus, de la barre latérale et de la barre d'outils.");
    // One row for each module, so that a further one takes no more than its column in this list.
    // Those of the subscriptions and of the point of sale are placed on the right, beside the
    // fields that depend on them.
    for (const char* module : {"module_stock_actif", "module_facturation_actif", "module_paie_rh_actif", "module_comptable_actif",
                               "module_caisse_actif", "module_projets_actif"})
        gauche.rangee({module});
    droite.section("Abonnements");
    droite.rangee({"module_abonnements_actif"});
    droite.rangee({"abo_activite_principale"});
    droite.rangee({"abo_ventes_classiques"});
    droite.section("Point de vente");
    droite.rangee({"module_pos_actif"});
    // Kept as a member because activer_modules switches it later on, also from the summary. It has
    // to exist before the first call below.
    pos_ = std::make_unique<BlocPos>(droite, saisies_);
    gauche.section("Paie");
    gauche.rangee({"paie_simplifiee"});
    gauche.legende(
        "Pour les très petites entreprises ou artisans : masque les rubriques de paie, ne fixe que le salaire de base par "
        "employé et simplifie la saisie des bulletins.");
    // The four boxes that others depend on. Invoicing is among them because the point of sale
    // block looks at it too.
    for (const char* colonne :
         {"module_abonnements_actif", "abo_activite_principale", "module_pos_actif", "module_facturation_actif"})
        saisies_.champ(colonne).sur_changement([this] { activer_modules(); });
    // Sets the starting state from the loaded values, before the user has changed anything.
    activer_modules();
}

// Enables fields according to the boxes above them, without unticking anything. It can be called
// at any time once the page is made.
void AssistantDialog::activer_modules() {
    const bool abonnements = coche("module_abonnements_actif");
    saisies_.activer("abo_activite_principale", abonnements);
    // Needs both boxes: with the module off, the main activity may still be ticked, and testing it
    // alone would leave this field open under a closed one.
    saisies_.activer("abo_ventes_classiques", abonnements && coche("abo_activite_principale"));
    pos_->activer(coche("module_pos_actif"), coche("module_facturation_actif"));
}

// Sales and discounts stand on the left, taxes on the right. The tax regime is a group of radio
// buttons that no field of saisies_ stands for, so it is read, followed and written separately.
void AssistantDialog::commercial(MiseEnPage& page) {
    auto colonnes = page.colonnes();
    MiseEnPage &gauche = colonnes[0], &droite = colonnes[1];
    gauche.section("Ventes");
    gauche.rangee({"vente_credit_interdite"});
    gauche.rangee({"facturer_si_stock_negatif"});
    gauche.rangee({{"afficher_composants_saisie", "Afficher les composants des articles composés"}});
    gauche.rangee({{"nb_jours_echeance_factures", "Délai d'échéance des factures (jours)"}});
    gauche.section("Remises client");
    gauche.legende("Règle appliquée quand plusieurs remises visent une même ligne.",
                   "« Priorité » retient la remise la plus favorable au client ; « Cascade » les cumule successivement.", 340);
    gauche.rangee({"mode_application_remises"});
    gauche.rangee({{"remise_libre_max", "Remise libre max. (%)"}});

    droite.section("Assujettissement aux taxes");
    droite.legende(
        "Dit si la société facture des taxes.",
        "« Totalement exonéré » : aucune taxe, toutes les options de taxe sont grisées dans le logiciel. « Exonéré sauf » : "
        "une seule taxe, appliquée à toutes les lignes du domaine choisi, à son taux par défaut. « Assujetti » : taxes et "
        "taux librement configurés.",
        340);
    // Taken straight from the options record, since the buttons have no field that would load it.
    const std::string actuel = saisies_.options().texte("regime_taxes");
    for (std::size_t i = 0; i < regimes_.size(); ++i) {
        // The style on the first button opens the group; the next two join it, so that choosing
        // one releases the others.
        regimes_[i] = new ui::RadioButton(page.page(), REGIMES[i].second, i == 0 ? wxRB_GROUP : 0);
        regimes_[i]->SetValue(actuel == REGIMES[i].first);
        regimes_[i]->Bind(wxEVT_RADIOBUTTON, [this](wxCommandEvent&) { activer_taxes(); });
        droite.poser(regimes_[i]);
        // The tax and its field of application go right under the button that they belong to. The
        // string_view makes this a comparison of texts and not of addresses.
        if (REGIMES[i].first == std::string_view(taxes_service::EXONERE_SAUF))
            droite.rangee({"taxe_exception_code", "taxe_exception_domaine"});
    }
    droite.section("Taxes par défaut");
    droite.legende(
        "Utilisée seulement si l'article et sa famille n'ont aucune taxe propre.",
        "Les taxes d'une ligne viennent d'abord de l'article, à défaut de sa famille ; « (aucune) » rend la ligne hors "
        "taxe.",
        340);
    droite.rangee({"taxe_defaut_vente", "taxe_defaut_achat"});
    // Without an active tax type the two lists above have nothing useful to offer, so the user is
    // told where to create one.
    if (!existe(db_, "types_taxes"))
        avertir(droite, "Aucun type de taxe actif n'est défini.\nCréez-les ensuite dans Paramètres > Taxes.");
    // Has to come after both pairs of fields are made, as it switches all four.
    activer_taxes();
}

// The position of the chosen button is its index in REGIMES: the second one, at index 1, gives
// EXONERE_SAUF. With no button chosen the company counts as subject to taxes. The commercial step
// must have been made, or the buttons are still null.
std::string AssistantDialog::regime() const {
    const auto choisi = std::ranges::find_if(regimes_, [](const auto* bouton) { return bouton->GetValue(); });
    return choisi == regimes_.end() ? taxes_service::ASSUJETTI : REGIMES[choisi - regimes_.begin()].first;
}

// Leaves open only what the regime uses: the exception for EXONERE_SAUF, the default taxes for
// ASSUJETTI, neither for EXONERE. The fields keep their values while closed, so changing the
// regime back and forth loses nothing.
void AssistantDialog::activer_taxes() {
    const std::string choisi = regime();
    for (const char* colonne : {"taxe_exception_code", "taxe_exception_domaine"})
        saisies_.activer(colonne, choisi == taxes_service::EXONERE_SAUF);
    for (const char* colonne : {"taxe_defaut_vente", "taxe_defaut_achat"})
        saisies_.activer(colonne, choisi == taxes_service::ASSUJETTI);
}

// Goes from the general to the particular: the mode of the application, then those of customers
// and suppliers, then one for each type of payment.
void AssistantDialog::paiements(MiseEnPage& page) {
    page.section("Modes de paiement par défaut");
    page.legende(
        "Priorité : mode du tiers, puis type de paiement, puis Clients/Fournisseurs, puis application.",
        "Sur tout nouveau paiement, le mode inscrit sur la fiche du tiers l'emporte ; à défaut le mode du type de paiement ; "
        "à défaut le mode commun clients/fournisseurs ; à défaut le mode par défaut de l'application.",
        PLI);
    page.rangee({"mode_paiement_defaut_app"});
    page.rangee({"mode_paiement_defaut_clients", "mode_paiement_defaut_fournisseurs"});
    page.section("Modes de règlement par type de paiement");
    page.rangee({{"mode_reglement_vente_defaut", "Vente"},
                 {"mode_reglement_achat_defaut", "Achat"},
                 {"mode_reglement_depense_defaut", "Dépense"},
                 {"mode_reglement_salaire_defaut", "Salaire"}});
    page.section("Génération automatique des paiements");
    page.legende("Crée le règlement en même temps que le document, sans saisie séparée.", {}, PLI);
    // Filled in turn, so that sales face purchases and expenses face salaries.
    auto colonnes = page.colonnes();
    colonnes[0].rangee({"generation_auto_paiement_vente"});
    colonnes[1].rangee({"generation_auto_paiement_achat"});
    colonnes[0].rangee({"generation_auto_paiement_depense"});
    colonnes[1].rangee({"generation_auto_paiement_salaire"});
    // The lists of modes have nothing active to offer in that case; the summary repeats the check.
    if (!existe(db_, "modes_paiement"))
        avertir(page, "Aucun mode de paiement actif n'est défini.\nCréez-les ensuite dans Paramètres > Modes paiement.");
}

// Settings for codes that are produced later, when a record is created. Nothing here touches an
// article, customer, supplier or employee that exists.
void AssistantDialog::articles(MiseEnPage& page) {
    page.section("Références et codes-barres");
    page.legende("Génération automatique à la création d'un article.", {}, PLI);
    page.rangee({"generation_auto_ref_article"});
    page.rangee({"generation_auto_code_barres"});
    page.rangee({"racine_code_barre", "type_code_barres"});
    page.section("Codes clients, fournisseurs et employés");
    page.legende("Le code est proposé à la création d'une fiche, jamais sur une fiche existante, et reste modifiable à la main.",
                 {}, PLI);
    // The null label leaves the field its usual one; it is there only to reach the value after it.
    page.rangee({{"generation_auto_code_client", nullptr, 2}, "racine_code_client", "longueur_code_client"});
    page.rangee({{"generation_auto_code_fournisseur", nullptr, 2}, "racine_code_fournisseur", "longueur_code_fournisseur"});
    page.rangee({{"generation_auto_code_employe", nullptr, 2}, "racine_code_employe", "longueur_code_employe"});
}

// Has no fixed list of fields: one pair is made for each row of the numbering table, and each row
// becomes a record of its own in saisies_. The counter itself is not offered, so that numbers
// already issued can't come back by accident.
void AssistantDialog::numerotation(MiseEnPage& page) {
    page.section("Numérotation des documents");
    page.legende(
        "Préfixe et longueur de la séquence, par type de document (ex. FAV- + 6 chiffres donne FAV-2026-000001).",
        "Le compteur en cours n'est pas modifiable ici : le remettre à zéro se fait depuis Paramètres > Numérotation, en "
        "connaissance des numéros déjà émis.",
        760);
    auto colonnes = page.colonnes();
    std::size_t i = 0;
    for (const Row& ligne : db_.table("parametres_numerotation").order_by("libelle").get()) {
        // The record is kept by saisies_, and the two fields below are tied to it; terminer then
        // finds their changes together with the others.
        BaseModel& sequence = saisies_.ajouter(BaseModel(db_, PARAMETRES_NUMEROTATION, ligne));
        // A type without a label is shown by its code, so that no pair of fields stands without a
        // title.
        const std::string titre = ligne.texte(ligne.est_vide("libelle") ? "code_type" : "libelle");
        auto* zone = page.page();
        const auto& prefixe = saisies_.creer(zone, sequence, {titre.c_str(), "prefixe"});
        // Limits the sequence to between four and eight digits; a length of 6 writes the first
        // number as 000001.
        const auto& longueur = saisies_.creer(zone, sequence, {"Longueur", "longueur_sequence", fiche::parmi({4, 5, 6, 7, 8})});
        // Shares the rows out in turn: 0, 2 and 4 go left, 1, 3 and 5 go right. The prefix takes
        // three parts of the width and the length one.
        colonnes[i++ % 2].rangee({{prefixe.fenetre(), 3}, {longueur.fenetre(), 1}});
    }
    // The counter doubles as a test: still zero means that the table gave no row, and the page
    // would otherwise be blank.
    if (!i) page.legende("Aucun paramètre de numérotation n'est encore défini.");
}

// Records that are created here ------------------------------------------------------------------------------------

ChampFiche& AssistantDialog::ajouter(Fiche& fiche, wxWindow* page, const ChampDef& champ) {
    // Creates the field on the record and notes it under its column, for activer, proposer_dates
    // and the summary to find. The record must be set first. If the step is made again after a
    // failure, the new field replaces the old pointer.
    return *(fiche.champs[champ.colonne] = &saisies_.creer(page, *fiche.fiche, champ));
}

/// The code of a record that exists never changes here.
void AssistantDialog::activer(const Fiche& fiche) const {
    // With the box unticked everything is closed. With it ticked, an existing record opens all but
    // its code, and a new one opens everything. It reads the box, so `voulue` has to be set before
    // the first call.
    for (const auto& [colonne, champ] : fiche.champs)
        champ->lecture_seule(!fiche.voulue->GetValue() || (colonne == "code" && !fiche.fiche->est_nouveau()));
}

// Updates the main warehouse or prepares a first one. Nothing reaches the base from here: terminer
// writes the record, or leaves it out when the box is unticked.
void AssistantDialog::depot(MiseEnPage& page) {
    // Takes the warehouse of type PRINCIPAL, or failing that the one with the lowest id. With 1 of
    // another type and 4 as PRINCIPAL it gives 4; without any PRINCIPAL it gives 1.
    const auto actuel = db_.fetch_one("SELECT * FROM depots ORDER BY CASE WHEN type_depot = 'PRINCIPAL' THEN 0 ELSE 1 END, id");
    // Either the row found or a starting one with the code DEP01. Only the starting row sets
    // est_par_defaut: a warehouse that exists keeps its own value. The record lives in saisies_,
    // and depot_ just points to it.
    depot_.fiche = &saisies_.ajouter(BaseModel(
        db_, DEPOTS, actuel ? *actuel : Row{{"code", "DEP01"}, {"libelle", tr("Dépôt principal")}, {"est_par_defaut", 1}}));
    page.section("Dépôt principal");
    page.legende("Au moins un dépôt est nécessaire pour que les mouvements de stock puissent être enregistrés.", {}, PLI);
    // Ticked from the start, so going through the wizard without touching this page still creates
    // a missing warehouse.
    page.poser(depot_.voulue = new ui::CheckBox(page.page(), "Créer / mettre à jour le dépôt principal", true));
    // Makes a field, notes it in depot_ and hands its window to the row.
    const auto champ = [&](const ChampDef& def) { return MiseEnPage::Cellule(ajouter(depot_, page.page(), def).fenetre()); };
    page.rangee({champ({"Code", "code"}), champ({"Libellé", "libelle"})});
    page.rangee({champ({"Ville", "ville"}), champ({"Téléphone", "telephone"})});
    page.rangee({champ({"Type de dépôt", "type_depot"})});
    page.legende(
        actuel ? "Un dépôt existe déjà : ses informations sont mises à jour. Son code n'est pas modifiable ici, les mouvements "
                 "de stock déjà enregistrés le référencent."
               : "Aucun dépôt n'existe : celui-ci sera créé.",
        {}, PLI);
    depot_.voulue->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) { activer(depot_); });
    // The event comes only when the user clicks, so the first state has to be set here, once all
    // the fields exist.
    activer(depot_);
}

// Works like the warehouse step, with one more thing: the dates can be proposed again by a button,
// which may even move the page to another accounting year.
void AssistantDialog::exercice(MiseEnPage& page) {
    // Only open years count. The one marked current wins, then the one that starts last: with 2025
    // and 2026 open and neither marked, it gives 2026.
    const auto actuel =
        db_.fetch_one("SELECT * FROM exercices_comptables WHERE statut = 'OUVERT' ORDER BY est_courant DESC, date_debut DESC");
    // This page may be made in the background before the user has chosen the month. It then starts
    // from the month loaded from the base, and the button below takes up the new one.
    const int mois = static_cast<int>(saisies_.valeur("exercice_debut_mois").entier(1));
    // Without an open year the record starts from the proposal for today; otherwise it holds the
    // stored dates, and the proposal waits for the button.
    exercice_.fiche = &saisies_.ajouter(
        BaseModel(db_, EXERCICES_COMPTABLES, actuel ? *actuel : compta_model::exercice_propose(mois, aujourdhui())));
    page.section("Exercice comptable courant");
    page.legende(
        "Période sur laquelle les écritures sont imputées. Les dates proposées découlent du mois de début d'exercice choisi à "
        "l'étape « Devise & formats ».",
        {}, PLI);
    page.poser(exercice_.voulue = new ui::CheckBox(page.page(), "Créer / mettre à jour l'exercice courant", true));
    // Same helper as for the warehouse, but the fields are noted in exercice_.
    const auto champ = [&](const ChampDef& def) { return MiseEnPage::Cellule(ajouter(exercice_, page.page(), def).fenetre()); };
    page.rangee({champ({"Code", "code"}), champ({"Libellé", "libelle"})});
    page.rangee({champ({"Date de début", "date_debut"}), champ({"Date de fin", "date_fin"})});
    page.poser(new ui::Button(page.page(), "Proposer les dates", [this] { proposer_dates(); }));
    // Kept because proposer_dates replaces this text when the page turns to another year.
    avis_exercice_ = page.legende(
        actuel ? "Un exercice ouvert existe déjà : ses dates sont mises à jour et il devient l'exercice courant. Son code n'est "
                 "pas modifiable ici."
               : "Aucun exercice n'existe : celui-ci sera créé et marqué courant.",
        {}, PLI);
    exercice_.voulue->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) { activer(exercice_); });
    activer(exercice_);
}

// Recomputes the year from the month now on screen. A new record takes the whole proposal and a
// running one just its dates; a finished one that holds entries is left as it is, and the page
// turns to the year after it.
void AssistantDialog::proposer_dates() {
    const int mois = static_cast<int>(saisies_.valeur("exercice_debut_mois").entier(1));
    const Row propose = compta_model::exercice_propose(mois, aujourdhui());
    // A reference on purpose: the assignment further down changes the record in place, so the
    // fields and exercice_ go on pointing to the right object.
    BaseModel& fiche = *exercice_.fiche;
    // Copied now, from the record and not from the fields, because the record may be replaced
    // below.
    const std::string debut = fiche.texte("date_debut"), fin = fiche.texte("date_fin");
    // A year that is over keeps what it has: the next one stands beside it.
    const bool passe = !fiche.est_nouveau() && fin < propose.texte("date_debut") && compta_model::a_des_pieces(db_, debut, fin);
    if (passe) {
        // Has to be said before the record is replaced, while it still gives the label of the old
        // year.
        avis_exercice_->SetLabelText(
            tr("« {libelle} » garde ses dates et ses pièces : l'exercice suivant devient l'exercice courant.",
               {{"libelle", fiche["libelle"]}}));
        // The next year may already have been opened. It must contain today: on 2027-02-10, an
        // open year from 2027-01-01 to 2027-12-31 is taken up instead of creating a second one
        // beside it.
        const auto suivant =
            db_.fetch_one("SELECT * FROM exercices_comptables WHERE statut = 'OUVERT' AND date_debut <= ? AND date_fin >= ?",
                          {aujourdhui(), aujourdhui()});
        fiche = BaseModel(db_, EXERCICES_COMPTABLES, suivant ? *suivant : propose);
        // The record has changed, and with it the right to edit the code: open for a new year,
        // closed for one that was found.
        activer(exercice_);
    }
    // Runs over the columns of the proposal, but after a change of year takes the values from the
    // record, which may hold a stored year with other dates. An existing year that goes on keeps
    // its code and label. at() throws for an unknown column, so one added to the proposal needs a
    // field on this page.
    for (const auto& [colonne, valeur] : propose)
        if (passe || fiche.est_nouveau() || colonne.starts_with("date"))
            exercice_.champs.at(colonne)->mettre(passe ? fiche[colonne] : valeur);
}

// The last page ----------------------------------------------------------------------------------------------------

void AssistantDialog::recapitulatif(MiseEnPage& page) {
    // Makes just the frame, with empty texts and an empty grid. resumer fills them whenever the
    // step is opened.
    page.section("Récapitulatif");
    page.legende("Vérifiez ces valeurs, puis cliquez sur « Terminer » pour les enregistrer.", {}, PLI);
    // Kept as the parent of the lines that resumer creates long after this method has returned.
    page_recapitulatif_ = page.page();
    resume_ = new wxFlexGridSizer(2, FromDIP(wxSize(24, 4)));
    // The values take the width that is left, while the labels stay as wide as they need.
    resume_->AddGrowableCol(1);
    // Above what they are about: below, a small screen would hide them.
    auto* rang = new wxBoxSizer(wxHORIZONTAL);
    rang->Add(eteints_ = new ui::StaticText(page.page(), "", ui::font(9), C::WARNING_TEXT), 0, wxALIGN_CENTER | wxRIGHT,
              FromDIP(12));
    // Switches on the modules named beside it without going back to their step. resumer hides both
    // when none of them is off.
    rang->Add(allumer_ = new ui::Button(page.page(), "Activer", [this] { allumer_modules(); }));
    page.pile()->Add(rang, 0, wxBOTTOM, FromDIP(4));
    page.pile()->Add(manques_ = new ui::StaticText(page.page(), "", ui::font(9), C::DANGER_TEXT));
    page.pile()->Add(resume_, 0, wxEXPAND | wxBOTTOM, FromDIP(12));
}

/// Those that nearly every company looks for in the menus.
static constexpr std::array ATTENDUS{std::pair{"module_pos_actif", a_traduire("Point de vente")},
                                     std::pair{"module_stock_actif", a_traduire("Gestion de stock")},
                                     std::pair{"module_facturation_actif", a_traduire("Facturation")}};

// Ticks the expected modules in the fields and saves nothing yet; those already on stay on. The
// boxes that depend on them are brought in line before the summary is written again.
void AssistantDialog::allumer_modules() {
    for (const auto& [module, nom] : ATTENDUS) saisies_.champ(module).mettre(1);
    activer_modules();
    resumer();
    // resumer has just hidden the button that was pressed, so the focus needs another place.
    terminer_->SetFocus();
}

// Describes what is on screen now, not what the base holds. It reads fields from nearly every
// step, and the buttons and boxes of some, so the steps must all have been made; aller sees to
// that before it calls this.
void AssistantDialog::resumer() {
    const auto texte = [&](const char* colonne) { return saisies_.valeur(colonne).texte(); };
    const auto ou_tiret = [](const std::string& valeur) { return valeur.empty() ? "—" : valeur; };
    // For fields where a choice is made: the wording to show, while `texte` gives the stored
    // value, such as SEPAREES.
    const auto entree = [&](const char* colonne) { return tr(saisies_.entree(colonne)); };
    const auto oui_non = [&](const char* module) { return tr(coche(module) ? "oui" : "non"); };
    // Destroys the lines of the last visit along with their windows; without this each visit would
    // add a second list under the first.
    resume_->Clear(true);
    const auto ajouter = [&](const char* libelle, const std::string& valeur) {
        resume_->Add(new ui::StaticText(page_recapitulatif_, libelle, ui::font(10), C::TEXT2));
        auto* champ = new ui::StaticText(page_recapitulatif_, "", ui::bold(10));
        // The value may be anything the user typed, so it goes in as plain text, where an
        // ampersand stays visible.
        champ->SetLabelText(valeur);
        resume_->Add(champ);
    };
    ajouter("Société", ou_tiret(texte("raison_sociale")));
    ajouter("Ville / Pays", ou_tiret(texte("ville")) + " / " + ou_tiret(texte("pays")));
    ajouter("Devise", ou_tiret(texte("devise_code")) + " (" + ou_tiret(texte("devise_symbole")) + ")");
    ajouter("Décimales", tr("{montants} pour les montants, {quantites} pour les quantités",
                            {{"montants", texte("nb_decimales_montant")}, {"quantites", texte("nb_decimales_quantite")}}));
    ajouter("Début d'exercice", entree("exercice_debut_mois"));
    ajouter("Formule", entree("bundle"));
    ajouter("Gestion de stock", oui_non("module_stock_actif"));
    ajouter("Facturation", oui_non("module_facturation_actif"));
    ajouter("Module Paie / RH", oui_non("module_paie_rh_actif"));
    ajouter("Module Comptable", oui_non("module_comptable_actif"));
    ajouter("Module Caisse", oui_non("module_caisse_actif"));
    ajouter("Gestion de projets", oui_non("module_projets_actif"));
    // With the module off the line just says no, even if the main activity is still ticked, which
    // agrees with what terminer writes. Otherwise it adds how the other sales are handled.
    ajouter("Abonnements",
            oui_non("module_abonnements_actif") + (!coche("module_abonnements_actif") || !coche("abo_activite_principale") ? ""
                                                   : texte("abo_ventes_classiques") == "SEPAREES"
                                                       ? tr(" — activité principale, ventes accessoires gérées à part")
                                                       : tr(" — activité principale, ventes accessoires avec les abonnements")));
    // The invoicing mode is added only when both modules are on.
    ajouter("Point de vente",
            oui_non("module_pos_actif") +
                (coche("module_pos_actif") && coche("module_facturation_actif") ? " — " + entree("pos_mode_facturation") : ""));
    ajouter("Échéance factures", tr("{n} jours", {{"n", texte("nb_jours_echeance_factures")}}));
    const std::string choisi = regime();
    // Follows the three regimes. For the exception, an empty tax code shows a dash, so that a
    // choice left out can be seen before saving.
    ajouter("Taxes", choisi == taxes_service::EXONERE ? tr("totalement exonéré")
                     : choisi == taxes_service::EXONERE_SAUF
                         ? tr("exonéré sauf {taxe} — {domaine}",
                              {{"taxe", ou_tiret(texte("taxe_exception_code").empty() ? "" : entree("taxe_exception_code"))},
                               {"domaine", minuscules(entree("taxe_exception_domaine"))}})
                         : tr("assujetti — taxe par défaut des ventes : {taxe}", {{"taxe", entree("taxe_defaut_vente")}}));
    ajouter("Mode paiement app.", entree("mode_paiement_defaut_app"));
    // Reads the field and not the record, so that what was just typed is shown. at() needs the
    // column to have been added on its page.
    const auto de = [](const Fiche& fiche, const char* colonne) { return fiche.champs.at(colonne)->valeur().texte(); };
    // No line when the box is unticked, since that record won't be written; the same goes for the
    // year below.
    if (depot_.voulue->GetValue()) ajouter("Dépôt principal", de(depot_, "code") + " — " + de(depot_, "libelle"));
    if (exercice_.voulue->GetValue())
        ajouter("Exercice courant", de(exercice_, "code") + " (" + fmt_date(de(exercice_, "date_debut")) + " → " +
                                        fmt_date(de(exercice_, "date_fin")) + ")");
    // Appears only when the folder would really change, and so warns of the restart just when
    // there will be one.
    if (const std::string dossier = dossier_bases_voulu(); !dossier.empty())
        ajouter("Dossier des bases", tr("{dossier} (le service Firebird redémarrera)", {{"dossier", dossier}}));

    std::vector<std::string> eteints;
    for (const auto& [module, nom] : ATTENDUS)
        if (!coche(module)) eteints.push_back(tr(nom));
    // Set even when the list is empty; the text and its button are then hidden below.
    eteints_->SetLabelText("⚠  " + tr("Éteint, donc absent des menus : {modules}. S'allume à l'étape « Modules ».",
                                      {{"modules", joindre(eteints, ", ")}}));
    eteints_->Show(!eteints.empty());
    allumer_->Show(!eteints.empty());
    // Gathers one line for each thing that is lacking, and stays empty when there is none. These
    // lines inform and don't disable the last button.
    std::string manques;
    const auto signaler = [&](bool manque, const char* message) {
        if (manque) manques += "⚠  " + tr(message) + "\n";
    };
    // The name can still be empty here: aller asks for it only on leaving its own step, and the
    // list lets one jump from the welcome page straight past it.
    signaler(texte("raison_sociale").empty(), "La raison sociale est obligatoire (étape « Identité »).");
    // Asked of the base again on each visit, so a mode or a tax created since the page was made
    // clears its warning.
    signaler(!existe(db_, "modes_paiement"), "Aucun mode de paiement actif : à créer dans Paramètres > Modes paiement.");
    signaler(!existe(db_, "types_taxes"), "Aucun type de taxe actif : à créer dans Paramètres > Taxes.");
    manques_->SetLabelText(manques);
    // The number of lines changes from one visit to the next, so the page is laid out again and
    // then its scrolling range is worked out from the new size.
    page_recapitulatif_->Layout();
    dynamic_cast<wxScrolledWindow*>(page_recapitulatif_)->FitInside();
}

/*
 * Describes the employee's record as a table of tabs and fields, and adds two parts of its own:
 * his pay items and the roles ticked in ProfilsEmploye. FicheDialog drives it through the
 * overrides. The parts are made along with their pages, so rubriques_ and profils_ start null and
 * the two flags start false, and code that runs outside the making of a page tests them first.
 * When the record changes, fiche_changee() fills again what has been made; ecrire_parts() writes
 * both parts under the employee's code. The list of employees and its registration as a screen
 * come last.
 */
#include "ui/paie/fiche_employe.h"

#include "base/dates.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "services/articles/nouvelles_fiches.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/formulaire.h"
#include "ui/paie/rubriques_employe.h"
#include "utils/journal.h"
#include "utils/langues.h"

using namespace fiche;
using ui::C;

// page_garnie() recognises these tabs by their title. Sharing the constants with the definition
// below keeps both in step when a title is reworded.
static constexpr const char *IDENTITE = "① Identification", *CONTRAT = "③ Poste & Contrat", *PAIE = "④ Banque & Paie";

// Two entries have no column behind them: the "rubriques" field, marked propre, whose window comes
// from creer_widget(), and the "profils" tab, whose page comes from creer_page(). Both overrides
// ignore the key or definition they receive, so a second entry of either kind would need them to
// tell the two apart.
static const FicheDef FICHE_EMPLOYE = {
    .modele = EMPLOYES,
    .nouveau = "Nouvel employé",
    .existant = "Modifier l'employé",
    .help_id = "employes",
    .champs =
        {
            onglet(IDENTITE),
            section("Identité"),
            {"code", sur(6), indice("ex : EMP-001")},
            {"civilite", sur(6), aucun("(Non précisé)"), parmi({"M.", "Mme", "Dr.", "Prof."})},
            {"nom", sur(4), indice("Nom de famille")},
            {"prenom", sur(4), indice("Prénom(s)")},
            {"nom_jeune_fille", sur(4), indice("Si différent du nom")},
            section("État civil & Naissance"),
            {"date_naissance", sur(4)},
            {"lieu_naissance", sur(4), indice("Ville, Pays")},
            {"nationalite", sur(4)},
            {"situation_familiale", sur(6), aucun("(Non précisée)"),
             parmi({"Célibataire", "Marié(e)", "Divorcé(e)", "Veuf/Veuve"})},
            {"nombre_enfants", sur(6), sans_zero, exact, indice("ex : 2")},
            section("Pièces d'identité & Numéros officiels"),
            {"numero_cin", sur(6), indice("Carte d'identité")},
            {"numero_passeport", sur(6), indice("Passeport")},
            {"numero_cnss", sur(6), indice("Sécurité sociale")},
            {"numero_contribuable", sur(6), indice("Numéro fiscal")},

            onglet("② Contact"),
            section("Adresse personnelle"),
            {"adresse_ligne1", sur(6), indice("Rue, quartier…")},
            {"adresse_ligne2", sur(6), indice("Complément (optionnel)")},
            {"quartier", sur(6)},
            {"ville", sur(6)},
            {"code_postal", sur(6), indice("0000")},
            {"pays", sur(6)},
            section("Téléphones & Emails"),
            {"telephone1", sur(4), indice("Avec l'indicatif du pays")},
            {"telephone2", sur(4), indice("Avec l'indicatif du pays")},
            {"mobile", sur(4), indice("Avec l'indicatif du pays")},
            {"email", sur(6), indice(a_traduire("prenom.nom@exemple.com"))},
            {"email_personnel", sur(6), indice(a_traduire("prenom.nom@exemple.com"))},

            onglet(CONTRAT),
            section("Organisation"),
            {"departement_code", sur(6), aucun("(aucun)")},
            {"poste_code", sur(6), aucun("(aucun)")},
            {"responsable_hierarchique_code", sur(12), aucun("(aucun)")},
            section("Contrat de travail"),
            {"type_contrat", sur(6), initial("CDI"),
             parmi({{"CDI", a_traduire("CDI")},
                    {"CDD", a_traduire("CDD")},
                    {"STAGE", a_traduire("Stage")},
                    {"ESSAI", a_traduire("Essai")},
                    {"JOURNALIER", a_traduire("Journalier")},
                    {"FREELANCE", a_traduire("Freelance")},
                    {"INTERIM", a_traduire("Intérim")},
                    {"BÉNÉVOLAT", a_traduire("Bénévolat")}})},
            {"date_embauche", sur(6), aide("L'ancienneté compte à partir de ce jour")},
            {"date_fin_contrat", sur(6)},
            {"salaire_base", sur(6), montant, sans_zero, indice("ex : 350000")},
            section("Compte utilisateur lié"),
            {"utilisateur_login", sur(6), aucun("(aucun)"), aide("Laisser vide si pas de compte applicatif")},

            onglet(PAIE),
            {"mode_paiement_code", sur(6), aucun("(aucun)")},
            {"rib", sur(6), indice("Code banque – Code guichet – N° compte – Clé")},
            {"banque_nom", sur(6)},
            {"banque_agence", sur(6)},
            {"", "rubriques", propre, sur(12)},

            onglet("⑤ Divers"),
            section("Photo"),
            {"photo_chemin", sur(12), fichier},
            section("Statut"),
            {"est_actif", sur(12), initial(1)},
            section("Départ de l'entreprise"),
            {"date_depart", sur(4)},
            {"motif_depart", sur(8), indice("Démission, Licenciement, Retraite…")},
            section("Dates système"),
            {"date_creation", affiche, sur(6)},
            {"date_modification", affiche, sur(6)},
            section("Notes internes RH"),
            {"notes", note, indice("Observations, remarques RH, historique…")},

            onglet("⑥ Profils", "profils"),
        },
    .lignes{{"Rubriques de paie propres à cet employé", EMPLOYES_RUBRIQUES_PAIE, "employe_code"},
            {"Profils métier", EMPLOYES_PROFILS, "employe_code"}},
    .largeur = 910,
    .onglets_a_gauche = true,
};

/// The roles that he holds: one box each.
class ProfilsEmploye : public ui::Panel {
public:
    // Makes the boxes once, from the profiles that are active at this moment, and leaves them
    // unticked; montrer() then sets them for an employee and may be called again for another.
    ProfilsEmploye(wxWindow* parent, DatabaseWorker& db) : ui::Panel(parent), db_(db) {
        SetBackgroundColour(C::SURFACE);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        const auto ecrire = [this](std::string_view texte) {
            auto* ligne = new ui::StaticText(this, texte, ui::font(9), C::TEXT2);
            ligne->Wrap(FromDIP(620));
            return ligne;
        };
        pile->Add(
            ecrire("Rôles tenus par cet employé dans l'activité. Ils ne donnent aucun droit d'accès au logiciel (voir "
                   "Utilisateurs & rôles) : ils servent à ne proposer que les bonnes personnes dans les écrans de saisie — le "
                   "sélecteur « Commercial » d'une facture de vente, par exemple, n'affiche que les employés cochés "
                   "Commercial."),
            0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        pile->Add(sep_label(this, "Profils métier"), 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        for (const Row& profil : modeles::search(db, PROFILS, {.criteres = {{"est_actif", 1}}})) {
            const std::string code = profil.texte("code"), description(rogner(profil.texte("description")));
            auto* coche = check_field(this, "");
            // The label is set after creation through SetLabelText, which shows an ampersand in
            // the stored text as it is instead of taking it for a keyboard mnemonic. A profile
            // without a label shows its code.
            coche->SetLabelText(profil.texte("libelle", code));
            coche->SetMinSize(FromDIP(wxSize(190, -1)));
            coches_[code] = coche;
            auto* rangee = new wxBoxSizer(wxHORIZONTAL);
            rangee->Add(coche, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::ECART));
            if (!description.empty()) {
                auto* texte = new ui::StaticText(this, "", ui::font(9), C::TEXT2, wxST_ELLIPSIZE_END);
                texte->SetLabelText(description);
                // The line is cut with an ellipsis when it is too long, so the tooltip carries the
                // whole description.
                texte->wxWindow::SetToolTip(en_wx(description));
                rangee->Add(texte, 1, wxALIGN_CENTER_VERTICAL);
            }
            pile->Add(rangee, 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));
        }
        if (coches_.empty()) pile->Add(ecrire("Aucun profil défini. Créez-en dans Paramètres ▸ Profils."));
        auto* marge = new wxBoxSizer(wxVERTICAL);
        marge->Add(pile, 1, wxEXPAND | wxALL, FromDIP(ui::MARGE));
        SetSizer(marge);
    }

    // Reads the roles held into lus_, which modifies() later compares with the boxes. An empty
    // code, as for a new employee, skips the query and unticks every box.
    void montrer(const std::string& employe) {
        lus_.clear();
        if (!employe.empty())
            for (const Row& r : modeles::for_parent(db_, EMPLOYES_PROFILS, "employe_code", employe))
                lus_.insert(r.texte("profil_code"));
        for (const auto& [code, coche] : coches_) coche->SetValue(lus_.contains(code));
    }
    bool modifies() const {
        // Compares states and not clicks: a box that was ticked and then unticked again counts as
        // unchanged.
        return std::ranges::any_of(coches_, [this](const auto& c) { return c.second->GetValue() != lus_.contains(c.first); });
    }
    void ecrire(const std::string& employe) const {
        // Without a change the stored rows are left alone. Otherwise the ticked boxes are handed
        // over as the full set of this employee's rows. lus_ is not updated here, so modifies()
        // stays true until montrer() reads again.
        if (!modifies()) return;
        std::vector<Row> lignes;
        for (const auto& [code, coche] : coches_)
            if (coche->GetValue()) lignes.push_back({{"profil_code", code}});
        modeles::reecrire(db_, EMPLOYES_PROFILS, {{"employe_code", employe}}, lignes);
    }

private:
    DatabaseWorker& db_;
    std::map<std::string, ui::CheckBox*> coches_;
    std::set<std::string> lus_;
};

FicheEmploye::FicheEmploye(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
    : FicheDialog(parent, db, FICHE_EMPLOYE, cle, std::move(parcours)) {}

std::string FicheEmploye::nom() const {
    return fiche().texte("code") + "  —  " + std::string(rogner(fiche().texte("nom") + " " + fiche().texte("prenom")));
}

void FicheEmploye::initialiser(Row& valeurs) {
    // The hiring date is set first and outside sans_echec, so it does not depend on what the query
    // for the other starting values yields.
    valeurs.mettre("date_embauche", aujourdhui());
    sans_echec("ui.paie.fiche_employe", [&] { valeurs.mettre(nouvelles_fiches::debut(db(), EMPLOYES.table)); });
}

// Gives one of three windows: a note asking to save first, a hidden panel, or the real editor of
// pay items. Only the last sets rubriques_, so a null pointer means that there are no pay items to
// show, compare or write.
wxWindow* FicheEmploye::creer_widget(const ChampDef&, wxWindow* parent) {
    if (fiche().est_nouveau()) {
        auto* attente = new ui::StaticText(parent, "Enregistrez d'abord l'employé pour configurer ses rubriques de paie.",
                                           ui::font(10), C::TEXT2);
        // With simplified payroll there will be no pay items to configure even after saving, so
        // the note stays hidden.
        attente->Show(!paie_service::paie_simplifiee(db()));
        return attente;
    }
    if (paie_service::paie_simplifiee(db())) {
        // The caller gets a window in every case; this one is empty and hidden because simplified
        // payroll has no pay items per employee.
        auto* rien = new ui::Panel(parent);
        rien->Hide();
        return rien;
    }
    return rubriques_ = new RubriquesEmploye(parent, db());
}

wxWindow* FicheEmploye::creer_page(std::string_view, wxWindow* parent) {
    // The parent window owns the page and destroys it; profils_ only points to it. It is filled at
    // once, since the record may have been loaded long before its tab is opened.
    profils_ = new ProfilsEmploye(parent, db());
    profils_->montrer(fiche().texte("code"));
    return profils_;
}

void FicheEmploye::page_garnie(std::string_view titre) {
    // The flag says that the fields of this tab exist, so that fiche_changee() may call champ() on
    // them from now on.
    if (titre == IDENTITE) {
        identite_ = true;
        for (const char* colonne : {"civilite", "situation_familiale"}) reconnaitre(colonne);
    } else if (titre == CONTRAT) {
        contrat_ = true;
        reconnaitre("type_contrat");
        // A salary being typed reaches the pay items at once, before anything is saved.
        champ("salaire_base").sur_changement([this] { montrer_salaire(); });
    } else if (titre == PAIE) {
        montrer_rubriques();
    }
}

void FicheEmploye::fiche_changee() {
    // Only pages already made are brought up to date here. The others read the current record when
    // they are made, through page_garnie() or creer_page().
    if (identite_)
        for (const char* colonne : {"civilite", "situation_familiale"}) reconnaitre(colonne);
    if (contrat_) reconnaitre("type_contrat");
    montrer_rubriques();
    if (profils_) profils_->montrer(fiche().texte("code"));
}

/// Other programs store "CELIBATAIRE" for "Célibataire" and "cdd" for "CDD": the entry shows, and the value stays.
void FicheEmploye::reconnaitre(const char* colonne) {
    // Reduces a value to its folded letters and digits, so that case, accents, dots, brackets and
    // slashes do not count: "Veuf/Veuve" is compared as one word.
    const auto nu = [](const Value& valeur) {
        std::string lettres = plier(valeur.texte());
        // The cast is needed because std::isalnum is undefined for negative values, which the
        // bytes of a UTF-8 accent are where char is signed.
        std::erase_if(lettres, [](char c) { return !std::isalnum(static_cast<unsigned char>(c)); });
        return lettres;
    };
    const std::string stocke = nu(fiche()[colonne]);
    if (stocke.empty()) return;
    for (const EntreeDef& entree : champ(colonne).def().entrees) {
        const std::string connu = nu(entree.valeur);
        // A stored value may also be the beginning of an entry, but only from four characters on:
        // "VEUF" finds "Veuf/Veuve", whereas "CD" is not taken for "CDI", the first of two entries
        // that it could begin. The first match in the order of the definition wins; without a
        // match the field is left alone.
        if (connu == stocke || (stocke.size() > 3 && connu.starts_with(stocke))) return champ(colonne).remplir(entree.valeur);
    }
}

void FicheEmploye::montrer_rubriques() {
    // The items of the employee are loaded first, then the salary is passed to them.
    if (rubriques_) rubriques_->montrer(fiche().texte("code"));
    montrer_salaire();
}

void FicheEmploye::montrer_salaire() {
    // Once the contract page exists, its field counts, as it may hold a salary not yet saved;
    // before that there is no field to read and the stored salary is used.
    if (rubriques_)
        rubriques_->montrer_salaire(contrat_ ? champ("salaire_base").valeur().reel() : fiche()["salaire_base"].reel());
}

bool FicheEmploye::parts_modifiees() const {
    // A part whose page was never opened has no pointer and cannot have been changed.
    return (rubriques_ && rubriques_->modifiees()) || (profils_ && profils_->modifies());
}

void FicheEmploye::ecrire_parts(BaseModel& employe) {
    // The code is taken from the record handed in and not from fiche(). For a new employee
    // rubriques_ is null, but roles may already be ticked, and they are written under this code.
    if (rubriques_) rubriques_->ecrire(employe.texte("code"));
    if (profils_) profils_->ecrire(employe.texte("code"));
}

// The list ---------------------------------------------------------------------------------------------------------------

static const Cellule TELEPHONE = {[](const Row& employe, std::string_view) -> std::string {
    // The first number that is filled in wins, in this order: with no mobile but both telephones,
    // telephone1 is shown. The column name passed by the list is ignored.
    for (const char* colonne : {"mobile", "telephone1", "telephone2"})
        if (!employe.est_vide(colonne)) return employe.texte(colonne);
    return cellule::VIDE;
}};

static const ListeDef LISTE_EMPLOYES = {
    .modele = EMPLOYES,
    .titre = "Employés",
    .fiche = ouvrir_fiche<FicheEmploye>(),
    .colonnes = {{"Code", "code", 90},
                 {"civilite", 70},
                 {"nom", 250},
                 {"prenom", 250},
                 {"quartier", 140},
                 {"Téléphone", "mobile", 140, TELEPHONE}},
    .premier = "Nouvel employé",
    .help_id = "employes",
};

// Must stay below LISTE_EMPLOYES, whose fiche it reads while the statics are being initialised in
// order.
static const ecrans::Ecran ECRAN("employes", fabrique<LISTE_EMPLOYES>, LISTE_EMPLOYES.fiche);

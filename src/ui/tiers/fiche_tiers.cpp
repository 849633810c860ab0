/*
 * Describes and runs the sheets of clients and suppliers. Both definitions come from champs, which
 * puts what is particular to one kind into a common list of fields. FicheTiers creates the banner
 * and the follow-up pages when the dialog asks for them, keeps pointers to them, and through
 * lire_compte and lire_dette brings whichever exist up to date when the record or its documents
 * change. FicheClient adds the discounts page, its saving, the choice of price categories and the
 * lock on the exemption field.
 */
#include "ui/tiers/fiche_tiers.h"

#include "modules/modeles.h"
#include "modules/tiers_model.h"
#include "services/articles/nouvelles_fiches.h"
#include "services/societe/modules_optionnels.h"
#include "services/tarification/tarifs_service.h"
#include "services/tarification/taxes_service.h"
#include "ui/documents/onglet_documents.h"
#include "ui/documents/tiers_documents_dialog.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/textes_wx.h"
#include "ui/tiers/compte_tiers.h"
#include "ui/tiers/remises_client.h"
#include "utils/journal.h"
#include "utils/langues.h"

using namespace fiche;

static const Journal LOG("ui.tiers.fiche_tiers");
using Champs = std::vector<ChampDef>;

namespace {

// Used both to name the tab in champs and to recognise it in page_garnie; the two must stay the
// same text.
constexpr const char* COMMERCIAL = "③ Commercial";

/// What the two sheets say differently.
struct Textes {
    const char *code, *ex_code, *ex_poste, *ex_compte, *notes;
};

// Keeps the order of the parts, and an empty part adds nothing, as with the supplier's `statut`.
Champs joindre(std::initializer_list<Champs> parties) {
    Champs tous;
    for (const auto& partie : parties) tous.insert(tous.end(), partie.begin(), partie.end());
    return tous;
}

/// The fields of a party, with those that one kind alone has: under its status, its terms, and its own pages.
Champs champs(const Textes& t, const Champs& statut, const Champs& conditions, const Champs& pages) {
    // The order of this list matters: a tab or section heading comes before the fields it holds.
    // `statut` thus continues the "Statut du compte" section, `conditions` opens the commercial
    // tab just after its heading, and `pages` must come last so that its tabs follow the common
    // ones.
    return joindre({
        {
            onglet("① Identification"),
            section("Identification"),
            {t.code, "code", sur(4), indice(t.ex_code)},
            {"Raison sociale / Nom", "raison_sociale", sur(8), indice("Nom complet de la société ou du particulier")},
            {"Nom court / Alias", "nom_court", sur(6), indice("Abréviation affichée dans les listes")},
            {"forme_juridique", sur(6), indice("SARL, SA, GIE…")},
            {"civilite", sur(4), indice("M., Mme, Dr.")},
            {"prenom", sur(8), indice("Pour les personnes physiques")},
            {"logo_chemin", sur(12), fichier},
            section("Identification légale"),
            {"numero_contribuable", sur(6), indice("Numéro fiscal")},
            {"numero_rccm", sur(6), indice("Registre du commerce")},
            {"numero_cnss", sur(6), indice("Sécurité sociale")},
            {"date_debut_relation", sur(6)},
            section("Statut du compte"),
            {"est_personne_morale", sur(6), initial(1)},
            {"est_actif", sur(6), initial(1)},
            {"est_bloque", sur(4)},
            {"motif_blocage", sur(8), indice("Laisser vide si non bloqué")},
        },
        statut,
        {
            onglet("② Contact"),
            section("Adresse postale"),
            {"adresse_ligne1", sur(6), indice("Rue, avenue, boulevard…")},
            {"adresse_ligne2", sur(6), indice("Complément d'adresse")},
            {"quartier", sur(6)},
            {"ville", sur(6)},
            {"code_postal", sur(4), indice("0000")},
            {"pays", sur(4)},
            {"boite_postale", sur(4), indice("B.P. …")},
            section("Téléphones & Email"),
            {"telephone1", sur(6), indice("Avec l'indicatif du pays")},
            {"telephone2", sur(6), indice("Avec l'indicatif du pays")},
            {"mobile", sur(6), indice("Avec l'indicatif du pays")},
            {"fax", sur(6), indice("Avec l'indicatif du pays")},
            {"email", sur(6), indice(a_traduire("contact@exemple.com"))},
            {"email_comptabilite", sur(6), indice(a_traduire("compta@exemple.com"))},
            {"site_web", sur(12), indice(a_traduire("www.exemple.com"))},
            section("Contact principal / Interlocuteur"),
            {"contact_nom", sur(6), indice("Nom de famille")},
            {"contact_prenom", sur(6)},
            {"contact_poste", sur(4), indice(t.ex_poste)},
            {"contact_telephone", sur(4), indice("Avec l'indicatif du pays")},
            {"contact_email", sur(4), indice(a_traduire("prenom.nom@exemple.com"))},
            onglet(COMMERCIAL),
        },
        conditions,
        {
            section("Modalités de paiement"),
            {"mode_paiement_code", sur(4), premiere},
            {"delai_paiement", sur(4), indice(a_traduire("0 : comptant"))},
            {"encours_actuel", sur(4), montant, affiche, indice("Calculé auto")},
            section("Comptabilité & Coordonnées bancaires"),
            {"compte_tiers", sur(4), indice(t.ex_compte)},
            {"banque_nom", sur(4)},
            {"banque_agence", sur(4)},
            {"rib", sur(6), indice("Code banque – Code guichet – N° compte – Clé")},
            {"iban", sur(6), indice("GA XX XXXX…")},
            section("Divers"),
            {"notes", indice(t.notes)},
        },
        pages,
    });
}

}  // namespace

// The second argument of onglet_de_suivi is the key that creer_page compares, so a key changed
// here must be changed there. code_type_tarif has an empty list of choices because
// FicheClient::choix supplies them from the price categories.
const FicheDef FICHE_CLIENT = {
    .modele = CLIENTS,
    .nouveau = "Nouveau client",
    .existant = "Modifier le client",
    .help_id = "clients",
    .champs = champs({.code = "Code client",
                      .ex_code = "ex : CLI-001",
                      .ex_poste = "ex : Directeur Financier",
                      .ex_compte = "ex : 411000",
                      .notes = "Informations complémentaires, observations…"},
                     {{"est_exonere", sur(12)}},
                     {section("Conditions commerciales"),
                      {"tarif_code", premiere},
                      {"code_type_tarif", parmi({}), aucun("(Aucun / utiliser tarif par défaut)")},
                      {"taux_remise_global", sur(6), sans_zero, indice("ex : 5")},
                      {"plafond_credit", sur(6), montant, sans_zero, indice("ex : 5 000 000")}},
                     {onglet_de_suivi("④ Compte", "compte"), onglet_de_suivi("⑤ Remises", "remises"),
                      onglet_de_suivi("⑥ Documents", "documents")}),
    .lignes{{"Remise par article", REMISES_CLIENTS_ARTICLES, "client_code"},
            {"Remise par famille d'articles", REMISES_CLIENTS_FAMILLES, "client_code"}},
    .largeur = 930,
    .onglets_a_gauche = true,
};

// Has no discounts page and no lines of its own, and an empty status part. The keys "compte" and
// "documents" are those of the client, so FicheTiers::creer_page serves both.
const FicheDef FICHE_FOURNISSEUR = {
    .modele = FOURNISSEURS,
    .nouveau = "Nouveau fournisseur",
    .existant = "Modifier le fournisseur",
    .help_id = "fournisseurs",
    .champs =
        champs({.code = "Code fournisseur",
                .ex_code = "ex : FOU-001",
                .ex_poste = "ex : Directeur Commercial",
                .ex_compte = "ex : 401000",
                .notes = "Informations complémentaires, conditions négociées…"},
               {},
               {section("Conditions d'achat"),
                {"Plafond de crédit accordé (FCFA)", "plafond_credit", sur(6), montant, sans_zero, indice("ex : 10 000 000")}},
               {onglet_de_suivi("④ Compte", "compte"), onglet_de_suivi("⑤ Documents", "documents")}),
    .largeur = 930,
    .onglets_a_gauche = true,
};

FicheTiers::FicheTiers(wxWindow* parent, DatabaseWorker& db, const FicheDef& def, tiers_model::Type type, const Value& cle,
                       Parcours parcours)
    : FicheDialog(parent, db, def, cle, std::move(parcours)),
      type_(type) {}

// Starting values depend on the table of the definition, so one override serves clients and
// suppliers.
void FicheTiers::initialiser(Row& valeurs) {
    valeurs.mettre(nouvelles_fiches::debut(db(), fiche().def().table));
}

wxWindow* FicheTiers::creer_bandeau() {
    // Without a banner bandeau_ stays null, which lire_dette takes as nothing to show there. A new
    // record has no account yet, and without invoicing the banner is left out as well.
    if (fiche().est_nouveau() || !modules_optionnels::facturation_ouverte(db())) return nullptr;
    return bandeau_ = new BandeauDu(this);
}

wxWindow* FicheTiers::creer_bouton() {
    if (fiche().est_nouveau()) return nullptr;
    // The key and the names are read at the click, not when the button is made, so they are those
    // of the record then on the sheet.
    return new ui::Button(this, "Interroger", [this] {
        interroger_tiers(this, db(), type_, fiche().cle(), fiche().texte("code") + " — " + fiche().texte("raison_sociale"));
    });
}

// Any key other than "documents" gives the account page, so a new follow-up page needs its own
// branch before that. The pointers kept here are what fiche_changee and lire_compte test to know
// which pages exist.
wxWindow* FicheTiers::creer_page(std::string_view cle, wxWindow* parent) {
    const bool client = type_ == tiers_model::CLIENT;
    if (cle == "documents") {
        documents_ = new OngletDocuments(parent, db(), {.genre = client ? pieces_liees::CLIENT : pieces_liees::FOURNISSEUR});
        // Changes made from the documents can alter what is due and the figures, so both are read
        // again.
        documents_->on_retour([this] { lire_compte(); });
        documents_->set_cible(fiche().cle());
        documents_->afficher();
        return documents_;
    }
    compte_ = new CompteTiers(parent, db(), type_, [this] { lire_compte(); });
    // Must come before afficher: it calls set_tiers, which marks the figures as to be read, and
    // afficher does nothing without that mark. For a new record lire_compte returns at once and
    // the cards keep their dash.
    lire_compte();
    compte_->afficher();
    return compte_;
}

void FicheTiers::page_garnie(std::string_view titre) {
    if (titre != COMMERCIAL) return;
    // The field encours_actuel exists from here on. An amount read earlier for the banner could
    // not be put into it, hence another reading; the flag must be set first, or lire_dette would
    // return at once when there is no banner.
    commercial_ = true;
    lire_dette();
}

void FicheTiers::fiche_changee() {
    // The page is null until creer_page has made it, and it then takes the current key by itself.
    if (documents_) documents_->set_cible(fiche().cle());
    lire_compte();
}

/// What can't be read leaves the figures as they were: the record itself can still be used.
void FicheTiers::lire_compte() {
    if (fiche().est_nouveau()) return;
    lire_dette();
    const std::string nom = fiche().texte("raison_sociale");
    // The name ends up in the titles of the document windows, so a record without "raison_sociale"
    // gives its display label instead. set_tiers only marks the figures; they are read when the
    // page is on the screen.
    if (compte_) compte_->set_tiers(fiche().cle(), nom.empty() ? fiche().display_label() : nom);
}

/// For the banner, and the field that shows it and is never typed. The counter's own client has thousands of invoices.
void FicheTiers::lire_dette() {
    // Nothing is asked of the database while neither the banner nor the commercial page is there
    // to show the answer.
    if (fiche().est_nouveau() || (!bandeau_ && !commercial_)) return;
    // The query gets its own copies of the type and the key and does not touch the dialog. The
    // banner and the field are tested when the answer comes, so one reading fills whichever of
    // them exists by then.
    dette_.demander(
        db(), [type = type_, cle = fiche().cle()](DatabaseWorker& db) { return dettes::de(db, type, cle); },
        [this](const auto& dette) {
            if (bandeau_) bandeau_->montrer(type_, dette);
            if (commercial_) champ("encours_actuel").remplir(dette.montant);
        },
        [](const std::string& echec) { LOG.avertir("%s", {echec}); });
}

FicheClient::FicheClient(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
    : FicheTiers(parent, db, FICHE_CLIENT, tiers_model::CLIENT, cle, std::move(parcours)) {}

// Only code_type_tarif is answered here; other fields must go on to the base class or they would
// lose their choices.
std::vector<modeles::Choix> FicheClient::choix(const ChampDef& def) const {
    return std::string_view(def.colonne) == "code_type_tarif" ? modeles::choix_parmi(db(), TYPES_TARIFS)
                                                              : FicheDialog::choix(def);
}

wxWindow* FicheClient::creer_page(std::string_view cle, wxWindow* parent) {
    if (cle != "remises") return FicheTiers::creer_page(cle, parent);
    remises_ = new RemisesClient(parent, db());
    // Discounts are tied to the client's code, not to the key that the other pages take.
    remises_->montrer(fiche().texte("code"));
    return remises_;
}

void FicheClient::fiche_changee() {
    FicheTiers::fiche_changee();
    if (remises_) remises_->montrer(fiche().texte("code"));
    // Leaves early unless the company is exempt from taxes, so a step meant for every client
    // belongs above this line.
    if (taxes_service::regime_taxes(db()).regime != taxes_service::EXONERE) return;
    champ("est_exonere").lecture_seule(true);
    // Tells why the field is locked; en_wx turns the text into one that wx accepts.
    champ("est_exonere").fenetre()->SetToolTip(en_wx(taxes_service::motif_taxes_grisees(db())));
}

bool FicheClient::parts_modifiees() const {
    // The page is null until it is opened, and discounts that were never shown cannot have been
    // changed.
    return remises_ && remises_->modifiees();
}

void FicheClient::ecrire_parts(BaseModel& client) {
    // Done at each call, even if the discounts page was never opened. The code comes from the
    // model received and not from the sheet's fields, so both steps use the same one.
    tarifs_service::ranger_client(db(), client.texte("code"));
    if (remises_) remises_->ecrire(client.texte("code"));
}

// A supplier differs by its definition and its type alone; the behaviour is that of FicheTiers.
FicheFournisseur::FicheFournisseur(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
    : FicheTiers(parent, db, FICHE_FOURNISSEUR, tiers_model::FOURNISSEUR, cle, std::move(parcours)) {}

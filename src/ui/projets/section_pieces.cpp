/*
 * Lists the pieces of one category that a project bears, and lets the user attach, detach, create
 * and open them. A table of definitions gives each category its texts, columns, required modules
 * and the types it can create; headers and cells are both drawn from it, which keeps them aligned.
 * montrer() fills pieces_ and the list in the same order, and the acts go back from a selected row
 * to its piece by index. Once an act has run, the change callback tells the owner to reread and
 * show the section again. When a right or a module is lacking, only a title and the reason are
 * built, with no list and no buttons.
 */
#include "ui/projets/section_pieces.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "services/droits/rbac.h"
#include "services/projets/parts_bulletins.h"
#include "services/projets/projets_service.h"
#include "services/societe/modules_optionnels.h"
#include "ui/documents/montants_affiches.h"
#include "ui/documents/piece_dialog.h"
#include "ui/outils/menus.h"
#include "ui/outils/page_toolbar.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "ui/paie/bulletin_saisie_dialog.h"
#include "ui/projets/choix_pieces_dialog.h"
#include "ui/projets/part_bulletin_dialog.h"
#include "ui/projets/sortie_projet_dialog.h"
#include "ui/reglements/fiche_depense.h"
#include "ui/reglements/fiche_paiement.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>

using Categorie = pieces_projet::Categorie;

namespace {

// A code as the rows carry it, with its label still to be translated: tr() is applied at display,
// in nom().
struct Nom {
    std::string_view code;
    const char* libelle;
};
constexpr Nom NOMS[] = {
    {"FACTURE_VENTE", a_traduire("Facture de vente")},
    {"RETOUR_VENTE", a_traduire("Retour client")},
    {"AVOIR_FINANCIER", a_traduire("Avoir client")},
    {"FACTURE_ACHAT", a_traduire("Facture d'achat")},
    {"RETOUR_ACHAT", a_traduire("Retour fournisseur")},
    {"DEVIS_PROFORMA", a_traduire("Devis / proforma")},
    {"BON_COMMANDE_CLI", a_traduire("Commande client")},
    {"BON_LIVRAISON_CLI", a_traduire("Livraison client")},
    {"BON_COMMANDE_FOU", a_traduire("Commande fournisseur")},
    {"BON_RECEPTION", a_traduire("Réception fournisseur")},
    {"PAIEMENT_SALAIRE", a_traduire("Salaire")},
    {"PAIEMENT_TAXE", a_traduire("Paiement de taxe")},
    {"AUTRE", a_traduire("Autre décaissement")},
    {"MVT_SORTIE", a_traduire("Sortie")},
    {"AUTRE_SORTIE", a_traduire("Autre sortie")},
    {"PERTE", a_traduire("Perte")},
};
// A code missing from the table is returned as it stands, so that an unexpected type stays visible
// in the list.
std::string nom(std::string_view code) {
    const auto* connu = std::ranges::find(NOMS, code, &Nom::code);
    return connu == std::end(NOMS) ? std::string(code) : tr(connu->libelle);
}

std::string pourcent(double valeur) {
    return affichage::taux(valeur, 1);
}

const Cellule NOM = {[](const Row& p, std::string_view colonne) { return nom(p.texte(colonne)); }};
// The ending of the code gives the side: a supplier return ends in ACHAT and so stands with the
// charges that it reduces. Types outside the invoice category have no side, as they are not
// counted.
const Cellule COTE = {[](const Row& p, std::string_view) -> std::string {
    const std::string type = p.texte("type_document");
    if (!std::ranges::count(pieces_projet::types_documents(Categorie::FACTURES), type)) return cellule::VIDE;
    return type.ends_with("ACHAT") ? tr("Charge") : tr("Produit");
}};
const Cellule EMPLOYE = {[](const Row& p, std::string_view) {
    // The space that joins the names must be trimmed before the test, or two empty names would not
    // count as empty and the employee's code would never be used.
    const std::string nom(rogner(p.texte("nom") + " " + p.texte("prenom")));
    return nom.empty() ? p.texte("employe_code") : nom;
}};
// Says what the share was worked out from: 3 out of 20 in JOURS reads as 3 j over 20 j, and
// another unit is shown in hours. A share entered directly as a percentage has no time to show.
const Cellule TEMPS = {[](const Row& p, std::string_view) -> std::string {
    const std::string unite = p.texte("unite_temps");
    if (p.est_null("temps_passe") || unite == "POURCENT") return cellule::VIDE;
    const std::string lettre = unite == "JOURS" ? " j" : " h";
    return affichage::quantite(p.reel("temps_passe"), 2) + lettre + " / " + affichage::quantite(p.reel("temps_total"), 2) +
           lettre;
}};
const Cellule PART = {[](const Row& p, std::string_view) {
    const double reparti = p.reel("reparti");
    // A row without this column is a payslip not seen from a project, so what matters is the part
    // still free: 60 already shared out leaves 40.
    if (!p.contient("pourcentage")) return tr("libre : {libre}", {{"libre", pourcent(100 - reparti)}});
    // The total is mentioned only while something is left to share out. The limit is 99.95 because
    // at one decimal that already rounds to 100.0.
    return pourcent(p.reel("pourcentage")) +
           (reparti < 99.95 ? "  ·  " + tr("{reparti} % réparti au total", {{"reparti", affichage::quantite(reparti, 1)}}) : "");
}};
// What sets one category apart from the others. No modules means that only the right to list is
// checked, and an empty "creer" means no such button. With a single type the button creates it
// directly; with several it opens a menu.
struct Definition {
    const char *titre, *aide;
    std::vector<Module> modules;
    std::vector<ColonneListe> colonnes;
    const char* creer;                         // the button that makes one
    std::vector<std::string> types;            // that it makes
    std::vector<ColonneListe> rattachee = {};  // more columns, of those that a project has
};

const Definition& definition(Categorie categorie) {
    using cellule::date, cellule::francs, cellule::quantite, cellule::statut_piece;
    // Shared by the two categories made of documents. The type appears in two columns, once for
    // its name and once for its side.
    static const std::vector<ColonneListe> DOCUMENTS = {{"N°", "numero", 130},
                                                        {"Type", "type_document", 132, NOM},
                                                        {"Date", "date_document", 86, date},
                                                        {"Tiers", "tiers_nom", 150},
                                                        {"Statut", "statut", 88, statut_piece},
                                                        {"Côté", "type_document", 64, COTE},
                                                        {"Montant HT", "ht", 104, francs},
                                                        {"Montant TTC", "ttc", 104, francs}};
    // Built on the first call and kept, so the references returned stay valid. A new category
    // needs an entry here, or at() throws.
    static const std::map<Categorie, Definition> definitions = {
        {Categorie::FACTURES,
         {"Factures, avoirs et retours",
          "",
          {Module::FACTURATION},
          DOCUMENTS,
          "Nouvelle facture...",
          pieces_projet::types_documents(Categorie::FACTURES)}},
        {Categorie::DEPENSES,
         {"Dépenses",
          "",
          {},
          {{"N°", "numero", 120},
           {"Date", "date_depense", 90, date},
           {"Libellé", "libelle", 200},
           {"Bénéficiaire", "beneficiaire", 150},
           {"Catégorie", "categorie", 90},
           {"Statut", "statut", 90, statut_piece},
           {"Montant HT", "ht", 110, francs},
           {"Montant TTC", "ttc", 110, francs}},
          "Nouvelle dépense...",
          {"DEPENSE"}}},
        {Categorie::DECAISSEMENTS,
         {"Autres décaissements (taxes, sorties diverses)",
          "",
          {},
          {{"N°", "numero", 120},
           {"Type", "type_reglement", 150, NOM},
           {"Date", "date_reglement", 90, date},
           {"Bénéficiaire", "tiers_nom", 180},
           {"Mode", "mode_paiement", 70},
           {"Statut", "statut", 90, statut_piece},
           {"Montant", "ht", 110, francs}},
          "Nouveau décaissement...",
          {"PAIEMENT_TAXE", "AUTRE"}}},
        {Categorie::SORTIES_STOCK,
         {"Sorties de stock",
          "Matériel prélevé sur le stock, valorisé au coût moyen. Un article acheté spécialement pour le projet se rattache par "
          "sa facture "
          "d'achat : ne rattachez pas aussi sa sortie, il compterait deux fois.",
          {Module::STOCK},
          {{"N°", "numero", 130},
           {"Type", "type_mouvement", 80, NOM},
           {"Date", "date_mouvement", 86, date},
           {"Article", "article_code", 92},
           {"Désignation", "designation", 158},
           {"Dépôt", "depot", 90},
           {"Qté", "quantite", 60, quantite},
           {"Lot", "lot_numero", 80},
           {"Valeur HT", "ht", 104, cellule::cout}},
          "Nouvelle sortie...",
          {"SORTIE"}}},
        {Categorie::BULLETINS,
         {"Bulletins de paie",
          "Comptés pour leur coût employeur (brut + charges patronales) × la part du projet, une fois validés. Un bulletin se "
          "partage entre "
          "plusieurs projets au prorata du temps passé. Le paiement du salaire, lui, ne se rattache pas : il solde le bulletin.",
          {Module::PAIE_RH},
          {{"N°", "numero", 140},
           {"Employé", "employe_code", 112, EMPLOYE},
           {"Période", "periode_debut", 192, cellule::periode},
           {"Statut", "statut", 78, statut_piece},
           {"Coût employeur", "cout", 104, francs},
           {"Part du projet", "pourcentage", 204, PART}},
          "",
          {},
          {{"Coût imputé", "ht", 90, francs}, {"Temps passé", "temps_passe", 88, TEMPS}}}},
        {Categorie::AUTRES_DOCUMENTS,
         {"Devis, commandes, livraisons et réceptions (non comptés)",
          "",
          {Module::FACTURATION},
          DOCUMENTS,
          "Nouveau document...",
          pieces_projet::types_documents(Categorie::AUTRES_DOCUMENTS)}},
    };
    return definitions.at(categorie);
}

/// Why the user sees nothing here; empty when he does.
std::string motif_ferme(DatabaseWorker& db, Categorie categorie) {
    // The right comes first: whoever lacks it gets that reason, whatever the state of the modules.
    if (!rbac().can(pieces_projet::table(categorie), "LIST")) return tr("Vous n'avez pas le droit de consulter ces pièces.");
    // Every module listed must be open, and the first closed one gives the reason.
    for (const Module module : definition(categorie).modules)
        if (const std::string motif = modules_optionnels::motif_module_ferme(db, module); !motif.empty()) return motif;
    return {};
}

}  // namespace

// Headers for the list of a project, or without the extra columns for pieces that are not
// attached. The order must remain that of ligne_piece(), which fills the cells.
std::vector<ListeColonnes::Colonne> colonnes_pieces(Categorie categorie, bool rattachees) {
    std::vector<ListeColonnes::Colonne> colonnes;
    const auto ajouter = [&](const std::vector<ColonneListe>& liste) {
        for (const ColonneListe& c : liste) {
            colonnes.push_back({c.titre, c.largeur, c.cellule.alignement});
            colonnes.back().reserve = reserve(c.cellule.donnee);
        }
    };
    ajouter(definition(categorie).colonnes);
    if (!rattachees) return colonnes;
    ajouter(definition(categorie).rattachee);
    colonnes.push_back({"Compté", 68});
    return colonnes;
}

TbListCtrl::Ligne ligne_piece(Categorie categorie, const Row& piece) {
    TbListCtrl::Ligne ligne;
    for (const ColonneListe& c : definition(categorie).colonnes) ligne.push_back(c.cellule.texte(piece, c.colonne));
    // The row itself tells which form it needs: with "compte" it gets the extra cells. Rows that
    // carry it must therefore go with headers asked for with rattachees set to true.
    if (!piece.contient("compte")) return ligne;
    for (const ColonneListe& c : definition(categorie).rattachee) ligne.push_back(c.cellule.texte(piece, c.colonne));
    ligne.push_back(piece.vrai("compte") ? tr("Oui") : tr("Non"));
    return ligne;
}

SectionPieces::SectionPieces(wxWindow* parent, DatabaseWorker& db, Categorie categorie, ui::Action change)
    : Panel(parent),
      db_(db),
      categorie_(categorie),
      change_(std::move(change)) {
    const Definition& d = definition(categorie);
    SetBackgroundColour(ui::C::SURFACE);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    remplir_page(this, pile);
    const auto texte = [&](std::string_view quoi, const wxFont& police, const wxColour& couleur) {
        auto* t = new ui::StaticText(this, quoi, police, couleur);
        pile->Add(t, 0, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, FromDIP(ui::ECART));
        return t;
    };
    texte(d.titre, ui::bold(11), ui::C::TEXT);
    // A closed section stops here, with liste_ and the buttons never created. montrer() tests
    // liste_ for that reason, and returns before totaliser() and suivre() would use them.
    if (const std::string motif = motif_ferme(db, categorie); !motif.empty()) {
        texte(motif, ui::font(10), ui::C::TEXT2);
        return;
    }
    if (*d.aide) texte(d.aide, ui::font(9), ui::C::TEXT2)->Wrap(FromDIP(900));

    auto* barre = new PageToolBar(this);
    const auto bouton = [&](const char* libelle, void (SectionPieces::*action)(), ui::Habit habit = ui::Habit::SECONDAIRE) {
        return barre->add_button(libelle, [this, action] { (this->*action)(); }, habit, "");
    };
    // Payslips have no label for this button, so creer_ stays null for them. The same goes for
    // part_ and ouvrir_ in the categories that lack them, hence the tests in suivre().
    if (*d.creer) creer_ = bouton(d.creer, &SectionPieces::creer);
    rattacher_ = bouton("Rattacher...", &SectionPieces::rattacher);
    detacher_ = bouton("Détacher", &SectionPieces::detacher);
    if (categorie == Categorie::BULLETINS) part_ = bouton("Temps passé...", &SectionPieces::changer_part);
    if (categorie != Categorie::DECAISSEMENTS && categorie != Categorie::SORTIES_STOCK)
        ouvrir_ = bouton("Ouvrir la pièce", &SectionPieces::ouvrir);
    barre->done();
    pile->Add(barre, 0, wxEXPAND);

    liste_ = new TbListCtrl(this, wxLC_HRULES | wxBORDER_NONE);
    liste_->SetMinSize(FromDIP(wxSize(-1, 110)));
    auto colonnes = colonnes_pieces(categorie, true);
    // "Compté" is added last by colonnes_pieces(). This position and the next one are worked out
    // before the columns are moved into the list, since the vector cannot be relied on afterwards.
    const int compte = static_cast<int>(colonnes.size()) - 1;
    // The widest column takes the spare room, the first one if several are equal: 150 for the
    // third party among the documents, 204 for the share among the payslips.
    const auto nom = std::ranges::max_element(colonnes, {}, &ListeColonnes::Colonne::largeur) - colonnes.begin();
    liste_->populate(std::move(colonnes), {});
    liste_->set_stretch_columns({static_cast<int>(nom)});
    // Compares with the very word that ligne_piece() writes, translated in the same way, so the
    // two must change together.
    liste_->color_column(compte, [](const std::string& texte) { return texte == tr("Non") ? ui::C::TEXT2 : ui::C::TEXT; });
    liste_->set_texte_vide(tr("Rien n'est rattaché."));
    // Both events are followed, because the buttons depend on how many rows are selected. Skip()
    // lets other handlers receive them too.
    for (const auto& type : {wxEVT_LIST_ITEM_SELECTED, wxEVT_LIST_ITEM_DESELECTED})
        liste_->Bind(type, [this](wxListEvent& e) { suivre(), e.Skip(); });
    liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { ouvrir(); });
    pile->Add(liste_, 1, wxEXPAND);
    total_ = new ui::StaticText(this, "", ui::bold(10));
    pile->Add(total_, 0, wxALIGN_RIGHT | wxALL, FromDIP(ui::ECART));
}

// An empty project stands for one not saved yet: the list is emptied without a query. The
// selection may have changed with the rows, so the buttons are brought up to date last.
void SectionPieces::montrer(const Row& projet) {
    projet_ = projet;
    if (!liste_) return;
    // "this->" is needed because the parameter hides the method of the same name.
    pieces_ = projet.empty() ? std::vector<Row>() : pieces_projet::rattachees(db_, categorie_, this->projet());
    std::vector<TbListCtrl::Ligne> lignes;
    for (const Row& p : pieces_) lignes.push_back(ligne_piece(categorie_, p));
    liste_->repopulate_rows(std::move(lignes));
    totaliser();
    suivre();
    Layout();
}

/// Amounts are for those who may see what projects earn.
void SectionPieces::totaliser() {
    // The count takes in every attached piece, whereas the amounts below add up only those marked
    // as counted. The two can therefore differ when drafts are attached.
    std::string texte = tr("{n} pièce(s)", {{"n", pieces_.size()}});
    if (peut_voir_rentabilite() && categorie_ != Categorie::AUTRES_DOCUMENTS) {
        double produits = 0, charges = 0;
        for (const Row& p : pieces_) {
            if (!p.vrai("compte")) continue;
            // Only invoices can bring in money; in the other categories everything goes to the
            // charges. A customer document is a product even when it is a return, and its amount
            // is added with the sign that the row carries.
            const bool produit = categorie_ == Categorie::FACTURES && !p.texte("type_document").ends_with("ACHAT");
            (produit ? produits : charges) += p.reel("ht");
        }
        texte += " — " + (categorie_ == Categorie::FACTURES
                              ? tr("Produits HT : {produits}   ·   Achats HT : {achats}",
                                   {{"produits", affichage::montant(produits)}, {"achats", affichage::montant(charges)}})
                              : tr("Total HT : {total}", {{"total", affichage::montant(charges)}}));
    }
    total_->SetLabelText(texte);
}

// A row's index is taken as the index in pieces_. This holds as long as the two are refilled
// together and in the same order, as montrer() does.
std::vector<std::int64_t> SectionPieces::choisies() const {
    std::vector<std::int64_t> ids;
    for (const int i : liste_->get_selected_rows()) ids.push_back(pieces_[static_cast<std::size_t>(i)].entier("id"));
    return ids;
}

// Attaching, detaching, creating and changing a share all need a saved project whose pieces may be
// changed. Opening does not: it asks for one selected row and the right to view. Creating also
// asks for the right to create in that category's table.
void SectionPieces::suivre() {
    const std::size_t n = liste_->get_selected_rows().size();
    const bool libre = !projet_.empty() && peut_rattacher_projet(projet_);
    if (creer_) creer_->Enable(libre && rbac().can(pieces_projet::table(categorie_), "CREATE"));
    rattacher_->Enable(libre);
    detacher_->Enable(libre && n > 0);
    if (part_) part_->Enable(libre && n == 1);
    if (ouvrir_) ouvrir_->Enable(n == 1 && rbac().can(pieces_projet::table(categorie_), "VIEW"));
}

// Acts -------------------------------------------------------------------------------------------------------------------

void SectionPieces::agir(const char* echec, const std::function<void()>& acte) {
    try {
        acte();
    } catch (const std::exception& e) {
        ui::messageBox(e.what(), echec, wxOK | wxICON_WARNING, this);
    }
    change_();
}

void SectionPieces::rattacher() {
    // The chooser and the share are asked before agir(): giving up either leaves everything as it
    // was, with nothing to reread.
    const auto ids = choisir_pieces(this, db_, categorie_, definition(categorie_).titre, projet());
    if (ids.empty()) return;
    std::optional<parts_bulletins::Saisie> part;
    // Only payslips are shared between projects. One answer serves for all those chosen, and an
    // empty one means that the user gave up.
    if (categorie_ == Categorie::BULLETINS && !(part = demander_part(this, db_, ids))) return;
    agir("Rattachement impossible", [&] {
        std::vector<std::string> messages;
        if (part) {
            // The service may attach a payslip for less than was asked, or leave it out. The
            // result tells which: an entry is marked when its share was cut down, and the entries
            // missing compared with ids are those not attached.
            const auto imputations = parts_bulletins::rattacher(db_, projet(), ids, *part);
            std::vector<std::string> ramenees;
            for (const auto& i : imputations)
                if (i.ramenee) ramenees.push_back(pourcent(i.pourcentage));
            if (const auto n = ramenees.size()) {
                // The message names five shares at the most but counts them all: with seven, it
                // says 7 and lists five followed by an ellipsis.
                ramenees.resize(std::min<std::size_t>(n, 5));
                messages.push_back(tr(
                    "{n} bulletin(s) déjà en partie imputés à d'autres projets : leur part a été ramenée à la part encore libre "
                    "({parts}).",
                    {{"n", n}, {"parts", joindre(ramenees, ", ") + (n > 5 ? "…" : "")}}));
            }
            if (const auto n = ids.size() - imputations.size())
                messages.push_back(tr("{n} bulletin(s) non imputés : déjà entièrement répartis entre-temps.", {{"n", n}}));
        } else if (const auto n = std::ssize(ids) - projets_service::rattacher(db_, categorie_, ids, projet())) {
            // The service returns how many it attached: 5 chosen and 3 attached give 2 here. The
            // difference is not an error, so it is reported in the same box as the other messages.
            messages.push_back(
                tr("{n} pièce(s) n'ont pas été rattachées : elles l'ont été à un autre projet entre-temps.", {{"n", n}}));
        }
        if (!messages.empty()) ui::messageBox(joindre(messages, "\n\n"), "Rattachement", wxOK | wxICON_INFORMATION, this);
    });
}

void SectionPieces::detacher() {
    // The ids are taken before the question, so the pieces detached are the ones that were counted
    // in it.
    const auto ids = choisies();
    if (ids.empty() ||
        ui::messageBox(tr("Détacher {n} pièce(s) du projet ?\n\nLes pièces sont conservées ; elles ne comptent simplement plus "
                          "dans ce projet.",
                          {{"n", ids.size()}}),
                       "Détacher", wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, this) != wxYES)
        return;
    agir("Détachement impossible", [&] { projets_service::detacher(db_, categorie_, ids, projet()); });
}

void SectionPieces::changer_part() {
    const int choisie = liste_->get_selected_row();
    if (choisie < 0) return;
    const Row& piece = pieces_[static_cast<std::size_t>(choisie)];
    // The id is copied and the act uses nothing else of the row, because "piece" refers into
    // pieces_, which is refilled when the section is shown again.
    const auto id = piece.entier("id");
    if (const auto part = demander_part(this, db_, {id}, piece))
        agir("Part refusée", [&] { parts_bulletins::modifier(db_, projet(), id, *part); });
}

void SectionPieces::ouvrir() {
    const int choisie = liste_->get_selected_row();
    // A double click on a row arrives here without passing by the button, so the button's state is
    // checked again: it may be missing for this category, or greyed for want of the right.
    if (!ouvrir_ || !ouvrir_->IsEnabled() || choisie < 0) return;
    // A copy, not a reference, so that it outlives any refill of pieces_ while the dialog is open.
    const Row piece = pieces_[static_cast<std::size_t>(choisie)];
    if (categorie_ == Categorie::DEPENSES)
        FicheDepense(this, db_, piece["id"]).montrer();
    else if (categorie_ == Categorie::BULLETINS)
        BulletinSaisieDialog(this, db_, piece["id"]).montrer();
    else
        ouvrir_piece(this, db_, piece.texte("type_document"), piece.texte("numero"));
    // The piece may have been changed or removed in its own dialog, and the totals with it, so
    // everything is reread.
    change_();
}

void SectionPieces::creer() {
    const auto& types = definition(categorie_).types;
    if (types.size() == 1) return creer(types.front());
    ui::Menu menu;
    // CallAfter() lets the menu finish before a modal dialog opens: the menu is a local object,
    // and its handler would otherwise still be running. The type is captured by copy for the same
    // reason.
    for (const std::string& type : types) menu.ajouter(nom(type), [this, type] { CallAfter([this, type] { creer(type); }); });
    // The button's position is relative to the toolbar and the toolbar's to this panel. Their sum
    // plus the button's height puts the menu just under it.
    PopupMenu(&menu, creer_->GetParent()->GetPosition() + creer_->GetPosition() + wxPoint(0, creer_->GetSize().y));
}

// Most dialogs receive the project and attach the new piece themselves. The payment sheet does
// not, so a disbursement is attached in a second step.
void SectionPieces::creer(const std::string& type) {
    switch (categorie_) {
        case Categorie::DEPENSES: FicheDepense(this, db_, {}, {}, projet()).montrer(); break;
        case Categorie::SORTIES_STOCK: SortieProjetDialog(this, db_, projet()).ShowModal(); break;
        case Categorie::DECAISSEMENTS: {
            FichePaiement fiche(this, db_, FichePaiement::Nouveau{.sens = "DECAISSEMENT", .type = type});
            // Without a new payment there is nothing to attach, and nothing to reread.
            if (fiche.montrer() != IssueFiche::CREEE) return;
            // The payment is already saved at this point and stays so if attaching fails, which is
            // what the title of the error says. Returning here avoids a second reread, as agir()
            // calls the callback itself.
            return agir("Décaissement enregistré, mais non rattaché au projet",
                        [&] { projets_service::rattacher(db_, categorie_, {fiche.get_result()->cle().entier()}, projet()); });
        }
        default: ouvrir_piece(this, db_, type, {}, projet());
    }
    change_();
}

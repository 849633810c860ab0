/*
 * Lets the user insert or remove two sets of test data, a small one and a large one, each in its
 * own column with a line that tells whether it is present. `section` builds a column and ties its
 * buttons to the set's `Jeu`. Both actions ask first where needed, run the work through `suivre`
 * and end with `actualiser`, which counts the sets again. That count writes to the label that
 * `section` creates, so the columns must be built before it.
 */
#include "ui/donnees/demo_panel.h"

#include "base/textes.h"
#include "services/donnees/donnees_demo.h"
#include "ui/donnees/purge_panel.h"
#include "ui/outils/patienter.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using ui::C;

DemoPanel::DemoPanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    // The figures in both texts come from these sizes, so that the descriptions follow when a size
    // changes.
    const jeu_demo::Taille &r = jeu_demo::REDUIT, &g = jeu_demo::GRAND;
    const std::string reduit = tr(
        "Un petit jeu de données pour montrer le logiciel :\n  • {familles} familles et {articles} articles, avec leur stock\n  "
        "• "
        "{clients} clients et {fournisseurs} fournisseurs\n  • {achats} factures d'achat, {ventes} factures de vente, {devis} "
        "devis\n  • "
        "{employes} employés et leurs bulletins de paie\n\nCes données sont marquées {marque} et se suppriment sans toucher aux "
        "données réelles.",
        {{"familles", r.familles},
         {"articles", r.articles},
         {"clients", r.clients},
         {"fournisseurs", r.fournisseurs},
         {"achats", r.achats},
         {"ventes", r.ventes},
         {"devis", r.devis},
         {"employes", r.employes},
         {"marque", r.marque}});
    const std::string grand =
        tr("Un très grand volume de données pour essayer les listes, les recherches et les indicateurs :\n  • {familles} "
           "familles, {articles} "
           "articles dont {lots} suivis par lots\n  • {clients} clients, {fournisseurs} fournisseurs, {depots} dépôts\n  • "
           "{devis} devis, "
           "{ventes} factures de vente, {achats} d'achat\n  • {paiements} paiements, {mouvements} transferts et pertes\n  • "
           "{employes} employés "
           "et leurs bulletins, {depenses} dépenses\n\nMarquées {marque}, elles se suppriment de même. Comptez quelques secondes "
           "à deux "
           "minutes.",
           {{"familles", g.familles},
            {"articles", g.articles},
            {"lots", g.articles_lots},
            {"clients", g.clients},
            {"fournisseurs", g.fournisseurs},
            {"depots", g.depots},
            {"devis", g.devis},
            {"ventes", g.ventes},
            {"achats", g.achats},
            {"paiements", g.paiements},
            {"mouvements", g.mouvements},
            {"employes", g.employes},
            {"depenses", g.depenses},
            {"marque", g.marque}});
    auto* colonnes = new wxBoxSizer(wxHORIZONTAL);
    colonnes->Add(section(reduit_, "Jeu de données réduit (démonstration)", reduit, "Insérer les données test",
                          "Supprimer les données test"),
                  1, wxEXPAND | wxRIGHT, FromDIP(24));
    colonnes->Add(section(grand_, "Jeu de données volumineux", grand, "Insérer le gros volume", "Supprimer le gros volume"), 1,
                  wxEXPAND);
    pile_->Add(colonnes, 0, wxEXPAND);
}

// The buttons keep a reference to `jeu`, which must therefore live as long as they do; both
// callers pass a member of the panel.
wxSizer* DemoPanel::section(Jeu& jeu, std::string_view titre, const std::string& description, std::string_view inserer,
                            std::string_view supprimer) {
    auto* pile = new wxBoxSizer(wxVERTICAL);
    // Wraps each text at the same width and returns its label, which is how the state line is kept
    // for later.
    const auto texte = [&](std::string_view t, const wxFont& police, const wxColour& couleur) {
        auto* ligne = new ui::StaticText(this, t, police, couleur);
        ligne->Wrap(FromDIP(PLI));
        pile->Add(ligne, 0, wxEXPAND | wxBOTTOM, FromDIP(12));
        return ligne;
    };
    texte(titre, ui::bold(12), C::TEXT);
    texte(description, ui::font(10), C::TEXT2);
    // Takes up the spare height, so that the state lines and buttons of both columns sit at the
    // bottom although one description is longer.
    pile->AddStretchSpacer();
    jeu.etat = texte("", ui::bold(10), C::TEXT);
    auto* boutons = new wxBoxSizer(wxHORIZONTAL);
    // `this->` is needed: the parameters `inserer` and `supprimer` hide the methods of the same
    // name.
    boutons->Add(new ui::Button(this, inserer, {.action = [this, &jeu] { this->inserer(jeu); }, .habit = ui::Habit::PRIMAIRE}), 0,
                 wxRIGHT, FromDIP(ui::ECART));
    boutons->Add(new ui::Button(this, supprimer, {.action = [this, &jeu] { this->supprimer(jeu); }, .habit = ui::Habit::DANGER}));
    pile->Add(boutons);
    return pile;
}

void DemoPanel::actualiser() {
    for (Jeu* jeu : {&reduit_, &grand_}) {
        // Captures the pointer by value, since the answer may come after the loop has moved on.
        // Both callbacks hold their own copy, and the layout is redone for the new length of text.
        const auto dire = [this, jeu](const std::string& etat) {
            jeu->etat->SetLabelText(etat);
            Layout();
        };
        dire(tr("Lecture…"));
        // The articles alone decide presence: with none, the set reads as absent whatever else was
        // counted. Sales and purchase invoices are shown as one number, 30 and 10 giving 40.
        jeu->compte.demander(
            db_, [&taille = jeu->taille](DatabaseWorker& db) { return jeu_demo::compter(db, taille); },
            [dire](const jeu_demo::Comptes& n) {
                dire(n.articles ? tr("Présent : {articles} articles, {clients} clients, {factures} factures",
                                     {{"articles", affichage::entier(n.articles)},
                                      {"clients", affichage::entier(n.clients)},
                                      {"factures", affichage::entier(n.factures_vente + n.factures_achat)}})
                                : tr("Absent de cette base"));
            },
            [dire](const std::string& exc) { dire(tr("Erreur : {exc}", {{"exc", exc}})); });
    }
}

// Runs the work under a progress window and tells whether it ended without an exception, which is
// shown here. The work reports a fraction from 0 to 1, cut to a whole percentage: 0.425 becomes
// 42.
bool DemoPanel::suivre(const char* titre, const std::function<void(const jeu_demo::Progression&)>& travail) {
    try {
        ui::patienter(this, titre, [&](const ui::Avancement& avancer) {
            travail([&](double part, const std::string& quoi) { avancer(static_cast<int>(100 * part), quoi); });
        });
        return true;
    } catch (const std::exception& e) {
        boite(e.what(), "Erreur", wxOK | wxICON_ERROR);
        return false;
    }
}

void DemoPanel::inserer(const Jeu& jeu) {
    // The warning appears only in a company that is not a test one and already has documents.
    // Anything but Yes leaves before a single row is written.
    if (!donnees_demo::est_societe_demo(db_) && donnees_demo::contient_pieces(db_) &&
        boite("Cette société travaille déjà : les données de test se mêleront aux siennes dans les listes et les totaux, jusqu'à "
              "leur "
              "suppression.\n\nPour essayer sans risque, créez plutôt une société de test : Fichier ▸ Nouveau.\n\nLes insérer "
              "quand même ?",
              "Société réelle", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING) != wxYES)
        return;
    if (suivre("Insertion des données de test",
               [&](const auto& progression) { donnees_demo::inserer(db_, jeu.taille, progression); }))
        boite("Données de test insérées avec succès.", "Succès", wxOK | wxICON_INFORMATION);
    // Done after a failure too, so that the state line tells what the database really holds.
    actualiser();
}

void DemoPanel::supprimer(const Jeu& jeu) {
    if (boite("Supprimer toutes les données de test ?\n\nCette opération supprimera les articles, clients, fournisseurs et "
              "documents marqués, "
              "ainsi que les stocks et mouvements associés.\n\nElle supprimera également toute donnée créée ensuite avec eux "
              "(documents, lignes, "
              "règlements, écritures comptables), afin de ne laisser aucune référence orpheline. Les autres données réelles ne "
              "seront pas "
              "touchées.",
              "Confirmer la suppression", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING) != wxYES)
        return;
    // After the confirmation, a backup is also required when the company is a real one with
    // documents and its database is not MySQL. Without it nothing is removed.
    if (!donnees_demo::est_societe_demo(db_) && donnees_demo::contient_pieces(db_) && !db_.est_mysql() &&
        !exiger_sauvegarde(this, db_))
        return;
    // The success message depends on `suivre`, which has already shown the error otherwise.
    if (suivre("Suppression des données de test",
               [&](const auto& progression) { donnees_demo::retirer(db_, jeu.taille, progression); }))
        boite("Données de test supprimées.", "Succès", wxOK | wxICON_INFORMATION);
    actualiser();
}

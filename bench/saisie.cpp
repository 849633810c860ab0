// The window of a document and the list of one type, as who types invoices all day lives them, on a large company.

#include "base/fichiers.h"
#include "db/query_builder.h"
#include "donnees/grande_base.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "services/documents/documents_recus.h"
#include "services/documents/documents_service.h"
#include "services/documents/filtres_documents.h"
#include "services/droits/rbac.h"
#include "services/postes/presence.h"
#include "ui/documents/piece_bande.h"
#include "ui/documents/piece_dialog.h"
#include "ui/outils/application.h"

#include <wx/evtloop.h>

namespace {

/// Articles that sales do not run out of, sold by the piece.
std::vector<std::string> en_stock(DatabaseWorker& db) {
    std::vector<std::string> codes;
    // The join is there to leave out articles managed by lots. A high stock lets the same articles
    // be sold again on later turns.
    for (const Row& row : db.fetch_all("SELECT s.article_code FROM stocks s JOIN articles a ON a.code = s.article_code"
                                       " WHERE s.depot_code = 'DEPOT-PRINCIPAL' AND s.quantite_reelle > 500 AND a.gere_lots = 0"
                                       " ORDER BY s.id DESC",
                                       {}, {2000, {}}))
        codes.push_back(row.texte("article_code"));
    return codes;
}

/// A key where the keyboard is, as the toolkit hands it to a window.
void touche(wxWindow* champ, int code) {
    wxKeyEvent e(wxEVT_CHAR_HOOK);
    e.m_keyCode = code;
    // The event is built by hand, so the field has to be named as its source for handlers that ask
    // where the key was pressed.
    e.SetEventObject(champ);
    // The handlers run before this returns, so their work falls inside the timing of the caller.
    champ->ProcessWindowEvent(e);
}

void peindre(wxWindow& fenetre) {
    // Pending events run first, as they may still change the window. Update then paints at once
    // what they made invalid, which would otherwise be drawn after the timing had stopped.
    wxTheApp->Yield();
    fenetre.Update();
}

void mesurer_fenetre(DatabaseWorker& db) {
    const auto articles = en_stock(db);
    // Goes on after the 200 lines of the invoice, so the lines added later in the window start
    // with the next articles.
    std::size_t suivant = 0;
    documents_recus::Recu recu{.type_document = "FACTURE_VENTE",
                               .entete = {{"tiers_code", "CLI-000042"}},
                               .lignes = std::vector<Row>(),
                               .accord = {.provenances = {{"", false}}}};
    while (recu.lignes->size() < 200)
        recu.lignes->push_back({{"article_code", articles[suivant++ % articles.size()]}, {"quantite", 2}});
    // The number opens the document in the window and deletes it at the end.
    const std::string numero = documents_recus::enregistrer(db, recu).document.entete.texte("numero");

    // Kept outside the timing so that the last window opened serves for the line entries that
    // follow.
    std::unique_ptr<PieceDialog> piece;
    figure("ouvrir_200_lignes", duree([&] {
                                    // The new window is built before the assignment destroys the
                                    // previous one, so a repeated opening also pays for closing
                                    // the other.
                                    piece = std::make_unique<PieceDialog>(nullptr, db, "FACTURE_VENTE", numero);
                                    piece->Show();
                                    peindre(*piece);
                                }) * 1000,
           "ms");

    // Looks among the direct children of the window only. The band must be there, since it is used
    // just below without a test.
    PieceBande* bande = nullptr;
    for (wxWindow* enfant : piece->GetChildren())
        if (auto* trouvee = dynamic_cast<PieceBande*>(enfant)) bande = trouvee;
    std::vector<ui::TextCtrl*> champs;  // reference, designation, prices, quantity
    // The fields come in the order of the children of the band, so moving one there changes which
    // field is the front.
    for (wxWindow* enfant : bande->GetChildren())
        if (auto* champ = dynamic_cast<ui::TextCtrl*>(enfant)) champs.push_back(champ);
    std::vector<double> passees;
    // Typing the article, confirming it and painting the result stay outside the timing. What is
    // timed is the Return on the fifth anchor, index 4, and the painting after it.
    for (int i = 0; i < 40; ++i) {
        champs.front()->SetFocus();
        champs.front()->mettre(articles[suivant++ % articles.size()]);
        touche(champs.front(), WXK_RETURN);
        peindre(*piece);
        passees.push_back(une_duree([&] {
            touche(bande->ancres()[4], WXK_RETURN);
            peindre(*piece);
        }));
    }
    figure("ajouter_ligne", mediane(passees) * 1000, "ms");
    // The window goes before its document, so that it never stands open on a deleted one.
    piece.reset();
    documents_service::supprimer(db, numero);
}

void mesurer_listes(DatabaseWorker& db) {
    // The slowest tab and period, with the number of its documents.
    const auto page = [&](const char* type, const std::string& texte) {
        // Holds the worst total in seconds. It becomes milliseconds on return.
        double pire = 0;
        for (const auto& onglet : filtres_documents::onglets(db, type))
            for (const auto periode : {filtres_documents::TOUTES, filtres_documents::CETTE_ANNEE}) {
                // The search starts again from the perimeter of the type for each pair, so the
                // filters of one tab do not add up with those of the next.
                auto recherche = filtres_documents::perimetre(type);
                recherche.texte = texte;
                filtres_documents::filtrer(recherche, {.onglet = onglet.condition, .periode = periode});
                // The page of 50 rows and the count are timed apart but judged together: 12 ms and
                // 30 ms make 42 ms for this tab and period.
                const double liste = duree([&] { garder(modeles::search(db, ENTETES_DOCUMENTS, recherche, {50, 0})); }),
                             nombre = duree([&] { garder(modeles::count_search(db, ENTETES_DOCUMENTS, recherche)); });
                // Each pair is printed, since the figure keeps only the slowest and would not tell
                // which tab it was.
                std::fprintf(stderr, "%5.1f ms, %5.1f pour le nombre  « %s » %s\n", liste * 1000, nombre * 1000, texte.c_str(),
                             onglet.condition.c_str());
                pire = std::max(pire, liste + nombre);
            }
        return pire * 1000;
    };
    figure("liste_documents", page("FACTURE_VENTE", ""), "ms");
    figure("liste_bons", page("BON_LIVRAISON_CLI", ""), "ms");
    figure("chercher_documents", page("FACTURE_VENTE", "moussavou"), "ms");
}

}  // namespace

int main(int argc, char** argv) {
    wxApp::SetInstance(new ui::Application);
    if (!wxEntryStart(argc, argv) || !wxTheApp->CallOnInit()) return 1;
    // No main loop runs here, so this one is made active for the events that the document window
    // needs.
    wxGUIEventLoop boucle;
    const wxEventLoopActivator active(&boucle);
    DatabaseWorker db(Moteur::SQLITE, {{"database", fichiers::en_texte(grande_base::chemin())}});
    appliquer_schema(db);
    rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
    // Needs the schema and comes before any window. The matching quitter stands at the end, after
    // the last measure.
    presence().connecter(db, {.login = "admin"});
    // The lists come first, before the window measure adds its own invoice of 200 lines to the
    // base.
    mesurer_listes(db);
    mesurer_fenetre(db);
    presence().quitter(db);
    return 0;
}
